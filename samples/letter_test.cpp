// A letter to an address of the sample installation: data, settings, layout and extra data
// together.
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <cstdlib>

#include "engine/format/testing/test_formatter.h"
#include "kernel/testing/test_kernel.h"
#include "kernel/text/characters.h"
#include "samples/testing/local_engine.h"

namespace samples {
namespace {

constexpr char kLayouts[] = R"([Open lines]
AddressLineCount=6
[Few lines]
AddressLineCount=3
[Letter]
CountryBase=GBR GBN
AddressLineCount=6
AddressLine1=TName
GBNAddressLine1=TName,N23,N21,N11
AddressLine2=W30,O11
AddressLine3=W20,...,S11
AddressLine4=W30,L21
AddressLine5=W10,C11
AddressLine6=W20,GBRGRD.Easting,GBRGRD.Northing
CapitaliseItem=L21
AbbreviateItem=S11
ElementSeparator={, }P11{, ^ }N{ ^ }
TerminateLines=Y
LineTerminator={,}
)";

class Letter : public testing::Test {
 protected:
  void SetUp() override {
    setenv("KXWSERVE", ZEL_SAMPLE_DATA, 1);
    ASSERT_EQ(StartEngine(engine_), 0);
  }

  // The lines as format::Shown has them, or the first error.
  std::string Write(const char* map, const char* words, const std::string& more_keys = "",
                    const char* layout = "Letter") {
    Country country;
    std::optional<Address> found;
    EXPECT_EQ(OpenCountry(engine_, *HKHFindDataMap(map, engine_.installed->maps), country), 0);
    EXPECT_EQ(FindAddress(country, words, found), 0);
    const KXIni layouts = kernel::IniFromText(kLayouts + more_keys);
    FMTLoadLayout load{.instance = country.formatter.get(),
                       .configuration = &layouts,
                       .name = layout,
                       .prefix = map};
    KXStatus status = FMTDispatch(load);
    if (status == 0) {
      status = FMTDispatch(FMTFormatAddress{.instance = country.formatter.get(),
                                            .layout = load.layout.get(),
                                            .data = &found.value().data,
                                            .references = {&found->reference, 1},
                                            .address = &letter_});
    }
    return status == 0 ? format::Shown(letter_) : "error " + std::to_string(status);
  }

  std::string WriteFromAbroad(const char* map, const char* words) {
    Country country;
    std::optional<Address> found;
    EXPECT_EQ(OpenCountry(engine_, *HKHFindDataMap(map, engine_.installed->maps), country), 0);
    EXPECT_EQ(FindAddress(country, words, found), 0);
    FMTLoadVariationLayout load{.instance = country.formatter.get(), .variation = 2};
    EXPECT_EQ(FMTDispatch(load), 0);
    EXPECT_EQ(FMTDispatch(FMTFormatAddress{.instance = country.formatter.get(),
                                           .layout = load.layout.get(),
                                           .data = &found.value().data,
                                           .address = &letter_}),
              0);
    return format::Shown(letter_);
  }

