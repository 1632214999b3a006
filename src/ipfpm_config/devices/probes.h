#pragma once

#include "ipfpm_config/records.h"

#include <functional>

// Writing to a probe through its SNCs, the devices that carry it.
struct SfpWrite {
    std::optional<std::string> mac; // of the probe; none: the SNC itself is meant
    bool offlineLast = false;       // an SNC that is offline counts as the latest failure
    const char *noMac, *failed, *done;
    std::function<u32(const stIPFPMDevInfo&)> write;
};

// Through the first SNC that takes it: 0, else why the last one did not; 0x40070055 when none is online.
u32 SetUpMibToSFP(const std::list<stIPFPMSNCItem>&, const SfpWrite&);

// The same for the probe on an interface, which is found by the FDN. The MAC address is filled in.
u32 SetUpMibToSFP(u32 neId, const std::string& interfaceFdn, SfpWrite);
