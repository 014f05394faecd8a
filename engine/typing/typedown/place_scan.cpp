// A text of the second stage that the index does not know, looked for in all of the place: houses
// without a street, a building without its street, and the parts of an address in any order. The
// data's index of words leads the scan, so that it reads little even in a city.
#include <algorithm>

#include "engine/datafiles/records/walks.h"
#include "engine/datafiles/scans/charmap.h"
#include "engine/framework/base/elided_words.h"
#include "engine/indexes/house_numbers/comparison.h"
#include "engine/indexes/search_work.h"
#include "engine/typing/typedown/server_instance.h"
#include "engine/typing/typedown/spellings.h"
#include "kernel/text/scanning.h"
#include "kernel/text/text.h"

namespace typedown {
namespace {

// One to three milliseconds: there is a key pressed for each of these searches.
constexpr uint64_t kMostSteps = 150'000;
constexpr uint32_t kLargePlace = 4096;  // nodes, above which a scan looks its words up
constexpr uint64_t kStepsOfLookUp = 40'000;
// Of a name, without which too much would fit.
constexpr ptrdiff_t kFewestLetters = 2, kFewestInLargePlace = 3;
constexpr KXStatus kEnoughFound = 1;

class PlaceScan {
 public:
  PlaceScan(Task& task, const TIXStageResult& place)
      : task_(task),
        place_(place),
        habits_(*task.instance.habits),
        is_postcode_(IsPostcode(task.instance, place)) {}

  KXStatus Find(const std::string& text) {
    const house_numbers::TypedNumbers numbers(habits_, text);
    const bool waits_for_street = numbers.AreAll() && !is_postcode_;  // "apt 5"
    has_more_ |= waits_for_street;
    if (waits_for_street || !kernel::HasAlnum(text)) return 0;
    numbers_ = &numbers;

    RETURN_IF_ERROR(TryPlaceItself(text));
    std::vector<std::string> writings = house_numbers::OtherWritings(numbers);
    writings.insert(writings.begin(), text);
    for (size_t i = 0; i < writings.size() && !IsDone(); ++i) {
      for (const TIXDataObject& object : place_.objects) {
        RETURN_IF_ERROR(Scan(object.position, writings[i]));
      }
    }
    return !IsDone() && numbers.AreAll() ? FindUnit(numbers.All().back()) : 0;
  }
  bool IsDone() const { return !whole_.empty() || !begun_.empty() || has_more_; }

  // Flat 1 goes before the flats 10 to 19.
  void ListIn(Step& step) {
    const bool has_both = !whole_.empty() && !begun_.empty();
    step.matches = std::move(whole_.empty() ? begun_ : whole_);
    const bool are_too_many = step.matches.size() > task_.request.limit;
    task_.reply.needs_more_text = has_more_ || has_both || are_too_many;
    if (are_too_many) step.matches.clear();
    step.request.total = step.matches.empty() && task_.reply.needs_more_text
                             ? kTotalOfUnfinishedText
                             : static_cast<uint32_t>(step.matches.size());
  }

 private:
  // Where each address has a postcode of its own, that is the address already, and nothing lies
  // below it.
  KXStatus TryPlaceItself(const std::string& text) {
    if (!is_postcode_) return 0;
    const TypedWords typed(text, task_.instance.abbreviations.All());
    LL2Data data;
    for (const TIXDataObject& object : place_.objects) {
      RETURN_IF_ERROR(ReadNode(task_.instance, object.position, data));
      if (data.FindObject(datafiles::kPremise) == nullptr) continue;
      std::string names;
      datafiles::ForEachText(data, [&](const DDFElementCode&, std::string_view own) {
        names.append(own).append(" ");
      });
      std::ranges::replace_if(
          names, [](char c) { return static_cast<uint8_t>(c) < ' '; }, ' ');
      const bool is_meant = typed.AreIn(names) && house_numbers::MayName(*numbers_, data);
      if (is_meant) whole_.push_back({{"", object.position, kIsStreet | kFoundByScan}});
    }
    return 0;
  }

