/*
 * Checks queries for inventory objects, from the conditions in a UrlInfo to the answers of the
 * REST paths behind them. Requests don't leave the process: the fixture installs `noted` as the
 * local service, which records each path and passes the request on to inventory::answer, which
 * reads the test database. Tests can therefore check both the objects found and the number of
 * requests sent. Two tests go further and make the service fail or send pages without an end.
 */
#include "pm_common/inventory.h"

#include "common/resource_list.h"
#include "common/result_codes.h"
#include "http_forwarder/http_forwarder.h"
#include "installation.h"

#include <gmock/gmock.h>
#include <json/value.h>

using namespace CPMSCommonFunctions;
using testing::ElementsAre;
using testing::Pair;

namespace {

// The service is global and the recorded requests are static, so both outlive a test. The
// constructor sets them up again, and the destructor puts the usual service back.
class Inventory : public testing::Test {
protected:
    Inventory() {
        // The ports differ just enough for the conditions: the name of p3 is in lower case, p2 has
        // a description, p3 belongs to another device and has no neNativeId, and the port indexes
        // 9, 17 and 100 sort differently as text and as numbers.
        installation.run(R"(
INSERT INTO INV_OBJECT (OBJ_CLASS, RES_ID, DEV_ID, ATTRIBUTES) VALUES
  ('FixedNetworkLTP', 'p1', 12, '{"name": "GE0/0/1", "portIndex": 17, "neNativeId": "NE=12", "IP.addrv4": "192.0.2.1/24"}'),
  ('FixedNetworkLTP', 'p2', 12, '{"name": "GE0/0/2", "portIndex": 9, "neNativeId": "NE=12", "description": "to Ulm"}'),
  ('FixedNetworkLTP', 'p3', 13, '{"name": "ge0/0/1", "portIndex": 100, "operateState": 1, "IP.asNumber": 65001}'))");
        requests.clear();
        NETP::SetLocalService(noted);
    }
    ~Inventory() override { NETP::SetLocalService(inventory::answer); }

    static std::pair<int, Json::Value> noted(const std::string& method, const std::string& path,
                                             const Json::Value& body) {
        requests.push_back(path);
        // With `failing` set, the second request since the last clearing gets status 503, while
        // the first and later ones are answered normally.
        return failing && requests.size() == 2 ? std::pair(503, Json::Value()) : inventory::answer(method, path, body);
    }
    static std::list<std::string> keys(const StAnswerMap& answer) {
        std::list<std::string> all;
        for (const auto& [key, attributes] : answer) all.push_back(key);
        return all;
    }
    void addPorts(int count) const {
        std::string rows;
        // Numbers start at 10000 so that all IDs have the same length, and their order as text is
        // that of the numbers.
        for (int i = 0; i < count; ++i) {
            const std::string id = std::to_string(10000 + i);
            rows += (i ? ", " : "") + ("('IGPLink', 'L" + id + "', 0, '{\"nativeId\": \"" + id + "\"}')");
        }
        installation.run("INSERT INTO INV_OBJECT (OBJ_CLASS, RES_ID, DEV_ID, ATTRIBUTES) VALUES " + rows);
    }

    const PmInstallation installation;
    inline static std::vector<std::string> requests;
    inline static bool failing = false;
};

} // namespace

