/*
 * Plays the part of a device that keeps tasks and file uploads in SNMP tables. The agent calls
 * check, which changes nothing, and then store, which relies on that approval: it writes the
 * bindings, applies row statuses and updates the counters. New upload rows are handed to Uploads
 * after that, while tasks write their files when endOfPeriod is called. All rows live in the
 * object tree of the base class, so a row exists exactly as long as its status object does.
 */
#include "bulk-device/bulk_file_tables.h"

#include "adapters/bulk_file/bulk_file_mib.h"

#include <algorithm>
#include <optional>

using namespace bulk_file;

namespace {

constexpr int kFtpRows = 4, kRunning = 2, kSftp = 3;

struct Place {
    const MibObject* column;
    std::string row;
};

// None: the system doesn't write this column.
std::optional<Place> placeOf(const Oid& oid) {
    // The last number is the row and everything before it must be a column: column C with ".5"
    // behind it gives C and "5". An index of several numbers therefore never matches.
    const std::string text = oid.get_printable();
    const auto dot = text.rfind('.');
    const auto column = std::ranges::find(kWritableObjects, std::string_view(text).substr(0, dot), &MibObject::oid);
    if (column == kWritableObjects.end()) return std::nullopt;
    return Place{&*column, text.substr(dot + 1)};
}

std::string_view statusColumn(const Place& place) {
    return place.column->oid.starts_with(zxBulkFileTable) ? zxBulkFileRowStatus.oid : zxFtpClientRowStatus.oid;
}

} // namespace

BulkFileTables::BulkFileTables(Faults faults, Uploads& uploads)
    : ObjectTree(kMibArc),
      m_faults(std::move(faults)),
      m_uploads(uploads) {
    countRows();
}

// ---- checking a SET

BulkFileTables::Refusal BulkFileTables::check(const std::vector<Vb>& set) const {
    // Searches the whole SET, so the status may come before or after the other columns of its row.
    const auto statusOf = [&](const Place& place) { // the row's status in the SET; 0: none
        int status = 0;
        for (const Vb& binding : set)
            if (binding.get_oid() == cell(statusColumn(place), place.row)) binding.get_value(status);
        return status;
    };
    for (std::size_t i = 0; i < set.size(); ++i) {
        const Oid& oid = set[i].get_oid();
        // The configured fault comes first and hides any other error of this binding.
        if (m_faults.refused.valid() && isBelow(oid, m_faults.refused.get_printable())) return {NoCreation, i};
        const std::optional<Place> place = placeOf(oid);
        if (!place) {
            // Objects of these tables that aren't in the list of writable ones are refused.
            // Anything elsewhere below the arc passes and is simply stored.
            for (const std::string_view own : {zxBulkFileTable, zxFtpClientTable, zxBulkFileTableNextIndex.oid,
                                               zxBulkFileTableTaskCount.oid, zxFtpClientNextIndex.oid})
                if (isBelow(oid, own)) return {NotWritable, i};
            continue;
        }
        if (set[i].get_syntax() != place->column->syntax) return {WrongType, i};
        // Only rows from before this SET count as existing.
        const bool exists = find(cell(statusColumn(*place), place->row));
        const int status = statusOf(*place);
        if (status != 0 && status != kCreateAndGo && status != kDestroy) return {WrongValue, i};
        // A row can't be created twice, and columns can't be written to a row that neither exists
        // nor is created by the same SET. Destroying is accepted whether or not the row exists.
        if (status == kCreateAndGo && (exists || isTakenBySameResources(set, place->row)))
            return {InconsistentValue, i};
        if (status == 0 && !exists) return {NoCreation, i};
    }
    return {};
}

// A device has one task for each period and type of resources.
bool BulkFileTables::isTakenBySameResources(const std::vector<Vb>& set, const std::string& row) const {
    // Reads only the values in the SET, not stored ones. A column that isn't given counts as 0,
    // and without a main type the new row is never considered taken.
    const auto given = [&](std::string_view column) {
        int value = 0;
        for (const Vb& binding : set)
            if (binding.get_oid() == cell(column, row)) binding.get_value(value);
        return value;
    };
    const int mainType = given(zxBulkFileResMainType), subType = given(zxBulkFileResSubType),
              period = given(zxBulkFilePeriodType);
    return mainType != 0 && std::ranges::any_of(indexesOf(zxBulkFileRowStatus), [&](const std::string& other) {
               return number(zxBulkFileResMainType, other) == mainType &&
                      number(zxBulkFileResSubType, other) == subType && number(zxBulkFilePeriodType, other) == period;
           });
}

