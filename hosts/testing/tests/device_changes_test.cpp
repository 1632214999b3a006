// After any notifications about changed devices, a restart must not change the collector's records of them, how they
// are polled and which objects are requested.
#include "collect_core/devices/changed_resources.h"
#include "collection_requests.h"
#include "collections_told.h"
#include "devices_told.h"
#include "messages/commands.h"
#include "messages/pms_server_collector.h"
#include "messages/qinventorydctools.h"
#include "messages/qinventoryne.h"
#include "messages/topology.h"
#include "moved_clock.h"
#include "outside-services/stand_ins/stand_ins.h"
#include "pm_server.h"
#include "random_requests.h"
#include "seed_device.h"
#include "snmp/codec.h"
#include "snmp/testing/snmpd.h"
#include "snmp_qx_transport/qsnmpoverqx.h"
#include "zarvo_taskmgr/testing/child_process.h"

#include <array>
#include <csignal>
#include <fstream>
#include <ranges>
#include <set>

using namespace requests;
using namespace std::chrono_literals;

namespace {

// One parameter of the suite: which collector runs, on which database, and whether it is remote.
// The name becomes the last part of the test's name, so it must be unique and consist of letters
// and digits.
struct Kind {
    const char* name;
    u16 process;
    Database database;
    bool isRemote = false; // the PM server keeps the device data
};
std::ostream& operator<<(std::ostream& text, const Kind& kind) { return text << kind.name; }

// These numbers address the collector on the message bus and also select the program that start()
// runs.
constexpr u16 kSnmp = 3011, kBulk = 3012;
constexpr Kind kKinds[] = {
    {"SnmpOnSqlite", kSnmp, Database::Sqlite},         {"SnmpOnPostgresql", kSnmp, Database::Postgresql},
    {"RemoteOnSqlite", kSnmp, Database::Sqlite, true}, {"RemoteOnPostgresql", kSnmp, Database::Postgresql, true},
    {"BulkOnSqlite", kBulk, Database::Sqlite},         {"BulkOnPostgresql", kBulk, Database::Postgresql}};

// Types that kConfiguration adds to type 100. Type 103 has no indicators of its own but is mapped
// to 101, which has only indicator 1001. Type 102 is stored without an IP address.
constexpr int kSimple = 101, kManaged = 102, kMapped = 103, kPerhapsProxied = 1911;

// The indicators depend on the type, the version and the software of a device.
constexpr const char* kConfiguration = R"(
    INSERT INTO TDT_DEVICE_TYPE (DEV_TYPE_ID, DEV_TYPE_NAME, TDT_NAME) VALUES (101, 'Simple router', 'Router'),
        (102, 'Managed device', 'TRANSMISSION'), (103, 'New router', 'Router'), (1911, 'Perhaps proxied router', 'Router');
    INSERT INTO TDT_DEVICE_VERSION (DEV_TYPE_ID, DEV_VERSION_ID, VERSION_NAME)
        SELECT DEV_TYPE_ID, 1, 'V1' FROM TDT_DEVICE_TYPE WHERE DEV_TYPE_ID IN (101, 102, 103, 1911);
    INSERT INTO TDT_DEVICE_VERSION (DEV_TYPE_ID, DEV_VERSION_ID, VERSION_NAME)
        SELECT DEV_TYPE_ID, 2, 'V2' FROM TDT_DEVICE_TYPE WHERE DEV_TYPE_ID IN (100, 101, 102, 103, 1911);
    INSERT INTO TDT_DEVICE_TYPE_MAPPING (DEV_TYPE_ID, MAPPED_TYPE_ID) VALUES (103, 101);
    INSERT INTO TDT_RES_TYPE_MAP (PMS_RES_TYPE_ID, TDT_NAME, TDT_MAIN_TYPE_ID) VALUES (100, 'TRANSMISSION', 6);
    INSERT INTO TDT_SNMP_TYPE (DEV_TYPE_ID, COLLECT_METHOD) VALUES (102, 2);
    DELETE FROM TDT_DEVICE_TYPE_INDICATOR WHERE DEV_TYPE_ID = 100;
    INSERT INTO TDT_DEVICE_TYPE_INDICATOR (DEV_TYPE_ID, INDICATOR_ID, PROTOCOL, INDICATOR_GRP_ID, FORMULA)
        SELECT T.DEV_TYPE_ID, I.INDICATOR_ID, P.COLUMN1, 7, I.FORMULA
          FROM TDT_DEVICE_TYPE T, TDT_INDICATOR I, (VALUES (1), (2), (7)) P
         WHERE T.DEV_TYPE_ID IN (100, 101, 102, 1911) AND I.INDICATOR_GRP_ID = 7
           AND (T.DEV_TYPE_ID <> 101 OR I.INDICATOR_ID = 1001);
    UPDATE TDT_DEVICE_TYPE_INDICATOR SET OS_VERSION = 'R[12]' WHERE DEV_TYPE_ID = 1911 AND INDICATOR_ID = 1002;
    INSERT INTO TDT_DEVICE_TYPE_INDICATOR (DEV_TYPE_ID, INDICATOR_ID, PROTOCOL, INDICATOR_GRP_ID, FORMULA, VERSION_IDS,
                                           OS_VERSION, PRIORITY) VALUES
        (100, 1001, 1, 7, '1.3.6.1.2.1.2.2.1.11.<INDEX>@', '2', '', 2),
        (100, 1002, 1, 7, '1.3.6.1.2.1.2.2.1.17.<INDEX>@', '', 'R2', 2);
    INSERT INTO TDT_BULK_DEV_ATTR (DEV_TYPE_ID) SELECT DEV_TYPE_ID FROM TDT_DEVICE_TYPE
        WHERE DEV_TYPE_ID IN (100, 101, 102, 1911);
    INSERT INTO TDT_MIB_OID (OID) VALUES ('1.3.6.1.2.1.2.2.1.11.<INDEX>@'), ('1.3.6.1.2.1.2.2.1.17.<INDEX>@');
    INSERT INTO PMS_MONITOR_TEMPLATE (MONITOR_TMPL_ID, PMS_RES_TYPE_ID, TMPL_TYPE, TMPL_NAME) VALUES
        (2, 100, 0, 'sent only');
    INSERT INTO PMS_TEMPLATE_INDICATOR (MONITOR_TMPL_ID, PMS_RES_TYPE_ID, INDICATOR_GRP_ID, INDICATOR_ID) VALUES
        (2, 100, 7, 1002);
    INSERT INTO PMS_ADAPTER SELECT DEV_TYPE_ID, COLUMN1, 'pm_recording_adapter' FROM TDT_DEVICE_TYPE, (VALUES (2), (7)) P
        WHERE DEV_TYPE_ID IN (100, 101, 102, 1911);
    INSERT INTO PMS_CONFIG VALUES ('PM_COLLECT_CORE', 'SNMP_TIMEOUT_VALUE', '6'),
        ('PM_COLLECT_CORE', 'SNMP_RETRIES_COUNT', '4') -- too long to override those of devices
)";

