#include "engine/tokeniser/country_names.h"

#include "engine/tokeniser/country_table.h"
#include "engine/tokeniser/postcode_pattern.h"
#include "kernel/text/scanning.h"
#include "kernel/text/text.h"

namespace tokeniser {
namespace {

// Without a country line, so many tokens from the end may hold a country.
constexpr size_t kTokensTriedForNames = 2;
constexpr size_t kLongestCode = 3;  // UK, USA
constexpr size_t kShortestNameBeforePostcode = 3;
constexpr std::string_view kNewSouthWales = "NEWSOUTHWALES";  // names Australia, and a state of it
constexpr DDFElementCode kCountryElement[] = {{datafiles::kCountry, 0, 0}};

// A country whose name is also that of its town.
struct CityState {
  std::string_view name;
  DataSetKind first_kind, last_kind;
  DDFElementCode element;
  bool is_only_town = false;
};
constexpr CityState kCityStates[] = {
    {"LUXEMBOURG", DataSetKind::kLux, DataSetKind::kLux, {datafiles::kPlace}},
    {"MONACO", DataSetKind::kFra, DataSetKind::kFrc, {datafiles::kPlace}},
    {"SINGAPORE", DataSetKind::kSgp, DataSetKind::kSgf, {datafiles::kPlace, 0, 0}, true},
};

// Null for any other country.
const CityState* FindCityState(std::string_view name, DataSetKind kind) {
  for (const CityState& city : kCityStates) {
    if (name == city.name && kind >= city.first_kind && kind <= city.last_kind) return &city;
  }
  return nullptr;
}

// Behind "L-9991 Modelange" or "Singapore 990035" a city-state's name is the country.
bool HasTown(std::string_view line, std::string_view city) {
  constexpr size_t kShortestPostcode = 4;
  size_t digits = 0;
  for (char c : line) {
    if (digits >= kShortestPostcode && kernel::IsAnyLetter(c)) return true;
    if (!kernel::IsSpace(c)) digits = kernel::IsDigit(c) ? digits + 1 : 0;
  }
  return NameKey(line).find(city) != std::string::npos;
}

// "Trinidad and Tobago" is "Trinidad & Tobago". The other characters keep their places.
std::string WithoutAnd(std::string text) {
  constexpr std::string_view kAnd = " AND ";
  for (size_t at = 0; (at = kernel::FindNoCase(text, kAnd, at)) != std::string::npos;) {
    text.replace(at, kAnd.size(), kAnd.size(), ' ');
  }
  return text;
}

class CountrySpotter {
 public:
  CountrySpotter(const CountrySearch& search, TOKTokenBlock& block)
      : search_(search), block_(block) {
    for (const TOKToken& token : block.tokens) lines_.mask |= token.user.mask;
  }

  KXStatus Spot(std::optional<Country>& country) {
    size_t tried = 0;
    for (size_t index = block_.tokens.size(); !country && index-- > 0;) {
      TOKToken& token = block_.tokens[index];
      const bool is_late = (token.user.mask == 0 || EndsAddress(token)) &&
                           tried < kTokensTriedForNames && (index > 0 || IsOnlyToken());
      const bool on_country_line = token.user.Has(datafiles::kCountry);
      if (on_country_line) country = ByCode(token);
      const bool is_addressee =
          token.user.Has(datafiles::kName) || token.user.Has(datafiles::kOrganisation);
      if (!country && !is_addressee && MayHold(datafiles::kCountry, token, is_late)) {
        country = ByName(index, search_.countries.names, !on_country_line, tried++ == 0);
      }
      if (!country && MayHold(datafiles::kPostcode, token, is_late)) {
        RETURN_IF_ERROR(ByEuroPostcode(token, country));
      }
    }
    if (!country) country = ByFirstPart();
    if (!country) country = ByFirstWords();
    if (!country && search_.cities && search_.home != nullptr) country = ByCity();
    if (country && search_.cut) CutSecondName(*country);
    return search_.cut ? CutEuroPrefix() : 0;
  }

 private:
  // All that was typed, without commas. Country spotting leaves it to its first words.
  bool IsOnlyToken() const { return search_.cut && block_.tokens.size() == 1; }

  // "Anytown, England, AB1 2CD, UK" names it twice.
  void CutSecondName(const Country& country) {
    std::span<TOKToken> before(block_.tokens);
    while (!before.empty() && !before.back().consumed) before = before.first(before.size() - 1);
    if (before.empty() || search_.name == CountryName::kStays) return;
    const auto is_postcode = [&](const TOKToken& token) {
      const auto found = FindPostcode(token.text);
      return found && found->start == 0 && found->end == token.text.size();
    };
    do {
      before = before.first(before.size() - 1);
    } while (!before.empty() && is_postcode(before.back()));
    if (before.size() < 2 || before.back().user.mask != 0) return;

    TOKToken& token = before.back();
    const std::string key = NameKey(token.text);
    const auto second = LookUp(search_.countries.names, key, /*heed_conflicts=*/false);
    if (!second || second->kind != country.kind || key == kNewSouthWales) return;
    block_.country_alone = token.text;
    token.consumed = true;
  }

