// Fetches the text to search for out of another program: each line of PasteQuery is keys that make
// that program copy a field, and the fields are joined by commas.
#include <thread>
#include <utility>

#include "gui/framework/paste/hook_library.h"
#include "gui/framework/paste/key_output.h"
#include "gui/framework/paste/paste.h"
#include "kernel/program/start.h"
#include "kernel/text/text.h"

namespace gui {
namespace {

constexpr int kClipboardAttempts = 5;
constexpr std::chrono::milliseconds kClipboardPause(100);
// So many such pauses are given to a program that stands still. Then the person searches by hand.
constexpr int kMostSilences = 50;
// A mistyped PasteQueryLen must not hold the program up for long.
constexpr int32_t kMostQueryLines = UINT16_MAX;

// Falls back to the keys without a prefix, which then serve the whole query.
bool AsksForQuery(PasteSection& section) {
  if (section.IsOn("PasteQuery")) return true;
  KXIniSetKeyPrefix(section.ini, "");
  KXIniSetMode(section.ini, 0);
  return section.IsOn("PasteQuery");
}

std::vector<std::string> QueryLines(PasteSection& section) {
  const int32_t count = std::min(kernel::ToLong(section.Value("PasteQueryLen")), kMostQueryLines);
  if (count <= 0) return section.Continuation("PasteQuery");

  std::vector<std::string> lines;
  for (int32_t number = 1; number <= count; ++number) {
    std::string line = section.Value("PasteQueryLine" + std::to_string(number));
    if (!line.empty()) lines.push_back(std::move(line));
  }
  return lines;
}

// Empty when the program copies nothing in time; none when the query cannot go on. The clipboard of
// a program that hangs is not read, as that takes long too.
std::optional<std::string> AwaitCopiedText(const desktop::Window& target) {
  int silences = 0;
  for (int attempt = 0; attempt < kClipboardAttempts; ++attempt) {
    bool has_caught_up = false;
    while (!has_caught_up) {
      RunWithServices([&] { has_caught_up = TheDesktop().CatchesUp(target, kClipboardPause); });
      if (has_caught_up || ++silences < kMostSilences) continue;
      LogPasting(kHookLogError, "The program does not answer - can not retrieve search");
      return std::nullopt;
    }
    const std::optional<std::string> copied = ReadClipboard();
    if (!copied) {
      LogPasting(kHookLogError, "Unable to open Clipboard - can not retrieve search");
      return std::nullopt;
    }
    const std::string_view text = kernel::Trim(*copied);
    if (!text.empty()) return std::string(text);

    RunWithServices([] { std::this_thread::sleep_for(kClipboardPause); });
    LogPasting(kHookLogError, "Empty Clipboard");
  }
  return std::string();
}

std::optional<std::string> RunQueryLine(const std::string& line, const TypingSettings& typing,
                                        const desktop::Window& target, bool follows_keys) {
  if (!WriteClipboard("")) {
    LogPasting(kHookLogProgress, "Unable to open Clipboard");
    return std::nullopt;
  }
  KeyOutput keys(typing, target, follows_keys);
  PasteLine(keys, line, 0);
  return keys.Finish() == 0 ? AwaitCopiedText(target) : std::nullopt;
}

}  // namespace

void QueryFromApplication(KXWindow window, const KXIni& settings, const char* section_name) {
  KXSetSearchText("");
  PasteSection section = {settings, kernel::OrEmpty(section_name)};
  if (window == 0 || !CanTypeKeys() || !AsksForQuery(section)) return;

  LogPasting(kHookLogProgress, "PasteQuery: " + section.name);
  const std::optional<desktop::Window> target = TheDesktop().Describe(window);
  if (!target || !KXFmxActivateWindow(window)) return;
  TypingSettings typing = TypingSettings::Read(section);
  typing.key_delay = 0;

  // The person may have copied something for later.
  const std::function<void()> put_back = KeepClipboard();
  std::string search;
  bool follows_keys = false;
  for (const std::string& line : QueryLines(section)) {
    const std::optional<std::string> text =
        RunQueryLine(line, typing, *target, std::exchange(follows_keys, true));
    if (!text) break;
    if (!search.empty() && !text->empty()) search += ',';
    search += *text;
  }
  put_back();
  KXSetSearchText(search.c_str());
}

}  // namespace gui
