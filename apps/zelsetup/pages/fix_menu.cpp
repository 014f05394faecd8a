#include "apps/zelsetup/pages/fix_menu.h"

#include <QMenu>

#include "apps/zelsetup/model/element_catalogue.h"
#include "apps/zelsetup/texts.h"
#include "gui/framework/qt/controls.h"
#include "gui/framework/qt/text.h"

namespace zelsetup {
namespace {

// Takes the elements from the front of the catalogue, where each is followed by its parts.
class FixMenuBuilder {
 public:
  FixMenuBuilder(const KXAddrElemPList& elements, bool advanced_mode,
                 const std::function<void(const KXAddrElem&)>& fix)
      : elements_(elements), advanced_mode_(advanced_mode), fix_(fix) {}

  void Fill(QMenu& menu) {
    while (HasNext()) {
      // This test comes before the one for kStandard, because an entry for all repeats can be a
      // standard one too and would then lose its submenu.
      if (advanced_mode_ && NextIs(KXAddrElem::kAllRepeats)) {
        AddRepeats(menu);
      } else if (NextIs(KXAddrElem::kStandard)) {
        AddWithParts(menu);
      } else {
        AddAdditional(menu);
      }
    }
    menu.addSeparator();
    AddItem(menu, KXAddrElem::Flow(), KXAddrElem::Flow().name);
  }

 private:
  bool HasNext() const { return next_ < elements_.size(); }
  const KXAddrElem& Next() const { return elements_[next_]; }
  bool NextIs(uint32_t kind) const { return HasNext() && (Next().kind & kind) != 0; }

  static QMenu& Submenu(QMenu& menu, const std::string& title) {
    return *menu.addMenu(gui::Literal(gui::ToQt(title)));
  }

  // The entry for all repeats gives the submenu its name and its first item. Its single repeats
  // follow, up to the next entry for all repeats.
  void AddRepeats(QMenu& menu) {
    QMenu& repeats = Submenu(menu, Next().name);
    AddWithParts(repeats);
    repeats.addSeparator();
    while (NextIs(KXAddrElem::kRepeated) && !NextIs(KXAddrElem::kAllRepeats)) AddWithParts(repeats);
  }

  void AddAdditional(QMenu& menu) {
    QMenu& additional = Submenu(menu, gui::Text(text::kAdditionalElements));
    // The first entry is taken whatever it is. Otherwise Fill would meet the same entry again
    // without end.
    do {
      AddWithParts(additional);
    } while (HasNext() && Next().object_type != KXAddrElem::kAddenzaObject);
  }

  void AddWithParts(QMenu& menu) {
    if (!NextIs(KXAddrElem::kHasSubItems)) return AddWithSubmitted(menu, Next().name);
    QMenu& parts = Submenu(menu, Next().name);
    AddWithSubmitted(parts, gui::Text(text::kWholeElement, Next().name));
    parts.addSeparator();
    while (NextIs(KXAddrElem::kSubItem)) AddWithSubmitted(parts, Next().name);
  }

  void AddWithSubmitted(QMenu& menu, const std::string& title) {
    const KXAddrElem& element = elements_[next_++];
    // The flag alone is not enough: the entry that follows must be a submitted form, or another
    // element would be swallowed.
    const bool has_submitted =
        (element.kind & KXAddrElem::kHasSubmitted) != 0 && NextIs(KXAddrElem::kSubmitted);
    if (!has_submitted) return AddItem(menu, element, title);

    QMenu& forms = Submenu(menu, title);
    const KXAddrElem& submitted = elements_[next_++];
    AddItem(forms, element, title);
    AddItem(forms, submitted, submitted.name);
  }

  void AddItem(QMenu& menu, const KXAddrElem& element, const std::string& title) const {
    // The action keeps copies of the function and the element, since it outlives the builder and
    // the filtered list.
    menu.addAction(gui::Literal(gui::ToQt(title)), &menu,
                   [fix = fix_, element] { gui::Guarded([&] { fix(element); }); });
  }

  const KXAddrElemPList& elements_;
  const bool advanced_mode_;
  const std::function<void(const KXAddrElem&)>& fix_;
  size_t next_ = 0;
};

}  // namespace

void BuildFixMenu(QMenu& menu, KXAddrElemPList catalogue, bool advanced_mode,
                  const std::function<void(const KXAddrElem&)>& fix) {
  // QMenu::clear leaves submenus alive as children, so they would pile up with each call. Only
  // direct children are deleted here, as each takes its own submenus with it.
  qDeleteAll(menu.findChildren<QMenu*>(Qt::FindDirectChildrenOnly));
  menu.clear();
  CfgFilterElements(catalogue, {.refused = KXAddrElem::kNotOffered, .advanced = advanced_mode});
  FixMenuBuilder(catalogue, advanced_mode, fix).Fill(menu);
}

}  // namespace zelsetup
