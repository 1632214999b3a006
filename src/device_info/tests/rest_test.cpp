/*
 * Checks how the device, port and topology queries deal with the REST gateway: how they split long
 * id lists, follow pages, and treat failures and malformed JSON. Most tests set a series of
 * answers, call a query and compare both its result and the requests that the server recorded.
 * Setting answers also deletes the recorded requests, so a count starts at the last answerWith().
 * Tests that set none get their answers from the inventory.
 */
#include "common/resource_list.h"
#include "device_info/local/topology_attributes.h"
#include "device_info/lookups.h"
#include "json_helpers/json_utils.h"
#include "neighbours.h"
#include "pm_common/inventory.h"
#include "snmp/pp_snmp.h"
#include "snmp/testing/snmpd.h"
#include "zarvo_cipher/zarvo_cipher.h"
#include "zarvo_sdk/testing/eventually.h"

#include <future>
#include <gmock/gmock.h>

using testing::ElementsAre;
using testing::HasSubstr;
using Ids = std::list<u32>;

namespace {

// A text that can't be parsed fails the test but doesn't stop it, so this can also be used in the
// server's threads.
Json::Value json(const std::string& text) {
    Json::Value value;
    EXPECT_EQ(JsonUtils::ParseToJson(value, text), 0) << text;
    return value;
}

class Rest : public DeviceInfoTest {
protected:
    // Returns these answers in order, and then repeats the last one.
    void answerWith(std::vector<std::string> answers) {
        // The server copies the service for each request, so the position is behind a shared
        // pointer; a plain counter would start at 0 in each copy.
        rest.answerWith([answers, next = std::make_shared<std::size_t>()](const auto&) {
            // With three answers, successive requests get the indexes 0, 1, 2, 2 and so on. An
            // empty text stands for a failing gateway, with status 503 and no body.
            const std::string& answer = answers[std::min((*next)++, answers.size() - 1)];
            return answer.empty() ? std::pair(503, Json::Value()) : std::pair(200, json(answer));
        });
    }
    RestServer& rest = RestServer::instance();
};

// Goes the whole way: the community is stored encrypted in the inventory, and what the query
// returns for it must be accepted by a running SNMP agent.
TEST_F(Rest, SnmpParametersWorkOnTheDevice) {
    const Snmpd agent("rocommunity c0mmunity\nsysObjectID .1.3.6.1.4.1.9\n");
    std::string community;
    ASSERT_EQ(CPMSCommonFunctions::encryptPassword("c0mmunity", community), 0);
    Ids ids;
    for (u32 id = 101; id <= 220; ++id) {
        ids.push_back(id);
        const std::string number = std::to_string(id);
        installation.run("INSERT INTO INV_DEVICE (DEV_ID, DEV_TYPE_ID, DEV_NAME, IP_ADDR) VALUES (" + number +
                         ", 100, 'd', '127.0.0.1'); INSERT INTO INV_SNMP_PARA (DEV_ID, VERSION, PORT, GET_COMMUNITY, "
                         "TIMEOUT, ENGINE_ID) VALUES (" +
                         number + ", 1, " + std::to_string(agent.port()) + ", '" + community + "', 70000, '8000')");
    }
    std::list<stDevSNMPPara> paras;
    ASSERT_EQ(PMSGetDevSNMPPara(ids, paras), 0);
    std::vector<std::size_t> packs;
    for (const auto& request : rest.requests()) packs.push_back(request.body["nativeIds"].size());
    // The 120 ids, 101 to 220, are sent in packs of at most 50. They keep their order, so the last
    // record is that of 220.
    EXPECT_THAT(packs, ElementsAre(50, 50, 20));
    ASSERT_EQ(paras.size(), 120);
    const stDevSNMPPara& last = paras.back();
    EXPECT_EQ(last.id, 220);
    // The timeout has 16 bits, so the stored 70000 becomes 70000 - 65536 = 4464.
    EXPECT_EQ(last.usTimeout, 4464);
    EXPECT_EQ(last.engineId, "");
    EXPECT_FALSE(log.has(community));

    CTarget target(UdpAddress("127.0.0.1", static_cast<u16>(last.iPortNum)));
    target.set_readcommunity(last.strGetCommunity);
    int status = -1;
    PPSnmp session(status);
    Pdu pdu;
    // This is sysObjectID.0, which the agent's configuration above sets.
    pdu += Vb(Oid("1.3.6.1.2.1.1.2.0"));
    EXPECT_EQ(session.get(pdu, target), 0);
    EXPECT_EQ(pdu.get_vb(0).get_printable_value(), "1.3.6.1.4.1.9");
}

TEST_F(Rest, HasTheNamesAndIndexesOfPorts) {
    const std::list<StructResFilter> filters{{6, -1, "NE=13,PORT=2"}, {6, 5, "neid=12,ifname=GE0/0/2"}};
    std::list<StResAttrPair> indexes, none;
    // One answer for each filter, then a failure for the second call. The first filter names the
    // port by its native id. The second gives the NE and the port name, and its answer lists two
    // ports of NE 12, so the name must select index 9 instead of 8.
    answerWith({R"({"objList": [{"resId": "p1", "nativeId": "NE=13,PORT=2", "neNativeId": "NE=13", "name": "GE0/0/2",
                                 "portIndex": 17}]})",
                R"({"objList": [{"resId": "p2", "neNativeId": "NE=12", "name": "GE0/0/1", "portIndex": 8},
                                {"resId": "p3", "neNativeId": "NE=12", "name": "GE0/0/2", "portIndex": 9}]})",
                ""});
    EXPECT_EQ(CLoadResourceCommonInterface::getResourceAttribute(100, "Router", 10, filters, 0, indexes), 0u);
    ASSERT_EQ(indexes.size(), 2u);
    EXPECT_EQ(indexes.front().attrValue, "17");
    EXPECT_EQ(indexes.back().attrValue, "9");
    ASSERT_EQ(rest.requests().size(), 2u);
    EXPECT_THAT(rest.requests().front().url, HasSubstr("%22name%22%3A%22nativeId%22"));
    EXPECT_THAT(rest.requests().back().url, HasSubstr("NE%3D12")) << "many devices have a port with this name";
    EXPECT_NE(CLoadResourceCommonInterface::getResourceAttribute(100, "Router", 10, filters, 1, none), 0u);
    EXPECT_TRUE(none.empty()) << "they are asked for again";
}

