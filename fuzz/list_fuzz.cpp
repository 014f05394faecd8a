// Lists of addresses as anybody's spreadsheet may have saved them.
#include <span>

#include "tools/lldbuild/input/input_file.h"
#include "tools/lldbuild/list/listed_address.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  static const lldbuild::StreetTypes types("street,st,str\n+road,rd");
  try {
    const std::vector<lldbuild::ListRow> rows =
        lldbuild::ReadListRows({reinterpret_cast<const char*>(data), size});
    if (rows.empty()) return 0;
    const lldbuild::ListColumns columns(rows[0]);
    for (const lldbuild::ListRow& row : std::span(rows).subspan(1)) columns.Read(row, types);
  } catch (const lldbuild::InputError&) {
    // The list has no columns that say what they are.
  }
  return 0;
}
