// The messages by which Addenza clients ask the Addenza server for extra data. Both halves write
// and read them here and nowhere else.
//
//   client asks                  code  payload                        reply  payload
//   to begin                     1601  -                              -
//   a handle for a data map      1602  MapRequest                     1652   u32 handle
//   to end the handle            1603  u32 handle                     -
//   its sets                     1604  u32 handle                     1654   set list
//   to open a set                1605  u32 handle, text code          -
//   to close it                  1606  u32 handle, text code          -
//   extra data of an address     1607  LookupMessage                  1657   results
//   the sets of a data map       1608  MapRequest                     1658   set list
//
//   MapRequest     text map, text language
//   set list       u32 count of { text code, text description, text data set, text data key,
//                    u32 count of { text name, text description, u32 length, u32 flags,
//                                   text format, u16 settings only, text group } }
//   LookupMessage  u32 handle, i32 -1, u32 0, u16 suppression, text open sets, i32 sub-item,
//                  text selection, then either
//                    u16 1, positions
//                    u16 0, u16 count of references (1 without it, for parameters below 2)
//                  and last the texts of mailboxes, or an empty one
//   reference      text key, u32 alternative limit, text data set, u16 base end, u16 additional
//                  end, i32 range offset, u32 position limit, positions, u16 merged (from
//                  parameter 3 on)
//   positions      u32 each, ended by 0
//   results        u32 count of { text code, i32 status, u32 count of lines {
//                    u32 count of { text item, text value, u32 flags }, u32 flags } }
//
// Numbers are little-endian and texts end in NUL. Readers take nothing for granted: a payload that
// is too short or lies about its counts makes them answer false.
#pragma once

#include <cstdint>
#include <functional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "engine/format/addenza/address_key.h"
#include "engine/format/extra_data.h"
#include "kernel/bytes.h"

struct DC2Transaction {
  static constexpr uint32_t kInitialise = 1601;
  static constexpr uint32_t kCreate = 1602;
  static constexpr uint32_t kDestroy = 1603;
  static constexpr uint32_t kList = 1604;
  static constexpr uint32_t kOpen = 1605;
  static constexpr uint32_t kClose = 1606;
  static constexpr uint32_t kLookup = 1607;
  static constexpr uint32_t kInternalList = 1608;
  // Added to a request's code in its reply.
  static constexpr uint32_t kReply = 50;

  // The parameter of requests; in lookups it says how much of a reference is sent.
  static constexpr uint32_t kParameter = 1;
  static constexpr uint32_t kLookupParameter = 3;
};

namespace addenza {

struct MapRequest {
  std::string map = {};       // at most 31 characters are read
  std::string language = {};  // three digits, which choose among the texts of a set
};
void WriteMapRequest(const MapRequest& request, ByteWriter& out);
bool ReadMapRequest(ByteReader& in, MapRequest* request);

struct LookupMessage {
  uint32_t handle = 0;
  bool suppression = false;    // ask all suppression sets too, though none is open
  std::string open_sets = {};  // codes joined by commas, which the server does not need
  AddressKey address = {};
};
void WriteLookup(const LookupMessage& message, ByteWriter& out);
// The parameter is that of the message.
bool ReadLookup(ByteReader& in, uint32_t parameter, LookupMessage* message);

void WriteSetList(std::span<const AddenzaSetDef> sets, ByteWriter& out);
// Finds the data sets in the map.
bool ReadSetList(ByteReader& in, const HKDataMap_t& map, std::vector<AddenzaSetDef>* sets);

void WriteResults(std::span<const AddenzaSetResult> results, ByteWriter& out);
// The receiver's definition of a set.
using FindSetDef = std::function<const AddenzaSetDef&(std::string_view code)>;
// Adds to what there is.
bool ReadResults(ByteReader& in, const FindSetDef& find, std::vector<AddenzaSetResult>* results);

}  // namespace addenza
