/*
 * Builds the table of address elements, objects with levels, tags and sub-items, and answers
 * questions about it. ReadRecord numbers the objects, reads the levels of each from its key, and
 * then marks which elements the list of valid ones allows. The functions after the namespace look
 * elements up by their codes, which are positions in the nested vectors. FindLevel and FindTag do
 * the bounds checks for them through DDFLevelCount and DDFTagCount. Being in range and being
 * marked as defined are separate: for levels and tags only DDFLocateElement tests the mark.
 */
#include "engine/settings/records/element_table.h"

#include <algorithm>

#include "engine/settings/records/record_readers.h"
#include "kernel/error.h"
#include "kernel/text/text.h"

namespace settings {
namespace {

using Table = DDFElementTable;

constexpr size_t kMostLevels = 20;
constexpr size_t kMostTags = 17;

// The letter must be one that DDFObjectFromLetter knows, since ReadRecord uses its result as an
// index into the objects.
struct LevelKey {
  const char* key;
  char letter;
};
constexpr LevelKey kLevelKeys[] = {
    {"PremiseLevels", 'P'},   {"OrganisationLevels", 'O'}, {"StreetLevels", 'S'},
    {"PostcodeLevels", 'C'},  {"POBoxLevels", 'B'},        {"PlaceLevels", 'L'},
    {"CountryLevels", 'X'},   {"PersonLevels", 'N'},       {"AncillaryData", 'A'},
    {"TelephoneLevels", 'T'}, {"KeyLevels", 'K'},          {"RetainedLevels", 'U'},
};

struct TagMark {
  char mark;
  uint32_t flag;
};
constexpr TagMark kTagMarks[] = {{'$', Table::kBoxTypeNotOffered},
                                 {'-', 0x20},
                                 {'#', Table::kHasSubmitted},
                                 {'@', 0x100},
                                 {'*', Table::kRepeated}};

// "[~]" in front of a sub-item's name: nothing stands before it in a text.
constexpr char kNoSeparator = '~';

// "-#Street[Name[Type[-]Suffix": marks, the name, then sub-items, each with an optional separator.
Table::Tag ParseTag(std::string_view text) {
  Table::Tag tag;
  // Any number of marks may lead, in any order, and the first other character begins the name. A
  // name can therefore not begin with a mark itself.
  for (; !text.empty(); text.remove_prefix(1)) {
    auto mark = std::ranges::find(kTagMarks, text[0], &TagMark::mark);
    if (mark == std::end(kTagMarks)) break;
    tag.flags |= mark->flag;
  }
  // Without a bracket end is npos, so the whole rest is the name and the loop below does not run.
  size_t end = text.find('[');
  tag.name = kernel::Trim(text.substr(0, end));
  while (end != std::string_view::npos) {
    text.remove_prefix(end + 1);
    Table::SubItem& item = tag.subItems.emplace_back();
    // A single character and "]" right behind the bracket are a separator. In the example above
    // Name and Type keep the default separator, and "[-]Suffix" gives Suffix the separator "-".
    if (text.size() >= 2 && text[1] == ']') {
      item.separator = text[0] == kNoSeparator ? '\0' : text[0];
      text.remove_prefix(2);
    }
    end = text.find('[');
    item.name = kernel::Trim(text.substr(0, end));
  }
  return tag;
}

// The lines of a value, those ending in "\" joined with the next one.
std::vector<std::string> JoinedLines(const Value& value) {
  std::vector<std::string> lines;
  bool goes_on = false;
  for (const std::string& line : value.Lines()) {
    // A new entry begins only when the line before did not ask to be continued; otherwise the text
    // is added to the last entry.
    if (!goes_on) lines.emplace_back();
    goes_on = line.ends_with('\\');
    // The backslash itself is left out, also on a last line that has nothing after it.
    lines.back().append(line, 0, line.size() - (goes_on ? 1 : 0));
  }
  return lines;
}

// The first line holds the number of levels and the number of tags in each, then comes a line for
// each level. Its description, when it has one, is the first entry and begins with "@".
void ReadLevels(const Value& value, Table::ObjectRow& row) {
  const std::vector<std::string> lines = JoinedLines(value);
  Fields counts(value, lines[0]);
  const uint32_t levels = counts.Number();
  // There must be one line more than levels, for the counts. "2,3,1" announces two levels with
  // three tags and one, and so needs three lines; lines beyond those are ignored.
  if (levels > kMostLevels || lines.size() <= levels) return value.Refuse();
  row.defined = true;
  // Asking value.Ok() ends the loop when one of the reads in it has refused the value.
  for (uint32_t number = 1; number <= levels && value.Ok(); ++number) {
    Table::Level& level = row.levels.emplace_back();
    // One count is taken for each level, so the counts on the first line stay in step with the
    // level lines.
    const uint32_t tags = counts.NeededNumber();
    Fields entries(value, lines[number]);
    // The description is taken off before the tags are read and is not part of their count.
    if (lines[number].starts_with('@')) level.description = entries.Next().substr(1);
    if (tags > kMostTags) return value.Refuse();
    for (uint32_t tag = 0; tag < tags; ++tag) {
      // Fewer entries than announced refuse the value, while entries beyond the count are not
      // read.
      if (!entries.More()) return value.Refuse();
      level.tags.push_back(ParseTag(entries.Next()));
    }
  }
}

// Of the three places only the first that has the list counts.
void ApplyValidElements(const Request& request, Table& table) {
  for (std::string_view name : {std::string_view(request.dataMap), {"Base"}, {"Common"}}) {
    SectionReader section(request, name, Common::kNever);
    std::optional<Value> value = section.Find("ValidDataElements");
    if (!value) continue;
    const ElementList valid = value->Codes();
    // An empty list restricts nothing, yet it still ends the search, so the later places are not
    // asked.
    if (valid.empty()) return;
    for (Table::ObjectRow& row : table.objects) {
      DDFElementCode code{row.type};
      // The list can only take an object away: one without levels in the settings stays undefined
      // even if it is listed.
      row.defined = row.defined && DDFElementInList(valid, code);
      // From here the code moves along with the loops, so its level and tag are the positions in
      // the vectors. Skipping an entry without counting it would mark the wrong elements.
      code.level = 0;
      for (Table::Level& level : row.levels) {
        // The level is asked about with any tag, then the tag goes back to 0 to count through the
        // level's own tags.
        code.tag = kAnyElement;
        level.defined = DDFElementInList(valid, code);
        code.tag = 0;
        for (Table::Tag& tag : level.tags) {
          tag.defined = DDFElementInList(valid, code);
          ++code.tag;
        }
        ++code.level;
      }
    }
    return;
  }
}

}  // namespace

void ReadRecord(const Request& request, DDFElementTable& record) {
  uint16_t object = 0;
  // The types must be set before ApplyValidElements, which makes its codes from them; an object's
  // type is its position.
  for (Table::ObjectRow& row : record.objects) row.type = object++;
  SectionReader section(request, request.instance.set.empty() ? "Common" : request.instance.set);
  for (const LevelKey& entry : kLevelKeys) {
    std::optional<Value> value = section.Find(entry.key);
    if (value) ReadLevels(*value, record.objects[DDFObjectFromLetter(entry.letter)]);
    // Reading ends at the first refused setting, and the list of valid elements is then not
    // applied.
    if (!section.Ok()) return;
  }
  ApplyValidElements(request, record);
}

}  // namespace settings

