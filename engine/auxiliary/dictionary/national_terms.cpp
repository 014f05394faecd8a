// Where Australians and Americans leave out the comma between two elements.
#include <algorithm>
#include <span>

#include "engine/auxiliary/dictionary/line_terms.h"
#include "engine/framework/base/text_filters.h"
#include "engine/indexes/dictionary/number_tests.h"
#include "kernel/text/scanning.h"
#include "kernel/text/text.h"

namespace single_line {
namespace {

using kernel::CharAt;

constexpr std::string_view kStates = " ACT NSW NT QLD SA TAS VIC WA ";
constexpr std::string_view kSubPremises =
    " Antenna Ant Apartment Apt Barbeque BBQ Berth Brth Block Bl Blck Building Bldg Bungalow Bngw"
    " Cabin Cabn Cage Caravan Cvan Carpark Carp Carspace Cars Club Cottage Ctge Duplex Dup Factory"
    " Fy Farm Flat F Floor FL Garage Grge Hall House Hse Kiosk Ksk Lease Lse Level L Lvl Lobby LB"
    " Location Loc Maisonnette Msnt MB Office Off Penthouse Pths Platform Pf Podium Pd Portion Por"
    " Reserve Rsve Room Rm Section Sec Shed Shop Showroom Shrm Sign Site Stall Sl Store St Studio"
    " Stu Suite Se Tenancy Tncy Tower Twr Townhouse Tnhs Unit U Vault Vlt Villa Vlla Ward Warehouse"
    " We Workshop Wshp Lot ";
constexpr std::string_view kLevels = " Basement B G LG Lot Lobby LB Mezzanine M Rear Rooftop UG ";

bool IsListedIn(std::string_view list, std::string_view word) {
  return kernel::FindNoCase(list, " " + std::string(word) + " ") != std::string_view::npos;
}

class AustralianSplitter {
 public:
  explicit AustralianSplitter(std::string& term) : term_(term) {}

  void Run() {
    while ((start_ = kernel::SkipBlanks(term_, end_)) < term_.size()) {
      if (term_[start_] == ',') {
        end_ = start_ + 1;
        before_ = Word::kNothing;
        continue;
      }
      end_ = std::min(term_.find_first_of(" ,", start_), term_.size());
      const std::string_view word = std::string_view(term_).substr(start_, end_ - start_);
      before_ = BKSNumberGeneric(word) ? TakeNumber(word) : TakeOther(word);
    }
  }

 private:
  enum class Word {
    kNothing,
    kPlain,
    kNumber,
    kLetter,
    kSubPremise,
    kLevel,
    kState,
    kLowerOrUpper,
    kGround
  };

  void CutBefore(size_t word) {
    if (word > 0 && term_[word - 1] == ' ') term_[word - 1] = ',';
  }

  Word TakeNumber(std::string_view number) {
    size_t next = kernel::SkipBlanks(term_, end_);
    if (BKSIsFraction(std::string_view(term_).substr(next))) {
      end_ = kernel::WordEnd(term_, next);
      next = kernel::SkipBlanks(term_, end_);
    }
    const char following = CharAt(term_, next);
    const bool is_last = following == '\0' || following == ',';
    const bool is_postcode = following == '\0' && (number.size() == 3 || number.size() == 4) &&
                             std::ranges::all_of(number, kernel::IsDigit);

    if (before_ == Word::kSubPremise || (before_ == Word::kLevel && kernel::IsDigit(following))) {
      if (!is_last) term_[end_] = ',';
      return Word::kPlain;
    }
    if (before_ == Word::kState && is_postcode) CutBefore(state_);
    if (before_ == Word::kNumber || before_ == Word::kLetter ||
        (before_ == Word::kLevel && !is_last) || (before_ == Word::kState && is_postcode)) {
      CutBefore(start_);
    }
    return Word::kNumber;
  }

