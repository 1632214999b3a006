#pragma once

#include "common/report_records.h"

#include <functional>
#include <string>
#include <sys/stat.h>
#include <vector>

struct TarEntry;

class PMFileInterface { // a file in a format that can be imported
public:
    using Send = std::function<int(ReportList&)>; // receives the records; not 0: stop
    virtual ~PMFileInterface() = default;
    virtual bool do_parse(const Send&) = 0; // false: it could not be read completely, or not everything was accepted
    virtual std::string getFileName() const = 0;
    virtual std::string getFullFileName() const = 0;
};

// An archive of PM data files. It is read completely before any data is passed on, so that incomplete or damaged
// archives have no effect.
class TransPMFile : public PMFileInterface {
public:
    TransPMFile(std::string directory, std::string name) : m_path(std::move(directory)), m_fileName(std::move(name)) {}
    bool do_parse(const Send&) override;
    std::string getFileName() const override { return m_fileName; }
    std::string getFullFileName() const override { return m_path + "/" + m_fileName; }

private:
    bool readFiles(std::vector<TarEntry>&) const;

    std::string m_path, m_fileName; // the path is absolute or belongs to the file service
};
