#include "engine/indexes/house_numbers/comparison.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <string>

#include "engine/datafiles/testing/test_record.h"
#include "engine/indexes/left_out.h"

namespace house_numbers {
namespace {

// What the address says to each number of the text: "whole another".
std::string Answers(const char* data_set, const std::string& typed, const LL2Data& address) {
  constexpr const char* kNames[] = {"silent", "another", "part", "around", "more", "whole"};
  const TypedNumbers numbers(HabitsOf(data_set), typed);
  std::string answers;
  for (const Number& number : numbers.All()) {
    const Answer answer = AnswerOf(numbers, number, address);
    (answers += answers.empty() ? "" : " ") += kNames[static_cast<size_t>(answer.verdict)];
  }
  return answers;
}

constexpr struct {
  const char *data_set, *typed, *address, *answers;
} kTests[] = {
    // A blank at the end says that the text is finished.
    {"GBR", "12 high st", "P11:12; S11:High^Street", "whole"},
    {"GBR", "12 high st", "P11:14; S11:High^Street", "another"},
    {"GBR", "12 high st", "P11:12A; S11:High^Street", "more"},
    {"GBR", "12a high st", "P11:12; S11:High^Street", "another"},
    {"GBR", "1", "P11:12; S11:High^Street", "more"},
    {"GBR", "1 ", "P11:12; S11:High^Street", "another"},
    {"GBR", "5-7 high st", "P11:5-7", "whole"},
    {"GBR", "7 high st", "P11:5-7", "more"},
    {"GBR", "6 high st", "P11:4-8", "around"},
    {"GBR", "5 high st", "P11:4-8", "another"},
    {"GBR", "5-7 high st", "P11:5", "part"},
    {"GBR", "5-7 high st", "P11:5A", "another"},
    {"NLD", "Plein 6 ", "P11:2^6", "another"},
    {"NLD", "Plein 17-a ", "P11:17^A", "whole"},
    {"FRX", "12b rue Haute", "P11:12; P12:BIS", "whole"},
    {"LPG", "16b high st", "P11:14^A^16^B", "more"},
    // A letter may be a flat, or belong to a name.
    {"GBR", "10b high st", "P11:10; P21:Flat^B", "whole"},
    {"ESP", "Calle Mayor 2a, 1\xBA Dcha", "P11:2; P21:1\xBA^Dcha", "another another another"},
    {"USA", "51 G Maple Rd", "P11:51; S11:G^Maple^Rd", "whole"},
    {"USA", "51 G Maple Rd", "P11:51; S11:Maple^Rd", "another"},
    {"GBR", "16 h", "P11:16; S11:High^Street", "whole"},
    {"GBR", "16 h", "P11:16; S11:Station^Road", "another"},
    // Units lie in their houses, and a house is known by them where it has no number.
    {"GBR", "Flat 2, 25 High St", "P11:25; P12:Rose House; P21:Flat^2", "whole whole"},
    {"GBR", "Flat 2, 12 High St", "P11:25; P12:Rose House; P21:Flat^2", "another another"},
    {"GBR", "2 rose house", "P11:25; P12:Rose House; P21:Flat^2", "whole"},
    {"GBR", "2 ", "P11:25; P12:Rose House; P21:Flat^2", "whole"},
    {"GBR", "3 r", "P11:25; P12:Rose House; P21:Flat^3", "whole"},
    {"GBR", "1, 14 High St", "P11:14; P21:Unit^1", "whole whole"},
    {"GBR", "Unit 7 Station Hotel", "P11:7; S11:Station^Road", "silent"},
    {"GBR", "apt 10", "P21:Shed^10", "whole"},
    {"GBR", "Unit 2, 5 Long Drive", "P21:Unit^2; S11:Long^Drive", "whole silent"},
    {"USA", "200 Main St 4b", "P11:200; P21:Apt^4", "whole another"},
    {"USA", "200 Main St Apt 4b", "P11:200; P21:Apt^4", "whole another"},
    // Levels and units do not stand for each other, in either direction.
    {"AUS", "Suite 2, 20 Market Sq", "P11:20; P31:Level^2", "silent whole"},
    {"AUS", "Suite 2, 20 Market Sq", "P11:20; P31:2nd Floor", "silent whole"},
    {"AUS", "Level 2, 20 Market Sq", "P11:20; P41:Suite^2", "silent whole"},
    {"AUS", "Level 2, 20 Market Sq", "P11:20; P31:Level^2; P41:Suite^1", "whole whole"},
    {"SGP", "#05-12, 35 Contoh Ave", "P11:35; P21:#05-12", "whole whole"},
    {"SGP", "#05-1", "P11:35; P21:#05-12", "more"},
    {"SGP", "Contoh Avenue 3 35", "P11:35; S11:Contoh^Avenue^3", "silent whole"},
    {"DNK", "Havnegade 7, 1. th", "P11:7; P21:1; P31:th", "whole whole whole"},
    {"DNK", "Havnegade 7, 1. th", "P11:7; P21:3; P31:th", "whole another another"},
    {"DNK", "Havnegade 7, 2. 4", "P11:7; P21:2; P31:4", "whole whole whole"},
    {"DNK", "Havnegade 7, 2. 4", "P11:7; P21:4; P31:2", "whole another another"},
    {"DNK", "Havnegade 7, 2. 2", "P11:7; P21:2", "whole whole silent"},
    {"ESP", "Calle Mayor 2, 2\xBA dcha", "P11:2; P21:2\xBA^A", "whole another another"},
    {"ESP", "Calle Mayor 2, 2\xBA A", "P11:2; P21:2\xBA^A", "whole whole whole"},
    // A number, a letter and a unit's word may belong to names.
    {"FRX", "3e rue Haute", "P11:3; S11:Rue^Haute", "another"},
    {"FRX", "3e Avenue", "P11:3; S11:3e^Avenue", "silent"},
    {"USA", "State Route 7", "P11:7; S11:State Route 6", "another"},
    {"GBR", "Harbour Office 22", "P11:22; P12:Harbour Office", "whole"},
    {"GBR", "Villa P", "P12:Villa Prueba", "more"},
    {"GBR", "2-25 high st", "P11:25; P21:Flat^2", "more"},
    {"GBR", "1/2 high st", "P21:Flat^1-2; S11:High^Street", "more whole"},
    {"GBR", "2 high st", "P21:Flat^2; S11:High^Street", "whole"},
    {"GBR", "unit 7 m", "P12:Maple Tower; P21:Unit^7", "whole"},
    {"GBR", "Flat 1/2, 15 High St", "P11:15; P21:Flat^1-2", "more whole whole"},
    {"GBR", "A/8 high st", "P11:8A", "whole whole"},
    {"GBR", "35, 39 high st", "P11:35-39", "whole whole"},
    {"AUS", "13/15 High St", "P11:13-15", "whole whole"},
    {"AUS", "13/15 High St", "P11:13-15; P41:Unit^15", "another whole"},
    {"GBR", "Studio 54", "O11:Studio 54; P11:3", "more"},
};

TEST(Comparison, TellsTheAddressFromItsNeighbours) {
  for (const auto& test : kTests) {
    EXPECT_EQ(Answers(test.data_set, test.typed, datafiles::TestRecord(test.address)), test.answers)
        << test.typed << " in " << test.address;
  }
}

TEST(Comparison, NeedsEachRowOfItsTable) {
  for (int number = 0; const void* row : RowsOfComparison()) {
    ++number;
    indexes::left_out = row;
    EXPECT_FALSE(std::ranges::all_of(kTests,
                                     [](const auto& test) {
                                       return Answers(test.data_set, test.typed,
                                                      datafiles::TestRecord(test.address)) ==
                                              test.answers;
                                     }))
        << "row " << number;
  }
  indexes::left_out = nullptr;
}

TEST(Comparison, NamesTheMemberOfARun) {
  LL2Data address = datafiles::TestRecord("P11:25; S11:High^Street");
  datafiles::AddTestRange(address, {datafiles::kPremise, 1, 0}, 9, 1, 4, "Flat\x11\x07");
  const TypedNumbers typed(HabitsOf("GBR"), "flat 10, 25 high st"),
      begun(HabitsOf("GBR"), "flat 1");
  const Answer answer = AnswerOf(typed, typed.All()[0], address);
  EXPECT_EQ(answer.verdict, Verdict::kWhole);
  EXPECT_TRUE(answer.has_word);
  EXPECT_EQ(answer.item.level, 1);
  EXPECT_EQ(answer.item.member, 1u);
  EXPECT_EQ(AnswerOf(begun, begun.All()[0], address).verdict, Verdict::kMore);
}

}  // namespace
}  // namespace house_numbers
