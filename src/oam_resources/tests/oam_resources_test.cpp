#include "common/resource_list_plugin.h"
#include "common/result_codes.h"
#include "dbgate/testing/installation.h"
#include "messages/commands.h"
#include "messages/qpmsoam.h"
#include "outside-services/stand_ins/stand_ins.h"
#include "pm_common/inventory.h"
#include "tracelog/log_capture.h"
#include "zarvo_taskmgr/task.h"

#include <gmock/gmock.h>

#include <atomic>
#include <mutex>
#include <thread>

using namespace qinvPMSOAM;
using namespace qPMSOAM;

namespace {

constexpr u16 kAdapter = 4031;

std::string shown(const std::list<StResAttrPair>& pairs) {
    std::string text;
    for (const auto& [resId, value] : pairs) text += resId + "=" + value + " ";
    return text;
}
std::string shown(const std::list<stResourceKeyInfo>& resources) {
    std::string text;
    for (const auto& resource : resources) {
        text += std::to_string(resource.devId) + " " + resource.resId + ":";
        for (const auto& [key, value] : resource.lstExtAttr) text += " " + key + "=" + value;
        text += "\n";
    }
    return text;
}

struct OamResources : testing::Test {
    OamResources() {
        installation.run(R"(INSERT INTO INV_OBJECT (OBJ_CLASS, RES_ID, DEV_ID, ATTRIBUTES) VALUES
  ('OAMFlow', 'f1', 12, '{"FLOW_ACH_ID": 3, "FLOW_DEST_IF_RES_ID": "NE=13,PORT=1", "FLOW_INSTANCE_ID": 12,
    "FLOW_SRC_IF_RES_ID": "PORT=1", "SOURCE_TEST_ID": "t"}'),
  ('OAMFlow', 'f2', 13, '{"FLOW_INSTANCE_ID": 7}'), ('OAMFlow', 'f3', 13, '{"OTHER": 1}'))");
    }
    ~OamResources() override { ZarvoAppMgr::Destroy(); }
    const TestInstallation installation;
};

TEST_F(OamResources, FromTheInstalledFlows) {
    const StandIns outside;
    const LogCapture log;
    const std::string items = "FLOW_ACH_ID=3 FLOW_DEST_IF_RES_ID=NE=13,PORT=1",
                      more = " FLOW_INSTANCE_ID=12 FLOW_SRC_IF_RES_ID=PORT=1", last = " SOURCE_TEST_ID=t\n";
    const std::string withNes = items + " DESTINATION_NE_ID=13" + more + " SRC_DEV_ID=" + last;

    std::list<stResourceKeyInfo> flows;
    EXPECT_EQ(getResListByResType(1, {{7200, 1}}, {}, flows), 0u);
    EXPECT_EQ(shown(flows), "12 f1: " + items + more + last + "13 f2: FLOW_INSTANCE_ID=7\n13 f3: OTHER=1\n");
    EXPECT_EQ(flows.front().tdtName, "OAM");
    EXPECT_EQ(flows.front().mainType, 7200);
    flows.clear();
    EXPECT_EQ(getResListByNeID(1, {{7200, 1}}, 12, flows), 0u);
    EXPECT_EQ(shown(flows), "12 f1: " + withNes);
    flows.clear();
    EXPECT_EQ(getResListByNeIDList(1, {{7200, 1}, {7200, 2}}, {13}, {{"a", "b"}}, flows), 0u);
    EXPECT_EQ(flows.size(), 4u);
    flows.clear();
    EXPECT_EQ(getResListByResID(1, {{7200, 1, "f1"}}, flows), 0u);
    EXPECT_EQ(shown(flows), "0 f1: " + withNes);

    std::list<StResAttrPair> pairs;
    const std::list<StructResFilter> all{{7200, 1, "f1"}, {7200, 1, "f2"}, {7200, 1, "f3"}};
    EXPECT_EQ(getResourceAttribute(1, all, 0, pairs), 0u);
    EXPECT_EQ(shown(pairs), "f1=12.3 DESTINATION_NE_ID=13 SRC_DEV_ID= SOURCE_TEST_ID=t f2=7. f3=. ");
    pairs.clear();
    EXPECT_EQ(getResourceAttribute(1, all, 1, pairs), 0u);
    EXPECT_EQ(shown(pairs), "f1=12 f2=7 ");
    pairs.clear();
    EXPECT_EQ(getResourceAttribute(1, all, 2, pairs), 0u);
    EXPECT_EQ(shown(pairs), "");
    EXPECT_EQ(CLoadResourceCommonInterface::getResourceAttribute(0, "OAM", 1, all, 1, pairs), 0u);
    EXPECT_EQ(shown(pairs), "f1=12 f2=7 ") << "as the service opens the plug-in";

    std::list<StructNeInfo> nes;
    EXPECT_EQ(getCollectSideNEList(1, {}, nes), 0u);
    ASSERT_EQ(nes.size(), 1u);
    EXPECT_EQ(nes.front().neId, 12);

    for (const char* call : {"getResourceAttribute", "getResListByResId", "getResListByNeID", "getResListByNeIdList",
                             "getResListByResType", "getCollectSideNELIst"})
        EXPECT_TRUE(log.has(std::string("PROXY_INTERFACE ") + call + " called for")) << call;
}

TEST_F(OamResources, BatchesAndFilters) {
    std::mutex lock;
    std::vector<QAsnGetOAMResDetailReq> detailRequests;
    std::vector<QAsnGetOAMResourceLstReq> listRequests;
    const auto copyOf = [&](const auto& requests) {
        const std::lock_guard guard(lock);
        return requests;
    };
    const StandIns adapter({
        {kAdapter, cmd::GetOAMDetails,
         [&](const CmdMSG& message) -> std::optional<std::string> {
             const std::lock_guard guard(lock);
             AsnDecode(detailRequests.emplace_back(), message.body);
             return detailRequests.size() == 1 ? "nonsense" : AsnType(QAsnGetOAMResDetailRsp{}).encoded();
         }},
        {kAdapter, cmd::GetOAMResources,
         [&](const CmdMSG& message) -> std::optional<std::string> {
             EXPECT_EQ(message.header.dstTaskMgrId, 11);
             const std::lock_guard guard(lock);
             AsnDecode(listRequests.emplace_back(), message.body);
             const auto subType = listRequests.back().resType.subType;
             QAsnGetOAMResourceLstRsp response;
             response.flowResourceLst.Append().resID = "f" + std::to_string(subType);
             response.errMsg.errorCode = 5; // ignored if the list can be decoded
             return subType == 2 ? "nonsense" : AsnType(response).encoded();
         }},
    });
    std::list<stResourceKeyInfo> flows;
    std::list<StructResFilter> many;
    for (int i = 0; i < 450; ++i) many.push_back({7200, i, std::to_string(i)});
    EXPECT_EQ(getResListByResID(1, many, flows), rc::DecodeFailed) << "the first request";
    const auto details = copyOf(detailRequests);
    ASSERT_EQ(details.size(), 3u);
    EXPECT_EQ(details[1].resIDLst.size(), 200u);
    EXPECT_EQ(details[2].resIDLst.size(), 50u);
    EXPECT_EQ(details[2].resIDLst.back(), "449");
    EXPECT_EQ(details[2].resType.mainType, 7200);

    EXPECT_EQ(getResListByResType(9, {{7200, 1}, {7200, 2}, {7200, 3}}, {{"key", "value"}}, flows), rc::DecodeFailed);
    EXPECT_EQ(shown(flows), "0 f1:\n");
    auto lists = copyOf(listRequests);
    ASSERT_EQ(lists.size(), 2u);
    EXPECT_EQ(lists[0].userID, 9);
    EXPECT_FALSE(lists[0].filterNELst);
    EXPECT_EQ(lists[0].filterAtrrLst->front().strValue, "value");
    EXPECT_EQ(getResListByNeIDList(9, {{7200, 1}}, {}, {}, flows), 0u);
    lists = copyOf(listRequests);
    EXPECT_TRUE(lists.back().filterNELst && lists.back().filterNELst->empty());
    EXPECT_EQ(getResListByResID(1, {}, flows) + getResListByResType(1, {}, {}, flows), 0u);
    EXPECT_EQ(copyOf(detailRequests).size() + copyOf(listRequests).size(), 6u) << "empty queries send no request";
}

TEST_F(OamResources, WithoutAnAdapter) {
    std::list<stResourceKeyInfo> flows;
    EXPECT_EQ(getResListByResType(1, {{7200, 1}}, {}, flows), rc::SendFailed);
}

TEST_F(OamResources, EachThreadGetsItsOwnResponse) {
    const StandIns adapter({{kAdapter, cmd::GetOAMResources,
                             answers<QAsnGetOAMResourceLstReq>([](const QAsnGetOAMResourceLstReq& request) {
                                 QAsnGetOAMResourceLstRsp response;
                                 response.flowResourceLst.Append().resID = std::to_string(request.resType.subType);
                                 return response;
                             })}});
    std::atomic<int> right = 0;
    std::vector<std::jthread> threads;
    for (int i = 0; i < 8; ++i)
        threads.emplace_back([&, i] {
            std::list<stResourceKeyInfo> flows;
            if (getResListByResType(1, {{7200, i}}, {}, flows) == 0 && flows.front().resId == std::to_string(i))
                ++right;
        });
    threads.clear();
    EXPECT_EQ(right, 8);
}

} // namespace
