#include "tools/lldbuild/list/other_house.h"

#include <algorithm>

#include "kernel/text/scanning.h"
#include "kernel/text/text.h"
#include "tools/lldbuild/list/country_words.h"
#include "tools/lldbuild/list/name_likeness.h"
#include "tools/lldbuild/list/notes.h"
#include "tools/lldbuild/list/word_ends.h"

namespace lldbuild {

namespace {

using settings::WordKind;

constexpr std::string_view kEndsOfPart = ",;\n";

// A word of a note without the signs around it, and what stands beside it.
struct NoteWord {
  std::string_view text, before, next;
  std::string_view behind;  // all that follows
  bool is_amount;
  bool is_asked;   // "44?"
  bool ends_part;  // also "44,"

  NoteWord(std::string_view last, std::string_view& note) : before(last) {
    text = kernel::TakeWord(note);
    const size_t point = text.find('.');  // of "0.60"
    is_amount =
        IsAmount(text) || (point < text.size() && kernel::IsDigit(kernel::CharAt(text, point + 1)));
    is_asked = text.ends_with('?');
    ends_part = !text.empty() && kernel::IsAmong(text.back(), "?,;.");
    while (!text.empty() && !kernel::IsAlnum(text.front())) text.remove_prefix(1);
    while (!text.empty() && !kernel::IsAlnum(text.back())) text.remove_suffix(1);
    behind = note;
    next = FirstWord(note);
    while (!next.empty() && !kernel::IsAlnum(next.back())) next.remove_suffix(1);
  }
  std::string_view WithBefore() const {
    const std::string_view both(before.begin(), text.end());
    return both.find(" - ") == both.npos ? both : text;  // "1/6 - 14"
  }
  std::string_view WithNext() const { return {text.begin(), next.end()}; }
};

bool BeginsSmall(std::string_view text) {
  return !text.empty() && kernel::ToUpper(text[0]) != text[0];
}

// Whether it may be the number of a house, unlike those of "now 2 tanks", "new boiler 2023", "new
// lock 3/11" and "moved to Leeds Mar 24".
bool MayBeHouse(const NoteWord& word, const CountryWords& words) {
  const std::string_view before = word.before;
  const bool is_day = word.text.find('/') != word.text.npos && word.behind.empty() &&
                      !words.Has(WordKind::kOr, before) && !words.Has(WordKind::kCorrected, before);
  const std::string_view street = word.behind.substr(0, word.behind.find_first_of(kEndsOfPart));
  const bool has_street = words.Streets().HasType(street);  // "20 Sun St" is no Sunday
  const bool is_number = kernel::IsDigit(kernel::CharAt(word.text, 0)) && !word.is_amount &&
                         !is_day && std::ranges::count_if(word.text, kernel::IsAnyLetter) < 2 &&
                         !IsYear(word.text) && !IsDate(word.WithBefore(), words) &&
                         (has_street || !IsDate(word.WithNext(), words));
  const bool follows_street = words.Country().number_follows_street && !BeginsSmall(before) &&
                              !words.Has(WordKind::kNow, before);  // "nu Kerkstraat 12 hs"
  constexpr WordKind kBeforeHouse[] = {WordKind::kOr, WordKind::kAt, WordKind::kNot,
                                       WordKind::kCorrected};
  const bool tells_house = std::ranges::any_of(
      kBeforeHouse, [&](WordKind kind) { return words.Has(kind, before); });  // "not 8. ask"
  return is_number &&
         (!BeginsSmall(word.behind) || follows_street || (word.ends_part && tells_house) ||
          has_street ||                                   // "now 24 same road, call first"
          words.Has(WordKind::kLeadingType, word.next));  // "au 3 rue Basse"
}

// "he's at 9 Mill Lane" and "c/o Ann, 9 Mill Lane", but neither "Flat 9 Mill Court" nor "bill to
// Ann, 9 Mill Lane"
bool HasOwnStreet(const NoteWord& number, const CountryWords& words) {
  constexpr WordKind kCounted[] = {WordKind::kUnit, WordKind::kFloor, WordKind::kPlot,
                                   WordKind::kBuilding};
  const std::string_view text = number.text,
                         behind = number.behind.substr(0, number.behind.find_first_of(kEndsOfPart));
  const std::string_view between(number.before.end(), text.begin());
  return !number.before.empty() &&
         (between == " " || between == " - " || between == ", " || between == ": ") &&
         text.end() + 1 == number.next.begin() && kernel::IsAlnum(kernel::CharAt(number.next, 0)) &&
         !BeginsSmall(behind) &&
         std::ranges::none_of(kCounted,
                              [&](WordKind kind) { return words.Has(kind, number.before); }) &&
         words.Streets().HasType(behind.substr(0, words.Streets().EndWithin(behind)));
}

// Reads a note for a house that may be meant in place of the row's own one.
class OtherHouse {
 public:
  OtherHouse(const CountryWords& words, const OwnHouse& own)
      : words_(words),
        own_(own.number),
        own_street_(own.street),
        own_town_(own.town),
        own_code_(own.postcode) {}

