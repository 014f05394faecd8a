// The messages of the single-line engine, for both its halves. Numbers are little-endian, texts end
// with NUL, and the parameter of a message is its version.
//
//   2200 initialise  u32 word, u8 whether order is scored, u16 count and postcode templates,
//                    u16 count and {u16 level, tag} of the premises in their usual order,
//                    u16 count and {u16 object, level, tag} of the elements of low confidence,
//                    the same of the elements that validation data show
//   2201 search      u16 differences at first, u16 at most; from version 1 on: i32 most results or
//                    -1, u32 ms between progress messages, u32 ms allowed or 0, u8 flags, u32 most
//                    nodes below a result; then u16 count and the items, with commas between them
//                    and a comma or NUL behind the last
//        item        a text, and perhaps "@", u8 count and {u8 object, level, tag}
//   2202 stop        "X"; it continues the search's transaction
//   2251 results     u32 count, u16 and u16 rank, a heading for each result, then their records
//        heading     u16 score, u16 flags; in version 2: u16 count and {u16 number of a term, text}
//                    of what is unmatched, the text empty when that is the whole term
//                    Version 0 has one result: u16 score, u16 flags, the rank, the record
//   2252 progress    nothing
//
// The readers give -2460 for a message that is not whole.
#pragma once

#include <compare>
#include <span>
#include <string>
#include <vector>

#include "engine/datafiles/records/element_data.h"
#include "engine/indexes/dictionary/dictionary.h"
#include "engine/transport/transport.h"
#include "kernel/bytes.h"

namespace single_line {

inline constexpr uint32_t kVersion = 2;
inline constexpr uint32_t kInitialise = 2200, kSearch = 2201, kStop = 2202;
inline constexpr uint32_t kResults = 2251, kProgress = 2252;
inline constexpr uint32_t kLastCode = 2300;

// Flags of a search.
inline constexpr uint8_t kExactIntensity = 0x08;
inline constexpr uint8_t kLastIsExtra = 0x10;  // the last item is looked for below the results
inline constexpr uint8_t kExpandRanges = 0x20;
inline constexpr uint8_t kRangeResults = 0x40;  // the addresses below a result take its place
inline constexpr uint8_t kCollect = 0x80;       // the best results come at the end, in one reply

// Flags of a result.
inline constexpr uint16_t kFinal = 0x01;
inline constexpr uint16_t kOtherName = 0x02;
inline constexpr uint16_t kNamesBelow = 0x04;
inline constexpr uint16_t kMuchBelow = 0x08;
inline constexpr uint16_t kFromBook = 0x10;
inline constexpr uint16_t kBaseAddress = 0x40;

inline constexpr uint16_t kFullScore = 100;

// A client only keeps the results of the highest rank. A search that has found more lower ones than
// this is too vague; the server counts those that it leaves out, the client those that it drops.
inline constexpr uint32_t kMostPointlessResults = 30'000;

struct Item {
  std::string text;
  std::vector<dictionary::FilterElement> filter = {};
  uint16_t number = 0;  // in the request, also of each part when the server cuts it

  friend bool operator==(const Item&, const Item&) = default;
};

struct Rank {
  uint16_t matched = 0;  // terms found whole in the index, and words found in the data
  uint16_t left = 0;     // where the data have some of the words: those that they lack

  friend auto operator<=>(const Rank&, const Rank&) = default;
};

struct UnmatchedText {
  uint16_t term = 0;
  std::string text = {};  // empty: all of it
};

struct Result {
  uint16_t score = 0;
  uint16_t flags = 0;
  std::vector<UnmatchedText> unmatched = {};
  LL2Data data = {};
};

}  // namespace single_line

struct BKGInitRequest {
  uint32_t word = 0;
  bool scores_order = false;
  std::vector<std::string> postcode_templates = {};
  std::vector<DDFElementCode> premise_order = {}, low_confidence = {}, part_paf = {};
};

struct BKGSearchRequest {
  static constexpr int32_t kNoLimit = -1;

  uint16_t differences = 0, max_differences = 0;
  int32_t most_results = kNoLimit;
  uint32_t progress_interval = 1000, time_limit = 0;  // milliseconds
  uint8_t flags = 0;
  uint32_t most_below = UINT32_MAX;
  std::vector<single_line::Item> items = {};
  bool ends_with_comma = false;
};

namespace single_line {

void Write(const BKGInitRequest& request, ByteWriter& out);
[[nodiscard]] KXStatus Read(const COMMessage& message, BKGInitRequest* request);
void Write(const BKGSearchRequest& request, ByteWriter& out);
[[nodiscard]] KXStatus Read(const COMMessage& message, BKGSearchRequest* request);

// In version 0 there must be one result.
void WriteResults(std::span<const Result* const> results, Rank rank, uint32_t version,
                  ByteWriter& out);
// A client drops most replies for their rank, so that is read by itself.
[[nodiscard]] KXStatus ReadRank(const COMMessage& message, uint32_t* count, Rank* rank);
[[nodiscard]] KXStatus ReadResults(const COMMessage& message, std::vector<Result>* results);

}  // namespace single_line
