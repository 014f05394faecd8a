#include "engine/verification/client/search/results/unused_input.h"

#include <utility>

#include "engine/datafiles/records/walks.h"
#include "engine/format/layouts/layout.h"
#include "engine/verification/client/protocol/match_flags.h"
#include "engine/verification/client/search/countries/countries.h"
#include "engine/verification/client/support/word_pool.h"
#include "kernel/error.h"
#include "kernel/text/scanning.h"
#include "kernel/text/text.h"

namespace search_client {
namespace {

using protocol::SearchMode;
using protocol::UnusedItem;

void InsertUnused(SLCMatch& match, UnusedItem item) {
  const auto place = std::ranges::find_if(
      match.unused, [&](const UnusedItem& other) { return other.token >= item.token; });
  match.unused.insert(place, std::move(item));
}

// What was typed below the street may be a county, which must not stand above the house. The French
// engine tells places apart, and lists none.
bool MayBePlace(const ClientSettings& settings, const UnusedItem& item) {
  constexpr uint32_t kBelow = UnusedFlags::kWholeToken | UnusedFlags::kAfterMatch;
  return !settings.Traits().leftovers_are_classified &&
         (item.flags & (kBelow | UnusedFlags::kBesideStreet)) == kBelow;
}

std::vector<UnusedItem*> ItemsToPlace(const ClientSettings& settings, SLCMatch& match) {
  const bool only_care_of = settings.SplitCareOf && settings.search_mode == SearchMode::kAddress;
  if (settings.search_mode != SearchMode::kEnhanced && !only_care_of) return {};

  const uint32_t excluded = UnusedFlags::kConsumed | UnusedFlags::kName |
                            (settings.EnhancePartSpent ? 0 : UnusedFlags::kPartlySpent);
  std::vector<UnusedItem*> items;
  for (UnusedItem& item : match.unused) {
    const bool is_care_of = (item.flags & UnusedFlags::kCareOf) != 0;
    if ((item.flags & excluded) != 0 || MayBePlace(settings, item)) continue;
    if (is_care_of || !only_care_of) items.push_back(&item);
  }
  return items;
}

// In Spain unused input goes back to the line on which it was typed, if that one is free.
void PlaceOnOwnLines(const FMTLayoutSpec& layout, const TOKTokenBlock& block,
                     std::vector<UnusedItem*>& items, std::vector<KXFAddr::Line>& lines) {
  if (lines.size() != block.line_count) return;
  for (UnusedItem* item : items) {
    const size_t line = block.tokens[item->token].line;
    const std::string_view text = kernel::Trim(item->text);
    if (!lines[line].text.empty() || text.size() > layout.lines[line].width) continue;
    lines[line].text = text;
    Consume(*item);
  }
  std::erase_if(items, [](const UnusedItem* item) { return IsConsumed(*item); });
}

// The first line behind those that are kept for the addressee's name, for constant text or, like a
// barcode above the address, for extra data.
size_t SLCFirstFreeLine(const FMTLayoutSpec& layout) {
  size_t first = 0;
  for (uint16_t line = 0; line < layout.lines.size(); ++line) {
    bool is_used = false, is_reserved = layout.lines[line].is_constant;
    for (const FMTLayoutItem& item : layout.items) {
      if (!item.MayStandOn(line)) continue;
      is_used = true;
      const bool has_own_line =
          item.element.object == datafiles::kName || item.element.object == format::kAddenzaItem;
      is_reserved = is_reserved ||
                    (has_own_line && item.IsFixed() && (item.flags & FMTLayoutItem::kNamed) != 0);
    }
    if (is_reserved) {
      first = line + 1u;
    } else if (is_used) {
      return first > 0 ? line : 0;
    }
  }
  return first;
}

// Works on a copy of the lines, which is of no use after a failure.
class Placement {
 public:
  Placement(const FMTLayoutSpec& layout, const KXFAddr& address, size_t first, bool shunt)
      : lines(address.lines), layout_(layout), first_(first), limit_(lines.size()), shunt_(shunt) {
    const std::string_view separator = kernel::Trim(layout.element_separator);
    joint_ = std::string(separator.substr(0, 1)) + " ";
    stands_alone_.resize(lines.size());
  }

