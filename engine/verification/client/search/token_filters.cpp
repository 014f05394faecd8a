/*
 * Rewrites one token by the data set's filters and prepares the texts that are sent for it. A pass
 * holds a copy of the token's text, and each filter works on what the earlier ones have left, so
 * the order of the filters counts. Whenever the text changes, the pass measures it anew and moves
 * the places of the words already written, since the choice of the next filter rests on both. Only
 * then is punctuation cleaned away, and the words' places are carried over to the clean text.
 * Last, a token that may be a PO box is compared with the named kinds of box.
 */
#include "engine/verification/client/search/token_filters.h"

#include <array>

#include "engine/indexes/numbered_roads.h"
#include "engine/tokeniser/country_file.h"
#include "kernel/text/scanning.h"
#include "kernel/text/text.h"

namespace search_client {
namespace {

using kernel::CharAt;
using settings::TextFilter;

// A text of this length or more is left as it is: Fits asks before each replacement, so one
// replacement may still take the text beyond it.
constexpr size_t kLongestFilteredText = 255;
constexpr size_t kShortestFuzzyStreetType = 5;
// A filter's masks have eight bits, those of an element 32. All eight set means every level or
// tag, also those above the eighth.
constexpr uint8_t kEveryFilterBit = 0xFF;

// The place runs from start up to, but not including, end. Digits and letters are views into the
// searched text and hold only until that text changes.
struct VariantPlace {
  size_t start = 0, end = 0;
  std::string_view digits = {}, letters = {};
};

// In PO boxes, points and blanks are optional on both sides: "P.O. Box" is "POBox".
std::optional<VariantPlace> VariantAt(std::string_view text, size_t start, std::string_view variant,
                                      bool dotted) {
  auto is_optional = [](char c) { return c == '.' || c == ' '; };
  VariantPlace place = {start, start};
  size_t& at = place.end;
  for (size_t i = 0; i < variant.size(); ++i) {
    // With "P.O. Box" only the letters P, O, B, O, X are compared. Blanks and points of the text
    // are skipped before each letter but the first, so a place begins at its first letter and
    // leaves out a point behind its last.
    if (dotted && is_optional(variant[i])) continue;
    if (dotted && at > start) at = kernel::SkipWhile(text, at, is_optional);

    const size_t from = at;
    if (variant[i] == '#') {
      at = kernel::SkipWhile(text, at, kernel::IsDigit);
      // A "#" before a blank also takes letters that follow the digits: for "# Box" the text "12A
      // Box" gives the digits "12A".
      if (at > from && CharAt(variant, i + 1) == ' ')
        at = kernel::SkipWhile(text, at, kernel::IsAnyLetter);
      place.digits = text.substr(from, at - from);
    } else if (variant[i] == '$') {
      at = kernel::SkipWhile(text, at, kernel::IsAnyLetter);
      place.letters = text.substr(from, at - from);
    } else if (at < text.size() && kernel::ToUpper(text[at]) == kernel::ToUpper(variant[i])) {
      ++at;
    }
    // Nothing was taken: another letter stands here, or a "#" or "$" found no digit or letter.
    // Each sign needs at least one.
    if (at == from) return std::nullopt;
  }
  // An empty variant, or a dotted one of points and blanks alone, takes no text and is no match.
  return at > start ? std::optional(place) : std::nullopt;
}

ElementMasks MasksOf(const TextFilter& filter) {
  auto widen = [](uint8_t mask) { return mask == kEveryFilterBit ? tokeniser::kEvery : mask; };
  return {filter.object, widen(filter.levelMask), widen(filter.tagMask)};
}

// Filters for streets leave a token alone that can only be a place: "St Albans". Those that write a
// separator part the terms of a single line, and say nothing of a token.
bool FilterSuitsToken(const TextFilter& filter, const TOKToken& token, char separator) {
  if (filter.replacement.find(separator) != std::string::npos) return false;
  const ElementMasks masks = MasksOf(filter);
  const bool is_ruled_out =
      filter.object != datafiles::kPlace && token.determined.IsOnly(datafiles::kPlace);
  // In these three cases the filter's own element must be among the token's user items. In all
  // others the filter may go ahead without them.
  const bool needs_layout =
      token.determined.items.empty() || is_ruled_out || filter.object == datafiles::kName;
  return !needs_layout || masks.TakesOneOf(token.user);
}

// An empty text has no letters, though all_of alone would accept it. The P rule relies on this
// where nothing follows the place.
bool IsLetters(std::string_view text) {
  return !text.empty() && std::ranges::all_of(text, kernel::IsAnyLetter);
}

// The letters of a filter are alternatives: the first whose condition holds lets it apply, and a
// filter without any of them never does.
bool SLCFilterContextOk(const TextFilter& filter, const DDFBrenvikRecord& record,
                        std::string_view text, const VariantPlace& place) {
  auto has = [&](uint32_t flag) { return (filter.flags & flag) != 0; };
  const char after = CharAt(text, place.end);
  const size_t end = place.end + (after == '.' ? 1 : 0);  // "High St."
  const bool is_first = place.start == 0, is_last = end == text.size();
  // For a place at 0 the index wraps to the largest size_t, so this counts on CharAt to answer for
  // an index outside the text.
  const bool blank_before = kernel::IsSpace(CharAt(text, place.start - 1));
  const bool blank_after = kernel::IsSpace(CharAt(text, end));
  const std::string_view rest = kernel::Trim(text.substr(end));

  // The word must end here: the "St" of "Stone" or "St's" is none.
  if (has(TextFilter::kS) && !kernel::IsAlnum(after) && after != '\'') {
    const char two_before = CharAt(text, place.start - 2);
    // In "12 St Johns" the place starts at 3, with the blank at 2 and the digit at 1, so it stands
    // behind the number.
    const bool follows_number = blank_before && place.start >= 3 &&
                                (kernel::IsSpace(two_before) || kernel::IsDigit(two_before));
    if (is_first || follows_number) return true;
  }
  if (has(TextFilter::kT) && (is_first || blank_before)) return true;
  if (has(TextFilter::kE) && blank_before && (is_last || blank_after)) {
    // An empty rest passes as digits, which is the case of the last word. "High St 12" passes too,
    // and "High St North" if North is a locator, but "High St Flat 3" does not.
    if (std::ranges::all_of(rest, kernel::IsDigit) || IsLocator(record, rest)) return true;
  }
  // In "Avenue Rd West" the rest is "West" and the word before is "Avenue". A rest of two words
  // fails, as its blank is no letter, and so does a word before of fewer than two letters.
  if (has(TextFilter::kP) && blank_before && blank_after && IsLetters(rest)) {
    const size_t word_end = place.start - 1, start = kernel::WordStart(text, word_end);
    if (word_end - start >= 2 && IsLetters(text.substr(start, word_end - start))) return true;
  }
  if (has(TextFilter::kD) && !blank_before && (blank_after || is_last)) return true;
  return has(TextFilter::kM) && blank_before && blank_after;
}

constexpr std::string_view kFrenchTypes[] = {"Rue", "Chemin"};
constexpr std::string_view kFrenchLinks[] = {"de", "du", "des"};

bool IsOneOf(std::span<const std::string_view> words, std::string_view word) {
  return std::ranges::any_of(
      words, [=](std::string_view each) { return kernel::EqualNoCase(each, word); });
}

// A token's text while the filters work on it.
class FilterPass {
 public:
  FilterPass(const ClientSettings& settings, std::string_view text)
      : settings_(settings),
        in_north_america_(settings.Traits().filters_know_every_type),
        text_(text),
        characters_(text) {
    MeasureLastWord();
  }

