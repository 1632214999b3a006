/*
 * Checks the httpProxy operations in both directions: the JSON each one sends and the record it
 * makes of the answer. A test first queues an answer on the shared Qdvs instance, then makes the
 * call, then takes the recorded requests, which also empties the record for the next check.
 * Records are compared as compact text built by reflection, so the order of their fields matters.
 * Most operations go through one helper of the fixture; failures, the key request, the inventory
 * query and the choice of the server address have tests of their own.
 */
#include "rest_client/rest_client.h"

#include "json_helpers/json_utils.h"
#include "rest_client/pm_http_cmd.h"
#include "rest_client/testing/qdvs.h"
#include "tracelog/log_capture.h"
#include "typereflect/Fields.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <numeric>

namespace {

// Expected in the response's retCode when the transfer broke off or timed out; the operation
// itself then returns 1.
constexpr int noAnswer = 0x39000012;

// A parse error is recorded but does not end the test, so the caller goes on with whatever the
// parser left in the value.
Json::Value json(const std::string& text) {
    Json::Value value;
    EXPECT_EQ(JsonUtils::ParseToJson(value, text), 0) << text;
    return value;
}

// The values of a record, in order: {0,[{7,"text"}]}.
template <class T> std::string show(const T& value) {
    // The order of the branches matters: a std::string also has begin(), so it must be caught
    // before the branch for containers or it would be shown letter by letter. Numbers go through
    // Json::Value, which gives true for a bool and 0.0 for a zero double.
    std::string text;
    if constexpr (std::is_arithmetic_v<T>)
        return Json::Value(value).asString();
    else if constexpr (std::is_same_v<T, std::string>)
        return '"' + value + '"';
    else if constexpr (requires { value.begin(); }) {
        // An empty text marks the first element. This works because show() never returns an empty
        // string: even an empty std::string gives two quotes.
        for (const auto& element : value) text += (text.empty() ? "" : ",") + show(element);
        return "[" + text + "]";
    } else {
        refl::forEachField(value, [&](auto, const auto& member) { text += (text.empty() ? "" : ",") + show(member); });
        return "{" + text + "}";
    }
}

class Operations : public testing::Test {
protected:
    // The server object is shared by all tests, so requests left over from an earlier one are
    // dropped before anything is counted.
    Operations() { qdvs.takeRequests(); }

    // `document` is what the request adds to "emsInfo".
    template <class Request, class Response, class Timeout>
    void expect(int (*operation)(const Request&, Response&, Timeout), int operType, Request request,
                const std::string& document, const std::string& reply, const std::string& response) {
        // Every operation fails at the same lines below, so the trace adds the operation's
        // description to the message.
        SCOPED_TRACE(PMHTTPCmd::getOperTypeDescription(operType));
        // The fields common to all requests are filled in here. The request is a copy, so a test
        // can send its own object again with more fields set.
        request.operType = operType;
        request.emsInfo = {"T4100", "V1"};
        // Json::Value keeps object members sorted by name, so neither the order of keys in a
        // test's text nor adding "emsInfo" afterwards affects the comparison of texts below.
        Json::Value expected = json(document);
        expected["emsInfo"] = json(R"({"emsType":"T4100","emsVersion":"V1"})");
        // The answer has to be queued first, because the operation returns only when it has been
        // answered or has given up.
        qdvs.willAnswer(reply);
        Response received;
        EXPECT_EQ(operation(request, received, 20), 0);
        EXPECT_EQ(show(received), response);

        const std::vector<Json::Value> requests = qdvs.takeRequests();
        // Stops here when nothing was sent, since requests[0] would not exist. Exactly one request
        // also shows that nothing was repeated.
        ASSERT_EQ(requests.size(), 1);
        EXPECT_EQ(requests[0]["method"], "POST");
        EXPECT_EQ(requests[0]["path"], "/rest/legacyprovision/pm/instance");
        const Json::Value envelope = json(requests[0]["body"].asString());
        EXPECT_EQ(envelope["operationType"], operType);
        EXPECT_EQ(envelope["urlPath"], "/pm/instance");
        EXPECT_EQ(envelope["senderIp"], "");
        // requestData is a string that itself holds JSON. It is compared as text, so number
        // formats count: a double must be expected as 2.0, not 2.
        EXPECT_EQ(envelope["requestData"].asString(), JsonUtils::ToText(expected));
    }

