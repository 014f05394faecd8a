// The value of one layout item for an address: the right one of the names that the data has for an
// element, abbreviated, described and joined as the data set and the layout say. Where it goes, and
// in which case, is for others to decide.
#pragma once

#include <span>
#include <string>
#include <string_view>

#include "engine/datafiles/records/element_data.h"
#include "engine/format/extra_data.h"
#include "engine/format/layouts/layout.h"
#include "engine/settings/records/common_record.h"

struct FMTInstance;

namespace format {

// In a retained text, where it may go on in the next line.
inline constexpr char kBreakPoint = 0x14;

// All that the values of one formatting are taken from.
struct ValueSource {
  const FMTInstance* instance = nullptr;
  const FMTLayoutSpec* layout = nullptr;
  const UFElementData* data = nullptr;
  std::span<const AddenzaSetResult> extra_data = {};
};

struct ItemValue {
  std::string text;
  uint32_t line_flags = 0;  // bits of KXFAddr::Line for the line of the item

  // Callers are told by these around a value that it speaks against using the address. The end has
  // the byte of kBreakPoint, so while a line is built kMarkStart stands on both sides.
  static constexpr char kMarkStart = 0x13;
  static constexpr char kMarkEnd = 0x14;

  void Clear() {
    text.clear();
    line_flags = 0;
  }
};

// The width is that of the line, for streets that have shorter names too.
void GetAddressItem(const ValueSource& source, const FMTLayoutItem& item, uint16_t line_width,
                    ItemValue& value);

// The official name, or the one that the search matched.
std::string_view NameOf(const UFElementTag& tag, bool submitted);

// Puts the word for this kind of box beside its number; a word in front is followed by
// datafiles::kNextItem.
void AddPoBoxType(const DDFCommonRecord& common, uint16_t tag, std::string& text);

}  // namespace format
