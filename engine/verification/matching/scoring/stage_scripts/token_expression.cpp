/*
 * Turns the text of an expression into a tree of SLGScriptExpr nodes and evaluates that tree on
 * one token. Parsing expands the variables, cuts the text at brackets and commas, lets
 * ReadOperator classify each word and lets AddOperator hang it below the innermost open operator.
 * Evaluation walks the tree recursively, with a fresh Evaluation for each call. Both have side
 * effects: parsing notes in the instance's tables which stage first needs a search for places, and
 * evaluation adds pending changes to tokens.
 */
#include "engine/verification/matching/scoring/stage_scripts/token_expression.h"

#include <algorithm>

#include "engine/verification/matching/core/text/text_tools.h"
#include "engine/verification/matching/core/text/token_text.h"
#include "engine/verification/matching/core/types/instance.h"
#include "kernel/error.h"
#include "kernel/text/scanning.h"
#include "kernel/text/text.h"

namespace matching {

// What a word of the script stands for. most_arguments decides the path: with 0 the node is a leaf
// and goes to TestToken, otherwise it stays open for arguments and goes to Combine. A new test has
// to be handled in the matching one of the two, since their default branches take it for kAlways
// or kChange.
struct TokenOperator {
  enum Test {
    kLeftOf,
    kRightOf,
    kNot,
    kAnd,
    kOr,
    kAlways,
    kHasUserItems,
    kHasDeterminedItems,
    kNumeric,
    kTextual,
    kPremiseWord,
    kStreetWord,
    kIsLeftmost,
    kIsRightmost,
    kMayBeItem,
    kIsOnlyItem,
    kLeftmost,
    kRightmost,
    kPostcode,
    kBadPostcode,
    kLonger,
    kShorter,
    kPlaceLookup,
    kPremiseOnly,
    kChange,
  };

