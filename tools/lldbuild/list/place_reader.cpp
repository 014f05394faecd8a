#include "tools/lldbuild/list/place_reader.h"

#include <utility>

#include "kernel/text/scanning.h"
#include "tools/lldbuild/list/listed_address.h"

namespace lldbuild {

namespace {

// The postcode that begins or ends the text is taken off it.
std::string TakePostcode(std::string& text, const ListCountry& country) {
  size_t start = text.size();
  for (int words = 0; words < 2; ++words) {
    start = kernel::WordStart(text, kernel::SkipBackWhile(text, start, kernel::IsSpace));
    const std::string code = country.PostcodeOf(std::string_view(text).substr(start));
    if (code.empty()) continue;
    text.resize(start);
    kernel::TrimInPlace(text);
    return code;
  }
  size_t end = 0;
  for (int words = 0; words < 2; ++words) {
    end = kernel::WordEnd(text, kernel::SkipBlanks(text, end));
    // A sheet that joins "01067" and "Dresden" writes "1067 Dresden".
    const std::string_view first = std::string_view(text).substr(0, end);
    const std::string code =
        country.number_follows_street ? country.PostcodeInColumn(first) : country.PostcodeOf(first);
    if (code.empty()) continue;
    text.erase(0, end);
    kernel::TrimInPlace(text);
    return code;
  }
  return {};
}

class PlaceReader {
 public:
  PlaceReader(const ListCountry& country, const CountryWords& words, std::vector<ListPart>& parts,
              ListedAddress& address)
      : country_(country), words_(words), parts_(parts), address_(address) {}

  void Read(bool has_town_column) {
    if (!has_town_column && parts_.size() > 1 && country_.IsNamed(parts_.back().text)) {
      parts_.pop_back();
    }
    if (address_.postcode.empty()) address_.postcode = TakePostcode(Last(), country_);
    TakeCountyOffTown();
    TakeCountyOffLines();
    ReadProvince(has_town_column);
    if (!address_.town.empty()) return;
    // Lists without a column for the town have it on the last line, and so do rows that have
    // slipped.
    Last();
    if (parts_.size() == 1) PartOneLine();
    if (parts_.size() < 2) return;
    address_.town = std::move(parts_.back().text);
    parts_.pop_back();
    if (has_town_column) {
      address_.guesses.push_back("no town to " + address_.town + ", which ends the address");
    }
  }

 private:
  // The text that ends the address: its town, unless the postcode or province has a line of its
  // own.
  std::string& Last() {
    if (!address_.town.empty()) return address_.town;
    while (!parts_.empty() && parts_.back().text.empty()) parts_.pop_back();
    return !parts_.empty() ? parts_.back().text : nothing_;
  }

  // "22 High St Wexcombe" and "Lindenweg 5 01067 Musterstadt"
  void PartOneLine() {
    const std::string line = parts_.front().text;
    size_t end = words_.Streets().EndWithin(line);
    std::string town(kernel::Trim(std::string_view(line).substr(end)));
    for (size_t at = kernel::WordEnd(line, 0); at < line.size() && address_.postcode.empty();
         at = kernel::WordEnd(line, at + 1)) {
      std::string rest = line.substr(at + 1);
      address_.postcode = TakePostcode(rest, country_);
      if (address_.postcode.empty()) continue;
      end = at;
      town = std::move(rest);
    }
    if (town.empty()) return;
    parts_.front().text.resize(end);
    parts_.push_back({town, ColumnUse::kLine});
    address_.guesses.push_back(line + " to " + parts_.front().text + ", " + town);
  }

  // "Kirkmor, Fife": a name with a comma would never be found for sure.
  void TakeCountyOffTown() {
    const size_t comma = address_.town.find(',');
    if (comma == address_.town.npos) return;
    const std::string_view behind = kernel::Trim(std::string_view(address_.town).substr(comma + 1));
    if (!kernel::EqualNoCase(behind, std::string_view(address_.town).substr(0, comma))) {
      const std::string county = country_.CountyOf(behind);
      address_.county = county.empty() ? behind : county;
    }
    address_.town.resize(comma);
  }

  // "12 Quay Road, Kirkmor, Fife", but the last line of all may be a town.
  void TakeCountyOffLines() {
    Last();
    const bool may_be_county = parts_.size() > (address_.town.empty() ? 2 : 1);
    if (!may_be_county || !address_.county.empty()) return;
    address_.county = country_.CountyOf(parts_.back().text);
    if (!address_.county.empty()) parts_.pop_back();
  }

  void ReadProvince(bool has_town_column) {
    const Provinces& provinces = words_.AllProvinces();
    if (address_.county.empty()) {
      // "5 Main Street, Dublin" has the town that is called like its county.
      Last();
      const std::string_view above =
          parts_.size() > 1 ? parts_[parts_.size() - 2].text : std::string_view(nothing_);
      const bool follows_street = words_.Streets().HasType(
          kernel::Trim(above.substr(kernel::SkipWhile(above, 0, kernel::IsDigit))));
      address_.county = provinces.TakeFrom(Last(), !has_town_column && !follows_street);
    } else if (const auto* names = provinces.FindAlsoShort(address_.county)) {
      address_.county = names->front();
    } else if (!country_.provinces.empty()) {
      address_.Lose(address_.county, "it is no province");
      address_.county.clear();
    }
  }

  const ListCountry& country_;
  const CountryWords& words_;
  std::vector<ListPart>& parts_;
  ListedAddress& address_;
  std::string nothing_;
};

}  // namespace

void ReadPlace(bool has_town_column, const ListCountry& country, const CountryWords& words,
               std::vector<ListPart>& parts, ListedAddress& address) {
  PlaceReader(country, words, parts, address).Read(has_town_column);
}

}  // namespace lldbuild
