// The first list of a typedown search: the places and postcodes that the index has found, under the
// names that people know them by, in order, and each only once.
#include <algorithm>
#include <functional>
#include <tuple>
#include <utility>

#include "engine/auxiliary/typedown/names.h"
#include "engine/auxiliary/typedown/server_instance.h"
#include "engine/auxiliary/typedown/spellings.h"
#include "engine/indexes/house_numbers/house_numbers.h"
#include "engine/indexes/search_work.h"
#include "kernel/error.h"
#include "kernel/text/scanning.h"
#include "kernel/text/text.h"

namespace typedown {
namespace {

constexpr uint32_t kFlagsOfPickLists = ~uint32_t{0xFFF};

// Gives a result the text, the flags and the item words that follow from the name that was typed.
KXStatus NameResult(TIGInstance& instance, TIXStageResult& result, LL2Data& data) {
  ParentTable parents(instance.settings);
  const std::string key = result.text;
  bool all_are_recoded = true;
  for (TIXDataObject& object : result.objects) {
    RETURN_IF_ERROR(ReadNode(instance, object.position, data));
    LL2Level& level = data.objects.front().levels.front();
    const std::optional<NameMatch> match =
        TIGMatchAlias(level, key, true, instance.settings.language);
    object.item_word = ItemWord(data, match);

    if (&object == &result.objects.front()) {
      const bool is_written_out = match && indexes::CompareKeys(key, match->name) != 0;
      if (is_written_out || (match && match->is_other_form)) result.text = ShownName(match->group);
      if (match && match->is_alternative) result.flags |= framework::entry::kAliasMatch;
      if (!match && !level.tags.empty()) {
        const std::string_view names = level.tags.back().sTagData;
        result.text = ShownName(names.substr(names.rfind(datafiles::kNextGroup) + 1));
      }
    }
    const bool is_postcode = data.objects.front().type == datafiles::kPostcode;
    if (is_postcode) parents.Add(data);
    all_are_recoded &= is_postcode && match && match->is_alternative && match->has_own_name;
  }
  if (all_are_recoded) result.flags |= framework::entry::kPostcodeRecode;
  result.parent_position = parents.AppendTo(result.text);
  return 0;
}

bool HasAllObjectsOf(const TIXStageResult& whole, const TIXStageResult& part) {
  return std::ranges::includes(whole.objects, part.objects, {}, &TIXDataObject::position,
                               &TIXDataObject::position);
}

// The lists of a result already hold all that lies below its objects. A second list of the same
// index would make every street count twice.
void Absorb(TIXStageResult& whole, const TIXStageResult& part) {
  KXAllocating what("TIG : reallocating private link info");
  for (const TIXLinkInfo& link : part.links) {
    if (std::ranges::count(whole.links, link.index, &TIXLinkInfo::index) == 0) {
      whole.links.push_back(link);
    }
  }
}

void Join(TIXStageResult& result, const TIXStageResult& other) {
  KXAllocating what("merging link info");
  result.objects.insert(result.objects.end(), other.objects.begin(), other.objects.end());
  std::ranges::stable_sort(result.objects, {}, &TIXDataObject::position);
  result.links.insert(result.links.end(), other.links.begin(), other.links.end());
  result.flags &= other.flags;
}

// What begins with the typed text goes first, since a place may be shown under another name; among
// names that count as the same, those that begin with it letter by letter.
void Order(std::vector<TIXStageResult>& results, std::string_view typed) {
  std::vector<std::tuple<bool, std::string, bool, size_t>> keys;
  keys.reserve(results.size());
  for (const TIXStageResult& result : results) {
    keys.emplace_back(TIXCollateCompare(typed, result.text) != 0, indexes::SortKey(result.text),
                      !kernel::StartsWithNoCase(result.text, typed), keys.size());
  }
  if (std::ranges::is_sorted(keys)) return;
  std::ranges::sort(keys);
  std::vector<TIXStageResult> ordered;
  ordered.reserve(results.size());
  for (const auto& key : keys) ordered.push_back(std::move(results[std::get<size_t>(key)]));
  results = std::move(ordered);
}

// Merges a result into one of the same name, if they are the same places or look the same.
bool Merge(TIXStageResult& known, TIXStageResult& result) {
  if (HasAllObjectsOf(result, known) && result.objects.size() > known.objects.size()) {
    std::swap(known, result);
  }
  if (HasAllObjectsOf(known, result)) {
    Absorb(known, result);
    return true;
  }
  const bool look_the_same =
      known.text == result.text && ((known.flags ^ result.flags) & kFlagsOfPickLists) == 0;
  if (look_the_same) Join(known, result);
  return look_the_same;
}

void OrderAndMerge(std::vector<TIXStageResult>& results, std::string_view typed) {
  Order(results, typed);
  auto end = results.begin(), same_name = end;
  for (TIXStageResult& result : results) {
    if (same_name != end && indexes::CompareKeys(same_name->text, result.text) != 0)
      same_name = end;
    if (std::any_of(same_name, end, [&](auto& known) { return Merge(known, result); })) continue;
    if (&*end != &result) *end = std::move(result);
    ++end;
  }
  results.erase(end, results.end());
}

// Whether the text is made of names of the places and postcodes that the record has: "Anytown NY".
// The last one may still be being typed, unless it is `finished`.
bool NamesPlacesOf(LL2Data& data, std::string_view text, uint16_t language, bool finished = false) {
  text.remove_prefix(kernel::SkipWhile(text, 0, [](char c) { return !kernel::IsAlnum(c); }));
  if (text.empty()) return true;
  for (size_t end = text.size(); end > 0;) {
    const bool may_be_begun = !finished && end == text.size();
    const std::string_view name = text.substr(0, end);
    const bool is_named = std::ranges::any_of(data.objects, [&](LL2Object& object) {
      const bool is_place = object.type == datafiles::kPlace || object.type == datafiles::kPostcode;
      return is_place && std::ranges::any_of(object.levels, [&](LL2Level& level) {
               return TIGMatchAlias(level, name, !may_be_begun, language).has_value();
             });
    });
    if (is_named && NamesPlacesOf(data, text.substr(end), language, finished)) return true;
    end = kernel::SkipBackWhile(text, kernel::WordStart(text, end), kernel::IsSpace);
  }
  return false;
}

// Whether one of the places or postcodes that a result stands for lies in all of these.
KXStatus LiesIn(TIGInstance& instance, const TIXStageResult& result,
                std::span<const std::string_view> places, bool* lies_there) {
  LL2Data data;
  for (const TIXDataObject& object : result.objects) {
    RETURN_IF_ERROR(ReadNode(instance, object.position, data));
    *lies_there = std::ranges::all_of(places, [&](std::string_view place) {
      return NamesPlacesOf(data, place, instance.settings.language);
    });
    if (*lies_there) return 0;
  }
  return 0;
}

// One way to read a text as a place and where it lies.
struct PlaceReading {
  std::string_view place;
  bool is_whole;  // the place is not still being typed
  std::vector<std::string_view> around;
};

// "anytown, ab1" may be the postcodes AB1 in Anytown, or a place Anytown in AB1. The last part most
// often says more than the first.
std::vector<PlaceReading> ReadingsAtCommas(std::string_view text) {
  std::vector<std::string_view> parts = kernel::Split(text, ',');
  std::erase_if(parts, [](std::string_view part) { return !kernel::HasAlnum(part); });
  std::vector<PlaceReading> readings;
  for (size_t i = parts.size(); parts.size() > 1 && i-- > 0;) {
    PlaceReading& reading =
        readings.emplace_back(PlaceReading{kernel::Trim(parts[i]), false, parts});
    reading.around.erase(reading.around.begin() + static_cast<ptrdiff_t>(i));
  }
  return readings;
}

// The same for "anytown ab1", if its first words are the whole name of a place or postcode.
KXStatus ReadingsAtBlanks(const TIXSearchRequest& search, std::vector<PlaceReading>& readings) {
  const std::string_view text = kernel::Trim(search.text);
  bool begins_with_place = false;
  for (size_t end = kernel::WordEnd(text, 0); end < text.size();
       end = kernel::WordEnd(text, kernel::SkipBlanks(text, end))) {
    const std::string_view first = text.substr(0, end), last = kernel::Trim(text.substr(end));
    if (!begins_with_place) {
      TIXSearchRequest whole_name{search.instance, first, 0, search.constraint};
      RETURN_IF_ERROR(TIXDispatch(whole_name));
      begins_with_place = !whole_name.results->empty();
    }
    if (!begins_with_place) continue;
    readings.insert(readings.begin(),
                    {PlaceReading{last, false, {first}}, PlaceReading{first, true, {last}}});
  }
  return 0;
}

// Finds the postcodes of "anytown, ab1", and the town of "anytown sampleshire": what begins with
// one of the parts and lies in the others.
KXStatus SearchByParts(Task& task, TIXSearchRequest& search) {
  search.text = search.text.substr(0, kLongestKey);
  std::vector<PlaceReading> readings = ReadingsAtCommas(search.text);
  if (readings.empty()) RETURN_IF_ERROR(ReadingsAtBlanks(search, readings));
  search.limit = task.request.show_all_threshold;
  uint32_t too_many = 0;
  for (const auto& [place, is_whole, around] : readings) {
    search.text = place;
    RETURN_IF_ERROR(TIXDispatch(search));
    if (search.total > search.limit) too_many = search.total;

    std::vector<TIXStageResult> found;
    for (TIXStageResult& result : *search.results) {
      if (is_whole && !result.exact) continue;
      RETURN_IF_ERROR(task.progress.CheckAtEntry(found.size()));
      bool lies_there = false;
      RETURN_IF_ERROR(LiesIn(task.instance, result, around, &lies_there));
      if (lies_there) found.push_back(std::move(result));
    }
    *search.results = std::move(found);
    search.total = static_cast<uint32_t>(search.results->size());
    if (search.total > task.request.limit) {
      std::erase_if(*search.results, [](const TIXStageResult& result) { return !result.exact; });
    }
    if (search.total > 0) return 0;
  }
  search.total = too_many;
  return 0;
}

// After a text as it was typed has found nothing. `spelt_out` has to outlive the search.
KXStatus SearchInOtherWords(Task& task, TIXSearchRequest& search, std::string& spelt_out) {
  for (std::string& spelling :
       OtherSpellings(*task.instance.habits, *task.instance.filters, task.request.text)) {
    spelt_out = std::move(spelling);
    search.text = spelt_out;
    RETURN_IF_ERROR(TIXDispatch(search));
    if (search.total > 0) return 0;
  }
  search.text = task.request.text;
  return SearchByParts(task, search);
}

PickEntry EntryOf(const TIXStageResult& result) {
  PickEntry entry{.flags = result.flags, .text = result.text};
  entry.objects.reserve(result.objects.size());
  for (const TIXDataObject& object : result.objects) {
    entry.objects.push_back({object.position, object.item_word, object.text});
  }
  return entry;
}

// Several places have no record in common but that of the place above them.
KXStatus ReadRecord(TIGInstance& instance, const TIXStageResult& result, PickEntry& entry) {
  const bool is_one_node = entry.objects.size() == 1;
  const uint32_t position = is_one_node ? entry.objects.front().position : result.parent_position;
  if (position == 0) return 0;
  RETURN_IF_ERROR(ReadNode(instance, position, entry.data.emplace()));
  if (!is_one_node) return 0;
  ApplyItemWords(*entry.data, entry.objects);
  ChoosePlusFour(*entry.data, entry.objects.front().text);
  return 0;
}

KXStatus AddPlaceEntry(Task& task, const TIXStageResult& result) {
  PickEntry& entry = task.reply.entries.emplace_back(EntryOf(result));
  if (task.request.wants_states) {
    entry.state = PackState({entry.flags, result.links, entry.objects, task.request.text});
  }
  return ReadRecord(task.instance, result, entry);
}

}  // namespace

KXStatus ReadNode(TIGInstance& instance, uint32_t position, LL2Data& data) {
  RETURN_IF_ERROR(instance.data->GetDataAt(position, &data));
  return data.objects.empty() ? KXReportError(kReadFailed, "TIG : place without data") : 0;
}

bool IsPostcode(const TIGInstance& instance, const TIXStageResult& result) {
  return std::ranges::all_of(result.objects, [&](const TIXDataObject& object) {
    return instance.data->Tree().Object(object.position) == datafiles::kPostcode;
  });
}

namespace {

bool IsAtOrBelow(const LL2Data& data, const TIXStageResult& place) {
  return std::ranges::any_of(data.objects, [&](const LL2Object& object) {
    return std::ranges::any_of(object.levels, [&](const LL2Level& level) {
      return std::ranges::count(place.objects, level.dwPos, &TIXDataObject::position) > 0;
    });
  });
}

}  // namespace

KXStatus FindPlacesWithin(Task& task, const TIXStageResult& place, std::string_view text,
                          uint32_t limit, std::vector<TIXStageResult>* found, bool* are_too_many) {
  std::vector<TIXStageResult>& results = *task.instance.places;
  std::vector<TIXStageResult> listed = std::exchange(results, {});  // the steps count in them
  TIXSearchRequest search{task.instance.index.get(), text, limit};
  const KXStatus status = TIXDispatch(search);
  *found = std::exchange(results, std::move(listed));
  RETURN_IF_ERROR(status);
  if (are_too_many != nullptr) *are_too_many = search.total > found->size();

  LL2Data data;
  for (TIXStageResult& result : *found) {
    std::vector<TIXDataObject> within;
    for (TIXDataObject& object : result.objects) {
      RETURN_IF_ERROR(ReadNode(task.instance, object.position, data));
      const bool is_itself =
          std::ranges::count(place.objects, object.position, &TIXDataObject::position) > 0;
      if (!is_itself && IsAtOrBelow(data, place)) within.push_back(std::move(object));
    }
    result.is_narrowed = within.size() < result.objects.size();
    result.objects = std::move(within);
  }
  std::erase_if(*found, [](const TIXStageResult& result) { return result.objects.empty(); });
  return 0;
}

namespace {

// Whether a postcode in the place begins with a text, as thousands elsewhere do: the ab1 of "12
// high street, anytown ab1".
KXStatus HasPostcodeFrom(Task& task, const TIXStageResult& place, std::string_view text,
                         bool* has_one) {
  constexpr uint64_t kMostSteps = 40'000;
  constexpr KXStatus kIsLikely = 1;  // found, or nothing else in so large a part of the place
  constexpr DDFElementCode kAnyPostcode = {datafiles::kPostcode};
  indexes::SearchWork work{kMostSteps};
  for (const TIXDataObject& object : place.objects) {
    LL2ScanRequest scan{.search = task.instance.data,
                        .start = object.position,
                        .text = text,
                        .elements = {&kAnyPostcode, 1},
                        .callback = [](const LL2ScanHit&) { return kIsLikely; }};
    scan.progress = [&](uint32_t, uint32_t) {
      return work.Do(indexes::SearchWork::kStepsOfScan) ? 0 : kIsLikely;
    };
    const KXStatus status = LL2Dispatch(scan);
    *has_one |= status == kIsLikely;
    if (status == kIsLikely) return 0;
    RETURN_IF_ERROR(status);
  }
  return 0;
}

// Whether the text is a postcode within the place. Many countries have it below the streets, so
// that the record of the place lacks it.
KXStatus IsPostcodeIn(Task& task, const TIXStageResult& place, std::string_view text,
                      bool is_finished, bool* lies_there) {
  if (task.instance.IsUsa()) (void)SplitPlusFour(text);
  std::vector<TIXStageResult> found;
  const uint32_t limit = is_finished ? 0 : task.request.limit;
  bool are_too_many = false;
  RETURN_IF_ERROR(FindPlacesWithin(task, place, text, limit, &found, &are_too_many));
  if (are_too_many && !is_finished) return HasPostcodeFrom(task, place, text, lies_there);
  const datafiles::JoinedTree& tree = task.instance.data->Tree();
  *lies_there |= std::ranges::any_of(found, [&](const TIXStageResult& result) {
    return tree.Object(result.objects.front().position) == datafiles::kPostcode;
  });
  return 0;
}

KXStatus SaysWhere(Task& task, const TIXStageResult& place, std::string_view text, bool is_finished,
                   bool* says_where) {
  LL2Data data;
  for (const TIXDataObject& object : place.objects) {
    RETURN_IF_ERROR(ReadNode(task.instance, object.position, data));
    *says_where |= NamesPlacesOf(data, text, task.instance.settings.language, is_finished);
  }
  const bool may_be_postcode =
      !*says_where && std::ranges::any_of(text, kernel::IsDigit) && text.find(',') == text.npos;
  return may_be_postcode ? IsPostcodeIn(task, place, text, is_finished, says_where) : 0;
}

constexpr size_t kMostWords = 4;  // of a place's name

// Where the last few words of a text begin, but for its first one.
size_t StartOfLastWords(std::string_view text) {
  size_t start = text.size();
  for (size_t words = 0; words < kMostWords; ++words) {
    const size_t before =
        kernel::WordStart(text, kernel::SkipBackWhile(text, start, kernel::IsSpace));
    if (before == 0) break;
    start = before;
  }
  return start;
}

// The longest name of such a place with which a text begins; empty for none.
KXStatus NameInFront(Task& task, const TIXStageResult& place, std::string_view text,
                     std::string_view* name) {
  size_t end = 0;
  for (size_t words = 0; words < kMostWords; ++words) {
    end = kernel::WordEnd(text, kernel::SkipBlanks(text, end));
  }
  for (bool says_where = false; end > 0 && !says_where;) {
    *name = text.substr(0, kernel::SkipBackWhile(text, end, std::not_fn(kernel::IsAlnum)));
    end = kernel::SkipBackWhile(text, kernel::WordStart(text, end), kernel::IsSpace);
    if (!name->empty()) RETURN_IF_ERROR(SaysWhere(task, place, *name, true, &says_where));
    if (!says_where) *name = {};
  }
  return 0;
}

// Whether what begins at `start` may be a place that is still being typed: "12 High Street a", and
// the postcode of "High Street 29". The a of "12 a" is an addition, unless a place may follow the
// number, the h of "Rose House 25 h" begins a street, and "unit 2" is a unit.
bool MayBeginPlace(const house_numbers::Habits& habits, std::string_view text, size_t start) {
  using house_numbers::Counts;
  const house_numbers::TypedNumbers numbers(habits, text);
  const house_numbers::Number* number = numbers.At(start);
  if (number == nullptr || number->counts == Counts::kNothing) return true;
  const bool is_addition = number->value.data() != text.data() + start;
  return is_addition ? number != numbers.House() || habits.number_follows_street
                     : number->counts == Counts::kHouse;
}

KXStatus CutPlacesBehind(Task& task, const TIXStageResult& place, bool may_be_begun,
                         std::string_view& text) {
  const house_numbers::Habits& habits = *task.instance.habits;
  const char* typed_end = text.data() + text.size();
  // The longest name goes first: "Sample" alone also begins the county of "Newport Sample".
  for (size_t start = StartOfLastWords(text); start < text.size();) {
    const std::string_view last = text.substr(start);
    const bool is_finished = !may_be_begun || last.data() + last.size() != typed_end ||
                             kernel::Trim(last).ends_with(',') ||
                             !MayBeginPlace(habits, text, start);
    bool says_where = false;
    RETURN_IF_ERROR(SaysWhere(task, place, last, is_finished, &says_where));
    if (says_where) {
      text = text.substr(0, kernel::SkipBackWhile(text, start, std::not_fn(kernel::IsAlnum)));
      start = StartOfLastWords(text);
    } else {
      start = kernel::SkipBlanks(text, kernel::WordEnd(text, start));
    }
  }
  return 0;
}

// "Beispielhausen, Dorfstraße 1". A number in front may be the house's.
KXStatus CutPlaceInFront(Task& task, const TIXStageResult& place, std::string_view& text) {
  const std::string_view but_for_last = text.substr(0, kernel::WordStart(text, text.size()));
  const bool may_be_house =
      !task.instance.habits->number_follows_street &&
      std::ranges::any_of(text.substr(0, kernel::WordEnd(text, 0)), kernel::IsDigit);
  std::string_view name;
  if (!may_be_house) RETURN_IF_ERROR(NameInFront(task, place, but_for_last, &name));
  if (name.empty()) return 0;  // the # of "#5, 12 High Street" stays
  text.remove_prefix(kernel::SkipWhile(text, name.size(), std::not_fn(kernel::IsAlnum)));
  return 0;
}

}  // namespace

KXStatus CutPlaces(Task& task, const TIXStageResult& place, bool may_be_begun,
                   std::string_view& text) {
  RETURN_IF_ERROR(CutPlacesBehind(task, place, may_be_begun, text));
  return CutPlaceInFront(task, place, text);
}

KXStatus TakeOutPlaces(Task& task, const TIXStageResult& place, std::string& text,
                       std::string& places) {
  for (size_t start = 0; start < text.size(); start = kernel::SkipBlanks(text, start)) {
    std::string_view name;
    RETURN_IF_ERROR(NameInFront(task, place, std::string_view(text).substr(start), &name));
    if (!name.empty()) {
      places.append(" ").append(name);
      // Behind the comma nobody takes the s of "105 main st s sampleville" for a place's beginning.
      text.replace(start, name.size(), start + name.size() == text.size() ? "," : "");
    } else {
      start = kernel::WordEnd(text, start);
    }
  }
  return 0;
}

void KeepEntriesIn(const TIGInstance& instance, std::string_view places, TIGReply& reply) {
  auto lies_elsewhere = [&](PickEntry& entry) {
    return !entry.data || !NamesPlacesOf(*entry.data, places, instance.settings.language);
  };
  if (std::ranges::all_of(reply.entries, lies_elsewhere)) return;
  reply.total -= static_cast<uint32_t>(std::erase_if(reply.entries, lies_elsewhere));
}

KXStatus TIGSearch(Task& task) {
  TIGInstance& instance = task.instance;
  TIXSearchRequest search{instance.index.get(), task.request.text, task.request.limit,
                          task.Constraint()};
  const std::optional<std::string_view> plus_four =
      instance.IsUsa() ? SplitPlusFour(search.text) : std::nullopt;
  RETURN_IF_ERROR(task.progress.Check());
  RETURN_IF_ERROR(TIXDispatch(search));
  std::vector<TIXStageResult>& results = *(instance.places = search.results);
  task.reply = {
      .total = search.total, .flags = task.request.mode, .has_states = task.request.wants_states};

  bool lists_plus_fours = plus_four && !results.empty();
  if (lists_plus_fours) RETURN_IF_ERROR(FindPlusFours(task, *plus_four, results));
  // Data without +4 codes of their own may have a whole ZIP+4 as the postcode.
  if (plus_four && task.reply.total == 0) {
    lists_plus_fours = false;
    search.text = task.request.text;
    RETURN_IF_ERROR(TIXDispatch(search));
    task.reply.total = search.total;
  }
  std::string spelt_out;
  if (task.reply.total == 0) {
    RETURN_IF_ERROR(SearchInOtherWords(task, search, spelt_out));
    task.reply.total = search.total;
  }
  if (!lists_plus_fours) {
    LL2Data data;
    for (size_t i = 0; i < results.size(); ++i) {
      RETURN_IF_ERROR(task.progress.CheckAtEntry(i));
      RETURN_IF_ERROR(NameResult(instance, results[i], data));
    }
  }
  const size_t found = results.size();
  OrderAndMerge(results, search.text);
  task.reply.total -= static_cast<uint32_t>(found - results.size());

  task.reply.entries.reserve(results.size());
  for (size_t i = 0; i < results.size(); ++i) {
    RETURN_IF_ERROR(task.progress.CheckAtEntry(i));
    RETURN_IF_ERROR(AddPlaceEntry(task, results[i]));
  }
  return 0;
}

KXStatus TIGMonikerItems(TIGInstance& instance, PlaceState& state, TIGReply& reply) {
  reply = {.total = 1, .flags = 1};
  if ((state.flags & kIsPlusFour) != 0) {
    if (state.objects.empty()) return KXReportError(kNoSuchResult, "TIG : moniker without a code");
    TIXStageResult result;
    const EntryObject& code = state.objects.front();
    RETURN_IF_ERROR(MakePlusFourResult(instance, code.position, code.text, result));
    return ReadRecord(instance, result, reply.entries.emplace_back(EntryOf(result)));
  }
  TIXListRequest list{instance.index.get(), state.links};
  RETURN_IF_ERROR(TIXDispatch(list));
  std::vector<TIXStageResult>& results = *(instance.places = list.results);
  if (results.empty()) return KXReportError(kNoSuchResult, "TIG : moniker without a place");
  for (; results.size() > 1; results.pop_back()) Join(results.front(), results.back());

  // The state has the text as it was typed, which need not be a whole name.
  LL2Data data;
  for (TIXDataObject& object : results.front().objects) {
    RETURN_IF_ERROR(ReadNode(instance, object.position, data));
    LL2Level& level = data.objects.front().levels.front();
    std::optional<NameMatch> match =
        TIGMatchAlias(level, state.typed, true, instance.settings.language);
    if (!match) match = TIGMatchAlias(level, state.typed, false, instance.settings.language);
    object.item_word = ItemWord(data, match);
  }
  reply.entries.emplace_back(EntryOf(results.front())).flags = state.flags;
  return 0;
}

}  // namespace typedown
