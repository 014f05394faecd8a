// Australian tokens. First the end of the address is found, by its state or else by its postcode:
// that token is the boundary. The tokens before it hold the premise and the street, and are split
// wherever a flat, a level or a lot stands before the house number.
#include <utility>

#include "engine/tokeniser/house_numbers.h"
#include "engine/verification/client/search/countries/australian_elements.h"
#include "engine/verification/client/search/countries/countries.h"
#include "engine/verification/client/search/premises/secondary_items.h"
#include "engine/verification/client/search/premises/unused_premise.h"
#include "engine/verification/client/support/numbers.h"
#include "kernel/text/text.h"

namespace search_client {
namespace australia {
namespace {

using kernel::CharAt;
using tokeniser::ItemKind;
using tokeniser::ReplaceBy;
using tokeniser::Without;

constexpr size_t kPostcodeDigits = 4;
// The zero-less number 800 passes this limit and is written back as 0800, while a lone 14 stays
// what it was.
constexpr uint32_t kLowestPostcode = 100;

// Where the places of an address begin.
struct Boundary {
  // Index of the first token of the places. It stays empty when neither a place line, a state nor
  // a postcode was found.
  std::optional<size_t> token;
  size_t shared = 0;  // so many tokens before it may be places too
  // Set when the postcode itself gave the boundary. Shared tokens are then not offered a postcode
  // again.
  bool has_postcode = false;

  // True for a token in front of the boundary, and for every token when there is no boundary.
  bool IsBehind(size_t index) const { return !token || index < *token; }
  // A split in front of the boundary adds a token there. Without this step the last street token
  // would count as a place.
  void Grow() {
    if (token) ++*token;
  }
};

// The tokens behind the moved one step down by one, so a caller that holds an index from before
// has to lower it.
size_t MoveToEnd(TOKTokenBlock& block, size_t index) {
  TOKMoveTokenToEnd(block, index);
  return block.tokens.size() - 1;
}

class BoundarySearch {
 public:
  BoundarySearch(const ClientSettings& settings, TOKTokenBlock& block)
      : settings_(settings), elements_(ElementsOf(settings.kind)), block_(block) {}

  // The state is looked for even when a place line gives the boundary, because that search also
  // splits the state from its neighbours. A postcode is tried only when both have left the
  // boundary empty.
  Boundary Find() {
    boundary_.token = FirstOnLineOf(datafiles::kPlace);
    SLCFindState(boundary_.token.has_value());
    if (boundary_.token) return boundary_;

    if (const auto line = FirstOnLineOf(datafiles::kPostcode)) {
      SLCMarkPostcode(*line);
    } else if (block_.tokens.size() > 1) {
      size_t last = block_.tokens.size() - 1;
      // Tokens that are used up or assigned by the layout are passed over. The loop stops at token
      // 0 whatever it is, so consumption is tested once more below.
      while (last > 0 && (block_.tokens[last].consumed || block_.tokens[last].user.mask != 0))
        --last;
      if (!block_.tokens[last].consumed && block_.tokens[last].determined.mask != 0)
        SLCMarkPostcode(last);
    }
    return boundary_;
  }

 private:
  // The first token that the layout allows to be the object. It never stays the very first.
  std::optional<size_t> FirstOnLineOf(uint16_t object) {
    for (size_t index = 0; index < block_.tokens.size(); ++index) {
      const TOKToken& token = block_.tokens[index];
      if (!token.consumed && token.user.Has(object))
        return index == 0 ? MoveToEnd(block_, 0) : index;
    }
    return std::nullopt;
  }

