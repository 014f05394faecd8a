/*
 * Finds which records at and below a reported position account for the most of the typed line.
 * FitSearch starts from the record itself, scans the tree below it with the texts that the
 * leftovers supply, and keeps hits only while they cover as much as the best so far.
 * BKGMatchExtraItem takes a finished list and puts in place of each candidate the entries below it
 * that match a separate extra text. Both work through Task::Scan, whose callbacks fill the lists,
 * and both hand a failed scan's status to the caller.
 */
#include "engine/typing/single_line/candidates.h"

#include <algorithm>
#include <functional>
#include <set>

#include "engine/datafiles/records/merge.h"
#include "engine/framework/base/address_questions.h"
#include "kernel/text/scanning.h"
#include "kernel/text/text.h"

namespace single_line {
namespace {

using namespace datafiles;

constexpr unsigned kForStreetBelow = 5;

class FitSearch {
 public:
  FitSearch(const Task& task, Leftovers& leftovers, const LL2Data& record,
            std::vector<Candidate>& best)
      : task_(task), leftovers_(leftovers), record_(record), best_(best) {}

  KXStatus Run(uint32_t item) {
    best_.clear();
    // The record itself goes in first, so best_.front() exists whenever a hit is judged. The
    // reference is good only until the scans begin, as Consider may clear or grow the vector.
    Candidate& own = best_.emplace_back(Candidate{.position = item, .data = record_});
    own.fit = leftovers_.Compare(own.data);
    uint32_t child = 0;
    if (own.fit.is_perfect || task_.instance.data->Tree().FirstChild(item, &child) != 0) return 0;

    const std::vector<std::string> texts = leftovers_.TextsBelow();
    RETURN_IF_ERROR(ScanFor(item, texts.front()));
    // "14/a" is the house 14A or Flat A in 14, and "13/15" the house 13-15 or Unit 13 in 15.
    const bool has_two_meanings = texts.front().find('/') != std::string::npos;
    // The condition is worked out anew for each text, because the scan before it may have put a
    // better candidate in front.
    for (const std::string& text : std::span(texts).subspan(1)) {
      const bool may_be_other = best_.front().fit.uncovered > 0 || has_two_meanings ||
                                leftovers_.IsAroundHouse(best_.front().data);
      if (may_be_other) RETURN_IF_ERROR(ScanFor(item, text));
    }
    house_numbers::LeaveOutHousesAround(leftovers_.Line(), best_,
                                        [](const Candidate& found) { return &found.data; });
    return 0;
  }

 private:
  KXStatus ScanFor(uint32_t item, std::string_view text) {
    constexpr KXStatus kEnoughFound = 1;
    auto take = [this](const LL2ScanHit& hit) {
      // seen_ lasts over all texts of the search, so an entry that several of them reach is judged
      // once.
      if (seen_.insert(hit.items.front().position).second) Consider(hit);
      return HasMoreThanWanted() ? kEnoughFound : 0;
    };
    // A positive status only means that the scan was ended early, so 1 becomes 0, while a negative
    // one passes through as an error.
    return std::min(task_.Scan(ScanKind::kTermMatches, item, text, take), 0);
  }

  // Nothing better will come, and the client keeps no list that is longer than it asked for.
  bool HasMoreThanWanted() const {
    const bool is_result_each =
        task_.extra == nullptr && (task_.request.flags & kRangeResults) == 0;
    // With a limit of 10 the scan ends at the eleventh candidate, not the tenth, so that the
    // excess still shows. A negative limit never ends it.
    return is_result_each && best_.front().fit.uncovered == 0 && task_.request.most_results >= 0 &&
           best_.size() > static_cast<size_t>(task_.request.most_results);
  }

