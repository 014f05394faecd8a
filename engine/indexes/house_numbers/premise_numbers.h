// One typed number and the premises of one address, without any regard to what else was typed.
// Nobody but the table in comparison.cpp includes it.
#pragma once

#include "engine/indexes/house_numbers/comparison.h"

namespace house_numbers {

inline constexpr DDFElementCode kOwnNumber = {datafiles::kPremise, 0, 0};

struct Question {
  const TypedLine& line;
  const Number& typed;
  const LL2Data& address;

  Question With(const Number& other) const { return {line, other, address}; }
  // Whether more may still be typed at the number.
  bool IsOpen() const { return EndsText(typed.whole); }
  bool EndsText(std::string_view part) const {
    const std::string_view text = line.text != nullptr ? line.text->Text() : std::string_view();
    return line.may_go_on && part.data() + part.size() == text.data() + text.size();
  }
};

// The house's own number with the letter that the data keep beside it, or the run that has it.
Answer OwnNumber(const Question& asked);
// Any other number of a premise, whatever the data call it and at whatever level.
Answer Unit(const Question& asked);

}  // namespace house_numbers
