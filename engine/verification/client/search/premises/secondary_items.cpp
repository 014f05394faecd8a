/*
 * Finds flats, levels and bare unit numbers in premise text, before the search in the tokens and
 * after it in the unused input. SLCParseSecondaryInfo gives at most one flat or level a token of
 * its own, apart from the street. After a full match with postcode, SLCStoreSecondaryInfo first
 * adds letters to numbers in the address and then lets SecondaryStore move items there from the
 * unused texts. Both read a text through SecondaryItemsOf, whose items carry their start and end
 * in that text.
 */
#include "engine/verification/client/search/premises/secondary_items.h"

#include "engine/datafiles/records/range.h"
#include "engine/verification/client/search/countries/australian_elements.h"
#include "engine/verification/client/search/premises/unused_premise.h"
#include "engine/verification/client/search/results/unused_input.h"
#include "engine/verification/client/support/element_texts.h"
#include "engine/verification/client/support/numbers.h"
#include "engine/verification/client/support/premise_words.h"
#include "kernel/error.h"

namespace search_client {
namespace {

using support::SecondaryItem;
using SecondaryKind = SecondaryItem::Kind;

// Gives the length of the care-of prefix, or 0 if there is none. MarkRest compares it with the
// size of the text to see whether nothing else is left.
size_t CareOfLength(const ClientSettings& settings, std::string_view text) {
  return SLCFindResourcePrefix(settings.shared->careOf.plain, text).value_or(0);
}

std::vector<SecondaryItem> SecondaryItemsOf(const ClientSettings& settings, std::string_view text) {
  KXAllocating what("SLC: Storing secondary info items");
  support::PremiseWords words;
  SLHParsePremiseText(settings.secondary_info,
                      {settings.separators, settings.flat_separators, settings.element_separators},
                      words, text, CareOfLength(settings, text));
  std::vector<SecondaryItem> items;
  SLHBuildSecondaryItems(true, items, 0, words);
  return items;
}

// The last flat or level of the text, if only words follow it and no house number stands before it.
std::optional<SecondaryItem> ItemToSplitOff(const ClientSettings& settings, std::string_view text) {
  std::vector<SecondaryItem> items = SecondaryItemsOf(settings, text);
  // Plain words go first, so that back() is the last flat or level once numbers are ruled out.
  std::erase_if(items,
                [](const SecondaryItem& item) { return item.kind == SecondaryKind::kOther; });
  const bool has_number =
      std::ranges::count(items, SecondaryKind::kNumber, &SecondaryItem::kind) > 0;
  if (items.empty() || has_number) return std::nullopt;
  // A separator directly behind the item makes it the start of a range, which must not be cut in
  // two.
  const bool begins_range =
      kernel::IsAmong(kernel::CharAt(text, items.back().end), settings.separators);
  return begins_range ? std::nullopt : std::optional(items.back());
}

// "14" becomes "14b".
bool AddLetter(const protocol::LetterItem& suffix, LL2Data& data) {
  KXAllocating what("SLC: Couldn't add premise alpha suffix to data");
  LL2Tag* tag = LL2FindTag(data, {datafiles::kPremise, suffix.level, suffix.tag});
  if (tag == nullptr) return false;
  std::string& text = tag->sTagData;
  const std::string number = std::to_string(suffix.number);
  // Looks for the number as a whole. For 14 in "114 14" the first hit follows a digit and is
  // passed over, and the second gives "114 14b". A number with a letter behind it, such as "14a",
  // gets no other.
  for (size_t at = 0; (at = text.find(number, at)) != std::string::npos; ++at) {
    const size_t end = at + number.size();
    // At the start of the text, at - 1 wraps to the largest size_t, so this relies on CharAt
    // giving no digit for a place past the end.
    if (kernel::IsDigit(kernel::CharAt(text, at - 1)) || kernel::IsAlnum(kernel::CharAt(text, end)))
      continue;
    text.insert(end, 1, kernel::ToLower(suffix.letter));
    return true;
  }
  return false;
}

bool AddLetters(SLCMatch& match) {
  if (match.letters.empty()) return false;
  match.data = datafiles::WithChosenMembers(match.data);
  // The condition does the work: letters that found their number leave the list, the others stay
  // in it.
  return std::erase_if(match.letters,
                       [&](const auto& suffix) { return AddLetter(suffix, match.data); }) > 0;
}

// Moves items from the unused texts into one match. Take compares addresses to find the last
// unused item, so it must be given elements of that match's own list and no copies.
class SecondaryStore {
 public:
  SecondaryStore(const ClientSettings& settings, SLCMatch& match)
      : settings_(settings), elements_(australia::ElementsOf(settings.kind)), match_(match) {}

