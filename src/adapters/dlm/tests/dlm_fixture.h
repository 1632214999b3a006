/*
 * Gives each test a database, a device record with the id 12 and an adapter built on them. The
 * constructor fills the tables and writes the format file before restart() creates the task store
 * and then the adapter that uses it. Tests make collections, wrap them in tasks, enter them in the
 * process-wide CCollectTaskInfo where needed, and compare the device's rows with the database. The
 * destructor clears the process-wide objects, since these outlive a single test.
 */
#pragma once

#include "adapter_registry/CAdapterFactory.h"
#include "adapters/bulk_file/bulk_file_mib.h"
#include "adapters/bulk_file/testing/format_file.h"
#include "adapters/bulk_file/testing/managed_device.h"
#include "adapters/dlm/family.h"
#include "bulk_engine/entry/bulk_engine.h"
#include "bulk_engine/operations/CCollectTaskInfo.h"
#include "collect_core/interface_manager.h"
#include "pm_common/testing/nbi_installation.h"

#include <gtest/gtest.h>

// A device of the family with the indicator groups 7 and 8, and the adapter's objects.
class Dlm : public testing::Test {
protected:
    Dlm() {
        // The number in a formula is the indicator's bit in the row's capability string, counted
        // from the highest bit of the first byte: 0 gives 80 hex, 3 gives 10 hex, and 9 gives 40
        // hex in the second byte. Groups 7 and 8 have the same file type, which lets them share a
        // row.
        installation.run(R"(
            INSERT INTO PMS_ADAPTER VALUES (100, 2, 'pm_adapter_dlm');
            INSERT INTO TDT_BULK_DEV_ATTR (DEV_TYPE_ID, TASK_TYPE, ATTR_CODE) VALUES (100, 4, 17);
            UPDATE TDT_INDICATOR SET FORMULA = CASE INDICATOR_ID WHEN 1001 THEN '0@' ELSE '9@' END;
            UPDATE TDT_DEVICE_TYPE_INDICATOR SET PROTOCOL = 2;
            UPDATE INV_DEVICE SET DETAIL_VERSION = 'V1R7';
            INSERT INTO TDT_INDICATOR_GROUP (INDICATOR_GRP_ID, PMS_RES_TYPE_ID, GRP_NAME)
                SELECT 8, PMS_RES_TYPE_ID, 'errors' FROM TDT_INDICATOR_GROUP WHERE INDICATOR_GRP_ID = 7;
            INSERT INTO TDT_INDICATOR (INDICATOR_ID, INDICATOR_GRP_ID, INDICATOR_NAME, FORMULA, COLUMN_NAME) VALUES
                (1003, 8, 'Errors', '3@', 'I1003'), (1004, 8, 'in no file', '5@', 'I1004');
            INSERT INTO TDT_INDICATOR_GRP_FILE_TYPE VALUES (7, 6), (8, 6))");
        setCollectorType(EnCollectorType::Bulk);
        // Indicator 1004 is left out, so it has no column in the file.
        writeFormat(installation, "NB_DLM_DSL_Format.xml", {"1001", "1002", "1003"});
        restart();
    }
    ~Dlm() override {
        CCollectTaskInfo::getInstance()->removeCollections(entered);
        CAdapterFactory::finalise();
        CCollectorLibInterfaceMgr::getInstance().release(); // the next installation has other templates
    }
    // Imitates a new process: the objects are new, while database and device keep their state. The
    // adapter uses the task store, so it goes first and comes back last.
    void restart() {
        adapter.reset();
        tasks.emplace(std::make_unique<dlm::CDLMDBInterface>("dlm"));
        EXPECT_EQ(tasks->init(), rc::Ok);
        adapter.emplace(dlm::kFamily, *tasks);
    }
    // Equal arguments give equal but separate objects, so tests can name a collection again
    // without keeping the pointer.
    static CollectionPtr collection(u32 group, const std::string& port) {
        _stPMCollectionInfo record;
        record.varStartTime = refl::CDateTime(2020, 1, 1);
        record.varEndTime = MAX_VARDBDATE;
        record.uTmplID = 1;
        record.oPMRes.strResID = record.oCollectionIndex.strResID = "NE=12,PORT=" + port;
        record.oPMRes.uNeID = record.oCollectionIndex.uNeID = 12;
        record.oPMRes.nMainType = 6;
        record.oPMRes.nSubType = 1;
        record.oCollectionIndex.ulIndiGroupID = group;
        record.oCollectionIndex.ulGranularity = 15;
        return std::make_shared<const _stPMCollectionInfo>(std::move(record));
    }
    static CollectTaskPtr task(u32 group, const CollectionList& collections) {
        auto task = std::make_shared<stCollectionTask>();
        task->ulDevID = 12;
        task->ulGranularity = 15;
        task->ulIndiGroupID = group;
        task->lstCollection = collections;
        // Any group other than 7 gets the indicators of group 8.
        for (const u32 id : group == 7 ? std::vector<u32>{1001, 1002} : std::vector<u32>{1003, 1004}) {
            StructIndicatorInfo indicator;
            indicator.ulIndicatorID = id;
            indicator.strIndiName = std::to_string(id);
            task->vecIndicator.push_back(std::make_shared<const StructIndicatorInfo>(indicator));
        }
        return task;
    }
    // Adds them to CCollectTaskInfo, as the engine does when it starts.
    void enter(CollectionList collections) {
        CollectionErrorSet errors;
        EXPECT_EQ(CCollectTaskInfo::getInstance()->insertCollectTaskInfoinMem(collections, errors, true), 0u);
        // The nodes move to the list that the destructor removes from CCollectTaskInfo.
        entered.splice(entered.end(), collections);
    }
    static std::string onDevice(const MibObject& column, int row) {
        return ManagedDevice::at(column, std::to_string(row));
    }

    // Members are destroyed in reverse order, so the adapter goes before the tasks and these
    // before the database.
    NbiInstallation installation;
    std::optional<dlm::CDLMDevInfoMgmt> tasks;
    std::optional<dlm::CDLMDeviceNormalTaskAdapter> adapter;
    CollectionErrorSet errors;
    CollectionList entered;
};
