// Texts of the second stage that hold a number: "12 high", "PO Box 77", "RR 1 Box 7". The index
// knows only names, so the street is looked up there and the data below it are scanned for the
// number. A text that may still become one of these forms asks for more instead of finding nothing.
#include <algorithm>
#include <functional>
#include <set>
#include <utility>

#include "engine/auxiliary/typedown/server_instance.h"
#include "engine/framework/base/text_filters.h"
#include "engine/indexes/house_numbers/house_numbers.h"
#include "kernel/text/scanning.h"
#include "kernel/text/text.h"

namespace typedown {
namespace {

using house_numbers::Fit;
using kernel::TakeWord;

constexpr size_t kLongestNumberWord = 31;
constexpr size_t kLongestStreetText = 63;
constexpr size_t kMostStreets = 750;
constexpr size_t kDigitWithin = 3;  // characters of the text, for it to begin with a house number
constexpr size_t kLongestAddition = 6;  // "quater"
constexpr size_t kMostUnitWords = 3;
constexpr size_t kMostWordsInAnyOrder = 12, kFewStreets = 20;
constexpr ptrdiff_t kFewestLetters = 3;  // of a street's name
constexpr DDFElementCode kHouseNumber = {datafiles::kPremise, 0};
constexpr DDFElementCode kUnit = {datafiles::kPremise, 1};
constexpr DDFElementCode kAnyPremise = {datafiles::kPremise};
constexpr std::string_view kBoxForms[] = {"PO BOX", "POB"};
constexpr std::string_view kRuralRoutes[] = {"HC", "PSC", "RR"};

bool IsFraction(std::string_view word) {
  const size_t stroke = word.find('/');
  return stroke < word.size() - 1 && !word.empty() && kernel::IsDigit(word.front()) &&
         kernel::IsDigit(word[stroke + 1]);
}

// "Apt" fits all of "Apt 1 ... 9", and names none of them.
bool IsOpenRun(const LL2ScanHit& hit) {
  return hit.items.front().member == datafiles::kNoMember &&
         hit.data->objects.front().type == datafiles::kRange;
}

// "Apt 2" of a single flat, "Apt" and more of a run of them.
std::string_view UnitOf(const LL2Data& data) {
  const LL2Range* run = LL2GetRangeOfData(data);
  const bool is_run = run != nullptr && !run->empty() && !run->items.front().ptTag.empty();
  return is_run ? run->items.front().ptTag.front().sTagData : datafiles::ElementName(data, kUnit);
}

bool MayBeginRuralRoute(std::string_view word) {
  auto is_one_of = [&](size_t place, std::string_view letters) {
    return letters.find(kernel::ToUpper(word[place])) != std::string_view::npos;
  };
  if (word.size() == 1) return is_one_of(0, "HPR");
  return word.size() == 3 && is_one_of(0, "HPR") && is_one_of(1, "CRS") && is_one_of(2, "C");
}

class NumberRetry {
 public:
  NumberRetry(Task& task, Step& step)
      : task_(task),
        step_(step),
        typed_(std::string_view(task.request.text).substr(0, kLongestKey)) {}

  KXStatus Run() {
    const bool may_be_box = step_.Kind() == kBoxes ||
                            (step_.request.option_flags & kHasBoxes) != 0 ||
                            (step_.matches.empty() && task_.instance.ScansForBoxes());
    auto is_missing = [&] { return step_.request.total == 0 && step_.Kind() != kBoxes; };
    if (step_.Kind() != kBoxes) RETURN_IF_ERROR(TryHouseNumber());
    if (task_.instance.IsUsa() && step_.Kind() != kBoxes) RETURN_IF_ERROR(TryRuralRoute());
    if (is_missing()) RETURN_IF_ERROR(TryNumberBehindStreet());
    if (may_be_box) RETURN_IF_ERROR(TryBox());

    std::string_view rest = typed_;
    const std::string_view first = TakeWord(rest);
    const bool may_name_unit = !knows_street_ || first.find_first_of("/-") != first.npos;
    if (is_missing()) RETURN_IF_ERROR(TryAnyOrder());
    if (is_missing()) RETURN_IF_ERROR(TryUnitBehindStreet());
    if (may_name_unit && is_missing()) RETURN_IF_ERROR(TryUnit());
    if (rest.empty() && step_.matches.size() != 1) AskForMore();
    return 0;
  }

 private:
  void AskForMore() {
    uint32_t& total = step_.request.total;
    if (total <= task_.request.limit) task_.reply.needs_more_text = true;
    if (total == 0) total = kTotalOfUnfinishedText;
  }

