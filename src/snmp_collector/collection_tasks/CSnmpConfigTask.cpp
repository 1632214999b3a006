#include "snmp_collector/collection_tasks/CSnmpConfigTask.h"

#include "collect_core/collections/collector_commands.h"
#include "collect_core/collections/follow_ups.h"
#include "collect_core/collections/retry_while_away.h"
#include "collect_core/collections/updates.h"
#include "collect_core/library.h"
#include "collect_core/templates/template_checks.h"
#include "loggers/asn_info_logger.h"
#include "messages/asncommon.h"
#include "messages/asnrcgetsyncdata.h"
#include "messages/commands.h"
#include "messages/qpmsreschange.h"
#include "messages/qpmsservercollector.h"
#include "pm_common/command_handlers.h"
#include "pm_common/settings.h"
#include "snmp_collector/SnmpCollAppMgr.h"
#include "snmp_collector/collection_tasks/CSnmpSlaAttributeData.h"
#include "snmp_collector/collections/CMonitoringCollTaskMgr.h"
#include "snmp_collector/realtime/CRTPScheduleTask.h"

#include <cmath>
#include <cstdlib>

using namespace qPMSServerCollector;
using namespace qPMSServerCollectorBase;

namespace {

// Whether a collection of this collector uses it. This is only known in the database; an outage counts as use.
bool isUsed(u32 id, EnCheckType use) {
    return !retryWhileDatabaseIsAway(
        [&] { return !checkIfTemplateUsed(id, kSnmpCollectorProcess, g_nSnmpColProcHandle, use); });
}

template <class Request> void followUp(const ZarvoCmdMSG& message, const char* failure, void (*work)(const Request&)) {
    Request request;
    if (decode(message, request, failure))
        FollowUps::inDatabase().add([request = std::move(request), work] { work(request); });
}

std::list<u32> unusedOf(const QAsnDelTmplScheduleNotfy& request, EnCheckType use) {
    std::list<u32> ids;
    for (const AsnTinyInt id : request.lstDeletedIDs)
        if (!isUsed(id.asUnsigned(), use)) ids.push_back(id.asUnsigned());
    return ids;
}

} // namespace

std::span<const CommandHandler<CSnmpConfigTask>> CSnmpConfigTask::commands() {
    static constexpr CommandHandler<CSnmpConfigTask> handlers[] = {
        {cmd::DeviceDeleted, &CSnmpConfigTask::handleDeleteDeviceNotification},
        {cmd::ResourcesDeleted, &CSnmpConfigTask::handledelResNotfnFrmTopo},
        {cmd::DeleteDevice, &CSnmpConfigTask::handleDelDevRequest},
        {cmd::MibIndexesChanged, &CSnmpConfigTask::updateMibIndex},
        {cmd::MibIndexesUpdated, &CSnmpConfigTask::updateMibIndex},
        {cmd::DeleteSchedules, &CSnmpConfigTask::deleteSchedulePolicy},
        {cmd::UpdateSchedule, &CSnmpConfigTask::updateSchedulePolicy},
        {cmd::UpdateTCATemplate, &CSnmpConfigTask::updateMonitorTemplate},
        {cmd::DeleteTemplates, &CSnmpConfigTask::deleteTemplate},
        {cmd::UpdateDataTemplate, &CSnmpConfigTask::updateMonitorTemplate},
        {cmd::MonitoredResourcesDeleted, &CSnmpConfigTask::handledeleteResourceNotfn},
        {cmd::NEsMigratedIn, &CSnmpConfigTask::migrateNEs},
        {cmd::NEsMigratedOut, &CSnmpConfigTask::migrateNEs},
        {cmd::UpdateTrafficLimits, &CSnmpConfigTask::handleModifyHaapTrafficLimit},
        {cmd::GetTCAProcessorStatus, &CSnmpConfigTask::getQorvaneTCAConn},
    };
    return handlers;
}

void CSnmpConfigTask::ZarvoTaskCmdRecv(ZarvoCmdMSG* message) {
    serveCommand(*this, *message, commands(), "CSnmpConfigTask::ZarvoTaskCmdRecv,Invalid Command Code");
}

void CSnmpConfigTask::deleteSchedulePolicy(const ZarvoCmdMSG& message) {
    followUp<QAsnDelTmplScheduleNotfy>(
        message, "Decode Failed in Delte Schedule Policy CSnmpConfigTask::ZarvoTaskCmdRecv", [](const auto& request) {
            if (g_isRemoteCollector || delSchedulePolicy(unusedOf(request, EnCheckType::SchedulePolicy)) != rc::Ok)
                LogProcess::Warn("Failed to delete the schedule policies");
        });
}

