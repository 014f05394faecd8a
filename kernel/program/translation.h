// One text in all languages that the engine speaks.
#pragma once

#include <algorithm>
#include <cstdint>
#include <span>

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

struct TranslatedMessage {
  KXStatus code;
  Translation text;
};
// The text of a code, or null.
inline const char* FindMessage(std::span<const TranslatedMessage> texts, KXStatus code,
                               uint16_t language) {
  const auto message = std::ranges::find(texts, code, &TranslatedMessage::code);
  return message != texts.end() ? message->text.In(language) : nullptr;
}

}  // namespace kernel
