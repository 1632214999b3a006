#include "bulk_engine/operations/plain_functions.h"

#include "bulk_engine/entry/bulk_engine.h"
#include "bulk_engine/operations/CCommonUtility.h"
#include "bulk_engine/operations/adapter_calls.h"
#include "pm_common/settings.h"

namespace {

u32 sendToDevice(CollectionList& collections, const DeviceOperation& operation, _StColOperResponse& response) {
    CollectTaskSet tasks;
    CollectionList failed;
    createCollectTasksFromCollections(collections, tasks, failed);
    CCommonUtility::deleteErrCollection(collections, failed);
    CCommonUtility::fillCollectionResults(failed, rc::TaskNotBuilt, response);
    CollectionErrorSet errors;
    const u32 code =
        callAdapters(tasks,
                     {operation, "Failed to get the Device , Adapter for Device Type ID - %u, Adapter Type - %d",
                      "Failed to set the task on the Device , Device Type ID - %u, Adapter Type - %d"},
                     errors);
    for (const _StCollectionError& error : errors) {
        response.lstFailed.push_back({error.oCollectionIndex, error.ulErrCode});
        collections.remove_if([&](const auto& one) { return one->oCollectionIndex == error.oCollectionIndex; });
    }
    return code;
}

} // namespace

bool handleQxBulkCollection(CollectionList& collections, const DeviceOperation& operation, _StColOperResponse& response,
                            u32& code) {
    if (collections.empty() || g_enCollectorType != EnCollectorType::Qx ||
        collections.front()->oCollectionIndex.enColType != EnCollectionType::None ||
        CPMSCommonFunctions::getKwtsConfigIntValue("MEM_OPTIMIZATION", 0) != 1)
        return false;
    code = sendToDevice(collections, operation, response);
    return true;
}
