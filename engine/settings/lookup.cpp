/*
 * Lists, when a section is opened, the places that may answer and the forms a key may take, both
 * in order of precedence; a lookup then walks places outside and forms inside and takes the first
 * hit. So a plain key in an earlier place beats a key with a language in a later one.
 */
#include "engine/settings/lookup.h"

#include <algorithm>

#include "kernel/text/text.h"

namespace settings {
namespace {

constexpr std::string_view kVersion = "5.40.";

// These have keys of their own under names that Common uses too.
constexpr std::string_view kWithoutCommon[] = {
    "Common",        "KXDefault", "PickList",
    "Tokeniser",     "Brenvik",   "VelmoraClient",
    "VelmoraShared", "Velmora",   "KeyFinderPreProcessor"};

bool MayUseCommon(std::string_view section) {
  return !kernel::StartsWithNoCase(section, "Variation") &&
         std::ranges::none_of(kWithoutCommon, [&](std::string_view name) {
           return kernel::EqualNoCase(name, section);
         });
}

}  // namespace

Section::Section(const DDFInstance& instance, std::string_view name, bool uncertified,
                 Common common)
    : name_(name), data_(instance.data), overrides_(instance.overrides), asked_(instance.asked) {
  if (overrides_.text != nullptr) {
    if (!instance.overrideText.empty()) AddPlace(overrides_, instance.overrideText + "." + name_);
    AddPlace(overrides_, "Override." + name_);
  }
  AddPlace(data_, std::string(kVersion) + name_);
  AddPlace(data_, name_);
  // Taken before Common is added, which alone must not make a section exist.
  exists_ = !places_.empty();
  if (common == Common::kIfAllowed && MayUseCommon(name_)) {
    AddPlace(data_, std::string(kVersion) + "Common");
    AddPlace(data_, "Common");
  }

  const std::string& language = instance.language;
  if (uncertified) {
    // With language "044" the order is 044NonCertKey, NonCertKey, 044Key, Key.
    if (!language.empty()) data_prefixes_.push_back(language + "NonCert");
    data_prefixes_.push_back("NonCert");
  }
  if (!language.empty()) data_prefixes_.push_back(language);
  data_prefixes_.emplace_back();
  for (const std::string& prefix : data_prefixes_) {
    // For set "GBR" and prefix "044" this gives GBR044Key, then 044Key.
    if (!instance.set.empty()) override_prefixes_.push_back(instance.set + prefix);
    override_prefixes_.push_back(prefix);
  }
}

void Section::AddPlace(KXIni& text, std::string section) {
  // Without a name the kernel would take its current section.
  if (section.empty() || !KXIniHasSection(text, section.c_str())) return;
  places_.push_back({&text, std::move(section)});
}

std::vector<std::string> Section::Lines(std::string_view key, DDFSettingPlace* found) {
  std::string name;
  // Stands when nothing is found, so the caller still learns what was looked for.
  if (found != nullptr) *found = {name_, std::string(key)};
  if (asked_ != nullptr) asked_->emplace(key);
  for (const Place& place : places_) {
    // Places point at this object's own views, so the address tells which forms apply.
    const auto& prefixes = place.text == &data_ ? data_prefixes_ : override_prefixes_;
    for (const std::string& prefix : prefixes) {
      name.assign(prefix).append(key);
      auto lines = kernel::IniLines(*place.text, place.section.c_str(), name.c_str());
      // No lines means absent; "Key=" gives one empty line and ends the search.
      if (lines.empty()) continue;
      if (found != nullptr) *found = {place.section, name};
      return lines;
    }
  }
  return {};
}

}  // namespace settings
