/*
 * Builds the text of CSV files in memory and appends it to a locked file. Callers use openFile(),
 * then writeHeader() if the file is new, then writeRecords() and finally closeFile(), which is the
 * step that writes the text. An incomplete line left by an earlier writer is cut off on opening,
 * so new rows start on a line of their own.
 */
#include "data_store/store/data_files.h"
#include "dbgate/parameter.h"
#include "pm_common/failure.h"
#include "tracelog/tracelog.h"
#include <algorithm>
#include <cerrno>
#include <cstring>

namespace {

// Removes an incomplete last line, which is left if the process is killed while writing. Returns the new size.
off_t keepWholeLines(int fd) {
    const off_t before = std::max<off_t>(::lseek(fd, 0, SEEK_END), 0);
    off_t size = before;
    // Goes back from the end until the byte before the new end is a line feed: "abc\nde" shrinks
    // from 6 to 4 bytes. Without any line feed the size becomes 0, and the file counts as new.
    for (char last; size > 0 && ::pread(fd, &last, 1, size - 1) == 1 && last != '\n';) --size;
    return size == before || ::ftruncate(fd, size) == 0 ? size : before;
}

// The position of the column is tried first, because values are often in the order of the columns.
// Otherwise the first value with this indicator is used, and null means that the record has none.
const StIndicatorValue* findValue(const StructResourceData& record, u32 indicatorId, std::size_t expectedAt) {
    const auto& values = record.lstIndiValue;
    if (expectedAt < values.size() && values[expectedAt].uIndiID == indicatorId) return &values[expectedAt];
    const auto found = std::ranges::find(values, indicatorId, &StIndicatorValue::uIndiID);
    return found == values.end() ? nullptr : &*found;
}

// Resource ids and names are written in quotes, so commas may stay in them. Fields without quotes
// must lose their commas too, or the columns would shift.
constexpr const char *LINE_ENDS = "\r\n", *SEPARATORS = ",\r\n";

// Replaces characters that would end the field or the line by blanks.
std::string field(const std::string& text, const char* ends) {
    // Converted first: in UTF-8, these characters never occur as part of a longer one, so single
    // bytes can be replaced. With SEPARATORS, "a,b" becomes "a b".
    std::string all = dao::toUtf8(text);
    for (auto at = all.find_first_of(ends); at != std::string::npos; at = all.find_first_of(ends, at)) all[at] = ' ';
    return all;
}

} // namespace

u32 CDataFile::openFile(bool& existed) {
    // Text from an earlier use of this object must not get into the file again.
    m_text.clear();
    m_file = LockedFile(m_path, O_RDWR | O_APPEND | O_CREAT);
    if (!m_file) {
        LogProcess::Warn(" Error Code - " + std::to_string(rc::FileFailed) +
                         ",OUTPUT_DATA_FILE_ERROR:failed to open - " + m_path + ": " + std::strerror(errno));
        return rc::FileFailed;
    }
    // Determined after the cut, so a file that contained just part of its first line gets a header
    // again.
    existed = keepWholeLines(m_file.fd()) > 0;
    return rc::Ok;
}

u32 CDataFile::closeFile() {
    // If the path no longer leads to the opened file, for example because it was deleted
    // meanwhile, the rows would be appended to a file that can't be found. The caller gets an
    // error instead.
    if (!m_file.isAt(m_path)) {
        m_file.close();
        return failure(rc::FileFailed, "CDataFile::closeFile,file does not exists :" + m_path);
    }
    bool written = appendTo(m_file.fd(), m_text);
    // Saved because closing may change errno. close() stands before `written` in the next line so
    // that it is also called after a failed write.
    const int error = errno;
    written = m_file.close() && written;
    if (written) return rc::Ok;
    LogProcess::Warn("OUTPUT_DATA_FILE_ERROR:failed to write - " + m_path + ": " + std::strerror(error));
    return rc::FileFailed;
}

// The number of records is that of the batch that creates the file. For maxima, indicator 1001
// gives the two columns "1001,1001_OccTime", and writeRecords() has to write fields in the same
// order.
void CIndiGroupDataFile::writeHeader(const StIndiGroupFileInfo& group, bool isMaxOrMin, std::size_t records) {
    m_text += group.strHeader1 + "," + group.strHeader2 + "," + std::to_string(records) + "\n";
    m_text += "DeviceID,DeviceName,ResourceID,ResourceName,CollectionTime,Granularity";
    for (const u32 id : group.lstIndiID) {
        const std::string column = "," + std::to_string(id);
        m_text += column;
        if (isMaxOrMin) m_text += column + "_OccTime";
    }
    m_text += "\n";
}

void CIndiGroupDataFile::writeRecords(std::span<const ReportPtr> records, const StIndiGroupFileInfo& group,
                                      const std::string& deviceName, bool isMaxOrMin) {
    if (records.empty()) return;
    const StructResourceData& any = *records.front(); // device and period are the same in all records
    // The parts that are equal in all rows are built once. This one ends with the quote that opens
    // the resource id, and `period` begins with the quote that closes the name: 7,ne1,"r1","port
    // 1",2026-01-31 10:15,15
    const std::string start = std::to_string(any.uDevID) + "," + field(deviceName, SEPARATORS) + ",\"";
    const std::string period =
        "\"," + any.varMonitorTime.AsString("%Y-%m-%d %H:%M") + "," + std::to_string(any.uGranularity);
    for (const ReportPtr& record : records) {
        m_text += start + field(record->strResID, LINE_ENDS) + "\",\"" + field(record->strResName, LINE_ENDS) + period;
        for (std::size_t column = 0; column < group.lstIndiID.size(); ++column) {
            const StIndicatorValue* value = findValue(*record, group.lstIndiID[column], column);
            // A missing value still fills its field, and for maxima and minima also that of its
            // time, so that later columns stay in place.
            const bool isThere = value && value->strValue;
            m_text.append(",").append(isThere ? field(*value->strValue, SEPARATORS) : "null");
            if (isMaxOrMin) m_text.append(",").append(isThere ? value->varTime.AsString("%Y%m%d%H%M") : "null");
        }
        m_text += '\n';
    }
}

void CIndiGroupTCAFile::writeHeader() {
    m_text += "RESOURCE_ID,INDICATOR_ID,INDICATOR_GRP_ID,GRANULARITY,ALARM_LEVEL,IS_HIGH,RAISE_OR_CLEAR,"
              "INDICATOR_VALUE,RAISE_OR_CLEAR_TIME\n";
}

void CIndiGroupTCAFile::writeRecords(const StructTCAAlarmInfo& alarm) {
    const auto& key = alarm.stAlarmKey;
    m_text += key.strResID;
    // The order must match the header. Converting to long gives the list one type, and writes
    // flags and enumerators as numbers.
    for (const long number : {long(key.ulIndicatorID), long(key.ulIndiGroupID), long(key.nGranularity),
                              long(alarm.alarmLevel), long(key.bIsHighTrigger), long(int(alarm.nRaiseOrClear))})
        m_text += "," + std::to_string(number);
    m_text += "," + alarm.strIndicatorValue + "," + alarm.alarmTime.AsString("%Y-%m-%d %H:%M:%S") + "\n";
}
