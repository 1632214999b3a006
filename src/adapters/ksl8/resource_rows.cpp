#include "adapters/ksl8/device_access.h"
#include "adapters/ksl8/mib_tables.h"
#include "adapters/ksl8/task_adapter.h"
#include "pm_common/failure.h"
#include "snmp/session.h"

namespace ksl8 {

namespace {

constexpr std::size_t kRowsAtOnce = 41;

struct StRow {
    CollectionPtr collection;
    std::string name; // the resource's name on the device
};

// The device either accepts all rows of a SET or none.
class RowWriter {
public:
    RowWriter(const K8Device& device, const std::string& task, u32 objectType, int rowStatus, FailedCollections& failed)
        : m_device(device),
          m_task(task),
          m_objectType(objectType),
          m_rowStatus(rowStatus),
          m_failed(failed) {}

    void write(std::vector<StRow> rows) {
        std::vector<std::string> names;
        for (const StRow& row : rows) names.push_back(row.name);
        int refused = -1;
        const int result = m_isSilent ? snmp::Timeout : send(names, refused);
        m_isSilent = result == snmp::Timeout;
        if (result == kDone)
            for (const StRow& row : rows) done.push_back(row.collection);
        else
            SetResOnDeviceOneByOne(std::move(rows), refused);
    }

    CollectionList done;

private:
    int send(std::span<const std::string> names, int& refused) {
        return CKSL8ResourceMibTable(m_device.session, m_device.record)
            .writeKsl8ResInfo(m_task, m_objectType, names, m_rowStatus, refused);
    }

    // Tries the row that the device has reported. If only that one is refused, the others are sent together again,
    // otherwise one by one.
    void SetResOnDeviceOneByOne(std::vector<StRow> rows, int named) {
        while (!rows.empty()) {
            const auto suspect = rows.begin() + std::max(named, 0);
            const bool isRefused = !writeAlone(*suspect);
            rows.erase(suspect);
            if (named >= 0 && isRefused && !m_isSilent) return rows.empty() ? void() : write(std::move(rows));
            named = -1;
        }
    }

    bool writeAlone(const StRow& row) {
        int refused = -1;
        const int result = m_isSilent ? snmp::Timeout : send({&row.name, 1}, refused);
        m_isSilent = result == snmp::Timeout; // after a time-out, the others would time out too
        const bool isDone = bulk_statistics::isAsWanted(result, m_rowStatus);
        if (isDone)
            done.push_back(row.collection);
        else
            m_failed.emplace(row.collection, result);
        return isDone;
    }

    const K8Device& m_device;
    const std::string& m_task;
    const u32 m_objectType;
    const int m_rowStatus;
    FailedCollections& m_failed;
    bool m_isSilent = false;
};

} // namespace

CollectionList CKSL8RouterDeviceNormalTaskAdapter::SetResourceInfoOnDevice(const K8Device& device,
                                                                           const std::string& taskIndex,
                                                                           const CollectionList& collections,
                                                                           int rowStatus, FailedCollections& failed) {
    if (collections.empty()) return {};
    const u32 objectType = CKSL8RouterAdapterCommonFunctions::getObjectTypeID(
        *device.record, collections.front()->oCollectionIndex.ulIndiGroupID);
    if (objectType == 0) {
        addFailed(failed, collections);
        return {};
    }
    RowWriter writer(device, taskIndex, objectType, rowStatus, failed);
    std::vector<StRow> rows;
    for (const CollectionPtr& collection : collections) {
        const _stPMCollectionResource& resource = collection->oPMRes;
        auto name = m_tasks.database().getHostObjNameFromDB(resource.nMainType, resource.strResID);
        // Under another name the device would measure nothing.
        if (!name || (name->empty() && m_unknown.contains(resourceOf(*collection)))) {
            addFailed(failed, {collection});
            continue;
        }
        if (name->empty()) {
            LogProcess::Warn("Failed to get ObjectName for ResID =" + resource.strResID);
            name = resource.strResID;
        }
        rows.push_back({collection, *std::move(name)});
        if (rows.size() == kRowsAtOnce) writer.write(std::exchange(rows, {}));
    }
    if (!rows.empty()) writer.write(std::move(rows));
    return std::move(writer.done);
}

CollectionList CKSL8RouterDeviceNormalTaskAdapter::setAllResourceOnDevice(const K8Device& device,
                                                                          const std::string& taskIndex,
                                                                          const CollectionList& collections,
                                                                          int rowStatus, FailedCollections& failed) {
    if (collections.empty()) return {};
    const u32 objectType = CKSL8RouterAdapterCommonFunctions::getObjectTypeID(
        *device.record, collections.front()->oCollectionIndex.ulIndiGroupID);
    std::optional<int> result;
    if (objectType != 0)
        result =
            CKSL8ResourceMibTable(device.session, device.record).configAllResources(taskIndex, objectType, rowStatus);
    if (result && bulk_statistics::isAsWanted(*result, rowStatus)) return collections;
    addFailed(failed, collections, result);
    return {};
}

} // namespace ksl8