  // Takes the items of one unused text from its end. False at the first that must stay.
  bool Take(protocol::UnusedItem& unused) {
    const std::vector<SecondaryItem> items = SecondaryItemsOf(settings_, unused.text);
    // The 4 of "2-4 High Street" is the end of a range, and no unit.
    const bool is_spent = (unused.flags & UnusedFlags::kPartlySpent) != 0;
    // Without FormatSecondaryInfo a bare number is taken just from the last unused item, and from
    // a partly spent one not at all.
    const bool takes_number =
        !is_spent && (settings_.FormatSecondaryInfo || &unused == &match_.unused.back());
    // Records that there were items, stored or not; SLCStoreSecondaryInfo returns true in either
    // case.
    found = found || !items.empty();

    // A text without items leaves goes_on true, so the caller moves on to the text before it.
    bool stored = false, goes_on = true;
    // Going backwards keeps the start and end of the earlier items right while the later ones are
    // erased from the text.
    for (auto item = items.rbegin(); item != items.rend() && goes_on; ++item) {
      if (item->kind == SecondaryKind::kOther) continue;
      // The 4 of "Shed 4" stays with its word.
      const auto before = std::next(item);
      const bool stands_alone = before == items.rend() || before->kind != SecondaryKind::kOther;
      const bool is_wanted = item->kind == SecondaryKind::kNumber ? takes_number && stands_alone
                                                                  : settings_.FormatSecondaryInfo;
      goes_on = is_wanted && Store(*item);
      if (goes_on) unused.text.erase(item->start, item->end - item->start);
      stored = stored || goes_on;
    }
    // A text that nothing was taken from keeps its flags.
    if (stored) MarkRest(unused);
    return goes_on;
  }

  bool found = false;

 private:
  bool Has(const DDFElementCode& element) const { return LL2HasTag(match_.data, element); }

  // An address has one level and one flat, and a lot has neither.
  bool Store(const SecondaryItem& item) {
    const bool is_level = item.kind == SecondaryKind::kLevel,
               is_number = item.kind == SecondaryKind::kNumber;
    // A flat and a bare unit number exclude each other. With "Shop 1" before "Unit 9", Unit 9 is
    // stored first and Shop 1 then finds the place taken.
    const bool is_taken =
        is_level ? Has(elements_.level) : Has(elements_.flat) || Has(elements_.unit_number);
    if (is_taken || Has(australia::kLot)) return false;

    KXAllocating what("SLC: Couldn't add secondary info to data");
    std::string number = item.number != support::kNoNumber ? std::to_string(item.number) : "";
    if (item.letter != '\0') number += kernel::ToUpper(item.letter);
    // The name comes from the matching entry, not from the input: "U 9a" is stored as Unit and 9A
    // with the item separator between them. A bare number has neither name nor separator.
    std::string text(is_number ? "" : settings_.secondary_info.Name(item.entry));
    if (!text.empty() && !number.empty()) text += datafiles::kNextItem;
    SLHAddElementText(match_.data, false,
                      is_level    ? elements_.level
                      : is_number ? elements_.unit_number
                                  : elements_.flat,
                      text + number);
    return true;
  }

  void MarkRest(protocol::UnusedItem& unused) const {
    kernel::CollapseBlanks(unused.text);
    kernel::TrimInPlace(unused.text);
    // With no letter or digit left, the item counts as used up.
    if (!kernel::HasAlnum(unused.text)) return Consume(unused);
    const bool is_care_of = CareOfLength(settings_, unused.text) == unused.text.size();
    // Replaces all earlier flags. With kPartlySpent set, Take reads no bare number in the rest as
    // a unit.
    unused.flags =
        UnusedFlags::kPartOfToken |
        (is_care_of ? UnusedFlags::kOpen | UnusedFlags::kCareOf : UnusedFlags::kPartlySpent);
  }

  const ClientSettings& settings_;
  const australia::Elements& elements_;
  SLCMatch& match_;
};

}  // namespace

void SLCParseSecondaryInfo(const ClientSettings& settings, TOKTokenBlock& block, size_t limit) {
  const australia::Elements& elements = australia::ElementsOf(settings.kind);
  const std::vector<DDFElementCode> flats = {elements.flat, elements.unit_number},
                                    levels = {elements.level};
  // Goes back from the last token and ends at the first split. A token with a premise among its
  // user items is tried at any index, others just below the limit.
  for (size_t index = block.tokens.size(); index-- > 0;) {
    const TOKToken& token = block.tokens[index];
    const bool may_be_premise =
        token.user.Has(datafiles::kPremise) || (token.determined.mask != 0 && index < limit);
    const auto item =
        !token.consumed && may_be_premise ? ItemToSplitOff(settings, token.text) : std::nullopt;
    if (!item) continue;
    // Room for both cuts is checked before the first, so that no item is left half split off.
    if (block.tokens.size() + 2 > kMostTokens) return;

    // What follows the item may be the street; what stands before it is not.
    TOKSplitToken(block, {index, item->end});
    // The end was cut first, so item->start still holds in this token. In "Rose House Level 3" the
    // item runs from 11 to 18; the cut at 11 leaves Rose House here, and index++ moves on to the
    // token with Level 3.
    if (item->start > 0) {
      TOKSplitToken(block, {index++, item->start, tokeniser::ItemKind::kDetermined,
                            tokeniser::Without(elements.streets)});
    }
    // The 2 of "Level 2" is not that of Suite 2.
    ChangeItems(block.tokens[index].determined,
                tokeniser::ReplaceBy(item->kind == SecondaryKind::kLevel ? levels : flats));
    return;
  }
}

bool SLCStoreSecondaryInfo(const ClientSettings& settings, const TOKTokenBlock& block,
                           SLCMatch& match) {
  // With any other match code the match stays as it is, letters included.
  if (match.code != MatchCode::kFullWithPostcode) return false;
  const bool added_letter = AddLetters(match);

  SecondaryStore store(settings, match);
  for (auto unused = match.unused.rbegin(); unused != match.unused.rend(); ++unused) {
    const TOKToken& token = block.tokens[unused->token];
    if (IsConsumed(*unused) || token.consumed || !token.MayBe(datafiles::kPremise)) continue;
    // An item that has to stay also keeps those before it from being taken.
    if (!store.Take(*unused)) break;
  }
  return added_letter || store.found;
}

}  // namespace search_client
