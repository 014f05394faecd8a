// The rules of New Zealand: each search ends with the validity of its best match (grading.h), and
// the match may then take over some of the input (corrections.h).
#include <functional>

#include "engine/verification/client/protocol/element_flags.h"
#include "engine/verification/client/protocol/match_flags.h"
#include "engine/verification/client/protocol/result_flags.h"
#include "engine/verification/client/support/element_texts.h"
#include "engine/verification/matching/core/data/record_queries.h"
#include "engine/verification/matching/core/text/text_tools.h"
#include "engine/verification/matching/core/text/word_lists.h"
#include "engine/verification/matching/rules/countries/countries.h"
#include "engine/verification/matching/rules/countries/new_zealand/corrections.h"
#include "engine/verification/matching/rules/countries/new_zealand/grading.h"
#include "engine/verification/matching/rules/results/element_flags.h"
#include "engine/verification/matching/scoring/choice/contest.h"
#include "kernel/text/scanning.h"
#include "kernel/text/text.h"

namespace matching::new_zealand {
namespace {

using Flags = ElementFlags::Nzl;
using enum FlagTest;

// The three parts of the street name have a flag each, so a wrong type can be told from a wrong
// name. Suburb and town stand here twice, once for being held by the record and once for being
// unmatched. SLGNzCheckMatchFlags reads the town and rural delivery flags, and GradeMatchedPremise
// the unit flag, so a change to those rows can change the grade too.
const FlagRule kNewZealand[] = {
    {Flags::kUnit, kUnmatched, {"P30"_element, "P21"_element}},
    {Flags::kStreetName, kOtherLetters, {"S211"_element}},
    {Flags::kStreetType, kOtherLetters, {"S212"_element}},
    {Flags::kStreetSuffix, kOtherLetters, {"S213"_element}},
    {Flags::kRuralDelivery, kOtherLetters, {"S11"_element}},
    {Flags::kLobby, kUnmatchedAlone, {"L41"_element}},
    {Flags::kSuburb, kUnmatchedAlone, {"L31"_element}},
    {Flags::kTown, kUnmatchedAlone, {"L21"_element}},
    {Flags::kHasSuburb, kHeld, {"L31"_element}},
    {Flags::kHasTown, kHeld, {"L21"_element}},
};

// The level may be a mask of several bits, of which one is enough. A whole match never passes,
// whatever its flags say.
bool IsPartialAt(const SLGMatch& match, uint32_t level) {
  return match.IsPartial() && (match.match_flags & level) != 0;
}

// A town's boxes hang below a node without a text, which does not make the town a box.
void SLGNzDropEmptyObject5(SLGMatch& match) {
  const LL2Object* boxes = match.data.FindObject(datafiles::kPoBox);
  if (boxes == nullptr || !IsPartialAt(match, MatchFlags::kPlacePartial)) return;
  const auto& tags = boxes->levels.front().tags;
  // Just the bare node goes: one level with one tag and no text. A box with a number, or with a
  // further level, stays in the record.
  if (boxes->levels.size() == 1 && tags.size() == 1 && tags.front().sTagData.empty())
    SLGRecordRemoveObjects(match.data, ObjectBit(datafiles::kPoBox));
}

// The tokens are read from the end, so the last recognised postcode decides and earlier ones are
// not looked at. With 1010 in the record, a typed 1011 gives true. A record without a postcode, or
// an input without a recognised one, gives false.
bool HasOtherPostcode(const Grading& grading) {
  const std::string_view own = datafiles::FirstName(grading.Text(kPostcode));
  for (size_t i = grading.Input().size(); !own.empty() && i-- > 0;) {
    const SLGToken& token = grading.Input()[i];
    if (token.postcode == PostcodeMark::kRecognised) return token.text != own;
  }
  return false;
}

// The delivery has to be set before the first return, because the checks in Grade ask IsBox and
// would otherwise see the default, kUrban. An open result means that nothing is decided yet, not
// that the address is good.
Validity SLGNzClassifyAddress(Grading& grading) {
  using enum Delivery;
  // A record with both a B11 and an S11 is kToRuralBox, and one with the S11 alone is kRural.
  const bool is_box = !grading.Text(kBox).empty() || !grading.Text("B13"_element).empty();
  const bool is_rural = !grading.Text(kRound).empty();
  grading.delivery = is_box ? (is_rural ? kToRuralBox : kToBox) : (is_rural ? kRural : kUrban);
  if (HasOtherPostcode(grading)) return Validity::kInvalid;

  // A contradiction here costs only the flat, since the building has still been found, so it gives
  // 20 and not 30. The comparison may also set has_unit_word, which GradeMatchedPremise reads
  // later.
  for (const DDFElementCode& element : {"P21"_element, "P31"_element, kUnit}) {
    if (LL2FindTag(grading.match.data, element) != nullptr &&
        SLGNzCompareElementText(grading, element))
      return Validity::kBase;
  }
  return Validity::kOpen;
}

// Can only lower the validity it is given: without a fault it hands back so_far, which may already
// be kBase.
Validity SLGNzCheckMatchFlags(const Grading& grading, Validity so_far) {
  constexpr uint32_t kFaults = MatchFlags::kUnmatchedNumber | MatchFlags::kUnusedText |
                               MatchFlags::kElementRuleFailed | MatchFlags::kPlacePartial;
  const SLGMatch& match = grading.match;
  // The town flag is waived where one token stands for both lobby and town, as the town then has
  // no token of its own. The rural delivery flag counts for houses with a round, but not for boxes
  // that have one.
  const uint32_t needed = (IsLobbyTypedAsTown(grading) ? 0 : Flags::kTown) |
                          (grading.delivery == Delivery::kRural ? Flags::kRuralDelivery : 0);
  if ((match.element_flags & needed) != 0) return Validity::kInvalid;
  // The building is right, and only the flat in it is not.
  if (match.figures.mismatches != 0 && (match.match_flags & MatchFlags::kPremisePartial) != 0)
    return Validity::kBase;
  // This has to follow the test for the flat. Such a match may carry one of the faults as well,
  // kUnmatchedNumber for instance, and would then end as invalid instead of as a base address.
  return (match.match_flags & kFaults) != 0 ? Validity::kInvalid : so_far;
}

// Needs a map that is not empty, which Grade has made sure of. What counts is a care-of in the
// token of the first mapping, looked for with the place where that mapping begins.
bool BeginsWithCareOf(const Grading& grading) {
  const SLGMapEntry& first = grading.match.map.front();
  return SLGCareOfFind(grading.instance, grading.Input()[first.token], first.characters.first)
      .has_value();
}

// The grade is invalid from the start, so each early return and each failed read of the tree
// leaves it so. The returned status tells only of failures in reading, never of a bad address.
KXStatus Grade(const SLGInstance& instance, SLGMatch& match, Validity* grade) {
  using enum Validity;
  *grade = kInvalid;
  if (!match.HasRecord() || match.map.empty()) return 0;
  SLGNzDropEmptyObject5(match);
  // Holds references, so what the checks write to the match, such as flags, a new position or
  // merged data, reaches the caller directly.
  Grading grading{instance, match};
  Validity validity = SLGNzClassifyAddress(grading);
  if (validity == kInvalid || BeginsWithCareOf(grading) ||
      (match.result_flags & ResultFlags::kAmbiguous) != 0 ||
      (!grading.IsBox() && instance.request.flatten)) {
    return 0;
  }
  // The tokens come before the position, because they set has_unit_word, which the grading of the
  // house needs.
  validity = SLGNzCheckTokens(grading) ? kInvalid : SLGNzCheckMatchFlags(grading, validity);

  if (grading.IsBox()) {
    // A box has no house to look for, so its position is not graded. If nothing has spoken against
    // it, it is unique, unless a hyphen had to be removed from the input.
    if (validity == kOpen) validity = instance.request.hyphen_removed ? kInvalid : kUnique;
  } else if (validity != kBase) {
    // An invalid address still gets the delivery point that this may find.
    Validity by_position = kOpen;
    // The result by position replaces only an open validity, so an address that is already invalid
    // cannot become valid here. A position that decides nothing counts as invalid.
    RETURN_IF_ERROR(SLGNzClassifyPosition(grading, &by_position));
    if (validity == kOpen) validity = by_position == kOpen ? kInvalid : by_position;
    if (validity == kUnique && instance.options.Certification) validity = kBase;
  }
  // These checks can only make things worse, and they turn a base address invalid as well. They
  // stop at the first failure, so an address that is already invalid does not get the flag for
  // another suburb name from SLGNzCheckPlaceTokens.
  const bool is_invalid = validity == kInvalid || SLGNzCheckPlaceTokens(grading) ||
                          SLGNzCheckTownAndPostcode(grading) || SLGNzCheckDescriptorToken(grading);
  *grade = is_invalid ? kInvalid : validity;
  return 0;
}

// A certified valid match gets its typed words back and nothing else. A certified invalid one may
// still take over the suburb, but not the form of the flat.
void CorrectMatch(SLGInstance& instance, SLGMatch& match, Validity validity) {
  const Options& options = instance.options;
  if (options.Certification && validity != Validity::kInvalid)
    return SLGNzRestoreInputWords(instance);
  if (options.RetainInputSuburb && match.HasRecord()) SLGNzCorrectTown(instance, match);

  const bool has_short_form = instance.request.hyphen_seen || instance.request.slash_seen;
  if (!options.Certification && match.IsWhole() &&
      (options.ConvertUnitFormat || (options.RetainUnitFormat && has_short_form))) {
    SLGNzCorrectPremiseRange(instance, match);
  }
}

// The data need not have these kinds of delivery, which explains why the address is not valid.
uint32_t FlagsOfDeliveryWords(const Tokens& tokens) {
  // The filtered text is read because the client's filters can leave the text itself empty, a case
  // that IsInvalidToken handles too. The words must begin the token, and both flags can be set
  // together.
  uint32_t flags = 0;
  for (const SLGToken& token : tokens) {
    if (kernel::StartsWithNoCase(token.filtered_text, "Private Bag")) flags |= Flags::kPrivateBag;
    if (kernel::StartsWithNoCase(token.filtered_text, "Post Restante"))
      flags |= Flags::kPostRestante;
  }
  return flags;
}

// The last word of the text when it is a house number: 99, 99A, or the "99 A" of the client's
// filters, but not the 2 of "Flat 2".
std::string TrailingHouseNumber(const SLGInstance& instance, std::string_view text) {
  // Takes "99 A," apart from the end: the comma is dropped, A is kept as the letter, and 99 is
  // left as the last word, which gives 99A. For "Queen" the n is taken off, "Quee" is no number,
  // and the result is empty.
  text = text.substr(0, kernel::SkipBackWhile(text, text.size(), std::not_fn(IsAlnum)));
  std::string_view letter;
  if (!text.empty() && kernel::IsAnyLetter(text.back())) {
    letter = text.substr(text.size() - 1);
    text = kernel::Trim(text.substr(0, text.size() - 1));
  }
  const size_t start = kernel::WordStart(text, text.size());
  const std::string_view digits = SLGSkipToAlnum(text.substr(start));
  // The whole word must be digits once one letter is off. So "B99" gives nothing, and neither does
  // "99AB", where 99A is left.
  if (digits.empty() || SkipWhile(digits, 0, kernel::IsDigit) < digits.size()) return {};

  const std::string_view before = kernel::Trim(text.substr(0, start));
  const bool is_of_flat =
      settings::HasWord(instance.tables.shared->premise.plain, kernel::LastWord(before));
  return is_of_flat ? std::string() : std::string(digits).append(letter);
}

// The data lacks many houses along country roads, so the one that was typed is kept.
void KeepRuralPremise(SLGInstance& instance, SLGMatch& match) {
  if (!IsPartialAt(match, MatchFlags::kStreetPartial) ||
      datafiles::ElementName(match.data, kRound).empty() || !SLGMapHasElement(match.map, kStreet)) {
    return;
  }
  // Set before the conditions below, so the client learns of the rural house even when its number
  // cannot be copied.
  match.element_flags |= Flags::kRuralPremise;
  const SLGMapEntry& first = match.map.front();
  // With "99 Mill Road" in one token the number stands in front of the street in that token. With
  // "99" and "Mill Road" in two tokens it has to come from the token before, which the first token
  // lacks.
  const bool in_own_token = first.characters.first > 1;
  if (first.element.object != datafiles::kStreet || (!in_own_token && first.token == 0) ||
      instance.options.Certification || instance.request.search_mode != SearchMode::kAddress) {
    return;
  }
  SLGToken& token = instance.request.tokens[in_own_token ? first.token : first.token - 1];
  std::string_view text = token.text;
  if (in_own_token) text = text.substr(0, first.characters.first);
  // A letter that clings to the street is a typing error in that, and no suffix.
  if (in_own_token && kernel::IsAnyLetter(text.back())) text.remove_suffix(1);
  const std::string number = TrailingHouseNumber(instance, text);
  if (number.empty()) return;
  // Changes the record only. The match keeps its position, and its grade has been set already.
  SLHAddElementText(match.data, false, kNumber, number);
  token.rural_premise = true;
}

KXStatus SLGNzPostProcess(SLGInstance& instance) {
  SLGMatch& best = instance.search.best;
  Validity validity = Validity::kInvalid;
  RETURN_IF_ERROR(Grade(instance, best, &validity));
  // Exactly one of the three flags is set. Whatever is neither unique nor base becomes 30.
  best.element_flags |= validity == Validity::kUnique ? Flags::kValidity10
                        : validity == Validity::kBase ? Flags::kValidity20
                                                      : Flags::kValidity30;
  // The corrections come after the grade, because they write to the match and the tokens that
  // Grade has compared.
  CorrectMatch(instance, best, validity);
  if (validity == Validity::kInvalid)
    best.element_flags |= FlagsOfDeliveryWords(instance.request.tokens);
  // Comes last, so that the typed number it adds to the record cannot count in the grading as if
  // the data had it.
  KeepRuralPremise(instance, best);
  return 0;
}

// Of equals, the one that was typed by its official names.
bool UsesFewerAliases(const Contender& winner, const Contender& loser) {
  // Fewer aliases decide only where the winner is no worse in the other figures compared here. A
  // match with fewer aliases but a larger deficit does not win by this rule.
  const Figures &x = winner.figures, &y = loser.figures;
  return EqualButForOrganisation(x, y) && x.aliases < y.aliases && x.deficit <= y.deficit &&
         x.exact_mappings >= y.exact_mappings && x.end_points >= y.end_points &&
         x.item_distance == y.item_distance && x.order_overrides <= y.order_overrides;
}

void ChooseOfficialName(Contest& contest) { contest.BothWays(UsesFewerAliases, nullptr, nullptr); }

}  // namespace
}  // namespace matching::new_zealand

// Both entries for choosing use ChooseOfficialName, so a change to that rule affects the choice
// and the preference alike.
constinit const matching::CountryRules matching::kRulesOfNewZealand = {
    .Choose = new_zealand::ChooseOfficialName,
    .MayPrefer =
        [](Contest& contest) {
          return PrefersUnlessLower(contest, new_zealand::ChooseOfficialName);
        },
    .ElementFlagRules = []() -> std::span<const FlagRule> { return new_zealand::kNewZealand; },
    .PostProcess = new_zealand::SLGNzPostProcess,
};
