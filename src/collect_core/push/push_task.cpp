#include "collect_core/push/push_task.h"
#include "collect_core/push/ftp_account.h"
#include "common/result_codes.h"
#include "loggers/cmd_info_logger.h"
#include "messages/asnrcgetsyncdata.h"
#include "messages/commands.h"
#include "pm_common/failure.h"
#include "pm_common/files.h"
#include "pm_common/loaded.h"
#include "pm_common/locked_file.h"
#include "pm_common/messages.h"
#include "pm_common/setting.h"
#include "pm_common/times.h"
#include "tracelog/tracelog.h"
#include <algorithm>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <vector>

namespace fs = std::filesystem;
using namespace std::chrono_literals;

namespace {

struct DeliveredFile {
    fs::path source;
    off_t size = 0;
};

bool isSame(const fs::path& a, const fs::path& b) { // the same file, or a copy on another file system
    if (fs::equivalent(a, b)) return true;
    using Bytes = std::istreambuf_iterator<char>;
    std::ifstream first(a, std::ios::binary), second(b, std::ios::binary);
    return fs::file_size(a) == fs::file_size(b) && std::equal(Bytes(first), Bytes(), Bytes(second));
}

// An earlier push may have left a file of the same name that has not been fetched yet.
fs::path freePlace(const fs::path& wanted, const fs::path& source) {
    fs::path place = wanted;
    for (int number = 2; fs::exists(place) && !isSame(place, source); ++number)
        place.replace_filename(wanted.stem().string() + "_" + std::to_string(number) + wanted.extension().string());
    return place;
}

void putFile(const fs::path& source, const fs::path& folder) {
    const fs::path place = freePlace(folder / source.filename(), source);
    if (fs::exists(place)) return; // it was announced, but there was no answer
    std::error_code error;
    fs::create_hard_link(source, place, error);
    if (!error) return;
    const fs::path arriving = place.string() + ".part"; // on another file system
    fs::remove(arriving);                               // it may be a link created with this account
    fs::copy_file(source, arriving);
    fs::rename(arriving, place);
}

std::vector<DeliveredFile> deliver(const StPushFiles& files, const OpenFolder& folder) {
    std::vector<DeliveredFile> delivered;
    for (const std::string& name : files.setFileName) {
        const fs::path source = fs::path(files.strFolder) / name;
        const LockedFile file(source, O_RDONLY);
        if (!file) continue; // already removed by an earlier push
        putFile(source, folder.path());
        delivered.push_back({source, off_t(fs::file_size(source))});
    }
    return delivered;
}

// Files that have grown in the meantime are kept until their next push.
void remove(const std::vector<DeliveredFile>& delivered, const std::string& folder) {
    for (const auto& [source, size] : delivered)
        if (const LockedFile file(source, O_RDONLY); file && off_t(fs::file_size(source)) == size) fs::remove(source);
    std::error_code notEmpty;
    fs::remove(folder, notEmpty);
}

// Notifies the data synchronisation, which answers when it has fetched the files.
Result notifyFileTransfer(const StPushFiles& files, const std::string& remotePath) {
    constexpr u16 DATA_SYNCHRONISATION = 3014;
    const ASNRCGetSyncData::AsnPMDataTransferInfo info = {
        {}, remotePath, files.ulIndiGroupID, CPMSCommonFunctions::CDateTimetoUTC(files.varCollectTime, 1980)};
    CmdMSG request(cmd::AnnounceFiles, {DATA_SYNCHRONISATION, 0}, {});
    if (!AsnEncode(info, request.body))
        return failure(rc::EncodeFailed, "Encode Failed, Function: notifyFileTransfer(), ASN Define: AsnType");
    request.header.dstCmdHandle = 10;
    request.header.dstTaskMgrId = 3;
    std::unique_ptr<CmdMSG> answer;
    if (ZarvoAppMgr::Instance()->ZarvoSendSynMsgToMDP(std::move(request), answer, 30s) == 1) return rc::Ok;
    return failure(rc::SendFailed, "Failed to send meg to PM Data Synch Module.");
}

void pushFiles(const StPushFiles& files) {
    if (files.setFileName.empty()) return;
    _stFTPParam account;
    if (CxFtpConfig::GetFTPConfig(account, "") != rc::Ok) {
        LogProcess::Warn("Unable to get FTP para-Exiting CPushFilesTask::pushFiles()");
        return;
    }
    const fs::path login = fs::path(account.strHomeDir).parent_path(),
                   remotePath = fs::path(account.strHomeDir) / "pms" / std::to_string(files.ulIndiGroupID) /
                                files.varCollectTime.AsString("%Y%m%d") / files.varCollectTime.AsString("%H%M");
    fs::create_directories(login);
    const OpenFolder folder(login, remotePath.lexically_relative(login), true);
    if (!folder) return LogProcess::Warn("No folder for files, or a link in its place: " + remotePath.string());
    const std::vector<DeliveredFile> delivered = deliver(files, folder);
    if (!delivered.empty() && notifyFileTransfer(files, remotePath) == rc::Ok) remove(delivered, files.strFolder);
}

OnePerInstallation<CPushFilesTask>& instance() {
    static auto& one = *new OnePerInstallation<CPushFilesTask>;
    return one;
}

} // namespace

void ReceivePushFileTask::ZarvoTaskCmdRecv(CmdMSG* message) {
    if (CPMSCommonFunctions::checkUserRightAndTrustDomain(message)) {
        const CCmdInfoLogger log(message);
        if (const auto folders = takeObject<std::list<StPushFiles>>(*message))
            for (const StPushFiles& files : *folders) CPushFilesTask::getInstance().addMsgToQueue(files);
    }
    ZarvoSetTaskState(3);
}

CPushFilesTask& CPushFilesTask::getInstance() {
    return instance().get([] { return std::make_unique<CPushFilesTask>(); });
}

void CPushFilesTask::finish() {
    if (CPushFilesTask* const task = instance().made()) task->stop();
}

CPushFilesTask::CPushFilesTask() {
    constexpr NumberSetting threads{"", "PUSH_FILE_THREAD_COUNT", 1, 1, 1000, 1, "threads that deliver files"};
    activate(threads.read());
}

void CPushFilesTask::processMsg(StPushFiles& files) {
    try {
        pushFiles(files);
    } catch (const std::exception& error) {
        LogProcess::Warn(std::string("Catch One exception in CPushFilesTask processor: ") + error.what());
    }
}
