/*
 * Searches the typedown index by looking up a place or postcode and then listing what lies below
 * each entry found. SLGTypedownStepSearch runs the passes over the tokens; each pass calls
 * SLGTypedownTokenSearch, which looks up a text and passes the entries to SLGTypedownStepEntries.
 * From there the texts of the tokens before the place go down to SLGTypedownStepScore, which
 * scores the listed names as steps. The steps, the best match and the tiebreak record are shared
 * through instance.search, and later passes are run or left out by what they hold. Entries are
 * addressed by their index in the last look-up, so they must be used up before the next one.
 */
#include "engine/verification/matching/core/stages/stepping_stage.h"

#include "engine/verification/client/protocol/match_flags.h"
#include "engine/verification/matching/core/data/typedown_lookup.h"
#include "engine/verification/matching/core/stages/announce.h"
#include "engine/verification/matching/core/stages/typedown_words.h"
#include "engine/verification/matching/rules/partials/partials.h"
#include "engine/verification/matching/scoring/descent/steps.h"
#include "engine/verification/matching/scoring/descent/tree_points.h"
#include "engine/verification/matching/scoring/descent/word_test.h"
#include "engine/verification/matching/scoring/elements/element_score.h"
#include "kernel/text/text.h"

namespace matching {
namespace {

constexpr uint32_t kMostStepResults = 250;
constexpr uint32_t kMostResultsWithoutText = 10;
constexpr size_t kShortenedLength = 5;  // of a word that begins no street as it was typed

bool IsOver(const SLGInstance& instance) {
  // Asked between steps by the loops of this stage, so that they leave with status 0 and keep what
  // has been scored so far.
  return instance.search.stopped || instance.search.aus.no_result;
}

KXStatus PassesWordTest(SLGInstance& instance, uint32_t position, const TypedWords& typed,
                        bool* passes) {
  *passes = true;
  // Countries that do not rank their stages themselves let every record through. For the others
  // the mark must be taken off first, since the record is found by its bare position.
  if (!instance.options.Country().ranks_stages_itself) return 0;
  return SLGScoreRecordHasWord(instance, position & ~datafiles::kPositionMark, typed, passes);
}

// --- Below one entry.

// The tokens whose texts are tried below the entries of a look-up: from `last` down to the first.
struct StepTokens {
  size_t last = 0;
  // The default npos leaves the last token whole. A smaller value cuts off the place that stands
  // behind the street in the same token.
  size_t length_of_last = std::string_view::npos;
};

KXStatus ScoreEntryItself(SLGInstance& instance, const IndexStep& step, const TIXStageResult& entry,
                          bool push_numbers) {
  // The entry has no listed text of its own to test, so the words are those of the look-up alone.
  for (const TIXDataObject& node : entry.objects) {
    bool passes = false;
    RETURN_IF_ERROR(
        PassesWordTest(instance, node.position, {step.object, step.looked_up}, &passes));
    if (!passes) continue;
    RETURN_IF_ERROR(SLGScoreTreePoints(
        instance, node.position,
        {.lead_object = step.object, .repeat_step = true, .push_numbers = push_numbers}));
  }
  return 0;
}

// What is listed for the token below the entry; none when the entry has nothing of its kind.
std::optional<uint32_t> KindOfStep(const SLGToken& token, const TIXStageResult& entry) {
  // The order matters. A token that may be a street is stepped as one even if the entry has no
  // streets, and one that may be a box is not tried as an organisation when the entry has no
  // boxes.
  if (token.MayBe(datafiles::kStreet)) return typedown::kStreets;
  if (token.MayBe(datafiles::kPoBox)) {
    if ((entry.flags & typedown::kNoBoxesBelow) == 0) return typedown::kBoxes;
  } else if (token.MayBe(datafiles::kOrganisation)) {
    if ((entry.flags & typedown::kNoOrganisationsBelow) == 0) return typedown::kOrganisations;
  }
  return std::nullopt;
}

KXStatus StepWithEachWord(SLGInstance& instance, const IndexStep& step, std::string_view text) {
  // Reads the first character, so the text must not be empty; StepWithToken sees to that.
  SearchWords words(instance, text, !kernel::IsDigit(text.front()));
  std::string last(text);
  while (!IsOver(instance)) {
    std::optional<std::string> word = words.SLGTypedownNextWord();
    if (!word) break;
    // Starts with the whole text as the last one tried, so a text of a single word is not stepped
    // a second time. Later on, a word is compared with its direct predecessor.
    if (kernel::EqualNoCase(*word, last)) continue;
    last = std::move(*word);
    RETURN_IF_ERROR(SLGTypedownStepWithText(instance, step, last));
  }
  return 0;
}

KXStatus StepWithToken(SLGInstance& instance, const IndexStep& step, const TIXStageResult& entry,
                       const SLGToken& token, std::string_view text) {
  const Options& options = instance.options;
  // A token that may be a box goes on even without text. Others stop here when they are empty, but
  // a text that becomes empty by trimming still reaches the step without text below.
  if (!token.MayBe(datafiles::kPoBox)) {
    if (text.empty()) return 0;
    if (!options.Country().terms_keep_numbers)
      text = SLGTypedownTrimStepText(*options.habits, text);
  }

  const bool is_box = token.IsOnly(datafiles::kPoBox);
  // Without streets below, a street text would list nothing, so the step without text is all that
  // is left.
  const bool has_names =
      step.kind != typedown::kStreets || (entry.flags & typedown::kNoStreetsBelow) == 0;
  if (!text.empty() && has_names) {
    RETURN_IF_ERROR(SLGTypedownStepWithText(instance, step, text));
    if (!is_box && !options.habits->type_leads)
      RETURN_IF_ERROR(StepWithEachWord(instance, step, text));
  }
  // Tokens that are boxes and nothing else end here, as a list of unrelated boxes says nothing
  // about the one that was typed.
  if (is_box || IsOver(instance)) return 0;

  Announce(instance, {"Stepping with nothing (", step.entry_text, ")"});
  bool found = false;
  // The small limit lets this count where the entry has few names below it. Whether it found any
  // is not passed on; the caller looks at the number of steps instead.
  return SLGTypedownStepScore(instance, step, "", kMostResultsWithoutText, &found);
}

KXStatus SLGTypedownStepEntries(SLGInstance& instance, IndexStep step,
                                std::span<const TIXStageResult> entries, StepTokens tokens) {
  const bool has_box = instance.request.box_types != 0;
  const bool scans_for_box = has_box && instance.data.finders->boxes_are_scanned;
  for (const TIXStageResult& entry : entries) {
    if (IsOver(instance)) break;
    // The index is worked out from the entry's address, so the span must be the whole result of
    // the last look-up and not a part of it.
    step.entry = static_cast<int32_t>(&entry - entries.data());
    step.entry_text = entry.text;

    const bool has_streets = (entry.flags & typedown::kNoStreetsBelow) == 0;
    // The entry is scored itself when boxes are to be scanned for, or when there is no box and no
    // street to descend to. In the first case an entry with streets is still stepped into
    // afterwards; without streets the loop goes on to the next entry.
    const bool is_step_itself = scans_for_box || (!has_box && !has_streets);
    if (is_step_itself) RETURN_IF_ERROR(ScoreEntryItself(instance, step, entry, scans_for_box));
    if (!has_streets && (is_step_itself || instance.options.Country().ranks_stages_itself))
      continue;

    // Counted after the entry itself was scored, so that a difference later on comes from the
    // tokens alone.
    const size_t steps_before = instance.search.steps.size();
    for (size_t index = tokens.last + 1; index-- > 0 && !IsOver(instance);) {
      const SLGToken& token = instance.request.tokens[index];
      const std::optional<uint32_t> kind = KindOfStep(token, entry);
      if (!kind) continue;
      step.kind = *kind;
      std::string_view text = token.text;
      // Only the last token can hold the place as well, so only its text is cut; the tokens before
      // it are taken whole.
      if (index == tokens.last) text = text.substr(0, tokens.length_of_last);
      RETURN_IF_ERROR(StepWithToken(instance, step, entry, token, kernel::Trim(text)));
    }
    // Of an unknown street in a town with many, at least the town is known.
    const bool is_only_place = entry.exact && !is_step_itself && !IsOver(instance) &&
                               instance.search.steps.size() == steps_before;
    for (const TIXDataObject& node : entry.objects) {
      // The place is noted if the look-up was exact, the entry was no step itself and no token
      // added a step. If the search was cut short, the missing steps prove nothing, and no place
      // is noted.
      if (is_only_place)
        RETURN_IF_ERROR(SLGPartialAddPosition(instance, ObjectBit(datafiles::kPlace),
                                              node.position & ~datafiles::kPositionMark));
    }
  }
  return 0;
}

// --- One token as a place or postcode.

bool IsLookedUpAs(const Options& options, const SLGToken& token, uint16_t object) {
  if (!token.MayBe(object)) return false;
  // A token that the user gave as a postcode and nothing else is looked up in any case. Otherwise
  // it must be recognised as a postcode, or, where the postcode is a street, must not be.
  if (object != datafiles::kPostcode || token.user.mask == ObjectBit(object)) return true;
  return (token.postcode == PostcodeMark::kRecognised) != options.Country().postcode_is_a_street;
}

std::string_view LookupTextOf(const SLGToken& token, std::string_view text) {
  // Digits behind a place name are a district and not part of the name: "Dublin 4" is looked up as
  // "Dublin". A token of digits alone becomes empty, and the caller then skips it.
  if (token.MayBe(datafiles::kPostcode)) return text;
  while (!text.empty() && kernel::IsDigit(text.back())) text.remove_suffix(1);
  return kernel::Trim(text);
}

KXStatus AnnounceAndLookUp(SLGInstance& instance, std::string_view text,
                           std::span<const TIXStageResult>* entries) {
  Announce(instance, {"Typedown searching with ", text});
  RETURN_IF_ERROR(SLGTypedownIndexSearch(instance, text, entries));
  for (size_t i = 0; i < entries->size() && instance.trace.On(); ++i) {
    instance.trace.Print(" > %s\n", (*entries)[i].text.c_str());
  }
  return 0;
}

// What stands before the place is its street: in the same token, if there is room for one there.
StepTokens TokensBefore(size_t index, std::string_view text, std::string_view looked_up,
                        size_t offset) {
  constexpr size_t kShortestStreet = 4;
  // In "High Street Anytown" the word Anytown starts at offset 12, so the street is sought in the
  // same token before that point. With an offset below 4 the street must be in the tokens before
  // this one.
  if (offset >= kShortestStreet) return {index, offset};
  if (index > 0) return {index - 1};
  const size_t start = text.find(looked_up);
  // The first token has none before it. If the text looked up is not in it, find gives npos, which
  // passes the comparison and means the whole token, as does a start below 4.
  return {0, start >= kShortestStreet ? start : std::string_view::npos};
}

// Tries the token's whole text and then its words, until one leads to a match of high confidence.
KXStatus SLGTypedownTokenSearch(SLGInstance& instance, size_t index, uint16_t object, bool* found) {
  SearchState& search = instance.search;
  const SLGToken& token = instance.request.tokens[index];
  const std::string_view text = LookupTextOf(token, token.bare_text);
  // Leaves *found as it was, so a token that is passed over does not undo the find of an earlier
  // one.
  if (search.stopped || !IsLookedUpAs(instance.options, token, object) || text.empty()) return 0;

  std::span<const TIXStageResult> entries;
  std::optional<std::string> looked_up(text);
  RETURN_IF_ERROR(AnnounceAndLookUp(instance, text, &entries));
  // The bare text comes first; the token's full text is a second chance when that finds no entry
  // and the two really differ.
  if (entries.empty() && !kernel::EqualNoCase(token.text, token.bare_text)) {
    looked_up = LookupTextOf(token, token.text);
    if (!looked_up->empty()) RETURN_IF_ERROR(AnnounceAndLookUp(instance, *looked_up, &entries));
  }

  SearchWords words(instance, text, false);
  for (size_t offset = 0;;) {
    // Marks where this round's steps begin. It must be set before the entries are stepped into, or
    // steps of an earlier word would count as new.
    search.first_pending_step = search.steps.size();
    RETURN_IF_ERROR(SLGTypedownStepEntries(
        instance, {.object = object, .looked_up = *looked_up, .entry_text = {}}, entries,
        TokensBefore(index, text, *looked_up, offset)));
    const bool has_steps = search.steps.size() > search.first_pending_step;
    // The permutations are reduced before they are scored, and *found below relies on the best
    // match that the scoring leaves.
    if (has_steps && !search.aus.no_result) {
      SLGReduceStreetPermutations(instance, true);
      RETURN_IF_ERROR(SLGScoreStreetPermutations(instance, object));
    }

    *found = has_steps && search.best.figures.confidence == kHighConfidence;
    const bool is_settled = *found && !search.aus.tiebreak.wanted;
    // A wanted tiebreak keeps the search going even after a sure match. A token that may be a
    // postcode ends after its whole text, as its single words are no postcodes.
    if (is_settled || IsOver(instance) || token.MayBe(datafiles::kPostcode)) return 0;
    // The offset must be read before the next word is taken, since TokensBefore needs to know how
    // much text stands in front of that word.
    offset = words.Offset();
    looked_up = words.SLGTypedownNextWord();
    if (!looked_up) return 0;
    RETURN_IF_ERROR(AnnounceAndLookUp(instance, *looked_up, &entries));
  }
}

// --- The passes over the tokens.

KXStatus SLGTypedownPostcodeTokens(SLGInstance& instance, bool* found) {
  // Goes from the last token to the first and stops at the first find that leaves no tie to break.
  for (size_t index = instance.request.tokens.size(); index-- > 0 && !IsOver(instance);) {
    RETURN_IF_ERROR(SLGTypedownTokenSearch(instance, index, datafiles::kPostcode, found));
    if (*found && !instance.search.aus.tiebreak.wanted) break;
  }
  return 0;
}

// Whether what the postcode has found is good enough to leave the places untried.
bool PostcodeFindStands(const SearchState& search) {
  constexpr uint32_t kDoubts =
      MatchFlags::kEssentialFailed | MatchFlags::kPreferredFailed | MatchFlags::kFlaggedClose;
  const SLGMatch& best = search.best;
  const bool has_premise =
      (best.figures.objects & ObjectBits(datafiles::kPremise, datafiles::kPoBox)) != 0;
  // High confidence is enough by itself; a lower one needs a match without any of the three
  // doubts. Even then the match must have a record and be whole, unless a premise or box was
  // matched or the time is over.
  const bool is_sure =
      best.figures.confidence == kHighConfidence || (best.match_flags & kDoubts) == 0;
  return search.timed_out || has_premise || (best.HasRecord() && is_sure && best.IsWhole());
}

bool MayBeSingaporePlace(const SLGToken& token) {
  const auto allows = [](const auto& own) {
    // A token about which nothing is known passes. Once either side names elements, the listed
    // place element must be among them.
    return own.mask == 0 || DDFSearchElementList(own.items, {datafiles::kPlace, 1, 0});
  };
  return allows(token.determined) && allows(token.user);
}

KXStatus SearchPlaceTokens(SLGInstance& instance, bool* found) {
  const Tokens& tokens = instance.request.tokens;
  const bool is_one_city = instance.options.Country().is_one_city;
  const bool starts_with_place = (tokens.front().user.mask & ObjectBit(datafiles::kPlace)) != 0;
  // The first token is normally the street, so it is not tried as a place unless the user gave it
  // as one or the country is one city.
  const size_t first = starts_with_place || is_one_city ? 0 : 1;

  for (size_t i = 0; first + i < tokens.size() && !*found && !IsOver(instance); ++i) {
    // With three tokens and first = 1 the order is 1, 2 when scanning from the left and 2, 1
    // otherwise. Token 0 is left out both ways.
    const size_t index = instance.Settings().placeScanLeft ? first + i : tokens.size() - 1 - i;
    if (is_one_city && !MayBeSingaporePlace(tokens[index])) continue;
    RETURN_IF_ERROR(SLGTypedownTokenSearch(instance, index, datafiles::kPlace, found));
  }
  // In a state that is one city, the index begins with the streets.
  if (!is_one_city || *found || starts_with_place) return 0;
  return SLGTypedownTokenSearch(instance, 0, datafiles::kStreet, found);
}

KXStatus SearchAllTokens(SLGInstance& instance) {
  const bool postcode_first = instance.Settings().PrioritisePostcode;
  bool found = false;
  if (postcode_first) {
    RETURN_IF_ERROR(SLGTypedownPostcodeTokens(instance, &found));
    // A weak find is turned back into none, so that the places are tried after all. If it stands,
    // SearchPlaceTokens sees found as set and does nothing.
    found = found && PostcodeFindStands(instance.search);
  }
  RETURN_IF_ERROR(SearchPlaceTokens(instance, &found));

  SLGTiebreakRecord& tiebreak = instance.search.aus.tiebreak;
  if (!instance.search.aus.no_result && !tiebreak.full_street_match) {
    // A tie is wanted when exactly one of name and type is wrong: the right name with another
    // type, or the reverse, leaves room for a better street. A wish that was set earlier stays.
    tiebreak.wanted |= tiebreak.street_name_wrong != tiebreak.street_type_wrong;
  }
  // Where the postcode does not come first, it is the fallback for places that found nothing or
  // left a tie.
  if (!postcode_first && (!found || tiebreak.wanted)) {
    RETURN_IF_ERROR(SLGTypedownPostcodeTokens(instance, &found));
  }
  return RulesOfCountry(instance.options.kind).EndStepping(instance);
}

}  // namespace
}  // namespace matching

