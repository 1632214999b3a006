#pragma once

#include "zarvo_sdk/export.h"

#include <cstdint>
#include <string>

namespace qPMSResChange {
struct QAsnGetCommunicationsParaRsp;
}

namespace ZARVO_API CPMSCommonFunctions {
// Every character becomes '*', the length stays. Wipes a plain text, and masks a copy for the log.
void hideCharacters(std::string& text);
// For outside callers: logs the length, never the text.
void logConfidentialInfo(const std::string& text, int level, uint32_t code = 0);
} // namespace CPMSCommonFunctions

struct ZARVO_API CPrintLog {
    static void printQAsnGetCommunicationsParaRsp(const qPMSResChange::QAsnGetCommunicationsParaRsp&);
};
