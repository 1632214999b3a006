// Accounts, templates and directories of uploaded files; answers to the PM server.
#include "bulk_device.h"
#include "bulk_engine/operations/CCollectionRspHelper.h"
#include "bulk_engine/scheduling/CBulkCache.h"
#include "bulk_engine/tasks/CConfigTask.h"
#include "bulk_engine/tasks/CNEUpgradeHandler.h"
#include "bulk_engine/uploads/CCommonFunctions.h"
#include "bulk_engine/uploads/CDLMBulkFileScrutator.h"
#include "dbgate/testing/postgresql_server.h"
#include "pm_common/settings.h"
#include "pm_common/tests/server_zone.h"
#include "zarvo_cipher/zarvo_cipher.h"

#include <fstream>

using refl::CDateTime;
using namespace std::chrono_literals;

// One config struct is reused for each lookup, so an expectation sees the fields of the latest
// successful one. Lookups use the numbers 12, 0 and 99; the first two have an account, 99 has
// none.
TEST_F(BulkDevice, UploadsWithTheInstallationsAccount) {
    _StxFtpConfigInfo config;
    ASSERT_EQ(CxFTPConfigInfo::getXFTPConfg(config, 12), 0u);
    std::string password;
    EXPECT_EQ(CPMSCommonFunctions::decryptPassword(config.strPassword, password), 0);
    EXPECT_EQ(config.strBaseDir + ' ' + config.strServerIP + ' ' + config.strUserName + ' ' + password + ' ' +
                  std::to_string(config.nProtocolType) + ' ' + std::to_string(config.nPort),
              "/upload/pm/ 127.0.0.1 sftp s 3 2222");
    EXPECT_EQ(CxFTPConfigInfo::getXFTPConfg(config, 0), 0u);
    EXPECT_EQ(config.strServerIP, "127.0.0.9");
    // A new struct is needed here, because config still holds the result of the lookup before. The
    // failed lookup must leave the user name empty.
    _StxFtpConfigInfo untouched;
    EXPECT_EQ(CxFTPConfigInfo::getXFTPConfg(untouched, 99), rc::Failed);
    EXPECT_EQ(untouched.strUserName, "");

    // The time comes from the lookup of 0 and is compared with that of 12 below, so the check also
    // relies on both carrying the same update time. Fetching unchanged accounts must not renew it.
    const CDateTime known = config.varUpdateTime;
    CxFTPConfigInfo::fetchXFTPConfig();
    CxFTPConfigInfo::getXFTPConfg(config, 12);
    EXPECT_EQ(config.varUpdateTime, known) << "nothing has changed";
    FTPAccountInfo account{
        .defaultServerAddress = "127.0.0.9", .rootDirectory = "/", .sftpUserName = "other", .sftpPassword = "s"};
    FTPAccountIF::SetFTPAccountInfo("PM", account);
    // EXPECT_GT needs a strictly later time. Without the pause, both fetches could fall into the
    // same tick of the clock.
    std::this_thread::sleep_for(2ms);
    CxFTPConfigInfo::fetchXFTPConfig();
    CxFTPConfigInfo::getXFTPConfg(config, 12);
    EXPECT_GT(config.varUpdateTime, known);
    // The user name "other" is followed by the base directory "//": a slash is added to the root
    // directory "/", although it already ends in one.
    EXPECT_EQ(config.strUserName + config.strBaseDir, "other//");

    // No account exists under this name yet, so the lookup fails. After it is entered, the next
    // lookup succeeds without another call of fetchXFTPConfig.
    CxFTPConfigInfo::registerAppWithCollectorForFTP({"LATER"});
    EXPECT_EQ(CxFTPConfigInfo::getXFTPConfg(config, 12), rc::Failed);
    FTPAccountIF::SetFTPAccountInfo("LATER", account);
    EXPECT_EQ(CxFTPConfigInfo::getXFTPConfg(config, 12), 0u) << "it was entered after the start";

    config.strBaseDir = (installation.root / "uploads/").string();
    // The directory is created before the step that fails for the unknown user, so the result is
    // an error while the directory exists.
    EXPECT_NE(CxFTPConfigInfo::createFTPBaseDirectory(config), 0u) << "there is no such user";
    EXPECT_TRUE(std::filesystem::is_directory(config.strBaseDir));
    EXPECT_EQ(CxFTPConfigInfo::createFTPBaseDirectory({}), rc::DirectoryFailed);
}

