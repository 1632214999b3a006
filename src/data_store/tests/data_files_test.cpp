// The contents and places of data files, and the notifications about them.
#include "data_store/store/data_file_store.h"
#include "data_store/store/tca_file_store.h"
#include "dbgate/testing/installation.h"
#include "messages/commands.h"
#include "messages/qpmsnbipqm.h"
#include "pm_common/messages.h"
#include "zarvo_sdk/testing/eventually.h"
#include "zarvo_taskmgr/message_bus.h"
#include "zarvo_taskmgr/task_creator.h"
#include <fstream>
#include <future>
#include <gmock/gmock.h>
#include <thread>

namespace fs = std::filesystem;
using namespace std::chrono_literals;

namespace {

class DataFiles : public testing::Test {
protected:
    // The offset of five and a half hours makes mistakes between local time and UTC visible: 10:15
    // here is 04:45 in UTC. The time is assigned after tzset(), so it is built under the new zone.
    DataFiles() {
        setenv("TZ", "IST-5:30", 1);
        tzset();
        time = refl::CDateTime(2024, 3, 1, 10, 15, 20);
        installation.run("INSERT INTO TDT_INDICATOR_GROUP (INDICATOR_GRP_ID, PMS_RES_TYPE_ID, GRP_NAME, GRP_DESC)"
                         " VALUES (5, 100, 'T1', 'T2')");
        installation.run("UPDATE TDT_INDICATOR SET INDICATOR_GRP_ID = 5, SUPPORT_TYPE = 1 " // data, no thresholds
                         "WHERE INDICATOR_GRP_ID = 7");
    }
    // The environment belongs to the whole process, so later tests would otherwise run in this
    // zone.
    ~DataFiles() override {
        unsetenv("TZ");
        tzset();
    }

    // A file that does not exist gives an empty text, not an error.
    std::string read(const std::string& name) const {
        std::ifstream file(folder() / name);
        return {std::istreambuf_iterator<char>(file), {}};
    }
    // The parts are the group, the granularity, the date and the start of the period in local
    // time.
    fs::path folder() const { return installation.root / "common/pms/data/5/15/20240301/1015"; }

    TestInstallation installation;
    refl::CDateTime time;
};

ReportPtr record(u32 kind, const std::string& resId, std::vector<StIndicatorValue> values, refl::CDateTime time) {
    auto one = std::make_unique<StructResourceData>();
    one->uDevID = 12;
    one->strResID = resId;
    one->strResName = "port \"" + resId + "\", east";
    one->varMonitorTime = time;
    one->uIndiGroupID = 5;
    one->uGranularity = 15;
    one->uReportKind = kind;
    one->lstIndiValue = std::move(values);
    return one;
}

// Without a text the value is written as null. The time of 10:07 appears in the files of extremes
// as 202403011007.
StIndicatorValue value(u32 id, std::optional<std::string> text) {
    StIndicatorValue one;
    one.uIndiID = id;
    one.strValue = std::move(text);
    one.varTime = refl::CDateTime(2024, 3, 1, 10, 7);
    return one;
}

} // namespace

