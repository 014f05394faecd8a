// Where Australians and Americans leave out the comma between two elements.
#include <algorithm>
#include <span>

#include "engine/auxiliary/dictionary/line_terms.h"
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

}  // namespace

void BKCSplitAustralianTerm(std::string& term) { AustralianSplitter(term).Run(); }

std::string WithUnitBeforeStreet(const house_numbers::TypedNumbers& numbers) {
  using house_numbers::Counts;
  const std::span<const house_numbers::Number> all = numbers.All();
  const bool are_both = all.size() > 1 && all[0].counts == Counts::kUnit && all[0].word.empty() &&
                        all[1].counts == Counts::kHouse;
  if (!are_both) return {};
  const std::string_view typed = numbers.Text();
  const auto start = static_cast<size_t>(all[0].whole.data() - typed.data());
  const auto end = static_cast<size_t>(all[1].whole.data() - typed.data()) + all[1].whole.size();
  const std::string_view name = kernel::Trim(typed.substr(0, start));
  const std::string_view last = name.substr(kernel::WordStart(name, name.size()));
  // Of "Rose House 2/14 High Street" the street is still to come.
  if (!kernel::HasAlnum(name) || IsListedIn(kSubPremises, last)) return {};
  return std::string(typed.substr(start, end - start))
      .append(" ")
      .append(name)
      .append(typed.substr(end));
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

std::string WithRuralBoxApart(std::string_view text) {
  const std::string_view box = " box ";
  const size_t letters = kernel::SkipWhile(text, 0, kernel::IsAnyLetter);
  const size_t number = kernel::SkipBlanks(text, letters);
  const size_t end = kernel::SkipWhile(text, number, kernel::IsDigit);
  const bool has_both = house_numbers::NamesRoute(text.substr(0, end)) &&
                        kernel::StartsWithNoCase(text.substr(end), box);
  if (!has_both) return {};
  const size_t behind = kernel::SkipWhile(text, end + box.size(), kernel::IsDigit);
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
