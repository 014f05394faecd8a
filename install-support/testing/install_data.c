/* An installer and an uninstaller on top of the shared library, in plain C.
 *
 *   install_data kxwserve.ini folder folder/GBR.dts     records the data and prints what it is
 *   install_data -f/folder/tool.log                     prints the result of the removal */
#include <stdio.h>

#include "zelinstall.h"

static int32_t Install(const char* configuration, const char* folder, const char* data_file) {
  char code[KXISI_CODE_SIZE], name[KXISI_NAME_SIZE], date[KXISI_DATE_SIZE], data_line[1024];
  int32_t status = KXIsi_FileLoadIni(code, name, date, data_file, "44");
  if (status != 0) return status;
  printf("%s|%s|%s|", code, name, date);

  /* This looks at all the files, so the data in use stay in use when a new file is damaged. */
  status = KXIsi_UpdateDataMappings(configuration, code, folder, code, name);
  if (status != 0) return status;
  snprintf(data_line, sizeof data_line, "%s,%s", code, folder);
  return KXIsi_UpdateKxwserveV5(configuration, data_line, 1, 1, 0);
}

int main(int argc, char** argv) {
  int32_t status;
  if (argc == 4) {
    status = KXIsi_Startup();
    if (status == 0) status = Install(argv[1], argv[2], argv[3]);
    KXIsi_Shutdown();
  } else {
    status = UninstInitialize(0, 0, 0);
    UninstUnInitialize(0, 0, 0);
  }
  printf("%d", (int)status);
  return 0;
}
