/* A host of the shared library in plain C. It takes the moniker of an address, shuts the library
 * down, starts it again and prints the address from the moniker. Then it exits in the middle of a
 * search, without closing anything. */
#include <stdio.h>

#include "zelcore.h"

#define TRY(call) \
  if ((call) != 0) return fprintf(stderr, "Failed: %s\n", #call)

int main(void) {
  char moniker[1024], line[1024];
  int32_t handle, lines;
  TRY(KX_Open(ZEL_SAMPLE_DATA "/zelcore.ini", "Sample", &handle));
  TRY(KX_SetActiveData(handle, "GBR"));
  TRY(KX_SetEngineOption(handle, KX_OPTION_STATELESS, 1));
  TRY(KX_Search(handle, "12 high street, anytown"));
  TRY(KX_GetResultDetail(handle, 0, KX_DETAIL_MONIKER, NULL, moniker, sizeof moniker));
  KX_Shutdown();

  TRY(KX_Open(ZEL_SAMPLE_DATA "/zelcore.ini", "Sample", &handle));
  TRY(KX_SetActiveLayout(handle, "Letter"));
  TRY(KX_SetStateFromSPM(handle, moniker, ""));
  TRY(KX_FormatResult(handle, 0, "", &lines, NULL));
  for (int32_t i = 0; i < lines; ++i) {
    TRY(KX_GetFormattedLine(handle, i, line, sizeof line, NULL, 0, NULL));
    printf("%s|", line);
  }

  TRY(KX_EndSearch(handle));
  TRY(KX_SetEngineOption(handle, KX_OPTION_ASYNC_SEARCH, 1));
  TRY(KX_Search(handle, "sample street"));
  return 0;
}
