/*
 * Checks the exact text, level, order and, in places, result code of what the loggers write. Each
 * test creates a LogCapture first, calls a logger and then compares the captured lines, mostly
 * against a fixed made-up location so that the expected text does not depend on line numbers.
 * Loggers that work by scope write again on destruction, so their objects must be gone before the
 * comparison. The configuration and operation loggers keep state between calls, which makes the
 * order of calls in their tests significant.
 */
#include "common/result_codes.h"
#include "dbgate/dbgate.h"
#include "loggers/asn_info_logger.h"
#include "loggers/cmd_info_logger.h"
#include "loggers/config_info_logger.h"
#include "loggers/db_logger.h"
#include "loggers/device_info_logger.h"
#include "loggers/operation_log.h"
#include "loggers/utility_logger.h"
#include "snmp/values.h"
#include "tracelog/log_capture.h"
#include "typereflect/Fields.h"

#include <gmock/gmock.h>

namespace {

using namespace testing;

const LocationInfo here("foo.cpp", "bar", 29);
// The class part is the file name without its extension: foo.cpp and bar give foo::bar, followed
// by the file and line.
const std::string place = "foo::bar|foo.cpp:29";

// Joins level and text, so a line at level 3 reading "x" becomes "3 x". Code and method are left
// out and need checks of their own.
std::vector<std::string> texts(const LogCapture& log) {
    std::vector<std::string> all;
    for (const LogLine& line : log.lines()) all.push_back(std::to_string(line.level) + " " + line.text);
    return all;
}

TEST(PMSLogger, WritesByLevel) {
    LogCapture log(1);
    const unsigned long code = 0x1'3900'0003;
    // Levels 2 to 5 are valid. For 1, 6 and 7 the message is replaced by a complaint at level 4.
    // The argument "{}%s" must come out unchanged, which shows that inserted text is not formatted
    // a second time.
    for (int level = 1; level <= 7; ++level)
        CPMSLogger::PMSLogger(EnLogLevel(level), code, "level %d %s", level, "{}%s");
    const std::string wrong = "4 Log Level is not correct.";
    EXPECT_THAT(texts(log), ElementsAre(wrong, "2 level 2 {}%s", "3 level 3 {}%s", "4 level 4 {}%s", "5 level 5 {}%s",
                                        wrong, wrong));
    // Index 4 is the line of level 5. It keeps the low 32 bits of the code, 0x139000003 becoming
    // 0x39000003, while the level 4 line before it carries 0.
    EXPECT_EQ(log.lines()[4].code, 0x39000003u);
    EXPECT_EQ(log.lines()[3].code, 0u);
}

TEST(PMSLogger, TruncatesLongTextsAndOmitsModemAddresses) {
    LogCapture log;
    // The format string alone does not contain the blocked words; they appear once %s is filled
    // in. The check therefore has to work on the finished text.
    CPMSLogger::PMSLogger(EnLogLevel::Error, 0, "no %s here", "CM MAC");
    EXPECT_TRUE(log.lines().empty());
    CPMSLogger::PMSLogger(EnLogLevel::Warn, 0, "%s", std::string(5000, 'x').c_str());
    ASSERT_EQ(log.lines().size(), 2u); // the first line says that the text was too long
    EXPECT_EQ(log.lines()[1].text, std::string(4095, 'x'));
}

TEST(PMSLogger, AddsThePlaceInTheCode) {
    LogCapture log;
    CPMSLogger::writeLog({EnLogLevel::Warn}, "text");
    // The file name contains %s to prove that the place is not treated as part of the format.
    // Otherwise it would consume an argument that was never passed.
    CPMSLogger::writeLog({EnLogLevel::Warn, 0, LocationInfo("100%s.cpp", "bar", 1)}, "%d", 5);
    CPMSLogger::PMSLogger(EnLogLevel::Warn, 0, "text");
    EXPECT_THAT(log.lines()[0].text, MatchesRegex("text .*::TestBody\\|loggers_test.cpp:[0-9]+"));
    EXPECT_EQ(log.lines()[1].text, "5 100%s::bar|100%s.cpp:1");
    std::vector<std::string> methods;
    for (const LogLine& line : log.lines()) methods.push_back(line.method);
    // Without an explicit location the method is that of the caller, here the TestBody that
    // GoogleTest generates.
    EXPECT_THAT(methods, ElementsAre("TestBody", "bar", "TestBody"));
}

TEST(CmdInfoLogger, LogsTheBeginningAndEndOfACommand) {
    LogCapture log;
    const auto handle = [](u32 code) {
        ZarvoCmdMSG message;
        message.header.cmdCode = code;
        message.header.srcProcId = 3010;
        message.header.srcProcHandle = 2;
        // The scope needs a name to live until the lambda returns. It is destroyed before message,
        // which was declared earlier, so the pointer is still valid when the closing line is
        // written.
        const CCmdInfoLogger scope(&message, EnLogLevel::Info, here);
    };
    // These codes write neither a beginning nor an end, and a null message is just as silent. The
    // code used afterwards, 32546, is 0x7F22, directly after the silent 0x7F21.
    for (const u32 silent : {0x7E11, 0x7E56, 0x7F21, 0x88D6, 0x88EF}) handle(silent);
    { const CCmdInfoLogger scope(nullptr); }
    EXPECT_TRUE(log.lines().empty());
    handle(32546);
    const std::string command = " CommandCode : 32546, SenderProcID : 3010, SenderProcHandle : 2. " + place + ".";
    EXPECT_THAT(texts(log),
                ElementsAre("3 PROCESS_COMMAND Received" + command, "3 PROCESS_COMMAND Finished processing" + command));
}

TEST(AsnInfoLogger, LogsFailuresAtAnyLevel) {
    LogCapture log(3);
    const AsnSeqOf<AsnInt> request{7}, response;
    CAsnInfoLogger::logAsnInfo(request, 0, EnLogLevel::Debug, here);
    EXPECT_TRUE(log.lines().empty());
    // A failure passed with Debug is raised to level 5, whereas the Warn on the next call stays at
    // 4. MissingRecord reports an empty list although request holds 7, so the code decides the
    // wording, not the sequence.
    CAsnInfoLogger::logAsnInfo(request, rc::DecodeFailed, EnLogLevel::Debug, here);
    CAsnInfoLogger::logAsnInfo(request, rc::MissingRecord, EnLogLevel::Warn, here);
    // Writes one line per sequence, request first. The empty response still gets its heading, with
    // nothing after it.
    CAsnInfoLogger::logAsnOperInfo(request, response, 0, EnLogLevel::Info, here);
    EXPECT_THAT(texts(log), ElementsAre("5 EXT_API_ERROR: Printing Asn Information : \n- 7 " + place,
                                        "4 EXT_API_ERROR: ASN List is empty. " + place,
                                        "3 EXT_API: Printing Asn Information : \n- 7 " + place,
                                        "3 EXT_API: Printing Asn Information :  " + place));
}

TEST(DBLogger, LogsFailuresAtAnyLevel) {
    LogCapture log(3);
    const dao::CExecStatus ok, failed(dao::CExecStatus::Failed, 0, "");
    CDBLogger::logDBQueryInfo("q", ok, 0, EnLogLevel::Debug, here);
    CDBLogger::logDBQueryInfo("q", ok, 0, EnLogLevel::Info, here);
    CDBLogger::logDBQueryInfo("q", failed, rc::StatementFailed, EnLogLevel::Warn, here);
    // Success at Debug leaves no line, but a failure at Debug comes out at level 5. At Warn it
    // keeps level 4.
    CDBLogger::logDBQueryInfo("q", failed, rc::StatementFailed, EnLogLevel::Debug, here);
    CDBLogger::logDBConnectionError(EnLogLevel::Error, here);
    const std::string failure = " DB_OUERY_EXEC_ERROR: DB Query : q, status.errorCode:956301576 " + place;
    EXPECT_THAT(texts(log), ElementsAre("3 DB_OUERY_EXEC: DB Query : q " + place, "4" + failure, "5" + failure,
                                        "5 GET_DB_CONNECTION_ERROR: : Failed to get DB Connection " + place));
    // The call passes no result code, so the logger supplies NoConnection itself.
    EXPECT_EQ(log.lines().back().code, rc::NoConnection);
}

TEST(ConfigInfoLogger, LogsChangesButNoPasswords) {
    LogCapture log;
    CConfigInfoLogger::logConfigUpdateValue("EMPTY", "", here);
    // The last value of a key is remembered between calls and starts out empty. The first 5 is a
    // change from nothing, the second 5 writes nothing, and 6 is logged as a change from 5. Use
    // new key names in further tests, since no object here limits how long the values live.
    for (const char* value : {"5", "5", "6"}) CConfigInfoLogger::logConfigUpdateValue("KEY", value, here);
    CConfigInfoLogger::logConfigUpdateValue("ZOVK_PWD", "secret", here);
    const std::string start = "3 CONFIG_VALUE : The Config Value for ";
    EXPECT_THAT(texts(log),
                ElementsAre(start + "KEY is updated from  to 5 " + place, start + "KEY is updated from 5 to 6 " + place,
                            start + "ZOVK_PWD is updated from  to ****** " + place));
}

TEST(DeviceInfoLogger, LogsTheDeviceAndTheExchangedData) {
    LogCapture log(3);
    StDeviceInfo device{.ulDevId = 7, .usDevTypeID = 3, .strDevVersion = "V1", .strDeviceIpAddress = "10.0.0.1"};
    device.stSnmpPara.usTimeout = 5;
    Pdu pdu, failed;
    pdu += Vb(Oid("1.3.6.1.2.1.1.5.0"), OctetStr("name"));
    // The value under this OID must not be logged: the expected text shows its OID with nothing
    // after "Value : ".
    pdu += Vb(Oid("1.3.6.1.4.1.32473.5.25.190.2.1.1.9.3"), OctetStr("secret"));
    failed += Vb(Oid("1.3.6"));
    failed.set_error(2, 1);

    // The device line comes first. The empty PDU is reported on its own line ahead of the others,
    // whose texts are gathered into one entry. An error index of 0 prints as blank, while
    // set_error(2, 1) prints 1.
    CDeviceInfoLogger::logDeviceOperInfo(&device, {pdu, Pdu(), failed}, 0, EnLogLevel::Info, here);
    CDeviceInfoLogger::logDeviceInfo(nullptr, rc::Failed, EnLogLevel::Info, here);
    // Adds no line: unlike the ASN and database loggers, this one does not raise a failure logged
    // at Debug.
    CDeviceInfoLogger::logDeviceInfo(&device, rc::Failed, EnLogLevel::Debug, here);
    const std::string printed =
        "Printing Device Information: Dev IP : 10.0.0.1, Dev ID:7,Dev Type ID:3, Dev Version:V1, "
        "Dev Status:0, SNMP Version:0 TimeOut:5, Retries:0 " +
        place;
    EXPECT_THAT(
        texts(log),
        ElementsAre("3 " + printed, "3 PDU received is not valid. " + place,
                    "3 DEV_COMMUN:Error Index : \nOID : 1.3.6.1.2.1.1.5.0\nValue : name"
                    "\nOID : 1.3.6.1.4.1.32473.5.25.190.2.1.1.9.3\nValue : Error Index : 1\nOID : 1.3.6\nValue :  " +
                        place,
                    "3 DEV_COMMUN_ERROR: Device Info Pointer is NULL " + place));

    // Version 3 adds a second entry with the V3 details. Four lines exist already, so this one is
    // index 5, and after a failure it is written at level 5 even though Info was passed.
    device.stSnmpPara.iVersion = 3;
    CDeviceInfoLogger::logDeviceInfo(&device, rc::Failed, EnLogLevel::Info, here);
    ASSERT_EQ(log.lines().size(), 6u);
    EXPECT_EQ(log.lines()[5].level, 5);
    EXPECT_EQ(log.lines()[5].text,
              "Printing Device SNMP V3 Information: Engine ID:, ContextName:ContextID:,AuthProtocol:0 " + place);
}

TEST(DeviceInfoLogger, NeverLogsSecrets) {
    StDeviceInfo device;
    // Fills every string field with its own name, for example "value of strContextName", so a
    // leaked field betrays itself in the log. New string fields are covered without changing this
    // loop. The constexpr test is needed because fields of other types could not take the
    // assignment.
    refl::forEachField(device.stSnmpPara, [](std::string_view name, auto& member) {
        if constexpr (std::same_as<std::decay_t<decltype(member)>, std::string>)
            member = std::string("value of ").append(name);
    });
    device.stSnmpPara.iVersion = 3;
    LogCapture log;
    CDeviceInfoLogger::printInfo(device, EnLogLevel::Info, 0);
    // Proves that the filled values do reach the log; without it the checks below would also pass
    // on empty output.
    EXPECT_TRUE(log.has("value of strContextName"));
    // Matching is by case-sensitive parts of field names. A new secret field whose name contains
    // none of these needs an entry here.
    for (const char* secret : {"Community", "Pwd", "UserName"})
        for (const LogLine& line : log.lines()) EXPECT_THAT(line.text, Not(HasSubstr(secret)));
}

TEST(UtilityLogger, LogsTheTimeSpentInAScope) {
    LogCapture log;
    { const CUtilityLogger scope("work", here); }
    { const CUtilityLogger scope(here); }
    // Only a named scope writes a start line, so two scopes give three lines. The time varies and
    // is matched as digits, and the unnamed scope leaves a double space after Finish.
    EXPECT_THAT(texts(log),
                ElementsAre("4 FUNC_EXEC_TIME : Start work " + place,
                            MatchesRegex("3 FUNC_EXEC_TIME : Finish work The Time taken by method foo::bar is "
                                         "[0-9]+ MilliSeconds foo::bar.*"),
                            StartsWith("3 FUNC_EXEC_TIME : Finish  The Time")));
}

TEST(OperationLog, MustBeInitialised) {
    LogCapture log;
    // Before initialize the text is dropped and a warning is written in its place. This only holds
    // if nothing earlier in the same process has initialised the log.
    CLogInterface::writeOperationLog("early");
    CLogInterface::initialize("operation");
    // The text is written as it stands, so a percent sign in it needs no escaping.
    CLogInterface::writeOperationLog("with %s");
    EXPECT_THAT(texts(log),
                ElementsAre("4 Log Manager is not initialized... initialize the log manager first", "3 with %s"));
}

} // namespace
