// Suppression sets list people who are not to be written to: they have died, have moved, or want no
// advertising. Such a set is an additional set whose candidates never compete with the address:
// each set has a best match of its own, and takes only one of the highest confidence.
//
// Whenever a set has a new best match its rules are asked. If one holds, the set's records for that
// person or house are fetched, and its test (set_tests.h) says whether it passes.
#pragma once

#include <string_view>
#include <vector>

#include "engine/verification/client/protocol/result_message.h"
#include "engine/verification/matching/core/types/instance.h"

// Opens the record files of the instance's sets, which close with its data. A set that the data map
// lacks has no records.
[[nodiscard]] KXStatus SLGSuppOpenServer(SLGInstance& instance);

// The result for which a candidate of that data set counts; null when there is none.
SLGSuppressionResult* SLGSuppFindSetResult(SLGInstance& instance, std::string_view data_set);

namespace matching {

// Whether a candidate of that data set may become the address that the search finds. Suppression
// data never do, also when the client has not asked for their set.
bool CountsAsAddress(const SLGInstance& instance, std::string_view data_set);

// Notes a new candidate for SLGSuppScoreListedPositions.
void ListForSuppression(SLGInstance& instance, uint32_t position);

}  // namespace matching

bool SLGSuppSetCoversPosition(const SLGInstance& instance, uint32_t position);

// Makes an address of the base data a candidate of each set that has people below it.
[[nodiscard]] KXStatus SLGSuppScoreLinkedSets(SLGInstance& instance, uint32_t position);
// The same for the addresses that were noted since the last call.
[[nodiscard]] KXStatus SLGSuppScoreListedPositions(SLGInstance& instance);

// Gives the verdict on the result's new match. The states are those of its scoring.
[[nodiscard]] KXStatus SLGSuppressionScoring(SLGInstance& instance, SLGSuppressionResult& result,
                                             const SLGElementStateTable& states);

[[nodiscard]] KXStatus SLGSuppEncodeResults(const SLGInstance& instance,
                                            const std::vector<SLGSuppressionResult>& results,
                                            std::vector<protocol::SuppressionResult>& sent);
