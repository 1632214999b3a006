#pragma once

#include "snmp/v3.h"

// SNMPv3 message processing, for processes that don't have their own.
class ZARVO_API CV3MP2 {
public:
    static CV3MP2* getInstance();
    static void finalize(); // for outside callers, when it is no longer needed

    v3MP* getV3MP() { return &m_v3MP; }
    USM* getUsm() const { return m_pUsm; } // null: it could not be created

private:
    CV3MP2();

    int m_status = SNMPv3_MP_ERROR;
    v3MP m_v3MP;
    USM* m_pUsm = nullptr;
};
