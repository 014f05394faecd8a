#include "tools/lldbuild/list/column_names.h"

#include <algorithm>
#include <unordered_map>
#include <vector>

#include "engine/settings/records/habits.h"
#include "kernel/text/scanning.h"
#include "kernel/text/text.h"
#include "tools/lldbuild/list/name_likeness.h"
#include "tools/lldbuild/list/notes.h"

namespace lldbuild {

namespace {

using enum ColumnUse;
using settings::WordKind;

constexpr std::string_view kFirms =
    " company organisation organization firm business workplace firma firmen bedrijf bedrijfs "
    "entreprise societe ";

// By their base letters: "Post code" and "Address line 2" are here too, and the ß of "Straße" is
// one. English names come first, then German, Dutch and French ones.
constexpr struct {
  ColumnUse use;
  std::string_view names;
} kColumnNames[] = {
    {kFirm, kFirms},
    {kFlat,
     " u subbuilding sbn saon sao adresszusatz zusatz wohnungs toevoeging toev huisletter "
     "huisnummertoevoeging "},
    {kPremise,
     " paon pao house hse hs bna door civic building premise premises prem property prop "
     "dwelling stair closeno streetnumber streetno stno rapid bldg haus hnr huis civique civ "
     "ty rhif "},
    {kLine,
     " address addr add addressline line streetaddress location situation adresse adresszeile "
     "anschrift adres adresregel cyfeiriad seoladh "},
    {kRoad,
     " street st stm road lane voie estate thoroughfare dependentthoroughfare strase strasse "
     "strasen strassen str straat openbareruimte rue stryd "},
    {kRoadPart,
     " streettype sttype streettypecode streetsuffix streetdirection direction roadtype "},
    {kBox, " pobox box postfach postbus "},
    {kRound, " rd ruraldelivery "},
    {kVillage,
     " locality dependentlocality ddl village vill townland tland suburb burb district "
     "neighbourhood neighborhood hamlet ortsteil ot pentref "},
    {kArea, " area community parish sub "},
    {kTown,
     " town township twn tn ptn near city posttown postoffice po place where municipality muni "
     "whereabouts ort stadt wohnort gemeinde plaats woonplaats wpl stad gemeente dorp ville "
     "municipalite tref baile taone "},
    {kCounty,
     " province prov state territory stateabbreviation county prefecture republic contae "},
    {kRegion, " region dep departement "},
    {kCountry, " country land pays "},
    {kCode,
     " postcode post p postalcode pcode pcd pc postal zip zipcode eircode eir eirc eirchod plz "
     "postleitzahl codepostal "}};

bool IsAmong(std::string_view words, std::string_view word) {
  for (size_t at = words.find(word); at != words.npos && !word.empty();
       at = words.find(word, at + 1)) {
    if (words[at - 1] == ' ' && words[at + word.size()] == ' ') return true;
  }
  return false;
}

// The names may be in any language.
bool SaysUnit(std::string_view word) {
  constexpr WordKind kKinds[] = {WordKind::kUnit, WordKind::kFloor, WordKind::kFloorName,
                                 WordKind::kPlot};
  const bool is_on_route = word == "stop";  // which also stands for a flat in America
  return word.size() > 1 && !is_on_route && std::ranges::any_of(kKinds, [&](WordKind kind) {
           return settings::IsKnownAnywhere(kind, word);
         });
}

// It is the house's, unless the name speaks of a unit: "Apartment No".
bool SaysNumber(std::string_view word) {
  return word == "n" || word == "nmbr" || settings::IsKnownAnywhere(WordKind::kNumber, word);
}

ColumnUse ListedUse(std::string_view word) {
  static const auto uses = [] {  // of each name, as every town of a list is looked up
    std::unordered_map<std::string_view, ColumnUse> by_name;
    for (const auto& [use, names] : kColumnNames) {
      for (const std::string_view name : kernel::Split(names, ' ')) by_name.try_emplace(name, use);
    }
    by_name.erase("");
    return by_name;
  }();
  const auto found = uses.find(word);
  return found != uses.end() ? found->second : kUnused;
}

ColumnUse UseOfWord(std::string_view word) {
  if (const ColumnUse listed = ListedUse(word); listed != kUnused) return listed;
  if (SaysNumber(word)) return kPremise;
  if (SaysUnit(word)) return kFlat;
  for (std::string_view ending : {"name", "naam", "number", "nummer", "no", "nr"}) {
    if (word.size() == ending.size() || !word.ends_with(ending)) continue;
    const ColumnUse use = UseOfWord(word.substr(0, word.size() - ending.size()));
    if (use == kFlat || use == kPremise || ending.starts_with("na")) return use;
  }
  return kUnused;
}

// Whose or which address it is, of several that a list may have: "Shipping street".
constexpr std::string_view kAddressesOf =
    " billing shipping mailing residential res correspondence postal post physical property prem ";
// These have numbers that are no house's: "Customer no.", "Factuurnummer".
constexpr std::string_view kOwners =
    " delivery home work site permanent primary current registered customer client contact invoice "
    "main other default buyer recipient ship bill deliver sold po sa to from "
    "rechnung rechnungs lieferung liefer versand privat geschaftlich dienstlich wohn "
    "factuur bezorg aflever lever verzend bezoek woon werk vestigings correspondentie "
    "facturation livraison ";

bool HasOtherNumber(std::string_view word) {
  return IsAmong(kOwners, word) || IsAmong(kFirms, word);
}
bool SaysWhose(std::string_view word) {
  return IsAmong(kAddressesOf, word) || HasOtherNumber(word);
}

// How much of "factuuradres" says so; 0 for a word that does not go on with what a column holds.
size_t OwnerBefore(std::string_view word, bool may_be_any) {
  constexpr size_t kLongest = 15, kShortestUse = 4;
  size_t end = std::min(word.size() - 1, kLongest);
  const auto is_owned = [&] {
    const std::string_view rest = word.substr(end);
    return (SaysWhose(word.substr(0, end)) && UseOfWord(rest) != kUnused) ||
           (may_be_any && rest.size() >= kShortestUse && rest != "city" &&  // "Electricity"
            ListedUse(rest) != kUnused);
  };
  while (end > 0 && !is_owned()) --end;
  return end;
}

// The "Line" of "1st Line"
std::string WithoutOrdinals(std::string_view name) {
  std::string text(name);
  for (const std::string_view ordinal : {"1st", "2nd", "3rd", "4th"}) {
    const size_t at = kernel::Lower(text).find(ordinal);
    if (at != text.npos) text.erase(at, ordinal.size());
  }
  return text;
}

// Lower case without accents: "StreetName", "P/code", "Unit #" and "Factuuradres" have two words.
std::vector<std::string> WordsOf(std::string_view name, bool may_have_any_owner) {
  std::vector<std::string> words = {""};
  char last = ' ';
  for (char c : WithoutOrdinals(name)) {
    const bool starts_word = kernel::ToLower(c) != c && kernel::ToUpper(last) != last;
    if (!kernel::IsAnyLetter(c) || starts_word) words.emplace_back();
    last = c;
    if (kernel::IsAnyLetter(c)) {
      words.back() += kernel::ToLower(kernel::FoldUpper(c));
    } else if (c == '#') {
      words.back() = "no";
      words.emplace_back();
    } else if (kernel::IsAmong(c, "/+&,")) {
      words.back() = "and";
      words.emplace_back();
    }
  }
  std::erase(words, "");
  if (!words.empty() && words.back() == "and") words.pop_back();  // "U/"
  // "Do you support a new bus stop?" has no owner.
  constexpr size_t kMostWithOwner = 4;
  may_have_any_owner &= words.size() <= kMostWithOwner;
  for (size_t i = 0; i < words.size(); ++i) {
    const std::string word = words[i];
    const size_t owner = UseOfWord(word) == kUnused ? OwnerBefore(word, may_have_any_owner) : 0;
    if (owner == 0) continue;
    words[i].resize(owner);
    words.insert(words.begin() + static_cast<std::ptrdiff_t>(i) + 1, word.substr(owner));
  }
  return words;
}

// Two uses in one name, "Street and number", make a column of both.
ColumnUse UseOfBoth(ColumnUse one, ColumnUse other) {
  constexpr struct {
    ColumnUse one, other, both;
  } kPairs[] = {
      {kRoad, kPremise, kLine},     {kRoad, kFlat, kLine},       {kRoad, kLine, kLine},
      {kRoad, kBox, kLine},         {kLine, kBox, kLine},        {kLine, kPremise, kLine},
      {kLine, kFlat, kLine},        {kCode, kTown, kTown},       {kCode, kVillage, kTown},
      {kVillage, kTown, kTown},     {kVillage, kArea, kVillage}, {kArea, kTown, kTown},
      {kVillage, kRound, kVillage}, {kRoad, kRound, kLine},      {kLine, kRound, kLine},
      {kTown, kRound, kTown},       {kPremise, kFlat, kPremise}, {kCounty, kRegion, kCounty},
      {kFlat, kBox, kFlat},         {kTown, kCounty, kTown},     {kTown, kRegion, kTown},
      {kTown, kCountry, kTown},     {kVillage, kCounty, kTown},  {kVillage, kRegion, kTown},
      {kCode, kCounty, kCode},      {kCode, kRegion, kCode},     {kCode, kArea, kTown},
      {kCode, kPremise, kLine},     {kRoad, kTown, kLine},       {kRoad, kVillage, kLine}};
  const auto* pair = std::ranges::find_if(kPairs, [&](const auto& each) {
    return (one == each.one && other == each.other) || (one == each.other && other == each.one);
  });
  return pair != std::end(kPairs) ? pair->both : kUnused;
}

// Reads what the words of a name say, one after the other. Of a word that is not known, as in
// "Tenant address", it may be said that it tells whose address it is.
class NameReader {
 public:
  explicit NameReader(bool may_have_any_owner) : may_have_any_owner_(may_have_any_owner) {}

