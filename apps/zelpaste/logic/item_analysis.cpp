// A data set names its elements in one setting for each object: the number of levels and of each
// level's tags, then a line of tag names for each level. Sub-items follow their tag after "[".
//
//   PremiseLevels=2,2,2
//   +Building number,Building name
//   +Flat[Type[Number,Sub-building name        P212 is "Flat (Number)"
//
// A line that ends in "\" goes on in the next; one that begins with "@" names the level first.
#include "apps/zelpaste/logic/item_analysis.h"

#include <utility>

#include "kernel/text/scanning.h"
#include "kernel/text/text.h"

namespace zelpaste {
namespace {

constexpr char kNoElementText[] = "<auto>";

constexpr std::pair<char, const char*> kObjectSettings[] = {
    {'A', "AncillaryData"},   {'B', "POBoxLevels"},  {'C', "PostcodeLevels"},
    {'H', "HouseholdLevels"}, {'L', "PlaceLevels"},  {'O', "OrganisationLevels"},
    {'P', "PremiseLevels"},   {'S', "StreetLevels"}, {'X', "CountryLevels"}};

// All numbers count from 1; a sub-item of 0 is the whole tag.
struct WrittenElement {
  // An upper-case letter, which the caller has already found in the table above.
  char object;
  size_t level, tag, sub_item;
  bool is_aliased;
};

const char* SettingOf(char object) {
  for (const auto& [letter, setting] : kObjectSettings) {
    if (letter == object) return setting;
  }
  return nullptr;
}

// The first count is the number of levels, and the count at index n is the number of tags of level
// n. With 2,2,2, P21 passes since 2 levels and 2 tags suffice, while P31 fails on the first count.
// A level or tag of 0 is refused, which LevelLine and TagEntry rely on when they count down from
// these numbers.
bool CountsInclude(std::string_view first_line, const WrittenElement& element) {
  const std::vector<std::string_view> counts = kernel::Split(first_line, ',');
  const auto reaches = [&](size_t index, size_t number) {
    return index < counts.size() && number > 0 &&
           kernel::ToLong(counts[index]) >= static_cast<int32_t>(number);
  };
  return reaches(0, element.level) && reaches(element.level, element.tag);
}

// The level must be at least 1. For level 2, the lines "a\", "b", "c" first join to "ab", which
// uses up level 1, and then "c" is returned. Lines that run out first, even in the middle of a
// continuation, give no value.
std::optional<std::string> LevelLine(std::span<const std::string> lines, size_t level) {
  std::string joined;
  for (const std::string& line : lines) {
    joined += line;
    if (joined.ends_with('\\')) {
      joined.pop_back();
    } else if (--level == 0) {
      return joined;
    } else {
      joined.clear();
    }
  }
  return std::nullopt;
}

// With its sub-items, without the marks in front.
std::optional<std::string> TagEntry(const LSTState& state, const WrittenElement& element) {
  KXIni settings = state.dataSetSettings;
  const std::vector<std::string> lines =
      kernel::IniLines(settings, state.country.code.c_str(), SettingOf(element.object));
  if (lines.empty() || !CountsInclude(lines.front(), element)) return std::nullopt;

  // The first line holds the counts, so the names of level 1 start at the second.
  const std::optional<std::string> line = LevelLine(std::span(lines).subspan(1), element.level);
  if (!line) return std::nullopt;
  const std::vector<std::string_view> entries = kernel::Split(*line, ',');
  // A level name in front takes up entry 0, which moves tag 1 from index 0 to index 1.
  const size_t index = line->starts_with('@') ? element.tag : element.tag - 1;
  if (index >= entries.size()) return std::nullopt;

  const auto is_mark = [](char c) { return kernel::IsAmong(c, "$-@#*"); };
  // Drops the whole run of marks, so "$-Town" becomes "Town"; marks further inside stay.
  return std::string(entries[index].substr(kernel::SkipWhile(entries[index], 0, is_mark)));
}

ItemAnalysis AnalyseElement(const LSTState& state, const WrittenElement& element) {
  // These two have fixed texts and need no settings. With a sub-item, as in X121, they are looked
  // up like any other element.
  if (element.object == 'X' && element.level == 1 && element.sub_item == 0) {
    if (element.tag == 2) return {ItemKind::kElement, "Three character ISO country code"};
    if (element.tag == 3) return {ItemKind::kElement, "Two character ISO country code"};
  }

  const std::optional<std::string> entry = TagEntry(state, element);
  if (!entry) return {ItemKind::kUndefined};
  std::vector<std::string_view> names = kernel::Split(*entry, '[');
  // Keeps front() below valid even if the split of an empty entry gives no parts.
  if (names.empty()) names.emplace_back();
  // Index 0 is the tag itself, so "Flat[Type[Number" has the sub-items 1 and 2, and 3 is
  // undefined.
  if (element.sub_item >= names.size()) return {ItemKind::kUndefined};

  std::string description = (element.is_aliased ? "Aliased " : "") + std::string(names.front());
  if (element.sub_item > 0) {
    std::string_view sub_item = names[element.sub_item];
    // An entry "Flat[-]Type" is split into "Flat" and "-]Type", of which "Type" is to be shown.
    if (sub_item.starts_with("-]")) sub_item = kernel::Trim(sub_item.substr(2));
    description += " (" + std::string(sub_item) + ")";
  }
  return {ItemKind::kElement, description};
}

// One item a row; none when the line holds something that has no name here.
std::optional<std::string> DescribeForWarning(const LSTState& state, std::string_view line) {
  std::string text;
  for (const std::string_view item : ItemsOf(line)) {
    const auto [kind, description] = LSTAnalyseItem(state, item);
    if (kind == ItemKind::kNeutral) continue;
    // An addenza gives no value here, although DescribePasteLine does put it into words.
    if (kind != ItemKind::kElement && kind != ItemKind::kRestOfAddress) return std::nullopt;
    text += (text.empty() ? "" : ",\n\t") + description;
  }
  return text.empty() ? kNoElementText : text;
}

}  // namespace

// By the formatter's rule, so a title may hold dots and WLSGRD.Easting is no width.
bool IsNeutralItem(std::string_view item) {
  const char letter = kernel::ToUpper(kernel::CharAt(item, 0));
  return letter == 'T' || (letter == 'W' && kernel::IsDigit(kernel::CharAt(item, 1)));
}

std::vector<std::string_view> ItemsOf(std::string_view address_line) {
  std::vector<std::string_view> items = kernel::Split(address_line, ',');
  std::erase(items, "");
  return items;
}

std::string CurrentAddressLine(const LSTState& state, uint32_t line) {
  KXIni keys = CountryKeys(state);
  return kernel::IniValue(keys, state.layout.c_str(),
                          kernel::Format("AddressLine%u", line).c_str());
}

// A lone element such as L21 is suitable. "L21,C11" has two elements, "L21,..." has two described
// items and "..." has no element, so none of these is.
void DescribePasteLine(const LSTState& state, LSTPasteLine& line) {
  const std::string address_line = CurrentAddressLine(state, line.number);
  std::string text;
  size_t described = 0, elements = 0;

  for (const std::string_view item : ItemsOf(address_line)) {
    const auto [kind, description] = LSTAnalyseItem(state, item);
    if (kind == ItemKind::kOther || kind == ItemKind::kNeutral) continue;
    if (kind == ItemKind::kElement) {
      ++elements;
    } else if (kind != ItemKind::kRestOfAddress && kind != ItemKind::kAddenza) {
      // Leaves at once, so line.text keeps what it held before.
      line.unsuitable = true;
      return;
    }
    text += (described++ == 0 ? "" : ", ") + description;
  }
  line.unsuitable = described != 1 || elements != 1;
  line.text =
      kernel::Format("Line %u: %s", line.number, described > 0 ? text.c_str() : kNoElementText);
}

}  // namespace zelpaste

