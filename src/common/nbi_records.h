#pragma once

#include "common/constants.h"
#include "zarvo_sdk/types.h"
#include <map>
#include <string>

enum class EnNBFileType : int {
    None = -1,
    Dsl = 6,
    Segment = 7,
    Adsl = 8,
    Eth = 9,
    GponUni = 10,
    GponOnt = 11,
    GponOntEth = 12,
    EponUni = 13,
    EponOnt = 14,
    EponOntEth = 15,
    Sys = 16,
    Provisio = 17,
    Xlin = 18,
    Gfast = 19,
    GfastSegment = 20,
    PnmCmTerminal = 21,
    GfastXlin = 22,
    GponOntWifi = 23
};

struct StNBIField {
    int position = -1;
    std::string label;
};
struct StNBIMeEntry {
    int number = 0;
    std::string text, column;
};
template <class V> using NBIFieldTable = std::map<EnNBFileType, std::map<std::string, V>>;

struct CNBIConfigData { // filled by CNBIProfileParser
    u32 writerType = 0; // selects the writer; 0: the common one, 3: the common one with a fixed file name
    std::string nbiFileGenPath, fixedFileName;
    u32 timeFormatFlag = 1; // 0: names in UTC, otherwise in local time
    int keepDaysShortPeriod = 7, keepDaysLongPeriod = 30, keepPeriodCount = 96;
    std::string pushHost, pushUser, pushPassword, pushRemoteDir, pushProtocol = "SFTP"; // the password is encrypted
    int pushRetryCount = 0, pushPort = 22, fileTimeOffsetMins = 0;
    std::string supplierId = "ZQK", emsId = "T4100DWV";
    NBIFieldTable<StNBIField> mainHeaderFields, bodyHeaderColumns;
    NBIFieldTable<StNBIMeEntry> meEntries;
    bool convertToLocal = false; // this and the next three: times in the main files
    int shiftMinutes = 0;
    refl::CDateTime shiftBegin = MAX_VARDBDATE, shiftEnd = MAX_VARDBDATE;
};

struct CNBIDataHandle {               // one data set: group, device, period
    std::string headText, headSuffix; // first line: strGroupText1, strGroupText3
    std::string titleLine;
    std::string nameTagText; // for the names of files that contain neither device nor period
    refl::CDateTime fileTime = MAX_VARDBDATE, collectionTime = MAX_VARDBDATE;
    u32 groupId = 0, granularity = 0;
    int deviceId = 0;
    std::string deviceName, deviceType;
    std::string baseDir, folderPath; // folderPath: set by createFolderHandle
};
