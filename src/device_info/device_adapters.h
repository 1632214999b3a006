#pragma once

#include "common/device_records.h"
#include "zarvo_sdk/export.h"

#include <list>
#include <memory>

// What only some kinds of devices can tell.
class CDeviceAdapterForDeviceType {
public:
    virtual ~CDeviceAdapterForDeviceType() = default;
    // Adds the type of the managing devices to the types, and those that can manage one of the types to the ids.
    virtual int matchManageCapability(std::list<StructDevTypeInfo>& types, std::list<u32>& devIds) = 0;
};

class ZARVO_API CDeviceAdapterContext {
public:
    explicit CDeviceAdapterContext(int strategy); // 3: virtual clusters; any other does nothing
    ~CDeviceAdapterContext();
    int matchManageCapability(std::list<StructDevTypeInfo>& types, std::list<u32>& devIds); // 0

private:
    std::unique_ptr<CDeviceAdapterForDeviceType> m_adapter;
};