  void SLCFindState(bool backwards) {
    const size_t count = block_.tokens.size();
    // Backwards the search covers all tokens, from the last one. Forwards it leaves out the first
    // token, unless there are at most two.
    for (size_t step = backwards || count <= 2 ? 0 : 1; step < count; ++step) {
      const size_t index = backwards ? count - 1 - step : step;
      const TOKToken& token = block_.tokens[index];
      if (token.consumed || !token.determined.Has(datafiles::kPlace)) continue;
      for (size_t at = 0; at < token.text.size(); ++at) {
        if (!kernel::StartsWord(token.text, at)) continue;
        const std::string word =
            kernel::Upper(token.text.substr(at, kernel::WordEnd(token.text, at) - at));
        const settings::WordRow* state =
            settings_.habits->words.Find(settings::WordKind::kRegion, word);
        // Only the first form of a row counts as a state, and the first hit ends the search.
        if (state != nullptr && state->forms.front() == word)
          return SLCSplitState(index, at, word.size(), backwards);
      }
    }
  }

  // An address without commas has its street before the locality, in the same token. That shows by
  // a number or a street type with a word behind it: "14 High St Sampleton", but not "St Albans".
  bool HoldsMoreThanLocality(size_t index, size_t end) const {
    const std::string_view text =
        kernel::Trim(std::string_view(block_.tokens[index].text).substr(0, end));
    // In "14 High St Sampleton" the 14 decides at once, as a letter follows it. In "High St
    // Sampleton" it is St, at offset 5. In "St Albans" St is at offset 0, where no type counts, so
    // the result is false.
    for (size_t at = 0, next = 0; at < text.size(); at = next) {
      const std::string_view word = text.substr(at, kernel::WordEnd(text, at) - at);
      next = kernel::SkipBlanks(text, at + word.size());
      const bool is_type = at > 0 && settings::HasWord(settings_.shared->streetDesc.plain, word);
      if ((is_type || SLHHasDigit(word)) && kernel::IsAnyLetter(CharAt(text, next))) return true;
    }
    return false;
  }

  void SLCSplitState(size_t index, size_t start, size_t length, bool backwards) {
    const bool has_street = HoldsMoreThanLocality(index, start);
    // A first token without a street holds places only, so it goes behind the others. A boundary
    // known before then steps down with the tokens it counts.
    if (index == 0 && !has_street) {
      index = MoveToEnd(block_, 0);
      if (backwards && boundary_.token > 0u) --*boundary_.token;
    }
    if (start > 0) {
      // "14 High St Sampleton NSW" as token 0 gives boundary 1 with one shared token, since the
      // street's token holds the locality too. Without a street the token is the locality and
      // becomes the boundary itself.
      if (!backwards) boundary_ = has_street ? Boundary{index + 1, 1} : Boundary{index};
      if (!TOKSplitToken(block_,
                         {index, start, ItemKind::kDetermined, ReplaceBy(elements_.localities)}))
        return;
      // The postcode may stand before the state, as in "Sampleton 2998 NSW".
      AddObject(index, datafiles::kPostcode);
      return SplitBehindState(index + 1, length);
    }

    SplitBehindState(index, length);
    // A boundary from a place line is kept, unless the state starts that very token.
    if (backwards && boundary_.token != index) return;
    boundary_.token = index;
    // The size is read after the split, so this holds only when nothing was split off behind the
    // state. "14 High St", "Sampleton", "2998", "NSW" gives index 3 and shared 2, which opens
    // tokens 1 and 2 to locality and postcode.
    if (index > 2 && index + 1 == block_.tokens.size()) {
      boundary_.shared = 2;
    } else if (index > 0) {
      boundary_.shared = 1;
    }
  }

  void SplitBehindState(size_t index, size_t length) {
    block_.tokens[index].region = true;
    if (TOKSplitToken(block_, {index, length, ItemKind::kDetermined, ReplaceBy({&kState, 1}),
                               ReplaceBy(elements_.localities)})) {
      // The rest has the localities already. In "NSW 2998" it starts with a digit, so postcodes
      // are added. The first character is read unchecked, so the rest must not be empty.
      const bool is_word = kernel::IsAnyLetter(block_.tokens[index + 1].text[0]);
      AddObject(index + 1, is_word ? datafiles::kPlace : datafiles::kPostcode);
    }
  }

