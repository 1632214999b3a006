// Sends random commands. Afterwards, a restart must not change the tables, the memory or the device, and nothing must
// be left when all collections are deleted. To try other commands: PM_TEST_SEED=100 PM_TEST_SEEDS=20
// The tests of silent devices compare them with devices that answer.
#include "adapters/bulk_file/bulk_file_mib.h"
#include "adapters/bulk_file/testing/format_file.h"
#include "adapters/bulk_file/testing/managed_device.h"
#include "adapters/bulk_statistics/bulk_statistics_mib.h"
#include "bulk-collector/testing/due_now.h"
#include "bulk_collector_fixture.h"
#include "collect_core/devices/changed_resources.h"
#include "collections_told.h"
#include "dbgate/testing/postgresql_server.h"
#include "messages/commands.h"
#include "messages/pms_server_collector.h"
#include "messages/q_nedeployment.h"
#include "messages/qpmsreschange.h"
#include "messages/topology.h"
#include "moved_clock.h"
#include "pm_common/texts.h"
#include "random_requests.h"
#include "snmp/session.h"

#include <algorithm>
#include <future>
#include <set>
#include <thread>

namespace {

// Tells the tests how one kind of device differs. The numbers fill the tables and requests:
// templates 1 and 3 get both indicators, 2 and 4 only the first. hasThresholds adds collections of
// type 1. checksThem also lets changeTemplate() pick the threshold templates and gives the device
// a task of its own in SilentDevices.
struct Family {
    int devType, group, mainType, firstIndicator, secondIndicator;
    bool hasThresholds = false, checksThem = false; // on the device
    bool tellsTypes = false;                        // by a row for each type of resources
};
constexpr Family kDslam{2390, 80313, 6, 8031301, 8031302, false, false, true};
constexpr Family kKz{43, 80313, 6, 8031301, 8031302};
constexpr Family kK8{7000, 7, 6, 1001, 1002, true};
// Differs from kK8 only in checksThem. The other settings come from preparePacketTransport(),
// which has to run before the collector starts.
constexpr Family kPacketTransport{7000, 7, 6, 1001, 1002, true, true};
constexpr Family kPw{1252, 17310, 1731, 1731001, 1731002, true};

// These are prefixes of object IDs. onDevice() skips whatever starts with one of them, so an entry
// covers its object in all rows.
constexpr std::string_view kNotCompared[] = {bulk_file::zxBulkFileCapItems, // a row may count more than is needed
                                             bulk_file::zxBulkFileIndicatorRowStatus, bulk_file::zxBulkFileResIfIndex,
                                             bulk_file::zxBulkFileResRowStatus, // stay
                                             bulk_statistics::zxBulkStatEnable};

class RandomCommands : public BulkCollector, protected RandomRequests {
protected:
    const char* program() const override { return "bulk_collector_on_moved_clock"; }

    // Must run before start() and before anything that uses family or device. It replaces the
    // templates of the installation by four known ones, whose numbers configOf() and
    // changeTemplate() rely on.
    void manage(const Family& managed) {
        family = managed;
        installation.run("UPDATE INV_DEVICE SET DETAIL_VERSION = 'V1R7', PM_MODE = 1, DEV_TYPE_ID = " +
                         std::to_string(family.devType));
        installation.run("DELETE FROM PMS_MONITOR_TEMPLATE; DELETE FROM PMS_TEMPLATE_INDICATOR; "
                         "INSERT INTO PMS_SCHEDULE (SCHEDULE_ID, SCHEDULE_TYPE) VALUES (50, 0); "
                         "INSERT INTO PMS_MONITOR_INSTANCE (MONITOR_INST_ID, MONITOR_TMPL_ID, RES_ID, PMS_RES_TYPE_ID) "
                         "VALUES (77, 1, 'NE=12,PORT=1', 100)");
        for (int tmpl = 1; tmpl <= 4; ++tmpl) { // 1 and 2: data, 3 and 4: thresholds
            const std::string id = std::to_string(tmpl), group = std::to_string(family.group);
            installation.run("INSERT INTO PMS_MONITOR_TEMPLATE (MONITOR_TMPL_ID, PMS_RES_TYPE_ID, TMPL_TYPE) SELECT " +
                             id + ", PMS_RES_TYPE_ID, " + (tmpl > 2 ? "1" : "0") +
                             " FROM TDT_INDICATOR_GROUP WHERE INDICATOR_GRP_ID = " + group);
            for (const int indicator : {family.firstIndicator, family.secondIndicator}) {
                // Even templates lack the second indicator from the beginning, so changeTemplate()
                // adds it to 2 or 4 at first, but removes it from 1 or 3.
                if (tmpl % 2 == 0 && indicator == family.secondIndicator) continue;
                const std::string row = " SELECT " + id + ", PMS_RES_TYPE_ID, " + group + ", " +
                                        std::to_string(indicator),
                                  from = " FROM TDT_INDICATOR_GROUP WHERE INDICATOR_GRP_ID = " + group;
                installation.run("INSERT INTO PMS_TEMPLATE_INDICATOR (MONITOR_TMPL_ID, PMS_RES_TYPE_ID, "
                                 "INDICATOR_GRP_ID, INDICATOR_ID)" +
                                 row + from);
                if (tmpl > 2)
                    installation.run("INSERT INTO PMS_TEMPLATE_THRESHOLD (MONITOR_TMPL_ID, PMS_RES_TYPE_ID, "
                                     "INDICATOR_GRP_ID, INDICATOR_ID, SEQUENCE, TRIGGER_VALUE, CLEAR_VALUE, "
                                     "ALARM_LEVEL)" +
                                     row + ", 1, 9, 8, 1" + from);
            }
        }
        // Ties the second indicator to the version that the device starts with. When
        // changeDevice() switches to V1R8, the indicator is no longer available, although the
        // templates still name it.
        installation.run("UPDATE TDT_DEVICE_TYPE_INDICATOR SET OS_VERSION = 'V1R7' WHERE INDICATOR_ID = " +
                         std::to_string(family.secondIndicator));
        device.emplace(installation, kOptions);
        storeCommunity();
    }

