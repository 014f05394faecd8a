#include "kernel/date.h"

#include <algorithm>
#include <cstdio>
#include <ctime>

#include "kernel/error.h"
#include "kernel/program/language.h"
#include "kernel/program/start.h"
#include "kernel/text/characters.h"
#include "kernel/text/text.h"

namespace {

using std::chrono::sys_days;
using std::chrono::year_month_day;

constexpr int kLastYear = 9999;

std::tm LocalTime() {
  std::time_t now = std::time(nullptr);
  std::tm local{};
  localtime_r(&now, &local);
  return local;
}

// The nearest day that exists.
year_month_day Possible(int64_t year, int64_t month, int64_t day) {
  std::chrono::year y(static_cast<int>(std::clamp<int64_t>(year, 0, kLastYear)));
  std::chrono::month m(static_cast<unsigned>(std::clamp<int64_t>(month, 1, 12)));
  std::chrono::day last = (y / m / std::chrono::last).day();
  return y / m /
         std::clamp(std::chrono::day(static_cast<unsigned>(std::min<int64_t>(day, 31))),
                    std::chrono::day(1), last);
}

sys_days DaysOf(const KXDate& date) { return Possible(date.year, date.month, date.day); }

KXDate DateOf(const year_month_day& date) {
  return {static_cast<uint16_t>(static_cast<unsigned>(date.day())),
          static_cast<uint16_t>(static_cast<unsigned>(date.month())),
          static_cast<uint16_t>(static_cast<int>(date.year()))};
}

// A picture is read in pieces: a run of up to four equal letters d, m or y, or one other character.
struct PicturePiece {
  char letter;  // 0 for a character that stands for itself
  size_t length;
};

PicturePiece TakePiece(std::string_view& picture) {
  char letter = kernel::ToLower(picture.front());
  size_t length = 1;
  if (letter != 'd' && letter != 'm' && letter != 'y') {
    letter = 0;
  } else {
    while (length < std::min<size_t>(picture.size(), 4) &&
           kernel::ToLower(picture[length]) == letter) {
      ++length;
    }
  }
  picture.remove_prefix(length);
  return {letter, length};
}

std::string Name(const char* name, size_t length) {
  return std::string(std::string_view(name).substr(0, length == 3 ? 3 : std::string_view::npos));
}

std::string Piece(PicturePiece piece, const KXDate& date) {
  auto length = static_cast<int>(piece.length);
  switch (piece.letter) {
    case 'd':
      if (length <= 2) return kernel::Format("%0*u", length, date.day);
      if (date == KXDate{}) return {};
      return Name(
          KXDayName(static_cast<int>(std::chrono::weekday(DaysOf(date)).iso_encoding()) - 1),
          piece.length);
    case 'm':
      if (length <= 2) return kernel::Format("%0*u", length, date.month);
      return date.month >= 1 && date.month <= 12 ? Name(KXMonthName(date.month), piece.length) : "";
    default:
      return length < 4 ? kernel::Format("%02u", date.year % 100)
                        : kernel::Format("%04u", date.year);
  }
}

// At most as many digits as the picture has letters, two for a single one.
bool TakeNumber(std::string_view& text, size_t letters, bool all_digits, uint16_t* number) {
  size_t most = std::max<size_t>(letters, 2), digits = 0;
  unsigned value = 0;
  for (; digits < std::min(most, text.size()) && kernel::IsDigit(text[digits]); ++digits) {
    value = value * 10 + static_cast<unsigned>(text[digits] - '0');
  }
  text.remove_prefix(digits);
  *number = static_cast<uint16_t>(value);
  return digits >= (all_digits ? letters : 1);
}

bool ParseDate(std::string_view text, std::string_view picture, KXDate* date) {
  text = kernel::Trim(text);
  bool after_number = false;  // numbers that touch must be whole
  while (!picture.empty()) {
    char itself = picture.front();
    PicturePiece piece = TakePiece(picture);
    if (piece.letter == 0) {
      if (!text.starts_with(itself)) return false;
      text.remove_prefix(1);
    } else if (piece.letter == 'y') {
      const size_t before = text.size();
      if (!TakeNumber(text, piece.length, after_number, &date->year)) return false;
      if (before - text.size() <= 2) date->year += date->year < 70 ? 2000 : 1900;
    } else {
      uint16_t* number = piece.letter == 'd' ? &date->day : &date->month;
      if (piece.length > 2 || !TakeNumber(text, piece.length, after_number, number)) return false;
    }
    after_number = piece.letter != 0;
  }
  return text.empty() && DateOf(DaysOf(*date)) == *date;
}

}  // namespace

