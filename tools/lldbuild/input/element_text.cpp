#include "tools/lldbuild/input/element_text.h"

#include <algorithm>
#include <charconv>

#include "engine/datafiles/tree/file_format.h"
#include "kernel/text/characters.h"
#include "kernel/text/text.h"
#include "tools/lldbuild/input/input_file.h"

namespace lldbuild {

using namespace datafiles;

namespace {

[[noreturn]] void RefuseRun(std::string_view written, std::string_view expected) {
  throw InputError("expected " + std::string(expected) + " in " + std::string(written));
}

template <typename T>
bool ReadNumber(std::string_view text, T* number) {
  auto result = std::from_chars(text.data(), text.data() + text.size(), *number);
  return result.ec == std::errc() && result.ptr == text.data() + text.size();
}

// "1//2", as texts of elements have it too.
void ReadFraction(std::string_view written, uint16_t* numerator, uint16_t* denominator) {
  size_t stroke = written.find("//");
  if (stroke == std::string_view::npos || !ReadNumber(written.substr(0, stroke), numerator) ||
      !ReadNumber(written.substr(stroke + 2), denominator) || *denominator == 0) {
    RefuseRun(written, "a fraction such as 1//2");
  }
}

bool IsCapital(char letter) { return kernel::ToUpper(letter) == letter; }

// The first member, and the distance to the last one; none for a run without an end.
uint32_t ReadEnds(std::string_view first, std::string_view last, LL2RangeItem& item) {
  uint32_t end = 0;
  item.bIsNumeric = !first.empty() && kernel::IsDigit(first[0]);
  if (item.bIsNumeric) {
    if (first.size() > kMaxNumberWidth || !ReadNumber(first, &item.dwNum) ||
        (!last.empty() && !ReadNumber(last, &end))) {
      RefuseRun(first, "numbers");
    }
    item.bySize = first[0] == '0' && first.size() > 1 ? static_cast<uint32_t>(first.size()) : 0;
  } else {
    if (first.size() != 1 || last.size() != 1 || !kernel::IsLetter(first[0]) ||
        !kernel::IsLetter(last[0]) || IsCapital(first[0]) != IsCapital(last[0])) {
      RefuseRun(std::string(first) + ".." + std::string(last), "two numbers or two like letters");
    }
    item.dwNum = static_cast<uint8_t>(first[0]);
    end = static_cast<uint8_t>(last[0]);
  }
  if (last.empty()) return kNoMember;
  if (end < item.dwNum) RefuseRun(last, "a last member behind the first");
  return end - item.dwNum;
}

// What stands in the braces. Returns the number of members, 0 for a run without an end.
uint32_t ReadMembers(std::string_view written, LL2Range& range, LL2RangeItem& item) {
  Options options(written);
  std::string_view ends = options.Name();
  size_t dots = ends.find("..");
  if (dots == std::string_view::npos) RefuseRun(written, "a run such as 2..20/2");
  size_t stroke = std::min(ends.find('/'), ends.size());
  if (stroke < ends.size() &&
      (!ReadNumber(ends.substr(stroke + 1), &item.dwStep) || item.dwStep < 1)) {
    RefuseRun(written, "a step of 1 or more");
  }
  uint32_t distance =
      ReadEnds(ends.substr(0, dots), ends.substr(dots + 2, stroke - dots - 2), item);

  auto first = options.Take("first"), last = options.Take("last"), suffix = options.Take("suffix");
  options.RequireAllTaken();
  uint32_t type = suffix ? LL2Range::kHasSuffixes : first || last ? LL2Range::kHasFractions : 0;
  if ((suffix && (first || last)) || (type != 0 && range.dwType != 0 && range.dwType != type)) {
    RefuseRun(written, "either fractions or a suffix");
  }
  if (type != 0) range.dwType = type;
  if (first) ReadFraction(*first, &item.wStartNumerator, &item.wStartDenominator);
  if (last) ReadFraction(*last, &item.wEndNumerator, &item.wEndDenominator);
  if (suffix) item.psStartSuffix = item.psEndSuffix = *suffix;

  if (distance == kNoMember) return 0;
  auto step = static_cast<uint32_t>(item.dwStep);
  if (distance % step != 0) RefuseRun(written, "a last member that the steps reach");
  if (distance / step >= kMaxRangeMembers) RefuseRun(written, "at most 65,535 members");
  return distance / step + 1;
}

const char* ExpectedCode(CodeScheme scheme) {
  switch (scheme) {
    case CodeScheme::kIdentifier:
      return "expected an address code such as P12345678";
    case CodeScheme::kSuffix:
      return "expected an address code such as 1A";
    case CodeScheme::kNumeric:
      return "expected a number in the address code";
    default:
      return "expected scheme= on the line of @set, for addresses with codes";
  }
}

std::vector<uint8_t> ReadCodes(std::string_view codes, CodeScheme scheme, uint32_t size = 0) {
  LL2Level level;
  if (AncillaryFromCode(level, codes, scheme, size) != 0) {
    throw InputError(ExpectedCode(scheme));
  }
  return std::move(level.ancillary);
}

// "1A^27": a suffix and a number, which the engine never has to make from a text.
std::vector<uint8_t> ReadSuffixesAndNumbers(std::string_view codes, size_t members) {
  std::string suffixes, numbers;
  for (std::string_view code : kernel::Split(codes, kNextMember)) {
    size_t caret = std::min(code.find('^'), code.size());
    suffixes.append(code.substr(0, caret)) += kNextMember;
    numbers.append(code.substr(std::min(caret + 1, code.size()))) += kNextMember;
  }
  suffixes.pop_back();
  numbers.pop_back();
  std::vector<uint8_t> first = ReadCodes(suffixes, CodeScheme::kSuffix);
  std::vector<uint8_t> second = ReadCodes(numbers, CodeScheme::kNumeric);
  std::vector<uint8_t> bytes;
  size_t size = second.size() / members;
  for (size_t member = 0; member < members; ++member) {
    bytes.push_back(first[member]);
    auto number = second.begin() + static_cast<std::ptrdiff_t>(member * size);
    bytes.insert(bytes.end(), number, number + static_cast<std::ptrdiff_t>(size));
  }
  return bytes;
}

// The first opening brace that is not doubled.
size_t FindRun(std::string_view written) {
  size_t open = written.find('{');
  while (open < written.size() && written.substr(open + 1).starts_with('{'))
    open = written.find('{', open + 2);
  return open;
}

}  // namespace

bool IsRun(std::string_view written) { return FindRun(written) != std::string_view::npos; }

void ReadElementText(std::string_view written, std::string* text) {
  static constexpr std::string_view kWritten = "\\/^;{}=";
  static constexpr char kSeparators[] = {kNextGroup, kNextName, kNextItem, ';', '{', '}', '='};
  text->clear();
  for (size_t i = 0; i < written.size(); ++i) {
    size_t separator = kWritten.find(written[i]);
    if (separator == std::string_view::npos) {
      *text += written[i];
    } else if (written.substr(i + 1).starts_with(written[i])) {
      *text += written[i++];
    } else {
      *text += kSeparators[separator];
      const bool is_empty_part = written.substr(i).starts_with("^ ^");
      if (is_empty_part) ++i;
    }
  }
  if (text->size() > kMaxTextLength) throw InputError("a text of more than 1023 characters");
}

void SortElements(LL2Data& elements) {
  for (LL2Object& object : elements.objects) {
    object.levels.Sort([](const LL2Level& a, const LL2Level& b) { return a.number < b.number; });
    for (LL2Level& level : object.levels) {
      level.tags.Sort([](const LL2Tag& a, const LL2Tag& b) { return a.number < b.number; });
    }
  }
}

void ReadRun(const DDFElementCode& code, std::string_view written, LL2Range& range) {
  const size_t open = FindRun(written), close = written.find('}', open);
  if (close == std::string_view::npos) RefuseRun(written, "a closing }");
  LL2RangeItem& item = range.items.Add();
  item.wObjType = code.object;
  item.wLevelNum = code.level;
  item.wTagNumber = code.tag;
  uint32_t members = ReadMembers(written.substr(open + 1, close - open - 1), range, item);
  if (range.items.size() == 1) range.dwCount = members;
  if (members != range.dwCount) RefuseRun(written, "as many members as in the other run");

  std::string before, behind;
  ReadElementText(written.substr(0, open), &before);
  ReadElementText(written.substr(close + 1), &behind);
  if (before.empty() && behind.empty()) return;
  LL2Tag& around = item.ptTag.Add();
  around.sTagData = before;
  if (!behind.empty()) around.sTagData.append(1, kMemberNumber).append(behind);
}

std::vector<uint8_t> ReadAddressCodes(std::string_view written, CodeScheme scheme,
                                      uint32_t members) {
  std::string codes(written);
  std::replace(codes.begin(), codes.end(), ',', kNextMember);
  size_t count = kernel::Split(codes, kNextMember).size();
  if (members == 0) throw InputError("a run without an end can have no codes");
  if (count != members) {
    throw InputError("expected " + std::to_string(members) + " codes, not " +
                     std::to_string(count));
  }
  return scheme == CodeScheme::kSuffixAndNumber ? ReadSuffixesAndNumbers(codes, members)
                                                : ReadCodes(codes, scheme, kNumericCodeSize);
}

}  // namespace lldbuild
