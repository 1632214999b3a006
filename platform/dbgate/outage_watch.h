#pragma once

#include "dbgate/dbgate.h"

namespace dao {

// Shows whether the database has been unavailable since the watch was created. "Nothing found" may then mean that
// nothing could be read. For functions that return an empty list or name, or the same code, in both cases.
class OutageWatch {
public:
    explicit OutageWatch(unsigned (*outages)() = Outages) : m_outages(outages), m_before(outages()) {}
    bool sawOutage() const { return m_outages() != m_before; }

private:
    unsigned (*const m_outages)(); // returns a number that grows with each outage
    const unsigned m_before;
};

} // namespace dao
