#include "install-support/multiline.h"

namespace install_support {

bool LinesMatch(std::string_view a, std::string_view b, size_t compare_length) {
  return kernel::EqualNoCase(a.substr(0, compare_length), b.substr(0, compare_length));
}

KXStatus SetValueText(KXIni* settings, const char* section, const char* keyword, const char* text) {
  return TracedAndLogged("KXIsi_IniSetString", keyword, [&] {
    Log("%s", kernel::OrEmpty(text));
    RETURN_IF_ERROR(Require(settings != nullptr && text != nullptr, "No settings or no value"));
    RETURN_IF_ERROR(RequireSection(section));
    return kernel::IniSetLines(*settings, section, keyword, LinesOf(text));
  });
}

KXStatus UpdateMultilineEx(KXIni& settings, const char* section, const char* keyword,
                           const char* alternative, const std::string& line, size_t compare_length,
                           std::string* old_line) {
  KXApiTraceFunction("UpdateMultiline");
  Log("> UpdateMultiline (%s)", kernel::OrEmpty(keyword));
  if (compare_length == 0 || line.empty()) return 0;

  if (old_line != nullptr) old_line->clear();
  Lines lines = kernel::IniLines(settings, section, keyword);
  if (lines.empty() && alternative != nullptr) {
    lines = kernel::IniLines(settings, section, alternative);
  }

  std::string text;
  bool is_placed = false;
  for (const std::string& present : lines) {
    Log("Read %zu [%s]", text.size(), present.c_str());
    if (present.empty()) continue;
    const bool is_replaced = !is_placed && LinesMatch(present, line, compare_length);
    if (is_replaced) {
      if (old_line != nullptr) *old_line = present;
      Log("Replace %zu [%s]", text.size(), line.c_str());
      is_placed = true;
    }
    text.append(is_replaced ? line : present).append("\n");
  }
  if (is_placed) {
    text.pop_back();
  } else {
    Log("Add %zu [%s]", text.size(), line.c_str());
    text += line;
  }

  const KXStatus status = SetValueText(&settings, section, keyword, text.c_str());
  Log("< UpdateMultiline = %d", status);
  return status;
}

KXStatus RemoveMultiline(KXIni& settings, const char* section, const char* keyword,
                         const std::string& line, size_t compare_length) {
  KXApiTraceFunction("RemoveMultiline");
  Log("> RemoveMultiline (%s)", kernel::OrEmpty(keyword));
  if (compare_length == 0 || line.empty()) return 0;

  std::string text;
  for (const std::string& present : kernel::IniLines(settings, section, keyword)) {
    Log("Read [%s]", present.c_str());
    if (LinesMatch(present, line, compare_length)) continue;
    text.append(present).append("\n");
    Log("%s", text.c_str());
  }
  if (!text.empty()) text.pop_back();

  const KXStatus status = SetValueText(&settings, section, keyword, text.c_str());
  Log("< RemoveMultiline = %d", status);
  return status;
}

}  // namespace install_support
