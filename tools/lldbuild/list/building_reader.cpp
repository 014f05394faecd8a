#include "tools/lldbuild/list/building_reader.h"

#include <algorithm>
#include <utility>

#include "kernel/text/scanning.h"
#include "tools/lldbuild/list/counted_names.h"
#include "tools/lldbuild/list/notes.h"
#include "tools/lldbuild/list/number_writings.h"
#include "tools/lldbuild/list/part_reader.h"
#include "tools/lldbuild/list/word_ends.h"

namespace lldbuild {

using settings::WordKind;

PartReader::PartReader(std::span<const ListPart> parts, const CountryWords& words,
                       const ListNames& list, ListedAddress& address)
    : parts_(parts),
      country_(words.Country()),
      words_(words),
      streets_(words.Streets()),
      address_(address),
      names_(words, list, address),
      house_(words, address),
      has_own_house_(HasHouseColumn(parts, country_)),
      roads_(std::ranges::count(parts, ColumnUse::kRoad, &ListPart::use)) {}

void PartReader::Read() {
  bool follows_note = false, names_other = false;
  std::string lost_number;
  for (const ListPart& part : parts_) {
    // "key from the Maunds, 4 The Cross"
    const bool is_others = names_other && part.goes_on && kernel::IsDigit(part.text[0]);
    if (is_others) address_.doubt = part.text + " may be somebody else's";
    names_other = names_.IsRemark(part.text, "") && kernel::AnyWord(part.text, [](auto word) {
                    return word == "from" || word == "with";
                  });
    const bool is_below_street = names_.HasStreet();
    const size_t losses = address_.losses.size();
    follows_note &= part.goes_on;
    if (IsOfNote(part.text, follows_note)) {
      if (!HasWord(part.text)) lost_number = part.text;
      // "14 High Street, ring first, or 3 Mill Lane" may be another house.
      names_.LoseNote(part.text);
    } else {
      std::string text = WithUsualNumbers(WithoutOthers(part), words_);
      const bool is_date = kernel::HasLetter(text) && IsDate(text, words_);  // "sold - Jan 17"
      if (is_date) address_.LoseNote(std::exchange(text, {}));
      if (!text.empty()) ReadPart(text, part);
      const bool is_remark = names_.Last() == part.text && names_.IsRemark(part.text, "") &&
                             !kernel::HasDigit(part.text);  // the "mince" of "mince, 500g"
      const bool has_note = is_remark || address_.losses.size() > losses;
      follows_note = has_note && !words_.BeginsWithCareOf(part.text);
    }
    // But "14 High Street, gone away | Nether End" has it above the village.
    const auto next = parts_.subspan(static_cast<size_t>(&part - parts_.data()) + 1);
    const bool is_above = !std::ranges::all_of(next, &ListPart::goes_on);
    address_.has_note_below_street |=
        is_below_street && !is_above && address_.losses.size() > losses;
  }
  names_.Sort();
  house_.Finish(has_own_house_);
  names_.DoubtHouse(has_own_house_);
  // "Key under pot - 50"
  const bool may_be_house =
      !lost_number.empty() && address_.number.empty() && !address_.names_building;
  if (may_be_house) address_.doubt = lost_number + " may be the house";
}

// Unlike "3x" and "32 and 40".
bool PartReader::HasWord(std::string_view text) const {
  return std::ranges::any_of(kernel::Split(text, ' '), [this](std::string_view word) {
    return std::ranges::count_if(word, kernel::IsAnyLetter) > 1 && !JoinsNumbers(word, words_);
  });
}

// Whether a text is none of the address, by what stands before it.
bool PartReader::IsOfNote(std::string_view text, bool follows_note) const {
  const bool has_address = names_.HasStreet() && !address_.number.empty();
  std::string_view number = text;  // "14 High Street, No 5"
  const bool has_sign = words_.Has(WordKind::kNumber, kernel::TakeWord(number));
  if (has_sign && has_address && !HasWord(number)) return true;
  if (IsNoteBehindBox(text)) return true;
  // "agent pays - Leech & Co" and "ring before 8, 0-12", but "back door, 14, Mill Lane"
  const bool may_be_house = names_.Size() == 0 && address_.number.empty();
  return follows_note && (HasWord(text) ? has_address && !IsSurelyAddress(text) : !may_be_house);
}

// "closed 2020", but not "14 high street"
bool PartReader::IsNoteBehindBox(std::string_view text) const {
  return !address_.box.empty() && names_.IsRemark(text, "") && !streets_.HasType(text);
}

// Whether a text tells by itself that it belongs to an address: a flat or a village.
bool PartReader::IsSurelyAddress(std::string_view text) const {
  return words_.MayBeBehindHouse(text) || names_.KnowsPlace(text);
}

// What is left of a part without its box, a note, or the person who takes the letters in.
std::string_view PartReader::WithoutOthers(const ListPart& part) {
  const std::string_view whole = part.text;
  const auto route = FindRoute(whole, words_);
  const bool follows_street =  // "9 Main St RR 2", but "49115 RR 14" is on a range road
      route && kernel::IsDigit(whole[0]) && kernel::HasLetter(whole.substr(0, route->start));
  const size_t end = follows_street ? route->start : whole.size();
  address_.LoseNote(whole.substr(end));
  std::string_view text = names_.WithoutRemark(kernel::Trim(whole.substr(0, end)), part.use);
  // "3 Bedroom cottage, 28 Mill Road" and "Mill House, Nether End, 3 bedrooms"
  const bool is_count = text.size() < part.text.size() && !kernel::HasLetter(text) &&
                        part.use == ColumnUse::kLine &&
                        (!names_.Last().empty() || HasNumberBeside(part));
  if (is_count) {
    address_.LoseNote(text);
    return {};
  }
  // "c/o Jones PO Box 12", but "Site 3 Box 14" is a house on its route
  const size_t box_start = StartOfEnding(text, [&](std::string_view ending) {
    const bool is_mere_box = kernel::EqualNoCase(FirstWord(ending), "Box");
    return (!is_mere_box || words_.BeginsWithCareOf(text)) && words_.Boxes().Read(ending);
  });
  if (box_start < text.size() && !words_.Boxes().Read(text) &&
      !kernel::HasDigit(text.substr(0, box_start))) {
    address_.LoseNote(text.substr(0, box_start));
    text.remove_prefix(box_start + 1);
  }
  const auto box = words_.Boxes().Read(text);
  const bool is_mere_box = kernel::EqualNoCase(FirstWord(text), "Box");
  if (box && is_mere_box &&
      (names_.IsRemark(box->rest, names_.Last()) || !address_.number.empty() ||
       country_.number_follows_street)) {
    address_.LoseNote(text);  // "box 3 in the cellar"
    return {};
  }
  if (box) {
    address_.box_element = box->element;
    AppendPart(address_.box, box->number);
    if (IsNoteBehindBox(box->rest)) {
      address_.LoseNote(box->rest);
      return {};
    }
    const bool has_address_too = kernel::HasDigit(box->rest) || streets_.HasType(box->rest);
    if (has_address_too || box->rest.empty()) return box->rest;
    address_.Lose(box->rest, "it is the post office's");  // "Station A"
    const bool is_elsewhere =                             // "PO Box 12 Hopton | Mill Road | Ashby"
        !kernel::EqualNoCase(box->rest, address_.town) && names_.KnowsPlace(box->rest);
    if (is_elsewhere) address_.doubt = "its box is in " + std::string(box->rest);
    return {};
  }
  const bool may_be_street = part.use == ColumnUse::kRoad && FirstWord(text).find('/') == text.npos;
  if (may_be_street || !words_.BeginsWithCareOf(text)) return text;
  // "c/o Jones 12 High Street", but "Bei der Kirche 5" is a street.
  const size_t digits = kernel::SkipWhile(text, 0, [](char c) { return !kernel::IsDigit(c); });
  if (digits < text.size() && country_.number_follows_street) {
    if (text.find('/') < digits) address_.doubt = "nothing tells where its street begins";
    return text;
  }
  address_.LoseNote(kernel::Trim(text.substr(0, digits)));
  return text.substr(digits);
}

// Whether another part begins with a number.
bool PartReader::HasNumberBeside(const ListPart& part) const {
  return std::ranges::any_of(parts_, [&](const ListPart& other) {
    return &other != &part && kernel::IsDigit(other.text[0]);
  });
}

// "A40", "B4310" and "R480", but the flat of "A40, Mill House" stands in front of something.
bool PartReader::MayBeRoad(std::string_view name) const {
  const bool is_code = name.size() > 1 && kernel::IsAmong(name[0], "ABLMNR") &&
                       std::ranges::all_of(name.substr(1), kernel::IsDigit);
  return is_code && !words_.Habits().has_directions &&
         (names_.Size() > 0 || parts_.size() == 1 || !kernel::IsAmong(name[0], "AB"));
}

void PartReader::AddName(std::string_view name, Sign sign) {
  name = WithoutSigns(name);
  if (name.empty()) return;
  if (sign < Sign::kType && MayBeRoad(name)) return address_.Lose(name, "it may be a road");
  const bool is_part = sign < Sign::kType && words_.IsPart(name);
  if (is_part) return AppendPart(address_.part, name);
  const std::string_view company = kernel::LastWord(name);
  const std::string_view owner = WithoutLastWord(name);
  const bool may_be_county = kernel::EqualNoCase(company, "Co") && owner.find(' ') == owner.npos;
  const bool is_firm = sign <= Sign::kNone && !owner.empty() &&  // unlike "PRIVATE"
                       words_.Has(WordKind::kCompany, company) &&
                       !streets_.HasType(owner);  // "Kerklaan zn"
  if (may_be_county) return address_.Lose(name, "it may be a county");
  if (is_firm) return AppendPart(address_.firm, name);
  const size_t building = words_.EndOfHouse(name);
  const std::string_view beside = kernel::Trim(name.substr(building));
  names_.LoseNote(beside);  // "Mill House 2nd barn"
  const bool is_beside = words_.NamesThing(beside) && !country_.IsSurelyOwn(address_.postcode);
  if (is_beside) address_.doubt = "nothing tells that post comes there";  // "Mill Inn car park"
  name = name.substr(0, building);
  // Where a street ends is told by the number behind it, or by a column that has nothing else.
  const bool is_whole = country_.number_follows_street || (sign == Sign::kColumn && has_own_house_);
  // "School Lane by the blue door"
  const bool follows_house = sign >= Sign::kBehindNumber && !is_whole;
  const size_t end = follows_house ? names_.EndOfStreet(name) : streets_.EndWithin(name);
  const std::string_view behind = kernel::Trim(name.substr(end));
  const bool is_note = names_.IsRemark(behind, name.substr(0, end)) && !words_.IsPart(behind);
  if (follows_house && !names_.KnowsEndOf(name.substr(0, end), behind)) {
    address_.doubt = "nothing tells where its street ends";
    address_.has_open_street = true;
  }
  // "14 High Street Nether End" goes on, but "Mill Road Surgery" is a name.
  const bool is_house =  // "Mill Road Rose Cottage"
      streets_.IsRoad(name.substr(0, end)) && behind.find(' ') != behind.npos &&
      words_.Has(WordKind::kBuilding, kernel::LastWord(behind));
  if (!(is_note || follows_house || is_house)) return names_.Add(name, sign);
  names_.Add(kernel::Trim(name.substr(0, end)), sign);
  AddName(behind, Sign::kGoesOn);
}

void ReadBuilding(std::span<const ListPart> parts, const CountryWords& words, const ListNames& list,
                  ListedAddress& address) {
  const auto read = words.Country().number_follows_street ? ReadStreetFirst : ReadNumberFirst;
  read(parts, words, list, address);
}

}  // namespace lldbuild
