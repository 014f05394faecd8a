// Looks for a line in the ways of readings.cpp, one after the other, until it is found.
#include <algorithm>
#include <list>
#include <optional>

#include "engine/indexes/left_out.h"
#include "engine/indexes/numbered_roads.h"
#include "engine/typing/single_line/readings.h"
#include "kernel/error.h"
#include "kernel/logs/engine_log.h"
#include "kernel/text/scanning.h"
#include "kernel/text/text.h"

namespace single_line {
namespace {

// Fewer than half; but a whole name may be missing even as one of two, "Alex Sample, AB1 2CD", and
// a unit that the data do not know: "12 Hihg Street, 3rd Floor". The postcode of "12 High Street
// Anytown, AB1 2CD" says enough for the rest to be found below it.
uint16_t MostTermsMissing(const Task& line) {
  auto says_enough = [&](size_t term) {
    return line.IsUnit(term) || line.IsClearPostcode(line.terms[term].text);
  };
  const bool one_says_enough =
      line.terms.size() == 2 && (line.MayBeginWithWholeName() || says_enough(0) || says_enough(1));
  return one_says_enough ? 1 : static_cast<uint16_t>((line.terms.size() - 1) / 2);
}

class LineSearch {
 public:
  explicit LineSearch(const Task& line)
      : line_(line),
        least_(line.request.differences),
        most_(std::min(line.request.max_differences,
                       static_cast<uint16_t>(dictionary::kMostDifferences))) {}

  KXStatus Run() {
    for (size_t way = 0; way < ways_.size();) {
      size_t end = way;
      while (end < ways_.size() && ways_[end].step == Step::kMisspelt) ++end;
      RETURN_IF_ERROR(end > way ? RunInTurns(way, end) : RunAlone(way));
      way = std::max(end, way + 1);
    }
    return 0;
  }

 private:
  // A reading, and how far the search for it has come. Ways that read the line alike share one.
  struct Attempt {
    explicit Attempt(Task read) : task(std::move(read)), search(task) {}

    const Task task;
    TermSearch search;
    int differences = -1, missing = -1;  // of the last run
  };

  KXStatus RunAlone(size_t number) {
    const Way& way = ways_[number];
    Attempt* attempt = nullptr;
    RETURN_IF_ERROR(FindAttempt(number, &attempt));
    if (attempt == nullptr) return 0;
    if (way.step == Step::kAsTyped) return Try(way, *attempt, least_, 0);
    if (way.step == Step::kMissing) {
      const uint16_t missing = MostTermsMissing(attempt->task);
      return missing > 0 ? Try(way, *attempt, most_, missing) : 0;
    }
    for (uint16_t missing = 1; missing < attempt->task.terms.size(); ++missing) {
      RETURN_IF_ERROR(Try(way, *attempt, most_, missing));
    }
    return 0;
  }

  // Of several ways the one that needs the fewest differences wins. One by itself goes to the most
  // at once.
  KXStatus RunInTurns(size_t first, size_t end) {
    for (uint16_t differences = least_ + 1; differences <= most_; ++differences) {
      std::vector<std::pair<const Way*, Attempt*>> left;
      bool is_one = true;
      for (size_t way = first; way < end; ++way) {
        Attempt* attempt = nullptr;
        RETURN_IF_ERROR(FindAttempt(way, &attempt));
        const bool is_done = attempt == nullptr || IsInVain(attempt->task, Step::kMisspelt) ||
                             differences > attempt->task.most_differences;
        if (is_done) continue;
        is_one = is_one && (left.empty() || left.front().second == attempt);
        left.emplace_back(&ways_[way], attempt);
      }
      // What has all names as they were typed is hardly meant otherwise. But one slip is likelier
      // than another type: "25 queen road" is in Queens Road, or in Queen Street.
      const bool is_likely = found_ >= Found::kLikeType;
      if (left.empty() || (is_likely && differences > least_ + 1)) return 0;
      if (is_one && !is_likely) differences = most_;
      for (const auto& [way, attempt] : left) {
        RETURN_IF_ERROR(Try(*way, *attempt, differences, 0));
      }
    }
    return 0;
  }

