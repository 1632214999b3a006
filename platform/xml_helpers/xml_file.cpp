/*
 * Loads a file into memory and has the Xerces SAX2 parser report its content to a handler, which
 * builds the XmlElement tree. Malformed input and exceeded limits both leave the parser as
 * exceptions. ReadXmlFile turns them into one log line and an empty result, so callers never get
 * half a tree.
 */
#include "xml_helpers/xml_file.h"

#include "tracelog/tracelog.h"

#include <xercesc/framework/MemBufInputSource.hpp>
#include <xercesc/sax/SAXParseException.hpp>
#include <xercesc/sax2/Attributes.hpp>
#include <xercesc/sax2/DefaultHandler.hpp>
#include <xercesc/sax2/SAX2XMLReader.hpp>
#include <xercesc/sax2/XMLReaderFactory.hpp>
#include <xercesc/util/OutOfMemoryException.hpp>
#include <xercesc/util/PlatformUtils.hpp>
#include <xercesc/util/SecurityManager.hpp>
#include <xercesc/util/TransService.hpp>
#include <xercesc/util/XMLUni.hpp>

#include <fstream>
#include <iterator>
#include <memory>

using namespace xercesc;

namespace {

// Also bounds the recursion when the nested elements are destroyed.
constexpr std::size_t kMaxDepth = 1000;
constexpr XMLSize_t kMaxEntityExpansions = 1000;

std::string utf8(const XMLCh* text, XMLSize_t length) {
    // The length counts UTF-16 units, not characters. The converted bytes belong to `out` and are
    // copied before it goes out of scope.
    const TranscodeToStr out(text, length, "UTF-8");
    return {reinterpret_cast<const char*>(out.str()), out.length()};
}
std::string utf8(const XMLCh* text) { return text ? utf8(text, XMLString::stringLen(text)) : std::string(); }

class TreeBuilder : public DefaultHandler {
public:
    XmlElement root;

private:
    void startElement(const XMLCh*, const XMLCh*, const XMLCh* name, const Attributes& attributes) override {
        // 1000 elements may be open at once; the next one inside them ends the parsing.
        if (m_open.size() >= kMaxDepth) throw SAXException("nested too deeply");
        // Growing the vector may move earlier siblings. They have ended by then, so m_open has no
        // pointers to them.
        XmlElement& element = m_open.empty() ? root : m_open.back()->children.emplace_back();
        element.name = utf8(name);
        for (XMLSize_t i = 0; i < attributes.getLength(); ++i)
            element.attributes.emplace(utf8(attributes.getQName(i)), utf8(attributes.getValue(i)));
        m_open.push_back(&element);
    }
    void endElement(const XMLCh*, const XMLCh*, const XMLCh*) override { m_open.pop_back(); }
    // Appends, because text comes in pieces: child elements, CDATA sections and entities split it.
    void characters(const XMLCh* text, XMLSize_t length) override { m_open.back()->text += utf8(text, length); }
    // Called before an external entity is opened, so throwing here keeps other files unread.
    InputSource* resolveEntity(const XMLCh*, const XMLCh*) override { throw SAXException("refers to another file"); }

    std::vector<XmlElement*> m_open; // from the root inwards; only the last one's children grow
};

XmlElement parse(const std::string& text) {
    // Xerces must be initialised before its other classes are used. The static does this once,
    // even if several threads come here first.
    static const bool started = (XMLPlatformUtils::Initialize(), true);
    static_cast<void>(started);
    TreeBuilder tree;
    // The reader keeps only pointers to `tree` and `limits`, so both are declared before it and
    // outlive it.
    SecurityManager limits;
    limits.setEntityExpansionLimit(kMaxEntityExpansions);
    const std::unique_ptr<SAX2XMLReader> reader(XMLReaderFactory::createXMLReader());
    reader->setFeature(XMLUni::fgSAX2CoreValidation, false);
    reader->setFeature(XMLUni::fgSAX2CoreNameSpaces, false);
    reader->setFeature(XMLUni::fgXercesLoadExternalDTD, false);
    reader->setProperty(XMLUni::fgXercesSecurityManager, &limits);
    reader->setContentHandler(&tree);
    // DefaultHandler throws on fatal errors, which is how malformed text gets out of parse().
    reader->setErrorHandler(&tree);
    reader->setEntityResolver(&tree);
    // The text is not copied. "file" is only a name for the source.
    reader->parse(MemBufInputSource(reinterpret_cast<const XMLByte*>(text.data()), text.size(), "file"));
    return std::move(tree.root);
}

} // namespace

std::optional<XmlElement> ReadXmlFile(const std::string& path) {
    // Stays as it is if the stream does not open, since nothing is thrown then.
    std::string problem = "cannot be opened";
    try {
        // Opened here, because the parser would interpret the path as a URL.
        if (std::ifstream file(path, std::ios::binary); file)
            return parse({std::istreambuf_iterator<char>(file), std::istreambuf_iterator<char>()});
    } catch (const SAXParseException& e) {
        // Caught before its base class SAXException, which has no line number.
        problem = "line " + std::to_string(e.getLineNumber()) + ": " + utf8(e.getMessage());
    } catch (const SAXException& e) {
        problem = utf8(e.getMessage());
    } catch (const XMLException& e) {
        problem = utf8(e.getMessage());
    } catch (const OutOfMemoryException&) {
        problem = "out of memory";
    } catch (const std::exception& e) { // a directory
        problem = e.what();
    }
    LogProcess::Error(0, "Cannot read " + path + ": " + problem);
    return std::nullopt;
}
