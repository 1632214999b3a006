// After any commands, a restart must not change which collections are stored, registered and polled.
#include "restarted_collector.h"

#include "collections_told.h"
#include "dbgate/testing/postgresql_server.h"
#include "messages/commands.h"
#include "messages/pms_server_collector.h"
#include "messages/qinventoryne.h"
#include "messages/topology.h"
#include "random_requests.h"

#include <sstream>
#include <thread>

using namespace requests;

namespace {

// Commands change ports 1 and 2 of device 12 and port 3 of device 14. Port 4 of device 13 shows that a period was
// polled. Devices of type 101 count only what they receive.
constexpr const char* kConfiguration = R"(
    INSERT INTO TDT_DEVICE_TYPE (DEV_TYPE_ID, DEV_TYPE_NAME, TDT_NAME) VALUES (101, 'Simple router', 'Router');
    INSERT INTO TDT_DEVICE_VERSION (DEV_TYPE_ID, DEV_VERSION_ID, VERSION_NAME) VALUES (101, 2, 'V2');
    INSERT INTO TDT_DEVICE_TYPE_INDICATOR (DEV_TYPE_ID, INDICATOR_ID, PROTOCOL, INDICATOR_GRP_ID, FORMULA)
        SELECT 101, INDICATOR_ID, PROTOCOL, INDICATOR_GRP_ID, FORMULA FROM TDT_DEVICE_TYPE_INDICATOR
         WHERE DEV_TYPE_ID = 100 AND INDICATOR_ID = 1001;
    INSERT INTO INV_DEVICE (DEV_ID, DEV_TYPE_ID, DEV_VERSION_ID, DEV_NAME, IP_ADDR) VALUES
        (13, 100, 1, 'NE-13', '127.0.0.1'), (14, 100, 1, 'NE-14', '127.0.0.1');
    INSERT INTO INV_SNMP_PARA (DEV_ID, VERSION, PORT, GET_COMMUNITY)
        SELECT DEV_ID + 1, VERSION, PORT, GET_COMMUNITY FROM INV_SNMP_PARA WHERE DEV_ID = 12;
    INSERT INTO INV_SNMP_PARA (DEV_ID, VERSION, PORT, GET_COMMUNITY)
        SELECT DEV_ID + 2, VERSION, PORT, GET_COMMUNITY FROM INV_SNMP_PARA WHERE DEV_ID = 12;
    INSERT INTO INV_DEV_ACCESS (DEV_ID) VALUES (13), (14);
    INSERT INTO PMS_SCHEDULE (SCHEDULE_ID, SCHEDULE_TYPE) VALUES (50, 0);
    INSERT INTO PMS_MONITOR_TEMPLATE (MONITOR_TMPL_ID, PMS_RES_TYPE_ID, TMPL_TYPE, TMPL_NAME) VALUES
        (2, 100, 0, 'received only'), (3, 100, 1, 'too much received'), (4, 100, 1, 'too much sent');
    INSERT INTO PMS_TEMPLATE_INDICATOR (MONITOR_TMPL_ID, PMS_RES_TYPE_ID, INDICATOR_GRP_ID, INDICATOR_ID) VALUES
        (2, 100, 7, 1001);
    INSERT INTO PMS_TEMPLATE_THRESHOLD (MONITOR_TMPL_ID, PMS_RES_TYPE_ID, INDICATOR_GRP_ID, INDICATOR_ID, SEQUENCE,
                                        TRIGGER_VALUE, CLEAR_VALUE, ALARM_LEVEL) VALUES
        (3, 100, 7, 1001, 1, 9, 8, 1), (4, 100, 7, 1002, 1, 9, 8, 1);
)";

// Draws random commands, sends them to the collector and describes each in words, so that a
// failure can be followed. state returns a text about what is polled, in memory and stored, which
// the test compares before and after a restart.
class RandomCommands : public RestartedCollector, protected RandomRequests {
protected:
    RandomCommands() { installation.run(kConfiguration); }

