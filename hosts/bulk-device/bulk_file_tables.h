#pragma once

#include "bulk-device/object_tree.h"
#include "bulk-device/uploads.h"

// A device's tables of bulk_file_mib.h: tasks that write a file each period, and uploads. Other objects that are
// written below the arc are only stored.
class BulkFileTables : public ObjectTree {
public:
    struct Faults {
        int rows = 20; // of the task table; a table with so many is full
        Oid refused;   // SETs of objects below it fail
    };
    BulkFileTables(Faults, Uploads&);

    void endOfPeriod(); // running tasks write their files, which the device uploads on its own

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
