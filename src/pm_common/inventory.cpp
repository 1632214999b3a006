#include "pm_common/inventory.h"

#include "common/result_codes.h"
#include "http_forwarder/http_forwarder.h"
#include "json_helpers/json_utils.h"
#include "pm_common/failure.h"
#include "pm_common/inventory_filter.h"
#include "zarvo_sdk/free.h"
#include "zarvo_taskmgr/silent_neighbours.h"

#include <curl/curl.h>
#include <json/value.h>

#include <algorithm>
#include <atomic>
#include <chrono>
#include <memory>
#include <set>

namespace {

constexpr std::size_t kPack = 50;
constexpr int kSeconds = 60;
thread_local std::string t_className;
std::atomic<unsigned> s_outages = 0, s_failures = 0;

// Services that answer from their own data. If one doesn't respond, not every caller waits for it.
constexpr std::string_view kInventory[] = {"/rest/resource/", "/rest/topology/", "/rest/gnldev/"};

// Without a session, a gateway may return a login page. For an unknown object it may return nothing.
bool isJson(std::string_view body) {
    body.remove_prefix(std::min(body.find_first_not_of(" \t\r\n"), body.size()));
    return body.empty() || body.starts_with('{') || body.starts_with('[') || body.starts_with("null");
}

void ask(const NETP::SendHttpMsgReqStruct& request, std::string_view path, NETP::SendHttpMsgRspStruct& response) {
    static SilentNeighbours silent;
    const auto service =
        std::ranges::find_if(kInventory, [&](std::string_view name) { return path.starts_with(name); });
    if (service == std::end(kInventory)) return NETP::DirectSendTheHttpMsg(request, response);
    const std::string name = request.url.substr(0, request.url.size() - path.size()).append(*service);
    response = {.errorCode = rc::SendFailed};
    silent.ask(name, request.timeout, [&](std::chrono::seconds patience) {
        NETP::SendHttpMsgReqStruct question = request;
        question.timeout = patience;
        NETP::DirectSendTheHttpMsg(question, response);
        return response.errorCode == 0;
    });
    if (response.errorCode == 0 && response.IsSucceedStatusCode() && isJson(response.body)) return;
    ++s_failures;
    const int status = response.httpStatus;
    if (status < 400 || status == 401 || status > 500) ++s_outages; // the others may concern only this object
}

Json::Value groupOf(const UrlInfo::Condition& condition) {
    Json::Value item;
    item["name"] = condition.attribute;
    item["operator"] = condition.op;
    if (condition.op == "in" || condition.op == "not in" || condition.values.size() > 1) {
        item["value"] = Json::arrayValue;
        for (const std::string& value : condition.values) item["value"].append(value);
    } else if (!condition.values.empty())
        item["value"] = condition.values.front();
    Json::Value group;
    group["logOp"] = "and";
    group["simple"].append(item);
    return group;
}

// The parts of a group are joined by the same word, so a new group begins where the word changes: (a and b) or c.
Json::Value document(const UrlInfo& info) {
    Json::Value filter;
    for (const UrlInfo::Condition& condition : info.conditions) {
        if (filter.isNull()) {
            filter = groupOf(condition);
            continue;
        }
        const char* const logOp = condition.logOp == "or" ? "or" : "and";
        if (!filter.isMember("complex") || filter["logOp"] != logOp) {
            Json::Value before;
            before.swap(filter);
            filter["complex"].append(before);
            filter["logOp"] = logOp;
        }
        filter["complex"].append(groupOf(condition));
    }
    Json::Value all;
    all["filter"] = filter;
    return all;
}

// Adds this attribute to the selector.
std::string selecting(const std::string& attributes, const std::string& attribute) {
    Json::Value selector;
    if (JsonUtils::ParseToJson(selector, attributes) != 0 || !selector.isArray() ||
        std::ranges::find(selector, Json::Value(attribute)) != selector.end())
        return attributes;
    selector.append(attribute);
    return JsonUtils::ToText(selector);
}

std::string pathOf(const UrlInfo& info) {
    using CPMSCommonFunctions::enodeURIParams;
    std::string condition;
    CPMSCommonFunctions::FillConditionValueForZarvo(info, condition);
    return "/rest/resource/v3/instances/objects/" + (info.className.empty() ? t_className : info.className) +
           "?limit=1000&content-selector=" + enodeURIParams(selecting(info.attributes, "resId")) +
           "&condition=" + enodeURIParams(condition);
}

// Adds the objects in an answer. `nextMarker` identifies the next page; it is "" after the last one.
uint32_t addPage(const std::string& body, StAnswerMap& answer, std::string& nextMarker) {
    Json::Value page;
    if (JsonUtils::ParseToJson(page, body) != 0) return rc::DecodeFailed;
    const Json::Value& objects = page.isObject() ? page["objList"] : page;
    if (objects.isArray())
        for (const Json::Value& object : objects) {
            if (!object.isObject()) continue;
            std::string key = memberText(object, "resId");
            if (key.empty()) key = memberText(object, "nativeId");
            const auto [it, added] = answer.try_emplace(key);
            if (!added) continue;
            for (const std::string& name : object.getMemberNames()) it->second[name] = textOf(object[name]);
            it->second["objId"] = key;
        }
    const Json::Value truncated = page.isObject() ? page["isTruncated"] : Json::Value();
    const bool more = truncated.isConvertibleTo(Json::booleanValue) && truncated.asBool();
    nextMarker = more ? memberText(page, "marker") : std::string();
    return rc::Ok;
}

uint32_t getPage(const std::string& path, StAnswerMap& answer, std::string& nextMarker) {
    std::string body;
    if (const int code = CPMSCommonFunctions::sendUrlbyIR("GET", path, body, Json::Value(), kSeconds))
        return static_cast<uint32_t>(code);
    return addPage(body, answer, nextMarker);
}

// Gets the pages starting at `marker`.
uint32_t getPages(const std::string& path, std::string marker, StAnswerMap& answer) {
    constexpr std::size_t mostPages = 10000; // if a service has more pages, the request fails
    for (std::set<std::string> known; !marker.empty();) {
        if (known.size() == mostPages || !known.insert(marker).second)
            return failure(rc::Failed, "The inventory's list of pages does not end, the last marker is " + marker);
        const std::string from = marker == "0" ? "" : "&marker=" + CPMSCommonFunctions::enodeURIParams(marker);
        if (const uint32_t code = getPage(path + from, answer, marker)) return code;
    }
    return rc::Ok;
}

// Nested attributes are requested with "__", but have "." in the answer.
std::string answeredName(std::string attribute) {
    if (const std::size_t at = attribute.find("__"); at != std::string::npos) attribute.replace(at, 2, ".");
    return attribute;
}

// Gets all objects except those with one of the values. The request can't express this: the values are split into
// packs, and conditions that each exclude fifty values would together return everything.
uint32_t getAllBut(const std::string& attribute, const std::list<std::string>& values, const UrlInfo& info,
                   StAnswerMap& answer) {
    UrlInfo wide = info;
    wide.attributes = selecting(info.attributes, attribute);
    StAnswerMap found;
    const uint32_t code = getPages(pathOf(wide), "0", found);
    const std::set<std::string> without(values.begin(), values.end());
    const std::string name = answeredName(attribute);
    std::erase_if(found, [&](const auto& object) {
        const auto value = object.second.find(name);
        return value != object.second.end() && without.contains(value->second);
    });
    answer.merge(found);
    return code;
}

} // namespace

