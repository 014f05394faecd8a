// The first list of a typedown search: the places and postcodes that the index has found, under the
// names that people know them by, in order, and each only once.
#include <algorithm>
#include <tuple>
#include <utility>

#include "engine/typing/typedown/names.h"
#include "engine/typing/typedown/server_instance.h"
#include "engine/typing/typedown/spellings.h"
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
  RETURN_IF_ERROR(SearchByParts(task, search));
  if (search.total > 0 || task.request.text.find('-') == task.request.text.npos) return 0;
  // "Musterstadt-Beispielhausen" is a town with its district.
  spelt_out = task.request.text;
  std::ranges::replace(spelt_out, '-', ' ');
  search.text = spelt_out;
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
