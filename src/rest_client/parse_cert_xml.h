#pragma once

#include "zarvo_sdk/export.h"

#include <list>
#include <map>
#include <string>

struct StNameValue {
    std::string name, value;
};

// certificateConfig.xml (the trusted CA, the client's key store) and option.xml (TLS). Both hold named entries ("DESC")
// of groups of items; of the attributes of an element the first is its name, the last an item's value. A file that
// cannot be read is logged and has no entries.
class ZARVO_API CParseCertXml {
public:
    CParseCertXml(const std::string& certificateFile, const std::string& optionFile);

    // The items of an entry in the order of the file; none for an unknown one.
    void getCertAttrListNameValue(const std::string& entry, std::list<StNameValue>& items) const;
    void getOptAttrListNameValue(const std::string& entry, std::list<StNameValue>& items) const;

private:
    using Entries = std::map<std::string, std::list<StNameValue>>;
    int parseCertConfXml(const std::string& path); // 0, or 9 without a document
    int parseOptionXml(const std::string& path);

    Entries m_certificateEntries, m_optionEntries;
};
