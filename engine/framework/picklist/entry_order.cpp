/*
 * Puts the entries of a picklist in the order in which they are shown. SortPicklist inserts them
 * one by one at the place that PlaceAmongSorted finds by asking EntryOrder, which looks at the
 * kind and score of two entries first and then at their texts, object by object in the order the
 * context gives. CompareTags does the comparison of single texts, word by word and with numbers by
 * value, after SortedPart has cut from street texts what the settings want skipped. Merging of
 * range duplicates follows the sort, since it looks at neighbours only.
 */
#include "engine/framework/picklist/entry_order.h"

#include <algorithm>

#include "engine/datafiles/records/range.h"
#include "engine/datafiles/records/walks.h"
#include "engine/format/layouts/layout.h"
#include "engine/framework/base/text_filters.h"
#include "kernel/error.h"
#include "kernel/text/scanning.h"
#include "kernel/text/text.h"

namespace framework {
namespace {

using namespace datafiles;
using settings::CursorStep;

// --- Texts

constexpr size_t kLongestSortedText = 1000;
constexpr int kBaseLetters = 1;  // the level of comparison

// These part words in the comparison, so "Stoke-on-Trent" is read as the same three words as
// "Stoke on Trent".
bool IsBlankInOrder(char c) { return c == ' ' || c == '-' || c == kNextItem; }
bool IsCapital(char c) { return kernel::IsAnyLetter(c) && kernel::ToLower(c) != c; }
bool IsSmallLetter(char c) { return kernel::IsAnyLetter(c) && !IsCapital(c); }

// The letters and digits of the next word that has any; empty at the end of the text.
std::string TakeSortWord(std::string_view& text) {
  // Takes what it reads off the front of the caller's text, so repeated calls go through it. Other
  // signs are dropped inside a word: "O'Neill" gives ONeill. "1/2" gives 1 and, on the next call,
  // 2.
  std::string word;
  for (; !text.empty() && (word.empty() || !IsBlankInOrder(text[0])); text.remove_prefix(1)) {
    // The slash of a fraction ends a number.
    if (text[0] == '/' && !word.empty()) break;
    if (kernel::IsAlnum(text[0])) word += text[0];
  }
  return word;
}

// Numbers at the front of both words are compared by value and decide first; what follows them is
// left to the locale. 12A and 12B have equal numbers, so A and B decide.
int CompareSortWords(const KXLocale* locale, const std::string& a, const std::string& b) {
  auto digits = [](std::string_view word) {
    return static_cast<size_t>(std::ranges::find_if_not(word, kernel::IsDigit) - word.begin());
  };
  auto value = [](std::string_view number) {
    // Without leading zeros the longer number is the greater, and equal lengths compare as text: 9
    // comes before 10, and 007 equals 7. No conversion is needed, so a number of any length works.
    // Zeros alone leave an empty number.
    number.remove_prefix(std::min(number.find_first_not_of('0'), number.size()));
    return std::pair(number.size(), number);
  };
  size_t a_digits = digits(a), b_digits = digits(b);
  // If only one word begins with digits, as with 12 and A1, both are compared whole as text.
  if (a_digits == 0 || b_digits == 0) a_digits = b_digits = 0;
  const auto order = value(std::string_view(a).substr(0, a_digits)) <=>
                     value(std::string_view(b).substr(0, b_digits));
  if (order != 0) return order < 0 ? -1 : 1;
  return KXLocaleCompare(locale, kBaseLetters, a.c_str() + a_digits, b.c_str() + b_digits);
}

// These give the place where a step of the cursor ends, at most the text's length.

template <typename Test>
size_t FirstPlace(std::string_view text, Test test) {
  // The first character is tested as if a blank stood before it. Where nothing passes the test the
  // result is the length, so the step uses up the whole text.
  size_t place = 0;
  while (place < text.size() && !test(place > 0 ? text[place - 1] : ' ', text[place])) ++place;
  return place;
}

size_t StartOfLowerCaseWord(std::string_view text) {
  const size_t place = FirstPlace(text, [](char, char c) { return IsSmallLetter(c); });
  // A capital directly before the small letter belongs to its word: "LE Havre" finds the a at 4
  // and gives 3, while "RUE de Lyon" gives 4 as it is.
  const bool in_word = place > 0 && place < text.size() && kernel::IsAnyLetter(text[place - 1]);
  return in_word ? place - 1 : place;
}

size_t ChangeOfCase(std::string_view text) {
  // Stops at a small letter that begins a word or at a capital that follows a letter.
  const size_t place = FirstPlace(text, [](char before, char c) {
    return kernel::IsAnyLetter(before) ? IsCapital(c) : IsSmallLetter(c);
  });
  // A capital passes the test only behind another letter, so its word is taken to begin one place
  // earlier, and place is at least 1. "Rue GAMBETTA" stops at the A at 5 and gives 4.
  return place < text.size() && IsCapital(text[place]) ? place - 1 : place;
}

size_t BehindWords(std::string_view text, uint16_t count) {
  // Only starts of words are counted, and a hyphen does not end one. In "Avenue de Paris" a count
  // of 2 gives 10, the start of Paris; a count of 0 gives the first word, and too few words give
  // the length.
  auto in_word = [](char c) { return kernel::IsAlnum(c) || c == '-'; };
  return FirstPlace(
      text, [&](char before, char c) { return in_word(c) && !in_word(before) && count-- == 0; });
}

size_t BehindItems(std::string_view text, uint16_t count) {
  // A count of 0 stops at once, and 1 stops right behind the first separator.
  return FirstPlace(text, [&](char before, char) {
    if (before == kNextItem) --count;
    return count == 0;
  });
}

size_t LatestMarker(std::string_view text, std::string_view markers, bool behind_blank) {
  // Unlike the steps above, a text without any marker gives 0 and so loses nothing.
  size_t latest = 0;
  for (std::string_view marker : kernel::Split(markers, '[')) {
    // The marker itself is not skipped, nor is the blank before it. With "de[la" and behind_blank,
    // "Rue de la Paix" has the markers at 3 and 6, and the result is 6.
    const size_t place = text.rfind(behind_blank ? " " + std::string(marker) : std::string(marker));
    // An empty marker would be found at the end of the text, or at its last blank, and would cut
    // off too much.
    if (!marker.empty() && place != std::string_view::npos) latest = std::max(latest, place);
  }
  return latest;
}

size_t EndOfStep(const settings::PickListRecord& settings, CursorStep step, std::string_view text) {
  switch (step.step) {
    case CursorStep::kToCapitalOrDigit:
      return FirstPlace(text, [](char, char c) { return IsCapital(c) || kernel::IsDigit(c); });
    case CursorStep::kToLowerCaseWord:
      return StartOfLowerCaseWord(text);
    case CursorStep::kToCaseChange:
      return ChangeOfCase(text);
    case CursorStep::kPastWords:
      return BehindWords(text, step.value);
    case CursorStep::kPastItems:
      return BehindItems(text, step.value);
    case CursorStep::kToMarker1:
      return LatestMarker(text, settings.markers[0], false);
    case CursorStep::kToMarker2:
      return LatestMarker(text, settings.markers[1], true);
    // An unknown step leaves the text as it is.
    default:
      return 0;
  }
}

// --- Entries

// One text of an entry by which it is sorted. A range has that of its chosen or first member.
struct SortText {
  std::string_view View() const { return member.empty() ? text : member; }

