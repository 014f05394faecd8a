#include "engine/indexes/dictionary/word_forms.h"

#include <algorithm>

#include "kernel/text/characters.h"
#include "kernel/text/scanning.h"
#include "kernel/text/text.h"

namespace dictionary {
namespace {

using kernel::IsAnyLetter;
using kernel::IsDigit;
using kernel::IsSpace;

// Takes the characters that pass the test off the front of the text, and counts them.
template <typename Test>
size_t TakeWhile(std::string_view& text, Test test) {
  const auto count = static_cast<size_t>(std::ranges::find_if_not(text, test) - text.begin());
  text.remove_prefix(count);
  return count;
}

bool TakeChar(std::string_view& text, char upper) {
  if (text.empty() || kernel::ToUpper(text.front()) != upper) return false;
  text.remove_prefix(1);
  return true;
}

bool FitsPostcodeTemplate(std::string_view text, std::string_view shape) {
  for (const char wanted : shape) {
    if (wanted == '?') {
      TakeWhile(text, IsSpace);
      continue;
    }
    if (text.empty() || wanted == '[') return false;
    const char c = text.front();
    const bool fits = wanted == 'N' ? IsDigit(c) : wanted != 'A' || IsAnyLetter(c);
    if (!fits && c != '?') return false;
    text.remove_prefix(1);
  }
  return !kernel::HasAlnum(text);
}

}  // namespace

}  // namespace dictionary

using dictionary::TakeChar;
using dictionary::TakeWhile;

bool BKSIsGridReference(std::string_view text) {
  const bool north_first = TakeChar(text, 'N');
  if (!north_first && !TakeChar(text, 'W')) return false;
  return TakeWhile(text, kernel::IsDigit) > 0 && TakeChar(text, north_first ? 'W' : 'N') &&
         TakeWhile(text, kernel::IsDigit) > 0 && text.empty();
}

bool BKSIsLoneLetter(std::string_view text) {
  return TakeWhile(text, kernel::IsAnyLetter) == 1 && std::ranges::all_of(text, kernel::IsSpace);
}

bool BKSLeadingLetters(std::string_view text) {
  text = kernel::Trim(text);
  const size_t letters = TakeWhile(text, kernel::IsAnyLetter);
  return (letters == 1 || letters == 2) && text.empty();
}

bool BKSMatchPostcodeTemplate(std::string_view text, std::span<const std::string> templates) {
  return std::ranges::any_of(templates, [text](const std::string& shape) {
    return dictionary::FitsPostcodeTemplate(text, shape);
  });
}
