/*
 * Carries what sets an entry apart from its bare data record into a moniker's address and back.
 * One direction collects the positions, chosen range member, alternative names and typed text of a
 * match; the other expects a match whose record has been fetched again and replays these onto its
 * record and flags. The replay depends on order, because later steps add to, clear or replace
 * flags that earlier ones set. The shortening of search texts stands apart and shares nothing with
 * this.
 */
#include "engine/framework/moniker/moniker_address.h"

#include <algorithm>

#include "engine/datafiles/records/range.h"
#include "engine/datafiles/records/walks.h"
#include "kernel/error.h"

namespace framework {
namespace {

using namespace datafiles;

constexpr char kFurtherRuns = 0x05;

// The typed text of an entry travels as retained input, under codes that no data set has. The
// entry's own text will not do for it, which may be a whole line or "Address not recognised".
constexpr uint16_t kTypedTextLevel = 15, kKeptTag = 30, kAcceptedTag = 31;

// The mark tells RestoreMember which run to use. "12" chosen in the first of two runs gives "12"
// and the byte 5; in the second run, or in a sole one, it gives just "12".
std::string RangeTextOf(const LL2Data& address) {
  const LL2RangeItem* chosen = ChosenRun(address);
  if (chosen == nullptr) return {};
  std::string text = chosen->psMatch.substr(0, UFMonikerAddress::kLongestRangeText);
  const LL2Range& range = *LL2GetRangeOfData(address);
  const bool further = chosen == &range.items.front() && range.items.size() > 1;
  if (further && text.size() < UFMonikerAddress::kLongestRangeText) text += kFurtherRuns;
  return text;
}

// The record that says which member of a run the entry is. House 12 of a run and a resident there
// may be a group, and what these have in common is the number without the run.
const LL2Data& RecordWithRun(const UFMatch& match) {
  // A child counts only if the match's own record also has a name for the element of the child's
  // run. Otherwise the match's own record is used, which must not be null.
  auto names_member = [&](const auto& child) {
    const LL2RangeItem* run = child->ptData != nullptr ? ChosenRun(*child->ptData) : nullptr;
    return run != nullptr && !ElementName(*match.ptData, ElementOf(*run)).empty();
  };
  const auto child = std::ranges::find_if(match.children.entries, names_member);
  return match.heads_group && child != match.children.entries.end() ? *(*child)->ptData
                                                                    : *match.ptData;
}

void RestoreMember(std::string_view text, UFMatch& match) {
  LL2Range* range = LL2GetRangeOfData(*match.ptData);
  if (text.empty() || range == nullptr || range->empty()) return;
  // A marked text or a sole run selects the first item, anything else the second. Index 1 exists
  // then, because empty ranges have been turned away and a single item counts as the first.
  const bool of_first = text.back() == kFurtherRuns || range->items.size() == 1;
  if (text.back() == kFurtherRuns) text.remove_suffix(1);
  if (text.empty()) return;
  SetRangePremiseText(*range, range->items[of_first ? 0 : 1], text);
  match.dwFlags |= entry::kRange | entry::kResolvedRange | entry::kBottom;
  match.dwFlags &= ~entry::kCantSelect;
}

void RestoreAlias(const UFMonikerAddress::Alias& alias, UFMatch& match) {
  // An element that the fetched record lacks, or has without text, is passed over, and the entry
  // keeps its official name.
  LL2Tag* tag = LL2FindTag(*match.ptData, {alias.object, alias.level, alias.tag});
  if (tag == nullptr || tag->sTagData.empty()) return;
  tag->wMatchNum = alias.match_number;
  if (alias.object == kPostcode) match.dwFlags |= entry::kPostcodeRecode;
  if (IsAlternativeName(tag->sTagData, alias.match_number)) match.dwFlags |= entry::kAliasMatch;
}

// Makes an entry from the data stand for a text that was accepted as typed below it.
void AcceptRestored(UFMatch& match, std::string_view typed) {
  // Assigns and does not add, so the flags from the leaf, range and alias steps are gone. The
  // typed text is collected last, so no later input adds to these.
  match.dwFlags = entry::kBottom | entry::kForced;
  match.sExtraText = typed.substr(0, kLongestEntryText);
  ForgetOpenRange(match);
}

// Level 15 with tag 31 or 30 is typed text; 15 and 31 are also the largest values that four and
// five bits hold, so both codes survive the writing. Other input becomes an element under
// kUnplaced again, where MonikerAddressFromMatch found it.
void MonikerAddRetention(const UFMonikerAddress::Retained& input, UFMatch& match) {
  if (input.level == kTypedTextLevel && input.tag == kAcceptedTag) {
    return AcceptRestored(match, input.text);
  }
  if (input.level == kTypedTextLevel && input.tag == kKeptTag) {
    match.sExtraText = input.text.substr(0, kLongestEntryText);
    match.dwFlags |= entry::kBottom;
    return;
  }
  KXAllocating what("Creating a copy of extended retained input for the address");
  UFAddElement(*match.ptData, {kUnplaced, input.level, input.tag}, input.text);
  match.dwFlags |= entry::kAlteredData;
}

}  // namespace

// Shortens the longest term first, the earlier one of equals, and keeps the commas so that terms
// stay in their fields. "12 Long Street,London" with a limit of 15 is 6 too long and becomes "12
// Long*,London".
std::string ShortenedSearchText(std::string_view text, size_t most) {
  std::vector<std::string> terms(1);
  for (char c : text) {
    if (c == ',') {
      terms.emplace_back();
    } else {
      terms.back() += c;
    }
  }
  for (size_t length = text.size(); length > most;) {
    std::string& longest = *std::ranges::max_element(terms, {}, &std::string::size);
    // Only commas are left; the final substr cuts these.
    if (longest.empty()) break;
    const size_t excess = length - most;
    // A term is cut in part only if at least one character remains before its "*"; otherwise it is
    // emptied and the loop goes on with the next longest.
    const size_t cut = longest.size() > excess + 1 ? excess : longest.size();
    longest.resize(longest.size() - cut);
    if (!longest.empty()) longest.back() = '*';
    length -= cut;
  }
  std::string joined = terms[0];
  for (size_t i = 1; i < terms.size(); ++i) joined += "," + terms[i];
  return joined.substr(0, most);
}

}  // namespace framework

