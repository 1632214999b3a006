/*
 * Turns the outcome of collection rounds into records for the data queue, and the outcome of tests
 * into messages for the client that asked. Both have one path for rounds with values and one for
 * rounds that failed, where an error code takes the place of the values. Records of the HAAP group
 * with a short period take two ways: the original goes to the queue, and a copy goes to m_haap,
 * which later adds the combined record to the same queue.
 */
#include "snmp_collector/reports/CSnmpDataReportHandler.h"

#include "loggers/pms_logger.h"
#include "messages/pms_server_collector.h"
#include "pm_common/snmp_requests.h"
#include "snmp_collector/SnmpCollAppMgr.h"
#include "snmp_collector/indicators/CDataCollectionCommonFunctions.h"
#include "snmp_collector/settings.h"

using Pms_Server_Collector::AsnTestMonitorCollectionRsp;

namespace {

// Returns the code for operators; the text is for tests.
u32 operatorCode(u32 code, u16 devTypeId, std::string& reason) {
    // This text remains if the code is an SNMP error, which is returned unchanged. For other codes
    // the translation gets the chance to replace it.
    reason = "Error in SNMP";
    if (CPMSCommonFunctions::isSNMPErrorCode(code)) return code;
    return CPMSCommonFunctions::getNmsErrorMsgForSnmpResult(static_cast<std::int32_t>(code), devTypeId, reason);
}

// Returns 0 if the resource has no device, so a failure can also be reported for a device that
// isn't known.
u16 deviceTypeOf(const StCollectRes& resource) {
    return resource.pDeviceInfo ? resource.pDeviceInfo->get()->usDevTypeID : 0;
}

void fillCollection(AsnTestMonitorCollectionRsp& message, const _stPMCollectionInfo& collection) {
    auto& index = message.pmTestData.collectionIndex;
    index.collectionType = static_cast<int>(collection.oCollectionIndex.enColType);
    index.indiGrpID = collection.oCollectionIndex.ulIndiGroupID;
    index.period = collection.oCollectionIndex.ulGranularity;
    index.resID.strFDN = AsnOcts(collection.oCollectionIndex.strResID);
    index.resID.neID = collection.oPMRes.uNeID;
}

// A resource without a reply address is logged in the same way as a failed send. The address is
// tested first, because the call dereferences it.
void sendTestResult(const AsnTestMonitorCollectionRsp& message, const StCollectRes& resource) {
    const _StSenderIdentity self{.procId = kSnmpCollectorProcess, .taskMgrId = 1};
    if (!resource.oTestReply || CPMSCommonFunctions::sendExternalReqMsg(message, *resource.oTestReply, self) != 0)
        CPMSLogger::writeLog({EnLogLevel::Warn}, "Send Test Result to sever failed.");
}

} // namespace

CSnmpDataReportHandler& CSnmpDataReportHandler::getInstance() {
    static CSnmpDataReportHandler instance;
    return instance;
}

// If the thread can't be started, the object still exists and accepts records; the failure is only
// logged.
CSnmpDataReportHandler::CSnmpDataReportHandler() {
    if (m_transfer.activate(1) != 0)
        CPMSLogger::writeLog({EnLogLevel::Warn},
                             "CSnmpDataReportHandler::CSnmpDataReportHandler()Failed to active CDataTransferProcessor "
                             "threads");
}

void CSnmpDataReportHandler::finalise() {
    m_haap.stop(); // must be first, because it adds records to the queue, which the transfer empties
    m_transfer.finish();
}

// Until this is called, the detailed log is on. The flag is atomic, so it can be reloaded while
// other threads read it.
void CSnmpDataReportHandler::loadDetailLogSetting() { m_detailLog = setting("ENABLE_SNMP_DETAIL_LOG") != 0; }

