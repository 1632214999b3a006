// Converts the requests of clients to records and collect tasks.
#include "collect_core/indicators/device_indicators.h"
#include "collect_core/library.h"
#include "loggers/pms_logger.h"
#include "messages/commands.h"
#include "pm_common/capabilities.h"
#include "pm_common/clock.h"
#include "pm_common/database.h"
#include "snmp_collector/devices/CSnmpDeviceInfo.h"
#include "snmp_collector/realtime/CHandShakeInfoMap.h"
#include "snmp_collector/realtime/CIPCommonRTPResponseHandler.h"
#include "snmp_collector/realtime/CRTPScheduleTask.h"
#include "snmp_collector/realtime/CRTPSessionInfo.h"
#include "snmp_collector/realtime/CRealTimeMonitoringTask.h"
#include "snmp_collector/settings.h"

#include <algorithm>

using namespace std::chrono;

namespace {

bool isSampledEachSecond(u32 indiGroupId) {
    // Both conditions must hold: other groups, or any other value of the setting, use normal
    // rounds with one sample. The result is kept in bOneSecond, which selects how packets are
    // built and answers are read.
    return (indiGroupId == 7510 || indiGroupId == 7511) && setting("ENABLE_1SEC_RTP") == 1;
}

_stDevVersion versionFor(const StDeviceInfo& device, u32 indiGroupId) {
    _stDevVersion version = deviceVersion(device);
    // Method 2 replaces the protocol with the NE channel variant for the device type; otherwise
    // the one from deviceVersion() stays. The indicators are looked up with this version, so it
    // must be settled first.
    if (CSnmpTypeMap::getInstance()->getCollectionMethod(device.usDevTypeID, device.strDevDetailVersion, indiGroupId) ==
        2)
        version.enCollectProtocol = CCommonDBInterface::isQLT5400DevType(device.usDevTypeID)
                                        ? EnCollectorType::NeChannelQLT5400
                                        : EnCollectorType::NeChannel;
    return version;
}

// Returns the requested indicators, in the order of the request.
IndicatorList getIndiListForRTP(const StRTPReqInfo& record, const IndicatorList& ofGroup) {
    IndicatorList wanted;
    // IDs that the group doesn't have are dropped without a message: a request for 5, 9 and 3 from
    // a group with 3 and 5 gives 5, 3. An ID that is requested twice appears twice.
    for (const u32 id : record.lstIndiID)
        if (const auto found =
                std::ranges::find_if(ofGroup, [=](const IndicatorPtr& info) { return info->ulIndicatorID == id; });
            found != ofGroup.end())
            wanted.push_back(*found);
    return wanted;
}

std::optional<std::string> mibIndexOf(const qPMSBase::QAsnPerfResource& resource) {
    // The first MIB_INDEX counts. An absent parameter gives no value, while an empty one gives an
    // empty string, and a start request accepts the latter.
    if (resource.resExtAttrList)
        for (const qPMSBase::QAsnExtParam& param : *resource.resExtAttrList)
            if (param.paramName == "MIB_INDEX") return param.paramValue;
    return {};
}

// Null: the record can't be watched.
RTPTask makeRTPCollectObject(const RTPRecord& record) {
    const u32 group = record->ulIndiGroupID;
    // Logs the reason and ends the attempt for this record; processStartRTPInfo() goes on with the
    // next one.
    const auto refuse = [](const std::string& why, unsigned id) {
        CPMSLogger::writeLog({EnLogLevel::Warn}, "%s%u", why.c_str(), id);
        return nullptr;
    };
    auto resource = std::make_shared<StRTPCollectRes>();
    if (getIndicatorGroupDetailByID(group, resource->pIndiGroupInfo) != rc::Ok)
        return refuse("Get indi group info failed. Resource id:" + record->strResID + ", IndiGrpId:", group);
    auto& devices = CSnmpDeviceInfo::getInstance();
    constexpr bool isRegisteredLater = true; // during the first round, so that the client doesn't wait for the device
    if (devices.getDevInfoByDevID(record->uNeID, resource->pDeviceInfo, isRegisteredLater) != rc::Ok)
        return refuse("Get dev info, Failed. dev Id:", record->uNeID);
    devices.refreshDevConnStatusByID(record->uNeID);

    IndicatorList ofGroup;
    const auto version = versionFor(*resource->pDeviceInfo->get(), group);
    resource->pMibIndex = record->strMibIndex.get();
    if (getIndiInfoLstByIndiGrpID(group, version, ofGroup, *resource->pMibIndex, record->nMainType, record->nSubType) !=
        rc::Ok)
        return refuse("Get Indicator info Failed. IG Id:", group);
    const IndicatorList wanted = getIndiListForRTP(*record, ofGroup);
    // One known indicator is enough to continue, but a record without any is refused, as there
    // would be nothing to poll.
    if (wanted.empty() || planFor(wanted, resource->pPlan) != rc::Ok)
        return refuse("Make Collect INfo Failed. IG Id:", group);
    // One place for each template of the plan, in the same order: one-second rounds use a
    // template's position as the index into these objects.
    resource->pMibObjList = std::make_unique<CSnmpMibObjList>(resource->pPlan->templates.size());

    auto task = std::make_shared<StRTPCollectTask>();
    task->pReqInfo = record;
    task->pCollectRes = std::move(resource);
    task->bOneSecond = isSampledEachSecond(group);
    return task;
}

} // namespace

