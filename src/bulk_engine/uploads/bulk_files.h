#pragma once

#include "adapter_registry/adapter_interface.h"
#include "zarvo_sdk/export.h"

#include <optional>
#include <set>
#include <string>

// Finds the adapter and the collect tasks that an uploaded file belongs to. Failures are logged.

struct StTransfer { // as reported by the device
    std::string destination;
    u32 clientIndex = 1;
    std::string clientFiles = "DEFALUT_CLIENTNAME";
};
std::string trapInfoOf(const StTransfer&); // the format that adapters parse

// Returns the device's first adapter for one of the collector types.
CDeviceAdaptorInterface* adapterOf(u32 devId, std::initializer_list<EnCollectorType>);

// Finds the task of "D7_G15_T4_I180_x". Without a template, it is found by device, period and group. Otherwise a task
// of one of these groups is returned.
std::optional<CollectTaskPtr> taskOfFile(const std::string& name, const std::set<u32>& groups = {});
// Returns the tasks in these rows of the device.
std::optional<CollectTaskSet> tasksInRows(CDeviceAdaptorInterface&, u32 devId, const std::set<int>& indexes);

void giveToAdapter(CDeviceAdaptorInterface&, const CollectTaskSet&, const std::string& trapInfo);

// Handles a file that was found without a trap.
extern "C" ZARVO_API int parseDLMNoTrapFile(const std::string& name); // always returns 0