  std::string_view word;  // empty: recognised by its form
  Test test;
  size_t most_arguments = 0;
  // Read only for kChange.
  TermChange change = {};
};

namespace {

// --- Parsing.

constexpr TokenOperator kNamedOperators[] = {
    {"LO", TokenOperator::kLeftOf, 1},
    {"RO", TokenOperator::kRightOf, 1},
    {"NOT", TokenOperator::kNot, 1},
    {"!", TokenOperator::kNot, 1},
    {"AE", TokenOperator::kNot, 1},
    {"AND", TokenOperator::kAnd, 10},
    {"OR", TokenOperator::kOr, 10},
    {"A", TokenOperator::kAlways},
    {"U", TokenOperator::kHasUserItems},
    {"B", TokenOperator::kHasDeterminedItems},
    {"N", TokenOperator::kNumeric},
    {"T", TokenOperator::kTextual},
    {"PF", TokenOperator::kPremiseWord},
    {"SD", TokenOperator::kStreetWord},
    {"ISL", TokenOperator::kIsLeftmost, 1},
    {"ISR", TokenOperator::kIsRightmost, 1},
    {"L", TokenOperator::kLeftmost, 1},
    {"R", TokenOperator::kRightmost, 1},
    {"POSTCODE", TokenOperator::kPostcode},
    {"BADPOSTCODE", TokenOperator::kBadPostcode},
    {"PREMONLY", TokenOperator::kPremiseOnly},
    {"LW", TokenOperator::kChange, 1, TermChange::kLastWord},
    {"FW", TokenOperator::kChange, 1, TermChange::kFirstWord},
    {"RN", TokenOperator::kChange, 1, TermChange::kRemoveNumber},
    {"LWP", TokenOperator::kChange, 1, TermChange::kLastWordAtPunctuation},
    {"DFW", TokenOperator::kChange, 1, TermChange::kDropFirstWord},
    {"DFTW", TokenOperator::kChange, 1, TermChange::kDropFirstTwoWords},
    {"DLW", TokenOperator::kChange, 1, TermChange::kDropLastWord},
    {"DLTW", TokenOperator::kChange, 1, TermChange::kDropLastTwoWords},
    {"CS", TokenOperator::kChange, 1, TermChange::kCountryRules},
    {"PC", TokenOperator::kChange, 1, TermChange::kCutPostcode},
};
// Words recognised by form have no place in the table of names. Nodes keep pointers to these
// constants, which therefore need static storage.
constexpr TokenOperator kMayBeItemWord{{}, TokenOperator::kMayBeItem};
constexpr TokenOperator kIsOnlyItemWord{{}, TokenOperator::kIsOnlyItem};
constexpr TokenOperator kLongerWord{{}, TokenOperator::kLonger};
constexpr TokenOperator kShorterWord{{}, TokenOperator::kShorter};
constexpr TokenOperator kPlaceLookupWord{{}, TokenOperator::kPlaceLookup};

// Longer text is cut without an error, both before the variables are expanded and after each pass.
constexpr size_t kLongestExpression = 2047;
constexpr size_t kLongestOperatorName = 31;
// Counts operators that are open for arguments at the same time. It also bounds the recursion of
// evaluating and printing.
constexpr size_t kDeepestExpression = 101;

// Replaces each $name from left to right. Inserted text goes straight to the result and is not
// scanned again, so a $ within it waits for the next pass. A name that no variable has loses only
// its $, by which $SD becomes SD.
std::string ExpandVariablesOnce(const DDFVelmoraSettings& settings, std::string_view text) {
  constexpr size_t kLongestName = 127, kLongestValue = 255;
  std::string expanded;
  for (size_t mark; (mark = text.find('$')) != std::string_view::npos;) {
    expanded += text.substr(0, mark);
    text.remove_prefix(mark + 1);

    // A name ends at the first character that is neither a letter nor an underscore, so digits
    // cannot be part of it.
    const std::string_view name =
        text.substr(0, SkipWhile(text, 0, [](char c) { return kernel::IsLetter(c) || c == '_'; }));
    for (const settings::ScriptVariable& variable : settings.scriptVars) {
      // The comparison heeds case, and the first variable that fits wins.
      if (std::string_view(variable.name).substr(0, kLongestName) != name) continue;
      expanded.append(variable.text, 0, kLongestValue);
      text.remove_prefix(name.size());
      break;
    }
  }
  return (expanded += text).substr(0, kLongestExpression);
}

KXStatus ExpandVariables(const DDFVelmoraSettings& settings, std::string& text) {
  constexpr int kMostPasses = 20;
  // Variables may refer to each other, even in a circle, and the limit on passes is what ends
  // that. A $ that is left after 20 passes is an error.
  for (int pass = 0; text.find('$') != std::string::npos; ++pass) {
    if (pass == kMostPasses) {
      return KXReportError(support::kInvalidScript, "SLG: Error parsing variable script");
    }
    text = ExpandVariablesOnce(settings, text);
  }
  return 0;
}

// A digit counted from 1, with 0 for any.
uint16_t ElementNumberOf(char digit) { return digit == '0' ? kAnyElement : digit - '1'; }

// Takes exactly a capital letter, two digits and a small n or e; unlike the named operators, the
// form heeds case. S11n becomes level 0 and tag 0 of its object, L00e any level and any tag.
bool ReadItemWord(std::string_view word, SLGScriptExpr& node) {
  const bool has_form = word.size() == 4 && word[0] == kernel::ToUpper(word[0]) &&
                        DDFObjectFromLetter(word[0]) >= 0 && kernel::IsDigit(word[1]) &&
                        kernel::IsDigit(word[2]) && (word[3] == 'n' || word[3] == 'e');
  if (!has_form) return false;

  node.kind = word[3] == 'n' ? &kMayBeItemWord : &kIsOnlyItemWord;
  node.element = {static_cast<uint16_t>(DDFObjectFromLetter(word[0])), ElementNumberOf(word[1]),
                  ElementNumberOf(word[2])};
  return true;
}

KXStatus ReadLengthWord(std::string_view word, SLGScriptExpr& node) {
  if (!kernel::IsDigit(word.back())) {
    return KXReportError(support::kInvalidScript, "SLG: Badly formatted length expression");
  }
  node.kind = kernel::StartsWithNoCase(word, "LEN>") ? &kLongerWord : &kShorterWord;
  // The check above makes the last run of digits reach the end of the word, so nothing but digits
  // is added up. The value is capped at each step and cannot overflow: LEN>70000 goes 7, 70, 700,
  // 7000, 65535.
  for (const char digit : word.substr(SLGFindDigits(word, Digits::kLastRun))) {
    node.length = std::min<uint32_t>(node.length * 10 + (digit - '0'), UINT16_MAX);
  }
  return 0;
}

// The word without its "PL".
KXStatus ReadPlaceLookup(std::string_view word, uint16_t stage, PlaceSearchStages& searches,
                         SLGScriptExpr& node) {
  // The caller has made sure that an n or e is left at the end. PL_DATAL2e arrives as _DATAL2e: e
  // asks for a chosen place, _DATA sets uses_positions, and L2 gives level 1.
  const bool chosen = kernel::ToLower(word.back()) == 'e';
  word.remove_suffix(1);
  constexpr std::string_view kData = "_DATA";
  node.kind = &kPlaceLookupWord;
  node.uses_positions = kernel::StartsWithNoCase(word, kData);
  if (node.uses_positions) word.remove_prefix(kData.size());

  // Points to the search that this look-up depends on; the special forms below redirect it.
  std::optional<uint16_t>* first_stage = &searches.places;
  if (kernel::EqualNoCase(word, "PNRL")) {
    node.place_status = PlaceStatus::kLocalityNotNeeded;
    first_stage = &searches.not_needed;
  } else if (kernel::EqualNoCase(word, "BL")) {
    node.place_status = PlaceStatus::kBordering;
    first_stage = &searches.bordering;
  } else if (word.size() == 2 && DDFObjectFromLetter(word[0]) >= 0 && kernel::IsDigit(word[1])) {
    node.element = {static_cast<uint16_t>(DDFObjectFromLetter(word[0])), ElementNumberOf(word[1])};
  } else {
    // A word that begins with PL and ends in n or e must be a look-up. Unlike other unknown words
    // it is refused, not passed over.
    return KXReportError(support::kInvalidScript,
                         "SLG: Place-lookup expression is formatted badly");
  }

  // The bits add up and evaluation demands all of them: PLPNRLe needs kLocalityNotNeeded together
  // with kPlaceChosen.
  if (node.element.object == datafiles::kPostcode) {
    node.place_status |= chosen ? PlaceStatus::kPostcodeChosen : PlaceStatus::kPostcodeHit;
  } else {
    node.place_status |= chosen ? PlaceStatus::kPlaceChosen : PlaceStatus::kPlaceHit;
  }
  // The stage that is parsed first stays, so scripts have to be parsed in the order of their
  // stages for this to be the earliest one.
  if (!first_stage->has_value()) *first_stage = stage;
  return 0;
}

// Leaves the node without a kind when the word is no operator.
KXStatus ReadOperator(std::string_view word, uint16_t stage, PlaceSearchStages& searches,
                      SLGScriptExpr& node) {
  // Kept for messages and traces; the look-up below uses the whole word.
  node.name = word.substr(0, kLongestOperatorName);
  for (const TokenOperator& named : kNamedOperators) {
    if (!kernel::EqualFold(word, named.word)) continue;
    node.kind = &named;
    return 0;
  }
  if (ReadItemWord(word, node)) return 0;
  if (kernel::StartsWithNoCase(word, "LEN>") || kernel::StartsWithNoCase(word, "LEN<")) {
    return ReadLengthWord(word, node);
  }

  // Empty words get here too, for instance the one between ")" and "," in AND(NOT(A),B), and end
  // without a kind.
  const char last = word.empty() ? '\0' : kernel::ToLower(word.back());
  const bool is_lookup = kernel::StartsWithNoCase(word, "PL") && (last == 'n' || last == 'e');
  return is_lookup ? ReadPlaceLookup(word.substr(2), stage, searches, node) : 0;
}

// `open` holds the operators whose arguments are being read, the innermost last.
KXStatus AddOperator(SLGScriptExpr node, SLGScriptExpr& root, std::vector<SLGScriptExpr*>& open) {
  // With nothing open the node becomes the root, so a second expression at the top replaces the
  // first: "A,B" reads as B.
  SLGScriptExpr* added = &root;
  if (!open.empty()) {
    SLGScriptExpr& parent = *open.back();
    if (parent.arguments.size() == parent.kind->most_arguments) {
      return KXReportError(support::kInvalidScript, "SLG: Too many arguments for " + parent.name);
    }
    // Growing the vector may move the earlier arguments of this parent. No pointer in `open`
    // suffers, because those arguments are closed by now and only the parent and its ancestors are
    // still open.
    added = &parent.arguments.emplace_back();
  }
  *added = std::move(node);
  if (added->kind->most_arguments == 0) return 0;

  if (open.size() == kDeepestExpression) {
    return KXReportError(support::kInvalidScript, "SLG: Parsing stack full");
  }
  // An operator is open from its word on. The "(" that follows merely ends the word.
  open.push_back(added);
  return 0;
}

// --- Evaluating.

bool HasTwoLettersInARow(std::string_view text) {
  return std::ranges::adjacent_find(text, [](char a, char b) {
           return kernel::IsAnyLetter(a) && kernel::IsAnyLetter(b);
         }) != text.end();
}

// A token's items from the caller's layout take precedence; the determined ones count only when
// the caller gave none. With any level and any tag the question is about the object alone, which
// the token answers itself.
bool HasItem(const SLGToken& token, const DDFElementCode& wanted, bool only) {
  if (wanted.level == kAnyElement && wanted.tag == kAnyElement) {
    return only ? token.IsOnly(wanted.object) : token.MayBe(wanted.object);
  }
  const auto& items = token.user.mask != 0 ? token.user.items : token.determined.items;
  const auto agrees = [&](const DDFElementCode& item) {
    return kernel::ElementsAgree(item, wanted);
  };
  return only ? std::ranges::all_of(items, agrees) : std::ranges::any_of(items, agrees);
}

bool AnswersPlaceLookup(SLGToken& token, const SLGScriptExpr& node) {
  const DDFElementCode& element = node.element;
  const bool has_group = element.object == kAnyElement ||
                         SLGFindDataGroup(token, element.object, element.level) != nullptr;
  // All the bits asked for must be set, not just one of them.
  if (!has_group || (token.place_status & node.place_status) != node.place_status) return false;

  if (node.uses_positions) token.pending_changes |= ChangeBit(TermChange::kPlacePositions);
  return true;
}

// Holds the budget of nodes for one question about one token. The index must be that of an
// existing token, as it is used unchecked.
class Evaluation {
 public:
  explicit Evaluation(SLGInstance& instance)
      : instance_(instance), tokens_(instance.request.tokens) {}

