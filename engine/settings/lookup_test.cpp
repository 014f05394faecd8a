/*
 * Checks which place and which form of a key answer a lookup, mostly through the public requests:
 * settings are built from text, opened as an instance, and asked for the raw lines of a key. One
 * test instead opens a section directly, since that is where uncertified use is chosen.
 */
#include "engine/settings/lookup.h"

#include <gtest/gtest.h>

#include "engine/settings/testing/test_settings.h"

namespace settings {
namespace {

using Values = std::vector<std::string>;

// Opens a fresh instance from a copy, so the caller's request gets no instance and can be used
// again. An absent key gives no values and still succeeds.
Values Raw(const DDFCreateInstance& texts, const char* section, const char* key) {
  DDFCreateInstance create = texts;
  EXPECT_EQ(DDFDispatch(create), 0);
  DDFRawValues request{.instance = create.instance.get(), .section = section, .key = key};
  EXPECT_EQ(DDFDispatch(request), 0);
  return request.values;
}

TEST(Lookup, GivesEveryLineOfTheFirstPlaceThatHasTheKey) {
  const DDFCreateInstance texts{.data = kernel::IniFromText("[KXDefault]\n"
                                                            "Section=GBR\n"
                                                            "Fallback=never\n"
                                                            "[GBR]\n"
                                                            "DPFiles=GBRGRD,GBRGMN\n"
                                                            "+\n"
                                                            "+GBREMN\n"
                                                            "Present=\n"
                                                            "[Common]\n"
                                                            "Present=common\n"
                                                            "OnlyCommon=yes\n"
                                                            "[5.40.Common]\n"
                                                            "OnlyCommon=this version\n"
                                                            "[Velmora]\n"
                                                            "Own=1\n")};
  // A line that starts with "+" continues the value: "+" alone adds an empty line, "+GBREMN" adds
  // its text.
  EXPECT_EQ(Raw(texts, "GBR", "DPFiles"), (Values{"GBRGRD,GBRGMN", "", "GBREMN"}));
  EXPECT_EQ(Raw(texts, "gbr", "dpfiles").size(), 3U);
  // An empty value counts as present and hides the one in [Common].
  EXPECT_EQ(Raw(texts, "GBR", "Present"), (Values{""}));
  // No [GBRNAM] stands in the text, yet Common answers, the section for this version first.
  EXPECT_EQ(Raw(texts, "GBRNAM", "OnlyCommon"), (Values{"this version"}));
  EXPECT_EQ(Raw(texts, "Velmora", "OnlyCommon"), Values());
  EXPECT_EQ(Raw(texts, "Variation1", "OnlyCommon"), Values());
  // A key in [KXDefault] does not answer for [GBR].
  EXPECT_EQ(Raw(texts, "GBR", "Fallback"), Values());
  EXPECT_EQ(Raw(texts, "", "DPFiles"), Values());
}

// Each step takes away the place that answered before it.
TEST(Lookup, TriesPlacesAndFormsInTheirOrder) {
  std::string data =
      "[KXDefault]\nSection=GBR\n"
      "[5.40.Velmora]\n044Key=version, language\nKey=version\n"
      "[Velmora]\n044Key=language\nKey=plain\n";
  std::string overrides =
      "[Site.Velmora]\nGBR044Key=site, set, language\n044Key=site, language\n"
      "GBRKey=site, set\nKey=site\nUSAKey=another set\n"
      "[Override.Velmora]\nKey=override\n";
  // From the most to the least preferred; USAKey never answers, as the set is GBR.
  for (const char* expected : {"site, set, language", "site, language", "site, set", "site",
                               "override", "version, language", "version", "language", "plain"}) {
    DDFCreateInstance texts{.data = kernel::IniFromText(data),
                            .overrides = kernel::IniFromText(overrides),
                            .overrideText = "Site",
                            .language = "044"};
    EXPECT_EQ(Raw(texts, "Velmora", "Key"), Values{expected});
    for (std::string* text : {&data, &overrides}) {
      // The "=" and the line end make the match whole, so "site" does not hit "site, set".
      const std::string line = "=" + std::string(expected) + "\n";
      if (size_t end = text->find(line); end != std::string::npos) {
        // Start is just behind the line end before the key, so the whole line goes and the next
        // place must answer.
        const size_t start = text->rfind('\n', end) + 1;
        text->erase(start, end + line.size() - start);
      }
    }
  }
}

// The layouts of the same configuration are read with a prefix, and with KXDefault behind them.
TEST(Lookup, DoesNotDependOnTheStateOfTheCallersViews) {
  DDFCreateInstance texts{
      .data = kernel::IniFromText("[KXDefault]\nSection=GBR\n[Velmora]\nOwn=1\nGBNOwn=2\n"),
      .overrides = kernel::IniFromText("[KXDefault]\nOwn=3\n[override.velmora]\nGBRKey=4\n")};
  for (KXIni* view : {&texts.data, &texts.overrides}) {
    // If this prefix reached the lookup, Own would give 2 from GBNOwn instead of 1.
    KXIniSetKeyPrefix(*view, "GBN");
    KXIniSetMode(*view, kIniExactSections);
  }
  EXPECT_EQ(Raw(texts, "Velmora", "Own"), Values{"1"});
  // GBRKey answers through the set's name, from a section written in another case.
  EXPECT_EQ(Raw(texts, "Velmora", "Key"), Values{"4"});
}

TEST(Lookup, PrefersKeysForUncertifiedUseWhenAsked) {
  const auto instance = OpenSettings("[Brenvik]\nKey=certified\nNonCertKey=not\n");
  EXPECT_EQ(Section(*instance, "Brenvik", true).Lines("Key"), Values{"not"});
  EXPECT_EQ(Section(*instance, "Brenvik", false).Lines("Key"), Values{"certified"});
}

}  // namespace
}  // namespace settings
