// zelpaste, the paste wizard: it works out the keys by which an address line selects an entry in
// another program's list box or combo box, and writes them into the layout.
#include "apps/zelpaste/program.h"

int main(int argc, char** argv) {
  constexpr int kFailed = 255;
  return LSTMain(argc, argv) < 0 ? kFailed : 0;
}
