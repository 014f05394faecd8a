// What a borrower does with a connection: prompts, searches, entries and addresses.
#include <algorithm>

#include "api/pool/uf_instance.h"
#include "api/pool/uf_status.h"
#include "engine/datafiles/tree/file_image.h"
#include "engine/indexes/typedown/typedown_index.h"
#include "engine/settings/records/picklist_record.h"
#include "engine/transport/transport.h"

namespace {

constexpr size_t kMonikerRoom = 1024;

// A verification that ran out of time says so only among the flags of its match.
bool SaysTimedOut(const UFMatchInformation& item) {
  constexpr uint32_t kMatchFlagsType = 2, kTimedOutBit = 0x200000;
  const uint32_t* flags = std::get_if<uint32_t>(&item.value);
  return item.type == kMatchFlagsType && flags != nullptr && (*flags & kTimedOutBit) != 0;
}

void LogSearchText(const std::string& heading, std::string_view text) {
  constexpr size_t kLongestLine = 127;
  KXLogMessage(kernel::Printable(heading + std::string(text)).substr(0, kLongestLine).c_str());
}

}  // namespace

KXStatus CUfInstance::GetPrompt(XPrompt* prompt) {
  *prompt = {};
  UFPrompt asked{Framework()};
  RETURN_IF_ERROR(Call(asked));
  if (asked.lines.empty()) return 0;
  prompt->text = std::move(asked.lines.front().text);
  prompt->length = asked.lines.front().length;
  return 0;
}

KXStatus CUfInstance::GetPromptLinesFor(uint16_t selector, std::vector<XPrompt>* lines) {
  constexpr uint16_t kOneLine = 0, kEnginesOwn = 1;
  KXAllocating what("Allocate prompt line");
  lines->clear();
  const bool is_single_line = Engine() == KX_ENGINE_SINGLE_LINE;
  const bool takes_sets =
      is_single_line || Engine() == KX_ENGINE_BATCH || Engine() == KX_ENGINE_CLASSIFIER;
  if (!takes_sets || selector == kOneLine || (selector == kEnginesOwn && is_single_line)) {
    return GetPrompt(&lines->emplace_back());
  }
  if (selector == kEnginesOwn) return 0;

  UFPromptSetLines set{Framework(), selector};
  RETURN_IF_ERROR(Call(set));
  for (const settings::PromptLine& line : *set.lines) {
    lines->push_back({line.description, line.example, line.length});
  }
  return 0;
}

KXStatus CUfInstance::GetPromptSetCount(int32_t* count) {
  constexpr int32_t kBuiltIn = 2;  // the engine's own and the single line
  *count = Engine() == KX_ENGINE_TYPEDOWN ? kBuiltIn : 1;
  if (Engine() != KX_ENGINE_SINGLE_LINE) return 0;
  UFHandles handles{};
  RETURN_IF_ERROR(GetInternalHandles(&handles));
  *count = kBuiltIn + static_cast<int32_t>(handles.picklist_settings->promptSets.size());
  return 0;
}

KXStatus CUfInstance::Search(std::string_view text, const XSearchParameters& parameters) {
  constexpr const char* kFailure = "UPI: Unable to perform search";
  UFPrepareInput input{Framework(), text, delimiter_, parameters.prompt_selector};
  RETURN_IF_ERROR(Call(input, kFailure));
  if (AppTraceLevel() > 0) {
    LogSearchText(kernel::Format("Searching input PROMPTSET(%d) : ", input.selector), text);
    LogSearchText(kernel::Format("Pre-processed search DELIM(%c) : ", delimiter_), input.prepared);
  }

  const KXStatus code = UFDispatch(UFSearch{.instance = Framework(),
                                            .flags = parameters.flags | input.flags,
                                            .text = input.prepared,
                                            .constraint = parameters.constraint,
                                            .time_limit = parameters.timeout,
                                            .most_matches = parameters.most_matches});
  record->BookDataError(code);
  // The server is soon asked again, which clears the error if its data are well.
  if (IsDataFileError(code)) Server()->Update([](auto& state) { state.data_in_error = true; });
  return NoteCallResult(code, kFailure);
}

KXStatus CUfInstance::RestoreState(std::string_view moniker, std::string_view refinement,
                                   const XSearchParameters& parameters) {
  keeps_state_ = true;
  const KXStatus status =
      Call(UFSearch{.instance = Framework(),
                    .flags = parameters.flags | framework::search_flag::kFromMoniker,
                    .text = moniker,
                    .display_text = refinement,
                    .time_limit = parameters.timeout,
                    .most_matches = parameters.most_matches},
           "UPI: Unable to set state from an SPM");
  // What the servers say of an engine's own part of the text, which only they can read.
  constexpr KXStatus kMisread[] = {datafiles::kNoSuchPosition, typedown::kNoSuchResult,
                                   transport::kMalformedMessage};
  const bool is_misread = std::ranges::count(kMisread, status) != 0;
  return is_misread ? KXReportError(KX_ERR_BAD_MONIKER) : status;
}

KXStatus CUfInstance::Refine(std::string_view text) {
  return Call(UFRefine{Framework(), text}, "UPI: Unable to perform refine");
}

