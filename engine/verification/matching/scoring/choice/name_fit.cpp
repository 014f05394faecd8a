/*
 * Compares a typed name with the name in a record and grades how well they fit as a family and as
 * a person. ReadKnownName splits the record into surname, title and given names; FitOfName then
 * runs a Comparison over them. That finds the surname first, as its place determines which words
 * are given names, then pairs those with the known ones, and finally weighs titles and vagueness.
 * The later steps read what the earlier ones left in the members, so their order is fixed. Matched
 * parts are entered in a map if the caller wants one.
 */
#include "engine/verification/matching/scoring/choice/name_fit.h"

#include <algorithm>

#include "engine/verification/matching/core/text/text_compare.h"
#include "engine/verification/matching/core/text/text_tools.h"
#include "engine/verification/matching/scoring/elements/element_work.h"
#include "kernel/text/text.h"

namespace matching {
namespace {

using Words = std::span<const NameWord>;

// The order counts: grades are compared with >=, and their numbers go into the rank.
enum class Grade : uint8_t { kDiffers, kInitial, kSlip, kFull };

// Finds the first difference and requires the two letters there to be crossed and the rest to
// agree. SMIHT and SMITH differ at 3, where HT faces TH. Equal words give no position within the
// word and so are no slip.
bool HaveSwappedLetters(std::string_view a, std::string_view b) {
  constexpr size_t kShortest = 4;
  if (a.size() != b.size() || a.size() < kShortest) return false;
  const size_t at = std::ranges::mismatch(a, b).in1 - a.begin();
  return at + 1 < a.size() && a[at] == b[at + 1] && a[at + 1] == b[at] &&
         a.substr(at + 2) == b.substr(at + 2);
}

// Not the last one: Roberts is not Robert, and neither is Samples Sample. Nor the first: O'Sample
// is not Sample.
bool LacksOneLetter(std::string_view shorter, std::string_view longer) {
  // The first difference must lie inside the shorter word, and skipping one letter of the longer
  // must make the rest agree. SAMULSON and SAMUELSON part at 4, and LSON follows in both once the
  // E is skipped.
  constexpr size_t kShortest = 7;
  if (shorter.size() < kShortest || shorter.size() + 1 != longer.size()) return false;
  const size_t at = std::ranges::mismatch(shorter, longer).in1 - shorter.begin();
  return at > 0 && at < shorter.size() && shorter.substr(at) == longer.substr(at + 1);
}

// The letter may be missing on either side, so the one-way test is made twice.
bool IsSlipForSurname(std::string_view typed, std::string_view known) {
  return HaveSwappedLetters(typed, known) || LacksOneLetter(typed, known) ||
         LacksOneLetter(known, typed);
}

// Joan is no slip for John, and neither is Marina one for Marian: it is a name itself.
Grade Compare(const SLGInstance& instance, const NameWord& typed, std::string_view known) {
  const uint16_t tolerance = instance.options.NamesTolerance;
  // Two equal single letters are still just an initial, and this needs no tolerance. "J" for JOHN
  // does need kInitials.
  if (typed.text == known) return typed.text.size() > 1 ? Grade::kFull : Grade::kInitial;
  if (typed.text.size() == 1 || known.size() == 1) {
    const bool agrees = typed.text[0] == known[0] && (tolerance & NameOptions::kInitials) != 0;
    return agrees ? Grade::kInitial : Grade::kDiffers;
  }
  // Given names are treated more strictly than surnames: only swapped letters are forgiven, not a
  // missing one.
  const bool is_slip = (tolerance & NameOptions::kInexact) != 0 &&
                       HaveSwappedLetters(typed.text, known) &&
                       typed.kind != NameWord::Kind::kForename;
  return is_slip ? Grade::kSlip : Grade::kDiffers;
}

// How many given names "JA" stands for from that one on; 0 when it is no pair of initials of this
// person. "ED" is one only for somebody who has both names, and so are three letters.
size_t CountInitials(const NameWord& typed, std::span<const std::string> known) {
  constexpr size_t kMost = 3;
  const std::string_view letters = typed.text;
  if (!typed.in_capitals || letters.size() < 2 || letters.size() > kMost) return 0;
  // For "JP" the result is 2 with JOHN and PAUL, and 0 with JOHN and MARK. With JOHN alone it is 1
  // if the word is marked as initials, and otherwise 0.
  const size_t count = std::min(letters.size(), known.size());
  for (size_t i = 0; i < count; ++i) {
    if (known[i][0] != letters[i]) return 0;
  }
  const bool may_lack_one = typed.kind == NameWord::Kind::kInitials;
  return count == letters.size() || may_lack_one ? count : 0;
}

// "Rev" is "Revd", but "Mr" is not "Mrs".
bool AreSameTitle(std::string_view a, std::string_view b) {
  constexpr size_t kShortestForm = 3;
  if (a == b) return true;
  // The minimum length also keeps out an empty title, with which every other would begin.
  return std::min(a.size(), b.size()) >= kShortestForm && (a.starts_with(b) || b.starts_with(a));
}

// Serves for one call of Fit, since the members collect the state of that comparison. It holds
// references and views, so the instance and both names must outlive it.
class Comparison {
 public:
  Comparison(const SLGInstance& instance, const TypedName& typed, const KnownName& known, Map* map)
      : instance_(instance), typed_(typed), known_(known), map_(map) {}

