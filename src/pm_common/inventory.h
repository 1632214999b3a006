#pragma once

#include "zarvo_sdk/export.h"

#include <json/forwards.h>

#include <cstddef>
#include <cstdint>
#include <list>
#include <map>
#include <string>
#include <utility>

struct _StResIdNamePair;
struct StMibIndexResAttrPair;
struct StResAttrPair;
struct StructResFilter;

using StAnswerMap = std::map<std::string /* resId */, std::map<std::string, std::string>>;

// What is asked for: objects of a class that fulfil the conditions.
struct ZARVO_API UrlInfo {
    struct Condition {
        std::string attribute, op;
        std::list<std::string> values;
        std::string logOp; // with the conditions before it: "and", "or"
    };
    std::string className, attributes; // "FixedNetworkLink", the text of a JSON array
    std::list<Condition> conditions;

    void insert(const std::string& op, const std::string& attribute, const std::string& value,
                const std::string& logOp);
    void insert(const std::string& attribute, const std::list<std::string>& values, const std::string& op);
};

namespace ZARVO_API CPMSCommonFunctions {
// 0 for a 2xx answer; else the HTTP status, or 0x39000012 when there was no answer. An answer that is no JSON leaves
// JSON null. Blocks.
int sendUrlbyIR(const std::string& method, const std::string& path, std::string& answer, const Json::Value& body,
                int seconds);
int sendUrlbyIR(const std::string& method, const std::string& path, Json::Value& answer, const Json::Value& body,
                int seconds);
unsigned inventoryOutages();                    // how many questions of this process have found the inventory away
unsigned inventoryFailures();                   // these, and those that it could not answer
std::string enodeURIParams(const std::string&); // RFC 3986, a line feed as %0A

void FillConditionValueForZarvo(const UrlInfo&, std::string& condition); // "{}" without conditions
// Objects by "resId", else "nativeId"; the key is always added as "objId". Entries already in the map stay.
int parseRespFromRest(const std::string& body, const std::string& url, StAnswerMap&);
void SplitPack(size_t size, const std::list<std::string>&, std::map<int, std::list<std::string>>& packs);
uint32_t GetAttribFromRSS(const UrlInfo&, StAnswerMap&, const std::string& marker /* "0" first */,
                          std::string& nextMarker /* "" last */);
uint32_t SplitPackGetAttribFromRss(const std::string& attribute, const std::list<std::string>& values, const UrlInfo&,
                                   StAnswerMap&, const std::string& op /* "in", "not in" */);
void SetRestAndRssClassName(const std::string&); // of this thread; class name used when a UrlInfo has none
} // namespace CPMSCommonFunctions

// The inventory service of an installation without an outside one: HTTP status and body for one request. No state.
namespace ZARVO_API inventory {
std::pair<int, Json::Value> answer(const std::string& method, const std::string& pathAndQuery, const Json::Value& body);
}

class ZARVO_API CLoadResourceCommonInterface { // the user id has no effect
public:
    // Operation 0: the interface index as a plain decimal number; 1: the object's own name on the device. Unknown
    // resources give no pair; 0 all the same.
    static uint32_t getResourceAttribute(uint32_t resTypeId, const std::string& tdtName, int userId,
                                         const std::list<StructResFilter>&, int attrOperation,
                                         std::list<StResAttrPair>&);
    // Each inner list describes one resource: those of the NE whose attributes include every pair.
    static int getResIdbyIndex(int userId, uint32_t neId, const std::list<std::list<StMibIndexResAttrPair>>&,
                               std::list<_StResIdNamePair>&);
};
