// Stands in for the post office's delivery-point library in tests: the same functions, with answers
// by simple rules. It writes what it is asked into the file "calls" beside the tables that it was
// given, so that tests can look. Its state has no lock of its own: that searches never meet an
// opening or closing library is what its caller must see to.
#include <cstdint>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <string>

#define EXPORTED extern "C" __attribute__((visibility("default")))

namespace {

bool is_open = false;
std::string tables;

std::FILE* OpenBesideTables(const char* name, const char* mode) {
  return std::fopen((tables + name).c_str(), mode);
}

void Write(const std::string& line) {
  if (std::FILE* calls = OpenBesideTables("calls", "a")) {
    std::fputs((line + "\n").c_str(), calls);
    std::fclose(calls);
  }
}

// Fields with "." in place of NUL.
std::string Show(const char* bytes, size_t size) {
  std::string shown(bytes, size);
  for (char& c : shown) {
    if (c == '\0') c = '.';
  }
  return shown;
}

}  // namespace

EXPORTED int z4DpvLoadToMemory(int) { return 0; }

EXPORTED int z4DpvOpencfg(const char* configuration) {
  if (is_open) std::abort();
  uint16_t kind = 0;
  const char* directory = nullptr;
  std::memcpy(&kind, configuration + 50, sizeof(kind));
  std::memcpy(&directory, configuration + 96, sizeof(directory));
  tables = directory;
  Write("open " + std::to_string(kind) + " " + Show(configuration + 228, 5) + " " +
        Show(configuration + 739, 5));
  if (std::FILE* damaged = OpenBesideTables("damaged", "r")) {
    std::fclose(damaged);
    return 7;
  }
  is_open = true;
  return 0;
}

EXPORTED int z4CloseDpv() {
  if (!is_open) std::abort();
  is_open = false;
  Write("close");
  return 0;
}

EXPORTED int dpvLookup(char* record) {
  if (!is_open) std::abort();
  Write(Show(record, 58));
  if (std::strcmp(record + 5, "00000") == 0) return 1;
  const bool needs_unit = record[0] == 'H' && record[31] == '\0';
  const bool has_mailbox = record[45] != '\0', is_rural = record[0] == 'R';
  record[58] = has_mailbox ? 'Y' : 'N';
  record[59] = is_rural ? 'Y' : ' ';
  record[60] = needs_unit ? 'D' : 'Y';
  std::memcpy(record + 61, needs_unit ? "AAN1  " : "AABB  ", 6);
  record[69] = 'Y';
  return 0;
}

EXPORTED void z4ver(char* text) { std::strcpy(text, "Stand-in 1.0"); }
EXPORTED const char* z4DpvGetDate() { return "20260615"; }

EXPORTED int z4ReloadDpv() { return 0; }
EXPORTED int z4DpvAdrInq() { return 0; }
#ifndef INCOMPLETE
EXPORTED int SetLogDir_cdecl(const char*) { return 1; }
#endif
