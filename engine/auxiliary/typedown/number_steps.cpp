// Texts of the second stage that hold a number: "12 high", "PO Box 77", "RR 1 Box 7". The index
// knows only names, so the street is looked up there and the data below it are scanned for the
// number. A text that may still become one of these forms asks for more instead of finding nothing.
#include <algorithm>
#include <set>

#include "engine/auxiliary/typedown/server_instance.h"
#include "engine/datafiles/records/range.h"
#include "kernel/text/scanning.h"
#include "kernel/text/text.h"

namespace typedown {
namespace {

using kernel::TakeWord;

constexpr size_t kLongestNumberWord = 31;
constexpr size_t kLongestStreetText = 63;
constexpr size_t kMostStreets = 750;
constexpr size_t kDigitWithin = 3;  // characters of the text, for it to begin with a house number
constexpr DDFElementCode kHouseNumber = {datafiles::kPremise, 0};
constexpr std::string_view kBoxForms[] = {"P.O.BOX", "POBOX", "POB"};
constexpr std::string_view kRuralRoutes[] = {"HC", "PSC", "RR"};

bool IsFraction(std::string_view word) {
  const size_t stroke = word.find('/');
  return stroke < word.size() - 1 && !word.empty() && kernel::IsDigit(word.front()) &&
         kernel::IsDigit(word[stroke + 1]);
}

// Whether the hit is a member of a run that has this behind its number.
bool EndsIn(const LL2ScanHit& hit, std::string_view ending) {
  const LL2Range* range = LL2GetRangeOfData(*hit.data);
  const uint32_t member = hit.items.front().member;
  return range != nullptr && member != datafiles::kNoMember &&
         kernel::Trim(datafiles::MemberEnding(*range, range->items.front(), member)) == ending;
}

// "17" stands for the houses 17 A and 17 B of data that keep the addition apart.
bool HasAddition(const LL2ScanHit& hit, std::string_view number) {
  const std::string_view house = datafiles::ElementName(*hit.data, kHouseNumber);
  return house.starts_with(number) && kernel::CharAt(house, number.size()) == datafiles::kNextItem;
}

// "17 a" for "17a" and "17-a"; empty for a number without an addition.
std::string PartedNumber(std::string_view number) {
  const size_t digits = kernel::SkipWhile(number, 0, kernel::IsDigit);
  const size_t addition = digits + (kernel::CharAt(number, digits) == '-');
  if (digits == 0 || addition >= number.size()) return {};
  return std::string(number.substr(0, digits)).append(" ").append(number.substr(addition));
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
  NumberRetry(Task& task, Step& step) : task_(task), step_(step), typed_(task.request.text) {}

  KXStatus Run() {
    const bool may_be_box = step_.Kind() == kBoxes ||
                            (step_.request.option_flags & kHasBoxes) != 0 ||
                            (step_.matches.empty() && task_.instance.ScansForBoxes());
    if (step_.Kind() != kBoxes) RETURN_IF_ERROR(TryHouseNumber());
    if (step_.Kind() != kBoxes && step_.matches.empty()) RETURN_IF_ERROR(TryNumberBehindStreet());
    if (may_be_box) RETURN_IF_ERROR(TryBox());
    if (task_.instance.IsUsa() && step_.Kind() != kBoxes) RETURN_IF_ERROR(TryRuralRoute());

    std::string_view rest = typed_;
    TakeWord(rest);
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
    if (!street.empty()) return FindNumber(number, street);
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
    return street.empty() ? 0 : FindNumber(std::string(typed_.substr(start)), street);
  }

  KXStatus TryBox() {
    std::string squeezed = kernel::Upper(typed_);
    std::erase(squeezed, ' ');
    auto fits = [&](std::string_view form) {
      return form.starts_with(squeezed) || squeezed.starts_with(form);
    };
    if (std::ranges::none_of(kBoxForms, fits)) return 0;
    const auto digit = std::ranges::find_if(typed_, kernel::IsDigit);
    if (digit == typed_.end()) {
      AskForMore();
      return 0;
    }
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

  // Adds the premises of that number in the streets that begin with the text.
  KXStatus FindNumber(std::string number, std::string_view street) {
    number.resize(std::min(number.size(), kLongestNumberWord));
    step_.street = street.substr(0, kLongestStreetText);
    TIXStepRequest streets = step_.request;
    streets.text = step_.street;
    streets.option_flags = task_.request.option_flags;
    RETURN_IF_ERROR(TIXDispatch(streets));
    const size_t listed = streets.matches->size();
    if (streets.total > listed) {
      step_.request.total += streets.total;
      return 0;
    }

    const std::span<const TIXReturnMatch> found(streets.matches->data(),
                                                std::min(listed, kMostStreets));
    const size_t before = step_.matches.size();
    RETURN_IF_ERROR(ScanStreets(found, number));
    if (const std::string parted = PartedNumber(number);
        step_.matches.size() == before && !parted.empty()) {
      RETURN_IF_ERROR(ScanStreets(found, parted));
    }
    if (step_.matches.size() == before && std::erase(number, '-') != 0) {
      RETURN_IF_ERROR(ScanStreets(found, number));
    }
    // A run knows its fractions apart from its numbers.
    std::string_view fraction = number;
    const std::string_view whole = TakeWord(fraction);
    if (step_.matches.size() == before && IsFraction(fraction)) {
      RETURN_IF_ERROR(ScanStreets(found, whole, fraction));
    }
    step_.request.total += static_cast<uint32_t>(step_.matches.size() - before);
    return 0;
  }

  KXStatus ScanStreets(std::span<const TIXReturnMatch> streets, std::string_view number,
                       std::string_view fraction = {}) {
    std::set<uint32_t> scanned;
    for (const TIXReturnMatch& street : streets) {
      if ((street.flags & kWithoutKey) != 0 || !scanned.insert(street.position).second) continue;
      if (fraction.empty()) RETURN_IF_ERROR(TryOwnNumber(street, number));
      LL2ScanRequest scan{.search = task_.instance.data,
                          .start = street.position,
                          .text = number,
                          .elements = {&kHouseNumber, 1},
                          .progress = task_.progress.ForScans()};
      scan.callback = [&](const LL2ScanHit& hit) {
        const bool is_meant = fraction.empty() ? IsWholeNumber(hit) || HasAddition(hit, number)
                                               : IsWholeNumber(hit) && EndsIn(hit, fraction);
        if (!is_meant) return 0;
        const LL2MatchItem& house = hit.items.front();
        step_.matches.push_back({{"", house.position, street.flags | kFoundByScan}, house.member});
        return 0;
      };
      RETURN_IF_ERROR(LL2Dispatch(scan));
    }
    return 0;
  }

  // Where each house has a postcode of its own, the street within that postcode is the house
  // already, and a scan finds nothing below it.
  KXStatus TryOwnNumber(const TIXReturnMatch& street, std::string_view number) {
    LL2Search& search = *task_.instance.data;
    if (search.Tree().Object(street.position) != datafiles::kPostcode) return 0;
    LL2Data data;
    RETURN_IF_ERROR(search.GetDataAt(street.position, &data));
    const std::string_view own = datafiles::ElementName(data, kHouseNumber);
    if (!own.empty() && indexes::CompareKeys(number, own) == 0) {
      step_.matches.push_back({{"", street.position, street.flags | kFoundByScan}});
    }
    return 0;
  }

  Task& task_;
  Step& step_;
  const std::string_view typed_;
};

}  // namespace

bool IsWholeNumber(const LL2ScanHit& hit) {
  return (hit.items.front().flags & (datafiles::kMatchWhole | datafiles::kMatchNumber)) != 0;
}

KXStatus RetryWithNumbers(Task& task, Step& step) { return NumberRetry(task, step).Run(); }

}  // namespace typedown
