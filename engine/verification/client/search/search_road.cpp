#include "engine/verification/client/search/search_road.h"

#include <tuple>
#include <utility>

#include "engine/datafiles/records/walks.h"
#include "engine/format/layouts/layout.h"
#include "engine/framework/base/flags.h"
#include "engine/framework/server/mapping_data.h"
#include "engine/indexes/house_numbers/house_numbers.h"
#include "engine/indexes/house_numbers/ordinals.h"
#include "engine/verification/client/search/missing_commas.h"
#include "engine/verification/client/search/name_lines.h"
#include "engine/verification/client/search/premises/street_end.h"
#include "engine/verification/client/search/results/verdict.h"
#include "engine/verification/client/search/text_search.h"
#include "kernel/error.h"
#include "kernel/text/scanning.h"
#include "kernel/text/text.h"

namespace search_client {
namespace {

using protocol::SearchMode;
using tokeniser::CountryName;

protocol::SearchOptions OptionsOf(const SLCInstance& instance, const UFEngineSearch& search) {
  const ClientSettings& settings = instance.settings;
  const auto& masks = settings.record->masks;
  protocol::SearchOptions options;
  options.time_limit = settings.verification ? search.time_limit : settings.BatchTimeout;
  options.most_matches = settings.VerMaxFlattenedMatches.value_or(search.most_matches);
  options.flatten = (search.flags & framework::search_flag::kFlattened) != 0;
  options.search_mode = settings.search_mode;
  options.masks = {masks[0], masks[1], masks[2], masks[3], masks[4], masks[5]};
  // A North American layout with extended retention has elements for what would be unused input.
  const bool layout_retains = settings.Traits().last_retained_level != 0 &&
                              instance.layout != nullptr && instance.layout->retention;
  options.no_unused_input = search.no_unused_input || layout_retains;
  options.DowngradeBlankLine1 = settings.DowngradeBlankLine1;
  options.UniqueZipFormatOnly = instance.layout != nullptr && instance.layout->UniqueZipFormatOnly;
  options.precedence = settings.DatasetPrecedenceOrder;
  return options;
}

// Whether what may be the number of the house is left over: "997 Rue Haute Escalier 5" is not
// number 5.
bool LeavesHouse(const SLCInstance& instance, std::string_view text) {
  const auto has_digit = [&](const protocol::UnusedItem& item) {
    return kernel::HasDigit(instance.TextOf(item));
  };
  if (std::ranges::none_of(instance.search.unmatched, has_digit)) return false;
  const house_numbers::TypedNumbers numbers(*instance.settings.habits, text);
  const auto has_house = [&](const protocol::UnusedItem& item) {
    std::string_view rest = instance.TextOf(item);
    while (!rest.empty()) {
      const std::string_view word = kernel::TakeWord(rest);
      for (const house_numbers::Number& number : numbers.All()) {
        const bool is_house = number.counts == house_numbers::Counts::kHouse;
        if (is_house && kernel::EqualNoCase(word, number.value)) return true;
      }
    }
    return false;
  };
  return std::ranges::any_of(instance.search.unmatched, has_house);
}

// What a search leaves behind. It can be put back after another search.
struct Answer {
  explicit Answer(SLCInstance& instance)
      : block(instance.Block()), request(instance.request), search(std::move(instance.search)) {}
  void PutBack(SLCInstance& instance) {
    instance.Block() = std::move(block);
    instance.request = std::move(request);
    instance.search = std::move(search);
  }

  TOKTokenBlock block;
  protocol::SearchMessage request;
  SearchState search;
};

// How good an answer is, and whether it leaves over what may be the country's name.
struct Quality {
  Quality(const SLCInstance& instance, std::string_view country = {}) {
    const auto count = [&](const protocol::UnusedItem& item) {
      const std::string_view text = instance.TextOf(item);
      const bool has_country =
          !country.empty() && kernel::FindNoCase(text, country) != std::string_view::npos;
      leaves_country |= has_country;
      country_stands_alone |= has_country && kernel::EqualNoCase(text, country);
      left_over += Letters(text) - (has_country ? Letters(country) : 0);
    };
    std::ranges::for_each(instance.search.unmatched, count);
    if (!instance.search.HasFound()) return;
    const SLCMatch& best = instance.search.matches.front();
    rank = {best.IsAddress(), best.confidence, -left_over};
    is_sure = best.IsFull() && best.confidence == kFullConfidence && !leaves_country;
  }
  static std::ptrdiff_t Letters(std::string_view text) {
    return std::ranges::count_if(text, kernel::IsAlnum);
  }