TEST_F(Inventory, Conditions) {
    // As text, "9" would be greater than "17" and "100" less, so the port index cases fail unless
    // numbers are compared. Names are compared with their case: "not contain GE" finds p3. A
    // double underscore in an attribute stands for a dot. The unknown operator "like" finds
    // nothing but isn't an error.
    const struct {
        const char *attribute, *op, *value;
        std::list<std::string> found;
    } cases[] = {
        {"name", "equal", "GE0/0/1", {"p1"}},
        {"name", "not equal", "GE0/0/1", {"p2", "p3"}},
        {"name", "contain", "0/0/1", {"p1", "p3"}},
        {"name", "not contain", "GE", {"p3"}},
        {"portIndex", "greater than", "17", {"p3"}}, // as numbers
        {"portIndex", "not less than", "17", {"p1", "p3"}},
        {"portIndex", "less than", "17", {"p2"}},
        {"portIndex", "not greater than", "17", {"p1", "p2"}},
        {"description", "is null", "", {"p1", "p3"}},
        {"description", "not null", "", {"p2"}},
        {"IP__addrv4", "equal", "192.0.2.1/24", {"p1"}},
        {"IP__asnumber", "equal", "65001", {"p3"}}, // the attribute is "IP.asNumber"
        {"operateState", "equal", "RSSSTATUS_DOWN", {"p3"}},
        {"id", "equal", "p2", {"p2"}},
        {"name", "like", "%", {}},
    };
    for (const auto& c : cases) {
        UrlInfo info{.className = "FixedNetworkLTP", .attributes = R"(["name", "IP__addrv4"])"};
        info.insert(c.op, c.attribute, c.value, "and");
        StAnswerMap answer;
        // Filled beforehand to show that the call clears it when there is no further page.
        std::string next = "x";
        EXPECT_EQ(GetAttribFromRSS(info, answer, "0", next), 0u);
        EXPECT_EQ(keys(answer), c.found) << c.attribute << " " << c.op << " " << c.value;
        EXPECT_EQ(next, "");
    }

    UrlInfo both{.className = "FixedNetworkLTP", .attributes = R"(["name", "IP__addrv4"])"};
    // The first condition fits p1 and p3, the second p1 and p2, so p1 remains.
    both.insert("contain", "name", "0/0/1", "and");
    both.insert("equal", "neNativeId", "NE=12", "and");
    std::string next;
    // An object that is already in the answer is kept as it is: the attributes found for p1 are
    // not added to it.
    StAnswerMap answer{{"p1", {{"kept", "1"}}}};
    EXPECT_EQ(GetAttribFromRSS(both, answer, "0", next), 0u);
    EXPECT_THAT(answer, ElementsAre(Pair("p1", ElementsAre(Pair("kept", "1")))));
    answer.clear();
    EXPECT_EQ(GetAttribFromRSS(both, answer, "0", next), 0u);
    // Attributes come back under their real names, with a dot. The two IDs are added without being
    // requested.
    EXPECT_THAT(answer, ElementsAre(Pair("p1", ElementsAre(Pair("IP.addrv4", "192.0.2.1/24"), Pair("name", "GE0/0/1"),
                                                           Pair("objId", "p1"), Pair("resId", "p1")))));
}

TEST_F(Inventory, ConditionsAreCombinedFromLeftToRight) {
    // The conditions alone find {p1, p2}, {p1, p3} and {p3}. For "or", "and" the first two give
    // all three ports, and the third leaves p3. If "and" were applied first, as in SQL, the result
    // would be all three. The operator belongs to the condition that it precedes.
    const struct {
        const char *second, *third;
        std::list<std::string> found;
    } cases[] = {
        {"and", "and", {}},
        {"and", "or", {"p1", "p3"}},
        {"or", "and", {"p3"}},
        {"or", "or", {"p1", "p2", "p3"}},
    };
    for (const auto& c : cases) {
        UrlInfo info{.className = "FixedNetworkLTP", .attributes = R"(["name"])"};
        info.insert("equal", "neNativeId", "NE=12", "and");
        info.insert("contain", "name", "0/0/1", c.second);
        info.insert("equal", "portIndex", "100", c.third);
        StAnswerMap answer;
        std::string next;
        EXPECT_EQ(GetAttribFromRSS(info, answer, "0", next), 0u);
        EXPECT_EQ(keys(answer), c.found) << c.second << " " << c.third;
    }
}

