/*
 * Fills Habits from the section [Words], either that of a data set or that of a sample built into
 * the engine. ReadRecord chooses between the two; HabitsOf and IsKnownAnywhere serve callers from
 * samples alone. Samples are read on first use, once in a process, and shared by all threads from
 * then on. ReadHabitsAndWords may ask HabitsOf for words that a data set lacks; ReadKnown passes
 * no sample name, which keeps this from going round in circles.
 */
#include "engine/settings/records/habits.h"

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

using Hyphen = Habits::Hyphen;

struct Habit {
  std::string_view name;
  void (*take_up)(Habits& habits);
};
// Gives each pair of member and value a function of its own, so that the table can hold plain
// function pointers.
template <auto member, auto value = true>
void TakeUp(Habits& habits) {
  habits.*member = value;
}
// The three hyphen names set the same member, so the last one in a list holds.
constexpr Habit kHabits[] = {
    {"HyphenJoinsUnitAndHouse", TakeUp<&Habits::hyphen, Hyphen::kUnitAndHouse>},
    {"HyphenIsAddition", TakeUp<&Habits::hyphen, Hyphen::kAddition>},
    {"HyphenIsUnit", TakeUp<&Habits::hyphen, Hyphen::kUnit>},
    {"DirectionsInStreets", TakeUp<&Habits::has_directions>},
    {"FrenchNumberedStreets", TakeUp<&Habits::has_french_streets>},
    {"SidesOfFloors", TakeUp<&Habits::has_sides>},
    {"DoorsOfFloors", TakeUp<&Habits::has_doors>},
    {"UnitGoesFirst", TakeUp<&Habits::unit_goes_first>},
    {"TypeLeads", TakeUp<&Habits::type_leads>},
    {"NumberFollowsStreet", TakeUp<&Habits::number_follows_street>},
};

void ReadHabits(const Value& value, Habits& habits) {
  for (const std::string& name : value.List()) {
    const auto habit = std::ranges::find_if(
        kHabits, [&](const Habit& known) { return kernel::EqualNoCase(known.name, name); });
    if (habit == std::end(kHabits)) return value.Refuse();
    habit->take_up(habits);
  }
}

void ReadShortInData(const Value& value, Habits& habits) {
  for (const std::string& name : value.List()) {
    const WordKindName* kind = WordKindOf(name);
    if (kind == nullptr) return value.Refuse();
    habits.words.SetShortInData(kind->kind);
  }
}

constexpr Key<Habits> kKeys[] = {
    {"ShortInData", ReadShortInData},
    {"Habits", ReadHabits},
    {"HyphenIsInNumber", ReadFlag<&Habits::has_long_numbers>},
    {"PostcodeLetters", ReadText<&Habits::postcode_letters, 3>},
};

std::string_view InCapitals(Habits& habits, std::string_view word) {
  // The view returned points into this deque, which leaves its elements in place when it grows at
  // the end. In a vector, the full form that ListShortForms holds could dangle after the next
  // call.
  std::string& capitals = habits.capitals.emplace_back(word);
  std::ranges::transform(capitals, capitals.begin(), kernel::FoldUpper);
  return capitals;
}

void ListShortForms(Habits& habits) {
  constexpr WordKind kKinds[] = {WordKind::kName,  WordKind::kDirection, WordKind::kBuilding,
                                 WordKind::kTitle, WordKind::kCompany,   WordKind::kNumberedRoad};
  habits.short_forms = {{"S/", "SUR "}, {"&", "AND"}, {"FLT", "FLAT"}};
  for (const WordRow& row : habits.words.Rows()) {
    if (std::ranges::count(kKinds, row.kind) == 0) continue;
    const std::string_view full = InCapitals(habits, row.forms.front());
    // Pairs each further form with the first: "Saint,St" gives ST for SAINT. A row with one form
    // adds nothing.
    for (size_t i = 1; i < row.forms.size(); ++i) {
      habits.short_forms.push_back({InCapitals(habits, row.forms[i]), full});
    }
  }
}

