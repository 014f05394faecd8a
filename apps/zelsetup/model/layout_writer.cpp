// The lines of a layout's section, and which of them are written.
#include <algorithm>
#include <unordered_map>
#include <unordered_set>

#include "apps/zelsetup/model/configuration.h"
#include "apps/zelsetup/model/layout.h"
#include "kernel/date.h"
#include "kernel/text/scanning.h"
#include "kernel/text/text.h"

using zelsetup::PasteMode;
using zelsetup::SectionLine;
using zelsetup::SectionLines;

namespace {

// Contents writes the hot key under this name and WriteSection compares against it, because this
// key goes through SetLayoutHotKey instead of WriteLayoutKey.
constexpr char kLayoutHotKey[] = "HotKey";
constexpr char kUsualSecondaryPostcode[] = "Never";

// What the default layout of a mapping with a subsidiary set has unless it says otherwise.
struct SubsidiaryText {
  const char* key;
  // A pointer to the member, so that one table serves both for reading the text in
  // SubsidiaryTextOf and for filling it in from SettleEmptyValues.
  std::string KXLayout::*member;
  const char* usual;
};
constexpr SubsidiaryText kSubsidiaryTexts[] = {
    {"SecondaryResultDisplay", &KXLayout::secondary_result_display, "Smart"},
    {"ExpandAllDatasetsPrompt", &KXLayout::expand_all_prompt,
     "Click here to display results from primary and secondary datasets"},
    {"ExpandSecondaryDataSetPrompt", &KXLayout::expand_secondary_prompt,
     "Click here to display results from secondary dataset"}};

const char* YesOrNo(bool value) { return value ? "Yes" : "No"; }
const char* TrueOrFalse(bool value) { return value ? "TRUE" : "FALSE"; }
std::string OrUsual(const std::string& value, const char* usual) {
  return value.empty() ? usual : value;
}

// A format set on the layout wins. An empty one is filled only if the mapping has a business data
// set: the base data set is asked first, then the first subsidiary, and the first entry of the
// first list that isn't empty is taken. The owner is dereferenced at once, so the layout must have
// one.
std::string ConditionalFormatOf(const KXLayout& layout) {
  const KXDataMap& mapping = *layout.owner;
  if (!layout.conditional_format.empty() || !mapping.HasBusinessDataSet()) {
    return layout.conditional_format;
  }
  for (const auto whose : {KXDataMap::DataSet::kBase, KXDataMap::DataSet::kFirstSubsidiary}) {
    const zelsetup::Lines offered =
        mapping.ReadDataSetList("GBRBUS", "UIConditionalFormats", whose);
    if (!offered.empty()) return offered.front();
  }
  return {};
}

std::string SubsidiaryTextOf(const KXLayout& layout, const SubsidiaryText& row) {
  // In any other layout an empty text stays empty, because the usual text is replaced by "" here.
  const bool has_usual = layout.IsDefault() && layout.owner->HasSubsidiaryDataSet();
  return OrUsual(layout.*row.member, has_usual ? row.usual : "");
}

// Addenza lines continue the numbers of the address lines.
template <typename Use>
void ForEachLine(const KXLayout& layout, Use use) {
  // With four address lines and two addenza lines, the addenza lines get the indexes 4 and 5, and
  // so the keys AddressLine5 and AddressLine6.
  int index = 0;
  for (const KXAddrLine& line : layout.address_lines) use(line, index++);
  for (const KXAddrLine& line : layout.addenza_lines) use(line, index++);
}

void AddPopupLines(const zelsetup::PopupOptions& popup, SectionLines& lines) {
  lines.push_back({"DirectSearch", TrueOrFalse(popup.direct_search)});
  lines.push_back({"DirectAccept", TrueOrFalse(popup.direct_accept)});
  lines.push_back({"PasteQuery", TrueOrFalse(popup.paste_query)});
  // Without a paste query neither the count nor the query lines are part of the contents.
  // WriteSection then leaves those already in the section alone, since IsKeyOfLine passes them
  // over.
  if (popup.paste_query) {
    lines.push_back({zelsetup::kQueryCountKey, std::to_string(popup.query_lines.size())});
    for (size_t i = 0; i < popup.query_lines.size(); ++i) {
      lines.push_back({zelsetup::QueryLineKey(i), zelsetup::ValueOfKeys(popup.query_lines[i])});
    }
  }
  lines.push_back({"InitialEngine", zelsetup::EngineName(popup.initial_engine)});
}

void AddAddressLines(const KXLayout& layout, SectionLines& lines) {
  // The count covers both kinds: four address lines and two addenza lines give AddressLineCount=6
  // and AddenzaLines=2, so the last two of the six are the addenza lines.
  const size_t count = layout.address_lines.size() + layout.addenza_lines.size();
  lines.push_back({"AddressLineCount", std::to_string(count)});
  lines.push_back({"AddenzaLines", std::to_string(layout.addenza_lines.size())});
  ForEachLine(layout, [&](const KXAddrLine& line, int index) {
    lines.push_back({"AddressLine" + std::to_string(index + 1), line.Value()});
  });
  // The index starts at 0 in memory and at 1 in the section.
  lines.push_back({"CDFVariation", std::to_string(layout.variation_index + 1)});
  lines.push_back({"CapitaliseItem", layout.CodesWith(KXAddrElem::kCapitalise)});
  lines.push_back({"AbbreviateItem", layout.CodesWith(KXAddrElem::kAbbreviate)});
  lines.push_back({"ExcludeItem", layout.CodesWith(KXAddrElem::kExclude)});
}

void AddFormatLines(const KXLayout& layout, SectionLines& lines) {
  lines.push_back({"SeparateElements", YesOrNo(layout.separate_elements)});
  lines.push_back({"ElementSeparator", layout.element_separator});
  lines.push_back({"RetentionElementSeparator", layout.retention_element_separator});
  lines.push_back({"PrependElementSeparator", layout.prepend_element_separator});
  lines.push_back({"SeparateElementSeparator", layout.separate_element_separator});
  lines.push_back({"ConditionalFormat", ConditionalFormatOf(layout)});
  lines.push_back({"TerminateLines", YesOrNo(layout.terminate_lines)});
  lines.push_back({"LineTerminator", layout.owner->settings.line_terminator});
  lines.push_back({"FlattenDiacritics", YesOrNo(layout.flatten_diacritics)});
  lines.push_back({"ElementExtras", layout.element_extras});
  lines.push_back(
      {"UseSecondaryPostcode", OrUsual(layout.secondary_postcode, kUsualSecondaryPostcode)});
  for (const SubsidiaryText& row : kSubsidiaryTexts) {
    // Other layouts don't get these keys at all, not even with an empty value.
    if (layout.IsDefault()) lines.push_back({row.key, SubsidiaryTextOf(layout, row)});
  }
  lines.push_back({"PaddingCharacter", layout.padding ? "0x20" : ""});
  lines.push_back({"MultiValueDPSeparator", OrUsual(layout.multi_value_separator, "|")});
  // The key has the opposite sense of the member: editing allowed is written as "No".
  lines.push_back({"ReadOnlyAddress", YesOrNo(!layout.address_editing_allowed)});
  lines.push_back({"AllowPartialAddress", YesOrNo(layout.allow_partial_address)});
  lines.push_back({"InvalidateAncillary", YesOrNo(layout.invalidate_ancillary)});
  lines.push_back({"UseExtendedRetention", YesOrNo(layout.extended_retention)});
}

std::string PasteModeValue(const KXLayout& layout) {
  const std::string mode = zelsetup::PasteModeName(layout.paste_mode);
  if (layout.paste_mode != PasteMode::kFile) return mode;
  const std::string& file = layout.paste_file;
  // A plus sign before the file name stands for appending. The file out.txt gives "File +out.txt",
  // or "File out.txt" if it is to be overwritten. A name that already begins with a plus doesn't
  // get a second one, and an empty name gets none.
  const bool appends = !layout.overwrite_paste_file && !file.empty() && !file.starts_with('+');
  return mode + (appends ? " +" : " ") + file;
}

// The default index of -1 is for sequences that belong to the layout as a whole; those of an
// address line pass its index, counted from 0.
SectionLine LineOfSequence(const KXKeySequence& sequence, int line_index = -1) {
  return {sequence.Key(line_index), sequence.Value(), sequence.further_lines};
}

void AddPasteLines(const KXLayout& layout, SectionLines& lines) {
  lines.push_back({"PasteMode", PasteModeValue(layout)});
  lines.push_back({"PasteSpeed", std::to_string(layout.paste_speed)});
  for (const KXKeySequence* sequence :
       {&layout.paste_key_begin, &layout.paste_key_end, &layout.paste_header, &layout.paste_footer,
        &layout.paste_select, &layout.paste_line}) {
    lines.push_back(LineOfSequence(*sequence));
  }
  ForEachLine(layout, [&](const KXAddrLine& line, int index) {
    lines.push_back(LineOfSequence(line.before, index));
    lines.push_back(LineOfSequence(line.after, index));
  });
}

// The date stands behind the comment.
void AddEditingDate(SectionLines& lines) {
  KXDate today;
  KXDateToday(&today);
  // The list must not be empty, as its front is read. Both callers see to that: Contents begins
  // with the comment, and WriteSection asks first. Among changed lines the comment may be missing,
  // and then the date comes first.
  const bool has_comment = lines.front().key == "Comment";
  lines.insert(lines.begin() + (has_comment ? 1 : 0),
               {"LastEdited", kernel::DateText("dddd, d mmmm yyyy", today)});
}

// Reading drops empty query lines and limits the counts, so the section may number these otherwise
// than the layout does. They are written together or not at all.
std::string_view KeyFamily(std::string_view key) {
  // "PasteQuery" itself is too short for this prefix and remains a family of its own. If
  // AddenzaLines goes from 1 to 2 while AddressLineCount stays at 6, both are written, as they
  // share a family.
  if (key.starts_with("PasteQueryL")) return zelsetup::kQueryCountKey;
  return key == "AddenzaLines" ? "AddressLineCount" : key;
}

// The first pass collects the families in which a line is new or different, the second copies all
// lines of those families in their old order, so a changed comment still comes first. Keys that
// only `before` has are not reported; WriteSection deals with them itself.
SectionLines ChangedLines(const SectionLines& before, const SectionLines& now) {
  std::unordered_map<std::string_view, const SectionLine*> old_lines;
  for (const SectionLine& line : before) old_lines.emplace(line.key, &line);
  // These views point into the keys of `now` or at constants, so `now` must outlive the set.
  std::unordered_set<std::string_view> families;
  for (const SectionLine& line : now) {
    const auto old = old_lines.find(line.key);
    if (old == old_lines.end() || *old->second != line) families.insert(KeyFamily(line.key));
  }
  SectionLines changed;
  std::copy_if(now.begin(), now.end(), std::back_inserter(changed),
               [&](const SectionLine& line) { return families.contains(KeyFamily(line.key)); });
  return changed;
}

zelsetup::Lines WholeValue(const SectionLine& line) {
  zelsetup::Lines lines = line.further_lines;
  lines.insert(lines.begin(), line.value);
  return lines;
}

// "AddressLine3" and "PasteLine3", but neither their counts nor "PasteQueryLine3".
bool IsKeyOfLine(std::string_view key) {
  // The key must not be empty, since its last character is read.
  return kernel::IsDigit(key.back()) && !key.starts_with("PasteQuery");
}

// Pasting looks for these in KXDefault when a layout's own section lacks them.
bool IsInheritedKey(std::string_view key) {
  return key.starts_with("Paste") && !key.starts_with("PasteQuery");
}

}  // namespace

