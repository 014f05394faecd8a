#include "kernel/date.h"

#include <gtest/gtest.h>

#include "kernel/error.h"
#include "kernel/program/language.h"

namespace {

using kernel::DateText;

TEST(Date, PicturesUseTheCurrentLanguage) {
  const KXDate date{5, 3, 2006};
  EXPECT_EQ(DateText("dd/mm/yyyy", date), "05/03/2006");
  EXPECT_EQ(DateText("d.m.yy", date), "5.3.06");
  EXPECT_EQ(DateText("dddd dd MMMM yyyy", date), "Sunday 05 March 2006");
  EXPECT_EQ(DateText("ddd d mmm", date), "Sun 5 Mar");
  EXPECT_EQ(DateText("dd mmmm yyyy dddd", {}), "00  0000 ");
  KXSetLanguage(33);
  EXPECT_EQ(DateText("d mmmm yyyy", date), "5 mars 2006");
  KXSetLanguage(44);
  char out[5];
  KXDateFormat(out, sizeof(out), "dd/mm/yyyy", date);
  EXPECT_STREQ(out, "05/0");
}

TEST(Date, TextsAreReadByPicture) {
  struct Case {
    const char* text;
    const char* picture;
    KXDate date;  // zero: refused
  };
  const Case cases[] = {
      {"03-15-2006", "mm-dd-yyyy", {15, 3, 2006}},
      {"20060315", "yyyymmdd", {15, 3, 2006}},
      {" 29/2/04 ", "dd/mm/yyyy", {29, 2, 2004}},
      {"1/1/70", "d/m/yy", {1, 1, 1970}},
      {"00500101", "yyyymmdd", {1, 1, 50}},
      {"29/02/2005", "dd/mm/yyyy", {}},
      {"00000000", "yyyymmdd", {}},
      {"2006031", "yyyymmdd", {}},
      {"200603", "yyyymmdd", {}},
      {"20060315x", "yyyymmdd", {}},
      {"03/15/2006", "mm-dd-yyyy", {}},
      {"", "yyyymmdd", {}},
  };
  for (const Case& c : cases) {
    KXDate date{9, 9, 9};
    KXStatus status = KXDateParse(c.text, c.picture, &date);
    EXPECT_EQ(date, c.date) << c.text;
    EXPECT_EQ(status, c.date == KXDate{} ? kNotPossible : 0) << c.text;
  }
  KXDate date;
  KXDateFromNumbers(&date, "15/3/2006");
  EXPECT_EQ(date, (KXDate{15, 3, 2006}));
  KXDateFromNumbers(&date, "15, 3");
  EXPECT_EQ(date, (KXDate{15, 3, 0}));
}

TEST(Date, SumsKeepToTheCalendar) {
  struct Case {
    KXDate date;
    int32_t days, months, years;
    KXDate sum;
  };
  const Case cases[] = {
      {{31, 1, 2023}, 0, 1, 0, {28, 2, 2023}},
      {{31, 1, 2023}, 1, 1, 1, {1, 3, 2024}},  // by way of 29 February
      {{15, 1, 2023}, 0, -13, 0, {15, 12, 2021}},
      {{1, 3, 2024}, -1, 0, 0, {29, 2, 2024}},
      {{1, 1, 2024}, INT32_MAX, INT32_MAX, INT32_MAX, {31, 12, 9999}},
      {{1, 1, 2024}, INT32_MIN, INT32_MIN, INT32_MIN, {1, 1, 0}},
  };
  for (const Case& c : cases) {
    KXDate date = c.date;
    KXDateAdd(&date, c.days, c.months, c.years);
    EXPECT_EQ(date, c.sum) << DateText("dd/mm/yyyy", c.date) << " gave "
                           << DateText("dd/mm/yyyy", date);
  }
  EXPECT_EQ(KXDateDiffDays({28, 2, 2024}, {1, 3, 2024}), 2);
  EXPECT_EQ(KXDateDiffDays({1, 3, 2024}, {28, 2, 2024}), -2);
  EXPECT_EQ(KXDateDiffDays({31, 2, 2023}, {1, 3, 2023}), 1);
}

TEST(Date, TimeStampsSplitAtTheirFirstBlank) {
  char stamp[32];
  KXTimeStampText(stamp);
  unsigned hour, minute, second, day, month, year;
  ASSERT_EQ(
      std::sscanf(stamp, "%2u:%2u:%2u %2u/%2u/%2u", &hour, &minute, &second, &day, &month, &year),
      6);
  KXDate today;
  KXDateToday(&today);
  EXPECT_EQ(year, today.year % 100u);
}

}  // namespace
