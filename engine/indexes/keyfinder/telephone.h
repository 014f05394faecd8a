// Brings a typed telephone or fax number into the form in which the key finder stores numbers:
// digits only, national, with an area code. "+44 (0)1632 960040" becomes "01632960040". It reads no
// index and says nothing on whether the number exists.
#pragma once

#include <cstddef>
#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "kernel/ini/ini.h"
#include "kernel/types.h"

struct DDFInstance;
// The settings of the preparation. It never changes, so threads may share it.
struct KFCPreProcessor;

// Receives the steps in plain words; level 1 is the outline, level 2 the patterns.
using KFCTrace = std::function<void(uint32_t level, const char* text, const char* detail)>;

namespace keyfinder {

inline constexpr KXStatus kUnknownNumberType = -8851;

// With fewer digits it is no number, but an extension.
inline constexpr ptrdiff_t kFewestDigits = 6;

// Types of number.
inline constexpr uint16_t kTelephoneNumber = 0;
inline constexpr uint16_t kKeypadNumber = 1;  // ten characters, letters standing for their keys

// Request flags. The preparation sets all but kSplitAreaCode from its settings.
inline constexpr uint32_t kRemoveInternational = 0x1;
inline constexpr uint32_t kAllowRecodes = 0x2;
inline constexpr uint32_t kSplitAreaCode = 0x10;
inline constexpr uint32_t kStrictAreaCode = 0x20;

// Result flags.
inline constexpr uint32_t kWasInternational = 0x1;
inline constexpr uint32_t kWasRecoded = 0x2;
inline constexpr uint32_t kPerfectMatch = 0x4;
inline constexpr uint32_t kWrongLength = 0x8;
inline constexpr uint32_t kWasSplit = 0x10;
inline constexpr uint32_t kAreaCodeAdded = 0x40;

}  // namespace keyfinder

// Letting the pre-processor go closes it.
struct KFCOpenPreProcessor {
  KXIni configuration = {};  // none: the defaults
  std::string section = {};
  const DDFInstance* settings = nullptr;  // the data set's patterns and dialling codes, or none
  KFCTrace trace = {};                    // none: the component log

  std::shared_ptr<const KFCPreProcessor> pre_processor = {};
};
[[nodiscard]] KXStatus KFCDispatch(KFCOpenPreProcessor& request);

// A number that is not recognised is no failure.
struct KFCPreProcess {
  const KFCPreProcessor* pre_processor;
  std::string_view text;
  uint16_t type = keyfinder::kTelephoneNumber;
  uint32_t request_flags = 0;  // in and out

  uint32_t result_flags = 0;
  std::string number = {};  // the best form there is, also when it is not recognised
  bool recognised = false;
};
[[nodiscard]] KXStatus KFCDispatch(KFCPreProcess& request);

// The numbers of a field that people fill in, each prepared: that of a spreadsheet, which has lost
// its first 0, and both of "Tel. 01632 960040 ext. 4 / 07700 900123". None in a text without any.
struct KFCFindNumbers {
  const KFCPreProcessor* pre_processor;
  std::string_view text;

  std::vector<std::string> numbers = {};
};
[[nodiscard]] KXStatus KFCDispatch(KFCFindNumbers& request);
