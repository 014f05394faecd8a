/*
 * Decides whether the typed street agrees with the record's, forgiving abbreviations, dots, blanks
 * and translated types. Passes finds the mapped name in its token, splits the token into the text
 * before and behind it, and then checks type, direction behind and front in that order. The order
 * matters because TypeFits takes the type's word off rest_, which the direction checks read next.
 * Words stay views into the token, so that IsLeftOver can turn them back into offsets.
 * SLGIsDirection shares the squeezed comparison, which ignores blanks and case.
 */
#include "engine/verification/matching/rules/countries/street_check.h"

#include <algorithm>

#include "engine/indexes/house_numbers/house_numbers.h"
#include "engine/verification/matching/core/data/map_queries.h"
#include "engine/verification/matching/core/text/text_tools.h"
#include "engine/verification/matching/core/types/instance.h"
#include "engine/verification/matching/scoring/position/element_match.h"
#include "engine/verification/matching/scoring/position/rule_texts.h"
#include "engine/verification/matching/scoring/units/equivalence_table.h"
#include "kernel/text/text.h"

namespace matching {
namespace {

namespace typed_street {

// In Canada the first sub-item is a type that stands in front: "Rue".
constexpr DDFElementCode kBefore = "S111"_element, kName = "S112"_element, kType = "S113"_element,
                         kBehind = "S114"_element;
constexpr DDFElementCode kRouteType = "S121"_element, kRouteNumber = "S122"_element;

using kernel::EqualNoCase;
using kernel::StartsWithNoCase;
using settings::AbbreviatedWord;

std::string Squeezed(std::string_view text) { return kernel::Upper(SLGRemoveChar(text, ' ')); }
// Whether that is the text squeezed.
bool IsSqueezed(std::string_view squeezed, std::string_view text) {
  // Walks both texts at once and so needs no squeezed copy: for "NW" and "N w" at goes from 0 to
  // 2, and the blank is skipped. The last test refuses a text that ends too early.
  size_t at = 0;
  const auto goes_on = [&](char c) {
    return c == ' ' || (at < squeezed.size() && kernel::ToUpper(c) == squeezed[at++]);
  };
  return std::ranges::all_of(text, goes_on) && at == squeezed.size();
}

// The length of "N." or, for NW, of "NW." or "N.W." at the start of the text; else 0.
size_t DottedLength(std::string_view text, std::string_view direction) {
  // The direction needs at least one letter, since substr(1, 1) throws on an empty view. Both
  // texts must be in upper case, as starts_with minds case.
  const std::string first(direction.substr(0, 1)), second(direction.substr(1, 1));
  for (const std::string& form : {first + second + ".", first + "." + second + "."}) {
    if (text.starts_with(form)) return form.size();
  }
  return 0;
}

// Borrows the instance, the record and the map, so it must not outlive them. Passes fills the
// views of the token, and the checks it calls rely on them.
class Check {
 public:
  Check(const SLGInstance& instance, const LL2Data& record, MapView map)
      : instance_(instance),
        settings_(instance.Settings()),
        record_(record),
        map_(map),
        is_canada_(instance.options.Is(DataSetKind::kCan)) {}

  bool Passes() {
    const ElementAnswer name = Ask(kName);
    // Without a street name the record passes outside Canada; in Canada its route has to fit.
    if (!name.found) return !is_canada_ || RouteFits();
    const SLGMapEntry* entry = FindEntry(map_, kName);
    if (entry == nullptr || (!name.matched && !NameFits())) return false;

    token_ = instance_.request.tokens[entry->token].text;
    before_ = token_.substr(0, entry->characters.first);
    // The mapping may end inside a word, so the rest of that word is skipped too. For "Main St
    // South" with Main mapped, rest_ becomes "St South".
    rest_ = token_.substr(
        SkipBlanks(token_, SkipWhile(token_, entry->characters.last + size_t{1}, IsAlnum)));
    // Kept because TypeFits shortens rest_, while a Canadian type in front may have been typed
    // right behind the name.
    const std::string_view behind_name = rest_;
    return TypeFits() && DirectionBehindFits() && FrontFits(behind_name);
  }

