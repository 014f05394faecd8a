// The messages between the key-finder client and its server, for both sides. Numbers are
// little-endian; the parameter of a request is its version, 1, and that of a reply 0. Readers
// report -2460 for a message that is shorter than it says.
//
//   3401  u32 flags. No reply.
//   3402  u16 search flags, text with its NUL
//   3403  four zeros, which are not read
//   3451  u32 count, 1 to 256, and as many records (engine/datafiles/records/transfer.h). A search
//         is answered by any number of these; each holds matches of one sub-index.
//   3453  u32 number of key-finder sets
#pragma once

#include <span>
#include <vector>

#include "engine/datafiles/records/element_data.h"
#include "engine/indexes/keyfinder/key_finder.h"
#include "engine/transport/transport.h"
#include "kernel/bytes.h"

namespace keyfinder {

inline constexpr uint32_t kMessageVersion = 1;
inline constexpr uint32_t kFirstCode = 3401, kLastCode = 3500;
inline constexpr uint32_t KFSInitRequest = 3401;
inline constexpr uint32_t KFSSearchRequest = 3402;
inline constexpr uint32_t KFSInfoRequest = 3403;
inline constexpr uint32_t kMatchChunk = 3451;
inline constexpr uint32_t kAvailabilityReply = 3453;

// 0 when all that was read was there.
[[nodiscard]] KXStatus RequireWhole(const ByteReader& message);

// Writes the first items, as many as belong in one message of that size but at least one, and
// returns their number.
size_t WriteMatchChunk(std::span<const KFSReturnItem> items, size_t room, ByteWriter& out);
// Appends the records; those before a damaged one stay.
[[nodiscard]] KXStatus KFCReadMatches(std::span<const uint8_t> chunk,
                                      std::vector<LL2Data>& matches);

}  // namespace keyfinder
