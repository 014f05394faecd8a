// A script is read from left to right, and each operator joins the result so far with the one item
// behind it. There is no precedence, as a group holds only one kind of operator. Once the result of
// a group is known its rest is passed over, unless RuleEval or the trace asks for all of it:
//
//   (L21M+C11E).S11X      is traced as      (1+0).1      or, with RuleEval=L, as      (1+<?>).1
//
// Behind the result the trace names the item that decided it, as the settings write it.
//
// Some tests also lower the confidence or change the record. So that tracing changes no result,
// what is evaluated only for the trace is evaluated without those effects.
#include "engine/verification/matching/scoring/position/rule_evaluation.h"

#include "engine/verification/matching/core/types/instance.h"
#include "engine/verification/matching/scoring/position/rule_tests.h"

namespace matching {
namespace {

class ScriptRunner {
 public:
  ScriptRunner(const SLGInstance& instance, std::span<const uint8_t> script,
               const SLGScriptContext& context)
      : instance_(instance),
        script_(script),
        context_(context),
        tracing_(context.trace && instance.trace.Detail()) {}

  // Up to the close of the group, which is left to be read.
  bool SLGScriptEvaluateGroup() {
    bool result = false;
    while (!AtGroupEnd()) {
      const uint8_t mark = script_[at_];
      if (mark != settings::kRuleOr && mark != settings::kRuleAnd) {
        result = ItemThatCounts();
        continue;
      }
      ++at_;
      if (depth_ == 0) joined_by_ = mark;
      Show(mark);
      const bool is_decided = result == (mark == settings::kRuleOr);
      if (is_decided) {
        PassOverOperand();
      } else {
        result = ItemThatCounts();
      }
    }
    return result;
  }

  // Of a rule that holds the alternative that does, of one that fails the condition that does.
  // Empty for a rule of a single item, and where all of them made the result.
  std::span<const uint8_t> DecidedBy(bool result) const {
    const bool by_one = joined_by_ != 0 && result == (joined_by_ == settings::kRuleOr);
    const auto [begin, end] = last_that_counted_;
    return by_one ? script_.first(std::min(end, script_.size())).subspan(begin)
                  : std::span<const uint8_t>();
  }

 private:
  static constexpr size_t kTermSize = 5, kFlagItemSize = 2;
  static constexpr uint8_t kUnitedStatesFlag = 25;
  static constexpr int kDeepestItem = 128;  // groups and negations within each other

  bool AtGroupEnd() const { return at_ >= script_.size() || script_[at_] == settings::kRuleClose; }

  // The items behind one that has decided the group are only passed over.
  bool ItemThatCounts() {
    const size_t begin = at_;
    const bool result = Item();
    if (depth_ == 0) last_that_counted_ = {begin, at_};
    return result;
  }

  bool Item() {
    if (AtGroupEnd() || depth_ == kDeepestItem) {
      if (!AtGroupEnd()) at_ = script_.size();
      return false;
    }
    const uint8_t mark = script_[at_];
    if (mark != settings::kRuleOpen && mark != settings::kRuleNot) return Term();

    ++at_;
    ++depth_;
    Show(mark);
    const bool result = mark == settings::kRuleNot ? !Item() : SLGScriptEvaluateGroup();
    if (mark == settings::kRuleOpen && at_ < script_.size()) Show(script_[at_++]);
    --depth_;
    return result;
  }

  // Takes the bytes of a term or flag item; none when the script ends within it.
  std::span<const uint8_t> TakeTerm() {
    const size_t size = SizeOf(script_[at_]);
    at_ += size;
    return at_ <= script_.size() ? script_.subspan(at_ - size, size) : std::span<const uint8_t>();
  }

  bool Term() {
    const std::span<const uint8_t> bytes = TakeTerm();
    bool result = false;
    if (bytes.size() == kFlagItemSize) {
      result = bytes[1] == kUnitedStatesFlag && context_.match != nullptr &&
               context_.match->usa.premise_range;
    } else if (bytes.size() == kTermSize) {
      result = TermHolds(instance_, context_, ElementOfRuleBytes(bytes),
                         static_cast<RuleTest>(bytes.back()), effects_);
    }
    if (tracing_) instance_.trace.Write(result ? "1" : "0");
    return result;
  }

  void PassOverOperand() {
    const protocol::RuleEvaluation wish = instance_.options.RuleEval;
    if (wish == protocol::RuleEvaluation::kEager) {
      Item();
    } else if (tracing_ && wish != protocol::RuleEvaluation::kLazy) {
      const RuleEffects before = std::exchange(effects_, RuleEffects::kNone);
      Item();
      effects_ = before;
    } else {
      SkipRestOfGroup();
    }
  }

  void SkipRestOfGroup() {
    if (tracing_) instance_.trace.Write("<");
    size_t at = at_;  // most of a script is passed over, so this is quick
    for (int open = 0; at < script_.size();) {
      const uint8_t mark = script_[at];
      if (mark == settings::kRuleClose && open-- == 0) break;
      open += mark == settings::kRuleOpen;
      at += SizeOf(mark);
      Show(mark);
    }
    at_ = at;
    if (tracing_) instance_.trace.Write(">");
  }

  static bool IsTerm(uint8_t mark) {
    return mark < settings::kRuleOpen || mark > settings::kRuleNot;
  }
  static size_t SizeOf(uint8_t mark) {
    if (!IsTerm(mark)) return 1;
    return mark == settings::kRuleFlagItem ? kFlagItemSize : kTermSize;
  }

  // A term that is passed over is shown as "?".
  void Show(uint8_t mark) const {
    constexpr std::string_view kMarks = "()+.!";  // from kRuleOpen on
    if (!tracing_) return;
    instance_.trace.Write(IsTerm(mark) ? "?" : kMarks.substr(mark - settings::kRuleOpen, 1));
  }

  const SLGInstance& instance_;
  const std::span<const uint8_t> script_;
  const SLGScriptContext& context_;
  const bool tracing_;
  size_t at_ = 0;
  int depth_ = 0;
  // Of the outermost group: the mark between its items, and the last one that was not passed over.
  uint8_t joined_by_ = 0;
  std::pair<size_t, size_t> last_that_counted_;
  RuleEffects effects_ = RuleEffects::kApply;
};

}  // namespace

DDFElementCode ElementOfRuleBytes(std::span<const uint8_t> bytes) {
  auto number = [&](size_t at) -> uint16_t {
    return bytes[at] == settings::kRuleAny ? kAnyElement : bytes[at];
  };
  return {bytes[0], number(1), number(2), number(3)};
}

bool RuleHolds(const SLGInstance& instance, std::string_view name, std::span<const uint8_t> script,
               const SLGScriptContext& context) {
  const Trace& trace = instance.trace;
  const bool tracing = context.trace && trace.Detail();
  if (tracing) trace.Print("%.*s=", static_cast<int>(name.size()), name.data());
  ScriptRunner runner(instance, script, context);
  const bool holds = script.empty() || runner.SLGScriptEvaluateGroup();
  if (!tracing) return holds;
  trace.Write(holds ? " = 1\n" : " = 0\n");
  const std::span<const uint8_t> reason = runner.DecidedBy(holds);
  if (!reason.empty()) {
    trace.Print("  It %s: %s\n", holds ? "holds" : "fails", settings::RuleText(reason).c_str());
  }
  return holds;
}

}  // namespace matching

bool SLGEvaluateScript(const SLGInstance& instance, std::span<const uint8_t> script,
                       const SLGScriptContext& context) {
  return script.empty() ||
         matching::ScriptRunner(instance, script, context).SLGScriptEvaluateGroup();
}