  NameFit Fit() {
    const bool may_have_slip = (instance_.options.NamesTolerance & NameOptions::kInexact) != 0;
    // The exact surname is sought everywhere, even among the titles, before a slip is considered.
    // Otherwise a similar word could be taken although the right one is there.
    if (!FindSurname(false) && !TakeTitleForSurname() && !(may_have_slip && FindSurname(true)))
      return {};
    NameFit fit;
    const bool has_given = CompareGivenNames();
    // A surname with a slip is that of the person only beside the whole forename.
    fit.family = !surname_has_slip_ || (has_given && first_ == Grade::kFull);
    // The map may already have entries at this point, as they are written while the comparison
    // goes on. They mean nothing without the family.
    if (!fit.family) return {};
    const bool title_fits = CompareTitles(fit.gender);
    // The family can fit where the person does not, as with a surname alone, several people or a
    // generation.
    fit.person = has_given && title_fits && !typed_.several_people && !typed_.has_generation;
    fit.is_vague = IsVague(fit.gender);
    fit.further = further_;
    // The grade of the forename weighs more than a few middle names: a whole forename with two
    // further names gets 8 * 3 + 2 = 26, one with a slip and the same names 18. An initial gets no
    // rank here.
    if (first_ >= Grade::kSlip)
      fit.rank = static_cast<uint16_t>(kForenameRank * int(first_) + middle_);
    return fit;
  }

 private:
  using Kind = NameWord::Kind;
  static constexpr int kForenameRank = 8;

  // Enters one matched part. The words must be in order and from one token, and letters must be at
  // least 1, because the span in the data is inclusive: five letters give 0 to 4.
  void Map(Words words, const DDFElementCode& element, Grade grade, size_t letters) {
    if (map_ == nullptr) return;
    constexpr int16_t kFull = 100, kNearly = 90;
    const Span typed = {words.front().characters.first, words.back().characters.last};
    SLGMapEntry entry = {.token = words.front().token,
                         .coverage_class = kCoverageClean,
                         .score = grade == Grade::kSlip ? kNearly : kFull,
                         .characters = typed,
                         .data_span = {0, static_cast<uint8_t>(letters - 1)},
                         .element = element};
    if (grade == Grade::kInitial) entry.pass = kInputAbbreviationPass;
    const std::vector<InputUnit>& units = instance_.request.name_tokens[entry.token].units.units;
    // Turns characters into units by taking the first unit that ends at or after each border. With
    // units at 0 to 3 and 5 to 10, the characters 5 to 10 give unit 1 for both. If no unit reaches
    // the end, the span of units is left unset.
    const auto first = std::ranges::find_if(
        units, [&](const InputUnit& unit) { return unit.characters.last >= typed.first; });
    const auto last = std::ranges::find_if(
        units, [&](const InputUnit& unit) { return unit.characters.last >= typed.last; });
    if (last != units.end()) {
      entry.input_span = {static_cast<uint8_t>(first - units.begin()),
                          static_cast<uint8_t>(last - units.begin())};
    }
    map_->push_back(entry);
  }

