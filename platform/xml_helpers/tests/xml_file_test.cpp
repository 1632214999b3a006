/*
 * Writes texts to a temporary folder and reads them with ReadXmlFile: first a valid document,
 * whose tree is compared, then bad input that must give no tree and one log line each.
 */
#include "tracelog/log_capture.h"
#include "xml_helpers/xml_file.h"
#include "zarvo_sdk/testing/test_root.h"

#include <gtest/gtest.h>

#include <fstream>

namespace {

class XmlFile : public ::testing::Test {
protected:
    std::optional<XmlElement> read(const std::string& text) {
        // A parser that took this path for a URL would turn %41 into "A" and miss the file. The
        // temporary stream is closed before the file is read.
        std::ofstream(m_folder / "a %41\xc3\xa4.xml") << text;
        return ReadXmlFile(m_folder / "a %41\xc3\xa4.xml");
    }

    const TestRoot m_folder;
    LogCapture m_log;
};

TEST_F(XmlFile, TreeInDocumentOrder) {
    const auto root = read(R"(<?xml version="1.0" encoding="ISO-8859-1"?>
<!DOCTYPE r SYSTEM "missing.dtd">
<r z="1" a="&lt;)"
                           "\xe4"
                           R"(">one<x:p/><q><![CDATA[<5>]]></q>&amp;two<p/></r>)");
    ASSERT_TRUE(root);
    EXPECT_EQ(root->name, "r");
    EXPECT_EQ(root->text, "one&two");
    // The map is sorted by name, so "a" comes before "z". The Latin-1 byte e4 has become UTF-8.
    EXPECT_EQ(root->attributes.begin()->second, "<\xc3\xa4");
    ASSERT_EQ(root->children.size(), 3u);
    EXPECT_EQ(root->children[0].name, "x:p");
    EXPECT_EQ(root->children[1].text, "<5>");
}

TEST_F(XmlFile, InvalidFilesAreLogged) {
    // Each entity doubles the one before: a29 would be 2^29 times "ha", 1 GiB.
    std::string laughs = "<!DOCTYPE r [<!ENTITY a0 'ha'>";
    for (int i = 1; i < 30; ++i)
        laughs +=
            "<!ENTITY a" + std::to_string(i) + " '&a" + std::to_string(i - 1) + ";&a" + std::to_string(i - 1) + ";'>";
    std::string deep;
    for (int i = 0; i < 5000; ++i) deep += "<a>";
    for (const std::string& text : {std::string(), std::string("<a><b></a>"), laughs + "]><r>&a29;</r>", deep,
                                    std::string("<!DOCTYPE r [<!ENTITY e SYSTEM '/etc/passwd'>]><r>&e;</r>")}) {
        EXPECT_FALSE(read(text)) << text.substr(0, 80);
    }
    EXPECT_FALSE(ReadXmlFile(m_folder / "missing.xml"));
    EXPECT_FALSE(ReadXmlFile(m_folder.path));
    // Five texts, the missing file and the folder.
    EXPECT_EQ(m_log.lines().size(), 7u);
}

} // namespace
