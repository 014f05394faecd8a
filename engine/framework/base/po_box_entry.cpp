#include "engine/framework/base/po_box_entry.h"

#include <algorithm>

#include "engine/datafiles/records/element_data.h"
#include "engine/settings/records/common_record.h"
#include "engine/settings/records/element_table.h"
#include "kernel/program/translation.h"
#include "kernel/text/accents.h"
#include "kernel/text/characters.h"
#include "kernel/text/scanning.h"
#include "kernel/text/text.h"

namespace {

using namespace kernel::literals;

constexpr char kAllBoxTypes[] = "PO Box types";
constexpr char kFurtherBoxTypes[] = " and other PO Box types";
constexpr size_t kLongestBoxTypeName = 32;
constexpr size_t kLongestBoxEntry = 159;

// What people type for a PO Box, whatever the data call their types.
constexpr kernel::Translation kBoxAliases = {"PO Box", "PO Box|Postfach", u"PO Box|boíte postale"_w,
                                             "PO Box|apartados de correos",
                                             "PO Box|Postbusnummers"};

}  // namespace

std::string UFBoxKey(std::string_view text) {
  std::string key = kernel::Upper(kernel::Fold(0, KXCurrentLanguage(), text));
  std::erase_if(key, [](char c) { return kernel::IsAmong(c, " ."); });
  return key;
}

bool UFBeginsPOBox(std::string_view text, std::span<const std::string> types) {
  const std::string key = UFBoxKey(text);
  auto is_begun = [&](std::string_view name) { return UFBoxKey(name).starts_with(key); };
  return std::ranges::any_of(kernel::Split(kBoxAliases.In(KXCurrentLanguage()), '|'), is_begun) ||
         std::ranges::any_of(types, is_begun);
}

UFPOBoxEntry UFFormatPOBoxEntry(const DDFElementTable& elements, const DDFCommonRecord& common,
                                std::string_view text, bool exact) {
  const std::string key = UFBoxKey(text);
  UFPOBoxEntry entry{.text = "<"};
  bool is_first_offered = true;
  bool names_all = false;  // there are no other types to speak of

  for (uint16_t type = 0; type < common.poBoxTypes.size() && !names_all; ++type) {
    DDFElementPlace place;
    if (!DDFLocateElement(elements, {datafiles::kPoBox, 0, type}, &place)) break;
    if ((place.tag->flags & DDFElementTable::kBoxTypeNotOffered) != 0) continue;

    const bool is_main_type = std::exchange(is_first_offered, false);
    const std::string name = common.poBoxTypes[type].name.substr(0, kLongestBoxTypeName);
    if (exact ? UFBoxKey(name) != key : !UFBoxKey(name).starts_with(key)) continue;

    // The main type stands for all of them, unless the text spells out "PO Box types".
    const bool is_only_type = is_main_type && type + 1U == common.poBoxTypes.size();
    const bool is_generic =
        is_main_type && !is_only_type && (key.empty() || !UFBoxKey(kAllBoxTypes).starts_with(key));
    if (entry.found) entry.text += ", ";
    entry.text += is_generic ? kAllBoxTypes : name;
    entry.found = true;
    entry.types.push_back(type);
    names_all = is_only_type || is_generic;
  }

  if (!entry.found && !exact && !key.empty() && UFBeginsPOBox(text)) {
    entry.text += kAllBoxTypes;
    entry.found = names_all = true;
  }
  if (entry.found && !names_all) entry.text += kFurtherBoxTypes;
  if (entry.found) entry.text += '>';
  entry.text.resize(std::min(entry.text.size(), kLongestBoxEntry));
  return entry;
}