  // Green-Brown is neither Green nor Brown, and "Green & Brown" not the Browns.
  bool IsSurname(Words words, bool with_slip) const {
    // Looks one word past the run, so words must be a part of typed_.words and not a copy.
    const NameWord* const next = words.data() + words.size();
    const bool is_part = words.front().is_joined || words.front().is_another ||
                         (next != typed_.words.data() + typed_.words.size() && next->is_joined);
    if (is_part) return false;
    letters_.clear();
    for (const NameWord& word : words) {
      if (!word.may_be_surname || word.token != words.front().token) return false;
      // Words are joined without a space, so a surname typed in two parts, such as MC LEAN, equals
      // MCLEAN.
      letters_ += word.text;
    }
    return with_slip ? IsSlipForSurname(letters_, known_.surname) : letters_ == known_.surname;
  }

  // Only lists and the data tell a given name from half of a surname, or of a firm's name: "Ann
  // Green Brown", "Cafe Brown".
  bool IsGiven(const NameWord& word) const {
    // Any one sign is enough, and a known name counts in whatever place it has; CompareGivenNames
    // checks the order later. With the surname BROWN, an unlisted GREEN in front that is no known
    // name fails here, and the surname is not accepted.
    return word.kind == Kind::kForename || word.kind == Kind::kInitials || word.is_joined ||
           !word.may_be_surname || CountInitials(word, known_.given) != 0 ||
           std::ranges::any_of(known_.given, [&](const std::string& known) {
             return Compare(instance_, word, known) != Grade::kDiffers;
           });
  }

  // "Miller Samantha" begins with the surname. "Oliver Thomas" does only where somebody of that
  // name is known.
  bool MayBeInFront(const NameWord& surname, Words given) const {
    // The comma settles the order before any setting is asked. There must be at least one given
    // name, which FindSurname ensures by asking only when words follow.
    if (given.front().follows_comma) return true;
    if (instance_.Settings().nameOddOrder || typed_.several_people) return false;
    return surname.kind != Kind::kForename || given.back().kind == Kind::kInitials ||
           !given.front().may_be_surname ||
           (!known_.given.empty() && given.front().text == known_.given.front());
  }

  // Its place is behind the given names, or in front of them.
  bool FindSurname(bool with_slip) {
    const Words words = typed_.words;
    // Goes from the back to the front, and from the longest run to the shortest. Three words A B C
    // are tried as ABC, BC, C, AB, B, A, so a surname at the end or a compound one is found before
    // a shorter one in front.
    for (size_t end = words.size(); end > 0; --end) {
      for (size_t first = 0; first < end; ++first) {
        const Words surname = words.subspan(first, end - first), behind = words.subspan(end);
        if (!IsSurname(surname, with_slip)) continue;
        const bool is_in_front = first == 0 && !behind.empty();
        // Overwritten by each attempt, even one that is then refused, and so valid only after a
        // return of true.
        given_ = is_in_front ? behind : words.first(first);
        // A run in the middle has no place, as words stand on both sides of it. A surname on its
        // own passes, with no given names.
        const bool has_place = is_in_front ? MayBeInFront(surname.front(), behind) : behind.empty();
        const auto is_given = [&](const NameWord& word) { return IsGiven(word); };
        if (!has_place || !std::ranges::all_of(given_, is_given)) continue;
        surname_has_slip_ = with_slip;
        Map(surname, kSurname, with_slip ? Grade::kSlip : Grade::kFull, known_.surname.size());
        return true;
      }
    }
    return false;
  }

