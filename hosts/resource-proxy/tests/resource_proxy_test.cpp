// The program with both plug-ins, with and without a REST gateway for the inventory.
#include "common/resource_list_plugin.h"
#include "device_info/tests/rest_server.h"
#include "json_helpers/json_utils.h"
#include "outside-services/stand_ins/stand_ins.h"
#include "resource_proxy/tests/network.h"
#include "zarvo_sdk/node.h"
#include "zarvo_taskmgr/task.h"
#include "zarvo_taskmgr/testing/child_process.h"

#include <gmock/gmock.h>
#include <json/writer.h>

#include <csignal>
#include <dlfcn.h>
#include <fstream>
#include <sys/stat.h>
#include <thread>

namespace {

// Runs the program on the settings and questions of a test and hands back its parsed answers. Each
// test has a Network of its own, and both files are written below its root.
struct ResourceProxy : testing::Test {
    // The server is one instance for the whole process, so each test sets its answering anew.
    ResourceProxy() { RestServer::instance().answerWith(nullptr); }

    // Runs the program once, and returns its answers.
    std::vector<Json::Value> ask(const std::string& settings, const std::vector<std::string>& questions) {
        // The temporary stream is closed at the end of this statement, so the settings are written
        // before the program starts.
        std::ofstream(network.root / "etc/platform.json") << settings;
        const std::string input = network.root / "questions";
        std::ofstream file(input);
        for (const std::string& question : questions) file << question << '\n';
        // Flushes the questions before the program opens the file.
        file.close();
        // With exec the program takes the shell's place, so the exit code that wait returns is its
        // own.
        ChildProcess program("/bin/sh", {"-c", "exec " PM_BINARY_DIR "/bin/resource-proxy <" + input});
        std::vector<Json::Value> answers;
        // An answer is JSON text and never empty, so an empty line means the end of the output.
        for (std::string line; !(line = program.readLine()).empty();)
            JsonUtils::ParseToJson(answers.emplace_back(), line);
        EXPECT_EQ(program.wait(), 0);
        EXPECT_EQ(answers.size(), questions.size());
        // After a wrong number of answers, the tests can still use an index for each question:
        // missing answers become null.
        answers.resize(questions.size());
        return answers;
    }

    const Network network;
};

TEST_F(ResourceProxy, QueriesTheInventoryThroughTheGateway) {
    // Ids igp0 to igp119, more than fit into one request.
    std::string igpLinks;
    for (int i = 0; i < 120; ++i)
        igpLinks +=
            (i ? ", " : "") + (R"({"mainType": 7340582, "subType": 205, "resId": "igp)" + std::to_string(i) + "\"}");
    const auto answers =
        ask(R"({"restGateway": ")" + ns_zarvosdk_wrap::GetIRBaseURL() + "\"}",
            {R"(pm_resource_proxy getResListByResType [7, [{"mainType": 7340552, "subType": 204}], []])",
             R"(pm_resource_proxy getResListByResType [8, [{"mainType": 7340552, "subType": 204}], []])",
             "pm_resource_proxy getResListByResID [1, [" + igpLinks + "]]"});
    // filled has an element for each parameter that the function fills; here its first is the list
    // of resources.
    ASSERT_EQ(answers[0]["filled"][0].size(), 1u) << answers[0];
    const Json::Value& link = answers[0]["filled"][0][0];
    EXPECT_EQ(link["resId"], "a:77:b");
    EXPECT_EQ(link["tdtName"], "JKV");
    EXPECT_EQ(link["lstExtAttr"].size(), 18u);
    EXPECT_EQ(link["lstExtAttr"][15]["strValue"], "100000");
    // With 8 as the first argument nothing is found, which is an empty list and not an error.
    EXPECT_EQ(answers[1]["code"], 0);
    EXPECT_EQ(answers[1]["filled"][0].size(), 0u);

    std::vector<unsigned> asked; // ids in each request for IGP links
    for (const auto& request : RestServer::instance().requests())
        if (request.url.find("/IGPLink?") != std::string::npos) {
            unsigned ids = 0;
            // An id begins with an encoded quotation mark, as in %22igp0. The increment moves past
            // a match, as find would otherwise return it again.
            for (std::size_t at = 0; (at = request.url.find("%22igp", at)) != std::string::npos; ++at) ++ids;
            asked.push_back(ids);
        }
    // The 120 ids are split into requests of at most 50.
    EXPECT_THAT(asked, testing::ElementsAre(50, 50, 20));
}

