#pragma once

#include "snmp/session.h"

inline constexpr int SNMPv3_MP_OK = -1401, SNMPv3_MP_ERROR = -1400, SNMPv3_USM_OK = 1400, SNMPv3_USM_ERROR = 1401;

// The SNMPv3 users of this process, by engine id, name and, if known, the address of their device.
// Authentication: 1 none, 2 MD5, 3 SHA-1, 4 SHA-224, 5 SHA-256, 6 SHA-384, 7 SHA-512.
// Privacy: 1 none, 2 DES, 4 AES-128, 20 AES-192, 21 AES-256.
class ZARVO_API USM {
public:
    int add_usm_user(const OctetStr& engineId, const OctetStr& user, int authProtocol, const OctetStr& authPassword,
                     int privProtocol, const OctetStr& privPassword,
                     const UdpAddress& at = {}); // SNMPv3_USM_OK: added or replaced
};

class ZARVO_API v3MP { // a handle: all objects refer to the same users and engines
public:
    v3MP(const OctetStr& ownEngineId, unsigned boots, int& status); // SNMPv3_MP_OK if the id has 1 to 32 bytes
    static v3MP* instance();                                        // never null
    USM* get_usm();                                                 // never null

    // Deletes the engine's boots, time and address. Also SNMPv3_MP_OK for an unknown one. Needed when a device's clock
    // went back: until then it ignores our messages.
    int remove_engine_id(const OctetStr&);
};

namespace snmp {
// An answer of type Pdu::Report is a refusal: 0x39000A03 to 0x39000A08, or Failed for an unknown reason.
ZARVO_API int reportCode(const Pdu&);

ZARVO_API OctetStr lastEngineAt(const UdpAddress&); // the last engine that answered there; empty: none
} // namespace snmp

ZARVO_API int ZARVOGetEngineID(const UdpAddress&, OctetStr& engineId, Snmp&); // snmp::Ok; otherwise the id is empty
// The same without waiting. The callback gets the id, or an empty one if there is no answer. Returns the same codes as
// get.
ZARVO_API int ZARVOGetEngineID(const UdpAddress&, Snmp&, std::function<void(const OctetStr& engineId)>);
inline int ZARVOSnmpv3AddUser(const OctetStr& engineId, const OctetStr& user, int authProtocol,
                              const OctetStr& authPassword, int privProtocol, const OctetStr& privPassword,
                              const UdpAddress& at = {}) {
    return v3MP::instance()->get_usm()->add_usm_user(engineId, user, authProtocol, authPassword, privProtocol,
                                                     privPassword, at);
}

// The file has one line for each engine: its id in hexadecimal, a blank, and the counter.
ZARVO_API int getBootCounter(const std::string& file, const OctetStr& engineId,
                             unsigned& boots); // 0; -1 no entry; -2 no file; -3 unreadable
ZARVO_API int saveBootCounter(const std::string& file, const OctetStr& engineId, unsigned boots); // 0
