// The data-set compiler on the command line.
#include <charconv>
#include <iostream>
#include <optional>
#include <span>
#include <string_view>

#include "kernel/error.h"
#include "tools/lldbuild/build.h"
#include "tools/lldbuild/check_file.h"
#include "tools/lldbuild/dump_file.h"

namespace {

constexpr std::string_view kUsage =
    "Usage: lldbuild INPUT.set DIRECTORY       builds a data set\n"
    "       lldbuild --check FILE              verifies a data file\n"
    "       lldbuild --dump FILE [POSITION]    prints its records, or one of them\n";

int Fail(std::string_view what) {
  std::cerr << what << '\n';
  return 1;
}

int Build(const char* input, const char* directory) {
  lldbuild::BuildReport report = lldbuild::BuildDataSet(input, directory);
  for (const std::string& remark : report.remarks) std::cerr << remark << '\n';
  return report.error.empty() ? 0 : Fail(report.error);
}

int Check(const char* file) {
  std::string wrong = lldbuild::CheckFile(file);
  return wrong.empty() ? 0 : Fail(std::string(file) + ": " + wrong);
}

int Dump(const char* file, std::optional<uint32_t> position) {
  KXStatus status = lldbuild::DumpFile(file, position, std::cout);
  return status == 0 ? 0 : Fail(std::string(file) + ": " + KXErrorText(status));
}

}  // namespace

int main(int argc, char** argv) {
  std::span<char*> arguments(argv, static_cast<size_t>(argc));
  std::string_view option = argc > 1 ? argv[1] : "";
  if (argc == 3 && !option.starts_with("-")) return Build(arguments[1], arguments[2]);
  if (argc == 3 && option == "--check") return Check(arguments[2]);
  if (argc == 3 && option == "--dump") return Dump(arguments[2], std::nullopt);
  if (argc == 4 && option == "--dump") {
    std::string_view text = arguments[3];
    uint32_t position = 0;
    auto end = std::from_chars(text.data(), text.data() + text.size(), position).ptr;
    if (end == text.data() + text.size()) return Dump(arguments[2], position);
  }
  std::cerr << kUsage;
  return 2;
}
