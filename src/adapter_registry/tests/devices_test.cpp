// The devices of the bulk collector, and what notifications change.
#include "adapter_registry/CDevTable.h"
#include "adapter_registry/CDeviceInfoMgr.h"
#include "adapter_registry/adapter_services.h"
#include "dbgate/testing/installation.h"
#include "dbgate/testing/postgresql_server.h"
#include "messages/commands.h"
#include "messages/qinventoryne.h"
#include "messages/qpmsreschange.h"
#include "outside-services/stand_ins/stand_ins.h"
#include "snmp/target.h"
#include "snmp/testing/agent.h"
#include "snmp/testing/snmpd.h"
#include "snmp/v3.h"
#include "tracelog/log_capture.h"
#include "zarvo_cipher/zarvo_cipher.h"
#include "zarvo_sdk/testing/eventually.h"
#include "zarvo_taskmgr/message_bus.h"
#include "zarvo_taskmgr/task.h"

#include <gtest/gtest.h>

#include <thread>

using namespace std::chrono_literals;

namespace {

// kDevice and kOther can be reached by SNMP. kQx is a transmission device with neither address nor
// SNMP parameters, kNoAddress has parameters but no address, and kProxied has a type whose manager
// may collect for it.
constexpr u32 kDevice = 31, kOther = 32, kQx = 33, kNoAddress = 34, kProxied = 35;

// Fills an installation with five devices, in SQLite unless a derived fixture chooses another
// database. Tests change the tables and then notify the manager, which otherwise goes on with the
// records it has in memory.
class BulkDevices : public testing::Test {
protected:
    explicit BulkDevices(Database database = Database::Sqlite) : installation(database) {
        installation.run(R"(
            INSERT INTO TDT_DEVICE_TYPE (DEV_TYPE_ID, DEV_TYPE_NAME, TDT_NAME) VALUES
                (101, 'Bigger router', 'Router'), (102, 'Transport', 'TRANSMISSION'), (1911, 'Proxied', 'Router');
            INSERT INTO TDT_DEVICE_VERSION (DEV_TYPE_ID, DEV_VERSION_ID, VERSION_NAME) VALUES (101, 1, 'V7');
            INSERT INTO INV_DEVICE (DEV_ID, DEV_TYPE_ID, DEV_VERSION_ID, DEV_NAME, IP_ADDR, DETAIL_VERSION) VALUES
                (31, 100, 1, 'NE-31', '127.0.0.1', 'R1'), (32, 100, 1, 'NE-32', '127.0.0.1', 'R1'),
                (33, 102, 1, 'NE-33', '', 'R1'), (34, 100, 1, 'NE-34', '', 'R1'), (35, 1911, 1, 'NE-35', '127.0.0.1', 'R1');
            INSERT INTO INV_SNMP_PARA (DEV_ID, VERSION, PORT, TIMEOUT, RETRIES) VALUES
                (31, 1, 1161, 8, 5), (32, 0, 1161, 8, 5), (34, 1, 1161, 8, 5), (35, 1, 1161, 8, 5))");
    }
    ~BulkDevices() override {
        // The manager outlives the test, so a record left here would be found by the next test
        // instead of its own device. kNoAddress isn't listed because its load fails and leaves no
        // record.
        for (const u32 devId : {kDevice, kOther, kQx, kProxied}) devices.deleteDeviceInfo(devId);
        ZarvoAppMgr::Destroy();
    }
    // Loads the device unless the manager already knows it. If a failure is expected, the result
    // isn't meant to be used.
    DevicePtr device(u32 devId, u32 expected = rc::Ok) {
        DevicePtr found;
        EXPECT_EQ(devices.getDeviceInfo(devId, found), expected) << devId;
        return found;
    }

    // The notification holds names only, without attributes, so the manager has to take the new
    // values from the inventory.
    static AsnResourceNotifyList changeOf(std::initializer_list<const char*> resources) {
        AsnResourceNotifyList notification;
        for (const char* dn : resources) notification.push_back(AsnResourceNotify{{}, AsnOcts(dn)});
        return notification;
    }

