#include "adapters/ksl8/indicator_cfg.h"

#include "common/result_codes.h"
#include "pm_common/failure.h"
#include "pm_common/files.h"
#include "pm_common/texts.h"
#include "xml_helpers/xml_file.h"
#include "zarvo_sdk/server_paths.h"

namespace ksl8 {

namespace {

void fillIndicatorMaps(const XmlElement& entry, IndicatorCfgMap& byDeviceNumber, IndicatorCfgMap& byIndicator) {
    const auto attribute = [&](const char* name) {
        const auto found = entry.attributes.find(name);
        return found != entry.attributes.end() ? trim(found->second) : "";
    };
    const std::string number = attribute("IndID"), indicator = attribute("Value");
    if (number.empty() || indicator.empty()) return LogProcess::Info("Config file format is wrong!");
    byDeviceNumber.emplace(number, indicator);
    byIndicator.emplace(indicator, number);
}

void formMap(const XmlElement& parent, IndicatorCfgMap& byDeviceNumber, IndicatorCfgMap& byIndicator) {
    for (const XmlElement& element : parent.children) {
        if (element.name == "CFG") fillIndicatorMaps(element, byDeviceNumber, byIndicator);
        formMap(element, byDeviceNumber, byIndicator);
    }
}

} // namespace

u32 CParseIndicatorCfg::parseConfigFile(IndicatorCfgMap& byDeviceNumber, IndicatorCfgMap& byIndicator) {
    std::string path;
    ns_zarvosdk_wrap::GrxGetServerPath(path, "", "rtsp/QZWPMS");
    path += "/etc/oss_cfg/pms/qzw/revadi/conf/IndicatorCfg.xml";
    if (!CPMSCommonFunctions::isFileExists(path))
        return failure(rc::Failed, "Config File does not exists ,File name : " + path);
    const auto root = ReadXmlFile(path);
    if (!root) return rc::Failed; // already logged
    formMap(*root, byDeviceNumber, byIndicator);
    return rc::Ok;
}

u32 deviceIndicator(const IndicatorCfgMap& byIndicator, u32 indicatorId) {
    const std::string key = std::to_string(indicatorId);
    const auto entry = byIndicator.lower_bound(key);
    const bool isNamed = entry != byIndicator.end() && entry->first == key;
    return isNamed ? static_cast<u32>(std::strtol(entry->second.c_str(), nullptr, 10)) : 0;
}

} // namespace ksl8