  // 1 or 0; for L and R the index of a token.
  uint16_t Value(const SLGScriptExpr& node, size_t index) {
    if (node.kind == nullptr || nodes_left_ == 0) return 0;
    --nodes_left_;
    return node.kind->most_arguments == 0 ? TestToken(node, tokens_[index]) : Combine(node, index);
  }

 private:
  // 0 is the index of the first token, so finding none needs a value of its own.
  static constexpr uint16_t kNoToken = 0xFFFF;

  // A missing argument counts as 0, so a bare NOT holds.
  uint16_t Argument(const SLGScriptExpr& node, size_t index) {
    return node.arguments.empty() ? 0 : Value(node.arguments.front(), index);
  }

  // Evaluates the argument on one token after another up to the first hit. Changes that the
  // argument asks for land on the tokens it is evaluated on, not only on the one that the question
  // is about.
  uint16_t FindToken(const SLGScriptExpr& node, bool from_left) {
    for (size_t i = 0; i < tokens_.size(); ++i) {
      const size_t index = from_left ? i : tokens_.size() - 1 - i;
      if (Argument(node, index) != 0) return static_cast<uint16_t>(index);
    }
    return kNoToken;
  }

  uint16_t Combine(const SLGScriptExpr& node, size_t index) {
    uint32_t& pending = tokens_[index].pending_changes;
    // Remembered so that changes added by an argument that merely locates a token can be taken
    // back.
    const uint32_t pending_before = pending;
    const auto holds = [&](const SLGScriptExpr& argument) { return Value(argument, index) != 0; };

    switch (const TokenOperator::Test test = node.kind->test) {
      case TokenOperator::kNot:
        return Argument(node, index) == 0;
      case TokenOperator::kAnd:
        // Stops at the first argument that fails, while changes from those before it stay pending.
        // OR likewise stops at the first that holds, so the order of arguments decides which
        // changes are asked for.
        return std::ranges::all_of(node.arguments, holds);
      case TokenOperator::kOr:
        return std::ranges::any_of(node.arguments, holds);
      case TokenOperator::kLeftmost:
        return FindToken(node, true);
      case TokenOperator::kRightmost:
        return FindToken(node, false);
      case TokenOperator::kLeftOf:
      case TokenOperator::kRightOf: {
        const uint16_t other = Argument(node, index);
        // The argument describes another token, so what it asked of this one must not remain.
        pending = pending_before;
        // Without the first test LO would hold for every token when none is found, because 0xFFFF
        // lies behind them all. With the postcode at index 3, LO(L(POSTCODE)) holds for 0 to 2.
        return other != kNoToken &&
               (test == TokenOperator::kLeftOf ? index < other : index > other);
      }
      case TokenOperator::kIsLeftmost:
      case TokenOperator::kIsRightmost: {
        const uint16_t found = FindToken(node, test == TokenOperator::kIsLeftmost);
        if (found == kNoToken) pending = pending_before;
        return found == index;
      }
      default:
        // The change is added only after the argument holds, so nested ones gather from the
        // inside: CS(FW(LW(SD))) leaves three changes on a street token and none on others.
        if (Argument(node, index) == 0) return 0;
        pending |= ChangeBit(node.kind->change);
        return 1;
    }
  }

