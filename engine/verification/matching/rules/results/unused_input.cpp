/*
 * Finds the text that a match did not use and decides what becomes of each piece. For the address,
 * SLGResultEncodeMatch sorts the map and lets UnusedAddressInput go through the gaps between its
 * entries; Account sends each gap to one of a few handlers, which excuse it, put it into the
 * record or list it with flags. The handlers share `account_`, where all text that has found a
 * place is noted, and `excused_`, which belongs to the gap in hand. Names are handled apart, with
 * a map and tokens of their own. The match itself may change on the way: its record, check flags
 * and word score.
 */
#include "engine/verification/matching/rules/results/results.h"

#include <algorithm>
#include <cassert>
#include <functional>
#include <optional>

#include "engine/verification/client/protocol/check_flags.h"
#include "engine/verification/client/protocol/unused_flags.h"
#include "engine/verification/client/support/element_texts.h"
#include "engine/verification/client/support/numbers.h"
#include "engine/verification/matching/core/data/element_search.h"
#include "engine/verification/matching/core/text/text_tools.h"
#include "engine/verification/matching/core/text/token_text.h"
#include "engine/verification/matching/core/text/word_lists.h"
#include "engine/verification/matching/rules/countries/singapore.h"
#include "engine/verification/matching/rules/countries/street_check.h"
#include "engine/verification/matching/scoring/position/excuses.h"
#include "engine/verification/matching/scoring/position/skipped_words.h"
#include "kernel/error.h"
#include "kernel/text/text.h"

namespace matching {
namespace {

using protocol::UnusedItem;

void SLGWriteComponent(std::vector<UnusedItem>& items, const SLGToken& token, std::string_view text,
                       uint32_t flags) {
  items.push_back(
      {.token = token.index, .flags = static_cast<uint16_t>(flags), .text = std::string(text)});
}

// What joins a text to the next one belongs to neither: the stroke of "7/14".
std::string_view WithoutJoint(std::string_view text) {
  const auto only_joins = [](char c) { return kernel::IsSpace(c) || kernel::IsAmong(c, ",-/"); };
  while (!text.empty() && only_joins(text.back())) text.remove_suffix(1);
  return text;
}

// The account of one match's address tokens. Each gap of its map ends in one of four ways: it is
// excused, its text joins an element of the address, it is the letter of a house number, which the
// client gets in a list of its own, or it is listed.
class UnusedAddressInput {
 public:
  // The map must be sorted and must not be empty, because the handlers read its front entry and
  // take its order for the order of typing. The references point into the match, so changes to its
  // record are seen at once.
  UnusedAddressInput(const SLGInstance& instance, SLGMatch& match, std::vector<UnusedItem>& items)
      : instance_(instance),
        options_(instance.options),
        tokens_(instance.request.tokens),
        match_(match),
        map_(match.map),
        items_(items) {}

  void List() {
    ListGaps(tokens_, map_, gaps_);
    AddSkippedWords(instance_, match_.data, map_, gaps_);
    // The bounds of the street and the end of the premise part are needed by the handlers, so they
    // are settled before the first gap is accounted for.
    for (size_t entry = 0; entry < map_.size(); ++entry) {
      if (!IsStreet(map_[entry])) continue;
      if (!first_street_) first_street_ = entry;
      last_street_ = entry;
    }
    premise_end_ = EndOfPremisePart();
    for (const Gap& gap : gaps_) {
      // Gaps of mere punctuation are neither listed nor noted.
      if (kernel::HasAlnum(TextOf(tokens_, gap))) Account(gap);
    }
    // Each path through Account therefore has to settle the full text of its gap, including what
    // it cuts off before listing.
    assert(std::ranges::all_of(gaps_, [&](const Gap& gap) { return IsAccountedFor(gap); }));
  }

