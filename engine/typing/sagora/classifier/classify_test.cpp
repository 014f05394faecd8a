/*
 * Feeds typed lines of several data sets to Classify and compares the cuts that come back, each
 * written as one string of type numbers and texts. The first test looks only at the leading cut,
 * the second at the further cuts and their order, the third at lines that must give none. The last
 * one adds a word to the tables that Classify reads. That word outlives the call and nothing here
 * takes it back, so a test put behind it would see it too.
 */
#include "engine/typing/sagora/classifier/classify.h"

#include <gmock/gmock.h>

#include "engine/typing/sagora/classifier/word_tables.h"

namespace classifier {
namespace {

// Each cut as "2:12|4:high st".
std::vector<std::string> Cuts(std::string_view data_set, std::string_view input) {
  std::vector<std::string> lines;
  for (const Cut& cut : Classify(input, data_set)) {
    // The reference stays good while the pieces are added, as the vector grows only at the next
    // cut.
    std::string& line = lines.emplace_back();
    for (const Piece& piece : cut) {
      // The number is the value of the Type, such as 6 for a postcode and 8 for a state, so
      // renumbering that enum breaks the expected strings.
      line += (line.empty() ? "" : "|") + std::to_string(piece.type) + ":" + piece.text;
    }
  }
  return lines;
}

TEST(Classifier, ReadsOrdinaryAddressesRightAtTheFirstTry) {
  // A ZIP Code loses its add-on, so "12395-2005" gives 12395. "paris 9e" gives 75000 + 9 = 75009,
  // but in "rue de paris 9" the link before the town prevents that, and the 9 is taken as the
  // beginning of a postcode. French letters are single Latin-1 bytes. The literal behind \xE9 is
  // split because the "e" that follows is a hexadecimal digit and would become part of the escape.
  const struct {
    const char *data_set, *input, *cut;
  } cases[] = {
      {"AUS", "2/14 high st sampleton nsw 2998", "1:2|2:14|4:high st|5:sampleton|8:nsw|6:2998"},
      {"AUS", "2/14 a high st sampleton", "1:2|2:14a|4:high st|5:sampleton"},
      {"AUS", "unit 2/14 high st sampleton", "1:Unit 2|2:14|4:high st|5:sampleton"},
      {"AUG", "U 2 5-7 Station Road North Port Example",
       "1:Unit 2|2:5-7|4:Station Road North|5:Port Example"},
      {"AUS", "Sample House 16 High St, Sampleton, Australia",
       "3:Sample House|2:16|4:High St|5:Sampleton"},
      {"AUS", "lot 7 wattle ct sampleton 2998", "2:lot 7|4:wattle ct|5:sampleton|6:2998"},
      {"AUS", "12 a station road north sampleton", "2:12a|4:station road north|5:sampleton"},
      {"AUS", "shop 2, 1200, high st", "1:Shop 2|2:1200|4:high st"},
      {"AUS", "\"14 high st (north)\"; \"port\"\r\n2998", "2:14|4:high st north|5:port|6:2998"},
      {"AUS", "1200 high st sampleton", "2:1200|4:high st|5:sampleton"},
      {"AUE", "locked bag 4001 sampleton", "7:Locked Bag 4001|5:sampleton"},
      {"AUS", "high st, no. 16, sampleton", "4:high st|2:16|5:sampleton"},
      {"NZL", "flat 2 no.15 hill road", "1:Flat 2|2:15|4:hill road"},
      {"USA", "calle 1 8, san ejemplo", "4:calle 1|2:8|5:san ejemplo"},
      {"USA", "200 main st no 5 anytown", "2:200|4:main st|1:5|5:anytown"},
      {"USA", "200 main st apt 5 anytown ny 12395-2005",
       "2:200|4:main st|1:Apt 5|5:anytown|8:ny|6:12395"},
      {"USA", "12 1/2 W 42nd St #5 New Sample", "2:12 1/2|4:W 42nd St|1:5|5:New Sample"},
      {"USA", "12345 State Route 66 Sample Falls", "2:12345|4:State Route 66|5:Sample Falls"},
      {"USA", "104 Main St, Anytown, NY 12395-1003, leave at the rear door",
       "2:104|4:Main St|5:Anytown|8:NY|6:12395"},
      {"USA", "12395 104 main st", "6:12395|2:104|4:main st"},
      {"USA", "104 main st anytown ny12395", "2:104|4:main st|5:anytown|8:ny|6:12395"},
      {"USA", "RR 1 Box 7 Anytown", "13:RR 1|25:Box 7|5:Anytown"},
      {"USA", "Attn Sales, P.O. Box 12395 Anytown", "18:Attn Sales|7:PO Box 12395|5:Anytown"},
      {"FRX", "12 bis rue de l'eglise 96100 villexemple france",
       "2:12|21:bis|4:rue de l'eglise|6:96100|24:villexemple"},
      {"FRX", "n\xB0 12 bis rue de l'eglise", "2:12|21:bis|4:rue de l'eglise"},
      {"FRX", "rue du 8 mai 1945, villexemple", "4:rue du 8 mai 1945|24:villexemple"},
      {"FRX",
       "Mairie 1B all\xE9"
       "e de france, Saint-Mod\xE8le",
       "22:Mairie|2:1|21:B|4:all\xE9"
       "e de france|24:Saint-Mod\xE8le"},
      {"FRX", "96100 villexemple 12 rue de l'eglise",
       "6:96100|24:villexemple|2:12|4:rue de l'eglise"},
      {"FRX", "rue de l'eglise 12 villexemple", "4:rue de l'eglise|2:12|24:villexemple"},
      {"FRX", "5 rue a 96100 villexemple", "2:5|4:rue a|6:96100|24:villexemple"},
      {"FRX", "4 rue d'arche paris 9e", "2:4|4:rue d'arche|24:paris|6:75009"},
      {"FRX", "4 rue d'arche paris 75009", "2:4|4:rue d'arche|24:paris|6:75009"},
      {"FRX", "4 rue de paris 75009", "2:4|4:rue de paris|6:75009"},
      {"FRX", "4 rue de paris 9", "2:4|4:rue de paris|6:9"},
      {"FRX", "4 rue d'arche96100 villexemple", "2:4|4:rue d'arche|6:96100|24:villexemple"},
      {"FRX", "bp 40012 96109 villexemple cedex", "7:BP 40012|6:96109|24:villexemple cedex"},
      {"NZL", "112 mill road rd 1 sampleton 5971", "2:112|4:mill road|13:RD 1|14:sampleton|6:5971"},
      {"NZG", "10 beach road, example bay, sampleton",
       "2:10|4:beach road|12:example bay|5:sampleton"},
      {"NZL", "private bag 12 sampleton", "7:Private Bag 12|15:sampleton"},
  };
  for (const auto& c : cases) {
    const auto cuts = Cuts(c.data_set, c.input);
    // Without any cut the empty string is compared, so the case fails with a message and the loop
    // goes on to the next.
    EXPECT_EQ(cuts.empty() ? "" : cuts[0], c.cut);
  }
}

// ElementsAre fixes all cuts and their order, while Contains asks for one among them and lets the
// others change.
TEST(Classifier, OffersEachLikelyCutAndBothMeaningsOfAWord) {
  using testing::Contains, testing::ElementsAre;
  // Nothing parts the street from the town here, so each place where the street may end gives a
  // cut, and the last cut has no town.
  EXPECT_THAT(Cuts("AUS", "10 esplanade port example"),
              ElementsAre("2:10|4:esplanade port|5:example", "2:10|4:esplanade|5:port example",
                          "2:10|4:esplanade port example"));
  // ReadFromState takes "ct" as the state first. As it ends the line it is doubtful, so a copy
  // without the state is read afterwards and gives the court.
  EXPECT_THAT(Cuts("USA", "7 oak ct"), ElementsAre("2:7|4:oak|8:ct", "2:7|4:oak ct"));
  EXPECT_THAT(Cuts("USA", "7 main st north sample"), Contains("2:7|4:main st|5:north sample"));
  EXPECT_THAT(Cuts("USA", "7 main st n 5, anytown"),
              ElementsAre("2:7|4:main st n|1:5|5:anytown", "2:7|4:main st n 5|5:anytown"));
  // Naming a single cut also rules out a second one that makes the 5 a unit, as happens with "main
  // st n 5" above.
  EXPECT_THAT(Cuts("USA", "7 old hwy 5, anytown"), ElementsAre("2:7|4:old hwy 5|5:anytown"));
  EXPECT_THAT(Cuts("AUS", "lookout lodge"), Contains("3:lookout lodge"));
  EXPECT_THAT(Cuts("USA", "anytown, 7 main st"),
              ElementsAre("3:anytown|2:7|4:main st", "5:anytown|2:7|4:main st"));
  EXPECT_THAT(Cuts("AUS", "sample house high street sampleton"),
              Contains("3:sample house|4:high street|5:sampleton"));
  EXPECT_THAT(Cuts("FRX", "2 rue des ateliers quartier de la gare 96100 villexemple"),
              Contains("2:2|4:rue des ateliers|22:quartier de la gare|6:96100|24:villexemple"));
  EXPECT_THAT(Cuts("FRX", "boulangerie modele rue haute 96100 villexemple"),
              Contains("22:boulangerie modele|4:rue haute|6:96100|24:villexemple"));
  // Washington, or the beginning of a town.
  EXPECT_THAT(Cuts("USA", "7 main st wa"), ElementsAre("2:7|4:main st|8:wa", "2:7|4:main st|5:wa"));
}

TEST(Classifier, OffersNothingThatCannotBeSearched) {
  // For the empty line the classifier's words_.size() - 1 wraps round to the greatest size_t,
  // which IsFree must refuse before a word is looked up. The other lines have numbers or too
  // little of a name.
  for (const char* input : {"", " , . ", "12", "2/14", "unit 2 14", "12 hi", "#"}) {
    EXPECT_THAT(Cuts("AUS", input), testing::IsEmpty()) << input;
  }
  EXPECT_THAT(Cuts("GBR", "12 high street"), testing::IsEmpty());
  // A kind of street with nothing but links behind it, or with a link and one letter, is not yet a
  // name. "5 rue a" with its town does give a cut in the first test.
  for (const char* input : {"12 rue", "12 rue de la", "12 rue d'", "12 rue d'e"}) {
    EXPECT_THAT(Cuts("FRX", input), testing::IsEmpty()) << input;
  }
}

TEST(Classifier, LearnsFurtherAmericanWordsAndKeepsItsOwn) {
  SetAddedWords(kSubPremise, {"Cabana"});
  // "apt" must still be read as a unit, which shows that the added word joins the built-in ones
  // and does not replace them.
  EXPECT_EQ(Cuts("USA", "1 main st cabana 2 apt 3")[0], "2:1|4:main st|1:Cabana 2|1:Apt 3");
}

}  // namespace
}  // namespace classifier
