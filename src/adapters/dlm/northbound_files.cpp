/*
 * Runs the path of northbound files from writing to archiving. The writer passes each finished
 * file to a callback, which queues it in one of two compressors: one for segment files, which
 * cover six hours, and one for all others. Each compressor works by its own timer, and a deleter
 * looks after the archive folders. The tables at the top tell these parts which types, folders and
 * periods exist. Nothing runs until start() is called on the single instance.
 */
#include "adapters/dlm/northbound_files.h"

#include "adapters/dlm/settings.h"
#include "pm_common/clock.h"
#include "pm_common/devices.h"
#include "pm_common/files.h"
#include "tracelog/tracelog.h"

#include <algorithm>
#include <filesystem>

namespace dlm {

using namespace bulk_file;

namespace {

using enum EnNBFileType;

constexpr std::string_view kDsl[] = {"DSL", "DSLAM_SYS"}, kSegment[] = {"SEGMENT"}, kFibre[] = {"FTTP", "GPON", "EPON"};
// The span of length 1 covers only "DSL", so DSLAM_SYS is among the queued folders but not among
// the moved ones.
constexpr StLeftovers kOldDsl{.moved = std::span(kDsl, 1), .queued = kDsl}, kOldSegment{.queued = kSegment},
    kOldFibre{.moved = kFibre};

constexpr std::string_view kDslBase = "BASE_DIR_DLM", kFibreBase = "BASE_DIR_DLM_CVLAN_ETH";
// Gfast and GfastSegment share the names and folders of Dsl and Segment. A type without a row,
// such as Xlin, ends in the fallback of getTarPath.
constexpr StNBFileKind kKinds[] = {
    {Dsl, "DSL", kDslBase, "DSLAM", "DSL", &kOldDsl, true},
    {Segment, "SEGMENT", kDslBase, "DSLAM", "SEGMENT", &kOldSegment},
    {Adsl, "ADSL", kDslBase, "ADSL"},
    {Eth, "ETH", kFibreBase, "IL2S", "FTTP", &kOldFibre, true},
    {GponUni, "GPONUNI", kFibreBase, "PON", "GPON", &kOldFibre},
    {GponOnt, "GPONONT", kFibreBase, "PON", "GPON", &kOldFibre},
    {GponOntEth, "GPONONTETH", kFibreBase, "PON", "GPON", &kOldFibre},
    {EponUni, "EPONUNI", kFibreBase, "PON", "EPON", &kOldFibre},
    {EponOnt, "EPONONT", kFibreBase, "PON", "EPON", &kOldFibre},
    {EponOntEth, "EPONONTETH", kFibreBase, "PON", "EPON", &kOldFibre},
    {Gfast, "DSL", kDslBase, "DSLAM", "DSL", &kOldDsl},
    {GfastSegment, "SEGMENT", kDslBase, "DSLAM", "SEGMENT", &kOldSegment},
};

constexpr StArchiveFolder kArchives[] = {{"BASE_DIR_DLM", "DSLAM"},
                                         {"BASE_DIR_DLM_KZ7000", "ADSL"},
                                         {"BASE_DIR_DLM_CVLAN_ETH", "IL2S"},
                                         {"BASE_DIR_NB_DLM_PON", "PON"}};

constexpr std::pair<int, EnNBFileType> kHourlyTypes[] = {
    {90002, Eth}, {90033, Adsl},    {90045, Eth},     {90046, GponOnt},    {90055, GponOntEth}, {90060, Dsl},
    {90065, Eth}, {90070, EponOnt}, {90072, EponUni}, {90076, EponOntEth}, {90161, Gfast}};
constexpr std::pair<int, EnNBFileType> kSegmentTypes[] = {{90118, Segment}, {90162, GfastSegment}};
// The five hours for segment files appear again as 300 minutes in segmentTimer and as hours(5) in
// timeToWait of data_collection.cpp, so they have to change together.
constexpr StEmptyFiles kHourly{.types = kHourlyTypes, .endsWithTheHour = true},
    kSixHours{.what = "SEGMENT ", .types = kSegmentTypes, .minutes = 360, .hoursLate = 5};

// These two types serve only as marks for folders. They have no row in kKinds, so getTarPath has
// to treat them separately.
constexpr EnNBFileType kIl2sFolder = Sys, kDslamFolder = Provisio; // for files that other programs write

bool isSegment(EnNBFileType type) { return type == Segment || type == GfastSegment; }

} // namespace

const NBFileFamily kNorthboundFiles{.writer = "CGroupBulkNBFileWriter",
                                    .kinds = kKinds,
                                    .formats = formats,
                                    .namesDevicesById = [] { return setting("GPON_NBI_BULK_FILE") == 2; }};

// ---- compressors

CGroupBulkNBFileCompressor::CGroupBulkNBFileCompressor(CGroupBulkNBFileWriter& writer)
    : NBFileCompressor(writer, kHourly) {}

void CGroupBulkNBFileCompressor::insertSysRequest() {
    const auto staging = [](std::string_view base) {
        return nbi::northboundDirectory(CPMSCommonFunctions::getKwtsConfigValueFromDB(nbi::kCore, base, "")) +
               "/PMS_TEMP/";
    };
    Directories found;
    for (const std::string& folder : subfolders(staging(kFibreBase) + "IL2S_SYS")) found[folder + "/"] = kIl2sFolder;
    // DSLAM_SYS is one level deeper than IL2S_SYS: the folders to pack lie inside its subfolders,
    // not directly below it.
    for (const std::string& time : subfolders(staging(kDslBase) + "DSLAM_SYS"))
        for (const std::string& folder : subfolders(time)) found[folder] = kDslamFolder;
    addDirectories(std::move(found));
}

void CGroupBulkNBFileCompressor::deleteTimeTempFolder(const std::set<std::string>& paths) {
    for (const std::string& path : paths) {
        // Finds the end of the second folder below PMS_TEMP: "/nb/PMS_TEMP/DSL/0900/a/" gives
        // "/nb/PMS_TEMP/DSL/0900". The 9 is the length of "PMS_TEMP" and its slash.
        const std::size_t staging = path.find("PMS_TEMP"), family = path.find('/', staging + 9),
                          end = path.find('/', family + 1);
        // All three need the test: after a failed search, adding to npos wraps to a small number,
        // so the next search can still find some slash near the start of the path.
        if (staging == std::string::npos || family == std::string::npos || end == std::string::npos) continue;
        // Several paths can lead to the same folder. The check for existence keeps the later ones
        // from being logged as failures once the first has removed it.
        if (const std::string folder = path.substr(0, end);
            CPMSCommonFunctions::isDirectoryExists(folder) && CPMSCommonFunctions::removePath(folder) != 0)
            LogProcess::Warn("OUTPUT_DATA_FILE_ERROR: Fail to delete dir: " + folder);
    }
}

std::string CGroupBulkNBFileCompressor::getTarPath(EnNBFileType type) {
    if (type == kIl2sFolder) return "IL2S/";
    const auto kind = std::ranges::find(kKinds, type, &StNBFileKind::type);
    if (kind != std::end(kKinds) && type != Adsl) return std::string(kind->archive) + "/";
    // DSLAM is the proper place for kDslamFolder, so only other types cause the warning.
    if (type != kDslamFolder) LogProcess::Warn("Invalid File Type, zipping the files into DSL dir");
    return "DSLAM/";
}

CGroupBulkNBFileCompressorForSeg::CGroupBulkNBFileCompressorForSeg(CGroupBulkNBFileWriter& writer)
    : NBFileCompressor(writer, kSixHours) {}

// Returns the seconds until the first run and between runs. At 13:20, 80 minutes of the six hours
// have passed; with a delay of 20, the first run comes after 280 + 300 + 20 = 600 minutes, at
// 23:20, for the period that ends at 18:00. The outer % 360 makes the first part 0 exactly on a
// boundary, instead of a whole period.
std::pair<long, long> segmentTimer(const refl::CDateTime& now) {
    const std::tm time = now.As_tm();
    const int intoSixHours = (time.tm_hour * 60 + time.tm_min) % 360,
              delay = setting("PMS_NB_DLM_GENERATE_DELAY_TIME_MINS_FOR_SEG");
    return {((360 - intoSixHours) % 360 + 300 + delay) * 60L, 6 * 3600};
}

// ---- all types of files

NorthboundFiles& NorthboundFiles::getInstance() {
    static auto& instance = *new NorthboundFiles; // never destroyed, because the library stays loaded
    return instance;
}

NorthboundFiles::NorthboundFiles()
    : writer(kNorthboundFiles,
             [this](stNBFileGenInfo file) {
                 // The cast gives both branches the type of the common base class; the conditional
                 // operator couldn't combine the two different compressor classes by itself.
                 NBFileCompressor& queue =
                     isSegment(file.type) ? static_cast<NBFileCompressor&>(compressorForSeg) : compressor;
                 queue.pushQueue(std::move(file));
             }),
      compressor(writer),
      compressorForSeg(writer),
      deleter(kArchives) {}

void NorthboundFiles::start() {
    writer.activate(setting("NB_DLM_FILE_WRITER_THREAD_NUM"));
    const refl::CDateTime now = CollectClock::instance().now();
    compressor.startTimer(compressionTimer(now));
    compressorForSeg.startTimer(segmentTimer(now));
    deleter.start();
}

// Requests files for the hour that ends at periodEnd: a Dsl file for every device, and before it
// an Eth file for the listed device types.
void NorthboundFiles::generateNBFileForMendedData(u32 devId, refl::CDateTime periodEnd) {
    constexpr std::uint16_t withEthernet[] = {41, 2389, 2390, 2391};
    // If the lookup leaves this at 0, which isn't in the list, the device gets just the Dsl file.
    std::uint16_t deviceType = 0;
    CDeviceAdapterInterfaces::GetDevTypeIDByDevID(devId, deviceType);
    const refl::CDateTime start = periodEnd - std::chrono::hours(1);
    if (std::ranges::find(withEthernet, deviceType) != std::end(withEthernet))
        writer.generateNBFile({.devId = devId, .type = Eth, .start = start, .end = periodEnd});
    writer.generateNBFile({.devId = devId, .type = Dsl, .start = start, .end = periodEnd});
}

} // namespace dlm
