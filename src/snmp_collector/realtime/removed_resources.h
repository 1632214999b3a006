#pragma once

#include "zarvo_sdk/types.h"

#include <list>
#include <string>

// Devices or resources are gone: clients that watch them are told, and they are not polled any more.
void handleStopRTPSessionForNERemoval(const std::list<u32>& neIds, u32 clientCommand);
void stopRTPsessionforResDeletion(const std::list<std::string>& resIds, u32 clientCommand);
