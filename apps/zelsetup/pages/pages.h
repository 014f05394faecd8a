// The kinds of item in the editor's tree, and the page that each shows.
#pragma once

class CCfgView;

namespace zelsetup {

class EditorHost;

enum class PageKind {
  kLayoutManager,
  kDataMapping,
  kLayout,
  kAddressFormat,
  kFormatOptions,
  kCapitalisation,
  kAutoFormatting,
  kAddenza,
  kPasting,
  kPastingOptions,
  kUserInterface,
  kDatasetManager,
  kNotifications,
};

// For the configuration's current data mapping and layout. The caller gives the page a parent.
CCfgView* CreatePage(PageKind kind, EditorHost& host);

}  // namespace zelsetup
