#include "engine/verification/client/search/testing/test_client.h"

namespace search_client {
namespace {

using RequestTokens = ClientTest;

// The letters of the objects that each token may be.
std::string Objects(const TestClient& client, std::string_view text) {
  client.Search(text);
  std::string letters;
  for (const protocol::Token& token : client.engine->request.tokens) {
    for (uint16_t object = 0; object < kObjectLetters.size(); ++object) {
      if (token.determined.Has(object) || token.user.Has(object)) letters += kObjectLetters[object];
    }
    letters += token.postcode == PostcodeMark::kNone  ? " "
               : token.postcode == PostcodeMark::kBad ? "? "
                                                      : "! ";
  }
  return letters;
}

// Text, filtered text and bare text of the first token.
std::string Texts(const TestClient& client, std::string_view text) {
  client.Search(text);
  const protocol::Token& token = client.engine->request.tokens.at(0);
  return token.text + "|" + token.filtered_text + "|" + token.bare_text;
}

TEST_F(RequestTokens, MayBeWhatTheirPlaceAllows) {
  const TestClient client;
  for (const Row& row : std::initializer_list<Row>{
           {"High Street", "POSL "},
           {"Firm,Rose House,High Street,Anytown,England", "POSL POSL PSL L "},
           {"High Street,Anytown,AB1 2CD", "POSL POSL C! "},
           {"High Street,Anytown AB1 2CD", "POSL L C! "},
           {"High Street Anytown AB1 2CD", "POSL C! "},
           {"High Street,Anytown,AB1", "POSL POSL C? "},
           {"PO Box 7,Anytown", "B L "}}) {
    EXPECT_EQ(Objects(client, row.input), row.expected) << row.input;
  }
}

TEST_F(RequestTokens, PartTheStreetFromItsTownWithoutAComma) {
  const struct {
    const char *map, *input, *tokens;
  } rows[] = {
      {"GBR", "12 High Street Anytown", "12 High Street|Anytown"},
      {"GBR", "Flat 2, 12 High Street Anytown", "Flat 2|12 High Street|Anytown"},
      {"GBR", "Rear, 12 High Street Anytown AB1 2CD", "Rear|12 High Street Anytown|C11=AB1 2CD"},
      {"GBR", "25 High Street Flat 2 Anytown", "25 High Street Flat 2|Anytown"},
      {"GBR", "12 High Street 2nd Floor Anytown", "12 High Street 2nd Floor|Anytown"},
      {"GBR", "12 High Street, Mill Road Village", "12 High Street|Mill Road Village"},
      {"IRL", "The Annexe, 5 Station Road Examplestown", "The Annexe|5 Station Road|Examplestown"},
      {"NZL", "5 Beach Road Example Bay", "5 Beach Road|Example Bay"},
      {"DEU", "Wohnung 3, Hauptstr 5 a Musterstadt",
       "Wohnung 3|Hauptstr 5 a|L11,L21,L22=Musterstadt"},
      {"DEU", "Platz des 17 Juni 5 Musterstadt", "Platz des 17 Juni 5|L11,L21,L22=Musterstadt"},
      {"LUX", "3 Rue de la Gare Modelange", "3 Rue de la Gare|L11,L21,L22=Modelange"},
      {"LUX", "3 Rue Principale Saint Lieu", "3 Rue Principale|L11,L21,L22=Saint Lieu"},
      {"LUX", "3 Rue Grande Duchesse Luxembourg", "3 Rue Grande Duchesse|L11,L21,L22=Luxembourg"},
      {"LUX", "3 Rue de la Gare", "3 Rue de la Gare"}};
  for (const auto& row : rows) {
    const TestClient client(
        {.map = row.map, .settings = "[Override.Brenvik]\nFilters=\nNonCertFilters=\n"});
    EXPECT_EQ(client.Sent(row.input), row.tokens);
  }
}

TEST_F(RequestTokens, FollowTheInputLayout) {
  const TestClient client(
      {.map = "GBN", .settings = "InputLineCount=4\nInputLine1=N00\nInputLine4=L21,C11"});
  EXPECT_EQ(Objects(client, "Mr Sample,Firm,High Street,Anytown AB1 2CD"), "N POSL POSL L C! ");
}

TEST_F(RequestTokens, AreOnlyThePostcodeWhenThatIsAsked) {
  const TestClient client({.settings = "CleaningAction=U"});
  EXPECT_EQ(client.Sent("High Street,Anytown AB12CD"), "C11=AB1 2CD");
  EXPECT_EQ(client.Search("High Street,Anytown"), "K0");
  EXPECT_EQ(client.engine->searches, 1);
}

TEST_F(RequestTokens, AreConvertedAndFiltered) {
  const TestClient client({.settings = R"(ForceConversion=&, and ,,x
+Hi Gh,High
[Override.Brenvik]
RetainPunctuation=-
Locators=North
Filters=S0,E,Street,St
+S0,S,Saint,St
+S0,D,strasse,str
+S0,T,Mount,Mt,Mo
+S0,P,Avenue,Av
+P0,S,Flat #,Apt #
)"});
  for (const Row& row : std::initializer_list<Row>{
           {"12 High St", "12 High Street|12 High Street|12 High"},
           {"123 St Johns St North",
            "123 Saint Johns Street North|123 Saint Johns Street North|123 Johns North"},
           {"12 High St.", "12 High Street|12 High Street|12 High"},
           {"12 High St Mews", "12 High St Mews|12 High St Mews|12 High St Mews"},
           {"Hauptstr 5", "Hauptstrasse 5|Hauptstrasse 5|Haupt 5"},
           {"Mt View", "Mount View|Mount View|View"},
           {"Park Av West", "Park Avenue West|Park Avenue West|Park West"},
           {"Apt 12", "Flat 12|Flat 12|"},
           {"1-3 \"hi gh\" (Caf\xE9)", "1-3 High Cafe|1-3 High Cafe|1-3 High Cafe"}}) {
    EXPECT_EQ(Texts(client, row.input), row.expected);
  }
  client.Search("High Street,St Albans");
  EXPECT_EQ(client.engine->request.tokens.at(1).text, "St Albans");
}

TEST_F(RequestTokens, NameTheirBoxes) {
  const TestClient client({.map = "AUS"});
  EXPECT_EQ(Texts(client, "gpo box 77,Sampleton"), "77|GPO BOX 77|77");
  EXPECT_EQ(client.engine->request.box_types, 2);
  EXPECT_EQ(Texts(client, "P.O. Box,Sampleton"), "P.O. Box|PO BOX|-#");
  EXPECT_EQ(Texts(client, "RMB 00012,Sampleton"), "12|RMB 00012|12");
  EXPECT_EQ(client.engine->request.box_types, 1 << 8);
}

TEST_F(RequestTokens, MendAMisspeltStreetTypeInAmerica) {
  const TestClient client(
      {.map = "USA",
       .engine = framework::kVerificationEngine,
       .settings = "[Override.Brenvik]\nNonCertFilters=S0,E,St,Street\n+S0,T,Route,!# Rt"});
  client.Answer("P11:12; S11:Main; C11:12395");
  EXPECT_EQ(Texts(client, "12 Main Stret"), "12 Main St|12 Main St|12 Main");
  EXPECT_NE(client.Ask<UFEngineResult>().value, 0u);
  EXPECT_EQ(Texts(client, "12 Streat"), "12 Streat|12 Streat|12 Streat");  // that is the name
  EXPECT_EQ(Texts(client, "Rt 5 Rt"), "Route 5 Rt|Route 5 Rt|5 Rt");
  EXPECT_EQ(client.Ask<UFEngineResult>().value, 0u);
}

}  // namespace
}  // namespace search_client
