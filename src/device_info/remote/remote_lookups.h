#pragma once

#include "device_info/common_interfaces.h"
#include "device_info/remote/device_record.h"
#include "messages/qcommon.h"
#include "tracelog/tracelog.h"

// Answers queries with the PM server's records, for collectors that can't reach the inventory. The first lookup by a
// device's id queries the server. Lookups by address or type only find devices that were queried before; the types
// themselves are also in this installation's configuration.
class CRemoteCommonInterfaces final : public CCommonInterfaces {
public:
    u32 getDevDetailVersionByDevID(u32 devId, std::string& detailVersion) override;
    u32 getDevIDByDevIP(u32& devId, const std::string& ip) override;
    u32 getDevIDByDevTypeID(u16 devTypeId, std::list<u32>& devIds) override;
    u32 getDevIPByDevID(u32 devId, std::string& ip) override;
    u32 getDevIPByDevID(const std::list<u32>& devIds, std::map<u32, std::string>& ips) override;
    u32 getDevName(u32 devId, std::string& name) override;
    u32 getDevName(const std::list<u32>& devIds, std::map<u32, std::string>& names) override;
    u32 getDevAccountInfo(const std::list<u32>& devIds, std::map<u32, stDeviceAccountInfo>&) override;
    u32 getDevProperty(const std::list<u32>& devIds, std::list<stDevProperty>&) override;
    u32 getDevProtocol(u16& protocol, u32 devId) override;
    u32 getDevTypeIDByDevID(u32 devId, u16& devTypeId) override;
    u32 getDevTypeInfoByTypeID(u16 devTypeId, DevTypeInfo&) override;
    u32 getDevVersionName(u32 devId, std::string& versionName) override;
    u32 getNEZoneInfo(u32 devId, CZoneInfo&) override;
    u32 getNEZoneInfo(const std::list<u32>& devIds, std::map<u32, CZoneInfo>&) override;
    u32 getDevTypeInfoByTypeIDAndVerID(u16 devTypeId, int versionId, std::list<DevTypeInfo>&) override;
    u32 getDevPropertyEx(const std::list<u32>& devIds, std::list<stDevPropertyEx>&) override;
    u32 getDevSNMPPara(const std::list<u32>& devIds, std::list<stDevSNMPPara>&) override;
    u32 getDevTelnetPara(const std::list<u32>& devIds, std::list<stDevTELNETPara>&) override;
    u32 getNEtimeFromUTC(u32 devId, const _ZARVOSDateTime& utc, _ZARVOSDateTime& ne) override;
    u32 getUTCtimeFromNEtime(u32 devId, _ZARVOSDateTime& utc, const _ZARVOSDateTime& ne) override;
    u32 GetSubmapIdByDevFromZarvo(u32 devId, std::list<std::string>& submapIds) override;
    u32 GetBulkSubmapInfoFromZarvo(const std::list<std::string>& keys, std::map<std::string, SubmapStruct>&) override;
    u32 GetDevIPIfInfoFromZarvo(const std::list<u32>& devIds, std::map<u32, std::list<IPIfTab>>&) override;
    u32 getDeviceInfoByDevID(u32 devId, structDeviceInfo&) override;
    u32 GetDeviceInfoByDevIDLst(const std::list<u32>& devIds, std::map<u32, structDeviceInfo>&) override;
    u32 getMACAddrByDevID(u32 devId, std::string& mac) override;
    void forgetDevice(u32 devId) override;
    void leaveOutUnknown(std::list<u32>& devIds) override;

private:
    using Device = std::shared_ptr<const StRemoteDevAllInfo>;
    using Devices = std::map<u32, Device>;

    // Finds the records in memory, and the others on the server. 0: all were found.
    u32 GetDevInfoFromAnyWhere(const std::list<u32>& devIds, Devices& found);
    bool DevInfoIsThere(const std::list<u32>& devIds, Devices& found, std::list<u32>& missing) const;
    u32 GetDevInfoFromPMsServer(const qcommon::QAsnNEIDList& devIds, Devices& found);
    void InsertDevInfoToMem(const Devices&, u32 forgotten);

    template <class Read>
    u32 askForOne(u32 devId, u32 otherwise, Read, const LocationInfo& = std::source_location::current());
    template <class Add> u32 askForAll(const std::list<u32>& devIds, u32 otherwise, Add,
                                       const LocationInfo& = std::source_location::current());
    template <class T, class Read> u32 askForKnown(const std::list<u32>& devIds, u32 otherwise, std::map<u32, T>& out,
                                                   Read, const LocationInfo& = std::source_location::current());
    template <class Fits> Device firstKnown(Fits) const; // the one with the lowest id; null: none matches

    mutable std::mutex m_lock; // never held during a query to the server
    Devices m_devices;
    u32 m_forgotten = 0; // a counter: answers to earlier queries are not cached afterwards
};
