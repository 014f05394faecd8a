// From the positions that the dictionary reports to results. For "12 high st, anytown" it reports
// the street, with 12 set aside; the house is found by a scan below it. Of all that one position
// leads to, the records that account for the most words become results.
#include <algorithm>
#include <map>
#include <set>
#include <tuple>

#include "engine/datafiles/records/merge.h"
#include "engine/datafiles/records/range.h"
#include "engine/datafiles/records/walks.h"
#include "engine/indexes/dictionary/edit_distance.h"
#include "engine/indexes/dictionary/name_words.h"
#include "engine/typing/single_line/candidates.h"
#include "engine/typing/single_line/term_score.h"
#include "kernel/error.h"
#include "kernel/logs/engine_log.h"
#include "kernel/text/scanning.h"
#include "kernel/text/text.h"

namespace single_line {
namespace {

using namespace datafiles;

bool IsPremise(const BKSTermMatch& term) {
  return term.object == kPremise || term.object == kPoBox;
}
bool IsFlat(const BKSTermMatch& term) { return term.object == kPremise && term.level > 0; }
bool IsMisspelt(const BKSTermMatch& term) { return term.TookPart() && term.differences > 0; }
// Which no later reading of the match leaves out, as it may a house, box or postcode.
bool IsMisspeltName(const BKSTermMatch& term) {
  return IsMisspelt(term) && (term.object == kStreet || term.object == kPlace);
}

}  // namespace

class ResultMaker {
 public:
  explicit ResultMaker(const Task& task)
      : task_(task), data_(*task.instance.data), leftovers_(task) {
    constexpr size_t kWordsOfAddress = 10;
    size_t words = 0;
    for (const Item& term : task.terms) words += 1 + std::ranges::count(term.text, ' ');
    steps_ = indexes::SearchWork::kStepsOfAddress * (1 + words / kWordsOfAddress);
  }

  KXStatus BKGMatchCallback(BKSMatchReport& report) {
    report_ = &report;
    shift_ = task_.instance.shifts[report.index];
    only_with_house_ = report.needs_house;
    std::span<const uint32_t> shown;
    const uint32_t position = report.position + shift_;
    const KXStatus status = data_.CollectItemPositions(position, &shown);
    if (status == kNoSuchPosition) return KXReportError(dictionary::kDamaged);
    RETURN_IF_ERROR(status);
    items_.assign(shown.begin(), shown.end());
    for (uint32_t& item : items_) RETURN_IF_ERROR(TakeFirmForItsBuilding(item));
    terms_.assign(report.terms.begin(), report.terms.end());
    GiveNumberToStreet();
    if (!HasFoundLast()) return 0;
    RETURN_IF_ERROR(task_.watch.Look(steps_ * items_.size()));
    leftovers_.Take(terms_);
    for (const uint32_t item : items_) {
      if (!CheckMatchPosVisited(item)) {
        RETURN_IF_ERROR(BKGProcessMatch(item));
        if (KXTraceFlags != 0 && !answered_.contains(item)) TraceRefused();
      }
      if (!flats_elsewhere_.contains(item)) ++report.accepted;
    }
    report.lacks_house =
        std::ranges::none_of(items_, [&](uint32_t item) { return settled_.contains(item); });
    report.wants_street = report.accepted == 0 && !items_.empty();
    return 0;
  }

  // Where nothing better was found than a premise of somebody else, what is around it is the
  // answer.
  KXStatus AnswerAroundOthers() {
    only_with_house_ = false;
    for (const auto& [item, other] : std::exchange(others_, {})) {
      if (found_ >= Found::kAll) return 0;
      if (other.around == 0 || !answered_.insert(other.around).second) continue;
      RETURN_IF_ERROR(task_.watch.Look(steps_));
      terms_ = other.terms;
      shift_ = other.shift;
      leftovers_.Take(terms_);
      RETURN_IF_ERROR(data_.GetDataAt(other.around, &record_));
      RETURN_IF_ERROR(FindBest(other.around));
      const bool is_known =
          best_.empty() || (answered_.contains(item) && best_.front().fit.lacks_house);
      if (!is_known) RETURN_IF_ERROR(Finish());
    }
    return 0;
  }

