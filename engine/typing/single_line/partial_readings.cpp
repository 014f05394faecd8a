// Readings that leave a part of the line out, or look for it only below what the others name.
#include <algorithm>
#include <utility>

#include "engine/tokeniser/country_table.h"
#include "engine/typing/single_line/reading_changes.h"

namespace single_line {
namespace {

constexpr size_t kFewestTerms = 3;  // to leave one out: a street and its town say enough

// Looks for some terms only below what the others name. "12" and "Flat 2" name nothing by
// themselves.
Reading WithTermsBelow(const Task& line, Reading reading, std::vector<uint16_t> terms) {
  bool has_name = false;
  for (uint16_t term = 0; !terms.empty() && term < reading.terms.size(); ++term) {
    const house_numbers::TypedNumbers numbers(*line.instance.habits, reading.terms[term].text);
    has_name |= std::ranges::count(terms, term) == 0 && !numbers.AreAll();
  }
  reading.below = std::move(terms);
  return has_name ? reading : Reading();
}

// The last term that may be a postcode. The first one is a house number.
const Item* FindPostcode(const Task& line) {
  for (size_t term = line.terms.size(); term-- > 1;) {
    if (line.HasFormOfPostcode(line.terms[term].text)) return &line.terms[term];
  }
  return nullptr;
}

// People know their street better than its postcode, and their town better than its state.
const Item* FindDoubtedTerm(const Source& source) {
  const Task& line = source.line;
  if (const Item* postcode = FindPostcode(line)) {
    const auto term = static_cast<size_t>(postcode - line.terms.data());
    return source.search.MayFailByOnly(term) ? postcode : nullptr;
  }
  const Item& last = line.terms.back();
  return source.search.UnknownAsTyped().empty() && !HasDigit(last) ? &last : nullptr;
}

// The term that has the house's number and more, "12 high street", or the end.
std::vector<Item>::const_iterator FindStreetOfHouse(const Task& line) {
  return std::ranges::find_if(line.terms, [&](const Item& term) {
    const house_numbers::TypedNumbers numbers(*line.instance.habits, term.text);
    return numbers.House() != nullptr && !numbers.AreAll();
  });
}

// Beside "OH 43990" and "05301 Probestadt" too. The first number of a line is a house's.
bool HasPostcode(const Task& line) {
  const auto holds_postcode = [&](const Item& term) {
    return kernel::AnyWord(term.text,
                           [&](std::string_view word) { return line.HasFormOfPostcode(word); });
  };
  return FindPostcode(line) != nullptr ||
         std::any_of(line.terms.begin() + 1, line.terms.end(), holds_postcode);
}

// Leaves out the names that pass the test. Where the data have a part of one, that stands apart:
// "United States | of America".
template <typename Test>
Reading WithoutNames(const Task& line, Test is_left_out) {
  Reading reading = line;
  reading.terms.clear();
  for (size_t start = 0; start < line.terms.size();) {
    size_t end = start;
    std::string name;
    for (size_t next = start;
         next < line.terms.size() && line.terms[next].number == line.terms[start].number; ++next) {
      name.append(name.empty() ? "" : " ").append(line.terms[next].text);
      if (is_left_out(name)) end = next + 1;
    }
    if (end == start) reading.terms.push_back(line.terms[end++]);
    start = end;
  }
  const bool says_enough = reading.terms.size() > 1 && reading.terms.size() < line.terms.size();
  return says_enough ? reading : Reading();
}

}  // namespace

// People write "BP 77, 75011 Paris Cedex 11" also where the box is in Paris itself.
Reading WithCedexBelow(const Source& source) {
  constexpr std::string_view kCedex = "cedex";
  const Task& line = source.line;
  Reading reading;
  std::vector<uint16_t> below;
  for (const Item& term : line.terms) {
    const size_t cedex = std::min(kernel::FindNoCase(term.text, kCedex), term.text.size());
    Item town = term;
    town.text = kernel::Trim(std::string_view(town.text).substr(0, cedex));
    if (!town.text.empty()) reading.terms.push_back(town);
    if (cedex == term.text.size()) continue;
    below.push_back(static_cast<uint16_t>(reading.terms.size()));
    reading.terms.push_back({term.text.substr(cedex), {}, term.number});
  }
  return WithTermsBelow(line, std::move(reading), std::move(below));
}

// An address that has all the rest as it was typed comes before the misspelt names that could be
// meant there.
Reading WithoutDoubtedTerm(const Source& source) {
  const Task& line = source.line;
  const Item* doubted = line.IsExact() ? nullptr : FindDoubtedTerm(source);
  if (doubted == nullptr || line.terms.size() < kFewestTerms) return {};
  Reading reading;
  const bool is_postcode = line.HasFormOfPostcode(doubted->text);
  for (const Item& term : line.terms) {
    if (&term == doubted) continue;
    reading.terms.push_back(term);
    // In the place of the wrong town there has to be another one.
    const bool is_place = &term + 1 == doubted && !is_postcode && term.filter.empty();
    if (is_place) reading.terms.back().filter = {kAnyPlace};
  }
  reading.doubted = *doubted;
  return reading;
}

// The data may have another word for the unit of "apt 2, sample road", or none.
Reading WithUnitBelow(const Source& source) {
  const Task& line = source.line;
  std::vector<uint16_t> units;
  for (uint16_t term = 0; term < line.terms.size(); ++term) {
    if (line.IsUnit(term)) units.push_back(term);
  }
  return WithTermsBelow(line, line, std::move(units));
}

// People write who lives there in front of an address, and further names behind the street. One
// that has all the rest as it was typed comes before the misspelt names that could be meant.
Reading WithNamesBesideBelow(const Source& source) {
  const Task& line = source.line;
  const auto street = FindStreetOfHouse(line);
  const bool has_street = street != line.terms.end();
  if (line.IsExact() || !has_street || line.terms.size() < kFewestTerms) return {};
  // "NSW 2998" is no street, though its number may be a house's.
  const house_numbers::Habits& habits = *line.instance.habits;
  if (kernel::IsDigit(street->text.front()) == habits.number_follows_street) return {};
  // Behind "258 Mill" and "21 impasse du Moulin" the rest of a misspelt street may follow.
  const bool is_whole = !habits.type_leads &&
                        habits.words.Has(settings::WordKind::kType, kernel::LastWord(street->text));
  const bool is_first = street == line.terms.begin();
  if (is_first && !is_whole) return {};
  std::vector<uint16_t> names;
  const auto end = is_first ? street + 2 : street;
  for (auto name = is_first ? street + 1 : line.terms.begin(); name != end; ++name) {
    // The "2nd floor", "G1A" or "C" of the house is looked for as what it is.
    const bool may_be_unit = HasDigit(*name) || kernel::LastWord(name->text).size() == 1 ||
                             !house_numbers::TypedNumbers(habits, name->text).All().empty();
    if (!may_be_unit) names.push_back(static_cast<uint16_t>(name - line.terms.begin()));
  }
  return WithTermsBelow(line, line, std::move(names));
}

// "bakery, high street": the dictionary knows the Sample Bakery only by its first word. And "12
// mill rd, anytown" is in Old Mill Rd, if Anytown has no Mill Rd.
Reading WithNamesBelow(const Source& source) {
  const Task& line = source.line;
  if (line.IsExact()) return {};
  std::vector<uint16_t> names = source.search.UnknownAsTyped();
  const bool are_known = names.empty();
  if (are_known) {
    const auto street = FindStreetOfHouse(line);
    names = {static_cast<uint16_t>(street != line.terms.end() ? street - line.terms.begin() : 0)};
  }
  std::erase_if(names, [&](uint16_t term) { return line.IsRoute(term); });
  Reading reading = WithTermsBelow(line, line, std::move(names));
  reading.only_if_all_fits = are_known;
  return reading;
}

// Of "3rd Avenue, Anytown" the town is left, if that has but a 2nd Avenue.
Reading WithNamesLeft(const Source& source) {
  Reading reading = WithNamesBelow(source);
  reading.only_if_all_fits = false;
  return reading;
}

// "5 rue Louis Pasteur", where that is Rue Pasteur.
Reading WithForenameBelow(const Source& source) {
  const Task& line = source.line;
  const house_numbers::Habits& habits = *line.instance.habits;
  if (line.IsExact() || source.search.UnknownAsTyped().empty()) return {};
  // "5 rue Saint-Jean de" is still being typed.
  const uint16_t street = source.search.UnknownAsTyped().front();
  if (street + 1u == line.terms.size()) return {};
  const std::string_view text = line.terms[street].text;
  const auto next_word = [&](size_t word) {
    return kernel::SkipBlanks(text, kernel::WordEnd(text, word));
  };
  const auto is_type = [&](size_t word) {
    return habits.words.Has(settings::WordKind::kLeadingType,
                            text.substr(word, kernel::WordEnd(text, word) - word));
  };
  size_t type = 0;
  while (type < text.size() && !is_type(type)) type = next_word(type);
  // What stands before the 13 of "Route Départementale 13" is no forename.
  const size_t forename = next_word(type), surname = next_word(forename);
  if (!kernel::IsAnyLetter(kernel::CharAt(text, surname))) return {};
  Reading reading = line;
  reading.terms[street].text.erase(forename, surname - forename);
  reading.terms.push_back({std::string(kernel::Trim(text.substr(forename, surname - forename))),
                           {},
                           line.terms[street].number});
  return WithTermsBelow(line, reading, {static_cast<uint16_t>(line.terms.size())});
}

// "Dijkweg 3, Voorbeeldstad", where that street is in the next town: each of the two is better than
// nothing. A misspelt one is not: the France of another country's address would be Prance Gardens.
Reading OnlyAsTyped(const Source& source) {
  if (source.line.IsExact()) return {};
  Reading reading = source.line;
  reading.only_as_typed = true;
  reading.needs_house = true;
  reading.most_differences = 1;  // with none, those that are found have to meet
  return reading;
}

// Who types the next town knows the postcode: the house of "45 Ocean Street, Banyan 4992" is in
// Banyan Heads.
Reading WithoutDoubtedTown(const Source& source) {
  const Task& line = source.line;
  if (line.IsExact() || !HasPostcode(line)) return {};
  Reading reading = line;
  const auto street = FindStreetOfHouse(line) - line.terms.begin();
  for (auto term = reading.terms.begin() + street; term != reading.terms.end(); ++term) {
    // "05999 musterstadt" is one term. What follows it is doubted before the town.
    const size_t end = kernel::WordEnd(term->text, 0);
    const bool has_postcode =
        term + 1 == reading.terms.end() && line.HasFormOfPostcode(term->text.substr(0, end));
    Item town = *term;
    if (has_postcode) town.text.erase(0, kernel::SkipBlanks(town.text, end));
    if (town.text.size() < 2 || HasDigit(town)) continue;
    has_postcode ? term->text.resize(end) : void(reading.terms.erase(term));
    reading.doubted = std::move(town);
    reading.needs_house = true;
    return reading.terms.size() > 1 ? reading : Reading();
  }
  return {};
}

// The data may have another name for their country, or none.
Reading WithoutCountry(const Source& source) {
  constexpr size_t kLongestCode = 3;
  const BKGInstance& instance = source.line.instance;
  const bool has_postcode = HasPostcode(source.line);
  bool may_be_part = false;
  Reading reading = WithoutNames(source.line, [&](std::string_view name) {
    const auto found = instance.countries->names.find(tokeniser::NameKey(name));
    const bool is_own =
        found != instance.countries->names.end() &&
        (found->second.kind == instance.kind || TOKIsAliasOf(found->second.kind, instance.kind));
    // There is a Newport in England as well as in Wales, but the UK is all of it.
    may_be_part |= is_own && name.size() > kLongestCode && !has_postcode;
    return is_own;
  });
  reading.is_perhaps_other |= may_be_part;
  return reading;
}

// The data need not have counties. Without its postcode "Newport, Shropshire" may be another one.
Reading WithoutCounty(const Source& source) {
  if (!HasPostcode(source.line)) return {};
  Reading reading = WithoutNames(source.line, [&](std::string_view name) {
    return settings::NamesCounty(source.line.instance.habits->words, name);
  });
  reading.lacks_region = true;
  return reading;
}

}  // namespace single_line
