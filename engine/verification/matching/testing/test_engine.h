// An engine instance on a data map of the samples, without server, client or tokeniser:
//
//   TestEngine engine;  // or engine("USA", "[Override.Velmora]\nMinTerms=1")
//   engine.Type("12 High Street, Anytown, C:AB1 2CD");
//
// Commas part the tokens. An object letter and a colon before a token say what it is; any other may
// be a premise, an organisation, a street or a place. Only tests include this.
#pragma once

#include <gtest/gtest.h>

#include <cstdlib>
#include <functional>

#include "engine/framework/server/mapping_data.h"
#include "engine/tokeniser/country_table.h"
#include "engine/verification/matching/core/driver/set_up.h"
#include "kernel/testing/test_kernel.h"
#include "kernel/text/text.h"

namespace matching {

class TestEngine {
 public:
  using Configure = std::function<void(protocol::CreateMessage&)>;

  // The overrides are settings that go before the data set's own.
  explicit TestEngine(std::string_view map_name = "GBR", std::string_view overrides = {},
                      const Configure& configure = {}) {
    setenv("KXWSERVE", ZEL_SAMPLE_DATA, 1);
    EXPECT_EQ(HKSInit(), 0);
    const auto environment = HKSAcquireDataEnvironment();
    map = {environment, HKHFindDataMap(map_name, environment->maps)};

    DDFCreateInstance create{.data = map->base->settings};
    if (!overrides.empty()) create.overrides = kernel::IniFromText(overrides);
    EXPECT_EQ(DDFDispatch(create), 0);
    protocol::CreateMessage config = UsualConfig(*create.instance);
    if (configure) configure(config);

    SLGTakeInstanceConfig(instance, config, TOKLookupCountry(map->base->name).kind);
    status = SLGOpenSettingsRecords(instance, *create.instance);
    if (status == 0) status = SLGSetupSearch(instance);
  }

  protocol::SearchMessage MessageOf(std::string_view input) const {
    protocol::SearchMessage message;
    static_cast<protocol::SearchOptions&>(message) = search_options;
    for (const std::string_view text : kernel::Split(input, ',')) {
      protocol::Token& token = message.tokens.emplace_back(TokenOf(text));
      token.index = static_cast<uint16_t>(message.tokens.size() - 1);
      if (token.determined.IsOnly(datafiles::kPoBox)) message.box_types = 1;
    }
    return message;
  }

  void Type(std::string_view input) { SLGTakeSearchRequest(instance, MessageOf(input)); }
  SLGToken& Token(size_t index) { return instance.request.tokens[index]; }

  const TestKernel started;
  SLGInstance instance;
  KXStatus status = 0;  // of the set-up
  std::shared_ptr<const HKDataMap_t> map;
  protocol::SearchOptions search_options;

 private:
  protocol::CreateMessage UsualConfig(const DDFInstance& settings) const {
    protocol::CreateMessage config;
    config.data_set_code = map->base->name;
    DDFGetRecord<DDFLayoutRules> layouts{.instance = &settings};
    EXPECT_EQ(DDFDispatch(layouts), 0);
    config.default_order = layouts.record->variations.front().orders.normal;
    config.batch_order = layouts.record->variations.front().orders.batch;
    config.separators = config.extra_separators = "-";
    config.box_names = {"PO Box"};
    config.elements.street = {{datafiles::kStreet, 0, 0}, {datafiles::kStreet, 1, 0}};
    return config;
  }

  void AllowObject(protocol::Token& token, uint16_t object) const {
    const DDFElementTable& table = *instance.tables.elements;
    for (uint16_t level = 0; level < DDFLevelCount(table, object); ++level) {
      for (uint16_t tag = 0; tag < DDFTagCount(table, object, level); ++tag) {
        token.determined.Add({object, level, tag});
      }
    }
  }

  protocol::Token TokenOf(std::string_view text) const {
    const bool is_known = text.size() > 1 && text[1] == ':';
    protocol::Token token;
    token.text = token.filtered_text = token.bare_text = is_known ? text.substr(2) : text;
    for (const char letter : is_known ? text.substr(0, 1) : "POSL") {
      AllowObject(token, static_cast<uint16_t>(DDFObjectFromLetter(letter)));
    }
    if (text.starts_with("N:") || text.starts_with("K:")) std::swap(token.user, token.determined);
    if (text.starts_with("C:")) token.postcode = PostcodeMark::kRecognised;
    if (text.starts_with("B:")) {
      token.flags = TokenFlags::kBox;
      token.filtered_text = "PO BOX " + token.text;
    }
    return token;
  }
};

// The settings of a data set with a single stage, and further lines of the section Velmora.
inline std::string OneStage(std::string_view engine, std::string_view terms,
                            std::string_view more = {}) {
  std::string text = "[Override.Velmora]\n" + std::string(more) +
                     "\nEngines=" + std::string(engine) + "\nTerms=" + std::string(terms) + "\n";
  for (const std::string_view line :
       {"SearchStageCount=1", "SearchModes=VFE", "TermFilters=BF,", "EditDistance=DEF:1",
        "NecessaryTerms=NULL", "TermsNotPresent=NULL", "MinTerms=1", "StoppingConfidence=9",
        "StopAt=S11M"}) {
    if (more.find(line.substr(0, line.find('=') + 1)) == more.npos) (text += line) += '\n';
  }
  return text;
}

}  // namespace matching
