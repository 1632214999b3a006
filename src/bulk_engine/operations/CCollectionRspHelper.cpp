/*
 * Builds the answers to collection requests. The three send functions differ in their message type
 * alone: a shared template copies the result, adds the failed collections and sends the message.
 * fillErrInfoReturn() instead fills an answer that its caller sends. Both ways write their entries
 * with addErrInfo(), so a failed collection looks the same in all these answers.
 */
#include "bulk_engine/operations/CCollectionRspHelper.h"

#include "messages/qpmsservercollector.h"
#include "pm_common/messages.h"
#include "pm_common/texts.h"

namespace {

template <class Response> void send(ZarvoTask* task, const _StColOperResponse& outcome, const CmdMSG* request) {
    Response response;
    response.response.result = outcome.ulResult;
    // With rc::Ok the entries of lstFailed are not sent, even if there are some.
    if (outcome.ulResult != rc::Ok)
        for (const StColOperEntry& failed : outcome.lstFailed)
            CCollectionRspHelper::getInstance()->addErrInfo(response.response, failed.oIndex, failed.ulCode);
    CPMSCommonFunctions::sendResponseMsg(task, response, request);
}

} // namespace

CCollectionRspHelper* CCollectionRspHelper::getInstance() {
    static CCollectionRspHelper instance;
    return &instance;
}

void CCollectionRspHelper::sendCreateCollectionRsp(ZarvoTask* task, const _StColOperResponse& outcome,
                                                   const CmdMSG* request) {
    send<qPMSServerCollector::QAsnCreateCollectionExRsp>(task, outcome, request);
}
void CCollectionRspHelper::sendUpdateCollectionStateRsp(ZarvoTask* task, const _StColOperResponse& outcome,
                                                        const CmdMSG* request) {
    send<qPMSServerCollector::QAsnUpdateCollectionStateRsp>(task, outcome, request);
}
void CCollectionRspHelper::sendDeleteCollectionRsp(ZarvoTask* task, const _StColOperResponse& outcome,
                                                   const CmdMSG* request) {
    send<qPMSServerCollector::QAsnDeleteCollectionRsp>(task, outcome, request);
}

void CCollectionRspHelper::fillErrInfoReturn(const CollectionList& collections, qcommon::QAsnErrInfoReturn& response,
                                             u32 code) {
    response.errList.getOrCreate();
    // If there are collections and the code is not rc::Ok, the result keeps its value and must be
    // set by the caller.
    if (code == rc::Ok)
        response.result = 0;
    else if (collections.empty())
        response.result = 1;
    else
        for (const CollectionPtr& collection : collections) addErrInfo(response, collection->oCollectionIndex, code);
}

void CCollectionRspHelper::addErrInfo(qcommon::QAsnErrInfoReturn& response, const structCollectionIndex& index,
                                      u32 code) {
    qcommon::QAsnErrInfo& error = response.errList.getOrCreate().Append();
    // The key is split: its three numbers go to objID, where their position alone identifies them,
    // so this order must stay. The fourth part, the resource, becomes the name.
    for (const u32 number : {index.ulIndiGroupID, index.ulGranularity, static_cast<u32>(index.enColType)})
        error.objID.push_back(number);
    error.objName = AsnOcts(index.strResID);
    error.errCode = code;
    error.strOperDesc = AsnOcts(getErrorMsg(code));
}