  void AddObject(size_t index, uint16_t object) {
    AddElements(block_.tokens[index].determined, *settings_.element_table, ObjectBit(object));
  }

  // Postcodes of the north begin with a 0, which spreadsheets lose.
  void SLCMarkPostcode(size_t index) {
    TOKToken& token = block_.tokens[index];
    // The last four characters are tested, or the whole of a shorter text. A lone "800" passes,
    // but "Sampleton 800" yields " 800", which fails for its blank. The word test keeps out the
    // tail of a longer number such as 12998.
    const size_t start = token.text.size() - std::min(token.text.size(), kPostcodeDigits);
    const std::string digits = token.text.substr(start);
    if (!kernel::StartsWord(token.text, start) || !SLHAllDigits(digits)) return;
    const uint32_t number = SLHParseLeadingNumber(digits)->value;
    if (number < kLowestPostcode) return;

    token.text.replace(start, digits.size(), kernel::Format("%04u", number));
    boundary_ = {index, 0, true};
    const ItemKind kind = token.Kind();
    if (start == 0) {
      TOKSetTokenItems(token, kind, elements_.postcodes);
      // The token before a lone postcode is taken for the locality: "14 High St", "Sampleton",
      // "2998" gives boundary 1. With a further token in front, the one before the locality may
      // hold places too.
      if (index > 1) boundary_.token = index - 1;
      if (index > 2) boundary_.shared = 1;
      return;
    }

    std::vector<DDFElementCode> places = elements_.localities;
    places.insert(places.end(), {kState, kStateName});
    const bool has_street = kind == ItemKind::kDetermined && HoldsMoreThanLocality(index, start);
    // A token assigned by the layout keeps its other items and loses only the postcodes from its
    // first part. Any other token gets the places there.
    const bool split = TOKSplitToken(
        block_, {index, start, kind,
                 kind == ItemKind::kUser ? Without(elements_.postcodes) : ReplaceBy(places),
                 ReplaceBy(elements_.postcodes)});
    if (split && (index > 1 || has_street)) boundary_.shared = 1;
    // "14 High St Sampleton 2998" as token 0 becomes two tokens. The boundary moves to the
    // postcode at 1, and the street's token is shared.
    if (split && has_street) boundary_.Grow();
  }

  const ClientSettings& settings_;
  const Elements& elements_;
  TOKTokenBlock& block_;
  Boundary boundary_;
};

// "Kews via Melbourne" is Kews. The word stays, for the engine to know that something was cut.
bool SLCCutVia(std::string& text) {
  constexpr std::string_view kVia = " VIA ";
  constexpr size_t kShortestName = 3;
  const auto name = std::search_n(text.begin(), text.end(), kShortestName, true,
                                  [](char c, bool) { return kernel::IsAnyLetter(c); });
  // In "Kews via Melbourne" the first run of three letters starts at 0, so the search starts at 4,
  // the blank before the word.
  const size_t via =
      kernel::FindNoCase(text, kVia, static_cast<size_t>(name - text.begin()) + kShortestName + 1);
  if (via == std::string::npos) return false;
  // Here the town starts at 9, and the text is cut to "Kews via ". Without a letter behind the
  // word there is nothing to cut.
  const size_t town =
      kernel::SkipWhile(text, via + kVia.size(), [](char c) { return !kernel::IsAnyLetter(c); });
  if (town == text.size()) return false;
  text.resize(town);
  return true;
}

void CutContinuation(TOKTokenBlock& block, const Boundary& boundary) {
  auto is_locality = [](const tokeniser::TokenItems& list) {
    return list.Holds(kLocality) || list.Holds(kOtherLocality);
  };
  for (size_t index = 0; index < block.tokens.size(); ++index) {
    TOKToken& token = block.tokens[index];
    // A token that is not assigned by the layout qualifies from the boundary on, or one earlier if
    // tokens are shared. Without a boundary only assigned localities qualify. One successful cut
    // ends the loop.
    const bool is_late = !boundary.IsBehind(index + (boundary.shared > 0 ? 1 : 0));
    const bool qualifies = is_locality(token.user) || (is_late && is_locality(token.determined));
    if (!token.consumed && qualifies && SLCCutVia(token.text)) return;
  }
}

// Whether the text begins like "12-14" or "12A-14B".
bool SLCParsePremiseRange(std::string_view separators, std::string_view text) {
  const auto first = SLHParseLeadingNumber(text);
  if (!first) return false;
  // In "12A-14B" the first number ends at 2 and its letter moves the separator to 3. The second
  // number ends at 6, where a single letter is allowed if a blank or the end follows. "12-14th"
  // fails that last test.
  const size_t separator = first->end + (kernel::IsAnyLetter(CharAt(text, first->end)) ? 1 : 0);
  if (!kernel::IsAmong(CharAt(text, separator), separators)) return false;
  const auto second = SLHParseLeadingNumber(text.substr(separator + 1));
  if (!second) return false;
  const size_t end = separator + 1 + second->end;
  return !kernel::IsAnyLetter(CharAt(text, end)) || kernel::IsBlankOrEnd(text, end + 1);
}

class PremiseSplitter {
 public:
  PremiseSplitter(const ClientSettings& settings, TOKTokenBlock& block, Boundary& boundary)
      : settings_(settings),
        elements_(ElementsOf(settings.kind)),
        block_(block),
        boundary_(boundary),
        separators_(settings.extra_separators + settings.flat_separators),
        pieces_(tokeniser::ElementsOf(
            *settings.element_table,
            ObjectBits(datafiles::kPremise, datafiles::kStreet, datafiles::kPoBox))) {}

