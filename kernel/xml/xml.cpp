/*
 * Wraps libxml2 and libxslt behind instances that hold documents by index. Calls look an entry up
 * with Find, work on its tree or on copies, and add new documents through Add. Each entry
 * remembers a current node, which building moves down and KXXMLParent moves up. Library objects
 * sit in owning pointers until a tree or stylesheet takes them over, and texts for the caller are
 * copied into kernel memory. KXXMLInit must have succeeded before an instance can be created.
 */
#include "kernel/xml/xml.h"

#include <libxml/parser.h>
#include <libxml/tree.h>
#include <libxml/xpath.h>
#include <libxslt/security.h>
#include <libxslt/transform.h>
#include <libxslt/xsltutils.h>

#include <atomic>
#include <climits>
#include <cstring>
#include <memory>
#include <mutex>
#include <string>
#include <vector>

#include "kernel/error.h"
#include "kernel/memory.h"
#include "kernel/program/system_info.h"
#include "kernel/text/characters.h"
#include "kernel/text/text.h"

namespace {

constexpr KXStatus kFailed = -4610;
constexpr KXStatus kNotParsed = -4611;
constexpr KXStatus kNoSuchDocument = -4612;
constexpr KXStatus kNotInitialised = -4613;
constexpr KXStatus kStylesheetFailed = -4614;

// Makes a deleter of a library's free function. The function is part of the type, so the owning
// pointers stay as small as plain ones.
template <auto Function>
struct Free {
  template <typename T>
  void operator()(T* item) const {
    Function(item);
  }
};
using Document = std::unique_ptr<xmlDoc, Free<xmlFreeDoc>>;
using Node = std::unique_ptr<xmlNode, Free<xmlFreeNode>>;
using Stylesheet = std::unique_ptr<xsltStylesheet, Free<xsltFreeStylesheet>>;
using Security = std::unique_ptr<xsltSecurityPrefs, Free<xsltFreeSecurityPrefs>>;
using Transformation = std::unique_ptr<xsltTransformContext, Free<xsltFreeTransformContext>>;
// xmlFree is a variable that holds a function pointer, not a function, so it cannot be an argument
// of Free.
struct FreeText {
  void operator()(xmlChar* text) const { xmlFree(text); }
};
using Text = std::unique_ptr<xmlChar, FreeText>;

// Uses of the wrapper. The parser itself serves the whole process, other libraries included. So it
// is never ended, and it keeps the system's allocator: the kernel's could not free the blocks that
// a host program got before, and would be gone when the library is unloaded.
std::atomic<int> uses = 0;

// What libxml2 accepts: UTF-8 without the control characters that XML cannot hold.
std::string Utf8(const char* text) {
  std::string harmless = kernel::OrEmpty(text);
  for (char& c : harmless) {
    // A \x01 becomes a full stop, while tab, carriage return and line feed stay.
    if ((kernel::CharClass(c) & kCharControl) != 0 && std::strchr("\t\r\n", c) == nullptr) c = '.';
  }
  return kernel::IsUtf8(harmless) ? harmless : kernel::ToUtf8(harmless);
}

// The result points into the string and lives no longer. A temporary such as Xml(Utf8(value))
// lasts just until the end of the whole call, so never store its result.
const xmlChar* Xml(const std::string& text) {
  return reinterpret_cast<const xmlChar*>(text.c_str());
}

// An NCName has no colon, so "a:b" is refused like "no name" or an empty string. Namespaces are
// given by their address, not by a prefix in the name.
bool IsName(const std::string& name) { return xmlValidateNCName(Xml(name), 0) == 0; }

// The length leaves out the terminator, which is added here. The copy is needed because libxml2's
// blocks come from another allocator than the one the caller frees with.
KXStatus ToKernelMemory(const xmlChar* text, size_t length, char** out) {
  *out = static_cast<char*>(KXMemAlloc(0, length + 1));
  if (*out == nullptr) return KXReportError(kOutOfMemory, "KXXML : text of a document");
  memcpy(*out, text, length);
  (*out)[length] = '\0';
  return 0;
}

// In place of the libraries' own reports on standard error.
void KeepSilent(void*, const char*, ...) {}

// Other stylesheets are read while a stylesheet is compiled, when no security settings but those of
// the whole process hold.
bool ReadsOtherSheets(xmlDoc* sheet) {
  const xmlNode* root = xmlDocGetRootElement(sheet);
  // Looking at the root's children is enough: XSLT allows these two elements only at the top
  // level. They are known by namespace address, so the prefix does not matter.
  for (const xmlNode* node = root == nullptr ? nullptr : root->children; node != nullptr;
       node = node->next) {
    if (node->ns != nullptr && xmlStrEqual(node->ns->href, XSLT_NAMESPACE) &&
        (xmlStrEqual(node->name, Xml("import")) || xmlStrEqual(node->name, Xml("include")))) {
      return true;
    }
  }
  return false;
}

}  // namespace

