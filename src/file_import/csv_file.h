#pragma once

#include "common/report_records.h"
#include "file_import/indicator_details.h"
#include "zarvo_sdk/export.h"

#include <functional>
#include <set>
#include <span>
#include <string_view>

class ZARVO_API ParseCommandInterface {
public:
    using Fields = std::vector<std::string_view>;
    virtual ~ParseCommandInterface() = default;
    virtual bool Do(const Fields& line) = 0; // false: stop reading
};

// Passes the lines on one by one; false: one was rejected. Quoted text may contain commas and line ends; the quotes are
// removed. Empty lines and an incomplete last line are ignored.
ZARVO_API bool ParseCSV(std::string text, ParseCommandInterface&);

// PM data files of version 2.0. The first field is the type of the line:
//
//   VERSION,2.0
//   NMSINFO,...
//   NEINFO,<NE id>
//   TIME,<YYYYMMDDhhmm, UTC>,<period in minutes>
//   DATA,<unused>,<resource id>,<resource name>,<indicator id>:<value>,...
//
// A DATA line produces a record for each indicator group, with the last NE and time. Without a resource id, it belongs
// to the NE itself. If an indicator is repeated, the first value is used.
//
// Resource ids must be unique in the whole network, such as "NE=12,PORT=1" (with the quotes, because of the comma). If
// two NEs use the same id, their values overwrite each other.
class ZARVO_API TransPMCSVFile_V2_0LineCommand : public ParseCommandInterface {
public:
    using Take = std::function<bool(ReportPtr)>; // false: stop reading
    TransPMCSVFile_V2_0LineCommand(const IndicatorDetails& indicators, Take take)
        : m_indicators(indicators),
          m_take(std::move(take)) {}
    bool Do(const Fields&) override;

private:
    struct Value {
        int id;
        const IndicatorStruct* details;
        std::string_view text;
    };
    bool do_parse_VERSION(const Fields&);
    bool do_parse_NEINFO(const Fields&);
    bool do_parse_TIME(const Fields&);
    bool do_parse_DATA(const Fields&);
    void readValues(const Fields&);
    ReportPtr NewAndInitResourceData(const Fields&, std::span<const Value>) const;

    const IndicatorDetails& m_indicators;
    const Take m_take;
    u32 m_neId = 0, m_granularity = 0;
    refl::CDateTime m_time = refl::CDateTime::Null(); // null: the next records are skipped
    bool m_isTimeMissed = false;                      // already logged
    std::vector<Value> m_values;                      // of the current line, by group
    u32 m_line = 0;
    std::unordered_map<const IndicatorStruct*, u32> m_lastLine; // the last line that contained the indicator
    std::set<int> m_unsupported;                                // already logged
};
