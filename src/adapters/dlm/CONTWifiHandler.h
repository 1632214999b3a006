#pragma once

#include "adapters/bulk_file/device_tasks.h"
#include "data_store/resources/resource_info.h"
#include "dbgate/dbgate.h"

// The WiFi measurement of optical network terminals. The manager of access devices runs it together with the tasks of
// some indicator groups.
namespace dlm::CONTWifiHandler {

bool isIndicatorGrpEnabled(u32 indicatorGrpId);

// Both wait for the manager's answer, and log failures.
void notifyONTWifiCreateInstance(const bulk_file::stDevInfoKey&);
void notifyONTWifiDelInstance(const bulk_file::stDevInfoKey&);

// ---- not used: terminals as resources, which nothing adds

u32 getResourceInfo(u32 devId, u32 resTypeId, std::vector<std::string>& resIds); // rc::NoRows: none
void removeExistingResources(std::vector<structResInfo>&, u32 resTypeId, u32 devId);
u32 insertOneByOneResource(const structResInfo&, dao::CSqlSession&); // rc::SeveralRows: it already exists
u32 insertBulkONTWifiResource(const std::vector<structResInfo>&, dao::CSqlSession&); // all or none

} // namespace dlm::CONTWifiHandler
