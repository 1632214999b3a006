#pragma once

#include "dbgate/KeyChangeHandler.h"
#include "dbgate/dbgate.h"

#include <list>

struct StKeyChangeRow {
    std::string DATA_RES_ID;
    int DATA_ATTR_ID = 0;
    std::string DATA_ATTR_VALUE; // enciphered
    std::string replaced;        // what it takes the place of; a value that somebody has set meanwhile stays
};

// The attribute values that the configuration database keeps under the platform's key. Those that cannot be read stay
// as they are, and are no reason to fail.
class PMSKeyChangeHandler final : public KeyChangeHandler {
public:
    int Update() override;
    int Rollback() override;

private:
    using Rows = std::list<StKeyChangeRow>;

    static std::string getPMSDBName(); // "": none, or nobody knows which
    static int ConnectDB(const std::string& database);
    static int connect(std::string& database); // finds out its name
    int GetDBData();
    int UpdateDB(const Rows&);

    dao::CSqlSession m_session;
    Rows m_converted, m_before; // of every Update; m_before has the last one first, so that the first values come back
};
