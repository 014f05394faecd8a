// What the server keeps for a connection and for one search, a line as one way reads it, and the
// search for that. Internal to the server half, through which README.md follows one line.
#pragma once

#include <deque>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "engine/datafiles/scans/scan.h"
#include "engine/framework/server/abbreviated_words.h"
#include "engine/framework/server/mapping_data.h"
#include "engine/indexes/book/address_book.h"
#include "engine/indexes/dictionary/word_search.h"
#include "engine/indexes/house_numbers/house_numbers.h"
#include "engine/settings/records/layout_rules.h"
#include "engine/tokeniser/country_file.h"
#include "engine/typing/single_line/dictionary_wire.h"

// Of a connection.
struct BKGInstance {
  BKGInitRequest settings;
  std::shared_ptr<UFMappingData> mapping;
  LL2Search* data = nullptr;
  DataSetKind kind = DataSetKind::kUnknown;
  std::shared_ptr<const tokeniser::CountryData> countries =
      std::make_shared<tokeniser::CountryData>();
  bool has_names = false;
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

// A typed line as one way reads it: cut into terms somewhere, and perhaps changed.
struct Reading {
  std::vector<Item> terms = {};  // none: the line cannot be read so
  // Those that are only looked for below what the others name, and not in the dictionary.
  std::vector<uint16_t> below = {};
  // A term that is left out because it may be wrong, and the streets that have it as a postcode.
  // A number alone, "40, Anytown, AB1 2CD", is in one of them.
  std::optional<Item> doubted = {};
  std::vector<std::string> streets_of_doubted = {};

  bool is_begun = false;          // the last term, which ends with "*": some name has to go on so
  bool is_perhaps_other = false;  // than the one that is called just as it was typed
  bool only_if_all_fits = false;  // else it adds nothing to what is known
  bool only_as_typed = false;     // a misspelt name is none of the line's
  bool lacks_region = false;      // a county was left out, which only addresses without one excuse
  bool needs_house = false;       // once something is known, only the house is better
  uint16_t most_differences = dictionary::kMostDifferences;

  friend bool operator==(const Reading&, const Reading&) = default;
};

// How much of a line has been found.
enum class Found : uint8_t {
  kNothing,
  kSomething,
  kName,      // one of its names, as it was typed
  kAddress,   // all names but those that stand beside the street
  kLikeType,  // all names, but a street of another type
  kNames,     // all names
  kAll,       // every word, or it was taken for a typing mistake
  kWhole,     // every word
  kNever
};

// A reading, and what it is searched with.
struct Task : Reading {
  Task ReadAs(const Reading& reading) const;  // the same line, read otherwise
  // The post office of a town may be called like it, and has nothing but boxes.
  bool HoldsStreet(uint32_t place) const;
  // A scan of whole words that stops with the search, and passes over what suppression sets hold.
  [[nodiscard]] KXStatus Scan(datafiles::ScanKind kind, uint32_t start, std::string_view text,
                              const LL2ScanCallback& callback,
                              std::span<const DDFElementCode> elements = {}) const;
  // Names are meant just as they were typed.
  bool IsExact() const {
    return (request.flags & kExactIntensity) != 0 || request.max_differences == 0;
  }
  // The last word may still be typed.
  bool MayBeUnfinished() const;
  // The dictionary has forenames and surnames each by itself, so it never finds both in one term.
  bool MayBeginWithWholeName() const;
  bool HasFormOfPostcode(std::string_view text) const;
  // With letters it is no house number: "AB1 2CD", "9999 XA".
  bool IsClearPostcode(std::string_view text) const;
  // The term of that number is "Flat 2", "3rd Floor", or the letter in front of "A, Chapel Row".
  bool IsUnit(size_t term) const;
  // "RR 2"
  bool IsRoute(size_t term) const;
  // The terms as the dictionary is asked for them: what each may be, and how much may be misspelt.
  std::vector<BKSSearchTerm> TermsToSearch(uint16_t max_differences) const;

  BKGInstance& instance;
  const BKGSearchRequest& request;
  const Item* extra;  // or none
  Watch& watch;
  Outbox& outbox;
  // What is known of each term: many ways to read the line ask, and reading its numbers takes time.
  mutable std::vector<std::optional<bool>> units = {};
};

// Searches the dictionary for the terms of a task as they stand, and hands all results to the
// outbox. What one run has found already, the next one does not send again.
class TermSearch {
 public:
  // The task must outlive this.
  explicit TermSearch(const Task& task);
  ~TermSearch();

  // With fewer differences than the request allows, and with terms that may be missing.
  [[nodiscard]] KXStatus Run(uint16_t max_differences, uint16_t max_missing = 0);
  Found MostFound() const;  // but not kNames
  // Whether a result has all names as this reading has them.
  bool HasAllNames() const;
  // Whether the last run can have failed only by this term: the dictionary has a word for every
  // other one that needs it. Where none may differ, changing this term is no use otherwise.
  bool MayFailByOnly(size_t term) const;
  const std::vector<uint16_t>& UnknownTerms() const { return unknown_terms_; }
  // Those that no name is like, letter by letter.
  const std::vector<uint16_t>& UnknownAsTyped() const { return unknown_as_typed_; }
  // Whether there is a place called like the last term, wherever it is.
  bool LastNamesPlace() const { return last_names_place_; }
  // The names of the streets of what was found.
  [[nodiscard]] KXStatus StreetsFound(std::vector<std::string>* streets) const;

 private:
  const Task& task_;
  std::vector<uint16_t> unknown_terms_, unknown_as_typed_;
  bool last_names_place_ = false;
  std::unique_ptr<class ResultMaker> results_;
};

// Does so for each way in which the line may be meant, until one has convincing results.
[[nodiscard]] KXStatus SearchDictionary(const Task& line);

}  // namespace single_line
