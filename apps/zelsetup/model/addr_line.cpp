/*
 * Turns the text of a line into width, title and elements, and back. ReadTokens() splits at commas
 * and looks codes up in a catalogue; a token it cannot place is carried along with the number of
 * elements before it. Value() merges elements and carried tokens in a single pass, so carried_
 * must stay sorted by place. The methods that insert, remove or replace elements therefore adjust
 * the places in step.
 */
#include "apps/zelsetup/model/addr_line.h"

#include <algorithm>
#include <charconv>
#include <utility>

#include "kernel/text/characters.h"
#include "kernel/text/text.h"

namespace {

constexpr char kFlowCode[] = "...";
// The place of what follows an empty token, which stays behind all elements.
constexpr size_t kAtLineEnd = SIZE_MAX;

// Addenza sets that older layouts know by a longer name.
constexpr std::pair<std::string_view, std::string_view> kRenamedSets[] = {{"AUSGCCD", "AUSGCD"},
                                                                          {"AUSGHSE", "AUSGHS"}};

std::string PresentItemCode(std::string_view code) {
  for (const auto& [old_name, new_name] : kRenamedSets) {
    if (!kernel::StartsWithNoCase(code, old_name)) continue;
    // The old name is replaced as a prefix and the rest is kept, so AUSGCCD1 becomes AUSGCD1.
    return std::string(new_name).append(code.substr(old_name.size()));
  }
  return std::string(code);
}

// Decimal only; 0 when there is none.
int32_t LeadingNumber(std::string_view token) {
  token = kernel::Trim(token);
  int32_t number = 0;
  // Stops at the first character that does not fit, so "40x" gives 40. On failure, a number too
  // large included, from_chars leaves the 0 alone.
  std::from_chars(token.data(), token.data() + token.size(), number);
  return number;
}

// The formatter would take what follows a comma for an element, and a token with a quotation mark
// for a literal.
std::string WritableTitle(std::string title) {
  std::replace(title.begin(), title.end(), ',', ' ');
  std::replace(title.begin(), title.end(), '"', '\'');
  return title;
}

}  // namespace

// The code is declared before the name and so initialised first; it can still copy its_name, which
// is moved from afterwards.
KXAddrElem::KXAddrElem(std::string its_name, int32_t its_number, uint32_t its_flags,
                       const char* its_code)
    : number(its_number),
      code(its_code != nullptr ? its_code : its_name),
      name(std::move(its_name)),
      flags(its_flags) {}

KXAddrElem KXAddrElem::Flow() { return {"[...]", kFlowNumber, 0, kFlowCode}; }

std::string KXAddrElem::DisplayText() const {
  if (flags & kSeparator) return flags & (kLeading | kTrailing) ? "  " : ", ";
  return flags & kCapitalise ? kernel::Upper(name) : name;
}

const KXAddrElem* KXAddrElemPList::FindByCode(std::string_view code) const {
  for (const KXAddrElem& element : *this) {
    if (kernel::EqualNoCase(element.code, code)) return &element;
  }
  return nullptr;
}

KXAddrElem* KXAddrElemPList::FindByCode(std::string_view code) {
  // Without as_const this overload would call itself.
  return const_cast<KXAddrElem*>(std::as_const(*this).FindByCode(code));
}

const KXAddrElem* KXAddrLine::GetElement(int index) const {
  return static_cast<size_t>(index) < elements_.size() ? &elements_[index] : nullptr;
}

void KXAddrLine::InsertElement(KXAddrElem element, int index) {
  const size_t place = index < 0 ? 0 : std::min(static_cast<size_t>(index) + 1, elements_.size());
  // A token stays in front of the element that it stood in front of.
  for (Carried& carried : carried_) {
    // Runs before the insertion, as it needs the old size. A token at place 1 of two elements
    // moves to 2 when an element is inserted at 1; one at the very end stays at 2 when an element
    // is appended, which then follows it. Adding 1 to kAtLineEnd would wrap to 0 and bring that
    // token to the front.
    const bool moves = carried.place >= place && place < elements_.size();
    if (moves && carried.place != kAtLineEnd) ++carried.place;
  }
  elements_.insert(elements_.begin() + static_cast<ptrdiff_t>(place), std::move(element));
}

