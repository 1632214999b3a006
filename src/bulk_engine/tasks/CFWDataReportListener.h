#pragma once

#include "adapter_registry/adapter_interface.h"
#include "zarvo_sdk/export.h"

// Takes what adapters report, and hands it to the data store.
class ZARVO_API CFWDataReportListener : public CDataReportListener {
public:
    static CFWDataReportListener* getInstance();
    // Missing reports are handed over twice: as such, and as ordinary ones that are not to be stored.
    int processPMData(const std::vector<std::shared_ptr<const StCollectionReport>>& reports, bool bFinal) override;
};
