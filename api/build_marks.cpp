// The modules that the library is made of, as the system information lists them and as tools find
// them in the library's file.
#include <algorithm>
#include <iterator>

#include "api/messages.h"
#include "kernel/program/build_mark.h"

void UPIInitBuildMarks(const char** table) {
  static constexpr const char* kMarks[] = {
      ZEL_MARK("KX3PTLD", "1.00", "1.39-"),
      ZEL_MARK("KXABKLD", "5.40", "1.6-"),
      ZEL_MARK("KXACCLD", "2.40", "1.75-"),
      ZEL_MARK("KXACGLD", "5.40", "1.73-"),
      ZEL_MARK("KXALSLD", "2.10", "1.124-"),
      ZEL_MARK("KXBDWLD", "1.00", "1.50-"),
      ZEL_MARK("KXCOMLD", "1.01", "1.271-"),
      ZEL_MARK("KXCPPLF", "1.00", "1.85-"),
      ZEL_MARK("KXCSPLD", "1.00", "1.57-"),
      ZEL_MARK("KXDC2LD", "2.40", "1.131-"),
      ZEL_MARK("KXDDFLD", "5.40", "1.85-"),
      ZEL_MARK("KXDS2LD", "2.00", "1.95-"),
      ZEL_MARK("KXELGLD", "1.00", "1.60-"),
      ZEL_MARK("KXFMTLD", "1.00", "1.97.1.3-"),
      ZEL_MARK("KXGENLD", "1.00", "1.120-"),
      ZEL_MARK("KXHKCLD", "1.00", "1.155-"),
      ZEL_MARK("KXHKGLD", "1.00", "1.183-"),
      ZEL_MARK("KXHKHLD", "1.00", "1.77-"),
      ZEL_MARK("KXHKSLD", "1.00", "1.201-"),
      ZEL_MARK("KXTQELD", "6.80", "1.30-"),
      ZEL_MARK("KXITMLD", "6.80", "1.28-"),
      ZEL_MARK("KXKFCLD", "1.00", "1.52-"),
      ZEL_MARK("KXKFSLD", "1.00", "1.52-"),
      ZEL_MARK("KXKRNLF", "2.30", "1.363-"),
      ZEL_MARK("KXLL2LD", "2.40", "1.254-"),
      ZEL_MARK("KXSASLF", "1.00", "1.68-"),
      ZEL_MARK("KXSHULD", "0.02", "1.68-"),
      ZEL_MARK("KXSLCLD", "6.40", "1.127.1.19-"),
      ZEL_MARK("KXSLGLD", "5.40", "1.126.1.28-"),
      ZEL_MARK("KXSLHLD", "5.40", "1.109-"),
      ZEL_MARK("KXTCPLF", "1.01", "1.120-"),
      ZEL_MARK("KXTIGLD", "5.40", "1.182-"),
      ZEL_MARK("KXTIXLD", "5.40", "1.177-"),
      ZEL_MARK("KXTOKLD", "5.40", "1.107.1.8"),
      ZEL_MARK("KXUFWLD", "5.00", "1.300.1.40-"),
      ZEL_MARK("KXUSGLD", "4.00", "1.192.1.14-"),
      ZEL_MARK("KXUTDLD", "5.40", "1.195.1.12-"),
      ZEL_MARK("KXVCMLD", "1.00", "1.39-"),
      ZEL_MARK("KXWD2LD", "2.40", "1.118-"),
      ZEL_MARK("KXXMLLD", "1.00", "1.111-"),
      ZEL_MARK("KXBKCLD", "5.40", "1.114-"),
      ZEL_MARK("KXBKGLD", "5.40", "1.144-"),
      ZEL_MARK("KXBKSLD", "5.40", "1.136-"),
      ZEL_MARK("SLCASLD", "7.20", "1.14-"),
      ZEL_MARK("UFTMPLD", "5.00", "1.1.1.2-"),
      ZEL_MARK("zelcore", "7.28", "1.93.1.43-"),
      ZEL_LAST_MARK,
      nullptr,
  };
  std::ranges::copy(kMarks, table);
}
