// Look-ups in the table. It is built in equivalence_lines.cpp.
#include "engine/verification/matching/scoring/units/equivalence_table.h"

#include <algorithm>
#include <charconv>

#include "engine/indexes/house_numbers/house_numbers.h"
#include "kernel/text/characters.h"
#include "kernel/text/scanning.h"

namespace matching {
namespace {

// The equivalence of a number is this bit, the group of the form that took it, and its value.
constexpr Equivalence kNumberBit = Equivalence{1} << 63;
constexpr int kValueBits = 47;
// Numbers of up to 14 digits keep their value. Longer ones are reduced by this prime.
constexpr uint64_t kValueModulus = (uint64_t{1} << kValueBits) - 115;

// The st of "1st" is neither STREET nor SAINT.
bool IsOrdinalEnding(std::string_view text, size_t offset) {
  const size_t digits = kernel::SkipBackWhile(text, offset, kernel::IsDigit);
  return digits < offset && house_numbers::StartsWithOrdinal(text.substr(digits));
}

}  // namespace

std::string_view LeadingDigits(std::string_view text) {
  return text.substr(0, kernel::SkipWhile(text, 0, kernel::IsDigit));
}

uint32_t ValueOfDigits(std::string_view digits) {
  constexpr uint64_t kTooLarge = 1'000'000'000;
  uint64_t value = 0;
  for (char digit : digits) value = std::min(value * 10 + (digit - '0'), kTooLarge);
  return static_cast<uint32_t>(value);
}

Equivalence EquivalenceTable::Computed(std::string_view digits, uint32_t group) {
  uint64_t value = 0;
  for (char digit : digits) value = (value * 10 + (digit - '0')) % kValueModulus;
  return kNumberBit | Equivalence{group} << kValueBits | value;
}

EquivalenceTable::NodeNumber EquivalenceTable::Child(NodeNumber node, uint8_t character) const {
  if (node == kRoot) return roots_[character];
  NodeNumber child = nodes_[node].child;
  while (child != 0 && nodes_[child].character != character) child = nodes_[child].sibling;
  return child;
}

// Only numbers that a line names, or with which one of its forms begins, have a node.
EquivalenceTable::NodeNumber EquivalenceTable::NodeOfNumber(std::string_view digits) const {
  NodeNumber node = kRoot;
  for (char digit : kernel::WithoutZeros(digits)) node = Child(node, static_cast<uint8_t>(digit));
  return node;
}

Equivalence EquivalenceTable::OfDigits(std::string_view digits) const {
  const Equivalence listed = nodes_[NodeOfNumber(digits)].equivalence;
  return listed != kNoEquivalence ? listed : Computed(digits, 0);
}

Equivalence EquivalenceTable::OfNumber(uint32_t number) const {
  std::array<char, 10> digits;
  const char* end = std::to_chars(digits.data(), digits.data() + digits.size(), number).ptr;
  return OfDigits({digits.data(), end});
}

bool EquivalenceTable::IsSkipped(Equivalence equivalence) const {
  return std::ranges::find(skipped_, equivalence) != skipped_.end();
}

void EquivalenceTable::Take(const Node& node, size_t length, SLGEquivLookupResult& result) {
  result.equivalence = node.equivalence;
  result.extras = node.extras;
  result.spelling = node.spelling;
  result.flags = node.flags;
  result.rule = node.rule;
  result.length = static_cast<uint16_t>(length);
}

// Whether a form may end before that offset: "St" does in "St John", "St1" and "St-John".
bool EquivalenceTable::EndsWord(std::string_view text, size_t end, bool only_letters) const {
  if (end == text.size() || Map(text[end]) == 0 || kernel::IsDigit(text[end])) return true;
  return only_letters &&
         (text[end] == '-' || extra_characters_.find(text[end]) != std::string::npos);
}

// That s belongs to the word before it, as most people type "St Marys". Any other letter behind an
// apostrophe begins a word: "O'Neill" and "L'Estrange".
bool EquivalenceTable::IsPossessive(std::string_view text, size_t apostrophe) const {
  constexpr char kTypographic = '\x92';
  const size_t behind = apostrophe + 2;
  return apostrophe > 0 && behind <= text.size() &&
         (text[apostrophe] == '\'' || text[apostrophe] == kTypographic) &&
         IsLetter(text[apostrophe - 1]) && kernel::ToUpper(text[apostrophe + 1]) == 'S' &&
         (behind == text.size() || !IsLetter(text[behind]));
}

bool EquivalenceTable::HasWordEnd(std::string_view text, size_t offset) const {
  return offset == text.size() || (!IsLetter(text[offset]) && !IsPossessive(text, offset));
}

// Follows the text from the offset through the trie below a node, and takes each form that it
// passes. The result is the node of the last one.
EquivalenceTable::NodeNumber EquivalenceTable::Walk(std::string_view text, size_t offset,
                                                    NodeNumber from, Reading reading,
                                                    SLGEquivLookupResult& result) const {
  NodeNumber taken = 0;
  bool only_letters = true, skipped = false;
  for (NodeNumber at = from; offset < text.size() && !kernel::IsDigit(text[offset]);) {
    at = Child(at, Map(text[offset]));
    if (at == 0) break;
    const Node& node = nodes_[at];
    const bool is_first = offset == 0;
    const bool may_go_on =
        reading == Reading::kWordStart ||
        (reading == Reading::kWithinWord && (node.flags & FormFlags::kBeginsWithinWord) != 0);
    if (!is_first && !may_go_on) break;
    only_letters = only_letters && IsLetter(text[offset]);
    ++offset;

    const bool is_match = node.equivalence != kNoEquivalence &&
                          !(skipped && (node.flags & FormFlags::kNoBlankWithin) != 0) &&
                          (is_first || (node.flags & FormFlags::kEndsWithinWord) != 0 ||
                           EndsWord(text, offset, only_letters));
    if (is_match) {
      Take(node, offset, result);
      taken = at;
    }
    if (!may_go_on || node.child == 0) break;
    for (; offset < text.size() && Map(text[offset]) == 0; ++offset) skipped = true;
  }
  return taken;
}

// A number, perhaps as the beginning of a form ("1st") or before one that takes it ("3 Floor").
void EquivalenceTable::ReadNumber(std::string_view text, Reading reading,
                                  SLGEquivLookupResult& result) const {
  const std::string_view digits = LeadingDigits(text);
  result.equivalence = OfDigits(digits);
  result.length = static_cast<uint16_t>(digits.size());
  result.place.numeric = true;
  if (reading == Reading::kOneCharacter) return;

  const NodeNumber node = NodeOfNumber(digits);
  if (node != 0 && Walk(text, digits.size(), node, Reading::kWordStart, result) != 0) return;

  size_t next = digits.size();
  while (next < text.size() && Map(text[next]) == 0) ++next;
  SLGEquivLookupResult form;
  Walk(text.substr(next), 0, kRoot, Reading::kWordStart, form);
  if ((form.flags & FormFlags::kNumberBefore) == 0) return;
  result.second = form.equivalence;
  result.rule = form.rule;
  result.spelling = form.spelling;
  result.length = static_cast<uint16_t>(next + form.length);
}

// "12-16" and "12A - 12C", but not "16-12".
bool EquivalenceTable::BeginsRange(std::string_view text) const {
  const std::string_view low = LeadingDigits(text);
  size_t at = low.size();
  if (at < text.size() && IsLetter(text[at])) ++at;
  at = kernel::SkipBlanks(text, at);
  if (at == text.size() || !(text[at] == '-' || IsBaseCharacter(text[at]))) return false;
  at = kernel::SkipBlanks(text, at + 1);
  return ValueOfDigits(low) > 0 &&
         ValueOfDigits(low) <= ValueOfDigits(LeadingDigits(text.substr(at)));
}

// Joins the number behind a form to it: "Flat 3" and "Flat-3" become one unit.
void EquivalenceTable::ReadNumberBehind(std::string_view text, const Node& form,
                                        SLGEquivLookupResult& result) const {
  size_t at = result.length;
  auto skip_ignored = [&] {
    while (at < text.size() && Map(text[at]) == 0) ++at;
  };
  skip_ignored();
  if (at < text.size() && !kernel::IsDigit(text[at]) && !IsLetter(text[at])) ++at;
  skip_ignored();

  const std::string_view digits = LeadingDigits(text.substr(at));
  if (digits.empty()) return;
  if ((form.flags & FormFlags::kSingleNumberFollows) != 0 && BeginsRange(text.substr(at))) return;

  if ((form.flags & FormFlags::kPlainNumber) != 0) {
    result.second = form.equivalence;
    result.equivalence = OfDigits(digits);
  } else {
    result.equivalence = Computed(digits, form.number_group);
  }
  result.extras = {};
  result.place.numeric = true;
  result.length = static_cast<uint16_t>(at + digits.size());
}

// Whether a letter that is written as two takes the first one of a longer form: the ss of
// "Hansstrasse" is no sharp s.
bool EquivalenceTable::TakesFromLaterForm(std::string_view text, Reading reading,
                                          const SLGEquivLookupResult& letter) const {
  constexpr uint32_t kWithinWord = FormFlags::kBeginsWithinWord | FormFlags::kEndsWithinWord;
  const bool is_written_as_two = letter.length == 2 && (letter.flags & kWithinWord) == kWithinWord;
  if (!is_written_as_two || reading == Reading::kOneCharacter) return false;
  SLGEquivLookupResult later;
  Walk(text.substr(1), 0, kRoot, Reading::kWithinWord, later);
  return later.length > letter.length;
}

void EquivalenceTable::Read(std::string_view text, Reading reading,
                            SLGEquivLookupResult& result) const {
  if (text.empty()) return;
  if (kernel::IsDigit(text.front())) {
    ReadNumber(text, reading, result);
  } else {
    const Node& form = nodes_[Walk(text, 0, kRoot, reading, result)];
    if (TakesFromLaterForm(text, reading, result)) {
      Walk(text, 0, kRoot, Reading::kOneCharacter, result);
    }
    if ((form.flags & FormFlags::kTakesNumber) != 0 && reading != Reading::kOneCharacter) {
      ReadNumberBehind(text, form, result);
    }
  }

  const bool starts_word = reading == Reading::kWordStart;
  const bool ends_word = HasWordEnd(text, result.length);
  const bool is_letter = result.length == 1 && IsLetter(text.front());
  // N is also NORTH, but only as a word: else North Street would be found in "Main Street".
  if (is_letter && !(starts_word && ends_word)) result.extras = {};
  result.place = {starts_word, ends_word, starts_word && ends_word && is_letter,
                  result.place.numeric};
}

// Most units are letters within a word, at which no listed form begins.
bool EquivalenceTable::ReadInnerLetter(std::string_view text, size_t offset,
                                       SLGEquivLookupResult& result) const {
  constexpr uint32_t kLongerForms = FormFlags::kBeginsWithinWord | FormFlags::kTakesNumber;
  const Node& node = nodes_[roots_[Map(text[offset])]];
  if (!IsLetter(text[offset]) || node.equivalence == kNoEquivalence ||
      (node.flags & kLongerForms) != 0) {
    return false;
  }
  Take(node, 1, result);
  result.extras = {};
  result.place.ends_word = HasWordEnd(text, offset + 1);
  return true;
}

void EquivalenceTable::ReadAt(std::string_view text, size_t offset,
                              SLGEquivLookupResult& result) const {
  const bool follows_digit = offset > 0 && kernel::IsDigit(text[offset - 1]);
  const bool within_word =
      follows_digit ? IsOrdinalEnding(text, offset)
                    : offset > 0 && (IsLetter(text[offset - 1]) || IsPossessive(text, offset - 1));
  if (within_word && ReadInnerLetter(text, offset, result)) return;
  Read(text.substr(offset), within_word ? Reading::kWithinWord : Reading::kWordStart, result);
}

SLGEquivLookupResult EquivalenceTable::Lookup(std::string_view text, Reading reading) const {
  SLGEquivLookupResult result;
  Read(text, reading, result);
  return result;
}

SLGEquivLookupResult EquivalenceTable::LookupAt(std::string_view text, size_t offset) const {
  SLGEquivLookupResult result;
  ReadAt(text, offset, result);
  return result;
}

bool EquivalenceTable::AreFormsOfOne(std::string_view a, std::string_view b) const {
  const SLGEquivLookupResult first = Lookup(a, Reading::kWordStart),
                             second = Lookup(b, Reading::kWordStart);
  return !a.empty() && !b.empty() && first.length == a.size() && second.length == b.size() &&
         MeanTheSame(first, second);
}

bool MeanTheSame(const SLGEquivLookupResult& a, const SLGEquivLookupResult& b) {
  if (a.equivalence == kNoEquivalence || b.equivalence == kNoEquivalence) return false;
  return a.equivalence == b.equivalence || std::ranges::count(a.extras, b.equivalence) != 0 ||
         std::ranges::count(b.extras, a.equivalence) != 0;
}

}  // namespace matching
