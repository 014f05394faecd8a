// Finds PO boxes by the data set's formats: a description such as "P?O?Box", in which "?" is a
// blank or nothing, and then a number. "Sales, P.O. Box 77 Anytown" becomes the tokens "Sales",
// "77" with the box's element, and "Anytown".
//
// Numbers are written in a small pattern language, matched greedily and without going back:
//   d  a digit      ?   blanks            (...)  all of these in turn       +x   one x or more
//   a  a letter     \x  the character x   [...]  the first that matches     ++x  any number of x
#include "engine/indexes/house_numbers/house_numbers.h"
#include "engine/settings/records/habits.h"
#include "engine/tokeniser/tokeniser.h"
#include "kernel/error.h"
#include "kernel/text/scanning.h"
#include "kernel/text/text.h"

namespace tokeniser {
namespace {

using kernel::CharAt;

constexpr size_t kNoFit = std::string_view::npos;
constexpr uint16_t kBoxTypes = 16;

// Of the element that the pattern begins with.
size_t BoxElementLength(std::string_view pattern) {
  if (pattern.empty()) return 0;
  size_t length = 1;
  if (pattern[0] == '\\') {
    length = 2;
  } else if (pattern[0] == '+') {
    length += BoxElementLength(pattern.substr(1));
  } else if (pattern[0] == '(' || pattern[0] == '[') {
    const char close = pattern[0] == '(' ? ')' : ']';
    while (length < pattern.size() && pattern[length] != close) {
      length += BoxElementLength(pattern.substr(length));
    }
    ++length;
  }
  return std::min(length, pattern.size());
}

size_t MatchBoxElement(std::string_view element, std::string_view text, size_t at);

// Both of these return the end of the match, or kNoFit.
size_t MatchBoxElements(std::string_view pattern, bool all, std::string_view text, size_t at) {
  while (!pattern.empty()) {
    const size_t length = BoxElementLength(pattern);
    const size_t end = MatchBoxElement(pattern.substr(0, length), text, at);
    const bool decides = all ? end == kNoFit : end != kNoFit;
    if (decides) return end;
    if (all) at = end;
    pattern.remove_prefix(length);
  }
  return all ? at : kNoFit;
}

size_t MatchBoxElement(std::string_view element, std::string_view text, size_t at) {
  const char c = CharAt(text, at);
  switch (CharAt(element, 0)) {
    case 'd':
      return kernel::IsDigit(c) ? at + 1 : kNoFit;
    case 'a':
      return kernel::IsAnyLetter(c) ? at + 1 : kNoFit;
    case '?':
      return kernel::IsSpace(c) ? kernel::SkipBlanks(text, at) : kNoFit;
    case '\\':
      return c != '\0' && c == CharAt(element, 1) ? at + 1 : kNoFit;
    case '(':
    case '[':
      return MatchBoxElements(element.substr(1, element.size() - 2), element[0] == '(', text, at);
    case '+': {
      const bool optional = CharAt(element, 1) == '+';
      const std::string_view repeated = element.substr(optional ? 2 : 1);
      size_t end = optional ? at : MatchBoxElement(repeated, text, at);
      while (end != kNoFit) {
        const size_t next = MatchBoxElement(repeated, text, end);
        if (next == kNoFit || next == end) break;
        end = next;
      }
      return end;
    }
    default:
      return kNoFit;
  }
}

// A place in a description and in the text that is compared with it.
struct DescriptionCursor {
  std::string_view description, text;
  size_t wanted = 0, at = 0;

  bool Done() const {
    return wanted >= description.size() ||
           (RanOut() && description.find_first_not_of('?', wanted) == kNoFit);
  }
  bool RanOut() const { return at >= text.size(); }

  // Goes on as far as the two agree, and returns the number of letters and digits that did.
  size_t Agree() {
    size_t agreed = 0;
    while (wanted < description.size() && !RanOut()) {
      const char c = text[at], expected = description[wanted];
      if (kernel::IsSpace(c)) {
        if (expected != ' ' && expected != '?') break;
        at = kernel::SkipBlanks(text, at);
        ++wanted;
      } else if (kernel::FoldUpper(c) == kernel::FoldUpper(expected)) {
        ++at;
        ++wanted;
        ++agreed;
      } else if (!kernel::IsAlnum(c)) {
        ++at;
      } else if (expected == '?') {
        ++wanted;
      } else {
        break;
      }
    }
    return agreed;
  }

