// The door of the dictionary, which leads from names, typed with errors, to the positions in the
// data where enough of them meet: "hgh st" and "anytwn" meet at High Street in Anytown.
//
//   BKSOpenRequest open{.directory = "data", .indexes = files, .match = OnMatch};
//   RETURN_IF_ERROR(BKSDispatch(open));
//   BKSSearchTerm terms[] = {{.text = "hgh st", .max_differences = 2}, {.text = "anytown"}};
//   KXBKSSearch_t search{.instance = open.instance.get(), .terms = terms};
//   RETURN_IF_ERROR(BKSDispatch(search));
//
// A search begins with the differences that each term brings and allows one more, up to the term's
// maximum, for as long as the callback accepts nothing, or but a street without the house. An
// instance belongs to one thread at a time; the callbacks run in that thread and must not search
// with the same instance. A damaged header gives -1012, a damaged trie or record -8755.
#pragma once

#include <functional>
#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "engine/indexes/dictionary/word_forms.h"
#include "engine/indexes/house_numbers/house_numbers.h"
#include "engine/indexes/search_work.h"
#include "kernel/date.h"
#include "kernel/types.h"

struct BKInstance_t;

namespace dictionary {

inline constexpr KXStatus kNotStarted = -8751;
inline constexpr KXStatus kStopped = -8752;
inline constexpr KXStatus kTooManyMatches = -8753;
inline constexpr KXStatus kTimedOut = -8754;
inline constexpr KXStatus kDamaged = -8755;

inline constexpr size_t kMostTerms = 255;  // further ones are not searched
inline constexpr size_t kLongestTerm = 255;

// BKSIndexFlags.
inline constexpr uint32_t kZipPlusFour = 0x10;    // "12395-1003" is searched as "12395"
inline constexpr uint32_t kRunningValues = 0x40;  // the index of an additional set
inline constexpr uint32_t kPlacesSuffice = 0x80;  // as kPlacesAlone, for every search
inline constexpr uint32_t kPostcodeIsPlace = 0x100;
inline constexpr uint32_t kCompassWords = 0x200;        // "n main" is searched as "north main"
inline constexpr uint32_t kShortWordsAreCodes = 0x400;  // N, SW and VT are nobody's initials

// Flags of a term. The last three count on the first term only.
inline constexpr uint32_t kSkipTerm = 0x100;
inline constexpr uint32_t kTypeMayLead = 0x200;      // "r. vol*" finds what "vol* rue" would
inline constexpr uint32_t kOwnPositions = 0x1000;    // the term brings lists in place of a text
inline constexpr uint32_t kAlwaysExpected = 0x2000;  // even when it looks like a house number
inline constexpr uint32_t kRelaxAfterReserve = 0x4000;
inline constexpr uint32_t kPlacesAlone = 0x8000;  // places may meet although a term is missing

// An element to which a term is restricted.
struct FilterElement {
  static constexpr uint8_t kAny = 255;

  uint8_t object = kAny, level = kAny, tag = kAny;

  friend bool operator==(const FilterElement&, const FilterElement&) = default;
};

// A node and the last node below it.
struct Interval {
  uint32_t start = 0, end = 0;
};

using Clock = kernel::RoughClock;

struct InstanceCloser {
  void operator()(BKInstance_t* instance) const;
};
using OwnedInstance = std::unique_ptr<BKInstance_t, InstanceCloser>;  // letting it go closes it

}  // namespace dictionary

using BKSIndexFlags = uint32_t;

// How one term took part in a reported position.
struct BKSTermMatch {
  static constexpr uint16_t kNone = 0xFFFF;
  static constexpr uint16_t kReserve = 255;  // differences: the name without its street type

  enum class State : uint16_t {
    kMatched = 0,
    kTextLeft = 2,  // the term took no part, or its non-indexed word is still to be found
  };

  State state = State::kTextLeft;
  uint16_t object = kNone, level = kNone, differences = kNone;
  // The "12" of "12 High Street", a part of the term's text; empty: none.
  std::string_view non_indexed_word = {};
  // Of the set that has the name: for a resident's street this is the base set's.
  uint16_t index = 0;
  // The node that carries the name, and the last one below it, in the numbering of that set.
  uint32_t range_start = 0, range_end = 0;
  bool has_further_qualifiers = false;  // "Main St" has found Main St North
  bool names_other = false;  // a street or place of exactly that name, where the position is not
  uint32_t namesake = 0;     // that place in the base set, if it lies within the one found

