/*
 * Turns one table of numbers, names and texts into an enum and into a function that prints its
 * values, and wraps such a number for returning it to callers. The table is expanded twice with
 * different row macros, so a new row reaches both places without further edits. The enum rejects a
 * repeated name and the switch in the print function a repeated number. Result stores the bare
 * number and does not compare it with the table, so a number that came from elsewhere passes
 * through unchanged. Success is 0 and has no row; it is a separate enumerator.
 */
#pragma once

#include "zarvo_sdk/types.h"

#include <ostream>

// The results of operations: 0, or a number that operators, logs and neighbouring systems know by its text.
//
// For a new result, use the row that says the same. Otherwise add one, in ascending order, with the number that the
// neighbouring systems expect. Never use the numbers anywhere else. If callers only need to know whether an operation
// worked, return bool.
#define PM_RESULT_CODES(CODE)                                                                                          \
    CODE(9999, NoFolder, "The folder could not be created")                                                            \
    CODE(21061989, NoOldArchive, "No old archive is left that could be deleted to make room")                          \
    CODE(0x39000001, EncodeFailed, "The message cannot be encoded")                                                    \
    CODE(0x39000002, DecodeFailed, "The message cannot be decoded")                                                    \
    CODE(0x39000003, Failed, "The operation failed")                                                                   \
    CODE(0x39000004, NoMemory, "Out of memory")                                                                        \
    CODE(0x39000006, InvalidDeviceId, "No such device")                                                                \
    CODE(0x39000007, NoDeviceOfType, "No device of this type")                                                         \
    CODE(0x39000012, SendFailed, "The message could not be sent, or was not answered")                                 \
    CODE(0x39000013, NoOperands, "The formula has no operands")                                                        \
    CODE(0x39000016, MissingRecord, "Nothing was passed or found")                                                     \
    CODE(0x39000018, EmptyInput, "Empty input")                                                                        \
    CODE(0x3900001A, NoTestSide, "The SLA test does not say whether the device is its source or destination")          \
    CODE(0x3900001B, NoMibIndex, "The resource has no MIB index")                                                      \
    CODE(0x39000020, DeviceOffline, "The device is offline")                                                           \
    CODE(0x39000021, BadPath, "The path or the task manager is not available")                                         \
    CODE(0x39000022, DirectoryFailed, "The directory cannot be used")                                                  \
    CODE(0x39000023, DiskFull, "The disk is full")                                                                     \
    CODE(0x39000024, FileVanished, "The file does not exist")                                                          \
    CODE(0x39000025, FileFailed, "The file cannot be read or written")                                                 \
    CODE(0x39000101, NoConnection, "The database is not available")                                                    \
    CODE(0x39000103, QueryFailed, "The database query failed")                                                         \
    CODE(0x39000105, InsertFailed, "Rows could not be inserted")                                                       \
    CODE(0x39000106, DeleteFailed, "Rows could not be deleted")                                                        \
    CODE(0x39000107, IndexFailed, "The index could not be created")                                                    \
    CODE(0x39000108, StatementFailed, "The database operation failed")                                                 \
    CODE(0x39000109, NoRows, "Nothing found in the database")                                                          \
    CODE(0x39000111, SeveralRows, "More than one row found")                                                           \
    CODE(0x39000112, NoFlowInstanceId, "No new identifier could be created")                                           \
    CODE(0x39000115, UnknownTemplateType, "Unknown type of template")                                                  \
    CODE(0x39000201, NoCollectionLeft, "No collection is left to process")                                             \
    CODE(0x39000203, InvalidCollection, "The collection is not valid")                                                 \
    CODE(0x39000204, NoneSucceeded, "No collection succeeded")                                                         \
    CODE(0x39000207, NotRegistered, "The collection is not registered")                                                \
    CODE(0x39000208, NothingToChange, "Nothing to change")                                                             \
    CODE(0x39000209, NotAllScheduled, "The schedule could not change every collection")                                \
    CODE(0x39000210, NoV3Session, "No session for SNMPv3")                                                             \
    CODE(0x39000211, RequestNotSent, "The request was not sent")                                                       \
    CODE(0x39000212, NoPdu, "No SNMP request could be built")                                                          \
    CODE(0x39000213, UnknownMibOid, "The formula contains an unknown MIB object")                                      \
    CODE(0x39000215, PlanNotCached, "The schedule policy is not loaded")                                               \
    CODE(0x39000216, UnknownPlan, "No such schedule policy")                                                           \
    CODE(0x39000217, DeviceKeepsTask, "The device did not delete its task")                                            \
    CODE(0x39000219, PeriodNotSet, "The device did not accept the collection period")                                  \
    CODE(0x39000221, NoIndicators, "No indicators for this device")                                                    \
    CODE(0x39000222, NoSnmpData, "The device returned no data")                                                        \
    CODE(0x39000223, UnknownOperation, "Unknown operation")                                                            \
    CODE(0x39000224, LoadFailed, "Loading failed")                                                                     \
    CODE(0x39000225, RowsNotStored, "The data was not stored")                                                         \
    CODE(0x39000303, UnknownTemplate, "No such template")                                                              \
    CODE(0x39000307, NoResourceStyle, "The resource type has no style")                                                \
    CODE(0x39000308, NoStyle, "No template applies")                                                                   \
    CODE(0x3900030A, EmptyServerAnswer, "The PM server knows none of the devices")                                     \
    CODE(0x3900030B, NeManagerUnreachable, "The NE manager does not answer")                                           \
    CODE(0x39000313, IndicatorGroupFailed, "The indicator group could not be read")                                    \
    CODE(0x39000406, EmptyRequest, "The request is empty")                                                             \
    CODE(0x39000410, NotANumber, "The object's value is not a number")                                                 \
    CODE(0x39000412, NoMatchInRTP, "The device returned different objects than requested")                             \
    CODE(0x39000413, ReadFailed, "The device could not be read")                                                       \
    CODE(0x39000417, NoValue, "The object has no value")                                                               \
    CODE(0x39000420, NoSnmpSession, "No SNMP session")                                                                 \
    CODE(0x39000430, DeviceTimeout, "The device does not answer")                                                      \
    CODE(0x39000436, NoSnmpTarget, "The device cannot be reached by SNMP")                                             \
    CODE(0x39000451, V3UserFailed, "The SNMPv3 user could not be registered")                                          \
    CODE(0x39000458, NoMatch, "The device returned different objects than requested")                                  \
    CODE(0x39000489, SnmpFailed, "The SNMP request failed")                                                            \
    CODE(0x39000490, NoNewRecord, "No new record")                                                                     \
    CODE(0x39000493, UnknownFilter, "Unknown kind of filter")                                                          \
    CODE(0x39000496, DeviceUnchanged, "Nothing about the device has changed")                                          \
    CODE(0x39000498, FormulaNotPrepared, "The formulas could not be prepared")                                         \
    CODE(0x39000500, UnknownCollection, "No such collection")                                                          \
    CODE(0x39000503, CollectionExists, "The collection already exists")                                                \
    CODE(0x39000512, NoSlaTemplate, "No SLA template")                                                                 \
    CODE(0x39000519, DeviceTableFull, "The device's task table is full")                                               \
    CODE(0x39000523, DataFileNotOpened, "The statistics file cannot be opened")                                        \
    CODE(0x39000525, NoCurrentDirectory, "The device does not report where its statistics files are")                  \
    CODE(0x39000527, InvalidTime, "Not a valid time")                                                                  \
    CODE(0x39000535, NoFtpSettings, "There are no settings for file transfer")                                         \
    CODE(0x39000538, NoDeviceRecord, "No device")                                                                      \
    CODE(0x39000539, NoOutput, "There is no place for the value")                                                      \
    CODE(0x39000541, NoBulkAttributes, "The device type has no bulk attributes")                                       \
    CODE(0x39000543, NothingToDelete, "Nothing to delete")                                                             \
    CODE(0x39000547, NullTask, "No collect task")                                                                      \
    CODE(0x39000801, NoDeviceId, "No device id")                                                                       \
    CODE(0x39000802, NoDeviceVersion, "The device's detailed version is not known")                                    \
    CODE(0x39000803, NoDevicesOfVersion, "No device of this type and version")                                         \
    CODE(0x39000804, NoDeviceIp, "The device has no address")                                                          \
    CODE(0x39000805, NoDeviceInfo, "No information about the device")                                                  \
    CODE(0x39000806, NoDeviceProperty, "No properties of the device")                                                  \
    CODE(0x39000807, NoDeviceProtocol, "The device's protocol is not known")                                           \
    CODE(0x39000808, NoSnmpParameters, "The device has no SNMP parameters")                                            \
    CODE(0x39000809, DeviceIdZero, "The device id is 0")                                                               \
    CODE(0x39000810, NoTypeInfo, "The device type is not known")                                                       \
    CODE(0x39000811, NoTypeVersionInfo, "The version of the device type is not known")                                 \
    CODE(0x39000814, NoVersionName, "The device's version is not known")                                               \
    CODE(0x39000815, NoZone, "The device's time zone is not known")                                                    \
    CODE(0x39000816, NoNeTime, "The time of the NE could not be calculated")                                           \
    CODE(0x39000817, NoUtcTime, "The UTC time could not be calculated")                                                \
    CODE(0x39000A03, V3SecurityLevel, "SNMPv3: the device does not support this security level")                       \
    CODE(0x39000A04, V3TimeWindow, "SNMPv3: outside the device's time window")                                         \
    CODE(0x39000A05, V3UnknownUser, "SNMPv3: the device does not know the user")                                       \
    CODE(0x39000A06, V3UnknownEngine, "SNMPv3: the device has another engine id")                                      \
    CODE(0x39000A07, V3WrongDigest, "SNMPv3: wrong authentication protocol or password")                               \
    CODE(0x39000A08, V3DecryptionFailed, "SNMPv3: wrong privacy protocol or password")                                 \
    CODE(0x39000A0B, MibNotSupported, "The device type has no such MIB")                                               \
    CODE(0x39000A0C, TestsNotChanged, "Some SLA tests could not be changed")                                           \
    CODE(0x39000A0D, SlaPathFailed, "The SLA test could not be set up")                                                \
    CODE(0x39000A0E, NotAllChanged, "Some collections could not be changed")                                           \
    CODE(0x39000A0F, TestNotRemoved, "The SLA test could not be removed from the device")                              \
    CODE(0x39000A10, NoExtAttributes, "The resource has no additional attributes")                                     \
    CODE(0x39000A13, PlainTemplate, "Not an SLA template")                                                             \
    CODE(0x39000A16, FormulaEmpty, "The formula is empty, or an operator has no value")                                \
    CODE(0x39000A17, UnknownDevice, "The device is not known")                                                         \
    CODE(0x39000A18, FormulaMalformed, "The formula is malformed")                                                     \
    CODE(0x39000A1A, PathRefused, "The path is not allowed")                                                           \
    CODE(0x39000A1E, NoFtpDirectory, "No directory for finished files")                                                \
    CODE(0x39000A26, OneResourceType, "The indicator group has one resource type")                                     \
    CODE(0x39000A27, ProcessStopping, "The process is stopping")                                                       \
    CODE(0x39000A39, FormulaInvalid, "The formula is not valid, or only a part succeeded")                             \
    CODE(0x39000AE4, RTPWithoutIndicators, "The real-time request contains no indicators")                             \
    CODE(0x39000AE5, RTPWithoutResources, "The real-time request contains no resources")                               \
    CODE(0x39000AE6, NoRTPSession, "No such real-time session")                                                        \
    CODE(0x39000AE7, RTPNotUpdated, "The real-time session could not be updated")                                      \
    CODE(0x39000AE9, RTPPartlyUpdated, "Parts of the real-time session could not be updated")                          \
    CODE(0x39000AF5, NoKeyService, "The remote system has no service for public keys")                                 \
    CODE(0x39000B20, NoSuchOperand, "The formula refers to an operand that does not exist")                            \
    CODE(0x39000B21, NoAdapter, "No adapter for this device type")                                                     \
    CODE(0x39000B2B, NoFtpAccount, "No account for file transfer")                                                     \
    CODE(0x39000B2C, IndicatorNotSupported, "The device does not support the indicator")                               \
    CODE(0x39000B31, NothingSupported, "The device supports none of the requested indicators")                         \
    CODE(0x39000B34, NoCollectionsOfDevice, "The device has no collections")                                           \
    CODE(0x39000B37, NoFileType, "The indicator group has no file type")                                               \
    CODE(0x39000B38, NoAlarmTable, "No alarm table is in use")                                                         \
    CODE(0x39000B40, IndicatorListFailed, "The indicators could not be read")                                          \
    CODE(0x39000B42, InputRefused, "The input is not understood")                                                      \
    CODE(0x39000B45, ClockPeriodOnly, "Clock measurements only support a period of 15 minutes")                        \
    CODE(0x39000B47, NoInterfaceType, "No interface can be assigned to a device")                                      \
    CODE(0x39000B4D, RTPNotStarted, "The real-time session could not be started")                                      \
    CODE(0x39000B50, NoSpaceLeft, "No space for a new file")                                                           \
    CODE(0x39000B5C, NotInitialised, "Not started yet")                                                                \
    CODE(0x39000B5D, EmptyMibIndex, "The MIB index is empty")                                                          \
    CODE(0x39000B78, DeviceRefused, "The device refused the task")                                                     \
    CODE(0x39000B79, DeviceRefusedResource, "The device refused the resource")                                         \
    CODE(0x39000BA9, ChangeRunning, "Another change is running")                                                       \
    CODE(0x3BB00001, TransferFailed, "The file transfer failed")                                                       \
    CODE(0x3BB00007, LoginRefused, "The server refused user or password")                                              \
    CODE(0x3D000202, LibraryNotOpened, "The library cannot be opened")                                                 \
    CODE(0x3D000204, NoEntryPoint, "A function is missing in the library")                                             \
    CODE(0x3D000301, NoFileHandle, "No file is open")                                                                  \
    CODE(0x3D000401, FileNotWritten, "The file, or the list of files, cannot be written")                              \
    CODE(0x3D000403, DataSetGivenUp, "The data set was discarded")                                                     \
    CODE(0x3D000405, FileInTheWay, "An old file could not be removed")                                                 \
    CODE(0x4007002F, NoTasks, "There are no collection tasks")                                                         \
    CODE(0x40070045, McpFailed, "The device refused the measurement control point")                                    \
    CODE(0x40070046, DcpFailed, "The device refused the data collecting point")                                        \
    CODE(0x40070047, TlpFailed, "The device refused the target logical port")                                          \
    CODE(0x40070049, McpLoadFailed, "The load of the measurement control point could not be read")                     \
    CODE(0x4007004A, IpfpmFailed, "The measurement could not be configured")                                           \
    CODE(0x4007004B, NoInterfaceIndex, "The interface has no index")                                                   \
    CODE(0x4007004C, TlpInfoFailed, "The target logical port could not be read")                                       \
    CODE(0x4007004D, TlpIdFailed, "Could not determine whether the port's id is in use")                               \
    CODE(0x4007004E, McpInstanceFailed, "The measurement control point refused the instance")                          \
    CODE(0x4007004F, DcpInstanceFailed, "The data collecting point refused the instance")                              \
    CODE(0x40070050, InstanceInUse, "The device still uses the instance")                                              \
    CODE(0x40070051, NoSnc, "The interface has no probe controller")                                                   \
    CODE(0x40070053, SncWithoutIpfpm, "The probe controller does not support the measurement")                         \
    CODE(0x40070055, SncOffline, "The probe controller is offline")                                                    \
    CODE(0x40070056, NoProbeAddress, "The probe has no address")                                                       \
    CODE(0x4007005A, NoInterfaceLeft, "No interface is left to measure")                                               \
    CODE(0x4007005B, FlowNotReady, "The flow detection is not ready")                                                  \
    CODE(0x4007005C, FlowTimeout, "The flow detection took too long")                                                  \
    CODE(0x4007007C, PreviousUnfinished, "The previous operation has not finished")                                    \
    CODE(0x400700A6, EvpnNotInNewMode, "The device's mode does not allow collections of EVPN")                         \
    CODE(0x4118011F, UnknownQueryMode, "Unknown kind of history query")

