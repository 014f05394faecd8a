// The single-line client with its server, as the framework would set them up. Only tests, fuzz
// targets and benchmarks include this.
#pragma once

#include <algorithm>
#include <string>

#include "engine/datafiles/records/range.h"
#include "engine/format/layouts/layout.h"
#include "engine/framework/base/flags.h"
#include "engine/framework/server/mapping_data.h"
#include "engine/framework/testing/test_search_server.h"
#include "engine/typing/single_line/client.h"
#include "engine/typing/single_line/server.h"
#include "kernel/text/characters.h"

namespace single_line {

// Call Open before anything that asks: Ask goes through client, which stays null until Open has
// reached its end. Find then searches, reads the entries by Count and Entry, and turns each into
// text with Describe.
class TestSingleLine {
 public:
  explicit TestSingleLine(const std::string& address = "KXLOCAL:",
                          const std::string& installation = ZEL_SAMPLE_DATA,
                          std::chrono::milliseconds second = std::chrono::seconds(1))
      : server(address, installation) {
    // The ASSERT macros return from the function they stand in, which a constructor does not
    // allow, so a failure here is noted and the test goes on.
    EXPECT_EQ(0, RegisterServer(*server.end_point, second));
  }

  // A failed ASSERT leaves only Open; the test that called it goes on, with client as it was
  // before.
  void Open(const std::string& map) {
    ASSERT_EQ(0, server.Select(map));
    ASSERT_EQ(0, framework::CreateMapping(HKSAcquireDataEnvironment(), map, &mapping));
    DDFGetRecord<DDFLayoutRules> rules{mapping->view.settings.get()};
    ASSERT_EQ(0, DDFDispatch(rules));
    FMTLayoutSpec layout;
    layout.variation = std::make_shared<settings::Variation>(rules.record->variations.at(0));
    // The progress callback looks at cancels each time it is called, so a test can set it after
    // Open and stop a later search.
    UFEngineCreate create{.connection = server.connection.get(),
                          .data_map = {mapping, mapping->view.data_map},
                          .data_settings = mapping->view.settings,
                          .layout = &layout,
                          .language = "044",
                          .progress = [this](uint32_t, const char*, uint32_t) { return !cancels; },
                          .progress_interval = 1000};
    ASSERT_EQ(0, BKCDispatch(create));
    client = std::move(create.client);
  }

  // Takes temporaries as well as named requests, but hands Dispatch the request itself, so that
  // answers such as held in Count can be read from it afterwards.
  template <typename Request>
  KXStatus Ask(Request&& request) {
    return client->Dispatch(request);
  }
  uint32_t Count() {
    UFEngineResultCount count;
    (void)Ask(count);
    return count.held;
  }
  UFEngineResult Entry(uint32_t index) {
    UFEngineResult result{.index = index};
    EXPECT_EQ(0, Ask(result));
    return result;
  }

  // The status, or the entries with "|" between them: "High Street Anytown [99]" leaves 99
  // unmatched. Where scores are shown, they stand behind the address.
  std::string Find(std::string_view utf8, uint32_t flags = 0, uint32_t most = 0) {
    const std::string text = kernel::FromUtf8(utf8);
    const KXStatus status = Ask(UFEngineSearch{.flags = flags, .text = text, .most_matches = most});
    // A failure is told by its number alone, for example "-8653", and no entries are read.
    if (status != 0) return std::to_string(status);
    std::string list;
    for (uint32_t index = 0; index < Count(); ++index) {
      const UFEngineResult entry = Entry(index);
      (list += index > 0 ? "|" : "") += Describe(*entry.data);
      if (shows_scores) list += " " + std::to_string(entry.score);
      for (const UFUnusedInput& unused : entry.unused_input) list += " [" + unused.text + "]";
    }
    return kernel::ToUtf8(list);
  }

  // Members are destroyed from the last to the first, so client goes before the server, whose
  // connection it was given as a bare pointer.
  framework::TestSearchServer server;
  std::shared_ptr<UFMappingData> mapping;
  std::unique_ptr<UFEngineClient> client;
  // Describe takes these codes from left to right, so their order is that of the parts in Find's
  // text.
  std::string shown = "N21 O11 P41 P21 P11 P12 B11 S11 L21";
  bool shows_scores = false;
  bool cancels = false;  // at the first progress message

 private:
  std::string Describe(const LL2Data& record) const {
    const LL2Data data = datafiles::WithChosenMembers(record);
    std::string texts;
    DDFElementCode code;
    for (std::string_view codes = shown; !codes.empty();) {
      codes = DDFParseElement(codes, code);
      std::string name(datafiles::ElementName(data, code));
      std::ranges::replace(name, datafiles::kNextItem, ' ');
      // The comparison counts as 1 or 0, so one leading space is dropped: " 12" gives "12". Empty
      // names add no gap between the others.
      if (!name.empty()) texts += (texts.empty() ? "" : " ") + name.substr(name[0] == ' ');
    }
    return texts;
  }
};

}  // namespace single_line
