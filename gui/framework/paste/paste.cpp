#include "gui/framework/paste/paste.h"

#include <span>
#include <utility>

#include "gui/framework/paste/hook_library.h"
#include "gui/framework/paste/key_output.h"
#include "gui/framework/paste/text_output.h"
#include "kernel/text/scanning.h"
#include "kernel/text/text.h"

namespace gui {
namespace {

constexpr std::chrono::milliseconds kLongestAnswer(100);
constexpr int kMostQuestions = 20;

// One address on its way, from the begin keys to the end keys.
class Paste {
 public:
  Paste(PasteSection section, KXWindow target)
      : section_(std::move(section)),
        target_(target != 0 ? TheDesktop().Describe(target) : std::nullopt),
        typing_(TypingSettings::Read(section_)) {}

  // Whether there was a header.
  bool Begin() {
    TypeList("PasteKeyBegin");
    output_ = OpenOutput();
    return PasteList(*output_, section_.List("PasteHeader"));
  }

  void Text(std::string_view text) {
    while (!text.empty()) {
      const size_t line_feed = text.find('\n');
      AddToLine(text.substr(0, line_feed));
      if (line_feed == text.npos) break;
      EndLine();
      text.remove_prefix(line_feed + 1);
    }
  }

  KXStatus End() {
    // Who reads a file with several addresses counts their lines.
    const std::vector<std::string> footer = section_.List("PasteFooter");
    if (Mode() == 'F' || !footer.empty()) FlushBlankLines();
    PasteList(*output_, footer);
    Finish(*output_);
    TypeList("PasteKeyEnd");
    if (Mode() == 'C' && has_typed_) AwaitFetching();
    return first_failure_;
  }

 private:
  char Mode() { return kernel::ToUpper(section_.Value("PasteMode")[0]); }

  std::unique_ptr<PasteOutput> OpenOutput() {
    const std::string mode = section_.Value("PasteMode");
    switch (Mode()) {
      case 'C':
        return std::make_unique<ClipboardOutput>();
      case 'F':
        return std::make_unique<FileOutput>(
            mode.substr(kernel::SkipBlanks(mode, kernel::WordEnd(mode, 0))));
      case 'K':
        // Without its begin keys the address would land in the wrong fields.
        if (first_failure_ == 0) return TypeIntoTarget();
        [[fallthrough]];
      default:
        return std::make_unique<PasteOutput>();
    }
  }

  std::unique_ptr<KeyOutput> TypeIntoTarget() {
    return std::make_unique<KeyOutput>(typing_, target_, std::exchange(has_typed_, true));
  }

  void Finish(PasteOutput& output) {
    const KXStatus status = output.Finish();
    if (first_failure_ == 0) first_failure_ = status;
  }

  bool PasteList(PasteOutput& output, const std::vector<std::string>& lines) const {
    for (const std::string& line : lines) PasteLine(output, line, column_);
    return !lines.empty();
  }

  // The clipboard and a file are served without these keys. After a failure they are left out too,
  // or Ctrl+V would paste whatever the clipboard held before.
  void TypeList(const std::string& key) {
    const std::vector<std::string> lines = section_.List(key);
    if (lines.empty() || !target_ || !CanTypeKeys() || first_failure_ != 0) return;
    const std::unique_ptr<KeyOutput> keys = TypeIntoTarget();
    PasteList(*keys, lines);
    Finish(*keys);
  }

  // Many programs take further keys while they fetch what Ctrl+V pastes, which takes them several
  // questions. What a person has typed meanwhile must not overtake the address.
  void AwaitFetching() const {
    int answered = AnsweredQuestions(), before = -1;
    for (int i = 0; i < kMostQuestions && answered != before; ++i) {
      RunWithServices([this] { TheDesktop().CatchesUp(*target_, kLongestAnswer); });
      before = std::exchange(answered, AnsweredQuestions());
    }
  }

  std::string KeyOfLine(const char* key) const { return key + std::to_string(line_number_); }

  // Blank lines wait here for something that follows them, so an address does not end with them.
  void FlushBlankLines() {
    for (const char character : std::exchange(blank_lines_, {})) {
      character == '\n' ? output_->NewLine() : output_->Text({&character, 1});
    }
  }

