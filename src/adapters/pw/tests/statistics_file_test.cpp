// Statistics files as devices write them, and their text.
#include "adapters/pw/statistics_file.h"

#include "common/result_codes.h"
#include "zarvo_sdk/testing/test_root.h"

#include <gtest/gtest.h>

#include <random>

using namespace pw;

namespace {

std::string number(std::uint32_t value, int width) {
    std::string bytes;
    while (width-- > 0) bytes += static_cast<char>(value >> (8 * width));
    return bytes;
}

std::string time(u32 month) { return number(2021, 2) + number(month, 1) + "\x04\x05\x06\x07"; }

std::string header(u32 version) { return number(version, 1) + time(3); }

struct Block {
    u32 type = 1, version = 3, month = 3, zone = 480;
    std::vector<std::vector<u32>> records;
    u32 pad = 0; // number of bytes after the values of a record

    std::string bytes() const {
        std::string data;
        for (const auto& record : records) {
            for (const u32 value : record) data += number(value, 4);
            data += std::string(pad, '\x55');
        }
        return number(type, 1) + number(1, 4) + number(7, 1) + time(month) + number(0xFFFF, 2) +
               (version == 3 || version == 4 ? number(zone, 4) : "") + number(u32(data.size()), 4) + data;
    }
};

Bytes bytesOf(const std::string& text) { return {reinterpret_cast<const unsigned char*>(text.data()), text.size()}; }

// Returns the text of the blocks; "cut" if one is damaged.
std::string textOf(const std::string& file) {
    Bytes rest = bytesOf(file);
    CStatisticsFileHeader header;
    if (!header.parse(rest)) return "cut";
    CStatisticsServiceInfo service{.name = "MEG 1"};
    while (!rest.empty())
        if (!service.blocks.emplace_back().parse(rest, header.version)) return "cut";
    return header.getHeaderString() + service.getDataString();
}

std::string lastLine(const std::string& text) {
    return text.substr(text.rfind('\n', text.size() - 2) + 1, text.size() - 2 - text.rfind('\n', text.size() - 2));
}

constexpr u32 kNoValue = 0x90000001;

} // namespace

TEST(StatisticsFile, IsConvertedToText) {
    const std::vector<u32> counts{1000, 998, 1000, 997, 2, 3};
    const Block loss{.records = {counts, {0, 0, 0, 0, kNoValue, u32(-1)}}};
    const Block delay{.type = 3, .zone = u32(-30), .records = {{u32(-5), kNoValue}}};
    EXPECT_EQ(textOf(header(3) + loss.bytes() + delay.bytes()),
              "version,3.0\ncreate time,2021-03-04 05-06-07\nServiceInfo,\"MEG 1\"\n"
              "DataType,\"Single Eth-LM Interval 1 Priority 7 FirstDataTime 2021-03-04 05:06:07+08:00 DataCount 2\"\n"
              "Index, LocalSend, LocalReceive, RemoteSend, RemoteReceive, LocalLoss, RemoteLoss, LocalLossRatio, "
              "RemoteLossRatio\n"
              "1,1000,998,1000,997,2,3,0.2000%,0.3000%\n"
              "2,0,0,0,0,-1879048191,-1,0.0000%,0.0000%\n"
              "Total,1000,998,1000,997,2,2,0.2000%,0.2000%\n"
              "DataType,\"One-way Eth-DM Interval 1 Priority 7 FirstDataTime 2021-03-04 05:06:07-00:30 DataCount 1\"\n"
              "Index, Delay(us), Jitter(us)\n"
              "1,-5,2415919105\n");
    const Block longer{.version = 4, .records = {counts, counts}, .pad = 10};
    EXPECT_EQ(lastLine(textOf(header(4) + longer.bytes())), "Total,2000,1996,2000,1994,4,6,0.2000%,0.3000%");
    EXPECT_EQ(lastLine(textOf(header(3) + Block{.type = 2}.bytes())), "Total,0.0000%,0.0000%");
    EXPECT_EQ(lastLine(textOf(header(3) + Block{.records = {{1, 2, 3, 4, kNoValue, kNoValue}}}.bytes())),
              "Total,1,2,3,4,0.0000%,0.0000%")
        << "these values were not measured";

    StatisticsRecord missing;
    missing.setInvalid(6);
    EXPECT_EQ(missing.getRecordString(1), ",NA,NA,NA,NA,NA,NA,NA,NA\n");
}

