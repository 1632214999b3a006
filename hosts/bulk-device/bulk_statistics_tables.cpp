/*
 * Plays a device whose tasks record statistics files and send them to servers. Rows are indexed by
 * names, written as a length and character codes, and the index of a task's parts begins with that
 * of the task; checking, reading and deleting all depend on this. A SET goes through check and, if
 * accepted, store, which also fills in columns derived from the index. Each call of endOfPeriod
 * writes the next file of the recording tasks and uploads it when due; a manager can also ask for
 * uploads through the file list.
 */
#include "bulk-device/bulk_statistics_tables.h"

#include "adapters/bulk_statistics/bulk_statistics_mib.h"
#include "pm_common/texts.h"
#include "typereflect/DateTime.h"

#include <algorithm>
#include <fstream>
#include <sstream>

using namespace bulk_statistics;
using CPMSCommonFunctions::EncodeAscii;

namespace {

constexpr int kNoSuchRow = 6678, kKeptFiles = 8;

// The result points into the given list, so that list has to outlive it.
const MibObject* columnOf(const Oid& oid, const auto& columns) {
    const auto found = std::ranges::find_if(columns, [&](const MibObject& column) { return isBelow(oid, column.oid); });
    return found != columns.end() ? &*found : nullptr;
}

std::string indexIn(const Oid& oid, const MibObject& column) {
    // The extra one skips the dot. The limit keeps substr from throwing if the name ends with the
    // column itself; the index is then empty.
    return oid.get_printable().substr(std::min(oid.get_printable().size(), column.oid.size() + 1));
}

std::string_view tableOf(const MibObject& column) { return column.oid.substr(0, column.oid.rfind('.')); }

// "2.97.98.22.1.42" begins with the name "ab"; the rest stays in the index.
std::string takeName(std::string& index) {
    std::istringstream numbers(index);
    std::string name;
    std::size_t length = 0;
    char dot = 0;
    // Reads 2 as the length, then ".97" and ".98" as "ab". An index that ends too early stops the
    // loop through the failed stream.
    for (numbers >> length; name.size() < length && numbers;) {
        int character = 0;
        if (numbers >> dot >> character) name += static_cast<char>(character);
    }
    const std::string used = EncodeAscii(name);
    // The name is encoded again to learn how much text it took. Here "2.97.98" and its dot go, and
    // "22.1.42" remains.
    index.erase(0, used.size() + 1);
    return name;
}

} // namespace

BulkStatisticsTables::BulkStatisticsTables(std::string history, Oid refused, Uploads& uploads)
    : ObjectTree(kMibArc),
      m_history(std::move(history)),
      m_refused(std::move(refused)),
      m_uploads(uploads) {
    put(Vb(Oid(zxBulkStatEnable.oid), std::int32_t(2)));
}

BulkStatisticsTables::Refusal BulkStatisticsTables::check(const std::vector<Vb>& set) const {
    for (std::size_t i = 0; i < set.size(); ++i) {
        const Oid& oid = set[i].get_oid();
        if (m_refused.valid() && isBelow(oid, m_refused.get_printable())) return {WrongValue, i};
        // These two kinds of objects belong to no row, so none of the checks below applies.
        if (oid == Oid(zxBulkStatEnable.oid) || isBelow(oid, kFileList)) continue;
        if (const MibObject* rowStatus = columnOf(oid, kRowStatuses)) {
            int status = 0;
            if (set[i].get_value(status) != 0) return {WrongType, i};
            if (status != kCreateAndGo && status != kDestroy) return {WrongValue, i};
            // Creating a row twice and deleting one that doesn't exist are both errors here, and
            // each has its own status.
            if (status == kCreateAndGo && find(oid)) return {InconsistentValue, i};
            if (status == kDestroy && !find(oid)) return {kNoSuchRow, i};
            std::string index = indexIn(oid, *rowStatus);
            const bool isPartOfTask = rowStatus->oid == kResourceRowStatus.oid ||
                                      rowStatus->oid == kIndicatorRowStatus.oid ||
                                      rowStatus->oid == kThresholdRowStatus.oid;
            // The task must already be stored. One that is created in the same SET doesn't count.
            if (isPartOfTask && !at(kTaskRowStatus, EncodeAscii(takeName(index)))) return {NoCreation, i};
            continue;
        }
        const MibObject* column = columnOf(oid, kWritableColumns);
        if (!column) return {NotWritable, i};
        if (set[i].get_syntax() != column->syntax) return {WrongType, i};
        // Finds the status column of the same table. Every table in kWritableColumns needs its
        // entry in kRowStatuses, because the result is used without a test.
        const auto rowStatus = std::ranges::find(kRowStatuses, tableOf(*column), tableOf);
        const Oid row = cell(*rowStatus, indexIn(oid, *column));
        // The row may exist already or be created by any binding of this SET, before or after this
        // one.
        if (!find(row) && std::ranges::find(set, row, &Vb::get_oid) == set.end()) return {NoCreation, i};
    }
    return {};
}

