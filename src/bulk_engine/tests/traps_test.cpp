// How a device's trap reaches its adapter, with real traps.
#include "bulk_device.h"
#include "bulk_engine/uploads/CCommonFunctions.h"
#include "bulk_engine/uploads/CTrapNotificationTask.h"
#include "bulk_engine/uploads/bulk_files.h"
#include "messages/commands.h"
#include "messages/topology.h"
#include "snmp/testing/snmpd.h"
#include "snmp/testing/snmptrap.h"
#include "tracelog/log_capture.h"
#include "zarvo_cipher/zarvo_cipher.h"

namespace {

// The bindings are appended straight to the trap's OID, so they must start with a space, as the
// result of bindingsOf does.
std::string sentBySnmptrap(const std::string& credentials, const std::string& bindings) {
    return snmptrap(credentials + " HOST 100 1.3.6.1.4.1.32473.0.1" + bindings);
}

// Builds the seven bindings that handleTrapNotification expects, in its order: the OIDs ending in
// 4, 5, 6 and 7 stand at positions 3 to 6 of the PDU, so the client index is 3. A value for third
// goes in after the second binding and makes eight. state holds type and value, such as "i 2", and
// may carry further bindings after them.
std::string bindingsOf(const std::string& clientFiles, const std::string& destination, const std::string& state,
                       const std::string& third = "") {
    const std::string oid = " 1.3.6.1.4.1.32473.1.";
    return oid + "1 i 0" + oid + "2 i 0" + third + oid + "3 i 0" + oid + "4 i 3" + oid + "5 s '" + clientFiles + "'" +
           oid + "6 s '" + destination + "'" + oid + "7 " + state;
}

// Sends traps through the real task to a recording adapter and compares its calls as text. The
// clock stands still, so the expected texts can contain a time.
class BulkFileTraps : public BulkDevice {
protected:
    // Takes the same way as a received message: the report is encoded, wrapped in a command and
    // decoded again by the task. devId is the device that the report names as the sender,
    // independent of the device in the file names.
    static void handle(const std::string& trap, u32 devId = 12) {
        AsnSendTrapStrc report;
        report.strTrapPdu.assign(trap);
        report.ulDevID = devId;
        ZarvoCmdMSG message(cmd::TrapReceived, {kBulkCollectorProcess, 0}, AsnType(report).encoded());
        CTrapNotificationTask(nullptr, "CTrapNotificationTask").ZarvoTaskCmdRecv(&message);
    }
    std::string callsOf(const std::string& trap) {
        handle(trap);
        return calls();
    }
    // Writes each call as operation, space, number of tasks and ";", so one string checks all of
    // them. No call gives "". Taking the calls also removes them, so the next trap starts from
    // nothing.
    std::string calls() {
        std::string calls;
        for (const auto& [operation, tasks] : adapter().takeCalls())
            calls += operation + " " + std::to_string(tasks.size()) + ";";
        return calls;
    }

    FixedClock clock{refl::CDateTime(2026, 5, 4, 10, 37, 12)};
    const std::string v2 = "-v2c -c public";
    const std::string known = "a|D12_G15_T1_I7_x";
    // The 3 after FTPINDEX is the fourth binding, the 2 after FTPSTATUS is the state, and the last
    // 1 is the number of tasks.
    const std::string expected = "parseBulkFile f.csv@FTPINDEX3@FTPCLIENTFILEa|D12_G15_T1_I7_x@FTPSTATUS2@TRAPTYPE1@"
                                 "CURRTIME10:00:00 04/05/2026@ 1;";
};

} // namespace

TEST_F(BulkFileTraps, PassAFileToItsAdapter) {
    enter({collection(1)});
    EXPECT_EQ(callsOf(sentBySnmptrap(v2, bindingsOf(known, "f.csv", "i 2"))), expected);
    // 240 letters and the 16 characters after them make a text of 256, one more than a single
    // length byte can express.
    EXPECT_NE(callsOf(sentBySnmptrap(v2, bindingsOf(std::string(240, 'a') + "|D12_G15_T1_I7_x", "f.csv", "i 2"))), "");
    // Each case breaks one condition: a state other than 2, a state sent as text (which reads as
    // 9), no "|" before the name, a template without a task, a name without an indicator group,
    // and an eighth binding.
    const struct {
        std::string clientFiles, state, warning;
    } refused[] = {
        {known, "i 3", "FTP state is not success, the FTP Client state is nFTPClientState :3"},
        {known, "s 2", "the FTP Client state is nFTPClientState :9"},
        {"D12_G15_T1_I7_x", "i 2", "There is no client file Name for DestFileName - f.csv"},
        {"a|D12_G15_T9_I7_x", "i 2", "Failed to get Collection Task for stDevKey"},
        {"a|D12", "i 2", "Failed to Get TaskKey From FileName"},
        {known, "i 2 1.3.6.1.4.1.32473.1.8 i 1", "Size of Trap Msg is 8"},
    };
    for (const auto& [clientFiles, state, warning] : refused) {
        // A new capture for each case, so that a warning from an earlier case can't satisfy this
        // one.
        const LogCapture log(4);
        EXPECT_EQ(callsOf(sentBySnmptrap(v2, bindingsOf(clientFiles, "f.csv", state))), "") << warning;
        EXPECT_TRUE(log.has(warning)) << warning;
    }
}

