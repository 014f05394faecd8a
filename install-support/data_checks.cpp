// The exports that look at data files before and while they are copied. Settings are read into a
// view of the call's own, so the kernel's current settings are never taken.
#include <algorithm>
#include <charconv>
#include <chrono>
#include <optional>
#include <thread>

#include "install-support/frame.h"
#include "install-support/multiline.h"
#include "kernel/date.h"
#include "kernel/files/file.h"
#include "kernel/program/start.h"

using namespace install_support;

namespace {

// A program that was just told to end needs a moment to let go of its files.
constexpr int kWriteTries = 3;
constexpr std::chrono::milliseconds kPauseAfterTry(401);

constexpr char kDot = '\xB7';  // marks what a log line quotes from a data file
constexpr int kByBuildDatePicture = 3;
constexpr int32_t kLastYear = 9999;

KXStatus TryToOpenForWriting(const char* path) {
  KXStatus status = 0;
  for (int i = 0; i < kWriteTries; ++i) {
    KXFileHandle handle;
    status = KXFileOpen(nullptr, nullptr, path, nullptr, kFileUpdate, &handle);
    KXFileClose(handle);
    if (status == 0) break;
    std::this_thread::sleep_for(kPauseAfterTry);
  }
  return ReportedIfMissing(status, kernel::OrEmpty(path));
}

KXStatus ReadOwnSettings(const char* path, uint32_t open_flags, KXIni& settings) {
  KXFileHandle handle;
  RETURN_IF_ERROR(ReportedIfMissing(
      KXFileOpen(nullptr, nullptr, path, nullptr, open_flags, &handle), kernel::OrEmpty(path)));
  const kernel::File file(handle);
  const KXStatus status = KXFileLoadIni(handle, settings);
  return status == 0 ? 0 : KXReportError(status, path);
}

// "33CountryName" goes before "CountryName".
void PreferTranslations(KXIni& settings, const char* language) {
  KXIniSetMode(settings, kIniPlainKeysToo);
  KXIniSetKeyPrefix(settings, language);
}

std::string CountryCodeOf(const KXIni& settings, const char* path) {
  for (const std::string& section : kernel::IniSections(settings)) {
    Log("%cSection %s", kDot, section.c_str());
    if (section.size() != kCodeLength) continue;
    Log("Found section %cISO %s", kDot, section.c_str());
    return section;
  }
  const std::string code = std::string(KXFileNamePart(path)).substr(0, kCodeLength);
  Log("FAILOVER %cISO %s", kDot, code.c_str());
  return code;
}

struct ListedFile {
  std::string name;
  int64_t kilobytes = 0;
};

// "any,any,C:\Data\GBR.tpx,2047"
std::optional<ListedFile> ParseListedFile(std::string_view line) {
  const std::vector<std::string_view> fields = kernel::Split(line, ',');
  if (fields.size() < 4) return std::nullopt;
  const std::string_view path = fields[2], size = fields[3];
  const size_t separator = path.find_last_of("/\\");
  if (separator == std::string_view::npos) return std::nullopt;

  int64_t bytes = 0;
  std::from_chars(size.data(), size.data() + size.size(), bytes);
  return ListedFile{std::string(path.substr(separator + 1)),
                    std::clamp<int64_t>(bytes / 1024, 0, INT32_MAX)};
}

// A file that travels in pieces, GBR.tpx.001 and so on, counts under its own name too.
bool IsAmongFiles(std::string_view name, const Lines& wanted) {
  auto is_wanted = [&](std::string_view sought) {
    return std::ranges::any_of(wanted, [&](const std::string& one) {
      return kernel::EqualNoCase(kernel::Trim(one), sought);
    });
  };
  const size_t size = name.size();
  const bool is_piece = size >= 8 && name[size - 8] == '.' && name[size - 4] == '.';
  return is_wanted(name) || (is_piece && is_wanted(name.substr(0, size - 4)));
}

// After a failure the total is that of the lines before it.
KXStatus SumFileSizes(const Lines& list, const Lines& wanted, int32_t* total) {
  for (const std::string& line : list) {
    const std::optional<ListedFile> parsed = ParseListedFile(line);
    const ListedFile file = parsed.value_or(ListedFile());
    Log("eCode = %d", parsed ? 0 : KXISI_ERR_BAD_LINE);
    Log("%s, %d", file.name.c_str(), static_cast<int>(file.kilobytes));
    if (!parsed) return KXISI_ERR_BAD_LINE;
    if (IsAmongFiles(file.name, wanted)) {
      *total = static_cast<int32_t>(std::min<int64_t>(*total + file.kilobytes, INT32_MAX));
    }
  }
  return 0;
}

}  // namespace

