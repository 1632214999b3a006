#include "common/result_codes.h"
#include "messages/commands.h"
#include "outside-services/stand_ins/inventory.h"
#include "outside-services/stand_ins/services.h"

#include "common/resource_list.h"
#include "messages/qaccessgdm.h"
#include "messages/qdevcharacterop.h"
#include "messages/qinterfaceop.h"
#include "messages/qinventoryne.h"
#include "messages/qinvpmsreschange.h"
#include "messages/qip8021agop.h"
#include "messages/qpmsoam.h"
#include "messages/qpmsreschange.h"
#include "messages/qpmsservercollector.h"
#include "messages/qtransinventoryne.h"
#include "pm_common/inventory.h"
#include "snmp/codec.h"
#include "snmp/pp_snmp.h"
#include "snmp_qx_transport/qsnmpoverqx.h"

#include <filesystem>

namespace {

constexpr int kFailed = rc::Failed;

AsnOcts text(const dao::CCursorTable& row, const char* column) { return row[column].as<std::string>(); }
AsnInt number(const dao::CCursorTable& row, const char* column) { return row[column].as<u32>(); }

qinventoryne::QAsnGetNEInfoRsp neInfo(const qinventoryne::QAsnGetNEInfoReq& request) {
    qinventoryne::QAsnGetNEInfoRsp response;
    auto row = installed::devices(installed::neIds(request.neList));
    while (row.FetchNextRow()) {
        auto& ne = response.neInfoList.Append();
        ne.neID = number(row, "DEV_ID");
        ne.neType = number(row, "DEV_TYPE_ID");
        ne.name = text(row, "DEV_NAME");
        ne.version = text(row, "DETAIL_VERSION");
        ne.address = text(row, "IP_ADDR");
    }
    return response;
}

qPMSResChange::QAsnGetCommunicationsParaRsp communications(const qPMSResChange::QAsnGetCommunicationsParaReq& request) {
    qPMSResChange::QAsnGetCommunicationsParaRsp response;
    auto row = installed::devices(installed::neIds(request.nelist));
    while (row.FetchNextRow()) {
        auto& device = response.devCommList.Append();
        device.iDevID = device.iNeID = number(row, "DEV_ID");
        device.strNeName = text(row, "DEV_NAME");
        device.iDevProtocol = number(row, "PROTOCOL");
        device.bIsGateway = row["IS_GATEWAY"].as<int>() != 0;
        device.iGatewayDevID = number(row, "GATEWAY_DEV_ID");
        device.strUserName = text(row, "LOGIN_USER");
        device.strPassword.assign(text(row, "LOGIN_PWD"));
    }
    return response;
}

qip8021agop::QAsnQueryEthOamGlobalInfoRsp pmModes(const qip8021agop::QAsnQueryEthOamGlobalInfoReq& request) {
    qip8021agop::QAsnQueryEthOamGlobalInfoRsp response;
    auto row = installed::devices(installed::neIds(request.neIDList));
    while (row.FetchNextRow())
        response.lstOamGlobalInfos.push_back({.neID = number(row, "DEV_ID"), .iPmModeEnable = number(row, "PM_MODE")});
    return response;
}

qip8021agop::QAsnModifyEthOamGlobalInfoRsp setPmModes(const qip8021agop::QAsnModifyEthOamGlobalInfoReq& request) {
    qip8021agop::QAsnModifyEthOamGlobalInfoRsp response{.lstOamGlobalInfos = request.lstOamGlobalInfos};
    dao::CSqlSession session;
    for (const auto& ne : request.lstOamGlobalInfos) {
        const auto status =
            session.Update("StandIns::setPmMode", {{"mode", int(ne.iPmModeEnable)}, {"devId", ne.neID.asUnsigned()}});
        if (status.GetRowsDone() != 1) response.oResult.result = kFailed;
    }
    return response;
}

qinvPMSResChange::QAsnPMSGetResUsableRateRsp deviceUsage(const qinvPMSResChange::QAsnPMSGetResUsableRateReq& request) {
    qinvPMSResChange::QAsnPMSGetResUsableRateRsp response;
    for (const auto& resource : request.lstStrResID)
        response.lstResUsableRateList.push_back(
            {.strResID = std::to_string(resource.neID.asUnsigned()), .strResUsableRate = "37.5"});
    return response;
}

qPMSServerCollector::QAsnGetBulkFileRsp fetchFile(const qPMSServerCollector::QAsnGetBulkFileReq& request) {
    qPMSServerCollector::QAsnGetBulkFileRsp response;
    const std::filesystem::path file = request.fileName.text(), folder = request.filePath.text();
    std::error_code error;
    std::filesystem::create_directories(folder, error);
    std::filesystem::copy_file(file, folder / file.filename(), std::filesystem::copy_options::overwrite_existing,
                               error);
    if (error) response.result.result = kFailed;
    return response;
}

qinterfaceop::QAsnGetIfIndexByFDNRsp interfaceIndexes(const qinterfaceop::QAsnGetIfIndexByFDNReq& request) {
    constexpr int interfaceIndex = 0;
    qinterfaceop::QAsnGetIfIndexByFDNRsp response;
    for (const auto& resource : request.resIDList) {
        std::list<StResAttrPair> found;
        CLoadResourceCommonInterface::getResourceAttribute(0, "", 1, {{.resId = resource.strFDN.text()}},
                                                           interfaceIndex, found);
        if (!found.empty())
            response.resultList.push_back({.resID = resource, .ifIndex = std::stoi(found.front().attrValue)});
    }
    return response;
}

qtransinventoryne::QAsnGetPTNTranNEInfoRsp addresses(const qtransinventoryne::QAsnGetPTNTransNEInfoReq& request) {
    qtransinventoryne::QAsnGetPTNTranNEInfoRsp response;
    auto row = installed::devices(installed::neIds(request.lstNEID));
    while (row.FetchNextRow()) {
        auto& ne = response.lstNEInfo.Append();
        ne.neID = number(row, "DEV_ID");
        ne.strIP = text(row, "IP_ADDR");
    }
    return response;
}

// Maintenance end points: objects of the class MEP. Filters only apply to attributes that an object has.
qPMSOAM::QAsnOAMInfoRsp endPoints(const qPMSOAM::QAsnOAMInfoReq& request) {
    qPMSOAM::QAsnOAMInfoRsp response;
    for (const auto& object : installed::objectsOfDevices("MEP", {request.iNeID.asUnsigned()})) {
        const auto isMeant = [&](const qcommon::QAsnNVSList& filter) {
            return std::ranges::all_of(filter, [&](const auto& wanted) {
                const std::string name = wanted.name.text();
                return !object.attributes.isMember(name) || object.text(name.c_str()) == wanted.value.text();
            });
        };
        if (!request.oamFiltList.empty() && std::ranges::none_of(request.oamFiltList, isMeant)) continue;
        auto& info = response.oamInfoList.Append();
        for (const char* name : {"mdName", "maName", "mepID", "vlanID"})
            info.push_back({.name = name, .value = object.text(name)});
    }
    return response;
}

// The request has neither address nor credentials: the manager adds them.
qsnmpoverqx::QAsnSnmpRsp exchangeSnmp(const qsnmpoverqx::QAsnSnmpReq& request) {
    qsnmpoverqx::QAsnSnmpRsp response{.result = snmp::Failed};
    auto row = installed::devices({request.neID.asUnsigned()});
    Pdu pdu;
    if (!row.FetchNextRow() || !snmp::decode(request.message, pdu)) return response;
    CTarget device(UdpAddress(text(row, "IP_ADDR"), row["SNMP_PORT"].as<u16>()));
    device.set_readcommunity(OctetStr(text(row, "GET_COMMUNITY")));
    device.set_writecommunity(OctetStr(text(row, "SET_COMMUNITY")));
    device.set_timeout(100 * row["TIMEOUT"].as<int>());
    device.set_retry(row["RETRIES"].as<int>());
    int status = 0;
    PPSnmp session(status);
    response.result = pdu.get_type() == Pdu::Set ? session.set(pdu, device) : session.get_checked(pdu, device);
    response.message.assign(snmp::encode({}, Pdu::Response, pdu));
    return response;
}

} // namespace

