#include "kernel/logs/dump.h"

#include <algorithm>
#include <cstring>
#include <string>
#include <string_view>

#include "kernel/date.h"
#include "kernel/error.h"
#include "kernel/files/file.h"
#include "kernel/program/start.h"
#include "kernel/text/characters.h"
#include "kernel/text/text.h"

namespace {

constexpr struct {
  char character;
  const char* entity;
} kEntities[] = {
    {'&', "&amp;"}, {'<', "&lt;"}, {'>', "&gt;"}, {'"', "&quot;"}, {'\'', "&#39;"},
};

std::string Escape(std::string_view text) {
  std::string escaped;
  for (char c : text) {
    auto entity = std::find_if(std::begin(kEntities), std::end(kEntities),
                               [c](const auto& known) { return known.character == c; });
    if (entity == std::end(kEntities)) {
      escaped += c;
    } else {
      escaped += entity->entity;
    }
  }
  return escaped;
}

// Callers write "%d", "%ld" or "%hu" as they please: the placeholder loses its length, which the
// type passed here decides, and takes another conversion when one is given.
std::string Adapted(const char* format, char conversion) {
  std::string adapted;
  const char* place = format;
  while (*place != '\0' && (*place != '%' || place[1] == '%')) {
    if (*place == '%') adapted += *place++;
    adapted += *place++;
  }
  size_t options = strspn(place, "%#- +.0123456789");
  adapted.append(place, options);
  place += options + strspn(place + options, "hlLjzt");
  if (*place == '\0') return adapted;
  adapted += conversion == '\0' ? *place : conversion;
  return adapted + (place + 1);
}

template <typename Value>
void PutValue(KXFileHandle handle, const char* format, Value value, char conversion = '\0') {
  if (handle == -1) return;
  (void)KXFilePrint(handle, kernel::Format(Adapted(format, conversion).c_str(), value).c_str());
}

std::string FileNamePart(const char* text) {
  std::string part = kernel::OrEmpty(text);
  std::replace_if(
      part.begin(), part.end(),
      [](char c) { return !kernel::IsLetter(c) && !kernel::IsDigit(c) && c != '-' && c != '_'; },
      '_');
  return part;
}

}  // namespace

KXStatus KXDumpOpen(const char* name, uint16_t level, const char* tag, const char* caller,
                    uint32_t count, KXFileHandle* handle) {
  *handle = -1;
  if (AppTraceLevel() < level) return kNotPossible;
  std::string file = "Dump" + FileNamePart(name) + std::to_string(count);
  if (*kernel::OrEmpty(tag) != 0) file += "-" + FileNamePart(tag);
  KXStatus status = KXFileOpen(nullptr, "!", file.c_str(), "html", kFileWrite, handle);
  if (status < 0) return status;

  char time[32];
  KXTimeStampText(time);
  std::string title = Escape(kernel::OrEmpty(name));
  KXDumpText(*handle, ("<html><head><title>" + title + "</title></head><body>\n<h3>" + title + " " +
                       Escape(kernel::OrEmpty(caller)) + " " + time + "</h3>\n")
                          .c_str());
  return 0;
}

void KXDumpText(KXFileHandle handle, const char* markup) {
  if (handle != -1) (void)KXFilePrint(handle, markup);
}

void KXDumpStr(KXFileHandle handle, const char* format, const char* text) {
  if (handle != -1) PutValue(handle, format, Escape(kernel::OrEmpty(text)).c_str(), 's');
}

void KXDumpLong(KXFileHandle handle, const char* format, int32_t value) {
  PutValue(handle, format, value);
}
void KXDumpInt(KXFileHandle handle, const char* format, int value) {
  PutValue(handle, format, value);
}
void KXDumpWord(KXFileHandle handle, const char* format, uint16_t value) {
  PutValue(handle, format, value);
}
void KXDumpPtr(KXFileHandle handle, const char* format, const void* value) {
  PutValue(handle, format, value, 'p');
}
void KXDumpChar(KXFileHandle handle, const char* format, char value) {
  KXDumpStr(handle, format, std::string(1, value).c_str());
}
void KXDumpBool(KXFileHandle handle, const char* format, bool value) {
  KXDumpChar(handle, format, value ? 'T' : 'F');
}

void KXDumpTableBegin(KXFileHandle handle) { KXDumpText(handle, "<table border=1>\n"); }
void KXDumpRowBegin(KXFileHandle handle) { KXDumpText(handle, "<tr>"); }
void KXDumpRowEnd(KXFileHandle handle) { KXDumpText(handle, "</tr>\n"); }
void KXDumpTableEnd(KXFileHandle handle) { KXDumpText(handle, "</table>\n"); }
void KXDumpPageEnd(KXFileHandle handle) {
  KXDumpText(handle, "</body></html>\n");
  if (handle != -1) KXFileClose(handle);
}
