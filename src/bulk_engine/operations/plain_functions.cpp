/*
 * Builds tasks directly from collections and passes them to the adapters if the collector type,
 * the first collection and a setting call for it. Otherwise it returns false before it touches
 * errors or code, and the caller goes on as usual.
 */
#include "bulk_engine/operations/plain_functions.h"

#include "bulk_engine/entry/bulk_engine.h"
#include "bulk_engine/operations/CCommonUtility.h"
#include "bulk_engine/operations/adapter_calls.h"
#include "pm_common/settings.h"

bool handleQxBulkCollection(const CollectionList& collections, const DeviceOperation& operation,
                            CollectionErrorSet& errors, u32& code) {
    // The check for an empty list has to come first because front() needs an element. Only the
    // first collection's type is examined, so a list is taken to be of one type.
    if (collections.empty() || g_enCollectorType != EnCollectorType::Qx ||
        collections.front()->oCollectionIndex.enColType != EnCollectionType::None ||
        CPMSCommonFunctions::getKwtsConfigIntValue("MEM_OPTIMIZATION", 0) != 1)
        return false;
    CollectTaskSet tasks;
    CollectionList failed;
    createCollectTasksFromCollections(collections, tasks, failed);
    // Collections without a task are reported, and the others are still sent. code comes from the
    // adapters alone, so callers have to look at errors as well.
    addErrors(failed, rc::TaskNotBuilt, errors);
    code = callAdapters(tasks,
                        {operation, "Failed to get the Device , Adapter for Device Type ID - %u, Adapter Type - %d",
                         "Failed to set the task on the Device , Device Type ID - %u, Adapter Type - %d"},
                        errors);
    return true;
}
