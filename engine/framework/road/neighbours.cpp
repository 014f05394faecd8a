// Neighbours in a sorted list that a person could not tell apart. A street that runs through three
// postcodes has three positions in the data; it becomes one entry that has all three, and a step
// into it lists what lies below any of them.
#include <algorithm>
#include <set>

#include "engine/datafiles/records/merge.h"
#include "engine/datafiles/records/walks.h"
#include "engine/framework/layout_table.h"
#include "engine/framework/picklist/entry_order.h"
#include "engine/framework/road/road.h"

namespace framework {
namespace {

constexpr size_t kLongestMergedPostcode = 38;

// The entries of an address book have no position, and are not the same for that.
bool IsSameAddress(const UFMatch& a, const UFMatch& b) {
  return a.pdwDataObject.size() == 1 && a.KeyPosition() != 0 &&
         a.pdwDataObject == b.pdwDataObject && a.ptData != nullptr && b.ptData != nullptr &&
         RangePremiseTextsAgree(*a.ptData, *b.ptData) && a.sExtraText == b.sExtraText;
}

// Entries without a text yet look like nothing. Only typedown lists premises by a name alone, such
// as the branches of a bank; other engines' texts have all that there is to say.
bool LookAlike(const UFInstance& instance, const UFMatch& a, const UFMatch& b) {
  constexpr int kBaseLetters = 1;
  const bool has_premise = b.ptData != nullptr && HasPremiseLevel(*b.ptData);
  const bool may_be_short = IsTypedown(instance) || instance.dwCurrentEngineID == kSagoraEngine;
  if (has_premise && !may_be_short) return false;
  return !a.sPicklist.empty() && KXLocaleCompare(instance.locale.get(), kBaseLetters,
                                                 a.sPicklist.c_str(), b.sPicklist.c_str()) == 0;
}

bool IsShown(const UFMatch& match, const DDFElementCode& element) {
  return match.pvFormattedAddress != nullptr &&
         std::ranges::any_of(match.pvFormattedAddress->values, [&](const KXFAddr::Value& value) {
           return kernel::ElementsAgree(value.element, element);
         });
}

// The postcode that was typed is remembered: below the entry it tells whether it is an old one.
void KeepTypedPostcode(UFMatch& kept, const LL2Tag& own, const UFMatch& other,
                       const LL2Tag* others) {
  const std::string& text = others != nullptr && others->wMatchNum == 0 ? others->sTagData
                            : own.wMatchNum != 0 ? other.sMergedPostcodeExactMatch
                                                 : own.sTagData;
  if (!text.empty()) kept.sMergedPostcodeExactMatch = text.substr(0, kLongestMergedPostcode);
}

void ForgetDifferences(const UFInstance& instance, UFMatch& kept, const UFMatch& other) {
  constexpr DDFElementCode kWholePostcode = {datafiles::kPostcode, 0, 0};
  datafiles::ForEachTag(*kept.ptData, [&](const DDFElementCode& element, LL2Tag& tag) {
    const LL2Tag* others = LL2FindTag(*other.ptData, element);
    const bool agrees = others != nullptr && CompareTags(instance.locale.get(), tag.sTagData,
                                                         others->sTagData, element.object) == 0;
    if (agrees || IsShown(kept, element)) return;
    if (element == kWholePostcode) KeepTypedPostcode(kept, tag, other, others);
    tag.sTagData.clear();
  });
}

// Gives a final address the text of the layout that shows more of it.
KXStatus Reformat(UFInstance& instance, UFMatch& match) {
  if (!match.Is(entry::kBottom) || match.ptData == nullptr) return 0;
  // Typedown's records are whole already.
  const bool may_lack_texts =
      match.KeyPosition() != 0 && !match.Is(entry::kAlteredData) && !IsTypedown(instance);
  if (may_lack_texts) {
    LL2Data whole;
    RETURN_IF_ERROR(FetchAddressAt(instance, match.KeyPosition(), &whole));
    datafiles::MergeData(whole, *match.ptData);
    *match.ptData = std::move(whole);
  }

  Selection& data = *instance.data;
  RETURN_IF_ERROR(LoadOwnLayout(data, FMTPurpose::kExtra));
  LL2Data address = *match.ptData;
  RETURN_IF_ERROR(SpellOut(data, address, match.sExtraText, true));
  auto formatted = std::make_shared<KXFAddr>();
  const KXStatus status = FMTDispatch(FMTFormatAddress{.instance = data.formatter.get(),
                                                       .layout = data.extra_layout.get(),
                                                       .data = &address,
                                                       .address = formatted.get()});
  if (IsFailure(status)) return status;
  if (!formatted->lines.empty()) match.sPicklist = EntryText(formatted->lines[0].text);
  match.pvFormattedAddress = std::move(formatted);
  return 0;
}

// What becomes of two neighbours. `gone` is the one for which the other stands from now on, if any.
struct PairVerdict {
  const UFMatch* gone = nullptr;
  bool need_longer_texts = false;
};

PairVerdict MergePair(const UFInstance& instance, UFMatch& first, UFMatch& second) {
  if (first.Is(entry::kSpecial) || second.Is(entry::kSpecial)) {
    if (!first.Is(entry::kNoStreet) || !second.Is(entry::kNoStreet)) return {};
    second.AddPositions(first.pdwDataObject);
    return {&first};
  }
  if (IsSameAddress(first, second)) return {first.wScore <= second.wScore ? &first : &second};
  if (!LookAlike(instance, first, second)) return {};

  const bool has_premise = second.ptData != nullptr && HasPremiseLevel(*second.ptData);
  const bool either_is_final = first.Is(entry::kBottom) || second.Is(entry::kBottom);
  if (instance.dwCurrentEngineID != kSagoraEngine && (has_premise || either_is_final)) {
    return {.need_longer_texts = true};
  }
  MergeEntry(instance, second, first);
  return {&first};
}

}  // namespace

void MergeEntry(const UFInstance& instance, UFMatch& kept, const UFMatch& other) {
  KXAllocating what("reallocting data objetc array");
  kept.AddPositions(other.pdwDataObject);
  kept.nothing_below = kept.nothing_below && other.nothing_below;
  if (kept.ptData == nullptr || other.ptData == nullptr) return;
  if (kept.Is(entry::kAliasMatch) && !other.Is(entry::kAliasMatch)) {
    kept.dwFlags &= ~entry::kAliasMatch;
    *kept.ptData = *other.ptData;
  } else {
    ForgetDifferences(instance, kept, other);
  }
}

KXStatus MergeNeighbours(UFInstance& instance) {
  UFPicklist& list = *instance.current;
  Entries& held = list.entries;
  std::set<const UFMatch*> too_short;
  for (size_t second = 1; second < held.size();) {
    const auto [gone, need_longer_texts] = MergePair(instance, *held[second - 1], *held[second]);
    if (need_longer_texts) too_short.insert({held[second - 1].get(), held[second].get()});
    if (gone == nullptr) {
      ++second;
      continue;
    }
    too_short.erase(gone);
    // The entry that stays meets its new neighbour on the side of the one that went.
    const size_t place = gone == held[second].get() ? second : second - 1;
    held.erase(held.begin() + static_cast<ptrdiff_t>(place));
    if (list.dwMatches > 0) --list.dwMatches;
    second = std::max<size_t>(place, 1);
  }
  for (const auto& match : held) {
    if (too_short.contains(match.get())) RETURN_IF_ERROR(Reformat(instance, *match));
  }
  return 0;
}

}  // namespace framework
