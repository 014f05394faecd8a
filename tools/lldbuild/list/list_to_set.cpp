#include "tools/lldbuild/list/list_to_set.h"

#include <algorithm>
#include <array>
#include <fstream>
#include <map>
#include <optional>
#include <span>
#include <sstream>
#include <unordered_map>

#include "engine/indexes/house_numbers/house_numbers.h"
#include "kernel/date.h"
#include "kernel/error.h"
#include "kernel/text/scanning.h"
#include "kernel/text/text.h"
#include "tools/lldbuild/input/settings_text.h"
#include "tools/lldbuild/list/listed_address.h"

namespace lldbuild {

namespace {

constexpr std::string_view kMark = "# Made of a list by lldbuild --list, which replaces this file.";

using Postcodes = ListCountry::Postcodes;

constexpr size_t kLongestLine = 1023;  // as a data set's texts

// "High Street" for "HIGH STREET". Small words within a name stay small: "Ashby-on-Wold".
std::string WithCapitals(std::string_view text, std::string_view small_words) {
  std::string name = kernel::Lower(text);
  for (size_t start = 0, end; start < name.size(); start = end + 1) {
    end = kernel::SkipWhile(name, start, [](char c) { return !kernel::IsSpace(c) && c != '-'; });
    const std::string word = name.substr(start, end - start);
    if (word.empty() || (start > 0 && small_words.find(" " + word + " ") != small_words.npos)) {
      continue;
    }
    name[start] = kernel::ToUpper(name[start]);
    // O'Connell, but St John's
    if (end - start > 3 && name[start + 1] == '\'')
      name[start + 2] = kernel::ToUpper(name[start + 2]);
  }
  return name;
}

// The letters or the digit by which a country's postcodes begin in one part of it.
std::string_view AreaOf(std::string_view postcode) {
  const size_t letters = kernel::SkipWhile(postcode, 0, kernel::IsLetter);
  return postcode.substr(0, std::max<size_t>(letters, 1));
}

bool HasHouse(const ListedAddress& address) {
  return !address.house.empty() || !address.number.empty();
}

bool HasOwnCapitals(const std::string& name) {
  return kernel::Upper(name) != name && kernel::Lower(name) != name;
}

// How the rows write the names of one kind.
class Spellings {
 public:
  Spellings(uint16_t language = 0) : language_(language) {}

  void Note(const std::string& name) { ++counts_[LettersIn(name)][name]; }
  // As most rows have it.
  const std::string& Best(const std::string& name) const {
    const auto found = counts_.find(LettersIn(name));
    if (found == counts_.end()) return name;
    return std::ranges::max_element(found->second, {}, [](const auto& row) { return row.second; })
        ->first;
  }

 private:
  // Capitals, accents and signs do not count: "Weißbach" is "WEISSBACH". A saint may be short.
  std::string LettersIn(std::string_view name) const {
    constexpr uint32_t kUpperCase = 2;
    constexpr std::pair<std::string_view, std::string_view> kSaints[] = {
        {"SAINT", "ST"}, {"SAINTE", "STE"}, {"SANKT", "ST"}, {"SINT", "ST"}};
    const std::string folded = kernel::Fold(kUpperCase, language_, name);
    std::string letters;
    for (size_t start = 0, end; start < folded.size(); start = end + 1) {
      end = kernel::SkipWhile(folded, start, kernel::IsAlnum);
      const std::string_view word = std::string_view(folded).substr(start, end - start);
      const auto* saint =
          std::ranges::find(kSaints, word, [](const auto& row) { return row.first; });
      letters.append(saint != std::end(kSaints) ? saint->second : word);
    }
    return letters;
  }

  uint16_t language_;
  std::unordered_map<std::string, std::map<std::string, int>> counts_;
};

// An element of a line, of one or more parts. Signs that mean something there are doubled, and a
// part within the name is a blank when it is empty.
std::string AsElement(std::string_view code, const std::vector<std::string>& parts) {
  std::string text;
  for (const std::string& part : parts) {
    if (&part != parts.data()) text += part.empty() ? "^ " : "^";
    for (char c : part) text.append(kernel::IsAmong(c, "\\/^;{}") ? 2 : 1, c);
  }
  return text.empty() ? text : "; " + std::string(code) + ":" + text;
}

// What a remark tells, in the order in which people should look at them.
enum class Concern : uint8_t { kLoss, kGuess, kChange };

class ListConverter {
 public:
  ListConverter(const std::filesystem::path& list, const std::filesystem::path& set,
                const ListCountry& country)
      : list_(list), set_(set), country_(country) {
    for (Kind& kind : kinds_) kind.spellings = Spellings(country.language);
  }

