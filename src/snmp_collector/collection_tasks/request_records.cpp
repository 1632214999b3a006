/*
 * Translates decoded requests of the PMS server into collection records. Each function gives
 * recordsOf the request's list and a lambda that fills one record and returns rc::Ok or the reason
 * for refusing it. How much is filled depends on the request: creation needs template, times,
 * resource and MIB index, whereas a deletion mostly needs the key. The groups in collectedHere
 * decide whether a collection of the remote PM system is marked 1, for that system only, or 2, for
 * both. Where a request has no MIB index, some functions get it from the collections in memory.
 */
#include "snmp_collector/collection_tasks/request_records.h"

#include "collect_core/collections/abnormal_collections.h"
#include "collect_core/library.h"
#include "common/constants.h"
#include "common/result_codes.h"
#include "pm_common/capabilities.h"
#include "snmp_collector/collections/CMonitoringCollTaskMgr.h"
#include "snmp_collector/devices/CDevOperation.h"

#include <algorithm>

using namespace qPMSServerCollectorBase;
using namespace requests;
using qPMSBase::QAsnExtParamList;

namespace {

// MIB_INDEX and IS_QDVS_INSTANCE are kept out of a test's attributes, since they are evaluated
// separately. IS_DESTINATION is only checked for presence and stays among the attributes.
constexpr std::string_view MIB_INDEX = "MIB_INDEX", IS_DESTINATION = "IS_DESTINATION",
                           IS_QDVS_INSTANCE = "IS_QDVS_INSTANCE";

// Adds the parameters of a test. Values that may be null are sent as an empty text.
void addTestParameters(const QAsnExtParamList& params, std::list<_stExtAttr>& out) {
    // The marker may stand anywhere in the value: "5<CAN_NULL>" is sent as an empty text too. The
    // name is kept, so the parameter itself is not lost.
    for (const auto& [name, value] : params)
        if (name != MIB_INDEX && name != IS_QDVS_INSTANCE)
            out.push_back({name, value.find("<CAN_NULL>") == value.npos ? std::string(value) : std::string()});
}

// Checks and fills one record for a creation. The plan may be null. The first problem ends the
// work, so a refused record is only partly filled.
u32 fillNewCollection(const QAsnCollectionConfig& config, const QAsnMonitorPlan* plan, const GroupSet& collectedHere,
                      _stPMCollectionInfo& record, AbnormalCollections& abnormal) {
    // The key comes first because the checks and messages below use it.
    const structCollectionIndex& key = record.oCollectionIndex = keyOf(config.collectionIndex);
    const auto status = static_cast<EnCollectionStatus>(config.monitorStatus.asUnsigned());
    const bool isTca = key.enColType == EnCollectionType::Tca;
    // DataAndTca counts as data here and needs a data template. Any type that is neither this,
    // Data nor Tca is refused below for want of a template.
    const bool isData = key.enColType == EnCollectionType::Data || key.enColType == EnCollectionType::DataAndTca;
    if (key.ulGranularity == 0) return refuse(record, rc::Failed, "The Period of the collection is Zero ! ");
    if (isTca && config.tcaTemplateInfo) {
        record.uTCATmplID = config.tcaTemplateInfo->templateID.asUnsigned();
        record.uTCAMonitorStatus = status;
    } else if (isData && config.dataTemplateInfo)
        record.uTmplID = config.dataTemplateInfo->templateID.asUnsigned();
    else
        return refuse(record, rc::Failed, "Template ID not found in the collection!");
    // Set for thresholds as well, which thus have the same status in both fields.
    record.uMonitorStatus = status;
    if (const u32 code = checkGroup(record)) return code;
    constexpr u32 clockPeriod = 15; // no other period is stored
    // Example: for a clock group, a period of 5 is refused with PeriodNotSet, and 15 passes.
    // Groups for which getBITSType returns 0 may have other periods.
    if (key.ulGranularity != clockPeriod && CBitsConfigInterface::getInstance()->getBITSType(key.ulIndiGroupID) != 0)
        return refuse(record, rc::PeriodNotSet, "Clocks can only be measured every 15 minutes");

    const bool isSla = CCommonFunction::IsSLA(key.ulIndiGroupID);
    const QAsnExtParamList* resourceParams = valueOf(config.perfResourceInfo.resExtAttrList);
    const QAsnExtParamList* collectionParams = valueOf(config.collectionExtAttrList);
    // A test needs both lists, because its parameters are spread over the resource and the
    // collection. For other groups, the collection's list may be missing.
    if (!resourceParams || (isSla && !collectionParams))
        return refuse(record, rc::NoExtAttributes, "Ext attr list not found in the collection!");
    if (plan)
        setTimes(record, *plan);
    else
        record.varStartTime = MAX_VARDBDATE;

    setResource(record, config.perfResourceInfo);
    // A reference into the record, so everything added below ends up in the record itself.
    std::list<_stExtAttr>& attributes = record.oPMRes.lstExtAttr;
    // A test keeps nearly all of its parameters; other groups keep only the LS and VS ids.
    if (isSla)
        addTestParameters(*resourceParams, attributes);
    else
        for (const auto& [name, value] : *resourceParams)
            if (name == "LS_ID" || name == "VS_ID") attributes.push_back({name, value});
    // For a test, a MIB index alone is not enough: without other resource parameters it is refused
    // as well.
    const auto* mibIndex = find(resourceParams, MIB_INDEX);
    if (!mibIndex || (isSla && attributes.empty()))
        return refuse(record, rc::NoMibIndex, "Mib Index not found in the collection!");
    setMibIndex(record, mibIndex->paramValue);
    // A missing index was refused above; this is about one that is present but empty. A test may
    // have an empty one, any other collection is reported as abnormal.
    if (!isSla && mibIndex->paramValue.empty()) {
        CPMSLogger::writeLog({EnLogLevel::Error, rc::EmptyMibIndex}, "Mib Index is empty.Res id: %sIndiGroup ID: %u",
                             key.strResID.c_str(), key.ulIndiGroupID);
        abnormal.add(record, EnAbnormal::NoMibIndex, rc::EmptyMibIndex);
        return rc::EmptyMibIndex;
    }
    if (isSla) {
        if (!find(collectionParams, IS_DESTINATION))
            return refuse(record, rc::NoTestSide, "Failed to find the Whether its a destination or source collection");
        // Appended behind the parameters of the resource, in the same list.
        addTestParameters(*collectionParams, attributes);
    }
    // Either the parameter or a status above Inactive marks a collection of the remote PM system.
    // If its group is in collectedHere the mark is 2, otherwise 1; the type plays no role here,
    // unlike in setExportMark.
    if (isQdvsInstance(collectionParams) || status > EnCollectionStatus::Inactive)
        record.usQDVSInstance = collectedHere.contains(key.ulIndiGroupID) ? 2 : 1;
    return rc::Ok;
}

// For some groups, collections of the remote PM system are also collected here, but not their thresholds.
void setExportMark(_stPMCollectionInfo& record, const QAsnExtParamList* params, const GroupSet& collectedHere) {
    const structCollectionIndex& key = record.oCollectionIndex;
    // Example: for a group in collectedHere, a Data collection gets 2, whereas Tca and DataAndTca
    // get 1. Without the parameter, the mark is left as it was.
    if (isQdvsInstance(params))
        record.usQDVSInstance =
            key.enColType == EnCollectionType::Data && collectedHere.contains(key.ulIndiGroupID) ? 2 : 1;
}

} // namespace