    // Draws random numbers, so two calls with the same arguments may name different templates.
    // Callers that need a certain one overwrite it, as makeAnew() does. The period is read at the
    // time of the call: a config made before changePeriod() keeps the old length.
    QAsnCollectionConfig configOf(int port, int type) {
        QAsnCollectionConfig config = collection(port);
        config.collectionIndex.indiGrpID = family.group;
        config.collectionIndex.collectionType = type;
        config.collectionIndex.period = period;
        if (any(0, 1)) config.collectionIndex.monitorInstID.getOrCreate() = 77; // not every request names it
        // Where the device has a row for each type of resources, port 3 gets subtype 2 and the
        // others -1, so that commands with several ports can need more than one such row.
        config.perfResourceInfo.resType = {{}, family.mainType, family.tellsTypes && port == 3 ? 2 : -1};
        config.dataTemplateInfo->templateID = any(1, 2);
        // A threshold collection names template 3 or 4 and no data template. The data template
        // drawn above is discarded, but the draw still advances the random sequence.
        if (type == 1) {
            config.tcaTemplateInfo.getOrCreate().templateID = any(3, 4);
            config.dataTemplateInfo.reset();
        }
        return config;
    }

    // Sends a command, and repeats it if the collector is killed in the middle. After an outage, it is not always
    // repeated, because that could hide changes that were not undone. Returns a description.
    template <class Response, class Request>
    std::string command(const std::string& what, u32 number, const Request& request, bool mayOverlap = true) {
        // The branches build on each other. A kill falls through, so that the command is sent
        // again, possibly with an outage on top. The function ends with a plain ask() unless the
        // outage branch returns early or the command goes to the background.
        std::string text = what;
        if (mayCrash && any(0, 5) == 0) {
            const int moment = any(0, 40);
            // Unlike ask(), this doesn't wait for the answer. The kill can therefore hit the
            // collector before, during or after its work on the command.
            server.tell(number, request);
            std::this_thread::sleep_for(std::chrono::milliseconds(moment));
            end(SIGKILL);
            start();
            text += ", killed after " + std::to_string(moment) + " ms";
        }
        if (GetParam() == Database::Postgresql && any(0, 5) == 0) { // an outage in the middle
            const int moment = any(0, 60);
            server.tell(number, request);
            // The moment counts tenths of a millisecond: 60 means 6000 us, so the database stops
            // at most about 6 ms after the command was sent.
            std::this_thread::sleep_for(std::chrono::microseconds(100 * moment));
            PostgresqlServer::instance().stop();
            std::this_thread::sleep_for(std::chrono::milliseconds(300));
            PostgresqlServer::instance().start();
            std::this_thread::sleep_for(std::chrono::milliseconds(1500)); // what was interrupted is undone
            text += ", database stopped after " + std::to_string(100 * moment) + " us";
            // With mayOverlap false, the command is repeated in any case. changeTemplate() needs
            // that, because it has already changed the template tables and the collector must hear
            // of it.
            if (mayOverlap && any(0, 1)) return text + '\n';
        }
        if (!mayCrash && mayOverlap && any(0, 2) == 0) {
            // The lambda copies the request, because the caller's object may be gone before the
            // thread is done. The future has to be kept: the destructor of one from std::async
            // waits for its thread. Dropping it here would make the commands run one after the
            // other, and running.clear() is how the other methods wait.
            running.push_back(std::async(std::launch::async, [=, this] { server.ask<Response>(number, request); }));
            return text + ", at the same time as the next\n";
        }
        // Only tests that called startManager() have a manager here. Pw keeps its services in a
        // local variable instead, so they stay up during all commands.
        const bool isManagerAway = manager && any(0, 3) == 0;
        if (isManagerAway) {
            // Commands in the background finish first, while the manager is still there, so that
            // only this one has to do without it.
            running.clear();
            manager.reset();
            wasManagerAway = true;
            text += ", without the NE manager";
        }
        const auto answer = server.ask<Response>(number, request);
        // Comes after the answer, so the manager was away for the whole command. What the device
        // has missed stays missed, which is why wasManagerAway turns off one comparison later.
        if (isManagerAway) startManager();
        return text + ": " + toString(answer.response) + '\n';
    }
    // An export takes the same request as a deletion and differs in the command number. The
    // collections stay in the table with a status above 10, which deleteAll() and makeAnew() look
    // for.
    std::string export_(const std::list<QAsnCollectionConfig>& configs, const std::string& which) {
        QAsnDeleteCollectionReq request;
        request.collectionList.assign(configs.begin(), configs.end());
        return command<QAsnDeleteCollectionRsp>("export" + which, kExport, request);
    }
    std::string rollBack() {
        Pms_Server_Collector::AsnRollbackCollectorReq request;
        request.neIDList.push_back(12);
        server.ask<Pms_Server_Collector::AsnRollbackCollectorRsp>(cmd::RollBackRemote, request);
        return "exported ones are back\n";
    }
    std::string changePeriod() {
        running.clear(); // a creation that comes later would have the old period
        // Switches between the two lengths: 45 - 15 = 30 and 45 - 30 = 15.
        const int other = 45 - period;
        Pms_Server_Collector::AsnSetPmsCustPeriodInfo request;
        request.lstCustPeriod.push_back(
            {.neID = 12, .iPeriodId = 2, .iOldPeriodValue = period, .iNewPeriodValue = other});
        server.tell(cmd::SetCustomPeriod, request);
        // Reads and drops the collector's requests until it reports that the period is set. Only
        // then does the member change, so that later configs have the length that the collector
        // now uses.
        while (server.nextRequest().header.cmdCode != cmd::CustomPeriodSet) {
        }
        period = other;
        return "period " + std::to_string(period) + '\n';
    }
    std::string deleteDevice() {
        AsnResHandsyncReq removed;
        // The device's number, 12 as in the other requests, travels in requestid here.
        removed.requestid = 12;
        server.ask<AsnResHandsyncRsp>(cmd::DeleteDevice, removed);
        return "device deleted\n";
    }
    std::string moveToOtherCollectorAndBack() {
        running.clear(); // a creation at the same time would find the other collector's row
        q_nedeployment::QAsnMoveNEReq move;
        move.neID = 12;
        move.dstProcID = 3012;
        move.dstProcHandle = 5;
        // Plays the other collector. It ignores what it receives, but it must exist while the
        // device is moved out, and it stays until the end of the method.
        const MessageBus other({3012, 5}, [](const ZarvoCmdMSG&) {});
        server.ask<q_nedeployment::QAsnMoveNERsp>(cmd::MoveNEsOut, move);
        // Gives the rows back by hand before the device is moved in, since the other collector
        // here does no work of its own.
        installation.run("UPDATE PMS_COLLECTION SET PROC_HANDLE = 0");
        move.dstProcHandle = 0;
        untilFinished(cmd::MoveNEsIn, [&] { server.tell(cmd::MoveNEsIn, move); });
        return "moved out and in\n";
    }
    // For commands whose end shows only in the log. The parameter start hides the method start()
    // of the fixture: here it is the function that sends the command, not one that starts the
    // collector.
    void untilFinished(u32 command, const std::function<void()>& start) {
        const std::string end = "Finished processing CommandCode : " + std::to_string(command);
        // Must be counted before sending. The log keeps the lines of earlier commands: if there
        // are two already, only a third one shows that this command is done.
        const int before = timesLogged(end);
        start();
        EXPECT_TRUE(eventually([&] { return timesLogged(end) > before; }));
    }
    std::string migrate(bool out) { // in: an NE that this collector already has
        qcommon::QAsnNEIDList nes;
        nes.push_back(12);
        // The answer alone isn't enough. The log line awaited belongs to another command number
        // than the one asked, so this returns when that follow-up is done too.
        untilFinished(out ? cmd::NEsMigratedOut : cmd::NEsMigratedIn, [&] {
            server.ask<qcommon::QAsnErrInfoReturn>(out ? cmd::MigrateNEsOut : cmd::MigrateNEsIn, nes);
        });
        return out ? "migrated out\n" : "migrated in\n";
    }
    // Adds or removes a template's second indicator. The command lists its collections, otherwise it isn't loaded.
    std::string changeTemplate() {
        // Threshold templates are changed only for devices that check thresholds themselves. For
        // the others, the choice is between 1 and 2.
        const int tmpl = any(1, family.checksThem ? 4 : 2);
        const std::string ofTemplate = " WHERE MONITOR_TMPL_ID = " + std::to_string(tmpl),
                          second = ofTemplate + " AND INDICATOR_ID = " + std::to_string(family.secondIndicator);
        QAsnModifyCollectionReq request;
        request.operationList.push_back(0);
        request.dataTemplateInfo.getOrCreate().templateID = request.tcaTemplateInfo.getOrCreate().templateID = tmpl;
        for (int port = 1; port <= 3; ++port)
            if (installation.value("SELECT COUNT(*) FROM PMS_COLLECTION" + ofTemplate +
                                   " AND MONITOR_STATUS < 11 AND " + "RES_ID = 'NE=12,PORT=" + std::to_string(port) +
                                   "'") != "0") {
                // Only collections that use the template and have a status below 11, so not the
                // exported ones, are listed. configOf() draws a template at random, but the one
                // that counts for the change is set in the request above.
                request.modifyCollectionLst.push_back(configOf(port, tmpl > 2));
                request.modifyCollectionLst.back().monitorStatus = 2;
            }
        // Without a collection to list, the tables must stay as they are, because the collector
        // would not learn of the change. That is why this comes before change().
        if (request.modifyCollectionLst.empty()) return "";
        // Read once, before either table changes, so that the indicators and the thresholds go in
        // the same direction.
        const bool has = installation.value("SELECT COUNT(*) FROM PMS_TEMPLATE_INDICATOR" + second) != "0";
        const auto change = [&](const std::string& table, const std::string& others) {
            const std::string columns = "MONITOR_TMPL_ID, PMS_RES_TYPE_ID, INDICATOR_GRP_ID" + others;
            // When the second indicator is missing, the template has just the row of the first.
            // The SELECT copies that row with the other indicator number, so exactly one row is
            // added.
            installation.run(has ? "DELETE FROM " + table + second
                                 : "INSERT INTO " + table + " (" + columns + ", INDICATOR_ID) SELECT " + columns +
                                       ", " + std::to_string(family.secondIndicator) + " FROM " + table + ofTemplate);
        };
        change("PMS_TEMPLATE_INDICATOR", "");
        if (tmpl > 2) change("PMS_TEMPLATE_THRESHOLD", ", SEQUENCE, TRIGGER_VALUE, CLEAR_VALUE, ALARM_LEVEL");
        return command<QAsnModifyCollectionRsp>(
            (has ? "fewer" : "more") + std::string(" indicators in ") + std::to_string(tmpl), kModify, request, false);
    }
    // The inventory reports other parameters, or the other version, which lacks the second indicator. A second change
    // of the version within ten minutes would be ignored until the next start.
    std::string changeDevice() {
        const auto tell = [&](u32 number, const AsnType& notification) {
            const std::string isDone = "Finished processing CommandCode : " + std::to_string(number);
            const int before = timesLogged(isDone);
            server.tell(number, notification);
            EXPECT_TRUE(eventually([&] { return timesLogged(isDone) > before; }));
        };
        // The order of the operands matters. hasOtherVersion is set only if the random draw has
        // not already chosen the parameters. The first time, exchange() returns false and the
        // version changes; from then on it returns true, so a round has at most one change of
        // version.
        if (any(0, 1) || std::exchange(hasOtherVersion, true)) {
            // Switches between 1 and 2, so that the value differs from the stored one each time.
            installation.run("UPDATE INV_SNMP_PARA SET TIMEOUT = 3 - TIMEOUT");
            Pms_Server_Collector::AsnNESnmpParamUpdateRpt parameters;
            parameters.neID = 12;
            tell(cmd::SnmpParametersChanged, parameters);
            return "other SNMP parameters\n";
        }
        running.clear(); // a creation at the same time may use the old version
        // The version outlives a round: if one round goes to V1R8, the next change goes back to
        // V1R7.
        version = version == "V1R7" ? "V1R8" : "V1R7";
        installation.run("UPDATE INV_DEVICE SET DETAIL_VERSION = '" + version + "'");
        AsnResourceNotifyList upgrade;
        upgrade.push_back({{}, AsnOcts("NE=12")});
        upgrade.back().lstattr.getOrCreate().push_back({{}, kVersionAttribute, AsnOcts(version), 0});
        tell(cmd::DeviceAttributesChanged, upgrade);
        return "now " + version + '\n';
    }
    // Its tables are empty afterwards, or an interface has another name or another MIB index.
    std::string changeOnDevice() {
        running.clear();
        // The draw of change decides among an empty device, a new name and a new index. The port
        // is drawn in any case, though a reset doesn't use it.
        const int port = any(1, 3), change = any(0, 2);
        const std::string resId = "NE=12,PORT=" + std::to_string(port);
        if (change == 0) {
            // The arrow matters: this calls reset() of the ManagedDevice. With a dot, it would
            // destroy the device held by the optional.
            device->reset();
            hasDeviceChanged = true;
            return "device reset\n";
        }
        if (change == 1) {
            const std::string name = "port " + std::to_string(any(1, 9));
            // Only the inventory changes and the collector is not told. Collections made anew may
            // then look different on the device, hence hasDeviceChanged.
            installation.run("DELETE FROM INV_OBJECT WHERE RES_ID = '" + resId + "'; INSERT INTO INV_OBJECT SELECT " +
                             "'FixedNetworkLTP', '" + resId + "', 12, '{\"name\": \"" + name + "\"}'");
            hasDeviceChanged = true;
            return std::to_string(port) + " is called " + name + '\n';
        }
        qPMSResChange::QAsnMibIndexChangedRpt report;
        auto& moved = report.changedResMibIndexPairList.Append();
        moved.resID.strFDN = resId;
        // Four indexes for three ports, so a port can get the index that another one has or had.
        // hasDeviceChanged stays false: the collector is told, so the device must end up as if the
        // collections had been created with the new index.
        moved.newMibIndex = std::to_string(any(1, 4)); // which another one may have had
        untilFinished(cmd::MibIndexesChanged, [&] { server.tell(cmd::MibIndexesChanged, report); });
        return std::to_string(port) + " has index " + moved.newMibIndex + '\n';
    }
    // Of the 41 values, 0 to 13 stand for the special commands, and the other 27 lead to commands
    // about collections. Returns a line for the trace, or nothing if changeTemplate() found
    // nothing to do.
    std::string anyCommand() {
        switch (any(0, 40)) {
        case 0: return rollBack();
        case 1: return changePeriod();
        case 2: return deleteDevice();
        case 3: return moveToOtherCollectorAndBack();
        case 4:
        case 5:
        case 6: return changeTemplate();
        case 7: return migrate(true);
        case 8: return migrate(false);
        case 9:
        case 10: return changeDevice();
        case 11:
        case 12:
        case 13: return changeOnDevice();
        default: break;
        }
        std::list<QAsnCollectionConfig> configs;
        std::string which;
        for (int port = 1; port <= 3; ++port)
            if (any(0, 2) == 0 || (port == 3 && configs.empty())) {
                // At most one collection per port in a command: data, or a threshold one marked
                // with t. " 1 3t" means data of port 1 and thresholds of port 3.
                const int type = family.hasThresholds ? any(0, 1) : 0;
                configs.push_back(configOf(port, type));
                which += ' ' + std::to_string(port) + (type == 1 ? "t" : "");
            }
        // Both ends can be drawn. Of 21 values, 8 create, 2 delete, 4 change the status, 6 modify
        // and 1 exports, so that collections tend to pile up rather than vanish.
        const int choice = any(0, 20);
        if (choice == 20) return export_(configs, which);
        if (choice < 8) {
            QAsnCreateCollectionReq request;
            request.collectionList.assign(configs.begin(), configs.end());
            request.monitorPlan.getOrCreate() = anyPlan("2036-01-01 00:00:00");
            return command<QAsnCreateCollectionExRsp>("create" + which, kCreate, request);
        }
        if (choice < 10) {
            QAsnDeleteCollectionReq request;
            request.collectionList.assign(configs.begin(), configs.end());
            return command<QAsnDeleteCollectionRsp>("delete" + which, kDelete, request);
        }
        if (choice < 14) {
            QAsnUpdateCollectionStateReq request = statusChange(any(1, 3), {});
            for (const QAsnCollectionConfig& config : configs) request.collectionList.push_back(config.collectionIndex);
            return command<QAsnUpdateCollectionStateRsp>(
                "status " + std::to_string(request.collectionOpType.asUnsigned()) + " of" + which, kStatus, request);
        }
        // The draw below is an index from 0 to 5 and has to match the length of this array. 12 is
        // listed twice to come up twice as often.
        constexpr int changes[] = {0, 2, 3, 4, 12, 12};
        QAsnModifyCollectionReq request;
        request.operationList.push_back(changes[any(0, 5)]);
        for (QAsnCollectionConfig& config : configs) {
            config.monitorStatus = any(1, 2);
            request.modifyCollectionLst.push_back(config);
        }
        request.monitorPlan.getOrCreate() = anyPlan("2036-01-01 00:00:00");
        request.dataTemplateInfo.getOrCreate().templateID = any(1, 2);
        request.tcaTemplateInfo.getOrCreate().templateID = any(3, 4);
        return command<QAsnModifyCollectionRsp>(
            "change " + std::to_string(request.operationList.front().asUnsigned()) + " of" + which, kModify, request);
    }
    // Names every port and type, 3 or 6 collections, whether they exist or not. It asks directly
    // instead of through command(), so no kill or outage gets in the way.
    void deleteAll() {
        QAsnDeleteCollectionReq request;
        for (int port = 1; port <= 3; ++port)
            for (int type = 0; type <= int(family.hasThresholds); ++type) {
                QAsnCollectionConfig config = configOf(port, type);
                // Looks for an exported collection, one with a status above 10. Its deletion needs
                // the extra attribute, and without it the row might stay and spoil the comparison
                // with an empty state.
                if (installation.value("SELECT COUNT(*) FROM PMS_COLLECTION WHERE MONITOR_STATUS > 10 AND RES_ID = '" +
                                       config.collectionIndex.resID.strFDN +
                                       "' AND COLLECTION_TYPE = " + std::to_string(type)) == "1")
                    config.collectionIndex.extAttrList.getOrCreate().push_back({{}, "IS_QDVS_INSTANCE", "TRUE"});
                request.collectionList.push_back(config);
            }
        server.ask<QAsnDeleteCollectionRsp>(kDelete, request);
    }
    // Deletes the existing collections and creates them again.
    void makeAnew() {
        // Hides the method stored() within this one. A collection that doesn't exist gives 0,
        // which no template has, so 0 means that there is nothing to create.
        const auto stored = [&](int port, int type, const std::string& column) {
            return std::stoi(installation.value(
                "SELECT COALESCE(MAX(" + column + "), 0) FROM PMS_COLLECTION WHERE RES_ID = 'NE=12,PORT=" +
                std::to_string(port) + "' AND COLLECTION_TYPE = " + std::to_string(type)));
        };
        QAsnCreateCollectionReq made = creation({});
        QAsnUpdateCollectionStateReq suspended = statusChange(2, {});
        QAsnDeleteCollectionReq exported;
        for (int port = 1; port <= 3; ++port)
            for (int type = 0; type <= int(family.hasThresholds); ++type) {
                const int tmpl = stored(port, type, "MONITOR_TMPL_ID"), status = stored(port, type, "MONITOR_STATUS");
                if (tmpl == 0) continue;
                // configOf() draws a template at random, so the stored one is put in its place.
                // Otherwise the device would rightly differ from what the commands had left.
                QAsnCollectionConfig config = configOf(port, type);
                (type == 1 ? config.tcaTemplateInfo->templateID : config.dataTemplateInfo->templateID) = tmpl;
                made.collectionList.push_back(config);
                // The last digit tells whether a collection is active, and the tens whether it is
                // exported. One with 12 is created, suspended and exported; one with 11 is created
                // and exported; one with 1 is only created.
                if (status % 10 != 1) suspended.collectionList.push_back(config.collectionIndex);
                if (status > 10) exported.collectionList.push_back(config);
            }
        // All templates and statuses have been read by now, since this removes the rows. The steps
        // after it go from creating to suspending to exporting, as the later ones need existing
        // collections.
        deleteAll();
        server.ask<QAsnCreateCollectionExRsp>(kCreate, made);
        server.ask<QAsnUpdateCollectionStateRsp>(kStatus, suspended);
        server.ask<QAsnDeleteCollectionRsp>(kExport, exported);
    }

