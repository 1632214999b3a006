#include "common/result_codes.h"
#include "loggers/proxy_interface_logger.h"
#include "tracelog/log_capture.h"

#include <gmock/gmock.h>

namespace {

using namespace testing;
using namespace CProxyInterfaceLogger;

const LocationInfo here("foo.cpp", "bar", 29);

stResourceKeyInfo resource(const char* id, std::list<stResourceKeyInfo> members = {}) {
    return {.devId = 5,
            .tdtName = "TDT",
            .resId = id,
            .resName = "name",
            .mainType = 1,
            .subType = 2,
            .lstResMem = members};
}

// Returns the lines that a call logs: the level, and the text without the place.
std::vector<std::string> lines(int captured, auto&& call) {
    const LogCapture log(captured);
    call();
    std::vector<std::string> all;
    for (const LogLine& line : log.lines()) {
        EXPECT_THAT(line.text, EndsWith(" foo::bar|foo.cpp:29"));
        all.push_back(std::to_string(line.level) + line.text.substr(15, line.text.size() - 15 - 20));
    }
    return all;
}

TEST(ProxyInterfaceLogger, LogsResultsInDebugMode) {
    const auto call = [](const Resources& found, unsigned long code, EnLogLevel level) {
        return [=] { logGetResListByNeId(9, 1, {{3, 4}}, 5, found, code, level, here); };
    };
    const std::string asked = "3 getResListByNeID called for Res Type: 9, User ID: 1, Device ID: 5.";
    const std::string type = "3 called for Main Type: 3, Sub Type: 4";
    const std::string record =
        "2 log for TDT: Output 1 Device Id - 5, TDTName - TDT, ResourceId - r, ResourceName - name, "
        "mainType - 1, subType - 2, pLstResMem.size() - 0, pLstExtAttr.size() - 0";
    const std::string none = "3_ERROR getResListByNeID Output list size: ";
    const Resources one{resource("r")};

    EXPECT_THAT(lines(3, call(one, 0, EnLogLevel::Info)),
                ElementsAre(asked, type, "3 getResListByNeID Output list size: 1"));
    EXPECT_THAT(lines(2, call(one, 0, EnLogLevel::Info)),
                ElementsAre(asked, type, "3 getResListByNeID Output list size: 1", record));
    EXPECT_THAT(lines(2, call({}, 0, EnLogLevel::Info)), ElementsAre(asked, type, none + "0"));
    EXPECT_THAT(lines(2, call(one, rc::Failed, EnLogLevel::Info)), ElementsAre(asked, type, none + "1"));
    EXPECT_THAT(lines(2, call(one, rc::Failed, EnLogLevel::Trace)), ElementsAre(record)); // a level that is off
}

TEST(ProxyInterfaceLogger, LogsMembersAndFurtherParentsAtDebugLevel) {
    const Resources parents{resource("p", {resource("m")}), resource("q")};
    const auto call = [&](EnLogLevel level) {
        return [&, level] { logGetMembersByResId(9, "TDT", 1, {}, parents, 0, level, here); };
    };
    EXPECT_THAT(
        lines(2, call(EnLogLevel::Info)),
        ElementsAre(
            _, "3 getMembersByResId Output list size: 2",
            "3 getMembersByResId Parent resId - p,mainType - 1, subType - 2, pLstResMem.size() - 1.",
            "2 getMembersByResId Member 1resId - m, mainType - 1, subType - 2, TdtName - TDT, ResourceName - name.",
            "2 getMembersByResId Parent resId - q,mainType - 1, subType - 2, pLstResMem.size() - 0."));
    EXPECT_THAT(lines(2, call(EnLogLevel::Trace)), IsEmpty());
}

TEST(ProxyInterfaceLogger, AnEmptyMenuIsNotAFailure) {
    const StructMibParamMenu menu{.strMenuName = "m", .lstMenuText = {"t"}, .lstItem = {{"a", "b"}, {"c"}}};
    const auto call = [&](const StructMibParamMenu& given, unsigned long code) {
        return [&, code] { logGetMenuFun(9, "TDT", {"c"}, "f", given, code, EnLogLevel::Info, here); };
    };
    const std::string item = "2 getMenuFun Output lstOfMenuItemValue Item ";
    EXPECT_THAT(lines(2, call(menu, 0)),
                ElementsAre("3 getMenuFun called for Res Type: 9, TDT: TDT, Function name: f.",
                            "3 getMenuFun called for Condition: c.",
                            "3 getMenuFun Output Menu Name: m, Parent: , lstMenuText size: 1, lstItem size: 2.",
                            "2 getMenuFun Output Menu Name: m, Parent: .", "2 getMenuFun Output lstMenuText Item 1: t.",
                            item + "1: a.", item + "2: b.", item + "3: c."));
    EXPECT_EQ(lines(2, call({}, 0)).size(), 4u);
    EXPECT_THAT(lines(2, call(menu, rc::Failed)).back(), StartsWith("3_ERROR getMenuFun Output Menu Name: m"));
}

TEST(ProxyInterfaceLogger, LogsIndexesWithTheirDevice) {
    EXPECT_THAT(
        lines(2,
              [] {
                  logGetResIdByIndex(5, {{{"1", "a"}, {"2", "b"}}}, {{"3", "r", "n"}}, 0, EnLogLevel::Info, here);
              }),
        ElementsAre("3 getResIdByIndex called for Device ID: 5, MIB Index: 1, Attribute Value: a.",
                    "3 getResIdByIndex called for Device ID: 5, MIB Index: 2, Attribute Value: b.",
                    "3 getResIdByIndex Output list size: 1",
                    "2 getResIdByIndex Output Res ID: r, Res Name: n, IfIndex: 3."));
}

} // namespace
