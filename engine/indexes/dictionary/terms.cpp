#include "engine/indexes/dictionary/terms.h"

#include <algorithm>
#include <span>
#include <utility>

#include "engine/datafiles/records/element_data.h"
#include "engine/indexes/dictionary/edit_distance.h"
#include "engine/indexes/dictionary/term_words.h"
#include "engine/indexes/given_names.h"
#include "kernel/error.h"
#include "kernel/text/characters.h"
#include "kernel/text/scanning.h"
#include "kernel/text/text.h"

namespace dictionary {
namespace {

class TermReader {
 public:
  TermReader(const Dictionary& dictionary, const TermWords& term, const TermRules& rules,
             std::vector<BKSDictTerm>& readings)
      : dictionary_(dictionary),
        words_(term.words),
        is_open_(term.is_open),
        rules_(rules),
        readings_(readings),
        has_initials_(rules.initials_stand_for_names && !is_open_ &&
                      std::ranges::any_of(
                          words_, [&](const TermWord& word) { return MayBeInitial(word.text); })),
        is_named_by_qualifier_(rules.every_qualifier && IsNamedByQualifier()) {}

  void Run() {
    const bool cuts_zip = (rules_.index_flags & kZipPlusFour) != 0 && words_.size() == 1;
    if (cuts_zip && IsZipPlusFour(words_[0].number)) {
      const std::string_view zip = words_[0].number;
      Add({.name = std::string(zip.substr(0, 5)), .aside = zip.substr(zip.size() - 4)});
    }
    // A list may have both as one postcode, too.
    ReadOn(0, {});
  }

 private:
  // A term full of qualifiers has more readings than could ever be tried.
  static constexpr unsigned kMostAttempts = 2 * kMostTerms;

  struct Reading {
    std::string name = {};
    std::string with_initials = {};  // the name, "v*hugo"; empty where no rule asks for it
    std::string qualifiers = {};     // from the separator on
    std::string_view aside = {};
    unsigned errors = 0;
    bool leaves_word_out = false;
    bool has_qualifier = false;      // even one that is dropped
    bool has_word_in_place = false;  // that could be a qualifier
    bool ends_with_aside = false;
    bool ends_with_name = false;  // and not with its type
    bool ends_with_initial = false;
  };

  bool IsFull() const {
    return attempts_ >= kMostAttempts || readings_.size() >= rules_.most_readings;
  }

  void ReadOn(size_t next, Reading reading) {
    for (; next < words_.size(); ++next) {
      if (IsFull() || !TryQualifiers(next, reading)) return;
      if (words_.size() > 1 && !words_[next].number.empty() && TakeNumber(next, reading)) continue;
      AddSpeltOut(next, reading.name);
      reading.ends_with_name = true;
      if (has_initials_) AddPerhapsInitial(words_[next].text, reading);
      reading.has_word_in_place |= words_[next].IsQualifier();
    }
    Add(reading);
  }

  // The N of "N Main St" in full, or nothing.
  std::string_view DirectionInFull(std::string_view word) const {
    const settings::WordRow* row =
        rules_.habits != nullptr ? rules_.habits->words.Find(settings::WordKind::kDirection, word)
                                 : nullptr;
    return row != nullptr ? std::string_view(row->forms.front()) : std::string_view();
  }

  static bool IsType(const TermWord& word) {
    return std::ranges::any_of(word.qualifiers, [](const BKSQualifierMatch& match) {
      return match.differences == 0 && (match.qualifier->flags & Qualifier::kDropped) == 0;
    });
  }

  // Park Road is also found as a Park of another type, though both of its words are qualifiers. But
  // what ends with "North" is in no North Street.
  bool IsNamedByQualifier() const {
    const settings::Habits* habits = rules_.habits;
    return habits != nullptr && !habits->type_leads && words_.size() > 1 &&
           DirectionInFull(words_.front().text).empty() && std::ranges::all_of(words_, IsType);
  }

