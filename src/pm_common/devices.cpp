/*
 * Looks up devices by id, type or version, and decides which devices a user may manage. The helper
 * select opens a session for each call and reduces the outcome to Ok or StatementFailed; valueOf
 * uses it to read one column of one device, and textsOf to pass a text column of many devices to a
 * callback. Lookups of a single device or type report NoRows if nothing is found. List lookups add
 * to the caller's containers without clearing them; ZarvoGetMngDevice replaces its list instead.
 */
#include "pm_common/devices.h"

#include "common/device_records.h"
#include "common/result_codes.h"
#include "dbgate/dbgate.h"
#include "pm_common/settings.h"
#include "pm_common/whole_number.h"
#include "pm_common/zone_info.h"
#include "tracelog/operation_log.h"

#include <algorithm>

namespace {

using Ids = std::list<uint32_t>;

template <class Out> int select(const char* statement, const refl::CGnlClass& params, Out& out) {
    dao::CSqlSession session;
    return session.Select(statement, params, out).GetErrCode() == 0 ? rc::Ok : rc::StatementFailed;
}

// Gets a column of a device, of its type (T) or of its type's version (V).
template <class T> int valueOf(uint32_t devId, const char* column, T& out) {
    dao::CCursorTable rows;
    if (const int code = select("pm_common::deviceValue", {{"column", column}, {"devId", devId}}, rows)) return code;
    if (!rows.FetchNextRow() || rows[0].isNull()) return rc::NoRows;
    // Read into a local first, so the caller's value changes only if the result is usable. An
    // empty text counts as NoRows, but for numbers 0 is a valid result.
    T value = rows[0].as<T>();
    if constexpr (std::same_as<T, std::string>)
        if (value.empty()) return rc::NoRows;
    out = std::move(value);
    return rc::Ok;
}

// Devices without a row are left out, and the result is still Ok. Unlike valueOf, this passes
// empty texts on.
template <class F> int textsOf(const Ids& devIds, const char* column, F add) {
    dao::CCursorTable rows;
    if (const int code = select("pm_common::deviceTexts", {{"column", column}, {"devIds", devIds}}, rows)) return code;
    while (rows.FetchNextRow()) add(rows[0].as<uint32_t>(), rows[1].as<std::string>());
    return rc::Ok;
}

// A device without a rule gets a default zone object, so it still has an entry in the result.
CZoneInfo zoneOf(const std::string& rule) { return rule.empty() ? CZoneInfo() : CZoneInfo(rule); }

// Reads by column name, so the order in the statement doesn't matter. Both deviceTypeInfo and
// typeVersions must return all these columns; a new field needs its column in both.
DevTypeInfo typeInfo(const dao::CCursorTable& row) {
    DevTypeInfo info;
    info.iDevTypeID = row["DEV_TYPE_ID"].as<uint16_t>();
    info.iProtocol = row["PROTOCOL"].as<uint16_t>();
    info.iDevSeriesID = row["SERIES_ID"].as<uint32_t>();
    info.iDevVersionID = row["DEV_VERSION_ID"].as<uint32_t>();
    info.strDevTypeName = row["DEV_TYPE_NAME"].as<std::string>();
    info.strDevSeriesName = row["SERIES_NAME"].as<std::string>();
    info.strDevVersionName = row["VERSION_NAME"].as<std::string>();
    info.strDevSysOID = row["SYS_OID"].as<std::string>();
    info.strTreeName = row["TDT_NAME"].as<std::string>();
    return info;
}

} // namespace

int CDeviceAdapterInterfaces::GetDevIPByDevID(uint32_t devId, std::string& ip) { return valueOf(devId, "IP_ADDR", ip); }
int CDeviceAdapterInterfaces::GetDevMacByDevID(uint32_t devId, std::string& mac) {
    return valueOf(devId, "MAC_ADDR", mac);
}
int CDeviceAdapterInterfaces::GetDevNameByDevID(uint32_t devId, std::string& name) {
    return valueOf(devId, "DEV_NAME", name);
}
int CDeviceAdapterInterfaces::GetDevProtocolByDevID(uint32_t devId, uint16_t& protocol) {
    return valueOf(devId, "D.PROTOCOL", protocol);
}
int CDeviceAdapterInterfaces::GetDevTypeIDByDevID(uint32_t devId, uint16_t& typeId) {
    return valueOf(devId, "D.DEV_TYPE_ID", typeId);
}
int CDeviceAdapterInterfaces::GetDevTypeNameByDevID(uint32_t devId, std::string& typeName) {
    return valueOf(devId, "DEV_TYPE_NAME", typeName);
}
int CDeviceAdapterInterfaces::GetDevVersionIdByDevID(uint32_t devId, int& versionId) {
    return valueOf(devId, "D.DEV_VERSION_ID", versionId);
}
int CDeviceAdapterInterfaces::GetDevVersionNameByDevID(uint32_t devId, std::string& versionName) {
    return valueOf(devId, "VERSION_NAME", versionName);
}
int CDeviceAdapterInterfaces::GetDevVersionByDevID(uint32_t devId, std::string& detailVersion) {
    return valueOf(devId, "DETAIL_VERSION", detailVersion);
}

