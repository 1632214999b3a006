/*
 * Prepares a database in which device type 100 is measured by one family's collector, and gives
 * tests short forms of the engine's commands. The constructor adds the common rows, lets the
 * family add its own and then selects the bulk collector. Tests build collections with
 * collection() and pass them to create() and remove(), which return the number of errors. The
 * engine's state is global, so end() has to clear it between simulated runs.
 */
#pragma once

#include "adapter_registry/CAdapterFactory.h"
#include "adapters/bulk_file/bulk_file_mib.h"
#include "adapters/bulk_file/testing/managed_device.h"
#include "bulk_engine/entry/bulk_engine.h"
#include "bulk_engine/operations/CCreateBulkTaskStrategy.h"
#include "bulk_engine/operations/COperationHandlerTask.h"

#include <gtest/gtest.h>

// An installation whose device 12 belongs to a family and measures the groups 7 and 8. Also has the engine's commands.
template <class Family> class FamilyInstallation : public testing::Test {
protected:
    explicit FamilyInstallation(Database database) : installation(database) {
        const std::string type = std::to_string(static_cast<int>(Family::kCollectorType));
        // The order matters: the formulas are set before they are copied to the device type.
        // Indicator 1003 gets the formula 3@, as 1003 - 1000 = 3. Group 8 takes its resource type
        // from group 7, so both measure the same kind of resource.
        installation.run(R"(
            INSERT INTO TDT_INDICATOR_GROUP (INDICATOR_GRP_ID, PMS_RES_TYPE_ID, GRP_NAME)
                SELECT 8, PMS_RES_TYPE_ID, 'errors' FROM TDT_INDICATOR_GROUP WHERE INDICATOR_GRP_ID = 7;
            INSERT INTO TDT_INDICATOR (INDICATOR_ID, INDICATOR_GRP_ID, INDICATOR_NAME, FORMULA, COLUMN_NAME)
                VALUES (1003, 8, 'Errors', '', 'I1003');
            UPDATE TDT_INDICATOR SET FORMULA = CAST(INDICATOR_ID - 1000 AS TEXT) || '@';
            INSERT INTO PMS_TEMPLATE_INDICATOR (MONITOR_TMPL_ID, PMS_RES_TYPE_ID, INDICATOR_GRP_ID, INDICATOR_ID)
                VALUES (1, 100, 8, 1003);
            DELETE FROM TDT_DEVICE_TYPE_INDICATOR;
            INSERT INTO TDT_DEVICE_TYPE_INDICATOR (DEV_TYPE_ID, INDICATOR_ID, PROTOCOL, INDICATOR_GRP_ID, FORMULA)
                SELECT 100, INDICATOR_ID, )" +
                         type +
                         ", INDICATOR_GRP_ID, FORMULA FROM TDT_INDICATOR; "
                         "INSERT INTO TDT_BULK_DEV_ATTR (DEV_TYPE_ID, TASK_TYPE, ATTR_CODE, IF_INDEX, COLLECTOR_TYPE) "
                         "VALUES (100, 4, 17, '77', " +
                         type + ')');
        // Comes after the common rows, so a family can change or extend them.
        Family::prepare(installation);
        setCollectorType(EnCollectorType::Bulk);
    }
    ~FamilyInstallation() override { CAdapterFactory::finalise(); }
    static void end() { // clears the engine's state
        CCollectTaskInfo& store = *CCollectTaskInfo::getInstance();
        for (const u32 devId : store.getAllDeviceIds()) store.removeCollections(store.getCollectionsOfDevice(devId));
    }

    static CollectionPtr collection(u32 group, int port = 1, u32 devId = 12) {
        // Collections differ only in group, port and device; type 6/1 and period 15 are fixed,
        // which lets those of one device share a row. Port 2 of device 12 becomes NE=12,PORT=2.
        // The resource and the index must hold the same id and device, so both are set together.
        _stPMCollectionInfo record;
        record.varStartTime = refl::CDateTime(2020, 1, 1);
        record.varEndTime = MAX_VARDBDATE;
        record.uTmplID = 1;
        record.uMonitorStatus = EnCollectionStatus::Monitoring;
        record.oPMRes.strResID = record.oCollectionIndex.strResID =
            "NE=" + std::to_string(devId) + ",PORT=" + std::to_string(port);
        record.oPMRes.uNeID = record.oCollectionIndex.uNeID = devId;
        record.oPMRes.nMainType = 6;
        record.oPMRes.nSubType = 1;
        record.oCollectionIndex.ulIndiGroupID = group;
        record.oCollectionIndex.ulGranularity = 15;
        return std::make_shared<const _stPMCollectionInfo>(std::move(record));
    }
    static std::size_t create(const CollectionList& wanted) { // returns how many failed
        CollectionErrorSet errors;
        CCreateBulkTaskStrategy().createInstance(wanted, errors, false);
        return errors.size();
    }
    static std::size_t remove(const CollectionList& collections) {
        CollectionErrorSet errors;
        COperationHandlerTask::deleteMonitoringCollection(collections, errors);
        return errors.size();
    }

    static std::string at(const MibObject& column, int row) { return ManagedDevice::at(column, std::to_string(row)); }

    TestInstallation installation;
};