class KXXMLInstance {
 public:
  struct Entry {
    Document document;
    // Points into the document, which owns it. Null as long as there is no root element.
    xmlNode* current = nullptr;
    bool indent = false;
  };

  // Takes the document over and starts at its root. Indexes are places in the vector, so entries
  // are never erased: the first document is 0, the second 1, even when 0 has been freed.
  uint32_t Add(Document document) {
    xmlNode* root = xmlDocGetRootElement(document.get());
    entries_.push_back({std::move(document), root});
    return static_cast<uint32_t>(entries_.size() - 1);
  }
  // Null, reported, when there is none.
  Entry* Find(uint32_t index) {
    // The pointer holds only until the next Add, which may move the entries.
    if (index < entries_.size() && entries_[index].document) return &entries_[index];
    KXReportError(kNoSuchDocument);
    return nullptr;
  }

 private:
  std::vector<Entry> entries_;  // a freed document leaves an empty one
};

KXStatus KXXMLInit() {
  static std::once_flag initialised;
  std::call_once(initialised, xmlInitParser);
  const KXStatus status = KXRegisterLibrary("KXXMLLD", "1.00", "1.111-");
  // Only a successful start counts, so only that one may be paired with KXXMLTerm; another call
  // would take away someone else's use.
  if (status == 0) ++uses;
  return status;
}

void KXXMLTerm() {
  if (uses > 0) --uses;
}

KXStatus KXXMLCreate(KXXMLInstance** instance) {
  *instance = nullptr;
  if (uses == 0) return KXReportError(kNotInitialised);
  return kernel::AtDoor([&] {
    *instance = std::make_unique<KXXMLInstance>().release();
    return 0;
  });
}

// The pointer deletes the instance, and with it all its documents, at the end of the scope. Null
// does nothing.
void KXXMLDestroy(KXXMLInstance* instance) { std::unique_ptr<KXXMLInstance> owned(instance); }

KXStatus KXXMLNewDocument(KXXMLInstance* instance, uint32_t* index) {
  return kernel::AtDoor([&] {
    Document document(xmlNewDoc(Xml("1.0")));
    if (!document) throw std::bad_alloc();
    *index = instance->Add(std::move(document));
    return 0;
  });
}

void KXXMLFreeDocument(KXXMLInstance* instance, uint32_t index) {
  // Assigning an empty entry frees the tree and clears the current node with it. Later calls with
  // this index get kNoSuchDocument.
  if (auto* entry = instance->Find(index)) *entry = {};
}