    TestInstallation installation;
    CDeviceInfoMgr& devices = *CDeviceInfoMgr::getInstance();
    // Takes the upgraded devices in tests that don't check them.
    std::list<u32> changed;
};

} // namespace

TEST_F(BulkDevices, AreLoadedOnFirstUse) {
    // 0 and the largest u32 aren't accepted as ids, while 77 is a possible id that has no row and
    // fails with another code.
    for (const u32 devId : {0u, ~0u}) device(devId, rc::InvalidDeviceId);
    device(77, rc::Failed);
    device(kNoAddress, rc::NoSnmpData);
    // kQx has no address either, but as a transmission device it loads without a target instead of
    // failing like kNoAddress.
    EXPECT_FALSE(device(kQx)->pTarget) << "not managed by SNMP";

    const DevicePtr known = device(kDevice);
    // VERSION 1 in the table stands for SNMPv2c, and SNMP++ counts timeouts in hundredths of a
    // second, so 8 seconds become 800.
    EXPECT_EQ(known->pTarget->get_version(), version2c);
    EXPECT_EQ(known->pTarget->get_timeout(), 800);
    EXPECT_EQ(known->strDevVersion, "V1");
    // The same pointer: the second lookup doesn't load again.
    EXPECT_EQ(device(kDevice), known);

    EXPECT_EQ(devices.deleteDeviceInfo(77), rc::InvalidDeviceId);
    EXPECT_EQ(devices.deleteDeviceInfo(kDevice), rc::Ok);
    // The new name is seen because the record was deleted before; the next lookup creates another
    // object and leaves the old one as it was.
    installation.run("UPDATE INV_DEVICE SET DEV_NAME = 'new' WHERE DEV_ID = 31");
    EXPECT_EQ(device(kDevice)->strDeviceName, "new");
    EXPECT_EQ(known->strDeviceName, "NE-31") << "whoever holds the record keeps it";

    // Eight first lookups of one device at the same time must all succeed. The threads are joined
    // when the vector goes, before the fixture does.
    std::vector<std::jthread> threads;
    for (int i = 0; i < 8; ++i) threads.emplace_back([this] { EXPECT_TRUE(device(kOther)); });
}

TEST_F(BulkDevices, ChangeWithTheInventory) {
    const DevicePtr before = device(kDevice);
    installation.run("UPDATE INV_DEVICE SET DEV_TYPE_ID = 101, DETAIL_VERSION = 'R2' WHERE DEV_ID = 31");

    // Only 31 has been loaded; 1 and 77 are passed over without an error. Names are accepted with
    // and without the semicolon.
    AsnResourceNotifyList notification = changeOf({"NE=1", "NE=77;", "NE=31;"});
    std::list<u32> upgraded;
    EXPECT_EQ(devices.updateDevInfo(notification, upgraded), rc::Ok);
    EXPECT_EQ(upgraded, std::list<u32>{kDevice});
    EXPECT_EQ(device(kDevice)->usDevTypeID, 101);
    EXPECT_EQ(device(kDevice)->strDevVersion, "V7");
    EXPECT_EQ(device(kDevice)->strDevDetailVersion, "R2");
    // An update replaces the record and doesn't write into it, so a thread that holds the old one
    // sees no half-changed device.
    EXPECT_EQ(before->usDevTypeID, 100);

    // This attribute belongs to NE=31, the last entry. R3 comes from the notification alone, as
    // the table still says R2.
    notification.back().lstattr.getOrCreate().push_back({{}, 83, AsnOcts("R3"), 0});
    // The first round changes R2 to R3 and adds the device to the list, which already has it from
    // the update above. The second round finds R3 in place and adds nothing.
    for (int i = 0; i < 2; ++i) EXPECT_EQ(devices.updateDevInfo(notification, upgraded), rc::Ok);
    EXPECT_EQ(upgraded, (std::list<u32>{kDevice, kDevice})) << "the last notification changes nothing";
    EXPECT_EQ(device(kDevice)->strDevDetailVersion, "R3");

    // This kind of request names the device by its bare number and carries the new type itself:
    // 100 is taken from it although the table says 101.
    AsnResourceReq request;
    request.res.resDN = AsnOcts("31");
    request.res.maintype = 2;
    request.res.subtype = 100;
    EXPECT_EQ(devices.updateDevInfo(request, changed), rc::Failed) << "a part of the device";
    request.res.maintype = 1;
    EXPECT_EQ(devices.updateDevInfo(request, changed), rc::Ok);
    EXPECT_EQ(device(kDevice)->usDevTypeID, 100);

    // The name too comes from the message; the table isn't changed here.
    AsnNodeAttr node;
    node.strNodeID = AsnOcts("NE=31");
    node.strLabel = AsnOcts("Town hall");
    devices.updateDevName(node);
    EXPECT_EQ(device(kDevice)->strDeviceName, "Town hall");
}

