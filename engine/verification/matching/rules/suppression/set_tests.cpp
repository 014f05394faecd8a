/*
 * Decides for one set whether its match suppresses the person, and writes what the client gets to
 * see. TestSuppressionSet writes the set's name, finds the test by the set's code and runs it on a
 * Tester that lives for this one call. A test first turns the rules that have held into a level
 * with Grant, then reads the set's records for deaths, moves or flags, and last writes fields and
 * the verdict into the result. Grant must come before the records are searched, as those searches
 * depend on the level. Moves are left in the result's forwarding for the redirection to follow.
 */
#include "engine/verification/matching/rules/suppression/set_tests.h"

#include <algorithm>
#include <optional>

#include "engine/datafiles/records/merge.h"
#include "engine/datafiles/search_instance.h"
#include "engine/verification/client/support/element_texts.h"
#include "engine/verification/matching/core/data/record_queries.h"
#include "engine/verification/matching/core/text/text_compare.h"
#include "engine/verification/matching/core/text/text_tools.h"
#include "kernel/error.h"
#include "kernel/text/text.h"

namespace matching {
namespace {
namespace set_tests {

using Level = protocol::SuppressionLevel;
constexpr uint16_t kNoLevel = 0;

// The rule that grants each level, from 1; 0: none does.
struct LevelRules {
  // Rules are counted from 1. For moves, {2, 1} means that rule 2 grants the person, rule 1 the
  // family, and no rule the household.
  size_t person = 0, family = 0, household = 0;
};
constexpr LevelRules kRulesOfDeaths = {1, 2, 3}, kRulesOfMoves = {2, 1}, kRulesOfWishes = {1, 3, 2};

const char* SLGSuppLevelName(uint16_t level) {
  constexpr const char* kNames[] = {"Nothing", "Person", "Family", "Household"};
  return level < std::size(kNames) ? kNames[level] : "?????";
}

// Empty for a field that the record lacks.
std::string_view ValueOf(const AddenzaResultLine& record, std::string_view field) {
  for (const AddenzaFieldValue& value : record.values) {
    if (value.field != nullptr && kernel::EqualNoCase(value.field->name, field)) return value.text;
  }
  return {};
}

// None without a year and a month. The day is not checked against the month, and may be 0.
std::optional<KXDate> DateOf(const AddenzaResultLine& record, std::string_view field) {
  constexpr uint16_t kMonths = 12, kMostDays = 31;
  const KXDate date = SLGParseDate(ValueOf(record, field));
  const bool is_date =
      date.year != 0 && date.month >= 1 && date.month <= kMonths && date.day <= kMostDays;
  return is_date ? std::optional(date) : std::nullopt;
}

// A set's files number its positions as if it were the only additional set.
uint32_t SLGSuppTranslatePosition(const SLGInstance& instance, const SLGSuppressionSet& set,
                                  uint32_t position) {
  const LL2Search& tree = *instance.data.tree;
  if (position < tree.PositionLimit()) return position;
  for (const LL2SetInfo& info : tree.AdditionalSets()) {
    if (!kernel::EqualNoCase(info.name, set.name)) continue;
    const uint32_t offset = position - tree.PositionLimit();
    if (offset <= info.last_position - info.first_position) return info.first_position + offset;
  }
  return datafiles::kNoPosition;
}

// Its position is still that of the set's files.
Forwarding ForwardingOf(const AddenzaResultLine& record) {
  constexpr size_t kLongestMember = 63, kLongestAddress = 2047;
  return {.position = static_cast<uint32_t>(kernel::ToLong(ValueOf(record, "DTSPos"))),
          .member = std::string(ValueOf(record, "RngeMtch").substr(0, kLongestMember)),
          .stored_address = std::string(ValueOf(record, "Addr").substr(0, kLongestAddress))};
}

// A foreign mark alone is no address.
bool HasAddress(const Forwarding& forwarding) {
  return forwarding.position != 0 || !forwarding.stored_address.empty();
}

// Both pointers are null when no record was good enough, and both are set otherwise. They point
// into the records given to the Tester.
struct ChosenRecord {
  const SLGSuppCacheItem* item = nullptr;
  const AddenzaResultLine* record = nullptr;
};

struct ChosenMove {
  Forwarding forwarding;
  bool gone_away = false;  // abroad, where the client does not follow
};

class Tester {
 public:
  Tester(SLGInstance& instance, SLGSuppressionResult& result, const SuppressionRecords& records)
      : instance_(instance),
        options_(instance.options),
        result_(result),
        set_(*result.set),
        records_(records) {}

