// Archives of the usual formats, damaged ones and hostile ones.
#include "file_import/tar_file.h"
#include "zarvo_sdk/testing/test_root.h"

#include <cstring>
#include <fstream>
#include <gmock/gmock.h>
#include <zlib.h>

namespace fs = std::filesystem;
using testing::ElementsAre;
using testing::IsEmpty;

namespace {

// 10 MiB, so that small compressed files are enough to go over it.
constexpr std::uint64_t kLimit = 10 << 20;

// Creates archives in a temporary directory, either with the system's tar or byte by byte with
// header() and readText(), and reads them with read(), which returns the final result and leaves
// the contents in `files`.
class Tar : public testing::Test {
protected:
    void write(const std::string& name, const std::string& text) const {
        fs::create_directories((root / name).parent_path());
        std::ofstream(root / name) << text;
    }
    void run(const std::string& command) const {
        ASSERT_EQ(std::system(("cd " + root.path.string() + " && " + command).c_str()), 0) << command;
    }
    static std::string readAll(const fs::path& path) {
        std::ifstream file(path);
        return {std::istreambuf_iterator<char>(file), {}};
    }

    // Fills `files` with "name:content" for each file.
    TarFile::Result read(const fs::path& path) {
        files.clear();
        TarFile archive(kLimit);
        archive.open(path);
        // open() has no result of its own, so a file that cannot be opened is reported like a
        // damaged one.
        if (!archive.is_open()) return TarFile::Damaged;
        TarEntry entry;
        for (;;) {
            const auto result = archive.extract_next_file(entry);
            if (result != TarFile::Read) return result;
            // Entries without a name are those that aren't regular files.
            if (!entry.name.empty()) files.push_back(entry.name + ':' + entry.content);
        }
    }
    // The gzip layer is always correct here, so a failure comes from the tar data inside it.
    TarFile::Result readText(const std::string& name, const std::string& tar) {
        const gzFile file = gzopen((root / name).c_str(), "wb");
        gzwrite(file, tar.data(), static_cast<unsigned>(tar.size()));
        gzclose(file);
        return read(root / name);
    }
    // Returns a header in ustar format.
    static std::string header(const std::string& name, const std::string& size, char type = '0') {
        std::string block(512, '\0');
        block.replace(0, name.size(), name);
        block.replace(124, size.size(), size);
        block[156] = type;
        // The escape takes three digits, so this is "ustar", a null byte and the version "00": 5 +
        // 1 + 2 = 8 bytes. The explicit length keeps the null byte from ending the string.
        block.replace(257, 8, std::string("ustar\00000", 8));
        // The checksum is defined as the sum of the header's bytes with its own field filled with
        // spaces, so this must come before the loop.
        block.replace(148, 8, 8, ' ');
        unsigned sum = 0;
        for (const unsigned char c : block) sum += c;
        // Writes six octal digits and a null byte; the eighth byte of the field remains a space,
        // as the format wants.
        std::snprintf(&block[148], 8, "%06o", sum);
        return block;
    }

    const TestRoot root;
    std::vector<std::string> files;
};

} // namespace

TEST_F(Tar, ReadsCommonFormats) {
    // 275 characters with a last part of 154, which doesn't fit into the 100 bytes that ustar has
    // for it.
    const std::string longName = std::string(120, 'x') + "/" + std::string(150, 'y') + ".csv";
    write("d/a.csv", "one");
    write("d/empty.csv", "");
    // Contents are padded to blocks of 512 bytes. This one fills a block exactly, and the next one
    // needs a second block for a single byte.
    write("d/b\xc3\xbc.csv", std::string(512, '2'));
    write("d/" + longName, std::string(513, '3'));
    // The length is given because of the null byte inside. Only the text in front of it is
    // expected back.
    write("d/nul.csv", std::string("before\0behind", 13));
    for (const char* const format : {"gnu", "pax", "ustar"}) {
        const bool isShort = std::strcmp(format, "ustar") == 0; // this format doesn't support such names
        run(std::string("tar --sort=name --format=") + format + (isShort ? " --exclude=xxx*" : "") +
            " -czf x.tar.gz d");
        EXPECT_EQ(read(root / "x.tar.gz"), TarFile::End);
        std::vector<std::string> expected{"d/a.csv:one", "d/b\xc3\xbc.csv:" + std::string(512, '2'),
                                          "d/empty.csv:", "d/nul.csv:before"};
        if (!isShort) expected.push_back("d/" + longName + ":" + std::string(513, '3'));
        EXPECT_EQ(files, expected) << format;
    }
    run("tar czf none.tar.gz -T /dev/null");
    // An archive without entries is complete, not damaged.
    EXPECT_EQ(read(root / "none.tar.gz"), TarFile::End);
    EXPECT_THAT(files, IsEmpty());
}

