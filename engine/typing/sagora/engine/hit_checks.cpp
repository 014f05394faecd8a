// What can be said of a dictionary hit from its own record: whether it is worth a look, and how
// near its names are to what was typed.
#include <algorithm>
#include <array>

#include "engine/datafiles/records/range.h"
#include "engine/datafiles/scans/charmap.h"
#include "engine/indexes/dictionary/edit_distance.h"
#include "engine/indexes/dictionary/name_words.h"
#include "engine/indexes/house_numbers/house_numbers.h"
#include "engine/typing/sagora/engine/instance.h"
#include "kernel/text/scanning.h"
#include "kernel/text/text.h"

namespace tarquesh {
namespace {

using namespace datafiles;
using dictionary::ForComparing;

constexpr uint16_t kCostOfError = 10, kMostErrors = 9, kErrorsOfLackingLetter = 2;
constexpr uint16_t kScoreOfVariant = 90, kScoreOfFarStreet = 60, kLeastStreetScore = 40;
constexpr uint16_t kScoreWithoutType = 60;
constexpr size_t kMostPercentWrong = 40;
constexpr size_t kShortestMisspeltTown = 6;  // with the "*"

enum class NumberFit { kFits, kLacksLetter, kOther };

// The number in "PO Box 77" or "Flat 2" is not in the dictionary, so the record must have it.
NumberFit FitOfNumber(const BKSTermMatch& match, const LL2Data& data) {
  static constexpr DDFElementCode kNumbered[] = {{kPremise}, {kPoBox}};
  if (match.non_indexed_word.empty() || !match.TookPart()) return NumberFit::kFits;
  if (!LL2HasTag(data, kNumbered[0]) && !LL2HasTag(data, kNumbered[1])) return NumberFit::kFits;
  std::string word(match.non_indexed_word);
  LL2NormaliseText(word, TextKind::kTerms);
  std::array<LL2MatchItem, 16> items;
  size_t count = 0;
  const MatchResult result = LL2MatchDataWithOptions(data, word, items, &count,
                                                     {.elements = kNumbered, .whole_words = true});
  if (result != MatchResult::kMatched) return NumberFit::kOther;
  const bool lacks_letter =
      count > 0 && (items[0].flags & (kMatchNumberOnly | kMatchSuffix | kMatchInexact)) != 0;
  return lacks_letter ? NumberFit::kLacksLetter : NumberFit::kFits;
}

bool TQECheckTermConstraints(const TQEDictHit& hit) {
  return std::ranges::none_of(hit.matches, [&](const BKSTermMatch& match) {
    return FitOfNumber(match, hit.data) == NumberFit::kOther;
  });
}

// The nearest of several is the least: an official name wins a tie, and then a whole one.
struct NearestName {
  uint16_t distance = UINT16_MAX;
  bool is_variant = false;
  bool is_begun = false;  // it goes on behind the letters that were typed

