// What the suppression sets have to say in one search. Each set has a best match of its own, once
// for the address that was typed and once for the address to which its people have moved.
#pragma once

#include <bitset>
#include <string>
#include <vector>

#include "engine/verification/client/protocol/create_message.h"
#include "engine/verification/matching/core/types/match.h"
#include "engine/verification/matching/core/types/step.h"

using SLGSuppressionSet = protocol::SuppressionSet;

namespace matching {

// Where somebody has moved to.
struct Forwarding {
  uint32_t position = 0;       // in the address tree; 0: the data does not have the address
  std::string member;          // of the run of premises at that position
  std::string stored_address;  // its lines, with "|" between them
  bool foreign = false;

  bool IsKnown() const { return position != 0 || !stored_address.empty() || foreign; }
};

// What a set says of its best match.
struct SuppressionVerdict {
  std::bitset<SLGSuppressionSet::kMostRules> rules;  // those that held
  bool passed = false;
  uint16_t level = 0;         // a SuppressionLevel, once the set has passed
  uint16_t record_value = 0;  // of a record that is nothing but a number
  LL2Data items;              // findings: the set's name in tag 0, its fields from tag 1 on
};

}  // namespace matching

struct SLGSuppressionResult : matching::SuppressionVerdict {
  const SLGSuppressionSet* set = nullptr;  // one of the instance's options
  SLGMatch match;
  matching::Forwarding forwarding;
  SLGDrillList visited;
};

void SLGSuppResetResult(SLGSuppressionResult& result);
// The verdict and the matched record; the copy forwards nowhere.
void SLGSuppCopyResult(SLGSuppressionResult& target, const SLGSuppressionResult& source);

namespace matching {

struct SuppressionState {
  // Parallel to the sets of the options.
  std::vector<SLGSuppressionResult> current, redirected;
  // Candidates of the base data that the sets have still to be asked about.
  std::vector<uint32_t> listed;

  bool redirecting = false;  // candidates now count for the forwarding address
  uint16_t priority = 0;     // of the set whose forwarding address was applied last
  LL2Data forwarding_address;
  std::string forwarding_member;
  bool foreign = false;

  void Reset();
};

}  // namespace matching