// If an archive is truncated or changed, it counts as damaged, unless everything is still read correctly.
TEST_F(Tar, DetectsDamage) {
    std::string text;
    // Gives 0,919,838 and so on: varied digits, which keep the compressed data long enough to have
    // many places to damage.
    for (int i = 0; i < 300; ++i) text += std::to_string(i * 7919 % 1000) + ',';
    write("a.csv", text);
    run("tar cf - a.csv | gzip -n > x.tar.gz");
    const std::string whole = readAll(root / "x.tar.gz");
    ASSERT_EQ(read(root / "x.tar.gz"), TarFile::End);
    const auto right = files;
    // Each possible truncation, from the empty file to one that lacks just the last byte of the
    // gzip trailer.
    for (std::size_t size = 0; size < whole.size(); ++size) {
        std::ofstream(root / "cut.tar.gz") << whole.substr(0, size);
        EXPECT_EQ(read(root / "cut.tar.gz"), TarFile::Damaged) << size;
    }
    int noticed = 0;
    // Steps of 7 bits reach a different position in each byte (bit 0 and 7 of the first, bit 6 of
    // the second), so all eight positions get their turn with a seventh of the work.
    for (std::size_t bit = 0; bit < 8 * whole.size(); bit += 7) {
        std::string changed = whole;
        changed[bit / 8] = static_cast<char>(changed[bit / 8] ^ 1 << bit % 8);
        std::ofstream(root / "changed.tar.gz") << changed;
        // A change may go unnoticed only if the contents are still the same.
        if (read(root / "changed.tar.gz") != TarFile::End)
            ++noticed;
        else
            EXPECT_EQ(files, right) << bit;
    }
    EXPECT_GT(noticed, static_cast<int>(8 * whole.size() / 7) - 20); // some bits of the header have no meaning
}

TEST_F(Tar, RejectsHostileArchives) {
    write("secret", "secret");
    write("h/a.csv", "text");
    // Adds a symbolic link, a hard link and a pipe, all with names ending in .csv. None of them
    // may appear in the result or block the reader.
    run("ln -s ../secret h/link.csv && ln h/a.csv h/same.csv && mkfifo h/pipe.csv && cp secret other");
    // P keeps absolute names and those with "..". They come back unchanged, since a name is only
    // text here and nothing is written to disk.
    run("tar --sort=name -czPf h.tar.gz h $PWD/secret h/../other");
    EXPECT_EQ(read(root / "h.tar.gz"), TarFile::End);
    EXPECT_THAT(files, ElementsAre("h/a.csv:text", root.path.string() + "/secret:secret", "h/../other:secret"));

    // The size is octal and means 8,388,607 bytes. That is within the limit, but only four bytes
    // follow, so the result is Damaged and not TooLarge.
    EXPECT_EQ(readText("large.tar.gz", header("a.csv", "00037777777") + "text"), TarFile::Damaged);
    EXPECT_EQ(readText("negative.tar.gz", header("a.csv", std::string(12, '\xff')) + std::string(1024, 0)),
              TarFile::Damaged);
    EXPECT_EQ(readText("digits.tar.gz", header("a.csv", "9z9") + std::string(1024, 0)), TarFile::Damaged);
    // Claims a file name of 8 GiB. It isn't the content of an entry and doesn't count towards the
    // limit, so the result is Damaged.
    EXPECT_EQ(readText("name.tar.gz", header("././@LongLink", "77777777777", 'L')), TarFile::Damaged);
    // A symbolic link that claims to have content: it is passed over, and the archive is still
    // complete.
    EXPECT_EQ(readText("link.tar.gz", header("a.csv", "10", '2') + std::string(1024, 0)), TarFile::End);
    EXPECT_EQ(readText("no.tar.gz", "DATA,,R1,N,7:1\n"), TarFile::Damaged);
    EXPECT_EQ(read(root / "missing.tar.gz"), TarFile::Damaged);

    // Small archives with gigabytes of data: text, empty files, holes, and data after the end.
    std::string empty;
    // 30,000 headers of 512 bytes are about 15 MB, although the files in them are empty. Here the
    // total of uncompressed input goes over the limit.
    for (int i = 0; i < 30000; ++i) empty += header("a.csv", "0");
    EXPECT_EQ(readText("empty.tar.gz", empty), TarFile::TooLarge);
    // Each file has 9 MiB and would pass alone, but together they exceed 10 MiB. The holes take
    // almost no room in the tar data, so only the total of the contents can notice this.
    run("for i in 1 2; do truncate -s 9M hole$i.csv; echo text >> hole$i.csv; done; tar -Sczf holes.tar.gz hole*.csv");
    EXPECT_EQ(read(root / "holes.tar.gz"), TarFile::TooLarge);
    // The zeros follow the end of the tar data, so they are counted only while the rest of the
    // stream is read.
    run("(tar cf - secret; head -c 11M /dev/zero) | gzip > end.tar.gz");
    EXPECT_EQ(read(root / "end.tar.gz"), TarFile::TooLarge);
    // A single file of 11 MiB is refused by the size in its header, before memory is reserved for
    // it.
    run("(printf 'x'; cat /dev/zero) | head -c 11M > big.csv && tar czf big.tar.gz big.csv");
    EXPECT_EQ(read(root / "big.tar.gz"), TarFile::TooLarge);
}