void KXDateToday(KXDate* date) {
  std::tm local = LocalTime();
  *date = {static_cast<uint16_t>(local.tm_mday), static_cast<uint16_t>(local.tm_mon + 1),
           static_cast<uint16_t>(local.tm_year + 1900)};
}

void KXTimeNow(KXTime* time) {
  std::tm local = LocalTime();
  *time = {static_cast<uint16_t>(local.tm_hour), static_cast<uint16_t>(local.tm_min),
           static_cast<uint16_t>(local.tm_sec)};
}

void KXDateAdd(KXDate* date, int32_t days, int32_t months, int32_t years) {
  int64_t month = int64_t{date->month} - 1 + months + (int64_t{date->year} + years) * 12;
  int64_t year = month >= 0 ? month / 12 : -1;
  int64_t moved =
      sys_days(Possible(year, month - year * 12 + 1, date->day)).time_since_epoch().count();
  constexpr sys_days kFirst = std::chrono::year(0) / 1 / 1,
                     kLast = std::chrono::year(kLastYear) / 12 / 31;
  moved = std::clamp<int64_t>(moved + days, kFirst.time_since_epoch().count(),
                              kLast.time_since_epoch().count());
  *date = DateOf(sys_days(std::chrono::days(moved)));
}

int32_t KXDateDiffDays(const KXDate& a, const KXDate& b) {
  return static_cast<int32_t>((DaysOf(b) - DaysOf(a)).count());
}

void KXDateFromNumbers(KXDate* date, const char* text) {
  date->day = static_cast<uint16_t>(KXStrToLongSep(text, &text));
  date->month = static_cast<uint16_t>(KXStrToLongSep(text, &text));
  date->year = static_cast<uint16_t>(KXStrToLongSep(text, &text));
}

KXStatus KXDateParse(const char* text, const char* picture, KXDate* date) {
  *date = {};
  if (ParseDate(kernel::OrEmpty(text), kernel::OrEmpty(picture), date)) return 0;
  *date = {};
  return kNotPossible;
}

void KXDateFormat(char* out, size_t size, const char* picture, const KXDate& date) {
  KXStrCopy(out, kernel::DateText(picture, date).c_str(), size);
}

void KXDateFormatStd(char* out, int kind, uint16_t day, uint16_t month, uint16_t year) {
  const char* picture = kind == 1 ? "dd/mm/yyyy" : kind == 2 ? "d mmmm yyyy" : KXBuildDatePicture();
  KXDateFormat(out, 60, picture, {day, month, year});
}

void KXTimeStampText(char* out) {
  std::tm local = LocalTime();
  // Takes no memory: the log stamps the report that there is none.
  std::snprintf(out, 32, "%2d:%02d:%02d %2d/%02d/%02d", local.tm_hour % 100, local.tm_min % 100,
                local.tm_sec % 100, local.tm_mday % 100, (local.tm_mon + 1) % 100,
                local.tm_year % 100);
}

namespace {

const kernel::RoughClock::time_point process_start = kernel::RoughClock::now();

}  // namespace

uint32_t KXTickCount() {
  const auto passed = kernel::RoughClock::now() - process_start;
  return static_cast<uint32_t>(
      std::chrono::duration_cast<std::chrono::milliseconds>(passed).count());
}

namespace kernel {

RoughClock::time_point RoughClock::now() {
  timespec time;
  clock_gettime(CLOCK_MONOTONIC_COARSE, &time);
  return time_point(std::chrono::seconds(time.tv_sec) + std::chrono::nanoseconds(time.tv_nsec));
}

std::string DateText(const char* picture, const KXDate& date) {
  std::string text;
  std::string_view rest = OrEmpty(picture);
  while (!rest.empty()) {
    char itself = rest.front();
    PicturePiece piece = TakePiece(rest);
    text += piece.letter == 0 ? std::string(1, itself) : Piece(piece, date);
  }
  return text;
}

int64_t SteadyMilliseconds() {
  return std::chrono::duration_cast<std::chrono::milliseconds>(
             std::chrono::steady_clock::now().time_since_epoch())
      .count();
}

}  // namespace kernel