  void Read(const std::string& word) {
    constexpr std::string_view kJoin = " and or with und u oder mit en et met inkl incl inc ";
    constexpr std::string_view kSayNothing =
        " of du d de c s l r nearest name nm enw position posn pos text desc descriptor code "
        "full extended "
        "additional first "
        "second third one two three four ";
    if (unit_.empty() && SaysUnit(word)) unit_ = word;
    const ColumnUse next = UseOfWord(word);
    const ColumnUse before = use_ == kNameless ? use_of_owner_ : use_;
    const bool opens_door = word == "code" && (before == kPremise || before == kFlat);
    const bool says_nothing = IsAmong(kSayNothing, word) && !opens_door;
    const bool is_unit = letters_.empty() && next == kFlat;  // "U/"
    const bool joins = IsAmong(kJoin, word) && !is_unit;
    if (word == "to") {  // "Post to street"
      use_ = kNameless;
      letters_.clear();
    }
    if (TakeOwner(word, next, next == kUnused && !says_nothing && !joins)) return;
    letters_ += word;
    if (says_nothing) return;
    if (joins) {
      is_joined_ = has_parts_ = true;
    } else {
      AddUse(word, next);
    }
  }

  ColumnMeaning Meaning() const {
    // A "Property number" or "Post town" is nobody's.
    if (const ColumnUse joined = UseOfWord(owner_ + letters_);
        !owner_.empty() && joined != kUnused) {
      return {.use = joined, .owner = {}, .unit = unit_};
    }
    if (has_other_number_ && SaysNumber(letters_)) {  // "Customer no."
      return {.use = owner_ == "home" ? kHomeNumber : kUnused, .owner = owner_, .unit = {}};
    }
    if (use_ == kNameless && use_of_owner_ != kNameless) {
      const bool is_owned = UseOfWord(owner_) != use_of_owner_;  // "Billing company"
      return {.use = use_of_owner_, .owner = is_owned ? owner_ : std::string()};
    }
    if (owner_.empty() && SaysNumber(letters_)) return {.use = kNumber};
    const ColumnUse whole = has_parts_ ? kUnused : UseOfWord(letters_);
    return {whole != kUnused || use_ == kNameless ? whole : use_, owner_, unit_};
  }

