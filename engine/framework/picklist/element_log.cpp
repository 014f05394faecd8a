/*
 * Writes the levels of an address to the log, the one with the greatest position first.
 * LogElements collects the levels that have a position, sorts them, and prints the tags of each
 * and then, through LogRun, its runs. Each line begins with the position in nine digits, which
 * shows what belongs to one level.
 */
#include "engine/framework/picklist/element_log.h"

#include "engine/datafiles/records/range.h"
#include "engine/framework/base/address_questions.h"
#include "kernel/logs/log.h"
#include "kernel/text/text.h"

namespace framework {
namespace {

constexpr uint32_t kGroupingLogTag = 4301;
constexpr uint16_t kReservedPlaces[] = {8, 10};  // objects that stand beside the country

// A numeric run at position 120 with halves at both ends gives "000000120 Range: 5 1/2 - 7 1/2".
// Other runs show their first and last member without fractions.
void LogRun(const LL2Level& level, const LL2RangeItem& run) {
  auto fraction = [&](const char* format, uint16_t numerator, uint16_t denominator) {
    // A denominator of zero leaves out the fraction of this end, even where the range is marked as
    // having fractions.
    const bool shown = (level.range.dwType & LL2Range::kHasFractions) != 0 && denominator != 0;
    return shown ? kernel::Format(format, numerator, denominator) : std::string();
  };
  const std::string first(datafiles::MemberText(run, 0).View());
  // Members count from 0.
  const std::string last(datafiles::MemberText(run, level.range.dwCount - 1).View());
  std::string line = kernel::Format("%09u Range:", level.dwPos);
  if (!run.ptTag.empty()) line += " " + run.ptTag.front().sTagData + ",";
  if (!run.bIsNumeric)
    return KXComponentLog(kGroupingLogTag, (line + " " + first + " - " + last).c_str());
  line += " " + first + " " + fraction("%d/%d", run.wStartNumerator, run.wStartDenominator);
  line += " - " + last + fraction(" %d/%d", run.wEndNumerator, run.wEndDenominator);
  KXLogMessage(line.c_str());
}

}  // namespace

void LogElements(const LL2Data& address) {
  static constexpr DDFElementCode kAbovePremises[] = {{datafiles::kStreet},
                                                      {datafiles::kPlace},
                                                      {datafiles::kCountry},
                                                      {kReservedPlaces[0]},
                                                      {kReservedPlaces[1]}};
  // These entries point into the address, which must stay unchanged until the last line is
  // written.
  std::vector<UFLevelEntry> levels;
  for (const LL2Object& object : address.objects) {
    if (DDFElementInList(kAbovePremises, {object.type})) continue;
    for (const LL2Level& level : object.levels) {
      if (level.dwPos != 0) levels.push_back({object.type, &level});
    }
  }
  // Levels with equal positions keep the order they have in the address.
  std::ranges::stable_sort(levels, std::greater(),
                           [](const UFLevelEntry& one) { return one.level->dwPos; });

  for (const auto& [object, level] : levels) {
    // A placeholder gets this line even if it has no tags or runs that would show it.
    if (object == datafiles::kPlaceholder) {
      KXComponentLog(kGroupingLogTag,
                     kernel::Format("%09u       <NULL OBJECT>", level->dwPos).c_str());
    }
    for (const LL2Tag& tag : level->tags) {
      KXComponentLog(kGroupingLogTag,
                     kernel::Format("%09u %1d %1d %1d <%s>", level->dwPos, object, level->number,
                                    tag.number, kernel::Printable(tag.sTagData).c_str())
                         .c_str());
    }
    for (const LL2RangeItem& run : level->range.items) LogRun(*level, run);
  }
}

}  // namespace framework
