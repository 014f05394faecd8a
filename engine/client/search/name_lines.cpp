#include "engine/client/search/name_lines.h"

#include <algorithm>
#include <iterator>
#include <string>

#include "engine/framework/base/po_box_entry.h"
#include "engine/indexes/house_numbers/house_numbers.h"
#include "kernel/text/scanning.h"
#include "kernel/text/text.h"

namespace search_client {
namespace {

using house_numbers::Counts;
using house_numbers::Number;
using house_numbers::TypedNumbers;
using settings::WordKind;

constexpr size_t kMostInitials = 2;

// The L of "L Specimen" is an initial, and no level.
bool NamesPartOfBuilding(const house_numbers::Habits& habits, std::string_view word) {
  return word.size() > kMostInitials &&
         (house_numbers::NamesUnit(habits, word) || house_numbers::NamesFloor(habits, word));
}

// The part between commas that is called so, or none.
std::string_view FirmAmong(const settings::Vocabulary& words, std::string_view names) {
  for (std::string_view rest = names; !rest.empty();) {
    const std::string_view part = rest.substr(0, rest.find(','));
    if (NamesFirmOrBuilding(words, part)) return part;
    rest.remove_prefix(std::min(part.size() + 1, rest.size()));
  }
  return {};
}

// Where something begins that no person is called, or the end: the "Flat 9" of "J Specimen Flat 9",
// but not the 3rd of "John Specimen 3rd".
size_t EndOfPerson(const ClientSettings& settings, std::string_view text) {
  const settings::Vocabulary& words = settings.habits->words;
  // Some people are called Garden, but with another name in front.
  std::string_view behind = text;
  if (words.Has(WordKind::kFloorName, kernel::TakeWord(behind))) return 0;
  const TypedNumbers numbers(*settings.habits, text);
  const auto is_of_address = [&](const Number& number) {
    return number.counts != Counts::kNothing || number.whole.data() == text.data();
  };
  const auto number = std::ranges::find_if(numbers.All(), is_of_address);
  size_t end = text.size();
  if (number != numbers.All().end()) {
    end = static_cast<size_t>(number->whole.data() - text.data());
    // A word may count what nobody has listed: "Tower 2".
    const bool ends_text = number->word.empty() && end + number->whole.size() == text.size();
    const auto word_before = [&](size_t at) {
      return kernel::WordStart(text, kernel::SkipBackWhile(text, at, kernel::IsSpace));
    };
    if (ends_text) {
      const size_t word = word_before(end), two_words = word_before(word);
      end = UFBeginsPOBox(text.substr(two_words, end - two_words)) ? two_words : word;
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
  for (const std::string& firm : instance.firms_among_names) {
    if (const size_t at = names.find(firm); at != names.npos) return names.substr(at, firm.size());
  }
  const std::string_view rest = names.substr(EndOfPerson(instance.settings, names));
  const std::string_view firm = FirmAmong(instance.settings.habits->words, names);
  if (firm.empty() || firm.data() >= rest.data()) return rest;
  instance.firms_among_names.emplace_back(firm);
  return firm;
}

}  // namespace

// "Sample Bakery", "Specimen S.A." and "Widget GmbH", but not the initials of "SA Specimen"; "Rose
// House", "Haus Rose" and "Résidence Rose", but neither J House nor Alan Hall.
bool NamesFirmOrBuilding(const settings::Vocabulary& words, std::string_view text) {
  std::string letters;
  bool is_known = false;
  for (size_t before = 0; !text.empty() && !is_known; before = letters.size()) {
    letters.clear();
    std::ranges::copy_if(kernel::TakeWord(text), std::back_inserter(letters), kernel::IsAlnum);
    const bool may_be_initials = letters.size() <= kMostInitials, is_first = before == 0;
    const bool is_last = text.empty();
    is_known =
        words.Has(WordKind::kFirm, letters) ||
        (words.Has(WordKind::kCompany, letters) && (!may_be_initials || (!is_first && is_last))) ||
        (!may_be_initials && settings::IsKnownAnywhere(WordKind::kCompany, letters)) ||
        ((is_last    ? before
          : is_first ? text.size()
                     : 0) > kMostInitials &&
         words.Has(WordKind::kBuilding, letters) && !words.Has(WordKind::kSurname, letters)) ||
        (is_first && !is_last && words.Has(WordKind::kLeadingType, letters));
  }
  return is_known;
}

void TakeAddressFromNames(SLCInstance& instance) {
  constexpr uint32_t kBeforeTown = ObjectBits(datafiles::kPremise, datafiles::kOrganisation,
                                              datafiles::kStreet, datafiles::kPoBox);
  TOKTokenBlock& block = instance.Block();
  for (size_t index = 0; index < block.tokens.size(); ++index) {
    const std::string& names = block.tokens[index].text;
    if (block.tokens[index].consumed || !block.tokens[index].user.IsOnly(datafiles::kName))
      continue;
    const std::string_view part = AddressAmong(instance, names);
    if (!kernel::HasAlnum(part)) continue;
    const auto start = static_cast<size_t>(part.data() - names.data());
    const size_t end = start + part.size();
    // A token without letters or digits is not split off, nor is any when there are too many.
    TOKSplitToken(block, {index, end});
    if (kernel::HasAlnum(names.substr(0, start)) && TOKSplitToken(block, {index, start})) ++index;
    tokeniser::TokenItems& items = block.tokens[index].user;
    items.Clear();
    AddElements(items, *instance.settings.element_table, kBeforeTown);
  }
}

}  // namespace search_client