TEST_F(Rest, SnmpParametersInMalformedAnswers) {
    std::list<stDevSNMPPara> paras;
    // The repeated id fills three packs, but the second gets status 503 and the third is never
    // sent. Of the four entries in the first answer, two become records. A version that is not a
    // number stays 0, while the port of the same entry is still read.
    answerWith({R"({"objList": [7, null, {"nativeId": "NE=9", "version": "three", "port": 161}, {}]})", "", "{}"});
    EXPECT_EQ(PMSGetDevSNMPPara(Ids(120, 9), paras), 0x39000808);
    EXPECT_EQ(rest.requests().size(), 2) << "it stops at the first failure";
    ASSERT_EQ(paras.size(), 2) << "the first answer is kept";
    EXPECT_EQ(paras.front().id, 9);
    EXPECT_EQ(paras.front().iVersion, 0);
    EXPECT_EQ(paras.front().iPortNum, 161);
    EXPECT_TRUE(log.has("json exception:"));
}

TEST_F(Rest, DeviceByAddress) {
    const struct {
        const char* answer;
        u32 expected; // 0: none
    } cases[] = {
        {R"({"objList": [{"nativeId": "NE=12"}, {"nativeId": "NE=4294967295"}, {}, 3]})", 4294967295},
        {R"({"objList": [{"nativeId": "NE=abc"}]})", 0},
        {R"({"objList": [{"nativeId": "12"}]})", 0},
        {R"({"objList": {}})", 0},
        {R"([{"nativeId": "NE=12"}])", 0},
        {"", 0},
    };
    u32 devId = 0;
    EXPECT_EQ(PMSGetDevIDByDevIP(devId, "127.0.0.1"), 0);
    EXPECT_EQ(devId, 12) << "from the inventory";
    for (const auto& [answer, expected] : cases) {
        SCOPED_TRACE(answer);
        answerWith({answer});
        // Reset for each case, so that the check below also shows that a failed query leaves no id
        // behind. An id counts only as "NE=" and a number, and if several entries have one, the
        // later one is the result here.
        devId = 0;
        EXPECT_EQ(PMSGetDevIDByDevIP(devId, "10.0.0.1"), expected ? 0 : 0x39000801);
        EXPECT_EQ(devId, expected);
    }
}

