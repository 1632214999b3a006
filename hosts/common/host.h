#pragma once

// Functions for all programs that run as processes of an installation.
#include "zarvo_taskmgr/process.h"

#include <functional>

// With "--help": prints the usage and ends the program.
void explain(int argc, char** argv, const char* usage);

// Call this first, before starting threads. Sets paths, environment and working directory, and starts a thread that
// calls `stop` on SIGTERM and SIGINT. Ends the program if the installation's root is not writable, or if PM_DATABASE is
// invalid.
void prepareHost(std::function<void()> stop = ZarvoSetExitFlag);

// Returns the collector's number from "-p NUMBER", or 0 without arguments. Ends the program if the arguments are
// invalid: collector 0 would take over the collections of all others.
u16 instanceOf(int argc, char** argv);

// Opens the log and registers the process. Ends the program if another process has the same address.
void registerHost(const char* argv0, CProcID process);

// Stops the tasks, flushes the log and ends the process immediately, so that other threads can't use static objects
// after their destruction.
[[noreturn]] void endHost();
