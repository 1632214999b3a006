#pragma once

#include "dbgate/KeyChangeHandler.h"
#include "dbgate/dbgate.h"

#include <list>

struct StKeyChangeRow {
    std::string DATA_RES_ID;
    int DATA_ATTR_ID = 0;
    std::string DATA_ATTR_VALUE; // encrypted
    std::string replaced; // the value that it replaces; if it was changed in the meantime, the row is not updated
};

// Re-encrypts the attribute values in the configuration database that are encrypted with the platform's key. Values
// that can't be decrypted are skipped, and are not a failure.
class PMSKeyChangeHandler final : public KeyChangeHandler {
public:
    int Update() override;
    int Rollback() override;

private:
    using Rows = std::list<StKeyChangeRow>;

    static std::string getPMSDBName(); // "": there is none, or its name is unknown
    static int ConnectDB(const std::string& database);
    static int connect(std::string& database); // also determines its name
    int GetDBData();
    int UpdateDB(const Rows&);

    dao::CSqlSession m_session;
    // Of all calls of Update; m_before begins with the latest ones, so that the original values are restored.
    Rows m_converted, m_before;
};
