#include "gui/framework/paste/text_output.h"

#include "gui/framework/paste/hook_library.h"
#include "gui/framework/paste/paste.h"
#include "kernel/error.h"
#include "kernel/files/file.h"
#include "kernel/text/characters.h"
#include "kernel/text/scanning.h"
#include "kernel/text/text.h"

namespace gui {
namespace {

constexpr size_t kLongestClipboardText = 2047;

constexpr std::pair<std::string_view, char> kFillCharacters[] = {
    {"BackSpace", 8}, {"BkSp", 8}, {"Tab", 9},    {"LineFeed", 10}, {"FormFeed", 12},
    {"Escape", 27},   {"Esc", 27}, {"Space", 32}, {"Delete", 127},  {"Del", 127}};

}  // namespace

std::optional<char> FillCharacterNamed(std::string_view name) {
  if (kernel::IsDigit(kernel::CharAt(name, 0))) return static_cast<char>(kernel::ToLong(name));
  if (name.size() == 1) return name[0];
  for (const auto& [known, character] : kFillCharacters) {
    if (kernel::EqualNoCase(known, name)) return character;
  }
  return std::nullopt;
}

void TextOutput::Key(std::string_view name, uint16_t count) {
  if (const std::optional<char> fill = FillCharacterNamed(name)) text_.append(count, *fill);
}

KXStatus ClipboardOutput::Finish() {
  kernel::CutAt(text_, std::min(kLongestClipboardText, text_.find('\0')));
  if (WriteClipboard(text_)) return 0;

  constexpr char kFailure[] = "Failed to open clipboard";
  LogPasting(kHookLogError, kFailure);
  return KXReportError(kNotPossible, kFailure);
}

KXStatus FileOutput::Finish() {
  if (name_.empty() || name_ == "+") name_ += "kxpaste";
  std::string full_name;
  KXFileHandle handle = -1;
  RETURN_IF_ERROR(KXFileOpen(&full_name, nullptr, name_.c_str(), "txt", kFileWrite, &handle));

  const kernel::File file(handle);
  // As the other programs of this desktop read it.
  const std::string text = kernel::ToUtf8(text_);
  if (KXFileWrite(file.Get(), text.data(), text.size()) == 0) return 0;
  return KXReportError(kWriteFailed, full_name, kShowToUser);
}

}  // namespace gui
