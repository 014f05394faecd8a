// Words that a match reaches over though its element has none like them, and so are left over.
#pragma once

#include <string_view>

#include "engine/verification/matching/core/types/gaps.h"

struct LL2Data;
struct SLGInstance;

namespace matching {

// Adds them: the No 7 of "Rose No 7 House" and, for number 12, the 14 of "12-14". The map alone,
// from which the list is made, can't tell that they are left over.
void AddSkippedWords(const SLGInstance& instance, const LL2Data& record, MapView map, Gaps& gaps);

bool IsStreetType(const SLGInstance& instance, std::string_view word);
// Whether the word is meant for that type of street: the "Rllad" of "Station Rllad", and the
// "Sretet" for data that have "Main St".
bool StandsForType(const SLGInstance& instance, std::string_view type, std::string_view word);

}  // namespace matching
