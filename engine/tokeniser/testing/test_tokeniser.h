// A tokeniser over settings that a test writes, and its tokens as one text. Only tests include
// this.
#pragma once

#include <gtest/gtest.h>

#include "engine/settings/testing/test_settings.h"
#include "engine/tokeniser/testing/sample_rules.h"
#include "engine/tokeniser/tokeniser.h"
#include "kernel/testing/test_kernel.h"

namespace tokeniser {

// "P11,S11", or "*" for an unrestricted list.
inline std::string ItemsText(const TokenItems& list) {
  std::string text = list.IsUnrestricted() ? "*" : "";
  for (const DDFElementCode& code : list.items) {
    text += (text.empty() ? "" : ",") + DDFElementToText(code);
  }
  return text;
}

// "12 High Street|C11=AB1 2CD|(England)": a token that has at most three items is shown with
// them, and a consumed one in brackets.
inline std::string TokensText(const TOKTokenBlock& block) {
  std::string text;
  for (const TOKToken& token : block.tokens) {
    const TokenItems& list = token.determined.mask != 0 ? token.determined : token.user;
    if (&token != block.tokens.data()) text += "|";
    if (token.consumed) {
      text += "(" + token.text + ")";
    } else {
      text +=
          (!list.items.empty() && list.items.size() <= 3 ? ItemsText(list) + "=" : "") + token.text;
    }
  }
  return text;
}

class TestTokeniser {
 public:
  // The rules are the keys of [Tokeniser], the layout those of its section.
  explicit TestTokeniser(DataSetKind kind = DataSetKind::kGbr,
                         const std::string& rules = kBritishRules, const std::string& layout = "") {
    const auto data_set = settings::OpenSettings(SampleSettings(rules));
    TOKOpen open{.data_set = data_set.get(),
                 .input_layout = kernel::IniFromText("[Layout]\n" + layout),
                 .input_layout_section = "Layout",
                 .kind = kind};
    status = TOKDispatch(open);
    instance = std::move(open.instance);
  }

  template <typename Request, typename... Arguments>
  Request Run(Arguments... arguments) {
    Request request{instance.get(), arguments...};
    EXPECT_EQ(TOKDispatch(request), 0);
    return request;
  }
  std::string Tokens() const { return TokensText(instance->block); }

  std::string Cut(std::string_view text) {
    Run<TOKTokenise>(text);
    return Tokens();
  }
  // With boxes and postcode.
  std::string Prepare(std::string_view text) {
    Run<TOKTokenise>(text);
    Run<TOKFindPOBoxes>();
    Run<TOKLocatePostcode>();
    return Tokens();
  }

  KXStatus status = 0;
  std::unique_ptr<TOKInstance> instance;
};

struct TokenCase {
  std::string_view input, tokens;
};

}  // namespace tokeniser
