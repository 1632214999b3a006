#include "ipfpm_config/commands/interface_indexes.h"

#include "ipfpm_config/devices/communicator.h"
#include "messages/commands.h"
#include "messages/qinterfaceop.h"

InterfaceIndexes::InterfaceIndexes(const CIPFPMCommonFunctions::InterfacesByNe& interfaces) {
    for (const auto& [neId, fdns] : interfaces) {
        qinterfaceop::QAsnGetIfIndexByFDNReq request;
        for (const std::string& fdn : fdns) request.resIDList.push_back({.strFDN = fdn, .neID = neId});
        qinterfaceop::QAsnGetIfIndexByFDNRsp response;
        if (CIPFPMComnunicatorInterface::sendNECmd(request, cmd::GetIfIndexByFDN, neId, response) != 0) return;
        for (const auto& found : response.resultList) m_indexes[found.resID.strFDN.text()] = found.ifIndex.asUnsigned();
    }
}

std::string InterfaceIndexes::of(const std::string& fdn) const {
    const auto found = m_indexes.find(fdn);
    if (found != m_indexes.end()) return std::to_string(found->second);
    LogProcess::Warn("Can not find the interface index: " + fdn);
    return "NA";
}
