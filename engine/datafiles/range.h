// Runs of premises that stand in one level: the members' texts, which member a text means, and how
// a chosen member becomes ordinary elements. Members count from 0.
#pragma once

#include <string>
#include <string_view>

#include "engine/datafiles/element_data.h"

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

// The member that the text names by its first number, or by its first letter in a run of letters;
// kNoMember when it names none.
uint32_t MemberOfText(const LL2Range& range, const LL2RangeItem& item, std::string_view text);

// The member chosen by psMatch in one of the items, or kNoMember.
uint32_t ChosenMember(const LL2Range& range);

// The ancillary bytes of one member of a range level.
std::span<const uint8_t> MemberAncillary(const LL2Level& level, uint32_t member);

// Whether the text, or some text of the record's elements that the range stands for, is a member.
// The filter limits the items of the range that are looked at.
bool InRange(const LL2Range& range, std::string_view text, const DDFElementCode& filter = {});
bool InRange(const LL2Range& range, const LL2Data& data, const DDFElementCode& filter = {});

// Puts ordinary elements for the chosen member in the place of the record's first range; a range
// without a chosen member stays.
void ExpandChosenMember(LL2Data& data);

}  // namespace datafiles