 private:
  ElementAnswer Ask(const DDFElementCode& element) const {
    return SLGMatchDataElementPlain(instance_, record_, map_, element);
  }
  std::string Known(const DDFElementCode& element) const {
    std::string text;
    SLHGetElementText(record_, element, text);
    return text;
  }
  std::string Typed(const DDFElementCode& element) const {
    std::string text;
    CopyMappedText(instance_.request.tokens, map_, element, text);
    return SLGKeepAlnum(text);
  }

  bool RouteFits() const {
    const ElementAnswer type = Ask(kRouteType), number = Ask(kRouteNumber);
    if ((!type.found && !number.found) || (type.matched && number.matched)) return true;
    const std::string typed_type = Typed(kRouteType), typed_number = Typed(kRouteNumber),
                      known_number = SLGKeepAlnum(Known(kRouteNumber));
    if (typed_number.empty() || known_number.empty()) return false;
    // Behind RR the numbers must be equal; for the types below it is enough that both sides have
    // one.
    if (StartsWithNoCase(typed_type, "RR")) return EqualNoCase(typed_number, known_number);
    return StartsWithNoCase(typed_type, "RTE") || StartsWithNoCase(typed_type, "Route") ||
           StartsWithNoCase(typed_type, "HC");
  }

  bool NameFits() const {
    constexpr std::string_view kRoute = "Route", kShortRoute = "RTE";
    const std::string typed = Typed(kName), known = SLGKeepAlnum(Known(kName));
    // Route 66 typed as "RTE 66" compares "66" with "66". The answer is final, and the rule texts
    // are not tried.
    if (StartsWithNoCase(known, kRoute) && StartsWithNoCase(typed, kShortRoute)) {
      return EqualNoCase(known.substr(kRoute.size()), typed.substr(kShortRoute.size()));
    }
    // "St Jean" is how Saint-Jean is written.
    return !typed.empty() && (EqualNoCase(typed, known) ||
                              SLGScriptTermExactText({instance_, kName, record_, map_,
                                                      instance_.request.tokens, nullptr, nullptr}));
  }

  // "Street" or "St." for St, and "Ave" for Avenue.
  bool StandsForType(std::string_view word, std::string_view type) const {
    if (word.ends_with('.')) word.remove_suffix(1);
    return EqualNoCase(word, type) || instance_.tables.equivalences->AreFormsOfOne(word, type);
  }

  bool TypeFits() {
    const ElementAnswer type = Ask(kType);
    if (!type.found) return true;
    // Taken even if the type has matched, so that rest_ starts at the direction for the checks
    // that follow.
    const std::string_view word = TakeWord(rest_);
    return type.matched || StandsForType(word, Known(kType));
  }

  bool StartsWithFullForm(std::string_view squeezed, std::string_view direction) const {
    // The first entry with this abbreviation decides. If it gives North for N, "NORTHMAIN" fits.
    // Both arguments must already be squeezed.
    const auto entry = std::ranges::find_if(settings_.abbreviations, [&](const auto& each) {
      return IsSqueezed(direction, each.first);
    });
    return entry != settings_.abbreviations.end() && squeezed.starts_with(Squeezed(entry->second));
  }

  bool IsDirection(std::string_view word) const { return SLGIsDirection(settings_, word); }

  bool IsLeftOver(std::string_view word) const {
    // Passes has made sure that the name has an entry. The word must be a view into token_, for
    // its offset is a difference of pointers.
    const uint16_t token = FindEntry(map_, kName)->token;
    const auto start = static_cast<size_t>(word.data() - token_.data());
    const Gaps& gaps = ListGaps(instance_.request.tokens, map_, instance_.scratch.gaps);
    return std::ranges::any_of(gaps, [&](const Gap& gap) {
      return gap.token == token && gap.from <= start && start < gap.to;
    });
  }

  bool DirectionBehindFits() const {
    const ElementAnswer direction = Ask(kBehind);
    if (direction.matched) return true;
    if (!direction.found) {
      // A copy, as StandsBehind may still need rest_ for a direction that the record has in front.
      std::string_view rest = rest_;
      const std::string_view word = TakeWord(rest);
      // An extra direction counts against the street only if the type is mapped and the word lies
      // in a gap of the map.
      return !SLGMapHasElement(map_, kType) || !IsDirection(word) || !IsLeftOver(word);
    }
    return StandsBehind(kBehind);
  }

