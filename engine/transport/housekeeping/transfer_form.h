// How data sets, data maps and settings travel in housekeeping messages.
//
// Integers are little-endian; a text ends with its NUL. Longer texts are cut by the reader, which
// still passes all of them. The reserved fields are 0 or empty.
//
//   sets      u16 count, the records, then for each record in the same order four lists of names:
//             its additional, key-finder, Addenza and address-book sets
//   names     u16 count, the names (31 characters)
//   record    u16 kind, u32 contents, u32 engines, from version 3 on i16 allowed uses; texts: file
//             (254), directory (255), name (31), from version 2 on core country (31), section,
//             description, copyright, date (79 each); u16 day, month, year; reserved: 3 u16, u32,
//             text, u32, 3 u16, three texts, 2 u32
//   maps      u16 count, the maps
//   map       texts: name (31), description (79), base set (31); names of its additional,
//             key-finder and subsidiary sets
//   settings  u32 count, for each section its name and its lines as one text
//
// Suppression sets stay with the server. The version stands in the parameter of the message.
#pragma once

#include "engine/transport/housekeeping/data_sets.h"
#include "kernel/bytes.h"

namespace housekeeping {

inline constexpr uint32_t kTransferVersion = 3;  // asked for by clients

}  // namespace housekeeping

void HKHWriteDataSets(const HKHDataSets& sets, uint32_t version, ByteWriter& out);
void HKHWriteDataMaps(const HKHDataMaps& maps, ByteWriter& out);
void HKSWriteSettings(const KXIni& settings, ByteWriter& out);

// What is read replaces what was there; an error leaves it as it was. -2460 for bytes that break
// the form, -2478 for the name of a set that is not among those received, -4886 for a second set or
// map of one name.
[[nodiscard]] KXStatus HKHReadDataSets(ByteReader& in, uint32_t version, HKHDataSets& sets);
[[nodiscard]] KXStatus HKHReadDataMaps(ByteReader& in, const HKHDataSets& sets, HKHDataMaps& maps);
[[nodiscard]] KXStatus HKSReadSettings(ByteReader& in, KXIni& settings);
