// The rules of Ireland, where few addresses have a postcode, Dublin is parted into numbered
// districts, and a village without street names is an address by itself.
#include <algorithm>

#include "engine/verification/client/protocol/element_flags.h"
#include "engine/verification/client/protocol/match_flags.h"
#include "engine/verification/client/protocol/result_flags.h"
#include "engine/verification/client/support/element_texts.h"
#include "engine/verification/matching/core/data/record_queries.h"
#include "engine/verification/matching/core/text/text_tools.h"
#include "engine/verification/matching/core/types/instance.h"
#include "engine/verification/matching/rules/countries/countries.h"
#include "engine/verification/matching/rules/results/element_flags.h"
#include "engine/verification/matching/scoring/choice/contest.h"
#include "engine/verification/matching/scoring/elements/thresholds.h"
#include "engine/verification/matching/scoring/position/position_score.h"
#include "engine/verification/matching/scoring/position/rule_evaluation.h"
#include "kernel/text/text.h"

namespace matching {
namespace {

using enum FlagTest;

using Irl = ElementFlags::Irl;
const FlagRule kIreland[] = {
    {Irl::kTownland, kNotTyped, {"L41"_element}, 1},
    {Irl::kIrishTownland, kNotTyped, {"L42"_element}, 1},
    {Irl::kLocality, kNotTyped, {"L31"_element}, 1},
    {Irl::kIrishLocality, kNotTyped, {"L32"_element}, 1},
    {Irl::kStreet, kUnmatched, {"S10"_element, "S20"_element, "S30"_element}, 1},
    {Irl::kLocalityMatched, kMatched, {"L40"_element, "L30"_element}, 1},
    {Irl::kCountyMatched, kMatched, {"L10"_element}, 1},
    {Irl::kTownMatched, kMatched, {"L21"_element}, 1},
    {Irl::kIrishTownMatched, kMatched, {"L23"_element}, 1},
    {Irl::kDistrictFound, kTyped, {"L22"_element}, 1},
    {Irl::kIrishDistrictFound, kTyped, {"L24"_element}, 1},
    {Irl::kTown, kUnmatched, {"L20"_element}, 1},
    {Irl::kHasIrishDependentStreet, kHeld, {"S22"_element}},
    {Irl::kHasIrishStreet, kHeld, {"S12"_element}},
    {Irl::kHasIrishTownland, kHeld, {"L42"_element}},
    {Irl::kHasIrishLocality, kHeld, {"L32"_element}},
};

// --- The districts of Dublin.

constexpr std::string_view kDublin = "Dublin";
// The escape is one byte, the Latin-1 capital A with acute, so this text is comparable with input
// in a single-byte encoding. It ends before the T, which is no hexadecimal digit.
constexpr std::string_view kDublinInIrish = "BHAILE \xC1THA CLIATH";

// The first number of the text; 0 without one. Dublin 6W is a district beside Dublin 6.
uint16_t SLGCountryIRLDistrictNumber(std::string_view text) {
  // 106 is a number of this file's own that keeps 6W apart from 6. "6W" and "6 West" both give
  // 106, as blanks before the letter are skipped, while "16W" stays 16.
  constexpr uint16_t kSix = 6, kSixWest = 106;
  const size_t start = SLGFindDigits(text, Digits::kFirst);
  if (start == std::string_view::npos) return 0;
  const size_t end = SkipWhile(text, start, kernel::IsDigit);
  const auto number = static_cast<uint16_t>(kernel::ToLong(text.substr(start, end - start)));
  const size_t letter = SkipWhile(text, end, [](char c) { return !kernel::IsAnyLetter(c); });
  return number == kSix && kernel::ToUpper(CharAt(text, letter)) == 'W' ? kSixWest : number;
}

// The first token is passed over: "Dublin Road 4" names no district.
uint16_t SLGCountryIRLInputDublinDistrict(const Tokens& tokens) {
  // Runs from the last token down to the second, as the town usually stands near the end. With no
  // token or a single one the loop does not start, and the result is 0.
  for (size_t i = tokens.size(); i-- > 1;) {
    const std::string_view text = tokens[i].text;
    for (const std::string_view name : {kDublin, kDublinInIrish}) {
      const size_t at = kernel::FindNoCase(text, name);
      // A token that ends with the name has no room for a district, so the search goes on to the
      // earlier tokens. The first token with more text after the name settles the result, even if
      // that text has no number and gives 0.
      if (at == std::string_view::npos || at + name.size() == text.size()) continue;
      return SLGCountryIRLDistrictNumber(text.substr(at + name.size()));
    }
  }
  return 0;
}

// The district stands in the element's second form: "Dublin/Dublin 4".
uint16_t DistrictOfElement(const LL2Data& record, const DDFElementCode& element) {
  const LL2Tag* tag = LL2FindTag(record, element);
  // The part from the separator on is what gets read, so for "Dublin/Dublin 4" the number is found
  // in the second name. An element that is missing or has one form gives 0, the same as no
  // district.
  const size_t form = tag != nullptr ? tag->sTagData.find(datafiles::kNextName) : std::string::npos;
  if (form == std::string::npos) return 0;
  return SLGCountryIRLDistrictNumber(std::string_view(tag->sTagData).substr(form));
}
uint16_t SLGCountryIRLDistrictField0(const LL2Data& record) {
  return DistrictOfElement(record, "L21"_element);
}
uint16_t SLGCountryIRLDistrictField1(const LL2Data& record) {
  return DistrictOfElement(record, "L22"_element);
}

// The first name of a place must equal Dublin in full, in either language and any case. A place
// called "Dublin Road" does not count.
bool IsInDublin(const LL2Data& record) {
  return SLGWalkElements(record, [](const DDFElementCode& element, std::string_view text) {
    const std::string_view name = datafiles::FirstName(text);
    return element.object == datafiles::kPlace &&
           (kernel::EqualNoCase(name, kDublin) || kernel::EqualNoCase(name, kDublinInIrish));
  });
}

uint32_t DistrictFlags(const Tokens& tokens, const LL2Data& record) {
  if (!IsInDublin(record)) return 0;
  const uint16_t typed = SLGCountryIRLInputDublinDistrict(tokens);
  // Two zeros are equal too: no flag is set when neither the input nor the record names a
  // district.
  if (typed == SLGCountryIRLDistrictField0(record)) return 0;
  // A typed 6 against a first district of 4 and a second of 6 sets both flags. The test for zero
  // keeps an input without a district from equalling a record that has no second one.
  const bool is_second = typed != 0 && typed == SLGCountryIRLDistrictField1(record);
  return Irl::kDistrictDiffers | (is_second ? Irl::kSecondDistrictEqual : 0);
}

// --- Streets and partial matches.

bool SLGCountryIRLStreetInInput(const SLGInstance& instance, const LL2Data& record) {
  // Borrows the shared scratch text and overwrites it for each element, so a caller must not
  // expect its own contents there to survive.
  std::string& street = instance.scratch.data_text;
  for (const DDFElementCode& element :
       {"S11"_element, "S12"_element, "S21"_element, "S22"_element, "S31"_element}) {
    if (!SLHGetElementText(record, element, street)) continue;
    for (const SLGToken& token : instance.request.tokens) {
      // The whole token must equal the street, and it must have been recognised as having a street
      // descriptor. A town that has the same name as a street therefore does not count as a typed
      // street.
      if (token.has_street_descriptor && kernel::EqualNoCase(token.text, street)) return true;
    }
  }
  return false;
}

// Blanks and punctuation left over do not matter; a gap has to contain a letter or a digit to
// count as input that was not used.
bool SLGMapHasLeadingUnmappedInput(const Tokens& tokens, MapView map) {
  Gaps gaps;
  ListGaps(tokens, map, gaps);
  return std::ranges::any_of(GapsBefore(gaps, 0),
                             [&](const Gap& gap) { return kernel::HasAlnum(TextOf(tokens, gap)); });
}

// Scores the match again unless the settings have kept what the rule is to be asked about.
KXStatus IsPreferred(SLGInstance& instance, SLGMatch& match, bool* holds) {
  Scratch& scratch = instance.scratch;
  if (!instance.Settings().StoreBestPartialMatchBlock) {
    // Muted for this block alone, so the second scoring does not fill the trace, while the lines
    // on the rule below are printed again.
    const Trace::Muted silence(instance.trace);
    PositionScoring scoring = {.position = match.position};
    // The scoring gets scratch.node and scratch.candidate_match to work with, so the stored match
    // keeps its own data and figures. What is wanted from it are the states that RuleHolds reads
    // next.
    RETURN_IF_ERROR(SLGScorePosition(instance, scratch.node = match.data, scratch.candidate_match,
                                     scratch.best_states, scoring));
  }
  instance.trace.Tell("Setting Match code for IRL Partial\n\n");
  *holds = RuleHolds(instance, "Preferred", instance.Settings().Preferred,
                     {scratch.best_states, match.data, match.map});
  instance.trace.Tell("\n");
  return 0;
}

// A street or village that has nothing below it, or an address of its own, is a whole match.
KXStatus SLGCountryIRLPartialCode(SLGInstance& instance) {
  // Goes on only with a partial match of high confidence. The confidence can fall to average for
  // two reasons, a Preferred rule that does not hold or leftover input above a placeholder. The
  // first lowers it even if the match then stays partial.
  SLGMatch& best = instance.search.best;
  uint16_t& confidence = best.figures.confidence;
  if (!best.IsPartial() || confidence != kHighConfidence) return 0;

  bool is_preferred = true;
  RETURN_IF_ERROR(IsPreferred(instance, best, &is_preferred));
  if (!is_preferred) confidence = kAverageConfidence;

  FirstChild child = FirstChild::kOther;
  // The first child tells whether the tree really goes deeper here. For kOther it does, so the
  // match stays partial and the function ends before any flag is cleared.
  RETURN_IF_ERROR(SLGDataProbeFirstChild(*instance.data.tree, best.position, &child));
  if (child == FirstChild::kOther) return 0;
  // A placeholder means that nothing is recorded below this point. Words left over in front of the
  // match may then name a house or street the data does not know, so the match is whole but less
  // certain.
  if (child == FirstChild::kPlaceholder &&
      SLGMapHasLeadingUnmappedInput(instance.request.tokens, best.map)) {
    confidence = kAverageConfidence;
  }
  // The three flags on the match and the one on the result describe the same state, so they are
  // cleared together.
  best.match_flags &=
      ~(MatchFlags::kPremisePartial | MatchFlags::kStreetPartial | MatchFlags::kPlacePartial);
  best.result_flags &= ~ResultFlags::kPartial;
  return 0;
}

// --- The choice: one street that was typed exactly beats two that both are merely close.

class IrishStreets {
 public:
  // Keeps references to the instance and to the street figures, so the object must not outlive the
  // contest that they come from.
  IrishStreets(const SLGInstance& instance, const Figures& figures)
      : instance_(instance), street_(figures.street) {}

