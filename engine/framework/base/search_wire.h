// The messages between the framework's client and its server, once for both halves.
//
// Integers are little-endian and texts end with NUL. Requests carry the parameter 2.
//
//   elements   u16 count, for each u16 object, level and tag (0xFFFF: any)
//   positions  u32 count, a u32 for each
//
//   2000 select   text mapping name, u32 show-all threshold, u16 premise under unexpandable range;
//                 it has no reply
//   2005 search   text, start positions, elements, secondary elements, sort order (u16 count, a u16
//                 object for each), item order (elements), u32 threshold, u16 matching option,
//                 PO Box types (u16 count, texts)
//   2002 data     u32 mode, u32 threshold, u16 hierarchical, u16 matching option, u16 step option,
//                 eligible elements, positions
//   2007 data     as 2002, then the positions of the parents
//   2053 progress one zero byte; a client that answers it with anything cancels the request
//   2054, 2051    answer 2005 and the data requests: u32 total, u32 entries that follow, u32 true
//                 when that count is valid, u16 reset mark (in 2054 one zero byte for a request
//                 with the parameter 0 or 1), then the entries
//   entry         u32 match flags, u16 score, a record (transfer.h) that may refer to the levels of
//                 all entries before it
//   2051, mode 0  total 0x00FFFFFF; behind the head the ascending positions of the levels of the
//                 address, at most 16, a u32 0, and its record
//
// Readers give -2460 for bytes that break this form, and leave their result as it was.
#pragma once

#include <optional>
#include <span>
#include <string>
#include <vector>

#include "engine/datafiles/records/element_data.h"
#include "kernel/bytes.h"

namespace framework::wire {

enum Message : uint32_t {
  kFirstMessage = 2000,
  kSelectMapping = 2000,
  kGetData = 2002,
  kIgnored = 2004,
  kSearch = 2005,
  kGetDataWithParents = 2007,
  kDataReply = 2051,
  kProgress = 2053,
  kSearchReply = 2054,
  kLastMessage = 2100,
};
inline constexpr uint32_t kVersion = 2;

inline constexpr uint32_t kNoLimit = 9999;           // as a threshold
inline constexpr uint32_t kTooMany = 9999;           // as a total
inline constexpr uint32_t kOneAddress = 0x00FFFFFF;  // as a total

// Flags of a match.
inline constexpr uint32_t kExact = 0x001;        // whole names were typed
inline constexpr uint32_t kLeaf = 0x002;         // nothing lies below it
inline constexpr uint32_t kMember = 0x004;       // a member of a range was typed whole
inline constexpr uint32_t kDescended = 0x008;    // reached by going down the only way there is
inline constexpr uint32_t kAmbiguous = 0x010;    // the text fits the entry in a further way
inline constexpr uint32_t kOtherName = 0x020;    // not the official name was typed
inline constexpr uint32_t kSuffixTyped = 0x040;  // a letter stands behind the member's number
inline constexpr uint32_t kDeliveryPoint = 0x080;
inline constexpr uint32_t kMoreBelow = 0x100;  // a delivery point with something below it

struct SelectMapping {
  std::string name = {};
  uint32_t show_all_threshold = 750;
  bool premise_under_unexpandable_range = false;
};

struct Search {
  std::string text = {};  // empty: the entries below the positions
  std::vector<uint32_t> positions = {};
  std::vector<DDFElementCode> elements = {}, secondary_elements = {};
  std::vector<uint16_t> sort_order = {};
  std::vector<DDFElementCode> item_order = {};
  uint32_t threshold = 0;
  uint16_t matching_option = 0;
  std::vector<std::string> po_box_types = {};
};

enum class DataMode : uint32_t {
  kAddress = 0,  // the whole address at each position
  kStepIn = 1,   // the entries below the positions
  kExpand = 2,   // the entries at the positions
};
struct GetData {
  DataMode mode = DataMode::kAddress;
  uint32_t threshold = 0;
  bool hierarchical = false;
  uint16_t matching_option = 0;
  bool step_option = false;  // the data are incomplete
  std::vector<DDFElementCode> elements = {};
  std::vector<uint32_t> positions = {};
  std::optional<std::vector<uint32_t>> parents = {};  // with them, even none, the message is 2007

  Message Code() const { return parents ? kGetDataWithParents : kGetData; }
};

void Write(const SelectMapping& request, ByteWriter& out);
void Write(const Search& request, ByteWriter& out);
void Write(const GetData& request, ByteWriter& out);
[[nodiscard]] KXStatus Read(std::span<const uint8_t> bytes, SelectMapping* request);
[[nodiscard]] KXStatus Read(std::span<const uint8_t> bytes, Search* request);
[[nodiscard]] KXStatus Read(std::span<const uint8_t> bytes, uint32_t code, GetData* request);

struct ReplyHead {
  uint32_t total = 0;
  uint32_t returned = 0;
  bool with_entries = false;
  uint16_t reset_mark = 0;
};
// A short head, for old clients, has a zero byte in place of the mark.
void Write(const ReplyHead& head, bool short_head, ByteWriter& out);
// Corrects the counts of a head that stands at the beginning of `out`.
void PatchCounts(const ReplyHead& head, ByteWriter& out);
// What follows the head of a reply with one address.
void WriteAddress(const LL2Data& address, ByteWriter& out);

struct ReplyEntry {
  uint32_t flags = 0;
  uint16_t score = 0;
  LL2Data data = {};
};
struct Reply {
  ReplyHead head = {};
  std::vector<ReplyEntry> entries = {};
  std::optional<LL2Data> address = {};  // when the total is kOneAddress
};
// 2051 and 2054 alike.
[[nodiscard]] KXStatus Read(std::span<const uint8_t> bytes, Reply* reply);

}  // namespace framework::wire