  ListReport Convert() {
    ReadRows();
    for (Row& row : rows_) Unify(row);
    ShareCounties();
    ShareCodes();
    if (country_.postcodes_of != Postcodes::kAddresses) TakeNeighboursCodes();
    std::string text = Head();
    for (Row& row : rows_) AddLine(row, text);
    Write(text);

    ListReport report;
    report.summary = kernel::Format(
        "%s: %zu rows, %zu addresses; %zu rows were changed, %zu left out", list_.c_str(),
        rows_.size(), lines_.size(), changed_, rows_.size() - lines_.size());
    const size_t doubtful = RemarksOn(Concern::kLoss).size() + RemarksOn(Concern::kGuess).size();
    if (doubtful > 0) {
      report.summary += kernel::Format("\nPlease look at the first %zu remarks", doubtful);
    }
    if (!unused_.empty())
      report.summary += "\nColumns without use: " + kernel::ToUtf8(kernel::Join(unused_, ", "));
    for (auto& remarks : remarks_) {
      std::ranges::move(remarks, std::back_inserter(report.remarks));
    }
    return report;
  }

 private:
  struct Row {
    uint32_t line;
    ListedAddress address;
    std::vector<std::string> changes;  // that are sure, unlike the guesses of the address
  };
  // The names that rows may write differently.
  struct Kind {
    std::string ListedAddress::*name;
    Spellings spellings = {};
  };

  void ReadRows();
  void Unify(Row& row);
  void ShareCounties();
  void ShareCodes();
  void TakeNeighboursCodes();
  std::string NumberElement(const std::string& number) const;
  std::string LineOf(Row& row) const;
  void AddLine(Row& row, std::string& text);
  std::string Head() const;
  void Write(const std::string& text) const;

  std::vector<std::string>& RemarksOn(Concern concern) {
    return remarks_[static_cast<size_t>(concern)];
  }
  void Remark(Concern concern, uint32_t line, const std::string& text) {
    const std::string place = list_.string() + ":" + std::to_string(line);
    RemarksOn(concern).push_back(InputError(place, text).what());
  }
  // "BMW AG" and "2. OG" are written so, unless the whole row is in capitals; "RR 2" always.
  bool MayKeepCapitals(const Kind& kind, const ListedAddress& address) const {
    std::string_view name = address.*kind.name;
    if (words_->Has(settings::WordKind::kRoute, kernel::TakeWord(name))) return true;
    const bool may_be_short =
        kind.name == &ListedAddress::firm || kind.name == &ListedAddress::part;
    return HasOwnCapitals(address.*kind.name) ||
           (may_be_short && HasOwnCapitals(address.street.empty() ? address.town : address.street));
  }
  // The name with capitals, and a street's type, as lists should have them.
  std::string InFull(const Kind& kind, const ListedAddress& address) const {
    const std::string& name = address.*kind.name;
    // Provinces go by their codes.
    if (kind.name == &ListedAddress::county && !country_.provinces.empty()) return name;
    const std::string full =
        MayKeepCapitals(kind, address) ? name : WithCapitals(name, country_.small_words);
    return kind.name == &ListedAddress::street ? words_->Streets().InFull(full) : full;
  }

