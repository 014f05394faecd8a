// Texts of the second stage that hold a number: "12 high", "PO Box 77", "RR 1 Box 7". The index
// knows only names, so the street is looked up there and the data below it are scanned for the
// number. A text that may still become one of these forms asks for more instead of finding nothing.
#include <algorithm>
#include <functional>
#include <optional>
#include <set>
#include <utility>

#include "engine/framework/base/po_box_entry.h"
#include "engine/framework/base/text_filters.h"
#include "engine/indexes/house_numbers/comparison.h"
#include "engine/indexes/numbered_roads.h"
#include "engine/typing/typedown/names.h"
#include "engine/typing/typedown/server_instance.h"
#include "engine/typing/typedown/spellings.h"
#include "kernel/error.h"
#include "kernel/text/scanning.h"
#include "kernel/text/text.h"

namespace typedown {
namespace {

using namespace datafiles;
using house_numbers::Verdict;
using kernel::TakeWord;

constexpr size_t kLongestNumberWord = 31;
constexpr size_t kLongestStreetText = 63;
constexpr size_t kMostStreets = 750;
constexpr size_t kDigitWithin = 3;  // characters of the text, for it to begin with a house number
constexpr size_t kLongestAddition = 7;  // "quater,"
constexpr DDFElementCode kHouseNumber = {datafiles::kPremise, 0};

// --- PO boxes that are found by scanning the data below a place: those typed with their type in
// front, and all boxes of data sets that keep them in runs, which no index can list.

constexpr DDFElementCode kAnyBox = {kPoBox};

// Reports the boxes at the place that fit the step's text.
KXStatus ScanPlace(Task& task, const Step& step, const LL2ScanCallback& found) {
  const JoinedTree& tree = task.instance.data->Tree();
  // The search text is the number alone.
  auto take = [&](const LL2ScanHit& hit) {
    const bool is_other = step.box_type && hit.items.front().tag != *step.box_type;
    return is_other ? 0 : found(hit);
  };
  LL2ScanRequest scan{.search = task.instance.data,
                      .text = step.text,
                      .elements = {&kAnyBox, 1},
                      .callback = take,
                      .progress = task.progress.ForScans()};
  uint32_t scanned_up_to = 0;  // a town may hold a district of the same name
  for (const TIXDataObject& parent : step.request.result->objects) {
    if (parent.position < scanned_up_to) continue;
    if (task.instance.ScansForBoxes() && parent.boxes == 0) continue;
    scan.start = parent.position;
    RETURN_IF_ERROR(LL2Dispatch(scan));
    RETURN_IF_ERROR(tree.SubtreeEnd(parent.position, &scanned_up_to));
  }
  return 0;
}

struct BoxMatch {
  StepMatch match;
  bool is_run;
  bool is_exact;  // it is listed however many others there are
  bool is_address;
};

// A box is shown with those who hold it.
KXStatus AddHolders(Task& task, const BoxMatch& box, std::vector<BoxMatch>& records) {
  const size_t before = records.size();
  if (box.is_address) records.push_back(box);
  auto add = [&](const LL2ScanHit& hit) {
    TIXReturnMatch& holder = records.emplace_back(box).match.found;
    holder.position = hit.items.front().position;
    holder.flags = kAddressLeaf | kBottom |
                   (hit.data->objects.front().type == kName ? framework::entry::kPerson : 0);
    return 0;
  };
  RETURN_IF_ERROR(task.Scan(box.match.found.position, add));
  if (records.size() == before) records.push_back(box);
  return 0;
}

// Adds the listed boxes that fit the step's text.
KXStatus AddNumberedBoxes(Task& task, Step& step) {
  return ScanPlace(task, step, [&](const LL2ScanHit& hit) {
    task.reply.needs_more_text = true;  // a further digit names another box
    if (!IsWholeNumber(hit)) return 0;
    const LL2MatchItem& box = hit.items.front();
    step.matches.push_back({{"", box.position, kIsBox | kFoundByScan}, box.member});
    ++step.request.total;
    return 0;
  });
}

// --- The number of a text.

class NumberRetry {
 public:
  NumberRetry(Task& task, Step& step)
      : task_(task),
        step_(step),
        typed_(std::string_view(task.request.text).substr(0, kLongestKey)) {}

