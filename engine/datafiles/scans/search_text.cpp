/*
 * Splits a typed text into normalised words and finds which stretches of them fit the names,
 * numbers and ranges of address data. The constructor prepares the words and a table of possible
 * word beginnings, with which MayFit turns down most unsuitable data before the costly comparison.
 * MatchLevel is the way in for a whole level: names go through MatchElement, FindRuns, RunFrom and
 * FitWord, ranges through MatchRange and FitMember, and both end in MakeItem, which translates
 * words back into positions of the typed text. Once the items of a record are gathered, Choose
 * decides which of them hold, so that rival readings do not count twice.
 */
#include "engine/datafiles/scans/search_text.h"

#include <algorithm>
#include <bit>
#include <span>

#include "engine/datafiles/records/range.h"
#include "kernel/program/language.h"
#include "kernel/text/characters.h"
#include "kernel/text/scanning.h"
#include "kernel/text/text.h"

namespace datafiles {

namespace {

constexpr std::string_view kPoBoxWord = "POBOX";
constexpr DDFElementCode kHouse = {kPremise, 0, 0};

// What the quick look at a text makes of a byte: a small number for a letter or digit, else one of
// these.
constexpr uint8_t kNoLetter = 0, kVanishes = 62, kAccented = 63;
constexpr uint8_t SignOf(char c) {
  auto is = [c](char first, char last) { return c >= first && c <= last; };
  // Digits keep their codes 48 to 57 and letters become 1 to 26 whatever their case: 'b' (98) and
  // 'B' (66) both give 2. All signs stay below 64, so each can serve as a bit number in a
  // uint64_t.
  if (is('0', '9')) return static_cast<uint8_t>(c);
  if (is('A', 'Z') || is('a', 'z')) return c & 31;
  return c == '\'' || c == '.' ? kVanishes : (c & 0x80) != 0 ? kAccented : kNoLetter;
}
constexpr std::array<uint8_t, 256> kSigns = [] {
  std::array<uint8_t, 256> signs{};
  for (size_t c = 0; c < signs.size(); ++c) signs[c] = SignOf(static_cast<char>(c));
  return signs;
}();

// Whether the typed number is where the data's word goes on from `place`, leading zeros of each run
// of digits aside. *rest is then what is left of the data's word.
bool SameNumber(std::string_view typed, std::string_view data, std::string_view* rest) {
  size_t t = 0, d = 0;
  auto skip_zeros = [](std::string_view text, size_t& i) {
    // Zeros behind another digit count, or 105 would equal 15. The last digit of a run is kept as
    // well, so that 0 remains a number.
    if (i > 0 && kernel::IsDigit(text[i - 1])) return;
    while (i + 1 < text.size() && text[i] == '0' && kernel::IsDigit(text[i + 1])) ++i;
  };
  while (t < typed.size()) {
    skip_zeros(typed, t);
    skip_zeros(data, d);
    if (d >= data.size() || typed[t] != data[d]) return false;
    ++t;
    ++d;
  }
  *rest = data.substr(d);
  if (rest->empty() || rest->front() == '-' || rest->front() == '/') return true;
  // A typed "12" goes on into "12A" but not into "123", and a typed "12A" does not fit "12AB".
  return kernel::IsDigit(typed.back()) && !kernel::IsDigit(rest->front());  // 12 and 12A
}

// How a typed number fits a word like "12A", "12-14" or "1/12": by the bits of an item, 0 for not.
uint32_t FitNumber(std::string_view typed, std::string_view data) {
  constexpr uint32_t kPartOfWord = kMatchNumber | kMatchNumberOnly | kMatchPart;
  std::string_view rest;
  // For "12-14", a typed "12-14" is whole, "12" leaves "-14" and is a beginning, and "14" is found
  // behind the dash by the loop below.
  if (SameNumber(typed, data, &rest)) {
    return rest.empty() ? kMatchWhole | kMatchNumber : kMatchBeginning | kPartOfWord;
  }
  for (size_t i = 0; i + 1 < data.size(); ++i) {
    if ((data[i] == '-' || data[i] == '/') && SameNumber(typed, data.substr(i + 1), &rest)) {
      return kMatchWords | kPartOfWord;
    }
  }
  return 0;
}

// "ST*" fits "ST" as a whole and "STREET" as a beginning, both inexactly. "S?" fits "ST", but
// "STREET" only while the word is unfinished.
uint32_t FitWildcards(std::string_view typed, std::string_view data, bool unfinished) {
  bool any_rest = typed.ends_with('*');
  typed = typed.substr(0, typed.find('*'));
  if (data.size() < typed.size()) return 0;
  for (size_t i = 0; i < typed.size(); ++i) {
    if (typed[i] != '?' && typed[i] != data[i]) return 0;
  }
  if (data.size() == typed.size()) return kMatchWhole | kMatchInexact;
  return any_rest || unfinished ? kMatchBeginning | kMatchPart | kMatchInexact : 0;
}

// How a typed word fits the members of a run: by the bits of an item, 0 for not.
uint32_t FitMember(std::string_view word, bool unfinished, const MatchOptions& options,
                   const LL2Range& range, const LL2RangeItem& item, uint32_t* member) {
  // *member must be kNoMember on entry: for a run of letters it is written only when the word is a
  // single character, yet read in either case.
  if (!item.bIsNumeric) {
    if (word.size() == 1) *member = MemberOfText(range, item, word);
    return *member != kNoMember ? kMatchMember | kMatchWhole : 0;
  }
  if (!kernel::IsDigit(kernel::CharAt(word, 0))) return 0;
  std::string_view digits = WordHead(word);
  // Nine digits give at most 999999999, which a uint32_t holds; longer numbers could overflow in
  // the loop below.
  if (digits.size() > 9) return 0;
  uint32_t number = 0;
  for (char digit : digits) number = number * 10 + static_cast<uint32_t>(digit - '0');

  *member = MemberOfNumber(range, item, number);
  uint32_t flags = *member != kNoMember ? kMatchMember | kMatchWhole : 0;
  if (digits.size() < word.size()) {
    const std::string_view ending = word.substr(digits.size());
    const bool has_letter = kernel::IsLetter(ending.front());
    // Somebody else lives at Flat 3 than at the 3B that was typed, but the 3rd Floor is Floor 3.
    const bool must_be_whole =
        options.exact_members || (ElementOf(item).level > 0 && ending.size() == 1);
    // With exact members, or below level 0 with a single letter, "3B" is refused when the ending
    // of member 3 is not B. "3RD" has two letters behind the digit and passes unless members must
    // be exact.
    const bool is_another = has_letter && must_be_whole && flags != 0 &&
                            !kernel::EqualNoCase(ending, MemberEnding(range, item, *member));
    if (is_another) return 0;
    if (flags != 0) flags |= has_letter ? kMatchSuffix : kMatchPart;
  } else if (unfinished && OthersBeginWith(range, item, digits, number)) {
    // An unfinished "1" in a run from 10 to 19 is merely a beginning. In a run from 1 to 12 it is
    // member 1 and may still become 10, so it keeps its whole fit and gains the beginning.
    flags |= flags != 0 ? kMatchBeginning : kMatchBeginning | kMatchPart;
  }
  return flags;
}

// An element takes one stretch of the text, and runs in parallel stand for one and the same member.
bool AreRivals(const LL2MatchItem& a, const LL2MatchItem& b) {
  // Items at different positions are never rivals, even if they want the same words; Choose
  // settles that by the words already covered.
  if (a.position != b.position) return false;
  if (a.object == b.object && a.level == b.level && a.tag == b.tag) return true;
  return a.member != kNoMember && b.member != kNoMember && a.member != b.member;
}

// While a person types, a range also fits as a whole, by the words around its members: "flat" of
// "Flat 1 ... 4".
void MatchWordsAround(const SearchText& text, const LL2RangeItem& run, MatchItems& items) {
  if (run.ptTag.empty()) return;
  const std::string_view pattern = FirstName(run.ptTag.front().sTagData);
  // Without a place for the number the whole pattern counts as standing before it, and the second
  // call gets an empty text.
  const size_t place = std::min(pattern.find(kMemberNumber), pattern.size());
  const size_t first = items.count;
  text.MatchElement(ElementOf(run), pattern.substr(0, place), items);
  text.MatchElement(ElementOf(run), pattern.substr(std::min(place + 1, pattern.size())), items);
  for (LL2MatchItem& item : items.All().subspan(first)) {
    // What fits all the words on one side of the number is still only the beginning of the
    // member's full name, so whole becomes beginning. Items that were in the list before this call
    // are left alone.
    if ((item.flags & kMatchWhole) != 0) item.flags ^= kMatchWhole | kMatchBeginning;
  }
}

}  // namespace

// The leading stretch of one sort, digits or other characters: "12" of "12A", "B" of "B3".
std::string_view WordHead(std::string_view word) {
  auto is_alike = [&](char c) { return kernel::IsDigit(c) == kernel::IsDigit(word[0]); };
  return word.substr(0, kernel::SkipWhile(word, 0, is_alike));
}

// The words of one name of the data. Accented letters have two usual forms; a word fits by either.
class SearchText::Name {
 public:
  static constexpr size_t kMaxNameWords = 64;

