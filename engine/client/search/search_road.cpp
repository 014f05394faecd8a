#include "engine/client/search/search_road.h"

#include <tuple>
#include <utility>

#include "engine/client/search/name_lines.h"
#include "engine/client/search/premises/street_end.h"
#include "engine/client/search/text_search.h"
#include "engine/format/layouts/layout.h"
#include "engine/framework/base/flags.h"
#include "engine/framework/server/mapping_data.h"
#include "engine/indexes/house_numbers/house_numbers.h"
#include "engine/indexes/house_numbers/ordinals.h"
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

// The text in which a comma may be missing: the one with the house or, without any, the last. None
// when its street has been parted from what follows already. Beside a postcode the engine finds the
// street by itself, unless the line ends in another town than the postcode's.
const TOKToken* TextToPart(const SLCInstance& instance) {
  const TOKTokenBlock& block = instance.Block();
  const std::vector<TOKToken>& tokens = block.tokens;
  if (block.all_lines_in_layout) return nullptr;
  // A country, region, box or postcode that rules have cut out leaves street and town together.
  const auto is_text_at = [&](size_t index) {
    return index < tokens.size() && !tokens[index].consumed && !tokens[index].region &&
           !tokens[index].po_box && block.postcode.token != index;
  };
  const TOKToken* found = nullptr;
  bool is_first = true, has_house = false, follows_split = false;
  for (size_t index = 0; index < tokens.size(); ++index) {
    const TOKToken& token = tokens[index];
    const bool was_split = std::exchange(follows_split, token.continued && is_text_at(index));
    if (!is_text_at(index)) continue;
    if (has_house) return block.postcode.token ? nullptr : found;

    has_house = SLCNamesHouse(instance.settings, token.text);
    const bool was_first = std::exchange(is_first, false);
    const bool needs_street = was_split || (block.postcode.token && !has_house && !was_first);
    const bool was_parted =
        token.continued && is_text_at(index + 1) && !SLCMayEndSooner(instance.settings, token.text);
    const bool is_parted =
        was_parted || (needs_street && SLCStreetEnd(instance.settings, token.text) == 0);
    found = is_parted ? nullptr : &token;
  }
  return found;
}

std::string_view TextOf(const SLCInstance& instance, const protocol::UnusedItem& item) {
  return item.text.empty() ? std::string_view(instance.Tokens()[item.token].text) : item.text;
}

// A batch search returns its refusals too.
bool IsAccepted(const SLCMatch& match) { return match.WasFound() && match.confidence > 0; }
bool IsAddress(const SLCMatch& match) { return match.IsFull() && match.confidence > 0; }

bool HasFound(const SLCInstance& instance) {
  return std::ranges::any_of(instance.search.matches, IsAccepted);
}

// Whether what may be the number of the house is left over: "997 Rue Haute Escalier 5" is not
// number 5.
bool LeavesHouse(const SLCInstance& instance, const house_numbers::TypedNumbers& numbers) {
  const auto has_house = [&](const protocol::UnusedItem& item) {
    std::string_view rest = TextOf(instance, item);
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
      const std::string_view text = TextOf(instance, item);
      const bool has_country =
          !country.empty() && kernel::FindNoCase(text, country) != std::string_view::npos;
      leaves_country |= has_country;
      country_stands_alone |= has_country && kernel::EqualNoCase(text, country);
      left_over += Letters(text) - (has_country ? Letters(country) : 0);
    };
    std::ranges::for_each(instance.search.unmatched, count);
    if (!HasFound(instance)) return;
    const SLCMatch& best = instance.search.matches.front();
    rank = {IsAddress(best), best.confidence, -left_over};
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
                             ? HasFound(instance)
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
      const std::string_view unused = TextOf(instance, item);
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
  const auto has_word = [&](const LL2Object& object, std::string_view word) {
    return std::ranges::any_of(object.levels, [&](const LL2Level& level) {
      return std::ranges::any_of(level.tags, [&](const LL2Tag& tag) {
        return kernel::FindNoCase(tag.sTagData, word) != std::string_view::npos;
      });
    });
  };
  while (!text.empty()) {
    const std::string_view word = kernel::TakeWord(text);
    for (const uint16_t type : {datafiles::kPremise, datafiles::kOrganisation}) {
      const LL2Object* object = match.data.FindObject(type);
      if (word.size() > kInitials && object != nullptr && has_word(*object, word)) return true;
    }
  }
  return false;
}

