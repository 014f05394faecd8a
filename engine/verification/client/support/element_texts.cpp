/*
 * Reads and writes the texts of a record's elements, which stand either in tags or in the runs of
 * a range. Reading prefers a tag and turns to a run only when there is none, while the writers,
 * when asked to look at ranges, prefer the run. A tag holds several names one after another with
 * separators between them, and a name may be split further into sub-items, so each read first
 * picks a name and then a part of it. The remaining functions walk the levels of a record for
 * their extras, depth and positions, or choose one member of a range.
 */
#include "engine/verification/client/support/element_texts.h"

#include <algorithm>

#include "engine/datafiles/records/range.h"
#include "engine/datafiles/records/walks.h"
#include "engine/tokeniser/token_flags.h"
#include "kernel/error.h"
#include "kernel/text/characters.h"
#include "kernel/text/text.h"

using datafiles::kNextItem;

namespace {

constexpr uint16_t kSubItems = 5;

// From the start of one name to the end of the text; empty when there are fewer names.
std::string_view FromName(std::string_view text, uint16_t number, bool group_start) {
  // `start` stays at the beginning of a name and `group` at the beginning of that name's group.
  // With A and B in one group and C and D in the next, number 3 stops at D, while `group_start`
  // goes back to C.
  size_t start = 0, group = 0;
  for (; number > 0; --number) {
    start += datafiles::FirstName(text.substr(start)).size();
    // The last name has no separator behind it, so reaching the end here means that too few names
    // exist; it also keeps the index below in range.
    if (start == text.size()) return {};
    if (text[start++] == datafiles::kNextGroup) group = start;
  }
  return text.substr(group_start ? group : start);
}

// Settles the number of the name first, then cuts that name out. The tests run in order:
// kSecondName overrides kOfficial, and kOnlyAlias looks at the number that results, so together
// with kOfficial alone it gives false. For a whole name, one that is not there still gives true
// with an empty text.
bool TagText(const LL2Tag& tag, uint16_t item, uint32_t choice, std::string& text) {
  if ((choice & TextChoice::kRaw) != 0) {
    text = tag.sTagData;
    return true;
  }
  uint16_t number = tag.wMatchNum == datafiles::kUnmatched ? 0 : tag.wMatchNum;
  if ((choice & (TextChoice::kOfficial | TextChoice::kFirstName)) != 0) number = 0;
  if ((choice & TextChoice::kSecondName) != 0) number = 1;
  if ((choice & TextChoice::kOnlyAlias) != 0 && number == 0) return false;

  const std::string_view name =
      datafiles::FirstName(FromName(tag.sTagData, number, (choice & TextChoice::kGroupStart) != 0));
  if (item < kSubItems) {
    return SLHCopyTextWord(name, item, text) || (choice & TextChoice::kExists) != 0;
  }
  text = name;
  if ((choice & TextChoice::kKeepItems) == 0) std::ranges::replace(text, kNextItem, ' ');
  return true;
}

// Premises and boxes are written "A-12", "A12" and "12A", but "Flat A" and "2 12".
bool JoinsWithoutBlank(uint16_t object, char last, char first) {
  if (object != datafiles::kPremise && object != datafiles::kPoBox) return false;
  // So "A" before "12" joins, and so does "12" before "A", but "2" before "12" keeps its blank, or
  // the two numbers would read as 212.
  return last == '-' || (kernel::IsAnyLetter(last) && kernel::IsDigit(first)) ||
         (kernel::IsDigit(last) && kernel::IsAnyLetter(first));
}

// Takes the first name of the run's template and fills in the chosen member, psMatch. Of the
// choices only kExists and kKeepItems have an effect here; those that pick a name do not.
bool RunText(const LL2RangeItem& run, uint16_t item, uint32_t choice, std::string& text) {
  const std::string_view words = datafiles::FirstName(datafiles::TemplateOf(run));
  if (item < kSubItems) {
    return SLHCopyTextWord(datafiles::FillTemplate(words, run.psMatch), item, text) ||
           (choice & TextChoice::kExists) != 0;
  }

  // Words that do not say where the number goes stand before it.
  const bool needs_blank = !words.empty() && !run.psMatch.empty() && words.back() != kNextItem &&
                           words.back() != ' ' &&
                           words.find(datafiles::kMemberNumber) == std::string_view::npos &&
                           !JoinsWithoutBlank(run.wObjType, words.back(), run.psMatch.front());
  // The tests for empty words and an empty member stand first above because back() and front()
  // need a character. "Flat" with member "2" is filled with " 2" unless the object type lets them
  // join.
  text = datafiles::FillTemplate(words, needs_blank ? " " + run.psMatch : run.psMatch);
  if ((choice & TextChoice::kKeepItems) == 0) {
    // A separator at either end turns into a blank too, hence the trim.
    std::ranges::replace(text, kNextItem, ' ');
    text = std::string(kernel::Trim(text));
  }
  return true;
}

}  // namespace

// A tag that is found decides the result alone: if it refuses, as with kOnlyAlias on a first name,
// the runs are not tried.
bool SLHGetElementText(const LL2Data& data, const DDFElementCode& code, std::string& text,
                       uint32_t choice) {
  text.clear();
  if (const LL2Tag* tag = LL2FindTag(data, code)) return TagText(*tag, code.item, choice, text);
  const LL2RangeItem* run = datafiles::RunOf(data, code);
  return run != nullptr && RunText(*run, code.item, choice, text);
}

