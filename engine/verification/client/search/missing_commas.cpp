#include "engine/verification/client/search/missing_commas.h"

#include <utility>

#include "engine/indexes/house_numbers/house_numbers.h"
#include "engine/verification/client/search/premises/street_end.h"
#include "kernel/text/scanning.h"
#include "kernel/text/text.h"

namespace search_client {
namespace {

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
  if (kernel::HasDigit(whole.substr(start))) start = kernel::WordStartBefore(whole, start);
  const std::string_view before = kernel::Trim(whole.substr(0, start));
  const bool follows_word = !before.empty() && kernel::IsAlnum(before.back());
  return follows_word ? start + static_cast<size_t>(whole.data() - text.data()) : 0;
}

// In the text that may hold both a street and its town.
std::vector<size_t> CommasBehindStreet(const SLCInstance& instance, std::string_view text) {
  const bool has_found = instance.search.HasFound();
  if (has_found && instance.search.unmatched.empty()) return {};
  if (has_found && !instance.Block().postcode.token) {
    if (const size_t end = EndOfWordsBeforeTown(instance, text); end > 0) return {end};
  }
  const TOKToken* part = TextToPart(instance);
  if (part == nullptr) return {};
  const bool has_postcode = instance.Block().postcode.token.has_value();
  const bool is_enough =
      (instance.search.HasAddress() && !has_postcode) || !LeavesWords(instance, *part);
  if (has_found && is_enough) return {};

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

// "14 High Street, Sampleton, Unit 2" for "14 High Street, Sampleton Unit 2", and "Sample Shoes,
// Unit 2, High Street" for the line without commas. Empty where the unit stands apart already.
std::string WithUnitApart(const house_numbers::TypedNumbers& numbers) {
  const auto is_unit = [](const house_numbers::Number& number) {
    return number.IsWithinHouse() &&
           (number.counts != house_numbers::Counts::kUnit || !number.word.empty());
  };
  const auto first = std::ranges::find_if(numbers.All(), is_unit);
  if (first == numbers.All().end()) return {};
  const auto last = std::find_if_not(first, numbers.All().end(), is_unit) - 1;
  const std::string_view before = numbers.Before(*first), behind = numbers.Behind(*last);
  const auto is_parted = [](std::string_view beside, size_t end) {
    return beside.empty() || !kernel::IsAlnum(beside[end]);
  };
  const std::string_view words_before = kernel::Trim(before), words_behind = kernel::Trim(behind);
  const bool begins_part = is_parted(words_before, words_before.size() - 1),
             ends_part = is_parted(words_behind, 0);
  if (begins_part && ends_part) return {};
  return std::string(before)
      .append(begins_part ? "" : ", ")
      .append(first->whole.begin(), last->whole.end())
      .append(ends_part ? "" : ", ")
      .append(behind);
}

// Where the word ends that "Box 12 High Street" begins with, or 0: without "PO" it may stand before
// a house, when the town has no such box, and end a name: "Jewel Box 12 High Street".
size_t EndOfBoxBeforeHouse(const SLCInstance& instance, std::string_view text) {
  const SearchState& search = instance.search;
  for (const TOKToken& token : instance.Tokens()) {
    const auto is_token = [&](const protocol::UnusedItem& item) {
      return &instance.Tokens()[item.token] == &token;
    };
    const bool is_left = !search.HasFound() || std::ranges::any_of(search.unmatched, is_token);
    std::string_view rest = token.raw;
    const std::string_view word = kernel::TakeWord(rest);
    const bool has_number = kernel::IsDigit(kernel::CharAt(rest, 0));
    if (!is_left || !has_number || !token.continued) continue;
    const auto ends_in_word = [&](const settings::POBoxName& box) {
      return box.name.size() > word.size() && kernel::EqualNoCase(kernel::LastWord(box.name), word);
    };
    const size_t at = text.find(token.raw);
    if (at != text.npos && std::ranges::any_of(instance.settings.record->poBoxNames, ends_in_word))
      return at + word.size();
  }
  return 0;
}

// "12, Musterdorf" for "Musterdorf 12", where no street was typed. Empty for any other text.
std::string WithHouseBeforePlace(const house_numbers::TypedNumbers& numbers) {
  const house_numbers::Number* house = numbers.House();
  if (numbers.All().size() != 1 || house == nullptr) return {};
  const std::string_view place = kernel::Trim(numbers.Before(*house));
  const bool is_all = !place.empty() && kernel::IsAnyLetter(place.back()) &&
                      !kernel::HasAlnum(numbers.Behind(*house));
  return is_all ? std::string(house->whole).append(", ").append(place) : std::string();
}

}  // namespace

MissingCommas FindMissingCommas(const SLCInstance& instance, std::string_view text) {
  std::vector<std::string> texts;
  const auto add = [&](size_t place) {
    if (place == 0) return false;
    std::string parted = std::string(text).insert(place, ", ");
    const bool is_new = std::ranges::count(texts, parted) == 0;
    if (is_new) texts.push_back(std::move(parted));
    return is_new;
  };
  const SearchState& search = instance.search;
  const house_numbers::TypedNumbers numbers(*instance.settings.habits, text);
  if (std::string apart = WithUnitApart(numbers); !apart.empty()) texts.push_back(std::move(apart));
  add(OtherStreetEnd(instance, text));
  std::ranges::for_each(CommasBehindStreet(instance, text), add);
  if (!search.HasAddress()) {
    add(EndOfBoxBeforeHouse(instance, text));
    if (std::string named = house_numbers::WithNameBeforeHouse(numbers); !named.empty())
      texts.push_back(std::move(named));
  }
  // "Musterdorf, Postfach 7" is no house 7.
  const bool has_box = std::ranges::any_of(instance.Tokens(), &TOKToken::po_box);
  const bool may_be_house = !search.HasFound() && !has_box;
  if (std::string apart = WithHouseBeforePlace(numbers); may_be_house && !apart.empty())
    texts.push_back(std::move(apart));
  const bool may_hide_town = !search.HasFound() && !instance.Block().postcode.token;
  const bool has_last_word = may_hide_town && add(StartOfLastWord(text));
  return {std::move(texts), has_last_word};
}

}  // namespace search_client