    Qdvs& qdvs = Qdvs::instance();
    const LogCapture log;
};

TEST_F(Operations, OfInstances) {
    // An instancePacket with nothing set goes out as null, not as an object with empty lists.
    CreateInstancesReq create;
    // The error entry has no retCode, which gives the 0 after the 7. The tcaInfoList of indicator
    // 3 is not taken over, and the stray 4 still makes a record with default values, {0,[]}.
    expect(httpProxyCreateInstance, 1, create, R"({"instancePacket":null})", R"({"retCode":0,"errorInfo":[
        {"instanceID":7,"failedIndiList":[{"indicatorID":3,"tcaInfoList":[{"alarmLevel":1}]},4]}]})",
           "{0,[{7,0,[{3,[]},{0,[]}]}]}");

    // Indicator 5 has no thresholds, and its empty tcaInfoList is left out of the JSON altogether.
    // The version 4294967295 is the largest 32-bit unsigned number and would turn negative if it
    // passed through a signed int.
    create.instancePacket.monitorTemplate = {{4, 15, {{3, {{1, 2.5, 2, 4}}}, {5, {}}}, {{1, 2, 3}}, 9}};
    create.instancePacket.schedule = {{1, 2, {3, 5}, {{"08:00", "09:00"}}, 4294967295u}};
    create.instancePacket.extAttrList = {{"k", "v"}};
    // Only two members are set, yet the expected text lists all the others: numbers and strings
    // are sent even when they are zero or empty, unlike empty lists.
    StInstanceInfo instance;
    instance.resID = "NE=1";
    instance.dlmTaskInfo = {6, "t"};
    create.instancePacket.instance = {instance};
    expect(httpProxyCreateInstance, 1, create, R"({"instancePacket":{
        "monitorTemplate":[{"templateID":4,"granulariry":15,"versionId":9,"tmplAttrInfo":
            [{"indicatorRoleID":1,"attrId":2,"attrValue":3}],
            "indiList":[{"indicatorID":3,"tcaInfoList":[{"isHighLow":1,"triggerValue":2.5,"clearValue":2.0,"alarmLevel":4}]},
                        {"indicatorID":5}]}],
        "schedule":[{"scheduleID":1,"policyType":2,"policyDays":[{"policyDay":3},{"policyDay":5}],
            "timeSeg":[{"startTime":"08:00","endTime":"09:00"}],"versionId":4294967295}],
        "extAttrList":[{"key":"k","value":"v"}],
        "instance":[{"resTypeID":0,"neID":0,"resID":"NE=1","resDescription":"","resName":"","mainTypeID":0,"subTypeID":0,
            "resStyle":0,"mibIndex":"","instanceID":0,"tmplID":0,"scheduleID":0,"startTime":"","endTime":"",
            "granulariryType":0,"status":0,"dlmTaskInfo":{"devTaskIdx":6,"pmsTaskIdx":"t"},"versionId":0,
            "isSubscripInstance":0}]}})",
           R"({"retCode":12})", "{12,[]}");

    // The third number of the id, 3, is missing from the expected text here, while the deletion
    // below sends the same record with it as deviceID. The empty answer {} counts as retCode 0.
    UpdateInstancesStatusReq status;
    status.instIDList = {{1, 2, 3}};
    status.updateType = 4;
    expect(httpProxyUpdateInstanceStatus, 3, status,
           R"({"instIDList":[{"instanceID":1,"versionId":2}],"updateType":4})", "{}", "{0,[]}");
    // errorInfo arrives as an object instead of a list and is read as an empty list.
    DeleteInstancesReq remove;
    remove.instIDList = {{1, 2, 3}};
    expect(httpProxyDeleteInstance, 2, remove, R"({"instIDList":[{"instanceID":1,"versionId":2,"deviceID":3}]})",
           R"({"errorInfo":{}})", "{0,[]}");
    UpdateInstancesReq update;
    update.updateType = 1;
    expect(httpProxyUpdateInstance, 5, update, R"({"instancePacket":null,"updateType":1})",
           R"({"errorInfo":[{"instanceID":1,"retCode":2}]})", "{0,[{1,2,[]}]}");
    // A rollback has no fields of its own, so only "emsInfo" is added to the empty document.
    expect(httpProxyRollBackInstances, 15, QDVSRollBackReq(), "{}", R"({"retCode":3})", "{3}");
}