  KXStatus Run() {
    const bool may_be_box = step_.Kind() == kBoxes || (step_.request.option_flags & kHasBoxes) != 0;
    auto is_missing = [&] { return step_.request.total == 0 && step_.Kind() != kBoxes; };
    if (step_.Kind() != kBoxes) RETURN_IF_ERROR(TryHouseNumber());
    if (task_.instance.IsUsa() && step_.Kind() != kBoxes) RETURN_IF_ERROR(TryRuralRoute());
    if (is_missing()) RETURN_IF_ERROR(TryNumberBehindStreet());
    if (is_missing()) RETURN_IF_ERROR(TryLetterBehindStreet());
    if (may_be_box) RETURN_IF_ERROR(TryBox());

    std::string_view rest = typed_;
    TakeWord(rest);
    if (rest.empty() && step_.matches.size() != 1 && !was_answered_) AskForMore();
    return 0;
  }

 private:
  // Of the number: only the last word of the text may still be typed.
  enum Place { kLeads, kEndsText };

  void AskForMore() {
    uint32_t& total = step_.request.total;
    if (total <= task_.request.limit) task_.reply.needs_more_text = true;
    if (total == 0) total = kTotalOfUnfinishedText;
  }

  KXStatus TryHouseNumber() {
    const bool has_number = kernel::HasDigit(typed_.substr(0, kDigitWithin)) &&
                            !house_numbers::StartsWithOrdinal(typed_);  // "5th" is a street
    if (!has_number) return 0;
    std::string_view street = typed_;
    const std::string number(TakeWord(street));
    if (street.empty()) return TryNumberAlone(number);
    const std::string_view next = street.substr(0, kernel::WordEnd(street, 0));
    const bool is_addition = house_numbers::IsAddition(Habits(), next);
    RETURN_IF_ERROR(FindNumber(number, street));
    const bool may_have_addition = step_.request.total == 0 && (is_addition || !knows_street_);
    return may_have_addition ? TryAddition(number, street) : 0;
  }

  // A postcode and a number are an address already; in a town the number waits for its street.
  KXStatus TryNumberAlone(const std::string& number) {
    if (!IsPostcode(task_.instance, *step_.request.result)) {
      AskForMore();
      return 0;
    }
    RETURN_IF_ERROR(FindNumber(number, {}, kEndsText));
    was_answered_ = !step_.matches.empty() || !task_.reply.needs_more_text;
    return 0;
  }

  // "9 bis, Rue Haute", "24 C Rue Haute" and "8 1/2 Chapel Row".
  KXStatus TryAddition(const std::string& number, std::string_view street) {
    const std::string_view addition = TakeWord(street);
    const bool may_be_one = addition.size() <= kLongestAddition &&
                            (addition.find('/') != addition.npos || !kernel::HasDigit(addition));
    if (!may_be_one) return 0;
    if (!street.empty()) return FindNumber(number + " " + std::string(addition), street);
    AskForMore();
    return 0;
  }

  // "Hauptstraße 7", "Hauptstr.7" and "Hoofdstraat 17 a", as much of Europe writes it.
  KXStatus TryNumberBehindStreet() {
    size_t start = typed_.size();
    auto begins_number = [&] {
      return kernel::IsDigit(kernel::CharAt(typed_, start)) &&
             (kernel::StartsWord(typed_, start) || kernel::CharAt(typed_, start - 1) == '.');
    };
    while (start > 0 && !begins_number()) --start;
    const std::string_view street = kernel::Trim(typed_.substr(0, start));
    const std::string_view number = typed_.substr(start);
    const bool is_name =
        house_numbers::StartsWithOrdinal(number) || indexes::EndsInNumberedRoad(Habits(), street);
    if (street.empty() || is_name) return 0;
    return FindNumber(std::string(number), street, kEndsText);
  }

  // "Chapel Row A"
  KXStatus TryLetterBehindStreet() {
    const size_t letter = kernel::WordStart(typed_, typed_.size());
    const bool is_one = letter + 1 == typed_.size() && kernel::IsAnyLetter(typed_.back());
    const std::string_view street = kernel::Trim(typed_.substr(0, letter));
    if (!is_one || street.empty()) return 0;
    RETURN_IF_ERROR(FindNumber(std::string(typed_.substr(letter)), street));
    if (step_.matches.empty()) step_.request.total = 0;
    return 0;
  }

  const house_numbers::Habits& Habits() const { return *task_.instance.habits; }