  // Only the rules count here; the records are not looked at.
  KXStatus SLGSuppTestGbrmps() {
    result_.passed = Grant(kRulesOfWishes);
    Write("NoMail", result_.passed ? "Y" : "");
    Tell(result_.passed
             ? "\n\n# Suppression: Match to GBRMPS PASSES: NoMail rule evaluates true\n"
             : "\n\n# Suppression: Match to GBRMPS FAILS: NoMail rule evaluates false\n");
    return 0;
  }

  KXStatus SLGSuppTestLevelRules() {
    if (Grant(kRulesOfMoves)) Write("Goneaway", "Y");
    return Conclude(HasLevel());
  }

  // The level alone makes the test pass; the flags only decide what is written. Death outranks a
  // move: with one record flagged D and another G, Deceased is "Y" and Goneaway "N". Without
  // either flag neither field is written.
  KXStatus SLGSuppTestGbruss() {
    if (!Grant(kRulesOfMoves)) return Conclude(false);
    bool deceased = false, gone_away = false;
    ForEachRecord([&](const ChosenRecord& at) {
      const std::string_view flag = ValueOf(*at.record, "GoneawayDeceasedFlag");
      deceased |= flag.starts_with('D');
      gone_away |= flag.starts_with('G');
    });
    if (deceased || gone_away) {
      Write("Deceased", deceased ? "Y" : "N");
      Write("Goneaway", deceased ? "N" : "Y");
    }
    return Conclude(true);
  }

  KXStatus SLGSuppTestGbrmor() {
    // Grant is evaluated first, because the search for the best record reads the level that it
    // sets.
    const ChosenRecord death = Grant(kRulesOfDeaths) ? SLGSuppBestDeathRecord() : ChosenRecord();
    // For a person the search does not look at the date, so an undated record can get this far and
    // is turned away here.
    if (death.record == nullptr || ValueOf(*death.record, "ConfidLev").empty() ||
        ValueOf(*death.record, "DeathDate").empty()) {
      return FindNoDeath(
          "\n\n# Suppression: Match to GBRMOR FAILS: no record with appropriate date of death and "
          "confidence found\n");
    }

    Write("Deceased", "Y");
    Write("DateOfDeath", ValueOf(*death.record, "DeathDate"));
    if (!Held(kRulesOfDeaths.person)) Write("Gender Flag", "");
    // A household's match stays as it is; for a person or a family it is carried down to the
    // record of the death.
    if (result_.level != Level::kHousehold) RETURN_IF_ERROR(ExtendMatchTo(death.item->position));
    instance_.trace.Tell("\nBest Addenza match is at position: %u\n", death.item->position);
    return Conclude(true);
  }

  KXStatus SLGSuppTestGbrmss() {
    const ChosenRecord death = Grant(kRulesOfDeaths) ? SLGSuppDeathDateRecord() : ChosenRecord();
    // A death without a date still counts if no record of the first item has one. If some are
    // dated but none was chosen, the test fails.
    const bool is_undated =
        !records_.empty() && std::ranges::all_of(records_.front().lines, [](const auto& record) {
          return ValueOf(record, "DateOfDeath").empty();
        });
    if (!HasLevel() || (death.record == nullptr && !is_undated)) {
      return FindNoDeath(
          "\n# Suppression: Match to gbrmss FAILS: no record with appropriate date of death "
          "found\n");
    }

    Write("Deceased", "Y");
    const std::string_view date = death.record ? ValueOf(*death.record, "DateOfDeath") : "";
    if (!date.empty()) Write("DateOfDeath", date);
    return Conclude(true);
  }