    // Without tasks that measure nothing, which exist while collections are suspended.
    std::string measuredOnDevice() const {
        constexpr std::string_view tasks = ".1.5.1.", resources = ".1.6.1.3.";
        const std::string all = onDevice();
        std::istringstream lines(all);
        std::string text;
        for (std::string line; std::getline(lines, line);) {
            // For ".1.5.1.4.7=3", the search starts behind the prefix, finds the dot after column
            // 4 and leaves "7" as the row. The line stays if some line starts with ".1.6.1.3.7.";
            // the final dot keeps task 7 from matching 70. The line break in front is there too,
            // because the lines are sorted and resources come after tasks.
            const auto row = line.find('.', tasks.size()) + 1; // after the column
            if (!line.starts_with(tasks) ||
                all.find('\n' + std::string(resources) + line.substr(row, line.find('=') - row) + '.') != all.npos)
                text += line + '\n';
        }
        return text;
    }
    // Reads with the community that kOptions gives for writing, because "nobody" is the one for
    // reading.
    CTarget target() const {
        CTarget target(UdpAddress("127.0.0.1", device->port));
        target.set_readcommunity("public");
        target.set_writecommunity("public");
        return target;
    }
    void startManager() {
        std::vector<Service> services = outsideServices(3010);
        // The lambda asks for the target at each exchange, not now. Tests start the manager before
        // manage() creates the device, so its port isn't known yet.
        services.push_back(exchangesSnmp([this] { return target(); }));
        manager.emplace(services);
    }
    // Walks both MIBs with get-next requests and returns sorted lines, so the order of the rows
    // doesn't matter, while equal rows are kept as often as they occur. A device that doesn't
    // answer looks empty, since an error ends the walk.
    std::string onDevice() const {
        int status = 0;
        Snmp session(status);
        std::multiset<std::string> lines;
        for (const std::string_view arc : {bulk_file::kMibArc, bulk_statistics::kMibArc})
            for (Oid next{std::string(arc)};;) {
                Pdu pdu;
                pdu += Vb(next);
                if (session.get_next(pdu, target()) != 0) break;
                // Must advance before the checks below, whose continue would otherwise ask for the
                // same object forever.
                next = pdu.get_vb(0).get_oid();
                const std::string oid = next.get_printable();
                if (!oid.starts_with(arc)) break;
                if (std::ranges::any_of(kNotCompared, [&](auto object) { return oid.starts_with(object); })) continue;
                if (family.tellsTypes && (oid.starts_with(bulk_file::zxBulkFileTaskName.oid) ||
                                          oid.starts_with(bulk_file::zxBulkFileTableNextIndex.oid)))
                    continue;                                        // depends on which row was created first
                const bool hasRowNumber = arc == bulk_file::kMibArc; // the first free one
                // Cuts off the arc and, for the bulk file MIB, the last number, which is the row.
                // ".2.1.3.5" becomes ".2.1.3", so the same contents in another row count as equal.
                lines.insert(std::string(oid, arc.size(), hasRowNumber ? oid.rfind('.') - arc.size() : oid.npos) + '=' +
                             pdu.get_vb(0).get_printable_value());
            }
        std::string text;
        for (const std::string& line : lines) text += line + '\n';
        return text;
    }
    // One line of text per row, sorted, for each of five tables. An empty table still gives an
    // empty line. Periods of collections are not included, so a row that differs only in
    // PERIOD_MINUTES looks the same.
    std::string stored() {
        std::string text;
        for (const char* row :
             {"RES_ID || ' ' || COLLECTION_TYPE || ' template ' || MONITOR_TMPL_ID || ' status ' || MONITOR_STATUS || "
              "' schedule ' || SCHEDULE_ID || ' until ' || END_TIME AS R FROM PMS_COLLECTION",
              "TASK_INDEX || ' ' || INDI_GRP || ' ' || GRANULARITY AS R FROM PMS_BULK_DEV_TASK",
              "NE_TASK_TABLE_INDEX || ' ' || MIB_INDEX || ' ' || COLLECTION_TYPE AS R FROM PMS_KSL8_RES_INFO",
              "MAIN_TYPE || ' ' || SUB_TYPE || ' ' || RES_ID AS R FROM PMS_Y1731EXT_TASK_RES",
              "'resources of PW: ' || COUNT(*) AS R FROM PMS_PW_TASK_RES"})
            text += installation.value("SELECT COALESCE(" +
                                       std::string(GetParam() == Database::Sqlite ? "group_concat(R, char(10))"
                                                                                  : "string_agg(R, chr(10))") +
                                       ", '') FROM (SELECT " + row + " ORDER BY R) AS ROWS_") +
                    '\n';
        return text;
    }
    std::string inMemory() {
        std::string text;
        for (const AsnOcts& line : server.ask<AsnResDNList>(kTellCollections, AsnResDNList())) text += line + '\n';
        return text;
    }
    // The device has to come last: expectThatRestartsChangeNothing() checks the end of this text
    // against onDevice().
    std::string state() {
        return "in memory:\n" + inMemory() + "stored:\n" + stored() + "on the device:\n" + onDevice();
    }

