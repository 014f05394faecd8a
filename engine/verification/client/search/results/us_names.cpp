/*
 * Turns the coded, capital texts of an address into names in mixed case. The two lookups run first
 * and write the names into the tags, and the case pass then reads the same tags, so that looked-up
 * names are cased as well. The case work is done by MixedCase, which walks a text word by word,
 * asks the data set's lists and then falls back on its own rules. It remembers the words before,
 * so one object serves one text.
 */
#include "engine/verification/client/search/results/us_names.h"

#include "kernel/error.h"
#include "kernel/text/scanning.h"
#include "kernel/text/text.h"

namespace search_client {
namespace {

using kernel::CharAt;

constexpr DDFElementCode kStateName = {datafiles::kPlace, 0, 1},
                         kCounty = {datafiles::kPlace, 1, 0};
constexpr DDFElementCode kMixedCaseElements[] = {
    {datafiles::kOrganisation, 0, 0}, {datafiles::kStreet, 0, 0}, kStateName, kCounty,
    {datafiles::kPlace, 2, 0},        {datafiles::kPlace, 3, 0}};
// These change case only with CompatibilityFormatting; without it the premise texts stay as they
// came.
constexpr DDFElementCode kMixedCasePremises[] = {
    {datafiles::kPremise, 0, 0}, {datafiles::kPremise, 0, 1}, {datafiles::kPremise, 1, 0}};

// What becomes of the letters behind those that a pattern writes itself.
enum class Rest { kUpper, kLower, kCapitalised };

std::string Capitalised(std::string_view word) {
  // The size is tested because substr(1) throws on an empty text, and the text is empty when an
  // open pattern covers the whole word.
  return std::string(word.substr(0, 1)) + kernel::Lower(word.substr(word.empty() ? 0 : 1));
}

// The word is in capitals. A pattern is a whole word, or with "*" its beginning.
std::optional<std::string> ByPattern(std::string_view pattern, std::string_view word, Rest rest) {
  // The letters of the pattern are written as the pattern has them. With "Mc*" and
  // Rest::kCapitalised, "MCDONALD" gives "Mc" and then "Donald".
  const bool is_open = pattern.ends_with('*');
  if (is_open) pattern.remove_suffix(1);
  // A word shorter than the pattern is unequal here, so remove_prefix below has enough letters to
  // drop.
  if (!kernel::EqualNoCase(is_open ? word.substr(0, pattern.size()) : word, pattern))
    return std::nullopt;

  word.remove_prefix(pattern.size());
  return std::string(pattern) + (rest == Rest::kUpper   ? std::string(word)
                                 : rest == Rest::kLower ? kernel::Lower(word)
                                                        : Capitalised(word));
}

std::optional<std::string> SLCApplyCapitalisationPattern(std::span<const std::string> patterns,
                                                         std::string_view word, Rest rest) {
  // The first pattern that fits wins, so the order of the list counts.
  for (const std::string& pattern : patterns) {
    if (auto written = ByPattern(pattern, word, rest)) return written;
  }
  return std::nullopt;
}

class MixedCase {
 public:
  MixedCase(const settings::ClientRecord& record, bool british, const DDFElementCode& element)
      : record_(record), lists_(record.usCapitals), british_(british), element_(element) {}

  std::string Of(std::string_view original) {
    text_ = kernel::Upper(original);
    if (british_) {
      std::ranges::replace_if(
          text_, [](char c) { return c == '"' || c == '`'; }, '\'');
      // The original is read at the index of the copy, which needs both to have the same length.
      for (size_t at = 0; at < text_.size(); ++at) {
        if (original[at] == '|' || original[at] == '\xFF') text_[at] = ' ';
      }
    }

    // The result is a second copy, because the rules look at neighbours in text_ and previous_
    // points into it. The written word is as long as the one it replaces, so positions hold for
    // both.
    std::string mixed = text_;
    // Skips one separator a time; two in a row give an empty word, which leaves previous_ alone.
    // In "ISLE OF PALMS" the words begin at 0, 5 and 8.
    for (start_ = 0; start_ < text_.size(); start_ = end_ + 1) {
      end_ = kernel::SkipWhile(text_, start_, kernel::IsAlnum);
      const std::string_view word = std::string_view(text_).substr(start_, end_ - start_);
      if (word.empty()) continue;
      mixed.replace(start_, word.size(), word.size() == 1 ? Letter(word) : Word(word));
      previous_ = word;
      has_long_word_ = has_long_word_ || word.size() > 1;
    }
    while (british_ && mixed.ends_with(',')) mixed.pop_back();
    return mixed;
  }

 private:
  bool MoreFollows() const { return kernel::HasAlnum(std::string_view(text_).substr(end_)); }
  // For the first word start_ - 1 wraps round to the largest size_t, which lies past the end of
  // the text.
  bool IsGap(size_t at) const {
    return kernel::IsBlankOrEnd(text_, at) || text_[at] == datafiles::kNextItem;
  }

