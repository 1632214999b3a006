#include "pm_common/sla_paths.h"

#include "common/device_records.h"
#include "installation.h"
#include "pm_common/settings.h"

TEST(SlaPaths, AreNotClaimedToBeThere) {
    const PmInstallation installation;
    _stPMCollectionResource resource;
    const auto started = [&] { return StartUpPathMib({}, resource, {}, EnCollectionStatus::Monitoring, {}); };
    EXPECT_EQ(started(), uint32_t(rc::SnmpFailed));
    EXPECT_EQ(DestroyPathMib({}, resource, {}, {}), 0u);
    CPMSCommonFunctions::SetKwtsConfigValue("PM", "SLA_PATHS_ON_DEVICES", "1", "PUBLIC"); // the operator's word
    EXPECT_EQ(started(), 0u);
}
