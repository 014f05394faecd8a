#include "apps/zelsetup/pages/pages.h"

#include "apps/zelsetup/pages/addenza.h"
#include "apps/zelsetup/pages/address_format.h"
#include "apps/zelsetup/pages/dataset_manager.h"
#include "apps/zelsetup/pages/dataset_properties.h"
#include "apps/zelsetup/pages/element_pages.h"
#include "apps/zelsetup/pages/format_options.h"
#include "apps/zelsetup/pages/layout_manager.h"
#include "apps/zelsetup/pages/layout_properties.h"
#include "apps/zelsetup/pages/notifications.h"
#include "apps/zelsetup/pages/pasting.h"
#include "apps/zelsetup/pages/pasting_options.h"
#include "apps/zelsetup/pages/user_interface.h"

CCfgView* zelsetup::CreatePage(PageKind kind, EditorHost& host) {
  switch (kind) {
    case PageKind::kLayoutManager:
      return new CLayoutSumView(host);
    case PageKind::kLayout:
      return new CLytProp(host);
    case PageKind::kAddressFormat:
      return new CFormat(host);
    case PageKind::kFormatOptions:
      return new CFormatOptions(host);
    case PageKind::kCapitalisation:
      return new CCapitalise(host);
    case PageKind::kAutoFormatting:
      return new CRunningOrderDlg(host);
    case PageKind::kDataMapping:
      return new CDataMap(host);
    case PageKind::kPasting:
      return new CPasting(host);
    case PageKind::kPastingOptions:
      return new CAdvPasting(host);
    case PageKind::kDatasetManager:
      return new CFileLoc(host);
    case PageKind::kNotifications:
      return new CNotifications(host);
    case PageKind::kAddenza:
      return new CAddenza(host);
    case PageKind::kUserInterface:
      return new CSysOpts(host);
  }
  return nullptr;
}
