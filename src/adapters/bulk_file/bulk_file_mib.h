#pragma once

#include "adapter_registry/mib_object.h"

#include <array>

// The MIB for configuring devices to write and upload statistics files. Both the adapters and the simulated device use
// it.
namespace bulk_file {

inline constexpr std::string_view kMibArc = "1.3.6.1.4.1.32473.6.103";

// ---- tasks: which counters are written to files, and how often

inline constexpr std::string_view zxBulkFileTable = "1.3.6.1.4.1.32473.6.103.1.1.4.1";
inline constexpr MibObject
    // -1: there is no free row
    zxBulkFileTableNextIndex{"1.3.6.1.4.1.32473.6.103.1.1.2.0", SnmpSyntax::Integer32},
    zxBulkFileTableTaskCount{"1.3.6.1.4.1.32473.6.103.1.1.3.0", SnmpSyntax::Integer32},

    zxBulkFileTaskName{"1.3.6.1.4.1.32473.6.103.1.1.4.1.2", SnmpSyntax::Octets},
    zxBulkFileTaskType{"1.3.6.1.4.1.32473.6.103.1.1.4.1.3", SnmpSyntax::Integer32},
    zxBulkFileTaskMode{"1.3.6.1.4.1.32473.6.103.1.1.4.1.4", SnmpSyntax::Integer32},
    zxBulkFilePeriodType{"1.3.6.1.4.1.32473.6.103.1.1.4.1.5", SnmpSyntax::Integer32},
    // 1, in some families
    zxBulkFileTaskSix{"1.3.6.1.4.1.32473.6.103.1.1.4.1.6", SnmpSyntax::Integer32},
    // 2: running
    zxBulkFileTaskStatus{"1.3.6.1.4.1.32473.6.103.1.1.4.1.7", SnmpSyntax::Integer32},
    // a number as text or INTEGER; set by the device
    zxBulkFileCurrentDir{"1.3.6.1.4.1.32473.6.103.1.1.4.1.8", SnmpSyntax::Octets},
    zxBulkFileResMainType{"1.3.6.1.4.1.32473.6.103.1.1.4.1.9", SnmpSyntax::Integer32},
    zxBulkFileResSubType{"1.3.6.1.4.1.32473.6.103.1.1.4.1.10", SnmpSyntax::Integer32},
    zxBulkFileRowStatus{"1.3.6.1.4.1.32473.6.103.1.1.4.1.11", SnmpSyntax::Integer32},
    // "12:00"
    zxBulkFileStartTime{"1.3.6.1.4.1.32473.6.103.1.1.4.1.13", SnmpSyntax::Octets},
    // one bit for each item
    zxBulkFileCapItems{"1.3.6.1.4.1.32473.6.103.1.1.4.1.15", SnmpSyntax::Octets};

// Only in some families. The index begins with the task's row.
inline constexpr MibObject zxBulkFileIndicatorRowStatus{"1.3.6.1.4.1.32473.6.103.1.2.1.1.2", SnmpSyntax::Integer32},
    zxBulkFileResIfIndex{"1.3.6.1.4.1.32473.6.103.1.3.2.1.2", SnmpSyntax::Octets},
    zxBulkFileResRowStatus{"1.3.6.1.4.1.32473.6.103.1.3.2.1.4", SnmpSyntax::Integer32};

// ---- uploads

inline constexpr std::string_view zxFtpClientTable = "1.3.6.1.4.1.32473.6.103.2.1.2.1";
inline constexpr MibObject
    // -1: there is no free row
    zxFtpClientNextIndex{"1.3.6.1.4.1.32473.6.103.2.1.1.0", SnmpSyntax::Integer32},

    // 3: SFTP
    zxFtpClientProtocol{"1.3.6.1.4.1.32473.6.103.2.1.2.1.2", SnmpSyntax::Integer32},
    zxFtpClientOperation{"1.3.6.1.4.1.32473.6.103.2.1.2.1.3", SnmpSyntax::Integer32},
    zxFtpClientLocalFile{"1.3.6.1.4.1.32473.6.103.2.1.2.1.4", SnmpSyntax::Octets},
    zxFtpClientRemoteFile{"1.3.6.1.4.1.32473.6.103.2.1.2.1.5", SnmpSyntax::Octets},
    zxFtpClientServerAddress{"1.3.6.1.4.1.32473.6.103.2.1.2.1.6", SnmpSyntax::IpAddress},
    zxFtpClientUserName{"1.3.6.1.4.1.32473.6.103.2.1.2.1.7", SnmpSyntax::Octets},
    // in plain text
    zxFtpClientPassword{"1.3.6.1.4.1.32473.6.103.2.1.2.1.8", SnmpSyntax::Octets},
    zxFtpClientRowStatus{"1.3.6.1.4.1.32473.6.103.2.1.2.1.11", SnmpSyntax::Integer32},
    // only with SFTP
    zxFtpClientServerPort{"1.3.6.1.4.1.32473.6.103.2.1.2.1.12", SnmpSyntax::Integer32};

// All objects that the system writes: the simulated device accepts no others.
inline constexpr std::array kWritableObjects{
    zxBulkFileTaskSix,        zxBulkFileTaskName,    zxBulkFileTaskType,   zxBulkFileTaskMode,   zxBulkFilePeriodType,
    zxBulkFileTaskStatus,     zxBulkFileResMainType, zxBulkFileResSubType, zxBulkFileRowStatus,  zxBulkFileStartTime,
    zxBulkFileCapItems,       zxFtpClientProtocol,   zxFtpClientOperation, zxFtpClientLocalFile, zxFtpClientRemoteFile,
    zxFtpClientServerAddress, zxFtpClientUserName,   zxFtpClientPassword,  zxFtpClientRowStatus, zxFtpClientServerPort};

} // namespace bulk_file
