#pragma once

#include "common/report_records.h"
#include "pm_common/snmp_requests.h"
#include "snmp/target.h"
#include "snmp_collector/collect_task.h"

#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

// From templates to object identifiers, packets and values. No state: usable from any thread.
namespace CDataCollectionCommonFunctions {

// ---- oids.cpp

// A template that is no OID stands for a constant: a number, or 0 for a placeholder without a value.
enum MibIndexType : int { RealOid = 0, ConstantZero = 1, ConstantNumber = 2 };
MibIndexType getMibIndexType(std::string_view text);

// A MIB index is empty, "12.3", ".12.3", or the named values of placeholders: "/INDEX=7.1/CAR_BW=100".
using NamedValues = std::vector<std::pair<std::string, std::string>>;
NamedValues parseComplexMibIndex(std::string_view mibIndex); // the first 100
std::string replaceComplexPlaceholders(std::string text, const NamedValues&);

std::string getCompleteOID(std::string oidTemplate, u32 granularity, const std::string& mibIndex);
// With a history index: the object of that earlier period.
std::string CalculateTotalOid(const std::string& mibIndex, std::string oidTemplate, std::optional<int> historyIndex,
                              u32 granularity);
std::string CalculateBitsTotalOid(const std::string& mibIndex, std::string oidTemplate); // clock measurements

// "<data column>.[<object that holds the latest index>]<rest>". 0x39000A13: the template has no "[".
u32 getSLALastestDataIndexOID(const std::string& slaTemplate, const std::string& mibIndex, std::string& oid);
u32 getSLADataOID(const std::string& slaTemplate, const std::string& mibIndex, const std::string& latestIndex,
                  std::string& oid);
u32 fillComplexOIDInfo(const std::string& slaTemplate, u32 devId, const std::string& mibIndex, std::string& oid,
                       u32 indiGroupId); // asks the device

// ---- pdus.cpp

struct StPacket {
    Pdu pdu;
    std::vector<std::uint16_t> objects; // binding n asks for the resource's object objects[n]
};
using PacketList = std::vector<StPacket>;

using LatestIndexes = std::map<std::string, std::string>; // by the object that holds them, as they stand in an OID

struct StPduRequest { // what a round asks for
    StBaseRes& resource;
    const StDeviceInfo& device;
    const std::string& mibIndex;
    u32 granularity;                   // minutes
    std::string context = {};          // virtual system of the resource
    CSnmpMendInfoPara* mend = nullptr; // a collection whose missed periods are read again
    bool isMending = false;            // this round reads such a period
    LatestIndexes latestIndexes = {};  // that have been read; others are read while the packets are made
};

bool isSla(const StBaseRes&); // its values come from tests that run on the device

// The packets of a round, in the order of the resource's objects. Constants get their value here and are not asked
// for; a resource of constants alone has no packets. 0x39000212: it has no objects.
u32 createPduToSend(const StPduRequest&, PacketList&);
u32 createPduForBITS(const StPduRequest&, PacketList&);                    // clock measurements
u32 createSLAPduToSend(const StPduRequest&, u32 indiGroupId, PacketList&); // templates with "[": reads latest indexes

std::vector<std::string> latestIndexObjects(const StPduRequest&); // what these templates need to know first
u32 takeLatestIndexes(const Pdu& answer, const std::vector<std::string>& objects, LatestIndexes&);

std::size_t objectsPerPacket(const StDeviceInfo&); // of ordinary objects; fewer through the device's manager
using CPMSCommonFunctions::getSnmpOverQxTarget;

// ---- values.cpp

bool vbValueToString(const Vb&, StSnmpValue&, int hexType);            // false: the binding has no value
std::string convertAsciiToHexString(std::string_view bytes);           // "01.AB"
std::string convertAsciiToHexStringWithoutDot(std::string_view bytes); // "01AB"
int checkIfHexString(const IndicatorList&); // 7, 11, 13: how the resource's octet strings are written; 0: as text
bool GetValueFromVbForBITS(int bitsType, const Vb&, StSnmpValue&);
std::uint64_t hexStringToNumber(std::string_view text, bool& valid);
bool isValidMibValue(const CSnmpMibObj&, std::string_view name, int valueType);
std::string printObjValue(const Vb&, std::string_view name); // for the detail log
StructResourceData CopyResourceData(const StructResourceData&);

// ---- device_reads.cpp: each waits for the device

u32 checkIfResourceEnabled(const std::string& enableOid, u32 devId); // 1: it is; 0: it is not
// The index as it stands in an OID: ".17". Derives the index object from the template when its OID is empty.
u32 getLastestDataIndex(const StDeviceInfo&, const std::string& slaTemplate, const std::string& mibIndex,
                        std::string& indexOid, std::string& latestIndex, u32 indiGroupId);
u32 latestIndexOf(const Vb&, std::string& latestIndex); // of an answer that is there

} // namespace CDataCollectionCommonFunctions