    std::string command() { // returns a description
        // The number is also that of the port: 1 and 2 are on device 12, 3 on device 14. Port 2
        // only has type 2, the others 0 or 1. A seed stands for the same commands only as long as
        // the calls of any keep their order and ranges.
        const int number = any(1, 3),
                  type = number == 2 ? 2 : any(0, 1); // one collection for both types, or two that may be merged
        QAsnCollectionConfig config = collection(number, true, number == 3 ? 14 : 12);
        config.collectionIndex.collectionType = type;
        // Type 1 has a threshold template, 3 or 4, in place of the data template.
        if (type == 1) {
            config.tcaTemplateInfo.getOrCreate().templateID = any(3, 4);
            config.dataTemplateInfo.reset();
        }
        const std::string which = " " + std::to_string(number) + " of type " + std::to_string(type);
        // The result is described but not checked, as a random command may well be refused, such
        // as the deletion of a collection that doesn't exist.
        const auto answered = [&](const char* what, const auto& response) {
            return what + which + ": " + std::to_string(response.response.result.asUnsigned());
        };
        // Of the 28 values, 0 to 7 create, 8 and 9 delete, 10 to 14 change the status, 15 to 19
        // modify, 20 rolls back an upgrade, 21 exports and takes back, 22 and 23 change the
        // device's type, 24 to 26 start a session and 27 deletes device 14.
        const int choice = any(0, 27), neId = number == 3 ? 14 : 12;
        if (choice < 8) {
            QAsnCreateCollectionReq request = creation({config});
            request.monitorPlan.getOrCreate() = anyPlan("2021-01-01 00:00:00");
            return answered("create", server.ask<QAsnCreateCollectionExRsp>(kCreate, request));
        }
        if (choice < 10) return answered("delete", server.ask<QAsnDeleteCollectionRsp>(kDelete, deletion({config})));
        if (choice < 15) {
            const int change = any(1, 3);
            return std::to_string(change) +
                   answered(" as status of", server.ask<QAsnUpdateCollectionStateRsp>(
                                                 kStatus, statusChange(change, {config.collectionIndex})));
        }
        if (choice < 20) {
            QAsnModifyCollectionReq request;
            // 15 to 17 send operation 4 for the plan, 18 and 19 operation 12 for the templates.
            // The request has a plan and both templates either way.
            request.operationList.push_back(choice < 18 ? 4 : 12);
            request.modifyCollectionLst.push_back(config);
            request.monitorPlan.getOrCreate() = anyPlan("2021-01-01 00:00:00");
            request.dataTemplateInfo.getOrCreate().templateID = any(1, 2);
            request.tcaTemplateInfo.getOrCreate().templateID = any(3, 4);
            return answered(choice < 18 ? "plan of" : "template of",
                            server.ask<QAsnModifyCollectionRsp>(kModify, request));
        }
        if (choice == 20)
            return answered(
                "rollback of an upgrade of",
                server.ask<QAsnUpdateCollectionStateRsp>(kUpgradeRollback, statusChange(1, {config.collectionIndex})));
        if (choice == 21) {
            const std::string exported =
                answered("export", server.ask<QAsnDeleteCollectionRsp>(kExport, deletion({config})));
            // Takes back the whole device, not just the collection that was exported.
            Pms_Server_Collector::AsnRollbackCollectorReq back;
            back.neIDList.push_back(neId);
            server.ask<Pms_Server_Collector::AsnRollbackCollectorRsp>(cmd::RollBackRemote, back);
            return exported + ", and back";
        }
        // changeType writes to the database itself, which can't work during an outage; 22 and 23
        // then start a session instead.
        if (choice < 24 && !isInventoryAway) return changeType(neId);
        if (choice < 27) return watch(number, neId);
        // Always device 14, whichever number was drawn above.
        AsnResHandsyncReq removed;
        removed.requestid = 14;
        EXPECT_EQ(server.ask<AsnResHandsyncRsp>(12345, removed).result, 0);
        return "device deleted";
    }

    std::string changeType(int neId) {
        qinventoryne::QAsnNotefyUpdateDevTypeReq request;
        auto& change = request.updateDevTypeInfoLst.Append();
        change.neID = neId;
        change.typeID = any(100, 101);
        // The configuration has version 1 for type 100 and version 2 for type 101: 101 - 99 = 2.
        change.versionID = change.typeID - 99;
        const std::string type = std::to_string(change.typeID.asUnsigned()), id = std::to_string(neId);
        // The row is changed before the collector is told, so that it finds the new type if it
        // reads the device upon the message.
        installation.run("UPDATE INV_DEVICE SET DEV_TYPE_ID = " + type + ", DEV_VERSION_ID = " +
                         std::to_string(change.versionID.asUnsigned()) + " WHERE DEV_ID = " + id);
        EXPECT_EQ(server.ask<qinventoryne::QAsnNotefyUpdateDevTypeRsp>(cmd::DeviceTypeChanged, request).result.result,
                  0);
        return "NE " + id + " is of type " + type;
    }
    std::string watch(int number, int neId) { // in real time
        qPMSRTP::QAsnStartRTPReq request;
        // One session id for each port, so that watchNothing can stop them all without a record of
        // what was started.
        request.sessionID = number;
        request.period = 10;
        request.resIndiInfoLst.assign({watched(number, {1001}, 7, neId)});
        const auto started = server.ask<qPMSRTP::QAsnStartRTPRsp>(cmd::StartRTP, request);
        return "session on " + std::to_string(number) + ": " + std::to_string(started.response.result.asUnsigned());
    }
    void watchNothing() {
        // Covers the ids that watch uses, whether or not such a session was started.
        for (int number = 1; number <= 3; ++number) {
            qPMSRTP::QAsnStopRTPRpt request;
            request.sessionID = number;
            server.tell(cmd::StopRTP, request);
        }
    }

