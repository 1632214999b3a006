/*
 * Keeps SNMP objects in one map sorted by OID, from which single objects and walks in OID order
 * are answered. Derived classes see the same map as tables: they build a cell's OID from column
 * and index, read it through at(), number() or text(), and change it with put(). They also supply
 * check() and store(), which decide on a SET and carry it out.
 */
#pragma once

#include "bulk-device/agent.h"
#include "zarvo_sdk/types.h"

#include <map>

// These are error-status numbers of the SNMP protocol, so they must not be renumbered.
enum SetStatus { WrongType = 7, WrongValue = 10, NoCreation = 11, InconsistentValue = 12, NotWritable = 17 };

inline bool isBelow(const Oid& oid, std::string_view arc) {
    const std::string text = oid.get_printable();
    return text.starts_with(arc) && (text.size() == arc.size() || text[arc.size()] == '.');
}

// The objects below an arc, sorted. A cell is identified by its column and index.
class ObjectTree : public Mib {
public:
    using Mib::Mib;

    const Vb* find(const Oid& oid) const override {
        const auto found = m_objects.find(oid);
        return found != m_objects.end() ? &found->second : nullptr;
    }
    const Vb* next(const Oid& oid) const override {
        // Strictly greater, and `oid` need not exist, so a walk can start at a column and moves on
        // with each step.
        const auto found = m_objects.upper_bound(oid);
        return found != m_objects.end() ? &found->second : nullptr;
    }

protected:
    static Oid cell(std::string_view column, std::string_view index) {
        return Oid(std::string(column) + '.' + std::string(index));
    }
    const Vb* at(std::string_view column, std::string_view index) const { return find(cell(column, index)); }
    int number(std::string_view column, std::string_view index) const { // 0: none
        int value = 0;
        if (const Vb* found = at(column, index)) found->get_value(value);
        return value;
    }
    std::string text(std::string_view column, std::string_view index) const {
        const Vb* found = at(column, index);
        return found ? found->get_printable_value() : "";
    }
    std::vector<std::string> indexesOf(std::string_view column) const {
        std::vector<std::string> indexes;
        for (const Vb* object = next(Oid(column)); object && isBelow(object->get_oid(), column);
             object = next(object->get_oid()))
            indexes.push_back(object->get_oid().get_printable().substr(column.size() + 1));
        return indexes;
    }
    void put(Vb binding) { m_objects.insert_or_assign(binding.get_oid(), std::move(binding)); }

    std::map<Oid, Vb> m_objects;
};

// Objects that only store what is written.
class PlainObjects : public ObjectTree {
public:
    using ObjectTree::ObjectTree;
    Refusal check(const std::vector<Vb>&) const override { return {}; }
    void store(const std::vector<Vb>& set) override {
        for (const Vb& binding : set) put(binding);
    }
};