TEST_F(Operations, OfDevicesAndResources) {
    UpdateDevInfoReq devices;
    StNeInfo ne;
    ne.neId = 5;
    // The community string must reach the server in plain text but must not show up in the log,
    // which is checked after the call.
    ne.snmpPara.getCommunity = "read-secret";
    ne.extendedQxDevInfo.bIsGatewayNE = true;
    devices.neInfoList = {ne};
    // Used twice, as the start rule and as the end rule of the daylight saving time.
    const std::string rule = R"({"month":0,"day":0,"hour":0,"minute":0,"second":0,"weekofMonth":0,"dayOfWeek":0,
        "dayLightRuleType":0})";
    expect(httpProxyUpdateDevInfo, 8, devices,
           R"({"neInfoList":[{"neId":5,"neName":"","neTypeID":0,"neTypeName":"",
        "devVerID":0,"devVersion":"","devSubVersion":"","address":"","isOnline":0,"versionId":0,
        "zoneInfo":{"zone":0,"dayLightOffset":0,"zoneName":"","dayLightStartRule":)" +
               rule + R"(,"dayLightEndRule":)" + rule + R"(},
        "snmpPara":{"snmpVersion":0,"getCommunity":"read-secret","setCommunity":"","portNum":0,"userName":"",
            "contextName":"","contextID":"","engID":"","authProtocol":0,"authPswd":"","privProtocl":0,"privPswd":"",
            "confPollInterval":0,"statPollInterval":0,"maxRepeatCnt":0,"nonRepeatCnt":0},
        "devTelnetPara":{"protocolType":0,"strLoginUser":"","strLoginPswd":""},
        "extendedQxDevInfo":{"nTopoNeID":0,"nPhysicalNeId":0,"devProtocol":0,"bIsGatewayNE":true,"nGatewayNeID":0,
            "nGatewayType":0,"nIPPort":0,"strTP4Address":"","strTP4Port":"","strGatewayIP":"","strUserName":"",
            "strPassword":""}}]})",
           R"({"retCode":0})", "{0}");
    EXPECT_FALSE(log.has("read-secret"));

    // An empty list of ids is left out of the request.
    DeleteDeviceReq remove;
    expect(httpProxyDeleteDevice, 6, remove, "{}", "{}", "{0,[]}");
    // Plain ids are wrapped into objects when sent but come back as plain numbers. In such a list
    // the unusable "x" is dropped and logged, so [4,"x",6] becomes [4,6]; in a list of records it
    // would leave a default entry.
    remove.deviceIDList = {11, 12};
    expect(httpProxyDeleteDevice, 6, remove, R"({"deviceIDList":[{"deviceID":11},{"deviceID":12}]})",
           R"({"retCode":0,"failedDevList":[4,"x",6]})", "{0,[4,6]}");
    EXPECT_TRUE(log.has("Exception caught while parsing int value"));

    UpdateResInfoReq resources;
    resources.resInfoList = {{1, 2, "r", "n", "m", 3}};
    // A retCode sent as the string "5" is not converted, so the field keeps its 0.
    expect(httpProxyUpdateResInfo, 7, resources, R"({"resInfoList":[{"resTypeID":1,"devID":2,"resID":"r","resName":"n",
        "mibIndex":"m","versionId":3}]})",
           R"({"retCode":"5"})", "{0}");
    StSyncOSSResInfoReq oss;
    oss.lstNESynchOssResInfo = {{1, 2, {{"i", "n", "t", "m"}}}};
    expect(httpProxySyncOSSResInfo, 13, oss, R"({"lstNESynchOssResInfo":[{"devID":1,"pmsTypeID":2,"lstOssResInfo":
        [{"strId":"i","ossResName":"n","ossResType":"t","mibIndex":"m"}]}]})",
           R"({"retCode":1})", "{1}");
    // The answer's key is resTypeId, with a small d. The second entry uses the request's spelling
    // resTypeID, which is not recognised, so its type stays 0.
    GetResourceCountReq count;
    count.resTypeID = 3;
    expect(httpProxyGetResourceStat, 17, count, R"({"resTypeID":3})",
           R"({"eqrCountList":[{"resTypeId":3,"resCount":10,"resEQRVal":2.5},{"resTypeID":4}]})",
           "{0,[{3,10,2.5},{0,0,0.0}]}");
}

