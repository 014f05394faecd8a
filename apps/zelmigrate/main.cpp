#include "apps/zelmigrate/program.h"

int main(int argc, char** argv) {
  // An exit status has eight bits, in which -1001 would read as 23: "finished".
  constexpr int kFailed = 255;
  const KXStatus result = migration::MIGMain(argc, argv);
  return result < 0 ? kFailed : result;
}