// The expected inventory of one device. A change is made here first and reaches the database only
// through store(), so a notification can carry values that the database does not have yet.
struct Device { // as the inventory has it
    int type = 100, version = 1, software = 1, site = 0, snmpVersion = 1, timeout = 1;
    bool isGateway = false;
};

class DeviceChanges : public testing::TestWithParam<Kind>, protected RandomRequests {
protected:
    // Fills the inventory before any collector runs, so that the first start already finds all
    // devices. The rows are inserted with minimal values, then store() writes the defaults of
    // Device over them.
    DeviceChanges() {
        installation.run(kConfiguration);
        if (GetParam().isRemote)
            installation.run("INSERT INTO PMS_CONFIG VALUES ('PM_COLLECT_CORE', 'IS_REMOTE_COLLECTOR', '1')");
        for (int id = kFirst; id <= kLast; ++id) {
            devices[id].isGateway = GetParam().isRemote; // the records of the PM server don't contain this
            const std::string number = std::to_string(id);
            installation.run(
                "INSERT INTO INV_DEVICE (DEV_ID, DEV_TYPE_ID, DEV_NAME, IP_ADDR) VALUES (" + number +
                ", 100, '', ''); INSERT INTO INV_DEV_ACCESS (DEV_ID) VALUES (" + number +
                "); INSERT INTO INV_SNMP_PARA (DEV_ID, VERSION, USER_NAME, AUTH_PROTOCOL, PRIV_PROTOCOL, AUTH_PWD, "
                "PRIV_PWD) VALUES (" +
                number + ", 1, 'op', 3, 4, '" + password + "', '" + password + "')");
            store(id);
            // Both agents know the ports of all devices, so a device can move to the other site
            // and still get answers. The port number equals the device ID, by which requested()
            // later recognises the device.
            for (SnmpAgent& agent : agents)
                for (const char* column : {"10.", "11.", "16.", "17."})
                    agent.put(Vb(Oid(kColumns + (column + number)), Counter32(1)));
        }
    }
    // Runs before the members are destroyed, so a collector that a failed test left running is
    // gone before its database, agents and server are.
    ~DeviceChanges() override { end(SIGKILL); }

