#include "engine/settings/records/country_record.h"

#include <algorithm>
#include <memory>
#include <mutex>

#include "engine/settings/records/known_countries.h"
#include "engine/settings/records/record_readers.h"
#include "kernel/lasting.h"
#include "kernel/text/text.h"

namespace settings {
namespace {

using Hyphen = CountryRecord::Hyphen;

struct Habit {
  std::string_view name;
  void (*take_up)(CountryRecord& country);
};
template <auto member, auto value = true>
void TakeUp(CountryRecord& country) {
  country.*member = value;
}
constexpr Habit kHabits[] = {
    {"HyphenJoinsUnitAndHouse", TakeUp<&CountryRecord::hyphen, Hyphen::kUnitAndHouse>},
    {"HyphenIsAddition", TakeUp<&CountryRecord::hyphen, Hyphen::kAddition>},
    {"HyphenIsUnit", TakeUp<&CountryRecord::hyphen, Hyphen::kUnit>},
    {"ShortBis", TakeUp<&CountryRecord::has_bis>},
    {"DirectionsInStreets", TakeUp<&CountryRecord::has_directions>},
    {"FrenchOrdinals", TakeUp<&CountryRecord::has_french_ordinals>},
    {"FrenchNumberedStreets", TakeUp<&CountryRecord::has_french_streets>},
    {"SidesOfFloors", TakeUp<&CountryRecord::has_sides>},
    {"DoorsOfFloors", TakeUp<&CountryRecord::has_doors>},
    {"UnitGoesFirst", TakeUp<&CountryRecord::unit_goes_first>},
    {"ShortUnits", TakeUp<&CountryRecord::has_short_units>},
    {"TypeLeads", TakeUp<&CountryRecord::type_leads>},
    {"NumberFollowsStreet", TakeUp<&CountryRecord::number_follows_street>},
};

void ReadHabits(const Value& value, CountryRecord& country) {
  for (const std::string& name : value.List()) {
    const auto habit = std::ranges::find_if(
        kHabits, [&](const Habit& known) { return kernel::EqualNoCase(known.name, name); });
    if (habit == std::end(kHabits)) return value.Refuse();
    habit->take_up(country);
  }
}

constexpr Key<CountryRecord> kCountryKeys[] = {
    {"Habits", ReadHabits},
    {"PostcodeLetters", ReadText<&CountryRecord::postcode_letters, 3>},
};

void ReadCountry(const Request& request, CountryRecord& country) {
  SectionReader section(request, "Words", Common::kNever);
  for (const auto& [kind, name] : kWordKinds) {
    const std::optional<Value> rows = section.Find(name);
    if (!rows) continue;
    for (const std::string& row : rows->TextLines()) country.words.Add(kind, row);
  }
  ReadKeys(section, kCountryKeys, country);
  SectionReader format(request, "Variation1", Common::kNever);
  for (const char* key : {"CountryISO3", "CountryISO2"}) {
    if (const std::optional<Value> code = format.Find(key)) country.codes.push_back(code->First());
  }
}

struct CountryOfSample {
  std::once_flag read = {};
  CountryRecord country = {};
};
struct CountriesOfSamples {
  std::vector<CountryOfSample> countries = std::vector<CountryOfSample>(KnownCountries().size());
};

}  // namespace

const CountryRecord& CountryOf(std::string_view data_set) {
  constexpr std::string_view kUsual = "GBR";
  const std::span<const KnownCountry> known = KnownCountries();
  auto place_of = [&](std::string_view name) {
    const auto found = std::ranges::find_if(known, [&](const KnownCountry& country) {
      return kernel::EqualNoCase(country.data_set, name);
    });
    return static_cast<size_t>(found - known.begin());
  };
  size_t place = place_of(data_set);
  if (place == known.size()) place = place_of(kUsual);
  CountryOfSample& sample = kernel::OfProcess<CountriesOfSamples>().countries[place];
  std::call_once(sample.read, [&] {
    DDFCreateInstance create{.data = kernel::IniFromText(known[place].settings)};
    if (DDFDispatch(create) != 0) throw std::bad_alloc();
    Loading loading;
    ReadCountry({*create.instance, {}, {}, false, loading}, sample.country);
  });
  return sample.country;
}

void ReadRecord(const Request& request, CountryRecord& record) {
  if (!Section(request.instance, "Words", false, Common::kNever).Exists()) {
    record = CountryOf(request.instance.set);
  } else {
    ReadCountry(request, record);
  }
}

}  // namespace settings