  KXStatus TryHouseNumber() {
    if (std::ranges::none_of(typed_.substr(0, kDigitWithin), kernel::IsDigit)) return 0;
    std::string_view street = typed_;
    std::string number(TakeWord(street));
    std::string_view behind_fraction = street;
    if (const std::string_view next = TakeWord(behind_fraction); IsFraction(next)) {
      number.append(" ").append(next);
      street = behind_fraction;
    }
    if (street.empty()) {
      AskForMore();
      return 0;
    }
    RETURN_IF_ERROR(FindNumber(number, street));
    const bool has_letter = kernel::SkipWhile(street, 0, kernel::IsAnyLetter) == 1;
    const bool may_have_addition = step_.request.total == 0 && (has_letter || !knows_street_);
    return may_have_addition ? TryAddition(number, street) : 0;
  }

  // "9 bis, Rue Haute" and "24 C Rue Haute".
  KXStatus TryAddition(const std::string& number, std::string_view street) {
    std::string_view addition = TakeWord(street);
    if (addition.ends_with(',')) addition.remove_suffix(1);
    const bool may_be_one =
        addition.size() <= kLongestAddition && std::ranges::all_of(addition, kernel::IsAnyLetter);
    if (!may_be_one) return 0;
    if (!street.empty()) return FindNumber(number + " " + std::string(addition), street);
    AskForMore();
    return 0;
  }

  // "Hauptstraße 7" and "Hoofdstraat 17 a", as much of Europe writes it.
  KXStatus TryNumberBehindStreet() {
    size_t start = typed_.size();
    auto begins_number = [&] {
      return kernel::IsDigit(kernel::CharAt(typed_, start)) && kernel::StartsWord(typed_, start);
    };
    while (start > 0 && !begins_number()) --start;
    const std::string_view street = kernel::Trim(typed_.substr(0, start));
    if (street.empty()) return 0;
    const uint32_t total = step_.request.total;
    number_ends_text_ = true;
    RETURN_IF_ERROR(FindNumber(std::string(typed_.substr(start)), street));
    number_ends_text_ = false;
    // "N 57th Street" is no number in one of many streets.
    std::string_view addition = typed_.substr(start);
    TakeWord(addition);
    if (step_.matches.empty() && addition.size() > 1) step_.request.total = total;
    return 0;
  }

  // "Unit 2, 14 High Street" and "2/14 High Street": first what is within the house.
  KXStatus TryUnit() {
    knows_street_ = false;
    for (size_t at = 1; at < typed_.size() && !knows_street_; ++at) {
      if (!kernel::IsDigit(typed_[at]) || kernel::IsAlnum(typed_[at - 1])) continue;
      std::string_view street = typed_.substr(at);
      const std::string house(TakeWord(street));
      const std::string_view unit = typed_.substr(0, at);
      if (!street.empty()) {
        RETURN_IF_ERROR(FindNumber(house, street));
      } else if (!kernel::IsDigit(unit.front()) ||
                 std::ranges::none_of(unit, kernel::IsAnyLetter)) {
        AskForMore();
      }
      if (!step_.matches.empty()) return ReplaceHousesByUnits(unit, false);
    }
    return 0;
  }

  // "14 High Street Unit 2" and "14 High Street #2".
  KXStatus TryUnitBehindStreet() {
    std::string_view street = typed_;
    const std::string house(TakeWord(street));
    if (house.empty() || !kernel::IsDigit(house.front())) return 0;
    for (size_t words = 0; words < kMostUnitWords && step_.matches.empty(); ++words) {
      street = kernel::Trim(street.substr(0, kernel::WordStart(street, street.size())));
      if (street.empty()) break;
      RETURN_IF_ERROR(FindNumber(house, street));
    }
    step_.request.total = 0;
    if (step_.matches.empty()) return 0;
    const size_t end = static_cast<size_t>(street.data() - typed_.data()) + street.size();
    return ReplaceHousesByUnits(typed_.substr(end), true);
  }

