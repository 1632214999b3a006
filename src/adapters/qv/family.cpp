#include "adapters/qv/family.h"

#include "pm_common/capabilities.h"

namespace qv {

using namespace bulk_file;

namespace {

constexpr auto kFormats = withCommonFormats(
    {{EnNBFileType::PnmCmTerminal, "PMS_NB_DLM_PNM_TERMINAL_FORMAT_FILE", "NB_DLM_PNM_CM_TERMINAL_Format.xml"}});

void fillRow(StTaskRow& row, const stCollectionTask& task, const StDeviceInfo&,
             const structBulkDevTypeAttr& attributes) {
    const bool isSpecial = attributes.attrCode == 21;
    row.mode = isSpecial ? 3 : 2;
    row.period =
        isSpecial && task.ulGranularity == 360 ? 4 : getBulkPollingPeriod(static_cast<int>(task.ulGranularity));
}

u32 capItems(const stCollectionTask& task, std::set<int>& items) {
    static auto& formats = *new CLoadBulkStaticInfo(kFormats);
    return formats.fillCapItemList(task, items);
}

} // namespace

// This adapter also uses the tasks that DLM has stored.
const Family kFamily{
    .adapter = "dlm", .former = "kz", .name = "QV", .fillRow = fillRow, .capItems = capItems, .changesRows = false};

int getBulkPollingPeriod(int minutes) {
    switch (minutes) {
    case 30: return 2;
    case 60: return 3;
    case 360:
    case 1440: return 5;
    default: return 1;
    }
}

} // namespace qv
