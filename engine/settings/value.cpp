/*
 * Turns the lines of one setting into numbers, words, element codes and rules. Value works on all
 * lines of a key, while Fields walks along a single text from separator to separator and reports
 * to its Value. Bad input does not interrupt the reading: the setting is refused, some harmless
 * value is returned, and whoever started the loading must look at the status at the end.
 */
#include "engine/settings/value.h"

#include <algorithm>

#include "kernel/error.h"
#include "kernel/logs/log.h"
#include "kernel/text/text.h"

namespace settings {
namespace {

// How many characters of the text are a number.
size_t ParseNumber(const std::string& text, uint32_t* number) {
  const char* end = nullptr;
  *number = static_cast<uint32_t>(KXStrToLong(text.c_str(), &end));
  return static_cast<size_t>(end - text.c_str());
}

std::string_view WordOf(const std::string& word) { return word; }
std::string_view WordOf(const TolerantWord& entry) { return entry.word; }

// Of equal words the first one stays.
template <typename Word>
void SortWords(std::vector<Word>& words) {
  // The sort has to be stable, or it would be chance which of several equal words comes first and
  // survives. It also brings equal words together, since std::unique only compares neighbours.
  std::ranges::stable_sort(words, [](const Word& a, const Word& b) {
    return kernel::CompareNoCase(WordOf(a), WordOf(b)) < 0;
  });
  auto same = [](const Word& a, const Word& b) {
    return kernel::EqualNoCase(WordOf(a), WordOf(b));
  };
  words.erase(std::unique(words.begin(), words.end(), same), words.end());
}

}  // namespace

bool IsNumber(std::string_view text, uint32_t* number) {
  // The whole text must be a number: "12" is one, "12x" is not. The target is written in both
  // cases and stays untouched only for an empty text.
  return !text.empty() && ParseNumber(std::string(text), number) == text.size();
}

void Loading::Refuse(const char* detail, KXStatus code) {
  // Only the first refusal counts and is reported. Readers go on after an error, and later
  // complaints may just follow from it.
  if (status != 0) return;
  refused = reading;
  status = KXReportError(code, detail);
}

bool Value::Flag() const { return kernel::IsTrue(First()); }

uint32_t Value::Number(uint32_t fallback) const {
  uint32_t number = 0;
  // Digits at the start are enough, so "12 m" gives 12. Without any, the setting is logged and the
  // fallback used, but the record is not refused, unlike in Fields::Number.
  if (ParseNumber(std::string(kernel::Trim(First())), &number) > 0) return number;
  KXLogMessage(kernel::Format("DDF: %s is not a number", name_.c_str()).c_str());
  return fallback;
}

std::string Value::Text(size_t limit) const { return First().substr(0, limit); }

std::vector<std::string> Value::TextLines(size_t limit) const {
  std::vector<std::string> texts;
  for (const std::string& line : lines_) {
    std::string_view text = kernel::Trim(line).substr(0, limit);
    // Blank lines are dropped, so positions in the result need not match the lines of the setting.
    if (!text.empty()) texts.emplace_back(text);
  }
  return texts;
}

std::vector<std::string> Value::List(size_t limit) const {
  std::vector<std::string> texts;
  for (const std::string& line : lines_) {
    for (std::string_view part : kernel::Split(line, ',')) {
      if (!part.empty()) texts.emplace_back(part.substr(0, limit));
    }
  }
  return texts;
}

// Accepts letters and numbers, parted by commas or spaces: "P S,3" gives 0, 3, 3. Order and
// duplicates are kept.
std::vector<uint16_t> Value::Objects() const {
  std::vector<uint16_t> objects;
  for (const std::string& part : List()) {
    for (std::string_view text : kernel::Split(part, ' ')) {
      if (text.empty()) continue;
      const int32_t object = text.size() == 1 ? DDFObjectFromLetter(text[0]) : -1;
      // A single digit is no object letter and so comes here too. A word that is no number is
      // refused by Fields and counts as 0.
      const uint32_t number = object >= 0 ? object : Fields(*this, text).Number();
      if (number >= kObjectLetters.size()) {
        Refuse();
        return {};
      }
      objects.push_back(static_cast<uint16_t>(number));
    }
  }
  return objects;
}

std::vector<DDFElementCode> Value::CodesInOrder() const {
  std::vector<DDFElementCode> codes;
  for (const std::string& line : lines_) {
    std::string_view rest = line;
    // A line of nothing but separators finds no position, and the minimum then removes all of it.
    rest.remove_prefix(std::min(rest.find_first_not_of(" ,"), rest.size()));
    while (!rest.empty()) {
      DDFElementCode code;
      rest = DDFParseElement(rest, code);
      // No element could be read. Stopping is necessary, since the rest may not have become
      // shorter and the loop would not end.
      if (code.object == kAnyElement) {
        Refuse();
        return codes;
      }
      codes.push_back(code);
    }
  }
  return codes;
}

ElementList Value::Codes() const {
  ElementList list;
  for (const DDFElementCode& code : CodesInOrder()) kernel::InsertElement(list, code);
  return list;
}

SLGRuleScript Value::Rule() const {
  SLGRuleScript script;
  // The compiler reports nothing itself, so its status is passed on to keep an ambiguous rule
  // apart from an invalid one. An empty value compiles to the empty rule.
  if (KXStatus status = CompileRule(First(), script); status != 0) Refuse(nullptr, status);
  return script;
}

WordList Value::ToleranceWords() const {
  DescriptorList lists = Descriptors();
  if (!lists.exact.empty()) Refuse();  // nobody asks for these words
  return {std::move(lists.plain), std::move(lists.tolerant)};
}

// A line is a word, its flags and an optional tolerance. "ROAD,SE" goes to both the plain and the
// exact words, and "ROAD" alone counts as S. F is refused unless the caller supplies a list for
// it.
DescriptorList Value::Descriptors(Words* floor_words) const {
  DescriptorList lists;
  for (const std::string& line : TextLines()) {
    Fields fields(*this, line);
    std::string word(fields.Next());
    std::string_view flags = fields.Next();
    if (flags.empty()) flags = "S";
    for (char flag : flags) {
      if (flag == 'S') {
        lists.plain.push_back(word);
      } else if (flag == 'E') {
        lists.exact.push_back(word);
      } else if (flag == 'F' && floor_words != nullptr) {
        floor_words->push_back(word);
      } else {
        Refuse();
      }
    }
    if (word.empty()) Refuse();
    // The rest is examined before Word consumes it; a tolerance adds the word to this list on top
    // of those its flags chose.
    if (!kernel::Trim(fields.Rest()).empty()) lists.tolerant.push_back({word, fields.Word()});
  }
  SortWords(lists.plain);
  SortWords(lists.exact);
  SortWords(lists.tolerant);
  if (floor_words != nullptr) SortWords(*floor_words);
  return lists;
}

std::string_view Fields::Next(char separator) {
  size_t end = rest_.find(separator);
  std::string_view field = kernel::Trim(rest_.substr(0, end));
  // Remembers the separator, not whether text is left: after "S11" in "S11," there is still an
  // empty field to come, in "S11" there is none.
  more_ = end != std::string_view::npos;
  rest_.remove_prefix(more_ ? end + 1 : rest_.size());
  return field;
}

uint32_t Fields::Number(char separator) {
  std::string_view field = Next(separator);
  uint32_t number = 0;
  // An empty field is a valid 0 here, while NeededNumber refuses it.
  if (!field.empty() && !IsNumber(field, &number)) value_.Refuse();
  return number;
}

uint32_t Fields::NeededNumber(char separator) {
  uint32_t number = 0;
  if (!IsNumber(Next(separator), &number)) value_.Refuse();
  return number;
}

uint32_t Fields::One(std::span<const Choice> choices, char separator) {
  // A field that is missing altogether gives 0 without complaint. One that is there has to match a
  // choice, even when it is empty.
  if (!More()) return 0;
  std::string_view field = Next(separator);
  for (const Choice& choice : choices) {
    if (kernel::EqualNoCase(choice.word, field)) return choice.value;
  }
  value_.Refuse();
  return 0;
}

DDFElementCode Fields::OptionalElement(char separator) {
  DDFElementCode code;
  // Text left over behind the element is refused.
  if (!DDFParseElement(Next(separator), code).empty()) value_.Refuse();
  return code;
}

DDFElementCode Fields::Element(char separator) {
  // Only a missing field may go without an element; an empty one is refused below.
  if (!More()) return {};
  DDFElementCode code = OptionalElement(separator);
  if (code.object == kAnyElement) value_.Refuse();
  return code;
}

}  // namespace settings