// Stores two records for each of several kinds. Kinds 0 and 1 share the plain file, while 3, 4 and
// 5 get files of their own.
TEST_F(DataFiles, ContainOneDeviceGroupPeriodAndKind) {
    const std::string longText(3000, '9');
    const auto store = [&](std::initializer_list<u32> kinds) {
        // The pool is declared after the queue that it refers to, so it is destroyed first.
        CDataFileStoreQueue queue;
        CDataCollectionPool pool(queue);
        // The first record lists 1002 before 1001, but the columns must be in the order of the
        // IDs. The second record is 9 seconds later and still belongs to the file of 10:15.
        for (const u32 kind : kinds)
            for (ReportPtr& one : std::array{record(kind, "R1", {value(1002, "2"), value(1001, "1.50")}, time),
                                             record(kind, "R2", {value(1001, longText), value(1002, {})}, time + 9s)})
                EXPECT_TRUE(queue.addReportToQueue(one));
        pool.finish();
    };
    store({0, 3, 4, 5});
    // A new queue and pool find the plain file already there and must append to it without
    // repeating the two header lines.
    store({1});

    // The resource name is enclosed in quotes, and the quotes inside it are written as they are,
    // not doubled.
    const std::string start = "12,NE-12,\"R", name = "\",\"port \"R", rest = "\", east\",2024-03-01 10:15,15,";
    const std::string columns = "DeviceID,DeviceName,ResourceID,ResourceName,CollectionTime,Granularity,1001";
    const std::string plainLines =
        start + "1" + name + "1" + rest + "1.50,2\n" + start + "2" + name + "2" + rest + longText + ",null\n";
    const std::string plain = columns + ",1002\n" + plainLines;
    // Each value is followed by the time at which it occurred. Where the value is null, so is its
    // time.
    const std::string extremes = columns + ",1001_OccTime,1002,1002_OccTime\n" + start + "1" + name + "1" + rest +
                                 "1.50,202403011007,2,202403011007\n" + start + "2" + name + "2" + rest + longText +
                                 ",202403011007,null,null\n";
    // The first line contains the number of records with which the file was created.
    const auto withoutCount = [](const std::string& text) {
        // Either count is correct, because the second record may or may not have arrived when the
        // file was created.
        EXPECT_TRUE(text.starts_with("T1,T2,1\n") || text.starts_with("T1,T2,2\n")) << text.substr(0, 20);
        // Such a first line has 8 characters with its line break. The minimum keeps substr() from
        // throwing for a shorter text, so an empty file fails the comparison instead.
        return text.substr(std::min<std::size_t>(text.size(), 8));
    };
    EXPECT_EQ(withoutCount(read("PM_IG5_12_15_20240301_1015.csv")), plain + plainLines);
    EXPECT_EQ(withoutCount(read("PM_IG5_12_15_20240301_1015_A.csv")), plain);
    EXPECT_EQ(withoutCount(read("PM_IG5_12_15_20240301_1015_MAX.csv")), extremes);
    EXPECT_EQ(withoutCount(read("PM_IG5_12_15_20240301_1015_MIN.csv")), extremes);
}

TEST_F(DataFiles, SeparatorsInTextsAreReplaced) {
    installation.run("UPDATE INV_DEVICE SET DEV_NAME = 'Lab, east' WHERE DEV_ID = 12");
    CDataFileStoreQueue queue;
    CDataCollectionPool pool(queue);
    // The byte FC is the letter ü in Latin-1, and the file must contain it in UTF-8. Each
    // separator becomes one space, so the two characters of the line break leave two spaces.
    ReportPtr one = record(0, "R1", {value(1001, "a,b\r\nM\xfcnchen"), value(1002, "2")}, time);
    // The comma may stay here because this field is enclosed in quotes. The line break may not, as
    // it would end the record.
    one->strResName = "two\nlines, one name";
    EXPECT_TRUE(queue.addReportToQueue(one));
    pool.finish();
    EXPECT_TRUE(read("PM_IG5_12_15_20240301_1015.csv")
                    .ends_with("\n12,Lab  east,\"R1\",\"two lines, one name\",2024-03-01 10:15,15,a b  München,2\n"));
}

TEST_F(DataFiles, AFolderThatCannotBeCreatedDoesNotBlockOthers) {
    fs::create_directories(installation.root / "common/pms/data");
    // A plain file where the folder of group 6 belongs makes creating that folder fail.
    std::ofstream(installation.root / "common/pms/data/6") << "in the way";
    CDataFileStoreQueue queue;
    CDataCollectionPool pool(queue);
    // Each device has its own file, so the failures concern 20 files. If each one kept a writer
    // busy, none would be left for the record that follows.
    for (u32 device = 1; device <= 20; ++device) { // more than there are writers
        ReportPtr one = record(0, "R1", {value(1001, "1")}, time);
        one->uDevID = device;
        one->uIndiGroupID = 6;
        EXPECT_TRUE(queue.addReportToQueue(one));
    }
    ReportPtr good = record(0, "R1", {value(1001, "1")}, time);
    EXPECT_TRUE(queue.addReportToQueue(good));
    // The wait must end with success although the records of group 6 could not be written.
    EXPECT_TRUE(queue.waitUntilWritten());
    EXPECT_NE(read("PM_IG5_12_15_20240301_1015.csv"), "");
}

