#include "data_store/queries/history.h"
#include "common/constants.h"
#include "common/result_codes.h"
#include "common/text.h"
#include "data_store/queries/pm_rows.h"
#include "data_store/query.h"
#include "data_store/resources/lookups.h"
#include "dbgate/outage_watch.h"
#include "device_info/lookups.h"
#include <cmath>
#include <cstdlib>
#include <map>
#include <set>
#include <unordered_map>

namespace {

using qpfmpms::QAsnPMFilter, qpfmpms::QAsnPMRecordList;

enum QueryMode : int { ByFdn = 3, ByAssembledKey = 4, ByFdnToo = 5 };

struct StHisPMTableInfo { // the data of a group and period that a filter requests
    u32 indiGroupId = 0;
    int periodMinutes = 0;
    std::vector<structIndiFormulaInfo> columns;
};

struct StHisPMQueryInfo { // for a filter
    int startTime, endTime, queryMode;
    std::vector<StHisPMTableInfo> tables; // by group, then period
};

bool isSelective(const QAsnPMFilter& filter) { // it specifies the resources, so the device doesn't matter
    return filter.parameterNameList && !filter.parameterNameList->empty() && filter.pmLocationList &&
           !filter.pmLocationList->empty();
}

std::vector<int> fillPeriodListForGetHisPM(const QAsnPMFilter& filter) { // in minutes
    std::vector<int> periods;
    if (!filter.periodList) {
        LogProcess::Debug("Period List is NULL ");
        return periods;
    }
    for (const AsnOcts& period : *filter.periodList) {
        if (period.text() == "NA") continue;
        const int value = std::atoi(period.c_str());
        periods.push_back(value == 1 || value == 24 ? value * 60 : value); // 1 and 24 are hours
    }
    return periods;
}

std::vector<std::string> fillParameterListForGetHisPM(const QAsnPMFilter& filter) {
    std::vector<std::string> parameters;
    for (const AsnOcts& name : filter.parameterNameList.valueOrDefault()) parameters.push_back(name.text());
    if (parameters.empty()) LogProcess::Debug("Parameter Name list is NULL ");
    return parameters;
}

std::vector<u32> fillLocationListForGetHisPM(const QAsnPMFilter& filter) {
    std::vector<u32> locations;
    for (const AsnTinyInt location : filter.pmLocationList.valueOrDefault()) locations.push_back(location.asUnsigned());
    if (locations.empty()) LogProcess::Debug("PM Location list is NULL ");
    return locations;
}

// If a list is missing, everything matches. The same is true for empty lists, except for the periods.
u32 getTableAndColumnNamesForGetHisPM(dao::CSqlSession& session, const QAsnPMFilter& filter, StHisPMQueryInfo& info) {
    const auto parameters = fillParameterListForGetHisPM(filter);
    const auto locations = fillLocationListForGetHisPM(filter);
    return query(session, "CDBCollectionTableInterfaceDAO::getTableAndColumnNamesForGetHisPM_1__WrapSql",
                 {{"periods", fillPeriodListForGetHisPM(filter)},
                  {"anyPeriod", !filter.periodList},
                  {"parameters", parameters},
                  {"anyParameter", parameters.empty()},
                  {"locations", locations},
                  {"anyLocation", locations.empty()}},
                 [&](u32 group, int period, u32 indicator, std::string column) {
                     if (info.tables.empty() || info.tables.back().indiGroupId != group ||
                         info.tables.back().periodMinutes != period)
                         info.tables.push_back({group, period, {}});
                     info.tables.back().columns.push_back({.indicatorId = indicator, .columnName = std::move(column)});
                 },
                 {.failed = {}, .empty = {rc::NoRows, Say::Error, "No rows read."}});
}

std::string periodText(int minutes) {
    if (minutes == 1440) return "24h";
    if (minutes == 60) return "1h";
    return std::to_string(minutes) + "min";
}

bool isMissing(const std::string& value) {
    return value.starts_with(INVALID_VALUE_TEXT) && isInvalidValue(std::strtold(value.c_str(), nullptr));
}

std::string offsetText(const std::string& offset) {
    const double value = refl::CValue(offset).as<double>();
    if (isInvalidValue(value) || std::abs(value + 1) <= 1e-8) return "";
    return convertToString(value);
}

struct Object { // a monitored object, and what was found for it
    qcommon::QAsnUniResID id;
    QAsnPMRecordList records;
};
struct Resource {
    std::string resId;
    std::vector<Object*> objects; // those that request it
};
using Resources = std::unordered_map<long, Resource>; // by logic id

void FillDataRecord(const structPMDataReport& row, const StHisPMTableInfo& table, const Resource& resource) {
    for (Object* const object : resource.objects) {
        qpfmpms::QAsnPMRecord& record = object->records.Append();
        record.moObj.monObj.strFDN = resource.resId;
        record.moObj.monObj.strMOC = object->id.strMOC;
        record.moObj.monObj.neID = object->id.neID;
        record.startTime = record.endTime = row.collectTime.secs();
        record.period = periodText(table.periodMinutes);
        for (std::size_t i = 0; i < table.columns.size(); ++i) {
            qpfmpms::QAsnPMDataRecord& value = record.recordList.Append();
            value.indicatorID = table.columns[i].indicatorId;
            if (!isMissing(row.valueList[i])) value.value = row.valueList[i];
            if (!row.offsetText.empty()) value.offset = offsetText(row.offsetText);
        }
    }
}

// An object refers to a resource, or to all resources of a network element.
u32 findResources(dao::CSqlSession& session, int queryMode, std::list<Object>& objects, Resources& resources) {
    const auto elementKey = [](u32 neId) { return "NE=" + std::to_string(neId); };
    std::multimap<std::pair<u32, std::string>, Object*> byKey;
    std::vector<std::string> resIds;
    std::vector<u32> neIds;
    for (Object& object : objects) {
        const u32 neId = object.id.neID.asUnsigned();
        std::string key = object.id.strFDN.text();
        if (queryMode == ByAssembledKey) key = std::to_string(neId) + key + object.id.strMOC.text();
        key = dao::toUtf8(std::move(key)); // as it is stored
        if (key == elementKey(neId))
            neIds.push_back(neId);
        else
            resIds.push_back(key);
        byKey.emplace(std::pair(neId, std::move(key)), &object);
    }
    return query(session, "CDBCollectionTableInterfaceDAO::getFilterData__WrapSql",
                 {{"resIds", resIds}, {"neIds", neIds}},
                 [&](long logicId, std::string resId, u32 neId) {
                     std::vector<Object*> asking;
                     for (const std::string& key : std::set{resId, elementKey(neId)})
                         for (auto [one, end] = byKey.equal_range({neId, key}); one != end; ++one)
                             asking.push_back(one->second);
                     if (!asking.empty()) resources[logicId] = {std::move(resId), std::move(asking)};
                 },
                 {.failed = {}});
}

// Reads the stored data of a group and period.
u32 getIndiGroupIDFrmMap(dao::CSqlSession& session, const StHisPMQueryInfo& info, const StHisPMTableInfo& table,
                         const Resources& resources) {
    std::list<long> logicIds;
    for (const auto& [logicId, resource] : resources) logicIds.push_back(logicId);
    const refl::CDateTime begin(info.startTime, 0), end(info.endTime, 0);
    const PMQuestion question{logicIds,      begin,           end, table.indiGroupId, table.periodMinutes,
                              table.columns, {TableType::Raw}};
    PMRows rows;
    const u32 code = CDBCollectionTableInterface::readRows(session, question, Fold::None, rows);
    // There may be millions, so each row is deleted before the next is converted.
    for (; !rows.empty(); rows.pop_front()) FillDataRecord(rows.front(), table, resources.at(rows.front().logicId));
    return code == rc::NoRows ? rc::Ok : code;
}

u32 getFilterData(dao::CSqlSession& session, const QAsnPMFilter& filter, const StHisPMQueryInfo& info,
                  QAsnPMRecordList& records) {
    if (info.queryMode < ByFdn || info.queryMode > ByFdnToo) return rc::UnknownQueryMode;
    std::list<Object> objects;
    for (const qpfmpms::QAsnPMMonObj& one : filter.monObj) objects.push_back({one.monObj, {}});
    Resources resources;
    if (const u32 code = findResources(session, info.queryMode, objects, resources); code != rc::Ok) return code;

    u32 failure = rc::Ok;
    std::size_t failed = 0;
    for (const StHisPMTableInfo& table : info.tables) {
        const u32 code = getIndiGroupIDFrmMap(session, info, table, resources);
        if (code == rc::Ok) continue;
        if (code == rc::NoConnection) return code;
        failure = code;
        ++failed;
    }
    for (Object& object : objects) records.splice(records.end(), object.records);
    if (failed < info.tables.size()) return rc::Ok;
    LogProcess::Warn("data query failed for all indicator groups..... returning error");
    return failure;
}

// The types of the network elements in the filters. Without a known type, only selective filters have an answer.
struct DeviceTypes {
    std::map<u32, u16> byDevice;
    std::map<u16, std::string> tdtNames;

