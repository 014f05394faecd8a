/*
 * Reads the written form of a condition by recursive descent into a tree, and evaluates such a
 * tree with tests that the caller supplies. Or-lists hold and-lists and those hold items, so "."
 * binds tighter than "+"; an item may open a new or-list in parentheses. The readers share one
 * view of the text and eat it from the front, and none steps back: one refusal ends the whole
 * parse.
 */
#include "engine/settings/condition_tree.h"

#include <algorithm>

#include "kernel/text/characters.h"

namespace settings {
namespace {

// Each "!", "(" and leaf takes a level: 49 "!" before a code are read, 50 are refused.
constexpr int kDeepestNesting = 50;  // trees are evaluated by recursion

class ConditionParser {
 public:
  explicit ConditionParser(std::string_view text) : text_(text) {}

  bool Whole(Condition& condition) {
    return Operands('+', ConditionKind::kOr, condition) && Next() == '\0';
  }

 private:
  char Next() {
    // Where only blanks are left the search gives npos, which min turns into the size, the most
    // that remove_prefix may take.
    text_.remove_prefix(std::min(text_.find_first_not_of(' '), text_.size()));
    return text_.empty() ? '\0' : text_[0];
  }
  bool Accept(char c) {
    if (Next() != c) return false;
    text_.remove_prefix(1);
    return true;
  }

  // Items joined by one operator; a single one stands for itself.
  bool Operands(char mark, ConditionKind kind, Condition& condition) {
    std::vector<Condition> parts;
    do {
      bool read = kind == ConditionKind::kOr
                      ? Operands('.', ConditionKind::kAnd, parts.emplace_back())
                      : Item(parts.emplace_back());
      if (!read) return false;
    } while (Accept(mark));
    if (parts.size() == 1) {
      condition = Condition(std::move(parts[0]));
    } else {
      // "P12+S11.P11" becomes kOr over P12 and a kAnd of S11 and P11.
      condition.kind = kind;
      condition.parts = std::move(parts);
    }
    return true;
  }

  bool Item(Condition& condition) {
    if (++depth_ > kDeepestNesting) return false;
    bool read = false;
    if (Accept('!')) {
      condition.kind = ConditionKind::kNot;
      // "!" takes one item only: "!P12.P11" means (!P12).P11.
      read = Item(condition.parts.emplace_back());
    } else if (Accept('(')) {
      read = Operands('+', ConditionKind::kOr, condition) && Accept(')');
    } else {
      read = Leaf(condition);
    }
    --depth_;
    return read;
  }

  bool Leaf(Condition& condition) {
    bool present = true;
    if (Accept('"')) {
      size_t end = text_.find('"');
      if (end == std::string_view::npos) return false;
      condition.kind = ConditionKind::kQualifier;
      condition.parts.emplace_back().text = text_.substr(0, end);
      text_.remove_prefix(end + 1);
    } else if (Next() == '*' || Next() == '1') {
      condition.text = text_.substr(0, 1);
      text_.remove_prefix(1);
    } else {
      size_t length = 0;
      while (length < text_.size() && IsCode(text_[length])) ++length;
      condition.text = text_.substr(0, length);
      text_.remove_prefix(length);
      present = length > 0;
      if (present && (!DDFParseElement(condition.text, condition.element).empty() ||
                      condition.element.object == kAnyElement)) {
        return false;
      }
    }
    // Without a code a leaf needs the ":": ":A" passes with empty text, "P11." is refused.
    if (!Accept(':')) return present;

    Condition judged;
    judged.kind = Next() == 'A' ? ConditionKind::kLetters : ConditionKind::kDigits;
    if (!Accept('A') && !Accept('N')) return false;
    judged.parts.push_back(std::move(condition));
    condition = std::move(judged);
    return true;
  }

  static bool IsCode(char c) { return kernel::IsLetter(c) || kernel::IsDigit(c) || c == '#'; }

  std::string_view text_;
  int depth_ = 0;
};

}  // namespace

bool ParseCondition(std::string_view text, Condition& condition) {
  // After a refusal the result may hold the part that was read, as P11 for "P11)".
  condition = {};
  return ConditionParser(text).Whole(condition);
}

}  // namespace settings

bool DDFEvaluateCondition(const settings::Condition& node, const settings::ConditionTests& tests) {
  using Kind = settings::ConditionKind;
  auto holds = [&](const settings::Condition& part) { return DDFEvaluateCondition(part, tests); };
  switch (node.kind) {
    case Kind::kAnd:
      // Stops at the first operand that fails, so leaves to its right are not tested and leave
      // nothing behind for a later ":A".
      return std::ranges::all_of(node.parts, holds);
    case Kind::kOr:
      return std::ranges::any_of(node.parts, holds);
    case Kind::kNot:
      return !holds(node.parts[0]);
    case Kind::kLetters:
    case Kind::kDigits:
      holds(node.parts[0]);
      return tests.leaf(node);
    case Kind::kQualifier:
      return tests.qualifier(node.parts[0]);
    case Kind::kLeaf:
      break;
  }
  return tests.leaf(node);
}
