/*
 * Describes the family's northbound files as constant tables and connects the three workers that
 * handle them. The writer passes each file it reports to the compressor's queue, and the
 * compressor is built with a reference to the writer, so both live together in one object. Getting
 * the instance only wires them; start() has to follow before periodic work begins.
 */
#include "adapters/kz/northbound_files.h"

#include "adapters/kz/settings.h"
#include "pm_common/clock.h"
#include "pm_common/devices.h"

namespace kz {

using namespace bulk_file;

namespace {

using enum EnNBFileType;

// Dsl and Segment share one format file, so a change to that file affects both.
constexpr StFormatFile kFormats[] = {
    {Dsl, "PMS_NB_DLM_FORMAT_FILE", "NB_DLM_Format.xml"},
    {Segment, "PMS_NB_DLM_FORMAT_FILE", "NB_DLM_Format.xml"},
    {Adsl, "PMS_NB_DLM_KZ7000_FORMAT_FILE", "NB_DLM_KZ7000_Format.xml"},
    {Eth, "PMS_NB_DLM_CVLAN_ETH_FORMAT_FILE", "NB_DLM_CVALN_ETH_Format.xml"},
};

constexpr std::string_view kBase = "BASE_DIR_DLM_KZ7000", kAdsl[] = {"ADSL"};
constexpr StLeftovers kOldAdsl{.moved = kAdsl};
constexpr StNBFileKind kKinds[] = {
    {Dsl, "DSL", kBase, "DSLAM"},
    {Segment, "SEGMENT", kBase, "DSLAM"},
    {Adsl, "ADSL", kBase, "ADSL", "ADSL", &kOldAdsl},
    {Eth, "ETH", kBase, "DSLAM"},
};

constexpr StArchiveFolder kArchives[] = {{"BASE_DIR_DLM", "DSLAM"}, {kBase, "ADSL"}};

constexpr std::pair<int, EnNBFileType> kAdslLines[] = {{90033, Adsl}};
constexpr StEmptyFiles kHourly{.types = kAdslLines};

} // namespace

const NBFileFamily kNorthboundFiles{.writer = "CKZGroupBulkNBFileWriter",
                                    .kinds = kKinds,
                                    .formats = []() -> GroupFormats& {
                                        // Allocated on the first call and never deleted, so the
                                        // returned reference stays valid even while static objects
                                        // are destroyed at exit.
                                        static auto& formats =
                                            *new GroupFormats(kFormats, GroupFormats::Names::AsReported);
                                        return formats;
                                    },
                                    .joinsReports = true};

NorthboundFiles& NorthboundFiles::getInstance() {
    static auto& instance = *new NorthboundFiles; // never destroyed, because the library stays loaded
    return instance;
}

// The callback uses `compressor`, which is declared after `writer` and doesn't exist yet while
// `writer` is being constructed. It may only be called after this constructor has finished.
NorthboundFiles::NorthboundFiles()
    : writer(kNorthboundFiles, [this](stNBFileGenInfo file) { compressor.pushQueue(std::move(file)); }),
      compressor(writer, kHourly),
      deleter(kArchives, false) {}

void NorthboundFiles::start() {
    writer.activate(setting("NB_DLM_FILE_WRITER_THREAD_NUM"));
    compressor.startTimer(compressionTimer(CollectClock::instance().now()));
    deleter.start();
}

// Does nothing unless the lookup yields type 43; the type stays 0 if the lookup doesn't set it. A
// period end of 14:00 requests the Adsl file for 13:00 to 14:00.
void NorthboundFiles::emptyFileGenForMend(u32 devId, refl::CDateTime periodEnd) {
    std::uint16_t deviceType = 0;
    CDeviceAdapterInterfaces::GetDevTypeIDByDevID(devId, deviceType);
    if (deviceType == 43) writer.generateNBFile({devId, Adsl, periodEnd - std::chrono::hours(1), periodEnd});
}

} // namespace kz
