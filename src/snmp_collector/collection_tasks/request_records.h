#pragma once

#include "collect_core/collections/requests.h"

#include <set>

// Converts requests of the PM server into collection records.

using GroupSet = std::set<u32>; // also collected here if the remote PM system collects them

RequestRecords getCollectionListFromReqObj(const qPMSServerCollector::QAsnCreateCollectionReq&, const GroupSet&);
RequestRecords getCollectionResInfo(const qPMSServerCollector::QAsnDeleteCollectionReq&, const GroupSet&);
RequestRecords getUpdateCollectionList(const qPMSServerCollector::QAsnUpdateCollectionStateReq&, const GroupSet&);

// For modify requests: new resource attributes, monitor plan, template or test parameters.
using ModifyRequest = qPMSServerCollector::QAsnModifyCollectionReq;
RequestRecords getModifyCollectionResInfo(const ModifyRequest&);
RequestRecords fillModifyPlanCollections(const ModifyRequest&);
RequestRecords getTemplateCollections(const ModifyRequest&);
RequestRecords getModifySLACollectionListFromReqObj(const ModifyRequest&);