TEST_F(BulkDevice, TemplatesAreReadOnce) {
    // Type 2 has two rows, and neither '' nor 'x' is a number. The result still has type 2 once,
    // with the value 0.
    installation.run(R"(
        INSERT INTO PMS_TEMPLATE_ATTR VALUES (1, 1, '12'), (1, 2, ''), (1, 2, 'x');
        INSERT INTO TDT_Y1731_FORMULA VALUES (1001, 1, 12, 'a+b', 7), (1002, 1, 12, '', 8))");
    CBulkCache cache;
    // Asks the cache again on each call. The same text after the DELETE shows that the rows were
    // kept in memory, and reloadTemplateAttr is what brings the empty table into view.
    const auto attributes = [&] {
        std::list<StTmplAttr> found;
        std::string text;
        cache.getTemplateAttr(1, found);
        for (const auto& [type, value] : found) text += std::to_string(type) + '=' + std::to_string(value) + ' ';
        return text;
    };
    EXPECT_EQ(attributes(), "1=12 2=0 ");
    installation.run("DELETE FROM PMS_TEMPLATE_ATTR");
    EXPECT_EQ(attributes(), "1=12 2=0 ");
    cache.reloadTemplateAttr(1);
    EXPECT_EQ(attributes(), "");
    EXPECT_EQ(cache.getY1731Info({1001, 1, 12}) + cache.getY1731Info({1002, 1, 12}), "a+b");
    // The ids come from the last column of the formula rows. 8 is known although its formula is
    // empty.
    EXPECT_TRUE(cache.isCachedId(7) && cache.isCachedId(8) && !cache.isCachedId(9));

    StTaskKey key{12, 7, 15};
    // This failure must not be remembered, since the same key has to be found once the row is
    // inserted.
    EXPECT_EQ(cache.getTmplIdFromKey(key), rc::QueryFailed);
    installation.run("INSERT INTO PMS_COLLECTION (RES_ID, INDICATOR_GRP_ID, PERIOD_MINUTES, COLLECTION_TYPE, NE_ID, "
                     "MAIN_TYPE, SUB_TYPE, MIB_INDEX, MONITOR_TMPL_ID, SCHEDULE_ID, MONITOR_STATUS, START_TIME, "
                     "END_TIME, PROC_ID, PROC_HANDLE) VALUES ('NE=12,PORT=1', 7, 15, 0, 12, 6, -1, '1', 4, 0, 1, "
                     "'2020-01-01 00:00:00', '2037-01-01 00:00:00', 3012, 0)");
    EXPECT_EQ(cache.getTmplIdFromKey(key), 0u);
    EXPECT_EQ(key.nTmplID, 4u);
    // The cached 4 hides the new 5 until removeTmplIdFromCache drops the entry for this key.
    installation.run("UPDATE PMS_COLLECTION SET MONITOR_TMPL_ID = 5");
    cache.getTmplIdFromKey(key);
    EXPECT_EQ(key.nTmplID, 4u);
    cache.removeTmplIdFromCache(key);
    cache.getTmplIdFromKey(key);
    EXPECT_EQ(key.nTmplID, 5u);
}

TEST(TemplatesOfY1731, AreReadAfterAnOutage) {
    const TestInstallation installation(Database::Postgresql);
    installation.run("INSERT INTO TDT_Y1731_FORMULA VALUES (1001, 1, 12, 'a+b', 7)");
    PostgresqlServer::instance().stop();
    // The cache is a new one, so the id must come from the table, and the query has to wait until
    // the server is back. The thread is declared after the installation and therefore joined
    // before the installation is destroyed.
    std::jthread reader([] { EXPECT_TRUE(CBulkCache().isCachedId(7)); });
    PostgresqlServer::instance().start();
}

TEST_F(BulkDevice, FindsFilesWithoutATrap) {
    FTPAccountIF::SetFTPAccountInfo("PM", {.rootDirectory = installation.root.string(), .sftpPassword = "s"});
    CxFTPConfigInfo::fetchXFTPConfig();
    enter({collection(1)});
    adapter().rows = {{5, {"D12_G15_T1_I7", ""}}};
    const std::filesystem::path uploads = installation.root / "bulk_statistics";
    std::filesystem::create_directory(uploads);

    CDLMBulkFileScrutator scanner;
    // The clock stays at 10:00, so the deadlines at 11:00 aren't reached during the scans.
    const FixedClock clock(CDateTime(2026, 5, 4, 10, 0));
    // The two texts differ only in the third field, 12 or 99. Both wait for a file named "a", but
    // the one scan that finds something returns bulkFile alone.
    const std::string bulkFile = "version2|x|12|1:5", other = "version2|x|99|1:5";
    const std::list<std::string> none, whole{bulkFile};
    scanner.expectFiles(other, {"a"}, clock.now() + 1h);
    // Both files have to be complete before bulkFile is reported. The second name contains spaces
    // and "%s", which must be taken literally.
    scanner.expectFiles(bulkFile, {"a", "odd name %s"}, clock.now() + 1h);
    EXPECT_EQ(scanner.scanBulkFileDir(), none);
    std::ofstream growing(uploads / "odd name %s");
    // Each pass adds one byte and flushes it, so that every scan in the loop sees another size
    // than the scan before.
    for (const char* more : {"1", "2"}) {
        growing << more << std::flush;
        EXPECT_EQ(scanner.scanBulkFileDir(), none) << "still growing";
    }
    EXPECT_EQ(scanner.scanBulkFileDir(), none) << "one of two";
    std::ofstream(uploads / "a") << "x";
    EXPECT_EQ(scanner.scanBulkFileDir(), none);
    // A file counts as complete when two scans in a row see it unchanged. Removing "a" starts this
    // again: the first scan after its return yields nothing, and the second reports the bulk file.
    std::filesystem::remove(uploads / "a"); // the directory disappears
    EXPECT_EQ(scanner.scanBulkFileDir(), none);
    std::ofstream(uploads / "a") << "x";
    EXPECT_EQ(scanner.scanBulkFileDir(), none);
    EXPECT_EQ(scanner.scanBulkFileDir(), whole);
    EXPECT_EQ(scanner.scanBulkFileDir(), none) << "once";

    EXPECT_FALSE(CDLMBulkFileScrutator::isNESupportRename(12));
    adapter().rows.clear();
}