  std::ptrdiff_t left_over = 0;  // letters
  std::tuple<bool, uint16_t, std::ptrdiff_t> rank = {false, 0, PTRDIFF_MIN};
  bool is_sure = false, leaves_country = false, country_stands_alone = false;
};

// Whether no further search is worth its time. The engine reports after each piece of work. Of a
// million addresses, one that can be found is found within 700 reports, and a line of any other
// words would go on for thousands.
bool IsLate(const SLCInstance& instance) {
  constexpr uint32_t kMostReports = 1000;
  const uint32_t limit = instance.request.time_limit;
  return instance.reports > kMostReports || (limit != 0 && KXTickCount() - instance.begun > limit);
}

// "Merry England" may be a place, or Merry in England, and Wales a village. The data tell which.
KXStatus SearchWithCountry(SLCInstance& instance, std::string_view text) {
  RETURN_IF_ERROR(SearchText(instance, text, CountryName::kStaysWithin));
  const TOKTokenBlock& block = instance.Block();
  const bool has_left = block.country_within.empty();
  const std::string country = has_left ? block.country_alone : block.country_within;
  if (country.empty()) return 0;
  const Quality within(instance, country);
  if (within.is_sure || IsLate(instance)) return 0;
  Answer answer(instance);
  const CountryName other = has_left ? CountryName::kStays : CountryName::kLeaves;
  RETURN_IF_ERROR(SearchText(instance, text, other));
  const bool is_better = within.country_stands_alone
                             ? instance.search.HasFound()
                             : Quality(instance, country).rank > within.rank;
  if (!is_better) answer.PutBack(instance);
  return 0;
}

// What the address has of these texts: "Sample Bakery" of "J Specimen Sample Bakery". A single word
// of several, the Rose of "J Rose", is somebody's name. But the Example Bakery of "Example Bakery
// Ste 910" is nobody, and stays left over.
std::vector<std::string> FoundAmong(const SLCInstance& instance, std::vector<std::string> texts) {
  for (std::string& text : texts) {
    for (const protocol::UnusedItem& item : instance.search.unmatched) {
      const std::string_view unused = instance.TextOf(item);
      const size_t at = text.find(unused);
      if (at == text.npos || NamesFirmOrBuilding(instance.settings, unused)) continue;
      text = kernel::Trim(at == 0 ? text.substr(unused.size()) : text.substr(0, at));
      if (text.find(' ') == text.npos) text.clear();
    }
  }
  std::erase(texts, "");
  return texts;
}

// Whether the firm or building of the address has a word of the text.
bool IsNamedLike(const SLCMatch& match, std::string_view text) {
  constexpr size_t kInitials = 2;
  return datafiles::AnyText(match.data, [&](const DDFElementCode& element, std::string_view name) {
    const bool is_name =
        element.object == datafiles::kPremise || element.object == datafiles::kOrganisation;
    return is_name && std::ranges::any_of(kernel::Split(text, ' '), [&](std::string_view word) {
             return word.size() > kInitials && kernel::FindNoCase(name, word) != name.npos;
           });
  });
}

// What the address may have as a firm or building, though it was not looked for as one. "Sample
// Bakery" in the line for names may be somebody called Bakery, so the data are asked where the
// input is no house by itself, or one that is called so, or where it has firms and no given name
// says that it is a person. A firm that was typed beside the town, or behind the postcode, the
// engine has marked.
std::vector<std::string> FirmsToLookFor(const SLCInstance& instance) {
  const SearchState& search = instance.search;
  std::vector<std::string> names = instance.firms, marked;
  for (const protocol::Token& token : instance.request.tokens) {
    if (token.Class() == protocol::TokenClass::kName) names.push_back(token.text);
  }
  for (const protocol::UnusedItem& item : search.unmatched) {
    if ((item.flags & UnusedFlags::kFirm) != 0)
      marked.push_back(instance.Tokens()[item.token].text);
  }
  const auto is_of_names = [&](const protocol::UnusedItem& item) {
    const auto holds = [unused = instance.TextOf(item)](const std::string& name) {
      return name.find(unused) != name.npos;
    };
    return (item.flags & UnusedFlags::kName) != 0 || std::ranges::any_of(names, holds);
  };
  const auto may_be_there = [&](const std::string& name) {
    const SLCMatch& house = search.matches.front();
    const bool has_firms = (house.result_flags & ResultFlags::kHasFirms) != 0;
    // In the country a house may have only a name.
    const bool is_mere_place = house.data.FindObject(datafiles::kPremise) == nullptr &&
                               house.data.FindObject(datafiles::kPoBox) == nullptr;
    return ((has_firms || is_mere_place) && MayNameFirm(instance.settings, name)) ||
           IsNamedLike(house, name);
  };
  const bool are_known = search.HasFound() && std::ranges::none_of(search.unmatched, is_of_names);
  const bool are_people = search.IsOneAddress() && std::ranges::none_of(names, may_be_there);
  if (are_known || are_people) return marked;
  names.insert(names.end(), marked.begin(), marked.end());
  return names;
}

// What is no part of a firm stays as it was: the J Specimen of "J Specimen, Sample Bakery".
KXStatus SearchForFirms(SLCInstance& instance, std::string_view text) {
  std::vector<std::string> tried = FirmsToLookFor(instance);
  if (tried.empty()) return 0;
  Answer answer(instance);
  while (!tried.empty() && !IsLate(instance)) {
    instance.firms = tried;
    RETURN_IF_ERROR(SearchWithCountry(instance, text));
    if (!instance.search.HasAddress() || LeavesHouse(instance, text)) break;
    const std::vector<std::string> found = FoundAmong(instance, tried);
    if (found == tried) return 0;
    tried = found;
  }
  instance.firms.clear();
  answer.PutBack(instance);
  return 0;
}

// An address that was typed without commas is looked for with them. A whole address is better than
// a place.
KXStatus SearchWithComma(SLCInstance& instance, std::string_view text) {
  Quality best_quality(instance);
  if (best_quality.is_sure) return 0;
  const MissingCommas missing = FindMissingCommas(instance, text);
  if (missing.texts.empty()) return 0;

  // The Hull of "Kingston Upon Hull" hides no town.
  const auto is_behind_town = [&](const protocol::UnusedItem& item) {
    return item.token + size_t{1} == instance.Tokens().size();
  };

  Answer best(instance);
  const SearchState& search = instance.search;
  for (const std::string& parted : missing.texts) {
    if (IsLate(instance)) break;
    RETURN_IF_ERROR(SearchWithCountry(instance, parted));
    const Quality quality(instance);
    const bool is_other_house = search.HasAddress() && LeavesHouse(instance, text);
    // Of several addresses nothing is told that they leave over, such as the South of "7 Station
    // Road South".
    const bool are_several = best.search.IsOneAddress() && search.matches.size() > 1;
    const bool hid_town =
        search.IsOneAddress() && std::ranges::all_of(search.unmatched, is_behind_town);
    const bool is_last_word = missing.has_last_word && &parted == &missing.texts.back();
    const bool is_doubtful = are_several || (is_last_word && !hid_town);
    if (quality.rank <= best_quality.rank || is_other_house || is_doubtful) continue;
    if (quality.is_sure) return 0;
    best_quality = quality;
    best = Answer(instance);
  }
  best.PutBack(instance);
  return 0;
}

// "5 Main Street Upper, Kilburne" for "5 Upper Main Street, Kilburne", or nothing.
std::string WithDirectionMoved(const house_numbers::Habits& habits, std::string_view text) {
  for (std::string_view street : kernel::Split(text, ',')) {
    street = kernel::Trim(street);
    if (!kernel::IsDigit(kernel::CharAt(street, 0))) continue;
    kernel::TakeWord(street);
    const std::string moved = house_numbers::WithDirectionMoved(habits, street);
    if (!moved.empty()) {
      return std::string(text.begin(), street.begin())
          .append(moved)
          .append(street.end(), text.end());
    }
  }
  return {};
}

// How the data may write what was typed. Empty for none.
struct Writing {
  std::string text;
  bool finds_house = false;  // it may bring the house of a street that was found without it
  bool needs_house = false;  // nothing less counts
  bool leaves_doubt = false;
};

bool IsNumberOfName(const SLCInstance& instance, const protocol::UnusedItem& item) {
  return (item.flags & UnusedFlags::kName) == 0 &&
         !house_numbers::WithOtherNumber(*instance.settings.habits, instance.TextOf(item)).empty();
}

std::vector<Writing> OtherWritings(const SLCInstance& instance, std::string_view text) {
  const house_numbers::Habits& habits = *instance.settings.habits;
  const house_numbers::TypedNumbers numbers(habits, text);
  const std::string in_digits = house_numbers::WithPlainNumbers(habits, text);
  const std::string_view floors = in_digits.empty() ? text : in_digits;
  const std::string with_ending = SLCWithOtherEnding(instance.settings, text);
  // The number of a name was found as it was typed, unless it is left over, or the house or the
  // street's type is.
  const auto may_be_of_name = [&](const protocol::UnusedItem& item) {
    const std::string_view left = instance.TextOf(item);
    return kernel::IsDigit(kernel::CharAt(left, 0)) ||
           habits.words.Has(settings::WordKind::kType, left) || IsNumberOfName(instance, item);
  };
  const bool misses_name =
      !instance.search.HasFound() || std::ranges::any_of(instance.search.unmatched, may_be_of_name);
  return {
      {.text = house_numbers::WithFloorAsAddition(numbers)},      // "12, 3 hoog" as 12-3
      {.text = house_numbers::WithUsualFloor({habits, floors})},  // "2nd Level" as Level 2
      {.text = house_numbers::WithHouseApart(numbers)},
      {.text = house_numbers::WithUnitForRange(numbers)},  // "1-14 Main St" as unit 1 of 14
      // "A/91 Main St" and "91, A Main St" as 91A
      {.text = house_numbers::WithLetterAtHouse(numbers), .finds_house = true, .needs_house = true},
      // The 14 of "12 Main St 14" may be something else than a unit.
      {.text = house_numbers::WithUnitMarked(numbers), .finds_house = true, .leaves_doubt = true},
      {.text = in_digits},  // "Flat One" as Flat 1
      // "Fifth Avenue" as 5th Avenue
      {.text = misses_name ? house_numbers::WithOtherNumber(habits, text) : ""},
      // "42 St" as 42nd St. But "12 North 89 Street" may lead to a North Street.
      {.text = with_ending, .finds_house = true, .needs_house = with_ending.size() < text.size()},
      {.text = WithDirectionMoved(habits, text)},  // "Upper Main Street" as Main Street Upper
  };
}

KXStatus SearchOtherWritings(SLCInstance& instance, std::string_view text) {
  const Quality as_typed(instance);
  if (as_typed.is_sure) return 0;
  const SearchState& search = instance.search;
  const bool had_found = search.HasFound(), had_address = search.HasAddress();
  const auto is_of_name = [&](const protocol::UnusedItem& item) {
    return IsNumberOfName(instance, item);
  };
  for (const Writing& other : OtherWritings(instance, text)) {
    if (other.text.empty() || IsLate(instance)) continue;
    Answer answer(instance);
    RETURN_IF_ERROR(SearchWithCountry(instance, other.text));
    const Quality quality(instance);
    const bool brings_house = other.finds_house && !had_address && search.HasAddress() &&
                              !LeavesHouse(instance, other.text);
    // Where there was nothing, a street without the number helps too: "540 Fifth Avenue".
    const bool has_more =
        had_found || other.needs_house
            ? brings_house
            : search.HasFound() && std::ranges::none_of(search.unmatched, is_of_name);
    // "Third Floor" may pass for somebody's name, where "3rd Floor" does not.
    const bool is_better = quality.is_sure && !other.leaves_doubt &&
                           (!had_found || quality.left_over <= as_typed.left_over);
    if (has_more || is_better) return 0;
    answer.PutBack(instance);
  }
  return 0;
}

// A row of a list may have many columns that are blank.
bool HasMoreParts(std::string_view text, std::ptrdiff_t most) {
  return std::ranges::count(text, ',') >= most &&
         std::ranges::count_if(kernel::Split(text, ','), kernel::HasAlnum) > most;
}

// Of "Anytown, 19 Sample Hill" the Hill may have been taken for the town.
bool LosesEndOfStreet(const SLCInstance& instance, std::string_view text) {
  const std::string_view last = kernel::Trim(text.substr(text.rfind(',') + 1));
  return std::ranges::any_of(instance.search.unmatched, [&](const protocol::UnusedItem& item) {
    const std::string_view rest = instance.TextOf(item);
    return rest.size() < last.size() && last.ends_with(rest);
  });
}

bool HasStreet(const SearchState& search) {
  return search.HasFound() && search.matches.front().data.FindObject(datafiles::kStreet) != nullptr;
}

// The places that stand in front of the house, or nothing:
//
//   UK, [Anytown,] 13 The Precinct       [Anytown,] Flat 2, 25 High Street
//   [Anytown AB1 2CD] 12 High Street     [Anytown,] Rose Cottage, Green Lane
std::string_view PlacesInFront(const SLCInstance& instance, std::string_view text) {
  const TOKTokenBlock& block = instance.Block();
  const std::string_view postcode = block.postcode.located;
  const auto first = std::ranges::find(block.tokens, false, &TOKToken::consumed);
  const size_t first_piece = first == block.tokens.end() ? 0 : first->piece;
  const settings::Vocabulary& words = instance.settings.habits->words;
  const auto is_type = [&](std::string_view word) {
    return words.Has(settings::WordKind::kType, word) ||
           words.Has(settings::WordKind::kLeadingType, word);
  };
  size_t begin = 0, end_of_first = 0, house = text.npos, flats = text.npos;
  for (size_t start = 0, piece = 0; start < text.size(); ++piece) {
    const std::string_view part = text.substr(start, text.find(',', start) - start);
    const size_t next = std::min(start + part.size() + 1, text.size());
    if (piece == first_piece) begin = start, end_of_first = next;

    const size_t code = postcode.empty() ? part.npos : part.find(postcode);
    size_t skipped = code == part.npos ? 0 : code + postcode.size();
    size_t at = SLCStartOfHouse(instance.settings, part.substr(skipped));
    // In "2998 Sampleton, 1412 Station Road" either number may have been taken for the postcode.
    if (at == part.npos && std::ranges::any_of(kernel::Split(part, ' '), is_type)) {
      at = SLCStartOfHouse(instance.settings, part);
      // "Rue Haute 5 bis" is the street itself, though its number stands behind it.
      const bool is_street = at == part.npos && kernel::HasDigit(part.substr(skipped));
      if (is_street && piece == first_piece) return text.substr(0, 0);
      skipped = 0;
    }
    if (at != part.npos) house = flats != text.npos ? flats : start + skipped + at;
    const bool is_flat =
        start > begin &&
        house_numbers::TypedNumbers(*instance.settings.habits, part).AreWithinHouse();
    flats = is_flat ? std::min(flats, start) : text.npos;
    start = next;
  }
  const size_t end = house != text.npos ? house : end_of_first;
  return text.substr(begin, std::max(begin, end) - begin);
}

// "Anytown NY, PO Box 7": many finders look for the town at the end. Only what leaves nothing over
// is the address, but for a flat that the data lack, and one of several places, such as the county.
// A street whose house they lack is better than its town or nothing.
KXStatus SearchWithTownLast(SLCInstance& instance, std::string_view text) {
  const bool asks_for_address = instance.settings.search_mode >= SearchMode::kAddress;
  const bool is_found = instance.search.HasAddress() && !LosesEndOfStreet(instance, text);
  if (is_found || !asks_for_address || IsLate(instance)) return 0;
  // Whoever begins with the town adds little more than the house.
  constexpr std::ptrdiff_t kMostParts = 6;
  const bool has_fields = instance.Block().all_lines_in_layout && instance.heeds_fields;
  if (has_fields || HasMoreParts(text, kMostParts)) return 0;
  const std::string_view places = PlacesInFront(instance, text);
  const auto begin = static_cast<size_t>(places.data() - text.data());
  if (!kernel::HasAlnum(places) || !kernel::HasAlnum(text.substr(begin + places.size()))) return 0;

  Answer answer(instance);
  std::string moved(text);
  moved.erase(begin, places.size());
  const std::ptrdiff_t commas = std::ranges::count(moved, ',');
  RETURN_IF_ERROR(SearchWithCountry(instance, moved.append(", ").append(places)));
  const bool has_address = instance.search.HasAddress();
  std::ptrdiff_t found = Quality::Letters(places);
  const auto may_be_left = [&](const protocol::UnusedItem& item) {
    const std::string_view left = instance.TextOf(item);
    const TOKToken& token = instance.Tokens()[item.token];
    const bool is_place = token.piece > commas && left == token.text;
    if (is_place) found -= Quality::Letters(left);
    const bool is_missing_house = !has_address && kernel::IsDigit(kernel::CharAt(left, 0));
    return is_place || is_missing_house ||
           house_numbers::TypedNumbers(*instance.settings.habits, left).AreWithinHouse();
  };
  const bool has_more = has_address || (HasStreet(instance.search) && !HasStreet(answer.search));
  const bool is_better =
      has_more && std::ranges::all_of(instance.search.unmatched, may_be_left) && found > 0;
  if (!is_better) answer.PutBack(instance);
  return 0;
}

// Not every row of a list keeps to its columns: the one for the street may hold the whole address,
// or the hamlet. What is found then is better than nothing, or than a part if it leaves over only
// names.
KXStatus SearchBeyondFields(SLCInstance& instance, std::string_view text) {
  const SearchState& search = instance.search;
  const auto is_address = [&] {
    return search.HasAddress() && search.matches.front().confidence > 0;
  };
  const auto has_field = [](const TOKToken& token) {
    return token.user.mask != 0 && !token.user.IsOnly(datafiles::kName);
  };
  const auto is_of_address = [](const protocol::UnusedItem& item) {
    return (item.flags & UnusedFlags::kName) == 0;
  };
  if (is_address() || std::ranges::none_of(instance.Tokens(), has_field) || IsLate(instance))
    return 0;
  Answer answer(instance);
  instance.heeds_fields = false;
  KXStatus status = SearchWithCountry(instance, text);
  if (status == 0) status = SearchForFirms(instance, text);
  if (status == 0) status = SearchWithComma(instance, text);
  if (status == 0) status = SearchWithTownLast(instance, text);
  instance.heeds_fields = true;
  const bool is_better = answer.search.HasFound()
                             ? is_address() && std::ranges::none_of(search.unmatched, is_of_address)
                             : search.HasFound();
  if (status != 0 || !is_better) answer.PutBack(instance);
  return status;
}

// "Flat 2a" and "PO Box 7", but not the postcode "AB1 2CD".
bool IsNumbered(std::string_view part) {
  const std::string_view last = kernel::LastWord(part);
  return kernel::IsDigit(kernel::CharAt(last, 0)) &&
         !kernel::HasDigit(part.substr(0, kernel::WordEnd(part, 0)));
}

// The text with blanks for a flat or box that it names once more, as "200 Main St Apt 5, Apt 5"
// does. What is left over of an address may be another one.
std::string WithoutRepeats(std::string_view typed) {
  constexpr size_t kLongestAddress = 1000;
  std::string text(typed);
  for (size_t end = text.size(); end > 0 && text.size() <= kLongestAddress;) {
    const size_t behind = kernel::SkipBackWhile(text, end, std::not_fn(kernel::IsAlnum));
    end = kernel::SkipBackWhile(text, behind, [](char c) { return !kernel::IsAmong(c, ",|\r\n"); });
    const size_t start = kernel::SkipWhile(text, end, std::not_fn(kernel::IsAlnum));
    if (start >= behind) continue;
    const std::string part = text.substr(start, behind - start);
    size_t at = IsNumbered(part) ? kernel::FindWords(text, part) : text.npos;
    if (at == start) at = kernel::FindWords(text, part, at + 1);
    if (at != text.npos)
      std::fill_n(text.begin() + static_cast<std::ptrdiff_t>(start), part.size(), ' ');
  }
  return text;
}

}  // namespace

KXStatus SLCSearch(SLCInstance& instance, const UFEngineSearch& search) {
  ClientSettings& settings = instance.settings;
  if (search.layout != nullptr) instance.layout = search.layout;
  if (settings.verification) settings.search_mode = SearchModeOf(instance.layout);
  static_cast<protocol::SearchOptions&>(instance.request) = OptionsOf(instance, search);
  instance.reports = 0;
  instance.begun = KXTickCount();
  instance.firms.clear();
  std::string text(search.text);
  if (!KeepsInputLines(settings)) {
    // Some part their lines by semicolons.
    std::ranges::replace(text, ';', ',');
    text = WithoutRepeats(text);
    // A longer part is cut at any word, and that of a line without commas may be the street's.
    if (text.size() > tokeniser::kLongestText && text.find(',') == text.npos) {
      const size_t street = SLCStreetEnd(settings, text);
      text.insert(street > 0 ? street : std::min(text.find(' ', text.size() / 2), text.size()),
                  ",");
    }
  }
  RETURN_IF_ERROR(SearchWithCountry(instance, text));
  // What has more parts is no address, in whatever way it is searched.
  constexpr std::ptrdiff_t kMostParts = 16;
  if (!HasMoreParts(text, kMostParts)) {
    RETURN_IF_ERROR(SearchWithTownLast(instance, text));
    RETURN_IF_ERROR(SearchForFirms(instance, text));
    RETURN_IF_ERROR(SearchWithComma(instance, text));
    RETURN_IF_ERROR(SearchOtherWritings(instance, text));
    RETURN_IF_ERROR(SearchBeyondFields(instance, text));
  }
  TraceVerdict(instance);
  const bool verified = instance.search.result.status == protocol::ResultStatus::kVerified;
  if (settings.verification && verified) USGCountSearch();
  return 0;
}

}  // namespace search_client
