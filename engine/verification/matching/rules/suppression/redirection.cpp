/*
 * Follows a chain of moves and fills two parallel lists of suppression results, one for the typed
 * address (current) and one for the forwarding address (redirected). Each round of
 * Redirection::Run picks the next set by priority that knows of a move, takes its address, marks
 * it, clears the sets still to be asked and scores them at the new place. ScoreAtForwardingAddress
 * receives the candidates of that scan and writes into the results, which may yield a further move
 * for the next round. The suppression state carries address, priority and flags between these
 * steps, and SLGResultEncodeRedirection reads them afterwards.
 */
#include "engine/verification/matching/rules/suppression/redirection.h"

#include "engine/datafiles/records/merge.h"
#include "engine/datafiles/search_instance.h"
#include "engine/verification/client/support/element_texts.h"
#include "engine/verification/matching/core/data/address_place.h"
#include "engine/verification/matching/core/data/record_queries.h"
#include "engine/verification/matching/rules/suppression/sets.h"
#include "engine/verification/matching/scoring/choice/names.h"
#include "engine/verification/matching/scoring/descent/drilling.h"
#include "engine/verification/matching/scoring/descent/premise_stack.h"
#include "kernel/error.h"

namespace matching {
namespace {

// The first item behind a set's name; null when it has none.
std::string* AddressStatusOf(SLGSuppressionResult& result) {
  // Tag 0 holds the set's name, so tag 1 is the first field that the client has named. The pointer
  // leads into the result, and writing through it changes the item in place.
  LL2Tag* tag = LL2FindTag(result.items, {datafiles::kFinding, result.set->number, 1});
  return tag != nullptr ? &tag->sTagData : nullptr;
}

void SLGSuppParseStoredAddress(std::string_view lines, LL2Data& record) {
  record.Clear();
  for (uint16_t line = 0;; ++line) {
    const size_t end = lines.find('|');
    SLHAddElementText(record, false, {datafiles::kFinding, line, 0}, lines.substr(0, end));
    if (end == lines.npos) return;
    lines.remove_prefix(end + 1);
  }
}

void SLGSuppAttachRecordText(LL2Data& record, std::string_view member) {
  LL2Range* range = LL2GetRangeOfData(record);
  if (range != nullptr && !range->empty()) range->items.front().psMatch = member;
}

// The people are those who were typed, whoever lived at the forwarding address before.
void SLGSuppCopyNameElements(LL2Data& record, const LL2Data& match) {
  SLGRecordRemoveObjects(record, ObjectBit(datafiles::kName));
  SLHCopyElements(record, match, {datafiles::kName});
}

class Redirection {
 public:
  explicit Redirection(SLGInstance& instance)
      : instance_(instance), state_(instance.search.suppression), tree_(*instance.data.tree) {}

  KXStatus Run() {
    // Each round raises state_.priority to that of the chosen set and ChooseSet asks for a higher
    // one, so the loop must end.
    for (bool goes_on = true; goes_on && ChooseSet();) {
      const Forwarding forwarding = Results()[chosen_].forwarding;
      RETURN_IF_ERROR(TakeAddress(forwarding));
      MarkAsForwarded();
      // The reset stands first because it must happen even when the address is not in the data:
      // what later sets said of the typed address does not hold for the new one. Only a position
      // can be scanned, so a stored address ends the chain.
      goes_on = ResetLaterSets() && forwarding.position != 0;
      if (goes_on) RETURN_IF_ERROR(AskSetsAt(forwarding.position));
    }

    for (size_t i = 0; i < state_.current.size(); ++i) {
      if (!state_.redirecting) {
        // Without any move both lists end up alike.
        SLGSuppCopyResult(state_.redirected[i], state_.current[i]);
      } else if (has_no_address_ && i != chosen_ && state_.current[i].set->priority != 0) {
        TakeStatusBack(i);
      }
    }
    return 0;
  }

 private:
  std::vector<SLGSuppressionResult>& Results() const {
    return state_.redirecting ? state_.redirected : state_.current;
  }