  friend auto operator<=>(const NearestName&, const NearestName&) = default;
};

// Among the names of the level that the dictionary matched.
NearestName TQEPickVariant(const std::string& typed, bool is_prefix, const LL2Level& level) {
  NearestName nearest;
  for (const LL2Tag& tag : level.tags) {
    AnyName(tag.sTagData, [&](std::string_view own) {
      const std::string name = ForComparing(own);
      const bool is_official = own.data() == tag.sTagData.data();
      const bool is_begun = is_prefix && name.size() > typed.size();
      const uint16_t distance =
          BKSEditDistance(typed, is_begun ? name.substr(0, typed.size()) : name);
      nearest = std::min(nearest, {distance, !is_official, is_begun});
      return false;
    });
  }
  return nearest;
}

// Whether neither the typed town nor its postcode is the hit's, and its street only a similar one.
bool IsSimilarStreetElsewhere(const Search& search, const TQEDictHit& hit) {
  bool names_town = false, has_town = false, has_other_street = false;
  auto match = hit.matches.begin();
  for (const TQETerm& term : search.blocks[hit.block].terms) {
    if (Has(term, kScanned)) continue;
    const BKSTermMatch& found = *match++;
    const bool is_town = std::ranges::any_of(term.classifications, [&](const DDFElementCode& code) {
      const bool is_state = search.profile.has_states && code.level == 0;
      return code.object == kPostcode || (code.object == kPlace && !is_state);
    });
    names_town |= is_town;
    // A postcode with another digit is that of another town, and so may be a few other letters.
    const bool must_be_exact =
        found.object == kPostcode || term.text.size() < kShortestMisspeltTown;
    has_town |= is_town && found.TookPart() && (!must_be_exact || found.differences == 0);
    has_other_street |= found.object == kStreet && found.differences > 0;
  }
  return names_town && !has_town && has_other_street;
}

// A place or a postcode alone has too many addresses, but for a hamlet that was typed for a street.
bool IsSpecific(const Search& search, const TQEDictHit& hit) {
  auto is_street = [](const DDFElementCode& code) { return code.object == kStreet; };
  auto names_street = [&](const TQETerm& term) {
    return std::ranges::any_of(term.classifications, is_street);
  };
  const auto& hamlet = search.profile.hamlet;
  const bool is_in_hamlet = hamlet && LL2HasTag(hit.data, *hamlet) &&
                            std::ranges::none_of(search.blocks[hit.block].terms, names_street);
  return std::ranges::any_of(hit.matches, [&](const BKSTermMatch& match) {
    return match.object == kPremise || match.object == kOrganisation || match.object == kStreet ||
           match.object == kPoBox ||
           (is_in_hamlet && match.object == kPlace && match.level == hamlet->level);
  });
}

// The s of "station road s" may begin Sampleton, but Station Road South comes first.
bool BeginsDirection(const house_numbers::Habits& habits, std::string_view typed,
                     const LL2Data& data) {
  const std::string_view direction =
      house_numbers::DirectionOf(habits, house_numbers::DirectionBegunBy(habits, typed));
  if (direction.empty()) return false;
  const std::vector<std::string_view> parts =
      kernel::Split(ElementName(data, {kStreet}), kNextItem);
  return std::ranges::any_of(parts, [&](std::string_view part) {
    return house_numbers::DirectionOf(habits, part) == direction;
  });
}

uint16_t ScoreOfErrors(uint16_t errors, uint16_t least) {
  return errors > kMostErrors ? least : static_cast<uint16_t>(kFullScore - kCostOfError * errors);
}

}  // namespace

bool TQEAcceptCandidate(const Search& search, const TQEDictHit& hit) {
  const auto accepts = search.profile.accepts;
  return IsSpecific(search, hit) && DeepestWithFlag(hit.data, kLevelSuppressed) == 0 &&
         !IsSimilarStreetElsewhere(search, hit) &&
         (accepts == nullptr || accepts(hit.data, search.blocks[hit.block].terms, hit.matches)) &&
         TQECheckTermConstraints(hit) &&
         LL2TestElementCondition(hit.data, search.request.constraint, search.instance.code);
}

bool TQECheckPartialTerm(const Search& search, const TQETerm& partial_term, TQEDictHit& hit) {
  const std::string typed = ForComparing(partial_term.text);
  bool fits_official = false, fits_variant = false;
  ForEachText(hit.data, [&](const DDFElementCode& element, std::string_view text) {
    auto has_taken = [&](const BKSTermMatch& match) {
      return match.object == element.object && match.level == element.level;
    };
    auto allows = [&](const DDFElementCode& code) {
      return kernel::ElementsAgree({code.object, code.level}, element);
    };
    const auto& codes = partial_term.classifications;
    if (std::ranges::any_of(hit.matches, has_taken)) return;
    if (!codes.empty() && std::ranges::none_of(codes, allows)) return;
    // A neighbouring town is no more than another name.
    const bool is_own = element.tag == 0 || std::ranges::count(codes, element) > 0;
    AnyName(text, [&](std::string_view name) {
      const bool is_official = name.data() == text.data() && is_own;
      (is_official ? fits_official : fits_variant) |= ForComparing(name).starts_with(typed);
      return false;
    });
  });
  if (!fits_official && !fits_variant) return false;
  if (!fits_official) ++hit.variant_count;
  hit.term_score +=
      kFullScore + BeginsDirection(*search.instance.habits, partial_term.text, hit.data);
  return true;
}

uint16_t TQETermScore(const TQETerm& term, const BKSTermMatch& match, TQEDictHit& hit) {
  // "High" has found High Street: a missing type is no error of spelling.
  const bool lacks_type = match.differences == BKSTermMatch::kReserve;
  hit.has_other_street |= match.object == kStreet && match.differences > 0 && !lacks_type;
  if (match.object == kPoBox && FitOfNumber(match, hit.data) == NumberFit::kLacksLetter) {
    return ScoreOfErrors(match.differences + kErrorsOfLackingLetter, 0);
  }
  const LL2Level* level = hit.data.FindLevel(match.object, match.level);
  const std::string typed = ForComparing(term.text);
  if (level == nullptr || typed.empty()) return ScoreOfErrors(match.differences, 0);

  const NearestName nearest = TQEPickVariant(typed, term.text.ends_with('*'), *level);
  if (nearest.is_variant) ++hit.variant_count;
  hit.has_begun_name |= nearest.is_begun;
  if (lacks_type) return kScoreWithoutType;
  if (match.object != kStreet || level->number != 0) return ScoreOfErrors(match.differences, 0);

  // The dictionary knows that "High St" is High Street, which the letters alone would not show.
  const bool leaves_out = match.has_further_qualifiers || !match.non_indexed_word.empty();
  const uint16_t errors =
      std::min(nearest.distance, static_cast<uint16_t>(match.differences + leaves_out));
  if (errors * (100 / typed.size()) > kMostPercentWrong) {
    hit.to_check = false;
    return kScoreOfFarStreet;
  }
  if (errors == 0 && hit.variant_count > 0) return kScoreOfVariant;
  return ScoreOfErrors(errors, kLeastStreetScore);
}

bool IsAddressAt(const TQEInstance& instance, const LL2Data& data, uint32_t position) {
  auto ends_address = [&](uint16_t object, const LL2Level& level) {
    return level.dwPos == position &&
           (object == kPlaceholder ||
            (level.wAdsFlags & (kLevelDeliveryPoint | kLevelAdditionalEnd)) != 0);
  };
  if (DeepestPosition(data, ends_address) == 0) return false;
  if (DeepestWithFlag(data, kLevelBaseEnd) != position) return true;
  return instance.data->SetPosition(position) != 0 || instance.data->FirstChild() != 0;
}

bool HoldsRole(const TQESearchProfile& profile, const LL2Data& data, uint16_t mark) {
  bool holds = AnyText(data, [&](const DDFElementCode& element, std::string_view text) {
    return !text.empty() && profile.RoleOf(element).mark == mark;
  });
  ForEachLevel(data, [&](uint16_t, const LL2Level& level) {
    for (const LL2RangeItem& run : level.range.items) {
      holds |= profile.RoleOf(ElementOf(run)).mark == mark;
    }
  });
  return holds;
}

}  // namespace tarquesh
