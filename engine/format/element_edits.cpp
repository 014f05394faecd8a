// Edits of an address before it is formatted: a text that matched nothing finds its place, ranges
// become ordinary elements, an element is added.
#include <vector>

#include "engine/datafiles/records/range.h"
#include "engine/format/instance.h"
#include "engine/format/values/range_text.h"
#include "kernel/error.h"
#include "kernel/text/characters.h"
#include "kernel/text/scanning.h"
#include "kernel/text/text.h"

namespace format {
namespace {

using settings::Condition;
using settings::ConditionKind;

// What the last text that a condition looked at is made of.
enum class TextClass { kNeither, kDigits, kLetters };

// Digits win over letters: "12B" counts as digits.
TextClass ClassOf(std::string_view text) {
  if (kernel::HasDigit(text)) return TextClass::kDigits;
  return kernel::HasLetter(text) ? TextClass::kLetters : TextClass::kNeither;
}

// Answers the conditions of the rules for one text and one address. It remembers the class of what
// was looked at last, and that memory passes from one rule to the next, so the order of evaluation
// matters.
class PushInvalidTests {
 public:
  PushInvalidTests(const UFElementData& data, std::string_view text)
      : data_(data), text_(text.substr(0, text.find(datafiles::kNextGroup))) {
    // The text may carry a qualifier behind the group separator; without a separator the qualifier
    // stays empty and matches no leaf.
    if (text_.size() < text.size()) qualifier_ = text.substr(text_.size() + 1);
  }

  bool Holds(const Condition& condition) {
    return DDFEvaluateCondition(
        condition, {.leaf = [this](const Condition& node) { return Leaf(node); },
                    .qualifier =
                        [this](const Condition& leaf) {
                          return !qualifier_.empty() && kernel::EqualFold(leaf.text, qualifier_);
                        }});
  }

 private:
  bool Leaf(const Condition& node) {
    // These two kinds look at nothing themselves. They judge the class left by an earlier leaf,
    // and neither holds before one has set it.
    if (node.kind == ConditionKind::kLetters) return class_ == TextClass::kLetters;
    if (node.kind == ConditionKind::kDigits) return class_ == TextClass::kDigits;
    // A leaf without text means the unmatched text itself.
    if (node.text.empty()) {
      class_ = ClassOf(text_);
      return !text_.empty();
    }
    if (node.element.object == kAnyElement) return true;  // "*" and "1"
    const LL2Tag* tag = LL2FindTag(data_, node.element);
    // Only a single, exact element sets the class; a wildcard for the tag leaves the earlier one
    // in force.
    if (tag != nullptr && node.element.tag != kAnyElement) class_ = ClassOf(tag->sTagData);
    return tag != nullptr || LL2HasTag(data_, node.element);
  }

