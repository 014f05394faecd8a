// The door of the search framework. One UFInstance stands behind each search: a connection, a data
// map with its layouts, an engine, and the pick lists that lead from a typed text to an address.
//
//   UFCreateInstance create{.catalogue = &catalogue::Everything(), .server = "KXLOCAL:"};
//   UFSelectCountry{instance, "GBR"}, UFSetEngine{instance, kSingleLineEngine}
//   UFSearch{instance, 0, "high street"}
//   UFGetResultCount, UFGetItem ...      after every search, refinement and step
//   UFStepIn{instance, 0}, UFRefine{instance, "12"}
//   UFFinalAddress{instance, 0}, UFFormatAddress{instance, address}, UFEndSearch
//
// Statuses of level 1 ("No matches", "Continue typing") are answers, not errors; their names stand
// in base/messages.h. Views and pointers hold until the instance's next request that changes what
// they show. One thread at a time uses an instance.
#pragma once

#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "engine/format/formatted_address.h"
#include "engine/framework/base/engine_options.h"
#include "engine/framework/base/entry_details.h"
#include "engine/framework/base/flags.h"
#include "engine/framework/base/messages.h"
#include "kernel/date.h"
#include "kernel/ini/ini.h"

class COMConnection;
class HKCClient;
struct DDFInstance;
struct FMTInstance;
struct FMTLayoutSpec;
struct HKCDataDetails;
struct HKDataMap_t;
struct UFAddress;  // an address that can be formatted; only the framework looks inside
struct UFCatalogue;
struct UFInstance;  // instance.h, for this module only
struct UFPromptView;
namespace settings {
struct PickListRecord;
struct PromptLine;
}  // namespace settings

namespace framework {

struct CloseInstance {
  void operator()(UFInstance* instance) const;
};
using OwnedInstance = std::unique_ptr<UFInstance, CloseInstance>;

// As an entry: the one that was stepped into last.
inline constexpr int32_t kSteppedFrom = -1;

}  // namespace framework

// --- The instance

// Starts the kernel and connects. An address that names KXLOCAL starts the catalogue's servers in
// this process; they run until the last instance of the process is let go.
struct UFCreateInstance {
  const UFCatalogue* catalogue = nullptr;  // outlives the instance
  std::string server = "KXLOCAL:";
  uint32_t startup_flags = 0;
  UFProgressCallback progress = {};
  uint32_t progress_interval = 0;  // milliseconds
  KXIni settings = {};
  std::string section = {};
  std::optional<KXIni> layouts = {};          // none: those of the server's configuration
  std::optional<KXIni> server_override = {};  // its DataMappings replace the server's
  std::string unmatched_text_format = {};

  framework::OwnedInstance instance = {};
};
[[nodiscard]] KXStatus UFDispatch(UFCreateInstance& request);

// The last three are null until data are selected.
struct UFHandles {
  UFInstance* instance;

  COMConnection* connection = nullptr;
  KXIni server_configuration = {};
  HKCClient* housekeeping = nullptr;
  std::shared_ptr<const DDFInstance> data_settings = {};
  FMTInstance* formatter = nullptr;
  const settings::PickListRecord* picklist_settings = nullptr;
};
[[nodiscard]] KXStatus UFDispatch(UFHandles& request);

// The text for a layout's customer element. An empty one brings back the layout's own.
struct UFSetCustomerInfo {
  UFInstance* instance;
  std::string_view text;
};
[[nodiscard]] KXStatus UFDispatch(const UFSetCustomerInfo& request);

// Whether the server was reset when it last sent an address. Setting only ever raises the mark.
struct UFReplyStatus {
  UFInstance* instance;

  uint32_t mark = 0;
};
[[nodiscard]] KXStatus UFDispatch(UFReplyStatus& request);
struct UFSetReplyStatus {
  UFInstance* instance;
  uint32_t value;
};
[[nodiscard]] KXStatus UFDispatch(const UFSetReplyStatus& request);

// --- Data

struct UFListDataSets {
  UFInstance* instance;

  std::shared_ptr<const HKCDataDetails> details = {};
};
[[nodiscard]] KXStatus UFDispatch(UFListDataSets& request);

// A data map, by its base data set.
struct UFCountry {
  std::string code = {};  // the name of the map, "GBN"
  std::string name = {};  // of the base data set, "GBR"
  std::string description = {}, copyright = {}, directory = {}, date_text = {};
  KXDate date = {};
  std::shared_ptr<const HKDataMap_t> data_map = {};
};

// Ends the search, lets the engine go and loads the layouts. A failure changes nothing.
struct UFSelectCountry {
  UFInstance* instance;
  std::string_view map;
  bool describe_only = false;

  UFCountry country = {};
};
[[nodiscard]] KXStatus UFDispatch(UFSelectCountry& request);

// Empty while nothing is selected.
struct UFCurrentCountry {
  UFInstance* instance;

  UFCountry country = {};
};
[[nodiscard]] KXStatus UFDispatch(UFCurrentCountry& request);

// --- Engines

