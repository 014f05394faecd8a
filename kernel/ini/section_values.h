// Changes to thousands of keys or sections at once, in little more time than to one of them.
// Anybody may have made a configuration that has so many.
#pragma once

#include <string>
#include <string_view>
#include <unordered_map>
#include <unordered_set>
#include <utility>
#include <vector>

#include "kernel/ini/ini.h"
#include "kernel/text/text.h"

namespace kernel {

using NameSet = std::unordered_set<std::string, HashNoCase, SameNoCase>;

// Keys of one section, none of them twice, with the lines of their values. Without any the key
// goes.
using IniValues = std::vector<std::pair<std::string, std::vector<std::string>>>;
[[nodiscard]] KXStatus IniSetValues(KXIni& ini, const char* section, const IniValues& values);
void IniDeleteSections(KXIni& ini, const NameSet& names);
// A copy of the sections that readers find, without what else the text may hold.
KXIni IniFoundSections(const KXIni& ini);

// All values of one section, copied out of the text. What is changed here reaches the text when all
// is done.
class SectionValues {
 public:
  using Lines = std::vector<std::string>;

  // What [KXDefault] would lend the section is not among them.
  SectionValues(const KXIni& configuration, const std::string& section);

  // As they are written, in their order; those that have come to have no value too.
  const Lines& Keys() const { return keys_; }
  // None when the key is absent.
  const Lines& All(std::string_view key) const;
  // No lines delete the key.
  void Set(const std::string& key, Lines lines);

  // Makes the changes in the section of that name, and no others.
  [[nodiscard]] KXStatus Write(KXIni& configuration, const std::string& section) const;

 private:
  struct Value {
    Lines lines;
    bool is_changed = false;
  };
  const Lines none_;
  Lines keys_;
  std::unordered_map<std::string, Value, HashNoCase, SameNoCase> values_;
};

}  // namespace kernel
