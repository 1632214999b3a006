// Devices that are only reached through their managers, while other managers are silent, slow or not running.
#include "collection_requests.h"
#include "messages/commands.h"
#include "messages/qpmsreschange.h"
#include "restarted_collector.h"
#include "snmp/codec.h"
#include "snmp/session.h"
#include "snmp_qx_transport/qsnmpoverqx.h"

using namespace std::chrono_literals;

namespace {

// Manages network elements, all of which are the same device.
class NeManager {
public:
    // A slow manager answers after two seconds; a silent one receives commands and drops them.
    enum Mood { Answers, IsSlow, IsSilent };
    NeManager(u16 process, std::uint16_t devicePort, Mood mood = Answers)
        : m_process(process),
          m_device(UdpAddress("127.0.0.1", devicePort)),
          m_mood(mood) {
        m_device.set_timeout(500);
        start();
    }
    ~NeManager() { stop(); }

    void start() {
        // A command may arrive before m_bus is assigned. Its handler then waits for this lock and
        // finds the bus in place.
        const std::lock_guard lock(m_lock);
        m_bus = std::make_unique<MessageBus>(CProcID{m_process, 0}, [this](const ZarvoCmdMSG& command) {
            // The delay comes before the lock, so that a slow answer doesn't keep start or stop
            // waiting for m_lock.
            if (m_mood == IsSlow) std::this_thread::sleep_for(2s);
            if (m_mood == IsSilent) return;
            const std::lock_guard lock(m_lock);
            // stop may have taken the bus while this command was delayed or waited for the lock.
            if (!m_bus) return;
            if (command.header.cmdCode == cmd::ExchangeSnmp)
                m_bus->send(command.answer(exchange(command.body), 1));
            else if (command.header.cmdCode == cmd::GetCommunicationsPara)
                m_bus->send(command.answer(accounts(command.body), 1));
        });
    }
    // May be called again when already stopped, as the destructor does after a test's own call:
    // then there is just a null pointer to move.
    void stop() {
        std::unique_lock lock(m_lock);
        const auto ending = std::move(m_bus);
        lock.unlock(); // its thread may be answering
    }
    void setMood(Mood mood) { m_mood = mood; }

private:
    // Passes the SNMP message inside the request on to the agent, and wraps what comes back.
    std::string exchange(const std::string& body) {
        qsnmpoverqx::QAsnSnmpReq request;
        Pdu pdu;
        EXPECT_TRUE(AsnDecode(request, body) && snmp::decode(request.message, pdu));
        int status = 0;
        Snmp session(status);
        // The request is sent here, within the initialiser. It must come before the encoding
        // below, because get replaces the contents of pdu by the agent's answer.
        qsnmpoverqx::QAsnSnmpRsp response{.result = session.get(pdu, m_device)};
        response.message.assign(snmp::encode({}, Pdu::Response, pdu));
        return AsnType(response).encoded();
    }
    static std::string accounts(const std::string& body) { // none of them is a gateway
        qPMSResChange::QAsnGetCommunicationsParaReq request;
        EXPECT_TRUE(AsnDecode(request, body));
        qPMSResChange::QAsnGetCommunicationsParaRsp response;
        // Only the id is set, and the other members keep their defaults.
        for (const auto& ne : request.nelist) response.devCommList.Append().iDevID = ne;
        return AsnType(response).encoded();
    }

