/*
 * Writes messages as text, with a prefix that tells success from failure. logAsnOperInfo passes
 * request and response through logAsnInfo with the same code, so a failure marks both.
 */
#include "loggers/asn_info_logger.h"
#include "common/result_codes.h"

void CAsnInfoLogger::logAsnInfo(const AsnType& message, unsigned long code, EnLogLevel level,
                                const LocationInfo& location) {
    if (!CPMSLogger::isEnabled(level)) {
        // With the level off, a success is dropped, but a failure is raised to Error.
        if (code == rc::Ok) return;
        level = EnLogLevel::Error;
    }
    const char* prefix = code == rc::Ok ? "EXT_API:" : "EXT_API_ERROR:";
    if (code == rc::MissingRecord)
        CPMSLogger::writeLog({level, code, location}, "%s ASN List is empty.", prefix);
    else
        CPMSLogger::writeLog({level, code, location}, "%s Printing Asn Information : %s", prefix,
                             toString(message).c_str());
}

void CAsnInfoLogger::logAsnOperInfo(const AsnType& request, const AsnType& response, unsigned long code,
                                    EnLogLevel level, const LocationInfo& location) {
    logAsnInfo(request, code, level, location);
    logAsnInfo(response, code, level, location);
}
