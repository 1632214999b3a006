/*
 * Turns a line of text into a call of a plug-in function, and the outcome into JSON text. answerOf
 * finds the signature by the function's name, loads the library and passes the symbol to callAs,
 * which casts it and lets call convert the arguments. read and toJson walk through lists and
 * reflected fields recursively. answerTo turns a thrown std::exception into an "error" member, so
 * a bad question still gets an answer.
 */
#include "resource-proxy/questions.h"

#include "common/resource_list_plugin.h"
#include "json_helpers/json_utils.h"
#include "typereflect/Fields.h"

#include <dlfcn.h>
#include <map>
#include <sstream>
#include <stdexcept>
#include <tuple>

namespace {

using Json::Value;

// ---- records as JSON objects with their members' names

template <class T> constexpr bool isSingle = std::is_arithmetic_v<T> || std::same_as<T, std::string>;
// Tested by the same call with which read adds an element.
template <class T> constexpr bool isList = !isSingle<T> && requires(T & list) { list.emplace_back(); };

template <class T> Value toJson(const T& value) {
    // What follows is compiled for single values too, as there is no else, so the last branch has
    // to exclude them again.
    if constexpr (isSingle<T>) return value;
    Value json(isList<T> ? Json::arrayValue : Json::objectValue);
    if constexpr (isList<T>)
        for (const auto& element : value) json.append(toJson(element));
    else if constexpr (!isSingle<T>)
        refl::forEachField(
            value, [&](std::string_view name, const auto& member) { json[std::string(name)] = toJson(member); });
    return json;
}

template <class T> void read(const Value& json, T& value) { // members that are not named keep their value
    if constexpr (isSingle<T>)
        value = json.as<T>();
    else if constexpr (isList<T>)
        for (const Value& element : json) read(element, value.emplace_back());
    else
        refl::forEachField(value, [&](std::string_view name, auto& member) {
            if (const Value* given = json.find(name.data(), name.data() + name.size())) read(*given, member);
        });
}

// ---- calls

template <class T> constexpr bool isFilled =
    std::is_lvalue_reference_v<T> && !std::is_const_v<std::remove_reference_t<T>>;

template <class... Parameters> Value call(u64 (*function)(Parameters...), const Value& given) {
    // Owns the arguments during the call. Its elements are value-initialised, so a plain number
    // starts at 0 and a list empty.
    std::tuple<std::decay_t<Parameters>...> values;
    Value answer;
    std::apply(
        [&](auto&... value) {
            // Counts only the parameters that are read. For getResListByResType, elements 0, 1 and
            // 2 of the question go to the first three parameters, and the fourth, a non-const
            // reference, is left for the function to fill. An element that is missing reads as
            // null, which gives 0 or an empty list.
            Json::ArrayIndex next = 0;
            ((isFilled<Parameters> ? void() : read(given[next++], value)), ...);
            answer["code"] = Json::UInt64(function(value...));
            ((isFilled<Parameters> ? void(answer["filled"].append(toJson(value))) : void()), ...);
        },
        values);
    return answer;
}

template <class Function> Value callAs(void* function, const Value& given) {
    // Nothing checks the cast: the symbol must have been looked up under the name whose
    // declaration gave Function.
    return call(reinterpret_cast<Function*>(function), given);
}

// A key is both the name in a question and the symbol that dlsym looks up.
const std::map<std::string, Value (*)(void*, const Value&)> kFunctions{
    {"getResourceAttribute", callAs<decltype(getResourceAttribute)>},
    {"getResListByResID", callAs<decltype(getResListByResID)>},
    {"getResListByNeID", callAs<decltype(getResListByNeID)>},
    {"getResListByNeIDList", callAs<decltype(getResListByNeIDList)>},
    {"getResListByResType", callAs<decltype(getResListByResType)>},
    {"getPageResListByResType", callAs<decltype(getPageResListByResType)>},
    {"getUnMonitorResListByResType", callAs<decltype(getUnMonitorResListByResType)>},
    {"getResListByFdn", callAs<decltype(getResListByFdn)>},
    {"getMembersByResId", callAs<decltype(getMembersByResId)>},
    {"getCollectSideNEList", callAs<decltype(getCollectSideNEList)>},
    {"getRmepFun", callAs<decltype(getRmepFun)>},
    {"getMAFun", callAs<decltype(getMAFun)>},
};

Value answerOf(const std::string& question) {
    std::istringstream line(question);
    std::string plugin, name, arguments;
    std::getline(line >> plugin >> name, arguments);
    Value given;
    const auto function = kFunctions.find(name);
    if (function == kFunctions.end()) throw std::runtime_error("no function " + name);
    if (JsonUtils::ParseToJson(given, arguments) != 0 || !given.isArray())
        throw std::runtime_error("not a JSON array: " + arguments);
    // Only these two names become part of a library name; "../x" ends here, before dlopen.
    if (plugin != "pm_resource_proxy" && plugin != "pm_oam_resources") throw std::runtime_error("no plug-in " + plugin);
    void* const library = ::dlopen(("lib" + plugin + ".so").c_str(), RTLD_NOW | RTLD_LOCAL); // stays open
    void* const entry = library ? ::dlsym(library, name.c_str()) : nullptr;
    // Without a library dlsym is not called, so that dlerror still has the message of dlopen.
    if (!entry) throw std::runtime_error(::dlerror());
    return function->second(entry, given);
}

} // namespace

std::string answerTo(const std::string& question) {
    Value answer;
    try {
        answer = answerOf(question);
    } catch (const std::exception& e) {
        answer["error"] = e.what();
    }
    return JsonUtils::ToText(answer);
}