 private:
  static bool IsStreet(const SLGMapEntry& entry) {
    return entry.element.object == datafiles::kStreet;
  }
  static bool IsPremise(const SLGMapEntry& entry) {
    return entry.element.object == datafiles::kPremise;
  }
  static bool IsOfPlace(const SLGMapEntry& entry) {
    return entry.element.object == datafiles::kPlace ||
           entry.element.object == datafiles::kPostcode;
  }
  bool InMode(SearchMode mode) const { return instance_.request.search_mode == mode; }
  bool NumberLeadsStreet() const {
    return instance_.tables.shared->numberAssociation ==
           DDFVelmoraSharedSettings::kNumberBeforeStreet;
  }
  bool NumberFollowsStreet() const {
    return instance_.tables.shared->numberAssociation ==
           DDFVelmoraSharedSettings::kNumberBehindStreet;
  }
  bool SplitsCareOf() const { return options_.SplitCareOf && InMode(SearchMode::kAddress); }
  // A list shows the addresses as they are.
  bool MayJoinElements() const {
    // In verification, a partial match or one among several goes into a list, and its record must
    // not take up input.
    const bool is_listed = match_.IsPartial() || !instance_.search.alternatives.empty();
    return !options_.premise_can_be_unknown && !(options_.verification && is_listed);
  }
  // Adds nothing when no street is mapped, because the text then cannot be placed before one.
  uint32_t BeforeStreet() const { return first_street_ ? UnusedFlags::kBeforeMatch : 0; }

  bool IsAccountedFor(const Gap& gap) const {
    return kernel::HoldsWords(account_, TextOf(tokens_, gap));
  }

  size_t EndOfPremisePart() const;
  void Account(const Gap& gap);
  // The text has its place in the account.
  void Settle(std::string_view text) { account_.append(text).append(" "); }
  void Write(const SLGToken& token, std::string_view text, uint32_t flags);
  void ListWholeToken(const Gap& gap);
  void ListBeforeRuralPremise(const SLGToken& token, std::string_view text);
  void ListStartOfToken(const LeftOver& left_over);
  bool MayBelongToStreet(const Gap& gap);
  void SLGResultEncodeTokenText(const LeftOver& left_over, const SLGMapEntry& entry, bool before);
  void LeaveOutOfWordScore(const Gap& gap);
  bool LacksPremiseBeforeStreet() const;
  bool JoinElement(const LeftOver& left_over, const SLGMapEntry& entry, std::string_view text,
                   bool before);

