/*
 * Checks the prompts and element lists that SpecifyStep and RangeStepPrompt give as more of an
 * address becomes known. The first case follows one search from the base list to a street and then
 * a house; the second gives a bare list a matched street.
 */
#include "engine/framework/input/step_prompt.h"

#include <gmock/gmock.h>

#include "engine/framework/testing/test_lists.h"
#include "kernel/program/language.h"

namespace framework {
namespace {

using namespace datafiles;
using testing::Contains;
using testing::Not;

// Passes no `start`, so what is known must come from the list itself.
StepSpecification StepOf(const TestLists& lists, const UFPicklist& list,
                         bool hierarchical = false) {
  return SpecifyStep(FMTGetElementTable(*lists.context.formatter), lists.context.code, hierarchical,
                     list);
}

TEST(StepPrompt, AsksForWhatIsStillOpen) {
  TestLists lists("GBN");
  UFPicklist& street = lists.Street("anytown high street");
  EXPECT_EQ(StepOf(lists, lists.base).prompt, "Enter street, organisation or PO Box");
  EXPECT_THAT(StepOf(lists, lists.base).names, Contains(DDFElementCode{kName, 0}));

  EXPECT_EQ(StepOf(lists, street).prompt, "Enter building number/name, organisation or person");
  EXPECT_THAT(StepOf(lists, street).elements, Contains(DDFElementCode{kPremise, 1}));
  // The same street as above: only the hierarchical flag takes the premise away.
  EXPECT_THAT(StepOf(lists, street, true).elements, Not(Contains(DDFElementCode{kPremise, 1})));

  UFPicklist& house = lists.StepInto(lists.Entry(street, "Rose House"));
  EXPECT_EQ(StepOf(lists, house).prompt, "Enter flat/unit number, organisation or person");
  EXPECT_THAT(StepOf(lists, house).elements, Not(Contains(DDFElementCode{kStreet, 1})));
  EXPECT_EQ(RangeStepPrompt("GBR", lists.Entry(house, "Flat 1")), "Enter flat/unit number");
  EXPECT_EQ(RangeStepPrompt("GBR", lists.Entry(street, "2 ...")), "Enter building number");

  // Comes last, because the expectations above are for English texts.
  ASSERT_EQ(KXSetLanguage(dialling::kGerman), 0);
  EXPECT_EQ(StepOf(lists, street).prompt, "Hausnummer/Geb\xE4ude, Firma oder Person eingeben");
}

TEST(StepPrompt, OnARuralRouteAsksForTheBox) {
  const TestLists lists("USA");
  UFPicklist list;
  // The matched street alone decides the prompt here, as no entry is looked up or stepped into.
  list.ptMatchedElem = {{kStreet, 0, 1}};
  EXPECT_EQ(StepOf(lists, list).prompt, "Enter box number");
}

}  // namespace
}  // namespace framework
