/*
 * Turns a gzip file into a sequence of tar entries held in memory. open() connects zlib to
 * libarchive through readBlock(), which libarchive calls whenever it needs more uncompressed data.
 * extract_next_file() is then called until it returns something other than Read; only End confirms
 * that the data was complete. Two running totals, for uncompressed input and for entry contents,
 * are checked against the same limit, and failure() uses them to tell TooLarge from Damaged.
 */
#include "file_import/tar_file.h"

#include "common/result_codes.h"
#include "tracelog/tracelog.h"

#include <algorithm>
#include <archive.h>
#include <archive_entry.h>
#include <cerrno>
#include <cstring>
#include <zlib.h>

void TarFile::open(const std::string& path) {
    m_archive.reset();
    m_path = path;
    m_size = 0;
    if (path.find(".gz") == std::string::npos)
        return LogProcess::Error(rc::FileFailed, "File is't gz format.Please check file name." + path);
    // gzopen() may fail for lack of memory without setting errno, so an old value must not be
    // mistaken for its reason.
    errno = 0;
    m_file = {::gzopen(path.c_str(), "rb"), ::gzclose};
    if (!m_file)
        return LogProcess::Error(rc::FileFailed, "***gz File " + path + " open failed. reason: " +
                                                     (errno ? "file not be opened." : "NOT ENOUGH MEMERY."));
    m_block.resize(1 << 17);
    // libarchive only parses the tar format here. It could also decompress, but it ignores the checksum.
    m_archive = {::archive_read_new(), ::archive_read_free};
    ::archive_read_support_format_tar(m_archive.get());
    if (::archive_read_open(m_archive.get(), this, nullptr, readBlock, nullptr) == ARCHIVE_OK) return;
    failure();
    m_archive.reset();
}

long TarFile::readBlock(archive* archive, void* client, const void** block) {
    TarFile& self = *static_cast<TarFile*>(client);
    const int size = ::gzread(self.m_file.get(), self.m_block.data(), static_cast<unsigned>(self.m_block.size()));
    int code = Z_OK;
    const char* const reason = ::gzerror(self.m_file.get(), &code);
    // The code matters even if bytes were returned: for a truncated file, gzread() first delivers
    // what it could still decompress.
    if (size < 0 || code != Z_OK) { // Z_BUF_ERROR: the file ends too early
        ::archive_set_error(archive, EIO, "%s", reason);
        return ARCHIVE_FATAL;
    }
    // Counts headers and padding as well, so an archive of countless empty files also reaches the
    // limit.
    if ((self.m_size += static_cast<unsigned>(size)) > self.m_limit) return ARCHIVE_FATAL;
    *block = self.m_block.data();
    return size;
}

TarFile::Result TarFile::failure() {
    if (std::max(m_size, m_contentSize) > m_limit) return TooLarge;
    const char* const reason = ::archive_error_string(m_archive.get());
    LogProcess::Error(rc::FileFailed, m_path + " cannot be read completely: " + (reason ? reason : ""));
    return Damaged;
}

TarFile::Result TarFile::extract_next_file(TarEntry& entry) {
    entry = {};
    if (!is_open()) return End;
    archive_entry* header = nullptr;
    const int code = ::archive_read_next_header(m_archive.get(), &header);
    if (code == ARCHIVE_EOF) {
        // libarchive stops at the end marker of the tar data. Reading on to the end of the gzip
        // stream makes zlib compare the checksum, and counts data behind the marker towards the
        // limit.
        const void* rest;
        long size;
        while ((size = readBlock(m_archive.get(), this, &rest)) > 0) {
        }
        return size == 0 ? End : failure();
    }
    if (code < ARCHIVE_WARN) return failure();
    // Links, directories and pipes come back as Read with an empty name, so the caller's loop goes
    // on.
    if (::archive_entry_filetype(header) != AE_IFREG) return Read;

    const char* name = ::archive_entry_pathname(header);
    if (!name) name = ::archive_entry_pathname_utf8(header); // the process's character set doesn't contain it
    if (name) entry.name = name;
    const auto size = static_cast<std::size_t>(std::max<std::int64_t>(::archive_entry_size(header), 0));
    // Checked before the resize, so that a header cannot demand more memory than the limit.
    if ((m_contentSize += size) > m_limit) return failure();
    entry.content.resize(size);
    const long read = ::archive_read_data(m_archive.get(), entry.content.data(), size);
    if (read < 0) return failure();
    // The text ends at the first null byte, and is shorter than announced if less could be read.
    entry.content.resize(::strnlen(entry.content.data(), static_cast<std::size_t>(read)));
    return Read;
}
