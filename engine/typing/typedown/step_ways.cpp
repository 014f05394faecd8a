// The ways in which a text may be meant that is typed in the list of a place. They are tried one
// after the other, until one has found something.
#include <algorithm>

#include "engine/datafiles/records/walks.h"
#include "engine/framework/base/address_questions.h"
#include "engine/indexes/house_numbers/comparison.h"
#include "engine/indexes/house_numbers/ordinals.h"
#include "engine/typing/typedown/server_instance.h"
#include "engine/typing/typedown/spellings.h"
#include "kernel/error.h"
#include "kernel/text/scanning.h"
#include "kernel/text/text.h"

namespace typedown {
namespace {

bool HasFound(const TIGReply& reply) {
  return reply.total != 0 && reply.total != kTotalOfUnfinishedText;
}

// Tells the house 3 of "hauptstr 3 b", and other neighbours of what was typed.
auto IsNeighbourOf(const Task& task) {
  return [typed = house_numbers::TypedNumbers(*task.instance.habits, task.request.text)](
             const PickEntry& entry) {
    return entry.data && house_numbers::IsNeighbour(typed, *entry.data);
  };
}

class StepSearch {
 public:
  explicit StepSearch(Task& task) : task_(task), text_(task.request.text) {}

  KXStatus Run() {
    static constexpr KXStatus (StepSearch::*kWays[])() = {
        &StepSearch::TryAsTyped,          // high street
        &StepSearch::TryAsPlace,          // ab1, in the list of Anytown
        &StepSearch::TrySpellings,        // west street, which the data have as W St
        &StepSearch::TryWithoutPlace,     // high street, anytown
        &StepSearch::TryWithoutBegun,     // high street any
        &StepSearch::TryAnywhere,         // 1 rose house
        &StepSearch::TryWithoutPlaces,    // high st vic 12
        &StepSearch::TryAsPlaceWithRest,  // 9999 xb 18, in the list of the town
        &StepSearch::TryAsBegunPlace,     // ab1 2
        &StepSearch::TryBoxInBegunPlace,  // po box 5, anyt, in the list of the county
    };
    for (const auto way : kWays) {
      RETURN_IF_ERROR((this->*way)());
      if (found_) return 0;
    }
    return 0;
  }

 private:
  using Scope = Task::Scope;
  static constexpr size_t kMostWordsOfPlace = 4;

  // What may be looked for: the text without what says where it lies.
  struct TypedName {
    std::string_view name;
    std::vector<std::string> spellings;
  };
  TypedName NameOf(std::string_view name) const {
    return {name, OtherSpellings(*task_.instance.habits, *task_.instance.filters, name)};
  }

  KXStatus TryAsTyped() {
    RETURN_IF_ERROR(SearchWithin(task_));
    found_ = HasFound(task_.reply);
    return 0;
  }

  KXStatus TryAsPlace() { return StepFurther(text_, {}); }

  KXStatus TrySpellings() {
    whole_ = NameOf(text_);
    return FindSpelling(whole_);
  }

  // Anytown Road lies in Anytown: only what is left of other texts is looked for without the town.
  KXStatus TryWithoutPlace() { return FindWithoutPlace(false); }
  // The last word may still become a place: the sa of "1 high street sa" is no Sample House.
  KXStatus TryWithoutBegun() { return task_.names_street ? 0 : FindWithoutPlace(true); }
  KXStatus FindWithoutPlace(bool may_be_begun) {
    std::string_view name = text_;
    RETURN_IF_ERROR(CutPlaces(task_, *PlaceOf(task_), may_be_begun, name));
    if (!names_.empty() && name == names_.front().name) return 0;
    const TypedName& typed = names_.emplace_back(name == text_ ? whole_ : NameOf(name));
    if (name != text_) {
      RETURN_IF_ERROR(SearchInstead(name, Scope::kBeginningsOfNames));
      RETURN_IF_ERROR(FindSpelling(typed));
    }
    if (!found_) RETURN_IF_ERROR(SearchInstead(name, Scope::kWithinNames));
    if (!found_ && !typed.spellings.empty()) {
      RETURN_IF_ERROR(SearchInstead(typed.spellings.front(), Scope::kWithinNames));
    }
    if (found_) KeepEntriesAround(name);
    return 0;
  }

