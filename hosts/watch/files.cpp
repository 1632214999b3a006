// The bulk collector's tasks on the devices, and the files that the devices upload.
#include "adapters/bulk_file/bulk_file_mib.h"
#include "adapters/bulk_statistics/bulk_statistics_mib.h"
#include "collections.h"
#include "data_store/query.h"
#include "messages/commands.h"
#include "snmp/pp_snmp.h"
#include "snmp/session.h"

#include <algorithm>
#include <filesystem>
#include <iostream>
#include <set>

namespace fs = std::filesystem;

namespace {

// One row of WatchDAO::devices: what tasks() needs to reach a device over SNMP and to name it in
// the output.
struct Device {
    std::string DEV_NAME, IP_ADDR, GET_COMMUNITY;
    u32 PORT = 0;
};

// Appends the values of a column, which are names of tasks. Returns false if the device doesn't respond.
bool readColumn(PPSnmp& session, const SnmpTarget& target, std::string_view oid, std::vector<std::string>& values) {
    constexpr std::size_t most = 10'000; // in case a faulty device returns rows without end
    // Each answer's OID is the next question, so the loop walks down the column one row at a time.
    for (Oid next{std::string(oid)}; values.size() < most && !isEnding();) {
        Pdu pdu;
        pdu += Vb(next);
        // Only a time-out counts as silence. Other errors just end the column, and the values read
        // so far are kept.
        if (const int result = session.get_next(pdu, target)) return result != snmp::Timeout;
        next = pdu.get_vb(0).get_oid();
        // The first OID outside the column ends the walk. The added dot matters: without it,
        // column 1.3.1 would also accept rows of 1.3.10.
        if (!next.get_printable().starts_with(std::string(oid) + '.')) break;
        values.push_back(pdu.get_vb(0).get_printable_value());
    }
    return true;
}

// Devices that don't respond are skipped from then on.
std::set<std::string> tasks(std::vector<Device>& devices) {
    std::set<std::string> found;
    int status = 0;
    PPSnmp session(status);
    // Removes silent devices from the caller's list, so that each costs a time-out in one round
    // and not in every round.
    std::erase_if(devices, [&](const Device& device) {
        if (isEnding()) return false;
        CTarget target(UdpAddress(device.IP_ADDR.c_str(), static_cast<std::uint16_t>(device.PORT)));
        target.set_readcommunity(device.GET_COMMUNITY);
        std::vector<std::string> names;
        // If the first column times out, && skips the second one, which saves another time-out.
        const bool answers = readColumn(session, target, bulk_file::zxBulkFileTaskName.oid, names) &&
                             readColumn(session, target, bulk_statistics::kTaskName.oid, names);
        // The device's name is part of the line, so equal task names on two devices remain two
        // entries.
        for (const std::string& name : names) found.insert(device.DEV_NAME + " has the task " + name);
        if (!answers) std::cout << device.DEV_NAME << " does not respond and is skipped" << std::endl;
        return !answers;
    });
    return found;
}

std::set<std::string> files(const std::vector<std::string>& directories) {
    std::set<std::string> found;
    // With an error code, a directory that can't be opened is an empty range instead of an
    // exception, and an entry that can't be checked is left out.
    std::error_code changing;
    for (const std::string& directory : directories)
        for (const auto& entry : fs::recursive_directory_iterator(directory, changing))
            if (entry.is_regular_file(changing))
                found.insert("arrived: " + entry.path().lexically_relative(directory).string());
    return found;
}

// The known lines are kept for the whole run, so a task that disappears and returns is not printed
// again.
void showNew(const std::set<std::string>& lines, std::set<std::string>& known) {
    for (const std::string& line : lines)
        if (known.insert(line).second) std::cout << line << std::endl;
}

} // namespace

int watchFiles(u16 instance, const std::vector<std::string>& directories) {
    const CProcID collector{3012, instance};
    // Has to come first, because signals must be held before threads start.
    holdSignals();

    std::vector<Device> devices;
    query("WatchDAO::devices", dao::no_param, [&](Device device) { devices.push_back(std::move(device)); });
    MessageBus bus(kSelf, [](const ZarvoCmdMSG&) {});
    // Contains only what isn't collected yet. The same list is deleted at the end, so collections
    // that existed before remain.
    const auto request = creationOf(resources(collector), 15);
    const std::size_t created = create(bus, collector, request);
    std::cout << "New collections: " << created << std::endl;

    std::error_code error;
    // Reported once here, because files() passes over such a directory silently in each round.
    for (const std::string& directory : directories)
        if (fs::directory_iterator(directory, error); error)
            std::cout << "cannot read " << directory << ": " << error.message() << std::endl;
    std::set<std::string> known;
    do {
        showNew(tasks(devices), known);
        showNew(files(directories), known);
    } while (!endsWithin(std::chrono::seconds(2)));

    // Nothing was requested, so there is nothing to delete.
    if (request.collectionList.empty()) return 0;
    qPMSServerCollector::QAsnDeleteCollectionReq deletion;
    deletion.collectionList.assign(request.collectionList.begin(), request.collectionList.end());
    qPMSServerCollector::QAsnDeleteCollectionRsp deleted;
    const bool isAnswered = ask(bus, collector, cmd::DeleteCollections, deletion, deleted);
    const auto errors = deleted.response.errList.valueOrDefault(); // none if the collector refuses the command for now
    // A result of 0 without errors is done. A non-zero result is done only if the list has entries
    // and all their codes are 0. The check for an empty list is needed because all_of is true for
    // one, and a refused command would then look like a success.
    const bool isDone = isAnswered && (deleted.response.result == 0 || !errors.empty()) &&
                        std::ranges::all_of(errors, [](const auto& error) {
                            return error.errCode == 0; // there was no such collection, because it had been rejected
                        });
    const std::size_t left = tasks(devices).size();
    std::cout << (isDone ? "deleted" : "not all deleted; see the collector's log")
              << "; tasks left on the devices: " << left << std::endl;
    return isDone ? 0 : 1;
}