const char* zelsetup::PasteModeName(PasteMode mode) {
  // The names are picked by the numeric value of the mode, so their order must match the
  // enumerators of PasteMode.
  constexpr const char* kNames[] = {"None", "Keypress", "File", "Clipboard"};
  return kNames[static_cast<size_t>(mode)];
}

SectionLines KXLayout::Contents() const {
  // The comment has to stay in front, where AddEditingDate looks for it. The date is not part of
  // the contents, or else every comparison in WriteSection would find a change on a new day.
  SectionLines lines = {
      {"Comment", comment}, {"Configured", "200"}, {kLayoutHotKey, CfgFormatHotKey(hot_key)}};
  AddPopupLines(popup, lines);
  AddAddressLines(*this, lines);
  AddFormatLines(*this, lines);
  AddPasteLines(*this, lines);
  return lines;
}

// The values that get written in place of empty ones are stored in the layout too, so that it
// agrees with its section. A second call changes nothing, because a value that isn't empty is
// kept.
void KXLayout::SettleEmptyValues() {
  conditional_format = ConditionalFormatOf(*this);
  secondary_postcode = OrUsual(secondary_postcode, kUsualSecondaryPostcode);
  for (const SubsidiaryText& row : kSubsidiaryTexts)
    this->*row.member = SubsidiaryTextOf(*this, row);
}

