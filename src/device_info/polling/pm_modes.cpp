#include "common/result_codes.h"
#include "device_info/device_batches.h"
#include "device_info/polling/device_mgmt.h"
#include "loggers/asn_info_logger.h"
#include "messages/commands.h"
#include "messages/qip8021agop.h"
#include "ne_gateway/ne_gateway.h"
#include "pm_common/failure.h"

#include <algorithm>

using namespace std::chrono_literals;
using std::to_string;

namespace {

constexpr int kEnabled = 1, kDisabled = 2;

// Queries zxY1731PmModeEnable from the NE managers. Returns 0, or the code of a manager that failed.
template <class Take> u32 queryPmModes(qcommon::QAsnNEIDList neIds, Take take) {
    LogProcess::Info("send a request to get zxY1731PmModeEnable");
    qip8021agop::QAsnQueryEthOamGlobalInfoReq request;
    request.neIDList = std::move(neIds);
    CAsnInfoLogger::logAsnInfo(request, 0, EnLogLevel::Warn);
    NEP::CAsnNECmd command;
    NEP::CNEPHelper::New_MultiNECmdImpl(command, cmd::QueryEthOamInfo, request, request.neIDList, 60s);
    u32 result = command.Send() ? rc::Ok : rc::Failed;
    unsigned long code = 0;
    for (qip8021agop::QAsnQueryEthOamGlobalInfoRsp answer; command.Receive(code, answer);) {
        CAsnInfoLogger::logAsnInfo(answer, code, EnLogLevel::Warn);
        if (code != 0 || answer.oResult.result != 0) {
            result = code != 0 ? u32(code) : u32(rc::Failed);
            continue;
        }
        for (const auto& ne : answer.lstOamGlobalInfos) {
            LogProcess::Warn("The Y1731 pm mode query from IP is " + to_string(ne.iPmModeEnable) + ", NEID-" +
                             to_string(ne.neID));
            take(ne.neID.asUnsigned(), static_cast<int>(ne.iPmModeEnable));
        }
    }
    return result;
}

} // namespace

int CPMSnmpDeviceMgmt::getPMModeStatusforNE(u32 neId) {
    const int mode = [&] {
        const std::lock_guard lock(m_mtxPmMode);
        const auto found = m_mapPmMode.find(neId);
        return found != m_mapPmMode.end() ? found->second : kDisabled;
    }();
    LogProcess::Info("get Y1731 pm mode for device:" + to_string(neId) + ", PM MODE is: " + to_string(mode));
    return mode;
}

u32 CPMSnmpDeviceMgmt::fetchPMModeStatusForNE(const std::set<u32>& neIds) {
    std::list<u32> unenabled;
    for (const u32 neId : neIds)
        if (getPMModeStatusforNE(neId) != kEnabled) unenabled.push_back(neId);
    LogProcess::Info("unenableDevIdLst size is :" + to_string(unenabled.size()));
    // A manager that doesn't respond ends the query, so the next query begins with the NEs that follow.
    std::ranges::rotate(unenabled, std::ranges::upper_bound(unenabled, m_lastPmModeNe.load()));
    GetPmModeByQcmdBatch(unenabled);
    return rc::Ok;
}

u32 CPMSnmpDeviceMgmt::GetPmModeByQcmdBatch(const std::list<u32>& neIds) {
    const u32 code = inBatches(neIds, kNeManagerBatch, [this](auto batch) {
        m_lastPmModeNe = batch.back().asUnsigned();
        return queryPmModes(std::move(batch), [this](u32 neId, int mode) {
            if (mode != kEnabled) return;
            const std::lock_guard lock(m_mtxPmMode);
            m_mapPmMode[neId] = mode;
        });
    });
    return code == rc::Ok ? code : failure(code, "query PM mode failed.");
}

u32 CPMSnmpDeviceMgmt::GetPmModeByQcmd(u32 neId, int& mode) {
    LogProcess::Info("send a request to device:" + to_string(neId) + " to get zxY1731PmModeEnable");
    const u32 code = queryPmModes({{neId}}, [&](u32, int answered) { mode = answered; });
    return code == rc::Ok ? code : failure(code, "query PM mode failed. Devid is:" + to_string(neId));
}
