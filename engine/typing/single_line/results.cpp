// Chooses among the places that the dictionary reports those that answer the line. How well each
// one does by itself, finding.h tells.
#include <algorithm>
#include <map>
#include <set>
#include <tuple>

#include "engine/datafiles/records/range.h"
#include "engine/datafiles/records/walks.h"
#include "engine/typing/single_line/finding.h"
#include "kernel/error.h"
#include "kernel/logs/engine_log.h"

namespace single_line {
namespace {

using namespace datafiles;

// Which no later reading of the match leaves out, as it may a house, box or postcode.
bool IsMisspeltName(const BKSTermMatch& term) {
  return term.IsMisspelt() && (term.object == kStreet || term.object == kPlace);
}

// The Station Hotel is a building, and the one firm in it. Both are found by that name, and would
// be listed twice.
KXStatus TakeFirmForItsBuilding(LL2Search& data, uint32_t& item) {
  const JoinedTree& tree = data.Tree();
  uint32_t firm = 0, end = 0;
  const bool may_be_called_so = tree.Object(item) == kPremise &&
                                tree.FirstChild(item, &firm) == 0 &&
                                tree.Object(firm) == kOrganisation;
  if (!may_be_called_so) return 0;
  RETURN_IF_ERROR(data.SubtreeEnd(item, &end));
  if (end != firm + 1) return 0;
  LL2Data record;
  RETURN_IF_ERROR(data.GetDataAt(firm, &record));
  const std::string_view name = ElementName(record, {kOrganisation});
  const bool is_called_so =
      AnyText(record, [&](const DDFElementCode& element, std::string_view text) {
        return element.object == kPremise && FirstName(text) == name;
      });
  if (is_called_so) item = firm;
  return 0;
}

}  // namespace

class ResultMaker {
 public:
  explicit ResultMaker(const Task& task) : task_(task), data_(*task.instance.data), finding_(task) {
    constexpr size_t kWordsOfAddress = 10;
    size_t words = 0;
    for (const Item& term : task.terms) words += 1 + std::ranges::count(term.text, ' ');
    steps_ = indexes::SearchWork::kStepsOfAddress * (1 + words / kWordsOfAddress);
  }