// Unlike WriteSection this gives all lines with the date, whether changed or not, and leaves
// in_section_ as it is. It does settle the layout's empty values.
std::vector<std::string> KXLayout::GetSectionLines() {
  SettleEmptyValues();
  SectionLines lines = Contents();
  AddEditingDate(lines);
  std::vector<std::string> written;
  for (const SectionLine& line : lines) written.push_back(line.key + "=" + line.value);
  return written;
}

std::vector<KXAddrLine::UnshownValues> KXLayout::UnshownValuesOfLines() const {
  std::vector<KXAddrLine::UnshownValues> values;
  ForEachLine(*this, [&](const KXAddrLine& line, int) { values.push_back(line.unshown_values); });
  return values;
}

// A list of towns that stayed with its number would be tried on the street, which fits none of
// them and would not be pasted at all.
KXStatus KXLayout::WriteUnshownValues(CCfgConfiguration& model) {
  std::vector<KXAddrLine::UnshownValues> values = UnshownValuesOfLines();
  if (values == unshown_in_section_) return 0;

  zelsetup::SectionKeys keys = model.Keys(name, owner->Name());
  // Runs to the longer of the two lists: if five lines have become three, the keys numbered 4 and
  // 5 are set to an empty list instead of keeping values for lines that are gone.
  for (size_t line = 0; line < std::max(values.size(), unshown_in_section_.size()); ++line) {
    for (size_t key = 0; key < KXAddrLine::kUnshownKeys.size(); ++key) {
      RETURN_IF_ERROR(keys.Set(KXAddrLine::kUnshownKeys[key] + std::to_string(line + 1),
                               line < values.size() ? values[line][key] : zelsetup::Lines()));
    }
  }
  // Reached only when every key was set. After an error the old values stay here, so the next call
  // finds the difference again and repeats the writing.
  unshown_in_section_ = std::move(values);
  return 0;
}

