/*
 * Sets the values of an address on the layout's lines, with as little loss as its ways of filling
 * allow. Build tries one way after another and keeps the best; for each, Fill repeats whole passes
 * over the lines until one needs no repeat. In a pass item_ moves forward through the items, while
 * frames are placed apart at both ends of a line, and TakeAlong can move it back to carry a group
 * to the next line. StartPass resets what a pass has gathered, but unsplit_ lasts through all
 * passes of one way.
 */
#include "engine/format/line_builder.h"

#include <algorithm>
#include <utility>

#include "engine/format/formatter.h"
#include "engine/format/instance.h"
#include "engine/format/values/special_abbreviations.h"
#include "kernel/text/scanning.h"

namespace format {
namespace {

constexpr size_t kUsualValues = 8;  // of one address

// Break points become blanks, and every second mark of a suppression the closing one.
void FinishMarks(std::string& text) {
  // Until this runs, the same mark opens and closes. It must see a text once and as a whole: the
  // first mark stays, the second becomes kMarkEnd, the third opens again.
  bool inside = false;
  for (char& c : text) {
    if (c == kBreakPoint) {
      c = ' ';
    } else if (c == ItemValue::kMarkStart) {
      if (inside) c = ItemValue::kMarkEnd;
      inside = !inside;
    }
  }
}

bool IsOfTown(const FMTLayoutItem& item) {
  return item.element.object == datafiles::kPlace || item.element.object == datafiles::kPostcode;
}

bool IsBarcode(const DDFElementTable& table, const FMTLayoutItem& item) {
  const DDFElementCode& element = item.element;
  return element.object == kAddenzaItem &&
         (table.objects[kAddenzaItem].levels[element.level].tags[element.tag].flags &
          AddenzaFieldDef::kBarcode) != 0;
}

}  // namespace

void LineBuilder::Build(const ValueSource& source, KXFAddr& address) {
  instance_ = source.instance;
  layout_ = source.layout;
  address_ = &address;
  values_.Start(source);
  address.values.reserve(kUsualValues);
  Fill(Way::kShared);
  // Special abbreviations cut what they cannot shorten: a French number stays beside its street.
  if (lost_ > 0 && layout_->lines.size() > 1 && !layout_->special_abbreviations) {
    Way best = way_;
    size_t least = lost_;
    // If kShared loses 12 bytes and both kTight and kParted lose 5, kTight stays best, as an equal
    // loss does not replace it. If kTorn then loses nothing, the loop ends before kPlain, which
    // drops commas and is taken only when it loses nothing at all.
    for (const Way way : {Way::kTight, Way::kParted, Way::kTorn, Way::kPlain}) {
      if (least == 0) break;
      Fill(way);
      if (lost_ >= least || (way == Way::kPlain && lost_ > 0)) continue;
      best = way;
      least = lost_;
    }
    // The lines hold the way tried last, so the best one is filled once more if it was another.
    if (way_ != best) Fill(best);
  }
  address.values.resize(value_count_);
}

void LineBuilder::Fill(Way way) {
  way_ = way;
  unsplit_.assign(layout_->lines.size(), false);
  // This comes to an end, because a pass that fails has split a text on a line where that was
  // allowed, and Lose forbids it there. Each repeat has at least one such line less.
  do {
    StartPass();
  } while (!FillLines());
}

void LineBuilder::StartPass() {
  address_->lines.resize(layout_->lines.size());
  for (size_t i = 0; i < layout_->lines.size(); ++i) {
    address_->lines[i].text.clear();
    address_->lines[i].flags = layout_->lines[i].flags;
  }
  address_->addenza_lines.clear();
  address_->warning = 0;
  frame_ = 0;
  // The frames stand first among the items and have frame_ as their own cursor, so the ordinary
  // items begin behind them.
  item_ = last_item_ = layout_->frames;
  waited_ = 0;
  value_count_ = 0;
  lost_ = 0;
  remainder_.clear();
  split_.reset();
  terminator_.reset();
  last_filled_line_ = 0;
}

// False when the lines have to be filled again, with fewer texts split.
bool LineBuilder::FillLines() {
  for (size_t line = 0; line < layout_->lines.size(); ++line) {
    line_ = line;
    width_ = layout_->lines[line].width;
    extra_.clear();
    if (!SkipPassedItems(line)) return false;
    PlaceFrames(false);
    const size_t closing = std::min(ClosingWidth(), width_ - Line().text.size());
    width_ -= closing;
    if (!remainder_.empty()) {
      PlaceRemainder();
    } else if (!layout_->lines[line].is_constant && !PlaceItems()) {
      return false;
    }
    width_ += closing;
    PlaceFrames(true);
    EndLine();
  }
  if (!SkipPassedItems(layout_->lines.size())) return false;
  // An address does not end with a terminator.
  if (terminator_ && terminator_->line == last_filled_line_) {
    address_->lines[terminator_->line].text.resize(terminator_->place);
  }
  return true;
}

// Items that should have stood above the line and found no room there are lost, which is said on
// this line, or behind the last line on that one.
bool LineBuilder::SkipPassedItems(size_t line) {
  for (; item_ < layout_->items.size() && layout_->items[item_].last_line < line; ++item_) {
    // A layout may name a retained text again on the line where it goes on.
    const FMTLayoutItem& item = layout_->items[item_];
    const bool continued =
        (item.flags & FMTLayoutItem::kMaySplit) != 0 && split_ && split_->element == item.element;
    if (!continued && !values_.Get(item_, line_).text.empty() && !Lose(item_)) return false;
  }
  return true;
}

// An item has no place. False when a split text may be to blame, which then stays in one piece.
bool LineBuilder::Lose(size_t item) {
  if (split_) {
    // The range holds at least the line of the split itself, even when the loss is found on that
    // same line.
    for (size_t line = split_->line; line < std::max(line_, split_->line + 1); ++line) {
      unsplit_[line] = true;
    }
    return false;
  }
  const ItemValue& value = values_.Get(item, line_);
  lost_ += value.text.size();
  Line().flags |= value.line_flags;
  Warn(KXFAddr::kOverflow);
  return true;
}

bool LineBuilder::MaySplit(size_t line) const {
  return (layout_->lines[line].flags & FMTLayoutLine::kMaySplit) != 0 && !unsplit_[line];
}

// The rest of a retained text has a line for itself. Where it is too long for that, its first part
// goes back to the line above if there is room.
void LineBuilder::PlaceRemainder() {
  // Taken out first, so that the next line goes on with the items unless another break puts a rest
  // back.
  std::string rest = std::exchange(remainder_, {});
  const size_t break_point = rest.find(kBreakPoint);
  const bool breaks = break_point != std::string::npos;
  if (breaks && MaySplit(line_)) {
    remainder_ = rest.substr(break_point + 1);
    rest.resize(break_point);
    split_->line = line_;
  } else if (breaks && rest.size() > width_) {
    std::string& above = address_->lines[line_ - 1].text;
    // The blank and the first part must fit above: with 8 characters there and the break point at
    // 6, that makes 15. They go in before that line's terminator, whose place then moves by 7.
    if (above.size() + 1 + break_point <= layout_->lines[line_ - 1].width) {
      const bool terminated = terminator_ && terminator_->line == line_ - 1;
      const size_t place = terminated ? terminator_->place : above.size();
      above.insert(place, " " + rest.substr(0, break_point));
      if (terminated) terminator_->place += break_point + 1;
      rest.erase(0, break_point + 1);
    }
  }
  if (layout_->special_abbreviations) width_ = std::max(width_, rest.size());
  if (rest.size() > width_) {
    lost_ += rest.size() - width_;
    Warn(KXFAddr::kTruncated);
  }
  Append(rest);
}

// The literals that begin or end the current line.
void LineBuilder::PlaceFrames(bool closing) {
  for (; frame_ < layout_->frames; ++frame_) {
    const FMTLayoutItem& frame = layout_->items[frame_];
    const bool closes = (frame.flags & FMTLayoutItem::kClosesLine) != 0;
    if (frame.first_line != line_ || closes != closing) break;
    // PlaceItem uses item_ for last_item_ and for the groups, so it points to the frame for the
    // moment and goes back afterwards.
    const size_t next = std::exchange(item_, frame_);
    if (const ItemValue& value = values_.Get(frame_, line_); !value.text.empty()) {
      PlaceItem(frame, value);
    }
    item_ = next;
  }
}

// What the line needs for its end.
size_t LineBuilder::ClosingWidth() const {
  size_t width = 0;
  for (size_t i = frame_; i < layout_->frames && layout_->items[i].first_line == line_; ++i) {
    width += layout_->items[i].literal.size();
  }
  return width;
}

// False as for FillLines.
bool LineBuilder::PlaceItems() {
  const std::vector<FMTLayoutItem>& items = layout_->items;
  std::optional<size_t> count;  // not known before there is something to place
  while (item_ < items.size() && items[item_].MayStandOn(static_cast<uint16_t>(line_))) {
    const FMTLayoutItem& item = items[item_];
    const ItemValue& value = values_.Get(item_, line_);
    // Empty items are passed without using up the line's share. One of extra data still leaves its
    // sign in extra_, so that those behind it keep their position.
    if (value.text.empty()) {
      Line().flags |= value.line_flags;
      if (item.element.object == kAddenzaItem) extra_ += KXFAddr::kNextAddenzaItem;
      ++item_;
      continue;
    }
    if (count == 0) break;
    // An item with repeat 2 ends two lines before it is placed on the third, or sooner if its last
    // line has come.
    if (waited_ < item.repeat && item.last_line > line_) {
      ++waited_;
      break;
    }
    if (!count) {
      // The share limits how many items with text the line takes. In the other ways the limit is
      // the number of all items, so the width decides.
      count = way_ == Way::kShared ? share_.Count(*layout_, values_, item_, line_) : items.size();
      if (count == 0) break;
    }
    const Fit fit = PlaceItem(item, value);
    if (fit == Fit::kNextLine) break;
    --*count;
    waited_ = 0;
    const size_t placed = item_++;
    if (fit == Fit::kNowhere) return Lose(placed);
    if (!remainder_.empty()) break;
  }
  return true;
}

LineBuilder::Fit LineBuilder::PlaceItem(const FMTLayoutItem& item, const ItemValue& value) {
  const std::string& line = Line().text;
  std::string_view text = value.text;
  if (MaySplit(line_)) text = text.substr(0, text.find(kBreakPoint));
  std::string_view separator = line.empty() ? std::string_view() : SeparatorFor(item);
  if (SparesComma(separator, text)) separator.remove_prefix(1);
  const size_t before = separator.size() + item.prefix.size();
  const size_t length = before + text.size() + item.suffix.size();
  const bool joins = JoinsLastItem(item);
  const bool same_object = joins && LastItem().element.object == item.element.object;
  // The separator in front of a group is not counted, as the group would begin a new line without
  // it: "Flat 2" behind ", " takes 8 characters here, but adds 6 to a group that it begins.
  const auto add_to = [&](Group& group, bool goes_on) {
    if (!goes_on) group = GroupFromHere();
    group.length += goes_on ? length : length - separator.size();
  };
  add_to(group_, joins);
  add_to(same_object_, same_object);
  if (line.size() + length > width_) {
    if (layout_->special_abbreviations) {
      // With special abbreviations the line grows past its width for now, and EndLine has it
      // shortened.
      width_ = line.size() + length;
    } else if (!line.empty() && item.last_line > line_) {
      // The group already counts the item that did not fit. If no later line has room for it, the
      // items of the same object are tried by themselves; failing that, the item moves on alone.
      if (joins && !TakeAlong(group_) && same_object) TakeAlong(same_object_);
      return Fit::kNextLine;
    } else if (!line.empty() && line.size() + before >= width_) {
      // Not one character of the text would fit, as with width 10, 8 characters used and a
      // separator of 2. On an empty line the text is cut instead.
      return Fit::kNowhere;
    } else {
      lost_ += line.size() + length - width_;
      Warn(KXFAddr::kTruncated);
    }
  }

  Append(separator);
  Append(item.prefix);
  Append(text);
  Append(item.suffix);
  if (text.size() < value.text.size()) {
    remainder_ = value.text.substr(text.size() + 1);
    split_ = {line_, item.element};
  }
  Line().flags |= value.line_flags;
  Record(item, value);
  last_item_ = item_;
  return Fit::kYes;
}

// This item's separator_before goes ahead of the last item's separator_after, unless it is just
// the usual one. An empty usual separator means a blank.
std::string_view LineBuilder::SeparatorFor(const FMTLayoutItem& item) const {
  const FMTLayoutItem& last = LastItem();
  if (item.element.object == kLiteral || last.element.object == kLiteral) return {};
  if (layout_->TabSeparatePostcode && layout_->purpose == FMTPurpose::kPicklist &&
      item.element.object == datafiles::kPostcode && item.element.level == 0) {
    return "\t";
  }
  const std::string& usual = layout_->element_separator;
  if ((item.flags & FMTLayoutItem::kOwnSeparators) != 0 && item.separator_before != usual) {
    return item.separator_before;
  }
  if ((last.flags & FMTLayoutItem::kOwnSeparators) != 0) return last.separator_after;
  return usual.empty() ? std::string_view(" ") : usual;
}

// "Flat B 10 Beach Road" can be read without it, "Level 2 20 Queen Street" cannot.
bool LineBuilder::SparesComma(std::string_view separator, std::string_view text) const {
  if (way_ != Way::kPlain || separator != ", ") return false;
  // The line has text here, since PlaceItem gives an empty line no separator.
  return !kernel::IsDigit(Line().text.back()) || !kernel::IsDigit(kernel::CharAt(text, 0));
}

bool LineBuilder::JoinsLastItem(const FMTLayoutItem& item) const {
  if (Line().text.empty() || way_ == Way::kTorn) return false;
  const bool may_part = way_ == Way::kParted && IsOfTown(LastItem()) && IsOfTown(item);
  return !may_part && GoesWith(LastItem(), last_item_ == group_.item, item);
}

LineBuilder::Group LineBuilder::GroupFromHere() const {
  return {.item = item_,
          .item_before = last_item_,
          .line_length = Line().text.size(),
          .extra_length = extra_.size(),
          .value_count = value_count_,
          .lost = lost_,
          .line_flags = Line().flags,
          .warning = address_->warning};
}

// An item goes on the next line. If some line has room for all of its group, those in front of it
// go with it.
bool LineBuilder::TakeAlong(const Group& group) {
  // The group may go no further than the last line of its first item, even if items behind it
  // could.
  const size_t end = layout_->items[group.item].last_line;
  const auto begin = layout_->lines.begin();
  const bool room = std::any_of(
      begin + static_cast<ptrdiff_t>(line_) + 1, begin + static_cast<ptrdiff_t>(end) + 1,
      [&](const FMTLayoutLine& line) { return !line.is_constant && line.width >= group.length; });
  if (!room) return false;
  // Takes everything back to what GroupFromHere noted, so that the next line places the items
  // again from the group's first one.
  Line().text.resize(group.line_length);
  Line().flags = group.line_flags;
  address_->warning = group.warning;
  extra_.resize(group.extra_length);
  value_count_ = group.value_count;
  lost_ = group.lost;
  item_ = group.item;
  last_item_ = group.item_before;
  return true;
}

void LineBuilder::Record(const FMTLayoutItem& item, const ItemValue& value) {
  // Entries are reused and overwritten from pass to pass; value_count_ says how many are valid,
  // and Build cuts off the rest.
  if (value_count_ == address_->values.size()) address_->values.emplace_back();
  KXFAddr::Value& entry = address_->values[value_count_++];
  entry.element = {item.element.object, item.element.level, item.element.tag};
  entry.text = value.text;
  FinishMarks(entry.text);
  if (item.element.object != kAddenzaItem) return;
  extra_.append(item.prefix).append(entry.text).append(item.suffix) += KXFAddr::kNextAddenzaItem;
}

void LineBuilder::EndLine() {
  KXFAddr::Line& line = Line();
  // Signs at the end are cut off and those between items stay; a line with nothing but signs gives
  // no entry.
  if (const size_t last = extra_.find_last_not_of(KXFAddr::kNextAddenzaItem); last != extra_.npos) {
    address_->addenza_lines.push_back({extra_.substr(0, last + 1), static_cast<uint16_t>(line_)});
  }
  FinishMarks(line.text);
  if (width_ > layout_->lines[line_].width) {
    // Back to the layout's width before Terminate runs, because Append cuts by width_.
    width_ = layout_->lines[line_].width;
    if (!ApplySpecialAbbreviations(*instance_, *layout_, line_, line)) Warn(KXFAddr::kTruncated);
  }
  // A comma would be read as one of the bars, and the address ends above them.
  if (!line.text.empty() && !IsBarcode(*instance_->elements, LastItem())) {
    last_filled_line_ = line_;
    Terminate();
  }
}

void LineBuilder::Terminate() {
  const FMTLayoutItem& item = LastItem();
  const bool own = (item.flags & FMTLayoutItem::kOwnTerminators) != 0;
  // With own terminators such as {.*;} the line above ends in "." in place of its former
  // terminator, and this line in ";".
  if (own && terminator_) {
    std::string& above = address_->lines[terminator_->line].text;
    above.replace(terminator_->place, std::string::npos, item.terminator_before);
    above.resize(std::min<size_t>(above.size(), layout_->lines[terminator_->line].width));
  }
  if (!own && layout_->line_terminator.empty()) return;
  // The place before the terminator is kept, so that FillLines can cut it off the last line and
  // PlaceRemainder can insert text in front of it.
  terminator_ = {line_, Line().text.size()};
  Append(own ? std::string_view(item.terminator_after) : layout_->line_terminator);
}

void LineBuilder::Append(std::string_view part) {
  std::string& line = Line().text;
  // Cuts without a warning; PlaceItem and PlaceRemainder count the loss before they call this.
  line += part.substr(0, width_ - line.size());
}

void LineBuilder::Warn(uint32_t line_flag) {
  Line().flags |= line_flag;
  // An overflow replaces a truncation noted earlier, but a truncation does not replace an
  // overflow.
  if (line_flag == KXFAddr::kOverflow) {
    address_->warning = kOverflowed;
  } else if (address_->warning == 0) {
    address_->warning = kTruncated;
  }
}

}  // namespace format
