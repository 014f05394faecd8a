// Shows how the layout that is being edited formats the example addresses of its data. The layout
// is copied into the configuration's scratch section and loaded from there by the formatter, so the
// card shows what the capture program would paste.
#pragma once

#include <QGroupBox>

class CCfgConfiguration;
class CListCtrlEx;
class KXCInfoArea;
class KXLayout;
class QLabel;
class QToolButton;

class CFmtPrevw : public QGroupBox {
 public:
  static constexpr int kNextId = 6000, kPreviousId = 6001, kCaptionId = 6002, kCardId = 6003;
  enum class Padding { kAsItIs, kVisible };

  // Begins at the example that the last preview showed.
  CFmtPrevw(CCfgConfiguration& model, KXLayout& layout, KXCInfoArea& info_area,
            Padding padding = Padding::kAsItIs);

  // After the layout has changed.
  void Reformat();
  // From 0; the nearest that exists.
  void SelectExample(int example);

 private:
  QToolButton* ArrowButton(const char* icon, const QString& name, int step);
  void Pad(std::vector<std::string>& lines) const;
  void ShowAddress(const std::vector<std::string>& lines);

  CCfgConfiguration& model_;
  KXLayout& layout_;
  const Padding padding_;
  QToolButton *previous_, *next_;
  QLabel* caption_;
  CListCtrlEx* card_;
};
