#include "apps/zelmigrate/conversion/options.h"

#include <algorithm>

#include "apps/zelmigrate/conversion/lines.h"
#include "kernel/text/characters.h"
#include "kernel/text/scanning.h"
#include "kernel/text/text.h"

namespace migration {

namespace {

constexpr std::pair<const char*, const char*> kFixedOptions[] = {
    {"AllowPartialAddress", "Yes"}, {"ElementExtras", ""},     {"FlattenDiacritics", "No"},
    {"InvalidateAncillary", "Yes"}, {"ReadOnlyAddress", "No"},
};

constexpr char kLineTerminator[] = "{,} C11{^} A11{^} X11{.^.}";

// With blanks behind the commas and without; each for no initials with a point, the second only,
// and both. In "N21{, ^. }" the "^" stands for the element.
constexpr const char* MIGSeparatorTexts[2][3] = {
    {"{, } N23{, ^ } N21{, ^ } N22{, ^ } C11{ ^ } P11{, ^ } P21{, ^ } X11{ ^ } A11{ ^ }",
     "{, } N23{, ^ } N21{, ^ } N22{, ^. } C11{ ^ } P11{, ^ } P21{, ^ } X11{ ^ } A11{ ^ }",
     "{, } N23{, ^ } N21{, ^. } N22{, ^. } C11{ ^ } P11{, ^ } P21{, ^ } X11{ ^ } A11{ ^ }"},
    {"{,} N23{,^ } N21{,^ } N22{,^ } C11{ ^ } P11{,^ } P21{,^ } X11{ ^ } A11{ ^ }",
     "{,} N23{,^ } N21{,^ } N22{,^. } C11{ ^ } P11{,^ } P21{,^ } X11{ ^ } A11{ ^ }",
     "{,} N23{,^ } N21{,^. } N22{,^. } C11{ ^ } P11{,^ } P21{,^ } X11{ ^ } A11{ ^ }"},
};

// A "}" would end a text early. In an element's entry each of the others stands for the element.
constexpr char kNeverInTerminators[] = "}";
constexpr char kNeverInSeparators[] = "}^*\xAC";

// ---- Lists of elements

std::vector<std::string> ConvertOldList(Layout& layout, const std::string& key) {
  layout.log.Extended("\n" + key + " = " + layout.Read(key).substr(0, kLongestOldValue));
  return MIGConvertLine(layout, LineKind::kElementList, layout.ReadElements(key));
}

void WriteList(Layout& layout, const char* key, const std::vector<std::string>& elements) {
  if (elements.empty()) {
    layout.Remove(key);  // the layout that this one replaces may have had such a list
    return;
  }
  const std::string text = kernel::Join(elements, " ");
  layout.log.Extended("\n_____________" + text);
  layout.Write(key, text);
}

void ConvertLists(Layout& layout) {
  std::vector<std::string> abbreviated = ConvertOldList(layout, "Abbreviate");
  if (layout.has_forename_initial) abbreviated.emplace_back("N21");
  if (layout.has_second_initial) abbreviated.emplace_back("N22");
  if (std::ranges::count(abbreviated, "L11") > 0) abbreviated.emplace_back("L12");
  WriteList(layout, "AbbreviateItem", abbreviated);

  WriteList(layout, "CapitaliseItem", ConvertOldList(layout, "Capitalise"));

  std::vector<std::string> excluded = ConvertOldList(layout, "Exclude");
  // PNRL: localities that the post does not require were wanted all the same.
  if (!layout.IsOn("PNRL")) excluded.emplace_back("L32");
  if (layout.no_county == NoCounty::kAlways) excluded.emplace_back("L11");
  if (layout.no_county != NoCounty::kNever) excluded.emplace_back("L12");
  if (!layout.extras.empty()) excluded.push_back(layout.extras);
  WriteList(layout, "ExcludeItem", excluded);
}

// ---- Characters, which the old layouts give by their codes

char OldCharacter(Layout& layout, const char* key) { return static_cast<char>(layout.Number(key)); }

void ShowOldValue(Layout& layout, const std::string& key) {
  layout.log.Extended("\n" + key + " = " + layout.Read(key));
}

void WriteAndShow(Layout& layout, const std::string& key, const std::string& value) {
  layout.Write(key, value);
  layout.log.Extended("\n" + layout.prefix + key + " = " + value);
}

void WarnOfUnusualCharacter(Layout& layout, const std::string& use, char character) {
  layout.log.Warning(
      "This layout " + use + ": '" + character +
      "'\n               CARE:  This has been reproduced in the new layout, however it may be\n"
      "               automatically removed if this file is edited using the configuration "
      "editor.\n");
}

// The character that takes the place of the usual comma.
char InPlaceOfComma(Layout& layout, char wanted, const char* reserved, const std::string& use,
                    const std::string& unprintable_use) {
  const uint8_t plain = KXCharFoldTable[static_cast<uint8_t>(wanted)];
  if (plain < ' ' || plain > '~') {
    layout.log.Warning("An unprintable character was used to " + unprintable_use +
                       ".\n               This has been replaced by a comma.");
    return ',';
  }
  if (kernel::IsAmong(wanted, reserved)) {
    layout.log.Warning(std::string("The character '") + wanted + "' cannot be used to " + use +
                       " in Zim V6.\n               This has been replaced by a comma.");
    return ',';
  }
  if (wanted != ',') {
    WarnOfUnusualCharacter(layout, "uses a non-standard character to " + use, wanted);
  }
  return wanted;
}

void ConvertPadding(Layout& layout) {
  const char padding = OldCharacter(layout, "LinePad");
  std::string code;
  if (padding != '\0') {
    ShowOldValue(layout, "LinePad");
    code = kernel::Format("0x%x", static_cast<uint8_t>(padding));
  }
  if (padding != '\0' && padding != ' ') {
    layout.log.Warning(
        "This layout uses a non-standard character to pad lines: " + code +
        "\n               CARE: This value may be automatically removed if this configuration "
        "file\n               is edited using the configuration editor.\n");
  }
  layout.Write("PaddingCharacter", code);
}

void ConvertLineEnd(Layout& layout) {
  const char line_end = OldCharacter(layout, "LineEnd");
  ShowOldValue(layout, "LineEnd");
  if (line_end != '\0') {
    std::string terminator = kLineTerminator;
    std::ranges::replace(terminator, ',',
                         InPlaceOfComma(layout, line_end, kNeverInTerminators, "terminate lines",
                                        "terminate lines (the LineEnd setting)"));
    WriteAndShow(layout, "LineTerminator", terminator);
  }
  layout.WriteFlag("TerminateLines", line_end != '\0');
}

std::string ChooseSeparators(Layout& layout, bool is_compact) {
  const Log& log = layout.log;
  size_t initials = 0;
  if (layout.after_initial != '\0') {
    initials = layout.has_forename ? 1 : 2;
    log.Extended(layout.has_forename
                     ? "\n                     with a character following the 2nd name initial"
                     : "\n                     with a character following both name initials");
  }
  if (is_compact) {
    log.Extended(
        ",\n                     with no spaces between separated fields, where appropriate");
  }
  log.Extended(
      ".\n                     (Unset or change the \"Separate address elements\" in the\n"
      "                     configuration editor to control element separation.\n"
      "                     NOTE: Non-standard characters may be automatically removed\n"
      "                     by the configuration editor.)");
  return MIGSeparatorTexts[is_compact][initials];
}

// Where the character stands that is written behind an element.
size_t PlaceBehind(const std::string& separators, const char* element) {
  return separators.find('^', separators.find(element)) + 1;
}

void ConvertSeparation(Layout& layout) {
  char field_end = OldCharacter(layout, "FieldEnd");
  ShowOldValue(layout, "FieldEnd");
  if (field_end != '\0') {
    field_end = InPlaceOfComma(layout, field_end, kNeverInSeparators, "separate elements",
                               "separate elements in this layout (FieldEnd)");
  }
  const bool separates = field_end != '\0' || layout.after_initial != '\0' ||
                         layout.after_surname != '\0' || layout.has_department;
  layout.WriteFlag("SeparateElements", separates);
  if (!separates) return;

  layout.log.Extended("\nElement separation:  Address elements will be separated");
  const bool is_compact = field_end != '\0' && layout.IsOn("SuppressSpace");
  std::string text = ChooseSeparators(layout, is_compact);
  const size_t behind_forename = PlaceBehind(text, "N21");
  const size_t behind_second_initial = PlaceBehind(text, "N22");
  if (layout.has_department) text += " O21{: ^ }";
  if (field_end != '\0') std::ranges::replace(text, ',', field_end);

  if (layout.after_initial != '\0' && layout.after_initial != '.') {
    if (layout.has_forename_initial) text[behind_forename] = layout.after_initial;
    text[behind_second_initial] = layout.after_initial;
    WarnOfUnusualCharacter(layout, "uses a non-standard character after a name initial",
                           layout.after_initial);
  }
  if (layout.after_surname != '\0') {
    text += kernel::Format(" N11{%c%s^%c }", field_end != '\0' ? field_end : ',',
                           is_compact ? "" : " ", layout.after_surname);
    WarnOfUnusualCharacter(layout, "appends the surname with a non-standard letter",
                           layout.after_surname);
  }
  WriteAndShow(layout, "ElementSeparator", text);
}

}  // namespace

void MIGConvertOptions(Layout& layout) {
  for (const auto& [key, value] : kFixedOptions) layout.Write(key, value);
  ConvertLists(layout);
  layout.log.Write("\n");
  ConvertPadding(layout);
  ConvertLineEnd(layout);
  ConvertSeparation(layout);
}

}  // namespace migration