    std::string program() const {
        return GetParam().process == kSnmp ? "collector_on_moved_clock" : "bulk_collector_on_moved_clock";
    }
    // Also used for the restart, so it must work on the database as the previous process left it.
    // At minute 37 the clock is moved to minute 45: 37 / 15 * 15 is 30, plus 15.
    void start() {
        clock.moveTo(clock.now().As_tm().tm_min / 15 * 15 + 15, 1); // so that the first poll is a whole period later
        process.emplace(PM_BINARY_DIR "/bin/" + program(), std::initializer_list<std::string>{});
        // Uses tryToAsk(), because ask() would report a failure for each try that comes before the
        // collector listens. An answer of NotInitialised also means waiting longer; any other
        // result counts as started.
        ASSERT_TRUE(eventually([&] {
            const auto answer = server.tryToAsk<QAsnUpdateCollectionStateRsp>(kStatus, statusChange(2, {}));
            return answer && answer->response.result.asUnsigned() != rc::NotInitialised;
        }));
    }
    // Does nothing without a process, so the destructor can call it after a normal end. A
    // collector must exit with 0 on SIGTERM; after SIGKILL, wait() is expected to return -9.
    void end(int signal) {
        if (!process) return;
        process->signal(signal);
        EXPECT_EQ(process->wait(), signal == SIGTERM ? 0 : -signal);
        process.reset();
    }

    // ---- changes

    void store(int id) { // in the inventory
        const Device& device = devices.at(id);
        const auto text = [](int number) { return std::to_string(number); };
        const std::string ofDevice = " WHERE DEV_ID = " + text(id);
        const bool isV3 = device.snmpVersion == 3;
        const std::string address = isV3 ? "127.0.0.1" : "127.0.0." + text(device.site + 1);
        const u16 port = isV3 ? v3Agent.port() : agents[static_cast<std::size_t>(device.site)].port();
        installation.run("UPDATE INV_DEVICE SET DEV_TYPE_ID = " + text(device.type) +
                         ", DEV_VERSION_ID = " + text(device.version) + ", DETAIL_VERSION = 'R" +
                         text(device.software) + "', DEV_NAME = 'NE-" + text(id) + '-' + text(device.site) +
                         "', IP_ADDR = '" + (device.type == kManaged ? "" : address) + '\'' + ofDevice);
        // The index is 1 for version 1 and 0 for the others. A change between versions 0 and 1
        // therefore changes the stored community as well, from "public" to "other" or back.
        installation.run("UPDATE INV_SNMP_PARA SET VERSION = " + text(device.snmpVersion) + ", PORT = " + text(port) +
                         ", TIMEOUT = " + text(device.timeout) + ", GET_COMMUNITY = '" +
                         communities[device.snmpVersion == 1] + '\'' + ofDevice);
        installation.run("UPDATE INV_DEV_ACCESS SET IS_GATEWAY = " + text(device.isGateway) + ofDevice);
    }
    // Changes one property in memory. Draws 6 to 8 all fall to the default, so a third of the
    // changes are of the type. Some draws can repeat the old value, which tests a notification
    // without a change.
    void changeAnything(Device& device) {
        constexpr int types[] = {100, kSimple, kManaged, kMapped, kPerhapsProxied}, snmpVersions[] = {0, 1, 3};
        switch (any(0, 8)) {
        // Switches between versions 1 and 2: 3 - 1 is 2, and 3 - 2 is 1.
        case 0: device.version = 3 - device.version; break;
        case 1: device.software = any(1, 3); break;
        case 2: device.site = 1 - device.site; break;
        case 3: device.snmpVersion = snmpVersions[any(0, 2)]; break;
        case 4: device.timeout = any(1, 3); break;
        // Stays true for a remote collector, whose records could not reflect another value.
        case 5: device.isGateway = GetParam().isRemote || !device.isGateway; break;
        default: device.type = types[any(0, 4)];
        }
    }

