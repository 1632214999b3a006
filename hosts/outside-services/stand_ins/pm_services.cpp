#include "messages/commands.h"
#include "outside-services/stand_ins/inventory.h"
#include "outside-services/stand_ins/services.h"

#include "messages/asnrcgetsyncdata.h"
#include "messages/q_pms_collector_server.h"
#include "messages/qcommon.h"
#include "tracelog/tracelog.h"
#include "zarvo_sdk/server_paths.h"

#include <filesystem>
#include <regex>

namespace fs = std::filesystem;
using namespace q_PMS_Collector_Server;

namespace {

constexpr u16 kPmServer = 3010, kDataSynchronisation = 3014, kTextFiles = 3015, kTl1Agent = 47;

// Parses a rule such as "CET-1CEST,M3.5.0,M10.5.0/3". Offsets are in minutes east of UTC.
AsnEmsIfZoneInfo zoneOf(const std::string& rule) {
    static const std::regex form(
        R"(([A-Za-z]+)([-+]?\d+)(?:([A-Za-z]+),M(\d+)\.(\d)\.(\d)(?:/(\d+))?,M(\d+)\.(\d)\.(\d)(?:/(\d+))?)?)");
    AsnEmsIfZoneInfo zone;
    std::smatch part;
    if (!std::regex_match(rule, part, form)) return zone;
    const auto number = [&](int index, int otherwise = 0) {
        return part[index].matched ? std::stoi(part[index]) : otherwise;
    };
    zone.iZone = -60 * number(2);
    zone.strZoneName = AsnOcts(part[1].str());
    if (!part[3].matched) return zone;
    const auto change = [&](int first) {
        AsnDayLightRuleStruc change;
        change.iMonth = number(first);
        change.iWeekofMonth = number(first + 1);
        change.iDayOfWeek = number(first + 2);
        change.iHour = number(first + 3, 2);
        change.iDayLightRuleType = 1;
        return change;
    };
    zone.iDayLightOffset = zone.iZone + 60;
    zone.oDayLightStartRule = change(4);
    zone.oDayLightEndRule = change(8);
    return zone;
}

// For collectors without access to the inventory.
AsnlstRemoteDevAllInfo remoteDevices(const qcommon::QAsnNEIDList& neIds) {
    AsnlstRemoteDevAllInfo devices;
    auto row = installed::devices(installed::neIds(neIds));
    const auto number = [&](const char* column) { return row[column].as<u32>(); };
    const auto text = [&](const char* column) { return AsnOcts(row[column].as<std::string>()); };
    while (row.FetchNextRow()) {
        auto& device = devices.Append();
        device.nDevID = number("DEV_ID");
        device.nDevProtocol = number("PROTOCOL");

        auto& basic = device.oDevBasicInfo;
        basic.usDevTypeID = number("DEV_TYPE_ID");
        basic.nDevVersionID = number("DEV_VERSION_ID");
        basic.strDevTypeName = text("DEV_TYPE_NAME");
        basic.ulDevId = number("DEV_ID");
        basic.strDevVersion = text("VERSION_NAME");
        basic.strDevDetailVersion = text("DETAIL_VERSION");
        basic.strDeviceName = text("DEV_NAME");
        basic.strDeviceIpAddress = text("IP_ADDR");
        basic.cZoneInfo = zoneOf(text("TIME_ZONE"));

        auto& property = device.oDevProperty;
        property.iDevID = number("DEV_ID");
        property.strDevSubnetMask = text("SUBNET_MASK");
        property.strDevIPAddr = text("IP_ADDR");
        property.strDevMACAddr = text("MAC_ADDR");
        property.strDevName = text("DEV_NAME");
        property.iPort = number("PORT");
        property.iDevVersion = number("DEV_VERSION_ID");
        property.iDevTypeID = number("DEV_TYPE_ID");
        property.strDevDetailVersion = text("DETAIL_VERSION");

        auto& snmp = device.oDevSNMPPara;
        snmp.iVersion = number("SNMP_VERSION");
        snmp.szGetCommunity.assign(text("GET_COMMUNITY"));
        snmp.szSetCommunity.assign(text("SET_COMMUNITY"));
        snmp.iPort = number("SNMP_PORT");
        snmp.iStatusPollInterval = number("STATUS_POLL_INTERVAL");
        snmp.iConfPollInterval = number("CONF_POLL_INTERVAL");
        snmp.iTimeout = number("TIMEOUT");
        snmp.iRetries = number("RETRIES");
        snmp.iUseGetBulk = number("USE_GET_BULK");
        snmp.iMinRepeat = number("MIN_REPEAT");
        snmp.iMaxRepeat = number("MAX_REPEAT");
        snmp.szDevstrUserName = text("USER_NAME");
        snmp.szContextName = text("CONTEXT_NAME");
        snmp.szContextID = text("CONTEXT_ID");
        snmp.iAuthProto = number("AUTH_PROTOCOL");
        snmp.szAuthPwd.assign(text("AUTH_PWD"));
        snmp.iPrivProto = number("PRIV_PROTOCOL");
        snmp.szPrivPwd.assign(text("PRIV_PWD"));
        snmp.szLocation = text("LOCATION");
        snmp.szEngineID = text("ENGINE_ID");

        auto& type = device.oDevTypeInfo;
        type.iDevSeriesID = number("SERIES_ID");
        type.iDevTypeID = number("DEV_TYPE_ID");
        type.iDevVersionID = number("DEV_VERSION_ID");
        type.iProtocol = number("TYPE_PROTOCOL");
        type.iDaemoniProcID = number("NE_MGR_PROC");
        type.strDevSeriesName = text("SERIES_NAME");
        type.strDevTypeName = text("DEV_TYPE_NAME");
        type.strDevVersionName = text("VERSION_NAME");
        type.strDevSysOID = text("SYS_OID");
    }
    return devices;
}

// Moves the files before it answers, because the sender then deletes its own copies.
std::optional<std::string> takeDataFiles(const CmdMSG& msg) {
    ASNRCGetSyncData::AsnPMDataTransferInfo info;
    std::string root, body;
    if (!AsnDecode(info, msg.body) || !ns_zarvosdk_wrap::GrxGetRootPath(root)) return {};
    const fs::path folder = info.currentFolderName.text(); // …/<indicator group>/<date>/<time>
    const fs::path date = folder.parent_path();
    const fs::path target =
        fs::path(root) / "synchronised" / date.parent_path().filename() / date.filename() / folder.filename();
    try {
        fs::create_directories(target);
        for (const auto& file : fs::directory_iterator(folder))
            if (file.is_regular_file()) fs::rename(file.path(), target / file.path().filename());
        fs::remove(folder);
    } catch (const fs::filesystem_error& error) {
        LogProcess::Warn(std::string("Data files were not fetched: ") + error.what());
        return {};
    }
    AsnEncode(AsnNull{}, body);
    return body;
}

} // namespace

std::vector<Service> pmServices() {
    return {
        {kPmServer, cmd::GetRemoteDevices, answers<qcommon::QAsnNEIDList>(remoteDevices)},
        {kPmServer, cmd::TestWithAttributes}, // test results
        {kPmServer, cmd::TestCollections},
        {kPmServer, cmd::ReportDevices},
        {kPmServer, cmd::CustomPeriodSet},
        {kPmServer, cmd::DumpData},
        {kPmServer, cmd::CMD_FWD_DELETE_COLLECTIONS_TO_PMSDM},
        {kDataSynchronisation, cmd::AnnounceFiles, takeDataFiles},
        {kTextFiles, cmd::WriteTextFile},
        {kTl1Agent, cmd::TL1FileReady},
    };
}
