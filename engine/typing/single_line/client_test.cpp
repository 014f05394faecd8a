/*
 * Types lines of text into a search engine that runs over small sample data sets, and compares
 * what it finds with fixed strings. A found list is one string: addresses in their order with "|"
 * between them, behind each the parts of the line that it left unused, in square brackets. A
 * search that fails gives a negative number in place of the list. Most tests open one data set
 * after another on a shared fixture; those that need a network port or another length of second
 * build their own engine, and the last one feeds encoded batches straight to Matches. What is set
 * on an engine holds for the searches that follow, so the order of statements within a test
 * matters.
 */
#include "engine/typing/single_line/client.h"

#include <gtest/gtest.h>

#include "engine/transport/testing/test_port.h"
#include "engine/typing/single_line/client_matches.h"
#include "engine/typing/single_line/testing/test_single_line.h"
#include "engine/typing/single_line/texts.h"
#include "kernel/error.h"
#include "kernel/testing/test_kernel.h"

namespace single_line {
namespace {

using namespace framework;

struct Case {
  // The text must match as a whole, so a changed order, a lost bracket or one address too many
  // fails the case. An empty string usually stands for an empty list, but also for an entry that
  // has none of the shown elements; only Count() tells these apart.
  const char *line, *found;
};

// Two tests share this list, one of them over a port, and both switch the scores on, hence the
// number behind each address. A full match has 100. Errors of spelling cost a little ("anyt0wn"
// gives 96, "hgh" with "anytwn" 86), unused input more: without its house 99 the street gets 66,
// and 55 if the postcode fits neither. An empty line finds nothing, whereas a line of nothing but
// separators and wildcards is an error, -8653.
const std::vector<Case> kBritishCases = {
    {"12 high st, anytown", "12 High Street Anytown 100"},
    {"12, ab1 2cd", "12 High Street Anytown 100"},
    {"12 high street", "12 High Street Anytown 100|12 High Street Samplebury 100"},
    {"12 hgh st, anytwn", "12 High Street Anytown 86"},
    {"12 high, anytown", "12 High Street Anytown 73"},
    {"12 high street, anyt0wn", "12 High Street Anytown 96"},
    {"99 high street, anytown", "High Street Anytown 66 [99]"},
    {"12 station rd, anytown", "12 Station Road Anytown 100|12A Station Road Anytown 90"},
    {"12a station rd, anytown", "12A Station Road Anytown 100"},
    {"flat 2, 25 high street, anytown", "Flat 2 25 Rose House High Street Anytown 100"},
    {"flat b, carlton court", "Flat B 14 Carlton Court Station Road Samplebury 100"},
    {"b, chapel row, anytown", "B Chapel Row Anytown 100"},
    {"2a meadow way, anytown", "2A Meadow Way Anytown 100"},
    {"P.O. Box 77, anytown", "77 Anytown 100"},
    {"red lion, samplebury", "The Red Lion 21 High Street Samplebury 100"},
    {"*bakery, anytown", "Sample Bakery 40 High Street Anytown 100"},
    {"7 sta* rd, any*", "7 Station Road Anytown 100"},
    {"any* high street 12", "12 High Street Anytown 100"},
    {"flat caretaker's, carlton court", "14 Carlton Court Station Road Samplebury 86"},
    {"Mr Nobody, 7 station rd, anytown", "7 Station Road Anytown 75 [Mr Nobody]"},
    {"7 tsation road, anytown, sampleshire", "7 Station Road Anytown 95"},
    {"12 high street, anytown, ab1 3ef", "12 High Street Anytown 85 [ab1 3ef]"},
    {"12 high street anytown ab9 9zz", "12 High Street Anytown 80 [ab9 9zz]"},
    {"99 high street, anytown, ab9 9zz", "High Street Anytown 55 [99] [ab9 9zz]"},
    {"7 tsation raod, anytown, ab1 3ef", "7 Station Road Anytown 90"},
    {"station hotel", "Station Hotel 14 Station Hotel Station Road Anytown 100"},
    {"hilltop@P", "Hilltop Hill Lane Anytown 100"},
    {"vicarage@S", ""},
    {"", ""},
    {" ,*?, .", "-8653"},
};

// GoogleTest makes a new object for each TEST_F, so scores, shown elements, options and the open
// data set never pass from one test to the next. Within a test they stay until they are set again.
class SingleLine : public testing::Test {
 protected:
  // The data set stays open afterwards, so a test may go on with engine_.Find() on the last one.
  // What is in engine_.shown or shows_scores must be set before the call.
  void Expect(const char* map, const std::vector<Case>& cases) {
    engine_.Open(map);
    // EXPECT rather than ASSERT lets the remaining cases run after a failure, and the typed line
    // in the message tells which one it was.
    for (const auto& [line, found] : cases) EXPECT_EQ(engine_.Find(line), found) << line;
  }

