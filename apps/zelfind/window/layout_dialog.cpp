/*
 * Lets the user try out layouts: a row highlighted in the list is set in the engine at once, and
 * the preview then reads the example addresses anew. RunLayoutDialog fetches the layouts, runs the
 * dialog and, unless it is accepted, sets the former layout again. List and preview thus depend on
 * one shared state, the active layout behind the bridge, and a change must be complete before
 * examples are read. A failed change closes the dialog, while a failed reading only leaves an
 * empty page.
 */
#include "apps/zelfind/window/layout_dialog.h"

#include <QDialog>
#include <QDialogButtonBox>
#include <QGroupBox>
#include <QKeyEvent>
#include <QListWidget>
#include <QPlainTextEdit>
#include <QToolButton>
#include <QVBoxLayout>

#include "apps/zelfind/commands.h"
#include "apps/zelfind/engine/univ_interface.h"
#include "apps/zelfind/texts.h"
#include "apps/zelfind/window/dialog_parts.h"
#include "gui/framework/base/exception.h"
#include "gui/framework/qt/ask.h"
#include "gui/framework/qt/controls.h"
#include "gui/framework/qt/icons.h"
#include "gui/framework/qt/text.h"
#include "gui/framework/windows/labels.h"
#include "kernel/error.h"

namespace zelfind {
namespace {

// The example addresses in the active layout, one a page. The engine's example 0 is not for show.
class CFmtPrevw : public QGroupBox {
 public:
  explicit CFmtPrevw(CUnivInterface& bridge)
      : QGroupBox(gui::QtText(text::kPreview)), bridge_(bridge) {
    previous_ = PageButton("chevron-left", text::kPreviousExample, control::kPreviousExample, -1);
    next_ = PageButton("chevron-right", text::kNextExample, control::kNextExample, 1);
    // A long title must not widen the dialog as the pages turn.
    title_->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Preferred);
    gui::SetControlId(title_, control::kExampleTitle);

    address_->setReadOnly(true);
    address_->setFocusPolicy(Qt::NoFocus);
    address_->setAccessibleName(title());
    address_->document()->setDocumentMargin(gui::Lines(this, 0.8));
    address_->setMinimumSize(gui::LeastWidth(this, 44, 0.6), gui::Lines(this, 10.5));
    gui::SetControlId(address_, control::kExampleAddress);

    auto* heading = new QHBoxLayout;
    heading->addWidget(title_, 1);
    heading->addWidget(previous_);
    heading->addWidget(next_);
    auto* layout = new QVBoxLayout(this);
    layout->addLayout(heading);
    layout->addWidget(address_);
  }

  // After the layout has changed.
  void Refresh() {
    // Zero stands if the request fails, and the page then says that there is no example.
    page_count_ = 0;
    // Five examples in the engine make four pages: pages 0 to 3 show examples 1 to 4. A count of 0
    // gives -1, which ShowPage treats like no pages.
    AttemptQuietly([this] { page_count_ = bridge_.GetNumExamples() - 1; });
    ShowPage(page_);
  }

  void Turn(int pages) {
    // The state of the button is the range check, also for the arrow keys of the list: Left on the
    // first page does nothing.
    if ((pages < 0 ? previous_ : next_)->isEnabled()) ShowPage(page_ + pages);
  }

 private:
  QToolButton* PageButton(const char* icon, gui::TextId tip, int id, int pages) {
    auto* button = new QToolButton;
    button->setIcon(gui::Icon(icon));
    button->setToolTip(gui::QtText(tip));
    button->setAccessibleName(button->toolTip());
    button->setAutoRaise(true);
    // A click leaves the focus in the list, so the arrow keys go on working there.
    button->setFocusPolicy(Qt::TabFocus);
    gui::SetControlId(button, id);
    connect(button, &QToolButton::clicked, [this, pages] { Turn(pages); });
    return button;
  }

  void ShowPage(int page) {
    // The lower bound is applied last, so it wins without pages. Page 5 of 3 becomes 2; with no
    // pages, -1 becomes 0.
    page_ = std::max(std::min(page, page_count_ - 1), 0);
    std::string comment;
    QStringList lines;
    if (page_ < page_count_) {
      AttemptQuietly([&] {
        for (const XFinalAddressLine& line : bridge_.GetExampleAddress(page_ + 1, comment)) {
          lines.push_back(gui::ToQt(line.text));
        }
      });
    }
    // An exception leaves the lines empty, so failure and an empty example look the same.
    title_->setText(lines.empty() ? gui::QtText(text::kNoExample) : gui::ToQt(comment));
    address_->setPlainText(lines.join(u'\n'));
    previous_->setEnabled(page_ > 0);
    next_->setEnabled(page_ < page_count_ - 1);
  }

  CUnivInterface& bridge_;
  QLabel* title_ = gui::PlainLabel({});
  QPlainTextEdit* address_ = new QPlainTextEdit;
  QToolButton* previous_;
  QToolButton* next_;
  int page_ = 0, page_count_ = 0;
};

// Left and Right turn the pages of the preview while the focus stays in the list; other keys move
// through the layouts as usual.
class LayoutList : public QListWidget {
 public:
  explicit LayoutList(CFmtPrevw* preview) : preview_(preview) {}

