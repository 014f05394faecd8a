#include "tools/lldbuild/indexes/dictionary_rules.h"

#include "engine/settings/settings.h"
#include "kernel/text/text.h"

namespace lldbuild {

namespace {

using dictionary::Qualifier;

void ReadQualifier(std::string_view value, DictionaryRules& rules) {
  const auto forms = kernel::Split(value, ',');
  if (forms.empty()) throw InputError("expected qualifier=street,st");
  for (const std::string_view form : forms) {
    rules.qualifiers.push_back({std::string(form), std::string(forms[0]), Qualifier::kOptional});
  }
}

void ReadIgnored(std::string_view value, DictionaryRules& rules) {
  for (const std::string_view word : kernel::Split(value, ',')) {
    rules.qualifiers.push_back({std::string(word), "", Qualifier::kOptional | Qualifier::kDropped});
  }
}

template <std::vector<DDFElementCode> DictionaryRules::*kList>
void ReadElementList(std::string_view value, DictionaryRules& rules) {
  for (const std::string_view code : kernel::Split(value, ' ')) {
    (rules.*kList).push_back(ReadElementCode(code));
  }
}

constexpr struct {
  std::string_view key;
  void (*read)(std::string_view value, DictionaryRules& rules);
} kDictionaryKeys[] = {
    {"qualifier", ReadQualifier},
    {"ignore", ReadIgnored},
    {"omit", ReadElementList<&DictionaryRules::omitted>},
    {"apart", ReadElementList<&DictionaryRules::apart>},
    {"keywords", ReadElementList<&DictionaryRules::keywords>},
};

std::vector<std::string> LinesOf(const std::string& value) {
  std::vector<std::string> lines;
  for (const std::string_view line : kernel::Split(value, '\n')) {
    lines.emplace_back(line.substr(lines.empty() ? 0 : 1));
  }
  return lines;
}

}  // namespace

void DictionaryRules::ReadBlock(InputFile& input) {
  Options(input.BlockOptions()).RequireNothingElse();
  while (input.NextLine()) {
    Options options(input.Line());
    for (const auto& [key, read] : kDictionaryKeys) {
      if (const auto value = options.Take(key)) read(*value, *this);
    }
    builtin |= options.TakeFlag("builtin");
    options.RequireAllTaken();
    if (!options.Name().empty()) throw InputError("expected qualifier=, apart= or another rule");
  }
}

void DictionaryRules::ReadSettings(const SettingsText& settings) {
  for (const auto& [key, read] : kDictionaryKeys) {
    for (const std::string& line : LinesOf(settings.Value("Dictionary", key))) read(line, *this);
  }
  for (const std::string& line : LinesOf(settings.Value("Common", "POBoxTypes"))) {
    box_types.push_back(line.substr(0, line.find(',')));
  }
  DDFCreateInstance create{.data = kernel::IniFromText(settings.Text())};
  if (DDFDispatch(create) != 0) throw std::bad_alloc();
  DDFGetPrivateRecord<DDFBrenvikRecord> brenvik{.instance = create.instance.get()};
  if (DDFDispatch(brenvik) == 0) typed = std::move(*brenvik.record);
  DDFGetRecord<settings::Habits> own{create.instance.get()};
  if (DDFDispatch(own) == 0) habits = std::move(own.record);
}

}  // namespace lldbuild
