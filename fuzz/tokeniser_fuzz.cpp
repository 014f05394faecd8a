// A typed address through all rules of the tokeniser. The first byte chooses the country; what
// follows the first line end is added to the data set's rules and is the input layout too.
#include <cstdlib>

#include "engine/tokeniser/testing/sample_rules.h"
#include "engine/tokeniser/tokeniser.h"
#include "kernel/testing/test_kernel.h"

namespace {

// Settings are made from the input and a tokeniser is opened on them, then its requests are run in
// turn on one instance. Each works on the block that the earlier ones left, so TOKTokenise comes
// first. After every request the number of tokens and the place of the postcode are checked,
// whatever the status was.
template <typename Request, typename... Arguments>
void Run(TOKInstance& instance, Arguments... arguments) {
  // The arguments fill the members behind the instance in their declared order.
  Request request{&instance, arguments...};
  (void)TOKDispatch(request);
  if (instance.block.tokens.size() > kMostTokens) std::abort();
  // This also demands at least one token, even for an empty text.
  if (instance.block.postcode.token >= instance.block.tokens.size()) std::abort();
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  static const TestKernel kernel;
  if (size == 0) return 0;
  const std::string_view input(reinterpret_cast<const char*>(data) + 1, size - 1);
  const std::string_view text = input.substr(0, input.find('\n'));
  // The keys still begin with the line end, which puts them on a line below the [Layout] header.
  const std::string keys(input.substr(text.size()));

  DDFCreateInstance settings{
      .data = kernel::IniFromText(tokeniser::SampleSettings(keys + tokeniser::kBritishRules))};
  if (DDFDispatch(settings) != 0) return 0;
  // The tokeniser gets a plain pointer, so settings must live as long as it is used.
  TOKOpen open{.data_set = settings.instance.get(),
               .input_layout = kernel::IniFromText("[Layout]" + keys),
               .input_layout_section = "Layout",
               .kind = static_cast<DataSetKind>(data[0] % 25)};
  if (TOKDispatch(open) != 0) return 0;

  TOKInstance& instance = *open.instance;
  const settings::Words premise_words = {"APT"};
  Run<TOKTokenise>(instance, text);
  Run<TOKRulesDNK>(instance);
  Run<TOKFindPOBoxes>(instance);
  Run<TOKLocatePostcode>(instance);
  Run<TOKRulesGBR>(instance, "-/");
  Run<TOKRulesFRX>(instance);
  Run<TOKRulesSGP>(instance);
  Run<TOKRulesUSA>(instance, &premise_words);
  Run<TOKRulesCAN>(instance);
  Run<TOKSummariseLayout>(instance);
  Run<TOKBuildAddressLines>(instance, "AB1 2CD", true, true);
  Run<TOKCheckPostcode>(instance, std::string(text), uint16_t{1}, uint16_t{1});
  return 0;
}
