/*
 * Gives small address lists to WriteSetOfList and compares the set that comes out, and the remarks
 * on it, with what is expected for the country. The fixture has a new folder for each test; its
 * helper writes the list, makes the set and returns the lines from the town on, while the report
 * stays in the fixture. Runs within a test share that folder, so a check on the file or the report
 * must follow the run it means. Country and county stand before the town, so tests on them read
 * the file itself.
 */
#include "tools/lldbuild/list/list_to_set.h"

#include <fcntl.h>
#include <gmock/gmock.h>
#include <sys/stat.h>
#include <unistd.h>

#include <array>
#include <map>

#include "kernel/testing/test_folder.h"
#include "tools/lldbuild/build.h"

namespace lldbuild {
namespace {

using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;

// They are read once for all tests.
const CountryWords& WordsOf(std::string_view data_set) {
  // The words of a country stay here for the whole run of the program. A std::map keeps its
  // elements in place when others are added, so references handed out earlier stay good; a
  // container that moves its elements would break them.
  static std::map<std::string_view, CountryWords> known;
  const auto words = known.find(data_set);
  // The search comes before WordsIn, as the arguments of try_emplace are worked out even when the
  // key is there already. Without this line the settings would be read again at each call.
  if (words != known.end()) return words->second;
  // The pointer is followed without a check, so a test has to name a data set that ListCountryOf
  // knows, such as LPG, CAN, AUS, NZL, IRL, DEU or NLD.
  const ListCountry& country = *ListCountryOf(data_set);
  // The key is the text in the country's own entry and not the argument, since the map keeps a
  // view and no copy: the argument may come from a string that is gone after the call. The entry
  // has to live as long as the map does.
  return known.try_emplace(country.data_set, WordsIn(SAMPLE_SETTINGS, country)).first->second;
}

// GoogleTest makes a new object for each test, so no list, set or report passes from one test to
// the next. Inside a test the folder stays, and a second run finds the set of the first. It may
// replace that one, because it was made of a list too.
class List : public testing::Test {
 protected:
  // One form of WriteSetOfList looks for a folder "settings" beside the set. The link puts the
  // sample settings there without copying them. The form that the helper uses gets its words from
  // WordsOf instead.
  List() { std::filesystem::create_directory_symlink(SAMPLE_SETTINGS, folder_.Path("settings")); }
  // The lines below @data, without what stands in front of the town.
  std::string Addresses(std::string_view list, std::string_view data_set = "LPG") {
    // The remarks name the file and the line, which is why the tests look for "csv:6" and the
    // like. Lines count from 1 and include the names of the columns. The report of the run before
    // is overwritten here, so it has to be checked before the next call.
    report_ =
        WriteSetOfList(folder_.Write("list.csv", list), folder_.Path("own.set"), WordsOf(data_set));
    // The file is read whatever the report says. When a run fails and leaves the old set in place,
    // the lines returned are those of the run before, so a test of a failure must look at
    // report_.error as well.
    std::string text = folder_.Read("own.set"), lines;
    // Cuts off the head of the set together with the @data line; 6 is the length of that word and
    // its line break. The search below then goes through addresses alone.
    text.erase(0, text.find("@data\n") + 6);
    // In the Canadian set the town stands in L31. In the others it stands in L21, and L31 is a
    // village behind it. Looking for L31 there would start a line at its village, lose the town,
    // and pass over the lines without a village.
    const std::string town = data_set == "CAN" ? "L31:" : "L21:";
    // Each turn finds the next town, takes the text from there to the end of its line, and goes on
    // behind it. Country and county in front are dropped, and a line without a town is passed
    // over. From "L11:Fife; L21:Kirkmor; P11:6" comes "L21:Kirkmor; P11:6".
    for (size_t at = 0; (at = text.find(town, at)) != text.npos;) {
      // Needs a line break at the end of each line. Without one, find gives npos, which becomes 0
      // with the 1 added, and the search would begin again at the top.
      const size_t end = text.find('\n', at) + 1;
      lines += text.substr(at, end - at);
      at = end;
    }
    return lines;
  }