TEST_F(Rest, TopologyNodesOfAllPages) {
    answerWith({R"({"hasNext": true, "marker": "m 1", "dataList": [
                    {"objId": "NE=123", "parentId": 7, "typeId": "65537", "posX": 5, "posY": "x"},
                    {"objId": "NE=123", "parentId": 8}, {"objId": "S7"}]})",
                R"({"hasNext": false, "marker": "m2", "dataList": [{"objId": "NE=9"}]})"});
    std::map<std::string, SubmapStruct> nodes;
    EXPECT_EQ(PMSGetBulkSubmapInfoFromZarvo({}, nodes), 0);
    // NE=123 is listed twice and the first entry wins, so the submap comes from parent 7 and not
    // 8. The type id has 16 bits: 65537 becomes 1. A position that isn't a number is 0.
    ASSERT_EQ(nodes.size(), 3);
    EXPECT_EQ(nodes["123"].strSubmapId, "S7");
    EXPECT_EQ(nodes["123"].usTypeId, 1);
    EXPECT_EQ(nodes["123"].nPosX, 5);
    EXPECT_EQ(nodes["123"].nPosY, 0);
    ASSERT_EQ(rest.requests().size(), 2);
    // The marker of the first page is percent-encoded and added to an otherwise unchanged URL. The
    // second page has a marker too, but its hasNext is false, which ends the query.
    EXPECT_EQ(rest.requests()[1].url, rest.requests()[0].url + "&marker=m%201");

    // An HTTP failure is returned as its status. Without a usable hasNext and marker there is no
    // further page, which is not an error. In the last case the gateway repeats the marker it was
    // just asked for, which has to be noticed at the second request.
    const struct {
        const char* answer;
        u32 expected;
    } others[] = {
        {"", 503},
        {"null", 0x39000003},
        {"[]", 0},
        {R"({"hasNext": true})", 0},
        {R"({"hasNext": [], "marker": "m"})", 0},
        {R"({"hasNext": true, "marker": "m"})", 0x39000003}, // endless
    };
    for (const auto& [answer, expected] : others) {
        answerWith({answer});
        EXPECT_EQ(PMSGetBulkSubmapInfoFromZarvo({}, nodes), expected) << answer;
        EXPECT_LE(rest.requests().size(), 2);
    }
}

TEST_F(Rest, AServiceThatDoesntRespondIsNotQueriedAgain) {
#ifdef __SANITIZE_THREAD__
    GTEST_SKIP() << "The thread sanitizer doesn't support threads after a fork";
#endif
    std::promise<void> testEnd; // its destructor ends the wait
    // The server records a request before it calls this, so the requests can be counted while its
    // threads still wait here.
    rest.answerWith([end = testEnd.get_future().share()](const auto&) {
        end.wait();
        return std::pair(200, Json::Value());
    });
    const auto ask = [] { // runs in a separate process, because it would affect later tests
        std::string answer;
        int failures = 0;
        // All four questions must fail, but only two may reach the server: after two without an
        // answer, the others fail without being sent.
        for (int question = 0; question < 4; ++question)
            failures += CPMSCommonFunctions::sendUrlbyIR("GET", "/rest/gnldev/", answer, Json::Value(), 1) != 0;
        // The number of failures becomes the exit code. The process ends at once, without
        // destructors or exit handlers, which could wait for threads that a fork doesn't copy.
        std::_Exit(failures);
    };
    EXPECT_EXIT(std::thread(ask).join(), testing::ExitedWithCode(4), ""); // a new thread has a new connection
    eventually([&] { return rest.requests().size() >= 2; });              // the server may read them late
    EXPECT_EQ(rest.requests().size(), 2);
}

