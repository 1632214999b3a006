// SLA tests on devices, which several collections can share.
#include "dbgate/testing/installation.h"
#include "snmp_collector/collection_tasks/CSnmpSlaAttributeData.h"
#include "snmp_collector/collection_tasks/CSnmpSlaProcessor.h"

using enum EnCollectionType;
using enum EnCollectionStatus;
using enum CSnmpSlaAttributeData::Removal;

namespace {

// Collections use the same test on the device if their attributes agree, so the default attributes
// make them share one. An empty index stands for a collection that doesn't know its test yet.
CollectionPtr collection(const std::string& resId, EnCollectionType type, const std::string& mibIndex,
                         std::list<_stExtAttr> attributes = {{"3", "10.0.0.1"}, {"12", "64"}}) {
    auto one = std::make_shared<_stPMCollectionInfo>();
    one->oCollectionIndex = {.strResID = resId, .ulGranularity = 15, .ulIndiGroupID = 9, .enColType = type};
    one->oPMRes = {.strResID = resId, .strMibIndex = mibIndex, .uNeID = 12, .lstExtAttr = std::move(attributes)};
    return one;
}

class StoredSlaTests : public testing::TestWithParam<Database> {
protected:
    // Created anew for each database, so the stored tests of one run don't reach the next.
    const TestInstallation installation{GetParam()};
};
INSTANTIATE_TEST_SUITE_P(Databases, StoredSlaTests, bothDatabases, databaseName);

} // namespace

TEST(SlaTests, AreCreatedOnceAndDeletedWithTheirLastCollection) {
    CSnmpSlaAttributeData tests;
    // Inserting reports whether the collection joins an existing test. False means that the caller
    // has to create it on the device. A collection that joins takes over the index of the test and
    // is marked as sharing it.
    CollectionPtr data = collection("A", Data, "5"), thresholds = collection("A", Tca, "");
    EXPECT_FALSE(tests.insertAttrInfo(data)) << "must be created";
    EXPECT_TRUE(tests.insertAttrInfo(thresholds)) << "joins it";
    EXPECT_EQ(thresholds->oPMRes.strMibIndex, "5");
    EXPECT_TRUE(thresholds->bSharedTest);

    struct Step {
        EnCollectionStatus status;
        EnCollectionType type;
        bool isForDevice;
    };
    // The result says whether the device must be told. Suspending the data changes nothing there
    // while the thresholds run, but ending the thresholds stops the test. Starting them again
    // starts it, and data that follows finds it running. The steps depend on their order, and the
    // type decides which half changes, not the collection that is passed.
    for (const auto& [status, type, isForDevice] :
         {Step{Monitoring, Data, false}, Step{Suspended, Data, false}, Step{Ended, Tca, true},
          Step{Suspended, Tca, true}, Step{Monitoring, Tca, true}, Step{Monitoring, Data, false},
          Step{PartlyMonitoring, Data, false}})
        EXPECT_EQ(tests.modifyAttrInfo(status, type, *data), isForDevice) << int(status) << ' ' << int(type);

    // Asking gives up the claim of this collection, even if the answer is no. The test stays known
    // until Done reports that the device has deleted it, so the question can be repeated after a
    // failure.
    EXPECT_FALSE(tests.deleteAttrInfo(*data, Ask)) << "the thresholds need it";
    EXPECT_TRUE(tests.deleteAttrInfo(*thresholds, Ask));
    EXPECT_TRUE(tests.deleteAttrInfo(*thresholds, Ask)) << "repeated, because the device did not answer";
    EXPECT_TRUE(tests.deleteAttrInfo(*thresholds, Done));
    EXPECT_FALSE(tests.modifyAttrInfo(Monitoring, Tca, *data)) << "it was deleted";
    EXPECT_FALSE(tests.deleteAttrInfo(*thresholds, Ask)) << "threshold collections never own a test";
    // For an unknown test the type decides: a data collection may delete it, thresholds may not.
    EXPECT_TRUE(tests.deleteAttrInfo(*data, Ask));
}

TEST(SlaTests, TheFarEndAndOtherTestsAreAlwaysCreated) {
    CSnmpSlaAttributeData tests;
    // The second collection repeats the first and doesn't count as another user. The third has
    // other parameters. The last has the parameters and the index of the first, but is marked as
    // the destination and therefore never joins.
    CollectionPtr data = collection("A", Data, "5"), again = collection("A", Data, "5"),
                  other = collection("A", Tca, "6", {{"3", "10.0.0.2"}}),
                  farEnd = collection("A", Tca, "5", {{"3", "10.0.0.1"}, {"IS_DESTINATION", "true"}});
    for (CollectionPtr* one : {&data, &again, &other, &farEnd}) EXPECT_FALSE(tests.insertAttrInfo(*one));
    EXPECT_TRUE(tests.modifyAttrInfo(Suspended, Data, *data)) << "no other collection uses it";
}