    // The file maps to 1001 and 1002, the two indicators of kPacketTransport. If those change,
    // this must change too.
    void preparePacketTransport() {
        installation.run("UPDATE TDT_DEVICE_TYPE SET IS_QLT5400 = 1 WHERE DEV_TYPE_ID = 7000");
        const auto folder = installation.root / "etc/oss_cfg/pms/qzw/revadi/conf";
        std::filesystem::create_directories(folder);
        std::ofstream(folder / "IndicatorCfg.xml")
            << R"(<C><CFG IndID="7" Value="1001"/><CFG IndID="8" Value="1002"/></C>)";
    }
    void prepareMicrowave() {
        installation.run(R"(
            INSERT INTO TDT_SNMP_TYPE (DEV_TYPE_ID, COLLECT_METHOD) VALUES (7000, 2);
            UPDATE PMS_ADAPTER SET COLLECTOR_TYPE = 7 WHERE DEV_TYPE_ID = 7000;
            UPDATE TDT_BULK_DEV_ATTR SET COLLECTOR_TYPE = 7 WHERE DEV_TYPE_ID = 7000;
            UPDATE TDT_DEVICE_TYPE_INDICATOR SET PROTOCOL = 7 WHERE DEV_TYPE_ID = 7000)");
        startManager();
    }

