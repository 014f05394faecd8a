// The library as the suite's own programs use it: what stands behind the exported functions, with
// strings in place of buffers, and a few operations that are not exported. UPIName does what
// zelcore.h says of KX_Name, with the same numbers and flags; only differences are noted here.
//
// Nothing is traced, no text is cut, and any number is safe: unknown engines, options and types do
// nothing and give 0. Every output may be null. After a failure numbers are 0 and texts empty.
#pragma once

#include <string>
#include <string_view>

#include "api/zelcore.h"
#include "kernel/ini/ini.h"
#include "kernel/types.h"

class COMConnection;
class HKCClient;

namespace api {

// Flags of UPIOpen.
// The named file only has layouts, DataMappings, CountryBase and SystemPrefix; all else is the
// running program's.
inline constexpr uint32_t kOpenWithProgramSettings = 2;
inline constexpr uint32_t kOpenLocalByDefault = 4;  // the default of UseLocalComms
// A faulty default layout is not left out. The standard one stands in for it, with an objection.
inline constexpr uint32_t kOpenWithFaultyDefault = 8;

// Engine options beyond the KX_OPTION_ values.
inline constexpr int32_t kOptionTypedownMode = 13;  // 0 all, 1 streets, 2 organisations, 3 PO boxes
inline constexpr int32_t kOptionEngineValue = 14;   // get only: typedown's bits of allowed modes
inline constexpr int32_t kOptionRetainUnmatchedExtra = 15;
inline constexpr int32_t kOptionForceAcceptOnStepIn = 16;

// Types of UPIGetLayoutInfo; all but the name and the objection are numbers.
enum LayoutInfo : int32_t {
  kLayoutName = 1,
  kLayoutSeparator = 2,   // the first character of ElementSeparator
  kLayoutTerminator = 3,  // the first character of LineTerminator
  kLayoutEditable = 4,
  kLayoutAllowsPartialAddress = 5,
  kLayoutPadding = 6,
  kLayoutLineCount = 7,
  kLayoutPasteQuery = 9,
  kLayoutDirectSearch = 10,
  kLayoutDirectAccept = 11,
  kLayoutInitialEngine = 12,
  kLayoutObjection = 13,  // why the standard layout stands in for that of the configuration
};
// Types of UPIGetLayoutLineInfo; the first two are texts.
enum LayoutLineInfo : int32_t {
  kLineLabel = 1,
  kLineItemList = 2,
  kLineHasFixedItem = 3,
  kLineInvalidatedByEdit = 4,
  kLineWidth = 5,
  kLineKind = 6,  // FMTLayoutLine::Kind
};

// The pointers are those of the instance's connection, and valid until its search ends.
struct InternalHandles {
  COMConnection* connection = nullptr;
  KXIni server_configuration;  // a view of one's own: KXIniCopyText before a change
  HKCClient* housekeeping = nullptr;
};

}  // namespace api

// The library and its instances.
[[nodiscard]] KXStatus UPIOpen(uint32_t flags, std::string_view file, std::string_view section,
                               int32_t* handle);
[[nodiscard]] KXStatus UPIClose(int32_t handle);
void UPIShutdown();
std::string UPIErrorMessage(KXStatus code);
[[nodiscard]] KXStatus UPIGetInternalHandles(int32_t handle, api::InternalHandles* handles);
[[nodiscard]] KXStatus UPIGenerateSystemInfo(int32_t handle, int32_t type, int32_t* count);
[[nodiscard]] KXStatus UPIGetSystemInfo(int32_t handle, int32_t line, std::string* text);

// Data sets.
[[nodiscard]] KXStatus UPIGetDataCount(int32_t handle, int32_t* count);
[[nodiscard]] KXStatus UPIGetData(int32_t handle, int32_t index, std::string* id, std::string* name,
                                  std::string* country = nullptr);
[[nodiscard]] KXStatus UPIGetDataDetail(int32_t handle, int32_t index, int32_t type,
                                        int32_t* number, std::string* text);
[[nodiscard]] KXStatus UPIGetActiveData(int32_t handle, std::string* id);
[[nodiscard]] KXStatus UPISetActiveData(int32_t handle, std::string_view id);

// Engines and prompts.
[[nodiscard]] KXStatus UPISetEngine(int32_t handle, int32_t engine);
[[nodiscard]] KXStatus UPIGetEngine(int32_t handle, int32_t* engine);
[[nodiscard]] KXStatus UPIGetEngineStatus(int32_t handle, int32_t engine, int32_t* available);
[[nodiscard]] KXStatus UPISetEngineOption(int32_t handle, int32_t option, int32_t value,
                                          std::string_view text = {});
