#pragma once

#include "common/nbi_writer.h"
#include "pm_common/testing/nbi_installation.h"
#include "zarvo_sdk/testing/eventually.h"

inline std::string output(const std::string& command) {
    std::string text;
    FILE* pipe = ::popen(command.c_str(), "r");
    for (int c; (c = std::fgetc(pipe)) != EOF;) text += static_cast<char>(c);
    return ::pclose(pipe) == 0 ? text : "failed";
}

// Group 12, device 5, 15 minutes.
inline CNBIDataHandle dataSet(int deviceId = 5, refl::CDateTime time = {2024, 3, 1, 12, 15}) {
    CNBIDataHandle data;
    data.headText = "H";
    data.headSuffix = "S";
    data.titleLine = "DeviceID,1001\n";
    data.collectionTime = data.fileTime = time;
    data.groupId = 12;
    data.granularity = 15;
    data.deviceId = deviceId;
    return data;
}
