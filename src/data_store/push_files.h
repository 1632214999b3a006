#pragma once

#include "typereflect/DateTime.h"
#include "zarvo_sdk/types.h"
#include <set>
#include <string>

// Files of one group and period that wait for their announcement.
struct StPushFiles {
    std::string strFolder;
    refl::CDateTime varCollectTime;
    u32 ulIndiGroupID = 0;
    std::set<std::string> setFileName;
};
