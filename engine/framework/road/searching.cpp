// Beginning and ending a search, and who gets a refinement: the engine or the framework.
#include <algorithm>

#include "engine/framework/base/elided_words.h"
#include "engine/framework/base/prompt_set.h"
#include "engine/framework/moniker/state.h"
#include "engine/framework/road/road.h"
#include "engine/indexes/house_numbers/house_numbers.h"
#include "engine/indexes/numbered_roads.h"

namespace framework {
namespace {

constexpr char kShowAllMark = '*';

// Lets engine and framework list all matches for a scope.
class RaisedThreshold {
 public:
  explicit RaisedThreshold(UFInstance& instance) : instance_(instance) {
    UFEngineGetThreshold get;
    usual_ = instance.engine->Dispatch(get) == 0 ? get.threshold : instance.options.dwThreshold;
    Set(instance.show_all_threshold);
  }
  ~RaisedThreshold() { Set(usual_); }
  RaisedThreshold(const RaisedThreshold&) = delete;
  RaisedThreshold& operator=(const RaisedThreshold&) = delete;

 private:
  void Set(uint32_t threshold) {
    UFEngineSetThreshold set{threshold};
    (void)instance_.engine->Dispatch(set);  // most engines have none
    instance_.options.dwThreshold = threshold;
  }

