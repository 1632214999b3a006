#pragma once

#include "snmp_collector/SnmpCollAppMgr.h"
#include "snmp_collector/realtime/CRTPScheduleTask.h"
#include "snmp_collector/schedule/CSnmpCollectionSchedule.h"

// The schedules look at the clock each second. Their first tick replaces its timer, so there are two.
inline void lookAtTheClockOften() {
    for (int i = 0; i < 2; ++i) {
        g_pSnmpCollectionSchedule->SetTaskTimeInterval(1);
        g_pRTPScheduleTask->SetTaskTimeInterval(1);
    }
}