  const SLGInstance& instance_;
  const Options& options_;
  const Tokens& tokens_;
  SLGMatch& match_;
  const Map& map_;
  std::vector<UnusedItem>& items_;
  Gaps gaps_;
  std::optional<size_t> first_street_, last_street_;  // entries
  size_t premise_end_ = 0;                            // a token
  std::string account_;                               // all that has found its place
  // Renewed by Account for each gap and added by Write.
  uint32_t excused_ = 0;                              // a flag for what is listed now
};

void UnusedAddressInput::Account(const Gap& gap) {
  const LeftOver left_over{instance_, match_.data, map_, gap, TextOf(tokens_, gap)};
  const Excuse* excuse = FindExcuse(left_over);
  excused_ = excuse != nullptr ? UnusedFlags::kLeavesNoDoubt : 0;
  // An excuse can still leave the text listed. Then it only adds kLeavesNoDoubt to the flags and
  // the gap goes on as usual.
  if (excuse != nullptr && !excuse->is_listed) {
    if (instance_.trace.Detail()) {
      instance_.trace.Print("Not listed as unused: \"%s\" - %s\n",
                            std::string(left_over.text).c_str(), excuse->reason);
    }
    return Settle(left_over.text);
  }

  const SLGMapEntry *left = left_over.Left(), *right = left_over.Right();
  if (left_over.IsWholeToken()) {
    // MayBelongToStreet holds only for a gap behind the last street entry, so there is an entry at
    // gap.left() to which the text can be attached.
    return MayBelongToStreet(gap) ? SLGResultEncodeTokenText(left_over, map_[gap.left()], false)
                                  : ListWholeToken(gap);
  }
  const bool leads_street = IsStreet(map_.front()) && !InMode(SearchMode::kDataOnly);
  // Text before the first entry in its token is listed as such, unless the match begins with a
  // street. Then it is treated as text beside that street, except in data-only mode.
  if (gap.right == 0 && !leads_street) return ListStartOfToken(left_over);
  // Between house and street the text normally goes behind the house. Where the type stands ahead
  // of the street's name, it is taken as the start of the street instead.
  const bool is_street_type =
      left != nullptr && right != nullptr && IsPremise(*left) && IsStreet(*right) &&
      (options_.habits->type_leads || TypeLeadsName(left_over, WholeElement(right->element)));
  // With no entry on the left, the right one has to be there, since a gap with neither would be a
  // whole token and has been dealt with above.
  const bool before = left == nullptr || is_street_type;
  SLGResultEncodeTokenText(left_over, before ? *right : *left, before);
}

void UnusedAddressInput::Write(const SLGToken& token, std::string_view text, uint32_t flags) {
  SLGWriteComponent(items_, token, text, flags | excused_);
  // An empty text stands for the whole token, so the account must get the token's text in its
  // place.
  Settle(text.empty() ? token.text : text);
}

// What stands below the street may as well be a locality or a county that the data lack, so no
// element and no line takes it.
void UnusedAddressInput::ListWholeToken(const Gap& gap) {
  const SLGToken& token = tokens_[gap.token];
  const SLGMapEntry& first = map_.front();
  uint32_t flags = UnusedFlags::kOpen | UnusedFlags::kWholeToken;
  // There are entries before this token. It is either within the premise part, and so before the
  // street if one is mapped, or behind the match.
  if (gap.right > 0) {
    flags |= gap.token < premise_end_ ? BeforeStreet() : UnusedFlags::kAfterMatch;
    return Write(token, {}, flags);
  }

  if (NumberLeadsStreet() && IsPremise(first) && SplitsCareOf()) {
    // From here on the token stands before the whole match. A "care of" with something behind it
    // in the token is not marked as one.
    const auto care_of = SLGCareOfFind(instance_, token, 0);
    if (care_of && !care_of->followed) flags |= UnusedFlags::kCareOf;
  } else if (NumberLeadsStreet() && IsStreet(first) && gap.token + 1 == first.token) {
    // The number of this token already belongs to the match, so the words before it are listed as
    // a part of their own. The token as a whole then changes from open to consumed, so that its
    // text is not offered twice.
    if (token.rural_premise) {
      ListBeforeRuralPremise(token, token.text);
      flags = UnusedFlags::kConsumed | UnusedFlags::kWholeToken;
    }
    flags |= UnusedFlags::kTokenBeforeStreet;
  }
  Write(token, {}, flags | BeforeStreet());
}

// Of "Rose Cottage 99" only the number has joined the match.
void UnusedAddressInput::ListBeforeRuralPremise(const SLGToken& token, std::string_view text) {
  // Steps back over anything behind the last digits, then over the digits: "Rose Cottage 99" is
  // cut at 13 and trimmed to "Rose Cottage". A text without digits, or with nothing before them,
  // ends up empty and is not listed.
  const size_t end = kernel::SkipBackWhile(text, text.size(), std::not_fn(kernel::IsDigit));
  text = kernel::Trim(text.substr(0, kernel::SkipBackWhile(text, end, kernel::IsDigit)));
  if (!kernel::HasAlnum(text)) return;
  // Goes around Write, so neither the excuse flag nor the account is touched. Both callers settle
  // the full text themselves.
  SLGWriteComponent(items_, token, text,
                    UnusedFlags::kOpen | UnusedFlags::kPartOfToken | UnusedFlags::kBeforeMatch);
}

void UnusedAddressInput::ListStartOfToken(const LeftOver& left_over) {
  const SLGMapEntry& first = map_.front();
  const SLGToken& token = left_over.Token();
  const std::string_view text = WithoutJoint(left_over.text);

  const auto units = std::ranges::count_if(token.units.units, [&](const InputUnit& unit) {
    // Compares places in the token with the length of the text, which works because the text
    // begins where the token does.
    return unit.characters.first < text.size();
  });
  // "Unit 3 Sample Retail Park" has a premise before its locality, "Old Sampleford" has not.
  const bool is_premise = !IsPremise(first) && SLHHasDigit(text);
  // Before a premise the text is open, except that in enhanced mode, without EnhancePartSpent,
  // only a single unit is. Two units before the house are then partly spent.
  bool is_open = is_premise || (IsPremise(first) && (!InMode(SearchMode::kEnhanced) ||
                                                     options_.EnhancePartSpent || units == 1));
  uint32_t flags = UnusedFlags::kPartOfToken | BeforeStreet();
  const auto care_of = IsPremise(first) && NumberLeadsStreet()
                           ? SLGCareOfFind(instance_, token, first.characters.first)
                           : std::nullopt;
  if (care_of && !care_of->followed) {
    // Here the "care of" goes into the record, in front of the text of the first element, and is
    // not listed. A partial match has no final address to carry it, and when splitting is on it is
    // listed with its own flag.
    if (options_.FormatCareOf && !match_.IsPartial() && !SplitsCareOf()) {
      KXAllocating what("SLG: Failed to store retained \"Care of\"premise prefix form");
      SLGResultSetElementText(match_.data, first.element, text, /*before=*/true);
      return Settle(text);
    }
    is_open = true;
    if (SplitsCareOf()) flags |= UnusedFlags::kCareOf;
  }
  // Has the last word: another word for a flat is not left open, even if a rule above has opened
  // it.
  is_open = is_open && !IsOtherWordOfFlat(left_over);
  Write(token, text, flags | (is_open ? UnusedFlags::kOpen : UnusedFlags::kPartlySpent));
}

// The number of the token behind the last of the premise part. The token of the street is none, nor
// is the last one where the record has a street that was not recognised: "87 Mersae Road".
size_t UnusedAddressInput::EndOfPremisePart() const {
  size_t last = 0, end = 0;
  for (const SLGMapEntry& entry : map_) {
    // The sorted map makes this the first street entry. Premise entries in tokens 0 and 1 with no
    // street in map or record give 2; if the record has a street all the same, the result is 1.
    if (IsStreet(entry)) return entry.token;
    if (IsOfPlace(entry)) continue;
    last = entry.token;
    end = last + 1;
  }
  return match_.data.FindObject(datafiles::kStreet) != nullptr ? last : end;
}

// A flat may be typed between street and town: "12 High Street, Flat 2, Anytown". Nothing joins the
// street that could be a locality.
bool UnusedAddressInput::MayBelongToStreet(const Gap& gap) {
  const bool may_join = !InMode(SearchMode::kDataOnly) && !options_.Country().units_precede_house;
  if (!may_join || !last_street_ || gap.right <= *last_street_) return false;
  // The text must lie between the last street entry and a place or postcode in a later token.
  // Without such an entry behind it, the text might be the place itself.
  const auto behind_street = map_.begin() + static_cast<ptrdiff_t>(*last_street_);
  const auto place = std::find_if(behind_street, map_.end(), IsOfPlace);
  if (place == map_.end() || place->token <= gap.token) return false;

  const std::string& text = tokens_[gap.token].text;
  if (!options_.Country().units_are_named) {
    // Where units have no names, a digit anywhere or a single letter followed by a blank is enough
    // to take the text for a unit.
    return SLHHasDigit(text) || (kernel::IsAnyLetter(text[0]) && CharAt(text, 1) == ' ');
  }
  if (!SLGTextHasPremiseToken(instance_, text)) return false;
  std::string_view rest = text;
  const std::string_view word = TakeWord(rest);
  const bool is_box = kernel::EqualNoCase(word, "BOX") || kernel::EqualNoCase(word, "BX");
  // This test also leaves a mark on the match: a unit was typed and the record has no P21 to hold
  // it. Box words are exempt, though they too may belong to the street.
  if (!is_box && !SLGHasElement(match_.data, "P21"_element, {.ranges = true, .non_empty = true}))
    match_.check_flags |= CheckFlags::kUnitLeftOver;
  return true;
}

// An operator is shown this text, so it need not count against the match too.
void UnusedAddressInput::LeaveOutOfWordScore(const Gap& gap) {
  // Only units that SLGResultWordScore has counted may be taken out. For partial and enhanced
  // matches it starts at the first entry, so text before that entry is not in the count.
  const bool was_counted = (!match_.IsPartial() && !InMode(SearchMode::kEnhanced)) ||
                           (!NumberLeadsStreet() && gap.right > 0);
  if (!was_counted) return;
  const auto units = static_cast<uint32_t>(
      std::ranges::count_if(tokens_[gap.token].units.units, [&](const InputUnit& unit) {
        return unit.characters.first >= gap.from && unit.characters.first < gap.to;
      }));
  // Keeps the unsigned count from wrapping and the division below from meeting 0. Unmatched units
  // added nothing to the sum, so only the count changes: 200 over 3 units is 66, and without the
  // unused one it is 200 / 2 = 100.
  if (units >= match_.word_count) return;
  match_.word_count -= units;
  match_.word_score = static_cast<uint16_t>(match_.word_score_sum / match_.word_count);
}

void UnusedAddressInput::SLGResultEncodeTokenText(const LeftOver& left_over,
                                                  const SLGMapEntry& entry, bool before) {
  const SLGToken& token = left_over.Token();
  if (options_.verification) LeaveOutOfWordScore(left_over.gap);

  const DDFElementCode element = WholeElement(entry.element);
  const bool lacks_type =
      IsStreet(entry) && !left_over.gap.inside && !TypeWasTyped(left_over, element);
  std::string words = lacks_type ? WithoutStreetType(left_over, element)
                                 : std::string(kernel::Trim(left_over.text));
  if (IsStreet(entry) && options_.retains_floor_and_unit)
    SLGCountrySGPInsertFloorUnit(instance_, match_, words);
  // The whole gap is noted here, because the text listed below may have lost its street type,
  // joints and leading marks.
  Settle(left_over.text);

  // A view into `words`, which therefore must not change any more from here on.
  std::string_view text = WithoutJoint(kernel::Trim(words));
  // Behind a house number, "-14" keeps its dash, so that SLGResultSetElementText can make "12-14"
  // of it. Other texts lose their leading marks.
  const bool continues_number = IsPremise(entry) && !before && SLGStartsWithDashDigit(text);
  // "#9" says that the 9 is a flat's.
  const auto is_mark = [](char c) { return !kernel::IsPartOfWord(c) && c != '#'; };
  if (!continues_number) text.remove_prefix(kernel::SkipWhile(text, 0, is_mark));
  // The client already gets this letter through `letters`, and listing it here would show it
  // twice.
  const bool is_letter_of_number =
      text.size() == 1 && std::ranges::any_of(match_.letters, [&](const auto& item) {
        return item.token == token.index && item.letter == text[0];
      });
  if (!kernel::HasAlnum(text) || is_letter_of_number) return Settle(left_over.text);

  const bool ends_with_rural_premise = token.rural_premise && before;
  if (ends_with_rural_premise) ListBeforeRuralPremise(token, text);
  // Where the type of the street is missing, a word in its place stands for it, and is no text of
  // its own.
  const bool replaces_type =
      lacks_type && !SLHHasDigit(text) && (!before || TypeLeadsName(left_over, element));
  // Nor is the E of "400 King St E", where there is only a King St W.
  const SLGMapEntry* next = left_over.Right();
  // The entry in hand may be the house while the street stands on the right, so both sides are
  // looked at.
  const bool adjoins_street = IsStreet(entry) || (next != nullptr && IsStreet(*next));
  const bool is_direction = adjoins_street && options_.habits->has_directions &&
                            SLGIsDirection(instance_.Settings(), text);
  // Nor is the 4 of "Contoh Avenue 4", where the postcode has led to Contoh Avenue 3.
  const bool is_other_number = IsStreet(entry) && entry.unmatched_number && SLHHasDigit(text);
  // Such text says something about an element already matched, or about a place, and must not
  // become part of an address line. It is listed as partly spent.
  const bool is_no_line = IsOfPlace(entry) || replaces_type || is_direction || is_other_number ||
                          left_over.gap.inside || IsOtherWordOfFlat(left_over);
  // "5 Flat 8 Mill Lane" would read as number 8.
  const SLGMapEntry* previous = left_over.Left();
  const bool parts_house_from_street = previous != nullptr && next != nullptr &&
                                       IsPremise(*previous) && IsStreet(*next) &&
                                       SLGTextHasPremiseToken(instance_, text);
  // JoinElement changes the record, so it stands last and is reached only when no other reason
  // decides. Text that parts house and street stays out of the record but is listed as open.
  const bool is_kept = ends_with_rural_premise || (!is_no_line && !parts_house_from_street &&
                                                   JoinElement(left_over, entry, text, before));
  // Compares addresses, so `entry` has to be an element of `map_` and not a copy. Where the number
  // leads, a street that ends the map does not count, as nothing mapped follows it.
  const bool is_beside_street =
      IsStreet(entry) && (NumberFollowsStreet() || (NumberLeadsStreet() && &entry != &map_.back()));
  Write(token, text,
        (is_kept      ? UnusedFlags::kConsumed
         : is_no_line ? UnusedFlags::kPartlySpent
                      : UnusedFlags::kOpen) |
            (before ? UnusedFlags::kBeforeMatch : UnusedFlags::kAfterMatch) |
            (left_over.IsWholeToken() ? UnusedFlags::kWholeToken : UnusedFlags::kPartOfToken) |
            (is_beside_street ? UnusedFlags::kBesideStreet : 0));
}

bool UnusedAddressInput::LacksPremiseBeforeStreet() const {
  for (const settings::OrderEntry& entry : options_.default_order) {
    if (entry.element.object == datafiles::kStreet) break;
    // Looks at the premise elements that the default order puts ahead of the street. An element
    // with an empty text counts as lacking.
    if (entry.element.object == datafiles::kPremise &&
        !SLGHasElement(match_.data, entry.element, {.ranges = true, .non_empty = true}))
      return true;
  }
  return false;
}

// When addresses are enhanced, the text joins the element beside which it was typed. The result
// says whether it has.
bool UnusedAddressInput::JoinElement(const LeftOver& left_over, const SLGMapEntry& entry,
                                     std::string_view text, bool before) {
  if (!InMode(SearchMode::kEnhanced) || !MayJoinElements()) return false;
  const SLGMapEntry* next = left_over.Right();
  // Where the number follows the street, digits between street and house belong to the house: with
  // "4" unused before a mapped "12", the house becomes "4 12".
  const bool leads_next_premise = NumberFollowsStreet() && IsStreet(entry) && !before &&
                                  kernel::IsDigit(text[0]) && next != nullptr && IsPremise(*next);
  if (leads_next_premise) {
    SLGResultSetElementText(match_.data, next->element, text, /*before=*/true);
    return true;
  }
  const bool at_edge = before ? left_over.Left() == nullptr : next == nullptr;
  // At the outer edge of the match, with every premise element before the street filled, the text
  // could be something other than part of its neighbour. It is left to be listed as open.
  if (options_.Country().units_are_named && NumberLeadsStreet() && at_edge &&
      !LacksPremiseBeforeStreet())
    return false;
  SLGResultSetElementText(match_.data, entry.element, text, before);
  return true;
}

}  // namespace
}  // namespace matching