TEST_F(Operations, OfSynchronisationAndHistory) {
    // Here the ids are sent as plain numbers, not wrapped in objects. The flag of 3 in the answer
    // is not read into the record, whose last value stays 0.
    SynchAllReq all;
    all.lstIds = {5, 4294967295u};
    expect(httpProxySynchAll, 9, all, R"({"syncType":0,"lstIds":[5,4294967295]})",
           R"({"lstIdVersionNum":[{"id":1,"versionId":2,"flag":3}]})", "{0,[{1,2,0}]}");
    // The record begins with nRequireSync and not with retCode, hence 1 before 4 in the expected
    // text.
    StEmsVersionSyncReq version;
    version.strUpgradedEMSVersion = "V2";
    expect(httpProxyEmsVersionSync, 10, version, R"({"strUpgradedEMSVersion":"V2"})",
           R"({"retCode":4,"nRequireSync":1,"strCurrentQDVSVersion":"V1"})", R"({1,4,"V1"})");
    // The empty second row is sent as null so that the rows keep their positions; leaving it out
    // would shift those after it.
    StSyncStaticDataReq table;
    table.strTableName = "T";
    table.columnNameList = {"A", "B"};
    table.rowData = {{"1", "2"}, {}};
    expect(httpProxyEmsSyncData, 11, table,
           R"({"strTableName":"T","isSyncComplete":0,"columnNameList":["A","B"],"rowData":[["1","2"],null]})",
           R"({"retCode":1})", "{1}");
    // Both rules for bad elements at once: {} vanishes from the numbers [1,{},2], while the 5
    // among the records becomes {0,[]}.
    GetSyncNEReq list;
    list.syncType = 2;
    expect(httpProxyGetSyncNE, 14, list, R"({"syncType":2})",
           R"({"syncNeList":[{"syncType":2,"neList":[1,{},2]},{"neList":[3]},5]})", "{0,[{2,[1,2]},{0,[3]},{0,[]}]}");
    stQDVSHistoryDataReq history;
    history.strStartTime = "a";
    history.strEndTime = "b";
    history.lstQDVSDQRes = {{1, 2, 3, "r", {{4, {}}}}};
    // The 40 << 20 spaces, 41943040 bytes, are legal white space after the JSON, so they lengthen
    // the answer without changing the result. The object given for lstMinDataRec is read as an
    // empty list, and the {} in lstMaxDataRec as one default record; the maximum stands before the
    // minimum in the record.
    expect(httpProxyGetQueryData, 16, history, R"({"strStartTime":"a","strEndTime":"b","lstQDVSDQRes":[{"iResTypeID":1,
        "iNEID":2,"iPeriod":3,"strResID":"r","lstIndicatorID":[{"indicatorID":4}]}]})",
           R"({"lsthistoryData":[{"iErrCode":1,"strResID":"r","lstDataRec":[{"strCollTime":"t","lstIndiVal":
              [{"id":4,"val":"7.5"}]}],"lstMinDataRec":{},"lstMaxDataRec":[{}]}]})" +
               std::string(40 << 20, ' '), // long answers are accepted
           R"({0,[{1,0,0,"r",[{"t",[{4,"7.5"}]}],[{"",[]}],[]}]})");
}