  // "Flat 2, Rose House, 25 High Street", "Havnegade 7, 1. th" and "35 Contoh Avenue 3, #05-12":
  // the longest stretch with which the name of a street begins, and below that street all the rest.
  KXStatus TryAnyOrder() {
    struct Word {
      size_t start, end;
    };
    std::vector<Word> words;
    auto is_gap = [](char c) { return kernel::IsSpace(c) || kernel::IsAmong(c, ",;"); };
    for (size_t at = 0; at < typed_.size() && words.size() < kMostWordsInAnyOrder;) {
      const size_t start = kernel::SkipWhile(typed_, at, is_gap);
      at = kernel::SkipWhile(typed_, start, std::not_fn(is_gap));
      if (start < at) words.push_back({start, at});
    }
    const house_numbers::TypedNumbers numbers(Habits(), typed_);
    auto begins_street = [&](size_t word) {
      const house_numbers::Number* number = numbers.At(words[word].start);
      return number == nullptr || number->counts == house_numbers::Counts::kNothing;
    };
    if (task_.looks_within_names || numbers.AreAll()) return 0;
    for (size_t length = words.size(); length-- > 1;) {
      for (size_t first = 0; first + length <= words.size(); ++first) {
        if (!begins_street(first)) continue;
        const size_t start = words[first].start, end = words[first + length - 1].end;
        const std::string_view street = typed_.substr(start, end - start);
        if (std::ranges::count_if(street, kernel::IsAnyLetter) < kFewestLetters) continue;
        std::string premise(typed_.substr(0, start));
        // The number in front of a street is finished, and another one may follow.
        premise.append(end < typed_.size() ? typed_.substr(end) : " ");
        RETURN_IF_ERROR(FindPremise(street, premise));
        if (!step_.matches.empty()) return 0;
      }
    }
    return 0;
  }

  // In any of the streets, but not in more than anyone would look through.
  KXStatus FindPremise(std::string_view street, std::string_view premise) {
    constexpr DDFElementCode kAround[] = {
        {datafiles::kPlace}, {datafiles::kPostcode}, {datafiles::kStreet}};
    const uint32_t total = step_.request.total;
    std::span<const TIXReturnMatch> streets;
    RETURN_IF_ERROR(FindStreets(street, &streets));
    const std::string like_data = framework::SpeltLikeData(*task_.instance.filters, street);
    if (streets.empty() && !like_data.empty()) RETURN_IF_ERROR(FindStreets(like_data, &streets));
    if (streets.size() > kFewStreets) streets = {};
    for (const TIXReturnMatch& match : streets) RETURN_IF_ERROR(FindBelow(match, premise));

    // "1 Beach Road, Example Bay"
    LL2Data data;
    const bool names_place =
        step_.matches.empty() && std::ranges::any_of(premise, kernel::IsAnyLetter);
    if (!names_place) streets = {};
    for (const TIXReturnMatch& match : streets) {
      RETURN_IF_ERROR(task_.instance.data->GetDataAt(match.position, &data));
      const std::string rest = framework::WithoutNamesOf(data, kAround, premise);
      if (kernel::HasAlnum(rest)) RETURN_IF_ERROR(FindBelow(match, rest));
    }
    step_.request.total = total + static_cast<uint32_t>(step_.matches.size());
    return 0;
  }

  // Adds the premises below a street that the text names, however it writes their numbers.
  KXStatus FindBelow(const TIXReturnMatch& street, std::string_view premise) {
    constexpr DDFElementCode kNamed[] = {{datafiles::kPremise}, {datafiles::kOrganisation}};
    const house_numbers::TypedNumbers numbers(Habits(), premise);
    std::vector<std::string> writings = house_numbers::OtherWritings(numbers);
    writings.insert(writings.begin(), std::string(premise));
    const size_t before = step_.matches.size();
    for (const std::string& text : writings) {
      LL2ScanRequest scan{.search = task_.instance.data,
                          .start = street.position,
                          .text = text,
                          .elements = kNamed,
                          .progress = task_.progress.ForScans()};
      scan.callback = [&](const LL2ScanHit& hit) {
        const LL2MatchItem& item = hit.items.front();
        if (!IsOpenRun(hit) && house_numbers::MayName(numbers, *hit.data)) {
          step_.matches.push_back({{"", item.position, street.flags | kFoundByScan}, item.member});
        }
        return 0;
      };
      RETURN_IF_ERROR(LL2Dispatch(scan));
      if (step_.matches.size() > before) return 0;
    }
    return 0;
  }

  const house_numbers::Habits& Habits() const {
    return house_numbers::HabitsOf(task_.instance.settings.data_set);
  }

