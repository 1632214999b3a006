#pragma once

#include "json_helpers/json_utils.h"
#include "rest_client/access_parameters.h"
#include "rest_client/records.h"
#include "rest_client/wipe_string.h"
#include "typereflect/Fields.h"

#include <json/value.h>

#include <concepts>
#include <string_view>
#include <tuple>
#include <type_traits>

template <class T>
concept PlainRecord = !std::same_as<T, Json::Value> && !std::derived_from<T, InstancesReq>;

// Converts records to JSON and back. A record is an object with a key for each member, a list is an array. Empty lists
// are omitted. `adapt` and `complete` handle the exceptions that a peer needs.
//
// Reading only sets members that are in the document. Elements are appended to lists. Values of the wrong type are
// logged and skipped.
class JsonTransferImpl {
public:
    explicit JsonTransferImpl(bool needExtQxDevInfo) : m_needExtQxDevInfo(needExtQxDevInfo) {}
    // Depends on QORVANE_NEED_EXT_QX_DEV_INFO at the time of the first call.
    static const JsonTransferImpl& getInstance();

    template <std::derived_from<InstancesReq> Request>
    void transfer(const Request& request, Json::Value& document) const {
        put(document, "emsInfo", request.emsInfo);
        std::apply([&](const auto&... member) { (put(document, member.key, member.value), ...); }, membersOf(request));
        adapt<Request>(document);
    }
    template <PlainRecord Record> void transfer(const Record& record, Json::Value& document) const {
        document = toJson(record);
    }

    template <class Record> void transfer(const Json::Value& document, Record& record) const {
        if constexpr (isList<Record>)
            read(document, record);
        else
            readMembers(document, record);
    }
    void transfer(const Json::Value& document, uint32_t& timestamp) const; // 0 if the document isn't an object

private:
    template <class T> static constexpr bool isList = requires(T& list) { list.emplace_back(); };
    template <class T> static constexpr bool isScalar = std::is_arithmetic_v<T> || std::same_as<T, std::string>;

    // ---- writing

    template <class T> struct Member {
        const char* key;
        const T& value;
    };
    template <class T> Member(const char*, const T&) -> Member<T>;

    static auto membersOf(const CreateInstancesReq& r) {
        return std::tuple(Member{"instancePacket", r.instancePacket});
    }
    static auto membersOf(const UpdateInstancesStatusReq& r) {
        return std::tuple(Member{"instIDList", r.instIDList}, Member{"updateType", r.updateType});
    }
    static auto membersOf(const DeleteInstancesReq& r) { return std::tuple(Member{"instIDList", r.instIDList}); }
    static auto membersOf(const UpdateInstancesReq& r) {
        return std::tuple(Member{"updateType", r.updateType}, Member{"instancePacket", r.instancePacket});
    }
    static auto membersOf(const DeleteDeviceReq& r) { return std::tuple(Member{"deviceIDList", r.deviceIDList}); }
    static auto membersOf(const UpdateDevInfoReq& r) { return std::tuple(Member{"neInfoList", r.neInfoList}); }
    static auto membersOf(const UpdateResInfoReq& r) { return std::tuple(Member{"resInfoList", r.resInfoList}); }
    static auto membersOf(const StSyncOSSResInfoReq& r) {
        return std::tuple(Member{"lstNESynchOssResInfo", r.lstNESynchOssResInfo});
    }
    static auto membersOf(const GetResourceCountReq& r) { return std::tuple(Member{"resTypeID", r.resTypeID}); }
    static auto membersOf(const SynchAllReq& r) {
        return std::tuple(Member{"syncType", r.syncType}, Member{"lstIds", r.lstIds});
    }
    static auto membersOf(const StEmsVersionSyncReq& r) {
        return std::tuple(Member{"strUpgradedEMSVersion", r.strUpgradedEMSVersion});
    }
    static auto membersOf(const StSyncStaticDataReq& r) {
        return std::tuple(Member{"strTableName", r.strTableName}, Member{"isSyncComplete", r.isSyncComplete},
                          Member{"columnNameList", r.columnNameList}, Member{"rowData", r.rowData});
    }
    static auto membersOf(const StIndiDataReq& r) { return std::tuple(Member{"lstNEIndiData", r.lstNEIndiData}); }
    static auto membersOf(const GetSyncNEReq& r) { return std::tuple(Member{"syncType", r.syncType}); }
    static auto membersOf(const QDVSRollBackReq&) { return std::tuple(); }
    static auto membersOf(const stQDVSHistoryDataReq& r) {
        return std::tuple(Member{"strStartTime", r.strStartTime}, Member{"strEndTime", r.strEndTime},
                          Member{"lstQDVSDQRes", r.lstQDVSDQRes}, Member{"extAttrList", r.extAttrList});
    }

