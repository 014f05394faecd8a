// Speed of what a search calls most. Where a time must stand comparison, both sides are measured in
// one run: one thread and eight, the kernel's function and the C library's.
#include <benchmark/benchmark.h>
#include <strings.h>

#include <algorithm>
#include <string>
#include <vector>

#include "bench/require.h"
#include "kernel/error.h"
#include "kernel/ini/ini.h"
#include "kernel/logs/api_trace.h"
#include "kernel/logs/log.h"
#include "kernel/program/start.h"
#include "kernel/text/text.h"

namespace {

// Street names in order, as a data file holds them.
std::vector<std::string> StreetNames() {
  std::vector<std::string> names;
  for (const char* start : {"Albert", "Albion", "Church", "Churchill", "High", "Kennington Park",
                            "King Edward", "King George", "Queen Elizabeth II", "Saint Andrew's",
                            "Saint Anne's", "Station", "Victoria", "Windsor Castle"}) {
    for (const char* end : {"Avenue", "Close", "Court", "Crescent", "Drive", "Gardens", "Grove",
                            "Lane", "Mews", "Park Industrial Estate", "Place", "Road", "Square",
                            "Street", "Street East", "Street West", "Terrace", "Way"}) {
      names.push_back(kernel::Format("%s %s", start, end));
    }
  }
  std::sort(names.begin(), names.end(), [](const std::string& a, const std::string& b) {
    return kernel::CompareNoCase(a, b) < 0;
  });
  return names;
}

using Text = const std::string&;
int ByBaseLetter(Text a, Text b) { return KXStrCompareFold(a.c_str(), b.c_str()); }
int ByCaseTable(Text a, Text b) { return kernel::CompareNoCase(a, b); }
int ByLibrary(Text a, Text b) { return strcasecmp(a.c_str(), b.c_str()); }

// Every name, typed in capitals, is looked for among all names.
template <int (*Compare)(Text, Text)>
void FindByComparing(benchmark::State& state) {
  const std::vector<std::string> names = StreetNames();
  std::vector<std::string> typed;
  for (size_t i = 0; i < names.size(); ++i) {
    typed.push_back(kernel::Upper(names[i * 101 % names.size()]));
  }
  for (auto _ : state) {
    for (const std::string& text : typed) {
      benchmark::DoNotOptimize(
          std::lower_bound(names.begin(), names.end(), text,
                           [](Text name, Text sought) { return Compare(name, sought) < 0; }));
    }
  }
}
BENCHMARK(FindByComparing<ByBaseLetter>);
BENCHMARK(FindByComparing<ByCaseTable>);
BENCHMARK(FindByComparing<ByLibrary>);

// What follows mostly has nothing to do and must cost a few nanoseconds.

// What they are measured against.
void CallThatDoesNothing(benchmark::State& state) {
  for (auto _ : state) benchmark::DoNotOptimize(KXStartCount());
}
BENCHMARK(CallThatDoesNothing);

// The second report of the same code.
void ReportOfNothingNew(benchmark::State& state) {
  bench::RequireSuccess(KXKernelStart("BENCH", "1", "", kStartIgnoreEnvironment, nullptr, nullptr));
  KXSetThreadErrorFlags(1);
  KXReportError(kFileNotFound);
  for (auto _ : state) benchmark::DoNotOptimize(KXReportError(kFileNotFound));
  KXKernelStop(0);
}
BENCHMARK(ReportOfNothingNew);

void ReportWhileSuppressed(benchmark::State& state) {
  bench::RequireSuccess(KXKernelStart("BENCH", "1", "", kStartIgnoreEnvironment, nullptr, nullptr));
  KXErrorSuppression suppression;
  for (auto _ : state) benchmark::DoNotOptimize(KXReportError(kFileNotFound, "detail"));
  KXKernelStop(0);
}
BENCHMARK(ReportWhileSuppressed);

void LevelOfASilentComponent(benchmark::State& state) {
  for (auto _ : state) benchmark::DoNotOptimize(KXComponentLogLevel(KXUPIDATA, 1));
}
BENCHMARK(LevelOfASilentComponent);

void ApiTraceWhenOff(benchmark::State& state) {
  for (auto _ : state) benchmark::DoNotOptimize(KXApiReturn(0));
}
BENCHMARK(ApiTraceWhenOff);

// The settings of a data set: one long section.
constexpr int kSettings = 5000;

std::string DataSetSettings() {
  std::string text = "[GBR]\n";
  for (int i = 0; i < kSettings; ++i) {
    text += "Variation" + std::to_string(i) + "=Some words about a layout\n";
  }
  return text;
}

// A lookup, wherever in the section the key stands; 1 as argument looks with a prefix first.
void SettingAmongThousands(benchmark::State& state) {
  static const KXIni settings = kernel::IniFromText(DataSetSettings());
  KXIni view = settings;
  if (state.range(0) != 0) {
    KXIniSetKeyPrefix(view, "044");
    KXIniSetMode(view, kIniPlainKeysToo);
  }
  std::vector<std::string> keys;
  for (int i = 0; i < kSettings; ++i) {
    keys.push_back("Variation" + std::to_string(i * 7919 % kSettings));
  }
  size_t next = 0;
  char value[64];
  for (auto _ : state) {
    benchmark::DoNotOptimize(KXIniGetStr(view, "GBR", keys[next].c_str(), "", value, sizeof value));
    next = next + 1 < keys.size() ? next + 1 : 0;
  }
}
BENCHMARK(SettingAmongThousands)->Arg(0)->Arg(1)->Threads(1)->Threads(8);

// What the lookup is measured against: one pass over the text.
void SearchOfTheSettingsText(benchmark::State& state) {
  const std::string text = DataSetSettings();
  for (auto _ : state) benchmark::DoNotOptimize(text.find("\nVariation2500="));
}
BENCHMARK(SearchOfTheSettingsText);

void LoadingOfTheSettings(benchmark::State& state) {
  const std::string text = DataSetSettings();
  for (auto _ : state) benchmark::DoNotOptimize(kernel::IniFromText(text));
}
BENCHMARK(LoadingOfTheSettings);

}  // namespace

BENCHMARK_MAIN();