TEST(SlaTests, KeepTheirCollectionsWhenADeviceRenumbersThem) {
    CSnmpSlaAttributeData tests;
    CollectionPtr a = collection("A", Data, "5"), b = collection("B", Data, "6", {{"3", "10.0.0.2"}});
    for (CollectionPtr* one : {&a, &b}) tests.insertAttrInfo(*one);
    // The two tests exchange their indexes. Applied one after the other, the first change would
    // meet the test that still has index 6, so both have to be taken over together.
    tests.updateResMibIndex({{.strResID = "A", .strMibIndex = "6"}, {.strResID = "B", .strMibIndex = "5"}});
    CollectionPtr thresholds = collection("A", Tca, "");
    EXPECT_TRUE(tests.insertAttrInfo(thresholds)) << "joins it";
    EXPECT_EQ(thresholds->oPMRes.strMibIndex, "6");
    // The thresholds joined test A under its new index, so it is A that can't be deleted, while B
    // has no other user.
    EXPECT_FALSE(tests.deleteAttrInfo(*collection("A", Data, "6"), Ask)) << "still in use";
    EXPECT_TRUE(tests.deleteAttrInfo(*collection("B", Data, "5"), Ask));
}

TEST_P(StoredSlaTests, AreLoadedAfterARestart) {
    // The collections are made from the instance rows inserted just before: data and thresholds
    // for A with index 5, and data for B with index 6. A has status 1 and B status 2, which the
    // checks below tell apart as running and suspended.
    installation.run(R"(
        INSERT INTO PMS_TEST_PARAMETER (MONITOR_INST_ID, RES_ID, ATTR_ID, ATTR_VALUE) VALUES
            (1, 'member', '3', '10.0.0.1'), (1, 'member', '12', '64'), (1, 'member', '13', '<CAN_NULL>'),
            (2, 'other', '3', '10.0.0.2');
        INSERT INTO PMS_INSTANCE_COLLECTION (MONITOR_INST_ID, RES_ID, NE_ID, INDICATOR_GRP_ID, INSTANCE_TYPE,
                                             GRANULARITY) VALUES
            (1, 'A', 12, 9, 0, 15), (1, 'A', 12, 9, 1, 15), (2, 'B', 12, 9, 0, 15);
        INSERT INTO PMS_COLLECTION (RES_ID, INDICATOR_GRP_ID, PERIOD_MINUTES, COLLECTION_TYPE, NE_ID, MIB_INDEX,
                                    MONITOR_TMPL_ID, SCHEDULE_ID, MONITOR_STATUS, START_TIME, END_TIME, PROC_ID,
                                    PROC_HANDLE)
            SELECT RES_ID, 9, 15, INSTANCE_TYPE, 12, CASE RES_ID WHEN 'A' THEN '5' ELSE '6' END, 4, 0,
                   CASE RES_ID WHEN 'A' THEN 1 ELSE 2 END, '2026-01-01 00:00:00', '2036-01-01 00:00:00', 3011, 1
              FROM PMS_INSTANCE_COLLECTION)");
    CSnmpSlaAttributeData tests;
    EXPECT_EQ(tests.updateAttrInfoByDB(), rc::Ok);
    const CollectionPtr running = collection("A", Data, "5"), suspended = collection("B", Data, "6");
    // The loaded tests must know their users. Suspending the data of A leaves its thresholds, so
    // the device is told only with the second step. B was suspended, so starting it must reach the
    // device.
    EXPECT_FALSE(tests.modifyAttrInfo(Suspended, Data, *running));
    EXPECT_TRUE(tests.modifyAttrInfo(Suspended, Tca, *running));
    EXPECT_TRUE(tests.modifyAttrInfo(Monitoring, Data, *suspended));
    CollectionPtr thresholds = collection("B", Tca, "", {{"3", "10.0.0.2"}});
    EXPECT_TRUE(tests.insertAttrInfo(thresholds));
    EXPECT_EQ(thresholds->oPMRes.strMibIndex, "6") << "found by its parameters";

    // The NE moves to another collector for a while, which deletes test A.
    tests.forgetNE(12);
    // Only the rows of A are removed. Loading again must not bring its test back, so thresholds
    // that still carry index 5 have nothing to join.
    installation.run("DELETE FROM PMS_COLLECTION WHERE RES_ID = 'A'");
    EXPECT_EQ(tests.updateAttrInfoByDB(), rc::Ok);
    thresholds = collection("A", Tca, "5");
    EXPECT_FALSE(tests.insertAttrInfo(thresholds)) << "must be created again";
}

// Attribute 97 may be left without content. A content that can't be decrypted must end in an
// error, so that the unreadable text isn't sent to the device as if it were the secret.
TEST(SlaTests, ASecretThatCannotBeDecryptedIsNotSent) {
    EXPECT_EQ(CSnmpSlaProcessor::fillSlaParam(*collection("A", Data, "5", {{"97", ""}, {"3", "x"}})).code, rc::Ok);
    EXPECT_NE(CSnmpSlaProcessor::fillSlaParam(*collection("A", Data, "5", {{"97", "no cipher"}})).code, rc::Ok);
}