  // The country's name does not stand in for the letters before its postcode: "F-96100 Ville,
  // France" has both.
  KXStatus CutEuroPrefix() {
    for (size_t index = block_.tokens.size(); block_.euro_prefix.empty() && index-- > 0;) {
      TOKToken& token = block_.tokens[index];
      std::optional<Country> country;
      if (token.consumed || !MayHold(datafiles::kPostcode, token, token.user.mask == 0)) continue;
      RETURN_IF_ERROR(ByEuroPostcode(token, country));
    }
    return 0;
  }

  // Whether a list has the town or postcode there, and so perhaps "2998 AU" or "L-9991 Modelange".
  static bool EndsAddress(const TOKToken& token) {
    constexpr uint32_t kEnd = ObjectBits(datafiles::kPlace, datafiles::kPostcode);
    return token.user.mask != 0 && (token.user.mask & ~kEnd) == 0;
  }

  // Where the layout has a line for the object, no other token is asked.
  bool MayHold(uint16_t object, const TOKToken& token, bool otherwise) const {
    if (!lines_.Has(object)) return otherwise;
    return token.user.Has(object) || (object == datafiles::kPostcode && EndsAddress(token));
  }

  std::optional<Country> IfAccepted(const Country& country) const {
    const DataSetKind own = search_.data_set;
    if (own == country.kind || IsOneOf(own, DataSetKind::kUnknown, DataSetKind::kOther)) {
      return country;
    }
    if (TOKIsAliasOf(country.kind, own)) return OwnCountry();
    return std::nullopt;
  }

  Country OwnCountry() const {
    return {search_.data_set, TOKCountryRowOfGroup(search_.data_set, 0).code};
  }
  // The data are those of one country, whose codes name no other and none of its states.
  bool IsOwnCode(std::string_view key) const {
    return search_.cut && search_.home != nullptr && search_.home->codes.contains(key);
  }

  bool IsInstalled(const Country& country) const {
    return std::ranges::any_of(search_.installed, [&](const auto& row) {
      return row.kind == country.kind || TOKIsAliasOf(country.kind, row.kind);
    });
  }

  // A conflict is an answer too: the country without a kind.
  std::optional<Country> LookUp(const CountriesByName& names, std::string_view key,
                                bool heed_conflicts) const {
    if (IsOwnCode(key)) return OwnCountry();
    const auto found = names.find(key);
    const bool is_at_hand = found != names.end() && IsInstalled(found->second);
    if (heed_conflicts && !is_at_hand && search_.home != nullptr &&
        search_.home->conflicts.contains(key)) {
      return Country();
    }
    return found != names.end() && !key.empty() ? IfAccepted(found->second) : std::nullopt;
  }

  std::optional<Country> ByCode(TOKToken& token) const {
    const auto found = search_.countries.codes.find(kernel::Upper(token.text));
    if (found == search_.countries.codes.end()) return std::nullopt;
    token.consumed = search_.cut && IfAccepted(found->second);
    return found->second;
  }

  KXStatus ByEuroPostcode(TOKToken& token, std::optional<Country>& country) {
    if (!kernel::HasDigit(token.text)) return 0;
    const PostcodePatterns patterns(search_.postcodes, search_.data_set);
    const std::string_view text = token.text;
    for (size_t at = 0; at < text.size();
         at = kernel::SkipBlanks(text, kernel::WordEnd(text, at))) {
      at = kernel::SkipWhile(text, at, [](char c) { return !kernel::IsAlnum(c); });
      // In the data of its country "L9991" is L-9991; elsewhere it may be a flat.
      const size_t end = kernel::SkipWhile(text, at, kernel::IsAnyLetter);
      const char next = kernel::CharAt(text, end);
      const bool is_joined = search_.cut && kernel::IsDigit(next);
      if (!is_joined && !kernel::IsAmong(next, search_.euro.EuroPostcodeSeperators)) continue;
      const std::string_view prefix = text.substr(at, end - at);
      if (prefix.size() > search_.countries.longest_euro_prefix) continue;
      for (const EuroPostcode& euro : search_.countries.euro_postcodes) {
        if (prefix.size() != euro.prefix.size() || !kernel::EqualNoCase(prefix, euro.prefix)) {
          continue;
        }
        std::optional<PostcodeMatch> match;
        RETURN_IF_ERROR(patterns.Match(euro.format, text, is_joined ? end : end + 1, match));
        if (!match || (search_.euro.EuroPostcodeRestrict && match->end != text.size())) continue;
        country = IfAccepted(euro.country);
        if (!country) continue;
        if (!MayBelongToHouse(text, at)) RemovePrefix(token, at, match->start - at);
        return 0;
      }
    }
    return 0;
  }

