#include "apps/zelsetup/model/data_map.h"

#include <algorithm>

#include "apps/zelsetup/model/configuration.h"
#include "apps/zelsetup/model/element_catalogue.h"
#include "apps/zelsetup/model/texts.h"
#include "engine/format/addenza/addenza_client.h"
#include "engine/settings/settings.h"
#include "gui/framework/base/error_log.h"
#include "kernel/error.h"
#include "kernel/text/text.h"

using zelsetup::SectionKeys;

namespace {

template <typename Record>
KXStatus FetchRecord(const DDFInstance& instance, const std::string& map_section,
                     std::shared_ptr<const Record>& record) {
  return settings::Fetch({.instance = &instance, .dataMap = map_section}, record);
}

}  // namespace

int KXDataMapSettings::GetVariationCount() const {
  return layout_rules != nullptr ? static_cast<int>(layout_rules->variations.size()) : 0;
}

KXStatus KXDataMapSettings::SelectVariation(int index) {
  if (index < 0 || index >= GetVariationCount()) return zelsetup::kNoSuchVariation;
  variation = &layout_rules->variations[index];
  return 0;
}

std::string KXDataMapSettings::GetVariationName(int index) const {
  if (index < 0 || index >= GetVariationCount()) return {};
  const settings::Variation& form = layout_rules->variations[index];
  return form.comment.empty() ? form.name : form.comment;
}

bool KXDataMapSettings::IsDataAbbreviated() const {
  return common != nullptr && common->dataAbbreviated;
}

// The formatters and the Addenza client use the remote's connection, so they go first.
void KXDataMap::CloseData() {
  preview_formatter.Free();
  settings.formatter.Free();
  settings = {};
  addenza_.reset();
  catalogues_.clear();
  remote_.Close();
}

KXStatus KXDataMap::Load(const std::string& name, const std::string& language_id) {
  CloseData();
  language_id_ = language_id;
  remote_.OpenBeside(model_.Remote());
  RETURN_IF_ERROR(remote_.SelectDataMapByName(name));
  const HKDataMap_t* const record = GetDataMapRecord();
  if (record == nullptr) return KXReportError(housekeeping::kNoDataMap, name);
  name_ = record->name;

  data_settings_ = *remote_.MappingSettings().GetIni();
  subsidiary_settings_ = {};
  if (HasSubsidiaryDataSet()) {
    RETURN_IF_ERROR(remote_.GetDataSetSettings(*record->subsidiary.front(), subsidiary_settings_));
    if (HasAdditionalSet("GBRNAM")) RETURN_IF_ERROR(MergeNameSettings());
  }
  return OpenSettings();
}

KXStatus KXDataMap::Reload() {
  for (const auto& layout : layouts_) RETURN_IF_ERROR(layout->WriteSection(model_));
  RETURN_IF_ERROR(Load(std::string(name_), std::string(language_id_)));
  for (const auto& layout : layouts_) {
    // A layout whose form of address has gone stays as it is.
    if (GiveCatalogues(*layout) == 0) (void)layout->ReadSection(model_);
  }
  return 0;
}

// Names that hang in the subsidiary set are elements of the mapping too, although its base set
// knows nothing of them.
KXStatus KXDataMap::MergeNameSettings() {
  constexpr char kLevels[] = "PersonLevels", kValid[] = "ValidDataElements";
  RETURN_IF_ERROR(KXIniCopyText(data_settings_));
  const Lines levels = SectionKeys(subsidiary_settings_, "Common").List(kLevels);
  if (!levels.empty()) RETURN_IF_ERROR(SectionKeys(data_settings_, "Common").Set(kLevels, levels));

  SectionKeys base(data_settings_, "Base");
  const std::string own = base.Text(kValid);
  const std::string of_names = SectionKeys(subsidiary_settings_, "GBRNAM").Text(kValid);
  // Without a list of its own the base set has all elements already.
  return own.empty() || of_names.empty() ? 0 : base.Set(kValid, {own + "," + of_names});
}

KXStatus KXDataMap::OpenSettings() {
  DDFCreateInstance create{.data = data_settings_,
                           .overrides = remote_.ServedText(),
                           .overrideText = zelsetup::kDefaultSection,
                           .language = language_id_};
  RETURN_IF_ERROR(DDFDispatch(create));
  settings.instance = std::move(create.instance);
  const std::string section = CfgSettingsSectionOf(remote_);
  RETURN_IF_ERROR(FetchRecord(*settings.instance, section, settings.element_table));
  RETURN_IF_ERROR(FetchRecord(*settings.instance, section, settings.layout_rules));
  RETURN_IF_ERROR(settings.SelectVariation(0));
  RETURN_IF_ERROR(FetchRecord(*settings.instance, section, settings.common));

  const settings::Variation& usual = *settings.variation;
  settings.line_terminator = usual.lineTerminator;
  settings.element_separator = usual.separators[0];
  settings.retention_element_separator = usual.separators[1];
  settings.prepend_element_separator = usual.separators[2];
  settings.separate_element_separator = usual.separators[3];

  LoadAddenzaItems();
  // Layouts can be edited without examples.
  (void)settings.formatter.Load(*this);
  return 0;
}