  bool TestToken(const SLGScriptExpr& node, SLGToken& token) {
    const std::string& text = token.filtered_text;
    switch (node.kind->test) {
      case TokenOperator::kHasUserItems:
        return token.user.mask != 0;
      case TokenOperator::kHasDeterminedItems:
        return token.determined.mask != 0;
      case TokenOperator::kNumeric:
        // Digits of a postcode do not count, nor those of a token that can only be a PO box.
        return kernel::HasDigit(text) && token.postcode == PostcodeMark::kNone &&
               !token.IsOnly(datafiles::kPoBox);
      case TokenOperator::kTextual:
        return token.objects != 0 && HasTwoLettersInARow(text);
      case TokenOperator::kPremiseWord:
        return token.objects != 0 && SLGTextHasPremiseDescriptor(instance_, text);
      case TokenOperator::kStreetWord:
        if (token.objects == 0 || !SLGTextHasStreetDescriptor(instance_, text)) return false;
        // Stays set on the token even if the expression around it turns out false.
        token.has_street_descriptor |= instance_.options.Country().villages_are_addresses;
        return true;
      case TokenOperator::kMayBeItem:
        return HasItem(token, node.element, false);
      case TokenOperator::kIsOnlyItem:
        return HasItem(token, node.element, true);
      case TokenOperator::kPostcode:
        return token.postcode == PostcodeMark::kRecognised;
      case TokenOperator::kBadPostcode:
        return token.postcode == PostcodeMark::kBad;
      case TokenOperator::kLonger:
        // Strict, as is the test below: a term of exactly this length passes neither.
        return token.term_text.size() > node.length;
      case TokenOperator::kShorter:
        return token.term_text.size() < node.length;
      case TokenOperator::kPlaceLookup:
        return AnswersPlaceLookup(token, node);
      case TokenOperator::kPremiseOnly:
        return SLGTextIsPremiseOnly(instance_, text);
      // Only kAlways gets this far.
      default:
        return true;
    }
  }