  // What is no name of a list: a building without its street, a house without one.
  KXStatus TryAnywhere() {
    const house_numbers::Habits& habits = *task_.instance.habits;
    for (auto& [name, spellings] : names_) {
      if (found_ || !task_.request.box_retry) return 0;
      spellings.push_back(house_numbers::WithUnitFirst({habits, name}));
      spellings.push_back(house_numbers::WithLetterJoined({habits, name}));
      if (std::string apart = WithNumbersApart(name); apart != name) spellings.push_back(apart);
      RETURN_IF_ERROR(SearchInstead(name, Scope::kWholePlace, spellings));
      if (found_) KeepEntriesAround(name);
    }
    return 0;
  }

  // What says where the place lies may also stand in the middle.
  KXStatus TryWithoutPlaces() {
    TIGSearchRequest request = task_.request;
    std::string places;
    RETURN_IF_ERROR(TakeOutPlaces(task_, *PlaceOf(task_), request.text, places));
    if (places.empty() || !kernel::HasAlnum(request.text)) return 0;
    RETURN_IF_ERROR(FindInstead(request));
    if (found_) KeepEntriesIn(task_.instance, places, task_.reply);
    return 0;
  }

  // The place may stand before or behind what is looked for in it.
  KXStatus TryAsPlaceWithRest() {
    const std::string_view text = kernel::Trim(text_);
    auto is_between = [](char c) { return !kernel::IsAlnum(c); };
    size_t end = 0, start = text.size();
    for (size_t words = 0; words < kMostWordsOfPlace && !found_; ++words) {
      end = kernel::WordEnd(text, kernel::SkipWhile(text, end, is_between));
      start = kernel::WordStart(text, kernel::SkipBackWhile(text, start, is_between));
      if (start == 0 || end == text.size()) return 0;
      RETURN_IF_ERROR(StepFurther(text.substr(0, end), text.substr(end)));
      if (!found_) RETURN_IF_ERROR(StepFurther(text.substr(start), text.substr(0, start)));
    }
    return 0;
  }

  KXStatus TryAsBegunPlace() {
    const bool is_missing = task_.reply.total == 0;
    return is_missing ? StepFurther(text_, {}, task_.request.limit) : 0;
  }

  // Boxes stand in no street: their numbers find them, also where the town behind is still being
  // typed.
  KXStatus TryBoxInBegunPlace() {
    const std::string_view text = kernel::Trim(text_);
    size_t start = task_.reply.total == 0 ? text.size() : 0;
    for (size_t words = 0; words < kMostWordsOfPlace && !found_; ++words) {
      start = kernel::WordStartBefore(text, start);
      if (!kernel::HasDigit(text.substr(0, start))) return 0;
      TIGSearchRequest request = task_.request;
      request.text = text.substr(0, start);
      TIGReply reply;
      Task other{task_.instance, request, task_.progress, reply};
      RETURN_IF_ERROR(SearchWithin(other));
      const auto is_other = [&](PickEntry& entry) {
        return !entry.data || framework::HasStreet(*entry.data) ||
               !NamesPlacesOf(*entry.data, text.substr(start), task_.instance.settings.language);
      };
      reply.total -= static_cast<uint32_t>(std::erase_if(reply.entries, is_other));
      reply.needs_more_text = reply.total > reply.entries.size();
      found_ = !reply.entries.empty();
      if (found_) task_.reply = std::move(reply);
    }
    return 0;
  }

  // --- What the ways have in common. Each replaces the reply if it finds something.

  KXStatus FindSpelling(const TypedName& typed) {
    for (size_t i = 0; i < typed.spellings.size() && !found_; ++i) {
      RETURN_IF_ERROR(SearchInstead(typed.spellings[i], Scope::kBeginningsOfNames));
    }
    return 0;
  }

  // Where that is only the house 2 for "2 a", the search goes on.
  KXStatus SearchInstead(std::string_view text, Scope scope,
                         std::span<const std::string> spellings = {}) {
    TIGSearchRequest request = task_.request;
    request.text = text;
    TIGReply reply;
    Task other{task_.instance, request, task_.progress, reply, scope, spellings};
    RETURN_IF_ERROR(SearchWithin(other));
    const bool has_found = HasFound(reply);
    found_ = has_found &&
             (reply.entries.empty() || !std::ranges::all_of(reply.entries, IsNeighbourOf(task_)));
    const bool may_go_on = scope == Scope::kWholePlace && reply.total != 0;
    if (has_found || may_go_on) task_.reply = std::move(reply);
    return 0;
  }

  // Tries another request in all ways.
  KXStatus FindInstead(const TIGSearchRequest& request) {
    TIGReply reply;
    Task other{task_.instance, request, task_.progress, reply};
    RETURN_IF_ERROR(StepSearch(other).Run());
    found_ = HasFound(reply);
    if (found_) task_.reply = std::move(reply);
    return 0;
  }

