#pragma once

#include "bulk-device/object_tree.h"
#include "bulk-device/uploads.h"

// A device's tables of bulk_statistics_mib.h.
class BulkStatisticsTables : public ObjectTree {
public:
    // `history` is the folder for the tasks' files, from which a file server offers them; empty: they aren't fetched.
    // SETs of objects below `refused` fail.
    BulkStatisticsTables(std::string history, Oid refused, Uploads&);

    void endOfPeriod(); // each task writes a file, and uploads it when its transfer period is over

    Refusal check(const std::vector<Vb>&) const override;
    void store(const std::vector<Vb>&) override;

private:
    void removeRow(std::string_view rowStatus, const std::string& index);
    void writeFile(const std::string& task);
    void upload(const std::string& server, const std::string& task, int number);
    void uploadList(const std::string& server, const std::string& files);

    const std::string m_history;
    const Oid m_refused;
    Uploads& m_uploads;
};
