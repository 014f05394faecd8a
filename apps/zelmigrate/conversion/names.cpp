#include "apps/zelmigrate/conversion/names.h"

#include "kernel/text/scanning.h"
#include "kernel/text/text.h"

namespace migration {

namespace {

constexpr size_t kMostIllegalCharacters = 50;

// What is said when a layout wants two different characters in the same place.
constexpr char kInitialConflict[] =
    "The character following an initial has already been set in this layout: '%c'\n"
    "               The current name definition conflicts: '%c'\n"
    "               The first definition will be used.";
constexpr char kSurnameConflict[] =
    "The character following a surname has already been set in this layout: '%c'\n"
    "               The current name token conflicts: '%c'\n"
    "               The first definition will be used.";

class NameReader {
 public:
  NameReader(Layout& layout, std::string_view definition)
      : layout_(layout), definition_(definition), at_(kNameStart.size()) {}

  std::string Convert() {
    while (at_ < definition_.size() && definition_[at_] != kNameEnd) TakeLetter(definition_[at_++]);

    const std::string quoted = "\"" + std::string(definition_) + "\"";
    if (!illegal_.empty()) {
      layout_.log.Warning("The name definition " + quoted +
                          "\n               contained the following illegal characters: \"" +
                          illegal_ + "\"");
    } else if (has_problem_) {
      layout_.log.Write("\n               The input name definition was: " + quoted);
    }
    return kernel::Join(elements_, " ");
  }

 private:
  void TakeLetter(char letter) {
    switch (letter) {
      case ' ':
      case '\t':
        break;
      case 'T':
        elements_.emplace_back("N23");
        break;
      case 'F':
        elements_.emplace_back("N21");
        if (!UseForename(layout_)) has_problem_ = true;
        break;
      case '1':
        elements_.emplace_back("N21");
        UseForenameInitial();
        TakeFollower(layout_.after_initial, kInitialConflict);
        break;
      case '2':
        elements_.emplace_back("N22");
        layout_.has_second_initial = true;
        TakeFollower(layout_.after_initial, kInitialConflict);
        break;
      case 'S':
        elements_.emplace_back("N11");
        TakeFollower(layout_.after_surname, kSurnameConflict);
        break;
      case '0':
        layout_.log.Error(
            "Surname initial (\"PERS~0~\") is not available in Zim V6.  Element omitted.");
        has_problem_ = true;
        break;
      default:
        if (illegal_.size() < kMostIllegalCharacters) illegal_ += letter;
    }
  }

  void UseForenameInitial() {
    if (!layout_.has_forename) {
      layout_.has_forename_initial = true;
      return;
    }
    Warn(
        "ForenameInitial and Forename cannot be used in the same layout\n"
        "               and Forename has already appeared; this occurrence of\n"
        "               ForenameInitial will be expanded to the full Forename.");
    if (kernel::CharAt(definition_, at_) == '.') ++at_;  // a whole forename takes no point
  }

  // A layout has one such character for all its initials, and one for its surnames. No
  // separator can hold a "}", which therefore counts as illegal.
  void TakeFollower(char& of_layout, const char* conflict) {
    const char follower = kernel::CharAt(definition_, at_);
    if (follower == '\0' || kernel::IsAmong(follower, "~TF012S \t}")) return;
    ++at_;
    if (of_layout == '\0') of_layout = follower;
    if (of_layout != follower) Warn(kernel::Format(conflict, of_layout, follower));
  }

  void Warn(const std::string& text) {
    layout_.log.Warning(text);
    has_problem_ = true;
  }

  Layout& layout_;
  const std::string_view definition_;
  size_t at_;
  std::vector<std::string> elements_;
  std::string illegal_;
  bool has_problem_ = false;
};

}  // namespace

std::string MIGConvertName(Layout& layout, std::string_view definition) {
  return NameReader(layout, definition).Convert();
}

bool UseForename(Layout& layout) {
  if (layout.has_forename_initial) {
    layout.log.Warning(
        "Forename and ForenameInitial cannot be used in the same layout\n"
        "               and ForenameInitial has already appeared; this occurrence of\n"
        "               Forename will be abbreviated.");
    return false;
  }
  layout.has_forename = true;
  return true;
}

}  // namespace migration
