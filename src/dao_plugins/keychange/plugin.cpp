// The exported functions of libpm_dao_keychange.so.
#include "dao_plugins/host_product.h"
#include "dao_plugins/keychange/key_change_handler.h"
#include "tracelog/tracelog.h"
#include "zarvo_sdk/server_paths.h"

namespace {

class CProductInterface_T4100 final : public HostProduct { // all its log messages are errors
public:
    using HostProduct::HostProduct;
    void LogError(const char* text) override { LogProcess::Error(0, text); }
    void LogWarning(const char* text) override { LogProcess::Error(0, text); }
    void LogDebug(const char* text) override { LogProcess::Error(0, text); }
};

std::string statementFile() { // an installation can have one to override the built-in statements
    std::string root;
    if (!ns_zarvosdk_wrap::GrxGetRootPath(root)) {
        LogProcess::Error(0, "Fail to Get Root Path.");
        return "";
    }
    const std::string path = root + "common/pms/conf/PMSDm/dbgate.xml";
    LogProcess::Info("strDbgateXMLPath is " + path);
    return path;
}

} // namespace

impl_dao::CProductInterface* GetProductInterfaceForDBGATE() {
    const auto hostEntry = HostProduct::findEntry();
    if (!hostEntry) return nullptr;
    static CProductInterface_T4100 decorator(hostEntry());
    return &decorator;
}

KeyChangeHandler* _make_KeyChangeHandler() {
    static const dao::CSpecifyPathOf_dbgate_xml_OnlyForPlugin_WhenLoadModule statements(statementFile());
    LogProcess::Info("PMSKeyChangeHandler::_make_KeyChangeHandler in.");
    return new PMSKeyChangeHandler;
}
