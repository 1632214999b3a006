/*
 * Overwrites texts in place, logs only their length, and logs a communications response at info
 * level.
 */
#include "pm_common/confidential.h"

#include "messages/qpmsreschange.h"
#include "tracelog/tracelog.h"

#include <algorithm>

void CPMSCommonFunctions::hideCharacters(std::string& text) {
    // Writing through volatile stops the compiler from dropping the fill when the text is
    // destroyed right afterwards.
    std::fill_n(const_cast<volatile char*>(text.data()), text.size(), '*');
}

void CPMSCommonFunctions::logConfidentialInfo(const std::string& text, int level, uint32_t code) {
    const std::string line = "confidential text of " + std::to_string(text.size()) + " characters";
    switch (level) {
    case 2: return LogProcess::Debug(line);
    case 3: return LogProcess::Info(line);
    case 5: return LogProcess::Error(code, line);
    // Any other level is logged as a warning, without the code.
    default: return LogProcess::Warn(line);
    }
}

void CPrintLog::printQAsnGetCommunicationsParaRsp(const qPMSResChange::QAsnGetCommunicationsParaRsp& response) {
    if (LogProcess::isInfoEnabled()) LogProcess::Info(toString(response));
}
