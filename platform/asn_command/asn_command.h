#pragma once

// Sends one request to one or more processes.
#include "asnkit/asnkit.h"
#include "zarvo_taskmgr/process.h"

#include <chrono>
#include <memory>

class ZARVO_API CAsnCmd {
public:
    CAsnCmd();
    virtual ~CAsnCmd();
    CAsnCmd(const CAsnCmd&) = delete;
    CAsnCmd& operator=(const CAsnCmd&) = delete;

    void leaveSilentAlone(); // silent processes get requests only occasionally, with a short time-out
    bool Send();             // sends to all at once

    // Gets one packet for each receiver, in order of arrival; false after the last one. If a process isn't running,
    // doesn't answer or can't be decoded, its packet has a non-zero code and an empty response.
    bool Receive(unsigned long& errCode, AsnTarget response);
    void Destroy(); // discards the answers that have not arrived; the destructor does this too

protected:
    void add(CProcID to, u32 cmdCode, const AsnType& request, std::chrono::seconds timeout);

private:
    struct Impl;
    std::unique_ptr<Impl> m_impl;
};

class ZARVO_API CAsnPhyCmd : public CAsnCmd {
public:
    CAsnPhyCmd(u32 cmdCode, const AsnType& request, CProcID to, std::chrono::seconds timeout);
};
