// What the terms of a line may be, and how the data are asked for them.
#include "engine/typing/single_line/task.h"

#include <algorithm>

#include "engine/indexes/dictionary/term_words.h"
#include "kernel/text/scanning.h"
#include "kernel/text/text.h"

namespace single_line {
namespace {

bool ReadsAsUnit(const Task& line, size_t term) {
  const std::string_view text = line.terms[term].text;
  // A letter in front of the line is a flat: "A, Chapel Row". Behind it, as in "2 rue Haute, b", it
  // may begin the town.
  const bool is_letter = term == 0 && text.size() == 1 && kernel::IsAnyLetter(text.front());
  if (is_letter) return true;
  if (line.IsClearPostcode(text)) return false;  // RM2 1AB is in Romford
  return house_numbers::TypedNumbers(*line.instance.habits, text).AreWithinHouse();
}

// "1520 RR 2"
bool HoldsRoute(const house_numbers::Habits& habits, std::string_view term) {
  if (!habits.has_directions) return false;
  const house_numbers::TypedNumbers numbers(habits, term);
  return std::ranges::any_of(numbers.All(), [&](const house_numbers::Number& number) {
    return house_numbers::NamesRoute(habits, number.whole);
  });
}

// Short terms, and those of a long line, may differ less. The 2102 in front of "2102/6a Sample
// Street" is no misspelt postcode.
uint16_t MostDifferences(const Task& line, size_t place) {
  constexpr size_t kFewTerms = 4;
  const std::string_view term = line.terms[place].text;
  const bool is_number = place == 0 && !line.instance.habits->number_follows_street &&
                         std::ranges::all_of(term, kernel::IsDigit);
  if (is_number) return 0;
  const auto characters =
      term.size() - static_cast<size_t>(std::ranges::count_if(term, kernel::IsSpace));
  const size_t most = std::min<size_t>(line.request.max_differences, characters / 2);
  return static_cast<uint16_t>(line.terms.size() > kFewTerms ? (most + 1) / 2 : most);
}

// The s of "7 s*" begins a street: there are houses 7 all over Sampleshire.
bool BeginsStreet(std::string_view term) {
  constexpr size_t kLetterAndStar = 2;
  if (term.size() <= kLetterAndStar || !term.ends_with('*')) return false;
  const std::string_view number = term.substr(0, term.size() - kLetterAndStar);
  return kernel::IsDigit(number.front()) && number.ends_with(' ') &&
         number.find(' ') == number.size() - 1;
}

}  // namespace

Task Task::ReadAs(const Reading& reading) const {
  return {reading, instance, request, extra, watch, outbox};
}

bool Task::MayBeUnfinished() const {
  const Item& last = terms.back();
  return !IsExact() && !request.ends_with_comma && extra == nullptr && last.filter.empty() &&
         !last.text.empty() &&
         (kernel::IsAlnum(last.text.back()) || kernel::IsAmong(last.text.back(), "'-"));
}
bool Task::MayBeginWithWholeName() const {
  const std::string& first = terms.front().text;
  return instance.has_names && first.find(' ') != std::string::npos && !kernel::HasDigit(first);
}
bool Task::HasFormOfPostcode(std::string_view text) const {
  return BKSMatchPostcodeTemplate(text, instance.settings.postcode_templates) ||
         dictionary::IsZipPlusFour(text);
}
bool Task::IsClearPostcode(std::string_view text) const {
  return kernel::HasLetter(text) && HasFormOfPostcode(text);
}
bool Task::IsUnit(size_t term) const {
  units.resize(terms.size());
  std::optional<bool>& is_unit = units[term];
  if (!is_unit) is_unit = ReadsAsUnit(*this, term);
  return *is_unit;
}
bool Task::IsRoute(size_t term) const {
  return terms[term].filter.empty() &&
         house_numbers::NamesRoute(*instance.habits, terms[term].text);
}

std::vector<BKSSearchTerm> Task::TermsToSearch(uint16_t max_differences) const {
  // Boxes stand here for the number, which is set aside only where it can be a premise's or a
  // box's.
  static constexpr dictionary::FilterElement kStreets[] = {{datafiles::kStreet},
                                                           {datafiles::kPoBox}};
  std::vector<BKSSearchTerm> searched;
  searched.reserve(terms.size());
  for (size_t place = 0; place < terms.size(); ++place) {
    const Item& item = terms[place];
    BKSSearchTerm& term = searched.emplace_back(
        BKSSearchTerm{.text = item.text, .filter = item.filter, .flags = dictionary::kTypeMayLead});
    if (item.filter.empty() && BeginsStreet(item.text)) term.filter = kStreets;
    term.differences = request.differences;
    term.max_differences = std::min(MostDifferences(*this, place), max_differences);
    // There is no end to the names that begin nearly like "any".
    if (is_begun && place + 1 == terms.size()) {
      term.max_differences = std::min(term.max_differences, term.differences);
    }
    if (term.max_differences == 0) continue;
    // RR 1 is no misspelt RR 3, nor Apt 1 Apt 3 or AB1.
    const bool has_only_number = item.filter.empty() && IsUnit(place);
    if (has_only_number || HoldsRoute(*instance.habits, item.text)) term.max_differences = 0;
  }
  return searched;
}

bool Task::HoldsStreet(uint32_t place) const {
  uint32_t end = 0;
  if (instance.data->SubtreeEnd(place, &end) != 0) return false;
  while (++place < end && instance.data->Tree().Object(place) != datafiles::kStreet) continue;
  return place < end;
}

KXStatus Task::Scan(datafiles::ScanKind kind, uint32_t start, std::string_view text,
                    const LL2ScanCallback& callback,
                    std::span<const DDFElementCode> elements) const {
  LL2ScanRequest scan{.search = instance.data,
                      .kind = kind,
                      .start = start,
                      .text = text,
                      .elements = elements,
                      .po_box_types = instance.box_types,
                      .abbreviations = instance.abbreviations.All(),
                      .whole_words = true,
                      .progress = [this](uint32_t, uint32_t) {
                        return watch.Look(indexes::SearchWork::kStepsOfScan);
                      }};
  RETURN_IF_ERROR(watch.Look(indexes::SearchWork::kStepsOfAddress));
  scan.callback = [&](const LL2ScanHit& hit) -> KXStatus {
    RETURN_IF_ERROR(watch.Look(indexes::SearchWork::kStepsOfAddress));
    if (hit.items.empty()) return 0;
    const auto* part = instance.data->Tree().PartOf(hit.items.front().position);
    return (part->flags & datafiles::kLevelSuppressed) != 0 ? 0 : callback(hit);
  };
  return LL2Dispatch(scan);
}

}  // namespace single_line
