// An adapter of another version of the system: a function that it calls isn't there.
#include "adapter_registry/adapter_interface.h"
#include "zarvo_sdk/export.h"

u32 startAsBefore(const StAdapaterInfo*);

extern "C" ZARVO_API u32 initializeDll(const StAdapaterInfo* adapter) { return startAsBefore(adapter); }
