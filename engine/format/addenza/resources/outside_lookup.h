// Engines of other houses that complete a set of extra data, called by their name. There is one,
// "usadpv": United States delivery-point validation (delivery_point_library.h). It is given and
// gives texts; where they come from is not its business.
//
// Settings of the server:
//   DPVAPILoc   the library or its directory; by default dpv_lookup.dll beside the program
//   DPVDataLoc  the directory "dpv" with the tables, or the one above; by default that of the set
//   DPVCaching  whether the tables are held in memory; by default not
#pragma once

#include <string>
#include <string_view>

#include "engine/format/addenza/resources/delivery_point_library.h"
#include "kernel/ini/ini.h"

namespace addenza {

inline constexpr KXStatus kUnknownEngine = -5600;

// What an engine keeps between lookups. It is released when this ends.
struct OutsideEngine {
  BDWStart library = {};
};

bool IsOutsideEngine(std::string_view name);

}  // namespace addenza

// The directory is that of the set. Both give -5600 for a name that no engine has.
[[nodiscard]] KXStatus KX3PTOpen(const std::string& directory, const std::string& name,
                                 KXIni settings, addenza::OutsideEngine* engine);
[[nodiscard]] KXStatus KX3PTLookup(addenza::OutsideEngine& engine, const std::string& name,
                                   addenza::OutsideRecord& record);