TEST_F(Inventory, EndlessPages) {
    NETP::SetLocalService([](const std::string&, const std::string& path, const Json::Value&) {
        requests.push_back(path);
        Json::Value page;
        page["isTruncated"] = 1;
        // The markers alternate between a and b. The answer to "b" names "a" again, which was
        // already requested, so the loop is recognized and the call fails.
        page["marker"] = path.ends_with("=a") ? "b" : "a";
        return std::pair(200, page);
    });
    StAnswerMap answer;
    EXPECT_EQ(SplitPackGetAttribFromRss("name", {}, {.className = "IGPLink"}, answer, "not in"), rc::Failed);
    EXPECT_EQ(requests.size(), 3u); // "0", "a", "b"

    // Static so that the lambda can use it without a capture.
    static int pages;
    pages = 0;
    NETP::SetLocalService([](const std::string&, const std::string&, const Json::Value&) {
        Json::Value page;
        // Here every marker is new, so looking for repeated ones doesn't help. The pages would end
        // at the 20,000th, and the call has to give up before that.
        page["isTruncated"] = ++pages < 20000;
        page["marker"] = std::to_string(pages);
        return std::pair(200, page);
    });
    EXPECT_EQ(SplitPackGetAttribFromRss("name", {}, {.className = "IGPLink"}, answer, "not in"), rc::Failed);
}

TEST_F(Inventory, BatchesAndPages) {
    addPorts(2300);
    std::list<std::string> values;
    // The names of the first 120 of the 2300 links.
    for (int i = 0; i < 120; ++i) values.push_back(std::to_string(10000 + i));
    const UrlInfo links{.className = "IGPLink", .attributes = R"(["resId"])"};

    StAnswerMap answer;
    EXPECT_EQ(SplitPackGetAttribFromRss("nativeId", values, links, answer, "in"), 0u);
    EXPECT_EQ(answer.size(), 120u);
    // The values are sent in batches of 50, so 120 of them need three requests: 50, 50 and 20.
    EXPECT_EQ(requests.size(), 3u);

    answer.clear();
    requests.clear();
    // This condition can't be split like "in", because each batch would return the objects
    // excluded by the others. The 2180 remaining links arrive in pages of 1000, 1000 and 180.
    EXPECT_EQ(SplitPackGetAttribFromRss("nativeId", values, links, answer, "not in"), 0u);
    EXPECT_EQ(answer.size(), 2180u);
    EXPECT_EQ(answer.begin()->first, "L10120");
    EXPECT_EQ(requests.size(), 3u); // pages of a thousand

    answer.clear();
    requests.clear();
    // No object can be in an empty list, so the call succeeds without a request.
    EXPECT_EQ(SplitPackGetAttribFromRss("nativeId", {}, links, answer, "in"), 0u);
    EXPECT_TRUE(answer.empty() && requests.empty());

    failing = true; // the second batch fails: the objects of the first are kept, and the third isn't requested
    EXPECT_EQ(SplitPackGetAttribFromRss("nativeId", values, links, answer, "in"), 503u);
    // Reset before the checks, since the flag is static and would otherwise affect later requests.
    failing = false;
    EXPECT_EQ(answer.size(), 50u);
    EXPECT_EQ(requests.size(), 2u);
}

