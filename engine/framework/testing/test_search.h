// A search on the sample data through the framework's door, as a person would make it. Only tests
// include this.
#pragma once

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <algorithm>
#include <cstdlib>

#include "engine/framework/framework.h"
#include "engine/framework/testing/test_engine.h"
#include "kernel/error.h"
#include "kernel/testing/test_kernel.h"

namespace framework {

using Lines = std::vector<std::string>;

struct TestSetup {
  std::string map = "GBR";  // empty: none is selected
  uint32_t engine = kSingleLineEngine;
  std::string settings = {};  // lines of the caller's section, and further sections
  uint32_t startup_flags = 0;
  std::optional<std::string> layouts = {};
  const UFCatalogue* catalogue = nullptr;  // none: that of the test engine
  std::string server = "KXLOCAL:";
  std::optional<std::string> server_override = {};
};

class TestSearch {
 public:
  explicit TestSearch(const TestSetup& setup = {}) {
    setenv("KXWSERVE", ZEL_SAMPLE_DATA, 0);
    UFCreateInstance create{
        .catalogue = setup.catalogue != nullptr ? setup.catalogue : &catalogue_,
        .server = setup.server,
        .startup_flags = setup.startup_flags,
        .progress = [this](uint32_t code, const char*,
                           uint32_t value) { return !progress || progress(code, value); },
        .settings = kernel::IniFromText("[Test]\nForceAccept=#\n" + setup.settings),
        .section = "Test"};
    if (setup.layouts) create.layouts = kernel::IniFromText(*setup.layouts);
    if (setup.server_override) create.server_override = kernel::IniFromText(*setup.server_override);
    EXPECT_EQ(UFDispatch(create), 0);
    owned_ = std::move(create.instance);
    instance = owned_.get();
    if (!setup.map.empty()) Select(setup.map, setup.engine);
  }

  // Gives the request back with its results.
  template <typename Request>
  Request Ask(Request request, KXStatus expected = 0) {
    EXPECT_EQ(UFDispatch(request), expected);
    return request;
  }

  void Select(const std::string& map, uint32_t engine = kSingleLineEngine) {
    Ask(UFSelectCountry{instance, map});
    Ask(UFSetEngine{instance, engine});
  }
  void SetThreshold(uint32_t threshold) { Ask(UFSetOptions{instance, {.dwThreshold = threshold}}); }

  // These give the list that results.
  Lines Search(std::string_view text, uint32_t flags = search_flag::kInformationEntries) {
    return After(UFSearch{instance, flags, text});
  }
  Lines Refine(std::string_view text) { return After(UFRefine{instance, text}); }
  Lines StepIn(std::string_view part) { return After(UFStepIn{instance, IndexOf(part)}); }
  Lines StepOut() { return After(UFStepOut{instance}); }

  // Counts and reads the list. ">" stands behind an entry that leads on, "|" for a tab.
  Lines List() {
    count = Ask(UFGetResultCount{instance});
    items.clear();
    Lines lines;
    for (int32_t index = 0; index < static_cast<int32_t>(count.held); ++index) {
      const UFGetItem& item = items.emplace_back(Ask(UFGetItem{instance, index}));
      const bool leads_on = (item.flags & (entry::kBottom | entry::kCantSelect)) == 0;
      lines.push_back(item.text + (leads_on ? " >" : ""));
      std::ranges::replace(lines.back(), '\t', '|');
    }
    return lines;
  }
  // The first entry of the list read last that has the text in it.
  int32_t IndexOf(std::string_view part) const {
    for (const UFGetItem& item : items) {
      if (item.text.find(part) != std::string::npos) return item.entry;
    }
    throw std::out_of_range(std::string(part));
  }

  const UFAddress* Final(int32_t index = 0) { return Ask(UFFinalAddress{instance, index}).address; }
  Lines Format(const UFAddress* address) {
    Lines lines;
    for (auto& line : Ask(UFFormatAddress{instance, address}).lines) lines.push_back(line.text);
    return lines;
  }
  // The lines that are not empty, with "|" between them.
  std::string Address(int32_t index = 0) {
    std::string text;
    for (const std::string& line : Format(Final(index))) {
      if (!line.empty()) text += (text.empty() ? "" : "|") + line;
    }
    return text;
  }

  const TestKernel kernel;
  TestEngine::Script script;
  std::function<bool(uint32_t code, uint32_t value)> progress;
  UFInstance* instance = nullptr;
  UFGetResultCount count{};
  std::vector<UFGetItem> items;

 private:
  template <typename Request>
  Lines After(const Request& request) {
    const KXStatus status = UFDispatch(request);
    EXPECT_GT(KXStatusLevel(status), 0) << status;
    return List();
  }

  const UFCatalogue catalogue_ = TestCatalogue(&script);
  OwnedInstance owned_;
};

}  // namespace framework
