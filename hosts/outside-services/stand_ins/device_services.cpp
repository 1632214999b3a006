/*
 * Answers the requests that the performance management sends to the processes in charge of
 * devices, links, OAM flows and probes. Each function turns one decoded request into its response,
 * either from the installation's inventory or with fixed or derived values. deviceServices() ties
 * each function to a process number and a command code. The functions keep no state between
 * requests, so the same inventory gives the same answer.
 */
#include "common/result_codes.h"
#include "messages/commands.h"
#include "outside-services/stand_ins/inventory.h"
#include "outside-services/stand_ins/services.h"

#include "messages/pmsproxyasn.h"
#include "messages/qinvpmsreschange.h"
#include "messages/qpmsaccess.h"
#include "messages/qpmsoam.h"
#include "messages/qunitedmgrtelnet.h"

#include <filesystem>

using namespace qinvPMSOAM;
using namespace qPMSOAM;

namespace {

// The numbers of the processes that are simulated here. They are the first part of each entry in
// deviceServices().
constexpr u16 kProxyCollector = 3013, kDeviceManager = 3022, kLinkUsage = 3023, kOamAdapter = 4031,
              kProbeManager = 4061, kAccessManager = 30;
constexpr int kFailed = rc::Failed;

PMSProxyAsn::AsnDevDisconnectRsp disconnect(const PMSProxyAsn::AsnDevDisconnectReq& request) {
    PMSProxyAsn::AsnDevDisconnectRsp response;
    // No connection exists here, so every requested device is reported as disconnected.
    response.successDevIDList = request.iDeviceIDList;
    return response;
}

PMSProxyAsn::AsnFileTransferRsp transferFile(const PMSProxyAsn::AsnFileTransferReq& request) {
    // The sequence number is returned so that the requester can match the answer to its transfer.
    PMSProxyAsn::AsnFileTransferRsp response{.iSequence = request.iSequence};
    std::error_code error;
    // Both paths are on this machine, so the transfer is a local copy that replaces an existing
    // target. With `error` passed, a file-system failure such as a missing source becomes an error
    // code in the response instead of an exception.
    std::filesystem::copy_file(request.strSourceFile.text(), request.strTargetFile.text(),
                               std::filesystem::copy_options::overwrite_existing, error);
    if (error) response.errorResponse.errorCode = kFailed;
    return response;
}

// The accounts for the transfer of files.
qunitedmgrtelnet::QAsnGetNETelnetParaRsp loginParameters(const qunitedmgrtelnet::QAsnGetNETelnetParaReq& request) {
    qunitedmgrtelnet::QAsnGetNETelnetParaRsp response;
    auto row = installed::devices(installed::neIds(request.neIDList));
    // There is one entry per row found, so a device without a row is missing from the answer.
    // Requesters have to go by neID and not by position.
    while (row.FetchNextRow()) {
        auto& device = response.oTelnetParaLst.Append();
        device.neID = row["DEV_ID"].as<u32>();
        auto& login = device.oResTelnetPara;
        // The identifier is in the entry and again in its login parameters, and both must agree.
        login.iDevID = device.neID;
        login.strLoginUser = AsnOcts(row["FTP_USER"].as<std::string>());
        login.strLoginPwd.assign(row["FTP_PWD"].as<std::string>());
        login.iProctocolType = row["FTP_PROTOCOL"].as<int>();
    }
    return response;
}

qinvPMSResChange::QAsnPMSGetResUsableRateRsp linkUsage(const qinvPMSResChange::QAsnPMSGetResUsableRateReq& request) {
    qinvPMSResChange::QAsnPMSGetResUsableRateRsp response;
    // Each resource gets the same fixed rate, in the order of the request.
    for (const auto& resource : request.lstStrResID)
        response.lstResUsableRateList.push_back({.strResID = resource.strFDN, .strResUsableRate = "37.5"});
    return response;
}

// ---- OAM: objects of the class OAMFlow, with unchanged attributes

QAsnOAMResource flowOf(const installed::Object& object) {
    QAsnOAMResource flow{.resID = object.resId};
    flow.resAttr.neID = object.neId;
    flow.resAttr.resName = object.text("name");
    for (const auto& key : object.attributes.getMemberNames())
        flow.resAttr.resAttrLst.push_back({.strKey = key, .strValue = object.text(key.c_str())});
    return flow;
}

QAsnGetOAMResourceLstRsp flows(const QAsnGetOAMResourceLstReq& request) {
    QAsnGetOAMResourceLstRsp response;
    // A request without a filter gets the flows of all devices.
    const auto objects = request.filterNELst
                             ? installed::objectsOfDevices("OAMFlow", installed::neIds(*request.filterNELst))
                             : installed::allObjects("OAMFlow");
    for (const auto& object : objects) response.flowResourceLst.push_back(flowOf(object));
    return response;
}

QAsnGetOAMResDetailRsp flowDetails(const QAsnGetOAMResDetailReq& request) {
    QAsnGetOAMResDetailRsp response;
    for (const auto& object : installed::objects("OAMFlow", {request.resIDLst.begin(), request.resIDLst.end()}))
        response.flowResourceLst.push_back(flowOf(object));
    return response;
}

// The request has no influence on the answer: the devices and their numbers of flows come from the
// database.
QAsnGetOAMCollectSideNELstRsp collectingNes(const QAsnGetOAMCollectSideNELstReq&) {
    QAsnGetOAMCollectSideNELstRsp response;
    dao::CSqlSession session;
    dao::CCursorTable rows;
    session.Select("StandIns::flowsPerDevice", dao::no_param, rows);
    while (rows.FetchNextRow())
        response.collectSideNEList.push_back({.neID = rows["DEV_ID"].as<u32>(),
                                              .flowCount = rows["FLOWS"].as<int>(),
                                              .neName = rows["DEV_NAME"].as<std::string>()});
    return response;
}

// Every interface has a probe, whose identifiers are derived from the NE.
QAsnGetQuibMeterInfobyIFRsp probes(const QAsnGetQuibMeterInfobyIFReq& request) {
    QAsnGetQuibMeterInfobyIFRsp response;
    for (const auto& interface : request.ifLst) {
        auto& probe = response.quibMeterInfoLst.Append();
        // The serial number and the MAC address depend only on the NE, so two interfaces of one NE
        // report the same probe.
        const u32 neId = interface.neID.asUnsigned();
        // Six pairs of digits and five hyphens are 17 characters, and one more is for the
        // terminating zero.
        std::array<char, 18> mac;
        // The four bytes of the NE's identifier follow 02-00, highest first. The shift binds
        // tighter than the &, so each part is one byte: NE 300 is 0x12C and gives
        // 02-00-00-00-01-2C.
        std::snprintf(mac.data(), mac.size(), "02-00-%02X-%02X-%02X-%02X", neId >> 24, neId >> 16 & 255,
                      neId >> 8 & 255, neId & 255);
        probe.strFDN = interface.strFDN;
        probe.strESN = "ESN" + std::to_string(neId);
        probe.poExAttrList.getOrCreate().push_back({.name = "AE_MAC", .value = mac.data()});
        probe.sncLst.push_back({.neID = neId, .state = 1});
    }
    return response;
}

} // namespace

