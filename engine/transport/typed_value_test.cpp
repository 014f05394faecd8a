#include "engine/transport/typed_value.h"

#include <gtest/gtest.h>

#include "kernel/testing/test_hex.h"

namespace {

using Form = ACCValue::Form;

TEST(TypedValue, TravelsInBothForms) {
  const struct {
    ACCValue value;
    const char* compact;
    const char* described;
  } cases[] = {
      {ACCValue::Text("ab", 1, ACCValue::kFlag, 4), "0100000005000400616200",
       "010000000500040003000000616200"},
      {ACCValue::Number(258, 2), "020000000200000002010000", "02000000020000000400000002010000"},
      {ACCValue::Pair(4294967295, 1, 3), "0300000008000000ffffffff01000000",
       "03000000080000000d00000034323934393637323935203100"},
      {ACCValue{}, "0000000010000000", "000000001000000000000000"},
  };
  for (const auto& [value, compact, described] : cases) {
    for (const Form form : {Form::kCompact, Form::kDescribed}) {
      ByteWriter out;
      value.Write(out, form);
      EXPECT_EQ(Hex(out.View()), form == Form::kCompact ? compact : described);
      ByteReader in(out.View());
      EXPECT_EQ(ACCValue::Read(in, form), value);
      EXPECT_TRUE(in.Ok());
      EXPECT_EQ(in.Remaining(), 0U);
      for (size_t length = 0; length < out.Size(); ++length) {
        ByteReader cut(out.View().first(length));
        ACCValue::Read(cut, form);
        EXPECT_FALSE(cut.Ok()) << length;
      }
    }
  }
}

TEST(TypedValue, DescribedTextsAreCut) {
  ByteWriter out;
  ACCValue::Text(std::string(200, 'x'), 0).Write(out, Form::kDescribed);
  ByteReader in(out.View());
  EXPECT_EQ(ACCValue::Read(in, Form::kDescribed).text, std::string(127, 'x'));
  EXPECT_EQ(in.Remaining(), 0U);
}

}  // namespace
