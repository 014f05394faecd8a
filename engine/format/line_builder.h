// Fills the lines of an address with the values of a layout's items, from the first line to the
// last: how many go on a line, what stands between them and at its end, and what becomes of values
// that do not fit. The items are shared out among the lines; only where this would cut something
// are the lines filled as far as they go, then a number may leave its street for it, and at last
// the address does without commas, if all of it fits then.
//
// A retained text (an input that found no place in the data) may go on in the next line at its
// break points. Should that push others off their lines, the text stays in one piece, and all lines
// are filled again.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "engine/format/formatted_address.h"
#include "engine/format/line_share.h"
#include "engine/format/values/item_values.h"

namespace format {

// One serves any number of addresses, one after the other, and keeps its memory for the next.
class LineBuilder {
 public:
  // Fills lines, values, extra data lines and the warning.
  void Build(const ValueSource& source, KXFAddr& address);

 private:
  enum class Fit { kYes, kNextLine, kNowhere };
  enum class Way {
    kShared,  // each line takes its share of the items
    kTight,   // each line takes all that it has room for
    kParted,  // and the postcode may leave its town
    kTorn,    // and so may all other items that belong together
    kPlain,   // as kTight, but with blanks in place of commas
  };

  // How things stood before a group of items that belong together began on the line.
  struct Group {
    size_t item = 0, item_before = 0;
    size_t line_length = 0;  // without the group and the separator in front of it
    size_t length = 0;       // of the group so far, had nothing been cut
    size_t extra_length = 0, value_count = 0, lost = 0;
    uint32_t line_flags = 0;
    KXStatus warning = 0;
  };
  struct Terminator {
    size_t line = 0, place = 0;
  };
  struct Split {
    size_t line = 0;
    DDFElementCode element;
  };

  void Fill(Way way);
  void StartPass();
  bool FillLines();
  bool SkipPassedItems(size_t line);
  bool Lose(size_t item);
  void PlaceRemainder();
  void PlaceFrames(bool closing);
  size_t ClosingWidth() const;
  bool PlaceItems();
  Fit PlaceItem(const FMTLayoutItem& item, const ItemValue& value);
  std::string_view SeparatorFor(const FMTLayoutItem& item) const;
  bool SparesComma(std::string_view separator, std::string_view text) const;
  bool JoinsLastItem(const FMTLayoutItem& item) const;
  Group GroupFromHere() const;
  bool TakeAlong(const Group& group);
  void Record(const FMTLayoutItem& item, const ItemValue& value);
  void EndLine();
  void Terminate();

  KXFAddr::Line& Line() const { return address_->lines[line_]; }
  const FMTLayoutItem& LastItem() const { return layout_->items[last_item_]; }
  bool MaySplit(size_t line) const;
  void Append(std::string_view part);
  void Warn(uint32_t line_flag);

  ItemValues values_;
  LineShare share_;
  const FMTInstance* instance_ = nullptr;
  const FMTLayoutSpec* layout_ = nullptr;
  KXFAddr* address_ = nullptr;
  Way way_ = Way::kShared;
  std::vector<bool> unsplit_;  // by line: its retained text stays in one piece

  // Of one pass over the lines.
  size_t frame_ = 0;      // the next one of the literals that frame their lines
  size_t item_ = 0;       // the next one to be placed
  size_t last_item_ = 0;  // the one placed last
  uint16_t waited_ = 0;   // lines that the next item has let pass
  size_t value_count_ = 0;
  size_t lost_ = 0;                       // characters that found no room
  std::string remainder_;                 // of a retained text, for the next line
  std::optional<Split> split_;            // the last one
  std::optional<Terminator> terminator_;  // the last one
  size_t last_filled_line_ = 0;

  // Of the current line.
  size_t line_ = 0;
  size_t width_ = 0;  // special abbreviations let it grow, and then shorten the line
  Group group_;
  Group same_object_;  // the end of that group, such as the two parts of a postcode
  std::string extra_;
};

}  // namespace format
