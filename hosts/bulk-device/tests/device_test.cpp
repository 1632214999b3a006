// Requests to the device, as the adapters send them, with real file servers.
#include "adapter_registry/CDevTable.h"
#include "adapters/bulk_file/bulk_file_mib.h"
#include "adapters/bulk_statistics/bulk_statistics_mib.h"
#include "dbgate/testing/installation.h"
#include "device_info/polling/device_mgmt.h"
#include "device_info/snmp_target.h"
#include "files/testing/file_server.h"
#include "pm_common/texts.h"
#include "snmp/message.h"
#include "zarvo_cipher/zarvo_cipher.h"
#include "zarvo_sdk/testing/free_port.h"
#include "zarvo_taskmgr/testing/child_process.h"

#include <fstream>

#include <arpa/inet.h>

using namespace bulk_file;

namespace {

// A loopback address of the device's own: its agent listens here, and TrapReceiver::next() expects
// traps to come from here.
constexpr const char* kAddress = "127.0.0.21";

// Receives the device's traps on a loopback UDP port. The address is bound with port 0, so the
// system picks a free one, and getsockname() then reads it back for the device's --trap option.
class TrapReceiver {
public:
    TrapReceiver() : m_socket(::socket(AF_INET, SOCK_DGRAM, 0)) {
        sockaddr_in address{.sin_family = AF_INET, .sin_addr = {htonl(INADDR_LOOPBACK)}};
        socklen_t size = sizeof address;
        ::bind(m_socket, reinterpret_cast<sockaddr*>(&address), size);
        ::getsockname(m_socket, reinterpret_cast<sockaddr*>(&address), &size);
        port = std::to_string(ntohs(address.sin_port));
        // A missing trap makes next() return "none" after 10 seconds, so the test fails instead of
        // hanging.
        const timeval wait{10, 0};
        ::setsockopt(m_socket, SOL_SOCKET, SO_RCVTIMEO, &wait, sizeof wait);
    }
    ~TrapReceiver() { ::close(m_socket); }
    // A copy would close the same socket a second time.
    TrapReceiver(const TrapReceiver&) = delete;
    TrapReceiver& operator=(const TrapReceiver&) = delete;

    // The last four values: "<row> <client file> <destination> <state>".
    std::string next() const {
        char message[2000];
        sockaddr_in from{};
        socklen_t size = sizeof from;
        const auto length = ::recvfrom(m_socket, message, sizeof message, 0, reinterpret_cast<sockaddr*>(&from), &size);
        SnmpMessage trap;
        if (length <= 0 || trap.load({message, static_cast<std::size_t>(length)}) != 0) return "none";
        EXPECT_EQ(::inet_ntoa(from.sin_addr), std::string(kAddress));
        Pdu pdu;
        OctetStr community, engineId, user;
        snmp_version version;
        EXPECT_EQ(trap.is_v3_msg() ? trap.unloadv3(pdu, engineId, user) : trap.unload(pdu, community, version), 0);
        const int count = pdu.get_vb_count();
        // report() in the device adds one binding to SNMPv3 traps.
        EXPECT_EQ(count, trap.is_v3_msg() ? 8 : 7);
        std::string text;
        // Counting from the end skips that difference, so the tests can compare the same text for
        // every version. "1 version2|63,53 by-sftp 2" would be row 1 and a successful upload; a
        // failed one ends in 3, and row 0 means that the device uploaded by itself.
        for (int i = count - 4; i < count; ++i)
            text += pdu.get_vb(i).get_printable_value() + (i < count - 1 ? " " : "");
        return text;
    }

