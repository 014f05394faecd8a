// The moves of a search, for the files that make them up and for restoring a search from a moniker.
// All need an engine and, unless they take a list, work on the instance's current one.
//
// Every move goes to the engine first. Once the framework has collected the engine's entries it is
// "handling" the search: it refines and steps on its own lists, at the client while it holds all
// matches and else by asking the server. Lists and step levels always move together.
#pragma once

#include <span>
#include <string_view>

#include "engine/framework/base/search_wire.h"
#include "engine/framework/instance.h"

namespace framework {

// Makes a list the current one for a scope.
class VisitingList {
 public:
  VisitingList(UFInstance& instance, UFPicklist& list)
      : instance_(instance), left_(std::exchange(instance.current, &list)) {}
  ~VisitingList() { instance_.current = left_; }
  VisitingList(const VisitingList&) = delete;
  VisitingList& operator=(const VisitingList&) = delete;

 private:
  UFInstance& instance_;
  UFPicklist* left_;
};

// What an additional set has at one member of a range is an address like any other.
inline bool IsRangeEntry(const LL2Data& address) {
  return UFFindObject(address, datafiles::kRange) != nullptr && !SpellsOutMember(address);
}

inline void ReleaseChildren(UFMatch& head) {
  head.children.Release();
  head.heads_group = false;
}

// Whether a status is no answer that the person could act on.
inline bool IsFailure(KXStatus status) { return status != 0 && KXStatusLevel(status) == 0; }

// --- searching.cpp

// Hands a text to the engine as a new search, whose flags become the instance's.
[[nodiscard]] KXStatus SearchByEngine(UFInstance& instance, const UFSearch& request);
// What UFRefine does.
[[nodiscard]] KXStatus Refine(UFInstance& instance, std::string_view text);
// Lets go of all lists and makes the empty base list the current one. Step levels stay.
void ReleaseLists(UFInstance& instance);
// Lets go of the crude list and all below it, so that the engine's list counts again.
void ReturnToEngine(UFInstance& instance);
// Nothing without an engine.
void EndSearch(UFInstance& instance);

// --- refining.cpp

// Refines the framework's own lists.
[[nodiscard]] KXStatus ufout_UFRefine(UFInstance& instance, std::string_view text);
// Whether the framework refines a list of typedown's, not one that it has fetched itself.
bool RefinesTypedownsList(const UFInstance& instance);
// Whether only typedown can tell what the list lacks.
bool TypedownHasMore(const UFInstance& instance, const UFPicklist& list);
// Gives an entry that is accepted as typed all that the steps to the current list have made known.
[[nodiscard]] KXStatus TakeAddressSteppedInto(UFInstance& instance, UFMatch& accepted);
// An empty refinement in place of the list's earlier one. It becomes the current list.
UFPicklist& BeginRefinement(UFInstance& instance, UFPicklist& list, std::string_view text);

// --- search_request.cpp

// Fills the current list, a new refinement, with what the server finds below its step.
// `under_step` is that of UFStepIn.
[[nodiscard]] KXStatus ufin_SendSearchToServer(UFInstance& instance, uint32_t under_step = 0);

// --- stepping.cpp

// What UFStepIn does.
[[nodiscard]] KXStatus ufout_StepIn(UFInstance& instance, int32_t index, uint32_t under_step = 0);
// Typedown has changed its mode: back to its first list, and into that entry again unless it is -1.
void GiveStepsBack(UFInstance& instance, int32_t entry);

// --- lists_below.cpp

// Fills the current list with the entries below positions, which stand for the address.
struct StepTarget {
  std::span<const uint32_t> positions = {};
  const LL2Data* address = nullptr;
  bool is_final = false;            // then the list is that of the positions themselves
  std::string_view plus_four = {};  // typed already: it chooses the member of ranges that have it
};
[[nodiscard]] KXStatus FetchList(UFInstance& instance, const StepTarget& target);
// Makes the child list of an entry of the list ready to be shown. The current list stays so.
[[nodiscard]] KXStatus OpenChildList(UFInstance& instance, UFPicklist& list, UFMatch& entry);

// --- server_results.cpp: these give entries neither order nor texts.

[[nodiscard]] KXStatus SearchAtServer(UFInstance& instance, const wire::Search& request);
[[nodiscard]] KXStatus ufin_GetDataFromServer(UFInstance& instance, wire::DataMode mode,
                                              std::span<const uint32_t> positions,
                                              bool without_limit);
// The whole address at a position. No list changes.
[[nodiscard]] KXStatus FetchAddressAt(UFInstance& instance, uint32_t position, LL2Data* address);
// One entry for each position, also where the ascending positions repeat.
[[nodiscard]] KXStatus FetchEntriesAt(UFInstance& instance, std::span<const uint32_t> positions);
// The one entry that the positions, and those of its parents, stand for; `instance.search.sSearch`
// is the text that was typed for it. Several that differ are grouped.
[[nodiscard]] KXStatus FetchEntryWithParents(UFInstance& instance,
                                             std::span<const uint32_t> positions,
                                             std::span<const uint32_t> parents);

// --- collection.cpp

// What a list has, as its result count tells it.
struct ListCount {
  uint32_t held = 0, total = 0;
  bool growing = false;
  KXStatus status = 0;
};
// Asks the engine for its counts, and takes its entries over when it says so.
[[nodiscard]] KXStatus BringResults(UFInstance& instance, ListCount* count);
// Takes the engine's entries over into the current list.
[[nodiscard]] KXStatus CollectResults(UFInstance& instance);
// What the lines of a new layout have no room for is unused input, so the entries that the engine
// formats ask for theirs again.
[[nodiscard]] KXStatus RenewDetails(UFInstance& instance);

// --- finishing.cpp

// Notes what the engine matched, and all that the address above the list says, as known already.
void CompleteMatchedElements(UFInstance& instance, const LL2Data* above);
// Scores are shown only in the first list of an engine that ranks its matches.
void ClearScoresBelowFirstList(UFInstance& instance);
// GroupNames, between two trace dumps.
void GroupNamesOfList(UFInstance& instance);
// Gives the entries, which lie below the address, their order and texts.
[[nodiscard]] KXStatus FinishList(UFInstance& instance, const LL2Data* above = nullptr);

// --- neighbours.cpp

// Makes one of neighbours that stand for the same address or would look the same; final addresses
// that look the same get longer texts instead.
[[nodiscard]] KXStatus MergeNeighbours(UFInstance& instance);
// Gives `kept` the other's positions, and leaves it only the texts that it shows or that both have.
void MergeEntry(const UFInstance& instance, UFMatch& kept, const UFMatch& other);

// --- search_status.cpp

// The counts and the status, for which an entry is added where the caller wants that.
ListCount CountWithStatus(UFInstance& instance);
// What typedown needs to come back to a special entry; empty for other engines.
std::vector<uint8_t> StateOfSpecialEntry(UFInstance& instance, std::string_view text, uint8_t flag);

// --- items.cpp

// What UFGetItem and UFResultText do.
[[nodiscard]] KXStatus ufout_FormatPicklistItem(UFInstance& instance, UFGetItem& request);
[[nodiscard]] KXStatus ResultText(UFInstance& instance, int32_t index, std::string* text);
// An entry of the current list or, for a negative index, the address stepped from, if any.
[[nodiscard]] KXStatus EntryAt(const UFInstance& instance, int32_t index, const UFMatch** entry);

// --- final_address.cpp

// Leaves `address` empty for an entry that is none.
[[nodiscard]] KXStatus AddressAt(UFInstance& instance, int32_t index, bool final,
                                 std::optional<UFAddress>* address);
[[nodiscard]] KXStatus FormatAddress(UFInstance& instance, UFFormatAddress& request);
// Puts a typed text that the data lack, if any, where the data set keeps such texts, and turns
// ranges into the member that is chosen in them.
[[nodiscard]] KXStatus SpellOut(const Selection& data, LL2Data& address,
                                std::string_view typed_text, bool without_numbers,
                                LL2DataRef* reference = nullptr);

}  // namespace framework
