// What a caller may choose of an engine, and how it hears of a search's progress.
#pragma once

#include <cstdint>
#include <functional>
#include <string>
#include <vector>

namespace framework {

// What typedown lists in its second stage.
inline constexpr uint32_t kStreetMode = 0, kOrganisationMode = 1, kPoBoxMode = 2, kCombinedMode = 3;

// Typedown's single options.
inline constexpr uint32_t kThresholdOption = 0, kModeOption = 1;
inline constexpr char kModeOptionName[] = "Search mode";

// Codes of the progress callback. Only with the first two does its answer count.
namespace progress {

inline constexpr uint32_t kSearching = 1;
inline constexpr uint32_t kScanning = 2;
inline constexpr uint32_t kFrameworkTookOver = 16;
inline constexpr uint32_t kOptionsChanged = 32;
inline constexpr uint32_t kStepsGivenBack = 64;  // the value says how many

}  // namespace progress

}  // namespace framework

// Each engine reads and writes only those that mean something to it.
struct UFEngineOptions {
  uint32_t dwThreshold = 25;  // the most entries that a list shows unasked
  uint32_t dwTimeout = 0;     // milliseconds
  uint32_t dwFuzzyness = 0;   // 0 exact, 1 close, 2 extensive
  uint32_t dwTDMode = framework::kCombinedMode;
  uint32_t fifth = 0;          // carried along
  uint32_t allowed_modes = 0;  // typedown's answer: bit n for choice n of its mode option

  friend bool operator==(const UFEngineOptions&, const UFEngineOptions&) = default;
};

// One option of an engine, described for a dialog.
struct UFOptionDescriptor {
  enum class Kind : uint32_t { kChoice = 0, kGrade = 1, kNumber = 2 };

  Kind kind = Kind::kChoice;
  std::string name = {};
  std::vector<std::string> texts = {};  // the choices or grades, or what the number means
  uint32_t allowed = 0;                 // bit n: choice n may be taken
  uint32_t minimum = 0, maximum = 0;
  uint32_t value = 0;
  uint16_t number = 0;
};

// False stops the search. It runs in the searching thread and must not enter the instance.
using UFProgressCallback = std::function<bool(uint32_t code, const char* text, uint32_t value)>;
