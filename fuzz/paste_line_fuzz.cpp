// Any text as the name of a key and as a paste line.
#include "gui/framework/paste/key_parser.h"
#include "gui/framework/paste/text_output.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* bytes, size_t size) {
  const std::string text(bytes, bytes + size);
  gui::KeyParser{.layout = {{{'A', 'a'}}}, .inverts_case = true}.Parse(text);
  gui::ClipboardOutput output;
  gui::PasteLine(output, text, static_cast<uint16_t>(size));
  return 0;
}
