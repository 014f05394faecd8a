/*
 * Holds the exceptions that single data sets need for their address elements. One group of
 * functions works on the value of one element and answers with nothing, or leaves the text alone,
 * where the data set or element is not meant. The other group changes a whole address in place and
 * does not ask for the data set, so the caller must choose the addresses. The functions share no
 * state.
 */
#include "engine/format/country_rules.h"

#include <algorithm>

#include "kernel/text/characters.h"
#include "kernel/text/text.h"

namespace format {
namespace {

using datafiles::kNextItem;
using datafiles::kPremise;

// Gives text.size() when nothing fits, so the result can be used as a length without a check.
size_t FindFirst(std::string_view text, bool (*test)(char)) {
  return static_cast<size_t>(std::ranges::find_if(text, test) - text.begin());
}

bool IsControl(char c) { return c > 0 && c < ' '; }

struct PlainPremise {
  std::string_view data_set;
  uint16_t level, tag;
};
// Level and tag must both match. Level 0 entries are split as a run at the hyphen, deeper ones as
// a number with a letter.
constexpr PlainPremise kPlainPremises[] = {
    {"AUE", 0, 0}, {"AUE", 0, 3}, {"AUE", 3, 1}, {"AUE", 3, 3},
    {"AUG", 0, 0}, {"AUG", 2, 1}, {"AUS", 0, 0}, {"AUS", 3, 1},
};

}  // namespace

bool IsLocalPremises(std::string_view data_set) { return kernel::StartsWithNoCase(data_set, "LP"); }

std::optional<std::string> LocalPremise(std::string_view data_set, const UFElementData& data,
                                        const DDFElementCode& element) {
  const bool built =
      (element.level == 0 && element.tag == 2) || (element.level == 1 && element.tag == 3);
  if (element.object != kPremise || !built || !IsLocalPremises(data_set)) return std::nullopt;
  const LL2Level* level = data.FindLevel(kPremise, element.level);
  if (level == nullptr) return std::nullopt;

  std::string text;
  const LL2Tag* numbers = level->FindTag(0);
  std::string_view rest = numbers != nullptr ? numbers->sTagData : std::string_view();
  // Number, letter, number, letter in fixed columns: 12, A, 14 and B become "  12A  14B". A
  // missing part is filled with blanks, so the name starts at column ten even without any numbers.
  for (size_t width : {4U, 1U, 4U, 1U}) {
    const size_t end = FindFirst(rest, IsControl);
    const std::string_view number = rest.substr(0, std::min(end, width));
    text.append(width - number.size(), ' ').append(number);
    // Skips the whole part and its separator, also when only the first width characters were used;
    // otherwise the excess would slip into the next column. The last part has no separator, hence
    // the limit.
    rest.remove_prefix(std::min(end + 1, rest.size()));
  }
  if (const LL2Tag* name = level->FindTag(1)) {
    text.append(name->sTagData, 0, FindFirst(name->sTagData, IsControl));
  }
  return text;
}

// The result is a view into text and must not outlive it.
std::optional<std::string_view> PlainPremisePart(std::string_view data_set,
                                                 const DDFElementCode& element,
                                                 std::string_view text) {
  const bool plain = element.object == kPremise &&
                     std::ranges::any_of(kPlainPremises, [&](const PlainPremise& entry) {
                       return entry.level == element.level && entry.tag == element.tag &&
                              kernel::EqualNoCase(entry.data_set, data_set);
                     });
  if (!plain) return std::nullopt;
  // "3-15", and below the building "12B".
  const bool range = element.level == 0;
  const size_t end =
      range ? std::min(text.find('-'), text.size()) : FindFirst(text, kernel::IsAnyLetter);
  if (element.item == 0) return text.substr(0, end);
  // Item 0 is the first part, any other item the rest. "3-15" gives "3" and "15", "12B" gives "12"
  // and "B". The hyphen is dropped but the letter kept, and "3" alone has an empty second part.
  return text.substr(std::min(range ? end + 1 : end, text.size()));
}

void OrderStreetParts(std::string_view data_set, const DDFElementCode& element, std::string& text) {
  if (element != DDFElementCode{datafiles::kStreet, 0, 0} ||
      !kernel::StartsWithNoCase(data_set, "CAN")) {
    return;
  }
  const size_t first = std::min(text.find(kNextItem), text.size());
  // Nothing to swap without a first part or a second one, or when the second does not start with a
  // digit.
  if (first == 0 || first + 1 >= text.size() || !kernel::IsDigit(text[first + 1])) return;
  const size_t second = std::min(text.find(kNextItem, first + 1), text.size());
  const std::string name = text.substr(0, first);
  // Swaps the first two parts only: AVE, 10 becomes 10, AVE, and a third part stays behind them.
  // The name was copied before because this overwrites it.
  text.replace(0, second, text.substr(first + 1, second - first - 1) + kNextItem + name);
}

std::string_view MailboxNumber(std::string_view text) {
  for (std::string_view mark : {"PMB", "P.M.B", "#"}) {
    if (!kernel::StartsWithNoCase(text, mark)) continue;
    text.remove_prefix(mark.size());
    // Skips the rest of the mark too: "P.M.B. 12" leaves ". 12" and then "12". A mark with nothing
    // behind it gives an empty text, which callers take as no mailbox.
    return text.substr(std::min(text.find_first_not_of(" ."), text.size()));
  }
  return {};
}

void PlacePrivateMailbox(UFElementData& data) {
  LL2Object* unplaced = data.FindObject(datafiles::kUnplaced);
  // An address that already has such a mailbox keeps it, and the unplaced text stays where it is.
  if (unplaced == nullptr || LL2FindTag(data, kPrivateMailbox) != nullptr) return;
  auto level = std::ranges::find_if(unplaced->levels, [](const auto& entry) {
    return (entry.number == 0 || entry.number == 2) && !entry.tags.empty() &&
           entry.tags.front().number == 0 && !MailboxNumber(entry.tags.front().sTagData).empty();
  });
  if (level == unplaced->levels.end()) return;
  // Number and place are copied before the level is removed, since both are read from it.
  const std::string number(MailboxNumber(level->tags.front().sTagData));
  const datafiles::LevelData place = *level;
  unplaced->levels.Remove(level);
  // An object without levels must not stay behind. This comes last for unplaced, which points into
  // the list.
  if (unplaced->levels.empty()) data.objects.Remove(unplaced);
  UFAddElement(data, kPrivateMailbox, number, datafiles::kUnmatched, place);
}

void KeepUnitNumbers(UFElementData& data) {
  constexpr size_t kUsualLength = 3;  // of a number with its letter: "12B"
  for (LL2Object& object : data.objects) {
    const bool unplaced = object.type == datafiles::kUnplaced;
    if (!unplaced && object.type != kPremise) continue;
    for (LL2Level& level : object.levels) {
      // An unplaced text is looked for at level 0, tag 0, a unit of the premise at level 1, tag 1.
      const uint16_t unit = unplaced ? 0 : 1;  // of the level, and of its text
      LL2Tag* tag = level.number == unit ? level.FindTag(unit) : nullptr;
      if (tag == nullptr) continue;
      const size_t digit = FindFirst(tag->sTagData, kernel::IsDigit);
      // A unit without a digit, such as "REAR", keeps its text.
      if (digit == tag->sTagData.size()) continue;
      // A number that is cut would be that of another flat.
      size_t end = std::min(digit + kUsualLength, tag->sTagData.size());
      // "APT 12B" becomes "12B". For "FLAT 1234" the usual length would end after "123", so the
      // end moves on while digits continue.
      while (end < tag->sTagData.size() && kernel::IsDigit(tag->sTagData[end - 1]) &&
             kernel::IsDigit(tag->sTagData[end]))
        ++end;
      tag->sTagData = tag->sTagData.substr(digit, end - digit);
    }
  }
}

}  // namespace format
