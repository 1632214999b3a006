// An inventory that fails, sends invalid or endless data, or is unavailable; and failures of the database.
#include "common/resource_list_plugin.h"
#include "common/result_codes.h"
#include "http_forwarder/http_forwarder.h"
#include "network.h"
#include "pm_common/inventory.h"

#include <gmock/gmock.h>
#include <json/value.h>

namespace {

constexpr int kAdmin = 1, kIP = 7340552, kIGP = 7340582;

// Counts the requests that reach the faulty services below. It is global because those are plain
// functions without state of their own.
int g_requests;

struct Faults : testing::Test {
    Faults() { g_requests = 0; }
    // The service is set for the whole process, so without this the next test would still talk to
    // the faulty one.
    ~Faults() override { NETP::SetLocalService(inventory::answer); }
    const Network network;
};

std::pair<int, Json::Value> broken(const std::string&, const std::string&, const Json::Value&) {
    ++g_requests;
    return {503, Json::Value()};
}

std::pair<int, Json::Value> empty(const std::string&, const std::string&, const Json::Value&) {
    ++g_requests;
    return {200, Json::Value()}; // no body, so no JSON
}

// Valid JSON with wrong types throughout: arrays where ids belong, a number among the objects, a
// text as the truncation flag and an object as the marker. It does not count its requests, so the
// limit of 0 in the table holds for it.
std::pair<int, Json::Value> oddRecords(const std::string&, const std::string&, const Json::Value&) {
    Json::Value page;
    for (const char* member : {"resId", "nativeId", "refAEndNE", "aEndME"})
        page["objList"][0][member] = Json::arrayValue;
    page["objList"].append(5);
    page["isTruncated"] = "perhaps";
    page["marker"] = Json::objectValue;
    return {200, page};
}

// Answers with real records but always claims that more follow under the same marker. A reader
// that trusts this would never stop.
std::pair<int, Json::Value> samePageAgain(const std::string& method, const std::string& path, const Json::Value& body) {
    ++g_requests;
    auto [status, page] = inventory::answer(method, path, body);
    page["isTruncated"] = true;
    page["marker"] = "again";
    return {status, page};
}

TEST_F(Faults, ReturnACode) {
    // Each fault must give the same code from all the questions below. Only the odd records are
    // expected to succeed, with code 0; what they leave in the list is not checked.
    const struct {
        const char* name;
        NETP::LocalService service;
        u64 code;
        int mostRequests;
    } cases[] = {
        {"an error", broken, 503, 1},
        {"no JSON", empty, rc::DecodeFailed, 1},
        {"odd records", oddRecords, 0, 0},
        {"the same page again", samePageAgain, rc::Failed, 20},
        {"unavailable", nullptr, rc::SendFailed, 0},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        NETP::SetLocalService(c.service);
        std::list<stResourceKeyInfo> found;
        std::string next;
        int total = 0;
        // One question for each way into the inventory: by type for IP and IGP links, by id, by
        // native id, for members and for unmonitored links.
        const std::function<u64()> questions[] = {
            [&] {
                return getResListByResType(kAdmin, {{kIP, 204}}, {}, found);
            },
            [&] {
                return getResListByResType(kAdmin, {{kIGP, 205}}, {}, found);
            },
            [&] {
                return getResListByResID(kAdmin, {{kIP, 204, "a:77:b"}}, found);
            },
            [&] { return getResListByFdn("IPLINK", {"a:77:b"}, found); },
            [&] {
                return getMembersByResId(kAdmin, {{kIP, 204, "a:77:b"}}, found);
            },
            [&] {
                return getUnMonitorResListByResType(kAdmin, {{kIP, 0}}, {12}, {}, "0", 9, found, next, total);
            },
        };
        for (const auto& question : questions) {
            // Reset for each question, so the limit applies to one call. The 20 for repeated pages
            // is an upper bound, not an expected number. The index printed on failure is the
            // position in the array.
            g_requests = 0;
            EXPECT_EQ(question(), c.code) << &question - questions;
            EXPECT_LE(g_requests, c.mostRequests);
        }
    }
}

// The first of two interfaces gets a 503, the second a normal answer. The call must still return 0
// and one pair.
TEST_F(Faults, OneInterfaceDoesNotAffectOthers) {
    NETP::SetLocalService([](const std::string& method, const std::string& path, const Json::Value& body) {
        return path.find("GE9") != path.npos ? std::pair(503, Json::Value()) : inventory::answer(method, path, body);
    });
    std::list<StResAttrPair> pairs;
    EXPECT_EQ(getResourceAttribute(kAdmin, {{6, 5, "neid=12,ifname=GE9"}, {6, 5, "neid=12,ifname=GE0/0/1"}}, 0, pairs),
              0u);
    EXPECT_EQ(pairs.size(), 1u);
}

TEST_F(Faults, UnknownRightsReturnNothing) {
    // Without this table the rights of user 7 cannot be read. That must give NO_ACCESS and an
    // empty list, which differs from a user who may see nothing and gets code 0.
    network.run("ALTER TABLE PLT_USER_DEVICE RENAME TO GONE");
    std::list<stResourceKeyInfo> found;
    std::string next;
    int total = -1;
    constexpr int user = 7;
    EXPECT_EQ(getResListByResType(user, {{kIP, 204}}, {}, found), RES_PROXY_ERR_NO_ACCESS);
    EXPECT_EQ(getResListByResType(user, {{kIGP, 205}}, {}, found), RES_PROXY_ERR_NO_ACCESS);
    // The name condition is needed because a device query without conditions ends with a different
    // code before rights matter.
    EXPECT_EQ(getResListByResType(user, {{1, 9999}}, {{"RES_NAME", "e"}}, found), RES_PROXY_ERR_NO_ACCESS);
    EXPECT_EQ(getResListByResID(user, {{kIP, 204, "a:77:b"}}, found), RES_PROXY_ERR_NO_ACCESS);
    EXPECT_EQ(getUnMonitorResListByResType(user, {{kIP, 0}}, {12}, {}, "0", 9, found, next, total),
              RES_PROXY_ERR_NO_ACCESS);
    EXPECT_TRUE(found.empty());
    // The rights table is still gone here, yet the administrator gets QUERY_FAILED and not
    // NO_ACCESS. So these calls pass the check of rights and fail at the tables renamed now.
    network.run("ALTER TABLE TDT_INDICATOR_GROUP RENAME TO GONE_TOO; ALTER TABLE PMS_Y1731_RESOURCE RENAME TO GONE_3;"
                "ALTER TABLE PMS_MONITOR_INSTANCE RENAME TO GONE_4");
    EXPECT_EQ(getResListByResType(kAdmin, {{kIP, 204}}, {}, found), RES_PROXY_ERR_QUERY_FAILED);
    EXPECT_EQ(getResListByNeID(kAdmin, {{1731, 5}}, 12, found), RES_PROXY_ERR_QUERY_FAILED);
    EXPECT_EQ(getResListByResID(kAdmin, {{1731, 5, "x"}}, found), RES_PROXY_ERR_QUERY_FAILED);
    EXPECT_EQ(getUnMonitorResListByResType(kAdmin, {{kIP, 0}}, {12}, {}, "0", 9, found, next, total),
              RES_PROXY_ERR_QUERY_FAILED);
}

} // namespace