  // A move abroad that is not followed passes even without tracking, while an address passes only
  // with it. The status is "G" for the first, "!" for the second and empty for a failure.
  KXStatus SLGSuppTestGbrnca() {
    ChosenMove move = Grant(kRulesOfMoves) && records_.size() == 1 ? LatestMove() : ChosenMove();
    const bool passes = move.gone_away || (options_.NCOATracking && HasAddress(move.forwarding));
    Write("AddressStatus", move.gone_away ? "G" : passes ? "!" : "");
    if (passes && options_.NCOATracking) {
      // LatestMove has emptied the forwarding of such a move, so this mark is all that tells the
      // redirection of it.
      move.forwarding.foreign |= move.gone_away;
      Forward(move);
    }
    return Conclude(passes);
  }

  KXStatus SLGSuppTestGbrabc() {
    Forwarding chosen;
    if (Grant({.person = 1}) && records_.size() == 1) {
      for (const AddenzaResultLine& record : records_.front().lines) {
        const Forwarding forwarding = ForwardingOf(record);
        // The first record with a position wins; until one is found, each stored address replaces
        // the one before. Stored A, stored B, position 70, position 80 gives 70, and without the
        // positions it gives B.
        if (chosen.position == 0 && HasAddress(forwarding)) chosen = forwarding;
      }
    }
    const bool passes = HasAddress(chosen);
    Write("AddressStatus", passes ? "G" : "");
    // Here tracking decides only whether the move is followed, not whether the test passes.
    if (passes && options_.NCOATracking) Forward({chosen});
    return Conclude(passes);
  }

  // Tag 0 is the set's name, and the fields follow from 1 in the order in which the client has
  // named them.
  void WriteTag(size_t tag, std::string_view text) {
    const DDFElementCode element = {datafiles::kFinding, set_.number, static_cast<uint16_t>(tag)};
    SLHAddElementText(result_.items, false, element, text);
  }

 private:
  // The test for 0 must come first, or the index would wrap around.
  bool Held(size_t rule) const { return rule != 0 && result_.rules[rule - 1]; }
  bool HasLevel() const { return result_.level != kNoLevel; }

  // The narrowest level whose rule has held, if the client lets it count.
  bool Grant(const LevelRules& rules) {
    const uint16_t level = Held(rules.person)      ? Level::kPerson
                           : Held(rules.family)    ? Level::kFamily
                           : Held(rules.household) ? Level::kHousehold
                                                   : kNoLevel;
    result_.level = level <= set_.level ? level : kNoLevel;
    return HasLevel();
  }

  // A field that the client has not named is left out.
  void Write(std::string_view field, std::string_view text) {
    // The tag depends on the client's list: with "Deceased" and "DateOfDeath" named in that order,
    // the date goes to tag 2.
    const auto place = std::ranges::find_if(
        set_.fields, [&](const std::string& code) { return kernel::EqualNoCase(code, field); });
    if (place != set_.fields.end()) WriteTag(place - set_.fields.begin() + 1, text);
  }

  void Tell(std::string_view text) const {
    if (instance_.trace.Detail()) instance_.trace.Write(text);
  }

  KXStatus Conclude(bool passes) {
    result_.passed = passes;
    if (instance_.trace.Detail()) SLGSuppTraceVerdict();
    return 0;
  }

  void SLGSuppTraceVerdict() const {
    std::string verdict = result_.passed ? "PASSES" : "FAILS";
    SLGWalkElements(result_.match.data, [&](const DDFElementCode& element, std::string_view text) {
      if (result_.passed && element.object == datafiles::kName) verdict += " " + ReadableText(text);
      return false;
    });
    instance_.trace.Print("\n\n# Suppression: Match to %s %s: needed %s level, got %s level\n",
                          set_.name.c_str(), verdict.c_str(), SLGSuppLevelName(set_.level),
                          SLGSuppLevelName(result_.level));
  }

