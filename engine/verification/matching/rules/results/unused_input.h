// Lists the input that a match did not take: what stands before the match and around the street,
// and whole tokens below it. For "Rear Gate, 12 Old High Street, Anytown, Kent" that is the token
// "Rear Gate", the word "Old", and "Kent" if the data have no counties. The client shows these, or
// puts what may belong to the premise on the address's lines.
#pragma once

#include <string_view>
#include <vector>

#include "engine/verification/client/protocol/result_message.h"
#include "engine/verification/matching/core/types/instance.h"

// What was typed as a name and is nobody's at the address, in every country.
void SLGResultEncodeNameTokenText(const SLGInstance& instance, SLGMatch& match,
                                  std::vector<protocol::UnusedItem>& items);

// When addresses are enhanced, text beside an element joins that element of the match's record.
void SLGResultEncodeMatch(const SLGInstance& instance, SLGMatch& match,
                          std::vector<protocol::UnusedItem>& items);

// Puts the text before or behind the text of an element, or of the chosen member of its run.
void SLGResultSetElementText(LL2Data& record, const DDFElementCode& element, std::string_view text,
                             bool before);
