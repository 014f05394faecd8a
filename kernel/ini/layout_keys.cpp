#include "kernel/ini/layout_keys.h"

#include <algorithm>
#include <unordered_map>

#include "kernel/text/scanning.h"
#include "kernel/text/text.h"

namespace kernel {
namespace {

// Without the numbers that some of them end in. The hot key is no key of the section.
constexpr std::string_view kLayoutKeys[] = {
    "Comment",
    "LastEdited",
    "Configured",
    "DirectSearch",
    "DirectAccept",
    "PasteQuery",
    "PasteQueryLen",
    "PasteQueryLine",
    "InitialEngine",
    "AddressLineCount",
    "SagoraAddressLineCount",
    "SagoraAddressLine",
    "AddenzaLines",
    "AddressLine",
    "CDFVariation",
    "CDFVersion",
    "CapitaliseItem",
    "AbbreviateItem",
    "ExcludeItem",
    "SeparateElements",
    "ElementSeparator",
    "RetentionElementSeparator",
    "PrependElementSeparator",
    "SeparateElementSeparator",
    "ConditionalFormat",
    "TerminateLines",
    "LineTerminator",
    "FlattenDiacritics",
    "ElementExtras",
    "UseSecondaryPostcode",
    "SecondaryResultDisplay",
    "ExpandAllDatasetsPrompt",
    "ExpandSecondaryDataSetPrompt",
    "PaddingCharacter",
    "MultiValueDPSeparator",
    "ReadOnlyAddress",
    "AllowPartialAddress",
    "InvalidateAncillary",
    "UseExtendedRetention",
    "PasteMode",
    "PasteSpeed",
    "PasteKeyBegin",
    "PasteKeyEnd",
    "PasteHeader",
    "PasteFooter",
    "PasteSelect",
    "PasteLine",
    "PasteConvert",
    "PasteIgnore",
};

}  // namespace

bool IsLayoutKey(std::string_view key) {
  key = key.substr(0, key.find_last_not_of("0123456789") + 1);
  return std::ranges::any_of(kLayoutKeys,
                             [&](std::string_view known) { return EqualNoCase(known, key); });
}

// Anybody may have made layouts for any number of mappings, so no key is held against all of them.
std::vector<KeysOfMapping> KeysByMapping(const SectionValues::Lines& keys,
                                         const SectionValues::Lines& mappings) {
  constexpr size_t kLongestId = 40;  // as a key prefix
  std::vector<KeysOfMapping> all;
  std::unordered_map<std::string, size_t, HashNoCase, SameNoCase> places;
  const auto add = [&](std::string_view id) {
    if (places.try_emplace(std::string(id), all.size()).second)
      all.push_back({std::string(id), {}});
  };
  add({});
  for (const std::string& id : mappings) add(id);
  for (const std::string& key : keys) {
    const size_t id_length = FindNoCase(key, "AddressLine");
    if (id_length <= kLongestId) add(std::string_view(key).substr(0, id_length));
  }

  for (const std::string& key : keys) {
    size_t owner = 0;
    for (size_t length = 0; length <= std::min(key.size(), kLongestId); ++length) {
      const auto found = places.find(std::string_view(key).substr(0, length));
      if (found == places.end()) continue;
      owner = found->second;
      if (IsLayoutKey(std::string_view(key).substr(length))) break;
    }
    all[owner].keys.push_back(key);
  }
  return all;
}

}  // namespace kernel