  // The first filter from there on that may apply, or the number of all filters.
  size_t NextFilter(size_t from) const {
    // These needs run parallel to the token filters: the number found here is used as an index
    // into that list.
    const std::vector<ClientSettings::FilterNeeds>& all = settings_.needs_of_filters;
    const auto may_apply = [has = characters_, types = misspelt_types_](const auto& needs) {
      // A quick test that may let through a filter which then finds no place. The second half is
      // for misspelt types: "Avenxe" has no U, so Avenue would be passed over by its characters
      // alone.
      return has.MayHaveAll(needs.characters) || (needs.street_type & types) != 0;
    };
    return std::find_if(all.begin() + static_cast<std::ptrdiff_t>(from), all.end(), may_apply) -
           all.begin();
  }

  // Works from left to right on every place that fits. Only if there was none is the last word
  // tried as a misspelt street type.
  void Apply(const TextFilter& filter, FilteredToken& result) {
    // "!# Box" is "Box" where no number stands before it.
    std::string_view variant = filter.pattern;
    char forbidden = '\0';
    if (variant.starts_with("!# ") || variant.starts_with("!$ ")) {
      forbidden = variant[1];
      variant.remove_prefix(3);
    }

    bool was_found = false;
    for (size_t at = 0; auto place = SLCFindFilterVariant(filter, variant, at);) {
      const bool applies = !Follows(forbidden, *place) && Fits(filter, *place);
      // Goes on behind what was written, so that a replacement which contains its own variant, as
      // Street contains St, is not taken up again. After a place that does not fit, the search
      // moves on by one character.
      at = applies ? Replace(filter, *place, result) : place->start + 1;
      was_found = was_found || applies;
    }
    if (was_found || misspelt_types_ == 0) return;
    if (const auto place = MisspeltStreetType(filter); place && Fits(filter, *place)) {
      Replace(filter, *place, result);
      result.fuzzy_street = true;
    }
  }