void CSnmpConfigTask::deleteTemplate(const ZarvoCmdMSG& message) {
    followUp<QAsnDelTmplScheduleNotfy>(
        message, "Decode Failed in Delete Template CSnmpConfigTask::ZarvoTaskCmdRecv", [](const auto& request) {
            if (g_isRemoteCollector || delMonitoringTemplate(unusedOf(request, EnCheckType::Template)) != rc::Ok)
                LogProcess::Warn("Failed to delete the monitoring templates");
        });
}

void CSnmpConfigTask::updateSchedulePolicy(const ZarvoCmdMSG& message) {
    followUp<ASNRCGetSyncData::AsnScheduleInfo>(
        message, "Decode Failed in Update Schedule Policy CSnmpConfigTask::ZarvoTaskCmdRecv", [](const auto& request) {
            const u32 id = request.schedulePolicyID.asUnsigned();
            if (isUsed(id, EnCheckType::SchedulePolicy))
                LogProcess::Warn("The Schedule is being Used, will not be deleted or Modified");
            else if (delSchedulePolicy({id}) != rc::Ok)
                LogProcess::Warn("Failed to update the schedule policy");
        });
}

void CSnmpConfigTask::updateMonitorTemplate(const ZarvoCmdMSG& message) {
    LogProcess::Warn(message.header.cmdCode == cmd::UpdateDataTemplate
                         ? "Modify Data Monitoring template notification Received"
                         : "Modify TCA Monitoring template notification Received");
    // Either command may contain either kind of template. Both can be decoded as this one.
    followUp<QAsnPerfDataTemplate>(message, "Decode Failed in updateMonitorTemplate", [](const auto& request) {
        const u32 id = request.templateID.asUnsigned();
        if (!isUsed(id, EnCheckType::Template)) {
            if (delMonitoringTemplate({id}) != rc::Ok) LogProcess::Warn("Failed to update the Monitoring template");
        } else if (updateTempateInfo(id) != rc::Ok)
            CPMSLogger::writeLog({EnLogLevel::Warn}, "Failed to update Template Info, Template ID - %u", id);
    });
}

void CSnmpConfigTask::updateMibIndex(const ZarvoCmdMSG& message) {
    qPMSResChange::QAsnMibIndexChangedRpt request;
    if (!decode(message, request, "EXT_API_ERROR Decode Failed in Mib index change CSnmpConfigTask::updateMibIndex"))
        return;
    qcommon::QAsnErrInfoReturn response;
    const std::list<StResMibIndex> resources = mibIndexesOf(request);
    if (resources.empty()) {
        LogProcess::Warn("EXT_API_ERROR CSnmpConfigTask::updateMibIndex The mib index notification has empty list");
        CAsnInfoLogger::logAsnInfo(request, rc::EmptyInput, EnLogLevel::Error);
        response.result = u32{rc::EmptyInput};
    } else {
        if (CMonitoringCollTaskMgr::getInstance().updateResMibIndex(resources) != rc::Ok)
            LogProcess::Warn("CSnmpConfigTask::updateMibIndex,Failed to update the Mib Index");
        CSnmpSlaAttributeData::getInstance().updateResMibIndex(resources);
        if (g_pRTPScheduleTask) g_pRTPScheduleTask->updateResMibIndex(resources);
        FollowUps::inDatabase().add([resources] {
            if (retryWhileDatabaseIsAway([&] { return ::updateResMibIndex(resources); }) != rc::Ok)
                LogProcess::Warn("CSnmpConfigTask::updateMibIndex,Failed to update the DB for Mib Index");
        });
    }
    CPMSCommonFunctions::sendResponseMsg(this, response, &message);
}

void CSnmpConfigTask::handleModifyHaapTrafficLimit(const ZarvoCmdMSG& message) {
    followUp<ASNCommon::AsnHAAPTemplateModifyList>(
        message, "ASN Decode Failed, ASN Structure: AsnHAAPTemplateModifyList", [](const auto& request) {
            for (const auto& change : request) {
                const u32 id = change.templateID.asUnsigned();
                const double given = std::strtod(change.thresholdLimit.c_str(), nullptr);
                const long double limit = std::isnan(given) ? 0 : given;
                CPMSLogger::writeLog({EnLogLevel::Warn},
                                     "handleModifyHaapTrafficLimit for Template ID: (%u) ,Traffic Val :(%Lf)", id,
                                     limit);
                updateHaapTrafficLimitByTemplateId(id, limit);
                CMonitoringCollTaskMgr::getInstance().updateCollectionHaapTrafficLimit(id, limit);
            }
        });
}

void CSnmpConfigTask::getQorvaneTCAConn(const ZarvoCmdMSG& message) {
    CPMSLogger::writeLog({EnLogLevel::Info}, "Recieved request to check Qorvane TCA processor connectivity");
    ASNCommon::AsnErrorResponse response;
    response.errorCode = CQorvaneSNMPInterface::getInstance()->checkTCAConnection();
    if (response.errorCode != 0) LogProcess::Warn("Failed to get the status of TCA processor");
    CPMSCommonFunctions::sendResponseMsg(this, response, &message);
}
