#pragma once

// A link is five objects of the inventory: itself, and an NE and a port at either end. This is how they are asked for,
// and how they become a record.
#include "pm_common/inventory.h"
#include "resource_proxy/utility.h"

#include <initializer_list>
#include <span>

namespace resource_proxy {

using Attributes = StAnswerMap::mapped_type;
const std::string& text(const Attributes&, const char* name); // "" when absent

struct LinkEnds { // none is null
    const Attributes *link, *srcNe, *dstNe, *srcPort, *dstPort;
};

// ---- asking

struct LinkUrlInfo {
    UrlInfo link, srcne, dstne, srcport, dstport;
};

// What links name by these attributes, each once.
std::list<std::string> namedBy(const StAnswerMap& links, std::initializer_list<const char*> attributes);

struct EndQuery {
    const UrlInfo& urlInfo;
    std::initializer_list<const char*> references; // attributes of the links
    StAnswerMap& answer;
    std::string failed; // for the log
};
u64 queryEnds(const StAnswerMap& links, std::initializer_list<EndQuery>);

// ---- making records

struct ExtAttribute { // an attribute of a record, and where it comes from
    const char* key;
    const Attributes* LinkEnds::*object;
    const char* name;
    std::string (*show)(const std::string&) = nullptr;   // none: the value as it is
    bool (*isShown)(const Attributes& object) = nullptr; // none: always
};
void addAttributes(std::span<const ExtAttribute>, const LinkEnds&, stResourceKeyInfo&);

std::string speed(const std::string& bandwidth); // "" for what is no number
std::string withoutTrailingBlanks(const std::string&);
std::string number(const std::string&);   // its leading digits; without one "0"
bool isLinkLocal(const Attributes& port); // only such a port's index is asked for

stResourceKeyInfo linkRecord(int mainType, int subType, const Attributes& link);

struct LinkType {
    int mainType, subType;
    u32 pmsResType;     // that the device type of the A end has to support
    const char* typeId; // in the inventory
    const char* moc;
    const char* query; // its name in the log
    void (*fill)(const LinkType&, const LinkEnds&, Resources&);
};
extern const LinkType kIPLink;
u64 queried(const LinkType&, u64 code);                // the code, logged unless it is 0
const LinkType* linkTypeOf(int mainType);              // null: another kind of resource
const LinkType& linkTypeOfMoc(const std::string& moc); // for any other text the virtual link

constexpr int kIGPLink = 7340582, kIGPLinkSubType = 205; // read by queries of their own: igp_links.h

namespace CResProxyUtility {
LinkUrlInfo initLinkUrlInfo();
void FillLink(const LinkType&, const LinkEnds&, Resources&);
void FillIPLink(const LinkType&, const LinkEnds&, Resources&);
std::string fillActState(const std::string& operateState);
std::string getLinkIDFromNativeID(const std::string& nativeId); // "a:77:b": "77"
} // namespace CResProxyUtility
} // namespace resource_proxy