std::vector<Service> neManagerServices(u16 process) {
    using namespace qPMSServerCollector;
    return {
        {process, cmd::TE_Q_CMD_GET_NE, answers<qinventoryne::QAsnGetNEInfoReq>(neInfo)},
        {process, cmd::GetCommunicationsPara, answers<qPMSResChange::QAsnGetCommunicationsParaReq>(communications)},
        {process, cmd::QCMD_UNCOUPILING_DEVTYPE, agreesTo<AsnNull, qaccessgdm::QAsnUncouplingDevInfoRsp>()},
        {process, cmd::QueryEthOamInfo, answers<qip8021agop::QAsnQueryEthOamGlobalInfoReq>(pmModes)},
        {process, cmd::ModifyEthOamInfo, answers<qip8021agop::QAsnModifyEthOamGlobalInfoReq>(setPmModes)},
        {process, cmd::GetManageCapability,
         agreesTo<qdevcharacterop::QAsnVCManageCapabilityReq, qdevcharacterop::QAsnVCManageCapabilityRsp>()},
        {process, cmd::ClearPeriod, agreesTo<QAsnPMSSetPeriodReq, QAsnPMSSetPeriodRsp>()},
        {process, cmd::SetPeriod, agreesTo<QAsnPMSSetPeriodReq, QAsnPMSSetPeriodRsp>()},
        {process, cmd::GetUsageRates, answers<qinvPMSResChange::QAsnPMSGetResUsableRateReq>(deviceUsage)},
        {process, cmd::GetBulkFile, answers<QAsnGetBulkFileReq>(fetchFile)},
        {process, cmd::GetIfIndexByFDN, answers<qinterfaceop::QAsnGetIfIndexByFDNReq>(interfaceIndexes)},
        {process, cmd::GetTransNEInfo, answers<qtransinventoryne::QAsnGetPTNTransNEInfoReq>(addresses)},
        {process, cmd::GetOAMInfo, answers<qPMSOAM::QAsnOAMInfoReq>(endPoints)},
        {process, cmd::ExchangeSnmp, answers<qsnmpoverqx::QAsnSnmpReq>(exchangeSnmp)},
    };
}