  // "PO Box 77", "BP 77" and "Locked Bag 4001".
  bool IsBox(std::string_view text) const {
    // "Box 7" alone; that of "RR 1 Box 7" is another.
    const bool is_all = text.data() == typed_.data();
    return HasNumber(text, "PO BOX") || HasNumber(text, "POB") ||
           (is_all && HasNumber(text, "BOX")) || TypeOfBox(text).has_value();
  }
  static bool HasNumber(std::string_view text, std::string_view type) {
    const std::string key = UFBoxKey(text), name = UFBoxKey(type);
    return !name.empty() && key.starts_with(name) &&
           kernel::IsDigit(kernel::CharAt(key, name.size()));
  }
  // Which of the data set's types the text names.
  std::optional<size_t> TypeOfBox(std::string_view text) const {
    const std::vector<std::string>& types = task_.instance.settings.po_box_types;
    const auto named =
        std::ranges::find_if(types, [&](const std::string& type) { return HasNumber(text, type); });
    if (named == types.end()) return {};
    return static_cast<size_t>(named - types.begin());
  }
  // "Lo" lists streets as long as there are any. Of "Sample Post Shop, PO Box" the box follows.
  bool MayBecomeBox() const {
    if (UFBeginsPOBox(typed_)) return true;
    const std::string_view last = kernel::Trim(typed_.substr(typed_.rfind(',') + 1));
    const bool may_be_box = step_.request.total == 0 && !last.empty();
    return may_be_box && (UFBeginsPOBox(last, task_.instance.settings.po_box_types) ||
                          framework::MayNameBox(*task_.instance.filters, last));
  }

  // Also "Sample Post Shop, PO Box 77", but not "RR 1 PO Box 7".
  KXStatus TryBox() {
    const auto name_end =
        static_cast<size_t>(std::ranges::find_if(typed_, kernel::IsDigit) - typed_.begin());
    size_t start = 0;
    while (start < name_end &&
           !(kernel::StartsWord(typed_, start) && IsBox(typed_.substr(start)))) {
      ++start;
    }
    if (start == name_end) {
      if (MayBecomeBox()) AskForMore();
      return 0;
    }
    step_.text = kernel::Trim(typed_.substr(name_end, kLongestNumberWord + 1));
    step_.box_type = TypeOfBox(typed_.substr(start));
    step_.request.step_flags = kBoxes;
    return task_.instance.ScansForBoxes() ? 0 : AddNumberedBoxes(task_, step_);
  }

  KXStatus TryRuralRoute() {
    const std::string spaced = WithNumbersApart(typed_);
    std::string_view rest = spaced;
    const std::string_view first = TakeWord(rest);
    const std::string route = std::string(first).append(" ").append(TakeWord(rest));
    if (!house_numbers::NamesRoute(Habits(), route)) return 0;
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
    const bool ends_text = text.data() + text.size() == typed_.data() + typed_.size();
    task_.names_street |=
        ends_text && std::ranges::any_of(*streets.matches, [&](const TIXReturnMatch& match) {
          return Fits(text, match.text, true);
        });
    const size_t listed = streets.matches->size();
    if (streets.total > listed) {
      step_.request.total += streets.total;
    } else {
      *found = {streets.matches->data(), std::min(listed, kMostStreets)};
    }
    return 0;
  }

  // Adds the premises of that number in the streets that begin with the text.
  KXStatus FindNumber(std::string number, std::string_view street, Place place = kLeads) {
    number.resize(std::min(number.size(), kLongestNumberWord));
    std::span<const TIXReturnMatch> found;
    RETURN_IF_ERROR(FindStreets(street, &found));
    const size_t before = step_.matches.size();
    RETURN_IF_ERROR(ScanStreets(found, number, place));
    step_.request.total += static_cast<uint32_t>(step_.matches.size() - before);
    return 0;
  }

