#pragma once

#include "adapter_registry/adapter_interface.h"
#include "zarvo_sdk/export.h"

// Passes the reports of adapters to the data store.
class ZARVO_API CFWDataReportListener : public CDataReportListener {
public:
    static CFWDataReportListener* getInstance();
    // Missing reports are passed on twice: as missing, and as normal ones that must not be stored.
    int processPMData(const std::vector<std::shared_ptr<const StCollectionReport>>& reports, bool bFinal) override;
};