namespace result_codes {
// The fixed type u32 makes every 32-bit number a valid value of Code, also one without an
// enumerator. PrintTo for Result depends on this when it casts whatever number it holds. Without
// the fixed type, the highest row, 0x4118011F, would limit the range to 31 bits, and casting
// 0x80000000 would be undefined. As the enum is not scoped, a Code converts to u32 by itself and
// can be returned where u32 or Result is expected; the way back from u32 to Code needs a cast.
enum Code : u32 {
    // Has to stay 0: a default Result holds this value, and conditions such as "if (result)" rely
    // on success being false. Since it has no row in the table, PrintTo finds no case for it and
    // prints "0x0" instead of a name. Do not give a row the number 0 to change that: the new name
    // would be equal to Ok, and callers would take that result for success.
    Ok = 0,
// Makes one enumerator of each row and drops the text: the row of NoRows becomes "NoRows =
// 0x39000109,". Each enumerator gets its number explicitly, so inserting, moving or removing a row
// leaves the numbers of the others as they are. The comma at the end is needed after the last row
// too, because more enumerators follow. Names from the table share one scope with Ok and the
// additional names below, so a row cannot reuse one of those. A number that does not fit into 32
// bits does not compile.
#define PM_RESULT_CODE(number, name, text) name = number,
    // The row macro is passed by name, without parentheses, so it is not expanded yet.
    // PM_RESULT_CODES first puts the name in place of CODE in every row, and the preprocessor then
    // expands the rows. The macro therefore has to be defined before this line. It is undefined
    // afterwards because PrintTo defines the same name with another body, which is not allowed
    // while the first definition is in force.
    PM_RESULT_CODES(PM_RESULT_CODE)
#undef PM_RESULT_CODE

