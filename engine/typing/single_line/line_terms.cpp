#include "engine/typing/single_line/line_terms.h"

#include <algorithm>
#include <optional>

#include "engine/framework/base/text_filters.h"
#include "engine/indexes/dictionary/word_forms.h"
#include "engine/indexes/name_endings.h"
#include "engine/typing/single_line/texts.h"
#include "kernel/error.h"
#include "kernel/text/scanning.h"
#include "kernel/text/text.h"

namespace single_line {
namespace {

using house_numbers::Counts;
using house_numbers::Habits;
using house_numbers::Number;
using house_numbers::TypedNumbers;

std::vector<dictionary::FilterElement> BKCEncodeFilter(const DDFBrenvikRecord& record,
                                                       std::string_view text, bool is_codes) {
  constexpr size_t kCodeLength = 3;
  std::vector<dictionary::FilterElement> filter;
  auto add = [&](const DDFElementCode& code) {
    filter.push_back({static_cast<uint8_t>(code.object), static_cast<uint8_t>(code.level),
                      static_cast<uint8_t>(code.tag)});
  };
  while (!text.empty()) {
    DDFElementCode code;
    if (is_codes) DDFParseElement(text.substr(0, kCodeLength), code);
    if (code.object != kAnyElement) add(code);
    for (const settings::ElementConstraint& constraint : record.constraints) {
      if (is_codes || kernel::ToUpper(constraint.letter) != kernel::ToUpper(text.front())) continue;
      std::ranges::for_each(constraint.elements, add);
    }
    text.remove_prefix(std::min(code.object != kAnyElement ? kCodeLength : 1, text.size()));
  }
  return filter;
}

// A term while it is rewritten. Most terms stay as they were typed, so its numbers are read once,
// and anew only when the text has changed.
class TermText {
 public:
  TermText(const Habits& habits, std::string_view text) : text_(text) {
    numbers_.emplace(habits, text_);
  }
  TermText(const TermText&) = delete;
  TermText& operator=(const TermText&) = delete;

  const TypedNumbers& Numbers() const { return *numbers_; }
  // An empty text stands for no change.
  void Change(std::string text) {
    if (text.empty() || text == text_) return;
    const Habits& habits = numbers_->ReadBy();
    text_ = std::move(text);
    numbers_.emplace(habits, text_);
  }
  std::string Take() { return std::move(text_); }

