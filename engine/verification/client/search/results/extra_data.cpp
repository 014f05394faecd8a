/*
 * Merges findings into the records of a match, and builds the list of references for its address
 * and for the forwarding address. AddFindings changes the records that SLCBuildAddenzaReferences
 * reads, so their order decides what the references are built from. The suppression results come
 * from the shared search result and are matched to the configured sets by index. Formatting takes
 * the first reference of a list as that of the address itself, so its place is filled even when
 * the match is too vague.
 */
#include "engine/verification/client/search/results/extra_data.h"

#include "engine/datafiles/records/merge.h"
#include "engine/datafiles/records/walks.h"
#include "engine/verification/client/search/countries/countries.h"
#include "engine/verification/client/support/element_texts.h"
#include "kernel/error.h"
#include "kernel/text/scanning.h"
#include "kernel/text/text.h"

namespace search_client {
namespace {

using SuppressionResults = std::vector<protocol::SuppressionResult>;

constexpr DDFElementCode kFirstFinding = {datafiles::kFinding, 0, 0};
constexpr uint32_t kAbovePremise = MatchFlags::kStreetPartial | MatchFlags::kPlacePartial;

// Of the sets that know the person, only those with the highest priority number give their items.
void SLCBuildSuppressionItems(const std::vector<protocol::SuppressionSet>& sets,
                              const SuppressionResults& results, FinalAddress& address,
                              LL2Data* data) {
  // Starting at 1 means that sets with priority 0 are not merged, and that sets with priority 1
  // are when no result has passed. With priorities 1, 2, 2 and only the second passed, highest
  // becomes 2 and the data of the last two is merged, since the second loop looks at the priority
  // alone.
  uint16_t highest = 1;
  for (size_t i = 0; i < results.size(); ++i) {
    // The text list takes each result with a value, whatever its priority.
    if (results[i].value != 0) {
      address.suppression_items.push_back(
          kernel::Format("%s,%d", sets[i].name.c_str(), results[i].value));
    }
    if (results[i].passed != 0) highest = std::max(highest, sets[i].priority);
  }
  for (size_t i = 0; data != nullptr && i < results.size(); ++i) {
    if (sets[i].priority == highest) datafiles::MergeData(*data, results[i].addenza);
  }
}

// A partial match has lost the texts of its deeper levels, and must not get their extra data.
LL2Data WithoutEmptiedPositions(LL2Data data) {
  // Works on its own copy, so the record of the match keeps its positions. If levels stand at 10,
  // 20 and 30 and the one at 20 has no text, first_empty is 20 and the positions become 10, 0, 0.
  // A level without tags counts as empty too.
  uint32_t first_empty = datafiles::kNoPosition;
  datafiles::ForEachLevel(data, [&](uint16_t, const LL2Level& level) {
    const bool is_empty = std::ranges::all_of(level.tags, &std::string::empty, &LL2Tag::sTagData);
    if (is_empty && level.dwPos != 0) first_empty = std::min(first_empty, level.dwPos);
  });
  datafiles::ForEachLevel(data, [&](uint16_t, LL2Level& level) {
    if (level.dwPos >= first_empty) level.dwPos = 0;
  });
  return data;
}

// Whether the match says enough of the address for extra data, beside what its supplements give.
bool IsExactEnough(const ClientSettings& settings, const SLCMatch& match) {
  // Without supplements there is nothing to prefer over the record itself. With them, a match that
  // is not full must reach at least kPartial in the order of MatchCode, and then pass one of the
  // three tests below.
  if (match.supplements.empty() || match.IsFull()) return true;
  if (match.code < MatchCode::kPartial) return false;
  return settings.search_mode == protocol::SearchMode::kDataOnly ||
         (match.match_flags & MatchFlags::kPremisePartial) != 0 ||
         StepsOf(settings.kind).has_extra_data(match);
}

void BuildReferences(const ClientSettings& settings, const SLCMatch& match, const LL2Data& data,
                     const SuppressionResults& suppression, FinalAddress& address) {
  auto add = [&](const LL2Data& record) {
    LL2BuildDataRef(record, address.references.emplace_back());
  };
  // The empty record keeps the first place taken. PrintableRecord reads the front of this list
  // without checking, and the supplements must not move into the place of the address.
  if (!IsExactEnough(settings, match)) {
    add({});
  } else if ((match.match_flags & kAbovePremise) != 0) {
    add(WithoutEmptiedPositions(data));
  } else {
    add(data);
  }
  // The supplements of the match go into the forwarding list as well, since both calls pass the
  // same match.
  for (const LL2Data& supplement : match.supplements) add(supplement);
  for (const protocol::SuppressionResult& result : suppression) add(result.match);
}

// Eight hexadecimal digits. Every American address has them, and a format would be slow.
std::string TextOfFlags(uint32_t flags) {
  std::string digits(8, '0');
  // Fills from the right and stops when no bits are left: 0x1a writes 'a' and then '1', giving
  // "0000001a". Zero leaves the eight zeros.
  for (size_t at = digits.size(); flags != 0; flags >>= 4) {
    digits[--at] = "0123456789abcdef"[flags & 0xF];
  }
  return digits;
}

}  // namespace

void AddFindings(const SLCInstance& instance, std::string_view barcode, SLCMatch& match) {
  const ClientSettings& settings = instance.settings;
  const protocol::ResultMessage& result = instance.search.result;
  if (!barcode.empty()) SLHAddElementText(match.data, false, kFirstFinding, barcode);

  // The lines of a stored address stand where the items would go.
  const bool takes_items =
      match.forwarding_data && !match.forwards_abroad && !IsStoredText(*match.forwarding_data);
  SLCBuildSuppressionItems(settings.suppression_sets, result.suppression, match.address,
                           &match.data);
  // A null record only prevents the merge; the text items of the forwarding address are listed all
  // the same.
  SLCBuildSuppressionItems(settings.suppression_sets, result.redirected_suppression,
                           match.forwarding, takes_items ? &*match.forwarding_data : nullptr);

  if (settings.verification && settings.Traits().notes_corrections) {
    SLHAddElementText(match.data, false, kFirstFinding, TextOfFlags(match.check_flags));
  }
  for (const protocol::KeyResult& key : result.keys) datafiles::MergeData(match.data, key.data);
}

void SLCBuildAddenzaReferences(const SLCInstance& instance, SLCMatch& match) {
  KXAllocating what("SLC: Unable to create Addenza reference array");
  const ClientSettings& settings = instance.settings;
  const protocol::ResultMessage& result = instance.search.result;
  // These positions feed the position entry in SLCBuildMatchInformation. In verification this
  // function leaves them as they are.
  if (!settings.verification) SLHCollectPositions(match.data, match.positions);
  BuildReferences(settings, match, match.data, result.suppression, match.address);
  if (match.forwarding_data) {
    BuildReferences(settings, match, *match.forwarding_data, result.redirected_suppression,
                    match.forwarding);
  }
}

// Both conditions matter: FormatForwarding relies on the finding being there when it copies the
// lines, and a place marks a real address that may also carry findings.
bool IsStoredText(const LL2Data& forwarding) {
  return LL2FindTag(forwarding, kFirstFinding) != nullptr &&
         forwarding.FindObject(datafiles::kPlace) == nullptr;
}

}  // namespace search_client
