#include "tools/lldbuild/input/settings_check.h"

#include <algorithm>
#include <set>

#include "engine/settings/records/addenza_records.h"
#include "engine/settings/records/brenvik_record.h"
#include "engine/settings/records/client_record.h"
#include "engine/settings/records/common_record.h"
#include "engine/settings/records/element_table.h"
#include "engine/settings/records/format_record.h"
#include "engine/settings/records/habits.h"
#include "engine/settings/records/layout_rules.h"
#include "engine/settings/records/matching_record.h"
#include "engine/settings/records/picklist_record.h"
#include "engine/settings/records/shared_record.h"
#include "engine/settings/records/tokeniser_record.h"
#include "engine/settings/settings.h"
#include "engine/transport/housekeeping/allowed_uses.h"
#include "engine/transport/housekeeping/descriptor.h"
#include "kernel/error.h"
#include "kernel/program/start.h"
#include "kernel/text/characters.h"
#include "kernel/text/text.h"

namespace lldbuild {

namespace {

// Keys that no record is made of, by how they end: layouts for special purposes have a word in
// front.
constexpr std::string_view kOtherKeys[] = {
    // how a set is installed, and what belongs to it
    "Section", "Date", "VCMOverride", "Identifier", "CoreCountry", "CountryName", "Description",
    "Copyright", "CompatibleSet", "Contents", "AllowedEngines", "BaseSynchronisation",
    "SynchroniseFiles", "ADSFiles", "DSFiles", "DPFiles", "SDPFiles", "KFXFiles", "AddressBooks",
    "DPSets",
    // of additional sets, which are not always compiled with their base set
    "CacheValueADSIndex", "CacheValueADSBitmaps", "CacheValueADSDeltaDelta", "CacheValueADSData",
    // what the compiler itself takes
    "Qualifier", "Ignore", "Omit", "Apart", "Keywords",
    // layouts
    "AddressLine", "AddressLineCount", "Item", "Items", "Separator", "Terminator", "TerminateLines",
    "SeparateElements", "ElementExtras", "Abbreviations", "TabSeparatePostcode",
    "FlattenDiacritics", "SubPremiseFormat", "UseExtendedRetention", "ConditionalFormat",
    "Comment"};
constexpr std::string_view kKeysOfPrograms = "UI";

// Besides those that describe a data set, whose names begin with the base set's or its section's.
constexpr std::string_view kSections[] = {"KXDefault", "Base",          "Common",
                                          "Variation", "PickList",      "Tokeniser",
                                          "Brenvik",   "VelmoraClient", "VelmoraShared",
                                          "Velmora",   "Dictionary",    "KeyFinderPreProcessor",
                                          "Words"};

// "[5.40.Common]" is for one version, "33CountryName" for one language, "AddressLine5" one of many.
std::string_view PlainName(std::string_view name) {
  name.remove_prefix(name.rfind('.') + 1);
  while (!name.empty() && kernel::IsDigit(name.front())) name.remove_prefix(1);
  while (!name.empty() && kernel::IsDigit(name.back())) name.remove_suffix(1);
  return name;
}

class SettingsCheck {
 public:
  explicit SettingsCheck(const SettingsText& settings) : settings_(settings) {
    DDFCreateInstance create{.data = kernel::IniFromText(settings.Text()), .asked = &asked_};
    if (DDFDispatch(create) != 0) throw std::bad_alloc();
    instance_ = create.instance;
  }

  // The records that the sections of these names give. Uncertified use has keys of its own.
  template <typename... Records>
  void Read(const std::string& section) {
    if (!settings_.HasSection(section)) return;
    for (const bool uncertified : {false, true}) (ReadOne<Records>(section, uncertified), ...);
  }

  // Sections and keys that nobody looks for, when all records have been read. Without [Common] no
  // engine uses the set, and few keys have been looked for.
  std::vector<InputError> Misspelt() const {
    std::vector<InputError> doubts;
    if (!settings_.HasSection("Common")) return doubts;
    for (const std::string& section : settings_.SectionNames()) {
      if (!IsKnownSection(section)) {
        doubts.push_back(settings_.ErrorAt(section, "", "warning: no program reads this section"));
        continue;
      }
      for (const std::string& key : settings_.KeyNames(section)) {
        if (IsKnownKey(key)) continue;
        doubts.push_back(settings_.ErrorAt(section, key, "warning: no program reads this key"));
      }
    }
    return doubts;
  }

