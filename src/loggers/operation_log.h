#pragma once

#include "zarvo_sdk/export.h"
#include <string>

namespace ZARVO_API CLogInterface {

void initialize(const std::string& name);        // the name of the log to write to
void writeOperationLog(const std::string& text); // before initialize, this only logs a warning

} // namespace CLogInterface
