// The kinds of value that settings have, and the one way to refuse a value. Nothing here knows a
// key.
#pragma once

#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "engine/settings/lists.h"
#include "engine/settings/rule_script.h"
#include "engine/settings/settings.h"

namespace settings {

// What became of a record so far. The first problem is reported and stays; readers go on harmlessly
// until someone asks.
struct Loading {
  KXStatus status = 0;
  DDFSettingPlace reading;        // what was looked for last
  DDFSettingPlace refused;        // and what that was at the first problem
  char allocating[96] = "DDF: ";  // and the setting being read, should memory run out

  bool Ok() const { return status == 0; }
  void Refuse(const char* detail, KXStatus code = kInvalidSetting);
};

// The value of one setting: its lines, and the name that an error gives.
class Value {
 public:
  Value(Loading& loading, std::string name, std::vector<std::string> lines)
      : loading_(&loading), name_(std::move(name)), lines_(std::move(lines)) {}

  const std::string& Name() const { return name_; }
  const std::vector<std::string>& Lines() const { return lines_; }
  const std::string& First() const { return lines_.front(); }
  // A value of its own for a part of this one; errors name this one.
  Value Part(std::string_view text) const { return {*loading_, name_, {std::string(text)}}; }
  // The value without its first line; it has no First().
  Value FurtherLines() const { return {*loading_, name_, {lines_.begin() + 1, lines_.end()}}; }
  // The same value under the name that its errors give.
  Value As(std::string name) const { return {*loading_, std::move(name), lines_}; }

  bool Ok() const { return loading_->Ok(); }
  // Without a detail the error names the setting.
  void Refuse(const char* detail = nullptr, KXStatus code = kInvalidSetting) const {
    loading_->Refuse(detail != nullptr ? detail : name_.c_str(), code);
  }

  bool Flag() const;
  // A value that is no number reads as the fallback and is logged.
  uint32_t Number(uint32_t fallback) const;
  // The first line, cut at the limit.
  std::string Text(size_t limit) const;
  // The lines without the empty ones.
  std::vector<std::string> TextLines(size_t limit = SIZE_MAX) const;
  // All parts between commas.
  std::vector<std::string> List(size_t limit = SIZE_MAX) const;
  // Objects by letter or number, between commas or blanks.
  std::vector<uint16_t> Objects() const;
  std::vector<DDFElementCode> CodesInOrder() const;
  ElementList Codes() const;
  SLGRuleScript Rule() const;
  WordList ToleranceWords() const;
  // With the words flagged F, when somebody asks for them.
  DescriptorList Descriptors(Words* floor_words = nullptr) const;

 private:
  Loading* loading_;
  std::string name_;
  std::vector<std::string> lines_;
};

// Whether the text is a number and nothing else.
bool IsNumber(std::string_view text, uint32_t* number);

// One of several words, read without regard to case.
struct Choice {
  std::string_view word;
  uint32_t value;
};
inline constexpr Choice kLeftRight[] = {{"Left", 1}, {"Right", 0}};
inline constexpr Choice kYesNo[] = {{"Yes", 1}, {"No", 0}};

// The fields of one line, taken from left to right. Fields left out at the end read as 0, as an
// empty text or as any element.
class Fields {
 public:
  Fields(const Value& value, std::string_view line) : value_(value), rest_(line) {}

  const Value& Setting() const { return value_; }
  bool More() const { return more_; }
  // All that has not been taken yet.
  std::string_view Rest() const { return rest_; }
  // The text up to the separator, which must follow unless the field is the last one.
  std::string_view Next(char separator = ',');
  std::string Text(size_t limit, char separator = ',') {
    return std::string(Next(separator).substr(0, limit));
  }
  uint32_t Number(char separator = ',');
  uint16_t Word(char separator = ',') { return static_cast<uint16_t>(Number(separator)); }
  // Refuses a number that is left out.
  uint32_t NeededNumber(char separator = ',');
  uint32_t One(std::span<const Choice> choices, char separator = ',');
  // An element code and nothing else.
  DDFElementCode Element(char separator = ',');
  // The field may be empty too, for any element.
  DDFElementCode OptionalElement(char separator = ',');

 private:
  const Value& value_;
  std::string_view rest_;
  bool more_ = true;
};

}  // namespace settings