// The same as after a restart: some types are collected as another, and the inventory may lack a version's name.
TEST_F(BulkDevices, MatchAFreshLoadAfterAChange) {
    // A mapped device has both types: usDevTypeID becomes 102, as which it is collected, and
    // usOrigDevTypeID stays 101.
    installation.run("INSERT INTO TDT_DEVICE_TYPE_MAPPING (DEV_TYPE_ID, MAPPED_TYPE_ID) VALUES (101, 102)");
    device(kDevice);
    // Set by hand, so that the change of type has something to reset.
    devices.setProxyCollector(kDevice, true);
    // Version 9 of type 101 has no name in the inventory, and the update must succeed
    // nevertheless.
    installation.run("UPDATE INV_DEVICE SET DEV_TYPE_ID = 101, DEV_VERSION_ID = 9, DETAIL_VERSION = 'R9'"
                     " WHERE DEV_ID = 31");
    std::list<u32> upgraded;
    EXPECT_EQ(devices.updateDevInfo(changeOf({"NE=31"}), upgraded), rc::Ok);
    const auto texts = [&] {
        const DevicePtr now = device(kDevice);
        return std::to_string(now->usDevTypeID) + ' ' + std::to_string(now->usOrigDevTypeID) + ' ' +
               now->strDevDetailVersion;
    };
    EXPECT_EQ(texts(), "102 101 R9");
    EXPECT_FALSE(device(kDevice)->bIsProxyCollector);
    // After the deletion the device is loaded from the tables, and this must give the same texts
    // as the update did.
    devices.deleteDeviceInfo(kDevice);
    EXPECT_EQ(texts(), "102 101 R9");
}

TEST_F(BulkDevices, AreReachedDirectlyAfterLeavingTheirManager) {
    EXPECT_FALSE(device(kQx)->pTarget);
    // The device gets all it lacked for SNMP: another type, an address and parameters. The update
    // has to create a target where the old record had none.
    installation.run("UPDATE INV_DEVICE SET DEV_TYPE_ID = 100, IP_ADDR = '127.0.0.1' WHERE DEV_ID = 33;"
                     "INSERT INTO INV_SNMP_PARA (DEV_ID, VERSION, PORT) VALUES (33, 1, 1161)");
    std::list<u32> upgraded;
    EXPECT_EQ(devices.updateDevInfo(changeOf({"NE=33"}), upgraded), rc::Ok);
    EXPECT_TRUE(device(kQx)->pTarget);
}

TEST_F(BulkDevices, ChangeWhileTheyAreLoaded) {
    using namespace qPMSResChange;
    std::jthread notification;
    // Answers for the manager that is asked in the middle of loading. The first question changes
    // the port and sends the notification from a thread of its own, so that the answer doesn't
    // wait for it. Later questions find the thread joinable and are only answered.
    const auto accounts = [&](const QAsnGetCommunicationsParaReq&) {
        if (!notification.joinable()) { // while the device is loaded
            installation.run("UPDATE INV_SNMP_PARA SET PORT = 1162 WHERE DEV_ID = 35");
            notification = std::jthread([&] { devices.updateSNMPParaChange(kProxied, changed); });
            // Gives the notification time to arrive while the load still waits for this answer;
            // otherwise it might come after the load, and the two wouldn't overlap.
            std::this_thread::sleep_for(std::chrono::milliseconds(200));
        }
        QAsnGetCommunicationsParaRsp response;
        response.devCommList.Append().iDevID = kProxied;
        return response;
    };
    const StandIns outside({{126, cmd::GetCommunicationsPara, answers<QAsnGetCommunicationsParaReq>(accounts)}});
    device(kProxied);
    notification.join();
    // Port 1162 must win even if the load had already read 1161 when the change came.
    EXPECT_EQ(device(kProxied)->stSnmpPara.iPortNum, 1162);
}