KXStatus KXXMLAddChild(KXXMLInstance* instance, uint32_t index, const char* name, const char* text,
                       const char* name_space) {
  return kernel::AtDoor([&]() -> KXStatus {
    auto* entry = instance->Find(index);
    if (entry == nullptr) return kNoSuchDocument;
    std::string tag = Utf8(name), content = Utf8(text), address = Utf8(name_space);
    xmlDoc* document = entry->document.get();
    xmlNode* parent = entry->current;
    // The raw variant takes the text literally, so an ampersand is no start of an entity and is
    // escaped when dumped. No text at all gives an element without a text node.
    Node node(IsName(tag) ? xmlNewDocRawNode(document, nullptr, Xml(tag),
                                             text == nullptr ? nullptr : Xml(content))
                          : nullptr);
    if (!node) return KXReportError(kFailed, "KXXML : failed to create new node");

    // From here the tree owns the node. It is linked before its namespace is sought, because the
    // search climbs through the parents.
    xmlNode* added = node.release();
    if (parent == nullptr) {
      xmlDocSetRootElement(document, added);
    } else {
      xmlAddChild(parent, added);
    }
    if (!address.empty()) {
      // A declaration already in scope is used again; otherwise the element declares the address
      // as its default namespace, without a prefix.
      xmlNs* known = xmlSearchNsByHref(document, added, Xml(address));
      xmlSetNs(added, known != nullptr ? known : xmlNewNs(added, Xml(address), nullptr));
    } else if (parent != nullptr) {
      // Without an address the element joins its parent's namespace. Below a root in urn:sample, a
      // child dumps as plain <Name>, with no second xmlns.
      xmlSetNs(added, parent->ns);
    }
    entry->current = added;
    return 0;
  });
}

bool KXXMLParent(KXXMLInstance* instance, uint32_t index) {
  auto* entry = instance->Find(index);
  if (entry == nullptr || entry->current == nullptr) return false;
  xmlNode* parent = entry->current->parent;
  // The root's parent is the document node, which is no element, so the current node stays at the
  // root.
  if (parent == nullptr || parent->type != XML_ELEMENT_NODE) return false;
  entry->current = parent;
  return true;
}

KXStatus KXXMLSetAttribute(KXXMLInstance* instance, uint32_t index, const char* name,
                           const char* value) {
  return kernel::AtDoor([&]() -> KXStatus {
    auto* entry = instance->Find(index);
    if (entry == nullptr) return kNoSuchDocument;
    std::string attribute = Utf8(name);
    // A second call with the same name replaces the value.
    if (entry->current == nullptr || !IsName(attribute) ||
        xmlSetProp(entry->current, Xml(attribute), Xml(Utf8(value))) == nullptr) {
      return KXReportError(kFailed, name);
    }
    return 0;
  });
}

KXStatus KXXMLIndent(KXXMLInstance* instance, uint32_t index) {
  auto* entry = instance->Find(index);
  if (entry == nullptr) return kNoSuchDocument;
  // Only noted here; it takes effect when the document is dumped.
  entry->indent = true;
  return 0;
}

KXStatus KXXMLDumpDocument(KXXMLInstance* instance, uint32_t index, char** text, uint32_t* length) {
  *text = nullptr;
  auto* entry = instance->Find(index);
  if (entry == nullptr) return kNoSuchDocument;
  xmlChar* dumped = nullptr;
  int size = 0;
  xmlDocDumpFormatMemoryEnc(entry->document.get(), &dumped, &size, "UTF-8", entry->indent ? 1 : 0);
  // Frees the library's block on every way out, after the copy has been made.
  Text owned(dumped);
  if (dumped == nullptr) return KXReportError(kFailed, "Document dump from memory failure");
  if (length != nullptr) *length = static_cast<uint32_t>(size);
  return ToKernelMemory(dumped, static_cast<size_t>(size), text);
}

KXStatus KXXMLParse(KXXMLInstance* instance, const char* text, size_t length, uint32_t* index) {
  return kernel::AtDoor([&]() -> KXStatus {
    Document document;
    // The first pass follows the text's own declaration, or UTF-8 without one. If it fails, the
    // second reads the same bytes as Windows-1252: a lone \xE9 is an error at first and then an e
    // with an acute accent. Malformed markup fails both times.
    for (const char* encoding : {static_cast<const char*>(nullptr), "windows-1252"}) {
      // xmlReadMemory takes the length as an int, so longer texts are not tried at all.
      if (document || length > INT_MAX) break;
      // No option asks for entities to be substituted, so a reference to an external one stays a
      // mere reference.
      document.reset(xmlReadMemory(text, static_cast<int>(length), nullptr, encoding,
                                   XML_PARSE_NONET | XML_PARSE_NOERROR | XML_PARSE_NOWARNING));
    }
    if (!document) {
      const xmlError* error = xmlGetLastError();
      // libxml2 ends its messages with a line break, hence the trimming.
      std::string reason = error != nullptr && error->message != nullptr ? error->message : "";
      return KXReportError(kNotParsed, std::string(kernel::Trim(reason)).c_str());
    }
    *index = instance->Add(std::move(document));
    return 0;
  });
}