bool SLHCopyTextWord(std::string_view text, uint16_t item, std::string& word) {
  const std::string_view name = datafiles::FirstName(text);
  // Sub-items count from 0 and n separators make n + 1 of them: with two separators items 0 to 2
  // exist and item 3 gives false. Item 0 exists even in an empty text.
  const bool exists = std::ranges::count(name, kNextItem) >= item;
  word = datafiles::SubItem(name, item);
  return exists;
}

// A run can be there without a tag of its own. It then counts as present, though null comes back
// unless `create` is set.
LL2Tag* SLHFindOrAddTag(LL2Data& data, bool ranges, const DDFElementCode& code, bool create,
                        bool* present) {
  LL2RangeItem* run = ranges ? datafiles::RunOf(data, code) : nullptr;
  LL2Tag* tag = run == nullptr       ? LL2FindTag(data, code)
                : run->ptTag.empty() ? nullptr
                                     : &run->ptTag.front();
  // Set before anything is added, so it tells how the record stood at the call.
  if (present != nullptr) *present = tag != nullptr || run != nullptr;
  if (tag != nullptr || !create) return tag;

  if (run != nullptr) {
    KXAllocating what("Couldn't add tag to range");
    return &run->ptTag.Add();
  }
  KXAllocating what("Couldn't add tag");
  const datafiles::ElementSlot slot = UFFindOrAddElementSlot(data, code);
  // The slot may already bring a new tag with it; adding another would leave that one unused.
  tag = slot.new_tag != nullptr ? slot.new_tag : &slot.level->tags.Add();
  tag->number = code.tag;
  // 0 is the first name, which SLHGetElementText then gives by default.
  tag->wMatchNum = 0;
  return tag;
}

void SLHAddElementText(LL2Data& data, bool ranges, const DDFElementCode& code,
                       std::string_view text) {
  KXAllocating what("Couldn't add tag data into data structure");
  std::string copy(text);  // the text may stand in this very record
  if (LL2RangeItem* run = ranges ? datafiles::RunOf(data, code) : nullptr) {
    run->psMatch = std::move(copy);
  } else {
    // No run was found or wanted at this point, so the tag is looked up with false.
    SLHAddTag(data, false, code).sTagData = std::move(copy);
  }
}

// Each text goes into a tag of the target, even where the target has a run for that element, and
// it replaces the text found there.
void SLHCopyElements(LL2Data& target, const LL2Data& source, const DDFElementCode& code) {
  datafiles::ForEachText(source, [&](const DDFElementCode& element, std::string_view text) {
    if (kernel::ElementsAgree(element, code)) SLHAddElementText(target, false, element, text);
  });
}

void SLHClearAllLevelExtras(LL2Data& data) {
  datafiles::ForEachLevel(data, [](uint16_t, LL2Level& level) { SLHClearLevelExtra(level); });
}

bool SLHDeepestObjectIs(const LL2Data& data, uint16_t type) {
  const auto is_own = [&](uint16_t object, const LL2Level&) { return object == type; };
  const auto is_any = [](uint16_t, const LL2Level&) { return true; };
  const LL2Level* deepest = datafiles::DeepestLevel(data, is_own);
  // The deepest level of this type must be the very same level as the deepest of all. The null
  // test matters for a record without levels, where two nulls would compare equal.
  return deepest != nullptr && deepest == datafiles::DeepestLevel(data, is_any);
}

uint32_t SLHCollectPositions(const LL2Data& data, std::vector<uint32_t>& positions) {
  constexpr uint16_t kPlusFourLevel = 1;
  uint32_t plus_four = 0;
  positions.clear();
  datafiles::ForEachLevel(data, [&](uint16_t object, const LL2Level& level) {
    // 0 means that a level has no position, so it is left out.
    if (level.dwPos != 0) positions.push_back(level.dwPos);
    if (object == datafiles::kPostcode && level.number == kPlusFourLevel) plus_four = level.dwPos;
  });
  // The walk need not follow the positions, so they are sorted afterwards; equal ones all stay.
  std::ranges::sort(positions);
  return plus_four;
}

void SLHRangeMemberText(LL2Data& data, uint32_t member) {
  LL2Range* range = LL2GetRangeOfData(data);
  if (range == nullptr || range->empty()) return;
  LL2RangeItem& run = range->items.front();
  run.psMatch = datafiles::MemberText(run, member).View();

  if ((range->dwType & LL2Range::kHasFractions) != 0) {
    // The start fraction goes to the first member and the end fraction to the last, and a
    // denominator of 0 means none. Starting at 10 with 1 and 2 as its fraction, member 0 reads "10
    // 1/2". A range with one member takes the start fraction if it has both.
    if (member == 0 && run.wStartDenominator != 0) {
      run.psMatch += kernel::Format(" %d/%d", run.wStartNumerator, run.wStartDenominator);
    } else if (member + 1 == range->dwCount && run.wEndDenominator != 0) {
      run.psMatch += kernel::Format(" %d/%d", run.wEndNumerator, run.wEndDenominator);
    }
  }
  if ((range->dwType & LL2Range::kHasSuffixes) != 0 && member == 0) {
    run.psMatch += run.psStartSuffix;
  }
}

size_t SLHEditDistanceEx(std::string_view a, std::string_view b, bool keep_case) {
  // Without `keep_case` both sides are raised to capitals, so that "Mill" and "MILL" are at
  // distance 0.
  return keep_case ? SLHEditDistance(a, b) : SLHEditDistance(kernel::Upper(a), kernel::Upper(b));
}