TEST_F(BulkDevices, FollowTheirManagersUntilTheirTypeChanges) {
    using namespace qPMSResChange;
    // Changes the inventory first and notifies afterwards, because the notification makes the
    // manager read the table.
    const auto changeType = [&](const std::string& type) {
        installation.run("UPDATE INV_DEVICE SET DEV_TYPE_ID = " + type + " WHERE DEV_ID = 35");
        EXPECT_EQ(devices.updateDevInfo(changeOf({"NE=35"}), changed), rc::Ok);
    };
    // Lets a manager run for a single lookup. With a type given, the device changes between the
    // question and the answer, so that the answer arrives for a type it no longer has.
    const auto isProxied = [&](const std::string& typeBeforeAnswer) {
        const auto accounts = [&](const QAsnGetCommunicationsParaReq&) {
            if (!typeBeforeAnswer.empty()) changeType(typeBeforeAnswer);
            QAsnGetCommunicationsParaRsp response;
            // Being named in the answer is what makes the device a proxied one.
            response.devCommList.Append().iDevID = kProxied;
            return response;
        };
        const StandIns outside({{126, cmd::GetCommunicationsPara, answers<QAsnGetCommunicationsParaReq>(accounts)}});
        return device(kProxied)->bIsProxyCollector;
    };
    // No answer isn't remembered as a no: the next lookup asks again and gets true.
    EXPECT_FALSE(device(kProxied)->bIsProxyCollector) << "its manager isn't running yet";
    EXPECT_TRUE(isProxied(""));
    changeType("1912");
    EXPECT_TRUE(device(kProxied)->bIsProxyCollector) << "of both types, until the manager answers again";
    // The device becomes a router while its manager is being asked, so the late answer must not
    // set the flag again.
    EXPECT_FALSE(isProxied("100")) << "routers have no proxy collector";
}

// The same devices on a PostgreSQL server, which a test can stop and start.
class BulkDevicesInPostgresql : public BulkDevices {
protected:
    BulkDevicesInPostgresql() : BulkDevices(Database::Postgresql) {}
};

TEST_F(BulkDevicesInPostgresql, ChangeDuringAnOutage) {
    installation.run("INSERT INTO TDT_DEVICE_TYPE_MAPPING (DEV_TYPE_ID, MAPPED_TYPE_ID) VALUES (101, 102)");
    device(kDevice);
    installation.run("UPDATE INV_DEVICE SET DEV_TYPE_ID = 101 WHERE DEV_ID = 31");
    // Stopped after the inventory has changed but before the notification, which therefore can't
    // read the new type yet.
    PostgresqlServer::instance().stop();
    std::list<u32> upgraded;
    // Runs in its own thread because it has to wait for the server; it must end with success, not
    // with an error that loses the change.
    std::jthread notification([&] { EXPECT_EQ(devices.updateDevInfo(changeOf({"NE=31"}), upgraded), rc::Ok); });
    // Meanwhile a lookup is answered from memory and must not wait for the blocked update.
    EXPECT_EQ(device(kDevice)->usDevTypeID, 100) << "known devices are there all the time";
    PostgresqlServer::instance().start();
    notification.join();
    // The type is 101 in the table and is mapped to 102, so the mapping was applied after the
    // outage as well.
    EXPECT_EQ(device(kDevice)->usDevTypeID, 102);
}

