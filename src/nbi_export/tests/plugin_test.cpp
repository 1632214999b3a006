// The plug-in as callers use it: opened by name in the installation.
#include "data_set.h"
#include "messages/commands.h"
#include "messages/qpmstl1nbi.h"
#include "pm_common/messages.h"
#include "tracelog/log_capture.h"
#include "zarvo_taskmgr/message_bus.h"

#include <dlfcn.h>
#include <gmock/gmock.h>
#include <mutex>

namespace fs = std::filesystem;
using testing::ElementsAre;

namespace {

class Plugin {
public:
    explicit Plugin(const fs::path& root) {
        const fs::path path = root / "common/pms/lib/pm_nbi_export.so";
        fs::create_directories(path.parent_path());
        if (!fs::exists(path)) fs::create_symlink(PM_BINARY_DIR "/common/pms/lib/pm_nbi_export.so", path);
        m_library = ::dlopen(path.c_str(), RTLD_LAZY | RTLD_GLOBAL | RTLD_NODELETE); // the same flags as in the service
        if (!m_library) throw std::runtime_error(::dlerror());
    }
    ~Plugin() {
        entry<decltype(finalizeWriterAdapter)>("finalizeWriterAdapter")();
        ::dlclose(m_library);
    }
    template <class F> F* entry(const char* name) const { return reinterpret_cast<F*>(::dlsym(m_library, name)); }

    CNBIFileWriter* writer(u32 type, CNBIWriterProfile* profile = nullptr) const {
        CNBIConfigData config;
        config.writerType = type;
        std::list<CNBIFileWriter*> writers;
        EXPECT_EQ(entry<decltype(initializeWriterAdapter)>("initializeWriterAdapter")(&config, profile, &writers), 0);
        EXPECT_EQ(writers.size(), 1);
        return writers.front();
    }

private:
    void* m_library;
};

struct FinishedFiles : ZarvoTask { // static task 3 of manager 1
    using ZarvoTask::ZarvoTask;
    void ZarvoTaskCmdResp(ZarvoErrorCode, CmdMSG* msg) override {
        const auto file = takeObject<StNBIFileInfo>(*msg);
        const std::lock_guard guard(lock);
        if (msg->header.cmdCode == cmd::NBIFileFinished && file) paths.push_back(file->path);
    }
    std::mutex lock;
    std::vector<std::string> paths;
};

class NorthboundFiles : public testing::Test {
protected:
    NorthboundFiles() : tl1Agent({47, 0}, [this](CmdMSG msg) { receive(msg); }) {
        ZarvoAppMgr::Instance()->InitProcessEnv(3012);
        ZarvoCreateGnlTaskmgrFromDesc({{1, 1}});
        auto* manager = ZarvoAppMgr::Instance()->FindTaskMgrByID(1);
        finished = std::make_shared<FinishedFiles>(manager, "CNBIFileTask");
        manager->TMInsertStaticTask(finished, 3);
        loop = std::thread(ZarvoRunEventLoop);
    }
    ~NorthboundFiles() override {
        ZarvoSetExitFlag();
        loop.join();
        ZarvoAppMgr::Destroy();
    }

    void receive(const CmdMSG& msg) {
        qpmsTL1NBI::QAsnTL1FileReadyRtp report;
        EXPECT_EQ(msg.header.cmdCode, u32(cmd::TL1FileReady));
        EXPECT_TRUE(AsnDecode(report, msg.body));
        EXPECT_EQ(int(report.oResult.result), 0);
        const std::lock_guard guard(lock);
        reports.emplace_back(report.fileList.begin(), report.fileList.end());
    }
    std::size_t reported() {
        const std::lock_guard guard(lock);
        return reports.empty() ? 0 : reports.back().size();
    }

    static void writeFile(CNBIFileWriter& writer, CNBIDataHandle data, int rows) {
        const CNBIConfigData config;
        EXPECT_EQ(writer.createFolderHandle(config, data, 1), 0u);
        NBIFilePtr file = writer.createHandle(config, data, 1);
        for (int row = 0; row < rows; ++row) writer.writeData(file, "5,1\n", 1);
        EXPECT_EQ(writer.finishHandle(file, data, true, 1), 0u);
        writer.PrepareForPushOrPull(file, config, 1);
    }

