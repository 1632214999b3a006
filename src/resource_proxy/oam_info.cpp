#include "loggers/asn_info_logger.h"
#include "messages/commands.h"
#include "messages/qpmsoam.h"
#include "ne_gateway/ne_gateway.h"
#include "pm_common/failure.h"
#include "resource_proxy/queries.h"

#include <algorithm>

using namespace qPMSOAM;

namespace resource_proxy {
namespace {

constexpr std::chrono::seconds kTimeout{60};

QAsnOAMInfoReq localEndPoints(u32 neId, const std::string& interfaceName) {
    QAsnOAMInfoReq request{.iNeID = neId};
    request.oamFiltList.Append() = {
        {{.name = "ifName", .value = AsnOcts(interfaceName)}, {.name = "ifLocal", .value = "TRUE"}}};
    return request;
}

u64 SendCMDToGetOAMInfo(const QAsnOAMInfoReq& request, QAsnOAMInfoList& info) {
    QAsnOAMInfoRsp response;
    CAsnInfoLogger::logAsnInfo(request, 0, EnLogLevel::Info);
    u32 code = NEP::AskNE(request.iNeID.asUnsigned(), cmd::GetOAMInfo, request, response, kTimeout);
    CAsnInfoLogger::logAsnInfo(response, 0, EnLogLevel::Info);
    if (code == 0) code = response.oResult.result.asUnsigned();
    if (code != 0) return failure(code, "Failed to get oam, neid:" + std::to_string(request.iNeID.asUnsigned()));
    info = std::move(response.oamInfoList);
    return 0;
}

} // namespace

u64 CResProxyDBEngine::queryRmep(u32 leftDevId, u32 rightDevId, const std::string& interfaceName,
                                 std::optional<int>& mepId) {
    QAsnOAMInfoList atRight, atLeft;
    if (const u64 code = SendCMDToGetOAMInfo(localEndPoints(rightDevId, interfaceName), atRight)) return code;
    QAsnOAMInfoReq remote{.iNeID = leftDevId}; // the right device's end points, as the left one sees them
    for (const qcommon::QAsnNVSList& endPoint : atRight) {
        auto& filter = remote.oamFiltList.Append();
        filter.push_back({.name = "ifLocal", .value = "FALSE"});
        std::ranges::copy_if(endPoint, std::back_inserter(filter), [](const auto& pair) {
            return pair.name.text() == "mdName" || pair.name.text() == "maName" || pair.name.text() == "mepID";
        });
    }
    if (const u64 code = SendCMDToGetOAMInfo(remote, atLeft)) return code;
    for (const qcommon::QAsnNVSList& endPoint : atLeft)
        for (const auto& [name, value] : endPoint)
            if (name.text() == "mepID" && !mepId) mepId = static_cast<int>(leadingNumber(value.text()));
    return 0;
}

u64 CResProxyDBEngine::queryMaList(u32 devId, const std::string& interfaceName, std::list<StMaInfo>& associations) {
    QAsnOAMInfoList info;
    if (const u64 code = SendCMDToGetOAMInfo(localEndPoints(devId, interfaceName), info)) return code;
    for (const qcommon::QAsnNVSList& endPoint : info) {
        StMaInfo& association = associations.emplace_back();
        for (const auto& [name, value] : endPoint) {
            if (name.text() == "mdName") association.mdName = value.text();
            if (name.text() == "maName") association.maName = value.text();
        }
    }
    return 0;
}

} // namespace resource_proxy
