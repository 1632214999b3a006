#pragma once

#include "typereflect/Value.h"

#include <cstdint>
#include <map>
#include <string>

namespace impl_dao {

// How a product configures this layer. On the first connection, the layer opens libpm_dao_interface.so and gets the
// configuration map, with "connection" (the value of PM_DATABASE) and "defaultDBName". That plug-in wraps the interface
// of the host product's library, libt4100_dao_interface.so. If they are missing, the layer determines both values
// itself.
class CProductInterface { // the order of the functions is fixed; no virtual destructor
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

struct ZARVO_API CXdaoHelper { // writes directly to the log, never through the interface
    static void LogError(const char* format, ...) __attribute__((format(printf, 1, 2)));
};

} // namespace impl_dao

// Three libraries export this function, so look it up with the handle of one of them, not globally.
extern "C" ZARVO_API impl_dao::CProductInterface* GetProductInterfaceForDBGATE(); // owned by the library; null: failed
