// Which words of a line belong together. People leave out commas, so the items of the request are
// cut between the names that the dictionary knows:
//
//   12 hihg street anytown ab1 2cd  ->  12 hihg street | anytown | ab1 2cd
//
// A mistyped name may hold others: there is a Bolton, but "12 Bolton Raod" is one term. So there is
// a second way, in which only the places at the end of an item stand apart. Where no name shows
// that a town follows, as in "12 hihg stret anytwn", the last word stands apart.
#include <algorithm>

#include "engine/auxiliary/dictionary/readings.h"
#include "kernel/error.h"
#include "kernel/text/scanning.h"
#include "kernel/text/text.h"

namespace single_line {
namespace {

using dictionary::CutText;
using Parts = std::span<const CutText::Part>;

constexpr size_t kMostTerms = 24;       // an item that follows so many is not cut
constexpr size_t kMostWordsOfName = 7;  // its house number among them

// The parts, which stand beside each other, become one term.
void Join(Parts parts, uint16_t item, Reading& reading) {
  if (parts.empty()) return;
  const std::string_view last = parts.back().text;
  reading.terms.push_back(
      {std::string(parts.front().text.data(), last.data() + last.size()), {}, item});
}
void AddEach(Parts parts, uint16_t item, Reading& reading) {
  for (const CutText::Part& part : parts) Join({&part, 1}, item, reading);
}

// As letters of the name, the 1 and 9 of "Calle Mayor 2 1º 9" would cost the house 2.
bool MayBeMistypedName(Parts parts) {
  auto is_unknown_name = [](const CutText::Part& part) {
    return part.kind == CutText::Kind::kUnknown && kernel::HasLetter(part.text);
  };
  size_t words = 0;
  for (const CutText::Part& part : parts) words += 1 + std::ranges::count(part.text, ' ');
  return words <= kMostWordsOfName && std::ranges::any_of(parts, is_unknown_name);
}

size_t PlacesAtEnd(Parts parts) {
  size_t places = 0;
  while (places < parts.size() && parts.rbegin()[places].kind == CutText::Kind::kPlace) ++places;
  return places;
}

void CutBeforePlaces(Parts parts, uint16_t item, Reading& reading) {
  const size_t end = parts.size() - PlacesAtEnd(parts);
  // "The Bell 12 Castle Raod" is two terms.
  auto has_number = [](const CutText::Part& part) { return kernel::IsDigit(part.text.front()); };
  const auto house =
      static_cast<size_t>(std::ranges::find_if(parts.first(end), has_number) - parts.begin());
  for (const Parts name : {parts.first(house), parts.subspan(house, end - house)}) {
    MayBeMistypedName(name) ? Join(name, item, reading) : AddEach(name, item, reading);
  }
  AddEach(parts.subspan(end), item, reading);
}

bool ReadsAsUnit(const Task& line, const Item& term) {
  // A letter in front of the line is a flat: "A, Chapel Row". Behind it, as in "2 rue Haute, b", it
  // may begin the town.
  const bool is_letter =
      &term == line.terms.data() && term.text.size() == 1 && kernel::IsAnyLetter(term.text.front());
  if (is_letter) return true;
  if (line.IsClearPostcode(term)) return false;  // RM2 1AB is in Romford
  const house_numbers::TypedNumbers numbers(*line.instance.habits, term.text);
  return numbers.AreAll() && numbers.House() == nullptr;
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

// --- What a term of a line may be.

bool Task::MayBeginWithWholeName() const {
  const std::string& first = terms.front().text;
  return instance.has_names && first.find(' ') != std::string::npos && !kernel::HasDigit(first);
}

bool Task::HasFormOfPostcode(const Item& term) const {
  return BKSMatchPostcodeTemplate(term.text, instance.settings.postcode_templates);
}
bool Task::IsClearPostcode(const Item& term) const {
  return kernel::HasLetter(term.text) && HasFormOfPostcode(term);
}
bool Task::IsRoute(const Item& term) const {
  return term.filter.empty() && house_numbers::NamesRoute(*instance.habits, term.text);
}
bool Task::HoldsRoute(const Item& term) const {
  if (!instance.habits->has_directions) return false;
  const house_numbers::TypedNumbers numbers(*instance.habits, term.text);
  return std::ranges::any_of(numbers.All(), [&](const house_numbers::Number& number) {
    return house_numbers::NamesRoute(*instance.habits, number.whole);
  });
}
bool Task::IsUnit(const Item& term) const {
  units.resize(terms.size());
  std::optional<bool>& is_unit = units[static_cast<size_t>(&term - terms.data())];
  if (!is_unit) is_unit = ReadsAsUnit(*this, term);
  return *is_unit;
}

std::vector<BKSSearchTerm> Task::TermsToSearch(uint16_t max_differences) const {
  // Boxes stand here for the number, which is set aside only where it can be a premise's or a
  // box's.
  static constexpr dictionary::FilterElement kStreets[] = {{datafiles::kStreet},
                                                           {datafiles::kPoBox}};
  static constexpr dictionary::FilterElement kUnits[] = {{datafiles::kPremise}};
  std::vector<BKSSearchTerm> searched;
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
    if (HoldsRoute(item)) term.max_differences = 0;                 // RR 1 is no misspelt RR 3
    if (item.filter.empty() && IsUnit(item)) term.filter = kUnits;  // nor Apt 1 AB1
  }
  return searched;
}

// --- The line as it is cut.

Task Task::ReadAs(const Reading& reading) const {
  return {reading, instance, request, extra, watch, outbox};
}

bool MayBeUnfinished(const Task& line) {
  const Item& last = line.terms.back();
  return !line.IsExact() && !line.request.ends_with_comma && line.extra == nullptr &&
         last.filter.empty() && !last.text.empty() &&
         (kernel::IsAlnum(last.text.back()) || kernel::IsAmong(last.text.back(), "'-"));
}

KXStatus Cuts::Make(const Task& line) {
  for (const Item& item : line.terms) {
    CutText cut{.instance = line.instance.index.get(),
                .text = item.text,
                .habits = line.instance.habits.get(),
                .may_be_unfinished = &item == &line.terms.back() && MayBeUnfinished(line),
                .deadline = &line.watch.Deadline(),
                .work = &line.watch.Work()};
    // "Apt 5 12395" is a unit and a postcode, and "AB1 2CZ" no house 2 in AB1.
    const bool may_be_cut = item.filter.empty() && by_name.terms.size() < kMostTerms &&
                            !line.IsUnit(item) && !line.IsClearPostcode(item);
    if (may_be_cut) RETURN_IF_ERROR(BKSDispatch(cut));
    const Parts parts = cut.parts;
    ends_with_place = PlacesAtEnd(parts) > 0;
    if (parts.size() < 2) {
      by_name.terms.push_back(item);
      before_places.terms.push_back(item);
      continue;
    }
    AddEach(parts, item.number, by_name);
    CutBeforePlaces(parts, item.number, before_places);
    if (PlacesAtEnd(parts) > 1 || !MayBeMistypedName(parts)) may_be_as_typed = false;
  }
  return 0;
}

KXStatus Cuts::MakeBeforeLastWord(const Task& line) {
  const Item& last = line.terms.back();
  const size_t start = kernel::WordStart(last.text, last.text.size());
  // What stands by itself behind a comma is one name: "West Brom".
  const bool is_name = line.terms.size() > 1 && !kernel::HasDigit(last.text);
  if (start == 0 || is_name) return 0;
  Reading apart = line;
  apart.terms.back() = {last.text.substr(0, start - 1), {}, last.number};
  apart.terms.push_back({last.text.substr(start), {}, last.number});
  return Make(line.ReadAs(apart));
}

}  // namespace single_line