  KXStatus StreetsFound(std::vector<std::string>* streets) {
    for (const uint32_t item : answered_) {
      RETURN_IF_ERROR(task_.watch.Look(steps_));
      RETURN_IF_ERROR(data_.GetDataAt(item, &record_));
      streets->emplace_back(ElementName(record_, {kStreet}));
    }
    return 0;
  }

  bool HasFoundAny() const { return !answered_.empty(); }
  Found MostFound() const { return found_; }
  bool HasAllNames() const { return has_all_names_; }
  // From now on only results with the house count, if the line needs it.
  void NoteKnown() { has_known_ = !task_.outbox.IsEmpty(); }

 private:
  // --- What the dictionary has reported.

  // The Station Hotel is a building, and the one firm in it. Both are found by that name, and would
  // be listed twice.
  KXStatus TakeFirmForItsBuilding(uint32_t& item) {
    const JoinedTree& tree = data_.Tree();
    uint32_t firm = 0, end = 0;
    const bool may_be_called_so = tree.Object(item) == kPremise &&
                                  tree.FirstChild(item, &firm) == 0 &&
                                  tree.Object(firm) == kOrganisation;
    if (!may_be_called_so) return 0;
    RETURN_IF_ERROR(data_.SubtreeEnd(item, &end));
    if (end != firm + 1) return 0;
    RETURN_IF_ERROR(data_.GetDataAt(firm, &record_));
    const std::string_view name = ElementName(record_, {kOrganisation});
    const bool is_called_so =
        AnyText(record_, [&](const DDFElementCode& element, std::string_view text) {
          return element.object == kPremise && FirstName(text) == name;
        });
    if (is_called_so) item = firm;
    return 0;
  }

  // Either name of "11 Lambridge, Lambridge" may be the street's, but the house is in the street.
  void GiveNumberToStreet() {
    auto text_of = [&](const BKSTermMatch& term) -> std::string_view {
      return task_.terms[static_cast<size_t>(&term - terms_.data())].text;
    };
    for (BKSTermMatch& place : terms_) {
      if (place.object != kPlace || place.non_indexed_word.empty()) continue;
      const std::string_view text = text_of(place);
      const auto street = std::ranges::find_if(terms_, [&](const BKSTermMatch& term) {
        return term.object == kStreet &&
               (text.starts_with(text_of(term)) || text.ends_with(text_of(term)));
      });
      if (street == terms_.end()) continue;
      std::swap(place, *street);
      std::swap(place.non_indexed_word, street->non_indexed_word);
      std::swap(place.state, street->state);
    }
  }

  // A word that is tried as a town, as the last of "12 hihg street", is found as one, or it is
  // none.
  bool HasFoundLast() const {
    const Item& last = task_.terms.back();
    return terms_.back().TookPart() || last.filter.empty() ||
           !task_.request.items[last.number].filter.empty();
  }

  bool CheckMatchPosVisited(uint32_t item) {
    KXAllocating what("CheckMatchPosVisited");
    uint64_t terms = only_with_house_;  // what was only listed beside others may yet prove better
    for (const BKSTermMatch& term : terms_) {
      for (const unsigned value : {term.object, term.level, term.differences})
        terms = terms * 31 + value;
    }
    return !visited_.emplace(item, report_->member, terms).second;
  }

  // --- One item: whether it is what was typed.

