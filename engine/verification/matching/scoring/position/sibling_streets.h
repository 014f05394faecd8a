// Spares the scoring of streets that are alike to the input. A stage that scans a postcode or a
// town scores all of its streets, of which hardly any were typed. For "12 Queen Street" there is
// nothing to choose between High Street and Mill Street: of both only the type was typed, and so
// the score of the first serves the second too.
#pragma once

#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "engine/datafiles/records/reused_list.h"
#include "engine/verification/matching/core/types/match.h"
#include "engine/verification/matching/core/types/state_table.h"
#include "engine/verification/matching/scoring/elements/untyped_items.h"

namespace matching {

struct PositionScoring;

class SiblingStreets {
 public:
  // Begins a scan, during which nothing but steps is scored.
  void Begin(const SLGInstance& instance);
  // The streets that come now lie directly below the position.
  void SetParent(uint32_t parent);

  // Sets what SLGScorePosition would, but for what the country adds to it. False when the record
  // must be scored; Keep is to have the outcome then.
  bool Recall(SLGInstance& instance, LL2Data& record, SLGMatch& match, SLGElementStateTable& states,
              PositionScoring& scoring);
  void Keep(const LL2Data& record, const SLGMatch& match, const SLGElementStateTable& states,
            const PositionScoring& scoring);

  // What StreetFail said of an earlier street that is like the one at hand.
  std::optional<bool> Fails() const { return outcome_ != nullptr ? outcome_->fails : std::nullopt; }
  // Only for a street of which nothing was typed: other rules look at the texts that matched.
  void KeepFails(bool fails) {
    if (outcome_ != nullptr) outcome_->fails = fails;
  }

 private:
  struct Outcome {
    std::string kind;
    Figures figures;
    Map map;
    SLGElementStateTable::Saved states;
    std::vector<std::pair<DDFElementCode, uint16_t>> names;  // LL2Tag::wMatchNum in the record
    uint32_t matched_objects = 0, dropped_ranges = 0;
    bool unmatched_number = false, box_tried = false;
    std::optional<bool> fails;

    void Clear() {
      names.clear();
      fails.reset();
    }
  };

  void FindKind(SLGInstance& instance, const LL2Data& record, uint32_t position);

  bool applies_ = false;
  uint32_t parent_ = 0;
  // Of the street at hand: its flags, and its text with a mark for each sub-item that was not
  // typed. Streets of one parent differ in nothing else that counts. Empty: the street has no kind.
  std::string kind_;
  Outcome* outcome_ = nullptr;  // of that kind, once there is one
  datafiles::ReusedList<Outcome> outcomes_;
  UntypedItems untyped_;
};

}  // namespace matching
