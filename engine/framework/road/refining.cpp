// The framework's own refinement: which list a text is refined from, and whether that is done at
// the client, by the server, or by accepting the text as it is typed.
#include <algorithm>
#include <functional>

#include "engine/datafiles/records/walks.h"
#include "engine/datafiles/scans/charmap.h"
#include "engine/framework/input/step_prompt.h"
#include "engine/framework/picklist/entry_order.h"
#include "engine/framework/picklist/entry_text.h"
#include "engine/framework/picklist/grouping.h"
#include "engine/framework/picklist/refinement.h"
#include "engine/framework/road/road.h"
#include "engine/framework/trace_dump.h"
#include "engine/indexes/house_numbers/comparison.h"
#include "kernel/text/scanning.h"
#include "kernel/text/text.h"

namespace framework {
namespace {

// Typedown knows what "12", "Rue St-Georges" or "rd" means, which no entry of the list fits. "xyz"
// it does not know either: where nothing was found in a whole list, that remains so.
KXStatus AskTypedown(UFInstance& instance, std::string_view text, bool* found_nothing) {
  UFPicklist& list = ListToRefineFrom(*instance.current);
  BeginRefinement(instance, list, text).ptMatchedElem.clear();
  UFEngineRefine refine{.text = std::string(text)};
  RETURN_IF_ERROR(UFEngineDispatch(instance, refine));
  *found_nothing = *found_nothing && !refine.found && list.extent() == Extent::kWhole;
  return *found_nothing ? 0 : CollectResults(instance);
}

// Who finds the entries for a text.
enum class Answerer {
  kNobody,  // the text says nothing, or nothing new: the list stays
  kPerson,  // who has marked it as right
  kClient,  // from the entries that it holds
  kServer,  // below the entry that was stepped into
  kTypedown,
};

// Typedown's list holds only what begins with its text, and perhaps not all of that.
bool NeedsTypedown(const UFInstance& instance, const UFPicklist& list, std::string_view text) {
  if (!IsTypedown(instance)) return false;
  if (&list == instance.crude && !text.starts_with(list.sSearch)) return true;
  if (TypedownHasMore(instance, list)) return true;

  // Only the engine finds "12 hi", "PO Box 7" and "RR 1 Box 7", however few the streets are.
  return kernel::HasDigit(text) && RefinesTypedownsList(instance);
}

// The first list of other engines lies below no position that the server could search.
bool NeedsServer(const UFInstance& instance, const UFPicklist& list) {
  return list.extent() != Extent::kWhole && (IsTypedown(instance) || list.ptStepFrom != nullptr);
}

// "11#" is to be accepted as typed; in "35 #02-01" the mark is part of a unit's number.
bool IsForced(const UFInstance& instance, std::string_view text) {
  return instance.cForceAccept != 0 && kernel::Trim(text).ends_with(instance.cForceAccept) &&
         instance.data->ActiveLayout().options.AllowPartialAddress;
}

// The list is the one from which the text is refined, and the current one.
Answerer WhoAnswers(const UFInstance& instance, const UFPicklist& list, std::string_view text) {
  const bool shows_all = instance.options.dwThreshold == instance.show_all_threshold;
  const bool is_same_text = text == list.sSearch && !text.empty() && !shows_all &&
                            !instance.search.Has(search_flag::kFromMoniker);
  if (is_same_text) return Answerer::kNobody;
  if (NeedsTypedown(instance, list, text)) return Answerer::kTypedown;

  const bool needs_server = NeedsServer(instance, list);
  const bool says_something = kernel::HasAlnum(text);
  const bool asks_for_all = shows_all && (needs_server || !text.empty());
  const bool has_addresses = !list.entries.empty() && !list.entries[0]->pdwDataObject.empty();
  const bool has_source = instance.steps.top() >= 0 || has_addresses;
  if (!has_source || !(says_something || asks_for_all)) return Answerer::kNobody;
  if (IsForced(instance, text)) return Answerer::kPerson;
  return needs_server ? Answerer::kServer : Answerer::kClient;
}

// Whether the data may have below the list what the client has not found in it: the flats of a
// house, which it looks through only for ranges and groups.
bool HasMoreBelow(const UFPicklist& list) {
  return std::ranges::any_of(list.entries, [](const auto& held) {
    if (held->Is(entry::kBottom | entry::kCantSelect | entry::kSpecial)) return false;
    return held->heads_group ? HasMoreBelow(held->children)
                             : !held->Is(entry::kRange) && !held->nothing_below;
  });
}

// Who may know a text for which the client has found nothing.
Answerer WhoMayKnowMore(const UFInstance& instance, const UFPicklist& list) {
  // The server stops at what a text fits: "1" finds a town's ZIP Codes, "16" a box below one.
  const UFPicklist* cruder = RefinedFrom(list);
  const bool was_found_by_server = cruder != nullptr && NeedsServer(instance, *cruder);
  const bool is_typedowns = IsTypedown(instance) && list.ptStepFrom == nullptr;
  const bool may_lie_deeper = !is_typedowns && HasMoreBelow(list);
  const bool may_be_missing = instance.data->bDataIncomplete;  // it stands for any premise then
  return was_found_by_server || may_lie_deeper || may_be_missing ? Answerer::kServer
                                                                 : Answerer::kNobody;
}

// An entry of the text as it was typed, below all that is known of the address. The list's own text
// has lost its accents, and in some data its hyphens.
KXStatus AddForcedEntry(UFInstance& instance, UFPicklist& list) {
  const std::string_view typed = instance.search.sSearch;
  const std::string text(kernel::Trim(typed.substr(0, typed.rfind(instance.cForceAccept))));
  list.Filled(Extent::kWhole);
  if (text.empty()) return 0;

  KXAllocating what("allocating forced match");
  auto forced = std::make_unique<UFMatch>();
  forced->dwFlags = entry::kBottom | entry::kForced;
  forced->sPicklist = forced->sExtraText = text;
  RETURN_IF_ERROR(TakeAddressSteppedInto(instance, *forced));
  list.Add(std::move(forced));
  list.dwMatches = 1;
  return 0;
}

// A text may also mean what lies below the members of a range, such as their flats or residents.
KXStatus FetchBelowRanges(UFInstance& instance, UFPicklist& list) {
  for (const auto& range : list.entries) {
    const bool is_open =
        range->Is(entry::kRange) && !range->Is(entry::kBottom | entry::kCantSelect);
    const bool is_known =
        range->nothing_below || range->heads_group || range->children.extent() != Extent::kUnknown;
    if (!is_open || is_known) continue;
    range->children.ptStepFrom = range.get();
    range->children.ptParent = &list;
    const VisitingList visit(instance, range->children);
    RETURN_IF_ERROR(
        ufin_GetDataFromServer(instance, wire::DataMode::kStepIn, range->pdwDataObject, true));
    if (!instance.search.Has(search_flag::kFlattened)) {
      GroupPicklist(ListContextOf(instance), range->children);
    }
  }
  return 0;
}

// Behind the entry for the addresses without a street, nobody has looked yet.
KXStatus FetchAddressesWithoutStreet(UFInstance& instance, UFPicklist& list) {
  for (const auto& held : list.entries) {
    const bool is_known = held->children.extent() != Extent::kUnknown;
    if (held->Is(entry::kNoStreet) && held->ptData == nullptr && !is_known) {
      RETURN_IF_ERROR(OpenChildList(instance, list, *held));
    }
  }
  return 0;
}

// "pob12" and "p.o. box 12" are "PO Box 12"; "Poble Nou 12" is not. A blank at the end stays: the 1
// in front of it is finished, and no 10.
std::string WithPoBoxSpeltOut(std::string_view typed) {
  std::string text(typed);
  LL2NormaliseText(text, datafiles::TextKind::kSearch);
  const size_t number = std::min(text.find_first_of("0123456789"), text.size());
  std::string word = text.substr(0, number);
  std::erase(word, ' ');
  const bool is_box = word.starts_with("POB") && std::string_view("POBOX").starts_with(word);
  return is_box ? "PO Box " + text.substr(number)
                : std::string(typed.substr(kernel::SkipBlanks(typed, 0)));
}

// The a of "chapel row a" may begin its postcode, or be the house A there.
KXStatus AddHouseOfLetter(UFInstance& instance, UFPicklist& refined) {
  const std::string_view text = kernel::Trim(refined.sSearch);
  const size_t letter = kernel::WordStart(text, text.size());
  if (letter == 0 || letter + 1 != text.size() || !kernel::IsAnyLetter(text.back())) return 0;
  const std::string_view name = kernel::Trim(text.substr(0, letter));
  const auto street = std::ranges::find_if(refined.entries, [&](const auto& held) {
    return held->ptData != nullptr && HasStreet(*held->ptData) &&
           kernel::EqualNoCase(held->sPicklist, name);
  });
  if (street == refined.entries.end()) return 0;

  UFPicklist houses;
  houses.ptStepFrom = street->get();
  houses.ptParent = &refined;
  const VisitingList visit(instance, houses);
  RETURN_IF_ERROR(SearchAtServer(instance, {.text = std::string(text.substr(letter)),
                                            .positions = (*street)->pdwDataObject,
                                            .elements = {{datafiles::kPremise, 0}},
                                            .threshold = instance.options.dwThreshold,
                                            .matching_option = instance.data->bExpandRanges}));
  const house_numbers::Number number{.counts = house_numbers::Counts::kHouse,
                                     .value = text.substr(letter)};
  const house_numbers::Habits& habits = *instance.data->habits;
  for (auto& house : houses.entries) {
    const house_numbers::Answer answer =
        house_numbers::AnswerOfHouse({habits, {&number, 1}, &number}, *house->ptData);
    const bool is_meant = answer.verdict == house_numbers::Verdict::kWhole;  // and no Annexe
    if (is_meant) refined.Add(std::move(house));
  }
  return 0;
}

// Whether the text is "suite 3", and no entry is called a suite. Units go by many words, so that a
// Unit 3 was found.
bool NamesOtherUnit(const house_numbers::TypedNumbers& typed, const UFPicklist& refined) {
  const std::string_view word = typed.AreWithinHouse() ? typed.All().front().word : "";
  return word.size() > 1 && std::ranges::none_of(refined.entries, [&](const auto& held) {
           return kernel::HoldsWords(held->sPicklist, word);
         });
}

// A name may also be that of a firm or flat in one of the houses: there is another Tesco.
// `not_held` tells how many are too many to be listed.
KXStatus AddNamedWithin(UFInstance& instance, const UFPicklist& list, UFPicklist& refined,
                        uint32_t* not_held) {
  const std::string& text = refined.sSearch;
  const house_numbers::TypedNumbers numbers(*instance.data->habits, text);
  const bool is_name =
      kernel::HasLetter(text) && (numbers.All().empty() || NamesOtherUnit(numbers, refined));
  if (!is_name || refined.entries.empty() || list.ptStepFrom == nullptr || !HasMoreBelow(list)) {
    return 0;
  }
  UFPicklist within;
  within.ptParent = list.ptParent;
  within.ptStepFrom = list.ptStepFrom;
  within.dwStepFromOffset = list.dwStepFromOffset;
  within.sSearch = text;
  const VisitingList visit(instance, within);
  RETURN_IF_ERROR(ufin_SendSearchToServer(instance));
  *not_held = within.dwMatches - std::min(within.dwMatches, HeldAddresses(within));
  for (auto& found : within.entries) {
    // What lies in an entry that the text has found is a step away.
    const bool is_new = std::ranges::none_of(refined.entries, [&](const auto& held) {
      return HoldsPosition(*found->ptData, held->KeyPosition());
    });
    if (is_new) refined.Add(std::move(found));
  }
  return 0;
}

// The text without what all of the list has in common: "200 Apt 5" for "200 Main St Apt 5" in the
// list of Main St.
std::optional<std::string> OwnPartOf(const UFInstance& instance, const UFPicklist& list,
                                     std::string_view text, bool whole_names = false) {
  const auto held = std::ranges::find_if(
      list.entries, [](const auto& match) { return match->ptData != nullptr; });
  if (held == list.entries.end()) return {};
  return WithoutKnownNames(ListContextOf(instance), list.ptMatchedElem, *(*held)->ptData, text,
                           whole_names);
}

// The entry that a text names with the place where it lies: "high street, anytown".
const UFMatch* EntryBeforePlace(const UFInstance& instance, const UFPicklist& list,
                                std::string_view text, bool place_is_whole) {
  const bool begins_with_entry =
      RefinesTypedownsList(instance) && std::ranges::any_of(list.entries, [&](const auto& held) {
        return held->sPicklist.size() < text.size() &&
               kernel::StartsWithNoCase(text, held->sPicklist);
      });
  if (!begins_with_entry) return nullptr;
  std::string own = OwnPartOf(instance, list, text, place_is_whole).value_or("");
  own.resize(kernel::SkipBackWhile(own, own.size(), std::not_fn(kernel::IsAlnum)));
  const auto named = std::ranges::find_if(list.entries, [&](const auto& held) {
    return !own.empty() && kernel::EqualNoCase(held->sPicklist, own);
  });
  return named != list.entries.end() ? named->get() : nullptr;
}

// In "high street sample" a county may have been begun as well as the name of a firm there.
void AddEntryBeforePlace(const UFInstance& instance, const UFPicklist& list, UFPicklist& refined) {
  const UFMatch* named = EntryBeforePlace(instance, list, refined.sSearch, false);
  const bool is_new = named != nullptr && std::ranges::none_of(refined.entries, [&](auto& held) {
                        return held->KeyPosition() == named->KeyPosition();
                      });
  if (is_new) refined.Add(CopyEntry(*named, Children::kCopy));
}

KXStatus RefineAtClient(UFInstance& instance, UFPicklist& list, std::string_view text,
                        UFPicklist& refined) {
  RETURN_IF_ERROR(FetchBelowRanges(instance, list));
  RETURN_IF_ERROR(FetchAddressesWithoutStreet(instance, list));
  const ListContext context = ListContextOf(instance);
  RefineEntries(context, list, WithPoBoxSpeltOut(text), refined);
  AddEntryBeforePlace(instance, list, refined);
  if (RefinesTypedownsList(instance)) RETURN_IF_ERROR(AddHouseOfLetter(instance, refined));
  uint32_t not_held = 0;
  RETURN_IF_ERROR(AddNamedWithin(instance, list, refined, &not_held));
  refined.dwMatches = HeldAddresses(refined) + not_held;
  refined.Filled(not_held > 0 ? Extent::kPart : Extent::kWhole);

  SortPicklist(context, refined);
  RETURN_IF_ERROR(MergeNeighbours(instance));
  SortPicklist(context, refined, {.merge = true});
  ClearScoresBelowFirstList(instance);
  refined.dwMatches = HeldAddresses(refined) + not_held;
  return FormatTexts(context, refined);
}

KXStatus RefineByOwnNames(UFInstance& instance, UFPicklist& list, UFPicklist& refined) {
  const std::string typed = refined.sSearch;
  auto refine = [&](const std::string& text) -> KXStatus {
    if (text.empty() || !refined.entries.empty()) return 0;
    return RefineAtClient(instance, list, text, refined);
  };
  // In "chertsey hall, heriot road, chertsey" the first part may have names of the others.
  size_t comma = typed.find(',');
  while (comma != typed.npos && OwnPartOf(instance, list, typed.substr(comma)) != "") {
    comma = typed.find(',', comma + 1);
  }
  if (comma != typed.npos) RETURN_IF_ERROR(refine(typed.substr(0, comma) + ' '));
  return refine(OwnPartOf(instance, list, typed).value_or(""));
}

KXStatus RefineList(UFInstance& instance, UFPicklist& list, std::string_view text,
                    Answerer answerer) {
  UFPicklist& refined = BeginRefinement(instance, list, text);
  if (answerer == Answerer::kPerson) return AddForcedEntry(instance, refined);
  if (answerer == Answerer::kClient) {
    // Firms in a street may have the town's name.
    const UFMatch* named = EntryBeforePlace(instance, list, refined.sSearch, true);
    const std::string& name = named != nullptr ? named->sPicklist : refined.sSearch;
    RETURN_IF_ERROR(RefineAtClient(instance, list, name, refined));
    if (refined.entries.empty()) RETURN_IF_ERROR(RefineByOwnNames(instance, list, refined));
    if (!refined.entries.empty()) return 0;
    answerer = WhoMayKnowMore(instance, list);
  }
  if (answerer == Answerer::kServer) {
    RETURN_IF_ERROR(ufin_SendSearchToServer(instance));
    if (list.extent() != Extent::kWhole || refined.dwMatches > 0) return 0;
  }
  // "high" in the High Street says nothing new. Typedown has more than its list shows.
  const bool says_nothing =
      !RefinesTypedownsList(instance) && OwnPartOf(instance, list, refined.sSearch) == "";
  return says_nothing ? RefineAtClient(instance, list, {}, refined) : 0;
}

KXStatus RefineByText(UFInstance& instance, std::string_view text, bool* found_nothing) {
  UFPicklist& list = ListToRefineFrom(*instance.current);
  instance.current = &list;
  const Answerer answerer = WhoAnswers(instance, list, text);
  list.ptRefine.reset();
  if (RefinesTypedownsList(instance)) instance.search.ptMatchedByEngine = list.ptMatchedElem;
  *found_nothing = false;
  if (answerer == Answerer::kTypedown) return AskTypedown(instance, text, found_nothing);
  const bool refines = answerer != Answerer::kNobody;
  const KXStatus status = refines ? RefineList(instance, list, text, answerer) : 0;
  *found_nothing = refines && status == 0 && instance.current->entries.empty() &&
                   instance.current->dwMatches == 0;
  return status;
}

// In a street, or in one of several streets that the first list has.
bool ListsHouses(const UFPicklist& list) {
  auto has_street = [](const LL2Data& address) {
    return HasStreet(address) || HasPremiseLevel(address);
  };
  if (const LL2Data* above = NearestStepFromAddress(list)) return has_street(*above);
  return std::ranges::all_of(CrudestList(list).entries, [&](const auto& held) {
    return held->ptData == nullptr || has_street(*held->ptData);
  });
}

// Whether the first part of a text may stand for it all. In a town's list a number alone doesn't:
// there are houses 12, but none in "12 hig". Yet "12 fl" may become "12 flat 2 High Street".
bool SaysEnough(const UFInstance& instance, std::string_view text, std::string_view part) {
  const house_numbers::Habits& habits = *instance.data->habits;
  return ListsHouses(*instance.current) || !house_numbers::TypedNumbers(habits, part).AreAll() ||
         house_numbers::MayNameNumber(habits, kernel::Trim(text.substr(part.size())));
}

bool LiesInPostcode(const UFMatch& held, std::string_view begun) {
  const auto begins_so = [&](const DDFElementCode& element, std::string_view text) {
    if (element.object != datafiles::kPostcode) return false;
    return kernel::StartsWithNoCase(kernel::Only(text, kernel::IsAlnum), begun);
  };
  return held.ptData != nullptr && datafiles::AnyText(*held.ptData, begins_so);
}

// "flat 2, 25 ab1 2cd": the postcode at the end, which may still be being typed, says where that
// lies.
KXStatus RefineInPostcode(UFInstance& instance, std::string_view text, bool* found_nothing) {
  constexpr size_t kMostWords = 2;
  const house_numbers::TypedNumbers numbers(*instance.data->habits, text);
  size_t start = text.size();
  for (size_t words = 0; words < kMostWords && *found_nothing; ++words) {
    start = kernel::WordStartBefore(text, start);
    const house_numbers::Number* number = numbers.At(start);
    const bool goes_on = number != nullptr && number->counts != house_numbers::Counts::kNothing &&
                         number->whole.data() != text.data() + start;
    if (goes_on) return 0;                               // "200 1/2", "flat 2, 59"
    const std::string_view own = text.substr(0, start);  // with a blank, as it is finished
    const std::string postcode = kernel::Only(text.substr(start), kernel::IsAlnum);
    if (!kernel::HasAlnum(own) || postcode.empty()) return 0;
    if (!MayBePostcode(postcode) && !kernel::HasDigit(own)) return 0;  // "hoofd 9"
    const UFPicklist* list = &ListToRefineFrom(*instance.current);
    RETURN_IF_ERROR(RefineByText(instance, own, found_nothing));
    UFPicklist& refined = *instance.current;
    if (&refined == list) return 0;
    refined.sSearch = EntryText(text);
    if (refined.extent() != Extent::kWhole && SaysEnough(instance, text, own)) continue;
    std::erase_if(refined.entries,
                  [&](const auto& held) { return !LiesInPostcode(*held, postcode); });
    refined.dwMatches = HeldAddresses(refined);
    *found_nothing = refined.entries.empty();
    if (*found_nothing) refined.Filled(Extent::kWhole);
  }
  return 0;
}

// "12395-2000" in a list that lies all in 12395: what is known already can be typed as it is shown.
KXStatus RefineByPostcode(UFInstance& instance, std::string_view text, bool* found_nothing) {
  UFPicklist& list = ListToRefineFrom(*instance.current);
  if (list.extent() != Extent::kWhole || text.find('-') == text.npos) return 0;
  UFPicklist& refined = BeginRefinement(instance, list, text);
  refined.ptMatchedElem = UnmatchedElements(instance.data->Elements(), {});
  std::erase_if(refined.ptMatchedElem, [](const DDFElementCode& element) {
    return element.object == datafiles::kPostcode;
  });
  std::string parts(text);  // of which each is a text of its own
  std::ranges::replace(parts, '-', ' ');
  RETURN_IF_ERROR(RefineAtClient(instance, list, parts, refined));
  refined.ptMatchedElem = list.ptMatchedElem;
  for (const auto& held : refined.entries) ForgetText(*held);
  *found_nothing = refined.entries.empty();
  return FormatTexts(ListContextOf(instance), refined);
}

// Nothing has all of "25 flat 9", but its number leads the way.
KXStatus RefineByLeadingPremise(UFInstance& instance, std::string_view text) {
  std::string premise(LeadingPremise(*instance.data->habits, text));
  UFPicklist& list = ListToRefineFrom(*instance.current);
  const bool needs_server = NeedsServer(instance, list);
  const bool can_refine = list.extent() == Extent::kWhole || needs_server;
  if (premise.empty() || !can_refine || !SaysEnough(instance, text, premise)) return 0;
  premise += ' ';  // which is finished: the 1 of "1, Rose House" is no 12
  UFPicklist& refined = BeginRefinement(instance, list, premise);
  if (!needs_server) RETURN_IF_ERROR(RefineAtClient(instance, list, premise, refined));
  const bool may_lie_deeper = refined.entries.empty() && !RefinesTypedownsList(instance) &&
                              WhoMayKnowMore(instance, list) == Answerer::kServer;
  if (needs_server || may_lie_deeper) RETURN_IF_ERROR(ufin_SendSearchToServer(instance));
  refined.sSearch = EntryText(text);
  return 0;
}

// Whether an entry below a house is the house's own address: it names nothing further there, as the
// firm that runs the Station Hotel.
bool IsItself(const LL2Data& house, const LL2Data& below) {
  const auto is_known = [&](const LL2Tag& tag) {
    return datafiles::AnyText(
        house, [&](const DDFElementCode&, std::string_view name) { return name == tag.sTagData; });
  };
  return std::ranges::all_of(below.objects, [&](const LL2Object& object) {
    const bool tells_apart = (MaskOf({object.type}) & kPremiseLevel) != 0;
    return !tells_apart || std::ranges::all_of(object.levels, [&](const LL2Level& level) {
      return HoldsPosition(house, level.dwPos) ||
             (!level.tags.empty() && std::ranges::all_of(level.tags, is_known));
    });
  });
}

// "83" says all of a house: what a step into it would show next, its flats and firms, is listed
// with it. Where the house is an address itself, that takes its place. Residents stay a step away.
KXStatus AddWhatLiesIn(UFInstance& instance, UFPicklist& refined) {
  const auto is_typed_whole = [](const auto& held) { return held->typed_whole; };
  const auto typed = std::ranges::find_if(refined.entries, is_typed_whole);
  if (std::ranges::count_if(refined.entries, is_typed_whole) != 1) return 0;
  UFMatch& house = **typed;
  constexpr uint32_t kIsNoHouse = entry::kBottom | entry::kCantSelect | entry::kRange;
  if (house.Is(kIsNoHouse) || !HasPremiseLevel(*house.ptData)) return 0;
  RETURN_IF_ERROR(OpenChildList(instance, refined, house));
  if (house.children.extent() != Extent::kWhole) return 0;

  Entries listed;
  bool is_address = false;
  for (const auto& held : house.children.entries) {
    if (!IsAddressEntry(*held)) continue;
    if (held->ptData->FindObject(datafiles::kName) != nullptr) return 0;
    is_address |= IsItself(*house.ptData, *held->ptData);
    ForgetText(*listed.emplace_back(CopyEntry(*held, Children::kCopy)));
  }
  for (auto& held : std::exchange(refined.entries, {})) {
    const bool is_house = held.get() == &house;
    if (!is_house || !is_address) refined.entries.push_back(std::move(held));
    if (!is_house) continue;
    for (auto& inside : listed) refined.Add(std::move(inside));
  }
  refined.dwMatches = HeldAddresses(refined);
  return FormatTexts(ListContextOf(instance), refined);
}

// "parks and gardens" for "parks & gardens", and the other way round; else the same text.
std::string WithOtherAnd(const settings::Habits& habits, std::string_view text) {
  using settings::WordKind, settings::WordRow;
  const std::vector<WordRow>& rows = habits.words.Rows();
  const auto written_out = std::ranges::find(rows, WordKind::kAnd, &WordRow::kind);
  std::string other(text);
  std::string_view rest = text;
  for (std::string_view word; !(word = kernel::TakeWord(rest)).empty();) {
    const auto start = static_cast<size_t>(word.data() - text.data());
    const bool is_sign = word == "&" && written_out != rows.end();
    if (is_sign) return other.replace(start, 1, written_out->forms.front());
    if (habits.words.Has(WordKind::kAnd, word)) return other.replace(start, word.size(), "&");
  }
  return other;
}

// "12 high street fl" without its last word, which says nothing yet.
KXStatus RefineByFinishedWords(UFInstance& instance, std::string_view text, bool* found_nothing) {
  const std::string_view typed = kernel::Trim(text);
  const std::string_view finished = house_numbers::WithoutBegunWords(*instance.data->habits, typed);
  const bool may_stand_for_all =
      finished.size() < typed.size() && SaysEnough(instance, typed, finished);
  return may_stand_for_all ? RefineByText(instance, finished, found_nothing) : 0;
}

// For a text that fits nothing as it stands: one way after the other, until something is found.
KXStatus RefineInOtherWays(UFInstance& instance, std::string_view text) {
  const settings::Habits& habits = *instance.data->habits;
  std::vector<std::string> others = house_numbers::WithOtherMarks({habits, text});
  // Where there is no unit 3, "#3" is the house.
  if (text.starts_with('#')) others = {std::string(text.substr(1))};
  const std::string with_other_and = WithOtherAnd(habits, text);
  if (with_other_and != text) others.push_back(with_other_and);
  // Some data write "L Epinette".
  if (text.find('\'') != text.npos) std::ranges::replace(others.emplace_back(text), '\'', ' ');

  bool found_nothing = true;
  for (const std::string& other : others) {
    RETURN_IF_ERROR(RefineByText(instance, other, &found_nothing));
    if (!found_nothing) return 0;
  }
  if (RefinesTypedownsList(instance)) {
    RETURN_IF_ERROR(AskTypedown(instance, text, &found_nothing));
  } else {
    for (const auto refine : {RefineInPostcode, RefineByPostcode, RefineByFinishedWords}) {
      if (found_nothing) RETURN_IF_ERROR(refine(instance, text, &found_nothing));
    }
  }
  return found_nothing ? RefineByLeadingPremise(instance, text) : 0;
}

}  // namespace

bool RefinesTypedownsList(const UFInstance& instance) {
  return IsTypedown(instance) && AtCrudeList(instance) && !instance.crude->is_frameworks;
}

bool TypedownHasMore(const UFInstance& instance, const UFPicklist& list) {
  return RefinesTypedownsList(instance) && list.extent() == Extent::kPart;
}

KXStatus TakeAddressSteppedInto(UFInstance& instance, UFMatch& accepted) {
  accepted.ptData = std::make_unique<LL2Data>();
  if (const UFMatch* above = NearestStepFrom(*instance.current)) {
    accepted.pdwDataObject = above->pdwDataObject;
    if (above->ptData != nullptr) *accepted.ptData = *above->ptData;
  } else if (IsTypedown(instance)) {
    UFEngineFinalAddress place;
    RETURN_IF_ERROR(UFEngineDispatch(instance, place));
    if (place.data != nullptr) *accepted.ptData = *place.data;
    accepted.pdwDataObject = {GreatestPosition(*accepted.ptData)};
  }
  ForgetOpenRange(accepted);
  return 0;
}

UFPicklist& BeginRefinement(UFInstance& instance, UFPicklist& list, std::string_view text) {
  KXAllocating what("Refining matches");
  auto refined = std::make_unique<UFPicklist>();
  refined->ptCrude = &list;
  refined->ptParent = list.ptParent;
  refined->ptStepFrom = list.ptStepFrom;
  refined->dwStepFromOffset = list.dwStepFromOffset;
  refined->sSearch = EntryText(text);
  refined->ptMatchedElem = list.ptMatchedElem;
  list.ptRefine = std::move(refined);
  instance.current = list.ptRefine.get();
  return *instance.current;
}

KXStatus ufout_UFRefine(UFInstance& instance, std::string_view text) {
  bool found_nothing = false;
  KXStatus status = RefineByText(instance, text, &found_nothing);
  if (found_nothing) status = RefineInOtherWays(instance, text);
  UFPicklist& refined = *instance.current;
  if (status == 0 && refined.extent() == Extent::kWhole) status = AddWhatLiesIn(instance, refined);
  TraceDump(instance, "ufout_UFRefine");
  return status;
}

}  // namespace framework
