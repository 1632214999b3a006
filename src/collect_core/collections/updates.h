#pragma once

#include "common/collection_records.h"
#include "common/result_codes.h"
#include "dbgate/dbgate.h"
#include "zarvo_sdk/export.h"

// Changes of stored collections. Those that can't be changed are added to `failed`; the others are changed.
namespace ZARVO_API CDBConfigReaderInterface {

Result insertCollectionInfo(u32 procId, u32 procHandle, const CollectionList&, CollectionList& failed);
Result updateCollectionInfo(const CollectionList&, CollectionList& failed, _enCollectionModifyOpFlag);
Result updateCollectionStatus(const CollectionList&, CollectionList& failed, EnCollectionStatus);
Result deleteCollectionInfo(const CollectionList&, CollectionList& failed);
Result setQDVSCollection(const CollectionList&); // marks them as run by the remote PM system

Result updateResInfo(const CollectionList&, CollectionList& failed, dao::CSqlSession&); // resource names
Result updateResMibIndex(const std::list<StResMibIndex>&);
Result updateCollectionResIdForNEId(const _StMoveNEInfo&, u32 sourceProcHandle); // an NE moves to another collector
Result deleteMissingRecords(const std::string& resId, int deviceId, const refl::CDateTime& collectTime);

} // namespace CDBConfigReaderInterface

using CDBConfigReaderInterface::deleteCollectionInfo;
using CDBConfigReaderInterface::deleteMissingRecords;
using CDBConfigReaderInterface::insertCollectionInfo;
using CDBConfigReaderInterface::setQDVSCollection;
using CDBConfigReaderInterface::updateCollectionInfo;
using CDBConfigReaderInterface::updateCollectionResIdForNEId;
using CDBConfigReaderInterface::updateCollectionStatus;
using CDBConfigReaderInterface::updateResInfo;
using CDBConfigReaderInterface::updateResMibIndex;
