// All lists, for a small network.
#include "common/resource_list_plugin.h"
#include "network.h"
#include "tracelog/log_capture.h"

#include <gmock/gmock.h>

namespace {

using Resources = std::list<stResourceKeyInfo>;
using Ids = std::list<std::string>;

// User 7 sees only what belongs to device 12, for links those with their A end there. User 8 gets
// empty lists with code 0.
constexpr int kAdmin = 1, kNe12Only = 7, kNobody = 8;
constexpr int kIP = 7340552, kL2 = 7340553, kVirtual = 7340554, kIGP = 7340582;

// Keeps the order, so comparisons with this also check the sequence of the results.
Ids idsOf(const Resources& resources) {
    Ids ids;
    for (const auto& resource : resources) ids.push_back(resource.resId);
    return ids;
}

// One "key=value" line for each attribute in list order, so a changed order fails a comparison as
// well.
std::string shown(const std::list<_stExtAttr>& attributes) {
    std::string text;
    for (const auto& [key, value] : attributes) text += key + "=" + value + "\n";
    return text;
}

// The framework creates a new fixture, and with it a new Network, for each test.
struct Lists : testing::Test {
    Network network;
};

TEST_F(Lists, EveryType) {
    // Conditions on different keys must all hold, but an empty value or an unknown key excludes
    // nothing, as the "Ulm-" case shows. Values match as parts of the text: "100" finds the link
    // with the speed 100000. ACT_STATE is special: "2" finds both links, although their records
    // show 1 and 6, while "6" finds only the second.
    const struct {
        int mainType, subType, user;
        std::list<_stFilterCondition> conditions;
        Ids found;
        u64 code = 0;
    } cases[] = {
        {kIP, 204, kAdmin, {}, {"a:77:b", "a:78:b"}}, // the device type of the third one's A end does not support them
        {kIP, 204, kNe12Only, {}, {"a:77:b"}},
        {kIP, 204, kNobody, {}, {}},
        {kIP, 0, kAdmin, {{"RES_NAME", "Ulm-"}, {"RES_NAME", ""}, {"OTHER", "x"}}, {"a:77:b"}},
        {kIP, 0, kAdmin, {{"ACT_STATE", "6"}}, {"a:78:b"}},
        {kIP, 0, kAdmin, {{"ACT_STATE", "2"}}, {"a:77:b", "a:78:b"}},
        {kIP, 0, kAdmin, {{"LINK_SPEED", "100"}}, {"a:77:b"}},
        {kIP, 0, kAdmin, {{"SRC_DEV_NAME", "13"}}, {"a:78:b"}},
        {kIP, 0, kAdmin, {{"DEST_DEV_NAME", "13"}, {"SRC_PORT_ALIAS", "Ulm"}}, {"a:77:b"}},
        {kIP, 0, kAdmin, {{"DEST_DEV_NAME", "14"}}, {}},
        {kL2, 105, kAdmin, {}, {"layer2"}},
        {kVirtual, 0, kAdmin, {}, {"half"}}, // the other's far end is unknown
        {kIGP, 205, kAdmin, {}, {"igp"}},    // the other's address belongs to no port
        {kIGP, 205, kNobody, {}, {}},
        {kIGP, 205, kAdmin, {{"RES_NAME", "IGP"}, {"SRC_ASNUMBER", "0"}, {"DST_ASNUMBER", "4200000000"}}, {"igp"}},
        {kIGP, 205, kAdmin, {{"DST_PORT_ALIAS", "Ulm"}}, {}},
        {1, 9999, kAdmin, {{"RES_NAME", "edge_"}}, {"90"}}, // case-insensitive, and "_" is not a wildcard
        {1, 9999, kAdmin, {{"RES_NAME", "EDGE"}, {"DEV_IP", "10.0.0.90"}}, {"90", "91"}}, // one has no address
        {1, 9999, kAdmin, {{"RES_NAME", "EDGE"}, {"OS_VERSION", "OS5"}}, {}},
        {1, 9999, kNe12Only, {{"RES_NAME", "Edge"}}, {"90"}},
        {1, 9999, kAdmin, {}, {}, u64(-1)},
        {1, 256, kAdmin, {{"RES_NAME", "core"}}, {"92"}},
        {1, 100, kAdmin, {}, {}, RES_PROXY_ERR_NOT_SUPPORT},
        {5, 0, kAdmin, {}, {}, RES_PROXY_ERR_NOT_SUPPORT},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(std::to_string(&c - cases));
        Resources all, page;
        // Each case runs through the complete list and the paged one, which must agree in code and
        // ids. A page size of 10 is enough for every case.
        EXPECT_EQ(getResListByResType(c.user, {{c.mainType, c.subType}}, c.conditions, all), c.code);
        EXPECT_EQ(idsOf(all), c.found);
        std::string next = "x";
        int total = -1;
        EXPECT_EQ(getPageResListByResType(c.user, {{c.mainType, c.subType}}, c.conditions, "0", 10, page, next, total),
                  c.code);
        EXPECT_EQ(idsOf(page), c.found);
        // The paged call leaves the total untouched, so the -1 from above must still be there.
        EXPECT_EQ(total, -1);
    }
    Resources both;
    // The unsupported type 5 comes first here and the code is still 0. In the next call it comes
    // last and its error is returned, while the list keeps the link from this call.
    EXPECT_EQ(getResListByResType(kAdmin, {{5, 0}, {kL2, 0}}, {}, both), 0u) << "the last type decides";
    EXPECT_EQ(getResListByResType(kNobody, {{kL2, 0}, {5, 0}}, {}, both), RES_PROXY_ERR_NOT_SUPPORT);
    EXPECT_EQ(idsOf(both), Ids{"layer2"}) << "results of earlier calls are kept";
}

TEST_F(Lists, RecordsOfLinks) {
    Resources links;
    // The records come in the order of the requested types: two IP links, one L2 link, one IGP
    // link. The checks below rely on these positions.
    ASSERT_EQ(getResListByResType(kAdmin, {{kIP, 204}, {kL2, 105}, {kIGP, 205}}, {}, links), 0u);
    ASSERT_EQ(links.size(), 4u);
    const stResourceKeyInfo& link = links.front();
    EXPECT_EQ(link.devId, 12u);
    EXPECT_EQ(link.tdtName, "JKV");
    EXPECT_EQ(link.resName, "Ulm-Bonn");
    EXPECT_EQ(link.mainType, kIP);
    EXPECT_EQ(link.subType, 204);
    // The complete record in its exact order. SRC_IP keeps the prefix length "/24", while
    // SRC_PORT_IP has the bare address.
    EXPECT_EQ(shown(link.lstExtAttr), R"(SRC_IP=192.0.2.1/24
SRC_IP_V4=192.0.2.1/24
DST_IP_V4=192.0.2.2
SRC_IP_V6=2001:db8::1
DST_IP_V6=fe80::1
IF_INDEX=12
DESTINATION_NE_ID=13
SRC_DEV_NAME=NE-12
SRC_INTERFACE_NAME=GE0/0/1
DEST_DEV_NAME=NE-13
DEST_INTERFACE_NAME=GE0/0/1
SRC_PORT_IP=192.0.2.1
SRC_PORT_ALIAS=to Ulm
DST_PORT_IP=192.0.2.2
DST_PORT_ALIAS=to Bonn
LINK_SPEED=100000
ACT_STATE=1
LINK_ID=77
)");
    // This link runs the other way, so its destination is device 12. The two spaces after the IPv6
    // address are part of the expected value, and the unknown speed still gives a line with an
    // empty value.
    const std::string back = shown(std::next(links.begin())->lstExtAttr);
    EXPECT_THAT(back, testing::HasSubstr("DST_IP_V6=2001:db8::1  \nDESTINATION_NE_ID=12\n"));
    EXPECT_THAT(back, testing::HasSubstr("LINK_SPEED=\nACT_STATE=6\n"));
    // An L2 link has no lines for addresses, speed or port aliases.
    EXPECT_EQ(shown(std::next(links.begin(), 2)->lstExtAttr),
              "DESTINATION_NE_ID=13\nSRC_DEV_NAME=NE-12\nSRC_INTERFACE_NAME=GE0/0/1\nDEST_DEV_NAME=NE-13\n"
              "DEST_INTERFACE_NAME=GE0/0/1\nACT_STATE=0\nMAC=00-13\n");
    // The AS number 4200000000 does not fit into a signed 32-bit integer, whose largest value is
    // 2147483647, but does fit into an unsigned one. The 0 must be shown too and not be treated as
    // missing.
    EXPECT_THAT(shown(links.back().lstExtAttr),
                testing::StartsWith("SRC_ASNUMBER=0\nDST_ASNUMBER=4200000000\nSRC_IP=192.0.2.1/24\n"));
    EXPECT_EQ(links.back().lstExtAttr.size(), 17u);
}

TEST_F(Lists, IGPLinksOfUnnumberedPorts) { // which share an address
    network.run(R"(INSERT INTO INV_OBJECT (OBJ_CLASS, RES_ID, DEV_ID, ATTRIBUTES) VALUES
  ('FixedNetworkLTP', 'a12', 12, '{"name": "GE0/0/2", "neNativeId": "NE=12", "IP.addrv4": "192.0.2.1/24"}'),
  ('IGPLink', 'i3', 12, '{"nativeId": "second", "aEndME": "NE=12", "zEndME": "NE=13", "aEndLtpId": "a12",
    "zEndLtpId": "p13", "aEndIPv4": "192.0.2.1/24", "zEndIPv4": "192.0.2.2"}'))");
    Resources links;
    ASSERT_EQ(getResListByResType(kAdmin, {{kIGP, 205}}, {}, links), 0u);
    ASSERT_EQ(idsOf(links), (Ids{"igp", "second"}));
    // The address fits both ports, so only the port id can tell them apart. A search by address
    // would give both links the same interface.
    EXPECT_THAT(shown(links.front().lstExtAttr), testing::HasSubstr("SRC_INTERFACE_NAME=GE0/0/1\n"));
    EXPECT_THAT(shown(links.back().lstExtAttr), testing::HasSubstr("SRC_INTERFACE_NAME=GE0/0/2\n"));
}

// A port's address, and the one in the record. The NE has 127.0.0.1.
TEST_F(Lists, AddressesOfIPLinks) {
    // An address is taken unchanged if its four numbers are at most 255, the first is not 0 and a
    // prefix is at most 32; a leading zero as in "09" is accepted. Anything else is replaced by
    // the address of the NE.
    const std::pair<std::string, std::string> cases[] = {
        {"1.2.3.4", "1.2.3.4"},      {"255.0.09.255/32", "255.0.09.255/32"},
        {"0.1.2.3", "127.0.0.1"},    {"256.1.1.1", "127.0.0.1"},
        {"1.2.3.4/33", "127.0.0.1"}, {"", "127.0.0.1"},
    };
    for (const auto& [address, taken] : cases) {
        // Replaces all attributes of the port, so only the name and the tested address remain.
        network.run(R"(UPDATE INV_OBJECT SET ATTRIBUTES = '{"name": "GE0/0/1", "IP.addrv4": ")" + address +
                    "\"}' WHERE RES_ID = 'p12'");
        Resources links;
        EXPECT_EQ(getResListByResID(kAdmin, {{kIP, 204, "a:77:b"}}, links), 0u);
        // Relies on SRC_IP being the first attribute of an IP link.
        EXPECT_EQ(links.front().lstExtAttr.front().strValue, taken) << address;
    }
    // The last case above left the port with an empty address. With the NE's address removed as
    // well, nothing is left to fall back on, so this step depends on the order of the cases.
    network.run("UPDATE INV_DEVICE SET IP_ADDR = '' WHERE DEV_ID = 12");
    Resources links;
    EXPECT_EQ(getResListByResID(kAdmin, {{kIP, 204, "a:77:b"}}, links), 0u);
    EXPECT_TRUE(links.empty()) << "a link without an address cannot be measured";
}

TEST_F(Lists, ByResourceId) {
    // The first case asks for the link before the Y.1731 resource but gets them the other way
    // round, as 1731 sorts before 7340552. The id "gone" leaves no trace and no error. MEP=1
    // exists under sub type 5, so asking for it under 6 finds nothing. The device "90" ends with
    // -1 because its id is not passed on as a condition.
    const struct {
        int user;
        std::list<StructResFilter> asked;
        std::string found; // ids with names
        u64 code = 0;
    } cases[] = {
        {kAdmin,
         {{kIP, 204, "a:78:b"}, {1731, 5, "NE=12,MEP=1"}, {kIP, 204, "gone"}},
         "NE=12,MEP=1 MEP 1;a:78:b Bonn-Ulm;"},
        {kNe12Only, {{kIP, 204, "a:78:b"}, {kIP, 204, "a:77:b"}}, "a:77:b Ulm-Bonn;"},
        {kAdmin, {{kL2, 105, "layer2"}}, "layer2 L2;"},
        {kAdmin, {{kVirtual, 0, "virtual"}}, "virtual V;"},
        {kAdmin, {{kIGP, 205, "igp"}, {kIGP, 205, "elsewhere"}}, "igp IGP;"},
        {kAdmin, {{1731, 6, "NE=12,MEP=1"}}, ""},
        {kAdmin,
         {{111111, 1, "12:192.0.2.1:192.0.2.2:R:B:7"}, {111111, 1, "x:a:b:c"}, {111111, 1, "12:a:b"}},
         "12:192.0.2.1:192.0.2.2:R:B:7 NE-12(192.0.2.1):R:B(192.0.2.2);"},
        {kAdmin, {{6, 1, "NE=7,FR=1"}}, "", RES_PROXY_ERR_NOT_SUPPORT},
        {kAdmin, {{6, 1, "7"}}, "", RES_PROXY_ERR_INVALID_PARAM},
        {kAdmin, {{1, 9999, "90"}}, "", u64(-1)},
        {kAdmin, {{2, 0, "x"}, {kL2, 105, "layer2"}}, "layer2 L2;"},
        {kAdmin, {}, ""},
    };
    for (const auto& c : cases) {
        Resources resources;
        EXPECT_EQ(getResListByResID(c.user, c.asked, resources), c.code);
        std::string found;
        for (const auto& resource : resources) found += resource.resId + " " + resource.resName + ";";
        EXPECT_EQ(found, c.found);
    }
    Resources links;
    // The list by type contains only "half", but by id both links are found. "virtual" has no
    // known far end and shows the substitute name, "half" shows the real NE.
    getResListByResID(kAdmin, {{kVirtual, 0, "virtual"}, {kVirtual, 0, "half"}}, links);
    EXPECT_THAT(shown(links.front().lstExtAttr), testing::HasSubstr("DEST_DEV_NAME=QAV\n"));
    EXPECT_THAT(shown(links.back().lstExtAttr), testing::HasSubstr("DEST_DEV_NAME=NE-13\n"));

    // A class name that is not known, here "x", counts as a virtual link. The same link is
    // returned under all three types, since the type comes from the name and not from the
    // inventory.
    const std::tuple<const char*, int, int> mocs[] = {{"IPLINK", kIP, 204}, {"L2LINK", kL2, 105}, {"x", kVirtual, 0}};
    for (const auto& [moc, mainType, subType] : mocs) {
        // The call appends, so without this the links of the previous round would still be there.
        links.clear();
        EXPECT_EQ(getResListByFdn(moc, {"layer2", "gone"}, links), 0u);
        ASSERT_EQ(idsOf(links), Ids{"layer2"});
        EXPECT_EQ(links.front().mainType, mainType);
        EXPECT_EQ(links.front().subType, subType);
    }
}

TEST_F(Lists, ByNe) {
    // Device 12 refuses {6, 100} and thereby never reaches {1731, 5}, whereas {6, 7} is not its
    // type and is passed over. The unknown device 99 is ignored beside 13 but gives its error when
    // asked alone. Without types a device gives NOT_SUPPORT; without devices as well, nothing is
    // asked and the code is 0.
    const struct {
        std::list<StResType> types;
        std::list<int> neIds;
        Ids found;
        u64 code = 0;
    } cases[] = {
        {{{1731, 5}, {1731, 6}}, {12, 13}, {"NE=12,MEP=1", "NE=12,MEP=2", "NE=13,MEP=1"}}, // the first type decides
        {{{2, 0}, {6, 7}, {1731, 6}}, {12}, {"NE=12,MEP=7"}},
        {{{1731, 5}, {6, 100}}, {13}, {"NE=13,MEP=1"}},
        {{{6, 100}, {1731, 5}}, {12}, {}, RES_PROXY_ERR_NOT_SUPPORT},
        {{{1731, 5}}, {99, 13}, {"NE=13,MEP=1"}}, // one NE is unknown
        {{{1731, 5}}, {99}, {}, RES_PROXY_ERR_QUERY_FAILED},
        {{}, {12}, {}, RES_PROXY_ERR_NOT_SUPPORT},
        {{}, {}, {}},
    };
    for (const auto& c : cases) {
        Resources resources;
        EXPECT_EQ(getResListByNeIDList(kAdmin, c.types, c.neIds, {}, resources), c.code);
        EXPECT_EQ(idsOf(resources), c.found);
    }
    Resources resources;
    EXPECT_EQ(getResListByNeID(kAdmin, {{1731, 5}}, 12, resources), 0u);
    EXPECT_EQ(resources.size(), 2u);
    // The list still holds the two records of the call before. A size of 2 therefore means that
    // this call added nothing.
    EXPECT_EQ(getResListByNeIDList(kAdmin, {{1731, 5}}, {12}, {{"A", "x"}}, resources), 0u);
    EXPECT_EQ(resources.size(), 2u) << "measurement points have no attributes to fulfil a condition";
}

TEST_F(Lists, Members) {
    Resources links;
    // The second filter names the IGP type but the id of an IP link. It is found only because its
    // own type is ignored.
    ASSERT_EQ(getMembersByResId(kAdmin, {{kIP, 204, "a:77:b"}, {kIGP, 205, "a:78:b"}}, links), 0u);
    ASSERT_EQ(idsOf(links), (Ids{"a:77:b", "a:78:b"})) << "the first type is used for all";
    const stResourceKeyInfo& member = links.front().lstResMem.front();
    EXPECT_EQ(member.devId, 12u);
    // Checks the id and the name together: the interface name must appear in exactly one of them,
    // and the other must be empty.
    EXPECT_EQ(member.resId + member.resName, "GE0/0/1");
    EXPECT_EQ(member.subType, -1);
    // The member describes the interface at the A end together with its device. OS_VERSION is
    // unknown but keeps its line.
    EXPECT_EQ(shown(member.lstExtAttr),
              "DEV_NAME=NE-12\nOS_VERSION=\nDEV_IP=127.0.0.1\nIF_ALIAS=to Ulm\nIF_IP=192.0.2.1/24\nIF_SPEED=2500\n"
              "VS_ID=5\nLS_ID=0\n");
    EXPECT_THAT(shown(links.back().lstResMem.front().lstExtAttr), testing::EndsWith("IF_SPEED=\n"));

    links.clear();
    ASSERT_EQ(getMembersByResId(kAdmin, {{kIGP, 205, "igp"}, {kIGP, 205, "elsewhere"}}, links), 0u);
    // The IGP link appears under the id "--" and not under the one asked for. "elsewhere" adds
    // nothing and causes no error.
    ASSERT_EQ(idsOf(links), Ids{"--"});
    EXPECT_THAT(shown(links.front().lstResMem.front().lstExtAttr), testing::EndsWith("IF_IP=192.0.2.1/24\n"));
    // The type is taken from the first filter, so an empty request has none and is refused like an
    // unsupported type.
    EXPECT_EQ(getMembersByResId(kAdmin, {}, links), RES_PROXY_ERR_NOT_SUPPORT);
    EXPECT_EQ(getMembersByResId(kAdmin, {{6, 0, "x"}}, links), RES_PROXY_ERR_NOT_SUPPORT);
}

TEST_F(Lists, MibIndexes) {
    // In the first case GE9 has no index and is left out, while the others keep the order of the
    // request. In the third, the first type decides: "b" of type 6 is dropped, and the 1731 ids
    // come back with an empty index. Type 1 takes "d" with sub type 256 and skips "e" with 7.
    const struct {
        std::list<StructResFilter> asked;
        std::string found;
        u64 code = 0;
    } cases[] = {
        {{{6, 5, "neid=13,ifname=GE0/0/1"}, {6, 5, "neid=12,ifname=GE0/0/1"}, {6, 5, "neid=12,ifname=GE9"}},
         "neid=13,ifname=GE0/0/1 .12;neid=12,ifname=GE0/0/1 .17;"},
        {{{6, -1, "neid=12,ifname=GE0/0/1"}, {6, 256, "x"}}, ""},
        {{{1731, 0, "a"}, {6, 5, "b"}, {1731, 0, "c"}}, "a ;c ;"},
        {{{1, 256, "d"}, {1, 7, "e"}}, "d ;"},
        {{{1, 123, "d"}}, "", RES_PROXY_ERR_NOT_SUPPORT},
        {{{2, 0, "d"}}, "", RES_PROXY_ERR_NOT_SUPPORT},
        {{}, "", RES_PROXY_ERR_NOT_SUPPORT},
    };
    for (const auto& c : cases) {
        std::list<StResAttrPair> pairs;
        EXPECT_EQ(getResourceAttribute(kAdmin, c.asked, 0, pairs), c.code);
        std::string found;
        for (const auto& [resId, index] : pairs) found += resId + " " + index + ";";
        EXPECT_EQ(found, c.found);
    }
}

TEST_F(Lists, EveryCallIsLogged) {
    // Must exist before the calls, so that it sees all their messages.
    const LogCapture log;
    Resources found;
    std::list<StResAttrPair> pairs;
    StructMibParamMenu menu;
    std::string next;
    int total = 0;
    // The codes are ignored on purpose: empty requests, some of which are refused, must be logged
    // too.
    getResourceAttribute(kAdmin, {}, 0, pairs);
    getResListByResID(kAdmin, {}, found);
    getResListByNeID(kAdmin, {}, 12, found);
    getResListByNeIDList(kAdmin, {}, {}, {}, found);
    getResListByResType(kAdmin, {}, {}, found);
    getPageResListByResType(kAdmin, {}, {}, "0", 1, found, next, total);
    getUnMonitorResListByResType(kAdmin, {}, {}, {}, "0", 1, found, next, total);
    // The only call here that finds something. The calls before it add nothing to the list, so the
    // size 1 checked below is this link.
    getResListByFdn("IPLINK", {"a:77:b"}, found);
    getMembersByResId(kAdmin, {}, found);
    getRmepFun(5, "Router", {}, menu);
    getMAFun(5, "Router", {}, menu);
    // Some names in the log are spelled differently from the functions, such as getResListByResId
    // for getResListByResID. Anyone who searches the log needs these spellings, so they must not
    // be adapted to the functions.
    for (const char* call :
         {"getResourceAttribute", "getResListByResId", "getResListByNeID", "getResListByNeIdList",
          "getResListByResType", "getPageResListByResType", "getUnmonitorResListByResType", "getMembersByResId"})
        EXPECT_TRUE(log.has(std::string("PROXY_INTERFACE ") + call + " called for")) << call;
    EXPECT_TRUE(log.has("PROXY_INTERFACE getResListByFdn Output list size: 1"));
    EXPECT_TRUE(log.has("Res Type: 5, TDT: Router, Function name: getRmepFun"));
    EXPECT_TRUE(log.has("Res Type: 5, TDT: Router, Function name: getMAFun"));
}

} // namespace
