#pragma once

#include "common/report_records.h"

#include <functional>
#include <string>
#include <sys/stat.h>
#include <vector>

struct TarEntry;

class PMFileInterface { // a file of a kind that the import can read
public:
    using Send = std::function<int(ReportList&)>; // takes the records; not 0: it takes no more
    virtual ~PMFileInterface() = default;
    virtual bool do_parse(const Send&) = 0; // false: not read to its end, or not all taken
    virtual std::string getFileName() const = 0;
    virtual std::string getFullFileName() const = 0;
};

// An archive of PM data files. Nothing of it is handed on before all of it has been read, so that one that is still
// being written, or is damaged, leaves no trace.
class TransPMFile : public PMFileInterface {
public:
    TransPMFile(std::string directory, std::string name) : m_path(std::move(directory)), m_fileName(std::move(name)) {}
    bool do_parse(const Send&) override;
    std::string getFileName() const override { return m_fileName; }
    std::string getFullFileName() const override { return m_path + "/" + m_fileName; }

private:
    bool readFiles(std::vector<TarEntry>&) const;

    std::string m_path, m_fileName; // the path is one of the file service, or absolute
};
