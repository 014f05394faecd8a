/*
 * Keeps the process's current language and finds texts in it. They come from names built in here,
 * from tables that callers hand over, and from a resource file that is loaded at first need.
 * KXSetLanguage changes the code and calls the language handlers; the loaded file is replaced only
 * when a resource is next asked for. A module gets a handle from _ResModule and passes it to
 * KXResString, both under the lock of the shared Resources. Where a language is missing, the
 * searches fall back, mostly to English.
 */
#include "kernel/program/language.h"

#include <algorithm>
#include <atomic>
#include <mutex>
#include <string>
#include <string_view>
#include <vector>

#include "kernel/error.h"
#include "kernel/files/file.h"
#include "kernel/ini/ini.h"
#include "kernel/lasting.h"
#include "kernel/list.h"
#include "kernel/logs/log.h"
#include "kernel/program/chains.h"
#include "kernel/program/resource_file.h"
#include "kernel/program/start.h"
#include "kernel/text/accents.h"
#include "kernel/text/text.h"

using namespace kernel::literals;

namespace {

struct Names {
  uint16_t language;
  const char* name;
  const char* months[12];
  // From Monday, so KXDayName(0) is Monday.
  const char* days[7];
};
// English has to stay the first row: CurrentNames falls back to it.
constexpr Names kNames[] = {
    {dialling::kEnglish,
     "English",
     {"January", "February", "March", "April", "May", "June", "July", "August", "September",
      "October", "November", "December"},
     {"Monday", "Tuesday", "Wednesday", "Thursday", "Friday", "Saturday", "Sunday"}},
    {1,
     "US English",
     {"January", "February", "March", "April", "May", "June", "July", "August", "September",
      "October", "November", "December"},
     {"Monday", "Tuesday", "Wednesday", "Thursday", "Friday", "Saturday", "Sunday"}},
    {31,
     "Nederlands",
     {"januari", "februari", "maart", "april", "mei", "juni", "juli", "augustus", "september",
      "oktober", "november", "december"},
     {"maandag", "dinsdag", "woensdag", "donderdag", "vrijdag", "zaterdag", "zondag"}},
    {33,
     u"Français"_w,
     {"janvier", u"février"_w, "mars", "avril", "mai", "juin", "juillet", u"août"_w, "septembre",
      "octobre", "novembre", u"décembre"_w},
     {"lundi", "mardi", "mercredi", "jeudi", "vendredi", "samedi", "dimanche"}},
    {34,
     u"Español"_w,
     {"enero", "febrero", "marzo", "abril", "mayo", "junio", "julio", "agosto", "septiembre",
      "octubre", "noviembre", "diciembre"},
     {"lunes", "martes", u"miércoles"_w, "jueves", "viernes", u"sábado"_w, "domingo"}},
    {49,
     "Deutsch",
     {"Januar", "Februar", u"März"_w, "April", "Mai", "Juni", "Juli", "August", "September",
      "Oktober", "November", "Dezember"},
     {"Montag", "Dienstag", "Mittwoch", "Donnerstag", "Freitag", "Samstag", "Sonntag"}},
};

const Names* FindNames(uint16_t language) {
  const auto* names = std::find_if(std::begin(kNames), std::end(kNames),
                                   [&](const Names& row) { return row.language == language; });
  return names != std::end(kNames) ? names : nullptr;
}

// KXSetLanguage takes codes without a row here, so the current language may have no names.
const Names& CurrentNames() {
  const Names* names = FindNames(KXCurrentLanguage());
  return names != nullptr ? *names : kNames[0];
}

std::atomic<uint16_t> current_language = dialling::kEnglish;

// The row of the language asked for, else of the current one, else the English one, else the first.
template <typename Row>
const Row* PickRow(const Row* table, uint16_t language) {
  if (table == nullptr || table->code == 0) return nullptr;
  // Searches the whole table for one language before trying the next, so the order of rows does
  // not decide. With 33 asked for, 49 current and rows for English and 49, the row of 49 wins.
  for (uint16_t wanted : {language, KXCurrentLanguage(), dialling::kEnglish}) {
    for (const Row* row = table; row->code != 0; ++row) {
      if (row->code == wanted) return row;
    }
  }
  return table;
}

int CopyCut(std::string_view text, char* buffer, size_t size) {
  if (buffer == nullptr || size == 0) return 0;
  char* end = kernel::CopyText(buffer, text, size);
  const bool cut = static_cast<size_t>(end - buffer) < text.size();
  // A "~" at the end survives the cut: where three characters fit, "Print~" becomes "Pr~". With
  // room for none, there is nothing to overwrite.
  if (cut && end > buffer && text.back() == '~') end[-1] = '~';
  return 1;
}

// The language resource file of the library or program: its name, the language in three digits as
// extension, in the program directory.
struct Resources {
  KXLock lock;  // a file that cannot be opened is logged, and the log window has texts too
  KXIni texts;
  uint16_t language = 0;            // of the loaded texts; 0: none
  // A handle is a place in this vector, so names are only ever added, at the end.
  std::vector<std::string> groups;  // those found, by their handles
};

Resources& LanguageResources() { return kernel::OfProcess<Resources>(); }

bool LoadResources(uint16_t language, KXIni& texts) {
  const std::string extension = kernel::Format("!%03u", language);
  return kernel::ReadResourceFile(KXGetProgramInfo().name.c_str(), extension.c_str(), texts);
}

// Called with the lock held.
KXIni& CurrentTexts(Resources& resources) {
  const uint16_t language = KXCurrentLanguage();
  if (resources.language != language) {
    KXIniClose(resources.texts);
    const bool loaded = LoadResources(language, resources.texts) ||
                        LoadResources(dialling::kEnglish, resources.texts);
    // The language asked for is noted even if the English file had to stand in, or each call would
    // look for the missing file again. When both failed, 0 makes the next call try once more.
    resources.language = loaded ? language : 0;
    KXIniSetMode(resources.texts, kIniNoDefault);
  }
  return resources.texts;
}

}  // namespace