// "Sample Bakery" in the line for names may be somebody called Bakery. Where the input is no house
// by itself, or one that is called so, the data are asked for a firm or building of that name. What
// is no part of one stays a name: the J Specimen of "J Specimen, Sample Bakery".
KXStatus SearchForFirmAmongNames(SLCInstance& instance, std::string_view text) {
  std::vector<std::string> tried = instance.firms_among_names;
  for (const protocol::Token& token : instance.request.tokens) {
    if (token.Class() == protocol::TokenClass::kName) tried.push_back(token.text);
  }
  if (tried.empty()) return 0;
  const SearchState& search = instance.search;
  const bool is_house = search.matches.size() == 1 && IsAddress(search.matches.front());
  const auto is_of_names = [&](const protocol::UnusedItem& item) {
    const auto holds = [unused = TextOf(instance, item)](const std::string& name) {
      return name.find(unused) != name.npos;
    };
    return (item.flags & UnusedFlags::kName) != 0 || std::ranges::any_of(tried, holds);
  };
  const bool is_known = HasFound(instance) && std::ranges::none_of(search.unmatched, is_of_names);
  const auto is_its_name = [&](const std::string& name) {
    return IsNamedLike(search.matches.front(), name);
  };
  if (is_known || (is_house && std::ranges::none_of(tried, is_its_name))) return 0;

  const house_numbers::TypedNumbers numbers(*instance.settings.habits, text);
  Answer answer(instance);
  while (!tried.empty() && !IsLate(instance)) {
    instance.firms_among_names = tried;
    RETURN_IF_ERROR(SearchWithCountry(instance, text));
    const bool has_address = std::ranges::any_of(instance.search.matches, IsAddress);
    if (!has_address || LeavesHouse(instance, numbers)) break;
    const std::vector<std::string> found = FoundAmong(instance, tried);
    if (found == tried) return 0;
    tried = found;
  }
  instance.firms_among_names.clear();
  answer.PutBack(instance);
  return 0;
}

// Whether words of that text are left over.
bool LeavesWords(const SLCInstance& instance, const TOKToken& part) {
  const auto index = &part - instance.Tokens().data();
  const auto is_word_of_part = [&](const protocol::UnusedItem& item) {
    return item.token == index && (item.text.empty() || kernel::HasLetter(item.text));
  };
  return std::ranges::any_of(instance.search.unmatched, is_word_of_part);
}

// Where words end that stand before the town and are left over, or 0: the "hs" of "Hoofdstraat 19
// hs Voorbeeldstad" may belong to the house.
size_t EndOfWordsBeforeTown(const SLCInstance& instance, std::string_view text) {
  for (const protocol::UnusedItem& item : instance.search.unmatched) {
    const std::string_view token = instance.Tokens()[item.token].text;
    const bool begins_token = item.token > 0 && !item.text.empty() &&
                              token.size() > item.text.size() && token.starts_with(item.text);
    const size_t at = begins_token ? text.rfind(token) : text.npos;
    if (at != text.npos) return at + item.text.size();
  }
  return 0;
}

