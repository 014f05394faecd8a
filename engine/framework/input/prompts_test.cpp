/*
 * Checks the prompts that go with a search, the choice of prompt sets, the preparing of typed
 * lines and the life of a prompt view. The tests send requests through a TestSearch, so each goes
 * the whole way from dispatch to framework and engine. The last one brings an engine with prompts
 * of its own to show when the view passes from the engine to the framework.
 */
#include "engine/framework/base/prompt_set.h"
#include "engine/framework/testing/test_search.h"
#include "engine/settings/records/picklist_record.h"

namespace framework {
namespace {

TEST(Prompts, FollowTheSteps) {
  TestSearch search;
  // The use of at makes a missing line fail the test by an exception.
  auto prompt = [&] { return search.Ask(UFPrompt{search.instance}).lines.at(0).text; };
  search.Search("high street");
  EXPECT_EQ(prompt(), "Enter selection");
  search.StepIn("Anytown");
  EXPECT_EQ(prompt(), "Enter building number/name or organisation");
  search.StepIn("2 ... 20");
  // The entry is a range of premises, so the prompt asks for the number alone. Stepping out has to
  // bring the wider prompt back, which shows that the stored one was renewed.
  EXPECT_EQ(prompt(), "Enter building number");
  search.StepOut();
  EXPECT_EQ(prompt(), "Enter building number/name or organisation");
}

TEST(Prompts, SetsAreChosenByTheirSelector) {
  TestSearch search;
  EXPECT_EQ(search.Ask(UFPromptSetLines{search.instance, 2}).lines->at(1).description, "Street");
  // All three are valid selectors, but the test data has no sets for them. 7 is the first that is
  // refused.
  for (uint16_t selector : {0, 1, 6}) {
    EXPECT_TRUE(search.Ask(UFPromptSetLines{search.instance, selector}).lines->empty());
  }
  search.Ask(UFPromptSetLines{search.instance, 7}, kInvalidPromptSet);
}

TEST(Prompts, TypedLinesBecomeOneSearchText) {
  TestSearch search({.map = "USA"});
  const UFPrepareInput lines{search.instance, "200 main st apt 5||Anytown|12395", '|', 2};
  // "Apartment 5" is taken out of the street's line and put last. It has no closing comma, because
  // it didn't come from a field for apartments.
  EXPECT_EQ(search.Ask(lines).prepared, "200 Main St,Anytown,12395,,Apartment 5");
  EXPECT_EQ(search.Ask(lines).flags, 0x44U);
  search.Select("GBR");
  // Other data has no US rules: the first line stays whole and only the empty one goes.
  EXPECT_EQ(search.Ask(lines).prepared, "200 main st apt 5,Anytown,12395,");
  search.Select("GBR", kVerificationEngine);
  // Quoting keeps the empty line as "", whereas a text box loses its blank lines before the
  // quoting.
  EXPECT_EQ(search.Ask(lines).prepared, "\"200 main st apt 5\",\"\",\"Anytown\",12395");
  const UFPrepareInput text_box{search.instance, "12 High St,\r\n\r\nAnytown\r\n", '|', 2};
  EXPECT_EQ(search.Ask(text_box).prepared, "\"12 High St\",Anytown");
}

// An engine that asks for a town before it searches.
class AskingEngine : public TestEngine {
 public:
  using TestEngine::Dispatch;
  using TestEngine::TestEngine;
  KXStatus Dispatch(UFEnginePromptCount& request) override {
    request.count = 2;
    return 0;
  }
  KXStatus Dispatch(UFEngineFillPromptView& request) override {
    RETURN_IF_ERROR(request.view->AddStoreField({.id = 1, .tag = "Town"}));
    return request.view->AddViewField({.tag = "Town"});
  }
};

TEST(Prompts, AViewServesUntilTheSearchMovesOn) {
  const TestEngine::Script script;
  UFCatalogue catalogue = TestCatalogue(&script);
  catalogue.engines[0].create = [&](UFEngineCreate& request) {
    request.client = std::make_unique<AskingEngine>(request.connection, &script);
    return 0;
  };
  TestSearch search({.catalogue = &catalogue});
  auto view = [&] { return search.Ask(UFGetPromptView{search.instance}).view; };

  UFPromptView* first = view();
  // The group marks this view. Finding it at the next request proves that the same view came back,
  // while the value typed for the town is gone.
  first->AddGroup("Kept", "");
  ASSERT_EQ(first->SetValue({.tag = "Town"}, "Anytown"), 0);
  EXPECT_NE(view()->FindGroup("Kept"), nullptr);
  EXPECT_EQ(first->Value(1), nullptr);
  search.Ask(UFPromptLine{search.instance, 1});
  search.Ask(UFPromptLine{search.instance, 2}, kOutOfSequence);

  // The search changes the signature, so the next request drops the view. The pointer in first
  // must not be used after that.
  search.Search("high street");
  PromptFieldInformation field;
  ASSERT_EQ(view()->Describe({.position = 0}, &field), 0);
  EXPECT_EQ(field.tag, "Search0");
  EXPECT_EQ(field.prompt, "Enter selection");
}

}  // namespace
}  // namespace framework
