// The Exchange functions of CIniEnv: each moves one member to or from the layers.
#include <algorithm>
#include <cstdlib>

#include "gui/framework/base/exception.h"
#include "gui/framework/base/ini_env.h"
#include "kernel/error.h"
#include "kernel/text/text.h"

namespace {

uint32_t ToUnsigned(const char* digits) {
  return static_cast<uint32_t>(std::strtoul(digits, nullptr, 10));
}

}  // namespace

// Runs write or read as the mode says and throws on a negative status. With kNothing no branch
// applies, so the member stays as it is.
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

// With the rows 1 Small, 2 Large and 9 without a name, Large loads as 2, while a missing key or an
// unknown name loads as 9. Storing 3 finds the nameless row, whose null name makes WriteString
// delete the key. The table must have at least its last row.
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
  // Goes through text, because WriteInt takes an int32_t and 4000000000 does not fit. The
  // conversion back runs in every mode; after storing it gives the same number again.
  std::string written = std::to_string(member);
  ExchangeString(name, std::to_string(fallback), written);
  member = ToUnsigned(written.c_str());
}

void CIniEnv::ExchangeShort(const char* name, int32_t fallback, int16_t& member) {
  // ExchangeInt needs an int32_t to refer to, hence the local; the member changes only if nothing
  // was thrown.
  int32_t number = member;
  // The fallback is cut to 16 bits like a loaded number, so 65535 gives -1 either way.
  ExchangeInt(name, static_cast<int16_t>(fallback), number);
  member = static_cast<int16_t>(number);
}

void CIniEnv::ExchangeBool(const char* name, bool fallback, bool& member) {
  Exchange(
      name, fallback, member, [&] { return WriteBool(name, member); },
      [&] { return ReadBool(name, fallback, member); });
}
