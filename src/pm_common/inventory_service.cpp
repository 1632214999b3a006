#include "pm_common/inventory.h"

#include "dbgate/dbgate.h"
#include "http_forwarder/http_forwarder.h"
#include "json_helpers/json_utils.h"
#include "pm_common/inventory_filter.h"
#include "pm_common/texts.h"
#include "pm_common/whole_number.h"
#include "tracelog/tracelog.h"
#include "zarvo_sdk/free.h"

#include <curl/curl.h>
#include <json/value.h>

#include <algorithm>
#include <memory>
#include <stdexcept>
#include <vector>

// Answers requests from the inventory's tables, so that an installation can poll its devices without an external
// server.

using Json::Value;

namespace {

using Texts = std::vector<std::string>;

constexpr std::size_t kPage = 1000;

struct Request {
    std::string path;
    std::map<std::string, std::string> query;
    const Value& body;

    Value document(const char* parameter) const {
        Value value;
        if (const auto it = query.find(parameter); it != query.end()) JsonUtils::ParseToJson(value, it->second);
        return value;
    }
    std::string text(const char* parameter) const {
        const auto it = query.find(parameter);
        return it == query.end() ? std::string() : it->second;
    }
};

std::string decoded(const std::string& text) { // "%0A" is a line feed; "+" is not decoded
    int size = 0;
    const std::unique_ptr<char, Free<curl_free>> plain(
        curl_easy_unescape(nullptr, text.c_str(), static_cast<int>(text.size()), &size));
    return {plain.get(), static_cast<std::size_t>(size)};
}

dao::CCursorTable select(const char* statement, const refl::CGnlClass& params) {
    dao::CSqlSession session;
    dao::CCursorTable rows;
    const auto status = session.Select(statement, params, rows);
    if (status.GetErrCode() != 0) throw std::runtime_error(status.GetErrText());
    return rows;
}

Texts firstColumn(dao::CCursorTable rows, const std::string& prefix = {}) {
    Texts texts;
    while (rows.FetchNextRow()) texts.push_back(prefix + rows[0].as<std::string>());
    return texts;
}

std::vector<uint32_t> deviceIds(const Texts& nativeIds) { // "NE=12"
    std::vector<uint32_t> ids;
    for (const std::string& nativeId : nativeIds)
        if (const auto id = wholeNumber<uint32_t>(CPMSCommonFunctions::convertMEToNEID(nativeId))) ids.push_back(*id);
    return ids;
}

std::string nativeId(const refl::CValue& devId) { return "NE=" + devId.AsString(); }

// ---- devices and other objects, sorted and identified by "resId"

class Objects {
public:
    virtual ~Objects() = default;
    virtual std::optional<Texts>
    namedIn(const Value& filter) const = 0; // the objects that the filter allows, if it lists them
    virtual Texts after(const std::string& resId) const = 0;
    virtual std::vector<Value> load(const Texts& resIds) const = 0;
};

class Devices : public Objects {
    std::optional<Texts> namedIn(const Value& filter) const override {
        auto ids = allowedValues(filter, {"resId", "nativeId", "id", "logicID"});
        if (!ids)
            if (const auto addresses = allowedValues(filter, {"ipAddress"}))
                ids = firstColumn(select("pm_common::devicesWithAddress", {{"addresses", *addresses}}));
        if (ids)
            for (std::string& id : *ids)
                if (!id.starts_with("NE=")) id.insert(0, "NE=");
        return ids;
    }
    Texts after(const std::string& resId) const override {
        const std::string devId = resId.empty() ? resId : resId.substr(3);
        return firstColumn(select("pm_common::devicesAfter", {{"after", devId}, {"count", kPage}}), "NE=");
    }
    std::vector<Value> load(const Texts& resIds) const override {
        std::vector<Value> devices;
        for (auto row = select("pm_common::devices", {{"devIds", deviceIds(resIds)}}); row.FetchNextRow();) {
            const auto text = [&](const char* column) { return row[column].as<std::string>(); };
            Value device;
            device["resId"] = device["nativeId"] = nativeId(row["DEV_ID"]);
            device["logicID"] = row["DEV_ID"].as<uint32_t>();
            device["name"] = device["devSysName"] = text("DEV_NAME");
            device["ipAddress"] = text("IP_ADDR");
            device["macAddress"] = device["mac"] = text("MAC_ADDR");
            device["version"] = text("DETAIL_VERSION");
            device["devTypeID"] = device["detailDevType"] = row["DEV_TYPE_ID"].as<int>();
            device["productName"] = device["detailDevTypeName"] = text("DEV_TYPE_NAME");
            device["location"] = text("LOCATION");
            device["IP.asNumber"] = row["AS_NUMBER"].as<uint32_t>();
            device["container"] = false;
            devices.push_back(std::move(device));
        }
        return devices;
    }
};

class OfClass : public Objects {
public:
    explicit OfClass(std::string name) : m_name(std::move(name)) {}

private:
    std::optional<Texts> namedIn(const Value& filter) const override { return allowedValues(filter, {"resId", "id"}); }
    Texts after(const std::string& resId) const override {
        return firstColumn(select("pm_common::objectsAfter", {{"class", m_name}, {"after", resId}, {"count", kPage}}));
    }
    std::vector<Value> load(const Texts& resIds) const override {
        std::vector<Value> objects;
        for (auto row = select("pm_common::objects", {{"class", m_name}, {"resIds", resIds}}); row.FetchNextRow();) {
            Value object;
            JsonUtils::ParseToJson(object, row["ATTRIBUTES"].as<std::string>());
            if (!object.isObject()) object = Json::objectValue;
            object["resId"] = row["RES_ID"].as<std::string>();
            objects.push_back(std::move(object));
        }
        return objects;
    }

