// The plug-ins of access devices. Each can only be started once in a process, so each case has its own process.
#include "adapter_registry/CAdapterFactory.h"
#include "dbgate/testing/installation.h"
#include "zarvo_taskmgr/testing/child_process.h"

#include <gtest/gtest.h>

namespace {

struct Library {
    const char *name, *table; // the table that it reads first
    EnCollectorType type = EnCollectorType::Bulk;
};
constexpr Library kLibraries[] = {{"pm_adapter_dlm", "PMS_BULK_DEV_TASK"},
                                  {"pm_adapter_kz", "PMS_BULK_DEV_TASK"},
                                  {"pm_adapter_qv", "PMS_BULK_DEV_TASK"},
                                  {"pm_adapter_y1731ext", "PMS_Y1731EXT_TASK_RES", EnCollectorType::Y1731}};
// Names the cases after their library. PlugInProcess needs these names in its filter, where the
// default numbers would match nothing.
std::string nameOf(const testing::TestParamInfo<Library>& info) { return info.param.name; }

class PlugIn : public testing::TestWithParam<Library> {
protected:
    PlugIn() {
        // The shared end of both rows, which gives device types 100 and 101 the same collector
        // type and library.
        const std::string row =
            ", " + std::to_string(static_cast<int>(GetParam().type)) + ", '" + GetParam().name + "')";
        installation.run("INSERT INTO PMS_ADAPTER VALUES (100" + row + ", (101" + row);
        CAdapterFactory::getInstance()->setCollectorType(EnCollectorType::Bulk);
    }
    ~PlugIn() override { CAdapterFactory::finalise(); }
    static CDeviceAdaptorInterface* find(u32 devTypeId) {
        return findAdapter({devTypeId, ADAPTER_INTER_FACE_TYPE::Config, GetParam().type});
    }
    // Both device types must lead to the same object, as one library is started once and then
    // shared.
    static void works() {
        CDeviceAdaptorInterface* const plugIn = find(100);
        ASSERT_TRUE(plugIn);
        EXPECT_EQ(find(101), plugIn);
        CollectionErrorSet errors;
        EXPECT_EQ(plugIn->updateCollectionStatus(false, {}, errors), rc::Ok);
    }

    const TestInstallation installation;
};
INSTANTIATE_TEST_SUITE_P(Access, PlugIn, testing::ValuesIn(kLibraries), nameOf);

} // namespace

// The DISABLED_ prefix makes a normal run skip the real cases. This one starts the program again
// for each of them, with a filter for a single case, which makes twelve processes. Their output is
// collected up to the first empty line and shown on a failure.
TEST(PlugInProcess, Ends) {
    for (const Library& library : kLibraries)
        for (const std::string name : {"Starts", "StartsWithWrongSettings", "StartsAfterAFailure"}) {
            ChildProcess process(PM_BINARY_DIR "/bin/pm_bulk_file_tests",
                                 {"--gtest_also_run_disabled_tests",
                                  "--gtest_filter=Access/PlugIn.DISABLED_" + name + '/' + library.name});
            std::string output;
            for (std::string line = process.readLine(); !line.empty(); line = process.readLine()) output += line + '\n';
            EXPECT_EQ(process.wait(), 0) << output;
            // A filter that matches nothing also ends with 0, so a misspelt name would go
            // unnoticed without this check.
            EXPECT_NE(output.find("Running 1 test "), std::string::npos) << output;
        }
}

TEST_P(PlugIn, DISABLED_Starts) { works(); }

// A negative number makes no sense as a count of threads or sessions or as a time, and the plug-in
// must start regardless.
TEST_P(PlugIn, DISABLED_StartsWithWrongSettings) {
    for (const std::string key :
         {"NB_DLM_FILE_WRITER_THREAD_NUM", "ASYNC_PROCESS_THREAD_NUM", "DEV_RESP_PROCESS_THREAD_NUM", "MAX_FTP_SESSION",
          "MAX_FTP_SESSION_FOR_SEG", "PMS_NB_DLM_BULK_DATA_MENDING_SUPPORTED",
          "PMS_NB_XLIN_WHETHER_TO_DELETE_XLIN_TAR_FILE", "PMS_NB_XLIN_TAR_DELETION_TIMER_TIME",
          "PMS_NB_DLM_WHETHER_TO_DELETE_OLD_CSV_FILE", "PMS_NB_DLM_DELETION_TIMER_TIME",
          "ACCESS_Y1731EXT_FILE_REQ_THREAD_NUM"})
        installation.run("INSERT INTO PMS_CONFIG VALUES ('PM_COLLECT_CORE', '" + key + "', '-7')");
    works();
}

// Without the first table that it reads, the plug-in isn't returned. The failure must not be
// remembered, since a second search in the same process has to succeed once the table is back.
TEST_P(PlugIn, DISABLED_StartsAfterAFailure) {
    installation.run("ALTER TABLE " + std::string(GetParam().table) + " RENAME TO AWAY");
    EXPECT_EQ(find(100), nullptr);
    installation.run("ALTER TABLE AWAY RENAME TO " + std::string(GetParam().table));
    works();
}
