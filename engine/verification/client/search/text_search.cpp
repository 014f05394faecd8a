/*
 * Holds the conversation with the matching engine. SearchText tokenises the text, SearchTokens
 * decides whether the engine is asked at all, and MakeMatches works from what they leave in
 * instance.search. Every request is written to instance.bytes and sent by Transact, while
 * SLCReturnBufferCallback gathers the replies in instance.search before the transaction ends. A
 * search that brings no block normally gets a placeholder that says why. The settings must have
 * been sent on the connection before a search or lookup.
 */
#include "engine/verification/client/search/text_search.h"

#include "engine/framework/base/messages.h"
#include "engine/transport/transport.h"
#include "engine/verification/client/protocol/lookup_message.h"
#include "engine/verification/client/protocol/trace_texts.h"
#include "engine/verification/client/search/countries/countries.h"
#include "engine/verification/client/search/request_tokens.h"
#include "engine/verification/client/search/results/building.h"
#include "kernel/error.h"
#include "kernel/logs/engine_log.h"
#include "kernel/logs/log.h"
#include "kernel/text/scanning.h"
#include "kernel/text/text.h"

namespace search_client {
namespace {

using protocol::SearchMode;

void TraceSearch(const SLCInstance& instance, std::string_view text, std::string_view more = {},
                 std::string_view end = {}) {
  if ((KXTraceFlags & kTraceSearches) == 0) return;
  KXELG_Log(instance.log, std::string(text).append(kernel::Printable(more)).append(end).c_str());
}

void StandIn(SearchState& search, MatchCode code) {
  search.placeholder.emplace();
  search.placeholder->code = code;
  search.placeholder->postcode_token_free = false;
}

// The engine stops at the first message that it gets, and then sends no result unless its own time
// is up too.
KXStatus AbortWhenLate(SLCInstance& instance, COMConnection& engine) {
  const uint32_t limit = instance.request.time_limit;
  // A limit of 0 means none. The time runs from the engine's start message, or from the sending
  // while that has not come.
  if (limit == 0 || KXTickCount() - instance.search.started <= limit) return 0;

  TraceSearch(instance, "\nOverall search timeout\n\n");
  // Set before the abort goes out, so that SearchTokens finds a placeholder afterwards and does
  // not put a plain one, without the timeout flag, in its place.
  StandIn(instance.search, MatchCode::kNoMatch);
  instance.search.placeholder->match_flags = MatchFlags::kTimedOut;
  ByteWriter abort;
  abort.Text(protocol::kAbortText);
  return COMDispatch(COMContinue{.connection = &engine, .bytes = abort.View()});
}

KXStatus SLCReturnBufferCallback(SLCInstance& instance, COMConnection& engine,
                                 const COMMessage& reply) {
  SearchState& search = instance.search;
  ByteReader bytes(reply.bytes);
  switch (reply.code) {
    case protocol::kResultPart:
    case protocol::kLastResultPart: {
      KXAllocating what("SLC: Unable to save return buffer");
      // The parts are joined in the order in which they arrive. has_block turns true only with the
      // last one, so a result that breaks off halfway does not count as a block.
      search.block.insert(search.block.end(), reply.bytes.begin(), reply.bytes.end());
      search.has_block = reply.code == protocol::kLastResultPart;
      return 0;
    }
    case protocol::kProgress:
      ++instance.reports;
      // The time limit is looked at only here, so it takes effect at the next progress message and
      // not at the moment it runs out.
      return AbortWhenLate(instance, engine);
    case protocol::kStart:
      // Starts the clock again, so that time spent waiting for the engine to begin does not count
      // against the limit.
      search.started = KXTickCount();
      return 0;
    case protocol::kLookupReply: {
      protocol::LookupReply lookup;
      RETURN_IF_ERROR(lookup.Read(bytes));
      // The first 0 ends the list: 3, 8, 0 gives 3 and 8. Without a 0 all positions are taken.
      search.looked_up.assign(lookup.positions.begin(), std::ranges::find(lookup.positions, 0u));
      return 0;
    }
    case protocol::kLogText: {
      const std::string text(bytes.Text());
      // A doubt comes as a log text with a fixed beginning. What follows it is kept whether or not
      // anything is traced; the log itself gets the text only when some trace flag is set.
      if (text.starts_with(protocol::kDoubtText)) {
        search.doubt = kernel::Trim(std::string_view(text).substr(protocol::kDoubtText.size()));
      }
      if (KXTraceFlags != 0) KXELG_Log(instance.log, text.c_str());
      return 0;
    }
    default:
      return 0;
  }
}

// Sends instance.bytes. The transport does not heed what a reply's callback returns, so the first
// failure is kept until the transaction has ended.
KXStatus Transact(SLCInstance& instance, uint32_t code) {
  KXStatus failure = 0;
  auto take_reply = [&](COMConnection& engine, const COMMessage& reply) {
    // After a failure the remaining replies still arrive but are passed over, so that they neither
    // change the search further nor hide the first cause.
    if (failure == 0) {
      failure = kernel::AtDoor([&] { return SLCReturnBufferCallback(instance, engine, reply); });
    }
    return 0;
  };
  // A failure of the transport itself goes first; one from the callback is reported only when the
  // transaction as such went well.
  RETURN_IF_ERROR(COMDispatch(COMTransact{.connection = instance.connection,
                                          .code = code,
                                          .bytes = instance.bytes.View(),
                                          .reply = take_reply}));
  return failure == 0 ? 0 : KXReportError(failure, "SLC: Error in client callback");
}

KXStatus AskEngine(SLCInstance& instance) {
  // Refused before anything is written or sent.
  if (instance.needs_supplement) {
    return KXReportError(framework::kEngineNotUsable,
                         "SLC: Required supplementary engine not loaded");
  }
  KXAllocating what("SLC: Couldn't extend send buffer");
  instance.bytes.Clear();
  instance.request.Write(instance.bytes, instance.agreement);
  // A first start for the time limit, in case progress is reported before the start message.
  instance.search.started = KXTickCount();
  const KXStatus status = Transact(instance, protocol::kSearch);
  return status < 0 ? KXReportError(status, "SLC: Problem at server") : status;
}

// Leaves a block or a placeholder in the state, or for an interactive search perhaps neither.
KXStatus SearchTokens(SLCInstance& instance, bool has_content) {
  const ClientSettings& settings = instance.settings;
  const bool is_searched = has_content && settings.search_mode != SearchMode::kNone;
  if (is_searched) {
    RETURN_IF_ERROR(SLCPrepareTokens(instance));
    // When there is nothing to encode the engine is not asked, yet the text counts as searched and
    // ends below as no match.
    if (SLCEncodeTokens(instance)) RETURN_IF_ERROR(AskEngine(instance));
  }
  SearchState& search = instance.search;
  // A timeout has left its own placeholder by now, which must stay.
  if (search.has_block || search.placeholder || settings.verification) return 0;

  if (!has_content) TraceSearch(instance, "<blank / trivial record>\n");
  // A text such as " , " is blank even when searching is switched off. "12 High Street" is not
  // searched in mode kNone, and no match when the engine brought no block.
  StandIn(search, is_searched   ? MatchCode::kNoMatch
                  : has_content ? MatchCode::kNotSearched
                                : MatchCode::kBlank);
  // Where boxes are lacking and the request has box types, the placeholder tells that the box was
  // refused, whichever code it has.
  if (StepsOf(settings.kind).lacks_boxes && instance.request.box_types != 0) {
    search.placeholder->element_flags = ElementFlags::Aug::kBoxRefused;
  }
  return 0;
}

}  // namespace

KXStatus SendSettings(SLCInstance& instance) {
  instance.bytes.Clear();
  instance.settings.Write(instance.bytes);
  return Transact(instance, protocol::kCreate);
}

KXStatus SearchText(SLCInstance& instance, std::string_view text, tokeniser::CountryName country) {
  const ClientSettings& settings = instance.settings;
  // Result parts are appended to the block, so bytes left from the last search would stand in
  // front of the new ones.
  instance.search = {};
  TraceSearch(instance, "\n\nSearching on: ", text, "\n\n");
  TOKTokenise tokenise{instance.tokeniser.get(), text, KeepsInputLines(settings),
                       (KXTraceFlags & kTraceTokens) != 0, country};
  RETURN_IF_ERROR(TOKDispatch(tokenise));
  instance.search.has_tokens = !instance.Tokens().empty();
  // Where the layout says what each line is, their order means nothing; nor does it where a firm is
  // known by its name.
  if (instance.Block().all_lines_in_layout || !instance.firms.empty()) {
    instance.request.masks.whole_address |=
        MatchFlags::kPremiseOutOfOrder | MatchFlags::kOutOfOrder;
  }

  // Whether there is content is judged by the typed text and not by its tokens, so punctuation
  // alone never reaches the engine.
  RETURN_IF_ERROR(SearchTokens(instance, kernel::HasAlnum(text)));
  return MakeMatches(instance);
}

KXStatus SLCSendLookup(SLCInstance& instance, const LL2Data& data) {
  // The postcode goes as two separate names, its elements 0 and 1. The reply has been taken by the
  // time Transact returns.
  const protocol::LookupMessage lookup = {
      std::string(datafiles::ElementName(data, {datafiles::kPostcode, 0, 0})),
      std::string(datafiles::ElementName(data, {datafiles::kPostcode, 1, 0}))};
  instance.bytes.Clear();
  lookup.Write(instance.bytes);
  return Transact(instance, protocol::kLookup);
}

}  // namespace search_client