    // Each round sends twelve commands and then checks three things: a restart keeps the state,
    // the device has what new collections would give it, and deleting leaves nothing. The
    // collector runs on from round to round, so leftovers of one would show in the next. The first
    // failure ends the loop, as later rounds would start from a damaged state.
    void expectThatRestartsChangeNothing(const Family& managed) {
        manage(managed);
        start();
        const unsigned first = setting("PM_TEST_SEED", 1), seeds = setting("PM_TEST_SEEDS", 3);
        std::string empty;
        for (unsigned seed = first; seed < first + seeds && !HasFailure(); ++seed) {
            random.seed(seed);
            // Even seeds kill the collector, odd ones overlap commands. With the defaults 1 to 3,
            // only seed 2 kills.
            mayCrash = seed % 2 == 0;
            hasOtherVersion = wasManagerAway = hasDeviceChanged = false;
            std::string commands;
            for (int i = 0; i < 12; ++i) commands += anyCommand();
            running.clear(); // waits for them
            SCOPED_TRACE("PM_TEST_SEED=" + std::to_string(seed) + " after\n" + commands);
            const std::string before = state();
            // The signal is drawn from the same random sequence, so a seed also repeats the way of
            // stopping. After SIGKILL, the collector had no chance to save anything at the end.
            end(any(0, 1) ? SIGTERM : SIGKILL);
            start();
            EXPECT_EQ(state(), before);
            // Has to be read before makeAnew(), which deletes everything that the commands have
            // left.
            const std::string asLeft = measuredOnDevice();
            makeAnew();
            if (!wasManagerAway && !hasDeviceChanged) { // otherwise the device has missed some
                EXPECT_EQ(asLeft, measuredOnDevice()) << state();
            }
            server.ask<QAsnCreateCollectionExRsp>(kCreate, creation({configOf(1, 0)})); // there may be none
            // Taken while at least one collection exists. If the device looked the same after
            // deleteAll(), or showed nothing at all, the state would end with this text, and the
            // checks above would have compared nothing.
            const std::string anew = onDevice();
            deleteAll();
            const std::string left = state();
            EXPECT_FALSE(left.ends_with(anew)) << "nothing reaches the device";
            // What the first round leaves is the reference for the later ones.
            if (empty.empty()) empty = left;
            EXPECT_EQ(left, empty);
        }
        end(SIGTERM);
    }