  void SplitAll() {
    bool was_split = false;
    // The size is read anew on each round because splits add tokens. The second part of a split is
    // thus visited next and may be split again.
    for (size_t index = 0; index < block_.tokens.size(); ++index) {
      TOKToken& token = block_.tokens[index];
      const bool is_taken = token.user.Has(datafiles::kPremise) ||
                            token.user.Has(datafiles::kStreet) ||
                            (token.determined.mask != 0 && boundary_.IsBehind(index));
      // Marks the second part of the split just made, whose items must not be overwritten. The
      // flag is cleared here so that it lasts for one token.
      const bool is_rest = std::exchange(was_split, false);
      if (token.consumed || token.po_box || !is_taken) continue;

      GiveItems(index, is_rest);
      TidyBlanks(token);
      if (!token.MayBe(datafiles::kPremise)) continue;
      // The text is brought into a regular form first, since the splits below work by character
      // positions.
      tokeniser::CloseUpSeparators(token.text, separators_);
      JoinLetters(token.text);
      was_split = StartsWithLot(token) ? SplitLot(index) : SplitNumbers(index);
      // This comes before the next round, so that the second part still lies in front of the
      // boundary.
      if (was_split) boundary_.Grow();
    }
  }

 private:
  void GiveItems(size_t index, bool is_rest) {
    TOKToken& token = block_.tokens[index];
    if (!boundary_.token || token.determined.mask == 0) return;
    if (!is_rest) {
      TOKSetTokenItems(token, ItemKind::kDetermined,
                       tokeniser::ElementsOf(*settings_.element_table, ObjectsBeforeTown(index)));
    }
    // The second part of a split gets here too. "2/14 High St Sampleton" with boundary 1 and
    // shared 1 becomes two tokens with boundary 2, and token 1 is offered the places.
    if (boundary_.shared == 0 || index + boundary_.shared < *boundary_.token) return;
    AddElements(token.determined, *settings_.element_table,
                ObjectBit(datafiles::kPlace) |
                    (boundary_.has_postcode ? 0 : ObjectBit(datafiles::kPostcode)));
  }

