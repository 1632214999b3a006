#pragma once

#include "collect_core/collections/requests.h"

#include <set>

// Requests of the PM server as collection records.

using GroupSet = std::set<u32>; // groups that are collected here too when the remote PM system has them

RequestRecords getCollectionListFromReqObj(const qPMSServerCollector::QAsnCreateCollectionReq&, const GroupSet&);
RequestRecords getCollectionResInfo(const qPMSServerCollector::QAsnDeleteCollectionReq&, const GroupSet&);
RequestRecords getUpdateCollectionList(const qPMSServerCollector::QAsnUpdateCollectionStateReq&, const GroupSet&);

// Of a modify request: for other resource attributes, another monitor plan, another template, other test parameters.
using ModifyRequest = qPMSServerCollector::QAsnModifyCollectionReq;
RequestRecords getModifyCollectionResInfo(const ModifyRequest&);
RequestRecords fillModifyPlanCollections(const ModifyRequest&);
RequestRecords getTemplateCollections(const ModifyRequest&);
RequestRecords getModifySLACollectionListFromReqObj(const ModifyRequest&);
