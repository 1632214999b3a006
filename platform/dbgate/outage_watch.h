#pragma once

#include "dbgate/dbgate.h"

namespace dao {

// Was the database away since the watch began? Then "nothing found" may mean that nobody could tell. For callers whose
// functions answer with an empty list or name, or with one code for both.
class OutageWatch {
public:
    explicit OutageWatch(unsigned (*outages)() = Outages) : m_outages(outages), m_before(outages()) {}
    bool sawOutage() const { return m_outages() != m_before; }

private:
    unsigned (*const m_outages)(); // a number that grows with each outage
    const unsigned m_before;
};

} // namespace dao