    const std::string m_name;
};

// Returns the requested attributes, with the object's own names. "resId" is always included, because it is the key of
// answers.
Value selected(const Value& object, const Value& selector) {
    if (!selector.isArray() || selector.empty()) return object;
    Value part;
    part["resId"] = object["resId"];
    for (const Value& attribute : selector)
        if (const std::string name = attribute.isString() ? storedName(object, attribute.asString()) : "";
            !name.empty())
            part[name] = object[name];
    return part;
}

// Returns at most `limit` matching objects after the marker, in order. The resId of the last one is the next marker.
Value matching(const Objects& objects, const Value& filter, const Value& selector, std::string marker,
               std::size_t limit, bool& truncated) {
    auto named = objects.namedIn(filter);
    if (named) {
        std::ranges::sort(*named);
        named->erase(std::unique(named->begin(), named->end()), named->end());
    }
    const auto next = [&] {
        if (!named) return objects.after(marker);
        const auto from = std::ranges::upper_bound(*named, marker);
        return Texts(from, from + std::min<std::ptrdiff_t>(kPage, named->end() - from));
    };
    Value found(Json::arrayValue);
    for (Texts ids; !(ids = next()).empty(); marker = ids.back()) {
        std::vector<Value> loaded = objects.load(ids);
        std::ranges::sort(loaded, {}, [](const Value& object) { return object["resId"].asString(); });
        for (const Value& object : loaded) {
            if (!fits(filter, object)) continue;
            if (truncated = found.size() == limit; truncated) return found;
            found.append(selected(object, selector));
        }
    }
    return found;
}

Value page(const Objects& objects, const Request& request, const char* condition) {
    const Value filter = request.document(condition), selector = request.document("content-selector");
    bool truncated = false;
    if (filter.isObject() && filter.isMember("condition")) // requests a list without a wrapper
        return matching(objects, filter, selector, "", SIZE_MAX, truncated);
    const std::size_t limit =
        std::clamp<std::size_t>(wholeNumber<std::size_t>(request.text("limit")).value_or(kPage), 1, kPage);
    Value answer;
    answer["objList"] = matching(objects, filter, selector, request.text("marker"), limit, truncated);
    answer["isTruncated"] = truncated;
    answer["marker"] = truncated ? answer["objList"][answer["objList"].size() - 1]["resId"] : Value("");
    return answer;
}

// ---- requests

Value networkElements(const Request& request) { return page(Devices(), request, "conditions"); }

Value objectsOfClass(const Request& request) {
    const std::string name = request.path.substr(request.path.rfind('/') + 1);
    if (name == "FixedNetworkElement" || name == "SYS_NetworkDevice") return page(Devices(), request, "condition");
    return page(OfClass(name), request, "condition");
}

// Communities and pass phrases are returned in their stored form, which is encrypted.
Value snmpParameters(const Request& request) {
    struct Attribute {
        const char *name, *column;
        bool isText = false;
    };
    static constexpr Attribute attributes[] = {
        {"version", "VERSION"},
        {"getCommunity", "GET_COMMUNITY", true},
        {"setCommunity", "SET_COMMUNITY", true},
        {"port", "PORT"},
        {"statusPollInterval", "STATUS_POLL_INTERVAL"},
        {"confPollInterval", "CONF_POLL_INTERVAL"},
        {"timeout", "TIMEOUT"},
        {"retries", "RETRIES"},
        {"useGetBulk", "USE_GET_BULK"},
        {"minRepeat", "MIN_REPEAT"},
        {"maxRepeat", "MAX_REPEAT"},
        {"devUserName", "USER_NAME", true},
        {"contextName", "CONTEXT_NAME", true},
        {"contextId", "CONTEXT_ID", true},
        {"authProtocal", "AUTH_PROTOCOL"},
        {"authPwd", "AUTH_PWD", true},
        {"privProtocal", "PRIV_PROTOCOL"},
        {"privPwd", "PRIV_PWD", true},
        {"location", "LOCATION", true},
        {"engineId", "ENGINE_ID", true},
    };
    Texts nativeIds;
    for (const Value& id : request.body["nativeIds"])
        if (id.isString()) nativeIds.push_back(id.asString());
    Value answer;
    answer["isTruncated"] = false;
    answer["marker"] = "";
    answer["objList"] = Json::arrayValue;
    for (auto row = select("pm_common::snmpParameters", {{"devIds", deviceIds(nativeIds)}}); row.FetchNextRow();) {
        Value device;
        device["nativeId"] = nativeId(row["DEV_ID"]);
        for (const auto& [name, column, isText] : attributes)
            device[name] = isText ? Value(row[column].as<std::string>()) : Value(row[column].as<int>());
        answer["objList"].append(device);
    }
    return answer;
}

std::string maskOf(const std::string& prefix) { // "/24"
    const int bits = std::clamp(wholeNumber<int>(prefix).value_or(32), 0, 32);
    const uint32_t mask = bits == 0 ? 0 : ~0u << (32 - bits);
    std::string text;
    for (int shift = 24; shift >= 0; shift -= 8) text += std::to_string(mask >> shift & 255) + (shift ? "." : "");
    return text;
}

Value interfaces(const Request& request) { // the ports that have an address
    std::vector<uint32_t> devIds;
    for (const Value& id : request.body["devIds"])
        if (id.isUInt()) devIds.push_back(id.asUInt());
    const auto number = [&](const char* name, int dflt) {
        const Value& value = request.body[name];
        return value.isInt() && value.asInt() > 0 ? value.asInt() : dflt;
    };
    const int pageSize = number("pageSize", 200), pageNo = number("pageNo", 1);

    Value answer;
    answer["objList"] = Json::arrayValue;
    int total = 0;
    for (auto row = select("pm_common::portsOfDevices", {{"devIds", devIds}}); row.FetchNextRow();) {
        Value port;
        JsonUtils::ParseToJson(port, row["ATTRIBUTES"].as<std::string>());
        const std::string address = memberText(port, "IP.addrv4");
        if (address.empty() || total++ / pageSize != pageNo - 1) continue;
        const std::size_t slash = std::min(address.find('/'), address.size());
        Value entry;
        entry["devid"] = row["DEV_ID"].as<uint32_t>();
        entry["iIfIndex"] = wholeNumber<int>(memberText(port, "portIndex")).value_or(0);
        entry["szIfIPAddr"] = address.substr(0, slash);
        entry["szIfIPMask"] = slash < address.size() ? maskOf(address.substr(slash + 1)) : "";
        entry["szPortDescr"] = memberText(port, "name");
        answer["objList"].append(entry);
    }
    answer["currentPage"] = std::to_string(pageNo);
    answer["totalNum"] = total;
    answer["totalPageNo"] = (total + pageSize - 1) / pageSize;
    return answer;
}

Value noNodes(const Request&) {
    Value answer;
    answer["hasNext"] = answer["isTruncated"] = false;
    answer["marker"] = "";
    answer["dataList"] = answer["objList"] = Json::arrayValue;
    return answer;
}

// Without an external fault service, alarms are in tables, and the process that reports them also clears them.
Value alarmsTaken(const Request&) { return Json::objectValue; }

constexpr struct {
    std::string_view method, path; // if a path ends in "/", it includes everything below
    Value (*answer)(const Request&);
} kRequests[] = {
    {"GET", "/rest/resource/v1/networkelements/instances", networkElements},
    {"GET", "/rest/resource/v3/instances/objects/", objectsOfClass},
    {"POST", "/rest/resource/v2/nes/devsnmpparams/action/batch-query", snmpParameters},
    {"POST", "/rest/gnldev/v1/devipifinfo/instances", interfaces},
    {"GET", "/rest/topology/v3/", noNodes},
    {"POST", "/rest/topology/v3/", noNodes},
    {"PUT", "/rest/fault/v1/alarms", alarmsTaken},
};

[[maybe_unused]] const bool kEntered = (NETP::SetLocalService(inventory::answer), true);

} // namespace

std::pair<int, Value> inventory::answer(const std::string& method, const std::string& pathAndQuery, const Value& body) {
    const std::size_t question = std::min(pathAndQuery.find('?'), pathAndQuery.size());
    const Value none(Json::objectValue);
    Request request{pathAndQuery.substr(0, question), {}, body.isObject() ? body : none};
    const std::string query = pathAndQuery.substr(std::min(question + 1, pathAndQuery.size()));
    for (const std::string& parameter : CPMSCommonFunctions::SplitStr(query, "&")) {
        const std::size_t equals = std::min(parameter.find('='), parameter.size());
        request.query[decoded(parameter.substr(0, equals))] =
            decoded(parameter.substr(std::min(equals + 1, parameter.size())));
    }
    const auto known = std::ranges::find_if(kRequests, [&](const auto& one) {
        return one.method == method &&
               (one.path.ends_with('/') ? request.path.starts_with(one.path) : request.path == one.path);
    });
    if (known == std::end(kRequests)) return {404, Value()};
    try {
        return {200, known->answer(request)};
    } catch (const std::exception& e) {
        LogProcess::Error(0, method + " " + request.path + " failed: " + e.what());
        return {500, Value()};
    }
}
