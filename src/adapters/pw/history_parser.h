#pragma once

#include "adapters/pw/database.h"
#include "adapters/pw/device_file_parser.h"
#include "adapters/pw/history_columns.h"

#include <deque>

namespace pw {

struct StY1731ObjectData { // a resource in one indicator group
    u32 ulResTypeID = 0, ulIndiGroupID = 0;
    StResource resource;
    std::string_view attributes, values; // the parts of its line
};

// Reads a device's Y.1731 history file:
//
//   SysName=…                              (there may be a line before it)
//   two lines
//   Num=<number of resources>
//   Time=2024-01-01 10:17:42
//   two lines
//   TYPE 1,VC_ID 100,PRI 7;5@3,7,2@2,      for each resource: 5, 5, 5, 7, 2, 2
class CPWBulkDataParserY1731History : public CPWBulkDataParser {
protected:
    u32 parseSysInfo() override;
    u32 parseValue() override;
    u32 saveDataToDB() override;
    virtual u32 reportData(ReportPtr);

private:
    u32 getResIndex(std::string_view attributes, std::string_view values);
    u32 findResource(std::string_view attributes, StResource&) const;
    bool registerResource(const StY1731ObjectData&);
    ReportPtr makeReport(StY1731ObjectData&);
    const std::vector<HistoryColumn>& columnsOf(const CollectTaskPtr&, u32 templateId, u32 resTypeId);

    long m_lineCount = 0;
    refl::CDateTime m_collectTime = refl::CDateTime::Null();
    std::deque<StY1731ObjectData> m_vctObjectData;
    bool m_hasNewResource = false;
    std::map<std::pair<CollectTaskPtr, u32>, std::vector<HistoryColumn>> m_columns; // by task and template
    std::string m_description, m_decoded;                                           // from the last line
};

Result sendAutoInstaneNotificationToPMS(u32 devId); // called if the device has new resources

} // namespace pw
