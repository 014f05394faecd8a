// Walks through every form of the program, and checks that nothing on it is cut or covered. With
// ZEL_SCREENSHOTS=folder it saves a picture of each, to be looked at.
#include "apps/zelpaste/testing/wizard_user.h"

namespace {

// The name goes into the picture's file name and into the test's name, so it must be unique and
// made of letters, digits or underscores.
struct NamedLook {
  const char* name;
  FormUser::Look look;
};

class Screenshots : public testing::TestWithParam<NamedLook>, public WizardUser {
 protected:
  // GetParam can be used here because the test base is constructed before WizardUser.
  Screenshots() : WizardUser(GetParam().look) {}

  void Take(const std::string& name) {
    Screenshot(std::string("zelpaste-") + GetParam().name + "-" + name);
  }
  void TakeAndGoOn(const std::string& name) {
    Take(name);
    Next();
  }
  void TakeHelp(const std::string& name) {
    Click("Help");
    Take("help-" + name);
    Click("Ok");
  }

  // Goes from the main form to the page on the mapping type, where TakeOutputs and TakeMappings
  // carry on. The three must therefore run in this order.
  void TakeKeysAndContents() {
    Click("Configure...");
    TakeAndGoOn("keep-line");
    TakeAndGoOn("behaviour");
    TakeHelp("keys");
    TakeAndGoOn("keys");
    Click("I wish to use different settings");
    TakeAndGoOn("keep-contents");
    Click("Edit selected listbox contents");
    TakeAndGoOn("choose-contents");
    Click("Edit line...");
    Take("entry");
    Click("Cancel");
    TakeAndGoOn("edit-contents");
  }

  void TakeOutputs() {
    Click("Compare...");
    Click("Generate...");
    Take("generate");
    Click("Go");
    // A quick search may have closed this window already, so its picture is optional. The wait
    // below is what makes sure that the result is there.
    if (Title() == "Working") Take("working");
    WaitUntil([&] { return IsAsked(); });
    Answer();
    Take("compare");
    Click("Ok");
  }

  void TakeMappings() {
    TakeAndGoOn("mapping-type");
    TakeHelp("mappings");
    Click("Edit...");
    Take("edit-mapping");
    Click("Cancel");
    TakeAndGoOn("mappings");
    Take("finish");
    // Cancelling keeps the installed mappings, and the program can exit without a question.
    CancelWizard();
  }
};

TEST_P(Screenshots, NothingIsCut) {
  InstallTownMappings();
  Work([&] {
    Take("main");
    TakeHelp("main");
    Click("New...");
    TakeAndGoOn("intro");
    Take("choose-line");
    CancelWizard();

    TakeKeysAndContents();
    TakeOutputs();
    TakeMappings();
    // Another country shows the main form without configured lines.
    Choose("Country:", "Australia");
    Take("main-empty");
    Click("Exit");
  });
}

INSTANTIATE_TEST_SUITE_P(, Screenshots,
                         testing::Values(NamedLook{"light", FormUser::Look::kLight},
                                         NamedLook{"dark", FormUser::Look::kDark},
                                         NamedLook{"large", FormUser::Look::kLargeFont},
                                         NamedLook{"small", FormUser::Look::kSmallScreen}),
                         [](const auto& look) { return look.param.name; });

}  // namespace
