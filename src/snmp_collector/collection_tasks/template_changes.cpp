// Handles templates whose content has changed, and collections that get another template.
#include "collect_core/collections/updates.h"
#include "collect_core/library.h"
#include "data_store/query.h"
#include "pm_common/capabilities.h"
#include "pm_common/texts.h"
#include "snmp_collector/collection_tasks/CSnmpModifyCollectionTask.h"
#include "snmp_collector/collection_tasks/step_list.h"
#include "snmp_collector/collections/CMonitoringCollTaskMgr.h"
#include "snmp_collector/devices/CSnmpDeviceInfo.h"
#include "snmp_collector/indicators/collect_resource.h"

#include <cstdlib>
#include <map>
#include <optional>

namespace {

u32 getProtocolByIndicatorGrpId(int& protocol, u32 indiGroupId) {
    return query("CSnmpModifyCollectionTaskDAO::getProtocolByIndicatorGrpId__WrapSql",
                 {{"indicatorGrpId", indiGroupId}}, [&](int value) { protocol = value; });
}

// The method by which a device collects a group in bulk; nullopt: it doesn't.
std::optional<u32> getIndicatorGroupMethod(u32 indiGroupId, const StDeviceInfo& device) {
    const auto& types = CBulkStaticInfoMgr::getInstance()->types();
    const auto type = types.find(std::to_string(device.usDevTypeID));
    std::optional<u32> method;
    if (type == types.end()) return method;
    int best = -1;
    for (const StBulkVersion& version : type->second) {
        if (!CPMSCommonFunctions::isRegexMatch(device.strDevDetailVersion, version.pattern)) continue;
        const int priority = std::atoi(version.priority.c_str());
        const auto group = version.groupMethods.find(indiGroupId);
        if (group != version.groupMethods.end() && (priority > best || !method)) method = group->second;
        best = std::max(best, priority);
    }
    return method;
}

// Whether the device delivers the group's indicators in the new template by SNMP.
bool supportsTemplate(const _stPMCollectionInfo& collection, u32 indiGroupId, int protocol, u32 tmplId) {
    const _stPMCollectionResource& resource = collection.oPMRes;
    DevicePtr device;
    if (const u32 code = CSnmpDeviceInfo::getInstance().getDevInfoByDevID(resource.uNeID, device)) {
        CPMSLogger::writeLog({EnLogLevel::Error, code}, "Get dev info, Failed. dev Id%u", resource.uNeID);
        return false;
    }
    if (protocol != 1 && getIndicatorGroupMethod(indiGroupId, *device)) {
        CPMSLogger::writeLog({EnLogLevel::Warn},
                             "The method for DeviceType%u, DeviceVersion %s, Res Id %s, Res IndiGroup %u, Modified "
                             "Template IndiGroup %u is BULK_COLLECTION, Skip this IndiGroup",
                             device->usDevTypeID, device->strDevVersion.c_str(), resource.strResID.c_str(),
                             collection.oCollectionIndex.ulIndiGroupID, indiGroupId);
        return false;
    }
    IndicatorList indicators;
    bool partial = false;
    const bool supported = getIndiInfoLst(deviceVersion(*device), tmplId, indiGroupId, indicators, partial,
                                          resource.strMibIndex, resource.nMainType, resource.nSubType) == rc::Ok;
    CPMSLogger::writeLog({EnLogLevel::Info},
                         supported ? "Support modify template for Res id:%s, IndiGrpId: %u"
                                   : "Get indi info failed. Res id:%s, IndiGrpId:%u",
                         resource.strResID.c_str(), collection.oCollectionIndex.ulIndiGroupID);
    return supported;
}

u32 storeTemplate(const CollectionList& collections, CollectionList& failed, u32 tmplId) {
    CollectionList changed, notStored;
    std::map<CollectionPtr, CollectionPtr> asked;
    for (const CollectionPtr& collection : collections) {
        changed.push_back(
            changedCopy(*collection, [=](auto& copy) { templateOf(copy, copy.oCollectionIndex.enColType) = tmplId; }));
        asked.emplace(changed.back(), collection);
    }
    const u32 code = updateCollectionInfo(changed, notStored, _enCollectionModifyOpFlag::Template);
    for (const CollectionPtr& collection : notStored) failed.push_back(asked[collection]);
    return code;
}

bool tellSchedule(StepList& steps) { // creates the collect tasks again
    return steps.finish(EnCollectTaskOper::Template, steps.collections.empty() ? 1 : steps.result(2, 1),
                        "Send internal msg in CSnmpModifyCollectionTask::modifyCollectionTemplate");
}

} // namespace