  bool PlaceAll(std::span<UnusedItem* const> items) {
    if (shunt_ && !MakeRoom(items.size())) return false;
    for (size_t i = items.size(); i-- > 0;) {
      if (room_ > 0) --room_;
      if (!Place(std::string(kernel::Trim(items[i]->text)), first_ + room_)) return false;
    }
    EndLines();
    return true;
  }

  std::vector<KXFAddr::Line> lines;
  bool moved = false;  // a text of the address has had to give way

 private:
  size_t Width(size_t line) const { return layout_.lines[line].width; }
  // Lines with extra data, also where their items have no value, and those of constant text.
  bool StaysAsItIs(size_t line) const {
    return layout_.lines[line].is_constant ||
           (layout_.lines[line].flags & FMTLayoutLine::kHasAddenza) != 0;
  }

  // Moves the lines above the first gap down into it.
  bool MakeRoom(size_t wanted) {
    limit_ = first_;
    while (limit_ < lines.size() && !StaysAsItIs(limit_)) ++limit_;
    size_t gap = first_;
    while (gap < limit_ && !lines[gap].text.empty()) ++gap;
    size_t gap_end = gap;
    while (gap_end < limit_ && lines[gap_end].text.empty()) ++gap_end;

    room_ = gap > first_ ? std::min(wanted, gap_end - gap) : 0;
    for (size_t line = gap; room_ > 0 && line-- > first_;) {
      if (lines[line].text.size() > Width(line + room_)) return false;
      lines[line + room_].text = std::exchange(lines[line].text, {});
      moved = true;
    }
    return true;
  }

  bool Place(std::string text, size_t line) {
    for (; line < limit_; ++line) {
      std::string& there = lines[line].text;
      if ((there.empty() || shunt_) && there.size() + text.size() + joint_.size() < Width(line)) {
        moved = moved || !there.empty();
        stands_alone_[line] = there.empty() || stands_alone_[line];
        there = there.empty() ? text : text + joint_ + there;
        return true;
      }
      if (text.size() > Width(line) || !shunt_ || line + 1 == limit_) return false;

      text = std::string(kernel::Trim(std::exchange(there, text)));
      stands_alone_[line] = true;
      if (text.empty()) return true;
      if (text.ends_with(layout_.line_terminator))
        text.resize(text.size() - layout_.line_terminator.size());
      moved = true;
    }
    return false;
  }

  // The new lines get what ends all lines of the layout but the last one.
  void EndLines() {
    const std::string& terminator = layout_.line_terminator;
    bool is_last = true;
    for (size_t line = lines.size(); line-- > first_;) {
      std::string& text = lines[line].text;
      if (text.empty() || StaysAsItIs(line)) continue;
      const bool fits = text.size() + terminator.size() <= Width(line);
      if (stands_alone_[line] && !is_last && fits && !text.ends_with(terminator))
        text += terminator;
      is_last = false;
    }
  }

