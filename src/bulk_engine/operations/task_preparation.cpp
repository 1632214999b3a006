/*
 * Turns collections into collect tasks, so that collections with the same key share one task.
 * groupByTask calls makeCollectTask once for a key. That fills the key fields first, because
 * setFTPConfForCollectTask and prepareCollectTaskInfo both find the device and its attributes from
 * them through findTaskDevice. prepareCollectTaskInfo adds what depends on the template and can
 * run again on a copy of a task when the template changes. Failures travel up as nonzero codes.
 * Real-time tasks get just their key fields and operation type, without lookups.
 */
#include "bulk_engine/operations/task_preparation.h"

#include "adapter_registry/CDeviceInfoMgr.h"
#include "bulk_engine/entry/bulk_engine.h"
#include "bulk_engine/scheduling/CBulkCache.h"
#include "bulk_engine/uploads/CxFTPConfigInfo.h"
#include "collect_core/formula/indicator_formulas.h"
#include "collect_core/library.h"
#include "dbgate/outage_watch.h"
#include "loggers/pms_logger.h"
#include "pm_common/capabilities.h"
#include "pm_common/database.h"
#include "pm_common/failure.h"

#include <algorithm>

u32 makeCollectTask(const _stPMCollectionInfo& collection, bool bIsPersistent, stCollectionTask& task, bool& partial) {
    const structCollectionIndex& index = collection.oCollectionIndex;
    // A combined collection runs as a plain Data task. prepareCollectTaskInfo looks at the
    // collection's own type, so such a task gets no thresholds either.
    const bool isBoth = index.enColType == EnCollectionType::DataAndTca;
    task.ulDevID = collection.oPMRes.uNeID;
    task.enCollType = isBoth ? EnCollectionType::Data : index.enColType;
    task.nGranularityType = index.nGranularityType;
    // Both periods start equal; prepareCollectTaskInfo replaces the device's one if the device
    // type has a fixed period.
    task.ulGranularity = task.ulDevGranularity = index.ulGranularity;
    task.ulIndiGroupID = index.ulIndiGroupID;
    if (g_enCollectorType != EnCollectorType::Qx) {
        const u32 code = setFTPConfForCollectTask(task);
        // Stored collections are kept even if the device no longer supports them. Otherwise they couldn't be deleted.
        if (code != rc::Ok && !(bIsPersistent && code == rc::IndicatorNotSupported))
            return failure(code,
                           code == rc::IndicatorNotSupported ? "Indicator not support." : "Get ftp account failed.");
    }
    const u32 code = prepareCollectTaskInfo(task, collection, partial, bIsPersistent);
    return code == rc::Ok ? code : failure(code, "Get Bulk static data failed.");
}

// Needs the device id, period and group in the task. Missing attributes are not an error here: the
// result is rc::Ok with a null pointer, and each caller decides what that means.
u32 findTaskDevice(const stCollectionTask& task, TaskDevice& found) {
    structDeviceInfo device;
    if (const u32 code = CDeviceInfoMgr::getInstance()->getSummary(task.ulDevID, device)) return code;
    _stDevVersion& version = found.version;
    version.ulNeID = task.ulDevID;
    version.enCollectProtocol = g_enCollectorType;
    version.usDevTypeID = device.usDevTypeID;
    version.nDevVersionID = static_cast<int>(device.nDevVersionID);
    version.strDevVersionName = device.strDevVersion;
    version.strDevDetailVersion = device.strDevDetailVersion;

    // The converted period serves only as a key for the attribute lookup; the task keeps its own.
    const u32 period = CCommonDBInterface::isQLT5400DevType(version.usDevTypeID)
                           ? CPMSCommonFunctions::getGranualityForPTN(task.ulGranularity)
                           : task.ulGranularity;
    found.attributes = CBulkDevAttributeMap::getInstance()->getBulkDevTypeAttribute(
        {version.usDevTypeID, static_cast<u16>(version.nDevVersionID), task.ulIndiGroupID, period},
        version.strDevDetailVersion);
    // The attributes of the device type override the collector's own type that was set above.
    if (found.attributes) version.enCollectProtocol = static_cast<EnCollectorType>(found.attributes->collectorType);
    return rc::Ok;
}

