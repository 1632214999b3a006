#pragma once

#include "zarvo_sdk/export.h"
#include <string>

namespace ZARVO_API CLogInterface {

void initialize(const std::string& name);        // of the log that takes the entries
void writeOperationLog(const std::string& text); // before initialize only a warning is written

} // namespace CLogInterface