namespace {

using Table = DDFElementTable;

// The count is 0 for an object that is undefined or out of range, so this one comparison covers
// both before the table is indexed.
const Table::Level* FindLevel(const Table& table, uint16_t object, uint16_t level) {
  return level < DDFLevelCount(table, object) ? &table.objects[object].levels[level] : nullptr;
}

// Goes by the count and not the size of the vector, so an unnamed last tag is never found.
const Table::Tag* FindTag(const Table& table, const DDFElementCode& element) {
  if (element.tag >= DDFTagCount(table, element.object, element.level)) return nullptr;
  return &table.objects[element.object].levels[element.level].tags[element.tag];
}

}  // namespace

// An undefined object counts as having no levels, even when some were read for it.
uint16_t DDFLevelCount(const DDFElementTable& table, uint16_t object) {
  if (object >= table.objects.size() || !table.objects[object].defined) return 0;
  return static_cast<uint16_t>(table.objects[object].levels.size());
}

uint16_t DDFTagCount(const DDFElementTable& table, uint16_t object, uint16_t level) {
  const Table::Level* found = FindLevel(table, object, level);
  if (found == nullptr) return 0;
  // A last tag without a name marks the level as open-ended and is not counted: four tags with the
  // last unnamed give 3. Unnamed tags further forward do count.
  const bool open_ended = !found->tags.empty() && found->tags.back().name.empty();
  return static_cast<uint16_t>(found->tags.size() - (open_ended ? 1 : 0));
}

