// Sagora through the framework, on the sample data and with the real classifier.
#include "engine/typing/sagora/client.h"

#include <gmock/gmock.h>

#include "engine/catalogue/everything.h"
#include "engine/format/layouts/layout.h"
#include "engine/framework/server/mapping_data.h"
#include "engine/framework/testing/test_search.h"
#include "engine/transport/housekeeping/data_sets.h"
#include "engine/transport/housekeeping/environment.h"
#include "kernel/text/characters.h"

namespace sagora {
namespace {

using framework::Lines;
using testing::ElementsAre;

// The fixture adds Find to the framework's TestSearch, whose instance, items and count the tests
// read directly. Those hold the state of the last search, so a check on items must follow its own
// Find before another Find or Select runs.
class Sagora : public testing::Test, public framework::TestSearch {
 protected:
  Sagora() : TestSearch({.map = "", .catalogue = &catalogue::Everything()}) {}

  // Without the commas between the parts of an address.
  Lines Find(const char* map, std::string_view text, std::string_view constraint = {}) {
    // Each call selects the map afresh, so that the rows of one table may go from country to
    // country.
    Select(map, framework::kSagoraEngine);
    UFSearch search{instance, 0, text};
    search.constraint = constraint;
    // Finding nothing is no failure: the blank and hopeless lines that tests pass to Find must
    // also return 0, and only then show an empty list.
    EXPECT_EQ(UFDispatch(search), 0);
    UFGetResultCount counted{instance};
    (void)UFDispatch(counted);
    // List is called only when results are held. Otherwise the caller gets an empty Lines, which
    // is what the IsEmpty checks compare.
    Lines lines = counted.held > 0 ? List() : Lines();
    for (std::string& line : lines) {
      std::erase(line, ',');
      // The expected addresses are UTF-8 literals with accents, such as "Rue de l'Église", so the
      // engine's text is converted before it is compared. The typed text goes in as it stands.
      line = kernel::ToUtf8(line);
    }
    return lines;
  }
};

TEST_F(Sagora, FindsTheOneAddressThatALineMeans) {
  // Every row expects exactly one address. Some need a reading that the line does not spell out:
  // "214 high st" is unit 2 at number 14, and both "5 high st" and "7 high st" lie in the range
  // 5-7. "125 main st anytown" gives the house with its plain postcode, while the name of the bank
  // brings the full one.
  const struct {
    const char *map, *text, *address;
  } cases[] = {
      {"AUS", "2/14 high st sampleton nsw 2998", "Unit 2 14 High Street Sampleton NSW 2998"},
      {"AUS", "214 high st sampleton", "Unit 2 14 High Street Sampleton NSW 2998"},
      {"AUS", "flat 3 16 high st sampleton",
       "Sample House Flat 3 16 High Street Sampleton NSW 2998"},
      {"AUS", "10 esplanade port example",
       "Port Example Surf Club 10 Esplanade Port Example VIC 3997"},
      {"AUS", "12 high street sampleton vic", "12 High Street Sampleton VIC 3998"},
      {"AUS", "12a station rd north sampleton", "12A Station Road North Sampleton NSW 2998"},
      {"AUS", "5-7 hihg st smapleton", "Sampleton Bakery 5-7 High Street Sampleton NSW 2998"},
      {"AUS", "5 high st sampleton nsw", "Sampleton Bakery 5-7 High Street Sampleton NSW 2998"},
      {"AUS", "7 high st sampleton nsw", "Sampleton Bakery 5-7 High Street Sampleton NSW 2998"},
      {"AUS", "lot 7 wattle ct", "Lot 7 Wattle Court Sampleton NSW 2998"},
      {"AUS", "lookout lodge", "Lookout Lodge Summit Drive Mount Sample NSW 2996"},
      {"AUS", "po box 4 sampleton nsw", "PO Box 4 Sampleton NSW 2998"},
      {"USA", "200 main st apt 5 anytown ny", "200 Main St Apt 5 Anytown NY 12395-2005"},
      {"USA", "200 main st 5 anytown", "200 Main St Apt 5 Anytown NY 12395-2005"},
      {"USA", "200 main st 5", "200 Main St Apt 5 Anytown NY 12395-2005"},
      {"USA", "123 main st sample fa", "123 Main St Sample Falls NY 12394-1021"},
      {"USA", "123 main st sa", "123 Main St Sample Falls NY 12394-1021"},
      {"USA", "104 main st 12395", "104 Main St Anytown NY 12395-1003"},
      {"USA", "102 north main street anytown", "102 N Main St Anytown NY 12395-1102"},
      {"USA", "po box 7 12395", "PO Box 7 Anytown NY 12395-0007"},
      {"USA", "rr 1 box 7 anytown", "RR 1 Box 7 Anytown NY 12396-3207"},
      {"USA", "7 oak ct", "7 Oak Ct Anytown NY 12395-1327"},
      {"USA", "sample savings bank 125 main st anytown",
       "Sample Savings Bank 125 Main St Anytown NY 12395-1022"},
      {"USA", "125 main st anytown", "125 Main St Anytown NY 12395"},
      {"FRX", "12 bis rue de l'eglise 96100 villexemple",
       "12 BIS Rue de l'Église 96100 Villexemple"},
      {"FRX", "4 rue de l'eglise 96100", "4 Rue de l'Église 96100 Villexemple"},
      {"FRX", "bp 77 96100 villexemple", "Sample France BP 77 96100 Villexemple"},
      {"USA", "sample savings bank anytown ny",
       "Sample Savings Bank 125 Main St Anytown NY 12395-1022"},
      {"AUS", "lookout lodge mount sample", "Lookout Lodge Summit Drive Mount Sample NSW 2996"},
      {"FRX", "librairie specimen villexemple",
       "Librairie Spécimen 3 Allée des Commerces Centre commercial Échantillon 96100 Villexemple"},
      {"NZL", "10 beach road example bay", "10 Beach Road Example Bay Sampleton 5997"},
      {"NZL", "112 mill road rd 1", "112 Mill Road RD 1 Sampleton 5971"},
      {"AUS", "2 / 14 high st sampleton", "Unit 2 14 High Street Sampleton NSW 2998"},
      {"AUS", "u2/14 high st sampleton", "Unit 2 14 High Street Sampleton NSW 2998"},
      {"AUS", "u2 14 high st sampleton", "Unit 2 14 High Street Sampleton NSW 2998"},
      {"USA", "anytown po box 1", "PO Box 1 Anytown NY 12395-0001"},
      {"USA", "60 broadway 3rd floor new sample", "60 Broadway Fl 3 New Sample NY 12393-4103"},
      {"USA", "po box #7 anytown", "PO Box 7 Anytown NY 12395-0007"},
      {"USA", "104 main st 123951003", "104 Main St Anytown NY 12395-1003"},
      {"FRX", "12bis rue de l'eglise 96100", "12 BIS Rue de l'Église 96100 Villexemple"},
      {"NZL", "112 mill road rd1", "112 Mill Road RD 1 Sampleton 5971"},
      {"NZL", "10 beach rd example bay sampleton", "10 Beach Road Example Bay Sampleton 5997"},
      {"NZL", "16a queen street sampleton", "16A Queen Street Sampleton 5998"},
      {"USA", "example insurance 200 main st ste 900 anytown ny",
       "Example Insurance 200 Main St Ste 900 Anytown NY 12395-2099"},
      // Names that no comma parts from the street, and a hamlet that has none.
      {"USA", "anytown hardware main st anytown ny",
       "Anytown Hardware 127 Main St Anytown NY 12395-1023"},
      {"FRX", "2 rue des ateliers quartier de la gare 96100 villexemple",
       "2 Rue des Ateliers Quartier de la Gare 96100 Villexemple"},
      {"FRX", "4 le petit modele 96100 villexemple", "4 Le Petit Modèle 96100 Villexemple"},
      // Firms and buildings behind their street, or beside one that is called by its type.
      {"NZL", "20 queen street harbour house sampleton",
       "Example Lawyers Harbour House Level 2 20 Queen Street Sampleton 5998"},
      {"FRX", "14 rue de l'eglise boulangerie modele 96100 villexemple",
       "Boulangerie Modèle 14 Rue de l'Église 96100 Villexemple"},
      {"FRX", "25 rue du general exemple entree b 96100 villexemple",
       "Entrée B Résidence Les Tilleuls 25 Rue du Général Exemple 96100 Villexemple"},
      {"AUS", "port example surf club esplanade port example",
       "Port Example Surf Club 10 Esplanade Port Example VIC 3997"},
      {"AUS", "sampleton bakery high street sampleton",
       "Sampleton Bakery 5-7 High Street Sampleton NSW 2998"},
      // The third floor is no Apt 3.
      {"USA", "200 main st 3rd floor anytown ny", "200 Main St Anytown NY 12395"},
      // Parts in another order, and streets without their type.
      {"USA", "anytown, 104 main st", "104 Main St Anytown NY 12395-1003"},
      {"USA", "12395 104 main st", "104 Main St Anytown NY 12395-1003"},
      {"AUS", "4 high sampleton nsw", "4 High Street Sampleton NSW 2998"},
      {"NZL", "10 beach, example bay", "10 Beach Road Example Bay Sampleton 5997"},
      {"FRX", "rue de l'eglise 4 96100 villexemple", "4 Rue de l'Église 96100 Villexemple"},
      {"AUE", "210 creek road shearers' quarters",
       "Shearers' Quarters 210 Creek Road Sampleton NSW 2998"},
      {"AUE", "210 creek road shearers' quarters, sampleton 2998",
       "Shearers' Quarters 210 Creek Road Sampleton NSW 2998"},
      // A unit in front of the house, with and without its word.
      {"AUS", "2, 14 high st sampleton", "Unit 2 14 High Street Sampleton NSW 2998"},
      {"NZL", "flt c 10 beach rd, sampleton", "Flat C 10 Beach Road Example Bay Sampleton 5997"},
      {"FRX", "3 avenue gare 96100 villexemple", "3 Avenue de la Gare 96100 Villexemple"},
      {"USA", "12395 anytown, 119 main st", "119 Main St Anytown NY 12395-1020"},
      {"FRX", "31 grande rue saint modele les bains", "31 Grande Rue 96210 Saint-Modèle"},
      {"NZL", "harbour house queen street",
       "Example Lawyers Harbour House Level 2 20 Queen Street Sampleton 5998"},
  };
  // ElementsAre with one address also fails when a second one is listed. A failed row prints its
  // text, and the loop goes on with the next.
  for (const auto& c : cases) EXPECT_THAT(Find(c.map, c.text), ElementsAre(c.address)) << c.text;
}

TEST_F(Sagora, SearchesTheOtherSetsOfAustraliaAndNewZealand) {
  for (const char* map : {"AUG", "AUE"}) {
    // Only the beginning is compared, but there must still be a single result. The check on NZG
    // below is looser and lets other addresses stand beside the right one.
    EXPECT_THAT(Find(map, "4 high st sampleton nsw"), ElementsAre(testing::StartsWith("4 High")));
  }
  EXPECT_THAT(Find("NZG", "3 queen st sampleton"),
              testing::Contains(testing::StartsWith("3 Queen")));
}

TEST_F(Sagora, ListsWhatFitsAndFormatsIt) {
  // With no state typed, the same house in NSW and in VIC must both be listed, in this order. The
  // table above has the line with "vic" added, which leaves one.
  EXPECT_THAT(
      Find("AUS", "12 high street sampleton"),
      ElementsAre("12 High Street Sampleton NSW 2998", "12 High Street Sampleton VIC 3998"));
  EXPECT_EQ(items[0].score, 99);
  // In the formatted address a bar stands directly behind the street, where the one-line list goes
  // on with the town.
  EXPECT_THAT(Address(1), testing::StartsWith("12 High Street|"));
  // Without its unit the house gives three addresses, whereas "2/14 high st sampleton nsw 2998"
  // gives only Unit 2.
  EXPECT_THAT(Find("AUS", "14 high st sampleton nsw"), testing::SizeIs(3));
  EXPECT_THAT(Find("FRX", "12 rue de l'eglise villexemple"), testing::SizeIs(3));
  EXPECT_EQ(items[0].score, 100);
}

TEST_F(Sagora, PutsFirstWhatFitsBest) {
  // Here other addresses may follow, and only the first is compared. "35 elm st sample falls"
  // shows a street whose town is wrong: IsSimilarStreetElsewhere refuses a hit only if its street
  // also differs from the typed one, so an exactly matching Elm St in Anytown can stay.
  const struct {
    const char *map, *text, *address;
  } cases[] = {
      {"FRX", "96100 villexemple, 4 rue de l'eglise", "4 Rue de l'Église 96100 Villexemple"},
      {"FRX", "4 rue de l'eglise villexemple 96100", "4 Rue de l'Église 96100 Villexemple"},
      {"USA", "9 calle 1, urb villa prueba",
       "Urb Villa Prueba 9 Calle 1 San Ejemplo PR 00999-7209"},
      {"USA", "104 main anytown", "104 Main St Anytown NY 12395-1003"},
      // The street that was typed, though another one has the house.
      {"USA", "109 s main st", "S Main St Anytown NY 12395"},
      {"USA", "35 elm st sample falls", "Elm St Anytown NY 12395"},
      {"USA", "7 calle 1 urb villa p", "Urb Villa Prueba 7 Calle 1 San Ejemplo PR 00999-7207"},
      {"AUE", "211 creek rd, shearers' quarters", "Creek Road Sampleton NSW 2998"},
      {"USA", "104 main st n anytown ny", "104 N Main St Anytown NY 12395-1103"},
      {"USA", "urb villa prueba, 1 calle 1, san ejemplo",
       "Urb Villa Prueba 1 Calle 1 San Ejemplo PR 00999-7201"},
      {"USA", "1 calle 1, urb villa prueba, san ejemplo",
       "Urb Villa Prueba 1 Calle 1 San Ejemplo PR 00999-7201"},
      {"NZL", "10b beach road, example bay", "Flat B 10 Beach Road Example Bay Sampleton 5997"},
      // A direction behind or in front of the street, also while more may follow.
      {"USA", "104 main st n", "104 N Main St Anytown NY 12395-1103"},
      {"USA", "102 main street north, anytown", "102 N Main St Anytown NY 12395-1102"},
      {"USA", "500 e 5th ave", "500 5th Ave E Anytown NY 12395-1401"},
      {"USA", "500 fifth ave w", "500 5th Ave W Anytown NY 12395-1411"},
      {"USA", "10 w 42 st", "10 W 42nd St New Sample NY 12393-4201"},
      {"AUE", "2 sample house 16 high street sampleton",
       "Sample House Flat 2 16 High Street Sampleton NSW 2998"},
      // A town that is being typed, and its neighbour.
      {"AUS", "8 high street, sa", "8 High Street Sampleton NSW 2998"},
  };
  // An empty list makes at(0) throw, which ends the whole test and not just this row.
  for (const auto& c : cases) EXPECT_EQ(Find(c.map, c.text).at(0), c.address) << c.text;
}

// A similar street is refused when a town was typed and neither town nor postcode fits. For "12
// oack ave, new sample ny" a hit on an Oak Ave elsewhere has names_town true, has_town false and a
// street with differences, so TQEAcceptCandidate drops it.
TEST_F(Sagora, OffersNoOtherStreetBeforeTheTypedOne) {
  // Impasse des Lylas is spelt as typed but has no number 5, so it is offered without one. Impasse
  // des Lilas has the number but differs by one letter, which costs its street term ten points in
  // ScoreOfErrors, and it must come second.
  EXPECT_THAT(
      Find("FRX", "5 impasse des lylas villexemple"),
      ElementsAre("Impasse des Lylas 96100 Villexemple", "5 Impasse des Lilas 96100 Villexemple"));
  EXPECT_THAT(Find("USA", "oats street, anytown"), testing::IsEmpty());
  // A similar one in another town is none.
  EXPECT_THAT(Find("USA", "12 oack ave, new sample ny"), testing::IsEmpty());
  // Nor is one in another direction, or North Street.
  EXPECT_THAT(Find("AUS", "station road north"), testing::IsEmpty());
  // With a house and a town the same words do find 102 N Main St, as the table above shows. The
  // street and direction alone must give nothing.
  EXPECT_THAT(Find("USA", "main street north"), testing::IsEmpty());
}

TEST_F(Sagora, CountsAMisspeltTownForTheStreetThatWasFoundWithoutIt) {
  // The exact postcode is enough for has_town, so the hit is kept although the town is misspelt.
  // The town must still lower the score, which is why the value is checked and the returned lines
  // are not used.
  Find("FRX", "3 impasse des lylas 96100 villxeemple");
  EXPECT_EQ(items.at(0).score, 97);
}

TEST_F(Sagora, KeepsTheAddressInTheListWhileTheRestIsTyped) {
  const struct {
    const char* map;
    // These are strings and not pointers because the loop below cuts rest with substr and joins
    // the pieces.
    std::string begun, rest, address;
  } cases[] = {
      {"USA", "104 main st", " anytown ny 12395-1003", "104 Main St Anytown NY 12395-1003"},
      {"USA", "104 main st", " anytown 12395", "104 Main St Anytown NY 12395-1003"},
      {"USA", "23 broadway", " 12393", "23 Broadway New Sample NY 12393-4012"},
      {"AUS", "2/14 high st", " sampleton nsw 2998", "Unit 2 14 High Street Sampleton NSW 2998"},
      {"NZL", "10 beach road", " example bay sampleton 5997",
       "10 Beach Road Example Bay Sampleton 5997"},
      {"FRX", "4 rue de l'eglise", " 96100 villexemple", "4 Rue de l'Église 96100 Villexemple"},
      {"AUS", "5 station road", " north sampleton", "5 Station Road North Sampleton NSW 2998"},
  };
  for (const auto& c : cases) {
    // The range includes both ends, so the search runs with nothing of rest and with all of it.
    // For " 12393" that makes seven searches, from "23 broadway" to "23 broadway 12393", one for
    // each further character.
    for (size_t typed = 0; typed <= c.rest.size(); ++typed) {
      const std::string text = c.begun + c.rest.substr(0, typed);
      // Other addresses may fit a half-typed line, so the right one need only be in the list. For
      // a begun word such as the "n" of "north", TQECheckPartialTerm adds one point to a street
      // that has that direction, which helps Station Road North.
      EXPECT_THAT(Find(c.map, text), testing::Contains(c.address)) << text;
    }
  }
}

TEST_F(Sagora, FindsAUnitThatIsCalledOtherwiseButScoresItLower) {
  EXPECT_THAT(Find("AUS", "flat 2 14 high st sampleton"),
              ElementsAre("Unit 2 14 High Street Sampleton NSW 2998"));
  // An exact line reaches 99 in the tests around this one, so anything less shows that "flat" for
  // "Unit" was counted.
  EXPECT_LT(items.at(0).score, 99);
  EXPECT_THAT(Find("USA", "200 main st unit 5 anytown"),
              ElementsAre("200 Main St Apt 5 Anytown NY 12395-2005"));
  // The 200 belongs to the house and must not also pass for the apartment. No Apt 200 is found,
  // and the building is given without a unit.
  EXPECT_THAT(Find("USA", "200 main st apt 200 anytown"),
              ElementsAre("200 Main St Anytown NY 12395"));
}

TEST_F(Sagora, CountsALetterThatTheBoxLacksAgainstIt) {
  // A box that matches by its number alone is kLacksLetter in FitOfNumber. TQETermScore then
  // counts two errors more, which takes twenty points from that term. Small and capital letters
  // must have the same effect.
  for (const char* text : {"po box 7a anytown", "po box 7A anytown"}) {
    Find("USA", text);
    EXPECT_LT(items.at(0).score, 99) << text;
  }
  // The same box without the letter scores 99, so the loss above comes from the letter alone.
  Find("USA", "po box 7 anytown");
  EXPECT_EQ(items.at(0).score, 99);
}

TEST_F(Sagora, CountsALetterThatTheHouseLacksAgainstIt) {
  Find("AUS", "4a high st sampleton nsw");
  EXPECT_LT(items.at(0).score, 99);
}

TEST_F(Sagora, GivesNoNeighbourForANumberThatIsNotThere) {
  // No number 8 or 10 is offered for the missing 9. The typed street comes first without a number,
  // then the houses 9 in a similar town and in another state.
  EXPECT_THAT(Find("AUS", "9 high street sampleton nsw"),
              ElementsAre("High Street Sampleton NSW 2998", "9 High Street Exampleton NSW 2997",
                          "9 High Street Sampleton VIC 3998"));
  EXPECT_THAT(Find("USA", "200 main st apt 77 anytown"),
              ElementsAre("200 Main St Anytown NY 12395"));
  EXPECT_LT(items[0].score, 99);
  // A box number that the record lacks is kOther in FitOfNumber, and TQECheckTermConstraints then
  // refuses the hit. Unlike a missing apartment, it leaves nothing broader to offer.
  EXPECT_THAT(Find("AUS", "po box 999 sampleton nsw"), testing::IsEmpty());
  EXPECT_EQ(Find("AUS", "rose cottage 3 high st sampleton nsw").at(0),
            "3 High Street Sampleton NSW 2998");
  // These lines are blank or too vague to list. A postcode alone, for example, matches no premise,
  // organisation, street or box, one of which IsSpecific wants unless a hamlet was typed.
  for (const char* text : {"", " \t", "12", "12395", "main st", "12 ma"}) {
    EXPECT_THAT(Find("USA", text), testing::IsEmpty()) << text;
  }
}

TEST_F(Sagora, TellsWhatTheAddressLacks) {
  const struct {
    // The last field is the unused text as the engine returns it, which may differ from the
    // typing: "level 2" comes back as "Level 2" and "9e" as "9 E". An empty field means that every
    // word was used.
    const char *map, *text, *unused;
  } cases[] = {{"FRX", "4 rue des ateliers appartement 7 96100 villexemple", "appartement 7"},
               {"FRX", "2e etage 27 rue du general exemple 96100 villexemple", "2e etage"},
               {"NZL", "3b/14 queen st sampleton", "3b"},
               {"AUS", "14 high street level 2 sampleton nsw", "Level 2"},
               {"AUS", "high street 12b sampleton", "12b"},
               {"AUS", "1 high st sampleton nsw 3999", "3999"},
               {"AUS", "1 high st sampleton qld 2998", "qld"},
               // Another street, and another town of a similar name.
               {"USA", "104 n main st, sample falls", "n"},
               {"USA", "20 e elm st anytown", "e"},
               {"USA", "102 main street north sample falls", "north"},
               {"USA", "6 oak st anytown", "st"},
               {"NZL", "3 queen st east, exampleville", "east"},
               {"NZL", "3 queen st west sampleton", "west"},
               {"AUS", "44 collins pde u 3, exampleton", "exampleton"},
               {"FRX", "9e rue du general exemple villexemple", "9 E"},
               // The street is right and its town is not, or only the house is missing.
               {"AUS", "12 station road, port example", "port example"},
               {"NZL", "10 beach road exampleville", "exampleville"},
               {"FRX", "19 grande rue, villexemple", "villexemple"},
               {"USA", "12 oak ave, exampleville", "exampleville"},
               {"NZL", "11 queen street east sampleton", "11"},
               {"USA", "104 main st anytown rear entrance", "rear entrance"},
               {"AUS", "ground floor 8 high street sampleton", "ground floor"},
               // Nothing of what the address has: a postcode that is begun, a name without accents.
               {"FRX", "4 rue de l'eglise 96", ""},
               {"NZL", "po box 12 sampleton central", ""},
               {"FRX", "residence les acacias 27 rue du general exemple", ""}};
  for (const auto& c : cases) {
    // The item at index 0 is fetched next, so an empty list has to stop the test here.
    ASSERT_FALSE(Find(c.map, c.text).empty()) << c.text;
    UFGetItem first{instance, 0};
    EXPECT_EQ(UFDispatch(first), 0);
    std::string unused;
    // The pieces are joined without a separator, so a second unused piece would change the text
    // and fail the row.
    for (const UFUnusedInput& input : first.unused_input) unused += input.text;
    EXPECT_EQ(unused, c.unused) << c.text;
  }
}

TEST_F(Sagora, KeepsToTheStatesOfAConstraint) {
  EXPECT_THAT(Find("USA", "100 main st", "USA,L11,CA"),
              ElementsAre("100 Main St Port Example CA 93998-6101"));
  // The typed town lies in NY, but the constraint outweighs it: no address outside CA may appear.
  // Each also accepts an empty list.
  EXPECT_THAT(Find("USA", "100 main st sample falls", "USA,L11,CA"),
              testing::Each(testing::HasSubstr(" CA ")));
  // One constraint may name several states, by code or by full name. One that begins with another
  // country must give the same list here as the one that admits both states.
  EXPECT_EQ(Find("USA", "100 main st", "USA,L11,CA,New York,NY"),
            Find("USA", "100 main st", "AUS,L11,CA"));
  EXPECT_THAT(Find("AUS", "1 high st", "AUS,L11,VIC"), testing::SizeIs(1));
  // The three forms lack the country, lack everything behind it, or have something else in place
  // of L11. The search is sent directly because Find expects a status of 0.
  for (const char* constraint : {",L11,CA", "USA", "USA,?,CA"}) {
    UFSearch search{instance, 0, "100 main st"};
    search.constraint = constraint;
    EXPECT_EQ(UFDispatch(search), kInvalidConstraint) << constraint;
  }
}

TEST_F(Sagora, ShowsNoMoreThanItsLimit) {
  Select("AUS", framework::kSagoraEngine);
  // A limit of 3 is raised to 5, the least that the engine takes here. It is set after Select and
  // before the search that it governs.
  EXPECT_EQ(Ask(UFSetOptions{instance, {.dwThreshold = 3}}).options.dwThreshold, 5U);
  EXPECT_THAT(Search("high st nsw", 0), testing::SizeIs(5));
  // The total also counts the addresses that the limit keeps out of the list.
  EXPECT_GT(count.total, 5U);
}

TEST_F(Sagora, TakesTheNumbersOfHouseAndUnitForEachOtherWhereTheFormOfAddressAllowsIt) {
  std::shared_ptr<UFMappingData> mapping;
  ASSERT_EQ(framework::CreateMapping(HKSAcquireDataEnvironment(), "AUS", &mapping), 0);
  // The pointer to the data map shares ownership of the whole mapping, so the mapping stays alive
  // for as long as the engine holds the map.
  UFEngineCreate create{.data_map = {mapping, mapping->view.data_map},
                        .data_settings = mapping->view.settings};
  ASSERT_EQ(ITMDispatch(create), 0);
  FMTLayoutSpec layout;
  layout.variation = std::make_shared<settings::Variation>();
  for (const uint32_t mode : {0, 2}) {
    // The layout shares this variation, so changing its value is enough to switch the mode for the
    // next search on the same client.
    layout.variation->value = mode;
    UFEngineSearch search{.text = "14/2 high st sampleton nsw", .layout = &layout};
    EXPECT_EQ(create.client->Dispatch(search), 0);
    UFEngineResult first;
    EXPECT_EQ(create.client->Dispatch(first), 0);
    ASSERT_NE(first.data, nullptr);
    // The element read here is the house number. With mode 2 the line "14/2" is turned round to
    // unit 2 of house 14, so it is "14"; with mode 0 it must be something else.
    const bool is_unit_2 = datafiles::ElementName(*first.data, {datafiles::kPremise, 0, 0}) == "14";
    EXPECT_EQ(is_unit_2, mode == 2);
  }
}

TEST_F(Sagora, TheSecondEngineOnlyClassifies) {
  Select("AUS", framework::kClassifyingEngine);
  // The cut shows in the commas: unit, house with street, then the town with state and postcode.
  // The words stay in small letters as typed, since no address is looked up.
  EXPECT_THAT(Search("2/14 nowhere st anyplace nsw 2000"),
              ElementsAre("2, 14 nowhere st, anyplace nsw 2000"));
  EXPECT_EQ(items[0].score, 100);
}

TEST_F(Sagora, RefusesOtherCountries) {
  HKHDataSet britain;
  britain.name = "GBR";
  // Only the base set with its name is supplied, and no settings, so the country must be refused
  // before anything more is needed.
  UFEngineCreate create{.data_map = std::make_shared<HKDataMap_t>(HKDataMap_t{.base = &britain})};
  EXPECT_EQ(ITMDispatch(create), kWrongDataSet);
}

}  // namespace
}  // namespace sagora
