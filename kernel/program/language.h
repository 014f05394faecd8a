// Languages by international dialling code (44 English, 1 US English, 31 Dutch, 33 French, 34
// Spanish, 49 German), tables of texts by language, names of months and days, and the strings of a
// library's language resource file.
#pragma once

#include <span>

#include "kernel/types.h"

struct KXList;

namespace dialling {
inline constexpr uint16_t kUsEnglish = 1, kDutch = 31, kFrench = 33, kSpanish = 34, kEnglish = 44,
                          kDanish = 45, kNorwegian = 47, kGerman = 49;
}

uint16_t KXCurrentLanguage();
// Any number but 0 is accepted, with or without texts; a change calls the language chain.
[[nodiscard]] KXStatus KXSetLanguage(uint16_t code);
bool KXLanguageKnown(uint16_t code);

struct KXLanguageEntry {
  uint16_t code;
  char name[32];
};
// The kernel's own languages as a list of KXLanguageEntry for the caller to destroy.
KXList* KXLanguageList();

// Rows end with code 0. Picked: the language asked for, else the current one, else 44, else the
// first.
struct KXLangTable {
  uint16_t code;
  const void* entry;
};
const void* KXLangPickTable(const KXLangTable* table, uint16_t language);

using KXMessageHandler = const char* (*)(KXStatus code);
struct KXLangHandler {
  uint16_t code;
  KXMessageHandler handler;
};
KXMessageHandler KXLangPickHandler(const KXLangHandler* table, uint16_t language);
const char* KXCallMessageHandler(KXMessageHandler handler, KXStatus code);

// Month 1 to 12 and weekday 0 (Monday) to 6, in the current language.
const char* KXMonthName(int month);
const char* KXDayName(int day);

// Texts ended by null, numbered from 0.
const char* KXResStringPtr(const char* const* table, uint32_t number);
// Non-zero on success. A text ending in "~" that is cut keeps the "~" as its last character.
int KXResString(int group, uint32_t number, char* buffer, size_t size);
// A group of the library's language resource file, or -1.
int _ResModule(const char* group, const char* version);

namespace kernel {

// How a module keeps its message texts.
struct MessageText {
  KXStatus code;
  const char* text;
};
// The text of a code, or null.
const char* FindMessage(std::span<const MessageText> texts, KXStatus code);

// Called by the kernel's last stop: forgets the texts read from the language resource file.
void CloseResources();

}  // namespace kernel
