#pragma once

#include "ipfpm_config/devices/common_functions.h"

// Requests name interfaces by their FDN, devices by their index.
class InterfaceIndexes {
public:
    // Asks the NE managers, one request for each NE; after a failure the NEs that follow are not asked.
    explicit InterfaceIndexes(const CIPFPMCommonFunctions::InterfacesByNe&);
    std::string of(const std::string& fdn) const; // "NA" for one that was not found

private:
    std::map<std::string, u32> m_indexes;
};