void BulkStatisticsTables::store(const std::vector<Vb>& set) {
    for (const Vb& binding : set) {
        put(binding);
        if (isBelow(binding.get_oid(), kFileList)) {
            uploadList(indexIn(binding.get_oid(), kFileList), binding.get_printable_value());
            continue;
        }
        const MibObject* rowStatus = columnOf(binding.get_oid(), kRowStatuses);
        if (!rowStatus) continue;
        std::string index = indexIn(binding.get_oid(), *rowStatus);
        int status = 0;
        binding.get_value(status);
        if (status == kDestroy) {
            removeRow(rowStatus->oid, index);
        } else if (rowStatus->oid == kTaskRowStatus.oid) {
            put(Vb(cell(zxPMCurrentFileIndex, index), Gauge32{0}));
            // The cell needs the full index, and takeName shortens it, so the name of the object
            // is built first. The same order is kept for resources below.
            const Oid name = cell(kTaskName, index);
            put(Vb(name, takeName(index)));
        } else if (rowStatus->oid == kResourceRowStatus.oid) {
            const Oid type = cell(zxPMStatisticsTaskInstanceType, index);
            takeName(index);
            // Without the name "ab", the index "2.97.98.22.1.42" is "22.1.42", and stoi stops at
            // the first dot: the type is 22.
            put(Vb(type, std::int32_t(std::stoi(index))));
        }
    }
}

// Deleting a task also deletes its resources, indicators, thresholds and files, whose indexes begin with the task's.
void BulkStatisticsTables::removeRow(std::string_view rowStatus, const std::string& index) {
    const bool isTask = rowStatus == kTaskRowStatus.oid;
    const std::string tables = isTask ? std::string(kMibArc) + ".1" : std::string(tableOf({rowStatus, {}}));
    std::erase_if(m_objects, [&](const auto& object) {
        // The dot at the end lets whole numbers be compared: index "1.97" must not match an object
        // with "1.970".
        const std::string oid = object.first.get_printable() + '.';
        auto dot = kMibArc.size();
        // A column lies four numbers below the arc, so the fourth further dot is where the index
        // begins. Shorter names have no such dot and are kept.
        for (int level = 0; level < 4 && dot != std::string::npos; ++level)
            dot = oid.find('.', dot + 1); // to the column
        return dot != std::string::npos && isBelow(object.first, tables) &&
               std::string_view(oid).substr(dot + 1).starts_with(index + '.');
    });
}

// ---- files

void BulkStatisticsTables::endOfPeriod() {
    for (const std::string& task : indexesOf(kTaskRowStatus)) {
        if (number(kTaskRecordFile, task) == 2) continue;
        writeFile(task);
        // Read after writeFile, so it is the number of the file just written. With a transfer
        // value of 3, files 3, 6 and 9 cause an upload; with 0 there is none, and the first
        // condition also prevents a division by zero.
        const int newest = number(zxPMCurrentFileIndex, task), transfer = number(kTaskTransfer, task);
        if (transfer > 0 && newest % transfer == 0)
            for (const std::string& server : indexesOf(kUploadRowStatus)) upload(server, task, newest);
    }
}

void BulkStatisticsTables::writeFile(const std::string& task) {
    const u32 newest = static_cast<u32>(number(zxPMCurrentFileIndex, task)) + 1;
    // Files 1, 2 and 3 are A_0, A_1 and A_2, and file 4 is A_0 again. On disk it replaces the
    // first.
    const std::string name = "A_" + std::to_string((newest - 1) % 3) + ".txt"; // in turn
    put(Vb(cell(zxPMCurrentFileIndex, task), Gauge32{newest}));
    put(Vb(cell(kFileName, task + '.' + std::to_string(newest)), name + '\0')); // devices may send this byte too
    // Writing file 9 removes the entry of file 1, so the table keeps the last eight numbers
    // although only three names are in use.
    m_objects.erase(cell(kFileName, task + '.' + std::to_string(int(newest) - kKeptFiles)));
    // Without a history directory the tables still advance, but nothing is written to disk.
    if (m_history.empty()) return;
    std::ofstream(m_history + '/' + name)
        << "SysName = device\n\n\nRecords = 1\nTime = " << refl::CDateTime::Now().AsString("%Y-%m-%d %H:%M:%S")
        << "\n\n\nTYPE 1,VC_ID 100,PRI 7;" << newest << ",0,0,\n";
}

void BulkStatisticsTables::upload(const std::string& server, const std::string& task, int number) {
    // A request through the file list can name a server that has no row. It is ignored.
    if (!at(kServerRowStatus, server)) return;
    const std::string name = text(kTaskName, task) + '_' + std::to_string(number);
    std::string directory = text(kServerDirectory, server);
    if (!directory.empty() && !directory.ends_with('/')) directory += '/';
    // The parameter hides the method of the same name, hence this->.
    const bool isFtp = this->number(kServerProtocol, server) == 1;
    m_uploads.start(
        {.server = {isFtp ? RemoteServer::Protocol::ftp : RemoteServer::Protocol::sftp, text(kServerAddress, server), 0,
                    text(kServerUser, server), text(kServerPassword, server)},
         .clientFile = name,
         .destination = directory + name,
         .content = "task " + name + '\n'});
}

void BulkStatisticsTables::uploadList(const std::string& server, const std::string& files) {
    // "ab:3,cd:4" uploads file 3 of task "ab" and file 4 of "cd". The last colon separates the
    // number, so a task's name may contain colons itself, and entries without one are skipped.
    std::istringstream list(files);
    for (std::string file; std::getline(list, file, ',');)
        if (const auto colon = file.rfind(':'); colon != std::string::npos)
            upload(server, EncodeAscii(file.substr(0, colon)), std::atoi(file.c_str() + colon + 1));
}
