#include "tools/lldbuild/list/list_to_set.h"

#include <algorithm>
#include <array>
#include <span>
#include <unordered_map>
#include <utility>

#include "engine/indexes/house_numbers/house_numbers.h"
#include "kernel/text/scanning.h"
#include "kernel/text/text.h"
#include "tools/lldbuild/list/list_columns.h"
#include "tools/lldbuild/list/list_names.h"
#include "tools/lldbuild/list/listed_address.h"
#include "tools/lldbuild/list/misspellings.h"
#include "tools/lldbuild/list/note_doubts.h"
#include "tools/lldbuild/list/notes.h"
#include "tools/lldbuild/list/place_kind.h"
#include "tools/lldbuild/list/row_comparison.h"
#include "tools/lldbuild/list/spellings.h"
#include "tools/lldbuild/list/word_ends.h"

namespace lldbuild {

namespace {

constexpr size_t kLongestLine = 1023;  // as a data set's texts

// An element of a line, of one or more parts. Signs that mean something there are doubled, and a
// part within the name is a blank when it is empty.
std::string AsElement(std::string_view code, const std::vector<std::string>& parts) {
  std::string text;
  for (const std::string& part : parts) {
    if (&part != parts.data()) text += part.empty() ? "^ " : "^";
    for (char c : part) text.append(kernel::IsAmong(c, "\\/^;{}=") ? 2 : 1, c);
  }
  return kernel::HasAlnum(text) ? "; " + std::string(code) + ":" + text : std::string();
}

// Dutch numbers have their additions apart: "12 hs", "12a" and "12-3" are 12 with hs, A and 3.
std::string NumberElement(const std::string& number, const CountryWords& words) {
  const ListCountry& country = words.Country();
  const size_t end = kernel::SkipWhile(number, 0, kernel::IsDigit);
  const bool has_letter_apart = !country.addition.empty() && end > 0 && end + 1 == number.size();
  if (has_letter_apart) {
    return AsElement("P11", {number.substr(0, end)}) +
           AsElement(country.addition, {number.substr(end)});
  }
  if (!country.unit.empty()) return AsElement("P11", {number});
  std::string addition = number.substr(
      kernel::SkipWhile(number, end, [](char c) { return kernel::IsAmong(c, " -/,"); }));
  if (addition.empty()) return AsElement("P11", {number});
  const std::string_view in_data =
      house_numbers::AdditionInFull(words.Habits(), addition);  // 2 for II
  const bool begins_with_letter = addition.size() == 1 || addition.find('-') == 1;
  if (!in_data.empty()) addition = in_data;
  if (begins_with_letter) addition = kernel::Upper(addition);
  return AsElement("P11", {number.substr(0, end), addition});
}

// Empty without a house, box or firm, unless the postcode tells which house it is. What the data
// have no place for is noted in the address.
std::string SetLineOf(ListedAddress& address, const CountryWords& words) {
  const ListCountry& country = words.Country();
  const auto element = [&](std::string_view code, const std::string& text) {
    if (!code.empty()) return AsElement(code, {text});
    if (!text.empty()) address.Lose(text, "the data have no place for it");
    return std::string();
  };
  const std::string unit =
      address.unit.empty() ? "" : AsElement(country.unit, {address.unit_type, address.unit});
  const std::string house =
      AsElement(address.box_element, {address.box}) + NumberElement(address.number, words) +
      element(country.house, address.house) + AsElement(country.plot, {address.plot}) + unit +
      element(country.part, address.part) + AsElement("O11", {address.firm});
  // Where houses have numbers alone, few names are one: "Herrnmühle", but not "Selbstabholer".
  // Elsewhere "Flat above Boots, High Street" has none either.
  const bool has_house =
      address.part.empty() || !address.number.empty() || words.NamesHouse(address.part) ||
      (!country.house.empty() &&
       !(address.house + address.plot + address.unit + address.box + address.firm).empty());
  const bool is_told = country.IsOfAddress(address.postcode) && !address.HasLostNumber();
  if ((house.empty() || !has_house) && !is_told) return {};

  std::string line("X11:");
  line.append(country.name);
  line += AsElement("X12", {std::string(country.letters)});
  if (const auto* names = words.AllProvinces().Find(address.county)) {
    for (size_t i = 0; i < names->size(); ++i) {
      line += AsElement("L1" + std::to_string(i + 1), {(*names)[i]});
    }
  } else {
    line += element(country.county, address.county);
  }
  const std::vector<std::string> street = country.has_plain_streets
                                              ? std::vector{address.street}
                                              : words.Streets().Parts(address.street);
  return line + AsElement(country.town, {address.town}) +
         element(country.village, address.locality) + AsElement(country.round, {address.round}) +
         AsElement(country.street, street) + AsElement("C11", {address.postcode}) + house;
}

// What a remark tells, in the order in which people should look at them.
enum class Concern : uint8_t { kLoss, kGuess, kChange };

class ListConverter {
 public:
  ListConverter(const std::string& name, const CountryWords& words)
      : name_(name), country_(words.Country()), words_(words) {
    for (Kind& kind : kinds_) kind.spellings = Spellings(country_.language);
  }

