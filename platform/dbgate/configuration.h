#pragma once

#include "zarvo_sdk/export.h"

#include <string>

namespace dao {

struct Configuration {
    std::string connection;    // "sqlite:<folder>" or "postgresql:<libpq string>"
    std::string defaultDBName; // of the configuration database
};
const Configuration& configuration(); // read on the first call

// PM_DATABASE in the environment; if it isn't set, the SQLite files in db/ below the server root.
ZARVO_API std::string ConnectionOfInstallation();

// Clears the configuration and closes idle connections, so that the process can switch to another installation, as
// tests do. Existing sessions switch too.
ZARVO_API void ForgetInstallation();

} // namespace dao
