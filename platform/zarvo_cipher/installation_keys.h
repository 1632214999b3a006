#pragma once

#include "zarvo_sdk/export.h"

// Keys of an installation, for set-up programs. Return 0, or 0x39000003 if they fail; the reason is logged.

// Creates the keys that are missing. They are also created on first use, but clients may need etc/rsa.pub before
// anything has been decrypted.
ZARVO_API int MakeInstallationKeys();

// Adds a new current key. Earlier keys are kept, so stored secrets can still be read.
ZARVO_API int AddCipherKey();
