#include "engine/typing/single_line/line_numbers.h"

#include <algorithm>

#include "engine/indexes/dictionary/term_words.h"
#include "kernel/text/scanning.h"
#include "kernel/text/text.h"

namespace single_line {
namespace {

using namespace datafiles;
using house_numbers::Counts;

constexpr size_t kMostLetters = 16;  // that a line may have beside its numbers

}  // namespace

// Of "2/14" the house comes first.
const LineNumbers::Number* LineNumbers::NumberAside(size_t term) const {
  const Number* found = nullptr;
  for (const Number& each : Of(term).All()) {
    const bool is_aside = Overlap(each.value, matches_[term].non_indexed_word);
    if (is_aside && (found == nullptr || each.counts == Counts::kHouse)) found = &each;
  }
  return found;
}

// With the letter of "12 h*" too, which the dictionary leaves, as it may begin the street.
std::string_view LineNumbers::TextAside(size_t term) const {
  const std::string_view aside = matches_[term].non_indexed_word;
  const Number* number = NumberAside(term);
  return number != nullptr
             ? std::string_view(aside.begin(), std::max(aside.end(), number->whole.end()))
             : aside;
}

LineNumbers::Place LineNumbers::PlaceOf(size_t term, const Number& house) const {
  const BKSTermMatch& match = matches_[term];
  const bool leads = !kernel::HasLetter(Of(term).Before(house));  // also the 14 of "2/14 High St"
  const bool stands_alone = Of(term).AreAll();
  const bool is_beside_street = match.object == kStreet && !match.non_indexed_word.empty();
  const bool is_beside_name =
      !match.TookPart() && leads != task_.instance.habits->number_follows_street;
  // "2 Rose House" may be a flat there, or number 2.
  const bool is_at_building =
      match.object == kPremise && match.level == 0 && !match.non_indexed_word.empty();
  if (!stands_alone && !is_beside_street && !is_beside_name) {
    return is_at_building ? Place::kAtBuilding : Place::kNowhere;
  }
  // "34 unit 1 High Street" may have been cut behind "unit".
  if (FollowsUnit(term, house)) return Place::kBehindUnit;
  return stands_alone       ? Place::kAlone
         : is_beside_street ? Place::kBesideStreet
                            : Place::kBesideName;
}

// Which of the numbers in several terms is the house's: the one beside the street, found or not, or
// else the last of those that stand alone. "2, 15 Old High Street" names number 15, whatever house
// 2 there is, and "Hauptstr. 15, 2" too.
void LineNumbers::FindHouse() {
  house_ = nullptr;
  Place best = Place::kNowhere;
  bool has_street = false, names_other = false;
  has_postcode_ = false;
  for (size_t term = 0; term < matches_.size(); ++term) {
    const std::string_view text = task_.terms[term].text;
    has_street |= matches_[term].object == kStreet;
    has_postcode_ |= matches_[term].object == kPostcode && matches_[term].differences == 0 &&
                     task_.IsClearPostcode(text);

    const Number* aside = NumberAside(term);  // the 35 of "Contoh Avenue 3 35"
    const Number* house = aside != nullptr ? aside : Of(term).House();
    if (house == nullptr || house->counts != Counts::kHouse) continue;
    const Place place = PlaceOf(term, *house);
    const bool is_better =
        place > best || (place == best && !task_.instance.habits->number_follows_street);
    // The 1450 of "1450, High Street" is one, if it is no postcode that the data know.
    const bool may_be_postcode =
        matches_[term].TookPart() || term > 0 || task_.instance.habits->number_follows_street;
    const bool is_postcode = may_be_postcode && task_.HasFormOfPostcode(text);
    if (place == Place::kNowhere || !is_better || is_postcode) continue;
    // "r Notre Dame 08310" has no house 08310, but "High Street 2/1402" has a house 1402.
    const std::string_view before = Of(term).Before(*house);
    if (before.ends_with(' ') && task_.HasFormOfPostcode(house->whole)) continue;
    house_ = house;
    best = place;
    names_other = matches_[term].names_other;
  }
  // The 12 of "12 London Road, Harwick" is no house in a Harwick Road.
  is_street_unknown_ = best == Place::kBesideName && (!has_street || names_other) && !has_postcode_;
}

// "flat 2 high street" may have been cut into "flat" and "2 high street".
bool LineNumbers::FollowsUnit(size_t term, const Number& number) const {
  if (term == 0 || task_.terms[term].number != task_.terms[term - 1].number) return false;
  const std::string_view before = task_.terms[term - 1].text;
  return task_.terms[term].text.starts_with(number.value) &&
         house_numbers::NamesUnit(*task_.instance.habits, kernel::LastWord(before));
}

// "2 rose house high street" may have been cut into "2", "rose house" and "high street".
bool LineNumbers::StandsAtBuilding(size_t term) const {
  const bool has_own = matches_[term].TookPart();
  const size_t building = has_own ? term : term + 1;
  return building < matches_.size() && matches_[building].TookPart() &&
         matches_[building].object == kPremise &&
         !(has_own && Of(term).Find(Counts::kUnit) != nullptr);
}

void LineNumbers::Read(std::span<const BKSTermMatch> matches) {
  matches_ = matches;
  // Most searches find nothing, and never get here.
  typed_.reserve(task_.terms.size());
  for (size_t term = typed_.size(); term < task_.terms.size(); ++term) {
    typed_.emplace_back(*task_.instance.habits, task_.terms[term].text);
  }
  FindHouse();

  numbers_.clear();
  size_t house = 0;
  line.house_may_be_unit = false;
  for (size_t term = 0; term < typed_.size(); ++term) {
    for (const Number& number : typed_[term].All()) {
      if (&number == house_) {
        house = numbers_.size();
        line.house_may_be_unit = StandsAtBuilding(term) || FollowsUnit(term, number);
      }
      numbers_.push_back(number);
    }
  }
  numbers_.reserve(numbers_.size() + kMostLetters);
  line.numbers = numbers_;
  line.house = house_ != nullptr ? &numbers_[house] : nullptr;
}

bool LineNumbers::IsBeforeUnknownName(size_t term) const {
  const size_t next = term + 1;
  return next < matches_.size() && task_.terms[next].number == task_.terms[term].number &&
         !matches_[next].TookPart() && kernel::HasLetter(task_.terms[next].text);
}

std::span<const LineNumbers::Number> LineNumbers::ReadLeft(size_t term, std::string_view text) {
  // The a of "24, A Woods End Drive" and "A/24 Woods End Drive", but not that of "24 rue Haute, a".
  const BKSTermMatch& match = matches_[term];
  const bool may_be_letter =
      match.object == kStreet ||
      (!match.TookPart() && term + 1 < task_.terms.size() && !IsBeforeUnknownName(term));
  const bool is_letter = may_be_letter && text.size() == 1 && kernel::IsAnyLetter(text.front());
  if (is_letter && house_ != nullptr && numbers_.size() < numbers_.capacity()) {
    numbers_.push_back({.counts = Counts::kUnit, .whole = text, .value = text});
    line.numbers = numbers_;
    return {&numbers_.back(), 1};
  }
  size_t start = 0;
  for (size_t before = 0; before < term; ++before) start += Of(before).All().size();
  const std::span all = std::span(numbers_).subspan(start, Of(term).All().size());
  const auto is_outside = [&](const Number& number) { return !Overlap(number.value, text); };
  const auto first = std::ranges::find_if_not(all, is_outside);
  const auto end = std::find_if(first, all.end(), is_outside);
  const bool is_lone_unit = !match.TookPart() && Of(term).House() != house_ && Of(term).AreAll() &&
                            !dictionary::IsZipPlusFour(text);
  const bool is_of_unit =
      match.TookPart() && IsUnitOrBox(match) &&
      !(Of(term).House() != nullptr && task_.terms[term].text.starts_with(text));
  for (Number& number : std::span(first, end)) {
    // The 2 of "2, 14 High Street", and the 10 of "Shed 10", a word that only the data know. That
    // of "Havnegade 7, 2" is a floor.
    const bool is_unit = number.counts == Counts::kHouse && (is_lone_unit || is_of_unit);
    if (!is_unit) continue;
    number.counts = task_.instance.habits->has_sides ? Counts::kFloor : Counts::kUnit;
    if (*line.house == &number) line.house = nullptr;
  }
  return {first, end};
}

}  // namespace single_line
