/*
 * Keeps the last two samples of a resource's objects and matches the bindings of an answer to
 * them. takeUnusedMibObj() hands out an object at most once per answer, pushValue() shifts its
 * samples, and endOfAnswer() closes the answer and clears the marks for the next one. None of
 * these functions takes m_lock, so callers on several threads have to hold it.
 */
#include "snmp_collector/indicators/CSnmpMibObj.h"

#include <algorithm>

void CSnmpMibObj::pushValue(StSnmpValue sample) {
    stPrevValue = std::exchange(stCurValue, std::move(sample));
    // This also applies after a gap: the samples 5, none, 9 end with 9 in both values, so no
    // increase is computed across the gap.
    if (std::holds_alternative<std::monostate>(stPrevValue)) stPrevValue = stCurValue;
}

bool CSnmpMibObj::isValueOverturned(bool& wrapped) const {
    // Samples of different types cannot be compared. After this test std::get on the previous
    // sample cannot throw. `wrapped` is never reset here, so the caller has to initialize it.
    if (stCurValue.index() != stPrevValue.index()) return false;
    if (const auto* v = std::get_if<Unsigned>(&stCurValue)) {
        if (v->value < std::get<Unsigned>(stPrevValue).value) wrapped = true;
        return false;
    }
    if (std::holds_alternative<std::string>(stCurValue)) return false;
    return stCurValue < stPrevValue;
}

CSnmpMibObj* CSnmpMibObjList::takeUnusedMibObj(const Oid& oid, std::size_t asked) {
    const auto fits = [&](const CSnmpMibObj& object) { return !object.bUsed && object.strOid == oid; };
    CSnmpMibObj* found = nullptr;
    if (asked < objects.size() && fits(objects[asked]))
        found = &objects[asked];
    else if (const auto it = std::ranges::find_if(objects, fits); it != objects.end() && oid.valid())
        found = &*it;
    if (found) found->bUsed = true;
    return found;
}

void CSnmpMibObjList::endOfAnswer(std::span<const std::uint16_t> asked) {
    for (const std::uint16_t place : asked)
        if (!objects[place].bUsed) objects[place].pushValue({});
    for (CSnmpMibObj& object : objects) object.bUsed = false;
}
