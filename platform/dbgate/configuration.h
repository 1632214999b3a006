#pragma once

#include "zarvo_sdk/export.h"

#include <string>

namespace dao {

struct Configuration {
    std::string connection;    // "sqlite:<folder>" or "postgresql:<libpq string>"
    std::string defaultDBName; // of the configuration database
};
const Configuration& configuration(); // read at the first call

// PM_DATABASE in the environment, without it the SQLite files in db/ below the server root.
ZARVO_API std::string ConnectionOfInstallation();

// Forgets the configuration and closes idle connections, for a process that goes on with another installation: tests
// do. Sessions that are still there go on with the new one, too.
ZARVO_API void ForgetInstallation();

} // namespace dao