  bool StandsBehind(const DDFElementCode& direction) const {
    const std::string typed = Squeezed(rest_), known = Squeezed(Known(direction));
    std::string_view rest = rest_;
    return StartsWithFullForm(typed, known) || typed == known || DottedLength(typed, known) != 0 ||
           Means(kernel::TakeWord(rest), known);
  }

  // "So" and "Sth" for S
  bool Means(std::string_view word, std::string_view direction) const {
    return EqualNoCase(house_numbers::DirectionOf(*instance_.options.habits, word), direction);
  }

  bool DirectionBeforeFits() const {
    const std::string typed = Squeezed(before_), known = Squeezed(Known(kBefore));
    const std::string with_one_dot = known.substr(0, 1) + "." + known.substr(1, 1);
    // The direction may follow a house number, so every start is tried: "123 North " is squeezed
    // to "123NORTH" and fits from the fourth character.
    for (std::string_view rest = typed; !rest.empty(); rest.remove_prefix(1)) {
      size_t dotted = DottedLength(rest, known);
      if (dotted == 0 && rest.starts_with(with_one_dot)) dotted = with_one_dot.size();
      if (StartsWithFullForm(rest, known) || (dotted != 0 && CharAt(rest, dotted) != '.')) {
        return true;
      }
    }
    return Means(LastWordBefore(), known);
  }

  // "Water St" is Rue Water, "Boulevard Laurier" is Boul Laurier, and "5e Ave" is Avenue 5e.
  bool TypeInFrontFits(std::string_view behind_name) const {
    const std::string known = Known(kBefore);
    const std::string_view word = LastWordBefore();
    const auto translates = [&](const AbbreviatedWord& entry) {
      // An entry serves both ways: its first text as the known type needs its second as the whole
      // text behind the name, and its second as the known type needs its first as the last word in
      // front.
      return entry.element.object == datafiles::kStreet &&
             ((kernel::EqualFold(entry.first, known) &&
               kernel::EqualFold(entry.second, behind_name)) ||
              (kernel::EqualFold(entry.second, known) && kernel::EqualFold(entry.first, word)));
    };
    std::string_view rest = behind_name;
    return std::ranges::any_of(settings_.translations, translates) || StandsForType(word, known) ||
           StandsForType(TakeWord(rest), known);
  }

  std::string_view LastWordBefore() const {
    const size_t end = kernel::SkipBackWhile(before_, before_.size(), kernel::IsSpace);
    const size_t start = kernel::WordStart(before_, end);
    // Stays a view into token_, which IsLeftOver needs to work out the offset.
    return before_.substr(start, end - start);
  }

  bool FrontFits(std::string_view behind_name) const {
    const ElementAnswer front = Ask(kBefore);
    if (front.matched) return true;
    // "Main St South" is S Main St.
    if (front.found)
      return is_canada_ ? TypeInFrontFits(behind_name)
                        : DirectionBeforeFits() || StandsBehind(kBefore);
    // A direction typed in front that the record lacks fails if it lies in a gap. Canada is let
    // through, as its front part is a type.
    const std::string_view word = LastWordBefore();
    return is_canada_ || !IsDirection(word) || !IsLeftOver(word);
  }

  const SLGInstance& instance_;
  const DDFVelmoraSettings& settings_;
  const LL2Data& record_;
  MapView map_;
  bool is_canada_;

  // The token with the street's name, what stands before the name, and what is not yet read behind.
  std::string_view token_, before_, rest_;
};

}  // namespace typed_street
}  // namespace
}  // namespace matching

bool SLGIsDirection(const DDFVelmoraSettings& settings, std::string_view word) {
  // The first resource list of the retention rules holds the directions.
  const auto& lists = settings.retention.resources;
  // Tested before lists.front(), which needs a list. Words that do not start with a letter are
  // refused without a search.
  if (lists.empty() || !kernel::IsLetter(matching::CharAt(word, 0))) return false;
  const std::string squeezed = matching::typed_street::Squeezed(word);
  return std::ranges::any_of(lists.front(), [&](const auto& entry) {
    return matching::typed_street::IsSqueezed(squeezed, entry.word);
  });
}

bool SLGCountryStreetCheck(const SLGInstance& instance, const LL2Data& record,
                           matching::MapView map) {
  return matching::typed_street::Check(instance, record, map).Passes();
}