TEST_F(Operations, CollectedData) {
    StIndiDataReq data;
    std::string expected;
    // The request and its expected text grow side by side, so a lost or reordered element among
    // the thousand makes the texts differ.
    for (int ne = 0; ne < 1000; ++ne) {
        const std::string id = std::to_string(ne);
        // The record holds the collection time before the resource id while the text below has
        // them the other way round; this does not matter, as the expected text is parsed and its
        // keys are sorted.
        data.lstNEIndiData.push_back({ne, {{12, 15, "12:15:00", "NE=" + id, {{3, "1.5"}}}}});
        if (ne > 0) expected += ",";
        expected += R"({"neID":)" + id + R"(,"lstIndiGrpData":[{"nIndiGrpID":12,"nGranularity":15,"strResID":"NE=)" +
                    id + R"(","strCollectionTime":"12:15:00","lstIndiData":[{"id":3,"val":"1.5"}]}]})";
    }
    expect(httpProxySendCollectData, 12, data, R"({"lstNEIndiData":[)" + expected + "]}", R"({"retCode":0})", "{0}");
}

TEST_F(Operations, Failures) {
    StEmsVersionSyncReq request;
    // The fixture's helper is not used here, so the operation type has to be set by hand.
    request.operType = 10;
    const auto send = [&](int timeout) {
        // The starting values 5, -1 and "old" show what a call has overwritten: after a failure
        // only retCode may have changed.
        StEmsVersionSyncResp response{5, -1, "old"};
        const int result = httpProxyEmsVersionSync(request, response, timeout);
        EXPECT_EQ(response.nRequireSync, 5);
        EXPECT_EQ(response.strCurrentQDVSVersion, "old");
        return std::pair(result, response.retCode);
    };
    // The HTTP status wins over the body: retCode becomes 500 although the body says 0.
    qdvs.willAnswer(R"({"retCode":0})", 500);
    EXPECT_EQ(send(20), std::pair(1, 500));
    qdvs.willCut(R"({"retCode":0})", 5);
    EXPECT_EQ(send(20), std::pair(1, noAnswer));
    // The server stalls for longer than the timeout of 1 passed to the call.
    qdvs.willStall(2);
    EXPECT_EQ(send(1), std::pair(1, noAnswer));
    // With a good HTTP status the operation returns 0 even if no retCode can be read. Only a start
    // value such as -1 lets the caller tell this from a success.
    for (const char* nonsense : {"", "<html>", "[1]", R"({"retCode":[0]})"}) {
        qdvs.willAnswer(nonsense);
        EXPECT_EQ(send(20), std::pair(0, -1)) << "the caller's code is unchanged: " << nonsense;
    }
}

TEST_F(Operations, PublicKey) {
    // The 7 proves that the 0 shown below was read from the answer.
    stQdvsRsaKeyFetchRsp key{7, "", ""};
    qdvs.willAnswer(R"({"errorCode":0,"strModulus":"secret-modulus","strPublicE":"10001"})");
    EXPECT_EQ(httpProxyfetchQdvsRSAKey("text", key, 20), 0);
    EXPECT_EQ(show(key), R"({0,"secret-modulus","10001"})");
    const Json::Value envelope = json(qdvs.takeRequests().at(0)["body"].asString());
    EXPECT_EQ(envelope["operationType"], 0);
    EXPECT_EQ(envelope["urlPath"], "/Qorvane/pms/getrsapublickey");
    // The argument is sent as a JSON text too: quoted, with the line end that the writer adds.
    EXPECT_EQ(envelope["requestData"], "\"text\"\n");
    EXPECT_FALSE(log.has("secret-modulus"));

    // An error reported by the server appears only in errorCode; the call still returns 0.
    qdvs.willAnswer(R"({"errorCode":3})");
    EXPECT_EQ(httpProxyfetchQdvsRSAKey("text", key, 20), 0);
    EXPECT_EQ(key.errorCode, 3);
    // Unlike the operations above, which return 1, this one returns the HTTP status itself.
    qdvs.willAnswer("", 404);
    EXPECT_EQ(httpProxyfetchQdvsRSAKey("text", key, 20), 404);
}

