#pragma once

#include "adapter_registry/mib_object.h"

#include <array>

// The MIB through which devices are told to write statistics files and to upload them. Adapters and the test device
// both go by it.
namespace bulk_file {

inline constexpr std::string_view kMibArc = "1.3.6.1.4.1.32473.6.103";

// ---- tasks: which counters go into files, and how often

inline constexpr std::string_view zxBulkFileTable = "1.3.6.1.4.1.32473.6.103.1.1.4.1";
inline constexpr MibObject
    // -1: no row is free
    zxBulkFileTableNextIndex{"1.3.6.1.4.1.32473.6.103.1.1.2.0", SnmpSyntax::Integer32},
    zxBulkFileTableTaskCount{"1.3.6.1.4.1.32473.6.103.1.1.3.0", SnmpSyntax::Integer32},

    zxBulkFileTaskName{"1.3.6.1.4.1.32473.6.103.1.1.4.1.2", SnmpSyntax::Octets},
    zxBulkFileTaskType{"1.3.6.1.4.1.32473.6.103.1.1.4.1.3", SnmpSyntax::Integer32},
    zxBulkFileTaskMode{"1.3.6.1.4.1.32473.6.103.1.1.4.1.4", SnmpSyntax::Integer32},
    zxBulkFilePeriodType{"1.3.6.1.4.1.32473.6.103.1.1.4.1.5", SnmpSyntax::Integer32},
    // 1, with some families
    zxBulkFileTaskSix{"1.3.6.1.4.1.32473.6.103.1.1.4.1.6", SnmpSyntax::Integer32},
    // 2: running
    zxBulkFileTaskStatus{"1.3.6.1.4.1.32473.6.103.1.1.4.1.7", SnmpSyntax::Integer32},
    // a number as text; the device's alone
    zxBulkFileCurrentDir{"1.3.6.1.4.1.32473.6.103.1.1.4.1.8", SnmpSyntax::Octets},
    zxBulkFileResMainType{"1.3.6.1.4.1.32473.6.103.1.1.4.1.9", SnmpSyntax::Integer32},
    zxBulkFileResSubType{"1.3.6.1.4.1.32473.6.103.1.1.4.1.10", SnmpSyntax::Integer32},
    zxBulkFileRowStatus{"1.3.6.1.4.1.32473.6.103.1.1.4.1.11", SnmpSyntax::Integer32},
    // "12:00"
    zxBulkFileStartTime{"1.3.6.1.4.1.32473.6.103.1.1.4.1.13", SnmpSyntax::Octets},
    // a bit for each item
    zxBulkFileCapItems{"1.3.6.1.4.1.32473.6.103.1.1.4.1.15", SnmpSyntax::Octets};

// Of some families. The index begins with the task's row.
inline constexpr MibObject zxBulkFileIndicatorRowStatus{"1.3.6.1.4.1.32473.6.103.1.2.1.1.2", SnmpSyntax::Integer32},
    zxBulkFileResIfIndex{"1.3.6.1.4.1.32473.6.103.1.3.2.1.2", SnmpSyntax::Octets},
    zxBulkFileResRowStatus{"1.3.6.1.4.1.32473.6.103.1.3.2.1.4", SnmpSyntax::Integer32};

// ---- uploads

inline constexpr std::string_view zxFtpClientTable = "1.3.6.1.4.1.32473.6.103.2.1.2.1";
inline constexpr MibObject
    // -1: no row is free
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
    // with SFTP alone
    zxFtpClientServerPort{"1.3.6.1.4.1.32473.6.103.2.1.2.1.12", SnmpSyntax::Integer32};

// All that the system writes: the test device takes nothing else.
inline constexpr std::array kWritableObjects{
    zxBulkFileTaskSix,        zxBulkFileTaskName,    zxBulkFileTaskType,   zxBulkFileTaskMode,   zxBulkFilePeriodType,
    zxBulkFileTaskStatus,     zxBulkFileResMainType, zxBulkFileResSubType, zxBulkFileRowStatus,  zxBulkFileStartTime,
    zxBulkFileCapItems,       zxFtpClientProtocol,   zxFtpClientOperation, zxFtpClientLocalFile, zxFtpClientRemoteFile,
    zxFtpClientServerAddress, zxFtpClientUserName,   zxFtpClientPassword,  zxFtpClientRowStatus, zxFtpClientServerPort};

} // namespace bulk_file