  uint16_t level, tag;
  std::string_view text;  // in the entry's address
  // Owned, because this text is put together from a template and has no place in the address to
  // point to.
  std::string member = {};
};
using SortTexts = std::vector<SortText>;

// -1 when only the first has the property, 1 when only the second has.
int HavingFirst(bool a, bool b) { return static_cast<int>(b) - static_cast<int>(a); }

// Compares two entries at a time. The two text lists are overwritten during a comparison, so one
// object must not serve two comparisons at once. It keeps a reference to the context, which must
// outlive it.
class EntryOrder {
 public:
  EntryOrder(const ListContext& context, const UFPicklist& list, bool second_pass);
  // Negative when `a` comes first.
  int Compare(const UFMatch& a, const UFMatch& b);

 private:
  int CompareKinds(const UFMatch& a, const UFMatch& b) const;
  int CompareByObject(const UFMatch& a, const UFMatch& b, uint16_t object);
  int CompareWithPoBoxTypes(const UFMatch& address, const UFMatch& types, uint16_t object);
  int CompareTexts(const UFMatch& a, const UFMatch& b, uint16_t object);
  void CollectTexts(const UFMatch& held, uint16_t object, SortTexts& texts) const;
  void CollectStreets(const LL2Data& address, SortTexts& texts) const;
  size_t RankOfBoxType(uint16_t tag) const;

