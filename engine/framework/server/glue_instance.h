// What the framework's server keeps for one connection, and the work that its files do on it. Only
// this folder includes it.
#pragma once

#include <atomic>
#include <chrono>
#include <memory>
#include <vector>

#include "engine/datafiles/scans/scan.h"
#include "engine/framework/base/search_wire.h"
#include "engine/framework/server/mapping_data.h"
#include "engine/framework/server/match_list.h"
#include "engine/indexes/search_work.h"
#include "kernel/date.h"

struct UFGlueInstance {
  LL2Search& Data() const { return *mapping->opened; }

  COMConnection* connection = nullptr;
  std::chrono::milliseconds progress_interval{};
  std::vector<std::shared_ptr<UFMappingData>> mappings;  // all that were selected
  std::shared_ptr<UFMappingData> mapping;                // the current one; it is open
  uint32_t show_all_threshold = 0;
  bool premise_under_unexpandable_range = false;
  bool bHierarchical = false;            // a search counts premises, not matches
  std::atomic<bool> reset_mark = false;  // set from the management interface's thread

  // The request being served.
  framework::MatchList found;
  uint32_t dwThreshold = 0;
  std::vector<uint16_t> pwSortOrder;
  std::vector<DDFElementCode> ptItemOrder;
  std::vector<DDFElementCode> scoring_order;
  bool bStepIn = false;                           // nothing was typed
  kernel::RoughClock::time_point dwCallbackTime;  // no progress message before it
  uint32_t dwStartPos = 0;                        // where progress was last looked at
  uint16_t wSearchUnder = 0;                      // the object stepped into
  uint32_t hits = 0;
  uint32_t scans = 0;
  indexes::SearchWork work;  // what is left

  // They keep their memory from entry to entry.
  LL2Data record;
  ByteWriter reply;
};

namespace framework {

// How a scan ends early; neither is an error.
inline constexpr KXStatus kScanCancelled = 1;
inline constexpr KXStatus kScanFoundTooMany = -4365;

// What a match counts for, so that a request holds no more than 20,000: long before, its list is
// too long to be sent.
inline constexpr uint64_t kStepsOfMatch = 2500;

// --- judging.cpp

// Forgets what the last request found.
void BeginRequest(UFGlueInstance& glue, uint32_t threshold, bool step_in);
// Lets go of memory that few requests need.
void EndRequest(UFGlueInstance& glue);
// Runs the scan on the connection's data, keeping the client informed. Unless the request has a
// callback of its own its hits are judged and added to the matches. kScanFoundTooMany also when the
// request has had its share of work.
[[nodiscard]] KXStatus ScanBelow(UFGlueInstance& glue, LL2ScanRequest scan);
// Now and then tells the client that work goes on; kScanCancelled once the client has answered.
[[nodiscard]] KXStatus USGSearchProgress(UFGlueInstance& glue, uint32_t position, uint32_t end);

// --- server_search.cpp and server_entries.cpp

[[nodiscard]] KXStatus USGSearch(UFGlueInstance& glue, wire::Search& request, uint32_t version);
[[nodiscard]] KXStatus USGGetData(UFGlueInstance& glue, const wire::GetData& request);

// --- replies.cpp

// Appends the matches that the threshold admits to the reply and counts them in the head, whose
// total is that of the matches, or kTooMany when they take too much room.
[[nodiscard]] KXStatus USGWriteMatches(UFGlueInstance& glue, bool show_all, wire::ReplyHead& head);
// Whether a hierarchical list has too many premises, as well as too many matches, to be sent.
bool PremisesExceedThreshold(const UFGlueInstance& glue);
// Sends the reply, with the counts of this head in place of those that it began with.
[[nodiscard]] KXStatus SendMatches(UFGlueInstance& glue, wire::Message code,
                                   const wire::ReplyHead& head);
[[nodiscard]] KXStatus SendReply(UFGlueInstance& glue, wire::Message code);

// --- dump.cpp

void USGDumpSearch(uint16_t level, const UFGlueInstance& glue, const char* caller);
void DumpHit(uint16_t level, const LL2ScanHit& hit, uint32_t number, const char* caller);

}  // namespace framework
