#include "engine/verification/client/search/premises/street_end.h"

#include <functional>

#include "engine/indexes/house_numbers/house_numbers.h"
#include "engine/indexes/house_numbers/ordinals.h"
#include "engine/indexes/numbered_roads.h"
#include "engine/tokeniser/regions.h"
#include "engine/verification/client/search/token_filters.h"
#include "kernel/text/scanning.h"
#include "kernel/text/text.h"

namespace search_client {
namespace {

using house_numbers::Counts, house_numbers::Number;
using kernel::TakeWord;

constexpr size_t kStateCode = 2;

bool IsOneOf(std::string_view word, std::initializer_list<std::string_view> words) {
  return std::ranges::any_of(words, [&](auto own) { return kernel::EqualNoCase(word, own); });
}
class StreetReader {
 public:
  StreetReader(const ClientSettings& settings, std::string_view text)
      : common_(*settings.common),
        shared_(*settings.shared),
        filters_(*settings.filters),
        text_(text),
        numbers_(*settings.habits, text) {}

  size_t End() const {
    if (NumberFollows()) return BehindNumber();
    if (const size_t end = BehindType(); end > 0) return end;
    if (const size_t end = BeforeLastName(); end > 0) return end;
    return BehindSingleWord();
  }

  size_t OtherEnd(bool is_last_part) const {
    if (NumberFollows() || numbers_.ReadBy().type_leads) return 0;
    if (const size_t end = BehindType(); end > 0) {
      const size_t last = WordBefore(end);
      return IsDirection(kernel::Trim(text_.substr(last, end - last))) ? last : 0;
    }
    const Number* house = numbers_.House();
    std::string_view rest = house == nullptr ? "" : Behind(*house);
    const bool is_type = is_last_part && IsType(TakeWord(rest));
    const bool is_letter = kernel::WordEnd(rest, 0) == 1;  // Avenue C
    return is_type && !rest.empty() && !is_letter ? EndBefore(rest) : 0;
  }

  // "The Green" and "rue de la Gare" are names as a whole.
  std::vector<size_t> MissingCommas() const {
    constexpr size_t kMostWords = 3;  // of a town
    const auto is_link = [](std::string_view word) {
      return IsOneOf(word, {"of", "de", "du", "des"});
    };
    std::vector<size_t> commas;
    if (const size_t end = End(); end > 0) commas.push_back(end);
    const Number* house = NumberFollows() ? nullptr : numbers_.House();
    for (const Number& number : numbers_.All()) {
      const bool is_behind = house != nullptr && PlaceOf(number.whole) > PlaceOf(house->whole);
      if (is_behind && number.IsWithinHouse()) {
        commas.push_back(PlaceOf(number.whole));
        break;
      }
    }

    const size_t town_end = EndOfTown();
    size_t cut = WordBefore(town_end);
    const bool may_be_town = MayBeTown(kernel::Trim(text_.substr(cut, town_end - cut)));
    for (size_t words = 0; may_be_town && words < kMostWords;) {
      if (!kernel::HasLetter(text_.substr(0, cut))) break;
      std::string_view rest = text_.substr(cut);
      const std::string_view next = TakeWord(rest);
      const size_t before = WordBefore(cut);
      const std::string_view word = kernel::Trim(text_.substr(before, cut - before));
      // In French the St of "St Modele les Bains" stands for no street.
      const bool is_saint = numbers_.ReadBy().type_leads && IsOneOf(word, {"St", "Ste"});
      const bool names_street = next.size() == 1 && IsType(word);  // Avenue C
      const bool is_bound =
          is_saint || names_street || is_link(word) || IsOneOf(word, {"The", "La", "Le", "Les"});
      const Number* number = numbers_.At(cut);  // of "Fl 3 A" none may be parted
      const bool is_whole = number == nullptr || PlaceOf(number->whole) == cut;
      if (!is_bound && is_whole && !is_link(next)) commas.push_back(cut);
      words += is_saint ? 0 : 1;
      cut = before;
    }
    if (house != nullptr && PlaceOf(house->whole) > 0) commas.push_back(PlaceOf(house->whole));
    return commas;
  }

