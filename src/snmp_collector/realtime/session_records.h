#pragma once

#include "snmp_collector/realtime/CRTPCommonFunctions.h"

// What start and update of a session share.
RTPRecord recordOf(const qPMSBase::QAsnPerfResource&, const qPMSBase::QAsnPerfDataIndiGroup&);
std::string mibIndexOf(const qPMSBase::QAsnPerfResource&, bool& isThere);
