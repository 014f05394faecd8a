// Where the street of a text ends and its town begins, when no comma says so:
//
//   12 High Street | Anytown       the type of the street ends it
//   55 Broadway | Liverpool        a single word may be a street without a type
//   Hauptstraße 5a | Musterstadt   the number ends it, where that stands behind the street
//   4 rue Principale | Saint-Lieu  where the type stands first, the town is the last name
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "engine/verification/client/search/client_settings.h"

namespace search_client {

// 0 when the text names no street, or no town behind it.
size_t SLCStreetEnd(const ClientSettings& settings, std::string_view text);

// Whether a street that was parted from its town by the last of these may have words of the town:
// the "Sample" of "rue Haute Sample | Bay".
bool SLCMayEndSooner(const ClientSettings& settings, std::string_view street);

// Where the street may end as well, or 0: before the East of "3 High Street East Grinstead", which
// is the street's or the town's, and behind the type of "3 Esplanade Port Sample". "12 Court Farm"
// is a name as a whole when another part follows, which has the town.
size_t SLCOtherStreetEnd(const ClientSettings& settings, std::string_view text, bool is_last_part);

// Where a comma may be missing when none of that tells. "4 The Strand Newport Sample" may end in
// Sample or Newport Sample, "5 Rue Haute Atelier" in a workshop, and "Annexe 5 Rue Haute" begin
// with one.
std::vector<size_t> SLCMissingCommas(const ClientSettings& settings, std::string_view text);

// "20 W 42nd St" for "20 W 42 St", and the other way round, where streets have such names. Empty
// for any other text.
std::string SLCWithOtherEnding(const ClientSettings& settings, std::string_view text);

// The "Box 15" of "RR 2 Box 15 Anytown", which stands for a house, or nothing.
std::string_view SLCRuralBox(std::string_view text);

// Whether a house number and the name of its street stand in the text: "12 High Street", but not
// "Flat 12".
bool SLCNamesHouse(const ClientSettings& settings, std::string_view text);

// Where that begins, with a flat in front of the number, or npos: behind the town of "Anytown 12
// High Street".
size_t SLCStartOfHouse(const ClientSettings& settings, std::string_view text);

}  // namespace search_client
