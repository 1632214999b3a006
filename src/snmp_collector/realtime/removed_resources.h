#pragma once

#include "zarvo_sdk/types.h"

#include <list>
#include <string>

// For deleted devices or resources: notifies the clients that watch them, and stops polling them.
void handleStopRTPSessionForNERemoval(const std::list<u32>& neIds, u32 clientCommand);
void stopRTPsessionforResDeletion(const std::list<std::string>& resIds, u32 clientCommand);
