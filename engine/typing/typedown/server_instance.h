// What the typedown server keeps for a connection, and the parts of its work. Only the server's own
// files include this.
#pragma once

#include <chrono>
#include <memory>
#include <string>
#include <vector>

#include "engine/datafiles/scans/scan.h"
#include "engine/framework/base/flags.h"
#include "engine/framework/server/abbreviated_words.h"
#include "engine/framework/server/mapping_data.h"
#include "engine/settings/records/brenvik_record.h"
#include "engine/typing/typedown/typedown_wire.h"

struct TIGInstance {
  TIGInitRequest settings;
  std::shared_ptr<UFMappingData> mapping;
  LL2Search* data = nullptr;                        // the mapping's
  std::shared_ptr<const DDFBrenvikRecord> filters;  // rewrite what people shorten
  std::shared_ptr<const settings::Habits> habits;
  framework::AbbreviatedWords abbreviations;
  typedown::OwnedIndex index;
  TIXFeatureBits features = 0;
  // The index's own list of the last places found, in the order in which they were sent.
  std::vector<TIXStageResult>* places = nullptr;

  bool IsUsa() const { return settings.data_set == "USA"; }
  bool ScansForBoxes() const { return (features & typedown::kBoxesAreScanned) != 0; }
};

namespace typedown {

using framework::entry::kAddressLeaf;
using framework::entry::kBottom;

// Tells the client that a search is still running, and learns whether it is to stop: then its
// functions give -8408.
class Progress {
 public:
  Progress(COMConnection& client, std::chrono::milliseconds interval)
      : client_(client), interval_(interval) {}

  [[nodiscard]] KXStatus Check();
  // The same for every fiftieth entry of a list.
  [[nodiscard]] KXStatus CheckAtEntry(size_t entry) { return entry % 50 == 49 ? Check() : 0; }
  LL2Progress ForScans();

 private:
  COMConnection& client_;
  const std::chrono::milliseconds interval_;
  std::chrono::steady_clock::time_point last_message_ = std::chrono::steady_clock::now();
  uint32_t scan_calls_ = 0;
};

// One request at work.
struct Task {
  TIGInstance& instance;
  const TIGSearchRequest& request;
  Progress& progress;
  TIGReply& reply;
  // Where a step looks for its text.
  enum class Scope : uint8_t { kBeginningsOfNames, kWithinNames, kWholePlace } scope = {};
  std::span<const std::string> spellings = {};  // other ones of the text, for the whole place
  // Whether a street is called what the text has behind a number: then the ct of "12 oak ct" says
  // what is meant, and is no word that has only been begun.
  bool names_street = false;

