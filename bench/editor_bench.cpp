// What the person at the configuration editor waits for, without the drawing: its start, a
// preview, and a save.
#include <benchmark/benchmark.h>

#include "apps/zelsetup/model/testing/test_editor.h"
#include "bench/require.h"

namespace {

using bench::RequireSuccess;
using zelsetup::TestEditor;

// The sample installation with so many further layouts.
struct Installation {
  explicit Installation(int64_t layouts) {
    TestEditor editor;
    RequireSuccess(editor.Open());
    for (int64_t i = 0; i < layouts; ++i) {
      const auto& mappings = editor.model.DataMaps();
      mappings[i % mappings.size()]->CreateLayout("Layout " + std::to_string(i), 0);
    }
    RequireSuccess(editor.model.Save());
  }

  const TestKernel kernel;
  const zelsetup::SampleCopy copy;
};

void OpenAndClose(benchmark::State& run) {
  const Installation installation(run.range());
  for (auto _ : run) RequireSuccess(TestEditor().Open());
}

// The default layout is the dearest to copy, since it shares its section with everything else.
void PreviewAfterAnEdit(benchmark::State& run) {
  const Installation installation(run.range());
  TestEditor editor;
  RequireSuccess(editor.Open());
  KXLayout& layout = editor.Layout("GBR");
  for (auto _ : run) {
    layout.address_lines[0].width ^= 1;
    benchmark::DoNotOptimize(editor.Preview());
  }
}

void SaveWithEveryLayoutEdited(benchmark::State& run) {
  const Installation installation(run.range());
  TestEditor editor;
  RequireSuccess(editor.Open());
  for (auto _ : run) {
    for (const auto& mapping : editor.model.DataMaps()) {
      for (const auto& layout : mapping->Layouts()) layout->address_lines[0].width ^= 1;
    }
    RequireSuccess(editor.model.Save());
  }
}

BENCHMARK(OpenAndClose)->Arg(0)->Arg(500)->Unit(benchmark::kMillisecond);
BENCHMARK(PreviewAfterAnEdit)->Arg(0)->Arg(500)->Unit(benchmark::kMillisecond);
BENCHMARK(SaveWithEveryLayoutEdited)->Arg(0)->Arg(500)->Unit(benchmark::kMillisecond);

}  // namespace
