#pragma once

#include "bulk_engine/operations/CCollectTaskInfo.h"
#include "dbgate/dbgate.h"
#include "messages/qvivarevevaduload.h"

// Queries of this library on the rows of collections.
class ZARVO_API CDBCollectionMgmtInterface {
public:
    static u32 getDBCollectionInfo(const std::list<u32>& procIds, qVIVArevevaduLoad::QAsnCollectionInfoRsp&);
    static std::list<u32> getNEsWithoutTasks(); // the NEs of this collector that measure nothing
    // By NE: the periods of tasks that this collector could not replace before it ended.
    static std::multimap<u32, u32> getFormerPeriods();
    static u32 getDevIdBaseOnResInfo(const std::string& resId, u32 indiGrpId, u32& devId);
    static u32 updateTempateIdInTaskKey(StTaskKey&); // fills nTmplID
    // Rows that can't be deleted are moved to `failed`.
    static u32 deleteFromCollectionTable(std::list<StColOperEntry>& done, std::list<StColOperEntry>& failed,
                                         dao::CSqlSession&);
    static u32 replaceInCollectionTable(const CollectionList&, CollectionList& failed); // everything except their keys
    // While these rows were read, their collections may have been created here with other templates. Updates the rows
    // to match.
    static void followStore(const CollectionList& rows);
    static u32 updatePeriodInCollectionTable(const CollectionList& changed, u32 oldPeriod, CollectionList& failed);
    static u32 updateCollectionStatusInCollectionTable(const CollectionList&, EnCollectionStatus,
                                                       CollectionList& failed, dao::CSqlSession&);
    static u32 addNeUpdateToDbToNotifyQorvane(u32 neId); // makes the traffic analysis read the NE again
};