  // Follows the readings in which the word is a qualifier. Returns whether it may also be none.
  bool TryQualifiers(size_t at, const Reading& reading) {
    bool may_be_none = true;
    // The S of "7 s*" begins a name and is no South.
    const bool is_begun = is_open_ && at + 1 == words_.size() && words_[at].text.size() == 1;
    if (is_begun) return true;
    for (const BKSQualifierMatch& match : words_[at].qualifiers) {
      if (!BKSApplyQualifier(match, at, reading)) continue;
      const uint8_t flags = match.qualifier->flags;
      const bool is_dropped = (flags & Qualifier::kDropped) != 0;
      const bool is_nested = reading.has_qualifier || !reading.aside.empty();
      const bool more_follows = at + match.words < words_.size();
      // "l eglise" is one word in the dictionary, "leglise".
      const bool is_elided = is_dropped && match.qualifier->text.size() == 1;
      if (is_elided && more_follows) continue;
      const bool is_doubtful = (flags & Qualifier::kOptional) != 0 || match.differences > 0 ||
                               match.words > 1 ||
                               ((flags & Qualifier::kNeverFirst) != 0 && is_nested && more_follows);
      // The dictionary has "de la Paix" as it is and as "Paix", but not as "la Paix". "NY Route 22"
      // has to be NY 22 too.
      const bool is_asked =
          rules_.every_qualifier && match.words == 1 && !(at == 0 && is_named_by_qualifier_);
      if (!is_doubtful || is_asked || (is_dropped && reading.has_qualifier)) {
        may_be_none = false;
      }
    }
    return may_be_none;
  }

  bool BKSApplyQualifier(const BKSQualifierMatch& match, size_t at, const Reading& before) {
    const Qualifier& qualifier = *match.qualifier;
    const bool is_misplaced =
        ((qualifier.flags & Qualifier::kOnlyFirst) != 0 && !before.name.empty()) ||
        ((qualifier.flags & Qualifier::kNeverFirst) != 0 && before.name.empty() &&
         !before.has_qualifier);
    const bool is_dropped = (qualifier.flags & Qualifier::kDropped) != 0;
    // "Lac" is no misspelt "la".
    if (is_dropped && (match.differences > 0 || before.has_word_in_place)) return false;
    // No name ends so: "rue albert du" is still being typed.
    const bool is_last = at + match.words == words_.size();
    if (is_dropped && is_last && !before.name.empty()) return false;
    // "Avenue du Square" would be left without a name, and be all that "avenue" finds.
    const bool is_behind_type = before.name.empty() && !before.qualifiers.empty();
    if (is_dropped && is_behind_type && OnlyTypesFollow(at)) return false;
    if (is_misplaced || before.errors + match.differences > rules_.differences) return false;
    // "the avnue loxley" is no Loxley Avenue, but "omunt philo raod" has its type at the end.
    const bool is_like_type =
        before.name.empty() && match.differences > 0 &&
        DirectionInFull(qualifier.replacement).empty() &&
        std::ranges::all_of(std::span(words_).subspan(at + match.words),
                            [](auto& word) { return word.qualifiers.empty(); });
    if ((is_behind_type || is_like_type) && rules_.differences > 0 &&
        EndsStreetAt(at + match.words))
      return false;

    Reading reading = before;
    reading.errors += match.differences;
    reading.has_qualifier = true;
    reading.ends_with_name = false;
    reading.leaves_word_out |= is_dropped;
    if (!is_dropped) AddQualifier(qualifier.replacement, reading);
    ReadOn(at + match.words, std::move(reading));
    return true;
  }

  bool OnlyTypesFollow(size_t at) const {
    const std::span following = std::span(words_).subspan(at + 1);
    return !following.empty() && IsType(following.back()) &&
           std::ranges::all_of(following, &TermWord::IsQualifier);
  }

  // The Whaf of "whaf road anytown" is its street's name, and no Wharf in front of Anytown Road.
  // But "us rotue 5 s" is a highway.
  bool EndsStreetAt(size_t next) const {
    const settings::Habits* habits = rules_.habits;
    return habits != nullptr && !habits->type_leads && next < words_.size() &&
           words_[next].number.empty() && !IsType(words_[next]);
  }