KXStatus SLGTypedownStepSearch(SLGInstance& instance) {
  // The passes read the front token without asking, so an empty request must end here.
  if (instance.request.tokens.empty()) return 0;
  SLGClearRetainedScores(instance);
  matching::InterimBest& interim = instance.search.interim;
  interim.keeps_step_score = true;
  interim.step_score = 0;
  // The status is kept and not returned at once, because keeps_step_score has to be switched off
  // again on failure too. Running out of time is no failure of the stage, so kStopSearch becomes
  // 0.
  const KXStatus status = matching::SearchAllTokens(instance);
  interim.keeps_step_score = false;
  return status == matching::kStopSearch ? 0 : status;
}

KXStatus SLGTypedownStepScore(SLGInstance& instance, const matching::IndexStep& step,
                              std::string_view text, uint32_t limit, bool* found) {
  TIXStepRequest listing{.instance = instance.data.finders->typedown.get(),
                         .index = step.entry,
                         .text = text,
                         .limit = limit,
                         .step_flags = step.kind | typedown::kRetryWithoutNumber};
  RETURN_IF_ERROR(TIXDispatch(listing));
  *found = listing.total != 0;
  // *found is set before this, so names too many to list count as found though none is scored.
  // That keeps SLGTypedownStepWithText from trying a shorter text, which would match even more.
  if (listing.matches == nullptr || listing.matches->size() > matching::kMostStepResults) return 0;

  // The flags are read back after the dispatch: the lookup may have skipped the typed number, and
  // the word test has to know that.
  const matching::TypedWords typed{step.object, step.looked_up, text,
                                   (listing.step_flags & typedown::kNumberSkipped) != 0};
  for (const TIXReturnMatch& match : *listing.matches) {
    if (matching::IsOver(instance)) break;
    bool passes = false;
    RETURN_IF_ERROR(matching::PassesWordTest(instance, match.position, typed, &passes));
    if (!passes) continue;

    if (instance.trace.On())
      instance.trace.Print("%u:  > %s\n", match.position, match.text.c_str());
    RETURN_IF_ERROR(SLGScoreTreePoints(
        instance, match.position,
        {.lead_object = step.object, .street_exact_objects = matching::kStreetObjects}));
  }
  return instance.search.timed_out ? matching::kStopSearch : 0;
}

KXStatus SLGTypedownStepWithText(SLGInstance& instance, const matching::IndexStep& step,
                                 std::string_view text) {
  bool found = false;
  const auto step_with = [&](std::string_view letters) {
    matching::Announce(instance, {"Stepping with ", letters, " (", step.entry_text, ")"});
    return SLGTypedownStepScore(instance, step, letters, matching::kMostStepResults, &found);
  };
  RETURN_IF_ERROR(step_with(text));
  // The shorter text is for spelling errors behind the first letters. It is of no use after a
  // find, nor where the street type comes first, as the first letters would then be those of the
  // type.
  if (found || matching::IsOver(instance) || instance.options.habits->type_leads) {
    return 0;
  }

  const std::string_view shortened = SLGTypedownShortenStepText(text, matching::kShortenedLength);
  // A text that shortening leaves as it is would repeat the same listing, so it is not stepped
  // again.
  return shortened.size() < text.size() ? step_with(shortened) : 0;
}