    // second meanings of some numbers
    CollectionsMerged = NoneSucceeded,
    // Equal to NeManagerUnreachable, 0x3900030B, and so also to TaskNotBuilt below. Whoever
    // receives the number cannot tell which of the three was meant, and one switch cannot have
    // separate cases for them. Names like this one must stay outside the table: as a row, it would
    // repeat a number there, and PrintTo would no longer compile because of two equal case labels.
    NoServerAnswer = NeManagerUnreachable,
    // Shares 0x39000021 with BadPath. The text of that row mentions both the path and the task
    // manager, so it fits either name; keep both parts when you change it.
    NoTaskManager = BadPath,
    // Shares 0x39000A39 with FormulaInvalid, whose text also covers the case that only a part
    // succeeded. The number is not 0, so a caller that merely tests for success treats a partial
    // success like a complete failure. A caller that wants to keep the part that worked has to
    // compare with this name, and must know from the operation itself that no invalid formula is
    // meant.
    PartlyFailed = FormulaInvalid,
    // The third name for 0x3900030B. PrintTo shows it as "NeManagerUnreachable (0x3900030B)",
    // since only the name in the table is printed; remember this when a test reports a name that
    // the tested function does not mention. Like the other additional names, it can only stand
    // after the expansion of the table, because an enumerator has to be declared before its value
    // is used.
    TaskNotBuilt = NeManagerUnreachable,
};

// Lets tests print codes by name.
inline void PrintTo(Code code, std::ostream* out) {
    // Selects by number, so a value that has no row is not an error here but reaches the default
    // branch. This switch is also what keeps the numbers of the table unique. The enum alone would
    // accept two names with the same number, whereas two equal case labels do not compile, even if
    // one is written in decimal and the other in hexadecimal. The order of the rows makes no
    // difference to the result.
    switch (u32(code)) {
// Prints name and number as they are spelled in the table, joined to one string when the code is
// compiled: the row of NoFolder gives "NoFolder (9999)", the row of NoRows "NoRows (0x39000109)".
// As the number is text here, the number format that is set in the stream does not affect it. The
// return ends the function, so no row runs on into the next one or into the default branch.
#define PM_RESULT_CODE(number, name, text)                                                                             \
    case number: *out << #name " (" #number ")"; return;
        // Inserts one case for each row. What is left for the default branch is 0 and every number
        // without a row, and it shows these in hexadecimal: 17 becomes "0x11". The base is a
        // lasting setting of the stream, so the branch sets it to decimal after the number;
        // otherwise integers that are written to the stream later would come out in hexadecimal as
        // well.
        PM_RESULT_CODES(PM_RESULT_CODE)
#undef PM_RESULT_CODE
    default: *out << "0x" << std::hex << u32(code) << std::dec;
    }
}
} // namespace result_codes
namespace rc {
using namespace result_codes;
}

