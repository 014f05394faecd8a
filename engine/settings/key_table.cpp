/*
 * Finds the settings of one section and wraps them as values, noting in the shared loading state
 * what is being read before anything is refused. Once something is refused, the reading of
 * numbered settings stops.
 */
#include "engine/settings/key_table.h"

#include <algorithm>
#include <iterator>

namespace settings {

bool SectionReader::Exists() {
  if (!section_.Exists()) {
    loading_.reading = {Name(), ""};
    loading_.Refuse(Name().c_str());
  }
  return section_.Exists();
}

void SectionReader::Refuse(const char* key) {
  loading_.reading = {Name(), key};
  loading_.Refuse(key);
}

std::optional<Value> SectionReader::Find(const char* key) {
  constexpr size_t kStart = std::size("DDF: ") - 1;
  std::string_view name(key);
  // Writes the key behind the first five characters and cuts it to leave room for the closing
  // zero.
  size_t length = name.copy(loading_.allocating + kStart, sizeof(loading_.allocating) - kStart - 1);
  loading_.allocating[kStart + length] = '\0';

  std::vector<std::string> lines = section_.Lines(name, &loading_.reading);
  if (lines.empty()) return std::nullopt;
  return std::optional<Value>(std::in_place, loading_, key, std::move(lines));
}

std::optional<Value> SectionReader::Need(const char* key, const char* detail) {
  std::optional<Value> value = Find(key);
  if (!value) loading_.Refuse(detail != nullptr ? detail : key);
  return value;
}

void SectionReader::Numbered(const char* count_key, uint16_t limit, const char* name,
                             const std::function<void(const Value& value)>& read,
                             const char* detail) {
  std::optional<Value> count = Find(count_key);
  if (!count) return;
  const uint32_t last = static_cast<uint16_t>(count->Number(0));
  if (last > limit) return count->Refuse();
  // Counted in 32 bits: with a last of 65535 a 16-bit number would wrap to 0 and the loop would
  // not end.
  for (uint32_t number = 1; number <= last && Ok(); ++number) {
    if (auto value = Need((name + std::to_string(number)).c_str(), detail)) read(*value);
  }
}

}  // namespace settings
