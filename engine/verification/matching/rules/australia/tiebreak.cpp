/*
 * Decides whether a certified tolerant search must end without a result because the input can be
 * corrected in two ways. SLGCountryAUSTiebreak is called with one step at a time and gathers in
 * search.aus.tiebreak what differed; a wrong locality in one step and a wrong street name or type
 * in another set no_result, unless a step matched in full. SLGTypedownTiebreakCheck works from
 * that same record, so it has to come after the steps. It looks in the typed locality for a street
 * one letter off, and only where the tables have no dictionary stage.
 */
#include "engine/verification/matching/rules/australia/australia.h"

#include "engine/datafiles/search_instance.h"
#include "engine/verification/client/support/element_texts.h"
#include "engine/verification/matching/core/data/map_queries.h"
#include "engine/verification/matching/core/data/typedown_lookup.h"
#include "engine/verification/matching/core/stages/announce.h"
#include "kernel/lasting.h"
#include "kernel/text/scanning.h"
#include "kernel/text/text.h"

namespace matching::australia {
namespace {

// NoteWhatIsWrong asks core first, and a step that fails it leaves no trace in the record. The
// others are then combined to find the single respect in which the step differs.
struct TiebreakRules {
  BuiltInRule core{"\n[TB] Core Elements", "!S11O.C11X.S113X"};
  BuiltInRule locality{"\n[TB] Locality", kLocalityRule};
  BuiltInRule street_type{"\n[TB] Street Type", "S112Y"};
  BuiltInRule state_code{"\n[TB] State Code", "L11E"};
  BuiltInRule state_name{"\n[TB] State Name", "L12E"};
  BuiltInRule street_name{"\n[TB] Street Name", "S111E.!S11U"};
  // Asked only when street_name fails; a name that fails this as well is too different to be noted
  // as a slip.
  BuiltInRule core_street_name{"\n[TB] Core Street Name", "S111M.!S11U"};
};

std::string TrimmedText(const LL2Data& record, const DDFElementCode& element) {
  std::string text;
  SLHGetElementText(record, element, text);
  kernel::TrimInPlace(text);
  return text;
}

// The dictionary finds the streets that are one letter off by itself.
bool NeedsTypedownCheck(const SLGInstance& instance) {
  return !instance.tables.HasStage(SLGStageEngine::Kind::kDictionary);
}

void NoteWrongLocality(SLGInstance& instance, const SLGScriptContext& step,
                       const DDFElementCode& state) {
  SLGTiebreakRecord& tiebreak = instance.search.aus.tiebreak;
  instance.trace.Tell("\n[TB] Only Locality is wrong\n");
  // Set before the return below, as SLGCountryAUSTiebreak needs it whether or not the typedown
  // check will run.
  tiebreak.locality_wrong = true;
  if (!NeedsTypedownCheck(instance)) return;

  // Each further step of this sort overwrites the street, while the locality is kept as first
  // found.
  tiebreak.street_name = TrimmedText(step.record, "S111"_element);
  tiebreak.street_type = TrimmedText(step.record, "S112"_element);
  tiebreak.street_suffix = TrimmedText(step.record, "S113"_element);
  // The record's locality is the one that disagrees, so the typed one is taken from the input, by
  // where the state was matched in it.
  if (tiebreak.locality.empty()) {
    tiebreak.locality = kernel::Trim(SLGMapTextBefore(instance.request.tokens, step.map, state));
  }
}

// Sets at most one of the four flags for a step. A step with two faults, such as locality and
// street type, sets none.
void NoteWhatIsWrong(SLGInstance& instance, const SLGScriptContext& step) {
  const auto& rules = kernel::OfProcess<const TiebreakRules>();
  const auto holds = [&](const BuiltInRule& rule) { return rule.Holds(instance, step); };
  SLGTiebreakRecord& tiebreak = instance.search.aus.tiebreak;
  if (!holds(rules.core)) return;

  const bool locality = holds(rules.locality), type = holds(rules.street_type);
  // Here the record agrees with the input on the locality, so its text can stand for the typed
  // one.
  if (locality && type && tiebreak.locality.empty()) {
    tiebreak.locality = TrimmedText(step.record, "L21"_element);
  }
  tiebreak.postcode = TrimmedText(step.record, "C11"_element);
  // The state's name is tried only if its code fails. Which of them held matters later, as it
  // marks where the typed locality ends.
  const bool state_code = holds(rules.state_code), state = state_code || holds(rules.state_name);

  if (!holds(rules.street_name)) {
    if (!holds(rules.core_street_name) || !type || !locality) return;
    instance.trace.Tell("\n[TB] Only Street Name is wrong\n");
    tiebreak.street_name_wrong = true;
  } else if (locality && !type) {
    instance.trace.Tell("\n[TB] Only Street Type is wrong\n");
    tiebreak.street_type_wrong = true;
  } else if (locality) {
    instance.trace.Tell("\n[TB] Full Street Match Found\n");
    tiebreak.full_street_match = true;
  } else if (type && state) {
    NoteWrongLocality(instance, step, state_code ? "L11"_element : "L12"_element);
  }
}

// The distance must be exactly 1, as between "Beach" and "Beech"; the same name gives 0 and is no
// rival. Two streets without a suffix agree on it, since empty equals empty.
bool IsOneLetterOff(const LL2Data& record, const SLGTiebreakRecord& tiebreak) {
  const auto agrees = [&](const DDFElementCode& element, std::string_view text) {
    return kernel::EqualNoCase(TrimmedText(record, element), text);
  };
  const std::string name = TrimmedText(record, "S111"_element);
  return !name.empty() && SLHEditDistance(name, tiebreak.street_name) == 1 &&
         agrees("C11"_element, tiebreak.postcode) && agrees("S112"_element, tiebreak.street_type) &&
         agrees("S113"_element, tiebreak.street_suffix);
}

// The entry is the index of the place in the list that SLGTypedownIndexSearch gave.
KXStatus LookForRivalStreet(SLGInstance& instance, int32_t entry, std::string_view locality) {
  constexpr uint32_t kMostStreets = 250;
  AustralianValues& aus = instance.search.aus;
  Finders& finders = *instance.data.finders;
  // One letter is enough to list "Beach Road" for "Beech Road", which a longer prefix would miss.
  // An empty name gives an empty text here, not an error.
  const std::string_view letter = std::string_view(aus.tiebreak.street_name).substr(0, 1);
  Announce(instance, {"Stepping with ", letter, " (", locality, ")"});
  TIXStepRequest listing{
      .instance = finders.typedown.get(), .index = entry, .text = letter, .limit = kMostStreets};
  RETURN_IF_ERROR(TIXDispatch(listing));
  if (listing.matches == nullptr) return 0;

  for (const TIXReturnMatch& street : *listing.matches) {
    if (instance.trace.On()) instance.trace.Print(" > %s\n", street.text.c_str());
    RETURN_IF_ERROR(instance.data.tree->GetDataAt(street.position & ~datafiles::kPositionMark,
                                                  &finders.step_record));
    // Gathered with |=, so that a later street that does not qualify cannot undo an earlier rival.
    aus.no_result |= IsOneLetterOff(finders.step_record, aus.tiebreak);
  }
  return 0;
}

}  // namespace
}  // namespace matching::australia