  KXStatus BKGMatchCallback(BKSMatchReport& report) {
    if (!HasFoundLast(report.terms.back())) return 0;
    only_with_house_ = report.needs_house;
    std::span<const uint32_t> shown;
    const uint32_t position = report.position + task_.instance.shifts[report.index];
    const KXStatus status = data_.CollectItemPositions(position, &shown);
    if (status == kNoSuchPosition) return KXReportError(dictionary::kDamaged);
    RETURN_IF_ERROR(status);
    items_.assign(shown.begin(), shown.end());
    for (uint32_t& item : items_) RETURN_IF_ERROR(TakeFirmForItsBuilding(data_, item));
    RETURN_IF_ERROR(task_.watch.Look(steps_ * items_.size()));
    finding_.Take(report.terms);
    for (const uint32_t item : items_) {
      if (!CheckMatchPosVisited(item, report.member) && !IsPointless(item)) {
        RETURN_IF_ERROR(BKGProcessMatch(item, report.member));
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
    for (const auto& [item, terms] : std::exchange(others_, {})) {
      if (found_ >= Found::kAll) return 0;
      const uint32_t around = std::ranges::max(terms, {}, &BKSTermMatch::range_start).range_start;
      if (around == 0 || !answered_.insert(around).second) continue;
      RETURN_IF_ERROR(task_.watch.Look(steps_));
      finding_.Take(terms);
      RETURN_IF_ERROR(finding_.Read(around));
      RETURN_IF_ERROR(finding_.FindBest());
      const bool is_known =
          finding_.Best().empty() || (answered_.contains(item) && finding_.LacksHouse());
      if (!is_known) RETURN_IF_ERROR(Finish());
    }
    return 0;
  }

  KXStatus StreetsFound(std::vector<std::string>* streets) {
    LL2Data record;
    for (const uint32_t item : answered_) {
      RETURN_IF_ERROR(task_.watch.Look(steps_));
      RETURN_IF_ERROR(data_.GetDataAt(item, &record));
      streets->emplace_back(ElementName(record, {kStreet}));
    }
    return 0;
  }

  bool HasFoundAny() const { return !answered_.empty(); }
  Found MostFound() const { return found_; }
  bool HasAllNames() const { return has_all_names_; }
  // From now on only results with the house count, if the line needs it.
  void NoteKnown() { has_known_ = !task_.outbox.IsEmpty(); }

 private:
  // A word that is tried as a town, as the last of "12 hihg street", is found as one, or it is
  // none.
  bool HasFoundLast(const BKSTermMatch& match) const {
    const Item& last = task_.terms.back();
    return match.TookPart() || last.filter.empty() ||
           !task_.request.items[last.number].filter.empty();
  }

  bool CheckMatchPosVisited(uint32_t item, int32_t member) {
    KXAllocating what("CheckMatchPosVisited");
    uint64_t terms = only_with_house_;  // what was only listed beside others may yet prove better
    for (const BKSTermMatch& term : finding_.Terms()) {
      for (const unsigned value : {term.object, term.level, term.differences})
        terms = terms * 31 + value;
    }
    return !visited_.emplace(item, member, terms).second;
  }

  // Most matches end here, before anything of them is read.
  bool IsPointless(uint32_t item) const {
    return (task_.only_as_typed && std::ranges::any_of(finding_.Terms(), IsMisspeltName)) ||
           (only_with_house_ && answered_.contains(item));
  }

  KXStatus BKGProcessMatch(uint32_t item, int32_t member) {
    KXAllocating what("BKG: unable to create result");
    RETURN_IF_ERROR(finding_.Read(item, member));
    if (finding_.BeginsStreet()) settled_.insert(item);
    // That most houses of a long street have a Flat 2 is no reason to end the search before it has
    // tried the street without the flat.
    const bool names_flat = finding_.NamesFlat();
    if (names_flat && finding_.IsInOtherHouse()) {
      flats_elsewhere_.insert(item);
      others_.try_emplace(item, finding_.TermsWithout(Wrong::kUnit));
      return 0;
    }
    RETURN_IF_ERROR(finding_.FindBest());
    if (finding_.Best().empty() || (only_with_house_ && !finding_.HasHouse())) return 0;
    const bool lacks_house = finding_.LacksHouse();
    if (names_flat && lacks_house) flats_elsewhere_.insert(item);
    const Wrong wrong = finding_.WrongPart();
    if (wrong != Wrong::kNothing) {
      others_.try_emplace(item, finding_.TermsWithout(wrong));
      return 0;
    }
    // The even side of a Dutch street has another postcode than its odd houses.
    if (lacks_house && finding_.HasWholePostcode()) {
      others_.try_emplace(item, finding_.TermsWithout(Wrong::kPostcode));
    }
    answered_.insert(item);
    if (finding_.HasHouse()) settled_.insert(item);
    return Finish();
  }

  // "refused: Flat 2 | 25 | High Street | Anytown"
  void TraceRefused() const {
    std::string names;
    ForEachText(WithChosenMembers(finding_.Record()),
                [&](const DDFElementCode&, std::string_view text) {
                  (names += names.empty() ? "" : " | ") += FirstName(text);
                });
    std::ranges::replace(names, kNextItem, ' ');
    task_.watch.Trace("Single line, refused: " + names + "\n");
  }

  KXStatus Finish() {
    RETURN_IF_ERROR(finding_.Narrow());
    if (finding_.Best().empty() || !finding_.IsWanted(has_known_)) return 0;
    if (!only_with_house_) found_ = std::max(found_, finding_.MuchOfLine());
    has_all_names_ |= finding_.HasAllNames();
    // "180 Fardon Street" may be meant for Farndon Street too, though only Garden Street has the
    // house. So both are listed, unless there are too many.
    Rank rank = finding_.BKGBestScore();
    if (only_with_house_) rank = std::min(rank, task_.outbox.Best());
    for (Candidate& candidate : finding_.Best()) {
      RETURN_IF_ERROR(task_.outbox.Wants(rank)
                          ? Deliver(task_, candidate, finding_.ScoreOf(candidate), rank)
                          : task_.outbox.LeaveOut());
    }
    return 0;
  }

  const Task& task_;
  uint64_t steps_ = 0;  // of work, to compare an address with the line
  LL2Search& data_;
  std::vector<uint32_t> items_;  // of the report that is being worked on
  Finding finding_;              // of one of them, or of what is around it

  // Of the whole search.
  std::set<std::tuple<uint32_t, int32_t, uint64_t>> visited_;
  std::set<uint32_t> answered_;  // items, or what is around them
  // Items that have the house, if one was typed, or whose street is still being typed: no other
  // street is meant.
  std::set<uint32_t> settled_;
  // Items that are no reason to end the search: they have the flat, but not the house.
  std::set<uint32_t> flats_elsewhere_;
  // Items that are a premise of somebody else, with the terms that have not led there.
  std::map<uint32_t, std::vector<BKSTermMatch>> others_;
  Found found_ = Found::kNothing;
  bool has_all_names_ = false;
  bool has_known_ = false;        // earlier runs have found something
  bool only_with_house_ = false;  // other streets are more like the typed one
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
  // One slip is likelier than another type of street.
  const bool may_slip_once = max_differences == task_.request.differences + 1;
  if (may_slip_once) terms.front().flags |= dictionary::kRelaxAfterReserve;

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