  // In a postcode a unit's number may come first: "11", "apt 11" and "9d" wait for the house.
  KXStatus FindUnit(const house_numbers::Number& number) {
    using datafiles::kPremise;
    constexpr DDFElementCode kUnits[] = {
        {kPremise, 0, 1}, {kPremise, 1}, {kPremise, 2}, {kPremise, 3}, {kPremise, 4}};
    const std::string_view whole =
        number.whole.substr(static_cast<size_t>(number.value.data() - number.whole.data()));
    auto take = [](const LL2ScanHit&) { return kEnoughFound; };
    for (const std::string_view text : {whole, number.addition}) {
      for (const TIXDataObject& object : place_.objects) {
        if (text.empty() || has_more_) continue;
        const KXStatus status = task_.Scan(object.position, take, text, kUnits);
        has_more_ = status == kEnoughFound;
        if (!has_more_) RETURN_IF_ERROR(status);
      }
    }
    return 0;
  }

  KXStatus Scan(uint32_t place, std::string_view text) {
    uint32_t place_end = 0;
    RETURN_IF_ERROR(task_.instance.data->SubtreeEnd(place, &place_end));
    const bool is_large = place_end - place > kLargePlace;
    const ptrdiff_t letters = std::ranges::count_if(text, kernel::IsAnyLetter);
    const ptrdiff_t fewest = is_large ? kFewestInLargePlace : is_postcode_ ? 0 : kFewestLetters;
    if (letters < fewest || (is_large && !work_.Do(kStepsOfLookUp))) {
      has_more_ = true;  // nobody knows
      return 0;
    }
    constexpr DDFElementCode kNamed[] = {{datafiles::kPremise},
                                         {datafiles::kOrganisation},
                                         {datafiles::kStreet},
                                         {datafiles::kPlace}};
    const framework::ElidedWords words(habits_.HasFrenchNames() ? text : std::string_view(),
                                       task_.instance.abbreviations.All());
    LL2ScanRequest scan{.search = task_.instance.data,
                        .start = place,
                        .text = text,
                        .elements = kNamed,
                        .abbreviations = words.All(),
                        .with_street = true};  // "rose house, high street" in a postcode
    scan.callback = [this](const LL2ScanHit& hit) {
      Take(hit);
      const bool may_go_on =
          work_.Do(indexes::SearchWork::kStepsOfAddress) && whole_.size() <= task_.request.limit;
      return may_go_on ? 0 : kEnoughFound;
    };
    scan.progress = [this, progress = task_.progress.ForScans()](uint32_t at, uint32_t end) {
      return work_.Do(indexes::SearchWork::kStepsOfScan) ? progress(at, end) : kEnoughFound;
    };
    const KXStatus status = LL2Dispatch(scan);
    has_more_ |= status == kEnoughFound;
    return status == kEnoughFound ? 0 : status;
  }

  void Take(const LL2ScanHit& hit) {
    house_numbers::TypedLine finished = *numbers_;
    finished.may_go_on = false;
    const bool is_whole = house_numbers::MayName(finished, *hit.data);
    if (!is_whole && !house_numbers::MayName(*numbers_, *hit.data)) return;
    const LL2MatchItem& item = hit.items.front();
    // "Apt" fits all of "Apt 1 ... 9", and names none of them.
    const bool is_open_run =
        item.member == datafiles::kNoMember && hit.data->objects.front().type == datafiles::kRange;
    std::vector<StepMatch>& found = is_whole ? whole_ : begun_;
    has_more_ |= is_open_run;
    if (is_open_run || found.size() > task_.request.limit) return;
    found.push_back({{"", item.position, kIsStreet | kFoundByScan}, item.member});
  }

  Task& task_;
  const TIXStageResult& place_;
  const house_numbers::Habits& habits_;
  const bool is_postcode_;
  const house_numbers::TypedNumbers* numbers_ = nullptr;  // of the text
  indexes::SearchWork work_{kMostSteps};
  std::vector<StepMatch> whole_, begun_;
  bool has_more_ = false;  // than can be listed, or once the text goes on
};

// "1st" is a street, and no house 1.
bool IsOrdinal(std::string_view text) {
  return house_numbers::StartsWithOrdinal(text) && text.find(' ') == text.npos;
}

}  // namespace

KXStatus FindInWholePlace(Task& task, Step& step) {
  PlaceScan scan(task, *step.request.result);
  if (!IsOrdinal(task.request.text)) RETURN_IF_ERROR(scan.Find(task.request.text));
  for (size_t i = 0; i < task.spellings.size() && !scan.IsDone(); ++i) {
    if (!IsOrdinal(task.spellings[i])) RETURN_IF_ERROR(scan.Find(task.spellings[i]));
  }
  scan.ListIn(step);
  return 0;
}

}  // namespace typedown
