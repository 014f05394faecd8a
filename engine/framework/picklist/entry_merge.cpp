/*
 * Finds entries of a list that say the same, keeps one of them and lowers the count of matches.
 * MergeRangeDuplicates judges neighbours through Survivor and therefore needs a sorted list.
 * MergeEqualAddresses compares all address entries by a key of their texts, so the order matters
 * only for which one stays. Both note the size of the list before they remove anything, because
 * RecountMatches needs it.
 */
#include "engine/framework/picklist/entry_merge.h"

#include <algorithm>
#include <unordered_map>

#include "engine/datafiles/records/dump.h"
#include "engine/datafiles/records/range.h"
#include "engine/datafiles/records/walks.h"
#include "kernel/text/characters.h"
#include "kernel/text/text.h"

namespace framework {
namespace {

using namespace datafiles;

constexpr DDFElementCode kTitle{kName, 1, 2};
constexpr DDFElementCode kPeriod{kName, 1, 3};  // "199806-201203"
// The end month begins at 7, behind six digits and the hyphen, and a whole period takes 13
// characters.
constexpr size_t kMonthLength = 6, kPeriodEnd = 7, kPeriodLength = kPeriodEnd + kMonthLength;

// --- Members of ranges

bool SaysAllOf(const LL2Data& member, const LL2Data& other) {
  // The test goes one way: each text of the other must stand in the member under the same element,
  // while the member may say more.
  if (!HasPremiseLevel(other)) return false;
  // Where the other has an open run, equal texts are not enough and the greatest positions must
  // agree too.
  if (OpenRun(other) != nullptr && GreatestPosition(other) != GreatestPosition(member))
    return false;
  const LL2Data said = WithChosenMembers(member);
  const LL2Data wanted = WithChosenMembers(other);
  return !AnyText(wanted, [&](const DDFElementCode& element, std::string_view text) {
    const LL2Tag* own = LL2FindTag(said, element);
    return !text.empty() && (own == nullptr || own->sTagData != text);
  });
}

// The one of the two that makes the other superfluous, or null.
UFMatch* Survivor(UFMatch& a, UFMatch& b) {
  if (!IsAddressEntry(a) || !IsAddressEntry(b) || a.sExtraText != b.sExtraText) return nullptr;
  const std::string_view a_member = RangePremiseText(*a.ptData);
  const std::string_view b_member = RangePremiseText(*b.ptData);
  const bool both = !a_member.empty() && !b_member.empty();
  // Two members must have equal texts, and without any member there is nothing to decide. With
  // just one, its entry is the only candidate.
  if (both ? a_member != b_member : a_member.empty() && b_member.empty()) return nullptr;
  // Of scores 90 and 100 the 100 wins; equal scores favour the first.
  const bool first = both ? a.wScore >= b.wScore : !a_member.empty();
  UFMatch &winner = first ? a : b, &loser = first ? b : a;
  return SaysAllOf(*winner.ptData, *loser.ptData) ? &winner : nullptr;
}

// A premise that is listed both by itself and below its range looks the same in both places.
void AlignChildren(UFPicklist& list) {
  for (const auto& head : list.entries) {
    for (auto& child : head->children.entries) {
      // A child with entries below it is left alone, since the copy would replace these as well.
      if (!head->heads_group || !child->children.entries.empty()) continue;
      const auto same = std::ranges::find_if(
          list.entries, [&](const auto& held) { return held != head && Survivor(*held, *child); });
      if (same == list.entries.end()) continue;
      child = CopyEntry(**same);
      // The copy now stands in the list below this head, so it must point there.
      child->ptHead = &head->children;
    }
  }
}

// --- Equal texts

bool IsWomansTitle(std::string_view title) {
  return kernel::EqualNoCase(title, "Mrs") || kernel::EqualNoCase(title, "Ms") ||
         kernel::EqualNoCase(title, "Miss");
}

// Equal for addresses that are written alike.
std::string KeyOfTexts(const UFMatch& held) {
  // The types are taken in a fixed order, whatever order the address has them in. Objects of other
  // types do not keep two addresses apart.
  std::string key = held.sExtraText;
  for (uint16_t type :
       {kPremise, kRange, kOrganisation, kStreet, kPostcode, kPoBox, kPlace, kCountry, kName}) {
    const LL2Object* object = held.ptData->FindObject(type);
    if (object == nullptr) continue;
    for (const LL2Level& level : object->levels) AppendToKey(type, level, key);
  }
  return key;
}

void JoinPeriods(UFMatch& kept, const LL2Data& other) {
  LL2Tag* period = LL2FindTag(*kept.ptData, kPeriod);
  const std::string_view more = ElementName(other, kPeriod);
  // Without a whole period on both sides nothing is changed, not even the title.
  if (period == nullptr || period->sTagData.size() < kPeriodLength || more.size() < kPeriodLength) {
    return;
  }
  std::string& joined = period->sTagData;
  const std::string_view start = more.substr(0, kMonthLength);
  const std::string_view end = more.substr(kPeriodEnd, kMonthLength);
  // Months have the year first, so comparing them as text compares the dates. 199806-201203 and
  // 200501-201506 become 199806-201506, with the title of the second because it ends later.
  if (joined.compare(0, kMonthLength, start) > 0) joined.replace(0, kMonthLength, start);
  if (joined.compare(kPeriodEnd, kMonthLength, end) < 0) {
    joined.replace(kPeriodEnd, kMonthLength, end);
    if (LL2Tag* title = LL2FindTag(*kept.ptData, kTitle))
      title->sTagData = ElementName(other, kTitle);
  }
  ForgetText(kept);
}

}  // namespace

void AppendToKey(uint16_t object, const LL2Level& level, std::string& key) {
  // The line break and the zero bytes keep texts apart, so that 1 and 23 give another key than 12
  // and 3.
  key += {'\n', static_cast<char>(object), static_cast<char>(level.number)};
  for (const LL2Tag& tag : level.tags) {
    const DDFElementCode element{object, level.number, tag.number};
    // Entries that differ only in their periods must get the same key, or JoinPeriods would never
    // see them.
    if (element == kPeriod) continue;
    key += {'\0', static_cast<char>(tag.number)};
    if (element == kTitle && IsWomansTitle(tag.sTagData)) {
      key += "MS";
    } else {
      for (char c : tag.sTagData) key += kernel::ToUpper(c);
    }
  }
  for (const LL2RangeItem& run : level.range.items) key += DescribeRun(level.range, run);
}

void MergeRangeDuplicates(const ListContext& context, UFPicklist& list) {
  Entries& entries = list.entries;
  const size_t held = entries.size();
  // The index last stays on the survivor, so a third duplicate in a row is compared with it too.
  // Slots are only emptied here, because erasing at once would shift the indices.
  for (size_t next = 1, last = 0; next < held; ++next) {
    UFMatch* survivor = Survivor(*entries[last], *entries[next]);
    if (survivor == nullptr) {
      last = next;
      continue;
    }
    // This moves pointers and not entries, so survivor stays valid and the loser is now at next.
    if (survivor == entries[next].get()) std::swap(entries[last], entries[next]);
    KeepMergedDuplicate(*survivor, *entries[next]);
    entries[next].reset();
  }
  // AlignChildren looks into each entry, so the empty slots must be gone first.
  std::erase(entries, nullptr);
  RecountMatches(list, held);
  if (context.premise_under_unexpandable_range) AlignChildren(list);
}

void MergeEqualAddresses(UFPicklist& list) {
  const size_t held = list.entries.size();
  // The pointers stay good because an entry is given up only when its key is already known, and
  // the first one with a key never is.
  std::unordered_map<std::string, UFMatch*> firsts;
  TakeEntries(list, [&](UFMatch& later) {
    if (!IsAddressEntry(later)) return false;
    const auto [first, is_new] = firsts.try_emplace(KeyOfTexts(later), &later);
    if (is_new) return false;
    first->second->AddPositions(later.pdwDataObject);
    JoinPeriods(*first->second, *later.ptData);
    return true;
  });
  RecountMatches(list, held);
}

}  // namespace framework