void CSnmpDataReportHandler::handleCollectionReport(ReportPtr record, u32 haapTargetPeriod) {
    // With a period of 5 and a target of 15 the record is combined; with 15 and 15 it is already
    // complete and only goes to the queue. A null record skips this block and is left to the
    // queue.
    if (record && record->uIndiGroupID == kHaapGroup && record->uGranularity < haapTargetPeriod) {
        record->bFinalValue = false;
        // The copy must be made before the type is changed, so that the combined record isn't
        // affected: thresholds then apply to it and not to the short period. The original must
        // also still be here, because the last line moves it away.
        m_haap.addMsgToQueue({CDataCollectionCommonFunctions::CopyResourceData(*record), haapTargetPeriod});
        if (record->uCollType == EnCollectionType::DataAndTca) record->uCollType = EnCollectionType::Data;
    }
    m_queue.addToQueue(std::move(record));
}

void CSnmpDataReportHandler::handleMissingReport(const StCollectTask& task, const StCollectRes& resource,
                                                 refl::CDateTime collectTime, u32 code, Origin origin) {
    // Holding one pointer means that all fields come from the same version of the collection, even
    // if another thread changes it meanwhile.
    const CollectionPtr collection = task.pStPMCollection->get();
    auto record = std::make_unique<StructResourceData>();
    record->uDevID = collection->oPMRes.uNeID;
    record->strResID = collection->oCollectionIndex.strResID;
    record->varMonitorTime = collectTime;
    std::string reason;
    // Only the code is stored; the text is dropped here, while tests send it to the client.
    record->uErrCode = operatorCode(code, deviceTypeOf(resource), reason);
    record->uIndiGroupID = collection->oCollectionIndex.ulIndiGroupID;
    // This is the period that the task really collects with, which the comparison with the HAAP
    // period below relies on.
    record->uGranularity = task.uCollectPeriod;
    record->uReportKind = origin;
    record->uCollType = collection->oCollectionIndex.enColType;
    // Failed rounds are passed on too, so that the processor learns of a gap in the window.
    if (record->uIndiGroupID == kHaapGroup && record->uGranularity < task.uHaapPeriod)
        m_haap.addMsgToQueue({CDataCollectionCommonFunctions::CopyResourceData(*record), task.uHaapPeriod});
    m_queue.addToQueue(std::move(record));
}

void CSnmpDataReportHandler::handleCollectionReportForTestTask(const StructResourceData& record,
                                                               const StCollectTask& task,
                                                               const StCollectRes& resource) {
    AsnTestMonitorCollectionRsp message;
    message.nResult = 1;
    message.pmTestData.resName = AsnOcts(record.strResName);
    message.pmTestData.testResult.errorCode = record.uErrCode;
    fillCollection(message, *task.pStPMCollection->get());
    // An indicator without a value is sent as an empty text, so the client still gets an entry for
    // it.
    for (const StIndicatorValue& value : record.lstIndiValue) {
        auto& entry = message.pmTestData.pmValueList.Append();
        entry.indiID = value.uIndiID;
        entry.inidValue = AsnOcts(value.strValue.value_or(""));
    }
    sendTestResult(message, resource);
}

void CSnmpDataReportHandler::handleMissingReportForTestTask(const StCollectTask& task, const StCollectRes& resource,
                                                            u32 code) {
    const CollectionPtr collection = task.pStPMCollection->get();
    AsnTestMonitorCollectionRsp message;
    message.pmTestData.resName = AsnOcts(collection->oPMRes.strResName);
    fillCollection(message, *collection);
    // Each planned indicator gets a placeholder, so the client can show the full list although
    // nothing was read. Without a plan the list stays empty and only the error is sent.
    if (resource.pPlan)
        for (const CollectPlan::Indicator& indicator : resource.pPlan->lstSnmpIndiConf) {
            auto& entry = message.pmTestData.pmValueList.Append();
            entry.indiID = indicator.pInfo->ulIndicatorID;
            entry.inidValue = "--";
        }
    std::string reason;
    // This call also fills in the reason, so it must come before the text is copied into the
    // message.
    message.pmTestData.testResult.errorCode = operatorCode(code, deviceTypeOf(resource), reason);
    message.pmTestData.testResult.reason = AsnOcts(reason);
    sendTestResult(message, resource);
}
