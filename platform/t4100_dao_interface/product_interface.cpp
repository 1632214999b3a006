// The host product's answers to the database layer: where the databases are. The layer needs nothing else.
#include "dbgate/ProductInterface.h"

#include "dbgate/configuration.h"
#include "tracelog/tracelog.h"

namespace {

// Passes the layer's log lines on to LogProcess. GetDBConfigMap is the one lookup that supplies
// something; the other GetDB methods return 0 and leave their output strings untouched.
class ProductInterface final : public impl_dao::CProductInterface {
public:
    void LogError(const char* text) override { LogProcess::Error(0, text); }
    void LogWarning(const char* text) override { LogProcess::Warn(text); }
    void LogDebug(const char* text) override { LogProcess::Debug(text); }
    std::int64_t ToTEERRCODE(std::int64_t) override { return -1; }
    int GetDBUaP(const std::string&, std::string&, std::string&) override { return 0; }
    int GetDBServerName(const std::string&, std::string&) override { return 0; }
    int GetDBConfigMap(std::map<std::string, refl::CValue>& config) override {
        // Sets this key alone; other entries of the map stay as they are.
        config["connection"] = dao::ConnectionOfInstallation();
        return 1;
    }
    int GetDBTypeName(const std::string&, std::string&) override { return 0; }
    void Normalize(std::string&) override {}
};

} // namespace

impl_dao::CProductInterface* GetProductInterfaceForDBGATE() {
    // Created at the first call, even if several threads make it at once; the caller must not
    // delete it.
    static ProductInterface product;
    return &product;
}