  // The next by priority that knows of a move.
  bool ChooseSet() {
    const SLGSuppressionResult* next = nullptr;
    for (const SLGSuppressionResult& result : Results()) {
      const uint16_t priority = result.set->priority;
      if (priority > state_.priority && result.forwarding.IsKnown() &&
          (next == nullptr || priority < next->set->priority)) {
        next = &result;
      }
    }
    // When nothing is found chosen_ keeps its value, which the last loop of Run still needs.
    if (next != nullptr) chosen_ = static_cast<size_t>(next - Results().data());
    return next != nullptr;
  }

  KXStatus TakeAddress(const Forwarding& forwarding) {
    LL2Data& address = state_.forwarding_address;
    if (forwarding.position != 0) {
      if (const KXStatus status = tree_.GetDataAt(forwarding.position, &address)) {
        return KXReportError(status, "SLG: Forwarding address is not in the data");
      }
      LL2MergeRangeLevels(address);
      if (!forwarding.member.empty()) SLGSuppAttachRecordText(address, forwarding.member);
    } else if (!forwarding.stored_address.empty()) {
      state_.foreign = forwarding.foreign;
      SLGSuppParseStoredAddress(forwarding.stored_address, address);
    } else {
      // The move is known but has neither position nor text. The forwarding address is left as it
      // was, so one from an earlier move stays.
      state_.foreign = has_no_address_ = true;
      return 0;
    }
    state_.forwarding_member = forwarding.member;
    // Must follow the filling of the record, since parsing a stored address clears it.
    SLGSuppCopyNameElements(address, instance_.search.best.data);
    return 0;
  }

  void MarkAsForwarded() {
    SLGSuppressionResult &current = state_.current[chosen_],
                         &redirected = state_.redirected[chosen_];
    if (!state_.redirecting) {
      SLGSuppCopyResult(redirected, current);
    } else if (has_no_address_) {
      SLGSuppCopyResult(current, redirected);
    }
    // Written after the copies, so only the redirected entry gets "F"; the current one keeps its
    // own status, such as "!" or "G".
    if (std::string* status = AddressStatusOf(redirected)) *status = "F";
    state_.priority = current.set->priority;
    state_.redirecting = true;
  }

  // False when no set is left to be asked.
  bool ResetLaterSets() {
    bool any = false;
    for (SLGSuppressionResult& result : state_.redirected) {
      // Sets of priority 0 are asked anew at every address. With state_.priority at 2, sets of
      // priority 0 and 3 are reset, while 1 and 2 keep their results.
      if (result.set->priority != 0 && result.set->priority <= state_.priority) continue;
      SLGSuppResetResult(result);
      any = true;
    }
    return any;
  }

  void TakeStatusBack(size_t set) {
    constexpr size_t kLongestStatus = 3;
    std::string* current = AddressStatusOf(state_.current[set]);
    const std::string* redirected = AddressStatusOf(state_.redirected[set]);
    if (current != nullptr && redirected != nullptr)
      *current = redirected->substr(0, kLongestStatus);
  }

  // Goes up to where a scan can find the address, and stacks the texts by which it will. The
  // position becomes 0 when there is no such place.
  KXStatus ClimbAndStack(uint32_t* position) {
    constexpr uint32_t kStacked =
        ObjectBits(datafiles::kPremise, datafiles::kOrganisation, datafiles::kName);
    constexpr uint32_t kScanStarts = ObjectBits(datafiles::kPremise, datafiles::kRange,
                                                datafiles::kStreet, datafiles::kPostcode);
    const datafiles::JoinedTree& nodes = tree_.Tree();
    LL2Data record;
    // A name below a premise is pushed and the climb stops at the premise; a premise below a
    // street is pushed and the climb stops at the street. A range is itself a place to start, so
    // nothing is pushed for it.
    for (;;) {
      const uint16_t object = nodes.Object(*position);
      if (object == datafiles::kRange) return 0;
      RETURN_IF_ERROR(tree_.GetDataAt(*position, &record));
      const LL2Level* level = SLGFindLevelByPosition(record, *position);
      if ((ObjectBit(object) & kStacked) != 0 && level != nullptr && !level->tags.empty()) {
        SLGPremiseStackPush(instance_, datafiles::FirstName(level->tags.front().sTagData),
                            ObjectBit(object), false);
      }

      RETURN_IF_ERROR(nodes.Parent(*position, position));
      if (*position == 0) return 0;
      // The record was read before the step up, so this asks about the child: while that belongs
      // to a named data set, the climb goes on past places that would otherwise do.
      if (record.data_set.empty() && (ObjectBit(nodes.Object(*position)) & kScanStarts) != 0) {
        return 0;
      }
    }
  }

