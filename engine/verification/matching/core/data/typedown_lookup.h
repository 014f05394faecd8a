// The two ways in which the engine turns a text into positions without scoring: a look-up in the
// typedown index, and a scan below a position.
#pragma once

#include <span>
#include <string_view>
#include <vector>

#include "engine/indexes/typedown/typedown_index.h"

struct SLGInstance;

// Opens the index of the instance's data.
[[nodiscard]] KXStatus SLGTypedownOpen(SLGInstance& instance);

// The places and postcodes that begin with the text; only those that equal it when there are too
// many. The entries are valid until the instance's next look-up.
[[nodiscard]] KXStatus SLGTypedownIndexSearch(SLGInstance& instance, std::string_view text,
                                              std::span<const TIXStageResult>* entries);

// Sets the positions to the first `most` below the start whose postcode holds the text. That is
// the +4 code of the United States, which must not be taken for a house with the same number.
[[nodiscard]] KXStatus SLGScoreCollectScanPositions(SLGInstance& instance, std::string_view text,
                                                    uint32_t start, size_t most,
                                                    std::vector<uint32_t>& positions);

// The chain of positions, from the top and with a closing 0, of the node that a client means by a
// place or postcode and a postcode below it. The chain is empty when they mean none.
[[nodiscard]] KXStatus SLGLookupFindPositions(SLGInstance& instance, std::string_view place,
                                              std::string_view below, std::vector<uint32_t>& chain);
