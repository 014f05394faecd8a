#include "apps/zelmigrate/conversion/sections.h"

#include <algorithm>

#include "apps/zelmigrate/conversion/data_mapping.h"
#include "apps/zelmigrate/conversion/lines.h"
#include "apps/zelmigrate/conversion/options.h"
#include "apps/zelmigrate/conversion/settings.h"
#include "kernel/error.h"
#include "kernel/ini/ini_lines.h"
#include "kernel/ini/layout_lines.h"
#include "kernel/logs/log.h"
#include "kernel/program/start.h"
#include "kernel/text/characters.h"
#include "kernel/text/text.h"

namespace migration {

namespace {

constexpr size_t kLongestOldName = 70;
// A count beyond this is damage, and would fill the configuration with empty lines.
constexpr int kMostOldLines = 1000;

// Whoever picked the wrong file learns so at the top of the log.
void WarnOfStrangeContent(std::string_view old_file, Log& log) {
  constexpr std::string_view kTextControls = "\t\n\f\r\x1A";
  const bool is_binary = std::ranges::any_of(old_file, [&](char c) {
    return static_cast<uint8_t>(c) < ' ' && kTextControls.find(c) == std::string_view::npos;
  });
  if (is_binary)
    log.Warning("The input file holds binary data; it may be damaged or of another kind.");

  if (old_file.find(kernel::kUnknownLetter) != old_file.npos) {
    log.Warning(
        "The input file has letters that Western European languages lack.\n"
        "               The new layouts cannot hold them.");
  }

  size_t longest = 0, length = 0;
  for (char c : old_file) {
    length = c == '\r' || c == '\n' ? 0 : length + 1;
    longest = std::max(longest, length);
  }
  constexpr size_t kLongestOldFileLine = 2 * kLongestOldValue;
  if (longest > kLongestOldFileLine) {
    log.Warning(
        kernel::Format("The input file has a line of %zu characters; it may be damaged.", longest));
  }
}

// The old programs passed over them too, but somebody has written them.
void WarnOfUnreadLines(const KXIni& input, Log& log) {
  constexpr size_t kMostQuoted = 5, kLongestQuote = 60;
  kernel::NameSet sections, keys;
  std::string quoted;
  size_t number = 0, count = 0;
  bool is_hidden = false;  // by a section of the same name further up
  const std::string text = kernel::IniToText(input);
  for (const kernel::IniLine& line : kernel::IniTextLines(text)) {
    ++number;
    const std::string_view content = kernel::Trim(line.text);
    bool is_read = content.empty() || content == "\x1A" || kernel::IsIniComment(content);
    if (kernel::IsIniHeader(line.text)) {
      const std::string name(kernel::Trim(line.section));
      is_read = !name.empty() && sections.insert(name).second;
      is_hidden = !is_read;
      keys.clear();
    } else if (is_hidden || kernel::IsFurtherIniLine(line.text)) {
      is_read = true;  // or told of with what stands above
    } else if (!line.key.empty()) {
      is_read = keys.emplace(line.key).second;
    }
    if (is_read) continue;
    if (++count > kMostQuoted) continue;
    quoted += kernel::Format("\n               line %zu: ", number) +
              kernel::Printable(content.substr(0, kLongestQuote));
  }
  if (count == 0) return;
  if (count > kMostQuoted) quoted += "\n               ...";
  log.Warning(
      "The input file has damaged lines, or names that stand further up already.\n"
      "               These have been left out, and all that is in such a section:" +
      quoted);
}

// Where two old names differ only in what a new one cannot have, a number tells them apart.
std::string NameOfSection(std::string old_name, const std::vector<NewLayout>& made) {
  // In the list of hot keys a comma ends the name: "ALT+U [Imported-Main,GBR]".
  std::ranges::replace(old_name, ',', '_');
  std::string name, number;
  const auto has_name = [&](const NewLayout& other) {
    return kernel::EqualNoCase(other.name, name);
  };
  for (int i = 2; name.empty() || std::ranges::any_of(made, has_name); ++i) {
    name = "Imported-" + old_name.substr(0, kLongestOldName - number.size()) + number;
    number = " " + std::to_string(i);
  }
  return name;
}

KXStatus MIGCreateSection(Layout& layout, const std::vector<NewLayout>& made) {
  std::string comment = layout.Read("Comment");
  if (comment.empty()) comment = "(Converted from a UK configuration file -- no previous comment)";
  if (kernel::EqualNoCase(layout.old_section, KXDefaultSection())) {
    layout.new_section = KXDefaultSection();
    comment += " (Converted from UK INI file)";
  } else {
    layout.new_section = NameOfSection(layout.old_section, made);
  }
  if (const KXStatus status = KXIniAddSection(layout.output, layout.new_section.c_str(), nullptr)) {
    layout.log.Error("UNABLE TO CREATE NEW SECTION");
    return status;
  }

  layout.log.Write(" -> \"[" + layout.new_section + "]\"\n");
  if (kernel::HasLayout({layout.output, layout.new_section, layout.prefix})) {
    layout.log.Warning("The output file had this layout already.  It has been replaced.");
  }
  layout.Write("Comment", comment.substr(0, kLongestOldValue));
  // These tell the editor that the section is a layout, in the first form of address.
  layout.Write("Configured", "200");
  layout.Write("CDFVersion", "1");
  layout.Write("CDFVariation", "1");
  return 0;
}

NoCounty ReadNoCounty(Layout& layout) {
  const std::string setting = layout.ReadInherited("NoCounty");
  if (kernel::EqualNoCase(setting, "IfOptional")) return NoCounty::kIfOptional;
  return kernel::EqualNoCase(setting, "Always") ? NoCounty::kAlways : NoCounty::kNever;
}

void WarnOfUnreadKeys(Layout& layout) {
  // These say how other settings are meant, and mean nothing without them.
  for (const char* key : {"ConvertNIGrids", "DataSets", "SuppressSpace"}) (void)layout.Has(key);
  const std::vector<std::string> unread = layout.UnreadKeys();
  if (unread.empty()) return;
  layout.log.Warning("These settings have been left out: " + kernel::Join(unread, ", "));
}

KXStatus ConvertLayout(Layout& layout, uint16_t input_type, const std::vector<NewLayout>& made) {
  RETURN_IF_ERROR(MIGChooseDataMapping(layout, input_type));
  RETURN_IF_ERROR(MIGCreateSection(layout, made));
  layout.no_county = ReadNoCounty(layout);

  MIGConvertLines(layout, LineKind::kAddress);
  if (layout.addenza_lines > 0 && MIGCheckDataSets(layout)) {
    layout.log.Write("\n");
    MIGConvertLines(layout, LineKind::kAddenza);
  } else {
    layout.addenza_lines = 0;
  }
  layout.Write("AddressLineCount", std::to_string(layout.address_lines + layout.addenza_lines));
  layout.Write("AddenzaLines", std::to_string(layout.addenza_lines));

  MIGConvertOptions(layout);
  MIGConvertPasteKeys(layout);
  const KXStatus status = MIGConvertSettings(layout);
  WarnOfUnreadKeys(layout);
  return status;
}

KXStatus ConvertSection(Layout layout, uint16_t input_type, std::vector<NewLayout>& made) {
  const std::string name = "\"[" + layout.old_section + "]\"";
  const auto count = [&](const char* key) {
    return static_cast<uint16_t>(std::clamp(layout.Number(key), 0, UINT16_MAX));
  };
  layout.address_lines = count("AddressLines");
  layout.addenza_lines = count("AddenzaLines");
  if (layout.address_lines == 0) {
    layout.log.Write("\nNo address layout in section:  " + name + "\n" + kRule);
    if (layout.Has("Line1")) {
      layout.log.Warning("It has lines, but no \"AddressLines\" that says how many.");
    }
    return 0;
  }

  layout.log.Write("\nPROCESSING SECTION: " + name);
  KXStatus status = 0;
  if (const int lines = layout.address_lines + layout.addenza_lines; lines > kMostOldLines) {
    layout.log.Error(kernel::Format("A layout cannot have %d lines.  Section omitted.", lines));
  } else {
    status = ConvertLayout(layout, input_type, made);
    made.push_back({layout.new_section, layout.prefix});
  }
  layout.log.Write("\n\nFINISHED SECTION " + name + "\n" + kRule);
  return status;
}

}  // namespace

KXStatus MIGConvertSections(std::string_view old_file, uint16_t input_type, KXIni output, Log& log,
                            std::vector<NewLayout>& made) {
  return kernel::AtDoor([&] {
    WarnOfStrangeContent(old_file, log);
    KXIni input = kernel::IniFromText(old_file);
    KXIniSetMode(input, kIniNoDefault);
    KXIniSetMode(output, kIniNoDefault);
    const std::vector<std::string> sections = kernel::IniSections(input);
    if (sections.empty()) {
      log.Error(
          " Input file does not contain any sections.\n\n"
          "                ************************\n"
          "                ** ABORTING MIGRATION **\n"
          "                ************************\n");
      return kNoSections;
    }
    WarnOfUnreadLines(input, log);

    log.Write(input_type == 0 ? "\n\nInput file type determined automatically..."
                              : "\n\nInput file type specified manually...");
    if (input_type == 0) input_type = DetectInputType(input, log);
    for (const std::string& section : sections) {
      RETURN_IF_ERROR(ConvertSection({input, output, log, section}, input_type, made));
    }
    return 0;
  });
}

}  // namespace migration
