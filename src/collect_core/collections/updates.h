#pragma once

#include "common/collection_records.h"
#include "dbgate/dbgate.h"
#include "zarvo_sdk/export.h"

// Changes of stored collections. What cannot be changed is added to `failed`, and the rest is done.
namespace ZARVO_API CDBConfigReaderInterface {

u32 insertCollectionInfo(u32 procId, u32 procHandle, const CollectionList&, CollectionList& failed);
u32 updateCollectionInfo(const CollectionList&, CollectionList& failed, _enCollectionModifyOpFlag);
u32 updateCollectionStatus(const CollectionList&, CollectionList& failed, EnCollectionStatus);
u32 deleteCollectionInfo(const CollectionList&, CollectionList& failed);
u32 setQDVSCollection(const CollectionList&); // marks them as run for the remote PM system

u32 updateResInfo(const CollectionList&, CollectionList& failed, dao::CSqlSession&); // resource names
u32 updateResMibIndex(const std::list<StResMibIndex>&);
u32 updateCollectionResIdForNEId(const _StMoveNEInfo&, u32 sourceProcHandle); // an NE moves to another collector
u32 deleteMissingRecords(const std::string& resId, int deviceId, const refl::CDateTime& collectTime);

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
