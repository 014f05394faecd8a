// Which suppression sets a batch asks, by the key Suppression: one line for each, with its code and
// its priority. The priorities must run from 1 without a gap.
//
//   Suppression=GBRNCA,1
//   +GBRMOR,2
#include "engine/settings/records/addenza_records.h"
#include "engine/verification/client/search/client_settings.h"
#include "engine/verification/client/support/messages.h"
#include "kernel/error.h"
#include "kernel/text/characters.h"
#include "kernel/text/text.h"

namespace search_client {
namespace {

constexpr int32_t kHighestPriority = 100;
// Sets are numbered from here in the order of the lines, whatever their priorities.
constexpr uint16_t kFirstSetNumber = 3;
// The first holds when no period is given, the second when SpecifyPeriod is off.
constexpr KXDate kUsualPeriod = {.month = 2}, kEndlessPeriod = {.year = 100};

// A set that the data offers; it is used when it has a priority.
struct OfferedSet {
  // Its priority stays 0 until a line of the key names the set, and 0 later means that the set is
  // not used.
  protocol::SuppressionSet set;
  std::vector<std::string> subsets;
};

// Nobody's death, wish or absence speaks for others, unless the caller says so. Only changes of
// address tell whether the family has moved along.
char UsualMatchLevel(std::string_view set) {
  return kernel::EqualNoCase(set, "GBRNCA") ? 'H' : 'P';
}

uint16_t MinimumMatchLevel(char letter) {
  if (letter == 'H') return protocol::SuppressionLevel::kHousehold;
  const bool is_person = letter == 'I' || letter == 'P';
  return is_person ? protocol::SuppressionLevel::kPerson : protocol::SuppressionLevel::kFamily;
}

KXStatus ReadOfferedSet(const DDFInstance* data_set, const std::string& name, SettingsSource source,
                        OfferedSet& offered) {
  std::shared_ptr<const settings::SuppressionRules> rules;
  std::shared_ptr<const settings::AddenzaSet> items;
  RETURN_IF_ERROR(settings::Fetch({.instance = data_set, .name = name}, rules));
  RETURN_IF_ERROR(settings::Fetch({.instance = data_set, .name = name}, items));

  protocol::SuppressionSet& set = offered.set;
  // The first of the three names that is not empty counts. It must be settled before the level is
  // read, because the usual level depends on it, and it is also the name that the codes in the key
  // are compared with.
  set.name = !items->setCode.empty()  ? items->setCode
             : !items->adsSet.empty() ? items->adsSet
                                      : name;
  set.second_name = items->setName;
  // The source comes with the set's name as prefix, so for a set named GBRMPS the key
  // GBRMPSSuppressMinMatchLevel goes before the plain SuppressMinMatchLevel. With neither, GBRNCA
  // gets the household level and other sets the person level.
  set.level = MinimumMatchLevel(source.Letter("SuppressMinMatchLevel", UsualMatchLevel(set.name)));
  set.min_confidence = static_cast<uint16_t>(source.Number("SuppressMinConfidence", 1));
  set.rules = rules->rules;
  for (const settings::AddenzaField& field : items->fields) set.fields.push_back(field.code);
  offered.subsets = rules->subsets;
  return 0;
}

// The code may name a subset too: "GBRMPS.Deceased".
protocol::SuppressionSet* SLCFindSuppressionSet(std::vector<OfferedSet>& sets,
                                                std::string_view code) {
  // In "GBRMPS.Deceased" the point is at 6, which leaves "GBRMPS" for the set and "Deceased" for
  // the subset. Without a point the first part is the whole code and no subset is asked for.
  const size_t point = code.find('.');
  auto is_subset = [&](const std::string& it) {
    return kernel::EqualNoCase(it, code.substr(point + 1));
  };
  for (OfferedSet& offered : sets) {
    if (!kernel::EqualNoCase(offered.set.name, code.substr(0, point))) continue;
    // When the subset is not among those of this set, the search goes on, since a later set may
    // have the same name. A subset only helps to find its set: what is returned is the set as a
    // whole.
    if (point == code.npos || std::ranges::any_of(offered.subsets, is_subset)) return &offered.set;
  }
  return nullptr;
}

KXStatus RefuseSuppression(const std::string& detail) {
  KXReportError(support::kInvalidSuppression, "Configuration setting 'Suppression' invalid");
  return KXReportError(support::kInvalidSuppression, "SLC: Suppression " + detail);
}

// Stops at the first bad line. Sets from the lines before it have their priority by then, but the
// caller gives up the whole list on a failure.
KXStatus ReadPriorities(const std::vector<std::string>& lines, std::vector<OfferedSet>& sets) {
  std::vector<int32_t> given;
  for (const std::string& line : lines) {
    const std::vector<std::string_view> fields = kernel::Split(line, ',');
    if (fields.size() < 2) return RefuseSuppression("line does not have priority level");
    const std::string code(fields[0]);
    const int32_t priority = kernel::ToLong(fields[1]);
    protocol::SuppressionSet* set = SLCFindSuppressionSet(sets, code);
    if (set == nullptr) return RefuseSuppression("set code '" + code + "' invalid");
    // This range also makes the narrowing to 16 bits below lossless.
    if (priority < 1 || priority > kHighestPriority) {
      return RefuseSuppression("set '" + code + "' has invalid priority level");
    }
    // Catches a set named twice, also when one line names it plainly and the other through a
    // subset.
    if (set->priority != 0) return RefuseSuppression("set '" + code + "' already has priority set");

    set->priority = static_cast<uint16_t>(priority);
    // The size is taken before this line's priority is added, so the first line gets 3 and the
    // second 4.
    set->number = static_cast<uint16_t>(kFirstSetNumber + given.size());
    given.push_back(priority);
  }

  // The lines must not be empty, as there would be no maximum; the caller returns early in that
  // case. With priorities 1 and 3 the loop finds no 2 and refuses. Priorities 1, 1 and 2 pass, so
  // sets may share one.
  for (int32_t priority = 1; priority < std::ranges::max(given); ++priority) {
    if (std::ranges::count(given, priority) == 0) {
      return RefuseSuppression(kernel::Format("priority level %d not present", priority));
    }
  }
  return 0;
}

// For how long after a death mail is still sent: "D10", "M6" or "Y1".
KXDate BereavementPeriod(SettingsSource& source) {
  if (!source.Flag("SpecifyPeriod", true)) return kEndlessPeriod;
  const std::string text = source.Text("BereavementPeriod");
  if (text.empty()) return kUsualPeriod;

  // "M6" gives the unit M and the length 6. The empty text has to be dealt with before this,
  // because there is nothing behind a first letter to cut out.
  const auto length = static_cast<uint16_t>(kernel::ToLong(text.substr(1)));
  const char unit = kernel::ToUpper(text[0]);
  KXDate period;
  if (unit == 'D') period.day = length;
  if (unit == 'M') period.month = length;
  if (unit == 'Y') period.year = length;
  return period;
}

}  // namespace

KXStatus SLCReadSuppressionSets(const DDFInstance* data_set, SettingsSource source,
                                ClientSettings& settings) {
  const std::vector<std::string> lines = source.Lines("Suppression");
  // Without lines nothing is fetched and the settings stay as they are, today's date and the
  // period included.
  if (lines.empty()) return 0;

  std::vector<OfferedSet> sets;
  for (const std::string& name : settings.record->suppressionSets) {
    RETURN_IF_ERROR(ReadOfferedSet(data_set, name, source.Prefixed(name), sets.emplace_back()));
  }
  RETURN_IF_ERROR(ReadPriorities(lines, sets));
  for (OfferedSet& offered : sets) {
    // The sets go over in the order of the record, not of their priorities; those that no line
    // named are dropped.
    if (offered.set.priority != 0) settings.suppression_sets.push_back(std::move(offered.set));
  }

  KXDateToday(&settings.today);
  settings.period = BereavementPeriod(source);
  settings.NCOATracking = source.Flag("NCOATracking", false);
  settings.NCOATrackForeign = source.Flag("NCOATrackForeign", false);
  return 0;
}

}  // namespace search_client