  void AddToLine(std::string_view text) {
    const bool starts_line = std::exchange(at_line_start_, false);
    if (starts_line) {
      column_ = 0;
      is_ignored_ = section_.IsOn(KeyOfLine("PasteIgnore"));
    }
    if (is_ignored_) return;

    const std::vector<std::string> selection =
        starts_line ? section_.ListForLine("PasteSelect", line_number_)
                    : std::vector<std::string>();
    const std::vector<std::string> conversion = section_.OwnList(KeyOfLine("PasteConvert"));
    is_blank_ = (starts_line || is_blank_) && selection.empty() && conversion.empty() &&
                kernel::Trim(text).empty();
    if (is_blank_) {
      blank_lines_ += text;
      column_ += text.size();
      return;
    }
    FlushBlankLines();
    PasteList(*output_, selection);
    if (starts_line && !conversion.empty() && kernel::IsTrue(conversion.front())) {
      PasteConverted(std::span(conversion).subspan(1), std::string(text));
    } else {
      PasteRaw(text);
    }
  }

  void EndLine() {
    if (!is_ignored_) {
      const std::vector<std::string> keys = section_.ListForLine("PasteLine", line_number_);
      const bool goes_on_below =
          keys.empty() || (keys.size() == 1 && kernel::EqualNoCase(keys.front(), "{Enter}"));
      if (is_blank_ && goes_on_below) {
        blank_lines_ += '\n';
      } else {
        FlushBlankLines();
        if (!PasteList(*output_, keys)) output_->NewLine();
      }
    }
    ++line_number_;
    at_line_start_ = true;
  }

  void PasteRaw(std::string_view text) {
    LogPasting(kHookLogDetail,
               kernel::Format("Paste Raw: %s (%zu)", std::string(text).c_str(), text.size()));
    output_->Text(text);
    column_ += text.size();
  }

  // The rules read "pattern = replacement". A line that fits none pastes nothing.
  void PasteConverted(std::span<const std::string> rules, const std::string& line) {
    const std::string unpadded(kernel::Trim(line));  // no pattern has blanks at its ends
    for (const std::string& rule : rules) {
      const size_t equals = rule.find('=');
      if (equals == rule.npos) continue;
      std::string pattern = rule.substr(0, equals);
      std::ranges::replace(pattern, '\t', ' ');
      kernel::TrimInPlace(pattern);

      const std::string replacement = rule.substr(kernel::SkipBlanks(rule, equals + 1));
      if (!replacement.empty() && KXStrMatch(pattern.c_str(), unpadded.c_str())) {
        return PasteReplacement(replacement, line);
      }
    }
  }

  void PasteReplacement(std::string_view replacement, const std::string& line) {
    constexpr std::string_view kWholeLine = "{match}";
    while (true) {
      const size_t match = kernel::FindNoCase(replacement, kWholeLine);
      const std::string_view piece = replacement.substr(0, match);
      PasteLine(*output_, piece, column_);
      column_ += piece.size();
      if (match == replacement.npos) return;
      PasteRaw(line);
      replacement.remove_prefix(match + kWholeLine.size());
    }
  }

  PasteSection section_;
  const std::optional<desktop::Window> target_;
  const TypingSettings typing_;
  std::unique_ptr<PasteOutput> output_ = std::make_unique<PasteOutput>();
  KXStatus first_failure_ = 0;
  bool has_typed_ = false;

  uint16_t line_number_ = 1;  // ignored lines count too
  uint16_t column_ = 0;
  bool at_line_start_ = true;
  bool is_ignored_ = false;
  bool is_blank_ = false;  // the line so far
  std::string blank_lines_;
};

std::unique_ptr<Paste>& RunningPaste() {
  static std::unique_ptr<Paste> paste;
  return paste;
}

}  // namespace
}  // namespace gui

KXStatus KXFmxPasteBegin(const char* section, const char* sub_section, KXWindow target) {
  KXIni ini = gui::KernelSettings();
  KXIniSetKeyPrefix(ini, kernel::OrEmpty(sub_section));
  KXIniSetMode(ini, ini.mode | kIniPlainKeysToo);
  gui::RunningPaste() = std::make_unique<gui::Paste>(
      gui::PasteSection{std::move(ini), kernel::OrEmpty(section)}, target);
  return gui::RunningPaste()->Begin() ? 1 : 0;
}

void KXFmxPasteText(const char* text) {
  if (gui::RunningPaste()) gui::RunningPaste()->Text(kernel::OrEmpty(text));
}

KXStatus KXFmxPasteEnd() {
  const std::unique_ptr<gui::Paste> paste = std::move(gui::RunningPaste());
  return paste ? paste->End() : 0;
}
