/*
 * Takes apart the texts of values, brings two texts into a comparable form and measures how far
 * they differ. A value is walked name by name with SLGTextNextValuePart, whose part carries the
 * count from one call to the next. Normalising rewrites strings in place, either mapping
 * punctuation or abbreviating words, as Certification decides. Mapping leaves a placeholder for
 * punctuation outside the given set, and SLGScoreEditDistanceWith gives that placeholder special
 * treatment, so the two must agree on it.
 */
#include "engine/verification/matching/core/text/text_compare.h"

#include <algorithm>
#include <array>
#include <numeric>
#include <utility>

#include "engine/verification/matching/core/text/text_tools.h"
#include "engine/verification/matching/core/types/instance.h"
#include "kernel/text/characters.h"
#include "kernel/text/scanning.h"
#include "kernel/text/text.h"

using matching::IsAlnum;
using matching::kPlacePunctuation;
using matching::kStreetPunctuation;

namespace {

constexpr char kAnyPunctuation = '_';
constexpr size_t kLongestCompared = 128;

struct CommonAbbreviation {
  std::string_view full, brief;
};
constexpr CommonAbbreviation kCommonAbbreviations[] = {
    {"SAINT", "ST"}, {"MOUNT", "MT"}, {"PORT", "PT"}};

// The blank at the end makes these match whole words only: "FLATS 3" keeps its first word.
constexpr std::string_view kUnitWords[] = {"FLAT ", "UNIT ", "APARTMENT "};
constexpr std::string_view kFloorWords[] = {"FLOOR ", "LEVEL "};

bool IsInSet(std::string_view set, char c) { return set.find(c) != std::string_view::npos; }
bool EndsName(char c) { return c == datafiles::kNextGroup || c == datafiles::kNextName; }

// Works in one direction, with the placeholder as a, so callers that want both ask twice.
bool StandsFor(char a, char b, std::string_view punctuation) {
  return a == kAnyPunctuation && IsInSet(punctuation, b);
}
// Drops characters until one is in kept or satisfies stops; without such a one nothing remains.
std::string_view CutFront(std::string_view text, std::string_view kept, bool (*stops)(char)) {
  while (!text.empty() && !stops(text.front()) && !IsInSet(kept, text.front())) {
    text.remove_prefix(1);
  }
  return text;
}
std::string_view CutBack(std::string_view text, std::string_view kept, bool (*stops)(char)) {
  while (!text.empty() && !stops(text.back()) && !IsInSet(kept, text.back())) text.remove_suffix(1);
  return text;
}

void DropLeadingWord(std::string& text, std::span<const std::string_view> words) {
  for (std::string_view word : words) {
    // At most one word goes: "FLAT UNIT 3" becomes "UNIT 3".
    if (!kernel::StartsWithNoCase(text, word)) continue;
    text.erase(0, word.size());
    return;
  }
}

void NormaliseUnder(bool Certification, std::string& text, std::string_view punctuation) {
  if (Certification) {
    SLGScoreMapPunctuation(text, punctuation);
  } else {
    SLGScoreAbbreviateWords(text);
  }
}

}  // namespace

// The caller starts with a fresh part and passes the same one each time, since only its number is
// carried on: three names in a row get 0, 1 and 2. Both arguments advance together.
void SLGTextNextValuePart(std::string_view& rest, matching::ValuePart& part,
                          uint16_t items_to_skip) {
  part.public_alias = rest.starts_with(datafiles::kNextGroup);
  part.private_alias = rest.starts_with(datafiles::kNextName);
  if (part.IsAlias()) {
    ++part.number;
    rest.remove_prefix(1);
  }
  part.text = datafiles::FirstName(rest);
  rest.remove_prefix(part.text.size());

  // With fewer items than are to be skipped, the text ends up empty.
  for (; items_to_skip > 0; --items_to_skip) {
    const size_t end = part.text.find(datafiles::kNextItem);
    part.text.remove_prefix(end == std::string_view::npos ? part.text.size() : end + 1);
  }
}

bool matching::HoldsTyped(const SLGInstance& instance, std::string_view known,
                          std::string_view typed) {
  if (kernel::HoldsWords(known, typed)) return true;
  // Only the known text is folded, and only when the plain comparison has failed and it has
  // accents to lose.
  const uint16_t language = instance.tables.common->language;
  return kernel::HasAccents(known) && kernel::HoldsWords(kernel::Fold(0, language, known), typed);
}

