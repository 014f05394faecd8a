/*
 * Decides whether the name that was typed is that of a person in the data, or at least of the
 * family, and where its parts were found. TypedNameOf splits the input into words and titles once
 * and caches them, while ReadKnownName brings a record into the same form, folded letters only.
 * FitOfName then compares the two: first the surname, which leaves the words for the given names,
 * then those, then the titles. The order matters, since each step reads what an earlier one has
 * stored. HoldsWholeName is a plain check that needs none of this comparison.
 */
#include "engine/matching/scoring/choice/name_fit.h"

#include <algorithm>

#include "engine/matching/core/text/text_compare.h"
#include "engine/matching/core/text/text_tools.h"
#include "engine/matching/scoring/elements/element_work.h"
#include "kernel/text/text.h"

namespace matching {
namespace {

using Words = std::span<const NameWord>;

// --- Words.

const settings::GenderWord* FindGenderWord(const settings::GenderWords& list,
                                           std::string_view word) {
  // A binary search, so the list must be in the order of CompareNoCase; otherwise listed words are
  // missed.
  const auto found = std::ranges::partition_point(
      list.words, [&](const auto& listed) { return kernel::CompareNoCase(listed.word, word) < 0; });
  return found != list.words.end() && kernel::EqualNoCase(found->word, word) ? &*found : nullptr;
}

char GenderOf(const settings::GenderWords& list, std::string_view word) {
  const settings::GenderWord* listed = FindGenderWord(list, word);
  return listed != nullptr ? listed->gender : kAnyGender;
}

// O'Sample is one word.
bool IsOfWord(char c) { return kernel::IsAnyLetter(c) || c == '\'' || c == '\x92'; }

// Whether a hyphen joins the word to the one before it.
bool IsJoined(std::string_view text, size_t first) { return first > 0 && text[first - 1] == '-'; }

// Calls visit(first, length) for each word.
template <typename Visit>
void ForEachWord(std::string_view text, Visit visit) {
  // The character after a word is skipped with it, and of two separators in a row the second gives
  // a length of 0 and no call. "Anne-Marie" gives (0, 4) and (5, 5).
  for (size_t at = 0; at < text.size();) {
    const size_t length = SkipWhile(text, at, IsOfWord) - at;
    if (length != 0) visit(at, length);
    at += length + 1;
  }
}

void AppendLetters(std::string_view text, std::string& letters) {
  for (const char c : text) {
    if (kernel::IsAnyLetter(c)) letters += kernel::FoldUpper(c);
  }
}

// --- What was typed.

bool MayBe(const SLGToken& token, const DDFElementCode& element) {
  const auto agrees = [&](const DDFElementCode& item) {
    return kernel::ElementsAgree(item, element);
  };
  return std::ranges::any_of(token.user.items, agrees) ||
         std::ranges::any_of(token.determined.items, agrees);
}

void ReadToken(const DDFVelmoraSettings& settings, const SLGToken& token, uint8_t number,
               TypedName& typed) {
  const std::string_view text = token.text;
  typed.several_people |= text.find_first_of("&+/") != text.npos;
  ForEachWord(text, [&](size_t first, size_t length) {
    const std::string_view as_typed = text.substr(first, length);
    NameWord word = {
        .token = number,
        .characters = {static_cast<uint8_t>(first), static_cast<uint8_t>(first + length - 1)},
        .may_be_surname = MayBe(token, kSurname),
        .may_be_forename = MayBe(token, kForename) || MayBe(token, kMiddleName),
        .in_capitals =
            std::ranges::all_of(as_typed, [](char c) { return c == kernel::ToUpper(c); }),
        .is_joined = IsJoined(text, first)};
    AppendLetters(as_typed, word.text);
    // A lone apostrophe passes for a word but has no letters. Dropping it here lets Compare read
    // text[0] of any word.
    if (word.text.empty()) return;
    if (word.text == "AND") {
      typed.several_people = true;
      return;
    }

    const settings::GenderWord* title =
        word.text.size() > 1 ? FindGenderWord(settings.titles, as_typed) : nullptr;
    // In a token that may be a title, an unlisted word is taken for one only if it can't be a
    // name.
    word.is_title = MayBe(token, kTitle) &&
                    (title != nullptr || !(word.may_be_surname || word.may_be_forename));
    if (title != nullptr) word.gender = title->gender;
    (word.is_title ? typed.titles : typed.words).push_back(std::move(word));
  });
}

// --- Comparing.

enum class Grade : uint8_t { kDiffers, kInitial, kSlip, kFull };

bool HaveSwappedLetters(std::string_view a, std::string_view b) {
  constexpr size_t kShortest = 4;
  if (a.size() != b.size() || a.size() < kShortest) return false;
  // For MARTHA and MARHTA this is 3: T and H are crossed and the rest, "A", agrees. Equal words
  // give the full length and fail the next test, which also keeps substr within the text.
  const size_t at = std::ranges::mismatch(a, b).in1 - a.begin();
  return at + 1 < a.size() && a[at] == b[at + 1] && a[at + 1] == b[at] &&
         a.substr(at + 2) == b.substr(at + 2);
}

// Not the last one: Roberts is not Robert, and neither is Samples Sample.
bool LacksOneLetter(std::string_view shorter, std::string_view longer) {
  constexpr size_t kShortest = 7;
  if (shorter.size() < kShortest || shorter.size() + 1 != longer.size()) return false;
  const size_t at = std::ranges::mismatch(shorter, longer).in1 - shorter.begin();
  // JOHNSON and JOHNSTON part at 5, and "ON" follows in both once the T is skipped. If the shorter
  // word runs out first, only the last letter is missing and the answer is no.
  return at < shorter.size() && shorter.substr(at) == longer.substr(at + 1);
}

bool IsSlipForSurname(std::string_view typed, std::string_view known) {
  return HaveSwappedLetters(typed, known) || LacksOneLetter(typed, known) ||
         LacksOneLetter(known, typed);
}

// Joan is no slip for John, and neither is Marina one for Marian: it is a name itself.
Grade Compare(const SLGInstance& instance, const NameWord& typed, std::string_view known) {
  const uint16_t tolerance = instance.options.NamesTolerance;
  // A typed initial that equals a known one counts even when the options don't allow initials.
  if (typed.text == known) return typed.text.size() > 1 ? Grade::kFull : Grade::kInitial;
  if (typed.text.size() == 1 || known.size() == 1) {
    const bool agrees = typed.text[0] == known[0] && (tolerance & NameOptions::kInitials) != 0;
    return agrees ? Grade::kInitial : Grade::kDiffers;
  }
  const bool is_slip = (tolerance & NameOptions::kInexact) != 0 &&
                       HaveSwappedLetters(typed.text, known) &&
                       FindGenderWord(instance.Settings().forenames, typed.text) == nullptr;
  return is_slip ? Grade::kSlip : Grade::kDiffers;
}

// How many given names "JA" stands for from that one on; 0 when it is no pair of initials of this
// person. "ED" is one only for somebody who has both names, and so are three letters.
size_t CountInitials(const SLGInstance& instance, const NameWord& typed,
                     std::span<const std::string> known) {
  constexpr size_t kMost = 3;
  const std::string_view letters = typed.text;
  if (!typed.in_capitals || letters.size() < 2 || letters.size() > kMost) return 0;
  const size_t count = std::min(letters.size(), known.size());
  for (size_t i = 0; i < count; ++i) {
    if (known[i][0] != letters[i]) return 0;
  }
  // "JA" gives 2 for JOHN ADAM and 1 for JOHN alone, where the A is left open. For JOHN PAUL the
  // second letter differs and the answer is already 0.
  const bool may_lack_one =
      letters.size() == 2 && FindGenderWord(instance.Settings().forenames, letters) == nullptr;
  return count == letters.size() || may_lack_one ? count : 0;
}

// "Rev" is "Revd", but "Mr" is not "Mrs".
bool AreSameTitle(std::string_view a, std::string_view b) {
  constexpr size_t kShortestForm = 3;
  if (a == b) return true;
  return std::min(a.size(), b.size()) >= kShortestForm && (a.starts_with(b) || b.starts_with(a));
}

// Good for one call of Fit: the members at the end start empty and are filled step by step. It
// refers to the names without copying them, so they must outlive it.
class Comparison {
 public:
  Comparison(const SLGInstance& instance, const TypedName& typed, const KnownName& known, Map* map)
      : instance_(instance), typed_(typed), known_(known), map_(map) {}