  UFInstance& instance_;
  uint32_t usual_;
};

void RecordSearchText(UFInstance& instance, std::string_view text) {
  InitialList* list = instance.search.initial.AtLevel(instance.steps.top());
  if (list != nullptr && !instance.search.bHandling) list->RecordSearch(text);
}

void BeginSearch(UFInstance& instance, Move move, uint32_t flags) {
  // A list that is read before the first search holds "No matches".
  const bool has_list = !instance.tBase.entries.empty();
  if (instance.search.last_move != Move::kNone || has_list) EndSearch(instance);
  instance.search.last_move = move;
  instance.search.dwSearchFlags = flags;
}

UFEngineSearch EngineSearchOf(const UFInstance& instance, const UFSearch& request) {
  return {.flags = request.flags,
          .text = request.text,
          .time_limit = request.time_limit,
          .most_matches = request.most_matches,
          .layout = instance.data->ActiveLayout().layout.get(),
          .layout_name = instance.data->ActiveLayout().name,
          .constraint = request.constraint};
}

KXStatus NoteEarlyEnd(SearchState& search, KXStatus status) {
  if (status == kEngineCancelled || status == kSearchCancelled) search.bCancelled = true;
  if (status == kEngineFoundTooMany || status == kCancelledTooMany) search.bTooManyMatches = true;
  if (status == kSingleLineTimedOut || status == kVerificationTimedOut) search.timed_out = status;
  return status;
}

KXStatus NewSearch(UFInstance& instance, const UFSearch& request) {
  BeginSearch(instance, Move::kSearch, request.flags);
  RecordSearchText(instance, request.text);
  if (!instance.search.Has(search_flag::kFromMoniker)) return SearchByEngine(instance, request);

  instance.search.sSearch = EntryText(request.display_text);
  instance.search.bHandling = true;
  return MonikerApply(instance, request.text);
}

KXStatus TemplateSearch(UFInstance& instance, const UFTemplateSearch& request) {
  BeginSearch(instance, Move::kTemplateSearch, request.search.flags);
  RecordSearchText(instance, "Template search");
  instance.search.sSearch = EntryText(request.search.text);
  instance.search.search_text = request.search.text;
  if (request.view != nullptr) {
    instance.search.dwNumSearchTerms = static_cast<uint32_t>(request.view->fields.size());
  }
  UFEngineTemplateSearch search{EngineSearchOf(instance, request.search), request.view};
  return NoteEarlyEnd(instance.search, UFEngineDispatch(instance, search));
}

KXStatus RefineByEitherSide(UFInstance& instance, const std::string& text) {
  if (!instance.search.bHandling) {
    const KXStatus status = UFEngineDispatch(instance, UFEngineRefine{.text = text});
    if (status != kFrameworkHandles) return status;
    instance.search.bHandling = true;
  }
  return ufout_UFRefine(instance, text);
}

}  // namespace

KXStatus SearchByEngine(UFInstance& instance, const UFSearch& request) {
  SearchState& search = instance.search;
  const auto commas = static_cast<uint32_t>(std::ranges::count(request.text, ','));
  search.bHandling = false;
  search.dwSearchFlags = request.flags;
  search.dwNumSearchTerms = request.text.empty() ? 0 : commas + 1;
  search.sSearch = EntryText(request.text);
  search.search_text = request.text;
  std::string text = indexes::WithRoadNumbersApart(*instance.data->habits, request.text);
  house_numbers::PartNumbers(*instance.data->habits, text);
  UFEngineSearch engine_search = EngineSearchOf(instance, request);
  engine_search.text = text;
  return NoteEarlyEnd(search, UFEngineDispatch(instance, engine_search));
}

KXStatus Refine(UFInstance& instance, std::string_view text) {
  SearchState& search = instance.search;
  const settings::Habits& habits = *instance.data->habits;
  std::string work = kernel::Fold(0, static_cast<uint16_t>(instance.data->Common().language), text);
  work = house_numbers::WithPlainPostcode(habits, work);
  work = WithArticlesJoined(habits, indexes::WithRoadNumbersApart(habits, work));
  house_numbers::PartNumbers(habits, work);
  search.last_move = Move::kRefine;
  search.neighbours_unknown = false;
  if (InitialList* list = search.initial.AtLevel(instance.steps.top())) list->Reset();
  RecordSearchText(instance, text);
  search.sSearch = EntryText(text.substr(0, text.find(kShowAllMark)));
  if (UFStepLevel* level = UFStepLevelCurrent(instance.steps)) level->text = EntryText(work);

  const bool shows_all = search.bShowAll || work.find(kShowAllMark) != std::string::npos;
  std::ranges::replace(work, kShowAllMark, ' ');
  std::optional<RaisedThreshold> raised;
  if (shows_all) raised.emplace(instance);
  const KXStatus status = RefineByEitherSide(instance, work);

  if (status == kTypedownCancelled) search.bCancelled = true;
  if (search.bHandling) instance.current->bShowAll = shows_all;
  search.bShowAll = shows_all;
  return status;
}

void ReleaseLists(UFInstance& instance) {
  instance.current = instance.crude = &instance.tBase;
  instance.search.left_for_po_boxes = nullptr;
  instance.tBase.Release();
  instance.tBase.sSearch.clear();
  instance.tBase.dwStepFromOffset = 0;
}

void ReturnToEngine(UFInstance& instance) {
  instance.current = instance.crude;
  instance.crude->Release();
  instance.search.bHandling = false;
}

void EndSearch(UFInstance& instance) {
  if (instance.engine == nullptr) return;
  UFEngineEndSearch end;
  (void)instance.engine->Dispatch(end);  // the search is over whatever the engine says
  UFStepLevelClear(instance.steps);
  ReleaseLists(instance);
  instance.search = {};
  instance.final_address.engine_entry.reset();
}

}  // namespace framework

KXStatus UFDispatch(const UFSearch& request) {
  return WithInstance(request, framework::Needs::kEngine, framework::NewSearch);
}

KXStatus UFDispatch(const UFTemplateSearch& request) {
  return WithInstance(
      request.search.instance, framework::Needs::kEngine,
      [&](UFInstance& instance) { return framework::TemplateSearch(instance, request); });
}

KXStatus UFDispatch(const UFRefine& request) {
  return WithInstance(request.instance, framework::Needs::kEngine, [&](UFInstance& instance) {
    return framework::Refine(instance, request.text);
  });
}

KXStatus UFDispatch(const UFEndSearch& request) {
  return WithInstance(request.instance, framework::Needs::kInstance, [](UFInstance& instance) {
    framework::EndSearch(instance);
    return 0;
  });
}
