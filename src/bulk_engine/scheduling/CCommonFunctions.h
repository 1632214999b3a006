#pragma once

#include "bulk_engine/operations/CCollectTaskInfo.h"
#include "snmp/values.h"

#include <optional>
#include <set>

struct AsnSendTrapStrc;

// Traps about uploaded files, the names of these files, and directories that are emptied from time to time.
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

    // Each has its own clock, which the first call sets; later ones delete when it is time. Not for several threads.
    void delOldKSL8Directory(const CollectTaskSet&); // what K8 devices have uploaded
    void delOldY1731Directory();                     // history files that were fetched more than 3 hours ago

private:
    int m_daysToDeletion = 0;
    std::string m_timeOfDeletion;
    std::optional<refl::CDateTime> m_nextKSL8Deletion, m_nextY1731Deletion;
};

// The next "HH:MM", and that many days later.
refl::CDateTime getTimeToDelFolder(int days, const std::string& time, refl::CDateTime now);