TEST(Answers, ReportEachFailedCollection) {
    auto& helper = *CCollectionRspHelper::getInstance();
    auto failed = std::make_shared<_stPMCollectionInfo>();
    failed->oCollectionIndex = {.strResID = "NE=12,PORT=1", .ulGranularity = 15, .ulIndiGroupID = 7};
    // With the code 0, the failed collection isn't listed and the result is 0. A failure without
    // collections gives 1. With two failed collections, the result stays at the 5 that the answer
    // held before the call, and both are listed.
    const struct {
        CollectionList collections;
        u32 code, result;
        std::size_t errors;
    } cases[] = {{{failed}, 0, 0, 0}, {{}, rc::Failed, 1, 0}, {{failed, failed}, rc::Failed, 5, 2}};
    for (const auto& [collections, code, result, errors] : cases) {
        qcommon::QAsnErrInfoReturn answer;
        answer.result = 5;
        helper.fillErrInfoReturn(collections, answer, code);
        EXPECT_EQ(answer.result.asUnsigned(), result);
        // The list must exist even if it is empty, as in the first two cases.
        ASSERT_TRUE(answer.errList);
        EXPECT_EQ(answer.errList->size(), errors);
        for (const auto& error : *answer.errList) {
            EXPECT_EQ(toString(error.objID), "\n- 7\n- 15\n- 0");
            EXPECT_EQ(error.objName->text() + std::to_string(error.errCode.asUnsigned()),
                      "NE=12,PORT=1" + std::to_string(code));
        }
    }
}

TEST(Upgrades, ChangeOnlyWhatDiffersBetweenVersions) {
    const auto indicators = [](std::initializer_list<u32> ids) {
        IndicatorList list;
        for (const u32 id : ids) {
            auto indicator = std::make_shared<StructIndicatorInfo>();
            indicator->ulIndicatorID = id;
            list.push_back(std::move(indicator));
        }
        return list;
    };
    const auto ids = [](const IndicatorList& list) {
        std::string text;
        for (const IndicatorPtr& indicator : list) text += std::to_string(indicator->ulIndicatorID);
        return text;
    };
    // 2,3,4 against 1,2,3 adds 1 and removes 4. Duplicates count one by one, so 2,2 against 2
    // removes a single 2. The order doesn't matter.
    const struct {
        IndicatorList onDevice, wanted;
        std::string added, removed;
    } cases[] = {{indicators({2, 3, 4}), indicators({1, 2, 3}), "1", "4"},
                 {indicators({2, 2}), indicators({2}), "", "2"},
                 {indicators({1, 2}), indicators({2, 1}), "", ""}};
    for (const auto& [onDevice, wanted, added, removed] : cases) {
        const StIndicatorChange change = CNEUpgradeHandler::compareIndicatorList(onDevice, wanted);
        EXPECT_EQ(ids(change.vecAddedIndicator), added);
        EXPECT_EQ(ids(change.vecRemovedIndicator), removed);
    }
}

TEST(AttributeNotifications, AreHandledOnceInTenMinutes) {
    FixedClock clock(CDateTime(2026, 5, 4, 10, 0));
    CNotificationTimes times;
    EXPECT_FALSE(times.isDuplicateNotification(12));
    // The ten minutes run from the last notification that was handled, at 10:00, and not from the
    // duplicate at 10:09. So 10:10 is handled again, and 10:19 is a duplicate of 10:10.
    for (const auto& [minute, isDuplicate] : {std::pair{9, true}, {10, false}, {19, true}}) {
        clock.time = CDateTime(2026, 5, 4, 10, minute);
        EXPECT_EQ(times.isDuplicateNotification(12), isDuplicate) << minute;
    }
    // At 10:19 the notification would still be a duplicate. Removing the time of the device ends
    // that at once.
    times.removeDeviceNotificationTime(12);
    EXPECT_FALSE(times.isDuplicateNotification(12));
}
