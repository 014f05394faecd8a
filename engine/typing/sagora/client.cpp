/*
 * Answers typed address searches by letting the classifier cut the text and the Tarquesh engine
 * look up the cuts. CreateClient checks the kernel and the data set and opens an ITMInstance,
 * which binds the classifier before it creates its engine. A search frees the earlier results,
 * classifies the text, turns the usable cuts into lists of terms, adds other writings and
 * constraints, and gives the lists to the engine. A client that only classifies stops after the
 * first step and shows the likeliest cut as its one result. The results stay readable until the
 * next search or its end.
 */
#include "engine/typing/sagora/client.h"

#include <algorithm>

#include "engine/format/layouts/layout.h"
#include "engine/framework/base/flags.h"
#include "engine/framework/base/messages.h"
#include "engine/framework/base/texts.h"
#include "engine/indexes/house_numbers/house_numbers.h"
#include "engine/indexes/house_numbers/ordinals.h"
#include "engine/indexes/name_endings.h"
#include "engine/settings/records/common_record.h"
#include "engine/settings/settings.h"
#include "engine/transport/housekeeping/data_sets.h"
#include "engine/transport/housekeeping/valid_combinations.h"
#include "engine/typing/sagora/term_tables.h"
#include "kernel/error.h"
#include "kernel/logs/log.h"
#include "kernel/program/chains.h"
#include "kernel/program/start.h"
#include "kernel/program/system_info.h"
#include "kernel/program/translation.h"
#include "kernel/text/scanning.h"
#include "kernel/text/text.h"

