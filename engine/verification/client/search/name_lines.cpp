#include "engine/verification/client/search/name_lines.h"

#include <algorithm>
#include <functional>
#include <span>
#include <string>
#include <utility>
#include <vector>

#include "engine/framework/base/po_box_entry.h"
#include "engine/indexes/house_numbers/house_numbers.h"
#include "engine/verification/client/support/person_words.h"
#include "kernel/text/scanning.h"
#include "kernel/text/text.h"

namespace search_client {
namespace {

using house_numbers::Counts;
using house_numbers::Habits;
using house_numbers::Number;
using house_numbers::TypedNumbers;
using settings::WordKind;

constexpr size_t kMostInitials = 2;

// The L of "L Specimen" is an initial, and no level.
bool NamesPartOfBuilding(const Habits& habits, std::string_view word) {
  return word.size() > kMostInitials &&
         (house_numbers::NamesUnit(habits, word) || house_numbers::NamesFloor(habits, word));
}

// "Specimen's", but not the initial of "S O'S Ample".
bool NamesOwner(std::string_view text) {
  constexpr std::string_view kApostrophes = "'\x92";
  for (size_t at = 1 + kMostInitials; at < text.size(); ++at) {
    if (kernel::FoldUpper(text[at]) == 'S' && kernel::IsAmong(text[at - 1], kApostrophes) &&
        kernel::IsAnyLetter(text[at - 2]) && kernel::IsAnyLetter(text[at - 3]) &&
        kernel::IsBlankOrEnd(text, at + 1))
      return true;
  }
  return false;
}

using Name = std::span<const std::string>;  // its words

support::PersonWords PersonWordsOf(const ClientSettings& settings) {
  return {*settings.matching, settings.habits->words};
}

// Whatever stands behind a title and given names is a surname: "Dr Wines", "Mrs Kim Towers"; and so
// is what a single initial leaves, "J Towers". "Jo & Kim" are people too.
bool NamesPeople(const ClientSettings& settings, Name name) {
  if (name.size() < 2) return false;
  const support::PersonWords people = PersonWordsOf(settings);
  const auto is_given = [&](const std::string& word) { return people.IsGiven(word); };
  const bool has_initial = name.size() == 2 && name.front().size() == 1;
  const bool are_two =
      name.size() == 3 && people.IsForename(name.front()) && people.IsForename(name.back());
  return has_initial || ((people.IsTitle(name.front()) || are_two) &&
                         std::ranges::all_of(name.first(name.size() - 1), is_given));
}

// "The Granary", but not "The Hon J Specimen", "The late John Specimen" or "The Occupier".
bool BeginsLikeBuilding(const ClientSettings& settings, Name name) {
  const support::PersonWords people = PersonWordsOf(settings);
  const settings::Vocabulary& words = settings.habits->words;
  const auto names_person = [&](const std::string& word) {
    return people.IsTitle(word) || words.Has(WordKind::kAddressee, word);
  };
  return name.size() > 1 && words.Has(WordKind::kArticle, name.front()) &&
         std::ranges::none_of(name, names_person);
}

// Whether a word that few people are called by is somebody's surname, as in "Mary Lodge", "Lodge
// Mary" and "van der Schuur", but not in "Elm Lodge" and "Ivy Lodge".
bool IsSurname(const ClientSettings& settings, Name name, const std::string& word) {
  const support::PersonWords people = PersonWordsOf(settings);
  const settings::Vocabulary& words = settings.habits->words;
  const Name before = name.first(static_cast<size_t>(&word - name.data()));
  const Name beside = before.empty() ? name.subspan(1) : before;
  // But the Hall of "Victoria Hall" is no rare surname.
  const bool is_rare = words.Has(WordKind::kFirm, word);
  const auto leads_surname = [&](const std::string& other) {
    return (people.IsGiven(other) && !(is_rare && words.Has(WordKind::kHouseName, other))) ||
           (words.Has(WordKind::kParticle, other) && &other + 1 == &word) ||
           words.Has(WordKind::kAddressee, other);
  };
  return words.Has(WordKind::kSurname, word) &&
         (beside.empty() || std::ranges::any_of(beside, leads_surname));
}

// Germans, Dutch and Danes join words: "Blumenladen". But Sturm is no tower (Turm), and Verschuur
// comes from "van der Schuur".
bool EndsInTrade(const settings::Vocabulary& words, std::string_view word) {
  for (size_t start = kMostInitials; start < word.size(); ++start) {
    if (words.Has(WordKind::kFirm, word.substr(start)))
      return !words.Has(WordKind::kParticle, word.substr(0, start));
  }
  return false;
}

// The part between commas that is called so, or none.
std::string_view FirmAmong(const ClientSettings& settings, std::string_view names) {
  for (std::string_view rest = names; !rest.empty();) {
    const std::string_view part = rest.substr(0, rest.find(','));
    if (NamesFirmOrBuilding(settings, part)) return part;
    const std::string_view behind = PersonWordsOf(settings).BehindPerson(kernel::Trim(part));
    if (!behind.empty() && NamesFirmOrBuilding(settings, behind)) return behind;
    rest.remove_prefix(std::min(part.size() + 1, rest.size()));
  }
  return {};
}

// Where something begins that no person is called, or the end: the "Flat 9" of "J Specimen Flat 9",
// but not the 3rd of "John Specimen 3rd".
size_t EndOfPerson(const ClientSettings& settings, std::string_view text) {
  const settings::Vocabulary& words = settings.habits->words;
  // Some people are called Garden, but with another name in front. And the GF of "GF Smith" are
  // initials.
  std::string_view behind = text;
  const std::string_view first = kernel::TakeWord(behind);
  const bool may_be_initials = first.size() <= kMostInitials && !behind.empty();
  if (!may_be_initials && words.Has(WordKind::kFloorName, first)) return 0;
  const TypedNumbers numbers(*settings.habits, text);
  const auto is_of_address = [&](const Number& number) {
    return number.whole.data() == text.data() ||
           (number.counts != Counts::kNothing && !words.Has(WordKind::kSurname, number.whole));
  };
  const auto number = std::ranges::find_if(numbers.All(), is_of_address);
  size_t end = text.size();
  if (number != numbers.All().end()) {
    end = numbers.Before(*number).size();
    // A word may count what nobody has listed: "Tower 2".
    const bool ends_text = number->word.empty() && numbers.Behind(*number).empty();
    if (ends_text) {
      const size_t word = kernel::WordStartBefore(text, end);
      const size_t two_words = kernel::WordStartBefore(text, word);
      end = UFBeginsPOBox(text.substr(two_words, end - two_words)) ? two_words : word;
      // "Am Mühlbach 7" has nobody in front.
      if (settings.habits->number_follows_street && MayNameFirm(settings, text.substr(0, end)))
        return 0;
    }
  }
  for (std::string_view rest = text.substr(0, end); !rest.empty();) {
    const std::string_view word = kernel::TakeWord(rest);
    // "Villa Rose" is a building, and Jean Villa is not.
    const bool begins_more = word.data() == text.data() && !rest.empty();
    if (!begins_more && words.Has(WordKind::kSurname, word)) continue;
    // "Ground Floor": what belongs to the word stands before it as well.
    if (NamesPartOfBuilding(*settings.habits, word)) return 0;
    const bool ends_with_floor =
        rest.empty() && word.size() > kMostInitials && words.Has(WordKind::kFloorName, word);
    if (ends_with_floor) return static_cast<size_t>(word.data() - text.data());
  }
  return end;
}

// The part of a line of names that belongs to the address; empty when it may all be a person.
std::string_view AddressAmong(SLCInstance& instance, std::string_view names) {
  for (const std::string& firm : instance.firms) {
    if (const size_t at = names.find(firm); at != names.npos) return names.substr(at, firm.size());
  }
  const std::string_view rest = names.substr(EndOfPerson(instance.settings, names));
  const std::string_view firm = FirmAmong(instance.settings, names);
  if (firm.empty() || firm.data() >= rest.data()) return rest;
  instance.firms.emplace_back(firm);
  return firm;
}

}  // namespace

// A firm says so by any word, "Sample Bakery Anytown", or by how its name ends: "Specimen S.A.",
// but not "SA Specimen". A building does by its article, "The Granary", or its first or last word:
// "Rose House", "Town Hall", "Haus Rose" and "Résidence Rose", but neither "J House" nor "Alan
// Hall". Only a firm is called after two people without anything else, or after what is somebody's:
// "Sample & Specimen" and "Specimen's".
bool NamesFirmOrBuilding(const ClientSettings& settings, std::string_view text) {
  const Habits& habits = *settings.habits;
  const settings::Vocabulary& words = habits.words;
  const std::vector<std::string> name = support::WordsOfName(text);
  const auto is_long = [](std::string_view word) { return word.size() > kMostInitials; };
  const bool joins_words = habits.number_follows_street && !habits.type_leads;
  const auto names_trade = [&](const std::string& word) {
    return !IsSurname(settings, name, word) &&
           (words.Has(WordKind::kFirm, word) || (joins_words && EndsInTrade(words, word)));
  };
  const auto names_company = [&](std::string_view word) {
    return is_long(word) && (words.Has(WordKind::kCompany, word) ||
                             settings::IsKnownAnywhere(WordKind::kCompany, word));
  };
  if (std::ranges::any_of(name, names_company)) return true;
  if (NamesPeople(settings, name)) return false;
  if (BeginsLikeBuilding(settings, name)) return true;
  if (std::ranges::any_of(name, names_trade) || NamesOwner(text)) return true;
  if (name.size() < 2) return false;

  const auto names_building = [&](const std::string& word, std::string_view beside) {
    return is_long(beside) && words.Has(WordKind::kBuilding, word) &&
           !IsSurname(settings, name, word);
  };
  const bool joins_two = name.size() == 3 && is_long(name.front()) && is_long(name.back()) &&
                         (name[1].empty() || words.Has(WordKind::kAnd, name[1]));
  return joins_two || words.Has(WordKind::kCompany, name.back()) ||
         (is_long(name.front()) && words.Has(WordKind::kLeadingType, name.front())) ||
         names_building(name.front(), name.back()) ||
         names_building(name.back(), name[name.size() - 2]);
}

bool MayNameFirm(const ClientSettings& settings, std::string_view text) {
  return !PersonWordsOf(settings).NamePerson(text);
}

void TakeAddressFromNames(SLCInstance& instance) {
  constexpr uint32_t kBeforeTown = ObjectBits(datafiles::kPremise, datafiles::kOrganisation,
                                              datafiles::kStreet, datafiles::kPoBox);
  TOKTokenBlock& block = instance.Block();
  for (size_t index = 0; index < block.tokens.size(); ++index) {
    const std::string& names = block.tokens[index].text;
    if (block.tokens[index].consumed) continue;
    const bool is_of_names = block.tokens[index].user.IsOnly(datafiles::kName);
    const bool is_firm = std::ranges::count(instance.firms, names) > 0;
    if (!is_of_names && !is_firm) continue;
    const std::string_view part = AddressAmong(instance, names);
    if (!kernel::HasAlnum(part)) continue;
    const auto start = static_cast<size_t>(part.data() - names.data());
    const size_t end = start + part.size();
    // A token without letters or digits is not split off, nor is any when there are too many.
    TOKSplitToken(block, {index, end});
    if (kernel::HasAlnum(names.substr(0, start)) && TOKSplitToken(block, {index, start})) ++index;
    TOKToken& address = block.tokens[index];
    address.determined.Clear();
    address.user.Clear();
    AddElements(address.user, *instance.settings.element_table, kBeforeTown);
  }
}

}  // namespace search_client
