#include "tools/lldbuild/list/list_rows.h"

#include <algorithm>
#include <utility>

#include "kernel/text/plain_text.h"
#include "kernel/text/scanning.h"
#include "kernel/text/text.h"
#include "tools/lldbuild/input/input_file.h"

namespace lldbuild {

namespace {

// The sign that the first line has most of, outside quotes.
char SeparatorOf(std::string_view text) {
  text.remove_prefix(std::min(text.find_first_not_of("\r\n"), text.size()));
  std::string line;
  bool is_quoted = false;
  for (char c : text) {
    if (c == '"') is_quoted = !is_quoted;
    if (c == '\n' && !is_quoted) break;
    if (!is_quoted) line += c;
  }
  constexpr char kSeparators[] = {',', ';', '\t', '|'};
  return *std::ranges::max_element(
      kSeparators, {}, [&](char separator) { return std::ranges::count(line, separator); });
}

// Data sets hold no longer texts.
constexpr size_t kLongestCell = 1023;

// "Sch”n" for "Schön", as DOS and old Macs wrote it: no word has such a sign within it.
bool HasStrangeLetters(std::string_view text) {
  constexpr std::string_view kWithinWords = "\x91\x92\x96\x97\x9A\x9C\x9E",
                             kCapitals = "\x8A\x8C\x8E\x9F";
  for (size_t at = 1; at + 1 < text.size(); ++at) {
    const char before = text[at - 1], c = text[at];
    const bool is_within = static_cast<uint8_t>(c) / 32 == 4 && kernel::IsLetter(before) &&
                           kernel::IsLetter(text[at + 1]);
    if (!is_within || kernel::IsAmong(c, kWithinWords)) continue;
    if (!kernel::IsAmong(c, kCapitals) || kernel::ToUpper(before) != before) return true;
  }
  return false;
}

// "12-14 Mill Lane - gone away" for the "12–14 Mill Lane—gone away" of a word processor.
void ShortenDashes(std::string& text) {
  for (size_t at = text.find_first_of("\x96\x97"); at != text.npos;
       at = text.find_first_of("\x96\x97", at)) {
    const bool parts_words =
        text[at] == '\x97' && kernel::IsAnyLetter(kernel::CharAt(text, at + 1));
    text.replace(at, 1, parts_words ? " - " : "-");
  }
}

class RowReader {
 public:
  explicit RowReader(std::string_view text) : text_(text) {
    // "sep=;" tells a spreadsheet what follows, and is no row.
    const size_t sign = text.starts_with('"') ? 5 : 4;
    const bool is_told = kernel::StartsWithNoCase(text.substr(sign - 4), "sep=");
    if (is_told) at_ = std::min(text.find('\n'), text.size());
    separator_ = is_told ? kernel::CharAt(text, sign) : '\n';
    if (kernel::IsAmong(separator_, "\r\n\"")) separator_ = SeparatorOf(text.substr(at_));
  }

  std::vector<ListRow> Read() {
    while (at_ < text_.size()) {
      ListRow row{.line = line_, .cells = {}, .simplified = {}};
      do {
        const std::string cell = ReadCell();
        std::string text;
        if (!kernel::IsUtf8(cell) && HasStrangeLetters(cell)) {
          throw InputError("save the list as CSV UTF-8; its accents are those of another system");
        }
        const bool is_whole = kernel::FromUtf8Exactly(cell, &text, true) || !kernel::IsUtf8(cell);
        if (kernel::IsUtf8(text)) text = kernel::FromUtf8(text);  // "MÃ¼hlenweg" was written twice
        std::ranges::replace(text, kernel::kUnknownLetter, '?');  // no data set has that letter
        ShortenDashes(text);
        TidyBlanks(text);
        // '01067 is a text for a spreadsheet, and no number.
        const bool has_text_sign = text.starts_with('\'') && kernel::IsDigit(text[1]);
        if (has_text_sign && !text.ends_with('\'')) text.erase(0, 1);
        if (!is_whole) row.simplified.push_back(text);
        row.cells.push_back(std::move(text));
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

  std::string ReadCell() {
    // A blank may stand before the quote, or an equals sign, as in ="01067".
    const size_t quote =
        kernel::SkipWhile(text_, at_, [](char c) { return kernel::IsAmong(c, " ="); });
    if (kernel::CharAt(text_, quote) == '"') at_ = quote;
    const size_t start = at_;
    const uint32_t line = line_;
    std::string cell;
    if (TakeIf('"')) {
      if (ReadQuoted(cell)) return cell;
      // A stray sign, as of "The Mill, hides no rows.
      at_ = start + 1;
      line_ = line;
      cell.clear();
    }
    for (; at_ < text_.size() && !EndsCell(at_); ++at_) cell += text_[at_];
    return cell;
  }

  bool EndsCell(size_t at) const {
    const std::string_view rest = text_.substr(at);
    return rest.empty() || rest[0] == separator_ || rest[0] == '\n' || rest.starts_with("\r\n");
  }

  // A quoted field may hold separators and line ends, and "" for a quote. False when it has no end.
  bool ReadQuoted(std::string& cell) {
    for (; at_ < text_.size() && cell.size() < kLongestCell; ++at_) {
      const char c = text_[at_];
      if (c == '"' && !text_.substr(at_ + 1).starts_with('"')) {
        at_ = kernel::SkipWhile(text_, at_ + 1, [](char blank) { return blank == ' '; });
        return EndsCell(at_);
      }
      if (c == '"') ++at_;
      if (c == '\n') ++line_;
      cell += c;
    }
    return false;
  }

  // "5 High St  Flat 2  Wexcombe  AB1 2CD"
  static bool PartsByWideBlanks(std::string_view text) {
    constexpr int kFewest = 3;
    int wide = 0;
    for (size_t at = text.find("  "); at < text.size(); at = text.find("  ", at)) {
      at = kernel::SkipBlanks(text, at);
      if (at < text.size()) ++wide;
    }
    return wide >= kFewest && text.find_first_of(",;\n") == text.npos;
  }

  // One blank for several, and for signs that no text has; a line end where they have one.
  static void TidyBlanks(std::string& text) {
    std::string tidy;
    const bool has_wide_blanks = PartsByWideBlanks(text);
    char blank = '\0';
    for (const char c : text) {
      const bool is_control = static_cast<uint8_t>(c) < ' ';
      if (is_control || kernel::IsSpace(c) || c == '\xA0') {
        const bool ends_line = kernel::IsAmong(c, "\n\v") || (has_wide_blanks && blank != '\0');
        blank = ends_line || blank == '\n' ? '\n' : ' ';
        continue;
      }
      if (blank != '\0' && !tidy.empty()) tidy += blank;
      blank = '\0';
      tidy += c;
    }
    text = std::move(tidy);
  }

  const std::string_view text_;
  char separator_;
  size_t at_ = 0;
  uint32_t line_ = 1;
  std::vector<ListRow> rows_;
};

}  // namespace

std::vector<ListRow> ReadListRows(std::string_view file) {
  const std::string content = kernel::FromUtf16(std::string(file));
  const bool is_other = content.substr(0, 2).find('\0') != content.npos ||
                        content.starts_with("PK\x03\x04") ||
                        content.starts_with("\xD0\xCF\x11\xE0");
  if (is_other) {
    throw InputError("save the list as CSV UTF-8; this is a spreadsheet's own file, or no text");
  }
  std::string text(kernel::WithoutByteOrderMark(content));
  // Old spreadsheets end their lines so.
  if (text.find('\n') == text.npos) std::ranges::replace(text, '\r', '\n');
  return RowReader(text).Read();
}

}  // namespace lldbuild
