#include "tools/lldbuild/input/address_line.h"

#include <algorithm>
#include <charconv>

#include "engine/datafiles/tree/file_format.h"
#include "kernel/text/scanning.h"
#include "kernel/text/text.h"
#include "tools/lldbuild/input/element_text.h"
#include "tools/lldbuild/input/input_file.h"

namespace lldbuild {

using namespace datafiles;

namespace {

constexpr uint16_t kDataMarks = 0x1 | 0x2 | kLevelAlternative | kLevelKnownPremise;

// The length of "+SET.FIELD=" or "!flag=" at the start of the text; 0 for anything else.
size_t TailKeyLength(std::string_view text) {
  if (text.empty() || (text[0] != '+' && text[0] != '!')) return 0;
  size_t end = 1;
  while (end < text.size() &&
         (kernel::IsLetter(text[end]) || kernel::IsDigit(text[end]) || text[end] == '.')) {
    ++end;
  }
  const bool is_key = end > 1 && kernel::CharAt(text, end) == '=';
  return is_key && kernel::CharAt(text, end + 1) != '=' ? end + 1 : 0;
}

// Where the next such key begins behind a blank; the text's length when there is none.
size_t FindTailKey(std::string_view text) {
  for (size_t blank = text.find(' '); blank < text.size(); blank = text.find(' ', blank + 1)) {
    if (TailKeyLength(text.substr(blank + 1)) != 0) return blank + 1;
  }
  return text.size();
}

// Up to the next ";" that stands for itself no more.
std::string_view TakeElement(std::string_view& text) {
  size_t end = text.find(';');
  while (end < text.size() && text.substr(end + 1).starts_with(';')) end = text.find(';', end + 2);
  std::string_view element = text.substr(0, end);
  text.remove_prefix(std::min(element.size() + 1, text.size()));
  return kernel::Trim(element);
}

std::string ReadValue(std::string_view written) {
  std::string_view rest = written;
  if (TakeElement(rest).size() != written.size()) {
    throw InputError("expected nothing behind the values; a semicolon is written ;;");
  }
  std::string value(written);
  for (size_t i = value.find(";;"); i != std::string::npos; i = value.find(";;", i + 1)) {
    value.erase(i, 1);
  }
  return value;
}

uint16_t ReadMarks(std::string_view written) {
  unsigned marks = 0;
  for (std::string_view mark : kernel::Split(written, ',')) {
    unsigned bits = 0;
    auto result = std::from_chars(mark.data(), mark.data() + mark.size(), bits, 16);
    if (result.ptr != mark.data() + mark.size() || bits == 0 || (bits & ~kDataMarks) != 0) {
      throw InputError("expected marks of 1, 2, 200 and 2000, not " + std::string(mark));
    }
    marks |= bits;
  }
  return static_cast<uint16_t>(marks);
}

// The deepest level of the address.
LL2Data& LastPlace(AddressLine& line) {
  return *std::find_if(line.places.rbegin(), line.places.rend(),
                       [](const LL2Data& place) { return !place.objects.empty(); });
}

char ReadDeliveryId(std::string_view kind) {
  if (kind != "G" && kind != "L") throw InputError("expected !id=G or !id=L");
  return kind[0];
}

}  // namespace

void AddressParser::Parse(std::string_view text, AddressLine& line) {
  line.ancillary.clear();
  line.delivery_id = 0;
  line.marks = 0;
  line.values.clear();
  elements_.clear();
  runs_.clear();
  defined_.clear();
  code_ = {};

  text = CutTail(text, line);
  bool repeats = text.starts_with(';');
  if (repeats && !has_line_before_) throw InputError("no line before to take over");
  if (repeats) text.remove_prefix(1);
  has_line_before_ = true;
  if (kernel::Trim(text).empty()) throw InputError("expected an element, such as P11:12");
  while (!text.empty()) ReadElement(TakeElement(text));

  size_t first = ElementOrder::kMaxPlaces;
  for (const Element& element : elements_) first = std::min<size_t>(first, element.place);
  for (const Element& run : runs_) first = std::min<size_t>(first, run.place);
  if (first == ElementOrder::kMaxPlaces) throw InputError("expected more than a code");
  line.first_own = repeats ? first : 0;
  for (size_t place = line.first_own; place < order_.Size(); ++place) line.places[place].Clear();

  uint32_t members = runs_.empty() ? 1 : AddRange(line);
  AddElements(line);
  SetAncillary(members, line);
}

std::string_view AddressParser::CutTail(std::string_view text, AddressLine& line) const {
  text = kernel::Trim(text);
  size_t tail = FindTailKey(text);
  std::string_view elements = kernel::Trim(text.substr(0, tail));
  for (text.remove_prefix(tail); !text.empty();) {
    size_t length = TailKeyLength(text);
    std::string_view key = text.substr(1, length - 2);
    bool flag = text[0] == '!';
    text.remove_prefix(length);
    size_t end = FindTailKey(text);
    std::string_view value = kernel::Trim(text.substr(0, end));
    text.remove_prefix(end);
    if (flag && key == "mark") {
      line.marks = ReadMarks(value);
    } else if (flag && key == "id") {
      line.delivery_id = ReadDeliveryId(value);
    } else if (flag) {
      throw InputError("expected !id= or !mark=, not !" + std::string(key) + "=");
    } else {
      size_t dot = std::min(key.find('.'), key.size());
      std::string_view field = key.substr(std::min(dot + 1, key.size()));
      line.values.push_back({key.substr(0, dot), field, ReadValue(value)});
    }
  }
  return elements;
}

void AddressParser::ReadElement(std::string_view written) {
  size_t colon = written.find(':');
  Element element = {};
  // Codes with this letter are refused elsewhere, where another object has it too.
  const bool is_defined = written.starts_with('D');
  const std::string code_text =
      (is_defined ? "A" : "") + std::string(written.substr(is_defined ? 1 : 0, colon - is_defined));
  bool whole = colon != std::string_view::npos && DDFParseElement(code_text, element.code).empty();
  if (!whole || element.code.tag == kAnyElement || element.code.item != kAnyElement) {
    throw InputError("expected an element, such as P11:12, not " + std::string(written));
  }
  element.text = kernel::Trim(written.substr(colon + 1));
  std::string_view code = written.substr(0, colon);
  if (element.text.empty()) throw InputError(std::string(code) + " has no text");
  if (is_defined) {
    element.code.object = kDefinedValues;
    return defined_.push_back(element);
  }
  if (element.code.object == kCodeText) {
    if (!code_.empty()) throw InputError("the address has two codes");
    code_ = element.text;
    return;
  }
  element.place = order_.PlaceOf(element.code.object, element.code.level);
  if (element.place == ElementOrder::kNone) {
    throw InputError(std::string(code.substr(0, 2)) + " is not in the order of the levels");
  }
  (IsRun(element.text) ? runs_ : elements_).push_back(element);
}

void AddressParser::AddElements(AddressLine& line) {
  for (const Element& element : elements_) {
    ElementSlot slot = UFFindOrAddElementSlot(line.places[element.place], element.code);
    if (slot.new_tag == nullptr) {
      throw InputError(DDFElementToText(element.code) + " stands there twice");
    }
    ReadElementText(element.text, &slot.new_tag->sTagData);
  }
  for (size_t place = line.first_own; place < order_.Size(); ++place) {
    SortElements(line.places[place]);
  }
  LL2Data& last = LastPlace(line);
  if (!defined_.empty() && last.FindObject(kRange) != nullptr) {
    throw InputError("expected nothing of D in a run: give each member a line");
  }
  for (const Element& element : defined_) LL2AddAddressElement(last, 0, element.code, element.text);
}

// One level for all runs of the line, at the place of its first one. Postcodes come last: they
// follow the premises that they belong to. Returns the number of members.
uint32_t AddressParser::AddRange(AddressLine& line) {
  std::stable_sort(runs_.begin(), runs_.end(), [](const Element& a, const Element& b) {
    bool a_last = a.code.object == kPostcode, b_last = b.code.object == kPostcode;
    return a_last != b_last ? b_last : a.place < b.place;
  });
  if (runs_.size() > kMaxRangeItems) throw InputError("too many runs in one address");
  LL2Object& object = line.places[runs_.front().place].objects.Add();
  object.type = kRange;
  LL2Level& level = object.levels.Add();
  level.number = runs_.front().code.level;
  for (const Element& run : runs_) ReadRun(run.code, run.text, level.range);
  return level.range.dwCount;
}

void AddressParser::SetAncillary(uint32_t members, AddressLine& line) const {
  if (!code_.empty()) line.ancillary = ReadAddressCodes(code_, scheme_, members);
  if (!code_.empty() && members > 1) {
    // Readers take a member's code only from the level of the run itself.
    if (line.delivery_id != 0 || LastPlace(line).FindObject(kRange) == nullptr) {
      throw InputError("expected nothing below a run with codes: give each member a line");
    }
  }
  if (line.delivery_id == 0 || scheme_ != CodeScheme::kIdentifier) return;
  if (line.ancillary.empty()) throw InputError("a delivery id needs a code, such as A11:12345678");
  line.ancillary[0] = static_cast<uint8_t>(line.delivery_id);
}

}  // namespace lldbuild
