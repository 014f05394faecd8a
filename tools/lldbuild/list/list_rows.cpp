#include "tools/lldbuild/list/list_rows.h"

#include <algorithm>

#include "kernel/text/plain_text.h"
#include "kernel/text/scanning.h"
#include "kernel/text/text.h"
#include "tools/lldbuild/input/input_file.h"

namespace lldbuild {

namespace {

// The sign that the first line has most of, outside quotes.
char SeparatorOf(std::string_view text) {
  std::string line;
  bool is_quoted = false;
  for (char c : text) {
    if (c == '"') is_quoted = !is_quoted;
    if (c == '\n' && !is_quoted) break;
    if (!is_quoted) line += c;
  }
  constexpr char kSeparators[] = {',', ';', '\t'};
  return *std::ranges::max_element(
      kSeparators, {}, [&](char separator) { return std::ranges::count(line, separator); });
}

class RowReader {
 public:
  explicit RowReader(std::string_view text) : text_(text), separator_(SeparatorOf(text)) {}

  std::vector<ListRow> Read() {
    while (at_ < text_.size()) {
      ListRow row{.line = line_, .cells = {}};
      do {
        row.cells.push_back(ReadCell());
      } while (TakeIf(separator_));
      TakeIf('\r');
      TakeIf('\n');
      const auto has_text = [](const std::string& cell) { return !cell.empty(); };
      if (std::ranges::any_of(row.cells, has_text)) rows_.push_back(std::move(row));
    }
    return std::move(rows_);
  }

 private:
  bool TakeIf(char c) {
    if (kernel::CharAt(text_, at_) != c || at_ == text_.size()) return false;
    if (c == '\n') ++line_;
    ++at_;
    return true;
  }

  // A quoted field may hold separators and line ends, and "" for a quote.
  std::string ReadCell() {
    std::string cell;
    bool is_quoted = TakeIf('"');
    for (; at_ < text_.size(); ++at_) {
      const char c = text_[at_];
      if (is_quoted && c == '"') {
        is_quoted = text_.substr(at_ + 1).starts_with('"');
        if (!is_quoted) continue;
        ++at_;
      }
      if (!is_quoted && (c == separator_ || c == '\n' || text_.substr(at_).starts_with("\r\n"))) {
        break;
      }
      if (c == '\n') ++line_;
      cell += kernel::IsSpace(c) || c == '\xA0' ? ' ' : c;
    }
    kernel::TrimInPlace(cell);
    kernel::CollapseBlanks(cell);
    return cell;
  }

  const std::string text_;
  const char separator_;
  size_t at_ = 0;
  uint32_t line_ = 1;
  std::vector<ListRow> rows_;
};

}  // namespace

std::vector<ListRow> ReadListRows(std::string_view file) {
  const bool is_utf16 = file.starts_with("\xFF\xFE") || file.starts_with("\xFE\xFF");
  if (is_utf16) throw InputError("save the list as CSV UTF-8, not as Unicode text");
  return RowReader(kernel::FromUtf8(kernel::WithoutByteOrderMark(file))).Read();
}

}  // namespace lldbuild