  // Whether the last term is a name already, and may only go on as a postcode.
  bool LastIsKnown(const Attempt& cut, const Reading& reading) const {
    const auto last = static_cast<uint16_t>(cut.task.terms.size() - 1);
    const std::vector<dictionary::FilterElement>& filter = reading.terms.back().filter;
    const bool is_postcode = !filter.empty() && filter.front().object == datafiles::kPostcode;
    return found_ >= Found::kLikeType && !is_postcode &&
           kernel::HasLetter(reading.terms.back().text) &&
           std::ranges::count(cut.search.UnknownAsTyped(), last) == 0;
  }

  bool EndsInNumberOfRoad(const Reading& reading) const {
    std::string_view text = reading.terms.empty() ? std::string_view() : reading.terms.back().text;
    text = text.substr(0, text.find('*'));
    const size_t number = kernel::SkipBackWhile(text, text.size(), kernel::IsDigit);
    return number < text.size() &&
           indexes::EndsInNumberedRoad(*line_.instance.habits, text.substr(0, number));
  }

  // Null when the way is not needed, or the line cannot be read so.
  KXStatus FindAttempt(size_t number, Attempt** attempt) {
    const Way& way = ways_[number];
    if (found_ >= way.until || &way == indexes::left_out) return 0;
    if (!prepared_[number]) {
      Attempt* cut = nullptr;
      RETURN_IF_ERROR(FindCut(way, &cut));
      if (cut != nullptr && way.change != nullptr) {
        Reading reading = way.change({cut->task, cut->search, found_ >= Found::kNames});
        reading.only_if_all_fits |= way.needs_all;
        if (way.cut == Cut::kAnew && !reading.terms.empty()) {
          Cuts cuts;
          RETURN_IF_ERROR(cuts.Make(line_.ReadAs(reading)));
          reading.terms = std::move(cuts.by_name.terms);
        }
        // Newport Pagnell may have the address that Newport lacks, but nobody can be sure of it.
        // Nor that "highway 1" begins Highway 12, or "57 the grove" Grove Park, where there is a
        // The Grove.
        reading.is_perhaps_other |=
            reading.is_begun && (cut->search.LastNamesPlace() || EndsInNumberOfRoad(reading) ||
                                 LastIsKnown(*cut, reading));
        if (reading.doubted && line_.HasFormOfPostcode(reading.doubted->text)) {
          RETURN_IF_ERROR(cut->search.StreetsFound(&reading.streets_of_doubted));
        }
        const bool is_of_use = !reading.terms.empty() && !IsInVain(reading, way.step);
        cut = is_of_use ? &AttemptFor(reading) : nullptr;
      }
      prepared_[number] = cut;
    }
    *attempt = *prepared_[number];
    return 0;
  }

  // Whether a term has to be a name letter by letter. One that is still being typed always has.
  static bool MustFit(const Reading& reading, Step step, size_t term) {
    return step == Step::kAsTyped || (reading.is_begun && term + 1 == reading.terms.size());
  }
  // Where "16 Xyz*" begins nothing, it does so whatever the rest of the line may mean.
  bool IsInVain(const Reading& reading, Step step) const {
    for (uint16_t term = 0; term < reading.terms.size(); ++term) {
      const bool is_searched = std::ranges::count(reading.below, term) == 0;
      if (is_searched && MustFit(reading, step, term) && NamesNothing(reading.terms[term])) {
        return true;
      }
    }
    return false;
  }
  bool NamesNothing(const Item& term) const {
    return std::ranges::any_of(unknown_, [&](const Item* known) {
      auto is_among = [&](const dictionary::FilterElement& element) {
        return std::ranges::count(known->filter, element) > 0;
      };
      const bool is_no_wider = known->filter.empty() ||
                               (!term.filter.empty() && std::ranges::all_of(term.filter, is_among));
      return known->text == term.text && is_no_wider;
    });
  }

