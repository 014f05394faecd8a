// The grammar of layout lines. AddressLine1 and its followers are tokens between commas, which are
// not trimmed:
//
//   W30              the line's width, in characters
//   TAddress         the line's description; without it that of its only element
//   S11, GBRGRD.Easting   an element or extra data item, fixed to this line
//   "c/o "           a literal text
//   a name           a group of elements that the data set has named
//   ...  <  >        for elements that no line names, see below
//
// Those elements flow: they stand in the data set's element order, and may go on any of the lines
// that lie between the named elements around them. A line without elements is such a line, unless
// it has a literal text, which then has it for itself. "..." lets them share a line with whatever
// is named there, "<" starts again with the first element of the order, and ">" takes all that are
// left.
//
// What is not in that order, such as a barcode or a county that is seldom written, has all elements
// that are left flow on the empty lines directly above it. Where there are none they go on below
// it.
#pragma once

#include <string_view>
#include <vector>

#include "engine/format/formatter.h"
#include "engine/format/layouts/layout.h"
#include "engine/settings/records/element_table.h"
#include "engine/settings/records/format_record.h"

namespace format {

// Behind it, a set's description says how its values are shown: "Barcode\x01font=Bars".
inline constexpr char kDisplayHint = 0x01;

// Whether the first names all of the second: L2 does of L21, but S111 only a part of S11.
bool Covers(const DDFElementCode& named, const DDFElementCode& element);

// An extra data item as layouts name it: "GBRGRD.Easting", or with ".N" or ".I" behind it.
struct AddenzaReference {
  enum class Found { kYes, kNo, kNotAvailable };

  std::string_view set_code;
  DDFElementCode element = {};
  uint32_t flags = 0;  // kWithoutMarked or kWhetherMarked
  const DDFElementTable::Level* set = nullptr;
  const DDFElementTable::Tag* item = nullptr;
};
AddenzaReference::Found FindAddenzaItem(const DDFElementTable& table, std::string_view text,
                                        AddenzaReference* reference);

// Reads the lines of one layout, from the first to the last, and adds their items to it. Every
// error is -3801, reported with the token at fault.
class LineParser {
 public:
  LineParser(const FMTInstance& instance, FMTLayoutSpec& layout);

  [[nodiscard]] KXStatus ParseLine(uint16_t line, std::string_view text);
  // Must follow the last line.
  [[nodiscard]] KXStatus Finish();

 private:
  using Order = settings::ElementOrder;

  [[nodiscard]] KXStatus ParseToken(std::string_view token, bool last);
  [[nodiscard]] KXStatus AddDefinition(const settings::ElementDefinition& definition, bool last);
  [[nodiscard]] KXStatus AddFlowToken(char kind);
  [[nodiscard]] KXStatus AddElement(std::string_view token);
  [[nodiscard]] KXStatus AddAddenzaItem(std::string_view token);
  [[nodiscard]] KXStatus AddLiteral(std::string_view text);
  [[nodiscard]] KXStatus AddNamedItem(FMTLayoutItem item);
  [[nodiscard]] KXStatus AddFlowingItems(size_t end, uint16_t first_line, uint16_t last_line);
  [[nodiscard]] KXStatus AddItem(FMTLayoutItem item);
  [[nodiscard]] KXStatus AddFrame(FMTLayoutItem literal);
  void TakeFromFlow(const DDFElementCode& element);
  bool IsRestOfPostcode(uint16_t line) const;
  bool HasFrame() const;

  void MarkLine(uint16_t object);
  void Describe(const DDFElementCode& element);
  void DropDescription();
  void AddToItemList(const AddenzaReference& reference);

  FMTLayoutLine& Line() { return layout_.lines[line_]; }

  const FMTInstance& instance_;
  FMTLayoutSpec& layout_;
  const Order& order_;
  std::vector<bool> placed_;  // by place in the order: an item of the layout

  size_t position_ = 0;         // what lies behind it in the order may still flow
  uint16_t position_line_ = 0;  // names the element in front of it
  bool flowing_ = false;
  uint16_t flow_start_ = 0;
  bool missing_only_ = false;  // flowing elements are those of the whole order that are missing
  // Of the elements since the last "<": all of them, and those that flow though no token asks for
  // it. Lines may name elements in another order than the data set's, and none is to stand twice.
  std::vector<DDFElementCode> standing_, flowing_by_themselves_;

  // Of the current line.
  uint16_t line_ = 0;
  uint16_t elements_ = 0;
  bool shared_ = false;                 // by flowing elements
  bool ends_in_flow_ = false;           // behind the last element that is named
  std::vector<FMTLayoutItem> waiting_;  // literals behind that flow, whose elements come later
  bool description_fixed_ = false;
  std::vector<std::string> groups_;  // of its extra data items, by place
  std::string hints_;                // how these are shown
};

}  // namespace format
