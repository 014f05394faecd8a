// The settings of a sample data set as the build put them into its files, for tests and benchmarks
// that link sample_data.
#pragma once

#include "kernel/files/file.h"
#include "kernel/ini/ini.h"

// Empty, and without a text, when the set is not there.
inline KXIni SampleSettings(const char* set, const char* extension = "tpx") {
  KXIni settings;
  KXFileHandle handle = -1;
  (void)KXFileOpen(nullptr, ZEL_SAMPLE_DATA, set, extension, kFileShareAll, &handle);
  kernel::File file(handle);
  if (file) (void)KXFileLoadIni(handle, settings);
  return settings;
}