RequestRecords getCollectionListFromReqObj(const qPMSServerCollector::QAsnCreateCollectionReq& request,
                                           const GroupSet& collectedHere) {
    // Points into the request and is used for all of its records, so the request must outlive the
    // call of recordsOf.
    const QAsnMonitorPlan* plan = request.monitorPlan ? &*request.monitorPlan : nullptr;
    AbnormalCollections abnormal;
    return recordsOf(request.collectionList, [&](const QAsnCollectionConfig& config, _stPMCollectionInfo& record) {
        return fillNewCollection(config, plan, collectedHere, record, abnormal);
    });
}

// Fills what a deletion needs. Except for a group that fails its check, nothing is refused: a
// missing parameter list or MIB index must not keep a collection from being deleted.
RequestRecords getCollectionResInfo(const qPMSServerCollector::QAsnDeleteCollectionReq& request,
                                    const GroupSet& collectedHere) {
    return recordsOf(request.collectionList, [&](const QAsnCollectionConfig& config, _stPMCollectionInfo& record) {
        structCollectionIndex& key = record.oCollectionIndex = keyOf(config.collectionIndex);
        key.uNeID = config.collectionIndex.resID.neID.asUnsigned();
        // Every failure of the check becomes rc::Failed. The u32 casts give all returns of the
        // lambda the same type, which its deduced return type requires.
        if (checkGroup(record) != rc::Ok) return u32{rc::Failed};
        const QAsnExtParamList* params = valueOf(config.collectionIndex.extAttrList);
        setExportMark(record, params, collectedHere);
        // For other groups, the key and the mark are enough; only tests need their parameters and
        // an index.
        if (!CCommonFunction::IsSLA(key.ulIndiGroupID)) return u32{rc::Ok};

        if (params) addTestParameters(*params, record.oPMRes.lstExtAttr);
        // The index in the request takes precedence over the one in memory.
        if (const auto* mibIndex = find(params, MIB_INDEX)) {
            setMibIndex(record, mibIndex->paramValue);
            return u32{rc::Ok};
        }
        std::string mibIndex;
        if (CMonitoringCollTaskMgr::getInstance().getMibIndex(record, mibIndex) != rc::Ok) {
            // Called only for its message, so its result is ignored. The index then becomes "0"
            // and the record is accepted.
            refuse(record, rc::Ok, "Collection in memory not found.");
            mibIndex = std::string(1, '0');
        }
        // Here the index goes in as an ordinary attribute, behind the test's parameters, which
        // addTestParameters has added without it.
        record.oPMRes.lstExtAttr.push_back({std::string(MIB_INDEX), mibIndex});
        return u32{rc::Ok};
    });
}

