/*
 * Builds the record of a country's address words and habits, either from the settings of a data
 * set or from texts for known countries. ReadCountry does the reading for both; ReadKnown first
 * turns a known country's text into an instance. CountryOf keeps one record for each known country
 * in the process and reads it at first use, under a once_flag. ReadRecord takes the known country
 * when the instance has no section Words. Lookups by data set name fall back on the first two
 * letters, then on GBR.
 */
#include "engine/settings/records/country_record.h"

#include <algorithm>
#include <memory>
#include <mutex>

#include "engine/settings/records/known_countries.h"
#include "engine/settings/records/record_readers.h"
#include "kernel/lasting.h"
#include "kernel/text/characters.h"
#include "kernel/text/text.h"

namespace settings {
namespace {

using Hyphen = CountryRecord::Hyphen;

struct Habit {
  std::string_view name;
  void (*take_up)(CountryRecord& country);
};
// Each pair of member and value makes a function of its own, which lets the table hold plain
// function pointers without any state.
template <auto member, auto value = true>
void TakeUp(CountryRecord& country) {
  country.*member = value;
}
// The three hyphen habits write the same member, so the last one listed in the settings wins.
constexpr Habit kHabits[] = {
    {"HyphenJoinsUnitAndHouse", TakeUp<&CountryRecord::hyphen, Hyphen::kUnitAndHouse>},
    {"HyphenIsAddition", TakeUp<&CountryRecord::hyphen, Hyphen::kAddition>},
    {"HyphenIsUnit", TakeUp<&CountryRecord::hyphen, Hyphen::kUnit>},
    {"DirectionsInStreets", TakeUp<&CountryRecord::has_directions>},
    {"FrenchNumberedStreets", TakeUp<&CountryRecord::has_french_streets>},
    {"SidesOfFloors", TakeUp<&CountryRecord::has_sides>},
    {"DoorsOfFloors", TakeUp<&CountryRecord::has_doors>},
    {"UnitGoesFirst", TakeUp<&CountryRecord::unit_goes_first>},
    {"TypeLeads", TakeUp<&CountryRecord::type_leads>},
    {"NumberFollowsStreet", TakeUp<&CountryRecord::number_follows_street>},
};

void ReadHabits(const Value& value, CountryRecord& country) {
  for (const std::string& name : value.List()) {
    const auto habit = std::ranges::find_if(
        kHabits, [&](const Habit& known) { return kernel::EqualNoCase(known.name, name); });
    // An unknown name refuses the value, but habits named before it have already been taken up.
    if (habit == std::end(kHabits)) return value.Refuse();
    habit->take_up(country);
  }
}

void ReadShortInData(const Value& value, CountryRecord& country) {
  for (const std::string& name : value.List()) {
    const WordKindName* kind = WordKindOf(name);
    if (kind == nullptr) return value.Refuse();
    country.words.SetShortInData(kind->kind);
  }
}

constexpr Key<CountryRecord> kCountryKeys[] = {
    {"ShortInData", ReadShortInData},
    {"Habits", ReadHabits},
    {"PostcodeLetters", ReadText<&CountryRecord::postcode_letters, 3>},
};

// The view returned points into the string just added to country.capitals. That container must
// therefore keep its strings in place as it grows, and the view is good only as long as the record
// it came from.
std::string_view InCapitals(CountryRecord& country, std::string_view word) {
  std::string& capitals = country.capitals.emplace_back(word);
  std::ranges::transform(capitals, capitals.begin(), kernel::FoldUpper);
  return capitals;
}

void ListShortForms(CountryRecord& country) {
  constexpr WordKind kKinds[] = {WordKind::kName, WordKind::kDirection, WordKind::kBuilding};
  // The assignment clears earlier entries, so the fixed pairs come first and those from the words
  // follow.
  country.short_forms = {{"S/", "SUR "}, {"&", "AND"}, {"FLT", "FLAT"}};
  for (const WordRow& row : country.words.Rows()) {
    if (std::ranges::count(kKinds, row.kind) == 0) continue;
    const std::string_view full = InCapitals(country, row.forms.front());
    // The first form of a row is the full one and each further form is paired with it: "Saint",
    // "St" and "Ste" give ST to SAINT and STE to SAINT. A row of one form adds no pair.
    for (size_t i = 1; i < row.forms.size(); ++i) {
      country.short_forms.push_back({InCapitals(country, row.forms[i]), full});
    }
  }
}

void ReadCountry(const Request& request, CountryRecord& country) {
  SectionReader section(request, "Words", Common::kNever);
  for (const auto& [kind, name] : kWordKinds) {
    const std::optional<Value> rows = section.Find(name);
    if (!rows) continue;
    for (const std::string& row : rows->TextLines()) country.words.Add(kind, row);
  }
  ReadKeys(section, kCountryKeys, country);
  // The short forms and has_bis are drawn from country.words, so the rows must all have been added
  // by now.
  ListShortForms(country);
  country.has_bis = country.words.Has(WordKind::kAddition, "B");
  SectionReader format(request, "Variation1", Common::kNever);
  // The three-letter code goes in first when both are present; a missing one leaves no gap in
  // codes.
  for (const char* key : {"CountryISO3", "CountryISO2"}) {
    if (const std::optional<Value> code = format.Find(key)) country.codes.push_back(code->First());
  }
}

struct CountryOfSample {
  std::once_flag read = {};
  CountryRecord country = {};
};
// A once_flag can be neither copied nor moved, so the vector is made at its full size and cannot
// grow. References to its records therefore stay valid.
struct CountriesOfSamples {
  std::vector<CountryOfSample> countries = std::vector<CountryOfSample>(KnownCountries().size());
};

// The words of FRX serve FRA too.
size_t PlaceOfKnown(std::string_view data_set) {
  // All known countries are tried with three letters before any is tried with two, so an exact
  // match wins over a neighbour. "FR" fails at three letters against "FRX" and matches at two.
  constexpr size_t kWhole = 3, kCountry = 2;
  const std::span<const KnownCountry> known = KnownCountries();
  for (const size_t letters : {kWhole, kCountry}) {
    const auto found = std::ranges::find_if(known, [&](const KnownCountry& country) {
      return kernel::EqualNoCase(std::string_view(country.data_set).substr(0, letters),
                                 data_set.substr(0, letters));
    });
    if (found != known.end()) return static_cast<size_t>(found - known.begin());
  }
  // The known countries must include one that begins with GB, as otherwise this call would repeat
  // itself without end.
  return PlaceOfKnown("GBR");
}

void ReadKnown(size_t place, CountryRecord& country) {
  DDFCreateInstance create{.data = kernel::IniFromText(KnownCountries()[place].settings)};
  // Any failure to create the instance is reported as bad_alloc, so callers get an exception and
  // no status.
  if (DDFDispatch(create) != 0) throw std::bad_alloc();
  Loading loading;
  ReadCountry({*create.instance, {}, {}, false, loading}, country);
}

}  // namespace

const CountryRecord& CountryOf(std::string_view data_set) {
  const size_t place = PlaceOfKnown(data_set);
  CountryOfSample& sample = kernel::OfProcess<CountriesOfSamples>().countries[place];
  // Threads that ask for the same country wait until the first has read it. If the reading throws,
  // the flag stays unset and the next caller tries again.
  std::call_once(sample.read, [&] { ReadKnown(place, sample.country); });
  return sample.country;
}

// Stops at the first country that has the word, but a word found nowhere makes it read all the
// known countries that were not read before.
bool IsKnownAnywhere(WordKind kind, std::string_view word) {
  return std::ranges::any_of(KnownCountries(), [&](const KnownCountry& country) {
    return CountryOf(country.data_set).words.Has(kind, word);
  });
}

void ReadRecord(const Request& request, CountryRecord& record) {
  if (!Section(request.instance, "Words", false, Common::kNever).Exists()) {
    // Reads the known country afresh into the caller's record and does not copy the shared one,
    // whose short forms view strings of that shared record.
    ReadKnown(PlaceOfKnown(request.instance.set), record);
  } else {
    ReadCountry(request, record);
  }
}

}  // namespace settings
