/*
 * Runs the real collector program as a child process and commands it through a PM server, while
 * the tables, the log and an SNMP agent show what it has done. A test calls start() before its
 * first request and end() before it starts the program again. Two longer scenarios build on these:
 * one kills the program in the middle of commands, the other moves a device between two
 * collectors. Both take a function that sums up the state as text, and compare it with the texts
 * for "made" and "gone".
 */
#pragma once

#include "collection_requests.h"
#include "common/result_codes.h"
#include "dbgate/testing/installation.h"
#include "messages/commands.h"
#include "messages/q_nedeployment.h"
#include "outside-services/stand_ins/stand_ins.h"
#include "pm_server.h"
#include "seed_device.h"
#include "snmp/codec.h"
#include "snmp/session.h"
#include "snmp_qx_transport/qsnmpoverqx.h"
#include "zarvo_taskmgr/message_bus.h"
#include "zarvo_taskmgr/testing/child_process.h"

#include <csignal>
#include <fstream>
#include <functional>
#include <thread>

using namespace requests;

// An NE manager that forwards SNMP requests to a device. The stand-in's version uses the communities of the process's
// first installation.
inline Service exchangesSnmp(std::function<CTarget()> device) {
    // The function is called for each request and not just once, so a test can direct later
    // requests to another device.
    return {126, cmd::ExchangeSnmp, answers<qsnmpoverqx::QAsnSnmpReq>([device](const auto& asked) {
                int status = 0;
                Snmp session(status);
                Pdu pdu;
                snmp::decode(asked.message, pdu);
                const bool isSet = pdu.get_type() == Pdu::Set;
                qsnmpoverqx::QAsnSnmpRsp answer;
                // The session writes the device's answer into the same PDU, which is then encoded
                // as the response.
                answer.result = isSet ? session.set(pdu, device()) : session.get(pdu, device());
                answer.message.assign(snmp::encode({}, Pdu::Response, pdu));
                return answer;
            })};
}

// The collector's program, commanded by a PM server. The seed data's device has a bulk adapter.
class BulkCollector : public testing::TestWithParam<Database> {
protected:
    BulkCollector() {
        pollAgent(installation, agent, storedCommunity());
        installation.run(R"(
            INSERT INTO PMS_ADAPTER VALUES (100, 2, 'pm_recording_adapter');
            INSERT INTO TDT_BULK_DEV_ATTR (DEV_TYPE_ID, PROTOCOL_TYPE) VALUES (100, 3);
            UPDATE TDT_DEVICE_TYPE_INDICATOR SET PROTOCOL = 2)");
        EXPECT_EQ(std::system("echo secret | " PM_BINARY_DIR "/bin/ftp-account 127.0.0.1 pm"), 0);
    }
    // Does nothing if the test has already ended the program. Otherwise, as after a failed
    // assertion, the process would outlive the test.
    ~BulkCollector() override { end(SIGKILL); }

