#include "apps/zelmigrate/program.h"

#include <algorithm>
#include <cstdio>

#include "apps/forms/forms.h"
#include "apps/zelmigrate/conversion/sections.h"
#include "apps/zelmigrate/pages.h"
#include "kernel/error.h"
#include "kernel/ini/server_keys.h"
#include "kernel/list.h"
#include "kernel/program/build_mark.h"
#include "kernel/program/command_line.h"
#include "kernel/program/start.h"
#include "kernel/program/system_info.h"
#include "kernel/text/characters.h"

namespace migration {

namespace {

constexpr char kOwnOptions[] = "-Q-F-S-X-P-B-N";
// The last bit means nothing to the kernel, but is shown among the system information.
constexpr uint32_t kMigratorFlags = kStartKeepIni | kStartIniOptional | 0x800;

constexpr char kUsage[] = R"(ZELMIGRATE: [-Q] [-F|-S] [-P|-B|-N] [<inputfile> [<outputfile>]]

 If no arguments are given the utility runs interactively.

  A single argument is taken as the input file, with output written
  to "kxwserve.ini" in the current folder.  Both files must already exist.

  Specifying the -P, -B, or -N option will force output layouts to be for
  Standard PAF, Business or Names data, respectively.  If no option is
  specified, the input file is interpreted and the most appropriate type
  is selected automatically.

  Other options are provided to allow the utility to be more easily used
  within a script:

  -Q enables quiet mode - no warning dialogs are shown.
  (NOTE: the program may abort and no warning will be given,
  although the logfile may still hold useful information).

  -F forces processing to continue regardless of any problems backing up
  the output file (if attempted) or opening the log file (always attempted).

  -S skips the backup operation entirely
  (no attempt is made to backup the output file).

  -X enables extended logging for more technical detail.)";

void MIGFillBuildMarkTable(const char** table) {
  static constexpr const char* kMarks[] = {
      ZEL_MARK("KXALSLD", "2.10", "1.124-"),
      ZEL_MARK("KXFRMLA", "2.12", "1.227"),
      ZEL_MARK("KXKRNLD", "2.30", "1.363-"),
      ZEL_MARK("ZELMIGRATE", "2.01", "1.58"),
      ZEL_LAST_MARK,
      nullptr,
  };
  std::ranges::copy(kMarks, table);
}

struct Arguments {
  std::vector<std::string> files;
  bool wants_usage = false;
  bool wants_version = false;  // which the kernel's start has shown
};

// False for a letter that is no option.
bool TakeOption(char letter, Run& run) {
  switch (kernel::ToUpper(letter)) {
    case 'Q':
      run.is_quiet = true;
      return true;
    case 'F':
      run.is_forced = true;
      return true;
    case 'S':
      run.wants_backup = false;
      return true;
    case 'X':
      run.log.is_extended = true;
      return true;
    case 'P':
      run.input_type = kAddresses;
      return true;
    case 'B':
      run.input_type = kAddresses | kBusiness;
      return true;
    case 'N':
      run.input_type = kAddresses | kNames;
      return true;
    default:
      return false;
  }
}

// The kernel's start has refused an unknown option already.
Arguments ReadArguments(int argc, char** argv, Run& run) {
  Arguments arguments;
  kernel::ArgumentReader reader(argc, argv, kOwnOptions);
  std::string option, value;
  for (KXStatus kind; (kind = reader.Next(&option, &value)) > 0;) {
    if (kind == kArgumentPlain) arguments.files.push_back(value);
    if (kind == kArgumentKernel && option == "VERSION") arguments.wants_version = true;
    if (kind == kArgumentHelp || (kind == kArgumentOwn && !TakeOption(option[0], run))) {
      arguments.wants_usage = true;
    }
  }
  return arguments;
}

void ShowOutcome(const Log& log, KXStatus status) {
  const std::string look = "Please check the log file:\n" + log.FileName();
  if (status == 0) {
    FRMMessageBox("Import process completed.\n" + look, "ZELMIGRATE -- Finished",
                  forms::kOkBox | forms::kInformationIcon);
    return;
  }
  const std::string no_log =
      "It was not possible to produce a log file.\n"
      "Try running the utility interactively to identify\nthe problem";
  FRMMessageBox(
      "A problem occurred whilst processing the input file.\n" + (log.IsOpen() ? look : no_log),
      "ZELMIGRATE --Finished", forms::kOkBox | forms::kWarningIcon);
}

// What went wrong and, where that was reported, with which file.
std::string Reason(KXStatus status) {
  if (status == kNoSections) return "Input file does not contain any sections.";
  const std::string text = KXErrorText(status);
  KXList* history = nullptr;
  if (KXErrorHistoryList(0, &history) != 0) return text;
  const kernel::List owner(history);
  const std::vector<std::string> lines = kernel::ListTexts(history);
  const auto newest =
      std::ranges::find_if(lines.rbegin(), lines.rend(),
                           [&](const std::string& line) { return line.starts_with("> " + text); });
  return newest != lines.rend() ? newest->substr(2) : text;
}

KXStatus Migrate(int argc, char** argv) {
  Run run;
  const auto [files, wants_usage, wants_version] = ReadArguments(argc, argv, run);
  if (wants_version) return 0;
  if (wants_usage || files.size() > 2) {
    FRMMessageBox(kUsage, "Command line usage", forms::kOkBox);
    return kUsageShown;
  }
  run.is_interactive = files.empty();
  if (run.is_interactive) {
    forms::NeedScreen();
    run.is_quiet = run.is_forced = false;
  }

  run.is_default_output = files.size() < 2;
  run.output_name =
      WithExtension(run.is_default_output ? kernel::kServerConfigurationFile : files[1], "ini");
  if (run.is_interactive) return MIGRunInteractive(run);

  run.input_name = files[0];
  RETURN_IF_ERROR(MIGOpenLog(run));
  KXStatus status = MIGOpenFiles(run);
  if (status == 0) status = MIGConvertFile(run);
  if (!run.is_quiet) ShowOutcome(run.log, status);
  return status;
}

}  // namespace

KXStatus MIGMain(int argc, char** argv) {
  KXSetIniBaseName("");
  KXSetBuildMarkFiller(MIGFillBuildMarkTable);
  KXStatus result =
      KXKernelStartArgs("ZELMIGRATE", "2.01", ":8 :1.58", kMigratorFlags, argc, argv, kOwnOptions);
  if (KXStartCount() > 0) {
    const KXStatus forms_status = FRMInitialise();
    if (result == 0) result = forms_status;
  }
  KXKernelIniClose();

  if (result == 0) result = kernel::AtDoor([&] { return Migrate(argc, argv); });
  if (result < 0) {
    std::fprintf(stderr, "zelmigrate: %s\n", kernel::MessageToUtf8(Reason(result)).c_str());
  }
  FRMTerminate();
  KXKernelAbort(0);
  return result;
}

}  // namespace migration
