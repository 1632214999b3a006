// Converts the PM server's requests into collection records.
#include "bulk_engine/operations/CCommonUtility.h"
#include "bulk_engine/operations/CDBCollectionMgmtInterface.h"
#include "collect_core/collections/abnormal_collections.h"
#include "common/constants.h"

using namespace qPMSServerCollectorBase;
using namespace requests;
using qPMSBase::QAsnExtParamList;
using PeriodTypes = std::map<int, int>;

namespace {

// A period that isn't in the map leaves the type as keyOf has set it.
void setPeriodType(structCollectionIndex& index, const PeriodTypes& types) {
    const auto type = types.find(int(index.ulGranularity));
    if (type != types.end()) index.nGranularityType = type->second;
}

// Fills the record step by step and stops at the first thing that is missing. index refers into
// the record, so changes to it, such as another collection type, are changes to the record.
u32 fillNewCollection(const QAsnCollectionConfig& config, const QAsnMonitorPlan* plan, const PeriodTypes& types,
                      _stPMCollectionInfo& record, AbnormalCollections& abnormal) {
    structCollectionIndex& index = record.oCollectionIndex = keyOf(config.collectionIndex);
    setPeriodType(index, types);
    const bool isData = index.enColType == EnCollectionType::Data || index.enColType == EnCollectionType::DataAndTca;
    // Example: DataAndTca with data template 70 gets 70 for both template IDs, while Data gets it
    // only as uTmplID. If there is no data template but TCA template 80, both IDs become 80 and
    // the collection becomes a Tca collection, whatever type was requested.
    if (isData && config.dataTemplateInfo) {
        record.uTmplID = config.dataTemplateInfo->templateID.asUnsigned();
        if (index.enColType == EnCollectionType::DataAndTca) record.uTCATmplID = record.uTmplID;
    } else if (config.tcaTemplateInfo) {
        record.uTmplID = record.uTCATmplID = config.tcaTemplateInfo->templateID.asUnsigned();
        index.enColType = EnCollectionType::Tca;
    } else
        return refuse(record, rc::InvalidCollection, "Template ID not found in the collection!");
    // Whatever checkGroup returns, the request is answered with InvalidCollection.
    if (checkGroup(record, "Indi Group not found in the collection!") != rc::Ok) return rc::InvalidCollection;
    const QAsnExtParamList* attributes = valueOf(config.perfResourceInfo.resExtAttrList);
    if (!attributes) return refuse(record, rc::InvalidCollection, "Ext attr list not found in the collection!");

    CCommonUtility::getMonitorPlanDetails(plan, record);
    setResource(record, config.perfResourceInfo);
    record.uMonitorStatus = record.uTCAMonitorStatus =
        static_cast<EnCollectionStatus>(config.monitorStatus.asUnsigned());
    // Points into the request, which outlives this function. If MIB_INDEX occurs more than once,
    // the last one counts. Each sourceTestID is kept in the record, and other attributes are
    // ignored.
    const qPMSBase::QAsnExtParam* mibIndex = nullptr;
    for (const auto& attribute : *attributes)
        if (attribute.paramName == "MIB_INDEX")
            mibIndex = &attribute;
        else if (attribute.paramName == "sourceTestID")
            record.lstExtAttr.push_back({attribute.paramName, attribute.paramValue});
    // Unlike the refusals above, this one is also recorded as abnormal. The resource and status
    // are already set by now, so the entry can be built from a largely filled record.
    if (!mibIndex) {
        abnormal.add(record, EnAbnormal::NoMibIndex, rc::InvalidCollection);
        return refuse(record, rc::InvalidCollection, "Mib Index not found in the collection!");
    }
    setMibIndex(record, mibIndex->paramValue);
    record.usQDVSInstance = isQdvsInstance(valueOf(config.collectionExtAttrList));
    return rc::Ok;
}

} // namespace

