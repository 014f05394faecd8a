// The result of a search, which travels in parts as replies 2857 and 2851.
//
//   u32 matches, u16 status, flag maximum reached, flag flattened
//   each match, the best first:
//     flag postcode token free
//     u16 count of { u16 token, u16 flags, u16 line, text }
//     u16 count of { u16 number, u8 letter, u16 level, u16 tag, u16 token }
//     u32 result flags, u16 confidence, four u32 flag words, u16 word score
//     record, key record, u16 count of records; for certified FRX a flag
//   each suppression set: record, Addenza record, a flag for each rule, u16 passed, u16 value
//   flag redirected, flag foreign, with the first a record
//   each suppression set again, for the forwarding address
//   u32 count of { record, u16 value }
//
// Records are those of engine/datafiles/records/transfer.h.
#pragma once

#include <string>
#include <vector>

#include "engine/datafiles/records/element_data.h"
#include "engine/verification/client/protocol/message_codes.h"
#include "kernel/bytes.h"

namespace protocol {

// What an interactive search has come to.
enum class ResultStatus : uint16_t {
  kNone = 0,
  kVerified = 1,
  kToBeConfirmed = 2,
  kPremisePartial = 3,
  kStreetPartial = 4,
  kSeveral = 5,  // the engine also says this of a place partial
};

// Input that the match did not take.
struct UnusedItem {
  uint16_t token = 0;  // Token::index
  uint16_t flags = 0;  // UnusedFlags
  uint16_t line = 0;   // France: the address line that it belongs on
  std::string text;    // empty: the whole token
};

// A letter typed behind a house number that the data knows without it: the B of 12B.
struct LetterItem {
  uint16_t number = 0;
  char letter = 0;
  uint16_t level = 0, tag = 0;  // of the premise element that took the number
  uint16_t token = 0;           // Token::index
};
inline constexpr size_t kMostLetterItems = 85;

struct Match {
  bool postcode_token_free = true;  // no element took the token that has the postcode mark
  std::vector<UnusedItem> unused;
  std::vector<LetterItem> letters;

  uint32_t result_flags = 0;
  uint16_t confidence = 0;  // 0 to 9
  uint32_t match_flags = 0, element_flags = 0, detail_flags = 0, check_flags = 0;
  uint16_t word_score = 0;

  LL2Data data;      // without objects: there is no match
  LL2Data key_data;  // what the key finder holds for the address
  std::vector<LL2Data> supplements;
  bool needs_no_street = false;  // travels only for FRX with Certification
};

struct SuppressionResult {
  LL2Data match;                // the address in the set's data
  LL2Data addenza;              // the set's items for it
  std::vector<uint16_t> rules;  // 1 for each that held; missing ones are written as 0
  uint16_t passed = 0;
  uint16_t value = 0;  // of the record or, when that is 0, the level granted
};

struct KeyResult {
  LL2Data data;
  uint16_t value = 0;
};

struct ResultMessage {
  ResultStatus status = ResultStatus::kNone;
  bool maximum_reached = false;
  bool flattened = false;
  std::vector<Match> matches;

  // One for each suppression set; missing ones are written as not reached.
  std::vector<SuppressionResult> suppression, redirected_suppression;
  bool redirected = false, foreign = false;
  LL2Data forwarding_address;  // travels when redirected

  std::vector<KeyResult> keys;

  void Write(ByteWriter& bytes, const Agreement& agreement) const;
  // Token numbers are below `token_count` afterwards.
  [[nodiscard]] KXStatus Read(ByteReader& bytes, const Agreement& agreement, size_t token_count);
};

}  // namespace protocol