TEST_F(DataFiles, AnUnknownGroupHasNoColumns) {
    CDataFileStoreQueue queue;
    CDataCollectionPool pool(queue);
    ReportPtr one = record(0, "R1", {value(1001, "1")}, time);
    one->uIndiGroupID = 99;
    EXPECT_TRUE(queue.addReportToQueue(one));
    pool.finish();
    std::ifstream file(installation.root / "common/pms/data/99/15/20240301/1015/PM_IG99_12_15_20240301_1015.csv");
    std::string header, columns, line;
    std::getline(std::getline(std::getline(file, header), columns), line);
    // Both names of the group are empty, and the count of records follows them.
    EXPECT_EQ(header, ",,1");
    EXPECT_TRUE(columns.ends_with(",Granularity")) << columns;
    // Without known indicators there is no column for the value, so it is left out of the line as
    // well.
    EXPECT_TRUE(line.ends_with(",15")) << line;
}

// A process that was killed may leave a part of a line.
TEST_F(DataFiles, ContinueAfterTheLastCompleteLine) {
    const std::string path = installation.root / "file.csv";
    // The text ends without a line break, as after an interrupted write. The temporary stream
    // closes the file before it is opened again.
    std::ofstream(path) << "whole\n1,2,3";
    CIndiGroupTCAFile file(path);
    bool existed = false;
    EXPECT_EQ(file.openFile(existed), rc::Ok);
    EXPECT_TRUE(existed);
    // The incomplete "1,2,3" is removed, and the new record starts on a line of its own. No header
    // is added, since the file existed.
    file.writeRecords({.alarmTime = time,
                       .strIndicatorValue = "",
                       .nRaiseOrClear = u32(-1),
                       .alarmLevel = 2,
                       .stAlarmKey = {"R1", 15, 20, 1001, false}});
    EXPECT_EQ(file.closeFile(), rc::Ok);
    std::ifstream all(path);
    // The flag u32(-1) appears as -1 in the file, not as 4294967295. The group 20 comes before the
    // granularity 15, the reverse of their order in the key.
    EXPECT_EQ(std::string(std::istreambuf_iterator<char>(all), {}),
              "whole\nR1,1001,20,15,2,0,-1,,2024-03-01 10:15:20\n");
}

namespace {

// The northbound service and the process that pushes files also access the folders.
class ReadyFiles : public DataFiles {
protected:
    ReadyFiles() {
        // Sets up the environment of process 3011 first. The bus then plays another process, 3015,
        // and collects what that one is told.
        ZarvoAppMgr::Instance()->InitProcessEnv(3011);
        northbound = std::make_unique<MessageBus>(CProcID{3015, 0}, [this](CmdMSG message) {
            std::lock_guard lock(mutex);
            told.push_back(std::move(message));
        });
    }
    ~ReadyFiles() override {
        // Ends the deliveries into told before the process environment is destroyed.
        northbound.reset();
        ZarvoAppMgr::Destroy();
    }

    // Guards told, which is filled from the callback of the bus while the test waits.
    std::mutex mutex;
    std::vector<CmdMSG> told;
    std::unique_ptr<MessageBus> northbound;
};

struct PushReceiver : ZarvoGnlTask {
    using ZarvoGnlTask::ZarvoGnlTask;
    void ZarvoTaskCmdRecv(CmdMSG* message) override {
        // A promise can be set once, so a second message would throw.
        pushed.set_value(*takeObject<std::list<StPushFiles>>(*message));
        ZarvoSetTaskState(3);
    }
    // Static because the task is created through its entry in the task table, which leaves the
    // test without a pointer to it.
    static inline std::promise<std::list<StPushFiles>> pushed;
};

} // namespace