    std::string port;

private:
    const int m_socket;
};

// The device record takes communities and passwords in enciphered form, while the command line of
// the device gets them in plain text.
std::string enciphered(const std::string& text) {
    std::string stored;
    ZARVOAESCipher::encryptEx(text, stored);
    return stored;
}

// Runs the real bulk-device program against real FTP and SFTP servers and talks to it over SNMP.
// The order of the members matters: the servers use folders of the installation, and the process
// is declared after the servers and the trap receiver, so it is destroyed before them.
class BulkDevice : public testing::Test {
protected:
    // Options as on the command line.
    void start(const std::string& options = "") {
        // The device reads the password of its --account from standard input, so the command below
        // redirects this file to it.
        std::ofstream(installation.root / "password") << ftp.password << '\n';
        port = freePort(SOCK_DGRAM);
        // With exec, the program replaces the shell, so signals that a test sends reach the device
        // itself. A period of 1 second keeps the waits for files of running tasks short.
        const std::string command = std::string("exec " PM_BINARY_DIR "/bin/bulk-device --listen ") + kAddress + ':' +
                                    std::to_string(port) + " --ports " + std::to_string(ftp.port) + ',' +
                                    std::to_string(sftp.port) + " --account " + ftp.user +
                                    "@127.0.0.1 --trap 127.0.0.1:" + traps.port + " --period 1 " + options + " < " +
                                    (installation.root / "password").string();
        process.emplace("/bin/sh", std::initializer_list<std::string>{"-c", command});
        // The device prints this line after it has started its agent, so requests sent from here
        // on find it.
        ASSERT_EQ(process->readLine(), "ready");
    }
    // A busy machine may respond late, so requests are repeated for a while.
    DevicePtr device(int version = version2c, u16 retries = 30) const {
        auto device = std::make_shared<StDeviceInfo>();
        device->ulDevId = 12;
        stDevSNMPPara& para = device->stSnmpPara;
        para = {.id = 12, .iVersion = version, .iPortNum = port, .usTimeout = 1, .usRetries = retries};
        para.strGetCommunity = enciphered("public");
        para.strSetCommunity = enciphered("private");
        para.strUserName = "operator";
        para.usAuthProtocal = 3; // SHA-1
        para.usPrivProto = 4;    // AES-128
        // Both passwords are the same because the device's --user option takes one password for
        // authentication and privacy. It has to match the one that a test passes to start().
        para.strAuthPwd = para.strPrivPwd = enciphered("open Sesame");
        device->pTarget = std::make_shared<const SnmpTarget>(makeSnmpTarget(para, kAddress));
        return device;
    }
    // A row as an adapter writes it.
    static u32 addTask(CDevTable& table, int row, int mainType) {
        const std::string index = std::to_string(row);
        table.addToVBList(zxBulkFileTaskName, index, OctetStr("D12_G15_I" + std::to_string(mainType)));
        // The status createAndGo creates the row together with the cells that are added before and
        // after it; nothing is sent before write().
        table.addToVBList(zxBulkFileRowStatus, index, std::int32_t(kCreateAndGo));
        table.addToVBList(zxBulkFileResMainType, index, std::int32_t(mainType));
        table.addToVBList(zxBulkFileResSubType, index, std::int32_t(3));
        table.addToVBList(zxBulkFileCapItems, index, OctetStr("\x80\x40"));
        return table.write();
    }
    // A failed read returns its error code in place of the value. The tests therefore check that
    // an object is gone by expecting anything but its former value.
    static int read(CDevTable& table, std::string_view oid) {
        int value = 0;
        const int result = table.read(oid, value);
        return result == 0 ? value : result;
    }

    TestInstallation installation;
    const FileServer ftp{"ftp", installation.root / "ftpd", installation.root / "ftp"};
    // Shares its root folder with the FTP server, so the tests look for files of both protocols
    // below "ftp".
    const FileServer sftp{"sftp", installation.root / "sshd", installation.root / "ftp"};
    const TrapReceiver traps;
    u16 port = 0;
    // Empty until start(), because each test chooses its own options.
    std::optional<ChildProcess> process;
    int status = 0;
    // Constructed with `status`, which therefore has to be declared before it.
    PPSnmp session{status};
};

} // namespace

