#include "engine/framework/picklist/refinement.h"

#include <algorithm>
#include <array>
#include <bit>
#include <deque>
#include <functional>
#include <optional>
#include <set>

#include "engine/datafiles/records/range.h"
#include "engine/datafiles/scans/search_text.h"
#include "engine/format/formatter.h"
#include "engine/framework/base/po_box_entry.h"
#include "engine/framework/base/text_filters.h"
#include "engine/framework/picklist/premise_ranges.h"
#include "engine/indexes/house_numbers/comparison.h"
#include "engine/indexes/house_numbers/ordinals.h"
#include "kernel/error.h"
#include "kernel/text/characters.h"
#include "kernel/text/scanning.h"
#include "kernel/text/text.h"

namespace framework {
namespace {

using namespace datafiles;

constexpr size_t kMostItems = 128;
constexpr uint32_t kChosenFlags = entry::kAddressLeaf | entry::kResolvedRange | entry::kBottom;
bool Counts(const LL2MatchItem& item) {
  return (item.flags & kMatchKinds) != 0 && (item.flags & kMatchRepeated) == 0;
}

bool AreWhole(std::span<const LL2MatchItem> items) {
  return std::ranges::all_of(items, [](const LL2MatchItem& item) {
    return !Counts(item) || (item.flags & kMatchWhole) != 0;
  });
}

// Other spellings of a text: with its street type as the data have it, with its last word completed
// to a point of the compass, or with its first one as the data set abbreviates it.
std::vector<std::string> OtherSpellings(const ListContext& context, std::string_view text) {
  std::vector<std::string> spellings;
  for (std::string& other :
       std::array{SpeltLikeData(*context.filters, text), house_numbers::WithOtherOrdinal(text)}) {
    if (!other.empty()) spellings.push_back(std::move(other));
  }
  const size_t last = text.rfind(' ') + 1;
  if (context.habits->has_directions && last < text.size()) {
    const std::string_view direction =
        house_numbers::DirectionBegunBy(*context.habits, text.substr(last));
    if (!direction.empty()) {
      spellings.push_back(std::string(text.substr(0, last)).append(direction));
    }
  }
  const std::string_view first = text.substr(0, text.find(' '));
  if (!kernel::IsAnyLetter(kernel::CharAt(first, 0))) return spellings;
  for (uint16_t object : {kStreet, kPremise}) {
    FMTAbbreviate word{
        .instance = context.formatter, .element = {object}, .text = std::string(first)};
    if (FMTDispatch(word) != 0 || !word.abbreviated) continue;
    spellings.push_back(word.text.append(text.substr(first.size())));
    break;
  }
  return spellings;
}

class Refiner {
 public:
  Refiner(const ListContext& context, std::string_view text, bool refuses_neighbours,
          UFPicklist& refined);
  void Refine(const UFMatch& source);
  // Whether the text fits, and not only as the beginning of a name.
  bool NamesWhole(const LL2Data& address) { return Match(address) && AreWhole(items_); }

 private:
  bool MayBeTyped(const DDFElementCode& element);
  bool IsHidden(const DDFElementCode& element, std::string_view name) const;
  bool IsInLine(std::string_view name) const;
  bool IsShownAgain(const DDFElementCode& element, std::string_view name) const;
  void MatchText(const SearchText& text, const DDFElementCode& element, std::string_view name,
                 uint32_t position, MatchItems& items);
  void MatchRange(const SearchText& text, const LL2Data& address, const LL2Level& level,
                  MatchItems& items);
  // A text as it is typed, or as the data may have it.
  struct Spelling {
    Spelling(const house_numbers::Habits& habits, std::string_view typed,
             const MatchOptions& options)
        : own(typed), words(own, options), numbers(habits, own) {}

    const std::string own;
    const SearchText words;
    const house_numbers::TypedNumbers numbers;
  };
  bool MatchWords(const SearchText& text, const LL2Data& address);
  bool Match(const LL2Data& address);
  bool HasNumbers(const Spelling& spelling, const LL2Data& address) const;

