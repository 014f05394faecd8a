// What the server keeps for a connection, and for one search. Internal to the server half, through
// which README.md follows one line.
#pragma once

#include <deque>
#include <memory>
#include <unordered_map>

#include "engine/auxiliary/dictionary/dictionary_wire.h"
#include "engine/datafiles/scans/scan.h"
#include "engine/framework/server/abbreviated_words.h"
#include "engine/framework/server/mapping_data.h"
#include "engine/indexes/book/address_book.h"
#include "engine/indexes/house_numbers/house_numbers.h"
#include "engine/settings/records/layout_rules.h"

struct BKGInstance {
  BKGInitRequest settings;
  std::shared_ptr<UFMappingData> mapping;
  LL2Search* data = nullptr;
  bool is_australian = false, has_names = false;
  std::shared_ptr<const house_numbers::Habits> habits;  // of the base set's country

  dictionary::OwnedInstance index;
  std::vector<uint32_t> shifts;  // from the positions of each index to those of the data
  ABKBooks books;
  std::shared_ptr<const DDFLayoutRules> layout_rules;

  std::vector<std::string> box_types;
  framework::AbbreviatedWords abbreviations;

  // Of the search that is running.
  std::function<KXStatus()> progress;
  std::function<KXStatus(BKSMatchReport&)> match;
  // The last term, if towns begin so: "Newport" may be Newport Pagnell, and is no misspelt Newtown.
  std::string begun_place;
};

namespace single_line {

// Keeps a search within its work and time, tells the client that it still runs, and hears when to
// stop.
class Watch {
 public:
  Watch(COMConnection& client, const BKGSearchRequest& request, uint32_t version,
        std::chrono::milliseconds second);

  // When BKGProgress is next wanted.
  const dictionary::Clock::time_point& Deadline() const { return deadline_; }
  [[nodiscard]] KXStatus BKGProgress();
  // The same when the deadline has passed, after so many steps of work.
  [[nodiscard]] KXStatus Look(uint64_t steps) {
    if (!work_.Do(steps)) return dictionary::kTooManyMatches;
    return dictionary::Clock::now() >= deadline_ ? BKGProgress() : 0;
  }
  indexes::SearchWork& Work() { return work_; }
  [[nodiscard]] KXStatus Poll();
  // Tells the client's log why the search finds what it finds.
  void Trace(const std::string& text) const;

 private:
  using Time = dictionary::Clock::time_point;

  COMConnection& client_;
  const uint32_t version_;
  const std::chrono::milliseconds interval_, between_looks_;
  indexes::SearchWork work_;
  Time deadline_, next_message_ = Time::max(), end_ = Time::max();
};

// Takes the results of a search and sends them, at once or at its end.
class Outbox {
 public:
  Outbox(COMConnection& client, const BKGSearchRequest& request, uint32_t version, Watch& watch)
      : client_(client), request_(request), version_(version), watch_(watch) {}

  // False when earlier results of a higher rank make this one pointless: the client would drop it.
  bool Wants(Rank rank) const { return rank >= best_; }
  // For a result that is not wanted: there may only be so many.
  [[nodiscard]] KXStatus LeaveOut();
  // A search that is not collected sends `result` only now, and keeps nothing of it.
  [[nodiscard]] KXStatus Add(const Result& result, Rank rank);
  // Whether `result` can be collected so many times; if not, what is collected is given up.
  [[nodiscard]] KXStatus MakeRoom(const Result& result, size_t times, Rank rank, bool* has_room);
  bool IsEmpty() const { return !has_results_ && !has_overflowed_; }
  // Whether a result has a name that was typed, and not only one that is like it.
  bool HasName() const { return has_name_; }
  void NoteName() { has_name_ = true; }
  [[nodiscard]] KXStatus Finish();

 private:
  bool Collects() const { return (request_.flags & kCollect) != 0; }
  [[nodiscard]] KXStatus BKGSendResults(std::span<const Result* const> results, Rank rank);
  void NoteSent(Rank rank);
  bool IsKnown(const Result& result, Rank rank);

