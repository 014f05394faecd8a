#include "tools/lldbuild/list/list_to_set.h"

#include <algorithm>
#include <array>
#include <fstream>
#include <map>
#include <span>
#include <sstream>
#include <unordered_map>

#include "kernel/date.h"
#include "kernel/error.h"
#include "kernel/text/scanning.h"
#include "kernel/text/text.h"
#include "tools/lldbuild/input/settings_text.h"
#include "tools/lldbuild/list/listed_address.h"

namespace lldbuild {

namespace {

constexpr std::string_view kMark = "# Made of a list by lldbuild --list, which replaces this file.";
constexpr std::string_view kOrder = "X1 L1 L2 L3 S1 B1 C1 P1 P2 O1";
constexpr std::string_view kSettings[] = {"settings/common.ini", "settings/british.ini",
                                          "settings/own.ini"};

// "High Street" for "HIGH STREET". Small words within a name stay small: "Ashby-on-Wold".
std::string WithCapitals(std::string_view text) {
  constexpr std::string_view kSmall[] = {"and", "by",  "in",    "le",  "of",
                                         "on",  "the", "under", "upon"};
  std::string name = kernel::Lower(text);
  for (size_t start = 0, end; start < name.size(); start = end + 1) {
    end = kernel::SkipWhile(name, start, [](char c) { return !kernel::IsSpace(c) && c != '-'; });
    const std::string_view word(name.data() + start, end - start);
    if (word.empty() || (start > 0 && std::ranges::count(kSmall, word) > 0)) continue;
    name[start] = kernel::ToUpper(name[start]);
    // O'Connell, but St John's
    if (end - start > 3 && name[start + 1] == '\'')
      name[start + 2] = kernel::ToUpper(name[start + 2]);
  }
  return name;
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
  void Note(const std::string& name) { ++counts_[LettersIn(name)][name]; }
  // As most rows have it.
  const std::string& Best(const std::string& name) const {
    const auto found = counts_.find(LettersIn(name));
    if (found == counts_.end()) return name;
    return std::ranges::max_element(found->second, {}, [](const auto& row) { return row.second; })
        ->first;
  }

 private:
  // Capitals, accents and signs do not count.
  static std::string LettersIn(std::string_view name) {
    std::string letters;
    for (char c : name) {
      if (kernel::IsAlnum(c)) letters += kernel::FoldUpper(c);
    }
    return letters;
  }

  std::unordered_map<std::string, std::map<std::string, int>> counts_;
};

// An element of a line. Signs that mean something there are doubled.
std::string AsElement(std::string_view code, std::string_view text) {
  if (text.empty()) return {};
  std::string element("; ");
  element.append(code).append(":");
  for (char c : text) element.append(kernel::IsAmong(c, "\\/^;{}") ? 2 : 1, c);
  return element;
}

// The same with its last word apart, as that of "High Street" and "Flat 2" is.
std::string AsPartedElement(std::string_view code, std::string_view text) {
  std::string element = AsElement(code, text);
  if (!element.empty()) element[kernel::WordStart(element, element.size()) - 1] = '^';
  return element;
}

class ListConverter {
 public:
  ListConverter(const std::filesystem::path& list, const std::filesystem::path& set)
      : list_(list), set_(set) {}

  ListReport Convert() {
    ReadRows();
    for (Row& row : rows_) Unify(row);
    ShareCounties();
    ShareCodes();
    std::string text = Head();
    for (const Row& row : rows_) AddLine(row, text);
    Write(text);
    report_.summary = kernel::Format(
        "%s: %zu rows, %zu addresses; %zu rows were changed, %zu left out", list_.c_str(),
        rows_.size(), lines_.size(), changed_, rows_.size() - lines_.size());
    if (!unused_.empty())
      report_.summary += "\nColumns without use: " + kernel::Join(unused_, ", ");
    return std::move(report_);
  }

 private:
  struct Row {
    uint32_t line;
    ListedAddress address;
    std::vector<std::string> changes;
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
  void AddLine(const Row& row, std::string& text);
  std::string Head() const;
  void Write(const std::string& text) const;

  void Remark(uint32_t line, const std::string& text) {
    report_.remarks.push_back(InputError(list_.string() + ":" + std::to_string(line), text).what());
  }
  // The name with capitals, and a street's type, as lists should have them.
  std::string InFull(const Kind& kind, const std::string& name) const {
    const std::string full = HasOwnCapitals(name) ? name : WithCapitals(name);
    return kind.name == &ListedAddress::street ? types_.InFull(full) : full;
  }