// Before the default layout changes a key that this one inherits, this one gets a key of its own
// with what has held for it so far. Its pages would not show that it had begun to paste otherwise.
KXStatus KXLayout::StopInheriting(CCfgConfiguration& model, const SectionLine& coming) const {
  const auto shown = std::ranges::find(in_section_, coming.key, &SectionLine::key);
  if (shown == in_section_.end()) return 0;
  // With kIniNoDefault only the layout's own section is searched; with 0 the search may fall back
  // to KXDefault.
  auto found = [&](uint32_t mode) {
    return zelsetup::SectionKeys(model.Remote().PrivateCopy(), name, owner->Name(),
                                 kIniPlainKeysToo | mode)
        .All(coming.key);
  };
  // A key of its own already shields this layout from the change.
  if (!found(kIniNoDefault).empty()) return 0;

  const zelsetup::Lines inherited = found(0);
  // If the default section lacks the key as well, what has held is the value in in_section_.
  const zelsetup::Lines so_far = inherited.empty() ? WholeValue(*shown) : inherited;
  // No key is needed if the default is about to get the same value. If "Keypress" was inherited
  // and "Clipboard" is coming, this layout gets its own PasteMode=Keypress.
  return so_far == WholeValue(coming) ? 0 : model.Keys(name, owner->Name()).Set(coming.key, so_far);
}

KXStatus KXLayout::WriteSection(CCfgConfiguration& model) {
  // This comes before the comparison below because the unshown values are not in Contents; a
  // change in them alone would otherwise be lost at the early return.
  RETURN_IF_ERROR(WriteUnshownValues(model));
  SettleEmptyValues();
  SectionLines contents = Contents();
  if (contents == in_section_) return 0;
  SectionLines changed = ChangedLines(in_section_, contents);
  if (!changed.empty()) AddEditingDate(changed);

  for (const SectionLine& line : changed) {
    // The other layouts must be seen to before the default's key is written, as StopInheriting
    // still has to read the old value from the default section.
    if (IsDefault() && IsInheritedKey(line.key)) {
      for (const auto& other : owner->Layouts()) {
        if (!other->IsDefault()) RETURN_IF_ERROR(other->StopInheriting(model, line));
      }
    }
    RETURN_IF_ERROR(line.key == kLayoutHotKey
                        ? model.SetLayoutHotKey(name, owner->Name(), hot_key)
                        : model.WriteLayoutKey(*this, line.key, WholeValue(line)));
  }
  // Nor does a key stay for a line that is no longer there.
  for (const SectionLine& line : in_section_) {
    const auto is_same = [&](const SectionLine& other) { return other.key == line.key; };
    // When five address lines become three, AddressLine4 and AddressLine5 are still in in_section_
    // but not in the contents, and are written with an empty list. Keys without a line number are
    // left as they are.
    if (!IsKeyOfLine(line.key) || std::ranges::any_of(contents, is_same)) continue;
    RETURN_IF_ERROR(model.WriteLayoutKey(*this, line.key, {}));
  }
  // Last of all, so that after a failed write the next call still compares with the old contents
  // and tries again.
  in_section_ = std::move(contents);
  return 0;
}
