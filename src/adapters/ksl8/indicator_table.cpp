#include "adapters/ksl8/indicator_table.h"

#include "adapters/bulk_statistics/bulk_statistics_mib.h"
#include "adapters/ksl8/device_access.h"
#include "pm_common/texts.h"

namespace ksl8 {

u32 CKSL8IndicatorMibTable::changeIndicatorsOnDevice(const std::string& task, u32 number,
                                                     const IndicatorList& indicators, int rowStatus,
                                                     const IndicatorCfgMap& byIndicator) {
    const std::string rows = CPMSCommonFunctions::EncodeAscii(task) + '.' + std::to_string(number) + '.';
    for (const IndicatorPtr& indicator : indicators)
        addToVBList(bulk_statistics::kIndicatorRowStatus,
                    rows + std::to_string(deviceIndicator(byIndicator, indicator->ulIndicatorID)),
                    std::int32_t(rowStatus));
    Pdu sent;
    if (sendLogged("DEV_COMMUN_ERROR:Set operation failed.", sent) == 0) return rc::Ok;
    const int refused = CKSL8RouterAdapterCommonFunctions::GetErrInfoOfBulkTaskFailed(*m_pStSnmpDeviceInfo, sent);
    return static_cast<u32>(std::max(refused, 1));
}

} // namespace ksl8