    const NbiInstallation installation;
    std::mutex lock;
    std::vector<std::vector<std::string>> reports;
    MessageBus tl1Agent;
    std::shared_ptr<FinishedFiles> finished;
    std::thread loop;
};

} // namespace

TEST_F(NorthboundFiles, AreListedAndReported) {
    const Plugin plugin(installation.root);
    writeFile(*plugin.writer(0), dataSet(), 2);
    const std::string folder = "pms/data/12/15/20240301/", name = "/PM_IG12_5_15_20240301_1215.csv";
    EXPECT_THAT(tree(installation.vyk / folder), ElementsAre("1215/FileList.txt", "1215" + name));
    EXPECT_TRUE(eventually([&] { return reported() == 1; }));
    EXPECT_THAT(reports, ElementsAre(ElementsAre(folder + "1215" + name)));
    EXPECT_TRUE(eventually([&] {
        const std::lock_guard guard(finished->lock);
        return !finished->paths.empty();
    }));
    EXPECT_THAT(finished->paths, ElementsAre(folder + "1215tmp" + name));
}

TEST_F(NorthboundFiles, ManyThreadsWriteToOneFolder) {
    const Plugin plugin(installation.root);
    CNBIFileWriter& writer = *plugin.writer(0);
    const fs::path folder = installation.vyk / "pms/data/12/15/20240301/1215";
    std::size_t files = 0;
    for (const int threads : {5, 20}) {
        const int devices = 100 / threads, first = threads * 1000;
        std::vector<std::thread> writers;
        for (int thread = 0; thread < threads; ++thread)
            writers.emplace_back([=, &writer] {
                for (int i = 0; i < devices; ++i) {
                    const int device = first + thread * devices + i;
                    writeFile(writer, dataSet(device), device % 7);
                }
            });
        for (std::thread& thread : writers) thread.join();
        files += 100;

        std::ifstream list(folder / "FileList.txt");
        std::set<std::string> names;
        std::size_t lines = 0;
        for (std::string name; std::getline(list, name); ++lines) names.insert(name);
        EXPECT_EQ(lines, files);
        EXPECT_EQ(names.size(), files);
        for (int device = first; device < first + 100; ++device) {
            const std::string name = "PM_IG12_" + std::to_string(device) + "_15_20240301_1215.csv";
            EXPECT_TRUE(names.contains(name));
            EXPECT_TRUE(read(folder / name).starts_with(" H,S," + std::to_string(device % 7) + " ")) << name;
        }
        EXPECT_EQ(tree(folder.parent_path()).size(), files + 1);
        EXPECT_TRUE(eventually([&] { return reported() == files; })) << reported();
    }
}

TEST_F(NorthboundFiles, ThePluginCanBeRestarted) {
    struct Profile : CNBIWriterProfile {
        void registerCleaner(CNBIFileCleaner* cleaner) override { cleaners.push_back(cleaner); }
        std::vector<CNBIFileCleaner*> cleaners;
    } profile;
    const struct {
        u32 asked, type;
        std::size_t cleaners;
    } cases[] = {{0, 0, 1}, {1, 0, 2}, {2, 1, 2}, {3, 0, 3}, {4, 2, 4}};
    for (const auto& c : cases) {
        const Plugin plugin(installation.root);
        CNBIFileWriter* writer = plugin.writer(c.asked, &profile);
        EXPECT_EQ(writer->getWriterType(), c.type);
        EXPECT_EQ(profile.cleaners.size(), c.cleaners);
        EXPECT_EQ(plugin.writer(0, &profile), writer);

        const CNBIConfigData config;
        CNBIFileWriter* own =
            plugin.entry<decltype(getPMSDLMFileWriterInstance)>("getPMSDLMFileWriterInstance")(&config, nullptr);
        EXPECT_EQ(own->getWriterType(), 1u);
        const auto release = plugin.entry<decltype(releasePMSDLMFileWriterInstance)>("releasePMSDLMFileWriterInstance");
        release(own);
        release(nullptr);
    }
}