    const u16 m_process;
    CTarget m_device;
    // Set by the test while the handler reads it on another thread, hence atomic.
    std::atomic<Mood> m_mood;
    std::mutex m_lock;
    // Null while the manager is stopped; guarded by m_lock.
    std::unique_ptr<MessageBus> m_bus;
};

// Devices by the behaviour of their manager. For type 1911, the manager must report whether the device is behind a
// proxy.
enum : int { kDirect = 12, kManaged = 21, kSlow = 22, kSilent = 23, kSilentProxied = 24 };

// Adds devices 21 to 24 to the installation. Whatever their managers let through reaches the same
// agent in the end, so the devices differ only in how they are reached.
class ManagedDevices : public RestartedCollector {
protected:
    ManagedDevices() {
        // The last column of INV_DEVICE must match the process numbers of the managers below: 130
        // for device 21, 131 for 22, and 132 for both 23 and 24. Their addresses are empty, so
        // that a manager is the only way to them. Only type 102 has a row in TDT_SNMP_TYPE; 1911
        // is left without one. Each device has one port, whose LOGIC_ID is the device's id.
        installation.run(R"(
            INSERT INTO TDT_DEVICE_TYPE (DEV_TYPE_ID, DEV_TYPE_NAME, TDT_NAME) VALUES
                (102, 'Managed router', 'Router'), (1911, 'Perhaps managed router', 'Router');
            INSERT INTO TDT_DEVICE_VERSION (DEV_TYPE_ID, DEV_VERSION_ID, VERSION_NAME) VALUES
                (102, 1, 'V1'), (1911, 1, 'V1');
            INSERT INTO TDT_SNMP_TYPE (DEV_TYPE_ID, COLLECT_METHOD) VALUES (102, 2);
            INSERT INTO TDT_DEVICE_TYPE_INDICATOR (DEV_TYPE_ID, INDICATOR_ID, PROTOCOL, INDICATOR_GRP_ID, FORMULA)
                SELECT T.DEV_TYPE_ID, I.INDICATOR_ID, P.COLUMN1, I.INDICATOR_GRP_ID, I.FORMULA
                  FROM TDT_DEVICE_TYPE T, TDT_INDICATOR I, (VALUES (1), (7)) P
                 WHERE T.DEV_TYPE_ID IN (102, 1911) AND I.INDICATOR_GRP_ID = 7;
            INSERT INTO INV_DEVICE (DEV_ID, DEV_TYPE_ID, DEV_VERSION_ID, DEV_NAME, IP_ADDR, NE_MGR_PROC) VALUES
                (21, 102, 1, 'NE-21', '', 130), (22, 102, 1, 'NE-22', '', 131), (23, 102, 1, 'NE-23', '', 132),
                (24, 1911, 1, 'NE-24', '', 132);
            INSERT INTO INV_SNMP_PARA (DEV_ID, VERSION) SELECT DEV_ID, 1 FROM INV_DEVICE WHERE DEV_ID > 20;
            INSERT INTO PMS_RESOURCE (LOGIC_ID, RES_ID, PMS_RES_TYPE_ID, RES_NAME, NE_ID, MAIN_TYPE, TDT_NAME, MIB_INDEX)
                SELECT DEV_ID, 'NE=' || DEV_ID || ',PORT=1', 100, 'eth', DEV_ID, 6, 'Router', '1'
                  FROM INV_DEVICE WHERE DEV_ID > 20)");
    }
    static int valuesOf(int device) {
        // Device 12 is the exception, with 1 as the LOGIC_ID of its port; device 21 is counted
        // under 21.
        return storedValues(std::string(kRight) + " AND LOGIC_ID = " + std::to_string(device == kDirect ? 1 : device));
    }
    // Waits until each device has new values, for at most six periods.
    void valuesArriveFrom(std::initializer_list<int> devices) {
        // Values from earlier steps of the test don't count, so each device has to exceed its own
        // number.
        std::map<int, int> before;
        for (const int device : devices) before[device] = valuesOf(device);
        const auto areThere = [&] {
            return std::ranges::all_of(devices, [&](int device) { return valuesOf(device) > before[device]; });
        };
        // A period in which some device has no new values isn't a failure yet; after three seconds
        // the next one begins.
        for (int period = 0; period < 6; ++period) {
            nextPeriod(devices.size());
            if (eventually(areThere, 3s)) return;
        }
        // Reached after six periods in vain: names the devices that still have no new values.
        for (const int device : devices) EXPECT_GT(valuesOf(device), before[device]) << "NE " << device;
    }

