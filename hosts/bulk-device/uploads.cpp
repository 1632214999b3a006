/*
 * Sends texts as files to FTP or SFTP servers, one after the other, in a worker thread. start()
 * only queues an upload; processMsg() later writes it to a local file, transfers it and records
 * the outcome as the bindings of a trap. The device's main loop collects these records with
 * takeReports(). The records are the state that both threads share, guarded by m_reportLock.
 */
#include "bulk-device/uploads.h"

#include "tracelog/tracelog.h"
#include "typereflect/DateTime.h"

#include <algorithm>
#include <filesystem>
#include <fstream>

std::string remotePath(const std::string& destination) {
    constexpr std::string_view mark = "version2|";
    const std::size_t folder = destination.starts_with(mark) ? mark.size() : 0;
    const auto folderEnd = destination.find('|', folder);
    // Without a separator after the optional mark there is no folder, and the destination is
    // returned unchanged. Otherwise "version2|bulk_statistics|12|231200|6/3" becomes
    // "bulk_statistics/version2_12_231200_6_3".
    if (folderEnd == std::string::npos) return destination;
    std::string name = (folder ? "version2_" : "") + destination.substr(folderEnd + 1);
    std::ranges::replace_if(
        name, [](char c) { return c == '|' || c == '/' || c == ','; }, '_');
    return destination.substr(folder, folderEnd - folder) + '/' + name;
}

// There must be one worker only, because processMsg() uses the same local file name for every
// upload.
Uploads::Uploads(UploadSettings settings) : m_settings(std::move(settings)) { activate(1); }

void Uploads::start(Upload upload) { addMsgToQueue(std::move(upload)); }

void Uploads::startByItself(const std::string& task, const std::string& place, std::string content) {
    if (m_settings.own.host.empty()) return;
    // Takes what is between the first character and the underscore: "D12_G15_I6" gives "12". The
    // minimum keeps substr() from throwing for an empty name.
    const std::string device = task.substr(std::min<std::size_t>(1, task.size()), task.find('_') - 1);
    start({.server = m_settings.own,
           .clientFile = "version2|" + place,
           .destination =
               "version2|bulk_statistics|" + device + '|' + refl::CDateTime::Now().AsString("%d%H%M") + '|' + place,
           .content = std::move(content)});
}

void Uploads::processMsg(Upload& upload) {
    const std::string local = m_settings.directory + "/upload";
    std::ofstream(local) << upload.content;
    RemoteServer server = upload.server;
    server.port = server.protocol == RemoteServer::Protocol::sftp ? m_settings.sftpPort : m_settings.ftpPort;
    RemoteFiles files(server, [](const std::string&) { return true; });
    const bool succeeded =
        files.connect() == remoteDone && files.put(local, remotePath(upload.destination)) == remoteDone;
    LogProcess::Info((succeeded ? "uploaded " : "not uploaded: " + files.error() + ": ") + upload.destination);
    std::filesystem::remove(local);

    int number = 0;
    const auto object = [&number] { return Oid(std::string(kTransferTrap) + '.' + std::to_string(++number)); };
    const std::lock_guard lock(m_reportLock);
    // The bindings are evaluated from left to right, so they are numbered 1 to 7 in this order, on
    // which the trap's readers rely.
    m_reports.push_back({Vb(object(), OctetStr("upload")), Vb(object(), refl::CDateTime::Now().AsString("%H:%M:%S")),
                         Vb(object(), std::int32_t(1)), Vb(object(), Gauge32{upload.row}),
                         Vb(object(), upload.clientFile), Vb(object(), upload.destination),
                         Vb(object(), std::int32_t(succeeded ? 2 : 3))});
}

std::vector<std::vector<Vb>> Uploads::takeReports() {
    const std::lock_guard lock(m_reportLock);
    // Leaves an empty list behind, so a report is handed out once.
    return std::exchange(m_reports, {});
}