  const std::filesystem::path &list_, &set_;
  StreetTypes types_{""};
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
  ListReport report_;
};

void ListConverter::ReadRows() {
  if (!std::filesystem::exists(set_.parent_path() / kSettings[0])) {
    throw InputError(set_.string(), "expected beside it the folder share/zel/examples/settings");
  }
  std::istringstream nothing;
  InputFile input(nothing, set_.string());
  SettingsText settings;
  for (std::string_view file : kSettings) settings.ReadFile(input, set_.parent_path(), file);
  types_ = StreetTypes(settings.Value("Dictionary", "Qualifier"));

  std::ifstream stream(list_, std::ios::binary);
  std::ostringstream content;
  if (!stream || !(content << stream.rdbuf()))
    throw InputError(list_.string(), KXErrorText(kReadFailed));
  const std::vector<ListRow> rows = ReadListRows(content.str());
  if (rows.empty()) throw InputError(list_.string(), "the list is empty");
  const ListColumns columns(rows[0]);
  unused_ = columns.Unused();
  for (const ListRow& row : std::span(rows).subspan(columns.HasNames() ? 1 : 0)) {
    Row& added = rows_.emplace_back(Row{row.line, columns.Read(row, types_), {}});
    for (const std::string& text : row.simplified) {
      added.changes.push_back("letters that no data set can hold to " + text);
    }
    const ListedAddress& address = added.address;
    for (Kind& kind : kinds_) {
      const std::string& name = address.*kind.name;
      if (HasOwnCapitals(name)) kind.spellings.Note(InFull(kind, name));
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
    std::string& name = address.*kind.name;
    change(name, kind.spellings.Best(InFull(kind, name)));
  }
  row.changes.insert(row.changes.end(), address.doubts.begin(), address.doubts.end());
  address.number = kernel::Upper(address.number);
  address.unit = kernel::Upper(address.unit);
  if (address.postcode.empty()) return;
  const std::string code = PostcodeOf(address.postcode);
  if (code.empty()) {
    row.changes.push_back(address.postcode + " to nothing, as it is no postcode");
    address.postcode.clear();
  } else {
    change(address.postcode, code);
  }
}

// With the county in some rows only, a town would be two, each with a part of its streets.
void ListConverter::ShareCounties() {
  std::unordered_map<std::string, std::string> counties;  // by town; empty when there are several
  for (const Row& row : rows_) {
    const std::string& county = row.address.county;
    if (county.empty()) continue;
    const auto [known, is_new] = counties.try_emplace(row.address.town, county);
    if (known->second != county) known->second.clear();
  }
  for (Row& row : rows_) {
    const auto known = counties.find(row.address.town);
    if (!row.address.county.empty() || known == counties.end() || known->second.empty()) continue;
    row.address.county = known->second;
    row.changes.push_back(known->first + " to " + known->first + ", " + known->second +
                          ", as in other rows");
  }
}

// The flats of a house that lack the postcode have that of the others.
void ListConverter::ShareCodes() {
  std::unordered_map<std::string, std::string> codes;  // by house; empty when there are several
  const auto house_of = [](const ListedAddress& address) {
    return kernel::Join({address.county, address.town, address.locality, address.street,
                         address.house, address.number},
                        "|");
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

void ListConverter::AddLine(const Row& row, std::string& text) {
  const ListedAddress& address = row.address;
  const std::string unit = address.unit.empty() ? "" : address.unit_type + " " + address.unit;
  const std::string house = AsElement("B11", address.box) + AsElement("P11", address.number) +
                            AsElement("P12", address.house) + AsPartedElement("P21", unit) +
                            AsElement("P22", address.part) + AsElement("O11", address.firm);
  if (address.town.empty()) return Remark(row.line, "left out, as it has no town");
  if (house.empty()) return Remark(row.line, "left out, as it has neither a house nor a firm");

  const bool has_type = types_.Ends(address.street);
  const std::string line = "X11:United Kingdom" + AsElement("L11", address.county) +
                           AsElement("L21", address.town) + AsElement("L31", address.locality) +
                           (has_type ? AsPartedElement : AsElement)("S11", address.street) +
                           AsElement("C11", address.postcode) + house;
  const auto [known, is_new] = lines_.try_emplace(line, row.line);
  if (!is_new) {
    return Remark(row.line,
                  "left out, as line " + std::to_string(known->second) + " has the same address");
  }
  text += kernel::ToUtf8(line) + "\n";
  if (row.changes.empty()) return;
  ++changed_;
  Remark(row.line, "changed " + kernel::Join(row.changes, "; "));
}

std::string ListConverter::Head() const {
  KXDate today;
  KXDateToday(&today);
  std::string head(kMark);
  head += "\n@set LPG date=" + kernel::DateText("dd/mm/yyyy", today) + "\n@order\n";
  head.append(kOrder).append("\n@settings file=");
  for (std::string_view file : kSettings) head.append(file).append(" ");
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

ListReport WriteSetOfList(const std::filesystem::path& list, const std::filesystem::path& set) {
  try {
    return ListConverter(list, set).Convert();
  } catch (const InputError& error) {
    const std::string place = error.has_place ? "" : list.string() + ": ";
    return {.error = place + error.what(), .remarks = {}, .summary = {}};
  } catch (const std::exception& error) {
    return {.error = error.what(), .remarks = {}, .summary = {}};
  }
}

}  // namespace lldbuild