void SLGCountryAUSTiebreak(SLGInstance& instance, const SLGScriptContext& step) {
  using namespace matching::australia;
  if (!instance.options.Certification || instance.search.stage != matching::AusStage::kTolerant) {
    return;
  }
  instance.trace.Tell("\n*** Start of AUS Tiebreak Processing***\n");
  NoteWhatIsWrong(instance, step);

  // The street that was typed in every respect may come after its rivals, and settles the matter.
  const SLGTiebreakRecord& tiebreak = instance.search.aus.tiebreak;
  // Worked out afresh after each step, so it can go back to false. It takes at least two steps to
  // become true, since each sets one flag at most.
  instance.search.aus.no_result = !tiebreak.full_street_match && tiebreak.locality_wrong &&
                                  (tiebreak.street_name_wrong || tiebreak.street_type_wrong);
  if (instance.search.aus.no_result && instance.trace.Detail()) {
    // Each %*s prints an empty text padded to this width, that is 54 blanks.
    constexpr int kIndent = 54;
    instance.trace.Print(
        "\n[TB] There is (at least) one match with locality wrong,%*sand (at least) one other "
        "match with street name or type wrong\n%*sRecord cannot be matched.\n",
        kIndent, "", kIndent, "");
  }
  instance.trace.Tell("\n***End of AUS Tiebreak Processing***\n");
}

KXStatus SLGTypedownTiebreakCheck(SLGInstance& instance) {
  using namespace matching::australia;
  const matching::SearchState& search = instance.search;
  const SLGTiebreakRecord& tiebreak = search.aus.tiebreak;
  // A lambda and not a value, because LookForRivalStreet may set no_result in the middle of the
  // loop below.
  const auto is_over = [&] { return search.stopped || search.aus.no_result; };
  const bool is_due = tiebreak.locality_wrong && !tiebreak.full_street_match &&
                      !tiebreak.locality.empty() && !tiebreak.postcode.empty();
  if (!is_due || is_over() || !NeedsTypedownCheck(instance)) return 0;

  matching::Announce(
      instance, {"Performing tie-break check...\n\nTypedown searching with ", tiebreak.locality});
  std::span<const TIXStageResult> places;
  RETURN_IF_ERROR(SLGTypedownIndexSearch(instance, tiebreak.locality, &places));
  for (size_t i = 0; i < places.size() && !is_over(); ++i) {
    const TIXStageResult& place = places[i];
    if (instance.trace.On()) instance.trace.Print(" > %s\n", place.text.c_str());
    // The search may also list other places, so the whole name must agree, in either case of
    // letters. Several places of that name are tried in turn until one has a rival.
    if (kernel::EqualNoCase(place.text, tiebreak.locality) &&
        (place.flags & typedown::kNoStreetsBelow) == 0) {
      RETURN_IF_ERROR(LookForRivalStreet(instance, static_cast<int32_t>(i), place.text));
    }
  }
  return 0;
}