  const UFElementData& data_;
  std::string_view text_, qualifier_;
  TextClass class_ = TextClass::kNeither;
};

// Whether nothing that people would miss stands there.
bool IsFree(const UFElementData& data, const DDFElementCode& element) {
  const LL2Tag* tag = LL2FindTag(data, element);
  if (tag == nullptr) return !LL2HasTag(data, element);
  // The first character decides: "-" may be written over, "12" or "B" may not.
  return !kernel::IsAlnum(kernel::CharAt(tag->sTagData, 0));
}

// "cP12": the case letter in front of the element, if there is one.
char ReadTarget(std::string_view target, DDFElementCode& element) {
  // An element alone has up to three characters, so "P12" has no case letter, while "cP12" gives
  // 'c' and the element P12.
  const char letter = target.size() > 3 ? target[0] : '\0';
  DDFParseElement(letter != '\0' ? target.substr(1) : target, element);
  return letter;
}

// The first rule whose condition holds and whose target is free takes the text, and the rest are
// not tried. If none fits, placed stays empty and the address is unchanged.
void PushInvalidText(FMTPushInvalidText& request) {
  request.placed.clear();
  PushInvalidTests tests(*request.data, request.text);
  for (const settings::PushInvalidRule& rule : request.instance->format->pushInvalid) {
    DDFElementCode element;
    const char letter = ReadTarget(rule.target, element);
    // The condition is tested before the place, so its effect on the remembered class remains even
    // if the target is taken.
    if (!tests.Holds(rule.condition) || !IsFree(*request.data, element)) continue;
    std::string& text = request.text;
    // 'c' raises the first character only, 'l' lowers the whole text. The tests hold views into
    // this text, so it may change only now that no further rule is tested.
    if (letter == 'c' && !text.empty()) text[0] = kernel::ToUpper(text[0]);
    if (letter == 'l') text = kernel::Lower(text);
    LL2AddAddressElement(*request.data, 0, element, text);
    // The element received the text with its qualifier; the caller is told only the part before
    // it.
    request.placed = text.substr(0, text.find(datafiles::kNextGroup));
    return;
  }
}

// The chosen member, which may be the building itself, or else the one that the data name.
uint32_t MemberOf(const UFElementData& data, const LL2Level& run) {
  const uint32_t chosen = ChosenMember(run.range);
  return chosen != datafiles::kNoMember ? chosen : datafiles::MemberMeant(data, run);
}

// The member by which the extra data of the address are found; the last one counts.
uint32_t FindMember(const UFElementData& data) {
  uint32_t member = datafiles::kNoMember;
  for (const LL2Object& object : data.objects) {
    if (object.type == datafiles::kRange) {
      // Only the first run of a range object counts, though ExpandRanges expands them all.
      if (!object.levels.empty()) member = MemberOf(data, object.levels.front());
      continue;
    }
    for (const LL2Level& level : object.levels) {
      if (datafiles::StandsForMember(level)) member = level.dwMergedRangeOffset;
    }
  }
  return member;
}

void ExpandLevel(const FMTExpandRanges& request, const LL2Level& level, uint32_t member) {
  // Gives AddMemberElements the text for each item of the run, written for the chosen member.
  auto text_of = [&](const LL2RangeItem& run, std::string_view pattern) {
    return RangeText(*request.instance, level.range, run, pattern, member, request.without_numbers);
  };
  datafiles::AddMemberElements(*request.data, level, member, text_of);
}

void ExpandRanges(const FMTExpandRanges& request) {
  UFElementData& data = *request.data;
  // Must come before the ranges are taken out, because the member is read from them.
  const uint32_t member = FindMember(data);
  // Values from kWithoutNumber upwards are no offsets, so the reference then keeps what it had.
  if (request.reference != nullptr && member < kWithoutNumber) {
    request.reference->range_offset = static_cast<int32_t>(member);
  }
  LL2Object* ranges = data.FindObject(datafiles::kRange);
  if (ranges == nullptr) return;
  std::vector<uint32_t> members;  // known beforehand, because expanding overwrites merged levels
  for (const LL2Level& level : ranges->levels) members.push_back(MemberOf(data, level));
  // The runs are moved out first, since expanding adds to the same address and the removed object
  // can no longer be read.
  const LL2Object expanded = std::move(*ranges);
  data.objects.Remove(ranges);
  // members and expanded.levels run in step: entry i of one belongs to entry i of the other.
  for (size_t i = 0; i < members.size(); ++i) ExpandLevel(request, expanded.levels[i], members[i]);
  // Expanded elements are added run by run, so the order by depth has to be restored at the end.
  datafiles::SortByDepth(data);
}

}  // namespace
}  // namespace format

KXStatus FMTDispatch(FMTPushInvalidText& request) {
  return kernel::AtDoor([&] {
    format::PushInvalidText(request);
    return 0;
  });
}

KXStatus FMTDispatch(const FMTExpandRanges& request) {
  return kernel::AtDoor([&] {
    format::ExpandRanges(request);
    return 0;
  });
}

KXStatus FMTDispatch(const FMTAddElement& request) {
  return kernel::AtDoor([&] {
    // Adds a new object each time without looking for an existing one: the same element added
    // twice stands there twice.
    LL2Object& object = request.data->objects.Add();
    object.type = request.element.object;
    LL2Level& level = object.levels.Add();
    level.number = request.element.level;
    LL2Tag& tag = level.tags.Add();
    tag.number = request.element.tag;
    tag.sTagData = request.text;
    return 0;
  });
}
