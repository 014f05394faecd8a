// The input that a match did not take: its list, and how it gets into the lines of the address.
#pragma once

#include <span>

#include "engine/tokeniser/token_block.h"
#include "engine/verification/client/protocol/unused_flags.h"
#include "engine/verification/client/search/client_settings.h"
#include "engine/verification/client/search/match.h"

namespace search_client {

inline bool IsConsumed(const protocol::UnusedItem& item) {
  return (item.flags & UnusedFlags::kConsumed) != 0;
}
inline void Consume(protocol::UnusedItem& item) {
  item.flags = static_cast<uint16_t>((item.flags & ~UnusedFlags::kOpen) | UnusedFlags::kConsumed);
}

// What the tokeniser has split and the engine has not taken becomes one text again.
void SLCJoinUnusedComponents(const TOKTokenBlock& block, SLCMatch& match);

// Lists the B of a 12B whose 12 was found, and doubts the match for it.
void SLCAddUnusedPremiseSuffixes(const protocol::FlagMasks& masks, SLCMatch& match);

// Lists the tokens that the client has kept out of the search, such as an Australian lot number or
// a box that has none, unless the address has them.
void AddSetAsideTokens(const TOKTokenBlock& block, std::span<const protocol::Token> sent,
                       SLCMatch& match);

// Lists a name that was typed though the address is to have another, wherever it stood.
void ListTypedName(const TOKTokenBlock& block, std::string_view name, SLCMatch& match);

// "AB1 12 2CD" may have been searched for as the postcode "12 2CD". When all words of the address's
// own postcode stand in the input, lists what else was taken for one.
void ListWordsAmidPostcode(const TOKTokenBlock& block, SLCMatch& match);

// Of the texts that the match did not take, lists those again that have joined the address since,
// when the layout has no line or no room for them.
void ListWhatIsNotShown(const TOKTokenBlock& block, std::span<const protocol::UnusedItem> typed,
                        SLCMatch& match);

// Leaves the input that stands nowhere in the address. A match with such input is not sure; only
// names that the data do not know cost nothing.
void SLCDropUsedComponents(const protocol::FlagMasks& masks, SLCMatch& match);

// Where the search mode asks for it, writes the unused input in front of the address: on a line of
// its own if the lines can move down, otherwise before the text of the first line, whose own text
// moves on if need be. Unless all of it fits, the lines stay as they were.
void SLCRetainUnusedInput(const ClientSettings& settings, const FMTLayoutSpec& layout,
                          const TOKTokenBlock& block, SLCMatch& match);

}  // namespace search_client
