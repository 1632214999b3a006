#pragma once

// What all programs of an installation that run as its processes have in common.
#include "zarvo_taskmgr/process.h"

#include <functional>

// With "--help": prints what the program does, and ends it.
void explain(int argc, char** argv, const char* usage);

// First of all, before there are threads: paths and environment, the directory to run in, and a thread that calls
// `stop` on SIGTERM and SIGINT. Ends the program when the installation's root cannot be written.
void prepareHost(std::function<void()> stop = ZarvoSetExitFlag);

// "-p NUMBER" says which of several collectors the process is; without it, it is 0. Ends the program when it is told
// something else: 0 would take the others' collections.
u16 instanceOf(int argc, char** argv);

// Log and address. Ends the program when another process has the address.
void registerHost(const char* argv0, CProcID process);

// Joins the tasks and writes out the log. Nothing of the process runs any more: other threads don't see its statics
// end.
[[noreturn]] void endHost();
