#include "engine/verification/matching/scoring/position/skipped_words.h"

#include <algorithm>
#include <functional>
#include <utility>

#include "engine/indexes/house_numbers/house_numbers.h"
#include "engine/verification/client/support/element_texts.h"
#include "engine/verification/client/support/numbers.h"
#include "engine/verification/matching/core/data/element_search.h"
#include "engine/verification/matching/core/text/text_compare.h"
#include "engine/verification/matching/core/text/text_tools.h"
#include "engine/verification/matching/core/text/token_text.h"
#include "engine/verification/matching/core/text/word_lists.h"
#include "engine/verification/matching/core/types/instance.h"
#include "engine/verification/matching/scoring/units/equivalence_table.h"
#include "kernel/text/text.h"

namespace matching {
namespace {

constexpr size_t kShortestPart = 3;

// What a word has beside another that it begins or ends with: the Top of Hilltop for Hill. Empty
// when that is no word, as in Stations.
std::string_view WordBeside(std::string_view known, std::string_view word) {
  const size_t length = known.size();
  if (length < kShortestPart || word.size() < length + kShortestPart) return {};
  if (kernel::EqualFold(word.substr(0, length), known)) return word.substr(length);
  const size_t rest = word.size() - length;
  return kernel::EqualFold(word.substr(rest), known) ? word.substr(0, rest) : std::string_view();
}

// The word begins like the other, and more than half of that one's letters follow in order. Three
// letters allow one error: "Rear" is no Rue.
bool IsMisspelt(std::string_view known, std::string_view word) {
  constexpr size_t kShort = 3;
  if (known.size() <= kShort) {
    const std::string own = kernel::Upper(known), typed = kernel::Upper(word);
    return !own.empty() && typed.starts_with(own[0]) &&
           (kernel::EditDistance(own, typed) <= 1 || std::ranges::is_permutation(own, typed));
  }
  if (!WordBeside(known, word).empty()) return false;
  size_t found = 0, at = 0;
  for (const char letter : known) {
    size_t next = at;
    while (next < word.size() && kernel::FoldUpper(word[next]) != kernel::FoldUpper(letter)) ++next;
    if (next == word.size()) continue;
    if (found == 0 && next > 0) return false;
    ++found;
    at = next + 1;
  }
  return 2 * found > known.size();
}

bool MeansSame(const SLGEquivLookupResult& a, const SLGEquivLookupResult& b) {
  return a.equivalence == b.equivalence || (a.second != kNoEquivalence && a.second == b.second) ||
         std::ranges::count(a.extras, b.equivalence) > 0 ||
         std::ranges::count(b.extras, a.equivalence) > 0;
}

// Whether one word may be meant by another one: misspelt or cut short.
bool MayMean(std::string_view known, std::string_view word) {
  if (SLHHasDigit(word)) return false;
  const std::string own = kernel::Upper(kernel::Fold(0, 0, known)),
                    typed = kernel::Upper(kernel::Fold(0, 0, word));
  if (own.starts_with(typed)) return true;
  const size_t errors = CountSlips(own, typed), length = std::max(own.size(), typed.size());
  const bool begin_alike = own[0] == typed[0];
  if (2 * errors == length) return begin_alike && own.size() >= kShortestPart;
  // A first letter is seldom wrong together with another one: Coach is no misspelt Beach.
  return 2 * errors < length &&
         (begin_alike || errors <= 1 || std::ranges::is_permutation(own, typed));
}

// Whether a word stands in the text, but for the one between the two characters.
bool HasWordBeside(std::string_view text, size_t from, size_t to, std::string_view word) {
  for (size_t start = 0, end = 0; start < text.size(); start = end + 1) {
    end = SkipWhile(text, start, IsAlnum);
    const bool is_other = end <= from || start >= to;
    if (is_other && end > start && kernel::EqualFold(text.substr(start, end - start), word))
      return true;
  }
  return false;
}

// The type at the end of Hauptstrasse.
std::string_view JoinedType(const SLGInstance& instance, std::string_view word) {
  const std::string plain = kernel::Upper(kernel::Fold(0, 0, word));
  const auto ends_word = [&](std::string_view type) {
    if (plain.size() <= type.size() || type.empty()) return false;
    // Most types end with another letter; to fold them all would take longer than the search.
    const char last = type.back();
    const bool is_plain = static_cast<uint8_t>(last) < 0x80;
    if (is_plain && kernel::ToUpper(last) != plain.back()) return false;
    return plain.ends_with(kernel::Upper(kernel::Fold(0, 0, type)));
  };
  std::string_view longest;
  for (const std::string& type : instance.tables.shared->streetDesc.plain) {
    if (type.size() > longest.size() && ends_word(type)) longest = type;
  }
  return longest;
}

bool HasOtherJoinedType(const SLGInstance& instance, std::string_view known,
                        std::string_view word) {
  const std::string_view own = JoinedType(instance, known), typed = JoinedType(instance, word);
  return !own.empty() && !typed.empty() && !instance.tables.equivalences->AreFormsOfOne(own, typed);
}

// The length of what begins with this word of the text and stands in the other as well: as it is,
// in another form ("US Route" for US Highway), or perhaps misspelt or without a blank. 0 when
// nothing does: for a Town Council, the Top of "Top Town Council" is no misspelt Town.
size_t LengthInCommon(const SLGInstance& instance, std::string_view known, std::string_view text,
                      size_t at) {
  const std::string_view word = text.substr(at, SkipWhile(text, at, IsAlnum) - at);
  const SLGEquivLookupResult unit = instance.tables.equivalences->LookupAt(text, at);
  const bool is_form = unit.equivalence != kNoEquivalence && unit.length >= word.size();
  // The data may write "and" as a sign.
  const size_t sign = known.find('&');
  if (is_form && sign != known.npos &&
      MeansSame(unit, instance.tables.equivalences->LookupAt(known, sign)))
    return unit.length;
  // Whether a word is a type of street takes longest to say, and is asked only when nothing else
  // fits.
  for (const bool by_type : {false, true}) {
    for (size_t start = 0, end = 0; start < known.size(); start = end + 1) {
      end = SkipWhile(known, start, IsAlnum);
      const std::string_view other = known.substr(start, end - start);
      const bool is_same = kernel::EqualFold(other, word);
      if (other.empty() || (!is_same && HasWordBeside(text, at, at + word.size(), other))) continue;
      if (by_type) {
        if (IsStreetType(instance, other) && StandsForType(instance, other, word))
          return word.size();
      } else if (is_form && MeansSame(unit, instance.tables.equivalences->LookupAt(known, start))) {
        return unit.length;
      } else if (is_same) {
        return word.size();
      } else if (const std::string_view beside = WordBeside(other, word); !beside.empty()) {
        if (LengthInCommon(instance, known, beside, 0) == beside.size()) return word.size();
      } else if (MayMean(other, word) && !HasOtherJoinedType(instance, other, word)) {
        return word.size();
      }
    }
  }
  return 0;
}

// The texts of the elements that have matched around a word, or within it.
std::string TextsOver(const LL2Data& record, MapView map, size_t token, size_t from, size_t to) {
  std::string texts;
  for (const SLGMapEntry& entry : map) {
    if (entry.token != token || entry.characters.first >= to || entry.characters.last < from)
      continue;
    const DDFElementCode& code = entry.element;
    texts += SLGFindElement(record, WholeElement(code), {.ranges = true}).value_or("");
    texts += ' ';
  }
  return texts;
}

// Whether the word's number is one of the text's: the 12 of "12B", but not the 3 of "3rd".
bool HasNumberOf(std::string_view text, std::string_view word) {
  const size_t start = SkipWhile(word, 0, std::not_fn(kernel::IsDigit));
  const std::string_view number =
      word.substr(start, SkipWhile(word, start, kernel::IsDigit) - start);
  for (size_t at = 0; !number.empty() && (at = text.find(number, at)) != text.npos; ++at) {
    if (!kernel::IsDigit(CharAt(text, at - 1)) &&
        !kernel::IsDigit(CharAt(text, at + number.size())))
      return true;
  }
  return false;
}

}  // namespace

bool IsStreetType(const SLGInstance& instance, std::string_view word) {
  // The end of "1st Floor" is no Street.
  if (SLHHasDigit(word)) return false;
  std::string plain(SLGSkipToAlnum(word));
  std::ranges::transform(plain, plain.begin(), kernel::FoldUpper);
  const settings::DescriptorList& types = instance.tables.shared->streetDesc;
  return !plain.empty() &&
         (SLGWordListContains(types.plain, plain) || SLGWordListContains(types.exact, plain) ||
          SLGWordListFuzzyContains(types.tolerant, plain));
}

bool StandsForType(const SLGInstance& instance, std::string_view type, std::string_view word) {
  if (type.empty() || word.empty()) return false;
  const EquivalenceTable& forms = *instance.tables.equivalences;
  const auto is_form = [&](std::string_view other) {
    return IsMisspelt(other, word) && MeansSame(forms.LookupAt(type, 0), forms.LookupAt(other, 0));
  };
  const settings::DescriptorList& types = instance.tables.shared->streetDesc;
  // An Avenue is no misspelt Lane, but a Cour may be a Cours.
  if (SLGWordListContains(types.plain, kernel::Upper(word))) {
    return forms.AreFormsOfOne(type, word) ||
           CountSlips(kernel::Upper(type), kernel::Upper(word)) == 1;
  }
  return IsMisspelt(type, word) || std::ranges::any_of(types.plain, is_form) ||
         std::ranges::any_of(types.tolerant, is_form, &settings::TolerantWord::word);
}

void AddSkippedWords(const SLGInstance& instance, const LL2Data& record, MapView map, Gaps& gaps) {
  for (size_t i = 0; i < map.size(); ++i) {
    const SLGMapEntry& entry = map[i];
    const SLGToken& token = instance.request.tokens[entry.token];
    const std::string_view text = token.text;
    const size_t first_unit = entry.input_span.first, last = entry.characters.last;
    const bool is_range =
        first_unit < token.units.units.size() && token.units.units[first_unit].is_range;
    Gap gap = {.token = entry.token, .right = static_cast<uint16_t>(i + 1), .inside = true};
    const size_t start = kernel::SkipBackWhile(text, entry.characters.first, IsAlnum);
    // Most often the element was typed as the data write it.
    const DDFElementCode whole = WholeElement(entry.element);
    const auto name = SLGFindElement(record, whole, {.ranges = true});
    const std::string_view typed =
        text.substr(std::min(start, text.size()), SkipWhile(text, last + 1, IsAlnum) - start);
    if (name && !SLHHasDigit(typed) && HaveSameLetters(*name, typed)) continue;
    for (size_t from = start, to = 0; from <= last; from = to + 1) {
      to = SkipWhile(text, from, IsAlnum);
      // The s of "Queen's Park" is no word.
      if (instance.tables.equivalences->IsPossessive(text, to)) to += 2;
      // At either end something of the word has matched, but perhaps only the "le" of Zorble, and
      // of a range only one number.
      const bool is_end = from == start || to > last;
      if (from == to) continue;
      const std::string_view word = text.substr(from, to - from);
      // The "No." of "No. 5-7", which is one range.
      if (is_range && house_numbers::NamesNumber(*instance.options.habits, word)) continue;
      // The top of "Hilltop", of which Hill has matched.
      const bool has_more = (from < entry.characters.first || to > last + 1) && !SLHHasDigit(word);
      // Most often the last word, or the only one, has matched whole: there is nothing to look up.
      if (to > last && entry.score == kFullScore && !is_range && !has_more) break;
      const std::string known = TextsOver(record, map, entry.token, from, to);
      // The A of "Avenue 88 A" is not short for Avenue.
      const bool ends_number =
          gap.size() > 0 && to == from + 1 && kernel::IsDigit(text[gap.to - 1]);
      const size_t length = ends_number ? 0 : LengthInCommon(instance, known, text, from);
      if (length > 0) {
        to = std::max(to, from + length);
        continue;
      }
      const bool has_matched = (entry.score == kFullScore && !has_more) || HasNumberOf(known, word);
      if (is_end && has_matched && !is_range) continue;
      if (gap.size() == 0) gap.from = static_cast<uint16_t>(from);
      gap.to = static_cast<uint16_t>(to);
    }
    const bool is_known = std::ranges::any_of(gaps, [&](const Gap& other) {
      return other.token == gap.token && other.from <= gap.from && gap.from < other.to;
    });
    if (gap.size() > 0 && !is_known) gaps.push_back(gap);
  }
  std::ranges::sort(gaps, {}, [](const Gap& gap) { return std::pair(gap.token, gap.from); });
}

}  // namespace matching
