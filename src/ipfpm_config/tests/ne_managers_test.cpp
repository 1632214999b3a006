// Devices that are reached through NE managers, while these are silent or are restarted.
#include "common/result_codes.h"
#include "ipfpm_config/records.h"
#include "messages/commands.h"
#include "messages/qpmsoam.h"
#include "running_configurator.h"

#include <gmock/gmock.h>

#include <atomic>
#include <future>

using namespace qPMSOAM;
using std::chrono::steady_clock;

namespace {

// Has to equal the NE_MGR_PROC of NE 11 in the inventory below, or requests for that NE would not
// reach this manager.
constexpr u16 kManager = 150;

// NE 11 is reached through its manager, NE 12 directly.
class NeManagers : public testing::Test {
protected:
    // Both device types get the same table 20 for creating a TLP, so one command can hold both NEs
    // and their results differ just by the way they are reached. The manager is started last, when
    // the inventory is complete.
    NeManagers() {
        configurator.installation.run(R"(
            INSERT INTO INV_DEVICE (DEV_ID, DEV_TYPE_ID, DETAIL_VERSION, DEV_NAME, IP_ADDR, NE_MGR_PROC)
                VALUES (11, 102, 'V1.0', 'behind its manager', '127.0.0.1', 150);
            INSERT INTO INV_SNMP_PARA (DEV_ID, VERSION, PORT, TIMEOUT, RETRIES, SET_COMMUNITY, GET_COMMUNITY)
                SELECT 11, VERSION, PORT, TIMEOUT, RETRIES, SET_COMMUNITY, GET_COMMUNITY FROM INV_SNMP_PARA;
            INSERT INTO INV_OBJECT (OBJ_CLASS, RES_ID, DEV_ID, ATTRIBUTES) VALUES
                ('FixedNetworkLTP', 'NE=11,PORT=1', 11, '{"name": "eth0", "neNativeId": "NE=11", "portIndex": 1}');
            INSERT INTO TDT_SNMP_TYPE (DEV_TYPE_ID, COLLECT_METHOD) VALUES (102, 2);
            INSERT INTO TDT_IPFPM_BASE_CONFIG_ADAPT
                (DEV_TYPE_ID, ROLE, OPERATION_TYPE, SCENE, OS_VERSION, MIB_TABLE_ID) VALUES
                (100, 3, 1, -1, '.*', 20), (102, 3, 1, -1, '.*', 20);
            INSERT INTO TDT_IPFPM_SLA_PARAM (MibTableID, AttrID, AttrRole, DataType, OID, AttrKey) VALUES
                (20, 1, 2, 2, '1.3.6.1.4.1.32473.5.25.316.2.1.5.1.1', 'zxIpfpmDcpTlpId'),
                (20, 2, 1, 2, '1.3.6.1.4.1.32473.5.25.316.2.1.5.1.2', 'zxIpfpmDcpTlpIfIndex');
        )");
        startManager();
    }

    // Takes the handlers of process 126 and offers them under the number of this manager, each
    // wrapped so that a test can make it silent. Also used to start the manager again after a
    // reset.
    void startManager() {
        std::vector<Service> services;
        for (const Service& service : outsideServices())
            if (service.process == 126) // like any other manager
                services.push_back(
                    {kManager, service.cmdCode,
                     [this, answer = service.handler](const CmdMSG& request) -> std::optional<std::string> {
                         // Exchanges with a device are counted even if their answer is then lost,
                         // so a test can see that one has arrived. A silent manager answers
                         // nothing, while one that loses exchanges still answers the other
                         // commands.
                         const bool isForDevice = request.header.cmdCode == cmd::ExchangeSnmp;
                         if (isForDevice) ++exchanges;
                         const bool isLost = isSilent || (isForDevice && losesExchanges);
                         return isLost ? std::nullopt : answer(request);
                     }});
        manager.emplace(services);
    }

    // Creates TLP 3 on port 1 of each NE. The NE id also serves as the sequence number, which is
    // why the results can be keyed by it.
    std::map<int, u32> configure(std::initializer_list<int> neIds) { // codes by NE
        QAsnConfigIPFPMReq request;
        for (const int neId : neIds) {
            QAsnIPFPMOperatorItem tlp{.iRole = int{kTlp}, .iOperationType = int{kCreate}};
            tlp.paramItemLst = {
                {{{}, "zxIpfpmDcpTlpId", "3"}, {{}, "zxIpfpmDcpTlpIfIndex", "NE=" + std::to_string(neId) + ",PORT=1"}}};
            request.configIPFPMReqItemLst.push_back({{}, neId, neId, {{tlp}}});
        }
        std::map<int, u32> codes;
        for (const auto& item : configurator.ask<QAsnConfigIPFPMRsp>(cmd::ConfigureIPFPM, request).resultList)
            codes[item.iSeq] = item.errMsg.errorCode.asUnsigned();
        return codes;
    }

    RunningConfigurator configurator;
    // Atomic because the tests change and read these while commands are running and the handlers
    // use them.
    std::atomic<bool> isSilent = false, losesExchanges = false;
    std::atomic<int> exchanges = 0;
    // Declared last and so destroyed first, since its handlers use the members above.
    std::optional<StandIns> manager;
};

} // namespace

TEST_F(NeManagers, SilentOnesDontDelayOtherDevices) {
    using Codes = std::map<int, u32>;
    EXPECT_EQ(configure({11, 12}), (Codes{{11, 0}, {12, 0}}));
    // Taken after a successful command, so it includes the exchanges of NE 11. It must not grow
    // while the manager is silent.
    const int before = exchanges;
    isSilent = true;
    std::vector<std::future<Codes>> commands; // as many as there are threads for them
    for (int i = 0; i < 3; ++i)
        commands.push_back(std::async(std::launch::async, [this] { return configure({11, 12}); }));
    // The failure stays with NE 11: in the same command NE 12 is still configured.
    for (auto& command : commands) EXPECT_EQ(command.get(), (Codes{{11, rc::InvalidDeviceId}, {12, 0}}));
    EXPECT_EQ(exchanges, before) << "nothing is written through a silent manager";

    // This command comes after the others have already waited for the manager, so it must not wait
    // as long again.
    const auto asked = steady_clock::now();
    EXPECT_EQ(configure({11, 12}), (Codes{{11, rc::InvalidDeviceId}, {12, 0}}));
    EXPECT_LT(steady_clock::now() - asked, 20s) << "the process knows that the manager is silent";
    isSilent = false;
    // Repeated because the process may need some time to notice that the manager answers again.
    EXPECT_TRUE(eventually([&] { return configure({11}) == Codes{{11, 0}}; }));
}

TEST_F(NeManagers, RestartedOnesDontBlockCommands) {
    losesExchanges = true;
    const auto asked = steady_clock::now();
    auto command = std::async(std::launch::async, [this] { return configure({11}).at(11); });
    // From here on the command waits for an answer that won't come. Without this wait the manager
    // could be gone before the exchange was sent, which would be another case.
    ASSERT_TRUE(eventually([&] { return exchanges > 0; }));
    manager.reset();
    // Switched off before the new manager starts, so that it answers everything. The waiting
    // command must still fail by itself, as its exchange went to the previous one.
    losesExchanges = false;
    startManager();
    EXPECT_EQ(command.get(), rc::TlpFailed);
    EXPECT_LT(steady_clock::now() - asked, 30s);
    EXPECT_EQ(configure({11}).at(11), 0u);
}
