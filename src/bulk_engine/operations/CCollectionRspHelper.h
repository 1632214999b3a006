#pragma once

#include "common/collection_records.h"
#include "messages/qcommon.h"
#include "zarvo_sdk/export.h"
#include "zarvo_taskmgr/task.h"

// What the PM server is told about an operation: its result, and each collection that failed.
class ZARVO_API CCollectionRspHelper {
public:
    static CCollectionRspHelper* getInstance();

    void sendCreateCollectionRsp(ZarvoTask*, const _StColOperResponse&, const CmdMSG* request);
    void sendUpdateCollectionStateRsp(ZarvoTask*, const _StColOperResponse&, const CmdMSG* request);
    void sendDeleteCollectionRsp(ZarvoTask*, const _StColOperResponse&, const CmdMSG* request);

    // All collections failed with the code. Without any the result becomes 1, with code 0 it becomes 0.
    void fillErrInfoReturn(const CollectionList&, qcommon::QAsnErrInfoReturn&, u32 code);
    void addErrInfo(qcommon::QAsnErrInfoReturn&, const structCollectionIndex&, u32 code);
};
