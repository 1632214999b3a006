/*
 * Lists third-party devices of one type for a user, on cloud nodes only. The query goes from the
 * type ID to device IDs and names, keeps the devices whose name matches, and only then loads
 * addresses, types and versions for those. The remaining conditions are checked against these
 * attributes, and finally devices that the user may not manage are dropped. Name conditions are
 * alternatives, whereas conditions on address and version must all hold.
 */
#include "common/device_records.h"
#include "common/result_codes.h"
#include "pm_common/devices.h"
#include "pm_common/failure.h"
#include "resource_proxy/queries.h"
#include "zarvo_sdk/node.h"

#include <algorithm>

namespace resource_proxy {
namespace {

using namespace CResProxyUtility;
using Names = std::map<u32, std::string>; // by device

// Only a name selects a device; without a condition for it there is none.
bool isSelected(const std::string& name, const Conditions& conditions) {
    // One matching name condition is enough. Empty values are skipped because containsText finds
    // an empty text in any name, which would select every device.
    return std::ranges::any_of(conditions, [&](const _stFilterCondition& condition) {
        return condition.strAttrKey == "RES_NAME" && !condition.strFilterValue.empty() &&
               containsText(name, condition.strFilterValue);
    });
}

// Ignores conditions on attributes that the device lacks.
bool filterByExtAttr(const stResourceKeyInfo& device, const Conditions& conditions) {
    return std::ranges::all_of(conditions, [&](const _stFilterCondition& condition) {
        const auto& [key, wanted] = condition;
        if (key != "OS_VERSION" && key != "DEV_IP") return true;
        // If the device has no attribute with this key, no element can fail the test and the
        // condition holds. A device without a known address therefore passes any DEV_IP condition.
        return std::ranges::all_of(device.lstExtAttr, [&](const _stExtAttr& attribute) {
            return attribute.strKey != key || containsText(attribute.strValue, wanted);
        });
    });
}

// Builds one resource per device, with the device ID in decimal as resId, and returns those that
// pass filterByExtAttr. It does not check the rights of the user; the caller does that.
Resources executeQuery_cloud(const Names& devices, const StResType& type, const Conditions& conditions) {
    std::list<u32> devIds;
    for (const auto& [devId, name] : devices) devIds.push_back(devId);
    Names addresses, versions;
    std::map<u32, DevTypeInfo> types;
    CDeviceAdapterInterfaces::GetDevIPByDevID(devIds, addresses);
    CDeviceAdapterInterfaces::GetDevTypeInfoAndVersionByDevIDLst(devIds, types, versions);

    Resources found;
    for (const auto& [devId, name] : devices) {
        stResourceKeyInfo device{.devId = devId,
                                 .tdtName = "ZARVO_TDT",
                                 .resId = std::to_string(devId),
                                 .resName = name,
                                 .mainType = type.mainType,
                                 .subType = type.subType};
        // For a device that a lookup did not return, operator[] inserts an empty entry, which is
        // reported as missing below. The references stay valid because inserting into a std::map
        // does not move its elements.
        const struct {
            const char* key;
            const std::string& value;
            const char* missing;
        } attributes[] = {
            {"DEV_IP", addresses[devId], "Failed to get device IP by device ID. Device ID : "},
            {"DEV_TYPE", types[devId].strDevTypeName, "Failed to get device type name by device ID. Device ID : "},
            {"OS_VERSION", types[devId].strDevVersionName,
             "Failed to get device type information by device ID. Device ID : "},
        };
        for (const auto& [key, value, missing] : attributes) {
            // An empty value is left out instead of being stored as empty text; filterByExtAttr
            // relies on this to ignore conditions on it.
            if (value.empty())
                LogProcess::Warn(missing + device.resId);
            else
                fillAttribute(key, value, device.lstExtAttr);
        }
        if (filterByExtAttr(device, conditions)) found.push_back(std::move(device));
    }
    return found;
}

} // namespace

// Appends to result and returns 0 on success. On other than cloud nodes it also returns 0, with
// result unchanged.
u64 CResProxyQueryResByResType::query3rdDev(int userId, const Conditions& conditions, const StResType& type,
                                            Resources& result) {
    if (!ns_zarvosdk_wrap::IsCloudNode()) return 0;
    std::list<u32> devIds;
    // For these resources the subtype is the device type ID.
    const int code = CDeviceAdapterInterfaces::GetDevIDByDevTypeID({static_cast<u16>(type.subType)}, devIds);
    if (code != 0 || devIds.empty())
        return failure(rc::NoDeviceOfType, "Could not get deviceID for device type id " + std::to_string(type.subType));
    Names names;
    CDeviceAdapterInterfaces::GetDevNameMapByDevID(devIds, names);
    // Done before executeQuery_cloud, so details are loaded just for the selected devices. Without
    // a name condition nothing is left, and the call ends with the code below.
    std::erase_if(names, [&](const auto& device) { return !isSelected(device.second, conditions); });
    if (names.empty()) {
        LogProcess::Warn("oMapDevIdName is empty !!");
        return u64(-1);
    }
    return getAccessableObjList(userId, executeQuery_cloud(names, type, conditions), result);
}

} // namespace resource_proxy