  KXStatus ReplaceHousesByUnits(std::string_view unit, bool may_be_unfinished) {
    unit.remove_prefix(kernel::SkipWhile(unit, 0, std::not_fn(kernel::IsAlnum)));
    unit = unit.substr(0, kernel::SkipBackWhile(unit, unit.size(), std::not_fn(kernel::IsAlnum)));
    const std::vector<StepMatch> houses = std::exchange(step_.matches, {});
    bool is_begun = false;
    for (const StepMatch& house : houses) {
      LL2ScanRequest scan{.search = task_.instance.data,
                          .start = house.found.position,
                          .text = unit,
                          .elements = {&kAnyPremise, 1},
                          .progress = task_.progress.ForScans()};
      scan.callback = [&](const LL2ScanHit& hit) {
        const LL2MatchItem& found = hit.items.front();
        if (IsOpenRun(hit)) return 0;
        // The 2 of "2/14" is the whole second word of "Unit 2".
        if (may_be_unfinished || IsWholeNumber(hit) ||
            (found.flags & datafiles::kMatchWords) != 0) {
          step_.matches.push_back({{"", found.position, house.found.flags}, found.member});
        }
        return 0;
      };
      RETURN_IF_ERROR(LL2Dispatch(scan));
      // "Ap" may still become "Apt 2".
      if (!may_be_unfinished || is_begun || !step_.matches.empty()) continue;
      scan.text = {};
      scan.callback = [&](const LL2ScanHit& hit) {
        is_begun = is_begun || kernel::StartsWithNoCase(UnitOf(*hit.data), unit);
        return 0;
      };
      RETURN_IF_ERROR(LL2Dispatch(scan));
    }
    step_.request.total = static_cast<uint32_t>(step_.matches.size());
    if (is_begun && step_.matches.empty()) AskForMore();
    return 0;
  }

  // "PO Box 77", "BP 77" and "Locked Bag 4001".
  bool IsBox(std::string_view text) const {
    const std::string key = KeyOfBox(text);
    auto has_number = [&](std::string_view type) {
      const std::string name = KeyOfBox(type);
      return !name.empty() && key.starts_with(name) &&
             kernel::IsDigit(kernel::CharAt(key, name.size()));
    };
    return std::ranges::any_of(kBoxForms, has_number) ||
           std::ranges::any_of(task_.instance.settings.po_box_types, has_number);
  }
  // "Lo" lists streets as long as there are any.
  bool MayBecomeBox() const {
    const std::string key = KeyOfBox(typed_);
    auto is_begun = [&](std::string_view type) { return KeyOfBox(type).starts_with(key); };
    return std::ranges::any_of(kBoxForms, is_begun) ||
           (step_.request.total == 0 &&
            std::ranges::any_of(task_.instance.settings.po_box_types, is_begun));
  }
  static std::string KeyOfBox(std::string_view text) {
    std::string key = kernel::Upper(text);
    std::erase_if(key, [](char c) { return kernel::IsAmong(c, " ."); });
    return key;
  }

  // Also "Sample Post Shop, PO Box 77".
  KXStatus TryBox() {
    size_t start = 0;
    while (start < typed_.size() &&
           !(kernel::StartsWord(typed_, start) && IsBox(typed_.substr(start)))) {
      ++start;
    }
    if (start == typed_.size()) {
      if (MayBecomeBox()) AskForMore();
      return 0;
    }
    const auto digit =
        std::find_if(typed_.begin() + static_cast<ptrdiff_t>(start), typed_.end(), kernel::IsDigit);
    const std::string_view number(digit, typed_.end());
    step_.text = "PO Box " + std::string(kernel::Trim(number.substr(0, kLongestNumberWord + 1)));
    step_.request.step_flags = kBoxes;
    return task_.instance.ScansForBoxes() ? 0 : AddNumberedBoxes(task_, step_);
  }

  KXStatus TryRuralRoute() {
    std::string_view rest = typed_;
    const std::string_view first = TakeWord(rest);
    if (rest.empty()) {
      if (first.empty() || MayBeginRuralRoute(first)) AskForMore();
      return 0;
    }
    auto is_first = [&](std::string_view route) { return kernel::EqualNoCase(route, first); };
    if (std::ranges::none_of(kRuralRoutes, is_first)) return 0;
    const std::string route = std::string(first).append(" ").append(TakeWord(rest));
    if (kernel::EqualNoCase(TakeWord(rest), "BOX") && !rest.empty()) {
      task_.reply.needs_more_text = true;  // a further digit names another box
      return FindNumber("BOX " + std::string(TakeWord(rest)), route);
    }
    AskForMore();
    return 0;
  }

