// Links without a measurement.
#include "common/resource_list_plugin.h"
#include "network.h"

#include <gmock/gmock.h>

namespace {

constexpr int kAdmin = 1, kNe12Only = 7, kIP = 7340552;
// The first two are operator codes, positions in the word list of getFilterConditionType; the
// other two are connector codes for getFilterLogicType.
constexpr int kContain = 6, kEqual = 0, kAnd = 1, kOr = 2;

// The outcome of one query. The defaults "?" and -1 are values that a filled page does not have,
// so an expected Page with only code and found also checks that marker and total were left
// untouched.
struct Page {
    u64 code;
    std::string found, marker = "?";
    int total = -1;
    friend bool operator==(const Page&, const Page&) = default;
    friend void PrintTo(const Page& page, std::ostream* out) {
        *out << page.code << " [" << page.found << "] next " << page.marker << " of " << page.total;
    }
};

Page ask(int user, const std::list<int>& neIds, const std::list<StFilterCondition>& conditions = {},
         const std::string& marker = "0", int limit = 10, int mainType = kIP) {
    Page page{};
    std::list<stResourceKeyInfo> links;
    page.code = getUnMonitorResListByResType(user, {{mainType, 0}}, neIds, conditions, marker, limit, links,
                                             page.marker, page.total);
    for (const auto& link : links) page.found += link.resId + " ";
    return page;
}

TEST(UnmonitoredLinks, Pages) {
    const Network network;
    // Copies l1 under new IDs. The native ID inside the JSON text is replaced too, since that is
    // the ID the list reports. With l1 and l2 this makes five links to page through.
    for (const char* id : {"l7", "l8", "l9"})
        network.run(std::string("INSERT INTO INV_OBJECT SELECT OBJ_CLASS, '") + id +
                    "', DEV_ID, replace(ATTRIBUTES, 'a:77:b', '" + id + "') FROM INV_OBJECT WHERE RES_ID = 'l1'");
    EXPECT_EQ(ask(kAdmin, {12, 13, 14}), (Page{0, "a:77:b a:78:b l7 l8 l9 ", "5", 5}));
    EXPECT_EQ(ask(kAdmin, {12, 13}, {}, "0", 2), (Page{0, "a:77:b a:78:b ", "2", 5}));
    EXPECT_EQ(ask(kAdmin, {12, 13}, {}, "4", 2), (Page{0, "l9 ", "5", 5}));
    // Index 5 lies behind the last link, so nothing is filled and the marker is "1"; the total is
    // still counted.
    EXPECT_EQ(ask(kAdmin, {12, 13}, {}, "5", 2), (Page{0, "", "1", 5}));
    EXPECT_EQ(ask(kAdmin, {12, 13}, {}, "0", 0), (Page{0, "", "1", 5}));
    EXPECT_EQ(ask(kAdmin, {12, 13}, {}, "next"), (Page{RES_PROXY_ERR_INVALID_PARAM, ""}));
    EXPECT_EQ(ask(kAdmin, {}), (Page{0, "", "1", 0}));
    // User 7 does not manage NE-13, where a:78:b starts. The links from NE-12 to NE-13 stay, as
    // only the starting NE counts.
    EXPECT_EQ(ask(kNe12Only, {12, 13}), (Page{0, "a:77:b l7 l8 l9 ", "4", 4}));
    EXPECT_EQ(ask(kAdmin, {12}, {}, "0", 10, 7340553), (Page{0, ""}));

    // Instances refer to links by native ID. l8 stays in the list because its instance has another
    // resource type, 100 instead of 1030.
    network.run("INSERT INTO PMS_MONITOR_INSTANCE (MONITOR_INST_ID, MONITOR_TMPL_ID, RES_ID, PMS_RES_TYPE_ID) VALUES "
                "(1, 1, 'a:77:b', 1030), (2, 1, 'l7', 1030), (3, 1, 'l8', 100)");
    EXPECT_EQ(ask(kAdmin, {12, 13}), (Page{0, "a:78:b l8 l9 ", "3", 3}));
}

TEST(UnmonitoredLinks, Conditions) {
    const Network network;
    // The case with "*" holds three conditions that are ignored: the wildcard, operator 11, which
    // is past the last known code 10, and the unknown key "x". Hence it finds both links.
    const struct {
        std::list<StFilterCondition> conditions;
        const char* found;
    } cases[] = {
        {{{kAnd, kContain, "RES_NAME", "Ulm-"}}, "a:77:b "},
        {{{kAnd, kContain, "RES_NAME", "Ulm-"}, {kOr, kEqual, "RES_NAME", "Bonn-Ulm"}}, "a:77:b a:78:b "},
        {{{kAnd, kEqual, "DESTINATION_NE_ID", "13"}}, "a:77:b "}, // the inventory has "NE=13"
        {{{kAnd, kEqual, "SRC_PORT_IP", "192.0.2.1"}}, "a:77:b "},
        {{{kAnd, kEqual, "RES_NAME", "*"}, {kAnd, 11, "RES_NAME", "x"}, {kAnd, kEqual, "x", "x"}}, "a:77:b a:78:b "},
        {{{kAnd, kEqual, "SRC_PORT_ALIAS", "to Bonn"}}, "a:78:b "},
        // An NE is found if it matches the conditions for either end.
        {{{kAnd, kEqual, "SRC_DEV_NAME", "NE-12"}}, "a:77:b a:78:b "},
        {{{kAnd, kEqual, "SRC_DEV_NAME", "NE-12"}, {kAnd, kEqual, "DEST_DEV_NAME", "x"}}, ""},
    };
    // The pointer difference is the index of the case, printed when it fails.
    for (const auto& c : cases) EXPECT_EQ(ask(kAdmin, {12, 13}, c.conditions).found, c.found) << &c - cases;
}

} // namespace