  // The Welsh "y" and "'r" link words.
  std::string Letter(std::string_view letter) const {
    const bool is_link = british_ && has_long_word_ && (letter == "R" || letter == "Y");
    return is_link ? kernel::Lower(letter) : std::string(letter);
  }

  std::optional<std::string> FromLists(std::string_view word) const {
    // Only a word with others on both sides is tried here: "OF" in "ISLE OF PALMS", but not one
    // that begins or ends the text.
    if (!previous_.empty() && MoreFollows() &&
        SLCApplyCapitalisationPattern(lists_.lowerInMiddle, word, Rest::kLower)) {
      return kernel::Lower(word);
    }
    for (const settings::USDependantCapital& entry : record_.dependantCaps) {
      auto written = ByPattern(entry.pattern, word, Rest::kUpper);
      // The pattern alone is not enough; the entry must also be meant for the element being
      // written.
      if (written && kernel::ElementsAgree(entry.element, element_)) return written;
    }
    auto written = SLCApplyCapitalisationPattern(lists_.upperAfter, word, Rest::kUpper);
    if (!written) written = SLCApplyCapitalisationPattern(lists_.lowerAfter, word, Rest::kLower);
    if (!written)
      written = SLCApplyCapitalisationPattern(lists_.firstAfter, word, Rest::kCapitalised);
    return written;
  }

  // "Co-operative", "12 and 14".
  bool IsSmallBritishWord(std::string_view word) const {
    return (word.starts_with("OP") && previous_ == "CO" && CharAt(text_, start_ - 1) == '-') ||
           (word == "AND" && kernel::IsDigit(CharAt(previous_, 0)) && MoreFollows());
  }

  // The lists outrank the rules below. "21ST" has no leading letters and the ending "ST", so it
  // becomes "21st" if that ending is listed. "B2" keeps its capitals, having a digit and at most
  // two letters in front, while "UNIT5" becomes "Unit5".
  std::string Word(std::string_view word) const {
    if (auto written = FromLists(word)) return *written;
    const size_t letters = kernel::SkipWhile(word, 0, kernel::IsAnyLetter);
    const bool has_digit = letters < word.size();
    const bool is_initials = word.size() == 2 && !has_digit && IsGap(start_ - 1) && IsGap(end_);
    if (british_ && is_initials) return std::string(word);
    if (british_ && IsSmallBritishWord(word)) return kernel::Lower(word);

    const std::string_view ending = word.substr(kernel::SkipWhile(word, 0, kernel::IsDigit));
    if (letters == 0 &&
        SLCApplyCapitalisationPattern(lists_.lowerAfterDigits, ending, Rest::kLower)) {
      return kernel::Lower(word);
    }
    return has_digit && letters <= 2 ? std::string(word) : Capitalised(word);
  }

  const settings::ClientRecord& record_;
  const settings::USCapitals& lists_;
  const bool british_;
  const DDFElementCode element_;
  std::string text_;            // in capitals
  size_t start_ = 0, end_ = 0;  // of the word at hand
  std::string_view previous_;
  bool has_long_word_ = false;
};

// Empty for a code that is not listed.
std::string SLCLookupUSState(const DDFCommonRecord& common, std::string_view code) {
  for (const DDFCommonRecord::State& state : common.usStates) {
    if (kernel::EqualNoCase(state.code, code)) return state.name;
  }
  return {};
}

// The text holds the county's number and its state's code as two sub-items.
std::string SLCLookupUSCounty(const settings::ClientRecord& record, const std::string& text) {
  const int32_t number = kernel::ToLong(datafiles::SubItem(text, 0));
  for (const settings::USCounty& county : record.usCounties) {
    // The number alone does not settle the county; the state must agree too, in the same case. If
    // none fits, the text is returned as it was.
    if (county.number == number && county.state == datafiles::SubItem(text, 1)) return county.name;
  }
  return text;
}

}  // namespace

std::string SLCUSCaseProcessing(const settings::ClientRecord& record, std::string_view language,
                                std::string_view text, const DDFElementCode& element) {
  KXAllocating what("Unable to carry out US case processing");
  return MixedCase(record, language == "044", element).Of(text);
}

void SLCTranslateUSNames(const ClientSettings& settings, LL2Data& data) {
  KXAllocating what("SLC: Unable to translate US state name");
  // Both lookups must come before the case pass: that could make "Ny" of the state's code in the
  // county text, which would then match no county.
  if (LL2Tag* state = LL2FindTag(data, kStateName)) {
    state->sTagData = SLCLookupUSState(*settings.common, state->sTagData);
  }
  if (LL2Tag* county = LL2FindTag(data, kCounty)) {
    county->sTagData = SLCLookupUSCounty(*settings.record, county->sTagData);
  }

  auto mix_case = [&](const DDFElementCode& element) {
    if (LL2Tag* tag = LL2FindTag(data, element)) {
      tag->sTagData =
          SLCUSCaseProcessing(*settings.record, settings.language, tag->sTagData, element);
    }
  };
  std::ranges::for_each(kMixedCaseElements, mix_case);
  if (settings.CompatibilityFormatting) std::ranges::for_each(kMixedCasePremises, mix_case);
}

}  // namespace search_client
