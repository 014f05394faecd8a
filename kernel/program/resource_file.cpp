#include "kernel/program/resource_file.h"

#include "kernel/files/file.h"
#include "kernel/ini/ini.h"
#include "kernel/program/start.h"

namespace kernel {

bool ReadResourceFile(const char* name, const char* extension, KXIni& texts) {
  constexpr std::string_view kResourceMark = "KXResource\r\n";
  KXFileHandle handle = -1;
  if (KXFileOpen(nullptr, KXProgramDir(), name, extension, kFileShareAll, &handle) != 0) {
    return false;
  }
  const File file(handle);
  std::string mark(kResourceMark.size(), '\0');
  return KXFileRead(file.Get(), mark.data(), mark.size()) == 0 && mark == kResourceMark &&
         KXIniRead(texts, file.Get()) == 0;
}

std::string UnescapeResource(std::string_view text) {
  std::string plain;
  for (size_t i = 0; i < text.size(); ++i) {
    const bool escape = text[i] == '\\' && i + 1 < text.size();
    const size_t known = escape ? std::string_view("nt\\").find(text[i + 1]) : text.npos;
    plain += known != text.npos ? "\n\t\\"[known] : text[i];
    if (known != text.npos) ++i;
  }
  return plain;
}

}  // namespace kernel
