/*
 * Fetches the values of layout items on demand and keeps them for the address in hand. Start moves
 * a counter on, which makes every kept value stale at once; Get then returns a value that is still
 * valid or has it fetched and finished. Finishing cuts the text, then replaces characters, removes
 * accents and changes case, in that order.
 */
#include "engine/format/values/item_values.h"

#include <algorithm>

#include "engine/format/instance.h"
#include "kernel/logs/log.h"
#include "kernel/text/characters.h"

namespace format {
namespace {

constexpr char kUnknownText[] = "???";  // of the data, and nothing behind it is known either
constexpr size_t kLongestValue = 32767;

// Also asked by itself, so that the longer message in Finish is only put together when it is
// logged.
bool IsTraced() { return KXComponentLogLevel(kComponentLineBuilder, 3); }

void Trace(const char* text) {
  if (IsTraced()) KXComponentLog(kComponentLineBuilder, text);
}

}  // namespace

void ItemValues::Start(const ValueSource& source) {
  source_ = source;
  // Kept entries begin with 0 and this is at least 1 from here on, so a new entry is not taken for
  // a valid one.
  ++start_;
  if (values_.size() < source.layout->items.size()) values_.resize(source.layout->items.size());
}

const ItemValue& ItemValues::Get(size_t item, size_t line) {
  const FMTLayoutSpec& layout = *source_.layout;
  const FMTLayoutItem& asked = layout.items[item];
  const uint16_t width = layout.lines[line].width;
  Kept& kept = values_[item];
  // With AbbreviateAddr, a street kept for width 30 is fetched again for width 20, since another
  // of its names may fit. Other items do not depend on the width.
  const bool fits_line =
      kept.width == width || !layout.AbbreviateAddr || asked.element.object != datafiles::kStreet;
  if (kept.start == start_ && fits_line) return kept.value;

  kept.start = start_;
  kept.width = width;
  if (IsHidden(asked)) {
    // The entry may still hold the text of an earlier address.
    kept.value.Clear();
    return kept.value;
  }
  GetAddressItem(source_, asked, width, kept.value);
  Finish(asked, kept.value);
  return kept.value;
}

bool ItemValues::IsHidden(const FMTLayoutItem& item) const {
  if ((item.flags & FMTLayoutItem::kHidden) != 0) {
    Trace("Skipping hidden element");
    return true;
  }
  const bool hidden = source_.layout->purpose == FMTPurpose::kPicklist &&
                      (item.flags & FMTLayoutItem::kInPicklist) == 0;
  if (hidden) Trace("Skipping non-picklist element");
  return hidden;
}

void ItemValues::Finish(const FMTLayoutItem& item, ItemValue& value) const {
  std::string& text = value.text;
  if (text.empty()) return;
  text.resize(std::min(text.size(), kLongestValue));
  if (const size_t unknown = text.find(kUnknownText); unknown != std::string::npos) {
    text.resize(unknown);
    value.line_flags |= KXFAddr::kUnknownCut;
  }
  // Ahead of the accents, so that a layout's own replacement for an accented letter is used.
  if (source_.layout->substitutions != nullptr) ReplaceCharacters(text);
  if (source_.layout->FlattenDiacritics && kernel::HasAccents(text)) {
    const uint16_t language = source_.instance->common->language;
    std::string flat = kernel::Fold(0, language, text);
    if (IsTraced()) {
      const std::string detail = "\"" + text + "\" -> \"" + flat + "\"";
      KXComponentLog(kComponentLineBuilder, "Replaced diacritics", detail.c_str());
    }
    text = std::move(flat);
  }
  // Last, so that letters brought in by the steps before get the right case too.
  ChangeCase(item, text);
}

void ItemValues::ReplaceCharacters(std::string& text) const {
  const Substitutions& substitutions = *source_.layout->substitutions;
  for (size_t place = 0; place < text.size();) {
    // A char may be negative, so it is made unsigned before it is an index.
    const std::optional<std::string>& by = substitutions[static_cast<uint8_t>(text[place])];
    if (by) text.replace(place, 1, *by);
    // Steps over what was put in: replacing "a" by "aa" would otherwise not end. After an empty
    // replacement the next character has moved to this place.
    place += by ? by->size() : 1;
  }
}

void ItemValues::ChangeCase(const FMTLayoutItem& item, std::string& text) const {
  if ((item.flags & FMTLayoutItem::kCapitals) != 0) {
    std::ranges::transform(text, text.begin(), kernel::ToUpper);
    Trace("Capitalised");
  }
  // If both flags are set, small letters win because they come second.
  if ((item.flags & FMTLayoutItem::kSmallLetters) != 0) {
    std::ranges::transform(text, text.begin(), kernel::ToLower);
    Trace("Lower case");
  }
}

}  // namespace format