  // A postcode or district that is typed in the list of its town is another step: "9999 XB 18" is
  // 18 in that postcode. With a limit, so many may begin with the name.
  KXStatus StepFurther(std::string_view name, std::string_view rest, uint32_t limit = 0) {
    if (!kernel::HasAlnum(name)) return 0;
    std::vector<TIXStageResult> named;
    RETURN_IF_ERROR(FindPlacesWithin(task_, *PlaceOf(task_), name, limit, &named));
    if (named.empty()) return 0;

    std::vector<TIXDataObject>& objects = named.front().objects;
    for (size_t i = 1; i < named.size() && limit > 0; ++i) {
      objects.insert(objects.end(), named[i].objects.begin(), named[i].objects.end());
    }
    named.resize(1);
    TIGSearchRequest request = task_.request;
    request.text = rest;
    request.index = 0;
    request.parents.clear();
    for (const TIXDataObject& object : named.front().objects) {
      request.parents.push_back({object.position});
    }
    std::swap(*task_.instance.places, named);
    const KXStatus status = FindInstead(request);
    std::swap(*task_.instance.places, named);
    if (!kernel::HasAlnum(rest)) task_.reply.needs_more_text = false;  // all of the place is listed
    return status;
  }

  // Leaves out what lies elsewhere than the text says around the name, which is a part of it.
  void KeepEntriesAround(std::string_view name) {
    std::string around(text_);
    around.replace(static_cast<size_t>(name.data() - text_.data()), name.size(), " ");
    if (kernel::HasAlnum(around)) KeepEntriesIn(task_.instance, around, task_.reply);
  }

  Task& task_;
  const std::string_view text_;
  bool found_ = false;
  TypedName whole_;
  std::vector<TypedName> names_;  // without the places at the ends of the text
};

// Number 3, for the "hauptstr 3 b" that may have become a place. True when there were any.
bool LeaveOutNeighbours(const Task& task, TIGReply& reply) {
  const auto left_out =
      std::erase_if(reply.entries, IsNeighbourOf(task)) +
      house_numbers::LeaveOutHousesAround(
          house_numbers::TypedNumbers(*task.instance.habits, task.request.text), reply.entries,
          [](const PickEntry& entry) { return entry.data ? &*entry.data : nullptr; });
  reply.total -= static_cast<uint32_t>(left_out);
  return left_out > 0;
}

// The c of "avenue c" may be all that was meant, and then Avenue B isn't.
void LeaveOutOtherNames(const Task& task, TIGReply& reply) {
  const house_numbers::Habits& habits = *task.instance.habits;
  const std::string_view typed = task.request.text;
  const auto is_other = [&](const DDFElementCode& element, std::string_view text) {
    const bool is_street = element.object == datafiles::kStreet;
    if (!is_street && element.object != datafiles::kPremise) return false;
    const std::string name = framework::DisplayCopy(datafiles::FirstName(text));
    return (is_street && house_numbers::HasOtherNumber(habits, typed, name)) ||
           house_numbers::EndsOtherwise(habits, typed, name);
  };
  reply.total -= static_cast<uint32_t>(std::erase_if(reply.entries, [&](const PickEntry& entry) {
    return entry.data && datafiles::AnyText(*entry.data, is_other);
  }));
}

}  // namespace

KXStatus TIGConstrainedSearch(Task& task) {
  if (PlaceOf(task) == nullptr) {
    return KXReportError(kNoSuchResult, "TIG : the place is not listed");
  }
  RETURN_IF_ERROR(StepSearch(task).Run());
  const bool has_neighbour = LeaveOutNeighbours(task, task.reply);
  if (has_neighbour && task.reply.total == 0 &&
      house_numbers::TypedNumbers(*task.instance.habits, task.request.text).AreAll()) {
    // No number is a miss: "10b" has found only the houses 10, but its street is still to come.
    task.reply.needs_more_text = true;
    task.reply.total = kTotalOfUnfinishedText;
  }
  if (task.reply.total != 0 || task.names_street) return 0;
  TIGSearchRequest request = task.request;
  request.text = house_numbers::WithoutBegunWords(*task.instance.habits, task.request.text);
  if (request.text.size() == task.request.text.size()) return 0;
  TIGReply reply;
  Task other{task.instance, request, task.progress, reply};
  RETURN_IF_ERROR(StepSearch(other).Run());
  LeaveOutNeighbours(task, reply);
  LeaveOutOtherNames(task, reply);
  if (HasFound(reply)) task.reply = std::move(reply);
  return 0;
}

}  // namespace typedown
