#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

struct archive;
struct gzFile_s;

struct TarEntry {
    std::string name, content; // both are empty if it isn't a regular file
};

// Reads a gzip-compressed tar archive sequentially, without unpacking anything to disk.
class TarFile {
public:
    enum Result { Read = 0, End = -1, Damaged = 1, TooLarge = 2 };

    explicit TarFile(std::uint64_t limit) : m_limit(limit) {} // maximum size of the uncompressed data in bytes
    void open(const std::string& path);
    bool is_open() const { return m_archive != nullptr; }
    Result extract_next_file(TarEntry&); // End: the archive is complete, including its checksum

private:
    static long readBlock(archive*, void* self, const void** block);
    Result failure();

    const std::uint64_t m_limit;
    std::uint64_t m_size = 0, m_contentSize = 0; // sparse files can be larger than their archive
    std::string m_path;
    std::vector<char> m_block;
    std::unique_ptr<gzFile_s, int (*)(gzFile_s*)> m_file{nullptr, nullptr};
    // Reads from m_file, so it must be destroyed first.
    std::unique_ptr<archive, int (*)(archive*)> m_archive{nullptr, nullptr};
};