// Records for a change of state. The request has only indices and no configurations, so there is
// no template, plan or resource to read, and everything else must come from the index's own
// parameters.
RequestRecords getUpdateCollectionList(const qPMSServerCollector::QAsnUpdateCollectionStateReq& request,
                                       const GroupSet& collectedHere) {
    return recordsOf(
        request.collectionList,
        [&](const QAsnCollectionIndex& index, _stPMCollectionInfo& record) {
            const structCollectionIndex& key = record.oCollectionIndex = keyOf(index);
            if (const u32 code = checkGroup(record)) return code;
            const QAsnExtParamList* params = valueOf(index.extAttrList);
            // Must precede the next check, which raises a mark of 1 to 2 if the collection is
            // registered here.
            setExportMark(record, params, collectedHere);
            // Thresholds that were created for the remote PM system are also registered here; those that were exported
            // to it later are not.
            if (record.usQDVSInstance == 1 && collectedHere.contains(key.ulIndiGroupID) &&
                CMonitoringCollTaskMgr::getInstance().isRegistered(key, key.enColType))
                record.usQDVSInstance = 2;
            // The parameter list is required for tests only; other groups are finished with key
            // and mark.
            if (!CCommonFunction::IsSLA(key.ulIndiGroupID)) return u32{rc::Ok};

            if (!params) return refuse(record, rc::NoExtAttributes, "Ext attr list not found in the collection!");
            addTestParameters(*params, record.oPMRes.lstExtAttr);
            if (const auto* mibIndex = find(params, MIB_INDEX)) setMibIndex(record, mibIndex->paramValue);
            return record.oPMRes.lstExtAttr.empty()
                       ? refuse(record, rc::NoExtAttributes, "Mib Index not found in the collection!")
                       : u32{rc::Ok};
        },
        rc::NoExtAttributes);
}

RequestRecords getModifyCollectionResInfo(const ModifyRequest& request) {
    return recordsOf(request.modifyCollectionLst, [](const QAsnCollectionConfig& config, _stPMCollectionInfo& record) {
        record.oCollectionIndex = keyOf(config.collectionIndex);
        setResource(record, config.perfResourceInfo);
        // Only these statuses set the mark: 11 gives 1, 12 gives 0. Since collectedHere is not
        // consulted, the mark 2 doesn't occur here.
        constexpr int exported[] = {11, 13, 15, 17, 18, 20};
        record.usQDVSInstance = std::ranges::count(exported, int(config.monitorStatus)) ? 1 : 0;
        return u32{rc::Ok};
    });
}