  // "étage 2" is no place.
  bool MayEndSooner() const {
    const size_t end = BeforeLastName();
    return end > 0 && !kernel::HasDigit(text_.substr(end));
  }

  size_t BareOrdinal() const {
    const Number* house = numbers_.House();
    std::string_view rest = house == nullptr ? "" : Behind(*house);
    rest.remove_prefix(kernel::SkipWhile(rest, 0, std::not_fn(kernel::IsAlnum)));  // "5-3 Ave"
    std::string_view word = TakeWord(rest);
    while (!rest.empty() && IsDirection(word)) word = TakeWord(rest);
    const bool is_number = kernel::AreDigits(word);
    const bool is_street = is_number && IsType(TakeWord(rest)) && !IsType(TakeWord(rest));
    return is_street ? PlaceOf(word) + word.size() : 0;  // "05602 8 Court St" names Court Street
  }

  bool HasHouse() const {
    return std::ranges::any_of(numbers_.All(), [&](const Number& number) {
      const size_t start = PlaceOf(number.whole);
      return number.counts == Counts::kHouse &&
             kernel::HasLetter(NumberFollows() ? text_.substr(0, start) : Behind(number));
    });
  }

  size_t StartOfHouse() const {
    if (!HasHouse()) return text_.npos;
    return NumberFollows() ? 0 : PlaceOf(numbers_.All().front().whole);
  }

 private:
  bool NumberFollows() const {
    return shared_.numberAssociation == DDFVelmoraSharedSettings::kNumberBehindStreet;
  }

  // All take parts of the text.
  size_t PlaceOf(std::string_view part) const {
    return static_cast<size_t>(part.data() - text_.data());
  }
  std::string_view Behind(const Number& number) const { return numbers_.Behind(number); }
  size_t EndBefore(std::string_view rest) const { return text_.size() - rest.size(); }
  size_t WordBefore(size_t end) const { return kernel::WordStartBefore(text_, end); }

  bool IsRegion(std::string_view word) const {
    return word.size() == kStateCode || !tokeniser::FindShortRegion(common_, word).empty();
  }
  // In North America a state or province may follow.
  size_t EndOfTown() const {
    const size_t last = WordBefore(text_.size());
    const bool has_regions = !common_.usStates.empty() || !common_.canProvinces.empty();
    return has_regions && IsRegion(kernel::Trim(text_.substr(last))) ? last : text_.size();
  }

  // Not the 42nd of a street, but the 12 of Highway 12.
  bool IsNumber(std::string_view word) const {
    const Number* number = numbers_.At(PlaceOf(word));
    return number != nullptr && kernel::IsDigit(kernel::CharAt(word, 0)) &&
           (number->counts != Counts::kNothing ||
            indexes::EndsInNumberedRoad(numbers_.ReadBy(), text_.substr(0, PlaceOf(word))));
  }
  bool IsDirection(std::string_view word) const {
    return IsLocator(filters_, word) ||
           numbers_.ReadBy().words.Has(settings::WordKind::kDirection, word);
  }
  bool IsType(std::string_view word) const {
    if (word.ends_with('.')) word.remove_suffix(1);
    return settings::HasWord(shared_.streetDesc.plain, word);
  }
  // "12 Main Stret". No French street ends with its type: the Paris of "rue Haute Paris" is no
  // Parvis.
  bool EndsWithMisspeltType(std::string_view word) const {
    constexpr size_t kShortestMisspelt = 5;
    if (numbers_.ReadBy().type_leads) return false;
    return std::ranges::any_of(shared_.streetDesc.plain, [&](const std::string& type) {
      return std::min(type.size(), word.size()) >= kShortestMisspelt &&
             kernel::EditDistance(kernel::Upper(word), kernel::Upper(type)) <= 1;
    });
  }