  bool IsIn(std::string_view note) {
    std::string_view before = note.substr(0, 0);
    bool has_sign = false;  // "no." in front of the word
    while (!note.empty()) {
      const NoteWord word(before, note);
      const bool is_told =
          has_sign && is_told_ &&
          kernel::AreDigits(word.text);  // "moved next door to no 7 when she could"
      const bool is_other = (is_told || MayBeHouse(word, words_)) && IsOther(word);
      if (is_other || HasOtherPostcode(word) || IsPlace(word) || CorrectsNumber(word) ||
          CorrectsName(word))
        return true;
      Learn(word);
      has_sign = words_.Has(WordKind::kNumber, word.text);
      const bool says_nothing =  // "it's number 41" and "post to her - 9 Mill Lane"
          word.text.empty() || has_sign;
      if (!says_nothing) before = word.text;
    }
    return words_.Has(WordKind::kOr, before) && BeginsSmall(before);  // unlike "Schmidt O."
  }

 private:
  // "Markt 17, 99999 Musterdorf" and "Sampleton AB1 2CD"
  bool HasOtherPostcode(const NoteWord& word) const {
    if (is_known_ || is_elsewhere_ || own_code_.empty()) return false;
    const ListCountry& country = words_.Country();
    const std::string_view both = word.WithNext();
    if (country.HasLetters()) {  // but "2 x 47kg" has none, and "AB1 2CD" alone names no place
      const std::string code = country.PostcodeOf(both);
      return !word.before.empty() && !code.empty() && code != own_code_ &&
             kernel::Upper(both) == both;
    }
    if (!country.number_follows_street) return false;  // "Alarm 3999"
    const std::string_view before = word.before;
    const bool is_count =  // "Auftrag 47110 Heizung"
        !before.empty() && !BeginsSmall(before) && kernel::IsAnyLetter(before.back()) &&
        word.text.data() == before.data() + before.size() + 1;
    const std::string code = country.PostcodeOf(word.text);
    const std::string_view town = word.next.empty() ? before : word.next;
    return !code.empty() && code != own_code_ && !is_count &&
           kernel::IsAnyLetter(kernel::CharAt(town, 0)) && !BeginsSmall(town);
  }

  bool IsPlace(const NoteWord& word) const {
    const bool is_name =  // "now at Dale View Home", "jetzt im Pflegeheim"
        is_now_ && words_.Has(WordKind::kAt, word.before) &&
        !words_.Has(WordKind::kFormer, word.before);
    const std::string_view both = word.WithBefore();
    const bool tells_address =  // "new address Hill Crest"
        both.find(' ') != both.npos && words_.Has(WordKind::kNow, both) &&
        kernel::IsAnyLetter(kernel::CharAt(word.next, 0));
    const bool tells_name =  // "moved, now Fern Bank"
        has_moved_ && words_.Has(WordKind::kNow, word.before) && !BeginsSmall(word.text);
    if (tells_address || tells_name) return true;
    const std::string_view home = word.behind.substr(0, word.behind.find_first_of(kEndsOfPart));
    const bool is_home =                            // "into Dale View Home since May"
        !words_.Country().number_follows_street &&  // "im Hof links"
        word.before.empty() && words_.Has(WordKind::kAt, word.text) &&
        !words_.Has(WordKind::kFormer, word.text) && home.find(' ') != home.npos &&
        (words_.NamesHouse(home) || words_.NamesFirm(home)) && !BeginsSmall(home);
    if (is_home) return true;
    const bool is_street =  // "Oak Drive? Oaklands?"
        word.is_asked && words_.Has(WordKind::kType, word.text);
    if (is_name || is_street) return !BeginsSmall(word.text);
    // "or Church St" and "or Dale Cottage", but "or Ann"
    const StreetNames& streets = words_.Streets();
    const bool is_one_word = words_.Country().number_follows_street && streets.HasType(word.next);
    const std::string_view other =
        is_one_word ? word.next : word.behind.substr(0, streets.EndWithin(word.behind));
    const bool corrects_street =  // "its Main St" beside "Main Road"
        (words_.Has(WordKind::kCorrected, word.text) || words_.Has(WordKind::kNow, word.text)) &&
        kernel::IsAnyLetter(kernel::CharAt(other, 0)) && streets.HasType(other) &&
        !kernel::EqualNoCase(streets.InFull(std::string(other)),
                             streets.InFull(std::string(own_street_)));
    const bool begins = word.before.empty() || words_.Has(WordKind::kOr, word.before);
    return !BeginsSmall(other) &&
           (corrects_street || (begins && words_.Has(WordKind::kOr, word.text) &&
                                (streets.HasType(other) || words_.NamesHouse(other))));
  }

