#pragma once

#include "bulk_engine/operations/CCollectTaskInfo.h"
#include "snmp/values.h"

#include <set>

struct AsnSendTrapStrc;

// Traps about uploaded files, and the names of these files.
class ZARVO_API CCommonFunctions {
public:
    static CCommonFunctions* getInstance();

    // 0 with an empty PDU: of a device without collections.
    u32 UnLoadTrap(const AsnSendTrapStrc&, Pdu&);

    // "D21_G15_T4_I180_…": device, period, template, indicator group. A letter that is missing leaves its field alone.
    static u32 getTaskKeyFromFileName(const std::string& name, StTaskKey&);
    // "version2|x|<device>|<a>:<index>,<b>:<index>"; an index that cannot be read is -1.
    static void parseBulkFileName(const std::string& text, int& devId, std::set<int>& indexes);
    static void parseBulkFilePath(const std::string& text, std::set<int>& indexes); // the indexes alone
};
