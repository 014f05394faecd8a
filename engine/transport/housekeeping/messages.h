// The messages between housekeeping clients and their server.
//
//   client asks                        code  payload        reply  payload
//   settings of a base set             3002  name, ids      3015   id, settings
//   data details                       3003  u16 0, ids     3015   id, sets, maps
//   refresh                            3004                 -
//   server configuration               3005  ids            3017   id, settings
//   to write the server configuration  3006  settings       -
//   data sets of a file                3008  its full name  3019   sets
//   other data maps                    3009  settings       -
//   why a request has failed           3003  u16 1, ids,    3021   errors
//                                            i32 result
//
// What is longer than the connection takes in one message comes in several: those of the code 3010
// first, and then one of its own code, which says what all of them are together. The parts of a
// request each have a result.
//
// Errors are an i32 code and a text each. The result is that of the connection's last request that
// failed; or 0, to learn what is wrong with the installed data. Older servers pass over these
// numbers: they send data details, as little as the id, and log no error.
//
// Ids are a u16 count and that many u32: the contents that the client's process holds already. When
// the reply's id is among them, the reply ends behind it. Sets, maps and settings stand in
// transfer_form.h; the parameter of 3003, 3008 and their replies is the version.
#pragma once

#include <cstdint>

namespace housekeeping {

enum Message : uint32_t {
  kFirstMessage = 3001,
  kAskDataSetSettings = 3002,
  kAskDataDetails = 3003,
  kRefresh = 3004,
  kAskServerConfig = 3005,
  kWriteServerConfig = 3006,
  kAskSetsFromPath = 3008,
  kReplaceDataMaps = 3009,
  kPart = 3010,
  kDataReply = 3015,
  kServerConfigReply = 3017,
  kSetsFromPathReply = 3019,
  kFaultsReply = 3021,
  kLastMessage = 3100,
};

// With which 3003 begins.
enum Wanted : uint16_t { kDetails = 0, kFaults = 1 };

}  // namespace housekeeping
