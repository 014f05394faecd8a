// What stands behind one search. For the framework's own files only.
#pragma once

#include <concepts>
#include <memory>
#include <string>
#include <vector>

#include "engine/format/formatter.h"
#include "engine/framework/base/catalogue.h"
#include "engine/framework/framework.h"
#include "engine/framework/input/initial_lists.h"
#include "engine/framework/local_servers.h"
#include "engine/framework/picklist/list_context.h"
#include "engine/settings/records/brenvik_record.h"
#include "engine/settings/records/habits.h"
#include "engine/settings/records/picklist_record.h"
#include "engine/transport/housekeeping/housekeeping_client.h"
#include "kernel/error.h"
#include "kernel/text/characters.h"

struct UFLayoutEntry {
  std::string name = {};
  std::unique_ptr<FMTLayoutSpec> layout = {};
  // Why the lines of [KXDefault] cannot be used, where the layout is the standard one in its place.
  std::string objection = {};
  std::unique_ptr<FMTLayoutSpec> sagora_layout = {};  // none: the section has no lines for Sagora
  UFLayoutOptions options = {};
  std::string customer_information = {};
};

// Formatting never changes it: the edits that it names are made on a copy.
struct UFAddress {
  LL2Data data = {};
  std::optional<LL2DataRef> reference = {};  // of a final address: by it the extra data are found
  std::string extra_text = {};  // typed for the entry; goes before that of a format request
  std::string range_text = {};  // the member that was chosen on the way
  std::optional<uint32_t> engine_entry = {};  // the engine formats this entry of its own
};

namespace framework {

// One data map, ready to be searched. Members go in reverse order, so layouts before the formatter.
struct Selection {
  UFCountry country;
  std::string code;  // the first three letters of the map's name
  std::shared_ptr<const DDFInstance> settings;
  std::shared_ptr<const settings::PickListRecord> picklist;
  std::shared_ptr<const DDFBrenvikRecord> filters;  // rewrite what people shorten
  std::shared_ptr<const settings::Habits> habits;
  std::shared_ptr<FMTInstance> formatter;

  std::unique_ptr<FMTLayoutSpec> partial_layout, picklist_layout;
  // Few searches need these, so each is null until LoadOwnLayout is called for it.
  std::unique_ptr<FMTLayoutSpec> extra_layout, addenza_layout, sagora_layout;
  std::vector<UFLayoutEntry> layouts;  // the standard one first
  size_t active_layout = 0;

  std::vector<std::string> ppsPOBoxes;  // normalised for matching
  bool bExpandRanges = false;
  bool bDataIncomplete = false;
  bool premise_under_unexpandable_range = false;
  bool has_additional_sets = false;

  const DDFCommonRecord& Common() const { return FMTGetCommonSettings(*formatter); }
  const DDFElementTable& Elements() const { return FMTGetElementTable(*formatter); }
  const UFLayoutEntry& ActiveLayout() const { return layouts[active_layout]; }
  bool IsHierarchical() const { return picklist->config == picklist->kHierarchical; }
};

// The last request that moved the search.
enum class Move { kNone, kSearch, kTemplateSearch, kRefine, kStepIn, kStepOut };

// What ends with a search, besides its lists and step levels.
struct SearchState {
  std::string sSearch = {};      // of the search or of its last refinement
  std::string search_text = {};  // of the search, whole
  uint32_t dwSearchFlags = 0;
  uint32_t dwNumSearchTerms = 0;
  bool bHandling = false;  // the current list is the framework's own, not the engine's
  bool bCancelled = false;
  bool bTooManyMatches = false;
  KXStatus timed_out = 0;  // the engine's code, if it has run out of time
  bool bShowAll = false;
  bool neighbours_unknown = false;
  bool auto_select = true;  // a hint to take the first entry may be given
  Move last_move = Move::kNone;
  std::vector<DDFElementCode> ptMatchedByEngine = {};
  std::string stepped_in_text = {};  // typedown: of the place that was stepped into
  InitialLists initial = {};
  std::string prompt = {};           // made for the current step; empty: not yet
  std::string prompt_override = {};  // the verification engine's

  // Where a step into the PO Box types, which the engine makes, left the framework's lists.
  UFPicklist* left_for_po_boxes = nullptr;

