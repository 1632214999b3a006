#pragma once

#include "bulk-device/object_tree.h"
#include "bulk-device/uploads.h"

// The tables of bulk_file_mib.h as a device keeps them: tasks that write a file each period, and uploads. What further
// objects are written below the arc is kept as it is.
class BulkFileTables : public ObjectTree {
public:
    struct Faults {
        int rows = 20; // of the task table; a table with so many is full
        Oid refused;   // no SET may name an object below it
    };
    BulkFileTables(Faults, Uploads&);

    void endOfPeriod(); // running tasks write their file, which the device uploads by itself

    Refusal check(const std::vector<Vb>&) const override;
    void store(const std::vector<Vb>&) override;

private:
    bool isTakenBySameResources(const std::vector<Vb>&, const std::string& row) const;
    void removeRow(std::string_view table, const std::string& row);
    void countRows();
    void upload(const std::string& row);

    const Faults m_faults;
    Uploads& m_uploads;
};
