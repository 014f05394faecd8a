/*
 * Writes the text of a range item: the number of the chosen member, what was typed, or the whole
 * run, put into the pattern of its name. RangeElementText searches an address for the item that
 * fits an element code, while FMTDispatch is given the item and adds the word for a box. Both
 * first ask ChosenMember, which can also say that the premise itself is meant, without a number.
 */
#include "engine/format/values/range_text.h"

#include <algorithm>

#include "engine/format/instance.h"
#include "engine/format/messages.h"
#include "engine/format/values/element_value.h"
#include "kernel/error.h"
#include "kernel/text/characters.h"
#include "kernel/text/scanning.h"

namespace format {
namespace {

using datafiles::kMemberNumber;
using datafiles::kNoMember;
using datafiles::MemberEnding;
using datafiles::MemberText;

// "007" gives 2; a text of zeros only, or an empty one, gives its full length.
size_t CountZeros(std::string_view text) {
  return std::min(text.find_first_not_of('0'), text.size());
}

// Where ranges are not expanded, people may have typed more than the number.
bool KeepsTypedText(const FMTInstance& instance, const LL2RangeItem& item) {
  return !instance.common->expandRanges && kernel::IsAlnum(kernel::CharAt(item.psMatch, 0));
}

// A typed "7a" stays, as "007a" where the numbers have three digits.
std::string ChosenNumber(const FMTInstance& instance, const LL2Range& range,
                         const LL2RangeItem& item, uint32_t member) {
  const std::string number(MemberText(item, member).View());
  std::string_view typed = item.psMatch;
  if (!KeepsTypedText(instance, item)) return number + MemberEnding(range, item, member);
  // With "007" in the data, "7a" and "07a" both become "007a". Zeros in front of a text that is
  // not numeric belong to it and stay.
  if (item.bIsNumeric) typed.remove_prefix(CountZeros(typed));
  return number.substr(0, CountZeros(number)).append(typed);
}

// Members below one premise repeat its text: "12 ... 12F".
std::string WholeRun(const LL2Range& range, const LL2RangeItem& item, std::string_view premise) {
  std::string text;
  // For a child range the pattern has already put the premise in front. With "12" there, this
  // returns " ... 12F", and the two together read "12 ... 12F".
  if (!range.bIsChildI) text = MemberText(item, 0).View();
  text += MemberEnding(range, item, 0);
  text += " ... ";
  if (range.bIsChildI) text += premise;
  // A count of 0 means a run without an end. It must be dealt with before the last member is taken
  // as dwCount - 1.
  if (range.dwCount == 0) return text += OpenEnd();
  if (!item.bIsNumeric || !range.bIsChildI) text += MemberText(item, range.dwCount - 1).View();
  return text + MemberEnding(range, item, range.dwCount - 1);
}

}  // namespace

// In a child range the match may be the premise alone: for a name of "12" and the number sign, a
// typed "12" gives kWithoutNumber. If the name is nothing but the sign, a match that begins with a
// blank says the same.
uint32_t ChosenMember(const LL2Range& range) {
  const uint32_t member = datafiles::ChosenMember(range);
  if (!range.bIsChildI) return member;
  const bool itself = std::ranges::any_of(range.items, [](const LL2RangeItem& item) {
    if (item.psMatch.empty()) return false;
    std::string_view text = datafiles::FirstName(datafiles::TemplateOf(item));
    if (text.ends_with(kMemberNumber)) text.remove_suffix(1);
    return text.empty() ? item.psMatch[0] == ' ' : text == item.psMatch;
  });
  return itself ? kWithoutNumber : member;
}

// Members below kWithoutNumber are real ones. kWithoutNumber itself fits none of the branches, so
// the number stays empty; so does a run that is to be hidden.
std::string RangeText(const FMTInstance& instance, const LL2Range& range, const LL2RangeItem& item,
                      std::string_view pattern, uint32_t member, bool hide_run) {
  const size_t place = std::min(pattern.find(kMemberNumber), pattern.size());
  std::string number;
  if (member < kWithoutNumber) {
    number = ChosenNumber(instance, range, item, member);
  } else if (member == kNoMember && KeepsTypedText(instance, item)) {
    number = item.psMatch;  // although the data does not know it
  } else if (member == kNoMember && !hide_run) {
    number = WholeRun(range, item, pattern.substr(0, place));
  }
  std::string text;
  for (char c : pattern) text += c == kMemberNumber ? number : std::string_view(&c, 1);
  // A pattern without the sign gets the number at its end, so an empty pattern gives just the
  // number.
  return place < pattern.size() ? text : text + number;
}

// The element is changed too: on success its tag becomes that of the name found, which matters
// when the caller left it open. If nothing agrees, it stays as it was and the text is empty.
std::string RangeElementText(const FMTInstance& instance, const UFElementData& data,
                             DDFElementCode& element) {
  const LL2Object* ranges = data.FindObject(datafiles::kRange);
  if (ranges == nullptr) return {};
  for (const LL2Level& level : ranges->levels) {
    for (const LL2RangeItem& item : level.range.items) {
      DDFElementCode code{item.wObjType, item.wLevelNum, item.wTagNumber};
      auto text = [&](std::string_view pattern) {
        element.tag = code.tag;
        return RangeText(instance, level.range, item, pattern, ChosenMember(level.range));
      };
      if (item.ptTag.empty() && kernel::ElementsAgree(code, element)) return text({});
      for (const LL2Tag& tag : item.ptTag) {
        // Names are numbered from the item's own tag: with wTagNumber 1, a name numbered 1 has tag
        // 2. The first that agrees is taken.
        code.tag = static_cast<uint16_t>(item.wTagNumber + tag.number);
        if (kernel::ElementsAgree(code, element)) return text(datafiles::FirstName(tag.sTagData));
      }
    }
  }
  return {};
}

}  // namespace format

KXStatus FMTDispatch(FMTRangeText& request) {
  return kernel::AtDoor([&] {
    const LL2RangeItem& item = *request.item;
    const LL2Range& range = request.level->range;
    request.text = format::RangeText(*request.instance, range, item,
                                     datafiles::FirstName(datafiles::TemplateOf(item)),
                                     format::ChosenMember(range));
    if (item.wObjType != datafiles::kPoBox) return 0;
    // An item may have no names, and front() needs at least one; its own tag number then picks the
    // word for the box.
    const int box = item.wTagNumber + (item.ptTag.empty() ? 0 : item.ptTag.front().number);
    format::AddPoBoxType(*request.instance->common, static_cast<uint16_t>(box), request.text);
    return 0;
  });
}
