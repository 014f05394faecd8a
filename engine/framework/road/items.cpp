// Reading single entries of the list that the caller sees, be it the framework's or the engine's.
#include <algorithm>

#include "engine/framework/moniker/state.h"
#include "engine/framework/picklist/entry_text.h"
#include "engine/framework/road/road.h"
#include "engine/framework/trace_dump.h"

namespace framework {
namespace {

// The person is told of a changed postcode once on the way to an address.
bool RecodeWasShown(const UFInstance& instance) {
  // Both trails are searched: the initial lists up to the first empty one, then the framework's
  // own steps. The second walk begins at the entry above the current list, so an entry's own flag
  // does not count against it when it is read again.
  for (const InitialList& list : instance.search.initial.lists) {
    if (list.entries.empty()) break;
    const InitialList::Entry* chosen = list.SteppedInto();
    if (chosen != nullptr && (chosen->flags & entry::kPostcodeRecode) != 0) return true;
  }
  for (const UFMatch* step = instance.current->ptStepFrom; step != nullptr;
       step = step->ptHead->ptStepFrom) {
    if (step->Is(entry::kPostcodeRecode)) return true;
  }
  return false;
}

// Former postcodes are alternative names of the present one. `typed` is one that a merged entry
// above has matched.
bool WasFoundByFormerPostcode(const LL2Tag& tag, std::string_view typed) {
  // With a recorded match number, that number alone decides. Otherwise the typed postcode from the
  // merged entry above is looked for.
  const std::string& text = tag.sTagData;
  if (datafiles::FirstName(text).empty()) return false;
  if (tag.wMatchNum != datafiles::kUnmatched) {
    return IsAlternativeName(text, tag.wMatchNum);
  }
  // The separator in front means that only a later group can match, not the present postcode at
  // the start of the text. Just the beginning of the group is compared.
  return !typed.empty() && text.find(datafiles::kNextGroup + std::string(typed)) != text.npos;
}

bool IsPostcodeRecode(const UFInstance& instance, const LL2Data* address) {
  const LL2Object* postcode = address ? UFFindObject(*address, datafiles::kPostcode) : nullptr;
  if (postcode == nullptr) return false;
  const UFMatch* above = instance.current->ptStepFrom;
  const std::string_view typed = above ? above->sMergedPostcodeExactMatch : std::string_view();
  for (const LL2Level& level : postcode->levels) {
    for (const LL2Tag& tag : level.tags) {
      // The first tag found by a former postcode settles the matter; further tags could not change
      // the answer.
      if (WasFoundByFormerPostcode(tag, typed)) return !RecodeWasShown(instance);
    }
  }
  return false;
}

KXStatus ReadOwnItem(UFInstance& instance, UFGetItem& request) {
  UFPicklist& list = *instance.current;
  const auto index = static_cast<uint32_t>(request.entry);
  // A negative entry has become a very large unsigned number by the cast, so this one comparison
  // turns it down as well.
  if (index >= list.dwExactMatches()) return KXReportError(kItemOutOfRange, "Get Address");
  UFMatch& match = *list.entries[index];
  // The flag is kept on the entry itself, where RecodeWasShown finds it once the caller has
  // stepped below.
  if (IsPostcodeRecode(instance, match.ptData.get())) match.dwFlags |= entry::kPostcodeRecode;

  // Engines do not say which of their addresses are of persons.
  const bool is_person =
      match.Is(entry::kPerson) || (match.ptData && UFFindObject(*match.ptData, datafiles::kName));
  // The caller gets kPerson for final entries only. The entry keeps its own flag, because stepping
  // into it uses that flag to decide whether residents are grouped.
  request.flags = match.dwFlags & ~entry::kPerson;
  if (is_person && match.Is(entry::kBottom)) request.flags |= entry::kPerson;
  if (match.ptData != nullptr && ChosenRun(*match.ptData) != nullptr)
    request.flags &= ~entry::kRange;
  // A placeholder in a flattened search becomes selectable text if a premise was typed: it loses
  // kDummy and gets a plain text. Outside a flattened search it gets the plain text but stays a
  // dummy. Flattened without a typed premise, it is left as it is. This has to come before the
  // text is copied into the request.
  if (match.Is(entry::kDummy)) {
    const bool flattened = instance.search.Has(search_flag::kFlattened);
    const bool has_typed_premise = flattened && !match.sExtraText.empty();
    if (has_typed_premise) request.flags &= ~entry::kDummy;
    if (has_typed_premise || !flattened) SetPlainText(ListContextOf(instance), list, match);
  }
  request.text = match.sPicklist;
  request.score = match.wScore;
  request.value = match.value;
  request.match_information = match.match_information;
  request.unused_input = match.unused_input;
  if (index + 1 == list.dwExactMatches()) TraceDump(instance, "ufout_FormatPicklistItem");
  return 0;
}

// `held` is the number of results that the engine has ready, so valid entries run from 0 to held -
// 1.
KXStatus ReadEngineItem(UFInstance& instance, uint32_t held, UFGetItem& request) {
  UFEngineResult result{.index = static_cast<uint32_t>(request.entry)};
  if (result.index >= held) return KXReportError(kItemOutOfRange, "PickItem");
  RETURN_IF_ERROR(UFEngineDispatch(instance, result));
  request.flags = result.flags;
  if (IsPostcodeRecode(instance, result.data)) request.flags |= entry::kPostcodeRecode;
  request.text = EntryText(result.text);
  // Each control character becomes one blank, so the text keeps its length.
  std::ranges::replace_if(
      request.text, [](char c) { return (kernel::CharClass(c) & kCharControl) != 0; }, ' ');
  request.score = result.score;
  request.value = result.value;
  request.match_information = result.match_information;
  request.unused_input = result.unused_input;

  // Recorded after the recode flag is set, since RecodeWasShown later reads the flags from this
  // record. A level that has no initial list records nothing.
  if (InitialList* initial = instance.search.initial.AtLevel(instance.steps.top())) {
    initial->RecordEntry(result.index, request.flags, request.text, request.score);
  }
  if (result.index + 1 == held) TraceDump(instance, "ufout_FormatPicklistItem");
  return 0;
}

// The state comes from the framework's entry or from the engine, depending on who handles the
// list. A negative entry has no state of its own, and MonikerForEntry gets an empty span. The span
// owns no bytes, so it must be used while its source still holds them.
KXStatus EntryMoniker(UFInstance& instance, UFEntryMoniker& request) {
  request.moniker.clear();
  std::span<const uint8_t> state;
  if (request.entry >= 0 && instance.search.bHandling) {
    const UFMatch* match = nullptr;
    RETURN_IF_ERROR(EntryAt(instance, request.entry, &match));
    state = match->state;
  } else if (request.entry >= 0) {
    UFEngineResult result{.index = static_cast<uint32_t>(request.entry)};
    RETURN_IF_ERROR(UFEngineDispatch(instance, result));
    state = result.state;
  }
  return MonikerForEntry(instance, request.entry, state, request.room, &request.moniker);
}

// Empty unless the address fits on one line of the partial layout.
KXStatus PartialAddressText(UFInstance& instance, int32_t index, std::string* text) {
  std::optional<UFAddress> address;
  RETURN_IF_ERROR(AddressAt(instance, index, false, &address));
  // Having no address is no failure: the text stays empty, and ResultText takes that as the sign
  // to try its next source.
  if (!address) return 0;
  UFFormatAddress format{.instance = &instance,
                         .address = &*address,
                         .selector = UFFormatAddress::Selector::kPartialLayout};
  RETURN_IF_ERROR(FormatAddress(instance, format));
  // Blank lines go before the count, so "", "12 High Street", "" counts as one line and is used,
  // while two filled lines give no text.
  std::erase_if(format.lines, [](const KXFAddr::Line& line) { return line.text.empty(); });
  if (format.lines.size() == 1) *text = std::move(format.lines[0].text);
  return 0;
}

// Zero means that there is no position. For a verifying engine with match information the position
// comes from there, and the last item of that type wins; an item whose value is not a uint32_t is
// passed over.
uint32_t KeyPositionOf(const UFInstance& instance, const UFMatch& match) {
  if (!IsAddressEntry(match)) return 0;
  if (!Verifies(instance.dwCurrentEngineID) || match.match_information.empty()) {
    return match.Is(entry::kDontFormat) ? 0 : match.KeyPosition();
  }
  uint32_t position = 0;
  for (const UFMatchInformation& item : match.match_information) {
    const uint32_t* number = std::get_if<uint32_t>(&item.value);
    if (item.type == kKeyPositionInformation && number != nullptr) position = *number;
  }
  return position;
}

}  // namespace

KXStatus EntryAt(const UFInstance& instance, int32_t index, const UFMatch** match) {
  const UFPicklist& list = *instance.current;
  // The signed size matters: against an unsigned one, -1 would turn into a huge number and be
  // refused instead of meaning the entry stepped from. That entry can be null, so callers that
  // pass a negative index must check for it.
  if (index >= std::ssize(list.entries)) return KXReportError(kItemOutOfRange, "Get Address");
  *match = index < 0 ? NearestStepFrom(list) : list.entries[static_cast<size_t>(index)].get();
  return 0;
}

// bHandling is tested again after BringResults, which works on the instance and may leave the list
// with the framework. `held` is read only when the engine still has the list.
KXStatus ufout_FormatPicklistItem(UFInstance& instance, UFGetItem& request) {
  ListCount count;
  if (!instance.search.bHandling) RETURN_IF_ERROR(BringResults(instance, &count));
  return instance.search.bHandling ? ReadOwnItem(instance, request)
                                   : ReadEngineItem(instance, count.held, request);
}

// Tries its sources in turn: the address on one line, then the entry's pick list text, and for a
// special entry the text of the step above. With a negative index only typedown has something to
// fall back on, the text it stepped in with; elsewhere the result is empty and still a success.
KXStatus ResultText(UFInstance& instance, int32_t index, std::string* text) {
  text->clear();
  RETURN_IF_ERROR(PartialAddressText(instance, index, text));
  if (!text->empty()) return 0;
  if (index < 0) {
    if (IsTypedown(instance)) *text = instance.search.stepped_in_text;
    return 0;
  }

  UFGetItem item{.instance = &instance, .entry = index};
  RETURN_IF_ERROR(ufout_FormatPicklistItem(instance, item));
  if ((item.flags & entry::kSpecial) == 0) {
    *text = std::move(item.text);
    // A pick list has the postcode in a column of its own.
    if (const size_t tab = text->find('\t'); tab != text->npos) {
      // Only the first tab is replaced. With ", " as separator, "12 High Street\tAB1 2CD" becomes
      // "12 High Street, AB1 2CD"; an empty separator gives a blank, so that the two parts do not
      // run together.
      const std::string& separator = FMTGetLayoutElementSeparator(*instance.data->partial_layout);
      text->replace(tab, 1, separator.empty() ? " " : separator);
    }
    return 0;
  }
  // An entry that is no address shows how far the search has come.
  const KXStatus status = instance.steps.top() >= 0 ? ResultText(instance, kSteppedFrom, text) : 0;
  // Here kItemOutOfRange concerns the step above and not the caller's entry, which has been read
  // by now. It leaves the text empty; other failures are passed on.
  return status == kItemOutOfRange ? 0 : status;
}

}  // namespace framework

KXStatus UFDispatch(UFGetItem& request) {
  return WithInstance(request, framework::Needs::kEngine, framework::ufout_FormatPicklistItem);
}

KXStatus UFDispatch(UFEntryMoniker& request) {
  return WithInstance(request, framework::Needs::kEngine, framework::EntryMoniker);
}

KXStatus UFDispatch(UFResultText& request) {
  return WithInstance(request.instance, framework::Needs::kEngine, [&](UFInstance& instance) {
    return framework::ResultText(instance, request.entry, &request.text);
  });
}

KXStatus UFDispatch(UFKeyPosition& request) {
  // Set first, so that a failure or an entry that is not there leaves zero.
  request.position = 0;
  return WithInstance(request.instance, framework::Needs::kEngine, [&](UFInstance& instance) {
    const UFMatch* match = nullptr;
    RETURN_IF_ERROR(framework::EntryAt(instance, request.entry, &match));
    if (match != nullptr) request.position = framework::KeyPositionOf(instance, *match);
    return 0;
  });
}
