// The tree in the left half of the main window. It leads to every page, and carries out the
// commands that make, copy, rename and delete layouts (layout_commands.cpp).
#pragma once

#include <QTreeWidget>
#include <optional>

#include "apps/zelsetup/pages/pages.h"
#include "apps/zelsetup/window/editor_host.h"

class CMainFrame;

class CCfgTreeItem : public QTreeWidgetItem {
 public:
  CCfgTreeItem(QTreeWidgetItem* parent, zelsetup::PageKind its_kind,
               KXDataMap* its_mapping = nullptr, KXLayout* its_layout = nullptr);

  CCfgTreeItem* Child(int index) const { return static_cast<CCfgTreeItem*>(child(index)); }
  CCfgTreeItem* Parent() const { return static_cast<CCfgTreeItem*>(parent()); }
  bool IsLayout() const { return kind == zelsetup::PageKind::kLayout; }
  // Any layout but the default one.
  bool IsOwnLayout() const;
  // The default layout comes first.
  bool operator<(const QTreeWidgetItem& other) const override;

  const zelsetup::PageKind kind;
  // Those that the item belongs to, if any.
  KXDataMap* const mapping;
  KXLayout* const layout;
};

class CCfgTree : public QTreeWidget {
 public:
  explicit CCfgTree(CMainFrame& frame);

  // The item whose page is on show; none before the first Rebuild.
  CCfgTreeItem* Shown() const { return shown_; }
  zelsetup::TreeMode Mode() const;

  void Rebuild(zelsetup::TreeMode mode);
  void SelectLayout(const KXLayout& layout);
  void RemoveMappingItem(const KXDataMap& mapping);
  // The labels that lead to the item on show. ShowPath finds it again in a tree that was built
  // anew, and makes its page anew.
  QStringList PathOfShown() const;
  void ShowPath(const QStringList& path);

  // Each does nothing unless the item on show suits it.
  void NewLayout();
  void CopyLayout();
  void DeleteLayout();
  void RenameLayout();
  void RestoreDefaults();
  // Takes a name that is being typed. False when it is refused, and whatever called must wait.
  bool EndLabelEditing();
  // From the field in which the name was typed.
  void NameEntered(CCfgTreeItem& item, const QString& name);

 protected:
  void keyPressEvent(QKeyEvent* event) override;

 private:
  CCfgTreeItem* Root(zelsetup::TreeMode mode) const;
  CCfgTreeItem* MappingItem(const KXDataMap& mapping) const;
  CCfgTreeItem* AddLayoutItem(CCfgTreeItem& mapping_item, KXLayout& layout);
  void SelectionChanged();
  void Refuse(CCfgTreeItem& instead, const QString& message,
              const std::function<void()>& then = {});

  void OfferForRenaming(KXLayout& layout);
  QLineEdit* NameField() const;

  CMainFrame& frame_;
  CCfgConfiguration& model_;
  CCfgTreeItem* shown_ = nullptr;
  bool refusal_pending_ = false;
};
