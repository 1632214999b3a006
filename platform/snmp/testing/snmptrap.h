#pragma once

#include <string>

// The message that the program snmptrap sends with these arguments; HOST stands for its receiver.
std::string snmptrap(const std::string& arguments);
