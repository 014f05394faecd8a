// Tries to reach addresses of an installation by typedown, drawn at random, each by its postcode
// and by each of its places. Prints the share that is reached, and the lists seen at the first
// misses.
//
//   KXWSERVE=FOLDER typedown_reach GBR 2000
#include <iostream>
#include <random>

#include "bench/require.h"
#include "engine/catalogue/testing/typedown_operator.h"
#include "kernel/text/characters.h"

int main(int argc, char** argv) {
  using catalogue::TypedownOperator;
  const size_t wanted = argc == 3 ? static_cast<size_t>(std::max(kernel::ToLong(argv[2]), 0)) : 0;
  if (wanted == 0) {
    std::cerr << "Usage: typedown_reach MAP NUMBER\n";
    return 2;
  }
  catalogue::TypedownSession session;
  bench::RequireSuccess(session.Open(argv[1]));

  // Each address has the same chance to be among those that are left at the end.
  std::vector<LL2Data> drawn;
  std::mt19937_64 random;
  uint64_t seen = 0;
  bench::RequireSuccess(catalogue::ForEachAddress(*session.data, [&](LL2Data address) {
    const uint64_t place = random() % ++seen;
    if (drawn.size() < wanted) {
      drawn.push_back(std::move(address));
    } else if (place < wanted) {
      drawn[place] = std::move(address);
    }
  }));

  TypedownOperator person(session.instance.get());
  size_t attempts = 0, misses = 0;
  for (const LL2Data& address : drawn) {
    for (const std::string& beginning : TypedownOperator::Beginnings(address)) {
      ++attempts;
      if (person.Reaches(address, beginning) || ++misses > 5) continue;
      std::cout << kernel::ToUtf8(TypedownOperator::Describe(address) + "\n" + person.Log());
    }
  }
  std::cout << argv[1] << ": " << attempts - misses << " of " << attempts << " attempts at "
            << drawn.size() << " addresses reached theirs\n";
  return misses == 0 ? 0 : 1;
}
