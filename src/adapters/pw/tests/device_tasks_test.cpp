// Tasks on a device, with the real database.
#include "pw_fixture.h"

#include "adapters/pw/adapter.h"

using namespace pw;

namespace {
const std::string kOrdinary = "n127001_g15_y1731_0 22", kEVPN = "n127001_g15_i10000_y1731_0 29";
}

TEST_F(Pw, AllCollectionsShareATask) {
    const ManagedDevice device(installation);
    CPWDataCollectionAdapter adapter(*tasks);
    const CollectTaskPtr losses = task(7, {"a", "b"}), delays = task(8, {"a"}), evpn = task(9, {"a"});
    ASSERT_EQ(adapter.ApplyConfigOnDevice({losses}, errors), rc::Ok);
    EXPECT_EQ(onDevice(), kOrdinary);
    EXPECT_EQ(inTables(), "1 2");
    ASSERT_EQ(adapter.ApplyConfigOnDevice({delays, evpn}, errors), rc::Ok);
    EXPECT_EQ(onDevice(), kOrdinary + ", " + kEVPN);
    EXPECT_EQ(inTables(), "2 3");

    EXPECT_EQ(adapter.DeleteConfigOnDevice({losses}, errors), rc::Ok);
    EXPECT_EQ(onDevice(), kOrdinary + ", " + kEVPN) << "another group measures one of the resources";
    EXPECT_EQ(inTables(), "2 2");
    EXPECT_EQ(adapter.DeleteConfigOnDevice({delays}, errors), rc::Ok);
    EXPECT_EQ(onDevice(), kEVPN);
    EXPECT_EQ(adapter.DeleteConfigOnDevice({evpn}, errors), rc::Ok);
    EXPECT_EQ(onDevice(), "");
    EXPECT_EQ(inTables(), "0 0");
    EXPECT_TRUE(errors.empty());
}