    // Sends one of the commands at random and returns when the collector has logged that it
    // finished it. Without this wait, the next change could overtake the notification and the
    // outcome would not depend on the seed alone.
    void notify(int id) { // with the device's new values
        static constexpr u32 commands[] = {cmd::SnmpParametersChanged, cmd::DeviceAttributesChanged,
                                           cmd::ResourceUpdated,       cmd::GatewayChanged,
                                           cmd::DeviceTypeChanged,     cmd::DeviceResourceChanged,
                                           cmd::DeviceVersionChanged}; // the last two only to the SNMP collector
        // The upper limit is inclusive: 6 admits all seven commands, 4 leaves out the last two.
        const u32 command = commands[any(0, GetParam().process == kSnmp ? 6 : 4)];
        const bool hasVersion = any(0, 1);
        story += ", notified by " + std::to_string(command) + (hasVersion ? " with its version" : "");
        if (GetParam().process == kBulk && command == cmd::DeviceAttributesChanged)
            clock.move(10min); // a second upgrade is ignored until then

        const std::string isDone = "Finished processing CommandCode : " + std::to_string(command);
        // Counted before sending. If the collector finished first, its line would already be in
        // this number and the wait below would not see an increase.
        const int before = timesLogged(isDone);
        server.tellBytes(command, notification(command, id, hasVersion));
        EXPECT_TRUE(eventually([&] {
            server.ask<AsnResDNList>(kTellDevices, AsnResDNList()); // also writes the log to its file
            return timesLogged(isDone) > before;
        })) << command;
    }
    // Reads the whole log again and counts the lines that contain the text. A log that cannot be
    // opened counts as 0.
    int timesLogged(const std::string& text) const {
        std::ifstream log(installation.root / "log" / (program() + ".0.log"));
        int lines = 0;
        for (std::string line; std::getline(log, line);) lines += line.find(text) != std::string::npos;
        return lines;
    }
    // Encodes the message that belongs to the command, with the device's values from memory rather
    // than from the database. The reports about SNMP parameters and gateways have no place for a
    // version, so hasVersion makes no difference to them.
    std::string notification(u32 command, int id, bool hasVersion) const {
        const Device& device = devices.at(id);
        const AsnOcts name("NE=" + std::to_string(id)), software("R" + std::to_string(device.software));
        AsnResAttrList attributes;
        // The optional version is the software, such as "R2", and not the number in
        // DEV_VERSION_ID.
        if (hasVersion) attributes.push_back({{}, kVersionAttribute, software, 0});
        switch (command) {
        case cmd::SnmpParametersChanged: {
            Pms_Server_Collector::AsnNESnmpParamUpdateRpt report;
            report.neID = id;
            return AsnType(report).encoded();
        }
        case cmd::DeviceAttributesChanged: {
            AsnResourceNotifyList report;
            report.push_back({{}, name});
            report.back().lstattr = attributes;
            return AsnType(report).encoded();
        }
        case cmd::ResourceUpdated: {
            AsnResourceReq report;
            report.res.resDN = name;
            report.res.maintype = 1;
            report.res.subtype = device.type;
            report.attrList.getOrCreate().assign(attributes.begin(), attributes.end());
            return AsnType(report).encoded();
        }
        case cmd::GatewayChanged: {
            qinventorydctools::QAsnDevicePropertiesLst report;
            auto& properties = report.Append();
            properties.iDevID = id;
            // Otherwise, any router would be polled through its manager.
            properties.bIsGateway = device.isGateway || device.type != kPerhapsProxied;
            return AsnType(report).encoded();
        }
        case cmd::DeviceTypeChanged: {
            qinventoryne::QAsnNotefyUpdateDevTypeReq report;
            auto& change = report.updateDevTypeInfoLst.Append();
            change.neID = id;
            change.typeID = device.type;
            if (hasVersion) change.version = software;
            return AsnType(report).encoded();
        }
        case cmd::DeviceResourceChanged: {
            AsnResIfModifyResAttrReqSeqOf report;
            report.push_back({{}, name, 1, device.type, 0});
            report.back().aResAttrTab.getOrCreate().assign(attributes.begin(), attributes.end());
            return AsnType(report).encoded();
        }
        // Of the commands that notify() chooses from, only DeviceVersionChanged arrives here. A
        // new command in that list needs its own case, or it would be sent with this body.
        default: {
            Pms_Server_Collector::AsnDevAttrUpdateRpt report;
            report.neID = id;
            report.neCommInfo.neTypeId = device.type;
            if (hasVersion) report.neCommInfo.neVersion = software;
            return AsnType(report).encoded();
        }
        }
    }

