#pragma once

#include "zarvo_sdk/export.h"

// Keys of an installation, for the programs that set it up. 0, or 0x39000003, which is logged.

// Makes the keys that are still missing. Whoever needs one first makes it, too; this serves clients, which want
// etc/rsa.pub before anything was deciphered.
ZARVO_API int MakeInstallationKeys();

// Adds a key to the ring and makes it the current one. Earlier keys stay, so stored secrets remain readable.
ZARVO_API int AddCipherKey();
