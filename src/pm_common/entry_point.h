#pragma once

#include "common/result_codes.h"
#include "tracelog/tracelog.h"

#include <exception>
#include <string>

// The body of a function that a plug-in exports. It logs entry and exit, and catches exceptions, for which it returns
// rc::Failed.
template <class Call>
auto entryPoint(const Call& call, const LocationInfo& place = std::source_location::current()) noexcept
    -> decltype(call()) {
    const _TraceFunction trace(place);
    std::string reason = "an unknown exception";
    try {
        return call();
    } catch (const std::exception& e) {
        reason = e.what();
    } catch (...) {
    }
    LogProcess::Error(rc::Failed, "Ended by " + reason, place);
    return rc::Failed;
}
