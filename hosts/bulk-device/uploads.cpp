#include "bulk-device/uploads.h"

#include "snmp/codec.h"
#include "snmp/target.h"
#include "tracelog/tracelog.h"
#include "typereflect/DateTime.h"

#include <algorithm>
#include <filesystem>
#include <fstream>

#include <arpa/inet.h>
#include <sys/socket.h>
#include <unistd.h>

std::string remotePath(const std::string& destination) {
    constexpr std::string_view mark = "version2|";
    const auto folderEnd = destination.find('|', mark.size());
    if (!destination.starts_with(mark) || folderEnd == std::string::npos) return destination;
    std::string name = "version2_" + destination.substr(folderEnd + 1);
    std::ranges::replace_if(
        name, [](char c) { return c == '|' || c == '/' || c == ','; }, '_');
    return destination.substr(mark.size(), folderEnd - mark.size()) + '/' + name;
}

Uploads::Uploads(UploadSettings settings) : m_settings(std::move(settings)) { activate(1); }

void Uploads::start(Upload upload) { addMsgToQueue(std::move(upload)); }

void Uploads::startByItself(const std::string& task, const std::string& place, std::string content) {
    if (m_settings.own.host.empty()) return;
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
    sendTrap(upload, succeeded);
}

void Uploads::sendTrap(const Upload& upload, bool succeeded) {
    const auto colon = m_settings.trapAddress.rfind(':');
    if (colon == std::string::npos) return;
    constexpr const char* arc = "1.3.6.1.4.1.32473.6.103.2.1.3.";
    const auto object = [&](int number) { return Oid(arc + std::to_string(number)); };
    Pdu trap;
    trap += Vb(Oid("1.3.6.1.2.1.1.3.0"), TimeTicks{0});
    trap += Vb(Oid("1.3.6.1.6.3.1.1.4.1.0"), object(0));
    trap += Vb(object(1), OctetStr(m_settings.address));
    trap += Vb(object(2), refl::CDateTime::Now().AsString("%Y-%m-%d %H:%M:%S"));
    trap += Vb(object(3), std::int32_t(1)); // upload
    trap += Vb(object(4), Gauge32{upload.row});
    trap += Vb(object(5), upload.clientFile);
    trap += Vb(object(6), upload.destination);
    trap += Vb(object(7), std::int32_t(succeeded ? 2 : 3));
    const std::string message = snmp::encode({.community = "public"}, Pdu::Trap, trap);

    const int socket = ::socket(AF_INET, SOCK_DGRAM, 0);
    sockaddr_in from{.sin_family = AF_INET}, to{.sin_family = AF_INET};
    inet_pton(AF_INET, m_settings.address.c_str(), &from.sin_addr);
    inet_pton(AF_INET, m_settings.trapAddress.substr(0, colon).c_str(), &to.sin_addr);
    to.sin_port = htons(static_cast<u16>(std::stoi(m_settings.trapAddress.substr(colon + 1))));
    if (::bind(socket, reinterpret_cast<sockaddr*>(&from), sizeof from) != 0 ||
        ::sendto(socket, message.data(), message.size(), 0, reinterpret_cast<sockaddr*>(&to), sizeof to) < 0)
        LogProcess::Warn("no trap was sent");
    ::close(socket);
}
