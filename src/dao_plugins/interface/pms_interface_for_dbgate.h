#pragma once

#include "dao_plugins/host_product.h"

// Adds the name of the configuration database. The layer asks while it makes its first connection, so nothing here may
// use a database or a setting that is kept in one.
class PMSInterfaceForDbgate final : public HostProduct {
public:
    using HostProduct::HostProduct;
    int GetDBConfigMap(std::map<std::string, refl::CValue>& config) override;
};
