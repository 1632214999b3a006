#pragma once

#include "bulk_engine/operations/CCollectTaskInfo.h"
#include "snmp/values.h"

#include <set>

struct AsnSendTrapStrc;

// Decodes traps about uploaded files, and the names of these files.
class ZARVO_API CCommonFunctions {
public:
    static CCommonFunctions* getInstance();

    // 0 with an empty PDU: the device has no collections.
    u32 UnLoadTrap(const AsnSendTrapStrc&, Pdu&);

    // Parses "D21_G15_T4_I180_…": device, period, template, indicator group. If a letter is missing, its field is not
    // changed.
    static u32 getTaskKeyFromFileName(const std::string& name, StTaskKey&);
    // Parses "version2|x|<device>|<a>:<index>,<b>:<index>"; invalid indexes are returned as -1.
    static void parseBulkFileName(const std::string& text, int& devId, std::set<int>& indexes);
    static void parseBulkFilePath(const std::string& text, std::set<int>& indexes); // only the indexes
};
