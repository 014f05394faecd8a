/*
 * Checks the delivery-point code from whole addresses down to the two digits of single houses and
 * units. CodeOf and PointOf turn a missing result into "none", so that a refusal compares like a
 * value. PointOf fixes ZIP and +4 code, which leaves the house and the unit as the only things
 * that vary.
 */
#include "engine/format/addenza/builtin/delivery_point_code.h"

#include <gtest/gtest.h>

#include "engine/format/testing/test_address.h"

namespace {

using format::TestAddress;

std::string CodeOf(const UFElementData& data) {
  const auto result = DPCBuild(data);
  return result ? result->code : "none";
}

std::string PointOf(const char* house, const char* unit = "") {
  UFElementData data = TestAddress("C11=12345; C21=6789");
  UFAddElement(data, {datafiles::kPremise, 0, 0}, house);
  // An empty unit is left out altogether, so the point comes from the house.
  if (*unit != '\0') UFAddElement(data, {datafiles::kPremise, 1, 0}, unit);
  const auto result = DPCBuild(data);
  return result ? result->delivery_point : "none";
}

TEST(DeliveryPointCode, HasAllDigitsAndTheirCheckDigit) {
  // The first eleven digits add up to 50, so the check digit is 0; for house 1 they add up to 46,
  // which takes 4.
  EXPECT_EQ(CodeOf(TestAddress("P11=123; C11=12345; C21=6789")), "123456789230");
  EXPECT_EQ(CodeOf(TestAddress("P11=1; C11=12345; C21=6789")), "123456789014");
}

TEST(DeliveryPointCode, NeedsBothPartsOfThePostcode) {
  for (const char* address : {"P11=123; C11=12345", "P11=123; C21=6789",
                              "P11=123; C11=1234; C21=6789", "P11=123; C11=12345; C21=67ND", ""}) {
    EXPECT_EQ(CodeOf(TestAddress(address)), "none") << address;
  }
}

TEST(DeliveryPointCode, TellsHousesApartByTheirLastDigits) {
  const std::pair<const char*, const char*> cases[] = {
      {"7", "07"},
      {"1205", "05"},
      {"12 1/2", "12"},
      {"1/2", "99"},
      {"12/3", "99"},
      {"123B", "23"},
      {"N6W23", "23"},
      {"12-3", "23"},
      {"12\x0B"
       "98",
       "12"},
      {"Rose House", "99"},
      {"Box\x11"
       "16",
       "16"},
      {"", "99"},
  };
  for (const auto& [house, point] : cases) EXPECT_EQ(PointOf(house), point) << house;
  // Without a house number the PO box steps in: 1234 gives 34, and a sum of 52 gives the check
  // digit 8.
  EXPECT_EQ(CodeOf(TestAddress("B11=1234; C11=12345; C21=6789")), "123456789348");
}

TEST(DeliveryPointCode, TellsUnitsOfAHouseApart) {
  const std::pair<const char*, const char*> cases[] = {
      {"7", "07"},
      {"0012", "12"},
      {"305", "80"},
      {"Apt\x11"
       "1205",
       "05"},
      {"12-05", "05"},
      {"12A", "21"},
      {"B7", "27"},
      {"K7", "17"},
      {"B12-", "12"},
      {"12A 1/2", "21"},
      {"C", "75"},
      {"C 1/2", "75"},
      {"1/2", "00"},
      {"Apt\x11", "00"},
      {"#4", "99"},
  };
  // House 200 would give 00 by itself, so the other points show that the unit decides.
  for (const auto& [unit, point] : cases) EXPECT_EQ(PointOf("200", unit), point) << unit;
}

TEST(DeliveryPointCode, TakesTheChosenMemberOfARun) {
  UFElementData data = TestAddress("P11=200 pos=2; C11=12345 pos=1");
  LL2Range& run =
      datafiles::AddTestRange(data, {datafiles::kPremise, 1, 0}, 101, 1, 8, "Apt\x11").range;
  LL2RangeItem& add_on = run.items.Add();
  add_on.wObjType = datafiles::kPostcode;
  add_on.wLevelNum = 1;
  add_on.dwNum = 9;
  add_on.bySize = 4;
  // The unit's item has no matched text yet, and no +4 code comes out of the range.
  EXPECT_EQ(CodeOf(data), "none");
  run.items[0].psMatch = "105";
  // 105 lies four past the start at 101, so the +4 code moves from 9 to 13 and is written 0013.
  // The unit gives 25 + 5, or 30.
  EXPECT_EQ(CodeOf(data), "123450013308");
}

}  // namespace
