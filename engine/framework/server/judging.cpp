// From the hits of a scan to matches: where each stands, its score and its flags.
#include <algorithm>

#include "engine/framework/server/glue_instance.h"
#include "engine/transport/transport.h"

namespace framework {
namespace {

using namespace datafiles;

constexpr uint32_t kProgressStride = 1024;  // positions
constexpr uint32_t kShortScans = 256;       // in a row, without a look for the client
// Half a second: more than a scan of thirty million addresses takes.
constexpr uint64_t kMostSteps = 20 * indexes::SearchWork::kMostSteps;
constexpr uint16_t kHitDumpLevel = 4;
constexpr uint16_t kDataMarks = 0x3;  // the two free bits of a level's flags

struct Candidate {
  std::span<LL2MatchItem> items;
  std::string_view member = {};
  bool leaf = false;
  bool marked = false;  // the deepest level that has flags has one of the data's own marks
  bool single = false;  // it stands at its first item, whatever the others say
  uint32_t range_child = kNoPosition;  // a premise of an additional set that is a range's member
  const LL2Data* data = nullptr;
};

bool HasAll(const LL2MatchItem& item, uint32_t flags) { return (item.flags & flags) == flags; }
bool HasMatched(const LL2MatchItem& item) { return (item.flags & kMatchKinds) != 0; }
bool AnyHasAll(std::span<const LL2MatchItem> items, uint32_t flags) {
  return std::ranges::any_of(items, [&](const LL2MatchItem& item) { return HasAll(item, flags); });
}

// A ZIP Code that a house number fits as well, or the other way round.
bool IsSecondLevelPostcode(const LL2MatchItem& item) {
  return item.object == kPostcode && item.level == 1 && item.tag == 0;
}
bool RepeatsPostcode(std::span<const LL2MatchItem> items) {
  return std::ranges::any_of(items, [](const LL2MatchItem& item) {
    return HasAll(item, kMatchRepeated) && IsSecondLevelPostcode(item);
  });
}
bool FitsMoreThanPostcode(std::span<const LL2MatchItem> items) {
  return std::ranges::any_of(items, [](const LL2MatchItem& item) {
    return (item.flags & (kMatchWhole | kMatchBeginning)) != 0 && !IsSecondLevelPostcode(item);
  });
}

// kExact when only whole names were typed, with kMember when one of them is a member of a range.
uint32_t WholenessFlags(std::span<const LL2MatchItem> items) {
  uint32_t flags = 0;
  for (const LL2MatchItem& item : items) {
    const bool middle_name = item.object == kName && item.level == 1 && item.tag == 1;
    if (HasAll(item, kMatchRepeated) || middle_name) continue;
    if (HasAll(item, kMatchWhole) || HasAll(item, kMatchBeginning | kMatchNumber)) {
      flags |= HasAll(item, kMatchMember) ? wire::kExact | wire::kMember : wire::kExact;
    } else if (HasAll(item, kMatchBeginning)) {
      // The member stays chosen though another word is unfinished, as in "12 hi".
      return flags & wire::kMember;
    }
  }
  return flags;
}

uint32_t PositionOf(const Candidate& candidate, bool step_in) {
  if (candidate.single) return candidate.items.front().position;
  uint32_t position = 0;
  for (const LL2MatchItem& item : candidate.items) {
    if (!step_in || HasMatched(item)) position = std::max(position, item.position);
  }
  return position != 0 ? position : candidate.items.front().position;
}

// A node of an additional set that only repeats one of the base data to hold something below it.
bool IsCopyOfBaseNode(const LL2Data& data, uint32_t position) {
  if (data.data_set.empty()) return false;
  for (const LL2Object& object : data.objects) {
    for (const LL2Level& level : object.levels) {
      if (level.dwPos == position && (level.wAdsFlags & kLevelMerged) != 0) return true;
    }
  }
  return false;
}

uint32_t FlagsOf(const Candidate& candidate, uint32_t position) {
  const std::span<const LL2MatchItem> items = candidate.items;
  uint32_t flags = WholenessFlags(items);
  if (candidate.single && !candidate.member.empty()) flags &= ~wire::kExact;
  if (candidate.leaf && items.front().position == position) flags |= wire::kLeaf;
  if (AnyHasAll(items, kMatchOtherName)) flags |= wire::kOtherName;
  if (AnyHasAll(items, kMatchMember | kMatchWhole | kMatchSuffix)) flags |= wire::kSuffixTyped;

  const bool delivery_point = std::ranges::any_of(items, [&](const LL2MatchItem& item) {
    return HasAll(item, kMatchDeliveryPoint) && (HasMatched(item) || item.position == position);
  });
  if (delivery_point) flags |= wire::kDeliveryPoint;
  if (delivery_point && !candidate.leaf && !candidate.marked) flags |= wire::kMoreBelow;
  return flags;
}

void CountPremises(UFGlueInstance& glue, const Candidate& candidate) {
  const uint32_t excluded =
      glue.premise_under_unexpandable_range ? candidate.range_child : kNoPosition;
  for (const LL2MatchItem& item : candidate.items) {
    const bool premise =
        (item.object == kPremise && item.level == 0) || item.object == kOrganisation;
    if (premise && item.position != excluded) glue.found.AddPrimPoint(item.position);
  }
}

void USGEvaluateCandidate(UFGlueInstance& glue, const Candidate& candidate);

// "1" is the house 1 of the range 1 ... 15, and also the beginning of 11, 13 and 15: the range is
// listed a second time, without a member.
void JudgeAsBeginning(UFGlueInstance& glue, const Candidate& candidate) {
  const size_t full = LL2FirstFullMatch(candidate.items);
  if (full == candidate.items.size()) return;
  candidate.items[full].flags &= ~kMatchWhole;
  USGEvaluateCandidate(
      glue, {.items = candidate.items, .leaf = candidate.leaf, .marked = candidate.marked});
}

// Where a word fits several elements, the match counts with the best of them.
void JudgeBestReading(UFGlueInstance& glue, Candidate candidate, size_t added) {
  bool member = false;
  if (!LL2ResolveDuplicateMatches(candidate.items, &member) || member) return;
  std::vector<UFGlueMatch_t>& matches = glue.found.Matches();
  const UFGlueMatch_t& match = matches[added];
  const bool improves = match.dwDataPos == candidate.items.front().position &&
                        match.psMatch.empty() &&
                        match.wScore < LL2ScoreMatchItems(candidate.items, glue.scoring_order);
  if (!improves) return;
  matches.erase(matches.begin() + static_cast<ptrdiff_t>(added));
  candidate.single = true;
  USGEvaluateCandidate(glue, candidate);
}

void USGEvaluateCandidate(UFGlueInstance& glue, const Candidate& candidate) {
  const std::span<const LL2MatchItem> items = candidate.items;
  const bool typed = !glue.bStepIn;
  const bool repeats_postcode = typed && glue.mapping->view.usa && RepeatsPostcode(items);
  if (repeats_postcode && !FitsMoreThanPostcode(items)) return;

  const uint32_t position = PositionOf(candidate, glue.bStepIn);
  if (glue.bHierarchical) {
    CountPremises(glue, candidate);
  } else if (!candidate.leaf && candidate.data != nullptr &&
             IsCopyOfBaseNode(*candidate.data, position)) {
    return;
  }

  UFGlueMatch_t match{.dwDataPos = position,
                      .psMatch = std::string(candidate.member),
                      .dwFlags = FlagsOf(candidate, position)};
  const auto member = std::ranges::find_if(
      items, [](const LL2MatchItem& item) { return HasAll(item, kMatchMember); });
  if (member != items.end()) match.wRangeMatchObjType = member->object;
  if (typed) {
    match.wScore = LL2ScoreMatchItems(items, glue.scoring_order);
    const bool ambiguous = (member != items.end() && AnyHasAll(items, kMatchRepeated)) ||
                           LL2FirstFullMatch(items) < items.size();
    if (ambiguous && !repeats_postcode) match.dwFlags |= wire::kAmbiguous;
  }
  const size_t added = glue.found.Count();
  glue.found.Add(std::move(match), items);

  if (typed) JudgeAsBeginning(glue, candidate);
  if (typed && !repeats_postcode) JudgeBestReading(glue, candidate, added);
}

KXStatus USGMatchCallback(UFGlueInstance& glue, const LL2ScanHit& hit) {
  if (!glue.work.Do(kStepsOfMatch)) return kScanFoundTooMany;
  if (glue.hits == 0) USGDumpSearch(kHitDumpLevel, glue, "USGMatchCallback");
  DumpHit(kHitDumpLevel, hit, glue.hits++, "USGMatchCallback");
  if (hit.items.empty()) return 0;

  Candidate candidate{.items = hit.items, .member = hit.text, .leaf = hit.leaf, .data = hit.data};
  uint16_t first_flags = 0;
  for (const LL2Object& object : hit.data->objects) {
    for (const LL2Level& level : object.levels) {
      if (first_flags == 0) first_flags = level.wAdsFlags;
      const bool merged_premise =
          object.type == kPremise && level.number == 0 && (level.wAdsFlags & kLevelMerged) != 0;
      if (merged_premise) candidate.range_child = level.dwPos;
    }
  }
  candidate.marked = (first_flags & kDataMarks) != 0;
  USGEvaluateCandidate(glue, candidate);

  const bool too_many = glue.bStepIn && glue.found.PrimPointCount() > glue.show_all_threshold;
  return too_many ? kScanFoundTooMany : 0;
}

// Now and then tells the client that work goes on; kScanCancelled once the client has answered.
KXStatus LookForClient(UFGlueInstance& glue) {
  if (const auto now = kernel::RoughClock::now(); now >= glue.dwCallbackTime) {
    static constexpr uint8_t kEmptyText[] = {0};
    glue.dwCallbackTime = now + glue.progress_interval;
    const KXStatus sent = COMDispatch(COMReply{.connection = glue.connection,
                                               .code = wire::kProgress,
                                               .parameter = wire::kVersion,
                                               .bytes = kEmptyText});
    if (sent != 0) return sent == transport::kNoMessage ? 0 : sent;
  }
  const KXStatus polled = COMDispatch(COMPoll{.connection = glue.connection});
  if (polled == 0) return kScanCancelled;
  return polled == transport::kNoMessage ? 0 : polled;
}

}  // namespace

void EndRequest(UFGlueInstance& glue) {
  constexpr size_t kMostMatches = 1000, kLongReply = 16 * 1024;
  if (glue.found.Matches().capacity() > kMostMatches) glue.found = MatchList();
  if (glue.reply.Size() > kLongReply) glue.reply = ByteWriter();
}

void BeginRequest(UFGlueInstance& glue, uint32_t threshold, bool step_in) {
  glue.found.Clear();
  glue.dwThreshold = threshold;
  glue.bStepIn = step_in;
  glue.hits = glue.scans = 0;
  glue.work = indexes::SearchWork(kMostSteps);
  // Once for the request: one of many short scans would never be long enough to be reported.
  glue.dwCallbackTime = kernel::RoughClock::now() + glue.progress_interval;
}

KXStatus ScanBelow(UFGlueInstance& glue, LL2ScanRequest scan) {
  if (!glue.work.Do(indexes::SearchWork::kStepsOfAddress)) return kScanFoundTooMany;
  if (++glue.scans % kShortScans == 0) RETURN_IF_ERROR(LookForClient(glue));
  scan.search = &glue.Data();
  glue.dwStartPos = scan.start;
  // A scan tells the end of each stretch that it reads; only its own end is of interest.
  uint32_t end = 0;
  if (glue.Data().SubtreeEnd(scan.start, &end) != 0) end = 0;
  scan.progress = [&glue, end](uint32_t position, uint32_t) {
    if (!glue.work.Do(indexes::SearchWork::kStepsOfScan)) return kScanFoundTooMany;
    return USGSearchProgress(glue, position, end);
  };
  if (!scan.callback) {
    scan.callback = [&glue](const LL2ScanHit& hit) { return USGMatchCallback(glue, hit); };
  }
  return LL2Dispatch(scan);
}

KXStatus USGSearchProgress(UFGlueInstance& glue, uint32_t position, uint32_t end) {
  // The differences wrap around for a position in another set, which is far enough.
  const bool has_advanced = position - glue.dwStartPos > kProgressStride;
  const bool nearly_done = end - position <= kProgressStride;
  if (!has_advanced || nearly_done) return 0;
  glue.dwStartPos = position;
  return LookForClient(glue);
}

}  // namespace framework