  Word TakeOther(std::string_view word) {
    auto is = [&](std::string_view text) { return kernel::EqualNoCase(word, text); };
    switch (before_) {
      case Word::kSubPremise:
        return BKSIsLoneLetter(word) ? Word::kLetter : Word::kPlain;
      case Word::kNothing:
        if (IsListedIn(kSubPremises, word)) return Word::kSubPremise;
        if (IsListedIn(kLevels, word)) return Word::kLevel;
        if (is("ground")) return Word::kGround;
        return is("lower") || is("upper") ? Word::kLowerOrUpper : Word::kPlain;
      case Word::kLowerOrUpper:
        return is("ground") ? Word::kGround : Word::kPlain;
      case Word::kGround:
        return is("floor") ? Word::kLevel : Word::kPlain;
      case Word::kPlain:
        if (!IsListedIn(kStates, word)) return Word::kPlain;
        if (end_ == term_.size()) CutBefore(start_);
        state_ = start_;
        return Word::kState;
      default:
        return Word::kPlain;
    }
  }

  std::string& term_;
  size_t start_ = 0, end_ = 0;  // of the word
  size_t state_ = 0;
  Word before_ = Word::kNothing;
};

// Whether one of the words is a street's type. The first one is only when it is alone: "Esplanade",
// but not "St Kilda".
bool NamesStreet(const DDFBrenvikRecord& record, std::string_view text) {
  const std::string_view words = kernel::Trim(text);
  for (size_t end = 0; end < words.size();) {
    const size_t start = kernel::SkipBlanks(words, end);
    end = kernel::WordEnd(words, start);
    const bool may_be_type = start > 0 || end == words.size();
    if (may_be_type && framework::NamesStreetType(record, words.substr(start, end - start))) {
      return true;
    }
  }
  return false;
}

}  // namespace

void BKCSplitAustralianTerm(std::string& term) { AustralianSplitter(term).Run(); }

std::string WithUnitAtStreet(const DDFBrenvikRecord& record,
                             const house_numbers::TypedNumbers& numbers) {
  using house_numbers::Counts;
  const std::span<const house_numbers::Number> all = numbers.All();
  if (all.size() < 2 || !all[0].word.empty() || all[1].counts != Counts::kHouse) return {};
  const std::string_view typed = numbers.Text();
  const auto start = static_cast<size_t>(all[0].whole.data() - typed.data());
  const auto end = static_cast<size_t>(all[1].whole.data() - typed.data()) + all[1].whole.size();
  const std::string_view both = typed.substr(start, end - start), rest = typed.substr(end);
  const std::string_view name = kernel::Trim(typed.substr(0, start));
  const std::string_view last = name.substr(kernel::WordStart(name, name.size()));
  if (!kernel::HasAlnum(name)) return {};
  if (all[0].counts == Counts::kUnit) {
    if (NamesStreet(record, rest)) return std::string(name).append(",").append(typed.substr(start));
    // "St 2/14" is a store, but "High St 2/14" has a street.
    const bool names_street = last.size() < name.size() && framework::NamesStreetType(record, last);
    if (IsListedIn(kSubPremises, last) && !names_street) return {};
  } else {
    // "High Street 2 14 Sampleton". At the end of a line a postcode may begin.
    const bool has_blank = both.size() == all[0].whole.size() + 1 + all[1].whole.size() &&
                           kernel::HasAlnum(rest) && !NamesStreet(record, rest) &&
                           !BKSMatchPostcodeTemplate(all[1].whole, record.spotPostcode);
    if (!has_blank || !framework::NamesStreetType(record, last)) return {};
  }
  return std::string(both).append(" ").append(name).append(rest);
}

void BKCSplitAtSubPremises(const DDFCommonRecord& common, std::string& term) {
  constexpr size_t kFewestWords = 5, kFirstWord = 3;
  std::vector<size_t> starts;
  for (size_t at = 0; at < term.size(); ++at) {
    if (kernel::StartsWord(term, at)) starts.push_back(at);
  }
  if (starts.size() < kFewestWords || common.subPremiseIds.empty()) return;

  for (size_t at = starts[kFirstWord]; at < term.size(); ++at) term[at] = kernel::ToLower(term[at]);
  for (const size_t start : std::span(starts).subspan(kFirstWord)) {
    auto stands_here = [&](const std::string& name) {
      const char after = CharAt(term, start + name.size());
      return !name.empty() &&
             kernel::StartsWithNoCase(std::string_view(term).substr(start), name) &&
             (after == ' ' || kernel::IsDigit(after));
    };
    for (const std::vector<std::string>& names : common.subPremiseIds) {
      if (std::ranges::any_of(names, stands_here)) term[start - 1] = ',';
    }
  }
}

std::string WithRuralBoxApart(const house_numbers::Habits& habits, std::string_view text) {
  // Behind a word and its number.
  auto end_of = [&](size_t start) {
    const size_t number =
        kernel::SkipBlanks(text, kernel::SkipWhile(text, start, kernel::IsAnyLetter));
    return kernel::SkipWhile(text, number, kernel::IsDigit);
  };
  const size_t end = end_of(0), next = kernel::SkipBlanks(text, end), behind = end_of(next);
  const std::string_view first = text.substr(0, end), second = text.substr(next, behind - next);
  auto is_box = [](std::string_view part) {
    return kernel::StartsWithNoCase(part, "box ") && kernel::IsDigit(part.back());
  };
  const bool has_both = (house_numbers::NamesRoute(habits, first) && is_box(second)) ||
                        (is_box(first) && house_numbers::NamesRoute(habits, second));
  if (!has_both || next == end) return {};
  std::string parts(text);
  parts[end] = ',';
  if (CharAt(text, behind) == ' ') parts[behind] = ',';
  return parts;
}

void SplitAtPostcode(const LineRules& rules, std::string& term) {
  constexpr size_t kMostWords = 2;
  const std::string_view text = term;
  auto is_postcode = [&](std::string_view part) {
    const bool may_be_house = !rules.habits->number_follows_street || !text.starts_with(part);
    return std::ranges::any_of(part, kernel::IsDigit) &&
           (!may_be_house || std::ranges::any_of(part, kernel::IsAnyLetter)) &&
           BKSMatchPostcodeTemplate(part, rules.brenvik->spotPostcode);
  };
  // "9999xa17b" lacks the blank in front of its house.
  constexpr size_t kShortest = 5, kLongest = 8;
  for (size_t house = kShortest; house <= std::min(kLongest, text.size()); ++house) {
    if (!kernel::IsDigit(CharAt(text, house))) continue;
    const std::string_view postcode = text.substr(0, house);
    if (!std::ranges::any_of(postcode, kernel::IsAnyLetter) || !is_postcode(postcode)) continue;
    term.insert(house, ",");
    return;
  }
  // Nor does "rue Haute75011 Paris" have one in front of its postcode.
  constexpr size_t kFewestDigits = 4;
  for (size_t digits = 1; digits < text.size(); ++digits) {
    if (!kernel::IsDigit(text[digits]) || !kernel::IsAnyLetter(text[digits - 1])) continue;
    const std::string_view rest = text.substr(digits, kernel::WordEnd(text, digits) - digits);
    const bool may_be_house = rest.size() < kFewestDigits;
    if (may_be_house || !BKSMatchPostcodeTemplate(rest, rules.brenvik->spotPostcode)) continue;
    term.insert(digits, ",");
    return;
  }
  size_t start = text.size(), end = 0;
  for (size_t words = 0; words < kMostWords; ++words) {
    start = kernel::WordStart(text, kernel::SkipBackWhile(text, start, kernel::IsSpace));
    end = kernel::WordEnd(text, kernel::SkipBlanks(text, end));
    if (start == 0 || end == text.size()) return;
    if (is_postcode(text.substr(start))) {
      term[start - 1] = ',';
      return;
    }
    if (is_postcode(text.substr(0, end))) {
      term[end] = ',';
      return;
    }
  }
}

}  // namespace single_line
