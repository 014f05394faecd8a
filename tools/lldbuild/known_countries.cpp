// Writes the source of settings::KnownCountries: the parts of the sample sets' settings that data
// sets need which were compiled before they had a section [Words]. The build runs it.
#include <cstdio>
#include <filesystem>
#include <fstream>

#include "kernel/program/command_line.h"
#include "kernel/text/text.h"
#include "tools/lldbuild/input/settings_text.h"

namespace {

constexpr const char* kKeysOfVariation[] = {"CountryISO3", "CountryISO2"};

void WriteLiteral(std::FILE* out, std::string_view text) {
  std::fputs("\"", out);
  for (const char c : text) {
    const bool is_plain = c >= ' ' && c <= '~' && c != '"' && c != '\\';
    std::fprintf(out, is_plain ? "%c" : "\\%03o", static_cast<unsigned char>(c));
  }
  std::fputs("\\n\"\n", out);
}

void WriteCountry(std::FILE* out, const std::filesystem::path& path) {
  std::ifstream stream(path);
  lldbuild::InputFile input(stream, path.filename());
  std::string name;
  lldbuild::SettingsText settings;
  while (input.NextBlock()) {
    lldbuild::Options options(input.BlockOptions());
    if (input.BlockWord() == "set") name = options.Name();
    if (input.BlockWord() != "settings") {
      while (input.NextLine()) continue;
      continue;
    }
    for (const std::string& file : kernel::SplitArguments(options.Need("file"))) {
      settings.ReadFile(input, path.parent_path(), file);
    }
    break;
  }
  settings.AddRegions();
  std::fprintf(out, "{\"%s\",\n", name.c_str());
  WriteLiteral(out, "[Words]");
  for (const std::string& key : settings.KeyNames("Words")) {
    WriteLiteral(out, key + "=" + settings.Value("Words", key));
  }
  WriteLiteral(out, "[Variation1]");
  for (const char* key : kKeysOfVariation) {
    WriteLiteral(out, std::string(key) + "=" + settings.Value("Variation1", key));
  }
  std::fputs("},\n", out);
}

}  // namespace

int main(int count, char** arguments) {
  std::FILE* out = count > 1 ? std::fopen(arguments[1], "w") : nullptr;
  if (out == nullptr) return 1;
  std::fputs(
      "#include \"engine/settings/records/known_countries.h\"\n"
      "namespace settings {\n"
      "static constexpr KnownCountry kKnown[] = {\n",
      out);
  try {
    for (int i = 2; i < count; ++i) WriteCountry(out, arguments[i]);
  } catch (const lldbuild::InputError& error) {
    std::fprintf(stderr, "%s\n", error.what());
    return 1;
  }
  std::fputs(
      "};\n"
      "std::span<const KnownCountry> KnownCountries() { return kKnown; }\n"
      "}\n",
      out);
  return std::fclose(out) == 0 ? 0 : 1;
}