  const ListContext& context_;
  const bool second_pass_;
  const bool mixes_organisations_;            // with the streets of typedown's own list
  std::vector<DDFElementCode> street_order_;  // as they are written
  SortTexts first_, second_;                  // they keep their memory
};

EntryOrder::EntryOrder(const ListContext& context, const UFPicklist& list, bool second_pass)
    : context_(context),
      second_pass_(second_pass),
      mixes_organisations_(context.with_organisations && context.IsTypedownsOwn(list)) {
  // The picklist layout decides which street elements count and in what order. An element that it
  // shows twice is taken once, and one that it does not show has no say.
  for (const FMTLayoutItem& item : context.picklist_layout->items) {
    const DDFElementCode element{item.element.object, item.element.level, item.element.tag};
    if (element.object == kStreet && std::ranges::count(street_order_, element) == 0) {
      street_order_.push_back(element);
    }
  }
}

// The checks go from strong to weak, and the first that tells the two apart decides. Dummy entries
// and those without a street go to the front; information entries, error messages and persons go
// to the back, hence the minus signs.
int EntryOrder::CompareKinds(const UFMatch& a, const UFMatch& b) const {
  auto first = [&](uint32_t flag) { return HavingFirst(a.Is(flag), b.Is(flag)); };
  auto is_person = [](const UFMatch& of) { return of.Is(entry::kBottom) && of.Is(entry::kPerson); };
  if (const int order = first(entry::kInformational)) return -order;
  if (const int order = first(entry::kErrorMessage)) return -order;
  if (const int order = first(entry::kDummy)) return order;
  if (const int order = first(entry::kNoStreet)) return order;
  if (const int order = HavingFirst(is_person(a), is_person(b))) return -order;

  // The scores of streets and of organisations say nothing about each other.
  if (context_.with_organisations && first(entry::kMatchedOrganisation) != 0) return 0;
  // The higher score goes first: 80 against 100 gives 20, which puts the first entry behind.
  if (a.wScore != b.wScore) return b.wScore - a.wScore;
  // In the first pass entries with equal scores are left to their texts. Only the second moves
  // bordering localities and alias matches behind the others.
  if (!second_pass_) return 0;
  if (const int order = first(entry::kBorderingLocality)) return -order;
  return -first(entry::kAliasMatch);
}

void EntryOrder::CollectStreets(const LL2Data& address, SortTexts& texts) const {
  for (const DDFElementCode& element : street_order_) {
    const LL2Tag* tag = LL2FindTag(address, element);
    if (tag == nullptr || tag->sTagData.empty()) continue;
    // Level and tag are 0 for all streets, so CompareTexts goes by the texts alone, pair by pair.
    texts.push_back({0, 0, SortedPart(*context_.settings, element, tag->sTagData)});
  }
}

// By level and tag; streets in the order in which they are read.
void EntryOrder::CollectTexts(const UFMatch& held, uint16_t object, SortTexts& texts) const {
  texts.clear();
  if (held.ptData == nullptr) return;
  const LL2Data& address = *held.ptData;
  if (object == kStreet) return CollectStreets(address, texts);

  const LL2Object* own = address.FindObject(object);
  // Premises and PO Boxes decide the order even where the layout does not show them; other objects
  // count only as far as they are shown.
  const bool always_counts = object == kPremise || object == kPoBox;
  for (size_t i = 0; own != nullptr && i < own->levels.size(); ++i) {
    const LL2Level& level = own->levels[i];
    for (const LL2Tag& tag : level.tags) {
      const DDFElementCode element{object, level.number, tag.number};
      if (tag.sTagData.empty()) continue;
      if (always_counts || FMTLayoutShowsElement(*context_.picklist_layout, element, false)) {
        texts.push_back({level.number, tag.number, tag.sTagData});
      }
    }
  }

  const LL2Object* ranges = address.FindObject(kRange);
  for (size_t i = 0; ranges != nullptr && i < ranges->levels.size(); ++i) {
    const LL2Range& range = ranges->levels[i].range;
    for (const LL2RangeItem& run : range.items) {
      // A level that the address itself has is not taken from a range again, or one number would
      // count twice.
      if (run.wObjType != object || (own != nullptr && own->FindLevel(run.wLevelNum))) continue;
      const uint32_t chosen = ChosenMember(range);
      const MemberText number(run, chosen == kNoMember ? 0 : chosen);
      // A matched text stands in for the member's own number. The view may point into the member
      // text declared above, which therefore has to live until the template is filled.
      const std::string_view digits = run.psMatch.empty() ? number.View() : run.psMatch;
      texts.push_back(
          {run.wLevelNum, ElementOf(run).tag, {}, FillTemplate(TemplateOf(run), digits)});
    }
  }
  // Texts of ranges were added behind all others and have to be moved to their level. Streets have
  // returned before this and keep their order.
  std::ranges::sort(texts, {},
                    [](const SortText& text) { return std::pair(text.level, text.tag); });
}

// Types that were typed come first, in their order; all others are equal.
size_t EntryOrder::RankOfBoxType(uint16_t tag) const {
  const std::span<const uint16_t> preferred = context_.preferred_po_box_types;
  // A type that is not among the preferred gets their number as its rank: with two preferred types
  // the ranks are 0, 1, and 2 for the rest.
  return static_cast<size_t>(std::ranges::find(preferred, tag) - preferred.begin());
}

// Goes through both lists in pairs until one differs. At each step all earlier pairs agree in
// level, tag and text, so the previous level of the first list holds for the second too.
int EntryOrder::CompareTexts(const UFMatch& a, const UFMatch& b, uint16_t object) {
  CollectTexts(a, object, first_);
  CollectTexts(b, object, second_);
  for (size_t i = 0; i < std::min(first_.size(), second_.size()); ++i) {
    const SortText &x = first_[i], &y = second_[i];
    // "25" comes before "25, Flat 1", and that before "25 Rose House".
    const bool continues_level = i > 0 && std::min(x.level, y.level) == first_[i - 1].level;
    // Let 25 be at level 1 in both, followed by Flat 1 at level 2 in x and Rose House at level 1
    // in y. The lower level, 1, is that of the pair before, so 1 - 2 = -1 puts the flat first. In
    // other cases the lower level goes first.
    if (x.level != y.level) return continues_level ? y.level - x.level : x.level - y.level;
    // The rank has to be asked before the tags, whose numbers would otherwise decide between the
    // types.
    if (object == kPoBox && RankOfBoxType(x.tag) != RankOfBoxType(y.tag)) {
      return RankOfBoxType(x.tag) < RankOfBoxType(y.tag) ? -1 : 1;
    }
    if (x.tag != y.tag) return x.tag - y.tag;
    if (const int order = CompareTags(context_.locale, x.View(), y.View(), object)) return order;
  }
  // All common texts are equal here, so the entry that ends first goes first, as 25 does before
  // its flats.
  return static_cast<int>(first_.size()) - static_cast<int>(second_.size());
}

// The entry that offers PO Box types stands among the streets by its text.
int EntryOrder::CompareWithPoBoxTypes(const UFMatch& address, const UFMatch& types,
                                      uint16_t object) {
  CollectTexts(address, object, first_);
  // An address without such a text is not placed by this object; the next one in the sort order
  // decides.
  if (first_.empty()) return 0;
  // For objects other than streets, an address that has a text goes behind the entry with the
  // types.
  if (object != kStreet) return 1;
  return CompareTags(context_.locale, first_.front().View(), types.sPicklist, kStreet);
}

int EntryOrder::CompareByObject(const UFMatch& a, const UFMatch& b, uint16_t object) {
  // The helper expects the address first, so the result is turned round when the types are the
  // first of the two.
  if (b.Is(entry::kDummyPoBox)) return CompareWithPoBoxTypes(a, b, object);
  if (a.Is(entry::kDummyPoBox)) return -CompareWithPoBoxTypes(b, a, object);

  const bool a_organisation = a.Is(entry::kMatchedOrganisation);
  const bool b_organisation = b.Is(entry::kMatchedOrganisation);
  if (mixes_organisations_ && (a_organisation || b_organisation) &&
      (object == kStreet || object == kOrganisation)) {
    const int order = HavingFirst(a_organisation, b_organisation);
    // Whichever object the sort order names first puts its own kind in front: under streets the
    // organisations go behind, under organisations they go ahead.
    if (order != 0) return object == kStreet ? -order : order;
    // Two organisations are compared by their names even when it is the turn of the streets.
    return CompareTexts(a, b, kOrganisation);
  }
  return CompareTexts(a, b, object);
}

int EntryOrder::Compare(const UFMatch& a, const UFMatch& b) {
  if (const int order = CompareKinds(a, b)) return order;
  for (uint16_t object : context_.SortOrder()) {
    if (const int order = CompareByObject(a, b, object)) return order;
  }
  // Entries that nothing tells apart count as equal and keep the order in which they came.
  return 0;
}

// Where entry `next` belongs among the sorted ones before it. Lists come nearly in order, so the
// search begins at their end.
size_t PlaceAmongSorted(const Entries& entries, size_t next, EntryOrder& order) {
  constexpr size_t kNear = 16;
  // The place looked for lies from low to high. An equal entry moves low behind it, so the new one
  // goes after its equals. There must be at least one entry before next.
  size_t low = 0, high = next;
  auto probe = [&](size_t place) {
    if (order.Compare(*entries[next], *entries[place]) < 0) {
      high = place;
    } else {
      low = place + 1;
    }
  };
  // If the new entry belongs behind the last, this single comparison settles it.
  probe(high - 1);
  // For entry 100 the first probe can leave the places 0 to 99. A probe at 83 then narrows them to
  // 84 to 99, where four more are enough, or to those up to 83.
  if (high - low >= 2 * kNear) probe(high - kNear);
  while (low < high) probe(low + (high - low) / 2);
  return low;
}

// By insertion, because what decides depends on the pair: the comparison is no strict order, which
// the standard algorithms would need.
void SortEntries(const ListContext& context, UFPicklist& list, bool second_pass) {
  KXAllocating what("Allocating sort index array");
  EntryOrder order(context, list, second_pass);
  Entries& entries = list.entries;
  // The entries before next are in place already, so a list of one needs no step.
  for (size_t next = 1; next < entries.size(); ++next) {
    const auto place = static_cast<ptrdiff_t>(PlaceAmongSorted(entries, next, order));
    const auto moved = entries.begin() + static_cast<ptrdiff_t>(next);
    // Moves the entry to its place and those behind it back by one; their order among themselves
    // stays.
    std::rotate(entries.begin() + place, moved, moved + 1);
  }
  // Of Station Road and the Goods Yard there, the street that was typed goes first.
  if (!context.typedown || list.sSearch.empty()) return;
  const std::string like_data = SpeltLikeData(*context.filters, list.sSearch);
  // Takes the first entry whose text is the typed one or its spelling in the data, in either case
  // without regard to capitals. An empty spelling is passed over, as it would match an entry
  // without text.
  const auto typed = std::ranges::find_if(entries, [&](const auto& held) {
    return kernel::EqualNoCase(held->sPicklist, list.sSearch) ||
           (!like_data.empty() && kernel::EqualNoCase(held->sPicklist, like_data));
  });
  if (typed != entries.end()) std::rotate(entries.begin(), typed, typed + 1);
}

// --- One member of a range twice

bool SaysAllOf(const LL2Data& member, const LL2Data& other) {
  // Without a premise in the other entry there is nothing that the member could make superfluous.
  if (!HasPremiseLevel(other)) return false;
  if (OpenRun(other) != nullptr && GreatestPosition(other) != GreatestPosition(member))
    return false;
  // Chosen members are put in on both sides before the texts are compared, since a number taken
  // from a run would otherwise not be found among the tags.
  const LL2Data said = WithChosenMembers(member);
  const LL2Data wanted = WithChosenMembers(other);
  // Empty texts ask for nothing. The first text that is absent or different makes the answer no.
  return !AnyText(wanted, [&](const DDFElementCode& element, std::string_view text) {
    const LL2Tag* own = LL2FindTag(said, element);
    return !text.empty() && (own == nullptr || own->sTagData != text);
  });
}

// The one of the two that makes the other superfluous, or null.
UFMatch* Survivor(UFMatch& a, UFMatch& b) {
  // Information and other entries that are no addresses never merge, nor do entries that differ in
  // their extra text.
  if (!IsAddressEntry(a) || !IsAddressEntry(b) || a.sExtraText != b.sExtraText) return nullptr;
  const std::string_view a_member = RangePremiseText(*a.ptData);
  const std::string_view b_member = RangePremiseText(*b.ptData);
  const bool both = !a_member.empty() && !b_member.empty();
  if (both ? a_member != b_member : a_member.empty() && b_member.empty()) return nullptr;
  // A chosen member is preferred to an entry without one, whatever their scores. The scores decide
  // only between two members with the same text, and a tie keeps the first.
  const bool first = both ? a.wScore >= b.wScore : !a_member.empty();
  UFMatch &winner = first ? a : b, &loser = first ? b : a;
  // If the winner does not say all that the loser does, both stay; it is not tried the other way
  // round.
  return SaysAllOf(*winner.ptData, *loser.ptData) ? &winner : nullptr;
}

// A premise that is listed both by itself and below its range looks the same in both places.
void AlignChildren(UFPicklist& list) {
  for (const auto& head : list.entries) {
    for (auto& child : head->children.entries) {
      if (!head->heads_group || !child->children.entries.empty()) continue;
      // It does not matter which of the two would survive, only that they agree. The head itself
      // is passed over, since it stands for the group and not for the same premise.
      const auto same = std::ranges::find_if(
          list.entries, [&](const auto& held) { return held != head && Survivor(*held, *child); });
      if (same == list.entries.end()) continue;
      child = CopyEntry(**same);
      child->ptHead = &head->children;
    }
  }
}

// Of sorted neighbours of which one is a chosen member of a range and says all that the other does,
// that one stays and keeps the other as its duplicate.
void MergeRangeDuplicates(const ListContext& context, UFPicklist& list) {
  Entries& entries = list.entries;
  const size_t held = entries.size();
  // Three entries for one number in a row end as one: the second and third are both compared with
  // the survivor, which is kept at last.
  for (size_t next = 1, last = 0; next < held; ++next) {
    UFMatch* survivor = Survivor(*entries[last], *entries[next]);
    if (survivor == nullptr) {
      last = next;
      continue;
    }
    if (survivor == entries[next].get()) std::swap(entries[last], entries[next]);
    // The survivor takes over what it needs from the other before the slot is emptied, so these
    // two steps cannot change places.
    KeepMergedDuplicate(*survivor, *entries[next]);
    entries[next].reset();
  }
  std::erase(entries, nullptr);
  RecountMatches(list, held);
  if (context.premise_under_unexpandable_range) AlignChildren(list);
}

}  // namespace

std::string_view SortedPart(const settings::PickListRecord& settings, const DDFElementCode& element,
                            std::string_view text) {
  // The result is a view into the caller's text, which must outlive it. Only the first name
  // counts, and of that at most 1000 characters.
  text = FirstName(text).substr(0, kLongestSortedText);
  // The first rule that agrees with the element is used and later ones are not tried.
  const auto rule = std::ranges::find_if(settings.cursorRules, [&](const auto& candidate) {
    return kernel::ElementsAgree(candidate.element, element);
  });
  if (rule == settings.cursorRules.end()) return text;
  // Each step works on what the one before has left. Past one word, "Rue de la Paix" is "de la
  // Paix", and a step to a capital then leaves "Paix". No step goes beyond the end, so the cut
  // stays in range.
  for (CursorStep step : rule->steps) text.remove_prefix(EndOfStep(settings, step, text));
  return text;
}

void SortPicklist(const ListContext& context, UFPicklist& list, SortOptions options) {
  if (list.entries.size() > 1) SortEntries(context, list, options.second_pass);
  // Duplicates are found only side by side, so the sort must come first. Where ranges are expanded
  // nothing is merged.
  if (options.merge && !context.expand_ranges) MergeRangeDuplicates(context, list);
}

}  // namespace framework

// Gives a negative number when the first text comes first. Postcodes are compared as a whole,
// other texts word by word, so that Flat 2 comes before Flat 10.
int CompareTags(const KXLocale* locale, std::string_view a, std::string_view b, uint16_t object) {
  using namespace framework;
  if (a == b) return 0;
  a = datafiles::FirstName(a);
  b = datafiles::FirstName(b);
  if (object == datafiles::kPostcode) {
    std::string first(a), second(b);
    // Makes AB1-3HJ and AB1 3HJ equal.
    std::ranges::replace_if(first, IsBlankInOrder, ' ');
    std::ranges::replace_if(second, IsBlankInOrder, ' ');
    return KXLocaleCompare(locale, kBaseLetters, first.c_str(), second.c_str());
  }
  for (;;) {
    const std::string first = TakeSortWord(a), second = TakeSortWord(b);
    // A text that runs out of words first comes first, as Mill does before Mill Lane. If both end
    // together the result is 0, even for texts that differ in signs. Each round takes a word from
    // both, so the loop ends.
    if (first.empty() || second.empty()) return !first.empty() - !second.empty();
    if (const int order = CompareSortWords(locale, first, second); order != 0) return order;
  }
}
