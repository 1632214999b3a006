#include "rest_client/parse_cert_xml.h"

#include "tracelog/tracelog.h"
#include "xml_helpers/xml_file.h"

#include <algorithm>
#include <vector>

namespace {

std::string nameOf(const XmlElement& element) {
    return element.attributes.empty() ? "" : element.attributes.begin()->second;
}

std::string valueOf(const XmlElement& element) {
    return element.attributes.size() < 2 ? "" : element.attributes.rbegin()->second;
}

void collectEntries(const XmlElement& parent, std::vector<XmlElement>& entries) {
    for (const XmlElement& child : parent.children) {
        if (child.name == "DESC") entries.push_back(child);
        collectEntries(child, entries);
    }
}

int readEntries(const std::string& path, std::vector<XmlElement>& entries) {
    const std::optional<XmlElement> document = ReadXmlFile(path);
    if (!document) {
        LogProcess::Warn("Error getting the xml document");
        return 9;
    }
    collectEntries(*document, entries);
    return 0;
}

// The last group of an entry counts.
std::list<StNameValue> itemsOf(const XmlElement& entry) {
    std::list<StNameValue> items;
    if (!entry.children.empty())
        for (const XmlElement& item : entry.children.back().children) items.push_back({nameOf(item), valueOf(item)});
    return items;
}

template <class Entries> int copyItems(const Entries& entries, const std::string& name, std::list<StNameValue>& items) {
    const auto found = entries.find(name);
    items = found == entries.end() ? std::list<StNameValue>() : found->second;
    return 0;
}

} // namespace

CParseCertXml::CParseCertXml(const std::string& certificateFile, const std::string& optionFile) {
    if (parseCertConfXml(certificateFile) != 0) LogProcess::Warn("Error in parsing certificate config xml");
    if (parseOptionXml(optionFile) != 0) LogProcess::Warn("Error in parsing option xml");
}

int CParseCertXml::parseCertConfXml(const std::string& path) {
    LogProcess::Info("*******CertConfXml file is : " + path);
    std::vector<XmlElement> entries;
    if (const int result = readEntries(path, entries); result != 0) return result;
    for (size_t i = 1; i < entries.size(); ++i) { // the first one describes the file
        const XmlElement* entry = &entries[i];
        const std::string name = nameOf(*entry);
        if (name == "keyStore") { // may hold the stores of several sides
            const auto client = std::ranges::find(entry->children, "client", nameOf);
            if (client != entry->children.end()) entry = &*client;
        }
        m_certificateEntries[name] = itemsOf(*entry);
    }
    return 0;
}

int CParseCertXml::parseOptionXml(const std::string& path) {
    LogProcess::Info("*******SSLOptXml file is : " + path);
    std::vector<XmlElement> entries;
    if (const int result = readEntries(path, entries); result != 0) return result;
    for (const XmlElement& entry : entries) m_optionEntries[nameOf(entry)] = itemsOf(entry);
    return 0;
}

int CParseCertXml::getCertAttrListNameValue(const std::string& entry, std::list<StNameValue>& items) const {
    return copyItems(m_certificateEntries, entry, items);
}

int CParseCertXml::getOptAttrListNameValue(const std::string& entry, std::list<StNameValue>& items) const {
    return copyItems(m_optionEntries, entry, items);
}
