#pragma once

// A link consists of five objects of the inventory: the link itself, and an NE and a port at each end. This file
// defines how they are queried and converted to a record.
#include "pm_common/inventory.h"
#include "resource_proxy/utility.h"

#include <initializer_list>
#include <span>

namespace resource_proxy {

using Attributes = StAnswerMap::mapped_type;
const std::string& text(const Attributes&, const char* name); // "" if it doesn't exist

struct LinkEnds { // none is null
    const Attributes *link, *srcNe, *dstNe, *srcPort, *dstPort;
};

// ---- queries

struct LinkUrlInfo {
    UrlInfo link, srcne, dstne, srcport, dstport;
};

// Everything that links refer to with these attributes, without duplicates.
std::list<std::string> namedBy(const StAnswerMap& links, std::initializer_list<const char*> attributes);

struct EndQuery {
    const UrlInfo& urlInfo;
    std::initializer_list<const char*> references; // attributes of the links
    StAnswerMap& answer;
    std::string failed; // for the log
};
u64 queryEnds(const StAnswerMap& links, std::initializer_list<EndQuery>);

// ---- records

struct ExtAttribute { // an attribute of a record, and its source
    const char* key;
    const Attributes* LinkEnds::*object;
    const char* name;
    std::string (*show)(const std::string&) = nullptr;   // null: the value is not changed
    bool (*isShown)(const Attributes& object) = nullptr; // null: always
};
void addAttributes(std::span<const ExtAttribute>, const LinkEnds&, stResourceKeyInfo&);

std::string speed(const std::string& bandwidth); // "" if it isn't a number
std::string withoutTrailingBlanks(const std::string&);
std::string number(const std::string&);   // its leading digits, or "0"
bool isLinkLocal(const Attributes& port); // the index is only queried for such ports

stResourceKeyInfo linkRecord(int mainType, int subType, const Attributes& link);

struct LinkType {
    int mainType, subType;
    u32 pmsResType;     // the device type of the A end must support it
    const char* typeId; // in the inventory
    const char* moc;
    const char* query; // its name for the log
    void (*fill)(const LinkType&, const LinkEnds&, Resources&);
};
extern const LinkType kIPLink;
u64 queried(const LinkType&, u64 code);                // returns the code; logs it unless it is 0
const LinkType* linkTypeOf(int mainType);              // null: it isn't a link
const LinkType& linkTypeOfMoc(const std::string& moc); // for any other text the virtual link

constexpr int kIGPLink = 7340582, kIGPLinkSubType = 205; // these have their own queries: igp_links.h

namespace CResProxyUtility {
LinkUrlInfo initLinkUrlInfo();
void FillLink(const LinkType&, const LinkEnds&, Resources&);
void FillIPLink(const LinkType&, const LinkEnds&, Resources&);
std::string fillActState(const std::string& operateState);
std::string getLinkIDFromNativeID(const std::string& nativeId); // "a:77:b": "77"
} // namespace CResProxyUtility
} // namespace resource_proxy