namespace CCommonUtility {

// Numbers the custom periods by their position, starting at 1: the list 600, 7200 gives 600 the
// type 1 and 7200 the type 2. If they can't be read, the map stays as it was and requests are
// handled without custom types.
void getCustomGranularityMap(PeriodTypes& types) {
    std::list<int> periods;
    if (CCommonDBInterface::getCustomGran(periods) != rc::Ok) {
        LogProcess::Warn("CDBConfigReaderInterface::getCollectionList failed");
        return;
    }
    int position = 0;
    for (const int period : periods) types[period] = ++position;
}

// Without a plan the collection gets the latest possible end, and its start time isn't touched.
void getMonitorPlanDetails(const QAsnMonitorPlan* plan, _stPMCollectionInfo& record) {
    if (plan)
        setTimes(record, *plan);
    else
        record.varEndTime = MAX_VARDBDATE;
}

// The period types are read once for the whole request. The function passed to recordsOf refers to
// local variables, which is possible because it is used before they go out of scope.
RequestRecords getCollectionListFromReqObj(const qPMSServerCollector::QAsnCreateCollectionReq& request) {
    PeriodTypes types;
    getCustomGranularityMap(types);
    const QAsnMonitorPlan* plan = request.monitorPlan ? &*request.monitorPlan : nullptr;
    AbnormalCollections abnormal;
    return recordsOf(request.collectionList, [&](const QAsnCollectionConfig& config, _stPMCollectionInfo& record) {
        return fillNewCollection(config, plan, types, record, abnormal);
    });
}

// These collections need a group and a session but no template, plan or MIB index. Their
// attributes are taken from the collection index, whereas fillNewCollection takes them from the
// resource.
RequestRecords getRTPCollectionListFromReqObj(const qPMSServerCollector::QAsnCreateCollectionReq& request) {
    RequestRecords records =
        recordsOf(request.collectionList, [](const QAsnCollectionConfig& config, _stPMCollectionInfo& record) {
            record.oCollectionIndex = keyOf(config.collectionIndex);
            // Here the code of checkGroup is passed on as it is, and the other refusals use
            // Failed.
            if (const u32 code = checkGroup(record)) return code;
            const QAsnExtParamList* attributes = valueOf(config.collectionIndex.extAttrList);
            if (!attributes) return refuse(record, rc::Failed, "Ext attr list not found in the collection!");
            setResource(record, config.perfResourceInfo);
            record.uMonitorStatus = static_cast<EnCollectionStatus>(config.monitorStatus.asUnsigned());
            const auto* session = find(attributes, "CLIENT_SESSION_ID");
            if (!session) return refuse(record, rc::Failed, "Task ID not found in the collection!");
            // The assignment makes the session the only attribute of the record.
            record.lstExtAttr = {{session->paramName, session->paramValue}};
            return u32{rc::Ok};
        });
    // Refused collections don't make the whole request fail, so callers have to look at the list
    // of failed ones.
    records.code = rc::Ok;
    return records;
}

// Returns only the collections whose device could be found. Refused ones are left out of the
// result, so callers can't expect one record for each requested collection.
CollectionList getUpdateCollectionList(const qPMSServerCollector::QAsnUpdateCollectionStateReq& request) {
    PeriodTypes types;
    getCustomGranularityMap(types);
    return recordsOf(request.collectionList,
                     [&](const QAsnCollectionIndex& index, _stPMCollectionInfo& record) {
                         structCollectionIndex& key = record.oCollectionIndex = keyOf(index);
                         setPeriodType(key, types);
                         record.oPMRes.strResID = key.strResID;
                         record.usQDVSInstance = isQdvsInstance(valueOf(index.extAttrList));
                         CollectionPtr known;
                         // The store is asked first, and the database only for collections it
                         // doesn't know. That call writes the device ID straight into the key.
                         if (CCollectTaskInfo::getInstance()->getCollectionByIndex(key, known) == rc::Ok)
                             key.uNeID = known->oPMRes.uNeID;
                         else if (const u32 code = CDBCollectionMgmtInterface::getDevIdBaseOnResInfo(
                                      key.strResID, key.ulIndiGroupID, key.uNeID))
                             return refuse(record, code, "Cannot Fetch Device Id by Resource Id");
                         // The resource needs the ID as well as the key, because taskKeyOf reads
                         // the device from there.
                         record.oPMRes.uNeID = key.uNeID;
                         return u32{rc::Ok};
                     })
        .collections;
}

} // namespace CCommonUtility
