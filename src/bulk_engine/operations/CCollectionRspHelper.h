#pragma once

#include "common/collection_records.h"
#include "messages/qcommon.h"
#include "zarvo_sdk/export.h"
#include "zarvo_taskmgr/task.h"

// The answers to the PM server: the result of an operation, and each collection that failed.
class ZARVO_API CCollectionRspHelper {
public:
    static CCollectionRspHelper* getInstance();

    void sendCreateCollectionRsp(ZarvoTask*, const _StColOperResponse&, const CmdMSG* request);
    void sendUpdateCollectionStateRsp(ZarvoTask*, const _StColOperResponse&, const CmdMSG* request);
    void sendDeleteCollectionRsp(ZarvoTask*, const _StColOperResponse&, const CmdMSG* request);

    // Reports that all collections failed with the code. If there are none, the result is set to 1, or to 0 if the code
    // is 0.
    void fillErrInfoReturn(const CollectionList&, qcommon::QAsnErrInfoReturn&, u32 code);
    void addErrInfo(qcommon::QAsnErrInfoReturn&, const structCollectionIndex&, u32 code);
};
