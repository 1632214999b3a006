#pragma once

#include "adapter_registry/adapter_interface.h"
#include "zarvo_sdk/export.h"

#include <optional>
#include <set>
#include <string>

// From an uploaded file to the adapter of its device and the collect tasks that it belongs to. What fails is logged.

struct StTransfer { // as the device tells it
    std::string destination;
    u32 clientIndex = 1;
    std::string clientFiles = "DEFALUT_CLIENTNAME";
};
std::string trapInfoOf(const StTransfer&); // the form in which adapters read it

// The first adapter of the device for one of the collector types.
CDeviceAdaptorInterface* adapterOf(u32 devId, std::initializer_list<EnCollectorType>);

// "D7_G15_T4_I180_x"; without a template its device, period and group tell it. Else a task of one of these groups.
std::optional<CollectTaskPtr> taskOfFile(const std::string& name, const std::set<u32>& groups = {});
// The tasks that stand in these rows of the device.
std::optional<CollectTaskSet> tasksInRows(CDeviceAdaptorInterface&, u32 devId, const std::set<int>& indexes);

void giveToAdapter(CDeviceAdaptorInterface&, const CollectTaskSet&, const std::string& trapInfo);

// A file that was found without a trap.
extern "C" ZARVO_API int parseDLMNoTrapFile(const std::string& name); // 0
