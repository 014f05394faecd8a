// A line to search, as one way reads it, and the search for it. Internal to the server half,
// through which README.md follows one line.
#pragma once

#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "engine/auxiliary/dictionary/server_instance.h"

namespace single_line {

struct Task {
  // A scan of whole words that stops with the search, and passes over what suppression sets hold.
  [[nodiscard]] KXStatus Scan(datafiles::ScanKind kind, uint32_t start, std::string_view text,
                              const LL2ScanCallback& callback,
                              std::span<const DDFElementCode> elements = {}) const;
  // Names are meant just as they were typed.
  bool IsExact() const {
    return (request.flags & kExactIntensity) != 0 || request.max_differences == 0;
  }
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
