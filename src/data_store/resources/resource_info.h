#pragma once

#include "zarvo_sdk/types.h"
#include <string>

struct structResInfo { // a resource, both for passing between libraries and as a row of a statement
    std::string strResID, strResName, strDevName, strMibIndex, strTDTName;
    u32 ulDevID = 0, ulParentDevID = 0, ulResTypeID = 0;
    int ulMainTypeID = 0, ulSubTypeID = -1;
    int nLogicId = 0;
    u16 ulDevTypeID = 0;
};
