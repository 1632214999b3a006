#pragma once

// IGP links. They refer to their ports by id, NE and address, and to their NEs by native id.
#include "resource_proxy/links.h"

namespace resource_proxy {

namespace CResProxyQueryResByResType {

// Returns one page of the links that match the conditions.
u64 QueryIGPLink(int userId, const Conditions&, Resources&, const std::string& reqMarker, std::string& rspMarker);

u64 GetIGPLinkResInfoFromInventory(const Filters&, StAnswerMap& links); // by native id
u64 QueryInterfaceInfoByLtpID(const std::list<std::string>& ltpIds, const std::string& alias, StAnswerMap& ports);
u64 QueryNEInfoByMEID(const std::list<std::string>& meIds, const std::string& name, const std::string& asNumber,
                      StAnswerMap& nes);
void ConstructIGPLinkResourceList(const StAnswerMap& links, const StAnswerMap& ports, const StAnswerMap& nes,
                                  Resources&);

} // namespace CResProxyQueryResByResType

// Finds ports and NEs by the names that IGP links use.
struct PortIPAndNENativeId {
    std::string neNativeId, ipv4;
    auto operator<=>(const PortIPAndNENativeId&) const = default;
};
class IGPLinkEnds {
public:
    IGPLinkEnds(const StAnswerMap& ports, const StAnswerMap& nes);
    // Null: unknown. Unnumbered ports of an NE share an address, so the one that the link names comes first.
    const Attributes* port(const std::string& ltpId, const std::string& meId, const std::string& ipv4) const;
    const Attributes* ne(const std::string& meId) const;

private:
    const StAnswerMap& m_byId;
    std::map<PortIPAndNENativeId, const Attributes*> m_ports;
    std::map<std::string, const Attributes*> m_nes;
};

} // namespace resource_proxy
