/*
 * Keeps a sorted list of ZIP and street pairs from the EWS files in memory and answers whether a
 * typed street is in it. A look-up takes the current list under the lock, which first reads the
 * files if there is no list or the day has changed, and then searches it without the lock. File
 * lines and typed text both go through WarningRecord, so they are compared in the same form. A
 * file that cannot be used is reported, and the rest are still read.
 */
#include "engine/verification/matching/core/stages/early_warning.h"

#include <algorithm>

#include "engine/verification/matching/core/text/text_tools.h"
#include "kernel/error.h"
#include "kernel/files/directory.h"
#include "kernel/files/file.h"
#include "kernel/ini/ini.h"
#include "kernel/lasting.h"
#include "kernel/logs/log.h"
#include "kernel/program/start.h"
#include "kernel/text/text.h"

namespace matching {
namespace {

constexpr size_t kWarningZipLength = 5, kWarningStreetLength = 36;

// Loading and looking up must both build their records here, or the binary search would miss. "ST.
// ANNE'S CT" and "St Annes Ct" both become "STANNESCT".
SLGEwsRecord WarningRecord(std::string_view zip, std::string_view street) {
  return {kernel::Upper(zip), kernel::Upper(SLGKeepAlnum(street))};
}

bool SLGEwsCheckHeader(const std::string& name, std::string_view header, const KXDate& data_date) {
  constexpr std::string_view kMark = "COPYRIGHT(C)";
  constexpr size_t kDateLength = 13;
  const std::string details = " EWS file (" + name + "). (" + std::string(header) + ")";
  const size_t mark = header.find(kMark);

  KXDate date;
  KXStatus parsed = 0;
  if (mark != std::string_view::npos) {
    const std::string text(kernel::Trim(header.substr(mark + kMark.size(), kDateLength)));
    parsed = KXDateParse(text.c_str(), "mm-dd-yyyy", &date);
  }
  if (mark == std::string_view::npos || parsed != 0) {
    KXReportError(parsed, "Did not load" + details);
    return false;
  }
  // A file of the same day as the data is refused: with data of 03-15-2026, a file of 03-16-2026
  // is the first that counts.
  if (KXDateDiffDays(data_date, date) > 0) return true;
  KXReportError(0, "Did not load old" + details);
  return false;
}

// Reports what cannot be read, and goes on: an address must be found without these lists too.
void SLGLoadEwsFiles(const KXDate& data_date, std::vector<SLGEwsRecord>& records) {
  KXIni settings;
  if (kernel::LogSettings(nullptr, &settings) < 0) return;
  const std::string directory = kernel::IniValue(settings, KXKernelSection(), "EwsDirectory");

  std::string pattern;
  std::vector<std::string> names;
  KXStatus status = KXFileMakeName(&pattern, directory.c_str(), "*", "ews");
  if (status == 0) status = kernel::ListDirectory(pattern.c_str(), kListFiles, &names);
  if (status != 0) KXReportError(status, "Did not load EWS files (" + directory + ")");
  for (const std::string& name : names) {
    status = SLGEwsLoadFile(data_date, name, directory, records);
    if (status != 0) KXReportError(status, "Did not load EWS file (" + name + ")");
  }
}

void SLGEwsSortRecords(std::vector<SLGEwsRecord>& records) {
  // The look-up's binary search needs this order, by ZIP and then by street. A street that several
  // files list is kept once.
  std::ranges::sort(records);
  records.erase(std::unique(records.begin(), records.end()), records.end());
}

}  // namespace

EarlyWarnings::Records EarlyWarnings::Current(const KXDate& data_date) {
  const std::lock_guard lock(lock_);
  if (!enabled_) return nullptr;

  KXDate today;
  KXDateToday(&today);
  // The files are read while the lock is held, so other threads wait for the finished list instead
  // of reading the files too.
  if (records_ == nullptr || today != loaded_) {
    std::vector<SLGEwsRecord> read;
    SLGLoadEwsFiles(data_date, read);
    SLGEwsSortRecords(read);
    enabled_ = !read.empty();
    // A new list replaces the old one and is never changed afterwards, which is why look-ups may
    // search it without the lock.
    records_ = std::make_shared<const std::vector<SLGEwsRecord>>(std::move(read));
    loaded_ = today;
  }
  return records_;
}

bool EarlyWarnings::Lookup(const KXDate& data_date, std::string_view zip, std::string_view street) {
  const Records records = Current(data_date);
  if (records == nullptr) return false;

  const auto is_listed = [&](std::string_view text) {
    // A line such as "12395 - " leaves a record with an empty street, so an empty wanted street
    // must be refused before the search.
    const SLGEwsRecord wanted = WarningRecord(zip, text);
    return !wanted.street.empty() && std::ranges::binary_search(*records, wanted);
  };
  // The whole text is tried first because a street's own name may begin with a digit. Only then is
  // the first word dropped as a house number: "12b st annes ct" is looked up as "STANNESCT".
  return is_listed(street) || (kernel::IsDigit(CharAt(street, 0)) &&
                               is_listed(street.substr(kernel::WordEnd(street, 0))));
}

void EarlyWarnings::Free() {
  const std::lock_guard lock(lock_);
  // This leaves enabled_ alone, so a table that was turned off by an empty reading stays off.
  records_.reset();
}

}  // namespace matching

KXStatus SLGEwsLoadFile(const KXDate& data_date, const std::string& name,
                        const std::string& directory, std::vector<SLGEwsRecord>& records) {
  using namespace matching;
  KXFileHandle handle = -1;
  RETURN_IF_ERROR(KXFileOpen(nullptr, directory.c_str(), name.c_str(), nullptr,
                             kFileRead | kFileSequential, &handle));
  const kernel::File file(handle);

  char buffer[100];
  // The view points into the buffer and holds only until the next call. The end of the file, a
  // failed read and an empty line all give an empty view, which ends the loop below.
  const auto next_line = [&]() -> std::string_view {
    return KXFileReadLn(handle, buffer, sizeof buffer) > 0 ? buffer : "";
  };
  // The header check has already reported the refusal, so success is returned to keep the caller
  // from reporting it again.
  if (!SLGEwsCheckHeader(name, next_line(), data_date)) return 0;

  KXAllocating what("Unable to create EWS records");
  for (std::string_view line; !(line = next_line()).empty();) {
    // A line without a street is skipped and does not end the file.
    if (line.size() <= kWarningZipLength) continue;
    records.push_back(WarningRecord(line.substr(0, kWarningZipLength),
                                    line.substr(kWarningZipLength, kWarningStreetLength)));
  }
  return 0;
}

bool SLGEwsLookup(const KXDate& data_date, std::string_view zip, std::string_view street) {
  return kernel::OfProcess<matching::EarlyWarnings>().Lookup(data_date, zip, street);
}

void SLGEwsFree() { kernel::OfProcess<matching::EarlyWarnings>().Free(); }