  bool MayBeTown(std::string_view word) const {
    return kernel::HasLetter(word) && !word.ends_with('.') && !IsType(word) &&
           !EndsWithMisspeltType(word) && !IsDirection(word);
  }

  // "12 High Street Anytown" and "85 State Route 73 Jericho".
  size_t BehindType() const {
    const size_t ordinal_end = BareOrdinal();  // the 82 of "5 82 St NW" is a name
    size_t end = 0;
    bool has_name = false, has_type = false, follows_type = false, is_numbered = false;
    for (std::string_view rest = text_; !rest.empty();) {
      const std::string_view word = TakeWord(rest);
      if (const size_t route = BehindRoute(word, rest); route > 0) {
        end = route;
        break;
      }
      const bool is_number = IsNumber(word) && PlaceOf(word) + word.size() != ordinal_end;
      const bool is_route =
          kernel::IsDigit(kernel::CharAt(rest, 0)) &&
          indexes::EndsInNumberedRoad(numbers_.ReadBy(), text_.substr(0, EndBefore(rest)));
      const bool is_type = is_route || IsType(word);
      // "6 Church Street St Example"
      const bool is_saint = follows_type && !rest.empty() && kernel::EqualNoCase(word, "St");
      const bool goes_on = follows_type && !is_saint && (is_type || is_number || IsDirection(word));

      // In "856 Route 15 Jericho" the type stands right behind the house number.
      const bool may_be_type = has_name || (is_route && is_numbered);
      follows_type = goes_on ? is_type : is_type && may_be_type && !has_type;
      if (follows_type || goes_on) end = EndBefore(rest);
      is_numbered |= is_number;
      // The true street may still follow: "Mill School St Johns Road", "Mill Court High Street",
      // and behind a further number "Mill Lane Garage 12 High Street".
      const bool may_be_building =
          !is_numbered && IsOneOf(word, {"St", "Court", "Ct", "Buildings", "Cottages", "Gardens",
                                         "Mews", "Place", "Terrace", "Villas", "Wharf"});
      has_type = (has_type || (follows_type && !may_be_building)) && (!is_number || goes_on);
      has_name = !is_number;
    }
    if (end > 0) end = BehindUnits(end);
    const std::string_view town = text_.substr(end);
    return town.empty() || IsDirection(town) ? 0 : end;
  }

  // "1520 RR 2 | Sampleville", but not "RR 2 Box 15".
  size_t BehindRoute(std::string_view word, std::string_view rest) const {
    if (!kernel::IsDigit(kernel::CharAt(rest, 0))) return 0;
    const std::string_view number = TakeWord(rest);
    const size_t end = PlaceOf(number) + number.size();
    const bool is_route = house_numbers::NamesRoute(
        numbers_.ReadBy(), text_.substr(PlaceOf(word), end - PlaceOf(word)));
    return is_route && !kernel::EqualNoCase(TakeWord(rest), "Box") ? end : 0;
  }

  // "25 High Street Flat 2 | Anytown"
  size_t BehindUnits(size_t end) const {
    for (const Number& number : numbers_.All()) {
      const size_t start = PlaceOf(number.whole), next = EndBefore(kernel::Trim(Behind(number)));
      if (number.IsWithinHouse() && start <= end && end < next) end = next;
    }
    return end;
  }

  // "55 Broadway Liverpool" and "55 Broadway Albany NY": one word for the street, which has no
  // type, and one for the town.
  size_t BehindSingleWord() const {
    std::string_view rest;
    for (const Number& number : numbers_.All()) {
      if (number.counts == Counts::kHouse) rest = Behind(number);
    }
    if (IsType(TakeWord(rest))) return 0;  // "3 Jalan Besar"
    const size_t end = EndBefore(rest);
    const std::string_view town = TakeWord(rest), state = TakeWord(rest);
    const bool has_town = !town.empty() && MayBeTown(town);
    const bool is_all = rest.empty() && (state.empty() || IsRegion(state));
    return has_town && is_all ? end : 0;
  }