  std::string Convert(std::string_view list) {
    ReadRows(list);
    for (AddressRow& row : rows_) Unify(row);
    MendNames(rows_, words_);
    DoubtOtherNumbers(rows_, country_);
    ShareTowns(rows_, country_);
    for (const SharedCounty& county : ShareCounties(rows_, country_)) RemarkOn(county);
    SharePostcodes(rows_, country_);
    std::string text;
    for (AddressRow& row : rows_) AddLine(row, text);
    return text;
  }

  ListReport Report() {
    ListReport report;
    report.summary = kernel::Format(
        "%s: %zu rows, %zu addresses; %zu rows were changed, %zu left out", name_.c_str(),
        rows_.size(), lines_.size(), changed_, rows_.size() - lines_.size());
    const size_t doubtful = RemarksOn(Concern::kLoss).size() + RemarksOn(Concern::kGuess).size();
    if (doubtful > 0) {
      report.summary += kernel::Format("\nPlease look at the remarks at the top: %zu", doubtful);
    }
    if (!unused_.empty())
      report.summary += "\nColumns without use: " + kernel::ToUtf8(kernel::Join(unused_, ", "));
    for (auto& remarks : remarks_) {
      std::ranges::move(remarks, std::back_inserter(report.remarks));
    }
    return report;
  }

 private:
  // The names that rows may write differently.
  struct Kind {
    std::string ListedAddress::*name;
    Spellings spellings = Spellings();
  };

  void ReadRows(std::string_view list);
  void TakeNotedNumber(ListedAddress& address) const;
  void KeepPlaces(ListedAddress& address) const;
  void Confirm(const ListNames& names, ListedAddress& address) const;
  bool MayBeForeign(std::string_view code, const std::string& town) const;
  void Unify(AddressRow& row);
  void RemarkOn(const SharedCounty& county);
  static std::string WhatIsMissing(const ListedAddress& address);
  void AddLine(AddressRow& row, std::string& text);

  std::vector<std::string>& RemarksOn(Concern concern) {
    return remarks_[static_cast<size_t>(concern)];
  }
  void Remark(Concern concern, uint32_t line, const std::string& text) {
    const std::string place = name_ + ":" + std::to_string(line);
    RemarksOn(concern).push_back(InputError(place, text).what());
  }
  // "BMW AG" and "2. OG" are written so, unless the whole row is in capitals; "RR 2" and "SH 3"
  // always.
  bool MayKeepCapitals(const Kind& kind, const ListedAddress& address) const {
    std::string_view name = address.*kind.name;
    const std::string_view first = kernel::TakeWord(name);
    const bool is_numbered =
        words_.Has(settings::WordKind::kRoute, first) ||
        (HasNoVowel(first) && words_.Has(settings::WordKind::kNumberedRoad, first));
    if (is_numbered) return true;
    const bool may_be_short =
        kind.name == &ListedAddress::firm || kind.name == &ListedAddress::part;
    return HasOwnCapitals(address.*kind.name) ||
           (may_be_short && HasOwnCapitals(address.street + " " + address.town));
  }
  // Where a name is written alike: a street's only in its town.
  static std::string_view PlaceOf(const Kind& kind, const ListedAddress& address) {
    return kind.name == &ListedAddress::street ? std::string_view(address.town) : "";
  }
  // The name with capitals, and a street's type, as lists should have them.
  std::string InFull(const Kind& kind, const ListedAddress& address) const {
    const std::string& name = address.*kind.name;
    // Provinces go by their codes.
    if (kind.name == &ListedAddress::county && !country_.provinces.empty()) return name;
    std::string full = MayKeepCapitals(kind, address) ? name : WithCapitals(name, country_);
    if (kind.name == &ListedAddress::firm || kind.name == &ListedAddress::part) return full;
    full = words_.WithWholeWords(
        full, kind.name == &ListedAddress::town || kind.name == &ListedAddress::locality);
    const StreetNames& streets = words_.Streets();
    return kind.name == &ListedAddress::street || streets.IsEstate(full) ? streets.InFull(full)
                                                                         : full;
  }

