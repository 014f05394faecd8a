/*
 * Parses the bytes as a document, then queries it, transforms it with itself and dumps it; each
 * input gets its own instance, destroyed whether or not the parse succeeded.
 */
#include "kernel/memory.h"
#include "kernel/xml/xml.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  static const KXStatus started = KXXMLInit();
  KXXMLInstance* xml = nullptr;
  uint32_t document = 0, result = 0;
  char* text = nullptr;
  if (started != 0 || KXXMLCreate(&xml) != 0) return 0;
  if (KXXMLParse(xml, reinterpret_cast<const char*>(data), size, &document) == 0) {
    KXXMLXPath(xml, document, "string(/*)", &text);
    KXMemFree(text);
    KXXMLTransform(xml, document, document, &result);
    KXXMLDumpDocument(xml, document, &text);
    KXMemFree(text);
  }
  KXXMLDestroy(xml);
  return 0;
}
