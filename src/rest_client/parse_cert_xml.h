#pragma once

#include "zarvo_sdk/export.h"

#include <list>
#include <map>
#include <string>

struct StNameValue {
    std::string name, value;
};

// Reads certificateConfig.xml (the trusted CA, the client's key store) and option.xml (TLS). Both contain named entries
// ("DESC") with groups of items. The first attribute of an element is its name, the last one an item's value. If a file
// can't be read, this is logged, and there are no entries.
class ZARVO_API CParseCertXml {
public:
    CParseCertXml(const std::string& certificateFile, const std::string& optionFile);

    // Copies the items of an entry, in the order of the file; none if it is unknown. Always returns 0.
    int getCertAttrListNameValue(const std::string& entry, std::list<StNameValue>& items) const;
    int getOptAttrListNameValue(const std::string& entry, std::list<StNameValue>& items) const;

private:
    using Entries = std::map<std::string, std::list<StNameValue>>;
    int parseCertConfXml(const std::string& path); // 0, or 9 if there is no document
    int parseOptionXml(const std::string& path);

    Entries m_certificateEntries, m_optionEntries;
};
