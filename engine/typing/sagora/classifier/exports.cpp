// The library's door. It starts no kernel, reads no file and lets no exception out.
#include <algorithm>
#include <memory>

#include "engine/settings/settings.h"
#include "engine/typing/sagora/classifier/classify.h"
#include "engine/typing/sagora/classifier/word_tables.h"

namespace {

using classifier::Alternative;
using classifier::Element;

// The elements of all cuts lie in one block, which the first one points at.
Alternative* HandOver(const std::vector<classifier::Cut>& cuts) {
  size_t total = 0;
  for (const classifier::Cut& cut : cuts) total += cut.size();
  // Held by a unique_ptr until the end, so that it is freed if allocating the elements throws.
  auto alternatives = std::make_unique<Alternative[]>(cuts.size());
  Element* next = std::make_unique<Element[]>(total).release();
  for (size_t i = 0; i < cuts.size(); ++i) {
    const auto count = static_cast<uint16_t>(cuts[i].size());
    // The first alternative gets the start of the block, which FreeAddressElements relies on.
    alternatives[i] = {classifier::PrincipalType(cuts[i]), next, count, 0};
    // Groups count from 1 in each cut, and a suffix stays in the group before it: "12", "bis" and
    // "rue haute" get 1, 1 and 2.
    uint16_t group = 0;
    for (const classifier::Piece& piece : cuts[i]) {
      // "12 bis" is one item.
      group += piece.type != classifier::kPremiseSuffix;
      next->type = piece.type;
      piece.text.copy(next->text, sizeof next->text - 1);
      (next++)->group = group;
    }
  }
  return alternatives.release();
}

}  // namespace

int Initialise() { return 0; }

int StandardiseElements() { return 0; }

int SetResources(int list, char** texts, int count) try {
  if (texts == nullptr || count < 0) return 0;
  classifier::SetAddedWords(static_cast<classifier::Type>(list), {texts, texts + count});
  return 0;
} catch (const std::exception&) {
  return kOutOfMemory;
}

int SetWords(const char* data_set, const char* settings) try {
  if (data_set == nullptr || settings == nullptr) return 0;
  DDFCreateInstance create{.data = kernel::IniFromText(settings)};
  if (const KXStatus status = DDFDispatch(create); status != 0) return status;
  // The habits are replaced only after both dispatches succeed, so settings that fail leave the
  // earlier ones in force.
  DDFGetPrivateRecord<settings::Habits> own{create.instance.get()};
  if (const KXStatus status = DDFDispatch(own); status != 0) return status;
  classifier::SetHabits(data_set, std::move(own.record));
  return 0;
} catch (const std::exception&) {
  return kOutOfMemory;
}

// The results are cleared first, so null input, a line without cuts and an exception all leave a
// null pointer and a count of 0. Otherwise the caller owns the result and gives it back through
// FreeAddressElements.
int ClassifyElements(const char* input, const char* data_set, Alternative** alternatives,
                     int* count, int* flag) try {
  *alternatives = nullptr;
  *count = *flag = 0;
  if (input == nullptr || data_set == nullptr) return 0;
  const auto cuts = classifier::Classify(input, data_set);
  // HandOver needs at least one cut, since the elements can be reached for freeing only through
  // the first alternative.
  if (cuts.empty()) return 0;
  *alternatives = HandOver(cuts);
  *count = static_cast<int>(cuts.size());
  return 0;
} catch (const std::exception&) {
  return kOutOfMemory;
}

// Null is allowed. The count is not needed, as one block holds the elements of all alternatives;
// freeing those of a later alternative as well would be wrong.
void FreeAddressElements(Alternative* alternatives, int) {
  const std::unique_ptr<Alternative[]> owned(alternatives);
  if (owned != nullptr) std::unique_ptr<Element[]>(owned[0].elements).reset();
}
