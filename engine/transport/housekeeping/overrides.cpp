/*
 * Tries an edited configuration before it is accepted. For each distinct pair of base set and map
 * section it builds two instances, with the edited and with the current overrides, and asks both
 * for the same records. A record that fails with the edited text but can be read with the current
 * one refuses the edit; what fails with both passes. Changed address book lines are judged apart,
 * by creating the books from them.
 */
#include "engine/transport/housekeeping/overrides.h"

#include <set>
#include <utility>

#include "engine/indexes/book/address_book.h"
#include "engine/settings/records/brenvik_record.h"
#include "engine/settings/records/common_record.h"
#include "engine/settings/records/element_table.h"
#include "engine/settings/records/habits.h"
#include "engine/settings/records/layout_rules.h"
#include "engine/settings/records/matching_record.h"
#include "engine/settings/records/picklist_record.h"
#include "engine/settings/records/shared_record.h"
#include "engine/settings/settings.h"
#include "kernel/error.h"
#include "kernel/program/start.h"
#include "kernel/text/text.h"

namespace housekeeping {
namespace {

// The settings of one map, with the overrides of two configurations.
struct TriedSettings {
  std::string map_section;
  std::shared_ptr<const DDFInstance> edited = {}, current = {};
};

template <typename Record>
KXStatus TryRecord(const TriedSettings& tried) {
  for (const bool uncertified : {false, true}) {
    // Both values of uncertified are tried, since a record can be refused under one of them only.
    DDFGetRecord<Record> request{
        .instance = tried.edited.get(), .dataMap = tried.map_section, .uncertified = uncertified};
    DDFGetRecord<Record> known = request;
    known.instance = tried.current.get();
    {
      // Failures of the trials stay unreported. The block must end before KXReportError, whose
      // report is wanted.
      const KXErrorSuppression quiet;
      if (DDFDispatch(request) == 0 || DDFDispatch(known) != 0) continue;
    }
    const auto& [section, key] = request.refused;
    return KXReportError(kInvalidConfiguration, "[" + section + "] " + key);
  }
  return 0;
}

template <typename... Records>
KXStatus TryRecords(const TriedSettings& tried) {
  // The fold keeps the first failure: once status is not 0, no further record is read.
  KXStatus status = 0;
  ((status = status != 0 ? status : TryRecord<Records>(tried)), ...);
  return status;
}

KXStatus ReadWith(const KXIni& configuration, const HKHDataSet& set,
                  std::shared_ptr<const DDFInstance>& settings) {
  DDFCreateInstance create{
      .data = set.settings, .overrides = configuration, .overrideText = set.name};
  RETURN_IF_ERROR(DDFDispatch(create));
  settings = std::move(create.instance);
  return 0;
}

}  // namespace

KXStatus CheckOverrides(const HKHDataMaps& maps, const KXIni& edited, const KXIni& current) {
  std::set<std::pair<const HKHDataSet*, std::string>> known;
  for (const HKDataMap_t& map : maps) {
    std::vector<std::string> additional;
    for (const HKHDataSet* set : map.additional) additional.push_back(set->name);
    TriedSettings tried{settings::DataMapSection(additional)};
    // Maps with the same base and section would give the same two instances, so they are tried
    // once.
    if (!known.emplace(map.base, tried.map_section).second) continue;

    RETURN_IF_ERROR(ReadWith(edited, *map.base, tried.edited));
    RETURN_IF_ERROR(ReadWith(current, *map.base, tried.current));
    RETURN_IF_ERROR((
        TryRecords<settings::PickListRecord, settings::Habits, DDFCommonRecord, DDFLayoutRules,
                   DDFBrenvikRecord, DDFElementTable, DDFVelmoraSharedSettings, DDFVelmoraSettings>(
            tried)));
  }
  return 0;
}

KXStatus CheckBooks(KXIni edited, KXIni current) {
  constexpr char kKey[] = "AddressBook";
  const auto lines = kernel::IniLines(edited, KXDefaultSection(), kKey);
  // The first line is the switch and the rest are the books: of "Yes" and ":STAFF" only ":STAFF"
  // goes to ABKCreateBooks. Unchanged lines are not tried.
  const bool are_read = !lines.empty() && kernel::IsTrue(lines[0]) &&
                        lines != kernel::IniLines(current, KXDefaultSection(), kKey);
  if (!are_read) return 0;
  const KXErrorSuppression books_are_looked_for_later;
  ABKBooks books;
  return ABKCreateBooks({}, std::span(lines).subspan(1), &books);
}

}  // namespace housekeeping
