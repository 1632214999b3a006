/*
 * Translates interface FDNs to indexes by asking the NE managers in batches, and turns the
 * collected map into parameter text.
 */
#include "ipfpm_config/commands/interface_indexes.h"

#include "ipfpm_config/devices/communicator.h"
#include "messages/commands.h"
#include "messages/qinterfaceop.h"

InterfaceIndexes getIfIndexFromNeMgr(const CIPFPMCommonFunctions::InterfacesByNe& interfaces) {
    InterfaceIndexes indexes;
    constexpr std::size_t most = 200; // interfaces in a request; longer messages are not sent
    for (const auto& [neId, fdns] : interfaces)
        for (auto next = fdns.begin(); next != fdns.end();) {
            qinterfaceop::QAsnGetIfIndexByFDNReq request;
            // Moves next forward, which also ends the outer loop: 450 FDNs go out as 200, 200 and
            // 50.
            while (next != fdns.end() && request.resIDList.size() < most)
                request.resIDList.push_back({.strFDN = *next++, .neID = neId});
            qinterfaceop::QAsnGetIfIndexByFDNRsp response;
            // A failure gives up the remaining batches of this NE only; indexes found so far are
            // kept and the next NE is still asked.
            if (CIPFPMComnunicatorInterface::sendNECmd(request, cmd::GetIfIndexByFDN, neId, response) != 0) break;
            for (const auto& found : response.resultList)
                indexes[found.resID.strFDN.text()] = found.ifIndex.asUnsigned();
        }
    return indexes;
}

std::string indexText(const InterfaceIndexes& indexes, const std::string& fdn) {
    const auto found = indexes.find(fdn);
    if (found != indexes.end()) return std::to_string(found->second);
    LogProcess::Warn("Can not find the interface index: " + fdn);
    return "NA";
}