  const TestKernel kernel_;
  Engine engine_;
  KXFAddr letter_;
};

TEST_F(Letter, HasSixLinesWithExtraDataOnTheLast) {
  EXPECT_EQ(Write("GBR", "sample bakery"),
            "|Sample Bakery,|40 High St,|ANYTOWN,|AB1 2CE,|0532140, 0181230");
  EXPECT_EQ(letter_.warning, 0);
  ASSERT_EQ(letter_.addenza_lines.size(), 1U);
  EXPECT_EQ(letter_.addenza_lines[0].line, 5);

  EXPECT_EQ(Write("GBN", "alex sample 12 high street anytown"),
            "Mr Alex Sample,||12 High St,|ANYTOWN,|AB1 2CD,|0532100, 0181200");
  // Nothing is known of the grid there.
  EXPECT_EQ(Write("GBR", "7 station road anytown"), "||7 Station Rd,|ANYTOWN,|AB1 3EF|<failed>");
}

TEST_F(Letter, SaysWhichLineIsCut) {
  EXPECT_EQ(Write("GBR", "sample bakery", "GBRAddressLine4=W5\n"),
            "|Sample Bakery,|40 High St,|ANYTO<cut>|AB1 2CE,|0532140, 0181230");
  EXPECT_EQ(letter_.lines.at(3).flags, 0x1000U);
  EXPECT_EQ(letter_.warning, -3806);
}

TEST_F(Letter, IsOnlyForItsCountries) { EXPECT_EQ(Write("USA", "200 main st"), "error -3811"); }

TEST_F(Letter, IsAddressedAsThePostOfItsCountryWantsIt) {
  const struct {
    const char* map;
    const char* words;
    const char* lines;
  } cases[] = {
      {"GBR", "2a meadow way", "2A Meadow Way|"},
      {"USA", "apt 5 200 main st", "200 Main Street Apt 5|"},
      {"USA", "3 calle 2", "Urb Las Muestras|3 Calle 2|"},
      {"CAN", "apt a 9 lakeshore", "A-9 Lakeshore Drive|"},
      {"NLD", "12 burgemeester", " 12-3|"},
      {"LUX", "2a rue de l'eglise", "|L-9991 Modelange"},
      {"DEU", "4 hauptstrasse", "|GERMANY"},
  };
  for (const auto& [map, words, lines] : cases) {
    EXPECT_THAT(WriteFromAbroad(map, words), testing::HasSubstr(lines));
  }
}

TEST_F(Letter, OnOpenLinesEndsAsItsCountryWritesTowns) {
  const struct {
    const char* map;
    const char* words;
    const char* lines;
  } cases[] = {
      {"GBR", "sample bakery", "Sample Bakery|40 High Street|Anytown|AB1 2CE||"},
      {"IRL", "murphy", "Murphy's Bakery|Main Street|Ballysample|Co. Sample|Z45 A1D1|"},
      {"AUS", "accountants",
       "Sample Accountants|Exchange Tower|Suite 1, Level 2|20 Market Square|Sampleton NSW 2998|"},
      {"NZL", "lawyers", "Example Lawyers|Harbour House|Level 2|20 Queen Street|Sampleton 5998|"},
      {"USA", "hardware", "Anytown Hardware|127 Main St|Anytown NY 12395-1023|||"},
      {"CAN", "example insurance",
       "Example Insurance|Maple Tower|1200-400 King St W|Sampleville ON K9Z 4B7||"},
      {"SGP", "minimart", "Contoh Minimart|36 Contoh Avenue 3|#01-05|Singapore 990036||"},
      {"FRX", "14 rue de l'eglise", "Boulangerie Modèle|14 Rue de l'Église|96100 Villexemple|||"},
      {"DEU", "gartnerei", "Gärtnerei Grün|Beispielhausen|Dorfstraße 12|05998 Musterstadt||"},
      {"NLD", "bakkerij", "Bakkerij Proef|Hoofdstraat 18|9999 XB Voorbeeldstad|||"},
      {"DNK", "rederi", "Eksempel Rederi|Havnegade 17B|1099 Prøveby|||"},
      {"ESP", "panaderia", "Panadería Muestra|Calle Mayor, 4|53001 Villaejemplo|Ejemplo||"},
      {"LUX", "caves", "Caves Spécimen|12, Rue Principale|9980 Exemplerange|||"},
  };
  for (const auto& [map, words, lines] : cases) {
    EXPECT_EQ(kernel::ToUtf8(Write(map, words, "", "Open lines")), lines);
  }
  // The last line is for the town alone, also where the others have to share.
  EXPECT_EQ(Write("NZL", "lawyers", "", "Few lines"),
            "Example Lawyers, Harbour House, Level 2|20 Queen Street|Sampleton 5998");
  EXPECT_EQ(Write("CAN", "example insurance", "", "Few lines"),
            "Example Insurance|Maple Tower, 1200-400 King St W|Sampleville ON K9Z 4B7");
}

TEST_F(Letter, ToAmericaSaysWhetherTheSampleTableKnowsTheDeliveryPoint) {
  const std::string layout =
      "USACountryBase=USA\nUSAElementSeparator={ "
      "}\nUSAAddressLineCount=1\nUSAAddressLine1=W20,USADPV.DPVConfInd\n";
  for (const auto& [words, answer] : {std::pair{"123 main st anytown", "Y"},
                                      {"119 main st anytown", "N"},
                                      {"apt 5 200 main st", "Y"},
                                      {"box 7 rr 1", "Y"}}) {
    EXPECT_THAT(Write("USA", words, layout), testing::StartsWith(answer)) << words;
  }
  EXPECT_THAT(kernel_.Log(), testing::Not(testing::HasSubstr("DPV")));
}

}  // namespace
}  // namespace samples