  bool TookPart() const { return differences != kNone; }
  bool IsMisspelt() const { return TookPart() && differences > 0; }
  // "Anytown" has found Old Town, though there is an Anytown.
  bool IsLikeOtherPlace() const { return TookPart() && names_other; }
};

struct BKSMatchReport {
  uint32_t position = 0;  // in the numbering of the index's own set: see LL2SetInfo
  int32_t member = -1;    // of a run such as Unit A to F, when a term names one
  uint16_t index = 0;     // counts the descriptors of the open request
  std::span<const BKSTermMatch> terms = {};

  int32_t accepted = 0;  // for the callback to set: the results that it made
  // Likewise: nothing here is what was typed, so the street is still to be reported by itself.
  bool wants_street = false;
  // Likewise: all of these lack the house. The search then goes on with one more difference in the
  // name of the street, and asks for nothing else.
  bool lacks_house = false;
  bool needs_house = false;
};

struct BKSIndexDescriptor {
  std::string file_name;  // with its extension; a full name where the request has no directory
  BKSIndexFlags flags = 0;
};

struct BKSOpenRequest {
  const char* directory = nullptr;
  std::span<const BKSIndexDescriptor> indexes = {};  // the base set's first
  // Say what a number is in the country; null: each stays in its name.
  const house_numbers::Habits* habits = nullptr;
  // Either ends the search by returning anything but 0, which becomes the search's result.
  std::function<KXStatus()> progress = {};
  std::function<KXStatus(BKSMatchReport&)> match = {};

  dictionary::OwnedInstance instance = {};
};
[[nodiscard]] KXStatus BKSDispatch(BKSOpenRequest& request);

namespace dictionary {

// What of the base set's file may be read in advance, in bytes: the levels of each of its
// dictionaries, each with all before it, and the areas of its records, likewise.
struct FileParts {
  std::vector<std::vector<uint64_t>> levels;
  std::vector<uint64_t> area_ends;
};
FileParts PartsOf(const BKInstance_t& instance);
// Asks the system to read the first levels of a dictionary, or one area, now.
void ReadLevelsAhead(const BKInstance_t& instance, size_t dictionary, size_t levels);
void ReadAreaAhead(const BKInstance_t& instance, size_t area);

}  // namespace dictionary

// The search changes nothing of a term, and keeps nothing of it.
struct BKSSearchTerm {
  std::string_view text = {};
  std::span<const dictionary::FilterElement> filter = {};  // empty: every element
  uint16_t differences = 0;
  uint16_t max_differences = 0;
  uint32_t flags = 0;
  std::span<const std::vector<dictionary::Interval>> lists = {};  // with kOwnPositions; any order
};

struct KXBKSSearch_t {
  BKInstance_t* instance;
  std::span<const BKSSearchTerm> terms;
  uint16_t max_terms_not_found = 0;  // of those that are expected in the index
  // From then on the progress callback is called; it may move the deadline on. None: never.
  const dictionary::Clock::time_point* deadline = nullptr;
  indexes::SearchWork* work = nullptr;  // ends the search with -8753 when it is done; none: never
  // A term of such a shape is expected, though it may look like a house number.
  std::span<const std::string> postcode_templates = {};
  bool matching_engine_search = false;  // numbers are set aside whatever a term's filter says
  bool exact_engine_intensity = false;

  // The terms of which no index has a word, though they are expected there.
  std::vector<uint16_t> unknown_terms = {};
  // Whether there is a place that is called exactly like the last term, wherever it is.
  bool last_names_place = false;
};
[[nodiscard]] KXStatus BKSDispatch(KXBKSSearch_t& request);

namespace dictionary {

// Cuts a text between the names that the dictionary holds as they were typed, which shows where the
// commas of "12 high st anytown" would stand.
struct CutText {
  enum class Kind { kUnknown, kName, kPlace };  // a postcode is a place
  struct Part {
    std::string_view text;
    Kind kind = Kind::kUnknown;
  };

  BKInstance_t* instance;
  std::string_view text;
  const house_numbers::Habits* habits;          // of the country
  bool may_be_unfinished = false;               // its last word
  const Clock::time_point* deadline = nullptr;  // as in a search
  indexes::SearchWork* work = nullptr;

  std::vector<Part> parts = {};  // empty: the whole text is one name, or has too many words
};

}  // namespace dictionary
[[nodiscard]] KXStatus BKSDispatch(dictionary::CutText& request);
