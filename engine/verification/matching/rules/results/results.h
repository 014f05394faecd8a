// What is done to the matches of a search once they are chosen, up to the message for the client.
#pragma once

#include "engine/verification/client/protocol/result_message.h"
#include "engine/verification/matching/core/types/instance.h"

[[nodiscard]] KXStatus SLGPostProcessByCountry(SLGInstance& instance);
// Only for interactive verification, and after the above.
[[nodiscard]] KXStatus SLGPostProcessResults(SLGInstance& instance);

// For callers who want addresses and no pick lists: a partial match gives way to every address
// below it, and a run of which no member was typed to each of its members. "High Street, Anytown"
// becomes the houses of that street. When there are more than the caller's maximum, no match is
// left at all.
[[nodiscard]] KXStatus SLGFlattenMatches(SLGInstance& instance);

// --- What the end of a search says about its matches as a whole.

// Makes place partials of the matches that hold nothing but places.
void SLGResultMarkPlaceOnly(SLGInstance& instance);
// Sets `search.result_status` and the word scores of the matches.
void SLGResultSetMatchStatus(SLGInstance& instance);
// The average score of the input's units, of which those that matched nothing count 0. For a
// partial match the input before the first mapped element is left out: it could not have matched.
void SLGResultWordScore(const SLGInstance& instance, SLGMatch& match);

// --- The input that a match did not take: what stands before the match and around the street, and
// whole tokens below it. For "Rear Gate, 12 Old High Street, Anytown, Kent" that is the token "Rear
// Gate", the word "Old", and "Kent" if the data have no counties. The client shows these, or puts
// what may belong to the premise on the address's lines.

// What was typed as a name and is nobody's at the address, in every country.
void SLGResultEncodeNameTokenText(const SLGInstance& instance, SLGMatch& match,
                                  std::vector<protocol::UnusedItem>& items);
// When addresses are enhanced, text beside an element joins that element of the match's record.
void SLGResultEncodeMatch(const SLGInstance& instance, SLGMatch& match,
                          std::vector<protocol::UnusedItem>& items);
// Puts the text before or behind the text of an element, or of the chosen member of its run.
void SLGResultSetElementText(LL2Data& record, const DDFElementCode& element, std::string_view text,
                             bool before);

// Appends the whole result block for the client.
[[nodiscard]] KXStatus SLGEncodeReply(SLGInstance& instance, ByteWriter& reply);
