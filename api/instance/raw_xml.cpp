/*
 * Builds the XML document for the raw elements of an address. RawElementXml brackets the work with
 * the library's start and end, WriteDocument creates the tree and dumps it as text, and AddElement
 * appends one element. The tree is written through a current position in the document, so each
 * step must leave that position where the next one expects it.
 */
#include "api/instance/raw_xml.h"

#include <memory>

#include "kernel/error.h"
#include "kernel/memory.h"
#include "kernel/text/characters.h"
#include "kernel/xml/xml.h"

namespace api {
namespace {

// The names in brackets without their short forms: "(Street/St,Road/Rd)" gives "Street,Road".
std::string AliasNames(std::string_view suffix) {
  const size_t bracket = suffix.find('(');
  if (bracket == std::string_view::npos) return {};
  suffix.remove_prefix(bracket + 1);
  if (suffix.ends_with(')')) suffix.remove_suffix(1);

  std::string names;
  bool in_short_form = false;
  for (const char character : suffix) {
    // A slash starts a short form and a comma ends it. The state changes before the character is
    // added, so the slash is dropped and the comma kept.
    if (character == '/' || character == ',') in_short_form = character == '/';
    if (!in_short_form) names += character;
  }
  return names;
}

std::string_view OfficialName(const UFRawElements::Element& element) {
  const std::string_view value = element.value;
  // Cuts the value where its suffix begins: "High Street(Top Road)" with the suffix "(Top Road)"
  // gives "High Street". An empty suffix must be handled apart, since it would be found at 0 and
  // leave nothing.
  return element.suffix.empty() ? value : value.substr(0, value.find(element.suffix));
}

// XML cannot hold control characters, with which extra data mark some of their values.
std::string XmlText(std::string_view text) {
  std::string printable(text);
  // Without the cast, bytes from 0x80 up could be negative as char and would be erased as well.
  std::erase_if(printable, [](char c) { return static_cast<uint8_t>(c) < ' ' && c != '\t'; });
  return kernel::ToUtf8(printable);
}

KXStatus AddElement(KXXMLInstance* xml, uint32_t document, const UFRawElements::Element& element) {
  const auto add = [&](const char* name, std::string_view text) {
    return KXXMLAddChild(xml, document, name, XmlText(text).c_str());
  };
  RETURN_IF_ERROR(KXXMLAddChild(xml, document, "RawElement"));
  const std::pair<const char*, std::string_view> children[] = {
      {"Name", element.name}, {"Code", element.code}, {"Value", OfficialName(element)}};
  for (const auto& [name, text] : children) {
    RETURN_IF_ERROR(add(name, text));
    // Back up to RawElement, so that the next child becomes a sibling and not a child of this one.
    KXXMLParent(xml, document);
  }
  RETURN_IF_ERROR(add("Alias", AliasNames(element.suffix)));
  // The attribute belongs to Alias, so it must be set before the position moves up.
  if (element.match_number != UFRawElements::kUnmatched) {
    RETURN_IF_ERROR(
        KXXMLSetAttribute(xml, document, "MatchNum", std::to_string(element.match_number).c_str()));
  }
  // Two steps up, from Alias to RawElement and on to Elements, where the next element is added.
  KXXMLParent(xml, document);
  KXXMLParent(xml, document);
  return 0;
}

KXStatus WriteDocument(std::span<const UFRawElements::Element> elements, std::string* text) {
  KXXMLInstance* xml = nullptr;
  RETURN_IF_ERROR(KXXMLCreate(&xml));
  // Frees the document on every way out, including the early returns below.
  const std::unique_ptr<KXXMLInstance, decltype(&KXXMLDestroy)> owner(xml, KXXMLDestroy);
  uint32_t document = 0;
  RETURN_IF_ERROR(KXXMLNewDocument(xml, &document));
  RETURN_IF_ERROR(KXXMLAddChild(xml, document, "Elements"));
  for (const auto& element : elements) RETURN_IF_ERROR(AddElement(xml, document, element));
  RETURN_IF_ERROR(KXXMLIndent(xml, document));

  char* dumped = nullptr;
  RETURN_IF_ERROR(KXXMLDumpDocument(xml, document, &dumped));
  *text = kernel::Block<char>(dumped).get();
  return 0;
}

}  // namespace

KXStatus RawElementXml(std::span<const UFRawElements::Element> elements, std::string* xml) {
  RETURN_IF_ERROR(KXXMLInit());
  // The status is kept rather than returned at once, so that KXXMLTerm also runs after a failure.
  const KXStatus status = kernel::AtDoor([&] { return WriteDocument(elements, xml); });
  KXXMLTerm();
  return status;
}

}  // namespace api