 protected:
  void keyPressEvent(QKeyEvent* key) override {
    if (key->key() == Qt::Key_Left) return preview_->Turn(-1);
    if (key->key() == Qt::Key_Right) return preview_->Turn(1);
    QListWidget::keyPressEvent(key);
  }

 private:
  CFmtPrevw* preview_;
};

class CLayoutDlg : public QDialog {
 public:
  CLayoutDlg(QWidget* parent, CUnivInterface& bridge, std::vector<XLayoutDescription> layouts)
      : QDialog(parent),
        bridge_(bridge),
        layouts_(std::move(layouts)),
        preview_(new CFmtPrevw(bridge)) {
    setWindowTitle(gui::QtText(text::kSelectLayoutTitle));
    list_->setAccessibleName(windowTitle());
    list_->setMinimumWidth(gui::LeastWidth(this, 24, 0.3));
    list_->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Ignored);
    list_->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    gui::SetControlId(list_, control::kLayoutList);
    description_->setWordWrap(true);
    description_->setAlignment(Qt::AlignTop);
    // A fixed height keeps the dialog still when descriptions differ in length.
    description_->setFixedHeight(gui::Lines(this, 2.2));
    gui::SetControlId(description_, control::kLayoutDescription);

    auto* columns = new QHBoxLayout;
    columns->addWidget(list_, 1);
    columns->addWidget(preview_, 2);
    auto* layout = new QVBoxLayout(this);
    layout->addLayout(columns, 1);
    layout->addWidget(description_);
    layout->addWidget(gui::DialogButtons(this, true));

    FillList();
    preview_->Refresh();
    // Connected only after FillList, whose selection of the active layout would otherwise set that
    // layout again.
    connect(list_, &QListWidget::currentRowChanged, [this](int row) { Highlight(row); });
    connect(list_, &QListWidget::itemDoubleClicked, this, &QDialog::accept);
    list_->setFocus();
  }

 private:
  void FillList() {
    for (const XLayoutDescription& layout : layouts_) {
      auto* item = new QListWidgetItem(gui::ToQt(layout.name), list_);
      item->setSizeHint({0, gui::Lines(this, 1.6)});
    }
    // The whole name goes first: "Orders" is not "Orders abroad".
    const QString active = gui::ToQt(bridge_.State().layout.name);
    // The second search serves an active name that is only the beginning of a listed one: "Orders"
    // selects "Orders abroad" if no plain "Orders" is there.
    const auto found = list_->findItems(active, Qt::MatchFixedString) +
                       list_->findItems(active, Qt::MatchStartsWith);
    if (found.empty()) return;
    list_->setCurrentItem(found.front());
    // The signal is not connected yet, so the description has to be set by hand.
    Describe(list_->currentRow());
  }

  // Rows are indices into layouts_: the list is filled in that order and not sorted. The row must
  // not be negative.
  void Describe(int row) {
    description_->setText(gui::ToQt(layouts_[static_cast<size_t>(row)].comment));
  }

  void Highlight(int row) {
    // Qt reports -1 when no row is current.
    if (row < 0) return;
    // Waiting belongs inside Attempt, so that an error that shows only then also counts as a
    // failed change.
    const bool changed = Attempt(text::kLayoutNotChanged, [&] {
      bridge_.SetLayout(layouts_[static_cast<size_t>(row)].name);
      bridge_.WaitForCore();
    });
    if (!changed) return reject();
    preview_->Refresh();
    Describe(row);
  }

  CUnivInterface& bridge_;
  const std::vector<XLayoutDescription> layouts_;
  CFmtPrevw* preview_;
  // Must be declared after preview_, which its initialiser uses.
  LayoutList* list_ = new LayoutList(preview_);
  QLabel* description_ = gui::QuietLabel({});
};

}  // namespace

void RunLayoutDialog(QWidget* parent, CUnivInterface& bridge) {
  std::vector<XLayoutDescription> layouts;
  const bool listed = Attempt(text::kLayoutsInaccessible, [&] {
    layouts = bridge.GetLayouts();
    // An empty list is made an exception, so it takes the same way out as a failed request: the
    // error dialog, and no layout dialog.
    ThrowIf(layouts.empty(), kNotPossible, text::kNoAvailableLayouts);
  });
  if (!listed) return;

  // Copied before the dialog runs, because highlighting a row changes the active layout.
  const std::string before = bridge.State().layout.name;
  CLayoutDlg dialog(parent, bridge, std::move(layouts));
  // Cancelling without a change makes no request. If "A" was active and "B" is highlighted,
  // cancelling sets "A" again.
  if (gui::RunModal(dialog) != QDialog::Accepted && bridge.State().layout.name != before) {
    // An Enter that follows at once must not paste the address in the layout that was refused.
    AttemptQuietly([&] {
      bridge.SetLayout(before);
      bridge.WaitForCore();
    });
  }
}

}  // namespace zelfind