int KXAddrLine::RemoveElement(int index) {
  if (GetElement(index) == nullptr) return -1;
  elements_.erase(elements_.begin() + index);
  for (Carried& carried : carried_) {
    if (carried.place > static_cast<size_t>(index) && carried.place != kAtLineEnd) --carried.place;
  }
  return 0;
}

void KXAddrLine::SetElements(KXAddrElemPList elements) {
  elements_ = std::move(elements);
  for (Carried& carried : carried_) {
    if (carried.place != kAtLineEnd) carried.place = std::min(carried.place, elements_.size());
  }
}

void KXAddrLine::Read(std::string_view value, const KXAddrElemPList& catalogue) {
  ReadTokens(value, catalogue, false);
}

void CAddenzaLine::Read(std::string_view value, const KXAddrElemPList& catalogue) {
  ReadTokens(value, catalogue, true);
}

// Elements are appended and the old ones are not cleared, so start with a fresh line.
void KXAddrLine::ReadTokens(std::string_view value, const KXAddrElemPList& catalogue,
                            bool addenza) {
  width = kUsualWidth;
  CfgTokenizer tokenizer(value);
  for (std::string written; tokenizer.NextToken(',', written);) {
    if (written.empty()) {
      // Two commas in a row end the reading. For "W40,L21,,X" the text ",X" is carried, and
      // Value() puts another comma before it, which restores the original.
      carried_.push_back({kAtLineEnd, "," + std::string(tokenizer.Rest())});
      return;
    }
    const std::string_view token = kernel::Trim(written);
    if (token.empty()) continue;

    const bool is_literal = token.find('"') != token.npos;
    // A quotation mark anywhere keeps the token from being taken for a width or title. Those two
    // are tested before the catalogue, so a code beginning with W or T is not read as an element.
    const char first = is_literal ? '"' : kernel::ToUpper(token[0]);
    const KXAddrElem* const known =
        addenza ? catalogue.FindByCode(PresentItemCode(token)) : catalogue.FindByCode(token);
    if (first == 'W') {
      width = LeadingNumber(token.substr(1));
    } else if (first == 'T') {
      title = token.substr(1);
    } else if (known != nullptr) {
      elements_.push_back(*known);
    } else if (token == kFlowCode && !addenza) {
      elements_.push_back(KXAddrElem::Flow());
    } else {
      carried_.push_back({elements_.size(), written});
    }
  }
}

std::string KXAddrLine::Value() const {
  std::string value = "W" + std::to_string(width);
  if (!title.empty()) value += ",T" + WritableTitle(title);
  auto carried = carried_.begin();
  auto add_carried_up_to = [&](size_t place) {
    for (; carried != carried_.end() && carried->place <= place; ++carried) {
      value += "," + carried->token;
    }
  };
  for (size_t i = 0; i < elements_.size(); ++i) {
    // In W40,TPost,L21,"c/o ",C11 the literal has place 1, so it is written just before C11, the
    // element with index 1.
    add_carried_up_to(i);
    if ((elements_[i].flags & KXAddrElem::kSeparator) == 0) value += "," + elements_[i].code;
  }
  add_carried_up_to(kAtLineEnd);
  return value;
}

std::string KXAddrLine::Write(int line_index) const {
  return "AddressLine" + std::to_string(line_index + 1) + "=" + Value();
}

bool KXAddrLine::IsEqual(const KXAddrLine& other) const {
  auto same_code = [](const KXAddrElem& a, const KXAddrElem& b) {
    // Elements are compared by code alone, without their names or flags.
    return kernel::EqualNoCase(a.code, b.code);
  };
  return width == other.width && title == other.title && after.IsEqual(other.after) &&
         before.IsEqual(other.before) && carried_ == other.carried_ &&
         std::equal(elements_.begin(), elements_.end(), other.elements_.begin(),
                    other.elements_.end(), same_code);
}

bool CfgTokenizer::NextToken(char separator, std::string& token, bool restart) {
  if (restart) position_ = 0;
  const std::string_view rest = Rest();
  token = rest.substr(0, rest.find(separator));
  // Capped so that Rest() stays within the text. "A,,B" yields A, an empty token and B, while "A,"
  // yields just A.
  position_ = std::min(position_ + token.size() + 1, text_.size());
  return !rest.empty();
}
