#pragma once

// Requests to the managers of network elements. Each NE has an owner: the process that manages it.
#include "asn_command/asn_command.h"

#include <concepts>
#include <iterator>
#include <map>

namespace NEP {

ZARVO_API int GetDevOwner(CProcID& owner, u32 neId); // 0: found
ZARVO_API CProcID OwnerOf(u32 neId);                 // the default manager, if the NE is unknown

inline u32 neIdOf(const AsnTinyInt& id) { return id.asUnsigned(); }                           // lists of plain NE ids
template <class Record> u32 neIdOf(const Record& record) { return record.neID.asUnsigned(); } // lists of records

class ZARVO_API CAsnNECmd : public CAsnCmd {
    friend struct CNEPHelper;
};

struct CNEPHelper {
    ZARVO_API static void New_SingleNECmdImpl(CAsnNECmd&, u32 neId, u32 cmdCode, const AsnType& request,
                                              std::chrono::seconds timeout);

    // neList is part of the request, or the request itself. Each owner gets the request with its part of the list.
    // Afterwards the list is complete again.
    template <class List> static void New_MultiNECmdImpl(CAsnNECmd& cmd, u32 cmdCode, const AsnType& request,
                                                         List& neList, std::chrono::seconds timeout);
};

class ZARVO_API CAsnNEMgrBcastCmd : public CAsnCmd { // to every NE manager
public:
    CAsnNEMgrBcastCmd(u32 cmdCode, const AsnType& request, std::chrono::seconds timeout);
};

template <class List> void CNEPHelper::New_MultiNECmdImpl(CAsnNECmd& cmd, u32 cmdCode, const AsnType& request,
                                                          List& neList, std::chrono::seconds timeout) {
    const List whole = neList;
    cmd.leaveSilentAlone();
    std::map<CProcID, List> shares;
    for (const auto& ne : whole) shares[OwnerOf(neIdOf(ne))].push_back(ne);
    for (auto& [owner, share] : shares) {
        neList = std::move(share);
        cmd.add(owner, cmdCode, request, timeout);
    }
    neList = whole;
}

// Sends a request to the manager of an NE and waits for the answer. Returns 0, or the reason why there is none. Use
// AskManager for information that the manager has itself: it returns immediately while the manager isn't responding.
constexpr u32 kNotAnswered = 0x39000012;
ZARVO_API u32 AskManager(u32 neId, u32 cmdCode, const AsnType& request, AsnTarget response,
                         std::chrono::seconds timeout);
ZARVO_API u32 AskNE(u32 neId, u32 cmdCode, const AsnType& request, AsnTarget response, std::chrono::seconds timeout);

} // namespace NEP
