/*
 * Installs the built programs into a test folder and points PM_DATABASE to an empty PostgreSQL
 * database, so that tests can start the programs from bin/ with run(). The variable applies to the
 * whole process, so the destructor removes it again.
 */
#pragma once

#include "dbgate/configuration.h"
#include "dbgate/testing/installation.h"
#include "dbgate/testing/postgresql_server.h"
#include "zarvo_sdk/testing/test_root.h"

#include <cstdio>
#include <cstdlib>
#include <fstream>
#include <iterator>

inline std::string textOf(const std::filesystem::path& file) {
    std::ifstream text(file);
    return {std::istreambuf_iterator<char>(text), {}};
}

// Installed as operators do it, on PostgreSQL. The databases are still to be made.
class SetUpInstallation : public InstalledDatabases {
protected:
    SetUpInstallation() {
        EXPECT_EQ(std::system(("cmake --install " PM_BINARY_DIR " --prefix " + root.string() + " >/dev/null").c_str()),
                  0);
        ::setenv("PM_DATABASE", PostgresqlServer::instance().emptyDatabase().c_str(), 1);
        dao::ForgetInstallation();
    }
    ~SetUpInstallation() {
        dao::ForgetInstallation();
        ::unsetenv("PM_DATABASE");
    }

    void run(const std::string& program, const std::string& input = "") const { // to its end
        // The text becomes the program's standard input. pclose closes it, so that the program
        // sees its end, and then returns the exit status.
        FILE* const pipe = ::popen((root / "bin" / program).c_str(), "w");
        std::fputs(input.c_str(), pipe);
        EXPECT_EQ(::pclose(pipe), 0) << program;
    }

    const TestRoot directory;
    const std::filesystem::path& root = directory.path;
};