  NameFit Fit() {
    // The exact surname is looked for in every permitted place before a slip is allowed in any, so
    // a near miss at the end can't hide the right name at the start.
    if (!FindSurname(false) && !FindSurname(true)) return {};
    NameFit fit;
    const bool has_given = CompareGivenNames();
    // A surname with a slip is that of the person only beside the whole forename.
    fit.family = !surname_has_slip_ || (has_given && first_ == Grade::kFull);
    if (!fit.family) return {};
    // Must follow CompareGivenNames, as it reads first_. The gender is reported even if the title
    // doesn't fit.
    const bool title_fits = CompareTitles(fit.gender);
    fit.person = has_given && title_fits && !typed_.several_people;
    // A whole forename with one middle name ranks 8 * 3 + 1 = 25, a slip with two ranks 18, so the
    // order of Grade counts. An initial sets no rank.
    if (first_ >= Grade::kSlip)
      fit.rank = static_cast<uint16_t>(kForenameRank * int(first_) + middle_);
    return fit;
  }

 private:
  static constexpr int kForenameRank = 8;

  void Map(Words words, const DDFElementCode& element, Grade grade, size_t letters) {
    // Entries are written as the comparison goes along, so some may be there although Fit ends up
    // with no match; the result decides whether they count.
    if (map_ == nullptr) return;
    constexpr uint16_t kFull = 100, kNearly = 90;
    const Span typed = {words.front().characters.first, words.back().characters.last};
    SLGMapEntry entry = {.token = words.front().token,
                         .coverage_class = kCoverageClean,
                         .score = grade == Grade::kSlip ? kNearly : kFull,
                         .characters = typed,
                         .data_span = {0, static_cast<uint8_t>(letters - 1)},
                         .element = element};
    if (grade == Grade::kInitial) entry.pass = kInputAbbreviationPass;
    const std::vector<InputUnit>& units = instance_.request.name_tokens[entry.token].units.units;
    // From characters to input units, which must be in order: with units over 0 to 4 and 6 to 10,
    // a word at 6 to 10 gives unit 1 for both ends. If the units end too early, the span keeps its
    // default.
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

  bool IsSurname(Words words, bool with_slip) const {
    letters_.clear();
    for (const NameWord& word : words) {
      // A surname can't stretch over two tokens, so one map entry can hold it. Its words are
      // joined without a gap, as in known_.surname: GREEN and BROWN make GREENBROWN.
      if (!word.may_be_surname || word.token != words.front().token) return false;
      letters_ += word.text;
    }
    return with_slip ? IsSlipForSurname(letters_, known_.surname) : letters_ == known_.surname;
  }

  // It is the last words or, unless the settings say otherwise, the first, though not that of
  // "Smith & Sons". Green-Brown is neither Green nor Brown.
  bool FindSurname(bool with_slip) {
    const Words words = typed_.words;
    const auto take = [&](size_t first, size_t count) {
      const Words surname = words.subspan(first, count), behind = words.subspan(first + count);
      const bool is_part = surname.front().is_joined || (!behind.empty() && behind[0].is_joined);
      if (is_part || !IsSurname(surname, with_slip)) return false;
      // The given names are what stands before the surname, or behind it if it comes first;
      // nothing remains if it takes up all words.
      given_ = first == 0 ? words.subspan(count) : words.first(first);
      surname_has_slip_ = with_slip;
      Map(surname, kSurname, with_slip ? Grade::kSlip : Grade::kFull, known_.surname.size());
      return true;
    };
    // The longest ending is tried first: of JOHN VAN BERG, the whole, then VAN BERG, then BERG.
    for (size_t first = 0; first < words.size(); ++first) {
      if (take(first, words.size() - first)) return true;
    }
    const bool may_be_first = !instance_.Settings().nameOddOrder && !typed_.several_people;
    for (size_t count = 1; count < words.size() && may_be_first; ++count) {
      if (take(0, count)) return true;
    }
    return false;
  }

  DDFElementCode ElementOfGiven(size_t number) const {
    return number < known_.forenames ? kForename : kMiddleName;
  }

  // Whether one was typed, and none that is another's.
  bool CompareGivenNames() {
    size_t next = 0;
    for (NameWord word : given_) {
      if (!word.may_be_forename) return false;
      // More names were typed than are known: the surplus is ignored unless a hyphen ties it to
      // the name before.
      if (next == known_.given.size()) {
        if (word.is_joined) return false;  // Anne-Marie is not Anne
        break;
      }
      const std::string& known = known_.given[next];
      Grade grade = Compare(instance_, word, known);
      size_t names = 1;
      if (grade == Grade::kDiffers) {
        names = CountInitials(instance_, word, std::span(known_.given).subspan(next));
        if (names == 0) return false;
        grade = Grade::kInitial;
        // Cut to the letters that stand for known names: of "JA" only the J is mapped when there
        // is no second name. The loop works on a copy of the word, so the typed name keeps its
        // characters.
        word.characters.last = static_cast<uint8_t>(word.characters.first + names - 1);
      }
      if (next == 0) first_ = grade;
      if (next > 0) ++middle_;
      Map({&word, 1}, ElementOfGiven(next), grade, grade == Grade::kInitial ? 1 : known.size());
      next += names;
    }
    // ANNE alone is not ANNE-MARIE, where first_words is 2, but the initial A passes.
    const bool is_part = first_ >= Grade::kSlip && next < known_.first_words;
    return next != 0 && !is_part;
  }

  // A title of the other gender speaks against everybody, any other title against an initial.
  bool CompareTitles(GenderCheck& check) {
    char gender = kAnyGender;
    bool agrees = false;
    for (const NameWord& title : typed_.titles) {
      if (gender == kAnyGender) gender = title.gender;
      if (agrees || !AreSameTitle(title.text, known_.title)) continue;
      agrees = true;
      Map({&title, 1}, kTitle, Grade::kFull, known_.title.size());
    }
    if (gender != kAnyGender && known_.gender != kAnyGender) {
      check = gender == known_.gender ? GenderCheck::kAgrees : GenderCheck::kConflict;
    }
    const bool is_another = !typed_.titles.empty() && known_.HasTitle() && !agrees;
    return check != GenderCheck::kConflict && !(is_another && first_ == Grade::kInitial);
  }

  const SLGInstance& instance_;
  const TypedName& typed_;
  const KnownName& known_;
  matching::Map* const map_;
  Words given_;
  bool surname_has_slip_ = false;
  Grade first_ = Grade::kDiffers;
  int middle_ = 0;
  mutable std::string letters_;
};

}  // namespace

const TypedName& TypedNameOf(SLGInstance& instance) {
  NameState& state = instance.search.name;
  if (state.is_read) return state.typed;
  // While this is set, later changes to the tokens don't show in the result.
  state.is_read = true;
  state.typed = {};
  const Tokens& tokens = instance.request.name_tokens;
  for (size_t i = 0; i < tokens.size(); ++i) {
    ReadToken(instance.Settings(), tokens[i], static_cast<uint8_t>(i), state.typed);
  }
  return state.typed;
}

void ReadKnownName(const SLGInstance& instance, const LL2Data& record, KnownName& known) {
  const DDFVelmoraSettings& settings = instance.Settings();
  const auto name_of = [&](const DDFElementCode& element) {
    return datafiles::ElementName(record, element);
  };
  known.surname.clear();
  known.title.clear();
  known.given.clear();
  known.first_words = 0;
  AppendLetters(name_of(kSurname), known.surname);
  AppendLetters(name_of(kTitle), known.title);
  known.period = name_of(kPeriod);
  for (const DDFElementCode& element : {kForename, kMiddleName}) {
    const std::string_view text = name_of(element);
    ForEachWord(text, [&](size_t first, size_t length) {
      AppendLetters(text.substr(first, length), known.given.emplace_back());
      // An entry without letters is taken back, as Compare and CountInitials read the first letter
      // of each name.
      if (known.given.back().empty()) return known.given.pop_back();
      const size_t words = known.given.size();
      const bool is_of_first = words == 1 || IsJoined(text, first);
      // Counts the leading words tied by hyphens: ANNE-MARIE LOUISE gives 2, and ANNE MARY-LOU
      // gives 1, because the count stops for good at the first gap.
      if (words == known.first_words + 1 && is_of_first) ++known.first_words;
    });
    // Taken before the middle names follow in the same list; ElementOfGiven tells them apart by
    // it.
    if (element == kForename) known.forenames = known.given.size();
  }

  known.gender = GenderOf(settings.titles, known.title);
  if (known.gender == kAnyGender && known.forenames != 0) {
    known.gender = GenderOf(settings.forenames, known.given.front());
  }
}

bool HoldsWholeName(const TypedName& typed, const KnownName& known) {
  const auto holds = [&](const std::string& name) {
    return std::ranges::find(typed.words, name, &NameWord::text) != typed.words.end();
  };
  // The words may stand in any order. If forename and surname were the same, one typed word would
  // count for both, hence the test for that.
  return known.forenames != 0 && known.given.front() != known.surname &&
         holds(known.given.front()) && holds(known.surname);
}

NameFit FitOfName(const SLGInstance& instance, const TypedName& typed, const KnownName& known,
                  Map* map) {
  // Returning here leaves the map as it was; past this line it is emptied.
  if (known.surname.empty() || typed.words.empty()) return {};
  if (map != nullptr) map->clear();
  return Comparison(instance, typed, known, map).Fit();
}

}  // namespace matching