// Where the street of the text may have another end than the one it was parted at, or 0.
size_t OtherStreetEnd(const SLCInstance& instance, std::string_view text) {
  if (instance.Block().postcode.token || instance.Block().all_lines_in_layout) return 0;
  for (size_t start = 0; start < text.size();) {
    const std::string_view part = text.substr(start, text.find(',', start) - start);
    const size_t next = std::min(start + part.size() + 1, text.size());
    const bool is_last = !kernel::HasAlnum(text.substr(next));
    const size_t end = SLCOtherStreetEnd(instance.settings, part, is_last);
    if (end > 0) return start + end;
    start = next;
  }
  return 0;
}

// Where the last word begins, with the word before it when it is a number: the "Atelier 3" of "3
// Grande Rue, Saint-Lieu Atelier 3" may hide the town.
size_t StartOfLastWord(std::string_view text) {
  const std::string_view whole = kernel::Trim(text);
  size_t start = kernel::WordStart(whole, whole.size());
  if (kernel::HasDigit(whole.substr(start)))
    start = kernel::WordStart(whole, kernel::SkipBackWhile(whole, start, kernel::IsSpace));
  const std::string_view before = kernel::Trim(whole.substr(0, start));
  const bool follows_word = !before.empty() && kernel::IsAlnum(before.back());
  return follows_word ? start + static_cast<size_t>(whole.data() - text.data()) : 0;
}

// The places of the text where a comma may be missing, the likeliest first, if the answer asks for
// one.
std::vector<size_t> CommasToTry(const SLCInstance& instance, std::string_view text) {
  const bool has_found = HasFound(instance);
  if (has_found && instance.search.unmatched.empty()) return {};
  if (has_found && !instance.Block().postcode.token) {
    if (const size_t end = EndOfWordsBeforeTown(instance, text); end > 0) return {end};
  }
  const TOKToken* part = TextToPart(instance);
  if (part == nullptr) return {};
  const bool has_postcode = instance.Block().postcode.token.has_value();
  const bool has_address = std::ranges::any_of(instance.search.matches, IsAddress);
  if (has_found && ((has_address && !has_postcode) || !LeavesWords(instance, *part))) return {};

  size_t start = 0;
  for (size_t commas = 0; commas < part->piece; ++commas) start = text.find(',', start) + 1;
  std::string_view joined = text.substr(start, text.find(',', start) - start);
  if (const size_t at = joined.find(part->raw); at != joined.npos) {
    joined = joined.substr(at, part->raw.size());
    start += at;
  }
  std::vector<size_t> commas = SLCMissingCommas(instance.settings, joined);
  // Beside a postcode any words are soon found, so only a comma that the street asks for is tried.
  const bool has_street = SLCStreetEnd(instance.settings, joined) > 0;
  if (has_postcode && (has_found || has_street) && !commas.empty()) {
    commas = {commas.front()};
  }
  for (size_t& comma : commas) comma += start;
  return commas;
}

// Where a floor or flat ends behind which the house's number follows, or 0: a comma parts the house
// from "1st Floor 12 Queen Street".
size_t EndOfUnitBeforeHouse(const SLCInstance& instance,
                            const house_numbers::TypedNumbers& numbers) {
  using house_numbers::Counts;
  const std::span<const house_numbers::Number> all = numbers.All();
  if (std::ranges::any_of(instance.search.matches, IsAddress) || !LeavesHouse(instance, numbers))
    return 0;
  for (size_t i = 1; i < all.size(); ++i) {
    const house_numbers::Number &unit = all[i - 1], &house = all[i];
    const bool is_unit = !unit.word.empty() && unit.counts != Counts::kHouse;
    const auto end =
        static_cast<size_t>(unit.whole.data() + unit.whole.size() - numbers.Text().data());
    if (is_unit && house.counts == Counts::kHouse && kernel::CharAt(numbers.Text(), end) == ' ')
      return end;
  }
  return 0;
}

