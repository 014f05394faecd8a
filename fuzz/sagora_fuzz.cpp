// A typed line through the classifier and Sagora's search. The first byte chooses the data set.
#include <array>
#include <cstdlib>
#include <string>

#include "engine/transport/housekeeping/data_sets.h"
#include "engine/typing/sagora/classifier/classify.h"
#include "engine/typing/sagora/term_tables.h"
#include "kernel/lasting.h"
#include "kernel/program/start.h"

namespace {

// An engine for each of these sets is opened on first use and kept for later inputs. The
// classifier cuts the typed line in several ways, each cut becomes a list of terms, and all lists
// go into a single search. The search must succeed and keep to its match limit. The position of a
// name here is also the position of its engine in of_set.
constexpr std::array kSets = {"AUS", "AUG", "AUE", "NZL", "NZG", "FRX", "USA"};

// The constructor starts the kernel before it creates an engine, and aborts if either fails, so a
// search can rely on every place in of_set being filled.
struct Engines {
  Engines() {
    if (KXKernelStart("fuzz", "1", "", kStartIniOptional, nullptr, nullptr) != 0) std::abort();
    for (size_t i = 0; i < kSets.size(); ++i) {
      HKHDataSet set;
      set.name = set.file = kSets[i];
      set.directory = ZEL_SAMPLE_DATA;
      set.date_text = "15/03/2026";  // that of all sample sets: an index of another one is refused
      const HKDataMap_t map{.base = &set};
      TQECreateRequest create{&map};
      if (TQEDispatch(create) != 0) std::abort();
      of_set[i] = std::move(create.instance);
    }
  }
  std::array<tarquesh::OwnedInstance, kSets.size()> of_set;
};

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* bytes, size_t size) {
  if (size == 0) return 0;
  // A first byte of 9 gives 9 % 7 = 2, AUE, for classifier and engine alike.
  const size_t set = bytes[0] % kSets.size();
  std::vector<TQETermList> lists;
  for (const auto& cut : classifier::Classify(std::string(bytes + 1, bytes + size), kSets[set])) {
    sagora::Classification alternative;
    for (const classifier::Piece& piece : cut) {
      auto& element = alternative.elements.emplace_back();
      element.type = piece.type;
      // copy writes no terminator, so a longer piece is cut and the last byte of the array stays
      // as emplace_back left it.
      piece.text.copy(element.text, sizeof element.text - 1);
    }
    lists.push_back(ITMBuildTerms(kSets[set], alternative));
  }
  TQESearchRequest search{.instance = kernel::OfProcess<Engines>().of_set[set].get(),
                          .match_limit = 10,
                          .term_lists = lists};
  if (TQEDispatch(search) != 0 || search.results.size() > search.match_limit) std::abort();
  return 0;
}