namespace sagora {
namespace {

constexpr int32_t kUsualLimit = 10, kUsualTimeLimit = 1000;
// Bounds for a limit that comes through UFEngineSetOptions; one read from the settings is only
// kept from being negative.
constexpr uint32_t kLeastLimit = 5, kMostLimit = 750;
// In bytes, for a premise name that is the whole cut: "Rose" is searched, "Elm" is not.
constexpr size_t kShortestLoneName = 4;

// The same in all languages.
constexpr kernel::MessageText kClientTexts[] = {
    {kKernelNotStarted, "Critical Error - please contact Support (Kernel has not been started)"},
    {kNoClassifier, "Unable to start the classification engine"},
    {kEngineNotStarted, "Unable to start sagora search engine"},
    {kWrongDataSet, "You cannot use the sagora search engine with this data set."},
    {-8954, "Too many matches"},
    {-8955, "The Search has timed out"},
    {kInvalidConstraint, "There is a problem with your Sagora Engine Configuration"},
};

const KXModuleTexts kClientMessages(kernel::EnglishText<kClientTexts>);

void RegisterClient() { KXRegisterLibrary("KXITMLD", "6.80", ":1 :1.28-"); }

// A street alone, or a postcode alone, would fit too much.
bool ITMIsSearchable(const Classification& alternative) {
  using namespace classifier;
  // A lone premise name is judged by its length and a lone postcode is refused, while either may
  // count beside other elements.
  const bool is_alone = alternative.elements.size() == 1;
  bool has_street = false;
  for (const Element& element : alternative.elements) {
    const uint32_t type = element.type;
    if (type == kPremiseName && is_alone) {
      return std::string_view(element.text).size() >= kShortestLoneName;
    }
    // A street is enough when the cut as a whole is more than a street, as in "12 high st". If the
    // principal type is kStreet, only a town or postcode, or a name or state in front of the
    // street, makes it searchable.
    if (type == kStreet && alternative.principal_type != kStreet) return true;
    if (type == kTown || (type == kPostcode && !is_alone)) return true;
    if (!has_street && (type == kPremiseName || type == kState)) return true;
    // Set after the tests, so it speaks of the elements before the current one: a state in front
    // of the street counts, one behind it does not.
    has_street |= type == kStreet;
  }
  return false;
}

// The direction behind a street may still be typed, or stand in front in the data, where "main st
// n" is N Main St; and "fifth ave" and "w 42 st" are 5th Ave and W 42nd St. Adds the last cut
// in these ways.
void AddOtherWritings(const house_numbers::Habits& habits, std::vector<TQETermList>& lists) {
  // A copy, because emplace_back below may move the lists, and street has to go on pointing to a
  // valid term.
  const TQETermList typed = lists.back();
  const auto street = std::ranges::find_if(typed, [](const TQETerm& term) {
    return !term.classifications.empty() &&
           term.classifications.front().object == datafiles::kStreet;
  });
  // Without a street there is nothing to write otherwise, and the cut stays as the only list.
  if (street == typed.end()) return;
  // Appends the typed cut once more with another text for its street; the other terms stay. An
  // empty text means that this way of writing does not apply, and adds nothing.
  const auto add = [&](const std::string& text, uint16_t flags) {
    if (text.empty()) return;
    TQETerm& term = lists.emplace_back(typed)[static_cast<size_t>(street - typed.begin())];
    term.text = text;
    term.flags |= flags;
  };
  // The last word can be a half-typed direction only if another word stands before it, the street
  // ends the cut and the habits do not put the type first. Otherwise begun stays empty.
  const size_t last = kernel::WordStart(street->text, street->text.size());
  const bool may_go_on = last > 0 && street + 1 == typed.end() && !habits.type_leads;
  std::string whole = street->text;
  const std::string begun = may_go_on ? whole.substr(last) : std::string();
  // If "nor" is taken as the beginning of "North", "main st nor" becomes "main st North". A word
  // that is a direction already is left as typed, but the cut is still added with the flag
  // kComplete.
  if (const auto direction = house_numbers::DirectionBegunBy(habits, begun); !direction.empty()) {
    if (house_numbers::DirectionOf(habits, begun).empty())
      whole.replace(last, whole.npos, direction);
    add(whole, tarquesh::kComplete);
  }
  // These start from whole, so a direction completed above is in them too.
  add(indexes::WithEndingInFull(habits, whole), 0);
  add(house_numbers::WithDirectionMoved(habits, whole), 0);
  add(house_numbers::WithOtherNumber(habits, whole, /*is_name=*/true), 0);
  if (habits.has_directions) add(house_numbers::WithOrdinalEnding(whole), 0);
}

// "USA,L11,NY,CA": only addresses whose element has one of the values.
struct Constraint {
  DDFElementCode element;
  // Views into the text given to ReadConstraint, which must outlive them; the text of the search
  // request does.
  std::vector<std::string_view> values;
  bool applies = false;  // it may be one for another data set
};

// Gives back the error it reports, so that a reader can return it directly.
// ITMCheckStateConstraint uses it for the report alone.
KXStatus Complain(const char* what, std::string_view text) {
  return KXReportError(kInvalidConstraint, what + std::string(text));
}

// An empty text is no constraint and succeeds with applies still false. For the data set "usa",
// "USA,L11,NY,CA" gives the values NY and CA; for AUS it succeeds without values. The form is
// checked before the data set is compared, so a malformed text is an error for any data set.
KXStatus ReadConstraint(std::string_view text, std::string_view data_set, Constraint* constraint) {
  if (text.empty()) return 0;
  const auto items = kernel::Split(text, ',');
  if (items.empty() || items[0].empty()) {
    return Complain("No DataMap supplied as a constraint: ", text);
  }
  if (items.size() < 2 || items[1].empty()) {
    return Complain("No Element supplied as a constraint: ", text);
  }
  DDFParseElement(items[1], constraint->element);
  // DDFParseElement gives no status here; kAnyElement is the mark of a code that it could not
  // read.
  if (constraint->element.object == kAnyElement) {
    return Complain("Invalid constraint element supplied: ", text);
  }
  constraint->applies = kernel::EqualNoCase(items[0], data_set);
  // Values start at the third item, and empty ones are skipped: "USA,L11,,CA" has the value CA
  // alone.
  for (size_t i = 2; i < items.size() && constraint->applies; ++i) {
    if (!items[i].empty()) constraint->values.push_back(items[i]);
  }
  return 0;
}

// Each cut is searched once for each value, which becomes its first term.
void ITMApplyConstraints(const Constraint& constraint, std::vector<TQETermList>& lists) {
  KXAllocating what("Unable to process Constraints");
  std::vector<TQETermList> constrained;
  for (const TQETermList& terms : lists) {
    for (const std::string_view value : constraint.values) {
      TQETermList& copy = constrained.emplace_back(terms);
      copy.insert(copy.begin(),
                  {.text = std::string(value), .classifications = {constraint.element}});
    }
  }
  lists = std::move(constrained);
}

// One client for both kinds of use, told apart by only_classifies_. results_ does not own what it
// shows, so it must be emptied before the engine frees its results.
class ITMInstance final : public UFEngineClient {
 public:
  explicit ITMInstance(bool only_classifies) : only_classifies_(only_classifies) {}

