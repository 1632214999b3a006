/*
 * Changes collections that are already active. processModifyRequest() selects the method for an
 * operation of a request, and modifyOnDevice() is the common way to send a change of tasks to
 * their adapters. Errors are gathered per collection, so one refused task doesn't stop the others.
 * New resource names go another way: first into the store, then to the devices when they are due,
 * and into the table as a follow-up.
 */
#include "bulk_engine/operations/CModifyBulkTaskStrategy.h"

#include "bulk_engine/operations/CCommonUtility.h"
#include "bulk_engine/operations/CUpdateInstanceStatStrategy.h"
#include "bulk_engine/operations/adapter_calls.h"
#include "bulk_engine/operations/due_devices.h"
#include "collect_core/collections/follow_ups.h"
#include "collect_core/collections/retry_while_away.h"
#include "collect_core/collections/updates.h"
#include "messages/qpmsreschange.h"
#include "pm_common/failure.h"

#include <algorithm>

u32 CModifyBulkTaskStrategy::processModifyRequest(const Request& request, u32 operation, Answer& answer) {
    switch (operation) {
    case 0:
        LogProcess::Warn("SNMP Bulk Collector: Modify Template Info Request Received ");
        return modifyCollectionTemplate(request, answer);
    case 12: LogProcess::Warn("Updating KPI template..."); return changeTemplateOfCollections(request, answer);
    case 2:
    case 3:
    case 4:
    case 8: return modifyMonitorPlan(request, operation, answer);
    // Nothing is done for this operation. It is accepted, as are unknown ones, so that the other
    // operations of a request are not reported as failed.
    case 5: LogProcess::Warn("SNMP Bulk Collector: Modify Resource Attribute Request Received "); return rc::Ok;
    default: return rc::Ok;
    }
}

u32 CModifyBulkTaskStrategy::modifyOnDevice(const CollectTaskSet& tasks, CollectionErrorSet& errors,
                                            EnTaskChange change, const TaskChangeArgument& argument) {
    // ModifyConfigOnDevice() takes one task and returns just a code, while callAdapters() expects
    // a set and errors by collection. This lambda connects the two. Example: if three tasks return
    // 0, 7 and 0, the result is 7, and the collections of the second task have errors.
    const auto modify = [&](CDeviceAdaptorInterface& adapter, const CollectTaskSet& part, CollectionErrorSet& refused) {
        u32 result = rc::Ok;
        for (const CollectTaskPtr& task : part)
            if (const u32 code = adapter.ModifyConfigOnDevice(task, change, argument)) {
                addErrors(task->lstCollection, code, refused);
                result = code;
            }
        return result;
    };
    callAdapters(tasks,
                 {modify,
                  " Failed to get the Device , Adapter for Device Type ID - %u, Adapter Type - %d Adapter Type - %d",
                  "Failed to get the Perf Data"},
                 errors);
    return rc::Ok;
}

u32 CModifyBulkTaskStrategy::modifyFTPParam(const CollectTaskPtr& task, const _StxFtpConfigInfo& settings) {
    CollectionErrorSet errors;
    modifyOnDevice({task}, errors, EnTaskChange::Ftp, &settings);
    // The code of the device is reduced to rc::Failed; any entry counts.
    return errors.empty() ? rc::Ok : rc::Failed;
}

void CModifyBulkTaskStrategy::modifyResource(const ZarvoCmdMSG& message) {
    qPMSResChange::QAsnResAttrChangeRpt report;
    if (!AsnDecode(report, message.body)) {
        LogProcess::Warn("ASN Decode Failed, Function: modifyResource()");
        return;
    }
    CCollectTaskInfo& store = *CCollectTaskInfo::getInstance();
    CollectionList renamed; // one for each resource: a statement renames all its rows
    for (const auto& [resource, name] : report.changedResAttrList) {
        const auto rename = [&](_stPMCollectionInfo& collection) { collection.oPMRes.strResName = name; };
        store.changeCollections(store.getCollectionsOfResource(resource.strFDN), rename);
        // Read again after the change, so that the record for the table has the new name.
        const CollectionList collections = store.getCollectionsOfResource(resource.strFDN);
        if (!collections.empty()) renamed.push_back(collections.front());
    }
    if (renamed.empty()) return;
    // Must come before the list is moved into the follow-up below, which leaves it without its
    // contents.
    tellNewNamesWhenDue(renamed);
    FollowUps::inDatabase().add([renamed = std::move(renamed)] {
        retryWhileDatabaseIsAway([&] {
            // Each attempt starts with an empty list and a session of its own.
            CollectionList failed;
            dao::CSqlSession session;
            return updateResInfo(renamed, failed, session) == rc::Ok;
        });
    });
}
