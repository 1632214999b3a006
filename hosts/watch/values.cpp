// The SNMP collector's values.
#include "collections.h"
#include "common/constants.h"
#include "data_store/query.h"
#include "messages/commands.h"
#include "messages/qpmsrtp.h"
#include "pm_common/messages.h"
#include "pm_common/texts.h"

#include <algorithm>
#include <cstdlib>
#include <iomanip>
#include <iostream>
#include <map>
#include <set>

using namespace std::chrono_literals;

namespace {

// What is shown of an indicator, and where its stored values are: in this column of the tables of
// its group.
struct Indicator {
    std::string name, unit, column;
    u32 group = 0;
};

std::string clockTime(const refl::CDateTime& time) { return time.AsString("%H:%M:%S"); }

// An empty text and a number that isInvalidValue() recognises both count as missing. Otherwise the
// unit follows: "12.5" and "%" give "12.5 %".
std::string shown(const std::string& value, const Indicator& indicator) {
    const bool isMissing = value.empty() || isInvalidValue(std::strtold(value.c_str(), nullptr)); // may have decimals
    return isMissing ? "no value yet" : value + ' ' + indicator.unit;
}

qPMSRTP::QAsnStartRTPReq sessionOf(const std::vector<Resource>& resources, const std::map<u32, Indicator>& indicators,
                                   int period) {
    qPMSRTP::QAsnStartRTPReq request;
    // The handshake and the stop message in watchValues() use the same number and must be changed
    // together with this one.
    request.sessionID = 1;
    request.period = period;
    // A resource with two matching templates occurs twice in the list, and so gets two entries
    // with different groups.
    for (const Resource& resource : resources) {
        auto& entry = request.resIndiInfoLst.Append();
        entry.resourceInfo.neID = AsnTinyInt(resource.NE_ID);
        entry.resourceInfo.resID.strFDN = AsnOcts(resource.RES_ID);
        entry.resourceInfo.resType = qinvPMSBase::QAsnResType{{}, resource.MAIN_TYPE, resource.SUB_TYPE};
        entry.resourceInfo.resExtAttrList = mibIndexOf(resource);
        auto& group = entry.indiGroupList.Append();
        group.indiGroupID = resource.INDICATOR_GRP_ID;
        for (const auto& [id, indicator] : indicators) group.indiConfList.Append().indicatorId = id;
    }
    return request;
}

// The bus calls this for messages that arrive by themselves, not as answers to ask(). Whatever
// can't be decoded as a report is dropped.
void show(const ZarvoCmdMSG& message, const std::map<u32, Indicator>& indicators) {
    qPMSRTP::QAsnRTPDataRpt report;
    if (!AsnDecode(report, message.body)) return;
    for (const qPMSRTP::QAsnResData& resource : report.resDataList) {
        const auto& time = resource.dataCollectionTime;
        // The line is put together in a stream of its own, so that the fill character doesn't stay
        // set in std::cout and the line is written as a whole. 7:05:09 becomes 07:05:09; the width
        // has to be repeated, because it applies to one output only.
        std::ostringstream line;
        line << std::setfill('0') << std::setw(2) << int(time.cHour) << ':' << std::setw(2) << int(time.cMinute) << ':'
             << std::setw(2) << int(time.cSecond) << "  " << resource.resourceID.strFDN.text();
        if (resource.errorResponse.errorCode != 0)
            line << "  no values: " << getErrorMsg(resource.errorResponse.errorCode.asUnsigned());
        for (const qPMSBase::QAsnIndiValue& value : resource.indiValueList)
            if (const auto indicator = indicators.find(value.indiID.asUnsigned()); indicator != indicators.end())
                line << "  " << indicator->second.name << ' ' << shown(value.indiValue.text(), indicator->second);
        std::cout << line.str() << std::endl;
    }
}

using StoredValues = std::set<std::pair<refl::CDateTime, std::string>>; // by time

// Shows new stored values. Those of the latest time are read again, because slow devices answer later than others.
void showStored(const std::map<u32, Indicator>& indicators, StoredValues& known) {
    // The set must not be empty. watchValues() puts in the time of its start, so older values are
    // not shown, and the last line of this function always leaves an entry.
    const refl::CDateTime since = known.rbegin()->first;
    std::multimap<u32, std::string> tables; // by group
    query("WatchDAO::tables", dao::no_param,
          [&](u32 group, std::string table) { tables.emplace(group, std::move(table)); });
    dao::CSqlSession session;
    for (const auto& [group, table] : tables) {
        // Read again in every round, so that columns which are added while the program runs are
        // noticed.
        const std::vector<dao::CColumn> columns = dao::TableColumns(session, "PMDataDB." + table);
        for (const auto& [id, indicator] : indicators) {
            // A table gets the column of a new indicator with its first value.
            if (indicator.group != group || std::ranges::count(columns, indicator.column, &dao::CColumn::name) == 0)
                continue;
            query("WatchDAO::values", {{"table", table}, {"column", indicator.column}, {"since", since}},
                  [&](refl::CDateTime time, std::string resId, std::string value) {
                      // The value is part of the text, so a value that changes for the same time
                      // is shown again, while an unchanged one is not.
                      const std::string text = resId + "  " + indicator.name + ' ' + shown(value, indicator);
                      if (known.emplace(time, text).second)
                          std::cout << clockTime(time) << "  stored  " << text << std::endl;
                  });
        }
    }
    // Keeps only the entries of the latest time, as the next query begins there. After two values
    // of 10:00 and one of 10:05, only the last remains. The empty text sorts before all others, so
    // lower_bound() finds the first entry of that time.
    known.erase(known.begin(), known.lower_bound({known.rbegin()->first, ""}));
}

} // namespace

