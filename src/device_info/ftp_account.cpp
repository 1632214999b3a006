#include "common/result_codes.h"
#include "device_info/lookups.h"
#include "messages/commands.h"
#include "messages/qunitedmgrtelnet.h"
#include "pm_common/failure.h"
#include "pm_common/messages.h"
#include "pm_common/setting.h"

using namespace std::chrono_literals;
using namespace qunitedmgrtelnet;

namespace {

constexpr CProcID kDeviceManager{3022, 0};

constexpr NumberSetting kPorts[] = {
    {"PM_COLLECT_CORE", "FTP_PORT", 21, 1, 65535, 21, "where devices serve FTP"},
    {"PM_COLLECT_CORE", "SFTP_PORT", 22, 1, 65535, 22, "where devices serve SFTP"},
};
int port(SettingKey<kPorts> key) { return key.read(); }

bool askDeviceManager(u32 devId, u32 senderProcessId, QAsnGetNETelnetParaRsp& accounts) {
    QAsnGetNETelnetParaReq query;
    query.neIDList.push_back(devId);
    CmdMSG request(cmd::GetTelnetParameters, kDeviceManager, {});
    request.header.srcProcId = static_cast<u16>(senderProcessId);
    if (!AsnEncode(query, request.body)) {
        failure(0, "ASN1 encode failure");
        return false;
    }
    std::unique_ptr<CmdMSG> answer;
    if (!CPMSCommunicator::getInstance()->sendSyncMsg(std::move(request), answer, 10s))
        failure(0, "call sendSyncMsg() failed");
    else if (!answer)
        LogProcess::Warn("pCmdMsgRsp is NULL");
    else if (answer->header.cmdCode != cmd::GetTelnetParameters)
        failure(0, "Invalid DMS response");
    else if (!AsnDecode(accounts, answer->body))
        failure(rc::Failed, "ASN1 encode failure");
    else
        return accounts.oResult.iCode == 0;
    return false;
}

} // namespace

void CDeviceInfoCommonInterface::setFtpConfig(u32 devId, _StxFtpConfigInfo* config, u32 senderProcessId) {
    std::string ip;
    PMSGetDevIPByDevID(devId, ip);
    QAsnGetNETelnetParaRsp accounts;
    if (!askDeviceManager(devId, senderProcessId, accounts) || !config) return;
    for (const QAsnDevTelnetPara& account : accounts.oTelnetParaLst) {
        const QAsnResTelnetPara& login = account.oResTelnetPara;
        const bool isFtp = login.iProctocolType == 0;
        config->strFetchDir = CPMSCommonFunctions::getKwtsConfigValueFromDB("PM_COLLECT_CORE", "FTP_BASE_DIR", "y1731");
        config->strServerIP = ip;
        config->strUserName = login.strLoginUser.text();
        config->strPassword = login.strLoginPwd.text();
        config->nProtocolType = isFtp ? 1 : 3;
        config->nPort = static_cast<u32>(isFtp ? port("FTP_PORT") : port("SFTP_PORT"));
    }
}
