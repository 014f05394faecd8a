// Pick lists and their entries.
//
// The lists of a search form a graph. Stepping into an entry leads to its child list, whose
// `ptParent` and `ptStepFrom` lead back. Typing leads to a list's refinement `ptRefine`, whose
// `ptCrude` leads back. Lists and entries never move in memory, so the plain pointers hold until
// their target is released.
#pragma once

#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "engine/format/formatted_address.h"
#include "engine/framework/base/address_questions.h"
#include "engine/framework/base/entry_details.h"
#include "engine/framework/base/flags.h"

struct UFMatch;

namespace framework {

inline constexpr size_t kLongestEntryText = 159;
using Entries = std::vector<std::unique_ptr<UFMatch>>;

}  // namespace framework

struct UFPicklist {
  UFPicklist();
  ~UFPicklist();
  UFPicklist(const UFPicklist&) = delete;
  UFPicklist& operator=(const UFPicklist&) = delete;

  // Entries held, special ones included.
  uint32_t dwExactMatches() const { return static_cast<uint32_t>(entries.size()); }
  // Appends an entry, or a new and empty one, and makes this list its head. `dwMatches` stays.
  UFMatch& Add(std::unique_ptr<UFMatch> entry = nullptr);
  // Lets go of the refinement, the entries and the matched elements, and clears counts and marks.
  // The search text and the ways back stay.
  void Release();

  std::string sSearch;      // the text that made the list
  std::string sRangeMatch;  // the member of a range that was matched on the way here
  uint32_t dwMatches = 0;   // found, held or not
  bool bDataAtClient = false;
  bool bMoreAtServer = false;
  bool all_fetched = false;
  bool bShowAll = false;
  bool bFakedStepIn = false;                  // stands for a step that the server did not make
  std::vector<DDFElementCode> ptMatchedElem;  // known already: neither shown nor matched again
  UFMatch* ptStepFrom = nullptr;
  uint32_t dwStepFromOffset = 0;
  framework::Entries entries;
  UFPicklist* ptParent = nullptr;
  UFPicklist* ptCrude = nullptr;
  std::unique_ptr<UFPicklist> ptRefine;
};

struct UFMatch {
  bool Is(uint32_t any_of) const { return (dwFlags & any_of) != 0; }
  uint32_t KeyPosition() const { return pdwDataObject.empty() ? 0 : pdwDataObject.front(); }
  // Appends those that the entry lacks.
  void AddPositions(std::span<const uint32_t> positions);

  uint32_t dwFlags = 0;
  uint32_t value = 0;                   // the engine's own; travels in monikers as one byte
  uint32_t engine_index = 0;            // of the entry in the engine's list
  std::string sPicklist;                // the line shown; empty: not formatted yet
  std::vector<uint32_t> pdwDataObject;  // positions in the data, the key position first
  std::unique_ptr<LL2Data> ptData;      // none for information entries
  std::string sExtraText;               // input that is kept for the entry
  uint16_t wScore = 0, wUnadjustedScore = 0;
  bool bAllowRangeSuffix = false;
  bool nothing_below = false;  // the server has said so: it need not be asked
  UFPicklist children;
  bool heads_group = false;      // its children are matches of its own list, gathered below it
  UFPicklist* ptHead = nullptr;  // the list that holds it
  std::unique_ptr<UFMatch> duplicate;  // an entry that was merged into this one
  std::shared_ptr<const KXFAddr> pvFormattedAddress;
  std::vector<UFUnusedInput> unused_input;
  std::vector<UFMatchInformation> match_information;
  std::vector<uint8_t> state;  // what typedown needs to come back to the entry
  std::string sMergedPostcodeExactMatch;
};

namespace framework {

// --- The graph

const UFPicklist& CrudestList(const UFPicklist& list);
// The list from which a text is refined. Of the chain of cruder lists, which ends at one that a
// faked step made, it is the crudest that holds all addresses for the text; else the last. A finer
// one would not do: "a" has chosen the member A of a range in which "apt c" means another.
UFPicklist& ListToRefineFrom(UFPicklist& list, std::string_view text);
// The entry that was stepped into last, passing over those that are no address; null for none.
const UFMatch* NearestStepFrom(const UFPicklist& list);
const LL2Data* NearestStepFromAddress(const UFPicklist& list);
// Whether the list is the base list, refined from it, or reached from it only by "show all".
bool IsPartOfBaseSearch(const UFPicklist& list, const UFPicklist& base);

// --- What a list holds

// Entries held that stand for matches: all but those that only inform or offer PO Box types.
uint32_t HeldAddresses(const UFPicklist& list);
inline bool HoldsAllMatches(const UFPicklist& list) {
  return HeldAddresses(list) >= list.dwMatches;
}
// Whether an entry has an object of the types, or a range that stands for one.
bool ListHoldsObjects(const UFPicklist& list, ObjectMask types);
// Whether the first second-level postcode of the list is a delivery point.
bool PostcodeLevelMark(const UFPicklist& list);

bool HasMatchedElement(std::span<const DDFElementCode> elements, const DDFElementCode& element);
// Unless it is there already.
void AddMatchedElement(UFPicklist& list, const DDFElementCode& element);

// Takes the entries out for which the test holds, in their order. `dwMatches` stays.
template <typename Test>
Entries TakeEntries(UFPicklist& list, Test test) {
  Entries taken;
  for (std::unique_ptr<UFMatch>& entry : list.entries) {
    if (entry != nullptr && test(*entry)) taken.push_back(std::move(entry));
  }
  std::erase(list.entries, nullptr);
  return taken;
}
// Lets the matches found rise or fall as the entries did since the list held that many.
void RecountMatches(UFPicklist& list, size_t held_before);

// --- Copies

enum class Children { kLeave, kCopy };
// The copy has no head until it is added to a list.
std::unique_ptr<UFMatch> CopyEntry(const UFMatch& source, Children children = Children::kLeave);
// Replaces the target's entries, counts, marks and matched elements. Its ways back stay.
void CopyPicklist(UFPicklist& target, const UFPicklist& source);
// Keeps a copy of the source, without placeholder and chosen members, as the entry's duplicate.
void KeepMergedDuplicate(UFMatch& entry, const UFMatch& source);

// After a change of its address: the entry is formatted anew.
inline void ForgetText(UFMatch& entry) {
  entry.sPicklist.clear();
  entry.pvFormattedAddress.reset();
}
// What was typed for an entry and is not in the data. An unknown premise takes the text of its
// list, unless that is a flattened one, whose text is a whole address.
std::string_view TypedTextOf(const UFMatch& entry, bool flattened);
// For an entry that is accepted as typed: the text takes the place of a range in which no member is
// chosen. A chosen one stays, as the house in which the text names something.
void ForgetOpenRange(UFMatch& entry);
void ClearScores(UFPicklist& list);

}  // namespace framework
