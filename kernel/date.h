// Calendar dates, their texts by pictures ("dd/mm/yyyy"), time stamps and the millisecond tick.
#pragma once

#include <chrono>
#include <string>

#include "kernel/types.h"

struct KXDate {
  uint16_t day = 0, month = 0, year = 0;
  friend bool operator==(const KXDate&, const KXDate&) = default;
};
struct KXTime {
  uint16_t hours = 0, minutes = 0, seconds = 0;
};

void KXDateToday(KXDate* date);
void KXTimeNow(KXTime* time);
// Years and months first, the day limited to the month's length, then days.
void KXDateAdd(KXDate* date, int32_t days, int32_t months, int32_t years);
// Days from a to b; positive when b is later.
int32_t KXDateDiffDays(const KXDate& a, const KXDate& b);
// Day, month and year as three numbers; missing ones are 0.
void KXDateFromNumbers(KXDate* date, const char* text);
// For pictures of numbers. -1000 and a zero date when the text does not fit or is no calendar date.
// Years below 70 are 20.., others below 100 are 19...
[[nodiscard]] KXStatus KXDateParse(const char* text, const char* picture, KXDate* date);

// Picture letters in either case: d dd day, ddd dddd weekday, m mm month, mmm mmmm its name, yy
// yyyy year; all else is copied. Names are those of the current language.
void KXDateFormat(char* out, size_t size, const char* picture, const KXDate& date);
// Kind 1 short, 2 long, 3 by the setting BuildDate; out holds 60 bytes.
void KXDateFormatStd(char* out, int kind, uint16_t day, uint16_t month, uint16_t year);
// Local time as "hh:mm:ss dd/mm/yy"; out holds at least 32 bytes.
void KXTimeStampText(char* out);

// Milliseconds since the first kernel start of the process; wraps, so subtract unsigned. It is as
// rough as kernel::RoughClock.
uint32_t KXTickCount();

namespace kernel {

// For limits that a search looks at hundreds of times: it is read in a tenth of the time that the
// standard clock takes, and moves on every few milliseconds.
struct RoughClock {
  using duration = std::chrono::nanoseconds;
  using rep = duration::rep;
  using period = duration::period;
  using time_point = std::chrono::time_point<RoughClock>;
  static constexpr bool is_steady = true;

  static time_point now();
};

std::string DateText(const char* picture, const KXDate& date);
// Milliseconds that never wrap.
int64_t SteadyMilliseconds();

}  // namespace kernel
