#include "engine/verification/matching/core/stages/typedown_stage.h"

#include <algorithm>

#include "engine/verification/client/protocol/element_flags.h"
#include "engine/verification/client/protocol/result_flags.h"
#include "engine/verification/matching/core/data/record_queries.h"
#include "engine/verification/matching/core/data/typedown_lookup.h"
#include "engine/verification/matching/core/stages/announce.h"
#include "engine/verification/matching/rules/partials/postcode_completion.h"
#include "engine/verification/matching/scoring/descent/steps.h"
#include "engine/verification/matching/scoring/descent/tree_points.h"
#include "engine/verification/matching/scoring/elements/element_score.h"
#include "kernel/text/text.h"

namespace matching {
namespace {

// Scores a position that was found, and keeps it for the pass over the parents.
KXStatus ScoreFoundPosition(SLGInstance& instance, uint32_t position) {
  constexpr size_t kMostParents = 300;
  std::vector<uint32_t>& scored = instance.data.finders->scored_positions;
  if (scored.size() < kMostParents) scored.push_back(position);
  if (instance.trace.On()) instance.trace.Print("\n\nTypedown returned: %u\n", position);
  return SLGScoreTreePoints(instance, position, {});
}

KXStatus ScoreEntriesOf(SLGInstance& instance, std::string_view text) {
  Announce(instance, {"Typedown searching with ", text});
  std::span<const TIXStageResult> entries;
  RETURN_IF_ERROR(SLGTypedownIndexSearch(instance, text, &entries));
  for (const TIXStageResult& entry : entries) {
    for (const TIXDataObject& node : entry.objects) {
      RETURN_IF_ERROR(ScoreFoundPosition(instance, node.position));
    }
  }
  return 0;
}

// A ZIP+4 code: the index has the ZIP, and the add-on is found by a scan below it. With
// CleaningAction D what was found is kept for the next address, which often has the same ZIP and
// street. What is kept is scored just as what is found anew, so that no answer depends on the
// address before it.
class ZipSearch {
 public:
  static constexpr size_t kZipLength = 5;
  static constexpr size_t kLength = std::string_view("12345-6789").size();

  ZipSearch(SLGInstance& instance, std::string_view code)
      : instance_(instance),
        cache_(instance.data.finders->zip_cache),
        found_(instance.data.finders->positions),
        zip_(code.substr(0, kZipLength)),
        add_on_(code.substr(kZipLength + 1)),
        caching_(instance.request.search_mode == SearchMode::kDataOnly) {}

  KXStatus Run() {
    const KXStatus status = Search();
    // What was broken off is no answer for the next search.
    if (caching_ && (status != 0 || instance_.search.stopped)) cache_ = {};
    return status;
  }

 private:
  static constexpr size_t kMostPositions = 256;

  KXStatus Search() {
    Announce(instance_, {"Typedown searching with ", zip_});
    std::span<const TIXStageResult> entries;
    RETURN_IF_ERROR(LookUp(&entries));
    if (!caching_) return ScanBelow(entries);

    if (const std::string& street = StreetText(); !kernel::EqualNoCase(street, cache_.street)) {
      cache_.street = street;
      cache_.street_position = 0;
    }
    if (cache_.add_on == add_on_ && entries.size() == 1) {
      if (instance_.trace.On()) instance_.trace.Write("Used cached ZIP+4 scan\n");
      return Score(cache_.positions);
    }

    cache_.add_on.clear();
    cache_.positions.clear();
    RETURN_IF_ERROR(ScanBelowCachedStreet());
    // What one street holds of the add-on is no answer for the next street.
    if (cache_.street_position != 0) return 0;
    RETURN_IF_ERROR(ScanBelow(entries));
    if (cache_.positions.size() < kMostPositions) cache_.add_on = add_on_;
    return 0;
  }

  KXStatus LookUp(std::span<const TIXStageResult>* entries) {
    if (caching_ && cache_.zip == zip_) {
      if (instance_.trace.On()) instance_.trace.Write("Used cached ZIP lookup\n");
      *entries = cache_.lookup;
      return 0;
    }
    RETURN_IF_ERROR(SLGTypedownIndexSearch(instance_, zip_, entries));
    if (caching_) {
      cache_ = {};
      cache_.lookup.assign(entries->begin(), entries->end());
      cache_.zip = zip_;
    }
    return 0;
  }

  const std::string& StreetText() const {
    for (const SLGToken& token : instance_.request.tokens) {
      if (token.user.mask == ObjectBit(datafiles::kStreet)) return token.text;
    }
    return instance_.request.tokens.front().text;
  }

  // In the order in which they are to be scored, the last first.
  KXStatus Collect(uint32_t start) {
    RETURN_IF_ERROR(
        SLGScoreCollectScanPositions(instance_, add_on_, start, kMostPositions, found_));
    std::ranges::reverse(found_);
    if (caching_) cache_.positions.insert(cache_.positions.end(), found_.begin(), found_.end());
    return 0;
  }

  KXStatus Score(std::span<const uint32_t> positions) {
    for (const uint32_t position : positions) {
      RETURN_IF_ERROR(ScoreFoundPosition(instance_, position));
    }
    return 0;
  }

  // Forgets the street when the add-on is not in it.
  KXStatus ScanBelowCachedStreet() {
    if (cache_.street.empty()) cache_.street_position = 0;
    if (cache_.street_position == 0) return 0;
    if (instance_.trace.On()) {
      instance_.trace.Print("Scanning beneath cached street %u\n", cache_.street_position);
    }
    RETURN_IF_ERROR(Collect(cache_.street_position));
    if (found_.empty()) {
      if (instance_.trace.On()) instance_.trace.Write("Cached street didn't return matches\n");
      cache_.street_position = 0;
    }
    return Score(found_);
  }

