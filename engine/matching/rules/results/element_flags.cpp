/*
 * Describes in bits how a match's record compares with the input, and takes bits back when an
 * element leaves the match. Tables pair bits with a test and the elements it applies to, and an
 * Inspection evaluates them against the record, the map and the tokens. SetCountryFlags runs the
 * table for the kind of data, then adds what a table cannot express, and calls the country's own
 * hook last. SLGResultClearElementFlags reads the same tables in the other direction, from element
 * to bits. Bits that are set outside the tables therefore need a matching line there.
 */
#include "engine/matching/rules/results/element_flags.h"

#include <algorithm>
#include <array>
#include <span>

#include "engine/client/protocol/detail_flags.h"
#include "engine/client/protocol/element_flags.h"
#include "engine/client/protocol/match_flags.h"
#include "engine/client/support/element_texts.h"
#include "engine/matching/core/data/element_search.h"
#include "engine/matching/core/text/spans.h"
#include "engine/matching/core/types/element_literal.h"
#include "engine/matching/core/types/hooks.h"
#include "engine/matching/rules/partials/postcode_completion.h"
#include "engine/matching/scoring/position/element_match.h"
#include "kernel/text/text.h"

namespace matching {
namespace {

namespace flag_rules {

// All but kNoneMatched are answered for a single element by Inspection::Holds. That one concerns a
// group and is put together in Inspection::Flags.
enum Test : uint8_t {
  kHeld,            // the record has a text for it
  kSupplied,        // input is mapped to it
  kMatched,         // and is that text, within the tolerance
  kUnmatched,       // held, and not matched
  kNoneMatched,     // some of the elements are held, and none is matched
  kTyped,           // held, and some token is that text
  kNotTyped,        // held, and no token is
  kOtherLetters,    // unmatched, and not only by its blanks
  kUnmatchedAlone,  // unmatched, and no other words stand beside the input for it
  kAbbreviated,     // it matched as an abbreviation
};

// The bits are set when the test holds for one of the elements, and cleared when one of them leaves
// the match.
struct Rule {
  uint32_t bits;
  Test test;
  std::initializer_list<DDFElementCode> elements;
  uint16_t tolerance = 0;
};

// Compared with the result of SLGMapFindSecondWord: 1 counts as an abbreviation and 2 as an
// initial.
constexpr uint16_t kAbbreviationPass = 1, kInitialPass = 2;

using Aus = ElementFlags::Aus;
// The locality bit has no row here, because the elements behind it depend on the search stage.
// SLGBestSetElementFlags sets it, and clearing handles it separately.
const Rule kAustralia[] = {
    {Aus::kNumber, kUnmatched, {"P11"_element}},
    {Aus::kBuilding, kNoneMatched, {"P12"_element, "P21"_element}},
    {Aus::kLevel, kUnmatched, {"P31"_element}},
    {Aus::kUnit, kNoneMatched, {"P41"_element, "P42"_element}},
    {Aus::kStreetName, kUnmatched, {"S111"_element}},
    {Aus::kStreetType, kUnmatched, {"S112"_element}},
    {Aus::kStreetSuffix, kUnmatched, {"S113"_element}},
    {Aus::kState, kNoneMatched, {"L11"_element, "L12"_element}},
};
// The stages from 0, by what each one tries.
constexpr uint32_t kAustralianStages[] = {
    0, Aus::kRescored,   Aus::kBordering,    Aus::kRescored | Aus::kBordering,
    0, Aus::kGroupMatch, Aus::kLocalityMatch};
constexpr std::pair<std::string_view, uint32_t> kAustralianStates[] = {
    {"NSW", DetailFlags::Aus::kNsw}, {"VIC", DetailFlags::Aus::kVic},
    {"QLD", DetailFlags::Aus::kQld}, {"SA", DetailFlags::Aus::kSa},
    {"WA", DetailFlags::Aus::kWa},   {"ACT", DetailFlags::Aus::kAct},
    {"TAS", DetailFlags::Aus::kTas}, {"NT", DetailFlags::Aus::kNt}};

using Aug = ElementFlags::Aug;
// The two bits about a number without a secondary part need several tests at once and come from
// SLGCountryAUGElementFlags.
const Rule kGeocodedAustralia[] = {
    {Aug::kHasStreet, kHeld, {"S11"_element}},
    {Aug::kHasLocality, kHeld, {"L21"_element}},
    {Aug::kBorderingSupplied, kSupplied, {"L22"_element}},
};

const Rule kGermany[] = {{ElementFlags::Deu::kHasOtherTown, kHeld, {"L22"_element}}};

using Gbr = ElementFlags::Gbr;
// An element may stand in several rows. A postal county in L12 that is held but not matched sets
// kHasPostalCounty, and also kCounty unless L11 matched.
const Rule kBritain[] = {
    {Gbr::kTown, kUnmatched, {"L21"_element}},
    {Gbr::kCounty, kNoneMatched, {"L11"_element, "L12"_element}},
    {Gbr::kHasPostalCounty, kHeld, {"L12"_element}},
    {Gbr::kLocality, kUnmatched, {"L31"_element}},
    {Gbr::kHasOtherLocality, kHeld, {"L32"_element}},
    {Gbr::kDependentLocality, kUnmatched, {"L41"_element}},
    {Gbr::kStreetName, kUnmatched, {"S111"_element}},
    {Gbr::kStreetType, kUnmatched, {"S112"_element}},
    {Gbr::kDependentName, kUnmatched, {"S211"_element}},
    {Gbr::kDependentType, kUnmatched, {"S212"_element}},
    {Gbr::kNumber, kUnmatched, {"P11"_element}},
    {Gbr::kBuilding, kUnmatched, {"P12"_element}},
    {Gbr::kFlat, kUnmatched, {"P21"_element}},
    {Gbr::kSubBuilding, kUnmatched, {"P22"_element}},
    {Gbr::kOrganisation, kNoneMatched, {"O11"_element, "O12"_element, "O13"_element}},
    {Gbr::kOrganisationAbbreviated, kAbbreviated, {"O11"_element, "O12"_element, "O13"_element}},
    {Gbr::kDepartment, kUnmatched, {"O21"_element}},
};

using Name = DetailFlags::Gbr;
constexpr DDFElementCode kForename = "N21"_element;
// These rows and the name rows below go into detail_flags, not element_flags, and are tested
// against the name map. The organisation rows of kBritain are tested against the address map.
const Rule kBritishFirms[] = {
    {Name::kHasOrganisation2, kHeld, {"O12"_element}},
    {Name::kHasOrganisation3, kHeld, {"O13"_element}},
};
const Rule kBritishNames[] = {
    {Name::kSurnameSupplied, kSupplied, {"N11"_element}},
    {Name::kNameUnmatched, kUnmatched, {"N11"_element}},
    {Name::kMiddleNameSupplied, kSupplied, {"N22"_element}},
    {Name::kTitleMatched, kMatched, {"N23"_element}},
};
// Unless only its initial was typed.
const Rule kBritishForename[] = {
    {Name::kForenameSupplied, kSupplied, {kForename}},
    {Name::kNameUnmatched, kUnmatched, {kForename}},
    {Name::kHasForename, kHeld, {kForename}},
};

using Irl = ElementFlags::Irl;
// The tolerance of 1 applies where texts are compared. The rows with kHeld need none, since that
// test ends before any comparison. For kStreet one unmatched street among the three is enough,
// even if another one matched.
const Rule kIreland[] = {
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

using Lpg = ElementFlags::Lpg;
const Rule kGazetteer[] = {
    {Lpg::kCounty, kUnmatched, {"L11"_element}},      {Lpg::kTown, kUnmatched, {"L21"_element}},
    {Lpg::kOtherTown, kUnmatched, {"L22"_element}},   {Lpg::kLocality, kUnmatched, {"L31"_element}},
    {Lpg::kStreet, kUnmatched, {"S11"_element}},      {Lpg::kNumber, kUnmatched, {"P11"_element}},
    {Lpg::kBuilding, kUnmatched, {"P12"_element}},    {Lpg::kFlat, kUnmatched, {"P21"_element}},
    {Lpg::kSubBuilding, kUnmatched, {"P22"_element}},
};

using Nld = ElementFlags::Nld;
// P111 and P112 share a row with kUnmatched, so the bit is set as soon as either of them is held
// and unmatched.
const Rule kNetherlands[] = {
    {Nld::kTown, kUnmatched, {"L20"_element}},
    {Nld::kTown1Supplied, kSupplied, {"L21"_element}},
    {Nld::kTown2Supplied, kSupplied, {"L22"_element}},
    {Nld::kTown3Supplied, kSupplied, {"L23"_element}},
    {Nld::kStreet, kUnmatched, {"S10"_element}},
    {Nld::kStreet1Supplied, kSupplied, {"S11"_element}},
    {Nld::kStreet2Supplied, kSupplied, {"S12"_element}},
    {Nld::kStreet3Supplied, kSupplied, {"S13"_element}},
    {Nld::kNumber, kUnmatched, {"P111"_element, "P112"_element}},
};

using Nzl = ElementFlags::Nzl;
// Milder than plain kUnmatched: a street part that differs only in its blanks sets no bit, nor
// does a place whose input has other significant words beside it.
const Rule kNewZealand[] = {
    {Nzl::kUnit, kUnmatched, {"P30"_element, "P21"_element}},
    {Nzl::kStreetName, kOtherLetters, {"S211"_element}},
    {Nzl::kStreetType, kOtherLetters, {"S212"_element}},
    {Nzl::kStreetSuffix, kOtherLetters, {"S213"_element}},
    {Nzl::kRuralDelivery, kOtherLetters, {"S11"_element}},
    {Nzl::kLobby, kUnmatchedAlone, {"L41"_element}},
    {Nzl::kSuburb, kUnmatchedAlone, {"L31"_element}},
    {Nzl::kTown, kUnmatchedAlone, {"L21"_element}},
    {Nzl::kHasSuburb, kHeld, {"L31"_element}},
    {Nzl::kHasTown, kHeld, {"L21"_element}},
};

// A kind without a table gets an empty span, from which both Flags and BitsAbout yield 0.
std::span<const Rule> RulesOf(DataSetKind kind) {
  switch (kind) {
    case DataSetKind::kAus:
      return kAustralia;
    case DataSetKind::kAug:
      return kGeocodedAustralia;
    case DataSetKind::kDeu:
      return kGermany;
    case DataSetKind::kGbr:
      return kBritain;
    case DataSetKind::kIrl:
      return kIreland;
    case DataSetKind::kLpg:
      return kGazetteer;
    case DataSetKind::kNld:
      return kNetherlands;
    case DataSetKind::kNzl:
      return kNewZealand;
    default:
      return {};
  }
}

// A record with the input that was mapped to it.
class Inspection {
 public:
  // Keeps references and views, not copies, so the record, map and tokens must outlive it and the
  // map must not grow meanwhile. The entries of the map index into the tokens, so the two must
  // belong together: address with address, names with names.
  Inspection(const SLGInstance& instance, const LL2Data& record, MapView map, TokensView tokens)
      : instance_(instance), record_(record), map_(map), tokens_(tokens) {}

  uint32_t Flags(std::span<const Rule> rules) const {
    uint32_t flags = 0;
    for (const Rule& rule : rules) {
      const auto any = [&](Test test) {
        return std::ranges::any_of(rule.elements, [&](const DDFElementCode& element) {
          return Holds(test, element, rule.tolerance);
        });
      };
      // kNoneMatched needs two passes over the elements. With L11 and L12 held and only L12
      // matched the bit stays clear; with neither matched it is set; with neither held it stays
      // clear again.
      if (rule.test == kNoneMatched ? any(kHeld) && !any(kMatched) : any(rule.test))
        flags |= rule.bits;
    }
    return flags;
  }

  bool Holds(Test test, const DDFElementCode& element, uint16_t tolerance = 0) const {
    // The first two tests look only at the map and can hold for an element of which the record has
    // no text.
    if (test == kSupplied) return SLGMapHasElement(map_, element);
    if (test == kAbbreviated) return SLGMapFindSecondWord(map_, element) == kAbbreviationPass;
    // From here on an absent element fails every test, the negative ones included: what the record
    // does not hold is neither unmatched nor untyped.
    if (!SLGHasElement(record_, element, {.ranges = true, .non_empty = true})) return false;
    if (test == kHeld) return true;

    const ElementAnswer answer =
        SLGMatchDataElement(instance_, record_, map_, tokens_,
                            {.element = element,
                             .tolerance = tolerance,
                             .any_token = test == kTyped || test == kNotTyped});
    if (test == kMatched || test == kTyped) return answer.matched;
    if (!answer.Unmatched()) return false;
    if (test == kOtherLetters) return !SLGTextElementEqualsInput(instance_, record_, map_, element);
    // kUnmatched and kNotTyped are already decided here and give true; only kUnmatchedAlone has a
    // further condition.
    return test != kUnmatchedAlone || !HasWordsBeside(element);
  }

 private:
  bool HasWordsBeside(const DDFElementCode& element) const {
    const SLGMapEntry* entry = FindEntry(map_, element);
    // Without mapped input there is nothing to stand beside, so kUnmatchedAlone then acts like
    // kUnmatched.
    if (entry == nullptr) return false;
    const SLGToken& token = tokens_[entry->token];
    // Needs a sorted map, in which the neighbours in the token are the entries directly before and
    // behind. The gaps reach to them or to the ends of the token: an entry for 4 to 7 alone in a
    // text of 12 leaves 0 to 4 and 8 to 12, ends excluded.
    const bool has_left = entry != map_.data() && entry[-1].token == entry->token;
    const bool has_right = entry != &map_.back() && entry[1].token == entry->token;
    return SLGSpanHasSignificantText(instance_, token, has_left ? entry[-1].characters.last + 1 : 0,
                                     entry->characters.first) ||
           SLGSpanHasSignificantText(instance_, token, entry->characters.last + 1,
                                     has_right ? entry[1].characters.first : token.text.size());
  }

  const SLGInstance& instance_;
  const LL2Data& record_;
  MapView map_;
  TokensView tokens_;
};

void SLGBestSetElementFlags(const SLGInstance& instance, const Inspection& address,
                            uint32_t& flags) {
  const uint16_t stage = instance.search.stage;
  // The stage is an index into the table: 3 gives both kRescored and kBordering, 4 gives nothing,
  // and a stage behind the end of the table gives 0 instead of reading past it.
  const uint32_t of_stage = stage < std::size(kAustralianStages) ? kAustralianStages[stage] : 0;
  static const Rule kOwn[] = {{Aus::kLocality, kNoneMatched, {"L21"_element, "L22"_element}}};
  static const Rule kNeighbour[] = {{Aus::kLocality, kUnmatched, {"L23"_element}}};
  // In a bordering stage the locality is judged by L23 alone, otherwise by L21 and L22 together,
  // where one match is enough to keep the bit clear.
  flags |= of_stage | address.Flags(SLGCountryAUSIsBorderingStage(stage) ? kNeighbour : kOwn);
}

void SLGCountryAUSStateBits(const LL2Data& record, uint32_t& flags) {
  for (const auto& [code, bit] : kAustralianStates) {
    // The comparison ignores case but needs the whole code. A state written in any other way sets
    // no bit.
    if (kernel::EqualNoCase(datafiles::ElementName(record, "L11"_element), code)) flags |= bit;
  }
}

void SLGCountryAUGElementFlags(const Inspection& address, uint32_t& flags) {
  const bool has_secondary = address.Holds(kMatched, "P21"_element) ||
                             address.Holds(kMatched, "P31"_element) ||
                             address.Holds(kMatched, "P32"_element);
  // The number only has to be supplied, while a secondary part has to match. A number typed with
  // the wrong P21 therefore still sets both bits, unless P31 or P32 matches.
  if (address.Holds(kSupplied, "P11"_element) && !has_secondary)
    flags |= Aug::kNumberAlone | Aug::kSecondaryWanted;
}

void SLGCountryGBRNameFlags(const SLGInstance& instance, const LL2Data& record, SLGMatch& match) {
  const Inspection names(instance, record, match.name_map, instance.request.name_tokens);
  const bool is_initial = SLGMapFindSecondWord(match.name_map, kForename) == kInitialPass;
  // When J was typed for John, only kInitialSupplied is set and the forename table is not run, so
  // the initial counts neither as a supplied forename nor as an unmatched one.
  match.detail_flags |= names.Flags(kBritishFirms) | names.Flags(kBritishNames) |
                        (is_initial ? Name::kInitialSupplied : names.Flags(kBritishForename));
}

// An element that leaves as a whole takes the bits of all its sub-items along.
uint32_t BitsAbout(std::span<const Rule> rules, const DDFElementCode& element) {
  uint32_t bits = 0;
  for (const Rule& rule : rules) {
    const auto is_meant = [&](const DDFElementCode& own) {
      // The item is compared only if both sides name one. When S11 leaves as a whole, the bits of
      // S111, S112 and S113 go with it; when S111 leaves, the bit of S112 stays. A row for all of
      // P11 is also met by a single item of it.
      return SameElement(own, element) &&
             (element.item == kAnyElement || own.item == kAnyElement || own.item == element.item);
    };
    // One element is enough to take the bits of its row, even if the row's other elements remain
    // in the match.
    if (std::ranges::any_of(rule.elements, is_meant)) bits |= rule.bits;
  }
  return bits;
}

void ClearBritishDetails(SLGMatch& match, const DDFElementCode& element) {
  uint32_t bits = BitsAbout(kBritishFirms, element) | BitsAbout(kBritishNames, element);
  // The forename's bits are named here because its table is not among those searched above, and
  // kInitialSupplied stands in no table at all.
  if (SameElement(element, kForename))
    bits |= Name::kInitialSupplied | Name::kForenameSupplied | Name::kHasForename;
  if (SameElement(element, "N23"_element)) bits |= Name::kGenderAgrees;
  // The surname also carries a flag in match_flags, a different field from the details cleared
  // below.
  if (SameElement(element, "N11"_element)) match.match_flags &= ~MatchFlags::kNameMatched;
  match.detail_flags &= ~bits;
}

}  // namespace flag_rules
}  // namespace

void SetCountryFlags(const SLGInstance& instance, const LL2Data& record, SLGMatch& match) {
  using namespace flag_rules;
  const Options& options = instance.options;
  const Inspection address(instance, record, match.map, instance.request.tokens);
  // Bits are only added here and in the steps that follow. Running this again for a changed match
  // does not remove bits that no longer hold.
  match.element_flags |= address.Flags(RulesOf(options.kind));

  if (options.Is(DataSetKind::kAus)) {
    SLGBestSetElementFlags(instance, address, match.element_flags);
    SLGCountryAUSStateBits(record, match.detail_flags);
  }
  if (options.Is(DataSetKind::kAug)) SLGCountryAUGElementFlags(address, match.element_flags);
  if (options.Is(DataSetKind::kGbr)) SLGCountryGBRNameFlags(instance, record, match);
  // The British name of the bit is used for both kinds of data below and when clearing, which is
  // right only while the two values are equal.
  static_assert(Gbr::kPostcodeRecoded == Lpg::kPostcodeRecoded);
  if (options.Is(DataSetKind::kGbr, DataSetKind::kLpg) &&
      SLGTextPostcodeValueFlag(record, std::nullopt)) {
    match.element_flags |= Gbr::kPostcodeRecoded;
  }
  // Comes last, so the country's hook finds the bits of the tables already set in the match.
  RulesOfCountry(options.kind).CheckMatch(instance, record, match);
}

}  // namespace matching

void SLGResultClearElementFlags(const SLGInstance& instance, SLGMatch& match,
                                const DDFElementCode& element) {
  using namespace matching;
  using namespace matching::flag_rules;
  using enum DataSetKind;
  // These rules come from the data's common tables and apply to every kind, so they must run
  // before the return below. For kinds other than the four named there, nothing else is cleared.
  for (const DDFCommonRecord::ElementRule& rule : instance.tables.common->elementRules) {
    if (kernel::ElementsAgree(rule.element, element)) match.match_flags &= ~rule.flags;
  }
  const Options& options = instance.options;
  if (!options.Is(kAus, kAug, kGbr, kLpg)) return;

  // Bits are gathered from the table first and then from the special cases, and all are removed
  // with one mask. A bit newly set outside the tables needs its own line here, or it would outlive
  // its element.
  uint32_t bits = BitsAbout(RulesOf(options.kind), element);
  if (options.Is(kAus) && element.object == datafiles::kPlace && element.level <= 1 &&
      element.tag <= 1)
    bits |= Aus::kLocality;
  // Both bits say that a number stands without a secondary part, so they lose their ground when
  // the number itself leaves.
  if (options.Is(kAug) && SameElement(element, "P11"_element))
    bits |= Aug::kNumberAlone | Aug::kSecondaryWanted;
  if (options.Is(kGbr, kLpg) && SameElement(element, "C11"_element)) bits |= Gbr::kPostcodeRecoded;
  match.element_flags &= ~bits;
  // Names and firms have their bits in detail_flags, which the mask above does not touch.
  if (options.Is(kGbr)) ClearBritishDetails(match, element);
}