// Those that can search the selected data, by ascending number.
struct UFListEngines {
  struct Engine {
    uint32_t number = 0;
    std::string name;
  };
  UFInstance* instance;

  std::vector<Engine> engines = {};
};
[[nodiscard]] KXStatus UFDispatch(UFListEngines& request);

// Ends the search. kEngineNotUsable, which changes nothing, for one that is not listed.
struct UFSetEngine {
  UFInstance* instance;
  uint32_t number;
  uint32_t engine_word = 0;  // handed to the engine
};
[[nodiscard]] KXStatus UFDispatch(const UFSetEngine& request);

struct UFGetOptions {
  UFInstance* instance;

  UFEngineOptions options = {};
};
[[nodiscard]] KXStatus UFDispatch(UFGetOptions& request);

// Without an engine the options are only kept. A new engine starts with its own: set them again.
struct UFSetOptions {
  UFInstance* instance;
  UFEngineOptions options;  // in, and out as the engine left them
};
[[nodiscard]] KXStatus UFDispatch(UFSetOptions& request);

struct UFOptionList {
  UFInstance* instance;

  std::vector<UFOptionDescriptor> descriptors = {};
};
[[nodiscard]] KXStatus UFDispatch(UFOptionList& request);

struct UFSetOption {
  UFInstance* instance;
  uint32_t kind;
  uint32_t value;
};
[[nodiscard]] KXStatus UFDispatch(const UFSetOption& request);

// --- Layouts

// The first is the data set's standard layout.
struct UFListLayouts {
  struct Layout {
    std::string name, comment;
  };
  UFInstance* instance;

  std::vector<Layout> layouts = {};
};
[[nodiscard]] KXStatus UFDispatch(UFListLayouts& request);

// What a layout's section says to the programs that paste its addresses.
struct UFLayoutOptions {
  bool editable = true;
  bool AllowPartialAddress = true;
  bool InvalidateAncillary = false;
  bool PasteQuery = false, DirectSearch = false, DirectAccept = false;
  char PaddingCharacter = 0;
  uint16_t InitialEngine = framework::kNoEngine;
};
struct UFActiveLayout {
  struct Line {
    std::string description, item_list;
    bool fixed = false;       // some item stands on no other line
    bool invalidate = false;  // its extra data are void once the address is edited
    uint16_t width = 0;
    uint16_t kind = 0;  // FMTLayoutLine::Kind
  };
  UFInstance* instance;

  uint32_t index = 0;
  std::string name = {}, comment = {};
  std::string objection = {};  // to the configuration's default layout: these are others' lines
  char separator = 0, terminator = 0;
  UFLayoutOptions options = {};
  std::vector<Line> lines = {};
};
[[nodiscard]] KXStatus UFDispatch(UFActiveLayout& request);

// An empty name is the default layout. A layout's own name may hold wildcards, which the name asked
// for must fit; with `exact` an equal name counts too.
struct UFSetLayout {
  UFInstance* instance;
  std::string_view name = {};
  bool exact = false;
  std::optional<uint32_t> index = {};  // in place of the name

  // What is wrong with the layout of that name, when these data have one and it cannot be used.
  std::string objection = {};
};
[[nodiscard]] KXStatus UFDispatch(UFSetLayout& request);

// --- Prompts and input

struct UFPrompt {
  struct Line {
    std::string text;
    uint32_t length = 0;  // of the longest input
  };
  UFInstance* instance;

  std::vector<Line> lines = {};
};
[[nodiscard]] KXStatus UFDispatch(UFPrompt& request);

// Selectors: 0 none, 1 the engine's set, 2 to 6 those of the data set.
struct UFPromptSetLines {
  UFInstance* instance;
  uint16_t selector;

  const std::vector<settings::PromptLine>* lines = nullptr;  // never null after success
};
[[nodiscard]] KXStatus UFDispatch(UFPromptSetLines& request);

// For engines that ask field by field: the view that takes the values, and which prompt it is for.
struct UFGetPromptView {
  UFInstance* instance;
  uint32_t word = 0;  // the caller's own: another one asks for a new view

  UFPromptView* view = nullptr;
};
[[nodiscard]] KXStatus UFDispatch(UFGetPromptView& request);
struct UFPromptLine {
  UFInstance* instance;
  uint32_t line;
};
[[nodiscard]] KXStatus UFDispatch(const UFPromptLine& request);

// Makes one search text of the lines that were typed for a prompt set.
struct UFPrepareInput {
  UFInstance* instance;
  std::string_view text;
  char separator = '|';
  uint16_t selector = 0;

  std::string prepared = {};
  uint32_t flags = 0;  // to be added to those of the search
};
[[nodiscard]] KXStatus UFDispatch(UFPrepareInput& request);

// --- Searching

// Ends the search before it. With search_flag::kFromMoniker the text is a moniker.
struct UFSearch {
  UFInstance* instance;
  uint32_t flags = 0;
  std::string_view text = {};
  std::string_view display_text = {};  // counts as typed when the text is a moniker
  std::string_view constraint = {};
  uint32_t time_limit = 0;    // milliseconds; 0: none
  uint32_t most_matches = 0;  // 0: any number
};
[[nodiscard]] KXStatus UFDispatch(const UFSearch& request);