// Goes through creating, reading, refusing and deleting rows once per SNMP version, on the same
// running device. Each pass must leave the table empty, since the next one expects 1 as the first
// free index. With --rows 2, two tasks fill the table and the next index becomes -1.
TEST_F(BulkDevice, StoresTasksWithEverySnmpVersion) {
    start("--user operator 'open Sesame' --rows 2 --refuse " + std::string(zxBulkFileStartTime));
    for (const int version : {version1, version2c, version3}) {
        const DevicePtr record = device(version);
        ASSERT_EQ(CPMSnmpDeviceMgmt::getInstance()->handleV3Registration(record.get()), rc::Ok);
        CDevTable table(session, record);
        EXPECT_EQ(read(table, zxBulkFileTableNextIndex), 1) << version;
        EXPECT_EQ(addTask(table, 1, 6), rc::Ok);
        EXPECT_NE(addTask(table, 1, 7), rc::Ok) << "the row exists";
        EXPECT_NE(addTask(table, 2, 6), rc::Ok) << "the resources have a row";
        EXPECT_EQ(read(table, zxBulkFileTableNextIndex), 2);
        EXPECT_EQ(read(table, std::string(zxBulkFileResMainType) + ".1"), 6);
        EXPECT_EQ(addTask(table, 2, 7), rc::Ok);
        EXPECT_EQ(read(table, zxBulkFileTableNextIndex), -1) << "full";
        EXPECT_EQ(read(table, zxBulkFileTableTaskCount), 2);

        // The start time is the object that --refuse names above, so this SET has to fail although
        // the row exists.
        table.addToVBList(zxBulkFileStartTime, "1", OctetStr("12:00"));
        EXPECT_NE(table.write(), rc::Ok);
        EXPECT_EQ(table.updateStatus(zxBulkFileTaskStatus, 1, 2), rc::Ok);
        // Because of --user, traps are SNMPv3 in every pass, whatever version the requests have,
        // so one pass is enough to check them.
        if (version == version3) {
            EXPECT_TRUE(traps.next().starts_with("0 version2|1/1 "));
        }
        EXPECT_NE(table.updateStatus(zxBulkFileTaskStatus, 3, 2), rc::Ok) << "no such row";
        // Empties the table for the next pass.
        for (const int row : {1, 2}) EXPECT_EQ(table.updateStatus(zxBulkFileRowStatus, row, kDestroy), rc::Ok);
        EXPECT_NE(read(table, std::string(zxBulkFileResMainType) + ".1"), 6);
        EXPECT_EQ(read(table, zxBulkFileTableTaskCount), 0);
    }
    // A stopped process keeps its port open but does not answer, so the request runs into a
    // timeout. One retry instead of 30 keeps this short.
    process->signal(SIGSTOP);
    CDevTable table(session, device(version2c, 1));
    EXPECT_EQ(read(table, zxBulkFileTableTaskCount), snmp::Timeout);
    // The process has to run again before it can handle SIGTERM. Exit code 0 then shows that its
    // main loop ended normally.
    process->signal(SIGCONT);
    process->signal(SIGTERM);
    EXPECT_EQ(process->wait(), 0);
}

TEST_F(BulkDevice, UploadsFiles) {
    // remotePath() puts destinations of the form "version2|bulk_statistics|..." in this folder,
    // which is created here before the device uploads to it.
    std::filesystem::create_directory(installation.root / "ftp/bulk_statistics");
    start();
    CDevTable table(session, device());
    // Requests an upload as a manager does: it asks the device for a free row, fills and creates
    // it, and waits for the trap. The row numbers in the expected traps, 1 to 3, come from that
    // first step.
    const auto ask = [&](int protocol, const std::string& password, const std::string& destination) {
        const std::string row = std::to_string(read(table, zxFtpClientNextIndex));
        table.addToVBList(zxFtpClientProtocol, row, std::int32_t(protocol));
        table.addToVBList(zxFtpClientOperation, row, std::int32_t(1));
        table.addToVBList(zxFtpClientLocalFile, row, OctetStr("version2|63,53"));
        table.addToVBList(zxFtpClientRemoteFile, row, destination);
        table.addToVBList(zxFtpClientServerAddress, row, IpAddress("127.0.0.1"));
        table.addToVBList(zxFtpClientUserName, row, ftp.user);
        table.addToVBList(zxFtpClientPassword, row, password);
        table.addToVBList(zxFtpClientRowStatus, row, std::int32_t(kCreateAndGo));
        EXPECT_EQ(table.write(), rc::Ok);
        return traps.next();
    };
    // The trap repeats the destination as requested, while the file has the name that remotePath()
    // makes of it: the folder is split off, and the other separators become underscores.
    EXPECT_EQ(ask(1, ftp.password, "version2|bulk_statistics|12|231200|6/3"),
              "1 version2|63,53 version2|bulk_statistics|12|231200|6/3 2");
    EXPECT_TRUE(std::filesystem::exists(installation.root / "ftp/bulk_statistics/version2_12_231200_6_3"));
    // This destination has no separator, so it is used as it is and the file is in the root
    // folder.
    EXPECT_EQ(ask(3, sftp.password, "by-sftp"), "2 version2|63,53 by-sftp 2");
    EXPECT_TRUE(std::filesystem::exists(installation.root / "ftp/by-sftp"));
    // The SET itself succeeds even with a wrong password; the failure shows only as state 3 in the
    // trap.
    EXPECT_EQ(ask(1, "wrong", "nothing"), "3 version2|63,53 nothing 3");

    // A running task uploads on its own.
    EXPECT_EQ(addTask(table, 1, 6), rc::Ok);
    EXPECT_EQ(table.updateStatus(zxBulkFileTaskStatus, 1, 2), rc::Ok);
    // The task keeps running, so one trap follows for each of its periods. Both have row 0, and
    // the directory number rises from 1 to 2 while the row of the task stays 1.
    const std::string first = traps.next(), second = traps.next();
    EXPECT_TRUE(first.starts_with("0 version2|1/1 version2|bulk_statistics|12|") && first.ends_with("|1/1 2")) << first;
    EXPECT_TRUE(second.starts_with("0 version2|2/1 ")) << "the next directory: " << second;
}

