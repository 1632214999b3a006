/*
 * Holds the number settings in a table that is fixed at compile time, and reads one of them by its
 * name. SettingKey takes the table as its template argument, which ties a key to these rows, and
 * setting() accepts a plain string such as "DATA_COLLECTION_TASK_MGR_THREAD_COUNT" in its place.
 * The name is the only link between a row and its callers, so both have to be changed together.
 */
#pragma once

#include "pm_common/setting.h"

#include <climits>

// All number settings of the SNMP collector. NumberSetting describes the columns, and where an installation sets the
// values.
inline constexpr std::string_view kCore = "PM_COLLECT_CORE";
// The first string is the section, either kCore or empty: a row with kCore is stored under
// PM_COLLECT_CORE, as the tests do for SNMP_TIMEOUT_VALUE. Being inline, the table is one object
// in the whole program, so SettingKey<kCollectorSettings> is the same type wherever this header is
// included.
inline constexpr NumberSetting kCollectorSettings[] = {
    // the process
    {"", "SNMP_COLL_PROC_HANDLE", 15, 0, 65535, 15, "instance number in the collections of this collector"},
    {"", "SNMPCONFIG_SNMP_DYNAMIC_UDP_PORT_START", 0, 0, 65535, 0, "first local UDP port; 0 for both: any free port"},
    {"", "SNMPCONFIG_SNMP_DYNAMIC_UDP_PORT_END", 0, 0, 65535, 0, "last local UDP port"},
    {"", "DATA_COLLECTION_TASK_MGR_THREAD_COUNT", 5, 1, 1000, 5, "threads of the schedules' task manager"},
    {kCore, "PMS_NORMAL_TASK_MGR_THREAD_COUNT", 10, 1, 1000, 10, "threads of the commands' task manager"},
    {kCore, "IS_REMOTE_COLLECTOR", 0, 0, INT_MAX, 0, "not 0: the PM server keeps the device data"},

    // SNMP requests
    {kCore, "SNMP_TIMEOUT_VALUE", 3, 1, 10, 3, "time-out of a request, in seconds"},
    {kCore, "SNMP_RETRIES_COUNT", 2, 1, 5, 2, "retries of a request"},
    {kCore, "ENABLE_SNMP_TIME_OUT_RETRY", 1, INT_MIN, INT_MAX, 1, "1: repeat a round once after a time-out"},
    {kCore, "ENABLE_SNMP_DETAIL_LOG", 1, INT_MIN, INT_MAX, 1, "not 0: log each value that was read"},
    {"", "SNMP_MIBOBJ_NUM_PER_PKT", 64, 1, 64, 64, "maximum number of objects in a packet"},
    {"", "SNMP_OVER_QX_MIBOBJ_NUM_PER_PKT", 40, 1, 64, 40, "the same over the NE channel"},

    // scheduled collection
    {kCore, "SNMP_PROCESS_THREAD_NUM", 5, 1, 19, 20, "request workers"},
    {kCore, "SNMP_MAX_CALLBACK_PROCESS_COUNT", 8, 1, 59, 5, "SNMP sessions, each with an event thread"},
    {"", "DEV_MAX_PROCESS_COUNT", 500, 0, 499, 500, "maximum number of requests in flight for a device"},
    {"", "SNMP_MAX_PROCESS_COUNT", 60, 1, 59, 60, "maximum number of requests in flight for a session"},
    {"", "SNMP_COLL_PROCESSOR_THREAD_COUNT", 3, 1, 5, 3, "threads that load the stored collections"},
    {kCore, "MAX_COLLECTION_RECORDS", 50000, INT_MIN, INT_MAX, 50000,
     "maximum number of records waiting for the data store"},
    {kCore, "DATA_RELIABLE_MAX_VARIATION", 100, 0, INT_MAX, 100, "percentage by which a reliable value may vary"},
    {"", "DATA_RELIABLE_PROCESSOR_THREAD_COUNT", 1, 1, 2, 1, "threads that check the reliability of values"},
    {"", "DEVIPLINK_MAX_PROCESS_COUNT", 2, 1, 2, 2, "threads that query link usage rates"},
    {"", "DEVIPLINK_PROCESSOR_SLEEP_INTERVAL", 2, 1, INT_MAX, 2, "seconds between two queries for usage rates"},
    {"", "DEVIPLINK_MAX_COLLECT_REQUEST_COUNT", 500, 1, 4999, 500, "resources in a query for usage rates"},
    {"", "DEVIPLINK_TIMEOUT", 5, 1, INT_MAX, 5, "time-out of a query for usage rates, in seconds"},
    {"", "SLA_THREAD", 3, 1, 20, 3, "threads that set up test paths"},

    // real-time monitoring
    {kCore, "SNMP_RTP_PROCESS_THREAD_NUM", 5, 1, 4, 5, "real-time workers, each with a session"},
    {"", "SNMP_RTP_TIME_OUT_COUNT", 10, 1, 10, 10, "minutes without a handshake after which a session ends"},
    {"", "ENABLE_1SEC_RTP", 0, INT_MIN, INT_MAX, 0, "1: groups 7510 and 7511 are sampled every second"},
};
// The result is signed, and some rows allow numbers down to INT_MIN. Callers that convert it to an
// unsigned type should use rows whose lower limit is not negative, like the thread counts of the
// task managers, which go from 1 to 1000.
inline int setting(SettingKey<kCollectorSettings> key) { return key.read(); }