  // "12 A Smith St" is the house 12A, but "12 A Street" stands in A Street.
  void JoinLetters(std::string& text) const {
    // The offsets are fixed, so only single blanks match, and the word behind the letter needs two
    // letters. In "12 A Smith St" the blank at 2 is erased, which gives "12A Smith St".
    for (size_t blank = 1; blank + 4 < text.size(); ++blank) {
      const std::string_view behind = std::string_view(text).substr(blank + 3);
      const bool is_lone_letter =
          kernel::IsDigit(text[blank - 1]) && kernel::IsSpace(text[blank]) &&
          kernel::IsAnyLetter(text[blank + 1]) && kernel::IsSpace(text[blank + 2]) &&
          kernel::IsAnyLetter(behind[0]) && kernel::IsAnyLetter(behind[1]);
      if (!is_lone_letter || SLCFindResourcePrefix(settings_.shared->streetDesc.plain, behind))
        continue;

      const size_t number = kernel::SkipBackWhile(text, blank, kernel::IsDigit);
      // The number must start the text or follow a separator or another number. A number behind a
      // word is left as it is.
      const bool is_house_number = number == 0 || kernel::IsAmong(text[number - 1], separators_) ||
                                   tokeniser::NumberBeforeNumber(text, number - 1);
      if (is_house_number) text.erase(blank, 1);
    }
  }

  static bool StartsWithLot(const TOKToken& token) {
    return kernel::StartsWithNoCase(token.text, "LOT ") &&
           (token.determined.Has(datafiles::kPremise) || token.user.Holds(kLot));
  }

  bool SplitLot(size_t index) {
    const TOKToken& token = block_.tokens[index];
    const size_t number = kernel::SkipBlanks(token.text, kernel::WordEnd(token.text, 0));
    // "Lot 12 High St" is cut at 6, behind the 12. If neither blank nor slash follows, the end is
    // the text's length.
    const size_t end = std::min(token.text.find_first_of(" /", number), token.text.size());
    const ItemKind kind = token.Kind();
    // Noted whether or not the split succeeds, because the house number may start a later token.
    lot_ = index;
    return TOKSplitToken(block_,
                         {index, end, kind, ReplaceBy({&kLot, 1}),
                          kind == ItemKind::kUser ? Without({&kLot, 1}) : ReplaceBy(pieces_)});
  }

  // With a house number at the start of this token, a lot before it says nothing more, and a number
  // before it is not the house's.
  void NoteHouseNumber(size_t index) {
    if (const auto lot = std::exchange(lot_, std::nullopt)) {
      block_.tokens[*lot].consumed = block_.tokens[*lot].po_box = true;
    }
    // For "Flat 2" before "14 High St" the 2 is barred from being the house number. An assigned
    // token gives it up only if it has other items and this token may hold the house number
    // instead.
    if (ends_with_number_ != index - 1) return;
    TOKToken& before = block_.tokens[index - 1];
    if (before.determined.mask != 0) {
      before.determined.Remove(kHouseNumber);
    } else if (before.user.items.size() > 1 && block_.tokens[index].user.Holds(kHouseNumber)) {
      before.user.Remove(kHouseNumber);
    }
  }

  bool SplitNumbers(size_t index) {
    const std::string text = block_.tokens[index].text;
    if (index > 0 && kernel::IsDigit(CharAt(text, 0))) NoteHouseNumber(index);

    for (size_t at = 0; at < text.size(); ++at) {
      if (IsFlatSeparator(text, at)) return SplitAtSeparator(index, at);
      const auto number = tokeniser::NumberBeforeNumber(text, at);
      if (!number) continue;
      // At a blank between two numbers this cut goes first. Levels and ranges are tried only if it
      // finds no place to split.
      if (const auto offset = tokeniser::SplitBetweenNumbers(text, at))
        return SplitOffSecondary(index, *offset);

      const bool is_level = kernel::ToUpper(CharAt(text, *number - 1)) == 'L' &&
                            kernel::StartsWord(text, *number - 1);
      // "L2 14 High St" is split at 2, and its first part becomes "L 2". In "2 12-14 High St" the
      // text behind the first blank is a range, so the 2 is split off.
      if (is_level || SLCParsePremiseRange(settings_.extra_separators, text.substr(at + 1))) {
        const bool split = SplitOffSecondary(index, at);
        if (split && is_level) block_.tokens[index].text.insert(*number, " ");
        return split;
      }
    }
    // Only a token without a split is noted, since a first part that is split off loses the house
    // number at once.
    if (tokeniser::EndsWithNumber(text)) ends_with_number_ = index;
    return false;
  }

