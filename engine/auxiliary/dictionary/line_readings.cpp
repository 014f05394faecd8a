// Which words of a line belong together. People leave out commas, so when the items of the request
// do not account for the whole line, they are cut between the names that the dictionary knows:
//
//   12 hihg street anytown ab1 2cd  ->  12 hihg street | anytown | ab1 2cd
//
// A mistyped name may hold others: there is a Bolton, but "12 Bolton Raod" is one term. So there is
// a second way, in which only the places at the end of an item stand apart, and the item as it was
// typed is a third one. The way that needs the fewest differences wins.
#include <algorithm>
#include <optional>
#include <utility>

#include "engine/auxiliary/dictionary/server_instance.h"
#include "engine/indexes/dictionary/word_search.h"
#include "engine/indexes/house_numbers/ordinals.h"
#include "kernel/error.h"
#include "kernel/text/scanning.h"
#include "kernel/text/text.h"

namespace single_line {
namespace {

using dictionary::CutText;
using Parts = std::span<const CutText::Part>;

constexpr size_t kMostTerms = 24;       // an item that follows so many is not cut
constexpr size_t kMostWordsOfName = 7;  // its house number among them

// Of an unfinished word that is all there is; fewer letters begin too many names.
constexpr size_t kShortestLoneStart = 3;
constexpr dictionary::FilterElement kTowns[] = {{datafiles::kPlace}, {datafiles::kPostcode}};
// What a house number can belong to.
constexpr dictionary::FilterElement kNamedHouses[] = {
    {datafiles::kStreet}, {datafiles::kPremise}, {datafiles::kOrganisation}, {datafiles::kPoBox}};

class Reading {
 public:
  void Add(const Item& term, uint16_t item) {
    terms_.push_back(term);
    items_.push_back(item);
  }
  // The parts, which stand beside each other, become one term.
  void Join(Parts parts, uint16_t item) {
    if (parts.empty()) return;
    const std::string_view last = parts.back().text;
    Add({std::string(parts.front().text.data(), last.data() + last.size())}, item);
  }
  void AddEach(Parts parts, uint16_t item) {
    for (const CutText::Part& part : parts) Join({&part, 1}, item);
  }

  size_t Size() const { return terms_.size(); }
  Task TaskFor(const Task& line) const {
    Task task = line;
    task.terms = terms_;
    task.items_of_terms = items_;
    return task;
  }

 private:
  std::vector<Item> terms_;
  std::vector<uint16_t> items_;  // of each term
};

// As letters of the name, the 1 and 9 of "Calle Mayor 2 1º 9" would cost the house 2.
bool MayBeMistypedName(Parts parts) {
  auto is_unknown_name = [](const CutText::Part& part) {
    return part.kind == CutText::Kind::kUnknown &&
           std::ranges::any_of(part.text, kernel::IsAnyLetter);
  };
  size_t words = 0;
  for (const CutText::Part& part : parts) words += 1 + std::ranges::count(part.text, ' ');
  return words <= kMostWordsOfName && std::ranges::any_of(parts, is_unknown_name);
}

// Whether the last word may still be typed.
bool MayBeUnfinished(const Task& line) {
  const Item& last = line.terms.back();
  const bool is_exact =
      (line.request.flags & kExactIntensity) != 0 || line.request.max_differences == 0;
  return !is_exact && !line.request.ends_with_comma && line.extra == nullptr &&
         last.filter.empty() && !last.text.empty() &&
         (kernel::IsAlnum(last.text.back()) || kernel::IsAmong(last.text.back(), "'-"));
}

class LineReadings {
 public:
  KXStatus Cut(const Task& line) {
    for (const Item& item : line.terms) {
      const uint16_t number = line.ItemOf(item);
      CutText cut{.instance = line.instance.index.get(),
                  .text = item.text,
                  .habits = line.instance.habits,
                  .may_be_unfinished = &item == &line.terms.back() && MayBeUnfinished(line),
                  .deadline = &line.watch.Deadline(),
                  .work = &line.watch.Work()};
      // "Apt 5 12395" is a unit and a postcode, and "AB1 2CZ" no house 2 in AB1.
      const bool may_be_cut = item.filter.empty() && by_name.Size() < kMostTerms &&
                              !line.IsUnit(item) && !line.IsClearPostcode(item);
      if (may_be_cut) RETURN_IF_ERROR(BKSDispatch(cut));
      if (cut.parts.size() > 1) {
        by_name.AddEach(cut.parts, number);
        CutBeforePlaces(cut.parts, number);
      } else {
        by_name.Add(item, number);
        before_places.Add(item, number);
      }
      ends_with_place = !cut.parts.empty() && cut.parts.back().kind == CutText::Kind::kPlace;
    }
    return 0;
  }