    template <class T> void put(Json::Value& object, std::string_view key, const T& member) const {
        if constexpr (isList<T>)
            if (member.empty()) return;
        object[std::string(key)] = toJson(member);
    }

    template <class T> Json::Value toJson(const T& value) const {
        Json::Value result; // null for empty lists, and for records that only have empty lists
        if constexpr (isScalar<T>)
            result = value;
        else if constexpr (isList<T>)
            for (const auto& element : value) result.append(toJson(element));
        else {
            refl::forEachField(value, [&](std::string_view key, const auto& member) { put(result, key, member); });
            adapt<T>(result);
        }
        return result;
    }

    template <class T> void adapt(Json::Value& object) const {
        if constexpr (std::same_as<T, StNeInfo>) {
            if (!m_needExtQxDevInfo) object.removeMember("extendedQxDevInfo");
        } else if constexpr (std::same_as<T, StScheduleInfo>)
            nameElements(object, "policyDays", "policyDay");
        else if constexpr (std::same_as<T, DeleteDeviceReq>)
            nameElements(object, "deviceIDList", "deviceID");
        else if constexpr (std::same_as<T, UpdateInstancesStatusReq>) {
            if (object.isMember("instIDList"))
                for (Json::Value& id : object["instIDList"]) id.removeMember("deviceID");
        }
    }
    static void nameElements(Json::Value& object, const char* list, const char* name); // 3 becomes {"name": 3}

    // ---- reading

    static bool convert(const Json::Value& value, int32_t& member);
    static bool convert(const Json::Value& value, uint32_t& member);
    static bool convert(const Json::Value& value, double& member);
    static bool convert(const Json::Value& value, std::string& member);
    static bool convert(const Json::Value& value, ProtectedText& member);

    template <class T> void read(const Json::Value& value, T& member) const {
        if constexpr (isList<T>) {
            if (!value.isArray()) return;
            for (const Json::Value& element : value) {
                typename T::value_type fresh{};
                if constexpr (requires { convert(element, fresh); }) {
                    if (!convert(element, fresh)) continue;
                } else
                    readMembers(element, fresh);
                member.push_back(std::move(fresh));
            }
        } else if constexpr (requires { convert(value, member); })
            convert(value, member);
        else {
            T fresh{};
            readMembers(value, fresh);
            member = std::move(fresh);
        }
    }

    template <class T> void readMembers(const Json::Value& object, T& record) const {
        if (!object.isObject()) return;
        refl::forEachField(record, [&](std::string_view key, auto& member) {
            const Json::Value* value = object.find(key.data(), key.data() + key.size());
            if (value != nullptr && !value->isNull()) read(*value, member);
        });
        complete(object, record);
    }

    template <class T> void complete(const Json::Value&, T&) const {}
    void complete(const Json::Value&, StIdVersionNum& record) const { record.flag = 0; }
    void complete(const Json::Value&, StIndiInfo& record) const { record.tcaInfoList.clear(); }
    void complete(const Json::Value& object, StSnmpCredParams& record) const;
    void complete(const Json::Value& object, StTelnetCredParams& record) const;

    // A JSON document inside a text.
    template <class T> void readText(const Json::Value& value, T& member) const {
        std::string text;
        Json::Value document;
        if (!value.isNull()) convert(value, text);
        if (JsonUtils::ParseToJson(document, text) == 0) read(document, member);
        wipeString(text);
    }

    const bool m_needExtQxDevInfo;
};
