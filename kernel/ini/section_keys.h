// The keys of one section under one prefix. Section, prefix and mode are state of a KXIni, which
// is easily left wrong for the next reader; each of these objects has a view of its own instead.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "kernel/ini/ini.h"

namespace kernel {

class SectionKeys {
 public:
  using Lines = std::vector<std::string>;

  // Writes reach everybody who shares the text.
  SectionKeys(const KXIni& configuration, std::string section, const std::string& prefix = {},
              uint32_t mode = kIniNoDefault);

  // None when the key is absent.
  Lines All(const std::string& key);
  // The same, but a key without a value has no lines either.
  Lines List(const std::string& key);
  bool Has(const std::string& key) { return !All(key).empty(); }
  std::string Text(const std::string& key, std::string_view fallback = {});
  int32_t Number(const std::string& key, int32_t fallback);

  // No lines delete the key. A key that has these lines already is not touched.
  [[nodiscard]] KXStatus Set(const std::string& key, const Lines& lines);
  [[nodiscard]] KXStatus Delete(const Lines& keys);

 private:
  KXIni view_;
  std::string section_;
};

// The section keeps its place, with all that stands in it.
void IniRenameSection(KXIni& ini, const std::string& from, const std::string& to);

}  // namespace kernel
