#include "engine/indexes/house_numbers/house_numbers.h"

#include <gtest/gtest.h>

#include <string>

#include "engine/datafiles/records/element_data.h"
#include "engine/indexes/house_numbers/ordinals.h"

namespace house_numbers {
namespace {

// "unit 2, house 20 +A" for what a text is read as.
std::string Read(std::string_view data_set, std::string_view text) {
  constexpr const char* kNames[] = {"house", "unit", "floor", "door", "nothing"};
  const TypedNumbers numbers(HabitsOf(data_set), text);
  std::string shown;
  for (const Number& number : numbers.All()) {
    if (!shown.empty()) shown += ", ";
    shown.append(kNames[static_cast<size_t>(number.counts)]).append(" ").append(number.value);
    if (!number.addition.empty()) shown.append(" +").append(number.addition);
    if (number.MayBeRange()) shown.append(" to ").append(number.last);
  }
  return shown;
}

TEST(HouseNumbers, AreToldFromUnitsFloorsAndWords) {
  constexpr struct {
    const char *data_set, *typed, *read;
  } kTests[] = {
      {"GBR", "Flat 2, 20 High St", "unit 2, house 20"},
      {"GBR", "2/20 high street", "unit 2, house 20"},
      {"GBR", "12b high st", "house 12 +b"},
      {"GBR", "16 A High Street", "house 16 +A"},
      {"GBR", "16 A St Johns Road", "house 16 +A"},
      {"GBR", "12 O Connell Street", "house 12"},
      {"GBR", "5-7 High Street", "house 5 to 7"},
      {"GBR", "2nd Floor, 12 High St", "floor 2, house 12"},
      {"GBR", "12 High Street 1st Floor", "house 12, floor 1"},
      {"GBR", "12 High Street, AB1 2CD", "house 12, nothing 2 +CD"},
      {"GBR", "Flat B 14 Station Rd", "unit B, house 14"},
      {"GBR", "Flat 4 B, 25 High St", "unit 4 +B, house 25"},
      {"GBR", "Unit B603, 12 High St", "unit B603, house 12"},
      {"GBR", "FlatB, 12 High St", "unit B, house 12"},
      {"GBR", "Flats, 12 High St", "house 12"},
      {"USA", "200 Main St Apt 4 N", "house 200, unit 4"},
      {"AUS", "S2 L3 20 Market Sq", "unit 2, floor 3, house 20"},
      {"DEU", "Hauptstr. 2 ab Musterstadt", "house 2 +ab"},
      {"DEU", "Hauptstr. 2 Au", "house 2"},
      {"DEU", "Hauptstr.2 Musterstadt", "house 2"},
      {"DEU", "Peter Keller", ""},
      {"NLD", "Laan 12 III Voorbeeldstad", "house 12 +III"},
      {"AUS", "31 E K Avenue", "house 31"},
      {"AUS", "U3, 12 High St", "unit 3, house 12"},
      {"AUS", "#3 12 High St", "unit 3, house 12"},
      {"AUS", "Unit C/15 High St", "unit C, house 15"},
      {"AUS", "Unit 2-4/16 High St", "unit 2-4, house 16"},
      {"USA", "Apt 104, 98 Main St", "unit 104, house 98"},
      {"USA", "200 1/2 main st", "house 200 +1/2"},
      {"USA", "5 C Street NW", "house 5"},
      {"USA", "104 a n main st", "house 104 +a"},
      {"USA", "12 N 5th Ave", "house 12, nothing 5"},
      {"USA", "RR 2 Box 15", "nothing 2, house 15"},
      {"CAN", "3-10 rue de l'eglise", "unit 3, house 10"},
      {"CAN", "B-9 Lakeshore Dr", "unit B, house 9"},
      {"CAN", "12 5e Avenue", "house 12, nothing 5"},
      {"CAN", "1010-102 St NW", "house 1010, house 102"},
      {"CAN", "12-3e Avenue", "house 12, nothing 3"},
      {"CAN", "5-102 St Johns Rd", "unit 5, house 102"},
      {"CAN", "456 Oak Ave Apt 4", "house 456, unit 4"},
      {"CAN", "456 Avenue Rd Apt 4", "house 456, unit 4"},
      {"CAN", "456 Grande Rue app. 4", "house 456, unit 4"},
      {"CAN", "456 rue du Lac app. 4", "house 456, unit 4"},
      {"CAN", "12 rue Haute, unit\xE9 3", "house 12, unit 3"},
      {"CAN", "5E Main St", "house 5 +E"},
      {"FRX", "13 bis rue du 8 mai", "house 13 +bis, house 8"},
      {"FRX", "14 e r. du 8 mai", "house 14 +e, house 8"},
      {"NLD", "Plein 2-6", "house 2 +6 to 6"},
      {"NLD", "Dijkweg 98, etage 3", "house 98, floor 3"},
      {"NLD", "Dijkweg 98 3-hoog", "house 98, floor 3"},
      {"DNK", "Havnegade 7, 1. th", "house 7, floor 1, door th"},
      {"DNK", "Havnegade 7 th", "house 7, door th"},
      {"DNK", "Havnegade 7, 1.th", "house 7, floor 1, door th"},
      {"DNK", "Havnegade 7 st tv", "house 7, floor st, door tv"},
      {"DNK", "Havnegade 7, stuen.tv", "house 7, floor stuen, door tv"},
      {"DNK", "Havnegade 7, 1. sal th", "house 7, floor 1, door th"},
      {"DNK", "Havnegade 7, kl.", "house 7, floor kl"},
      {"DNK", "Havnegade 7 kld Stad", "house 7, floor kld"},
      {"DNK", "Kaelder", "floor Kaelder"},
      {"DNK", "Havnegade 7, 2.", "house 7, floor 2"},
      {"DNK", "Havnegade 7, 2. 4", "house 7, floor 2, door 4"},
      {"DNK", "1099 Havnegade 7b, 2. sal 4, Stad", "house 1099, house 7 +b, floor 2, door 4"},
      {"DNK", "Havnegade 7 stuen 12, 1099 Stad", "house 7, floor stuen, door 12, house 1099"},
      {"DNK", "2. 4", "floor 2, door 4"},
      {"DNK", "2. sal d\xF8r 4", "floor 2, door 4"},
      {"DNK", "Havnegade 7, 2. sal t.h.", "house 7, floor 2, door t.h"},
      {"DNK", "Havnegade 7 1099 Stad", "house 7, house 1099"},
      {"DEU", "Hauptstr. 12a-c", "house 12a to c"},
      {"DEU", "Hauptstr. 12a/b", "house 12a to b"},
      {"DEU", "Hauptstr. 5 - 05999 Musterstadt", "house 5, house 05999"},
      {"GBR", "12A-12C High St", "house 12A to 12C"},
      {"GBR", "14 to 18 High St", "house 14 to 18"},
      {"CAN", "14 to 18 King St", "house 14 to 18"},
      {"DEU", "Hauptstr. 5 bis 7a", "house 5 to 7a"},
      {"ESP", "Calle Mayor 2, 1\xBA 4", "house 2, floor 1, door 4"},
      {"ESP", "Calle Mayor 2, 2\xBA A", "house 2, floor 2, door A"},
      {"ESP", "Calle Mayor 2, 1 dcha", "house 2, floor 1, door dcha"},
      {"ESP", "Calle Mayor n\xBA 2, 1\xBA derecha", "house 2, floor 1, door derecha"},
      {"GBR", "No. 12 High Street", "house 12"},
      {"AUS", "Ground Floor 14 High Street", "floor Ground, house 14"},
      {"DEU", "Hauptstr. Nr.7", "house 7"},
      {"DEU", "Hauptstr. 7 EG", "house 7, floor EG"},
      {"GBR", "12 No Man's Land", "house 12"},
      {"GBR", "12 High St, Romford RM1 2AB", "house 12, nothing 2 +AB"},
      {"GBR", "Rm1 2a High St", "unit 1, house 2 +a"},
      {"USA", "Apt4 5th Ave", "unit 4, nothing 5"},
      {"CAN", "App4 1re Avenue", "unit 4, nothing 1"},
      {"DEU", "Hauptstr. 5/ 99999 Musterstadt", "house 5, house 99999"},
      {"GBR", "51 Stock Lane", "house 51"},
      {"GBR", "51 Storey Lane", "house 51"},
      {"GBR", "51 Storey Laen", "house 51"},
      {"GBR", "12 High St 2 Floor Anytown", "house 12, floor 2"},
      {"ESP", "Calle de la Puerta 51", "house 51"},
      {"ESP", "Calle Mayor 2 Puerta 5", "house 2, unit 5"},
      {"NLD", "Hoge Kamer 51", "house 51"},
      {"NLD", "Hoge Kamer 51 kamer 3", "house 51, unit 3"},
      {"NLD", "Dijkweg 5 Kamer 51", "house 5, unit 51"},
      {"DEU", "Hinterhaus Stock 2 Am Markt 4", "floor 2, house 4"},
      {"DEU", "2. Etage Wohnung 9 Hauptstr. 5", "floor 2, unit 9, house 5"},
      {"CAN", "3e \xE9tage 400 King St W", "floor 3, house 400"},
      {"CAN", "Unit 3-400 King St W", "unit 3, house 400"},
      {"AUS", "2 / 14 High Street", "unit 2, house 14"},
      {"AUS", "2/ 14 High Street", "unit 2, house 14"},
      {"AUS", "2 /14 High Street", "unit 2, house 14"},
      {"AUS", "Unit 2/ 14 High Street", "unit 2, house 14"},
      {"DEU", "Hauptstr. 5/3", "house 5, unit 3"},
      {"NLD", "Hoofdstraat 12/3 Proefdam", "house 12 +3"},
      {"NLD", "Hoofdstraat 12 - b", "house 12 +b"},
      {"NLD", "Hoofdstraat 8 4, Proefdam", "house 8 +4"},
      {"NLD", "Hoofdstraat 8 4x, Proefdam", "house 8 +4x"},
      {"NZL", "FB/5A Station Avenue", "unit B, house 5 +A"},
      {"NLD", "Plein 1945 4", "house 1945, house 4"},
      {"ESP", "Calle Mayor 5 / 3", "house 5, unit 3"},
      {"DEU", "Hauptstr. 5 / 2. Stock", "house 5, floor 2"},
      {"DEU", "Hauptstr. 5/2. Stock", "house 5, floor 2"},
      {"GBR", "9/1f2 Castle Terrace", "house 9, unit 1f2"},
      {"ESP", "3\xBA dcha", "floor 3, door dcha"},
      {"ESP", "3 dcha", "floor 3, door dcha"},
      {"ESP", "Calle Mayor 2 piso 1 izquierda", "house 2, floor 1, door izquierda"},
      {"AUS", "Desk 2/Office 7, 20 Market Sq", "unit 2, unit 7, house 20"},
      {"CAN", "3 - 10 rue de l'eglise", "unit 3, house 10"},
      {"GBR", "5 - 7 High Street", "house 5 to 7"},
      {"NZL", "B/10 Beach Road", "unit B, house 10"},
      {"SGP", "Blk 10 Sample Road Unit #08-12", "house 10, unit 08-12"},
      {"SGP", "05-12, 35 Contoh Ave", "unit 05-12, house 35"},
  };
  for (const auto& test : kTests)
    EXPECT_EQ(Read(test.data_set, test.typed), test.read) << test.typed;
}

// Each letter on the way to "no 12" keeps the list that has number 12.
TEST(HouseNumbers, LeaveOutALastWordThatSaysNothingYet) {
  const struct {
    const char *data_set, *typed, *left;
  } kTests[] = {{"GBR", "n", ""},
                {"GBR", "number", ""},
                {"GBR", "first", ""},
                {"GBR", "ground flo", ""},
                {"GBR", "14, no.", "14,"},
                {"GBR", ". .", ""},
                {"DNK", "stu", ""},
                {"GBR", "25 high street fla", "25 high street"},
                {"CAN", "king street wes", "king street"},
                {"CAN", "king street west", "king street west"},
                {"GBR", "nor", "nor"},
                {"GBR", "12 a", "12 a"}};
  for (const auto& test : kTests) {
    EXPECT_EQ(WithoutBegunWords(HabitsOf(test.data_set), test.typed), test.left) << test.typed;
  }
}

TEST(HouseNumbers, MayBeTheHousesWhereNoOtherNumberIs) {
  constexpr struct {
    const char* typed;
    bool may_be_house;
  } kTests[] = {
      {"Flat 12 High Street", true}, {"Flat 12", false},     {"Flat 12, 99 High St", false},
      {"12High Street", true},       {"5th Ave", false},     {"3rd Floor High St", false},
      {"25/2 High St", true},        {"21st Street", false}, {"12St John's Road", true},
      {"#05-12 High Street", false}};
  for (const auto& test : kTests) {
    const TypedNumbers numbers(HabitsOf("GBR"), test.typed);
    EXPECT_EQ(numbers.MayBeHouse(numbers.All().front(), false), test.may_be_house) << test.typed;
  }
}

TEST(HouseNumbers, MayStandBeforeOrBehindTheUnit) {
  auto with_unit_first = [](const char* data_set, const char* typed) {
    return WithUnitFirst({HabitsOf(data_set), typed});
  };
  EXPECT_EQ(with_unit_first("GBR", "25/2 High St"), "2/25 High St");
  EXPECT_EQ(with_unit_first("GBR", "High St 7/3a"), "High St 3a/7");
  EXPECT_EQ(with_unit_first("AUS", "25/2 High St"), "");
  EXPECT_EQ(with_unit_first("GBR", "Flat 25/2 High St"), "");
  EXPECT_EQ(with_unit_first("GBR", "25, 2 High St"), "");
}

TEST(HouseNumbers, MayHaveTheirLetterApart) {
  const struct {
    const char *data_set, *typed, *joined;
  } kTests[] = {{"AUS", "5, B Arbor Glen", "5B Arbor Glen"},
                {"AUS", "B/5 Arbor Glen", "5B Arbor Glen"},
                {"USA", "5, N Main St", ""},
                {"AUS", "Unit B/5 Arbor Glen", ""},
                {"AUS", "5, Beta Glen", ""},
                {"AUS", "2/5 Arbor Glen", ""},
                {"AUS", "5A, B Block", ""}};
  for (const auto& test : kTests) {
    EXPECT_EQ(WithLetterAtHouse({HabitsOf(test.data_set), test.typed}), test.joined) << test.typed;
  }
}

TEST(HouseNumbers, OfTheNetherlandsHaveTheFloorAsTheirAddition) {
  auto joined = [](const char* data_set, const char* typed) {
    return WithFloorAsAddition({HabitsOf(data_set), typed});
  };
  EXPECT_EQ(joined("NLD", "Gracht 12 3 hoog, Stad"), "Gracht 12-3, Stad");
  EXPECT_EQ(joined("NLD", "Gracht 12, 2e verdieping"), "Gracht 12-2");
  EXPECT_EQ(joined("NLD", "Gracht 12 A, 3 hoog"), "");
  EXPECT_EQ(joined("NLD", "3 hoog, Gracht 12"), "");
  EXPECT_EQ(joined("DEU", "Gasse 12, 3. Stock"), "");
}

TEST(Ordinals, EndANumberInFrontOfAWord) {
  const std::pair<const char*, const char*> cases[] = {
      {"w 42 st", "w 42nd st"}, {"111 ave", "111th ave"}, {"21 st", "21st st"},
      {"state route 66", ""},   {"5th ave", ""},          {"main st", ""}};
  for (const auto& [typed, full] : cases) EXPECT_EQ(WithOrdinalEnding(typed), full);
  EXPECT_EQ(WithOtherEnding("forty-second st"), "42 st");
}

}  // namespace
}  // namespace house_numbers
