#include "adapters/bulk_file/plug_in.h"
#include "adapters/bulk_file/testing/every_family.h"
#include "adapters/bulk_file/testing/every_plug_in.h"
#include "adapters/bulk_file/testing/format_file.h"
#include "adapters/dlm/CDLMAdapterInterface.h"
#include "adapters/dlm/family.h"
#include "adapters/dlm/settings.h"

namespace {

struct DlmFamily : bulk_file::PlugIn<dlm::kFamily, dlm::CDLMDBInterface, dlm::CDLMDeviceNormalTaskAdapter,
                                     dlm::CDLMAdapterInterface> {
    static constexpr EnCollectorType kCollectorType = EnCollectorType::Bulk;
    static constexpr const char* kLibrary = "pm_adapter_dlm";
    static constexpr std::span<const NumberSetting> kSettings = kDlmSettings;
    static void prepare(const TestInstallation& installation) {
        installation.run("INSERT INTO TDT_INDICATOR_GRP_FILE_TYPE VALUES (7, 6), (8, 6)");
        writeFormat(installation, "NB_DLM_DSL_Format.xml", {"1001", "1002", "1003"});
    }
};
INSTANTIATE_TYPED_TEST_SUITE_P(Dlm, EveryFamily, DlmFamily);
INSTANTIATE_TYPED_TEST_SUITE_P(Dlm, EveryPlugIn, DlmFamily);

} // namespace