    // They differ only in process number and mood. As members of the derived class they are
    // destroyed before the agent and the server.
    NeManager manager{130, agent.port()}, slow{131, agent.port(), NeManager::IsSlow},
        silent{132, agent.port(), NeManager::IsSilent};
};
INSTANTIATE_TEST_SUITE_P(Databases, ManagedDevices, testing::Values(Database::Sqlite), databaseName);

} // namespace

TEST_P(ManagedDevices, ArePolledWhileOtherManagersFail) {
    start();
    auto request = requests::creation({});
    for (const int device : {kDirect, kManaged, kSlow, kSilent, kSilentProxied})
        request.collectionList.push_back(requests::collection(1, true, device));
    EXPECT_EQ(server.ask<requests::QAsnCreateCollectionExRsp>(requests::kCreate, request).response.result, 0);
    // The devices behind the silent manager have collections too, but no values are expected of
    // them yet.
    valuesArriveFrom({kDirect, kManaged, kSlow});

    // SIGKILL leaves the collector no chance to save anything, so the next run depends on what was
    // stored before.
    end(SIGKILL);
    start();
    valuesArriveFrom({kDirect, kManaged, kSlow});

    manager.stop();
    // Brings the manager back about two seconds later, so that it is away when the period below
    // begins. The thread is joined at the end of the test, while the manager still exists.
    std::jthread startsAnew([this] {
        std::this_thread::sleep_for(2s);
        manager.start();
    });
    const int before = valuesOf(kManaged);
    nextPeriod(3);
    // No further period is started here, so the value must come from the one that began without
    // the manager.
    EXPECT_TRUE(eventually([&] { return valuesOf(kManaged) > before; })) << "the period is not lost";

    // The same process number is used again, now with answers. Device 23 must recover without a
    // restart of the collector.
    silent.stop();
    silent.setMood(NeManager::Answers);
    silent.start();
    valuesArriveFrom({kDirect, kManaged, kSlow, kSilent});
    if (!isRemoteCollector()) valuesArriveFrom({kSilentProxied}); // the PM server doesn't report proxies
    expectNothingWrong();
}

TEST_P(ManagedDevices, CanBeWatchedWhileOtherManagersFail) {
    start();
    qPMSRTP::QAsnStartRTPReq request;
    request.period = 10;
    // The devices that fail or are slow come first, where they could hold up the others.
    for (const int device : {kSilent, kSilentProxied, kSlow, kManaged, kDirect}) {
        // The device's id serves as the session's, so that a report shows which device it belongs
        // to.
        request.sessionID = device;
        request.resIndiInfoLst.assign({requests::watched(1, {1001}, 7, device)});
        EXPECT_EQ(server.ask<qPMSRTP::QAsnStartRTPRsp>(cmd::StartRTP, request).response.result, 0) << device;
    }
    std::set<int> delivered;
    // Three of the five sessions can have values. A failed check also ends the loop, which might
    // otherwise wait for them in vain.
    while (delivered.size() < 3 && !HasFailure()) {
        const ZarvoCmdMSG message = server.nextRequest();
        qPMSRTP::QAsnRTPDataRpt report;
        // Other messages to the server arrive in between and are skipped.
        if (message.header.cmdCode != cmd::RTPData || !AsnDecode(report, message.body)) continue;
        for (const auto& data : report.resDataList)
            if (!data.indiValueList.empty()) {
                EXPECT_NEAR(std::stod(data.indiValueList.front().indiValue), 1000, 100) << int(report.sessionID);
                delivered.insert(report.sessionID);
            }
    }
    // The loop ends with any three sessions; this checks that they are the right ones.
    EXPECT_EQ(delivered, (std::set<int>{kDirect, kManaged, kSlow}));
}
