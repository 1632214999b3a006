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

// Converts templates to OIDs, packets and values. The functions have no state and are thread-safe.
namespace CDataCollectionCommonFunctions {

// ---- oids.cpp

// A template that is not an OID is a constant: a number, or 0 for a placeholder without a value.
enum MibIndexType : int { RealOid = 0, ConstantZero = 1, ConstantNumber = 2 };
MibIndexType getMibIndexType(std::string_view text);

// A MIB index is empty, "12.3", ".12.3", or contains values for placeholders: "/INDEX=7.1/CAR_BW=100".
using NamedValues = std::vector<std::pair<std::string, std::string>>;
NamedValues parseComplexMibIndex(std::string_view mibIndex); // at most 100
std::string replaceComplexPlaceholders(std::string text, const NamedValues&);

std::string getCompleteOID(std::string oidTemplate, u32 granularity, const std::string& mibIndex);
// With a history index, returns the object of an earlier period.
std::string CalculateTotalOid(const std::string& mibIndex, std::string oidTemplate, std::optional<int> historyIndex,
                              u32 granularity);
std::string CalculateBitsTotalOid(const std::string& mibIndex, std::string oidTemplate); // clock measurements

// Parses "<data column>.[<object that contains the latest index>]<rest>". rc::PlainTemplate: the template has no "[".
u32 getSLALastestDataIndexOID(const std::string& slaTemplate, const std::string& mibIndex, std::string& oid);
u32 getSLADataOID(const std::string& slaTemplate, const std::string& mibIndex, const std::string& latestIndex,
                  std::string& oid);
u32 fillComplexOIDInfo(const std::string& slaTemplate, u32 devId, const std::string& mibIndex, std::string& oid,
                       u32 indiGroupId); // queries the device

// ---- pdus.cpp

struct StPacket {
    Pdu pdu;
    std::vector<std::uint16_t> objects; // binding n requests the resource's object objects[n]
};
using PacketList = std::vector<StPacket>;

// By the object that contains them; in the form that OIDs need.
using LatestIndexes = std::map<std::string, std::string>;

struct StPduRequest { // what a round requests
    StBaseRes& resource;
    const StDeviceInfo& device;
    const std::string& mibIndex;
    u32 granularity;                   // minutes
    std::string context = {};          // the resource's virtual system
    CSnmpMendInfoPara* mend = nullptr; // set if missed periods of the collection are read later
    bool isMending = false;            // this round reads a missed period
    LatestIndexes latestIndexes = {};  // those that are already known; others are read while the packets are created
};

bool isSla(const StBaseRes&); // whether its values come from tests on the device

// Creates the packets of a round, in the order of the resource's objects. Constants get their value here and are not
// requested. If a resource has only constants, there are no packets. rc::NoPdu: it has no objects.
u32 createPduToSend(const StPduRequest&, PacketList&);
u32 createPduForBITS(const StPduRequest&, PacketList&); // clock measurements
// For templates with "["; reads the latest indexes.
u32 createSLAPduToSend(const StPduRequest&, u32 indiGroupId, PacketList&);

// The objects that must be read first for these templates.
std::vector<std::string> latestIndexObjects(const StPduRequest&);
u32 takeLatestIndexes(const Pdu& answer, const std::vector<std::string>& objects, LatestIndexes&);

std::size_t objectsPerPacket(const StDeviceInfo&); // for normal objects; fewer through the device's manager
using CPMSCommonFunctions::getSnmpOverQxTarget;

// ---- values.cpp

bool vbValueToString(const Vb&, StSnmpValue&, int hexType);            // false: the binding has no value
std::string convertAsciiToHexString(std::string_view bytes);           // "01.AB"
std::string convertAsciiToHexStringWithoutDot(std::string_view bytes); // "01AB"
int checkIfHexString(const IndicatorList&); // 7, 11, 13: the format of the resource's octet strings; 0: text
bool GetValueFromVbForBITS(int bitsType, const Vb&, StSnmpValue&);
std::uint64_t hexStringToNumber(std::string_view text, bool& valid);
bool isValidMibValue(const CSnmpMibObj&, std::string_view name, int valueType);
std::string printObjValue(const Vb&, std::string_view name); // for the detail log
StructResourceData CopyResourceData(const StructResourceData&);

// ---- device_reads.cpp: these functions wait for the device

u32 checkIfResourceEnabled(const std::string& enableOid, u32 devId); // 1: enabled; 0: not enabled
// Returns the index in the form that OIDs need: ".17". If the OID of the index object is empty, it is derived from the
// template.
u32 getLastestDataIndex(const StDeviceInfo&, const std::string& slaTemplate, const std::string& mibIndex,
                        std::string& indexOid, std::string& latestIndex, u32 indiGroupId);
u32 latestIndexOf(const Vb&, std::string& latestIndex); // from an existing answer

} // namespace CDataCollectionCommonFunctions
