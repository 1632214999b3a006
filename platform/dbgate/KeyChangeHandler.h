#pragma once

#include "zarvo_sdk/export.h"

// Converts stored secrets after the platform's key has changed. The program key-change asks libpm_dao_keychange.so for
// one, calls Update, and Rollback when that failed.
class KeyChangeHandler {
public:
    virtual int Update() = 0;   // 0: every value is under the new key
    virtual int Rollback() = 0; // called after a failed Update
    virtual int Confirm() { return 0; }
    virtual int Finish() { return 0; }
    virtual ~KeyChangeHandler() = default;
};

extern "C" ZARVO_API KeyChangeHandler* _make_KeyChangeHandler(); // the caller deletes it