  Reading by_name, before_places;
  bool may_be_as_typed = true;
  bool ends_with_place = false;  // which may still be typed

 private:
  void CutBeforePlaces(Parts parts, uint16_t item) {
    size_t end = parts.size();
    while (end > 0 && parts[end - 1].kind == CutText::Kind::kPlace) --end;
    if (parts.size() - end > 1 || !MayBeMistypedName(parts)) may_be_as_typed = false;

    // "The Bell 12 Castle Raod" is two terms.
    auto has_number = [](const CutText::Part& part) { return kernel::IsDigit(part.text.front()); };
    const auto house =
        static_cast<size_t>(std::ranges::find_if(parts.first(end), has_number) - parts.begin());
    for (const Parts name : {parts.first(house), parts.subspan(house, end - house)}) {
      MayBeMistypedName(name) ? before_places.Join(name, item) : before_places.AddEach(name, item);
    }
    before_places.AddEach(parts.subspan(end), item);
  }
};

// The postcode of "12 High Street Anytown, AB1 2CD" says enough for the rest to be found below it.
bool HasClearPostcode(const Task& task) {
  return std::ranges::any_of(task.terms,
                             [&](const Item& term) { return task.IsClearPostcode(term); });
}

bool HasUnit(const Task& task) {
  return std::ranges::any_of(task.terms, [&](const Item& term) {
    const std::string_view text = term.text;
    const std::string_view last = text.substr(kernel::WordStart(text, text.size()));
    return task.IsUnit(term) || house_numbers::NamesUnit(last) || house_numbers::NamesFloor(last);
  });
}

// Fewer than half; but a whole name may be missing even as one of two, "Alex Sample, AB1 2CD", and
// a unit that the data do not know: "12 High Street, 3rd Floor".
uint16_t MostTermsMissing(const Task& task) {
  const bool are_two = task.terms.size() == 2;
  if (are_two && (task.MayBeginWithWholeName() || HasClearPostcode(task) || HasUnit(task)))
    return 1;
  return static_cast<uint16_t>((task.terms.size() - 1) / 2);
}

// The last term that can only be a postcode: house numbers come first.
const Item* FindPostcode(const Task& task) {
  auto has_number = [](const Item& term) {
    return std::ranges::any_of(term.text, kernel::IsDigit);
  };
  for (size_t term = task.terms.size(); term-- > 1;) {
    const Item& item = task.terms[term];
    const bool may_be_number = term + 1 < task.terms.size() &&
                               kernel::IsDigit(kernel::CharAt(item.text, 0)) &&
                               std::ranges::none_of(task.terms.first(term), has_number);
    if (may_be_number ? task.IsClearPostcode(item) : task.HasFormOfPostcode(item)) return &item;
  }
  return nullptr;
}

// Looks for the rest of a line as it was typed, without a term that may be wrong.
KXStatus SearchDespite(const Task& line, const TermSearch& as_typed, const Item* doubted,
                       bool* has_found_all) {
  constexpr size_t kFewestTerms = 3;  // a street and its town say enough
  const bool is_exact =
      (line.request.flags & kExactIntensity) != 0 || line.request.max_differences == 0;
  if (is_exact || doubted == nullptr || line.terms.size() < kFewestTerms) return 0;
  constexpr dictionary::FilterElement kPlaces[] = {{datafiles::kPlace}};
  Reading rest;
  for (const Item& term : line.terms) {
    if (&term == doubted) continue;
    // In the place of the wrong town there has to be another one.
    const bool is_place = &term + 1 == doubted && !line.HasFormOfPostcode(*doubted);
    Item kept = term;
    if (is_place && kept.filter.empty()) kept.filter.assign(std::begin(kPlaces), std::end(kPlaces));
    rest.Add(kept, line.ItemOf(term));
  }
  Task task = rest.TaskFor(line);
  task.doubted = doubted;
  task.item_of_doubted = line.ItemOf(*doubted);
  std::vector<std::string> streets;
  if (line.HasFormOfPostcode(*doubted)) RETURN_IF_ERROR(as_typed.StreetsFound(&streets));
  task.streets_of_doubted = streets;
  TermSearch search(task);
  RETURN_IF_ERROR(search.Run(line.request.differences));
  *has_found_all = search.HasFoundAll();
  return 0;
}

// People know their street better than its postcode, and their town better than its state. An
// address that has all the rest as it was typed comes before the misspelt names that could be meant
// there.
KXStatus SearchDespitePostcodeOrState(const Task& line, const TermSearch& as_typed,
                                      bool* has_found_all) {
  const Item* postcode = FindPostcode(line);
  if (postcode != nullptr) {
    const auto term = static_cast<size_t>(postcode - line.terms.data());
    return as_typed.MayFailByOnly(term) ? SearchDespite(line, as_typed, postcode, has_found_all)
                                        : 0;
  }
  const Item& last = line.terms.back();
  const bool may_be_state = as_typed.UnknownTerms().empty() && last.filter.empty() &&
                            std::ranges::none_of(last.text, kernel::IsDigit);
  return may_be_state ? SearchDespite(line, as_typed, &last, has_found_all) : 0;
}

// A term may only be missing when no typing error explains it. Otherwise the swapped letters of
// "9 Hgih Street, Anytown, NSW" would leave it to the town to find Anytown Road.
KXStatus SearchWithMissingTerms(const Task& task, TermSearch& search) {
  const uint16_t missing = MostTermsMissing(task);
  if (search.IsConvinced() || missing == 0) return 0;
  return search.Run(task.request.max_differences, missing);
}

std::vector<uint16_t> UnitsOf(const Task& line) {
  std::vector<uint16_t> units;
  for (uint16_t term = 0; term < line.terms.size(); ++term) {
    if (line.IsUnit(line.terms[term])) units.push_back(term);
  }
  return units;
}

// Of "6 Gemini Close, Charl" the town is still being typed, and of "32 rue vol" the street. That
// comes before typing errors, which would make "40 High Street, Ross" a pub called The Rose rather
// than number 40 in Ross On Wye, and lead to Rue du Val rather than Rue Volta.
KXStatus SearchWithUnfinishedTerm(const Task& line, const TermSearch& as_typed,
                                  uint16_t differences, bool* has_found_all) {
  const Item& last = line.terms.back();
  const auto letters = static_cast<size_t>(std::ranges::count_if(last.text, kernel::IsAnyLetter));
  const bool says_enough = line.terms.size() > 1 || letters >= kShortestLoneStart;
  if (!says_enough || !MayBeUnfinished(line)) return 0;
  if (differences == 0 && !as_typed.MayFailByOnly(line.terms.size() - 1)) return 0;
  std::vector<Item> terms(line.terms.begin(), line.terms.end());
  terms.back().text += '*';
  // By itself "5 cal" is no house 5 anywhere in Caledonia.
  const bool has_house = terms.size() == 1 && kernel::IsDigit(last.text.front());
  if (has_house) terms.back().filter.assign(std::begin(kNamedHouses), std::end(kNamedHouses));
  Task task = line;
  task.terms = terms;
  task.needs_last = true;
  task.below = UnitsOf(line);
  std::erase(task.below, line.terms.size() - 1);
  task.only_if_all_fits = !line.outbox.IsEmpty();
  // Behind a street comes its town, rather than one of its firms that is called like the town. The
  // postcodes follow: in Ireland the d of "3 Sample Road, d" begins those of its neighbours.
  if (terms.size() > 1 && last.filter.empty()) {
    for (const dictionary::FilterElement& next : kTowns) {
      if (next.object == datafiles::kPlace && letters == 0) continue;
      terms.back().filter = {next};
      TermSearch search(task);
      RETURN_IF_ERROR(search.Run(differences));
      if (search.LastNamesPlace()) line.instance.begun_place = last.text;
      *has_found_all = search.HasFoundAll();
      if (*has_found_all) return 0;
      task.only_if_all_fits = !line.outbox.IsEmpty();
    }
    // The B of "2 chemin du Moulin 96210 b" is no 2 bis.
    if (last.text.size() < 2 || task.only_if_all_fits) return 0;
    terms.back().filter.clear();
  }
  TermSearch search(task);
  RETURN_IF_ERROR(search.Run(differences));
  *has_found_all = search.HasFoundAll();
  return 0;
}

// The s of "108 main s" is South Main St, and begins Main St.
bool EndsWithBegunDirection(const Task& line) {
  const std::string_view text = line.terms.back().text;
  const size_t start = kernel::WordStart(text, text.size());
  return line.instance.habits->has_directions && start > 0 && start + 1 == text.size() &&
         kernel::IsAnyLetter(text[start]) && MayBeUnfinished(line);
}

// The last letter or digit of "hauptstr. 5 m" and "3 avenue de la gare 96100 v" begins the town,
// and may not cost the house.
KXStatus SearchBeforeLastLetter(const Task& line, bool* has_found_all) {
  const Item& last = line.terms.back();
  const std::string_view text = last.text;
  const size_t letter = kernel::WordStart(text, text.size());
  if (letter == 0 || letter + 1 < text.size() || !MayBeUnfinished(line)) return 0;
  // That of "44 Collins Parade Unit 3" says which unit.
  const house_numbers::TypedNumbers numbers(*line.instance.habits, text);
  const house_numbers::Number* last_number = numbers.At(letter);
  const bool is_unit = last_number != nullptr && !last_number->word.empty() &&
                       last_number->value.data() == text.data() + letter;
  if (is_unit) return 0;
  // Of "Rose House 25 h" it begins the street of number 25.
  size_t start = letter;
  const size_t before = kernel::WordStart(text, letter - 1);
  const Item number{std::string(text.substr(before, letter - 1 - before))};
  const bool is_house = kernel::IsDigit(kernel::CharAt(number.text, 0)) &&
                        !line.HasFormOfPostcode(number) &&
                        !line.instance.habits->number_follows_street;
  if (is_house) start = before;
  Item next{std::string(text.substr(start)) + '*'};
  if (!is_house) next.filter.assign(std::begin(kTowns), std::end(kTowns));
  const std::string_view rest = kernel::Trim(text.substr(0, start));
  if (std::ranges::none_of(rest, kernel::IsAnyLetter) && line.terms.size() == 1) return 0;

  Reading begun;
  for (const Item& term : line.terms.first(line.terms.size() - 1)) {
    begun.Add(term, line.ItemOf(term));
  }
  if (!rest.empty()) begun.Add({std::string(rest)}, line.ItemOf(last));
  begun.Add(next, line.ItemOf(last));
  LineReadings readings;
  RETURN_IF_ERROR(readings.Cut(begun.TaskFor(line)));
  Task task = readings.by_name.TaskFor(line);
  task.only_if_all_fits = true;
  TermSearch search(task);
  RETURN_IF_ERROR(search.Run(line.request.differences));
  *has_found_all = search.HasFoundAll();
  return 0;
}

// Of "6 albert steret hebden" the street is misspelt and the town still being typed, and of "12
// hihg stret anytwon" both are misspelt. No name shows where such a line is to be cut, so its last
// word stands apart.
class LineWithTown {
 public:
  // With `is_known` the line has been found otherwise, and but a house would be better.
  LineWithTown(const Task& line, const LineReadings& readings, bool is_known)
      : line_(line), cut_(&readings), is_known_(is_known) {}

