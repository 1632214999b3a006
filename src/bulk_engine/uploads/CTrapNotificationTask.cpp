/*
 * Brings a device's trap about an uploaded file to the adapter that can parse it. ZarvoTaskCmdRecv
 * checks and decodes the message, and handleTrapNotification unpacks the PDU and drops traps that
 * don't report a finished transfer. The destination name then decides how the tasks are found: by
 * table rows in the name itself, or by the task keys in the client's file names. Both ways end in
 * giveToAdapter, with the same text made by trapInfoOf.
 */
#include "bulk_engine/uploads/CTrapNotificationTask.h"

#include "bulk_engine/entry/bulk_engine.h"
#include "bulk_engine/uploads/CCommonFunctions.h"
#include "bulk_engine/uploads/CDLMBulkFileScrutator.h"
#include "bulk_engine/uploads/bulk_files.h"
#include "loggers/cmd_info_logger.h"
#include "messages/commands.h"
#include "messages/topology.h"
#include "pm_common/messages.h"

namespace {

// Positions in the PDU, counted from 0. The first three bindings are not read, but they count
// towards the seven.
enum Binding { ClientIndex = 3, ClientFiles = 4, Destination = 5, ClientState = 6, Count = 7 };
constexpr u32 kTransferred = 2, kUnreadable = 9;

// The types of adapters whose devices send these traps. The second one is for the Y.1731 extensions.
constexpr std::initializer_list<EnCollectorType> kTrapAdapters = {EnCollectorType::Bulk, EnCollectorType::Y1731};

// Text is refused before get_value is tried, so "2" sent as a string isn't taken for a number. The
// state then stays kUnreadable, which differs from kTransferred, and the caller drops the trap.
u32 clientStateOf(const Vb& binding) {
    u32 state = kUnreadable;
    if (binding.get_syntax() == SnmpSyntax::Octets || binding.get_value(state) != 0)
        CPMSLogger::writeLog({EnLogLevel::Warn}, "Invalid data type Received for FTPClientState in PDU DATATYPE:: %d",
                             static_cast<int>(binding.get_syntax()));
    return state;
}

std::string textOf(const Vb& binding) {
    OctetStr text;
    binding.get_value(text);
    return text;
}

} // namespace

void CTrapNotificationTask::ZarvoTaskCmdRecv(ZarvoCmdMSG* message) {
    if (CPMSCommonFunctions::checkUserRightAndTrustDomain(message)) {
        const CCmdInfoLogger scope(message);
        AsnSendTrapStrc trap;
        // The code is checked before decoding, because only this command is expected to carry an
        // AsnSendTrapStrc.
        if (message->header.cmdCode != cmd::TrapReceived)
            LogProcess::Debug("CTrapNotificationTask::ZarvoTaskCmdRecv,Invalid Command Code");
        else if (!AsnDecode(trap, message->body))
            LogProcess::Warn("Decode Failed, Task Manager: CTrapNotificationTask, Function: ZarvoTaskCmdRecv(), ASN "
                             "Define: AsnSendTrapStrc");
        else
            handleTrapNotification(trap);
    }
    // Reached on every path, also when the sender is refused or the body can't be decoded.
    ZarvoSetTaskState(3);
}

