#include "ipfpm_config/devices/probes.h"

#include "common/result_codes.h"
#include "ipfpm_config/devices/common_functions.h"
#include "ipfpm_config/devices/device_info.h"
#include "messages/commands.h"
#include "messages/qpmsoam.h"
#include "pm_common/confidential.h"
#include "pm_common/failure.h"
#include "pm_common/messages.h"
#include "zarvo_cipher/zarvo_cipher.h"

using std::to_string;

namespace {

constexpr CProcID kProbeManager = {4061, 0};
constexpr std::size_t kMaxInterfaces = 200; // of a request

using ProbesByInterface = std::map<std::string, stQuibMeterInfo>;

std::string macOf(const qPMSOAM::QAsnQuibMeterInfo& probe) {
    if (!probe.poExAttrList) {
        LogProcess::Warn("[GetSFPInfo]ResID:" + probe.strFDN.text() + ",SFP MAC is empty.");
        return {};
    }
    for (const auto& attribute : *probe.poExAttrList)
        if (attribute.name.text() == "AE_MAC") return attribute.value.text();
    return {};
}

void SendMsgToQuiMeterNemgr(const qPMSOAM::QAsnGetQuibMeterInfobyIFReq& request, ProbesByInterface& probes) {
    qPMSOAM::QAsnGetQuibMeterInfobyIFRsp response;
    CmdMSG message(cmd::GetProbes, kProbeManager, AsnType(request).encoded());
    message.header.srcProcId = 3010; // the manager sees the PM server as the sender, but the answer comes here
    message.header.dstTaskMgrId = 1;
    std::unique_ptr<CmdMSG> answer;
    CPMSCommunicator::getInstance()->askNeighbour(std::move(message), answer, std::chrono::seconds(60));
    u32 code = rc::SendFailed;
    if (answer) code = AsnDecode(response, answer->body) ? response.errMsg.errorCode.asUnsigned() : rc::DecodeFailed;
    if (code != 0) {
        failure(code, "Send msg to QuiMeterNemgr fail.");
        return;
    }
    for (const auto& probe : response.quibMeterInfoLst) {
        stQuibMeterInfo info{.strMAC = macOf(probe), .strESN = probe.strESN.text()};
        LogProcess::Info("[GetSFPInfo]ResID:" + probe.strFDN.text() + ",SFP MAC:" + info.strMAC +
                         ",ESN:" + info.strESN);
        for (const auto& snc : probe.sncLst) info.sncList.push_back({snc.neID.asUnsigned(), snc.state});
        probes.try_emplace(probe.strFDN.text(), std::move(info));
    }
}

// Decrypts a stored secret, appends a text, and encrypts it again.
int append(std::string& stored, const std::string& suffix) {
    std::string plain, changed;
    int code = CPMSCommonFunctions::decryptPassword(stored, plain);
    std::string longer = plain + suffix;
    if (code == 0) code = CPMSCommonFunctions::encryptPassword(longer, changed);
    CPMSCommonFunctions::hideCharacters(plain);
    CPMSCommonFunctions::hideCharacters(longer);
    if (code == 0) stored = std::move(changed);
    return code;
}

u32 writeThrough(u32 sncId, const SfpWrite& what) {
    const std::string id = to_string(sncId);
    stIPFPMDevInfo snc;
    if (const u32 code = CIPFPMDeviceInfoMgr::getInstance().getDeviceInfo(sncId, snc))
        return failure(code, "Can not get getDeviceInfo of SNC. SNC ID is " + id);
    if (!CIPFPMCommonFunctions::isDeviceSupportIPFPM(snc))
        return failure(rc::SncWithoutIpfpm, "The SNC does not support IPFPM and SNC ID is " + id);
    if (what.mac && CIPFPMCommonFunctions::getSnmpTypeByDevInfo(snc) == 2) // it would apply the settings to itself
        return failure(rc::SncWithoutIpfpm, "The NE channel only reaches the SNC, not its probe. SNC ID is " + id);
    if (what.mac)
        if (const u32 code = CIPFPMCommonFunctions::AddMACToSNMPPara(*what.mac, snc)) return failure(code, what.noMac);
    if (const u32 code = what.write(snc)) return failure(code, what.failed + id);
    LogProcess::Info(what.done + id);
    return rc::Ok;
}

} // namespace

ProbesByInterface CIPFPMCommonFunctions::GetQuiMeterInfofromNemgr(const InterfacesByNe& interfaces) {
    ProbesByInterface probes;
    qPMSOAM::QAsnGetQuibMeterInfobyIFReq request;
    for (const auto& [neId, fdns] : interfaces)
        for (const std::string& fdn : fdns) {
            request.ifLst.push_back({.strFDN = fdn, .neID = neId});
            if (request.ifLst.size() < kMaxInterfaces) continue;
            SendMsgToQuiMeterNemgr(request, probes);
            request.ifLst.clear();
        }
    if (!request.ifLst.empty()) SendMsgToQuiMeterNemgr(request, probes);
    return probes;
}

u32 CIPFPMCommonFunctions::AddMACToSNMPPara(const std::string& mac, stIPFPMDevInfo& device) {
    if (mac.empty()) return rc::NoProbeAddress;
    stDevSNMPPara para = device.stSnmpPara;
    if (para.iVersion == 3) {
        para.strContextName = "SFPAGENT=" + mac;
    } else {
        for (std::string* const community : {&para.strGetCommunity, &para.strSetCommunity})
            if (const int code = append(*community, "@SFPAGENT=" + mac)) return static_cast<u32>(code);
    }
    device.stSnmpPara = std::move(para);
    return rc::Ok;
}

u32 SetUpMibToSFP(const std::list<stIPFPMSNCItem>& sncs, const SfpWrite& what) {
    constexpr int online = 1;
    u32 result = rc::Ok;
    for (const stIPFPMSNCItem& snc : sncs) {
        if (snc.iState != online) {
            LogProcess::Warn("This communication between Quib and SNC is not online. SNCID is" + to_string(snc.neID));
            if (what.offlineLast || result == rc::Ok) result = rc::SncOffline;
            continue;
        }
        result = writeThrough(snc.neID, what);
        if (result == rc::Ok) break;
    }
    return result;
}

u32 SetUpMibToSFP(u32 neId, const std::string& interfaceFdn, SfpWrite what) {
    const auto probes = CIPFPMCommonFunctions::GetQuiMeterInfofromNemgr({{neId, {interfaceFdn}}});
    const auto probe = probes.find(interfaceFdn);
    if (probe == probes.end()) return failure(rc::NoSnc, "Can not get SNC info of this IF. ResID:" + interfaceFdn);
    if (probe->second.sncList.empty()) return failure(rc::NoSnc, "SNC info of this IF is empty. ResID:" + interfaceFdn);
    what.mac = probe->second.strMAC;
    return SetUpMibToSFP(probe->second.sncList, what);
}