  void RemovePrefix(TOKToken& token, size_t at, size_t length) {
    std::string prefix = token.text.substr(at, length);
    token.text.erase(at, length);
    if (const size_t raw = token.raw.find(prefix, at); raw != std::string::npos) {
      token.raw.erase(raw, length);
    }
    prefix.resize(
        kernel::SkipBackWhile(prefix, length, [](char c) { return !kernel::IsAlnum(c); }));
    search_.trace.Write("\nEuro postcode matched: %s\n\n", prefix.c_str());
    block_.euro_prefix = std::move(prefix);
  }

  // A whole postcode of the data set, without mistakes.
  std::optional<PostcodeMatch> FindPostcode(std::string_view text) const {
    if (!kernel::HasDigit(text)) return std::nullopt;
    const PostcodePatterns patterns(search_.postcodes, search_.data_set);
    for (const settings::PostcodeFormat& format : search_.postcodes.postcodeFormats) {
      for (size_t at = 0; format.full && at < text.size();
           at = kernel::SkipBlanks(text, kernel::WordEnd(text, at))) {
        std::optional<PostcodeMatch> match;
        const bool is_read = patterns.Match(format, text, at, match, TypingMistakes::kNone) == 0;
        if (is_read && match && !match->marker) return match;
      }
    }
    return std::nullopt;
  }

  // A country may be named among other words, so the name must be long against those before it. At
  // the end of an address and behind a postcode the data's own country can be nothing else.
  bool IsTooShort(std::string_view before, size_t length, bool first_tried) const {
    if (before.empty()) return IsOnlyToken();
    const bool is_own = !IsOneOf(search_.data_set, DataSetKind::kUnknown, DataSetKind::kOther);
    const bool ends_address = first_tried && (is_own || length <= kLongestCode);
    if (search_.cut && (ends_address || FindPostcode(before))) return false;
    if (length <= kLongestCode || IsOnlyToken()) return true;
    if (!first_tried) return length / 3 < before.size();
    return search_.data_set != DataSetKind::kOther && kernel::HasLetter(before) &&
           length / 2 < before.size();
  }

  // As in "Roissy en France", "South Australia" and "Bank of England". Nothing is called like the
  // country's code, nor does a name go on behind a postcode.
  bool MayBelongTo(std::string_view before, std::string_view key) const {
    before = kernel::Trim(before);
    const auto postcode = FindPostcode(before);
    return !before.empty() && key.size() > kLongestCode &&
           !(postcode && postcode->end == before.size());
  }

  // Where the name of the country could end: at the postcode in "England AB1 2CD".
  size_t EndOfName(std::string_view text) const {
    const auto postcode = search_.cut ? FindPostcode(text) : std::nullopt;
    return postcode && postcode->start > 0 && postcode->end == text.size()
               ? kernel::SkipBackWhile(text, postcode->start, kernel::IsSpace)
               : text.size();
  }

  // Whether the data are known to be that country's.
  bool IsOwnName(const CountriesByName& names, std::string_view key) const {
    if (IsOwnCode(key)) return true;
    const auto found = names.find(key);
    return !IsOneOf(search_.data_set, DataSetKind::kUnknown, DataSetKind::kOther) &&
           found != names.end() && IfAccepted(found->second);
  }

  // Tries the whole token, then without its first word, and so on.
  std::optional<Country> ByName(size_t index, const CountriesByName& names, bool heed_conflicts,
                                bool first_tried) {
    const std::string whole = WithoutAnd(block_.tokens[index].text);
    const std::string_view text = std::string_view(whole).substr(0, EndOfName(whole));
    const bool precedes_postcode = text.size() < whole.size();
    const std::string key_of_all = NameKey(text);
    size_t next = 0, key_start = 0;
    for (size_t at = 0; at < text.size(); at = next) {
      next = kernel::SkipBlanks(text, kernel::WordEnd(text, at));
      std::string_view key = std::string_view(key_of_all).substr(key_start);
      key_start +=
          static_cast<size_t>(std::ranges::count_if(text.substr(at, next - at), kernel::IsAlnum));
      const bool is_own = precedes_postcode && IsOwnName(names, key);
      // The DE of "DE 19801" is a state, but "NY USA 12395" names its country.
      if (precedes_postcode && !is_own && key.size() < kShortestNameBeforePostcode) break;
      if (key == "WALES" && key_of_all.ends_with(kNewSouthWales)) key = kNewSouthWales;
      const std::optional<Country> country = LookUp(names, key, heed_conflicts);
      if (!country) continue;
      if (country->kind == DataSetKind::kUnknown) return country;
      if (!is_own && IsTooShort(text.substr(0, at), text.size() - at, first_tried)) continue;

      const CityState* city = FindCityState(key, country->kind);
      const bool is_only_town = city != nullptr && city->is_only_town;
      const bool is_part = MayBelongTo(text.substr(0, at), key);
      if (search_.name != CountryName::kLeaves && !is_only_town && is_part) {
        block_.country_within = text.substr(at);
        return country;
      }
      const bool stands_alone = search_.cut && at == 0 && key.size() > kLongestCode && !city;
      if (stands_alone && search_.name == CountryName::kStays) return country;
      if (stands_alone) block_.country_alone = text;
      if (precedes_postcode && !TOKSplitToken(block_, {index, text.size()})) return country;
      if (search_.cut) CutName(index, at, city);
      return country;
    }
    return std::nullopt;
  }

