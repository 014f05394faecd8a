/*
 * Turns the calls of the UPI library into methods that return values and throw on failure. Open
 * gets a handle, the other calls pass it on, and Close gives it back. Lists are read by asking for
 * a count and then for the items by index. The library keeps the current search and the address
 * formatted last, so several calls depend on the one made before them. A few methods hand back a
 * status or leave a failure out, where the caller can go on without the answer.
 */
#include "apps/zelfind/engine/univ_uf.h"

#include <algorithm>
#include <utility>

#include "api/workers.h"
#include "apps/zelfind/texts.h"
#include "gui/framework/base/exception.h"
#include "kernel/error.h"
#include "kernel/program/start.h"
#include "kernel/text/text.h"

// The handle has to be given back before the library itself is shut down.
CUnivUF::~CUnivUF() {
  Close();
  UPIShutdown();
}

void CUnivUF::Open(uint32_t flags, const std::string& file, const std::string& section) {
  // A second Open keeps the handle and just ends the search; its flags, file and section are then
  // not used.
  if (IsOpen()) return EndSearch();

  // An empty file or section stands for the kernel's own. The path is kept in a variable because
  // the error text names it too.
  const std::string path = file.empty() ? KXKernelIniFile() : file;
  int32_t handle = 0;
  ThrowIfError(UPIOpen(flags, path, section.empty() ? KXKernelSection() : section, &handle),
               text::kUfOpen, path);
  // Stored only after UPIOpen has succeeded, so a failed open leaves `handle_` as it was.
  handle_ = handle;
  // This thread is there to wait, whatever the settings say.
  for (const int option :
       {KX_OPTION_ASYNC_SEARCH, KX_OPTION_ASYNC_STEP_IN, KX_OPTION_ASYNC_REFINE}) {
    (void)UPISetEngineOption(handle, option, 0);
  }
}

void CUnivUF::Close() {
  // The exchange puts 0 in place before the library is called, so a second Close, such as the
  // destructor's after an explicit one, finds nothing to do. The status is dropped, as the handle
  // is given up either way.
  if (const int32_t handle = handle_.exchange(0)) (void)UPIClose(handle);
}

KXIni CUnivUF::GetLegacyHandles() {
  api::InternalHandles handles;
  // The text is copied only if the handles could be read. When either step fails the caller gets
  // an empty KXIni, not an exception.
  const bool is_copied = UPIGetInternalHandles(handle_, &handles) == 0 &&
                         KXIniCopyText(handles.server_configuration) == 0;
  return is_copied ? handles.server_configuration : KXIni();
}

std::vector<std::string> CUnivUF::GetCountries() {
  int32_t count = 0;
  ThrowIfError(UPIGetDataCount(handle_, &count), text::kUfCountries);
  std::vector<std::string> lines;
  for (int32_t i = 0; i < count; ++i) {
    std::string id, name, country;
    ThrowIfError(UPIGetData(handle_, i, &id, &name, &country), text::kUfCountries);
    // The order of the fields is that of CUnivState::data_sets, and the sort below relies on the
    // name being field 1.
    lines.push_back(id + "," + name + "," + country);
  }
  // Sorted by name without regard to case; data sets with equal names stay in the library's order.
  std::ranges::stable_sort(lines, [](const std::string& a, const std::string& b) {
    return kernel::CompareNoCase(CTokeniser(a).Field(1), CTokeniser(b).Field(1)) < 0;
  });
  return lines;
}

std::string CUnivUF::GetActiveCountry() {
  std::string id;
  ThrowIfError(UPIGetActiveData(handle_, &id), text::kUfCountry);
  return id;
}

// The id may be empty: CUnivCore::Reset passes one after KX_ERR_DATA_UNAVAILABLE, before it reads
// the databases again.
void CUnivUF::SetActiveCountry(const std::string& id) {
  ThrowIfError(UPISetActiveData(handle_, id), text::kUfSetCountry, id);
}

