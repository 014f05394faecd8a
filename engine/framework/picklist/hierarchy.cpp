// The hierarchical form of a list: matches that are equal down to the first premise level below
// the step become one entry with what they have in common. "Rose House" heads "Rose House",
// "1 Rose House" and "Garden Flat, Rose House". Groups stand in the order of their first members.
#include <algorithm>
#include <unordered_map>

#include "engine/datafiles/records/range.h"
#include "engine/datafiles/records/walks.h"
#include "engine/framework/picklist/entry_order.h"
#include "engine/framework/picklist/grouping.h"
#include "kernel/error.h"
#include "kernel/logs/log.h"
#include "kernel/program/start.h"
#include "kernel/text/text.h"

namespace framework {
namespace {

using namespace datafiles;

constexpr uint16_t kGroupTraceLevel = 3;

// Owns its matches from the moment TakeGroups moves them out of the list until EntryOfGroup hands
// them on. A match without a grouping level stands alone in its group, with no position and with
// kAnyElement as the level.
struct MatchGroup {
  Entries matches;
  std::vector<uint32_t> positions;  // of the premise level in each match
  uint16_t premise_level = kAnyElement;
};

template <typename... Values>
void TraceGroups(const char* format, Values... values) {
  // Tested before the text is formatted, so that a lower trace level does not pay for it.
  if (AppTraceLevel() < kGroupTraceLevel) return;
  if constexpr (sizeof...(values) == 0) {
    KXLogWrite(format);
  } else {
    KXLogWrite(kernel::Format(format, values...).c_str());
  }
}

// No address counts as no levels, so without a step whatever an address has is new.
size_t LevelsOf(const LL2Data* address, uint16_t type) {
  const LL2Object* object = address != nullptr ? address->FindObject(type) : nullptr;
  return object != nullptr ? object->levels.size() : 0;
}

// The uppermost level that tells the address from its neighbours and is not known already.
UFLevelEntry GroupingLevel(const LL2Data& address, const LL2Data* from) {
  // The order decides: an address with both a new premise level and an organisation is grouped by
  // the premise, and the organisation counts when neither of the types before it has anything new.
  for (uint16_t type : {kPoBox, kPremise, kOrganisation}) {
    const LL2Object* object = address.FindObject(type);
    if (object == nullptr || object->levels.size() <= LevelsOf(from, type)) continue;
    const LL2Object* known = from != nullptr ? from->FindObject(type) : nullptr;
    const LL2Level* uppermost = nullptr;
    for (const LL2Level& level : object->levels) {
      // Levels are known by their number, not by their text. If the step has level 1 and the
      // address has 1, 2 and 3, then 1 is passed over and 2 is returned, the lowest number being
      // the uppermost level.
      if (known != nullptr && known->FindLevel(level.number) != nullptr) continue;
      if (uppermost == nullptr || level.number < uppermost->number) uppermost = &level;
    }
    if (uppermost != nullptr) return {type, uppermost};
  }
  return {};
}

// Equal for addresses in the same street of the same place.
std::string KeyOfStreet(const LL2Data& address) {
  std::string key;
  ForEachLevel(address, [&](uint16_t object, const LL2Level& level) {
    // Other objects, such as the postcode, stay out of the key and so do not part the matches of a
    // street. Without the street and the place, houses of the same name in different streets would
    // fall into one group.
    if (object == kPlace || object == kStreet) AppendToKey(object, level, key);
  });
  return key;
}

// Leaves the list empty; the caller has to put entries for the groups back.
std::vector<MatchGroup> TakeGroups(UFPicklist& list, const LL2Data* from) {
  KXAllocating what("allocating groups");
  std::vector<MatchGroup> groups;
  std::unordered_map<std::string, size_t> numbers;
  for (std::unique_ptr<UFMatch>& held : std::exchange(list.entries, {})) {
    // An entry that is no address gets empty data, hence no grouping level and a group of its own.
    const LL2Data address = IsAddressEntry(*held) ? WithChosenMembers(*held->ptData) : LL2Data();
    const UFLevelEntry own = GroupingLevel(address, from);
    // Starts as the number of a group that is yet to be made. A new key keeps it, while a known
    // key brings back the earlier one: with two groups there, number is 2, and a key first seen in
    // group 0 turns it into 0, so no group is added.
    size_t number = groups.size();
    if (own.level != nullptr) {
      // The extra text is part of the key, so matches that differ in it stay apart even in the
      // same building.
      std::string key = held->sExtraText + KeyOfStreet(address);
      AppendToKey(own.object, *own.level, key);
      number = numbers.try_emplace(std::move(key), number).first->second;
    }
    if (number == groups.size()) groups.emplace_back();
    groups[number].matches.push_back(std::move(held));
    if (own.level == nullptr) continue;
    // The level belongs to the local copy of the address, so it can still be read after the entry
    // has been moved away.
    groups[number].positions.push_back(own.level->dwPos);
    groups[number].premise_level = own.level->number;
  }
  return groups;
}

// The elements that all matches have with the same text, down to the group's premise level.
LL2Data BuildCommonData(const ListContext& context, const MatchGroup& group) {
  TraceGroups("\n---- BuildCommonData ---- PREMISELEVEL : %d", group.premise_level);
  // Starts from the first match and loses whatever another match lacks or has differently, so the
  // spelling that remains is the first one's. The matches must have data, which holds for groups
  // of several, as entries without an address get no key.
  LL2Data common = WithChosenMembers(*group.matches.front()->ptData);
  for (size_t i = 0; i < group.matches.size(); ++i) {
    TraceGroups("\n-- Group match %lu : children : %lu --\n", i,
                group.matches[i]->children.entries.size());
    const LL2Data other = WithChosenMembers(*group.matches[i]->ptData);
    ForEachLevel(common, [&](uint16_t object, LL2Level& level) {
      level.tags.RemoveIf([&](const LL2Tag& tag) {
        const LL2Tag* same = LL2FindTag(other, {object, level.number, tag.number});
        return same == nullptr ||
               CompareTags(context.locale, tag.sTagData, same->sTagData, object) != 0;
      });
    });
  }
  for (LL2Object& object : common.objects) {
    object.levels.RemoveIf([&](const LL2Level& level) {
      // Premise levels below the grouping level go even if the matches agree on them. With a
      // premise level of 1, a flat at level 2 that they share is left to the entries below the
      // head.
      return level.tags.empty() || (object.type == kPremise && level.number > group.premise_level);
    });
  }
  // Comes after the levels are removed, since it is this that leaves objects empty.
  common.objects.RemoveIf([](const LL2Object& object) { return object.levels.empty(); });
  return common;
}

std::unique_ptr<UFMatch> EntryOfGroup(const ListContext& context, MatchGroup& group) {
  // A lone match goes back as it was, with its own data and without a head above it.
  if (group.matches.size() == 1) return std::move(group.matches.front());
  KXAllocating what("allocating children");
  auto head = std::make_unique<UFMatch>();
  head->ptData = std::make_unique<LL2Data>(BuildCommonData(context, group));
  head->sExtraText = group.matches.front()->sExtraText;
  // These are the positions of the premise level, one from each match, so the head stands for the
  // building and not for the addresses in it.
  head->AddPositions(group.positions);
  for (std::unique_ptr<UFMatch>& match : group.matches) {
    // The two scores are raised separately and may come from different matches. They are read
    // before Adopt, which takes the match over.
    head->wScore = std::max(head->wScore, match->wScore);
    head->wUnadjustedScore = std::max(head->wUnadjustedScore, match->wUnadjustedScore);
    Adopt(*head, std::move(match));
  }
  return head;
}

// Lists the premises that lie in a range below it. Those that a text has found stay in sight too.
void FitIntoRanges(UFPicklist& list) {
  const bool add_to_both = !list.sSearch.empty();
  const char* both = add_to_both ? "TRUE" : "FALSE";
  std::vector<UFMatch*> ranges;
  // The pointers stay good while entries are taken out below: the entries are held by pointer, and
  // one with an open run is not taken.
  for (const auto& held : list.entries) {
    if (IsAddressEntry(*held) && OpenRun(*held->ptData) != nullptr) ranges.push_back(held.get());
  }
  TakeEntries(list, [&](const UFMatch& held) {
    if (!IsAddressEntry(held) || OpenRun(*held.ptData) != nullptr || ChosenRun(*held.ptData))
      return false;
    // The first range that fits gets the premise. The street is compared too, because a number 7
    // also lies in the 1 ... 15 of another street.
    const auto around = std::ranges::find_if(ranges, [&](const UFMatch* range) {
      return InRange(*LL2GetRangeOfData(*range->ptData), *held.ptData, {kPremise}) &&
             KeyOfStreet(*range->ptData) == KeyOfStreet(*held.ptData);
    });
    if (around == ranges.end()) {
      TraceGroups("\nGroup data does not fit any range [AddToBoth=%s]", both);
      return false;
    }
    TraceGroups("\nMatched to range [AddToBoth=%s]", both);
    // A copy goes below the range together with its children, as the entry itself may have to stay
    // in the list. The range can then be selected, having something below it.
    Adopt(**around, CopyEntry(held, Children::kCopy));
    (*around)->dwFlags &= ~(entry::kCantSelect | entry::kBottom);
    return !add_to_both;
  });
}

// Below a range the range itself stays on offer, for the members that have no entry.
void AddRangeSteppedInto(UFPicklist& list) {
  const UFMatch* from = list.ptStepFrom;
  constexpr uint32_t kLooks = entry::kRange | entry::kBottom | entry::kCantSelect;
  // Goes on only for an entry that is marked as a range and has neither of the other two flags.
  if (from == nullptr || (from->dwFlags & kLooks) != entry::kRange) return;
  if (std::ranges::count(list.entries, from->KeyPosition(), &UFMatch::KeyPosition) != 0) return;
  UFMatch& range = list.Add(CopyEntry(*from));
  range.dwFlags |= entry::kCantSelect;
  ForgetText(range);
}

// --- The log, for developers who follow the grouping.

constexpr uint32_t kGroupingLogTag = 4301;
constexpr uint16_t kReservedPlace = 8, kOtherReservedPlace = 10;  // they stand beside the country
constexpr uint16_t kAbovePremises[] = {kStreet, kPlace, kCountry, kReservedPlace,
                                       kOtherReservedPlace};

void LogRun(const LL2Level& level, const LL2RangeItem& run) {
  auto fraction = [&](const char* format, uint16_t numerator, uint16_t denominator) {
    const bool shown = (level.range.dwType & LL2Range::kHasFractions) != 0 && denominator != 0;
    return shown ? kernel::Format(format, numerator, denominator) : std::string();
  };
  const std::string first(MemberText(run, 0).View());
  // Members are counted from 0, so the last of ten has the number 9.
  const std::string last(MemberText(run, level.range.dwCount - 1).View());
  std::string line = kernel::Format("%09u Range:", level.dwPos);
  if (!run.ptTag.empty()) line += " " + run.ptTag.front().sTagData + ",";
  if (!run.bIsNumeric)
    return KXComponentLog(kGroupingLogTag, (line + " " + first + " - " + last).c_str());
  line += " " + first + " " + fraction("%d/%d", run.wStartNumerator, run.wStartDenominator);
  line += " - " + last + fraction(" %d/%d", run.wEndNumerator, run.wEndDenominator);
  KXLogMessage(line.c_str());
}

// The deepest level first; without street, places and country.
void LogElements(const LL2Data& address) {
  std::vector<UFLevelEntry> levels;
  ForEachLevel(address, [&](uint16_t object, const LL2Level& level) {
    const bool is_above = std::ranges::count(kAbovePremises, object) > 0;
    if (level.dwPos != 0 && !is_above) levels.push_back({object, &level});
  });
  // Sorts by position from high to low: 12, 30 and 21 come out as 30, 21 and 12. Levels with equal
  // positions keep the order of the walk.
  std::ranges::stable_sort(levels, std::greater(),
                           [](const UFLevelEntry& one) { return one.level->dwPos; });

  for (const auto& [object, level] : levels) {
    if (object == kPlaceholder) {
      KXComponentLog(kGroupingLogTag,
                     kernel::Format("%09u       <NULL OBJECT>", level->dwPos).c_str());
    }
    for (const LL2Tag& tag : level->tags) {
      KXComponentLog(kGroupingLogTag,
                     kernel::Format("%09u %1d %1d %1d <%s>", level->dwPos, object, level->number,
                                    tag.number, kernel::Printable(tag.sTagData).c_str())
                         .c_str());
    }
    for (const LL2RangeItem& run : level->range.items) LogRun(*level, run);
  }
}

void DumpGroups(const std::vector<MatchGroup>& groups) {
  // LogElements and LogRun do not look at the trace level themselves, so this test is what keeps
  // them quiet.
  if (AppTraceLevel() < kGroupTraceLevel) return;
  TraceGroups("\n---- Func: CreateHierarchicalPicklist: Group dump [Begin] ----\n\n");
  for (size_t i = 0; i < groups.size(); ++i) {
    TraceGroups("\n#### Ouput group %lu #####\n\n", i);
    for (const auto& match : groups[i].matches) {
      if (match->ptData != nullptr) LogElements(*match->ptData);
    }
  }
  TraceGroups("\n---- Func-begin: CreateHierarchicalPicklist:Group dump [End] ----\n\n");
}

}  // namespace

void CreateHierarchicalPicklist(const ListContext& context, UFPicklist& list) {
  const LL2Data* from = NearestStepFromAddress(list);
  std::vector<MatchGroup> groups = TakeGroups(list, from);
  // Has to come before the groups are made into entries, which moves the matches out of them.
  DumpGroups(groups);

  // Above the streets a step is to show all of a building, not only what was found of it.
  const bool above_streets =
      from == nullptr || (!HasStreet(*from) && LevelsOf(from, kPremise) == 0);
  for (MatchGroup& group : groups) {
    UFMatch& added = list.Add(EntryOfGroup(context, group));
    if (!above_streets) continue;
    // Applies to lone matches as well as to heads. Below a street the children stay, and the step
    // shows the matches that were grouped.
    added.children.Release();
    added.heads_group = false;
  }

  if (context.premise_under_unexpandable_range) {
    if (!list.bShowAll) FitIntoRanges(list);
    // Follows the fitting, or the range that was stepped into could itself be taken for one of the
    // list's ranges and draw the premises below it.
    AddRangeSteppedInto(list);
  }
  AddAddressSteppedInto(list);
}

}  // namespace framework