void SLGResultEncodeNameTokenText(const SLGInstance& instance, SLGMatch& match,
                                  std::vector<protocol::UnusedItem>& items) {
  const matching::Tokens& names = instance.request.name_tokens;
  if (!match.HasRecord() || names.empty()) return;
  matching::Gaps gaps;
  // The gaps are those between neighbouring entries, so the map has to be in order first.
  SLGSortMap(match.name_map);
  ListGaps(names, match.name_map, gaps);
  for (const matching::Gap& gap : gaps) {
    const std::string_view text = kernel::Trim(TextOf(names, gap));
    // Measured before trimming, so blanks at its ends do not make a whole token look like a part.
    // Unlike whole address tokens, names are sent with their text.
    const bool is_whole = gap.size() == names[gap.token].text.size();
    if (!kernel::HasAlnum(text)) continue;
    matching::SLGWriteComponent(
        items, names[gap.token], text,
        UnusedFlags::kOpen | UnusedFlags::kName |
            (is_whole ? UnusedFlags::kWholeToken : UnusedFlags::kPartOfToken));
  }
}

void SLGResultEncodeMatch(const SLGInstance& instance, SLGMatch& match,
                          std::vector<protocol::UnusedItem>& items) {
  // UnusedAddressInput reads the first entry of the map without asking, so an empty map has to
  // stop here.
  if (!match.HasRecord() || match.map.empty()) return;
  SLGSortMap(match.map);
  matching::UnusedAddressInput(instance, match, items).List();
}

void SLGResultSetElementText(LL2Data& record, const DDFElementCode& element, std::string_view text,
                             bool before) {
  KXAllocating what("SLG: Failed to extend tag text");
  const DDFElementCode whole = matching::WholeElement(element);
  // A record of two sets may have the house and the run that stands for it; the run is shown.
  LL2Tag& tag = SLHAddTag(record, /*ranges=*/true, whole);
  // A tag that is not the element's ordinary one belongs to a run. Its text needs the mark where
  // the member's number is filled in; without it the number would vanish from the line once other
  // text is there.
  const bool is_run = &tag != LL2FindTag(record, whole);
  std::string name(datafiles::FirstName(tag.sTagData));
  if (is_run && name.find(datafiles::kMemberNumber) == std::string::npos)
    name += datafiles::kMemberNumber;

  // With "12" as the name, "Rear" behind it gives "12 Rear" and "-14" gives "12-14". An empty name
  // leaves the text alone, without a stray blank.
  const std::string blank = name.empty() || SLGStartsWithDashDigit(text) ? "" : " ";
  tag.sTagData = before ? std::string(text) + blank + name : name + blank + std::string(text);
  tag.wMatchNum = datafiles::kUnmatched;  // the element has only this name now
}