  // With the town still being typed.
  KXStatus RunBegun(uint16_t differences, bool* has_found_all) {
    if (!std::exchange(is_cut_, true)) RETURN_IF_ERROR(Cut());
    if (!begun_) return 0;
    RETURN_IF_ERROR(Run(begun_, differences, has_found_all));
    const std::string& town = terms_.back().text;
    if (begun_->LastNamesPlace()) line_.instance.begun_place = town.substr(0, town.size() - 1);
    const bool begins_nothing = std::ranges::count(begun_->UnknownTerms(), terms_.size() - 1) > 0;
    if (begins_nothing) begun_.reset();
    return 0;
  }
  // After that, with the town misspelt too.
  KXStatus RunMisspelt(uint16_t differences, bool* has_found_all) {
    return Run(misspelt_, differences, has_found_all);
  }
  // More would take the work that the other readings need; 0: there is no such town.
  uint16_t MostDifferences() const {
    constexpr size_t kFewTerms = 3;
    if (is_cut_ && !begun_ && !misspelt_) return 0;
    return cut_->before_places.Size() > kFewTerms ? 2 : 3;
  }

 private:
  KXStatus Cut() {
    if (!MayBeUnfinished(line_)) return 0;
    if (!cut_->ends_with_place) RETURN_IF_ERROR(CutBeforeLastWord());
    if (cut_->before_places.Size() < 2) return 0;
    Task task = cut_->before_places.TaskFor(line_);
    terms_.assign(task.terms.begin(), task.terms.end());
    Item& town = terms_.back();
    if (std::ranges::any_of(town.text, kernel::IsDigit)) return 0;  // a district or postcode
    // "339 h" is no house 339 anywhere in Highgate.
    const bool has_name = std::ranges::any_of(
        std::span(terms_).first(terms_.size() - 1),
        [](const Item& term) { return std::ranges::any_of(term.text, kernel::IsAnyLetter); });
    if (!has_name) return 0;
    town.filter.assign(std::begin(kTowns), std::begin(kTowns) + 1);
    if (cut_ == &own_) {
      as_typed_ = terms_;
      task.terms = as_typed_;
      misspelt_.emplace(task);
    }
    const bool may_be_direction =
        town.text.size() == 1 && kernel::IsAmong(kernel::ToUpper(town.text.front()), "NSEW");
    if (may_be_direction) return 0;
    town.text += '*';
    task.terms = terms_;
    task.needs_last = true;
    task.only_if_all_fits = is_known_;
    begun_.emplace(task);
    return 0;
  }

