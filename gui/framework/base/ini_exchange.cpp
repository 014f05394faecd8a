// The Exchange functions of CIniEnv: each moves one member to or from the layers.
#include <cstdlib>
#include <iomanip>
#include <locale>
#include <sstream>
#include <stdexcept>

#include "gui/framework/base/exception.h"
#include "gui/framework/base/ini_env.h"
#include "kernel/error.h"
#include "kernel/text/scanning.h"
#include "kernel/text/text.h"

namespace {

constexpr char kDateAndTime[] = "%x %X";

std::locale UsersLocale() {
  try {
    return std::locale("");
  } catch (const std::runtime_error&) {
    return std::locale::classic();
  }
}

uint32_t ToUnsigned(const char* digits, char** end = nullptr) {
  return static_cast<uint32_t>(std::strtoul(digits, end, 10));
}

std::vector<uint32_t> ReadNumbers(const std::string& written) {
  std::vector<uint32_t> numbers;
  for (size_t at = 0;;) {
    at = kernel::SkipBlanks(written, at);
    if (kernel::CharAt(written, at) == ',') at = kernel::SkipBlanks(written, at + 1);
    if (!kernel::IsDigit(kernel::CharAt(written, at))) return numbers;
    numbers.push_back(ToUnsigned(&written[at]));
    at = kernel::SkipWhile(written, at, kernel::IsDigit);
  }
}

std::string WriteNumbers(const std::vector<uint32_t>& numbers, size_t group_size) {
  std::string written;
  for (size_t i = 0; i < numbers.size(); ++i) {
    if (i > 0) written += group_size != 0 && i % group_size == 0 ? ", " : " ";
    written += std::to_string(numbers[i]);
  }
  return written;
}

}  // namespace

template <typename Member, typename Write, typename Read>
void CIniEnv::Exchange(const char* name, const Member& fallback, Member& member, Write write,
                       Read read) {
  KXStatus status = 0;
  if (mode_ == IniMode::kStore) status = write();
  if (mode_ == IniMode::kLoad || mode_ == IniMode::kLoadFromLower) status = read();
  if (mode_ == IniMode::kDefaults) member = fallback;
  if (status >= 0) return;
  throw COrvoException(
      status, false, mode_ == IniMode::kStore ? text::kCannotSetSetting : text::kCannotReadSetting,
      section_, GetKeyPrefix(), name, KXErrorText(status));
}

void CIniEnv::ExchangeString(const char* name, const std::string& fallback, std::string& member) {
  Exchange(
      name, fallback, member, [&] { return WriteString(name, member.c_str()); },
      [&] { return ReadString(name, fallback, member); });
}

void CIniEnv::ExchangeStringList(const char* name, const Lines& fallback, Lines& member) {
  Exchange(
      name, fallback, member, [&] { return WriteStringList(name, member); },
      [&] { return ReadStringList(name, fallback, member); });
}

void CIniEnv::ExchangeEnum(const char* name, std::span<const IniEnumRow> table, int& member) {
  // The search ends at the last row, which has no name.
  auto row_where = [&](auto fits) { return *std::find_if(table.begin(), table.end() - 1, fits); };
  auto write = [&] {
    return WriteString(name, row_where([&](IniEnumRow row) { return row.value == member; }).name);
  };
  auto read = [&]() -> KXStatus {
    std::string written;
    RETURN_IF_ERROR(ReadString(name, "", written));
    member =
        row_where([&](IniEnumRow row) { return kernel::EqualNoCase(row.name, written); }).value;
    return 0;
  };
  Exchange(name, table.back().value, member, write, read);
}

void CIniEnv::ExchangeInt(const char* name, int32_t fallback, int32_t& member) {
  Exchange(
      name, fallback, member, [&] { return WriteInt(name, member); },
      [&] { return ReadInt(name, fallback, member); });
}

void CIniEnv::ExchangeULong(const char* name, uint32_t fallback, uint32_t& member) {
  std::string written = std::to_string(member);
  ExchangeString(name, std::to_string(fallback), written);
  member = ToUnsigned(written.c_str());
}

void CIniEnv::ExchangeShort(const char* name, int32_t fallback, int16_t& member) {
  int32_t number = member;
  ExchangeInt(name, static_cast<int16_t>(fallback), number);
  member = static_cast<int16_t>(number);
}

void CIniEnv::ExchangeShortPair(const char* name, int32_t fallback, int16_t& low, int16_t& high) {
  int32_t wide_low = low, wide_high = high;
  ExchangeIntPair(name, fallback, wide_low, wide_high);
  low = static_cast<int16_t>(wide_low);
  high = static_cast<int16_t>(wide_high);
}

void CIniEnv::ExchangeIntPair(const char* name, int32_t fallback, int32_t& low, int32_t& high) {
  const int32_t before = (high << 16) | (low & 0xFFFF);
  int32_t number = before;
  ExchangeInt(name, fallback, number);
  if (mode_ == IniMode::kStore || mode_ == IniMode::kNothing) return;
  low = number & 0xFFFF;
  high = number >> 16;
}

void CIniEnv::ExchangeDWordArray(const char* name, const std::vector<uint32_t>& fallback,
                                 std::vector<uint32_t>& member, size_t group_size) {
  std::string written = WriteNumbers(member, group_size);
  ExchangeString(name, WriteNumbers(fallback, group_size), written);
  member = ReadNumbers(written);
}

void CIniEnv::ExchangeBool(const char* name, bool fallback, bool& member) {
  Exchange(
      name, fallback, member, [&] { return WriteBool(name, member); },
      [&] { return ReadBool(name, fallback, member); });
}

void CIniEnv::ExchangeBOOL(const char* name, bool fallback, int& member) {
  bool value = member != 0;
  ExchangeBool(name, fallback, value);
  member = value ? 1 : 0;
}

void CIniEnv::ExchangeDateTime(const char* name, const std::tm& fallback, std::tm& member) {
  std::stringstream stream;
  stream.imbue(UsersLocale());
  auto write = [&] {
    stream << std::put_time(&member, kDateAndTime);
    return WriteString(name, stream.str().c_str());
  };
  auto read = [&]() -> KXStatus {
    std::string written;
    RETURN_IF_ERROR(ReadString(name, "", written));
    stream.str(written);
    std::tm parsed = {};
    member = (stream >> std::get_time(&parsed, kDateAndTime)) ? parsed : fallback;
    return 0;
  };
  Exchange(name, fallback, member, write, read);
}
