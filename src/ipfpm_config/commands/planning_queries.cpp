/*
 * Answers queries that help to plan a configuration: the load of NEs, information about TLPs and
 * whether a TLP ID is in use. Each handler copies the message into plain queries, lets
 * CIPFPMCommonMibOperator run them and copies the results back with a code for each. Only the TLP
 * information needs a step in between, because its interfaces come as FDNs and have to be turned
 * into indexes first.
 */
#include "ipfpm_config/commands/answer.h"
#include "ipfpm_config/commands/config_task.h"
#include "ipfpm_config/commands/interface_indexes.h"
#include "ipfpm_config/mib/query_operator.h"
#include "messages/qpmsoam.h"

using namespace qPMSOAM;

namespace {

// Builds the queries and collects their FDNs by NE in the same loop, so that the indexes can be
// fetched together afterwards instead of with one request per item.
std::vector<stTlpInfoQuery> readFromAsnForQueryTLPInfo(const QAsnIPFPMGetTlpInfoReq& from) {
    std::vector<stTlpInfoQuery> queries;
    CIPFPMCommonFunctions::InterfacesByNe interfaces;
    for (const auto& item : from.getTlpInfoReqItemList) {
        stTlpInfoQuery query{.iSeq = item.iSeq,
                             .neID = item.neID.asUnsigned(),
                             .strIfFDN = item.strIfFDN.text(),
                             .strVlanId = item.strVlanId.valueOrDefault().text()};
        // A missing VLAN ID and an empty one are treated alike: both become this value.
        if (query.strVlanId.empty()) query.strVlanId = "65535"; // none
        // If an attribute name occurs twice, the first value is kept.
        for (const auto& attribute : item.extendAttrList.valueOrDefault())
            query.extendAttrList.try_emplace(attribute.name.text(), attribute.value.text());
        // Has to stand before the move below, which leaves the query without its FDN.
        interfaces[query.neID].push_back(query.strIfFDN);
        queries.push_back(std::move(query));
    }
    const InterfaceIndexes indexes = getIfIndexFromNeMgr(interfaces);
    // An interface that was not found does not stop the others: its query goes on with "NA" as
    // index.
    for (stTlpInfoQuery& query : queries) query.strIfIndex = indexText(indexes, query.strIfFDN);
    return queries;
}

} // namespace

void CIPFPMConfigTask::HandleQueryMCPLoad(const ZarvoCmdMSG& message) {
    answer<QAsnIPFPMGetLoadRsp>(*this, message, &QAsnIPFPMGetLoadReq::neIDLst,
                                "ASN Decode Failed, ASN Define: QAsnIPFPMGetLoadReq.",
                                "CIPFPMConfigTask::HandleQueryMCPLoad, readFromAsnForGetLoad get the neIDLst is empty",
                                [](const QAsnIPFPMGetLoadReq& request, QAsnIPFPMGetLoadRsp& response) {
                                    std::vector<u32> neIds;
                                    for (const AsnTinyInt& neId : request.neIDLst) neIds.push_back(neId.asUnsigned());
                                    // A failed NE does not fail the whole response. Its code
                                    // stands in its own entry, so the client has to check every
                                    // entry.
                                    for (const auto& load : CIPFPMCommonMibOperator::QueryMCPLoad(neIds))
                                        response.iResultList.push_back({.neID = load.neID,
                                                                        .maxInstNum = load.maxInstNum,
                                                                        .currentInstNum = load.currentInstNum,
                                                                        .errMsg = {.errorCode = load.errorCode}});
                                });
}

void CIPFPMConfigTask::HandleQueryTLPInfo(const ZarvoCmdMSG& message) {
    answer<QAsnIPFPMGetTlpInfoRsp>(
        *this, message, &QAsnIPFPMGetTlpInfoReq::getTlpInfoReqItemList,
        "ASN Decode Failed, ASN Define: QAsnIPFPMGetTlpInfoReq.",
        "CIPFPMConfigTask::HandleQueryTLPInfo, readFromAsnForQueryTLPInfo get the getTlpInfoReqItemList is empty",
        [](const QAsnIPFPMGetTlpInfoReq& request, QAsnIPFPMGetTlpInfoRsp& response) {
            // Results are related to the request by iSeq, which is carried through the query, so
            // the client need not rely on their order.
            for (const auto& tlp : CIPFPMCommonMibOperator::QueryTLPInfo(readFromAsnForQueryTLPInfo(request)))
                response.iResultList.push_back(
                    {.iSeq = tlp.iSeq, .iTlpID = tlp.iTlpID, .errMsg = {.errorCode = tlp.errorCode}});
        });
}

void CIPFPMConfigTask::HandleCheckTlpIdUsed(const ZarvoCmdMSG& message) {
    answer<QAsnIPFPMCheckTlpIdUsedRsp>(
        *this, message, &QAsnIPFPMCheckTlpIdUsedReq::checkTlpIdUsedReqItemList,
        "ASN Decode Failed, ASN Define: QAsnIPFPMCheckTlpIdUsedReq.",
        "CIPFPMConfigTask::HandleCheckTlpIdUsed, readFromAsnForCheckTlpIdUsed get the checkTlpIdUsedReqItemList is "
        "empty",
        [](const QAsnIPFPMCheckTlpIdUsedReq& request, QAsnIPFPMCheckTlpIdUsedRsp& response) {
            std::vector<stTlpIdUsedQuery> queries;
            // The TLP ID is given in the request itself, so no interface has to be looked up here.
            for (const auto& item : request.checkTlpIdUsedReqItemList)
                queries.push_back({item.iSeq, item.neID.asUnsigned(), item.iTlpID});
            for (const auto& tlp : CIPFPMCommonMibOperator::QueryTLPIdUsed(queries))
                response.iResultList.push_back(
                    {.iSeq = tlp.iSeq, .iTlpIdUsed = tlp.iTlpIdUsed, .errMsg = {.errorCode = tlp.errorCode}});
        });
}
