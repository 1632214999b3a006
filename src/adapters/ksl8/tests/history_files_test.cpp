// Statistics files that the device, its NE manager or the proxy collector uploads on request.
#include "k8_fixture.h"

#include "adapters/ksl8/file_requests.h"
#include "adapters/ksl8/history_files.h"
#include "files/testing/file_server.h"
#include "messages/commands.h"
#include "messages/pmsproxyasn.h"
#include "messages/qpmsservercollector.h"
#include "outside-services/stand_ins/stand_ins.h"
#include "snmp/testing/agent.h"
#include "zarvo_sdk/testing/eventually.h"

#include <thread>

using namespace ksl8;
namespace mib = bulk_statistics;

namespace {

// Adds an FTP server to the fixture, with the directory that it serves, and helpers that wait for
// changes on the device or for files in that directory.
class HistoryFiles : public K8 {
protected:
    HistoryFiles() {
        installation.run("UPDATE TDT_BULK_DEV_ATTR SET TRANSFER_INTERVAL = 0"); // no upload without a request
        std::filesystem::create_directory(home);
        // The link points to its own directory, so a path through ftproot reaches the same files
        // as one directly below home.
        std::filesystem::create_directory_symlink(".", home / "ftproot");
    }
    // Returns a task for port 1 in group 7 that uploads to this computer. The password is given as
    // plain text and encrypted here, so a test can also pass a wrong one.
    std::shared_ptr<stCollectionTask> uploadingTask(const std::string& password, u32 protocol, u16 port) {
        auto made = task(7, 1, 1);
        made->oXFtpConfig = {.strBaseDir = home.string() + '/',
                             .strServerIP = "127.0.0.1",
                             .strUserName = ftp.user,
                             .nProtocolType = protocol,
                             .nPort = port,
                             .varUpdateTime = refl::CDateTime::Now()};
        ZARVOAESCipher::encryptEx(password, made->oXFtpConfig.strPassword);
        return made;
    }
    // Looks every 100 ms: the default of 600 waits is about a minute, while arrived(5) takes half
    // a second and serves to show that nothing comes. Files aren't ordered, so a test must delete
    // older ones before it waits for another.
    std::string arrived(int waits = 600) const { // the first file, or ""
        for (int i = 0; i < waits; ++i) {
            // The directory may not exist before the first upload. With an error code the iterator
            // is then at its end instead of throwing, and the loop goes on waiting.
            std::error_code error;
            for (const auto& entry : std::filesystem::directory_iterator(home / "Bulk_Stat/KSL/12", error))
                return entry.path().filename();
            std::this_thread::sleep_for(std::chrono::milliseconds(100));
        }
        return "";
    }
    // Only tests the first row of the column. While the device has no row, it counts as not ready.
    template <class IsWanted> static void waitForValue(std::string_view object, const IsWanted& isWanted) {
        EXPECT_TRUE(eventually([&] {
            const auto values = column(object); // on the device
            return !values.empty() && isWanted(values.front().get_printable_value());
        })) << object;
    }
    static void waitForFile() {
        waitForValue(mib::zxPMCurrentFileIndex, [](const std::string& index) { return index != "0"; });
    }

    // Must be declared before ftp, which is initialized with it.
    const std::filesystem::path home = installation.root / "home";
    const FileServer ftp{"ftp", installation.root / "ftpd", home};
};

} // namespace

// The device gets a wrong password, then the right one, and finally an SFTP server that ends
// during the upload. After each failure, a new request must still bring a file.
TEST_F(HistoryFiles, AreUploadedByDevices) {
    auto sftp = std::make_unique<FileServer>("sftp", installation.root / "sshd", home);
    // Its port is kept because the device is started with it, so the server that replaces this one
    // must listen there too.
    const u16 sftpPort = sftp->port;
    const ManagedDevice device(installation,
                               "--period 1 --ports " + std::to_string(ftp.port) + ',' + std::to_string(sftpPort));
    CKSLGetHisFile fetcher(*tasks, 2);
    const auto fetch = [&](const CollectTaskPtr& task) { fetcher.addMsgToQueue({{task}}); };

    const auto refused = uploadingTask("wrong", 1, ftp.port);
    // Applying the task succeeds even with the wrong password; it matters when a file is to be
    // uploaded.
    ASSERT_EQ(adapter->ApplyConfigOnDevice({refused}, errors), rc::Ok);
    waitForFile();
    fetch(refused);
    EXPECT_EQ(arrived(15), "");
    // This task is not applied first, so the request itself must bring the new password to the
    // device.
    fetch(uploadingTask(ftp.password, 1, ftp.port));
    EXPECT_TRUE(arrived().starts_with(std::string(kTask) + '_')) << "the device has the new password";

    // The server ends during an upload, and is replaced by another one.
    sftp->signal(SIGSTOP);
    const auto bySftp = uploadingTask(ftp.password, 3, sftpPort);
    fetch(bySftp);
    waitForValue(mib::kServerProtocol.oid, [](const std::string& protocol) { return protocol == "3"; });
    // The device has the SFTP settings by now. This gives it time to begin an upload to the
    // stopped server.
    std::this_thread::sleep_for(std::chrono::milliseconds(500));
    for (const auto& file : std::filesystem::directory_iterator(home / "Bulk_Stat/KSL/12"))
        std::filesystem::remove(file); // these were uploaded by FTP
    // SIGKILL also ends a stopped process, whereas SIGTERM would remain pending until it
    // continues.
    sftp->signal(SIGKILL);
    sftp.reset();
    // If nothing has arrived by now, the file found below is due to the second request.
    EXPECT_EQ(arrived(5), "");
    sftp = std::make_unique<FileServer>("sftp", installation.root / "sshd", home, sftpPort);
    fetch(bySftp);
    EXPECT_TRUE(arrived().starts_with(std::string(kTask) + '_'));
}