    void start() {
        m_process.emplace(PM_BINARY_DIR "/bin/" + std::string(program()), std::initializer_list<std::string>{});
        // Until the program is on the bus there is no answer, and while it loads it answers
        // NotInitialised. Any other result will do, even an error, since the request has an empty
        // list and is only a probe. A failed assertion leaves this function but not the test that
        // called it.
        ASSERT_TRUE(eventually([&] {
            const auto answer = server.tryToAsk<QAsnUpdateCollectionStateRsp>(kStatus, statusChange(2, {}));
            return answer && answer->response.result.asUnsigned() != rc::NotInitialised;
        }));
    }
    // Also determines the name of the log, so a fixture with another program needs to override
    // only this.
    virtual const char* program() const { return "bulk-collector"; }
    void end(int signal) {
        if (!m_process) return;
        m_process->signal(signal);
        // A killed process gives the negative signal number, so -9 for SIGKILL, whereas SIGTERM
        // must lead to an orderly exit with 0.
        EXPECT_EQ(m_process->wait(), signal == SIGTERM ? 0 : -signal);
        m_process.reset();
    }
    void create() {
        const auto created = server.ask<QAsnCreateCollectionExRsp>(kCreate, creation({collection(1)}));
        EXPECT_EQ(created.response.result.asUnsigned(), 0u) << toString(created);
        EXPECT_EQ(rows(), "1");
    }
    bool logHas(const std::string& text) const { return timesLogged(text) > 0; }
    // Counts lines, not occurrences, and reads the log from its beginning at each call. A log that
    // doesn't exist yet gives 0.
    int timesLogged(const std::string& text) const {
        std::ifstream log(installation.root / "log" / (std::string(program()) + ".0.log"));
        int lines = 0;
        for (std::string line; std::getline(log, line);) lines += line.find(text) != std::string::npos;
        return lines;
    }
    void storeCommunity() { // "public", for a device that started after the installation
        const std::string community = storedCommunity();
        installation.run("UPDATE INV_SNMP_PARA SET GET_COMMUNITY = '" + community + "', SET_COMMUNITY = '" + community +
                         "'");
    }
    // Kills the collector at different moments of a command, and repeats the command. Then `state` must return `made`
    // or `gone` for the device and the tables.
    void killAndRepeat(const std::vector<QAsnCollectionConfig>& collections, const std::function<std::string()>& state,
                       const std::string& made, const std::string& gone) {
        QAsnCreateCollectionReq all = creation({});
        QAsnDeleteCollectionReq none;
        all.collectionList.assign(collections.begin(), collections.end());
        none.collectionList.assign(collections.begin(), collections.end());
        // Sends the command without waiting for its answer, so that the kill can hit it halfway.
        // The program is running again on return, ready for the repetition.
        const auto killIn = [&](u32 command, const auto& request, int milliseconds) {
            start();
            server.tell(command, request);
            std::this_thread::sleep_for(std::chrono::milliseconds(milliseconds));
            end(SIGKILL);
            start();
        };
        // The delays in milliseconds spread the kill from soon after sending to well into the
        // command or past it. Each round ends with everything deleted, so the next one starts from
        // the same state.
        for (const int moment : {5, 10, 15, 20, 30, 50, 80}) {
            SCOPED_TRACE(moment);
            killIn(kCreate, all, moment);
            server.ask<QAsnCreateCollectionExRsp>(kCreate, all); // they may already exist
            EXPECT_EQ(state(), made);
            end(SIGTERM);
            killIn(kDelete, none, moment);
            server.ask<QAsnDeleteCollectionRsp>(kDelete, none);
            EXPECT_EQ(state(), gone);
            end(SIGTERM);
        }
    }
    // Moves the NE to another collector, back, and away again. The device and the tables must not change.
    void moveToAndFro(const std::vector<QAsnCollectionConfig>& collections, const std::function<std::string()>& state,
                      const std::string& made, const std::string& gone) {
        start();
        QAsnCreateCollectionReq all = creation({});
        QAsnDeleteCollectionReq none;
        all.collectionList.assign(collections.begin(), collections.end());
        none.collectionList.assign(collections.begin(), collections.end());
        server.ask<QAsnCreateCollectionExRsp>(kCreate, all);
        EXPECT_EQ(state(), made);

        // The number 2 becomes the process handle, by which the moves below tell the two
        // collectors apart.
        ChildProcess second(PM_BINARY_DIR "/bin/" + std::string(program()), {"-p", "2"});
        MessageBus bus({0, 0}, nullptr);
        // The NE starts at instance 0 and ends at instance 2, so the second collector owns it when
        // the first is stopped.
        for (const auto& [from, to] : {std::pair{0, 2}, {2, 0}, {0, 2}}) {
            SCOPED_TRACE(to);
            q_nedeployment::QAsnMoveNEReq move;
            move.neID = 12;
            move.dstProcID = 3012;
            move.dstProcHandle = to;
            // The request goes to the present owner, which has to give the NE away.
            const CProcID owner{3012, static_cast<u16>(from)};
            // Repeated until it succeeds, since the second collector may still be starting. An
            // answer counts only if it can be decoded and reports no error.
            EXPECT_TRUE(eventually([&] {
                q_nedeployment::QAsnMoveNERsp response;
                ZarvoCmdMSG answer;
                return bus.ask(ZarvoCmdMSG(cmd::MoveNEsOut, owner, AsnType(move).encoded()), answer,
                               std::chrono::seconds(20)) == MessageBus::Outcome::answered &&
                       AsnDecode(response, answer.body) && response.errCode == 0;
            }));
            EXPECT_TRUE(eventually([&] { return state() == made; })) << state();
        }
        end(SIGTERM); // the second one answers in its place
        // Waits for an answer of any kind; whether the deletion worked is judged by the state.
        EXPECT_TRUE(eventually([&] { return server.tryToAsk<QAsnDeleteCollectionRsp>(kDelete, none).has_value(); }));
        EXPECT_EQ(state(), gone);
        second.signal(SIGTERM);
        EXPECT_EQ(second.wait(), 0);
    }
    // Counts the rows of all instances, because PROC_HANDLE isn't in the condition. A move from
    // one collector to another therefore leaves the number as it is.
    std::string rows() { return installation.value("SELECT COUNT(*) FROM PMS_COLLECTION WHERE PROC_ID = 3012"); }

    TestInstallation installation{GetParam()};
    SnmpAgent agent;
    PmServer server{{3012, 0}};

private:
    std::optional<ChildProcess> m_process;
};