  // Must succeed before any request is dispatched, as the searches use engine_ without a test. The
  // name and settings of the data set are stored first because the binding and the fetch of the
  // habits work with them.
  KXStatus ITMOpen(const UFEngineCreate& request) {
    data_set_ = request.data_map->base->name;
    data_settings_ = request.data_settings;
    // Text that is no number gives language 0.
    const auto language = static_cast<uint16_t>(std::atoi(request.language.c_str()));
    prompt_ = framework::kEnterSearch.In(language);
    ITMLoadSettings(request.settings, request.section.c_str());
    RETURN_IF_ERROR(ITMBindClassifier(data_set_, data_settings_.get()));

    RETURN_IF_ERROR(settings::Fetch({data_settings_.get()}, habits_));
    TQECreateRequest create{request.data_map.get(), habits_};
    // Whatever error the engine gives, the caller sees kEngineNotStarted.
    if (TQEDispatch(create) != 0) {
      return KXReportError(kEngineNotStarted, "ITM: Failed to start up Tarquesh engine");
    }
    engine_ = std::move(create.instance);
    return 0;
  }

 private:
  using UFEngineClient::Dispatch;

  void ITMLoadSettings(KXIni settings, const char* section) {
    auto read = [&](const char* key, int32_t usual) {
      // A negative setting becomes 0; without the max the cast would turn -1 into 4294967295.
      return static_cast<uint32_t>(std::max(0, KXIniGetLong(settings, section, key, usual)));
    };
    limit_ = read("SagoraSearchMaxPicklist", kUsualLimit);
    time_limit_ = read("SagoraEngineTimeout", kUsualTimeLimit);
  }

  KXStatus Dispatch(UFEnginePrompt& request) override {
    request.lines = {prompt_};
    return 0;
  }

  KXStatus Dispatch(UFEngineSearch& request) override {
    // Comes first, so that a search that fails or finds nothing does not leave the earlier results
    // on show.
    ITMFreeResults();
    std::vector<Classification> alternatives;
    RETURN_IF_ERROR(ITMClassifyInput(request.text, data_set_, &alternatives));
    if (alternatives.empty()) return 0;
    // The cuts come with the likeliest first, so front is the best one. A client that searches
    // uses all of them.
    return only_classifies_ ? ITMClassifyOnly(alternatives.front())
                            : ITMSearch(request, alternatives);
  }

  KXStatus Dispatch(UFEngineEndSearch&) override {
    ITMFreeResults();
    return 0;
  }

  KXStatus Dispatch(UFEngineResultCount& request) override {
    request.held = static_cast<uint32_t>(results_.size());
    request.found = total_;
    request.collect = true;
    // With a limit of 10, a total of 25 asks for more typing, and a total of 10 does not unless
    // the engine says that there may be more. An empty result counts as unfinished too.
    request.more_at_server = results_.empty() || total_ > limit_ || may_be_more_;
    request.status = request.more_at_server ? framework::kTypeOrShowAll : 0;
    return request.status;
  }

