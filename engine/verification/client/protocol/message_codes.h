// The conversation between the search client and the matching engine.
//
//   client sends                 code  payload         engine replies
//   its settings, once           2802  CreateMessage   nothing
//   the tokens of a search       2803  SearchMessage   2853 "START", 2852 progress texts, then the
//                                                      ResultMessage in parts: 2857 ..., 2851
//   a postcode to look up        2804  LookupMessage   2855 LookupReply
//   "ABORT", during a search        0
//
// While tracing, the engine also sends its log in replies 2856. Numbers are little-endian and
// packed; texts end in NUL and the reader cuts them at their stated length; a flag is a u16 that is
// true unless 0; an element is three u16: object, level and tag. A message that is shorter than its
// counts promise, or names what cannot be, reads as -2460; what was read of it is of no use.
#pragma once

#include <cstddef>
#include <cstdint>
#include <string_view>
#include <vector>

#include "engine/tokeniser/data_set_kind.h"

namespace protocol {

inline constexpr int32_t kAbort = 0;
inline constexpr int32_t kCreate = 2802;
inline constexpr int32_t kSearch = 2803;
inline constexpr int32_t kLookup = 2804;
inline constexpr int32_t kLastResultPart = 2851;
inline constexpr int32_t kProgress = 2852;
inline constexpr int32_t kStart = 2853;
inline constexpr int32_t kLookupReply = 2855;
inline constexpr int32_t kLogText = 2856;
inline constexpr int32_t kResultPart = 2857;

// Both travel with their NUL.
inline constexpr std::string_view kAbortText = "ABORT";
inline constexpr std::string_view kStartText = "START";

inline constexpr size_t kLongestResultPart = 0xFFFFF;
inline constexpr size_t kLongestTokenText = 95;

// The setting CleaningAction: what a search is to deliver.
enum class SearchMode : uint16_t {
  kNone = 0,          // N: the input comes back as it is
  kPostcode = 1,      // C or P: the input with its postcode corrected
  kFromPostcode = 2,  // U: only the postcode is searched
  kAddress = 3,       // A: the address of the data
  kEnhanced = 4,      // E: that address with the unused input placed in it
  kDataOnly = 5,      // D
};

// What both sides know from the CreateMessage, and some fields of later messages depend on.
struct Agreement {
  DataSetKind kind = DataSetKind::kUnknown;
  bool Certification = true;
  std::vector<size_t> suppression_rules;  // how many each suppression set has
};

}  // namespace protocol
