#include "tools/lldbuild/list/list_country.h"

#include <algorithm>
#include <utility>

#include "engine/settings/vocabulary.h"
#include "engine/tokeniser/regions.h"
#include "kernel/text/scanning.h"
#include "kernel/text/text.h"
#include "tools/lldbuild/list/name_likeness.h"

namespace lldbuild {

using settings::WithoutCounty;

namespace {

constexpr ListCountry kCountries[] = {
    {.data_set = "LPG",
     .name = "United Kingdom",
     .dialling_code = "44",
     .order = "X1 L1 L2 L3 S1 B1 C1 P1 P2 O1",
     .settings = "common.ini british.ini own.ini",
     .towns = "british_towns.ini",
     .postcodes = "AN NAA,ANN NAA,ANA NAA,AAN NAA,AANN NAA,AANA NAA",
     .village = "L31",
     .part = "P22",
     .towns_like_regions = "Durham,Orkney,Shetland",
     .regions =
         "Borders,Scottish Borders,Dumfries and Galloway,Dumfries & Galloway,Grampian,Highland,"
         "Highlands,Lothian,Strathclyde,Tayside,Ulster",
     .flat = "Flat",
     .small_words = " and by in le of on the under upon cum super y yr yn ar na nan de la des du ",
     .flats_follow = "EH",
     .may_lack_county = true},
    {.data_set = "CAN",
     .name = "Canada",
     .letters = "CAN",
     .dialling_code = "1",
     .order = "X1 L1 L2 L3 S1 C1 B1 P1 P2 O1",
     .settings = "common.ini can.ini",
     .towns = "canadian_towns.ini",
     .postcodes = "ANA NAN",
     .town = "L31",
     .part = "P22",
     .provinces = "CANProvinceList",
     .towns_like_regions = "Quebec,Qu\xE9"
                           "bec",
     .flat = "Unit",
     .small_words = " and of on the de du des la le les aux sur ",
     .streets = ListCountry::Streets::kCanadian},
    {.data_set = "AUS",
     .name = "Australia",
     .letters = "AUS",
     .dialling_code = "61",
     .order = "X1 L1 L2 C1 S1 B1 P1 P2 P3 P4 O1",
     .settings = "common.ini australian.ini aus.ini",
     .towns = "australian_towns.ini",
     .postcodes = "NNNN",
     .behind_zero = "289",
     .unit = "P41",
     .part = "P31",
     .plot = "P13",
     .provinces = "Region",
     .flat = "Unit",
     .small_words = " and of on the ",
     .postcodes_of = ListCountry::Postcodes::kStreets,
     .streets_join_places = true},
    {.data_set = "NZL",
     .name = "New Zealand",
     .letters = "NZL",
     .dialling_code = "64",
     .order = "X1 L1 L2 L3 L4 S1 S2 C1 B1 P1 P2 P3 O1",
     .settings = "common.ini newzealand.ini nzl.ini",
     .towns = "newzealand_towns.ini",
     .postcodes = "NNNN",
     .village = "L31",
     .house = "P21",
     .unit = "P32",
     .part = "P31",
     .street = "S21",
     .addition = "P12",
     .round = "S11",
     .regions = "Bay of Plenty,Canterbury,Hawke's Bay,Hawkes Bay,Manawatu,Marlborough,North Island,"
                "Otago,South Island,Southland,Taranaki,Waikato,Wairarapa,West Coast",
     .flat = "Flat",
     .small_words = " a and nga o of on te the ",
     .postcodes_of = ListCountry::Postcodes::kStreets},
    {.data_set = "IRL",
     .name = "Ireland",
     .letters = "IRL",
     .dialling_code = "353",
     .order = "X1 L1 L2 L3 L4 S1 S2 S3 B1 P1 P2 O1 C1",
     .settings = "common.ini irl.ini",
     .towns = "irish_towns.ini",
     .postcodes = "ANN A***,ANA A***",
     .village = "L31",
     .part = "P21",
     .provinces =
         "Co. Carlow\nCo. Cavan\nCo. Clare\nCo. Cork\nCo. Donegal\nCo. Dublin\nCo. Galway\nCo. "
         "Kerry\nCo. Kildare\nCo. Kilkenny\nCo. Laois\nCo. Leitrim\nCo. Limerick\nCo. "
         "Longford\nCo. Louth\nCo. Mayo\nCo. Meath\nCo. Monaghan\nCo. Offaly\nCo. Roscommon\nCo. "
         "Sligo\nCo. Tipperary\nCo. Waterford\nCo. Westmeath\nCo. Wexford\nCo. Wicklow",
     .towns_like_regions =
         "Carlow,Cavan,Cork,Donegal,Dublin,Galway,Kildare,Kilkenny,Leitrim,Limerick,"
         "Longford,Louth,Monaghan,Roscommon,Sligo,Tipperary,Waterford,Wexford,Wicklow",
     .regions = "Connacht,Leinster,Munster,Ulster",
     .flat = "Apartment",
     .small_words = " an and na of on the ",
     .postcodes_of = ListCountry::Postcodes::kAddresses,
     .has_plain_streets = true,
     .city = "Dublin"},
    {.data_set = "DEU",
     .name = "Deutschland",
     .letters = "DEU",
     .dialling_code = "49",
     .order = "X1 L2 C1 S1 B1 P1 P2 O1",
     .settings = "common.ini deu.ini",
     .towns = "german_towns.ini",
     .postcodes = "NNNNN",
     .postcode_letters = " D DE ",
     .county = "",
     .village = "L22",
     .house = "",
     .part = "P21",
     .regions = "Baden-W\xFCrttemberg,Bayern,Hessen,Mecklenburg-Vorpommern,Niedersachsen,"
                "Nordrhein-Westfalen,Rheinland-Pfalz,Saarland,Sachsen,Sachsen-Anhalt,"
                "Schleswig-Holstein,Th\xFCringen",
     .flat = "Whg",
     .small_words = " am an auf bei dem den der des die im in ob und vor von zu zum zur ",
     .streets = ListCountry::Streets::kWhole,
     .number_follows_street = true,
     .postcodes_of = ListCountry::Postcodes::kStreets,
     .language = 49},
    {.data_set = "NLD",
     .name = "Nederland",
     .letters = "NLD",
     .dialling_code = "31",
     .order = "X1 L2 S1 C1 B1 P1 O1",
     .settings = "common.ini nld.ini",
     .towns = "dutch_towns.ini",
     .postcodes = "NNNN AA",
     .postcode_letters = " NL ",
     .county = "",
     .village = "L22",
     .house = "",
     .unit = "",
     .regions =
         "Drenthe,Flevoland,Friesland,Frysl\xE2n,Gelderland,Limburg,Noord-Brabant,Noord-Holland,"
         "Overijssel,Zeeland,Zuid-Holland",
     .small_words = " a/d aan bij de den der en het in op te ten ter van voor ",
     .streets = ListCountry::Streets::kWhole,
     .number_follows_street = true,
     .floor_of_number = "Hoog"}};

}  // namespace

bool ListCountry::IsSmallWord(std::string_view word) const {
  return small_words.find(" " + kernel::Lower(word) + " ") != small_words.npos;
}

bool ListCountry::IsRemark(std::string_view text, std::string_view before) const {
  const auto has_capitals = [&](std::string_view names) {
    return std::ranges::none_of(kernel::Split(names, ' '), [&](std::string_view word) {
      const size_t first = kernel::SkipWhile(word, 0, [](char c) { return !kernel::IsAlnum(c); });
      const bool is_small = first < word.size() && kernel::ToUpper(word[first]) != word[first] &&
                            kernel::Lower(word) == word;  // unlike "l'Église"
      return is_small && !IsSmallWord(word);
    });
  };
  // But "NW" may be a direction.
  const auto has_loud_word = [](std::string_view names) {
    constexpr std::ptrdiff_t kFewestLetters = 3;
    return std::ranges::any_of(kernel::Split(names, ' '), [&](std::string_view word) {
      return std::ranges::count_if(word, kernel::IsAnyLetter) >= kFewestLetters &&
             kernel::Upper(word) == word;
    });
  };
  const bool is_loud = kernel::Upper(text) == text && has_loud_word(text);
  return has_capitals(before) && (!has_capitals(text) || (is_loud && !has_loud_word(before)));
}

std::string ListCountry::PostcodeOf(std::string_view text) const {
  std::string code, form;
  for (char c : text) {
    if (kernel::IsSpace(c) || kernel::IsAmong(c, ".'")) continue;
    if (kernel::ToUpper(c) == 'O' && kernel::HasDigit(code)) c = '0';  // none has an O there
    code += kernel::ToUpper(c);
    form += kernel::IsDigit(c) ? 'N' : kernel::IsLetter(c) ? 'A' : c;
    // "D-10115"
    code.back() = c == '-' ? ' ' : code.back();
    const bool has_letters = c == '-' && postcode_letters.find(" " + code) != postcode_letters.npos;
    code.back() = kernel::ToUpper(c);
    if (has_letters) {
      code.clear();
      form.clear();
    }
  }
  for (std::string_view whole : kernel::Split(postcodes, ',')) {
    const size_t blank = whole.find(' ');
    std::string plain(whole);
    std::erase(plain, ' ');
    const auto fits = [](char c, char wanted) { return c == wanted || wanted == '*'; };
    const bool has_hyphen = blank < code.size() && code[blank] == '-';  // "K7Z-4A1"
    if (has_hyphen) plain.insert(blank, "-");
    if (!std::ranges::equal(form, plain, fits)) continue;
    if (has_hyphen) code.erase(blank, 1);
    return blank == whole.npos ? code : code.insert(blank, " ");
  }
  return {};
}

bool ListCountry::BeginsPostcode(std::string_view text) const {
  std::string form;
  for (char c : text) {
    if (!kernel::IsSpace(c)) form += kernel::IsDigit(c) ? 'N' : kernel::IsLetter(c) ? 'A' : c;
  }
  const size_t fewest = kernel::HasLetter(text) ? 2 : 3;  // "W1", but "90 Mile Beach" is a place
  return form.size() >= fewest && kernel::HasDigit(text) &&
         std::ranges::any_of(kernel::Split(postcodes, ','), [&](std::string_view whole) {
           std::string plain(whole);
           std::erase(plain, ' ');
           return plain.size() > form.size() && plain.starts_with(form);
         });
}

std::string_view ListCountry::OtherWithPostcode(std::string_view text) const {
  if (IsHalfPostcode(text) || !PostcodeInColumn(text).empty()) return {};
  const std::string_view abroad = text.substr(0, text.find('-'));  // "CH-8001"
  if (!postcode_letters.empty() && abroad.size() < std::min<size_t>(text.size(), 4) &&
      !kernel::HasDigit(abroad)) {
    return abroad;
  }
  const auto* other = std::ranges::find_if(
      kCountries, [&](const ListCountry& each) { return !each.PostcodeOf(text).empty(); });
  if (other == std::end(kCountries)) return {};
  // Many countries have five digits.
  return kernel::HasLetter(text) ? other->name : "another country";
}

bool ListCountry::HasOtherDiallingCode(std::string_view phone) const {
  constexpr std::ptrdiff_t kFewestDigits = 7;
  const size_t code = phone.starts_with('+') ? 1 : phone.starts_with("00") ? 2 : phone.size();
  return phone.find_first_not_of("+0123456789 ()/-") == phone.npos &&
         std::ranges::count_if(phone, kernel::IsDigit) >= kFewestDigits &&
         kernel::CharAt(phone, code) > '0' && !phone.substr(code).starts_with(dialling_code);
}

bool ListCountry::IsOfAddress(std::string_view postcode) const {
  return postcodes_of == Postcodes::kAddresses && !PostcodeOf(postcode).empty();
}

std::string ListCountry::PostcodeInColumn(std::string_view text) const {
  std::string code = PostcodeOf(text);
  const bool may_lack_zero = behind_zero.find(text.substr(0, 1)) != behind_zero.npos;
  if (code.empty() && may_lack_zero) code = PostcodeOf(std::string("0").append(text));
  return code.empty() ? WithNoughts(text) : code;
}

// "N0H 2N0" for "NOH 2NO", and "OL1 4EY" for "0L1 4EY"
std::string ListCountry::WithNoughts(std::string_view text) const {
  std::string typed = kernel::Upper(text);
  std::erase(typed, ' ');
  const bool is_of_other = std::ranges::any_of(
      kCountries, [&](const ListCountry& each) { return !each.PostcodeOf(text).empty(); });
  if (!kernel::HasDigit(typed) || is_of_other) return {};
  for (std::string_view whole : kernel::Split(postcodes, ',')) {
    std::string form(whole), code = typed;
    std::erase(form, ' ');
    if (form.size() != code.size() || form.ends_with('*')) continue;  // Eircodes have no O
    for (size_t i = 0; i < code.size(); ++i) {
      if (form[i] == 'N' && code[i] == 'O') code[i] = '0';
      if (form[i] == 'A' && code[i] == '0') code[i] = 'O';
    }
    code = PostcodeOf(code);
    if (!code.empty()) return code;
  }
  return {};
}

std::string ListCountry::DistrictOf(std::string_view text) const {
  const size_t end = kernel::SkipWhile(text, 0, kernel::IsAnyLetter);
  const std::string_view word = text.substr(0, end);
  std::string_view number = kernel::Trim(text.substr(end));
  if (number.starts_with('0')) number.remove_prefix(1);
  const size_t digits = kernel::SkipWhile(number, 0, kernel::IsDigit);
  const bool is_number =  // also "6W"
      digits > 0 && digits < 3 && (digits == number.size() || number.substr(digits) == "W");
  constexpr int kMostDifferent = 20;  // "Dubln 3"
  const bool is_city = !word.empty() && (DifferenceOf(word, city) < kMostDifferent ||
                                         kernel::EqualNoCase(word, city.substr(0, 1)));
  return is_number && is_city ? std::string(city).append(" ").append(number) : std::string();
}

std::string ListCountry::CountyOf(const settings::Vocabulary& words, std::string_view text) const {
  if (!may_lack_county || text.empty()) return {};
  std::string plain(text);
  std::erase(plain, '.');  // "W. Yorks"
  const settings::WordRow* row = words.Find(settings::WordKind::kRegion, plain);
  if (row != nullptr) return row->forms.front();
  const bool is_whole =  // "Kirkmor Fifeshire" has a town
      text.find(' ') == text.npos || settings::WithoutCounty(text).size() < text.size();
  if (is_whole && settings::NamesCounty(words, text)) return std::string(text);
  std::string_view rest = plain;  // "North Yorks" and "S Glos"
  const settings::WordRow* direction =
      words.Find(settings::WordKind::kDirection, kernel::TakeWord(rest));
  const std::string full = direction == nullptr ? std::string() : CountyOf(words, rest);
  return full.empty() ? full : direction->forms.front() + " " + full;
}

Provinces::Provinces(std::string_view rows) {
  for (std::string_view row : kernel::Split(rows, '\n')) {
    if (row.starts_with('+')) row.remove_prefix(1);
    const std::vector<std::string_view> names = kernel::Split(row, ',');
    if (!row.empty()) provinces_.emplace_back(names.begin(), names.end());
  }
}

const std::vector<std::string>* Provinces::Find(std::string_view text) const {
  const std::string_view wanted = WithoutCounty(text);
  const std::string code = tokeniser::RegionCode(text);
  for (const std::vector<std::string>& names : provinces_) {
    const bool is_named = std::ranges::any_of(
        names, [&](const auto& name) { return kernel::EqualFold(WithoutCounty(name), wanted); });
    if (is_named || names.front() == code) return &names;
  }
  return nullptr;
}

const std::vector<std::string>* Provinces::FindAlsoShort(std::string_view text) const {
  if (const auto* found = Find(text)) return found;
  const std::string_view wanted = WithoutCounty(text);
  const auto is_meant = [&](const std::vector<std::string>& names) {
    return std::ranges::any_of(names, [&](const auto& name) {
      return tokeniser::ShortensRegion(wanted, WithoutCounty(name));
    });
  };
  const auto found = std::ranges::find_if(provinces_, is_meant);
  return found != provinces_.end() ? &*found : nullptr;
}

std::string Provinces::TakeFrom(std::string& text, bool may_be_all) const {
  std::string code;
  size_t end = text.size();  // of what stands before it: of "Kinsale Co. Cork" not "Kinsale Co."
  for (size_t start = text.size(); start > 0;) {
    start = kernel::WordStart(text, kernel::SkipBackWhile(text, start, kernel::IsSpace));
    const std::string_view last = std::string_view(text).substr(start);
    const bool is_short = last.ends_with('.');  // "Ont."
    const std::vector<std::string>* found = is_short ? FindAlsoShort(last) : Find(last);
    const bool is_spelt_out = WithoutCounty(last).size() < last.size();  // "Co. Cork" is no town
    if (found == nullptr || (start == 0 && !may_be_all && !is_spelt_out)) continue;
    code = found->front();
    end = start;
  }
  text.resize(end);
  kernel::TrimInPlace(text);
  return code;
}

const ListCountry* ListCountryOf(std::string_view data_set) {
  const auto* found = std::ranges::find_if(kCountries, [&](const ListCountry& country) {
    return kernel::EqualNoCase(country.data_set, data_set);
  });
  return found != std::end(kCountries) ? found : nullptr;
}

std::string ListCountries() {
  std::string text;
  for (const ListCountry& country : kCountries) {
    if (!text.empty()) text += ", ";
    text.append(country.data_set).append(" (");
    text.append(country.name).append(")");
  }
  return text;
}

}  // namespace lldbuild