uint16_t KXCurrentLanguage() { return current_language.load(std::memory_order_relaxed); }

KXStatus KXSetLanguage(uint16_t code) {
  // 0 ends the tables and marks resources as not loaded, so it cannot be a language.
  if (code == 0) return KXReportError(kNotPossible);
  // Of several threads that set the same new code, one finds a difference and calls the handlers.
  // They already see the new language.
  if (current_language.exchange(code) == code) return 0;
  for (KXLanguageHandler handler : KXChainLanguage().Handlers()) handler();
  return 0;
}

bool KXLanguageKnown(uint16_t code) { return FindNames(code) != nullptr; }

KXList* KXLanguageList() {
  kernel::List list(KXListCreate(sizeof(KXLanguageEntry)));
  for (const Names& names : kNames) {
    KXLanguageEntry entry = {names.language, {}};
    KXStrCopy(entry.name, names.name, sizeof(entry.name));
    // On failure the owner frees the entries gathered so far; on success the caller takes the list
    // over.
    if (KXListAdd(list.get(), &entry) != 0) return nullptr;
  }
  return list.release();
}

const void* KXLangPickTable(const KXLangTable* table, uint16_t language) {
  const KXLangTable* row = PickRow(table, language);
  return row != nullptr ? row->entry : nullptr;
}

KXMessageHandler KXLangPickHandler(const KXLangHandler* table, uint16_t language) {
  const KXLangHandler* row = PickRow(table, language);
  return row != nullptr ? row->handler : nullptr;
}

const char* KXCallMessageHandler(KXMessageHandler handler, KXStatus code) {
  return handler != nullptr ? handler(code) : nullptr;
}

const char* KXMonthName(int month) {
  // A number out of range gives an empty text, never null.
  return month >= 1 && month <= 12 ? CurrentNames().months[month - 1] : "";
}

const char* KXDayName(int day) { return day >= 0 && day < 7 ? CurrentNames().days[day] : ""; }

const char* KXResStringPtr(const char* const* table, uint32_t number) {
  if (table == nullptr) return nullptr;
  // A number beyond the table stops at its closing null and gives that.
  while (number > 0 && *table != nullptr) {
    ++table;
    --number;
  }
  return *table;
}

int KXResString(int group, uint32_t number, char* buffer, size_t size) {
  Resources& resources = LanguageResources();
  std::lock_guard guard(resources.lock);
  if (group < 0 || static_cast<size_t>(group) >= resources.groups.size()) return 0;
  bool found = false;
  const std::string text = kernel::IniValue(CurrentTexts(resources),
                                            resources.groups[static_cast<size_t>(group)].c_str(),
                                            std::to_string(number).c_str(), {}, &found);
  // Escapes are resolved before the cut, so the size counts final characters and no escape is
  // split.
  return found ? CopyCut(kernel::UnescapeResource(text), buffer, size) : 0;
}

// Gives the group's handle, or -1 when the current texts lack the group or hold another version of
// it; a null version counts as empty. The same name gets the same handle: after "A" and "B" got 0
// and 1, "A" gets 0 again.
int _ResModule(const char* group, const char* version) {
  const std::string name = group != nullptr ? group : "";
  const char* problem = "! Resource not found %s\n";
  {
    Resources& resources = LanguageResources();
    std::lock_guard guard(resources.lock);
    KXIni& texts = CurrentTexts(resources);
    if (KXIniHasSection(texts, name.c_str())) {
      if (kernel::IniValue(texts, name.c_str(), "Version") == (version != nullptr ? version : "")) {
        std::vector<std::string>& groups = resources.groups;
        auto place = std::find(groups.begin(), groups.end(), name);
        if (place == groups.end()) place = groups.insert(place, name);
        return static_cast<int>(place - groups.begin());
      }
      problem = "! Resource version mismatch %s\n";
    }
  }
  // Logged after the lock is released, since the log may want texts itself.
  KXLogWrite(kernel::Format(problem, name.c_str()).c_str());
  return -1;
}

namespace kernel {

const char* FindMessage(std::span<const MessageText> texts, KXStatus code) {
  const auto found = std::find_if(texts.begin(), texts.end(),
                                  [&](const MessageText& row) { return row.code == code; });
  return found != texts.end() ? found->text : nullptr;
}

void CloseResources() {
  Resources& resources = LanguageResources();
  std::lock_guard guard(resources.lock);
  KXIniClose(resources.texts);
  // Makes the next use load the file again. The groups stay, so handles given out earlier remain
  // valid.
  resources.language = 0;
}

}  // namespace kernel
