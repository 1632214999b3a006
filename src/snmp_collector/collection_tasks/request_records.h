#pragma once

#include "common/collection_records.h"
#include "common/schedule.h"
#include "messages/qpmsservercollector.h"

#include <set>

// Requests of the PM server as collection records.

using GroupSet = std::set<u32>; // groups that are collected here too when the remote PM system has them

struct RequestRecords {
    CollectionList collections, failed;
    u32 code = rc::Ok; // of the last failure that has one of its own
};

RequestRecords getCollectionListFromReqObj(const qPMSServerCollector::QAsnCreateCollectionReq&, const GroupSet&);
RequestRecords getCollectionResInfo(const qPMSServerCollector::QAsnDeleteCollectionReq&, const GroupSet&);
RequestRecords getUpdateCollectionList(const qPMSServerCollector::QAsnUpdateCollectionStateReq&, const GroupSet&);

// Of a modify request: for other resource attributes, another monitor plan, another template, other test parameters.
using ModifyRequest = qPMSServerCollector::QAsnModifyCollectionReq;
RequestRecords getModifyCollectionResInfo(const ModifyRequest&);
RequestRecords fillModifyPlanCollections(const ModifyRequest&);
RequestRecords getTemplateCollections(const ModifyRequest&);
RequestRecords getModifySLACollectionListFromReqObj(const ModifyRequest&);

u32 getNewSchedulePolicyFromAsn(stSchedulePolicyInfo&, const ModifyRequest&);
