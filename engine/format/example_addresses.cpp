/*
 * Turns the example lines of the settings, such as "P11:12", into element data. BuildExamples
 * makes one record for each example, and BuildExample puts each usable line into its element.
 * Lines that spell the address code are only gathered on the way, because SetCode needs a level to
 * attach them to and so has to run last.
 */
#include "engine/format/example_addresses.h"

#include "engine/format/address_code.h"

namespace format {
namespace {

constexpr size_t kLongestCode = 127;

bool IsOneElement(const DDFElementTable& table, const DDFElementCode& element) {
  return element.object != kAnyElement && element.level != kAnyElement &&
         element.tag != kAnyElement && DDFLocateElement(table, element);
}

// Puts the value behind as many separators as sub-items stand in front of it, in place of what is
// there.
void SetSubItem(std::string& text, uint16_t item, std::string_view value) {
  // Item 2 with the value 14 on the text 12 adds two separators and then 14. Where the item exists
  // already, the text is cut at its start, so later sub-items go too and lines have to come in
  // rising order.
  size_t end = 0;
  for (uint16_t i = 0; i < item; ++i) {
    end = std::min(text.find(datafiles::kNextItem, end), text.size());
    if (end == text.size()) text += datafiles::kNextItem;
    ++end;
  }
  text.resize(end);
  text += value;
}

// The code of an address belongs to its first level.
KXStatus SetCode(const FMTInstance& instance, std::string_view code, UFElementData& data) {
  auto object = std::ranges::find_if(data.objects,
                                     [](const LL2Object& entry) { return !entry.levels.empty(); });
  if (code.empty() || object == data.objects.end()) return 0;
  LL2Level& level = object->levels.front();
  level.dwPos = 1;
  const AddressCodeRules rules = FindAddressCodeRules(instance);
  const KXStatus status = datafiles::AncillaryFromCode(level, code, rules.scheme, rules.parameter);
  // A data set whose scheme is not served just gets an example without a code, while other errors,
  // such as a code that cannot be read, fail BuildExamples.
  return status == datafiles::kSchemeNotServed ? 0 : status;
}

KXStatus BuildExample(const FMTInstance& instance, const settings::ExampleAddress& example,
                      UFElementData& data) {
  std::string code;
  for (std::string_view line : example.lines) {
    const size_t colon = line.find(':');
    DDFElementCode element;
    DDFParseElement(line.substr(0, colon), element);
    if (colon == std::string_view::npos || !IsOneElement(*instance.elements, element)) continue;
    const std::string_view value = line.substr(colon + 1);
    if (element.object == datafiles::kCodeText) {
      if (!code.empty()) code += datafiles::kNextMember;
      code += value;
      continue;
    }
    datafiles::ElementSlot slot = UFFindOrAddElementSlot(data, element);
    LL2Tag* tag = slot.new_tag != nullptr ? slot.new_tag : slot.level->FindTag(element.tag);
    if (tag != nullptr)
      SetSubItem(tag->sTagData, element.item == kAnyElement ? 0 : element.item, value);
  }
  return SetCode(instance, std::string_view(code).substr(0, kLongestCode), data);
}

}  // namespace

KXStatus BuildExamples(FMTInstance& instance) {
  // After an error the examples built so far stay in the list, the unfinished one among them.
  instance.examples.clear();
  for (const settings::ExampleAddress& source : instance.format->examples) {
    FMTExample& example = instance.examples.emplace_back();
    example.description = source.description;
    RETURN_IF_ERROR(BuildExample(instance, source, example.data));
  }
  return 0;
}

}  // namespace format