// An address that was typed without commas is looked for with them. A whole address is better than
// a place.
KXStatus SearchWithComma(SLCInstance& instance, std::string_view text) {
  Quality best_quality(instance);
  if (best_quality.is_sure) return 0;
  std::vector<size_t> commas = CommasToTry(instance, text);
  if (const size_t end = OtherStreetEnd(instance, text); end > 0) {
    std::erase(commas, end);
    commas.insert(commas.begin(), end);
  }
  const bool may_hide_town = !HasFound(instance) && !instance.Block().postcode.token;
  size_t last_word = may_hide_town ? StartOfLastWord(text) : 0;
  if (std::ranges::count(commas, last_word) > 0) last_word = 0;
  if (last_word > 0) commas.push_back(last_word);
  const house_numbers::TypedNumbers numbers(*instance.settings.habits, text);
  if (const size_t end = EndOfUnitBeforeHouse(instance, numbers); end > 0) {
    commas.insert(commas.begin(), end);
  }
  if (commas.empty()) return 0;

  // The Hull of "Kingston Upon Hull" hides no town.
  const auto is_behind_town = [&](const protocol::UnusedItem& item) {
    return item.token + size_t{1} == instance.Tokens().size();
  };

  Answer best(instance);
  for (const size_t comma : commas) {
    if (IsLate(instance)) break;
    RETURN_IF_ERROR(SearchWithCountry(instance, std::string(text).insert(comma, ", ")));
    const Quality quality(instance);
    const bool has_address = std::ranges::any_of(instance.search.matches, IsAddress);
    const bool is_other_house = has_address && LeavesHouse(instance, numbers);
    // Of several addresses nothing is told that they leave over, such as the South of "7 Station
    // Road South".
    const bool hid_town = has_address && instance.search.matches.size() == 1 &&
                          std::ranges::all_of(instance.search.unmatched, is_behind_town);
    const bool had_one_address =
        best.search.matches.size() == 1 && IsAddress(best.search.matches.front());
    const bool is_doubtful = (had_one_address && instance.search.matches.size() > 1) ||
                             (comma == last_word && !hid_town);
    if (quality.rank <= best_quality.rank || is_other_house || is_doubtful) continue;
    if (has_address) return 0;
    best_quality = quality;
    best = Answer(instance);
  }
  best.PutBack(instance);
  return 0;
}

// What the data may write in another way: "12, 3 hoog" as 12-3 in the Netherlands, "2nd Level" and
// "Second Floor" as Level 2, "Flat One" as Flat 1, and "Fifth Avenue" as 5th Avenue. The number of
// a name was found as it was typed, unless it is left over, or the house or the street's type is.
KXStatus SearchOtherWritings(SLCInstance& instance, std::string_view text) {
  const Quality as_typed(instance);
  if (as_typed.is_sure) return 0;
  const bool has_found = HasFound(instance);
  const auto& left_over = instance.search.unmatched;
  const house_numbers::Habits& habits = *instance.settings.habits;
  const auto is_of_name = [&](const protocol::UnusedItem& item) {
    return (item.flags & UnusedFlags::kName) == 0 &&
           !house_numbers::WithOtherNumber(habits, TextOf(instance, item)).empty();
  };
  const auto is_beside_name = [&](const protocol::UnusedItem& item) {
    const std::string_view left = TextOf(instance, item);
    return kernel::IsDigit(kernel::CharAt(left, 0)) ||
           habits.words.Has(settings::WordKind::kType, left);
  };
  const bool misses_name = !has_found || std::ranges::any_of(left_over, is_of_name) ||
                           std::ranges::any_of(left_over, is_beside_name);
  const std::string of_name = misses_name ? house_numbers::WithOtherNumber(habits, text) : "";
  for (const std::string& other : {house_numbers::WithFloorAsAddition({habits, text}),
                                   house_numbers::WithUsualFloor({habits, text}),
                                   house_numbers::WithPlainNumbers(habits, text), of_name}) {
    if (other.empty() || IsLate(instance)) continue;
    Answer answer(instance);
    RETURN_IF_ERROR(SearchWithCountry(instance, other));
    // Where there was nothing, a street without the number helps too: "540 Fifth Avenue".
    const bool has_more =
        !has_found && HasFound(instance) && !std::ranges::any_of(left_over, is_of_name);
    // "Third Floor" may pass for somebody's name, where "3rd Floor" does not.
    const Quality quality(instance);
    const bool is_better =
        quality.is_sure && (!has_found || quality.left_over <= as_typed.left_over);
    if (has_more || is_better) return 0;
    answer.PutBack(instance);
  }
  return 0;
}

