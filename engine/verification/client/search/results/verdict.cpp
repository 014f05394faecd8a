/*
 * Writes the outcome of a search to the engine log: that nothing was found, the length of a list,
 * or the code, confidence and lines of the first match. If that match was found with less than
 * full confidence, the reasons follow. They come from the flags of the match, less those that the
 * request's masks excuse, and from the input left over in the search.
 */
#include "engine/verification/client/search/results/verdict.h"

#include "kernel/logs/engine_log.h"
#include "kernel/text/text.h"

namespace search_client {
namespace {

// What lowers the confidence. SuppressCloseMatches may excuse all but the rules.
constexpr uint32_t kFlagsOfRules =
    MatchFlags::kEssentialFailed | MatchFlags::kPreferredFailed | MatchFlags::kTestFailed;
// The reasons are printed in this order, and a flag without an entry here goes unmentioned.
constexpr std::pair<uint32_t, const char*> kFaults[] = {
    {MatchFlags::kEssentialFailed, "the rule Essential fails"},
    {MatchFlags::kPreferredFailed, "the rule Preferred fails"},
    {MatchFlags::kTestFailed, "the rule TestFail holds"},
    {MatchFlags::kLeadingNumber, "a number stands in front that the address lacks"},
    {MatchFlags::kInnerNumber, "a number stands in between that the address lacks"},
    {MatchFlags::kUnmatchedNumber, "the address has a number that was not typed"},
    {MatchFlags::kTextBeforePremise, "words stand in front of the house number"},
    {MatchFlags::kPremiseSuffix, "something stands beside the house number"},
    {MatchFlags::kPremiseOutOfOrder, "the house number stands elsewhere than usual"},
    {MatchFlags::kOutOfOrder, "the parts of the address stand in another order"},
};

uint32_t ExcusedFaults(const protocol::FlagMasks& masks, uint32_t flags) {
  // The first partial flag decides, so a match with both premise and street partial is judged by
  // the premise mask.
  if ((flags & MatchFlags::kPremisePartial) != 0) return masks.premise_partial;
  if ((flags & MatchFlags::kStreetPartial) != 0) return masks.street_partial;
  return (flags & MatchFlags::kPlacePartial) != 0 ? masks.place_partial : masks.whole_address;
}

std::string DoubtsOf(const SLCInstance& instance, const SLCMatch& match) {
  std::string doubts;
  const auto add = [&](std::string_view doubt) { doubts.append("\n  ").append(doubt); };
  const uint32_t excused = ExcusedFaults(instance.request.masks, match.match_flags);
  // Flags of the rules stay even if the mask excuses them. With kTestFailed and kInnerNumber both
  // set and both excused, only kTestFailed is left.
  const uint32_t faults = match.match_flags & (kFlagsOfRules | ~excused);
  for (const auto& [flag, text] : kFaults) {
    if ((faults & flag) != 0) add(text);
  }
  if ((match.result_flags & ResultFlags::kAmbiguous) != 0) {
    // An ambiguous match gets this reason alone, even if it is flagged as close too.
    add("several addresses fit equally well, and this is what they share");
  } else if ((match.match_flags & MatchFlags::kFlaggedClose) != 0) {
    const std::string& doubt = instance.search.doubt;
    add(doubt.empty() ? "the rule FlagClose holds" : doubt);
  }
  for (const protocol::UnusedItem& item : instance.search.unmatched) {
    add(kernel::Format("left over: %s", std::string(instance.TextOf(item)).c_str()));
  }
  // Reached only when neither flags nor leftovers gave a reason.
  return doubts.empty() ? "\n  ItemConstraints of the settings, or a rule of the country" : doubts;
}

}  // namespace

void TraceVerdict(const SLCInstance& instance) {
  // Leaves before any text is put together when searches are not traced.
  if ((KXTraceFlags & kTraceSearches) == 0) return;
  const std::vector<SLCMatch>& matches = instance.search.matches;
  std::string verdict = "\nThe answer: ";
  if (matches.empty()) {
    verdict += "nothing";
  } else if (instance.search.list_mode) {
    verdict += kernel::Format("a list of %zu", matches.size());
  } else {
    const SLCMatch& best = matches.front();
    verdict += kernel::Format("%c %u", static_cast<char>(best.code), best.confidence);
    // A match without lines gives an empty address here, so that just the code and confidence are
    // printed.
    const KXFAddr lines = best.address.lines.value_or(KXFAddr());
    for (const KXFAddr::Line& line : lines.lines) {
      if (!line.text.empty()) verdict.append(", ").append(line.text);
    }
  }
  // The first match of a list is judged as well, so a list may be followed by reasons.
  const bool is_doubtful =
      !matches.empty() && matches[0].WasFound() && matches[0].confidence < kFullConfidence;
  if (is_doubtful) verdict.append("\nWhat holds it back:").append(DoubtsOf(instance, matches[0]));
  KXELG_Log(instance.log, verdict.append("\n").c_str());
}

}  // namespace search_client
