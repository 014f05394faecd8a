#include "gui/framework/paste/paste_line.h"

#include <optional>

#include "kernel/text/scanning.h"
#include "kernel/text/text.h"

namespace gui {
namespace {

void DropBlanks(std::string_view& text) { text.remove_prefix(kernel::SkipBlanks(text, 0)); }

std::optional<int32_t> TakeNumber(std::string_view& text) {
  const std::string terminated(text);
  const char* end = nullptr;
  const int32_t number = KXStrToLong(terminated.c_str(), &end);
  if (end == terminated.c_str()) return std::nullopt;
  text.remove_prefix(end - terminated.c_str());
  DropBlanks(text);
  return number;
}

// An item without a test passes.
bool TakeColumnTest(std::string_view& item, uint16_t column) {
  const char relation = kernel::CharAt(item, 0);
  if (!kernel::IsAmong(relation, "=!<>")) return true;
  std::string_view rest = item.substr(1);
  const std::optional<int32_t> number = TakeNumber(rest);
  if (!number) return true;

  item = rest;
  if (relation == '<') return column < *number;
  if (relation == '>') return column > *number;
  return (column == *number) == (relation == '=');
}

std::string TakeKeyName(std::string_view& item) {
  std::string name(kernel::TakeWord(item));
  while (item.starts_with("+ ")) {
    name += kernel::TakeWord(item);
    name += kernel::TakeWord(item);
  }
  return name.starts_with('\'') ? name.substr(1) : name;
}

uint16_t TakeCount(std::string_view& item, uint16_t column) {
  int64_t count = TakeNumber(item).value_or(1);
  if (count < 0) count = -count - column;
  return static_cast<uint16_t>(std::clamp<int64_t>(count, 0, UINT16_MAX));
}

void PasteBracedItem(PasteOutput& output, std::string_view item, uint16_t column) {
  DropBlanks(item);
  if (!TakeColumnTest(item, column)) return;
  const std::string name = TakeKeyName(item);
  const uint16_t count = TakeCount(item, column);

  if (kernel::EqualNoCase(name, "Enter") || kernel::EqualNoCase(name, "Return")) {
    for (uint16_t i = 0; i < count; ++i) output.NewLine();
  } else if (!name.empty()) {
    output.Key(name, count);
  }
}

}  // namespace

void PasteLine(PasteOutput& output, std::string_view line, uint16_t column) {
  while (true) {
    const size_t open = line.find('{');
    const size_t close = line.find('}', open);
    if (close == line.npos) return output.Text(line);

    output.Text(line.substr(0, open));
    PasteBracedItem(output, line.substr(open + 1, close - open - 1), column);
    line.remove_prefix(close + 1);
  }
}

}  // namespace gui
