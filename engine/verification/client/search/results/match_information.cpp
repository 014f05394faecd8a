/*
 * Flattens a finished match into the typed entries of its information list, and its unused items
 * into lines with numeric attributes. The entries come in a fixed order: status if given,
 * postcode, flags and codes, placeholders and position, then the items of the address and of the
 * forwarding address. Both functions append to the match and only read its other results, so they
 * belong after the steps that settle flags, postcode and lines. Calling either again without
 * clearing its list would repeat the entries.
 */
#include "engine/verification/client/search/results/match_information.h"

#include "engine/verification/client/protocol/unused_flags.h"
#include "engine/verification/client/search/search_client.h"
#include "kernel/error.h"

namespace search_client {
namespace {

// Values of UFMatchInformation::group.
constexpr uint16_t kNotForwarded = 0, kForwarded = 1, kForwardedAbroad = 2, kAddressItself = 3;

// The entries that a supplementary engine would fill.
constexpr uint32_t kTextsBeforePosition[] = {8, 9, 10};
constexpr uint32_t kFirstBehindPosition = 12, kLastBehindPosition = 20, kCertifiedValue = 16;

// The last of the positions that ascend from the first.
uint32_t DeepestPosition(const std::vector<uint32_t>& positions) {
  // Stops at the first position that is not below its successor: {3, 7, 0} and {3, 7, 7, 9} both
  // give 7, and {3, 7, 9} gives 9. An empty list gives 0.
  const auto end = std::ranges::adjacent_find(positions, std::greater_equal());
  return end != positions.end() ? *end : positions.empty() ? 0 : positions.back();
}

void ListAddressItems(const FinalAddress& address, uint16_t group,
                      std::vector<UFMatchInformation>& list) {
  const auto suppressions = static_cast<uint32_t>(address.suppression_items.size());
  // The count goes before its items and is listed even when it is zero, so a reader knows how many
  // entries follow.
  list.push_back({Information::kSuppressionCount, suppressions, group});
  for (const std::string& item : address.suppression_items) {
    list.push_back({Information::kSuppressionItem, item, group});
  }

  std::span<const KXFAddr::AddenzaItem> items;
  // Without formatted lines, as in a pick list, the span stays empty and the count is 0.
  if (address.lines) items = address.lines->addenza_items;
  list.push_back({Information::kAddenzaCount, static_cast<uint32_t>(items.size()), group});
  for (const KXFAddr::AddenzaItem& item : items) {
    list.push_back({Information::kAddenzaItem, item.name + (item.present ? ",1" : ",0"), group});
  }
}

UFUnusedInput SLCUnusedLineAttributes(uint32_t flags) {
  auto has = [&](uint32_t flag) { return (flags & flag) != 0 ? 1 : 0; };
  // Gives 1 for the first flag, 2 for the second alone, and 0 for neither. An item with only
  // kPartOfToken gets the numbers 2, 1, 0, 0, 0 and also counts as a term.
  auto one_of = [&](uint32_t first, uint32_t second) { return has(first) ? 1 : 2 * has(second); };
  return {.flags = has(UnusedFlags::kPartOfToken) ? UFUnusedInput::kCountsAsTerm : 0,
          .numbers = {one_of(UnusedFlags::kWholeToken, UnusedFlags::kPartOfToken),
                      1 + has(UnusedFlags::kName),
                      one_of(UnusedFlags::kBeforeMatch, UnusedFlags::kAfterMatch),
                      has(UnusedFlags::kCareOf), has(UnusedFlags::kSuffixLetter)}};
}

}  // namespace

void SLCBuildMatchInformation(std::optional<protocol::ResultStatus> status, SLCMatch& match) {
  // With a status and no items the list has 26 entries, so this leaves room for two items before
  // it must grow.
  constexpr size_t kUsualEntries = 28;
  KXAllocating what("SLC: Unable to allocate match information");
  std::vector<UFMatchInformation>& list = match.information;
  list.reserve(kUsualEntries);
  auto number = [&](uint32_t type, auto value) {
    list.push_back({type, static_cast<uint32_t>(value)});
  };

  if (status) number(Information::kVerifyLevel, *status);
  list.push_back({Information::kPostcode, match.postcode});
  number(Information::kMatchFlags, match.match_flags);
  number(Information::kElementFlags, match.element_flags);
  number(Information::kDetailFlags, match.detail_flags);
  number(Information::kAddressAction, match.address_action);
  number(Information::kConfidence, match.confidence);
  number(Information::kMatchCode, match.code);
  number(Information::kPostcodeAction, match.postcode_action);

  for (uint32_t type : kTextsBeforePosition) list.push_back({type, std::string()});
  number(Information::kPosition, DeepestPosition(match.positions));
  for (uint32_t type = kFirstBehindPosition; type <= kLastBehindPosition; ++type) {
    // Types 16 and 20 get the number 0, and the other seven from 12 to 20 an empty text, so each
    // type is present with its own kind of value.
    const bool is_number = type == kCertifiedValue || type == kLastBehindPosition;
    is_number ? number(type, 0) : list.push_back({type, std::string()});
  }

  ListAddressItems(match.address, kAddressItself, list);
  // Listed even without a forwarding address, then with group 0. Abroad is tested first and so
  // wins when there is forwarding data as well.
  ListAddressItems(match.forwarding,
                   match.forwards_abroad   ? kForwardedAbroad
                   : match.forwarding_data ? kForwarded
                                           : kNotForwarded,
                   list);
}

void ListUnusedInput(SLCMatch& match) {
  KXAllocating what("SLC: Unable to allocate match unused lines");
  for (const protocol::UnusedItem& item : match.unused) {
    match.unused_input.push_back(SLCUnusedLineAttributes(item.flags));
    // The attributes come without text, so it is added to the entry just made.
    match.unused_input.back().text = item.text;
  }
}

}  // namespace search_client