// If the device is behind the NE channel, others upload the files. The device returns their names, which must not be
// paths.
TEST_F(HistoryFiles, AreUploadedByNeManagersAndProxies) {
    installation.run(R"(
        INSERT INTO TDT_DEVICE_TYPE (DEV_TYPE_ID, DEV_TYPE_NAME, TDT_NAME) VALUES (1911, 'behind a proxy', 'Router');
        INSERT INTO TDT_SNMP_TYPE (DEV_TYPE_ID, COLLECT_METHOD) VALUES (100, 2))");
    SnmpAgent agent;
    std::string community;
    ZARVOAESCipher::encryptEx("public", community);
    installation.run("UPDATE INV_SNMP_PARA SET GET_COMMUNITY = '" + community +
                     "', PORT = " + std::to_string(agent.port()));
    // The services' answers add to the list of requests while the test reads it, so both sides
    // take this lock.
    std::mutex lock;
    std::vector<std::string> asked;
    const auto note = [&](const std::string& request) {
        const std::lock_guard guard(lock);
        asked.push_back(request);
    };
    auto services = outsideServices();
    services.push_back(
        {126, cmd::GetBulkFile,
         answers<qPMSServerCollector::QAsnGetBulkFileReq>([&](const qPMSServerCollector::QAsnGetBulkFileReq& request) {
             note(request.filePath.text() + " < " + request.fileName.text());
             return qPMSServerCollector::QAsnGetBulkFileRsp{};
         })});
    services.push_back({3013, cmd::TransferFile,
                        answers<PMSProxyAsn::AsnFileTransferReq>([&](const PMSProxyAsn::AsnFileTransferReq& request) {
                            note(request.strTargetFile.text() + " < " + request.strSourceFile.text());
                            return PMSProxyAsn::AsnFileTransferRsp{.iSequence = request.iSequence};
                        })});
    const StandIns outside(services);

    const std::string row = CPMSCommonFunctions::EncodeAscii(kTask);
    const CollectTaskPtr wanted = uploadingTask("any", 1, 21);
    stK8DevInfoKey key;
    // Records the task in memory under its key without applying it, as this test only needs the
    // device to answer reads.
    ASSERT_EQ(tasks->keyOf(*wanted, key), rc::Ok);
    tasks->UpdtTaskInfo(key, kTask);
    agent.put({Oid(std::string(mib::zxPMCurrentFileIndex) + '.' + row), Gauge32{3}});
    // The base directory already ends with a slash, hence the double one.
    const std::string folder = home.string() + "//Bulk_Stat/KSL/12";
    // Offers a file under this name and returns what the services were asked for. The task is
    // passed twice, so a single entry shows that the file was requested once for both. The list is
    // emptied for the next call.
    const auto bring = [&](const std::string& name) {
        agent.put({Oid(std::string(mib::kFileName) + '.' + row + ".3"), name});
        std::vector<CollectTaskPtr> ofDevice{wanted, wanted};
        std::vector<mib::StFile> files;
        EXPECT_EQ(getFilesFromDevice(*tasks, ofDevice, files), rc::Ok);
        EXPECT_EQ(files.size(), ofDevice.size());
        const std::lock_guard guard(lock);
        return std::exchange(asked, {});
    };
    for (const bool isProxy : {false, true}) {
        if (isProxy) installation.run("UPDATE INV_DEVICE SET DEV_TYPE_ID = 1911");
        // The remembered record still has the former type and must be read again.
        CDeviceInfoMgr::getInstance()->deleteDeviceInfo(12);
        EXPECT_EQ(ManagedDevice::record()->bIsProxyCollector, isProxy);
        // The NE manager is given a folder as the target, the proxy the full path of the file.
        EXPECT_EQ(bring("A_0.txt"), std::vector{folder + (isProxy ? "/A_0.txt < A_0.txt" : " < A_0.txt")});
        // Names that contain a path, refer to a directory or are empty must not lead to a request.
        for (const char* name : {"../../../bin/sh", "/etc/passwd", "..", ""}) EXPECT_TRUE(bring(name).empty()) << name;
    }
    CDeviceInfoMgr::getInstance()->deleteDeviceInfo(12);
}
