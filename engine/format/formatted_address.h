// An address on the lines of a layout. A plain value: it refers to nothing, and one that is filled
// again uses its memory again.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "kernel/element_code.h"
#include "kernel/types.h"

struct KXFAddr {
  // Bits of Line::flags; below them stand those of the layout's line (FMTLayoutLine).
  static constexpr uint32_t kTruncated = 0x1000;   // an element was cut at the line's end
  static constexpr uint32_t kOverflow = 0x2000;    // an element had no place at all
  static constexpr uint32_t kUnknownCut = 0x4000;  // an element was cut at the "???" in it
  static constexpr uint32_t kAddenzaFailed = 0x8000;
  static constexpr uint32_t kAddenzaLookupFailed = 0x10000;  // with an error from -11599 to -11500
  static constexpr uint32_t kAddenzaEmpty = 0x20000;
  static constexpr uint32_t kShortened = 0x40000;  // by special abbreviations

  // Bits of `addenza_flags`, beside those of the sets' result lines.
  static constexpr uint32_t kValidationUpdating =
      0x80;                                          // delivery points cannot be checked just now
  static constexpr uint32_t kRuralDelivery = 0x200;  // in Canada

  struct Line {
    std::string text;
    uint32_t flags = 0;
  };
  // What one element or extra data item added to a line.
  struct Value {
    DDFElementCode element;  // without its sub-item
    std::string text;
  };
  struct AddenzaItem {
    std::string name;      // as the layout has it, "GBRGRD.Easting"
    bool present = false;  // there is a value for it
  };
  struct AddenzaLine {
    // Whole, however narrow the line. The layout's items are separated by kNextAddenzaItem, and
    // those without a value keep their places.
    std::string text;
    uint16_t line = 0;
  };
  static constexpr char kNextAddenzaItem = 0x12;

  std::vector<Line> lines;  // as many as the layout has
  std::vector<Value> values;
  std::vector<AddenzaItem> addenza_items;  // all that the layout names
  std::vector<AddenzaLine> addenza_lines;
  uint32_t addenza_flags = 0;
  bool addenza_failed =
      false;             // a set of the layout could not be opened or asked: kAddenzaSetFailed
  KXStatus warning = 0;  // kOverflowed or kTruncated of formatter.h
};
