// A round's way out: its packets, and the road to its device. Nothing here waits for a device.
#include "loggers/pms_logger.h"
#include "messages/commands.h"
#include "pm_common/capabilities.h"
#include "pm_common/lsvs.h"
#include "pm_common/snmp_requests.h"
#include "snmp_collector/devices/CSnmpDeviceInfo.h"
#include "snmp_collector/indicators/CDataCollectionCommonFunctions.h"
#include "snmp_collector/polling/CDataCollectionHandler.h"
#include "snmp_collector/polling/StSnmpCallbackData.h"
#include "snmp_collector/polling/device_road.h"

#include <algorithm>

using namespace CDataCollectionCommonFunctions;

namespace {

bool isSla(const StCollectRes& resource) {
    return resource.pPlan->bCollecting || (resource.pIndiGroupInfo && CPMSCommonFunctions::IsSLAIndicatorGroup(
                                                                          resource.pIndiGroupInfo->nIndiGroupType));
}

// The virtual system that the resource belongs to; empty: none. The tests of a device are its own.
std::string contextOf(const StCollectRes& resource, const _stPMCollectionInfo& collection) {
    if (isSla(resource)) return {};
    const std::string context =
        resource.oTestReply && resource.oTestReply->cmdCode == cmd::TestWithAttributes && !collection.lstExtAttr.empty()
            ? CHandleLSVSFeature::Instance()->getLSVSFromExtAttr(collection.lstExtAttr)
            : virtualSystemOf(collection.oCollectionIndex.ulIndiGroupID, collection.oPMRes.uNeID,
                              collection.oPMRes.strResID);
    if (!context.empty() && LogProcess::isInfoEnabled())
        LogProcess::Info("Need to handle LS/VS for" + collection.oPMRes.strResID);
    return context;
}

// A round whose packets are being made. Copies go along with its first questions to the device.
class Sending {
public:
    Sending(std::shared_ptr<StSnmpCallbackData>, CPPSnmp&, DevicePtr);
    u32 start() const;

private:
    u32 findDevice() const;
    u32 readLatestIndexes(const StPduRequest&, const std::vector<std::string>& objects) const;
    u32 createPDUToSend(const StPduRequest&, PacketList&) const;
    u32 sendPackets(const StPduRequest&) const;
    u32 get(const Pdu&, const SnmpTarget&, DeviceRoad::Answered) const;
    u32 failed(u32 reason) const {
        m_data->fail(reason);
        return rc::RequestNotSent;
    }