    Family family;
    // Empty in the tests without an NE manager of this kind, and then command() never takes one
    // away.
    std::optional<StandIns> manager; // of the device, restarted now and then
    bool wasManagerAway = false;
    static constexpr const char* kOptions = "--read nobody --write public --period 100000";
    std::optional<ManagedDevice> device;
    bool hasDeviceChanged = false;
    bool mayCrash = false; // otherwise commands may overlap
    // Declared after manager and device, so it is destroyed before them: the waiting threads end
    // while both still exist.
    std::vector<std::future<void>> running;
    // The length that the collector currently uses for the custom period, 15 or 30. configOf()
    // puts it into each request.
    int period = 15;
    std::string version = "V1R7";
    bool hasOtherVersion = false; // since the last start
};
INSTANTIATE_TEST_SUITE_P(Databases, RandomCommands, bothDatabases, databaseName);

// Stops the device's process while the period changes and expects the collector to catch up once
// it answers again. The states with an answering device are recorded first and serve as the
// expected ones.
class SilentDevices : public RandomCommands {
protected:
    void create() {
        // Seeded anew each time, so that configOf() draws the same templates and states of
        // different rounds can be compared.
        random.seed(1);
        setOwnTask(true);
        QAsnCreateCollectionReq request = creation({configOf(1, 0), configOf(2, 0)});
        if (family.hasThresholds) request.collectionList.push_back(configOf(1, 1));
        EXPECT_EQ(server.ask<QAsnCreateCollectionExRsp>(kCreate, request).response.result.asUnsigned(), 0u);
    }
    // Packet-transport devices also have a task of their own for each custom period. This one has 15 minutes.
    void setOwnTask(bool exists) const {
        if (!family.checksThem) return;
        const std::string row = '.' + CPMSCommonFunctions::EncodeAscii("mon_modifiablecycle_second");
        int status = 0;
        Snmp session(status);
        // The removal is sent in any case and its result is ignored, because the row may not
        // exist. Creating then starts from nothing, with 900 seconds for the 15 minutes. With
        // exists false, only the removal takes place.
        Pdu remove, create;
        remove += Vb(Oid(std::string(bulk_statistics::kTaskRowStatus) + row), std::int32_t(kDestroy));
        create += Vb(Oid(std::string(bulk_statistics::kTaskPeriod) + row), Gauge32{900});
        create += Vb(Oid(std::string(bulk_statistics::kTaskRowStatus) + row), std::int32_t(kCreateAndGo));
        session.set(remove, target());
        EXPECT_TRUE(!exists || session.set(create, target()) == 0);
    }
    // Sends the deletion again at each call, so it can be repeated until the device has caught up.
    // The own task must go as well, because none was recorded without it.
    bool hasNothingLeft() {
        deleteAll();
        setOwnTask(false);
        return state() == none;
    }
    bool hasWhenDue(const std::string& expected) {
        QAsnModifyCollectionReq nothing; // but the device is polled, as before each period
        nothing.operationList.push_back(5);
        nothing.modifyCollectionLst.push_back(configOf(1, 0));
        server.ask<QAsnModifyCollectionRsp>(kModify, nothing);
        // Goes to the next half hour, which ends periods of both 15 and 30 minutes: minute 10
        // gives 30, and minute 45 gives 60, the next full hour. Repeated calls move on by another
        // half hour.
        clock.moveTo(clock.now().As_tm().tm_min / 30 * 30 + 30, 1);
        server.ask<AsnResDNList>(kHandleDue, AsnResDNList());
        return eventually([&] { return state() == expected; }, std::chrono::seconds(3));
    }