  // Those that begin with the text; none when there are more than can be listed, which are counted.
  KXStatus FindStreets(std::string_view text, std::span<const TIXReturnMatch>* found) {
    step_.street = text.substr(0, kLongestStreetText);
    TIXStepRequest streets = step_.request;
    streets.text = step_.street;
    streets.option_flags = task_.request.option_flags;
    RETURN_IF_ERROR(FindNames(task_, streets));
    knows_street_ = knows_street_ || streets.total > 0;
    const size_t listed = streets.matches->size();
    if (streets.total > listed) {
      step_.request.total += streets.total;
    } else {
      *found = {streets.matches->data(), std::min(listed, kMostStreets)};
    }
    return 0;
  }

  // Adds the premises of that number in the streets that begin with the text.
  KXStatus FindNumber(std::string number, std::string_view street) {
    number.resize(std::min(number.size(), kLongestNumberWord));
    std::span<const TIXReturnMatch> found;
    RETURN_IF_ERROR(FindStreets(street, &found));
    const size_t before = step_.matches.size();
    RETURN_IF_ERROR(ScanStreets(found, number));
    step_.request.total += static_cast<uint32_t>(step_.matches.size() - before);
    return 0;
  }

  // However the data write the number, its digits find it.
  KXStatus ScanStreets(std::span<const TIXReturnMatch> streets, std::string_view text) {
    const house_numbers::Habits& habits = Habits();
    const house_numbers::TypedNumbers numbers(habits, text);
    // "3-10" and "3/14" begin with a unit, and the N of "111 N Main St" is the street's.
    const bool begins_with_number = !text.empty() && kernel::IsDigit(text.front());
    const house_numbers::Number* house = begins_with_number ? numbers.House() : nullptr;
    const bool has_more = house != nullptr && (numbers.All().size() > 1 || !numbers.AreAll());
    if (has_more) return 0;

    auto is_meant = [&](const LL2ScanHit& hit) {
      if (house == nullptr) return IsWholeNumber(hit);
      const Fit fit = house_numbers::CompareHouse(habits, *house, *hit.data);
      // The 6 of a Dutch 2-6 is an addition.
      const bool may_be_range = house->MayBeRange() && house->addition.empty();
      return fit >= Fit::kMoreInData || (fit != Fit::kNone && may_be_range);
    };
    std::set<uint32_t> scanned;
    for (const TIXReturnMatch& street : streets) {
      if ((street.flags & kWithoutKey) != 0 || !scanned.insert(street.position).second) continue;
      if (house != nullptr) RETURN_IF_ERROR(TryOwnNumber(street, habits, *house));
      LL2ScanRequest scan{.search = task_.instance.data,
                          .start = street.position,
                          .text = house != nullptr ? house->value : text,
                          .elements = {&kHouseNumber, 1},
                          .progress = task_.progress.ForScans()};
      scan.callback = [&](const LL2ScanHit& hit) {
        if (!is_meant(hit)) {
          // Behind the street, a further digit names another house.
          const bool may_go_on = house == nullptr || house->addition.empty();
          task_.reply.needs_more_text |= number_ends_text_ && may_go_on;
          return 0;
        }
        const LL2MatchItem& item = hit.items.front();
        step_.matches.push_back({{"", item.position, street.flags | kFoundByScan}, item.member});
        return 0;
      };
      RETURN_IF_ERROR(LL2Dispatch(scan));
    }
    return 0;
  }

  // Where each house has a postcode of its own, the street within that postcode is the house
  // already, and a scan finds nothing below it.
  KXStatus TryOwnNumber(const TIXReturnMatch& street, const house_numbers::Habits& habits,
                        const house_numbers::Number& number) {
    LL2Search& search = *task_.instance.data;
    if (search.Tree().Object(street.position) != datafiles::kPostcode) return 0;
    LL2Data data;
    RETURN_IF_ERROR(search.GetDataAt(street.position, &data));
    const std::string_view own = datafiles::ElementName(data, kHouseNumber);
    if (house_numbers::Compare(habits, number, own) == Fit::kWhole) {
      step_.matches.push_back({{"", street.position, street.flags | kFoundByScan}});
    }
    return 0;
  }

  Task& task_;
  Step& step_;
  const std::string_view typed_;
  bool knows_street_ = false;  // one of the names tried with a number
  bool number_ends_text_ = false;
};

}  // namespace

bool IsWholeNumber(const LL2ScanHit& hit) {
  return (hit.items.front().flags & (datafiles::kMatchWhole | datafiles::kMatchNumber)) != 0;
}

KXStatus RetryWithNumbers(Task& task, Step& step) { return NumberRetry(task, step).Run(); }

}  // namespace typedown
