// The menus that are filled by the managers of network elements.
#include "common/resource_list_plugin.h"
#include "common/result_codes.h"
#include "messages/commands.h"
#include "messages/qpmsoam.h"
#include "network.h"
#include "outside-services/stand_ins/stand_ins.h"
#include "zarvo_taskmgr/task.h"

#include <gmock/gmock.h>
#include <mutex>

namespace {

using testing::ElementsAre;

// Fixture for the menu functions. The destructor body runs before the members are destroyed, so
// ZarvoAppMgr is torn down while network still exists. Calls within one test write to the same
// menu, which lets a test check what a failed call leaves behind.
struct Menus : testing::Test {
    ~Menus() override { ZarvoAppMgr::Destroy(); }
    const Network network;
    StructMibParamMenu menu;
};

TEST_F(Menus, FromTheInstalledEndPoints) {
    const StandIns outside;
    // NE 13, the second parameter, has the local end point on this interface, with mepID 8. NE 12
    // has the matching record with ifLocal FALSE, and its ID is what the menu offers.
    EXPECT_EQ(getRmepFun(0, "", {"12", "13", "", "", "GE0/0/1"}, menu), 0u);
    EXPECT_EQ(menu.strMenuName, "Select Remote MEP");
    EXPECT_THAT(menu.lstMenuText, ElementsAre("RMEP_ID"));
    EXPECT_THAT(menu.lstItem, ElementsAre(ElementsAre("8")));

    EXPECT_EQ(getMAFun(0, "", {"13", "GE0/0/1"}, menu), 0u);
    EXPECT_THAT(menu.lstMenuText, ElementsAre("MD_NAME", "MA_NAME"));
    EXPECT_THAT(menu.lstItem, ElementsAre(ElementsAre("md", "ma")));
    // NE 14 has no MEP record. That counts as success with an empty list, not as a failure.
    EXPECT_EQ(getMAFun(0, "", {"14", "GE0/0/1"}, menu), 0u);
    EXPECT_THAT(menu.lstItem, testing::IsEmpty());
}

TEST_F(Menus, RequestsAndFailures) {
    using namespace qPMSOAM;
    std::mutex lock;
    std::vector<QAsnOAMInfoReq> requests;
    // Hands over the requests recorded so far and leaves the vector empty, so each check sees just
    // those sent since the previous call. Handler and test both take the lock around the vector.
    const auto takeRequests = [&] {
        const std::lock_guard guard(lock);
        return std::exchange(requests, {});
    };
    const StandIns manager({{126, cmd::GetOAMInfo, answers<QAsnOAMInfoReq>([&](const QAsnOAMInfoReq& request) {
                                 const std::lock_guard guard(lock);
                                 requests.push_back(request);
                                 QAsnOAMInfoRsp response;
                                 // The entry below is attached even to this failure, so the result
                                 // code alone must make the call fail.
                                 if (request.iNeID == 14) response.oResult.result = 77;
                                 response.oamInfoList.Append() = {{{.name = "mdName", .value = "md"},
                                                                   {.name = "vlanID", .value = "9"},
                                                                   {.name = "mepID", .value = "8"}}};
                                 return response;
                             })}});
    EXPECT_EQ(getRmepFun(0, "", {"12", "13", "", "", "GE0/0/1"}, menu), 0u);
    EXPECT_THAT(menu.lstItem, ElementsAre(ElementsAre("8")));
    // The order matters: NE 13 is asked for the end point on the interface first, because the
    // mdName and mepID it returns become filters in the request to NE 12.
    const auto asked = takeRequests();
    ASSERT_EQ(asked.size(), 2u);
    EXPECT_EQ(asked[0].iNeID, 13);
    EXPECT_THAT(asked[0].oamFiltList.front(), ElementsAre(qcommon::QAsnNameAndValueString{{}, "ifName", "GE0/0/1"},
                                                          qcommon::QAsnNameAndValueString{{}, "ifLocal", "TRUE"}));
    EXPECT_EQ(asked[1].iNeID, 12);
    EXPECT_THAT(asked[1].oamFiltList.front(), ElementsAre(qcommon::QAsnNameAndValueString{{}, "ifLocal", "FALSE"},
                                                          qcommon::QAsnNameAndValueString{{}, "mdName", "md"},
                                                          qcommon::QAsnNameAndValueString{{}, "mepID", "8"}));

    EXPECT_EQ(getRmepFun(0, "", {"14", "13", "", "", "GE0/0/1"}, menu), 77u);
    EXPECT_EQ(getMAFun(0, "", {"14", "GE0/0/1"}, menu), 77u);
    // Drops the requests of the two failing calls, so that the check for emptiness below covers
    // only the calls with too few parameters.
    takeRequests();
    EXPECT_EQ(getRmepFun(0, "", {"12", "13", "", ""}, menu), RES_PROXY_ERR_INVALID_PARAM);
    EXPECT_EQ(getMAFun(0, "", {"12"}, menu), RES_PROXY_ERR_INVALID_PARAM);
    EXPECT_TRUE(takeRequests().empty());
    EXPECT_THAT(menu.lstItem, ElementsAre(ElementsAre("8"))) << "unchanged after a failure";
}

// The parameters are complete here, so the error comes from sending and not from their validation.
TEST_F(Menus, WithoutAManager) { EXPECT_EQ(getMAFun(0, "", {"12", "GE0/0/1"}, menu), rc::SendFailed); }

} // namespace
