#pragma once

#include "snmp_collector/polling/CSnmpMsgSchedule.h"

class CDataCollectionHandler;

struct StSnmpCallbackData { // one packet on its way; captured by its callback, so it goes exactly once
    ~StSnmpCallbackData();  // iOutstandingPdu - 1; who takes it to 0 ends the round

    CDataCollectionHandler* pHandler;
    StDeviceReqHolder* pHolder;
    RoundPtr pRound;                    // with pCollectRes
    std::vector<std::uint16_t> objects; // binding n answers objects[n]
    Counted pending;                    // m_uiPendingReq of the session
};
