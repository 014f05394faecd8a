// One text in all languages that the engine speaks.
#pragma once

#include <cstdint>

#include "kernel/program/language.h"

namespace kernel {

struct Translation {
  const char *english, *german, *french, *spanish, *dutch;
  const char* american = nullptr;  // none: as in English

  // A language without texts gives way to the current one, and that to English.
  const char* In(uint16_t language) const {
    const KXLangTable texts[] = {{dialling::kGerman, german},
                                 {dialling::kEnglish, english},
                                 {dialling::kSpanish, spanish},
                                 {dialling::kFrench, french},
                                 {dialling::kDutch, dutch},
                                 {dialling::kUsEnglish, american != nullptr ? american : english},
                                 {0, nullptr}};
    return static_cast<const char*>(KXLangPickTable(texts, language));
  }
};

}  // namespace kernel
