/*
 * Checks how collections are written to and deleted from PMS_COLLECTION, on each of two databases.
 * A helper builds a collection with a fixed key apart from its resource ID and type, the fixture
 * passes batches to the insert function and keeps the rejected ones, and the tests read the rows
 * back. One test covers a batch with a row the database refuses, the other the template and status
 * that are stored for each kind of collection.
 */
#include "data_store/tables/collection_rows.h"
#include "dbgate/testing/installation.h"
#include <gtest/gtest.h>

namespace {

// The two template IDs differ, so the stored one shows which was chosen. Both statuses get the
// same value, so they cannot explain a difference between the stored rows.
CollectionPtr collection(const std::string& resId, EnCollectionType type = EnCollectionType::Data,
                         EnCollectionStatus status = EnCollectionStatus::Monitoring, u16 qdvsInstance = 0) {
    auto one = std::make_shared<_stPMCollectionInfo>();
    one->oCollectionIndex = {.strResID = resId, .ulGranularity = 15, .ulIndiGroupID = 7, .enColType = type};
    one->oPMRes.strResID = resId;
    one->uTmplID = 1;
    one->uTCATmplID = 2;
    one->uMonitorStatus = one->uTCAMonitorStatus = status;
    one->usQDVSInstance = qdvsInstance;
    return one;
}

class CollectionRows : public testing::TestWithParam<Database> {
protected:
    TestInstallation installation{GetParam()};
    dao::CSqlSession session;
    CollectionList failed;

    // Collections that the database refuses end up in the member failed. The 15 equals the
    // granularity in the key that collection() sets.
    u32 insert(const CollectionList& collections) {
        return insertCollectionInfoIntoDB(3011, 15, collections, failed, session);
    }
    std::string stored(const std::string& column, const std::string& resId) {
        return installation.value("SELECT " + column + " FROM PMS_COLLECTION WHERE RES_ID = '" + resId + "'");
    }
};
INSTANTIATE_TEST_SUITE_P(Databases, CollectionRows, bothDatabases, databaseName);

} // namespace

TEST_P(CollectionRows, RejectedRowsAreReportedAndOthersWritten) {
    // The smallest 64-bit integer has no positive counterpart, so abs() fails for it while the
    // index entry is made. It is written as a subtraction because 9223372036854775808 does not fit
    // an integer literal.
    installation.run(GetParam() == Database::Sqlite // it has no new constraints, so an overflow rejects the row
                         ? "CREATE INDEX REFUSE ON PMS_COLLECTION "
                           "(abs(CASE RES_ID WHEN 'bad' THEN -9223372036854775807 - 1 ELSE 0 END))"
                         : "ALTER TABLE PMS_COLLECTION ADD CHECK (RES_ID <> 'bad')");
    EXPECT_EQ(insert({collection("a")}), rc::Ok);
    const CollectionPtr bad = collection("bad");
    // "a" is stored already, yet it does not count as a failure. "b" and "c" come after the
    // refused row and must still be written, which gives three rows.
    EXPECT_EQ(insert({collection("a"), bad, collection("b"), collection("c")}), rc::RowsNotStored);
    // The lists hold shared pointers, so this compares identity: the caller gets back the very
    // object that it passed.
    EXPECT_EQ(failed, CollectionList{bad});
    EXPECT_EQ(installation.value("SELECT COUNT(*) FROM PMS_COLLECTION"), "3");

    _StColOperResponse response;
    // "a" is already noted as succeeded and "b" is passed as the second argument. Both rows are
    // deleted and "b" is added to the response, which makes two entries and leaves "c".
    response.lstSucceeded.push_back({collection("a")->oCollectionIndex});
    EXPECT_EQ(deleteCollInfoFromDb(response, {collection("b")}), rc::Ok);
    EXPECT_EQ(response.lstSucceeded.size(), 2u);
    EXPECT_EQ(installation.value("SELECT RES_ID FROM PMS_COLLECTION"), "c");
}

TEST_P(CollectionRows, TemplateAndStatusDependOnTypeAndRemoteSystem) {
    using enum EnCollectionStatus;
    // The Tca collection stores uTCATmplID. Those with data, alone or together with Tca, store
    // uTmplID.
    insert({collection("data"), collection("tca", EnCollectionType::Tca),
            collection("both", EnCollectionType::DataAndTca),
            collection("remote", EnCollectionType::Data, NotStarted, 1),
            collection("shared", EnCollectionType::Data, NotStarted, 2)});
    // Has the same values as "shared" apart from the ID, but is inserted in a batch of its own.
    // This alone changes the stored status from 24 to 22.
    insert({collection("alone", EnCollectionType::Data, NotStarted, 2)});
    for (const auto& [resId, templateId, status] : {std::tuple("data", "1", "1"),
                                                    {"tca", "2", "1"},
                                                    {"both", "1", "1"},
                                                    {"remote", "1", "15"},
                                                    {"shared", "1", "24"},
                                                    {"alone", "1", "22"}}) {
        EXPECT_EQ(stored("MONITOR_TMPL_ID", resId), templateId) << resId;
        EXPECT_EQ(stored("MONITOR_STATUS", resId), status) << resId;
    }
}