TEST_F(BulkDevices, ChangeWithTheirParameters) {
    // Success is enough for an unknown device, as its first lookup will read the current
    // parameters.
    EXPECT_EQ(devices.updateSNMPParaChange(77, changed), rc::Ok) << "not known, nothing to change";
    device(kDevice);
    installation.run("UPDATE INV_SNMP_PARA SET PORT = 1162 WHERE DEV_ID = 31");
    EXPECT_EQ(devices.updateSNMPParaChange(kDevice, changed), rc::Ok);
    EXPECT_EQ(device(kDevice)->stSnmpPara.iPortNum, 1162);

    // Without an address the device can't be loaded again. The other name would show up if the old
    // record were changed before the failure was noticed.
    installation.run("UPDATE INV_DEVICE SET IP_ADDR = '', DEV_NAME = 'half' WHERE DEV_ID = 31");
    EXPECT_EQ(devices.updateSNMPParaChange(kDevice, changed), rc::NoSnmpData);
    EXPECT_EQ(device(kDevice)->strDeviceName, "NE-31") << "a failure changes nothing";
}

// An SNMPv3 device restarts with another engine, then with another password, and comes back after its deletion.
TEST_F(BulkDevices, AnswerAfterTheirEnginesChange) {
    // Configures one user with the same password for authentication and encryption. The last digit
    // of the engine id is the parameter, so "1" and "2" are different engines to a client.
    const auto agentWith = [](const std::string& password, const std::string& engine) {
        return "createUser op SHA " + password + " AES " + password +
               "\nrwuser op priv\nexactEngineID 0x80001f880400000" + engine + '\n';
    };
    // Puts the password into the table in its encrypted form. The manager doesn't learn of it
    // until updateSNMPParaChange is called.
    const auto tell = [&](const std::string& password) {
        std::string stored;
        ZARVOAESCipher::encryptEx(password, stored);
        installation.run("UPDATE INV_SNMP_PARA SET AUTH_PWD = '" + stored + "', PRIV_PWD = '" + stored +
                         "' WHERE DEV_ID = 31");
    };
    Snmpd agent(agentWith("password1", "1"));
    installation.run("UPDATE INV_SNMP_PARA SET VERSION = 3, TIMEOUT = 3, RETRIES = 1, USER_NAME = 'op', "
                     "AUTH_PROTOCOL = 3, PRIV_PROTOCOL = 4, PORT = " +
                     std::to_string(agent.port()) + " WHERE DEV_ID = 31");
    tell("password1");
    int status = 0;
    PPSnmp session(status);
    // Looks up the record each time, since an update replaces it, and then sets sysName, which the
    // agent accepts only with the right keys.
    const auto works = [&] {
        DevicePtr record;
        EXPECT_EQ(CDeviceAdapterProvidedUtil::findDevice(kDevice, record), rc::Ok);
        CDevTable table(session, record);
        table.addToVBList("1.3.6.1.2.1.1.5", "0", OctetStr("name"));
        return table.write() == rc::Ok;
    };
    EXPECT_TRUE(works());
    // SNMPv3 keys are derived from the password and the engine id, so the old keys don't fit the
    // new engine. The write must recover without any notification.
    agent.restartAsNew(agentWith("password1", "2"));
    EXPECT_TRUE(works());

    // Now the device alone has the new password. This can't be recovered from until the table is
    // changed and the manager is told.
    agent.restartAsNew(agentWith("password2", "2"));
    EXPECT_FALSE(works());
    tell("password2");
    EXPECT_EQ(devices.updateSNMPParaChange(kDevice, changed), rc::Ok);
    EXPECT_TRUE(works());

    devices.deleteDeviceInfo(kDevice);
    // The address is the same, but what was learned about engine 2 no longer holds when the device
    // is loaded again.
    agent.restartAsNew(agentWith("password2", "3"));
    EXPECT_TRUE(works());
}

TEST_F(BulkDevices, AreNotContactedIfOnlyTheirManagerReachesThem) {
    // The agent runs and would answer, so that a direct contact would leave a trace.
    const Snmpd agent("createUser op\nrwuser op noauth\n");
    installation.run("INSERT INTO TDT_SNMP_TYPE (DEV_TYPE_ID, COLLECT_METHOD) VALUES (100, 2); "
                     "UPDATE INV_SNMP_PARA SET VERSION = 3, USER_NAME = 'op', PORT = " +
                     std::to_string(agent.port()));
    DevicePtr record;
    EXPECT_EQ(CDeviceAdapterProvidedUtil::findDevice(kDevice, record, true), rc::Ok);
    // Replaces the exchange with a timeout and sends nothing, so a request to the agent could only
    // come from the code around it.
    struct ViaManager : CDevTable {
        using CDevTable::CDevTable;
        int exchange(Pdu&, int) override { return snmp::Timeout; }
    };
    int status = 0, value = 0;
    PPSnmp session(status);
    EXPECT_EQ(ViaManager(session, record).read("1.3.6.1.2.1.1.3.0", value), snmp::Timeout);
    // An SNMPv3 exchange begins by learning the engine id of the other side. None is known for
    // this address, so the agent wasn't contacted.
    EXPECT_EQ(snmp::lastEngineAt(record->pTarget->get_address()), "");
}

