// A classifier of another house as it should not be. The input says what is wrong with its answer.
#include <cstring>
#include <string_view>

#include "engine/typing/sagora/classifier_api.h"

namespace {

using classifier::Alternative;
using classifier::Element;

Element unending{.type = 4'000'000'000, .text = {}, .group = 7, .reserved = 0xFFFF};
Alternative answers[] = {{0xFFFF0004, nullptr, 500, 0xFFFF},  // elements that are not there
                         {0xFFFF0004, &unending, 1, 0xFFFF}};

}  // namespace

int Initialise() {
#ifdef FAILS_TO_START
  return 1;
#else
  return 0;
#endif
}

int StandardiseElements() { return 0; }

int SetWords(const char*, const char*) { return 1; }

int ClassifyElements(const char* input, const char*, Alternative** alternatives, int* count, int*) {
  const std::string_view text = input;
  std::memset(unending.text, 'x', sizeof unending.text);
  *alternatives = text == "nowhere" ? nullptr : answers;
  *count = text == "fewer than none" ? -3 : 2;
  return text == "fails" ? 1 : 0;
}

#ifndef FAILS_TO_FREE
void FreeAddressElements(Alternative*, int) {}
#endif