UFMonikerAddress MonikerAddressFromMatch(const UFMatch& match, bool with_parents, bool flattened) {
  using namespace framework;
  // An entry without positions cannot be fetched again, so its address stays empty.
  if (match.pdwDataObject.empty()) return {};
  // Only the lowest eight bits of the value travel: 261 would come back as 5.
  UFMonikerAddress address{.positions = match.pdwDataObject,
                           .entry_byte = static_cast<uint8_t>(match.value)};
  const bool has_premises = match.Is(entry::kRange | entry::kExpandedRange) &&
                            match.Is(entry::kAddressLeaf | entry::kBaseAddress) &&
                            !match.Is(entry::kCantSelect | entry::kBottom);
  const UFMatch* parent = match.ptHead != nullptr ? match.ptHead->ptStepFrom : nullptr;
  if (with_parents && has_premises && parent != nullptr) address.parents = parent->pdwDataObject;
  if (match.ptData == nullptr) return address;

  address.range_text = RangeTextOf(RecordWithRun(match));
  datafiles::ForEachTag(*match.ptData, [&](const DDFElementCode& element, const LL2Tag& tag) {
    if (tag.wMatchNum != 0 && tag.wMatchNum != datafiles::kUnmatched)
      address.aliases.push_back({element.object, element.level, element.tag, tag.wMatchNum});
    if (element.object == datafiles::kUnplaced)
      address.retained.push_back({element.level, element.tag, tag.sTagData});
  });
  // Must follow the unplaced elements, because restoring an accepted text replaces the flags that
  // they set.
  if (const std::string_view typed = TypedTextOf(match, flattened); !typed.empty()) {
    const bool accepted = match.Is(entry::kForced | entry::kDummy | entry::kErrorMessage);
    address.retained.push_back(
        {kTypedTextLevel, accepted ? kAcceptedTag : kKeptTag, std::string(typed)});
  }
  return address;
}

void MonikerAddressIntoMatch(const UFMonikerAddress& address, UFMatch& match) {
  match.value = address.entry_byte;
  // Needs a record, and comes before the range: RestoreMember clears kCantSelect, which leaf flags
  // added afterwards could set again.
  match.dwFlags |= framework::LeafFlags(*match.ptData);
  framework::RestoreMember(address.range_text, match);
  for (const auto& alias : address.aliases) framework::RestoreAlias(alias, match);
  for (const auto& input : address.retained) framework::MonikerAddRetention(input, match);
  framework::ForgetText(match);
}
