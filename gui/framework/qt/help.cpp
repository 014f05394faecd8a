/*
 * Shows Markdown resources in a window that is built when the first page opens and is hidden, not
 * destroyed, when closed. Show and ShowContents both go through Open, which checks that the page
 * exists, creates the window if need be, and sets the browser's source. The source change in turn
 * makes PageBrowser restyle the loaded document. The window owns the browser, so browser_ may be
 * used only once window_ is set.
 */
#include "gui/framework/qt/help.h"

#include <QAction>
#include <QDialog>
#include <QFile>
#include <QTextBlock>
#include <QTextBrowser>
#include <QTextTable>
#include <QToolBar>
#include <QVBoxLayout>
#include <algorithm>

#include "gui/framework/base/app_common.h"
#include "gui/framework/qt/ask.h"
#include "gui/framework/qt/controls.h"
#include "gui/framework/qt/icons.h"
#include "gui/framework/qt/text.h"

namespace gui {
namespace {

constexpr char kContentsPage[] = "index.md";

// Qt sets Markdown tightly, in boxes and in a blue of its own; this gives a page air and the
// palette.
class PageBrowser : public QTextBrowser {
 public:
  PageBrowser() {
    setFrameShape(QFrame::NoFrame);
    document()->setDocumentMargin(Lines(this, 1.2));
    // Loading a page builds its formats anew, so the styling has to be put on again after each
    // change of source, steps back and forward included.
    connect(this, &QTextBrowser::sourceChanged, [this] { Restyle(); });
  }

 protected:
  void changeEvent(QEvent* event) override {
    QTextBrowser::changeEvent(event);
    // The colours are written into the document's formats and would stay those of the old palette.
    // Restyle sets fixed values and adds nothing to what is there, so it can run again on the same
    // page.
    if (event->type() == QEvent::PaletteChange) Restyle();
  }

 private:
  void Restyle() {
    for (QTextBlock block = document()->begin(); block.isValid(); block = block.next()) {
      QTextCursor cursor(block);
      // Text in table cells gets its air from the cell padding in Rule; block margins would come
      // on top of that.
      if (cursor.currentTable() == nullptr) Space(cursor);
      ColourLinks(block);
    }
    for (QTextFrame* frame : document()->rootFrame()->childFrames()) {
      if (auto* table = qobject_cast<QTextTable*>(frame)) Rule(*table);
    }
  }

  void Space(QTextCursor& cursor) const {
    QTextBlockFormat format = cursor.blockFormat();
    // The heading level is 0 for plain text and 1 for a page's title, so just the lower headings
    // get space above them.
    format.setTopMargin(Lines(this, format.headingLevel() > 1 ? 1.1 : 0));
    format.setBottomMargin(Lines(this, cursor.currentList() != nullptr ? 0.3 : 0.6));
    format.setLineHeight(115, QTextBlockFormat::ProportionalHeight);
    cursor.setBlockFormat(format);
  }

  void ColourLinks(const QTextBlock& block) const {
    QTextCharFormat link;
    link.setForeground(ToneColour(Tone::kInformation, palette().color(QPalette::Base)));
    // textFormats returns a copy, so changing formats inside the loop does not disturb it. A range
    // counts from the start of its block, a cursor from that of the document: in a block at 200, a
    // link with start 5 and length 4 is selected from 205 to 209. Merging changes the foreground
    // and keeps the link's target.
    for (const QTextLayout::FormatRange& range : block.textFormats()) {
      if (!range.format.isAnchor()) continue;
      QTextCursor cursor(block);
      cursor.setPosition(block.position() + range.start);
      cursor.setPosition(block.position() + range.start + range.length, QTextCursor::KeepAnchor);
      cursor.mergeCharFormat(link);
    }
  }

