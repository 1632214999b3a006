#pragma once

// Like the fault service, it forwards the traps of known devices unchanged to all running collectors.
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
