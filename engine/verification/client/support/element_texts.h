// Reading and writing the elements of a record as the verification engine sees them: one name of
// an element, or one sub-item of it, whether it stands in a level of its own or in a range.
//
// Keys are kept in order by kernel::InsertElement.
#pragma once

#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "engine/datafiles/records/element_data.h"
#include "engine/tokeniser/data_set_kind.h"
#include "kernel/text/text.h"

// Which text of an element is wanted. Without any: the name that the search matched.
struct TextChoice {
  static constexpr uint32_t kOfficial = 0x01;    // the first name
  static constexpr uint32_t kOnlyAlias = 0x02;   // nothing when that is the first name
  static constexpr uint32_t kGroupStart = 0x04;  // the first name of its group
  static constexpr uint32_t kExists = 0x08;      // a missing sub-item or member counts as found
  static constexpr uint32_t kKeepItems = 0x10;   // kNextItem stays, in place of a blank
  static constexpr uint32_t kFirstName = 0x20;   // as kOfficial
  static constexpr uint32_t kSecondName = 0x40;
  static constexpr uint32_t kRaw = 0x100;  // all names with their separators
};

// The text of an element, or of its sub-item code.item when that is below 5. Of a range it is the
// chosen member with the words around it: "Flat 2". False leaves the text empty.
bool SLHGetElementText(const LL2Data& data, const DDFElementCode& code, std::string& text,
                       uint32_t choice = 0);

// A sub-item of the first name of a text; false when it has fewer.
bool SLHCopyTextWord(std::string_view text, uint16_t item, std::string& word);

// Null only when the element is missing and not to be created. With `ranges`, a run that stands for
// the element comes first: its tag holds the words around the member's number.
LL2Tag* SLHFindOrAddTag(LL2Data& data, bool ranges, const DDFElementCode& code, bool create,
                        bool* present = nullptr);
inline LL2Tag& SLHAddTag(LL2Data& data, bool ranges, const DDFElementCode& code) {
  return *SLHFindOrAddTag(data, ranges, code, true);
}
// Sets the element's text; of a run, the text of its chosen member.
void SLHAddElementText(LL2Data& data, bool ranges, const DDFElementCode& code,
                       std::string_view text);
// Copies the texts of all elements that agree with the code.
void SLHCopyElements(LL2Data& target, const LL2Data& source, const DDFElementCode& code);

inline void SLHClearLevelExtra(LL2Level& level) { level.ancillary.clear(); }
void SLHClearAllLevelExtras(LL2Data& data);

// Whether the level with the highest position belongs to an object of the type.
bool SLHDeepestObjectIs(const LL2Data& data, uint16_t type);

// The positions of the record's levels, ascending and without a closing 0. Returns that of the
// second part of the postcode, such as a +4 code, or 0.
uint32_t SLHCollectPositions(const LL2Data& data, std::vector<uint32_t>& positions);

// Chooses a member, from 0, in the first run of the record's range: psMatch becomes its number
// with the fraction or suffix that it has.
void SLHRangeMemberText(LL2Data& data, uint32_t member);

// Over the first 128 characters of each text.
inline constexpr auto SLHEditDistance = kernel::EditDistance;
size_t SLHEditDistanceEx(std::string_view a, std::string_view b, bool keep_case);
