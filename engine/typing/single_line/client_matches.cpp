#include "engine/typing/single_line/client_matches.h"

#include <algorithm>
#include <set>

#include "engine/datafiles/records/range.h"
#include "engine/datafiles/records/walks.h"
#include "engine/framework/base/address_questions.h"
#include "engine/indexes/dictionary/name_words.h"
#include "engine/typing/single_line/texts.h"
#include "kernel/error.h"
#include "kernel/text/characters.h"
#include "kernel/text/scanning.h"
#include "kernel/text/text.h"

namespace single_line {
KXStatus Matches::BKCReceiveMatches(const COMMessage& reply) {
  uint32_t count = 0;
  Rank rank;
  RETURN_IF_ERROR(ReadRank(reply, &count, &rank));
  if (rank < rank_ || (rank == rank_ && has_overflowed_)) {
    return ++dropped_batches_ > kMostPointlessResults ? kMatchLimit : 0;
  }
  if (rank > rank_) {
    matches_.clear();
    has_overflowed_ = false;
    rank_ = rank;
  }
  if (matches_.size() + count > most_) {
    has_overflowed_ = true;
    if (rank.matched != line_->items.size()) return 0;
    // A higher rank may still come, unless the whole line has matched. The terms alone do not tell:
    // the server may have made several of one.
    RETURN_IF_ERROR(ReadResults(reply, &received_));
    const bool is_whole = std::ranges::all_of(
        received_, [](const Result& result) { return result.unmatched.empty(); });
    return is_whole ? kMatchLimit : 0;
  }
  KXAllocating what("BKC: unable to receive match data");
  RETURN_IF_ERROR(ReadResults(reply, &received_));
  for (Result& result : received_) Add(result);
  return 0;
}

void Matches::Add(Result& result) {
  KXAllocating what("BKC: unable to increase match pool");
  BKCMatch& match = matches_.emplace_back();
  match.data = std::move(result.data);
  match.score = result.score;
  match.flags = result.flags;
  match.position = framework::GreatestPosition(match.data);
  for (UnmatchedText& unmatched : result.unmatched) {
    const TypedTerm typed =
        unmatched.term < line_->typed.size() ? line_->typed[unmatched.term] : TypedTerm();
    const bool is_part = !unmatched.text.empty();
    match.unmatched.push_back({.flags = is_part ? UFUnusedInput::kCountsAsTerm : 0,
                               .kind = typed.filter,
                               .text = is_part ? std::move(unmatched.text) : typed.text});
  }
}

void Matches::Tidy() {
  std::ranges::stable_sort(
      matches_, {}, [](const BKCMatch& match) { return std::pair(match.position, -match.score); });
  BKCKeepBestAtPosition();
  BKCDropCoveredRanges();
  PutHousesFirst();
  PutNamesAsTypedFirst();
}

void Matches::BKCKeepBestAtPosition() {
  auto is_worse = [](const BKCMatch& kept, const BKCMatch& next) {
    return next.position == kept.position && next.score < kept.score;
  };
  matches_.erase(std::unique(matches_.begin(), matches_.end(), is_worse), matches_.end());
}

// A run of the base data gives way to the matches in which an additional set says more about it.
// Those matches hold the run too, and must not drive each other out.
void Matches::BKCDropCoveredRanges() {
  std::set<std::pair<uint32_t, uint32_t>> covered;  // a run, and its member or none
  for (const BKCMatch& match : matches_) {
    datafiles::ForEachLevel(match.data, [&](uint16_t, const LL2Level& level) {
      if ((level.wAdsFlags & datafiles::kLevelMerged) == 0) return;
      covered.emplace(level.dwMergedDplPos, level.dwMergedRangeOffset);
      covered.emplace(level.dwMergedDplPos, datafiles::kNoMember);
    });
  }
  std::erase_if(matches_, [&](const BKCMatch& match) {
    const LL2Object* runs = match.data.FindObject(datafiles::kRange);
    if ((match.flags & kFinal) == 0 || runs == nullptr || runs->levels.empty()) return false;
    const LL2Level& run = runs->levels.back();
    const bool says_no_more = match.position == run.dwPos || (match.flags & kNamesBelow) != 0;
    return says_no_more && covered.contains({run.dwPos, datafiles::ChosenMember(run.range)});
  });
}

// "1375 Lower Road, Plainfield, VT 05641" fits the street in that ZIP Code as well as the house,
// which has another one.
void Matches::PutHousesFirst() {
  auto has_house = [](const BKCMatch& match) {
    return match.data.FindObject(datafiles::kPremise) != nullptr ||
           match.data.FindObject(datafiles::kRange) != nullptr;
  };
  for (BKCMatch& street : matches_) {
    const auto number = std::ranges::find_if(street.unmatched, [](const UFUnusedInput& unmatched) {
      return kernel::HasDigit(unmatched.text);
    });
    if (number == street.unmatched.end() || has_house(street)) continue;
    const bool has_rival = std::ranges::any_of(matches_, [&](const BKCMatch& other) {
      return other.score == street.score && has_house(other) &&
             std::ranges::count(other.unmatched, number->text, &UFUnusedInput::text) == 0;
    });
    if (has_rival && street.score > 0) --street.score;
  }
}

// Woodend Lane and Wood End Lane fit either text, but are different streets.
void Matches::PutNamesAsTypedFirst() {
  constexpr size_t kMost = 10;  // a longer list is refined anyway
  if (matches_.size() < 2 || matches_.size() > kMost) return;
  std::string typed;
  for (const TypedTerm& term : line_->typed) typed.append(term.text).append(" ");
  std::vector<std::string> names;
  for (const BKCMatch& match : matches_) {
    names.push_back(
        framework::DisplayCopy(datafiles::ElementName(match.data, {datafiles::kStreet})));
  }
  const auto has_typed_word = [&](std::string_view name, std::string_view other) {
    return kernel::AnyWord(name, [&](std::string_view word) {
      return kernel::HoldsWords(typed, word) && !kernel::HoldsWords(other, word);
    });
  };
  for (size_t i = 0; i < names.size(); ++i) {
    const bool has_rival = std::ranges::any_of(names, [&](const std::string& other) {
      return other != names[i] && has_typed_word(other, names[i]) &&
             !has_typed_word(names[i], other) &&
             dictionary::ForComparing(other) == dictionary::ForComparing(names[i]);
    });
    if (has_rival && matches_[i].score > 0) --matches_[i].score;
  }
}

}  // namespace single_line
