/*
 * Matches the keys related to a candidate's record with the key tokens of the input and hands the
 * result to the match. The work goes through a scratch result in the instance, and the shared
 * table of element states is updated on the way. A score of zero means that no key is stored with
 * the match.
 */
#include "engine/verification/matching/scoring/choice/keys.h"

#include "engine/datafiles/search_instance.h"
#include "engine/verification/matching/core/data/record_queries.h"
#include "engine/verification/matching/scoring/position/token_mapping.h"
#include "kernel/error.h"

namespace matching {
namespace {

// All keys of the address are scored as one record, so there is no rival to the result.
KXStatus SLGScoreKeyFinderResult(SLGInstance& instance, const LL2Data& record, uint32_t position,
                                 SLGElementStateTable& states, SLGKeyResult& keys) {
  KXAllocating what("SLG: KeyFinder scoring map allocation");
  const Trace& trace = instance.trace;
  trace.Tell("\nScoring keyfinder result at position: %u\n\n", position);
  bool found = false;
  RETURN_IF_ERROR(
      instance.data.tree->GetRelatedData(record, datafiles::kRelatedKeys, &keys.record, &found));
  RETURN_IF_ERROR(MapKeyTokens(instance, states, keys));
  trace.Tell("KeyFinder Score= %u\n", keys.score);
  return 0;
}

}  // namespace
}  // namespace matching

KXStatus SLGPrepareKeyFinderResult(SLGInstance& instance, const LL2Data& record, uint32_t position,
                                   SLGMatch& match, SLGElementStateTable& states) {
  using namespace matching;
  if (record.FindObject(datafiles::kKey) == nullptr) return 0;
  SLGKeyResult& keys = instance.scratch.keys;
  // The scratch result is shared between candidates. For a suppressed record nothing is scored, so
  // without clearing it the score of an earlier candidate would pass the test below.
  keys.Clear();
  if (!SLGPositionHasFlags(record, position, datafiles::kLevelSuppressed)) {
    RETURN_IF_ERROR(SLGScoreKeyFinderResult(instance, record, position, states, keys));
  }
  // Reached both for keys that fit nothing and for a suppressed record. The states of the key
  // object are reset, so that rules see no trace of a match.
  if (keys.score == 0) {
    SetStatesOfObject(states, datafiles::kKey, {});
    return 0;
  }

  instance.trace.Tell("\n[Key stored as best match for this address]\n\n");
  match.key_data = keys.record;
  match.key_map = keys.map;
  return 0;
}