    u32 read(dao::CSqlSession& session, const qpfmpms::QAsnPMFilterList& filters) {
        std::list<u16> typeIds;
        for (const QAsnPMFilter& filter : filters) {
            const u32 neId = filter.neID.asUnsigned();
            u16 type = 0;
            if (isSelective(filter)) continue;
            const dao::OutageWatch watch;
            if (PMSGetDevTypeIDByDevID(neId, type) == rc::Ok) {
                byDevice.emplace(neId, type);
                typeIds.push_back(type);
            } else if (watch.sawOutage()) {
                return rc::NoConnection;
            } else {
                LogProcess::Warn("Failed to get device type ID by device ID, device ID - " + std::to_string(neId));
            }
        }
        const u32 code = CDBCollectionTableInterface::getTDTNameByDeviceTypeIDList(typeIds, session, tdtNames);
        if (code != rc::Ok)
            LogProcess::Info(
                "call method failed, Failed to get device type ID , TDT name map for device type ID list  ");
        return code;
    }

    bool isKnown(u32 neId) const {
        const auto type = byDevice.find(neId);
        if (type == byDevice.end())
            LogProcess::Warn("Device type ID not found");
        else if (!tdtNames.contains(type->second))
            LogProcess::Warn("TDT details not found");
        else
            return true;
        return false;
    }
};

} // namespace

u32 CDBCollectionTableInterface::GetHisPM(const qpfmpms::QAsnPMFilterList& filters, int startTime, int endTime,
                                          int queryMode, QAsnPMRecordList& records) {
    dao::CSqlSession session;
    DeviceTypes deviceTypes;
    if (const u32 code = deviceTypes.read(session, filters); code != rc::Ok) return code;

    LogProcess::Info("Total count is : " + std::to_string(filters.size()));
    std::size_t errors = 0;
    for (const QAsnPMFilter& filter : filters) {
        if (!isSelective(filter) && !deviceTypes.isKnown(filter.neID.asUnsigned())) continue;
        StHisPMQueryInfo info{startTime, endTime, queryMode, {}};
        u32 code = getTableAndColumnNamesForGetHisPM(session, filter, info);
        if (code != rc::Ok)
            LogProcess::Warn("getTableAndColumnNamesForGetHisPM has failed!!!");
        else
            code = getFilterData(session, filter, info, records);
        if (code == rc::NoConnection) return code; // the data may exist, but can't be read now
        if (code != rc::Ok) ++errors;
    }
    LogProcess::Info("Error count is : " + std::to_string(errors));
    return !filters.empty() && errors == filters.size() ? rc::Failed : rc::Ok;
}