int CDeviceAdapterInterfaces::GetDevTypeInfoByDevID(uint32_t devId, DevTypeInfo& info) {
    std::map<uint32_t, DevTypeInfo> types;
    std::map<uint32_t, std::string> versions;
    if (const int code = GetDevTypeInfoAndVersionByDevIDLst({devId}, types, versions)) return code;
    // The list version returns Ok for an unknown device too, so only the empty map shows that
    // there is none.
    if (types.empty()) return rc::NoRows;
    info = std::move(types.begin()->second);
    return rc::Ok;
}

int CDeviceAdapterInterfaces::GetZoneInfo(uint32_t devId, CZoneInfo& zone) {
    std::map<uint32_t, CZoneInfo> zones;
    if (const int code = GetZoneInfo(Ids{devId}, zones)) return code;
    // An unknown device gives NoRows and leaves the zone unchanged, while a known one without a
    // rule gets the default zone.
    if (zones.empty()) return rc::NoRows;
    zone = zones.begin()->second;
    return rc::Ok;
}

int CDeviceAdapterInterfaces::GetDevIPByDevID(const Ids& devIds, std::map<uint32_t, std::string>& ips) {
    return textsOf(devIds, "IP_ADDR", [&](uint32_t devId, std::string ip) { ips[devId] = std::move(ip); });
}

int CDeviceAdapterInterfaces::GetDevNameMapByDevID(const Ids& devIds, std::map<uint32_t, std::string>& names) {
    bool found = false;
    const int code = textsOf(devIds, "DEV_NAME", [&](uint32_t devId, std::string name) {
        names[devId] = std::move(name);
        found = true;
    });
    // NoRows means that the query worked but found none of the devices. If only some are missing,
    // the result is Ok, and the caller has to look for gaps in the map.
    return code == 0 && !found ? int(rc::NoRows) : code;
}

int CDeviceAdapterInterfaces::GetZoneInfo(const Ids& devIds, std::map<uint32_t, CZoneInfo>& zones) {
    return textsOf(devIds, "TIME_ZONE", [&](uint32_t devId, const std::string& rule) { zones[devId] = zoneOf(rule); });
}

int CDeviceAdapterInterfaces::GetDevProperty(const Ids& devIds, std::list<stDevProperty>& devices) {
    std::list<stDevProperty> found;
    const int code = select("pm_common::deviceProperties", {{"devIds", devIds}}, found);
    // The new entries are moved behind those that the caller already has.
    devices.splice(devices.end(), found);
    return code;
}

int CDeviceAdapterInterfaces::GetBaseDev(const Ids& devIds, std::map<uint32_t, stDevProperty>& devices) {
    std::list<stDevProperty> found;
    const int code = GetDevProperty(devIds, found);
    for (stDevProperty& device : found) devices[device.iDevID] = std::move(device);
    return code;
}

int CDeviceAdapterInterfaces::GetDevTypeInfoAndVersionByDevIDLst(const Ids& devIds,
                                                                 std::map<uint32_t, DevTypeInfo>& types,
                                                                 std::map<uint32_t, std::string>& detailVersions) {
    dao::CCursorTable rows;
    if (const int code = select("pm_common::deviceTypeInfo", {{"devIds", devIds}}, rows)) return code;
    while (rows.FetchNextRow()) {
        const auto devId = rows["DEV_ID"].as<uint32_t>();
        types[devId] = typeInfo(rows);
        detailVersions[devId] = rows["DETAIL_VERSION"].as<std::string>();
    }
    return rc::Ok;
}

int CDeviceAdapterInterfaces::GetDevTypeInfoByDevTypeID(uint16_t typeId, DevTypeInfo& info) {
    dao::CCursorTable rows;
    if (const int code = select("pm_common::typeVersions", {{"typeId", typeId}}, rows)) return code;
    // Only the first row is used, so the version fields of the result are those of whichever
    // version comes first. If the version matters, use GetDevTypeInfoByDevTypeIDAndDevVersionID.
    if (!rows.FetchNextRow()) return rc::NoRows;
    info = typeInfo(rows);
    return rc::Ok;
}