  bool Has(uint32_t flag) const { return (dwSearchFlags & flag) != 0; }
};

// What the requests for prompts keep between calls. Other data or another engine end it.
struct PromptState {
  const settings::PromptSet* tSearchPrompt = nullptr;  // selected last; null: none
  uint32_t count = 0;
  uint32_t line = 0;
  std::shared_ptr<UFPromptView> view = {};
};

struct FreeLocale {
  void operator()(KXLocale* locale) const { KXLocaleFree(locale); }
};

}  // namespace framework

// Members go in reverse order: the engine first, then what was lent to it, the connection last.
struct UFInstance {
  framework::Connection connection;
  housekeeping::OwnedClient housekeeping;
  KXIni server_configuration;

  // As given at creation.
  const UFCatalogue* catalogue = nullptr;
  uint32_t dwStartupFlags = 0;
  UFProgressCallback progress;  // never empty
  uint32_t progress_interval = 0;
  KXIni settings;  // a view: read through a copy
  std::string section;
  std::optional<KXIni> layout_configuration, server_override;
  std::string sUnmatchedTextFormat;

  // From the caller's settings.
  std::string sLanguage;
  std::unique_ptr<KXLocale, framework::FreeLocale> locale;
  uint32_t show_all_threshold = 0;
  bool bMultiElementLabels = false;
  bool restrict_initial_picklist = false;
  char cForceAccept = 0;
  std::string sNoMatchesMessage;

  std::string psCustomerInfo;  // empty: that of the layouts
  uint32_t reply_status = 0;
  UFEngineOptions options;

  std::unique_ptr<framework::Selection> data;  // null until data are selected
  framework::PromptState prompts;

  UFPicklist tBase;
  UFPicklist* crude = &tBase;    // the first list that the framework holds of this search
  UFPicklist* current = &tBase;  // the one that the caller sees
  UFStepStack steps;
  framework::SearchState search;
  UFAddress final_address, example;

  uint32_t dwCurrentEngineID = framework::kNoEngine;
  std::unique_ptr<UFEngineClient> engine;  // there is none without data
};

// A request that the engine answers for the caller: kNoSearch without an engine, kOutOfSequence
// when the engine does not know it.
template <typename Request>
[[nodiscard]] KXStatus UFEngineDispatch(UFInstance& instance, Request&& request) {
  if (instance.engine == nullptr) return KXReportError(framework::kNoSearch);
  const KXStatus status = instance.engine->Dispatch(request);
  return status == framework::kNotSupported ? KXReportError(framework::kOutOfSequence) : status;
}

namespace framework {

// What a request needs of its instance.
enum class Needs { kInstance, kData, kEngine };
[[nodiscard]] KXStatus Check(const UFInstance* instance, Needs needs);

// The body of every UFDispatch: `work` gets the instance, once that has what it needs.
template <typename Work>
[[nodiscard]] KXStatus WithInstance(UFInstance* instance, Needs needs, Work&& work) {
  RETURN_IF_ERROR(Check(instance, needs));
  return kernel::AtDoor([&]() -> KXStatus { return work(*instance); });
}

// The same for a function that is the answer to the request.
template <typename Request, typename Answer>
requires std::invocable<Answer, UFInstance&, Request&>
[[nodiscard]] KXStatus WithInstance(Request& request, Needs needs, Answer answer) {
  return WithInstance(request.instance, needs,
                      [&](UFInstance& instance) { return answer(instance, request); });
}

// Cut to the length that the texts of lists and entries have.
inline std::string EntryText(std::string_view text) {
  return std::string(text.substr(0, kLongestEntryText));
}

inline bool IsTypedown(const UFInstance& instance) {
  return instance.dwCurrentEngineID == kTypedownEngine;
}

// Whether the current list is the crude one or a refinement of it.
inline bool AtCrudeList(const UFInstance& instance) {
  return &CrudestList(*instance.current) == instance.crude;
}

inline const std::string& CustomerInformation(const UFInstance& instance) {
  const std::string& own = instance.psCustomerInfo;
  return own.empty() ? instance.data->ActiveLayout().customer_information : own;
}

// Ends the search and lets the engine go.
void ReleaseEngine(UFInstance& instance);

// For operations on the current list.
ListContext ListContextOf(const UFInstance& instance);

}  // namespace framework
