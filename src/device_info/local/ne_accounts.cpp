#include "device_info/device_batches.h"
#include "device_info/local/local_lookups.h"
#include "loggers/asn_info_logger.h"
#include "messages/commands.h"
#include "messages/qaccessgdm.h"
#include "messages/qpmsreschange.h"
#include "ne_gateway/ne_gateway.h"
#include "pm_common/confidential.h"
#include "pm_common/failure.h"
#include "zarvo_taskmgr/task.h"

// Information that only NE managers have. If a manager fails, its devices are missing in the returned map.

using namespace std::chrono_literals;

namespace {

constexpr auto kPatience = 120s;

void fillDevAccountMapInfo(const qPMSResChange::QAsnGetCommunicationsParaRsp& answer,
                           std::map<u32, stDeviceAccountInfo>& accounts) {
    if (answer.errResult.result != 0) {
        failure(answer.errResult.result.asUnsigned(), "Fail response received from NEMgr for device properties ");
        return;
    }
    for (const auto& device : answer.devCommList)
        accounts[device.iDevID.asUnsigned()] = {
            .iDevID = device.iDevID.asUnsigned(),
            .iNeID = device.iNeID.asUnsigned(),
            .iDevProtocol = device.iDevProtocol.asUnsigned(),
            .iGatewayDevID = device.iGatewayDevID.asUnsigned(),
            .oGatewayType = device.oGatewayType.asUnsigned(),
            .iIPPort = device.iIPPort.asUnsigned(),
            .iGNEPhyID = device.iGNEPhyID.valueOrDefault().asUnsigned(),
            .bIsGateway = device.bIsGateway,
            .bUseSSH = device.bUseSSH,
            .strSSLPath = device.strSSLPath.valueOrDefault().text(),
            .strTP4Port = device.strTP4Port.text(),
            .strGatewayIP = device.strGatewayIP.text(),
            .strUserName = device.strUserName.text(),
            .strPassword = device.strPassword.text(),
        };
}

void getDevAccountInfoFromNEMgr(qPMSResChange::QAsnGetCommunicationsParaReq request,
                                std::map<u32, stDeviceAccountInfo>& accounts) {
    NEP::CAsnNECmd command;
    NEP::CNEPHelper::New_MultiNECmdImpl(command, cmd::GetCommunicationsPara, request, request.nelist, kPatience);
    LogProcess::Warn("Before sending to nemgr");
    command.Send();
    LogProcess::Warn("After sending to nemgr");
    unsigned long code = 0;
    int packet = 0;
    for (qPMSResChange::QAsnGetCommunicationsParaRsp answer; command.Receive(code, answer);) {
        LogProcess::Warn("Packet No: " + std::to_string(++packet) + " received for QAsnGetCommunicationsParaReq");
        if (code != 0) {
            failure(u32(code), "Failed to receive EM NE Info");
            continue;
        }
        CAsnInfoLogger::logAsnInfo(request, rc::Ok, EnLogLevel::Warn);
        CPrintLog::printQAsnGetCommunicationsParaRsp(answer);
        fillDevAccountMapInfo(answer, accounts);
    }
}

} // namespace

u32 CGrxCommonInterfaces::getDevAccountInfo(const std::list<u32>& devIds,
                                            std::map<u32, stDeviceAccountInfo>& accounts) {
    return inBatches(devIds, kNeManagerBatch, [&](auto batch) {
        LogProcess::Warn("Sending to NE Mgr");
        getDevAccountInfoFromNEMgr({.nelist = std::move(batch)}, accounts);
        return rc::Ok;
    });
}

void CGrxCommonInterfaces::askDevAccountInfo(const std::list<u32>& devIds, const DevAccountsTold& told) {
    std::map<CProcID, std::list<u32>> shares;
    for (const u32 devId : devIds) shares[NEP::OwnerOf(devId)].push_back(devId);
    for (const auto& [manager, share] : shares)
        inBatches(share, kNeManagerBatch, [&](auto batch) {
            const qPMSResChange::QAsnGetCommunicationsParaReq request{.nelist = std::move(batch)};
            CmdMSG question(cmd::GetCommunicationsPara, manager, AsnType(request).encoded());
            ZarvoAppMgr::Instance()->ask(std::move(question), kPatience, [told](const CmdMSG* reply) {
                qPMSResChange::QAsnGetCommunicationsParaRsp answer;
                std::map<u32, stDeviceAccountInfo> accounts;
                if (!reply || !AsnDecode(answer, reply->body)) return;
                fillDevAccountMapInfo(answer, accounts);
                told(accounts);
            });
            return rc::Ok;
        });
}

u32 CGrxCommonInterfaces::getAccessSupportsNeSerialDeviceTypeMap(std::map<u32, StructDevTypeInfo>& byType) {
    NEP::CAsnNEMgrBcastCmd command(cmd::QCMD_UNCOUPILING_DEVTYPE, AsnNull{}, 60s);
    command.Send();
    unsigned long code = 0;
    for (qaccessgdm::QAsnUncouplingDevInfoRsp answer; command.Receive(code, answer);) {
        if (code != 0) {
            failure(u32(code), "Failed to receive the Q-Interface message from NE-Manager. Command Code: "
                               "QCMD_UNCOUPILING_DEVTYPE");
            continue;
        }
        for (const auto& type : answer.oDevInfoList)
            byType[type.iDevTypeId.asUnsigned()] = {
                .ulDeviceTypeID = type.iVirtualDevTypeId.asUnsigned(),
                .strDevCategory = "ACCESS",
                .strDeviceTypeName = type.strDevTypeName.text(),
                .strDeviceTypeVersion = type.strDevTypeVersionName.text(),
            };
    }
    return rc::Ok;
}