  KXStatus NoteStreet(uint32_t position) {
    LL2Data& record = instance_.data.finders->step_record;
    RETURN_IF_ERROR(instance_.data.tree->GetDataAt(position, &record));
    cache_.street_position = SLGGetLevelPosition(record, datafiles::kStreet, 0);
    return 0;
  }

  KXStatus ScanBelow(std::span<const TIXStageResult> entries) {
    for (const TIXStageResult& entry : entries) {
      for (const TIXDataObject& node : entry.objects) {
        RETURN_IF_ERROR(Collect(node.position));
        if (caching_ && cache_.street_position == 0 && !found_.empty()) {
          RETURN_IF_ERROR(NoteStreet(found_.back()));
        }
        RETURN_IF_ERROR(Score(found_));
      }
    }
    return 0;
  }

  SLGInstance& instance_;
  SLGTypedownCache& cache_;
  std::vector<uint32_t>& found_;
  std::string_view zip_, add_on_;
  bool caching_;
};

KXStatus LookBelowStepsFrom(SLGInstance& instance, size_t first, bool until_complete) {
  for (size_t step = first; step < instance.search.steps.size(); ++step) {
    if (instance.search.stopped || (until_complete && SLGIsSearchComplete(instance))) break;
    RETURN_IF_ERROR(SLGScoreStreetCandidate(instance, step));
  }
  return 0;
}

// The right street with the postcode of its other end is still found in this way.
KXStatus ConsiderParentsOfFinds(SLGInstance& instance) {
  const std::vector<uint32_t>& found = instance.data.finders->scored_positions;
  const auto is_over = [&] { return instance.search.stopped || SLGIsSearchComplete(instance); };
  if (found.empty() || is_over()) return 0;

  const bool is_usa = instance.options.Country().has_zip_codes;
  instance.trace.Tell("%s", is_usa ? "\n[Considering Typedown match parents for USA]\n"
                                   : "\n[NO acceptable match found - considering Typedown match "
                                     "parents]\n");
  for (size_t i = 0; i < found.size() && !is_over(); ++i) {
    const size_t first_step = instance.search.steps.size();
    RETURN_IF_ERROR(SLGScoreParentPosition(instance, found[i], {}, is_usa));
    RETURN_IF_ERROR(LookBelowStepsFrom(instance, first_step, true));
  }
  return 0;
}

void TraceListing(const SLGInstance& instance, std::span<const TIXStageResult> entries) {
  for (const TIXStageResult& entry : entries) {
    for (const TIXDataObject& node : entry.objects) {
      instance.trace.Print("%u:  > %s\n", node.position, entry.text.c_str());
    }
  }
}

void ListAsSeveral(SLGInstance& instance) {
  if (instance.trace.On()) instance.trace.Write("\nMultiple Matches\n");
  instance.search.best.result_flags |= ResultFlags::kAmbiguous;
}

KXStatus ListEntry(SLGInstance& instance, const TIXStageResult& entry) {
  LL2Data& record = instance.data.finders->step_record;
  bool is_recoded = false;
  for (const TIXDataObject& node : entry.objects) {
    RETURN_IF_ERROR(instance.data.tree->GetDataAt(node.position, &record));
    is_recoded |= SLGTextPostcodeValueFlag(record, entry.text);
  }

  SLGMatch& best = instance.search.best;
  if (is_recoded && entry.objects.size() > 1) {
    ListAsSeveral(instance);
    best.element_flags |= ElementFlags::kRecodedToSeveral;
  } else if (!entry.objects.empty()) {
    best.data = record;
    best.figures.confidence = kHighConfidence;
    if (is_recoded) best.element_flags |= ElementFlags::Gbr::kPostcodeRecoded;
  }
  return 0;
}

}  // namespace
}  // namespace matching

KXStatus SLGTypedownSearch(SLGInstance& instance, const SLGToken& token) {
  using matching::ZipSearch;
  const bool is_zip = instance.options.Country().has_zip_codes && token.MayBe(datafiles::kPostcode);
  if (is_zip && token.bare_text.size() != ZipSearch::kLength) return 0;

  const size_t first_step = instance.search.steps.size();
  instance.data.finders->scored_positions.clear();
  SLGClearRetainedScores(instance);
  RETURN_IF_ERROR(is_zip ? ZipSearch(instance, token.bare_text).Run()
                         : matching::ScoreEntriesOf(instance, token.bare_text));
  RETURN_IF_ERROR(matching::LookBelowStepsFrom(instance, first_step, false));
  return instance.CurrentStage().engine.parents ? matching::ConsiderParentsOfFinds(instance) : 0;
}

KXStatus SLGTypedownListing(SLGInstance& instance) {
  const matching::Tokens& tokens = instance.request.tokens;
  const SLGToken* postcode = std::ranges::find_if(tokens, &SLGToken::IsPostcode);
  if (postcode == tokens.end()) return 0;

  const matching::Trace& trace = instance.trace;
  if (trace.On()) trace.Print("\nTypedown searching with %s\n\n", postcode->bare_text.c_str());
  std::span<const TIXStageResult> entries;
  RETURN_IF_ERROR(SLGTypedownIndexSearch(instance, postcode->bare_text, &entries));
  if (trace.On()) matching::TraceListing(instance, entries);

  if (entries.size() == 1) return matching::ListEntry(instance, entries.front());
  if (!entries.empty()) {
    matching::ListAsSeveral(instance);
  } else if (trace.On()) {
    trace.Write("\nNo Matches\n");
  }
  return 0;
}
