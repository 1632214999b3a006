#pragma once

#include "zarvo_sdk/export.h"

// Re-encrypts stored secrets after the platform's key has changed. The program key-change gets this object from
// libpm_dao_keychange.so and calls Update. If that fails, it calls Rollback.
class KeyChangeHandler {
public:
    virtual int Update() = 0;   // 0: every value is encrypted with the new key
    virtual int Rollback() = 0; // called after a failed Update
    virtual int Confirm() { return 0; }
    virtual int Finish() { return 0; }
    virtual ~KeyChangeHandler() = default;
};

extern "C" ZARVO_API KeyChangeHandler* _make_KeyChangeHandler(); // the caller must delete it
