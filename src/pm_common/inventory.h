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

// A query: the objects of a class that match the conditions.
struct ZARVO_API UrlInfo {
    struct Condition {
        std::string attribute, op;
        std::list<std::string> values;
        std::string logOp; // how it is combined with the previous conditions: "and", "or"
    };
    std::string className, attributes; // "FixedNetworkLink"; a JSON array as text
    std::list<Condition> conditions;

    void insert(const std::string& op, const std::string& attribute, const std::string& value,
                const std::string& logOp);
    void insert(const std::string& attribute, const std::list<std::string>& values, const std::string& op);
};

namespace ZARVO_API CPMSCommonFunctions {
// Returns 0 for a 2xx response, otherwise the HTTP status, or rc::SendFailed if there was no response. A Json::Value is
// null if the response is not JSON. Blocks.
int sendUrlbyIR(const std::string& method, const std::string& path, std::string& answer, const Json::Value& body,
                int seconds);
int sendUrlbyIR(const std::string& method, const std::string& path, Json::Value& answer, const Json::Value& body,
                int seconds);
unsigned inventoryOutages();  // number of queries in this process that failed because the inventory was unavailable
unsigned inventoryFailures(); // these, and the queries that it rejected or answered with an internal error
void noteInventoryOutage();   // for other sources of the same data
std::string enodeURIParams(const std::string&); // RFC 3986; a line feed becomes %0A

void FillConditionValueForZarvo(const UrlInfo&, std::string& condition); // "{}" if there are no conditions
// Objects by "resId", or else by "nativeId"; the key is always added as "objId". Existing entries in the map are kept.
int parseRespFromRest(const std::string& body, const std::string& url, StAnswerMap&);
void SplitPack(size_t size, const std::list<std::string>&, std::map<int, std::list<std::string>>& packs);
uint32_t GetAttribFromRSS(const UrlInfo&, StAnswerMap&, const std::string& marker /* "0" first */,
                          std::string& nextMarker /* "" last */);
uint32_t SplitPackGetAttribFromRss(const std::string& attribute, const std::list<std::string>& values, const UrlInfo&,
                                   StAnswerMap&, const std::string& op /* "in", "not in" */);
void SetRestAndRssClassName(const std::string&); // for this thread; the class name is used if a UrlInfo has none
} // namespace CPMSCommonFunctions

// The inventory service for installations without an external one. Returns HTTP status and body for a request. Has no
// state.
namespace ZARVO_API inventory {
std::pair<int, Json::Value> answer(const std::string& method, const std::string& pathAndQuery, const Json::Value& body);
}

class ZARVO_API CLoadResourceCommonInterface { // the user id is ignored
public:
    // Operation 0: the interface index as a decimal number; 1: the object's own name on the device. Unknown resources
    // are skipped; returns 0 anyway.
    static uint32_t getResourceAttribute(uint32_t resTypeId, const std::string& tdtName, int userId,
                                         const std::list<StructResFilter>&, int attrOperation,
                                         std::list<StResAttrPair>&);
    // Each inner list describes a resource: the result contains those of the NE whose attributes include all pairs.
    static int getResIdbyIndex(int userId, uint32_t neId, const std::list<std::list<StMibIndexResAttrPair>>&,
                               std::list<_StResIdNamePair>&);
};