  // Whether the last word of "John Major" is one, the data tell.
  bool TakeTitleForSurname() {
    const auto place = [](const NameWord& word) {
      return std::pair(word.token, word.characters.first);
    };
    // The title must stand behind the last word of the name, by token and then by character. One
    // in front remains an ordinary title.
    const auto is_surname = [&](const NameWord& title) {
      return title.text == known_.surname && place(title) > place(typed_.words.back());
    };
    const auto is_given = [&](const NameWord& word) { return IsGiven(word); };
    const auto title = std::ranges::find_if(typed_.titles, is_surname);
    if (title == typed_.titles.end() || !std::ranges::all_of(typed_.words, is_given)) return false;
    given_ = typed_.words;
    // Remembered by address, so that CompareTitles passes over this very word. Otherwise it would
    // be held against the title in the record.
    no_title_ = &*title;
    Map({no_title_, 1}, kSurname, Grade::kFull, known_.surname.size());
    return true;
  }

  DDFElementCode ElementOfGiven(size_t number) const {
    // The number is an index into known_.given, where the forenames come before the middle names.
    return number < known_.forenames ? kForename : kMiddleName;
  }

  // Whether one was typed, and none that is another's.
  bool CompareGivenNames() {
    // Walks through typed and known names side by side. One typed word can use up several known
    // names, as "JP" does for John Paul, so the two positions advance separately.
    size_t next = 0, at = 0;
    for (; at < given_.size() && next < known_.given.size(); ++at) {
      // A copy, because its characters may be cut down below for the map.
      NameWord word = given_[at];
      if (!word.may_be_forename) return false;
      const std::string& known = known_.given[next];
      Grade grade = Compare(instance_, word, known);
      size_t names = 1;
      if (grade == Grade::kDiffers) {
        names = CountInitials(word, std::span(known_.given).subspan(next));
        if (names == 0) return false;
        has_further_initial_ |= names < word.text.size();
        grade = Grade::kInitial;
        // Only the letters that stand for a known name are mapped. "JP" at 0 to 1 for a John
        // without other names keeps just 0 to 0.
        word.characters.last = static_cast<uint8_t>(word.characters.first + names - 1);
      }
      // The parts of a joined first name must be typed alike, all as initials or all as words: "A
      // Marie" is not accepted for Anne-Marie.
      const bool is_of_first = next > 0 && next < known_.first_words;
      if (is_of_first && (grade == Grade::kInitial) != (first_ == Grade::kInitial)) return false;
      if (next == 0) first_ = grade;
      if (next > 0) ++middle_;
      Map({&word, 1}, ElementOfGiven(next), grade, grade == Grade::kInitial ? 1 : known.size());
      next += names;
    }
    further_ = given_.subspan(at);
    // Someone who writes the forename out must write all of it, so Anne is not Anne-Marie. The
    // initial A alone may stand for her.
    const bool is_part = first_ >= Grade::kSlip && next < known_.first_words;
    return next != 0 && !is_part &&
           std::ranges::all_of(further_, [&](const NameWord& word) { return MayBeFurther(word); });
  }

  // Anne-Marie is not Anne, and of John and Jane only one is John.
  bool MayBeFurther(const NameWord& word) const {
    // Gender speaks against a word only if it is known on both sides.
    const bool is_of_other_gender =
        word.gender != kAnyGender && known_.gender != kAnyGender && word.gender != known_.gender;
    return word.may_be_forename && !word.is_joined && !is_of_other_gender &&
           word.text != known_.surname;
  }

  // "J Peter" is called Peter, and "JP" may be anybody, though "Mr JP" is hardly another than John.
  bool IsVague(GenderCheck gender) const {
    if (first_ != Grade::kInitial) return false;
    const auto is_initial = [](const NameWord& word) { return word.kind == Kind::kInitials; };
    // The P of "JP" is no word of its own and is missing from further_, hence the separate flag.
    // With an agreeing title, an empty further_ passes the test for initials and the name is not
    // vague.
    const bool has_further = has_further_initial_ || !further_.empty();
    return has_further &&
           (gender != GenderCheck::kAgrees || !std::ranges::all_of(further_, is_initial));
  }

