// What becomes of a library Classifier that another house has supplied, and that is missing or does
// not keep to its header.
#include "engine/typing/sagora/classifier_binding.h"

#include <gmock/gmock.h>

#include "engine/settings/settings.h"
#include "kernel/testing/test_kernel.h"

namespace sagora {
namespace {

using testing::HasSubstr;

// Points the program's directory, from which the library is loaded, to one of the test folders.
// ZEL_TEST_CLASSIFIERS must be a string literal, as it is joined to its neighbours.
std::string InFolder(const std::string& name) {
  return "ProgDir=" ZEL_TEST_CLASSIFIERS "/" + name + "\n";
}

// Clears the list first because ITMClassifyInput only adds to it.
KXStatus Classify(const char* input, std::vector<Classification>* alternatives) {
  alternatives->clear();
  return ITMClassifyInput(input, "AUS", alternatives);
}

TEST(ClassifierBinding, SaysOnceWhyThereIsNoClassifierAndThenRefusesSearches) {
  const struct {
    const char *folder, *reason;
  } cases[] = {{"empty", "Classifier.dll could not be loaded from"},
               {"broken", "Classifier"},
               {"fails_to_free", "could not establish function pointer for FreeAddressElements"},
               {"fails_to_start", "ITM: Classification engine failed to start: 1"}};
  for (const auto& c : cases) {
    // A new kernel for each case, since a Binding tries to load only once between start and stop.
    const TestKernel kernel(InFolder(c.folder));
    std::vector<Classification> alternatives;
    EXPECT_EQ(ITMBindClassifier("AUS", nullptr), kNoClassifier) << c.folder;
    EXPECT_THAT(kernel.Log(), HasSubstr(c.reason));
    // The second bind succeeds although nothing was loaded; it is the search that then gives
    // kNoClassifier.
    EXPECT_EQ(ITMBindClassifier("AUS", nullptr), 0);
    EXPECT_EQ(Classify("12 high st", &alternatives), kNoClassifier);
  }
}

TEST(ClassifierBinding, KeepsALibraryThatRefusesTheWordsOfADataSet) {
  const TestKernel kernel(InFolder("nonsense"));
  // The settings need words here: with a null pointer HandOverWords returns before it asks the
  // library.
  DDFCreateInstance create{.data = kernel::IniFromText("[Words]\nType=Street,St\n")};
  ASSERT_EQ(DDFDispatch(create), 0);
  EXPECT_EQ(ITMBindClassifier("AUS", create.instance.get()), 0);
}

TEST(ClassifierBinding, TakesNothingFromAnAnswerThatIsNone) {
  const TestKernel kernel(InFolder("nonsense"));
  std::vector<Classification> alternatives;
  ASSERT_EQ(ITMBindClassifier("AUS", nullptr), 0);
  EXPECT_EQ(Classify("fails", &alternatives), kNoClassifier);
  // No cuts is a success and not an error, also when the count is negative.
  for (const char* input : {"nowhere", "fewer than none"}) {
    EXPECT_EQ(Classify(input, &alternatives), 0);
    EXPECT_TRUE(alternatives.empty()) << input;
  }

  // The second cut has a text that fills its whole array, and CopyOf puts a NUL into the last of
  // the 256 bytes, which leaves 255 characters. The first cut must arrive without elements.
  ASSERT_EQ(Classify("without an end", &alternatives), 0);
  ASSERT_EQ(alternatives.size(), 2U);
  EXPECT_TRUE(alternatives[0].elements.empty());
  ASSERT_EQ(alternatives[1].elements.size(), 1U);
  EXPECT_EQ(std::string_view(alternatives[1].elements[0].text).size(), 255U);
}

}  // namespace
}  // namespace sagora
