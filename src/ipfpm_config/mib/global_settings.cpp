#include "ipfpm_config/mib/global_settings.h"

#include "ipfpm_config/mib/base_config_values.h"
#include "ipfpm_config/mib/snmp_util.h"
#include "ipfpm_config/settings.h"
#include "pm_common/failure.h"

namespace {

constexpr std::size_t kColours = 3; // characters of the colour flag

std::string colourFlag() {
    return CPMSCommonFunctions::getKwtsConfigValueFromDB(kSettingsSection, kColourFlagKey, "561");
}

stMibParam object(const char* name, const std::string& oid, u32 type, std::string value = {}, u32 role = 1) {
    return {.OID = "1.3.6.1.4.1.32473.5.25." + oid,
            .DefaultValue = std::move(value),
            .MibObjectName = name,
            .AttrRole = role,
            .DataType = type};
}

stMibParamGroup group(int place, std::vector<stMibParam> objects) {
    for (u32 number = 0; stMibParam & each : objects) each.VbOrderNum = ++number;
    return {.Params = std::move(objects), .PduSortNum = place};
}

// Without the colour flag if its setting is too long when the process starts.
std::vector<stMibParam> dcpObjects(std::vector<stMibParam> ofProbe) {
    std::vector<stMibParam> objects = {object("zxIpfpmDcpEnable", "316.2.1.1.1.0", kInteger, "1", kRowStatus),
                                       object("zxIpfpmDcpId", "316.2.1.1.2.0", kIpAddress)};
    const std::string colours = colourFlag();
    if (!colours.empty() && colours.size() <= kColours)
        objects.push_back(object("zxIpfpmDcpMeasureColorFlag", "316.2.1.1.3.0", kText, colours));
    objects.insert(objects.end(), ofProbe.begin(), ofProbe.end());
    objects.push_back(object("zxIpfpmPeriodSource", "316.2.1.1.10.0", kInteger, "0"));
    return objects;
}

// Returns the value for the object; nullopt: it is skipped.
std::optional<std::string> SetGlobalSettingValue(const stMibParam& object, const stIPFPMOperatorItem& item,
                                                 const stIPFPMDevInfo& device) {
    const std::string& name = object.MibObjectName;
    if (name == "zxIpfpmDcpEnable") return object.DefaultValue;
    if (name == "zxIpfpmDcpMeasureColorFlag") {
        const std::string colours = colourFlag(); // may have changed since
        return colours.size() == kColours ? colours : object.DefaultValue;
    }
    if (const std::string* const given = valueOf(item, name)) return *given;
    if (name == "zxIpfpmPeriodSource") return {};
    if (name == "zxIpfpmMcpId" || name == "zxIpfpmDcpId")
        return device.strKWBAddress.empty() ? device.strDeviceIpAddress : device.strKWBAddress;
    return object.DefaultValue;
}

} // namespace

GlobalMibGroups LoadGlobalMibPduToMap() {
    const stMibParamGroup detailedErrors = group(2, {object("zxSnmpExtErrorCodeEnable", "164.1.1", kInteger, "1")});
    return {
        {kMcp,
         {group(1, {object("zxIpfpmMcpEnable", "316.1.1.1.1.0", kInteger, "1", kRowStatus),
                    object("zxIpfpmMcpId", "316.1.1.1.2.0", kIpAddress),
                    object("zxIpfpmMcpUdpPort", "316.1.1.1.3.0", kInteger, "65030")}),
          detailedErrors}},
        {kDcp, {group(1, dcpObjects({})), detailedErrors}},
        {kProbeDcp,
         {group(1, dcpObjects({object("zxIpfpmDcpMcpId", "316.2.1.1.6.0", kIpAddress),
                               object("zxIpfpmDcpMcpPort", "316.2.1.1.7.0", kInteger),
                               object("zxIpfpmDcpMcpVpnType", "316.2.1.1.9.0", kInteger)}))}},
    };
}

u32 ActivateGlobalMibToDevice(const GlobalMibGroups& all, const stIPFPMOperatorItem& item,
                              const stIPFPMDevInfo& device) {
    const int role = item.iRole == kMcpInstance ? kMcp : item.iRole == kDcpInstance ? kDcp : item.iRole;
    const auto ofRole = all.find(role);
    if (ofRole == all.end()) return 0;
    MibGroups groups = ofRole->second;
    for (stMibParamGroup& group : groups) {
        for (stMibParam& object : std::exchange(group.Params, {})) {
            auto value = SetGlobalSettingValue(object, item, device);
            if (!value) continue;
            object.DefaultValue = std::move(*value);
            group.Params.push_back(std::move(object));
        }
    }
    if (const u32 code = CIPFPMSnmpUtil(device).SetMibPdus(std::move(groups)))
        return failure(code, "Activate the Global failed, RoleType:" + std::to_string(item.iRole) +
                                 ", DevID:" + std::to_string(device.ulDevId));
    return 0;
}
