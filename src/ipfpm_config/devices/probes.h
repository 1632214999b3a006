#pragma once

#include "ipfpm_config/records.h"

#include <functional>

// Writes to probes through their SNCs, which are the devices that carry them.
struct SfpWrite {
    std::optional<std::string> mac; // the probe's address; nullopt: write to the SNC itself
    bool offlineLast = false;       // an SNC that is offline is treated as the last failure
    const char *noMac, *failed, *done;
    std::function<u32(const stIPFPMDevInfo&)> write;
};

// Uses the first SNC that accepts it. Returns 0, or the reason why the last one did not; rc::SncOffline if none is
// online.
u32 SetUpMibToSFP(const std::list<stIPFPMSNCItem>&, const SfpWrite&);

// The same for the probe on an interface, which is found by FDN. Also sets the MAC address.
u32 SetUpMibToSFP(u32 neId, const std::string& interfaceFdn, SfpWrite);
