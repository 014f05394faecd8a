/*
 * Turns the records of a match into lines of the layout and checks typed keys against the data.
 * Each record is copied into a PrintableRecord, expanded to the chosen premise, and then formatted
 * with one lookup key for each reference. A second record and the forwarding address take the same
 * path, and all of them add their faults to the one set of match flags. The confirmation of keys
 * comes last, because it uses the expanded copy of the main record. An error from the formatter
 * ends the work at once.
 */
#include "engine/verification/client/search/results/formatting.h"

#include <utility>

#include "engine/format/formatter.h"
#include "engine/verification/client/protocol/detail_flags.h"
#include "engine/verification/client/search/countries/countries.h"
#include "engine/verification/client/search/results/extra_data.h"
#include "engine/verification/client/support/element_texts.h"
#include "kernel/error.h"
#include "kernel/text/scanning.h"
#include "kernel/text/text.h"

namespace search_client {
namespace {

// A key that may be typed beside the address, and the extra data item that confirms it.
struct MeterKey {
  // The number of the tag under kKey by which a typed token is recognised.
  uint16_t tag;
  // Name of the layout item, compared without regard to case.
  std::string_view item;
  // Set in detail_flags when a typed key agrees with the data.
  uint32_t flag;
};
constexpr MeterKey kMeterKeys[] = {{0, "GBRGMN.MNUM", DetailFlags::Gbr::kGasKey},
                                   {1, "GBREMN.MNUM", DetailFlags::Gbr::kElectricityKey}};

constexpr std::string_view kForwardingSet = "GBRNCA", kForwardingStatus = "GBRNCA.AddressStatus";
constexpr char kAbroadStatus[] =
    "\x13"
    "F"
    "\x14";  // between the marks of a suppression value

// A record whose ranges have become the chosen premise, with the keys of its extra data.
class PrintableRecord {
 public:
  // Copies both the record and the references, so expansion leaves those of the match untouched.
  PrintableRecord(const LL2Data& record, const FinalAddress& address)
      : data(record), references_(address.references) {}

  // Needs at least one reference. The keys point into this object, so it must stay where it is
  // while they are used, and a second call would append the keys again.
  KXStatus Expand(const SLCInstance& instance) {
    RETURN_IF_ERROR(FMTDispatch(FMTExpandRanges{
        .instance = instance.formatter, .data = &data, .reference = &references_.front()}));
    for (const LL2DataRef& reference : references_) {
      // The offsets are read only after the dispatch above, which receives the first reference for
      // writing.
      keys.push_back({.data = &data, .sub_item = reference.range_offset, .reference = &reference});
    }
    return 0;
  }

  LL2Data data;
  std::vector<AddenzaLookupKey> keys;

