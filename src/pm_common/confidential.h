#pragma once

#include "zarvo_sdk/export.h"

#include <cstdint>
#include <string>

namespace qPMSResChange {
struct QAsnGetCommunicationsParaRsp;
}

namespace ZARVO_API CPMSCommonFunctions {
// Replaces each character by '*', so the length stays the same. Use it to wipe plain texts, and to mask copies for the
// log.
void hideCharacters(std::string& text);
// For outside callers: logs the length, but never the text.
void logConfidentialInfo(const std::string& text, int level, uint32_t code = 0);
} // namespace CPMSCommonFunctions

struct ZARVO_API CPrintLog {
    static void printQAsnGetCommunicationsParaRsp(const qPMSResChange::QAsnGetCommunicationsParaRsp&);
};