// Without the items, lines carry their codes unseen.
void KXDataMap::LoadAddenzaItems() {
  addenza_items_.clear();
  DC2CreateClient create{.connection = remote_.Connection(), .settings = settings.instance};
  std::vector<AddenzaSetDef> sets;
  if (DC2Dispatch(create) != 0) return;
  if (create.client->DescribeSets(*GetDataMapRecord(), language_id_, &sets) != 0) return;
  addenza_ = std::move(create.client);
  addenza_items_ = zelsetup::AddenzaCatalogue(sets, *GetDataMapRecord());
}

std::string KXDataMap::GetDescription() const {
  return GetDataMapRecord() != nullptr ? GetDataMapRecord()->description : "";
}

std::string KXDataMap::GetBaseDataSetName() const {
  return GetDataMapRecord() != nullptr ? kernel::Upper(GetDataMapRecord()->base->name) : "";
}

bool KXDataMap::HasAdditionalSet(std::string_view name) const {
  const HKDataMap_t* const record = GetDataMapRecord();
  return record != nullptr &&
         HKHFindDataSetInList(name, HKHDataSet::kAdditional, record->additional) != nullptr;
}

bool KXDataMap::HasNameDataSet() const {
  return HasAdditionalSet("GBRNAM") || HasAdditionalSet("GBRFER");
}

bool KXDataMap::HasBusinessDataSet() const { return HasAdditionalSet("GBRBUS"); }

bool KXDataMap::HasSubsidiaryDataSet() const {
  return GetDataMapRecord() != nullptr && !GetDataMapRecord()->subsidiary.empty();
}

KXDataMap::Lines KXDataMap::ReadDataSetList(const std::string& section, const std::string& key,
                                            DataSet whose) const {
  return SectionKeys(whose == DataSet::kBase ? data_settings_ : subsidiary_settings_,
                     section.empty() ? CfgSettingsSectionOf(remote_) : section, language_id_,
                     kIniPlainKeysToo)
      .List(key);
}

std::string KXDataMap::CfgReadDataSetDefault(int variation_index, const std::string& key,
                                             const std::string& fallback) const {
  Lines sections;
  if (variation_index >= 0 && variation_index < settings.GetVariationCount()) {
    sections.push_back(settings.layout_rules->variations[variation_index].name);
  }
  sections.push_back(CfgSettingsSectionOf(remote_) +
                     (variation_index > 0 ? std::to_string(variation_index) : ""));
  for (const std::string& section : sections) {
    const Lines lines = ReadDataSetList(section, key);
    if (!lines.empty() && !lines.front().empty()) return lines.front();
  }
  return key == "Comment" ? settings.GetVariationName(variation_index) : fallback;
}

KXLayout* KXDataMap::GetLayout(int index) const {
  return static_cast<size_t>(index) < layouts_.size() ? layouts_[index].get() : nullptr;
}

KXLayout* KXDataMap::FindLayout(const std::string& name) const {
  for (const auto& layout : layouts_) {
    if (kernel::EqualNoCase(layout->SectionName(), zelsetup::SectionOf(name))) return layout.get();
  }
  return nullptr;
}

KXStatus KXDataMap::GiveCatalogues(KXLayout& layout) {
  RETURN_IF_ERROR(settings.SelectVariation(layout.variation_index));
  const auto [known, is_new] = catalogues_.try_emplace(layout.variation_index);
  if (is_new) {
    known->second = zelsetup::ElementCatalogue(*settings.element_table, *settings.variation);
  }
  layout.elements = known->second;
  layout.addenza_elements = addenza_items_;
  return 0;
}

KXLayout* KXDataMap::AddLayout(const std::string& name, int variation_index) {
  auto layout = std::make_unique<KXLayout>(*this, name, variation_index);
  if (const KXStatus status = GiveCatalogues(*layout); status != 0) {
    CErrorLog::Instance().Report(status, name);
    return nullptr;
  }
  return layouts_.emplace_back(std::move(layout)).get();
}

KXLayout* KXDataMap::CreateLayout(const std::string& name, int variation_index) {
  KXLayout* const layout = AddLayout(name, variation_index);
  if (layout == nullptr) return nullptr;
  const zelsetup::ReadSource before = model_.SetReadSource(zelsetup::ReadSource::kDataSetDefaults);
  const KXStatus status = layout->ReadSection(model_);
  model_.SetReadSource(before);
  if (status != 0) {
    RemoveLayout(layout);
    return nullptr;
  }

  // British layouts begin with the lines of the settings record, which the configuration may
  // override, and not with those of the data set's own text.
  if (GetBaseDataSetName() == "GBR" && !settings.variation->defaultLines.empty()) {
    layout->address_lines.clear();
    for (const std::string& line : settings.variation->defaultLines) {
      layout->address_lines.emplace_back().Read(line, layout->elements);
    }
  }
  return layout;
}

KXLayout* KXDataMap::CreateDefaultLayout() {
  return CreateLayout(gui::Text(text::kDefaultLayoutName), 0);
}

void KXDataMap::RemoveLayout(const KXLayout* layout) {
  if (model_.CurrentLayout() == layout) model_.SetCurrentLayout(nullptr);
  std::erase_if(layouts_, [&](const auto& owned) { return owned.get() == layout; });
}
