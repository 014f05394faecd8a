/*
 * Turns the settings into one set of traits for each scored element and keeps it for as long as
 * the threshold set stays the same. TraitsOf is the way in: on the first request for an element it
 * has ReadTraits go through the lists, the rows and the thresholds, and later requests only follow
 * a number into the store. The small queries below read the entries and traits that the scoring
 * has already put into the shared ElementWork, so they hold only while those entries stand. The
 * list of retained scores lives in the same place and is emptied by a counter.
 */
#include "engine/verification/matching/scoring/elements/element_work.h"

#include <algorithm>
#include <cassert>

#include "engine/verification/matching/scoring/elements/thresholds.h"

namespace matching {
namespace {

// Joins a list of elements in the settings to the flag that it sets. As both are pointers to
// members, ReadTraits can fill all the flags in one loop.
struct TraitList {
  settings::ElementList DDFVelmoraSettings::*list;
  bool ElementTraits::*trait;
};
constexpr TraitList kTraitLists[] = {
    {&DDFVelmoraSettings::DontScoreStreet, &ElementTraits::not_scored_in_steps},
    {&DDFVelmoraSettings::PremMismatchDontHitScore, &ElementTraits::PremMismatchDontHitScore},
    {&DDFVelmoraSettings::ScoreDontMask, &ElementTraits::ScoreDontMask},
    {&DDFVelmoraSettings::ScoreContinue, &ElementTraits::ScoreContinue},
    {&DDFVelmoraSettings::CheckSubItemOrder, &ElementTraits::CheckSubItemOrder},
    {&DDFVelmoraSettings::ScorePAFAbbreviations, &ElementTraits::ScorePAFAbbreviations},
    {&DDFVelmoraSettings::ScoreInputAbbreviations, &ElementTraits::ScoreInputAbbreviations},
    {&DDFVelmoraSettings::ScoreSkipWords, &ElementTraits::ScoreSkipWords},
    {&DDFVelmoraSettings::ScoreSkipCareOf, &ElementTraits::ScoreSkipCareOf},
    {&DDFVelmoraSettings::ScoreNumMatchAlways, &ElementTraits::ScoreNumMatchAlways},
    {&DDFVelmoraSettings::ScoreOrgSpecial, &ElementTraits::ScoreOrgSpecial},
    {&DDFVelmoraSettings::GenderMatch, &ElementTraits::GenderMatch},
    {&DDFVelmoraSettings::SmallStringExact, &ElementTraits::SmallStringExact},
    {&DDFVelmoraSettings::CheckUnmatchedNumerics, &ElementTraits::CheckUnmatchedNumerics},
    {&DDFVelmoraSettings::ScoreCountMappedChars, &ElementTraits::ScoreCountMappedChars},
    {&DDFVelmoraSettings::ScoreCountUnmappedChars, &ElementTraits::ScoreCountUnmappedChars}};

// By SearchType.
constexpr settings::ElementList DDFVelmoraSettings::*kNotScoredLists[] = {
    &DDFVelmoraSettings::DontScore, &DDFVelmoraSettings::DontScorePremisePart,
    &DDFVelmoraSettings::DontScoreStreetPart, &DDFVelmoraSettings::DontScorePlacePart};

// The row that names the element, or else the first whose open code covers it.
template <typename Row>
const Row* SettingsRowFor(const std::vector<Row>& rows, const DDFElementCode& element) {
  // A row that names the element wins wherever it stands, so the search goes on after an open row
  // was found. With an open row first and one for L21 second, L21 gets the second. The result
  // points into the vector and is null if no row fits.
  const Row* open = nullptr;
  for (const Row& row : rows) {
    if (SameElement(row.element, element)) return &row;
    if (open == nullptr && kernel::ElementsAgree(row.element, element)) open = &row;
  }
  return open;
}

// An element without a row keeps the default of the field, such as kFullScore for public aliases.
void ReadTraitRows(const DDFVelmoraSettings& settings, const DDFElementCode& element,
                   ElementTraits& traits) {
  if (auto* row = SettingsRowFor(settings.publicAliasesEx, element)) {
    traits.public_alias_weight = row->value;
  }
  // The order matters: where both lists have a row for the element, the weight of privateAliasesEx
  // replaces the other.
  for (const auto* rows : {&settings.privateAliases, &settings.privateAliasesEx}) {
    if (auto* row = SettingsRowFor(*rows, element)) traits.private_alias_weight = row->value;
  }
  if (auto* row = SettingsRowFor(settings.longStrings, element)) traits.most_units = row->value;
  if (auto* row = SettingsRowFor(settings.strictSingles, element)) {
    traits.strict_singles = row->value;
  }
  // This keeps a pointer to the row, not a copy, so the settings must outlive the traits.
  traits.coverage = SettingsRowFor(settings.coverageDowngrade, element);
}

// Where the element stands in the order of typed addresses.
int SLGScoreElementRank(const Options& options, const DDFElementCode& element) {
  // Counts down, so an element that is listed twice gets its last place. The test comes before the
  // decrement, which keeps the unsigned rank from wrapping and lets an empty list pass straight
  // through.
  for (size_t rank = options.batch_order.size(); rank-- > 0;) {
    if (SameElement(options.batch_order[rank].element, element)) return static_cast<int>(rank);
  }
  return ElementTraits::kNotListed;
}

// Needs the flags, both alias weights and both thresholds of the traits to be filled in already.
uint16_t LeastUsefulScore(const SLGInstance& instance, const DDFElementCode& element,
                          const ElementTraits& traits) {
  // In these cases a low score may still count, for instance because an alias weight above
  // kFullScore can raise it, so nothing may be skipped.
  const bool low_scores_count =
      traits.ScoreNumMatchAlways || traits.ScorePAFAbbreviations || traits.ScoreSkipWords ||
      traits.ScoreInputAbbreviations || element.object == datafiles::kName ||
      std::max(traits.public_alias_weight, traits.private_alias_weight) > kFullScore ||
      SettingsRowFor(instance.Settings().cumulate, element) != nullptr ||
      (instance.options.Country().hash_is_any_unit && element.object == datafiles::kPremise);
  if (low_scores_count) return 0;

  uint16_t least = std::min(traits.close, traits.exact);
  // A sub-item can have a lower threshold than its element, and the traits serve them all, so the
  // lowest one decides. With close 80, exact 95 and one sub-item at 70 the result is 70.
  for (uint16_t item = 0; item < kScoredItems; ++item) {
    const DDFElementCode code = {element.object, element.level, element.tag, item};
    least = std::min(least, SLGLookupWeight(instance.Thresholds().close, code));
  }
  return least;
}

ElementTraits ReadTraits(const SLGInstance& instance, const DDFElementCode& element) {
  const DDFVelmoraSettings& settings = instance.Settings();
  ElementTraits traits;
  for (const auto& [list, trait] : kTraitLists) {
    traits.*trait = DDFElementInList(settings.*list, element);
  }
  // The position in kNotScoredLists is the bit. An element in the first and the third list gets 1
  // + 4 = 5.
  for (size_t type = 0; type < std::size(kNotScoredLists); ++type) {
    if (DDFElementInList(settings.*kNotScoredLists[type], element)) traits.not_scored |= 1 << type;
  }
  ReadTraitRows(settings, element, traits);
  traits.rank = SLGScoreElementRank(instance.options, element);
  traits.close = CloseThreshold(instance, element);
  traits.exact = ExactThreshold(instance, element);
  // Has to come last, as it reads what the lines above have set.
  traits.least_useful = LeastUsefulScore(instance, element, traits);
  return traits;
}

}  // namespace

// These members are defined here because unique_ptr can destroy an ElementWork only where the
// whole type is known.
Scratch::Scratch() : work(std::make_unique<ElementWork>()) {}
Scratch::~Scratch() = default;
// A Scratch that was moved from has no ElementWork left, and the functions below would then follow
// a null pointer.
Scratch::Scratch(Scratch&&) noexcept = default;
Scratch& Scratch::operator=(Scratch&&) noexcept = default;

const ElementTraits& TraitsOf(SLGInstance& instance, const DDFElementCode& element) {
  assert(IsScoredElement(element));
  ElementWork& work = *instance.scratch.work;
  // Another threshold set can mean other thresholds, so everything read so far is dropped. This
  // ends all references handed out before, including the traits pointers in old entries.
  if (work.traits_threshold_set != instance.search.threshold_set) {
    work.traits_threshold_set = instance.search.threshold_set;
    work.traits_of.fill(0);
    work.traits.clear();
  }
  uint16_t& number = work.traits_of[ElementNumber(element)];
  if (number == 0) {
    // Reading the whole element makes the stored traits independent of which sub-item happened to
    // ask first.
    const DDFElementCode whole = WholeElement(element);
    // The deque leaves its elements in place when it grows at the end, so earlier references stay
    // good. The first traits get number 1 and index 0, which leaves 0 free to mean unread.
    work.traits.push_back(ReadTraits(instance, whole));
    number = static_cast<uint16_t>(work.traits.size());
  }
  return work.traits[number - size_t{1}];
}

// Either source is enough. The mask rules out most objects cheaply before the items are compared,
// and the comparison leaves out the sub-item of the token's code.
bool TokenMayBe(const SLGToken& token, const DDFElementCode& element) {
  auto holds = [&](const TokenItems& items) {
    return (items.mask & ObjectBit(element.object)) != 0 &&
           std::ranges::any_of(items.items, [&](const DDFElementCode& item) {
             return kernel::ElementsAgree({item.object, item.level, item.tag}, element);
           });
  };
  return holds(token.determined) || holds(token.user);
}

std::string_view ScoredText(const SLGInstance& instance, const SLGWordMatch& cell) {
  return instance.scratch.work->entries[cell.entry].text;
}
// A score equal to the threshold is close. Unlike MatrixScoring::IsClose this does not ask whether
// the cell was scored at all.
bool ScoresClose(const SLGInstance& instance, const SLGWordMatch& cell) {
  return cell.score >= instance.scratch.work->entries[cell.entry].traits->close;
}
bool ScoresExact(const SLGInstance& instance, const SLGWordMatch& cell) {
  return cell.score >= instance.scratch.work->entries[cell.entry].traits->exact;
}

// Finds the place only. Another text or key may be in it, so the caller has to compare both before
// using the score. The parts of the key that are not hashed, such as the threshold set, lead to
// the same slot, where the newer score replaces the older.
SLGRetainedScoreList::Slot& SLGRetainedScoreList::SlotFor(const Key& key, std::string_view text) {
  constexpr uint64_t kMixer = 0x9E3779B97F4A7C15;
  uint64_t hash = std::hash<std::string_view>()(text);
  for (uint64_t part : {key.token_serial, uint64_t{ElementNumber(key.element)},
                        uint64_t{key.element.item}, uint64_t{key.avoid.end}}) {
    hash = (hash ^ part) * kMixer;
  }
  // The multiplication mixes the high bits best, so those are used: a shift by 64 - 9 = 55 leaves
  // a number from 0 to 511.
  std::unique_ptr<Slot>& slot = slots_[hash >> (64 - kSlotBits)];
  if (slot == nullptr) slot = std::make_unique<Slot>();
  return *slot;
}

}  // namespace matching

// Only raises the counter. Kept keys carry the old count and no longer equal new ones, while the
// slots keep their memory for the next scores.
void SLGClearRetainedScores(SLGInstance& instance) { instance.scratch.work->score_cache.Clear(); }
