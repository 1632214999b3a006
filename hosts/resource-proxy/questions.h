#pragma once

#include <string>

std::string answerTo(const std::string& question); // a line of JSON
