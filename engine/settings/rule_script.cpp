#include "engine/settings/rule_script.h"

#include <algorithm>

#include "engine/settings/settings.h"
#include "kernel/bytes.h"
#include "kernel/element_code.h"
#include "kernel/text/characters.h"
#include "kernel/text/scanning.h"

namespace settings {
namespace {

// By number; two tests have no letter and are written "[21]" and "[25]".
constexpr std::string_view kTests = "MECFNOPXYAZRIUDLTVQSB HKJ GW";
constexpr uint8_t kUnitedStatesFlag = 25;

// Scripts travel with a length of 16 bits, and groups are evaluated by recursion.
constexpr size_t kLongestScript = 0xFFFF;
constexpr int kDeepestGroup = 50;

class RuleCompiler {
 public:
  RuleCompiler(std::string_view text, SLGRuleScript& script) : script_(script) {
    std::ranges::copy_if(text, std::back_inserter(text_),
                         [](char c) { return !kernel::IsSpace(c); });
  }

  KXStatus Rule() {
    if (text_.empty()) return 0;
    return Finish(Group());
  }

  KXStatus StreetTypeCheck() {
    if (text_.empty()) return 0;
    KXStatus status = text_[0] == ':' ? 0 : Group();
    if (status == 0 && !Accept(':', kRuleColon)) status = kInvalidRule;
    while (status == 0) {
      status = Accept('%', kRuleRule) ? Group() : Element();
      if (!Accept(',', kRuleSeparator) && !Accept(';', kRuleSeparator)) break;
    }
    return Finish(status);
  }

 private:
  char Next() const { return place_ < text_.size() ? text_[place_] : '\0'; }

  bool Accept(char c, uint8_t code) {
    if (Next() != c) return false;
    ++place_;
    script_.push_back(code);
    return true;
  }

  KXStatus Finish(KXStatus status) {
    if (status == 0 && (place_ < text_.size() || script_.size() > kLongestScript)) {
      status = kInvalidRule;
    }
    if (status != 0) script_.clear();
    return status;
  }

  KXStatus Group() {
    KXStatus status = Item();
    char kind = '\0';
    while (status == 0 && (Next() == '.' || Next() == '+')) {
      if (kind != '\0' && kind != Next()) return kAmbiguousRule;
      kind = Next();
      Accept(kind, kind == '.' ? kRuleAnd : kRuleOr);
      status = Item();
    }
    return status;
  }

  KXStatus Item() {
    Accept('!', kRuleNot);
    if (Accept('(', kRuleOpen)) {
      if (++depth_ > kDeepestGroup) return kInvalidRule;
      KXStatus status = Group();
      --depth_;
      if (status != 0) return status;
      return Accept(')', kRuleClose) ? 0 : kInvalidRule;
    }
    if (Next() == '[') {
      script_.push_back(kRuleFlagItem);
      return Number() && script_.back() == kUnitedStatesFlag ? 0 : kInvalidRule;
    }
    KXStatus status = Element();
    return status != 0 ? status : Test();
  }

  // Only digits are positions here: the letters behind them are tests.
  KXStatus Element() {
    int32_t object = DDFObjectFromLetter(Next());
    if (object < 0) return kInvalidRule;
    ++place_;
    script_.push_back(static_cast<uint8_t>(object));
    for (int part = 0; part < 3; ++part) {
      if (kernel::IsDigit(Next())) {
        int position = text_[place_++] - '1';
        script_.push_back(position < 0 ? kRuleAny : static_cast<uint8_t>(position));
      } else if (part == 2) {
        script_.push_back(kRuleAny);
      } else {
        return kInvalidRule;
      }
    }
    return 0;
  }

  KXStatus Test() {
    if (Next() == '[') return Number() && script_.back() < kTests.size() ? 0 : kInvalidRule;
    int32_t test = RuleTest(Next());
    if (test < 0) return kInvalidRule;
    ++place_;
    script_.push_back(static_cast<uint8_t>(test));
    return 0;
  }

  // "[n]", one or two digits.
  bool Number() {
    size_t end = text_.find(']', place_);
    if (end == std::string::npos) return false;
    std::string_view digits = std::string_view(text_).substr(place_ + 1, end - place_ - 1);
    if (!kernel::AreDigits(digits) || digits.size() > 2) return false;
    int number = 0;
    for (char digit : digits) number = number * 10 + (digit - '0');
    script_.push_back(static_cast<uint8_t>(number));
    place_ = end + 1;
    return true;
  }

  std::string text_;
  size_t place_ = 0;
  int depth_ = 0;
  SLGRuleScript& script_;
};

}  // namespace

int32_t RuleTest(char letter) {
  size_t test = kernel::IsLetter(letter) ? kTests.find(kernel::ToUpper(letter)) : std::string::npos;
  return test == std::string::npos ? -1 : static_cast<int32_t>(test);
}

std::string RuleText(std::span<const uint8_t> script) {
  constexpr std::string_view kMarks = "()+.!";  // from kRuleOpen on
  std::string text;
  ByteReader bytes(script);
  while (bytes.Ok() && bytes.Remaining() > 0) {
    const uint8_t code = bytes.U8();
    if (code >= kRuleOpen && code <= kRuleNot) {
      text += kMarks[code - kRuleOpen];
      continue;
    }
    if (code < kObjectLetters.size()) {
      text += kObjectLetters[code];
      for (int part = 0; part < 3; ++part) {
        const uint8_t position = bytes.U8();
        if (position != kRuleAny || part < 2) text += std::to_string((position + 1) % 256);
      }
    }
    const uint8_t test = bytes.U8();
    const bool has_letter = code != kRuleFlagItem && test < kTests.size() && kTests[test] != ' ';
    text += has_letter ? std::string(1, kTests[test]) : "[" + std::to_string(test) + "]";
  }
  return text;
}

KXStatus CompileRule(std::string_view text, SLGRuleScript& script) {
  script.clear();
  return RuleCompiler(text, script).Rule();
}

bool IsWellFormedRule(std::span<const uint8_t> script) {
  constexpr size_t kTermSize = 5;
  ByteReader bytes(script);
  int depth = 0;
  bool wants_item = true, negated = false;
  while (bytes.Ok() && bytes.Remaining() > 0) {
    const uint8_t code = bytes.U8();
    if (!wants_item) {
      wants_item = code == kRuleAnd || code == kRuleOr;
      if (!wants_item && (code != kRuleClose || --depth < 0)) return false;
    } else if (code == kRuleNot) {
      if (negated) return false;
    } else if (code == kRuleOpen) {
      if (++depth > kDeepestGroup) return false;
    } else if (code == kRuleFlagItem) {
      if (bytes.U8() != kUnitedStatesFlag) return false;
      wants_item = false;
    } else {
      bytes.Skip(kTermSize - 2);
      if (code >= kObjectLetters.size() || bytes.U8() >= kTests.size()) return false;
      wants_item = false;
    }
    negated = code == kRuleNot;
  }
  return script.empty() || (bytes.Ok() && depth == 0 && !wants_item);
}

KXStatus CompileStreetTypeCheck(std::string_view text, SLGRuleScript& script) {
  script.clear();
  return RuleCompiler(text, script).StreetTypeCheck();
}

}  // namespace settings