KXStatus CUfInstance::StepIn(int32_t entry) {
  return Call(UFStepIn{Framework(), entry}, "UPI: Unable to step into result");
}

KXStatus CUfInstance::StepOut() {
  return Call(UFStepOut{Framework()}, "UPI: Unable to step out of result");
}

KXStatus CUfInstance::EndSearch() {
  const KXStatus status = Call(UFEndSearch{Framework()}, "UPI: Unable to end the search");
  status_flags_ = 0;
  // The next borrower must not find a search that has been left half done.
  if (status != 0) valid = false;
  return status;
}

KXStatus CUfInstance::GetResultCount(bool with_moniker, XResultCount* count) {
  UFGetResultCount asked{Framework(), with_moniker ? kMonikerRoom : 0};
  RETURN_IF_ERROR(Call(asked, "UPI: Unable to get result count"));
  api::MapStatus(asked.status, &status_flags_);
  *count = {asked.held, asked.total, asked.hints, std::move(asked.moniker)};
  return 0;
}

KXStatus CUfInstance::GetResult(int32_t entry, XResult* result) {
  UFGetItem item{Framework(), entry};
  RETURN_IF_ERROR(Call(item, "UPI: Unable to obtain search result"));
  keeps_state_ = true;
  result->text = std::move(item.text);
  result->flags = api::ResultFlags(item.flags);
  result->value = item.value;
  result->score = item.score;
  result->information.assign(item.match_information.begin(), item.match_information.end());
  result->unmatched.assign(item.unused_input.begin(), item.unused_input.end());
  if (std::ranges::any_of(result->information, SaysTimedOut)) status_flags_ |= KX_STATE_TIMED_OUT;
  return 0;
}

KXStatus CUfInstance::GetPartialAddress(int32_t entry, std::string* text) {
  UFResultText asked{Framework(), entry};
  RETURN_IF_ERROR(Call(asked, "UPI: Unable to obtain search result"));
  *text = std::move(asked.text);
  return 0;
}

KXStatus CUfInstance::GetMoniker(int32_t entry, std::string* moniker) {
  UFEntryMoniker asked{Framework(), entry, kMonikerRoom};
  RETURN_IF_ERROR(Call(asked, "UPI: Unable to obtain search result"));
  *moniker = std::move(asked.moniker);
  return 0;
}

KXStatus CUfInstance::SelectEntry(Entry entry, const char* failure, const UFAddress** address) {
  *address = nullptr;
  if (!entry) return 0;
  UFFinalAddress chosen{Framework(), *entry};
  const KXStatus code = UFDispatch(chosen);
  const bool never_stepped =
      *entry == framework::kSteppedFrom && code == framework::kItemOutOfRange;
  if (never_stepped || code == framework::kOutOfSequence) return 0;  // the engine has no address
  RETURN_IF_ERROR(NoteCallResult(code, failure));
  *address = chosen.address;
  return 0;
}

KXStatus CUfInstance::FormatAddress(const UFAddress* address, std::string_view extra_text,
                                    const char* failure, XAddress* formatted) {
  constexpr uint32_t kCallersFlags = 0x7F7;
  UFFormatAddress format{.instance = Framework(), .address = address, .extra_text = extra_text};
  RETURN_IF_ERROR(Call(format, failure));
  for (KXFAddr::Line& line : format.lines) line.flags = api::LineFlags(line.flags);
  *formatted = {std::move(format.lines), std::move(format.addenza_lines),
                format.flags & kCallersFlags};
  return 0;
}

KXStatus CUfInstance::FormatResult(Entry entry, std::string_view extra_text, XAddress* address) {
  constexpr const char* kFailure = "UPI: Unable to format address";
  const UFAddress* chosen = nullptr;
  RETURN_IF_ERROR(SelectEntry(entry, kFailure, &chosen));
  return FormatAddress(chosen, extra_text, kFailure, address);
}

KXStatus CUfInstance::GetExampleCount(uint32_t* count) {
  UFExampleCount asked{Framework()};
  RETURN_IF_ERROR(Call(asked, "UPI: Unable to get example count"));
  *count = asked.count;
  return 0;
}

KXStatus CUfInstance::FormatExample(uint32_t index, std::string* comment, XAddress* address) {
  constexpr const char* kFailure = "UPI: Unable to format example";
  UFExample example{Framework(), index};
  RETURN_IF_ERROR(Call(example, kFailure));
  *comment = std::move(example.comment);
  RETURN_IF_ERROR(FormatAddress(example.address, {}, kFailure, address));
  address->flags &= KX_FORMAT_OVERFLOW | KX_FORMAT_TRUNCATED;
  return 0;
}

KXStatus CUfInstance::GetRawElements(Entry entry, bool with_addenza,
                                     std::vector<XRawElement>* elements, uint32_t* information) {
  UFRawElements asked{.instance = Framework(), .with_addenza = with_addenza};
  RETURN_IF_ERROR(SelectEntry(entry, nullptr, &asked.address));
  RETURN_IF_ERROR(Call(asked));
  *elements = std::move(asked.elements);
  *information = asked.flags;
  return 0;
}
