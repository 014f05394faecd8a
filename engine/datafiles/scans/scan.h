// Searches below a position: every address there, the entries of a pick list, or whatever fits a
// typed text. Hits are reported one by one, those of the base data first and then set by set, in
// ascending order. A scan keeps a place of its own: callbacks may move the instance that is being
// scanned and start further scans on it; its position is what it was when the scan ends.
#pragma once

#include <functional>
#include <optional>
#include <span>
#include <string>
#include <string_view>

#include "engine/datafiles/scans/match.h"
#include "engine/datafiles/search_instance.h"

struct LL2ScanHit {
  // One for each level from the node up to before the start, the deepest first, whether it fits the
  // text or not; then further ones of the same levels. The first one's position is that of the hit.
  std::span<LL2MatchItem> items;
  std::string_view text;  // the member of a range that was found; empty without
  bool leaf;              // nothing lies below the node
  LL2Data* data;          // belongs to the scan, which fills it anew for each hit
};

// Anything but 0 ends the scan and becomes its result.
using LL2ScanCallback = std::function<KXStatus(const LL2ScanHit& hit)>;
// Called after every 256 nodes, with the position reached and the end of the stretch being read.
using LL2Progress = std::function<KXStatus(uint32_t position, uint32_t end)>;

namespace datafiles {

enum class ScanKind : uint8_t {
  kAddresses = 0,  // addresses that fit the text; without a text all of them
  kEntries = 1,    // the uppermost nodes that fit the text; without a text the nearest elements
  kEntryAddresses = 4,  // the addresses at or below such entries
  kMatches = 5,         // nodes that complete the text or fit more of it; the start counts as typed
  kTermMatches = 6,     // the same with leading zeros of numbers left out
};

}  // namespace datafiles

// -2404, unreported, when the start does not exist.
struct LL2ScanRequest {
  LL2Search* search;
  datafiles::ScanKind kind = datafiles::ScanKind::kEntries;
  uint32_t start = 0;
  std::string_view text = {};
  // With a text the elements that it may fit, without one those that are listed; none: any.
  std::span<const DDFElementCode> elements = {};
  // Elements that can be typed too, but are not listed.
  std::span<const DDFElementCode> secondary_elements = {};
  std::span<const std::string> po_box_types = {};
  std::span<const datafiles::Abbreviation> abbreviations = {};
  bool with_street = false;  // the text may also name the street that the start lies in
  bool whole_words = false;
  uint8_t word_tolerance = 0;
  bool exact_members = false;
  LL2ScanCallback callback = {};
  LL2Progress progress = {};
};
[[nodiscard]] KXStatus LL2Dispatch(LL2ScanRequest& request);

// One of several texts, each of which may fit other elements.
struct LL2ScanText {
  std::string_view text;
  // None: any element. An empty list: postcodes only.
  std::optional<std::span<const DDFElementCode>> elements;
};

// Reports each node that one of the texts fits, unless a deeper one of the same set does too, and
// then the addresses below it. Records hold only levels below the start; progress is called after
// every 64 nodes with the number of its calls so far.
struct LL2MultiScanRequest {
  LL2Search* search;
  uint32_t start = 0;
  std::span<const LL2ScanText> texts = {};
  std::span<const std::string> po_box_types = {};
  std::span<const DDFElementCode> textual_elements = {};       // compared as words, not as numbers
  std::span<const DDFElementCode> no_partial_elements = {};    // only a whole name fits
  std::span<const DDFElementCode> abbreviation_elements = {};  // abbreviations fit too
  std::span<const datafiles::Abbreviation> abbreviations = {};
  std::span<const std::string> stop_words = {};  // fit nothing by themselves
  LL2ScanCallback callback = {};
  LL2Progress progress = {};
};
[[nodiscard]] KXStatus LL2Dispatch(LL2MultiScanRequest& request);
