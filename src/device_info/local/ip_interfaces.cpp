#include "device_info/local/json_fields.h"
#include "device_info/local/local_lookups.h"
#include "device_info/local/rest.h"
#include "pm_common/failure.h"
#include "pm_common/inventory.h"

namespace {

const JsonField<IPIfTab> kFields[] = {
    {"devid", &IPIfTab::iDevID, "ipIfTab.iDevID:"},
    {"iIfIndex", &IPIfTab::iIfIndex, "ipIfTab.iIfIndex:"},
    {"iIfType", &IPIfTab::uIfType, "ipIfTab.uIfType:"},
    {"szIfIPAddr", &IPIfTab::szIfIPAddr, "ipIfTab.szIfIPAddr: "},
    {"szIfIPMask", &IPIfTab::szIfIPMask, "ipIfTab.szIfIPMask:"},
    {"szIfNetAddr", &IPIfTab::szIfNetAddr, "ipIfTab.szIfNetAddr:"},
    {"szPortDescr", &IPIfTab::szPortDescr, "ipIfTab.szPortDescr:"},
    {"uIfAdminStat", &IPIfTab::uIfAdminStat, "ipIfTab.uIfAdminStat:"},
    {"uIfOperStat", &IPIfTab::uIfOperStat, "subMap.uIfOperStat:"},
};

// Adds the interfaces of a page. `page` is the requested page, and returns the one in the answer.
u32 ParseGetDevIPIfInfoFromRest(const Json::Value& answer, std::map<u32, std::list<IPIfTab>>& interfaces, int& page,
                                int& pages) {
    LogProcess::Info("******recieved the jRsp from Zarvo. ");
    if (answer.isNull()) {
        LogProcess::Warn("Parse the strRspBody to getQueryDevIPIfInfoRsp is nullValue.");
        return rc::Failed;
    }
    LogProcess::Info("Parse the strRspBody to getQueryDevIPIfInfoRsp success.");
    if (const auto came = loggedField<std::string>(answer, "currentPage", "ParseSubMapInfoRespFromRest currentPage:");
        !came.empty())
        page = static_cast<int>(leadingNumber(came.c_str()));
    loggedField<int>(answer, "totalNum", "ParseSubMapInfoRespFromRest totalNum:");
    pages = loggedField<int>(answer, "totalPageNo", "ParseSubMapInfoRespFromRest totalPageNo:");
    if (answer.isObject() && answer["objList"].isArray())
        for (const Json::Value& object : answer["objList"]) {
            IPIfTab entry;
            readFields(object, kFields, entry, LogProcess::Info);
            interfaces[entry.iDevID].push_back(std::move(entry));
        }
    return rc::Ok;
}

} // namespace

u32 CGrxCommonInterfaces::GetDevIPIfInfoFromZarvo(const std::list<u32>& devIds,
                                                  std::map<u32, std::list<IPIfTab>>& interfaces) {
    Json::Value request;
    for (const u32 devId : devIds) request["devIds"].append(devId);
    request["pageSize"] = 200;
    for (int asked = 1, page, pages = 1; asked <= pages; asked = page + 1) {
        request["pageNo"] = page = asked;
        Json::Value answer;
        if (const int code = CPMSCommonFunctions::sendUrlbyIR("POST", "/rest/gnldev/v1/devipifinfo/instances", answer,
                                                              request, kRestSeconds))
            return failure(u32(code), "Query DevIPIfInfo failed to send JsonMessage.");
        if (const u32 code = ParseGetDevIPIfInfoFromRest(answer, interfaces, page, pages))
            return failure(code, "[ParseGetDevIPIfInfoFromRest] failed to parse dev if info which gets from Zarvo.");
        if (page < pages && (page < asked || page >= kMostPages))
            return failure(rc::Failed, "Asked for page " + std::to_string(asked) +
                                           " of the IP interfaces, but got page " + std::to_string(page));
    }
    LogProcess::Info("The totalSize gets from Zarvo is " + std::to_string(interfaces.size()));
    return rc::Ok;
}
