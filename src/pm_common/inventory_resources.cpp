#include "pm_common/inventory.h"

#include "common/resource_list_plugin.h"
#include "common/result_codes.h"
#include "dbgate/dbgate.h"
#include "frame_support/Names.h"
#include "json_helpers/json_utils.h"
#include "pm_common/inventory_filter.h"
#include "pm_common/texts.h"
#include "pm_common/whole_number.h"
#include "tracelog/tracelog.h"
#include "zarvo_sdk/node.h"

#include <json/value.h>

#include <algorithm>
#include <dlfcn.h>
#include <map>
#include <optional>
#include <set>

namespace {

struct Resource {
    std::string resId;
    uint32_t devId = 0;
    Json::Value attributes;

    std::string text(const std::string& name) const { return memberText(attributes, name); }
};

uint32_t resources(const char* statement, const refl::CGnlClass& params, std::list<Resource>& found) {
    dao::CSqlSession session;
    dao::CCursorTable rows;
    if (session.Select(statement, params, rows).GetErrCode() != 0) return rc::StatementFailed;
    while (rows.FetchNextRow()) {
        Resource& one = found.emplace_back();
        one.resId = rows["RES_ID"].as<std::string>();
        one.devId = rows["DEV_ID"].as<uint32_t>();
        JsonUtils::ParseToJson(one.attributes, rows["ATTRIBUTES"].as<std::string>());
    }
    return rc::Ok;
}

using Port = std::pair<uint32_t, std::string>; // device, name

// "neid=12,ifname=GE0/0/1"
std::optional<Port> portOf(const std::string& resId) {
    FrameUtil::StrUIDParser id;
    if (!id.Parse(resId)) return std::nullopt;
    const auto devId = wholeNumber<uint32_t>(id.GetValue("neid"));
    const std::string name = id.GetValue("ifname");
    return devId && !name.empty() ? std::optional(Port(*devId, name)) : std::nullopt;
}

// The ports with these ids, and all ports of these devices.
uint32_t portsOfGateway(const std::list<std::string>& resIds, const std::set<uint32_t>& devIds,
                        std::list<Resource>& found) {
    using CPMSCommonFunctions::SplitPackGetAttribFromRss;
    std::list<std::string> neIds;
    for (const uint32_t devId : devIds) neIds.push_back("NE=" + std::to_string(devId));
    const UrlInfo ports{"FixedNetworkLTP", R"(["nativeId","neNativeId","name","portIndex"])", {}};
    StAnswerMap answer; // by the gateway's own ids
    uint32_t code = SplitPackGetAttribFromRss("nativeId", resIds, ports, answer, "in");
    if (code == rc::Ok) code = SplitPackGetAttribFromRss("neNativeId", neIds, ports, answer, "in");
    for (const auto& [id, port] : answer) {
        Resource& one = found.emplace_back();
        for (const auto& [name, value] : port) one.attributes[name] = value;
        one.resId = one.text("nativeId");
        const std::string devId = CPMSCommonFunctions::convertMEToNEID(one.text("neNativeId"));
        one.devId = wholeNumber<uint32_t>(devId).value_or(0);
    }
    return code;
}

// The resources that callers identify by the inventory's id, or by device and port name.
class Directory {
public:
    uint32_t load(const std::list<StructResFilter>& filters) {
        std::list<std::string> resIds, withoutPort;
        std::set<uint32_t> devIds;
        for (const StructResFilter& filter : filters) {
            resIds.push_back(filter.resId);
            if (const auto port = portOf(filter.resId))
                devIds.insert(port->first);
            else
                withoutPort.push_back(filter.resId);
        }
        uint32_t code = rc::Ok;
        if (!ns_zarvosdk_wrap::GetIRBaseURL().empty()) code = portsOfGateway(withoutPort, devIds, m_resources);
        if (code == rc::Ok) code = resources("pm_common::objectsNamed", {{"resIds", resIds}}, m_resources);
        if (code == rc::Ok && !devIds.empty())
            code = resources("pm_common::portsOfDevices", {{"devIds", std::list(devIds.begin(), devIds.end())}},
                             m_resources);
        for (const Resource& one : m_resources) {
            m_byId.emplace(one.resId, &one);
            m_byPort.emplace(Port(one.devId, one.text("name")), &one);
        }
        return code;
    }

    const Resource* find(const std::string& resId) const {
        if (const auto it = m_byId.find(resId); it != m_byId.end()) return it->second;
        const auto port = portOf(resId);
        const auto it = port ? m_byPort.find(*port) : m_byPort.end();
        return it == m_byPort.end() ? nullptr : it->second;
    }

private:
    std::list<Resource> m_resources;
    std::map<std::string, const Resource*> m_byId;
    std::map<Port, const Resource*> m_byPort;
};

// The plug-in exports the same function names as the other resource lists, so its symbols are kept local. It stays
// open.
uint32_t fromOamPlugin(int userId, const std::list<StructResFilter>& filters, int operation,
                       std::list<StResAttrPair>& pairs) {
    static const auto entry = [] {
        void* library = ::dlopen("libpm_oam_resources.so", RTLD_NOW | RTLD_LOCAL);
        void* found = library ? ::dlsym(library, "getResourceAttribute") : nullptr;
        if (!found) LogProcess::Error(rc::Failed, std::string("no OAM resources: ") + ::dlerror());
        return reinterpret_cast<decltype(&getResourceAttribute)>(found);
    }();
    return entry ? static_cast<uint32_t>(entry(userId, filters, operation, pairs)) : uint32_t(rc::Failed);
}

} // namespace

uint32_t CLoadResourceCommonInterface::getResourceAttribute(uint32_t, const std::string& tdtName, int userId,
                                                            const std::list<StructResFilter>& filters,
                                                            int attrOperation, std::list<StResAttrPair>& pairs) {
    if (tdtName == "OAM") return fromOamPlugin(userId, filters, attrOperation, pairs);
    Directory directory;
    if (const uint32_t code = directory.load(filters)) return code;
    for (const StructResFilter& filter : filters) {
        const Resource* resource = directory.find(filter.resId);
        if (!resource) continue;
        std::string value = resource->text(attrOperation == 0 ? "portIndex" : "name");
        if (attrOperation != 0 && value.empty()) value = filter.resId.substr(filter.resId.rfind('=') + 1);
        if (!value.empty()) pairs.push_back({filter.resId, value});
    }
    return rc::Ok;
}

int CLoadResourceCommonInterface::getResIdbyIndex(int, uint32_t neId,
                                                  const std::list<std::list<StMibIndexResAttrPair>>& descriptions,
                                                  std::list<_StResIdNamePair>& found) {
    std::list<Resource> ofDevice;
    if (const uint32_t code = resources("pm_common::objectsOfDevice", {{"devId", neId}}, ofDevice))
        return static_cast<int>(code);
    for (const auto& description : descriptions)
        for (const Resource& resource : ofDevice)
            if (std::ranges::all_of(description, [&](const StMibIndexResAttrPair& pair) {
                    return resource.text(pair.mibIndex) == pair.attrValue;
                }))
                found.push_back({resource.text("portIndex"), resource.resId, resource.text("name")});
    return rc::Ok;
}
