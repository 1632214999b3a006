#pragma once

// One request to one or more processes.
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

    void leaveSilentAlone(); // processes that have been silent are asked now and then only, and not for long
    bool Send();             // asks all at once

    // One packet for each process asked, as they come in; false after the last one. A process that is absent, silent or
    // unreadable gives its packet too, with a non-zero code and an empty response.
    bool Receive(unsigned long& errCode, AsnTarget response);
    void Destroy(); // gives up what is awaited; the destructor does so too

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