TEST_F(Operations, DevicesOfTheInventory) {
    std::list<PMSSysDeviceInfo> devices;
    // Without ids there is nothing to ask, so no request may be sent.
    EXPECT_EQ(httpProxyGetBatchDeviceInfoByNEId({}, devices), 0);
    EXPECT_TRUE(qdvs.takeRequests().empty());

    // Values of the wrong type are converted where possible: the name 5 becomes "5" and 2.9 is cut
    // to 2, while null and [] give empty strings. The 3 is not an object but still counts as a
    // second, empty device.
    qdvs.willAnswer(
        R"([{"resId":"a","name":5,"logicID":7,"container":true,"devTypeID":2.9,"sn":null,"version":[]},3])");
    EXPECT_EQ(httpProxyGetBatchDeviceInfoByNEId({7, 9}, devices), 0);
    ASSERT_EQ(devices.size(), 2);
    EXPECT_EQ(show(devices.front()), R"({"a","5","","","","","","","","","","","","","","",2,0,7,true})");
    // The condition is percent-encoded JSON, with %0A for the line end of the writer. Commas stay
    // unencoded, which the counting of ids further down relies on.
    EXPECT_EQ(
        qdvs.takeRequests().at(0)["path"],
        "/rest/resource/v3/instances/objects/SYS_NetworkDevice?condition=%7B%22condition%22:%7B%22logOp%22:%22or%22,"
        "%22simple%22:%5B%7B%22caseSensitive%22:true,%22name%22:%22logicID%22,%22operator%22:%22in%22,%22value%22:"
        "%5B7,9%5D%7D%5D%7D%7D%0A");

    // 450 ids need three queries of at most 200 each, so three answers are queued.
    std::list<unsigned int> ids(450);
    std::iota(ids.begin(), ids.end(), 1000);
    for (int i = 0; i < 3; ++i) qdvs.willAnswer("[{}]");
    EXPECT_EQ(httpProxyGetBatchDeviceInfoByNEId(ids, devices), 0);
    std::vector<long> sizes;
    // A path has 4 commas outside the list of ids and n - 1 within it, so subtracting 3 gives n:
    // for 200 ids, 199 + 4 - 3 = 200.
    for (const Json::Value& request : qdvs.takeRequests())
        sizes.push_back(std::ranges::count(request["path"].asString(), ',') - 3);
    EXPECT_EQ(sizes, (std::vector<long>{200, 200, 50}));
    // Devices are appended: the 2 from the first call plus one from each of the three queries.
    EXPECT_EQ(devices.size(), 5);

    // 400 ids make two queries. The second is answered with an object instead of an array, which
    // fails the whole call.
    ids.resize(400);
    qdvs.willAnswer("[{}]");
    qdvs.willAnswer("{}");
    EXPECT_EQ(httpProxyGetBatchDeviceInfoByNEId(ids, devices), 1);
    EXPECT_EQ(devices.size(), 6) << "the devices of the first query are kept";
}

TEST(QdvsAddress, OfThisServer) {
    // Entries are separated by semicolons and pair a local address with a server address. The
    // malformed a:b:c and the empty entry must be passed over to reach the last one.
    const std::string list = "198.51.100.1:192.0.2.10;a:b:c;;198.51.100.2:192.0.2.20";
    // A value without a semicolon is returned whole, even when it contains a colon and its first
    // half matches the local address. In a list, an unknown or empty local address gives an empty
    // result.
    const struct {
        std::string configured, local, address;
    } cases[] = {{"192.0.2.10", "", "192.0.2.10"},
                 {"198.51.100.1:192.0.2.10", "198.51.100.1", "198.51.100.1:192.0.2.10"},
                 {list, "198.51.100.2", "192.0.2.20"},
                 {list, "198.51.100.3", ""},
                 {list, "", ""}};
    for (const auto& [configured, local, address] : cases)
        EXPECT_EQ(PMHTTPCmd::mainQdvsAddress(configured, local), address) << configured << " on " << local;
}

} // namespace