// The result of an operation: a code that the compiler does not let callers ignore. It converts from and to u32.
class [[nodiscard]] Result {
public:
    // Deliberately not explicit: a function that returns Result can simply write "return
    // rc::NoRows;", or return the u32 that another function gave it. Without an argument, and so
    // with "return {};", the result is success. Other integers convert as well, and nothing checks
    // them. Take care with bool, whose sense is the opposite: "return true;" stores 1, which is a
    // failure, and "return false;" stores 0, which is success. A negative number wraps around, so
    // that -1 becomes 0xFFFFFFFF.
    constexpr Result(u32 code = rc::Ok) : m_code(code) {}
    // Lets a result be compared with a code, as in "result == rc::NoRows", or be passed on as u32.
    // In a condition, true means failure, because only 0 is false. Once converted, the number is
    // no longer protected against being ignored: callers of a function that is declared to return
    // u32 can drop it without a warning, so declare Result for as long as the code matters. A
    // conditional expression with a Result on one side and a u32 on the other does not compile, as
    // each converts to the other; convert one of them explicitly.
    constexpr operator u32() const { return m_code; }
    // As a friend defined inside the class, it is found only through an argument of type Result,
    // and it may read m_code. The cast to rc::Code selects the function above, which is found in
    // the namespace result_codes because Code is declared there. A result therefore prints exactly
    // like the code it holds. With the bare u32, neither function would be found and the call
    // would not compile.
    friend void PrintTo(Result result, std::ostream* out) { PrintTo(rc::Code(result.m_code), out); }

private:
    // The only state: the number as it was passed in, whether or not the table has it. Assignment
    // replaces it completely and does not keep an earlier failure. If several steps store their
    // outcome in the same Result, test it after each step, or the success of a later step hides
    // the failure of an earlier one.
    u32 m_code;
};