  KXStatus CutBeforeLastWord() {
    const Item& last = line_.terms.back();
    const size_t start = kernel::WordStart(last.text, last.text.size());
    // What stands by itself behind a comma is one name: "West Brom".
    const bool is_name = line_.terms.size() > 1 && std::ranges::none_of(last.text, kernel::IsDigit);
    if (start == 0 || is_name) return 0;
    Reading apart;
    for (const Item& term : line_.terms.first(line_.terms.size() - 1)) {
      apart.Add(term, line_.ItemOf(term));
    }
    apart.Add({last.text.substr(0, start - 1)}, line_.ItemOf(last));
    apart.Add({last.text.substr(start)}, line_.ItemOf(last));
    cut_ = &own_;
    return own_.Cut(apart.TaskFor(line_));
  }

  KXStatus Run(std::optional<TermSearch>& search, uint16_t differences, bool* has_found_all) {
    if (!search || differences > MostDifferences()) return 0;
    // "80 Barndon Street" is no firm in a town called Street, if there is anything like it.
    const bool has_number = std::ranges::any_of(line_.terms, [](const Item& term) {
      return kernel::IsDigit(kernel::CharAt(term.text, 0));
    });
    if (has_number && !line_.outbox.IsEmpty()) search->NeedHouse();
    RETURN_IF_ERROR(search->Run(differences));
    *has_found_all = search->HasFoundAll();
    return 0;
  }