TEST_F(Inventory, Devices) {
    installation.run(
        "INSERT INTO INV_DEVICE (DEV_ID, DEV_TYPE_ID, DEV_NAME, IP_ADDR) VALUES (7, 100, 'NE-7', '10.0.0.7')");
    Json::Value answer;
    const std::string byAddress = enodeURIParams(
        R"([{"complex":null,"logOp":"and","simple":{"caseSensitive":true,"name":"ipAddress","operator":"equal","value":"10.0.0.7"}}])");
    EXPECT_EQ(sendUrlbyIR("GET",
                          "/rest/resource/v1/networkelements/instances?conditions=" + byAddress +
                              "&limit=1000&content-selector=" + enodeURIParams(R"(["nativeId"])"),
                          answer, Json::Value(), 60),
              0);
    ASSERT_EQ(answer["objList"].size(), 1u);
    // The device ID 7 appears as "NE=7" in this interface.
    EXPECT_EQ(answer["objList"][0]["nativeId"], "NE=7");

    // Raw JSON with a line feed at the end. It requests a list without a wrapper.
    EXPECT_EQ(
        sendUrlbyIR(
            "GET",
            "/rest/resource/v3/instances/objects/SYS_NetworkDevice?condition="
            R"({"condition":{"logOp":"or","simple":[{"caseSensitive":true,"name":"logicID","operator":"in","value":[7,4294967295,9]}]}})"
            "\n",
            answer, Json::Value(), 60),
        0);
    // Here the answer is the array itself, not an object with an "objList".
    ASSERT_TRUE(answer.isArray());
    // Device 9 doesn't exist and is left out without an error. The order isn't that of the
    // request: 4294967295 comes before 7.
    ASSERT_EQ(answer.size(), 2u);
    EXPECT_EQ(answer[0]["logicID"].asUInt(), 4294967295u);
    EXPECT_EQ(answer[0]["IP.asNumber"].asUInt(), 65001u);
    EXPECT_EQ(answer[1]["detailDevType"].asInt(), 100);

    Json::Value body;
    body["devIds"].append(12);
    EXPECT_EQ(sendUrlbyIR("POST", "/rest/gnldev/v1/devipifinfo/instances", answer, body, 60), 0);
    ASSERT_EQ(answer["objList"].size(), 1u);
    EXPECT_EQ(answer["objList"][0]["szIfIPMask"], "255.255.255.0");
    EXPECT_EQ(answer["objList"][0]["iIfIndex"], 17);

    EXPECT_EQ(sendUrlbyIR("PUT", "/rest/fault/v1/alarms", answer, Json::arrayValue, 60), 0);
    // The result is 0 on success and the HTTP status otherwise. The answer of the previous request
    // is cleared, so it can't be mistaken for a new one.
    EXPECT_EQ(sendUrlbyIR("GET", "/rest/elsewhere", answer, Json::Value(), 60), 404);
    EXPECT_TRUE(answer.isNull());
    // Last, because the devices can't be read afterwards. A failing database appears as status
    // 500.
    installation.run("ALTER TABLE INV_DEVICE RENAME TO INV_DEVICE_GONE");
    EXPECT_EQ(sendUrlbyIR("GET", "/rest/resource/v1/networkelements/instances", answer, Json::Value(), 60), 500);
}

TEST_F(Inventory, NamesAndIndexesOfResources) {
    // A resource is given either by its ID or by its device and interface name. The third one
    // doesn't exist.
    const std::list<StructResFilter> filters{
        {6, -1, "p1"}, {6, 5, "neid=12,ifname=GE0/0/2"}, {6, 5, "neid=12,ifname=GE9"}};
    std::list<StResAttrPair> pairs;
    EXPECT_EQ(CLoadResourceCommonInterface::getResourceAttribute(100, "Router", 10, filters, 0, pairs), 0u);
    // The missing resource is skipped, and the call still succeeds.
    ASSERT_EQ(pairs.size(), 2u);
    EXPECT_EQ(pairs.front().attrValue, "17");
    // The ID is returned in the form used by the filter, not as "p2", so the caller can match
    // results to its filters.
    EXPECT_EQ(pairs.back().resId, "neid=12,ifname=GE0/0/2");
    EXPECT_EQ(pairs.back().attrValue, "9");
    pairs.clear();
    // The argument before the result selects what is returned: 0 gave the port index, 1 gives the
    // name.
    EXPECT_EQ(CLoadResourceCommonInterface::getResourceAttribute(100, "Router", 10, filters, 1, pairs), 0u);
    EXPECT_EQ(pairs.front().attrValue, "GE0/0/1");

    std::list<_StResIdNamePair> found;
    // All attributes of a set must fit the same port. The second set takes its index from p1 and
    // its name from p2, so it finds nothing.
    EXPECT_EQ(
        CLoadResourceCommonInterface::getResIdbyIndex(
            10, 12, {{{"portIndex", "9"}, {"name", "GE0/0/2"}}, {{"portIndex", "17"}, {"name", "GE0/0/2"}}}, found),
        0);
    ASSERT_EQ(found.size(), 1u);
    EXPECT_EQ(found.front().strResID, "p2");
}