  const FMTLayoutSpec& layout_;
  const size_t first_;
  size_t limit_;                    // the first line that must stay as it is
  std::vector<bool> stands_alone_;  // by line: unused input, with no line's own end behind it
  size_t room_ = 0;                 // empty lines from the first on
  const bool shunt_;
  std::string joint_;
};

bool HoldsText(const LL2Data& data, std::string_view text) {
  return datafiles::AnyText(data, [&](const DDFElementCode&, std::string_view names) {
    std::string known(datafiles::FirstName(names));
    std::ranges::replace(known, datafiles::kNextItem, ' ');
    return kernel::EqualNoCase(kernel::Trim(known), kernel::Trim(text));
  });
}

// Whether the token was searched for as a postcode, be it one or not.
bool IsPostcode(const TOKToken& token) {
  return token.determined.IsOnly(datafiles::kPostcode) || token.user.IsOnly(datafiles::kPostcode);
}

// Tells whether what has joined the address stands in its lines. It may do so in other words, "Unit
// 12" as 12/230, but the 12 of "12 High Street" is the house's. The digits of a postcode count
// nothing.
class ShownInput {
 public:
  ShownInput(const TOKTokenBlock& block, const SLCMatch& match, std::span<const UnusedItem> joined)
      : is_cut_((match.match_flags & MatchFlags::kTruncated) != 0) {
    for (const KXFAddr::Line& line : match.address.lines->lines) shown_.Add(line.text);
    for (std::string_view part : support::PartsOf(match.postcode)) shown_.Take(part);

    // What else was typed has its own words there.
    support::WordPool rest;
    for (const UnusedItem& item : joined) rest.Add(item.text);
    for (const UnusedItem& item : match.unused) {
      if (!IsConsumed(item)) rest.Add(item.text);
    }
    for (const TOKToken& token : block.tokens) {
      if (IsPostcode(token)) continue;
      for (std::string_view part : support::PartsOf(token.raw)) {
        if (!rest.Take(part)) shown_.Take(part);
      }
    }
  }

  // Unless a line is cut, a text is shown whole or not at all.
  bool Take(std::string_view text) {
    const std::vector<std::string_view> parts = support::PartsOf(text);
    const auto take = [&](std::string_view part) { return shown_.Take(part); };
    if (is_cut_) return std::ranges::all_of(parts, take);
    const auto by = [&](auto is_number) { return std::ranges::find_if(parts, is_number); };
    auto number = by([](std::string_view part) { return kernel::IsDigit(part[0]); });
    if (number == parts.end()) number = by([](std::string_view part) { return part.size() == 1; });
    return number != parts.end() ? take(*number) : std::ranges::all_of(parts, take);
  }