void UrlInfo::insert(const std::string& op, const std::string& attribute, const std::string& value,
                     const std::string& logOp) {
    conditions.push_back({attribute, op, {value}, logOp});
}

void UrlInfo::insert(const std::string& attribute, const std::list<std::string>& values, const std::string& op) {
    conditions.push_back({attribute, op, values, "and"});
}

namespace CPMSCommonFunctions {

int sendUrlbyIR(const std::string& method, const std::string& path, std::string& answer, const Json::Value& body,
                int seconds) {
    NETP::SendHttpMsgReqStruct request{.method = method,
                                       .url = FrameUtil::GetIRReqHeadByAppVerJson() + path,
                                       .timeout = std::chrono::seconds(seconds),
                                       .body = body.isNull() ? std::string() : JsonUtils::ToText(body)};
    // The remote PM system returns history without pages: ten indicators of 48 ports take 50 MB a month.
    if (path.starts_with("/rest/legacyprovision/")) request.longestAnswer = 256u << 20;
    NETP::SendHttpMsgRspStruct response;
    ask(request, path, response);
    answer = std::move(response.body);
    if (response.errorCode != 0) return response.errorCode;
    return response.IsSucceedStatusCode() ? 0 : response.httpStatus;
}

int sendUrlbyIR(const std::string& method, const std::string& path, Json::Value& answer, const Json::Value& body,
                int seconds) {
    std::string text;
    const int code = sendUrlbyIR(method, path, text, body, seconds);
    JsonUtils::ParseToJson(answer, text);
    return code;
}

unsigned inventoryOutages() { return s_outages; }
unsigned inventoryFailures() { return s_failures; }
void noteInventoryOutage() { ++s_failures, ++s_outages; }

std::string enodeURIParams(const std::string& text) {
    const std::unique_ptr<char, Free<curl_free>> encoded(
        curl_easy_escape(nullptr, text.c_str(), static_cast<int>(text.size())));
    return encoded.get();
}

void FillConditionValueForZarvo(const UrlInfo& info, std::string& condition) {
    condition = info.conditions.empty() ? "{}" : JsonUtils::ToText(document(info));
}

int parseRespFromRest(const std::string& body, const std::string& url, StAnswerMap& answer) {
    std::string marker;
    uint32_t code = addPage(body, answer, marker);
    if (code == rc::Ok) code = getPages(url, marker, answer);
    return static_cast<int>(code);
}

void SplitPack(size_t size, const std::list<std::string>& values, std::map<int, std::list<std::string>>& packs) {
    packs.clear();
    for (const std::string& value : values) {
        if (packs.empty() || packs.rbegin()->second.size() >= size) packs[static_cast<int>(packs.size())];
        packs.rbegin()->second.push_back(value);
    }
}

uint32_t GetAttribFromRSS(const UrlInfo& info, StAnswerMap& answer, const std::string& marker,
                          std::string& nextMarker) {
    const std::string from = marker == "0" ? "" : "&marker=" + enodeURIParams(marker);
    return getPage(pathOf(info) + from, answer, nextMarker);
}

uint32_t SplitPackGetAttribFromRss(const std::string& attribute, const std::list<std::string>& values,
                                   const UrlInfo& info, StAnswerMap& answer, const std::string& op) {
    if (op == "not in") return getAllBut(attribute, values, info, answer);
    std::map<int, std::list<std::string>> packs;
    SplitPack(kPack, values, packs);
    for (const auto& [number, pack] : packs) {
        UrlInfo one = info;
        one.insert(attribute, pack, op);
        if (const uint32_t code = getPages(pathOf(one), "0", answer))
            return failure(code, "inventory request " + std::to_string(number + 1) + " of " +
                                     std::to_string(packs.size()) + " failed");
    }
    return rc::Ok;
}

void SetRestAndRssClassName(const std::string& className) { t_className = className; }

} // namespace CPMSCommonFunctions