int CDeviceAdapterInterfaces::GetDevTypeInfoByDevTypeIDAndDevVersionID(uint16_t typeId, int versionId,
                                                                       std::list<DevTypeInfo>& infos) {
    dao::CCursorTable rows;
    if (const int code = select("pm_common::typeVersions", {{"typeId", typeId}}, rows)) return code;
    // The version is compared here, not in the statement. If none matches, the result is Ok and
    // nothing is added.
    while (rows.FetchNextRow())
        if (rows["DEV_VERSION_ID"].as<int>() == versionId) infos.push_back(typeInfo(rows));
    return rc::Ok;
}

int CDeviceAdapterInterfaces::GetDevIDByDevTypeID(const std::list<uint16_t>& typeIds, Ids& devIds) {
    dao::CCursorTable rows;
    if (const int code = select("pm_common::devicesOfTypes", {{"typeIds", typeIds}}, rows)) return code;
    while (rows.FetchNextRow()) devIds.push_back(rows[0].as<uint32_t>());
    return rc::Ok;
}

int CDeviceAdapterInterfaces::GetDevIDByDevTypeIDAndDevVersionID(uint32_t typeId, uint32_t versionId, Ids& devIds) {
    dao::CCursorTable rows;
    if (const int code =
            select("pm_common::devicesOfTypeVersion", {{"typeId", typeId}, {"versionId", versionId}}, rows))
        return code;
    while (rows.FetchNextRow()) devIds.push_back(rows[0].as<uint32_t>());
    return rc::Ok;
}

int CDeviceAdapterInterfaces::AdpFDN2DevID(const std::string& fdn, uint32_t& devId) {
    constexpr std::string_view key = "NE=";
    if (!fdn.starts_with(key)) return rc::Failed;
    // In NE=17,X=3 the comma is at position 5, so 5 - 3 = 2 characters are read: 17. Without a
    // comma, find returns npos, and substr cuts the huge length down to the end of the text. The
    // subtraction can't wrap around, because a comma can only come after the key.
    const auto id = wholeNumber<uint32_t>(std::string_view(fdn).substr(key.size(), fdn.find(',') - key.size()));
    if (id) devId = *id;
    return id ? rc::Ok : rc::Failed;
}

int CDeviceAdapterInterfaces::AdpDevID2FDN(uint32_t devId, std::string& fdn) {
    fdn = "NE=" + std::to_string(devId);
    return rc::Ok;
}

ZarvoCommonDBUtility* ZarvoCommonDBUtility::Instance() {
    // Created at the first call, even if several threads make it at once. Callers must not delete
    // it.
    static ZarvoCommonDBUtility one;
    return &one;
}

int ZarvoCommonDBUtility::GetAdminID() {
    return CPMSCommonFunctions::getKwtsConfigIntValueFromDB("PM", "ADMIN_USER_ID", 1);
}

// Returns 1 on success and 0 if the query failed, the reverse of the result codes above. After a 0
// the caller's list is unchanged, so it must not be taken as an answer.
int ZarvoCommonDBUtility::ZarvoGetMngDevice(int userId, const std::set<uint32_t>& asked, Ids& allowed) {
    const Ids devIds(asked.begin(), asked.end());
    std::set<uint32_t> granted;
    bool all = userId == GetAdminID();
    if (!all) {
        dao::CCursorTable rows;
        if (select("pm_common::managedDevices", {{"userId", userId}, {"devIds", devIds}}, rows) != 0) return 0;
        while (rows.FetchNextRow()) granted.insert(rows[0].as<uint32_t>());
        // A row with device 0 grants everything. If 3, 5 and 9 are asked for, a grant of 5 allows
        // only 5, while a grant of 0 allows all three.
        all = granted.contains(0);
    }
    allowed.clear();
    std::ranges::copy_if(devIds, std::back_inserter(allowed),
                         [&](uint32_t devId) { return all || granted.contains(devId); });
    return 1;
}

void CPMSCommonFunctions::FillZarvoCommonDBUtilityLogInfo(ZarvoLogInfo* info, uint32_t command, uint32_t headerWord,
                                                          uint32_t userId) {
    // Only these three fields are set; the others keep their values. The pointer must not be null.
    info->CmdID = command;
    info->OSTID = headerWord;
    info->UserID = userId;
}