  // "be 16 as before", "16 is right" and "16? ask" beside 61
  bool CorrectsNumber(const NoteWord& number) const {
    const std::string_view digits =  // of "moet 21a zijn"
        number.text.substr(0, kernel::SkipWhile(number.text, 0, kernel::IsDigit));
    if (digits.size() + 1 < number.text.size() || digits.empty() || number.text == own_ ||
        own_.empty())
      return false;
    std::string_view rest = number.behind;
    kernel::TakeWord(rest);
    const std::string_view next(number.next.begin(), FirstWord(rest).end());
    return words_.Has(WordKind::kCorrected, next) ||
           (number.is_asked && number.text.size() == own_.size() && !IsYear(number.text)) ||
           (words_.Has(WordKind::kCorrected, number.before) &&
            std::ranges::is_permutation(digits, own_));
  }

  // "not Ashby" beside Ashby, and beside "High Street" the "not St" and the "its Rd"
  bool CorrectsName(const NoteWord& word) const {
    const bool is_denied = words_.Has(WordKind::kNot, word.before);
    const bool is_whole_name = own_street_.find(' ') == own_street_.npos;
    const bool denies_street =  // "nicht Marktallee sondern Bergallee", but "not Faythe Court"
        is_denied && (is_whole_name || has_other_name_) && word.text.size() > 3 &&
        kernel::StartsWithNoCase(own_street_, word.text) &&
        (word.next.empty() || (is_whole_name && BeginsSmall(word.next)));
    if (denies_street) return true;
    const bool ends_note = word.next.empty() || words_.Has(WordKind::kNot, word.next);
    if (!ends_note || !(is_denied || words_.Has(WordKind::kCorrected, word.before))) return false;
    const bool is_town = !BeginsSmall(word.text) && word.text.size() > 2 &&
                         kernel::StartsWithNoCase(own_town_, word.text);  // "not Wex"
    const auto type_of = [this](std::string_view name) {
      return words_.Habits().words.Find(WordKind::kType, name);
    };
    const settings::WordRow *type = type_of(word.text),
                            *own = type_of(kernel::LastWord(own_street_));
    const bool is_type = type != nullptr && own != nullptr && (type == own) == is_denied;
    return is_type || (is_town && is_denied);
  }

  bool IsOther(const NoteWord& number) const {
    const std::string_view before = number.before;
    if (kernel::EqualNoCase(number.text, own_)) {
      const bool follows_other =  // "jetzt Bergstr. 5" beside "Hauptstr. 5"
          words_.Country().number_follows_street && is_told_ && !FollowsOwnStreet(before) &&
          words_.Streets().HasType(before);
      return words_.Has(WordKind::kNot, before) || words_.Has(WordKind::kOr, before) ||
             (!is_known_ && (follows_other || IsInOtherStreet(number)));
    }
    constexpr size_t kMostDigits = 3;  // of most houses
    const bool is_code =               // "code is 1471", but "letters returned, now 14"
        is_elsewhere_ && number.next.empty() && number.text.size() > kMostDigits;
    if (is_code) return false;
    const bool is_asked = number.is_asked && words_.Has(WordKind::kOr, before);  // "2 or 2a?"
    const bool may_be_own = !is_known_ && !is_elsewhere_;
    return is_told_ || is_asked || words_.Has(WordKind::kCorrected, before) ||
           (may_be_own && (HasOwnStreet(number, words_) || FollowsOwnStreet(before))) ||
           ((is_dated_ || may_be_own) && words_.Country().number_follows_street &&
            words_.Streets().HasType(before));
  }

  // "ab 1.9. Hauptstr. 110" beside "Hauptstr. 10"
  bool FollowsOwnStreet(std::string_view before) const {
    const std::string_view street =
        before.substr(0, before.size() - (before.ends_with('.') ? 1 : 0));
    return words_.Streets().IsOneWord(street) && !words_.Streets().IsMereType(street) &&
           kernel::FindNoCase(own_street_, street) != own_street_.npos;
  }