// Collections of devices that don't answer are reported, one error each, and tried no further.
TEST_F(BulkDevices, ThatAreOfflineGetNoTasks) {
    const SnmpAgent agent;
    // Only kDevice gets the agent's port. kOther stays at 1161, where no answer is expected, and
    // the short timeout without retries keeps the test quick.
    installation.run("UPDATE INV_SNMP_PARA SET TIMEOUT = 1, RETRIES = 0; UPDATE INV_SNMP_PARA SET PORT = " +
                     std::to_string(agent.port()) + " WHERE DEV_ID = 31");
    CollectTaskSet tasks;
    // One collection for a device that answers, two for one that doesn't, and a task without
    // collections: this gives one task online and 0 + 2 + 0 = 2 errors.
    for (const auto& [devId, collections] : {std::pair{kDevice, 1}, {kOther, 2}, {kOther, 0}}) {
        auto task = std::make_shared<stCollectionTask>();
        task->ulDevID = devId;
        for (int i = 0; i < collections; ++i) {
            auto collection = std::make_shared<_stPMCollectionInfo>();
            collection->oCollectionIndex.strResID = "NE=" + std::to_string(devId) + ",PORT=" + std::to_string(i);
            task->lstCollection.push_back(collection);
        }
        tasks.insert(task);
    }
    CollectionErrorSet errors;
    CollectTaskSet online;
    CDeviceAdapterProvidedUtil::checkDeviceStatusOfCollection(tasks, errors, online);
    ASSERT_EQ(online.size(), 1u);
    EXPECT_EQ((*online.begin())->ulDevID, kDevice);
    ASSERT_EQ(errors.size(), 2u);
    EXPECT_EQ(errors.begin()->oCollectionIndex.strResID, "NE=32,PORT=0");
    EXPECT_EQ(errors.begin()->ulErrCode, rc::DeviceOffline);
    // Each error is also stored in the database, not only returned.
    EXPECT_EQ(installation.value("SELECT COUNT(*) FROM PMS_ABNORMAL_INST_STATUS"), "2");
}

TEST_F(BulkDevices, ArePolledOnceForManyCommandsWhileTheyAreSilent) {
    SnmpAgent agent;
    installation.run("UPDATE INV_SNMP_PARA SET PORT = " + std::to_string(agent.port()));
    auto task = std::make_shared<stCollectionTask>();
    task->ulDevID = kDevice;
    task->lstCollection.push_back(std::make_shared<_stPMCollectionInfo>());
    const auto isOnline = [&] {
        CollectionErrorSet errors;
        CollectTaskSet online;
        CDeviceAdapterProvidedUtil::checkDeviceStatusOfCollection({task}, errors, online);
        return !online.empty();
    };
    agent.beSilent(true);
    // Only the first command polls the device: one request and one retry make 2, although RETRIES
    // is 5. The other four use the result that is remembered.
    for (int command = 0; command < 5; ++command) EXPECT_FALSE(isOnline());
    EXPECT_EQ(agent.requests().size(), 2u) << "one retry";
    agent.beSilent(false);
    // The remembered silence has to expire first, so the device isn't expected online at once.
    EXPECT_TRUE(eventually(isOnline));
}