// ---- storing a SET

void BulkFileTables::removeRow(std::string_view table, const std::string& row) {
    // The dot in front makes the whole last number count: removing row 1 leaves row 11 alone. The
    // test for the table spares the same row number in the other table.
    std::erase_if(m_objects, [&](const auto& object) {
        return isBelow(object.first, table) && object.first.get_printable().ends_with('.' + row);
    });
}

void BulkFileTables::store(const std::vector<Vb>& set) {
    std::vector<std::string> uploads;
    for (const Vb& binding : set) {
        // Every binding is stored first, even a status that destroys. The row's removal then takes
        // this object away too.
        put(binding);
        const std::optional<Place> place = placeOf(binding.get_oid());
        int status = 0;
        if (isBelow(binding.get_oid(), zxBulkFileIndicatorRowStatus.oid) && binding.get_value(status) == 0 &&
            status == kDestroy)
            m_objects.erase(binding.get_oid());
        // Only a readable row status goes on from here. After check it can be just kDestroy or
        // kCreateAndGo, so the branches below need no third case.
        if (!place || place->column->oid != statusColumn(*place) || binding.get_value(status) != 0) continue;
        const bool isTask = place->column->oid == zxBulkFileRowStatus.oid;
        if (status == kDestroy)
            removeRow(isTask ? zxBulkFileTable : zxFtpClientTable, place->row);
        else if (isTask)
            put(Vb(cell(zxBulkFileCurrentDir, place->row), OctetStr("1")));
        else
            uploads.push_back(place->row);
    }
    countRows();
    for (const std::string& row : uploads) upload(row);
}

// Must run after every change of rows, since managers read these objects to choose a free row. It
// gives the lowest free number: with rows 1, 2 and 4 that is 3, and with a full table -1.
void BulkFileTables::countRows() {
    const auto nextOf = [](const std::vector<std::string>& rows, int most) {
        for (int row = 1; row <= most; ++row)
            if (!std::ranges::count(rows, std::to_string(row))) return row;
        return -1;
    };
    const std::vector<std::string> tasks = indexesOf(zxBulkFileRowStatus);
    put(Vb(Oid(zxBulkFileTableNextIndex.oid), std::int32_t(nextOf(tasks, m_faults.rows))));
    put(Vb(Oid(zxBulkFileTableTaskCount.oid), static_cast<std::int32_t>(tasks.size())));
    put(Vb(Oid(zxFtpClientNextIndex.oid), std::int32_t(nextOf(indexesOf(zxFtpClientRowStatus), kFtpRows))));
}

void BulkFileTables::upload(const std::string& row) {
    Upload upload;
    // Every protocol value other than kSftp means FTP.
    upload.server = {
        number(zxFtpClientProtocol, row) == kSftp ? RemoteServer::Protocol::sftp : RemoteServer::Protocol::ftp,
        text(zxFtpClientServerAddress, row), 0, text(zxFtpClientUserName, row), text(zxFtpClientPassword, row)};
    upload.row = static_cast<u32>(std::stoul(row));
    upload.clientFile = text(zxFtpClientLocalFile, row);
    upload.destination = text(zxFtpClientRemoteFile, row);
    upload.content = "asked for " + upload.clientFile + '\n';
    m_uploads.start(std::move(upload));
}

void BulkFileTables::endOfPeriod() {
    for (const std::string& row : indexesOf(zxBulkFileRowStatus)) {
        if (number(zxBulkFileTaskStatus, row) != kRunning) continue;
        const std::string directory = text(zxBulkFileCurrentDir, row), name = text(zxBulkFileTaskName, row);
        // A task in row 5 whose current directory is "1" writes to "1/5".
        m_uploads.startByItself(name, directory + '/' + row,
                                "task " + name + "\nitems " + text(zxBulkFileCapItems, row) + '\n');
        // Directories go from 1 to 99 and start over: 98 is followed by 99, and 99 by 1.
        put(Vb(cell(zxBulkFileCurrentDir, row), std::to_string(std::stoi(directory) % 99 + 1)));
    }
}