  // By how much the best of the elements passes its threshold.
  int AboveClose(std::initializer_list<DDFElementCode> elements) const {
    return Above(elements, CloseThreshold);
  }
  int AboveExact(std::initializer_list<DDFElementCode> elements) const {
    return Above(elements, ExactThreshold);
  }
  // One street from each group must be above its close threshold, and the best of all five must be
  // below its exact one. With thresholds of, say, 70 and 95 for every element, scores of 80 and 85
  // give 10, 15 and -10, and the answer is true.
  bool AreTwoButNoneExact() const {
    return AboveClose({"S21"_element, "S22"_element}) > 0 &&
           AboveClose({"S11"_element, "S12"_element, "S31"_element}) > 0 &&
           AboveExact({"S11"_element, "S12"_element, "S21"_element, "S22"_element, "S31"_element}) <
               0;
  }

 private:
  int Above(std::initializer_list<DDFElementCode> elements,
            uint16_t (*threshold)(const SLGInstance&, const DDFElementCode&)) const {
    // No 16-bit score less a 16-bit threshold can be lower than this, so the first element
    // replaces it. The differences are signed: 70 against 85 gives -15, which AreTwoButNoneExact
    // depends on.
    int most = -UINT16_MAX;
    for (const DDFElementCode& element : elements) {
      most =
          std::max(most, street_.Cell(element.level, element.tag) - threshold(instance_, element));
    }
    return most;
  }

