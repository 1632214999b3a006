#pragma once

#include "typereflect/Value.h"

#include <cstdint>
#include <map>
#include <string>

namespace impl_dao {

// How the layer learns what a product sets: at its first connection it opens libpm_dao_interface.so and asks for the
// configuration map, with "connection" (the value of PM_DATABASE) and "defaultDBName". That plug-in wraps the interface
// of the host product's library, libt4100_dao_interface.so. Without them the layer takes both values itself.
class CProductInterface { // slots in this order, no virtual destructor
public:
    virtual void LogError(const char* text) = 0;
    virtual void LogWarning(const char* text) = 0;
    virtual void LogDebug(const char* text) = 0;
    virtual std::int64_t ToTEERRCODE(std::int64_t dbmsCode) = 0;
    virtual int GetDBUaP(const std::string& db, std::string& user, std::string& password) = 0;
    virtual int GetDBServerName(const std::string& db, std::string& server) = 0;
    virtual int GetDBConfigMap(std::map<std::string, refl::CValue>& config) = 0; // 1: success
    virtual int GetDBTypeName(const std::string& db, std::string& type) = 0;
    virtual void Normalize(std::string& text) = 0;

protected:
    ~CProductInterface() = default;
};

struct ZARVO_API CXdaoHelper { // straight to the log, never through the interface
    static void LogError(const char* format, ...) __attribute__((format(printf, 1, 2)));
};

} // namespace impl_dao

// Three libraries export it, so it is looked up through the handle of one, never in the global scope.
extern "C" ZARVO_API impl_dao::CProductInterface* GetProductInterfaceForDBGATE(); // not owned; null: failed