 private:
  std::vector<LL2DataRef> references_;
};

KXStatus SLCFormatAddenzaItems(const SLCInstance& instance, PrintableRecord& record,
                               KXFAddr& address, uint32_t& match_flags) {
  KXAllocating what("Allocating Addenza structure");
  RETURN_IF_ERROR(record.Expand(instance));
  RETURN_IF_ERROR(FMTDispatch(FMTFormatAddress{.instance = instance.formatter,
                                               .layout = instance.layout,
                                               .data = &record.data,
                                               .keys = record.keys,
                                               .address = &address}));
  // Flags are only added, so a fault in one record stays visible when another is formatted without
  // any.
  if (address.addenza_failed) match_flags |= MatchFlags::kAddenzaFailed;
  for (const KXFAddr::Line& line : address.lines) {
    if ((line.flags & KXFAddr::kTruncated) != 0) match_flags |= MatchFlags::kTruncated;
    if ((line.flags & KXFAddr::kOverflow) != 0) match_flags |= MatchFlags::kOverflowed;
  }
  return 0;
}

// In New Zealand the engine may send a second record, with elements as they were typed.
void SLCCopyFormattedItems(const KXFAddr& source, KXFAddr& address) {
  // The lines are paired by index, which works because both addresses were formatted with the same
  // layout. An empty source line leaves the existing one, and so does a line of extra data.
  for (size_t i = 0; i < source.lines.size(); ++i) {
    const bool is_extra_data = address.lines[i].flags == FMTLayoutLine::kHasAddenza;
    if (!source.lines[i].text.empty() && !is_extra_data) address.lines[i] = source.lines[i];
  }

  auto is_extra = [](const KXFAddr::Value& it) {
    return it.element.object == format::kAddenzaItem;
  };
  const bool has_own = std::ranges::any_of(source.values, is_extra);
  // If the source has extra items, all former values go; if not, the former extra items stay. A
  // street and an extra item, followed by a source with only a street, give the old extra item and
  // the new street.
  std::erase_if(address.values, [&](const KXFAddr::Value& it) { return has_own || !is_extra(it); });
  address.values.insert(address.values.end(), source.values.begin(), source.values.end());
}

// An address that the data does not have comes as lines of text, one in each level.
void CopyStoredLines(const FMTLayoutSpec& layout, const LL2Object& stored, KXFAddr& address,
                     uint32_t& match_flags) {
  for (const LL2Level& level : stored.levels) {
    if (level.tags.empty()) continue;
    if (level.number + 1u >= address.lines.size()) match_flags |= MatchFlags::kTruncated;
    // Levels number the lines from zero. One beyond the layout is passed over, since there is no
    // line to hold it.
    if (level.number >= address.lines.size()) continue;

    const std::string& text = level.tags[0].sTagData;
    const size_t width = layout.lines[level.number].width;
    // The line is replaced as a whole, so flags from the earlier formatting go with its text. With
    // a width of 30, a text of 34 characters loses its last four, and the flag below records that.
    address.lines[level.number] = {text.substr(0, width)};
    if (text.size() > width) match_flags |= MatchFlags::kTruncated;
  }
}

void SLCFormatAddressStatus(const FMTLayoutSpec& layout, KXFAddr& address) {
  const auto line = std::ranges::find_if(layout.lines, [](const FMTLayoutLine& it) {
    return kernel::FindNoCase(it.text, kForwardingStatus) != std::string_view::npos;
  });
  // Without a line for the status nothing is changed, and the items of the set remain marked as
  // present.
  if (line == layout.lines.end()) return;
  address.lines[static_cast<size_t>(line - layout.lines.begin())].text = kAbroadStatus;
  for (KXFAddr::AddenzaItem& item : address.addenza_items) {
    // ListAddressItems then writes the item with ",0" instead of ",1".
    if (kernel::StartsWithNoCase(item.name, kForwardingSet)) item.present = false;
  }
}

KXStatus FormatForwarding(const SLCInstance& instance, SLCMatch& match) {
  const LL2Data& data = *match.forwarding_data;
  KXFAddr& address = match.forwarding.lines.emplace();
  PrintableRecord record(data, match.forwarding);
  // Formatting comes first because it fills the lines that the stored text and the status then
  // overwrite. The status is put in last, so that stored text cannot cover it.
  RETURN_IF_ERROR(SLCFormatAddenzaItems(instance, record, address, match.match_flags));
  if (IsStoredText(data)) {
    CopyStoredLines(*instance.layout, *data.FindObject(datafiles::kFinding), address,
                    match.match_flags);
  }
  if (match.forwards_abroad) SLCFormatAddressStatus(*instance.layout, address);
  return 0;
}

std::vector<std::string_view> TypedKeys(const TOKTokenBlock& block, uint16_t tag) {
  std::vector<std::string_view> keys;
  for (const TOKToken& token : block.tokens) {
    // Tokens without raw text are passed over. The results are views, so they are valid only as
    // long as the tokens of the block.
    if (!token.raw.empty() && token.user.Holds({datafiles::kKey, 0, tag}))
      keys.push_back(token.text);
  }
  return keys;
}

// Where a house has several meters, one of them will do, and by its digits alone.
bool ConfirmsKey(std::span<const std::string_view> values, std::string_view typed) {
  // A single value must equal the typed key exactly. With values "12345X" and "678", typed
  // "123-45" has the digits "12345" and confirms the first; a key without digits can only match by
  // equality.
  const std::string digits = kernel::Only(typed, kernel::IsDigit);
  return std::ranges::any_of(values, [&](std::string_view value) {
    return value == typed ||
           (values.size() > 1 && !digits.empty() && kernel::Only(value, kernel::IsDigit) == digits);
  });
}

KXStatus ConfirmMeter(const SLCInstance& instance, const MeterKey& meter, PrintableRecord& record,
                      SLCMatch& match) {
  const std::vector<std::string_view> typed = TypedKeys(instance.Block(), meter.tag);
  auto is_meter = [&](std::string_view name) { return kernel::EqualNoCase(name, meter.item); };
  // The formatter is asked only if a key was typed and the layout lists the item.
  if (typed.empty() || std::ranges::none_of(instance.layout->item_names, is_meter)) return 0;

  // The number is asked for anew, because it may have found no room on the lines.
  FMTListAddenzaItems list{.instance = instance.formatter,
                           .layout = instance.layout,
                           .data = &record.data,
                           .key = &record.keys.front()};
  // Uses the first key, that of the address itself, so the record must have been expanded before.
  RETURN_IF_ERROR(FMTDispatch(list));
  std::vector<std::string_view> values;
  for (const FMTAddenzaItemEntry& item : list.items) {
    if (is_meter(item.name)) values.push_back(item.value);
  }
  if (std::ranges::any_of(typed, [&](std::string_view key) { return ConfirmsKey(values, key); })) {
    match.detail_flags |= meter.flag;
  }
  return 0;
}

KXStatus SLCConfirmKeyItems(const SLCInstance& instance, PrintableRecord& record, SLCMatch& match) {
  // Tag 0 serves twice: for the first meter key here, and below for the typed codes of countries
  // that have them.
  for (const MeterKey& meter : kMeterKeys)
    RETURN_IF_ERROR(ConfirmMeter(instance, meter, record, match));
  const std::vector<std::string_view> typed = TypedKeys(instance.Block(), 0);
  if (!StepsOf(instance.settings.kind).has_typed_codes || typed.empty()) return 0;

  FMTCodeText code{.instance = instance.formatter, .data = &record.data, .variant = 0};
  RETURN_IF_ERROR(FMTDispatch(code));
  // Unlike a meter number, a code must agree in full; its digits alone are not enough.
  if (std::ranges::count(typed, code.text) > 0)
    match.detail_flags |= DetailFlags::Lpg::kKeyConfirmed;
  return 0;
}

}  // namespace

KXStatus FormatMatch(const SLCInstance& instance, SLCMatch& match) {
  // Only certified addresses may show the codes of their delivery points.
  if (!instance.settings.Certification) SLHClearAllLevelExtras(match.data);
  if (!match.retained_premise.empty()) {
    // The exchange empties retained_premise while handing it over, so a later call does not push
    // the same text again.
    FMTPushInvalidText push{instance.formatter, &match.data,
                            std::exchange(match.retained_premise, {})};
    RETURN_IF_ERROR(FMTDispatch(push));
  }

  // Takes its copy only now, because the clearing and the push above change match.data and would
  // otherwise be missing from the lines.
  PrintableRecord record(match.data, match.address);
  KXFAddr& address = match.address.lines.emplace();
  RETURN_IF_ERROR(SLCFormatAddenzaItems(instance, record, address, match.match_flags));
  if (!match.key_data.objects.empty()) {
    // The second record uses the references of the main address and is formatted into lines of its
    // own, from which only the wanted parts are copied.
    PrintableRecord second(match.key_data, match.address);
    KXFAddr lines;
    RETURN_IF_ERROR(SLCFormatAddenzaItems(instance, second, lines, match.match_flags));
    SLCCopyFormattedItems(lines, address);
  }
  if (match.forwarding_data) RETURN_IF_ERROR(FormatForwarding(instance, match));
  // Passes the main record, already expanded, and not the second one.
  return SLCConfirmKeyItems(instance, record, match);
}

}  // namespace search_client