  void CutName(size_t index, size_t at, const CityState* city) {
    const ItemKind items = block_.tokens[index].Kind();
    if (at > 0) {
      if (!TOKSplitToken(block_, {index, at, items, Without(kCountryElement)})) return;
      ++index;
    }

    TOKToken& token = block_.tokens[index];
    const bool may_be_town = city != nullptr &&
                             (city->is_only_town || search_.name != CountryName::kLeaves) &&
                             !(index > 0 && HasTown(block_.tokens[index - 1].text, city->name));
    if (may_be_town) {
      if (!city->is_only_town) block_.country_within = token.text;
      if (items == ItemKind::kDetermined)
        ChangeItems(token.determined, ReplaceBy({&city->element, 1}));
      if (items == ItemKind::kDetermined || token.user.Holds(city->element)) return;
    }
    if (at > 0 || items == ItemKind::kDetermined) {
      ChangeItems(token.Items(items), ReplaceBy(kCountryElement));
    }
    token.consumed = true;
  }

  // "UK, 12 High Street, Anytown", but "England, High Street" may begin with a house.
  std::optional<Country> ByFirstPart() {
    constexpr size_t kFewestParts = 3;
    if (block_.tokens.size() < kFewestParts || block_.tokens.front().user.mask != 0)
      return std::nullopt;
    TOKToken& first = block_.tokens.front();
    const std::string key = NameKey(first.text);
    const auto country = LookUp(search_.countries.names, key, /*heed_conflicts=*/false);
    const bool is_meant =
        country && !FindCityState(key, country->kind) && (search_.cut || IsInstalled(*country));
    if (!is_meant) return std::nullopt;
    const bool may_be_name = key.size() > kLongestCode;
    if (!search_.cut || (may_be_name && search_.name == CountryName::kStays)) return country;
    if (may_be_name) block_.country_alone = first.text;
    first.consumed = true;
    return country;
  }

  // "Germany 10115" and "United Kingdom of Sample": up to a quarter of the words may follow.
  std::optional<Country> CountryAtStart(const TOKToken& token) const {
    const std::string text =
        WithoutAnd(token.text.substr(0, token.text.find_first_of("0123456789")));
    std::vector<size_t> ends;
    for (size_t at = 0; at < text.size(); at = kernel::SkipBlanks(text, ends.back())) {
      ends.push_back(kernel::WordEnd(text, at));
    }
    for (size_t left = ends.size(); left > 0 && ends.size() - left <= left / 3; --left) {
      const auto country = LookUp(search_.countries.names, NameKey(text.substr(0, ends[left - 1])),
                                  !token.user.Has(datafiles::kCountry));
      if (country) return country;
    }
    return std::nullopt;
  }

  std::optional<Country> ByFirstWords() const {
    for (size_t index = block_.tokens.size(); index-- > 0;) {
      const TOKToken& token = block_.tokens[index];
      if (!MayHold(datafiles::kCountry, token, token.user.mask == 0)) continue;
      const std::optional<Country> country = CountryAtStart(token);
      if (country || !lines_.Has(datafiles::kCountry)) return country;
    }
    return std::nullopt;
  }

  std::optional<Country> ByCity() {
    for (size_t index = block_.tokens.size(); index-- > 0;) {
      const TokenItems& line = block_.tokens[index].user;
      if (line.Has(datafiles::kCountry) || line.Has(datafiles::kPostcode)) continue;
      return ByName(index, search_.home->foreign_cities, true, true);
    }
    return std::nullopt;
  }

  const CountrySearch& search_;
  TOKTokenBlock& block_;
  TokenItems lines_;  // only its mask: the objects of all tokens' lines
};

}  // namespace

KXStatus SpotCountry(const CountrySearch& search, TOKTokenBlock& block) {
  std::optional<Country> country;
  RETURN_IF_ERROR(CountrySpotter(search, block).Spot(country));
  if (country) {
    block.country = country->kind;
    block.country_code = country->code;
  }
  return 0;
}

}  // namespace tokeniser