  const std::string& name_;  // of the list
  const ListCountry& country_;
  const CountryWords& words_;
  std::vector<AddressRow> rows_;
  std::vector<std::string> unused_;  // columns
  std::array<Kind, 7> kinds_ = {{{&ListedAddress::town},
                                 {&ListedAddress::county},
                                 {&ListedAddress::locality},
                                 {&ListedAddress::street},
                                 {&ListedAddress::house},
                                 {&ListedAddress::part},
                                 {&ListedAddress::firm}}};
  std::unordered_map<std::string, uint32_t> lines_;  // of the set, with the row that gave each
  size_t changed_ = 0;
  size_t zeros_ = 0;                                 // postcodes that begin with one, or should
  size_t written_zeros_ = 0;                         // those that do so as they are written
  std::array<std::vector<std::string>, 3> remarks_;  // by Concern
};

// "HOPTON | Street | Town": people have some of the names above each round again.
bool RepeatsNames(const ListRow& row, const ListRow& names) {
  constexpr int kFewest = 2;
  int repeated = 0;
  for (size_t column = 0; column < row.cells.size(); ++column) {
    repeated += !row.cells[column].empty() && row.cells[column] == names.Cell(column) ? 1 : 0;
  }
  return repeated >= kFewest;
}

void ListConverter::ReadRows(std::string_view list) {
  std::vector<ListRow> rows = ReadListRows(list);
  if (rows.empty()) throw InputError(name_, "the list is empty");
  const ListColumns columns(rows, words_);
  columns.PutBackFields(rows);
  unused_ = columns.Unused();
  rows_.reserve(rows.size());
  const size_t first = columns.FirstRow();
  ListNames names;
  std::vector<const ListRow*> read;  // for each of the addresses
  for (const ListRow& row : std::span(rows).subspan(first)) {
    // Programs repeat the names of the columns on each page.
    if (first > 0 && row.cells == rows[first - 1].cells) continue;
    AddressRow& added = rows_.emplace_back();
    added.line = row.line;
    columns.Read(row, ListNames(), added.address);
    names.Learn(added.address);
    for (const std::string& text : row.simplified) {
      added.changes.push_back("letters that no data set can hold to " + text);
    }
    read.push_back(&row);
  }
  for (size_t i = 0; i < rows_.size(); ++i) {
    rows_[i].address = ListedAddress();
    columns.Read(*read[i], names, rows_[i].address);
    if (read[i]->has_slipped) {
      rows_[i].address.guesses.emplace_back("fields beside their columns to the right ones");
    }
    if (first > 0 && RepeatsNames(*read[i], rows[first - 1])) {
      rows_[i].address.doubt = "it repeats the names of the columns";
    }
    names.SortBehindStreet(words_, rows_[i].address);
    TakeNotedNumber(rows_[i].address);
    Confirm(names, rows_[i].address);
    KeepPlaces(rows_[i].address);
    // What lies abroad tells nothing of its neighbours here.
    if (!rows_[i].address.country.empty()) rows_[i].address.postcode.clear();
    const std::string& code = rows_[i].address.postcode;
    if (country_.PostcodeInColumn(code).starts_with('0')) ++zeros_;
    if (code.starts_with('0')) ++written_zeros_;
  }
  for (const AddressRow& row : rows_) {
    for (Kind& kind : kinds_) {
      if (!MayKeepCapitals(kind, row.address)) continue;
      kind.spellings.Note(InFull(kind, row.address), PlaceOf(kind, row.address));
    }
  }
}

// "Mill Road | no. 57, letterbox at the back"
void ListConverter::TakeNotedNumber(ListedAddress& address) const {
  const std::string house = address.number + address.house + address.plot + address.unit +
                            address.part + address.box + address.firm;
  // A German "NR 6" may be anything.
  if (address.street.empty() || !house.empty() || country_.number_follows_street) return;
  for (std::string_view note : address.remarks) {
    if (!words_.Has(settings::WordKind::kNumber, kernel::TakeWord(note))) continue;
    const std::string_view word = kernel::TakeWord(note);
    const size_t digits = kernel::SkipWhile(word, 0, kernel::IsDigit);
    const bool is_all = digits == word.size() ? note.empty() : digits + 1 == word.size();
    if (digits == 0 || !is_all) continue;
    address.number = word.substr(0, digits);
    address.guesses.push_back("no number to " + address.number + ", as a note has it");
  }
}

// What stands where villages do is one if it may be called so.
void ListConverter::KeepPlaces(ListedAddress& address) const {
  const auto is_beside = [this](std::string_view name) {  // "by Wexcombe"
    const std::string_view first = FirstWord(name);
    return country_.IsSmallWord(first) && kernel::Lower(first) == first && HasOwnCapitals(name);
  };
  const bool lies_by =  // "Mill Cottages | No 2 | by Ashby", but "9 des Pins" and "9 y Ddol"
      kernel::EqualNoCase(FirstWord(address.street), "by");
  const bool is_name =  // "the Lodge"
      (!address.number.empty() && !lies_by) || words_.Streets().HasType(address.street) ||
      words_.Has(settings::WordKind::kArticle, FirstWord(address.street));
  if (is_beside(address.street) && !is_name) {
    address.LoseNote(std::exchange(address.street, {}));
    if (!address.number.empty()) address.doubt = "nothing tells its street";
  }
  const std::string names = std::exchange(address.locality, {});
  for (const std::string_view each : kernel::Split(names, ',')) {
    const std::string_view name = kernel::Trim(each);
    if (SaysNothing(name, words_)) continue;
    if (is_beside(name) || HasOddCapitals(name)) {
      address.LoseNote(name);
    } else if (KindOfPlace(name, words_) != PlaceKind::kPlace) {
      address.Lose(name, "it names no place");
    } else {
      AppendPart(address.locality, name);
    }
  }
}

// A row with a note may mean something else than it was taken for. Then the name of its house or
// street must tell that it is one, or other rows, unless the house has a number.
void ListConverter::Confirm(const ListNames& names, ListedAddress& address) const {
  const std::string &street = address.street, &house = address.house, &unknown = address.unknown;
  // "flat up steps" and "upstairs", but "wexcombe" is one if all rows have a town or most are
  // written so.
  const bool may_be_note = address.town.find(' ') != address.town.npos ||
                           (names.RowsOfTown("", "") > 0 && !names.HasSmallTowns());
  const bool has_small_word = kernel::AnyWord(address.town, [this](std::string_view word) {
    constexpr std::ptrdiff_t kFewestLetters = 3;  // "Buch a. Buchrain", "Limburg a.d. Lahn"
    return std::ranges::count_if(word, kernel::IsAnyLetter) >= kFewestLetters &&
           kernel::Lower(word) == word && !country_.IsSmallWord(word);
  });
  const bool is_small = kernel::Lower(address.town) == address.town;
  constexpr int kManyRows = 5;  // more than have the same note
  const std::string others = street + house + address.locality;
  const bool is_no_town = may_be_note && HasOwnCapitals(others) && (is_small || has_small_word) &&
                          names.RowsOfTown(address.town, "") < (is_small ? kManyRows : 2) &&
                          words_.Towns().Find(address.town) == nullptr;
  if (is_no_town) address.LoseNote(std::exchange(address.town, {}));
  constexpr std::ptrdiff_t kFewLetters = 3;
  const bool is_short =  // "14 Mill Road | TA", and "T.A."
      !names.HasTownsInCapitals() && kernel::Upper(address.town) == address.town &&
      HasOwnCapitals(others) && kernel::HasLetter(address.town) &&
      std::ranges::count_if(address.town, kernel::IsAnyLetter) <= kFewLetters;
  if (is_short) address.short_town = address.town;
  // Name and address may have changed places, but many rows have the same round.
  if (address.number.empty() && names.RowsElsewhere(address.elsewhere) == 1) {
    address.doubt = address.elsewhere + " may be meant";
  }
  for (const ListedAddress::Loss& loss : address.losses) {
    const bool lies_there = address.postcode.empty() && names.RowsOfTown(loss.text, "") > 1 &&
                            !kernel::EqualNoCase(loss.text, address.town);
    // "Norwood 7250" of another town's column
    const std::string town(WithoutLastWord(loss.text));
    const std::string code = country_.PostcodeInColumn(kernel::LastWord(loss.text));
    const bool has_other_town = !code.empty() && words_.Towns().Find(town, code) != nullptr &&
                                !kernel::EqualNoCase(town, address.town);
    if (lies_there || has_other_town) address.doubt = "it may lie in " + loss.text;
  }
  for (const std::string& remark : address.remarks) {  // "Ashby | 14 Mill Road | Ann Orr"
    const bool may_be_town = !remark.empty() && names.RowsOfTown(address.town, "") < 2 &&
                             names.RowsOfTown(remark, "") > 1;
    if (may_be_town) address.doubt = remark + " may be its town";
  }
  if (unknown == address.street_end && HasOwnCapitals(unknown)) {
    address.doubt = "nothing tells whether " + unknown + " belongs to its street";
  }
  // "5 Main Street, Dromahair | Leitrim", where nobody else has a Dromahair
  const bool may_be_county = HasOwnCapitals(unknown) && !words_.RegionOf(address.town).empty() &&
                             KindOfPlace(unknown, words_) == PlaceKind::kPlace;
  if (may_be_county) address.doubt = address.town + " may be the county";
  const bool is_no_street =  // "new estate off Mill Road"
      address.number.empty() && kernel::Lower(street) == street && HasOwnCapitals(address.town);
  if (is_no_street && !street.empty()) {
    address.doubt = "nothing tells that " + street + " is a street";
  }
  if (address.losses.empty() || house.empty() || kernel::HasDigit(house + address.number)) return;
  const std::string_view village =
      std::string_view(address.locality).substr(0, address.locality.find(','));
  const bool is_street = words_.Streets().HasType(street) ||
                         (street.empty() && names.RowsOfPlace(village) > 1) ||
                         names.RowsBehindStreet(street) > 1;
  if (!is_street && !country_.IsOfAddress(address.postcode) && !address.names_building) {
    address.doubt = "nothing tells that " + house + " is a house";
  }
}

// A spreadsheet that takes "01067" for a number does so in all rows, and "6020" alone is Innsbruck.
// Nobody here parts five digits, "358 01".
bool ListConverter::MayBeForeign(std::string_view code, const std::string& town) const {
  constexpr size_t kDigits = 5, kFewestRows = 20;
  const std::string whole = country_.PostcodeInColumn(code);
  if (!whole.empty() && words_.Towns().Find(town, whole) != nullptr) return false;
  constexpr size_t kLongest = 7;
  const size_t sign = code.find_first_of("- ");  // "69-100"
  const bool is_parted = whole.empty() && sign != code.npos && code.size() <= kLongest &&
                         !kernel::HasLetter(code) && kernel::HasDigit(code.substr(0, sign)) &&
                         kernel::HasDigit(code.substr(sign)) &&
                         country_.postcodes.find('A') == std::string_view::npos;
  if (is_parted) return true;
  if (whole.size() != kDigits || !kernel::IsDigit(code[0]) || code == whole) return false;
  const bool has_few = rows_.size() >= kFewestRows && kFewestRows * zeros_ < rows_.size();
  const bool keeps_zeros = 2 * written_zeros_ > zeros_;  // unlike such a spreadsheet
  return code.size() > kDigits || has_few || keeps_zeros;
}

void ListConverter::Unify(AddressRow& row) {
  const auto change = [&](std::string& text, const std::string& better) {
    if (text == better) return;
    row.changes.push_back(text + " to " + better);
    text = better;
  };
  ListedAddress& address = row.address;
  for (const Kind& kind : kinds_) {
    change(address.*kind.name, kind.spellings.Best(InFull(kind, address), PlaceOf(kind, address)));
  }
  address.number = country_.number_follows_street ? kernel::Lower(address.number)
                                                  : kernel::Upper(address.number);
  address.unit = kernel::Upper(address.unit);
  const std::string code = country_.PostcodeInColumn(address.postcode);
  if (code.empty() && !address.told_country.empty()) address.country = address.told_country;
  if (address.postcode.empty()) return;
  if (MayBeForeign(address.postcode, address.town)) {
    address.doubt = address.postcode + " may be a postcode of another country";
  } else if (code.empty()) {
    address.Lose(address.postcode, "it is no postcode");
    if (country_.BeginsPostcode(address.postcode)) address.district = address.postcode;
    address.postcode.clear();
  } else {
    change(address.postcode, code);
  }
}

// One remark for each town, or they would hide the others.
void ListConverter::RemarkOn(const SharedCounty& shared) {
  constexpr size_t kMostLines = 10;
  const std::vector<uint32_t>& lines = shared.lines;
  std::string text =
      "changed " + shared.town + " to " + shared.town + ", " + shared.county + ", as in other rows";
  for (size_t i = 1; i < std::min(lines.size(), kMostLines); ++i) {
    text += (i == 1 ? "; also in line " : ", ") + std::to_string(lines[i]);
  }
  if (lines.size() > kMostLines) {
    text += " and " + std::to_string(lines.size() - kMostLines) + " others";
  }
  Remark(Concern::kChange, lines.front(), text);
}

// Why an address has no line in the set.
std::string ListConverter::WhatIsMissing(const ListedAddress& address) {
  std::string text = "it has neither a house nor a firm";
  if (address.owner.empty()) return text;
  return text + "; " + address.owner + " stands in a column without use";
}

void ListConverter::AddLine(AddressRow& row, std::string& text) {
  const std::string line = SetLineOf(row.address, words_);
  ListedAddress& address = row.address;
  DoubtNotes(words_, address);
  std::vector<std::string> all;
  for (const auto& [lost, why] : address.losses) all.push_back(lost + " to nothing, as " + why);
  const bool has_place =  // "14 High Street, AB1 2CD"
      kernel::HasAlnum(address.town) ||
      (country_.IsSurelyOwn(address.postcode) && !country_.number_follows_street &&
       !address.number.empty() && words_.Streets().HasType(address.street));
  const bool is_short =  // unless other rows have told, as by "Ely" for "ELY"
      !address.short_town.empty() && address.town.size() <= address.short_town.size() &&
      !kinds_.front().spellings.Has(address.town, "");
  std::string reason = !address.country.empty() ? "it lies in " + address.country
                       : !has_place             ? "it has no town"
                       : HasNoVowel(address.town) || is_short
                           ? "nothing tells what " + address.town + " is short for"
                       : line.empty()               ? WhatIsMissing(address)
                       : line.size() > kLongestLine ? "it is too long"
                                                    : address.doubt;
  const bool is_lost = !reason.empty() || !address.losses.empty();
  if (reason.empty()) {
    const auto [known, is_new] = lines_.try_emplace(line, row.line);
    if (!is_new) reason = "line " + std::to_string(known->second) + " has the same address";
  }
  if (!reason.empty()) {
    all.insert(all.begin(), "left out, as " + reason);
    return Remark(is_lost ? Concern::kLoss : Concern::kChange, row.line, kernel::Join(all, "; "));
  }
  text += kernel::ToUtf8(line) + "\n";
  const Concern concern = !address.losses.empty()    ? Concern::kLoss
                          : !address.guesses.empty() ? Concern::kGuess
                                                     : Concern::kChange;
  std::ranges::move(address.guesses, std::back_inserter(all));
  std::ranges::move(row.changes, std::back_inserter(all));
  if (all.empty()) return;
  ++changed_;
  Remark(concern, row.line, "changed " + kernel::Join(all, "; "));
}

}  // namespace

std::string AddressesOfList(std::string_view list, const std::string& name,
                            const CountryWords& words, ListReport& report) {
  ListConverter converter(name, words);
  std::string addresses = converter.Convert(list);
  report = converter.Report();
  return addresses;
}

}  // namespace lldbuild
