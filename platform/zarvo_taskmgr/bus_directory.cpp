#include "zarvo_taskmgr/bus_directory.h"

#include "zarvo_sdk/server_paths.h"

#include <algorithm>
#include <charconv>
#include <fcntl.h>
#include <sys/stat.h>
#include <sys/un.h>
#include <system_error>
#include <unistd.h>

namespace fs = std::filesystem;

namespace {

constexpr std::size_t kLifeLength = BusAddress::lifeLength;
constexpr std::string_view kLockSuffix = ".lock";
constexpr std::size_t kLongestName = std::string_view("/65535.65535").size();

// The owner locks these bytes of the file: the first when it takes the address, the second when it is ready to receive.
enum LockedByte : off_t { taken, there };

struct flock lockOf(LockedByte byte, short type) {
    struct flock lock {};
    lock.l_type = type;
    lock.l_whence = SEEK_SET;
    lock.l_start = byte;
    lock.l_len = 1;
    return lock;
}

[[noreturn]] void fail(int error, const std::string& what) {
    throw std::system_error(error, std::generic_category(), what);
}

std::string name(const BusAddress& address) {
    return std::to_string(address.proc) + '.' + std::to_string(address.handle);
}

} // namespace

std::string BusAddress::text() const { return life.empty() ? name(*this) : name(*this) + '.' + life; }

std::optional<BusAddress> BusAddress::parse(std::string_view text) {
    BusAddress address;
    const char* end = text.data() + text.size();
    const auto [dot, badProc] = std::from_chars(text.data(), end, address.proc);
    if (badProc != std::errc{} || dot == end || *dot != '.') return {};
    const auto [rest, badHandle] = std::from_chars(dot + 1, end, address.handle);
    if (badHandle != std::errc{}) return {};
    if (rest == end) return address;
    address.life.assign(rest + 1, end);
    if (*rest != '.' || (address.life.size() != kLifeLength && !address.isRemote())) return {};
    return address;
}

AddressFile::AddressFile(const fs::path& path, int openFlags)
    : m_fd(::open(path.c_str(), openFlags | O_CLOEXEC, 0600)) {}

AddressFile::~AddressFile() {
    if (m_fd >= 0) ::close(m_fd);
}

bool AddressFile::take(const std::string& life) {
    auto lock = lockOf(taken, F_WRLCK);
    if (::fcntl(m_fd, F_OFD_SETLK, &lock) != 0) {
        if (errno == EAGAIN || errno == EACCES) return false;
        fail(errno, "cannot take an address on the bus");
    }
    if (::pwrite(m_fd, life.data(), life.size(), 0) != kLifeLength) fail(errno, "cannot write to the bus directory");
    return true;
}

void AddressFile::announce() {
    auto lock = lockOf(there, F_WRLCK);
    ::fcntl(m_fd, F_OFD_SETLK, &lock);
}

std::string AddressFile::life() const {
    auto lock = lockOf(there, F_RDLCK);
    std::string life(kLifeLength, '\0');
    if (m_fd < 0 || ::fcntl(m_fd, F_OFD_GETLK, &lock) != 0 || lock.l_type == F_UNLCK ||
        ::pread(m_fd, life.data(), life.size(), 0) != kLifeLength)
        return {};
    return life;
}

BusDirectory::BusDirectory() : m_path(ns_zarvosdk_wrap::GetEnvValue("PM_BUS_DIR")) {
    if (m_path.empty()) {
        std::string root;
        ns_zarvosdk_wrap::GrxGetRootPath(root);
        m_path = root + "run";
    }
    if (m_path.native().size() + kLongestName >= sizeof(sockaddr_un::sun_path))
        fail(ENAMETOOLONG,
             "the bus directory's path is too long for sockets, set PM_BUS_DIR to a shorter one: " + m_path.string());

    struct stat status {};
    if (::mkdir(m_path.c_str(), 0700) != 0 && errno != EEXIST)
        fail(errno, "cannot create the bus directory " + m_path.string());
    if (::lstat(m_path.c_str(), &status) != 0) fail(errno, m_path.string());
    if (!S_ISDIR(status.st_mode) || status.st_uid != ::geteuid() || status.st_mode & 077)
        fail(EPERM, "the bus directory must be a directory that only this user can enter: " + m_path.string());
}

std::string BusDirectory::endpoint(const BusAddress& address) const {
    return "ipc://" + (m_path / name(address)).string();
}

AddressFile BusDirectory::open(const BusAddress& address) const {
    return {m_path / (name(address) + std::string(kLockSuffix)), O_RDONLY};
}

AddressFile BusDirectory::openOwn(const BusAddress& address) const {
    return {m_path / (name(address) + std::string(kLockSuffix)), O_RDWR | O_CREAT};
}

std::vector<u32> BusDirectory::handlesOf(u32 proc) const {
    std::vector<u32> handles;
    std::error_code ignored;
    for (const auto& entry : fs::directory_iterator(m_path, ignored)) {
        const auto address = BusAddress::parse(entry.path().stem().native());
        if (entry.path().extension() == kLockSuffix && address && address->proc == proc)
            handles.push_back(address->handle);
    }
    std::ranges::sort(handles);
    return handles;
}
