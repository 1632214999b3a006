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
    virtual bool Do(const Fields& line) = 0; // false: reading ends here
};

// Gives the lines one after the other; false: one was not accepted. Quotes hold commas and line ends together and are
// dropped. Empty lines count as none, and neither does a last line without an end.
ZARVO_API bool ParseCSV(std::string text, ParseCommandInterface&);

// PM data files of version 2.0. The first field tells what a line is:
//
//   VERSION,2.0
//   NMSINFO,...
//   NEINFO,<NE id>
//   TIME,<YYYYMMDDhhmm, UTC>,<granularity>
//   DATA,<unused>,<resource id>,<resource name>,<indicator id>:<value>,...
//
// A DATA line gives a record for each indicator group, of the NE and time that came last; without a resource id, of the
// NE itself. Of an indicator that it repeats the first value holds.
class ZARVO_API TransPMCSVFile_V2_0LineCommand : public ParseCommandInterface {
public:
    using Take = std::function<bool(ReportPtr)>; // false: reading ends here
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
    refl::CDateTime m_time = refl::CDateTime::Null();
    bool m_isTimeMissed = false; // said already
    std::vector<Value> m_values; // of the current line, by group
    u32 m_line = 0;
    std::unordered_map<const IndicatorStruct*, u32> m_lastLine; // that had the indicator
    std::set<int> m_unsupported;                                // said already
};