  KXStatus Dispatch(UFEngineResult& request) override {
    using namespace framework::entry;
    // An index past the end succeeds and leaves the request as it was.
    if (request.index >= results_.size()) return 0;
    const TQEMatch& match = results_[request.index];
    unused_.clear();
    for (const std::string& text : match.unmatched) unused_.push_back({.text = text});
    // Points into the results and so is valid only until they are freed.
    request.data = &match.data;
    request.score = match.average_score;
    request.flags = kAddressLeaf | kBottom | (only_classifies_ ? 0 : kCantSelect) |
                    (match.variant_matches > 0 ? kAliasMatch : 0);
    request.value = match.extra_flags;
    request.unused_input = unused_;
    return 0;
  }

  KXStatus Dispatch(UFEngineSetOptions& request) override {
    // A threshold of 2 becomes 5 and one of 1000 becomes 750. The value is written back, so the
    // caller sees the limit in force.
    limit_ = std::clamp(request.options.dwThreshold, kLeastLimit, kMostLimit);
    request.options.dwThreshold = limit_;
    return 0;
  }

  void ITMFreeResults() {
    // The view is dropped before the engine frees the matches to which it may point.
    results_ = {};
    total_ = 0;
    may_be_more_ = false;
    TQEFreeResults(*engine_);
  }

  KXStatus ITMClassifyOnly(const Classification& alternative) {
    constexpr uint16_t kCertain = 100;
    KXAllocating what("Match results structure not allocated");
    std::optional<LL2Data> elements = ITMBuildElements(data_set_, alternative);
    // Without elements to show, the classification succeeds with no result.
    if (!elements) return 0;
    // Kept in a member because results_ is only a view and must stay valid after the return.
    classified_.data = std::move(*elements);
    classified_.average_score = kCertain;
    results_ = {&classified_, 1};
    total_ = 1;
    return 0;
  }

  KXStatus ITMSearch(const UFEngineSearch& request, std::span<const Classification> alternatives) {
    std::vector<TQETermList> lists;
    for (const Classification& alternative : alternatives) {
      // Unsearchable cuts are left out one by one; a search needs only one that is usable.
      if (!ITMIsSearchable(alternative)) continue;
      lists.push_back(ITMBuildTerms(data_set_, alternative));
      // Works on the list just added, so the other writings of a cut follow it directly and come
      // before the next cut.
      AddOtherWritings(*habits_, lists);
    }
    Constraint constraint;
    // Read before the test for empty lists, so that a wrong constraint is reported even if nothing
    // can be searched.
    RETURN_IF_ERROR(ReadConstraint(request.constraint, data_set_, &constraint));
    if (lists.empty()) return 0;
    // Has to follow the other writings, which need the constraint as well.
    if (constraint.applies) ITMApplyConstraints(constraint, lists);

    // With a setting of 1000, a request for 400 searches for 400, and one for 5000 or 0 for 1000.
    // With a setting of 0 the request's own limit holds.
    const bool is_shorter = request.time_limit != 0 && request.time_limit < time_limit_;
    // The dictionary may do without any one term, so the engine must know the constraint too.
    TQESearchRequest search{
        .instance = engine_.get(),
        .match_limit = limit_,
        .time_limit = is_shorter || time_limit_ == 0 ? request.time_limit : time_limit_,
        .term_lists = lists,
        .mode = request.layout != nullptr ? request.layout->variation->value : 0,
        .constraint = constraint.applies ? request.constraint : std::string_view(),
        .line = request.text};
    const KXStatus status = TQEDispatch(search);
    if (status == tarquesh::kTimedOut && KXComponentLogLevel(kComponentSagora, kLogSearchTexts)) {
      KXComponentLog(kComponentSagora,
                     "Sagora search timed out:", kernel::Printable(request.text).c_str());
    }
    // Running out of time is not an error to the caller: the search succeeds, and the results
    // emptied at its start stay empty.
    if (status != 0) return status == tarquesh::kTimedOut ? 0 : status;
    results_ = search.results;
    total_ = search.total;
    may_be_more_ = search.may_be_more;
    // values is filled only when the constraint applies, and the check below reads its first
    // entry.
    if (results_.empty() && !constraint.values.empty()) ITMCheckStateConstraint(constraint);
    return 0;
  }