  // However the data write the number, its digits find it.
  KXStatus ScanStreets(std::span<const TIXReturnMatch> streets, std::string_view text,
                       Place place) {
    const house_numbers::TypedNumbers numbers(Habits(), text);
    // "3-10" and "3/14" begin with a unit, and the N of "111 N Main St" is the street's.
    const bool begins_with_number = kernel::IsDigit(kernel::CharAt(text, 0));
    const house_numbers::Number* house = begins_with_number ? numbers.House() : nullptr;
    const bool has_more = house != nullptr && (numbers.All().size() > 1 || !numbers.AreAll());
    // "contoh ave 3" is Contoh Avenue 3, and no house there.
    const auto is_of_name = [&](const TIXReturnMatch& street) {
      return place == kEndsText && kernel::LastWord(street.text) == text;
    };
    if (has_more || std::ranges::any_of(streets, is_of_name)) return 0;

    house_numbers::TypedLine line = numbers;
    // Behind the street a further digit names another house, but "5b" may become 5 bis.
    line.may_go_on = house == nullptr || (place == kEndsText && !house->addition.empty());
    auto verdict_of = [&](const LL2ScanHit& hit) {
      if (house != nullptr) return house_numbers::AnswerOfHouse(line, *hit.data).verdict;
      const bool is_meant = IsWholeNumber(hit) && house_numbers::MayName(line, *hit.data);
      return is_meant ? Verdict::kWhole : Verdict::kAnother;
    };
    // The very house goes first, and the 5 of "5-7" is meant only where no house has that number.
    std::vector<StepMatch> like_it, in_range;
    const size_t before = step_.matches.size();
    std::set<uint32_t> scanned;
    for (const TIXReturnMatch& street : streets) {
      if ((street.flags & kWithoutKey) != 0 || !scanned.insert(street.position).second) continue;
      auto take = [&](const LL2ScanHit& hit) {
        const Verdict verdict = verdict_of(hit);
        if (verdict <= Verdict::kAnother) {
          const bool may_go_on = house == nullptr || house->addition.empty();
          task_.reply.needs_more_text |= place == kEndsText && may_go_on;
          return 0;
        }
        const LL2MatchItem& item = hit.items.front();
        std::vector<StepMatch>& found = verdict == Verdict::kWhole  ? step_.matches
                                        : verdict == Verdict::kMore ? like_it
                                                                    : in_range;
        found.push_back({{"", item.position, street.flags | kFoundByScan}, item.member});
        return 0;
      };
      RETURN_IF_ERROR(task_.Scan(street.position, take, house != nullptr ? house->value : text,
                                 {&kHouseNumber, 1}));
    }
    std::ranges::move(like_it, std::back_inserter(step_.matches));
    if (step_.matches.size() == before) {
      std::ranges::move(in_range, std::back_inserter(step_.matches));
    }
    return 0;
  }

  Task& task_;
  Step& step_;
  const std::string_view typed_;
  bool knows_street_ = false;  // one of the names tried with a number
  bool was_answered_ = false;  // by all houses of that number
};

}  // namespace

bool IsWholeNumber(const LL2ScanHit& hit) {
  return (hit.items.front().flags & (datafiles::kMatchWhole | datafiles::kMatchNumber)) != 0;
}

KXStatus ScanForBoxes(Task& task, Step& step) {
  KXAllocating what("reallocating PO matches");
  step.matches.clear();
  if (step.text.empty() && step.request.total >= task.request.show_all_threshold) return 0;
  // "PO" is on its way to "PO Box 7", and is no miss.
  const bool is_unfinished = task.reply.needs_more_text && step.request.total > task.request.limit;

  std::vector<BoxMatch> boxes;
  RETURN_IF_ERROR(ScanPlace(task, step, [&](const LL2ScanHit& hit) {
    const LL2MatchItem& item = hit.items.front();
    const LL2Object& deepest = hit.data->objects.front();
    const bool is_run = deepest.type == kRange;
    const bool is_exact = !step.text.empty() && IsWholeNumber(hit);
    const uint32_t flags = kAddressLeaf | (hit.leaf || is_run ? kBottom : 0) |
                           (hit.text.empty() ? 0 : framework::entry::kRange);
    const StepMatch match{{"", item.position, flags},
                          hit.text.empty() ? kNoMember : item.member,
                          LL2ScoreMatchItems(hit.items, {&kAnyBox, 1}),
                          true};
    const bool is_address = (deepest.levels.front().wAdsFlags & kLevelDeliveryPoint) != 0;
    boxes.push_back({match, is_run, is_exact, is_address});
    return 0;
  }));

  // Where the boxes alone are too many to be shown, only the exact ones are looked into.
  const bool are_too_many = boxes.size() > task.request.show_all_threshold;
  std::vector<BoxMatch> records;
  for (const BoxMatch& box : boxes) {
    if (box.is_run || (are_too_many && !box.is_exact)) {
      records.push_back(box);
    } else {
      RETURN_IF_ERROR(AddHolders(task, box, records));
    }
  }
  for (const BoxMatch& record : records) {
    if (record.is_exact || records.size() <= task.request.limit)
      step.matches.push_back(record.match);
  }
  // A run stands for the member that was typed, and a further digit names another one.
  if (std::ranges::any_of(step.matches, [](const auto& box) { return box.member != kNoMember; })) {
    task.reply.needs_more_text = true;
  }
  if (!records.empty() || !is_unfinished)
    step.request.total = static_cast<uint32_t>(records.size());
  return 0;
}

KXStatus RetryWithNumbers(Task& task, Step& step) { return NumberRetry(task, step).Run(); }

}  // namespace typedown
