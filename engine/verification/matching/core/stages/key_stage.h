// The key finder's part in a search. Before the stages, a telephone number leads to addresses that
// become candidates; they are judged by the address that was typed, so a number alone finds no
// match. After the stages the reply learns what is known of the number.
//
// All of this does nothing for a data map without key-finder sets.
#pragma once

#include "engine/framework/server/cache_choice.h"
#include "engine/verification/client/protocol/result_message.h"
#include "engine/verification/matching/core/types/instance.h"

// What `chosen` names is read in advance; `sizes` receives what there is to choose from. Either may
// be null.
[[nodiscard]] KXStatus SLGOpenKeyFinder(SLGInstance& instance,
                                        const framework::CacheDescription* chosen,
                                        framework::CacheDescription* sizes);

namespace matching {

enum class KeyLists {
  kWithAddresses,
  kAll,  // also those that only say whether they have a key, such as of people who want no calls
};

}  // namespace matching

// Forgets earlier results and looks each key token up.
[[nodiscard]] KXStatus SLGKeyFinderSearch(SLGInstance& instance, matching::KeyLists lists);
[[nodiscard]] KXStatus SLGScoreKeyFinderMatches(SLGInstance& instance);

// The reply's entry for a suppression set that is such a list.
[[nodiscard]] KXStatus SLGAppendKeyFinderSetData(const SLGInstance& instance,
                                                 const SLGSuppressionSet& set,
                                                 protocol::SuppressionResult& sent);
// What the keys have found at the best match.
[[nodiscard]] KXStatus SLGEncodeKeyFinderResults(const SLGInstance& instance,
                                                 std::vector<protocol::KeyResult>& sent);
