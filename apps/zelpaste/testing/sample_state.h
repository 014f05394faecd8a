// The wizard's state on a copy of the sample installation. Only tests include this.
#pragma once

#include <algorithm>
#include <fstream>

#include "apps/zelpaste/logic/lists.h"
#include "kernel/testing/test_kernel.h"

// It ends with the layout Orders, so that tests can add keys to that.
inline std::string SampleServerText() {
  std::ifstream file(ZEL_SAMPLE_DATA "/kxwserve.ini");
  const std::string text(std::istreambuf_iterator<char>(file), {});
  const size_t empty_line = text.find("\n\n", text.find("\n[Orders]\n"));
  return empty_line == text.npos ? text : text.substr(0, empty_line + 1);
}

// Line 3 of the United Kingdom's layout Orders, the town, is being set up.
class OnTheSample : public testing::Test {
 protected:
  OnTheSample() { Open(SampleServerText()); }

  void Open(const std::string& server_text, const char* country = "GBR") {
    state_ = {};
    state_.serverPath = kernel_.folder.Write("kxwserve.ini", server_text);
    state_.server = kernel::IniFromText(server_text);
    state_.serverAsRead = kernel::IniFromText(server_text);
    state_.own = kernel::IniFromText("");
    LSTBuildCountryList(state_);

    const auto chosen = std::ranges::find(state_.ghCountryList, country, &LSTCountry::id);
    if (chosen != state_.ghCountryList.end()) state_.country = *chosen;
    zelpaste::LoadDataSetSettings(state_);
    LSTBuildLayoutList(state_);
    state_.layout = "Orders";
    state_.selectedLine.number = state_.wizardLine.number = 3;
    state_.contentsIndex = 1;
  }

  // A key of Orders, with its prefix.
  void Set(const char* key, const std::vector<std::string>& lines) {
    ASSERT_EQ(kernel::IniSetLines(state_.server, "Orders", key, lines), 0);
  }

  const TestKernel kernel_;
  LSTState state_;
};
