#include "apps/zelmigrate/conversion/lines.h"

#include <algorithm>

#include "apps/zelmigrate/conversion/element_tables.h"
#include "apps/zelmigrate/conversion/names.h"
#include "kernel/text/scanning.h"
#include "kernel/text/text.h"

namespace migration {

namespace {

using Tokens = std::vector<std::string_view>;
using kernel::StartsWithNoCase;

bool IsExtraMark(char c) { return c == 'X' || c == 'x'; }

void SplitAtBlanks(std::string_view text, Tokens* tokens) {
  for (size_t at = kernel::SkipBlanks(text, 0); at < text.size();) {
    const size_t end = kernel::WordEnd(text, at);
    tokens->push_back(text.substr(at, end - at));
    at = kernel::SkipBlanks(text, end);
  }
}

// In an address line a name definition is one token, whatever blanks it holds.
Tokens MIGSplitTokens(Log& log, LineKind kind, std::string_view text) {
  Tokens tokens;
  while (kind != LineKind::kAddenza) {
    const size_t name = kernel::FindNoCase(text, kNameStart);
    if (name == std::string_view::npos) break;
    const size_t start = IsExtraMark(kernel::CharAt(text, name - 1)) ? name - 1 : name;
    SplitAtBlanks(text.substr(0, start), &tokens);

    const size_t end = text.find(kNameEnd, name + kNameStart.size());
    if (end == std::string_view::npos) {
      log.Error(
          "Badly formed name definition (no terminating '~' following \"PERS~\")\n"
          "               Abandoning rest of line.");
      return tokens;
    }
    tokens.push_back(text.substr(start, end + 1 - start));
    text.remove_prefix(end + 1);
  }
  SplitAtBlanks(text, &tokens);
  return tokens;
}

bool IsWidth(std::string_view token) {
  return token.size() > 1 && StartsWithNoCase(token, "W") &&
         kernel::SkipWhile(token, 1, kernel::IsDigit) == token.size();
}

// A width, a literal or "...": it shapes a line, and in a list of elements would spoil the layout.
bool IsLineOnly(std::string_view token) {
  return IsWidth(token) || StartsWithNoCase(token, "L") || token == "...";
}

// A small x stays, and spoils its token.
std::string_view WithoutExtraMark(std::string_view token) {
  return token.substr(token.starts_with('X') ? 1 : 0);
}

// "LMain,Street" becomes "TMain_Street": a comma would end the item.
std::string ConvertLiteral(std::string_view token) {
  std::string item = "T" + std::string(token.substr(1));
  std::ranges::replace(item, ',', '_');
  return item;
}

void AdjustOrganisation(Layout& layout, std::string& elements) {
  if ((layout.data_sets & kBusiness) != 0) {
    layout.Write("ConditionalFormat", "HalvornOrgPref");
    return;
  }
  elements = "O11 O21";
  layout.has_department = true;
  layout.log.Warning(
      "This layout includes the Organisation.  Previously this automatically\n"
      "               included \": {department}\" as part of the single organisation field.\n"
      "               In Zim V6 organisation and department are returned as individual fields.\n"
      "               These have both been included in the layout, with a colon preceding\n"
      "               department.  Please check that this behaviour is as expected.");
}

void MIGAdjustGrid(Layout& layout, std::string_view token, std::string& items) {
  if (layout.has_land_format && token.size() == kOldCodeLength) items = "GBRGRD.OSLand";
  if (layout.irish_grids == IrishGrids::kConverted) {
    constexpr std::string_view kRaw = "Raw";
    for (size_t at; (at = items.find(kRaw)) != std::string::npos;) {
      items.replace(at, kRaw.size(), "OS");
    }
  } else if (layout.irish_grids == IrishGrids::kOldFormat || layout.has_land_format) {
    layout.log.Error(
        "This layout used an old format for Northern Irish coordinates which is no longer\n"
        "               supported.\n"
        "               Standard UK reference grids have been used instead, and these will return\n"
        "               different results than the old format for Northern Irish grid values.");
  }
}

std::optional<std::string> TranslateAddressToken(Layout& layout, LineKind kind,
                                                 std::string_view token) {
  if (StartsWithNoCase(token, "L")) return ConvertLiteral(token);
  if (token == "...") return std::string(token);
  if (StartsWithNoCase(token, kNameStart)) return MIGConvertName(layout, token);
  const auto translation = NewAddressElements(token);
  if (!translation) return std::nullopt;

  std::string elements(*translation);
  if (StartsWithNoCase(token, "PERS")) UseForename(layout);
  if (StartsWithNoCase(token, "ORGA")) AdjustOrganisation(layout, elements);
  if (StartsWithNoCase(token, "COUN")) {
    // A line would print the county that it names, although the layout excludes it.
    const bool is_unwanted = layout.no_county == NoCounty::kAlways && kind == LineKind::kAddress;
    if (is_unwanted) return "";
    if (layout.no_county == NoCounty::kNever) elements += " L12";
  }
  return elements;
}

std::optional<std::string> TranslateAddenzaToken(Layout& layout, std::string_view token) {
  const auto translation = NewAddenzaItems(token);
  if (!translation) return std::nullopt;

  std::string items(*translation);
  if (StartsWithNoCase(token, "GRID")) MIGAdjustGrid(layout, token, items);
  if (StartsWithNoCase(token, "DBPM")) {
    layout.log.Error(
        "This layout includes fields from the DBPM Addenza set.\n"
        "               Comparable information is held in the V6 GBRQAL Addenza set,\n"
        "               however the values do not map directly.\n"
        "               You should manually configure the GBRKXL fields as you require.\n"
        "               The previous DBPM values have not been included in the new layout.");
  }
  if (StartsWithNoCase(token, "WARD")) {
    layout.log.Warning(
        "This layout includes fields from the WARD Addenza set.\n"
        "               These fields appear in two V6 Addenza sets: GBRGOV and GBRHEL;\n"
        "               the fields in this layout have been mapped to the GBRGOV values;\n"
        "               you will need to modify this if you are using the GBRHEL dataset.");
  }
  return items;
}

std::optional<std::string> TranslateToken(Layout& layout, LineKind kind, std::string_view token) {
  if (kind == LineKind::kElementList && IsLineOnly(token)) return std::nullopt;
  if (IsWidth(token)) return std::string(token);
  return kind == LineKind::kAddenza ? TranslateAddenzaToken(layout, token)
                                    : TranslateAddressToken(layout, kind, token);
}

// Nothing for a token that is dropped.
std::vector<std::string> MIGConvertElement(Layout& layout, LineKind kind, std::string_view token) {
  const std::optional<std::string> translation = TranslateToken(layout, kind, token);
  if (!translation) {
    layout.log.Error((kind == LineKind::kAddenza
                          ? "Unsupported UK Addenza element (item ignored): \""
                          : "Unmatched UK element (item ignored): \"") +
                     std::string(token) + "\"");
    return {};
  }
  if (translation->empty()) return {""};
  Tokens elements;
  SplitAtBlanks(*translation, &elements);
  return {elements.begin(), elements.end()};
}

std::string ConvertOldLine(Layout& layout, LineKind kind, const std::string& key) {
  Log& log = layout.log;
  log.Write("\n" + key);
  log.Extended(" = " + layout.Read(key).substr(0, kLongestOldValue));
  if (layout.Read(key).empty()) {
    log.Write("\n<writing empty output line>");
    log.Error("Missing \"" + key + "\" definition in layout.");
    return {};
  }

  const bool is_address = kind == LineKind::kAddress;
  const std::string line = kernel::Join(
      MIGConvertLine(layout, kind, layout.ReadElements(key), is_address ? &layout.extras : nullptr),
      ",");
  log.Extended((is_address ? "\n________" : "\n________________") + line + "\n");
  return line;
}

// A line of DataSets that does not name a set says something about the set before it.
void CheckQualifier(Layout& layout, const std::string& set_line, const std::string& qualifier) {
  if (set_line.find("GRID") == std::string::npos) {
    layout.log.Warning(
        "The following Addenza qualifier is either defunct or unsupported in Zim V6:\n"
        "               \"" +
        set_line + "\" \"" + qualifier + "\"");
  } else if (qualifier.starts_with("FORMAT:") && qualifier.find("LAND") != std::string::npos) {
    layout.has_land_format = true;
  } else {
    layout.log.Warning(
        "The following GRID qualifier is no longer supported in Zim V6:\n               \"" +
        qualifier +
        "\"\n               Please check that the coords returned are still correct for your "
        "purpose.");
  }
}

}  // namespace

std::vector<std::string> MIGConvertLine(Layout& layout, LineKind kind, std::string_view text,
                                        std::string* extras) {
  std::vector<std::string> elements;
  for (std::string_view marked : MIGSplitTokens(layout.log, kind, text)) {
    const std::string_view token = WithoutExtraMark(marked);
    const bool is_extra = extras != nullptr && IsExtraMark(marked[0]) && !IsLineOnly(token);
    for (std::string& element : MIGConvertElement(layout, kind, token)) {
      if (is_extra) extras->append(element).append(" ");
      elements.push_back(std::move(element));
    }
  }
  return elements;
}

void MIGConvertLines(Layout& layout, LineKind kind) {
  const bool is_address = kind == LineKind::kAddress;
  const int count = is_address ? layout.address_lines : layout.addenza_lines;
  const int lines_before = is_address ? 0 : layout.address_lines;
  for (int i = 1; i <= count; ++i) {
    const std::string old_key = (is_address ? "Line" : "AddenzaLine") + std::to_string(i);
    layout.Write("AddressLine" + std::to_string(lines_before + i),
                 ConvertOldLine(layout, kind, old_key));
  }
}

bool MIGCheckDataSets(Layout& layout) {
  if (!layout.IsOn("DataSets")) {
    layout.log.Error(
        "***Missing \"DataSets\" definition for this layout.\n"
        "               ***Abandoning Addenza lines.");
    return false;
  }

  std::string set_line = "<none found>";
  for (const std::string& line : layout.DataSetLines()) {
    if (line.starts_with("DATASET:")) {
      set_line = line;
    } else {
      CheckQualifier(layout, set_line, line);
    }
  }

  const std::string grids = layout.ReadInherited("ConvertNIGrids");
  if (kernel::EqualNoCase(grids, "OSNI")) {
    layout.irish_grids = IrishGrids::kIrishGrid;
  } else if (kernel::IsTrue(grids)) {
    layout.irish_grids = IrishGrids::kConverted;
  }
  return true;
}

}  // namespace migration