KXStatus CUnivUF::GetEngines(std::vector<XEngineInfo>& engines) {
  // Typedown is listed without asking, so the list is never empty. The others follow in this fixed
  // order if the library reports them as available. An error is returned, not thrown, and
  // `engines` then holds those found up to that point.
  engines = {{"Typedown", KX_ENGINE_TYPEDOWN}};
  for (const XEngineInfo& engine : {XEngineInfo{"Singleline", KX_ENGINE_SINGLE_LINE},
                                    XEngineInfo{"Keyfinder", KX_ENGINE_KEY_FINDER},
                                    XEngineInfo{"Verification", KX_ENGINE_VERIFICATION}}) {
    int32_t available = 0;
    RETURN_IF_ERROR(UPIGetEngineStatus(handle_, engine.number, &available));
    if (available == 1) engines.push_back(engine);
  }
  return 0;
}

bool CUnivUF::HasEngine(int engine) {
  int32_t available = 0;
  // A failed query counts as an engine that is not there.
  return UPIGetEngineStatus(handle_, engine, &available) == 0 && available == 1;
}

int CUnivUF::GetEngine() {
  int32_t engine = 0;
  ThrowIfError(UPIGetEngine(handle_, &engine), "Failed to get Engine ID");
  return engine;
}

void CUnivUF::SetEngine(int engine) {
  // When the engine is refused, the failure is reported and typedown is set in its place; an
  // exception follows only if that fails too, and it names the engine first asked for. A normal
  // return therefore does not prove that `engine` is active: GetEngine tells which one is.
  if (const KXStatus status = UPISetEngine(handle_, engine); status < 0) {
    KXReportError(status, "Unable to set engine, default to typedown");
    ThrowIfError(UPISetEngine(handle_, KX_ENGINE_TYPEDOWN), text::kUfSetEngine, engine);
  }
}

int CUnivUF::GetEngineOption(int option) {
  int32_t value = 0;
  ThrowIfError(UPIGetEngineOption(handle_, option, &value), text::kUfOption);
  return value;
}

void CUnivUF::SetEngineOption(int option, int value) {
  ThrowIfError(UPISetEngineOption(handle_, option, value), text::kUfSetOption, option, value);
}

std::vector<XPromptLine> CUnivUF::GetPrompt() {
  int32_t count = 0;
  ThrowIfError(UPIGetPromptStatus(handle_, KX_PROMPT_LINE_COUNT, &count), text::kUfPrompt);
  std::vector<XPromptLine> lines;
  for (int32_t i = 0; i < count; ++i) {
    // The library writes straight into the new element. The reference holds for this round only,
    // since the next emplace_back may move the elements.
    XPromptLine& line = lines.emplace_back();
    ThrowIfError(UPIGetPrompt(handle_, i, &line.prompt, &line.length, &line.example),
                 text::kUfPrompt);
  }
  return lines;
}

void CUnivUF::Search(const std::string& typed) {
  ThrowIfError(UPISearch(handle_, typed), text::kUfSearch, typed);
}

void CUnivUF::CancelSearch() {
  // The handle is read once, so the value tested is the value passed. Without an open handle
  // nothing happens, and the status is dropped.
  if (const int32_t handle = handle_) (void)UPICancelSearch(handle, KX_CANCEL_AND_RETURN);
}

void CUnivUF::EndSearch() { ThrowIfError(UPIEndSearch(handle_), text::kUfEndSearch); }

void CUnivUF::StepIn(int index) { ThrowIfError(UPIStepIn(handle_, index), text::kUfStepIn, index); }

void CUnivUF::StepOut() { ThrowIfError(UPIStepOut(handle_), text::kUfStepOut); }

CUnivUF::SearchStatus CUnivUF::GetSearchStatus() {
  SearchStatus status;
  // The library writes signed flags, while the engine side tests them as unsigned bits; hence the
  // variable in between and the cast.
  int32_t flags = 0;
  ThrowIfError(UPIGetSearchStatus(handle_, &status.count, &status.potential, &flags),
               text::kUfResultCount);
  status.flags = static_cast<uint32_t>(flags);
  return status;
}

int CUnivUF::GetVerificationLevel() {
  int32_t level = 0;
  ThrowIfError(UPIGetSearchStatusDetail(handle_, KX_STATUS_VERIFY_LEVEL, &level, nullptr),
               text::kUfVerificationLevel);
  return level;
}