TEST_F(BulkDevices, AreChangedByTheirType) {
    using namespace qinventoryne;
    device(kDevice);
    QAsnNotefyUpdateDevTypeReq request;
    // updateDeviceType gives no result that could be checked here, so the log tells whether it
    // succeeded.
    const auto update = [&] {
        ZarvoTask task(nullptr, "task");
        const ZarvoCmdMSG message(0xB02C18, {}, AsnType(request).encoded());
        const LogCapture log(3);
        devices.updateDeviceType(&task, message, changed);
        return log.has("Success to update device type.");
    };
    EXPECT_FALSE(update()) << "no device is named";
    // The unknown device is passed over and must not make the whole request fail.
    for (const u32 devId : {kDevice, 77u}) { // the second is not known
        QAsnNotefyUpdateDevTypeInfo& info = request.updateDevTypeInfoLst.emplace_back();
        info.neID = devId;
        info.typeID = 101;
        info.version = AsnOcts("R5");
    }
    EXPECT_TRUE(update());
    // Type and version come from the request, as the inventory still has 100 and R1.
    EXPECT_EQ(device(kDevice)->usDevTypeID, 101);
    EXPECT_EQ(device(kDevice)->strDevDetailVersion, "R5");
}

TEST_F(BulkDevices, HaveManagersThatAdaptersQuery) {
    constexpr u32 kAnswered = 1, kDamaged = 2;
    const CProcID manager{30, 0};
    // One command returns the name it was sent, which proves the way there and back; the other
    // returns a text that can't be decoded.
    const StandIns outside({{30, kAnswered, answers<AsnNodeAttr>([](const AsnNodeAttr& node) {
                                 AsnResourceReq answer;
                                 answer.res.resDN = node.strNodeID;
                                 return answer;
                             })},
                            {30, kDamaged, [](const CmdMSG& message) {
                                 EXPECT_EQ(message.header.srcProcId, 3010);
                                 return std::string("?");
                             }}});
    AsnNodeAttr request;
    request.strNodeID = AsnOcts("NE=31");
    AsnResourceReq response;
    const auto ask = [&](u32 command, CProcID to) {
        return CDeviceAdapterProvidedUtil::sendMsgToNeMgr(request, response, command, to, std::chrono::seconds(10));
    };
    EXPECT_EQ(ask(kAnswered, manager), rc::Ok);
    EXPECT_EQ(response.res.resDN.text(), "NE=31");
    // An answer that can't be read and a process that isn't there give different codes.
    EXPECT_EQ(ask(kDamaged, manager), rc::DecodeFailed);
    EXPECT_EQ(ask(kAnswered, {31, 0}), rc::SendFailed);

    // Declared before the bus that counts in it, so that it is destroyed after the bus.
    std::atomic<int> told = 0; // a manager that hangs gets all requests, but isn't waited for each time
    const MessageBus silent({32, 0}, [&](const CmdMSG&) { ++told; });
    const auto begin = std::chrono::steady_clock::now();
    // If each of the 20 requests waited its full second, this would take 20 seconds; the limit of
    // 10 shows that later ones give up sooner.
    for (int i = 0; i < 20; ++i)
        EXPECT_EQ(CDeviceAdapterProvidedUtil::sendMsgToNeMgr(request, response, kAnswered, {32, 0}, 1s),
                  rc::SendFailed);
    EXPECT_LT(std::chrono::steady_clock::now() - begin, 10s);
    // They are sent nevertheless, and a message may arrive after its sender has given up, hence
    // the wait.
    EXPECT_TRUE(eventually([&] { return told == 20; }));
}

// The start is rounded down to a multiple of the period, counted from the full hour; seconds and
// milliseconds are dropped.
TEST(Periods, BeginWithinTheirHour) {
    const auto begin = [](int minutes, int minute, int second) {
        return CColFrameProvidedUtil::getCollectPeriodStdTime({2026, 1, 31, 10, minute, second, 500}, minutes)
            .AsString("%H:%M:%S");
    };
    EXPECT_EQ(begin(15, 37, 25), "10:30:00");
    EXPECT_EQ(begin(15, 14, 59), "10:00:00");
    // 37 / 7 is 5, and 5 * 7 gives minute 35, although 7 doesn't divide the hour.
    EXPECT_EQ(begin(7, 37, 0), "10:35:00");
    // A period of 0 must not be divided by, and one of an hour or longer starts at the hour: 1440
    // minutes don't go back to midnight.
    for (const int minutes : {0, 60, 1440}) EXPECT_EQ(begin(minutes, 37, 25), "10:00:00");
}