  // Members are built in the order of their declaration and destroyed in reverse, so the kernel
  // exists before the engine and outlives it. The tests that have no fixture declare theirs in the
  // same order.
  TestKernel kernel_;
  TestSingleLine engine_;
};

TEST_F(SingleLine, FindsBritishAddressesWithTheirScores) {
  engine_.shows_scores = true;
  Expect("GBR", kBritishCases);
}

// The engine takes the address of the port when it is built, which the fixture's own engine can't.
// The port is declared before it and so outlives it. As the expected strings are the very ones of
// the local search, scores, order and unused input must all survive the transport.
TEST(SingleLineThreads, FindsTheSameOverTheNetwork) {
  const TestKernel kernel;
  const TestPort port;
  TestSingleLine engine(port.Address());
  engine.Open("GBR");
  engine.shows_scores = true;
  for (const auto& [line, found] : kBritishCases) EXPECT_EQ(engine.Find(line), found) << line;
}

TEST_F(SingleLine, FindsAddressesAsOtherCountriesWriteThem) {
  // In "2/14" the unit stands before the house, and the answer is the same as for "Unit 2 14". A
  // level or floor that the data lack goes into brackets and doesn't cost the house. "Station rd
  // n" without a letter also brings 12A beside 12.
  Expect("AUS",
         {{"Unit 2 14 High St, Sampleton NSW 2998", "Unit 2 14 High Street Sampleton"},
          {"2/14 high st, sampleton nsw", "Unit 2 14 High Street Sampleton"},
          {"level 3, 2/14 high st, sampleton nsw", "Unit 2 14 High Street Sampleton [Level 3]"},
          {"2nd floor, 14 high st, sampleton nsw", "14 High Street Sampleton [2nd floor]"},
          {"lot 7, wattle ct, sampleton", "Wattle Court Sampleton"},
          {"12 station rd n, sampleton",
           "12 Station Road North Sampleton|12A Station Road North Sampleton"}});
  // "12 bis" and "12B" are the same house here. Where no such house exists, as with 96B and 13bis,
  // the street is the answer and number and suffix stay together in one bracket. Accents needn't
  // be typed, and "st" stands for "Saint".
  Expect("FRX", {{"14 rue de l'eglise, villexemple", "14 Rue de l'Église Villexemple"},
                 {"12 bis r. de l'Église, 96100 Villexemple", "12 BIS Rue de l'Église Villexemple"},
                 {"12B rue de l'eglise, villexemple", "12 BIS Rue de l'Église Villexemple"},
                 {"96B rue de l'eglise, villexemple", "Rue de l'Église Villexemple [96B]"},
                 {"13bis rue de l'eglise, villexemple", "Rue de l'Église Villexemple [13bis]"},
                 {"rue de l'eglise 96100", "Rue de l'Église Villexemple"},
                 {"3 rue de l'eglise, 96210 st modele", "3 Rue de l'Église Saint-Modèle"}});
  // House 7 has no flats.
  Expect("CAN", {{"2-7 lakeshore dr, sampleville", "7 Lakeshore Dr [2]|7A Lakeshore Dr [2]"},
                 {"3-15a church st, sample bay", "Apt 3 15A Church St"}});
  // The postcode is that of the other side of the street.
  Expect("NLD", {{"Hoofdstraat 12, 9999 XA Voorbeeldstad",
                  "Hoofdstraat Voorbeeldstad [12]|12 Hoofdstraat Voorbeeldstad [9999 XA]"}});
  // Whoever mistakes the state is sure of the street.
  Expect("AUS", {{"unit 1, 44 collins parade, sampleton nsw",
                  "Unit 1 44 Collins Parade Sampleton [NSW]"}});
  // "ue" finds "ü", and a building at the back is found behind the number of its house.
  Expect("DEU", {{"05998 dorfstr 1", "1 Dorfstraße Musterstadt"},
                 {"am muehlbach 7 hinterhaus", "Hinterhaus 7 Am Mühlbach Musterstadt"}});
  // The numbers in a postcode are no houses.
  Expect("CAN",
         {{"j9z 2e5", "Rue de l'Église"}, {"rue principale j9z 2e5", "Rue Principale [j9z 2e5]"}});
  // The data have other words for a flat, or none.
  Expect("LPG", {{"apt 1, rose house", "1 Rose House High Street Anytown"},
                 {"16b high street", "14 A 16 B High Street Anytown"},
                 {"flat 7, rose house, high st", "Rose House High Street Anytown [flat 7]"}});
  Expect("AUG", {{"14 high street unit 1b, sampleton", "14 High Street Sampleton"}});
  // Another house, or another street, has such a flat.
  Expect("IRL", {{"11A sample road, dublin 4", "Sample Road Dublin [11A]"},
                 {"flat 2 18 sample road", "Apartment 2 18 Sample Road Dublin"}});
  // The text for this set has the number and the town but no street, so only the missing bracket
  // for "queen street" shows that the street was matched. The unit b is left over.
  Expect("NZL", {{"b/5 queen street, exampleville", "5 Exampleville [b]"}});
  Expect("AUS", {{"3 high street unit 2, sampleton vic", "3 High Street Sampleton [unit 2]"}});
  // Unused input comes back without its punctuation: "st. tv," is told as "st tv".
  Expect("DNK", {{"havnegade 9, st. tv, 1099", "9 Havnegade Prøveby [st tv]"}});
  // The floor and side are matched in several spellings, "piso 1 izquierda" being "1º Izda". If
  // the house is there and the flat isn't, only the flat is left over. If the house 2a isn't
  // there, both are, each in a bracket of its own, as the flat can't be looked for without its
  // house.
  Expect("ESP",
         {{"calle mayor 2 piso 1 izquierda, villaejemplo", "1º Izda 2 Calle Mayor Villaejemplo"},
          {"calle mayor 2 2º dcha, villaejemplo", "2 Calle Mayor Villaejemplo [2 Dcha]"},
          {"calle mayor 2a 1º dcha, villaejemplo", "Calle Mayor Villaejemplo [2a] [1 Dcha]"},
          {"av estacion 4 villaejemplo", "4 Avenida de la Estación Villaejemplo"}});
  Expect("SGP", {{"blk 36 contoh ave 3 unit 03-05", "36 #03-05 Contoh Avenue 3"},
                 {"990036 #03-05", "36 #03-05 Contoh Avenue 3"}});
  // The D before the postcode is not taken for the letter of house 3. A slash puts the house first
  // here, so "5/3" is house 5 with 3 left over, the reverse of the Australian "2/14". With "2/2a"
  // the houses 2, 2a and 2ab all come, each with 2a unused.
  Expect("DEU", {{"haupt* nr. 3, musterstadt", "3 Hauptstraße Musterstadt"},
                 {"hauptstr. 3 D - 05999 musterstadt", "3 Hauptstraße Musterstadt"},
                 {"hauptstr. 5/3, musterstadt", "5 Hauptstraße Musterstadt [3]"},
                 {"hauptstr. 2/2a, musterstadt",
                  "2 Hauptstraße Musterstadt [2a]|2a Hauptstraße Musterstadt [2a]|2ab "
                  "Hauptstraße Musterstadt [2a]"}});
}

TEST_F(SingleLine, FindsAmericanAddresses) {
  // The codes choose which elements make up the text of an address. With these the four digits
  // behind the town appear too, such as 1003 of 12395-1003, which distinguish addresses more
  // finely than street and town do.
  engine_.shown = "P21 P11 B11 S11 L31 C21";
  // How much is left over depends on what was found: number 104 of North Main St exists, so only
  // "apt 2" remains, but Elm St has no 3, so both 3 and "apt 5" do. If the street isn't in the
  // town, the town alone is the answer, with "104 queen st" in one piece.
  Expect("USA", {{"104 Main Street, Anytown, NY 12395", "104 Main St Anytown 1003"},
                 {"104 north main st, 12395", "104 N Main St Anytown 1103"},
                 {"12395-1003", "104 Main St Anytown 1003"},
                 {"200 Main St Apt 5, Anytown", "Apt 5 200 Main St Anytown 2005"},
                 {"3 elm st apt 5, 12395", "Elm St Anytown [3] [apt 5]"},
                 // South Main St, or the first letter of the St.
                 {"108 main s, anytown ny", "108 S Main St Anytown 1205"},
                 {"108 main s",
                  "108 Main St Port Example 6105|108 Main St Anytown 1005|108 S Main St "
                  "Anytown 1205|108 Main St Sample Falls 1005"},
                 {"104 n main st apt 2, anytown", "104 N Main St Anytown 1103 [apt 2]"},
                 // Box 7 is on RR 1.
                 {"rr 3, box 7, anytown", "Anytown [RR 3] [box 7]"},
                 {"box 7 rr 3 anytown", "Anytown [box 7] [RR 3]"},
                 {"104 queen st, anytown ny", "Anytown [104 queen st]"},
                 {"200 main e, anytown", "200 Main St Anytown [e]"},
                 {"500 6th ave e, anytown", "Anytown [500 6th ave e]"},
                 {"po box 7, 12395", "7 Anytown 0007"}});
}

TEST_F(SingleLine, NeedsNoCommas) {
  // Without commas the line has to be cut by what its words could be. "ab12cd12" falls into the
  // postcode ab1 2cd and the house 12. In "2 rose house high street" the 2 stands before the name
  // of a house and is its flat, not a number in the street. Words that fit nowhere, as "ring
  // twice", remain together.
  Expect("GBR",
         {{"12 high street anytown", "12 High Street Anytown"},
          {"a chapel row anytown", "A Chapel Row Anytown"},
          {"b chapel row anytown", "B Chapel Row Anytown"},
          {"ab12cd12", "12 High Street Anytown"},
          {"12 hihg st anytown", "12 High Street Anytown"},
          {"12 high street anytwn", "12 High Street Anytown"},
          {"12 hihg street anytwn", "12 High Street Anytown"},
          {"flat 2 high street anytown", "Flat 2 25 Rose House High Street Anytown"},
          {"flat 2 25 high st anytown", "Flat 2 25 Rose House High Street Anytown"},
          {"2 rose house high street", "Flat 2 25 Rose House High Street Anytown"},
          {"the red lion 21 high street samplebury", "The Red Lion 21 High Street Samplebury"},
          {"99 high street anytown", "High Street Anytown [99]"},
          {"7 station road anytown ring twice", "7 Station Road Anytown [ring twice]"}});
  Expect("FRX", {{"14 rue de l'eglise 96100 villexemple", "14 Rue de l'Église Villexemple"}});
  // "2/14" is split only where the unit exists. "2/1402" matches no house and is left whole, not
  // as 2 and 1402. In "high street 14 2998" the first number is the house and the second the
  // postcode.
  Expect("AUS", {{"14 high st sampleton nsw 2998", "14 High Street Sampleton"},
                 {"high street 2/14 sampleton", "Unit 2 14 High Street Sampleton"},
                 {"high street 2/1402, sampleton vic", "High Street Sampleton [2/1402]"},
                 {"high street 14 2998", "14 High Street Sampleton"}});
  // Shorter than the codes of the American test above: the digits behind the town are gone from
  // the expected texts.
  engine_.shown = "P21 P11 S11 L31";
  Expect("USA", {{"104 north main st anytown ny 12395", "104 N Main St Anytown"},
                 {"104 main st, anytown ny 12395 usa", "104 Main St Anytown"},
                 {"main st 12395", "Main St Anytown"},
                 {"200 main st apt 5 12395", "Apt 5 200 Main St Anytown"},
                 // The house has the number of the postcode.
                 {"12395 main st 12395", "Main St Anytown [12395]"},
                 // "Mill Ln" is neither a remark beside Anytown nor beside Anytown Station.
                 {"4 mill ln anytown", "4 Mill Ln Anytown"}});
  // Holds for the French, German and British cases up to the end of this test. Rose House is
  // therefore missing from the text of flat 2 in number 25, though the same flat has it further
  // up.
  engine_.shown = "P21 P11 S11 L21";
  // The street is not in front of the Gare de Villexemple, nor a postcode the house's number.
  Expect("FRX", {{"3 avenue de la gare villexemple", "3 Avenue de la Gare Villexemple"},
                 {"96100 rue de l'eglise 3", "3 Rue de l'Église Villexemple"}});
  // "2 ab" is joined to the house 2ab, since that exists. The next test has the counterpart: there
  // is no 3fo, so "3 fo" finds house 3 and leaves "fo".
  Expect("DEU", {{"05999 hauptstr. 3", "3 Hauptstraße Musterstadt"},
                 {"hauptstr. 2 ab musterstadt", "2ab Hauptstraße Musterstadt"}});
  // Here the house comes first and the flat second, so "25/2" is flat 2 of number 25, whereas
  // "2/14" in the Australian cases is unit 2 of number 14.
  Expect("GBR", {{"25/2 high st anytown", "Flat 2 25 High Street Anytown"}});
}

TEST_F(SingleLine, KeepsWhatItTakesForATypingMistake) {
  Expect("GBR", {{"12 new high street, anytown", "12 High Street Anytown [new]"}});
  Expect("DEU", {{"hauptstr. 3 fo, musterstadt", "3 Hauptstraße Musterstadt [fo]"}});
  // Anytown leaves no bracket although the address found is in Sample. The same holds for "3 e oak
  // ct, anytown" in a later test, while an address in Example does leave "[anytown]".
  Expect("USA",
         {{"530 e 5th ave, anytown", "530 5th Ave E Sample"}, {"1 ct anytown", "Sample [1 ct]"}});
  // Nobody sees that Anytown is also Newtown.
  Expect("GBR", {{"high street, nortown", "High Street Anytown [nortown]"},
                 {"high street, newtwon", "High Street Anytown"}});
  // The Gare of Avenue de la Gare is but like the "grand".
  Expect("LUX", {{"5 grand-rue", ""}});
}

// The postcode and the number are enough, though there is such a street elsewhere.
TEST_F(SingleLine, FindsTheHouseByItsPostcode) {
  Expect("GBR", {{"3 green lane, anytown, ab1 3hj", "3 Mill Lane Anytown [green lane]"}});
}

// Nor does a wrong postcode cost the house, though its street may have that postcode too.
TEST_F(SingleLine, TellsThatThePostcodeIsAnother) {
  Expect("FRX", {{"3 rue de l'eglise 96200 villexemple", "3 Rue de l'Église Villexemple [96200]"}});
  // Two readings are equally good, the house with another postcode and the street of that postcode
  // without the house, so both are listed. The comma makes no difference.
  Expect("NLD", {{"hoofdstraat 7 9999 xb voorbeeldstad",
                  "7 Hoofdstraat Voorbeeldstad [9999 xb]|Hoofdstraat Voorbeeldstad [7]"},
                 {"hoofdstraat 7, 9999 xb",
                  "7 Hoofdstraat Voorbeeldstad [9999 xb]|Hoofdstraat Voorbeeldstad [7]"}});
  // The same tie as in the Dutch case, but with the street before the house. The order is part of
  // the expected text, so a change in how equal matches are sorted shows up here.
  Expect("GBR", {{"40 high street, ab1 2cd",
                  "High Street Anytown [40]|40 High Street Anytown [ab1 2cd]"}});
}

// Neither the flat nor the firm of another house is what was typed with a house that is not there.
TEST_F(SingleLine, LeavesTheNumbersOfAnotherHouse) {
  // Flat 2 exists in number 25 of this street and is found when no number is typed. With 99, which
  // is missing, it must not be borrowed from there, so flat and number are both left over. With
  // 12, which exists in two towns but has no such flat, only the flat is.
  Expect("GBR",
         {{"flat 2, 99 hihg street, anytown", "High Street Anytown [flat 2] [99]"},
          {"flat 2, 12 hihg street",
           "12 High Street Anytown [flat 2]|12 High Street Samplebury [flat 2]"},
          {"flat one, 25 hihg street", "Flat 1 25 Rose House High Street Anytown"},
          {"flat 2, 99 old high street, anytown", "High Street Anytown [flat 2] [99 old]"},
          {"flat b, 16 staton raod, samplebury", "Station Road Samplebury [flat b] [16]"},
          {"40, anytown, ab1 2cd", "High Street Anytown [40]|40 High Street Anytown [ab1 2cd]"}});
  // There is no number 15, so unit, house and the word "old" remain in one bracket. Unit and house
  // are also read behind the street, and "2 14" without a slash means the same as "2/14".
  Expect("AUS", {{"2/15 old high street, sampleton nsw", "High Street Sampleton [2/15 old]"},
                 {"acme pty ltd 2/14 high street, sampleton",
                  "Unit 2 14 High Street Sampleton [acme pty ltd]"},
                 {"sampleton high street 3/14", "Unit 3 14 High Street Sampleton"},
                 {"high st 2/14 sampleton", "Unit 2 14 High Street Sampleton"},
                 {"high street 2 14", "Unit 2 14 High Street Sampleton"}});
  Expect("ESP", {{"calle nueva 2, 1 izda, villaejemplo", "Villaejemplo [calle nueva 2] [1 Izda]"}});
  // The 3 belongs to the name of the avenue and 35 is the house. Taking the first number behind
  // "avenue" for the house would go wrong here.
  Expect("SGP", {{"contoh avenue 3 35 #05-12", "35 #05-12 Contoh Avenue 3"}});
  Expect("GBR", {{"99 high street xx 2, anytown", "High Street Anytown [99] [xx 2]"}});
  // House 3 exists too, as other cases show, but in Germany the number behind the street wins over
  // the one in front, so 5 is found and 3 left over.
  Expect("DEU", {{"3 hauptstr. 5, musterstadt", "5 Hauptstraße Musterstadt [3]"}});
  Expect("DEU", {{"hauptstr. 2 ab", "2ab Hauptstraße Musterstadt"},
                 {"hauptstr.3 musterstadt", "3 Hauptstraße Musterstadt"}});
  Expect("DNK", {{"hanegade 17 b", "17B Havnegade Prøveby"}});
  // "iii" finds the unit 3, and a street is found without the first word of its name,
  // "Burgemeester", which isn't reported as missing.
  Expect("NLD",
         {{"van voorbeeldlaan 12 iii", "12 3 Burgemeester van Voorbeeldlaan Voorbeeldstad"}});
  Expect("AUS", {{"gpo box 12, sampleton vic", "Sampleton [12]"}});
  // Box 78 isn't there and is left over with its word. Box 77 is, and then "cedex" is what
  // remains.
  Expect("FRX", {{"bp 78, villexemple cedex", "Villexemple [BP 78]"},
                 {"bp 77, villexemple cedex", "77 Villexemple [cedex]"}});
  Expect("GBR", {{"9 (1f1) castle terrace", "9 Castle Terrace Newport Sample"}});
}

// A street or town that exists is no misspelt other one; where the two do not meet, one is left.
TEST_F(SingleLine, TakesNoNameThatExistsForAnother) {
  // Samplebury exists but has no Mill Lane, so the house is shown where it is and the town left
  // over. The misspelt "sampleury" fares the same: it is not bent into Anytown to make the line
  // fit.
  Expect("GBR", {{"3 mill lane, samplebury", "3 Mill Lane Anytown [samplebury]"},
                 {"1 market place anytown", "1 Market Place Newport Sample [anytown]"},
                 {"3 mill lane, sampleury", "3 Mill Lane Anytown [sampleury]"},
                 {"64 high street newport sample",
                  "High Street Anytown [64] [newport sample]|High Street Samplebury [64] "
                  "[newport sample]"}});
  // Nor is it Main St in a town that is a little like the one that was typed.
  Expect("USA", {{"102 s main st, eampleville", "102 S Main St Sample [eampleville]"}});
  Expect("CAN", {{"118 e main st s, sampleville", "118 Main St S [e]"}});
  // "e fifth ave" is "5th Ave E": a number may be written as a word and the direction may stand on
  // either side. House 500 settles the street. House 501 is in neither the E nor the W street, so
  // both come, and the W street leaves the "e" unused as well.
  Expect("USA", {{"10120 east st, sample falls", "10120 East St Example [sample falls]"},
                 {"7 maple dr, new sample", "7 Maple Dr Sample [new sample]"},
                 {"18 harbor dr, anytown", "18 Harbor Dr Example [anytown]"},
                 {"3 calle 2, sample falls", "3 Calle 2 San Ejemplo [sample falls]"},
                 {"apt 4 200 main st, new sample", "Apt 4 200 Main St Sample [new sample]"},
                 {"3 e oak ct, anytown", "3 Oak Ct Sample [e]"},
                 {"500 e fifth ave", "500 5th Ave E Sample"},
                 {"501 e fifth ave", "5th Ave E Sample [501]|5th Ave W Sample [501] [e]"}});
  // Newport Sample has no such street, and Anytown is also called Newtown.
  Expect("GBR", {{"high street, newport", "High Street Anytown [newport]"},
                 {"12 high street, newton", "12 High Street Anytown"}});
  // A town that exists is left over in one piece, "[sample falls]". Misspelt it breaks into
  // "[sample] [faalls]".
  Expect("USA", {{"1030 ocean blvd, sample faalls", "1030 Ocean Blvd Example [sample] [faalls]"},
                 {"525 5th ave e, sample falls",
                  "5th Ave E Sample [525] [sample falls]|Sample [525 5th ave e]"}});
  Expect("CAN", {{"1520 rr 2, sample bay", "1520 [sample bay]"}});
  Expect("AUS", {{"high street, anytown", "High Street Exampleton"}});
  // The umlaut of unused input comes back written out, as "koeln-muster", not as it was typed.
  Expect("DEU", {{"hinterhaus am mühlbach 7 köln-muster",
                  "Hinterhaus 7 Am Mühlbach Musterstadt [koeln-muster]"}});
}

// A unit lies in its house also where it has no number, and "14b" may be Flat B in number 14.
TEST_F(SingleLine, FindsUnitsInTheirHouses) {
  Expect("DEU", {{"am mühlbach 7 hinterhaus", "Hinterhaus 7 Am Mühlbach Musterstadt"},
                 {"am mühlbach 9 hinterhaus", "Am Mühlbach Musterstadt [9] [hinterhaus]"}});
  // The word for a flat needn't be that of the data: "apt f" finds Unit F. In the case of Long
  // Drive the unit is found although house 5 isn't, because it belongs to the street without a
  // number.
  Expect("GBR",
         {{"apt f the old maltings, anyt", "Unit F The Old Maltings Station Road Anytown"},
          {"2f1 9 castle terrace glen example", "9 Castle Terrace Newport Sample [glen example]"},
          {"unit 2 5 long drive", "Unit 2 Long Drive Anytown [5]"},
          {"14b station road, samplebury", "Flat B 14 Carlton Court Station Road Samplebury"}});
  Expect("AUS", {{"exchange tower 20 market square suite 2",
                  "Suite 2 20 Exchange Tower Market Square Sampleton"},
                 {"suite 2 l 2 20 market square sampleton",
                  "Suite 2 20 Exchange Tower Market Square Sampleton"},
                 {"44 collins parade unit 3", "Unit 3 44 Collins Parade Sampleton"}});
  // Of that street only number 21 has an Eircode.
  Expect("IRL", {{"13 sample road, d6w", "Sample Road Dublin [13]"}});
  Expect("ESP", {{"calle mayor 2 1º 9",
                  "2 Calle Mayor San Ejemplo [1 9]|2 Calle Mayor Villaejemplo [1 9]"}});
  Expect("FRX", {{"7e rue de l'eglise, villexemple", "Rue de l'Église Villexemple [7e]"},
                 {"1 r du general exemple 96100", "1 Rue du Général Exemple Villexemple"}});
  // With misspelt types "400 king st w u 3" has more readings than are tried.
  Expect("CAN", {{"maple tower, 400 king st w u 3, sample bay",
                  "Unit 3 400 Maple Tower King St W [sample bay]"}});
  Expect("LPG", {{"rose house, high street, ab1 2", "Rose House High Street Anytown"}});
}

// Even if the parts of a line contradict each other, the best part of it is shown and the rest put
// in brackets, so that the list isn't empty.
TEST_F(SingleLine, FindsSomethingOfEachLine) {
  // The street is in the next town.
  Expect("GBR", {{"12 church street, anytown", "Church Street Samplebury [12] [anytown]"}});
  Expect("DEU",
         {{"firma muster hauptstr. 4 musterstadt", "4 Hauptstraße Musterstadt [firma] [muster]"}});
  // The firm is no misspelt Villexemple.
  Expect("FRX", {{"sarl exemple 3 rue de l'eglise villexemple",
                  "3 Rue de l'Église Villexemple [sarl exemple]"}});
}

// What the dictionary does not know is looked for below the street or town.
TEST_F(SingleLine, NeedsOneNameThatItKnows) {
  Expect("GBR", {{"bakery high street", "Sample Bakery 40 High Street Anytown"},
                 {"xyz, 40 high street", "40 High Street Anytown [xyz]"},
                 {"12 xyz street, anytown", "Anytown [12 xyz street]"}});
}

TEST_F(SingleLine, KeepsItsListWhileTheNextTermIsTyped) {
  // The last term counts as unfinished until a comma closes it. "25 high street, a" accepts the
  // "a" as the beginning of Anytown and leaves nothing over, but "25 high street, a," has a
  // finished term that matches nothing, hence "[a]". The same goes for "ab1 2" as the start of a
  // postcode.
  Expect("GBR", {{"25 high street, a", "25 Rose House High Street Anytown"},
                 {"b chapel row, any", "B Chapel Row Anytown"},
                 {"25 high street, a,", "25 Rose House High Street Anytown [a]"},
                 {"12 high street, ab1 2", "12 High Street Anytown"},
                 {"sample bakery, 40 h", "Sample Bakery 40 High Street Anytown"},
                 {"sample bakery 40 h", "Sample Bakery 40 High Street Anytown"},
                 {"12 hegh street 1st floor",
                  "12 High Street Anytown [1st floor]|12 High Street Samplebury [1st floor]"},
                 // No typing error: that would score less.
                 {"12 high street, samplebu", "12 High Street Samplebury"}});
  // The street may be misspelt meanwhile.
  Expect("GBR", {{"25 hihg street, any", "25 Rose House High Street Anytown"},
                 {"8 market pllace, eh", "8 Market Place Newport Sample"},
                 {"25 hihg stret any", "25 Rose House High Street Anytown"},
                 {"25 hihg stret anytwon", "25 Rose House High Street Anytown"},
                 {"25 hihg street, newport", "25 Rose House High Street Anytown [newport]"}});
  Expect("USA", {{"25 braodway new sam", "25 Broadway Example"}});
  // Not PO Box 5 in Exampleville.
  Expect("USA", {{"5 exa",
                  "Example Cellars 7 Vineyard Rd Example [5]|"
                  "Example Insurance Ste 900 200 Main St Sample [5]|"
                  "Saint Example Blvd Sample [5]|"
                  "Saint Example Hospital 400 Saint Example Blvd Sample [5]"}});
  // Link words begin no name by themselves.
  Expect("FRX", {{"3 la chap", "3 Saint-Modèle"}, {"1 le pet", "1 Villexemple"}});
  // The town, and not the Eksempel Rederi of another house.
  Expect("DNK", {{"havnegade 7, st th, ek", "st 7 Havnegade Prøveby [ek]"}});
  // Nor the Sampleton District Council.
  Expect("NZL", {{"14 queen street samp", "14 Sampleton"}});
  // The letter begins a town, and is not the B of 2 bis.
  Expect("FRX", {{"2 chemin du moulin, 96210 b",
                  "2 Chemin du Moulin Saint-Modèle [b]|"
                  "2 BIS Chemin du Moulin Saint-Modèle [b]"}});
}

// A name that begins so comes before one that is almost what was typed.
TEST_F(SingleLine, FindsNamesThatAreStillBeingTyped) {
  // A single letter behind a number is too little: "25 a" gives an empty list, while "7 s*,
  // anytown" has a finished town to lean on.
  Expect("GBR", {{"hil", "Hill Lane Anytown|Hilltop Hill Lane Anytown"},
                 {"7 s*, anytown", "7 Station Road Anytown"},
                 {"25 a", ""}});  // but not just any house 25 in Anytown
  Expect("FRX", {{"14 rue de l'egl", "14 Rue de l'Église Villexemple"},
                 {"r. ate", "Rue des Ateliers Villexemple"},
                 {"3 grande rue saint-", "3 Grande Rue Saint-Modèle"}});
  // Behind a street it is the town, and a firm of another house is nobody's answer.
  Expect("GBR", {{"12 high street, anyto, anytown", "12 High Street Anytown"},
                 {"any, 12 high street, anytown", "12 High Street Anytown [any]"}});
  Expect("CAN", {{"104 n main st, sampl on", "104 Main St N"}});
  // Number 3B is no number 3, whatever may follow.
  Expect("LUX", {{"rue de l'eglise 3b", "Rue de l'Église Modelange [3b]"}});
}

TEST_F(SingleLine, FindsPeopleInAdditionalSets) {
  // Both sets must give the same answers. Only the forename is shown, and that the surname was
  // matched can be seen from its missing bracket. The two equal texts for Jane are two entries, so
  // the list must not be thinned out by its text.
  const std::vector<Case> kCases = {
      {"alex sample, 12 high street, anytown", "Alex 12 High Street Anytown"},
      {"alex sample, 12 high street", "Alex 12 High Street Anytown"},
      {"alex sample, ab1 2cd", "Alex 12 High Street Anytown"},
      {"alex sample, anytown", "Alex 12 High Street Anytown"},
      {"jane specimen, anytown", "Jane 7 Station Road Anytown|Jane 7 Station Road Anytown"},
      {"example, flat 2, 25 high st, anytown",
       "Charlie Flat 2 25 Rose House High Street Anytown|"
       "Robin Flat 2 25 Rose House High Street Anytown"},
      {"brass band, church hall, samplebury",
       "Samplebury Brass Band Church Hall Church Street Samplebury"}};
  Expect("GBN", kCases);
  Expect("GBS", kCases);
  // Searches the set GBS, which the last Expect() has left open.
  EXPECT_EQ(engine_.Find("pavilion, samplebury"), "The Pavilion Jubilee Crescent Samplebury");
}

TEST_F(SingleLine, FlagsSayWhatAnEntryIs) {
  // The flags are compared as a whole, so a bit too many fails as much as a missing one, and 0
  // demands that none is set.
  const std::pair<const char*, uint32_t> kCases[] = {
      {"14 station road, anytown", 0},
      {"2 harbour road, newport sample", 0},
      {"1 hill lane, newtown", entry::kAliasMatch | entry::kBottom},
      {"7 station road, anytown", entry::kAddressLeaf},
      {"CU,SMITH", entry::kBottom | 0x2}};
  engine_.Open("GBN");
  for (const auto& [line, flags] : kCases) {
    // Called only to fill the list that Entry() reads; the text itself is not checked.
    engine_.Find(line);
    EXPECT_EQ(engine_.Entry(0).flags, flags) << line;
  }
  // Looks at the list of the last case, "CU,SMITH", and asks for a second entry that it doesn't
  // have. A case added behind that one must have a single match too.
  EXPECT_EQ(engine_.Entry(1).data, nullptr);
}

TEST_F(SingleLine, SearchesAddressBooks) {
  engine_.Open("GBR");
  EXPECT_EQ(engine_.Find("cu,lab"), "Example Laboratory 4 Science Park Anytown");
  // The first element is spelled out as a pair so that the type of the list can be deduced; the
  // others may then be plain braces. "CU," with nothing behind it lists the same number as "CU,
  // *", but without the comma it is no address book search and finds nothing.
  for (const auto& [line, count] :
       {std::pair("CU,S*", 3u), {"CU,", 10u}, {"CU, *", 10u}, {"CU,NOBODY", 0u}, {"CU", 0u}}) {
    // A failed search has a count of 0 as well, so this is what shows that "CU,NOBODY" ended
    // normally with an empty list.
    EXPECT_FALSE(engine_.Find(line).starts_with('-'));
    EXPECT_EQ(engine_.Count(), count) << line;
  }
}

TEST_F(SingleLine, FlagsOfTheSearchShapeItsList) {
  engine_.Open("GBR");
  engine_.shown = "P21 P11";
  // Each expectation must hold whether or not kServerCollects is set, for the flag may change the
  // way to the list but not the list.
  for (const uint32_t collects : {0u, kServerCollects}) {
    const uint32_t flat = search_flag::kFlattened | collects;
    // Flattened, the building gives five addresses: number 25 itself and its four flats.
    EXPECT_EQ(engine_.Find("rose house, anytown", flat),
              "25|Flat 1 25|Flat 2 25|Flat 3 25|Flat 4 25");
    // Five addresses with a limit of 4 are an error and not a shortened list, which the count of 0
    // below confirms.
    EXPECT_EQ(engine_.Find("rose house, anytown", flat, 4), "-8655");
    EXPECT_EQ(engine_.Count(), 0u);
    // The street of Anytown, which has no 21, comes first and is one too many.
    EXPECT_EQ(engine_.Find("21 high street", collects, 1), "21");
    EXPECT_EQ(engine_.Find("21 high street sampleshire", flat, 4), "21");
    // No street has a 99, so the High Streets of two towns remain equally good, and two are more
    // than the limit of 1. With 21 the house decides between them.
    EXPECT_EQ(engine_.Find("99 high street", collects, 1), "-8655");
  }
  EXPECT_EQ(engine_.Find("high st, anytown, 12", search_flag::kPreferLastTerm), "12");
  EXPECT_EQ(engine_.Find("high st, anytown, no 12@P", search_flag::kPreferLastTerm), "12");
  // The street has neither of the two shown elements, so its text is empty, and only the blank
  // before the bracket of the unused 99 is left.
  EXPECT_EQ(engine_.Find("high st, anytown, 99@P", search_flag::kPreferLastTerm), " [99]");
  // Reads the list of the search just above and must stay directly behind it. The filter typed
  // after "@" comes back with the unused input.
  EXPECT_EQ(engine_.Entry(0).unused_input[0].kind, "P");
  // An exact search gives nothing where a normal one would give the street with "[99]".
  EXPECT_EQ(engine_.Find("99 high st, anytown", kExactSearch), "");
  EXPECT_EQ(engine_.Find("vicarage@S11", kFiltersAreCodes), "");
  EXPECT_EQ(engine_.Find("vicarage@S11P12", kFiltersAreCodes), "");  // it has no house number
  // One entry was found by the search above, so its empty text comes from the missing house number
  // and not from an empty list.
  EXPECT_EQ(engine_.Count(), 1u);
}

TEST_F(SingleLine, OptionsSayHowManyErrorsAreBorne) {
  engine_.Open("GBR");
  // With 0 no error is borne and "hgh" finds nothing. The same line finds its house again once the
  // option has been set to 1.
  UFEngineOptions options{.dwFuzzyness = 0};
  ASSERT_EQ(engine_.Ask(UFEngineSetOptions{options}), 0);
  EXPECT_EQ(engine_.Find("12 hgh st, anytown"), "");
  EXPECT_EQ(engine_.Ask(UFEngineSetOption{0, 1}), kBadRange);
  EXPECT_EQ(engine_.Ask(UFEngineSetOption{2, 1}), kWrongOption);
  EXPECT_EQ(engine_.Ask(UFEngineSetOption{1, 4}), kWrongOption);
  ASSERT_EQ(engine_.Ask(UFEngineSetOption{1, 1}), 0);
  EXPECT_EQ(engine_.Find("12 hgh st, anytown"), "12 High Street Anytown");

  options.dwFuzzyness = 7;
  EXPECT_EQ(engine_.Ask(UFEngineSetOptions{options}), kBadRange);
  // Overwrites the 7 that is still in options with what the engine holds. That it is 1 proves that
  // the refused 7 was not stored.
  ASSERT_EQ(engine_.Ask(UFEngineGetOptions{options}), 0);
  EXPECT_EQ(options.dwFuzzyness, 1u);
  UFEngineOptionList list;
  ASSERT_EQ(engine_.Ask(list), 0);
  // at() throws if the option or the text for its value is missing, so the test fails instead of
  // reading past the end.
  const UFOptionDescriptor& most = list.descriptors.at(1);
  EXPECT_EQ(most.name + ": " + most.texts.at(most.value), "Maximum search range: Normal");
  EXPECT_STREQ(KXErrorTextLang(kCancelled, 31), "Zoekhandeling geannuleerd");
  EXPECT_EQ(KXStatusLevel(kCancelled), 1);
}

TEST_F(SingleLine, HostileLinesEnd) {
  engine_.Open("USA");
  std::string terms, words;
  // Builds 2000 short terms, every other one with wildcards, and 4000 words without a single
  // comma, which leaves very many ways to cut the line. Below they are joined by one word of
  // 10,000 letters and by a filter as long as the whole line.
  for (int i = 0; i < 2000; ++i) {
    terms += i % 2 == 0 ? "1 a?*," : "main st,";
    words += "1 st ";
  }
  for (const std::string& line : {terms, words, std::string(10'000, 'x'), "a@" + words}) {
    // What is found doesn't matter, only that each search returns and doesn't report an error.
    EXPECT_FALSE(engine_.Find(line).starts_with('-'));
  }
}

// With seconds of no length, every look at the clock finds its time passed.
TEST(SingleLineThreads, StopsAtAProgressMessageOrItsTimeLimit) {
  const TestKernel kernel;
  const TestPort port;
  // Both ways of reaching the server must stop alike, first in the same process and then through
  // the port.
  for (const std::string& address : {std::string("KXLOCAL:"), port.Address()}) {
    // The last argument is the length of a second. A limit of 1 is then 1 x 0 = 0, so the search
    // runs out of time without the test having to wait.
    TestSingleLine engine(address, ZEL_SAMPLE_DATA, std::chrono::seconds(0));
    engine.Open("GBR");
    EXPECT_EQ(engine.Ask(UFEngineSearch{.text = "high st", .time_limit = 1}), kTimedOut);
    engine.cancels = true;
    EXPECT_EQ(engine.Find("high st"), "-8660");
    engine.cancels = false;
    // After a timeout and a cancelled search the same engine must give a full answer again, with
    // nothing left over from either.
    EXPECT_EQ(engine.Find("hilltop"), "Hilltop Hill Lane Anytown");
  }
}

TEST(SingleLineMatches, KeepTheBestOfTheHighestRank) {
  // Declared before the matches, which keep a pointer to it.
  const Line line{{{"a"}, {"b"}}, {{"a"}, {"b"}}};
  Matches matches(line, 10);
  // Sends one result as the server would: packs it with its rank in the format of the given
  // version, wraps the bytes in a reply and returns the status of receiving it. The same version
  // goes to the writer and into the message, since the reader has to know the format.
  auto send = [&](Rank rank, uint32_t position, uint16_t score, uint32_t version) {
    Result result{score};
    UFAddElement(result.data, {datafiles::kStreet, 0, 0}, "x", 0, {.dwPos = position});
    const Result* const results[] = {&result};
    ByteWriter out;
    WriteResults(results, rank, version, out);
    return matches.BKCReceiveMatches({kResults, version, out.View()});
  };
  // A score of 100 doesn't help this match: the next batch has the higher rank {1, 1} and replaces
  // it. Of the two at position 7 the one with 80 stays and the one with 60 goes. The batches use
  // the versions 2, 0, 1 and 2, so each of the three formats is read.
  ASSERT_EQ(send({1, 0}, 1, 100, 2), 0);
  ASSERT_EQ(send({1, 1}, 7, 60, 0), 0);
  ASSERT_EQ(send({1, 1}, 7, 80, 1), 0);
  ASSERT_EQ(send({1, 1}, 5, 50, 2), 0);
  // Batches of a lower rank add nothing to the list, but they are not free: 30,000 of them pass
  // and the next one returns kMatchLimit, which ends a search whose server keeps sending useless
  // matches.
  for (int i = 0; i < 30'000; ++i) ASSERT_EQ(send({0, 9}, 2, 100, 2), 0);
  EXPECT_EQ(send({0, 9}, 2, 100, 2), kMatchLimit);
  // Has to come before All() is read, as the matches are sorted only here. Position 5 arrived last
  // but now stands before position 7, so the scores are 50 and then 80.
  matches.Tidy();
  ASSERT_EQ(matches.All().size(), 2u);
  EXPECT_EQ(matches.All()[0].score, 50);
  EXPECT_EQ(matches.All()[1].score, 80);
}

}  // namespace
}  // namespace single_line
