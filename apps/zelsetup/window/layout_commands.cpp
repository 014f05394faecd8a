// The tree's commands for layouts. They change the model and the private copy of the configuration;
// nothing reaches the server before a save. The main window has stored the page before it calls
// one.
#include <QApplication>
#include <QLineEdit>

#include "apps/zelsetup/dialogs/form_of_address.h"
#include "apps/zelsetup/model/configuration.h"
#include "apps/zelsetup/texts.h"
#include "apps/zelsetup/window/cfg_tree.h"
#include "apps/zelsetup/window/main_frame.h"
#include "gui/framework/base/error_log.h"
#include "gui/framework/base/exception.h"
#include "gui/framework/qt/ask.h"
#include "gui/framework/qt/text.h"
#include "kernel/error.h"
#include "kernel/text/text.h"

namespace {

// The first of the names, counted from 0, that the mapping has no layout of.
std::string FreeLayoutName(const CCfgConfiguration& model, const KXDataMap& mapping,
                           const std::function<std::string(int number)>& name_with) {
  for (int number = 0;; ++number) {
    const std::string name(kernel::Trim(name_with(number).substr(0, zelsetup::kLongestLayoutName)));
    const bool is_taken =
        mapping.FindLayout(name) != nullptr ||
        model.CheckLayoutName(name, mapping.Name()) == zelsetup::LayoutName::kTaken;
    if (!is_taken) return name;
  }
}

// Empty when the layout may have the name.
QString ObjectionToName(const CCfgConfiguration& model, const KXLayout& layout,
                        const std::string& name) {
  if (kernel::EqualNoCase(name, layout.name)) return {};
  if (name.size() > zelsetup::kLongestLayoutName) {
    return gui::QtText(text::kLayoutNameTooLong, zelsetup::kLongestLayoutName);
  }
  const zelsetup::LayoutName verdict = model.CheckLayoutName(name, layout.owner->Name());
  if (verdict == zelsetup::LayoutName::kUsable) return {};
  return gui::QtText(verdict == zelsetup::LayoutName::kTaken ? text::kLayoutNameTaken
                                                             : text::kLayoutNameInvalid);
}

void ShowLayoutFailure(KXStatus status, gui::TextId heading) {
  CErrorLog::Instance().Report(status, gui::Text(heading));
  CErrorLog::Instance().ShowErrorDialog(gui::Text(heading));
}

}  // namespace

void CCfgTree::NewLayout() {
  if (shown_->mapping == nullptr) return;
  KXDataMap& mapping = *shown_->mapping;
  const int form = zelsetup::ChooseFormOfAddress(this, mapping);
  if (form < 1) return;

  const std::string name = FreeLayoutName(model_, mapping, [](int number) {
    return gui::Text(number == 0 ? text::kNewLayoutName : text::kNumberedLayoutName, number);
  });
  KXLayout* layout = mapping.CreateLayout(name, form - 1);
  if (layout == nullptr) return ShowLayoutFailure(kNotPossible, text::kCannotMakeSection);
  if (const KXStatus status = layout->WriteSection(model_); status != 0) {
    mapping.RemoveLayout(layout);
    return ShowLayoutFailure(status, text::kCannotMakeSection);
  }
  OfferForRenaming(*layout);
}

void CCfgTree::CopyLayout() {
  if (!shown_->IsLayout()) return;
  KXLayout& original = *shown_->layout;
  KXDataMap& mapping = *original.owner;
  ThrowIfError(original.WriteSection(model_), text::kCannotMakeSection);

  std::string base = original.name;
  if (original.IsDefault()) std::erase_if(base, [](char c) { return c == '<' || c == '>'; });
  const std::string name = FreeLayoutName(model_, mapping, [&](int number) {
    return number == 0 ? gui::Text(text::kCopyName, kernel::Trim(base))
                       : gui::Text(text::kNumberedCopyName, number, kernel::Trim(base));
  });
  ThrowIfError(original.CopyTo(model_, name), text::kCannotMakeSection);

  KXLayout* copy = mapping.AddLayout(name, original.variation_index);
  const KXStatus status = copy != nullptr ? copy->ReadSection(model_) : kNotPossible;
  if (status != 0) {
    model_.DeleteSection(name, mapping.Name());
    if (copy != nullptr) mapping.RemoveLayout(copy);
    return ShowLayoutFailure(status, text::kCannotMakeSection);
  }
  copy->comment.clear();
  copy->hot_key = {};
  OfferForRenaming(*copy);
}