// Counts replaced, missing and extra letters and swapped neighbours, each as one slip. Case
// matters, and only the first 128 characters are compared, so the result still fits the uint8_t
// cells.
size_t matching::CountSlips(std::string_view a, std::string_view b) {
  constexpr size_t kLongest = 128;
  a = a.substr(0, kLongest);
  b = b.substr(0, kLongest);
  // Those between the beginning of a, so far, and every beginning of b; and for the two letters
  // before.
  std::array<uint8_t, kLongest + 1> row = {}, above = {}, second_above = {};
  std::iota(row.begin(), row.begin() + b.size() + 1, uint8_t{0});
  for (size_t i = 0; i < a.size(); ++i) {
    // Moves both older rows on by one: above becomes the row just finished, second_above the one
    // before it.
    second_above = std::exchange(above, row);
    row[0] = static_cast<uint8_t>(i + 1);
    for (size_t j = 0; j < b.size(); ++j) {
      int least = std::min({above[j] + (a[i] != b[j] ? 1 : 0), above[j + 1] + 1, row[j] + 1});
      // For "MIAN" and "MAIN" the swap is found at i = j = 2 and costs second_above[1] + 1 = 1,
      // where two replacements would cost 2.
      const bool is_swap = i > 0 && j > 0 && a[i] == b[j - 1] && a[i - 1] == b[j];
      if (is_swap) least = std::min(least, second_above[j - 1] + 1);
      row[j + 1] = static_cast<uint8_t>(least);
    }
  }
  return row[b.size()];
}

// Compares letters and digits regardless of case and ignores everything else, so "St. John's"
// equals "ST JOHNS". Two texts without any letter or digit are equal too.
bool matching::HaveSameLetters(std::string_view a, std::string_view b) {
  for (size_t i = 0, j = 0;; ++i, ++j) {
    // Most texts that agree do so to the letter.
    while (i < a.size() && j < b.size() && a[i] == b[j]) {
      ++i;
      ++j;
    }
    while (i < a.size() && !IsAlnum(a[i])) ++i;
    while (j < b.size() && !IsAlnum(b[j])) ++j;
    // Trailing punctuation is skipped by now, so both must be at their end; otherwise one has
    // letters to spare.
    if (i >= a.size() || j >= b.size()) return i >= a.size() && j >= b.size();
    if (kernel::ToUpper(a[i]) != kernel::ToUpper(b[j])) return false;
  }
}

// Walks from the start on each call, so the number is the count of names before the wanted one. A
// number beyond the last name gives an empty part.
matching::ValuePart matching::NameOfText(std::string_view text, uint16_t number) {
  ValuePart part;
  while (!text.empty()) {
    SLGTextNextValuePart(text, part);
    if (part.number == number) return part;
  }
  part = {};
  return part;  // the same one, so that it is built in its place
}

std::string_view matching::MatchedNameOf(const LL2Tag& tag) {
  return NameOfText(tag.sTagData, tag.wMatchNum == datafiles::kUnmatched ? 0 : tag.wMatchNum).text;
}

// One character replaces another, so offsets into the text stay valid.
std::string matching::ReadableText(std::string_view text) {
  std::string readable(text);
  std::ranges::replace(readable, datafiles::kNextItem, '^');
  std::ranges::replace(readable, datafiles::kNextName, '/');
  std::ranges::replace(readable, datafiles::kNextGroup, '\\');
  std::ranges::replace(readable, datafiles::kMemberNumber, '#');
  return readable;
}

// The result is that of the name with the most items: one with three items followed by one with a
// single item gives 3. It is at least 1, even for an empty text.
uint16_t SLGCountTextWords(std::string_view text) {
  uint16_t most = 1, items = 1;
  if (text.find(datafiles::kNextItem) == std::string_view::npos) return most;
  for (char c : text) {
    if (c == datafiles::kNextItem) most = std::max(most, ++items);
    if (EndsName(c)) items = 1;
  }
  return most;
}

void SLGScoreMapPunctuation(std::string& text, std::string_view punctuation) {
  // Writing never overtakes reading, as each step reads at least one character and writes at most
  // one.
  size_t written = 0;
  for (size_t at = 0; at < text.size();) {
    const char c = text[at++];
    if (IsAlnum(c)) {
      text[written++] = c;
      continue;
    }
    // Blanks behind punctuation go here and blanks before it two lines on, so with '-' in the set
    // "A - B" becomes "A-B".
    at = kernel::SkipBlanks(text, at);
    const bool before_punctuation = at < text.size() && !IsAlnum(text[at]);
    if (kernel::IsSpace(c) && before_punctuation) continue;
    text[written++] = IsInSet(punctuation, c) ? c : kAnyPunctuation;
  }
  text.resize(written);
}