  const std::string& Text() const { return text_; }
  std::vector<protocol::ReplacedWord>& Words() { return words_; }

  // Leaves out the characters that filters wrote: "12 High Street" with a word at 8 of length 6
  // gives "12 High " and cleaning drops the last blank. The whole text stays if an S or T filter
  // has applied and the record asks for full strings.
  std::string BareText() const {
    if (has_full_form_ && settings_.record->typedownFullString) return text_;
    std::string bare;
    for (size_t at = 0; at < text_.size(); ++at) {
      if (!IsWritten(at, at + 1)) bare += text_[at];
    }
    return bare;
  }

 private:
  std::optional<VariantPlace> SLCFindFilterVariant(const TextFilter& filter,
                                                   std::string_view variant, size_t from) const {
    // Asked again at each search, because a replacement by this same filter may have removed the
    // characters it needs.
    if (!characters_.MayHaveAll(filter.needs)) return std::nullopt;
    // Most filters fail at their first letter, everywhere.
    const char first = kernel::ToUpper(CharAt(variant, 0));
    // A variant that begins with "#", "$" or another sign has no letter to compare, and is tried
    // at every position.
    const bool begins_with_letter = kernel::IsLetter(first);
    for (size_t at = from; at < text_.size(); ++at) {
      if (begins_with_letter && kernel::ToUpper(text_[at]) != first) continue;
      if (auto place = VariantAt(text_, at, variant, filter.object == datafiles::kPoBox))
        return place;
    }
    return std::nullopt;
  }

  bool Follows(char run, const VariantPlace& place) const {
    if (run == '\0' || !kernel::IsSpace(CharAt(text_, place.start - 1))) return false;
    const size_t end = place.start - 1;
    if (run == '$') return kernel::IsAnyLetter(CharAt(text_, end - 1));
    // The number may have letters behind it: in "12A Box" the A is skipped and the 2 is found, so
    // "!# Box" leaves this Box alone.
    return kernel::IsDigit(
        CharAt(text_, kernel::SkipBackWhile(text_, end, kernel::IsAnyLetter) - 1));
  }

