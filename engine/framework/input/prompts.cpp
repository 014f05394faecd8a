// The requests for prompts, and for the input that was typed for them.
#include "engine/framework/base/prompt_set.h"
#include "engine/framework/base/texts.h"
#include "engine/framework/input/line_writer.h"
#include "engine/framework/input/step_prompt.h"
#include "engine/framework/instance.h"
#include "kernel/lasting.h"
#include "kernel/program/start.h"
#include "kernel/text/text.h"

namespace framework {
namespace {

constexpr uint32_t kLongestRefinement = 160;
constexpr size_t kLongestPromptOverride = 100;
constexpr uint16_t kEngineSelector = 1, kFirstDataSelector = 2, kLastSelector = 6;
constexpr uint16_t kNumberAndStreetSelector = 5;
constexpr uint32_t kSearchingMode = 8;  // in the signature of a prompt view

// Whether the person has stepped into something, so that the prompt can name what is still open.
bool IsBelowAStep(const UFInstance& instance) {
  const InitialList::Entry* place = instance.search.initial.lists[0].SteppedInto();
  // Outside the crude list there has been a step. At the crude list it counts as one only if the
  // remembered entry of the first list has the hidden-stage flag.
  return !AtCrudeList(instance) || (place != nullptr && (place->flags & entry::kHiddenStage1) != 0);
}

std::string PromptOfStep(const UFInstance& instance) {
  const Selection& data = *instance.data;
  const UFMatch* from = instance.current->ptStepFrom;
  // An expanded range has a more exact prompt of its own. It can be empty, for a range that is
  // neither of premises nor of boxes, and then the general prompt for the step is used.
  if (data.bExpandRanges && from != nullptr && from->Is(entry::kRange)) {
    if (std::string prompt = RangeStepPrompt(data.code, *from); !prompt.empty()) return prompt;
  }
  return SpecifyStep(data.Elements(), data.code, data.IsHierarchical(), *instance.current).prompt;
}

// Passes the engine's status on as it is, because UFDispatch tests it for kFrameworkHandles. All
// lines share the one length that the engine gives.
KXStatus PromptOfEngine(UFInstance& instance, std::vector<UFPrompt::Line>& lines) {
  UFEnginePrompt asked;
  RETURN_IF_ERROR(UFEngineDispatch(instance, asked));
  for (std::string& line : asked.lines) lines.push_back({std::move(line), asked.longest_input});
  return 0;
}

// The order of the cases matters: a step counts before an override, and an override before the
// engine. The three engines named here are asked for their own prompt even while the framework
// handles the search; for the others the fixed text "Enter selection" does.
KXStatus PromptOfFramework(UFInstance& instance, std::vector<UFPrompt::Line>& lines) {
  SearchState& search = instance.search;
  const uint32_t engine = instance.dwCurrentEngineID;
  if (IsBelowAStep(instance)) {
    // Worked out only while search.prompt is empty. Code that changes the step has to empty it, or
    // the prompt for the place before would come back.
    if (search.prompt.empty()) search.prompt = PromptOfStep(instance);
  } else if (!search.prompt_override.empty()) {
    // What the engine asks for has been answered by the first step.
    search.prompt = search.prompt_override.substr(0, kLongestPromptOverride);
  } else if (engine == kTypedownEngine || engine == kVerificationEngine ||
             engine == kSagoraEngine) {
    return PromptOfEngine(instance, lines);
  } else {
    lines.push_back({TextOf(Text::kEnterSelection), kLongestRefinement});
    return 0;
  }
  lines.push_back({search.prompt, kLongestRefinement});
  return 0;
}

// Selector 0 gives the blank set, 1 the set of the current engine, and 2 to 6 the first five sets
// of the data. A set that the data doesn't have is no error and leaves the blank one; only a
// selector above 6 fails.
KXStatus SelectPromptSet(UFInstance& instance, uint16_t selector) {
  const settings::PickListRecord& sets = *instance.data->picklist;
  const settings::PromptSet*& selected = instance.prompts.tSearchPrompt;
  // Set before any check, so that the pointer leads to a valid blank set on each way out, the
  // failing one included.
  selected = &kernel::OfProcess<const settings::PromptSet>();
  if (selector > kLastSelector) return KXReportError(kInvalidPromptSet);
  if (selector == kEngineSelector && instance.dwCurrentEngineID < sets.enginePromptSets.size()) {
    selected = &sets.enginePromptSets[instance.dwCurrentEngineID];
  }
  // For selectors 0 and 1 this wraps round to a huge index, which the next test keeps from being
  // used.
  const size_t index = size_t{selector} - kFirstDataSelector;
  if (selector >= kFirstDataSelector && index < sets.promptSets.size())
    selected = &sets.promptSets[index];
  return 0;
}

// --- Prompt views

KXStatus CountPrompts(UFInstance& instance) {
  UFEnginePromptCount asked;
  RETURN_IF_ERROR(UFEngineDispatch(instance, asked));
  PromptState& prompts = instance.prompts;
  // A count of 0 means that the engine has to be asked again, and GetPromptView sets it to force
  // that. The old view and the current line go together, since a line number has no meaning for
  // another set of prompts.
  if (asked.changed || prompts.count == 0) {
    prompts.view.reset();
    prompts.line = 0;
    prompts.count = asked.count;
  }
  return 0;
}

uint32_t SignatureOf(const UFInstance& instance, uint32_t word) {
  // The mode is the step depth, plus 8 once the search has made a move. A top of -1 counts as 0,
  // so top 1 after a move gives 9.
  const uint32_t mode = (instance.search.last_move != Move::kNone ? kSearchingMode : 0) +
                        static_cast<uint32_t>(std::max(instance.steps.top(), 0));
  // The date is part of the signature, so that a view made for one issue of the data isn't used
  // for another.
  const KXDate& date = instance.data->country.date;
  return UFPromptSignature(instance.data->code, date.day, date.month, instance.dwCurrentEngineID,
                           word, mode);
}

// The framework asks for one text only.
KXStatus FillPromptView(UFInstance& instance, UFPromptView& view) {
  if (!instance.search.bHandling) {
    // The engine fills the view unless the framework is handling the search. Only
    // kFrameworkHandles goes on to the framework's own field; success and real errors both end
    // here.
    UFEngineFillPromptView fill{.view = &view, .line = instance.prompts.line};
    if (const KXStatus status = UFEngineDispatch(instance, fill); status != kFrameworkHandles)
      return status;
  }
  std::vector<UFPrompt::Line> lines;
  RETURN_IF_ERROR(PromptOfFramework(instance, lines));
  // Only the first line of the prompt fits into the single field, and no line at all gives a blank
  // prompt.
  RETURN_IF_ERROR(view.AddStoreField({.prompt = lines.empty() ? "" : lines[0].text,
                                      .tag = "Search0",
                                      .suggested_length = kLongestRefinement}));
  return view.AddViewField({.tag = "Search0"});
}

KXStatus GetPromptView(UFInstance& instance, UFGetPromptView& request) {
  PromptState& prompts = instance.prompts;
  const uint32_t signature = SignatureOf(instance, request.word);
  // Typedown counts its prompts at each request. Elsewhere a view serves until its signature
  // differs, that is until the data, the engine, the word or the mode has changed.
  if (IsTypedown(instance) || (prompts.view != nullptr && prompts.view->signature != signature)) {
    prompts.count = 0;
  }
  if (prompts.count == 0) RETURN_IF_ERROR(CountPrompts(instance));

  if (prompts.view == nullptr) {
    std::shared_ptr<UFPromptView> view = UFPromptViewCreate();
    RETURN_IF_ERROR(FillPromptView(instance, *view));
    view->signature = signature;
    // Stored only after it has been filled and signed. If filling fails, there is still no view
    // and the next request starts over.
    prompts.view = std::move(view);
  } else {
    // A view that is used again keeps its fields and groups but loses the values typed into it.
    prompts.view->ClearValues();
  }
  // The instance goes on owning the view. The caller's pointer lasts until CountPrompts drops it.
  request.view = prompts.view.get();
  return 0;
}

// --- Input

// The text box of a form breaks the lines itself, and people end them with commas as well.
std::string SeparateBrokenLines(std::string_view text, char separator) {
  std::string lines;
  while (!text.empty()) {
    const size_t end = std::min(text.find_first_of("\r\n"), text.size());
    std::string_view line = kernel::Trim(text.substr(0, end));
    while (line.ends_with(',')) line = kernel::Trim(line.substr(0, line.size() - 1));
    // A separator goes in only between two lines with text, so blank lines and the empty piece
    // inside "\r\n" vanish. "12 High St,\r\n\r\nAnytown\r\n" becomes "12 High St|Anytown".
    if (!lines.empty() && !line.empty()) lines += separator;
    lines += line;
    text.remove_prefix(std::min(end + 1, text.size()));
  }
  return lines;
}

KXStatus PrepareInput(UFInstance& instance, UFPrepareInput& request) {
  std::string_view text = request.text;
  std::string lines;
  if (request.separator != 0 && text.find_first_of("\r\n") != std::string_view::npos) {
    // The string must live as long as the view, because text points into it from here on.
    text = lines = SeparateBrokenLines(text, request.separator);
  }

  const Selection& data = *instance.data;
  // Engines that verify take whole addresses, so their lines are quoted and neither prompts nor US
  // rules are applied.
  if (Verifies(instance.dwCurrentEngineID)) {
    request.prepared = QuotedLines(text, request.separator);
    return 0;
  }
  if (instance.dwCurrentEngineID == kKeyFinderEngine && data.country.name == "USA") {
    UFEnginePrepareInput asked{.text = text, .base_is_usa = true};
    RETURN_IF_ERROR(UFEngineDispatch(instance, asked));
    // An engine that gives no answer leaves the input as it was typed.
    request.prepared = asked.answered ? std::string_view(asked.prepared) : text;
    return 0;
  }
  // A text of one line is passed on before a prompt set is chosen, so the set selected earlier
  // stays and the flags remain 0.
  if (request.separator == 0 || text.find(request.separator) == std::string_view::npos) {
    request.prepared = text;
    return 0;
  }

  // This also changes the set that the instance holds, not just the one used for this input.
  RETURN_IF_ERROR(SelectPromptSet(instance, request.selector));
  KXIni settings = instance.settings;
  const UsLineRules rules{
      .abbreviations = data.picklist->checkAbbreviations,
      .sub_premise_words = data.Common().subPremiseIds,
      .habits = data.habits.get(),
      .marks_categories = KXIniGetBool(settings, KXRunTimeSection(), "USAPreProUseFilt", false),
      .separates_premise = KXIniGetBool(settings, KXRunTimeSection(), "USAPreProPremSep", false)};
  SearchInput input =
      JoinTypedLines({.text = text,
                      .separator = request.separator,
                      .prompts = *instance.prompts.tSearchPrompt,
                      .us_rules = data.code == "USA" ? &rules : nullptr,
                      .joins_first_two = request.selector == kNumberAndStreetSelector});
  request.prepared = std::move(input.text);
  request.flags = input.flags;
  return 0;
}

}  // namespace
}  // namespace framework