  const Task& line_;
  const LineReadings* cut_;
  const bool is_known_;
  bool is_cut_ = false;
  LineReadings own_;
  std::vector<Item> as_typed_, terms_;
  std::optional<TermSearch> misspelt_, begun_;
};

// Of "High Street 2" and "14" the 2 may be a unit where units go first: then the street is the
// 14's.
bool GiveStreetToNext(const Task& line, Item& street, Item& next) {
  const house_numbers::Habits& habits = *line.instance.habits;
  const house_numbers::TypedNumbers numbers(habits, street.text), of_next(habits, next.text);
  const house_numbers::Number* unit = numbers.House();
  const bool ends_street =
      unit != nullptr && !numbers.AreAll() && street.text.ends_with(unit->whole);
  const bool is_house =
      of_next.AreAll() && of_next.House() != nullptr && !line.HasFormOfPostcode(next);
  if (!habits.unit_goes_first || !ends_street || !is_house) return false;
  const size_t name_end = street.text.size() - unit->whole.size();
  next.text.append(" ").append(street.text, 0, name_end);
  street.text.erase(0, name_end);
  return true;
}

// "25/2 High Street" may be flat 2 of number 25. Empty where no term may be meant so.
std::vector<Item> TermsWithUnitFirst(const Task& line) {
  std::vector<Item> terms(line.terms.begin(), line.terms.end());
  bool is_other = false;
  for (size_t term = 0; term < terms.size(); ++term) {
    const std::string text =
        house_numbers::WithUnitFirst({*line.instance.habits, terms[term].text});
    if (!text.empty()) terms[term].text = text;
    is_other |= !text.empty() || (term > 0 && GiveStreetToNext(line, terms[term - 1], terms[term]));
  }
  return is_other ? terms : std::vector<Item>();
}
// "500 5th Ave" for "500 Fifth Ave", and the other way round. Empty where no term has an ordinal.
std::vector<Item> TermsWithOtherOrdinal(const Task& line) {
  std::vector<Item> terms(line.terms.begin(), line.terms.end());
  bool is_other = false;
  for (Item& term : terms) {
    const std::string text = house_numbers::WithOtherOrdinal(term.text);
    if (!text.empty()) term.text = text;
    is_other |= !text.empty();
  }
  return is_other ? terms : std::vector<Item>();
}

// Searches the line as it may also be written. No terms: it may not.
KXStatus SearchInstead(const Task& line, const std::vector<Item>& terms, bool* has_found_all) {
  if (terms.empty()) return 0;
  Task task = line;
  task.terms = terms;
  TermSearch search(task);
  RETURN_IF_ERROR(search.Run(line.request.differences));
  *has_found_all = search.HasFoundAll();
  return 0;
}

// Looks for some terms only below what the others name. "12" and "Flat 2" name nothing by
// themselves.
KXStatus SearchBelow(const Task& line, std::vector<uint16_t> terms, bool* has_found_all) {
  bool has_name = false;
  for (uint16_t term = 0; term < line.terms.size(); ++term) {
    const house_numbers::TypedNumbers numbers(*line.instance.habits, line.terms[term].text);
    has_name |= std::ranges::count(terms, term) == 0 && !numbers.AreAll();
  }
  if (terms.empty() || !has_name) return 0;
  Task task = line;
  task.below = std::move(terms);
  TermSearch search(task);
  RETURN_IF_ERROR(search.Run(line.request.differences));
  *has_found_all = search.HasFoundAll();
  return 0;
}

// The data may have another word for the unit of "apt 2, sample road", or none.
KXStatus SearchForUnitsBelow(const Task& line, bool* has_found_all) {
  return SearchBelow(line, UnitsOf(line), has_found_all);
}

// People write "BP 77, 75011 Paris Cedex 11" also where the box is in Paris itself.
KXStatus SearchWithoutCedex(const Task& line, bool* has_found_all) {
  constexpr std::string_view kCedex = " cedex";
  const bool has_cedex = std::ranges::any_of(line.terms, [&](const Item& term) {
    return kernel::FindNoCase(term.text, kCedex) != std::string_view::npos;
  });
  if (!has_cedex) return 0;
  Reading apart;
  std::vector<uint16_t> below;
  for (const Item& term : line.terms) {
    const size_t cedex = std::min(kernel::FindNoCase(term.text, kCedex), term.text.size());
    Item town = term;
    town.text.resize(cedex);
    apart.Add(town, line.ItemOf(term));
    if (cedex == term.text.size()) continue;
    below.push_back(static_cast<uint16_t>(apart.Size()));
    apart.Add({term.text.substr(cedex + 1)}, line.ItemOf(term));
  }
  return SearchBelow(apart.TaskFor(line), std::move(below), has_found_all);
}

// "bakery, high street": the dictionary knows the Sample Bakery only by its first word.
KXStatus SearchForUnknownBelow(const Task& line) {
  TermSearch as_typed(line);
  RETURN_IF_ERROR(as_typed.Run(line.request.differences));
  std::vector<uint16_t> unknown = as_typed.UnknownTerms();
  std::erase_if(unknown, [&](uint16_t term) { return line.IsRoute(line.terms[term]); });
  bool has_found_all = false;
  return SearchBelow(line, std::move(unknown), &has_found_all);
}

// "Dijkweg 3, Voorbeeldstad", where that street is in the next town: each of the two is better than
// nothing. A misspelt one is not: the France of another country's address would be Prance Gardens.
KXStatus SearchForAnything(const Task& line) {
  constexpr uint16_t kFewestForAnyTerms = 1;  // with none, those that are found have to meet
  Task task = line;
  task.only_as_typed = true;
  task.needs_house = !line.outbox.IsEmpty();
  TermSearch search(task);
  for (uint16_t missing = 1; missing < line.terms.size() && !line.outbox.HasName(); ++missing) {
    RETURN_IF_ERROR(search.Run(kFewestForAnyTerms, missing));
  }
  return 0;
}

// "215 glen road new" is found as 215 New Street, without Glen Road, and may yet be in Newport. So
// may "107 south road, south" in South Beach.
KXStatus SearchWithoutPassingOver(const Task& line, const TermSearch& as_typed) {
  LineReadings readings;
  RETURN_IF_ERROR(readings.Cut(line));
  const uint16_t least = line.request.differences;
  bool has_found_all = false;
  if (readings.by_name.Size() == line.terms.size()) {
    return SearchWithUnfinishedTerm(line, as_typed, least, &has_found_all);
  }
  const Task task = readings.by_name.TaskFor(line);
  TermSearch by_name(task);
  RETURN_IF_ERROR(by_name.Run(least));
  has_found_all = by_name.HasFoundAll();
  return has_found_all ? 0 : SearchWithUnfinishedTerm(task, by_name, least, &has_found_all);
}

}  // namespace

KXStatus SearchDictionary(const Task& line) {
  const uint16_t least = line.request.differences;
  const auto most =
      std::min(line.request.max_differences, static_cast<uint16_t>(dictionary::kMostDifferences));
  line.instance.begun_place.clear();
  TermSearch as_typed(line);
  RETURN_IF_ERROR(as_typed.Run(least));
  const bool ends_with_town = as_typed.LastNamesPlace();
  KXAllocating what("BKG: unable to allocate search terms");
  bool has_found_all = false;
  if (as_typed.HasFoundAll()) {
    if (!as_typed.HasFoundWhole()) return SearchWithoutPassingOver(line, as_typed);
    return EndsWithBegunDirection(line)
               ? SearchWithUnfinishedTerm(line, as_typed, least, &has_found_all)
               : 0;
  }

  RETURN_IF_ERROR(SearchInstead(line, TermsWithUnitFirst(line), &has_found_all));
  if (has_found_all) return 0;
  RETURN_IF_ERROR(SearchInstead(line, TermsWithOtherOrdinal(line), &has_found_all));
  if (has_found_all) return 0;
  RETURN_IF_ERROR(SearchForUnitsBelow(line, &has_found_all));
  if (has_found_all) return 0;
  RETURN_IF_ERROR(SearchWithoutCedex(line, &has_found_all));
  RETURN_IF_ERROR(SearchDespitePostcodeOrState(line, as_typed, &has_found_all));
  if (has_found_all) return 0;
  LineReadings readings;
  RETURN_IF_ERROR(readings.Cut(line));
  RETURN_IF_ERROR(SearchWithUnfinishedTerm(line, as_typed, least, &has_found_all));
  if (has_found_all) return 0;
  RETURN_IF_ERROR(SearchBeforeLastLetter(line, &has_found_all));
  if (has_found_all) return 0;

  const bool is_cut = readings.by_name.Size() > line.terms.size();
  const Task task = readings.by_name.TaskFor(line);
  TermSearch by_name(task), before_places(readings.before_places.TaskFor(line));
  std::vector<TermSearch*> ways;
  if (readings.may_be_as_typed) ways.push_back(&as_typed);
  if (is_cut) {
    RETURN_IF_ERROR(SearchForUnitsBelow(task, &has_found_all));
    if (has_found_all) return 0;
    RETURN_IF_ERROR(SearchWithoutCedex(task, &has_found_all));
    for (const std::vector<Item>& terms : {TermsWithUnitFirst(task), TermsWithOtherOrdinal(task)}) {
      if (terms.empty()) continue;
      RETURN_IF_ERROR(by_name.Run(least));
      if (by_name.HasFoundAll()) return 0;
      RETURN_IF_ERROR(SearchInstead(task, terms, &has_found_all));
      if (has_found_all) return 0;
    }
    const bool is_another = readings.before_places.Size() < readings.by_name.Size() &&
                            (readings.before_places.Size() > line.terms.size() || ways.empty());
    if (is_another) ways.push_back(&before_places);
    ways.push_back(&by_name);
  }
  // "12z Mill Street" is in no town called Street, but "181 New Road Birmingham" in Birmingham,
  // though there is a New Birmingham Road.
  LineWithTown with_town(line, readings, !is_cut && as_typed.IsConvinced());
  // A line that was not cut has been searched without differences.
  for (uint16_t differences = least + !is_cut; differences <= most; ++differences) {
    const bool may_differ = differences > least;
    if (may_differ && !ends_with_town) {
      RETURN_IF_ERROR(with_town.RunBegun(differences, &has_found_all));
      if (has_found_all) return 0;
    }
    // Only a town that is tried between them needs the searches one difference apart.
    if (!is_cut && differences > with_town.MostDifferences()) differences = most;
    bool is_convinced = false;
    for (TermSearch* way : ways) {
      // What a line that was not cut has found as it was typed is enough.
      if (is_cut || !way->IsConvinced()) RETURN_IF_ERROR(way->Run(differences));
      if (way->HasFoundAll()) return 0;
      is_convinced = way->IsConvinced();
      if (is_convinced) break;
    }
    if (may_differ) {
      if (is_convinced) return 0;
      if (ends_with_town) RETURN_IF_ERROR(with_town.RunBegun(differences, &has_found_all));
      if (!has_found_all) RETURN_IF_ERROR(with_town.RunMisspelt(differences, &has_found_all));
      if (has_found_all) return 0;
      continue;
    }
    // There is a house 3 in Musterstadt, but not in Muster: "hauptstr. 3 muster".
    RETURN_IF_ERROR(SearchWithUnfinishedTerm(task, by_name, least, &has_found_all));
    // The other side of a Dutch street has another postcode, which lacks the house.
    if (has_found_all || (is_convinced && FindPostcode(task) == nullptr)) return 0;
    RETURN_IF_ERROR(SearchDespitePostcodeOrState(task, by_name, &has_found_all));
    if (has_found_all || is_convinced) return 0;
  }
  if (is_cut) RETURN_IF_ERROR(SearchWithMissingTerms(task, by_name));
  if (is_cut && by_name.IsConvinced()) return 0;
  RETURN_IF_ERROR(SearchWithMissingTerms(line, as_typed));
  if (line.outbox.HasName() || most == 0) return 0;
  if (line.outbox.IsEmpty()) RETURN_IF_ERROR(SearchForUnknownBelow(task));
  RETURN_IF_ERROR(SearchForAnything(task));
  // Of "25 Hihg Street, Any" the street is misspelt, and the town still being typed.
  return line.outbox.IsEmpty() ? SearchWithUnfinishedTerm(task, as_typed, most, &has_found_all) : 0;
}

}  // namespace single_line