  // "Hauptstraße 5 a Musterstadt" and "Havnegade 7 1. tv Prøveby". Of "Straße des 17. Juni 5
  // Berlin" the last number is the house's.
  size_t BehindNumber() const {
    size_t end = 0;
    bool has_house = false;
    for (const Number& number : numbers_.All()) {
      has_house |= number.counts == Counts::kHouse && PlaceOf(number.whole) > 0;
      if (has_house && kernel::HasLetter(Behind(number))) end = EndBefore(Behind(number));
    }
    return end;
  }

  // "4 rue Principale Saint-Exemple": where the type stands first, the town is taken for a single
  // word with what belongs to it, as in "La Ville", "Saint Lieu" and "Ville sur Essai".
  size_t BeforeLastName() const {
    std::string_view rest = text_;
    if (IsNumber(rest.substr(0, kernel::WordEnd(rest, 0)))) TakeWord(rest);
    if (!IsType(TakeWord(rest))) return 0;

    const size_t name = EndBefore(rest), end = EndOfTown();
    size_t town = WordBefore(end);
    if (!MayBeTown(kernel::Trim(text_.substr(town, end - town)))) return 0;
    while (town > name) {
      const size_t before = WordBefore(town);
      const std::string_view word = kernel::Trim(text_.substr(before, town - before));
      if (IsOneOf(word, {"de", "du", "des"})) return 0;  // "rue de la Gare" names no town
      const bool is_link = IsOneOf(word, {"en", "sur", "sous"});
      if (!is_link && !IsOneOf(word, {"La", "Le", "Les", "Saint", "Sainte", "St", "Ste"})) {
        return town;
      }
      town = is_link ? WordBefore(before) : before;
    }
    return 0;
  }

  const DDFCommonRecord& common_;
  const DDFVelmoraSharedSettings& shared_;
  const DDFBrenvikRecord& filters_;
  const std::string_view text_;
  const house_numbers::TypedNumbers numbers_;
};

}  // namespace

std::string_view SLCRuralBox(std::string_view text) {
  for (std::string_view rest = text; !rest.empty();) {
    const std::string_view box = TakeWord(rest);
    const bool is_rural = box.data() > text.data() && kernel::EqualNoCase(box, "Box");
    const std::string_view number = is_rural ? TakeWord(rest) : "";
    if (kernel::HasDigit(number)) return {box.data(), number.data() + number.size()};
  }
  return {};
}

bool SLCNamesHouse(const ClientSettings& settings, std::string_view text) {
  return kernel::HasDigit(text) && StreetReader(settings, text).HasHouse();
}

size_t SLCStartOfHouse(const ClientSettings& settings, std::string_view text) {
  return kernel::HasDigit(text) ? StreetReader(settings, text).StartOfHouse() : text.npos;
}

std::string SLCWithOtherEnding(const ClientSettings& settings, std::string_view text) {
  if (!settings.habits->has_directions || !kernel::HasDigit(text)) return {};
  for (const std::string_view part : kernel::Split(text, ',')) {
    const size_t end = StreetReader(settings, part).BareOrdinal();
    const char* number = part.data() + kernel::SkipBackWhile(part, end, kernel::IsDigit);
    if (end > 0) {
      return std::string(text.data(), number)
          .append(house_numbers::WithOrdinalEnding({number, text.end()}));
    }
  }
  return house_numbers::WithoutOrdinalEnding(text);
}

std::vector<size_t> SLCMissingCommas(const ClientSettings& settings, std::string_view text) {
  return StreetReader(settings, text).MissingCommas();
}

bool SLCMayEndSooner(const ClientSettings& settings, std::string_view street) {
  return StreetReader(settings, street).MayEndSooner();
}

size_t SLCStreetEnd(const ClientSettings& settings, std::string_view text) {
  return StreetReader(settings, text).End();
}

size_t SLCOtherStreetEnd(const ClientSettings& settings, std::string_view text, bool is_last_part) {
  return StreetReader(settings, text).OtherEnd(is_last_part);
}

}  // namespace search_client
