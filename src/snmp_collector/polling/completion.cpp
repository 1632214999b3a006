// Creates the record for a complete round, and reads missed periods from devices that store them.
#include "snmp_collector/polling/CDataCollectionHandler.h"

#include "loggers/pms_logger.h"
#include "snmp_collector/reports/CSnmpDataReportHandler.h"

namespace {

// With nRepeats at 0 or 1 the period is requested again; at 2 it is given up. A usable record
// resets the counter.
constexpr int kMostRepeats = 2; // for a missed period

// Returns the parameters if they are usable. Missed periods can only be read if an object contains the time of the
// latest record.
CSnmpMendInfoPara* mendOf(const StCollectRes& resource) {
    CSnmpMendInfoPara* mend = resource.pMendPara.get();
    return mend && !mend->strRecordTimeOid.empty() ? mend : nullptr;
}

// If this is true, the time comes from one object for the whole device and must be rounded to a
// period. Otherwise each stored record has its own time.
bool isHistoryBased(const StCollectRes& resource) {
    return resource.pIndiGroupInfo && resource.pIndiGroupInfo->bHistoryBase;
}

std::string resIdOf(const StCollectRound& round) {
    return round.pCollectTask->pStPMCollection->get()->oCollectionIndex.strResID;
}

// Converts year, month, day, hour, minutes and seconds of an SNMP DateAndTime, in the NE's time.
refl::CDateTime recordTime(const std::string& octets, const CSnmpMendInfoPara& mend, bool historyBased,
                           bool isMending) {
    if (octets.size() < 7) return refl::CDateTime::Null();
    // The bytes must be read as unsigned: 7 and 232 give 7 * 256 + 232 = 2024, while a signed 232
    // would be -24 and give 1768.
    const auto at = [&](int i) { return static_cast<int>(static_cast<unsigned char>(octets[i])); };
    const int year = at(0) * 256 + at(1);
    if (!historyBased) return {year, at(2), at(3), at(4), at(5), at(6)};
    // Rounded down to the start of a period: with 15 minutes, 10:37 becomes 10:30. A period of 0
    // would cause a division by zero, so the full hour is used.
    const int minutes = mend.nPeriod > 0 ? at(5) / mend.nPeriod * mend.nPeriod : 0;
    refl::CDateTime time(year, at(2), at(3), at(4), minutes);
    // The device gives the latest time even while an older period is read, so the distance is
    // subtracted: index 2 and 15 minutes turn 10:30 into 10:00.
    return isMending ? time - std::chrono::minutes(mend.nPeriod * mend.nMendIndex) : time;
}

} // namespace

bool CDataCollectionHandler::updateReceivedVb(StCollectRound& round, const Oid& oid, StSnmpValue value,
                                              std::size_t asked) {
    const StCollectRes& resource = *round.pCollectRes;
    // Measured objects come first. Only a binding that none of them takes can be the record time.
    if (CSnmpMibObj* object = resource.pMibObjList->takeUnusedMibObj(oid, asked)) {
        object->pushValue(std::move(value));
        return true;
    }
    CSnmpMendInfoPara* mend = mendOf(resource);
    if (!mend) return false;
    const bool historyBased = isHistoryBased(resource), isMending = round.uiReqType == EnReqType::Mending;
    const std::string mibIndex = round.pCollectTask->pStPMCollection->get()->oPMRes.strMibIndex;
    // A time for the whole device is a scalar, hence the instance 0. A stored record is addressed
    // by the resource's index and the record number, where 0 is used outside mending.
    const std::string timeOid =
        historyBased ? mend->strRecordTimeOid + ".0"
                     : mend->strRecordTimeOid + mibIndex + '.' + std::to_string(isMending ? mend->nMendIndex : 0);
    if (oid.get_printable() != timeOid) return false;
    const auto* octets = std::get_if<std::string>(&value);
    const refl::CDateTime time = octets ? recordTime(*octets, *mend, historyBased, isMending) : refl::CDateTime::Null();
    // An unusable time leaves the earlier one in place, and handleDataReport then decides with
    // that.
    if (time.isValid())
        mend->varLatestRecordTime = time;
    else
        CPMSLogger::writeLog({EnLogLevel::Warn}, "error in receive the record time from divice");
    // The time isn't a measured value, so the result is false even if it was stored.
    return false;
}

void CDataCollectionHandler::handleDataReport(StCollectRound& round) {
    StCollectRes& resource = *round.pCollectRes;
    if (CSnmpMendInfoPara* mend = mendOf(resource)) {
        const refl::CDateTime latest = mend->varLatestRecordTime;
        // Other rounds must bring a record newer than the last one. Mending goes backwards, so its
        // record must be older than the position reached so far.
        if (round.uiReqType != EnReqType::Mending) {
            if (latest <= mend->varLastRecordTime || !mend->InTimeSegment(latest))
                return reportFailure(round, rc::NoNewRecord);
        } else if (latest >= mend->varMendPosTime || !mend->InTimeSegment(latest)) {
            CPMSLogger::writeLog({EnLogLevel::Warn}, "The latest record time isn't correct, the MO ID is %s",
                                 resIdOf(round).c_str());
            if (mend->nRepeats++ >= kMostRepeats) return;
            // Adds to the count before autoMendData checks whether there is more to mend, so the
            // failed attempt doesn't use up the period.
            mend->addMendCount(1);
            return autoMendData(round);
        } else {
            // The next mending round must find a record older than this one.
            mend->varMendPosTime = latest;
            mend->nRepeats = 0;
        }
    }
    const bool backwards = addReportToDB(round);
    // After a normal report the next round can calculate increases again. After a counter reset it
    // can't, and missed periods aren't read either.
    resource.bFirstCollection = backwards;
    if (backwards)
        CPMSLogger::writeLog({EnLogLevel::Warn},
                             "The device counter overturn, the MO ID is %s, next period will be the first collection",
                             resIdOf(round).c_str());
    else if (round.uiReqType != EnReqType::Test)
        autoMendData(round);
}

void CDataCollectionHandler::autoMendData(StCollectRound& round) {
    CSnmpMendInfoPara* mend = mendOf(*round.pCollectRes);
    if (!mend) return;
    // The missed periods are counted when a new record has arrived. Mending rounds continue with
    // this count instead of starting it again.
    if (round.uiReqType != EnReqType::Mending) mend->computeMendCount();
    if (!mend->hasMoreToMend()) return;
    CPMSLogger::writeLog({EnLogLevel::Info}, "Lose some collect time data then mend data, the MO ID is %s",
                         resIdOf(round).c_str());
    // One round is queued at a time. When it has been reported, handleDataReport comes back here
    // for the next one.
    m_pMsgSchedule->pushSnmpReq(std::make_shared<StCollectRound>(round, EnReqType::Mending));
}

void CDataCollectionHandler::reportFailure(StCollectRound& round, u32 code) {
    auto& reports = CSnmpDataReportHandler::getInstance();
    // The period was already missing, so there is nothing new to report. No further round is
    // queued either, which ends the mending for now.
    if (round.uiReqType == EnReqType::Mending) return;
    if (round.uiReqType == EnReqType::Test)
        return reports.handleMissingReportForTestTask(*round.pCollectTask, *round.pCollectRes, code);
    // The next increase would include the missing period.
    round.pCollectRes->bFirstCollection = true;
    reports.handleMissingReport(*round.pCollectTask, *round.pCollectRes, round.varCollectTime, code,
                                CSnmpDataReportHandler::Collected);
}
