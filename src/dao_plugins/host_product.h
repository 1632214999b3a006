#pragma once

#include "dbgate/ProductInterface.h"

#include <cerrno>
#include <dlfcn.h>
#include <type_traits>

// The interface of the host product's library. Both plug-ins re-export it with additions.
class HostProduct : public impl_dao::CProductInterface {
public:
    explicit HostProduct(impl_dao::CProductInterface* wrapped) : m_pIf(wrapped) {}

    // Null if the host product has none; the log has the reason.
    static decltype(&GetProductInterfaceForDBGATE) findEntry() {
        using impl_dao::CXdaoHelper;
        void* const library = ::dlopen("libt4100_dao_interface.so", RTLD_LAZY | RTLD_LOCAL); // never closed
        if (!library) {
            CXdaoHelper::LogError("Failed to open t4100_dao_interface");
            return nullptr;
        }
        void* const entry = ::dlsym(library, "GetProductInterfaceForDBGATE");
        if (!entry) {
            CXdaoHelper::LogError("Fail to GetProductInterfaceForDBGATE");
            if (const int ret = ::dlclose(library))
                CXdaoHelper::LogError("ACLCheck::fini fail to close libhandle, ret=%d, errno=%d\n", ret, errno);
        }
        return reinterpret_cast<decltype(&GetProductInterfaceForDBGATE)>(entry);
    }

    void LogError(const char* text) override { forward("LogError", &CProductInterface::LogError, text); }
    void LogWarning(const char* text) override { forward("LogWarning", &CProductInterface::LogWarning, text); }
    void LogDebug(const char* text) override { forward("LogDebug", &CProductInterface::LogDebug, text); }
    std::int64_t ToTEERRCODE(std::int64_t dbmsCode) override {
        return forward<-1>("ToTEERRCODE", &CProductInterface::ToTEERRCODE, dbmsCode);
    }
    int GetDBUaP(const std::string& db, std::string& user, std::string& password) override {
        return forward("GetDBUaP", &CProductInterface::GetDBUaP, db, user, password);
    }
    int GetDBServerName(const std::string& db, std::string& server) override {
        return forward("GetDBServerName", &CProductInterface::GetDBServerName, db, server);
    }
    int GetDBConfigMap(std::map<std::string, refl::CValue>& config) override {
        return forward("GetDBConfigMap", &CProductInterface::GetDBConfigMap, config);
    }
    int GetDBTypeName(const std::string& db, std::string& type) override {
        return forward("GetDBTypeName", &CProductInterface::GetDBTypeName, db, type);
    }
    void Normalize(std::string& text) override { forward("Normalize", &CProductInterface::Normalize, text); }

protected:
    ~HostProduct() = default;

    impl_dao::CProductInterface* const m_pIf; // may be null

private:
    template <int withoutProduct = 0, class Result, class... Arguments>
    Result forward(const char* operation, Result (CProductInterface::*call)(Arguments...),
                   std::type_identity_t<Arguments>... arguments) {
        if (m_pIf) return (m_pIf->*call)(arguments...);
        impl_dao::CXdaoHelper::LogError("%s:m_pIf is null", operation);
        return static_cast<Result>(withoutProduct);
    }
};
