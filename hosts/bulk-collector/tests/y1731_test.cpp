// Y.1731 measurements of an access device, in the collector's process.
#include "adapters/bulk_file/bulk_file_mib.h"
#include "adapters/bulk_file/testing/managed_device.h"
#include "bulk_collector_fixture.h"
#include "messages/commands.h"
#include "messages/topology.h"
#include "snmp/session.h"
#include "snmp/testing/snmptrap.h"

#include <thread>

using namespace std::chrono_literals;

namespace {

class Y1731Collector : public BulkCollector {
protected:
    // Prepares twenty measurement points that differ only in what collection(number) gives them.
    // They share group, template and resource type, and the device needs just one task for all of
    // them, hence "1 20 20" in the tests.
    Y1731Collector() {
        installation.run("UPDATE INV_DEVICE SET DEV_TYPE_ID = 2390; UPDATE TDT_DEVICE_TYPE_INDICATOR SET PROTOCOL = 6");
        storeCommunity();
        for (int number = 1; number <= 20; ++number) {
            QAsnCollectionConfig& point = points.emplace_back(collection(number));
            point.collectionIndex.indiGrpID = 17310;
            point.dataTemplateInfo->templateID = 17310;
            point.perfResourceInfo.resType = {{}, 1731, -1};
        }
    }

    u32 createAll() {
        // The request is created empty and then filled with the changed points, which replace its
        // list.
        QAsnCreateCollectionReq request = creation({});
        request.collectionList.assign(points.begin(), points.end());
        return server.ask<QAsnCreateCollectionExRsp>(kCreate, request).response.result.asUnsigned();
    }
    // Tasks on the device, their resources in the table, collections.
    std::string state() {
        // The device itself is asked, not the collector, so the test sees what was really set up
        // there.
        CTarget target(UdpAddress("127.0.0.1", device.port));
        target.set_readcommunity("public");
        // The count starts at -1, so that a request without a value isn't taken for a device
        // without tasks.
        int status = 0, count = -1;
        Snmp session(status);
        Pdu pdu;
        pdu += Vb(Oid(bulk_file::zxBulkFileTableTaskCount.oid));
        session.get(pdu, target);
        pdu.get_vb(0).get_value(count);
        return std::to_string(count) + ' ' + installation.value("SELECT COUNT(*) FROM PMS_Y1731EXT_TASK_RES") + ' ' +
               rows();
    }

    // The device's read community is not "public". The requests of state() work because "public"
    // is its write community, which also permits reading.
    const ManagedDevice device{installation, "--read nobody --write public"};
    std::vector<QAsnCollectionConfig> points;
};
INSTANTIATE_TEST_SUITE_P(Databases, Y1731Collector, bothDatabases, databaseName);

} // namespace

// With any settings, at the same time as the adapter of the device's other tasks.
TEST_P(Y1731Collector, RecordsUploads) {
    // The trap is built once and handed to the collector as a message, with the device's ID
    // already filled in. It doesn't travel from the device.
    AsnSendTrapStrc trap;
    trap.ulDevID = 12;
    trap.strTrapPdu.assign(snmptrap("-v2c -c public HOST 100 1.3.6.1.4.1.32473.0.1 1.3.1 i 0 1.3.2 i 0 1.3.3 i 0 "
                                    "1.3.4 i 3 1.3.5 s 'version2|6/1' 1.3.6 s "
                                    "'version2|ftproot/bulk_statistics|12|181000|6/1' 1.3.7 i 2"));
    // An empty value, a number and a word must all give a working collector. Creating the same
    // points again in the next round must not add tasks or rows either.
    for (const char* threads : {"", "8", "none"}) {
        std::ofstream(installation.root / "etc/oss_cfg/pms/common/vivarevevadu/conf/pm_bulk_engine.cfg")
            << "ACCESS_Y1731EXT_FILE_REQ_THREAD_NUM = " << threads;
        start();
        ASSERT_EQ(createAll(), 0u);
        EXPECT_EQ(state(), "1 20 20");
        server.tell(cmd::TrapReceived, trap);
        EXPECT_TRUE(eventually([&] { return logHas("A device has uploaded version2|ftproot/bulk_statistics|12|"); }));
        end(SIGTERM);
        // Without this, the next round would find the upload's line of the previous one and pass
        // at once.
        std::filesystem::remove(installation.root / "log/bulk-collector.0.log");
    }
}

// Both texts have the form of state(): one task, twenty resources and twenty collections, or
// nothing left in any of the three places.
TEST_P(Y1731Collector, MatchesItsDeviceAfterACrash) {
    killAndRepeat(
        points, [&] { return state(); }, "1 20 20", "0 0 0");
}
