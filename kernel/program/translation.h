// One text in all languages that the engine speaks.
#pragma once

#include <algorithm>
#include <cstdint>
#include <span>

#include "kernel/program/language.h"

namespace kernel {

// Null for a language in which the text is as in English.
struct Translation {
  const char* english;
  const char *german = nullptr, *french = nullptr, *spanish = nullptr, *dutch = nullptr,
             *american = nullptr;

  // A language without texts gives way to the current one, and that to English.
  const char* In(uint16_t language) const {
    const KXLangTable texts[] = {{dialling::kGerman, german},
                                 {dialling::kEnglish, english},
                                 {dialling::kSpanish, spanish},
                                 {dialling::kFrench, french},
                                 {dialling::kDutch, dutch},
                                 {dialling::kUsEnglish, american},
                                 {0, nullptr}};
    const void* text = KXLangPickTable(texts, language);
    return text != nullptr ? static_cast<const char*>(text) : english;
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
// The same for KXModuleTexts, which asks for the texts of one table. Some have English ones alone.
template <const auto& kTexts>
const char* TextOfMessage(KXStatus code, uint16_t language) {
  return FindMessage(kTexts, code, language);
}
template <const auto& kTexts>
const char* EnglishText(KXStatus code, uint16_t /*language*/) {
  return FindMessage(kTexts, code);
}

}  // namespace kernel