// Settings that are older than a kind of words take those of the sample.
void ReadHabitsAndWords(const Request& request, std::string_view sample, Habits& habits) {
  // The last test relies on the order of WordKind: kNow and what stands behind it count as new.
  const auto is_new = [](WordKind kind) {
    return kind == WordKind::kNumberedRoad || kind == WordKind::kRegion || kind >= WordKind::kNow;
  };
  SectionReader section(request, "Words", Common::kNever);
  for (const auto& [kind, name] : kWordKinds) {
    const std::optional<Value> rows = section.Find(name);
    // A key that is present keeps the sample's words out, even if it has no rows.
    if (rows) {
      for (const std::string& row : rows->TextLines()) habits.words.Add(kind, row);
    } else if (!sample.empty() && is_new(kind)) {
      for (const WordRow& row : HabitsOf(sample).words.Rows()) {
        if (row.kind == kind) habits.words.Add(kind, kernel::Join(row.forms, ","));
      }
    }
  }
  ReadKeys(section, kKeys, habits);
  // This and has_bis are derived from the words, so they come after the loop that adds them.
  ListShortForms(habits);
  habits.has_bis = habits.words.Has(WordKind::kAddition, "B");
  SectionReader format(request, "Variation1", Common::kNever);
  for (const char* key : {"CountryISO3", "CountryISO2"}) {
    if (const std::optional<Value> code = format.Find(key)) habits.codes.push_back(code->First());
  }
}

struct CountryOfSample {
  std::once_flag read = {};
  Habits habits = {};
};
struct CountriesOfSamples {
  // Made in its full size at once, because a once_flag can be neither copied nor moved and the
  // vector could not grow.
  std::vector<CountryOfSample> countries = std::vector<CountryOfSample>(KnownCountries().size());
};

// The words of FRX serve FRA too.
size_t PlaceOfKnown(std::string_view data_set) {
  constexpr size_t kWhole = 3, kCountry = 2;
  const std::span<const KnownCountry> known = KnownCountries();
  // All countries are tried with three letters before any with two, so a full match goes first.
  // "GB" fails with three and finds GBR with two.
  for (const size_t letters : {kWhole, kCountry}) {
    const auto found = std::ranges::find_if(known, [&](const KnownCountry& country) {
      return kernel::EqualNoCase(std::string_view(country.data_set).substr(0, letters),
                                 data_set.substr(0, letters));
    });
    if (found != known.end()) return static_cast<size_t>(found - known.begin());
  }
  // Relies on a British entry in the list; without one this call would repeat without end.
  return PlaceOfKnown("GBR");
}

void ReadKnown(size_t place, Habits& habits) {
  DDFCreateInstance create{.data = kernel::IniFromText(KnownCountries()[place].settings)};
  // An exception here leaves the once_flag of HabitsOf unset, so that the next caller tries again.
  if (DDFDispatch(create) != 0) throw std::bad_alloc();
  Loading loading;
  ReadHabitsAndWords({*create.instance, {}, {}, false, loading}, {}, habits);
}

// The words of all countries together.
struct WordsAnywhere {
  std::once_flag read = {};
  Vocabulary words = {};
};

}  // namespace

const Habits& HabitsOf(std::string_view data_set) {
  const size_t place = PlaceOfKnown(data_set);
  CountryOfSample& sample = kernel::OfProcess<CountriesOfSamples>().countries[place];
  // Each sample has its own flag: threads wait for each other only if they want the same country.
  std::call_once(sample.read, [&] { ReadKnown(place, sample.habits); });
  return sample.habits;
}

bool IsKnownAnywhere(WordKind kind, std::string_view word) {
  WordsAnywhere& known = kernel::OfProcess<WordsAnywhere>();
  std::call_once(known.read, [&] {
    for (const KnownCountry& country : KnownCountries()) {
      for (const WordRow& row : HabitsOf(country.data_set).words.Rows()) {
        known.words.Add(row.kind, kernel::Join(row.forms, ","));
      }
    }
  });
  return known.words.Has(kind, word);
}

void ReadRecord(const Request& request, Habits& record) {
  if (!Section(request.instance, "Words", false, Common::kNever).Exists()) {
    ReadKnown(PlaceOfKnown(request.instance.set), record);
  } else {
    const std::string& set = request.instance.set;
    // PlaceOfKnown always finds something, if need be the British sample, so the name is compared
    // in full. A set "XYZ" with its own [Words] thus gets no British words, while without that
    // section it takes them all.
    const bool has_sample = kernel::EqualNoCase(KnownCountries()[PlaceOfKnown(set)].data_set, set);
    ReadHabitsAndWords(request, has_sample ? set : std::string_view(), record);
  }
}

}  // namespace settings
