/*
 * Converts between the members of a run and their texts, and replaces a range level by the
 * elements of one member. A text goes through MemberOfText to an index, and an index through
 * MemberText, MemberEnding and FillTemplate back to a text. The count belongs to the range and not
 * to its items, so one index picks the matching member of each parallel run. A choice is kept as
 * text in psMatch and is worked out anew whenever it is needed; kNoMember means that there is
 * none.
 */
#include "engine/datafiles/records/range.h"

#include <charconv>

#include "kernel/text/characters.h"
#include "kernel/text/scanning.h"

namespace datafiles {

namespace {

// Data from outside may hold a step of 0.
uint32_t Step(const LL2RangeItem& item) {
  // Negative steps become 1 as well, so callers may divide by the result.
  return item.dwStep > 0 ? static_cast<uint32_t>(item.dwStep) : 1;
}

// Skips to the first digit and reads up to the next other character, so "12-14" gives 12. False
// when there is no digit or the number does not fit 32 bits.
bool FirstNumber(std::string_view text, uint32_t* number) {
  auto start = std::ranges::find_if(text, kernel::IsDigit);
  const char* end = text.data() + text.size();
  return std::from_chars(text.data() + (start - text.begin()), end, *number).ec == std::errc();
}

bool FirstSingleLetter(std::string_view text, char* letter) {
  auto is_letter = [&](size_t i) { return i < text.size() && kernel::IsAnyLetter(text[i]); };
  for (size_t i = 0; i < text.size(); ++i) {
    // A neighbouring digit does no harm: "2A" gives A, while "Flat" has no letter that stands
    // alone.
    if (!is_letter(i) || is_letter(i + 1) || (i > 0 && is_letter(i - 1))) continue;
    *letter = kernel::FoldUpper(text[i]);
    return true;
  }
  return false;
}

}  // namespace

std::string MemberEnding(const LL2Range& range, const LL2RangeItem& item, uint32_t member) {
  // Member 0 is tested first, so a run of one member takes its ending from the start fields.
  const bool first = member == 0;
  if (!item.bIsNumeric || (!first && member + 1 != range.dwCount)) return {};
  const uint16_t numerator = first ? item.wStartNumerator : item.wEndNumerator;
  const uint16_t denominator = first ? item.wStartDenominator : item.wEndDenominator;
  std::string text;
  // A denominator of 0 means that this end has no fraction. The fraction comes before the suffix.
  if (denominator != 0 && (range.dwType & LL2Range::kHasFractions) != 0) {
    text = " " + std::to_string(numerator) + "/" + std::to_string(denominator);
  }
  if ((range.dwType & LL2Range::kHasSuffixes) != 0)
    text += first ? item.psStartSuffix : item.psEndSuffix;
  return text;
}

std::string FillTemplate(std::string_view pattern, std::string_view number) {
  // Without a mark the place is the end of the pattern, so the number is appended; an empty
  // pattern gives the bare number.
  size_t place = std::min(pattern.find(kMemberNumber), pattern.size());
  std::string text(pattern.substr(0, place));
  text.append(number);
  if (place < pattern.size()) text.append(pattern.substr(place + 1));
  return text;
}

MemberText::MemberText(const LL2RangeItem& item, uint32_t member) {
  // In 64 bits, since step times member can exceed 32. The largest sum has 19 digits, which fit
  // the buffer below.
  uint64_t offset = uint64_t{Step(item)} * member;
  if (!item.bIsNumeric) {
    text_[length_++] = static_cast<char>(item.dwNum + offset);
    return;
  }
  char digits[24];
  char* end = std::to_chars(digits, digits + sizeof(digits), item.dwNum + offset).ptr;
  auto count = static_cast<size_t>(end - digits);
  // Limited to the size of text_, because bySize may come from a damaged message. A number longer
  // than the width is kept whole.
  size_t width = std::min<size_t>(item.bySize, sizeof(text_));
  while (length_ + count < width) text_[length_++] = '0';
  length_ = static_cast<size_t>(std::copy(digits, end, text_ + length_) - text_);
}

DDFElementCode ElementOf(const LL2RangeItem& item) {
  // The first text alone decides here, whereas AddMemberElements makes an element for each of
  // them.
  uint16_t tag = item.ptTag.empty() ? 0 : item.ptTag.front().number;
  return {item.wObjType, item.wLevelNum, static_cast<uint16_t>(item.wTagNumber + tag)};
}

bool LiesWithinHouse(std::string_view number, std::string_view house) {
  constexpr size_t kMostDigits = 9;
  const size_t mark = house.find_first_of("-/");
  if (mark == house.npos) return false;
  uint32_t numbers[3] = {};  // the first of the house, the one asked for, the last
  const std::string_view texts[] = {house.substr(0, mark), number, house.substr(mark + 1)};
  for (size_t i = 0; i < std::size(texts); ++i) {
    // Nine digits at most always fit 32 bits, so the conversion cannot overflow.
    if (!kernel::AreDigits(texts[i]) || texts[i].size() > kMostDigits) return false;
    std::from_chars(texts[i].data(), texts[i].data() + texts[i].size(), numbers[i]);
  }
  const auto [first, asked, last] = numbers;
  // "20-24" differs by an even number and holds one side only, so 22 passes and 23 does not.
  // "20-25" holds both sides, and 23 passes. The end numbers themselves do not count as within.
  const bool has_one_side = (last - first) % 2 == 0;
  return first < asked && asked < last && (!has_one_side || (asked - first) % 2 == 0);
}

uint32_t MemberOfNumber(const LL2Range& range, const LL2RangeItem& item, uint32_t number) {
  // The first test must come first, or the unsigned difference would wrap.
  if (number < item.dwNum || (number - item.dwNum) % Step(item) != 0) return kNoMember;
  uint32_t member = (number - item.dwNum) / Step(item);
  // A count of 0 means a run without an end. With 2 to 20 in steps of 2, 12 is member 5, and 22
  // would be member 10 of 10 and is refused.
  return range.dwCount == 0 || member < range.dwCount ? member : kNoMember;
}

// Takes each greater length up to the 10 digits of a 32-bit number and looks for a member in the
// block of numbers that begin with the digits. The number must be the value of the digits, which
// must not be empty.
bool OthersBeginWith(const LL2Range& range, const LL2RangeItem& item, std::string_view digits,
                     uint64_t number) {
  uint64_t step = item.dwStep > 0 ? static_cast<uint64_t>(item.dwStep) : 1;
  uint64_t last = range.dwCount == 0 ? UINT32_MAX : item.dwNum + step * (range.dwCount - 1);
  uint64_t power = 10;
  for (size_t width = digits.size() + 1; width <= 10; ++width, power *= 10) {
    // Leading zeros fill members up to one width, and only there.
    if (width < item.bySize || (digits[0] == '0' && width != item.bySize)) continue;
    uint64_t low = number * power, high = low + power - 1;
    uint64_t from = std::max<uint64_t>(low, item.dwNum);
    // Rounds up to the next member. For "2" in 2 to 20 with step 2, the block is 20 to 29 and next
    // is 2 + (18 + 1) / 2 * 2 = 20, which is still a member.
    uint64_t next = item.dwNum + (from - item.dwNum + step - 1) / step * step;
    if (next <= std::min(high, last)) return true;
  }
  return false;
}

uint32_t MemberOfText(const LL2Range& range, const LL2RangeItem& item, std::string_view text) {
  if (item.bIsNumeric) {
    uint32_t number = 0;
    return FirstNumber(text, &number) ? MemberOfNumber(range, item, number) : kNoMember;
  }
  char letter = 0;
  if (!FirstSingleLetter(text, &letter)) return kNoMember;
  // Only start and step matter to MemberOfNumber. Both letters are folded to upper case and made
  // unsigned, so that a negative char does not become a huge number.
  LL2RangeItem upper;
  upper.dwStep = item.dwStep;
  upper.dwNum = static_cast<uint8_t>(kernel::FoldUpper(static_cast<char>(item.dwNum)));
  return MemberOfNumber(range, upper, static_cast<uint8_t>(letter));
}

uint32_t ChosenMember(const LL2Range& range) {
  uint32_t chosen = kNoMember;
  for (const LL2RangeItem& item : range.items) {
    uint32_t member = item.psMatch.empty() ? kNoMember : MemberOfText(range, item, item.psMatch);
    // The last item with a valid choice wins; a psMatch that names no member leaves an earlier
    // result alone.
    if (member != kNoMember) chosen = member;
  }
  return chosen;
}

void ChooseMember(LL2Range& range, uint32_t member) {
  for (LL2RangeItem& item : range.items) {
    // The bare number is enough, since MemberOfText finds a member without the texts around it.
    // Existing choices stay.
    if (item.psMatch.empty()) item.psMatch = MemberText(item, member).View();
  }
}

uint32_t MemberMeant(const LL2Data& data, const LL2Level& range) {
  for (const LL2Object& object : data.objects) {
    for (const LL2Level& level : object.levels) {
      // The link is the range's position, so a level that was merged with another range does not
      // count.
      const bool stands_for_it = StandsForMember(level) && level.dwMergedDplPos == range.dwPos;
      if (stands_for_it) return level.dwMergedRangeOffset;
    }
  }
  return ChosenMember(range.range);
}

std::span<const uint8_t> MemberAncillary(const LL2Level& level, uint32_t member) {
  uint32_t count = level.range.dwCount;
  // Also keeps a count of 0 away from the division, and turns kNoMember into an empty result.
  if (member >= count) return {};
  // Equal shares: six bytes for three members give member 1 the bytes 2 and 3. The span points
  // into the level and lasts no longer than its bytes.
  size_t size = level.ancillary.size() / count;
  return std::span(level.ancillary).subspan(member * size, size);
}

bool InRange(const LL2Range& range, std::string_view text, const DDFElementCode& filter) {
  return std::ranges::any_of(range.items, [&](const LL2RangeItem& item) {
    return kernel::ElementsAgree(filter, {item.wObjType, item.wLevelNum}) &&
           MemberOfText(range, item, text) != kNoMember;
  });
}

bool InRange(const LL2Range& range, const LL2Data& data, const DDFElementCode& filter) {
  for (const LL2RangeItem& item : range.items) {
    if (!kernel::ElementsAgree(filter, {item.wObjType, item.wLevelNum})) continue;
    const LL2Level* level = data.FindLevel(item.wObjType, item.wLevelNum);
    if (level == nullptr) continue;
    for (const LL2Tag& tag : level->tags) {
      if (MemberOfText(range, item, tag.sTagData) != kNoMember) return true;
    }
  }
  return false;
}

// The level must not be one of the record's own, because adding elements can move its entries
// while the level is still read.
void AddMemberElements(LL2Data& data, const LL2Level& level, uint32_t member,
                       const MemberTextOf& text_of) {
  for (const LL2RangeItem& run : level.range.items) {
    auto add = [&](uint16_t tag, std::string_view pattern) {
      const DDFElementCode code{run.wObjType, run.wLevelNum,
                                static_cast<uint16_t>(run.wTagNumber + tag)};
      UFSetLevelData(LL2AddAddressElement(data, 0, code, text_of(run, pattern)), level,
                     MemberAncillary(level, member));
    };
    if (run.ptTag.empty()) add(0, {});
    for (const LL2Tag& tag : run.ptTag) add(tag.number, tag.sTagData);
  }
}

void ExpandRange(LL2Data& data, const LL2RangeItem& chosen) {
  LL2Object* ranges = data.FindObject(kRange);
  if (ranges == nullptr) return;
  // Start and count are not compared, as the item may come from another record. A run of the same
  // kind that lacks the member is passed over for the next level.
  auto same_run = [&](const LL2RangeItem& item) {
    return item.wObjType == chosen.wObjType && item.wLevelNum == chosen.wLevelNum &&
           item.wTagNumber == chosen.wTagNumber && item.bIsNumeric == chosen.bIsNumeric;
  };
  for (LL2Level& candidate : ranges->levels) {
    const LL2Range& range = candidate.range;
    auto item = std::ranges::find_if(range.items, same_run);
    if (item == range.items.end()) continue;
    uint32_t member = MemberOfText(range, *item, chosen.psMatch);
    if (member == kNoMember) continue;

    // Taken out first, since the elements are added to the same record. From here on candidate,
    // range and item must not be used.
    LL2Level level = std::move(candidate);
    ranges->levels.Remove(&candidate);
    if (ranges->levels.empty()) data.objects.Remove(ranges);
    AddMemberElements(data, level, member, [&](const LL2RangeItem& run, std::string_view pattern) {
      return FillTemplate(pattern, std::string(MemberText(run, member).View()) +
                                       MemberEnding(level.range, run, member));
    });
    SortByDepth(data);
    // The list has changed under the loop, so it must not go on.
    return;
  }
}

LL2Data WithChosenMembers(const LL2Data& data) {
  LL2Data address = data;
  const LL2Object* ranges = data.FindObject(kRange);
  if (ranges == nullptr) return address;
  // Walks the original while the copy changes. One chosen item per level is enough, because
  // ExpandRange replaces all runs of the level.
  for (const LL2Level& level : ranges->levels) {
    auto chosen = std::ranges::find_if(
        level.range.items, [](const LL2RangeItem& item) { return !item.psMatch.empty(); });
    if (chosen != level.range.items.end()) ExpandRange(address, *chosen);
  }
  // Removes the levels that are left, also those whose psMatch names no member.
  if (LL2Object* open = address.FindObject(kRange)) address.objects.Remove(open);
  return address;
}

}  // namespace datafiles
