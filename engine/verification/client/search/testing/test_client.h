// A search client on the sample installation, entered by its own door, with the real matching
// engine or a scripted one. Only tests include this.
#pragma once

#include <gmock/gmock.h>

#include "engine/datafiles/testing/test_record.h"
#include "engine/framework/base/address_questions.h"
#include "engine/framework/base/flags.h"
#include "engine/framework/base/search_wire.h"
#include "engine/settings/settings.h"
#include "engine/verification/client/search/search_client.h"
#include "engine/verification/client/search/testing/scripted_engine.h"
#include "kernel/testing/test_kernel.h"
#include "samples/testing/local_engine.h"
#include "tools/lldbuild/build.h"

namespace search_client {

struct ClientSetup {
  std::string map = "GBR";
  uint32_t engine = framework::kBatchEngine;
  // Lines of the caller's section, and further sections such as [Override.VelmoraClient]. The
  // real engine does not see these overrides.
  std::string settings = {};
  std::string layout =
      "AddressLineCount=5\nAddressLine1=W30\nAddressLine2=W30\nAddressLine3=W30\n"
      "AddressLine4=W30\nAddressLine5=W30\n";
  bool scripted = true;
};

class TestClient {
 public:
  explicit TestClient(const ClientSetup& setup = {}) {
    setenv("KXWSERVE", ZEL_SAMPLE_DATA, 0);
    EXPECT_EQ(samples::StartEngine(servers_), 0);
    const HKDataMap_t* map = HKHFindDataMap(setup.map, servers_.installed->maps);
    EXPECT_EQ(samples::OpenCountry(servers_, *map, country_), 0);
    setup.scripted ? RegisterScript() : SelectMapping(setup.map);
    layout = LoadLayout(setup.layout);

    HKCGetDataSetSettings described{.client = servers_.housekeeping.get(), .name = map->base->name};
    EXPECT_EQ(HKCDispatch(described), 0);
    const KXIni settings = kernel::IniFromText("[Test]\n" + setup.settings);
    DDFCreateInstance data_settings{.data = described.settings, .overrides = settings};
    EXPECT_EQ(DDFDispatch(data_settings), 0);

    UFEngineCreate create{.number = setup.engine,
                          .connection = servers_.connection.get(),
                          .housekeeping = servers_.housekeeping.get(),
                          .data_map = country_.map,
                          .data_settings = data_settings.instance,
                          .formatter = country_.formatter.get(),
                          .layout = layout.get(),
                          .layout_name = "Layout",
                          .settings = settings,
                          .section = "Test",
                          .language = samples::kLanguage};
    status = SLCDispatch(create);
    client = std::move(create.client);
  }

  std::unique_ptr<FMTLayoutSpec> LoadLayout(const std::string& keys) const {
    const KXIni configuration = kernel::IniFromText("[Layout]\n" + keys);
    FMTLoadLayout load{
        .instance = country_.formatter.get(), .configuration = &configuration, .name = "Layout"};
    EXPECT_EQ(FMTDispatch(load), 0);
    return std::move(load.layout);
  }

  template <typename Request>
  Request Ask(Request request = {}, KXStatus expected = 0) const {
    EXPECT_EQ(client->Dispatch(request), expected);
    return request;
  }

  // Makes a match the only one that the scripted engine answers with.
  protocol::Match& Answer(std::string_view record, uint16_t confidence = 9) const {
    engine->result.matches.assign(1, {});
    protocol::Match& match = engine->result.matches[0];
    match.data = datafiles::TestRecord(record);
    match.confidence = confidence;
    return match;
  }

  // The code and confidence of each match: "R9".
  std::string Search(std::string_view text, KXStatus expected = 0) const {
    if (engine != nullptr) engine->is_asked = false;
    Ask(UFEngineSearch{.text = text, .layout = layout.get()}, expected);
    std::string codes;
    for (uint32_t index = 0; index < Ask<UFEngineResultCount>().held; ++index) {
      codes += static_cast<char>(Number(Information::kMatchCode, index));
      codes += std::to_string(Number(Information::kConfidence, index));
    }
    return codes;
  }

  // The texts that the scripted engine got, with "|" between them; a token that has at most three
  // items is shown with them.
  std::string Sent(std::string_view text) const {
    engine->request.tokens.clear();
    Search(text);
    std::string sent;
    for (const protocol::Token& token : engine->request.tokens) {
      if (!sent.empty()) sent += "|";
      const auto& items = (token.determined.mask != 0 ? token.determined : token.user).items;
      for (size_t i = 0; items.size() <= 3 && i < items.size(); ++i) {
        sent += DDFElementToText(items[i]) + (i + 1 < items.size() ? "," : "=");
      }
      sent += token.text;
    }
    return sent;
  }

  uint32_t Number(uint32_t type, uint32_t index = 0) const {
    for (const auto& entry : Ask(UFEngineResult{index}).match_information) {
      if (entry.type == type) return std::get<uint32_t>(entry.value);
    }
    return UINT32_MAX;
  }

  // With "|" between the lines, and without the empty ones at the end.
  std::string Lines(bool redirected = false) const {
    std::string text;
    for (const KXFAddr::Line& line : Ask(UFEngineFormatEntry{0, redirected}).address->lines) {
      text += line.text + "|";
    }
    return text.substr(0, text.find_last_not_of('|') + 1);
  }

  std::string Unused() const {
    std::string text;
    for (const UFUnusedInput& item : Ask<UFEngineResult>().unused_input) {
      text += (text.empty() ? "" : "|") + item.text;
    }
    return text;
  }

 private:
  void RegisterScript() {
    EXPECT_EQ(COMDispatch(COMRegister{servers_.servers.get(), protocol::kCreate, protocol::kLookup,
                                      engine}),
              0);
  }
  void SelectMapping(const std::string& map) {
    ByteWriter bytes;
    framework::wire::Write(framework::wire::SelectMapping{map}, bytes);
    EXPECT_EQ(COMDispatch(COMTransact{servers_.connection.get(), framework::wire::kSelectMapping,
                                      framework::wire::kVersion, bytes.View()}),
              0);
  }

  samples::Engine servers_;
  samples::Country country_;

 public:
  std::shared_ptr<ScriptedEngine> engine = std::make_shared<ScriptedEngine>();
  std::unique_ptr<FMTLayoutSpec> layout;
  std::unique_ptr<UFEngineClient> client;
  KXStatus status = 0;  // of creating it
};

// Gives each test a started kernel.
class ClientTest : public testing::Test {
 protected:
  struct Row {
    std::string_view input, expected;
  };

  ~ClientTest() override { unsetenv("KXWSERVE"); }

  // Installs a data set of the test's own in the place of the samples.
  // Additional sets, which the source holds too, join the data map.
  void Install(const std::string& name, const std::string& set,
               const std::vector<std::string>& additional = {}) const {
    const std::string& folder = kernel.folder.Path();
    ASSERT_EQ(lldbuild::BuildDataSet(kernel.folder.Write(name + ".set", set), folder).error, "");
    std::string installed = name + "," + folder, map = name;
    for (const std::string& code : additional) {
      installed += "\n+" + code + "," + folder;
      map += "+" + code;
    }
    kernel.folder.Write("kxwserve.ini", "[KXDefault]\nInstalledData=" + installed +
                                            "\nDataMappings=" + name + "," + name + "," + map +
                                            "\n");
    setenv("KXWSERVE", folder.c_str(), 1);
  }

  const TestKernel kernel{"LogErrors=Yes\n"};
};

inline constexpr char kHighStreet[] = "P11:12; S11:High^Street; C11:AB1 2CD; L21:Anytown";

}  // namespace search_client
