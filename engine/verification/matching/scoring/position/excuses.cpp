#include "engine/verification/matching/scoring/position/excuses.h"

#include <algorithm>
#include <functional>
#include <optional>
#include <span>
#include <utility>

#include "engine/datafiles/records/walks.h"
#include "engine/indexes/house_numbers/house_numbers.h"
#include "engine/settings/vocabulary.h"
#include "engine/verification/client/support/element_texts.h"
#include "engine/verification/client/support/numbers.h"
#include "engine/verification/matching/core/data/element_search.h"
#include "engine/verification/matching/core/data/record_queries.h"
#include "engine/verification/matching/core/text/text_compare.h"
#include "engine/verification/matching/core/text/text_tools.h"
#include "engine/verification/matching/core/text/token_text.h"
#include "engine/verification/matching/core/text/word_lists.h"
#include "engine/verification/matching/core/types/instance.h"
#include "engine/verification/matching/scoring/position/skipped_words.h"
#include "engine/verification/matching/scoring/units/equivalence_table.h"
#include "kernel/text/scanning.h"
#include "kernel/text/text.h"

namespace matching {
namespace {

bool Is(const SLGMapEntry* entry, uint16_t object) {
  return entry != nullptr && entry->element.object == object;
}

constexpr char kGapsOfName[] = {' ', datafiles::kNextItem, '\0'};

// The word of a street's name that is its type, if there is one: the Close of "St Example's Close".
std::string_view TypeOf(const SLGInstance& instance, std::string_view name) {
  const bool leads = instance.options.habits->type_leads;
  while (!name.empty()) {
    const size_t gap = leads ? name.find_first_of(kGapsOfName) : name.find_last_of(kGapsOfName);
    const std::string_view word = leads ? name.substr(0, gap) : name.substr(gap + 1);
    if (IsStreetType(instance, word)) return word;
    if (gap == name.npos) break;
    name = leads ? name.substr(gap + 1) : name.substr(0, gap);
  }
  return {};
}

// Of "AB1 Rear 2CD" the words "Rear 2CD" may pass for a postcode, but hold more than a typing
// error. Only the first half of a postcode, as AB1 and SW1A, has different lengths.
bool IsLikePostcode(std::string_view known, std::string_view typed) {
  // The second half of a ZIP+4 is another element.
  known = known.substr(0, known.find('-'));
  typed = typed.substr(0, typed.find('-'));
  for (bool is_first = true; !kernel::Trim(known).empty(); is_first = false) {
    const std::string_view own = TakeWord(known), word = TakeWord(typed);
    const bool may_differ = is_first && kernel::HasLetter(own) && SLHHasDigit(own);
    if (word.empty() || kernel::HasLetter(word) != kernel::HasLetter(own) ||
        SLHHasDigit(word) != SLHHasDigit(own) ||
        kernel::IsDigit(word[0]) != kernel::IsDigit(own[0]) ||
        (!may_differ && word.size() != own.size())) {
      return false;
    }
  }
  return kernel::Trim(typed).empty();
}

// --- The rows.

bool IsOtherPostcode(const LeftOver& left_over) {
  const bool stands_apart =
      left_over.IsWholeToken() ||
      (!left_over.gap.inside &&
       (Is(left_over.Left(), datafiles::kPostcode) || Is(left_over.Right(), datafiles::kPostcode)));
  if (!left_over.Token().IsPostcode() || !stands_apart) return false;
  const auto own =
      SLGFindElement(left_over.record, "C11"_element, {.ranges = true, .non_empty = true});
  return own && IsLikePostcode(datafiles::FirstName(*own), left_over.Token().text);
}

// The SW19 of "20 The Broadway, London SW19", and the 9998 of "9998 Proefdam". Beside the whole
// postcode, or before the street, B2 is a unit.
bool IsHalfOfPostcode(const LeftOver& left_over) {
  const SLGMapEntry* next = left_over.Behind();
  return !left_over.gap.inside && (next == nullptr || Is(next, datafiles::kPlace)) &&
         FindEntryOfObject(left_over.map, datafiles::kPostcode) == nullptr &&
         BeginsPostcode(left_over.record, kernel::Trim(left_over.text));
}

bool IsMostOf(std::string_view name, std::string_view text) {
  return 2 * std::ranges::count_if(text, IsAlnum) >= std::ranges::count_if(name, IsAlnum);
}

constexpr size_t kLongestName = 128;

// The length of the text that begins with this name, whatever its signs; 0 when the text begins
// with another one.
size_t LengthOfName(uint16_t language, std::string_view name, std::string_view text) {
  name = SLGSkipToAlnum(name);
  if (name.empty() || kernel::FoldUpper(name[0]) != kernel::FoldUpper(CharAt(text, 0))) return 0;
  // Tokens have "Hauptstrasse" for Hauptstraße, and in German "Muehle" for Mühle.
  char plain[kLongestName];
  const size_t length = KXStrFoldDiacritics(0, language, plain, sizeof plain, name.data(),
                                            static_cast<int32_t>(name.size()));
  size_t at = 0;
  for (const char c : std::string_view(plain, length - 1)) {
    if (!IsAlnum(c)) continue;
    at = SkipWhile(text, at, std::not_fn(IsAlnum));
    if (kernel::FoldUpper(CharAt(text, at)) != kernel::FoldUpper(c)) return 0;
    ++at;
  }
  return IsAlnum(CharAt(text, at)) ? 0 : at;
}

// Of all names that an element has.
size_t LengthOfAnyName(uint16_t language, std::string_view names, std::string_view text) {
  size_t longest = 0;
  datafiles::AnyName(names, [&](std::string_view name) {
    longest = std::max(longest, LengthOfName(language, name, text));
    return false;
  });
  return longest;
}

// The same for a street's name, whose words may have other forms: "North Main Street" for N Main
// St.
size_t LengthOfStreet(const EquivalenceTable& equivalences, std::string_view name,
                      std::string_view text) {
  const size_t size = text.size();
  while (!name.empty()) {
    const size_t end = std::min(name.find_first_of(kGapsOfName), name.size());
    const std::string_view own = name.substr(0, end), word = own.empty() ? own : TakeWord(text);
    if (!kernel::EqualNoCase(own, word) && !equivalences.AreFormsOfOne(own, word)) return 0;
    name.remove_prefix(std::min(end + 1, name.size()));
  }
  return size - text.size();
}

// The same for a postcode, of which spreadsheets lose the first 0. But the 5999 of "Hauptstr. 5999"
// may be a house.
size_t LengthOfPostcode(const LeftOver& left_over, std::string_view postcode,
                        std::string_view text) {
  const uint16_t language = left_over.instance.tables.common->language;
  const size_t length = LengthOfName(language, postcode, text);
  const size_t zeros = std::min(postcode.find_first_not_of('0'), postcode.size());
  const bool may_lack_zeros = zeros > 0 && FindEntry(left_over.map, kHouseNumber) != nullptr;
  return length > 0 || !may_lack_zeros ? length
                                       : LengthOfName(language, postcode.substr(zeros), text);
}

// A house may be called like its town, so a place stands behind something, unless the house has its
// number. But some begin with "NY 12395".
bool MayBePlace(const LeftOver& left_over) {
  return left_over.gap.right > 0 || Is(left_over.Right(), datafiles::kPlace) ||
         FindEntry(left_over.map, kHouseNumber) != nullptr ||
         (!left_over.map.empty() && Is(&left_over.map[0], datafiles::kPostcode));
}

// A region, or a place below it but none next to it.
bool IsOwnPlace(const SLGInstance& instance, const DDFElementCode& element) {
  const uint16_t neighbours = instance.options.Country().neighbours_tag;
  const bool is_neighbour = neighbours != 0 && element.level == 1 && element.tag == neighbours;
  return element.object == datafiles::kPlace && !is_neighbour;
}

// The length of the text that begins with the element, or 0.
size_t LengthOf(const LeftOver& left_over, const DDFElementCode& element, std::string_view names,
                std::string_view text) {
  if (element.object == datafiles::kPostcode)
    return LengthOfPostcode(left_over, datafiles::FirstName(names), text);
  const uint16_t language = left_over.instance.tables.common->language;
  const size_t length = LengthOfAnyName(language, names, text);
  if (length > 0 || element.object != datafiles::kStreet) return length;
  return LengthOfStreet(*left_over.instance.tables.equivalences, datafiles::FirstName(names), text);
}

bool StandsBesidePlace(const LeftOver& left_over) {
  return Is(left_over.Before(), datafiles::kPlace) || Is(left_over.Behind(), datafiles::kPlace);
}

// The second "High Street" of "12 High Street, High Street, Anytown", the first postcode of "5998,
// 14 Queen Street, Sampleton 5998", and a house's name that stands behind the town. A number alone
// may be that of a flat, unless it is a French department's beside its town.
bool RepeatsAddress(const LeftOver& left_over) {
  const bool has_word = kernel::HasLetter(left_over.text);
  const bool may_be_place = MayBePlace(left_over);
  const auto may_repeat = [&](const DDFElementCode& element) {
    switch (element.object) {
      case datafiles::kPostcode:
        return element.level == 0 && element.tag == 0;
      case datafiles::kPlace:
        return IsOwnPlace(left_over.instance, element) && (may_be_place || element.level == 0) &&
               (has_word || StandsBesidePlace(left_over));
      case datafiles::kStreet:
        return has_word;
      default:
        return has_word && (left_over.IsWholeToken() || SLGMapHasElement(left_over.map, element));
    }
  };
  std::string_view rest = left_over.text;
  for (;;) {
    rest.remove_prefix(SkipWhile(rest, 0, std::not_fn(IsAlnum)));
    if (rest.empty()) return true;
    size_t length = 0;
    SLGWalkElements(left_over.record, [&](const DDFElementCode& element, std::string_view names) {
      if (!may_repeat(element)) return false;
      length = std::max(length, LengthOf(left_over, element, names, rest));
      return false;
    });
    if (length == 0) return false;
    rest.remove_prefix(length);
  }
}

// "Sussex" for East Sussex, and the "New" of "New Suoth Wales", but not that of "New High Street".
bool NamesOwnRegion(const LeftOver& left_over) {
  const auto is_region = [](const SLGMapEntry* entry) {
    return Is(entry, datafiles::kPlace) && entry->element.level == 0;
  };
  if (!MayBePlace(left_over) || SLHHasDigit(left_over.text)) return false;
  const auto names = [&](const DDFElementCode& element, std::string_view text) {
    if (element.object != datafiles::kPlace || element.level != 0) return false;
    const std::string_view region = datafiles::FirstName(text);
    return is_region(left_over.Left()) || is_region(left_over.Right())
               ? HoldsTyped(left_over.instance, region, left_over.text)
               : NamesRegion(left_over.instance, region, left_over.text);
  };
  return SLGWalkElements(left_over.record, names);
}

// The "Shropshire" of "Newport, Shropshire, TF10 7AN", where the data have no counties. Without the
// postcode another Newport may be meant.
bool IsCountyWithoutData(const LeftOver& left_over) {
  return (StandsBesidePlace(left_over) || Is(left_over.Before(), datafiles::kPostcode)) &&
         FindEntryOfObject(left_over.map, datafiles::kPostcode) != nullptr &&
         settings::NamesCounty(left_over.instance.options.habits->words,
                               kernel::Trim(left_over.text)) &&
         datafiles::ElementName(left_over.record, "L11"_element).empty();
}

// "Sample County", or its last word behind a town with the same name. In front of all, Sample Co.
// is a firm.
bool NamesCounty(const LeftOver& left_over) {
  const bool has_states = left_over.instance.options.Country().regions_are_states;
  std::string_view county = datafiles::FirstName(datafiles::ElementName(
      left_over.record, {datafiles::kPlace, static_cast<uint16_t>(has_states ? 1 : 0), 0}));
  if (county.starts_with("Co. ")) county.remove_prefix(4);
  const std::string_view typed =
      kernel::Trim(std::string_view(left_over.Token().text).substr(0, left_over.gap.to));
  for (const std::string_view word : {" County", " Co", " Co."}) {
    const size_t length = county.size() + word.size();
    if (county.empty() || typed.size() < length || left_over.text.size() > length + 1) continue;
    const std::string_view end = typed.substr(typed.size() - length);
    const bool is_county = kernel::EqualFold(end.substr(0, county.size()), county) &&
                           kernel::EqualNoCase(end.substr(county.size()), word);
    const bool is_firm =
        word != " County" && left_over.gap.token == 0 && end.size() == typed.size();
    if (is_county) return !is_firm;
  }
  return false;
}

bool NamesPartOfPlace(const LeftOver& left_over) {
  return MayBePlace(left_over) && !SLHHasDigit(left_over.text) &&
         IsPartOfPlace(left_over.instance, left_over.record, left_over.text);
}

// The "North" behind "Main Street" at Main St N.
bool IsPartOfStreetInFull(const LeftOver& left_over) {
  const SLGMapEntry* street = left_over.Left();
  if (!Is(street, datafiles::kStreet) || left_over.gap.inside) return false;
  const DDFElementCode code = WholeElement(street->element);
  std::string_view name = datafiles::ElementName(left_over.record, code);
  const std::string_view word = kernel::Trim(left_over.text);
  const std::string_view last = name.substr(name.rfind(datafiles::kNextItem) + 1);
  return last.size() < name.size() &&
         left_over.instance.tables.equivalences->AreFormsOfOne(word, last);
}

// "Smith and Sons" for the firm of Smith & Sons Builders.
bool NamesOwnFirm(const LeftOver& left_over) {
  if (left_over.gap.inside || SLHHasDigit(left_over.text)) return false;
  const EquivalenceTable& forms = *left_over.instance.tables.equivalences;
  const std::string_view firm = datafiles::ElementName(left_over.record, "O11"_element);
  const auto is_of_firm = [&](std::string_view word) {
    return HoldsTyped(left_over.instance, firm, word) ||
           kernel::AnyWord(firm, [&](auto own) { return forms.AreFormsOfOne(word, own); });
  };
  for (std::string_view rest = kernel::Trim(left_over.text); !rest.empty();) {
    if (!is_of_firm(kernel::TakeWord(rest))) return false;
  }
  return true;
}

// The Ltd of "Sample Bakery Ltd" and the SARL of "SARL Exemple", where the data have neither.
bool IsFormOfCompany(const LeftOver& left_over) {
  const bool follows_firm = Is(left_over.IsWholeToken() ? left_over.Before() : left_over.Left(),
                               datafiles::kOrganisation);
  return (follows_firm || Is(left_over.Right(), datafiles::kOrganisation)) &&
         !left_over.gap.inside &&
         settings::NamesCompanyForm(left_over.instance.options.habits->words, left_over.text);
}

// The "Stn Main" of "PO Box 20 Stn Main". Without the postcode the box of another post office may
// be meant.
bool IsPostOfficeOfBox(const LeftOver& left_over) {
  std::string_view text = left_over.text;
  return !left_over.gap.inside && Is(left_over.Before(), datafiles::kPoBox) &&
         FindEntryOfObject(left_over.map, datafiles::kPostcode) != nullptr &&
         left_over.instance.options.habits->words.Has(settings::WordKind::kBeside, TakeWord(text));
}

// The "No." of "No. 12".
bool IsWordBeforeNumber(const LeftOver& left_over) {
  const SLGMapEntry* house = left_over.Right();
  std::string_view rest = left_over.text;
  return Is(house, datafiles::kPremise) &&
         house_numbers::NamesNumber(*left_over.instance.options.habits, TakeWord(rest)) &&
         !kernel::HasAlnum(rest) &&
         kernel::IsDigit(CharAt(left_over.Token().text, house->characters.first));
}

// The s of "St James's Road", where the data have St James Road.
bool IsPossessiveOfStreet(const LeftOver& left_over) {
  constexpr size_t kLength = 2;  // of "'s"
  return Is(left_over.Left(), datafiles::kStreet) &&
         kernel::Trim(left_over.text).size() == kLength &&
         left_over.instance.tables.equivalences->IsPossessive(left_over.Token().text,
                                                              left_over.gap.from);
}

constexpr Excuse kExcuses[] = {
    {"the article of a name", IsArticleOfName},
    {"the misspelt type of the street whose name stands beside it", IsTypeBesideName},
    {"the word of a flat that the data know by its number alone", IsWordOfBareFlat},
    {"the word before a number", IsWordBeforeNumber},
    {"the word before a place", IsWordBeforePlace},
    {"the county of the address", NamesCounty},
    {"the address has another postcode", IsOtherPostcode, /*leaves_doubt=*/true},
    {"the first half of the postcode", IsHalfOfPostcode},
    {"a part of the address, typed once more", RepeatsAddress},
    {"the region of the address", NamesOwnRegion},
    {"a county, and the data have none", IsCountyWithoutData},
    {"the post office of the box", IsPostOfficeOfBox, /*leaves_doubt=*/false, /*is_listed=*/true},
    {"a part of a place's name", NamesPartOfPlace, /*leaves_doubt=*/true},
    {"the end of the street's name, which the data have short", IsPartOfStreetInFull},
    {"a part of the firm's name", NamesOwnFirm},
    {"how the firm is set up", IsFormOfCompany},
    {"a little word between two parts of a street", IsLinkWithinStreet},
    {"the s of a possessive, which the data lack", IsPossessiveOfStreet, /*leaves_doubt=*/true},
};

}  // namespace

const SLGToken& LeftOver::Token() const { return instance.request.tokens[gap.token]; }

const SLGMapEntry* LeftOver::Left() const {
  const SLGMapEntry* before = Before();
  return before != nullptr && before->token == gap.token ? before : nullptr;
}

const SLGMapEntry* LeftOver::Right() const {
  if (gap.inside) return Left();
  const SLGMapEntry* behind = Behind();
  return behind != nullptr && behind->token == gap.token ? behind : nullptr;
}

const Excuse* FindExcuse(const LeftOver& left_over) {
  const auto row =
      std::ranges::find_if(kExcuses, [&](const Excuse& excuse) { return excuse.holds(left_over); });
  return row != std::end(kExcuses) ? row : nullptr;
}

bool IsSaidAlready(const LeftOver& left_over) {
  const Excuse* excuse = FindExcuse(left_over);
  return excuse != nullptr && !excuse->leaves_doubt;
}

bool BeginsPostcode(const LL2Data& record, std::string_view text) {
  const std::string_view postcode =
      datafiles::FirstName(datafiles::ElementName(record, "C11"_element));
  const size_t half = postcode.find(' ');
  return half != postcode.npos && text.size() >= half && text.size() < postcode.size() &&
         kernel::StartsWithNoCase(postcode, text) && PositionOfHouse(record) != 0;
}

bool IsArticleOfName(const LeftOver& left_over) {
  return left_over.instance.options.habits->words.Has(settings::WordKind::kLeftOut,
                                                      kernel::Trim(left_over.text)) &&
         !left_over.gap.inside &&
         (Is(left_over.Right(), datafiles::kPremise) || Is(left_over.Right(), datafiles::kStreet) ||
          Is(left_over.Right(), datafiles::kOrganisation));
}

bool IsWordBeforePlace(const LeftOver& left_over) {
  constexpr std::string_view kWords[] = {"Co", "County", "OT", "Ortsteil"};
  if (!Is(left_over.Right(), datafiles::kPlace) || left_over.gap.inside) return false;
  const std::string word = SLGKeepAlnum(left_over.text);
  const auto is_word = [&](std::string_view own) {
    return kernel::EqualNoCase(SLGKeepAlnum(own), word);
  };
  // What lies near a town is not in it, unless a village there was typed.
  const bool is_near = Is(left_over.Before(), datafiles::kPlace) &&
                       left_over.instance.options.habits->words.Has(settings::WordKind::kBeside,
                                                                    kernel::Trim(left_over.text));
  return is_near || std::ranges::any_of(kWords, is_word) ||
         std::ranges::any_of(left_over.instance.Settings().LieuDitDesc.plain, is_word);
}

bool IsOtherWordOfFlat(const LeftOver& left_over) {
  const house_numbers::Habits& habits = *left_over.instance.options.habits;
  const SLGMapEntry* flat = left_over.Right();
  const bool is_number_of_flat =
      Is(flat, datafiles::kPremise) && !left_over.gap.inside &&
      kernel::IsDigit(CharAt(left_over.Token().text, flat->characters.first));
  if (!is_number_of_flat || !house_numbers::NamesUnit(habits, kernel::Trim(left_over.text)))
    return false;
  const DDFElementCode& code = flat->element;
  std::string known;
  SLHGetElementText(left_over.record, WholeElement(code), known);
  std::string_view rest = known;
  return house_numbers::NamesUnit(habits, TakeWord(rest));
}

bool IsWordOfBareFlat(const LeftOver& left_over) {
  const SLGMapEntry* flat = left_over.Right();
  if (!Is(flat, datafiles::kPremise)) return false;
  // Of "Unit 3" the 3 is the second part.
  const DDFElementCode& code = flat->element;
  if (code.item != kAnyElement && code.item > 0) return false;
  const std::string_view word = kernel::Trim(left_over.text);
  if (word.empty() || SLHHasDigit(word) || word.find(' ') != word.npos) return false;
  const std::string_view known =
      SLGFindElement(left_over.record, code, {.ranges = true}).value_or("");
  const bool is_bare = known.starts_with('#') || (code.level > 0 && SLHHasDigit(known));
  // Door 1 of the ground floor, "st. 1", is not the first floor.
  const settings::Vocabulary& words = left_over.instance.options.habits->words;
  return is_bare && SLGTextIsPremiseItem(left_over.instance, word) &&
         !HasFloorWord(left_over.instance, word) &&
         !words.Has(settings::WordKind::kFloorName, word);
}

bool IsPartOfPlace(const SLGInstance& instance, const LL2Data& record, std::string_view text) {
  return SLGWalkElements(record, [&](const DDFElementCode& element, std::string_view names) {
    return IsOwnPlace(instance, element) && element.level > 0 && HoldsTyped(instance, names, text);
  });
}

bool NamesRegion(const SLGInstance& instance, std::string_view region, std::string_view text) {
  text = kernel::Trim(text);
  if (!HoldsTyped(instance, region, text)) return false;
  return !instance.options.Country().regions_are_states ||
         (IsMostOf(region, text) && kernel::EqualFold(region.substr(0, text.size()), text));
}

bool IsTypeBesideName(const LeftOver& left_over) {
  const SLGMapEntry *entry = left_over.Right(), *before = left_over.Left();
  // In France the Rue of Grande Rue stands behind.
  const bool is_behind =
      Is(before, datafiles::kStreet) && left_over.instance.options.habits->type_leads;
  if (is_behind) entry = before;
  if (!Is(entry, datafiles::kStreet) || left_over.gap.inside) return false;
  std::string_view rest = left_over.text;
  const std::string_view word = TakeWord(rest);
  if (!kernel::Trim(rest).empty()) return false;
  const DDFElementCode street = WholeElement(entry->element);
  const std::string_view name = datafiles::ElementName(left_over.record, street);
  const std::string_view type = TypeOf(left_over.instance, name);
  const bool stands_there = is_behind ? type.end() == name.end() : type.begin() == name.begin();
  return stands_there && StandsForType(left_over.instance, type, word) &&
         !TypeWasTyped(left_over, street);
}

bool IsLinkWithinStreet(const LeftOver& left_over) {
  const SLGMapEntry *left = left_over.Left(), *right = left_over.Right();
  if (left == nullptr || right == nullptr || !SameElement(left->element, right->element))
    return false;
  for (std::string_view rest = left_over.text; !kernel::Trim(rest).empty();) {
    // In "Rue ed l'Église" two letters have changed places.
    const std::string word = kernel::Upper(TakeWord(rest));
    const auto is_link = [&](const std::string& link) {
      return std::ranges::is_permutation(kernel::Upper(link), word);
    };
    if (std::ranges::none_of(left_over.instance.Settings().StreetPrep, is_link)) return false;
  }
  return true;
}

bool TypeLeadsName(const LeftOver& left_over, const DDFElementCode& street) {
  const std::string_view name = datafiles::ElementName(left_over.record, street);
  const std::string_view type = TypeOf(left_over.instance, name);
  return !type.empty() && type.data() == name.data();
}

bool TypeWasTyped(const LeftOver& left_over, const DDFElementCode& street) {
  const std::string_view name = datafiles::ElementName(left_over.record, street);
  return std::ranges::any_of(left_over.map, [&](const SLGMapEntry& entry) {
    if (!SameElement(entry.element, street)) return false;
    return entry.element.item == kAnyElement
               ? entry.score == kFullScore
               : IsStreetType(left_over.instance, datafiles::SubItem(name, entry.element.item));
  });
}

std::string WithoutStreetType(const LeftOver& left_over, const DDFElementCode& street) {
  const SLGInstance& instance = left_over.instance;
  const std::string_view own_type =
      TypeOf(instance, datafiles::ElementName(left_over.record, street));
  const SLGMapEntry* left = left_over.Left();
  bool follows_name = left != nullptr && SameElement(left->element, street);
  std::string kept;
  for (std::string_view rest = left_over.text; !kernel::Trim(rest).empty();) {
    const std::string_view word = TakeWord(rest);
    const bool is_misspelt =
        std::exchange(follows_name, false) && StandsForType(instance, own_type, word);
    // A Road is no Street, so the word is told of.
    const bool is_type =
        IsStreetType(instance, word) && instance.tables.equivalences->AreFormsOfOne(word, own_type);
    if (!is_misspelt && !is_type) kept.append(kept.empty() ? "" : " ").append(word);
  }
  return kept;
}

}  // namespace matching
