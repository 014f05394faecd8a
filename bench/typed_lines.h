// Lines as people type them, made from the addresses and queries of a real set.
#pragma once

#include <string_view>
#include <vector>

#include "bench/real_sets.h"

namespace bench {

// By kind: `without-commas` and `half-typed` are the set's own queries, written so; `units`,
// `letters` and `ranges` are some addresses with their number in each way that people write it;
// `no-such-number` has streets with a number that they lack; `each-street` is one address of every
// street as it is printed.
std::vector<Query> MadeQueries(const RealSet& set, std::string_view set_name);

}  // namespace bench
