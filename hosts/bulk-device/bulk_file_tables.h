#pragma once

#include "bulk-device/agent.h"
#include "bulk-device/uploads.h"

#include <map>

// The tables of bulk_file_mib.h as a device keeps them: tasks that write a file each period, and uploads. What further
// objects are written below the arc is kept as it is.
class BulkFileTables : public Mib {
public:
    struct Faults {
        int rows = 20; // of the task table; a table with so many is full
        Oid refused;   // no SET may name an object below it
    };
    BulkFileTables(Faults, Uploads&);

    void endOfPeriod(); // running tasks write their file, which the device uploads by itself

    const Vb* find(const Oid&) const override;
    const Vb* next(const Oid&) const override;
    Refusal check(const std::vector<Vb>&) const override;
    void store(const std::vector<Vb>&) override;

private:
    int number(std::string_view column, u32 row) const; // 0: none
    std::string text(std::string_view column, u32 row) const;
    std::vector<u32> rowsOf(std::string_view rowStatus) const;
    bool isTakenBySameResources(const std::vector<Vb>&, u32 row) const;
    void put(Vb);
    void removeRow(std::string_view table, u32 row);
    void countRows();
    void upload(u32 row);

    const Faults m_faults;
    Uploads& m_uploads;
    std::map<Oid, Vb> m_objects;
};
