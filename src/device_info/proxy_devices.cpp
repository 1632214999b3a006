/*
 * Decides which devices are reached through the proxy collector, and asks that process to
 * disconnect a device. The candidate types come from a setting; for a device of such a type, its
 * account then settles whether the proxy is used.
 */
#include "device_info/proxy_devices.h"

#include "common/device_records.h"
#include "common/result_codes.h"
#include "loggers/asn_info_logger.h"
#include "messages/commands.h"
#include "messages/pmsproxyasn.h"
#include "pm_common/failure.h"
#include "pm_common/messages.h"
#include "pm_common/settings.h"
#include "pm_common/texts.h"

#include <set>

using namespace std::chrono_literals;

namespace {

constexpr CProcID kProxyCollector{3013, 0};

// Read only once, so that threads need no lock.
const std::set<u16>& proxyDevTypes() {
    // C++ initialises a static local variable once, even if several threads get here together. A
    // changed setting therefore only takes effect in a new process.
    static const std::set<u16> types = [] {
        const std::string ids = CPMSCommonFunctions::getKwtsConfigValueFromDB(
            "PM", "PROXYCOLLECTOR_DEVTYPE",
            "1911,1912,1913,1884,1888,1808,1809,1807,1804,1805,1806,1811,1812,1813,1815,1407,1408,1409,1816,2765,2766,"
            "2767,2768,2769,2770");
        std::set<u16> read;
        for (const int id : CPMSCommonFunctions::convertStrToIntListBySep(ids, ',')) read.insert(static_cast<u16>(id));
        return read;
    }();
    return types;
}

} // namespace

void CDeviceMgrUtil::Init() { proxyDevTypes(); }

bool CDeviceMgrUtil::isProxyCollectorDevType(u16 devTypeId) { return proxyDevTypes().contains(devTypeId); }

bool CDeviceMgrUtil::isProxyCollectDevice(const stDeviceAccountInfo& account) {
    // Only a gateway with protocol 0 is reached directly. A gateway with protocol 3 is proxied,
    // and so is every device that isn't a gateway.
    return !account.bIsGateway || account.iDevProtocol != 0;
}

// The result is rc::Ok in every case, so callers can't detect a failure; it is only logged.
u32 CDeviceMgrUtil::disconnectProxyCollectorDevice(u32 devId) {
    PMSProxyAsn::AsnDevDisconnectReq request;
    request.iDeviceIDList.push_back(devId);
    std::string body;
    if (!AsnEncode(request, body)) {
        failure(rc::EncodeFailed, "failed to encode the message");
        return rc::Ok;
    }
    std::unique_ptr<CmdMSG> answer;
    CmdMSG message(cmd::DisconnectDevice, kProxyCollector, std::move(body));
    message.header.dstTaskMgrId = 1;
    auto& communicator = *CPMSCommunicator::getInstance();
    // If it didn't respond recently, it is notified without waiting.
    const bool sent = communicator.askNeighbour(message, answer, 31s) || communicator.sendAsyncMsg(message);
    if (!answer) {
        // A request that was sent as a mere notification also ends up here, since no answer is
        // awaited for it.
        const u32 code = sent ? failure(rc::MissingRecord, "Failed to get response from proxy collector")
                              : failure(rc::SendFailed, "Failed to send the request to proxy collector");
        CAsnInfoLogger::logAsnOperInfo(request, PMSProxyAsn::AsnDevDisconnectRsp{}, code, EnLogLevel::Info);
    }
    return rc::Ok;
}