int watchValues(u16 instance, int period) {
    const CProcID collector{3011, instance};
    holdSignals();
    const std::vector<Resource> all = resources(collector);
    if (all.empty())
        throw std::runtime_error("There is nothing to poll: no resource of a polled device has a template");
    // The bus's handler refers to this map, so it is filled before the bus exists, isn't changed
    // afterwards and, being declared earlier, outlives the bus.
    std::map<u32, Indicator> indicators;
    query("WatchDAO::indicators", dao::no_param,
          [&](u32 id, std::string name, std::string unit, std::string column, u32 group) {
              indicators[id] = {std::move(name), std::move(unit), std::move(column), group};
          });

    MessageBus bus(kSelf, [&](const ZarvoCmdMSG& message) { show(message, indicators); });
    const std::size_t created = create(bus, collector, creationOf(all, 5));
    std::cout << "New collections: " << created << ". "
              << (created > 0 ? "Their values are stored every 5 minutes, beginning with the second poll. " : "")
              << "Current values:" << std::endl;

    qPMSRTP::QAsnStartRTPRsp started;
    if (!ask(bus, collector, cmd::StartRTP, sessionOf(all, indicators, period), started)) {
        std::cerr << "The collector does not respond; is it running?\n";
        return 1;
    }
    if (started.response.result != 0) {
        std::cerr << "The collector rejects the session: " << getErrorMsg(started.response.result.asUnsigned()) << '\n';
        return 1;
    }
    // The empty text is no value; it only marks the time from which stored values are shown.
    StoredValues known{{refl::CDateTime::Now(), ""}};
    // Stored values are read every 5 seconds. The handshake follows in every fourth round, when
    // seconds is 0, 20, 40 and so on.
    for (int seconds = 0; !endsWithin(5s); seconds += 5) {
        showStored(indicators, known);
        if (seconds % 20 != 0) continue; // a session without a handshake ends after ten minutes
        qPMSRTP::QAsnHandShakeReq alive;
        qPMSRTP::QAsnHandShakeRsp sessions;
        ZarvoCmdMSG answer;
        alive.sessionList.Append().sessionID = 1;
        // The outcome can be ignored: without an answer the body stays empty, AsnDecode() returns
        // 0 for it, and the session isn't started again.
        bus.ask(messageTo(collector, cmd::HandShake, alive), answer, 3s); // there is no answer while it is starting
        if (AsnDecode(sessions, answer.body) && !sessions.failedSessionList.empty()) // it was restarted
            ask(bus, collector, cmd::StartRTP, sessionOf(all, indicators, period), started);
    }
    qPMSRTP::QAsnStopRTPRpt stopped;
    stopped.sessionID = 1;
    // Stopping has no answer to wait for, so the exit code only tells whether the message could be
    // sent.
    return bus.send(messageTo(collector, cmd::StopRTP, stopped)) ? 0 : 1;
}