void CCfgTree::OfferForRenaming(KXLayout& layout) {
  CCfgTreeItem& mapping_item = *MappingItem(*layout.owner);
  AddLayoutItem(mapping_item, layout);
  mapping_item.sortChildren(0, Qt::AscendingOrder);
  SelectLayout(layout);
  RenameLayout();
}

void CCfgTree::DeleteLayout() {
  CCfgTreeItem* item = shown_;
  if (!item->IsOwnLayout()) return;
  const KXLayout& layout = *item->layout;
  const gui::Question question = {.text = gui::QtText(text::kConfirmDeleteLayout, layout.name),
                                  .answers = {gui::Answer::kYes, gui::Answer::kNo},
                                  .preferred = 1};
  if (gui::Ask(this, question) != gui::Answer::kYes) return;

  // The layout's page goes first, while it still has a layout to store into.
  CCfgTreeItem* mapping_item = item->Parent();
  const int place = mapping_item->indexOfChild(item);
  CCfgTreeItem* neighbour = mapping_item->Child(place + 1);
  if (neighbour == nullptr) neighbour = mapping_item->Child(place - 1);
  setCurrentItem(neighbour != nullptr ? neighbour : mapping_item);

  delete item;
  model_.DeleteLayoutSection(layout);
  layout.owner->RemoveLayout(&layout);
}

void CCfgTree::RestoreDefaults() {
  if (!shown_->IsLayout()) return;
  if (const KXStatus status = shown_->layout->RestoreDefaults(model_); status != 0) {
    ShowLayoutFailure(status, text::kCannotRestoreDefaults);
  }
  frame_.ReloadPage();
}

void CCfgTree::RenameLayout() {
  if (shown_ == nullptr || !shown_->IsLayout()) return;
  if (!shown_->IsOwnLayout()) return QApplication::beep();
  scrollToItem(shown_);
  editItem(shown_);
}

QLineEdit* CCfgTree::NameField() const {
  return state() == EditingState ? qobject_cast<QLineEdit*>(indexWidget(currentIndex())) : nullptr;
}

bool CCfgTree::EndLabelEditing() {
  if (QLineEdit* field = NameField()) {
    commitData(field);
    closeEditor(field, QAbstractItemDelegate::NoHint);
  }
  return !refusal_pending_;
}

void CCfgTree::NameEntered(CCfgTreeItem& item, const QString& typed) {
  // The file would lose the blanks around a section's name.
  const std::string name = gui::FromQt(typed.trimmed());
  if (refusal_pending_ || name == item.layout->name) return;

  if (const QString objection = ObjectionToName(model_, *item.layout, name); !objection.isEmpty()) {
    return Refuse(item, objection, [this, typed] {
      RenameLayout();
      if (QLineEdit* field = NameField()) field->setText(typed);
    });
  }
  frame_.StorePage();
  ThrowIfError(item.layout->Rename(model_, name), text::kCannotMakeSection);
  item.setText(0, gui::ToQt(item.layout->name));
  frame_.ReloadPage();

  // A click that ended the typing must still find its row in place.
  auto sort = [this, place = QPersistentModelIndex(indexFromItem(item.Parent()))] {
    if (place.isValid()) itemFromIndex(place)->sortChildren(0, Qt::AscendingOrder);
    scrollToItem(currentItem());
  };
  QMetaObject::invokeMethod(this, sort, Qt::QueuedConnection);
}
