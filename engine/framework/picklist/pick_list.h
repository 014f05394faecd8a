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

// How much a list holds of what was found for it.
enum class Extent : uint8_t {
  kUnknown,  // nobody has looked yet
  kCounted,  // too much to be listed: only the number of matches is known
  kPart,     // the server has more or, for typedown's list, typedown has
  kWhole,
};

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

  // Whoever has filled the list says how much of its matches that was. A whole list holds them all;
  // of one that was only counted it holds none. Grouping and merging keep the extent as it is.
  void Filled(framework::Extent extent);
  framework::Extent extent() const { return extent_; }

  bool is_frameworks = false;  // fetched by it below a place, so that typedown knows no such list
  bool bShowAll = false;       // asked for with "*": as much as can be shown at all
  std::vector<DDFElementCode> ptMatchedElem;  // known already: neither shown nor matched again
  UFMatch* ptStepFrom = nullptr;
  uint32_t dwStepFromOffset = 0;
  framework::Entries entries;
  UFPicklist* ptParent = nullptr;
  UFPicklist* ptCrude = nullptr;
  std::unique_ptr<UFPicklist> ptRefine;

 private:
  framework::Extent extent_ = framework::Extent::kUnknown;
};

// What an entry says. A copy takes it over as it is.
struct UFMatchFacts {
  bool Is(uint32_t any_of) const { return (dwFlags & any_of) != 0; }
  uint32_t KeyPosition() const { return pdwDataObject.empty() ? 0 : pdwDataObject.front(); }
  // Appends those that the entry lacks.
  void AddPositions(std::span<const uint32_t> positions);

  uint32_t dwFlags = 0;
  uint32_t value = 0;                   // the engine's own; travels in monikers as one byte
  uint32_t engine_index = 0;            // of the entry in the engine's list
  std::string sPicklist;                // the line shown; empty: not formatted yet
  std::vector<uint32_t> pdwDataObject;  // positions in the data, the key position first
  std::string sExtraText;               // input that is kept for the entry
  uint16_t wScore = 0, wUnadjustedScore = 0;
  bool bAllowRangeSuffix = false;
  KXStatus list_status = 0;    // of the entry that tells it: the status of its list
  bool nothing_below = false;  // the server has said so: it need not be asked
  bool typed_whole = false;    // the text of its list names it, and is not only its beginning
  std::shared_ptr<const KXFAddr> pvFormattedAddress;
  std::vector<UFUnusedInput> unused_input;
  std::vector<UFMatchInformation> match_information;
  std::vector<uint8_t> state;  // what typedown needs to come back to the entry
  std::string sMergedPostcodeExactMatch;
};

struct UFMatch : UFMatchFacts {
  std::unique_ptr<LL2Data> ptData;  // none for information entries
  UFPicklist children;
  bool heads_group = false;      // its children are matches of its own list, gathered below it
  UFPicklist* ptHead = nullptr;  // the list that holds it
  std::unique_ptr<UFMatch> duplicate;  // an entry that was merged into this one
};

namespace framework {

// --- The graph

const UFPicklist& CrudestList(const UFPicklist& list);
// The list of which a text has made this one. Null where a step did, also one that shows all of the
// cruder list.
inline UFPicklist* RefinedFrom(const UFPicklist& list) {
  UFPicklist* cruder = list.ptCrude;
  return cruder != nullptr && cruder->ptStepFrom == list.ptStepFrom ? cruder : nullptr;
}
// The list from which a text is refined: what a step has shown, before anything was typed. A finer
// one would not do: "a" has chosen the member A of a range in which "apt c" means another, and
// among the answers to "8" is Flat 8 of number 83, but not the house.
UFPicklist& ListToRefineFrom(UFPicklist& list);
// The entry that was stepped into last, passing over those that are no address; null for none.
const UFMatch* NearestStepFrom(const UFPicklist& list);
const LL2Data* NearestStepFromAddress(const UFPicklist& list);
// Whether the list is the base list, refined from it, or reached from it only by "show all".
bool IsPartOfBaseSearch(const UFPicklist& list, const UFPicklist& base);

// --- What a list holds

// Whether the entry stands for an address, or for what several have in common.
inline bool IsAddressEntry(const UFMatch& held) {
  return !held.Is(entry::kSpecial) && held.ptData != nullptr;
}
// Entries held that stand for matches: all but those that only inform or offer PO Box types.
uint32_t HeldAddresses(const UFPicklist& list);
// Whether an entry has an object of the types, or a range that stands for one.
bool ListHoldsObjects(const UFPicklist& list, ObjectMask types);
// Whether the first second-level postcode of the list is a delivery point.
bool PostcodeLevelMark(const UFPicklist& list);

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
// Puts an entry below another, which heads its group. It is formatted anew, without what its head
// says.
UFMatch& Adopt(UFMatch& head, std::unique_ptr<UFMatch> child);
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
