// One data mapping, a country of the editor's tree: what its data says of itself, and its layouts.
#pragma once

#include <map>
#include <memory>
#include <string>
#include <vector>

#include "apps/zelsetup/model/formatter.h"
#include "apps/zelsetup/model/hkc_remote.h"
#include "apps/zelsetup/model/layout.h"

class CCfgConfiguration;

namespace zelsetup {

inline constexpr KXStatus kNoSuchVariation = -3708;

}  // namespace zelsetup

// The records of a mapping's data set. Its forms of address are counted from 0.
class KXDataMapSettings {
 public:
  int GetVariationCount() const;
  [[nodiscard]] KXStatus SelectVariation(int index);
  // As people know it: "From abroad". Empty when there is no such form.
  std::string GetVariationName(int index) const;
  bool IsDataAbbreviated() const;

  std::shared_ptr<const DDFInstance> instance;
  std::shared_ptr<const DDFElementTable> element_table;
  std::shared_ptr<const DDFLayoutRules> layout_rules;
  std::shared_ptr<const DDFCommonRecord> common;
  const settings::Variation* variation = nullptr;  // the selected one

  // What layouts have unless they say otherwise.
  std::string line_terminator, element_separator, retention_element_separator,
      prepend_element_separator, separate_element_separator;
  // Has the data set's own layout loaded, and gives the example addresses.
  CCfgFormatter formatter;
};

class KXDataMap {
 public:
  using Lines = std::vector<std::string>;
  // Whose settings are asked.
  enum class DataSet { kBase, kFirstSubsidiary };

  explicit KXDataMap(CCfgConfiguration& model) : model_(model) {}
  ~KXDataMap() { CloseData(); }
  KXDataMap(const KXDataMap&) = delete;
  KXDataMap& operator=(const KXDataMap&) = delete;

  // The language is three digits, "044". -4885 when the model's server lists no such mapping.
  [[nodiscard]] KXStatus Load(const std::string& name, const std::string& language_id);
  // Loads the data anew. The layouts stay, with their edits, and get new catalogues.
  [[nodiscard]] KXStatus Reload();

  // The id, "GBN", which is the prefix of the mapping's keys.
  const std::string& Name() const { return name_; }
  const std::string& LanguageId() const { return language_id_; }
  // Never null for a mapping of the model.
  const HKDataMap_t* GetDataMapRecord() const { return remote_.GetSelectedDataMap(); }
  const std::shared_ptr<const HKCDataDetails>& GetDataDetails() const {
    return remote_.GetDataDetails();
  }
  // "United Kingdom with names" and "GBR".
  std::string GetDescription() const;
  std::string GetBaseDataSetName() const;
  bool HasNameDataSet() const;
  bool HasBusinessDataSet() const;
  bool HasSubsidiaryDataSet() const;

  const CHkcRemote& Remote() const { return remote_; }
  const std::shared_ptr<AddenzaClient>& Addenza() const { return addenza_; }
  // Of the base set. Nobody writes through them.
  const KXIni& DataSetSettings() const { return data_settings_; }
  // The lines of a key in a data set's own settings, in the display language if it has them so, and
  // from KXDefault there if the section lacks it. No section means that of the mapping.
  Lines ReadDataSetList(const std::string& section, const std::string& key,
                        DataSet whose = DataSet::kBase) const;
  // A layout key as the data set has it for a form of address.
  std::string CfgReadDataSetDefault(int variation_index, const std::string& key,
                                    const std::string& fallback) const;

  // A layout keeps its address until it is removed.
  const std::vector<std::unique_ptr<KXLayout>>& Layouts() const { return layouts_; }
  // Null when there is none; names are compared without case.
  KXLayout* GetLayout(int index) const;
  KXLayout* FindLayout(const std::string& name) const;
  // An empty layout with its catalogues; null when there is no such form of address.
  KXLayout* AddLayout(const std::string& name, int variation_index);
  // The same filled with the data set's defaults. Nothing is written yet.
  KXLayout* CreateLayout(const std::string& name, int variation_index);
  KXLayout* CreateDefaultLayout();
  // Gives a layout the elements and data items that its form of address has.
  [[nodiscard]] KXStatus GiveCatalogues(KXLayout& layout);
  // Only the object goes: CCfgConfiguration::DeleteLayoutSection deletes its keys.
  void RemoveLayout(const KXLayout* layout);

  KXDataMapSettings settings;
  // Loaded by CCfgConfiguration::PreparePreview.
  CCfgFormatter preview_formatter;

 private:
  void CloseData();
  [[nodiscard]] KXStatus MergeNameSettings();
  [[nodiscard]] KXStatus OpenSettings();
  void LoadAddenzaItems();
  bool HasAdditionalSet(std::string_view name) const;

  CCfgConfiguration& model_;
  std::string name_, language_id_;
  CHkcRemote remote_;
  KXIni data_settings_, subsidiary_settings_;
  std::shared_ptr<AddenzaClient> addenza_;
  std::map<int, KXAddrElemPList> catalogues_;  // by form of address
  KXAddrElemPList addenza_items_;
  std::vector<std::unique_ptr<KXLayout>> layouts_;
};