uint16_t DDFSubItemCount(const DDFElementTable& table, const DDFElementCode& element) {
  const Table::Tag* tag = FindTag(table, element);
  return tag == nullptr ? 0 : static_cast<uint16_t>(tag->subItems.size());
}

// Checks a code from the object down and stops at the first part that is kAnyElement; parts below
// it are not looked at. The place holds null for the parts not reached. It is written only on
// success, and a null place makes this a plain test.
bool DDFLocateElement(const DDFElementTable& table, const DDFElementCode& element,
                      DDFElementPlace* place) {
  DDFElementPlace found;
  if (element.object >= table.objects.size()) return false;
  found.object = &table.objects[element.object];
  if (!found.object->defined) return false;
  if (element.level != kAnyElement) {
    found.level = FindLevel(table, element.object, element.level);
    if (found.level == nullptr || !found.level->defined) return false;
  }
  if (found.level != nullptr && element.tag != kAnyElement) {
    found.tag = FindTag(table, element);
    if (found.tag == nullptr || !found.tag->defined) return false;
  }
  if (found.tag != nullptr && element.item != kAnyElement &&
      element.item >= found.tag->subItems.size()) {
    return false;
  }
  if (place != nullptr) *place = found;
  return true;
}

KXStatus DDFGetTagName(const DDFElementTable& table, const DDFElementCode& element,
                       std::string* name, uint32_t* flags) {
  // The level is tested apart from the tag so that the two errors can be told from each other.
  if (FindLevel(table, element.object, element.level) == nullptr) {
    return KXReportError(kInvalidSetting, "Object/level out of range");
  }
  const Table::Tag* tag = FindTag(table, element);
  if (tag == nullptr) return KXReportError(kInvalidSetting, "Item out of range");
  if (name != nullptr) *name = tag->name;
  // Only the very first tag of the table, with object, level and tag all 0, goes without
  // kNotFirst.
  const bool first = element.object == 0 && element.level == 0 && element.tag == 0;
  if (flags != nullptr) *flags = tag->flags | (first ? 0 : Table::kNotFirst);
  return 0;
}

// Here name must point to a string, whereas DDFGetTagName accepts null.
KXStatus DDFGetSubItemName(const DDFElementTable& table, const DDFElementCode& element,
                           std::string* name) {
  // The call is made for its checks. Once it succeeds, FindTag is known to find the tag and its
  // result can be used without a test.
  RETURN_IF_ERROR(DDFGetTagName(table, element, nullptr));
  const auto& items = FindTag(table, element)->subItems;
  if (element.item >= items.size()) return KXReportError(kInvalidSetting, "SubItem out of range");
  *name = items[element.item].name;
  return 0;
}

// Gives the text of a code and a readable name for it. Both results are written at the end, after
// all lookups have succeeded, and either pointer may be null.
KXStatus DDFDescribeElement(const DDFElementTable& table, const DDFElementCode& element,
                            std::string* code, std::string* name) {
  DDFElementCode named = element;
  if (element.tag == kAnyElement) {
    const Table::Level* level = FindLevel(table, element.object, element.level);
    for (uint16_t tag = 0; level != nullptr && tag < level->tags.size(); ++tag) {
      // For any tag the first one marked "*" lends its name; the test on named.tag keeps later
      // ones from replacing it. If none is marked, the tag stays kAnyElement and DDFGetTagName
      // decides the outcome.
      if (named.tag == kAnyElement && (level->tags[tag].flags & Table::kRepeated) != 0) {
        named.tag = tag;
      }
    }
    // The item is dropped along with the tag, since an item's name belongs to one particular tag.
    named.item = kAnyElement;
  }
  std::string text;
  RETURN_IF_ERROR(DDFGetTagName(table, named, &text));
  if (named.item != kAnyElement) {
    std::string item;
    RETURN_IF_ERROR(DDFGetSubItemName(table, named, &item));
    // The tag "Street" with the sub-item "Type" is described as "Street (Type)".
    text += " (" + item + ")";
  }
  // The code is made from the element as it was asked for, not from the tag that lent its name.
  if (code != nullptr) *code = DDFElementToText(element);
  if (name != nullptr) *name = std::move(text);
  return 0;
}