  // Passes a character too many, one too few or a wrong one, by what agrees best behind it.
  void PassMistake() {
    const size_t surplus = DescriptionCursor{description, text, wanted, at + 1}.Agree();
    const size_t missing = DescriptionCursor{description, text, wanted + 1, at}.Agree();
    if (surplus >= missing) ++at;
    if (missing >= surplus) ++wanted;
  }
};

struct BoxMatch {
  size_t end = 0;
  std::string number;
  bool number_missing = false;
};

// Behind the "No." of "PO Box No. 77" and the "n°" of "BP n° 77", or the same place.
size_t BehindNumberWord(std::string_view text, size_t at) {
  const size_t digits = kernel::SkipWhile(text, at, [](char c) { return !kernel::IsDigit(c); });
  const std::string_view word = kernel::Trim(text.substr(at, digits - at));
  const bool is_one = digits < text.size() && !word.empty() &&
                      settings::IsKnownAnywhere(settings::WordKind::kNumber, word);
  return is_one ? digits : at;
}

// *ran_out says that the text ended within the description.
std::optional<BoxMatch> MatchBox(const settings::POBoxFormat& format, std::string_view text,
                                 size_t start, bool* ran_out) {
  DescriptionCursor cursor = {format.description, text, 0, start};
  size_t agreed = cursor.Agree();
  uint16_t mistakes_left = format.maxMistakes;
  for (; !cursor.Done() && !cursor.RanOut() && mistakes_left > 0; --mistakes_left) {
    cursor.PassMistake();
    agreed += cursor.Agree();
  }
  *ran_out = !cursor.Done() && cursor.RanOut() && agreed > 0;
  if (!cursor.Done() || agreed == 0) return std::nullopt;

  size_t at = BehindNumberWord(text, std::min(cursor.at, text.size()));
  for (; mistakes_left > 0 && kernel::IsAnyLetter(CharAt(text, at)); --mistakes_left) ++at;
  if (kernel::IsAnyLetter(CharAt(text, at))) return std::nullopt;
  at = kernel::SkipWhile(text, at, [](char c) { return !kernel::IsAlnum(c); });

  const size_t end = MatchBoxElements(format.numberPattern, true, text, at);
  if (end == kNoFit) {
    // "Box Lane" is a street.
    const bool is_word = format.description.find_first_of("? ") == kNoFit;
    if (is_word && kernel::IsAnyLetter(CharAt(text, at))) return std::nullopt;
    return BoxMatch{at, "", !format.optionalNumber};
  }
  // "Postfach 12 34", but behind "PO Box 77 12 High Street" a house begins.
  const size_t end_of_all = house_numbers::EndOfBoxNumber(text, at);
  if (end_of_all > end && end_of_all == text.size()) {
    std::string number(text.substr(at));
    std::erase_if(number, [](char c) { return !kernel::IsDigit(c); });
    return BoxMatch{end_of_all, number};
  }
  return BoxMatch{end, std::string(text.substr(at, end - at))};
}

// Leaves the block as it is when it has no room for the parts.
bool CutOutBox(TOKTokenBlock& block, const settings::POBoxFormat& format, size_t index,
               size_t start, const BoxMatch& match) {
  const size_t length = block.tokens[index].text.size();
  const bool runs_on = match.end > length;
  size_t box = runs_on ? index + 1 : index;
  const size_t end = runs_on ? match.end - length - 1 : match.end;
  const bool has_rest = kernel::HasAlnum(std::string_view(block.tokens[box].text).substr(end));
  if (block.tokens.size() + (start > 0 ? 1 : 0) + (has_rest ? 1 : 0) > kMostTokens) return false;

  TOKSplitToken(block, {box, end});
  if (start > 0 && TOKSplitToken(block, {index, start})) ++box;
  if (runs_on) block.tokens[box - 1].consumed = true;

  TOKToken& token = block.tokens[box];
  const uint16_t type = format.elements.empty() ? 0 : format.elements[0].tag % kBoxTypes;
  ChangeItems(token.Items(token.Kind()), ReplaceBy(format.elements));
  token.flags |= TokenFlags::kBox | TokenFlags::OfBoxType(type);
  if (match.number_missing) {
    token.flags |= TokenFlags::kBoxWithoutNumber;
  } else {
    token.text = match.number;
  }
  token.standard = format.standard.substr(0, kLongestText);
  token.po_box = true;
  block.box_types |= static_cast<uint16_t>(1u << type);
  return true;
}

bool MayHoldBox(const TOKTokenBlock& block, size_t index) {
  if (index >= block.tokens.size()) return false;
  // Few layouts name boxes, which people write in the field for house and street.
  constexpr uint32_t kWhereBoxesStand =
      ObjectBits(datafiles::kPoBox, datafiles::kStreet, datafiles::kPremise);
  const TOKToken& token = block.tokens[index];
  return !token.consumed && !token.po_box && (token.Objects() & kWhereBoxesStand) != 0;
}

void FindBox(TOKTokenBlock& block, const settings::POBoxFormat& format) {
  for (size_t index = 0; index < block.tokens.size(); ++index) {
    if (!MayHoldBox(block, index)) continue;
    const std::string& text = block.tokens[index].text;
    for (size_t start = 0; start < text.size() && (start == 0 || format.allWords);
         start = kernel::SkipBlanks(text, kernel::WordEnd(text, start))) {
      bool ran_out = false;
      auto match = MatchBox(format, text, start, &ran_out);
      if (ran_out && MayHoldBox(block, index + 1)) {
        match = MatchBox(format, text + " " + block.tokens[index + 1].text, start, &ran_out);
      }
      if (match && CutOutBox(block, format, index, start, *match)) return;
    }
  }
}

}  // namespace
}  // namespace tokeniser

KXStatus TOKDispatch(TOKFindPOBoxes& request) {
  return kernel::AtDoor([&] {
    for (const settings::POBoxFormat& format : request.instance->record->poBoxFormats) {
      tokeniser::FindBox(request.instance->block, format);
    }
    return 0;
  });
}