TEST_F(ResourceProxy, OpensBothPlugins) {
    // The row that the first question is to find; it must be there before the program runs.
    network.run("INSERT INTO INV_OBJECT (OBJ_CLASS, RES_ID, DEV_ID, ATTRIBUTES) VALUES ('OAMFlow', 'f1', 12, '{}')");
    const StandIns outside;
    const auto answers =
        ask(R"({"cloudNode": false})",
            {R"(pm_oam_resources getResListByResType [1, [{"mainType": 7200}], []])",
             R"(pm_resource_proxy getResListByResType [1, [{"mainType": 7340553}], []])",
             R"(pm_resource_proxy getResListByResType [1, [{"mainType": 1, "subType": 9999}], []])",
             R"(pm_resource_proxy getMAFun [0, "", ["13", "GE0/0/1"]])", R"(pm_oam_resources getMAFun [0, "", []])",
             R"(../x getMAFun [0, "", []])", "pm_oam_resources getResListByResType [", "",
             R"(pm_resource_proxy getResListByResType [{}, "x"])"});
    EXPECT_EQ(answers[0]["filled"][0][0]["tdtName"], "OAM") << answers[0];
    EXPECT_EQ(answers[1]["filled"][0][0]["resId"], "layer2") << answers[1];
    EXPECT_EQ(answers[2]["code"], 0) << "only cloud nodes have third-party devices";
    EXPECT_EQ(answers[3]["filled"][0]["lstItem"][0][1], "ma") << answers[3];
    // The rest must fail: getMAFun of the other plug-in, a plug-in outside the known ones, an
    // array that is cut off, an empty line, and arguments of wrong types. That each has an answer
    // also shows that a failure doesn't end the program.
    for (std::size_t i = 4; i < answers.size(); ++i) EXPECT_TRUE(answers[i].isMember("error")) << i;
}

TEST_F(ResourceProxy, PluginsCanBeReloaded) {
    network.run("INSERT INTO INV_OBJECT (OBJ_CLASS, RES_ID, DEV_ID, ATTRIBUTES) VALUES ('OAMFlow', 'f1', 12, '{}')");
    const StandIns outside;
    // Each round loads, uses and unloads both libraries, so whatever an unloaded one leaves behind
    // meets its next load.
    for (int round = 0; round < 3; ++round)
        for (const auto& [library, mainType] :
             {std::pair("/lib/libpm_resource_proxy.so", 7340553), {"/lib/libpm_oam_resources.so", 7200}}) {
            // Both libraries export getResListByResType. RTLD_LOCAL keeps the symbols out of the
            // global scope, and dlsym below searches from the handle of one library.
            void* const plugin = ::dlopen((std::string(PM_BINARY_DIR) + library).c_str(), RTLD_NOW | RTLD_LOCAL);
            ASSERT_TRUE(plugin) << ::dlerror();
            const auto ask = reinterpret_cast<decltype(&getResListByResType)>(::dlsym(plugin, "getResListByResType"));
            // Four threads enter the freshly loaded plug-in at about the same time, each with a
            // result list of its own.
            std::vector<std::jthread> threads;
            for (int i = 0; i < 4; ++i)
                threads.emplace_back([ask, mainType = mainType] {
                    std::list<stResourceKeyInfo> found;
                    EXPECT_EQ(ask(1, {{mainType, 0}}, {}, found), 0u);
                    EXPECT_EQ(found.size(), 1u);
                });
            // Joins the threads; none may be running the library's code when it is unloaded.
            threads.clear();
            EXPECT_EQ(::dlclose(plugin), 0);
        }
    ZarvoAppMgr::Destroy();
}

TEST_F(ResourceProxy, StopsOnASignal) {
    const std::string input = network.root / "pipe";
    ASSERT_EQ(::mkfifo(input.c_str(), 0600), 0);
    // With <> the program holds the pipe open for writing as well. On Linux this open doesn't wait
    // for a writer, and the input doesn't end when the test closes its own stream, so only the
    // signal can stop the program.
    ChildProcess program("/bin/sh", {"-c", "exec " PM_BINARY_DIR "/bin/resource-proxy <>" + input});
    // Opening the pipe for writing waits until the program's side is open.
    std::ofstream(input) << "anything" << std::endl;
    // Any answer will do, even an error: it shows that the program is reading its input before the
    // signal is sent.
    EXPECT_NE(program.readLine(), "");
    program.signal(SIGTERM);
    EXPECT_EQ(program.wait(), 0);
}

TEST_F(ResourceProxy, RejectsAnUnknownKindOfDatabase) {
    // The error output is joined to the standard output, as the message is expected from readLine.
    // The input is empty, so a program that did start would end as well, but with another exit
    // code.
    ChildProcess program("/bin/sh",
                         {"-c", "PM_DATABASE=sqlite3:db exec " PM_BINARY_DIR "/bin/resource-proxy 2>&1 </dev/null"});
    EXPECT_THAT(program.readLine(), testing::HasSubstr("PM_DATABASE"));
    EXPECT_EQ(program.wait(), 1);
}

} // namespace