  SLGInstance& instance_;
  Tokens& tokens_;
  // Each L, R, ISL or ISR within another multiplies the work by the number of tokens. No expression
  // that means something comes near this bound; what lies beyond it is false.
  uint32_t nodes_left_ = 100'000;
};

}  // namespace
}  // namespace matching

// A failure while reading words leaves a partial tree in the expression and may already have noted
// a search for places, so the result is of use only when 0 is returned.
KXStatus SLGParseScript(SLGInstance& instance, std::string_view text, uint16_t stage,
                        SLGScriptExpr* expression) {
  std::string expanded(text.substr(0, matching::kLongestExpression));
  RETURN_IF_ERROR(matching::ExpandVariables(instance.Settings(), expanded));

  *expression = {};
  std::vector<SLGScriptExpr*> open;
  // "AND(T, not(PF),B)" is read as AND, T, not, PF, an empty word, and B.
  for (size_t start = 0; start < expanded.size();) {
    const size_t end = std::min(expanded.find_first_of("(,)", start), expanded.size());
    const std::string_view word =
        kernel::Trim(std::string_view(expanded).substr(start, end - start));
    start = end + 1;

    SLGScriptExpr node;
    RETURN_IF_ERROR(matching::ReadOperator(word, stage, instance.tables.place_searches, node));
    if (node.kind != nullptr) {
      RETURN_IF_ERROR(matching::AddOperator(std::move(node), *expression, open));
    }
    // At the end of the text this reads the string's closing null, which is allowed. Operators
    // that are still open then count as closed.
    if (expanded[end] != ')') continue;
    if (open.empty()) return KXReportError(support::kInvalidScript, "SLG: Parsing stack empty");
    open.pop_back();
  }

  if (instance.trace.Scripts()) {
    instance.trace.Write("\n");
    SLGScriptPrintExpression(instance, *expression);
    instance.trace.Write("\n");
  }
  return 0;
}

// Each call has the full budget of nodes, so a costly question about one token does not affect the
// next.
bool SLGScriptHolds(SLGInstance& instance, const SLGScriptExpr& expression, size_t token) {
  return matching::Evaluation(instance).Value(expression, token) != 0;
}

// Writes the names as the script spelled them, with variables already replaced.
void SLGScriptPrintExpression(const SLGInstance& instance, const SLGScriptExpr& expression) {
  instance.trace.Write(expression.name);
  if (expression.arguments.empty()) return;

  const char* before = "(";
  for (const SLGScriptExpr& argument : expression.arguments) {
    instance.trace.Write(before);
    SLGScriptPrintExpression(instance, argument);
    before = ", ";
  }
  instance.trace.Write(")");
}