  TestFolder folder_;
  ListReport report_;
};

// Eight rows become six lines. The second row repeats the first in capitals, with a short form and
// no blank in its postcode; the last has neither a house nor a firm. A postcode passes between
// rows of one house: flats 3 and 4 at number 14 get that of flat 2, while 12-14 High Street gets
// none, though number 12 has one.
TEST_F(List, WritesEachAddressOnceAndAlike) {
  // The text starts with a byte order mark, which must not become a part of "Number", and one
  // quoted field has doubled quotes and a line break inside. In the set a semicolon that belongs
  // to a name is doubled, so "Salt; & Co" becomes "Salt;; & Co"; a single one parts the fields.
  // 4/14 is flat 4 at 14, but 12/14 is the range 12-14.
  EXPECT_EQ(
      Addresses("\xEF\xBB\xBFNumber,Street,Town,Post code,Company,Since\r\n"
                "12,High Street,Ashby-on-Wold,AB1 2CD,,2019\r\n"
                "12,HIGH ST,ASHBY-ON-WOLD,ab12cd,,\r\n"
                "\"Flat 2, 14\",O'Connell Rd.,Ashby-on-Wold,AB1 2CD,,\r\n"
                "14 Flat 3,O'CONNELL ROAD,ashby-on-wold,,,\r\n"
                "4/14,O'Connell Road,Ashby-on-Wold,AB1,,\r\n"
                "12/14,High Street,Ashby-on-Wold,,,\r\n"
                "\"The \"\"Old\"\"\r\nMill\",High Street,Ashby-on-Wold,,\"Salt; & Co, Ltd\",\r\n"
                ",High Street,Ashby-on-Wold,,,\r\n"),
      "L21:Ashby-on-Wold; S11:High^Street; C11:AB1 2CD; P11:12\n"
      "L21:Ashby-on-Wold; S11:O'Connell^Road; C11:AB1 2CD; P11:14; P21:Flat^2\n"
      "L21:Ashby-on-Wold; S11:O'Connell^Road; C11:AB1 2CD; P11:14; P21:Flat^3\n"
      "L21:Ashby-on-Wold; S11:O'Connell^Road; C11:AB1 2CD; P11:14; P21:Flat^4\n"
      "L21:Ashby-on-Wold; S11:High^Street; P11:12-14\n"
      "L21:Ashby-on-Wold; S11:High^Street; P12:The \"Old\" Mill; O11:Salt;; & Co, Ltd\n");
  EXPECT_THAT(report_.remarks,
              ElementsAre(HasSubstr("csv:6: changed AB1 to nothing, as it is no postcode; 4/14 to"),
                          HasSubstr("csv:10: left out, as it has neither"),
                          HasSubstr("csv:7: changed 12/14 to houses 12-14"),
                          HasSubstr("csv:3: left out, as line 2 has the same address"),
                          HasSubstr("csv:4: changed O'Connell Rd. to O'Connell Road"),
                          HasSubstr("csv:5: changed ashby-on-wold to Ashby-on-Wold; O'CONNELL")));
  // The row that repeats another and the one without a house count as rows, hence 8 against 6.
  // "Since" is a column that gives nothing to the set, and the summary has to name it.
  EXPECT_THAT(report_.summary,
              testing::AllOf(HasSubstr("8 rows, 6 addresses"), HasSubstr("Since")));
}

TEST_F(List, FindsHouseAndStreetOnTheLinesOfAnAddress) {
  // What a line holds is told by its words and its neighbours. In "12;The Green;Nether End" the
  // number makes The Green a street, and the next line is its village. In "Unit 4a;Riverside
  // Park;Mill Road" the road is the street and the park a building. "3 5th Street" is house 3, as
  // the ordinal belongs to the name. A house name or a post box alone needs no street.
  EXPECT_EQ(Addresses("Address line 1;Address line 2;Address line 3;Town\n"
                      "Garden Flat;Rose House, 14 High St;;Wexcombe\n"
                      "The Old Mill;;;Wexcombe\n"
                      "Unit 4a;Riverside Park;Mill Road;Wexcombe\n"
                      "12;The Green;Nether End;Wexcombe\n"
                      "2nd Floor;3 5th Street;;Wexcombe\n"
                      "P.O. Box 77;;;Wexcombe\n"),
            "L21:Wexcombe; S11:High^Street; P11:14; P12:Rose House; P22:Garden Flat\n"
            "L21:Wexcombe; P12:The Old Mill\n"
            "L21:Wexcombe; S11:Mill^Road; P12:Riverside Park; P21:Unit^4A\n"
            "L21:Wexcombe; L31:Nether End; S11:The Green; P11:12\n"
            "L21:Wexcombe; S11:5th^Street; P11:3; P22:2nd Floor\n"
            "L21:Wexcombe; B11:77\n");
  // Whole addresses in one field, with and without commas. The firm in front and the country,
  // postcode and county at the end are taken off, and what remains ends with the town. Where no
  // comma helps, "High St Wexcombe" is cut behind the street's type.
  EXPECT_EQ(Addresses("Address\n"
                      "\"Widget Ltd, 5 High St, Wexcombe, Hants. AB1 2CD, England\"\n"
                      "7 High St Wexcombe AB1 2CD\n"
                      "9 High St, Wexcombe, AB1 2CD\n"),
            "L21:Wexcombe; S11:High^Street; C11:AB1 2CD; P11:5; O11:Widget Ltd\n"
            "L21:Wexcombe; S11:High^Street; C11:AB1 2CD; P11:7\n"
            "L21:Wexcombe; S11:High^Street; C11:AB1 2CD; P11:9\n");
  // The helper's lines begin at the town, so the county is looked for in the file. It has to be
  // written out: "Hants." becomes Hampshire.
  EXPECT_THAT(folder_.Read("own.set"), HasSubstr("L11:Hampshire; L21:Wexcombe"));
  // Two numbers with a comma between them can be a flat and its house, as 7 and 14 here. "14 - 16"
  // behind a flat that has its own word is one range and loses its blanks. The first column holds
  // persons, and none of them gets into the set.
  EXPECT_EQ(Addresses("Name,Address\n"
                      "Tom,\"Flat No. 3, 14 - 16 High St, Wexcombe, ab12cd\"\n"
                      "Ann,\"7, 14 High St, Wexcombe AB1 2CD\"\n"),
            "L21:Wexcombe; S11:High^Street; C11:AB1 2CD; P11:14-16; P21:Flat^3\n"
            "L21:Wexcombe; S11:High^Street; C11:AB1 2CD; P11:14; P21:Flat^7\n");
  // A quote that nobody closes takes no further rows along.
  EXPECT_EQ(Addresses("House name,Street,Town\n"
                      "\"The Mill,High St,Wexcombe\n"
                      "\"Rose House, 14\" ,High St,Wexcombe\n"),
            "L21:Wexcombe; S11:High^Street; P12:The Mill\n"
            "L21:Wexcombe; S11:High^Street; P11:14; P12:Rose House\n");
  // Without names of columns, and in the characters of an older spreadsheet.
  EXPECT_EQ(Addresses("1,Caf\xE9 Road,Wexcombe,AB1 2CD\n"),
            "L21:Wexcombe; S11:Café^Road; C11:AB1 2CD; P11:1\n");
}

TEST_F(List, LosesNothingThatARowHolds) {
  // Parts in odd places still have to reach the set. 2/1 under Flat is one flat, whose slash is
  // doubled; "Room 5, Flat 2" fills P22 and P21; "14 Rose Cottage" splits into a number and a
  // name. "8-6" stays as typed, though it falls. "Basement Flat 14" means house 14, as the flat
  // has a name already, but "Flat 14" is a flat whose house nobody gave.
  EXPECT_EQ(Addresses("Flat,House name,Number,Street,Town,Postcode,\n"
                      "2/1,,14,High Street,Wexcombe,,\n"
                      "1/1,,14,High Street,Wexcombe,,\n"
                      "\"Room 5, Flat 2\",,14,High Street,Wexcombe,,\n"
                      "Flat 4,,12/14,High Street,Wexcombe,,\n"
                      ",14 Rose Cottage,,High Street,Wexcombe,,\n"
                      ",,8-6,High Street,Wexcombe,,\n"
                      ",,12a-14b,High Street,Wexcombe,,\n"
                      ",Tŷ Gwyn,,High Street,Wexcombe,,key at no. 3\n"
                      ",,PO Box 7,,Wexcombe,AB1 2CD,\n"
                      ",,PO Box 8,,Wexcombe,,\n"
                      ",,,Basement Flat 14 High Street,Wexcombe,,\n"
                      ",,,Flat 14 High Street,Wexcombe,,\n"
                      ",,2-4,High Street,\"Kirkmor, Fife\",,\n"
                      ",,6,High Street,KIRKMOR,,\n"),
            "L21:Wexcombe; S11:High^Street; P11:14; P21:Flat^2//1\n"
            "L21:Wexcombe; S11:High^Street; P11:14; P21:Flat^1//1\n"
            "L21:Wexcombe; S11:High^Street; P11:14; P21:Flat^2; P22:Room 5\n"
            "L21:Wexcombe; S11:High^Street; P11:12-14; P21:Flat^4\n"
            "L21:Wexcombe; S11:High^Street; P11:14; P12:Rose Cottage\n"
            "L21:Wexcombe; S11:High^Street; P11:8-6\n"
            "L21:Wexcombe; S11:High^Street; P11:12A-14B\n"
            "L21:Wexcombe; S11:High^Street; P12:Ty Gwyn\n"
            "L21:Wexcombe; C11:AB1 2CD; B11:7\n"
            "L21:Wexcombe; B11:8\n"
            "L21:Wexcombe; S11:High^Street; P11:14; P22:Basement Flat\n"
            "L21:Wexcombe; S11:High^Street; P21:Flat^14\n"
            "L21:Kirkmor; S11:High^Street; P11:2-4\n"
            "L21:Kirkmor; S11:High^Street; P11:6\n");
  // The row of number 6 has no county of its own and takes Fife from the other row of the same
  // town. The helper drops that field, so the file is searched.
  EXPECT_THAT(folder_.Read("own.set"), HasSubstr("L11:Fife; L21:Kirkmor; S11:High^Street; P11:6"));
  EXPECT_THAT(report_.remarks,
              ElementsAre(testing::AllOf(HasSubstr("csv:9: changed key at no. 3 to nothing"),
                                         HasSubstr("letters"), HasSubstr("Ty Gwyn")),
                          HasSubstr("csv:5: changed 12/14 to houses 12-14"),
                          HasSubstr("csv:13: changed Flat 14 to a flat without a house"),
                          HasSubstr("csv:15: changed Kirkmor to Kirkmor, Fife, as in"),
                          HasSubstr("csv:15: changed KIRKMOR to Kirkmor")));
}

TEST_F(List, IsReadAsItsCountryWritesAddresses) {
  // Carets part the type in front, the name, the type behind and the direction. A French street
  // has its type first, "Rue^des Pins^ ^O", with a blank where no type follows; an English one
  // leaves the first part empty, "^Main^St^N". "3-12" is unit 3 in house 12, and #4, Apt, app. and
  // unité all become Unit. Route 132 and The Esplanade have no type at all.
  EXPECT_EQ(Addresses("Address,City,Province,Postal code\n"
                      "3-12 MAIN STREET N,SAMPLEVILLE,Ontario,k9z4a1\n"
                      "14 Main St North Apt 2,Sampleville,,K9Z 4A1\n"
                      "\"#4, 7 rue de l'Église\",Saint-Exemple,QC,\n"
                      "9 boul. Nord,Saint-Exemple,QC,\n"
                      "\"11, rue des Pins Ouest, unit\u00E9 2\",Saint-Exemple,QC,\n"
                      "13 5e Avenue,St-Exemple,QC,\n"
                      "15 Route 132 app. B,Saint-Exemple,QC,\n"
                      "17 The Esplanade,Sampleville,ON,\n"
                      "19 St. Clair Way South,Sampleville,O.N.,K9Z-4A1\n",
                      "CAN"),
            "L31:Sampleville; S11:^Main^St^N; C11:K9Z 4A1; P11:12; P21:Unit^3\n"
            "L31:Sampleville; S11:^Main^St^N; C11:K9Z 4A1; P11:14; P21:Unit^2\n"
            "L31:Saint-Exemple; S11:Rue^de l'Église; P11:7; P21:Unit^4\n"
            "L31:Saint-Exemple; S11:Boulevard^Nord; P11:9\n"
            "L31:Saint-Exemple; S11:Rue^des Pins^ ^O; P11:11; P21:Unit^2\n"
            "L31:Saint-Exemple; S11:Avenue^5e; P11:13\n"
            "L31:Saint-Exemple; S11:^Route 132; P11:15; P21:Unit^B\n"
            "L31:Sampleville; S11:^The Esplanade; P11:17\n"
            "L31:Sampleville; S11:^St. Clair^Way^S; C11:K9Z 4A1; P11:19\n");
  // The province fills three fields, the short form first. They stand in front of the town, where
  // the helper does not look.
  EXPECT_THAT(folder_.Read("own.set"),
              HasSubstr("X11:Canada; X12:CAN; L11:ON; L12:Ontario; L13:Ontario; L31:Sampleville"));
  // North belongs to the town here, as the comma parts it from the street. Taken for the direction
  // of Main St it would change both the street and the town.
  EXPECT_EQ(Addresses("Full address\n\"5 Main St, North Sampleville, Ont. K9Z 4A1\"\n", "CAN"),
            "L31:North Sampleville; S11:^Main^St; C11:K9Z 4A1; P11:5\n");
  // Each entry has the form typed in the list, a semicolon, and the code that L11 must show. There
  // are short forms with and without their point, a French one, and PQ, which has to become QC.
  for (std::string_view code : {"Alta.;AB", "Alta;AB", "N.-B.;NB", "New Bruns.;NB", "PQ;QC"}) {
    const size_t end = code.find(';');
    // The result is not used, as the province stands in front of the town. The call is made for
    // the file that it leaves.
    Addresses("Address,City,Province\n5 Main St,Sampleville," + std::string(code.substr(0, end)),
              "CAN");
    EXPECT_THAT(folder_.Read("own.set"), HasSubstr("L11:" + std::string(code.substr(end + 1))));
  }
  // A slash parts the unit from its house in Australia, even where the two numbers could be
  // neighbours: 6/8 is unit 6 at 8, while 12/14 is a range in the British list above. The unit
  // goes into P41 and E is written out as East. Number 10 has no postcode and gets 3999 from other
  // rows of its street.
  EXPECT_EQ(Addresses("Address,Suburb,State,Postcode\n"
                      "6/8 High St E,Wattle Flat,Victoria,3999\n"
                      "10 High Street East,WATTLE FLAT,VIC,\n"
                      "\"Unit C/ 12 High St E\",Wattle Flat,Vic.,\n"
                      "\"14 High Street East, 3999\",Wattle Flat,Vic.,\n",
                      "AUS"),
            "L21:Wattle Flat; S11:High^Street^East; C11:3999; P11:8; P41:Unit^6\n"
            "L21:Wattle Flat; S11:High^Street^East; C11:3999; P11:10\n"
            "L21:Wattle Flat; S11:High^Street^East; C11:3999; P11:12; P41:Unit^C\n"
            "L21:Wattle Flat; S11:High^Street^East; C11:3999; P11:14\n");
  EXPECT_EQ(Addresses("Address\n\"5 High St, Wattle Flat, NSW, 2999\"\n", "AUS"),
            "L21:Wattle Flat; S11:High^Street; C11:2999; P11:5\n");
  // 112 has lost its first zero, which is put back, as postcodes there have four digits. Macrons
  // are dropped, so Rātā and RATA are one street. It stands in S21, as S11 is for the rural
  // delivery number, which is found under Suburb. 14b is split into 14 and a B in P12, and the 3
  // of 3/14 is a flat.
  EXPECT_EQ(Addresses("Address,Suburb,Town/City,Postcode\n"
                      "3/14 Rātā St,,Whangārei,112\n"
                      "14b RATA ST,R.D. 2,WHANGAREI,\n"
                      "\"16 Rata Street, Unit 5\",Tikipunga,Whangārei,0112\n",
                      "NZL"),
            "L21:Whangarei; S21:Rata^Street; C11:0112; P11:14; P32:Flat^3\n"
            "L21:Whangarei; S11:RD 2; S21:Rata^Street; C11:0112; P11:14; P12:B\n"
            "L21:Whangarei; L31:Tikipunga; S21:Rata^Street; C11:0112; P11:16; P32:Unit^5\n");
  // The first two rows are one apartment written in two ways, and the line that remains has the
  // postcode. Apartment 8 in the same house gets none: an Irish postcode belongs to one address
  // and cannot be lent to a neighbour. The last row has no street at all; Hillview is the house
  // and Knockbrack the place before the town.
  EXPECT_EQ(Addresses("Address 1,Address 2,Town,County,Eircode\n"
                      "Apt. 7,\"Mill House, 12 Main St\",Kinsale,Co.Cork,p17wfc5\n"
                      "Apartment 7,\"Mill House, 12 Main Street\",Kinsale,Cork,\n"
                      "Apt. 8,\"Mill House, 12 Main St\",KINSALE,COUNTY CORK,\n"
                      "\"Hillview, Knockbrack\",,Kinsale Co. Cork,,\n",
                      "IRL"),
            "L21:Kinsale; S11:Main Street; C11:P17 WFC5; P11:12; P12:Mill House; P21:Apartment 7\n"
            "L21:Kinsale; S11:Main Street; P11:12; P12:Mill House; P21:Apartment 8\n"
            "L21:Kinsale; L31:Knockbrack; P12:Hillview\n");
  // Behind another town Dublin is the county, so Swords is the town.
  EXPECT_EQ(Addresses("Address\n\"5 Main Street, Swords, Dublin\"\n", "IRL"),
            "L21:Swords; S11:Main Street; P11:5\n");
  // With nothing between the street and Dublin it is the town itself, unlike in the check before.
  EXPECT_EQ(Addresses("Address\n\"5 Main Street, Dublin, K67 V0FA\"\n", "IRL"),
            "L21:Dublin; S11:Main Street; C11:K67 V0FA; P11:5\n");
  // The house is the number behind the whole name: "des 17. Juni 5 A" gives 5a, and "Straße 12 5"
  // is house 5 in Straße 12. The three spellings of Hauptstraße are one street, so number 9 gets
  // the postcode of number 7. Straße 12 has no second row and stays without one. 1067 gets its
  // zero back, and the D- in front of the other goes.
  EXPECT_EQ(Addresses("Straße + Hausnr.;Adresszusatz;PLZ;Ort\n"
                      "Straße des 17. Juni 5 A;Hinterhaus;1067;Weißbach\n"
                      "HAUPTSTR. 7, Whg 3;;D-01067;WEISSBACH\n"
                      "Hauptstrasse 9;2. OG;;Weißbach\n"
                      "Straße 12 5;;;Weißbach\n",
                      "DEU"),
            "L21:Weißbach; S11:Straße des 17. Juni; C11:01067; P11:5a; P21:Hinterhaus\n"
            "L21:Weißbach; S11:Hauptstraße; C11:01067; P11:7; P21:Whg 3\n"
            "L21:Weißbach; S11:Hauptstraße; C11:01067; P11:9; P21:2. OG\n"
            "L21:Weißbach; S11:Straße 12; P11:5\n");
  // A caret parts the number from its addition, whether they came in two columns (12 and 3), in
  // one (14 HS, 16a) or behind the street. In "Plein 1940 18" the first number stays in the name.
  // Number 14 takes its postcode from the rows of the same street.
  EXPECT_EQ(Addresses("Straat;Huisnr./toev.;Toevoeging;Postcode;Plaats\n"
                      "Plein 1940;12;3;9999xa;Proefdam\n"
                      "Plein 1940;14 HS;;;Proefdam\n"
                      "Plein 1940;16a;;9999 XA;Proefdam\n"
                      "Plein 1940 18;;;9999 XA;Proefdam\n",
                      "NLD"),
            "L21:Proefdam; S11:Plein 1940; C11:9999 XA; P11:12^3\n"
            "L21:Proefdam; S11:Plein 1940; C11:9999 XA; P11:14^hs\n"
            "L21:Proefdam; S11:Plein 1940; C11:9999 XA; P11:16^A\n"
            "L21:Proefdam; S11:Plein 1940; C11:9999 XA; P11:18\n");
}

// One odd row spoils no list.
TEST_F(List, GivesASetThatCompiles) {
  // Characters that mean something in a set are doubled inside a name: here the equals sign, the
  // semicolon and both braces, while + and ! stay single. The mail address before the town goes.
  // "Rear of 2/14" gives house 14 and keeps its words with the 2 in P12. The row made of signs
  // gives no line.
  EXPECT_EQ(Addresses("Company,Address,Town,Postcode\n"
                      "A +B=C Ltd,7 High Road,Wexcombe,AB1 2CD\n"
                      "D !id=X; {E},9 High Road,Wexcombe,AB1 2CD\n"
                      ",Rear of 2/14 Queen Street,Wexcombe,AB1 2CD\n"
                      ",11 High Road,\"ann@example.com, Wexcombe\",AB1 2CD\n"
                      ",- / +,\" , \",AB1 2CD\n"),
            "L21:Wexcombe; S11:High^Road; C11:AB1 2CD; P11:7; O11:A +B==C Ltd\n"
            "L21:Wexcombe; S11:High^Road; C11:AB1 2CD; P11:9; O11:D !id==X;; {{E}}\n"
            "L21:Wexcombe; S11:Queen^Street; C11:AB1 2CD; P11:14; P12:Rear of 2\n"
            "L21:Wexcombe; S11:High^Road; C11:AB1 2CD; P11:11\n");
  // Whether the set can be built is more than the comparison above tells, since that one knows the
  // expected text but not the rules of the builder. The output goes into the test's own folder.
  EXPECT_EQ(BuildDataSet(folder_.Path("own.set"), folder_.Path("")).error, "");
}

// Each row alone is a list.
TEST_F(List, TakesBoxesPlotsAndNotesForWhatTheyAre) {
  // Pairs of a row and the address expected of it, without the town, which the loop adds. The rows
  // are pieces of CSV: one with a comma or a line break has its quotes, and doubled quotes inside
  // stand for one. As each list has a single row, no other row can confirm a street or a village;
  // its own text and the words of the country have to be enough.
  constexpr struct {
    // The data set is a part of each case because the same form differs by country: 13/14 is a
    // range in the British set, 3/41 is unit 3 at 41 in the Australian one, and 5/3 is house 5
    // with an addition in the German one. A number also depends on what follows it: "14 Mill Rd,
    // 3" has flat 3, but with "3 bedrooms" or "2 dogs" in its place there is no flat.
    const char *data_set, *row, *address;
  } kCases[] = {
      {"LPG", "\"Plot 7, 12 New Road\"", "S11:New^Road; P11:12; P12:Plot 7"},
      {"LPG", "Plot 7 New Road", "S11:New^Road; P12:Plot 7"},
      {"LPG", "Plots 14-20 New Road", "S11:New^Road; P12:Plot 14-20"},
      {"LPG", "PO Box 12 given up 2020", "B11:12"},
      {"LPG", "\"Plot 7, Castlegate\"", "S11:Castlegate; P12:Plot 7"},
      {"LPG", "\"12 New Road, Plot 7\"", "S11:New^Road; P11:12; P12:Plot 7"},
      {"LPG", "\"12 New Road, Block C\"", "S11:New^Road; P11:12; P12:Block C"},
      {"LPG", "12 New Road Top Floor Flat", "S11:New^Road; P11:12; P22:Top Floor Flat"},
      {"LPG", "\"Flat 5/3, Mill House, New Road\"", "S11:New^Road; P12:Mill House; P21:Flat^5//3"},
      {"LPG", "\"Mill Manor, lodge 42\"", "P12:lodge 42, Mill Manor"},
      {"LPG", "\"House 7, New Road\"", "S11:New^Road; P12:House 7"},
      {"LPG", "\"Lower Ground Floor Flat, 14 Mill Rd\"",
       "S11:Mill^Road; P11:14; P22:Lower Ground Floor Flat"},
      {"LPG", "First Floor Flat 14 Mill Rd", "S11:Mill^Road; P11:14; P22:First Floor Flat"},
      {"LPG", "\"Flats 1-3, 14 Mill Rd\"", "S11:Mill^Road; P11:14; P21:Flat^1-3"},
      {"LPG", "\"Flat 2 The Lodge, 14 Mill Rd\"",
       "S11:Mill^Road; P11:14; P12:The Lodge; P21:Flat^2"},
      {"LPG", "\"14 Mill Rd, Flat 2 round side\"", "S11:Mill^Road; P11:14; P21:Flat^2"},
      {"LPG", "\"0/2, 14 Mill Rd\"", "S11:Mill^Road; P11:14; P21:Flat^0//2"},
      {"LPG", "14 Mill Rd (0/2)", "S11:Mill^Road; P11:14; P21:Flat^0//2"},
      {"LPG", "2/2 - 14 Mill Rd", "S11:Mill^Road; P11:14; P21:Flat^2//2"},
      {"LPG", "\"Mill House Flats 1-3, 14 Mill Rd\"",
       "S11:Mill^Road; P11:14; P12:Mill House; P21:Flat^1-3"},
      {"LPG", "\"14 Flats 1-3, Mill Rd\"", "S11:Mill^Road; P11:14; P21:Flat^1-3"},
      {"LPG", "\"Rose House 14, New Road\"", "S11:New^Road; P11:14; P12:Rose House"},
      {"LPG", "\"Rose House Cottage 4, New Road\"", "S11:New^Road; P12:Rose House Cottage 4"},
      {"LPG", "14 Kingsway first floor flat", "S11:Kingsway; P11:14; P22:first floor, flat"},
      {"LPG", "\"14 Kingsway, bills to 6 Castlegate\"", "S11:Kingsway; P11:14"},
      {"LPG", "\"Flat 5, Regent House, 39, Castlegate\"",
       "S11:Castlegate; P11:39; P12:Regent House; P21:Flat^5"},
      {"LPG", "\"Mill Court, 14, The Green\"", "S11:The Green; P11:14; P12:Mill Court"},
      {"LPG", "\"1 The Mews, 56 Mill Rd\"", "S11:Mill^Road; P11:56; P12:1 The Mews"},
      {"LPG", "12a-c Mill Rd", "S11:Mill^Road; P11:12A-12C"},
      {"LPG", "\"14 Mill Rd, 3\"", "S11:Mill^Road; P11:14; P21:Flat^3"},
      {"LPG", "\"14 Mill Rd, acc. closed 03/2019\"", "S11:Mill^Road; P11:14"},
      {"LPG", "\"14 Mill Rd \"\"The Nook\"\"\"", "S11:Mill^Road; P11:14; P12:The Nook"},
      {"LPG", "#14 Mill Rd opposite the church", "S11:Mill^Road; P11:14"},
      {"LPG", "14 Mill Rd - Gone away", "S11:Mill^Road; P11:14"},
      {"LPG", "12–14 New Road—gone away", "S11:New^Road; P11:12-14"},
      {"LPG", "\"Rose House\n14 Mill Rd\"", "S11:Mill^Road; P11:14; P12:Rose House"},
      {"LPG", "\"14 Mill Rd, Nether End\"", "L31:Nether End; S11:Mill^Road; P11:14"},
      {"LPG", "\"14 Mill Rd (formerly 12, Flat 2) (Flat 3), Tel 01234 567890\"",
       "S11:Mill^Road; P11:14; P21:Flat^3"},
      {"LPG", "14 Mill Rd Tel 01234 567890", "S11:Mill^Road; P11:14"},
      {"LPG", "\"14 Mill Rd, Dale. Tel 01234 567890\"", "L31:Dale; S11:Mill^Road; P11:14"},
      {"LPG", "\"14 Mill Rd, Ann: 1234 567890, ann@example.com\"", "S11:Mill^Road; P11:14"},
      {"LPG", "\"14 Mill Rd, Tel: -\"", "S11:Mill^Road; P11:14"},
      {"LPG", "\"14\nMill Rd 01234 567890\"", "S11:Mill^Road; P11:14"},
      {"LPG", "\"c/o Jones, 14 Mill Rd, key at no. 3\"", "S11:Mill^Road; P11:14"},
      {"LPG", "Flat 2: 14 Mill Rd", "S11:Mill^Road; P11:14; P21:Flat^2"},
      {"LPG", "Home address: 14 Mill Rd", "S11:Mill^Road; P11:14"},
      {"LPG", "\"Mrs A. Jones, 14 Mill Rd\"", "S11:Mill^Road; P11:14"},
      {"LPG", "\"John Sample, 14 Mill Rd\"", "S11:Mill^Road; P11:14"},
      {"LPG", "\"Dr. Sample, 14 Mill Rd\"", "S11:Mill^Road; P11:14"},
      {"LPG", "\"George Hotel, 14 Mill Rd\"", "S11:Mill^Road; P11:14; P12:George Hotel"},
      {"LPG", "\"Miss Anne House, 14 Mill Rd\"", "S11:Mill^Road; P11:14; P12:Miss Anne House"},
      {"LPG", "\"Lord Nelson, 14 Mill Rd\"", "S11:Mill^Road; P11:14"},
      {"LPG", "\"Lord Nelson, Mill Rd\"", "S11:Mill^Road; P12:Lord Nelson"},
      {"LPG", "\"Concrete tank, 14 Mill Rd\"", "S11:Mill^Road; P11:14"},
      {"DEU", "Hauptstr. 5 re. klingeln", "S11:Hauptstraße; P11:5"},
      {"LPG", "\"2 storey, 14 Mill Rd\"", "S11:Mill^Road; P11:14"},
      {"LPG", "\"Basement, 14 Mill Rd\"", "S11:Mill^Road; P11:14; P22:Basement"},
      {"LPG", "\"1F2, 14 Mill Rd\"", "S11:Mill^Road; P11:14; P22:1F2"},
      {"LPG", "\"TFL, 14 Mill Rd\"", "S11:Mill^Road; P11:14; P22:TFL"},
      {"LPG", "14 Mill Rd 2/L", "S11:Mill^Road; P11:14; P21:Flat^2//L"},
      {"LPG", "14 1/2 Mill Rd", "S11:Mill^Road; P11:14; P21:Flat^1//2"},
      {"LPG", "14½ Mill Rd", "S11:Mill^Road; P11:14½"},
      {"LPG", "\"Rose Hse, 14 Upr Mill Tce N\"",
       "S11:Upper Mill^Terrace^North; P11:14; P12:Rose House"},
      {"LPG", "White House Fm Mill Rd", "S11:Mill^Road; P12:White House Farm"},
      {"NZL", "14 Roto o Rangi", "S21:Roto o Rangi; P11:14"},
      {"CAN", "\"14 rue Haute, bur. 200\"", "S11:Rue^Haute; P11:14; P21:Bureau^200"},
      {"CAN", "Bay 3 - 14 Mill St", "S11:^Mill^St; P11:14; P21:Bay^3"},
      {"CAN", "14 Con. 7 N", "S11:^Concession 7^ ^N; P11:14"},
      {"CAN", "14 Port St", "S11:^Port^St; P11:14"},
      {"CAN", "14 Mill Rd sp 4", "S11:^Mill^Rd; P11:14; P21:Space^4"},
      {"CAN", "14 rue Haute C.P. 88", "S11:Rue^Haute; B11:88; P11:14"},
      {"LPG", "High Street (8)", "S11:High^Street; P11:8"},
      {"LPG", "12 1L Mill St", "S11:Mill^Street; P11:12; P21:Flat^1L"},
      {"LPG", "Village Centre Mill St", "S11:Mill^Street; P12:Village Centre"},
      {"NZL", "c/- Ann Lee PO Box 14 Ashby", "B11:14"},
      {"LPG", "Mill Estates PO Box 14", "B11:14"},
      {"LPG", "14A/14B Mill Rd", "S11:Mill^Road; P11:14A-14B"},
      {"CAN", "14A/14B Mill Rd", "S11:^Mill^Rd; P11:14A-14B"},
      {"AUS", "19-8 Mill St", "S11:Mill^Street; P11:8; P41:Unit^19"},
      {"NZL", "2x flats 41 Mill St", "S21:Mill^Street; P11:41"},
      {"DEU", "Hauptstr. 5 2. Etg mi", "S11:Hauptstraße; P11:5; P21:2. Etg mi"},
      {"LPG", "\"22,500L, 14 Mill Rd\"", "S11:Mill^Road; P11:14"},
      {"LPG", "\"6, Mill Rd. Blue door\"", "S11:Mill^Road; P11:6"},
      {"LPG", "21Mill Rd", "S11:Mill^Road; P11:21"},
      {"LPG", "\"Hill Farm, up track past the Horse\"", "P12:Hill Farm"},
      {"LPG", "Caravan 4 Sunny Park", "P12:Sunny Park; P21:Caravan^4"},
      {"LPG", "14 Mill Rd closed 03/2019", "S11:Mill^Road; P11:14"},
      {"LPG", "14 Mill Rd see note 4", "S11:Mill^Road; P11:14"},
      {"LPG", "\"Woodside, Mill Rd closed 03/2019\"", "S11:Mill^Road; P12:Woodside"},
      {"LPG", "14 Kingsway closed 03/2019", "S11:Kingsway; P11:14"},
      {"LPG", "14 Kingsway red gate", "S11:Kingsway; P11:14"},
      {"LPG", "14 MILL RD FLAT 3 DO NOT MAIL", "S11:Mill^Road; P11:14; P21:Flat^3"},
      {"LPG", "\"14 Mill Rd, 3 bedrooms\"", "S11:Mill^Road; P11:14"},
      {"LPG", "\"14 MILL RD, RING 47\"", "S11:Mill^Road; P11:14"},
      {"LPG", "14 Mill Rd 2 dogs", "S11:Mill^Road; P11:14"},
      {"LPG", "\"Hill Farm, turn left after 2 miles\"", "P12:Hill Farm"},
      {"LPG", "14 Kingsway 2nd house on left", "S11:Kingsway; P11:14"},
      {"LPG", "14 Mill Rd up the drive", "S11:Mill^Road; P11:14"},
      {"LPG", "\"14 Mill Rd, 30 mins walk\"", "S11:Mill^Road; P11:14"},
      {"LPG", "\"14 Mill Rd, 10am-4pm\"", "S11:Mill^Road; P11:14"},
      {"LPG", "\"14 MILL RD, LOFT JOB\"", "S11:Mill^Road; P11:14"},
      {"LPG", "14 Mill Rd Tuesdays only", "S11:Mill^Road; P11:14"},
      {"LPG", "\"widow, 14 Mill Rd\"", "S11:Mill^Road; P11:14"},
      {"LPG", "\"25 Roberts Line, Mill Grove\"", "L31:Mill Grove; S11:Roberts Line; P11:25"},
      {"LPG", "The Coach House r/o 35 Mill Rd", "S11:Mill^Road; P12:The Coach House"},
      {"LPG", "\"2 Ivy Cottages, Mill Rd\"", "S11:Mill^Road; P12:2 Ivy Cottages"},
      {"LPG", "Flat 2 Rose House Mill Rd", "S11:Mill^Road; P12:Rose House; P21:Flat^2"},
      {"LPG", "\"14 Mill Rd, ground floor bell\"", "S11:Mill^Road; P11:14"},
      {"LPG", "Flat 2 Mill Court New Rd", "S11:New^Road; P12:Mill Court; P21:Flat^2"},
      {"LPG",
       "14 Mill Rd \xC2\xA3"
       "20",
       "S11:Mill^Road; P11:14"},
      {"LPG", "14/16/18 Mill Rd", "S11:Mill^Road; P11:14-18"},
      {"LPG", "13/14 Mill Rd", "S11:Mill^Road; P11:13-14"},
      {"AUS", "3/41 Esplanade", "S11:Esplanade; P11:41; P41:Unit^3"},
      {"AUS", "\"14, 17 Mile Rocks Rd\"", "S11:17 Mile Rocks^Road; P11:14"},
      {"LPG", "\"Mill House, A40\"", "P12:Mill House"},
      {"LPG", "\"Mill House, B4310\"", "P12:Mill House"},
      {"LPG", "\"2 Right, 14 Kingsway\"", "S11:Kingsway; P11:14; P22:2 Right"},
      {"LPG", "\"Mill Terrace no. 8, High St\"", "S11:High^Street; P12:8 Mill Terrace"},
      {"LPG", "FIRE NO 211 MILL RD", "S11:Mill^Road; P11:211"},
      {"LPG", "\"Mill View, Nether End\"", "L31:Nether End; P12:Mill View"},
      {"LPG", "\"\"\"Glenroy\"\" 240 Mill Rd\"", "S11:Mill^Road; P11:240; P12:Glenroy"},
      {"LPG", "49 Bridge Street Row East", "S11:Bridge Street^Row^East; P11:49"},
      {"LPG", "5 Maes y Dre", "S11:Maes y Dre; P11:5"},
      {"LPG", "\"Croft 11, Nether End\"", "L31:Nether End; P12:Croft 11"},
      {"LPG", "\"Rose House, Mill Rd - 2 cats\"", "S11:Mill^Road; P12:Rose House"},
      {"LPG", "\"Rose House, Mill Rd, Baxi 24\"", "S11:Mill^Road; P12:Rose House"},
      {"LPG", "\"PO Box 12, Nether End\"", "L31:Nether End; B11:12"},
      {"LPG", "Units 4 & 5 Mill Park", "P12:Mill Park; P21:Unit^4-5"},
      {"LPG", "\"Unit 4, Mill Way, Dale Industrial Est\"",
       "L31:Dale Industrial Estate; S11:Mill^Way; P21:Unit^4"},
      {"LPG", "Unit 4 Mill Gardens Industrial Estate",
       "S11:Mill Gardens Industrial^Estate; P21:Unit^4"},
      {"LPG", "Hall Floor Flat 14 Mill Rd", "S11:Mill^Road; P11:14; P22:Hall Floor Flat"},
      {"LPG", "\"Box 12 on shelf, 14 Mill Rd\"", "S11:Mill^Road; P11:14"},
      {"LPG", "\"Mill Rd, Dale Farm, Nether End\"", "L31:Nether End; S11:Mill^Road; P12:Dale Farm"},
      {"LPG", "\"Dale House, Plwmp\"", "L31:Plwmp; P12:Dale House"},
      {"LPG", "\"House 3, Ivy Hill, Mill Rd\"", "S11:Mill^Road; P12:House 3, Ivy Hill"},
      {"LPG", "Yamaha U1 - 31 Kingsway", "S11:Kingsway; P11:31"},
      {"LPG", "\"14 Mill Rd, front room\"", "S11:Mill^Road; P11:14"},
      {"LPG", "\"14 Mill Rd, was 3 High St\"", "S11:Mill^Road; P11:14"},
      {"CAN", "upper 1927 26 Ave SW", "S11:^26^Ave^SW; P11:1927; P22:upper"},
      {"CAN", "\"Unit#34, 69 Mill Rd\"", "S11:^Mill^Rd; P11:69; P21:Unit^34"},
      {"LPG", "\"14 Mill Rd, now 2 tanks\"", "S11:Mill^Road; P11:14"},
      {"LPG", "\"14 Mill Rd, new nozzle 0.60\"", "S11:Mill^Road; P11:14"},
      {"LPG", "\"14 Mill Rd, moved from Leeds Mar 24\"", "S11:Mill^Road; P11:14"},
      {"LPG", "\"14 Mill Rd, flat 2/1\"", "S11:Mill^Road; P11:14; P21:Flat^2//1"},
      {"LPG", "14 Mill Rd 0/2", "S11:Mill^Road; P11:14; P21:Flat^0//2"},
      {"LPG", "\"The Annexe, Dale Cottage, Nether Drift, Ashby\"",
       "L31:Nether Drift, Ashby; P12:The Annexe, Dale Cottage"},
      {"LPG", "\"Mill Inn, Mill Rd, bar open till 11, 5-7\"", "S11:Mill^Road; P12:Mill Inn"},
      {"LPG", "\"6 ewes 1 tup, 29 Mill Rd\"", "S11:Mill^Road; P11:29"},
      {"LPG", "\"Dale Farm, Mill Rd, Walpole Highway\"",
       "L31:Walpole Highway; S11:Mill^Road; P12:Dale Farm"},
      {"LPG", "\"2 Roundel, Mill Rd, Nether End\"", "L31:Nether End; S11:Mill^Road; P12:2 Roundel"},
      {"LPG", "\"88 Mill Mansions South, Mill Rd\"", "S11:Mill^Road; P12:88 Mill Mansions South"},
      {"LPG", "\"Unit 33, Mill Centre, 99/109 High St\"",
       "S11:High^Street; P11:99-109; P12:Mill Centre; P21:Unit^33"},
      {"LPG", "\"65 Mill Rd, The Old Vicarage\"", "S11:Mill^Road; P11:65; P12:The Old Vicarage"},
      {"LPG", "\"4 Mill Close, High Street\"", "S11:Mill^Close; P11:4"},
      {"LPG", "28 East St Helen Street", "S11:East St Helen^Street; P11:28"},
      {"LPG", "\"14 High Street, Annexe\"", "S11:High^Street; P11:14"},
      {"LPG", "\"14 High Street, Top Right\"", "S11:High^Street; P11:14; P22:Top Right"},
      {"LPG", "\"3/4 Mill Court, 208 Mill Rd\"",
       "S11:Mill^Road; P11:208; P12:Mill Court; P21:Flat^3//4"},
      {"LPG", "\"14 & up the hill, Mill Rd\"", "S11:Mill^Road; P11:14"},
      {"LPG", "14 Till Carr Lane", "S11:Till Carr^Lane; P11:14"},
      {"LPG", "14 Off Lane", "S11:Off^Lane; P11:14"},
      {"LPG", "14 Mill Rd / Bóthar an Mhuilinn", "S11:Mill^Road; P11:14"},
      {"LPG", "\"14 Mill Rd Flat 2, Nether End\"",
       "L31:Nether End; S11:Mill^Road; P11:14; P21:Flat^2"},
      {"LPG", "\"Dale Cottage, mince, 500g, Mill Rd\"", "S11:Mill^Road; P12:Dale Cottage"},
      {"LPG", "\"14 Mill Rd, office 8.30-3\"", "S11:Mill^Road; P11:14"},
      {"LPG", "\"14 Mill Rd, 9-5\"", "S11:Mill^Road; P11:14"},
      {"LPG", "\"14 Mill Rd, 4.5 km past the hall\"", "S11:Mill^Road; P11:14"},
      {"LPG", "\"Mill Inn, room 6 clock, Mill Rd\"", "S11:Mill^Road; P12:Mill Inn"},
      {"LPG", "\"Mill House 2nd barn, Mill Rd\"", "S11:Mill^Road; P12:Mill House"},
      {"LPG", "\"The Green, 2 Mill Cottages\"", "S11:Mill^Cottages; P11:2"},
      {"LPG", "\"Ashby Castle, Home Farm\"", "P12:Ashby Castle, Home Farm"},
      {"LPG", "\"d. 2023, 5 Mill Rd\"", "S11:Mill^Road; P11:5"},
      {"LPG", "bill to 27 Mill Rd", "S11:Mill^Road; P11:27"},
      {"LPG", "\"vicar: Fr Haydn\n14 Mill Rd\"", "S11:Mill^Road; P11:14"},
      {"LPG", "\"14 Mill Rd, agent pays - Leech & Co\"", "S11:Mill^Road; P11:14"},
      {"LPG", "\"14 Mill Rd, Digby Co\"", "S11:Mill^Road; P11:14"},
      {"LPG", "14 Mill Rd ! ring twice", "S11:Mill^Road; P11:14"},
      {"LPG", "\"back door, 14, Mill Rd\"", "S11:Mill^Road; P11:14"},
      {"LPG", "\"Mill Court, 14, Mill Rd\"", "S11:Mill^Road; P11:14; P12:Mill Court"},
      {"LPG", "\"Hillview, 14, Castlegate\"", "S11:Castlegate; P11:14"},
      {"LPG", "\"14 Mill Rd, Pitch 12 & 13\"", "S11:Mill^Road; P11:14"},
      {"LPG", "\"14 Mill Rd, U14\"", "S11:Mill^Road; P11:14"},
      {"LPG", "\"14 Mill Rd, PRIVATE\"", "S11:Mill^Road; P11:14"},
      {"LPG", "14 Mill Rd ! no dogs", "S11:Mill^Road; P11:14"},
      {"LPG", "\"14 Mill Rd, rear, Ashby\"", "L31:Ashby; S11:Mill^Road; P11:14; P22:rear"},
      {"LPG", "\"B12, Mill Court, 14 Mill Rd\"", "S11:Mill^Road; P11:14; P12:Mill Court; P22:B12"},
      {"LPG", "14 Mill Rd Garden Flat no dogs", "S11:Mill^Road; P11:14; P22:Garden Flat"},
      {"LPG", "14 Church street North", "S11:Church^Street^North; P11:14"},
      {"LPG", "14 de Montfort Road", "S11:de Montfort^Road; P11:14"},
      {"LPG", "\"Rose House, 14 mill rd\"", "S11:Mill^Road; P11:14; P12:Rose House"},
      {"LPG", "\"The Court, Mill Rd\"", "S11:Mill^Road; P12:The Court"},
      {"LPG", "\"Sunny Corner, Rose Hill, Ashby\"", "L31:Ashby; S11:Rose Hill; P12:Sunny Corner"},
      {"LPG", "\"Mill Rd, Unit 5 Dale Industrial Estate\"",
       "L31:Dale Industrial Estate; S11:Mill^Road; P21:Unit^5"},
      {"CAN", "5020 48 Street", "S11:^48^St; P11:5020"},
      {"CAN", "5020 50 St", "S11:^50^St; P11:5020"},
      {"CAN", "\"5020, 48 Street\"", "S11:^48^St; P11:5020"},
      {"CAN", "\"304, 12 Highway 7\"", "S11:^Highway 7; P11:12; P21:Unit^304"},
      {"CAN", "\"9 Main St, B12\"", "S11:^Main^St; P11:9; P22:B12"},
      {"CAN", "35042 Rd 37 N", "S11:^Road 37^ ^N; P11:35042"},
      {"CAN", "31 Mile Rd 28N", "S11:^Mile Rd 28N; P11:31"},
      {"LPG", "\"The Manager, 14 Mill Rd\"", "S11:Mill^Road; P11:14"},
      {"LPG", "\"FAO John Lee, 14 Mill Rd\"", "S11:Mill^Road; P11:14"},
      {"LPG", "\"The Coach House, rear of 47 Mill Rd\"", "S11:Mill^Road; P12:The Coach House"},
      {"LPG", "\"14 Mill Rd, 45/55 anti-snap\"", "S11:Mill^Road; P11:14"},
      {"LPG", "\"Lounge 4.2 x 3.6, 14 Mill Rd\"", "S11:Mill^Road; P11:14"},
      {"LPG", "14 The Strand closed 3/2020", "S11:The Strand; P11:14"},
      {"LPG", "14 Mill Rd Flat 4 burnt 2020", "S11:Mill^Road; P11:14; P21:Flat^4"},
      {"LPG", "14 Above Bar St", "S11:Above Bar^Street; P11:14"},
      {"LPG", "14 Mill Road Ext", "S11:Mill Road^Extension; P11:14"},
      {"CAN", "5020 - 48 St. NW", "S11:^48^St^NW; P11:5020"},
      {"CAN", "\"101, 5020 - 48 Street Close\"", "S11:^48 Street^Cl; P11:5020; P21:Unit^101"},
      {"CAN", "\"9 Oak Ave, Ashby Reserve #29\"", "S11:^Oak^Ave; P11:9"},
      {"CAN", "\"9 Oak Ave, Unit # 4\"", "S11:^Oak^Ave; P11:9; P21:Unit^4"},
      {"CAN", "9 Oak Ave Apt 4", "S11:^Oak^Ave; P11:9; P21:Unit^4"},
      {"CAN", "4-9 St Clair Ave W", "S11:^St Clair^Ave^W; P11:9; P21:Unit^4"},
      {"CAN", "9 Rue du 24 Juin", "S11:Rue^du 24 Juin; P11:9"},
      {"CAN", "\"9, rue des 4 Vents\"", "S11:Rue^des 4 Vents; P11:9"},
      {"CAN", "9 rue du Lac incendié 3/2020", "S11:Rue^du Lac; P11:9"},
      {"CAN", "9 rue du Lac en travaux", "S11:Rue^du Lac; P11:9"},
      {"CAN", "9 bis rue Haute", "S11:Rue^Haute; P11:9 BIS"},
      {"CAN", "9 des Pins", "S11:^des Pins; P11:9"},
      {"CAN", "9 rue du Bord de l'eau", "S11:Rue^du Bord de l'eau; P11:9"},
      {"CAN", "4-9 Avenue Rd", "S11:^Avenue^Rd; P11:9; P21:Unit^4"},
      {"CAN", "4-9 Highway 7", "S11:^Highway 7; P11:9; P21:Unit^4"},
      {"CAN", "9 Grande Allée app. 4", "S11:^Grande^Allée; P11:9; P21:Unit^4"},
      {"NLD", "Kerkstraat 9 flat 6", "S11:Kerkstraat; P11:9^flat 6"},
      {"NLD", "Kerkstraat 9 huisje 6", "S11:Kerkstraat; P11:9^huisje 6"},
      {"CAN", "\"9 Highway 6, R.R. #1\"", "S11:^Highway 6; P11:9"},
      {"CAN", "9 Grande Allée Est", "S11:^Grande^Allée^E; P11:9"},
      {"CAN", "9 Main St 555-555-0123", "S11:^Main^St; P11:9"},
      {"CAN", "\"555 555 0123, 9 Main St\"", "S11:^Main^St; P11:9"},
      {"CAN", "9 Highway 7", "S11:^Highway 7; P11:9"},
      {"CAN", "9 Mill Road 11", "S11:^Mill Road 11; P11:9"},
      {"CAN", "9 ch. Haut 2 gallons peinture", "S11:Chemin^Haut; P11:9"},
      {"CAN", "109-111 Main St", "S11:^Main^St; P11:109-111"},
      {"CAN", "9 Hwy 6 R.R.#1", "S11:^Highway 6; P11:9"},
      {"CAN", "9 Mill St 2 cords", "S11:^Mill^St; P11:9"},
      {"CAN", "9 Highway 6 closed in winter", "S11:^Highway 6; P11:9"},
      {"CAN", "9 Route 880 2nd driveway", "S11:^Route 880; P11:9"},
      {"CAN", "9 Rang 4 de la Mer", "S11:^Rang 4 de la Mer; P11:9"},
      {"CAN", "5116 50 St", "S11:^50^St; P11:5116"},
      {"CAN", "588 W 45th Ave", "S11:^W 45th^Ave; P11:588"},
      {"CAN", "5116 50 St bsmt", "S11:^50^St; P11:5116; P22:bsmt"},
      {"CAN", "3806 48 Ave Unit 110", "S11:^48^Ave; P11:3806; P21:Unit^110"},
      {"CAN", "Basement suite 1352 107th St", "S11:^107th^St; P11:1352; P22:Basement suite"},
      {"CAN", "5911 No. 3 Road unit 4", "S11:^No. 3^Rd; P11:5911; P21:Unit^4"},
      {"CAN", "6209 L & A Rd", "S11:^L & A^Rd; P11:6209"},
      {"CAN", "9 Hwy #1", "S11:^Highway 1; P11:9"},
      {"CAN", "9 Concession 4 W", "S11:^Concession 4^ ^W; P11:9"},
      {"CAN", "9 Concession 4 NDR", "S11:^Concession 4 NDR; P11:9"},
      {"CAN", "9 Grey Road 25 blue house", "S11:^Grey Road 25; P11:9"},
      {"CAN", "\"9, rue Haute, Entrée par la cour\"", "S11:Rue^Haute; P11:9"},
      {"CAN", "\"9, rue Beaubien Est\"", "S11:Rue^Beaubien^ ^E; P11:9"},
      {"CAN", "\"9, rue Court\"", "S11:Rue^Court; P11:9"},
      {"CAN", "\"9, rue Haute, 819-555-0140 après 18h\"", "S11:Rue^Haute; P11:9"},
      {"CAN", "Mill St S 309", "S11:^Mill^St^S; P11:309"},
      {"CAN", "22 2nd Ave S.W.", "S11:^2nd^Ave^SW; P11:22"},
      {"CAN", "9 Main St upper", "S11:^Main^St; P11:9; P22:upper"},
      {"CAN", "9 Main St South Tower", "S11:^Main^St; P11:9"},
      {"CAN", "9 rue Haute sous-sol", "S11:Rue^Haute; P11:9; P22:sous-sol"},
      {"CAN", "Lot 12 Main St", "S11:^Main^St; P12:Lot 12"},
      {"CAN", "\"Box 12, RR #2\"", "B11:12; P12:RR 2"},
      {"CAN", "RR 2 Site 5 Box 12", "S11:^RR 2; P12:Site 5 Box 12"},
      {"CAN", "\"Site 5, Box 12, RR 2\"", "S11:^RR 2; P12:Site 5 Box 12"},
      {"CAN", "Rural Route No. 2 moved 2020", "P12:RR 2"},
      {"CAN", "9 Hwy No. 6 N R.R. #1", "S11:^Highway 6^ ^N; P11:9"},
      {"CAN", "49115 RR 14", "S11:^RR 14; P11:49115"},
      {"CAN", "49115 Twp Rd 531A", "S11:^Township Road 531A; P11:49115"},
      {"CAN", "\"9 Cty. Rd. 3, blue door\"", "S11:^Cty. Rd. 3; P11:9"},
      {"CAN", "1540-1544 Main St", "S11:^Main^St; P11:1540-1544"},
      {"CAN", "500 Main St stes 1-12", "S11:^Main^St; P11:500; P21:Suite^1-12"},
      {"CAN", "General Delivery", "P12:General Delivery"},
      {"CAN", "Casier postal 12", "B11:12"},
      {"AUS", "G.P.O. Box 1234", "B12:1234"},
      {"AUS", "PO Box: 12", "B11:12"},
      {"AUS", "PMB No. 12", "B14:12"},
      {"AUS", "\"Lot #7, 12 Mill Rd\"", "S11:Mill^Road; P11:12; P13:Lot 7"},
      {"AUS", "\"Suite 1.03, 12 Mill Rd\"", "S11:Mill^Road; P11:12; P31:Suite 1.03"},
      {"AUS", "Lot 7 High St", "S11:High^Street; P13:Lot 7"},
      {"AUS", "\"Lot 7 High St, Industrial Estate\"", "S11:High^Street; P13:Lot 7"},
      {"AUS", "9 Mill Rd lot 3 at auction", "S11:Mill^Road; P11:9"},
      {"AUS", "9 Wattle - Gum Flat Rd - vacant", "S11:Wattle - Gum Flat^Road; P11:9"},
      {"AUS", "G05/28 High St", "S11:High^Street; P11:28; P31:G05"},
      {"AUS", "\"C/- Jones, 28 High St\"", "S11:High^Street; P11:28"},
      {"AUS", "3 - 209 High St", "S11:High^Street; P11:209; P41:Unit^3"},
      {"LPG", "Mill Cottages No 2 High St", "S11:High^Street; P12:2 Mill Cottages"},
      {"LPG", "Flat 9 Mill Court Bath Rd", "S11:Bath^Road; P12:Mill Court; P21:Flat^9"},
      {"LPG", "1-150 Mill Court", "S11:Mill^Court; P11:1-150"},
      {"NZL", "Private Bag 12 345", "B13:12345"},
      {"NZL", "POB 211", "B11:211"},
      {"NZL", "PO Bx 306", "B11:306"},
      {"NZL", "Rata-Kowhai Rd 318", "S21:Rata-Kowhai^Road; P11:318"},
      {"NZL", "14 Rata St R.D.2", "S11:RD 2; S21:Rata^Street; P11:14"},
      {"NZL", "\"14 Rata St, 12 RD\"", "S11:RD 12; S21:Rata^Street; P11:14"},
      {"NZL", "324 No 1 Line", "S21:No 1 Line; P11:324"},
      {"NZL", "9 State Highway 3 RD 2", "S11:RD 2; S21:State Highway 3; P11:9"},
      {"NZL", "9 SH3 RD#2A gone away", "S11:RD 2A; S21:State Highway 3; P11:9"},
      {"NZL", "9 School Rd #2", "S21:School^Road; P11:9; P32:Flat^2"},
      {"NZL", "School Rd 9", "S21:School^Road; P11:9"},
      {"NZL", "9 School Rd 2nd floor", "S21:School^Road; P11:9; P31:2nd floor"},
      {"DEU", "Postfach 12 34", "B11:1234"},
      {"DEU", "Postf. 12 34", "B11:1234"},
      {"DEU", "Postfach-Nr. 12 34 gekündigt 2020", "B11:1234"},
      {"DEU", "\"Postfach 1234, gekündigt 2020\"", "B11:1234"},
      {"DEU", "Postfach 12 34 Hauptstr. 5", "S11:Hauptstraße; B11:1234; P11:5"},
      {"DEU", "\"Hauptstr., Hausnr. 5\"", "S11:Hauptstraße; P11:5"},
      {"DEU", "Haus Nr. 7", "P11:7"},
      {"DEU", "Herrnmühle", "P21:Herrnmühle"},
      {"DEU", "Heim Abendruh Zi. 12 Hauptstr. 4", "S11:Hauptstraße; P11:4"},
      {"DEU", "Hauptstr. 5 III. Etage", "S11:Hauptstraße; P11:5; P21:III. Etage"},
      {"DEU", "Hauptstr. 5 2.Stock", "S11:Hauptstraße; P11:5; P21:2. Stock"},
      {"DEU", "Hauptstr. 5 verzogen 03/2019", "S11:Hauptstraße; P11:5"},
      {"DEU", "Hauptstr. 5 Block C", "S11:Hauptstraße; P11:5; P21:Block C"},
      {"DEU", "Hauptstr. 5 bis 31.12.2020", "S11:Hauptstraße; P11:5"},
      {"DEU", "Hauptstr. 5 - 2x klingeln", "S11:Hauptstraße; P11:5"},
      {"DEU", "Hauptstr. 5 entkernt seit 2019", "S11:Hauptstraße; P11:5"},
      {"DEU", "\"Hauptstr. 5, Vorgang 4711\"", "S11:Hauptstraße; P11:5"},
      {"DEU", "Hauptstr. 5 EG links", "S11:Hauptstraße; P11:5; P21:EG links"},
      {"DEU", "\"Straße des 17. Juni, 29\"", "S11:Straße des 17. Juni; P11:29"},
      {"DEU", "Platz des 8 Mai 4", "S11:Platz des 8 Mai; P11:4"},
      {"DEU", "\"Am Markt, 5, 2. Stock\"", "S11:Am Markt; P11:5; P21:2. Stock"},
      {"DEU", "\"Hauptstr. 5, 12\"", "S11:Hauptstraße; P11:5; P21:12"},
      {"DEU", "\"Haus Sonne, Lindenweg 5\"", "S11:Lindenweg; P11:5; P21:Haus Sonne"},
      {"DEU", "\"Gasthof Krone, Am Markt\"", "S11:Am Markt; P21:Gasthof Krone"},
      {"NLD", "burg. Jansenlaan 5", "S11:burg. Jansenlaan; P11:5"},
      {"NLD", "4 Meiplein 7", "S11:4 Meiplein; P11:7"},
      {"NLD", "Laan 5 2-hoog", "S11:Laan; P11:5^2"},
      {"NLD", "Kerkstr. 41 A-bis", "S11:Kerkstraat; P11:41^a bis"},
      {"NLD", "Plein 40 45 7", "S11:Plein 40 45; P11:7"},
      {"DEU", "\"Hauptstr.5, OT Dorf, bei Meier\"", "L22:Dorf; S11:Hauptstraße; P11:5"},
      {"DEU", "\"Q 7, 24, 3. OG\"", "S11:Q 7; P11:24; P21:3. OG"},
      {"DEU", "\"2020, 9\"", "P11:2020; P21:9"},
      {"DEU", "\"Quadrat Q 7, 9\"", "S11:Quadrat Q 7; P11:9"},
      {"DEU", "\"Hauptstr. 5, 442 Hz\"", "S11:Hauptstraße; P11:5"},
      {"DEU", "Dorf 7 b privat", "S11:Dorf; P11:7b"},
      {"DEU", "Dorf 7 b. Meier", "S11:Dorf; P11:7"},
      {"DEU", "\"Dorf 7, Sohn wohnt Hauptstr. 5\"", "S11:Dorf; P11:7"},
      {"DEU", "Hauptstr. 5/7", "S11:Hauptstraße; P11:5-7"},
      {"DEU", "\"Hauptstr. 5, 3 Whg.\"", "S11:Hauptstraße; P11:5"},
      {"DEU", "Hauptstr. 39/40", "S11:Hauptstraße; P11:39-40"},
      {"DEU", "Hauptstr. 103 ½", "S11:Hauptstraße; P11:103½"},
      {"DEU", "Am Stellplatz 5", "S11:Am Stellplatz; P11:5"},
      {"NLD", "Achter de kerk 5", "S11:Achter de kerk; P11:5"},
      {"DEU", "OT Dorf Nr. 11", "L22:Dorf; P11:11"},
      {"DEU", "Hauptstr. 38/IV", "S11:Hauptstraße; P11:38; P21:IV"},
      {"DEU", "\"Steg 4, An der Alster 7\"", "S11:An der Alster; P11:7"},
      {"DEU", "\"Tor 3, Hauptstr. 5\"", "S11:Hauptstraße; P11:5"},
      {"DEU", "Loipl 5", "S11:Loipl; P11:5"},
      {"DEU", "Dompl. 5", "S11:Domplatz; P11:5"},
      {"DEU", "Hauptstr. 5/3", "S11:Hauptstraße; P11:5; P21:3"},
      {"DEU", "Platz der Republik 1 Haus 3", "S11:Platz der Republik; P11:1; P21:Haus 3"},
      {"NLD", "\"Kerkstr. 5, 3 hoog\"", "S11:Kerkstraat; P11:5^3"},
      {"NLD", "Kerkstr. 5 2x gebeld", "S11:Kerkstraat; P11:5"},
      {"DEU", "MÃ¼hlenstraÃŸe 5", "S11:Mühlenstraße; P11:5"},
      {"DEU", "Hs.-Nr. 5", "P11:5"},
      {"LPG", "\"Flat 1 of 3, 5 Mill Rd\"", "S11:Mill^Road; P11:5; P21:Flat^1"},
      {"NLD", "Kerkstr. 5 Hopdorp", "L22:Hopdorp; S11:Kerkstraat; P11:5"},
      {"LPG", "\"3 Mill House, 7 Watergate\"", "S11:Watergate; P11:7; P12:3 Mill House"},
      {"NLD", "Kerkstr. 5 - 14e verdieping", "S11:Kerkstraat; P11:5"},
      {"LPG", "\"14 The Parade, Mill Road\"", "S11:The^Parade; P11:14"},
      {"LPG", "\"Burgers, Unit 5, Mill Court, Mill Road\"",
       "S11:Mill^Road; P12:Mill Court; P21:Unit^5"},
      {"LPG", "14 Alexr. Street", "S11:Alexr.^Street; P11:14"},
      {"LPG", "14 Mill Road (No Junk Mail)", "S11:Mill^Road; P11:14"},
      {"DEU", "\"Siemens, Hauptstr. 5\"", "S11:Hauptstraße; P11:5"},
      {"LPG", "\"Heathfield, 14 Mill Road\"", "S11:Mill^Road; P11:14"},
      {"DEU", "\"Altdorf, Hauptstr. 5\"", "L22:Altdorf; S11:Hauptstraße; P11:5"},
      {"NZL", "\"9 School Rd, Hopton\"", "L31:Hopton; S21:School^Road; P11:9"},
      {"LPG", "\"9 Mill Rd, Hopton. Key safe 4471\"", "L31:Hopton; S11:Mill^Road; P11:9"},
      {"NLD", "Gracht 5 a/d werf", "S11:Gracht; P11:5"},
      {"NLD", "Plein 1813 nr 4", "S11:Plein 1813; P11:4"},
      {"NLD", "\"Suderwei 5, ma t/m za 9.00-17.00\"", "S11:Suderwei; P11:5"},
      {"NLD", "\"Kerkstr. 5, bel Jansen, 3x\"", "S11:Kerkstraat; P11:5"},
      {"NLD", "\"Kerkstr. 5, tuin 31, 32 en 40\"", "S11:Kerkstraat; P11:5"},
  };
  for (const auto& [data_set, row, address] : kCases) {
    // The helper returns lines that begin at the town, which has another field in Canada, so the
    // expected line has to begin in the same way.
    const std::string town = std::string(data_set) == "CAN" ? "L31:Wexcombe; " : "L21:Wexcombe; ";
    // The whole result is compared, so a note taken for a flat fails just as a lost house does.
    // All cases fail at this one line, hence the row in the message.
    EXPECT_EQ(Addresses(std::string("Address,Town\n") + row + ",Wexcombe\n", data_set),
              town + address + "\n")
        << row;
  }
}

TEST_F(List, FindsTheTownWhereverARowHasIt) {
  // The town is moved into the next column by a field too many, swapped with the postcode, said
  // twice, or missing. Number 44 has none, but the other rows with AB1 2CD agree on Wexcombe, so
  // it takes that. With AB1 9XX there are both Kirkmor and Ashby, so number 7 gets no town. Its
  // line is written for the sake of the postcode and checked in the file, as the helper passes
  // over it.
  EXPECT_EQ(Addresses("Address 1,Address 2,Town,Postcode\n"
                      "5 High St, Flat 3,,Wexcombe,AB1 2CD\n"
                      "7 High St,,AB1 2CD,Wexcombe\n"
                      "9 High St Wexcombe AB1 2CD,,\"Wexcombe, AB1 2CD\",AB1 2CD\n"
                      "\"11 High St, Nether End, Wexcombe, AB1 2CD, UK\",,Wexcombe,AB1 2CD\n"
                      "13 High St,13 High St,Wexcombe,AB1 2CD\n"
                      "15 High St,,\"Nether End, Wexcombe\",AB1 2CD\n"
                      "Flat 2,44 High St,,AB1 2CD\n"
                      "\"46 High St, AB1 2CD\",,Wexcombe,\n"
                      "1 Quay Rd,,Kirkmor,AB1 9XX\n"
                      "3 Quay Rd,,Kirkmor,AB1 9XX\n"
                      "5 Quay Rd,,Ashby,AB1 9XX\n"
                      "7 Quay Rd,,,AB1 9XX\n"),
            "L21:Wexcombe; S11:High^Street; C11:AB1 2CD; P11:5; P21:Flat^3\n"
            "L21:Wexcombe; S11:High^Street; C11:AB1 2CD; P11:7\n"
            "L21:Wexcombe; S11:High^Street; C11:AB1 2CD; P11:9\n"
            "L21:Wexcombe; L31:Nether End; S11:High^Street; C11:AB1 2CD; P11:11\n"
            "L21:Wexcombe; S11:High^Street; C11:AB1 2CD; P11:13\n"
            "L21:Wexcombe; L31:Nether End; S11:High^Street; C11:AB1 2CD; P11:15\n"
            "L21:Wexcombe; S11:High^Street; C11:AB1 2CD; P11:44; P21:Flat^2\n"
            "L21:Wexcombe; S11:High^Street; C11:AB1 2CD; P11:46\n"
            "L21:Kirkmor; S11:Quay^Road; C11:AB1 9XX; P11:1\n"
            "L21:Kirkmor; S11:Quay^Road; C11:AB1 9XX; P11:3\n"
            "L21:Ashby; S11:Quay^Road; C11:AB1 9XX; P11:5\n");
  // The postcode tells enough.
  EXPECT_THAT(folder_.Read("own.set"),
              HasSubstr("X11:United Kingdom; S11:Quay^Road; C11:AB1 9XX; P11:7\n"));
  // The last name in the field is a county, here with a shortened first word, so the town is the
  // name before it.
  EXPECT_EQ(Addresses("Address\n\"5 High St, Wexcombe, E. Sussex\"\n"),
            "L21:Wexcombe; S11:High^Street; P11:5\n");
  // 3338 has four digits as an Australian postcode does, but it stands before the street and is
  // the house. 7999 behind the state is the postcode. The floor has a field of its own, P31.
  EXPECT_EQ(Addresses("Address\n\"Top Floor, 3338 Quay Rd, Sampleton, TAS, 7999\"\n", "AUS"),
            "L21:Sampleton; S11:Quay^Road; C11:7999; P11:3338; P31:Top Floor\n");
  // The point behind E neither ends the address nor keeps the letter from being a direction.
  EXPECT_EQ(Addresses("Address\n\"5 Main St. E., Sampleville, ON\"\n", "CAN"),
            "L31:Sampleville; S11:^Main^St^E; P11:5\n");
  // No column is for the town. The postcode parts the field: Wexdorp stands behind 1234 AB and the
  // street with its number before it. The addition from the other column is then joined to that
  // number.
  EXPECT_EQ(Addresses("Adres,Toev.\n\"Laan 5, 1234 AB Wexdorp\",bis\n", "NLD"),
            "L21:Wexdorp; S11:Laan; C11:1234 AB; P11:5^bis\n");
  // The town's column is empty, so the last name under Suburb is the town and the one before it
  // the suburb.
  EXPECT_EQ(
      Addresses("Address,Suburb,Town,Postcode\n5 High St,\"Northside, Sampleton\",,\n", "NZL"),
      "L21:Sampleton; L31:Northside; S21:High^Street; P11:5\n");
  // The column for the town holds a county. The town is then the last name of the address,
  // Knockbrack the place before it, and Hillview the house.
  EXPECT_EQ(Addresses("Address,Town\n\"Hillview, Knockbrack, Kinsale\",Co. Cork\n", "IRL"),
            "L21:Kinsale; L31:Knockbrack; P12:Hillview\n");
  // One North stands behind the street and one before the town. Each has to stay with its own: the
  // street keeps its direction, and the town is not cut to Bay.
  EXPECT_EQ(Addresses("Address,City,Province\n12 Main St North,North Bay,ON\n", "CAN"),
            "L31:North Bay; S11:^Main^St^N; P11:12\n");
  // Postfach in the column for streets makes the number beside it that of a box, and the blank in
  // 12 34 goes. "5 WE 12" is house 5 with a flat behind it. The word bei with a name tells who
  // lives there, so number 7 has no addition.
  EXPECT_EQ(Addresses("Stra\u00DFe;Nr;Ort\n"
                      "Postfach;12 34;Neudorf\n"
                      "Lindenweg;5 WE 12;Neudorf\n"
                      "Lindenweg 7, bei Meier;;Neudorf\n",
                      "DEU"),
            "L21:Neudorf; B11:1234\n"
            "L21:Neudorf; S11:Lindenweg; P11:5; P21:WE 12\n"
            "L21:Neudorf; S11:Lindenweg; P11:7\n");
  // Postcode and town share one column while the town's own is empty. The digits show where to
  // part them.
  EXPECT_EQ(Addresses("Adresse;PLZ;Ort\nLindenweg 5;01067 Neudorf;\n", "DEU"),
            "L21:Neudorf; S11:Lindenweg; C11:01067; P11:5\n");
  // The list has no column for numbers, so the one for additions supplies the house, and "3 a" is
  // joined to 3a.
  EXPECT_EQ(Addresses("Stra\u00DFe;Zusatz;Ort\nAm Markt;3 a;Neudorf\n", "DEU"),
            "L21:Neudorf; S11:Am Markt; P11:3a\n");
  // Here the number has its own column, so the letter in the next one stays an addition. Joined to
  // the number it would be 5d, which is another house.
  EXPECT_EQ(Addresses("Stra\u00DFe;Nr;Zusatz;Ort\nLindenweg;5;D;Neudorf\n", "DEU"),
            "L21:Neudorf; S11:Lindenweg; P11:5; P21:D\n");
  // OT marks a part of a town, with or without a comma in front of it. Both rows have to give L22,
  // or one street would stand under two towns.
  EXPECT_EQ(Addresses("Adresse;Ort\nLindenweg 5;Neustadt, OT Dorf\nLindenweg 7;Neustadt OT Dorf\n",
                      "DEU"),
            "L21:Neustadt; L22:Dorf; S11:Lindenweg; P11:5\n"
            "L21:Neustadt; L22:Dorf; S11:Lindenweg; P11:7\n");
  // Behind a town stands the greater one, or a note, which is no county of all its rows.
  EXPECT_EQ(Addresses("Address,Town\n5 High St,\"Ashby, Wexcombe\"\n7 High St,Ashby\n"
                      "9 High St,\"Ashby, dog loose\"\n11 High St,Ashby or Hopton?\n"),
            "L21:Wexcombe; L31:Ashby; S11:High^Street; P11:5\n"
            "L21:Ashby; S11:High^Street; P11:7\n"
            "L21:Ashby; S11:High^Street; P11:9\n");
  // The last line may be its street: "Mill gap rd".
  EXPECT_EQ(Addresses("Address 1,Address 2,Address 3\nThe Barn,Mill Road,\n"
                      "5 Mill gap rd,Wexcombe,\n"),
            "L21:Wexcombe; S11:Mill gap^Road; P11:5\n");
  // A flat, a number and a street, but neither a town nor a postcode. That two rows agree on the
  // street does not help.
  EXPECT_EQ(Addresses("Flat,No.,Address\n3,14,Mill Place\n4,14,Mill Place\n"), "");
  // An amount has a comma, too.
  EXPECT_EQ(Addresses("Address 1,Address 2,Town\nMill Farm,\"price \xC2\xA3"
                      "3,950+VAT\",Wexcombe\n"),
            "L21:Wexcombe; P12:Mill Farm\n");
  // An old spreadsheet ends its lines so.
  EXPECT_EQ(Addresses("Number,Street,Town\n5,High Street,\n"), "");
  // The row ends with a comma, so its field for the town is there but empty. The one remark has to
  // give that as the reason.
  EXPECT_THAT(report_.remarks, ElementsAre(HasSubstr("left out, as it has no town")));
  // The lines end with a carriage return alone. If it were not taken for the end of a line, the
  // whole list would be one row of names.
  EXPECT_EQ(Addresses("Address,Town\r5 High St,Wexcombe\r"),
            "L21:Wexcombe; S11:High^Street; P11:5\n");
  // The first line says that it tells what parts the fields, but then gives no sign. It has to be
  // skipped, and the semicolon found from the lines below.
  EXPECT_EQ(Addresses("sep=\nAddress;Town\n5 High St;Wexcombe\n"),
            "L21:Wexcombe; S11:High^Street; P11:5\n");
  // The names of the columns are spread over two lines: House, Street and Town stand below the
  // wider Address. The columns come from the second line, and neither of the two may become a row.
  EXPECT_EQ(Addresses("Member,Address,,\n,House,Street,Town\nAnn,5,High St,Wexcombe\n"),
            "L21:Wexcombe; S11:High^Street; P11:5\n");
  // A title stands above the names of the columns. Inside the address two blanks do the work of a
  // comma, which parts the street, the flat, the town and the postcode.
  EXPECT_EQ(Addresses("Members 2024,,\nName,Address,\nAnn,5 High St  Flat 2  Wexcombe  AB1 2CD,\n"),
            "L21:Wexcombe; S11:High^Street; C11:AB1 2CD; P11:5; P21:Flat^2\n");
  // Others say what parts the fields, and guard a postcode against the loss of its zeros.
  EXPECT_EQ(Addresses("sep=|\r\nAdresse| \"Ort\"|PLZ\r\nLindenweg 5| \"Bad Dorf\"|=\"01067\"\r\n"
                      "Lindenweg 7|Bad\vDorf|'01067\r\n",
                      "DEU"),
            "L21:Bad Dorf; S11:Lindenweg; C11:01067; P11:5\n"
            "L21:Bad Dorf; S11:Lindenweg; C11:01067; P11:7\n");
  // UTF-16 with its mark in front, and tabs instead of commas between the fields.
  const std::u16string_view unicode =
      u"\uFEFFStra\u00DFe\tOrt\r\n\"Lindenweg 5\"\tSch\u00F6ndorf\r\n";
  // The text goes in as bytes, two for each unit, in the byte order of this machine; the mark in
  // front tells the reader which one that is. The length is given because a letter of plain ASCII
  // has a zero byte here, at which a C string would end.
  EXPECT_EQ(Addresses({reinterpret_cast<const char*>(unicode.data()), 2 * unicode.size()}, "DEU"),
            "L21:Sch\u00F6ndorf; S11:Lindenweg; P11:5\n");
  using std::string_view_literals::operator""sv;
  // Each of these has to be refused rather than guessed at. The second has a zero byte behind each
  // letter but no mark in front, and the third a byte that is no UTF-8; a lone \xE9 was accepted
  // as é in an earlier test. The suffix sv keeps the zeros, at which a plain literal would be cut
  // short.
  for (const std::string_view other : {"PK\x03\x04"sv, "O\0r\0t\0"sv, "Ort\nSch\x94ndorf\n"sv}) {
    Addresses(other);
    EXPECT_THAT(report_.error, HasSubstr("save the list as CSV UTF-8"));
  }
  // An empty text is an error of its own. A list whose rows are left out is none: it replaces the
  // set by one without these addresses.
  Addresses("");
  EXPECT_THAT(report_.error, HasSubstr("the list is empty"));
}

// A namesake elsewhere keeps its place, and the remarks on counties hide no others.
TEST_F(List, SharesACountyWithinATown) {
  // Five rows of one road in towns called Ashby. The last has the county and CD23 1BA; the rows
  // with CD23 1DH and CD24 1DH share the letters CD with it and take the county over. The row with
  // AB15 lies elsewhere, and the one without a postcode may lie in either place, so both stay
  // without a county.
  Addresses(
      "Address,Town,Postcode\n"
      "1 Quay Road,Ashby,AB15 1DH\n"
      "3 Quay Road,Ashby,CD23 1DH\n"
      "5 Quay Road,Ashby,CD24 1DH\n"
      "7 Quay Road,Ashby,\n"
      "\"9, 13 Quay Road\",\"Ashby, Southshire\",CD23 1BA\n");
  // "Kingdom; L21" is the end of the country followed by the town, which shows that no county
  // stands between them.
  EXPECT_THAT(folder_.Read("own.set"),
              testing::AllOf(HasSubstr("Kingdom; L21:Ashby; S11:Quay^Road; C11:AB15 1DH; P11:1\n"),
                             HasSubstr("L11:Southshire; L21:Ashby; S11:Quay^Road; C11:CD23 1DH"),
                             HasSubstr("L11:Southshire; L21:Ashby; S11:Quay^Road; C11:CD24 1DH"),
                             HasSubstr("Kingdom; L21:Ashby; S11:Quay^Road; P11:7\n")));
  // The two rows that got the same county share one remark, which names the second line at its
  // end. It comes behind the remark on the flat, though its line stands earlier in the list.
  EXPECT_THAT(report_.remarks,
              ElementsAre(HasSubstr("csv:6: changed 9, 13 to flat 9 of 13"),
                          HasSubstr("csv:3: changed Ashby to Ashby, Southshire, as in other rows; "
                                    "also in line 4")));
}

// One of many rows does not tell where their town lies.
TEST_F(List, TakesNoCountyFromOneOfManyRows) {
  std::string rows = "Address,Town\n\"1 Quay Road\",\"Ashby, Southshire\"\n";
  // Seven more rows of the same town, none with a county. In an earlier test one of two rows was
  // enough to lend Fife to the other. One of eight is not, and the county is dropped even from the
  // row that has it.
  for (int i = 2; i < 9; ++i) rows += std::to_string(i) + " Quay Road,Ashby\n";
  Addresses(rows);
  EXPECT_THAT(folder_.Read("own.set"), testing::Not(HasSubstr("Southshire")));
}

// A column for flats, too, holds what people know of a house.
TEST_F(List, TakesNotesOutOfEachColumn) {
  // Words that belong to no address stand in nearly all columns. "2 tenants" and a year behind
  // "left" are no flats, but "2 (vacant)" is flat 2 and "11 or so" is house 11. "2-Mar" is a
  // number that a spreadsheet took for a day; it is not turned back, and the row lives on by its
  // house name. A village in brackets is kept, a place that is merely near is not.
  EXPECT_EQ(Addresses("Flat,House name,Number,Street,Village,Town\n"
                      "2 tenants,,5,High St,,Wexcombe\n"
                      "left 2018,,7,High St,,Wexcombe\n"
                      "1st Floor Flat,Sold!,9,High St,(Nether End),Wexcombe - moved\n"
                      ",,15,High St,(nr. Green Dragon),Wexcombe\n"
                      "The Laurels,,11 or so,High St,2 miles out,Wexcombe (new)\n"
                      "no,The Mill,2-Mar,High St,,Wexcombe UK\n"
                      "2 (vacant),,13,High St,,Wexcombe\n"),
            "L21:Wexcombe; S11:High^Street; P11:5\n"
            "L21:Wexcombe; S11:High^Street; P11:7\n"
            "L21:Wexcombe; L31:Nether End; S11:High^Street; P11:9; P22:1st Floor Flat\n"
            "L21:Wexcombe; S11:High^Street; P11:15\n"
            "L21:Wexcombe; S11:High^Street; P11:11; P12:The Laurels\n"
            "L21:Wexcombe; S11:High^Street; P12:The Mill\n"
            "L21:Wexcombe; S11:High^Street; P11:13; P21:Flat^2\n");
  // Two towns with "or" between them are no answer, and neither may be picked.
  EXPECT_EQ(Addresses("Address,Town\n14 High St,Ashby or Hopton\n"), "");
  // The first row has a flat, but no house and no street, so it is left out. The second is
  // complete and must not go with it.
  EXPECT_EQ(Addresses("Flat,House,Street,Village,Town\n3,,,Hopton,Ashby\n4,12,High St,,Ashby\n"),
            "L21:Ashby; S11:High^Street; P11:12; P21:Flat^4\n");
  // The note ends the first line, and the village follows in the next column. Dropping the note
  // must not drop what stands behind it.
  EXPECT_EQ(Addresses("Address 1,Address 2,Town\n\"14 High St, gone away\",Nether End,Wexcombe\n"),
            "L21:Wexcombe; L31:Nether End; S11:High^Street; P11:14\n");
  // The year behind the number is a part of the note and no addition to the house.
  EXPECT_EQ(Addresses("Straße,Hausnummer,Ort\nLindenweg,7 verzogen 2020,Neudorf\n", "DEU"),
            "L21:Neudorf; S11:Lindenweg; P11:7\n");
  // The note comes first and has a number of its own. The house is the number behind the street.
  EXPECT_EQ(Addresses("Straße,Ort\n\"verzogen 2020, Lindenweg 7\",Neudorf\n", "DEU"),
            "L21:Neudorf; S11:Lindenweg; P11:7\n");
  // The notes follow the postcode, after a comma, a dash or a blank alone. Read as parts of the
  // address, "red gate" or "XMAS CARD" could pass for a village or a town.
  EXPECT_EQ(Addresses("Full address\n"
                      "\"5 High St, Wexcombe, AB1 2CD, ask for Ann\"\n"
                      "\"7 High St, Wexcombe AB1 2CD - key under mat\"\n"
                      "\"9 HIGH ST, WEXCOMBE, AB1 2CD, XMAS CARD\"\n"
                      "11 High St Wexcombe AB1 2CD red gate\n"),
            "L21:Wexcombe; S11:High^Street; C11:AB1 2CD; P11:5\n"
            "L21:Wexcombe; S11:High^Street; C11:AB1 2CD; P11:7\n"
            "L21:Wexcombe; S11:High^Street; C11:AB1 2CD; P11:9\n"
            "L21:Wexcombe; S11:High^Street; C11:AB1 2CD; P11:11\n");
}

// Programs write the names of the columns on each page.
TEST_F(List, TakesNoNamesOfColumnsForAnAddress) {
  // The names of the columns come back in the middle of the list. They fill both fields, so only
  // the words themselves show that this is no row.
  EXPECT_EQ(Addresses("Address,Town\n5 High St,Wexcombe\nAddress,Town\n7 High St,Wexcombe\n"),
            "L21:Wexcombe; S11:High^Street; P11:5\nL21:Wexcombe; S11:High^Street; P11:7\n");
}

TEST_F(List, LeavesOutAddressesOfOtherCountries) {
  // The country stands in its own column, at the end of an address in one field, or behind the
  // town. England and UK belong to this set and are taken off. The two rows in France are left
  // out, and the remark has to give the country as the reason, not the odd postcode.
  EXPECT_EQ(Addresses("Address,Town,Postcode,Country\n"
                      "5 High St,Wexcombe,AB1 2CD,England\n"
                      "7 rue Haute,Exempleville,99999,France\n"
                      "\"7 rue Haute, 99999 Exempleville, France\",,,\n"
                      "9 High St,\"Wexcombe, UK\",AB1 2CD,\n"),
            "L21:Wexcombe; S11:High^Street; C11:AB1 2CD; P11:5\n"
            "L21:Wexcombe; S11:High^Street; C11:AB1 2CD; P11:9\n");
  EXPECT_THAT(report_.remarks,
              testing::Contains(HasSubstr("csv:4: left out, as it lies in France")));
  // One or two letters stand for the country: D is the set's own and CH is not. Both rows have a
  // town called Neudorf, which must not bring the second one back.
  EXPECT_EQ(
      Addresses("Stra\u00DFe;PLZ;Ort;Land\nLindenweg 5;01067;Neudorf;D\nSeeweg 5;8000;Neudorf;CH\n",
                "DEU"),
      "L21:Neudorf; S11:Lindenweg; C11:01067; P11:5\n");
  // The country stands in brackets behind the town. Both postcodes have five digits, as German
  // ones do, so the brackets are what tells.
  EXPECT_EQ(Addresses("Stra\u00DFe;PLZ;Ort\n"
                      "rue Haute 8;67510;Exempleville (F)\n"
                      "Lindenweg 8;35201;Neudorf (Tschechien)\n",
                      "DEU"),
            "");
}

TEST_F(List, WritesStreetsAsTheirOwnTownDoes) {
  // Wexcombe has Southend twice and Ashby has South End once. The more frequent spelling counts
  // within its own town, so Ashby keeps its two words.
  EXPECT_THAT(Addresses("Address,Town\n1 South End Road,Ashby\n1 Southend Road,Wexcombe\n"
                        "3 Southend Road,Wexcombe\n"),
              HasSubstr("L21:Ashby; S11:South End^Road; P11:1\n"));
}

// In rows all in capitals a note looks like a village, unless another row has it too.
TEST_F(List, KnowsVillagesByTheOtherRows) {
  // Side stands behind the type of the street in both rows, and nothing else in the list is called
  // so. The whole text then stays the name of the street.
  EXPECT_EQ(Addresses("Address,Town\n1 New Road Side,Wexcombe\n3 New Road Side,Wexcombe\n"),
            "L21:Wexcombe; S11:New Road Side; P11:1\nL21:Wexcombe; S11:New Road Side; P11:3\n");
  // Ashby is the town of other rows, so behind New Road it is a village, unlike Side in the check
  // before. A second street behind the first, as at 9 Castlegate, is dropped and the first one
  // counts.
  EXPECT_EQ(Addresses("Address,Town\n1 New Road Ashby,Wexcombe\n3 New Road Ashby,Wexcombe\n"
                      "5 Castlegate,Ashby\n7 Castlegate,Ashby\n"
                      "\"9 Castlegate, High Street\",Ashby\n\"11 Mill Gardens, Ashby\",Wexcombe\n"),
            "L21:Wexcombe; L31:Ashby; S11:New^Road; P11:1\n"
            "L21:Wexcombe; L31:Ashby; S11:New^Road; P11:3\n"
            "L21:Ashby; S11:Castlegate; P11:5\n"
            "L21:Ashby; S11:Castlegate; P11:7\n"
            "L21:Ashby; S11:Castlegate; P11:9\n"
            "L21:Wexcombe; L31:Ashby; S11:Mill^Gardens; P11:11\n");
  // But many villages, of which each has one row, are more than notes in a list without any.
  std::string capitals = "ADDRESS,TOWN\n\"1 MILL ROAD, NETHER END\",WEXCOMBE\n";
  // Twenty more rows of the same road, numbers 2 to 21, none with a village. Against them NETHER
  // END stands in one row alone and still has to be kept.
  for (int house = 2; house < 22; ++house) {
    capitals.append(std::to_string(house)).append(" MILL ROAD,WEXCOMBE\n");
  }
  EXPECT_THAT(Addresses(capitals), HasSubstr("L31:Nether End; S11:Mill^Road; P11:1\n"));
  // Hall and Lodge both sound like houses. Biddick Hall stands beside two different numbers and is
  // therefore a village; Mill Lodge has one row and stays the name of house 18.
  EXPECT_EQ(Addresses("Address 1,Address 2,Town\n"
                      "14 Mill Road,Biddick Hall,Wexcombe\n"
                      "17 Mill Road,Biddick Hall,Wexcombe\n"
                      "18 Mill Road,Mill Lodge,Wexcombe\n"),
            "L21:Wexcombe; L31:Biddick Hall; S11:Mill^Road; P11:14\n"
            "L21:Wexcombe; L31:Biddick Hall; S11:Mill^Road; P11:17\n"
            "L21:Wexcombe; S11:Mill^Road; P11:18; P12:Mill Lodge\n");
  // A house may be called like a village elsewhere, and a village be written in two ways.
  EXPECT_EQ(Addresses("Address 1,Address 2,Town,Postcode\n"
                      "Nether End,Over End,Wexcombe,AB1 2CD\n"
                      "Rose House,Nether End,Ashby,CD4 1DH\n"
                      "Over End,by Ashby,Ashby,CD4 1DH\n"
                      "Mill Lea,Richard's Castle,Ashby,CD4 1DH\n"
                      "5 Mill Road,Richards Castle,Ashby,CD4 1DH\n"
                      "7 Mill Road,Richard's Castle,Ashby,CD4 1DH\n"
                      "9 Mill Road,call first,Ashby,CD4 1DH\n"),
            "L21:Wexcombe; L31:Over End; C11:AB1 2CD; P12:Nether End\n"
            "L21:Ashby; L31:Nether End; C11:CD4 1DH; P12:Rose House\n"
            "L21:Ashby; C11:CD4 1DH; P12:Over End\n"
            "L21:Ashby; L31:Richard's Castle; C11:CD4 1DH; P12:Mill Lea\n"
            "L21:Ashby; L31:Richard's Castle; S11:Mill^Road; C11:CD4 1DH; P11:5\n"
            "L21:Ashby; L31:Richard's Castle; S11:Mill^Road; C11:CD4 1DH; P11:7\n"
            "L21:Ashby; S11:Mill^Road; C11:CD4 1DH; P11:9\n");
  // The column for villages teaches names that the rows in capitals are then read with. NETHER END
  // is known from it, OVER END stands in two rows and counts as well, and HALF PRICE stands in one
  // and goes as a note. Nether Ennd has the other spelling against it in several rows and is
  // corrected.
  EXPECT_EQ(Addresses("Street,Village,Town\n"
                      "1 Mill Rd,Nether End,Wexcombe\n"
                      "3 Mill Rd,Nether End,Wexcombe\n"
                      "5 Mill Rd,Nether Ennd,Wexcombe\n"
                      "7 MILL RD NETHER END,,WEXCOMBE\n"
                      "9 MILL RD OVER END,,WEXCOMBE\n"
                      "11 MILL RD OVER END,,WEXCOMBE\n"
                      "13 MILL RD HALF PRICE,,WEXCOMBE\n"),
            "L21:Wexcombe; L31:Nether End; S11:Mill^Road; P11:1\n"
            "L21:Wexcombe; L31:Nether End; S11:Mill^Road; P11:3\n"
            "L21:Wexcombe; L31:Nether End; S11:Mill^Road; P11:5\n"
            "L21:Wexcombe; L31:Nether End; S11:Mill^Road; P11:7\n"
            "L21:Wexcombe; L31:Over End; S11:Mill^Road; P11:9\n"
            "L21:Wexcombe; L31:Over End; S11:Mill^Road; P11:11\n"
            "L21:Wexcombe; S11:Mill^Road; P11:13\n");
}

// The rarer of two towns is a slip, if no postcode speaks for both.
// A text that may be a name or a note is what the other rows say.
TEST_F(List, TakesNoNoteForAName) {
  // Kingsway has no word such as Road to mark its end, so the words behind it are the question:
  // GOLD goes, while Lower and South stay in the name. Behind Mill Road the notes are cut off more
  // easily. Two rows are missing from the result: number 12, where Central leaves a doubt, and
  // number 19. "Fire #2/18" is flat 2 at 18.
  EXPECT_EQ(Addresses("Address,Town,Postcode\n"
                      "3 Kingsway,Wexcombe,AB1 2CD\n"
                      "5 KINGSWAY GOLD,WEXCOMBE,AB1 2CD\n"
                      "4 kingsway lower,wexcombe,AB1 2CD\n"
                      "6 kingsway south,wexcombe,AB1 2CD\n"
                      "\"7 Mill Road, gold\",Wexcombe,AB1 3CD\n"
                      "\"9 Mill Road, Head Office\",Wexcombe,AB1 3CD\n"
                      "11 Mill Road Sea View,Wexcombe,AB1 3CD\n"
                      "12 Mill Road Central,Wexcombe,AB1 3CD\n"
                      "13 Mill Road closed,Wexcombe,AB1 3CD\n"
                      "15 Mill Road U14,Wexcombe,AB1 3CD\n"
                      "\"17 Mill Road, Pitch 12/13\",Wexcombe,AB1 3CD\n"
                      "Fire #2/18 Mill Road,Wexcombe,AB1 3CD\n"
                      "19 NEWTON GATE STAMP BOOK,WEXCOMBE,AB1 3CD\n"),
            "L21:Wexcombe; S11:Kingsway; C11:AB1 2CD; P11:3\n"
            "L21:Wexcombe; S11:Kingsway; C11:AB1 2CD; P11:5\n"
            "L21:Wexcombe; S11:Kingsway Lower; C11:AB1 2CD; P11:4\n"
            "L21:Wexcombe; S11:Kingsway South; C11:AB1 2CD; P11:6\n"
            "L21:Wexcombe; S11:Mill^Road; C11:AB1 3CD; P11:7\n"
            "L21:Wexcombe; S11:Mill^Road; C11:AB1 3CD; P11:9\n"
            "L21:Wexcombe; S11:Mill^Road; C11:AB1 3CD; P11:11\n"
            "L21:Wexcombe; S11:Mill^Road; C11:AB1 3CD; P11:13\n"
            "L21:Wexcombe; S11:Mill^Road; C11:AB1 3CD; P11:15\n"
            "L21:Wexcombe; S11:Mill^Road; C11:AB1 3CD; P11:17\n"
            "L21:Wexcombe; S11:Mill^Road; C11:AB1 3CD; P11:18; P21:Flat^2\n");
  EXPECT_THAT(report_.remarks,
              testing::Contains(HasSubstr("14: left out, as nothing tells where")));
  // Street, village and town share one field. VOID ends two rows, where the town stands in others,
  // yet Wexcombe has to remain the town in both. Number 11 has no commas at all and must still be
  // cut at the same names as the rest.
  EXPECT_EQ(Addresses("Address,Postcode\n"
                      "\"3 Mill Road, Ashby, Wexcombe\",AB1 2CD\n"
                      "\"5 Mill Road, Ashby, Wexcombe\",AB1 2CD\n"
                      "\"7 Mill Road, Ashby, Wexcombe; side door\",AB1 2CD\n"
                      "\"9 Mill Road, Ashby, Wexcombe NEW TENANT\",AB1 2CD\n"
                      "11 Mill Road Ashby Wexcombe,AB1 2CD\n"
                      "\"13 MILL ROAD, ASHBY, WEXCOMBE TOP BELL\",AB1 2CD\n"
                      "\"15 Mill Road, Ashby, Wexcombe, VOID\",AB1 2CD\n"
                      "\"17 Mill Road, Ashby, Wexcombe, VOID\",AB1 2CD\n"),
            "L21:Wexcombe; L31:Ashby; S11:Mill^Road; C11:AB1 2CD; P11:3\n"
            "L21:Wexcombe; L31:Ashby; S11:Mill^Road; C11:AB1 2CD; P11:5\n"
            "L21:Wexcombe; L31:Ashby; S11:Mill^Road; C11:AB1 2CD; P11:7\n"
            "L21:Wexcombe; L31:Ashby; S11:Mill^Road; C11:AB1 2CD; P11:9\n"
            "L21:Wexcombe; L31:Ashby; S11:Mill^Road; C11:AB1 2CD; P11:11\n"
            "L21:Wexcombe; L31:Ashby; S11:Mill^Road; C11:AB1 2CD; P11:13\n"
            "L21:Wexcombe; L31:Ashby; S11:Mill^Road; C11:AB1 2CD; P11:15\n"
            "L21:Wexcombe; L31:Ashby; S11:Mill^Road; C11:AB1 2CD; P11:17\n");
}

// People without a column for the country write it where the county stands.
// A column that has nothing else, or the number behind it, tells where a street ends.
TEST_F(List, CutsNoStreetThatStandsApart) {
  // The street has a column to itself, so Castlegate Side and North Bar Within are kept as they
  // stand, though plain Castlegate is in the list too. The word closed is known as a note and is
  // cut off even here.
  EXPECT_EQ(Addresses("Number,Street,Village,Town\n"
                      "3,Castlegate,,Wexcombe\n"
                      "5,Castlegate Side,c/o Mr Jones,Wexcombe\n"
                      "7,North Bar Within,,Wexcombe\n"
                      "9,Mill Road closed,,Wexcombe\n"),
            "L21:Wexcombe; S11:Castlegate; P11:3\n"
            "L21:Wexcombe; S11:Castlegate Side; P11:5\n"
            "L21:Wexcombe; S11:North Bar Within; P11:7\n"
            "L21:Wexcombe; S11:Mill^Road; P11:9\n");
  // The number stands behind the street, so the name runs up to it: Laan van Beek en Royen is not
  // cut to the Laan of the first row, nor Nieuw Kerkweg to Kerkweg. A comma makes the difference
  // in "School, Markt 5", where the building goes and Markt is the street.
  EXPECT_EQ(Addresses("Adres,Postcode,Plaats\n"
                      "Laan 3,1234 AB,Wexdorp\n"
                      "Laan van Beek en Royen 5,1234 AB,Wexdorp\n"
                      "Kerkweg 3,1234 AB,Wexdorp\n"
                      "Nieuw Kerkweg 7,1234 AB,Wexdorp\n"
                      "\"School, Markt 5\",1234 AB,Wexdorp\n"
                      "Markt 7,1234 AB,Wexdorp\n",
                      "NLD"),
            "L21:Wexdorp; S11:Laan; C11:1234 AB; P11:3\n"
            "L21:Wexdorp; S11:Laan van Beek en Royen; C11:1234 AB; P11:5\n"
            "L21:Wexdorp; S11:Kerkweg; C11:1234 AB; P11:3\n"
            "L21:Wexdorp; S11:Nieuw Kerkweg; C11:1234 AB; P11:7\n"
            "L21:Wexdorp; S11:Markt; C11:1234 AB; P11:5\n"
            "L21:Wexdorp; S11:Markt; C11:1234 AB; P11:7\n");
  // Two rows agree, as they did for New Road Side, but here no word shows that a street is meant
  // or where it ends. Both are left out.
  EXPECT_EQ(Addresses("Address,Town\n27 Sand Beds,Wexcombe\n29 Sand Beds,Wexcombe\n"), "");
}

TEST_F(List, LeavesOutWhatLiesAbroadThoughNoColumnSaysSo) {
  // The last row is the one that stays. The others show another country in several ways: its name
  // under the county, behind the town or behind the postcode, a Canadian province, a numbered
  // district of Dublin, or digits where a British postcode has letters too.
  EXPECT_EQ(Addresses("Address,Town,County,Postcode\n"
                      "5 Queen Street,Dunedin,New Zealand,\n"
                      "7 Yonge Street,Toronto,Ontario,M4T 1W1\n"
                      "\"12 rue Haute, 99999 Exempleville\",France,,\n"
                      "14 Dame Street,Dublin 2,,\n"
                      "3 Mill Road,\"Exampur, India\",,\n"
                      "5 Mill Road,Exampleton 9999,,\n"
                      "5 Rue Haute,Exempleville,,99999 France\n"
                      "9 Quay Road,Kirkmor,Fife,AB1 2CD\n"),
            "L21:Kirkmor; S11:Quay^Road; C11:AB1 2CD; P11:9\n");
  // Fife stands in the column where other rows have a country. It is a county of the set's own and
  // must be kept.
  EXPECT_THAT(folder_.Read("own.set"), HasSubstr("L11:Fife; L21:Kirkmor"));
  // Kerry lies in the Republic of Ireland and so outside the British set, though the row names no
  // country.
  EXPECT_EQ(Addresses("Address,Town\n5 Mill Road,\"Sampleton, Co Kerry\"\n"), "");
  // Two counties written alike. Down lies in Northern Ireland and belongs to the British set, so
  // one row goes and the other stays.
  EXPECT_EQ(Addresses("Address\n\"5 Mill Road, Sampleton, Co Kerry\"\n"
                      "\"7 Mill Road, Sampleton, Co Down\"\n"),
            "L21:Sampleton; S11:Mill^Road; P11:7\n");
  EXPECT_EQ(Addresses("Address,Town,Postcode\n5 Mill Road,\"Sampleton, Maryland\",99999 USA\n"),
            "");
  // Australia and New Zealand both have postcodes of four digits, so the digits alone decide
  // nothing. The state does, in whichever column it stands and with or without a postcode. Sydney
  // goes by its name alone, and so does a row with a Canadian province.
  EXPECT_EQ(Addresses("Address,Town,Postcode\n"
                      "5 Mill Road,Sampleton VIC,3999\n"
                      "5 Mill Road,Sampleton NSW 2999,\n"
                      "5 Mill Road Sampleton QLD,,4999\n"
                      "5 Mill Road,Sampleton,TAS 7999\n"
                      "5 Mill Road,Sydney,\n"
                      "5 Mill Road,Sampleton Ontario,\n",
                      "NZL"),
            "");
  // Tasmania stands at the end of an address, where a region or a country would, and takes its row
  // out. Washington is the whole field for the town and stays, as there is a town of that name in
  // England.
  EXPECT_EQ(Addresses("Address,Town\n\"5 Mill Road, Sampleton, Tasmania\",\n"
                      "7 Mill Road,Washington\n"),
            "L21:Washington; S11:Mill^Road; P11:7\n");
  // Seen from the Irish set it is the other way round: County Down is abroad.
  EXPECT_EQ(Addresses("Address,Town,County\n5 Mill Road,Sampleton,Co. Down\n", "IRL"), "");
  EXPECT_EQ(Addresses("Address\n\"Sampleton, MA\"\n", "IRL"), "");
  // FL before five digits is an American state, and so is Mass. FL with a 3 behind the street is a
  // floor and goes into P22. The town Wexcombe in its own column helps to tell them apart.
  EXPECT_EQ(Addresses("Address,Town\n\"5 Main St, Sampleton FL 99999\",\n"
                      "7 Main St,\"Sampleton, Mass 09999\"\n9 Main St FL 3,Wexcombe\n",
                      "CAN"),
            "L31:Wexcombe; S11:^Main^St; P11:9; P22:FL 3\n");
  // SE1 9ZZ has the form of a British postcode, so that row is left out. The number behind Cork
  // has no such form; it is dropped and the town stays.
  EXPECT_EQ(
      Addresses("Address,Town,Eir\n14 Main St,London SE1 9ZZ,\n16 Main St,Cork 1990,\n", "IRL"),
      "L21:Cork; S11:Main Street; P11:16\n");
  // An American postcode with its four further digits, and an Australian one with its state.
  // Neither can be a Canadian one, which has letters and digits in turn.
  EXPECT_EQ(Addresses("Address,Town,Postcode\n5 Main St,Sampleton,MA 09999-1234\n"
                      "7 Main St,Sampleton,Vic 3999\n",
                      "CAN"),
            "");
  // Denmark is a country and here also a place. With a province and a Canadian postcode it is kept
  // as the town, also as a part of Upper Denmark. With 8000 and no province the row is left out.
  // In the first row it stands beside a town of its own and is dropped without harm to the
  // address.
  EXPECT_EQ(Addresses("Address,Address 2,City,Province,Postcode\n"
                      "5 Main St,Denmark,Sampleville,NS,B0K 9Z9\n"
                      "7 Main St,,Denmark,NS,B0K 9Z9\n"
                      "8 Main St,,Upper Denmark,NS,B0K 9Z9\n"
                      "9 Main St,,Denmark,,8000\n",
                      "CAN"),
            "L31:Sampleville; S11:^Main^St; C11:B0K 9Z9; P11:5\n"
            "L31:Denmark; S11:^Main^St; C11:B0K 9Z9; P11:7\n"
            "L31:Upper Denmark; S11:^Main^St; C11:B0K 9Z9; P11:8\n");
  // 9999 has the digits of a Dutch postcode but not its letters. The twenty rows added below have
  // both, so this row stands out and is not written.
  std::string list = "Adres,Postcode,Plaats\nLaan 5,9999,Voorbeeld\n";
  for (int i = 1; i <= 20; ++i) list += "Laan " + std::to_string(i) + ",1234 AB,Wexdorp\n";
  EXPECT_THAT(Addresses(list, "NLD"), testing::Not(HasSubstr("Voorbeeld")));
}

// A name alone may be a house, a street or a village, and a word behind a street a part of it.
TEST_F(List, LeavesOutWhatMayMeanAnotherHouse) {
  // Four of the ten rows are left out. Over End alone may be a street or a village, Quarter and
  // Apostle may be the end of a street's name, and 29640 is no British postcode. For the inn the
  // village is enough, as the firm goes into O11. Quotes around a name, or The in front of it,
  // mark a house.
  EXPECT_EQ(Addresses("Customer,Address,Town,Postcode\n"
                      "Ann,\"Rose House, Nether End\",Wexcombe,AB1 2CD\n"
                      "Crown Inn,Nether End,Wexcombe,AB1 2CD\n"
                      "Tom,Over End,Wexcombe,AB1 2CD\n"
                      "Eve,\"\"\"Tigh na Mara\"\"\",Wexcombe,AB1 2CD\n"
                      "Sam,The Laurels,Wexcombe,AB1 2CD\n"
                      "Pat,3 Tunsgate,Wexcombe,AB1 2CD\n"
                      "Kim,5 Tunsgate,Wexcombe,AB1 2CD\n"
                      "Lee,7 Tunsgate Quarter,Wexcombe,AB1 2CD\n"
                      "Ray,9 Great St Thomas Apostle,Wexcombe,AB1 2CD\n"
                      "Joe,11 Calle Mayor,Fuengirola,29640\n"),
            "L21:Wexcombe; L31:Nether End; C11:AB1 2CD; P12:Rose House\n"
            "L21:Wexcombe; L31:Nether End; C11:AB1 2CD; O11:Crown Inn\n"
            "L21:Wexcombe; C11:AB1 2CD; P12:Tigh na Mara\n"
            "L21:Wexcombe; C11:AB1 2CD; P12:The Laurels\n"
            "L21:Wexcombe; S11:Tunsgate; C11:AB1 2CD; P11:3\n"
            "L21:Wexcombe; S11:Tunsgate; C11:AB1 2CD; P11:5\n");
  EXPECT_THAT(
      report_.remarks,
      testing::Contains(HasSubstr("4: left out, as Over End may be a street or a village")));
  // 10/23 is house 10 with flat 23 here: with a postcode in EH the house stands first, and the
  // larger number behind the slash is the flat. 14 & 16 become a range. Nothing tells what Pb
  // stands for, so that row gives no line.
  EXPECT_EQ(Addresses("Company,Address,Town,Postcode\n"
                      "Crown Inn,Nether End,Wexcombe,AB1 2CD\n"
                      "Salt Ltd,10/23 Quay Road,Wexcombe,EH1 2CD\n"
                      "Salt Ltd,14 & 16 Mill Road,Wexcombe,AB1 2CD\n"
                      "Hay Ltd,Pb 514,Wexcombe,AB1 2CD\n"),
            "L21:Wexcombe; L31:Nether End; C11:AB1 2CD; O11:Crown Inn\n"
            "L21:Wexcombe; S11:Quay^Road; C11:EH1 2CD; P11:10; P21:Flat^23; O11:Salt Ltd\n"
            "L21:Wexcombe; S11:Mill^Road; C11:AB1 2CD; P11:14-16; O11:Salt Ltd\n");
  // The number behind Cottages counts the cottages and not the houses of High Street, so it moves
  // in front of their name into P12.
  EXPECT_EQ(Addresses("Address 1,Address 2,Town\n"
                      "\"Mill Cottages, no 4\",High Street,Wexcombe\n"),
            "L21:Wexcombe; S11:High^Street; P12:4 Mill Cottages\n");
  // Either number may be meant, 14 in one column or 16 in the other, and a question mark stands
  // behind the second. The row gives nothing.
  EXPECT_EQ(Addresses("House,Street,Town\n14 Mill Cres,\"next door to Ann, no. 16?\",Wexcombe\n"),
            "");
  // 880 belongs to the route, and the words behind it are a note. The house comes from its own
  // column.
  EXPECT_EQ(Addresses("No,Road,Town\n9,Route 880 pump in cellar,Wexcombe\n", "CAN"),
            "L31:Wexcombe; S11:^Route 880; P11:9\n");
  // Hopton is known as a town from the first row. In the second it is therefore cut off behind
  // Mill Road, while a box fills the column for the town; in the third it is found in front of the
  // box.
  EXPECT_EQ(Addresses("Address,Town,Postcode\n9 Mill Road,Hopton,A1B 2C3\n"
                      "14 Mill Road Hopton,Box 12,A1B 2C3\n,Hopton PO Box 14,A1B 2C3\n",
                      "CAN"),
            "L31:Hopton; S11:^Mill^Rd; C11:A1B 2C3; P11:9\n"
            "L31:Hopton; S11:^Mill^Rd; C11:A1B 2C3; P11:14\n"
            "L31:Hopton; C11:A1B 2C3; B11:14\n");
  // "by Ashby" tells what is near and not where the farm lies, and three single letters are no
  // village. Both go without harm to the row.
  EXPECT_EQ(Addresses("Name,Address 1,Address 2,Town\nAnn,Mill Farm,by Ashby,Wexcombe\n"
                      "Tom,14 Mill Road,M W F,Wexcombe\n"),
            "L21:Wexcombe; P12:Mill Farm\nL21:Wexcombe; S11:Mill^Road; P11:14\n");
  // Nothing names a column for the town, so it is looked for in the last line that can be one. The
  // second row has a remark about a lorry there, and the third a village that is merely near. The
  // first row alone has all parts in their usual order.
  EXPECT_EQ(Addresses("Name,Address 1,Address 2,Address 3,Address 4\n"
                      "Ann,Mill Farm,Mill Road,Ashby,Wexcombe\n"
                      "Mill Inn,The Green,Ashby,bring small lorry,\n"
                      "Tom,Mill Cottages,No 2,by Ashby,Wexcombe\n"),
            "L21:Wexcombe; L31:Ashby; S11:Mill^Road; P12:Mill Farm\n");
  // Towns and streets in small letters get their capitals. The third firm has no town, and it is
  // not given one of the other two, though High Street is in the list with Wexcombe.
  EXPECT_EQ(Addresses("Company,Street,Town\nMill Inn,14 Mill Road,ashby\n"
                      "Crown Inn,16 high st,wexcombe\nBell Inn,18 High St,\n"),
            "L21:Ashby; S11:Mill^Road; P11:14; O11:Mill Inn\n"
            "L21:Wexcombe; S11:High^Street; P11:16; O11:Crown Inn\n");
  // The Welsh and the French article keep their small letter and belong to the street. Taken for
  // an addition, the y would make house 9Y.
  EXPECT_EQ(Addresses("Address,Town\n9 y Ddol,Wexcombe\n9 le Clos,Wexcombe\n"),
            "L21:Wexcombe; S11:y Ddol; P11:9\nL21:Wexcombe; S11:le Clos; P11:9\n");
  // Under Flat a bare Left is enough to name one, and it is kept in P22.
  EXPECT_EQ(Addresses("Flat,House,Street,Town\nLeft,14,Mill Road,Wexcombe\n"),
            "L21:Wexcombe; S11:Mill^Road; P11:14; P22:Left\n");
  EXPECT_EQ(Addresses("Address,Town\nFlat on 1st floor 14 Mill Road,Wexcombe\n"),
            "L21:Wexcombe; S11:Mill^Road; P11:14\n");
  // "above" merely tells where the flat lies, so Flat alone remains. "lane behind" is no flat but
  // another place, and its row is left out.
  EXPECT_EQ(Addresses("Flat,House,Street,Town\nlane behind,14,Mill Road,Wexcombe\n"
                      "Flat above,16,Mill Road,Wexcombe\n"),
            "L21:Wexcombe; S11:Mill^Road; P11:16; P22:Flat\n");
  EXPECT_EQ(Addresses("House name,Number,Street,Town\n"
                      "2 Ivy Cottages,,Mill Road,Wexcombe\n"
                      "Byram Arcade,,Westgate,Wexcombe\n"),
            "L21:Wexcombe; S11:Mill^Road; P12:2 Ivy Cottages\n"
            "L21:Wexcombe; S11:Westgate; P12:Byram Arcade\n");
  // Flat 6 is said twice, in its own column and before the slash, and is written once. The other
  // two rows are left out: one has a flat but no house, the other a box in a town that is not the
  // one in its column.
  EXPECT_EQ(Addresses("Flat,Address 1,Address 2,Town\nFlat 6,6/50 Mill Road,,Ashby\n"
                      "1st floor flat 10,Mill Road,,Ashby\n"
                      ",PO Box 12 Ashby,Quay Road,Hopton\n"),
            "L21:Ashby; S11:Mill^Road; P11:50; P21:Flat^6\n");
  EXPECT_EQ(Addresses("Address,Town\n31 or next door,Spring valley\n"), "");
  EXPECT_EQ(Addresses("Address,Town\nSt Ann - Mam & Dad,Quay Road\n14 Mill Road,Ashby\n"),
            "L21:Ashby; S11:Mill^Road; P11:14\n");
  EXPECT_EQ(Addresses("Name,Address,Town\nMill Road,Ann Orr no. 14,Wexcombe\n"
                      "Jim,Nether End,\"Mill Road, Dale House\"\n"),
            "");
  // In the third row the person and the town have changed places. Musterstadt is known from the
  // other rows, but the row is still left out rather than sorted anew.
  EXPECT_EQ(
      Addresses("Kunde,Straße,Ort\nJim,Marktallee 1,Musterstadt\nJim,Marktallee 2,Musterstadt\n"
                "Musterstadt,Marktallee 3,\"Orr, Jim\"\n",
                "DEU"),
      "L21:Musterstadt; S11:Marktallee; P11:1\nL21:Musterstadt; S11:Marktallee; P11:2\n");
  // West Cork is a part of a county, so Hopton is the town of the first row. In the second nothing
  // but Cork follows the street, and that is taken for the county. Its line has no town, and the
  // helper passes over it.
  EXPECT_EQ(Addresses("Name,Address 1,Address 2,Address 3,Eircode\n"
                      "Ann,4 Mill Street,Hopton,West Cork,P85 D9N6\n"
                      "Tom,Mill Road,No 14,Cork,T12 X6P3\n"
                      "Jim,5 Mill Street,Ashby,Co. Cork,P85 D9N1\n",
                      "IRL"),
            "L21:Hopton; S11:Mill Street; C11:P85 D9N6; P11:4\n"
            "L21:Ashby; S11:Mill Street; C11:P85 D9N1; P11:5\n");
  // The line that the helper passed over. The postcode is enough for it, and Cork has become the
  // county in L11.
  EXPECT_THAT(folder_.Read("own.set"), HasSubstr("L11:Co. Cork; S11:Mill Road; C11:T12 X6P3"));
  // Two rows put the road in Ashby. The third says Ashby in its address and Hopton in its column,
  // and nothing tells which of them is right.
  EXPECT_EQ(
      Addresses("Address,City\n12 Mill Rd,Ashby\n14 Mill Rd,Ashby\n\"16 Mill Rd, Ashby\",Hopton\n",
                "CAN"),
      "L31:Ashby; S11:^Mill^Rd; P11:12\nL31:Ashby; S11:^Mill^Rd; P11:14\n");
  // The word nu in the column for the town brings a new street and a new postcode. The address
  // before it may no longer hold, so neither is written.
  EXPECT_EQ(
      Addresses("Adres,Postcode,Plaats\nKerkstraat 8 Hopdorp,,\"nu: Kaai 15, 4527 AE\"\n", "NLD"),
      "");
  EXPECT_EQ(
      Addresses("Name,Address 1,Address 2,Town\nann,ashlea,yellow bungalow past the bridge,hopton\n"
                "tom,dale,end of lane,hopton\n"),
      "");
  // Single quotes mark the name of a house just as double ones do, and it joins the number instead
  // of becoming a village.
  EXPECT_EQ(Addresses("Address 1,Address 2,Town\n5 Quay Road,'Sula',Hopton\n7 Quay Road,,Hopton\n"),
            "L21:Hopton; S11:Quay^Road; P11:5; P12:Sula\nL21:Hopton; S11:Quay^Road; P11:7\n");
  // A house's number is no postcode.
  EXPECT_EQ(
      Addresses("Address,Town,Postcode\n12 Mill Road,Ashby,\n1455 Mill Road Ashby,,\n", "NZL"),
      "L21:Ashby; S21:Mill^Road; P11:12\nL21:Ashby; S21:Mill^Road; P11:1455\n");
  // Whether a customer has a house there is told by its postcode.
  EXPECT_EQ(Addresses("Customer,Street,Town,Postcode\nLong Dock,Mill Road,Ashby,\n"
                      "Long Dock,Quay Road,Hopton,AB1 2CD\n"),
            "L21:Hopton; S11:Quay^Road; C11:AB1 2CD; O11:Long Dock\n");
  // Each row leaves a doubt of its own: the street stands under the firm, the column for the town
  // has a floor, a country or a street, or a note gives another house or street. A day, a month or
  // a year in front of the new address makes no difference; the old one may be over in each case.
  EXPECT_EQ(Addresses("Firma,Straße,Zusatz,Ort,Notiz\nHauptstr. 5,Orr,2. OG,Musterstadt,\n"
                      "Orr,Hauptstr. 7,,2. OG re,\nOrr,Kerklaan 7,,NL Wexdorp,\n"
                      "Orr,Musterstadt 7,,Marktallee,\n"
                      "Orr,Hauptstr. 9,,Musterstadt,ab 1.9. Hauptstr. 90\n"
                      "Orr,Hauptstr. 11,,Musterstadt,ab 1.9. Marktallee 33\n"
                      "Orr,Hauptstr. 13,,Musterstadt,seit Juli 2019: Marktallee 33\n"
                      "Orr,Hauptstr. 15,,Musterstadt,seit 2019: Marktallee 33\n"
                      "Orr,Hauptstr. 17,,Musterstadt,\"Hausnr. falsch, jetzt 9\"\n"
                      "Orr,Hauptstr. 19,,Musterstadt,nicht Hauptstr. sondern Marktallee\n"
                      "Orr,Hauptstr. 21,,Musterstadt,zog zum Sohn: Marktallee 33\n",
                      "DEU"),
            "");
  // A spreadsheet took "10-12" for a day.
  EXPECT_EQ(Addresses("Company,Street,Town\nMill Ltd,12-Oct Mill Road,Ashby\n"), "");
  // "24?" tells who got a card that year.
  EXPECT_EQ(Addresses("Cards,,,\nlast posting 18 Dec,,,\nName,Address,Town,P/code,24?\n"
                      "Ann,14 Mill Road,Ashby,AB1 2CD,y\n"),
            "L21:Ashby; S11:Mill^Road; C11:AB1 2CD; P11:14\n");
  // "rms" is written out as Room and keeps its range. Of the field for the town the part before
  // the dash counts; the rural route behind it goes.
  EXPECT_EQ(Addresses("Address,Unit,City\n14 Hwy 6,rms 1-10,Hopton - RR 4 Ashby\n", "CAN"),
            "L31:Hopton; S11:^Highway 6; P11:14; P21:Room^1-10\n");
}

// A village may stand before the street, the town too, and both may be short.
TEST_F(List, KnowsPlacesByTheOtherRows) {
  // The town ends like a street, stands first in some rows, and is shortened or replaced in
  // others. Rows that write it plainly settle it. Brdg is read as Bridge. W. Yorks is a county, so
  // that row takes its town from the others, while Som is cut off behind the town. The text that
  // names a product is dropped, as it is no village.
  EXPECT_EQ(Addresses("Address 1,Address 2,Town,Postcode\n"
                      "3 Mill Road,Nether End,Wexcombe Bridge,AB1 2CD\n"
                      "5 Mill Road,Nether End,Wexcombe Bridge,AB1 2CD\n"
                      "Nether End,7 Mill Road,Wexcombe Bridge,AB1 2CD\n"
                      "Wexcombe Bridge,9 Mill Road,,AB1 2CD\n"
                      "Wexcombe Bridge,\"15 Mill Road, call first\",,CD4 1DH\n"
                      "19 Mill Road,SWS DoorMaster,Wexcombe Bridge,CD4 1DH\n"
                      "11 Mill Road,,Wexcombe Brdg,AB1 2CD\n"
                      "13 Mill Road,,W. Yorks,AB1 2CD\n"
                      "West Yorkshire,21 Mill Road,Wexcombe Bridge,AB1 2CD\n"
                      "23 Mill Road,,Wexcombe Bridge Som,AB1 2CD\n"),
            "L21:Wexcombe Bridge; L31:Nether End; S11:Mill^Road; C11:AB1 2CD; P11:3\n"
            "L21:Wexcombe Bridge; L31:Nether End; S11:Mill^Road; C11:AB1 2CD; P11:5\n"
            "L21:Wexcombe Bridge; L31:Nether End; S11:Mill^Road; C11:AB1 2CD; P11:7\n"
            "L21:Wexcombe Bridge; S11:Mill^Road; C11:AB1 2CD; P11:9\n"
            "L21:Wexcombe Bridge; S11:Mill^Road; C11:CD4 1DH; P11:15\n"
            "L21:Wexcombe Bridge; S11:Mill^Road; C11:CD4 1DH; P11:19\n"
            "L21:Wexcombe Bridge; S11:Mill^Road; C11:AB1 2CD; P11:11\n"
            "L21:Wexcombe Bridge; S11:Mill^Road; C11:AB1 2CD; P11:13\n"
            "L21:Wexcombe Bridge; S11:Mill^Road; C11:AB1 2CD; P11:21\n"
            "L21:Wexcombe Bridge; S11:Mill^Road; C11:AB1 2CD; P11:23\n");
  // Over End stands first in two rows and is their village; the house follows in the second line.
  // In the last row a county fills the column for the town, and the town comes from the rows with
  // the same postcode. "3 bedrooms" and the note on the round give nothing.
  EXPECT_EQ(Addresses("Address 1,Address 2,Address 3,Town,Postcode\n"
                      "Rose Farm,Nether End,Round 2 first call,Wexcombe,AB1 2CD\n"
                      "Over End,The Old Chapel,,Wexcombe,AB1 2CD\n"
                      "Over End,Beech Cottage,3 bedrooms,Wexcombe,AB1 2CD\n"
                      "Mill House,Mill Road,by Wexcombe,Angus,AB1 2CD\n"),
            "L21:Wexcombe; L31:Nether End; C11:AB1 2CD; P12:Rose Farm\n"
            "L21:Wexcombe; L31:Over End; C11:AB1 2CD; P12:The Old Chapel\n"
            "L21:Wexcombe; L31:Over End; C11:AB1 2CD; P12:Beech Cottage\n"
            "L21:Wexcombe; S11:Mill^Road; C11:AB1 2CD; P12:Mill House\n");
  // The first row shows with OT that Dorf is a part of Musterstadt, so the bare Dorf of the second
  // row goes into L22 too. Tor 3 is a gate and no house. MS is short for the town that has the
  // same postcode.
  EXPECT_EQ(Addresses("Stra\u00DFe;Zusatz;PLZ;Ort\n"
                      "Hauptstr. 5;OT Dorf;01067;Musterstadt\n"
                      "Hauptstr. 7;Dorf;01067;Musterstadt\n"
                      "Tor 3;Hauptstr. 9;01067;MS\n",
                      "DEU"),
            "L21:Musterstadt; L22:Dorf; S11:Hauptstraße; C11:01067; P11:5\n"
            "L21:Musterstadt; L22:Dorf; S11:Hauptstraße; C11:01067; P11:7\n"
            "L21:Musterstadt; S11:Hauptstraße; C11:01067; P11:9\n");
}

// A column for towns does not make everything one.
TEST_F(List, TakesOnlyTownsForTowns) {
  // Texts that a column for towns may hold without being one: counties and regions, the kind of an
  // address, a part of a house, a country, a district.
  constexpr std::string_view kNone[] = {
      "Northumberland", "North Yorks", "Co. Durham", "Ulster",  "Billing address",
      "Head Office",    "Home",        "Basement",   "England", "Wexcombe District"};
  // Two plain rows come first and make Wexcombe known. In the third the town stands in the second
  // line, and the text under test fills the column for towns.
  for (const std::string_view text : kNone) {
    std::string list = "Address 1,Address 2,Town,Postcode\n";
    list += "3 Mill Road,,Wexcombe,AB1 2CD\n5 Mill Road,,Wexcombe,AB1 2CD\n";
    list.append("7 Mill Road,Wexcombe,").append(text).append(",AB1 2CD\n");
    // 7 is the house of the row with the odd text, so the check cannot be met by the two plain
    // rows.
    EXPECT_THAT(Addresses(list), HasSubstr("L21:Wexcombe; S11:Mill^Road; C11:AB1 2CD; P11:7"))
        << text;
  }
  // A county follows the town after a blank, in a list of one row. No comma and no other row
  // helps, so the word itself has to be known as a county.
  for (const std::string_view county : {"Hants", "N Yorks", "Westshire"}) {
    std::string list = "Address,Town\n3 Mill Road,Wexcombe ";
    EXPECT_EQ(Addresses(list.append(county) + "\n"), "L21:Wexcombe; S11:Mill^Road; P11:3\n");
  }
  // The counterpart: names that look like a county, a region or a street and are towns here.
  // Nether End has to stay the village behind them, which shows that the column for the town was
  // believed.
  for (const std::string_view town :
       {"Durham", "Shetland", "Ashby le Street", "Main Ridge", "Dinas Powys"}) {
    const std::string list = "Address 1,Address 2,Town\n7 Mill Road,Nether End,";
    EXPECT_THAT(Addresses(list + std::string(town) + "\n"),
                testing::StartsWith("L21:" + std::string(town) + "; L31:Nether End; "));
  }
  // Several rows may have the same note, but not written like the towns.
  EXPECT_EQ(Addresses("Address,Postcode\n"
                      "\"14 High St, Wexcombe\",AB1 2CD\n"
                      "\"2 Mill Rd Wexcombe, on mains, wants rodding\",AB1 2CE\n"
                      "\"4 Mill Rd Wexcombe, on mains, wants rodding\",AB1 2CE\n"
                      "\"corner shop by Mill Inn, quote for new lid\",\n"
                      "\"16 High St, Wexcombe\",AB1 2CD\n"),
            "L21:Wexcombe; S11:High^Street; C11:AB1 2CD; P11:14\n"
            "L21:Wexcombe; S11:Mill^Road; C11:AB1 2CE; P11:2\n"
            "L21:Wexcombe; S11:Mill^Road; C11:AB1 2CE; P11:4\n"
            "L21:Wexcombe; S11:High^Street; C11:AB1 2CD; P11:16\n");
  // The numbers belong to the towns and are no houses. 100 and 150 Mile House differ by their
  // number alone and must not be taken for two spellings of one town. The province behind a town
  // and the rural route before it are cut off.
  EXPECT_EQ(Addresses("Address,City,Province\n"
                      "3 Main St,100 Mile House,BC\n"
                      "5 Main St,150 Mile House,BC\n"
                      "7 Main St,108 Mile Ranch,BC\n"
                      "9 Main St,108 Mile Ranch BC,BC\n"
                      "11 Main St,R.R. #3 Ashby,BC\n",
                      "CAN"),
            "L31:100 Mile House; S11:^Main^St; P11:3\n"
            "L31:150 Mile House; S11:^Main^St; P11:5\n"
            "L31:108 Mile Ranch; S11:^Main^St; P11:7\n"
            "L31:108 Mile Ranch; S11:^Main^St; P11:9\n"
            "L31:Ashby; S11:^Main^St; P11:11\n");
  // What stands under Suburb is sorted by what it is. Basement is a floor and goes into P31. An
  // island, a use and the title of a person are dropped, and none of them becomes a place.
  EXPECT_EQ(Addresses("Address,Suburb,Town\n"
                      "3 Mill Road,Basement,Sampleton\n"
                      "5 Mill Road,South Island,Sampleton\n"
                      "7 Mill Road,Business,Sampleton\n"
                      "9 Mill Road,Hon Treasurer,Sampleton\n",
                      "NZL"),
            "L21:Sampleton; S21:Mill^Road; P11:3; P31:Basement\n"
            "L21:Sampleton; S21:Mill^Road; P11:5\n"
            "L21:Sampleton; S21:Mill^Road; P11:7\n"
            "L21:Sampleton; S21:Mill^Road; P11:9\n");
  // The slash belongs to the name and is doubled in the set. In the second row the town stands
  // with its postcode, so the name in the column for towns is a part of that town.
  EXPECT_EQ(Addresses("Stra\u00DFe;PLZ;Ort\n"
                      "Lindenweg 5;01067;Musterstadt/Main\n"
                      "Lindenweg 7;01067 Musterstadt/Main;Dorf\n",
                      "DEU"),
            "L21:Musterstadt//Main; S11:Lindenweg; C11:01067; P11:5\n"
            "L21:Musterstadt//Main; L22:Dorf; S11:Lindenweg; C11:01067; P11:7\n");
}

// What a text is, it is in any column.
TEST_F(List, ReadsRowsThatHaveSlipped) {
  // The postcode, the street and the town change places in four of the rows, and each comes out as
  // if nothing had moved. In the last row a country stands under Postcode, and the row is left
  // out.
  EXPECT_EQ(Addresses("Address 1,Address 2,Town,Postcode\n"
                      "3 Mill Road,,Wexcombe,AB1 2CD\n"
                      "AB1 2CD,5 Mill Road,Wexcombe,\n"
                      "Wexcombe,,7 Mill Road,AB1 2CD\n"
                      "AB1 2CD,,Wexcombe,9 Mill Road\n"
                      "AB1 2CD,11 Mill Road,,Wexcombe\n"
                      "Rose House,Nether End,Exempleville,France\n"),
            "L21:Wexcombe; S11:Mill^Road; C11:AB1 2CD; P11:3\n"
            "L21:Wexcombe; S11:Mill^Road; C11:AB1 2CD; P11:5\n"
            "L21:Wexcombe; S11:Mill^Road; C11:AB1 2CD; P11:7\n"
            "L21:Wexcombe; S11:Mill^Road; C11:AB1 2CD; P11:9\n"
            "L21:Wexcombe; S11:Mill^Road; C11:AB1 2CD; P11:11\n");
  // Two rows are missing from the result: the one with the town under Street, and the garage.
  // Number 4 beside almshouses is one of them and joins their name in P12. Number 6 beside what
  // may be a person's name is the house. "12" and "Rose Court" make one building when the street
  // follows in the next column.
  EXPECT_EQ(Addresses("Customer,House,Street,Village,Town\n"
                      "Plough Inn,Mill Road,Hopton,,Wexcombe\n"
                      "Ann,12,Rose Court,Mill Road,Wexcombe\n"
                      "Ann,Dale House,,\"Mill Road, Hopton\",Wexcombe\n"
                      "Ann,,Hopton,14 Mill Road,Wexcombe\n"
                      "Ann,Hopton,16 Mill Road,,Wexcombe\n"
                      "Ann,18,Wexcombe,,Rose Court\n"
                      "Garage 7,,Mill Road,,Wexcombe\n"
                      "Mill Almshouses,No 4,High Street,,Wexcombe\n"
                      "Ann Court,No 6,High Street,,Wexcombe\n"
                      "Wexcombe Library,Mr Orr,High Street,,Wexcombe\n"),
            "L21:Wexcombe; L31:Hopton; S11:Mill^Road; O11:Plough Inn\n"
            "L21:Wexcombe; S11:Mill^Road; P12:12 Rose Court\n"
            "L21:Wexcombe; L31:Hopton; S11:Mill^Road; P12:Dale House\n"
            "L21:Wexcombe; L31:Hopton; S11:Mill^Road; P11:14\n"
            "L21:Wexcombe; L31:Hopton; S11:Mill^Road; P11:16\n"
            "L21:Wexcombe; S11:High^Street; P12:4 Mill Almshouses\n"
            "L21:Wexcombe; S11:High^Street; P11:6\n"
            "L21:Wexcombe; S11:High^Street; O11:Wexcombe Library\n");
}

// Who swaps them writes the address where the name stands. Where many rows have the same, it is a
// round.
TEST_F(List, TakesNoNameForTheHouseOfAnAddressElsewhere) {
  EXPECT_EQ(Addresses("Round,Address,Town\n5 Mill Road,Rose Cottage,Wexcombe\n"
                      "5 Mill Road,Ashby House,Wexcombe\n"),
            "L21:Wexcombe; P12:Rose Cottage\nL21:Wexcombe; P12:Ashby House\n");
  // A street with a number stands under Name, and what may be a person under Address. They may
  // have been swapped. Two rows with the same text would show that it is a round, but this list
  // has one, so it is left out.
  EXPECT_EQ(Addresses("Name,Address,Town,Postcode\n14 Mill Road,Rose Hannon,Wexcombe,AB1 2CD\n"),
            "");
  EXPECT_THAT(report_.remarks, ElementsAre(HasSubstr("14 Mill Road may be meant")));
}

TEST_F(List, KnowsItsPostcodesInAnyColumn) {
  EXPECT_EQ(Addresses("Address 1,Address 2,Suburb,Postcode\n"
                      "3 Mill Road,,Sampleton,3999\n"
                      "5 Mill Road,,Sampleton,3999\n"
                      "3999,7 Mill Road,Sampleton,\n",
                      "AUS"),
            "L21:Sampleton; S11:Mill^Road; C11:3999; P11:3\n"
            "L21:Sampleton; S11:Mill^Road; C11:3999; P11:5\n"
            "L21:Sampleton; S11:Mill^Road; C11:3999; P11:7\n");
  // Its town, region and postcode may stand together, in any order and with any signs.
  for (const std::string_view list :
       {"Address,Suburb/State/Postcode\n3 Mill Road,Sampleton VIC 3999\n",
        "Address,\"Suburb, State, PC\"\n3 Mill Road,\"Sampleton, Victoria, 3999, Australia\"\n",
        "Address,Suburb (State),Postcode\n3 Mill Road,Sampleton (VIC),3999\n",
        "Address,Suburb (PC)\n3 Mill Road,VIC / Sampleton (3999)\n",
        "Address,Suburb,State/PC\n3 Mill Road,Sampleton,\"Vic., 3999\"\n",
        "Address,Suburb,State\n3 Mill Road,Sampleton,VIC 3999\n",
        "Address,Suburb,State,PC\n3 Mill Road,Sampleton,3999,VIC\n",
        "Address\n\"3 Mill Road, Sampleton (VIC) 3999\"\n",
        "Address\n\"3 Mill Road, Sampleton - 3999 - VIC\"\n"}) {
    // One expected line for nine lists. Region and postcode may be swapped, stand in brackets, or
    // share a column with the town, and neither may be left in the town's name.
    EXPECT_EQ(Addresses(list, "AUS"), "L21:Sampleton; S11:Mill^Road; C11:3999; P11:3\n") << list;
    // The state stands before the town, so the helper's line would not show its loss. VIC, Vic.
    // and Victoria all have to come out as the full name.
    EXPECT_THAT(folder_.Read("own.set"), HasSubstr("L12:Victoria")) << list;
  }
  // Brackets hold the postcode in one row and a part of the name in the other, so Halle (Saale)
  // keeps its own.
  EXPECT_EQ(Addresses("Adresse;Ort (PLZ)\nLindenweg 5;Musterstadt (01067)\n"
                      "Lindenweg 7;01067 - Halle (Saale)\n",
                      "DEU"),
            "L21:Musterstadt; S11:Lindenweg; C11:01067; P11:5\n"
            "L21:Halle (Saale); S11:Lindenweg; C11:01067; P11:7\n");
  // Half a postcode is none, nor a part of the town's name.
  EXPECT_EQ(Addresses("Adresse;PLZ;Ort\nLindenweg 5;;0106 Musterstadt\nMarkt 7;0106;Musterstadt\n",
                      "DEU"),
            "L21:Musterstadt; S11:Lindenweg; P11:5\nL21:Musterstadt; S11:Markt; P11:7\n");
  // AB1 and SY1 are the first halves of postcodes. They are cut from the town and not written, as
  // half a postcode names no street. Where the town's field and the column have two whole ones,
  // the column counts.
  EXPECT_EQ(
      Addresses("Address,Town,Postcode\n3 Mill Road,AB1 Wexcombe,\n5 Mill Road,Wexcombe SY1,\n"
                "7 Mill Road,Wexcombe AB1 2CE,AB1 2CD\n"),
      "L21:Wexcombe; S11:Mill^Road; P11:3\nL21:Wexcombe; S11:Mill^Road; P11:5\n"
      "L21:Wexcombe; S11:Mill^Road; C11:AB1 2CD; P11:7\n");
  EXPECT_THAT(report_.remarks, ElementsAre(HasSubstr("AB1 to nothing"), HasSubstr("SY1 to nothing"),
                                           HasSubstr("AB1 2CE to nothing")));
  // Three digits are no postcode in Australia, and they are not filled up with a zero as 112 is in
  // New Zealand. They are cut from the town.
  EXPECT_EQ(Addresses("Address,Suburb\n3 Mill Road,399 Sampleton\n", "AUS"),
            "L21:Sampleton; S11:Mill^Road; P11:3\n");
  // The number is a part of the town in Dublin. A missing blank, a misspelling with a nought
  // before the 4, and the short form D6W all come to the same form. The W stays, as it makes
  // another district.
  EXPECT_EQ(Addresses("Address,Town\n3 Mill Road,Dublin4\n5 Mill Road,Dubln 04\n7 Mill Road,D6W\n",
                      "IRL"),
            "L21:Dublin 4; S11:Mill Road; P11:3\nL21:Dublin 4; S11:Mill Road; P11:5\n"
            "L21:Dublin 6W; S11:Mill Road; P11:7\n");
  // The digits of a Dutch postcode without its letters stand behind the town. They are cut off,
  // and the row stays.
  EXPECT_EQ(Addresses("Adres,Postcode,Plaats\nLaan 5,,Voorbeeld 1234\n", "NLD"),
            "L21:Voorbeeld; S11:Laan; P11:5\n");
}

// An Irish postcode is that of one house, which may have neither a name nor a number.
TEST_F(List, TakesStreetsWithThePostcodeOfAHouse) {
  // The first two rows have the same words, but only the one with a postcode is kept: the other
  // has nothing that tells which house in Main Street is meant. With a postcode a place alone is
  // enough, also when it is said twice, as Ballybeg is. The note beside School must not become a
  // village.
  EXPECT_EQ(Addresses("Address 1,Address 2,Town,County,Eircode\n"
                      "Main Street,Knockbrack,Kinsale,Cork,P17 WFC5\n"
                      "Main Street,Knockbrack,Kinsale,Cork,\n"
                      "Knockbrack,,Kinsale,Cork,P17 WFC6\n"
                      "The Green,Main Street,Kinsale,Cork,P17 WFC7\n"
                      "14 Main Street,Ballybeg,,Cork,P17 WFC8\n"
                      "School,key under mat,Kinsale,Cork,P17 WFC9\n"
                      "Ballybeg,,Ballybeg,Cork,P17 WFD1\n"
                      "Apartment 7,,Kinsale,Cork,P17 WFD2\n",
                      "IRL"),
            "L21:Kinsale; L31:Knockbrack; S11:Main Street; C11:P17 WFC5\n"
            "L21:Kinsale; L31:Knockbrack; C11:P17 WFC6\n"
            "L21:Kinsale; S11:Main Street; C11:P17 WFC7; P12:The Green\n"
            "L21:Ballybeg; S11:Main Street; C11:P17 WFC8; P11:14\n"
            "L21:Kinsale; C11:P17 WFC9; P12:School\n"
            "L21:Ballybeg; C11:P17 WFD1\n"
            "L21:Kinsale; C11:P17 WFD2; P21:Apartment 7\n");
}

// The column for numbers may hold a note beside a street with its own, and the other way round.
TEST_F(List, KnowsWhichColumnHasTheHouse) {
  // One row says "new" with number 8 and has 4 in the next column, so it is left out. In the last
  // row a county stands in the column for the town, and the town is the one under Village.
  EXPECT_EQ(Addresses("House name,Number,Street,Village,Town\n"
                      "Castle View,14,Castlegate,,Wexcombe\n"
                      "new: 8 Castlegate,4,Castlegate,,Wexcombe\n"
                      "Rose House,,,Wexcombe,Hants\n"),
            "L21:Wexcombe; S11:Castlegate; P11:14; P12:Castle View\n"
            "L21:Wexcombe; P12:Rose House\n");
  // Kessel 2 is a boiler and no house, in whichever of the two columns it stands. Lindenstr. 18
  // with a 20 beside it has two numbers that may both be meant, and that row is missing from the
  // result.
  EXPECT_EQ(Addresses("Straße;Hausnummer;PLZ;Ort\n"
                      "Lindenstr.;12;01067;Weißbach\n"
                      "Lindenstr. 14;Kessel 2;01067;Weißbach\n"
                      "Kessel 2;Lindenstr. 16;01067;Weißbach\n"
                      "Lindenstr. 18;20;01067;Weißbach\n",
                      "DEU"),
            "L21:Weißbach; S11:Lindenstraße; C11:01067; P11:12\n"
            "L21:Weißbach; S11:Lindenstraße; C11:01067; P11:14\n"
            "L21:Weißbach; S11:Lindenstraße; C11:01067; P11:16\n");
  // What the column for flats holds depends on the rest of the row. 43a before a street without a
  // number is the house, and 3 before a named house is a flat. The third row has its whole address
  // there. A plot is written with its word in P12 and not as a flat.
  EXPECT_EQ(Addresses("Flat,Address,Village,Town\n"
                      "43a,Mill Road,,Wexcombe\n"
                      "3,Rose House,,Wexcombe\n"
                      "\"Flat 2, 45 Mill Road\",,,Wexcombe\n"
                      "Plot 7,Dale Road,,Wexcombe\n"),
            "L21:Wexcombe; S11:Mill^Road; P11:43A\n"
            "L21:Wexcombe; P12:Rose House; P21:Flat^3\n"
            "L21:Wexcombe; S11:Mill^Road; P11:45; P21:Flat^2\n"
            "L21:Wexcombe; S11:Dale^Road; P12:Plot 7\n");
  // Streets may be called like somebody or like things, and where villages have none, like a town.
  EXPECT_EQ(Addresses("House,Street,Town\n"
                      "4,Canon Fold,Wexcombe\n"
                      "5,Shambles,Wexcombe\n"
                      "6,Shambles,Wexcombe\n"
                      ",7 shambles,Wexcombe\n"),
            "L21:Wexcombe; S11:Canon Fold; P11:4\n"
            "L21:Wexcombe; S11:Shambles; P11:5\n"
            "L21:Wexcombe; S11:Shambles; P11:6\n"
            "L21:Wexcombe; S11:Shambles; P11:7\n");
  // Altdorf is the town of two rows. In the first one it has a number behind it and another town
  // beside it, so it is a street there.
  EXPECT_EQ(Addresses("Straße;PLZ;Ort\nAltdorf 7;05997;Beispielheim\n"
                      "Dorfstraße 2;05996;Altdorf\nDorfstraße 3;05996;Altdorf\n",
                      "DEU"),
            "L21:Beispielheim; S11:Altdorf; C11:05997; P11:7\n"
            "L21:Altdorf; S11:Dorfstraße; C11:05996; P11:2\n"
            "L21:Altdorf; S11:Dorfstraße; C11:05996; P11:3\n");
  // A dash has two meanings in Canada. 18-20 can be neighbours and become a range, while 4 and 14
  // lie further apart and mean unit 4 in house 14. The name of the column helps with neither.
  EXPECT_EQ(Addresses("Number,Street,City\n18-20,Main St,Ashby\n4-14,Main St,Ashby\n", "CAN"),
            "L31:Ashby; S11:^Main^St; P11:18-20\nL31:Ashby; S11:^Main^St; P11:14; P21:Unit^4\n");
}

// A note there is no firm, and one that nobody reads is named.
TEST_F(List, KnowsFirmsFromNotes) {
  // "privat" and a note on a move are no firms. The note also gives a new address, so the second
  // row is left out. In the third the postcode stands under the street and the address under the
  // postcode, and both are put right.
  EXPECT_EQ(Addresses("Firma;Straße;Zusatz;PLZ;Ort\n"
                      "privat;Dorfstr. 5;Treppe! 2 Mann;01067;Weißbach\n"
                      "verzogen, neu: Hauptstr. 7;Dorfstr. 9;;01067;Weißbach\n"
                      ";01067;;Wandsbeker Chaussee 160;Weißbach\n",
                      "DEU"),
            "L21:Weißbach; S11:Dorfstraße; C11:01067; P11:5\n"
            "L21:Weißbach; S11:Wandsbeker Chaussee; C11:01067; P11:160\n");
  // The firms keep their small letters as typed, while the street and the town get capitals.
  // "private" is no firm, and its row stays without one.
  EXPECT_EQ(Addresses("Company,Address,Town\nebay,14 high street,wexcombe\n"
                      "mill & co,15 High Street,Wexcombe\n"
                      "private,16 High Street,Wexcombe\n"),
            "L21:Wexcombe; S11:High^Street; P11:14; O11:ebay\n"
            "L21:Wexcombe; S11:High^Street; P11:15; O11:mill & co\n"
            "L21:Wexcombe; S11:High^Street; P11:16\n");
  // A firm needs nothing beyond its place. With a person there, a lone name such as Shore would
  // leave open whether it is a street or a village, as Over End does in an earlier test.
  EXPECT_EQ(Addresses("Customer,Address,Town\nAshby Inn,Shore,Wexcombe\n"),
            "L21:Wexcombe; L31:Shore; O11:Ashby Inn\n");
  // The remark names another farm, but only to say that it is not meant. It gives no other address
  // for the inn, so the row stays.
  EXPECT_EQ(Addresses("Customer,Road,Village,Town,Remarks\n"
                      "Mill Inn,,Ashby,Wexcombe,\"NOT Mill Farm, they fell out\"\n"),
            "L21:Wexcombe; L31:Ashby; O11:Mill Inn\n");
  // 205 behind a sign and 47 before a letter are no houses. The firm and the street are enough
  // without a number, so the notes can be dropped.
  EXPECT_EQ(Addresses("Customer,Address 1,Address 2,Town\n"
                      "Mill Hall,Mill Road,key @ 205,Wexcombe\n"
                      "Mill Inn,Mill Lane,47s at kitchen door,Wexcombe\n"),
            "L21:Wexcombe; S11:Mill^Road; O11:Mill Hall\n"
            "L21:Wexcombe; S11:Mill^Lane; O11:Mill Inn\n");
  // With its postcode a firm needs no more than its town, which may stand in any column.
  EXPECT_EQ(Addresses("Customer,House,Street,Town,Postcode\n"
                      "Ann Lee,Rose House,Mill Road,Wexcombe,AB1 2CD\n"
                      "Jim Lee,14,Mill Road,Wexcombe,AB1 2CD\n"
                      "Kim Lee,The Laurels,Wexcombe,,AB1 2CE\n"
                      "Mill Inn,Wexcombe,,,AB1 2CF\n"
                      "Golf Club,barn by hole 7,Wexcombe,,AB1 2CG\n"),
            "L21:Wexcombe; S11:Mill^Road; C11:AB1 2CD; P12:Rose House\n"
            "L21:Wexcombe; S11:Mill^Road; C11:AB1 2CD; P11:14\n"
            "L21:Wexcombe; C11:AB1 2CE; P12:The Laurels\n"
            "L21:Wexcombe; C11:AB1 2CF; O11:Mill Inn\n");
  // Among persons, "Tebb Orr" is one.
  EXPECT_EQ(Addresses("Customer,Address,Town\nAnn Lee,14 Mill Road,Wexcombe\n"
                      "Tebb Orr,Main Road,Wexcombe\n"),
            "L21:Wexcombe; S11:Mill^Road; P11:14\n");
}

// The letter O is no nought, and other countries have other forms.
TEST_F(List, KnowsPostcodesWithSlips) {
  // The place of a character in the form tells whether O or 0 is meant: NOH 2NO becomes N0H 2N0,
  // and 0L14 becomes OL14. Null and empty differ: 1567 is half of a Dutch postcode and is dropped
  // while the address stays; 69-100 has a foreign form, and the whole row goes.
  constexpr struct {
    const char *data_set, *typed, *postcode;  // null for an address that may lie abroad
  } kCases[] = {{"CAN", "NOH 2NO", "C11:N0H 2N0; "},
                {"LPG", "0L14 5EY", "C11:OL14 5EY; "},
                {"NLD", "1567", ""},
                {"DEU", "69-100", nullptr},
                {"DEU", "01067", "C11:01067; "}};
  for (const auto& [data_set, typed, postcode] : kCases) {
    const std::string set =
        Addresses(std::string("Address,Town,Postcode\nMill 5,Wexcombe,") + typed + "\n", data_set);
    // Tells a row that was left out from one that merely lost its postcode. For both the check
    // below looks for an empty text, which is found in anything, so it would prove nothing alone.
    EXPECT_EQ(set.empty(), postcode == nullptr) << typed;
    EXPECT_THAT(set, HasSubstr(postcode != nullptr ? postcode : "")) << typed;
  }
  // Only a spreadsheet that loses all first zeros has lost this one.
  EXPECT_EQ(
      Addresses(
          "Straße,PLZ Ort\nMarkt 5,9100 Altdorf\nMarkt 7,01067 Weißbach\nMarkt 1,01067 Weißbach\n",
          "DEU"),
      "L21:Weißbach; S11:Markt; C11:01067; P11:7\nL21:Weißbach; S11:Markt; C11:01067; P11:1\n");
}

TEST_F(List, LeavesOutTheNamesAboveItsRows) {
  // Two rows have one text and nothing behind it, and the third has names of columns beside two
  // towns. All three are headings of the rows below them, though they stand where addresses do.
  EXPECT_EQ(Addresses("Property,Address,Town,Notes\nASHBY / HOPTON,,,\nWexcombe,,,\n"
                      "WEXCOMBE & OBAN,Address,Town,\n"
                      "Rose Cottage,14 Mill Road,Ashby,\n"),
            "L21:Ashby; S11:Mill^Road; P11:14; P12:Rose Cottage\n");
}

TEST_F(List, TakesTheDigitsOfDutchPostcodesWhereManyRowsHaveNoMore) {
  // One row with digits alone against twenty with the full form, so it stands out and may lie
  // abroad.
  std::string list = "Straat,Postcode,Plaats\nKerkstraat 5,9992,Testdam\n";
  for (int house = 1; house <= 20; ++house) {
    list += "Dorpsweg " + std::to_string(house) + ",9991 AB,Voorbeelddorp\n";
  }
  EXPECT_THAT(Addresses(list, "NLD"), testing::Not(HasSubstr("Testdam")));  // may be Belgian
  // Two more rows without letters make three of twenty-three. That is a habit of this list and no
  // sign of another country, so the first row is kept as well.
  list += "Dorpsweg 21,9991,Voorbeelddorp\nDorpsweg 22,9991,Voorbeelddorp\n";
  EXPECT_THAT(Addresses(list, "NLD"), HasSubstr("Testdam"));
}

// Columns without use may tell that the house is another one.
TEST_F(List, HeedsWhatTheOtherColumnsSayOfTheHouse) {
  // A note that leads to another number, street or place may make the address old, and its row is
  // left out: "moved to", "now with", "should be 46". It stays if the note repeats its number
  // ("yes 54", "not 25 - its 52"), speaks of the past ("was at"), names who pays, or counts other
  // things ("order now 12"). One row has no number and takes 80 from its note.
  EXPECT_EQ(Addresses("Customer,Address 1,Address 2,Town,Stock,Notes\n"
                      "Ashby Inn,Washpool,Ashby,Wexcombe,,\n"
                      "The Plough Inn,Main Road,,Wexcombe,,\n"
                      "St Mary's Church Hall - key at no. 4,Main Road,,Wexcombe,,\n"
                      "J Hall,Main Road,,Wexcombe,,\n"
                      "Susan Hall,Hillcrest,Ashby,Wexcombe,POWER IN BARN,\n"
                      "Ann Lee,14 Mill Road,,Wexcombe,,moved to 3 High Street\n"
                      "Jim Lee,18 Mill Road,,Wexcombe,,shifted 2021 to 5 High Street\n"
                      "Bob Lee,16 Mill Road,,Wexcombe,12,new boiler 2020\n"
                      "Kim Lee,22 Mill Road,,Wexcombe,,order now 12\n"
                      "Ed Lee,24 Mill Road,,Wexcombe,,now trading from 3 High Street\n"
                      "Sue Lee,26 Mill Road,,Wexcombe,Turkey,now ordering from Shell\n"
                      "Tom Lee,20 Mill Road,,Wexcombe,,\"New Zealand, parts\"\n"
                      "Al Lee,32 Mill Road,,Wexcombe,,he's at 9 Dale Road\n"
                      "Pat Lee,34 Mill Road,,Wexcombe,,was at 9 Dale Road\n"
                      "Ida Lee,44 Mill Road,,Wexcombe,,\"now with daughter, 9 Dale Road\"\n"
                      "Bríd Lee,Main Road,,Wexcombe,,\n"
                      "Kit Lee,36 Mill Road,,ring Del when there,,\n"
                      "Ray Lee,38 Mill Road,,DOG!!!,,\n"
                      "TEST CLIENT,1 Test Road,,Wexcombe,,\n"
                      "Taxi,Castlegate,555 0199,Wexcombe,,\n"
                      "Flat 3,40 Mill Road,,Wexcombe,,\n"
                      "\"Flat 4, Mill Lodge\",42 Mill Road,,Wexcombe,,\n"
                      "Pam Lee,30 Mill Road,,Wexcombe,,\"two flats, which?\"\n"
                      "Sam Or,46 Mill Road,,Wexcombe,,\n"
                      "Una Lee,48 Mill Road,,Wexcombe,,its 84!\n"
                      "Guy Lee,50 Mill Road,,Wexcombe,,NOT 50\n"
                      "Eve Lee,52 Mill Road,,Wexcombe,,not 25 - its 52\n"
                      "Max Lee,54 Mill Road,,Wexcombe,,yes 54\n"
                      "Ned Lee,58 Mill Road,,Wexcombe,,or Mill Close? ask\n"
                      "Di Lee,64 Mill Road,,Wexcombe,,should be 46 as before\n"
                      "Joy Lee,72 Mill Road,,Wexcombe,,27 is right\n"
                      "Roy Lee,78 Mill Road,,Wexcombe,,one of these is wrong\n"
                      "May Lee,51 Mill Road,,Wexcombe,,changed to 15\n"
                      "Sue Lee,88 Mill Road,,Wexcombe,,No! 98 not 88. ask her\n"
                      "Lou Lee,84 Mill Road,,Wexcombe,,no! Lou is 86\n"
                      "Fay Lee,Mill Road,,Wexcombe,,\"no. 80, letterbox at the back\"\n"
                      "Pip Lee,74 Mill Road,,Wexcombe,,76? ask\n"
                      "Ian Lee,66 Mill Road,,Wexcombe,,Lane not Rd\n"
                      "Meg Lee,68 Mill Road,,Wexcombe,,Ashby not Wexcombe\n"
                      "Flo Lee,70 Mill Road,,Wexcombe,,not Wexcombe in Kent\n"
                      "Val Lee,76 Mill Road,,Wexcombe,,to daughter's: 9 Dale Road\n"
                      "Roy Lee,94 Mill Road,,Wexcombe,,\"c/o son, 9 Dale Road, Ashby\"\n"
                      "Bea Lee,96 Mill Road,,Wexcombe,,\"bill to son, 9 Dale Road, Ashby\"\n"
                      "Hal Lee,92 Mill Road,,Wexcombe,,\"old address, since May at 9 Dale Road\"\n"
                      "Dot Lee,80 Mill Road,,Wexcombe,,\"into Dale Home, Ashby, since May\"\n"
                      "Ken Lee,82 Mill Road,,Wexcombe no - Ashby,,\n"
                      "Dale Trust,c/o Orr Hall,Mill Road,Wexcombe,,\n"
                      "Liz Lee,Flat 2,Mill Road,Wexcombe,,\"the brick ones, no 11\"\n"
                      "Gus Lee,90 Mill Road,,WX,,\n"
                      "Kai Lee,60 Mill Road,,Wexcombe,0043 5372 5550199,\n"
                      "Lou Lee,62 Mill Road,,Wexcombe,01234 567890 or 07700 900123,size 10 or 12\n"
                      "Joe Hopkin,Hopkin's,Mill Road,Wexcombe,,\n"
                      "The Ship Inn,Flat in Mill Road over the bar,,Wexcombe,,\n"),
            "L21:Wexcombe; L31:Ashby; S11:Washpool; O11:Ashby Inn\n"
            "L21:Wexcombe; S11:Main^Road; O11:The Plough Inn\n"
            "L21:Wexcombe; S11:Main^Road; O11:St Mary's Church Hall\n"
            "L21:Wexcombe; L31:Ashby; P12:Hillcrest\n"
            "L21:Wexcombe; S11:Mill^Road; P11:16\n"
            "L21:Wexcombe; S11:Mill^Road; P11:22\n"
            "L21:Wexcombe; S11:Mill^Road; P11:26\n"
            "L21:Wexcombe; S11:Mill^Road; P11:34\n"
            "L21:Wexcombe; S11:Mill^Road; P11:40; P21:Flat^3\n"
            "L21:Wexcombe; S11:Mill^Road; P11:42; P12:Mill Lodge; P21:Flat^4\n"
            "L21:Wexcombe; S11:Mill^Road; P11:46\n"
            "L21:Wexcombe; S11:Mill^Road; P11:52\n"
            "L21:Wexcombe; S11:Mill^Road; P11:54\n"
            "L21:Wexcombe; S11:Mill^Road; P11:80\n"
            "L21:Wexcombe; S11:Mill^Road; P11:70\n"
            "L21:Wexcombe; S11:Mill^Road; P11:96\n"
            "L21:Wexcombe; S11:Mill^Road; P11:62\n");
  // Many more rows have a remark, so these four are looked for among them. They stand for a note
  // with another address, with and without a year in it, a row abroad, and a firm that is kept
  // with its street though it has no number.
  EXPECT_THAT(report_.remarks,
              testing::IsSupersetOf({HasSubstr("moved to 3 High Street may be meant as well"),
                                     HasSubstr("to 5 High Street may be meant as well"),
                                     HasSubstr("lies in New Zealand"),
                                     HasSubstr("no house to The Plough Inn")}));
}

TEST_F(List, KeepsTheHouseBesideNotesOfOtherThings) {
  // A data set, the names of its columns, one good address, and notes with bars between them. Each
  // note makes a list of its own.
  struct Case {
    const char *data_set, *columns, *address, *notes;
  };
  // The numbers in these notes are sums, times, wards, codes, buses and telephones, or belong to
  // relatives. None says that the person lives elsewhere, so house 9 has to stay each time. Two of
  // them have four digits and differ by one from the postcode in the same row, which they must not
  // replace.
  const Case kCases[] = {
      {"LPG", "Name,Notes,Address,Town,Postcode", "9 Mill Road,Wexcombe,AB1 2CD",
       "to pay 14|at 9|in Ward 5|In Garage|from Dale Agency|code is 1471|or 01234 567890|no 11 "
       "bus"},
      {"AUS", "Name,Notes,Address,Suburb,Postcode", "9 Mill Road,Wexcombe,3999",
       "Alarm 3998|Member 3998"},
      {"DEU", "Name,Notiz,Straße,Ort,PLZ", "Hauptstr. 9,Musterstadt,99999",
       "nach 17 Uhr|Auftrag 47110 Heizung|Im Hof links|Eltern: Marktallee 3|Parkplatz 5|oder 0171 "
       "1234567"},
      {"NLD", "Naam,Notitie,Adres,Plaats,Postcode", "Plaats 9,Voorbeeld,9999 XA",
       "contact opgenomen 3-5|zus van Piet: Marktplein 5"},
  };
  for (const auto& [data_set, columns, address, notes] : kCases) {
    for (const std::string_view note : kernel::Split(notes, '|')) {
      // The note stands between the name and the address, as its column does, so its number comes
      // before that of the house.
      const std::string list =
          std::string(columns).append("\nAnn Orr,").append(note).append(",").append(address);
      EXPECT_THAT(Addresses(list + "\n", data_set), HasSubstr("P11:9")) << list;
    }
  }
}

TEST_F(List, KnowsShortTownsFromShortForms) {
  // The other towns are in capitals too, so ELY is no short form because of its letters, and
  // becomes Ely.
  EXPECT_EQ(Addresses("Address,Town\n9 Mill Road,ELY\n9 Quay Road,WEXCOMBE\n9 Dale Road,ASHBY\n"),
            "L21:Ely; S11:Mill^Road; P11:9\n"
            "L21:Wexcombe; S11:Quay^Road; P11:9\n"
            "L21:Ashby; S11:Dale^Road; P11:9\n");
  // Here other towns are written out, and the next row confirms Ely. For TA no row has a name that
  // it could be short for, so its row is left out.
  EXPECT_EQ(Addresses("Address,Town\n9 Mill Road,ELY\n9 Quay Road,Ely\n9 Dale Road,Ashby\n"
                      "9 Main Road,TA\n"),
            "L21:Ely; S11:Mill^Road; P11:9\n"
            "L21:Ely; S11:Quay^Road; P11:9\n"
            "L21:Ashby; S11:Dale^Road; P11:9\n");
}

TEST_F(List, TellsWhatHasAnAddressFromWhatItHas) {
  // A customer that is a building or an institution goes into O11, and the desk or room beside it
  // is dropped. For a person the same kind of text is the house: The Library and a lock-up go into
  // P12. "R/O 47" is written as Rear of 47 there, since it is not house 47 itself. The allotments
  // have nothing but a plot and are missing from the result.
  EXPECT_EQ(Addresses("Customer,Address 1,Address 2,Town,Postcode\n"
                      "Ann Lee,Lock-up 9,Mill Road,Wexcombe,AB1 2CD\n"
                      "Mill Allotments,Plot 9,Mill Road,Wexcombe,\n"
                      "Ann Lee,R/O 47 Eastgate,,Wexcombe,AB1 2CE\n"
                      "Ashby College,Reception,High Street,Wexcombe,\n"
                      "Ashby Castle,clerk of works,Hopton,Wexcombe,\n"
                      "Lyric Theatre,Wardrobe,Mill Road,Wexcombe,\n"
                      "Hopton Transmitter,Canteen,Hopton,Wexcombe,\n"
                      "St Giles' Church,tea garden,Dale Road,Wexcombe,\n"
                      "Ann Lee,The Library,High Street,Wexcombe,\n"),
            "L21:Wexcombe; S11:Mill^Road; C11:AB1 2CD; P12:Lock-up 9\n"
            "L21:Wexcombe; S11:Eastgate; C11:AB1 2CE; P12:Rear of 47\n"
            "L21:Wexcombe; S11:High^Street; O11:Ashby College\n"
            "L21:Wexcombe; L31:Hopton; O11:Ashby Castle\n"
            "L21:Wexcombe; S11:Mill^Road; O11:Lyric Theatre\n"
            "L21:Wexcombe; L31:Hopton; O11:Hopton Transmitter\n"
            "L21:Wexcombe; S11:Dale^Road; O11:St Giles' Church\n"
            "L21:Wexcombe; S11:High^Street; P12:The Library\n");
  // The column for houses holds plots, garages, a table and directions here. Their numbers belong
  // to no house, and one field even has two addresses. Of ten rows the last is the one with a name
  // that a house can have.
  EXPECT_EQ(Addresses("House,Street,Village,Town\n"
                      "Plot 9,,Hopton,Wexcombe\n"
                      "gate past The Yews,Mill Road,,Wexcombe\n"
                      "No. 7 garages,behind Mill Road,Hopton,Wexcombe\n"
                      "Vestry table,Mill Road,,Wexcombe\n"
                      "2 doors up from the inn,Mill Road,,Wexcombe\n"
                      "14 Mill Road and 16 Mill Road,,,Wexcombe\n"
                      "ring before 9,Mill Road,,Wexcombe\n"
                      "Shed 3,Mill Road,,Wexcombe\n"
                      "Key under pot - 50,Mill Road,,Wexcombe\n"
                      "rose cottage,Mill Road,,Wexcombe\n"),
            "L21:Wexcombe; S11:Mill^Road; P12:Rose Cottage\n");
}

// A row that leaves a doubt is no address, and changes.txt says which.
TEST_F(List, LeavesOutWhatItDoesNotUnderstand) {
  // The counterpart of the table of rows that are understood. Small differences decide: "14 Mill
  // Rd, 3" has flat 3 there, but "14 Mill Rd, No 5" may mean another house and stands here.
  // Whoever widens a rule for one table has to see that the other still holds.
  constexpr struct {
    // The reason is a piece of the remark and belongs to the case, as a row left out on wrong
    // grounds would otherwise pass. The kinds are several houses in one row, another address that
    // may hold now, a place without post, directions instead of a name, and words or numbers that
    // nothing explains.
    const char *data_set, *row, *reason;
  } kCases[] = {
      {"LPG", "CA 14 Mill Rd", "nothing tells what CA counts"},
      {"LPG", "opp 14 Mill Rd", "it lies beside 14"},
      {"LPG", "Cottage behind 14 Mill Rd", "it lies beside 14"},
      {"LPG", "next to 14 Mill Rd", "it lies beside 14"},
      {"LPG", "new gate on 14 Mill Rd", "nothing tells what new gate on counts"},
      {"LPG", "\"14 Mill Rd, or 16? ask\"", "or 16? ask leaves it open"},
      {"CAN", "12-14-16 Mill Rd", "are two houses"},
      {"LPG", "\"Barn opposite Dale Farm, Mill Rd\"", "nothing tells which Barn it is"},
      {"LPG", "\"Main hall not the annexe, Mill Rd\"", "nothing tells that Main hall is a house"},
      {"LPG", "\"12, 14 Mill Rd\"", "12, 14 may be several houses"},
      {"LPG", "\"Flats 1 & 2, 14 Mill Rd\"", "1 & 2 may be several flats"},
      {"LPG", "\"15, 17 & 19 Mill Rd\"", "may be several houses"},
      {"LPG", "1 to 12 Mill Rd", "1 to 12 may be several houses"},
      {"LPG", "\"Flats 1 to 3, 14 Mill Rd\"", "may be several flats"},
      {"LPG", "Units 3 & 9 Mill Park", "3 & 9 may be several flats"},
      {"LPG", "\"Flat 1 + Flat 4, 14 Mill Rd\"", "there are several flats"},
      {"LPG", "\"Mrs A. Jones, Mill Rd\"", "it has neither a house nor a firm"},
      {"LPG", "\"Jim Orr, Mill Rd\"", "Jim Orr may be somebody"},
      {"LPG", "Flat 7", "nothing tells its street"},
      {"LPG", "\"Rosetta Holiday Park, Van 33\"", "nothing tells whether Van 33 is a street"},
      {"CAN", "71 Ave", "nothing tells which Ave it is"},
      {"CAN", "22640 #7 Hwy", "nothing tells which Hwy it is"},
      {"DEU", "\"B 213, km 14\"", "it has neither a house nor a firm"},
      {"DEU", "Hauptstr. 5 (jetzt Bergstr. 5)", "jetzt Bergstr. 5 may be meant as well"},
      {"LPG", "SO 218 503", "nothing tells what SO is short for"},
      {"LPG", "Plots 21 & 22 New Road", "Plot 21 is one of several"},
      {"LPG", "\"Plot 14, new estate off Mill Rd\"", "new estate is a street"},
      {"DEU", "Hauptstr. 5 u. 7", "5 & 7 may be several houses"},
      {"DEU", "Hauptstr. 5 od. 7", "7 may be meant as well"},
      {"LPG", "14 Mill Rd / or 22 High St Ashby", "22 High St Ashby may be meant as well"},
      {"LPG", "\"14 Mill Rd ex wife, 9 Mill Rd girlfriend\"", "9 Mill Rd girlfriend may be meant"},
      {"LPG", "\"3rd house past chapel, Nether End\"", "only says where it lies"},
      {"LPG", "\"Yard at Dale Farm, Mill Rd\"", "it is a note"},
      {"LPG", "\"Plot 6, Mill Rd allotments\"", "nothing tells that post comes there"},
      {"LPG", "\"Lock-up 7, Mill Rd\"", "nothing tells that post comes there"},
      {"LPG", "\"Berth 7, Mill Rd\"", "nothing tells that post comes there"},
      {"LPG", "\"Unit 2 or 3, Mill Rd\"", "Unit 2 or 3, Mill Rd leaves it open"},
      {"LPG", "\"Rose Cott + Ivy Cott, Mill Rd\"", "may be either"},
      {"LPG", "Rear of 14 Mill Rd", "nothing tells that post comes there"},
      {"NLD", "perron 2", "nothing tells that post comes there"},
      {"DEU", "Garage 7", "nothing tells that post comes there"},
      {"CAN", "\"14 rue Haute, deux portes, laquelle?\"", "leaves it open"},
      {"LPG", "The Mill or Dale Cottage", "or Dale Cottage may be meant as well"},
      {"LPG", "Tything or Dale Cottage", "may be either"},
      {"LPG", "\"key from the Hills, 4 Mill Rd\"", "4 Mill Rd may be somebody else's"},
      {"DEU", "Hauptstr. 19 o. 21", "o. 21 may be meant as well"},
      {"DEU", "12 rue Nationale", "nothing tells its street"},
      {"LPG", "27 Sand Beds", "nothing tells where its street ends"},
      {"LPG", "\"Ocean Holiday Park, no 41, Nether End\"", "nothing tells what 41 counts"},
      {"LPG", "19 Mill Terrace / 2 Bowling Green", "19 Mill Terrace / 2 Bowling Green are two"},
      {"LPG", "\"14 Mill Rd (home). Work: Unit 4, Dale Estate\"", "are two houses"},
      {"LPG", "\"14 Mill Rd, now at Dale View\"", "now at Dale View may be meant as well"},
      {"LPG", "\"14 Mill Rd\nnow Ashby, 3 High St\"", "3 High St may be meant as well"},
      {"LPG", "14 Mill Lane? Close?", "14 Mill Lane? Close? leaves it open"},
      {"LPG", "14 Mill Lane? no High Street", "leaves it open"},
      {"LPG", "14 Mill (?) Lane", "leaves it open"},
      {"LPG", "14 Mill Rd - actually 41", "actually 41 may be meant as well"},
      {"LPG", "\"14 Mill Rd, maybe 41\"", "maybe 41 may be meant as well"},
      {"LPG", "14 Mill Rd or maybe High St", "or maybe High St may be meant as well"},
      {"AUS", "17/1 Mill Rd - should be 1/17", "should be 1/17 may be meant as well"},
      {"LPG", "\"120, 124 Mill Rd\"", "nothing tells which number is the house's"},
      {"CAN", "118-122 Mill St", "may be two houses, or a flat and its house"},
      {"NZL", "84 3 Mile Rd", "nothing tells which number is the house's"},
      {"CAN", "11 420 rue Haute", "nothing tells which number is the house's"},
      {"LPG", "1.2km past the school", "it is a note"},
      {"LPG", "\"lay-by, meet Ann 9.45\"", "it is a note"},
      {"DEU", "Neubau geg. Hauptstr. 60", "it is a note"},
      {"LPG", "Beach hut 41 'Happy Days'", "'Happy Days' is a street"},
      {"LPG", "\"Mill Lane 14, 112, 118\"", "there are several flats"},
      {"CAN", "7-9 Mill St", "may be two houses, or a flat and its house"},
      {"LPG", "14 Mill Rd - gone to 3 High St", "3 High St may be meant as well"},
      {"LPG", "\"14 Mill Rd, moved 2021 to 3 High St\"", "3 High St may be meant as well"},
      {"NLD", "\"Kerkstr. 5 hs, nu Dorpsweg 7 hs\"", "Dorpsweg 7 hs may be meant as well"},
      {"NLD", "\"Kerkstr. 5, nu Botermarkt 7\"", "Botermarkt 7 may be meant as well"},
      {"DEU", "\"Hauptstr. 5, neue Adr.: Talstr. 7\"", "Talstr. 7 may be meant as well"},
      {"LPG", "\"14 Mill Rd, gone to live with daughter at 3 High St\"", "3 High St may be meant"},
      {"NLD", "Kerkstr. 8 of 18?", "of 18 may be meant as well"},
      {"NLD", "Kerklaan zn", "it has neither a house nor a firm"},
      {"NLD", "De Kuil 1 nr. 316", "nothing tells which number is the house's"},
      {"NLD", "Gracht nabij 284", "it has neither a house nor a firm"},
      {"CAN", "\"14 rue Haute, déménagé au 3 rue Basse\"", "3 rue Basse may be meant as well"},
      {"CAN", "corner Twp Rd 314 and RR 23", "is a house"},
      {"CAN", "\"Hwy 3 E, white house past the inn\"", "Hwy 3 E is a road"},
      {"LPG", "14 Mill Street or Mill Road", "or Mill Road may be meant as well"},
      {"LPG", "\"The white house past the church, Nether End\"", "it is a note"},
      {"NZL", "\"Yacht \"\"Rata\"\", Berth C14\"", "is a street"},
      {"NLD", "\"Kerkstr. 5, per 1 mei Dorpsstr. 7\"", "Dorpsstr. 7 may be meant as well"},
      {"LPG", "Winter: 14 Mill Rd / Summer: 3 High St", "3 High St may be meant as well"},
      {"LPG", "14/2 Mill Rd", "nothing tells which number is the house's"},
      {"LPG", "67 or 69 Mill Rd", "or 69 Mill Rd may be meant as well"},
      {"LPG", "21 Castlegate / 4 High St", "21 Castlegate may be another house"},
      {"LPG", "14 Mill Rd / 3 High St", "3 High St may be meant as well"},
      {"LPG", "14 Mill Rd and 3 High St", "3 High St may be meant as well"},
      {"LPG", "\"14 Mill Rd, now 3 High St\"", "now 3 High St may be meant as well"},
      {"LPG", "\"14 Mill Rd, now 14 High St\"", "now 14 High St may be meant as well"},
      {"LPG", "Plot 14 (now no. 27) Mill Rd", "now no. 27 may be meant as well"},
      {"LPG", "\"14 Mill Rd, new: 3 Castlegate\"", "new: 3 Castlegate may be meant as well"},
      {"LPG", "7 Mill Rd / shop 19 High St", "shop 19 High St may be meant as well"},
      {"LPG", "\"Flat above Boots, High St\"", "it has neither a house nor a firm"},
      {"LPG", "\"14 Mill Rd, Nether End, 22 High St\"", "nothing tells which is its street"},
      {"LPG", "\"14, 15 Mill Rd\"", "nothing tells which number is the house's"},
      {"LPG", "Dale Cottage or 3 Mill Rd?", "or may be meant as well"},
      {"LPG", "14 Mill Rd or 15", "or 15 may be meant as well"},
      {"DEU", "\"Hauptstr. 5, jetzt: Am Markt 2\"", "Am Markt 2 may be meant as well"},
      {"LPG", "\"The Green, Nether End\"", "The Green may be a street or a village"},
      {"LPG", "\"Worships Hill, Hopton\"", "Worships Hill may be a street or a village"},
      {"LPG", "3 Bedroom house Mill Rd", "nothing tells its street"},
      {"LPG", "\"Garage rear of flats, Mill Rd\"", "Garage rear of flats only says where it lies"},
      {"LPG", "Ashby Village", "Ashby Village is a village"},
      {"LPG", "Caravan at back of 10 Mill Rd", "it is a note"},
      {"LPG", "2 miles out Mill Rd", "nothing tells where its street begins"},
      {"LPG", "2 mls out the airport rd", "says more than the name of a street"},
      {"LPG", "100234 Mill Rd", "100234 is no number of a house"},
      {"LPG", "14 Kingsway the last house", "nothing tells where its street ends"},
      {"LPG", "\"1 The Mews, Mill Court bill to 6 High St\"", "nothing tells which house it is"},
      {"CAN", "\"RR 3, Apt 5\"", "nothing tells which house it is"},
      {"LPG", "\"Dale Cottage, Mill Rd, bill to 5 High St\"", "5 High St may be meant as well"},
      {"LPG", "\"Dale Cottage, Mill Lane, 14 High St\"", "nothing tells which is its street"},
      {"LPG", "Mill Lane / High St", "nothing tells which is its street"},
      {"DEU", "\"Standuhr Nr. 2, Dorf 6\"", "nothing tells which is its street"},
      {"AUS", "Lt 3 Mill Rd", "nothing tells what Lt counts"},
      {"AUS", "Shalom markets stall 41", "nothing tells its street"},
      {"LPG", "Plot 31", "nothing tells its street"},
      {"LPG", "\"School Wynd 4, Nether End\"", "nothing tells what School Wynd counts"},
      {"LPG", "5 km past Dorf Inn", "it has neither a house nor a firm"},
      {"DEU", "Hauptstr. 5 / Am Markt 2", "Am Markt 2 may be meant as well"},
      {"LPG", "\"2 Km past school, Mill Rd\"", "nothing tells what Km is short for"},
      {"LPG", "\"Overdale, Nether End, ring bell\"", "nothing tells that Overdale is a house"},
      {"DEU", "Flst. 214/3 Hauptstr.", "nothing tells which is its street"},
      {"DEU", "\"Campingplatz am See, Stellplatz 83\"", "it has neither a house nor a firm"},
      {"DEU", "L 3091 Richtung Dorf", "nothing tells its street"},
      {"LPG", "\"Clock Tower, East Street/West Street\"", "nothing tells which is its street"},
      {"DEU", "\"Haus Sonne, Nr. 12\"", "nothing tells that Haus Sonne is a street"},
      {"DEU", "Neubaugebiet Am Hang Los 14", "nothing tells what Los counts"},
      {"DEU", "Hauptstr. Garagen 1-24", "nothing tells what Garagen counts"},
      {"DEU", "Str. 30", "nothing tells which Str. it is"},
      {"NLD", "\"idem, app 208\"", "it has neither a house nor a firm"},
      {"NLD", "Kerkweg stacaravan 44", "nothing tells what stacaravan counts"},
      {"NLD", "N314 hmp 32", "nothing tells what hmp counts"},
      {"NLD", "\"Kerkstr. 5, oh nee 7\"", "oh nee 7 may be meant as well"},
      {"NLD", "Kerkstr. 14-16", "14-16 may be several houses"},
      {"NLD", "Kerkstr. 5 naar Dorpsweg 7", "naar Dorpsweg 7 may be meant as well"},
      {"LPG", "14 Mill Rd?", "14 Mill Rd? leaves it open"},
      {"LPG", "14 Mill Rd - knocked down 2020", "nobody is there: knocked down 2020"},
      {"LPG", "\"14 Mill Rd (knocked down, no address)\"",
       "nobody is there: knocked down, no address"},
      {"LPG", "\"14 Mill Rd (house sold, gone to a home)\"",
       "nobody is there: house sold, gone to a home"},
      {"LPG", "14 Mill Rd - no such number", "nobody is there: no such number"},
      {"LPG", "14 Mill Rd (old)", "it is an old address"},
      {"CAN", "\"Lot 7, Phase 2\"", "nothing tells that post comes there"},
      {"LPG", "2x Mill Rd", "nothing tells what 2x counts"},
      {"LPG", "14 -> 41 Mill Rd", "leaves it open"},
      {"DEU", "WEA 14", "nothing tells what WEA is short for"},
      {"DEU", "Am Markt", "it has neither a house nor a firm"},
      {"DEU", "Stand 14 Wochenmarkt", "nothing tells that post comes there"},
      {"AUS", "1/2 way down", "it has neither a house nor a firm"},
      {"CAN", "1/2 way down Mill St", "nothing tells where its street begins"},
      {"NLD", "Laan 14-16-18", "14 & 18 may be several houses"},
      {"NLD", "Laan 178 - 182", "178 182 may be several houses"},
      {"NLD", "hal bij spoor 9", "nothing tells that hal bij spoor is a street"},
      {"NLD", "was Kerkstraat 14", "was Kerkstraat is an old address"},
      {"NLD", "box 14", "it has neither a house nor a firm"},
      {"LPG", "2o Mill Rd", "2o has a letter for a digit"},
      {"CAN", "passed away - Jan 17", "it has neither a house nor a firm"},
      {"CAN", "4819 B 51st", "B 51st may have the number of the house"},
      {"CAN", "52 Ave 4811", "Ave 4811 may have the number of the house"},
      {"CAN", "50 Ave and 32 St", "nothing tells which is its street"},
      {"LPG", "\"12, 1st left past the inn\"", "is a street"},
      {"LPG", "45 min drive", "it has neither a house nor a firm"},
      {"CAN", "1 of 3 houses on Mill St", "nothing tells that of is a street"},
      {"DEU", "arbeitet Rathaus 210", "nothing tells that arbeitet Rathaus is a street"},
      {"DEU", "Messegelände Halle 4", "nothing tells what Halle counts"},
      {"NLD", "Laan 24 t/m 28 op het bord", "24 & 28 may be several houses"},
      {"NLD", "dames 24.50", "24.50 is no number of a house"},
      {"LPG", "\"Suite 2/4, Castlegate 103\"", "Castlegate 103 may have the number of the house"},
      {"AUS", "10 m3 wood", "it has neither a house nor a firm"},
      {"AUS", "10 Mill St Ashby & 12 Bank St Hopton", "may be meant as well"},
      {"AUS", "5O Hill St", "5O has a letter for a digit"},
      {"NLD", "Weg 50 & 52", "50-52 may be several houses"},
      {"LPG", "14 Mill Rd - sorry 41", "sorry 41 may be meant as well"},
      {"NZL", "2nd house past the hall", "only says where it lies"},
      {"LPG", "14 Mill Rd / now 24 same road", "now 24 same road may be meant as well"},
      {"LPG", "\"14 Mill Rd (moved to no. 24, same road, Aug 23)\"",
       "moved to no. 24, same road, Aug 23 may be meant as well"},
      {"LPG", "old: 14 Mill Rd", "is an old address"},
      {"LPG", "\"14 Mill Rd, No 5\"", "No 5 may be meant as well"},
      {"LPG", "\"14, no 41, Mill Rd\"", "nothing tells which number is the house's"},
      {"LPG", "14 Mill Rd (now in Dale House)", "now in Dale House may be meant as well"},
      {"LPG", "14 Mill Rd (it's number 41)", "it's number 41 may be meant as well"},
      {"LPG", "14 Mill Rd (shift 1/6 - 9 Dale Dr Ashby)", "9 Dale Dr Ashby may be meant as well"},
      {"LPG", "14 Mill Rd (now 20 Sun St)", "now 20 Sun St may be meant as well"},
      {"LPG", "14 Mill Rd (from 1 Feb: 12 Dale St)", "from 1 Feb: 12 Dale St may be meant as well"},
      {"CAN", "SW of 25-39-22 W2nd", "are two houses"},
      {"LPG", "14 Mill Rd (from March: 12 Dale St)", "from March: 12 Dale St may be meant as well"},
      {"NLD", "Kerkstraat 12 nw. adres per 1-4: Dorpsplein 6",
       "nw. adres per 1-4: Dorpsplein 6 may be meant as well"},
      {"NLD", "\"camping De Kuil, plaats 14\"", "nothing tells that post comes there"},
      {"CAN", "38 J Jordan Rd", "nothing tells where its street begins"},
      {"NZL", "Bag 4", "nothing tells which Bag it is"},
      {"CAN", "\"4 Box, Site 2\"", "nothing tells which Box it is"},
      {"LPG", "14 Mill Rd (moved next door to no 7 when she could)", "may be meant as well"},
      {"LPG", "14 Mill Rd (NEW ADDRESS Hillcrest Ashby)", "Hillcrest Ashby may be meant as well"},
      {"CAN", "27 th St #14", "nothing tells that th St is a street"},
      {"LPG", "14 Mill Rd (moved! now Fern Bank)", "now Fern Bank may be meant as well"},
      {"LPG", "\"21 Mill Rd - no, 27\"", "nothing tells which number is the house's"},
      {"AUS", "3 of 10 Mill St", "nothing tells which house it is"},
      {"LPG", "14 Mill Rd (now living with son at Dale, Ashby)", "may be meant as well"},
      {"LPG", "14 Mill Rd (its Mill St)", "its Mill St may be meant as well"},
      {"LPG", "14 Mill Rd (post to Ann - 9 Dale Rd)", "9 Dale Rd may be meant as well"},
      {"DEU", "Parkplatz an der B 56", "nothing tells which house it is"},
      {"LPG", "Ann Orr's old house", "may have another name now"},
      {"DEU", "Fr. Orr Hauptstr. 5", "nothing tells where its street begins"},
      {"NLD", "\"Flat Anna nr 188, Kerkstraat\"", "nothing tells which is its street"},
      {"NLD", "Kerkstraat 2e woning vd hoek", "it only says where the house lies"},
      {"NLD", "Kerkstraat 12 (per 1-3 Dorpsstraat 50)", "Dorpsstraat 50 may be meant as well"},
      {"NLD", "Kerkstraat 12 (per 1 mei Dorpsstraat 50)", "Dorpsstraat 50 may be meant as well"},
      {"CAN", "\"Dale House, N of Mill Rd\"", "N of Mill Rd only says where it lies"},
      {"LPG", "Mill Farm / Dale Farm", "are two houses"},
      {"LPG", "Ashby / Hopton / Nether End", "are two houses"},
      {"LPG", "Mill Inn car park", "nothing tells that post comes there"},
      {"LPG", "Mill Lane 3 doors up from the inn", "it has neither a house nor a firm"},
      {"LPG", "the blue house on Mill Road", "nothing tells where its street begins"},
      {"LPG", "AB1 2", "it has neither a house nor a firm"},
      {"LPG", "7 Cnr Mill & High St", "nothing tells which is its street"},
      {"NZL", "3/3/88 Mill St", "may have the number of the house"},
      {"AUS", "U2/U3 9 Mill St", "may be several flats"},
      {"CAN", "Road 9", "Road 9 is a road"},
      {"CAN", "\"1,165 Mill St\"", "are two houses"},
      {"CAN", "\"rue Haute 410, 2\"", "may have the number of the house"},
      {"CAN", "Hwy 26 E of Ashby 3 mi and S 1", "only says where it lies"},
      {"CAN", "16-22-39-8 W5M", "are two houses"},
      {"CAN", "12 Mile", "nothing tells that post comes there"},
      {"AUS", "\"Heybridge, 14 Mill Road\"", "it may lie in Heybridge"},
      {"DEU", "Hauptstr. 5 (heißt jetzt Parkstr.)", "Parkstr. may be meant as well"},
      {"NLD", "\"Kerkstraat 12, moet 21a zijn\"", "moet 21a zijn may be meant as well"},
      {"LPG", "Hortonwood 33", "nothing tells whether Hortonwood 33 is a street"},
      {"AUS", "\"15 Mill Road, Hopton\"", "it may lie in Hopton"},
  };
  for (const auto& [data_set, row, reason] : kCases) {
    EXPECT_EQ(Addresses(std::string("Address,Town\n") + row + ",Wexcombe\n", data_set), "") << row;
    // Exactly one remark: a row that is left out has its reason and no second remark on changes
    // made before the doubt was found.
    EXPECT_THAT(report_.remarks, ElementsAre(HasSubstr(reason)));
  }
}

TEST_F(List, TakesNoCountyNorDeniedTownForTheTown) {
  // Leitrim stands in the column for the town and may be the county, with Dromahair as the town or
  // a village. The second row has two numbers with "or" between them. Both go, though the first
  // has a postcode.
  EXPECT_EQ(Addresses("Address,Town,Eircode\n\"5 Main St, Dromahair\",Leitrim,F91 K5Y9\n"
                      "Sea Rd. 12 or 13,Bundoran,\n",
                      "IRL"),
            "");
  EXPECT_THAT(report_.remarks, testing::Contains(HasSubstr("Leitrim may be the county")));
  // "not Wexcombe" denies a town that other rows have, so the name in front of it counts. In the
  // first row the number comes last, behind the town, and is the house all the same.
  EXPECT_EQ(Addresses("Address,Town,Postcode\n\"High St, Wexcombe, No 16\",,\n"
                      "9 High St HOPTON not Wexcombe,,\n5 High St,Hopton,\n7 High St,Wexcombe,\n"),
            "L21:Wexcombe; S11:High^Street; P11:16\nL21:Hopton; S11:High^Street; P11:9\n"
            "L21:Hopton; S11:High^Street; P11:5\nL21:Wexcombe; S11:High^Street; P11:7\n");
  // In the first row the street and the town share one column and are parted behind Road. In the
  // second St belongs to the town's name; cut there, the town would be Peter.
  EXPECT_EQ(Addresses("Address,Town\nRose Cottage,Mill Road Hopton\n9 Mill Road,Burgh St Peter\n"),
            "L21:Hopton; S11:Mill^Road; P12:Rose Cottage\n"
            "L21:Burgh St Peter; S11:Mill^Road; P11:9\n");
  // The address ends with Hopton, but the other rows with the same postcode lie in Wexcombe. The
  // two do not fit together, so the row is left out and not moved to either town.
  EXPECT_EQ(Addresses("Address,Town,Code\n9 Mill St RR 1 Hopton,,B0N 1T0\n"
                      "5 High St,Wexcombe,B0N 1T0\n7 High St,Wexcombe,B0N 1T0\n",
                      "CAN"),
            "L31:Wexcombe; S11:^High^St; C11:B0N 1T0; P11:5\n"
            "L31:Wexcombe; S11:^High^St; C11:B0N 1T0; P11:7\n");
}

// Two letters are short for a name that begins with them, and not for any that has them.
TEST_F(List, KnowsTownsByTheirInitials) {
  // Four rows make Kleinmachnow the most frequent town by far. It begins with a K and has a w in
  // it, so a looser rule would take KW for it.
  const std::string others =
      "Weg 1,14532,Kleinmachnow\nWeg 2,14532,Kleinmachnow\n"
      "Weg 3,14532,Kleinmachnow\nWeg 4,14532,Kleinmachnow\n";
  const std::string list = "Straße,PLZ,Ort\nRing 5,15711,KW\n";
  EXPECT_THAT(Addresses(list + others, "DEU"), testing::Not(HasSubstr("Ring")));
  // One row with the full name and the same postcode is enough to explain KW.
  EXPECT_THAT(Addresses(list + "Weg 6,15711,Königs Wusterhausen\n" + others, "DEU"),
              HasSubstr("L21:Königs Wusterhausen; S11:Ring; C11:15711; P11:5\n"));
}

// An Eircode is one address, and nobody knows which number is right.
TEST_F(List, KnowsThatTwoNumbersWithOnePostcodeAreNone) {
  // 2 and 22 cannot both have W23 C9N4, and either may be the slip, so both rows go. 24 and 24A
  // can be parts of one house and keep the postcode that they share.
  EXPECT_EQ(Addresses("Address,Town,Eircode\n2 Mill Road,Wexcombe,W23 C9N4\n"
                      "22 Mill Road,Wexcombe,W23 C9N4\n24 Mill Road,Wexcombe,W23 C9N5\n"
                      "24A Mill Road,Wexcombe,W23 C9N5\n",
                      "IRL"),
            "L21:Wexcombe; S11:Mill Road; C11:W23 C9N5; P11:24\n"
            "L21:Wexcombe; S11:Mill Road; C11:W23 C9N5; P11:24A\n");
}

TEST_F(List, KeepsTownsThatAnotherOneIsIn) {
  // Both towns end with the name of a country. A British postcode speaks for the first, so Up
  // Holland is kept whole; the second has nothing of the kind and is left out.
  EXPECT_EQ(Addresses("Address,Town,Postcode\n1 Mill Road,Up Holland,AB1 2CD\n"
                      "4 Mill Road,Nerja Spain,\n"),
            "L21:Up Holland; S11:Mill^Road; C11:AB1 2CD; P11:1\n");
  // Ashby has three rows, and North also ends the street just before. The town still keeps its
  // first word, as without it the row would move to another town.
  EXPECT_THAT(Addresses("Address,Suburb,State,Postcode\n"
                        "1 Quay Road,Ashby,WA,6159\n"
                        "3 Quay Road,Ashby,WA,6159\n"
                        "5 Quay Road,Ashby,WA,6159\n"
                        "7 Mill Street North,North Ashby,WA,6159\n",
                        "AUS"),
              HasSubstr("L21:North Ashby; "));
  // Newtown is a village in one row and Wexcombe the town of others. Together they are one name
  // here and must not be split into a village and a town.
  EXPECT_THAT(Addresses("Address,Village,Town,Postcode\n"
                        "1 Quay Road,,Wexcombe,AB1 1DH\n"
                        "3 Quay Road,,Wexcombe,AB1 1DH\n"
                        "5 Quay Road,Newtown,Powys Cross,AB1 1DJ\n"
                        "7 Mill Street,,Newtown Wexcombe,AB1 1DK\n"),
              HasSubstr("L21:Newtown Wexcombe; "));
  // A district has more than one town.
  EXPECT_THAT(Addresses("Address,Village,Town,Postcode\n"
                        "2 Mill Lane,,Wexcombe,GL7 1AA\n"
                        "4 Mill Lane,,Wexcombe,GL7 1AA\n"
                        "6 Quay Road,Ashby,,GL7 4JG\n"),
              HasSubstr("L21:Ashby; S11:Quay^Road"));
  // "The" is short for nothing.
  EXPECT_THAT(Addresses("Address,Town\n2 Mill Lane,Tighes Hill\n4 Mill Lane,The Hill\n"
                        "6 Mill Lane,Tighes Hill\n"),
              HasSubstr("L21:The Hill; S11:Mill^Lane; P11:4\n"));
  // D16 is read as Dublin 16 even behind a street in the same field. EH1 is the first half of a
  // British postcode and takes its row out of the Irish set.
  EXPECT_EQ(Addresses("Address,Town\n2 Main St,\"Ashby, Dublin 6\"\nMill House,Quay Rd D16\n"
                      "4 Main St,Edinburgh EH1\n",
                      "IRL"),
            "L21:Dublin 6; L31:Ashby; S11:Main Street; P11:2\n"
            "L21:Dublin 16; S11:Quay Road; P12:Mill House\n");
  // The two names differ by one letter and 6W has more rows, which would make a slip of 6 among
  // other towns. They are two districts of Dublin, so each stays.
  EXPECT_THAT(Addresses("Address,Town\n2 Main St,Dublin 6W\n4 Main St,Dublin 6W\n"
                        "6 Main St,Dublin 6\n",
                        "IRL"),
              HasSubstr("L21:Dublin 6; S11:Main Street; P11:6\n"));
}

TEST_F(List, KnowsMisspeltTownsByTheOtherRows) {
  // The slips are a missing letter, two swapped ones, one doubled at the end, and a wrong first
  // one. Some rows have a postcode near that of the right town, others none. Wexcomba has CD5
  // instead of AB1 and so counts as a town of its own. Its second row has no postcode and follows
  // the first, not the more frequent name.
  const std::string addresses = Addresses(
      "Address,Town,Postcode\n"
      "1 Quay Road,Wexcombe,AB1 1DH\n"
      "3 Quay Road,Wexcombe,AB1 1DH\n"
      "5 Quay Road,Wexcomb,AB1 1DJ\n"
      "7 Quay Road,Wexcmobe,AB1 1DJ\n"
      "9 Quay Road,Wexcombee,\n"
      "13 Quay Road,Wecxombe,\n"
      "1 Mill Road,Wexcomba,CD5 1DJ\n"
      "3 Mill Road,Wexcomba,\n"
      "11 Quay Road,Wexcombe AB1 lDH,\n"
      "15 Quay Road,Qexcombe,AB1 1DH\n");
  // The semicolon ends the field. Without it the right name would be found too, as it begins with
  // the same letters.
  EXPECT_THAT(addresses, testing::Not(HasSubstr("L21:Wexcomb;")));
  EXPECT_THAT(addresses, HasSubstr("L21:Wexcombe; S11:Quay^Road; C11:AB1 1DJ; P11:7\n"));
  EXPECT_THAT(addresses, HasSubstr("L21:Wexcombe; S11:Quay^Road; P11:9\n"));
  EXPECT_THAT(addresses, HasSubstr("L21:Wexcombe; S11:Quay^Road; P11:13\n"));
  // The typed postcode has a small L where a digit belongs. It is cut from the town but not
  // repaired, so this line has no C11.
  EXPECT_THAT(addresses, HasSubstr("L21:Wexcombe; S11:Quay^Road; P11:11\n"));
  EXPECT_THAT(addresses, HasSubstr("L21:Wexcombe; S11:Quay^Road; C11:AB1 1DH; P11:15\n"));
  EXPECT_THAT(addresses, HasSubstr("L21:Wexcomba; S11:Mill^Road; P11:3\n"));
  EXPECT_THAT(report_.remarks,
              testing::IsSupersetOf({HasSubstr("csv:4: changed Wexcomb to Wexcombe, as in other"),
                                     HasSubstr("csv:10: changed AB1 lDH to nothing")}));
  // One row has the village of the others for its town, or their town for its village.
  EXPECT_EQ(Addresses("Address,Village,Town,Postcode\n"
                      "1 Quay Road,Richard's Castle,Wexcombe,AB1 1DH\n"
                      "3 Quay Road,Richard's Castle,Wexcombe,AB1 1DH\n"
                      "5 Quay Road,,Richard's Cstle,AB1 1DJ\n"
                      "7 Quay Road,Wexcmobe,Ashby,AB1 1DK\n"),
            "L21:Wexcombe; L31:Richard's Castle; S11:Quay^Road; C11:AB1 1DH; P11:1\n"
            "L21:Wexcombe; L31:Richard's Castle; S11:Quay^Road; C11:AB1 1DH; P11:3\n"
            "L21:Richard's Castle; S11:Quay^Road; C11:AB1 1DJ; P11:5\n"
            "L21:Ashby; L31:Wexcombe; S11:Quay^Road; C11:AB1 1DK; P11:7\n");
  // Easton and Eaton differ by a letter, but lie in different districts, AB9 and AB4, and are two
  // towns. The letters NL occur in Neyland, yet the row that has them is left out and not moved
  // there.
  EXPECT_EQ(Addresses("Address,Town,Postcode\n1 Quay Road,Easton,AB9 1DH\n"
                      "3 Quay Road,Easton,AB9 1DH\n5 Mill Road,Eaton,AB4 1DJ\n"
                      "7 Mill Road,NL,\n1 Quay Road,Neyland,AB4 1DK\n3 Quay Road,Neyland,\n"),
            "L21:Easton; S11:Quay^Road; C11:AB9 1DH; P11:1\n"
            "L21:Easton; S11:Quay^Road; C11:AB9 1DH; P11:3\n"
            "L21:Eaton; S11:Mill^Road; C11:AB4 1DJ; P11:5\n"
            "L21:Neyland; S11:Quay^Road; C11:AB4 1DK; P11:1\n"
            "L21:Neyland; S11:Quay^Road; P11:3\n");
  // Each county may have its own.
  EXPECT_THAT(Addresses("Address,Town,Province\n1 Main St,Melford,ON\n3 Main St,Melford,ON\n"
                        "5 Main St,Milford,SK\n",
                        "CAN"),
              HasSubstr("L31:Milford; "));
  // The third name is a slip of the second, which is short for the first.
  EXPECT_THAT(Addresses("Address,Town,Postcode\n1 Quay Road,Southport,AB1 1DH\n"
                        "3 Quay Road,Southport,AB1 1DH\n5 Quay Road,Southport,AB1 1DH\n"
                        "7 Quay Road,S'port,AB1 1DJ\n9 Quay Road,Southp.,AB1 1DJ\n"
                        "11 Quay Road,S'prt,AB1 1DK\n"),
              HasSubstr("L21:Southport; S11:Quay^Road; C11:AB1 1DK; P11:11\n"));
  // The first is short for the second, which is a slip of the others.
  EXPECT_THAT(Addresses("Address,Town,Postcode\n1 Quay Road,Ashby o/S,AB1 1DH\n"
                        "3 Quay Road,Ashby on See,AB1 1DH\n5 Quay Road,Ashby on Sea,AB1 1DJ\n"
                        "7 Quay Road,Ashby on Sea,AB1 1DJ\n9 Quay Road,Ashby on Sea,AB1 1DH\n"),
              testing::StartsWith("L21:Ashby on Sea; S11:Quay^Road; C11:AB1 1DH; P11:1\n"));
  // Both rows have one postcode. The name behind the slash is dropped, so that they lie in the
  // same town.
  EXPECT_THAT(Addresses("Adres,Plaats,Postcode\nKerkstraat 2,Adorf,9774 AA\n"
                        "Kerkstraat 4,Adorf/Beispiel,9774 AA\n",
                        "NLD"),
              testing::Not(HasSubstr("Beispiel")));
  // People write what they hear. With another postcode nearby only a slight slip is one, and a name
  // that several rows have is none, nor is a village of another town.
  const std::string villages = Addresses(
      "Address,Village,Town,Postcode\n"
      "1 Quay Road,Broughton Ferry,Wexcombe,AB1 1DH\n"
      "3 Quay Road,Broughton Ferry,Wexcombe,AB1 1DH\n"
      "1 Mill Road,Broughton Fery,Wexcomeb,AB3 1DH\n"
      "1 High Street,Brimfield,Wexcombe,AB3 1DJ\n"
      "3 High Street,Brimfield,Wexcombe,AB3 1DJ\n"
      "1 Dale Road,Bromfield,Wexcombe,AB3 1DL\n"
      "3 Dale Road,Bromfield,Wexcombe,AB3 1DL\n"
      "5 Dale Road,Brimfeeld,Wexcoomb,AB3 1DN\n"
      "7 Dale Road,Bramfold,Wexcombe,AB1 1DL\n"
      "9 Dale Road,Broughtn Ferry,Ashby,AB3 1DL\n");
  // "Fery" lacks one letter. That is slight enough to be corrected even though its postcode begins
  // with AB3 and those of the right spelling with AB1.
  EXPECT_THAT(villages, HasSubstr("L21:Wexcombe; L31:Broughton Ferry; S11:Mill^Road"));
  // Bromfield and Brimfield are one letter apart as well, but each has two rows, so neither is a
  // slip of the other.
  EXPECT_THAT(villages, HasSubstr("L21:Wexcombe; L31:Bromfield; S11:Dale^Road"));
  // Brimfeeld stands in one row and is closest to Brimfield, which takes it over.
  EXPECT_THAT(villages, HasSubstr("L21:Wexcombe; L31:Brimfield; S11:Dale^Road"));
  // Bramfold is further away from the other names than one slight slip, so it stays as typed.
  EXPECT_THAT(villages, HasSubstr("L21:Wexcombe; L31:Bramfold; S11:Dale^Road"));
  // The same kind of slip as "Fery", but under another town, in which no row has the right
  // spelling. It is left alone.
  EXPECT_THAT(villages, HasSubstr("L21:Ashby; L31:Broughtn Ferry; S11:Dale^Road"));
  // A full postcode lies in one town, and a suburb's in that.
  EXPECT_EQ(Addresses("Address,Town,Postcode\n"
                      "1 Quay Road,Ashby-on-Wold,AB1 1DH\n"
                      "3 Quay Road,Ashby-on-Wold,AB1 1DJ\n"
                      "5 Quay Road,Ashby,AB1 1DH\n"
                      "7 Quay Road,A/by o.W.,AB2 1DH\n"),
            "L21:Ashby-on-Wold; S11:Quay^Road; C11:AB1 1DH; P11:1\n"
            "L21:Ashby-on-Wold; S11:Quay^Road; C11:AB1 1DJ; P11:3\n"
            "L21:Ashby-on-Wold; S11:Quay^Road; C11:AB1 1DH; P11:5\n"
            "L21:Ashby-on-Wold; S11:Quay^Road; C11:AB2 1DH; P11:7\n");
  // The address ends with Sampleton, which the other rows have with this postcode, while the
  // column says Wexcombe, which none of them does. The column loses.
  EXPECT_EQ(Addresses("Address,Suburb,Postcode\n"
                      "1 Quay Road,Sampleton,3999\n"
                      "3 Quay Road,Sampleton,3999\n"
                      "\"5 Quay Road, Sampleton\",Wexcombe,3999\n",
                      "AUS"),
            "L21:Sampleton; S11:Quay^Road; C11:3999; P11:1\n"
            "L21:Sampleton; S11:Quay^Road; C11:3999; P11:3\n"
            "L21:Sampleton; S11:Quay^Road; C11:3999; P11:5\n");
}

// A British postcode has one street, but houses of several streets have the same number.
TEST_F(List, KnowsMisspeltStreetsByTheOtherRows) {
  // Sackvile is corrected within its postcode, but Mill Row and Mill Road may both lie in AB1 1DJ.
  // Alderson has two rows and draws Aldersn to itself, while Anderson and Aldersons can be names
  // in their own right. "Quay Raod" shares its postcode with the right spelling, though the towns
  // differ, and both keep their town.
  EXPECT_EQ(Addresses("Address,Village,Town,Postcode\n"
                      "1 Sackville Street,Nether End,Wexcombe,AB1 1DH\n"
                      "3 Sackvile St,Nethr End,Wexcombe,AB1 1DH\n"
                      "5 Mill Row,Nether End,Wexcombe,AB1 1DJ\n"
                      "7 Mill Road,,Wexcombe,AB1 1DJ\n"
                      "9 Quay Road,,Wexcombe,AB1 1DK\n"
                      "9 Quay Raod,,Wexford Mill,AB1 1DK\n"
                      "1 Alderson Avenue,,Wexcombe,AB1 1DL\n"
                      "3 Alderson Avenue,,Wexcombe,AB1 1DM\n"
                      "5 Anderson Avenue,,Wexcombe,AB1 1DN\n"
                      "7 Aldersn Avenue,,Wexcombe,AB1 1DP\n"
                      "9 Aldersons Avenue,,Wexcombe,AB1 1DQ\n"),
            "L21:Wexcombe; L31:Nether End; S11:Sackville^Street; C11:AB1 1DH; P11:1\n"
            "L21:Wexcombe; L31:Nether End; S11:Sackville^Street; C11:AB1 1DH; P11:3\n"
            "L21:Wexcombe; L31:Nether End; S11:Mill^Row; C11:AB1 1DJ; P11:5\n"
            "L21:Wexcombe; S11:Mill^Road; C11:AB1 1DJ; P11:7\n"
            "L21:Wexcombe; S11:Quay^Road; C11:AB1 1DK; P11:9\n"
            "L21:Wexford Mill; S11:Quay^Road; C11:AB1 1DK; P11:9\n"
            "L21:Wexcombe; S11:Alderson^Avenue; C11:AB1 1DL; P11:1\n"
            "L21:Wexcombe; S11:Alderson^Avenue; C11:AB1 1DM; P11:3\n"
            "L21:Wexcombe; S11:Anderson^Avenue; C11:AB1 1DN; P11:5\n"
            "L21:Wexcombe; S11:Alderson^Avenue; C11:AB1 1DP; P11:7\n"
            "L21:Wexcombe; S11:Aldersons^Avenue; C11:AB1 1DQ; P11:9\n");
  // An Australian postcode covers many streets. Tabbilban has one letter more than Tabilban and
  // the same number, so the rows become one address. Ross and Rose are both names and stay two
  // streets. Wex is read as the town that has this postcode.
  EXPECT_EQ(Addresses("Address,Town,Postcode\n9 Tabilban Street,Wexcombe,3999\n"
                      "9 Tabbilban St,Wexcombe,3999\n"
                      "9 Ross Street,Wexcombe,3999\n9 Rose Street,Wex,3999\n",
                      "AUS"),
            "L21:Wexcombe; S11:Tabilban^Street; C11:3999; P11:9\n"
            "L21:Wexcombe; S11:Ross^Street; C11:3999; P11:9\n"
            "L21:Wexcombe; S11:Rose^Street; C11:3999; P11:9\n");
  // Brgstr. lacks one letter of either Burgstr. or Bergstr. The first has two rows and the second
  // one, so it is read as the first. Bergstr. itself is no slip and stays.
  EXPECT_EQ(Addresses("Straße,Ort\nBurgstr. 5,Altdorf\nBurgstr. 7,Altdorf\nBergstr. 9,Altdorf\n"
                      "Brgstr. 1,Altdorf\n",
                      "DEU"),
            "L21:Altdorf; S11:Burgstraße; P11:5\nL21:Altdorf; S11:Burgstraße; P11:7\n"
            "L21:Altdorf; S11:Bergstraße; P11:9\nL21:Altdorf; S11:Burgstraße; P11:1\n");
}

// Of two names nobody knows which is right, unless a street is called so.
TEST_F(List, LeavesOutWhatMayBeAMisspeltTown) {
  // Sampelham and Samplham have one row each, so nothing tells which is right, and both rows go.
  // For the two spellings of a village it is enough to drop the village, as street and town
  // remain. Wexcomb also has one row against one, but a street in Ashby is named after Wexcombe
  // and decides it.
  EXPECT_EQ(Addresses("Address,Village,Town,Postcode\n"
                      "1 Quay Road,,Sampelham,AB1 1DH\n"
                      "3 Mill Road,,Samplham,AB1 1DJ\n"
                      "5 Mill Road,Nether End,Wexcombe,AB1 1DK\n"
                      "7 Mill Road,Nethr End,Wexcomb,AB1 1DL\n"
                      "9 Wexcombe Road,,Ashby,AB1 1DM\n"),
            "L21:Wexcombe; S11:Mill^Road; C11:AB1 1DK; P11:5\n"
            "L21:Wexcombe; S11:Mill^Road; C11:AB1 1DL; P11:7\n"
            "L21:Ashby; S11:Wexcombe^Road; C11:AB1 1DM; P11:9\n");
  EXPECT_THAT(report_.remarks,
              testing::IsSupersetOf({HasSubstr("2: left out, as Sampelham may be Samplham"),
                                     HasSubstr("Nether End to nothing, as it may be Nethr End")}));
  // But a village that also names a house is another one.
  std::string rows =
      "Address,Village,Town\n1 Mill Road,,Obam\nBrinton Hall,Brinton,Oban\n"
      "3 Mill Road,,Samsung 43 left at no 5\n";
  // Twenty rows make Briston the most frequent village by far, and Brinton is one letter away from
  // it.
  for (int house = 10; house < 30; ++house) {
    rows += std::to_string(house) + " Quay Road,Briston,Oban\n";
  }
  const std::string addresses = Addresses(rows);
  // Brinton Hall stands in the row of Brinton and shows that the village is a place of its own. Of
  // the texts in the column for the town, neither the misspelt one nor the one with a note and a
  // number may reach the set.
  EXPECT_THAT(addresses,
              testing::AllOf(testing::Not(HasSubstr("Obam")), testing::Not(HasSubstr("Samsung")),
                             HasSubstr("L31:Brinton; P12:Brinton Hall")));
  // One postcode may have two villages.
  EXPECT_THAT(Addresses("Straße,PLZ,Ort\nDorfstr. 1,37434,Bilshausen\nDorfstr. 2,37434,Bilshausen\n"
                        "Am Ellerbach 6,37434,Rollshausen\n",
                        "DEU"),
              testing::Not(HasSubstr("L21:Bilshausen; S11:Am Ellerbach")));
  // Both have a road, but those of the misspelt one are misspelt as well.
  EXPECT_THAT(Addresses("Address,Town\n1 Mill Road,Macclesfeild\n2 Macclesfeild Rd,Ashby\n"
                        "3 Mill Road,Macclesfield\n4 Mill Road,Macclesfield\n"
                        "5 Mill Road,Macclesfield\n6 Macclesfield Rd,Ashby\n"),
              HasSubstr("L21:Macclesfield; S11:Mill^Road; P11:1\n"));
  // Of "Hoath" and Howth nobody knows which is right, but "D/L" can't be Dalkey.
  EXPECT_EQ(Addresses("Address,Town\n1 Quay Road,Howth\n2 Quay Road,Howth\n3 Mill Road,Hoath\n"
                      "4 Mill Road,Dalkey\n5 Mill Road,Dalkey\n6 Mill Road,Dun Laoghaire\n"
                      "7 Mill Road,D/L\n",
                      "IRL"),
            "L21:Howth; S11:Quay Road; P11:1\nL21:Howth; S11:Quay Road; P11:2\n"
            "L21:Dalkey; S11:Mill Road; P11:4\nL21:Dalkey; S11:Mill Road; P11:5\n"
            "L21:Dun Laoghaire; S11:Mill Road; P11:6\nL21:Dun Laoghaire; S11:Mill Road; P11:7\n");
  // Without postcodes only the smallest slips are surely one.
  EXPECT_EQ(Addresses("Address,Town\n1 Quay Road,Kerikeri\n2 Quay Road,Kerikeri\n"
                      "3 Mill Road,Karikari\n4 Wood Road,Kerikerri\n5 Wood Road,Kekireri\n"),
            "L21:Kerikeri; S11:Quay^Road; P11:1\nL21:Kerikeri; S11:Quay^Road; P11:2\n"
            "L21:Karikari; S11:Mill^Road; P11:3\nL21:Kerikeri; S11:Wood^Road; P11:4\n"
            "L21:Kerikeri; S11:Wood^Road; P11:5\n");
}

TEST_F(List, KnowsTheTownsOfTheCountry) {
  // Its postcode tells which one a misspelt or shortened name is meant for, but not if there are
  // several, and a name that another region has may be a village here too.
  struct Row {
    // typed holds two fields as they stand in the list: a postcode, a comma, and the town as
    // somebody wrote it.
    std::string_view data, typed, town;
  };
  // Each list has one row, so nothing but the words of the country can tell the town. Hexam
  // becomes Hexham with a postcode in NE46 and stays as typed with one in SA61, where Hexham does
  // not lie. In the same way 2350 turns Armadale into Armidale. Names that are unknown, as
  // Wexcombe is, are kept.
  const Row kRows[] = {{"LPG", "NE46 2EQ,Hexam", "Hexham"},
                       {"LPG", "EH1 1AA,Edinborough", "Edinburgh"},
                       {"LPG", "SA61 1PX,Haverford West", "Haverfordwest"},
                       {"LPG", "RG21 7LJ,B'stoke", "Basingstoke"},
                       {"LPG", "TR18 4AQ,Penzanse", "Penzance"},
                       {"LPG", "HR6 8AA,Lemster", "Leominster"},
                       {"LPG", "NG1 3HX,Nottm", "Nottingham"},
                       {"AUS", "2350,Armadale", "Armidale"},
                       {"AUS", "4350,Toowomba", "Toowoomba"},
                       {"LPG", "SA61 1PX,Hexam", "Hexam"},
                       {"LPG", "SA61 1PX,Marden", "Marden"},
                       {"LPG", "NE46 2EQ,Wexcombe", "Wexcombe"},
                       {"DEU", "73728,Esslingen", "Esslingen"},
                       {"DEU", "02708,Kottmarsdorf", "Kottmarsdorf"},
                       {"DEU", "29221,Zelle", "Celle"},
                       {"LPG", "BL9 0AA,Parry", "Parry"},
                       {"LPG", "HR6,Lemster", "Leominster"},
                       {"NZL", "1071,St Heliers", "St Heliers"},
                       // Towns may look like notes, streets and countries.
                       {"LPG", "SY24 5AT,Bow Street", "Bow Street"},
                       {"LPG", "NR25 7RN,Cley next the Sea", "Cley next the Sea"},
                       {"NZL", "7011,Monaco", "Monaco"},
                       {"DEU", "94154,Neukirchen vorm Wald", "Neukirchen vorm Wald"}};
  for (const Row& row : kRows) {
    // A German street has its number behind it. A number in front, as in the other lists, is not
    // understood there.
    const std::string list = "Address,Postcode,Town\n" +
                             std::string(row.data == "DEU" ? "Mühlweg 12," : "12 High Street,");
    // The semicolon ends the town, so a name with something left behind it would fail.
    EXPECT_THAT(Addresses(list + std::string(row.typed) + "\n", row.data),
                testing::StartsWith("L21:" + std::string(row.town) + ";"))
        << row.typed;
  }
  // A known town is nobody's slip, and it tells that the other one is.
  EXPECT_EQ(Addresses("Address,Town,Postcode\n12 High Street,Keynsham,BS31 1DQ\n"
                      "14 High Street,Kensham,BS31 1DQ\n"),
            "L21:Keynsham; S11:High^Street; C11:BS31 1DQ; P11:12\n"
            "L21:Keynsham; S11:High^Street; C11:BS31 1DQ; P11:14\n");
  EXPECT_THAT(report_.remarks, ElementsAre(HasSubstr("Kensham to Keynsham, as it is spelt")));
  // The town ends with House and stands beside nothing but a rural route. It must neither be taken
  // for a building nor be cut.
  EXPECT_THAT(Addresses("Address,Town,Postcode\nRR 3,Rocky Mountain House,T4T 2A3\n", "CAN"),
              HasSubstr("L31:Rocky Mountain House;"));
  // The county tells the same.
  EXPECT_THAT(Addresses("Address,Town,County\n12 Main Street,Wesport,Mayo\n", "IRL"),
              HasSubstr("L21:Westport;"));
  // So do the postcodes of the other rows, if they all lie in one part of the country. Elsewhere
  // there is a Monkton.
  std::string list = "Address,Town,Postcode\n5 Water St,Monkton,\n";
  // Twenty rows with one postcode in E, so that the list lies in one part of the country.
  for (int number = 1; number <= 20; ++number) {
    list += std::to_string(number) + " Main St,Sussex,E4E 1Y7\n";
  }
  // Monkton itself has no postcode. With the other rows all in one region it is read as the town
  // of that region that sounds like it.
  EXPECT_THAT(Addresses(list, "CAN"), HasSubstr("L31:Moncton; S11:^Water^St"));
  // One row from another region is enough to lose that hint, and the name stays as typed.
  EXPECT_THAT(Addresses(list + "7 Main St,Winnipeg,R3C 1A1\n", "CAN"),
              HasSubstr("L31:Monkton; S11:^Water^St"));
}

TEST_F(List, KnowsItsColumnsByTheirNames) {
  // Names for a column of flats, with one for the house beside it. The check stops at P21 and
  // leaves the rest open, since the word written there may follow the name of the column, such as
  // Unit or Flat.
  for (std::string_view flat :
       {"Unit Number", "ApartmentNumber", "Flat #", "Apt. no", "No of flat"}) {
    const std::string names = std::string(flat) + ",House No.,Street,Town\n";
    EXPECT_THAT(Addresses(names + "2,14,High St,Wexcombe\n"), HasSubstr("P11:14; P21:")) << flat;
  }
  // Each of these names means the number of the house once a street stands beside it, even
  // Flat/House. The check ends with the line, so 14 cannot stand in a field for flats as well.
  for (std::string_view house : {"Street #", "housenumber", "Flat/House", "Civic number"}) {
    const std::string names = std::string(house) + ",Street,Town\n";
    EXPECT_THAT(Addresses(names + "14,High St,Wexcombe\n"), HasSubstr("Street; P11:14\n")) << house;
  }
  // Columns for a whole first line, with the street and its number together. Customer no. holds a
  // 9 in each list, which must not be taken for the house because of its name.
  for (std::string_view line : {"Street & No.", "Straße Nr.", "Billing address (number and street)",
                                "Company address", "Rechnungsadresse Straße", "Factuuradres"}) {
    const std::string names = std::string(line) + ",Town,Customer no.\n";
    EXPECT_THAT(Addresses(names + "14 High St,Wexcombe,9\n"), HasSubstr("Street; P11:14\n"))
        << line;
  }
  EXPECT_THAT(Addresses("Billing Number,Billing Street,Billing City,Billing Company\n"
                        "14,High St,Wexcombe,Salt Ltd\n"),
              HasSubstr("Street; P11:14; O11:Salt Ltd\n"));
  // Of several addresses the first counts.
  EXPECT_THAT(Addresses("Customer no.,Shipping tel,Home street,Home city,Shipping street,"
                        "Shipping city\n"
                        "9,8,14 High St,Wexcombe,2 Mill Rd,Ashby\n"),
              HasSubstr("L21:Wexcombe; S11:High^Street; P11:14\n"));
  // The first address has neither a flat nor a postcode, though the second has both. The expected
  // line ends behind 14, which shows that nothing was mixed in from the other one.
  EXPECT_THAT(Addresses("Work street,Work city,Shipping flat,Shipping street,Shipping city,"
                        "Shipping postcode\n14 High St,Wexcombe,3,2 Mill Rd,Ashby,AB9 1SP\n"),
              HasSubstr("L21:Wexcombe; S11:High^Street; P11:14\n"));
  // The name of the column gives the word for the flat, so the bare 3 becomes Unit^3.
  EXPECT_EQ(Addresses("Address,Unit / buzz,City\n14 High St,3,Wexcombe\n"),
            "L21:Wexcombe; S11:High^Street; P11:14; P21:Unit^3\n");
  // But those of who pays, and of people who live elsewhere, come last.
  EXPECT_EQ(Addresses("Invoice street,Invoice city,Shipping street,Shipping city\n"
                      "14 High St,Wexcombe,2 Mill Rd,Ashby\n14 High St,Wexcombe,,\n"),
            "L21:Ashby; S11:Mill^Road; P11:2\nL21:Wexcombe; S11:High^Street; P11:14\n");
  // Where things are brought counts before who pays, though that column stands first. The address
  // of kin alone is not used, so three rows give two lines.
  EXPECT_EQ(
      Addresses("Bill to,Deliver oil to,Kin address\n\"14 High St, Wexcombe\",\"2 Mill Rd, "
                "Ashby\",\"5 Gas Lane, Louth\"\n,\"4 Mill Rd, Ashby\",\n,,\"5 Gas Lane, Louth\"\n"),
      "L21:Ashby; S11:Mill^Road; P11:2\nL21:Ashby; S11:Mill^Road; P11:4\n");
  // The same names come twice. The first group is taken with its own postcode; a mixture would put
  // High St into the postcode of Mill Rd.
  EXPECT_THAT(Addresses("Street,City,Postcode,Street,City,Postcode\n"
                        "14 High St,Wexcombe,AB9 1SP,2 Mill Rd,Ashby,AB9 1SQ\n"),
              HasSubstr("L21:Wexcombe; S11:High^Street; C11:AB9 1SP; P11:14\n"));
  EXPECT_EQ(Addresses("No.,Street,Town,PC,No.,Street,Town,PC\n"
                      "14,High St,Wexcombe,AB1 2CD,3,Mill Rd,Ashby,AB1 2CE\n"),
            "L21:Wexcombe; S11:High^Street; C11:AB1 2CD; P11:14\n");
  // New counts before old, although the old address stands first.
  EXPECT_EQ(Addresses("Old address,New address,Town\n14 High St,3 Mill Rd,Ashby\n"),
            "L21:Ashby; S11:Mill^Road; P11:3\n");
  // A row without the first address gives the next one, but not with the firm.
  EXPECT_EQ(Addresses("Company,Business Street,Business City,Home Street,Home Street 2,Home City\n"
                      "Salt Ltd,\"Mill Court\n14 High St\",Wexcombe,2 Mill Rd,,Ashby\n"
                      "Salt Ltd,,,2 Mill Rd,Nether End,Ashby\n"),
            "L21:Wexcombe; S11:High^Street; P11:14; P12:Mill Court; O11:Salt Ltd\n"
            "L21:Ashby; L31:Nether End; S11:Mill^Road; P11:2\n");
  EXPECT_THAT(report_.remarks, testing::Contains(HasSubstr("csv:4: changed no first address to")));
  // Shops write it whole and in parts.
  EXPECT_EQ(Addresses("Ship To Street,Ship To Address1,Ship To Address2,Ship To City,Ship To Zip\n"
                      "\"14 High St, Flat 2\",14 High St,Flat 2,Wexcombe,'AB9 1SP\n"),
            "L21:Wexcombe; S11:High^Street; C11:AB9 1SP; P11:14; P21:Flat^2\n");
  EXPECT_THAT(Addresses("Address,PO Box,Town\n,12,Wexcombe\n"), HasSubstr("B11:12\n"));
  EXPECT_THAT(Addresses("Address,Town,P/C\n14 High St,Wexcombe,AB9 1SP\n"), HasSubstr("C11:AB9"));
  // Whose address it is may stand anywhere, and be a word that nobody has listed.
  for (std::string_view names :
       {"First line of address,Second line of address,Town or city",
        "Address (to be checked),Address 2,Town (if known)",
        "What is your address?,What is your flat?,What is your town?",
        "Bill to 1,Bill to 2,Bill to 3", "Adres (huis),Adres (huis) 2,Plaats (huis)",
        "Klantadres,Klantadres 2,Klantplaats", "RECV_STREET,RECV_STREET2,RECV_CITY",
        "Venue address,Venue flat,Event city", "Address Line One,Address Line Two,Town",
        "Adresse du client,Adresse 2,Ville du client"}) {
    // The names of the columns vary and the row does not. A column for mail stands in front, and
    // its name has the word address in it too; it must not be taken for the first line.
    EXPECT_EQ(Addresses("Email address," + std::string(names) +
                        "\nann@example.com,14 High St,Flat 2,Wexcombe\n"),
              "L21:Wexcombe; S11:High^Street; P11:14; P21:Flat^2\n")
        << names;
  }
  // The words in the names tell which parts belong together: the postcode and the town of the
  // address for post go with its box. The second row has nothing there and takes the address for
  // visits, with the town of that one.
  EXPECT_EQ(Addresses("Postadres,Postcode postadres,Plaats postadres,Bezoekadres,Bezoekplaats\n"
                      "Postbus 12,9999 XA,Proefdam,Plein 1940 5,Neerdam\n"
                      ",,,Plein 1940 5,Neerdam\n",
                      "NLD"),
            "L21:Proefdam; C11:9999 XA; B11:12\nL21:Neerdam; S11:Plein 1940; P11:5\n");
  EXPECT_EQ(Addresses("Ship to,Ship to address,Ship to city\nAnn Hill,14 High St,Wexcombe\n"),
            "L21:Wexcombe; S11:High^Street; P11:14\n");
  // Beside a street the Home number is that of the house.
  EXPECT_THAT(Addresses("Home number,Home street,Home town\n14,High St,Wexcombe\n"),
              HasSubstr("P11:14\n"));
  // Beside a whole address, which has its 14 already, the same name stands for a telephone number
  // and is not used.
  EXPECT_THAT(Addresses("Home number,Home address,Home town\n567890,14 High St,Wexcombe\n"),
              HasSubstr("P11:14\n"));
  // Programs write something above the names, and people their own name before the address.
  EXPECT_EQ(Addresses("Export,5,2024\n\nSurname,First name,Address,Town\n"
                      "Hill,Rose,\"Rose Hill, 14 High St\",Wexcombe\n"
                      "Hill,Rose,\"Rose Hill, High St\",Wexcombe\n"),
            "L21:Wexcombe; S11:High^Street; P11:14\n"
            "L21:Wexcombe; S11:High^Street; P12:Rose Hill\n");
  // The names of the columns come a second time below the first row, in plainer words. That row
  // stands above the clearer names and still has to be read.
  EXPECT_THAT(Addresses("Lives at,Where,PC\n14 High St,Wexcombe,AB1 2CD\n"
                        "Address,Town,Postcode\n3 Mill Rd,Wexcombe,AB1 2CE\n"),
              HasSubstr("S11:High^Street; C11:AB1 2CD; P11:14\n"));
  for (std::string_view nameless :
       {"Name,Email address\nAnn,ann@example.com\n",
        "14 High Street,Newtown\n15 Mill Lane,Newtown\n",
        "Hauptstr. 5,Neustadt\nMarkt 7,Neustadt\n",
        "Hill Ltd,Station Road 5,Newtown\nHay Ltd,Mill Lane 7,Newtown\n"}) {
    // No line names the columns of an address clearly enough, and there is no postcode to start
    // from. The run ends with an error instead of a guess. An earlier list without names was read
    // because it had a postcode.
    Addresses(std::string(nameless));
    EXPECT_THAT(report_.error, HasSubstr("expected the names of the columns")) << nameless;
  }
  // A number and a town belong to the address, whatever stands in front of their names.
  EXPECT_EQ(Addresses("Sold to,Property name,Property number,Street,Post town\n"
                      "Ann Sample,The Mill,14,High St,Wexcombe\n"),
            "L21:Wexcombe; S11:High^Street; P11:14; P12:The Mill\n");
  // Farm / House holds the name of a building, so Low Field goes into P12 and the first line of
  // the address is left for the village.
  EXPECT_EQ(
      Addresses("Client,Farm / House,Address 1,Town\nAnn Sample,Low Field,Nether End,Wexcombe\n"),
      "L21:Wexcombe; L31:Nether End; P12:Low Field\n");
  // The size of the farm stands where its name could. It has a number, which must not come before
  // the 14 of the street.
  EXPECT_EQ(Addresses("Client,Farm,Address 1,Town\nAnn Sample,200 acres,14 High St,Wexcombe\n"),
            "L21:Wexcombe; S11:High^Street; P11:14\n");
  // Behind the town there may be notes.
  EXPECT_EQ(Addresses("Address 1,Address 2,Address 3,Address 4\n"
                      "14 High St,Wexcombe,small dog escapes,close gate\n"
                      "5 Rose Hill,Wexcombe,key at Spar,\n"),
            "L21:Wexcombe; S11:High^Street; P11:14\nL21:Wexcombe; S11:Rose Hill; P11:5\n");
  // Irish towns may be called like counties, and an Eircode tells the firm's house.
  EXPECT_EQ(
      Addresses(
          "Customer,Address 1,Address 2,Eircode\nAnn,5 Bohermore,Galway,\nTom,7 Bohermore,Galway,\n"
          "Jim,Dale House,Galway,\nDale School,Loughrea,Co. Galway,H62 AB12\n"
          "Dale Inn,Loughrea,Co. Galway,\nMill Inn,Loughrea,Galway,\n"
          "Tim,\"4 Main St, Loughrea\",Galway,\n",
          "IRL"),
      "L21:Galway; S11:Bohermore; P11:5\nL21:Galway; S11:Bohermore; P11:7\n"
      "L21:Galway; P12:Dale House\n"
      "L21:Loughrea; C11:H62 AB12; O11:Dale School\n"
      "L21:Loughrea; S11:Main Street; P11:4\n");
  // An office of a club stands under House and a count behind the number. Of the two numbers the
  // one that counts nothing is the house.
  EXPECT_EQ(Addresses("House,Number,Street,Town\nSecretary,\"14, 3 pumps\",High St,Wexcombe\n"),
            "L21:Wexcombe; S11:High^Street; P11:14\n");
  // One column may hold a number, a name, a flat, or several of them. "2, 16 regent house" gives a
  // flat, a number and a name. Letters behind a blank are joined to their number: 14A for the
  // house, 2B for the flat. "3 pumps" counts something and is dropped.
  EXPECT_EQ(Addresses("House,Street,Town\n\"Hill House, 14 a\",High St,Wexcombe\n"
                      "\"Rose House, 3 pumps\",High St,Wexcombe\n"
                      "\"2, 16 regent house\",high st,wexcombe\n"
                      "\"Flat 2 b, 18\",High St,Wexcombe\n"),
            "L21:Wexcombe; S11:High^Street; P11:14A; P12:Hill House\n"
            "L21:Wexcombe; S11:High^Street; P12:Rose House\n"
            "L21:Wexcombe; S11:High^Street; P11:16; P12:Regent House; P21:Flat^2\n"
            "L21:Wexcombe; S11:High^Street; P11:18; P21:Flat^2B\n");
  // "flat up steps" stands in the one column that could have a place. It must not become the town,
  // so no line with a town comes out for either row.
  EXPECT_EQ(Addresses("Address,Area,Postcode\n3 Moor Lane,flat up steps,AB1 2CD\n"
                      "5 Moor Lane,,AB1 2CD\n"),
            "");
  EXPECT_EQ(Addresses("Address,Town\n14 High St,wexcombe\n5 Moor Lane,Ashby\n"),
            "L21:Wexcombe; S11:High^Street; P11:14\nL21:Ashby; S11:Moor^Lane; P11:5\n");
  // "Deliver to" holds who gets it, or the address.
  EXPECT_EQ(Addresses("Deliver to,Address 2,Address 3,Postcode\n"
                      "14 High St,Flat 2,Wexcombe,AB1 2CD\n"),
            "L21:Wexcombe; S11:High^Street; C11:AB1 2CD; P11:14; P21:Flat^2\n");
  // The names are those of New Zealand's rural addresses: Rapid holds the number of the house, and
  // RD the delivery round for S11. Road / Box serves two purposes, and the field tells which one
  // is meant in each row.
  EXPECT_EQ(Addresses("Rapid,Road / Box,Locality / side,RD,Mail Town\n"
                      "118,Mill Rd,Newtown,5,Wexcombe\n,PO Box 12,,,Wexcombe\n",
                      "NZL"),
            "L21:Wexcombe; L31:Newtown; S11:RD 5; S21:Mill^Road; P11:118\n"
            "L21:Wexcombe; B11:12\n");
  // Area gives the town if no other column does.
  EXPECT_EQ(Addresses("No.,Street,Area\n14,High St,Wexcombe\n"),
            "L21:Wexcombe; S11:High^Street; P11:14\n");
  // Beside a column for towns the area would be a village, but North is none and is dropped.
  EXPECT_EQ(Addresses("No.,Street,Area,Town\n14,High St,North,Wexcombe\n"),
            "L21:Wexcombe; S11:High^Street; P11:14\n");
  // Regions are no villages, but rows without a town have theirs there.
  EXPECT_EQ(Addresses("No.,Street,Area,Town\n14,High St,Newtown,Wexcombe\n5,Mill Rd,Ashby,\n"),
            "L21:Wexcombe; L31:Newtown; S11:High^Street; P11:14\n"
            "L21:Ashby; S11:Mill^Road; P11:5\n");
  // "House" may hold the first line of an address, and "Road" its second one.
  EXPECT_EQ(Addresses("Customer,House,Village,Where\nA Lee,14 High St,Newtown,Wexcombe\n"),
            "L21:Wexcombe; L31:Newtown; S11:High^Street; P11:14\n");
  // What no name tells, the fields do.
  for (const std::string_view list :
       {"Name,Lives at,Town,Code\nA Lee,14 High St,Wexcombe,AB1 2CD\n",
        "Townland / Street,Village & postcode\n14 High St,Wexcombe AB1 2CD\n",
        "Name,A1,A2,PC\nA Lee,14 High St,Wexcombe,AB1 2CD\n",
        "Dog,Where,Where 2,Area,PC\nRex,14 High St,key under mat,Wexcombe,AB1 2CD\n",
        "Pupil,Home 1,Home 2,Home Code\nA Lee,14 High St,Wexcombe,AB1 2CD\n",
        "Who,Where,PC\nA Lee,\"14 High St, Wexcombe\",AB1 2CD\n",
        "Street,Town,PC,Box\n14 High St,Wexcombe,AB1 2CD,Large\n",
        "Address & postcode\n\"14 High St, Wexcombe, AB1 2CD\"\n",
        "Name,Address,P.O.,PC\nA Lee,14 High St,Wexcombe,AB1 2CD\n",
        "Who,Where,Town,PC\nA Lee,14 High St,Wexcombe,AB1 2CD\nB Lee,Mill,,\nC Lee,Inn,,\n",
        "Who & where,Paid\n\"A Lee, 14 High St, Wexcombe AB1 2CD\",£20\n",
        // Short forms, and names that tell whose number and street it is
        "Job,Hse,Rd,Post Tn,Pcd\n7,14,High St,Wexcombe,AB1 2CD\n",
        "Prem No,Thorofare,Village PC\n14,High St,Wexcombe AB1 2CD\n",
        "Wk,Door,Paid,1st line,2nd line,Postcode\n1,14,x,High St,Wexcombe,AB1 2CD\n",
        "Rhif,Stryd,Tref,Cod Post\n14,High St,Wexcombe,AB1 2CD\n",
        "Cab No,P/U No,P/U Street,Let Town,PC\n3,14,High St,Wexcombe,AB1 2CD\n",
        "Cake,Deliver to,Town / Run no.,Eircode,PC\nLemon,14 High St,Wexcombe,,AB1 2CD\n",
        "Name,Via,Town,Velocity,PC\nA Lee,14 High St,Wexcombe,12.5,AB1 2CD\n",
        "Who,Address,,,PC\nA Lee,14 High St,Wexcombe,,AB1 2CD\n",
        "Property,Street,Nearest town,PC\n1,14 High St,Wexcombe,AB1 2CD\n",
        "Parent 1,P1 Hse,P1 Road,P1 Town,P1 PC,Parent 2\nA Lee,14,High St,Wexcombe,AB1 2CD,B Lee\n",
        "Keeper,Keeper No,Keeper St,Keeper Area,Kpr PC\nA Lee,14,High St,Wexcombe,AB1 2CD\n",
        "Tree,Height,Client at,On Rd?,Town,PC,Pays\nOak,9,14 High St,N,Wexcombe,AB1 2CD,cash\n",
        "Owner,Steading,Address 2,Address 3,PC\nA Lee,14 High St,,Wexcombe,AB1 2CD\n",
        // Nobody is at two addresses: the postcode's is the one before it.
        "Late of,Next of kin at,PC\n\"3 Mill Rd, Ashby\",\"14 High St, Wexcombe\",AB1 2CD\n",
        "Rm,Arr,Car,Guest,Home addr,Town,PC\n3,4 Jul,VW,A Lee,14 High St,Wexcombe,AB1 2CD\n",
        "Let,Town,Code,L/L Address\n14 High St,Wexcombe,AB1 2CD,\"3 Mill Rd, Ashby\"\n",
        "Name,Address,Contact,PC\nA Lee,\"14 High St, Wexcombe\",Tom Orr,AB1 2CD\n"
        "B Lee,\"14 High St, Wexcombe\",Tom Orr,AB1 2CD\n"}) {
    // The same line is expected throughout, so a name, a count or a place taken from a column
    // beside the address shows at once. Where the names of the columns are short or strange, the
    // street, the town and the postcode in the fields have to show which they are.
    EXPECT_EQ(Addresses(list), "L21:Wexcombe; S11:High^Street; C11:AB1 2CD; P11:14\n") << list;
  }
  // The team has a name that could be a town's, and it is the same in both rows. It stands before
  // the street, and the town is the column behind it.
  EXPECT_EQ(Addresses("Name,Team,Address 1,Address 2,PC\nA Lee,Ashby,14 High St,Wexcombe,AB1 2CD\n"
                      "B Lee,Ashby,16 High St,Wexcombe,AB1 2CD\n"),
            "L21:Wexcombe; S11:High^Street; C11:AB1 2CD; P11:14\n"
            "L21:Wexcombe; S11:High^Street; C11:AB1 2CD; P11:16\n");
  // The numbers count lockers. The addresses have a house name and no number, so nothing in them
  // would contradict a wrong one.
  EXPECT_EQ(
      Addresses("Locker No,Address,Grade,PC\n3,\"Rose House, Wexcombe\",Gold,AB1 2CD\n"
                "8,\"Hill House, Wexcombe\",Gold,AB1 2CD\n"),
      "L21:Wexcombe; C11:AB1 2CD; P12:Rose House\nL21:Wexcombe; C11:AB1 2CD; P12:Hill House\n");
  // Castlegate has no word that makes it a street, so the shortened names of the columns have to
  // tell. Keeper stands before all four and thus changes nothing about what they hold.
  EXPECT_EQ(
      Addresses("Keeper No,Keeper Rd,Keeper Twn,Keeper P/c\n14,Castlegate,Wexcombe,AB1 2CD\n"),
      "L21:Wexcombe; S11:Castlegate; C11:AB1 2CD; P11:14\n");
  // The one postcode in the row belongs to the address of the kin. The person's own line has to
  // stay without it.
  EXPECT_EQ(Addresses("Name,Address,Town,Next of kin,Kin address,Kin town,Kin PC\n"
                      "A Lee,14 High St,Wexcombe,B Lee,3 Mill Rd,Ashby,AB9 1SP\n"),
            "L21:Wexcombe; S11:High^Street; P11:14\n");
  // Several rows tell towns and the numbers of houses, but not how many eggs somebody wants.
  std::string several = "Eggs,Lives,Quay,Cove,PC\n";
  // The first number in each row is one of eggs and is 6 or 12 throughout. The second varies as
  // houses do, and so it is taken, though neither column is named after a number.
  for (const char* row : {"6,3,Mill Rd", "6,14,High St", "12,8,Mill Rd", "6,21,Mill Rd",
                          "6,30,High St", "12,6,High St", "6,17,Mill Rd", "6,2,High St"}) {
    several.append(row).append(",Wexcombe,AB1 2CD\n");
  }
  EXPECT_THAT(Addresses(several),
              HasSubstr("L21:Wexcombe; S11:High^Street; C11:AB1 2CD; P11:14\n"));
  // Where a column is called so, the one beside the street is not taken for it.
  std::string counted = "Keeper No,ID,Keeper Rd,Keeper Twn\n";
  // Nine rows with numbers that fall from 83 to 27 and an ID that rises from 1 to 9 beside them.
  // The street's first letter comes from adding the row to the character before A. Row 2 gets
  // Bshby Rd, and 90 - 7 * 2 makes its house 76.
  for (int row = 1; row <= 9; ++row) {
    counted += std::to_string(90 - 7 * row) + "," + std::to_string(row) + "," +
               static_cast<char>('@' + row) + "shby Rd,Wexcombe\n";
  }
  EXPECT_THAT(Addresses(counted), HasSubstr("S11:Bshby^Road; P11:76\n"));
  // Swaps the names of the first two columns, so that Lives now stands above the eggs.
  several.replace(0, several.find(",Quay"), "Lives,Eggs");
  // Starts at the first row below the names and steps behind one line break after the other. As
  // the last row ends with one too, the last step lands on the end of the text and the loop stops.
  for (size_t at = several.find('\n') + 1; at < several.size(); at = several.find('\n', at) + 1) {
    const size_t eggs = several.find(',', at) + 1;
    // Puts a 6 into the second field of each row. Now one column has two values and the other a
    // single one, and neither looks like the numbers of houses.
    several.replace(eggs, several.find(',', eggs) - eggs, "6");
  }
  EXPECT_EQ(Addresses(several), "");
  // Nr in front of the village and the town does not take them away: they are used as the village
  // and the town, and the name of the holding is the house.
  EXPECT_EQ(
      Addresses(
          "Farmer,Holding,Nr Village,Nr Town,PC\nA Lee,Rose Cottage,Ashby,Wexcombe,AB1 2CD\n"),
      "L21:Wexcombe; L31:Ashby; C11:AB1 2CD; P12:Rose Cottage\n");
  EXPECT_EQ(Addresses("Mob,Site,PC\n1,\"Rose Farm, Ashby\",AB1 2CD\n2,\"Inn, Ashby\",AB1 2CE\n"
                      "3,\"The Barn, Mill Rd, Ashby\",AB1 2CF\n"),
            "L21:Ashby; C11:AB1 2CD; P12:Rose Farm\nL21:Ashby; C11:AB1 2CE; P12:Inn\n"
            "L21:Ashby; S11:Mill^Road; C11:AB1 2CF; P12:The Barn\n");
  EXPECT_EQ(Addresses("Where,Town/Village\nRose Farm,Ashby\nMill House,Ashby\n14 High St,Ashby\n"),
            "L21:Ashby; P12:Rose Farm\nL21:Ashby; P12:Mill House\n"
            "L21:Ashby; S11:High^Street; P11:14\n");
  EXPECT_EQ(Addresses("Address,Village,Nr\n14 High St,,Wexcombe\n2 Mill Rd,Ashby,Wexcombe\n"
                      "3 Mill Rd,Ashby,Wexcombe\n4 Mill Rd,Ashby,Wexcombe\n5 Mill Rd,,Louth\n"),
            "L21:Wexcombe; S11:High^Street; P11:14\n"
            "L21:Wexcombe; L31:Ashby; S11:Mill^Road; P11:2\n"
            "L21:Wexcombe; L31:Ashby; S11:Mill^Road; P11:3\n"
            "L21:Wexcombe; L31:Ashby; S11:Mill^Road; P11:4\nL21:Louth; S11:Mill^Road; P11:5\n");
  // RR 42 and Twp Rd 322 are roads with a number in their name here, with the house in front. In
  // "9 50 St" the second number is the street. The name of the first column tells none of this.
  EXPECT_EQ(
      Addresses("Sign,Town\n31115 RR 42,Ashby\n5214 Twp Rd 322,Ashby\n9 50 St,Ashby\n", "CAN"),
      "L31:Ashby; S11:^RR 42; P11:31115\nL31:Ashby; S11:^Township Road 322; P11:5214\n"
      "L31:Ashby; S11:^50^St; P11:9\n");
  // A townland needs no street and no number. Its name goes into P12, and the town alone stands
  // before it.
  EXPECT_EQ(Addresses("Townland,Addr 2,Town\nPrizon,,Balla\nReen,,Balla\n", "IRL"),
            "L21:Balla; P12:Prizon\nL21:Balla; P12:Reen\n");
  // 0745 is a time, as its column says, and must not come before the 14 of the address.
  EXPECT_EQ(Addresses("P/U time,P/U point,Town\n0745,14 High St,Ashby\n"),
            "L21:Ashby; S11:High^Street; P11:14\n");
  EXPECT_EQ(Addresses("Stop,Hse #,St/Ave,City\n2,14,High St,Ashby\n", "CAN"),
            "L31:Ashby; S11:^High^St; P11:14\n");
  EXPECT_EQ(Addresses("Pupil,P/U,Hrs\nAnn,\"14 High St, Ashby\",2\n"),
            "L21:Ashby; S11:High^Street; P11:14\n");
  // RAPID in front of the number names the kind of number. It is dropped and is no name of a
  // house.
  EXPECT_EQ(Addresses("House,Road,Town\nRAPID 312,High Road,Ashby\n", "NZL"),
            "L21:Ashby; S21:High^Road; P11:312\n");
  EXPECT_EQ(Addresses("Village,Address 2,Town\nAshby,14 High St,Wexcombe\n"),
            "L21:Wexcombe; L31:Ashby; S11:High^Street; P11:14\n");
  // Lines have any name, and the next ones may be half full of notes.
  EXPECT_EQ(Addresses("Del 1,Del 2,Town\nRose Cottage,Mill Rd,Ashby\n14 High St,,Ashby\n"
                      "Mill House,High St,Ashby\n"),
            "L21:Ashby; S11:Mill^Road; P12:Rose Cottage\nL21:Ashby; S11:High^Street; P11:14\n"
            "L21:Ashby; S11:High^Street; P12:Mill House\n");
  EXPECT_EQ(Addresses("Deliver to,cont,Town\n14 High St,ring first,Ashby\n16 High St,SWAP,Ashby\n"
                      "Mill House,Mill Rd,Ashby\n18 High St,,Ashby\n"),
            "L21:Ashby; S11:High^Street; P11:14\nL21:Ashby; S11:High^Street; P11:16\n"
            "L21:Ashby; S11:Mill^Road; P12:Mill House\nL21:Ashby; S11:High^Street; P11:18\n");
  // Those of somebody else, and a round, are none of them.
  EXPECT_EQ(Addresses("Deliver to,Kin,Address,Town\nAnn Lee,5 Mill Rd,14 High St,Ashby\n"),
            "L21:Ashby; S11:High^Street; P11:14\n");
  // The columns for jobs hold addresses as well and stand first. Lives is the one that tells where
  // the person is, so both rows give Gas Lane.
  EXPECT_EQ(Addresses("Job 1,Job 2,Lives,Town\n14 High St,,5 Gas Lane,Ashby\n"
                      "Rose Cottage,Mill Rd,7 Gas Lane,Ashby\n"),
            "L21:Ashby; S11:Gas^Lane; P11:5\nL21:Ashby; S11:Gas^Lane; P11:7\n");
  // A round may be named after a street. Beside a complete address neither that nor North is a
  // second line of it.
  EXPECT_EQ(Addresses("Address,Round,Town\n14 High St,Mill Rd,Ashby\n16 High St,North,Ashby\n"),
            "L21:Ashby; S11:High^Street; P11:14\nL21:Ashby; S11:High^Street; P11:16\n");
  // House and Road hold different things from row to row. After a street with its number the
  // second column has a village; after a name or a numbered cottage it has the street.
  EXPECT_EQ(Addresses("House,Road,Town\n14 High St,Newtown,Wexcombe\n2 Gas Cottages,Kidgate,Louth\n"
                      "The Barn,Mill Rd,Wexcombe\n"),
            "L21:Wexcombe; L31:Newtown; S11:High^Street; P11:14\n"
            "L21:Louth; S11:Kidgate; P12:2 Gas Cottages\n"
            "L21:Wexcombe; S11:Mill^Road; P12:The Barn\n");
  // Without a column for the town, one for villages holds it, or the line before that.
  EXPECT_EQ(Addresses("Address,Village\n14 High St,Wexcombe\n16 High St,Wexcombe\n"),
            "L21:Wexcombe; S11:High^Street; P11:14\n"
            "L21:Wexcombe; S11:High^Street; P11:16\n");
  // In the first row the village is empty and the town stands behind the street. In the second the
  // address has that town again, so the other column is a village and not a second town.
  EXPECT_EQ(
      Addresses("Address,Village\n\"14 High St, Wexcombe\",\n\"2 Mill Rd, Wexcombe\",Ashby\n"),
      "L21:Wexcombe; S11:High^Street; P11:14\n"
      "L21:Wexcombe; L31:Ashby; S11:Mill^Road; P11:2\n");
  // What stands beside a house may be counted.
  EXPECT_EQ(Addresses("Unit / Bldg,No,Street,Suburb\n2 outdoor spas,14,High St,Wexcombe\n"
                      "25m pool,16,High St,Wexcombe\n2,18,High St,Wexcombe\n",
                      "AUS"),
            "L21:Wexcombe; S11:High^Street; P11:14\n"
            "L21:Wexcombe; S11:High^Street; P11:16\n"
            "L21:Wexcombe; S11:High^Street; P11:18; P41:Unit^2\n");
  EXPECT_EQ(Addresses("Property,Street,Suburb\n30 ft ladder,14 High St,Wexcombe\n", "AUS"),
            "L21:Wexcombe; S11:High^Street; P11:14\n");
  // Any order will do.
  EXPECT_THAT(Addresses("Town,Street,Number,House name,Flat\nWexcombe,High St,14,The Mill,3\n"),
              HasSubstr("S11:High^Street; P11:14; P12:The Mill; P21:Flat^3\n"));
  // So may several uses of one column.
  EXPECT_THAT(Addresses("Address,Suburb / RD,Town\n14 High St,RD 2,Wexcombe\n", "NZL"),
              HasSubstr("S11:RD 2; S21:High^Street"));
  // A street stands in the column for boxes, and the name before it is then that of a house. In
  // the other row the field is a number with a blank in it, which is a box.
  EXPECT_EQ(Addresses("Address,PO Box,Town\nMill Inn,30 High St,Wexcombe\n,12 34,Wexcombe\n"),
            "L21:Wexcombe; S11:High^Street; P11:30; P12:Mill Inn\nL21:Wexcombe; B11:1234\n");
  // The street may be spread over several columns.
  EXPECT_THAT(
      Addresses("Number,Street name,Street type,Street direction,Town\n14,Main,St,N,Wexcombe\n"),
      HasSubstr("S11:Main^Street^North; P11:14"));
  // The type has a column before the name, and the two are joined in that order. No caret parts
  // them in this set, as its type would stand behind the name.
  EXPECT_THAT(Addresses("Number,Street type,Street name,Municipality\n14,Rue,Haute,Wexcombe\n"),
              HasSubstr("S11:Rue Haute; P11:14"));
  // The letter and the addition follow the caret together, with a dash between them.
  EXPECT_THAT(Addresses("Straat,Huisnummer,Huisletter,Toevoeging,Plaats\n"
                        "Plein 1940,5,A,2,Proefdam\n",
                        "NLD"),
              HasSubstr("P11:5^A-2\n"));
}

// Whatever a column is called, its place and its fields tell what it can be.
TEST_F(List, KnowsItsColumnsByTheirPlaces) {
  // Four headings for the same five columns: with a title above, with gaps, with odd words, and
  // almost empty. The street and the postcode are found by their fields, and the town is what
  // stands between them. The first column counts the rows and the last says yes or no, so neither
  // may get into the address.
  for (const char* names :
       {"Tuesday round\nRnd,Gaff,Whatnot,PC,Paid?", "Windows 2024,,,\nRnd,Gaff,,PC,Paid?",
        "Rnd,On,Whatnot,Pcode,£", ",,,,Sent"}) {
    EXPECT_EQ(Addresses(std::string(names) + "\n1,14 High St,Wexcombe,AB1 2CD,Y\n"
                                             "2,5 Mill Rd,Ashby,AB1 2CE,N\n"),
              "L21:Wexcombe; S11:High^Street; C11:AB1 2CD; P11:14\n"
              "L21:Ashby; S11:Mill^Road; C11:AB1 2CE; P11:5\n")
        << names;
  }
  // Right behind the street towns must recur, sound like some, and be the same for a whole street,
  // as other things stand there.
  using Fields = std::array<std::string_view, 4>;
  // Makes a list of four rows, two in High St and two in Mill Rd, with the text to be judged
  // behind the street. The houses are 14, 13, 12 and 11, which fall, unlike the count of the rows
  // in the first column.
  const auto read = [this](const Fields& fields) {
    std::string list = "Rnd,Hse,On,Whatnot\n";
    for (size_t row = 0; row < fields.size(); ++row) {
      list.append(std::to_string(row)).append(",1").append(std::to_string(4 - row));
      list.append(row < 2 ? ",High St," : ",Mill Rd,").append(fields[row]).append("\n");
    }
    const std::string addresses = Addresses(list);
    return report_.error.empty() ? addresses : "";  // which leaves the last set
  };
  // Each street has one town, and each town comes twice. This is the pattern that has to be
  // accepted; row 1 is the one with house 13.
  EXPECT_THAT(read({"Wexcombe", "Wexcombe", "Ashby", "Ashby"}),
              HasSubstr("L21:Wexcombe; S11:High^Street; P11:13\n"));
  // Each group breaks a condition. Some are notes, people or marks. Some are the same for a whole
  // street and yet no places. One has names of places that recur but change within High St, and
  // the last has four places that come once each.
  for (const Fields& others : {Fields{"Porch", "Side gate", "Porch", "Porch"},
                               {"Tom Orr", "Ann Lee", "Tom Orr", "Ann Lee"},
                               {"Mum", "Ring first", "2 dogs", "Mum"},
                               {"Y", "N", "Y", "Y"},
                               {"Soft", "Soft", "Veg", "Veg"},
                               {"Ford", "Ford", "Seat", "Seat"},
                               {"Everton", "Burnley", "Everton", "Burnley"},
                               {"Ashton", "Burton", "Hopton", "Norton"}}) {
    EXPECT_EQ(read(others), "") << others[0];
  }
  // Each name has a word for a part of an address in it, city, area or place, but means something
  // else as a whole. What stands below must not become a town.
  for (const char* name : {"Electricity", "Area manager", "Birthplace"}) {
    const std::string list = "Address," + std::string(name) + "\n14 High St,Orr\n5 Mill Rd,Lee\n";
    EXPECT_EQ(Addresses(list), "") << name;
  }
  // Between a street and its postcode anything else is a town, but for these.
  for (const char* other : {"Hill Ltd", "Tue B", "Ann Lee", "2 dogs", "porch"}) {
    const std::string list = "Gaff,Whatnot,Pcode\n14 High St," + std::string(other) + ",AB1 2CD\n";
    // The row may be written with its street and postcode, as these are enough. The odd text in
    // the middle must not appear.
    EXPECT_THAT(Addresses(list), testing::Not(HasSubstr(other))) << other;
  }
  // The towns come once each and no postcode follows, so the fields alone would not do. The name
  // of the column decides, though it is misspelt, shortened or no more than a hint.
  for (const char* names : {"Gaff,Subrb", "Waar,Woonpl.", "Lives at,Near"}) {
    EXPECT_EQ(Addresses(std::string(names) + "\n14 High St,Louth\n5 Mill Rd,Hull\n"),
              "L21:Louth; S11:High^Street; P11:14\nL21:Hull; S11:Mill^Road; P11:5\n")
        << names;
  }
  // The column called Revier holds the postcode and the town together, and the digits show it. The
  // telephone column has small numbers, which must not be taken for houses.
  EXPECT_EQ(Addresses("Wer;Wohin;Revier;Tel.\nOtt;Lindenweg 5;01067 Neudorf;1\n"
                      "Kuhn;Dorfweg 7;01069 Weißbach;2\n",
                      "DEU"),
            "L21:Neudorf; S11:Lindenweg; C11:01067; P11:5\n"
            "L21:Weißbach; S11:Dorfweg; C11:01069; P11:7\n");
  // In a short list a "31a" tells the houses from ages.
  const std::string numbers = "9,Mill Rd,Ashby\n7,High St,Ashby\n31a,High St,Ashby\n";
  // Nobody is 31a years old, so the letter makes the whole column one of houses, also for the 7
  // that has none.
  EXPECT_THAT(Addresses("Gaff,Road,Town\n" + numbers), HasSubstr("S11:High^Street; P11:7\n"));
  // The same list is cut off before the row with the letter. 9 and 7 may be anything again, and no
  // row has a house.
  EXPECT_EQ(Addresses("Gaff,Road,Town\n" + numbers.substr(0, numbers.find("31a"))), "");
  EXPECT_EQ(Addresses("Apt.,Block/Street,D.,Owner\nApt 4,22 Mill Rd,Dublin 7,Lee\n"
                      "Apt 5,22 Mill Rd,Dublin 7,Orr\n",
                      "IRL"),
            "L21:Dublin 7; S11:Mill Road; P11:22; P21:Apartment 4\n"
            "L21:Dublin 7; S11:Mill Road; P11:22; P21:Apartment 5\n");
  // Neither is "1e" a house, nor a row with an address one of names, though "n" may be a number.
  EXPECT_EQ(Addresses("Who + where,When,1e hulp\n\"Ann Lee, 14 High St, Wexcombe\",Fri,n\n"
                      "\"Tom Orr, 5 Mill Rd, Ashby\",Sat,n\n"),
            "L21:Wexcombe; S11:High^Street; P11:14\nL21:Ashby; S11:Mill^Road; P11:5\n");
  // An "Estate" may be a street or, beside streets, a place.
  EXPECT_EQ(Addresses("Hse,Ave/Dr,Estate\n14,High St,Wexcombe\n5,Mill Rd,Wexcombe\n"),
            "L21:Wexcombe; S11:High^Street; P11:14\nL21:Wexcombe; S11:Mill^Road; P11:5\n");
  // Nor are there places beside whole addresses.
  EXPECT_EQ(
      Addresses("Drop addr / postcode,Leave where?\n\"14 High St, Wexcombe AB1 2CD\",Porch\n"),
      "L21:Wexcombe; S11:High^Street; C11:AB1 2CD; P11:14\n");
  EXPECT_EQ(Addresses("Gaff,Folks' place\n\"14 High St, Wexcombe\",\"5 Mill Rd, Ashby\"\n"),
            "L21:Wexcombe; S11:High^Street; P11:14\n");
}

// Somebody typed a field too many, forgot one, or took one for its neighbour.
TEST_F(List, PutsFieldsBackThatStandBesideTheirColumns) {
  // Nine columns. The first three rows are in order and show what each column holds; the others
  // are measured by them.
  std::string list = "Ref,Surname,Flat,No.,Street,Village,Town,Postcode,Paid\n";
  // Row 4 has an empty field too many near the front, so what follows stands one column to the
  // right. Row 5 lacks one there and has a gap before the last field instead. In row 6 the town
  // and the postcode have changed places.
  for (const char* row :
       {"1,Orr,,2,Mill Rd,,Wexcombe,AB1 2CD,y", "2,Lee,Flat 1,14,High St,Ashby,Wexcombe,AB1 2CE,y",
        "3,Hay,,5,Mill Rd,,Wexcombe,AB1 2CD,y", "4,,Reed,,16,High St,Ashby,Wexcombe,AB1 2CE,y",
        "5,,18,High St,Ashby,Wexcombe,AB1 2CE,,y", "6,Dale,,7,Mill Rd,,AB1 2CD,Wexcombe,y"}) {
    list.append(row).append("\n");
  }
  EXPECT_EQ(Addresses(list),
            "L21:Wexcombe; S11:Mill^Road; C11:AB1 2CD; P11:2\n"
            "L21:Wexcombe; L31:Ashby; S11:High^Street; C11:AB1 2CE; P11:14; P21:Flat^1\n"
            "L21:Wexcombe; S11:Mill^Road; C11:AB1 2CD; P11:5\n"
            "L21:Wexcombe; L31:Ashby; S11:High^Street; C11:AB1 2CE; P11:16\n"
            "L21:Wexcombe; L31:Ashby; S11:High^Street; C11:AB1 2CE; P11:18\n"
            "L21:Wexcombe; S11:Mill^Road; C11:AB1 2CD; P11:7\n");
  EXPECT_THAT(report_.remarks,
              Contains(HasSubstr("fields beside their columns to the right ones")));
}

// "No." counts the rows, unless no other column has the numbers of the houses.
TEST_F(List, TakesNoNumberOfARowForAHouse) {
  // No. rises by one from row to row, and two of the addresses have a number of their own, so it
  // counts the rows. The Mill has none, and must not get the 2 from there.
  EXPECT_EQ(Addresses("No.,Name,Address,Town\n1,Ann,14 High St,Wexcombe\n2,Tom,The Mill,Wexcombe\n"
                      "3,Eve,16 High St,Wexcombe\n"),
            "L21:Wexcombe; S11:High^Street; P11:14\n"
            "L21:Wexcombe; P12:The Mill\n"
            "L21:Wexcombe; S11:High^Street; P11:16\n");
  EXPECT_EQ(Addresses("Nr.;Name;Stra\u00DFe;Hausnr.;Ort\n1;Ann;Lindenweg;14;Neudorf\n", "DEU"),
            "L21:Neudorf; S11:Lindenweg; P11:14\n");
  // 67 is the name of the avenue and not a house in front of it. The 14 from the first column is
  // needed and is taken.
  EXPECT_EQ(Addresses("No,Street,City\n14,67 Avenue NW,Wexcombe\n", "CAN"),
            "L31:Wexcombe; S11:^67^Ave^NW; P11:14\n");
  EXPECT_EQ(Addresses("Plot,No.,Street,Town\nA1,14,High St,Wexcombe\n"),  // of an allotment
            "L21:Wexcombe; S11:High^Street; P11:14\n");
  // Numbers of houses rise within a street only.
  std::string members = "No.,Street,Town\n";
  // Nine rising numbers with gaps, at first all in one street.
  for (const char* number : {"2", "5", "6", "9", "11", "12", "17", "20", "21"}) {
    members.append(number).append(",").append("Mill Rd,Wexcombe\n");
  }
  EXPECT_THAT(Addresses(members), HasSubstr("P11:17"));
  // Changes Mill into Ashby, Bshby and so on, one letter further in each row, so that each number
  // has a street of its own. The search goes on from the place just changed. The new text has no
  // Mill in it, so the loop moves on and ends after the last row.
  for (size_t at = members.find("Mill"), i = 0; at != members.npos; at = members.find("Mill", at)) {
    members.replace(at, 4, std::string(1, static_cast<char>('A' + i++)) + "shby");
  }
  // The numbers are the same as before, but they rise across nine streets, which houses would
  // hardly do. They count the members, and without a house the rows give nothing.
  EXPECT_EQ(Addresses(members), "");
  // In few rows those of houses may rise often, too.
  EXPECT_THAT(Addresses("No.,Street,Town\n4,Ashby Rd,Wexcombe\n58,Beech Rd,Wexcombe\n"
                        "3,High St,Wexcombe\n26,Mill Rd,Wexcombe\n64,Park Rd,Wexcombe\n"
                        "68,Queen St,Wexcombe\n70,Beech Rd,Wexcombe\n8,Park Rd,Wexcombe\n"
                        "44,Queen St,Wexcombe\n55,Park Rd,Wexcombe\n"),
              HasSubstr("P11:70\n"));
  // 71 would do for a house, but its column says what it is. A person with a street and no number
  // has no address.
  EXPECT_EQ(Addresses("Name,Age,Street,Town\nA Lee,71,High St,Wexcombe\n"), "");
  // They are known by their fields beside the few farms with a name.
  EXPECT_THAT(Addresses("Farm name,RRN,Road,Town\n,1184,Ashby Rd,Wexcombe\n,87,Mill Rd,Wexcombe\n"
                        "Dale,642,Ashby Rd,Wexcombe\n,21,High St,Wexcombe\n,415,Mill Rd,Wexcombe\n"
                        ",96,Park Rd,Wexcombe\n,17,High St,Wexcombe\n,508,Ashby Rd,Wexcombe\n",
                        "AUS"),
              testing::AllOf(HasSubstr("P11:642; P12:Dale\n"), HasSubstr("P11:96\n")));
  // But schools count their pupils.
  EXPECT_EQ(
      Addresses("School,NOR,Road,Town\nAshby,312,Ashby Rd,Wexcombe\nDale,87,Mill Rd,Wexcombe\n"
                "Hopton,642,Park Rd,Wexcombe\nMill,210,High St,Wexcombe\n"
                "Park,415,Dale Rd,Wexcombe\nWest,96,North Rd,Wexcombe\n"
                "North,170,West Rd,Wexcombe\nSouth,508,East Rd,Wexcombe\n"),
      "");
  // What has the name of a part of addresses may hold something else.
  for (const char* list :
       {"Lane,Heat,Street,Number,Town,PC\n3,2,High St,14,Wexcombe,AB1 2CD\n",
        "Acres,Address 2,Address 1,Town,PC\n350,,14 High St,Wexcombe,AB1 2CD\n",
        "Area,Address\n350,\"14 High St, Wexcombe, AB1 2CD\"\n",
        "Door code,Address,Town,PC\n4512,14 High St,Wexcombe,AB1 2CD\n",
        "Place,Name,Address,Town,PC\n1st,A Lee,14 High St,Wexcombe,AB1 2CD\n",
        "Post,Firm,Address,Town,Postcode\nChair,Yes,14 High St,Wexcombe,AB1 2CD\n"}) {
    // Lane, Area, Place, Post and the others are words of addresses, used here for something else.
    // The real parts stand in other columns, and each list has to give the same line.
    EXPECT_EQ(Addresses(list), "L21:Wexcombe; S11:High^Street; C11:AB1 2CD; P11:14\n") << list;
  }
  // One name stands in three rows with different streets, so the column does not hold buildings.
  // Rose Cottage in the last row is not taken from it either, though it sounds like a house.
  EXPECT_THAT(Addresses("House,Address,Town\nDrake,14 High St,Wexcombe\nDrake,3 Mill Rd,Wexcombe\n"
                        "Drake,5 Park Rd,Wexcombe\nRose Cottage,7 Park Rd,Wexcombe\n"),
              Not(HasSubstr("P12")));
  // The number of a lot is not that of the house in its street, so it must not stand in P11.
  EXPECT_THAT(Addresses("Lot,Street,Suburb\n14,High St,Wexcombe\n", "AUS"), Not(HasSubstr("P11")));
  // 1, 2 and 3 in three streets count the rows, and no other column has a house.
  EXPECT_EQ(Addresses("No.,Street,Town\n1,High St,Ashby\n2,Mill Rd,Ashby\n3,Park Rd,Ashby\n"), "");
  // Pupils belong to a house.
  EXPECT_EQ(Addresses("House,House name,House no.,Street,Town\nDrake,,14,High St,Wexcombe\n"),
            "L21:Wexcombe; S11:High^Street; P11:14\n");
}

TEST_F(List, LeavesASetThatWasWrittenByHand) {
  // No run has come before in this test, so the set in the folder is the one written here and has
  // nothing that shows it was made of a list.
  folder_.Write("own.set", "@set GBR\n");
  Addresses("1,Quay Road,Wexcombe,AB1 2CD\n");
  EXPECT_THAT(report_.error, HasSubstr("own.set"));
  // The error alone would not prove that the file was left as it was, so its whole text is
  // compared.
  EXPECT_EQ(folder_.Read("own.set"), "@set GBR\n");
}

TEST_F(List, LeavesTheOldSetWhereTheNewOneCannotBeWritten) {
  const std::string old = Addresses("1,Quay Road,Wexcombe,AB1 2CD\n");
  // A folder with something in it takes the name beside the set, so no file of that name can be
  // written or put in its place. The run has to fail while the old set is still there.
  std::filesystem::create_directories(folder_.Path("own.set.new/folder"));
  Addresses("2,Quay Road,Wexcombe,AB1 2CD\n");
  EXPECT_THAT(report_.error, HasSubstr("own.set"));
  // The kept text begins at the town, while the file has a head and the country before it, so its
  // end is compared.
  EXPECT_THAT(folder_.Read("own.set"), testing::EndsWith(old));
}

TEST_F(List, WritesWhatALinkStandsFor) {
  Addresses("1,Quay Road,Wexcombe,AB1 2CD\n");
  // The set of the first run moves to another name, and a link takes its place. It has to be one
  // made of a list, or the next run would refuse to replace it.
  std::filesystem::rename(folder_.Path("own.set"), folder_.Path("real.set"));
  // The target is relative to the folder of the link and not to the one in which the test runs.
  std::filesystem::create_symlink("real.set", folder_.Path("own.set"));
  const std::string made = Addresses("2,Quay Road,Wexcombe,AB1 2CD\n");
  // Read under its real name, which shows that the new text went into the file behind the link. A
  // new file in place of the link would have left the old text here.
  EXPECT_THAT(folder_.Read("real.set"), testing::EndsWith(made));
  // A device stays what it is, as a pipe does here.
  std::filesystem::remove(folder_.Path("own.set"));
  // The test stops if the pipe cannot be made, as the checks below would then say nothing about
  // one.
  ASSERT_EQ(mkfifo(folder_.Path("own.set").c_str(), 0600), 0);
  // Opened for reading and writing at once, so that this call does not wait for a writer and the
  // one below finds a reader. Nobody takes the text out, so the whole set has to fit into the
  // buffer of the pipe.
  const int reader = open(folder_.Path("own.set").c_str(), O_RDWR);
  // This form reads the settings beside the set, for which the constructor made its link. The list
  // is the one that the last call of Addresses left in the folder.
  report_ =
      WriteSetOfList(folder_.Path("list.csv"), folder_.Path("own.set"), *ListCountryOf("LPG"));
  EXPECT_EQ(report_.error, "");
  // A new file renamed to this place would have turned the pipe into a plain file.
  EXPECT_TRUE(std::filesystem::is_fifo(folder_.Path("own.set")));
  close(reader);
}

}  // namespace
}  // namespace lldbuild