// Each entry names the process, the command and the handler. The type given to answers<> must be
// the request that the handler takes, because the command code alone does not tell how a message
// is decoded.
std::vector<Service> deviceServices() {
    using namespace qPMSACCESS;
    return {
        {kProxyCollector, cmd::DisconnectDevice, answers<PMSProxyAsn::AsnDevDisconnectReq>(disconnect)},
        {kProxyCollector, cmd::TransferFile, answers<PMSProxyAsn::AsnFileTransferReq>(transferFile)},
        {kDeviceManager, cmd::GetTelnetParameters, answers<qunitedmgrtelnet::QAsnGetNETelnetParaReq>(loginParameters)},
        {kLinkUsage, cmd::GetUsageRates, answers<qinvPMSResChange::QAsnPMSGetResUsableRateReq>(linkUsage)},
        {kOamAdapter, cmd::GetOAMResources, answers<QAsnGetOAMResourceLstReq>(flows)},
        {kOamAdapter, cmd::GetOAMDetails, answers<QAsnGetOAMResDetailReq>(flowDetails)},
        {kOamAdapter, cmd::GetOAMNEs, answers<QAsnGetOAMCollectSideNELstReq>(collectingNes)},
        {kProbeManager, cmd::GetProbes, answers<QAsnGetQuibMeterInfobyIFReq>(probes)},
        {kAccessManager, cmd::StartDLMMeasure, agreesTo<QAsnStartDLMMeasureReq, QAsnStartDLMMeasureRsp>()},
        {kAccessManager, cmd::DeleteDLMMeasure, agreesTo<QAsnDeleteDLMMeasureReq, QAsnDeleteDLMMeasureRsp>()},
    };
}