  void AddQualifier(std::string_view text, Reading& reading) const {
    if (reading.qualifiers.empty()) reading.qualifiers = kSeparator;
    AppendMapped(dictionary_.map, text, reading.qualifiers);
  }

  // Follows the reading in which the number is a house's. Returns whether, in the other one, it
  // has joined the qualifiers.
  bool TakeNumber(size_t at, Reading& reading) {
    const TermWord& word = words_[at];
    const bool is_last = at + 1 == words_.size();
    const bool may_be_aside = (at == 0 || (is_last && !word.ends_road)) && reading.aside.empty();
    if (may_be_aside && rules_.sets_numbers_aside) {
      Reading without = reading;
      without.aside = word.number;
      without.ends_with_aside = is_last;
      ReadOn(at + 1, std::move(without));
    }
    const bool joins = reading.qualifiers.empty()
                           ? (dictionary_.flags & kNumbersStay) == 0
                           : (dictionary_.flags & kNumbersAfterQualifiers) != 0 && is_last;
    if (!joins || !kernel::HasDigit(word.number)) return false;
    AddQualifier(word.text, reading);
    return true;
  }

  // "V", "Ch" or the "JJ" of "J.J. Rousseau". Where directions lead, the N of "N Main St" is North.
  bool MayBeInitial(std::string_view word) const {
    const bool is_code = (rules_.index_flags & kShortWordsAreCodes) != 0 &&
                         (word.size() > 1 || !DirectionInFull(word).empty());
    return !is_code && indexes::MayBeShortName(word);
  }

  void AddPerhapsInitial(std::string_view word, Reading& reading) const {
    reading.ends_with_initial = MayBeInitial(word);
    for (const char letter : word) {
      reading.with_initials += letter;
      if (reading.ends_with_initial) reading.with_initials += '*';
    }
  }

  // The N of "N Main St" is North where directions lead.
  void AddSpeltOut(size_t at, std::string& name) const {
    const bool may_lead = at == 0 && words_.size() > 1 && (rules_.index_flags & kCompassWords) != 0;
    const std::string_view full = may_lead ? DirectionInFull(words_[at].text) : "";
    if (full.empty()) {
      name += words_[at].text;
    } else {
      AppendMapped(dictionary_.map, full, name);
    }
  }

  void Add(const Reading& reading) {
    if (IsFull()) return;
    ++attempts_;
    const bool is_prefix =
        is_open_ && !reading.ends_with_aside &&
        (reading.qualifiers.empty() || (rules_.type_may_lead && reading.ends_with_name));
    // The name of "r. vol*" goes on in front of its type: "vol*|rue".
    const bool goes_on_inside = is_prefix && !reading.qualifiers.empty();
    BKSDictTerm term{reading.name + (goes_on_inside ? "*" : "") + reading.qualifiers,
                     reading.aside};
    if (term.text.empty() || MistakesHouse(reading)) return;
    term.text.resize(std::min(term.text.size(), kLongestTerm - 1));
    term.differences = static_cast<uint8_t>(DifferencesLeft(reading, term.text.size()));
    term.qualifier_errors = static_cast<uint8_t>(reading.errors);
    term.type_leads = reading.ends_with_name && !reading.qualifiers.empty();
    const bool is_house =
        LeadingNumber(reading) == Number::kHouse && reading.name == words_.front().text;
    term.with_reserve = !is_prefix && !is_house;
    if (is_prefix || !reading.qualifiers.empty()) term.text += '*';

    Keep(std::move(term));
    AddWithInitials(reading);
  }

