#include "pm_common/files.h"

#include "common/result_codes.h"
#include "files/vyk.h"
#include "pm_common/failure.h"
#include "zarvo_sdk/free.h"

#include <algorithm>
#include <archive.h>
#include <archive_entry.h>
#include <array>
#include <cerrno>
#include <cstring>
#include <fcntl.h>
#include <filesystem>
#include <fnmatch.h>
#include <memory>
#include <set>
#include <stdexcept>
#include <sys/stat.h>
#include <unistd.h>
#include <vector>

namespace fs = std::filesystem;

namespace {

constexpr int kDeepest = 50; // levels of nested folders; deeper ones can only be an attack

// Whether this is a huge sparse file, which uses no space on disk until it is packed.
bool isHollow(const fs::path& path) {
    constexpr off_t small = 1 << 30;
    struct stat status {};
    return ::lstat(path.c_str(), &status) == 0 && S_ISREG(status.st_mode) && status.st_size > small &&
           status.st_blocks * 512 < status.st_size / 100;
}

using Archive = std::unique_ptr<archive, Free<archive_free>>;

// Checks a result of the archive library. Warnings, such as a name in another character set, are ignored.
int check(const Archive& a, int result) {
    if (result < ARCHIVE_WARN) throw std::runtime_error(archive_error_string(a.get()) ?: "archive failed");
    return result;
}

int addFastGzip(archive* a) {
    const int result = archive_write_add_filter_gzip(a);
    return result < ARCHIVE_WARN ? result : archive_write_set_filter_option(a, "gzip", "compression-level", "1");
}

// An archive that only gets its name when it is complete.
class NewArchive {
public:
    NewArchive(const fs::path& path, int (*format)(archive*), int (*filter)(archive*))
        : m_path(path),
          m_unfinished(path.string() + ".part"),
          m_archive(archive_write_new()) {
        check(m_archive, format(m_archive.get()));
        check(m_archive, filter(m_archive.get()));
        std::error_code none;
        fs::remove(m_unfinished, none); // left by a process that was killed, or a link that another program has created
        m_file = ::open(m_unfinished.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, 0666);
        if (m_file < 0) throw std::runtime_error(m_unfinished.string() + ": " + std::strerror(errno));
        check(m_archive, archive_write_open_fd(m_archive.get(), m_file));
    }
    ~NewArchive() {
        std::error_code ignored;
        m_archive.reset();
        if (m_file >= 0) ::close(m_file);
        if (!m_finished) fs::remove(m_unfinished, ignored);
    }
    void finish() {
        check(m_archive, archive_write_close(m_archive.get()));
        fs::rename(m_unfinished, m_path);
        m_finished = true;
    }
    bool isItself(const fs::path& path) const { return path == m_path || path == m_unfinished; }

    // Adds the current entry of `source`, with its data.
    void add(archive_entry* entry, const Archive& source) {
        check(m_archive, archive_write_header(m_archive.get(), entry));
        std::array<char, 65536> block;
        la_ssize_t size;
        while ((size = archive_read_data(source.get(), block.data(), block.size())) > 0)
            if (archive_write_data(m_archive.get(), block.data(), static_cast<std::size_t>(size)) < 0)
                check(m_archive, ARCHIVE_FATAL);
        check(source, static_cast<int>(size));
    }