  bool IsStreetType(std::string_view word) const {
    return settings::HasWord(settings_.shared->streetDesc.plain, word) ||
           std::ranges::any_of(settings_.filters->filters, [&](const TextFilter& filter) {
             return filter.object == datafiles::kStreet &&
                    kernel::EqualNoCase(filter.pattern, word);
           });
  }

  // Has to run after every change of the text, as the last word's length and the possible types
  // are both kept from here.
  void MeasureLastWord() {
    last_word_ = text_.size() - kernel::WordStart(text_, text_.size());
    misspelt_types_ = 0;
    // Of "31 Allen" that is the name, and no Alley.
    const std::string_view before = std::string_view(text_).substr(0, text_.size() - last_word_);
    // More than one letter is asked for, so that the A of "31A Allen" does not pass for a street's
    // name.
    const bool has_name = std::ranges::count_if(before, kernel::IsAnyLetter) > 1;
    const bool may_end_misspelt = in_north_america_ && has_name &&
                                  kernel::IsDigit(CharAt(text_, 0)) &&
                                  last_word_ >= kShortestFuzzyStreetType;
    if (!may_end_misspelt) return;
    // One wrong, lost or added letter changes the length by one at most. "Stret" has 5 letters, so
    // types of 5 and 6 are possible, and Street has 6; types shorter than 5 are left out.
    for (size_t length = std::max(last_word_ - 1, kShortestFuzzyStreetType);
         length <= last_word_ + 1; ++length) {
      misspelt_types_ |= ClientSettings::LengthBit(length);
    }
  }

  // "12 Main Stret": the last word, one letter off. But a Valley is no misspelt Alley.
  std::optional<VariantPlace> MisspeltStreetType(const TextFilter& filter) const {
    const bool is_type =
        (filter.flags & TextFilter::kE) != 0 && filter.object == datafiles::kStreet;
    const uint64_t length = ClientSettings::LengthBit(filter.pattern.size());
    // Bits are set only when the last word has at least five characters, so the typed word below
    // is not empty and has a front and a back.
    if (!is_type || (length & misspelt_types_) == 0) return std::nullopt;
    const size_t start = text_.size() - last_word_;
    const std::string typed = kernel::Upper(std::string_view(text_).substr(start));
    const std::string type = kernel::Upper(filter.pattern);
    // A slip changes the first letter or the last, not both.
    const bool may_be_it = typed.front() == type.front() || typed.back() == type.back();
    // A typed word that is itself a known street type stays as it is, however near it is to
    // another.
    return may_be_it && kernel::EditDistance(typed, type) <= 1 && !IsStreetType(typed)
               ? std::optional(VariantPlace{start, text_.size()})
               : std::nullopt;
  }

  bool IsWritten(size_t start, size_t end) const {
    return std::ranges::any_of(words_, [&](const protocol::ReplacedWord& word) {
      // Two half-open ranges overlap if each starts before the other ends. A place that only
      // touches a written word is free.
      return start < size_t{word.position} + word.length && word.position < end;
    });
  }

  // "12 Rue Haute" and "Avenue du Parc": the type is that in front.
  bool IsFrenchStreet() const {
    std::string_view rest = text_;
    std::string_view type = kernel::TakeWord(rest);
    // A house number in front is passed over: "12 Rue Haute" gives "12" first and then "Rue".
    if (kernel::HasDigit(type)) type = kernel::TakeWord(rest);
    return IsOneOf(kFrenchTypes, type) ||
           (IsOneOf(kFrenchLinks, kernel::TakeWord(rest)) && IsStreetType(type));
  }

  // A town may be called Sample Falls: without a house number, only the usual types make a street.
  bool MayBeTown(const TextFilter& filter, std::string_view word_before) const {
    if (!in_north_america_ || filter.object != datafiles::kStreet ||
        (filter.flags & TextFilter::kE) == 0 || kernel::HasDigit(text_)) {
      return false;
    }
    const settings::Words& types = settings_.shared->streetDesc.plain;
    // One usual type is enough to settle that this is a street, whether it is the filter's own
    // pattern or the word before the place.
    return !settings::HasWord(types, filter.pattern) && !settings::HasWord(types, word_before) &&
           !IsFrenchStreet();
  }

