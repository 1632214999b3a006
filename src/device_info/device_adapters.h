#pragma once

#include "common/device_records.h"
#include "tracelog/tracelog.h"

#include <list>
#include <memory>

// For outside callers: information that only some kinds of devices have.
class CDeviceAdapterForDeviceType {
public:
    virtual ~CDeviceAdapterForDeviceType() = default;
    // Adds the type of the managing devices to the types, and those that can manage one of the types to the ids.
    virtual int matchManageCapability(std::list<StructDevTypeInfo>& types, std::list<u32>& devIds) = 0;
};

class ZARVO_API CVirtualClusterDeviceAdapter final : public CDeviceAdapterForDeviceType {
public:
    int matchManageCapability(std::list<StructDevTypeInfo>& types, std::list<u32>& devIds) override; // always returns 0
};

class CDeviceAdapterContext {
public:
    explicit CDeviceAdapterContext(int strategy) { // 3: virtual clusters; all others do nothing
        if (strategy == 3)
            m_adapter = std::make_unique<CVirtualClusterDeviceAdapter>();
        else
            LogProcess::Debug("can not be supported for deviceAdapterStrategy:" + std::to_string(strategy));
    }
    int matchManageCapability(std::list<StructDevTypeInfo>& types, std::list<u32>& devIds) {
        return m_adapter ? m_adapter->matchManageCapability(types, devIds) : 0;
    }

private:
    std::unique_ptr<CDeviceAdapterForDeviceType> m_adapter;
};
