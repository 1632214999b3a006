#include "common/result_codes.h"
#include "device_info/lookups.h"
#include "messages/commands.h"
#include "messages/qunitedmgrtelnet.h"
#include "pm_common/failure.h"
#include "pm_common/messages.h"
#include "pm_common/setting.h"

using namespace qunitedmgrtelnet;

namespace {

constexpr CProcID kDeviceManager{3022, 0};

constexpr NumberSetting kPorts[] = {
    {"PM_COLLECT_CORE", "FTP_PORT", 21, 1, 65535, 21, "where devices serve FTP"},
    {"PM_COLLECT_CORE", "SFTP_PORT", 22, 1, 65535, 22, "where devices serve SFTP"},
};
int port(SettingKey<kPorts> key) { return key.read(); }

u32 askDeviceManager(const std::list<u32>& devIds, u32 senderProcessId, QAsnGetNETelnetParaRsp& accounts) {
    QAsnGetNETelnetParaReq query;
    for (const u32 devId : devIds) query.neIDList.push_back(devId);
    CmdMSG request(cmd::GetTelnetParameters, kDeviceManager, {});
    request.header.srcProcId = static_cast<u16>(senderProcessId);
    if (!AsnEncode(query, request.body)) return failure(rc::Failed, "ASN1 encode failure");
    const auto timeout = std::chrono::seconds(std::max<std::size_t>(10, devIds.size() / 1000 * 5));
    std::unique_ptr<CmdMSG> answer;
    if (!CPMSCommunicator::getInstance()->askNeighbour(std::move(request), answer, timeout))
        failure(0, "call sendSyncMsg() failed");
    else if (!answer)
        LogProcess::Warn("pCmdMsgRsp is NULL");
    else if (answer->header.cmdCode != cmd::GetTelnetParameters)
        failure(0, "Invalid DMS response");
    else if (!AsnDecode(accounts, answer->body))
        failure(rc::Failed, "ASN1 encode failure");
    else
        return rc::Ok;
    return rc::Failed;
}

void fill(_StxFtpConfigInfo& config, const QAsnResTelnetPara& login, const std::string& ip) {
    const bool isFtp = login.iProctocolType == 0;
    config.strFetchDir = CPMSCommonFunctions::getKwtsConfigValueFromDB("PM_COLLECT_CORE", "FTP_BASE_DIR", "y1731");
    config.strServerIP = ip;
    config.strUserName = login.strLoginUser.text();
    config.strPassword = login.strLoginPwd.text();
    config.nProtocolType = isFtp ? 1 : 3;
    config.nPort = static_cast<u32>(isFtp ? port("FTP_PORT") : port("SFTP_PORT"));
}

} // namespace

void CDeviceInfoCommonInterface::setFtpConfig(u32 devId, _StxFtpConfigInfo* config, u32 senderProcessId) {
    std::string ip;
    PMSGetDevIPByDevID(devId, ip);
    QAsnGetNETelnetParaRsp accounts;
    if (askDeviceManager({devId}, senderProcessId, accounts) != rc::Ok || accounts.oResult.iCode != 0 || !config)
        return;
    for (const QAsnDevTelnetPara& account : accounts.oTelnetParaLst) fill(*config, account.oResTelnetPara, ip);
}

u32 CDeviceInfoCommonInterface::getFtpConfigs(const std::list<u32>& devIds, std::map<u32, _StxFtpConfigInfo>& configs,
                                              u32 senderProcessId) {
    QAsnGetNETelnetParaRsp accounts;
    if (const u32 code = askDeviceManager(devIds, senderProcessId, accounts)) return code;
    if (accounts.oResult.iCode != 0) return rc::Ok;
    std::map<u32, std::string> ips;
    PMSGetDevIPByDevID(devIds, ips);
    for (const QAsnDevTelnetPara& account : accounts.oTelnetParaLst) {
        const QAsnResTelnetPara& login = account.oResTelnetPara;
        const u32 devId = login.iDevID ? login.iDevID->asUnsigned() : account.neID.asUnsigned();
        const auto ip = ips.find(devId);
        if (login.strLoginUser.text().empty() || login.strLoginPwd.text().empty() || configs.contains(devId)) continue;
        if (ip == ips.end())
            LogProcess::Warn("Y1731 Get Device IP by DevId failed");
        else
            fill(configs[devId], login, ip->second);
    }
    return rc::Ok;
}
