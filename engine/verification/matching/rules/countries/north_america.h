// What the rules of the United States and Canada share. Both note in a match's check flags which of
// its elements had to be corrected, and want a match confirmed for which that is too many.
#pragma once

#include <span>
#include <string_view>

#include "engine/verification/matching/core/types/instance.h"

namespace matching {

// Sets the flag when the record holds the element and the input for it is another text.
void FlagIfUnmatched(const SLGInstance& instance, const LL2Data& record, SLGMatch& match,
                     const DDFElementCode& element, uint32_t flag);
bool IsUnmatched(const SLGInstance& instance, const LL2Data& record, MapView map,
                 const DDFElementCode& element);

// The street, the route number and the city.
void CheckStreetAndCity(const SLGInstance& instance, const LL2Data& record, SLGMatch& match);

// Whether a word behind the street is one of the codes of states or provinces, which stand in one
// text with blanks between them.
bool IsRegionCodeTyped(const Tokens& tokens, std::string_view codes, std::string_view but = {});

// Lowers a whole, sure match that has at least so many of the bits, unless they are just those that
// are excepted.
bool SLGDowngradeByFlags(SLGMatch& match, uint32_t mask, int least, uint32_t excepted = 0);

// Only the best match has been checked against the input; its equals share what was found.
template <typename Lower>
void LowerEachMatch(SearchState& search, Lower lower) {
  constexpr uint32_t kOwnBits = 0xFF;
  search.ForEachMatch([&](SLGMatch& match) {
    if ((match.check_flags & ~kOwnBits) == 0)
      match.check_flags |= search.best.check_flags & ~kOwnBits;
    lower(match);
  });
}

// Sets a bit for each of so many levels of retained text that the record holds, from that bit on.
void NoteRetainedLevels(const LL2Data& record, uint16_t levels, uint32_t first_bit,
                        uint32_t& check_flags);

}  // namespace matching
