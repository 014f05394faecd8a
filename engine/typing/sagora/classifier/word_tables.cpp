/*
 * Builds and keeps the word lists by which a line's units, boxes, street types and the like are
 * told apart. TablesOf makes the set of a data set on first demand, from fixed entries and Habits,
 * and hands the same one to later callers. SetHabits and SetAddedWords change what a set is made
 * from, so they drop the finished one. All three work on the same Known, under its lock.
 */
#include "engine/typing/sagora/classifier/word_tables.h"

#include <algorithm>
#include <map>
#include <mutex>

#include "engine/settings/records/habits.h"
#include "kernel/lasting.h"

namespace classifier {
namespace {

using settings::Habits, settings::WordKind;

// The words of the country's settings, with what its data have for each.
Table WordsOf(const Habits& habits, std::initializer_list<WordKind> kinds, Table table = {}) {
  const settings::Vocabulary& words = habits.words;
  for (const settings::WordRow& row : words.Rows()) {
    if (std::ranges::count(kinds, row.kind) == 0) continue;
    const bool is_unit = row.kind == WordKind::kUnit || row.kind == WordKind::kFloor;
    for (const std::string& form : row.forms) {
      // The S of "12 High St S" is no suite, and a place may be called Yew Green, though no Yew Gn.
      const bool is_direction = is_unit && words.Has(WordKind::kDirection, form);
      // TakeFrenchHouse tests for a single letter by itself, so the suffixes need only the longer
      // forms.
      const bool is_letter = row.kind == WordKind::kAddition && form.size() == 1;
      const bool may_end_place = row.kind == WordKind::kNameEnding && form == words.InData(row);
      if (is_direction || is_letter || may_end_place) continue;
      // A unit's form is found under its own key but gives the word of the data. Entries that the
      // caller put in the table win over these, as Add keeps the first spelling of a key.
      table.Add(is_unit ? form + "=" + words.InData(row) : form);
    }
  }
  return table;
}

Tables Australian(const Habits& habits) {
  return {
      .country = Country::kAustralia,
      .names = "Australia",
      .street_types = WordsOf(habits, {WordKind::kType, WordKind::kNameEnding}),
      .lone_streets = "Esplanade,Esp,Promenade,Strand,Corso,Mall,Parade",
      .directions = WordsOf(habits, {WordKind::kDirection}, "Central,Extension,Upper,Lower"),
      .units = WordsOf(habits, {WordKind::kUnit, WordKind::kFloor}, "House,Site,Se=Suite"),
      .boxes =
          "PO Box,P O Box=PO Box,POBox=PO Box,Box=PO Box,GPO Box,Locked Bag,Private Bag,"
          "Pvt Bag=Private Bag,"
          "Care PO,CMB,CMA,CPA,MS,RMB,RMS,RSD",
      .states = WordsOf(habits, {WordKind::kRegion}),
  };
}

Tables NewZealand(const Habits& habits) {
  // Street types, lone streets, directions, units and states stay as Australian makes them, though
  // from the habits passed in here, so a change there reaches New Zealand too.
  Tables tables = Australian(habits);
  tables.country = Country::kNewZealand;
  tables.names = "New Zealand,NZ,Aotearoa";
  tables.boxes =
      "PO Box,P O Box=PO Box,POBox=PO Box,Box=PO Box,Private Bag,"
      "Pvt Bag=Private Bag,CMB,Counter Delivery";
  tables.rural = "RD,R D=RD";
  return tables;
}

Tables French(const Habits& habits) {
  return {
      .country = Country::kFrance,
      .names = "France",
      // "Grande Rue" has its type behind.
      .street_types = WordsOf(habits, {WordKind::kLeadingType}, "Grand,Grande,Petite,Villa"),
      .quarters =
          "Centre,Cite,Domaine,Hameau,Lieudit,Lieu-dit,Lotissement,Parc,Quartier,Residence,Village,"
          "ZA,ZAC,ZI,Zone",
      .links = "A,Au,Aux,D,De,Des,Du,En,Et,L,La,Le,Les,Sous,Sur",
      .boxes = "BP,B P=BP,Boite Postale=BP,CS,TSA",
      .suffixes = WordsOf(habits, {WordKind::kAddition}),
  };
}

Tables American(const Habits& habits) {
  return {
      .country = Country::kUsa,
      .names = "USA,US,United States,United States of America",
      .street_types = WordsOf(habits, {WordKind::kType}),
      .directions = WordsOf(habits, {WordKind::kDirection}),
      .units = WordsOf(habits, {WordKind::kUnit, WordKind::kFloor}, "Dept"),
      .boxes = "PO Box,P O Box=PO Box,POBox=PO Box,POB=PO Box,Post Office Box=PO Box,Box=PO Box",
      .rural = "RR,HC,Rural Route=RR",
      .states = WordsOf(habits, {WordKind::kRegion}),
      .leading = "Attn,Attention,C/O",
  };
}

struct Known {
  std::mutex lock;  // guards all
  std::map<std::string, std::shared_ptr<const Tables>>
      tables;  // by data set, once one is asked for
  std::map<std::string, std::shared_ptr<const Habits>> habits;  // of those that have told their own
  std::map<Type, std::vector<std::string>> added;               // to the lists of the USA
};

Table* ListOf(Tables& tables, Type list) {
  const std::pair<Type, Table*> lists[] = {
      {kSubPremise, &tables.units},    {kStreet, &tables.street_types},
      {kPoBox, &tables.boxes},         {kState, &tables.states},
      {kLeadingText, &tables.leading}, {kDirectional, &tables.directions}};
  for (const auto& [number, table] : lists) {
    if (number == list) return table;
  }
  return nullptr;
}

// Null for an unknown data set.
std::shared_ptr<const Tables> MakeTables(const Known& known, const std::string& code) {
  constexpr std::pair<std::string_view, Tables (*)(const Habits&)> kCountries[] = {
      {"AUS", Australian}, {"AUG", Australian}, {"AUE", Australian}, {"NZL", NewZealand},
      {"NZG", NewZealand}, {"FRX", French},     {"USA", American}};
  const auto country = std::ranges::find(
      kCountries, code, &std::pair<std::string_view, Tables (*)(const Habits&)>::first);
  if (country == std::end(kCountries)) return nullptr;
  const auto own = known.habits.find(code);
  // Without habits of its own, a data set gets those of the settings through a pointer that owns
  // nothing and deletes nothing, so that object must outlive the tables.
  std::shared_ptr<const Habits> habits =
      own != known.habits.end()
          ? own->second
          : std::shared_ptr<const Habits>(std::shared_ptr<void>(), &settings::HabitsOf(code));
  auto tables = std::make_shared<Tables>(country->second(*habits));
  // Only now, as the move empties the pointer that the line above reads. The tables then keep
  // their habits alive.
  tables->habits = std::move(habits);
  if (tables->country != Country::kUsa) return tables;
  for (const auto& [number, added] : known.added) {
    Table* table = ListOf(*tables, number);
    if (table == nullptr) continue;
    // Comes after the fixed entries, so it cannot respell one: with "Box=PO Box" listed, an added
    // "Box=Crate" changes nothing.
    for (const std::string& word : added) table->Add(word);
  }
  return tables;
}

}  // namespace

// Takes one byte for each letter, as in Latin-1: é is 0xE9, and 233 % 32 = 9 gives E, as does É,
// 0xC9. Dots vanish but spaces stay, so "P.O. Box" becomes "PO BOX", while "P O Box" needs an
// entry of its own.
std::string KeyOf(std::string_view text) {
  constexpr std::string_view kBaseLetters = "AAAAAAACEEEEIIIIDNOOOOOXOUUUUYPS";  // from 0xC0, 0xE0
  std::string key;
  for (const char c : text) {
    const auto byte = static_cast<uint8_t>(c);
    if (byte >= 0xC0) {
      key += kBaseLetters[byte % kBaseLetters.size()];
    } else if (c != '.') {
      key += c >= 'a' && c <= 'z' ? static_cast<char>(c - 'a' + 'A') : c;
    }
  }
  return key;
}

Table::Table(const char* entries) {
  for (std::string_view rest = entries; !rest.empty();) {
    // Behind the last comma find gives npos, which min turns into the length of the rest. Blanks
    // are not trimmed: one after a comma would become part of the key.
    const size_t comma = std::min(rest.find(','), rest.size());
    Add(rest.substr(0, comma));
    rest.remove_prefix(std::min(comma + 1, rest.size()));
  }
}

void Table::Add(std::string_view entry) {
  const size_t sign = entry.find('=');
  // "Box=PO Box" is stored under BOX with the spelling "PO Box"; without a sign the whole entry
  // serves as both.
  spellings_.emplace(KeyOf(entry.substr(0, sign)), entry.substr(sign == entry.npos ? 0 : sign + 1));
}

const std::string* Table::Find(const std::string& key) const {
  const auto found = spellings_.find(key);
  return found != spellings_.end() ? &found->second : nullptr;
}

std::shared_ptr<const Tables> TablesOf(std::string_view data_set) {
  Known& known = kernel::OfProcess<Known>();
  const std::string code = KeyOf(data_set);
  const std::lock_guard guard(known.lock);
  const auto made = known.tables.find(code);
  if (made != known.tables.end()) return made->second;
  auto tables = MakeTables(known, code);
  // An unknown data set is not remembered, so each call for it tries again and returns null.
  if (tables != nullptr) known.tables.emplace(code, tables);
  return tables;
}

void SetHabits(std::string_view data_set, std::shared_ptr<const Habits> habits) {
  Known& known = kernel::OfProcess<Known>();
  const std::string code = KeyOf(data_set);
  const std::lock_guard guard(known.lock);
  known.habits[code] = std::move(habits);
  // Callers that still hold the old tables keep them alive by their shared pointer; later calls of
  // TablesOf build from the new habits.
  known.tables.erase(code);
}

void SetAddedWords(Type list, std::vector<std::string> words) {
  Known& known = kernel::OfProcess<Known>();
  const std::lock_guard guard(known.lock);
  // Replaces the words given before for this list, so an empty vector takes them back. MakeTables
  // reads them for the USA alone, hence the single erase.
  known.added[list] = std::move(words);
  known.tables.erase("USA");
}

}  // namespace classifier
