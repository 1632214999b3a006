#pragma once

#include <string>

// Returns the message that the program snmptrap sends with these arguments; HOST is replaced by its receiver.
std::string snmptrap(const std::string& arguments);