  // "5 Rue du Village" ends in a name, not in the type that an English street may have there. But
  // "Rue des Pins Ouest" ends in a direction, as "Rue du Nord" does not.
  bool EndsInName(const TextFilter& filter, std::string_view word_before) const {
    // A filter that also has S is not held back here, since its word may stand in front of the
    // name as well.
    const bool is_end = filter.object == datafiles::kStreet &&
                        (filter.flags & (TextFilter::kE | TextFilter::kS)) == TextFilter::kE;
    if (!in_north_america_ || !is_end || !IsFrenchStreet()) return false;
    const bool is_direction =
        std::ranges::any_of(settings_.filters->locators, [&](const settings::Locator& locator) {
          return kernel::EqualNoCase(locator.second, filter.replacement);
        });
    // The word before decides for a direction: "Pins" before Ouest leaves it a direction, "du"
    // before Nord makes it part of the name.
    return !is_direction || IsOneOf(kFrenchTypes, word_before) ||
           IsOneOf(kFrenchLinks, word_before);
  }

  // The CR of "CR 7" is a County Road's, and no Crescent.
  bool IsOtherRoad(const TextFilter& filter, const VariantPlace& place) const {
    const settings::Habits& habits = *settings_.habits;
    // In "CR 7" the place ends at 2 and the next character that is no blank is the 7 at 3. Without
    // a number behind it, a place is never held back here.
    const size_t next = kernel::SkipBlanks(text_, place.end);
    return filter.object == datafiles::kStreet && kernel::IsDigit(CharAt(text_, next)) &&
           !habits.words.Has(settings::WordKind::kNumberedRoad, filter.replacement) &&
           indexes::EndsInNumberedRoad(habits, std::string_view(text_).substr(0, place.end));
  }

  // What one filter has written, no other takes up: the St of Street.
  bool Fits(const TextFilter& filter, const VariantPlace& place) const {
    // Each test may refuse the place, and all are made on the text as it stands now, with the
    // words of earlier filters in it.
    const std::string_view before = kernel::Trim(std::string_view(text_).substr(0, place.start));
    const std::string_view word_before = kernel::LastWord(before);
    // "Box 5 Anytown" has the town too.
    const bool is_whole = filter.object != datafiles::kPoBox || place.end == text_.size();
    return text_.size() < kLongestFilteredText && is_whole && !IsWritten(place.start, place.end) &&
           SLCFilterContextOk(filter, *settings_.filters, text_, place) &&
           !MayBeTown(filter, word_before) && !EndsInName(filter, word_before) &&
           !IsOtherRoad(filter, place);
  }

  // Returns the end of what was written.
  size_t Replace(const TextFilter& filter, const VariantPlace& place, FilteredToken& result) {
    // The new form is built before the text is changed, because the place's digits and letters are
    // views into that text.
    std::string form;
    for (char c : filter.replacement) {
      form += c == '#' ? place.digits : c == '$' ? place.letters : std::string_view(&c, 1);
    }
    // For "12 High St" the place starts at 8 and is 2 long. "Street" has 6 letters, so what was
    // written ends at 14.
    const size_t old_length = place.end - place.start, end = place.start + form.size();
    text_.replace(place.start, old_length, form);
    // Both must follow the new text before another filter is chosen or fitted.
    characters_ = settings::CharacterSet(text_);
    MeasureLastWord();
    for (protocol::ReplacedWord& word : words_) {
      // Words in front of the place keep their positions, and those behind it move by the
      // difference in length. None overlaps it, as Fits has seen to that.
      if (word.position < place.end) continue;
      word.position = static_cast<uint16_t>(word.position - old_length + form.size());
    }
    // The words are kept in the order in which filters wrote them, which need not be their order
    // in the text.
    words_.push_back(
        {static_cast<uint16_t>(place.start), static_cast<uint16_t>(form.size()), form});

    if (!result.element) result.element = MasksOf(filter);
    if ((filter.flags & (TextFilter::kS | TextFilter::kT)) != 0) has_full_form_ = true;
    return end;
  }

