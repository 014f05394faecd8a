#include "kernel/ini/section_values.h"

#include <utility>

namespace kernel {

SectionValues::SectionValues(const KXIni& configuration, const std::string& section)
    : keys_(IniKeys(configuration, section.c_str())) {
  KXIni view;
  view.text = configuration.text;
  KXIniSetMode(view, kIniNoDefault);
  for (const std::string& key : keys_) {
    values_.emplace(key, Value{IniLines(view, section.c_str(), key.c_str())});
  }
}

const SectionValues::Lines& SectionValues::All(std::string_view key) const {
  const auto found = values_.find(key);
  return found != values_.end() ? found->second.lines : none_;
}

void SectionValues::Set(const std::string& key, Lines lines) {
  if (All(key) == lines) return;
  const auto [value, is_new] = values_.try_emplace(key);
  if (is_new) keys_.push_back(key);
  value->second = {std::move(lines), true};
}

KXStatus SectionValues::Write(KXIni& configuration, const std::string& section) const {
  IniValues changed;
  for (const std::string& key : keys_) {
    const Value& value = values_.find(key)->second;
    if (value.is_changed) changed.emplace_back(key, value.lines);
  }
  return changed.empty() ? 0 : IniSetValues(configuration, section.c_str(), changed);
}

}  // namespace kernel