  // A title of the other gender speaks against everybody, any other title against an initial.
  bool CompareTitles(GenderCheck& check) {
    char gender = kAnyGender;
    bool agrees = false;
    bool has_title = false;
    for (const NameWord& title : typed_.titles) {
      if (&title == no_title_) continue;
      has_title = true;
      // The first title that tells a gender decides it; later ones are not consulted.
      if (gender == kAnyGender) gender = title.gender;
      if (agrees || !AreSameTitle(title.text, known_.title)) continue;
      agrees = true;
      Map({&title, 1}, kTitle, Grade::kFull, known_.title.size());
    }
    // Without a gender on both sides, check keeps the value that the caller gave it.
    if (gender != kAnyGender && known_.gender != kAnyGender) {
      check = gender == known_.gender ? GenderCheck::kAgrees : GenderCheck::kConflict;
    }
    // A different title matters only beside an initial: "Dr J" is refused for a Mr John, while "Dr
    // John" is not. A record without a title contradicts nothing.
    const bool is_another = has_title && known_.HasTitle() && !agrees;
    return check != GenderCheck::kConflict && !(is_another && first_ == Grade::kInitial);
  }

  const SLGInstance& instance_;
  const TypedName& typed_;
  const KnownName& known_;
  // Needs its namespace, since the method Map hides the type inside the class.
  matching::Map* const map_;
  // Views into the words of typed_: further_ is the end of given_ for which the record has no more
  // names.
  Words given_, further_;
  const NameWord* no_title_ = nullptr;  // but the surname
  bool surname_has_slip_ = false;
  bool has_further_initial_ = false;  // the P of "JP", for a John without other names
  Grade first_ = Grade::kDiffers;
  // Counts typed words, not names, so initials written together add one at most.
  int middle_ = 0;
  // Reused by IsSurname for every run of words, which spares an allocation for each; mutable
  // because that method is const.
  mutable std::string letters_;
};

}  // namespace

void ReadKnownName(const SLGInstance& instance, const LL2Data& record, KnownName& known) {
  const DDFVelmoraSettings& settings = instance.Settings();
  const auto name_of = [&](const DDFElementCode& element) {
    return datafiles::ElementName(record, element);
  };
  // The caller may pass the same object for many records, so the lists and counts of the last one
  // have to go.
  known.surname.clear();
  known.title.clear();
  known.given.clear();
  known.first_words = 0;
  AppendLetters(name_of(kSurname), known.surname);
  AppendLetters(name_of(kTitle), known.title);
  known.period = name_of(kPeriod);
  for (const DDFElementCode& element : {kForename, kMiddleName}) {
    const std::string_view text = name_of(element);
    size_t at = 0;
    for (std::string_view word; !(word = TakeNameWord(text, at)).empty();) {
      AppendLetters(word, known.given.emplace_back());
      const size_t words = known.given.size();
      const bool is_of_first = words == 1 || IsJoined(text, word);
      // Counts the unbroken chain of joined words at the start. ANNE-MARIE gives 2; ANNE with the
      // middle name MARIE-LOUISE gives 1, because the chain ends at MARIE and LOUISE cannot resume
      // it.
      if (words == known.first_words + 1 && is_of_first) ++known.first_words;
    }
    // Taken between the two elements, when given holds nothing but forenames.
    if (element == kForename) known.forenames = known.given.size();
  }

  known.gender = GenderOf(settings.titles, known.title);
  // The title goes first, and the forename is asked only when it tells nothing. The count ensures
  // that the front name is a forename and not a middle name.
  if (known.gender == kAnyGender && known.forenames != 0) {
    known.gender = GenderOf(settings.forenames, known.given.front());
  }
}

NameFit FitOfName(const SLGInstance& instance, const TypedName& typed, const KnownName& known,
                  Map* map) {
  // The comparison relies on both: it reads the last typed word, and the span of the surname needs
  // at least one letter.
  if (known.surname.empty() || typed.words.empty()) return {};
  if (map != nullptr) map->clear();
  return Comparison(instance, typed, known, map).Fit();
}

}  // namespace matching
