#include "ipfpm_config/commands/interface_indexes.h"

#include "ipfpm_config/devices/communicator.h"
#include "messages/commands.h"
#include "messages/qinterfaceop.h"

InterfaceIndexes getIfIndexFromNeMgr(const CIPFPMCommonFunctions::InterfacesByNe& interfaces) {
    InterfaceIndexes indexes;
    for (const auto& [neId, fdns] : interfaces) {
        qinterfaceop::QAsnGetIfIndexByFDNReq request;
        for (const std::string& fdn : fdns) request.resIDList.push_back({.strFDN = fdn, .neID = neId});
        qinterfaceop::QAsnGetIfIndexByFDNRsp response;
        if (CIPFPMComnunicatorInterface::sendNECmd(request, cmd::GetIfIndexByFDN, neId, response) != 0) break;
        for (const auto& found : response.resultList) indexes[found.resID.strFDN.text()] = found.ifIndex.asUnsigned();
    }
    return indexes;
}

std::string indexText(const InterfaceIndexes& indexes, const std::string& fdn) {
    const auto found = indexes.find(fdn);
    if (found != indexes.end()) return std::to_string(found->second);
    LogProcess::Warn("Can not find the interface index: " + fdn);
    return "NA";
}
