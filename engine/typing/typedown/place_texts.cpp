// What a typed text says of where its place lies, and the text without that: in Anytown, "12 High
// Street, Anytown, AB1 2CD" is 12 High Street.
#include <algorithm>
#include <functional>
#include <utility>

#include "engine/framework/base/address_questions.h"
#include "engine/indexes/house_numbers/house_numbers.h"
#include "engine/indexes/search_work.h"
#include "engine/typing/typedown/names.h"
#include "engine/typing/typedown/server_instance.h"
#include "kernel/text/scanning.h"
#include "kernel/text/text.h"

namespace typedown {
namespace {

bool IsAtOrBelow(const LL2Data& data, const TIXStageResult& place) {
  return std::ranges::any_of(place.objects, [&](const TIXDataObject& object) {
    return framework::HoldsPosition(data, object.position);
  });
}

// Whether a postcode in the place begins with a text, as thousands elsewhere do: the ab1 of "12
// high street, anytown ab1".
KXStatus HasPostcodeFrom(Task& task, const TIXStageResult& place, std::string_view text,
                         bool* has_one) {
  constexpr uint64_t kStepsForPostcodes = 40'000;
  constexpr KXStatus kIsLikely = 1;  // found, or nothing else in so large a part of the place
  constexpr DDFElementCode kAnyPostcode = {datafiles::kPostcode};
  indexes::SearchWork work{kStepsForPostcodes};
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
      !*says_where && kernel::HasDigit(text) && text.find(',') == text.npos;
  return may_be_postcode ? IsPostcodeIn(task, place, text, is_finished, says_where) : 0;
}

constexpr size_t kMostWords = 4;  // of a place's name

// Where the last few words of a text begin, but for its first one.
size_t StartOfLastWords(std::string_view text) {
  size_t start = text.size();
  for (size_t words = 0; words < kMostWords; ++words) {
    const size_t before = kernel::WordStartBefore(text, start);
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
  const bool may_be_house = !task.instance.habits->number_follows_street &&
                            kernel::HasDigit(text.substr(0, kernel::WordEnd(text, 0)));
  std::string_view name;
  if (!may_be_house) RETURN_IF_ERROR(NameInFront(task, place, but_for_last, &name));
  if (name.empty()) return 0;  // the # of "#5, 12 High Street" stays
  text.remove_prefix(kernel::SkipWhile(text, name.size(), std::not_fn(kernel::IsAlnum)));
  return 0;
}

}  // namespace

bool NamesPlacesOf(LL2Data& data, std::string_view text, uint16_t language, bool finished) {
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

}  // namespace typedown