  KXStatus AskSetsAt(uint32_t address) {
    constexpr uint32_t kNumbered =
        ObjectBits(datafiles::kPremise, datafiles::kOrganisation, datafiles::kPoBox);
    instance_.search.premise_stack.Clear();
    SLGPremiseStackPushNumbers(instance_, state_.forwarding_member, kNumbered, false);
    // The climb changes its argument, and the address itself is still needed for the listing
    // below.
    uint32_t start = address;
    RETURN_IF_ERROR(ClimbAndStack(&start));
    if (start == 0) return 0;
    SLGPremiseStackAddNameTokens(instance_);

    const Trace& trace = instance_.trace;
    const char* name = state_.current[chosen_].set->name.c_str();
    trace.Tell(
        "[Redirection suppression scoring started - applying forwarding address from %s]\n\n",
        name);
    ListForSuppression(instance_, address);
    const KXStatus status = SLGScoreWithPremiseStack(instance_, {.position = start});
    trace.Tell(
        "[Redirection suppression scoring finished - applied forwarding address from %s]\n\n",
        name);
    // A scan that stops early has done its work and is no failure.
    return status == kStopSearch ? 0 : status;
  }

  SLGInstance& instance_;
  SuppressionState& state_;
  LL2Search& tree_;
  size_t chosen_ = 0;            // the set that has forwarded last
  bool has_no_address_ = false;  // it knows only that the people have gone abroad
};

// The scan also finds neighbours of the same name.
bool IsAtForwardingAddress(const SLGInstance& instance, const LL2Data& record) {
  const SuppressionState& state = instance.search.suppression;
  const bool is_there = PlaceOfAddress(record) == PlaceOfAddress(state.forwarding_address);
  if (!state.forwarding_member.empty())
    instance.trace.Tell("Redirection range check: %s\n\n", is_there ? "PASS" : "FAIL");
  return is_there;
}

}  // namespace

KXStatus ScoreAtForwardingAddress(SLGInstance& instance, LL2Data& record,
                                  const Candidate& candidate) {
  if (!IsAtForwardingAddress(instance, record)) return 0;
  SLGSuppressionResult& result = *candidate.suppression;
  SLGMatch& match = instance.scratch.candidate_match;
  SLGElementStateTable& states = instance.scratch.candidate_states;
  SLGMatchClear(match);
  states.Clear();
  RETURN_IF_ERROR(AddBestName(instance, result.set, candidate.position, record, match, states));
  // On equal name scores the earlier candidate stays.
  if (result.match.HasRecord() && match.figures.name_score <= result.match.figures.name_score) {
    return 0;
  }

  instance.trace.Tell("\n[Address stored as best match to date]\n");
  match.position = candidate.position;
  match.figures.confidence = kHighConfidence;
  match.data = record;
  // The record must be in the match before this copy, because the rules that run next work on the
  // result.
  result.match = match;
  return SLGSuppressionScoring(instance, result, states);
}

}  // namespace matching

KXStatus SLGRedirectionSuppression(SLGInstance& instance) {
  if (instance.search.suppression.current.empty()) return 0;
  const KXStatus status = matching::Redirection(instance).Run();
  // Cleared even when Run has failed, so the flag does not outlast this step.
  instance.search.suppression.redirecting = false;
  return status;
}

void SLGResultEncodeRedirection(const SLGInstance& instance, protocol::ResultMessage& message) {
  const matching::SuppressionState& state = instance.search.suppression;
  // Both flags are independent: people gone abroad without a known address give foreign alone.
  message.redirected = !state.forwarding_address.objects.empty();
  message.foreign = state.foreign;
  message.forwarding_address = state.forwarding_address;
}
