#pragma once

#include "zarvo_sdk/export.h"

struct CNBIConfigData;

// The northbound settings: section "NBI", the member's name as key; header tables from NB_SYS_Format.xml and
// NB_PROVISIO_Format.xml.
struct ZARVO_API CNBIProfileParser {
    static void getNBIConfigData(CNBIConfigData&); // copies everything, so call it only once for each message
};