    // The length of a custom period changes. Afterwards, the device must have what it would have if it had answered.
    void expectNewPeriod(const Family& managed) {
        std::ofstream(installation.root / "etc/oss_cfg/pms/common/vivarevevadu/conf/pm_bulk_engine.cfg")
            << "POLL_TIMEOUT_SECOND = 1";
        installation.run("INSERT INTO PMS_CUSTOM_PERIOD VALUES (1, 5), (2, 30)");
        manage(managed);
        installation.run("UPDATE INV_SNMP_PARA SET RETRIES = 3");
        installation.run(R"( -- the SNMP collector also uses the old period
            INSERT INTO PMS_COLLECTION (RES_ID, INDICATOR_GRP_ID, PERIOD_MINUTES, COLLECTION_TYPE, NE_ID,
                                        MONITOR_TMPL_ID, SCHEDULE_ID, MONITOR_STATUS, START_TIME, END_TIME, PROC_ID,
                                        PROC_HANDLE)
            VALUES ('NE=12', 1, 15, 0, 12, 1, 0, 1, '2020-01-01 00:00:00', '2037-01-01 00:00:00', 3011, 0))");
        start();
        // Recorded after the row above was inserted, so that row belongs to the empty state. It
        // survives the change of its period unnoticed, since stored() doesn't show periods.
        none = state();
        create();
        const std::string before = state();
        changePeriod();
        // These two are what an answering device has with 15 and with 30 minutes. The loop below
        // compares with them, so both must be taken before the device is first stopped.
        const std::string after = state();
        EXPECT_TRUE(hasNothingLeft());
        for (const std::string_view then : {"due", "killed", "changed back", "deleted"}) {
            SCOPED_TRACE(then);
            // Only the member goes back, because changePeriod() left it at 30. The new collections
            // must start with 15 again to match the recorded states.
            period = 15;
            create();
            device->process->signal(SIGSTOP);
            changePeriod();
            // The second change, from 30 back to 15, also happens while the device is silent, so
            // in the end it must have what it had before.
            if (then == "changed back") changePeriod();
            if (then == "killed") {
                // The work that is still owed to the device must survive this, although the device
                // has not answered yet.
                end(SIGKILL);
                start();
            }
            device->process->signal(SIGCONT);
            const std::string& expected = then == "changed back" ? before : after;
            // For "deleted", nothing is awaited: the collections go while the change may still be
            // pending, and the next line checks that it leaves nothing behind.
            EXPECT_TRUE(then == "deleted" || eventually([&] { return hasWhenDue(expected); })) << state();
            EXPECT_TRUE(eventually([&] { return hasNothingLeft(); })) << state();
        }
        end(SIGTERM);
    }