  template <typename Visit>
  void ForEachRecord(Visit visit) const {
    for (const SLGSuppCacheItem& item : records_) {
      for (const AddenzaResultLine& record : item.lines) visit(ChosenRecord{&item, &record});
    }
  }

  // --- Deaths. The dead are suppressed for good, their family only for the client's period.

  // In days; none outside that period.
  std::optional<int32_t> AgeOfRecentDeath(const AddenzaResultLine& record,
                                          std::string_view field) const {
    const std::optional<KXDate> death = DateOf(record, field);
    if (!death) return std::nullopt;
    KXDate end = *death;
    KXDateAdd(&end, options_.period.day, options_.period.month, options_.period.year);
    const int32_t age = KXDateDiffDays(*death, options_.today);
    return age >= 0 && KXDateDiffDays(options_.today, end) >= 0 ? std::optional(age) : std::nullopt;
  }

  // The most certain; of equals the most recent, though not one of today.
  ChosenRecord SLGSuppBestDeathRecord() const {
    ChosenRecord best;
    int32_t best_confidence = -1, best_age = INT32_MAX;
    ForEachRecord([&](const ChosenRecord& at) {
      const std::string_view text = ValueOf(*at.record, "ConfidLev");
      const int32_t confidence = text.empty() ? UINT16_MAX : kernel::ToLong(text);
      // A person's death counts however old it is, so the period is not asked and every record has
      // age 0. Among equally certain ones the first then stays.
      const std::optional<int32_t> age = result_.level == Level::kPerson
                                             ? std::optional(0)
                                             : AgeOfRecentDeath(*at.record, "DeathDate");
      if (confidence < set_.min_confidence || !age) return;
      const bool is_more_recent = confidence == best_confidence && *age > 0 && *age < best_age;
      if (confidence <= best_confidence && !is_more_recent) return;
      best = at;
      best_confidence = confidence;
      // An age of 0 is kept as the greatest, so an older death of equal confidence can still
      // replace it. Ages 0, 40 and 10 in turn end with 10.
      best_age = *age > 0 ? *age : INT32_MAX;
    });
    return best;
  }

  // Of a person the last record, of a family the most recent death before today.
  ChosenRecord SLGSuppDeathDateRecord() const {
    ChosenRecord best;
    int32_t best_age = INT32_MAX;
    ForEachRecord([&](const ChosenRecord& at) {
      // Undated deaths and those outside the period become 0, which the next line rejects for all
      // but a person.
      const int32_t age = AgeOfRecentDeath(*at.record, "DateOfDeath").value_or(0);
      if (result_.level != Level::kPerson && (age == 0 || age >= best_age)) return;
      best = at;
      best_age = age;
    });
    return best;
  }

  // The set's name is blanked too, so the client finds no items of it.
  KXStatus FindNoDeath(std::string_view reason) {
    for (size_t tag = 0; tag < set_.fields.size(); ++tag) WriteTag(tag, "");
    if (!HasLevel()) return Conclude(false);
    Tell(reason);
    return 0;
  }

  // The match of a family becomes that of the one who has died.
  KXStatus ExtendMatchTo(uint32_t position) {
    const uint32_t deepest = SLGGetLastPosition(result_.match.data);
    // Deeper levels have higher positions, so a match that already reaches the record needs
    // nothing added.
    if (deepest >= position) return 0;
    LL2Data below;
    RETURN_IF_ERROR(instance_.data.tree->GetDataAt(position, &below, deepest));
    datafiles::MergeData(result_.match.data, below);
    return 0;
  }

  // --- Moves.

