// How another desktop may look, for screenshots. Only tests include this.
#pragma once

#include <QPalette>

inline QPalette DarkPalette() {
  QPalette palette(QColor(0x3A, 0x3D, 0x41), QColor(0x2D, 0x2F, 0x33));
  palette.setColor(QPalette::Base, QColor(0x1F, 0x21, 0x24));
  palette.setColor(QPalette::AlternateBase, QColor(0x29, 0x2C, 0x30));
  palette.setColor(QPalette::Highlight, QColor(0x2A, 0x6F, 0xC9));
  return palette;
}
