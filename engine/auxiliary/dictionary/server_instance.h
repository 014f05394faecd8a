// What the server keeps for a connection, and for one search. Internal to the server half.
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
  // Results of this rank are listed beside the best so far.
  Rank Best() const { return best_; }
  // For a result that is not wanted: there may only be so many.
  [[nodiscard]] KXStatus LeaveOut();
  // A search that is not collected sends `result` only now, and keeps nothing of it.
  [[nodiscard]] KXStatus Add(const Result& result, Rank rank);
  // Whether `result` can be collected so many times; if not, what is collected is given up.
  [[nodiscard]] KXStatus MakeRoom(const Result& result, size_t times, Rank rank, bool* has_room);
  bool IsEmpty() const { return !has_results_ && !has_overflowed_; }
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
  bool has_results_ = false, has_overflowed_ = false;
};

}  // namespace single_line
