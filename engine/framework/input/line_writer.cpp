/*
 * Turns an address typed in lines into one search text. The text is cut at the separator, filters
 * typed by hand are dropped, and a LineWriter takes the lines in order, appending finished terms
 * to one string and holding the sub-premise in another. Finish puts the held part behind the rest,
 * so it has to come after the last line. Quoting for whole-address engines shares only the cutting
 * into lines.
 */
#include "engine/framework/input/line_writer.h"

#include <utility>
#include <vector>

#include "engine/framework/base/flags.h"
#include "kernel/lasting.h"
#include "kernel/text/characters.h"
#include "kernel/text/text.h"

namespace framework {
namespace {

constexpr size_t kLongestTypedLine = 199;
constexpr size_t kLongestPending = 127;

// The result has at least one line, since the rest behind the last separator is added even when it
// is empty. The lines are views into the text, which has to outlive them.
std::vector<std::string_view> LinesOf(std::string_view text, char separator) {
  std::vector<std::string_view> lines;
  for (size_t end; (end = text.find(separator)) != std::string_view::npos;
       text.remove_prefix(end + 1)) {
    lines.push_back(text.substr(0, end));
  }
  lines.push_back(text);
  return lines;
}

// Filters come from the prompt set, never from the person who types.
std::string WithoutFilters(std::string_view line) {
  std::string kept;
  bool in_filter = false;
  for (char c : line.substr(0, kLongestTypedLine)) {
    // An "@" opens a filter and the next comma closes it. The comma itself is kept, so "Anytown@S,
    // NY" becomes "Anytown, NY" and still splits into two terms.
    in_filter = c == '@' || (in_filter && c != ',');
    if (!in_filter) kept += c;
  }
  return kept;
}

// "#12" becomes "# 12".
std::string WithNumberSignApart(std::string_view part) {
  std::string text;
  for (size_t i = 0; i < part.size(); ++i) {
    text += part[i];
    const bool begins_word = i == 0 || part[i - 1] == ' ';
    if (part[i] == '#' && begins_word && i + 1 < part.size() && kernel::IsDigit(part[i + 1]))
      text += ' ';
  }
  return text;
}

// A field is known to be for apartments by its example.
bool AsksForApartment(const settings::PromptLine& prompt) {
  return prompt.example.substr(0, 4).find("Apt") != std::string::npos;
}

class LineWriter {
 public:
  explicit LineWriter(const TypedLines& lines) : lines_(lines) {}

  void WriteLine(std::string line, size_t index) {
    // A line beyond the prompts gets a blank prompt: no flags, no filter and no example.
    const settings::PromptLine& prompt = index < lines_.prompts.size()
                                             ? lines_.prompts[index]
                                             : kernel::OfProcess<const settings::PromptLine>();
    if (lines_.us_rules != nullptr && (prompt.flags & settings::PromptLine::kUSAddressLine) != 0) {
      UsLine parts = SplitUsLine(*lines_.us_rules, line, prompt.further);
      line = std::move(parts.street);
      if (!parts.sub_premise.empty()) HoldBack(parts.sub_premise);
    }
    // A line may hold commas of its own, and each part of it then gets the same filter. Empty
    // parts leave no term.
    for (std::string_view part : kernel::Split(line, ',')) {
      if (!part.empty()) WritePart(part.substr(0, kLongestTypedLine), prompt);
    }
  }

  SearchInput Finish() const {
    if (pending_.empty()) return {text_, search_flag::kTypedInLines};
    // The text already ends in a comma when terms were written, so the held part follows a double
    // comma, as in "1 Main St,Anytown@T,,# 12,".
    return {text_ + "," + pending_, search_flag::kTypedInLines | search_flag::kPreferLastTerm};
  }

 private:
  void WritePart(std::string_view part, const settings::PromptLine& prompt) {
    const std::string ending = prompt.filter.empty() ? "," : "@" + prompt.filter + ",";
    if (lines_.us_rules == nullptr || !AsksForApartment(prompt)) {
      text_.append(part).append(ending);
      return;
    }
    // The field for apartments goes before a sub-premise that was found in the street's line.
    HoldBack("");
    // HoldBack with an empty term only closes what is pending with a comma. For "1 main st fl
    // 2|#12", "Floor 2" becomes "Floor 2," and moves into the text, and "# 12," is held in its
    // place.
    text_ += std::exchange(pending_, "");
    HoldBack(WithNumberSignApart(part) + ending);
  }

  void HoldBack(std::string_view term) {
    if (!pending_.empty() && pending_.back() != ',') pending_ += ',';
    // An empty term must not get this far with the aim of clearing: it leaves what is held as it
    // is. Longer text is cut at 127 characters, which can take the closing comma with it.
    if (!term.empty()) pending_ = pending_.append(term).substr(0, kLongestPending);
  }

  const TypedLines& lines_;
  std::string text_;
  std::string pending_;  // the sub-premise, which the search wants last
};

}  // namespace

SearchInput JoinTypedLines(const TypedLines& typed) {
  const std::vector<std::string_view> lines = LinesOf(typed.text, typed.separator);
  // A single line is passed on untouched, with its filters and without flags.
  if (typed.separator == 0 || lines.size() == 1) return {std::string(typed.text)};

  LineWriter writer(typed);
  size_t index = 0;
  if (typed.joins_first_two && typed.us_rules != nullptr) {
    const bool first_is_street =
        !typed.prompts.empty() &&
        (typed.prompts[0].flags & settings::PromptLine::kUSAddressLine) != 0;
    // The pair is one street line, so it takes the prompt that is marked for US addresses: the
    // first if that has the flag, otherwise the second. Later lines keep their own index, so their
    // prompts still match.
    writer.WriteLine(WithoutFilters(lines[0]) + " " + WithoutFilters(lines[1]),
                     first_is_street ? 0 : 1);
    index = 2;
  }
  for (; index < lines.size(); ++index) writer.WriteLine(WithoutFilters(lines[index]), index);
  return writer.Finish();
}

std::string QuotedLines(std::string_view text, char separator) {
  const std::vector<std::string_view> lines = LinesOf(text, separator);
  std::string quoted;
  for (size_t i = 0; i + 1 < lines.size(); ++i) quoted.append("\"").append(lines[i]).append("\",");
  return quoted.append(lines.back());
}

}  // namespace framework
