#pragma once

#include "adapter_registry/mib_object.h"

#include <array>

// The MIB of devices whose statistics tasks have names. The index of a row is its name, encoded with EncodeAscii of
// pm_common. Both the adapters and the simulated device use it.
namespace bulk_statistics {

inline constexpr std::string_view kMibArc = "1.3.6.1.4.1.32473.5.25.190";

inline constexpr MibObject zxBulkStatEnable{"1.3.6.1.4.1.32473.5.25.190.1.1.0", SnmpSyntax::Integer32}; // 1: enabled

// ---- tasks, by name

inline constexpr MibObject kTaskName{"1.3.6.1.4.1.32473.5.25.190.1.5.1.1", SnmpSyntax::Octets},
    kTaskState{"1.3.6.1.4.1.32473.5.25.190.1.5.1.2", SnmpSyntax::Integer32},       // 1 when the task is created
    kTaskRecordFile{"1.3.6.1.4.1.32473.5.25.190.1.5.1.3", SnmpSyntax::Integer32},  // 2: none
    kTaskThreshold{"1.3.6.1.4.1.32473.5.25.190.1.5.1.4", SnmpSyntax::Integer32},   // 1: enabled
    kTaskGranularity{"1.3.6.1.4.1.32473.5.25.190.1.5.1.5", SnmpSyntax::Integer32}, // minutes
    kTaskTransfer{"1.3.6.1.4.1.32473.5.25.190.1.5.1.6", SnmpSyntax::Integer32}, // number of periods between two uploads
    // The latest file; 0: there is none yet.
    zxPMCurrentFileIndex{"1.3.6.1.4.1.32473.5.25.190.1.5.1.7", SnmpSyntax::Gauge32},
    kTaskRowStatus{"1.3.6.1.4.1.32473.5.25.190.1.5.1.16", SnmpSyntax::Integer32},
    kTaskType{"1.3.6.1.4.1.32473.5.25.190.1.5.1.19", SnmpSyntax::Integer32},
    kTaskPeriod{"1.3.6.1.4.1.32473.5.25.190.1.5.1.20", SnmpSyntax::Gauge32}; // seconds

// ---- what a task measures: rows by task, then object type and name; indicator; or threshold

inline constexpr MibObject zxPMStatisticsTaskInstanceType{"1.3.6.1.4.1.32473.5.25.190.1.6.1.1", SnmpSyntax::Integer32},
    kResourceRowStatus{"1.3.6.1.4.1.32473.5.25.190.1.6.1.3", SnmpSyntax::Integer32},
    kIndicatorRowStatus{"1.3.6.1.4.1.32473.5.25.190.1.7.1.2", SnmpSyntax::Integer32},
    kThresholdFirstHigh{"1.3.6.1.4.1.32473.5.25.190.1.8.1.2", SnmpSyntax::Gauge32}, // words of two 64-bit numbers
    kThresholdFirstLow{"1.3.6.1.4.1.32473.5.25.190.1.8.1.3", SnmpSyntax::Gauge32},
    kThresholdSecondHigh{"1.3.6.1.4.1.32473.5.25.190.1.8.1.4", SnmpSyntax::Gauge32},
    kThresholdSecondLow{"1.3.6.1.4.1.32473.5.25.190.1.8.1.5", SnmpSyntax::Gauge32},
    kThresholdRowStatus{"1.3.6.1.4.1.32473.5.25.190.1.8.1.50", SnmpSyntax::Integer32},
    kFileName{"1.3.6.1.4.1.32473.5.25.190.1.12.1.2", SnmpSyntax::Octets}; // by task and file number

// ---- where files are uploaded: rows identified by a server name

inline constexpr MibObject kServerState{"1.3.6.1.4.1.32473.5.25.190.2.1.1.5", SnmpSyntax::Integer32}, // 1 when created
    kServerAddress{"1.3.6.1.4.1.32473.5.25.190.2.1.1.6", SnmpSyntax::Octets},
    kServerPort{"1.3.6.1.4.1.32473.5.25.190.2.1.1.7", SnmpSyntax::Integer32},
    kServerUser{"1.3.6.1.4.1.32473.5.25.190.2.1.1.8", SnmpSyntax::Octets},
    kServerPassword{"1.3.6.1.4.1.32473.5.25.190.2.1.1.9", SnmpSyntax::Octets}, // in plain text
    kServerDirectory{"1.3.6.1.4.1.32473.5.25.190.2.1.1.12", SnmpSyntax::Octets},
    kServerProtocol{"1.3.6.1.4.1.32473.5.25.190.2.1.1.13", SnmpSyntax::Integer32}, // 1: FTP
    kServerRowStatus{"1.3.6.1.4.1.32473.5.25.190.2.1.1.14", SnmpSyntax::Integer32},
    kServerVpnType{"1.3.6.1.4.1.32473.5.25.190.2.1.1.15", SnmpSyntax::Integer32},
    kUploadServer{"1.3.6.1.4.1.32473.5.25.190.2.2.1.2", SnmpSyntax::Octets}, // the server's name
    kUploadRowStatus{"1.3.6.1.4.1.32473.5.25.190.2.2.1.3", SnmpSyntax::Integer32},
    kFileList{"1.3.6.1.4.1.32473.5.25.190.2.3.1.3", SnmpSyntax::Octets}; // "<task>:<number>,…": to be uploaded now

// The row status of a table, and the other columns that the system writes.
inline constexpr std::array kRowStatuses{kTaskRowStatus,      kResourceRowStatus, kIndicatorRowStatus,
                                         kThresholdRowStatus, kServerRowStatus,   kUploadRowStatus};
inline constexpr std::array kWritableColumns{
    kTaskState,          kTaskRecordFile,  kTaskThreshold,      kTaskGranularity,   kTaskTransfer,
    kTaskType,           kTaskPeriod,      kThresholdFirstHigh, kThresholdFirstLow, kThresholdSecondHigh,
    kThresholdSecondLow, kServerState,     kServerAddress,      kServerPort,        kServerUser,
    kServerPassword,     kServerDirectory, kServerProtocol,     kServerVpnType,     kUploadServer};

} // namespace bulk_statistics
