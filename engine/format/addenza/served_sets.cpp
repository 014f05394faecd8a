/*
 * Builds the list of extra data sets for a data map, the base set first and then the subsidiary
 * ones until one fails. For each of these, SetList loads the settings, then adds the sets with
 * files and those that only the settings know; DS2WriteSetRecord joins both sources into one
 * definition. The loaded settings are replaced for the next data set. A set with a file that fails
 * is reported and passed over, whereas a failure in an engine's set ends the list.
 */
#include "engine/format/addenza/served_sets.h"

#include "engine/settings/records/addenza_records.h"
#include "engine/settings/settings.h"
#include "kernel/error.h"
#include "kernel/text/text.h"

namespace {

// Joins what the file and the settings say of a set. Without a file there is no definition.
AddenzaSetDef DS2WriteSetRecord(const settings::AddenzaSet& record, const HKHDataSet* data_set,
                                const AddenzaSetDef* file) {
  AddenzaSetDef set{.code = record.setCode,
                    .description = record.setName,
                    .data_key = record.adsSet,
                    .data_set = data_set};
  if (file != nullptr) {
    // The file decides on code and key; its description serves only where the settings give none.
    set.code = file->code;
    if (set.description.empty()) set.description = file->description;
    set.data_key = file->data_key;
  }
  const HKHDataSet* owner = data_set != nullptr ? HKHGetParentDataSet(*data_set, 0) : nullptr;
  const bool suppresses = owner != nullptr && (owner->contents & HKHDataSet::kSuppressionData) != 0;
  // The settings decide how many fields there are, and fields are matched by place, not by name.
  // With three in the settings and two in the file, the first two start from the file's and the
  // third is made from the settings. Fields of the file beyond the settings' number are dropped.
  for (size_t i = 0; i < record.fields.size(); ++i) {
    const settings::AddenzaField& own = record.fields[i];
    AddenzaFieldDef& field = set.fields.emplace_back();
    if (file != nullptr && i < file->fields.size()) {
      field = file->fields[i];
    } else {
      field = {.name = own.code,
               .length = own.maxLength,
               .flags = own.attributes,
               .format = own.format,
               .settings_only = file == nullptr};
    }
    // Description and group come from the settings even where the file gave its own.
    field.description = own.name;
    field.group = own.group;
    if (suppresses) field.flags |= AddenzaFieldDef::kSuppression;
  }
  return set;
}

class SetList {
 public:
  SetList(WD2Instance& files, std::vector<AddenzaSetDef>* sets) : files_(files), sets_(*sets) {}

  // What belongs to a base set and to its additional sets.
  KXStatus DS2ListDataSet(const HKHDataSet& base, const std::string& language) {
    DDFCreateInstance create{
        .data = base.settings, .overrideText = "Override", .language = language};
    RETURN_IF_ERROR(DDFDispatch(create));
    settings_ = create.instance;
    DS2ListSetGroup(base.addenza);
    DS2ListSetGroup(base.suppression);
    for (const HKHDataSet* additional : base.additional) {
      DS2ListSetGroup(additional->addenza);
      RETURN_IF_ERROR(DS2ListEngineSets(*additional));
    }
    return 0;
  }

 private:
  // The record is handed over even on failure, so look at the status before using it.
  KXStatus DS2LoadSetSettings(const std::string& name,
                              std::shared_ptr<const settings::AddenzaSet>* record) {
    DDFGetRecord<settings::AddenzaSet> request{.instance = settings_.get(), .name = name};
    const KXStatus status = DDFDispatch(request);
    *record = std::move(request.record);
    return status;
  }

  // Suppression sets are made known for lookups, but nobody chooses their items.
  void DS2ListSetGroup(const HKHSetList& group) {
    for (const HKHDataSet* data_set : group) {
      std::shared_ptr<const settings::AddenzaSet> record;
      KXStatus status = DS2LoadSetSettings(data_set->section, &record);
      WD2DescribeSet describe{.instance = &files_, .data_set = data_set};
      // The file is described only when the settings were found; either failure is reported under
      // the file's name and the loop goes on.
      if (status == 0) status = WD2Dispatch(describe);
      if (status != 0) {
        KXReportError(status, data_set->file.c_str());
      } else if (data_set->kind != HKHDataSet::kSuppression) {
        sets_.push_back(DS2WriteSetRecord(*record, data_set, describe.definition));
      }
    }
  }

  // Sets whose items an engine gives with its matches.
  KXStatus DS2ListEngineSets(const HKHDataSet& data_set) {
    constexpr char kKey[] = "EngineDPSets";
    constexpr size_t kLongestName = 31;
    DDFRawValues names{.instance = settings_.get(), .section = data_set.section, .key = kKey};
    RETURN_IF_ERROR(DDFDispatch(names));
    if (names.values.size() > 1) return KXReportError(kInvalidSetting, kKey);
    if (names.values.empty()) return 0;
    for (std::string_view name : kernel::Split(names.values[0], ',')) {
      std::shared_ptr<const settings::AddenzaSet> record;
      RETURN_IF_ERROR(DS2LoadSetSettings(std::string(name.substr(0, kLongestName)), &record));
      // Neither data set nor file: the fields come from the settings alone and are marked
      // settings_only.
      sets_.push_back(DS2WriteSetRecord(*record, nullptr, nullptr));
    }
    return 0;
  }

  WD2Instance& files_;
  std::vector<AddenzaSetDef>& sets_;
  std::shared_ptr<const DDFInstance> settings_;
};

}  // namespace

KXStatus DS2BuildSetList(const HKDataMap_t& map, const std::string& language, WD2Instance& files,
                         std::vector<AddenzaSetDef>* sets) {
  SetList list(files, sets);
  KXStatus status = list.DS2ListDataSet(*map.base, language);
  for (const HKHDataSet* subsidiary : map.subsidiary) {
    if (status == 0) status = list.DS2ListDataSet(*subsidiary, language);
  }
  // After a failure the sets found until then stay in the list.
  return status;
}
