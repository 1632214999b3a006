// A round's way out: its packets, and the road to its device.
#include "loggers/device_info_logger.h"
#include "pm_common/capabilities.h"
#include "pm_common/lsvs.h"
#include "snmp_collector/devices/CSnmpDeviceInfo.h"
#include "snmp_collector/indicators/CDataCollectionCommonFunctions.h"
#include "snmp_collector/polling/CDataCollectionHandler.h"

using namespace CDataCollectionCommonFunctions;

namespace {

constexpr u32 kTestWithAttributes = 31553; // its resource is not registered yet
constexpr std::size_t kLongestPdu = 1400;  // bytes that an Ethernet frame carries whole

// The virtual system that the resource belongs to; empty: none.
std::string contextOf(const StCollectRes& resource, const _stPMCollectionInfo& collection) {
    CHandleLSVSFeature& contexts = *CHandleLSVSFeature::Instance();
    std::string context;
    if (resource.oTestReply && resource.oTestReply->cmdCode == kTestWithAttributes && !collection.lstExtAttr.empty())
        context = contexts.getLSVSFromExtAttr(collection.lstExtAttr);
    else
        contexts.isResHaveLSVSFeatureInMem(
            {collection.oCollectionIndex.ulIndiGroupID, collection.oPMRes.uNeID, collection.oPMRes.strResID}, context);
    if (!context.empty() && LogProcess::isInfoEnabled())
        LogProcess::Info("Need to handle LS/VS for" + collection.oPMRes.strResID);
    return context;
}

u32 createPDUToSend(const StPduRequest& request, u32 indiGroupId, int bitsType, PacketList& packets) {
    const StBaseRes& resource = request.resource;
    const bool isSla =
        resource.pIndiGroupInfo && CPMSCommonFunctions::IsSLAIndicatorGroup(resource.pIndiGroupInfo->nIndiGroupType);
    if (resource.pPlan->bCollecting || isSla) return createSLAPduToSend(request, indiGroupId, packets);
    return bitsType != 0 ? createPduForBITS(request, packets) : createPduToSend(request, packets);
}

} // namespace

u32 CDataCollectionHandler::handleDataCollectionReq(StReqToSend request, CPPSnmp& session) {
    const auto data = std::make_shared<StSnmpCallbackData>(*this, *m_pMsgSchedule, std::move(request));
    const auto ended = [&](u32 reason, u32 result) {
        data->fail(reason);
        return result;
    };
    StCollectRound& round = data->round();
    StCollectRes& resource = *round.pCollectRes;
    const DevicePtr device = resource.pDeviceInfo->get();
    const bool leftOut = resource.bSkipCollect.exchange(false);
    if (!device->ucDevStatus) return ended(rc::DeviceOffline, rc::DeviceOffline);
    if (leftOut) return ended(rc::PreviousUnfinished, rc::PreviousUnfinished);
    if (!resource.pPlan || !resource.pMibObjList) return ended(rc::MissingRecord, rc::MissingRecord);

    const CollectionPtr collection = round.pCollectTask->pStPMCollection->get();
    const u32 indiGroupId = collection->oCollectionIndex.ulIndiGroupID;
    data->m_bitsType = CBitsConfigInterface::getInstance()->getBITSType(indiGroupId);
    const StPduRequest pduRequest{.resource = resource,
                                  .device = *device,
                                  .mibIndex = collection->oPMRes.strMibIndex,
                                  .granularity = round.pCollectTask->uCollectPeriod,
                                  .context = contextOf(resource, *collection),
                                  .mend = resource.pMendPara.get(),
                                  .isMending = round.uiReqType == EnReqType::Mending};
    PacketList packets;
    if (const u32 code = createPDUToSend(pduRequest, indiGroupId, data->m_bitsType, packets))
        return ended(code, rc::RequestNotSent);
    round.uiPacketsCount = static_cast<u32>(packets.size());
    if (!device->pTarget) return ended(rc::NoSnmpTarget, rc::RequestNotSent);

    SnmpTarget target = *device->pTarget;
    target.set_timeout(data->settings().timeout);
    target.set_retry(data->settings().retries);
    for (StPacket& packet : packets) {
        const Pdu& pdu = packet.pdu;
        if (const std::size_t length = pdu.get_asn1_length(); length > kLongestPdu)
            CPMSLogger::writeLog({EnLogLevel::Info}, "The Pdu Length is %zu, Please Change the configuration ", length);
        const int result = session.get(
            pdu, target,
            [data, objects = std::move(packet.objects)](int reason, Snmp&, const Pdu& answer, const SnmpTarget&) {
                data->snmpCallback(reason, answer, objects);
            },
            pduRequest.context);
        if (result == snmp::Ok) continue;
        CPMSLogger::writeLog(
            {EnLogLevel::Error, u32(result)},
            "DEV_COMMUN_ERROR:get operation failed in CDataCollectionHandler::handleDataCollectionReq ");
        CDeviceInfoLogger::logDeviceOperInfo(device.get(), {pdu}, rc::RequestNotSent, EnLogLevel::Info);
        return ended(result, rc::RequestNotSent);
    }
    return rc::Ok;
}
