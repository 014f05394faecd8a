// The door of the key finder, which finds addresses by a key that is no part of them, above all by
// a telephone number, or says whether a key is listed at all. Only whole keys are found; blanks,
// punctuation and case do not count. engine/typing/key_finder/server.h opens an instance for the
// data map of a connection.
//
// An instance belongs to one thread at a time; the files are shared by the whole process.
#pragma once

#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "engine/datafiles/records/element_data.h"
#include "kernel/types.h"

class LL2Search;
struct KFSInstance;

namespace keyfinder {

inline constexpr KXStatus kUnusableIndex = -8801;

// Flag of an instance: an address brings along what additional sets hold for it, its residents.
inline constexpr uint32_t kExpandResults = 0x10000000;

// Search flags.
inline constexpr uint32_t kAnyReturnKind = 0x1;
inline constexpr uint32_t kIgnoreRestrictions = 0x2;

// What a sub-index answers. Each record has an object 16 whose level is the sub-index's tag value
// and whose tag 0 is its name.
inline constexpr uint32_t kReturnsAvailability = 1;  // tag 1 "Y" and tag 2 the key, or tag 1 empty
inline constexpr uint32_t kReturnsPosition = 3;      // tag 1 the position, in decimal
inline constexpr uint32_t kReturnsAddress = 4;       // the address besides

// Selectors of KFSGetMatches.
inline constexpr int32_t kSuppressionSets = 1;
inline constexpr int32_t kOtherSets = -2;
inline constexpr int32_t kAllSets = -1;

// One .kfx file.
struct KeySet {
  std::string directory, name;
  bool suppression = false;
};

// Bytes of a sub-index that are to be read in advance.
struct CacheRequest {
  std::string name;
  uint32_t size = 0;
};
struct CacheResult {
  std::string name;
  uint32_t size = 0, granted = 0;
};

struct InstanceCloser {
  void operator()(KFSInstance* instance) const;
};
using OwnedInstance = std::unique_ptr<KFSInstance, InstanceCloser>;  // letting it go destroys it

}  // namespace keyfinder

struct KFSOpenIndexes {
  std::shared_ptr<LL2Search> search;  // where the addresses are read; its position is left alone
  std::span<const keyfinder::KeySet> sets;
  uint32_t flags = 0;
  // By the number of a sub-index within its file; that number itself where the list ends.
  std::span<const uint16_t> tag_values = {};
  std::span<const keyfinder::CacheRequest> cache_requests = {};

  keyfinder::OwnedInstance instance = {};
  std::vector<keyfinder::CacheResult> cache_results = {};
};
[[nodiscard]] KXStatus KFSDispatch(KFSOpenIndexes& request);

// Looks the key up in every sub-index that applies. The matches stay in the instance.
struct KFSSearch {
  KFSInstance* instance = nullptr;
  std::string_view text = {};
  uint32_t flags = 0;
  bool no_reset = false;  // the matches of earlier searches stay
  // Without an address the sub-indexes that give addresses take part, with one the others.
  const LL2Data* data = nullptr;
  // What the text is; a sub-index that is restricted to other elements is left out. None: anything.
  std::span<const DDFElementCode> elements = {};

  uint32_t blocks = 0, exact = 0, total = 0;  // in and out: the sub-indexes add theirs
};
[[nodiscard]] KXStatus KFSDispatch(KFSSearch& request);

// Forgets all matches.
struct KFSReset {
  KFSInstance* instance = nullptr;
};
[[nodiscard]] KXStatus KFSDispatch(KFSReset& request);

struct KFSReturnItem {
  uint32_t return_kind;
  const LL2Data* data;    // the instance's, until its next search or reset
  bool exact;             // false for the answer that a key is not listed
  uint32_t result_count;  // keys that the sub-index has found since the last KFSReset
  uint32_t sub_index;     // its place among all that are open
};

struct KFSGetMatches {
  KFSInstance* instance = nullptr;
  std::string_view names = {};  // of sub-indexes, with commas between; empty: all
  int32_t selector = keyfinder::kAllSets;

  std::vector<KFSReturnItem> items = {};
  uint32_t exact = 0, total = 0;
};
[[nodiscard]] KXStatus KFSDispatch(KFSGetMatches& request);