    // The port is an offset that keeps two collections of a device apart. Device 21 has its
    // lasting collection on port 21 with template 1, and the trial of answers() on port 71 with
    // template 2.
    QAsnCreateCollectionReq creationFor(int id, int port, int templateId) {
        QAsnCollectionConfig config = collection(port + id, true, id);
        config.dataTemplateInfo->templateID = templateId;
        return creation({config});
    }
    // Changes a device, and sends a notification immediately, later or too early. Or the device is deleted first.
    void anything() {
        // The ID is drawn before the choice, as the declarators are evaluated in order. Choice 0
        // deletes the device first, 1 and 2 notify too early, 3 and 4 don't notify, and 5 to 9
        // notify after the change is stored.
        const int id = any(kFirst, kLast), choice = any(0, 9);
        Device& device = devices.at(id);
        changeAnything(device);
        story += "\nNE " + std::to_string(id);
        if (choice == 0) {
            AsnResHandsyncReq removed;
            removed.requestid = id;
            server.ask<AsnResHandsyncRsp>(cmd::DeleteDevice, removed);
            story += " deleted";
        } else if (choice < 3) {
            // Too early: the message has the new values while the database still has the old ones.
            notify(id);
        }
        store(id);
        story += " is type " + std::to_string(device.type) + " V" + std::to_string(device.version) + " R" +
                 std::to_string(device.software) + " at " + std::to_string(device.site) + " SNMP " +
                 std::to_string(device.snmpVersion) + " time-out " + std::to_string(device.timeout) +
                 (device.isGateway ? "" : " proxied");
        // The device gets its lasting collection again after the deletion, now with its new
        // properties. The result code is not checked here; state() shows what came of it.
        if (choice == 0) server.ask<QAsnCreateCollectionExRsp>(kCreate, creationFor(id, 0, 1));
        if (choice > 4) notify(id);
        // A device is up to date if it was created again or notified after store(). Otherwise the
        // test must notify it once more before it compares, even if a too early notification was
        // sent.
        if (choice == 0 || choice > 4)
            isOutdated.erase(id);
        else
            isOutdated.insert(id);
    }

    // ---- comparisons

    using Lines = std::set<std::string>;