  // "4 2nd St" is not in 42nd St, nor is the 75018 of "75018 75" a house in the department 75.
  bool MistakesHouse(const Reading& reading) const {
    const std::string &name = reading.name, &house = words_.front().text;
    const bool has_type = !reading.qualifiers.empty() || reading.has_word_in_place;
    if (!has_type) {
      return reading.aside.size() > name.size() && std::ranges::all_of(name, kernel::IsDigit);
    }
    return reading.aside.empty() && rules_.sets_numbers_aside && kernel::IsDigit(house.front()) &&
           name.starts_with(house) && kernel::IsDigit(kernel::CharAt(name, house.size()));
  }

  // What the digits may be with which a name begins that has a type.
  enum class Number { kNone, kHouse, kRoad };
  Number LeadingNumber(const Reading& reading) const {
    if (reading.qualifiers.empty() || !kernel::IsDigit(kernel::CharAt(reading.name, 0)))
      return Number::kNone;
    if (std::ranges::any_of(words_, &TermWord::ends_road)) return Number::kRoad;
    return reading.name.starts_with(words_.front().text) ? Number::kHouse : Number::kNone;
  }

  // How many letters of a text of that length may still be wrong.
  size_t DifferencesLeft(const Reading& reading, size_t length) const {
    const Number number = LeadingNumber(reading);
    // Highway 1 is not Highway 12, but "Main St Hwy 12" may be Main St.
    if (number == Number::kRoad) return 0;
    size_t most = rules_.differences - reading.errors;
    // What was allowed for "VT 05478" would make of "vt" every short word there is.
    if (!reading.aside.empty()) most = std::min(most, length / 2);
    // Nor has "paix" all the differences of "de la paix".
    if (reading.leaves_word_out) {
      most = std::min(most, std::max<size_t>(reading.name.size() / 3, 1));
    }
    // The house of "5 Pine Ave" is not in 5th Ave, nor that of "42 Lake St" in 42nd St.
    if (number == Number::kHouse) {
      const size_t letters = reading.name.size() - words_.front().text.size();
      if (letters + reading.errors > 0) most = std::min(most, (letters + 1) / 2);
    }
    return most;
  }

  void AddWithInitials(const Reading& reading) {
    // Somebody's initial is never the last word of the name, and VT Route 15 is named after nobody.
    // Nor is "B & M Retail", which lacks the type that streets have.
    const bool is_street = reading.errors == 0 && (!reading.qualifiers.empty() ||
                                                   dictionary_.qualifier_trie.bytes.empty());
    const bool has_initials = is_street && reading.with_initials.find('*') != std::string::npos &&
                              !kernel::HasDigit(reading.with_initials);
    if (!has_initials || reading.ends_with_initial) return;
    Keep({.text =
              reading.with_initials + reading.qualifiers + (reading.qualifiers.empty() ? "" : "*"),
          .non_indexed_word = reading.aside,
          .qualifier_errors = static_cast<uint8_t>(reading.errors + 1)});
  }

  void Keep(BKSDictTerm term) {
    const auto same = std::ranges::find_if(readings_, [&](const BKSDictTerm& known) {
      return known.text == term.text && known.non_indexed_word == term.non_indexed_word;
    });
    if (same == readings_.end()) {
      readings_.push_back(std::move(term));
    } else if (term.qualifier_errors < same->qualifier_errors) {
      *same = std::move(term);
    }
  }

