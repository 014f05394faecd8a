/*
 * Sorts a program's arguments, one at a call, into its own options, the kernel's options, requests
 * for help and plain arguments. An ArgumentReader keeps them in a queue: Next takes the front one,
 * and Insert puts the contents of an argument file in its place. The program's list of options is
 * searched before the kernel's. The KXCmdLine functions hold one reader for each thread and report
 * the errors that it only returns; without KXCmdLineBegin, KXCmdLineNextArg gives the end at once.
 */
#include "kernel/program/command_line.h"

#include <errno.h>

#include <algorithm>
#include <optional>

#include "kernel/error.h"
#include "kernel/files/file.h"
#include "kernel/files/path.h"
#include "kernel/text/characters.h"
#include "kernel/text/plain_text.h"
#include "kernel/text/text.h"

namespace {

constexpr size_t kArgumentLimit = 63;
constexpr size_t kTextLimit = 4096;

// An abbreviation means the first option here that it fits.
constexpr std::string_view kKernelOptions =
    "-HELP-?-VERSION-INI:-SECTION:-LOG:-DATADIR:-ERRORS-LANGUAGE:-HOTKEY:-RUN:";

// What lies beyond 4096 bytes or 63 arguments is dropped without an error.
std::vector<std::string> SplitWithinLimits(std::string_view text) {
  std::vector<std::string> arguments = kernel::SplitArguments(text.substr(0, kTextLimit));
  if (arguments.size() > kArgumentLimit) arguments.resize(kArgumentLimit);
  return arguments;
}

struct Option {
  std::string name;
  bool takes_value = false;
};

// Letters fit a name that begins with them: "L" gives LOG, which stands before LANGUAGE, and "LA"
// gives LANGUAGE. Empty letters would fit the first name, so they are turned away.
std::optional<Option> FindOption(std::string_view list, std::string_view letters) {
  while (!list.empty() && !letters.empty()) {
    list.remove_prefix(1);  // its "-"
    const size_t end = std::min(list.find('-'), list.size());
    std::string_view name = list.substr(0, end);
    list.remove_prefix(end);
    const bool takes_value = name.ends_with(':');
    if (takes_value) name.remove_suffix(1);
    if (kernel::StartsWithNoCase(name, letters)) return Option{std::string(name), takes_value};
  }
  return std::nullopt;
}

// "/LOG:x" is an option, "/srv/log" a path.
bool IsOption(std::string_view argument) {
  if (argument.size() < 2) return false;
  if (argument.front() == '-') return true;
  // Only the part before the colon is looked at, so "/INI:/srv/x.ini" is still an option.
  const std::string_view letters = argument.substr(1, argument.find(':') - 1);
  return argument.front() == '/' && letters.find('/') == std::string_view::npos;
}

thread_local std::optional<kernel::ArgumentReader> pass;

}  // namespace

void KXCmdLineBegin(int argc, const char* const* argv, const char* own_options) {
  pass.emplace(argc, argv, own_options);
}

KXStatus KXCmdLineNextArg(std::string* option, std::string* value) {
  if (!pass) return kArgumentEnd;
  // Next writes to both strings, while a caller may leave either out.
  std::string name, text;
  const KXStatus status = pass->Next(&name, &text);
  if (option != nullptr) *option = name;
  if (value != nullptr) *value = text;
  return status < 0 ? KXReportError(status, text.c_str()) : status;
}

void KXCmdLineEnd() { pass.reset(); }

namespace kernel {

std::vector<std::string> SplitArguments(std::string_view text) {
  std::vector<std::string> arguments;
  bool inside = false, quoted = false;
  for (char c : text) {
    if (IsSpace(c) && !quoted) {
      inside = false;
      continue;
    }
    // Opened before the quote is looked at, so that "" yields an empty argument. A quote inside an
    // argument does not end it.
    if (!inside) arguments.emplace_back();
    inside = true;
    if (c == '"') {
      quoted = !quoted;
    } else {
      arguments.back() += c;
    }
  }
  return arguments;
}

ArgumentReader::ArgumentReader(int argc, const char* const* argv, const char* own_options)
    : own_options_(own_options != nullptr ? own_options : "") {
  for (int i = 1; i < argc && argv[i] != nullptr; ++i) arguments_.emplace_back(argv[i]);
}

KXStatus ArgumentReader::Next(std::string* option, std::string* value) {
  option->clear();
  while (!arguments_.empty()) {
    // Most arguments are names of files, which must keep even the letters that Windows-1252 lacks.
    const std::string given = std::move(arguments_.front()), argument = DocumentPath(given);
    arguments_.pop_front();
    const bool from_file = from_file_ > 0;
    // Counts down to the end of the file's arguments. Only arguments from outside a file reach
    // Insert, so the count is 0 whenever it sets a new one.
    if (from_file) --from_file_;
    *value = argument;
    if (argument.size() > 1 && argument.front() == '@') {
      // A file may not name another one, or one that names itself would never end.
      RETURN_IF_ERROR(from_file ? kNotPossible : Insert(argument.substr(1)));
      continue;
    }
    if (!IsOption(argument)) return kArgumentPlain;

    const size_t colon = std::min(argument.find(':'), argument.size());
    const size_t dashes = argument.starts_with("--") ? 2 : 1;  // "--help" is what many try first
    const std::string_view letters = std::string_view(argument).substr(dashes, colon - dashes);
    std::optional<Option> found = FindOption(own_options_, letters);
    const bool own = found.has_value();
    if (!own) found = FindOption(kKernelOptions, letters);
    if (!found) return kUnknownOption;
    *option = found->name;
    *value = found->takes_value && colon < argument.size() ? argument.substr(colon + 1) : "";
    if (own) return kArgumentOwn;
    // RUN's value is converted as text from the original bytes: "Łódź" becomes "L\363dz", whereas
    // the path conversion above would have kept it.
    if (*option == "RUN" && !value->empty()) *value = FromUtf8(given.substr(given.find(':') + 1));
    return *option == "HELP" || *option == "?" ? kArgumentHelp : kArgumentKernel;
  }
  value->clear();
  return kArgumentEnd;
}

KXStatus ArgumentReader::Insert(const std::string& file) {
  const KXErrorSuppression reported_by_caller;
  KXFileHandle handle = -1;
  RETURN_IF_ERROR(KXFileOpen(nullptr, nullptr, file.c_str(), nullptr,
                             kFileShareAll | kFileSequential, &handle));
  const File opened(handle);
  std::string text(kTextLimit, '\0');
  text.resize(KXFileReadAvail(handle, text.data(), text.size()));
  const std::vector<std::string> arguments = SplitWithinLimits(WithoutByteOrderMark(text));
  // At the front and in their order, before what is left of the command line.
  arguments_.insert(arguments_.begin(), arguments.begin(), arguments.end());
  from_file_ = arguments.size();
  return 0;
}

}  // namespace kernel