u32 setFTPConfForCollectTask(stCollectionTask& task) {
    TaskDevice device;
    if (const u32 code = findTaskDevice(task, device)) {
        LogProcess::Debug("CCollectTaskInfo::insertCollectTaskMap:: Failed to get the device information");
        return code;
    }
    _StxFtpConfigInfo settings;
    // Missing ftp settings don't fail the task, which then keeps the settings it had. Only an
    // unknown device or missing attributes are reported.
    if (CxFTPConfigInfo::getXFTPConfg(settings, task.ulDevID) == rc::Ok) task.oXFtpConfig = std::move(settings);
    if (device.attributes) return rc::Ok;
    LogProcess::Warn("pstDevAttr or pFtpConf is NULL");
    return rc::IndicatorNotSupported;
}

// Keeps the first threshold for each indicator and side. If an indicator lists high 90, high 80
// and low 10, the result has high 90 and low 10.
static u32 getTemplateThresholds(u32 tmplId, u32 indiGrpId, std::vector<StTaskThreshold>& thresholds) {
    TemplatePtr info;
    if (const u32 code = getTemplateInfoByTmplID(tmplId, info)) {
        LogProcess::Warn("Failed to get template Info");
        return code;
    }
    // Cleared only after the template was found, so a failed lookup leaves the old thresholds in
    // place.
    thresholds.clear();
    for (const structTCATmplIndiGrpInfo& group : info->lstTCAIndiGrp)
        if (group.ulIndiGroupID == indiGrpId)
            for (const structTCATmplIndiInfo& indicator : group.lstIndi)
                for (const structTCAThresholdInfo& threshold : indicator.lstThreshold)
                    // Devices support only one level.
                    if (std::ranges::none_of(thresholds, [&](const StTaskThreshold& known) {
                            return known.ulIndicatorID == indicator.ulIndicatorID &&
                                   bool(known.bIsHighOrLow) == threshold.bIsHighOrLow;
                        }))
                        thresholds.push_back({indicator.ulIndicatorID, threshold.bIsHighOrLow, threshold.dTriggerValue,
                                              threshold.dClearValue});
    return rc::Ok;
}

// Replaces the template's part of the task: indicators, role attributes and, for Tca, thresholds.
// An existing task may be passed, so the lists are cleared before they are filled.
u32 prepareCollectTaskInfo(stCollectionTask& task, const _stPMCollectionInfo& collection, bool& partial,
                           bool bIsPersistent) {
    TaskDevice device;
    if (const u32 code = findTaskDevice(task, device)) return code;
    // 0: the period of the collections is used
    if (device.attributes && device.attributes->devGranularity != 0)
        task.ulDevGranularity = device.attributes->devGranularity;
    task.enCollectorType = device.version.enCollectProtocol;

    const _stPMCollectionResource& resource = collection.oPMRes;
    task.vecIndicator.clear();
    const u32 tmplId = collection.templateId(); // stored threshold collections only have uTCATmplID
    // Must exist before the query, so that a failure due to a database outage can be told from a
    // device that lacks the indicators. The first may pass, the second is an answer about the
    // device.
    const dao::OutageWatch watch;
    const u32 code = getIndiInfoLst(device.version, tmplId, task.ulIndiGroupID, task.vecIndicator, partial,
                                    resource.strMibIndex, resource.nMainType, resource.nSubType, collection.uTCATmplID);
    if (code == rc::Ok) {
        // A failure to read the attributes is reported as a lost connection, so that callers don't
        // take it for an unsupported group.
        if (updateRoleBasedAttributes(tmplId, task) != rc::Ok) return rc::NoConnection;
    } else if (watch.sawOutage())
        return rc::NoConnection;
    else {
        LogProcess::Error(code, " Device does not support this indicator getIndiInfoLst failed.");
        // A persistent collection goes on without supported indicators and can still get its
        // thresholds below.
        if (!bIsPersistent) return rc::IndicatorNotSupported;
    }
    if (collection.oCollectionIndex.enColType != EnCollectionType::Tca) return rc::Ok;
    return getTemplateThresholds(collection.uTCATmplID, task.ulIndiGroupID, task.lstThreshold);
}

