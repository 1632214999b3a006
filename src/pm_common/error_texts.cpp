#include "common/result_codes.h"
#include "pm_common/texts.h"
#include "snmp/session.h"

#include <algorithm>
#include <cstdio>

namespace {

struct ErrorText {
    uint32_t code;
    const char* text;
};

constexpr ErrorText kTexts[] = {
    // ascending
    {rc::EncodeFailed, "The message cannot be encoded"},
    {rc::DecodeFailed, "The message cannot be read"},
    {rc::Failed, "The operation failed"},
    {rc::NoMemory, "Out of memory"},
    {rc::InvalidDeviceId, "No such device"},
    {rc::NoDeviceOfType, "No device of this type"},
    {rc::SendFailed, "The message could not be sent, or was not answered"},
    {rc::NoOperands, "The formula has no operands"},
    {rc::MissingRecord, "Nothing was given or found"},
    {rc::EmptyInput, "Empty input"},
    {rc::NoMibIndex, "The resource has no MIB index"},
    {rc::DeviceOffline, "The device is offline"},
    {rc::BadPath, "The path or the task manager is not available"},
    {rc::DirectoryFailed, "The directory cannot be used"},
    {rc::DiskFull, "The disk is full"},
    {rc::FileVanished, "The file is not there"},
    {rc::FileFailed, "The file cannot be read or written"},
    {rc::NoConnection, "The database is not available"},
    {rc::QueryFailed, "The database query failed"},
    {rc::InsertFailed, "Rows could not be inserted"},
    {rc::DeleteFailed, "Rows could not be deleted"},
    {rc::IndexFailed, "The index could not be made"},
    {rc::StatementFailed, "The database operation failed"},
    {rc::NoRows, "Nothing found in the database"},
    {rc::SeveralRows, "More than one row found"},
    {rc::NoCollectionLeft, "No collection is left to work on"},
    {rc::InvalidCollection, "The collection is not valid"},
    {rc::NoneSucceeded, "No collection succeeded"},
    {rc::NotRegistered, "The collection is not registered"},
    {rc::NothingToChange, "Nothing to change"},
    {rc::RequestNotSent, "The request was not sent"},
    {rc::NoPdu, "No SNMP request could be built"},
    {rc::UnknownMibOid, "The formula names an unknown MIB object"},
    {rc::PlanNotCached, "The schedule policy is not loaded"},
    {rc::UnknownPlan, "No such schedule policy"},
    {rc::NoIndicators, "No indicators for this device"},
    {rc::NoSnmpData, "The device gave no data"},
    {rc::UnknownOperation, "Unknown operation"},
    {rc::LoadFailed, "Loading failed"},
    {rc::RowsNotStored, "The data were not stored"},
    {rc::UnknownTemplate, "No such template"},
    {rc::NeManagerUnreachable, "The NE manager does not answer"},
    {rc::EmptyRequest, "The request is empty"},
    {rc::NoValue, "The object has no value"},
    {rc::NoSnmpSession, "No SNMP session"},
    {rc::DeviceTimeout, "The device does not answer"},
    {rc::NoSnmpTarget, "The device cannot be reached by SNMP"},
    {rc::V3UserFailed, "The SNMPv3 user could not be registered"},
    {rc::SnmpFailed, "The SNMP request failed"},
    {rc::NoNewRecord, "No new record"},
    {rc::UnknownCollection, "No such collection"},
    {rc::CollectionExists, "The collection exists already"},
    {rc::NoSlaTemplate, "No SLA template"},
    {rc::DeviceTableFull, "The device's task table is full"},
    {rc::NoBulkAttributes, "The device type has no bulk attributes"},
    {rc::NothingToDelete, "Nothing to delete"},
    {rc::NullTask, "No collect task"},
    {rc::NoDeviceId, "No device id"},
    {rc::NoDeviceIp, "The device has no address"},
    {rc::NoDeviceInfo, "No information about the device"},
    {rc::NoDeviceProperty, "No properties of the device"},
    {rc::NoDeviceProtocol, "The device's protocol is not known"},
    {rc::NoSnmpParameters, "The device has no SNMP parameters"},
    {rc::DeviceIdZero, "The device id is 0"},
    {rc::NoTypeInfo, "The device type is not known"},
    {rc::NoTypeVersionInfo, "The version of the device type is not known"},
    {rc::NoVersionName, "The device's version is not known"},
    {rc::NoZone, "The device's time zone is not known"},
    {rc::NoNeTime, "The time of the NE could not be worked out"},
    {rc::NoUtcTime, "The UTC time could not be worked out"},
    {0x39000A03, "SNMPv3: the device does not support this security level"},
    {0x39000A04, "SNMPv3: outside the device's time window"},
    {0x39000A05, "SNMPv3: the device does not know the user"},
    {0x39000A06, "SNMPv3: the device has another engine id"},
    {0x39000A07, "SNMPv3: wrong authentication protocol or password"},
    {0x39000A08, "SNMPv3: wrong privacy protocol or password"},
    {rc::SlaPathFailed, "The SLA test could not be set up"},
    {rc::NoExtAttributes, "The resource has no further attributes"},
    {rc::PlainTemplate, "Not an SLA template"},
    {rc::ProcessStopping, "The process is stopping"},
    {rc::FormulaInvalid, "The formula is not valid, or only a part succeeded"},
    {rc::NoAdapter, "No adapter for this device type"},
    {rc::NoFtpAccount, "No account for file transfer"},
    {rc::IndicatorNotSupported, "The device does not support the indicator"},
    {rc::NoCollectionsOfDevice, "The device has no collections"},
    {rc::NoFileType, "The indicator group has no file type"},
    {rc::IndicatorListFailed, "The indicators could not be read"},
    {rc::NotInitialised, "Not started yet"},
    {rc::EmptyMibIndex, "The MIB index is empty"},
    {rc::DeviceRefused, "The device refused the task"},
    {rc::DeviceRefusedResource, "The device refused the resource"},
    {rc::ChangeRunning, "Another change is running"},
    {0x3BB00001, "The file transfer failed"},
    {0x3BB00007, "The server refused user or password"},
    {rc::PreviousUnfinished, "The previous operation has not finished"},
};
static_assert(std::ranges::is_sorted(kTexts, {}, &ErrorText::code));

} // namespace

std::string getErrorMsg(int64_t code) {
    const auto known = std::ranges::lower_bound(kTexts, code, {}, [](const ErrorText& e) { return int64_t(e.code); });
    if (known != std::end(kTexts) && known->code == code) return known->text;
    if (code < 0x01000000) return Snmp::error_msg(code);
    char text[32];
    std::snprintf(text, sizeof text, "Error 0x%llX", static_cast<unsigned long long>(code));
    return text;
}