RequestRecords fillModifyPlanCollections(const ModifyRequest& request) {
    return recordsOf(request.modifyCollectionLst, [&](const QAsnCollectionConfig& config, _stPMCollectionInfo& record) {
        record.oCollectionIndex = keyOf(config.collectionIndex);
        // The status goes to the field that belongs to the type, and the other field is not
        // touched. This differs from a creation, where thresholds get both.
        const bool isTca = record.oCollectionIndex.enColType == EnCollectionType::Tca;
        (isTca ? record.uTCAMonitorStatus : record.uMonitorStatus) =
            static_cast<EnCollectionStatus>(config.monitorStatus.asUnsigned());
        // Key and status are already set at this point. With a plan, the same times apply to every
        // collection of the request.
        if (!request.monitorPlan) return u32{rc::PlanNotCached};
        setTimes(record, *request.monitorPlan);
        return u32{rc::Ok};
    });
}

RequestRecords getTemplateCollections(const ModifyRequest& request) {
    return recordsOf(request.modifyCollectionLst, [&](const QAsnCollectionConfig& config, _stPMCollectionInfo& record) {
        // The template comes from the request and not from the single configuration, so all
        // collections of one type get the same one. DataAndTca fits neither branch and is refused
        // with NothingToChange, as is a type whose template is missing.
        const EnCollectionType type = (record.oCollectionIndex = keyOf(config.collectionIndex)).enColType;
        if (type == EnCollectionType::Data && request.dataTemplateInfo)
            record.uTmplID = request.dataTemplateInfo->templateID.asUnsigned();
        else if (type == EnCollectionType::Tca && request.tcaTemplateInfo)
            record.uTmplID = request.tcaTemplateInfo->templateID.asUnsigned();
        else
            return refuse(record, rc::NothingToChange, "Empty template info found.");
        return u32{rc::Ok};
    });
}

// Records for changed tests. Apart from the group check, each refusal uses InvalidCollection,
// whatever was missing.
RequestRecords getModifySLACollectionListFromReqObj(const ModifyRequest& request) {
    return recordsOf(
        request.modifyCollectionLst,
        [](const QAsnCollectionConfig& config, _stPMCollectionInfo& record) {
            const structCollectionIndex& key = record.oCollectionIndex = keyOf(config.collectionIndex);
            if (const u32 code = checkGroup(record)) return code;
            const QAsnExtParamList* params = valueOf(config.perfResourceInfo.resExtAttrList);
            const QAsnExtParamList* collectionParams = valueOf(config.collectionExtAttrList);
            setResource(record, config.perfResourceInfo);
            record.uMonitorStatus = static_cast<EnCollectionStatus>(config.monitorStatus.asUnsigned());
            if (CCommonFunction::IsSLA(key.ulIndiGroupID)) {
                if (!params) return refuse(record, rc::InvalidCollection, "Ext attr list not found in the collection!");
                addTestParameters(*params, record.oPMRes.lstExtAttr);
                if (record.oPMRes.lstExtAttr.empty())
                    return refuse(record, rc::InvalidCollection, "Mib Index not found in the collection!");
                // The collection's list may be missing, unlike in a creation. If it is there, it
                // must say which side of the test is meant.
                if (collectionParams && !find(collectionParams, IS_DESTINATION))
                    return refuse(record, rc::InvalidCollection,
                                  "Failed to find the Whether its a destination or source collection");
            }
            std::string mibIndex;
            // The index is taken from memory even if the request has one, so a collection that
            // isn't found there can't be modified. A deletion continues with "0" in that case.
            if (CMonitoringCollTaskMgr::getInstance().getMibIndex(record, mibIndex) != rc::Ok)
                return refuse(record, rc::InvalidCollection, "Failed to get the Mib index for the collection");
            setMibIndex(record, mibIndex);
            return u32{rc::Ok};
        },
        rc::InvalidCollection);
}
