#pragma once

#include "common/collection_records.h"
#include "zarvo_sdk/export.h"
#include "zarvo_taskmgr/process.h"

// Stored collections. 0 as an instance, NE or period means any.
namespace ZARVO_API CDBConfigReaderInterface {

u32 getCollectionList(u32 procId, u32 procHandle, CollectionList&, u32 neId = 0);     // rc::NoRows, rc::ProcessStopping
u32 getQDVSCollectionList(u32 procId, u32 procHandle, CollectionList&, u32 neId = 0); // run by the remote PM system
u32 getCustomCollectionList(u32 procId, u32 procHandle, CollectionList&, u32 period); // returns 0 if there are no rows
u32 getCollectionbyNElst(u32 procId, const std::list<u32>& neIds, CollectionList&); // replaces the contents of the list

u32 getCollectionForBulkTaskByCollIndex(u32 procId, u32 procHandle, const structCollectionIndex&, CollectionPtr&);
u32 getQDVSCollByCollectionIndex(u32 procId, u32 procHandle, const structCollectionIndex&, CollectionList&);

u32 getCollectionDetailsByResID(const std::string& resId, std::list<structCollectionIndex>&);
u32 getDevIdListByProcessId(const std::list<CProcID>&, std::list<u32>& devIds);

} // namespace CDBConfigReaderInterface

using CDBConfigReaderInterface::getCollectionbyNElst;
using CDBConfigReaderInterface::getCollectionDetailsByResID;
using CDBConfigReaderInterface::getCollectionForBulkTaskByCollIndex;
using CDBConfigReaderInterface::getCollectionList;
using CDBConfigReaderInterface::getCustomCollectionList;
using CDBConfigReaderInterface::getDevIdListByProcessId;
using CDBConfigReaderInterface::getQDVSCollByCollectionIndex;
using CDBConfigReaderInterface::getQDVSCollectionList;