  const SLGInstance& instance_;
  const ClassScore& street_;
};

void SLGCompareIRL(Contest& contest) {
  const Figures &candidate = contest.candidate.figures, &best = contest.best.figures;
  const IrishStreets own(contest.instance, candidate), stored(contest.instance, best);
  // Asks first whether the stored address has the exact street and the candidate two close ones.
  // It must be no worse in its places, as a well-matched street does not make up for the wrong
  // town.
  contest.KeepIf(NoWorseIn(best, candidate, kPlaceClass) && own.AreTwoButNoneExact() &&
                 stored.AboveExact({"S21"_element, "S22"_element, "S31"_element}) > 0);
  // The mirror image, tried only if the stored address was not kept. The candidate's street may
  // just reach the exact threshold, whereas the stored one had to be above it.
  contest.PreferIf(!contest.keep && NoWorseIn(candidate, best, kPlaceClass) &&
                   stored.AreTwoButNoneExact() &&
                   own.AboveExact({"S21"_element, "S22"_element}) >= 0);
}

}  // namespace

constinit const CountryRules kRulesOfIreland = {
    .Choose = SLGCompareIRL,
    .MayPrefer =
        [](Contest& contest) {
          const Figures &candidate = contest.candidate.figures, &best = contest.best.figures;
          // Every extra mismatch must be paid for by one extra exact mapping: 3 mismatches against
          // 2 pass with 5 exact mappings against 4. The first comparison rules out equal counts,
          // for which the differences would also agree at 0 and 0.
          return candidate.mismatches > best.mismatches &&
                 candidate.mismatches - best.mismatches ==
                     candidate.exact_mappings - best.exact_mappings;
        },
    .ElementFlagRules = []() -> std::span<const FlagRule> { return kIreland; },
    .CheckMatch =
        [](const SLGInstance& instance, const LL2Data& record, SLGMatch& match) {
          // Added to the flags already there, so what the table of rules has set is not lost.
          match.element_flags |= DistrictFlags(instance.request.tokens, record);
          if (SLGCountryIRLStreetInInput(instance, record))
            match.element_flags |= Irl::kStreetTyped;
        },
    .PostProcess = SLGCountryIRLPartialCode,
};

}  // namespace matching
