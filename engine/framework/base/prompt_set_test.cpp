/*
 * Checks the prompt view and the rewriting of typed prompt values. The first test runs a table of
 * texts through ValidatePromptValue alone and needs no view. The others share a fixture that
 * builds a small view: first the fields of the store, then the view fields, which refer to them by
 * tag. They then set, clear, copy and describe values and expect exact status codes, so a changed
 * code fails here even when the refusal itself stays.
 */
#include "engine/framework/base/prompt_set.h"

#include <gtest/gtest.h>

#include "engine/framework/base/messages.h"
#include "kernel/error.h"

namespace framework {
namespace {

using Field = UFPromptStoreField;

TEST(PromptValues, AreCheckedAndRewrittenByTheirType) {
  struct Case {
    uint32_t type;
    const char *typed, *stored;  // stored: null when it is refused
  };
  // The two rows for 01387 35000 differ only in the blank. Without it the first six digits,
  // 013873, are taken as a long area code; with it the code ends after five.
  const Case cases[] = {
      {Field::kDate, "251299", "25/12/1999"},
      {Field::kDate, "3/4/05 ", "03/04/2005"},
      {Field::kDate, "1.2.1850", "01/02/1850"},
      {Field::kDate, "31/13/2000", nullptr},
      {Field::kDate, "25121999", nullptr},
      {Field::kDate, "3/4", nullptr},
      {Field::kDate, "3/4/05x", nullptr},
      {Field::kNumeric, "-12", "-12"},
      {Field::kNumeric, "12a", nullptr},
      {Field::kTelephone, "020 7123 4567", "020 71234567"},
      {Field::kTelephone, "0121 496 0000", "0121 4960000"},
      {Field::kTelephone, "0138735000", "013873 5000"},
      {Field::kTelephone, "01387 35000", "01387 35000"},
      {Field::kTelephone, "07700900123", "07700 900123"},
      {Field::kTelephone, "1632960012", nullptr},
      {Field::kTelephone, "01632-960012", nullptr},
      {Field::kTelephone, "0163", nullptr},
  };
  for (const Case& c : cases) {
    std::string value = c.typed;
    EXPECT_EQ(ValidatePromptValue(c.type, value), c.stored != nullptr ? 0 : kInvalidPromptValue)
        << c.typed;
    // A refused value must come back just as it was typed, not half rewritten.
    EXPECT_EQ(value, c.stored != nullptr ? c.stored : c.typed);
  }
}

class PromptViewTest : public testing::Test {
 protected:
  // googletest makes a new fixture for each test, so values set in one never reach another. A
  // failed ASSERT here also keeps the test's body from running.
  void SetUp() override {
    view_.AddGroup("Place", "Where");
    ASSERT_EQ(view_.AddStoreField({.id = 1, .prompt = "Town", .tag = "Town", .group = "Place"}), 0);
    ASSERT_EQ(view_.AddStoreField({.id = 2,
                                   .prompt = "Line",
                                   .tag = "Line",
                                   .initial_value = "x",
                                   .flags = Field::kManyValues | Field::kValidateEmpty,
                                   .group = "Place"}),
              0);
    ASSERT_EQ(view_.AddStoreField({.id = 3, .tag = "Fixed", .flags = Field::kReadOnly}), 0);
    ASSERT_EQ(view_.AddViewField({.tag = "Town"}), 0);
    // The repeated Town is accepted but takes no position of its own: the tests below find Line at
    // position 1.
    ASSERT_EQ(view_.AddViewField({.tag = "Town"}), 0);
    ASSERT_EQ(view_.AddViewField({.tag = "Line", .prompt = "Second line", .value_index = 1}), 0);
    ASSERT_EQ(view_.AddViewField({.tag = "Fixed"}), 0);
  }
  UFPromptView view_ = *UFPromptViewCreate();
};

TEST_F(PromptViewTest, ValuesAreFoundByPositionIdOrTag) {
  EXPECT_EQ(view_.SetValue({.id = 1}, "Anytown"), 0);
  EXPECT_EQ(view_.SetValue({.position = 1}, "second"), 0);
  EXPECT_EQ(view_.SetValue({.tag = "Line#3"}, "fourth"), 0);
  EXPECT_EQ(view_.SetValue({.position = 40}, "surplus"), 0);
  EXPECT_EQ(*view_.Value(1), "Anytown");
  EXPECT_EQ(*view_.Value(2, 1), "second");
  // The initial value "x" of the store does not show up as value 0 of Line.
  EXPECT_EQ(view_.Value(2, 0), nullptr);
  // Bit 0 comes from Town's only value, bits 1 and 3 from the values of Line with those indexes.
  EXPECT_EQ(view_.FindGroup("Place")->value_mask, 0b1011U);
  EXPECT_EQ(view_.FindField(Field::kSurplusId)->values.at(40), "surplus");

  // The copy must own its values, since it is read again after the original was cleared.
  const UFPromptView clone = view_;
  view_.ClearValues();
  EXPECT_EQ(view_.Value(1), nullptr);
  // Line keeps an empty text at index 1, the one its view field refers to, and loses the value at
  // index 3.
  EXPECT_EQ(view_.FindField(2)->values, (std::map<uint32_t, std::string>{{1, ""}}));
  EXPECT_EQ(*clone.Value(2, 3), "fourth");
}

TEST_F(PromptViewTest, RefusesWhatItDoesNotHave) {
  // Town lacks kManyValues and so has no value 2; the other two fail by an index that is too high
  // and one that is no number.
  for (const char* tag : {"Town#2", "Line#40", "Line#x"}) {
    EXPECT_EQ(view_.SetValue({.tag = tag}, "v"), kUnknownPromptSpecifier) << tag;
  }
  EXPECT_EQ(view_.SetValue({.tag = "County"}, "v"), kNoSuchItem);
  EXPECT_EQ(view_.SetValue({.tag = "Fixed"}, "v"), kPromptFieldNotSet);
  EXPECT_EQ(view_.AddViewField({.tag = "County"}), kPromptSetNotCreated);
  EXPECT_EQ(view_.AddStoreField({.id = 4, .initial_value = "x", .flags = Field::kDate}),
            kPromptSetNotCreated);
}

TEST_F(PromptViewTest, TheViewsTextsGoBeforeThoseOfTheStore) {
  PromptFieldInformation line;
  ASSERT_EQ(view_.Describe({.position = 1}, &line), 0);
  EXPECT_EQ(line.prompt, "Second line");
  EXPECT_EQ(line.group_text, "Where");
  EXPECT_EQ(line.initial_value, "");
  // kValidateEmpty, which the store field also has, is not handed on.
  EXPECT_EQ(line.flags, Field::kManyValues);
}

}  // namespace
}  // namespace framework
