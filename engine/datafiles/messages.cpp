/*
 * Ties the module's error numbers to their English texts and reports the error for requests
 * without an opened set. The texts belong to a static object, while the library's name is
 * registered on the first call of RegisterModule.
 */
#include "engine/datafiles/messages.h"

#include <mutex>

#include "engine/datafiles/records/code_text.h"
#include "engine/datafiles/tree/file_image.h"
#include "kernel/error.h"
#include "kernel/program/chains.h"
#include "kernel/program/system_info.h"
#include "kernel/program/translation.h"

namespace datafiles {
namespace {

constexpr kernel::MessageText kTexts[] = {
    {-2400, "Bad function code to data-file access"},
    {kNotStarted, "Data-file access not started"},
    {kNoSuchPosition, "No such position in the data"},
    {kDamaged, "Data file is damaged"},
    {kOtherFormat, "Data file has another format"},
    {kOtherRelease, "Data files belong to different releases"},
    {kNoCodeText, "No data for this address code"},
    {kHasAncillary, "Ancillary data already present"},
    {kSchemeNotServed, "Address code scheme not served"},
};

const KXModuleTexts kModuleTexts(kernel::EnglishText<kTexts>);

}  // namespace

void RegisterModule() {
  static std::once_flag once;
  // Threads that arrive together wait here until the first has finished registering.
  std::call_once(once, [] { KXRegisterLibrary("KXLL2LD", "1.00", "(1)"); });
}

KXStatus ReportNotStarted() {
  RegisterModule();
  return KXReportError(kNotStarted);
}

}  // namespace datafiles
