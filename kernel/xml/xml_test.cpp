/*
 * Tests the XML wrapper by building, parsing, searching and transforming small documents and
 * comparing the dumped or found text. The fixture gives each test its own instance, and its
 * helpers take over the kernel memory that calls hand out. Status codes appear as bare numbers, so
 * a changed constant fails here.
 */
#include "kernel/xml/xml.h"

#include <gtest/gtest.h>

#include <string>

#include "kernel/memory.h"
#include "kernel/testing/test_folder.h"

namespace {

// Pairs each start with an end, so no use stays counted after a test.
class XmlTest : public testing::Test {
 protected:
  XmlTest() {
    KXXMLInit();
    EXPECT_EQ(0, KXXMLCreate(&xml_));
  }
  ~XmlTest() override {
    KXXMLDestroy(xml_);
    KXXMLTerm();
  }
  std::string Dump(uint32_t document) {
    char* text = nullptr;
    uint32_t length = 0;
    EXPECT_EQ(0, KXXMLDumpDocument(xml_, document, &text, &length));
    kernel::Block<char> owned(text);
    std::string dumped(text, length);
    // Cuts off the XML declaration: two characters for its end and one for the line break.
    return dumped.substr(dumped.find("?>") + 3);
  }
  uint32_t Parse(const std::string& text) {
    uint32_t document = 0;
    EXPECT_EQ(0, KXXMLParse(xml_, text.data(), text.size(), &document));
    return document;
  }
  std::string Find(uint32_t document, const char* expression) {
    char* text = nullptr;
    EXPECT_EQ(0, KXXMLXPath(xml_, document, expression, &text));
    kernel::Block<char> owned(text);
    return text == nullptr ? "" : text;
  }

  KXXMLInstance* xml_ = nullptr;
};

TEST_F(XmlTest, BuildsADocumentFromAnyText) {
  uint32_t other, document;
  KXXMLNewDocument(xml_, &other);
  KXXMLNewDocument(xml_, &document);
  KXXMLFreeDocument(xml_, other);
  EXPECT_EQ(0, KXXMLAddChild(xml_, document, "Elements", nullptr, "urn:sample"));
  // The \xE9 makes this text invalid as UTF-8, so it is converted, and \x01 turns into a full
  // stop. The next text is UTF-8 already and must not be converted again.
  EXPECT_EQ(0, KXXMLAddChild(xml_, document, "Name", "caf\xE9 <A&B> \x01"));
  EXPECT_EQ(0, KXXMLSetAttribute(xml_, document, "MatchNum", "\"1\" & 2"));
  EXPECT_EQ(0, KXXMLSetAttribute(xml_, document, "MatchNum", "3 < 4"));
  EXPECT_TRUE(KXXMLParent(xml_, document));
  // A refused step leaves the root current, so Value becomes a sibling of Name.
  EXPECT_FALSE(KXXMLParent(xml_, document));
  EXPECT_EQ(0, KXXMLAddChild(xml_, document, "Value", "d\u00E9j\u00E0"));
  EXPECT_EQ(-4610, KXXMLAddChild(xml_, document, "no name", ""));
  // Index 0 is free by now, yet index 1 still means the same document.
  EXPECT_EQ(-4612, KXXMLAddChild(xml_, other, "Name"));
  KXXMLIndent(xml_, document);
  EXPECT_EQ(Dump(document),
            "<Elements xmlns=\"urn:sample\">\n"
            "  <Name MatchNum=\"3 &lt; 4\">caf\u00E9 &lt;A&amp;B&gt; .</Name>\n"
            "  <Value>d\u00E9j\u00E0</Value>\n"
            "</Elements>\n");
}

TEST_F(XmlTest, FindsTextsInWhatItReads) {
  // Not valid UTF-8, so only the second pass of the parser succeeds.
  uint32_t document = Parse("<a><b n='1'>caf\xE9</b><b n='2'>two</b></a>");
  EXPECT_EQ(Find(document, "/a/b[@n='1']"), "caf\u00E9");
  EXPECT_EQ(Find(document, "count(//b)"), "2");
  EXPECT_EQ(Find(document, "/nothing"), "");
  char* text;
  // The pointer starts out unset: the call must clear it even when it fails.
  EXPECT_EQ(-4610, KXXMLXPath(xml_, document, "///", &text));
  EXPECT_EQ(text, nullptr);
  // The ten bytes close a while b is open, which no encoding can mend.
  EXPECT_EQ(-4611, KXXMLParse(xml_, "<a><b></a>", 10, &document));
}

TEST_F(XmlTest, ReadsNothingButTheTextGiven) {
  TestFolder folder;
  std::string secret = folder.Write("secret", "<s>secret</s>");
  uint32_t document =
      Parse("<!DOCTYPE a [<!ENTITY e SYSTEM '" + secret + "'>]><a><b>kept</b>&e;</a>");
  // The entity names an existing file, so its content would show up after "kept" if it were read.
  EXPECT_EQ(Find(document, "string(/a)"), "kept");

  auto sheet = [](const std::string& rules) {
    return "<xsl:stylesheet version='1.0' xmlns:xsl='http://www.w3.org/1999/XSL/Transform'>" +
           rules + "</xsl:stylesheet>";
  };
  uint32_t result = 0;
  uint32_t good =
      Parse(sheet("<xsl:template match='/'><c><xsl:value-of select='//b'/></c>"
                  "</xsl:template>"));
  ASSERT_EQ(0, KXXMLTransform(xml_, document, good, &result));
  EXPECT_EQ(Dump(result), "<c>kept</c>\n");

  // The import is refused before compiling; the document() call compiles and is stopped only while
  // the transformation runs.
  for (const std::string& rules : {"<xsl:import href='" + secret + "'/>",
                                   "<xsl:template match='/'><c><xsl:copy-of select=\"document('" +
                                       secret + "')\"/></c></xsl:template>"}) {
    uint32_t bad = Parse(sheet(rules));
    EXPECT_EQ(-4614, KXXMLTransform(xml_, document, bad, &result)) << rules;
  }
}

// Uses no fixture, because it needs the count of uses to be zero.
TEST(Xml, NeedsItsStart) {
  KXXMLInstance* xml;
  EXPECT_EQ(-4613, KXXMLCreate(&xml));
}

}  // namespace