  KXStatus BKGProcessMatch(uint32_t item) {
    KXAllocating what("BKG: unable to create result");
    // Most matches end here, before anything of them is read.
    if (task_.only_as_typed && std::ranges::any_of(terms_, IsMisspeltName)) return 0;
    if (only_with_house_ && answered_.contains(item)) return 0;
    RETURN_IF_ERROR(data_.GetDataAt(item, &record_));
    if (BeginsStreet()) settled_.insert(item);
    if (report_->member >= 0) {
      LL2Range* run = LL2GetRangeOfData(record_);
      const auto member = static_cast<uint32_t>(report_->member);
      if (run != nullptr && member < run->dwCount) ChooseMember(*run, member);
    }
    // A long street has a Flat 2 in most of its houses, some of which have but a name. That is no
    // reason to end the search before it has tried the street without the flat.
    const bool names_flat =
        std::ranges::any_of(terms_, [this](const auto& term) { return IsPartOfHouse(term); });
    if (names_flat && HasHouseNumber(record_) && leftovers_.IsElsewhere(record_)) {
      flats_elsewhere_.insert(item);
      KeepAround(item, Wrong::kUnit);
      return 0;
    }
    RETURN_IF_ERROR(FindBest(item));
    if (best_.empty() || (only_with_house_ && !HasHouse())) return 0;
    const bool lacks_house = best_.front().fit.lacks_house;
    if (names_flat && lacks_house) flats_elsewhere_.insert(item);
    const Wrong wrong = WrongPart();
    if (wrong != Wrong::kNothing) {
      KeepAround(item, wrong);
      return 0;
    }
    // The even side of a Dutch street has another postcode than its odd houses.
    if (lacks_house && HasWholePostcode()) KeepAround(item, Wrong::kPostcode);
    answered_.insert(item);
    if (HasHouse()) settled_.insert(item);
    return Finish();
  }

  // A flat, or the "bis" of "24 rue Haute bis", which is not that of 22 BIS.
  bool IsPartOfHouse(const BKSTermMatch& term) const {
    const std::string& text = task_.terms[static_cast<size_t>(&term - terms_.data())].text;
    return IsFlat(term) ||
           (term.object == kPremise && house_numbers::IsAddition(*task_.instance.habits, text));
  }