int32_t KXIsi_FileWriteable(const char* path) {
  return kernel::AtDoor([&] {
    KXApiTraceFunction("KXIsi_FileWriteable");
    const KXStatus status =
        Logged("KXIsi_FileWriteable", path, [&] { return TryToOpenForWriting(path); });
    KXApiReturnVoid();
    return status;
  });
}

int32_t KXIsi_DataVintage(char* date, const char* path, const char*) {
  return TracedAndLogged("KXIsi_DataVintage", path, [&] {
    RETURN_IF_ERROR(Require(date != nullptr, "No place for the date"));
    KXIni settings;
    RETURN_IF_ERROR(ReadOwnSettings(path, kFileRead, settings));
    KXIniGetStr(settings, KXDefaultSection(), "Date", "", date, KXISI_DATE_SIZE);
    Log("%cDataVer %s", kDot, date);
    return 0;
  });
}

int32_t KXIsi_FileLoadIni(char* code, char* name, char* date, const char* path,
                          const char* language) {
  return TracedAndLogged("KXIsi_FileLoadIni", path, [&] {
    const bool has_places = code != nullptr && name != nullptr && date != nullptr;
    RETURN_IF_ERROR(Require(has_places, "No place for code, name or date"));
    RETURN_IF_ERROR(SelectLanguage(language));
    KXIni settings;
    RETURN_IF_ERROR(ReadOwnSettings(path, kFileCheckDate, settings));

    kernel::CopyText(code, CountryCodeOf(settings, path), KXISI_CODE_SIZE);
    PreferTranslations(settings, language);
    Log("%cLang %s %cFile %s", kDot, language, kDot, path);
    KXIniGetStr(settings, code, "CountryName", "", name, KXISI_NAME_SIZE);
    Log("%cCountryName %s", kDot, name);
    Log("%cDate %s", kDot, kernel::IniValue(settings, KXDefaultSection(), "Date").c_str());
    KXStrCopy(date, KXDataVersionText(), KXISI_DATE_SIZE);
    Log("%cDataVer %s", kDot, date);
    return 0;
  });
}

int32_t KXIsi_GetIniString(const char* path, const char* section, const char* keyword,
                           const char* language, char* value) {
  return TracedAndLogged("KXIsi_GetIniString", path, [&] {
    RETURN_IF_ERROR(Require(value != nullptr, "No place for the value"));
    RETURN_IF_ERROR(SelectLanguage(language));
    KXIni settings;
    RETURN_IF_ERROR(ReadOwnSettings(path, kFileRead, settings));

    PreferTranslations(settings, language);
    Log("Section %s, Keyword %s, Lang %s", kernel::OrEmpty(section), kernel::OrEmpty(keyword),
        language);
    KXIniGetStr(settings, section, keyword, "", value, KXISI_VALUE_SIZE);
    Log("IniString %s", value);
    return 0;
  });
}

int32_t KXIsi_GetTotalFileSize(const char* path, const char* keyword, const char* file_names,
                               int32_t* kilobytes) {
  return kernel::AtDoor([&] {
    return KXApiReturnLong(Logged("KXIsi_GetTotalFileSize", path, [&] {
      RETURN_IF_ERROR(Require(kilobytes != nullptr, "No place for the total"));
      KXIni settings;
      RETURN_IF_ERROR(OpenSettings(kernel::OrEmpty(path), settings));

      *kilobytes = 0;
      const KXStatus status = SumFileSizes(kernel::IniLines(settings, KXDefaultSection(), keyword),
                                           LinesOf(kernel::OrEmpty(file_names)), kilobytes);
      Log("Total size = %d", *kilobytes);
      return status;
    }));
  });
}

void KXIsi_FormatDateShortToLong(char* long_date, const char* short_date, const char* language) {
  (void)kernel::AtDoor([&] {
    KXApiTraceFunction("KXISI_FormatDate");
    RETURN_IF_ERROR(Require(long_date != nullptr && short_date != nullptr, "No date"));
    RETURN_IF_ERROR(SelectLanguage(language));

    int32_t numbers[3];
    const char* rest = short_date;
    for (int32_t& number : numbers) {
      const char* const start = rest;
      number = KXStrToLongSep(start, &rest);
      if (rest == start || number < 0 || number > kLastYear) return 0;
    }
    const auto [day, month, year] = numbers;
    if (year < 100) return 0;  // "15/3/26" does not say of which century
    const std::chrono::year_month_day date{std::chrono::year(year),
                                           std::chrono::month(static_cast<unsigned>(month)),
                                           std::chrono::day(static_cast<unsigned>(day))};
    if (!date.ok()) return 0;
    KXDateFormatStd(long_date, kByBuildDatePicture, static_cast<uint16_t>(day),
                    static_cast<uint16_t>(month), static_cast<uint16_t>(year));
    return 0;
  });
}