CSearchResult CUnivUF::GetResult(int index) {
  CSearchResult entry;
  int32_t flags = 0;
  ThrowIfError(UPIGetResult(handle_, index, &entry.text, &entry.score, &flags), text::kUfResult,
               index);
  // Narrowing a list down adds to its scores, which are shown as percentages.
  entry.score = std::min(entry.score, 100);
  // The library does not give the index back. It is kept because CUnivCore::PopLevel takes the
  // selection from it when a level is left.
  entry.index = index;
  entry.flags = static_cast<uint32_t>(flags);
  return entry;
}

std::string CUnivUF::GetPartialAddress(int index) {
  std::string address;
  // `index` may also be kCurrentLevel, as CUnivCore::OneLineAddress lets it through. Just the text
  // is wanted, so no place for a number is given.
  ThrowIfError(UPIGetResultDetail(handle_, index, KX_DETAIL_PARTIAL_ADDRESS, nullptr, &address),
               text::kUfFormat, "Partialaddress");
  return address;
}

std::vector<XRawElement> CUnivUF::GetRawElements(int index) {
  int32_t count = 0;
  // This call has to come first: it alone names the entry, while UPIGetRawElement below takes
  // nothing but the number of the element.
  ThrowIfError(UPIGetRawElementCount(handle_, index, &count), text::kUfRawElementCount);
  std::vector<XRawElement> elements;
  for (int32_t i = 0; i < count; ++i) {
    XRawElement& element = elements.emplace_back();
    ThrowIfError(UPIGetRawElement(handle_, i, &element.tag, &element.text), text::kUfRawElement, i);
  }
  return elements;
}

std::vector<XLayoutDescription> CUnivUF::GetLayouts() {
  int32_t count = 0;
  (void)UPIGetLayoutCount(handle_, &count);
  std::vector<XLayoutDescription> layouts;
  for (int32_t i = 0; i < count; ++i) {
    XLayoutDescription layout;
    // A failure ends the list instead of being thrown, and the layouts read before it are
    // returned. The layout is filled outside the vector, so one that was read in part does not get
    // in.
    if (UPIGetLayout(handle_, i, &layout.name, &layout.comment) != 0) break;
    layouts.push_back(std::move(layout));
  }
  return layouts;
}

XLayoutInfo CUnivUF::GetLayoutInfo() {
  // Each property is asked for by its type and comes back as a number; `name` is given for those
  // that are texts. A single failure throws, so no layout is returned half read.
  const auto read = [this](api::LayoutInfo type, std::string* name = nullptr) {
    int32_t number = 0;
    ThrowIfError(UPIGetLayoutInfo(handle_, type, &number, name), text::kUfLayout);
    return number;
  };
  XLayoutInfo layout;
  read(api::kLayoutName, &layout.name);
  read(api::kLayoutObjection, &layout.objection);
  layout.element_separator = static_cast<char>(read(api::kLayoutSeparator));
  layout.line_terminator = static_cast<char>(read(api::kLayoutTerminator));
  layout.padding = static_cast<char>(read(api::kLayoutPadding));
  layout.allows_editing = read(api::kLayoutEditable) != 0;
  layout.allows_partial_address = read(api::kLayoutAllowsPartialAddress) != 0;
  layout.paste_query = read(api::kLayoutPasteQuery) != 0;
  layout.direct_search = read(api::kLayoutDirectSearch) != 0;
  layout.direct_accept = read(api::kLayoutDirectAccept) != 0;
  layout.initial_engine = read(api::kLayoutInitialEngine);
  // The library has no separator of values to tell, so the usual one stays.
  for (int line = 0, count = read(api::kLayoutLineCount); line < count; ++line) {
    layout.lines.push_back(GetLineInfo(line));
  }
  return layout;
}

// Reads one line of the active layout in the way GetLayoutInfo reads the whole: numbers are
// returned, texts go through `words`, and a failure throws.
XLineInfo CUnivUF::GetLineInfo(int line) {
  const auto read = [&](api::LayoutLineInfo type, std::string* words = nullptr) {
    int32_t number = 0;
    ThrowIfError(UPIGetLayoutLineInfo(handle_, line, type, &number, words), text::kUfLayout);
    return number;
  };
  XLineInfo info;
  read(api::kLineLabel, &info.caption);
  read(api::kLineItemList, &info.options);
  info.fixed = read(api::kLineHasFixedItem) != 0;
  info.read_only = read(api::kLineInvalidatedByEdit) != 0;
  info.width = static_cast<uint16_t>(read(api::kLineWidth));
  info.kind = static_cast<uint16_t>(read(api::kLineKind));
  return info;
}