    MovedClock clock{installation.root / "clock"};
    std::string none; // state() without collections
};
INSTANTIATE_TEST_SUITE_P(Databases, SilentDevices, testing::Values(Database::Sqlite), databaseName);

} // namespace

TEST_P(RandomCommands, Dlm) {
    installFormats(installation);
    expectThatRestartsChangeNothing(kDslam);
}
TEST_P(RandomCommands, Kz) {
    installFormats(installation);
    expectThatRestartsChangeNothing(kKz);
}
TEST_P(RandomCommands, K8) { expectThatRestartsChangeNothing(kK8); }
TEST_P(RandomCommands, PacketTransport) {
    preparePacketTransport();
    expectThatRestartsChangeNothing(kPacketTransport);
}
TEST_P(RandomCommands, Pw) {
    installation.run("UPDATE TDT_DEVICE_TYPE_INDICATOR SET PROTOCOL = 6");
    // Has to live until the end of the test, because the collector needs these services during all
    // commands. As manager stays empty, they are not taken away.
    const StandIns outside{outsideServices(3010)}; // the NE manager reports that the device has tasks
    expectThatRestartsChangeNothing(kPw);
}
TEST_P(RandomCommands, K8BehindAnNeManager) {
    // Starts the manager before the device exists, which works because the device's address is
    // looked up at each exchange.
    prepareMicrowave();
    expectThatRestartsChangeNothing(kK8);
}
TEST_P(RandomCommands, PwBehindAnNeManager) {
    installation.run("INSERT INTO TDT_SNMP_TYPE (DEV_TYPE_ID, COLLECT_METHOD) VALUES (1252, 2);"
                     "UPDATE TDT_DEVICE_TYPE_INDICATOR SET PROTOCOL = 6");
    startManager();
    expectThatRestartsChangeNothing(kPw);
}
// Runs the commands of Dlm again with one setting in PMS_CONFIG changed, which must be stored
// before the collector starts.
TEST_P(RandomCommands, Qv) {
    installFormats(installation);
    installation.run("INSERT INTO PMS_CONFIG VALUES ('PM_COLLECT_CORE', 'IS_JX_OR_QV', '1')");
    expectThatRestartsChangeNothing(kDslam);
}
TEST_P(RandomCommands, Y1731Ext) {
    installation.run("UPDATE TDT_DEVICE_TYPE_INDICATOR SET PROTOCOL = 6");
    // The device type of kDslam with the group and indicators of kPw, but without thresholds and
    // with a row for each type of resources.
    expectThatRestartsChangeNothing({2390, 17310, 1731, 1731001, 1731002, false, false, true});
}

TEST_P(SilentDevices, Dlm) {
    installFormats(installation);
    expectNewPeriod(kDslam);
}
TEST_P(SilentDevices, Kz) {
    installFormats(installation);
    expectNewPeriod(kKz);
}
TEST_P(SilentDevices, K8) { expectNewPeriod(kK8); }
TEST_P(SilentDevices, PacketTransport) {
    preparePacketTransport();
    expectNewPeriod(kPacketTransport);
}
TEST_P(SilentDevices, Microwave) {
    prepareMicrowave();
    expectNewPeriod(kK8);
}
TEST_P(SilentDevices, Pw) {
    installation.run("UPDATE TDT_DEVICE_TYPE_INDICATOR SET PROTOCOL = 6");
    const StandIns outside{outsideServices(3010)};
    expectNewPeriod(kPw);
}