    // The database is stopped during the command, and started again.
    std::string commandDuringOutage() {
        std::string done;
        // Set before the thread starts, as command reads it there.
        isInventoryAway = true;
        // The delay is drawn on this thread, before the other one exists. From then until the join
        // only the sender draws numbers, so a seed gives the same commands each time. With 0 to 60
        // ms, the command may meet the database before, during or after its stop.
        std::thread sender([&, delay = any(0, 60)] {
            std::this_thread::sleep_for(std::chrono::milliseconds(delay));
            done = command();
        });
        PostgresqlServer::instance().stop();
        std::this_thread::sleep_for(std::chrono::milliseconds(300));
        PostgresqlServer::instance().start();
        // Only after this may done be read and the flag be cleared.
        sender.join();
        isInventoryAway = false;
        return "outage, " + done;
    }

    std::set<std::string> polledInNextPeriod() {
        // Requests up to here belong to earlier periods and are left out below.
        const std::size_t before = agent.requests().size();
        nextPeriod(0);
        std::set<std::string> objects;
        const auto look = [&] {
            // The columns of the standard interface table. What follows is column and port:
            // 1.3.6.1.2.1.2.2.1.10.4 becomes 10.4, the octets received on port 4, which the test
            // has collected from its start.
            const std::string column = "1.3.6.1.2.1.2.2.1.";
            for (const Pdu& request : agent.requests() | std::views::drop(before))
                for (const Vb& binding : request)
                    if (const std::string oid = binding.get_printable_oid(); oid.starts_with(column))
                        objects.insert(oid.substr(column.size()));
            return objects.contains("10.4");
        };
        EXPECT_TRUE(eventually(look));
        // Ends when half a second passes without a new request: after counts of 40, 46 and 46 it
        // stops. The first pass is certain to run, as there are requests by now.
        for (std::size_t seen = 0;
             seen != agent.requests().size();) { // until there are no more requests for the other ports
            seen = agent.requests().size();
            std::this_thread::sleep_for(std::chrono::milliseconds(500));
        }
        // The earlier look may have ended at port 4, before the other ports were asked for.
        look();
        return objects;
    }

    // Returns the state of the collector, and stops it.
    std::string state() {
        // Sessions send requests of their own, which would otherwise count as polled.
        watchNothing();
        polledInNextPeriod(); // new collections may skip it
        std::ostringstream text;
        text << "polled:";
        for (const std::string& object : polledInNextPeriod()) text << ' ' << object;
        text << "\nin memory:\n";
        for (const AsnOcts& line : server.ask<AsnResDNList>(kTellCollections, AsnResDNList())) text << line << '\n';
        // Stopped before the rows are read, so that whatever the collector still writes at its end
        // is included.
        end(SIGTERM);
        return text.str() + "stored: " + installation.value(kRows);
    }

    bool isInventoryAway = false;
    // A number of rows and a sum that changes with type, status or template. Type 0 with status 1
    // and template 2 adds 1 * 21, type 1 with status 1 and template 3 adds 2 * 31; both together
    // give "2 83". SUM over no rows is NULL, which COALESCE turns into 0.
    static constexpr const char* kRows =
        "SELECT COUNT(*) || ' ' || COALESCE(SUM((COLLECTION_TYPE + 1) * (MONITOR_STATUS + 10 * MONITOR_TMPL_ID)), 0) "
        "FROM PMS_COLLECTION";
};
INSTANTIATE_TEST_SUITE_P(Databases, RandomCommands, bothDatabases, databaseName);

} // namespace

// PM_TEST_SEED selects other commands.
TEST_P(RandomCommands, ARestartChangesNothing) {
    // An outage stops and starts the PostgreSQL server, so the other database has none.
    const bool hasOutages = GetParam() == Database::Postgresql;
    // From seed 1, this makes seeds 1 and 2 with outages, and 1 to 4 without.
    const unsigned first = setting("PM_TEST_SEED", 1), last = first + (hasOutages ? 1 : 3);
    start();
    // No command touches this collection; polledInNextPeriod waits for its port to see that a
    // period was polled.
    ASSERT_EQ(server.ask<QAsnCreateCollectionExRsp>(kCreate, creation({collection(4, true, 13)})).response.result, 0);
    for (unsigned seed = first; seed <= last && !HasFailure(); ++seed) {
        random.seed(seed);
        std::string commands;
        // About one command in four meets an outage. Without outages that number isn't drawn, so a
        // seed gives other commands on the other database.
        for (int i = 0; i < 12; ++i)
            commands += (hasOutages && any(0, 3) == 0 ? commandDuringOutage() : command()) + '\n';
        if (hasOutages) std::this_thread::sleep_for(std::chrono::seconds(2)); // for follow-up work
        // state also stops the collector, so a start has to follow before it is used again, here
        // and after the comparison. The next seed goes on with the collections that this one
        // leaves.
        const std::string before = state();
        start();
        EXPECT_EQ(state(), before) << "PM_TEST_SEED=" << seed << " after\n" << commands;
        start();
    }
}