// Needs vecIndicator to be filled, because the formulas are looked up by the ids of its
// indicators.
u32 updateRoleBasedAttributes(u32 tmplId, stCollectionTask& task) {
    CBulkCache& cache = *CBulkCache::getInstance();
    std::list<StTmplAttr> attributes;
    if (const u32 code = cache.getTemplateAttr(tmplId, attributes)) return code;
    task.lstRoleAttr.clear();
    // Other types give no role but still take part in the formula lookup below. Type 1 with value
    // 7 becomes the pair LM and "7".
    for (const StTmplAttr& attribute : attributes)
        if (attribute.type == 1 || attribute.type == 2)
            task.lstRoleAttr.push_back({attribute.type == 1 ? "LM" : "DM", std::to_string(attribute.value)});
    if (!cache.isCachedId(task.ulIndiGroupID)) return rc::Ok;

    if (attributes.empty()) attributes.push_back({}); // for formulas that need no attributes
    std::vector<StructIndicatorInfo> indicators;      // a copy for this task, because the others are shared
    bool isChanged = false;
    for (const IndicatorPtr& known : task.vecIndicator) {
        StructIndicatorInfo& indicator = indicators.emplace_back(*known);
        // If several attributes have a formula for the indicator, the last one wins.
        for (const StTmplAttr& attribute : attributes) {
            std::string formula = cache.getY1731Info({indicator.ulIndicatorID, attribute.type, attribute.value});
            if (formula.empty()) continue;
            indicator.strFormula = std::move(formula);
            isChanged = true;
        }
    }
    // Without any formula the task keeps pointing to the shared indicators and the copies are
    // dropped.
    if (!isChanged) return rc::Ok;
    // Has to run while the copies can still be changed; the next step moves them into pointers to
    // const.
    updatePerfVarListForIndicator(indicators, "");
    // There is one copy for each entry of vecIndicator, in the same order, so writing from its
    // beginning stays in range.
    std::ranges::transform(indicators, task.vecIndicator.begin(), [](StructIndicatorInfo& indicator) {
        return std::make_shared<const StructIndicatorInfo>(std::move(indicator));
    });
    return rc::Ok;
}

namespace {

// Creates a task for each key; make(collection, task) returns a code.
template <class Make>
void groupByTask(const CollectionList& collections, CollectTaskSet& tasks, CollectionList& failed, const Make& make) {
    // The outcome for one key. Failures are kept too, so that make isn't repeated for later
    // collections with the same key.
    struct Made {
        StTaskKey key;
        std::shared_ptr<stCollectionTask> task;
        u32 code;
    };
    std::map<u32, std::list<Made>> byDevice;
    // For keys A, A, B, make runs twice: the first collection of A defines the task and the second
    // only joins it. If A fails, both of its collections go to `failed`.
    for (const CollectionPtr& collection : collections) {
        const StTaskKey key = taskKeyOf(*collection);
        std::list<Made>& made = byDevice[key.nDevId];
        auto known = std::ranges::find(made, key, &Made::key);
        if (known == made.end()) {
            auto task = std::make_shared<stCollectionTask>();
            const u32 code = make(*collection, *task);
            known = made.insert(made.end(), {key, std::move(task), code});
        }
        (known->code == rc::Ok ? known->task->lstCollection : failed).push_back(collection);
    }
    // Tasks are handed over only now, when their collection lists are complete.
    for (auto& [devId, made] : byDevice)
        for (Made& one : made)
            if (one.code == rc::Ok) tasks.insert(std::move(one.task));
}

} // namespace

void createCollectTasksFromCollections(const CollectionList& collections, CollectTaskSet& tasks,
                                       CollectionList& failed) {
    groupByTask(collections, tasks, failed, [](const _stPMCollectionInfo& collection, stCollectionTask& task) {
        // The caller isn't told about partial support here; a group that isn't supported at all
        // puts the collection in `failed`.
        bool partial = false;
        return makeCollectTask(collection, false, task, partial);
    });
}

void createRTPCollectTasks(const CollectionList& collections, CollectTaskSet& tasks) {
    // Stays empty, because the function below always returns rc::Ok.
    CollectionList none;
    groupByTask(collections, tasks, none, [](const _stPMCollectionInfo& collection, stCollectionTask& task) {
        const structCollectionIndex& index = collection.oCollectionIndex;
        task.nOperType = stCollectionTask::RealTime;
        task.ulDevID = collection.oPMRes.uNeID;
        // Unlike in makeCollectTask, a combined type is kept as it is.
        task.enCollType = index.enColType;
        task.nGranularityType = index.nGranularityType;
        task.ulGranularity = index.ulGranularity;
        task.ulIndiGroupID = index.ulIndiGroupID;
        return u32{rc::Ok};
    });
}