  bool TakesAnyText(const UFMatch& source) const;
  bool BeginsLineOf(const UFMatch& source) const;
  UFMatch& Add(const UFMatch& source);
  void AddMatched(const UFMatch& source);
  void NoteMatchedNames(UFMatch& added) const;
  bool ChooseTypedMember(UFMatch& added) const;
  void RefineBelowRange(const UFMatch& range_entry);
  bool NamesOnlyPlaceOf(const UFMatch& source);
  void RefineWithoutStreet(const UFMatch& all);
  void LeaveMemberTo(const UFMatch& household, const UFMatch& range_entry);

  const ListContext& context_;
  const std::string_view typed_;
  std::string typed_line_;  // normalised
  UFPicklist& refined_;
  const bool keeps_scores_;
  std::vector<DDFElementCode> scoring_order_;
  std::deque<Spelling> spellings_;  // the text as typed, then its other spellings
  const house_numbers::TypedNumbers numbers_;
  const bool refuses_neighbours_;
  const bool has_letter_;
  std::deque<SearchText> writings_;  // "17 a" for "17a", and "3 10" for "3-10"
  std::vector<std::pair<DDFElementCode, bool>> typeable_;  // what MayBeTyped has found out

  std::string_view shown_ = {};  // the text of the entry being looked at
  std::array<LL2MatchItem, kMostItems> room_;
  std::span<LL2MatchItem> items_;  // of the address that matched last
};

Refiner::Refiner(const ListContext& context, std::string_view text, bool refuses_neighbours,
                 UFPicklist& refined)
    : context_(context),
      typed_(text),
      typed_line_(text),
      refined_(refined),
      keeps_scores_(context.IsTypedownsOwn(refined)),
      numbers_(*context.habits, typed_),
      refuses_neighbours_(refuses_neighbours),
      has_letter_(kernel::HasLetter(text)) {
  LL2NormaliseText(typed_line_, TextKind::kData);
  std::vector<DDFElementCode> item_order;
  for (const FMTLayoutItem& item : context.partial_layout->items)
    item_order.push_back(item.element);
  scoring_order_ = ScoringOrder(context.SortOrder(), item_order);

  // Runs that are not expanded stand for more than their numbers.
  const MatchOptions options{.po_box_types = context.po_box_types,
                             .abbreviations = context.habits->short_forms,
                             .exact_members = context.expand_ranges};
  spellings_.emplace_back(numbers_.ReadBy(), text, options);
  for (const std::string& other : OtherSpellings(context, text))
    spellings_.emplace_back(numbers_.ReadBy(), other, options);
  for (const std::string& other : house_numbers::OtherWritings(numbers_))
    writings_.emplace_back(other, options);
}

// People type what they see: elements that the list shows and that are not known already. Typedown
// finds streets by all their names, and the Irish one must not cease to fit at the second letter.
bool Refiner::MayBeTyped(const DDFElementCode& element) {
  for (const auto& [known, typeable] : typeable_) {
    if (known == element) return typeable;
  }
  const bool typeable = element.object != kCountry &&
                        !DDFElementInList(refined_.ptMatchedElem, element) &&
                        ((context_.typedown && element.object == kStreet) ||
                         FMTLayoutShowsElement(*context_.picklist_layout, element, true));
  typeable_.emplace_back(element, typeable);
  return typeable;
}

// Typedown lists firms by their names alone: whoever types "sample house" there means the building,
// and not the firm in it.
bool Refiner::IsHidden(const DDFElementCode& element, std::string_view name) const {
  const bool is_name_alone = keeps_scores_ && element.object == kPremise && !shown_.empty();
  return is_name_alone && !IsInLine(name);
}

// By its first word: the layout may write the others shorter. The N of N Main St is not in
// "[even]".
bool Refiner::IsInLine(std::string_view name) const {
  name.remove_prefix(kernel::SkipWhile(name, 0, std::not_fn(kernel::IsAlnum)));
  const std::string_view first = name.substr(0, kernel::SkipWhile(name, 0, kernel::IsAlnum));
  size_t at = 0, end = 0;
  while (at < shown_.size() && !kernel::EqualNoCase(shown_.substr(at, end - at), first)) {
    at = kernel::SkipWhile(shown_, end, std::not_fn(kernel::IsAlnum));
    end = kernel::SkipWhile(shown_, at, kernel::IsAlnum);
  }
  return at < shown_.size();
}

// The list of two streets called alike has the street's name in each entry: "12 h" is the 12 of "2
// ... 12 High Street NSW". Of a postcode that all have, each digit would fit them all.
bool Refiner::IsShownAgain(const DDFElementCode& element, std::string_view name) const {
  const bool may_be_shown = element.object == kStreet || element.object == kPlace;
  return may_be_shown && has_letter_ && IsInLine(name);
}

void Refiner::MatchText(const SearchText& text, const DDFElementCode& element,
                        std::string_view name, uint32_t position, MatchItems& items) {
  const bool may_be_typed = MayBeTyped(element) || IsShownAgain(element, name);
  if (!may_be_typed || IsHidden(element, name)) return;
  const size_t first = items.count;
  text.MatchElement(element, name, items);
  for (LL2MatchItem& item : items.All().subspan(first)) item.position = position;
}

// Whether what the text's numbers fit are also the houses and units that they name: "3/14" is no
// house 3 of a run, but unit 3 of the house 14, and "suite 2" no Suite 1 on Level 2. Of runs that
// are not expanded, nobody knows the members.
bool Refiner::HasNumbers(const Spelling& spelling, const LL2Data& address) const {
  return std::ranges::all_of(items_, [&](const LL2MatchItem& item) {
    const house_numbers::Number* number = spelling.numbers.At(item.start);
    const bool is_premise = Counts(item) && item.object == kPremise && number != nullptr;
    // "2CE" behind "AB1" is the rest of another postcode, and no house 2 in AB1.
    if (is_premise && number->counts == house_numbers::Counts::kNothing) {
      return number->addition.empty();
    }
    if (!is_premise || ((item.flags & kMatchMember) != 0 && !context_.expand_ranges)) return true;
    const house_numbers::Answer answer = AnswerOf(spelling.numbers, *number, address);
    return answer.IsThere() && !(answer.leaves_letter_out && refuses_neighbours_);
  });
}

// A chosen member is a text like any other, so that "1" begins "12".
void Refiner::MatchRange(const SearchText& text, const LL2Data& address, const LL2Level& level,
                         MatchItems& items) {
  const size_t first = items.count;
  const uint32_t member = ChosenMember(level.range);
  for (const LL2RangeItem& run : level.range.items) {
    if (member == kNoMember && run.psMatch.empty()) continue;
    const std::string number(run.psMatch.empty() ? MemberText(run, member).View() : run.psMatch);
    MatchText(text, ElementOf(run), FillTemplate(TemplateOf(run), number), level.dwPos, items);
  }
  if (items.count != first) return;

  text.MatchLevel(address, kRange, level, items);
  const std::span<LL2MatchItem> found = items.All().subspan(first);
  const auto shown_end = std::remove_if(found.begin(), found.end(), [&](const auto& item) {
    return !MayBeTyped({item.object, item.level, item.tag});
  });
  items.count -= static_cast<size_t>(found.end() - shown_end);
}

bool Refiner::MatchWords(const SearchText& text, const LL2Data& address) {
  if (!text.Usable()) return false;
  MatchItems items(room_);
  for (const LL2Object& object : address.objects) {
    for (const LL2Level& level : object.levels) {
      for (const LL2Tag& tag : level.tags) {
        MatchText(text, {object.type, level.number, tag.number}, tag.sTagData, level.dwPos, items);
      }
      if (!level.range.empty() && !SpellsOutMember(address)) {
        MatchRange(text, address, level, items);
      }
    }
  }
  items_ = items.All();
  const bool has_all = text.Choose(items_) == text.AllWords();
  // The 1 of "maple dr 1" is a house, and does not begin 12395.
  return has_all && std::ranges::none_of(items_, [&](const LL2MatchItem& item) {
           return Counts(item) && item.object == kPostcode &&
                  !MayBePostcode(text.Word(std::countr_zero(text.WordsOf(item))));
         });
}

bool Refiner::Match(const LL2Data& address) {
  return std::ranges::any_of(spellings_,
                             [&](const Spelling& spelling) {
                               return MatchWords(spelling.words, address) &&
                                      HasNumbers(spelling, address);
                             }) ||
         (!writings_.empty() && house_numbers::MayName(numbers_, address) &&
          std::ranges::any_of(writings_,
                              [&](const SearchText& text) { return MatchWords(text, address); }));
}

// Where the data do not know the premises, whatever is typed is one.
bool Refiner::TakesAnyText(const UFMatch& source) const {
  constexpr uint32_t kRestoredFlat = search_flag::kFromMoniker | search_flag::kFlattened;
  if (source.Is(entry::kDummy) && !source.Is(entry::kCantSearch)) return true;
  return context_.code == "AUS" && (context_.search_flags & kRestoredFlat) == kRestoredFlat &&
         IsPrimaryPoint(*source.ptData);
}

// An entry of which everything is known already still shows its number, and "12A" may be the line
// of two elements. Some data have their hyphens typed as blanks. Of a run the line says only what
// stands before its numbers: "PO Box 1 ... 50" is there for "po b".
bool Refiner::BeginsLineOf(const UFMatch& source) const {
  const bool has_digit = kernel::HasDigit(typed_line_);
  if (typed_line_.empty() || (has_digit && OpenRun(*source.ptData) != nullptr)) return false;
  std::array<char, kLongestEntryText> line;
  const std::string_view shown = std::string_view(source.sPicklist).substr(0, line.size());
  const size_t length = Normalise(shown, TextKind::kData, line.data());
  const bool begins_so =
      length >= typed_line_.size() &&
      std::equal(typed_line_.begin(), typed_line_.end(), line.begin(),
                 [](char typed, char own) { return typed == own || (typed == ' ' && own == '-'); });
  // "Maple Dr 1" is a house, and not the street in 12395.
  const bool ends_within_number =
      begins_so && has_digit && has_letter_ &&
      kernel::IsDigit(kernel::CharAt({line.data(), length}, typed_line_.size())) &&
      !MayBePostcode(kernel::LastWord(typed_line_));
  // But "12 a" begins no line of 12, AB1 where there is a 12A.
  return begins_so && !ends_within_number && house_numbers::MayName(numbers_, *source.ptData) &&
         !(refuses_neighbours_ && AnswerOfHouse(numbers_, *source.ptData).leaves_letter_out);
}

UFMatch& Refiner::Add(const UFMatch& source) {
  const bool with_group = source.heads_group && !source.Is(entry::kRange);
  UFMatch& added = refined_.Add(CopyEntry(source, with_group ? Children::kCopy : Children::kLeave));
  if (added.Is(entry::kDummy | entry::kForced) && !typed_.empty()) {
    added.sExtraText = typed_.substr(0, kLongestEntryText);
    ForgetText(added);
  }
  return added;
}

void Refiner::NoteMatchedNames(UFMatch& added) const {
  added.dwFlags &= ~entry::kAliasMatch;
  for (const LL2MatchItem& item : items_) {
    LL2Tag* tag =
        Counts(item) ? LL2FindTag(*added.ptData, {item.object, item.level, item.tag}) : nullptr;
    if (tag == nullptr) continue;
    const bool other_name = (item.flags & kMatchOtherName) != 0;
    if (other_name) added.dwFlags |= entry::kAliasMatch;
    if (other_name && tag->wMatchNum != item.match_number) ForgetText(added);
    tag->wMatchNum = item.match_number;
  }
}

// False when no member was typed whole.
bool Refiner::ChooseTypedMember(UFMatch& added) const {
  bool chosen = false;
  for (const LL2MatchItem& item : items_) {
    constexpr uint32_t kWholeMember = kMatchMember | kMatchWhole;
    if (!Counts(item) || (item.flags & kWholeMember) != kWholeMember) continue;
    for (LL2Level& level : added.ptData->FindObject(kRange)->levels) {
      if (level.dwPos == item.position) ChooseMember(level.range, item.member);
    }
    chosen = true;
    if ((item.flags & kMatchSuffix) == 0) continue;

    // Ranges that are not expanded stand for more than their numbers: "7a" stays as typed.
    added.bAllowRangeSuffix = true;
    if (!context_.expand_ranges && item.start < typed_.size()) {
      const std::string_view words = typed_.substr(item.start, item.length);
      SetRangePremiseText(*added.ptData, item.object, item.level,
                          words.substr(words.rfind(' ') + 1));
    }
  }
  return chosen;
}

void Refiner::AddMatched(const UFMatch& source) {
  UFMatch& added = Add(source);
  if (!keeps_scores_) added.wScore = LL2ScoreMatchItems(items_, scoring_order_);
  added.typed_whole = AreWhole(items_);
  NoteMatchedNames(added);

  if (ChooseTypedMember(added)) {
    added.dwFlags = (added.dwFlags | kChosenFlags) & ~entry::kCantSelect;
    if (added.ptData->FindObject(kName) == nullptr) added.dwFlags &= ~entry::kPerson;
    ForgetText(added);
  } else if (!context_.expand_ranges && OpenRun(*added.ptData) != nullptr) {
    const bool has_premises = context_.premise_under_unexpandable_range && source.heads_group;
    added.dwFlags =
        has_premises ? added.dwFlags & ~entry::kCantSelect : added.dwFlags | entry::kCantSelect;
    if (has_premises) CopyPicklist(added.children, source.children);
    added.heads_group = has_premises;
  }

  // "1" is the house 1 of 1 ... 15 and also begins 11, 13 and 15: the range is listed as well.
  const size_t full = LL2FirstFullMatch(items_);
  if (full == items_.size() || !Counts(items_[full]) || OpenRun(*source.ptData) == nullptr) return;
  added.dwFlags |= entry::kCantSearch;
  items_[full].flags &= ~kMatchWhole;
  AddMatched(source);
}

// The range itself answers for its members; what the data hold below them answers for itself.
void Refiner::RefineBelowRange(const UFMatch& range_entry) {
  auto count = [](const UFMatch& of, uint16_t type) {
    const LL2Object* object = of.ptData->FindObject(type);
    return object != nullptr ? object->levels.size() : 0;
  };
  for (const auto& child : range_entry.children.entries) {
    if (!IsAddressEntry(*child)) continue;
    if (child->KeyPosition() == range_entry.KeyPosition()) {
      if (child->heads_group) RefineBelowRange(*child);
      continue;
    }
    const bool same_depth = count(*child, kPremise) <= count(range_entry, kPremise) + 1 &&
                            count(*child, kOrganisation) == count(range_entry, kOrganisation) &&
                            count(*child, kName) == count(range_entry, kName);
    if (!same_depth && context_.premise_under_unexpandable_range) continue;
    const size_t found = refined_.entries.size();
    Refine(*child);
    if (child->heads_group && refined_.entries.size() > found) LeaveMemberTo(*child, range_entry);
  }
}

// A step into a household also shows the address without a person, which the typed number has
// chosen in the range already.
void Refiner::LeaveMemberTo(const UFMatch& household, const UFMatch& range_entry) {
  const uint32_t position = range_entry.KeyPosition();
  const uint32_t member = MemberItself(*household.ptData, position);
  if (member == kNoMember) return;
  std::erase_if(refined_.entries, [&](const auto& held) {
    const LL2Range* range = held->Is(entry::kResolvedRange) && held->KeyPosition() == position
                                ? LL2GetRangeOfData(*held->ptData)
                                : nullptr;
    return range != nullptr && ChosenMember(*range) == member;
  });
}

bool Refiner::NamesOnlyPlaceOf(const UFMatch& source) {
  return source.ptData != nullptr && Match(*source.ptData) &&
         std::ranges::all_of(items_, [](const LL2MatchItem& item) {
           return !Counts(item) || item.object == kPlace || item.object == kPostcode;
         });
}

// "mill" finds the farm itself, but what lies in a district that was typed stays together.
void Refiner::RefineWithoutStreet(const UFMatch& all) {
  const Entries& addresses = all.children.entries;
  shown_ = {};
  const bool all_lie_there = std::ranges::all_of(
      addresses, [&](const auto& address) { return NamesOnlyPlaceOf(*address); });
  if (all_lie_there && addresses.size() > 1) {
    Add(all);
    return;
  }
  const size_t before = refined_.entries.size();
  for (const auto& address : addresses) Refine(*address);
  for (size_t i = before; i < refined_.entries.size(); ++i) ForgetText(*refined_.entries[i]);
}

void Refiner::Refine(const UFMatch& source) {
  if (source.Is(entry::kDummyPoBox)) {
    if (UFBeginsPOBox(typed_, context_.po_box_types)) Add(source);
    return;
  }
  if (source.ptData == nullptr && source.Is(entry::kNoStreet)) RefineWithoutStreet(source);
  if (source.ptData == nullptr || source.Is(entry::kInformational | entry::kErrorMessage)) return;
  if (typed_.empty() || TakesAnyText(source)) {
    Add(source);
    return;
  }

  shown_ = source.sPicklist;
  const bool matched = Match(*source.ptData);
  if (matched) AddMatched(source);
  if (!matched && BeginsLineOf(source)) {
    Add(source);
  } else if (source.Is(entry::kRange) && OpenRun(*source.ptData) != nullptr) {
    RefineBelowRange(source);
  } else if (!matched && source.heads_group) {
    // The text goes beyond what the group has in common.
    for (const auto& child : source.children.entries) Refine(*child);
  }
}

// A member that was found by itself, and once more in its run.
void DropRepeatedMembers(UFPicklist& list) {
  std::set<std::pair<uint32_t, uint32_t>> members;
  std::erase_if(list.entries, [&](const auto& held) {
    const LL2Range* run = held->ptData != nullptr ? LL2GetRangeOfData(*held->ptData) : nullptr;
    const uint32_t member = run != nullptr ? ChosenMember(*run) : kNoMember;
    return member != kNoMember && !members.emplace(held->KeyPosition(), member).second;
  });
}

}  // namespace

bool MayBePostcode(std::string_view text) {
  constexpr ptrdiff_t kFewestDigits = 4;
  return kernel::IsAnyLetter(kernel::CharAt(text, 0)) ||
         std::ranges::count_if(text, kernel::IsDigit) >= kFewestDigits;
}

std::string_view LeadingPremise(const house_numbers::Habits& habits, std::string_view text) {
  const house_numbers::TypedNumbers numbers(habits, text);
  if (numbers.All().empty()) return {};
  const house_numbers::Number& first = numbers.All().front();
  std::string_view premise;
  if (first.counts == house_numbers::Counts::kHouse) premise = first.whole;
  // The f of "2 f" and the floor of "2 fl" may still become a flat.
  const bool has_letter_apart =
      first.addition.size() == 1 && first.addition.data()[-1] == ' ' && text.ends_with(first.whole);
  const bool is_floor = first.counts == house_numbers::Counts::kFloor && !first.word.empty();
  if (has_letter_apart || is_floor) premise = first.value;
  if (premise.empty() || !text.starts_with(premise)) return {};
  const std::string_view rest = text.substr(premise.size());
  const bool goes_on = kernel::IsAmong(kernel::CharAt(rest, 0), " ,") && kernel::HasAlnum(rest);
  return goes_on ? premise : std::string_view();
}

void KeepNamedPremises(const ListContext& context, std::string_view text, UFPicklist& list) {
  if (list.extent() != Extent::kWhole) return;
  const house_numbers::TypedNumbers numbers(*context.habits, text);
  Entries found = std::exchange(list.entries, {});
  Refiner refiner(context, text, false, list);
  for (std::unique_ptr<UFMatch>& held : found) {
    if (held->ptData != nullptr && !house_numbers::MayName(numbers, *held->ptData)) continue;
    const size_t before = list.entries.size();
    const bool is_open = held->ptData != nullptr && OpenRun(*held->ptData) != nullptr;
    if (is_open) refiner.Refine(*held);
    if (list.entries.size() > before) continue;
    held->typed_whole = held->ptData != nullptr && refiner.NamesWhole(*held->ptData);
    list.Add(std::move(held));
  }
  DropRepeatedMembers(list);
  list.dwMatches = HeldAddresses(list);
}

// The a of "12 a" may also begin a name or postcode, but only when there is no 12A.
void RefineEntries(const ListContext& context, const UFPicklist& list, std::string_view text,
                   UFPicklist& refined) {
  KXAllocating what("reallocating refine head");
  auto refine = [&](bool refuses_neighbours) {
    Refiner refiner(context, text, refuses_neighbours, refined);
    for (const auto& held : list.entries) {
      refiner.Refine(*held);
      if (held->duplicate != nullptr && !text.empty()) refiner.Refine(*held->duplicate);
    }
  };
  refine(context.expand_ranges);
  const house_numbers::TypedNumbers numbers(*context.habits, text);
  const bool has_letter_apart = std::ranges::any_of(
      numbers.All(), [](const house_numbers::Number& number) { return number.HasLetterApart(); });
  if (refined.entries.empty() && has_letter_apart) refine(false);
  house_numbers::LeaveOutHousesAround(numbers, refined.entries,
                                      [](const auto& held) { return held->ptData.get(); });
  DropRepeatedMembers(refined);
}

}  // namespace framework