 private:
  std::string text_;
  std::optional<TypedNumbers> numbers_;
};

// These rewrite a term, and return an empty text where there is nothing to change.

// "12 High Street" for "No. 12 High Street", and "35 Contoh Ave" for "Blk 35 Contoh Ave". But the
// "Number" of "12 Number 9 Road" is the street's, while in "Plein 1944 nr 7" the street has ended.
std::string WithoutHouseWords(const TypedNumbers& numbers) {
  std::string text;
  const std::string_view typed = numbers.Text();
  const char *end = typed.data(), *name = nullptr;  // behind the last number
  for (const Number& number : numbers.All()) {
    const bool is_house = number.counts == Counts::kHouse;
    const bool has_word =
        is_house && number.value.data() > number.whole.data() && number.whole.data() != name;
    const bool may_lead_name = is_house && !numbers.ReadBy().number_follows_street;
    name = may_lead_name ? number.whole.data() + number.whole.size() + 1 : nullptr;
    if (!has_word) continue;
    text.append(end, number.whole.data());
    end = number.value.data();
  }
  return end == typed.data() ? text : text.append(end, typed.data() + typed.size());
}

// --- A unit or floor beside the house.

// Many a flat is called by its floor alone: "First Floor Flat", "Front First Floor Flat", "First
// Floor Rear". But of "First Floor Garden House" the last two words are a building.
void TakeNameOfFlat(const TypedNumbers& numbers, std::string_view& before, std::string_view& rest) {
  const Habits& habits = numbers.ReadBy();
  auto is_side = [&](std::string_view word) {
    return !kernel::HasDigit(word) && habits.words.Has(settings::WordKind::kFloorName, word);
  };
  for (std::string_view behind = rest; !behind.empty();) {
    const std::string_view word = kernel::TakeWord(behind);
    // The number of "Top Floor Flat 1 High Street" is the house's, if that has no other.
    const Number* unit = numbers.At(static_cast<size_t>(word.data() - numbers.Text().data()));
    const bool has_no_number = unit == nullptr || unit->counts == Counts::kFloor ||
                               (numbers.House() == nullptr && numbers.MayBeHouse(*unit, false));
    const bool is_unit = house_numbers::NamesUnit(habits, word);
    if (!has_no_number || !(is_unit || is_side(word))) break;
    if (is_unit || !kernel::IsAnyLetter(kernel::CharAt(behind, 0))) rest = behind;
  }
  const std::string_view side = kernel::LastWord(kernel::Trim(before));
  if (is_side(side)) before = before.substr(0, static_cast<size_t>(side.data() - before.data()));
}

// "Havnegade 7,2 4," for "Havnegade 7, 2. sal 4", as the data have it, and "1st Floor, 9 Elm St":
// the floor would lead to a house that has it. And "30 Elm St,#4B," for "30 Elm St #4B". In
// Singapore "05-12" is a unit without the sign.
std::string WithPartApart(const TypedNumbers& numbers) {
  const Habits& habits = numbers.ReadBy();
  const bool has_plain_units = habits.hyphen == Habits::Hyphen::kUnit;
  const Number *door = numbers.Find(Counts::kDoor), *part = numbers.Find(Counts::kFloor);
  const bool is_floor = part != nullptr, has_own_name = door != nullptr || habits.has_sides;
  if (!is_floor) part = numbers.Find(Counts::kUnit);
  const bool must_stand_apart = is_floor
                                    ? door != nullptr || !habits.has_doors
                                    : part != nullptr && (has_plain_units || part->word == "#");
  if (!must_stand_apart) return {};
  std::string own(has_own_name ? house_numbers::UsualName(habits, part->value) : part->value);
  if (door != nullptr) own.append(" ").append(house_numbers::UsualName(habits, door->value));
  if (numbers.AreWithinHouse()) return is_floor && has_own_name ? own : std::string();

  std::string_view before = numbers.Before(*part),
                   rest = numbers.Behind(door != nullptr ? *door : *part);
  if (!is_floor && !has_plain_units) own.insert(0, "#");
  // "#2-24 Cedar Cres" is number 24, and not -24.
  if (rest.starts_with('-') || rest.starts_with('/')) rest.remove_prefix(1);
  if (is_floor && !has_own_name) {
    TakeNameOfFlat(numbers, before, rest);
    if (!kernel::HasAlnum(before) && !kernel::HasAlnum(rest)) return {};
    own.assign(before.end(), rest.begin());
  }
  return std::string(before).append(",").append(own).append(",").append(rest);
}

// "16 A Queen Street" and "16-A" are number 16A rather than Flat A there. At the end of a line the
// letter may still begin the street: "40 h".
std::string WithAdditionJoined(const TypedNumbers& numbers, bool ends_line) {
  const Number* house = numbers.House();
  const bool may_go_on = ends_line && house != nullptr && numbers.Behind(*house).empty() &&
                         !kernel::HasDigit(house->addition);
  return may_go_on ? std::string() : house_numbers::WithAdditionJoined(numbers);
}

// --- The rules of the settings.

using settings::TextFilter;

bool BKCHasElement(std::span<const DDFElementCode> elements, const TextFilter& rule) {
  auto is_in = [](uint8_t mask, uint16_t bit) { return bit < 8 && (mask >> bit & 1) != 0; };
  return std::ranges::any_of(elements, [&](const DDFElementCode& code) {
    return code.object == rule.object && is_in(rule.levelMask, code.level) &&
           is_in(rule.tagMask, code.tag);
  });
}

// Whether the rule applies to every term: the dictionary has the short forms of the vocabulary, but
// neither "Hauptstr." nor the RN of "RN 7", which is Route Nationale, nor the Gde of "Gde Rue".
bool AppliesToAll(const house_numbers::Habits& habits, const TextFilter& rule) {
  using settings::WordKind;
  constexpr WordKind kInDictionary[] = {
      WordKind::kType,  WordKind::kLeadingType, WordKind::kNameEnding,  WordKind::kDirection,
      WordKind::kTitle, WordKind::kName,        WordKind::kNumberedRoad};
  const bool is_known = rule.replacement.find(' ') == std::string::npos &&
                        std::ranges::any_of(kInDictionary, [&](WordKind kind) {
                          return habits.words.Has(kind, rule.pattern);
                        });
  const bool writes_out_word = rule.object == datafiles::kStreet && !is_known &&
                               (rule.flags & (TextFilter::kT | TextFilter::kD)) == 0 &&
                               rule.replacement.find('#') == std::string::npos;
  return writes_out_word || framework::ShortensEndOfStreet(rule);
}

std::string BKCCleanPunctuation(const DDFBrenvikRecord& record, std::string_view text) {
  std::string clean;
  auto ends_with_gap = [&] {
    return !clean.empty() && (clean.back() == ' ' || clean.back() == record.itemSeparator);
  };
  for (const char c : text) {
    if (c == record.itemSeparator) {
      if (ends_with_gap()) clean.pop_back();
      clean += c;
    } else if (kernel::IsAlnum(c) || kernel::IsAmong(c, record.retained)) {
      clean += c;
    } else if (!clean.empty() && !ends_with_gap()) {
      clean += ' ';
    }
  }
  clean.erase(clean.find_last_not_of(" ,") + 1);
  return clean;
}

// Rewrites a term by the setting Filters and cleans its punctuation.
std::string BKCApplyTermRules(const LineRules& rules, std::string_view term) {
  const DDFBrenvikRecord& record = *rules.brenvik;
  std::string text(kernel::Trim(term));
  settings::CharacterSet characters(text);
  for (const TextFilter& rule : rules.filters) {
    if (!characters.MayHaveAll(rule.needs)) continue;
    framework::ApplyTextFilter(record, rule, text);
    characters = settings::CharacterSet(text);
  }
  if (std::string full = indexes::WithEndingInFull(*rules.habits, text); !full.empty()) {
    text = std::move(full);
  }
  if (!record.removePunctuation) return std::string(kernel::Trim(text));
  return kernel::Fold(0, rules.common->language, BKCCleanPunctuation(record, text));
}

// "Lot 9,High Street" for "Lot 9 High Street": elsewhere it may be number 9. And "Unit 2,14 High
// Street" for "Unit 2/14 High Street". Empty where no unit with one of the marks begins the text.
std::string WithUnitInFrontApart(const TypedNumbers& numbers, std::string_view marks) {
  const std::string_view typed = numbers.Text();
  const Number* unit = numbers.Find(Counts::kUnit);
  const bool leads = unit != nullptr && !unit->word.empty() && unit->whole.data() == typed.data();
  if (!leads || !kernel::IsAmong(kernel::CharAt(typed, unit->whole.size()), marks)) return {};
  // "Unit 2-14 High Street" may be unit 2 of number 14.
  if (unit->whole.find('-') != std::string_view::npos) return {};
  return std::string(typed).replace(unit->whole.size(), 1, ",");
}

// "RR 1,Box 7" and "Box 7,RR 1": the route is a street, and the box a house along it.
std::string WithRuralBoxApart(const Habits& habits, std::string_view text) {
  // Behind a word and its number.
  auto end_of = [&](size_t start) {
    const size_t number =
        kernel::SkipBlanks(text, kernel::SkipWhile(text, start, kernel::IsAnyLetter));
    return kernel::SkipWhile(text, number, kernel::IsDigit);
  };
  const size_t end = end_of(0), next = kernel::SkipBlanks(text, end), behind = end_of(next);
  const std::string_view first = text.substr(0, end), second = text.substr(next, behind - next);
  auto is_box = [](std::string_view part) {
    return kernel::StartsWithNoCase(part, "box ") && kernel::IsDigit(part.back());
  };
  const bool has_both = (house_numbers::NamesRoute(habits, first) && is_box(second)) ||
                        (is_box(first) && house_numbers::NamesRoute(habits, second));
  if (!has_both || next == end) return {};
  std::string parts(text);
  parts[end] = ',';
  if (kernel::CharAt(text, behind) == ' ') parts[behind] = ',';
  return parts;
}

// Where a postcode was typed in one word with the house behind it, "9999xa17b", or the street in
// front of it, "rue Haute75011 Paris". 0 for any other text.
size_t FindEdgeWithinWord(std::string_view text, std::span<const std::string> templates) {
  constexpr size_t kShortest = 5, kLongest = 8;
  for (size_t house = kShortest; house <= std::min(kLongest, text.size()); ++house) {
    const std::string_view postcode = text.substr(0, house);
    const bool may_be_one = kernel::IsDigit(kernel::CharAt(text, house)) &&
                            kernel::HasLetter(postcode) && kernel::HasDigit(postcode);
    if (may_be_one && BKSMatchPostcodeTemplate(postcode, templates)) return house;
  }
  constexpr size_t kFewestDigits = 4;  // else it may be a house
  for (size_t start = 1; start < text.size(); ++start) {
    if (!kernel::IsDigit(text[start]) || !kernel::IsAnyLetter(text[start - 1])) continue;
    const std::string_view word = text.substr(start, kernel::WordEnd(text, start) - start);
    if (word.size() >= kFewestDigits && BKSMatchPostcodeTemplate(word, templates)) return start;
  }
  return 0;
}

// Where a postcode with letters and digits stands beside other words: "Anytown|AB1 2CD" and
// "9999XA|Voorbeeldstad". 0 for any other text.
size_t FindPostcodeAtEdge(std::string_view text, std::span<const std::string> templates) {
  auto is_one = [&](std::string_view part) {
    return kernel::HasLetter(part) && kernel::HasDigit(part) &&
           BKSMatchPostcodeTemplate(part, templates);
  };
  constexpr int kMostWords = 2;
  size_t start = text.size();
  for (int words = 0; words < kMostWords && start > 0; ++words) {
    start = kernel::WordStartBefore(text, start);
    if (is_one(text.substr(start))) return start;
  }
  // In front it is one word: "3731 De Bilt" has no postcode 3731 DE.
  const size_t first = kernel::WordEnd(text, 0);
  return is_one(text.substr(0, first)) ? first : 0;
}

// --- The line.

void AddTerm(const LineRules& rules, std::string_view typed, bool ends_line, Line& line) {
  TermText text(*rules.habits, kernel::Trim(typed.substr(0, dictionary::kLongestTerm)));
  text.Change(house_numbers::WithNumbersApart(*rules.habits, text.Numbers().Text()));
  text.Change(house_numbers::WithPlainPostcode(*rules.habits, text.Numbers().Text()));
  text.Change(WithoutHouseWords(text.Numbers()));
  text.Change(house_numbers::WithRangeJoined(text.Numbers()));
  text.Change(WithPartApart(text.Numbers()));
  const bool is_australian =
      IsOneOf(rules.kind, DataSetKind::kAus, DataSetKind::kAug, DataSetKind::kAue);
  if (rules.habits->unit_goes_first) {
    text.Change(WithUnitInFrontApart(text.Numbers(), is_australian ? " /" : "/"));
  }
  text.Change(WithRuralBoxApart(text.Numbers().ReadBy(), text.Numbers().Text()));
  std::string term;
  for (const std::string_view part : kernel::Split(text.Numbers().Text(), ',')) {
    term.append(term.empty() ? "" : ",").append(BKCApplyTermRules(rules, part));
  }
  if (term.empty()) return;
  text.Change(std::move(term));
  text.Change(WithAdditionJoined(text.Numbers(), ends_line));
  term = text.Take();
  // Only the last word of a term may be begun: "hauptstr* 3".
  for (size_t star = 0; (star = term.find("* ", star)) != term.npos; ++star) term[star + 1] = ',';
  // A rule parts a term with this character, since it cannot hold a comma.
  std::ranges::replace(term, rules.brenvik->itemSeparator, ',');
  const std::vector<std::string>& postcodes = rules.brenvik->spotPostcode;
  size_t edge = FindEdgeWithinWord(term, postcodes);
  if (edge == 0) edge = FindPostcodeAtEdge(term, postcodes);
  if (edge > 0) term.insert(edge, ",");
  // These would end the term on its way to the server.
  std::ranges::replace_if(
      term, [](char c) { return c == '@' || c == '\0'; }, ' ');
  for (std::string_view part : kernel::Split(term, ',')) {
    part = kernel::Trim(part);
    if (!kernel::HasAlnum(part)) continue;
    line.typed.push_back({std::string(part)});
    line.items.push_back({kernel::Fold(0, rules.common->language, part)});
  }
}

}  // namespace

std::string WithHouseInFront(const house_numbers::TypedNumbers& numbers) {
  const Number* house = numbers.House();
  if (house == nullptr || numbers.AreAll() || !numbers.Behind(*house).empty()) return {};
  return std::string(house->whole).append(" ").append(kernel::Trim(numbers.Before(*house)));
}

std::vector<TextFilter> FiltersOfTerms(const DDFBrenvikRecord& record,
                                       std::span<const DDFElementCode> elements,
                                       const house_numbers::Habits& habits) {
  std::vector<TextFilter> filters;
  std::ranges::copy_if(record.filters, std::back_inserter(filters), [&](const TextFilter& rule) {
    return BKCHasElement(elements, rule) || AppliesToAll(habits, rule);
  });
  return filters;
}

KXStatus BKCPrepareTerms(const LineRules& rules, std::string_view text, bool filters_are_codes,
                         Line* line) {
  *line = {};
  if (text.empty()) return 0;
  const std::string with_door = house_numbers::WithDoorAtFloor({*rules.habits, text});
  if (!with_door.empty()) text = with_door;
  const std::string& separators = rules.brenvik->termSeparators;
  for (size_t start = 0; start < text.size();) {
    const size_t end = std::min(text.find_first_of(separators, start), text.size());
    const std::string_view stretch = text.substr(start, end - start);
    const size_t at = std::min(stretch.find('@'), stretch.size());
    const size_t known = line->items.size();
    start = end + 1;
    if (kernel::HasAlnum(stretch.substr(0, at))) {
      AddTerm(rules, stretch.substr(0, at), end == text.size(), *line);
    }
    if (line->items.size() == known) continue;

    line->ends_with_separator = end < text.size();
    if (at == stretch.size()) continue;
    KXAllocating what("BKC: unable to create unmatched filter");
    const std::string_view filter = kernel::Trim(stretch.substr(at + 1));
    line->typed.back().filter = filter;
    line->items.back().filter = BKCEncodeFilter(*rules.brenvik, filter, filters_are_codes);
  }
  return line->items.empty() ? KXReportError(kNoTerm) : 0;
}

}  // namespace single_line
