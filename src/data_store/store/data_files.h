#pragma once

#include "common/report_records.h"
#include "data_store/alarms/alarm_records.h"
#include "pm_common/locked_file.h"
#include <span>
#include <string>
#include <vector>

// A text file of collected data. What was put together since it was opened is written when it is closed: all of it, or
// nothing.
class CDataFile {
public:
    explicit CDataFile(std::string path) : m_path(std::move(path)) {}
    u32 openFile(bool& existed); // an empty file counts as new. Waits while another writer has it
    u32 closeFile();

protected:
    std::string m_text;

private:
    const std::string m_path;
    LockedFile m_file;
};

struct StIndiGroupFileInfo { // what a data file says about its indicator group
    std::string strHeader1, strHeader2;
    std::vector<u32> lstIndiID; // the columns
};

// Records of one device, indicator group and period. Maxima and minima have their time behind each value.
class CIndiGroupDataFile : public CDataFile {
public:
    using CDataFile::CDataFile;
    void writeHeader(const StIndiGroupFileInfo&, bool isMaxOrMin, std::size_t records);
    void writeRecords(std::span<const ReportPtr>, const StIndiGroupFileInfo&, const std::string& deviceName,
                      bool isMaxOrMin);
};

// Thresholds that were crossed, or no longer are.
class CIndiGroupTCAFile : public CDataFile {
public:
    using CDataFile::CDataFile;
    void writeHeader();
    void writeRecords(const StructTCAAlarmInfo&);
};