  // "now 14 High Street" beside 14 Mill Road, but not beside "14 High St."
  bool IsInOtherStreet(const NoteWord& number) const {
    constexpr int kMostDifference = 25;  // with a slip
    const auto is_own = [this](std::string_view word) {
      return !words_.Has(WordKind::kType, word) &&
             kernel::AnyWord(own_street_, [word](std::string_view own) {
               return DifferenceOf(word, own) <= kMostDifference;
             });
    };
    return !own_street_.empty() && HasOwnStreet(number, words_) &&
           !kernel::AnyWord(number.behind, is_own);
  }

  bool BeginsWithDate(std::string_view text) const {
    std::string_view day = kernel::TakeWord(text), month = FirstWord(text);
    if (day.ends_with(':')) day.remove_suffix(1);
    if (month.ends_with(':')) month.remove_suffix(1);
    return words_.Has(WordKind::kDate, day) || IsDate(day, words_) ||
           (kernel::AreDigits(day) && words_.Has(WordKind::kDate, month));
  }

  void Learn(const NoteWord& word) {
    const auto has = [&](WordKind kind) { return words_.Has(kind, word.text); };
    const bool tells_now = has(WordKind::kNow) || words_.Has(WordKind::kNow, word.WithBefore());
    // "now living with her son at"
    is_now_ = (tells_now || (is_now_ && BeginsSmall(word.text))) && !word.ends_part;
    const bool begins_with_and = word.before.empty() && has(WordKind::kAnd);  // "and 16"
    const bool is_choice = has(WordKind::kOr) &&  // "14 or 16" beside 14, but "size 10 or 12"
                           (!kernel::HasDigit(word.before) || own_.empty() ||
                            kernel::EqualNoCase(word.before, FirstWord(own_)));
    const bool begins =  // "from March: 14 High Street" and "from 1 Feb: 14 High Street"
        has(WordKind::kAt) && has(WordKind::kFormer) && BeginsWithDate(word.behind);
    has_moved_ |= has(WordKind::kMoved);
    is_told_ = tells_now || begins_with_and || is_choice || begins || has(WordKind::kMoved) ||
               (is_told_ && (is_now_ || !has(WordKind::kFormer)));
    // "ab 1.11. Marktallee 33" and "seit Juli: Marktallee 33", but "bis 1.11." the other was meant
    const bool is_day = kernel::IsDigit(kernel::CharAt(word.text, 0)) &&
                        (word.text.find_first_of("./-") != word.text.npos || IsYear(word.text));
    const bool is_month = has(WordKind::kDate);  // also "per 1 mei: Marktallee 33"
    has_other_name_ = has(WordKind::kNot) && !word.before.empty() && !BeginsSmall(word.before) &&
                      !kernel::EqualNoCase(word.before, own_town_);
    is_dated_ |= ((is_day && BeginsSmall(word.before)) || (is_month && !word.before.empty())) &&
                 !words_.Has(WordKind::kFormer, word.before);
    const bool tells_since =
        is_month && word.before.size() > 0 && !words_.Has(WordKind::kFormer, word.before);
    is_known_ = (is_known_ && !tells_since) || (has(WordKind::kFormer) && !begins) ||
                has(WordKind::kBeside);
    is_elsewhere_ |= has(WordKind::kElsewhere);
  }

  const CountryWords& words_;
  const std::string_view own_, own_street_, own_town_, own_code_;
  bool is_now_ = false, is_told_ = false;  // "now at", and "moved to" or "either"
  bool has_moved_ = false;
  bool is_dated_ = false;        // "since 1/11"
  bool is_elsewhere_ = false;    // "bill to 3 High Street"
  bool has_other_name_ = false;  // "Hillside not"
  bool is_known_ = false;        // "was 3 High Street" and "key at 3 High Street"
};

}  // namespace

bool TellsOtherHouse(std::string_view note, const CountryWords& words, const OwnHouse& own) {
  return OtherHouse(words, own).IsIn(note);
}

bool TellsNobodyIsThere(std::string_view note, const CountryWords& words) {
  for (std::string_view before = note.substr(0, 0); !note.empty();) {
    const NoteWord word(before, note);
    if (words.Has(WordKind::kGone, word.text) || words.Has(WordKind::kGone, word.WithNext()))
      return true;
    before = word.text;
  }
  return false;
}

}  // namespace lldbuild