Result takeOtherTemplates(const CollectionList& created, CollectionList& failed) {
    auto& registry = CMonitoringCollTaskMgr::getInstance();
    u32 result = rc::Ok;
    for (const CollectionPtr& collection : created) {
        const structCollectionIndex& key = collection->oCollectionIndex;
        _stPMCollectionInfo known;
        if (collection->usQDVSInstance == 1 || !registry.isRegistered(key, key.enColType) ||
            registry.getCollectionInfo(*collection, known) != rc::Ok)
            continue;
        const u32 old = templateOf(known, key.enColType), other = templateOf(*collection, key.enColType);
        DevicePtr device;
        PlanPtr plan;
        bool partial = false;
        if (old == other ||
            CSnmpDeviceInfo::getInstance().getDevInfoByDevID(collection->oPMRes.uNeID, device) != rc::Ok ||
            planOfCollection(*collection, *device, plan, partial) != rc::Ok)
            continue;
        // Its MIB index may have changed since the first creation. An empty one matches any.
        const CollectionList changed{
            changedCopy(*collection, [](auto& copy) { copy.oCollectionIndex.strMibIndex.clear(); })};
        CollectionList unknown;
        if (const u32 code = storeTemplate({collection}, failed, other))
            result = code;
        else if (registry.updateCollTmplId(changed, unknown, old, other) == rc::Ok)
            sendCollectTaskList(makeCollectTaskList(changed, EnCollectTaskOper::Template));
    }
    return result;
}

Result CSnmpModifyCollectionTask::modifyCollectionTemplate(const ModifyReq& request, Answer& answer) {
    StepList steps(getTemplateCollections(request), answer, "Not every collection has a template");
    std::map<u32, u32> refreshed; // by template; the value is the result
    steps.run("Templates could not be refreshed", [&](const CollectionList& list, CollectionList& failed) {
        u32 result = rc::Ok;
        for (const CollectionPtr& collection : list) {
            const auto [tmpl, isNew] = refreshed.try_emplace(collection->uTmplID);
            if (isNew) tmpl->second = updateTempateInfo(tmpl->first);
            if (tmpl->second == rc::Ok) continue;
            result = tmpl->second;
            failed.push_back(collection);
        }
        return result;
    });
    if (!tellSchedule(steps)) return rc::Failed;
    return steps.collections.empty() ? rc::NothingToChange : rc::Ok;
}

Result CSnmpModifyCollectionTask::modifyTemplateID(const ModifyReq& request, Answer& answer) {
    StepList steps(getModifyCollectionResInfo(request), answer, "");
    CollectionList waiting = steps.collections;
    const auto refuse = [&, all = waiting](u32 code) {
        fillASNResponse(all, answer, code);
        answer.result = 1;
        return code;
    };
    if (!request.dataTemplateInfo) {
        LogProcess::Warn("Template ID Modification :- Current/Old Template ID not found!!!");
        return refuse(rc::MissingRecord);
    }
    if (!request.tcaTemplateInfo) {
        LogProcess::Warn("Template ID Modification :- New/Modified Template ID not found!!!");
        return refuse(rc::MissingRecord);
    }
    const u32 oldTmplId = request.dataTemplateInfo->templateID.asUnsigned();
    const u32 newTmplId = request.tcaTemplateInfo->templateID.asUnsigned();
    steps.collections.clear(); // from here on, it contains those that get the new template
    for (const auto& group : request.dataTemplateInfo->indiGroupList) {
        const u32 groupId = group.indiGroupID.asUnsigned();
        int protocol = 1;
        if (const u32 code = getProtocolByIndicatorGrpId(protocol, groupId)) {
            CPMSLogger::writeLog({EnLogLevel::Error, code},
                                 "Call Func:getProtocolByIndicatorGrpId() failed for IndiGrp ID:%u", groupId);
            return refuse(code);
        }
        if (protocol != 1)
            CPMSLogger::writeLog({EnLogLevel::Warn}, "The Protocol of IndiGrp ID:%u is %d", groupId, protocol);
        for (auto next = waiting.begin(); next != waiting.end();) {
            const auto entry = next++;
            if (supportsTemplate(**entry, groupId, protocol, newTmplId))
                steps.collections.splice(steps.collections.end(), waiting, entry);
        }
    }
    const u32 code =
        steps.run("Template could not be changed", [=](const CollectionList& list, CollectionList& failed) {
            return CMonitoringCollTaskMgr::getInstance().updateCollTmplId(list, failed, oldTmplId, newTmplId);
        });
    steps.run("Template could not be stored", [=](const CollectionList& list, CollectionList& failed) {
        return storeTemplate(list, failed, newTmplId);
    });
    bool isTrend = false;
    isTemplateTrendOrNot(newTmplId, isTrend); // caches it for the schedule, which must not wait for the database
    if (!tellSchedule(steps)) return rc::Failed;
    if (!steps.collections.empty()) return code;
    answer.errList.getOrCreate().Append().errCode = u32{rc::IndicatorNotSupported};
    return rc::Failed;
}