    std::shared_ptr<StSnmpCallbackData> m_data;
    CPPSnmp* m_session;
    CollectionPtr m_collection;
    DeviceRoad m_road;
};

Sending::Sending(std::shared_ptr<StSnmpCallbackData> data, CPPSnmp& session, DevicePtr device)
    : m_data(std::move(data)),
      m_session(&session),
      m_collection(m_data->round().pCollectTask->pStPMCollection->get()),
      m_road(std::move(device), m_collection->oCollectionIndex.ulIndiGroupID,
             contextOf(*m_data->round().pCollectRes, *m_collection)) {
    if (m_road.overNeChannel || !m_road.target) return;
    m_road.target->set_timeout(m_data->settings().timeout);
    m_road.target->set_retry(m_data->settings().retries);
}

u32 Sending::start() const {
    StCollectRound& round = m_data->round();
    StCollectRes& resource = *round.pCollectRes;
    if (!m_road.target) return failed(rc::NoSnmpTarget);
    if (m_road.target->get_version() == version3) {
        // Registration waits for the device, so only one that is there is registered.
        if (m_data->device().enContact != StDeviceReqHolder::Answers) return findDevice();
        CSnmpDeviceInfo::getInstance().handleV3Registration(*m_road.device);
    }
    const StPduRequest request{.resource = resource,
                               .device = *m_road.device,
                               .mibIndex = m_collection->oPMRes.strMibIndex,
                               .granularity = round.pCollectTask->uCollectPeriod,
                               .context = m_road.context,
                               .mend = resource.pMendPara.get(),
                               .isMending = round.uiReqType == EnReqType::Mending};
    const auto indexObjects = isSla(resource) ? latestIndexObjects(request) : std::vector<std::string>();
    return indexObjects.empty() ? sendPackets(request) : readLatestIndexes(request, indexObjects);
}

// Asks for its SNMPv3 engine, which every device tells. Once it has answered, the round begins anew.
u32 Sending::findDevice() const {
    return get({}, m_road.withoutUser(), [data = m_data](int reason, const Pdu& answer) {
        if (reason != snmp::Answered) return data->snmpCallback(reason, answer, {});
        data->device().enContact = StDeviceReqHolder::Answers;
        data->pushAgain(false);
    });
}

u32 Sending::readLatestIndexes(const StPduRequest& request, const std::vector<std::string>& objects) const {
    return get(m_road.asking(objects), *m_road.target,
               [sending = *this, request = StPduRequest(request), objects](int reason, const Pdu& answer) mutable {
                   if (!sending.m_data->isAnswer(reason, answer)) return;
                   if (const u32 code = takeLatestIndexes(answer, objects, request.latestIndexes))
                       return sending.m_data->fail(code);
                   sending.sendPackets(request);
               });
}

u32 Sending::createPDUToSend(const StPduRequest& request, PacketList& packets) const {
    if (isSla(*m_data->round().pCollectRes))
        return createSLAPduToSend(request, m_collection->oCollectionIndex.ulIndiGroupID, packets);
    return m_data->m_bitsType != 0 ? createPduForBITS(request, packets) : createPduToSend(request, packets);
}

u32 Sending::sendPackets(const StPduRequest& request) const {
    PacketList packets;
    if (const u32 code = createPDUToSend(request, packets)) return failed(code);
    m_data->round().uiPacketsCount = static_cast<u32>(packets.size());
    for (StPacket& packet : packets) {
        const u32 result = get(packet.pdu, *m_road.target,
                               [data = m_data, objects = std::move(packet.objects)](int reason, const Pdu& answer) {
                                   data->snmpCallback(reason, answer, objects);
                               });
        if (result != rc::Ok) return result;
    }
    return rc::Ok;
}

u32 Sending::get(const Pdu& pdu, const SnmpTarget& target, DeviceRoad::Answered answered) const {
    const int result = m_road.get(*m_session, pdu, target, std::move(answered));
    if (result == snmp::Ok) return rc::Ok;
    CPMSLogger::writeLog({EnLogLevel::Error, static_cast<u32>(result)},
                         "DEV_COMMUN_ERROR:get operation failed in CDataCollectionHandler::handleDataCollectionReq");
    return failed(result);
}

} // namespace

u32 CDataCollectionHandler::handleDataCollectionReq(StReqToSend request, CPPSnmp& session) {
    const auto data = std::make_shared<StSnmpCallbackData>(*this, *m_pMsgSchedule, std::move(request));
    const StCollectRound& round = data->round();
    StCollectRes& resource = *round.pCollectRes;
    const DevicePtr device = resource.pDeviceInfo->get();
    const bool leftOut = resource.bSkipCollect.exchange(false);
    if (!device->ucDevStatus) {
        data->fail(rc::DeviceOffline);
        return rc::DeviceOffline;
    }
    if (leftOut) { // which has been reported
        resource.bFirstCollection = true;
        data->leaveOut();
        return rc::PreviousUnfinished;
    }
    if (!resource.pPlan || !resource.pMibObjList) {
        data->fail(rc::MissingRecord);
        return rc::MissingRecord;
    }
    data->m_bitsType = CBitsConfigInterface::getInstance()->getBITSType(
        round.pCollectTask->pStPMCollection->get()->oCollectionIndex.ulIndiGroupID);
    return Sending(data, session, device).start();
}