  void Rule(QTextTable& table) const {
    QTextTableFormat format = table.format();
    format.setBorderCollapse(true);
    format.setBorder(1);
    format.setBorderStyle(QTextFrameFormat::BorderStyle_Solid);
    format.setBorderBrush(
        Mix(palette().color(QPalette::Base), palette().color(QPalette::Text), 0.2));
    format.setCellSpacing(0);
    format.setCellPadding(Lines(this, 0.35));
    format.setBottomMargin(Lines(this, 0.6));
    format.setWidth(QTextLength(QTextLength::PercentageLength, 100));
    table.setFormat(format);
  }
};

}  // namespace

// The topics are not copied: the table behind the span must outlive this object.
Help::Help(QString folder, std::span<const HelpTopic> topics)
    : folder_(std::move(folder)), topics_(topics) {}

// Defined here because unique_ptr needs the complete QWidget to delete the window, and the header
// merely declares that class.
Help::~Help() = default;

void Help::Show(int context) {
  // The first match wins if a context stands in the table twice.
  const auto topic = std::ranges::find(topics_, context, &HelpTopic::context);
  Open(topic != topics_.end() ? topic->page : kContentsPage);
}

void Help::ShowContents() { Open(kContentsPage); }

void Help::Close() {
  if (window_) window_->hide();
}

QString Help::CurrentPage() const {
  return window_ && window_->isVisible() ? browser_->source().fileName() : QString();
}

void Help::Open(const QString& page) {
  // For the folder ":/zelfind/help" and the page "searching.md", QFile gets
  // ":/zelfind/help/searching.md" and the browser "qrc:/zelfind/help/searching.md". The check
  // comes first, so a missing page leaves an open window on the page it shows.
  const QString path = folder_ + u'/' + page;
  if (!QFile::exists(path)) return Tell(nullptr, QtText(text::kHelpFailed));

  if (!window_) CreateWindow();
  browser_->setSource(QUrl("qrc" + path));
  // This also brings back a window that was minimized, which raise alone would not do.
  window_->showNormal();
  window_->raise();
  window_->activateWindow();
}

void Help::CreateWindow() {
  // As a dialog it closes with Esc.
  window_ = std::make_unique<QDialog>(nullptr, Qt::Window);
  window_->setWindowTitle(QtText(text::kHelpTitle, CAppCommon::Instance().product_name));
  // Otherwise a help window left open would keep the program running after its last other window
  // has closed.
  window_->setAttribute(Qt::WA_QuitOnClose, false);
  // It has no parent yet; adding it to the layout below hands it to the window.
  browser_ = new PageBrowser;
  browser_->setAccessibleName(window_->windowTitle());

  auto* bar = new QToolBar;
  bar->setToolButtonStyle(Qt::ToolButtonTextBesideIcon);
  bar->setIconSize({Lines(bar, 1.1), Lines(bar, 1.1)});
  auto add = [&](const char* icon, TextId label, const char* keys, auto work) {
    // The browser is the context of the connection, so `work` may be one of its methods or a
    // lambda. A lambda that holds `this` stays valid, since the browser goes with window_, a
    // member of Help.
    QAction* action = bar->addAction(Icon(icon), QtText(label), browser_, work);
    action->setShortcut(QKeySequence(keys));
    return action;
  };
  QAction* back = add("arrow-left", text::kHelpBack, "Alt+Left", &QTextBrowser::backward);
  QAction* forward = add("arrow-right", text::kHelpForward, "Alt+Right", &QTextBrowser::forward);
  add("book", text::kHelpContents, "Alt+Home", [this] { ShowContents(); });
  // The history is empty at first, and the browser signals changes only, so the starting state is
  // set by hand.
  back->setEnabled(false);
  forward->setEnabled(false);
  QObject::connect(browser_, &QTextBrowser::backwardAvailable, back, &QAction::setEnabled);
  QObject::connect(browser_, &QTextBrowser::forwardAvailable, forward, &QAction::setEnabled);

  auto* layout = new QVBoxLayout(window_.get());
  layout->setContentsMargins({});
  layout->setSpacing(0);
  layout->addWidget(bar);
  layout->addWidget(browser_);
  window_->resize(Characters(browser_, 92), Lines(browser_, 40));
  browser_->setFocus();
}

}  // namespace gui