  void Consider(const LL2ScanHit& hit) {
    // The hit's data is changed in place, and the record merged into it, before the comparison, so
    // the fit is that of both together.
    framework::ForgetChosenMembers(*hit.data);
    MergeData(*hit.data, record_);
    Fit fit = leftovers_.Compare(*hit.data);
    // The deduction is capped at the score, since an unsigned score of 3 less 5 would wrap round;
    // it becomes 0.
    if (LiesInStreetBelow(*hit.data)) fit.score -= std::min(fit.score, kForStreetBelow);
    const uint32_t position = hit.items.front().position;
    if (fit.covered < best_.front().fit.covered || !AddsToThoseAbove(*hit.data, fit)) return;
    if (fit.covered > best_.front().fit.covered) best_.clear();
    best_.push_back({position, std::move(fit), false, *hit.data});
  }

  // "5 Weir Lane" is hardly 5 Weir Mews, Weir Lane.
  bool LiesInStreetBelow(const LL2Data& data) const {
    const LL2Object *typed = record_.FindObject(kStreet), *own = data.FindObject(kStreet);
    return typed != nullptr && own != nullptr && own->levels.size() > typed->levels.size();
  }

  // Flat 12 of house 12 is no better answer to "12" than the house is.
  bool AddsToThoseAbove(const LL2Data& data, const Fit& fit) const {
    if (fit.covered > best_.front().fit.covered) return true;
    // Only the last candidate kept is compared. If it scored 80, a hit that holds its position
    // needs at least 81, while one elsewhere need only cover something.
    const Candidate& last = best_.back();
    const bool is_above = framework::HoldsPosition(data, last.position);
    return fit.covered > 0 && (!is_above || fit.score > last.fit.score);
  }

  const Task& task_;
  Leftovers& leftovers_;
  const LL2Data& record_;
  std::vector<Candidate>& best_;
  std::set<uint32_t> seen_;
};

// --- The extra item.

// The word that holds the first digit.
std::string_view NumberWordOf(std::string_view text) {
  // "Flat 12" gives "12". Without a digit the result is empty, which FindExtraItem answers with no
  // entries.
  const size_t digit = kernel::SkipWhile(text, 0, std::not_fn(kernel::IsDigit));
  if (digit == text.size()) return {};
  const size_t start = kernel::WordStart(text, digit);
  return text.substr(start, kernel::WordEnd(text, digit) - start);
}

KXStatus FindExtraItem(const Task& task, const Candidate& above, std::string_view text,
                       std::vector<Candidate>& found) {
  constexpr unsigned kInexactItem = 75;
  if (!kernel::HasAlnum(text)) return 0;
  std::vector<DDFElementCode> objects;
  for (const auto& element : task.extra->filter) {
    objects.push_back({element.object == element.kAny ? kAnyElement : uint16_t{element.object}});
  }
  auto take = [&](const LL2ScanHit& hit) {
    const LL2MatchItem& item = hit.items.front();
    const bool is_exact = (item.flags & (kMatchPart | kMatchSuffix | kMatchInexact)) == 0;
    Candidate& below = found.emplace_back(Candidate{item.position, above.fit, true, *hit.data});
    // The item's score is added to that of the candidate above, so entries below a better
    // candidate stay ahead when their items match equally well.
    below.fit.score += is_exact ? kFullScore : kInexactItem;
    MergeData(below.data, above.data);
    return 0;
  };
  return task.Scan(ScanKind::kEntries, above.position, text, take, objects);
}

}  // namespace

KXStatus FindBestFits(const Task& task, Leftovers& leftovers, uint32_t position,
                      const LL2Data& record, std::vector<Candidate>* best) {
  return FitSearch(task, leftovers, record, *best).Run(position);
}

KXStatus BKGMatchExtraItem(const Task& task, std::vector<Candidate>* best) {
  const std::string_view text = task.extra->text, number = NumberWordOf(text);
  std::vector<Candidate> results;
  for (Candidate& candidate : *best) {
    const size_t known = results.size();
    RETURN_IF_ERROR(FindExtraItem(task, candidate, text, results));
    // The whole text is tried first, then its number alone, unless that would repeat the same
    // scan. A candidate with nothing below it stays as it was, and is moved only after both scans
    // have read it.
    if (results.size() == known && number != text) {
      RETURN_IF_ERROR(FindExtraItem(task, candidate, number, results));
    }
    if (results.size() == known) results.push_back(std::move(candidate));
  }
  *best = std::move(results);
  return 0;
}

}  // namespace single_line
