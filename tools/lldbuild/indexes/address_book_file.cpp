#include "tools/lldbuild/indexes/address_book_file.h"

#include <algorithm>
#include <map>

#include "engine/indexes/book/address_book.h"
#include "kernel/bytes.h"
#include "kernel/text/text.h"

namespace lldbuild {

namespace {

struct FoldedOrder {
  bool operator()(const std::string& a, const std::string& b) const {
    return KXStrCompareFold(a.c_str(), b.c_str()) < 0;
  }
};

void WritePadded(std::string_view text, size_t size, ByteWriter& out) {
  for (size_t i = 0; i < size; ++i) out.U8(i < text.size() ? static_cast<uint8_t>(text[i]) : 0);
}

}  // namespace

AddressBookFile::AddressBookFile(InputFile& input) {
  Options options(input.BlockOptions());
  name = options.NeedSetName();
  const auto field = static_cast<size_t>(std::max(kernel::ToLong(options.Need("key")), 0));
  options.RequireAllTaken();
  if (field == 0) throw InputError("expected key=1 or another field's number");

  std::map<std::string, size_t, FoldedOrder> offsets;
  ByteWriter records;
  size_t key_length = 0;
  while (input.NextRecord()) {
    const std::string_view record = input.Line();
    const auto fields = kernel::Split(record, '\t');
    if (record.size() > book::kLongestRecord) {
      throw InputError("a record of more than 999 characters");
    }
    if (fields.size() < field || fields[field - 1].empty()) {
      throw InputError("the record lacks its key");
    }
    const std::string key(fields[field - 1]);
    if (key.size() > book::kLongestKey) throw InputError("a key of more than 100 characters");
    if (!offsets.emplace(key, book::kHeaderSize + records.Size()).second) {
      throw InputError("the key " + key + " is there already");
    }
    key_length = std::max(key_length, key.size());
    records.U32(static_cast<uint32_t>(record.size()));
    WritePadded(record, record.size(), records);
  }
  if (records.Size() > INT32_MAX) throw InputError(name + ": records of more than 2 GiB");

  ByteWriter file;
  WritePadded(book::kSignature, 16, file);
  file.U32(static_cast<uint32_t>(offsets.size()));
  file.U16(static_cast<uint16_t>(key_length));
  file.U16(0);
  file.U32(static_cast<uint32_t>(book::kHeaderSize + records.Size()));
  file.Bytes(records.View());
  for (const auto& [key, offset] : offsets) {
    WritePadded(key, key_length, file);
    file.U32(static_cast<uint32_t>(offset));
  }
  content = file.Take();
}

}  // namespace lldbuild
