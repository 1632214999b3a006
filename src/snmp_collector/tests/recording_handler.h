#pragma once

#include "snmp_collector/polling/CDataCollectionHandler.h"

#include <condition_variable>
#include <gtest/gtest.h>

// The result of a round: its record, or the code of the missing record.
struct RoundEnd {
    u32 code = rc::Ok;
    std::string resId;
    ReportPtr record;

    // The value of an indicator; "none": the record does not contain it.
    std::string value(u32 indicatorId) const {
        if (record)
            for (const StIndicatorValue& value : record->lstIndiValue)
                if (value.uIndiID == indicatorId) return value.strValue.value_or("");
        return "none";
    }
};

// Stores the records for a test, instead of passing them on.
class RecordingHandler : public CDataCollectionHandler {
public:
    using CDataCollectionHandler::CDataCollectionHandler;

    void sendReportRecord(StCollectRound& round, ReportPtr record, bool) override {
        note({rc::Ok, resIdOf(round), std::move(record)});
    }
    void reportFailure(StCollectRound& round, u32 code) override { note({code, resIdOf(round), nullptr}); }

    // Waits until `count` rounds have ended since the last call, and returns them.
    std::vector<RoundEnd> ends(std::size_t count) {
        std::unique_lock lock(m_lock);
        EXPECT_TRUE(m_changed.wait_for(lock, std::chrono::seconds(60), [&] { return m_ends.size() >= count; }))
            << m_ends.size();
        return std::exchange(m_ends, {});
    }
    std::vector<u32> outcomes(std::size_t count) {
        std::vector<u32> codes;
        for (const RoundEnd& end : ends(count)) codes.push_back(end.code);
        return codes;
    }

private:
    static std::string resIdOf(const StCollectRound& round) {
        return round.pCollectTask->pStPMCollection->get()->oCollectionIndex.strResID;
    }
    void note(RoundEnd end) {
        const std::lock_guard lock(m_lock);
        m_ends.push_back(std::move(end));
        m_changed.notify_all();
    }

    std::mutex m_lock;
    std::condition_variable m_changed;
    std::vector<RoundEnd> m_ends;
};