TEST(StatisticsFile, ShowsTimeZones) {
    for (const auto& [minutes, shown] : {std::pair{480, "+08:00"},
                                         {330, "+05:30"},
                                         {0, "+00:00"},
                                         {-300, "-05:00"},
                                         {605, "+10:5"},
                                         {-600, "-10:00"},
                                         {INT32_MIN, "-35791394:8"}})
        EXPECT_EQ(CStatisticsServiceHeader{.timeZone = minutes}.getTimeZoneString(), shown);
    const std::string noMonth = textOf(header(3) + Block{.month = 13}.bytes());
    EXPECT_NE(noMonth.find(" FirstDataTime +08:00 DataCount 0"), noMonth.npos) << noMonth;
}

// Whatever a device sends, nothing is read beyond the end, and lengths and counts are checked.
TEST(StatisticsFile, MayBeDamaged) {
    const Block two{.records = {{1, 2, 3, 4, 5, 6}, {1, 2, 3, 4, 5, 6}}};
    const std::string good = header(3) + two.bytes();
    for (std::size_t size = 0; size < good.size(); ++size)
        EXPECT_EQ(textOf(std::string(good, 0, size)) == "cut", size != header(3).size()) << size;

    const Block most{.records = std::vector(2000, std::vector<u32>(6, 1))};
    EXPECT_EQ(lastLine(textOf(header(3) + most.bytes())), "Total,2000,2000,2000,2000,2000,2000,100.0000%,100.0000%");
    const Block tooMany{.records = std::vector(2001, std::vector<u32>(6, 1))};
    EXPECT_EQ(textOf(header(3) + tooMany.bytes()), "cut");

    // Unknown types and versions are skipped.
    const Block unknown{.type = 9, .records = {{1}}};
    EXPECT_EQ(lastLine(textOf(header(3) + unknown.bytes() + Block{}.bytes())), "Total,0.0000%,0.0000%");
    const Block oldBlock{.version = 5, .records = {{1, 2}}};
    const std::string old = textOf(header(5) + oldBlock.bytes());
    EXPECT_NE(old.find("05:06:07 DataCount 8\""), old.npos) << old;

    std::mt19937 random(1);
    const std::string all = good + Block{.type = 4, .records = {{1, 2}}}.bytes();
    for (int i = 0; i < 20000; ++i) {
        std::string changed = all;
        for (int n = 0; n < 4; ++n) changed[random() % changed.size()] = static_cast<char>(random());
        textOf(changed);
    }
}

TEST(StatisticsFile, ReportsWhetherItWasWritten) {
    const TestRoot root;
    CStatisticsServiceInfo service{.name = "a"};
    {
        CPWStatisticsWriter writer(root / "statistics.csv");
        EXPECT_EQ(writer.writeHeader({.version = 3}), rc::Ok);
        EXPECT_EQ(writer.writeOneServiceData(service), rc::Ok);
    }
    std::ifstream file(root / "statistics.csv");
    EXPECT_EQ(std::string(std::istreambuf_iterator<char>(file), {}), "version,3.0\ncreate time,\nServiceInfo,\"a\"\n");
    EXPECT_EQ(CPWStatisticsWriter(root / "none/statistics.csv").writeHeader({}), rc::Failed);
    EXPECT_EQ(CPWStatisticsWriter("/dev/full").writeOneServiceData(service), rc::Failed);
}