[[nodiscard]] KXStatus UPIGetEngineOption(int32_t handle, int32_t option, int32_t* value);
[[nodiscard]] KXStatus UPIGetPromptStatus(int32_t handle, int32_t type, int32_t* status);
[[nodiscard]] KXStatus UPIGetPrompt(int32_t handle, int32_t line, std::string* prompt,
                                    int32_t* suggested_length, std::string* example);

// Searching.
[[nodiscard]] KXStatus UPISearch(int32_t handle, std::string_view text);
[[nodiscard]] KXStatus UPISetStateFromSPM(int32_t handle, std::string_view moniker,
                                          std::string_view refinement);
[[nodiscard]] KXStatus UPIStepIn(int32_t handle, int32_t entry);
[[nodiscard]] KXStatus UPIStepOut(int32_t handle);
[[nodiscard]] KXStatus UPICancelSearch(int32_t handle, int32_t flags);
[[nodiscard]] KXStatus UPIEndSearch(int32_t handle);
[[nodiscard]] KXStatus UPIGetSearchStatus(int32_t handle, int32_t* size, int32_t* potential,
                                          int32_t* flags);
[[nodiscard]] KXStatus UPIGetSearchStatusDetail(int32_t handle, int32_t type, int32_t* number,
                                                std::string* text);

// The pick list.
[[nodiscard]] KXStatus UPIGetResult(int32_t handle, int32_t entry, std::string* text,
                                    int32_t* confidence, int32_t* flags, int32_t* value = nullptr);
[[nodiscard]] KXStatus UPIGetResultDetail(int32_t handle, int32_t entry, int32_t type,
                                          int32_t* number, std::string* text);
[[nodiscard]] KXStatus UPIGetUnusedInput(int32_t handle, int32_t entry, int32_t line, int32_t type,
                                         int32_t* number, std::string* text);
[[nodiscard]] KXStatus UPIGetRawElementCount(int32_t handle, int32_t entry, int32_t* count);
[[nodiscard]] KXStatus UPIGetRawElement(int32_t handle, int32_t element, std::string* tag,
                                        std::string* text);
[[nodiscard]] KXStatus UPIGetRawElementEx(int32_t handle, int32_t entry, std::string* xml,
                                          int32_t* information);

// Layouts and formatted addresses.
[[nodiscard]] KXStatus UPIGetLayoutCount(int32_t handle, int32_t* count);
[[nodiscard]] KXStatus UPIGetLayout(int32_t handle, int32_t index, std::string* name,
                                    std::string* comment);
[[nodiscard]] KXStatus UPIGetActiveLayout(int32_t handle, std::string* name);
[[nodiscard]] KXStatus UPISetActiveLayout(int32_t handle, std::string_view name);
// Whether addresses of the active data can be written in the layout, which then is the active one,
// and if not, why: "Incorrect formatting syntax (S99)". There is no objection to a name that no
// layout for these data has.
[[nodiscard]] KXStatus UPITryLayout(int32_t handle, std::string_view name, std::string* objection);
// Of the active layout.
[[nodiscard]] KXStatus UPIGetLayoutInfo(int32_t handle, int32_t type, int32_t* number,
                                        std::string* text);
[[nodiscard]] KXStatus UPIGetLayoutLineInfo(int32_t handle, int32_t line, int32_t type,
                                            int32_t* number, std::string* text);
[[nodiscard]] KXStatus UPIFormatResult(int32_t handle, int32_t entry, std::string_view extra_text,
                                       int32_t* line_count, int32_t* information);
[[nodiscard]] KXStatus UPIGetExampleCount(int32_t handle, int32_t* count);
[[nodiscard]] KXStatus UPIFormatExample(int32_t handle, int32_t example, std::string* comment,
                                        int32_t* line_count, int32_t* information);
[[nodiscard]] KXStatus UPIGetFormattedLine(int32_t handle, int32_t line, std::string* text,
                                           std::string* label, int32_t* contents);
// The extra data of the formatted lines again, whole and with the items of a line apart
// (KXFAddr::AddenzaLine); the number is that of the formatted line.
[[nodiscard]] KXStatus UPIGetAddenzaLineCount(int32_t handle, int32_t* count);
[[nodiscard]] KXStatus UPIGetAddenzaLine(int32_t handle, int32_t index, std::string* text,
                                         int32_t* line);