    // The collector describes the devices whose IDs are in the request. As a set, the lines
    // compare equal in whatever order they arrive.
    Lines records() {
        AsnResDNList request;
        for (const auto& [id, device] : devices) request.push_back(AsnOcts(std::to_string(id)));
        Lines lines;
        for (const AsnOcts& line : server.ask<AsnResDNList>(kTellDevices, request)) lines.insert(line);
        return lines;
    }
    // Creates a collection for each device, keeps the result code as a line, and deletes the
    // collection again. This shows how the collector now judges the device, including template 2,
    // which no lasting collection uses.
    Lines answers() { // to new collections
        Lines lines;
        for (const auto& [id, device] : devices) {
            const auto answer = server.ask<QAsnCreateCollectionExRsp>(kCreate, creationFor(id, 50, 2));
            lines.insert("NE " + std::to_string(id) +
                         " gets a collection: " + std::to_string(answer.response.result.asUnsigned()));
            server.ask<QAsnDeleteCollectionRsp>(kDelete, deletion({collection(50 + id, true, id)}));
        }
        return lines;
    }
    // The list in the request is empty, unlike that of records(), which names the devices.
    Lines collections() {
        Lines lines;
        for (const AsnOcts& line : server.ask<AsnResDNList>(kTellCollections, AsnResDNList())) lines.insert(line);
        return lines;
    }
    // The objects that are requested in a period, and how, except from SNMPv3 devices. Changed devices may skip a
    // period, and the NE managers must first report which ones have a proxy collector.
    Lines requested() {
        Lines lines;
        // Turns each requested object into a line. The last number of the OID is the device:
        // 1.3.6.1.2.1.2.2.1.10.21 belongs to NE 21. Other objects are skipped before their number
        // is looked up.
        const auto add = [&](const std::string& how, const Pdu& request) {
            for (const Vb& binding : request) {
                const std::string oid = binding.get_printable_oid();
                if (!oid.starts_with(kColumns)) continue;
                const auto device = devices.find(std::stoi(oid.substr(oid.rfind('.') + 1)));
                if (device != devices.end() && device->second.snmpVersion != 3)
                    lines.insert("NE " + std::to_string(device->first) + " is polled " + how + ": " + oid);
            }
        };
        // True when each device other than SNMPv3 has at least one line. The set is sorted, so the
        // first line not below "NE 21" is one of that device if it has any. This relies on IDs of
        // equal length: "NE 2" would also match "NE 21".
        const auto isComplete = [&] {
            return std::ranges::all_of(devices, [&](const auto& device) {
                if (device.second.snmpVersion == 3) return true;
                const std::string beginning = "NE " + std::to_string(device.first);
                const auto line = lines.lower_bound(beginning);
                return line != lines.end() && line->starts_with(beginning);
            });
        };
        // Tries up to four periods and keeps the lines of the last one. If devices are still
        // missing then, the incomplete lines are returned, and the comparison shows the
        // difference.
        for (int period = 0; period < 4; ++period) {
            const Lines known = records();
            // Taken before the clock moves, so that it describes what the collector knew when the
            // period began. A remote collector is not checked for this.
            const bool isSettled = GetParam().isRemote || std::ranges::none_of(known, [](const std::string& line) {
                                       return line.ends_with("bIsGetDevAccountSuccess: 0");
                                   });
            std::this_thread::sleep_for(200ms); // so that the last answers arrive in their own period
            // Each period starts empty; otherwise an object that is no longer requested would
            // remain from an earlier one.
            lines.clear();
            // The agents keep their old requests, so their numbers are remembered here and that
            // many are dropped when looking at the new period.
            const std::array before{agents[0].requests().size(), agents[1].requests().size()};
            {
                const std::lock_guard lock(managerLock);
                throughManager.clear();
            }
            clock.moveTo(clock.now().As_tm().tm_min / 15 * 15 + 15, 1);
            // Runs repeatedly and reads the period from its beginning each time. That adds no
            // duplicates, because the lines are a set.
            const auto look = [&] {
                for (std::size_t site = 0; site < agents.size(); ++site)
                    for (const Pdu& request : agents[site].requests() | std::views::drop(before[site]))
                        add("at " + std::to_string(site), request);
                const std::lock_guard lock(managerLock);
                for (const Pdu& request : throughManager) add("through its manager", request);
                return isComplete();
            };
            // A complete period is still repeated if the records were not settled at its
            // beginning, since the way of polling may yet change.
            if (eventually(look, 2s) && isSettled) break;
        }
        return lines;
    }
    // What must survive a restart. The trial collections come first and are deleted by the time
    // collections() is asked. Requests are compared only for the SNMP collector.
    Lines state() {
        Lines lines = answers();
        if (GetParam().process == kSnmp) lines.merge(requested());
        lines.merge(collections());
        lines.merge(records());
        return lines;
    }
    // The difference in one direction only; the test calls it twice with the arguments swapped.
    static std::string without(const Lines& lines, const Lines& others) {
        std::string text;
        for (const std::string& line : lines)
            if (!others.contains(line)) text += "  " + line + '\n';
        return text;
    }