// Fills in what the resource and the group determine. Session ID, client, period and deadline are
// left to the caller. A missing MIB index becomes an empty string, so a caller that requires one
// must check for it beforehand.
RTPRecord recordOf(const qPMSBase::QAsnPerfResource& resource, const qPMSBase::QAsnPerfDataIndiGroup& group) {
    auto record = std::make_shared<StRTPReqInfo>();
    record->strResID = resource.resID.strFDN;
    record->strResName = resource.resName.valueOrDefault();
    record->strMibIndex.change([&](std::string& mibIndex) { mibIndex = mibIndexOf(resource).value_or(""); });
    record->uNeID = resource.neID.valueOrDefault().asUnsigned();
    const auto type = resource.resType.valueOrDefault();
    record->nMainType = type.resMainType;
    record->nSubType = type.resSubType;
    record->ulIndiGroupID = group.indiGroupID.asUnsigned();
    for (const qPMSBase::QAsnDataIndiConf& indicator : group.indiConfList)
        record->lstIndiID.push_back(indicator.indicatorId.asUnsigned());
    return record;
}

RTPRecordList getRTPSessionInfoFromAsn(const qPMSRTP::QAsnStartRTPReq& request, const ZarvoCmdMSG& command) {
    const u32 code = command.header.cmdCode, period = request.period.asUnsigned();
    // StartIPCommon alone counts its resources; for other commands the factor is 1 and the period
    // stays as requested.
    const u32 resources = code == cmd::StartIPCommon ? static_cast<u32>(request.resIndiInfoLst.size()) : 1;
    const auto now = CollectClock::instance().steady();
    RTPRecordList records;
    for (const auto& [resource, groups] : request.resIndiInfoLst) {
        // Skips this resource with all its groups; the remaining resources are still processed.
        if (!mibIndexOf(resource)) {
            CPMSLogger::writeLog({EnLogLevel::Warn}, "The MIB Index not present for RTP getRTPSessionInfo");
            continue;
        }
        for (const auto& group : groups) {
            const RTPRecord record = recordOf(resource, group);
            record->nRequestId = request.sessionID.asUnsigned();
            record->oClient = replyAddress(command, 0);
            // Slow devices answer for one resource after another.
            const bool isSlow = resource.tdtName.valueOrDefault() == "K8TRANS";
            // With StartIPCommon, 4 resources and a period of 10, a K8TRANS resource is polled
            // every 40 seconds and any other every 10.
            record->ulPeriod = isSlow ? period * resources : period;
            if (code != cmd::StartRTP) {
                const bool isBatch = code == cmd::StartIPCommonBatch;
                record->uClientKind = isBatch ? EnClientKind::IPCommonBatch : EnClientKind::IPCommon;
                // In the same example, the timeout is 40 for the slow resource and 10 * 4 + 2 = 42
                // for others, which gives deadlines after 200 and 210 seconds. A batch with a
                // period of 10 gets 50 seconds.
                const u32 timeout = isBatch || isSlow ? record->ulPeriod : period * resources + 2;
                // The largest 32-bit timeout would give about 680 years, more than a 64-bit count
                // of nanoseconds can hold, so the limit keeps the sum from overflowing.
                record->varReplyDeadline = now + std::min<seconds>(5s * timeout, years(100)); // a period has no limit
            }
            records.push_back(record);
        }
    }
    return records;
}

u32 processStartRTPInfo(const RTPRecordList& wanted) {
    // The tasks are created before any existing session is touched, so a request of which nothing
    // can be watched leaves the client's running sessions as they were.
    RTPTaskList tasks;
    RTPRecordList records;
    for (const RTPRecord& record : wanted)
        if (RTPTask task = makeRTPCollectObject(record)) {
            tasks.push_back(std::move(task));
            records.push_back(record);
        }
    if (tasks.empty()) {
        CPMSLogger::writeLog({EnLogLevel::Warn}, "No RTP Collect Obect for , nRequestId:%u",
                             wanted.empty() ? 0 : wanted.back()->nRequestId);
        return rc::Failed;
    }
    // Replaced records are removed in a loop of their own, before the first insertion, so that
    // takeReplaced() doesn't come across records that this request has just added.
    for (const RTPRecord& record : records)
        CRTPScheduleTask::deleteRTPCollectInfo(CRTPSessionInfo::getInstance().takeReplaced(*record));
    for (const RTPRecord& record : records) CRTPSessionInfo::getInstance().insertRTPSessionInfo(record);
    // The first record stands for all, because the kind follows from the command and is the same
    // throughout a request. Plain sessions are registered for the handshake, the others for their
    // combined answer.
    if (records.front()->uClientKind == EnClientKind::Session)
        CHandShakeInfoMap::getInstance().insertHandShakeInfo(clientOf(*records.front()));
    else
        CIPCommonRTPResponseHandler::getInstance().insertReqObjIntoRespHandlerMap(records);
    // Comes last, so that the records are registered before the scheduling task gets to poll them.
    CRTPCommonFunctions::sendMsgtoRTPSchedulingTask(std::move(tasks));
    return rc::Ok;
}