zelpaste::ItemAnalysis LSTAnalyseItem(const LSTState& state, std::string_view item) {
  using namespace zelpaste;
  // Has to come before the test for a dot, or a title with one dot would count as an addenza. The
  // three dots of "..." do not match that test, which looks for exactly one.
  if (IsNeutralItem(item)) return {ItemKind::kNeutral};
  if (std::ranges::count(item, '.') == 1) return {ItemKind::kAddenza, "<addenza>"};
  if (item == "...") return {ItemKind::kRestOfAddress, "[...]"};

  const auto has_digit = [item](size_t at) { return kernel::IsDigit(kernel::CharAt(item, at)); };
  // A missing digit reads as 0, which means the whole tag for the sub-item.
  const auto digit = [&](size_t at) -> size_t { return has_digit(at) ? item[at] - '0' : 0; };
  const char object = kernel::ToUpper(kernel::CharAt(item, 0));
  if (!kernel::IsLetter(object)) return {ItemKind::kOther};
  if (!has_digit(1)) return {ItemKind::kWithoutLevel};
  if (!has_digit(2)) return {ItemKind::kWithoutTag};
  // Tested after the digits, so an unknown letter without any is reported as lacking a level and
  // not as kOther.
  if (SettingOf(object) == nullptr) return {ItemKind::kOther};

  // The alias mark stands right behind the last digit: at index 3 in P21#, at index 4 in P212#.
  return AnalyseElement(state, {.object = object,
                                .level = digit(1),
                                .tag = digit(2),
                                .sub_item = digit(3),
                                .is_aliased = kernel::CharAt(item, has_digit(3) ? 4 : 3) == '#'});
}

std::optional<std::string> LSTCheckAddressLine(LSTState& state) {
  std::string now = zelpaste::CurrentAddressLine(state, state.selectedLine.number);
  // The stored line is replaced before anything is compared, so a change is warned about once and
  // a second call finds no difference.
  std::string then = std::exchange(state.addressLine, now);
  if (!state.hasStoredAddressLine) return std::nullopt;

  const bool has_settings = state.dataSetSettings.text != nullptr;
  if (has_settings) {
    const auto then_in_words = zelpaste::DescribeForWarning(state, then);
    const auto now_in_words = zelpaste::DescribeForWarning(state, now);
    // Both lines are put into words or neither is, so that the message does not set a description
    // against a raw line.
    if (then_in_words && now_in_words) {
      then = *then_in_words;
      now = *now_in_words;
    }
  }
  // Where words are available they are what is compared, so a change from "W30,L21" to "W40,L21"
  // gives no warning. Without settings the raw lines are compared, and the same change does give
  // one.
  if (then == now) return std::nullopt;

  // Without the data set's settings the From and To part is left out, and only the general text
  // remains.
  return "The application has detected that there has been a change to\n"
         "the pasteline by the main configuration program.\n\n" +
         (has_settings ? "From:\t" + then + "\nTo:\t" + now + "\n\n" : "") +
         "Please ensure that all the settings are correct, and are defined\n"
         "upon the correct pasteline.";
}