  // Leaves a hint in the error history of why nothing was found.
  void ITMCheckStateConstraint(const Constraint& constraint) const {
    // If the settings cannot be read there is simply no hint; the search itself has succeeded.
    DDFGetRecord<DDFCommonRecord> common{data_settings_.get()};
    if (DDFDispatch(common) != 0) return;
    const std::string_view value = constraint.values.front();
    auto is_meant = [&](const auto& state) { return kernel::EqualNoCase(state.code, value); };
    // Only a constraint on the place element itself, with both other numbers 0, is compared with
    // the states. Case does not matter, so "ny" matches NY, and of several values only the first
    // is looked at.
    const bool is_state = constraint.element == DDFElementCode{datafiles::kPlace, 0, 0};
    if (is_state && std::ranges::none_of(common.record->usStates, is_meant)) {
      Complain("Invalid state supplied as constraint: ", value);
    }
  }

  const bool only_classifies_;
  std::string data_set_;
  std::shared_ptr<const DDFInstance> data_settings_;
  std::shared_ptr<const settings::Habits> habits_;
  const char* prompt_ = nullptr;
  uint32_t limit_ = 0, time_limit_ = 0;
  tarquesh::OwnedInstance engine_;
  TQEMatch classified_;
  // Empty, a view of the engine's matches, or a view of classified_ with length 1.
  std::span<const TQEMatch> results_;  // the engine's, or the one above
  uint32_t total_ = 0;
  bool may_be_more_ = false;
  std::vector<UFUnusedInput> unused_;  // of the result that was asked for last
};

// Registers the client even if the kernel has not been started, and then refuses.
KXStatus CheckStarted() {
  RegisterClient();
  return KXStartCount() > 0 ? 0 : KXReportError(kKernelNotStarted, "ITM: Kernel not initialised");
}

KXStatus CreateClient(UFEngineCreate& request, bool only_classifies) {
  // Emptied first, so that after any failure the request holds no client.
  request.client.reset();
  RETURN_IF_ERROR(CheckStarted());
  // The null test also protects ITMOpen, which reads data_map without a test of its own.
  if (request.data_map == nullptr || !HKHAllowsSagora(*request.data_map)) {
    return KXReportError(kWrongDataSet, "ITM: Dataset not supported by Sagora Search engine");
  }
  return kernel::AtDoor([&]() -> KXStatus {
    KXAllocating what("ITM: Unable to allocate manager instance");
    auto client = std::make_unique<ITMInstance>(only_classifies);
    RETURN_IF_ERROR(client->ITMOpen(request));
    // Handed over only when it is fully open; a client whose ITMOpen failed is destroyed here.
    request.client = std::move(client);
    return 0;
  });
}

}  // namespace
}  // namespace sagora

KXStatus ITMDispatch(UFEngineInformation& request) {
  RETURN_IF_ERROR(sagora::CheckStarted());
  request.name = "Sagora";
  // A missing or unsuitable data set is an answer here, not an error as it is in CreateClient.
  request.usable = request.data_map != nullptr && HKHAllowsSagora(*request.data_map);
  return 0;
}

KXStatus ITMDispatch(UFEngineCreate& request) {
  return sagora::CreateClient(request, /*only_classifies=*/false);
}

// Searches of this client are not sent to the engine, but the engine must start all the same,
// because ITMOpen creates it for both kinds.
KXStatus ITMClassifyDispatch(UFEngineCreate& request) {
  return sagora::CreateClient(request, /*only_classifies=*/true);
}
