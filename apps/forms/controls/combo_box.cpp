// Combo boxes: a list that drops down. While it is down, keys and mouse are Qt's.
#include <QApplication>
#include <QComboBox>
#include <QKeyEvent>
#include <QListView>
#include <QProxyStyle>
#include <QScopedValueRollback>

#include "apps/forms/controls/item_list.h"
#include "apps/forms/input.h"
#include "apps/forms/metrics.h"
#include "gui/framework/qt/keys.h"

namespace forms {
namespace {

// Some styles drop a menu, which is as high as the screen and measures every item.
class DropsAList : public QProxyStyle {
 public:
  // Built from the style's name, the proxy gets a base style of its own and does not take over the
  // application's. setStyle does not take ownership, so the box becomes the parent that deletes
  // it.
  explicit DropsAList(QObject* box) : QProxyStyle(QApplication::style()->name()) { setParent(box); }

  int styleHint(StyleHint hint, const QStyleOption* option, const QWidget* widget,
                QStyleHintReturn* details) const override {
    return hint == SH_ComboBox_Popup ? 0 : QProxyStyle::styleHint(hint, option, widget, details);
  }
};

class ComboBox : public QComboBox, public ItemList {
 public:
  ComboBox(const Request& request, ItemFormatter formatter)
      : ItemList(request, kCombo, *this, std::move(formatter)) {
    // Neither the box nor its list may measure every item.
    setStyle(new DropsAList(this));
    setSizeAdjustPolicy(AdjustToMinimumContentsLengthWithIcon);
    auto* dropped = new QListView;
    // The view then measures one item and takes its size for the rest.
    dropped->setUniformItemSizes(true);
    setView(dropped);
    // While the list is down, keys go to the view and not to the box, so eventFilter has to listen
    // there.
    dropped->installEventFilter(this);
    setModel(&items);
    setItemDelegate(NewDelegate());
    setMaxVisibleItems(std::max(cells.rows, 1));

    connect(this, &QComboBox::currentIndexChanged, [this] {
      // Qt emits this signal for changes by the program as well; the flag keeps those from being
      // reported back to it.
      if (!is_set_by_program_) Tell(kChanged);
    });
  }

  QRect Place(const Grid& grid) const override {
    return grid.Strip(cells, bits, TheMetrics().control_height);
  }

  void SetList(KXList* list, int32_t selected) override {
    // The rollback restores the earlier value and not simply false, so these calls may be nested.
    const QScopedValueRollback quiet(is_set_by_program_, true);
    ItemList::SetList(list, selected);
    update();
  }
  // This is -1 while no item is chosen.
  std::optional<int32_t> Number() const override { return currentIndex(); }
  void SetNumber(int32_t item) override {
    const QScopedValueRollback quiet(is_set_by_program_, true);
    setCurrentIndex(item);
  }

  bool OnCharacter(char character) override {
    if (character == ' ') return false;  // drops the list
    const int found = items.Search(character, currentIndex());
    // The flag is not set here, so a choice made by letter sends kChanged. A letter that finds
    // nothing is taken all the same.
    if (found != kNoItem) setCurrentIndex(found);
    return true;
  }

 protected:
  int WidthInView() const override { return view()->viewport()->width(); }

  // Tab takes the item under the bar and goes on.
  bool eventFilter(QObject*, QEvent* event) override {
    if (event->type() != QEvent::KeyPress) return false;
    const ReplayKeyCode code = gui::KeyCodeOf(static_cast<QKeyEvent&>(*event));
    // Shift+Tab passes this test too, and its full code is handed on, so the direction is kept.
    if ((code & ~desktop::kShift) != key::kTab) return false;

    // The row under the bar is read before the list is hidden. It is -1 when there is none, and
    // then the old choice stays.
    const int item = view()->currentIndex().row();
    hidePopup();
    RequestKey(form, code);
    if (item >= 0) setCurrentIndex(item);
    return true;
  }

 private:
  bool is_set_by_program_ = false;
};

}  // namespace
}  // namespace forms

KXStatus FRMAddComboBox(FormHandle form, forms::ControlId id, uint32_t style, int row, int column,
                        int dropped_rows, int width, KXList* list, forms::ItemFormatter formatter) {
  RETURN_IF_ERROR(CheckForm(form));
  // The number of dropped rows travels as the rows of the cells, from which the constructor sets
  // the visible items.
  const forms::Request request{form, id, style, {row, column, dropped_rows, width}};
  auto box = std::make_unique<forms::ComboBox>(request, std::move(formatter));
  // The first item is chosen quietly, before the form knows the box, so adding one sends no
  // kChanged.
  box->SetList(list, 0);
  Adopt(std::move(box));
  return 0;
}