  Name(std::string_view name, TextKind kind) {
    length_ = NormaliseFolded(name, kind, dialling::kEnglish, text_);
    Split({text_, length_}, starts_, &count_);
    if (!kernel::HasAccents(name)) return;
    size_t count = 0;
    other_length_ = NormaliseFolded(name, kind, dialling::kGerman, other_);
    Split({other_, other_length_}, other_starts_, &count);
    // Both spellings are read with the same word index, so the second is of use only if it splits
    // into as many words.
    has_other_ = count == count_;
  }

  size_t size() const { return count_; }
  std::string_view operator[](size_t word) const { return Word({text_, length_}, starts_, word); }
  bool HasOther() const { return has_other_; }
  std::string_view Other(size_t word) const {
    return Word({other_, other_length_}, other_starts_, word);
  }
  // Leaves out the words before this one.
  void DropFirst() {
    // The starts of the second spelling are not moved along, so it is switched off rather than
    // read one word out of step. There must be at least one word.
    std::copy(starts_ + 1, starts_ + count_, starts_);
    --count_;
    has_other_ = false;
  }

 private:
  static void Split(std::string_view text, uint16_t* starts, size_t* count) {
    *count = 0;
    // Offsets are stored, 0 and 5 for "HIGH STREET". Words past the 64th are not recorded.
    for (size_t place = 0; place < text.size() && *count < kMaxNameWords;) {
      starts[(*count)++] = static_cast<uint16_t>(place);
      place = text.find(' ', place);
      if (place != std::string_view::npos) ++place;
    }
  }
  static std::string_view Word(std::string_view text, const uint16_t* starts, size_t word) {
    text.remove_prefix(starts[word]);
    return text.substr(0, text.find(' '));
  }

