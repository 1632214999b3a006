#pragma once

#include "dao_plugins/host_product.h"

// Adds the name of the configuration database. The database layer calls this during its first connection, so this code
// must not use a database, or settings that are stored there.
class PMSInterfaceForDbgate final : public HostProduct {
public:
    using HostProduct::HostProduct;
    int GetDBConfigMap(std::map<std::string, refl::CValue>& config) override;
};