 private:
  template <typename Record>
  void ReadOne(const std::string& section, bool uncertified) {
    DDFGetPrivateRecord<Record> request{
        .instance = instance_.get(), .name = section, .uncertified = uncertified};
    const KXStatus status = DDFDispatch(request);
    if (status == 0) return;
    throw settings_.ErrorAt(request.refused.section, request.refused.key, KXErrorText(status));
  }

  bool IsKnownSection(std::string_view section) const {
    const std::string own = settings_.Value(KXDefaultSection(), "Section");
    const std::string id = settings_.Value(own, "Identifier");
    return kernel::StartsWithNoCase(section, own) ||
           (!id.empty() && kernel::StartsWithNoCase(section, id)) ||
           std::ranges::any_of(kSections, [&](std::string_view known) {
             return kernel::EqualNoCase(PlainName(section), known);
           });
  }
  bool IsKnownKey(std::string_view key) const {
    const auto is_asked = [&](std::string_view known) {
      return kernel::EqualNoCase(PlainName(key), PlainName(known));
    };
    const auto ends_like = [&](std::string_view known) {
      const std::string_view name = PlainName(key);
      return name.size() >= known.size() &&
             kernel::EqualNoCase(name.substr(name.size() - known.size()), known);
    };
    return key.starts_with(kKeysOfPrograms) || std::ranges::any_of(asked_, is_asked) ||
           std::ranges::any_of(kOtherKeys, ends_like);
  }

  const SettingsText& settings_;
  std::set<std::string> asked_;  // the names of all keys that records are made of
  std::shared_ptr<const DDFInstance> instance_;
};

std::vector<std::string_view> RowsOf(const std::string& value) {
  std::vector<std::string_view> rows = kernel::Split(value, '\n');
  for (std::string_view& row : rows) {
    if (row.starts_with('+')) row.remove_prefix(1);
  }
  return rows;
}

// What a set holds decides whether it can be installed at all.
void CheckContents(const SettingsText& settings) {
  for (const std::string& section : settings.SectionNames()) {
    const std::string value = settings.Value(section, "Contents");
    for (const std::string_view word : RowsOf(value)) {
      if (housekeeping::ContentsOfWord(word)) continue;
      throw settings.ErrorAt(
          section, "Contents",
          "'" + std::string(word) + "' is not Address, Names, Suppression or KeyFinder");
    }
  }
}

// The programs that this setting names read it when they open the set; no engine does.
void CheckOverride(const SettingsText& settings) {
  const std::string section(KXDefaultSection()), key("VCMOverride");
  const std::string value = settings.Value(section, key);
  for (const std::string_view line : RowsOf(value)) {
    const std::vector<std::string_view> parts = kernel::Split(line, ',');
    for (size_t i = 2; i < parts.size(); ++i) {  // behind program and version
      if (housekeeping::UseOfWord(parts[i]) != 0) continue;
      throw settings.ErrorAt(section, key,
                             "'" + std::string(parts[i]) + "' is not ZIM, BATCH or VERIFICATION");
    }
  }
}

}  // namespace

std::vector<InputError> CheckSettings(const SettingsText& settings) {
  CheckContents(settings);
  CheckOverride(settings);
  const KXErrorSuppression quiet;
  SettingsCheck check(settings);
  check.Read<DDFElementTable, DDFCommonRecord, settings::FormatRecord>("Common");
  check.Read<DDFLayoutRules>("Variation1");
  check.Read<settings::Habits>("Words");
  check.Read<settings::PickListRecord>("PickList");
  check.Read<settings::TokeniserRecord>("Tokeniser");
  check.Read<DDFBrenvikRecord>("Brenvik");
  check.Read<settings::ClientRecord>("VelmoraClient");
  check.Read<DDFVelmoraSharedSettings>("VelmoraShared");
  check.Read<DDFVelmoraSettings>("Velmora");
  check.Read<settings::KeyFinderRecord>("KeyFinderPreProcessor");
  // What extra data and suppression sets say stands among the keys of their sections.
  for (const std::string& section : settings.SectionNames()) {
    check.Read<settings::AddenzaSet, settings::DefinedAddenzaSet, settings::SuppressionRules>(
        section);
  }
  return check.Misspelt();
}

}  // namespace lldbuild
