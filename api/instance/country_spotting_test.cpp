/*
 * Checks the choice of data at two levels. Chosen drives the class directly with a fixed list of
 * sets, and a table of settings and texts runs through it. The other test goes through the public
 * calls, where spotting is switched on as active data and an address without data must still get a
 * well-formed answer.
 */
#include "api/instance/country_spotting.h"

#include "api/testing/test_caller.h"
#include "kernel/testing/test_kernel.h"

namespace api {
namespace {

// One configuration serves as both the settings and the instance's own, so a case can put
// CountryBase and CountryRevert side by side. A failing Choose gives its status in decimal, which
// lets the table expect "-4572" in the place of an ID.
std::string Chosen(const std::string& settings, std::string_view text) {
  const TestKernel kernel(settings + "\n");
  std::vector<CSimpleDataSet> sets;
  // GBN stands before GBR on purpose of the precedence rule: with CountryBase=GBR it is met first,
  // by its base, and GBR must still win.
  for (const auto& [id, base] : {std::pair("AUS", "AUS"),
                                 {"GBN", "GBR"},
                                 {"GBR", "GBR"},
                                 {"NZL", "NZL"},
                                 {"NZG", "NZG"},
                                 {"SGF", "SGF"},
                                 {"USN", "USA"}}) {
    sets.emplace_back().id = id;
    sets.back().base_id = base;
  }
  CConfig config;
  CountrySpotting spotting;
  std::string id;
  EXPECT_EQ(config.OpenProgramSettings(), 0);
  EXPECT_EQ(spotting.Open(config, config), 0);
  const KXStatus status = spotting.Choose(text, sets, &id);
  return status == 0 ? id : std::to_string(status);
}

TEST(CountrySpotting, ChoosesAmongTheDataThatCountryBaseAdmits) {
  const struct {
    const char *settings, *text, *id;
  } cases[] = {
      {"CountryBase=GBR AUS", "12 High Street, Anytown, United Kingdom", "GBR"},
      {"CountryBase=GBR AUS", "12 High Street, Anytown", "AUS"},
      {"CountryBase=GBR AUS", "12 High Street|Anytown|UK", "GBR"},
      {"CountryBase=GBR AUS", "12 High Street\r\nAnytown\r\nUK", "GBR"},
      {"CountryBase=GBR NZG", "10 Beach Road, Example Bay, New Zealand", "NZG"},
      {"CountryBase=GBR USA", "123 Main St, Anytown, United States", "USN"},
      {"CountryBase=GBR SGF", "1 Quay Road, Singapore", "SGF"},
      {"CountryBase=GBR", "Hauptstrasse 4, Germany", "GBR"},
      {"CountryBase=GBR\nCountryRevert=Yes", "Hauptstrasse 4, Germany", ""},
      {"CountryBase=GBR\nCountryRevert=Yes", "12 High Street, Anytown", "GBR"},
      {"", "12 High Street, United Kingdom", ""},
      {"CountryBase=GBR GBN", "12 High Street, United Kingdom", "-4572"},
  };
  for (const auto& [settings, text, id] : cases) {
    EXPECT_EQ(Chosen(settings, text), id) << settings << ": " << text;
  }
}

TEST(CountrySpotting, AnAddressWithoutDataGetsAnAnswerOfItsOwn) {
  const TestConfiguration configuration("CountryBase=GBR USA\nCountryRevert=Yes\n");
  const TestCaller caller(configuration, "USA");
  // Spotting is refused until the batch engine is set, and the name is then taken in lower case
  // too.
  EXPECT_EQ(KX_SetActiveData(caller, "SPOT"), KX_ERR_DATA_UNAVAILABLE);
  ASSERT_EQ(KX_SetEngine(caller, KX_ENGINE_BATCH), 0);
  ASSERT_EQ(KX_SetActiveData(caller, "spot"), 0);
  EXPECT_EQ(KX_GetExampleCount(caller, nullptr), KX_ERR_SPOTTING);

  // CountryRevert=Yes keeps Germany from falling back to the default country, so no data are
  // chosen and the match type is C.
  EXPECT_EQ(caller.Type("Hauptstrasse 4, Germany"), Texts{"Match type 'C', confidence '0'"});
  // Batch does not have American addresses.
  EXPECT_EQ(caller.Type("123 Main St, Anytown, NY 12395, USA"),
            Texts{"Match type 'C', confidence '0'"});
  // The code has its full length even without a match: 4 characters and 24 zeros.
  EXPECT_EQ(caller.Detail(0, KX_DETAIL_MATCH_CODE), "C000" + std::string(24, '0'));
  EXPECT_EQ(caller.Detail(0, KX_DETAIL_MATCH_TYPE), "C");
  EXPECT_EQ(KX_StepIn(caller, 0), KX_ERR_BAD_STEP);
  EXPECT_THAT(caller.Lines(), testing::Each(""));

  // Leaving the batch engine ends the spotting, and the active data are USA again.
  ASSERT_EQ(KX_SetEngine(caller, KX_ENGINE_SINGLE_LINE), 0);
  EXPECT_EQ(caller.ActiveData(), "USA");
}

}  // namespace
}  // namespace api
