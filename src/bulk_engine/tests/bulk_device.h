/*
 * Prepares an installation, an FTP account and a recording adapter for device type 100, so that
 * tests can run the collector's commands and check which calls reach the adapter. Tests build
 * collections with collection() and put them in memory with enter(), which notes them in a list.
 * TearDown() takes the noted ones out again, because the store is a singleton that outlives the
 * fixture.
 */
#pragma once

#include "adapter_registry/CAdapterFactory.h"
#include "adapter_registry/testing/recording_adapter.h"
#include "bulk_engine/entry/bulk_engine.h"
#include "bulk_engine/operations/CCollectTaskInfo.h"
#include "bulk_engine/uploads/CxFTPConfigInfo.h"
#include "dbgate/testing/installation.h"
#include "pm_common/tests/fixed_clock.h"

#include <gtest/gtest.h>

// An installation whose device 12 uploads statistics files. It has an account for them, and an adapter that records its
// calls.
class BulkDevice : public testing::Test {
protected:
    explicit BulkDevice(Database database = Database::Sqlite) : installation(database) {
        installation.run(R"(
            INSERT INTO PMS_ADAPTER VALUES (100, 2, 'pm_recording_adapter');
            INSERT INTO TDT_BULK_DEV_ATTR (DEV_TYPE_ID, PROTOCOL_TYPE) VALUES (100, 3);
            UPDATE TDT_DEVICE_TYPE_INDICATOR SET PROTOCOL = 2)");
        FTPAccountInfo account{.defaultServerAddress = "127.0.0.9",
                               .rootDirectory = "/upload",
                               .subDirectory = "pm",
                               .ftpUserName = "ftp",
                               .ftpPassword = "f",
                               .sftpUserName = "sftp",
                               .sftpPassword = "s",
                               .sftpPort = 2222};
        EXPECT_EQ(FTPAccountIF::SetFTPAccountInfo("PM", account), 0);
        CxFTPConfigInfo::registerAppWithCollectorForFTP({"PM"});
        setCollectorType(EnCollectorType::Bulk);
    }
    ~BulkDevice() override {
        // The pointer cast gives null if there is no recording adapter, so the destructor copes
        // with that too.
        if (auto* const recorder = dynamic_cast<RecordingAdapter*>(findAdapter({100}))) recorder->takeCalls();
        CAdapterFactory::finalise();
    }

    RecordingAdapter& adapter() { return dynamic_cast<RecordingAdapter&>(*findAdapter({100})); }

    // The same port and type give an equal index each time, so a test can call this again to name
    // a collection that it entered before. For example, collection(1) is NE=12,PORT=1 with MIB
    // index 1, indicator group 7 and a period of 15.
    static CollectionPtr collection(int port, EnCollectionType type = EnCollectionType::Data) {
        _stPMCollectionInfo record;
        record.varStartTime = refl::CDateTime(2020, 1, 1);
        record.varEndTime = MAX_VARDBDATE;
        record.uTmplID = 1;
        record.oPMRes.strResID = record.oCollectionIndex.strResID = "NE=12,PORT=" + std::to_string(port);
        record.oPMRes.uNeID = record.oCollectionIndex.uNeID = 12;
        record.oPMRes.nMainType = 6;
        record.oPMRes.nSubType = -1;
        record.oPMRes.strMibIndex = std::to_string(port);
        record.oCollectionIndex.ulIndiGroupID = 7;
        record.oCollectionIndex.ulGranularity = 15;
        record.oCollectionIndex.enColType = type;
        return std::make_shared<const _stPMCollectionInfo>(std::move(record));
    }
    void enter(CollectionList collections) { // adds to the store while the test runs
        CollectionErrorSet errors;
        EXPECT_EQ(CCollectTaskInfo::getInstance()->insertCollectTaskInfoinMem(collections, errors, false), 0u);
        // The parameter is a copy, so moving its nodes leaves the caller's list as it was.
        entered.splice(entered.end(), collections);
    }
    // Collections that a command loads or creates are not in this list. A test must remove them
    // itself or assign them to it.
    void TearDown() override { CCollectTaskInfo::getInstance()->removeCollections(entered); }

    TestInstallation installation;
    CollectionList entered;
};