  const std::string& Owner() const { return owner_; }

 private:
  // Whether the word tells only whose address it is.
  bool TakeOwner(const std::string& word, ColumnUse next, bool is_unknown) {
    constexpr std::string_view kNoOwners[] = {"email", "mail", "web", "ip"};  // "Email address"
    const bool goes_on = use_ != kNameless && !HoldsStreet(use_);             // "Area manager"
    const bool may_be_owner =
        may_have_any_owner_ && is_unknown && !goes_on && std::ranges::count(kNoOwners, word) == 0;
    const bool is_owner = SaysWhose(word) || may_be_owner;
    if (!is_owner || (use_ != kNameless && next != kUnused)) return false;
    if (next != kUnused) use_of_owner_ = next;
    if (owner_.empty()) owner_ = word;
    has_other_number_ |= HasOtherNumber(word) || !SaysWhose(word);
    return true;
  }

  void AddUse(const std::string& word, ColumnUse next) {
    const bool is_unit_number =
        !is_joined_ && ((use_ == kFlat && SaysNumber(word)) || (is_number_ && next == kFlat));
    is_number_ = use_ == kNameless && SaysNumber(word);
    // "Address & postcode"
    const bool has_street = HoldsStreet(use_) || HoldsStreet(next);
    if (is_unit_number) {
      use_ = kFlat;
    } else if (is_joined_ && has_street && next != kUnused) {
      use_ = kLine;
    } else if (const ColumnUse both = UseOfBoth(use_, next); both != kUnused) {
      use_ = both;
    } else if (use_ != next && !(is_joined_ && next == kUnused)) {  // "Unit / buzz"
      // "Address 1 - City" and "Plaats bezoekadres"
      const bool is_of_this_address = next == kLine && use_ != kNameless && use_ != kUnused;
      if (!is_of_this_address) use_ = use_ == kNameless || use_ == kLine ? next : kUnused;
    }
    is_joined_ = false;
  }

