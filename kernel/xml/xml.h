// XML documents over libxml2 and libxslt: built node by node, parsed, searched and transformed.
// Neither the network nor external entities are ever read. An instance holds documents, known by
// their index, each with a current node. Texts that are no UTF-8 are taken as Windows-1252.
#pragma once

#include "kernel/types.h"

class KXXMLInstance;

// Counted.
[[nodiscard]] KXStatus KXXMLInit();
void KXXMLTerm();

[[nodiscard]] KXStatus KXXMLCreate(KXXMLInstance** instance);
void KXXMLDestroy(KXXMLInstance* instance);
[[nodiscard]] KXStatus KXXMLNewDocument(KXXMLInstance* instance, uint32_t* index);
// The indexes of the other documents stay.
void KXXMLFreeDocument(KXXMLInstance* instance, uint32_t index);

// Adds an element below the current one, which it becomes; the first one is the root.
[[nodiscard]] KXStatus KXXMLAddChild(KXXMLInstance* instance, uint32_t index, const char* name,
                                     const char* text = nullptr, const char* name_space = nullptr);
// Back to the parent; false at the document itself.
bool KXXMLParent(KXXMLInstance* instance, uint32_t index);
[[nodiscard]] KXStatus KXXMLSetAttribute(KXXMLInstance* instance, uint32_t index, const char* name,
                                         const char* value);
// Puts every element on a line of its own, indented by its depth.
[[nodiscard]] KXStatus KXXMLIndent(KXXMLInstance* instance, uint32_t index);
// The document as UTF-8 in kernel memory.
[[nodiscard]] KXStatus KXXMLDumpDocument(KXXMLInstance* instance, uint32_t index, char** text,
                                         uint32_t* length = nullptr);

[[nodiscard]] KXStatus KXXMLParse(KXXMLInstance* instance, const char* text, size_t length,
                                  uint32_t* index);
// The text that an expression yields, in kernel memory.
[[nodiscard]] KXStatus KXXMLXPath(KXXMLInstance* instance, uint32_t index, const char* expression,
                                  char** text);
// Applies a stylesheet, itself a parsed document, and adds the result as a new document.
[[nodiscard]] KXStatus KXXMLTransform(KXXMLInstance* instance, uint32_t index, uint32_t stylesheet,
                                      uint32_t* result);
