#include "kernel/element_code.h"

#include <gtest/gtest.h>

namespace {

constexpr uint16_t kAny = kAnyElement;

TEST(ElementCode, ReadsLettersPositionsAndWhatFollows) {
  struct {
    const char* text;
    DDFElementCode code;
    uint32_t flags;
    const char* rest;
  } cases[] = {
      {"s11#, L21", {3, 0, 0, kAny}, kSubmittedElement, "L21"},
      {"P120", {0, 0, 1, kAny}, 0, ""},
      {"S1E", {3, 0, 13, kAny}, 0, ""},
      {"L2", {6, 1, kAny, kAny}, 0, ""},
      {"U", {19, kAny, kAny, kAny}, 0, ""},
      {"S112M", {3, 0, 0, 1}, 0, "M"},
      {"A01a.", {13, kAny, 0, kAny}, 0, "."},
      {"Q11", {}, 0, "Q11"},
      {"D11", {}, 0, "D11"},
      {"", {}, 0, ""},
  };
  for (const auto& c : cases) {
    DDFElementCode code;
    uint32_t flags = 99;
    EXPECT_EQ(DDFParseElement(c.text, code, &flags), c.rest) << c.text;
    EXPECT_EQ(code, c.code) << c.text;
    EXPECT_EQ(flags, c.flags) << c.text;
  }
}

TEST(ElementCode, WritesWhatItReads) {
  for (const char* text : {"S11", "S112", "B1D", "L20", "U", "K12"}) {
    DDFElementCode code;
    DDFParseElement(text, code);
    EXPECT_EQ(DDFElementToText(code), text);
  }
  EXPECT_EQ(DDFElementToText({14, 0, 2, kAny}), "D13");
}

TEST(ElementCode, FindsNarrowAndWideEntriesOfAList) {
  std::vector<DDFElementCode> list;
  for (DDFElementCode code : {DDFElementCode{3, 0, kAny, kAny}, DDFElementCode{6, 1, 0, kAny},
                              DDFElementCode{3, 0, 0, kAny}, DDFElementCode{0, 0, 1, kAny},
                              DDFElementCode{3, 0, 0, kAny}}) {
    kernel::InsertElement(list, code);
  }
  ASSERT_EQ(list.size(), 4U);

  size_t index = 99;
  EXPECT_TRUE(DDFSearchElementList(list, {3, 0, 0, 5}, &index));
  EXPECT_EQ(index, 1U);
  EXPECT_TRUE(DDFSearchElementList(list, {3, 0, 7, kAny}));  // through the entry for any tag
  EXPECT_FALSE(DDFSearchElementList(list, {3, 1, 0, kAny}, &index));
  EXPECT_EQ(index, 3U);
  EXPECT_FALSE(DDFSearchElementList({}, {3, 0, 0, kAny}, &index));
  EXPECT_EQ(index, 0U);

  EXPECT_TRUE(DDFElementInList(list, {6, kAny, kAny, kAny}));
  EXPECT_FALSE(DDFElementInList(list, {6, 2, kAny, kAny}));
}

}  // namespace