void SLGScoreAbbreviateWords(std::string& text) {
  for (size_t at = 0; at < text.size(); ++at) {
    if (at > 0 && !kernel::IsSpace(text[at - 1])) continue;
    const std::string_view rest = std::string_view(text).substr(at);
    for (const auto& [full, brief] : kCommonAbbreviations) {
      if (!kernel::StartsWithNoCase(rest, full)) continue;
      // Only whole words are shortened: "PORT ROAD" becomes "PT ROAD", but "PORTLAND" stays.
      if (rest.size() > full.size() && IsAlnum(rest[full.size()])) continue;
      // This changes the text under rest, so the loop must be left before rest is read again.
      text.replace(at, full.size(), brief);
      break;
    }
  }
}

void SLGScoreNormalisePair(bool Certification, std::string& a, std::string& b) {
  NormaliseUnder(Certification, a, kStreetPunctuation);
  NormaliseUnder(Certification, b, kStreetPunctuation);
}

void SLGScoreNormalisePairPlace(bool Certification, std::string& a, std::string& b) {
  SLGScoreNormaliseText(Certification, a);
  SLGScoreNormaliseText(Certification, b);
}

void SLGScoreNormaliseText(bool Certification, std::string& text) {
  NormaliseUnder(Certification, text, kPlacePunctuation);
}

// Edit distance kept in a single row, case-sensitive and limited to the first 128 characters of
// each text.
size_t SLGScoreEditDistanceWith(std::string_view a, std::string_view b,
                                std::string_view punctuation) {
  a = a.substr(0, kLongestCompared);
  b = b.substr(0, kLongestCompared);

  // row[i] is the distance between the first i characters of a and what has been read of b.
  std::array<int, kLongestCompared + 1> row;
  std::iota(row.begin(), row.end(), 0);
  for (size_t j = 0; j < b.size(); ++j) {
    // Row[0] grows by one for each character of b, while diagonal keeps the value that the
    // replacement at i = 0 needs.
    int diagonal = row[0]++;
    for (size_t i = 0; i < a.size(); ++i) {
      // A placeholder matches punctuation of the set for nothing, but only at the same offset in
      // both texts: with '-' in the set, "A_B" and "A-B" are 0 apart, "XA_B" and "A-B" are 2.
      const bool may_delete = i == j && StandsFor(a[i], b[j], punctuation);
      const bool may_insert = i == j && StandsFor(b[j], a[i], punctuation);
      const bool equal = a[i] == b[j] || may_delete || may_insert;
      const int best = std::min({diagonal + (equal ? 0 : 1), row[i] + (may_delete ? 0 : 1),
                                 row[i + 1] + (may_insert ? 0 : 1)});
      // The old value is the diagonal of the next column, so it is saved as it is overwritten.
      diagonal = std::exchange(row[i + 1], best);
    }
  }
  return static_cast<size_t>(row[a.size()]);
}

std::string_view SLGScoreTrimLeading(std::string_view text, std::string_view kept) {
  return CutFront(text, kept, IsAlnum);
}
std::string_view SLGScoreTrimTrailing(std::string_view text, std::string_view kept) {
  return CutBack(text, kept, IsAlnum);
}
std::string_view SLGScoreFromFirstDigit(std::string_view text, std::string_view kept) {
  return CutFront(text, kept, kernel::IsDigit);
}
void SLGScoreStripUnitWords(std::string& element, std::string& input, uint16_t level, uint16_t tag,
                            uint16_t stage) {
  constexpr uint16_t kFloorLevel = 2, kUnitLevel = 3, kLastExactStage = 3;
  if (level == kUnitLevel && tag == 0) DropLeadingWord(element, kUnitWords);
  // With tag 1 only the input loses its unit word; the element keeps its own.
  if (level == kUnitLevel && tag <= 1) DropLeadingWord(input, kUnitWords);
  if (level == kFloorLevel && tag == 0) {
    DropLeadingWord(element, kFloorWords);
    DropLeadingWord(input, kFloorWords);
  }
  // Trimming comes last and at every level. A unit word behind leading punctuation is therefore
  // not dropped, as it did not stand at the start.
  if (stage <= kLastExactStage) {
    input =
        SLGScoreTrimTrailing(SLGScoreTrimLeading(input, kStreetPunctuation), kStreetPunctuation);
  }
}

void SLGStripSpaces(std::string& text) { std::erase_if(text, kernel::IsSpace); }

// The first mark takes the member and later ones vanish: "Unit # Block #" with 7 gives "Unit 7
// Block ". For an empty member each mark becomes a blank; a pattern without a mark gets the member
// at its end. Neither view may point into text, which is cleared first.
void SLGTextFillPlaceholder(std::string_view pattern, std::string_view member, std::string& text) {
  text.clear();
  bool placed = false;
  for (char c : pattern) {
    if (c != datafiles::kMemberNumber) {
      text += c;
    } else if (member.empty()) {
      text += ' ';
    } else if (!std::exchange(placed, true)) {
      text += member;
    }
  }
  if (!placed) text += member;
}
