/*
 * Finds the text that one item of a layout puts on an address line. GetAddressItem settles the
 * item's condition and then branches by kind of object: countries, address codes, extra data and
 * literals have sources of their own, and the rest goes to WriteElement. That takes the raw text
 * from a local premise, a stored tag or a range, and passes it to Write. There the order matters:
 * separators between sub-items stay in the text until JoinSubItems, because abbreviations and the
 * choice of a sub-item go by them.
 */
#include "engine/format/values/element_value.h"

#include <algorithm>

#include "engine/datafiles/records/dump.h"
#include "engine/format/address_code.h"
#include "engine/format/country_rules.h"
#include "engine/format/instance.h"
#include "engine/format/values/apply_abbreviations.h"
#include "engine/format/values/extra_value.h"
#include "engine/format/values/range_text.h"
#include "engine/format/values/value_conditions.h"
#include "kernel/logs/log.h"
#include "kernel/text/text.h"

namespace format {
namespace {

using datafiles::FirstName;
using datafiles::kNextGroup;
using datafiles::kNextItem;
using datafiles::kNextName;
using datafiles::kPremise;
using datafiles::kStreet;

// What an item asks for once its conditions are settled.
struct Wanted {
  // A copy of the item's element, because a condition may put another in its place and
  // WriteElement narrows it to the tag it found.
  DDFElementCode element;
  uint32_t flags = 0;
};

void Trace(const char* tag, const std::string& text) {
  KXComponentLog(kComponentLineBuilder, tag, text.c_str());
}

void TrimValue(std::string& text) {
  // For a text of blanks the search gives npos, and npos + 1 is 0, so the text becomes empty and
  // the next line has nothing to erase.
  text.resize(text.find_last_not_of(' ') + 1);
  text.erase(0, text.find_first_not_of(' '));
}

const std::string& DataSetCode(const ValueSource& source) {
  return source.instance->data_map->base->name;
}

// The test for above 0 also leaves out accented characters where char is signed. Break points stay
// in the text.
bool IsSeparator(char c) { return c > 0 && c < ' ' && c != kBreakPoint; }

// --- Names and their parts

// Where a name among several begins; npos when there are fewer.
size_t FindName(std::string_view text, uint16_t number) {
  // Names of all groups are counted in one row: number 0 is the first name, and number 2 begins
  // behind the second separator of either kind.
  size_t place = 0;
  for (; number > 0; --number) {
    while (place < text.size() && text[place] != kNextGroup && text[place] != kNextName) ++place;
    if (place == text.size()) return std::string_view::npos;
    ++place;
  }
  return place;
}

// Tags without a text do not count: a street may have been added to an address that has none.
const LL2Tag* FindText(const LL2Data& data, const DDFElementCode& element) {
  // The first fitting tag in the order of the data wins. The pointer leads into `data` and is
  // valid as long as that is unchanged.
  for (const LL2Object& object : data.objects) {
    if (object.type != element.object) continue;
    for (const LL2Level& level : object.levels) {
      for (const LL2Tag& tag : level.tags) {
        const DDFElementCode code{object.type, level.number, tag.number};
        if (kernel::ElementsAgree(element, code) && !tag.sTagData.empty()) return &tag;
      }
    }
  }
  return nullptr;
}

// 0 is the first name itself, so both it and kUnmatched leave the first name to be shown.
bool IsOtherName(uint16_t match) { return match != 0 && match != datafiles::kUnmatched; }

std::string_view SubItemOf(const ValueSource& source, const DDFElementCode& element,
                           std::string_view text) {
  if (auto part = PlainPremisePart(DataSetCode(source), element, text)) return *part;
  return datafiles::SubItem(text, element.item);
}

// Leaves only the part, which is a view of the text.
void KeepPart(std::string_view part, std::string& text) {
  // An empty part may point outside the text, so its address is not used. The tail is cut before
  // the front, while `place` still holds.
  const size_t place = part.empty() ? 0 : static_cast<size_t>(part.data() - text.data());
  text.resize(place + part.size());
  text.erase(0, place);
}

using SubItems = std::vector<DDFElementTable::SubItem>;

// The item is left out of the search, since the whole list of the tag is wanted. Null means that
// the table has no such tag.
const SubItems* FindSubItems(const DDFElementTable& table, const DDFElementCode& element) {
  DDFElementPlace place;
  DDFLocateElement(table, {element.object, element.level, element.tag}, &place);
  return place.tag != nullptr ? &place.tag->subItems : nullptr;
}

// Writes the sub-items with what the data set has between them. Local premises are a first number,
// its letter, a last number and its letter: "14-16B".
void JoinSubItems(const SubItems* items, bool local_premise, std::string& text) {
  constexpr size_t kLastNumber = 2;
  // The text is rewritten in place. A run of separators becomes one character at most, so `length`
  // can't overtake `i`.
  size_t length = 0, item = 0;
  for (size_t i = 0; i < text.size(); ++i) {
    if (!IsSeparator(text[i])) {
      text[length++] = text[i];
      continue;
    }
    // In "14", two separators, "16", the item goes from 0 to 2. That crosses kLastNumber and gives
    // "14-16"; a single separator before "B" then leads to item 3.
    const size_t item_before = item++;
    for (; i + 1 < text.size() && IsSeparator(text[i + 1]); ++i) {
      if (local_premise) ++item;  // or "14" and "16" without a letter between them would be "1416"
    }
    // Separators at either end go without a trace, as there is nothing for them to part.
    if (length == 0 || i + 1 == text.size()) continue;
    // A sub-item's separator is the one in front of it. Where the table has none, a blank is used.
    char separator = items != nullptr && item < items->size() ? (*items)[item].separator : ' ';
    if (local_premise && item_before < kLastNumber && item >= kLastNumber && text[i + 1] != ' ') {
      if (text[length - 1] == ' ') --length;
      separator = '-';
    }
    // 0 joins the neighbours directly, as in "16B".
    if (separator != 0) text[length++] = separator;
  }
  text.resize(length);
}

// --- Streets that have to fit

// What stands in front of the street on its line.
size_t PremiseLength(const UFElementData& data) {
  // Counts the blank behind the text too; an absent element takes no room.
  auto length = [&](uint16_t level, uint16_t tag) {
    const size_t text = datafiles::ElementName(data, {kPremise, level, tag}).size();
    return text > 0 ? text + 1 : 0;
  };
  // The name of tag 1 counts when there is no number. With "12" here and "2" at level 1 the result
  // is 3 + 2 = 5.
  const size_t number = length(0, 0);
  return (number > 0 ? number : length(0, 1)) + length(1, 0);
}

// The first name of the street that fits, or else the shortest.
std::string_view FittingName(std::string_view names, size_t room) {
  // After the first name, the first one of each further group is tried. With room for 8, lengths
  // 17, 10 and 7 lead to the third; with room for 5 it is still the third, being the shortest.
  std::string_view shortest = FirstName(names);
  for (size_t place = 0; shortest.size() > room;) {
    place = names.find(kNextGroup, place);
    if (place == std::string_view::npos) break;
    const std::string_view name = FirstName(names.substr(++place));
    if (!name.empty() && name.size() < shortest.size()) shortest = name;
  }
  return shortest;
}

// --- Values by kind of item

// One name as it stands on the line.
void Write(const ValueSource& source, const Wanted& wanted, std::string& text) {
  const FMTInstance& instance = *source.instance;
  const FMTLayoutSpec& layout = *source.layout;
  const DDFElementCode& element = wanted.element;
  // Comes before the abbreviations so that they can apply to the type as well.
  if (element.object == datafiles::kPoBox) AddPoBoxType(*instance.common, element.tag, text);
  if ((wanted.flags & FMTLayoutItem::kAbbreviate) != 0 && layout.abbreviations != nullptr) {
    ApplyAbbreviations(
        *layout.abbreviations, element,
        {.lengthen = instance.common->dataAbbreviated, .variation = layout.variation_index}, text);
  }
  // The part is taken out after abbreviating, because an abbreviation may be meant for one
  // sub-item and finds it by counting separators.
  if (element.item != kAnyElement) {
    KeepPart(SubItemOf(source, element, text), text);
  } else {
    OrderStreetParts(DataSetCode(source), element, text);
  }
  if (std::ranges::any_of(text, IsSeparator)) {
    const bool local_premise = element.object == kPremise && IsLocalPremises(DataSetCode(source));
    JoinSubItems(FindSubItems(*instance.elements, element), local_premise, text);
  }
  TrimValue(text);
}

void WriteElement(const ValueSource& source, Wanted wanted, uint16_t line_width,
                  std::string& text) {
  const FMTLayoutSpec& layout = *source.layout;
  DDFElementCode& element = wanted.element;
  std::string_view other_name;
  if (auto premise = LocalPremise(DataSetCode(source), *source.data, element)) {
    text = std::move(*premise);
  } else if (const LL2Tag* tag = FindText(*source.data, element)) {
    // The layout may have asked for any tag. From here on, the box type, abbreviations and
    // separators have to be those of the tag found.
    element.tag = tag->number;
    const std::string_view names = tag->sTagData;
    const bool submitted = (wanted.flags & kSubmittedElement) != 0;
    std::string_view name = NameOf(*tag, submitted);
    // The main name leads in a picklist when the matched one belongs to a later group, and the
    // matched one follows in brackets: "Main Street <High Road>". Within the first group the
    // matched name simply takes its place.
    if (submitted && layout.purpose == FMTPurpose::kPicklist && IsOtherName(tag->wMatchNum) &&
        names.substr(0, static_cast<size_t>(name.data() - names.data())).find(kNextGroup) !=
            std::string_view::npos) {
      other_name = name;
      name = FirstName(names);
    }
    if (layout.AbbreviateAddr && element.object == kStreet) {
      const size_t taken = PremiseLength(*source.data);
      // A width of 30 with 5 taken leaves 25. When the premise fills the line, the room is 0
      // instead of wrapping round, and the shortest name is used.
      const size_t room = line_width > taken ? line_width - taken : 0;
      if (name.size() > room) name = FittingName(names, room);
    }
    text = name;
  } else {
    text = RangeElementText(*source.instance, *source.data, element);
  }
  if (!text.empty()) Write(source, wanted, text);
  if (other_name.empty()) return;
  std::string other(other_name);
  // The second name gets the same treatment as the first before the brackets are put around it.
  Write(source, wanted, other);
  if (!other.empty()) text.append(text.empty() ? "<" : " <").append(other).append(">");
}

void WriteCountry(const FMTLayoutSpec& layout, uint16_t tag, std::string& text) {
  const auto& texts = layout.variation->countryTexts;
  // Tag 0 or any tag gives the local name, and tag 1 the first of the variation's texts. A tag
  // beyond them leaves the text as it is, which is empty after Clear.
  if (tag == 0 || tag == kAnyElement) {
    text = layout.LocalCountryName;
  } else if (tag <= texts.size()) {
    text = texts[tag - 1U];
  }
}

}  // namespace

std::string_view NameOf(const UFElementTag& tag, bool submitted) {
  const std::string_view names = tag.sTagData;
  // A match number beyond the names falls back to the first one. The result is a view into the
  // tag, and WriteElement relies on that to measure what stands in front of it.
  const size_t place = submitted && IsOtherName(tag.wMatchNum) ? FindName(names, tag.wMatchNum) : 0;
  return FirstName(place != std::string_view::npos ? names.substr(place) : names);
}

// The tag serves as index of the type; one beyond the list leaves the text alone.
void AddPoBoxType(const DDFCommonRecord& common, uint16_t tag, std::string& text) {
  if (tag >= common.poBoxTypes.size()) return;
  const DDFCommonRecord::POBoxType& type = common.poBoxTypes[tag];
  if (type.prefix) {
    // A type in front becomes sub-item 0 and moves the number to 1, so the two can still be asked
    // for separately.
    text.insert(0, type.name + kNextItem);
  } else {
    text.append(" ").append(type.name);
    TrimValue(text);
  }
}

void GetAddressItem(const ValueSource& source, const FMTLayoutItem& item, uint16_t line_width,
                    ItemValue& value) {
  // Some branches below write nothing, and a value used before would otherwise keep its old text.
  value.Clear();
  const bool traced = KXComponentLogLevel(kComponentLineBuilder, 3);
  if (traced) {
    // `item` has to be an element of the layout's own list, as its offset is the distance from the
    // start of that list.
    const auto place = static_cast<int>(&item - source.layout->items.data());
    Trace("GetAddressItem", kernel::Format("Element offset: %d", place));
    LL2TraceData(*source.data);
    Trace("Selected element", kernel::Format("Object: %d Level: %d Tag: %d", item.element.object,
                                             item.element.level, item.element.tag));
  }
  Wanted wanted{item.element, item.flags};
  if (const auto* condition = FindCondition(*source.layout, item, *source.data)) {
    const DDFElementCode& by = condition->substitute;
    const bool shown = by.object != kAnyElement;
    if (traced) {
      Trace("Evaluated condition", shown
                                       ? kernel::Format("Substituting object %d, level %d, tag %d",
                                                        by.object, by.level, by.tag)
                                       : "No substitution found");
    }
    // A condition without a substitute suppresses the item, so the value stays empty.
    if (!shown) return;
    // The flags of the condition are added to those of the item and don't replace them.
    wanted = {by, item.flags | condition->flags};
  }
  const DDFElementCode& element = wanted.element;
  switch (element.object) {
    case datafiles::kCountry:
      return WriteCountry(*source.layout, element.tag, value.text);
    case datafiles::kCodeText:
      value.text = AddressCode(*source.instance, *source.data, element.tag);
      return;
    case kAddenzaItem:
      // The literal is still the item's own, even when a condition has put another element in its
      // place.
      return GetExtraValue(source, element, wanted.flags, item.literal, value);
    case kLiteral:
      value.text = item.literal;
      return;
    default:
      return WriteElement(source, wanted, line_width, value.text);
  }
}

}  // namespace format
