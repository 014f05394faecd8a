// Runs of premises that stand in one level: the members' texts, which member a text means, and how
// a chosen member becomes ordinary elements. Members count from 0.
#pragma once

#include <functional>
#include <span>
#include <string_view>

#include "engine/datafiles/records/element_data.h"

namespace datafiles {

// Number or letter of a member, without the texts around it.
class MemberText {
 public:
  MemberText(const LL2RangeItem& item, uint32_t member);
  std::string_view View() const { return {text_, length_}; }

 private:
  char text_[32];
  size_t length_ = 0;
};

// What stands behind the number of a run's first or last member: the "A" of 2A, the " 1/2" of 9
// 1/2. Empty for the members between them.
std::string MemberEnding(const LL2Range& range, const LL2RangeItem& item, uint32_t member);
// A text of LL2RangeItem::ptTag with the number in its place.
std::string FillTemplate(std::string_view pattern, std::string_view number);
// The texts around a run's number, with kMemberNumber in its place; empty for a run without any.
inline std::string_view TemplateOf(const LL2RangeItem& item) {
  return item.ptTag.empty() ? std::string_view() : item.ptTag.front().sTagData;
}
// The element that the members of a run are.
DDFElementCode ElementOf(const LL2RangeItem& item);
// The first run of the record that stands for the element, or null.
template <typename Data>
auto* RunOf(Data& data, const DDFElementCode& code) {
  auto* range = LL2GetRangeOfData(data);
  decltype(range->items.begin()) found = nullptr;
  if (range == nullptr) return found;
  for (auto& run : range->items) {
    if (kernel::ElementsAgree(ElementOf(run), code)) return &run;
  }
  return found;
}

// Whether somebody with that number lives in the house "20-24": 22 does, and 23 across the street.
bool LiesWithinHouse(std::string_view number, std::string_view house);

// The member that a number means; kNoMember when the run leaves it out.
uint32_t MemberOfNumber(const LL2Range& range, const LL2RangeItem& item, uint32_t number);
// Whether members other than that number begin with its digits, as 20 and 200 do with "2".
bool OthersBeginWith(const LL2Range& range, const LL2RangeItem& item, std::string_view digits,
                     uint64_t number);
// The member that a text means by its first number, or in a run of letters by its first letter that
// stands alone.
uint32_t MemberOfText(const LL2Range& range, const LL2RangeItem& item, std::string_view text);

// The member chosen by psMatch in one of the items, or kNoMember.
uint32_t ChosenMember(const LL2Range& range);
// Chooses a member in every item that has no choice yet.
void ChooseMember(LL2Range& range, uint32_t member);

// Whether a level of an additional set spells out one member of a range of the base data.
inline bool StandsForMember(const LevelData& level) {
  return (level.wAdsFlags & kLevelMerged) != 0 && level.dwMergedRangeOffset != kNoMember;
}
// The member for which another level of the record stands, or else the chosen one, or kNoMember.
uint32_t MemberMeant(const LL2Data& data, const LL2Level& range);

// The ancillary bytes of one member of a range level.
std::span<const uint8_t> MemberAncillary(const LL2Level& level, uint32_t member);

// Whether the text, or a text of one of the record's elements that the range stands for, is a
// member. The filter limits the items of the range that are looked at.
bool InRange(const LL2Range& range, std::string_view text, const DDFElementCode& filter = {});
bool InRange(const LL2Range& range, const LL2Data& data, const DDFElementCode& filter = {});

// Gives the record the elements of one member of a range level, with the level's data and the
// member's ancillary bytes. The pattern is a text of ptTag, or empty for a run without any.
using MemberTextOf = std::function<std::string(const LL2RangeItem& run, std::string_view pattern)>;
void AddMemberElements(LL2Data& data, const LL2Level& level, uint32_t member,
                       const MemberTextOf& text_of);

// Puts ordinary elements for one member in the place of the range that has such an item; psMatch of
// the item, which may belong to another record, names the member. Nothing when there is none.
void ExpandRange(LL2Data& data, const LL2RangeItem& chosen);

// The record of one address: chosen members as ordinary elements, and no runs where none is chosen.
LL2Data WithChosenMembers(const LL2Data& data);

}  // namespace datafiles
