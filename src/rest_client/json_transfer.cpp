#include "rest_client/json_transfer.h"

#include "json_helpers/json_utils.h"
#include "pm_common/settings.h"
#include "rest_client/wipe_string.h"
#include "tracelog/tracelog.h"
#include "zarvo_cipher/zarvo_cipher.h"

#include <cstdlib>

namespace {

template <class T>
bool tryConvert(T& member, T (Json::Value::*as)() const, const Json::Value& value, const char* failure) {
    try {
        member = (value.*as)();
        return true;
    } catch (const Json::Exception&) {
        LogProcess::Warn(failure);
        return false;
    }
}

bool needExtQxDevInfo() {
    std::string value;
    if (FrameUtil::GetUserCfgInfo("PM", "QORVANE_NEED_EXT_QX_DEV_INFO", value) != 0 || value.empty()) return true;
    return std::atoi(value.c_str()) != 0;
}

} // namespace

const JsonTransferImpl& JsonTransferImpl::getInstance() {
    static const JsonTransferImpl instance(needExtQxDevInfo());
    return instance;
}

void JsonTransferImpl::nameElements(Json::Value& object, const char* list, const char* name) {
    if (!object.isMember(list)) return;
    for (Json::Value& element : object[list]) {
        Json::Value named;
        named[name] = element;
        element = std::move(named);
    }
}

bool JsonTransferImpl::convert(const Json::Value& value, int32_t& member) {
    return tryConvert(member, &Json::Value::asInt, value, "Exception caught while parsing int value");
}

bool JsonTransferImpl::convert(const Json::Value& value, uint32_t& member) {
    return tryConvert(member, &Json::Value::asUInt, value, "Exception caught while parsing unsigned int value");
}

bool JsonTransferImpl::convert(const Json::Value& value, double& member) {
    return tryConvert(member, &Json::Value::asDouble, value, "Exception caught while parsing double value");
}

bool JsonTransferImpl::convert(const Json::Value& value, std::string& member) {
    return tryConvert(member, &Json::Value::asString, value, "Exception caught while parsing String value");
}

bool JsonTransferImpl::convert(const Json::Value& value, ProtectedText& member) {
    std::string plain;
    tryConvert(plain, &Json::Value::asString, value, "Exception caught while parsing StringPass value");
    ZARVOAESCipher::encryptEx(plain, member.stored);
    wipeString(plain);
    return true;
}

void JsonTransferImpl::transfer(const Json::Value& document, uint32_t& timestamp) const {
    if (!document.isObject()) {
        timestamp = 0;
        LogProcess::Warn("Invalid timestamp response recieved");
    } else if (!document["timestamp"].isNull())
        convert(document["timestamp"], timestamp);
}

void JsonTransferImpl::complete(const Json::Value& object, StSnmpCredParams& record) const {
    readText(object["value"], record.snmpParaList);
}

void JsonTransferImpl::complete(const Json::Value& object, StTelnetCredParams& record) const {
    readText(object["value"], record.telnetPara);
}
