// The rows of a list as spreadsheets write it: fields between commas, semicolons or tabs, some of
// them in quotes, in UTF-8 or Windows-1252, with or without a byte-order mark, or in UTF-16 with
// it.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

namespace lldbuild {

struct ListRow {
  uint32_t line = 0;  // where it begins in the file
  std::vector<std::string> cells;
  bool has_slipped = false;             // and was put back
  std::vector<std::string> simplified;  // the cells that had characters no data set can hold

  std::string_view Cell(size_t column) const {
    return column < cells.size() ? std::string_view(cells[column]) : std::string_view();
  }
};

// Texts become Windows-1252, without blanks around them and with one blank, or the end of a line,
// between words. Rows without any text are left out.
std::vector<ListRow> ReadListRows(std::string_view file);

}  // namespace lldbuild