  TIXConstraint Constraint() const {
    return {request.constraint, instance.mapping->view.base->name};
  }
  // Calls found(hit) for what fits the text below a node and, without a text or elements, for each
  // address there.
  [[nodiscard]] KXStatus Scan(uint32_t start, const LL2ScanCallback& found,
                              std::string_view text = {},
                              std::span<const DDFElementCode> elements = {}) const;
};

// --- The first stage: place_list.cpp, place_texts.cpp, plus_four.cpp.

[[nodiscard]] KXStatus TIGSearch(Task& task);
[[nodiscard]] KXStatus TIGMonikerItems(TIGInstance& instance, PlaceState& state, TIGReply& reply);

// Reads the record of a node. A client may name the root, which has none: that is an error.
[[nodiscard]] KXStatus ReadNode(TIGInstance& instance, uint32_t position, LL2Data& data);

// Whether a result is a postcode. There a number or a flat is enough to find an address.
bool IsPostcode(const TIGInstance& instance, const TIXStageResult& result);

// Whether the text is made of names of the places and postcodes that the record has: "Anytown NY".
// The last one may still be being typed, unless it is `finished`.
bool NamesPlacesOf(LL2Data& data, std::string_view text, uint16_t language, bool finished = false);
// Takes off the ends of a text what says where the place lies that was stepped into: in Anytown,
// "12 High Street, Anytown, AB1 2CD" is 12 High Street. The last name there may still be being
// typed, if that is wanted: the s of "3 Station Road s" begins Sampleton as well as South.
[[nodiscard]] KXStatus CutPlaces(Task& task, const TIXStageResult& place, bool may_be_begun,
                                 std::string_view& text);
// Takes the whole names of such places out of the text, wherever they stand in it.
[[nodiscard]] KXStatus TakeOutPlaces(Task& task, const TIXStageResult& place, std::string& text,
                                     std::string& places);
// The places and postcodes within a place that begin with a text; with the limit 0 only those of
// that very name. None when the country has more than the limit, which `are_too_many` tells.
[[nodiscard]] KXStatus FindPlacesWithin(Task& task, const TIXStageResult& place,
                                        std::string_view text, uint32_t limit,
                                        std::vector<TIXStageResult>* found,
                                        bool* are_too_many = nullptr);
// Leaves out the entries that lie elsewhere, unless all do.
void KeepEntriesIn(const TIGInstance& instance, std::string_view places, TIGReply& reply);

// Cuts "12395-1003" to its ZIP Code and returns the rest; none for any other text.
std::optional<std::string_view> SplitPlusFour(std::string_view& text);
// A +4 code or run of them as an entry, with the member that was typed.
[[nodiscard]] KXStatus MakePlusFourResult(TIGInstance& instance, uint32_t position,
                                          const std::string& member, TIXStageResult& result);
// Replaces the ZIP Codes that were found by their +4 codes that fit. Sets the reply's total.
[[nodiscard]] KXStatus FindPlusFours(Task& task, std::string_view plus_four,
                                     std::vector<TIXStageResult>& results);
// Chooses the member of a run that has this +4 code.
void ChoosePlusFour(LL2Data& data, std::string_view plus_four);

// --- The second stage: step_ways.cpp, step_list.cpp, number_steps.cpp, place_scan.cpp.

// The total of a text that has found nothing yet, so that it is not taken for a miss.
inline constexpr uint32_t kTotalOfUnfinishedText = 9999;

// An entry of a step before its record is read.
struct StepMatch {
  TIXReturnMatch found;
  uint32_t member = datafiles::kNoMember;  // of the run at its position
  uint16_t weight = 0;
  bool is_ready = false;  // its flags need nothing more, and its record stays whole
};

struct Step {
  TIXStepRequest request;  // as the index has answered it
  std::vector<StepMatch> matches = {};
  std::string text = {};    // typed, or made of that for a search for boxes
  std::string street = {};  // the part of it that names the street
  // Of the boxes that are meant, in the order of the data set's types; none: any.
  std::optional<size_t> box_type = {};

  uint32_t Kind() const { return request.step_flags & kKindMask; }
};

[[nodiscard]] KXStatus TIGConstrainedSearch(Task& task);

// The place that is searched, or null. The client names it by its number in a list that the server
// may have replaced since, as after a step out of "show all"; its positions say which one is meant.
const TIXStageResult* PlaceOf(const Task& task);
// Makes the reply of what fits the text as it stands, where the task looks for it.
[[nodiscard]] KXStatus SearchWithin(Task& task);

// A step of the index, and where the task looks within names also that.
[[nodiscard]] KXStatus FindNames(const Task& task, TIXStepRequest& step);

// Adds the houses, rural boxes and PO boxes that the text names with their numbers.
[[nodiscard]] KXStatus RetryWithNumbers(Task& task, Step& step);
// Makes the matches and the total of a step into boxes that the index only counts.
[[nodiscard]] KXStatus ScanForBoxes(Task& task, Step& step);

// Adds whatever in the place has all of the text.
[[nodiscard]] KXStatus FindInWholePlace(Task& task, Step& step);

// Whether a scan has found the very number that was typed, or that number with a letter behind it.
bool IsWholeNumber(const LL2ScanHit& hit);

}  // namespace typedown