  const std::filesystem::path &list_, &set_;
  const ListCountry& country_;
  std::optional<CountryWords> words_;
  std::vector<Row> rows_;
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
  std::array<std::vector<std::string>, 3> remarks_;  // by Concern
};

void ListConverter::ReadRows() {
  if (!std::filesystem::exists(set_.parent_path() / "settings")) {
    throw InputError(set_.string(), "expected beside it the folder share/zel/examples/settings");
  }
  std::istringstream nothing;
  InputFile input(nothing, set_.string());
  SettingsText settings;
  for (std::string_view file : kernel::Split(country_.settings, ' ')) {
    settings.ReadFile(input, set_.parent_path(), std::string("settings/").append(file));
  }
  words_.emplace(country_, settings);

  std::ifstream stream(list_, std::ios::binary);
  std::ostringstream content;
  if (!stream || !(content << stream.rdbuf()))
    throw InputError(list_.string(), KXErrorText(kReadFailed));
  const std::vector<ListRow> rows = ReadListRows(content.str());
  if (rows.empty()) throw InputError(list_.string(), "the list is empty");
  const ListColumns columns(rows[0], country_);
  unused_ = columns.Unused();
  rows_.reserve(rows.size());
  for (const ListRow& row : std::span(rows).subspan(columns.HasNames() ? 1 : 0)) {
    Row& added = rows_.emplace_back(Row{row.line, columns.Read(row, *words_), {}});
    for (const std::string& text : row.simplified) {
      added.changes.push_back("letters that no data set can hold to " + text);
    }
    const ListedAddress& address = added.address;
    for (Kind& kind : kinds_) {
      if (MayKeepCapitals(kind, address)) kind.spellings.Note(InFull(kind, address));
    }
  }
}

void ListConverter::Unify(Row& row) {
  const auto change = [&](std::string& text, const std::string& better) {
    if (text == better) return;
    row.changes.push_back(text + " to " + better);
    text = better;
  };
  ListedAddress& address = row.address;
  for (const Kind& kind : kinds_) {
    change(address.*kind.name, kind.spellings.Best(InFull(kind, address)));
  }
  address.number = country_.number_follows_street ? kernel::Lower(address.number)
                                                  : kernel::Upper(address.number);
  address.unit = kernel::Upper(address.unit);
  if (address.postcode.empty()) return;
  const std::string code = country_.PostcodeInColumn(address.postcode);
  if (code.empty()) {
    address.Lose(address.postcode, "it is no postcode");
    address.postcode.clear();
  } else {
    change(address.postcode, code);
  }
}

// With the county in some rows only, a town would be two, each with a part of its streets. Its
// namesakes elsewhere are told by their postcodes.
void ListConverter::ShareCounties() {
  std::unordered_map<std::string, std::string> areas;  // by town; kSeveral for namesakes
  const std::string kSeveral = "several";
  for (const Row& row : rows_) {
    const std::string_view area = AreaOf(row.address.postcode);
    if (area.empty()) continue;
    const auto [known, is_new] = areas.try_emplace(row.address.town, area);
    if (known->second != area) known->second = kSeveral;
  }
  // Empty for a row that may lie in any of several towns.
  const auto town_of = [&](const ListedAddress& address) {
    const auto known = areas.find(address.town);
    if (known == areas.end() || known->second != kSeveral) return address.town;
    const std::string_view area = AreaOf(address.postcode);
    return area.empty() ? std::string() : address.town + "|" + std::string(area);
  };

  struct County {
    std::string name;                   // empty when there are several
    std::vector<uint32_t> takers = {};  // the lines of the rows that lack it
  };
  std::map<std::string, County> counties;  // by town
  for (const Row& row : rows_) {
    const std::string& county = row.address.county;
    if (county.empty()) continue;
    const auto [known, is_new] = counties.try_emplace(town_of(row.address), County{county});
    if (known->second.name != county) known->second.name.clear();
  }
  if (counties.empty()) return;
  for (Row& row : rows_) {
    const std::string town = row.address.county.empty() ? town_of(row.address) : std::string();
    const auto known = counties.find(town);
    if (town.empty() || known == counties.end() || known->second.name.empty()) continue;
    row.address.county = known->second.name;
    known->second.takers.push_back(row.line);
  }
  // One remark for each town, or they would hide the others.
  constexpr size_t kMostLines = 10;
  for (const auto& [town, county] : counties) {
    if (county.takers.empty()) continue;
    const std::string name = town.substr(0, town.find('|'));
    std::string text =
        "changed " + name + " to " + name + ", " + county.name + ", as in other rows";
    for (size_t i = 1; i < std::min(county.takers.size(), kMostLines); ++i) {
      text += (i == 1 ? "; also in line " : ", ") + std::to_string(county.takers[i]);
    }
    if (county.takers.size() > kMostLines) {
      text += " and " + std::to_string(county.takers.size() - kMostLines) + " others";
    }
    Remark(Concern::kChange, county.takers.front(), text);
  }
}

// The flats of a house that lack the postcode have that of the others, unless each has its own.
void ListConverter::ShareCodes() {
  std::unordered_map<std::string, std::string> codes;  // by house; empty when there are several
  const auto house_of = [&](const ListedAddress& address) {
    std::string house = kernel::Join({address.county, address.town, address.locality,
                                      address.street, address.house, address.number},
                                     "|");
    if (country_.postcodes_of == Postcodes::kAddresses) {
      house += kernel::Join({"", address.part, address.unit, address.firm}, "|");
    }
    return house;
  };
  for (const Row& row : rows_) {
    const std::string& code = row.address.postcode;
    if (code.empty() || !HasHouse(row.address)) continue;
    const auto [known, is_new] = codes.try_emplace(house_of(row.address), code);
    if (known->second != code) known->second.clear();
  }
  for (Row& row : rows_) {
    if (!row.address.postcode.empty() || !HasHouse(row.address)) continue;
    const auto known = codes.find(house_of(row.address));
    if (known == codes.end() || known->second.empty()) continue;
    row.address.postcode = known->second;
    row.changes.push_back("no postcode to " + known->second +
                          ", which the house has in other rows");
  }
}

// A house without a postcode has that of both its neighbours on its side of the street. Where towns
// have few postcodes, all that lies in a street has the same.
void ListConverter::TakeNeighboursCodes() {
  struct House {
    int number;
    const std::string* code;
  };
  std::unordered_map<std::string, std::vector<House>> sides;
  const auto side_of = [&](const ListedAddress& address, int number) {
    const bool is_odd = country_.postcodes_of == Postcodes::kSides && number % 2 != 0;
    return kernel::Join({address.county, address.town, address.locality, address.street}, "|") +
           (is_odd ? "|odd" : "");
  };
  for (const Row& row : rows_) {
    const ListedAddress& address = row.address;
    const int number = kernel::ToLong(address.number);
    if (number <= 0 || address.street.empty() || address.postcode.empty()) continue;
    sides[side_of(address, number)].push_back({number, &address.postcode});
  }
  for (auto& [side, houses] : sides) std::ranges::sort(houses, {}, &House::number);

  std::vector<std::pair<Row*, std::string>> found;
  for (Row& row : rows_) {
    const int number = kernel::ToLong(row.address.number);
    const auto side = sides.find(side_of(row.address, number));
    if (number <= 0 || !row.address.postcode.empty() || side == sides.end()) continue;
    std::span<const House> neighbours = side->second;
    if (country_.postcodes_of == Postcodes::kSides) {
      const auto next = std::ranges::lower_bound(neighbours, number, {}, &House::number);
      if (next == neighbours.begin() || next == neighbours.end()) continue;
      neighbours = std::span(next - 1, 2);
    }
    const std::string& code = *neighbours.front().code;
    const bool is_same = std::ranges::all_of(
        neighbours, [&](const House& neighbour) { return *neighbour.code == code; });
    if (is_same) found.emplace_back(&row, code);
  }
  for (auto& [row, code] : found) {
    row->changes.push_back("no postcode to " + code + ", which the neighbours have");
    row->address.postcode = std::move(code);
  }
}

// Dutch numbers have their additions apart: "12 hs", "12a" and "12-3" are 12 with hs, A and 3.
std::string ListConverter::NumberElement(const std::string& number) const {
  const size_t end = kernel::SkipWhile(number, 0, kernel::IsDigit);
  const bool has_letter_apart = !country_.addition.empty() && end > 0 && end + 1 == number.size();
  if (has_letter_apart) {
    return AsElement("P11", {number.substr(0, end)}) +
           AsElement(country_.addition, {number.substr(end)});
  }
  if (!country_.unit.empty()) return AsElement("P11", {number});
  std::string addition = number.substr(
      kernel::SkipWhile(number, end, [](char c) { return kernel::IsAmong(c, " -/,"); }));
  if (addition.empty()) return AsElement("P11", {number});
  const std::string_view in_data = house_numbers::AdditionInFull(
      house_numbers::HabitsOf(country_.data_set), addition);  // 2 for II
  const bool begins_with_letter = addition.size() == 1 || addition.find('-') == 1;
  if (!in_data.empty()) addition = in_data;
  if (begins_with_letter) addition = kernel::Upper(addition);
  return AsElement("P11", {number.substr(0, end), addition});
}

// Empty without a house or firm.
std::string ListConverter::LineOf(Row& row) const {
  const ListedAddress& address = row.address;
  const auto element = [&](std::string_view code, const std::string& text) {
    if (!code.empty()) return AsElement(code, {text});
    if (!text.empty()) row.address.Lose(text, "the data have no place for it");
    return std::string();
  };
  const std::string unit =
      address.unit.empty() ? "" : AsElement(country_.unit, {address.unit_type, address.unit});
  const std::string house = AsElement(address.box_element, {address.box}) +
                            NumberElement(address.number) + element(country_.house, address.house) +
                            AsElement(country_.plot, {address.plot}) + unit +
                            element(country_.part, address.part) + AsElement("O11", {address.firm});
  if (house.empty()) return {};

  std::string line("X11:");
  line.append(country_.names.substr(0, country_.names.find(',')));
  line += AsElement("X12", {std::string(country_.letters)});
  if (const auto* names = words_->AllProvinces().Find(address.county)) {
    for (size_t i = 0; i < names->size(); ++i) {
      line += AsElement("L1" + std::to_string(i + 1), {(*names)[i]});
    }
  } else {
    line += element(country_.county, address.county);
  }
  const std::vector<std::string> street = country_.has_plain_streets
                                              ? std::vector{address.street}
                                              : words_->Streets().Parts(address.street);
  return line + AsElement(country_.town, {address.town}) +
         element(country_.village, address.locality) + AsElement(country_.round, {address.round}) +
         AsElement(country_.street, street) + AsElement("C11", {address.postcode}) + house;
}

void ListConverter::AddLine(Row& row, std::string& text) {
  if (row.address.town.empty())
    return Remark(Concern::kLoss, row.line, "left out, as it has no town");
  const std::string line = LineOf(row);
  if (line.empty()) {
    return Remark(Concern::kLoss, row.line, "left out, as it has neither a house nor a firm");
  }
  if (line.size() > kLongestLine)
    return Remark(Concern::kLoss, row.line, "left out, as it is too long");

  const auto [known, is_new] = lines_.try_emplace(line, row.line);
  if (!is_new) {
    return Remark(Concern::kChange, row.line,
                  "left out, as line " + std::to_string(known->second) + " has the same address");
  }
  text += kernel::ToUtf8(line) + "\n";
  const ListedAddress& address = row.address;
  std::vector<std::string> all = address.losses;
  all.insert(all.end(), address.guesses.begin(), address.guesses.end());
  all.insert(all.end(), row.changes.begin(), row.changes.end());
  if (all.empty()) return;
  ++changed_;
  Remark(!address.losses.empty()    ? Concern::kLoss
         : !address.guesses.empty() ? Concern::kGuess
                                    : Concern::kChange,
         row.line, "changed " + kernel::Join(all, "; "));
}

std::string ListConverter::Head() const {
  KXDate today;
  KXDateToday(&today);
  std::string head(kMark);
  head.append("\n@set ").append(country_.data_set).append(" date=");
  head += kernel::DateText("dd/mm/yyyy", today) + "\n@order\n";
  head.append(country_.order).append("\n@settings file=");
  for (std::string_view file : kernel::Split(country_.settings, ' ')) {
    head.append("settings/").append(file).append(" ");
  }
  head.back() = '\n';
  return head + "@data\n";
}

void ListConverter::Write(const std::string& text) const {
  std::string first;
  std::getline(std::ifstream(set_), first);
  if (!first.empty() && first != kMark)
    throw InputError(set_.string(), "is there already, and was not made of a list");
  std::ofstream stream(set_, std::ios::binary);
  if (!stream || !(stream << text).flush())
    throw InputError(set_.string(), KXErrorText(kWriteFailed));
}

}  // namespace

ListReport WriteSetOfList(const std::filesystem::path& list, const std::filesystem::path& set,
                          const ListCountry& country) {
  try {
    return ListConverter(list, set, country).Convert();
  } catch (const InputError& error) {
    const std::string place = error.has_place ? "" : list.string() + ": ";
    return {.error = place + error.what(), .remarks = {}, .summary = {}};
  } catch (const std::exception& error) {
    return {.error = error.what(), .remarks = {}, .summary = {}};
  }
}

}  // namespace lldbuild
