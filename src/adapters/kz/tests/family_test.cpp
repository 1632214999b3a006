#include "adapters/bulk_file/plug_in.h"
#include "adapters/bulk_file/testing/every_family.h"
#include "adapters/kz/family.h"

namespace {

struct KzFamily : bulk_file::PlugIn<kz::kFamily, kz::CKZDBInterface, kz::CKZDeviceNormalTaskAdapter> {
    static constexpr EnCollectorType kCollectorType = EnCollectorType::Bulk;
    static void prepare(const TestInstallation&) {}
};
INSTANTIATE_TYPED_TEST_SUITE_P(Kz, EveryFamily, KzFamily);

} // namespace
