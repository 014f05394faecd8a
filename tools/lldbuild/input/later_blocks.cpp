#include "tools/lldbuild/input/later_blocks.h"

#include <algorithm>
#include <set>

#include "kernel/element_code.h"
#include "kernel/text/characters.h"
#include "kernel/text/text.h"

namespace lldbuild {

namespace {

constexpr size_t kMaxBookRecord = 999;
constexpr size_t kMaxBookKey = 100;

}  // namespace

std::string ReadDictionaryBlock(InputFile& input) {
  Options(input.BlockOptions()).RequireNothingElse();
  while (input.NextLine()) {
    Options options(input.Line());
    if (auto names = options.Take("qualifier"); names && kernel::Trim(*names).empty()) {
      throw InputError("expected qualifier=street,st");
    }
    if (auto elements = options.Take("apart")) {
      for (std::string_view element : kernel::Split(*elements, ' ')) ReadElementCode(element);
    }
    options.TakeFlag("builtin");
    options.RequireAllTaken();
    if (!options.Name().empty()) throw InputError("expected qualifier=, apart= or builtin=");
  }
  return ".bkx";
}

std::string ReadBookBlock(InputFile& input) {
  Options options(input.BlockOptions());
  std::string name = options.NeedSetName();
  auto field = static_cast<size_t>(std::max(kernel::ToLong(options.Need("key")), 0));
  options.RequireAllTaken();
  if (field == 0) throw InputError("expected key=1 or another field's number");
  std::set<std::string, std::less<>> keys;
  while (input.NextLine()) {
    std::string_view record = input.Line();
    auto fields = kernel::Split(record, '\t');
    if (record.size() > kMaxBookRecord) throw InputError("a record of more than 999 characters");
    if (fields.size() < field || fields[field - 1].empty()) {
      throw InputError("the record lacks its key");
    }
    if (!keys.insert(kernel::Upper(fields[field - 1].substr(0, kMaxBookKey))).second) {
      throw InputError("the key " + std::string(fields[field - 1]) + " is there already");
    }
  }
  return name + ".abk";
}

}  // namespace lldbuild
