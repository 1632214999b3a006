/*
 * Defines the requests for storing templates and schedules and the functions that take them. A
 * template request nests its content as groups, indicators and thresholds, and the ids at its top
 * apply to all rows made from it. Each function reports success or failure through its result and
 * logs the details.
 */
#pragma once

#include "common/result_codes.h"
#include "zarvo_sdk/export.h"
#include "zarvo_sdk/types.h"
#include <list>
#include <string>

struct _stTCADetailInfo { // one threshold
    // Decimal numbers as text. A text that is not a number as a whole is passed on without a
    // value.
    std::string strTriggerValue, strClearValue;
    int iSequenceID = 0, iCrossValue = 0, iIsHighOrLow = 0, iAlarmLevel = 0;
};
struct _stTCAIndiID {
    int nIndiID = 0;
    std::list<_stTCADetailInfo> lstTCADetailInfo;
};
struct _stTCAIndiGrpInfo {
    int nIndiGrpID = 0;
    std::list<_stTCAIndiID> lstTCAIndiID;
};
struct _stTCATmplInfo {
    std::list<_stTCAIndiGrpInfo> lstTCAIndiGrpInfo;
};
struct _stDataIndiGrpInfo {
    int nIndiGrpID = 0;
    std::list<int> lstIndiID;
};
struct _stDataTmplInfo {
    std::list<_stDataIndiGrpInfo> lstDataIndiGrpInfo;
};
struct _stTmplOperateInfo {
    // Stored for every type, unlike the thresholds.
    _stDataTmplInfo dataTmplInfo;
    _stTCATmplInfo TCATmplInfo; // only stored for type 1
    int nTmplID = 0, nTmplType = 0, PmsResTypeID = 0;
    int nPeriod = 0; // minutes; not stored for type 0
};

struct _stScheduleTimeSegment {
    std::string strStartTime, strEndTime;
};
struct _stScheduleOperateInfo {
    std::string strDayString;
    std::list<_stScheduleTimeSegment> lstTimeSegment; // only the first three are used
    int iScheduleID = 0, iScheduleType = 0;
};

namespace ZARVO_API CDBConfigReaderInterface {

// Adds and updates rows. Rows that the request doesn't contain are kept.
Result InsertandUpdateTemplateDBInfo(const _stTmplOperateInfo&);
// Passes three segments to the database on each call, and fills up with empty ones if the request
// has fewer.
Result InsertandUpdateScheduleDBInfo(const _stScheduleOperateInfo&);
Result DelTemplateInfoInRemoteNodeDB(u32 tmplId);

} // namespace CDBConfigReaderInterface

using CDBConfigReaderInterface::DelTemplateInfoInRemoteNodeDB;
using CDBConfigReaderInterface::InsertandUpdateScheduleDBInfo;
using CDBConfigReaderInterface::InsertandUpdateTemplateDBInfo;
