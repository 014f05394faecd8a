#include "tools/lldbuild/input/settings_check.h"

#include "engine/settings/records/addenza_records.h"
#include "engine/settings/records/brenvik_record.h"
#include "engine/settings/records/client_record.h"
#include "engine/settings/records/common_record.h"
#include "engine/settings/records/element_table.h"
#include "engine/settings/records/format_record.h"
#include "engine/settings/records/layout_rules.h"
#include "engine/settings/records/matching_record.h"
#include "engine/settings/records/picklist_record.h"
#include "engine/settings/records/shared_record.h"
#include "engine/settings/records/tokeniser_record.h"
#include "engine/settings/settings.h"
#include "engine/transport/housekeeping/allowed_uses.h"
#include "kernel/error.h"
#include "kernel/program/start.h"
#include "kernel/text/text.h"

namespace lldbuild {

namespace {

class SettingsCheck {
 public:
  explicit SettingsCheck(const SettingsText& settings) : settings_(settings) {
    DDFCreateInstance create{.data = kernel::IniFromText(settings.Text())};
    if (DDFDispatch(create) != 0) throw std::bad_alloc();
    instance_ = create.instance;
  }

  // The records that the sections of these names give. Uncertified use has keys of its own.
  template <typename... Records>
  void Read(const std::string& section) {
    if (!settings_.HasSection(section)) return;
    for (const bool uncertified : {false, true}) (ReadOne<Records>(section, uncertified), ...);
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

  const SettingsText& settings_;
  std::shared_ptr<const DDFInstance> instance_;
};

// The programs that this setting names read it when they open the set; no engine does.
void CheckOverride(const SettingsText& settings) {
  const std::string section(KXDefaultSection()), key("VCMOverride");
  const std::string value = settings.Value(section, key);
  for (std::string_view line : kernel::Split(value, '\n')) {
    if (line.starts_with('+')) line.remove_prefix(1);
    const std::vector<std::string_view> parts = kernel::Split(line, ',');
    for (size_t i = 2; i < parts.size(); ++i) {  // behind program and version
      if (housekeeping::UseOfWord(parts[i]) != 0) continue;
      throw settings.ErrorAt(section, key,
                             "'" + std::string(parts[i]) + "' is not ZIM, BATCH or VERIFICATION");
    }
  }
}

}  // namespace

void CheckSettings(const SettingsText& settings) {
  CheckOverride(settings);
  const KXErrorSuppression quiet;
  SettingsCheck check(settings);
  check.Read<DDFElementTable, DDFCommonRecord, settings::FormatRecord>("Common");
  check.Read<DDFLayoutRules>("Variation1");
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
}

}  // namespace lldbuild
