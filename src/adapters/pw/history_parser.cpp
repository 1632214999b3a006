/*
 * Turns one device's history file into performance reports. parseSysInfo reads the number of lines
 * and the time, parseValue stores an object for each resource and indicator group, and
 * saveDataToDB makes the reports and passes them on. The three steps need this order because they
 * hand their results over in members. Resources once found are kept in CBulkPWStaticInfo's single
 * instance, and one that is new there is written to the database before it is reported. Lines
 * whose resource can't be found are logged and left out.
 */
#include "adapters/pw/history_parser.h"

#include "adapters/pw/found_resources.h"
#include "adapters/pw/history_lines.h"
#include "adapters/pw/oam_tasks.h"
#include "bulk_engine/entry/bulk_engine.h"
#include "collect_core/store_records.h"
#include "loggers/pms_logger.h"
#include "pm_common/failure.h"
#include "pm_common/inventory.h"

#include <algorithm>
#include <array>
#include <charconv>
#include <cstdlib>

namespace pw {

namespace {

constexpr int kMainType = 1731;
constexpr std::string_view kPriority = "PRI";
// The attributes that identify a resource, in the order of its description.
constexpr std::array<std::string_view, 10> kIdentity{"TYPE",     "VC_ID",   "VC_TYPE", "VSI_NAME", "CVLAN_ID",
                                                     "PVLAN_ID", "PEER_IP", "PORT",    "MAC",      "RMEP"};

std::string afterLast(std::string_view text, char mark) { // "": there is none
    const std::size_t at = text.rfind(mark);
    return at == text.npos ? std::string() : std::string(text.substr(at + 1));
}

// Periods begin at a full quarter of an hour; devices write their files a few minutes later.
refl::CDateTime periodOf(const refl::CDateTime& written) {
    // A file written at 10:17:42 is 2 minutes late and belongs to 10:15:00. More than 4 minutes
    // after a quarter, the time only loses its seconds: 10:22:30 becomes 10:22:00.
    const std::tm fields = written.As_tm();
    const int late = fields.tm_min % 15;
    return written - std::chrono::seconds(fields.tm_sec) - std::chrono::minutes(late <= 4 ? late : 0);
}

std::string resourceText(std::string_view attributes) { // without the priority
    std::string text;
    forEachAttribute(attributes, [&](std::string_view name, std::string_view value) {
        if (name != kPriority) (((text += text.empty() ? "" : ",") += name) += ' ') += value;
    });
    return text;
}

std::string percentage(std::string_view share) {
    // from_chars accepts neither leading spaces nor a plus sign, so they are cut off first. Text
    // that isn't a number leaves the 0, while "0.125" gives "12.50000000".
    double value = 0;
    share.remove_prefix(std::min(share.find_first_not_of(" +"), share.size()));
    std::from_chars(share.data(), share.data() + share.size(), value);
    char text[350]; // the largest number has 309 digits
    return {text, std::to_chars(text, std::end(text), value * 100.0, std::chars_format::fixed, 8).ptr};
}

} // namespace

// ---- lines

u32 CPWBulkDataParserY1731History::parseSysInfo() {
    // If the first line isn't SysName, the second is taken for it unchecked. The header lines
    // after it are found by position alone.
    if (getOneLine().find("SysName") == std::string_view::npos) getOneLine();
    getOneLine();
    getOneLine();
    m_lineCount = std::strtol(afterLast(getOneLine(), '=').c_str(), nullptr, 10);
    if (const u32 code = changeStringToDataTime(afterLast(getOneLine(), '='), m_collectTime)) {
        failure(rc::Failed, "ChangeStringToDataTime Get Data error.");
        return code;
    }
    m_collectTime = periodOf(m_collectTime);
    return rc::Ok;
}

u32 CPWBulkDataParserY1731History::parseValue() {
    getOneLine();
    getOneLine();
    for (long i = 0; i < m_lineCount; ++i) {
        const std::string_view line = getOneLine();
        if (line.empty()) return failure(rc::Failed, "The file has fewer lines than its header says");
        if (line.find("EVPN") != line.npos) {
            LogProcess::Warn("Found EVPN in res_id while parse value, need to continue, the line string is: " +
                             std::string(line));
            continue;
        }
        // Without a semicolon both parts are empty, so findResource fails and the line is dropped,
        // but not the file. The views point into the line and stay in m_vctObjectData until
        // saveDataToDB has used them, so the text behind getOneLine must last that long.
        const std::size_t end = line.rfind(';');
        const std::string_view attributes = end == line.npos ? std::string_view() : line.substr(0, end);
        if (const u32 code = getResIndex(attributes, line.substr(end == line.npos ? line.size() : end + 1)))
            return failure(code, "Fetching Res Index Failed For Attributes:" + std::string(attributes));
    }
    if (!m_vctObjectData.empty()) return rc::Ok;
    LogProcess::Warn("Empty m_vctObjectData List Found, Returning :(");
    return rc::EmptyInput;
}

// Stores one object for each pair of resource type and group that the mapping gives for the line's
// TYPE and PRI. An unknown resource only loses its own line, but a failed mapping ends parseValue.
u32 CPWBulkDataParserY1731History::getResIndex(std::string_view attributes, std::string_view values) {
    std::array<std::string_view, kIdentity.size()> identity;
    std::string_view priority;
    forEachAttribute(attributes, [&](std::string_view name, std::string_view value) {
        const auto known = std::ranges::find(kIdentity, name);
        if (known != kIdentity.end())
            identity[std::size_t(known - kIdentity.begin())] = value;
        else if (name == kPriority)
            priority = value;
    });
    (m_description = "NE = ") += std::to_string(m_devId);
    // An attribute that the line lacks leaves its place between the bars empty. PRI isn't
    // included, so lines that differ only in priority share a description, and with it the
    // resource.
    for (std::size_t i = 0; i < identity.size(); ++i) (m_description += i > 0 ? "|" : "") += identity[i];

    StResource resource;
    if (findResource(attributes, resource) != rc::Ok) return rc::Ok; // the other lines are still reported
    const std::string type(identity[0]), level(priority);
    std::vector<std::pair<u32, u32>> groups;
    if (const u32 code = CPWDBInterface::getInstance().getResTypeToIndicatorMapping(type, level, groups))
        return failure(code, "Failed to get ResourceType To Indicator Mapping For :( " + type + "|" + level);
    for (std::size_t i = 0; i < groups.size(); ++i) {
        const auto [resTypeId, indiGrpId] = groups[i];
        m_vctObjectData.push_back(
            {resTypeId, indiGrpId, i + 1 < groups.size() ? resource : std::move(resource), attributes, values});
    }
    return rc::Ok;
}

// Expects m_description to be that of these attributes, as getResIndex has just set it, because
// the answer is stored under it. Failures aren't stored, so an unknown resource is looked up again
// the next time it is named.
u32 CPWBulkDataParserY1731History::findResource(std::string_view attributes, StResource& resource) const {
    constexpr int user = 10;
    CBulkPWStaticInfo& known = CBulkPWStaticInfo::getInstance();
    if (known.getResDetailsFromMap(m_description, resource) == rc::Ok) return rc::Ok;
    std::list<StMibIndexResAttrPair> described;
    forEachAttribute(attributes, [&](std::string_view name, std::string_view value) {
        if (name != kPriority) described.push_back({std::string(name), std::string(value)});
    });
    std::list<_StResIdNamePair> found;
    const int code = described.empty()
                         ? 0 // an empty description would match every resource
                         : CLoadResourceCommonInterface::getResIdbyIndex(user, m_devId, {described}, found);
    if (code != 0 || found.empty() || found.back().strResID.empty()) {
        failure(u32(code), m_description + " getResAttributes Failed");
        return rc::Failed;
    }
    resource = {found.back().strResID, found.back().strResName};
    known.insertResDetailsInMap(m_description, resource);
    return rc::Ok;
}

// ---- reporting the values

u32 CPWBulkDataParserY1731History::saveDataToDB() {
    CBulkPWStaticInfo& known = CBulkPWStaticInfo::getInstance();
    u32 result = rc::Ok;
    // An object that fails doesn't stop the others. One that can't be registered is passed over,
    // one without a report counts as success, and of several failed reports the last code is
    // returned.
    for (StY1731ObjectData& object : m_vctObjectData) {
        if (!known.checkResource(m_devId, object.resource, object.ulResTypeID) && !registerResource(object)) continue;
        ReportPtr report = makeReport(object);
        if (const u32 code = report ? reportData(std::move(report)) : u32{rc::Ok}) result = code;
    }
    // One message covers all the new resources, so it waits for the end of the loop. Its failure
    // is only logged and doesn't change the result.
    if (!m_hasNewResource)
        LogProcess::Warn("[y1731]>>> No resource is added for the device...");
    else if (sendAutoInstaneNotificationToPMS(m_devId) != rc::Ok)
        LogProcess::Warn("[y1731]>>> Failed to Send auto instance notification to PMSDm.");
    known.deleteInvalidResource(m_devId);
    return result;
}

u32 CPWBulkDataParserY1731History::reportData(ReportPtr report) {
    ReportList one;
    one.push_back(std::move(report));
    return u32(processPMData(&one, &g_pBulkColMemPool));
}

bool CPWBulkDataParserY1731History::registerResource(const StY1731ObjectData& object) {
    CBulkPWStaticInfo& known = CBulkPWStaticInfo::getInstance();
    const StResource& resource = object.resource;
    // The table comes first, so a resource is only inserted as known once its row is written.
    // Otherwise its details are withdrawn and saveDataToDB skips the object.
    if (CPWDBInterface::updatePMSDBTbl(m_devId, object.ulResTypeID, kMainType, int(object.ulResTypeID),
                                       resourceText(object.attributes), resource) != rc::Ok) {
        known.deleteResDetailsFromMap(resource.resID);
        LogProcess::Warn("Failed to Update PMS_Y1731_RESOURCE table For:" + resource.resID + "/" + resource.resName);
        return false;
    }
    known.insertResource(m_devId, resource, object.ulResTypeID, true);
    return m_hasNewResource = true;
}

// Returns null if no active collection wants this resource and group, or if no value belongs to an
// indicator. Otherwise the resource's ID and name move into the report, so an object can only be
// used once.
ReportPtr CPWBulkDataParserY1731History::makeReport(StY1731ObjectData& object) {
    CollectTaskPtr task;
    CollectionPtr collection;
    if (CPWOAMTaskMgr::getCollectTaskByResource(m_devId, object.resource.resID, object.ulIndiGroupID, task,
                                                collection) != rc::Ok) {
        if (LogProcess::isDebugEnabled())
            LogProcess::Debug(object.resource.resID +
                              "  Search the FDN failed. May be no monitor instance or FDN is wrong");
        return nullptr;
    }
    const std::vector<HistoryColumn>& columns = columnsOf(task, collection->uTmplID, object.ulResTypeID);
    auto report = std::make_unique<StructResourceData>();
    report->lstIndiValue.reserve(columns.size());
    EOAM_Y1731_CO_FUNC_DecodeRLE(object.values, m_decoded);
    auto column = columns.begin();
    // Values and columns advance together: "5@3,7,2@2," is decoded to 5, 5, 5, 7, 2, 2, so the
    // fourth column gets 7. A column without an indicator still uses up its value. Surplus values
    // are ignored, and columns without a value are missing from the report.
    forEachEnded(m_decoded, ',', [&](std::string_view text) {
        if (column == columns.end()) return;
        const HistoryColumn& meaning = *column++;
        if (!meaning.indicator) return;
        // The indicator is added before its text is examined, so an empty text, N or E still
        // yields an entry, though one without a value.
        std::optional<std::string>& value = report->lstIndiValue.emplace_back(*meaning.indicator).strValue;
        if (text.empty() || text == "N" || text == "E") return;
        if (meaning.isPercentage)
            value = percentage(text);
        else
            value.emplace(text);
    });
    if (report->lstIndiValue.empty()) {
        LogProcess::Warn("EMPTY pResrcData->lstIndicatorRecord, Releasing Memory For ResId::" + object.resource.resID);
        return nullptr;
    }
    report->uDevID = m_devId;
    report->strResID = std::move(object.resource.resID);
    report->strResName = std::move(object.resource.resName);
    report->varMonitorTime = report->varNEMonitorTime = m_collectTime;
    report->uIndiGroupID = task->ulIndiGroupID;
    report->uGranularity = task->ulGranularity;
    return report;
}

const std::vector<HistoryColumn>& CPWBulkDataParserY1731History::columnsOf(const CollectTaskPtr& task, u32 templateId,
                                                                           u32 resTypeId) {
    // The key holds the task itself, which keeps it alive, so no later task can get its address
    // and match an old entry. References into a std::map survive further insertions, so makeReport
    // can use the result directly. The resource type only goes into the log.
    const auto [known, isNew] = m_columns.try_emplace({task, templateId});
    if (!isNew) return known->second;
    std::vector<std::pair<int, int>> measured;
    CPWOAMTaskMgr::getMeasureTypeEndTypeMap(templateId, measured);
    CPMSLogger::writeLog({EnLogLevel::Info}, "Device ID %u, Indicator Group ID %u, and Resource Type ID %u%s", m_devId,
                         task->ulIndiGroupID, resTypeId,
                         measured.size() == 2
                             ? " uses service OAM. Parsing device file by mapping NMS indicators to device indicators."
                             : " uses normal OAM. Parsing device file, the old fashioned way.");
    return known->second = updateIndiListForServiceOAM(task->vecIndicator, measured);
}

} // namespace pw
