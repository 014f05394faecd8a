/*
 * Shows a web address as a button that looks like a link, and opens it in the browser. A click
 * goes through Open, which beeps and explains a failure, to GotoURL, which decides what counts as
 * a web page. The whole address stays in url_ for opening, while the tip and the text made from it
 * leave out the query.
 */
#include "gui/framework/windows/hyperlink.h"

#include <QApplication>
#include <QDesktopServices>
#include <QStyleOption>
#include <QStylePainter>
#include <QUrl>

#include "gui/framework/qt/ask.h"
#include "gui/framework/qt/text.h"

namespace {

constexpr int kFocusRoom = 2;  // pixels around the text

QString WithoutQuery(const std::string& url) { return gui::ToQt(url.substr(0, url.find('?'))); }

QString ShortForm(const std::string& url) {
  const QString address = WithoutQuery(url);
  return address.contains("://www.") ? address.section("://", 1) : address;
}

}  // namespace

CHyperlink::CHyperlink(QWidget* parent) : QAbstractButton(parent) {
  setCursor(Qt::PointingHandCursor);
  setAttribute(Qt::WA_Hover);
  setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Fixed);
  // Once opened, the link stays visited, even if a later try fails.
  connect(this, &QAbstractButton::clicked, [this] { visited_ |= Open(this, url_); });
}

void CHyperlink::SetURL(const std::string& url) {
  url_ = url;
  gui::SetPlainTip(*this, WithoutQuery(url));
  // A text given by SetLinkText outlives a change of address; an empty one there brings the short
  // form back.
  if (!has_own_text_) setText(gui::Literal(ShortForm(url)));
}

void CHyperlink::SetLinkText(const std::string& text) {
  has_own_text_ = !text.empty();
  setText(gui::Literal(has_own_text_ ? gui::ToQt(text) : ShortForm(url_)));
}

int CHyperlink::GotoURL(const std::string& url) {
  QUrl address(gui::ToQt(url));
  // Settings often name a site as it is spoken, without a scheme.
  if (address.isRelative() && url.starts_with("www.")) address = QUrl("https://" + gui::ToQt(url));
  const bool is_web_page = address.scheme() == u"http" || address.scheme() == u"https";
  // Addresses such as "file:" or "mailto:" end here, and so does "https:" without a host. QUrl has
  // put the scheme in small letters, so "HTTP" passes.
  if (!is_web_page || address.host().isEmpty()) return kRefused;
  return QDesktopServices::openUrl(address) ? kOpened : kNoBrowser;
}

bool CHyperlink::Open(QWidget* parent, const std::string& url) {
  const int result = GotoURL(url);
  if (result == kOpened) return true;
  QApplication::beep();
  const gui::TextId reason = result == kRefused ? text::kLinkDenied : text::kLinkWithoutBrowser;
  gui::Tell(parent, gui::QtText(text::kCannotOpenLink, gui::Text(reason)));
  return false;
}

QSize CHyperlink::sizeHint() const {
  // The text is measured with the flag that paintEvent draws with, so that the "&&" from Literal
  // counts as one sign. The room adds 4 pixels to the width and to the height.
  return fontMetrics().size(Qt::TextShowMnemonic, text()) + QSize(2 * kFocusRoom, 2 * kFocusRoom);
}

void CHyperlink::paintEvent(QPaintEvent*) {
  const QColor background = palette().color(QPalette::Window);
  QColor ink = palette().color(visited_ ? QPalette::LinkVisited : QPalette::Link);
  // The desktop's link colour gives way under the mouse, and also where it is hard to read on the
  // window's background. A visited link then looks like any other.
  if (underMouse() || gui::Contrast(ink, background) < gui::kReadableContrast) {
    ink = gui::ToneColour(gui::Tone::kInformation, background);
  }

  QStylePainter painter(this);
  QFont underlined = font();
  underlined.setUnderline(true);
  painter.setFont(underlined);
  painter.setPen(ink);
  painter.drawText(rect(), Qt::AlignVCenter | Qt::TextShowMnemonic, text());
  if (hasFocus()) {
    QStyleOptionFocusRect focus;
    focus.initFrom(this);
    painter.drawPrimitive(QStyle::PE_FrameFocusRect, focus);
  }
}