  const Dictionary& dictionary_;
  const std::vector<TermWord>& words_;
  const bool is_open_;
  const TermRules& rules_;
  std::vector<BKSDictTerm>& readings_;
  const bool has_initials_;
  const bool is_named_by_qualifier_;
  unsigned attempts_ = 0;
};

bool BKSMatchTemplate(const Dictionary& dictionary, std::string_view text) {
  if (dictionary.templates.empty()) return true;
  std::string shape;
  for (const char c : text) {
    if ((dictionary.flags & kRawTemplates) != 0 || c == '?') {
      shape += c;
    } else if (kernel::IsAlnum(c)) {
      shape += kernel::IsDigit(c) ? 'N' : 'A';
    }
  }
  return std::ranges::any_of(dictionary.templates, [&](const std::string& wanted) {
    return BKSEditDistance(shape, wanted) <= 1;
  });
}

bool Admits(const Dictionary& dictionary, std::span<const FilterElement> filter) {
  auto agree = [](uint8_t a, uint8_t b) {
    return a == b || a == FilterElement::kAny || b == FilterElement::kAny;
  };
  auto same_element = [&](const FilterElement& a, const FilterElement& b) {
    return agree(a.object, b.object) && agree(a.level, b.level) && agree(a.tag, b.tag);
  };
  return filter.empty() ||
         std::ranges::find_first_of(filter, dictionary.elements, same_element) != filter.end();
}

std::string_view TextFor(const Dictionary& dictionary, std::string_view text) {
  return text.substr((dictionary.flags & kForKeywords) != 0 ? 1 : 0, kLongestTerm);
}

// A person is known by each of several names.
KXStatus PrepareEachWord(const Dictionary& dictionary, std::string_view text,
                         const TermRules& rules, std::vector<BKSDictTerm>* readings) {
  constexpr size_t kLongestName = 39;
  for (auto start = text.begin(); start != text.end();) {
    start = std::find_if(start, text.end(), kernel::IsAlnum);
    const std::string_view word(start, std::find_if_not(start, text.end(), kernel::IsAlnum));
    RETURN_IF_ERROR(BKSPrepareTermWords(dictionary, word.substr(0, kLongestName), rules, readings));
    start += static_cast<ptrdiff_t>(word.size());
  }
  return 0;
}

}  // namespace

KXStatus BKSPrepareTermWords(const Dictionary& dictionary, std::string_view text,
                             const TermRules& rules, std::vector<BKSDictTerm>* readings) {
  // More than most terms have. Getting a block of over a kilobyte, as growing does, takes longer
  // than all readings together.
  constexpr size_t kAmple = 1000 / sizeof(BKSDictTerm);
  KXAllocating what("BKS: unable to create search terms");
  readings->reserve(kAmple);
  TermWords term = SplitTerm(dictionary.map, text, rules.habits);
  if (rules.with_qualifiers) {
    RETURN_IF_ERROR(BKSSearchQualifiers(dictionary, rules.misspelt_qualifiers, term.words));
  }
  TermReader(dictionary, term, rules, *readings).Run();
  return 0;
}

const Dictionary* ChooseDictionary(const BKSIndexFile& file, const BKSSearchTerm& term) {
  const bool is_keyword = term.text.size() > 1 && term.text.front() == '*';
  if (term.text.empty()) return nullptr;
  for (const Dictionary& dictionary : file.dictionaries) {
    const bool takes_it = is_keyword == ((dictionary.flags & kForKeywords) != 0) &&
                          Admits(dictionary, term.filter) &&
                          BKSMatchTemplate(dictionary, TextFor(dictionary, term.text));
    if (takes_it) return &dictionary;
  }
  return nullptr;
}

KXStatus BKSBuildTerms(const Dictionary& dictionary, const BKSSearchTerm& term, TermRules rules,
                       bool matching_engine_search, std::vector<BKSDictTerm>* readings) {
  auto has_numbers = [](const FilterElement& element) {
    return element.object == datafiles::kPremise || element.object == datafiles::kPoBox;
  };
  const std::string_view text = TextFor(dictionary, term.text);
  const bool is_person = !term.filter.empty() && term.filter.front().object == datafiles::kName;
  rules.sets_numbers_aside = matching_engine_search || term.filter.empty() ||
                             std::ranges::any_of(term.filter, has_numbers);
  rules.with_qualifiers = !is_person;
  // What somebody types may be there as it stands, which the first search tells.
  rules.initials_stand_for_names = (matching_engine_search || rules.differences > 0) && !is_person;
  rules.type_may_lead = (term.flags & kTypeMayLead) != 0;
  RETURN_IF_ERROR(BKSPrepareTermWords(dictionary, text, rules, readings));
  rules.with_qualifiers = true;
  return is_person ? PrepareEachWord(dictionary, text, rules, readings) : 0;
}

}  // namespace dictionary
