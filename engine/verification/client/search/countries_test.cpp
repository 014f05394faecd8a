// France, New Zealand and Ireland, from the typed text to the lines: the client with the real
// matching engine, on the sample data.
#include "engine/verification/client/protocol/element_flags.h"
#include "engine/verification/client/search/testing/test_client.h"
#include "kernel/text/characters.h"
#include "samples/testing/settings_line.h"
#include "tools/lldbuild/build.h"

namespace search_client {
namespace {

struct NamedFlag {
  uint32_t bits;
  const char* name;
};
using Frx = ElementFlags::Frx;
constexpr NamedFlag kFrenchFlags[] = {{Frx::kReliable | Frx::kReliableChanged, "reliable"},
                                      {Frx::kUnreliable, "unreliable"},
                                      {Frx::kDowngraded, "ambiguous"},
                                      {Frx::kNumberRetained, "number"},
                                      {Frx::kSuffixRetained, "suffix"},
                                      {Frx::kStreetRetained, "street"},
                                      {Frx::kBoxRetained, "box"}};
using Nzl = ElementFlags::Nzl;
constexpr NamedFlag kNewZealandFlags[] = {
    {Nzl::kValidity10, "10"},      {Nzl::kValidity20, "20"},
    {Nzl::kValidity30, "30"},      {Nzl::kOtherSuburbTyped, "other-suburb"},
    {Nzl::kRuralPremise, "rural"}, {Nzl::kPrivateBag, "private-bag"}};
constexpr NamedFlag kIrishFlags[] = {{ElementFlags::Irl::kDistrictDiffers, "other-district"}};

class Countries : public ClientTest {
 protected:
  // Each answer is the code, the lines, the unused input in brackets and the flags that are set.
  static void Expect(const std::string& map, const std::string& settings,
                     std::span<const NamedFlag> flags, std::initializer_list<Row> rows) {
    const TestClient client({.map = map, .settings = settings, .scripted = false});
    for (const Row& row : rows) {
      std::string answer = client.Search(kernel::FromUtf8(row.input));
      if (answer[0] != 'K') answer += " " + client.Lines();
      if (const std::string unused = client.Unused(); !unused.empty())
        answer += " [" + unused + "]";
      for (const auto& [bits, name] : flags) {
        if ((client.Number(Information::kElementFlags) & bits) != 0) (answer += " ") += name;
      }
      EXPECT_EQ(kernel::ToUtf8(answer), row.expected) << row.input;
    }
  }
};

TEST_F(Countries, FrenchAddressesAreFoundAndCalledReliable) {
  Expect(
      "FRX", "", kFrenchFlags,
      {{"12 bis rue de l'Eglise, 96100 Villexemple",
        "R9 12 BIS Rue de l'Église|96100 Villexemple reliable"},
       {"12BIS r. de l'Église 96100 Villexemple",
        "R9 12 BIS Rue de l'Église|96100 Villexemple reliable"},
       {"3 rue de l'Eglise, 96210 St Modele", "R9 3 Rue de l'Église|96210 Saint-Modèle reliable"},
       {"5 rue du Gal Exemple Villexemple",
        "R9 5 Rue du Général Exemple|96100 Villexemple reliable"},
       {"5 rue G. Exemple, 96100 Villexemple",
        "R5 5 Rue du Général Exemple|96100 Villexemple reliable"},
       {"3 impasse des Lylas, 96100 Villexemple",
        "R9 3 Impasse des Lylas|96100 Villexemple reliable"},
       {"3 Avenuee de la Gaer, 96100 Vilexemple",
        "R5 3 Avenue de la Gare|96100 Villexemple reliable"},
       {"1 place Hotel de Ville, Villexemple",
        "R5 Mairie de Villexemple|1 Place de l'Hôtel de Ville|96100 Villexemple reliable"},
       {"3 avenue de la Gare, 96210 Villexemple",
        "R5 3 Avenue de la Gare|96100 Villexemple reliable"},
       {"3 Grande Rue, Saint-Modèle 96", "R9 3 Grande Rue|96210 Saint-Modèle reliable"},
       {"3 Grande Rue, Saint-Modèle-les-Bains", "R9 3 Grande Rue|96210 Saint-Modèle reliable"},
       {"3 Grande Rue Saint-Modèle France", "R9 3 Grande Rue|96210 Saint-Modèle reliable"},
       {"Entrée B, Résidence Les Tilleuls, 25 rue du Général Exemple, 96100 Villexemple",
        "R9 Entrée B|Résidence Les Tilleuls|25 Rue du Général Exemple|96100 Villexemple reliable"},
       {"4 Le Petit Modèle, 96100 Villexemple", "R5 4 Le Petit Modèle|96100 Villexemple reliable"},
       {"Ferme des Essais, Les Essais, 96100 Villexemple",
        "R5 Ferme des Essais|Les Essais|96100 Villexemple reliable"},
       {"50 avenue de la Gare, 96109 Villexemple Cedex",
        "R9 Assurances Exemple|50 Avenue de la Gare|96109 Villexemple Cedex reliable"},
       {"BP 1200, 96109 Villexemple Cedex",
        "R5 Banque Spécimen|BP 1200|96109 Villexemple Cedex reliable"},
       {"CS 40012, 96109 Villexemple, Cedex",
        "R5 Énergie Modèle|CS 40012|96109 Villexemple Cedex reliable"},
       {"3 impasse des Lulas, 96100 Villexemple",
        "R5 3 Impasse des Lilas|96100 Villexemple unreliable ambiguous"}});
}

TEST_F(Countries, FrenchInputThatTheDataLacksIsKept) {
  Expect("FRX", "", kFrenchFlags,
         {{"Résidence Les Pins, 3 avenue de la Gare, 96100 Villexemple",
           "R5 3 Avenue de la Gare|96100 Villexemple [Résidence Les Pins] reliable"},
          {"Mme Essai, Appartement 4, 3 avenue de la Gare, 96100 Villexemple",
           "R5 3 Avenue de la Gare|96100 Villexemple [Mme Essai|Appartement 4] reliable"},
          {"Les Amis 3 chez Essai avenue de la Gare 2e étage, 96100 Villexemple",
           "R5 3 Avenue de la Gare|96100 Villexemple [Les Amis|chez Essai|2e étage] "
           "reliable"},
          {"7 chemin des Vignes Villexemple",
           "P5 7 Chemin des Vignes|96100 Villexemple unreliable number street"},
          {"3 ter avenue de la Gare, 96100 Villexemple",
           "R5 3 ter Avenue de la Gare|96100 Villexemple unreliable suffix"},
          {"99 bis avenue de la Gare, 96100 Villexemple",
           "P5 99 bis Avenue de la Gare|96100 Villexemple reliable number suffix"},
          {"99bis avenue de la Gare, 96100 Villexemple",
           "P5 99 bis Avenue de la Gare|96100 Villexemple reliable number suffix"},
          {"7 chemin des Vignes, 96210 Saint-Modèle",
           "P5 7 Chemin des Vignes|96210 Saint-Modèle reliable number street"},
          {"7 chemin des Vignes, 96100 Villexemple",
           "P5 7 Chemin des Vignes|96100 Villexemple unreliable number street"},
          {"3 villa de la Gare, 96100 Villexemple",
           "P5 96100 Villexemple [3 villa de la Gare] unreliable"},
          {"3 Grande Rue, 96210 Trifouillis",
           "P5 3 Grande Rue|96210 Saint-Modèle [Trifouillis] reliable number"},
          {"Le Bourg, 96210 Saint-Modèle", "P5 Le Bourg|96210 Saint-Modèle reliable street"},
          {"3 avenue de la Gare, BP 5, 96100 Villexemple",
           "R5 3 Avenue de la Gare|BP 5|96100 Villexemple reliable box"},
          {"Le Petit Modèle, 96100 Villexemple", "R5 Le Petit Modèle|96100 Villexemple reliable"},
          {"987 La Chapelle, 96210 Saint-Modèle",
           "R5 987 La Chapelle|96210 Saint-Modèle reliable number"},
          {"12 C rue de l'Eglise, 96100 Villexemple",
           "R5 12 C Rue de l'Église|96100 Villexemple unreliable suffix"},
          {"ZI Nord 3 Grande Rue CIDEX 12, 96210 Saint-Modèle",
           "R5 3 Grande Rue|96210 Saint-Modèle [ZI Nord|CIDEX 12] reliable"}});
}

TEST_F(Countries, FrenchAddressesAreNotTakenForTheirLookalikes) {
  Expect("FRX", "", kFrenchFlags,
         {{"Appartement 3, 99 avenue de la Gare, 96100 Villexemple",
           "P5 99 Avenue de la Gare|96100 Villexemple [Appartement 3] reliable number"},
          {"Entrée C, 25 rue du Général Exemple, 96100 Villexemple",
           "P5 25 Rue du Général Exemple|96100 Villexemple [Entrée C] reliable"},
          {"3 avenue de la Gaer Nord, 96100 Villexemple",
           "P5 3 Avenue de la Gaer Nord|96100 Villexemple unreliable number street"},
          {"3 place de l'Eglise, 96100 Villexemple",
           "P5 3 Place de l Eglise|96100 Villexemple unreliable number street"}});
}

TEST_F(Countries, AFrenchStreetIsFoundBetweenANameAndItsTown) {
  Expect("FRX", "", {},
         {{"3 avenue de Gare Villexemple", "R5 3 Avenue de la Gare|96100 Villexemple"},
          {"Palais Rose 3 avenue de la Gare Villexemple",
           "R5 3 Avenue de la Gare|96100 Villexemple [Palais Rose]"},
          {"Palais Rose 2 chemin du Moulin Saint-Modèle",
           "R5 2 Chemin du Moulin|96210 Saint-Modèle [Palais Rose]"},
          {"3 avenue de la Gare 2e étage, Villexemple",
           "R5 3 Avenue de la Gare|96100 Villexemple [2e étage]"},
          {"Escalier 3 999 avenue de la Gare, Villexemple",
           "P5 999 Avenue de la Gare|96100 Villexemple [Escalier 3]"}});
}

TEST_F(Countries, UncertifiedFrenchAddressesHaveNoReliability) {
  Expect(
      "FRX", "Certification=No", kFrenchFlags,
      {{"12 bis rue de l'Eglise, 96100 Villexemple", "R9 12 BIS Rue de l'Église|96100 Villexemple"},
       {"3 Avenuee de la Gaer, 96100 Vilexemple", "R5 3 Avenue de la Gare|96100 Villexemple"},
       {"3 rue de l'Eglise, 96210", "R9 3 Rue de l'Église|96210 Saint-Modèle"},
       {"BP 1200, 96109 Villexemple Cedex", "R9 Banque Spécimen|BP 1200|96109 Villexemple Cedex"},
       {"99 avenue de la Gare, 96100 Villexemple",
        "P5 99 Avenue de la Gare|96100 Villexemple number"}});
}

TEST_F(Countries, NewZealandAddressesAreGradedAsTheyWereTyped) {
  Expect(
      "NZL", "", kNewZealandFlags,
      {{"2/14 Queen Street, Sampleton 5998 NZ", "R9 Unit 2|14 Queen Street|Sampleton 5998 10"},
       {"Unit 2, 14 Queen St, Sampleton 5998", "R9 Unit 2|14 Queen Street|Sampleton 5998 10"},
       {"14 Queen Street, Sampleton 5998", "R9 14 Queen Street|Sampleton 5998 10"},
       {"3 Queen Street Sampleton 5998", "R9 3 Queen Street|Sampleton 5998 10"},
       {"3 Queen Street East, Sampleton 5998", "R9 3 Queen Street East|Sampleton 5998 10"},
       {"16A Queen Street, Sampleton 5998", "R9 16A Queen Street|Sampleton 5998 10"},
       {"B/10 Beach Road, Example Bay, Sampleton 5997",
        "R9 Flat B|10 Beach Road|Example Bay|Sampleton 5997 10"},
       {"3 Beach Road, Te Tauira, Sampleton 5997", "R9 3 Beach Road|Example Bay|Sampleton 5997 10"},
       {"112 Mill Road, RD 1, Sampleton 5971", "R9 112 Mill Road|RD 1|Sampleton 5971 10"},
       {"PO Box 7, Sampleton Central, Sampleton 5940",
        "R9 PO Box 7|Sampleton Central|Sampleton 5940 10"},
       {"Private Bag 4012, Sampleton Central, Sampleton 5940",
        "R9 Sampleton Hospital|Private Bag 4012|Sampleton Central|Sampleton 5940 10"},
       {"Example Bay Store, 12 Beach Road, Example Bay, Sampleton 5997",
        "R9 Example Bay Store|12 Beach Road|Example Bay|Sampleton 5997 20"},
       {"15 Hill Road, Mount Sample, Sampleton 5996",
        "P9 15 Hill Road|Mount Sample|Sampleton 5996 20"},
       {"Flat 9, 15 Hill Road, Mount Sample, Sampleton 5996",
        "P5 15 Hill Road|Mount Sample|Sampleton 5996 [Flat 9] 20"},
       {"16 Queen Street, Sampleton 5998", "P5 16 Queen Street|Sampleton 5998 20"},
       {"2-14 Queen Street, Sampleton 5998", "R9 Unit 2|14 Queen Street|Sampleton 5998 30"},
       {"3 queen street sampleton rd 2", "R5 3 Queen Street|Sampleton 5998 [rd 2] 30"},
       {"112 Mill Road, RD 1, Sampleton", "R9 112 Mill Road|RD 1|Sampleton 5971 30"},
       {"112 Mill Road, Sampleton 5971", "R9 112 Mill Road|RD 1|Sampleton 5971 30"},
       {"3 Beach Road, Te Tauira, Sampleton", "R9 3 Beach Road|Example Bay|Sampleton 5997 30"},
       {"3 Qeen Street, Sampleton 5998", "R9 3 Queen Street|Sampleton 5998 30"},
       {"3 Queen Street, Sampleton 5999", "R5 3 Queen Street|Sampleton 5998 30"},
       {"Rear, 3 Queen Street, Sampleton 5998", "R5 3 Queen Street|Sampleton 5998 [Rear] 30"},
       {"3 Hill Road, Sample Heights, Sampleton 5996",
        "R9 3 Hill Road|Mount Sample|Sampleton 5996 30 other-suburb"},
       {"99 Queen Street, Exampleville 5999", "P5 Queen Street|Exampleville 5999 [99] 30"},
       {"99A Mill Road, RD 1, Sampleton 5971", "P5 99A Mill Road|RD 1|Sampleton 5971 30 rural"},
       {"99Mill Road, RD 1, Sampleton 5971", "P5 99 Mill Road|RD 1|Sampleton 5971 30 rural"},
       {"Rose Cottage 99 Mill Road, RD 1, Sampleton 5971",
        "P5 99 Mill Road|RD 1|Sampleton 5971 [Rose Cottage] 30 rural"},
       {"Rose Cottage 99, Mill Road, RD 1, Sampleton 5971",
        "P5 99 Mill Road|RD 1|Sampleton 5971 [Rose Cottage] 30 rural"},
       {"Flat 2, Mill Road, RD 1, Sampleton 5971",
        "P5 Mill Road|RD 1|Sampleton 5971 [Flat 2] 30 rural"},
       {"Unit 3, 99 Queen Street, Sampleton 5998", "P5 Queen Street|Sampleton 5998 [Unit 3|99] 30"},
       {"Shop 2, 14 Queen Street, Sampleton 5998",
        "R5 Unit 2|14 Queen Street|Sampleton 5998 [Shop] 30"},
       {"Private Bag 9, Nowhere", "K0 30 private-bag"}});
}

TEST_F(Countries, NewZealandMatchesTakeOverInputByTheOptions) {
  Expect("NZL", "RetainUnitFormat=Yes\nRetainInputSuburb=Yes", {},
         {{"2/14 Queen Street, Sampleton 5998", "R9 2/14 Queen Street|Sampleton 5998"},
          {"b/10 Beach Road, Example Bay, Sampleton 5997",
           "R9 B/10 Beach Road|Example Bay|Sampleton 5997"},
          {"Unit 2, 14 Queen Street, Sampleton 5998", "R9 Unit 2|14 Queen Street|Sampleton 5998"},
          {"3 Beach Road, Te Tauira, Sampleton", "R9 3 Beach Road|Example Bay|Sampleton 5997"},
          {"3 Beach Road, Example Bay North, Sampleton",
           "R5 3 Beach Road|Example Bay North|Sampleton 5997"},
          {"3 Beach Road rear, Shelly Cove, Sampleton 5997",
           "R5 3 Beach Road|Shelly Cove|Sampleton 5997 [rear]"},
          {"3 Beach Road, Shelly Cove, Sampleton 5997",
           "R5 3 Beach Road|Shelly Cove|Sampleton 5997"}});
  Expect("NZL", "ConvertUnitFormat=Yes", {},
         {{"Unit 2, 14 Queen Street, Sampleton 5998", "R9 2/14 Queen Street|Sampleton 5998"},
          {"Apt 2, 14 Queen Street, Sampleton 5998", "R9 2/14 Queen Street|Sampleton 5998"}});
  Expect("NZL", "Certification=Yes", kNewZealandFlags,
         {{"3 Queen St, Sampleton 5998", "R9 3 Queen Street|Sampleton 5998 20"},
          {"PO Box 7, Sampleton Central, Sampleton 5940",
           "R9 PO Box 7|Sampleton Central|Sampleton 5940 10"}});
  Expect("NZG", "", {},
         {{"Unit 2, 14 Queen St, Sampleton 5998", "R9 Unit 2|14 Queen Street|Sampleton 5998"},
          {"130 Mill Rd, RD 1, Sampleton", "R9 130 Mill Road|RD 1|Sampleton 5971"},
          {"112 Mill Rd, Rural Delivery 1, Sampleton", "R9 112 Mill Road|RD 1|Sampleton 5971"},
          {"2/14 Queen Street, Sampleton", "R9 Unit 2|14 Queen Street|Sampleton 5998"},
          {"Unit 3, 99 Queen Street, Sampleton", "P5 Queen Street|Sampleton 5998 [Unit 3|99]"},
          {"Harbour House, Queen St, Sampleton", "R9 Harbour House|20 Queen Street|Sampleton 5998"},
          {"PO Box 77, Sampleton", "R9 PO Box 77|Sampleton 5940"}});
}

TEST_F(Countries, NewZealandLobbiesAndBuildingsThatTheSampleLacks) {
  const std::string& folder = kernel.folder.Path();
  // These settings accept no building whose name was not typed.
  const std::string set =
      kernel.folder.Write("nzl.set", "@set NZL date=15/03/2026\n@order\nL2 L4 S2 C1 B1 P1 P2\n" +
                                         samples::SettingsLine("newzealand", "nzl") + R"([Velmora]
Essential=(S21M+B10M).P11X.P21X
@data
L21:Lobbyton; L41:Lobbyton; C11:5840; B11:{1..30}
L21:Lobbyton; S21:King^Street; C11:5810; P11:4; P12:A; P21:Rose House
)");
  ASSERT_EQ(lldbuild::BuildDataSet(set, folder).error, "");
  kernel.folder.Write("kxwserve.ini", "[KXDefault]\nInstalledData=nzl," + folder +
                                          "\nDataMappings=NZL,New Zealand,NZL\n");
  setenv("KXWSERVE", folder.c_str(), 1);
  Expect("NZL", "Certification=Yes", kNewZealandFlags,
         {{"PO Box 7, Lobbyton 5840", "R9 PO Box 7|Lobbyton|Lobbyton 5840 10"},
          {"PO Box 7, 5840", "R9 PO Box 7|Lobbyton|Lobbyton 5840 30"},
          {"4A King Street, Lobbyton 5810", "R9 Rose House|4A King Street|Lobbyton 5810 20"}});
  unsetenv("KXWSERVE");
}

TEST_F(Countries, SeveralIrishHousesMayHaveTheSameName) {
  Install("IRL", "@set IRL date=15/03/2026\n@order\nL1 L2 S1 P1 C1\n" +
                     samples::SettingsLine("common", "irl") + R"(@data
L11:Co. Sample; L21:Hilltown; S11:Mill Road; P11:12; P12:Hillview; C11:Z45 B1D1
; P11:14; P12:Hillview; C11:Z45 B1D2
@dictionary
builtin=yes
)");
  Expect("IRL", "", {}, {{"Hillview, Hilltown", "M5 Hillview|Mill Road|Hilltown|Co. Sample"}});
}

TEST_F(Countries, IrishAddressesNeedNeitherNumberNorEircode) {
  Expect(
      "IRL", "", kIrishFlags,
      {{"4 Sample Road, Exampleford, Dublin 6W", "Q9 4 Sample Road|Exampleford|Dublin 6W"},
       {"3 Sample Rd, Dublin 4", "Q9 3 Sample Road|Samplesbridge|Dublin 4"},
       {"3 Sample Road, Dublin 6W", "Q5 3 Sample Road|Samplesbridge|Dublin 4 [6W] other-district"},
       {"Apt 2, 18 Sample Road, Samplesbridge Dublin 4",
        "R9 Apartment 2|18 Sample Road|Samplesbridge|Dublin 4|D04 Z1A3"},
       {"3 Bóthar an tSampla, Baile Átha Cliath 4",
        "Q9 3 Sample Road|Samplesbridge|Dublin 4 other-district"},
       {"2 Mill Park Close, Mill Park, Exampleford, Dublin 6W",
        "Q9 2 Mill Park Close|Mill Park|Exampleford|Dublin 6W"},
       {"16 Sample Road, D04 Z1A1",
        "R9 16 Sample Road|Samplesbridge|Dublin 4|D04 Z1A1 other-district"},
       {"Hillview, Knocksample, Ballysample",
        "R9 Hillview|Knocksample|Ballysample|Co. Sample|Z45 A2F1"},
       {"Hillview, Knocksample, Ballysample Co. Sample",
        "R9 Hillview|Knocksample|Ballysample|Co. Sample|Z45 A2F1"},
       {"Knocksample, Ballysample", "Q9 Knocksample|Ballysample|Co. Sample"},
       {"Main Street, Ballysample", "Q9 Main Street|Ballysample|Co. Sample"},
       {"Murphy's Bakery, Main St, Ballysample",
        "R9 Murphy's Bakery|Main Street|Ballysample|Co. Sample|Z45 A1D1"},
       {"Apt 3, 99 Sample Road, Dublin 4", "O5 Sample Road|Samplesbridge|Dublin 4 [Apt 3|99]"},
       // There is a house 18 in Dublin 6W too, which has no flats.
       {"Apt 12, 18 Sample Road, Dublin 4", "O5 18 Sample Road|Samplesbridge|Dublin 4 [Apt 12]"},
       {"12 Main Street, Ballysample, Co. Example",
        "R5 12 Main Street|Ballysample|Co. Sample|Z45 A1D3 [Example]"},
       // Samplesbridge is the village, and not the Sample Road of another district.
       {"16, Samplesbridge, Dublin 4", "O5 Samplesbridge|Dublin 4 [16]"},
       {"12 Main, Ballysample", "R5 12 Main Street|Ballysample|Co. Sample|Z45 A1D3"},
       {"5 Mill Close, Exampleford, Dublin 6W",
        "Q5 5 Mill Park Close|Mill Park|Exampleford|Dublin 6W"},
       {"77 Station Road, Examplestown", "O5 Station Road|Examplestown|Co. Sample [77]"}});
}

// Beside the postcode of another place the words alone must tell where the street ends.
TEST_F(Countries, ALineWithoutCommasIsReadAsTheOneWithThem) {
  Expect("GBR", "", {},
         {{"12 High Street Anytown AB2 4JA", "R5 12 High Street|Anytown|AB1 2CD"},
          {"8 Market Place Newport Sample EH97 1SD",
           "R5 8 Market Place|Old Town|Newport Sample|EH97 2SE"},
          {"100 Quarry Road, Newport Sample, EH97 1SD",
           "P5 Newport Sample|EH97 1SD [100 Quarry Road]"},
          {"The Old School Glen Example", "R9 The Old School|Glen Example|G79 4TT"},
          {"Mill Farm Samplebury AB2 5LW", "R5 Mill Farm|Sample Green|Samplebury|AB2 5LX"}});
  Expect("WLS", "", {},
         {{"Hill Farm St Example", "R5 Fferm y Bryn|Llanenghraifft|Trefsampl|AB7 2AB"},
          {"6 Church Street St Example Sampletown",
           "R9 6 Stryd yr Eglwys|Llanenghraifft|Trefsampl|AB7 2AA"}});
  Expect(
      "IRL", "", {},
      {{"Hillview Knocksample Z45 A2F2", "R5 Hillview|Knocksample|Ballysample|Co. Sample|Z45 A2F1"},
       {"Hilview, Knocksample, Z45 A2F1",
        "R9 Hillview|Knocksample|Ballysample|Co. Sample|Z45 A2F1"}});
}

TEST_F(Countries, WhatStandsBehindTheTownDoesNotHideIt) {
  Expect("FRX", "", {},
         {{"3 impasse des Lilas, Villexemple Rear",
           "R5 3 Impasse des Lilas|96100 Villexemple [Rear]"}});
}

// Where numbers follow their street, more than the number may stand before the town.
TEST_F(Countries, WhatStandsBeforeTheTownMayBelongToTheHouse) {
  Expect("DNK", "", {},
         {{"Mølleåvej 12 kl Eksempelsted", "R9 Mølleåvej 12, kl|Sønder Eksempel|1098 Eksempelsted"},
          {"Mølleåvej 12 kælderen 1098 Eksempelsted",
           "R9 Mølleåvej 12, kl|Sønder Eksempel|1098 Eksempelsted"},
          {"Havnegade 9 bag Prøveby", "R5 Havnegade 9|1099 Prøveby [bag]"}});
  Expect(
      "DEU", "", {},
      {{"Am Mühlbach 7 Hinterhaus Musterstadt", "R9 Am Mühlbach 7|Hinterhaus|05999 Musterstadt"}});
  Expect("NLD", "", {},
         {{"Hoofdstraat 19 hs Voorbeeldstad", "R9 Hoofdstraat 19-hs|9999 XA Voorbeeldstad"},
          {"Burgemeester van Voorbeeldlaan 12, 3 hoog, Voorbeeldstad",
           "R9 Burgemeester van Voorbeeldlaan|12-3|9999 XC Voorbeeldstad"},
          {"Hoofdstraat 5, 3 hoog, Voorbeeldstad",
           "R5 Hoofdstraat 5|9999 XA Voorbeeldstad [3 hoog]"}});
}

TEST_F(Countries, ALetteredFlatIsNotTheOneWithANumberToo) {
  Expect("NZL", "", {},
         {{"Flat 3B, 10 Beach Road, Example Bay, Sampleton",
           "R5 10 Beach Road|Example Bay|Sampleton 5997 [Flat 3B]"},
          {"Flat B, 10 Beach Road, Example Bay, Sampleton",
           "R9 Flat B|10 Beach Road|Example Bay|Sampleton 5997"}});
}

TEST_F(Countries, AUnitMayStandOnEitherSideOfItsStreet) {
  const struct {
    const char *map, *typed, *answer;
  } kRows[] = {
      {"GBR", "25 High Street, Flat 3, Anytown",
       "R9 Flat 3, Rose House|25 High Street|Anytown|AB1 2CD"},
      {"GBR", "9 Castle Terrace Flat 1F2 Newport Sample",
       "R9 1F2|9 Castle Terrace|Newport Sample|EH97 1SA"},
      {"GBR", "25 High Street, 3, Anytown", "R5 Flat 3, Rose House|25 High Street|Anytown|AB1 2CD"},
      {"WLS", "12 Station Road Flat 1 Sampletown", "R9 Fflat 1|12 Heol yr Orsaf|Trefsampl|AB7 1AB"},
      {"IRL", "18 Sample Road Apt 2 Dublin 4",
       "R9 Apartment 2|18 Sample Road|Samplesbridge|Dublin 4|D04 Z1A3"},
      {"AUS", "14 High Street, Unit 2, Sampleton NSW 2998",
       "R9 Unit 2|14 High Street|Sampleton NSW 2998"},
      {"AUG", "14 High Street, Unit 1A, Sampleton NSW 2998",
       "R9 Unit 1A|14 High Street|Sampleton NSW 2998"},
      {"NZL", "14 Queen Street Unit 3 Sampleton", "R9 Unit 3|14 Queen Street|Sampleton 5998"},
      {"NZG", "14 Queen Street, Unit 2, Sampleton", "R9 Unit 2|14 Queen Street|Sampleton 5998"},
      {"LUX", "6 rue de l'Église, étage 2, Modelange",
       "R9 Étage 2|6, Rue de l'Église|9991 Modelange"},
      {"DEU", "Hinterhaus, Am Mühlbach 7, Musterstadt",
       "R9 Am Mühlbach 7|Hinterhaus|05999 Musterstadt"}};
  for (const auto& [map, typed, answer] : kRows) Expect(map, "", {}, {{typed, answer}});
}

TEST_F(Countries, ThePostcodeStandsInForTheTown) {
  Expect("DEU", "", {}, {{"Hauptstr. 5, 05999", "R9 Hauptstraße 5|05999 Musterstadt"}});
  Expect("DNK", "", {}, {{"Havnegade 7, 1. th, 1099", "R9 Havnegade 7, 1 th|1099 Prøveby"}});
  Expect("AUS", "", {}, {{"No. 12 High Street, 2998", "R9 12 High Street|Sampleton NSW 2998"}});
  Expect("AUG", "", {}, {{"No. 5-7 High Street, 2998", "R9 5-7 High Street|Sampleton NSW 2998"}});
}

// Databases have the columns of an address in any order.
TEST_F(Countries, TheTownMayComeFirst) {
  Expect("DNK", "", {},
         {{"1099 Prøveby, Havnegade 7, st th", "R9 Havnegade 7, st th|1099 Prøveby"}});
  Expect("FRX", "", {},
         {{"96100 Villexemple, Entrée B, Résidence Les Tilleuls, 25 rue du Général Exemple",
           "R9 Entrée B|Résidence Les Tilleuls|25 Rue du Général Exemple|96100 Villexemple"}});
  Expect("AUS", "", {},
         {{"NSW 2998, 1 High Street, Sampleton", "R9 1 High Street|Sampleton NSW 2998"},
          {"2998, 1 High Street, Sampleton, NSW", "R9 1 High Street|Sampleton NSW 2998"}});
  Expect("NZL", "", {},
         {{"5998, 14 Queen Street, Sampleton", "R9 14 Queen Street|Sampleton 5998"},
          {"5997 Example Bay, 9 Beach Road", "R9 9 Beach Road|Example Bay|Sampleton 5997"}});
}

// Who types another floor than the one that the data have gets the building, and so does who types
// a unit: "2/20" is not Level 2.
TEST_F(Countries, AnotherFloorIsNotTheOnlyOneThatIsKnown) {
  Expect("NZL", "", {},
         {{"Level 3, Harbour House, 20 Queen Street, Sampleton",
           "P5 Harbour House|20 Queen Street|Sampleton 5998 [Level 3]"},
          {"2/20 Queen Street, Sampleton", "P5 Harbour House|20 Queen Street|Sampleton 5998 [2]"},
          {"L2/20 Queen Street, Sampleton",
           "R9 Example Lawyers|Harbour House|Level 2|20 Queen Street|Sampleton 5998"}});
  Expect("NZG", "", {},
         {{"2/20 Queen Street, Sampleton", "R5 Harbour House|20 Queen Street|Sampleton 5998 [2]"}});
  Expect("LUX", "", {},
         {{"6 rue de l'Église, 3e étage, Modelange",
           "P5 6, Rue de l'Église|9991 Modelange [3e étage]"}});
}

TEST_F(Countries, GermanTownsShareTheBeginningOfTheirNames) {
  std::string streets;
  for (const char* name : {"Am Berg", "Bergstraße", "Gartenweg", "Markt", "Mühlweg", "Lindenweg",
                           "Nordring", "Ostring", "Parkweg", "Ringstraße", "Südring"}) {
    streets += "; S11:" + std::string(name) + "; P11:{1..9}\n";
  }
  Install("DEU", "@set DEU date=15/03/2026\n@order\nX1 L2 C1 S1 P1\n" +
                     samples::SettingsLine("deu", "deu") +
                     "@data\nX11:Deutschland; L21:Neustadt; C11:01844; S11:Schulweg; P11:1\n" +
                     streets +
                     "X11:Deutschland; L21:Neustadt am Fluss; C11:67433; S11:Markt; P11:{1..9}\n"
                     "; S11:Hauptstraße; P11:{1..9}\n"
                     "X11:Deutschland; L21:St. Muster; C11:66386; S11:Markt; P11:{1..9}\n"
                     "@dictionary\n");
  Expect("DEU", "", {},
         {{"Markt 5, Neustadt", "R9 Markt 5|01844 Neustadt"},
          {"Markt 5, 67433 Neustadt", "R5 Markt 5|67433 Neustadt am Fluss"},
          {"Hauptstr. 5, Neustadt", "O5 Neustadt [Hauptstr. 5]"},
          {"Markt 5, Sankt Muster", "R9 Markt 5|66386 St. Muster"}});
}

// These words say nothing that the number or the place behind them does not.
TEST_F(Countries, LittleWordsBeforeANumberOrAPlaceCostNothing) {
  Expect("FRX", "", {},
         {{"n° 12 rue de l'Église, Villexemple", "R9 12 Rue de l'Église|96100 Villexemple"}});
  Expect("IRL", "", {},
         {{"16 Sample Road, Samplesbridge, Co. Dublin",
           "R9 16 Sample Road|Samplesbridge|Dublin 4|D04 Z1A1"},
          {"Smith & Co., 16 Sample Road, Dublin 4",
           "R5 16 Sample Road|Samplesbridge|Dublin 4|D04 Z1A1 [Smith & Co.]"}});
  Expect("DEU", "", {},
         {{"Dorfstr. 5, OT Beispielhausen, 05998 Musterstadt",
           "R9 Beispielhausen|Dorfstraße 5|05998 Musterstadt"}});
}

// A house has several doors to the left.
TEST_F(Countries, ADanishDoorIsToldWithItsFloor) {
  Expect("DNK", "", {},
         {{"Havnegade 7, stuen tv, Prøveby", "R9 Havnegade 7, st tv|1099 Prøveby"},
          {"Havnegaed 7, st tv, Prøeby", "R9 Havnegade 7, st tv|1099 Prøveby"},
          {"Havnegade nr. 9, Prøveby", "R9 Havnegade 9|1099 Prøveby"},
          {"Havnegade 7 st th Proeveby", "R9 Havnegade 7, st th|1099 Prøveby"},
          {"1099 Havnegade 7 1 tv, Prøveby", "R9 Havnegade 7, 1 tv|1099 Prøveby"},
          // Number 9 has no floors, but number 7 has.
          {"Havnegade 9, 1 th, Prøveby", "R5 Havnegade 9|1099 Prøveby [1 th]"},
          {"Havnegade 7, 2. tv, Prøveby", "P5 Havnegade 7|1099 Prøveby [2. tv]"},
          {"Havnegade 7 tv, Prøveby", "P5 Havnegade 7|1099 Prøveby [tv]"}});

  // An operator is not offered the doors of other floors.
  const TestClient interactive(
      {.map = "DNK", .engine = framework::kVerificationEngine, .scripted = false});
  for (const char* floor : {"3.", "kl."}) {
    const std::string typed = "Havnegade 7, " + std::string(floor) + " th, 1099";
    EXPECT_EQ(interactive.Search(typed), "P5") << typed;
    EXPECT_EQ(interactive.Unused(), std::string(floor) + " th") << typed;
  }
}

TEST_F(Countries, InSingaporeABlockIsFoundWithoutItsUnit) {
  Expect("SGP", "", {},
         {{"Blk 35 Contoh Avenue 3 #02-01", "R9 35 Contoh Avenue 3|#02-01|Singapore 990035"},
          {"35 Contoh Avenue 3 #02-02", "P5 35 Contoh Avenue 3|#02-02|Singapore 990035"},
          {"990035 #02-01", "R5 35 Contoh Avenue 3|#02-01|Singapore 990035"},
          {"35 Contoh Avenue 4", "P0 35 Contoh Avenue 3|Singapore 990035 [4]"},
          {"35 Contoh Avenue 4, 990035", "P5 35 Contoh Avenue 3|Singapore 990035 [4]"},
          {"Example Hosptal, Example Rd, 991200",
           "R9 Example Hospital|200 Example Road|Singapore 991200"},
          {"10 Sample Quay", "P9 10 Sample Quay|Singapore 991010"},
          {"Unit #20-02, 10 Sample Quay",
           "R9 Example Shipping|10 Sample Quay|#20-02|Singapore 991010"}});
}

// Somebody else lives at number 3.
TEST_F(Countries, AFlat3BIsNotNumber3) {
  Expect(
      "GBR", "", {},
      {{"Flat 3B, 25 High Street, Anytown",
        "R5 Rose House|25 High Street|Anytown|AB1 2CD [Flat 3B]"},
       {"Flat 3 B 25 High St Anytown", "R5 Rose House|25 High Street|Anytown|AB1 2CD [Flat 3 B]"}});
  Expect("NZL", "", {},
         {{"Unit 3B 14 Queen Street Sampleton", "R5 14 Queen Street|Sampleton 5998 [Unit 3B]"}});
  Expect("AUS", "", {},
         {{"Flat 3B 16 High St Sampleton NSW",
           "R5 Sample House|Flat 3B|16 High Street|Sampleton NSW 2998"},
          {"2B/14 High St Sampleton NSW", "P5 14 High Street|Sampleton NSW 2998 [2B]"}});
  Expect("LUX", "", {},
         {{"6 rue de l'Eglise étage 2B Modelange",
           "P5 6, Rue de l'Église|9991 Modelange [étage 2B]"}});
  Expect("LPG", "", {},
         {{"Flat 2a, Rose House, High Street, Anytown",
           "R9 2A|Rose House|High Street|Anytown|AB1 2CD"}});
}

TEST_F(Countries, ANumberIsKnownInItsOtherWritings) {
  Expect("SGP", "", {},
         {{"35 Contoh Avenue 3 #5-12", "R9 35 Contoh Avenue 3|#05-12|Singapore 990035"},
          {"#2-1 Blk 35 Contoh Ave 3", "R9 35 Contoh Avenue 3|#02-01|Singapore 990035"}});
  Expect(
      "GBR", "", {},
      {{"Flat 02 25 High Street Anytown", "R9 Flat 2, Rose House|25 High Street|Anytown|AB1 2CD"}});
  Expect("DEU", "", {},
         {{"Hauptstr 2 ab Musterstadt", "R9 Hauptstraße 2ab|05999 Musterstadt"},
          {"Hauptstr 2 D - 05999 Musterstadt", "R9 Hauptstraße 2|05999 Musterstadt"},
          {"Hauptstr 2 abc Musterstadt", "R5 Hauptstraße 2|05999 Musterstadt [abc]"}});
  Expect("NLD", "", {},
         {{"Burgemeester van Voorbeeldlaan 12 III Voorbeeldstad",
           "R9 Burgemeester van Voorbeeldlaan|12-3|9999 XC Voorbeeldstad"},
          {"Burgemeester van Voorbeeldlaan 3 Voorbeeldstad",
           "P5 Burgemeester van Voorbeeldlaan|9999 XC Voorbeeldstad [3]"}});
  Expect("AUS", "", {},
         {{"S2 L2 20 Market Sq Sampleton NSW",
           "R9 Example Architects|Exchange Tower|Suite 2, Level 2|20 Market Square|Sampleton NSW "
           "2998"},
          {"F3 16 High St Sampleton NSW",
           "R9 Sample House|Flat 3|16 High Street|Sampleton NSW 2998"}});
  Expect("NZL", "", {},
         {{"F2 15 Hill Road Sampleton", "R9 Flat 2|15 Hill Road|Mount Sample|Sampleton 5996"}});
}

TEST_F(Countries, AHouseIsKnownByItsName) {
  Expect(
      "GBR", "", {},
      {{"2 Rose House High Street Anytown", "R9 Flat 2, Rose House|25 High Street|Anytown|AB1 2CD"},
       {"7 Rose House, High Street, Anytown", "R5 Rose House|25 High Street|Anytown|AB1 2CD [7]"},
       {"Suite 3, 25 High Street, Anytown",
        "R5 Flat 3, Rose House|25 High Street|Anytown|AB1 2CD [Suite]"},
       {"Ivy Cottage, Samplebury", "R5 Ivy Cottage|Green Lane|Sample Green|Samplebury|AB2 5LW"},
       {"Flat 2, Rose House, Anytown", "R5 Flat 2, Rose House|25 High Street|Anytown|AB1 2CD"},
       {"Roes House, Anytown", "R5 Rose House|25 High Street|Anytown|AB1 2CD"},
       {"Crlton Court, Samplebury", "R5 Carlton Court|14 Station Road|Samplebury|AB2 4JE"},
       {"Smith, Jones & Co, Sample Bakery, High Street, Anytown",
        "R5 Sample Bakery|40 High Street|Anytown|AB1 2CE [Smith|Jones & Co]"},
       {"Holly Cottage, Samplebury", "O5 Samplebury [Holly Cottage]"},
       {"Vicarage, Church Street, Samplebury", "R9 The Vicarage|Church Street|Samplebury|AB2 4JB"},
       {"The Grand Hotel, Newport Sample",
        "R5 Grand Hotel|101 Marine Parade|Newport Sample|EH97 1SD"},
       {"The Grand Hotel, 101 Marine Parade, Newport Sample",
        "R9 Grand Hotel|101 Marine Parade|Newport Sample|EH97 1SD"}});
  Expect("LPG", "", {},
         {{"Flat 2 25 High Street Anytown", "P5 High Street|Anytown|AB1 2CD [Flat 2 25]"}});
  Expect("FRX", "", {},
         {{"Bat B, 12 rue de l Eglise 96100 Villexemple",
           "R5 12 Rue de l'Église|96100 Villexemple [Bat B]"},
          {"5 rue Exemple, 96100 Villexemple", "R5 5 Rue du Général Exemple|96100 Villexemple"},
          {"Boulangerie Modèle, 96100 Villexemple",
           "R5 Boulangerie Modèle|14 Rue de l'Église|96100 Villexemple"},
          {"2B chemin du Moulin St Modele les Bains",
           "R9 2 BIS Chemin du Moulin|96210 Saint-Modèle"}});
  Expect("AUS", "", {},
         {{"Creekside, Exampleton NSW", "R5 Creekside|210 Creek Road|Exampleton NSW 2997"},
          {"Exchange House, Sampleton NSW", "O5 Sampleton NSW [Exchange House]"},
          {"Hihg Street, Sampleton NSW", "P5 High Street|Sampleton NSW 2998"},
          {"Mount Sample, Port Example, NSW", "K0"},
          {"Hihg Road, Sampleton NSW", "O5 Sampleton NSW [Hihg Road]"},
          {"Sampleton Psot Shop, PO Box 77, Sampleton NSW",
           "R9 Sampleton Post Shop|PO Box 77|Sampleton NSW 2998"}});
  Expect("NZL", "", {},
         {{"Harbour House, Sampleton", "P5 Harbour House|20 Queen Street|Sampleton 5998"}});
}

TEST_F(Countries, AStreetWithoutTheTypedNumberIsNotAnotherStreet) {
  Expect("NZL", "", {},
         {{"11 Queen Street East, Sampleton 5998", "P5 Queen Street East|Sampleton 5998 [11]"},
          {"11 Queen Street, Sampleton 5998", "R9 11 Queen Street|Sampleton 5998"}});
}

TEST_F(Countries, TheHouseIsTheNumberBesideItsStreet) {
  Expect(
      "DEU", "CleaningAction=E", {},
      {{"Haus 5, Hauptstraße 99, 05999 Musterstadt", "P5 Haus 5|Hauptstraße 99|05999 Musterstadt"},
       {"Hauptstraße 99 Aufgang 5, Musterstadt", "P5 Hauptstraße 99 Aufgang 5|05999 Musterstadt"},
       {"Hauptstraße 5 / 3, Musterstadt", "R5 Hauptstraße 5 3|05999 Musterstadt"},
       {"Hauptstraße 5 / 2. Stock, Musterstadt", "R5 Hauptstraße 5 2. Stock|05999 Musterstadt"},
       {"Wohnung 88 Hauptstraße 5, Musterstadt", "R5 Wohnung 88 Hauptstraße 5|05999 Musterstadt"},
       {"Hauptstraße 5 Gebäude Süd, 05999 Musterstadt",
        "R5 Hauptstraße 5 Gebäude Süd|05999 Musterstadt"}});
  Expect("DNK", "CleaningAction=E", {},
         {{"Havnegade 9 Bagbygning, 1099 Prøveby", "R5 Havnegade 9 Bagbygning|1099 Prøveby"}});
  Expect("GBR", "", {},
         {{"Workshop 4, 99 Harbour Road, Newport Sample",
           "P5 Harbour Road|Newport Sample|EH97 1SB [Workshop 4|99]"},
          {"99 1/2 High Street, Anytown", "O5 High Street|Anytown [99 1/2]"},
          {"4 4 Harbour Road, Newport Sample", "R5 4 Harbour Road|Newport Sample|EH97 1SB [4]"}});
  Expect("NZL", "", {},
         {{"3 Queen Street Level 9, Sampleton 5998", "R5 3 Queen Street|Sampleton 5998 [Level 9]"},
          {"14 1/2 Queen Street, Sampleton 5998", "P5 Queen Street|Sampleton 5998 [14 1/2]"}});
}

// The name of a street is mostly its type: Strandgade has six of the nine letters of Havnegade.
TEST_F(Countries, AStreetThatTheDataLackIsNotTakenForItsNeighbour) {
  Expect("DEU", "", {},
         {{"Hauptstr. 2a, 05999 Musterstadt", "R9 Hauptstraße 2a|05999 Musterstadt"},
          {"Haupstrasse 3, 05999 Musterstadt", "R9 Hauptstraße 3|05999 Musterstadt"},
          {"Bahnhofstr. 4, 05998 Musterstadt", "R5 Bahnhofstraße 4|05999 Musterstadt"},
          {"Gartenstr. 3, 05999 Musterstadt", "P5 05999 Musterstadt [Gartenstr. 3]"},
          {"Gartenstr. 3, Beispielhausen", "O5 Beispielhausen|Musterstadt [Gartenstr. 3]"}});
  Expect("DNK", "", {},
         {{"Havnegade 9, 1099 Prøveby", "R9 Havnegade 9|1099 Prøveby"},
          {"Strandgade 9, 1099 Prøveby", "P5 1099 Prøveby [Strandgade 9]"}});
  Expect("LUX", "", {},
         {{"3, rue de l'Eglise, L-9991 Modelange", "R9 3, Rue de l'Église|9991 Modelange"},
          {"3, rue de l'Ecole, L-9991 Modelange", "P5 9991 Modelange [3|rue de l'Ecole]"}});
}

TEST_F(Countries, ADutchPostcodeStandsInForTheTown) {
  Expect("NLD", "", {},
         {{"Hoofdstraat 1, 9999XA", "R9 Hoofdstraat 1|9999 XA Voorbeeldstad"},
          {"Hoofdstraatje 1, 9999XA", "R5 Hoofdstraat 1|9999 XA Voorbeeldstad"},
          {"Hoofdstraat 12, 9999 XA", "R5 Hoofdstraat 12|9999 XB Voorbeeldstad"},
          // The "ins" of the street is no bis.
          {"Prinsenweg 5, Proefdam", "Q9 Prinsenweg 5|Proefdam"}});
}

TEST_F(Countries, AGazetteerKeepsTheLetterOfANumberApart) {
  Expect("LPG", "", {},
         {{"12A High Street, Anytown, AB1 2CD", "R9 12A High Street|Anytown|AB1 2CD"},
          {"14A-16B High Street, Anytown", "R9 14A-16B High Street|Anytown|AB1 2CD"},
          {"14A High Street, Anytown", "R5 14A-16B High Street|Anytown|AB1 2CD"},
          {"12 High, Anytown", "R5 12 High Street|Anytown|AB1 2CD"}});
}

}  // namespace
}  // namespace search_client
