#pragma once

#include "common/report_records.h"
#include "data_store/alarms/alarm_records.h"
#include "pm_common/locked_file.h"
#include <span>
#include <string>
#include <vector>

// A text file with collected data. Its contents are collected in memory and written when it is closed, completely or
// not at all.
class CDataFile {
public:
    explicit CDataFile(std::string path) : m_path(std::move(path)) {}
    u32 openFile(bool& existed); // an empty file is treated as new. Waits while another writer uses it
    u32 closeFile();

protected:
    std::string m_text;

private:
    const std::string m_path;
    LockedFile m_file;
};

struct StIndiGroupFileInfo { // the header of a data file, for its indicator group
    std::string strHeader1, strHeader2;
    std::vector<u32> lstIndiID; // the columns
};

// Records of a device, indicator group and period. Maxima and minima have their time after each value.
class CIndiGroupDataFile : public CDataFile {
public:
    using CDataFile::CDataFile;
    void writeHeader(const StIndiGroupFileInfo&, bool isMaxOrMin, std::size_t records);
    void writeRecords(std::span<const ReportPtr>, const StIndiGroupFileInfo&, const std::string& deviceName,
                      bool isMaxOrMin);
};

// Threshold crossings: alarms that were raised or cleared.
class CIndiGroupTCAFile : public CDataFile {
public:
    using CDataFile::CDataFile;
    void writeHeader();
    void writeRecords(const StructTCAAlarmInfo&);
};
