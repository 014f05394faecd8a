#include "engine/typing/single_line/finding.h"

#include <tuple>
#include <utility>

#include "engine/datafiles/records/range.h"
#include "engine/datafiles/records/walks.h"
#include "engine/indexes/dictionary/edit_distance.h"
#include "engine/indexes/dictionary/name_words.h"
#include "kernel/error.h"
#include "kernel/text/scanning.h"
#include "kernel/text/text.h"

namespace single_line {

using namespace datafiles;

namespace {

bool IsPremise(const BKSTermMatch& term) {
  return term.object == kPremise || term.object == kPoBox;
}
bool IsFlat(const BKSTermMatch& term) { return term.object == kPremise && term.level > 0; }

// Either name of "11 Lambridge, Lambridge" may be the street's, but the house is in the street.
void GiveNumberToStreet(const Task& task, std::vector<BKSTermMatch>& terms) {
  auto text_of = [&](const BKSTermMatch& term) -> std::string_view {
    return task.terms[static_cast<size_t>(&term - terms.data())].text;
  };
  for (BKSTermMatch& place : terms) {
    if (place.object != kPlace || place.non_indexed_word.empty()) continue;
    const std::string_view text = text_of(place);
    const auto street = std::ranges::find_if(terms, [&](const BKSTermMatch& term) {
      return term.object == kStreet &&
             (text.starts_with(text_of(term)) || text.ends_with(text_of(term)));
    });
    if (street == terms.end()) continue;
    std::swap(place, *street);
    std::swap(place.non_indexed_word, street->non_indexed_word);
    std::swap(place.state, street->state);
  }
}

}  // namespace

void Finding::Take(std::span<const BKSTermMatch> terms) {
  terms_.assign(terms.begin(), terms.end());
  // From now on each node has the number that it has in the data, where the base set comes first.
  for (BKSTermMatch& term : terms_) {
    term.range_start += task_.instance.shifts[std::exchange(term.index, 0)];
  }
  GiveNumberToStreet(task_, terms_);
  leftovers_.Take(terms_);
}

KXStatus Finding::Read(uint32_t position, int32_t member) {
  position_ = position;
  RETURN_IF_ERROR(task_.instance.data->GetDataAt(position, &record_));
  LL2Range* run = member >= 0 ? LL2GetRangeOfData(record_) : nullptr;
  const auto chosen = static_cast<uint32_t>(member);
  if (run != nullptr && chosen < run->dwCount) ChooseMember(*run, chosen);
  return 0;
}

bool Finding::BeginsStreet() const {
  const std::string_view typed = task_.terms.back().text, name = ElementName(record_, {kStreet});
  const std::string_view last = kernel::LastWord(typed);
  const size_t word = kernel::SkipBackWhile(name, name.size(), kernel::IsAnyLetter);
  return last.size() < name.size() - word && kernel::StartsWithNoCase(name.substr(word), last);
}

bool Finding::IsPartOfHouse(size_t term) const {
  return IsFlat(terms_[term]) ||
         (terms_[term].object == kPremise &&
          house_numbers::IsAddition(*task_.instance.habits, task_.terms[term].text));
}
bool Finding::NamesFlat() const {
  for (size_t i = 0; i < terms_.size(); ++i) {
    if (IsPartOfHouse(i)) return true;
  }
  return false;
}

// --- What lies at and below the place.

KXStatus Finding::FindBest() {
  // A Larkmere within the town of that name makes nobody doubt the town's own streets.
  for (BKSTermMatch& term : terms_) {
    if (!term.names_other || term.object != kPlace || term.differences > 0) continue;
    const LL2Level* place =
        DeepestLevel(record_, [](uint16_t object, const LL2Level&) { return object == kPlace; });
    term.names_other = place != nullptr && place->number > term.level &&
                       (term.namesake == 0 || task_.HoldsStreet(term.namesake));
  }
  scores_ = BKGMatchTermToElements(*task_.instance.habits, task_.terms, terms_,
                                   task_.instance.settings, record_);
  best_.clear();
  if (!TakePassedOver()) return 0;
  RETURN_IF_ERROR(FindBestFits(task_, leftovers_, position_, record_, &best_));
  for (Candidate& candidate : best_) candidate.fit.by_other_name |= scores_.by_other_name;
  return 0;
}

// False when a street or premise has none of the words with which it was found, as the Gare of
// Avenue de la Gare is but like the "grand" of "Grand-Rue".
bool Finding::TakePassedOver() {
  has_other_direction_ = has_other_type_ = false;
  // Muster is more like "Musterst", which begins Musterstadt all the same.
  BKSTermMatch& last = terms_.back();
  const std::string_view name = ElementName(record_, {last.object, last.level});
  const std::string_view typed = task_.terms.back().text;
  if (name.size() > typed.size() && kernel::StartsWithNoCase(name, typed)) last.names_other = false;

  for (uint16_t i = 0; i < terms_.size(); ++i) {
    BKSTermMatch& term = terms_[i];
    const std::string_view text = task_.terms[i].text;
    const bool is_known = IsNamedBetter(term);
    const bool is_other = is_known || term.IsLikeOtherPlace();
    const std::string_view words =
        is_other ? text : dictionary::BKGPassedOver(*task_.instance.habits, text, term, record_);
    if (words.empty()) continue;
    const bool is_all = dictionary::IsAllOf(text, term, words);
    const bool must_be_named = IsPremise(term) ? !is_known : term.object == kStreet && !is_other;
    if (is_all && must_be_named) return false;
    term.state = BKSTermMatch::State::kTextLeft;
    leftovers_.TakePassedOver(i, words, term);
    has_other_type_ |= term.object == kStreet && term.differences == BKSTermMatch::kReserve;
    has_other_direction_ |= kernel::AnyWord(words, [&](std::string_view word) {
      return !house_numbers::DirectionOf(*task_.instance.habits, word).empty();
    });
  }
  return true;
}

// "SARL Exemple, Rue Haute, Villexemple" does not name its town twice. Nor does the s of
// "sampleville 102 main st s" begin it.
bool Finding::IsNamedBetter(const BKSTermMatch& term) const {
  const bool is_begun = task_.is_begun && &term == &terms_.back();
  return std::ranges::any_of(terms_, [&](const BKSTermMatch& other) {
    return std::tie(other.object, other.level, other.range_start) ==
               std::tie(term.object, term.level, term.range_start) &&
           (is_begun ? &other != &term : other.differences < term.differences);
  });
}

KXStatus Finding::Narrow() {
  if (task_.extra != nullptr) RETURN_IF_ERROR(BKGMatchExtraItem(task_, &best_));
  // Where a line has but a number, its postcode says which street is meant.
  const std::vector<std::string>& streets = task_.streets_of_doubted;
  std::erase_if(best_, [&](const Candidate& candidate) {
    return !streets.empty() && NamesPlaceAlone(candidate.data) &&
           std::ranges::count(streets, ElementName(candidate.data, {kStreet})) == 0;
  });
  return 0;
}

// Nobody who types "41 anytown" means the only street there that has a number 41, nor Box 41.
bool Finding::NamesPlaceAlone(const LL2Data& data) const {
  uint32_t postcode = 0;
  for (size_t i = 0; i < terms_.size(); ++i) {
    const BKSTermMatch& term = terms_[i];
    // With letters a postcode names a street, though the data may have it around that.
    const bool is_postcode =
        term.object == kPostcode && !task_.IsClearPostcode(task_.terms[i].text);
    if (is_postcode) postcode = std::max(postcode, term.range_start);
    const bool is_place = is_postcode || term.object == kPlace || term.object == kCountry;
    if (term.TookPart() ? !is_place : !leftovers_.NumbersOf(i).AreAll()) return false;
  }
  const LL2Data address = WithChosenMembers(data);
  const LL2Object* named = address.FindObject(kStreet);
  if (named == nullptr) named = address.FindObject(kPoBox);
  return named != nullptr && postcode < named->levels.front().dwPos;
}

// --- What leads elsewhere.

bool Finding::HasHouse() const {
  const Fit& fit = best_.front().fit;
  return leftovers_.NamesHouse() ? leftovers_.HasHouse(best_.front().data)
                                 : fit.covered > 0 || fit.uncovered == fit.passed_over;
}

bool Finding::HasWholePostcode() const {
  auto length = [](std::string_view text) { return dictionary::LettersAndDigits(text).size(); };
  const size_t own = length(ElementName(best_.front().data, {kPostcode}));
  for (size_t i = 0; i < terms_.size(); ++i) {
    if (terms_[i].object == kPostcode && length(task_.terms[i].text) >= own) return true;
  }
  return false;
}

Wrong Finding::WrongPart() const {
  const Fit& fit = best_.front().fit;
  const bool names_premise = std::ranges::any_of(terms_, IsPremise);
  // The Rose House of another street than the one typed.
  if (fit.lacks_street && names_premise) return Wrong::kPremise;
  // Of "13 bis" the dictionary finds 12 BIS, and of "Flat 2a" the Garden Flat.
  if (fit.of_another_premise) return names_premise ? Wrong::kUnit : Wrong::kPostcode;
  // "13 Sample Road, D6W" meets at number 21 too, whose Eircode begins so.
  const bool names_postcode = std::ranges::count(terms_, kPostcode, &BKSTermMatch::object) > 0;
  const bool is_neighbour = fit.lacks_house && names_postcode && !HasWholePostcode() &&
                            HasHouseNumber(best_.front().data);
  return is_neighbour ? Wrong::kPostcode : Wrong::kNothing;
}

std::vector<BKSTermMatch> Finding::TermsWithout(Wrong part) const {
  std::vector<BKSTermMatch> terms = terms_;
  for (size_t i = 0; i < terms.size(); ++i) {
    const bool is_unit = IsUnitOrBox(terms[i]) || IsPartOfHouse(i) ||
                         (terms[i].object == kPremise && leftovers_.NumbersOf(i).AreAll());
    const bool is_wrong = part == Wrong::kPostcode  ? terms[i].object == kPostcode
                          : part == Wrong::kPremise ? IsPremise(terms[i])
                                                    : is_unit;
    if (is_wrong) terms[i] = {};
  }
  return terms;
}

// --- How good an answer it is.

bool Finding::IsWanted(bool has_known) const {
  const Fit& fit = best_.front().fit;
  if (task_.only_if_all_fits && !AccountsForAll()) return false;
  if (task_.only_as_typed && !HasAllNames()) return false;
  if (task_.lacks_region && !ElementName(best_.front().data, {kPlace, 0, 0}).empty()) return false;
  const bool is_street = leftovers_.NamesHouse() && !HasHouseNumber(best_.front().data);
  if (has_known && task_.needs_house && (fit.covered == 0 || is_street)) return false;
  if (has_known && HasUnitForName()) return false;
  return !HasLeftHouseForLikeFirm();
}

// For every word, or for all that is no typing mistake.
bool Finding::AccountsForAll() const {
  const Fit& fit = best_.front().fit;
  return fit.uncovered == fit.passed_over &&
         std::ranges::none_of(terms_, &BKSTermMatch::IsLikeOtherPlace);
}

// The Lot 4 of another street is no better than the street of "lot 4 beamish street" itself.
bool Finding::HasUnitForName() const {
  size_t names = 0, left = 0;
  for (size_t i = 0; i < terms_.size(); ++i) names += !task_.IsUnit(i);
  for (const UnmatchedText& unmatched : best_.front().fit.unmatched) {
    left += unmatched.text.empty() && !task_.IsUnit(unmatched.term);
  }
  return left > 0 && names < terms_.size() && names - left < task_.outbox.Best().matched;
}

// The Faalls of "1030 Ocean Blvd, Sample Faalls" is no Falls Diner in another street, nor the ek
// of "Havnegade 7, ek", which begins a town, the Eksempel Rederi in number 17.
bool Finding::HasLeftHouseForLikeFirm() const {
  bool has_left_house = LacksHouse(), has_like_firm = false;
  for (size_t i = 0; i < terms_.size(); ++i) {
    const BKSTermMatch& term = terms_[i];
    const bool is_begun = task_.terms[i].text.ends_with('*');
    has_left_house |= term.names_other && leftovers_.NumbersOf(i).House() != nullptr;
    has_like_firm |= term.object == kOrganisation && (is_begun || term.differences > 0);
  }
  return has_left_house && has_like_firm;
}

Found Finding::MuchOfLine() const {
  const Fit& fit = best_.front().fit;
  if (!AccountsForAll()) {
    const bool has_name = WholeTerms() > 0 || (fit.covered > 0 && fit.passed_over == 0);
    return has_name ? Found::kName : Found::kSomething;
  }
  // The Londo of "Lidl, Londo" may begin the town as well as another one's London Road.
  const bool may_begin_street = task_.is_begun && terms_.back().object == kPlace &&
                                std::ranges::count(terms_, kStreet, &BKSTermMatch::object) == 0 &&
                                !ElementName(best_.front().data, {kStreet}).empty();
  if (may_begin_street) return Found::kNames;
  if (has_other_type_) return Found::kLikeType;
  return fit.passed_over == 0 && !scores_.may_go_on ? Found::kWhole : Found::kAll;
}

// Where anything will do, a street is as good as the town that it is not in, also without its
// house.
ptrdiff_t Finding::WholeTerms() const {
  return std::ranges::count_if(terms_, [&](const BKSTermMatch& term) {
    return term.state == BKSTermMatch::State::kMatched || (task_.only_as_typed && term.TookPart());
  });
}

Rank Finding::BKGBestScore() const {
  const Fit& fit = best_.front().fit;
  // Nor does the N of "102 N Main St, Apt 2" make 102 Main St better, which lacks it.
  const int left = fit.covered > 0 ? fit.uncovered - fit.passed_over : 0;
  // And 5th Ave E is not as good as the W that was typed.
  const auto matched =
      WholeTerms() + fit.covered - fit.is_in_another_district - has_other_direction_;
  return {static_cast<uint16_t>(std::max<ptrdiff_t>(matched, 0)), static_cast<uint16_t>(left)};
}

uint16_t Finding::ScoreOf(const Candidate& candidate) const {
  size_t parts = terms_.size() + (task_.extra != nullptr);
  for (const BKSTermMatch& term : terms_) parts += !term.non_indexed_word.empty();
  unsigned sum = scores_.sum + candidate.fit.score;
  // Of several streets of that name the one with the most similar postcode comes first.
  if (task_.doubted) {
    const std::string_view typed = task_.doubted->text,
                           own = ElementName(candidate.data, {kPostcode});
    sum += BKGTermScore(typed, own, std::max<unsigned>(BKSEditDistance(typed, own), 1));
    ++parts;
  }
  // What leaves a word over is never sure, nor does the 24 of "24 Lane" make Oak Lane so.
  const bool is_whole = candidate.fit.unmatched.empty() && !scores_.lacks_name;
  const size_t score = std::min<size_t>(sum / parts, is_whole ? kFullScore : kFullScore - 1);
  const bool is_doubtful = task_.is_perhaps_other || NamesPlaceAlone(candidate.data);
  return static_cast<uint16_t>(is_doubtful && score > 0 ? score - 1 : score);
}

}  // namespace single_line
