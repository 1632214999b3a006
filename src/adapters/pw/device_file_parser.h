#pragma once

#include "adapter_registry/adapter_interface.h"

#include <string>
#include <string_view>

namespace pw {

// Base class of the parsers for device files. Create an object for each file.
class CPWBulkDataParser {
public:
    virtual ~CPWBulkDataParser() = default;

    // Reports the contents of the file for the tasks' device. rc::Failed: there is no task. If a file can't be read,
    // this is logged, none of it is reported, and the file is kept.
    u32 parseFile(const std::string& path, const CollectTaskSet& tasks);

protected:
    virtual u32 parseSysInfo() = 0; // reads the header of the file
    virtual u32 parseValue() = 0;   // reads its lines
    virtual u32 saveDataToDB() = 0;

    std::string_view getOneLine(); // "": an empty line, or the end. The lines are valid as long as the object
    u32 m_devId = 0;

private:
    u32 openFile(const std::string& path);
    std::string m_text;
    std::string_view m_rest; // not read yet
};

// Parses "2024-03-01 10:15:00"; any text after it is ignored.
u32 changeStringToDataTime(const std::string& text, refl::CDateTime& time);

} // namespace pw
