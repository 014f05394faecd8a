// Streets of the United States that are newer than the data. The post office lists them in
// early-warning files, and an address in one of them is accepted as it was typed.
//
// Such a file is a text with the extension "ews" in the directory that the kernel's setting
// EwsDirectory names. Its first line holds "COPYRIGHT(C)" and, within the next 13 characters, its
// date as mm-dd-yyyy. Every further line up to the first empty one has a ZIP code in its characters
// 1 to 5 and a street in 6 to 41.
#pragma once

#include <memory>
#include <mutex>
#include <string>
#include <string_view>
#include <vector>

#include "kernel/date.h"

// Both in capitals, and the street without blanks and punctuation.
struct SLGEwsRecord {
  std::string zip, street;

  friend auto operator<=>(const SLGEwsRecord&, const SLGEwsRecord&) = default;
};

// Appends the records of one file. A file that is not newer than the data, or has no date, is
// reported and passed over.
[[nodiscard]] KXStatus SLGEwsLoadFile(const KXDate& data_date, const std::string& name,
                                      const std::string& directory,
                                      std::vector<SLGEwsRecord>& records);

namespace matching {

// The records of all files, read at the first look-up of each day. Once the files have held none
// they are never read again. Threads may share it.
class EarlyWarnings {
 public:
  // The street may begin with a house number.
  bool Lookup(const KXDate& data_date, std::string_view zip, std::string_view street);
  // The next look-up reads the files again; those that are running keep their records.
  void Free();

 private:
  using Records = std::shared_ptr<const std::vector<SLGEwsRecord>>;

  Records Current(const KXDate& data_date);

  std::mutex lock_;
  Records records_;  // sorted, each once
  KXDate loaded_;
  bool enabled_ = true;
};

}  // namespace matching

// The same for the one table of the process.
bool SLGEwsLookup(const KXDate& data_date, std::string_view zip, std::string_view street);
void SLGEwsFree();