 private:
  support::WordPool shown_;
  bool is_cut_;
};

// What stands between two texts in the input: the hyphen of "32-34", or a blank.
std::string_view JointOf(std::string_view typed, std::string_view first, std::string_view second) {
  const auto is_joint = [](char c) { return kernel::IsAmong(c, " -/"); };
  for (size_t at = 0; (at = kernel::FindNoCase(typed, first, at)) != typed.npos; ++at) {
    const size_t end = at + first.size(), next = kernel::SkipWhile(typed, end, is_joint);
    if (next > end && kernel::StartsWithNoCase(typed.substr(next), second))
      return typed.substr(end, next - end);
  }
  return " ";
}

}  // namespace

void SLCJoinUnusedComponents(const TOKTokenBlock& block, SLCMatch& match) {
  constexpr uint32_t kApart =
      UnusedFlags::kConsumed | UnusedFlags::kPartlySpent | UnusedFlags::kName;
  std::vector<UnusedItem>& items = match.unused;
  for (size_t first = 0; first < items.size(); ++first) {
    if ((items[first].flags & kApart) != 0) continue;
    for (size_t next = first + 1; next < items.size(); ++next) {
      const uint16_t before = items[next - 1].token;
      const bool continues = block.tokens[before].continued && items[next].token == before + 1;
      if (!continues || (items[next].flags & kApart) != 0) break;
      items[first].text.append(JointOf(block.joined, items[next - 1].text, items[next].text));
      items[first].text += items[next].text;
      kernel::CutAt(items[first].text, protocol::kLongestTokenText);
      items[next].flags = UnusedFlags::kConsumed;
    }
  }
}

void SLCAddUnusedPremiseSuffixes(const protocol::FlagMasks& masks, SLCMatch& match) {
  KXAllocating what("SLC: Adding unused premise suffix");
  constexpr uint16_t kFlags =
      UnusedFlags::kOpen | UnusedFlags::kSuffixLetter | UnusedFlags::kPartOfToken;
  for (const protocol::LetterItem& suffix : match.letters) {
    SLCFlagWithCap(masks.whole_address, match.match_flags, MatchFlags::kPremiseSuffix,
                   kDoubtfulConfidence, match.confidence);
    InsertUnused(match, {.token = suffix.token, .flags = kFlags, .text = {suffix.letter}});
  }
}

void AddSetAsideTokens(const TOKTokenBlock& block, std::span<const protocol::Token> sent,
                       SLCMatch& match) {
  const LL2Object* box = match.data.FindObject(datafiles::kPoBox);
  // The engine got nothing of a "Care PO" that has no number.
  const auto was_sent_empty = [&](uint16_t index) {
    const auto token = std::ranges::find(sent, index, &protocol::Token::index);
    return token != sent.end() && token->text.empty();
  };
  KXAllocating what("SLC: Adding unused component");
  for (uint16_t index = 0; index < block.tokens.size(); ++index) {
    const TOKToken& token = block.tokens[index];
    const bool is_lost = token.consumed ? token.po_box && !HoldsText(match.data, token.text)
                                        : box == nullptr && was_sent_empty(index);
    const std::string& text = token.consumed ? token.text : token.raw;
    if (!is_lost || !kernel::HasAlnum(text)) continue;
    InsertUnused(match, {.token = index,
                         .flags = UnusedFlags::kOpen | UnusedFlags::kWholeToken,
                         .text = text.substr(0, protocol::kLongestTokenText)});
  }
}

void ListTypedName(const TOKTokenBlock& block, std::string_view name, SLCMatch& match) {
  const auto holds = [&](std::string_view text) {
    return kernel::FindNoCase(text, name) != text.npos;
  };
  const auto token = std::ranges::find_if(block.tokens, holds, &TOKToken::raw);
  const bool is_listed = std::ranges::any_of(match.unused, holds, &UnusedItem::text);
  if (name.empty() || token == block.tokens.end() || is_listed) return;
  KXAllocating what("SLC: Adding unused component");
  InsertUnused(match, {.token = static_cast<uint16_t>(token - block.tokens.begin()),
                       .flags = UnusedFlags::kOpen | UnusedFlags::kPartOfToken,
                       .text = std::string(name.substr(0, protocol::kLongestTokenText))});
}

void ListWordsAmidPostcode(const TOKTokenBlock& block, SLCMatch& match) {
  const auto holds = [](std::string_view text, std::string_view word) {
    return kernel::AnyWord(text,
                           [&](std::string_view own) { return kernel::EqualFold(own, word); });
  };
  const auto without = [&](std::string_view text, std::string_view words) {
    std::string rest;
    while (!text.empty()) {
      const std::string_view word = kernel::TakeWord(text);
      if (!holds(words, word)) rest.append(rest.empty() ? "" : " ").append(word);
    }
    return rest;
  };
  // The second half of a ZIP+4 is seldom typed.
  const std::string_view own = std::string_view(match.postcode).substr(0, match.postcode.find('-'));
  if (own.empty()) return;
  // By the tokens that were searched for as a postcode, or by all. The fields of a form come in
  // quotes.
  const auto text_typed = [&](bool as_postcode) {
    std::string text;
    for (const TOKToken& token : block.tokens) {
      if (!as_postcode || IsPostcode(token)) text.append(token.raw).append(" ");
    }
    std::erase(text, '"');
    return text;
  };
  const std::string taken = text_typed(true);
  const bool is_as_typed = match.unused.empty() && kernel::EqualNoCase(kernel::Trim(taken), own);
  if (is_as_typed || !without(own, text_typed(false)).empty()) return;

  // The engine knows the others as they were joined to a postcode, "AB112 2CD", or a half of the
  // postcode as theirs, "AB1 Flat 3". A postcode without halves may be the number of a house too.
  const std::string apart = own.find(' ') != own.npos ? without(own, taken) : std::string();
  std::erase_if(match.unused, [&](UnusedItem& item) {
    if (!apart.empty()) item.text = without(item.text, apart);
    return IsPostcode(block.tokens[item.token]) || item.text.empty();
  });
  KXAllocating what("SLC: Adding unused component");
  for (uint16_t index = 0; index < block.tokens.size(); ++index) {
    const TOKToken& token = block.tokens[index];
    if (!IsPostcode(token)) continue;
    std::string raw = token.raw;
    std::erase(raw, '"');
    std::string_view text = raw;
    // The D of "D 10115" is the country's.
    const size_t prefix = kernel::SkipWhile(text, 0, kernel::IsLetter);
    if (kernel::IsDigit(own[0]) && kernel::IsBlankOrEnd(text, prefix)) text.remove_prefix(prefix);
    const std::string others = without(text, own);
    if (!kernel::HasAlnum(others)) continue;
    InsertUnused(match, {.token = index,
                         .flags = UnusedFlags::kOpen | UnusedFlags::kPartOfToken,
                         .text = others.substr(0, protocol::kLongestTokenText)});
  }
}

void ListWhatIsNotShown(const TOKTokenBlock& block, std::span<const UnusedItem> typed,
                        SLCMatch& match) {
  if (!match.address.lines) return;
  std::vector<UnusedItem> joined(typed.begin(), typed.end());
  std::erase_if(joined, [&](const UnusedItem& item) {
    return std::ranges::any_of(match.unused, [&](const UnusedItem& rest) {
      return !IsConsumed(rest) && kernel::FindNoCase(rest.text, item.text) != rest.text.npos;
    });
  });
  if (joined.empty()) return;

  ShownInput shown(block, match, joined);
  for (UnusedItem& item : joined) {
    if (shown.Take(item.text)) continue;
    std::erase_if(match.unused, [&](const UnusedItem& rest) {
      return rest.token == item.token && kernel::FindNoCase(item.text, rest.text) != item.text.npos;
    });
    item.flags = static_cast<uint16_t>((item.flags & ~UnusedFlags::kConsumed) | UnusedFlags::kOpen);
    InsertUnused(match, std::move(item));
  }
}

void SLCDropUsedComponents(const protocol::FlagMasks& masks, SLCMatch& match) {
  std::erase_if(match.unused, IsConsumed);
  constexpr uint32_t kSure = UnusedFlags::kName | UnusedFlags::kLeavesNoDoubt;
  const bool has_address_input = std::ranges::any_of(
      match.unused, [](const UnusedItem& item) { return (item.flags & kSure) == 0; });
  if (has_address_input) {
    SLCFlagWithCap(masks.whole_address, match.match_flags, MatchFlags::kUnusedText,
                   kDoubtfulConfidence, match.confidence);
  }
}

void SLCRetainUnusedInput(const ClientSettings& settings, const FMTLayoutSpec& layout,
                          const TOKTokenBlock& block, SLCMatch& match) {
  KXFAddr& address = *match.address.lines;
  std::vector<UnusedItem*> items = ItemsToPlace(settings, match);
  if (StepsOf(settings.kind).unused_input_keeps_its_line)
    PlaceOnOwnLines(layout, block, items, address.lines);
  if (items.empty()) return;
  const size_t first = SLCFirstFreeLine(layout);
  if (first + 1 >= address.lines.size()) return;

  Placement placement(layout, address, first, settings.EnhancedShunt);
  if (!placement.PlaceAll(items)) {
    match.match_flags |= MatchFlags::kUnusedDidNotFit;
    return;
  }
  address.lines = std::move(placement.lines);
  match.address_action = AddressAction::kEnhanced;
  if (placement.moved) match.match_flags |= MatchFlags::kUnusedPlaced;
  for (UnusedItem* item : items) Consume(*item);
}

}  // namespace search_client