  char text_[2048], other_[2048];
  uint16_t starts_[kMaxNameWords], other_starts_[kMaxNameWords];
  size_t length_ = 0, other_length_ = 0, count_ = 0;
  bool has_other_ = false;
};

SearchText::SearchText(std::string_view text, const MatchOptions& options, TextKind kind)
    : options_(options), without_zeros_(kind == TextKind::kTerms) {
  text = FirstName(text);
  // A text that is too long leaves the object without words and with usable_ unset; one with too
  // many words also leaves usable_ unset.
  if (text.size() > sizeof(text_) / 2) return;
  uint16_t places[sizeof(text_)];
  // `places` gives for each normalised byte its position in the typed text. Items are measured in
  // these positions, so callers can cut their own text with them.
  size_t length = NormaliseFolded(text, kind, dialling::kEnglish, text_, places);
  for (size_t start = 0; start < length;) {
    if (word_count_ == kMaxWords) return;
    size_t end = std::min(std::string_view(text_, length).find(' ', start), length);
    SearchWord& word = words_[word_count_++];
    word.text = {text_ + start, end - start};
    word.from = places[start];
    word.to = static_cast<uint16_t>(places[end - 1] + 1);
    // Only the last word can still be growing, and none is when the caller asks for whole words.
    word.unfinished = end == length && !options_.whole_words;
    PrepareWord(word);
    start = end + 1;
  }
  usable_ = true;
}

void SearchText::PrepareWord(SearchWord& word) {
  word.number = kernel::HasDigit(word.text);
  word.wildcards = word.text.find_first_of("?*") != std::string_view::npos;
  word.alternative_count = 0;
  for (const Abbreviation& pair : options_.abbreviations) {
    // A pair works both ways, from brief to full and back. When it does not concern this word,
    // `other` stays the word itself and is skipped below.
    const std::string_view other = word.text == pair.brief  ? pair.full
                                   : word.text == pair.full ? pair.brief
                                                            : word.text;
    const auto known = std::span(word.alternatives).first(word.alternative_count);
    if (other == word.text || std::ranges::count(known, other) > 0) continue;
    if (known.size() == std::size(word.alternatives)) break;
    word.alternatives[word.alternative_count++] = other;
  }
  constexpr uint64_t kAll = ~uint64_t{0};
  beginnings_[kAccented] = kAll;  // such letters can be written in several ways
  auto add_beginning = [&](std::string_view text) {
    if (text.empty()) return;
    // "1" fits 1 and 12, "A7" fits A07: then the second letter says nothing.
    bool any_second = text.size() == 1 ? word.number || word.unfinished
                                       : word.number && !kernel::IsDigit(text[0]);
    // A wildcard among the first two characters leaves the second one open. Further back it does
    // not matter here, since the table looks at two signs only.
    if (word.wildcards && text.find_first_of("?*") < 2) any_second = true;
    uint8_t second = text.size() > 1 ? SignOf(text[1]) : kNoLetter;
    // The row is the first sign, the bit is the second: "HIGH" sets bit 9 (I) in row 8 (H), and
    // bit 63 for data with an accented second letter.
    beginnings_[SignOf(text[0])] |=
        any_second ? kAll : uint64_t{1} << second | uint64_t{1} << kAccented;
  };
  add_beginning(word.text);
  for (size_t i = 0; i < word.alternative_count; ++i) add_beginning(word.alternatives[i]);
  // Numbers are compared without their leading zeros.
  add_beginning(word.text.substr(std::min(word.text.find_first_not_of('0'), word.text.size() - 1)));
  // With a leading '?' or a tolerance for typing errors the first letter proves nothing, so the
  // table lets everything through.
  if (word.text[0] == '?' || options_.word_tolerance > 0) beginnings_.fill(kAll);
}

// Every letter behind a sign that is none may begin a word.
bool SearchText::MayFit(std::string_view text) const {
  // False rules the text out, while true only means that a closer look is worthwhile. Past the end
  // the sign is that of a word's end, so a lone letter is looked up like any other word.
  auto sign = [&](size_t i) {
    return i < text.size() ? kSigns[static_cast<uint8_t>(text[i])] : kNoLetter;
  };
  for (size_t i = 0; i < text.size();) {
    uint8_t first = sign(i++);
    if (first == kNoLetter) continue;
    size_t next = i;
    while (sign(next) == kVanishes) ++next;
    // In "O'BRIEN" the apostrophe is passed over and O is looked up with B. The loop then stops at
    // the apostrophe again, so that BRIEN is tried as a beginning of its own.
    if ((beginnings_[first] >> sign(next) & 1) != 0) return true;
    // A number begins at its leading zeros, and again behind them.
    if (first == SignOf('0') || first == kVanishes) continue;
    while (sign(i) != kNoLetter && sign(i) < kVanishes) ++i;
  }
  return false;
}

uint32_t SearchText::FitWord(const SearchWord& word, std::string_view data, bool numbers) const {
  // The tests run from the best fit to the weakest and the first success counts. A word with
  // wildcards is settled by FitWildcards alone, whatever that answers.
  if (word.text == data) return kMatchWhole;
  for (size_t i = 0; i < word.alternative_count; ++i) {
    if (word.alternatives[i] == data) return kMatchWhole | kMatchInexact;
  }
  if (word.wildcards) return FitWildcards(word.text, data, word.unfinished);
  if (word.number && numbers && kernel::HasDigit(data)) {
    // No fit here is not final: an unfinished "1" is refused for "12" as a number, but passes as a
    // beginning below.
    if (uint32_t fit = FitNumber(word.text, data); fit != 0) return fit;
  }
  if (word.unfinished && data.starts_with(word.text)) return kMatchBeginning | kMatchPart;
  // Numbers are left out, since 12 and 13 are one edit apart and still different houses.
  if (options_.word_tolerance > 0 && !word.number &&
      kernel::EditDistance(word.text, data) <= options_.word_tolerance) {
    return kMatchWhole | kMatchInexact;
  }
  return 0;
}

bool SearchText::Run::IsBetterThan(const Run& other) const {
  if (count != other.count) return count > other.count;
  // Lower kind bits are the better ones, and so are fewer reservations.
  uint32_t kind = flags & kMatchKinds, other_kind = other.flags & kMatchKinds;
  if (kind != other_kind) return kind < other_kind;
  return std::popcount(flags) < std::popcount(other.flags);
}

// Numbers inside postcodes are no house numbers: there "2" must not fit "AB1 2CD".
SearchText::Run SearchText::RunFrom(const Name& name, size_t place, size_t first,
                                    bool postcode) const {
  Run run{first, 0, 0, 0};
  const bool numbers = !postcode || without_zeros_;
  // A run that starts behind the first word of the name can be neither whole nor a beginning.
  bool whole = place == 0, beginning = place == 0;
  while (first + run.count < word_count_ && place + run.count < name.size()) {
    const SearchWord& word = words_[first + run.count];
    uint32_t fit = FitWord(word, name[place + run.count], numbers);
    if (fit == 0 && name.HasOther()) fit = FitWord(word, name.Other(place + run.count), numbers);
    // Behind its first word a postcode is entered only by complete words: "2C" alone does not fit
    // "AB1 2CD", while an unfinished "AB1 2C" does, because that run starts at place 0.
    if (fit == 0 || (postcode && place > 0 && (fit & kMatchWhole) == 0)) break;
    whole = whole && (fit & kMatchWhole) != 0;
    beginning = beginning && (run.count > 0 || (fit & kMatchWords) == 0);
    // The kind of a single word says nothing about the run, so it is left out here and the kind of
    // the whole run is set at the end.
    run.flags |= fit & ~kMatchKinds;
    ++run.count;
  }
  // Against "HIGH STREET", "HIGH STREET" is whole, "HIGH" is a beginning and "STREET" fits by
  // words; the last two are marked as parts.
  if (whole && run.count == name.size()) {
    run.flags |= kMatchWhole;
  } else {
    run.flags |= (beginning ? kMatchBeginning : kMatchWords) | kMatchPart;
  }
  return run;
}

// best[w] keeps the best run that starts at typed word w, over all names in the text. On a tie the
// earlier name stays, and its number goes into the run.
void SearchText::FindRuns(uint16_t object, std::string_view text, std::span<Run> best) const {
  for (uint16_t number = 0;; ++number) {
    std::string_view first = FirstName(text);
    Name name(first, object == kPoBox ? TextKind::kPoBoxTypes : TextKind::kData);
    // The leading word is dropped only if others follow, so that a name consisting of it alone can
    // still be found.
    if (object == kPoBox && name.size() > 1 && name[0] == kPoBoxWord) name.DropFirst();
    for (size_t place = 0; place < name.size(); ++place) {
      for (size_t word = 0; word < word_count_; ++word) {
        Run run = RunFrom(name, place, word, object == kPostcode);
        run.name = number;
        if (run.count > 0 && run.IsBetterThan(best[word])) best[word] = run;
      }
    }
    if (first.size() == text.size()) return;
    // One more character is taken off for the separator between two names.
    text.remove_prefix(first.size() + 1);
  }
}

// The number of words before this one that name the type of a box. "PO BOX" does so for a Postbus,
// but not for a Private Bag, whose country has PO Boxes too.
size_t SearchText::BoxTypeBefore(size_t word, uint16_t tag) const {
  constexpr size_t kLongestType = 64;
  char typed[kLongestType];
  const std::span<const std::string> types = options_.po_box_types;
  const auto is_called = [](std::string_view type, std::string_view name) {
    char text[2 * kLongestType];
    return name == std::string_view(text, NormaliseFolded(type, TextKind::kPoBoxTypes,
                                                          dialling::kEnglish, text));
  };
  const auto is_type = [&](std::string_view name) {
    // The tag is the index into the list of types; a tag beyond the list can be named only by the
    // general word.
    if (tag < types.size() && is_called(types[tag], name)) return true;
    return name == kPoBoxWord && std::ranges::none_of(types, [&](std::string_view type) {
             return is_called(type, name);
           });
  };
  // The longest candidate is tried first, so a type of several words is taken in full. No more
  // than five words are looked at.
  for (size_t count = std::min<size_t>(word, 5); count > 0; --count) {
    const char* start = words_[word - count].text.data();
    const std::string_view& last = words_[word - 1].text;
    // The words lie one behind the other in a single buffer, so the span from the first start to
    // the last end includes the spaces between them.
    std::string_view before(start, static_cast<size_t>(last.data() + last.size() - start));
    if (before.size() > kLongestType) continue;
    if (is_type({typed, Normalise(before, TextKind::kPoBoxTypes, typed)})) return count;
  }
  return 0;
}

LL2MatchItem SearchText::MakeItem(const DDFElementCode& code, Run run) const {
  if (code.object == kPoBox) {
    // The words that name the box type join the run, so the item covers them as well as the
    // number. The run needs at least one word, because its last word is looked up below.
    size_t type = BoxTypeBefore(run.first, code.tag);
    run.first -= type;
    run.count += type;
  }
  LL2MatchItem item;
  item.object = code.object;
  item.level = code.level;
  item.tag = code.tag;
  item.match_number = run.name;
  item.flags = run.flags | (run.name > 0 ? kMatchOtherName : 0);
  item.start = words_[run.first].from;
  item.length = words_[run.first + run.count - 1].to - item.start;
  return item;
}

// The 22 that was typed for the house 20-24.
void SearchText::MatchNumbersWithin(std::string_view house, MatchItems& items) const {
  // This cheap test spares single house numbers the loop over the words.
  const bool has_several = house.find('-') != house.npos || house.find('/') != house.npos;
  if (!has_several || !Admits(kHouse)) return;
  for (size_t word = 0; word < word_count_; ++word) {
    if (!words_[word].number || !LiesWithinHouse(words_[word].text, FirstName(house))) continue;
    constexpr uint32_t kFit = kMatchWords | kMatchNumber | kMatchNumberOnly | kMatchPart;
    items.Add(MakeItem(kHouse, {word, 1, kFit, 0}));
  }
}

// Every stretch of the text that fits is offered: in "London Road, London" the town must find the
// word that the street leaves.
void SearchText::MatchElement(const DDFElementCode& code, std::string_view text,
                              MatchItems& items) const {
  // Comes before MayFit, which would turn the text down: 22 begins neither 20 nor 24.
  if (code == kHouse) MatchNumbersWithin(text, items);
  if (!MayFit(text) || !Admits(code)) return;
  Run room[kMaxWords];
  std::span<Run> runs(room, word_count_);
  std::ranges::fill(runs, Run{});
  FindRuns(code.object, text, runs);
  for (;;) {
    Run best{};
    for (const Run& run : runs) {
      if (run.count > 0 && run.IsBetterThan(best)) best = run;
    }
    if (best.count == 0) return;
    items.Add(MakeItem(code, best));
    for (Run& run : runs) {
      // Runs that share a word with the chosen one are struck out. If it covers words 1 and 2, a
      // run from word 2 goes and one from word 3 stays. The chosen run strikes itself out too, so
      // the loop comes to an end.
      if (run.first < best.first + best.count && best.first < run.first + run.count) run.count = 0;
    }
  }
}

// Adds the words around the number that the data, too, have there: "FLAT" before "3". `glued` is
// what was typed in one word with the number, as B in "B3"; false when the data lack that.
bool SearchText::AddTemplateWords(const LL2RangeItem& item, std::string_view glued,
                                  Run& run) const {
  // Without a template there are no words to compare, so the number fits only if nothing was glued
  // to it.
  if (item.ptTag.empty()) return glued.empty();
  std::string_view text = FirstName(item.ptTag.front().sTagData);
  size_t place = std::min(text.find(kMemberNumber), text.size());
  Name before(text.substr(0, place), TextKind::kData);
  Name after(text.substr(std::min(place + 1, text.size())), TextKind::kData);
  size_t left = before.size();
  // The glued letters must equal the last word before the number, which is then used up and not
  // looked for again.
  if (!glued.empty() && (left == 0 || before[--left] != glued)) return false;
  // For "FLAT 3" the run starts as word 1 alone and grows to words 0 and 1. Lowering the start and
  // raising the count together keeps its end in place.
  while (left > 0 && run.first > 0 &&
         FitWord(words_[run.first - 1], before[left - 1], false) != 0) {
    --run.first;
    ++run.count;
    --left;
  }
  size_t found_after = 0;
  while (found_after < after.size() && run.first + run.count < word_count_ &&
         FitWord(words_[run.first + run.count], after[found_after], false) != 0) {
    ++run.count;
    ++found_after;
  }
  // Template words that were not typed do not refuse the member, but the fit is then only a part.
  if (left > 0 || found_after < after.size()) run.flags |= kMatchPart;
  return true;
}

// Whether the member is "9 1/2", and that was typed.
bool SearchText::HasFractionBehind(const LL2Range& range, const LL2RangeItem& item, uint32_t member,
                                   size_t word) const {
  const bool may_have = (range.dwType & LL2Range::kHasFractions) != 0 && member != kNoMember;
  // The fraction is a typed word of its own, so MatchRange lengthens the run by one to make it
  // belong to the item.
  return may_have && word + 1 < word_count_ &&
         kernel::Trim(MemberEnding(range, item, member)) == words_[word + 1].text;
}

void SearchText::MatchRange(const LL2Range& range, uint32_t only_member, MatchItems& items) const {
  for (const LL2RangeItem& item : range.items) {
    DDFElementCode code = ElementOf(item);
    if (!Admits(code)) continue;
    for (size_t word = 0; word < word_count_; ++word) {
      std::string_view text = words_[word].text;
      // Letters before a number, or digits before a letter, belong to the text around the members.
      bool glued = words_[word].number && kernel::IsDigit(text[0]) != item.bIsNumeric;
      std::string_view head = glued ? WordHead(text) : std::string_view();
      uint32_t member = kNoMember;
      Run run{word, 1, 0, 0};
      run.flags = FitMember(text.substr(head.size()), words_[word].unfinished, options_, range,
                            item, &member);
      if (run.flags == 0 || (only_member != kNoMember && member != only_member)) continue;
      if (HasFractionBehind(range, item, member, word)) ++run.count;
      if (!AddTemplateWords(item, head, run)) continue;
      LL2MatchItem match = MakeItem(code, run);
      match.member = member;
      items.Add(match);
    }
    // Pointless when a particular member is wanted, since such an item names none.
    if (!options_.whole_words && only_member == kNoMember) MatchWordsAround(*this, item, items);
  }
}

void SearchText::MatchLevel(const LL2Data& data, uint16_t object, const LL2Level& level,
                            MatchItems& items) const {
  size_t first = items.count;
  for (const LL2Tag& tag : level.tags) {
    MatchElement({object, level.number, tag.number}, tag.sTagData, items);
  }
  if (!level.range.empty()) MatchRange(level.range, MemberMeant(data, level), items);
  // MakeItem knows nothing of the level, so position and delivery point are filled in here, and
  // only for the items that this call added.
  for (LL2MatchItem& item : items.All().subspan(first)) {
    item.position = level.dwPos;
    if ((level.wAdsFlags & kLevelDeliveryPoint) != 0) item.flags |= kMatchDeliveryPoint;
  }
}

uint32_t SearchText::WordsOf(const LL2MatchItem& item) const {
  uint32_t words = 0;
  for (size_t i = 0; i < word_count_; ++i) {
    // Only words that lie completely inside count. In "3 High Street" an item with start 2 and
    // length 11 covers words 1 and 2, which gives 2 | 4 = 6.
    bool inside = words_[i].from >= item.start && words_[i].to <= item.start + item.length;
    if (inside) words |= uint32_t{1} << i;
  }
  return words;
}

uint32_t SearchText::WordsOf(std::span<const LL2MatchItem> items) const {
  uint32_t words = 0;
  for (const LL2MatchItem& item : items) words |= WordsOf(item);
  return words;
}

uint32_t SearchText::Choose(std::span<LL2MatchItem> items) const {
  // Marks the items already dealt with in the loop below, so this bit must not have a meaning of
  // its own among the flags.
  constexpr uint32_t kJudged = 0x80000000;  // taken back below
  // Most records give a handful of items; their words are worked out only once.
  uint32_t known_words[32];
  for (size_t i = 0; i < std::min(items.size(), std::size(known_words)); ++i) {
    known_words[i] = WordsOf(items[i]);
  }
  auto words_of = [&](size_t i) {
    return i < std::size(known_words) ? known_words[i] : WordsOf(items[i]);
  };
  // Tells whether an item that is no rival could use one of the same words. An item is its own
  // rival, so it never counts against itself.
  auto is_wanted_elsewhere = [&](size_t i) {
    for (size_t other = 0; other < items.size(); ++other) {
      if (!AreRivals(items[i], items[other]) && (words_of(i) & words_of(other)) != 0) return true;
    }
    return false;
  };
  // More words win first, then the better kind, then the position further on in the tree. Only
  // between rivals does it matter who else wants the words.
  auto is_better = [&](size_t a, size_t b) {
    int a_words = std::popcount(words_of(a)), b_words = std::popcount(words_of(b));
    if (a_words != b_words) return a_words > b_words;
    // The lowest kind bit is the best.
    int a_kind = std::countr_zero(items[a].flags), b_kind = std::countr_zero(items[b].flags);
    if (a_kind != b_kind) return a_kind < b_kind;
    if (items[a].position != items[b].position) return items[a].position > items[b].position;
    // With "3 High Street 5" the flats 1 to 8 leave the 3 to the house.
    return AreRivals(items[a], items[b]) && is_wanted_elsewhere(b) && !is_wanted_elsewhere(a);
  };
  auto excludes = [](const LL2MatchItem& taken, const LL2MatchItem& item) {
    // Only an item that was taken shuts out its rivals; one marked as repeated leaves them their
    // chance.
    return (taken.flags & kMatchKinds) != 0 &&
           (taken.flags & (kJudged | kMatchRepeated)) == kJudged && AreRivals(taken, item);
  };

  uint32_t covered = 0;
  for (LL2MatchItem& item : items) {
    // Marks from an earlier call are cleared, so items can be judged again. Items without kind
    // bits count as judged from the start and are never taken.
    item.flags &= ~kMatchRepeated;
    if ((item.flags & kMatchKinds) == 0) item.flags |= kJudged;
  }
  for (;;) {
    size_t best = items.size();
    for (size_t i = 0; i < items.size(); ++i) {
      if ((items[i].flags & kJudged) != 0) continue;
      if (best == items.size() || is_better(i, best)) best = i;
    }
    if (best == items.size()) break;
    LL2MatchItem& item = items[best];
    bool excluded = std::ranges::any_of(
        items, [&](const LL2MatchItem& taken) { return excludes(taken, item); });
    // In "London Road, London" the street takes words 0 and 1, so `covered` is 3. The town's fit
    // on word 0 adds nothing and is marked as repeated, while its fit on word 2 is taken and makes
    // `covered` 7.
    if (excluded || (words_of(best) & ~covered) == 0) {
      item.flags |= kMatchRepeated;
    } else {
      covered |= words_of(best);
    }
    item.flags |= kJudged;
  }
  for (LL2MatchItem& item : items) item.flags &= ~kJudged;
  return covered;
}

}  // namespace datafiles