KXStatus KXXMLXPath(KXXMLInstance* instance, uint32_t index, const char* expression, char** text) {
  *text = nullptr;
  auto* entry = instance->Find(index);
  if (entry == nullptr) return kNoSuchDocument;
  // No prefixes are registered, so a plain name finds only elements without a namespace; others
  // need a test such as local-name().
  std::unique_ptr<xmlXPathContext, Free<xmlXPathFreeContext>> context(
      xmlXPathNewContext(entry->document.get()));
  if (!context) return KXReportError(kOutOfMemory, "KXXML : search of a document");
  // Keeps errors in an expression off standard error; they show as a null result below.
  context->error = [](void*, auto) {};
  std::unique_ptr<xmlXPathObject, Free<xmlXPathFreeObject>> result(
      xmlXPathEvalExpression(Xml(Utf8(expression)), context.get()));
  if (!result) return KXReportError(kFailed, expression);
  // Of several nodes only the first gives its text, a number is written out, and an empty set
  // gives an empty string.
  Text found(xmlXPathCastToString(result.get()));
  return ToKernelMemory(found.get(), found ? strlen(reinterpret_cast<char*>(found.get())) : 0,
                        text);
}

KXStatus KXXMLTransform(KXXMLInstance* instance, uint32_t index, uint32_t stylesheet,
                        uint32_t* result) {
  return kernel::AtDoor([&]() -> KXStatus {
    // Both pointers are used only before the Add at the end, which could move the entries.
    auto* source = instance->Find(index);
    auto* rules = instance->Find(stylesheet);
    if (source == nullptr || rules == nullptr) return kNoSuchDocument;

    // Both are copied: a stylesheet takes its document over, and a transformation may strip blanks
    // from what it reads.
    Document input(xmlCopyDoc(source->document.get(), 1));
    Document sheet(xmlCopyDoc(rules->document.get(), 1));
    if (!input || !sheet) throw std::bad_alloc();
    // Must come before the compiling, which would already read the other sheets.
    if (ReadsOtherSheets(sheet.get())) {
      return KXReportError(kStylesheetFailed, "KXXML : import and include are not allowed");
    }
    Stylesheet compiled(xsltParseStylesheetDoc(sheet.get()));
    if (!compiled) return KXReportError(kStylesheetFailed);
    // The compiled stylesheet owns the copy only after success. On failure the copy is still freed
    // by its own pointer; without the release it would be freed twice.
    sheet.release();

    Security security(xsltNewSecurityPrefs());
    // Declared after everything it refers to, so it is destroyed before the settings, the
    // stylesheet and the input.
    Transformation transformation(xsltNewTransformContext(compiled.get(), input.get()));
    if (!security || !transformation) throw std::bad_alloc();
    xsltSetTransformErrorFunc(transformation.get(), nullptr, KeepSilent);
    for (xsltSecurityOption option :
         {XSLT_SECPREF_READ_FILE, XSLT_SECPREF_WRITE_FILE, XSLT_SECPREF_CREATE_DIRECTORY,
          XSLT_SECPREF_READ_NETWORK, XSLT_SECPREF_WRITE_NETWORK}) {
      xsltSetSecurityPrefs(security.get(), option, xsltSecurityForbid);
    }
    Document output;
    // If the settings cannot be attached, the transformation does not run, and the empty output is
    // reported below.
    if (xsltSetCtxtSecurityPrefs(security.get(), transformation.get()) == 0) {
      output.reset(xsltApplyStylesheetUser(compiled.get(), input.get(), nullptr, nullptr, nullptr,
                                           transformation.get()));
    }
    // A transformation that met an error can still leave a partial document, so the state is
    // checked as well.
    if (!output || transformation->state != XSLT_STATE_OK) return KXReportError(kStylesheetFailed);
    *result = instance->Add(std::move(output));
    return 0;
  });
}