    // Answers each requested object with the counter value 1, as the agents do, and keeps the
    // request for requested(). A message that cannot be decoded gets no answer and isn't recorded.
    std::optional<std::string> exchange(const CmdMSG& message) { // as the manager of all devices
        qsnmpoverqx::QAsnSnmpReq request;
        Pdu pdu, answer;
        if (!AsnDecode(request, message.body) || !snmp::decode(request.message, pdu)) return {};
        for (const Vb& binding : pdu) answer += Vb(binding.get_oid(), Counter32(1));
        {
            const std::lock_guard lock(managerLock);
            throughManager.push_back(pdu);
        }
        qsnmpoverqx::QAsnSnmpRsp response;
        response.message.assign(snmp::encode({}, Pdu::Response, answer));
        return AsnType(response).encoded();
    }
    // The usual outside services and this test's own manager. The handler captures this, so it may
    // only run while the fixture's members exist.
    std::vector<Service> services() {
        std::vector<Service> all = outsideServices();
        all.push_back({126, cmd::ExchangeSnmp, [this](const CmdMSG& message) { return exchange(message); }});
        return all;
    }

    static constexpr int kFirst = 21, kLast = 30;
    static constexpr const char* kColumns = "1.3.6.1.2.1.2.2.1.";
    // The members are constructed in this order and destroyed in reverse. The installation comes
    // first because the clock's file lies in its directory.
    TestInstallation installation{GetParam().database};
    const std::array<std::string, 2> communities{storedSecret("public"), storedSecret("other")};
    const std::string password = storedSecret("password1");
    // The user and both passwords match those that the constructor stores for each device, there
    // in encrypted form.
    const Snmpd v3Agent{"createUser op SHA password1 AES password1\nrwuser op priv\n"};
    // The index is the site of a device.
    std::array<SnmpAgent, 2> agents{SnmpAgent("127.0.0.1"), SnmpAgent("127.0.0.2")};
    MovedClock clock{installation.root / "clock"};
    std::map<int, Device> devices; // by id
    std::set<int> isOutdated;      // devices whose last change has not been notified
    // Tells the changes of the current seed in order; printed when the comparison fails.
    std::string story;
    std::mutex managerLock;
    std::vector<Pdu> throughManager;
    const StandIns outside{services()};
    PmServer server{{GetParam().process, 0}, {3010, 1}};
    std::optional<ChildProcess> process;
};
INSTANTIATE_TEST_SUITE_P(Kinds, DeviceChanges, testing::ValuesIn(kKinds),
                         [](const auto& info) { return info.param.name; });

} // namespace

// To try other changes: PM_TEST_SEED=100 PM_TEST_SEEDS=20
TEST_P(DeviceChanges, HaveTheSameEffectAsARestart) {
    const unsigned ofDatabase = GetParam().database == Database::Sqlite ? 2 : 3;
    const unsigned first = setting("PM_TEST_SEED", ofDatabase), seeds = setting("PM_TEST_SEEDS", 1);
    start();
    // Each device needs a lasting collection, or nothing would be requested from it.
    for (const auto& [id, device] : devices)
        ASSERT_EQ(server.ask<QAsnCreateCollectionExRsp>(kCreate, creationFor(id, 0, 1)).response.result, 0);
    // Ends after the first seed that fails, so the story belongs to it. The devices are not reset
    // in between: a later seed begins with what the earlier ones left.
    for (unsigned seed = first; seed < first + seeds && !HasFailure(); ++seed) {
        random.seed(seed);
        story.clear();
        for (int i = 0; i < 50; ++i) anything();
        // Brings the collector up to date with the stored values; without this, a difference after
        // the restart would be expected. The exchange also empties the set for the next seed.
        for (const int id : std::exchange(isOutdated, {})) {
            story += "\nNE " + std::to_string(id);
            notify(id);
        }
        // Must be complete before the process ends, because only the running collector can answer.
        // After the restart, the same questions are put in the same order to a process that knows
        // only what was stored.
        const Lines before = state();
        end(SIGTERM);
        start();
        const Lines after = state();
        EXPECT_TRUE(before == after) << "before a restart:\n"
                                     << without(before, after) << "after it:\n"
                                     << without(after, before) << "PM_TEST_SEED=" << seed << story;
    }
}