  bool may_have_any_owner_;
  ColumnUse use_ = kNameless;           // until a word has told
  ColumnUse use_of_owner_ = kNameless;  // of a mere "Company name" or "Postal code"
  bool is_number_ = false, is_joined_ = false, has_parts_ = false, has_other_number_ = false;
  std::string owner_, unit_, letters_;
};

ColumnMeaning MeaningOfWords(std::string_view name, bool may_have_any_owner) {
  std::vector<std::string> words = WordsOf(name, may_have_any_owner);
  // "Farm / Flat" and "Cottage name" tell the house, but a mere "Farm" may hold its size, and a
  // "Cottage" what somebody has booked.
  const bool names_house = std::ranges::any_of(
      words, [](const std::string& word) { return IsAmong(" and or name ", word); });
  for (std::string& word : words) {
    if (names_house && IsAmong(" farm cottage ", word)) word = "house";
  }
  NameReader reader(may_have_any_owner);
  for (const std::string& word : words) reader.Read(word);
  if (words.size() > 1 && words.back() == "to" && std::ranges::all_of(words, SaysWhose)) {
    return {.use = kRecipient, .owner = reader.Owner(), .unit = {}};
  }
  return reader.Meaning();
}

}  // namespace

// Also of "Straße und Hausnr.", "Huisnr. + toev.", "PLZ / Ort" and "Suburb/Town". A street with its
// house is a line, and a postcode with its town is read like a town that begins with one.
ColumnMeaning MeaningOfColumn(std::string_view name, bool may_have_any_owner) {
  // They name houses too, but in "Plaats (huis)" and "Ville (bureau)" they tell whose address it
  // is.
  constexpr std::string_view kHomeOrWork[] = {"huis", "domicile", "bureau"};
  std::string outside(name);
  const std::string inside = kernel::Lower(TakeBrackets(outside));
  if (std::ranges::count(kHomeOrWork, inside) > 0) {
    ColumnMeaning meaning = MeaningOfWords(outside, may_have_any_owner);
    meaning.owner = inside;
    return meaning;
  }
  ColumnMeaning meaning = MeaningOfWords(name, may_have_any_owner);
  // "Postcode (if known)"
  if (meaning.use == kUnused && !inside.empty())
    meaning = MeaningOfWords(outside, may_have_any_owner);
  return meaning;
}

ColumnUse PlaceLike(std::string_view word) {
  constexpr size_t kFewestOfShort = 4, kFewestOfMisspelt = 5;
  constexpr int kMostDifferent = 10;
  const std::string small = kernel::Lower(kernel::Trim(word.substr(0, word.find('.'))));
  const bool is_short = word.ends_with('.') && small.size() >= kFewestOfShort;
  for (const auto& [use, names] : kColumnNames) {
    if (use != kVillage && use != kArea && use != kTown) continue;
    for (const std::string_view name : kernel::Split(kernel::Trim(names), ' ')) {
      const bool is_misspelt = small.size() >= kFewestOfMisspelt &&
                               name.size() >= kFewestOfMisspelt && small[0] == name[0] &&
                               DifferenceOf(small, name) <= kMostDifferent;
      if ((is_short && name.starts_with(small)) || is_misspelt) return use;
    }
  }
  return kUnused;
}

bool ComesSecond(std::string_view name) {
  constexpr std::string_view kSecond =
      " late billing bill invoice invoices inv payer contact contactpers emergency kin nok "
      "landlord seller vendor rechnung rechnungs fact factuur facturatie facturation facturer "
      "verkoper vermieter verhuurder proprietaire "
      "birth birthplace born geburtsort geb geboren geboorteplaats naissance ";
  return std::ranges::any_of(WordsOf(name, /*may_have_any_owner=*/false),
                             [&](const std::string& word) { return IsAmong(kSecond, word); });
}

std::string_view VillageNamedIn(std::string_view text) {
  const bool is_village = MeaningOfColumn(kernel::TakeWord(text)).use == kVillage;
  return is_village ? text : std::string_view();
}

}  // namespace lldbuild