// Named tasks are created, write and upload files, and are deleted with everything that belongs to them.
TEST_F(BulkDevice, StoresNamedTasks) {
    namespace mib = bulk_statistics;
    using CPMSCommonFunctions::EncodeAscii;
    std::filesystem::create_directory(installation.root / "history");
    start("--history " + (installation.root / "history").string());
    CDevTable table(session, device());
    // The index of a resource is that of its task followed by three numbers, of which the first,
    // 22, is read back below as the instance type.
    const std::string task = EncodeAscii("n12_g15"), resource = task + ".22.1.42", server = EncodeAscii("PMS_127001");
    // Writes a single cell. Rows that need several cells at creation are collected with
    // addToVBList() instead.
    const auto write = [&](const MibObject& column, const std::string& index, auto value) {
        table.addToVBList(column, index, value);
        return table.write();
    };
    // In the row status columns, 4 is createAndGo and 6 is destroy.
    EXPECT_NE(write(mib::kResourceRowStatus, resource, std::int32_t(4)), rc::Ok) << "no such task";
    EXPECT_EQ(table.updateStatus("1.3.6.1.4.1.32473.5.25.190.1.1", 0, 1), rc::Ok);

    table.addToVBList(mib::kServerAddress, server, OctetStr("127.0.0.1"));
    table.addToVBList(mib::kServerUser, server, ftp.user);
    table.addToVBList(mib::kServerPassword, server, ftp.password);
    table.addToVBList(mib::kServerProtocol, server, std::int32_t(1));
    table.addToVBList(mib::kServerRowStatus, server, std::int32_t(4));
    EXPECT_EQ(table.write(), rc::Ok);
    EXPECT_EQ(write(mib::kUploadRowStatus, server, std::int32_t(4)), rc::Ok);

    // The second pass repeats the same creation, which has to fail because the row exists by then.
    for (const bool isFirst : {true, false}) {
        table.addToVBList(mib::kTaskTransfer, task, std::int32_t(2));
        table.addToVBList(mib::kTaskGranularity, task, std::int32_t(15));
        table.addToVBList(mib::kTaskRowStatus, task, std::int32_t(4));
        EXPECT_EQ(table.write() == rc::Ok, isFirst);
    }
    EXPECT_EQ(write(mib::kResourceRowStatus, resource, std::int32_t(4)), rc::Ok);
    EXPECT_EQ(read(table, std::string(mib::zxPMStatisticsTaskInstanceType) + '.' + resource), 22);

    // The transfer period of 2 written above makes file 2 the first one to be uploaded; file 1 is
    // written but stays on the device.
    EXPECT_EQ(traps.next(), "0 n12_g15_2 n12_g15_2 2") << "every second period";
    EXPECT_TRUE(std::filesystem::exists(installation.root / "ftp/n12_g15_2"));
    EXPECT_TRUE(std::filesystem::exists(installation.root / "history/A_1.txt"));
    // At least 2, not exactly 2, because the running task goes on writing a file every second.
    EXPECT_GE(read(table, std::string(mib::zxPMCurrentFileIndex) + '.' + task), 2);
    // Asks for file 1, which was left out above, by task name and number. Its upload does not wait
    // for the end of a transfer period.
    EXPECT_EQ(write(mib::kFileList, server, OctetStr("n12_g15:1")), rc::Ok);
    EXPECT_EQ(traps.next(), "0 n12_g15_1 n12_g15_1 2") << "at once";

    // Deleting the task also deletes its resource row, so reading that row and deleting it again
    // both fail.
    EXPECT_EQ(write(mib::kTaskRowStatus, task, std::int32_t(6)), rc::Ok);
    EXPECT_NE(read(table, std::string(mib::zxPMStatisticsTaskInstanceType) + '.' + resource), 22);
    EXPECT_NE(write(mib::kResourceRowStatus, resource, std::int32_t(6)), rc::Ok);
}
