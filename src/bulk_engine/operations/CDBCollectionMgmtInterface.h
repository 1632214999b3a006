#pragma once

#include "bulk_engine/operations/CCollectTaskInfo.h"
#include "dbgate/dbgate.h"
#include "messages/qvivarevevaduload.h"

// The rows of collections, as far as this library asks for them itself.
class ZARVO_API CDBCollectionMgmtInterface {
public:
    static u32 getDBCollectionInfo(const std::list<u32>& procIds, qVIVArevevaduLoad::QAsnCollectionInfoRsp&);
    static std::list<u32> getNEsWithoutTasks(); // this collector's, which measure nothing
    static u32 getDevIdBaseOnResInfo(const std::string& resId, u32 indiGrpId, u32& devId);
    static u32 updateTempateIdInTaskKey(StTaskKey&); // fills nTmplID
    // Rows that cannot be deleted move to the failed ones.
    static u32 deleteFromCollectionTable(std::list<StColOperEntry>& done, std::list<StColOperEntry>& failed,
                                         dao::CSqlSession&);
    static u32 replaceInCollectionTable(const CollectionList&, CollectionList& failed); // all but their keys
    // These rows were read while their collections were created here with other templates: they follow.
    static void followStore(const CollectionList& rows);
    // The collections still have their old period.
    static u32 updatePeriodInCollectionTable(const CollectionList&, u32 newPeriod);
    static u32 updateCollectionStatusInCollectionTable(const CollectionList&, EnCollectionStatus,
                                                       CollectionList& failed, dao::CSqlSession&);
    static u32 addNeUpdateToDbToNotifyQorvane(u32 neId); // the traffic analysis reads an NE again
};