// A row of a list may have many columns that are blank.
std::ptrdiff_t CountParts(std::string_view text) {
  return std::ranges::count_if(kernel::Split(text, ','), kernel::HasAlnum);
}

// "Anytown NY, PO Box 7": many finders look for the town at the end. Only what leaves nothing over
// is the address.
KXStatus SearchWithTownLast(SLCInstance& instance, std::string_view text) {
  const auto has_address = [&] { return std::ranges::any_of(instance.search.matches, IsAddress); };
  const bool asks_for_address = instance.settings.search_mode >= SearchMode::kAddress;
  if (has_address() || !asks_for_address || IsLate(instance)) return 0;
  // Whoever begins with the town adds little more than the house.
  constexpr std::ptrdiff_t kMostParts = 6;
  if (CountParts(text) > kMostParts) return 0;
  const std::string_view town = text.substr(0, text.find(','));
  const std::string_view rest = text.substr(std::min(town.size() + 1, text.size()));
  if (instance.Block().all_lines_in_layout || !kernel::HasAlnum(town) || !kernel::HasAlnum(rest))
    return 0;
  // In "2998 Sampleton, 7 Station Road" the number in front is a postcode, unless another was
  // found.
  const bool is_postcode =
      !instance.Block().postcode.token && SLCNamesHouse(instance.settings, rest);
  if (!is_postcode && SLCNamesHouse(instance.settings, town)) return 0;

  Answer answer(instance);
  RETURN_IF_ERROR(SearchWithCountry(instance, std::string(rest).append(", ").append(town)));
  if (!has_address() || !instance.search.unmatched.empty()) answer.PutBack(instance);
  return 0;
}

// "Flat 2a" and "PO Box 7", but not the postcode "AB1 2CD".
bool IsNumbered(std::string_view part) {
  const std::string_view last = kernel::LastWord(part);
  return !last.empty() && kernel::IsDigit(last.front()) &&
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
    size_t at = IsNumbered(part) ? kernel::FindNoCase(text, part) : text.npos;
    const auto is_part_of_word = [&] {
      return kernel::IsAlnum(kernel::CharAt(text, at - 1)) ||
             kernel::IsAlnum(kernel::CharAt(text, at + part.size()));
    };
    while (at != text.npos && (at == start || is_part_of_word())) {
      at = kernel::FindNoCase(text, part, at + 1);
    }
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
  instance.firms_among_names.clear();
  std::string text(search.text);
  if (!KeepsInputLines(settings)) {
    // Some part their lines by semicolons.
    std::ranges::replace(text, ';', ',');
    text = WithoutRepeats(text);
  }
  RETURN_IF_ERROR(SearchWithCountry(instance, text));
  // What has more parts is no address, in whatever way it is searched.
  constexpr std::ptrdiff_t kMostParts = 16;
  if (CountParts(text) <= kMostParts) {
    RETURN_IF_ERROR(SearchForFirmAmongNames(instance, text));
    RETURN_IF_ERROR(SearchWithComma(instance, text));
    RETURN_IF_ERROR(SearchOtherWritings(instance, text));
    RETURN_IF_ERROR(SearchWithTownLast(instance, text));
  }
  const bool verified = instance.search.result.status == protocol::ResultStatus::kVerified;
  if (settings.verification && verified) USGCountSearch();
  return 0;
}

}  // namespace search_client
