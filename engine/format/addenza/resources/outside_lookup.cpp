#include "engine/format/addenza/resources/outside_lookup.h"

#include "engine/format/addenza/messages.h"
#include "kernel/error.h"
#include "kernel/files/path.h"
#include "kernel/logs/log.h"
#include "kernel/text/text.h"

namespace addenza {
namespace {

// The library adds "dpv" itself; administrators may name either directory.
std::string BaseDirectory(std::string_view location) {
  constexpr std::string_view kTables = "dpv";
  location = kernel::Trim(location);
  std::string_view path = location;
  if (!path.empty() && kernel::IsSeparator(path.back())) path.remove_suffix(1);
  const size_t separator = path.find_last_of("\\/");
  const bool names_tables = separator != std::string_view::npos &&
                            kernel::EqualNoCase(path.substr(separator + 1), kTables);
  if (!names_tables) return std::string(location);
  return std::string(path.substr(0, separator == 0 ? 1 : separator));
}

}  // namespace

bool IsOutsideEngine(std::string_view name) { return kernel::EqualNoCase(name, "usadpv"); }

}  // namespace addenza

using namespace addenza;

KXStatus KX3PTOpen(const std::string& directory, const std::string& name, KXIni settings,
                   OutsideEngine* engine) {
  RegisterOutsideLookup();
  if (!IsOutsideEngine(name)) return KXReportError(kUnknownEngine, name.c_str());
  // A log that cannot be written has been reported, and is no reason to leave addresses unchecked.
  (void)KXComponentLogConfig(&settings);
  (void)KXAuditLogStart(&settings);

  const bool caching = KXIniGetBool(settings, nullptr, "DPVCaching", false);
  engine->library = {
      .data_directory = BaseDirectory(kernel::IniValue(settings, nullptr, "DPVDataLoc", directory)),
      .library = kernel::IniValue(settings, nullptr, "DPVAPILoc", "dpv_lookup.dll"),
      .memory = caching ? BDWStart::Memory::kFull : BDWStart::Memory::kNone};
  return BDWDispatch(engine->library);
}

KXStatus KX3PTLookup(OutsideEngine& engine, const std::string& name, OutsideRecord& record) {
  if (!IsOutsideEngine(name)) return KXReportError(kUnknownEngine, name.c_str());
  // A set of another release may have taken the library for its own tables meanwhile.
  RETURN_IF_ERROR(BDWDispatch(engine.library));
  KXAllocating what("Allocating memory for DPV lookup result");
  return BDWDispatch(BDWSearch{engine.library.opened.get(), &record});
}
