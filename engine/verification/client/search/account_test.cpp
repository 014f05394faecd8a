// Every word of the input is in the answer: on a line of the address or among the unused input.
#include "engine/verification/client/search/testing/typed_words.h"
#include "kernel/text/text.h"

namespace search_client {
namespace {

// An address that the sample data of the map contain, in UTF-8, and the word by which that country
// calls a flat. The word is typed with a number behind it, so it should be one that people there
// would write.
struct Known {
  const char *map, *address, *flat;
};

class Account : public ClientTest, public testing::WithParamInterface<Known> {};

// Puts one extra piece of text into a known address, at one place after the other, and asks after
// each search whether a word of it is missing from both the lines and the unused input. Where the
// word ends up does not matter here; the table of the next test states that for chosen inputs.
TEST_P(Account, NothingThatWasTypedIsLost) {
  const Known& known = GetParam();
  // Converted before a word is put in, because the client does not take UTF-8: the ß of
  // Hauptstraße is two bytes there. ToUtf8 below goes the other way for the answers.
  const std::string address = kernel::FromUtf8(known.address);
  for (uint32_t engine : {framework::kBatchEngine, framework::kVerificationEngine}) {
    const TestClient client({.map = known.map, .engine = engine, .scripted = false});
    if (client.status != 0) continue;  // the data are not for this engine
    // The pieces are a word that means nothing, a bare number, a flat with its number, and words
    // that could be taken for a part of the address.
    for (const std::string& typed :
         {std::string("Zorble"), std::string("77"), known.flat + std::string(" 88"),
          // Also a word of New South Wales, the type of a street, and almost half a postcode.
          std::string("New"), std::string("Lane"), std::string("Top")}) {
      // There is one place more than there are words. "12 High Street, Anytown, AB1 2CD" has 5
      // spaces and so 6 words, which gives the places 0 to 6, from the front of the first word to
      // the end of the text.
      for (auto place = 0; place <= std::ranges::count(address, ' ') + 1; ++place) {
        const std::string text = WithWordAt(address, place, typed);
        const std::string codes = client.Search(text);
        // A flat and its number are looked for one by one, so that losing only the 88 of "Flat 88"
        // fails too.
        for (std::string_view word : kernel::Split(typed, ' ')) {
          EXPECT_FALSE(HasLostWord(client, word)) << known.map << engine << " " << text << " => "
                                                  << client.Lines() << " ## " << client.Unused();
        }
        // Two characters are the code of a single answer, the second being its confidence. With a
        // word too many in the input it must stay below 9, the highest. Lists of several answers
        // have longer codes and are not checked.
        EXPECT_FALSE(codes.size() == 2 && codes[1] == '9') << known.map << engine << " " << text;
      }
    }
  }
}

// The 12 of a flat is not the one of its house, nor is that of "AB1 12 2CD". What the engine is
// sent without a word, as a box that has no number, is accounted for too.
TEST_F(ClientTest, EachTypedOccurrenceIsAccountedFor) {
  const std::string all = ClientSetup().layout;
  // A layout that names elements for both of its lines. In the rows that use it, what has no place
  // on these lines has to turn up in the unused input, as "Unit 12" does, although the 12 of the
  // house is on a line.
  const std::string no_unit =
      "AddressLineCount=2\nAddressLine1=W60,P11,S11\nAddressLine2=W60,L21,C11\n";
  // The expected text has the lines of the address, then " + ", then the unused pieces, with |
  // between lines and between pieces. Nothing behind the + means that all was used. The layout is
  // a reference, so the strings above must live as long as the rows.
  const struct {
    const char* map;
    const std::string& layout;
    const char *typed, *expected;
  } rows[] = {
      {"GBR", all, "12 High Street, Anytown, AB1 12 2CD", "12 High Street|Anytown|AB1 2CD + 12"},
      {"GBR", all, "\"12 High Street\",\"Anytown\",\"AB1\",12,2CD",
       "12 High Street|Anytown|AB1 2CD + 12"},
      {"GBR", all, "12 High Street, Anytown, AB1, Q, 2CD", "12 High Street|Anytown|AB1 2CD + Q"},
      {"GBR", all, "12 High Street, Anytown, AB1 Flat 3 2CD",
       "12 High Street|Anytown|AB1 2CD + Flat 3"},
      {"GBR", all, "Sample & Daughters, 42 High Street, Anytown",
       "Sample & Daughters Solicitors|Market House|42 High Street|Anytown|AB1 2CE + "},
      {"GBR", all, "Sample and Daughters Solicitors, High Street, Anytown",
       "Sample & Daughters Solicitors|Market House|42 High Street|Anytown|AB1 2CE + "},
      {"NLD", all, "Dijkweg 3, 9998 Rear ZA Proefdam", "Dijkweg 3|9998 ZA Proefdam + Rear"},
      {"NLD", all, "Hoofdstraat 19a, Voorbeeldstad", "Hoofdstraat, Voorbeeldstad + 19a"},
      {"NLD", all, "Burgemeester Rear van Voorbeeldlaan 12-3, Voorbeeldstad",
       "Burgemeester van Voorbeeldlaan|12-3|9999 XC Voorbeeldstad + Burgemeester Rear"},
      {"DNK", all, "Havnegade 9, 1632 960012 1099 Proeveby",
       "Havnegade 9|1099 Prøveby + 1632|960012 1099"},
      {"AUS", no_unit, "Unit 12, 12 High Street, Sampleton NSW 2998",
       "12 High Street|Sampleton 2998 + Unit 12"},
      {"AUS", all, "Care PO, 12 High Street, Sampleton NSW 2998",
       "12 High Street|Sampleton NSW 2998 + Care PO"},
      {"AUS", all, "RMB 12 High Street, Sampleton NSW 2998",
       "RMB 12|Sampleton NSW 2998 + High Street"},
      {"AUS", all, "210 Creek Road, Anytown NSW 2997",
       "Creekside|210 Creek Road|Exampleton NSW 2997 + Anytown"},
      // Of a longer word the data may know a part, and of a name a word that is like the typed one.
      {"IRL", all, "5 Station Road, Examplestown, Ballysample",
       "5 Station Road|Examplestown|Co. Sample + Ballysample"},
      {"GBR", all, "1 Hill Lanetop, Anytown", "1 Hill Lane|Anytown|AB1 3HL + Lanetop"},
      {"GBR", all, "1 Hill Avenue, Anytown, AB1 3HL", "1 Hill Lane|Anytown|AB1 3HL + Avenue"},
      {"GBR", all, "4 St Example's Street, Old Town, Newport Sample",
       "4 St Example's Close|Old Town|Newport Sample|EH97 2SF + Street"},
      {"GBR", all, "Anytown Top Town Council, 44 High Street, Anytown",
       "Anytown Town Council|Town Hall|44 High Street|Anytown|AB1 2CE + Top"},
      {"GBR", all, "7 Hilltop, Anytown AB1 3HL", "Hilltop|Hill Lane|Anytown|AB1 3HL + 7"},
      {"NZL", all, "16B Queen Street, Basement, Sampleton 5998",
       "16B Queen Street|Sampleton 5998 + Basement"},
      {"FRX", no_unit, "5 Q Rue de l'Eglise, 96210 Saint-Modele",
       "5 Rue de l'Église|Saint-Modèle, 96210 + Q"},
      {"FRX", all, "5 Rue 5 de l'Eglise, 96210 Saint-Modele",
       "5 Rue de l'Église|96210 Saint-Modèle + 5"},
  };
  for (const auto& row : rows) {
    // Map and layout differ from row to row, so each gets a client of its own.
    const TestClient client({.map = row.map, .layout = row.layout, .scripted = false});
    client.Search(row.typed);
    // Compared in UTF-8, so that names such as Prøveby can stand in the table as they are read.
    // The + is there even when nothing is unused.
    EXPECT_EQ(kernel::ToUtf8(client.Lines() + " + " + client.Unused()), row.expected) << row.typed;
  }
}

// The typed locality is not that of the address found. The lines show Sampleton, so Exampleton has
// to be among the unused input and may not vanish as a mere correction.
TEST_F(ClientTest, ANeighbouringLocalityIsKeptOrListed) {
  const TestClient client(
      {.map = "AUS", .settings = "RetainBorderingLocality=Yes", .scripted = false});
  client.Search("12 High Street, Exampleton NSW 2998");
  EXPECT_EQ(client.Lines() + " + " + client.Unused(),
            "12 High Street|Sampleton NSW 2998 + Exampleton");
}

// The map also names the test, and names within a suite must differ, so a second address for a map
// that is already here needs another way of naming.
INSTANTIATE_TEST_SUITE_P(
    Countries, Account,
    testing::Values(Known{"GBR", "12 High Street, Anytown, AB1 2CD", "Flat"},
                    Known{"LPG", "12 High Street, Anytown, AB1 2CD", "Flat"},
                    Known{"GBA", "12 Station Road, Anytown, AB1 3EF", "Flat"},
                    Known{"WLS", "5 Stryd Fawr, Trefsampl, AB7 1AA", "Fflat"},
                    Known{"AUS", "230 Creek Road, Anytown NSW 2999", "Unit"},
                    Known{"AUG", "12 Station Road North, Sampleton NSW 2998", "Unit"},
                    Known{"AUE", "4 High Street, Sampleton NSW 2998", "Unit"},
                    Known{"NZL", "5 Queen Street, Sampleton 5998", "Flat"},
                    Known{"NZG", "5 Queen Street, Sampleton 5998", "Flat"},
                    Known{"IRL", "5 Station Road, Examplestown", "Flat"},
                    Known{"DEU", "Hauptstraße 5, 05999 Musterstadt", "Whg"},
                    Known{"DNK", "Havnegade 9, 1099 Prøveby", "lejl"},
                    Known{"NLD", "Hoofdstraat 5, 9999 XA Voorbeeldstad", "app"},
                    Known{"LUX", "12 Avenue de la Gare, 9992 Modelange", "Appt"},
                    Known{"ESP", "Calle Mayor 5, 53001 Villaejemplo", "Piso"},
                    Known{"FRX", "5 Impasse des Lilas, 96100 Villexemple", "Appt"},
                    Known{"SGP", "3 Jalan Contoh, Singapore 990103", "Unit"},
                    Known{"SGF", "1 Jalan Contoh, Singapore 990101", "Unit"},
                    Known{"USA", "123 Main St, Anytown, NY 12395", "Apt"},
                    Known{"CAN", "104 Main St S, Sampleville ON K9Z 4A2", "Apt"}),
    [](const auto& test) { return std::string(test.param.map); });

}  // namespace
}  // namespace search_client