KXStatus CUnivUF::TryLayout(const std::string& name, std::string* objection) {
  const KXStatus status = UPITryLayout(handle_, name, objection);
  // A bad layout is an expected answer, so it is returned as the engine side's own code, while
  // other failures throw. The caller thus sees either 0 or kInvalidLayoutName. SetActiveLayout
  // below follows the same rule.
  if (status == KX_ERR_BAD_LAYOUT) return kInvalidLayoutName;
  ThrowIfError(status, text::kUfSetLayout, name);
  return 0;
}

KXStatus CUnivUF::SetActiveLayout(const std::string& name) {
  const KXStatus status = UPISetActiveLayout(handle_, name);
  if (status == KX_ERR_BAD_LAYOUT) return kInvalidLayoutName;
  ThrowIfError(status, text::kUfSetLayout, name);
  return 0;
}

// Reads the lines of the address that was formatted last, as no entry is named here; it must
// follow UPIFormatResult or UPIFormatExample, with the count they gave. The status is returned so
// that each caller can throw it with its own text. After a failure `lines` ends with an element
// that was not read in full.
KXStatus CUnivUF::ReadFormattedLines(int count, std::vector<XFinalAddressLine>& lines) {
  for (int i = 0; i < count; ++i) {
    XFinalAddressLine& line = lines.emplace_back();
    int32_t contents = 0;
    RETURN_IF_ERROR(UPIGetFormattedLine(handle_, i, &line.text, nullptr, &contents));
    line.flags = static_cast<uint32_t>(contents);
  }
  return 0;
}

std::vector<XFinalAddressLine> CUnivUF::FormatResult(int index, const std::string& insert,
                                                     uint32_t& flags) {
  int32_t count = 0, information = 0;
  std::vector<XFinalAddressLine> lines;
  ThrowIfError(UPIFormatResult(handle_, index, insert, &count, &information), text::kUfFormat,
               insert);
  ThrowIfError(ReadFormattedLines(count, lines), text::kUfFormat, insert);
  // Set only once the lines have been read, so after an exception the caller's flags are
  // unchanged.
  flags = static_cast<uint32_t>(information);
  return lines;
}

// Takes no entry either: CUnivCore::FormatFinalAddress calls it right after FormatResult, for the
// same address.
std::vector<XFullAddenzaLine> CUnivUF::GetFullAddenzaLines() {
  int32_t count = 0;
  ThrowIfError(UPIGetAddenzaLineCount(handle_, &count), text::kUfAddenzaLines);
  std::vector<XFullAddenzaLine> lines;
  for (int32_t i = 0; i < count; ++i) {
    XFullAddenzaLine& full = lines.emplace_back();
    // The library wants room for 32 bits, but the field has 16, so the number goes through a
    // variable.
    int32_t line = 0;
    ThrowIfError(UPIGetAddenzaLine(handle_, i, &full.text, &line), text::kUfAddenzaLines);
    full.line = static_cast<uint16_t>(line);
  }
  return lines;
}

int CUnivUF::GetExampleCount() {
  int32_t count = 0;
  ThrowIfError(UPIGetExampleCount(handle_, &count), text::kUfExampleCount);
  return count;
}

std::vector<XFinalAddressLine> CUnivUF::FormatExample(int index, std::string& comment) {
  int32_t count = 0;
  std::vector<XFinalAddressLine> lines;
  // Formats the example and fills in its comment and line count at once; the flags of the whole
  // address are not asked for. This replaces what ReadFormattedLines reads, so the two calls
  // belong together.
  ThrowIfError(UPIFormatExample(handle_, index, &comment, &count, nullptr), text::kUfExample,
               index);
  ThrowIfError(ReadFormattedLines(count, lines), text::kUfExample, index);
  return lines;
}