  COMConnection& client_;
  const BKGSearchRequest& request_;
  const uint32_t version_;
  Watch& watch_;
  ByteWriter reply_;
  std::deque<Result> cache_;
  std::unordered_map<size_t, uint16_t> known_;  // what was added, with its score
  size_t sent_ = 0;                             // of the highest rank
  uint32_t left_out_ = 0;
  Rank best_;
  bool has_results_ = false, has_overflowed_ = false, has_name_ = false;
};

// A line to search, as one way reads it, and what is wanted of its results.
struct Task {
  // A scan of whole words that stops with the search, and passes over what suppression sets hold.
  [[nodiscard]] KXStatus Scan(datafiles::ScanKind kind, uint32_t start, std::string_view text,
                              const LL2ScanCallback& callback,
                              std::span<const DDFElementCode> elements = {}) const;
  // The dictionary has forenames and surnames each by itself, so it never finds both in one term.
  bool MayBeginWithWholeName() const;
  bool HasFormOfPostcode(const Item& term) const;
  // With letters it is no house number: "AB1 2CD", "9999 XA".
  bool IsClearPostcode(const Item& term) const;
  // "Flat 2", "3rd Floor", and the letter in front of "A, Chapel Row".
  bool IsUnit(const Item& term) const;
  // "RR 2"
  bool IsRoute(const Item& term) const;
  bool HoldsRoute(const Item& term) const;  // "1520 RR 2"
  // Which item of the request one of the terms is, or was cut from.
  uint16_t ItemOf(const Item& term) const {
    const auto number = static_cast<uint16_t>(&term - terms.data());
    return items_of_terms.empty() ? number : items_of_terms[number];
  }

  BKGInstance& instance;
  const BKGSearchRequest& request;
  std::span<const Item> terms;
  const Item* extra;  // or none
  Watch& watch;
  Outbox& outbox;
  // When items were cut into several terms: the item of each term.
  std::span<const uint16_t> items_of_terms = {};
  // A term that is left out because it may be wrong, and its item.
  const Item* doubted = nullptr;
  uint16_t item_of_doubted = 0;
  // Those that have the doubted postcode. A number alone, "40, Anytown, AB1 2CD", is in one of
  // them.
  std::span<const std::string> streets_of_doubted = {};
  // Terms that are only looked for below what the others name, and not in the dictionary.
  std::vector<uint16_t> below = {};
  // Other results are known already.
  bool only_if_all_fits = false;
  // The dictionary has to know the last term, which is still being typed.
  bool needs_last = false;
  // A misspelt name is none of the line's.
  bool only_as_typed = false;
  // The house has to be there, as its street is known already.
  bool needs_house = false;
};

// Searches the dictionary for the terms of a task as they stand, and hands all results to the
// outbox. What one run has found already, the next one does not send again.
class TermSearch {
 public:
  explicit TermSearch(const Task& task);
  ~TermSearch();

  // From now on only results with the house count.
  void NeedHouse() { task_.needs_house = true; }
  // With fewer differences than the request allows, and with terms that may be missing.
  [[nodiscard]] KXStatus Run(uint16_t max_differences, uint16_t max_missing = 0);
  // Whether a result accounts for the whole line.
  bool HasFoundAll() const;
  // The same, and that the dictionary has passed over none of its words.
  bool HasFoundWhole() const;
  // The same, or at least all its names are as they were typed.
  bool IsConvinced() const;
  // Whether the last run can have failed only by this term: the dictionary has a word for every
  // other one that needs it. Where none may differ, changing this term is no use otherwise.
  bool MayFailByOnly(size_t term) const;
  const std::vector<uint16_t>& UnknownTerms() const { return unknown_terms_; }
  // Whether there is a place called like the last term, wherever it is.
  bool LastNamesPlace() const { return last_names_place_; }
  // The names of the streets of what was found.
  [[nodiscard]] KXStatus StreetsFound(std::vector<std::string>* streets) const;

 private:
  Task task_;
  std::vector<uint16_t> unknown_terms_;
  bool last_names_place_ = false;
  std::unique_ptr<class ResultMaker> results_;
};

// Does so for each way in which the line may be meant, until one has convincing results.
[[nodiscard]] KXStatus SearchDictionary(const Task& line);

// Hands on the addresses at and below a result, in its place.
[[nodiscard]] KXStatus BKGRangeResults(Task& task, const Result& result, uint32_t position,
                                       Rank rank);

}  // namespace single_line