KXStatus UFDispatch(UFPrompt& request) {
  using namespace framework;
  request.lines.clear();
  return WithInstance(request.instance, Needs::kEngine, [&](UFInstance& instance) {
    if (!instance.search.bHandling) {
      // kFrameworkHandles from the engine leads on to the framework's prompt, just as in
      // FillPromptView.
      const KXStatus status = PromptOfEngine(instance, request.lines);
      if (status != kFrameworkHandles) return status;
    }
    return PromptOfFramework(instance, request.lines);
  });
}

KXStatus UFDispatch(UFPromptSetLines& request) {
  using namespace framework;
  return WithInstance(request.instance, Needs::kData, [&](UFInstance& instance) {
    const KXStatus status = SelectPromptSet(instance, request.selector);
    // Set even when the selector is refused; the lines are then the blank set.
    request.lines = instance.prompts.tSearchPrompt;
    return status;
  });
}

KXStatus UFDispatch(UFGetPromptView& request) {
  using namespace framework;
  request.view = nullptr;
  return WithInstance(request, Needs::kEngine, GetPromptView);
}

KXStatus UFDispatch(const UFPromptLine& request) {
  using namespace framework;
  return WithInstance(request.instance, Needs::kInstance, [&](UFInstance& instance) {
    PromptState& prompts = instance.prompts;
    // Lines count from 0, so with two prompts 0 and 1 are accepted. A count of 0 refuses each
    // line.
    if (request.line >= prompts.count) return KXReportError(kOutOfSequence);
    prompts.line = request.line;
    if (prompts.view != nullptr) prompts.view->ClearValues();
    return 0;
  });
}

KXStatus UFDispatch(UFPrepareInput& request) {
  using namespace framework;
  // Cleared first, so that a request that is used twice doesn't show the earlier result after a
  // failure.
  request.prepared.clear();
  request.flags = 0;
  return WithInstance(request, Needs::kData, PrepareInput);
}
