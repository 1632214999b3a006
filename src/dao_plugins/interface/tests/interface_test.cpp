#include "dao_plugins/interface/pms_interface_for_dbgate.h"
#include "dbgate/dbgate.h"
#include "dbgate/testing/installation.h"
#include "tracelog/log_capture.h"

#include <gmock/gmock.h>

using testing::ElementsAre;

namespace {

// Every process does this during its first connection.
TEST(DatabaseName, comesFromTheEnvironment) {
    for (const auto& [name, expected] : {std::pair("PMSDB_2", "PMSDB_2"), {"", "PMSDB"}, {nullptr, "PMSDB"}}) {
        name ? setenv("PMS_DB_NAME", name, 1) : unsetenv("PMS_DB_NAME");
        const TestInstallation installation;
        EXPECT_EQ(dao::DefaultDBName(), expected);
        EXPECT_EQ(installation.value("SELECT count(*) FROM {PMSDBName}.PMS_RESOURCE"), "1");
    }
}

std::vector<std::string> textsOf(const LogCapture& log) {
    std::vector<std::string> texts;
    for (const LogLine& line : log.lines()) texts.push_back(line.text);
    return texts;
}

TEST(ProductInterface, addsTheNameToTheMap) {
    auto* const product = GetProductInterfaceForDBGATE();
    ASSERT_TRUE(product);
    EXPECT_EQ(GetProductInterfaceForDBGATE(), product);
    std::map<std::string, refl::CValue> config{{"defaultDBName", "OTHER"}};
    const LogCapture log;
    setenv("PMS_DB_NAME", "", 1);
    EXPECT_EQ(product->GetDBConfigMap(config), 1);
    EXPECT_EQ(config["defaultDBName"].AsString(), "");
    setenv("PMS_DB_NAME", "PMSDB_2", 1);
    EXPECT_EQ(product->GetDBConfigMap(config), 1);
    EXPECT_EQ(config["defaultDBName"].AsString(), "PMSDB_2");
    unsetenv("PMS_DB_NAME");
    EXPECT_EQ(product->GetDBConfigMap(config), 1);
    EXPECT_EQ(config["defaultDBName"].AsString(), "PMSDB");
    EXPECT_THAT(textsOf(log), ElementsAre("Get DB Name:", "", "Get DB Name:PMSDB_2", "PMSDB_2", "PMSDB"));
}

TEST(ProductInterface, logsThatThereIsNoHostProduct) {
    PMSInterfaceForDbgate product(nullptr);
    const LogCapture log;
    std::map<std::string, refl::CValue> config;
    std::string text;
    product.LogWarning("lost");
    EXPECT_EQ(product.ToTEERRCODE(1), -1);
    EXPECT_EQ(product.GetDBTypeName("PMSDB", text), 0);
    EXPECT_EQ(product.GetDBConfigMap(config), 0);
    EXPECT_TRUE(config.empty());
    EXPECT_THAT(textsOf(log), ElementsAre("LogWarning:m_pIf is null", "ToTEERRCODE:m_pIf is null",
                                          "GetDBTypeName:m_pIf is null", "GetDBConfigMap:m_pIf is null"));
}

} // namespace
