#pragma once

#include "adapter_registry/adapter_interface.h"
#include "zarvo_sdk/export.h"

#include <atomic>

// Makes libraries of plain functions usable as adapters. There is only one wrapper: for every device type, it calls the
// functions of the library that was loaded last. If that one lacks a function, the previous library's is used.
class ZARVO_API CPTNDeviceAdapterWrapper final : public CDeviceAdaptorInterface {
public:
    static CPTNDeviceAdapterWrapper* getInstance();

    // Gets the functions from an open library, and registers the wrapper for the device type.
    u32 initializeDll(const StAdapaterInfo*, EnCollectorType, void* library);

    u32 getPerfData(const CollectTaskSet&, CDataReportListener&) override;
    u32 ApplyConfigOnDevice(const CollectTaskSet&, CollectionErrorSet&) override;
    u32 DeleteConfigOnDevice(const CollectTaskSet&, CollectionErrorSet&) override; // only for devices that are online
    u32 ModifyConfigOnDevice(const CollectTaskPtr&, EnTaskChange, const TaskChangeArgument&) override;
    u32 updateCollectionStatus(bool active, const CollectTaskSet&, CollectionErrorSet&) override;

private:
    using Change = u32(const CollectTaskSet&, CollectionErrorSet&);
    std::atomic<Change*> m_apply = nullptr, m_delete = nullptr;
    std::atomic<u32 (*)(const CollectTaskPtr&, EnTaskChange, const TaskChangeArgument&)> m_modify = nullptr;
    std::atomic<u32 (*)(bool active, const CollectTaskSet&, CollectionErrorSet&)> m_updateStatus = nullptr;
    std::atomic<u32 (*)(const CollectTaskSet&)> m_getPerfData = nullptr;
};