TEST_F(Rest, TopologyIsQueriedInBatches) {
    answerWith({R"({"objList": [{"nativeId": "a"}]})", R"({"objList": [{"nativeId": "b", "x": 1}]})", ""});
    StAnswerMap objects;
    const UrlInfo nodes{.className = "nodes", .attributes = "[]"};
    // The 120 ids need three requests, and the third one fails. Its status is returned, but the
    // objects of the first two packs are kept.
    EXPECT_EQ(topology::SplitPackGetAttribFromRss("x", std::list<std::string>(120, "1"), nodes, objects, "in"), 503);
    EXPECT_EQ(rest.requests().size(), 3);
    EXPECT_EQ(objects.size(), 2);
    // Without ids there is nothing to ask, so this succeeds without a request.
    EXPECT_EQ(topology::SplitPackGetAttribFromRss("x", {}, nodes, objects, "in"), 0);
    EXPECT_EQ(rest.requests().size(), 3);

    answerWith({R"({"objList": [{"nativeId": "S1"}]})"});
    std::list<std::string> submaps;
    EXPECT_EQ(PMSGetSubmapIdByDevFromZarvo(42, submaps), 0);
    EXPECT_THAT(submaps, ElementsAre("S1"));
    EXPECT_THAT(rest.requests()[0].url, HasSubstr("/rest/topology/v3/nodes?"));
    EXPECT_THAT(rest.requests()[0].url, HasSubstr("NE%3D42"));
}

TEST_F(Rest, IpInterfacesOfAllPages) {
    answerWith({R"({"currentPage": "1", "totalPageNo": 3, "objList": [{"devid": 7, "iIfIndex": 1, "iIfType": 65538}]})",
                R"({"currentPage": 2, "totalPageNo": 3})",
                R"({"currentPage": "3", "totalPageNo": 3, "objList": [{"devid": 7, "iIfIndex": 2}, {"devid": 9}]})"});
    std::map<u32, std::list<IPIfTab>> interfaces;
    EXPECT_EQ(PMSGetDevIPIfInfoFromZarvo({7, 9}, interfaces), 0);
    // The page numbers arrive as text or as numbers. The second page has no list, which must not
    // end the query, because the third one still has interfaces: NE 7 gets one from page 1 and one
    // from page 3.
    ASSERT_EQ(rest.requests().size(), 3);
    EXPECT_EQ(rest.requests()[2].body, json(R"({"devIds": [7, 9], "pageSize": 200, "pageNo": 3})"));
    ASSERT_EQ(interfaces[7].size(), 2);
    // The type is cut to 16 bits: 65538 - 65536 = 2.
    EXPECT_EQ(interfaces[7].front().uIfType, 2);
    EXPECT_EQ(interfaces[7].back().iIfIndex, 2);

    answerWith({R"({"currentPage": "0", "totalPageNo": 0, "objList": []})"});
    EXPECT_EQ(PMSGetDevIPIfInfoFromZarvo({8}, interfaces), 0) << "it has none";
    answerWith({R"({"currentPage": "1", "totalPageNo": 3})"}); // endless
    // The answer to the request for page 2 is page 1 again. Asking on would never reach page 3, so
    // the query gives up after two requests.
    EXPECT_EQ(PMSGetDevIPIfInfoFromZarvo({7}, interfaces), 0x39000003);
    EXPECT_EQ(rest.requests().size(), 2);
}

} // namespace