  // "C/0" is "care of" with a typing error.
  bool IsFlatSeparator(std::string_view text, size_t at) const {
    if (!kernel::IsAmong(text[at], settings_.flat_separators)) return false;
    const bool is_care_of = kernel::ToUpper(CharAt(text, at - 1)) == 'C' &&
                            CharAt(text, at + 1) == '0' && kernel::IsBlankOrEnd(text, at + 2);
    // A number on either side is enough: "2/14" and "G/14" both qualify where the slash is a flat
    // separator.
    return tokeniser::NumberEndingAt(text, at) ||
           (kernel::IsDigit(CharAt(text, at + 1)) && !is_care_of);
  }

  // The first part is a flat or a level, and no house number.
  bool SplitOffSecondary(size_t index, size_t offset) {
    TOKSplit split = {index, offset};
    if (block_.tokens[index].determined.mask != 0) {
      split.first = ReplaceBy(settings_.elements.premise);
      split.second = ReplaceBy(pieces_);
    }
    if (offset == 0 || !TOKSplitToken(block_, split)) return false;
    TOKToken& first = block_.tokens[index];
    first.determined.Remove(kHouseNumber);
    // The last item of an assigned token is never removed, so its list cannot become empty.
    if (first.user.items.size() > 1) first.user.Remove(kHouseNumber);
    // The last token must hold the places too.
    tokeniser::TokenItems& rest = block_.tokens[index + 1].determined;
    if (index + 2 == block_.tokens.size() && rest.mask != 0) rest = {kUnrestricted, {}};
    return true;
  }

  bool SplitAtSeparator(size_t index, size_t at) {
    TOKToken& token = block_.tokens[index];
    // The separator is blanked before the split, so that neither part keeps it.
    token.text[at] = ' ';
    // Input lines that are rebuilt keep their separator.
    if (settings_.search_mode != protocol::SearchMode::kPostcode) token.raw = token.text;
    // A separator at offset 0 has no part before it. "/14 High St" then stays one token and loses
    // its leading blank here.
    if (!SplitOffSecondary(index, at)) {
      kernel::TrimInPlace(block_.tokens[index].text);
      return false;
    }

    TOKToken& house = block_.tokens[index + 1];
    // Behind the separator stands the house, so the flat is taken from its items. An unrestricted
    // token has no list to take it from.
    if (house.determined.IsUnrestricted()) return true;
    const DDFElementCode flats[] = {elements_.flat, elements_.unit_number};
    ChangeItems(house.Items(house.Kind()), Without(flats));
    return true;
  }

  const ClientSettings& settings_;
  const Elements& elements_;
  TOKTokenBlock& block_;
  Boundary& boundary_;
  const std::string separators_;
  const settings::ElementList pieces_;  // what any part before the boundary may be
  std::optional<size_t> lot_, ends_with_number_;
};

}  // namespace
}  // namespace australia

void SLCPrepareAustralianTokens(SLCInstance& instance) {
  const ClientSettings& settings = instance.settings;
  TOKTokenBlock& block = instance.Block();
  // The boundary is shared by all the steps: the splitter holds it by reference and moves it, so
  // the last step gets the index that fits the tokens after splitting.
  australia::Boundary boundary = australia::BoundarySearch(settings, block).Find();
  if (australia::ElementsOf(settings.kind).is_postal && settings.Certification)
    australia::CutContinuation(block, boundary);
  australia::PremiseSplitter(settings, block, boundary).SplitAll();
  if (settings.search_mode != protocol::SearchMode::kPostcode) {
    SLCParseSecondaryInfo(settings, block, boundary.token.value_or(kMostTokens));
  }
}

}  // namespace search_client