void CTrapNotificationTask::handleTrapNotification(const AsnSendTrapStrc& trap) {
    // The flag is tested first, which saves the device lookup when traps are wanted from all
    // devices. Without the flag, only devices that rename their uploads are turned away.
    if (const u32 devId = trap.ulDevID.asUnsigned();
        // Its files are found in the directory.
        !g_bDLMBulkTrapHandle && CDLMBulkFileScrutator::isNESupportRename(devId))
        return LogProcess::Info("DLM_BULK_TRAP_HANDLE is 0: no file is taken from a trap of device " +
                                std::to_string(devId));
    Pdu pdu;
    if (const u32 code = CCommonFunctions::getInstance()->UnLoadTrap(trap, pdu))
        return LogProcess::Error(code, "Fail to Unload Pdu from Trap message. ErrorCode is: " + std::to_string(code));
    // Must precede the get_vb calls below, which rely on positions 3 to 6. It also stops the empty
    // PDU that UnLoadTrap returns with code 0 for a device without collections.
    if (pdu.get_vb_count() != Count)
        return LogProcess::Warn("Invalid VB count for Bulk File Trap message from fault failed. Size of Trap Msg is " +
                                std::to_string(pdu.get_vb_count()) + ", which is not match the size of trap.");

    StTransfer transfer{textOf(pdu.get_vb(Destination)), 0, textOf(pdu.get_vb(ClientFiles))};
    LogProcess::Warn("Trap message receive from device is -->" + transfer.clientFiles);
    LogProcess::Warn("Destination File name received from device is -->" + transfer.destination);
    pdu.get_vb(ClientIndex).get_value(transfer.clientIndex);
    // Only state 2 goes on. A trap with state 3 ends here with a warning, before any task is
    // looked up.
    if (const u32 state = clientStateOf(pdu.get_vb(ClientState)); state != kTransferred)
        return CPMSLogger::writeLog({EnLogLevel::Warn},
                                    "FTP state is not success, the FTP Client state is nFTPClientState :%u, Group Bulk "
                                    "file names are: %s, FTP Client Index is: %u, FTP Destination File Name is: %s",
                                    state, transfer.clientFiles.c_str(), transfer.clientIndex,
                                    transfer.destination.c_str());
    const std::string trapInfo = trapInfoOf(transfer);
    // "version2|x|12|1:5" names device and row itself; a name such as "f.csv" doesn't, so its
    // tasks must come from the client files.
    if (transfer.destination.starts_with("version2|"))
        parseDLMBulkFile(trapInfo);
    else
        parseKZDLMBulkFile(trapInfo, transfer.clientFiles);
}

void CTrapNotificationTask::parseDLMBulkFile(const std::string& trapInfo) {
    int devId = 0;
    std::set<int> indexes;
    // trapInfo starts with the destination name and continues after "@", where the parser stops.
    // The device therefore comes from the name, not from the sender in the trap.
    CCommonFunctions::parseBulkFileName(trapInfo, devId, indexes);
    if (devId == 0 || indexes.empty())
        return LogProcess::Warn("No Task Information(Index) found In file Name :" + trapInfo +
                                " Device Id: " + std::to_string(devId));
    for (const EnCollectorType type : kTrapAdapters) { // a device may have both, each with its own rows
        auto* const adapter = adapterOf(static_cast<u32>(devId), {type});
        if (!adapter) continue;
        const auto tasks = tasksInRows(*adapter, static_cast<u32>(devId), indexes);
        // The first adapter with a matching task gets the file, and the other isn't asked. If the
        // rows can't be read or belong to no task, the next type is tried.
        if (tasks && !tasks->empty()) return giveToAdapter(*adapter, *tasks, trapInfo);
    }
    LogProcess::Warn("No collect task has a row from this file name: " + trapInfo);
}

// The names are separated by "|"; the first is not a task's.
void CTrapNotificationTask::parseKZDLMBulkFile(const std::string& trapInfo, const std::string& clientFiles) {
    std::string names = clientFiles;
    CollectTaskSet tasks;
    u32 devId = 0;
    bool isNamed = false;
    // Takes the names from the end and cuts each one off: "a|D12_G15_T1_I7_x|D12_G15_T1_I8_x"
    // gives I8, then I7, and stops at "a", which has no "|" before it. The length check ends the
    // loop at an empty last name, so "a|" counts as having no names.
    for (std::size_t at; (at = names.rfind('|')) != std::string::npos && at + 1 < names.size(); names.resize(at)) {
        isNamed = true;
        if (const auto task = taskOfFile(names.substr(at + 1))) {
            // One adapter receives all the tasks; it is chosen by the device of the task found
            // last, which is the leftmost in the text.
            devId = (*task)->ulDevID;
            tasks.insert(*task);
        }
    }
    if (!isNamed) return LogProcess::Warn("There is no client file Name for DestFileName - " + trapInfo);
    // There were names, but none led to a task. The tests expect a warning about the name itself
    // in this case, so none is added here.
    if (tasks.empty()) return;
    // A task key doesn't tell the adapter type, so both types are offered in one lookup, unlike
    // the row search, which must ask each adapter for its own rows.
    if (auto* const adapter = adapterOf(devId, kTrapAdapters)) giveToAdapter(*adapter, tasks, trapInfo);
}
