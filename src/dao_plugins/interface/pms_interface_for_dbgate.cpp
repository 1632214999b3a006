#include "dao_plugins/interface/pms_interface_for_dbgate.h"

#include <cstdlib>

int PMSInterfaceForDbgate::GetDBConfigMap(std::map<std::string, refl::CValue>& config) {
    const int result = HostProduct::GetDBConfigMap(config);
    if (!m_pIf) return result;
    const char* const set = std::getenv("PMS_DB_NAME");
    const std::string name = set ? set : "PMSDB";
    if (set) LogDebug(("Get DB Name:" + name).c_str());
    config["defaultDBName"] = name;
    LogDebug(name.c_str());
    return 1;
}

impl_dao::CProductInterface* GetProductInterfaceForDBGATE() {
    const auto hostEntry = HostProduct::findEntry();
    if (!hostEntry) return nullptr;
    impl_dao::CProductInterface* const product = hostEntry();
    if (!product) {
        impl_dao::CXdaoHelper::LogError("CProductInterface:pIf is null");
        return nullptr;
    }
    static PMSInterfaceForDbgate decorator(product);
    return &decorator;
}
