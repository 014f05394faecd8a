/*
 * Turns the lines of two settings into lists for replacing text: abbreviations sorted by length,
 * and a table of substitutions indexed by character. Both loaders first reset the caller's list,
 * and leave it null with status 0 when there is no line or the first is empty. They hand over a
 * list when all its lines have been accepted, so a refused line leaves nothing half read. The
 * texts of variations are added last, because they are matched against the finished long texts.
 */
#include "engine/format/values/abbreviations.h"

#include <algorithm>
#include <tuple>

#include "engine/format/messages.h"
#include "engine/settings/records/format_record.h"
#include "kernel/text/characters.h"
#include "kernel/text/text.h"

namespace format {
namespace {

// For these four limits, what goes beyond is cut off and not refused by itself.
constexpr size_t kLongestAbbreviationLine = 127;
constexpr size_t kLongestAbbreviation = 63;
constexpr size_t kLongestVariationText = 19;
constexpr size_t kLongestSubstitution = 31;

// "S11,E,Street,St": the texts may stand in either order.
bool ReadAbbreviation(std::string_view line, Abbreviation& entry) {
  // The cut comes before the split, so an overlong line can lose its fourth field and is then
  // refused.
  const std::vector<std::string_view> fields =
      kernel::Split(line.substr(0, kLongestAbbreviationLine), ',');
  if (fields.size() < 4) return false;
  DDFParseElement(fields[0], entry.element);
  const std::optional<uint32_t> flags = settings::AbbreviationFlags(fields[1]);
  if (entry.element.object == kAnyElement || !flags) return false;
  entry.flags = *flags;
  entry.longText = fields[2].substr(0, kLongestAbbreviation);
  entry.shortText = fields[3].substr(0, kLongestAbbreviation);
  // "S11,E,St,Street" thus gives the same entry as "S11,E,Street,St". Texts of equal length keep
  // their order.
  if (entry.longText.size() < entry.shortText.size()) std::swap(entry.longText, entry.shortText);
  entry.long_letters = LettersOf(entry.longText);
  entry.short_letters = LettersOf(entry.shortText);
  // The short text may be empty, which takes the word out of a value.
  return !entry.longText.empty();
}

// The short texts that a variation has in place of the usual ones: "S,Street,Str".
void ReadVariationTexts(KXIni settings, size_t variation, size_t variation_count,
                        Abbreviations& list) {
  const std::string section = kernel::Format("Variation%zu", variation + 1);
  for (const std::string& line :
       kernel::IniLines(settings, section.c_str(), "UpdateAbbreviations")) {
    const std::string_view text = std::string_view(line).substr(0, kLongestAbbreviation);
    const size_t comma = text.rfind(',');
    // The last comma parts the texts, so the long one may contain commas. In "S,Street,Str" it
    // stands at 8, and the long text is the 6 characters from 2.
    if (comma == std::string_view::npos || comma < 2) continue;
    const int object = DDFObjectFromLetter(text[0]);
    for (Abbreviation& entry : list) {
      if (entry.element.object != object || entry.longText != text.substr(2, comma - 2)) continue;
      // Entries that no variation names keep an empty vector, so readers must check its size
      // first.
      entry.variation_texts.resize(variation_count);
      entry.variation_texts[variation] =
          kernel::Trim(text.substr(comma + 1, kLongestVariationText));
    }
  }
}

}  // namespace

uint64_t LettersOf(std::string_view text) {
  uint64_t letters = 0;
  // Characters that differ by 64 share a bit. That can let a hopeless entry through to the real
  // comparison but can't rule out a fitting one.
  for (char c : text) letters |= uint64_t{1} << (kernel::FoldUpper(c) & 63);
  return letters;
}

KXStatus LoadAbbreviations(KXIni& settings, size_t variation_count,
                           std::shared_ptr<const Abbreviations>* list) {
  constexpr char kKey[] = "Abbreviations";
  list->reset();
  const std::vector<std::string> lines = kernel::IniLines(settings, nullptr, kKey);
  if (lines.empty() || lines[0].empty()) return 0;

  Abbreviations entries;
  for (const std::string& line : lines) {
    if (!ReadAbbreviation(line, entries.emplace_back())) return RefuseLayout(kKey);
  }
  // The sizes are compared the other way round to put longer texts first: "Street North" gets its
  // turn before "Street" can break it up.
  std::ranges::stable_sort(entries, [](const auto& a, const auto& b) {
    return std::forward_as_tuple(b.longText.size(), a.longText, a.element.object, a.flags) <
           std::forward_as_tuple(a.longText.size(), b.longText, b.element.object, b.flags);
  });
  // With a single variation its section is not read at all.
  for (size_t variation = 0; variation_count > 1 && variation < variation_count; ++variation) {
    ReadVariationTexts(settings, variation, variation_count, entries);
  }
  *list = std::make_shared<const Abbreviations>(std::move(entries));
  return 0;
}

KXStatus LoadSubstitutions(KXIni& settings, std::shared_ptr<const Substitutions>* list) {
  constexpr char kKey[] = "CharacterSubstitutions";
  list->reset();
  const std::vector<std::string> lines = kernel::IniLines(settings, nullptr, kKey);
  if (lines.empty() || lines[0].empty()) return 0;

  auto texts = std::make_shared<Substitutions>();
  for (const std::string& line : lines) {
    const std::string_view text =
        kernel::Trim(std::string_view(line).substr(0, kLongestSubstitution));
    if (text.size() <= 2 || text[1] != ',') return RefuseLayout(kKey);
    // The cast keeps characters above 127 from becoming negative indexes. A second line for the
    // same character is refused instead of replacing the first.
    std::optional<std::string>& place = (*texts)[static_cast<uint8_t>(text[0])];
    if (place) return RefuseLayout(kKey);
    place = text.substr(2);
  }
  *list = std::move(texts);
  return 0;
}

}  // namespace format