struct UFTemplateSearch {
  UFSearch search;
  const UFPromptView* view = nullptr;
};
[[nodiscard]] KXStatus UFDispatch(const UFTemplateSearch& request);

// The whole text that stands in the input now. A "*" in it asks for all matches.
struct UFRefine {
  UFInstance* instance;
  std::string_view text;
};
[[nodiscard]] KXStatus UFDispatch(const UFRefine& request);

struct UFStepIn {
  UFInstance* instance;
  int32_t entry;
  // For a "show all" entry, when not 0: search below the entries of its list. With 2, a search that
  // brings nothing has the status kNeighboursUnknown.
  uint32_t under_step = 0;
};
[[nodiscard]] KXStatus UFDispatch(const UFStepIn& request);

struct UFStepOut {
  UFInstance* instance;
};
[[nodiscard]] KXStatus UFDispatch(const UFStepOut& request);

struct UFEndSearch {
  UFInstance* instance;
};
[[nodiscard]] KXStatus UFDispatch(const UFEndSearch& request);

// --- The pick list

// Completes the list, so it comes before the entries are read.
struct UFGetResultCount {
  UFInstance* instance;
  size_t moniker_room = 0;  // with the NUL; 0: no moniker is wanted

  uint32_t held = 0, total = 0;
  bool growing = false;
  KXStatus status = 0;
  uint32_t hints = 0;  // framework::hint
  std::string moniker = {};
};
[[nodiscard]] KXStatus UFDispatch(UFGetResultCount& request);

struct UFGetItem {
  UFInstance* instance;
  int32_t entry;

  uint32_t flags = 0;  // framework::entry
  std::string text = {};
  uint16_t score = 0;
  uint32_t value = 0;
  std::span<const UFMatchInformation> match_information = {};
  std::span<const UFUnusedInput> unused_input = {};
};
[[nodiscard]] KXStatus UFDispatch(UFGetItem& request);

// Empty for an entry that has none.
struct UFEntryMoniker {
  UFInstance* instance;
  int32_t entry;
  size_t room;  // with the NUL

  std::string moniker = {};
};
[[nodiscard]] KXStatus UFDispatch(UFEntryMoniker& request);

// As much of the address as is known at an entry, or at kSteppedFrom, in one line.
struct UFResultText {
  UFInstance* instance;
  int32_t entry;

  std::string text = {};
};
[[nodiscard]] KXStatus UFDispatch(UFResultText& request);

struct UFKeyPosition {
  UFInstance* instance;
  int32_t entry;  // or kSteppedFrom

  uint32_t position = 0;  // 0: none
};
[[nodiscard]] KXStatus UFDispatch(UFKeyPosition& request);

// --- Addresses

struct UFFinalAddress {
  UFInstance* instance;
  int32_t entry;      // or kSteppedFrom
  bool final = true;  // false: only what the list knows of it, without asking the server

  const UFAddress* address = nullptr;  // none for an entry that is no address
};
[[nodiscard]] KXStatus UFDispatch(UFFinalAddress& request);

struct UFExampleCount {
  UFInstance* instance;

  uint32_t count = 0;
};
[[nodiscard]] KXStatus UFDispatch(UFExampleCount& request);

struct UFExample {
  UFInstance* instance;
  uint32_t index;

  std::string comment = {};
  const UFAddress* address = nullptr;
};
[[nodiscard]] KXStatus UFDispatch(UFExample& request);

// Without an address the layout's lines are empty.
struct UFFormatAddress {
  enum class Selector : uint32_t {
    kActiveLayout = 0,
    kPartialLayout = 1,
    kWithoutNumbers = 2,  // the active layout, saying nothing for a range without a chosen member
  };
  // Bits of `flags`, besides those of the extra data.
  static constexpr uint32_t kOverflow = 1, kTruncated = 2;

  UFInstance* instance;
  const UFAddress* address = nullptr;
  Selector selector = Selector::kActiveLayout;
  std::string_view extra_text = {};  // typed, and to be kept in the address
  bool one_line_only = false;        // of the partial layout

  std::vector<KXFAddr::Line> lines = {};
  std::vector<KXFAddr::AddenzaLine> addenza_lines = {};
  uint32_t flags = 0;
};
[[nodiscard]] KXStatus UFDispatch(UFFormatAddress& request);

// Every element that the data set knows; without an address they have no values.
struct UFRawElements {
  static constexpr uint16_t kUnmatched = 0xFFFF;

  struct Element {
    std::string name = {}, code = {}, value = {};
    std::string suffix = {};             // the other names behind the official one
    uint16_t match_number = kUnmatched;  // which alternative name was typed; 0: the official one
  };
  UFInstance* instance;
  const UFAddress* address = nullptr;
  bool with_addenza = false;  // then retained texts and the extra data items follow

  std::vector<Element> elements = {};
  uint32_t flags = 0;  // of the extra data
};
[[nodiscard]] KXStatus UFDispatch(UFRawElements& request);