  KXStatus FindCut(const Way& way, Attempt** attempt) {
    if (attempts_.empty()) attempts_.emplace_back(line_);
    *attempt = &attempts_.front();
    if (way.cut == Cut::kAnew || (way.cut == Cut::kCommas && way.step != Step::kMisspelt)) return 0;
    if (!cuts_) RETURN_IF_ERROR(cuts_.emplace().Make(line_));
    switch (way.cut) {
      case Cut::kAnew:
      case Cut::kCommas:
        if (!cuts_->may_be_as_typed) *attempt = nullptr;
        return 0;
      case Cut::kNames:
        *attempt = &AttemptFor(cuts_->by_name);
        return 0;
      case Cut::kPlaces:
        *attempt = &AttemptFor(cuts_->before_places);
        return 0;
      case Cut::kLastWord:
      case Cut::kTown:
        return FindTown(way.cut, attempt);
    }
    return 0;
  }

  KXStatus FindTown(Cut cut, Attempt** attempt) {
    *attempt = nullptr;
    if (attempts_.front().search.LastNamesPlace()) return 0;
    if (!cuts_->ends_with_place && !before_last_word_) {
      RETURN_IF_ERROR(before_last_word_.emplace().MakeBeforeLastWord(line_));
    }
    const bool is_apart = before_last_word_ && !before_last_word_->before_places.terms.empty();
    if (is_apart || cut != Cut::kLastWord) {
      *attempt = &AttemptFor((is_apart ? *before_last_word_ : *cuts_).before_places);
    }
    return 0;
  }

  Attempt& AttemptFor(const Reading& reading) {
    for (Attempt& attempt : attempts_) {
      if (attempt.task == reading) return attempt;
    }
    return attempts_.emplace_back(line_.ReadAs(reading));
  }

  KXStatus Try(const Way& way, Attempt& attempt, uint16_t differences, uint16_t missing) {
    const bool is_done = std::pair(attempt.differences, attempt.missing) ==
                         std::pair<int, int>(differences, missing);
    if (found_ >= way.until || is_done) return 0;
    attempt.differences = differences;
    attempt.missing = missing;
    RETURN_IF_ERROR(
        attempt.search.Run(std::min(differences, attempt.task.most_differences), missing));
    for (const uint16_t term : attempt.search.UnknownTerms()) {
      if (MustFit(attempt.task, way.step, term)) unknown_.push_back(&attempt.task.terms[term]);
    }
    found_ = std::max(found_, attempt.search.MostFound());
    // What a change has made of the line may be names that nobody typed, but not where it only
    // looks for "unit 7" below the rest.
    const Task& task = attempt.task;
    const bool has_units_below =
        !task.is_begun && !task.below.empty() && task.IsUnit(task.below[0]);
    const Found names = way.change == nullptr || has_units_below ? Found::kNames : way.names_found;
    if (attempt.search.HasAllNames()) found_ = std::max(found_, names);
    if (KXTraceFlags != 0) Trace(way, attempt);
    return 0;
  }

  // "by names: 12 high street | anytown; 0 differences, 0 missing; so far found every word"
  void Trace(const Way& way, const Attempt& attempt) const {
    constexpr const char* kFound[] = {"nothing",
                                      "something",
                                      "a name",
                                      "all names but some beside it",
                                      "a street of another type",
                                      "all names",
                                      "all but slips",
                                      "every word"};
    std::string terms;
    for (const Item& term : attempt.task.terms) terms += (terms.empty() ? "" : " | ") + term.text;
    line_.watch.Trace(kernel::Format(
        "Single line, %s: %s; %d differences, %d missing; so far found %s\n", way.name,
        terms.c_str(), attempt.differences, attempt.missing, kFound[static_cast<size_t>(found_)]));
  }

  const Task& line_;
  const std::span<const Way> ways_ = WaysToRead();
  const uint16_t least_, most_;
  Found found_ = Found::kNothing;
  std::optional<Cuts> cuts_, before_last_word_;
  std::list<Attempt> attempts_;       // a search stays where it is
  std::vector<const Item*> unknown_;  // terms that no name is called like, letter by letter
  std::vector<std::optional<Attempt*>> prepared_{ways_.size()};
};

}  // namespace

KXStatus SearchDictionary(const Task& line) {
  KXAllocating what("BKG: unable to allocate search terms");
  return LineSearch(line).Run();
}

}  // namespace single_line
