#pragma once

#include "adapter_registry/adapter_interface.h"

#include <string>
#include <string_view>

namespace pw {

// Base of the parsers of device files. An object reads one file.
class CPWBulkDataParser {
public:
    virtual ~CPWBulkDataParser() = default;

    // Reports what the file holds about the tasks' device. 0x39000003: there is no task. A file that can't be read is
    // logged, reported in no part, and stays.
    u32 parseFile(const std::string& path, const CollectTaskSet& tasks);

protected:
    virtual u32 parseSysInfo() = 0; // the head of the file
    virtual u32 parseValue() = 0;   // its lines
    virtual u32 saveDataToDB() = 0;

    std::string_view getOneLine(); // "": an empty one, or the end. They live as long as the object
    u32 m_devId = 0;

private:
    u32 openFile(const std::string& path);
    std::string m_text;
    std::string_view m_rest; // not read yet
};

// "2024-03-01 10:15:00"; what follows is ignored.
u32 changeStringToDataTime(const std::string& text, refl::CDateTime& time);

} // namespace pw