  // Of those that have begun. A person's move says nothing of the family, unless it is marked so.
  ChosenMove LatestMove() {
    ChosenMove move;
    KXDate latest;
    for (const AddenzaResultLine& record : records_.front().lines) {
      // The first record without the mark ends the search and takes the level away.
      if (result_.level == Level::kFamily && ValueOf(record, "Family") != "Y") {
        result_.level = kNoLevel;
        break;
      }

      Forwarding forwarding = ForwardingOf(record);
      forwarding.foreign = ValueOf(record, "Foreign") == "Y";
      const std::optional<KXDate> start = DateOf(record, "Start");
      // The end need only be present; it is not read as a date. A position together with the
      // foreign mark is refused, while without a position a stored address or the mark can do.
      const bool is_whole = start && !ValueOf(record, "End").empty() &&
                            (forwarding.position != 0 ? !forwarding.foreign : forwarding.IsKnown());
      if (!is_whole || KXDateDiffDays(*start, options_.today) < 0) continue;
      const bool has_move = move.gone_away || HasAddress(move.forwarding);
      // Of two moves that start on the same day the first stays. Until a move has been taken, the
      // latest date means nothing and is not compared.
      if (has_move && KXDateDiffDays(latest, *start) <= 0) continue;

      // Whoever has gone abroad has also left the address of an earlier move.
      latest = *start;
      move.gone_away = forwarding.foreign && !options_.NCOATrackForeign;
      // The address abroad is dropped here, so that nothing later can forward to it.
      move.forwarding = move.gone_away ? Forwarding() : std::move(forwarding);
    }
    return move;
  }

  void Forward(const ChosenMove& move) {
    Forwarding& forwarding = result_.forwarding = move.forwarding;
    // Up to here the position was only compared with 0; from now on it must be one of the joined
    // data, since the redirection reads the tree with it.
    forwarding.position = SLGSuppTranslatePosition(instance_, set_, forwarding.position);
    if (forwarding.position != 0) {
      instance_.trace.Tell("[Redirection to position %u applied for this match]\n\n",
                           forwarding.position);
    } else if (move.gone_away) {
      Tell("[Foreign redirection treated as goneaway]\n\n");
    } else {
      instance_.trace.Tell("[Redirection to Addenza stored %saddress applied for this match]\n\n",
                           forwarding.foreign ? "FOREIGN " : "");
    }
  }

  SLGInstance& instance_;
  const Options& options_;
  SLGSuppressionResult& result_;
  const SLGSuppressionSet& set_;
  const SuppressionRecords& records_;
};

struct TestOfSet {
  std::string_view code;
  KXStatus (Tester::*run)();
  // Marks the tests that can set a forwarding; they are passed over for a set whose turn has gone
  // by.
  bool forwards = false;
};
constexpr TestOfSet kTests[] = {
    {"gbrmps", &Tester::SLGSuppTestGbrmps},       {"gbrmor", &Tester::SLGSuppTestGbrmor},
    {"gbrmss", &Tester::SLGSuppTestGbrmss},       {"gbrgsf", &Tester::SLGSuppTestLevelRules},
    {"gbrabs", &Tester::SLGSuppTestLevelRules},   {"gbruss", &Tester::SLGSuppTestGbruss},
    {"gbrnca", &Tester::SLGSuppTestGbrnca, true}, {"gbrabc", &Tester::SLGSuppTestGbrabc, true},
};

}  // namespace set_tests
}  // namespace

KXStatus TestSuppressionSet(SLGInstance& instance, SLGSuppressionResult& result,
                            const SuppressionRecords& records) {
  KXAllocating what("SLG: Failed to allocate Addenza result");
  const SuppressionState& state = instance.search.suppression;
  set_tests::Tester tester(instance, result, records);
  // Written before the test, because a test that finds no death blanks this tag again.
  tester.WriteTag(0, result.set->name);

  // Each set forwards at most once, which is what ends a ring of moves.
  const bool may_forward = !state.redirecting || result.set->priority > state.priority;
  for (const set_tests::TestOfSet& test : set_tests::kTests) {
    // While people are being redirected by a set of priority 2, "gbrnca" runs only with a priority
    // of 3 or more; tests that do not forward run at any priority.
    if (kernel::EqualNoCase(test.code, result.set->name) && (may_forward || !test.forwards)) {
      return (tester.*test.run)();
    }
  }
  // A set without a test, or one that may not forward again, gets its name and nothing more, which
  // is no error.
  return 0;
}

}  // namespace matching
