/*
 * Looks up an extra data item among the results and writes its value. The full name of the element
 * is split at its point: the front part finds the set, the rest finds a field in each of the
 * result's lines, and what these hold is written by the picture and joined. If a lookup brought
 * nothing usable, the text stays empty and a bit in the line flags says why.
 */
#include "engine/format/values/extra_value.h"

#include <algorithm>

#include "engine/format/instance.h"
#include "kernel/date.h"
#include "kernel/error.h"
#include "kernel/text/characters.h"
#include "kernel/text/text.h"

namespace format {
namespace {

constexpr KXStatus kFirstLookupError = -11599;  // of the services that look addresses up outside
constexpr KXStatus kLastLookupError = -11500;

// The text is eight digits, year first; anything else is no date.
KXDate ReadDate(std::string_view text) {
  if (text.size() != 8 || !std::ranges::all_of(text, kernel::IsDigit)) return {};
  auto number = [&](size_t place, size_t length) {
    return static_cast<uint16_t>(kernel::ToLong(text.substr(place, length)));
  };
  const KXDate date{.day = number(6, 2), .month = number(4, 2), .year = number(0, 4)};
  // "20240315" becomes 15, 3 and 2024, while "18991231" gives the empty date.
  return date.year >= 1900 ? date : KXDate{};
}

// A picture is copied, with the value in place of the word "raw". Other words count for nothing
// unless they are in double quotes.
std::string FillPicture(std::string_view picture, std::string_view value) {
  // The picture "No. "raw, with the quotes around its first word, makes "No. 7" of the value 7.
  // The value is not scanned again, so quotes or letters in it stay.
  std::string text;
  bool quoted = false;
  for (size_t i = 0; i < picture.size(); ++i) {
    const char c = picture[i];
    if (c == '"') {
      quoted = !quoted;
    } else if (quoted) {
      text += c;
    } else if (kernel::IsLetter(c)) {
      // The run of letters is taken as a whole, so "raw" inside a longer word is not replaced.
      size_t end = i;
      while (end < picture.size() && kernel::IsLetter(picture[end])) ++end;
      if (kernel::EqualNoCase(picture.substr(i, end - i), "raw")) text += value;
      // Back to the last letter, since the loop itself steps on by one.
      i = end - 1;
    } else if (c != '\'') {
      // Digits, blanks and signs stay without quotes; only the apostrophe is dropped.
      text += c;
    }
  }
  return text;
}

std::string Written(const AddenzaFieldValue& value, std::string_view picture) {
  // An empty value must stay empty: with the fixed text of a picture around it, GetExtraValue
  // would count it as found.
  if (value.text.empty() || picture.empty()) return value.text;
  if ((value.field->flags & AddenzaFieldDef::kDate) == 0) return FillPicture(picture, value.text);
  return kernel::DateText(std::string(picture).c_str(), ReadDate(value.text));
}

uint32_t FailureFlag(KXStatus status) {
  // The codes are negative, so the first is the lowest; both ends belong to the range.
  const bool lookup = status >= kFirstLookupError && status <= kLastLookupError;
  return lookup ? KXFAddr::kAddenzaLookupFailed : KXFAddr::kAddenzaFailed;
}

}  // namespace

// The result points into the caller's span and lasts no longer than that.
const AddenzaSetResult* FindSetResult(std::span<const AddenzaSetResult> results,
                                      std::string_view code) {
  auto result = std::ranges::find_if(results, [&](const AddenzaSetResult& entry) {
    return entry.set != nullptr && kernel::EqualNoCase(entry.set->code, code);
  });
  return result != results.end() ? &*result : nullptr;
}

const AddenzaFieldValue* FindField(const AddenzaResultLine& line, std::string_view name) {
  auto value = std::ranges::find_if(line.values, [&](const AddenzaFieldValue& entry) {
    return entry.field != nullptr && kernel::EqualNoCase(entry.field->name, name);
  });
  return value != line.values.end() ? &*value : nullptr;
}

// Text and bits are added to the value without a reset, so it must come in cleared. It stays
// untouched when there is no extra data or the element is unknown.
void GetExtraValue(const ValueSource& source, const DDFElementCode& element, uint32_t flags,
                   std::string_view picture, ItemValue& value) {
  DDFElementPlace place;
  if (source.extra_data.empty() || !DDFLocateElement(*source.instance->elements, element, &place)) {
    return;
  }
  const std::string_view full_name = place.tag->fullName;
  // "GBRGRD.Easting" has its point at 6. The limit keeps point + 1 within the name if there is
  // none, as substr throws beyond the end.
  const size_t point = std::min(full_name.find('.'), full_name.size() - 1);
  const AddenzaSetResult* result = FindSetResult(source.extra_data, full_name.substr(0, point));
  if (result == nullptr) {
    value.line_flags |= KXFAddr::kAddenzaFailed;
    return;
  }
  // A status of any other level does not stop here: its lines are still read.
  if (result->status != 0 && KXStatusLevel(result->status) == 0) {
    value.line_flags |= FailureFlag(result->status);
    return;
  }

  size_t kept = 0;
  bool suppresses = false;
  bool found = false;  // something in one of the lines
  for (const AddenzaResultLine& line : result->lines) {
    const AddenzaFieldValue* field = FindField(line, full_name.substr(point + 1));
    if (field == nullptr) continue;
    const bool marked = (field->flags & AddenzaFieldDef::kMarked) != 0;
    // This comes before the count, so a field left out brings no separator.
    if (marked && (flags & FMTLayoutItem::kWithoutMarked) != 0) continue;
    if (kept++ > 0 && source.layout->MultiValueDPSeparator != 0) {
      value.text += source.layout->MultiValueDPSeparator;
    }
    // Measured behind the separator, so that a separator alone does not count as a value.
    const size_t length = value.text.size();
    if ((flags & FMTLayoutItem::kWhetherMarked) != 0) {
      value.text += marked ? 'Y' : 'N';
    } else {
      value.text += Written(*field, picture);
    }
    found = found || value.text.size() > length;
    suppresses = suppresses || (field->field->flags & AddenzaFieldDef::kSuppression) != 0;
  }
  // One pair of marks goes around the joined text of all lines, not around each value.
  if (found && suppresses) value.text = ItemValue::kMarkStart + value.text + ItemValue::kMarkStart;
  if (found) return;
  // Separators between empty values may have piled up here.
  value.text.clear();
  value.line_flags |= KXFAddr::kAddenzaEmpty;
}

}  // namespace format
