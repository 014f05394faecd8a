// A single-line search from the client through its server in this process and back, without
// formatting; and the same lines in SQLite's full-text index. The argument of each measurement is
// the number of millions of addresses. Those of 30 million take some minutes to build:
// --benchmark_filter='/[15]$' leaves them out.
#include <benchmark/benchmark.h>

#include <algorithm>

#include "bench/full_text_index.h"
#include "bench/large_sets.h"
#include "engine/typing/single_line/testing/test_single_line.h"
#include "kernel/error.h"
#include "kernel/testing/test_kernel.h"

namespace {

using bench::Address;
using benchmark::State;
using LineOf = std::string (*)(const Address&);

// Replaces the third letter: "Market" becomes "Maxket", and "Maxton" becomes "Mayton", so the
// result always differs from the name. The name must have at least three characters. It is taken
// by value, which leaves the address as it was.
std::string Mistyped(std::string name) {
  name[2] = name[2] == 'x' ? 'y' : 'x';
  return name;
}

std::string WithTown(const Address& a) { return a.number + " " + a.street + ", " + a.town; }
std::string WithPostcode(const Address& a) { return a.number + " " + a.street + ", " + a.postcode; }
std::string Whole(const Address& a) { return WithTown(a) + ", " + a.postcode; }
std::string OneError(const Address& a) {
  return a.number + " " + Mistyped(a.street) + ", " + a.town;
}
std::string TwoErrors(const Address& a) {
  return a.number + " " + Mistyped(a.street) + ", " + Mistyped(a.town);
}
// Both terms have many neighbours within three differences, but one street is never in another.
std::string NothingFound(const Address& a) { return Mistyped(a.street) + ", Plainspool Way"; }
std::string WithoutTown(const Address& a) { return a.number + " " + a.street; }
// High Street in Anytown gives "H*, Anytown".
std::string OneLetter(const Address& a) { return a.street.substr(0, 1) + "*, " + a.town; }

// Makes the lines before the timing starts. Both measurements take their index modulo the number
// of lines, so the folder must yield at least one address.
std::vector<std::string> Lines(const std::filesystem::path& folder, LineOf line_of) {
  std::vector<std::string> lines;
  for (const Address& address : bench::SomeAddresses(folder, 1000))
    lines.push_back(line_of(address));
  return lines;
}

void SingleLine(State& state, LineOf line_of) {
  const std::filesystem::path folder = bench::InstallLargeSet(state.range(0));
  const std::vector<std::string> lines = Lines(folder, line_of);
  // Declared before the engine, so that it is destroyed after it.
  const TestKernel kernel;
  single_line::TestSingleLine engine("KXLOCAL:", folder);
  engine.Open("BIG");
  size_t next = 0, with_results = 0;
  for (auto _ : state) {
    // Starts again at the first line after the last one; `next` thereby also counts the passes.
    const KXStatus status = engine.Ask(UFEngineSearch{.text = lines[next++ % lines.size()]});
    // The level decides and not the status itself, so a status other than 0 can still count as an
    // answer.
    if (KXStatusLevel(status) == 0) bench::Fail(KXErrorText(status));
    with_results += engine.Count() > 0;
  }
  // The share of searches with at least one result, not of right ones: 950 out of 1000 passes give
  // 0.95. When there are more passes than lines, repeated lines count again.
  state.counters["found"] = static_cast<double>(with_results) / static_cast<double>(next);
}

void InSqlite(State& state, LineOf line_of) {
  const std::filesystem::path folder = bench::InstallLargeSet(state.range(0));
  std::vector<std::string> lines = Lines(folder, line_of);
  // "12 High Street, Anytown" becomes "12 High Street Anytown", so the index gets the same words
  // without the punctuation.
  for (std::string& line : lines) std::erase(line, ',');
  bench::FullTextIndex index(folder);
  size_t next = 0;
  for (auto _ : state) benchmark::DoNotOptimize(index.Find(lines[next++ % lines.size()], true));
}

// The argument ends the name of each measurement, as in "/30", and the filter '/[15]$' relies on
// that.
void OfAllSizes(benchmark::internal::Benchmark* measurement) {
  measurement->Arg(1)->Arg(5)->Arg(30)->Unit(benchmark::kMicrosecond);
}

BENCHMARK_CAPTURE(SingleLine, with_town, WithTown)->Apply(OfAllSizes);
BENCHMARK_CAPTURE(SingleLine, with_postcode, WithPostcode)->Apply(OfAllSizes);
BENCHMARK_CAPTURE(SingleLine, whole, Whole)->Apply(OfAllSizes);
BENCHMARK_CAPTURE(SingleLine, one_error, OneError)->Apply(OfAllSizes);
BENCHMARK_CAPTURE(SingleLine, two_errors, TwoErrors)->Apply(OfAllSizes);
BENCHMARK_CAPTURE(SingleLine, nothing_found, NothingFound)->Apply(OfAllSizes);
BENCHMARK_CAPTURE(SingleLine, without_town, WithoutTown)->Apply(OfAllSizes);
BENCHMARK_CAPTURE(SingleLine, one_letter, OneLetter)->Apply(OfAllSizes);
// SQLite gets none of the mistyped lines. Each name here also stands above for SingleLine with the
// same line function, so the two can be compared directly.
BENCHMARK_CAPTURE(InSqlite, with_town, WithTown)->Apply(OfAllSizes);
BENCHMARK_CAPTURE(InSqlite, whole, Whole)->Apply(OfAllSizes);
BENCHMARK_CAPTURE(InSqlite, without_town, WithoutTown)->Apply(OfAllSizes);
BENCHMARK_CAPTURE(InSqlite, one_letter, OneLetter)->Apply(OfAllSizes);

}  // namespace

BENCHMARK_MAIN();
