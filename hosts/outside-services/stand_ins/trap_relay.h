#pragma once

// The fault service's part in traps: hands those of known devices to both collectors, as they came.
#include "zarvo_sdk/export.h"
#include "zarvo_sdk/types.h"

#include <memory>

class ZARVO_API TrapRelay {
public:
    explicit TrapRelay(u16 port); // 0: a free one
    ~TrapRelay();
    u16 port() const;

private:
    struct Impl;
    std::unique_ptr<Impl> m_impl;
};
