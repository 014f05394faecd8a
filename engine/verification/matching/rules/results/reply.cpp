/*
 * Builds the result message from the finished search and writes it as one block. SLGEncodeReply
 * passes each match to AddToReply, which lists the unused input and then copies the match's
 * figures and record, and afterwards adds suppression results, redirection and keys. The order
 * within a match matters, because listing unused input can change its record, flags and score.
 * Nothing is written to `reply` until every part has been encoded, so an early return leaves it
 * untouched.
 */
#include "engine/verification/matching/rules/results/results.h"

#include <algorithm>

#include "engine/verification/client/protocol/match_flags.h"
#include "engine/verification/client/protocol/result_flags.h"
#include "engine/verification/matching/core/driver/known_firms.h"
#include "engine/verification/matching/core/driver/other_firm.h"
#include "engine/verification/matching/core/stages/key_stage.h"
#include "engine/verification/matching/core/types/hooks.h"
#include "engine/verification/matching/rules/suppression/redirection.h"
#include "engine/verification/matching/rules/suppression/sets.h"
#include "engine/verification/matching/scoring/choice/names.h"
#include "kernel/error.h"

namespace matching {
namespace {

bool ListsUnusedInput(const SLGInstance& instance) {
  return !instance.options.AreCertifiedElsewhere() &&
         instance.request.search_mode != SearchMode::kFromPostcode;
}

// A token that looked like a postcode may have matched as something else.
bool IsPostcodeTokenFree(const SLGInstance& instance, MapView map) {
  // False as soon as one token marked as a postcode is mapped to, say, a premise. A match with an
  // empty map gives true.
  return std::ranges::none_of(map, [&](const SLGMapEntry& entry) {
    return entry.element.object != datafiles::kPostcode &&
           instance.request.tokens[entry.token].postcode != PostcodeMark::kNone;
  });
}

void SLGResultEncodeMapEntries(const SLGMatch& match, protocol::Match& sent) {
  // Letters of house numbers travel in this list of their own; SLGResultEncodeTokenText leaves
  // them out of the unused items.
  sent.letters = match.letters;
}

void SLGResultEncodeMatchHeader(const SLGInstance& instance, const SLGMatch& match,
                                protocol::Match& sent) {
  sent.result_flags = match.result_flags;
  sent.confidence = match.figures.confidence;
  // The timeout belongs to the search as a whole, so each match sent carries the flag. The match
  // itself is not changed.
  sent.match_flags = match.match_flags | (instance.search.timed_out ? MatchFlags::kTimedOut : 0);
  sent.element_flags = match.element_flags;
  sent.detail_flags = match.detail_flags;
  sent.check_flags = match.check_flags;
  sent.word_score = match.word_score;
  sent.needs_no_street = match.frx.needs_no_street;
  sent.data = match.data;
  sent.key_data = match.key_data;
  if (match.HasRecord()) sent.supplements = match.supplements;
}

void AddToReply(SLGInstance& instance, SLGMatch& match, protocol::ResultMessage& message) {
  protocol::Match& sent = message.matches.emplace_back();
  // In verification the score is taken as the earlier steps left it. The listing below may still
  // raise it by taking unused units out of the count, so a fresh computation after that would undo
  // the change.
  if (!instance.options.verification) SLGResultWordScore(instance, match);
  sent.postcode_token_free = IsPostcodeTokenFree(instance, match.map);
  // These come before the record, into which they may put some of the input.
  KeepNameAsTyped(instance, match);
  if (ListsUnusedInput(instance)) {
    SLGResultEncodeNameTokenText(instance, match, sent.unused);
    // The country may list the address input in its own way and says so by returning true;
    // otherwise the general listing runs. Unused names are listed in both cases, and known firms
    // are marked last, when the list is complete.
    if (!RulesOfCountry(instance.options.kind).ListUnusedInput(instance, match, sent.unused))
      SLGResultEncodeMatch(instance, match, sent.unused);
    MarkKnownFirms(instance, sent.unused);
  }
  SLGResultEncodeMapEntries(match, sent);
  // Copied only now, so that the client gets the record, check flags and score as the listing
  // above has left them.
  SLGResultEncodeMatchHeader(instance, match, sent);
  // The client may look for one of that name.
  if (!instance.request.name_tokens.empty() && LeavesFirmsOut(instance, match.data)) {
    // Set in the message only, after the header has been copied, because the header would
    // overwrite it.
    sent.result_flags |= ResultFlags::kHasFirms;
  }
}

}  // namespace
}  // namespace matching

KXStatus SLGEncodeReply(SLGInstance& instance, ByteWriter& reply) {
  KXAllocating what("Failed to extend data block");
  matching::SearchState& search = instance.search;
  protocol::ResultMessage message;
  message.status = static_cast<protocol::ResultStatus>(search.result_status);
  message.maximum_reached = search.most_matches_reached;
  message.flattened = search.flattened;
  search.ForEachMatch([&](SLGMatch& match) { matching::AddToReply(instance, match, message); });

  RETURN_IF_ERROR(SLGSuppEncodeResults(instance, search.suppression.current, message.suppression));
  SLGResultEncodeRedirection(instance, message);
  RETURN_IF_ERROR(SLGSuppEncodeResults(instance, search.suppression.redirected,
                                       message.redirected_suppression));
  RETURN_IF_ERROR(SLGEncodeKeyFinderResults(instance, message.keys));
  message.Write(reply, instance.options.AgreementFor(instance.options.kind));
  return 0;
}