    // Adds the entry `name` of the directory `dir`, with everything below it. Names are relative to `dir`.
    void addTree(const fs::path& dir, const std::string& name, std::set<std::string>& added) {
        Archive disk(archive_read_disk_new());
        archive_read_disk_set_symlink_physical(disk.get());
        check(disk, archive_read_disk_open(disk.get(), (dir / name).c_str()));
        const std::unique_ptr<archive_entry, Free<archive_entry_free>> entry(archive_entry_new());
        while (check(disk, archive_read_next_header2(disk.get(), entry.get())) != ARCHIVE_EOF) {
            const fs::path path = archive_entry_pathname(entry.get());
            if (isItself(path) || isHollow(path)) continue;
            const std::string stored = path.lexically_relative(dir);
            if (std::ranges::count(stored, '/') < kDeepest) archive_read_disk_descend(disk.get());
            archive_entry_set_pathname(entry.get(), stored.c_str());
            add(entry.get(), disk);
            added.insert(stored);
            archive_entry_clear(entry.get());
        }
    }

private:
    const fs::path m_path, m_unfinished;
    Archive m_archive;
    int m_file = -1;
    bool m_finished = false;
};

std::string withoutSlash(std::string name) {
    while (name.ends_with('/')) name.pop_back();
    return name;
}

// Copies the entries of an archive, except those in `without`.
void copyEntries(const fs::path& from, NewArchive& to, const std::set<std::string>& without) {
    Archive old(archive_read_new());
    archive_read_support_filter_gzip(old.get());
    archive_read_support_format_tar(old.get());
    archive_read_support_format_empty(old.get());
    check(old, archive_read_open_filename(old.get(), from.c_str(), 65536));
    archive_entry* entry;
    while (check(old, archive_read_next_header(old.get(), &entry)) != ARCHIVE_EOF)
        if (!without.contains(withoutSlash(archive_entry_pathname(entry)))) to.add(entry, old);
}

std::vector<std::string> namesIn(const fs::path& dir, const std::string& pattern) {
    std::vector<std::string> names;
    for (const auto& entry : fs::directory_iterator(dir)) {
        std::string name = entry.path().filename();
        if (::fnmatch(pattern.c_str(), name.c_str(), FNM_NOESCAPE) == 0) names.push_back(std::move(name));
    }
    std::ranges::sort(names);
    return names;
}

void pack(const fs::path& dir, const fs::path& path, const std::string& pattern, bool keepOld) {
    NewArchive tar(path, archive_write_set_format_gnutar, archive_write_add_filter_none);
    std::set<std::string> added;
    for (const std::string& name : namesIn(dir, pattern)) tar.addTree(dir, name, added);
    if (added.empty()) throw std::runtime_error("nothing matches " + pattern);
    if (keepOld && fs::exists(path)) copyEntries(path, tar, added);
    tar.finish();
}

void compress(const fs::path& file) {
    const fs::path compressed = file.string() + ".gz";
    if (fs::exists(compressed)) throw std::runtime_error(compressed.string() + " exists");
    Archive plain(archive_read_new());
    archive_read_support_format_raw(plain.get());
    archive_read_support_format_empty(plain.get());
    check(plain, archive_read_open_filename(plain.get(), file.c_str(), 65536));
    NewArchive gz(compressed, archive_write_set_format_raw, archive_write_add_filter_gzip);
    archive_entry* entry;
    if (check(plain, archive_read_next_header(plain.get(), &entry)) != ARCHIVE_EOF) {
        archive_entry_set_filetype(entry, AE_IFREG);
        gz.add(entry, plain);
    }
    gz.finish();
    fs::remove(file);
}

class AllowedPaths { // returns the local form of a path, or throws
public:
    AllowedPaths() { CPMSCommonFunctions::GetWhiteListForPathChecked(m_prefixes); }
    fs::path operator()(const std::string& path) const {
        if (CPMSCommonFunctions::checkForbiddenchrsProcessForPath(path, m_prefixes))
            return withoutSlash(VYK::getAbsolutePath(path));
        throw std::runtime_error(path + " may not be used");
    }

private:
    std::list<std::string> m_prefixes;
};

// Returns 0, or logs the reason and returns -1.
template <class F> int done(const std::string& what, F work) {
    try {
        work();
        return 0;
    } catch (const std::exception& e) {
        LogProcess::Warn(what + " failed: " + e.what());
        return -1;
    }
}

} // namespace

namespace CPMSCommonFunctions {

int runCommand(int mode, const std::string& dir, const std::string& archive, const std::string& pattern) {
    if (mode == 3) return removePath(dir);
    if (mode != 1 && mode != 2 && mode != 5) return -1;

    const AllowedPaths local;
    if (mode == 5) return done("compressing " + dir, [&] { compress(local(dir)); });
    return done("packing " + dir, [&] { pack(local(dir), local(archive), pattern, mode == 2); });
}

int addToTarGz(const std::string& archive, const std::vector<std::string>& files) {
    const AllowedPaths local;
    return done("packing " + pathForLog(archive), [&] {
        const fs::path path = local(archive);
        NewArchive tar(path, archive_write_set_format_gnutar, addFastGzip);
        std::set<std::string> added;
        for (const std::string& file : files) {
            const fs::path source = file; // the file may have any name: only the folder is checked
            tar.addTree(local(source.parent_path()), source.filename(), added);
        }
        if (fs::exists(path)) copyEntries(path, tar, added);
        tar.finish();
    });
}

int zipFile(const std::string& folder, std::string& archive) {
    return done("zipping " + folder, [&] {
        const fs::path dir = withoutSlash(folder);
        const fs::path path = dir / (dir.filename().string() + ".zip");
        NewArchive zip(path, archive_write_set_format_zip, archive_write_add_filter_none);
        std::set<std::string> added;
        for (const std::string& name : namesIn(dir, "*"))
            if (!zip.isItself(dir / name) && !name.ends_with(".part")) zip.addTree(dir, name, added);
        zip.finish();
        archive = path;
    });
}

void putArchiveOnServer(const std::string& folder, const std::string& kind) {
    std::string archive, path;
    for (int attempt = 0; zipFile(folder, archive) != 0; ++attempt) {
        failure(rc::Failed, (attempt == 0 ? "Failed zip " + kind : "Retry zip ") + "file: " + folder);
        if (attempt > 0) return;
    }
    LogProcess::Info("Success zip " + kind + "file: " + folder);
    if (!VYK::getVYKPathByAbsPath(archive, path))
        LogProcess::Info("Get VYK zip path faild, the pushFileVykPath is: " + path);
    else if (VYK::syncToServer(path) == 0)
        LogProcess::Info("Success to put zip file to VYK server: " + path);
    else
        LogProcess::Info("Fail to put zip file to VYK server: " + path);
}

bool isOverUncompressFileSize(const std::string& path, uint64_t limit) {
    Archive a(archive_read_new());
    archive_read_support_filter_all(a.get());
    archive_read_support_format_tar(a.get());
    archive_read_support_format_zip(a.get());
    archive_read_support_format_raw(a.get());
    if (archive_read_open_filename(a.get(), path.c_str(), 65536) != ARCHIVE_OK) return false;
    uint64_t size = 0;
    archive_entry* entry;
    std::array<char, 65536> block;
    while (archive_read_next_header(a.get(), &entry) >= ARCHIVE_WARN && archive_errno(a.get()) == 0)
        for (la_ssize_t read; (read = archive_read_data(a.get(), block.data(), block.size())) > 0;)
            if ((size += static_cast<uint64_t>(read)) > limit) return true;
    return false;
}

} // namespace CPMSCommonFunctions
