#pragma once

// Requests to the managers of network elements: each NE has an owner, the process that manages it.
#include "asn_command/asn_command.h"

#include <concepts>
#include <iterator>
#include <map>

namespace NEP {

ZARVO_API int GetDevOwner(CProcID& owner, u32 neId); // 0 = found
ZARVO_API CProcID OwnerOf(u32 neId);                 // of one that nobody knows: the default manager

inline u32 neIdOf(const AsnTinyInt& id) { return id.asUnsigned(); }                           // lists of plain NE ids
template <class Record> u32 neIdOf(const Record& record) { return record.neID.asUnsigned(); } // lists of records

class ZARVO_API CAsnNECmd : public CAsnCmd {
    friend struct CNEPHelper;
};

struct CNEPHelper {
    ZARVO_API static void New_SingleNECmdImpl(CAsnNECmd&, u32 neId, u32 cmdCode, const AsnType& request,
                                              std::chrono::seconds timeout);

    // neList is a part of the request, or the request itself: each owner gets the request with its own share of the
    // list, which is whole again afterwards.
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

// Asks the manager of one NE and waits for its answer: 0, or why there is none. What the manager knows by itself is
// asked of it with AskManager: that ends at once while the manager is silent.
constexpr u32 kNotAnswered = 0x39000012;
ZARVO_API u32 AskManager(u32 neId, u32 cmdCode, const AsnType& request, AsnTarget response,
                         std::chrono::seconds timeout);
ZARVO_API u32 AskNE(u32 neId, u32 cmdCode, const AsnType& request, AsnTarget response, std::chrono::seconds timeout);

} // namespace NEP