  const ClientSettings& settings_;
  const bool in_north_america_;
  std::string text_;
  settings::CharacterSet characters_;
  size_t last_word_ = 0;  // its length
  // The lengths of street types that it may be with one letter wrong, where it follows a number.
  uint64_t misspelt_types_ = 0;
  std::vector<protocol::ReplacedWord> words_;
  bool has_full_form_ = false;
};

// Punctuation becomes blanks, and accented letters become plain ones.
std::string SLCCleanPunctuation(const ClientSettings& settings, std::string_view text) {
  const char separator = settings.filters->itemSeparator;
  std::string clean;
  for (char c : text) {
    const char last = CharAt(clean, clean.size() - 1);
    // A separator takes the place of a blank or separator just before it. If it is a comma, "High
    // St , Leeds" becomes "High St, Leeds".
    if (c == separator && (last == ' ' || last == separator)) {
      clean.back() = c;
    } else if (kernel::IsAlnum(c) || c == separator ||
               kernel::IsAmong(c, settings.kept_punctuation)) {
      // Any run of other characters gives a single blank, and none at the beginning.
      clean += c;
    } else if (!clean.empty() && last != ' ') {
      clean += ' ';
    }
  }
  clean.resize(
      kernel::SkipBackWhile(clean, clean.size(), [](char c) { return c == ' ' || c == ','; }));
  if (!kernel::HasAccents(clean)) return clean;
  return kernel::Fold(0, settings.common->language, clean);
}

// The engine finds the replaced words by their places, which cleaning has moved.
void MoveWordsToCleanText(const ClientSettings& settings, std::string_view text,
                          std::vector<protocol::ReplacedWord>& words) {
  // The text must be the one from before cleaning, in which the positions hold. Cleaning it up to
  // the word's end shows where the word ends now: in "12. High Street" the word at 9 ends at 15,
  // and if points are not kept the clean text ends at 14, so the word moves to 8.
  for (protocol::ReplacedWord& word : words) {
    const size_t end =
        SLCCleanPunctuation(settings, text.substr(0, word.position + word.length)).size();
    word.text = SLCCleanPunctuation(settings, word.text);
    // The length is held to the end, or the subtraction below would fall under zero and wrap.
    word.length = static_cast<uint16_t>(std::min(word.text.size(), end));
    word.position = static_cast<uint16_t>(end - word.length);
  }
}

// Up to the first word that has a digit or other punctuation than points.
std::string_view LeadingWords(std::string_view text) {
  // The word with the odd character is dropped whole: "RMB 0012" and "RMB A12" both give "RMB".
  const size_t odd = kernel::SkipWhile(
      text, 0, [](char c) { return kernel::IsAnyLetter(c) || c == '.' || c == ' '; });
  return kernel::Trim(text.substr(0, odd == text.size() ? odd : kernel::WordStart(text, odd)));
}

// For the kinds of box that the tokeniser has no format for: "RMB 0012" becomes the box 12.
void SLCMatchPOBoxName(const ClientSettings& settings, TOKToken& token, protocol::Token& sent,
                       FilteredToken& result) {
  const std::vector<settings::POBoxName>& names = settings.record->poBoxNames;
  const std::string_view words = LeadingWords(sent.filtered_text);
  for (uint16_t position = 0; position < names.size(); ++position) {
    const std::string_view name = LeadingWords(names[position].name);
    // A name marked as prefix need only begin the words; any other must be equal to them all. The
    // first name that matches settles the matter.
    const std::string_view compared = names[position].prefix ? words.substr(0, name.size()) : words;
    if (name.empty() || !kernel::EqualNoCase(compared, name)) continue;

    // The name's position in the record's list chooses its bit, so the order of that list has a
    // meaning.
    const ElementMasks box = {datafiles::kPoBox, 1, names[position].match | ObjectBit(position)};
    // Tested before anything is removed: if the user items allow no such box, the token and its
    // texts stay as they were.
    if (!token.user.items.empty() && !box.TakesOneOf(token.user)) return;
    token.user.RemoveIf([&](const DDFElementCode& code) { return !box.Takes(code); });
    result.element = box;
    result.box_types = static_cast<uint16_t>(ObjectBit(position));

    // For "RMB 0012" the name takes 3 characters, and the rest without its blank and zeros is
    // "12".
    const std::string_view number = kernel::WithoutZeros(
        kernel::Trim(std::string_view(sent.filtered_text).substr(name.size())));
    sent.text = number;
    // Only the bare text says that the number is missing; the text itself is then empty.
    sent.bare_text = number.empty() ? kBoxWithoutNumberText : number;
    return;
  }
}

}  // namespace

// In "RMB 12 Anytown" the leading words are "RMB", as they stop before the number. That starts at
// 4 and ends at 6, the result. The name must match in full here, also one that is marked as
// prefix.
size_t NamedBoxEnd(const ClientSettings& settings, std::string_view text) {
  const std::string_view words = LeadingWords(text);
  const size_t start = kernel::SkipBlanks(text, words.size()), end = kernel::WordEnd(text, start);
  const bool is_box =
      std::ranges::any_of(settings.record->poBoxNames, [&](const settings::POBoxName& box) {
        return !words.empty() && kernel::EqualNoCase(LeadingWords(box.name), words);
      });
  return is_box && kernel::IsDigit(kernel::CharAt(text, start)) ? end : 0;
}

bool IsLocator(const DDFBrenvikRecord& record, std::string_view text) {
  const std::string key = tokeniser::NameKey(text);
  // An empty key is refused first, since it would equal that of a locator whose word or second
  // text has an empty key too.
  return !key.empty() &&
         std::ranges::any_of(record.locators, [&](const settings::Locator& locator) {
           return key == tokeniser::NameKey(locator.word) ||
                  key == tokeniser::NameKey(locator.second);
         });
}

FilteredToken SLCDetermineTokenObject(const ClientSettings& settings, TOKToken& token,
                                      protocol::Token& sent) {
  const DDFBrenvikRecord& record = *settings.filters;
  FilteredToken result;
  FilterPass pass(settings, token.text);
  const std::vector<TextFilter>& filters = settings.TokenFilters();
  // The next filter is looked for only after this one has run, as its replacement may bring in
  // characters that a later filter needs, or take them away.
  for (size_t i = pass.NextFilter(0); i < filters.size(); i = pass.NextFilter(i + 1)) {
    if (FilterSuitsToken(filters[i], token, record.itemSeparator)) pass.Apply(filters[i], result);
  }

  sent.filtered_text = SLCCleanPunctuation(settings, pass.Text());
  sent.bare_text =
      pass.Words().empty() ? sent.filtered_text : SLCCleanPunctuation(settings, pass.BareText());
  // A name that is left open comes back as it was typed.
  const bool is_name = protocol::ClassOfToken(token.user.mask) == protocol::TokenClass::kName;
  sent.text = record.removePunctuation && !is_name ? sent.filtered_text
                                                   : std::string(kernel::Trim(pass.Text()));
  // This empties the pass's words, so it has to come after the bare text, which is made with them.
  sent.words = std::move(pass.Words());
  // Without cleaning, the words keep the positions that they have in the pass's text.
  if (record.removePunctuation) MoveWordsToCleanText(settings, pass.Text(), sent.words);

  if (token.MayBe(datafiles::kPoBox)) {
    // Decided before the box names are compared, because a match there puts its own element and
    // texts in place of the filter's.
    result.box_wording = result.element && result.element->object == datafiles::kPoBox &&
                         sent.filtered_text != token.text;
    SLCMatchPOBoxName(settings, token, sent, result);
  }
  return result;
}

}  // namespace search_client
