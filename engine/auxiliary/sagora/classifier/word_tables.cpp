/*
 * Turns address words into tables for each country, which map a normalised spelling to the wording
 * that stands for it. Words come from the country's settings and from literal lists, and both go
 * through Table::Add, which makes its keys with KeyOf, so lookups must do the same. TablesOf hands
 * out shared tables from one Known object. SetAddedWords builds a new American set and swaps it in
 * under the lock, so a caller that already holds a set sees no change in it.
 */
#include "engine/auxiliary/sagora/classifier/word_tables.h"

#include <algorithm>
#include <map>
#include <mutex>

#include "engine/settings/records/habits.h"
#include "kernel/lasting.h"

namespace classifier {
namespace {

using settings::WordKind;

// The words of the country's settings, with what its data have for each.
Table WordsOf(std::string_view data_set, std::initializer_list<WordKind> kinds, Table table = {}) {
  const settings::Vocabulary& words = settings::HabitsOf(data_set).words;
  for (const settings::WordRow& row : words.Rows()) {
    if (std::ranges::count(kinds, row.kind) == 0) continue;
    const bool is_unit = row.kind == WordKind::kUnit || row.kind == WordKind::kFloor;
    for (const std::string& form : row.forms) {
      // The S of "12 High St S" is no suite.
      const bool is_direction = is_unit && words.Has(WordKind::kDirection, form);
      const bool is_letter = row.kind == WordKind::kAddition && form.size() == 1;
      // Units and floors are stored as "form=word in the data", so Find answers with the data's
      // word whichever kept form was typed. Other kinds stand for themselves.
      if (!is_direction && !is_letter) table.Add(is_unit ? form + "=" + words.InData(row) : form);
    }
  }
  return table;
}

// The parameter lets NewZealand() reuse this layout: only the words read from the settings change
// with it, while the literal lists stay.
Tables Australian(std::string_view data_set = "AUS") {
  return {
      .country = Country::kAustralia,
      .names = "Australia",
      .street_types = WordsOf(data_set, {WordKind::kType}),
      .lone_streets = "Esplanade,Esp,Promenade,Strand,Corso,Mall,Parade",
      .directions = WordsOf(data_set, {WordKind::kDirection}, "Central,Extension,Upper,Lower"),
      .units = WordsOf(data_set, {WordKind::kUnit, WordKind::kFloor}, "House,Site,Se=Suite"),
      .boxes =
          "PO Box,P O Box=PO Box,POBox=PO Box,Box=PO Box,GPO Box,Locked Bag,Private Bag,"
          "Pvt Bag=Private Bag,"
          "Care PO,CMB,CMA,CPA,MS,RMB,RMS,RSD",
      .states =
          "ACT,NSW,NT,QLD,SA,TAS,VIC,WA,Australian Capital Territory,New South Wales,"
          "Northern Territory,Queensland,South Australia,Tasmania,Victoria,Western Australia",
  };
}

Tables NewZealand() {
  // Whatever is not overwritten below stays as in Australia, such as the lone streets and the
  // extra units.
  Tables tables = Australian("NZL");
  tables.country = Country::kNewZealand;
  tables.names = "New Zealand,NZ,Aotearoa";
  tables.route_types = "Highway,Hwy,SH";
  tables.boxes =
      "PO Box,P O Box=PO Box,POBox=PO Box,Box=PO Box,Private Bag,"
      "Pvt Bag=Private Bag,CMB,Counter Delivery";
  tables.rural = "RD,R D=RD";
  // Without this the Australian states would be inherited.
  tables.states = {};
  return tables;
}

// Here the type stands before the name, so kLeadingType is read where the other countries read
// kType.
Tables French() {
  return {
      .country = Country::kFrance,
      .names = "France",
      // "Grande Rue" has its type behind.
      .street_types = WordsOf("FRX", {WordKind::kLeadingType}, "Grand,Grande,Petite,Villa"),
      .route_types = "D,Departementale,N,Nationale,RD,RN,Route,Rte",
      .quarters =
          "Centre,Cite,Domaine,Hameau,Lieudit,Lieu-dit,Lotissement,Parc,Quartier,Residence,Village,"
          "ZA,ZAC,ZI,Zone",
      .links = "A,Au,Aux,D,De,Des,Du,En,Et,L,La,Le,Les,Sous,Sur",
      .boxes = "BP,B P=BP,Boite Postale=BP,CS,TSA",
      .suffixes = WordsOf("FRX", {WordKind::kAddition}),
  };
}

Tables American() {
  return {
      .country = Country::kUsa,
      .names = "USA,US,United States,United States of America",
      .street_types = WordsOf("USA", {WordKind::kType}),
      .route_types = "Calle,Highway,Hwy,Route,Rt,Rte",
      .directions = WordsOf("USA", {WordKind::kDirection}),
      .units = WordsOf("USA", {WordKind::kUnit, WordKind::kFloor}, "Dept"),
      .boxes = "PO Box,P O Box=PO Box,POBox=PO Box,POB=PO Box,Post Office Box=PO Box,Box=PO Box",
      .rural = "RR,HC,Rural Route=RR",
      .states =
          "AK,AL,AR,AS,AZ,CA,CO,CT,DC,DE,FL,GA,GU,HI,IA,ID,IL,IN,KS,KY,LA,MA,MD,ME,MI,MN,MO,MP,MS,"
          "MT,NC,ND,NE,NH,NJ,NM,NV,NY,OH,OK,OR,PA,PR,RI,SC,SD,TN,TX,UT,VA,VI,VT,WA,WI,WV,WY,AA,AE,"
          "AP,Alabama,Alaska,Arizona,Arkansas,California,Colorado,Connecticut,Delaware,"
          "District of Columbia,Florida,Georgia,Hawaii,Idaho,Illinois,Indiana,Iowa,Kansas,Kentucky,"
          "Louisiana,Maine,Maryland,Massachusetts,Michigan,Minnesota,Mississippi,Missouri,Montana,"
          "Nebraska,Nevada,New Hampshire,New Jersey,New Mexico,New York,North Carolina,"
          "North Dakota,Ohio,Oklahoma,Oregon,Pennsylvania,Puerto Rico,Rhode Island,South Carolina,"
          "South Dakota,Tennessee,Texas,Utah,Vermont,Virginia,Washington,West Virginia,Wisconsin,"
          "Wyoming",
      .leading = "Attn,Attention,C/O",
  };
}

// The first three sets are not replaced once built, so they are read without the lock.
struct Known {
  std::shared_ptr<const Tables> australia = std::make_shared<Tables>(Australian());
  std::shared_ptr<const Tables> new_zealand = std::make_shared<Tables>(NewZealand());
  std::shared_ptr<const Tables> france = std::make_shared<Tables>(French());
  std::mutex lock;  // guards the two below
  std::shared_ptr<const Tables> usa = std::make_shared<Tables>(American());
  // Kept per list, so that setting one list does not lose the words set earlier for another.
  std::map<Type, std::vector<std::string>> added;
};

// The pointer leads into the given tables. A type outside these six, or a combination of them,
// gives null.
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

}  // namespace

// Case, accents and full stops do not count: "P.O. Box" gives "PO BOX". Bytes from 0x80 to 0xBF
// pass unchanged.
std::string KeyOf(std::string_view text) {
  constexpr std::string_view kBaseLetters = "AAAAAAACEEEEIIIIDNOOOOOXOUUUUYPS";  // from 0xC0, 0xE0
  std::string key;
  for (const char c : text) {
    const auto byte = static_cast<uint8_t>(c);
    if (byte >= 0xC0) {
      // The 32 letters serve capitals and small letters alike: 0xC9 and 0xE9 both leave 9, an E.
      key += kBaseLetters[byte % kBaseLetters.size()];
    } else if (c != '.') {
      key += c >= 'a' && c <= 'z' ? static_cast<char>(c - 'a' + 'A') : c;
    }
  }
  return key;
}

Table::Table(const char* entries) {
  for (std::string_view rest = entries; !rest.empty();) {
    // The last entry has no comma behind it, so npos is cut down to the length that is left.
    const size_t comma = std::min(rest.find(','), rest.size());
    Add(rest.substr(0, comma));
    rest.remove_prefix(std::min(comma + 1, rest.size()));
  }
}

// "Se=Suite" puts "Suite" under the key SE; a plain "Site" puts itself under SITE. Only the key is
// normalised.
void Table::Add(std::string_view entry) {
  const size_t sign = entry.find('=');
  spellings_.emplace(KeyOf(entry.substr(0, sign)), entry.substr(sign == entry.npos ? 0 : sign + 1));
}

// The pointer is good only as long as the table lives.
const std::string* Table::Find(const std::string& key) const {
  const auto found = spellings_.find(key);
  return found != spellings_.end() ? &found->second : nullptr;
}

std::shared_ptr<const Tables> TablesOf(std::string_view data_set) {
  Known& known = kernel::OfProcess<Known>();
  const std::string code = KeyOf(data_set);
  if (code == "AUS" || code == "AUG" || code == "AUE") return known.australia;
  if (code == "NZL" || code == "NZG") return known.new_zealand;
  if (code == "FRX") return known.france;
  // SetAddedWords may replace this pointer meanwhile. The copy to return is made before the guard
  // lets go.
  const std::lock_guard guard(known.lock);
  return code == "USA" ? known.usa : nullptr;
}

void SetAddedWords(Type list, std::vector<std::string> words) {
  Known& known = kernel::OfProcess<Known>();
  const std::lock_guard guard(known.lock);
  known.added[list] = std::move(words);
  // Starts afresh from the built-in words, so that words dropped from a list vanish.
  auto tables = std::make_shared<Tables>(American());
  for (const auto& [number, added] : known.added) {
    Table* table = ListOf(*tables, number);
    // Words for a type without a table are remembered but change nothing.
    if (table == nullptr) continue;
    for (const std::string& word : added) table->Add(word);
  }
  known.usa = std::move(tables);
}

}  // namespace classifier
