// The typedown client with its server, as the framework would set them up. Only tests, fuzz targets
// and benchmarks include this.
#pragma once

#include <string>
#include <vector>

#include "engine/datafiles/records/range.h"
#include "engine/datafiles/scans/charmap.h"
#include "engine/framework/base/flags.h"
#include "engine/framework/testing/test_search_server.h"
#include "engine/settings/records/common_record.h"
#include "engine/settings/records/picklist_record.h"
#include "engine/settings/settings.h"
#include "engine/transport/housekeeping/housekeeping_client.h"
#include "engine/typing/typedown/client.h"
#include "engine/typing/typedown/server.h"
#include "kernel/text/characters.h"
#include "kernel/text/text.h"

namespace typedown {

// Joins a client to the test server and lets a test act as the framework would. Open must come
// first: it fills client, and the other methods send their requests through that pointer without
// testing it. They share one running search, so each call sees the list that the calls before it
// left. The callbacks given to the client append to calls, where a test can check what arrived and
// in which order.
class TestTypedown {
 public:
  explicit TestTypedown(const std::string& address = "KXLOCAL:",
                        const std::string& installation = ZEL_SAMPLE_DATA,
                        std::chrono::milliseconds progress_interval = std::chrono::hours(1))
      : server(address, installation) {
    // EXPECT and not ASSERT, because ASSERT returns from the function and GoogleTest does not
    // allow that in a constructor. A failure is recorded and the object is still built.
    EXPECT_EQ(0, RegisterServer(*server.end_point, progress_interval));
  }

  // Makes a new client and begins a search with it.
  void Open(const std::string& map, uint32_t flags = framework::search_flag::kInformationEntries) {
    // The old client goes before the server changes its data set. A failed ASSERT below leaves
    // only Open, with client still null, so a test that goes on must look for fatal failures
    // first.
    client.reset();
    ASSERT_EQ(0, server.Select(map));
    HKCCreateClient housekeeping{server.connection.get()};
    ASSERT_EQ(0, HKCDispatch(housekeeping));
    HKCGetDataDetails data{housekeeping.client.get()};
    ASSERT_EQ(0, HKCDispatch(data));
    UFEngineCreate create{.connection = server.connection.get(),
                          .data_map = {data.details, HKHFindDataMap(map, data.details->maps)},
                          .expand_ranges = true,
                          .show_all_threshold = 750,
                          .steps = &steps};
    HKCGetDataSetSettings of_set{housekeeping.client.get(), create.data_map->base->name};
    ASSERT_EQ(0, HKCDispatch(of_set));
    DDFCreateInstance settings{.data = of_set.settings};
    ASSERT_EQ(0, DDFDispatch(settings));
    create.data_settings = settings.instance;
    DDFGetRecord<DDFCommonRecord> common{create.data_settings.get()};
    DDFGetRecord<settings::PickListRecord> lists{create.data_settings.get()};
    ASSERT_EQ(0, DDFDispatch(common));
    ASSERT_EQ(0, DDFDispatch(lists));
    std::vector<std::string> words;
    for (const auto& type : common.record->poBoxTypes) {
      // The copy in words is normalised in place; the record keeps its own spelling.
      LL2NormaliseText(words.emplace_back(type.name), datafiles::TextKind::kPoBoxTypes);
    }
    create.po_box_words = words;
    create.no_show_levels = lists.record->noShowLevels;
    // Codes are joined with a leading blank, so 5 and then 7 give " 5 7". Returning false asks for
    // the search to be cancelled. Both callbacks capture this, so the object must not move while
    // the client lives.
    create.progress = [this](uint32_t code, const char*, uint32_t) {
      calls += " " + std::to_string(code);
      return !cancels;
    };
    // A changed mode with value 2 adds " RLQ2", another reason with the same value " TCH2".
    create.relinquish = [this](UFRelinquish reason, int32_t value) {
      calls += (reason == UFRelinquish::kModeChanged ? " RLQ" : " TCH") + std::to_string(value);
    };
    ASSERT_EQ(0, UTDDispatch(create));
    // Has to precede the search, since Ask goes through the member.
    client = std::move(create.client);
    ASSERT_EQ(0, Ask(UFEngineSearch{.flags = flags}));
  }

  // The request has a name here and is passed on as an lvalue, even when the caller gave a
  // temporary. Answers are thus written into the caller's own object, which Count and Entry then
  // read.
  template <typename Request>
  KXStatus Ask(Request&& request) {
    return client->Dispatch(request);
  }
  UFEngineResultCount Count() {
    UFEngineResultCount count;
    (void)Ask(count);
    return count;
  }
  UFEngineResult Entry(uint32_t index) {
    UFEngineResult result{.index = index};
    EXPECT_EQ(0, Ask(result));
    return result;
  }

  // These give the texts of the list that is shown then, with "|" between them.
  std::string List() {
    std::string texts;
    // The count is asked for again before each entry. Entries "A" and "B" give "A|B"; an empty
    // list gives an empty string.
    for (uint32_t i = 0; i < Count().held; ++i) (texts += i == 0 ? "" : "|") += Entry(i).text;
    return kernel::ToUtf8(texts);
  }
  std::string Type(std::string text) {
    EXPECT_EQ(0, Ask(UFEngineRefine{std::move(text)}));
    return List();
  }
  std::string StepIn(int32_t index = 0) {
    EXPECT_EQ(0, Ask(UFEngineStepIn{.index = index, .box_retry = true}));
    return List();
  }
  std::string StepOut() {
    EXPECT_EQ(0, Ask(UFEngineStepOut{}));
    return List();
  }

  // The texts of these elements of an entry, with its chosen member: "12 High Street".
  std::string Elements(uint32_t index, std::string_view codes) {
    // The entry must have a data record.
    const LL2Data data = datafiles::WithChosenMembers(*Entry(index).data);
    std::string texts;
    // The loop ends because DDFParseElement returns what is left of codes after taking one element
    // off the front.
    for (DDFElementCode code; !codes.empty();) {
      codes = DDFParseElement(codes, code);
      (texts += ' ') += datafiles::ElementName(data, code);
    }
    // Separators between items become blanks, and the split below drops empty pieces. Thus " 12
    // High Street", with an empty element in the middle, comes out as "12 High Street".
    std::ranges::replace(texts, datafiles::kNextItem, ' ');
    std::string words;
    for (const std::string_view word : kernel::Split(texts, ' ')) {
      if (!word.empty()) (words += words.empty() ? "" : " ") += word;
    }
    return kernel::ToUtf8(words);
  }

  framework::TestSearchServer server;
  // Declared before client, which holds a pointer to it: members are destroyed in reverse order,
  // so the client goes first.
  UFStepStack steps;
  std::unique_ptr<UFEngineClient> client;
  std::string calls;     // back into the framework
  bool cancels = false;  // at the first progress message
};

}  // namespace typedown
