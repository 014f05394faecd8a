// Rules of the United States and Ireland that the samples' own settings seldom call upon. The
// client's tests have the ordinary searches.
#include "engine/datafiles/search_instance.h"
#include "engine/datafiles/testing/test_record.h"
#include "engine/verification/client/protocol/element_flags.h"
#include "engine/verification/matching/core/data/record_queries.h"
#include "engine/verification/matching/core/stages/zip_stage.h"
#include "engine/verification/matching/rules/countries/street_check.h"
#include "engine/verification/matching/rules/countries/usa.h"
#include "engine/verification/matching/testing/scoring_rig.h"
#include "engine/verification/matching/testing/searcher.h"

namespace matching {
namespace {

using datafiles::ElementName;

void Interactive(protocol::CreateMessage& config) {
  config.verification = true;
  config.Certification = false;
}

TEST(UnitedStates, WordsTakeTheirNumbersAndLoseTheirPlural) {
  std::string words;
  // SLGCsmNextWord takes each word off the front of the text, which is what lets the loop end. The
  // bars show where it cuts: "12 34" stays one word and "66" goes with Route, while "5th" falls
  // into "5" and "th".
  std::string_view text = " 12 34 Mills Route 66 Streets 5th ";
  while (const auto word = SLGCsmNextWord(text)) (words += *word) += '|';
  EXPECT_EQ(words, "12 34|Mill|Route 66|Street|5|th|");
}

TEST(UnitedStates, AStreetMayBeWrittenOutButNotChanged) {
  // Carets part the sub-items of the street, so "^Main^Ave" has an empty first one and no leading
  // direction. A direction that just one side has fails the row, whichever side that is, and so
  // does a typo ("Mian") or another number (RR 3 for RR 2).
  const struct {
    const char *input, *street;
    bool passes;
    DataSetKind kind = DataSetKind::kUsa;
  } kRows[] = {
      {"12 North Main Avenue", "S11:N^Main^Ave", true},
      {"12 N.W. Main Ave. S.E.", "S11:NW^Main^Ave^SE", true},
      {"12 Main Ave North", "S11:^Main^Ave^N", true},
      {"12 Rte 66", "S11:^Route 66", true},
      {"12 Main Ave", "S11:N^Main^Ave", false},
      {"12 Main Ave", "S11:^Main^Ave^N", false},
      {"12 Main Road", "S11:^Main^Ave", false},
      {"12 Mian Ave", "S11:^Main^Ave", false},
      {"12 N Main Ave", "S11:^Main^Ave", false},
      {"12 Main Ave N", "S11:^Main^Ave", false},
      {"12 Water St", "S11:Rue^Water", true, DataSetKind::kCan},
      {"12 Water Ave", "S11:Rue^Water", false, DataSetKind::kCan},
      {"12 Rte 2", "S12:Route^2", true, DataSetKind::kCan},
      {"12 RR 3", "S12:RR^2", false, DataSetKind::kCan},
  };
  for (const auto& row : kRows) {
    // The Canadian rows draw on these settings: RUE translated as ST lets "Water St" pass for
    // "Rue^Water", and RTE as an equivalent of ROUTE lets "Rte 2" pass for "Route^2".
    ScoringRig rig(
        "Abbreviations=S11,T,AVE,AVENUE\n+S11,T,RD,ROAD\n+S11,D,N,NORTH\n"
        "Translations=S11,T,RUE,ST\nEquivalences=ROUTE,RTE,RR\n+AVE,AVENUE\n+RD,ROAD\n"
        "ScoreWeighting=S11:100(10,60,20,10)\nScoreThreshold1=S11:40;95\n"
        "ExtendedRetentionResourceCount=1\nExtendedRetentionResource1=N,,0",
        row.kind);
    rig.Type(row.input);
    rig.Score(std::string("P11:12; ") + row.street);
    // The check reads the map that scoring leaves in the match, so Score has to come first.
    EXPECT_EQ(SLGCountryStreetCheck(rig.instance, rig.record, rig.match.map), row.passes)
        << row.input << " as " << rig.Mapped();
  }
}

TEST(UnitedStates, ANumberBehindTheStreetLeadsFromTheBuildingToItsFlat) {
  Searcher searcher("USA", {}, Interactive);
  SLGMatch& best = searcher.instance.search.best;
  searcher.Find("200 Main St, C:12395");
  // A copy of the match is cut back to the building. Its position is moved to the premise before
  // the pruning, which uses it, and the partial flag makes it look like a search that stopped
  // short of the flat.
  SLGMatch building = best;
  building.position = SLGGetLevelPosition(best.data, datafiles::kPremise, 0);
  building.result_flags = ResultFlags::kPartial;
  SLGScorePruneItemsAfter(building.data, building.position);

  const std::pair<std::string, const char*> kRows[] = {
      {"5", "2005"}, {"No 102", "2010"}, {"9", ""}, {"Floor 5", ""}, {"A5", ""}};
  for (const auto& [unit, plus_four] : kRows) {
    searcher.Type("200 Main St " + unit + ", C:12395");
    // The refinement changes best in place, so each row has to start again from the building.
    best = building;
    // The return value is 0 for the rows without a flat too. Success shows in the +4 code and in
    // the cleared result flags.
    EXPECT_EQ(SLGCountryUSARefineBySubpremise(searcher.instance), 0);
    EXPECT_EQ(ElementName(datafiles::WithChosenMembers(best.data), "C21"_element), plus_four)
        << unit;
    EXPECT_EQ(best.result_flags == 0, *plus_four != '\0') << unit;
  }
}

TEST(UnitedStates, TheOneFlatThatWasTypedDecidesBetweenEquals) {
  // The literal is split because a hex escape takes in all hex digits that follow it: "\x1112"
  // would be read as one character.
  for (const auto& [input, chosen] : {std::pair("1 Elm St apt 12",
                                                "Apt\x11"
                                                "12"),
                                      {"1 Elm St Apt 1 Apt 12", ""},
                                      {"1 Elm St", ""}}) {
    ScoringRig rig({}, DataSetKind::kUsa);
    rig.Type(input);
    SearchState& search = rig.instance.search;
    search.best.data = datafiles::TestRecord("P11:1; P21:Apt^1");
    search.alternatives.emplace_back().data = datafiles::TestRecord("P11:1; P21:Apt^12");
    EXPECT_EQ(SLGCountryUSARefineBySubpremise(rig.instance), 0);
    // An emptied list of alternatives is the sign that a choice was made. With both flats typed,
    // or none, the alternative stays and the row expects "".
    EXPECT_EQ(search.alternatives.empty() ? ElementName(search.best.data, "P21"_element) : "",
              chosen);
  }
}

TEST(UnitedStates, AMatchGoesDownToItsOnlyFirm) {
  Searcher searcher;  // the American firms have their +4 codes below them
  SLGMatch& best = searcher.instance.search.best;
  for (const auto& [input, firm] :
       {std::pair("B:77, Anytown", "Sample Post Shop"), {"12 High Street, Anytown", ""}}) {
    searcher.Find(input);
    // Pruning from one position earlier also takes away the item at the match's own position,
    // while best.position itself stays as Find left it.
    SLGScorePruneItemsAfter(best.data, best.position - 1);
    best.result_flags = ResultFlags::kPartial;
    EXPECT_EQ(SLGCountryUSADescendToChild(searcher.instance), 0);
    // The partial flag set above is gone only if the descent has found its firm, so a row without
    // one compares as "".
    EXPECT_EQ(best.result_flags == 0 ? ElementName(best.data, "O11"_element) : "", firm);
  }
}

TEST(UnitedStates, AHouseTakesThePlusFourOfItsOnlyChildOrOfItsStreet) {
  Searcher searcher("USA", "[Override.Velmora]\nExtendedRetentionRules=\n", Interactive);
  searcher.search_options.search_mode = SearchMode::kDataOnly;
  SLGInstance& instance = searcher.instance;
  const auto house_of = [&](std::string_view input) {
    searcher.Find(input);
    return SLGGetLevelPosition(instance.search.best.data, datafiles::kPremise, 0);
  };
  // The record is read afresh from the tree, so its +4 code comes from the fill and not from the
  // record of the last search.
  const auto plus_four_of = [&](uint32_t house) {
    LL2Data record;
    EXPECT_EQ(instance.data.tree->GetDataAt(house, &record), 0);
    EXPECT_EQ(SLGCountryUSAFillPlusFour(instance, record, house), 0);
    return std::string(ElementName(record, "C21"_element));
  };

  EXPECT_EQ(plus_four_of(house_of("123 Main St, C:12395")), "1021");
  const uint32_t building = house_of("200 Main St, C:12395");
  EXPECT_EQ(plus_four_of(building), "");
  // The same building now gets 1006 where it got nothing before: the fill also depends on what the
  // last search left in the instance, so the order of these calls matters.
  searcher.Find("110 Main St, C:12395");
  EXPECT_EQ(plus_four_of(building), "1006");
}

TEST(Ireland, ADistrictOfDublinThatDiffersIsFlagged) {
  using Irl = ElementFlags::Irl;
  // Case does not count ("6w" equals "6W"), but 6 and 6W are different districts. Dublin 12
  // differs from the first district and equals the second, so it sets both flags. The last row
  // expects the flag even for the right district, as no house or street was typed with it.
  const std::pair<const char*, uint32_t> kRows[] = {
      {"4 Sample Road, Dublin 6w", 0},
      {"4 Sample Road, Dublin 6", Irl::kDistrictDiffers},
      {"4 Sample Road, Dublin 12", Irl::kDistrictDiffers | Irl::kSecondDistrictEqual},
      {"Dublin 6W", Irl::kDistrictDiffers},
  };
  for (const auto& [input, flags] : kRows) {
    ScoringRig rig({}, DataSetKind::kIrl);
    rig.Type(input);
    rig.Score("P11:4; S11:Sample Road; L21:Dublin/Dublin 6W; L22:Dublin 12/D12");
    RulesOfCountry(DataSetKind::kIrl).CheckMatch(rig.instance, rig.record, rig.match);
    EXPECT_EQ(rig.match.element_flags, flags) << input;
  }
}

}  // namespace
}  // namespace matching
