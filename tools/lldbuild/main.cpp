// The data-set compiler on the command line.
#include <charconv>
#include <fstream>
#include <iostream>
#include <optional>
#include <string>
#include <string_view>

#include "engine/datafiles/messages.h"
#include "kernel/error.h"
#include "kernel/logs/engine_log.h"
#include "kernel/text/characters.h"
#include "tools/lldbuild/build.h"
#include "tools/lldbuild/check_file.h"
#include "tools/lldbuild/data_file.h"
#include "tools/lldbuild/dump_file.h"
#include "tools/lldbuild/input/input_file.h"
#include "tools/lldbuild/list/list_to_set.h"

namespace {

// The text ends in a colon because Usage() puts the countries behind it.
constexpr std::string_view kUsage =
    "Usage: lldbuild INPUT.set DIRECTORY       builds a data set\n"
    "       lldbuild --list LIST.csv INPUT.set [SET]\n"
    "                                          makes its input of a list of addresses, and prints "
    "what it\n"
    "                                          did with rows that it changed or left out\n"
    "       lldbuild --check FILE              verifies a data file\n"
    "       lldbuild --dump FILE [POSITION]    prints its records, or one of them\n"
    "       lldbuild --log FILE KEYFILE        prints an enciphered log of the engine\n"
    "How an input is written: share/zel/examples/gbr.set of the installation shows it, and\n"
    "share/doc/zel/tools/lldbuild/input/data_set.h says it.\n"
    "SET, whose place the list takes, is LPG unless it is named: ";

std::string Usage() { return std::string(kUsage) + lldbuild::ListCountries() + "\n"; }

// Gives the exit status 1 of a run that failed, so that callers can return it directly. Wrong
// arguments end with 2 in main.
int Fail(std::string_view what) {
  std::cerr << what << '\n';
  return 1;
}

// Remarks are printed before the error is looked at, so a failed build shows them too.
int Build(const char* input, const char* directory) {
  lldbuild::BuildReport report = lldbuild::BuildDataSet(input, directory);
  for (const std::string& remark : report.remarks) std::cerr << remark << '\n';
  return report.error.empty() ? 0 : Fail(report.error);
}

// The remarks are the result and go to the standard output. Summary and errors go to the other
// stream, so that redirecting the remarks keeps them apart. An unknown country ends the run before
// the list is read.
int ReadList(const char* list, const char* input, const char* data_set) {
  const lldbuild::ListCountry* country = lldbuild::ListCountryOf(data_set);
  if (country == nullptr) {
    return Fail(std::string(data_set) + ": expected one of " + lldbuild::ListCountries());
  }
  const lldbuild::ListReport report = lldbuild::WriteSetOfList(list, input, *country);
  for (const std::string& remark : report.remarks) std::cout << remark << '\n';
  if (!report.error.empty()) return Fail(report.error);
  // Output is buffered, so a full disk may not show until the flush. Without it the run could end
  // with 0 although remarks were lost.
  if (!std::cout.flush()) return Fail("the remarks cannot be written");
  std::cerr << report.summary << '\n';
  return 0;
}

int Check(const std::string& file) {
  std::string wrong = lldbuild::CheckFile(file);
  if (!wrong.empty()) return Fail(file + ": " + wrong);
  std::cout << file << ": no faults found\n";
  return 0;
}

// Without a position the whole file is printed. A failure to write the output is reported ahead of
// one in the file, because the flush is checked first.
int Dump(const std::string& file, std::optional<uint32_t> position) {
  KXStatus status = lldbuild::DumpFile(file, position, std::cout);
  if (!std::cout.flush()) return Fail("the output cannot be written");
  return status == 0 ? 0 : Fail(file + ": " + KXErrorText(status));
}

int PrintLog(const std::string& file, const std::string& key_file) {
  std::ifstream key(key_file);
  if (!key) return Fail(key_file + ": " + KXErrorText(lldbuild::ReadingFailure(key_file)));
  constexpr size_t kDigits = 64;
  std::string digits;
  // Reading a word skips white space and stops at the next, so a line break behind the key does
  // not count among the 64. What the characters are is not checked here.
  if (!(key >> digits) || digits.size() != kDigits) {
    return Fail(key_file + ": expected a key of 64 digits");
  }
  // Set by the first text that comes out of the log. Damage after that cannot be blamed on the
  // key, but damage before any text may mean that the key belongs to another log.
  bool is_its_key = false;
  const KXStatus status = KXELG_Read(file.c_str(), digits.c_str(), [&](const char* text) {
    is_its_key = true;
    std::cout << kernel::ToUtf8(text) << '\n';
  });
  if (!std::cout.flush()) return Fail("the output cannot be written");
  const bool may_have_another = status == kDataFileDamaged && !is_its_key;
  const char* doubt = may_have_another ? ", or was written with another key" : "";
  return status == 0 ? 0 : Fail(file + ": " + KXErrorText(status) + doubt);
}

// The whole text must be a number: "12" gives 12, while "12x" stops before its end and gives
// nothing. So do an empty text, a minus sign and 4294967296, which is one more than 32 bits hold.
std::optional<uint32_t> ReadPosition(std::string_view text) {
  uint32_t position = 0;
  auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), position);
  if (error != std::errc() || end != text.data() + text.size()) return std::nullopt;
  return position;
}

}  // namespace

int main(int argc, char** argv) {
  datafiles::RegisterModule();
  const std::string_view option = argc > 1 ? argv[1] : "";
  if (option == "--help" || option == "-h") {
    std::cout << Usage();
    return 0;
  }
  // The test for a dash keeps "--check FILE" and "--dump FILE", which have as many arguments, from
  // being taken for a build.
  if (argc == 3 && !option.starts_with("-")) return Build(argv[1], argv[2]);
  if (option == "--list" && (argc == 4 || argc == 5)) {
    return ReadList(argv[2], argv[3], argc == 5 ? argv[4] : "LPG");
  }
  if (argc == 4 && option == "--log") return PrintLog(argv[2], argv[3]);

  // Stays empty both without a fourth argument and with one that is no number. The test of dumps
  // tells these apart by argc, so "--dump FILE 12x" prints the usage instead of the whole file.
  const std::optional<uint32_t> position = argc == 4 ? ReadPosition(argv[3]) : std::nullopt;
  const bool checks = option == "--check" && argc == 3;
  const bool dumps = option == "--dump" && (argc == 3 || position);
  if (!checks && !dumps) {
    std::cerr << Usage();
    return 2;
  }
  const std::string file = argv[2];
  // Tells a wrong file name from damaged contents, before anything is checked or dumped.
  if (!lldbuild::IsStore(file) && !lldbuild::IsExtraData(file) && !lldbuild::ListingOf(file)) {
    return Fail(file + ": expected one of the files that lldbuild writes");
  }
  return checks ? Check(file) : Dump(file, position);
}
