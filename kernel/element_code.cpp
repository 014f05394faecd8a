#include "kernel/element_code.h"

#include <algorithm>
#include <tuple>

#include "kernel/text/characters.h"
#include "kernel/text/text.h"

namespace {

uint16_t ReadPosition(char c) {
  if (c >= '1' && c <= '9') return static_cast<uint16_t>(c - '1');
  if (c >= 'A' && c <= 'F') return static_cast<uint16_t>(c - 'A' + 9);
  return kAnyElement;
}

unsigned WrittenPosition(uint16_t position) { return position == kAnyElement ? 0 : position + 1U; }

int Compare(uint16_t a, uint16_t b) { return (a > b) - (a < b); }

}  // namespace

std::string_view DDFParseElement(std::string_view text, DDFElementCode& code, uint32_t* flags) {
  code = {};
  if (flags != nullptr) *flags = 0;
  int object = text.empty() ? -1 : DDFObjectFromLetter(text[0]);
  if (object < 0) return text;

  code.object = static_cast<uint16_t>(object);
  text.remove_prefix(1);
  for (uint16_t* position : {&code.level, &code.tag, &code.item}) {
    if (text.empty() || !(kernel::IsLetter(text[0]) || kernel::IsDigit(text[0]))) break;
    *position = ReadPosition(text[0]);
    text.remove_prefix(1);
  }
  if (text.starts_with('#')) {
    if (flags != nullptr) *flags = kSubmittedElement;
    text.remove_prefix(1);
  }
  text.remove_prefix(std::min(text.find_first_not_of(" ,"), text.size()));
  return text;
}

std::string DDFElementToText(const DDFElementCode& code) {
  if (code.object >= kObjectLetters.size()) return {};
  std::string text(1, kObjectLetters[code.object]);
  if (code.level == kAnyElement) return text;
  text += kernel::Format("%X%X", WrittenPosition(code.level), WrittenPosition(code.tag));
  if (code.item != kAnyElement) text += kernel::Format("%X", WrittenPosition(code.item));
  return text;
}

int DDFCompareElements(const DDFElementCode& a, const DDFElementCode& b) {
  if (int order = Compare(a.object, b.object); order != 0) return order;
  if (int order = Compare(a.level, b.level); order != 0) return order;
  if (a.tag == kAnyElement || b.tag == kAnyElement) return 0;
  return Compare(a.tag, b.tag);
}

bool DDFSearchElementList(std::span<const DDFElementCode> list, const DDFElementCode& code,
                          size_t* index) {
  auto place = std::partition_point(list.begin(), list.end(), [&](const DDFElementCode& entry) {
    return DDFCompareElements(entry, code) < 0;
  });
  if (index != nullptr) *index = static_cast<size_t>(place - list.begin());
  return place != list.end() && DDFCompareElements(*place, code) == 0;
}

bool DDFElementInList(std::span<const DDFElementCode> list, const DDFElementCode& code) {
  return std::any_of(list.begin(), list.end(), [&](const DDFElementCode& entry) {
    return kernel::ElementsAgree(entry, code);
  });
}

namespace kernel {

// By all four parts: entries that DDFCompareElements takes as equal, such as "S11" and "S10", stay
// side by side, the one for any tag last, where a search still finds the list in order.
void InsertElement(std::vector<DDFElementCode>& list, const DDFElementCode& code) {
  auto key = [](const DDFElementCode& entry) {
    return std::tie(entry.object, entry.level, entry.tag, entry.item);
  };
  // Most lists are made in this order.
  if (list.empty() || key(list.back()) < key(code)) {
    list.push_back(code);
    return;
  }
  auto place = std::lower_bound(
      list.begin(), list.end(), code,
      [&](const DDFElementCode& a, const DDFElementCode& b) { return key(a) < key(b); });
  if (place == list.end() || *place != code) list.insert(place, code);
}

}  // namespace kernel
