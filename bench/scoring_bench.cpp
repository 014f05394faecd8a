// The scoring of one position, which a verification does for every street and house that it looks
// at. The counter `allocations` must stay at 0.
#include <benchmark/benchmark.h>

#include <vector>

#include "bench/allocations.h"
#include "engine/verification/matching/scoring/position/leftovers.h"
#include "engine/verification/matching/testing/scoring_rig.h"

namespace {

enum class Work { kScore, kScoreAfresh, kJudge };

// The buildings of one street, each with a run of flats, as a search below that street meets them.
std::vector<LL2Data> Buildings() {
  std::vector<LL2Data> records;
  for (const char* name : {"Rose", "Market", "Carlton", "Ivy", "Maltings", "Station", "Mill"}) {
    for (int number = 20; number < 30; ++number) {
      records.push_back(datafiles::TestRecord(
          std::string("P12:") + name + " House; P11:" + std::to_string(number) +
          "; C11:AB1 2CD; S11:Jubilee^Street; L31:Sample Green; L21:Anytown\\Newtown; "
          "L11:Sampleshire; L12:Samples; X11:United Kingdom"));
      datafiles::AddTestRange(records.back(), {datafiles::kPremise, 1, 0}, 1, 1, 4, "Flat\x11\x07");
    }
  }
  return records;
}

// kScoreAfresh gives each record tokens that the score cache has not seen. kJudge also runs a rule
// and looks at the input that is left over, as is done for a candidate.
void ScorePosition(benchmark::State& state, Work work, const char* typed) {
  matching::ScoringRig rig;
  rig.Type(typed);
  SLGInstance& instance = rig.instance;
  SLGRuleScript rule;
  (void)settings::CompileRule("(L21M+L31M+C11M).(S11Y+S21M+C11E).(P11X+P12M+O11M)", rule);
  std::vector<LL2Data> records = Buildings();

  size_t next = 0;
  auto score = [&] {
    LL2Data& record = records[next++ % records.size()];
    if (work == Work::kScoreAfresh) {
      for (SLGToken& token : instance.request.tokens) {
        token.units.serial = ++instance.scratch.tokens_indexed;
      }
    }
    benchmark::DoNotOptimize(
        SLGScorePosition(instance, record, rig.match, rig.states, rig.scoring));
    if (work != Work::kJudge) return;
    benchmark::DoNotOptimize(
        SLGEvaluateScript(instance, rule, {rig.states, record, rig.match.map}));
    benchmark::DoNotOptimize(SLGScoreUnmatchedInput(instance, record, rig.match));
  };
  while (next < 10 * records.size()) score();  // the scratch grows

  int64_t made = 0;
  for (auto _ : state) {
    const int64_t before = allocations;
    score();
    made += allocations - before;
  }
  state.counters["allocations"] = static_cast<double>(made);
  state.counters["cells"] = static_cast<double>(instance.scratch.matrix.cells.size());
}

constexpr char kClean[] = "Flat 2, Rose House, 25 Jubilee Street, Anytown, C:AB1 2CD";
constexpr char kMistyped[] = "Apt 2 Rose Huose 25 Jubliee Stret, Sample Gren, Anytwon, C:AB1 2CE";

BENCHMARK_CAPTURE(ScorePosition, clean, Work::kScore, kClean);
BENCHMARK_CAPTURE(ScorePosition, mistyped, Work::kScore, kMistyped);
BENCHMARK_CAPTURE(ScorePosition, clean_afresh, Work::kScoreAfresh, kClean);
BENCHMARK_CAPTURE(ScorePosition, mistyped_afresh, Work::kScoreAfresh, kMistyped);
BENCHMARK_CAPTURE(ScorePosition, clean_judged, Work::kJudge, kClean);

}  // namespace
