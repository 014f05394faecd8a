// The texts that people read. Each has a number, by which a language file replaces it, and its
// English wording. A program lists its own in one texts.def; the framework's are in text::, below.
// What comes out is Windows-1252, like every text up to the widget.
#pragma once

#include <concepts>
#include <cstdint>
#include <initializer_list>
#include <map>
#include <string>
#include <string_view>

namespace gui {

struct TextId {
  uint16_t number;
  const char* english;  // in UTF-8, as the sources are
};

// A value for a place in a text: a text or a whole number.
struct Insert {
  Insert(std::string_view value) : text(value) {}
  Insert(const std::string& value) : text(value) {}
  Insert(const char* value) : text(value != nullptr ? value : "") {}
  Insert(std::integral auto value) : text(std::to_string(value)) {}
  std::string text;
};

// "%1" to "%9" take the insert of that number, with or without a form behind it ("%1!u!"); "%s",
// "%d" and "%u" take the next one; "%0" ends the text; "%%" is the sign itself. A place without an
// insert stays as it is written: a translator's slip must not end the program.
std::string FillIn(std::string_view pattern, std::initializer_list<Insert> inserts);

// The text in the display language, with its places still open. Any thread may ask.
std::string Pattern(TextId id);

template <typename... Inserts>
std::string Text(TextId id, const Inserts&... inserts) {
  return FillIn(Pattern(id), {Insert(inserts)...});
}

// Texts by number. A number that is missing reads English.
using Translation = std::map<uint16_t, std::string>;
void SetTranslation(Translation translation);

}  // namespace gui

#define ZEL_TEXT(name, number, english) inline constexpr gui::TextId name{number, english};

namespace text {
#include "gui/framework/base/texts.def"
}
