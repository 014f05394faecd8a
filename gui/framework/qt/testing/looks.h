// How another desktop may look, for screenshots, and what must hold on each. Only tests include
// this.
#pragma once

#include <gtest/gtest.h>

#include <QAccessible>
#include <QPalette>
#include <QRegularExpression>
#include <QScreen>
#include <QWidget>

inline QPalette DarkPalette() {
  QPalette palette(QColor(0x3A, 0x3D, 0x41), QColor(0x2D, 0x2F, 0x33));
  palette.setColor(QPalette::Base, QColor(0x1F, 0x21, 0x24));
  palette.setColor(QPalette::AlternateBase, QColor(0x29, 0x2C, 0x30));
  palette.setColor(QPalette::Highlight, QColor(0x2A, 0x6F, 0xC9));
  return palette;
}

// For Qt's offscreen platform: a small screen with letters twice as large.
inline constexpr char kSmallScreen[] =
    R"({"screens": [{"name": "", "x": 0, "y": 0, "width": 1024, "height": 720, "logicalDpi": 192,
                     "logicalBaseDpi": 96, "dpr": 1}]})";

// Screen readers read out what they are given, markup and the marks of keys too.
inline void ExpectPlainDescriptions(QAccessibleInterface& part) {
  static const QRegularExpression marks("</|<(a|b|br|p|qt|span)\\b|&\\w");
  for (const QAccessible::Text kind : {QAccessible::Name, QAccessible::Description}) {
    EXPECT_FALSE(part.text(kind).contains(marks)) << qPrintable(part.text(kind));
  }
  if (part.tableInterface() != nullptr) return;  // the items of a list are data
  for (int i = 0; i < part.childCount(); ++i) {
    if (QAccessibleInterface* child = part.child(i)) ExpectPlainDescriptions(*child);
  }
}

inline void ExpectSuitsEverybody(QWidget& window, const QSize& least) {
  EXPECT_LE(least.width(), window.screen()->availableSize().width()) << "wider than the screen";
  EXPECT_LE(least.height(), window.screen()->availableSize().height()) << "taller than the screen";
  ExpectPlainDescriptions(*QAccessible::queryAccessibleInterface(&window));
}
