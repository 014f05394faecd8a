// One data file of a set as it comes, the others sound. The first byte says which one it is.
#include <cstdlib>
#include <fstream>

#include "engine/datafiles/testing/read_every_way.h"
#include "engine/datafiles/testing/sample_set.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* bytes, size_t size) {
  static constexpr const char* kFiles[] = {"GBR.dts", "GBR.tpx", "GBRNAM.ads", "GBRMOR.ads"};
  static const sample::Sets sets;
  static const std::string sound[] = {sets.folder.Read(kFiles[0]), sets.folder.Read(kFiles[1]),
                                      sets.folder.Read(kFiles[2]), sets.folder.Read(kFiles[3])};
  if (size == 0) return 0;
  size_t which = bytes[0] % std::size(kFiles);
  std::string file(reinterpret_cast<const char*>(bytes) + 1, size - 1);
  sample::RepairSums(file);
  sets.Overwrite(kFiles[which], file);
  if (sample::ReadEveryWay(sets.folder.Path()) == sample::kEndless) std::abort();
  sets.Overwrite(kFiles[which], sound[which]);
  return 0;
}