// A file name holds no collection type, so a DataAndTca task must be found by the same name.
TEST_F(BulkFileTraps, FindTasksOfEveryType) {
    enter({collection(1, EnCollectionType::DataAndTca)});
    EXPECT_EQ(callsOf(sentBySnmptrap(v2, bindingsOf(known, "f.csv", "i 2"))), expected);
}

TEST_F(BulkFileTraps, AreOptionalForDevicesThatRenameTheirUploads) {
    // With this attribute isNESupportRename returns true for the device, and
    // handleTrapNotification drops its traps unless g_bDLMBulkTrapHandle is set.
    installation.run("UPDATE TDT_BULK_DEV_ATTR SET RENAME_SUPPORT = 1");
    enter({collection(1)});
    const std::string trap = sentBySnmptrap(v2, bindingsOf(known, "f.csv", "i 2"));
    EXPECT_EQ(callsOf(trap), "") << "the file is looked for in the directory";
    g_bDLMBulkTrapHandle = true;
    EXPECT_EQ(callsOf(trap), expected);
    // The flag is global and would change the outcome of later tests. A failed EXPECT doesn't
    // leave the test, so this line is still reached.
    g_bDLMBulkTrapHandle = false;
}

TEST_F(BulkFileTraps, ChangeNothingIfTheyAreDamaged) {
    enter({collection(1)});
    const std::string trap = sentBySnmptrap(v2, bindingsOf(known, "f.csv", "i 2"));
    // An intact trap, but from a device other than the one with the collection.
    handle(trap, 99);
    // Cuts the trap at every third length, starting with an empty one.
    for (std::size_t length = 0; length < trap.size(); length += 3) handle(trap.substr(0, length));
    for (std::size_t at = 0; at < 40; ++at) { // damaged in its frame
        // A fresh copy each time, so exactly one byte is wrong.
        std::string damaged = trap;
        damaged[at] = static_cast<char>(0xFF);
        handle(damaged);
    }
    handle(std::string(20000, '0'));
    // Some damaged bytes may not matter to the decoder, so a call is allowed, but only one that
    // parses a file. The collection must remain in either case.
    for (const auto& call : adapter().takeCalls()) EXPECT_TRUE(call.operation.starts_with("parseBulkFile"));
    EXPECT_EQ(CCollectTaskInfo::getInstance()->getCollectionsOfDevice(12).size(), 1u);
}

TEST_F(BulkFileTraps, AreNotNeededToFindFiles) {
    enter({collection(1), collection(2, EnCollectionType::DataAndTca)});
    // The second one belongs to the same task now.
    adapter().rows = {{3, {"D12_G15_T1_I7", ""}}, {5, {"D12_G15_I99", "", {7}}}};
    // Registers the same recording adapter for Y1731 too, because names with "Y1731_EXT" are
    // looked up under that type.
    CAdapterFactory::getInstance()->registerAdapterInterface(
        {100, ADAPTER_INTER_FACE_TYPE::Config, EnCollectorType::Y1731},
        [](ADAPTER_INTER_FACE_TYPE, void*) -> void* { return findAdapter({100}); });
    // tasks is how many tasks the adapter receives; 0 means that it isn't called. Rows 3 and 5
    // exist and row 4 doesn't, so "1:3,1:4" still gives one task: an unknown row doesn't spoil the
    // known one.
    const struct {
        std::string file;
        int tasks;
    } cases[] = {
        {"version2|x|12|1:3,1:4", 1},
        {"version2|x|12|1:4", 0},
        {"version2|x|12|1:5", 1},
        {"version2|x|99|1:3", 0},
        {"a_PNM_D12_b|1:3", 1},
        {"a_PNM_12|1:3", 0},
        {"nothing", 0},
        {"Y1731_EXT|version2|x|12|1:3", 2},
        {"Y1731_EXT|version2|x|12|1:4", 0},
    };
    for (const auto& [file, tasks] : cases) {
        // The result is 0 even if no task is found, so only the recorded calls tell the cases
        // apart.
        EXPECT_EQ(parseDLMNoTrapFile(file), 0);
        // Without a trap there is no client index, client name or state, so fixed values take
        // their place in the text.
        EXPECT_EQ(calls(), tasks == 0 ? ""
                                      : "parseBulkFile " + file +
                                            "@FTPINDEX1@FTPCLIENTFILEDEFALUT_CLIENTNAME@FTPSTATUS2@TRAPTYPE1@CURRTIME"
                                            "10:00:00 04/05/2026@ " +
                                            std::to_string(tasks) + ";");
    }
    adapter().rows.clear();
}