TEST_F(ReadyFiles, AreReportedForEachThresholdRecord) {
    {
        // The end of this block destroys the pool and then the queue, and the file is read after
        // that.
        CTCAFileStoreQueue queue;
        CTCACollectionPool pool(queue);
        // Both times, 10:15:20 and 10:15:40, belong to the same file, but each record must be
        // reported on its own.
        for (const int second : {0, 20}) {
            auto one = std::make_unique<StructTCAAlarmInfo>();
            one->alarmTime = time + std::chrono::seconds(second);
            one->stAlarmKey = {"R1", 15, 5, 1001, true};
            EXPECT_TRUE(queue.addTCAToQueue(one));
        }
    }
    EXPECT_EQ(read("PM_TCA5_15_20240301_1015.csv"),
              "RESOURCE_ID,INDICATOR_ID,INDICATOR_GRP_ID,GRANULARITY,ALARM_LEVEL,IS_HIGH,RAISE_OR_CLEAR,"
              "INDICATOR_VALUE,RAISE_OR_CLEAR_TIME\n"
              "R1,1001,5,15,0,1,0,,2024-03-01 10:15:20\nR1,1001,5,15,0,1,0,,2024-03-01 10:15:40\n");
    const auto received = [this] {
        std::lock_guard lock(mutex);
        return told.size();
    };
    eventually([&] { return received() >= 2; });
    // Must hold before told[1] is used below. A third message that has arrived by now would also
    // fail here.
    ASSERT_EQ(received(), 2u);
    qPMSNBIPQM::QAsnNBIFileRpt ready;
    ASSERT_TRUE(AsnDecode(ready, told[1].body));
    EXPECT_EQ(told[1].header.cmdCode, 4001u);
    // The message carries the time of the second record with its seconds, not the start of the
    // period.
    EXPECT_EQ(toString(ready.dateTime), toString(qcommon::QAsnDateTimeType{{}, 2024, 3, 1, 10, 15, 40}));
    EXPECT_EQ(ready.pmDataFileList.front().text(), (folder() / "PM_TCA5_15_20240301_1015.csv").string());
}

TEST_F(ReadyFiles, ArePushedWhenTheirPeriodIsComplete) {
    const std::string x = installation.root / "common/pms/x";
    fs::create_directories(x);
    // Of the two names added first below, "a" exists as a file and "pushed" does not.
    std::ofstream(x + "/a");
    {
        PushFilesMap before("PM", 1ms); // its process ends too early
        before.want();
        before.addPushFile(x, 5, "a", time);
        before.addPushFile(x, 5, "pushed", time);
        // Completes the period before, so the two files stay pending when this object is
        // destroyed.
        before.notifyDataCompletion(time - 15min);
    }
    PushFilesMap map("PM", 1ms);
    // Added before want() was called, so it must not appear in the result.
    map.addPushFile("/not wanted yet", 5, "a", time);
    map.want();
    map.addPushFile(x, 5, "b", time);
    map.addPushFile("/y", 6, "a", time);
    map.addPushFile("/later", 5, "a", time + 15min);
    // Without a receiver the files have to stay pending, or the second notification would have
    // nothing to deliver.
    map.notifyDataCompletion(time); // nothing receives them yet

    const ZarvoTaskRow rows[] = {{1, "PushReceiver", createTask<PushReceiver>, {cmd::SEND_PUSH_FILE_INFO}}};
    ZarvoTaskCreator::Instance()->registerTable(rows);
    const std::jthread loop(ZarvoRunEventLoop);
    map.notifyDataCompletion(time);
    const auto files = PushReceiver::pushed.get_future().get();
    // Must come before the assertions: if one ends the test, the destructor of the thread waits
    // for the loop, which would then never stop.
    ZarvoSetExitFlag();
    // One entry for folder x and one for /y. The files in /later belong to the next period.
    ASSERT_EQ(files.size(), 2u);
    EXPECT_EQ(files.front().strFolder, x);
    EXPECT_EQ(files.front().varCollectTime, time);
    // "a" was taken over from the first object, whose "pushed" is gone because there is no such
    // file. "b" was added by the second object.
    EXPECT_EQ(files.front().setFileName, (std::set<std::string>{"a", "b"}));
    EXPECT_EQ(files.back().ulIndiGroupID, 6u);
}