  // What of the line has led to a premise of somebody else.
  enum class Wrong { kNothing, kUnit, kPremise, kPostcode };
  Wrong WrongPart() const {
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

  // Half a postcode, or one that is still being typed, is no wrong one.
  bool HasWholePostcode() const {
    auto length = [](std::string_view text) { return dictionary::LettersAndDigits(text).size(); };
    const size_t own = length(ElementName(best_.front().data, {kPostcode}));
    for (size_t i = 0; i < terms_.size(); ++i) {
      if (terms_[i].object == kPostcode && length(task_.terms[i].text) >= own) return true;
    }
    return false;
  }

  // "41 Rue Copreau" is on the way to Rue Copreaux, and means no house of another street.
  bool BeginsStreet() const {
    const std::string_view typed = task_.terms.back().text, name = ElementName(record_, {kStreet});
    const std::string_view last = kernel::LastWord(typed);
    const size_t word = kernel::SkipBackWhile(name, name.size(), kernel::IsAnyLetter);
    return last.size() < name.size() - word && kernel::StartsWithNoCase(name.substr(word), last);
  }

  // The one that was typed, if any was. Of "114 Queens Head" the number may be anything.
  bool HasHouse() const {
    const Fit& fit = best_.front().fit;
    return leftovers_.NamesHouse() ? leftovers_.HasHouse(best_.front().data)
                                   : fit.covered > 0 || fit.uncovered == fit.passed_over;
  }

  // Keeps what the terms say without those that have led to the wrong place.
  void KeepAround(uint32_t item, Wrong wrong) {
    Other other{terms_, 0, shift_};
    for (size_t i = 0; i < terms_.size(); ++i) {
      BKSTermMatch& term = other.terms[i];
      const bool is_unit = IsUnitOrBox(term) || IsPartOfHouse(terms_[i]) ||
                           (term.object == kPremise && leftovers_.NumbersOf(i).AreAll());
      const bool is_wrong = wrong == Wrong::kPostcode  ? term.object == kPostcode
                            : wrong == Wrong::kPremise ? IsPremise(term)
                                                       : is_unit;
      if (is_wrong) term = {};
      if (!term.TookPart()) continue;
      other.around = std::max(other.around, term.range_start + shift_);
    }
    others_.try_emplace(item, std::move(other));
  }

  // "refused: Flat 2 | 25 | High Street | Anytown"
  void TraceRefused() const {
    std::string names;
    ForEachText(WithChosenMembers(record_), [&](const DDFElementCode&, std::string_view text) {
      (names += names.empty() ? "" : " | ") += FirstName(text);
    });
    std::ranges::replace(names, kNextItem, ' ');
    task_.watch.Trace("Single line, refused: " + names + "\n");
  }

  // --- What lies at and below an item.

  // Leaves nothing where the street has none of the words with which it was found.
  KXStatus FindBest(uint32_t position) {
    // A Larkmere within the town of that name makes nobody doubt the town's own streets.
    for (BKSTermMatch& term : terms_) {
      if (!term.names_other || term.object != kPlace || term.differences > 0) continue;
      const LL2Level* place =
          DeepestLevel(record_, [](uint16_t object, const LL2Level&) { return object == kPlace; });
      term.names_other = place != nullptr && place->number > term.level &&
                         (term.namesake == 0 || task_.HoldsStreet(term.namesake + shift_));
    }
    scores_ = BKGMatchTermToElements(*task_.instance.habits, task_.terms, terms_,
                                     task_.instance.settings, record_);
    best_.clear();
    return TakePassedOver() ? FindBestFits(task_, leftovers_, position, record_, &best_) : 0;
  }

  // False when the street has none of the words with which it was found, as the Gare of Avenue de
  // la Gare is but like the "grand" of "Grand-Rue".
  bool TakePassedOver() {
    has_other_direction_ = false;
    // Muster is more like "Musterst", which begins Musterstadt all the same.
    BKSTermMatch& last = terms_.back();
    const std::string_view name = ElementName(record_, {last.object, last.level});
    const std::string_view typed = task_.terms.back().text;
    if (name.size() > typed.size() && kernel::StartsWithNoCase(name, typed)) {
      last.names_other = false;
    }
    for (uint16_t i = 0; i < terms_.size(); ++i) {
      BKSTermMatch& term = terms_[i];
      const std::string_view text = task_.terms[i].text;
      const bool is_other = term.IsLikeOtherPlace() || IsNamedBetter(term);
      const std::string_view words =
          is_other ? text : dictionary::BKGPassedOver(*task_.instance.habits, text, term, record_);
      if (words.empty()) continue;
      const bool is_all = text.size() - words.size() <= term.non_indexed_word.size() + 1;
      if (is_all && !is_other && (term.object == kStreet || IsFlat(term))) return false;
      term.state = BKSTermMatch::State::kTextLeft;
      leftovers_.TakePassedOver(i, words, term);
      has_other_direction_ |= !house_numbers::DirectionOf(*task_.instance.habits, words).empty();
    }
    return true;
  }

  // "SARL Exemple, Rue Haute, Villexemple" does not name its town twice. Nor does the s of
  // "sampleville 102 main st s" begin it.
  bool IsNamedBetter(const BKSTermMatch& term) const {
    const bool is_begun = task_.is_begun && &term == &terms_.back();
    return std::ranges::any_of(terms_, [&](const BKSTermMatch& other) {
      return std::tie(other.object, other.level, other.range_start) ==
                 std::tie(term.object, term.level, term.range_start) &&
             (is_begun ? &other != &term : other.differences < term.differences);
    });
  }

  // --- What becomes a result.

  KXStatus Finish() {
    if (task_.extra != nullptr) RETURN_IF_ERROR(BKGMatchExtraItem(task_, &best_));
    // Where a line has but a number, its postcode says which street is meant.
    const std::vector<std::string>& streets = task_.streets_of_doubted;
    std::erase_if(best_, [&](const Candidate& candidate) {
      return !streets.empty() && NamesPlaceAlone(candidate.data) &&
             std::ranges::count(streets, ElementName(candidate.data, {kStreet})) == 0;
    });
    if (best_.empty() || !IsWanted()) return 0;
    if (!only_with_house_) found_ = std::max(found_, MuchOfLine());
    has_all_names_ |= std::ranges::none_of(terms_, IsMisspelt);
    const Rank rank = BKGBestScore();
    for (Candidate& candidate : best_) {
      RETURN_IF_ERROR(task_.outbox.Wants(rank) ? Deliver(candidate, rank)
                                               : task_.outbox.LeaveOut());
    }
    return 0;
  }

  // Whether this way to read the line may have such an answer.
  bool IsWanted() const {
    const Fit& fit = best_.front().fit;
    if (task_.only_if_all_fits && !AccountsForAll()) return false;
    if (task_.only_as_typed && std::ranges::any_of(terms_, IsMisspelt)) return false;
    const bool is_street = leftovers_.NamesHouse() && !HasHouseNumber(best_.front().data);
    if (has_known_ && task_.needs_house && (fit.covered == 0 || is_street)) return false;
    if (has_known_ && HasUnitForName()) return false;
    return !HasLeftHouseForLikeFirm();
  }

  // For every word, or for all that is no typing mistake.
  bool AccountsForAll() const {
    const Fit& fit = best_.front().fit;
    return fit.uncovered == fit.passed_over &&
           std::ranges::none_of(terms_, &BKSTermMatch::IsLikeOtherPlace);
  }

  // The Lot 4 of another street is no better than the street of "lot 4 beamish street" itself.
  bool HasUnitForName() const {
    size_t names = 0, left = 0;
    for (size_t i = 0; i < terms_.size(); ++i) names += !task_.IsUnit(i);
    for (const UnmatchedText& unmatched : best_.front().fit.unmatched) {
      left += unmatched.text.empty() && !task_.IsUnit(unmatched.term);
    }
    return left > 0 && names < terms_.size() && names - left < task_.outbox.Best().matched;
  }

  // The Faalls of "1030 Ocean Blvd, Sample Faalls" is no Falls Diner in another street, nor the ek
  // of "Havnegade 7, ek", which begins a town, the Eksempel Rederi in number 17.
  bool HasLeftHouseForLikeFirm() const {
    bool has_left_house = best_.front().fit.lacks_house, has_like_firm = false;
    for (size_t i = 0; i < terms_.size(); ++i) {
      const BKSTermMatch& term = terms_[i];
      const bool is_begun = task_.terms[i].text.ends_with('*');
      has_left_house |= term.names_other && leftovers_.NumbersOf(i).House() != nullptr;
      has_like_firm |= term.object == kOrganisation && (is_begun || term.differences > 0);
    }
    return has_left_house && has_like_firm;
  }

  Found MuchOfLine() const {
    const Fit& fit = best_.front().fit;
    if (AccountsForAll()) {
      if (MayBeginStreet()) return Found::kNames;
      return fit.passed_over == 0 && !scores_.may_go_on ? Found::kWhole : Found::kAll;
    }
    const bool has_name = WholeTerms() > 0 || (fit.covered > 0 && fit.passed_over == 0);
    return has_name ? Found::kName : Found::kSomething;
  }

  // The Londo of "Lidl, Londo" may begin the town as well as another one's London Road.
  bool MayBeginStreet() const {
    return task_.is_begun && terms_.back().object == kPlace &&
           std::ranges::count(terms_, kStreet, &BKSTermMatch::object) == 0 &&
           !ElementName(best_.front().data, {kStreet}).empty();
  }

  // Where anything will do, a street is as good as the town that it is not in, also without its
  // house.
  ptrdiff_t WholeTerms() const {
    return std::ranges::count_if(terms_, [&](const BKSTermMatch& term) {
      return term.state == BKSTermMatch::State::kMatched ||
             (task_.only_as_typed && term.TookPart());
    });
  }

  Rank BKGBestScore() const {
    const Fit& fit = best_.front().fit;
    // Nor does the N of "102 N Main St, Apt 2" make 102 Main St better, which lacks it.
    const int left = fit.covered > 0 ? fit.uncovered - fit.passed_over : 0;
    // And 5th Ave E is not as good as the W that was typed.
    const auto matched =
        WholeTerms() + fit.covered - fit.is_in_another_district - has_other_direction_;
    const Rank rank{static_cast<uint16_t>(std::max<ptrdiff_t>(matched, 0)),
                    static_cast<uint16_t>(left)};
    // "180 Fardon Street" may be meant for Farndon Street too, though only Garden Street has the
    // house. So both are listed, unless there are too many.
    return only_with_house_ ? std::min(rank, task_.outbox.Best()) : rank;
  }

  uint16_t ScoreOf(const Candidate& candidate) const {
    size_t parts = terms_.size() + (task_.extra != nullptr);
    for (const BKSTermMatch& term : terms_) parts += !term.non_indexed_word.empty();
    unsigned sum = scores_.sum + candidate.fit.score;
    // Of several streets of that name the one with the most similar postcode comes first.
    if (task_.doubted != nullptr) {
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

  // Nobody who types "41 anytown" means the only street there that has a number 41, nor Box 41.
  bool NamesPlaceAlone(const LL2Data& data) const {
    uint32_t postcode = 0;
    for (size_t i = 0; i < terms_.size(); ++i) {
      const BKSTermMatch& term = terms_[i];
      // With letters a postcode names a street, though the data may have it around that.
      const bool is_postcode =
          term.object == kPostcode && !task_.IsClearPostcode(task_.terms[i].text);
      if (is_postcode) postcode = std::max(postcode, term.range_start + shift_);
      const bool is_place = is_postcode || term.object == kPlace || term.object == kCountry;
      if (term.TookPart() ? !is_place : !leftovers_.NumbersOf(i).AreAll()) return false;
    }
    const LL2Data address = WithChosenMembers(data);
    const LL2Object* named = address.FindObject(kStreet);
    if (named == nullptr) named = address.FindObject(kPoBox);
    return named != nullptr && postcode < named->levels.front().dwPos;
  }

  KXStatus BKGGetPositionInfo(uint32_t position, uint16_t& flags) const {
    const JoinedTree& tree = data_.Tree();
    uint32_t below = position, end = 0;
    while (tree.Object(below) != kName && tree.FirstChild(below, &below) == 0) {
      if (tree.Object(below) == kName) flags |= kNamesBelow;
    }
    const bool is_final = tree.FirstChild(position, &below) != 0;
    RETURN_IF_ERROR(data_.SubtreeEnd(position, &end));
    if (is_final) flags |= kFinal;
    if (end - position > task_.request.most_below) flags |= kMuchBelow;
    return 0;
  }

  // The client knows the items of its request, but not the terms into which they were cut.
  void NameByItems(std::vector<UnmatchedText>& unmatched) const {
    auto name = [&](UnmatchedText& each, const Item& term) {
      each.term = term.number;
      const std::string& whole = task_.request.items[term.number].text;
      if (!each.text.empty() || term.text == whole) return;
      const size_t length = term.text.size() - term.text.ends_with('*');
      if (whole != term.text.substr(0, length)) each.text = term.text.substr(0, length);
    };
    for (UnmatchedText& each : unmatched) name(each, task_.terms[each.term]);
    if (task_.doubted != nullptr) name(unmatched.emplace_back(), *task_.doubted);
  }

  KXStatus Deliver(Candidate& candidate, Rank rank) {
    NameByItems(candidate.fit.unmatched);
    Result result{ScoreOf(candidate), 0, std::move(candidate.fit.unmatched),
                  std::move(candidate.data)};
    LL2MergeRangeLevels(result.data);
    RETURN_IF_ERROR(BKGGetPositionInfo(candidate.position, result.flags));
    if (scores_.by_other_name || candidate.fit.by_other_name) result.flags |= kOtherName;

    const bool is_vague = result.score < kFullScore && !result.unmatched.empty() &&
                          (result.flags & kFinal) == 0 && candidate.fit.score == 0;
    if (is_vague && (task_.request.flags & kExactIntensity) != 0) return 0;
    if (task_.extra != nullptr && !candidate.has_extra_item) {
      result.unmatched.push_back({static_cast<uint16_t>(task_.request.items.size() - 1)});
    }
    return (task_.request.flags & kRangeResults) != 0
               ? BKGRangeResults(task_, result, candidate.position, rank)
               : task_.outbox.Add(result, rank);
  }

  const Task& task_;
  uint64_t steps_ = 0;  // of work, to compare an address with the line
  LL2Search& data_;
  Leftovers leftovers_;

  // Of the whole search.
  std::set<std::tuple<uint32_t, int32_t, uint64_t>> visited_;
  std::set<uint32_t> answered_;  // items, or what is around them
  // Items that have the house, if one was typed, or whose street is still being typed: no other
  // street is meant.
  std::set<uint32_t> settled_;
  // Items that are no reason to end the search: they have the flat, but not the house.
  std::set<uint32_t> flats_elsewhere_;
  // Items that are a premise of somebody else.
  struct Other {
    std::vector<BKSTermMatch> terms;  // without those that have led there
    uint32_t around = 0;              // the deepest node that one of them names
    uint32_t shift = 0;
  };
  std::map<uint32_t, Other> others_;
  Found found_ = Found::kNothing;
  bool has_all_names_ = false;
  bool has_known_ = false;        // earlier runs have found something
  bool only_with_house_ = false;  // other streets are more like the typed one

  // Of the report, and of the item, that is being worked on.
  BKSMatchReport* report_ = nullptr;
  uint32_t shift_ = 0;  // from the positions of its index to those of the data
  std::vector<uint32_t> items_;
  std::vector<BKSTermMatch> terms_;
  LL2Data record_;
  TermScores scores_;
  bool has_other_direction_ = false;  // than the one typed, or none
  std::vector<Candidate> best_;       // all cover as many words
};

TermSearch::TermSearch(const Task& task)
    : task_(task), results_(std::make_unique<ResultMaker>(task_)) {}
TermSearch::~TermSearch() = default;
Found TermSearch::MostFound() const { return results_->MostFound(); }
bool TermSearch::HasAllNames() const { return results_->HasAllNames(); }
KXStatus TermSearch::StreetsFound(std::vector<std::string>* streets) const {
  return results_->StreetsFound(streets);
}
bool TermSearch::MayFailByOnly(size_t term) const {
  return task_.request.differences > 0 ||
         std::ranges::all_of(unknown_terms_, [&](uint16_t unknown) {
           return unknown == term || task_.IsUnit(unknown);
         });
}

KXStatus TermSearch::Run(uint16_t max_differences, uint16_t max_missing) {
  KXAllocating what("BKG: unable to allocate search terms");
  BKGInstance& instance = task_.instance;
  results_->NoteKnown();
  std::vector<BKSSearchTerm> terms = task_.TermsToSearch(max_differences);
  // Where terms may be missing, the dictionary has to begin without any difference.
  for (const uint16_t term : unknown_as_typed_) {
    const bool may_differ =
        max_missing == 0 && terms[term].differences < terms[term].max_differences;
    if (may_differ) ++terms[term].differences;
  }
  for (const uint16_t term : task_.below) terms[term].flags |= dictionary::kSkipTerm;

  instance.match = [this](BKSMatchReport& report) { return results_->BKGMatchCallback(report); };
  KXBKSSearch_t search{.instance = instance.index.get(),
                       .terms = terms,
                       .max_terms_not_found = max_missing,
                       .deadline = &task_.watch.Deadline(),
                       .work = &task_.watch.Work(),
                       .postcode_templates = instance.settings.postcode_templates,
                       .exact_engine_intensity = (task_.request.flags & kExactIntensity) != 0};
  RETURN_IF_ERROR(BKSDispatch(search));
  unknown_terms_ = std::move(search.unknown_terms);
  if (max_differences <= task_.request.differences) unknown_as_typed_ = unknown_terms_;
  last_names_place_ = search.last_names_place;
  // What is around others is no better than what was found for the whole line.
  const bool is_known = (max_missing > 0 && !task_.outbox.IsEmpty()) ||
                        (!task_.below.empty() && results_->HasFoundAny());
  return is_known ? 0 : results_->AnswerAroundOthers();
}

}  // namespace single_line