// The stored engine id belongs to an engine that the device no longer has.
TEST_F(BulkFileTraps, AreAcceptedFromANewSnmpEngine) {
    // SNMPv3 keys are derived from the password and the engine id, so keys made for the stored id
    // can't verify a trap from this agent's engine.
    const Snmpd agent("createUser op SHA-256 \"authpass1\" AES \"privpass1\"\nrwuser op priv\n"
                      "exactEngineID 0x80001f8804aabbccdd\n");
    std::string auth, priv;
    ASSERT_EQ(ZARVOAESCipher::encryptEx("authpass1", auth), 0);
    ASSERT_EQ(ZARVOAESCipher::encryptEx("privpass1", priv), 0);
    installation.run("INSERT INTO INV_DEVICE (DEV_ID, DEV_TYPE_ID, DEV_VERSION_ID, DEV_NAME, IP_ADDR) VALUES "
                     "(13, 100, 1, 'NE-13', '127.0.0.1'); INSERT INTO INV_DEV_ACCESS (DEV_ID) VALUES (13);"
                     "INSERT INTO INV_SNMP_PARA (DEV_ID, VERSION, PORT, USER_NAME, AUTH_PROTOCOL, AUTH_PWD, "
                     "PRIV_PROTOCOL, PRIV_PWD, ENGINE_ID) VALUES (13, 3, " +
                     std::to_string(agent.port()) + ", 'op', 5, '" + auth + "', 4, '" + priv +
                     "', '80001f8804ffffffff')");
    // A copy, so that the collection can move to device 13. The device stands in both the index
    // and the resource id, and both must agree.
    auto third = std::make_shared<_stPMCollectionInfo>(*collection(1));
    third->oPMRes.uNeID = third->oCollectionIndex.uNeID = 13;
    third->oPMRes.strResID = third->oCollectionIndex.strResID = "NE=13,PORT=1";
    enter({third});
    const std::string v3 = "-v3 -e 0x80001f8804aabbccdd -u op -l authPriv -a SHA-256 -A authpass1 -x AES -X privpass1";
    const std::string names = "a|D13_G15_T1_I7_x";
    handle(sentBySnmptrap(v3, bindingsOf(names, "f.csv", "i 2", " 1.3.6.1.4.1.32473.1.9 i 17")), 13);
    EXPECT_EQ(adapter().takeCalls().size(), 1u);
    // The privacy password is the last option in v3, so the "x" lengthens it and the trap is
    // encrypted with another key.
    handle(sentBySnmptrap(v3 + "x", bindingsOf(names, "f.csv", "i 2", " 1.3.6.1.4.1.32473.1.9 i 17")), 13);
    EXPECT_TRUE(adapter().takeCalls().empty()) << "of somebody with another key";
}

// The key starts with 9 in every number, which shows the fields that were left alone:
// "D7_G15_I3.dat" has no template and keeps 9. "D7" fails without storing its device, while
// "nothing" returns 0 and changes nothing, so 0 doesn't prove that a field was found.
TEST(BulkFileNames, IdentifyTheirTask) {
    const struct {
        std::string name;
        u32 result, device, period, tmpl, group;
    } cases[] = {
        {"D21_G15_T4_I180_x", 0, 21, 15, 4, 180},
        {"D7_G15_I3.dat", 0, 7, 15, 9, 3},
        {"I3", 0, 9, 9, 9, 3},
        {"nothing", 0, 9, 9, 9, 9},
        {"D7", rc::Failed, 9, 9, 9, 9},
        {"", rc::Failed, 9, 9, 9, 9},
    };
    for (const auto& [name, result, device, period, tmpl, group] : cases) {
        StTaskKey key{9, 9, 9, EnCollectionType::Data, 9};
        EXPECT_EQ(CCommonFunctions::getTaskKeyFromFileName(name, key), result) << name;
        EXPECT_EQ(key, (StTaskKey{device, group, period, EnCollectionType::Data, tmpl})) << name;
    }
}

// The row is the number after ":" or "/", so "6/3" gives 3, and the text from "@" on is ignored,
// even its "9:9". Fields before "version2" are skipped. A missing separator gives row -1 but keeps
// the device; device 0 gives no rows.
TEST(BulkFileNames, IdentifyRowsOnTheDevice) {
    using Rows = std::set<int>;
    const struct {
        std::string text;
        int device;
        Rows rows;
    } cases[] = {
        {"version2|x|12|1:5,2:6", 12, {5, 6}},
        {"version2|bulk_statistics|12|041000|6/3@FTPINDEX1@FTPCLIENTFILEa|b|9:9@", 12, {3}},
        {"version2|x|12|5", 12, {-1}},
        {"version2|x|0|1:5", 0, {}},
        {"version2|12", 0, {}},
        {"a|b|c|Y1731_EXT|version2|x|12|1:5", 12, {5}},
        {"no separator", 0, {}},
    };
    for (const auto& [text, device, rows] : cases) {
        // Not 0, so that the cases expecting 0 prove that the function sets it.
        int found = -1;
        Rows indexes;
        CCommonFunctions::parseBulkFileName(text, found, indexes);
        EXPECT_EQ(found, device) << text;
        EXPECT_EQ(indexes, rows) << text;
    }
}
