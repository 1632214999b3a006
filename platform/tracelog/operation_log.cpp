/*
 * Turns an operator's action into JSON, with one key for each field that the reflection visits,
 * and hands it to the forced log.
 */
#include "tracelog/operation_log.h"

#include "tracelog/tracelog.h"
#include "typereflect/Fields.h"

#include <json/value.h>
#include <json/writer.h>

int FrameUtil::WriteOperationLog(const ZarvoLogInfo& info) {
    Json::Value entry;
    refl::forEachField(info, [&](std::string_view name, const auto& value) { entry[std::string(name)] = value; });
    Json::StreamWriterBuilder format;
    // Without indentation the writer adds no line breaks, so each entry stays on one line.
    format["indentation"] = "";
    format["emitUTF8"] = true;
    return LogProcess::ForceLog(3, "operation", Json::writeString(format, entry));
}
