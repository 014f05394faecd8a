// The lists of texts that a data set or a layout replaces in values: abbreviations of whole words
// ("Street" by "St") and substitutions of single characters.
#pragma once

#include <array>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "kernel/element_code.h"
#include "kernel/ini/ini.h"
#include "kernel/types.h"

namespace format {

// A line of the setting Abbreviations: "S11,E,Street,St".
struct Abbreviation {
  // Bits of `flags`, as settings::AbbreviationFlags reads them: where the text is replaced.
  static constexpr uint32_t kFirstWord = 1;  // S
  static constexpr uint32_t kLastWord = 4;   // E
  static constexpr uint32_t kWordStart = 8;  // T
  static constexpr uint32_t kWordEnd = 16;   // D
  static constexpr uint32_t kWord = 32;      // M: any word; in special abbreviations an inner one
  static constexpr uint32_t kCut = 64;  // X: the short text is a length at which the value is cut

  DDFElementCode element;  // all but the object may be kAnyElement
  uint32_t flags = 0;
  std::string longText, shortText;
  uint64_t long_letters = 0, short_letters = 0;  // LettersOf the two texts
  // By variation, another short text; empty when no variation has one.
  std::vector<std::optional<std::string>> variation_texts;
};
// A bit for each character of the text, whatever its case and accent. A text cannot stand in one
// that lacks any of its bits, which rules out most of a long list at one test an entry.
uint64_t LettersOf(std::string_view text);

// The longest long text first.
using Abbreviations = std::vector<Abbreviation>;

// By character, what stands in its place.
using Substitutions = std::array<std::optional<std::string>, 256>;

// Read from the view's current section. Without the key the list is null; a line that breaks the
// rules gives -3801.
[[nodiscard]] KXStatus LoadAbbreviations(KXIni& settings, size_t variation_count,
                                         std::shared_ptr<const Abbreviations>* list);
[[nodiscard]] KXStatus LoadSubstitutions(KXIni& settings,
                                         std::shared_ptr<const Substitutions>* list);

}  // namespace format
