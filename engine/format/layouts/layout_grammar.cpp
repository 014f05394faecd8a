#include "engine/format/layouts/layout_grammar.h"

#include <algorithm>

#include "engine/format/instance.h"
#include "engine/format/layouts/layout_sets.h"
#include "engine/format/messages.h"
#include "kernel/error.h"
#include "kernel/logs/log.h"
#include "kernel/text/characters.h"
#include "kernel/text/text.h"

namespace format {
namespace {

constexpr size_t kLongestToken = 127;
constexpr size_t kLongestDescription = 127;
constexpr size_t kLongestSetCode = 15;
constexpr size_t kLongestItemName = 63;
constexpr int32_t kWidestLine = 32767;  // no value is longer
constexpr size_t kMostItems = 65535;    // "<" can repeat the element order without end

std::string_view CutNext(std::string_view& text, char delimiter) {
  const size_t end = text.find(delimiter);
  std::string_view part = text.substr(0, end);
  text.remove_prefix(end == std::string_view::npos ? text.size() : end + 1);
  return part;
}

std::string_view SetNameOf(const DDFElementTable::Level& set) {
  return std::string_view(set.description).substr(0, set.description.find(kDisplayHint));
}

// What an object on a line says about the line.
struct LineMark {
  uint16_t object;
  FMTLayoutLine::Kind kind;
  uint32_t flag;
};
constexpr LineMark kLineMarks[] = {
    {datafiles::kName, FMTLayoutLine::kNames, FMTLayoutLine::kHasNames},
    {datafiles::kCodeText, FMTLayoutLine::kCodeText, FMTLayoutLine::kHasCodeText},
    {kAddenzaItem, FMTLayoutLine::kAddenza, FMTLayoutLine::kHasAddenza},
    {datafiles::kUnplaced, FMTLayoutLine::kUnplaced, FMTLayoutLine::kHasUnplaced},
};

}  // namespace

bool Covers(const DDFElementCode& named, const DDFElementCode& element) {
  auto covers = [](uint16_t a, uint16_t b) { return a == kAnyElement || a == b; };
  return named.object == element.object && covers(named.level, element.level) &&
         covers(named.tag, element.tag) && covers(named.item, element.item);
}

AddenzaReference::Found FindAddenzaItem(const DDFElementTable& table, std::string_view text,
                                        AddenzaReference* reference) {
  using Found = AddenzaReference::Found;
  using Level = DDFElementTable::Level;
  using Tag = DDFElementTable::Tag;
  *reference = {.set_code = CutNext(text, '.').substr(0, kLongestSetCode)};
  const std::string_view name = CutNext(text, '.').substr(0, kLongestItemName);
  // Only the first letter counts: the editor writes "NotImputed" and "IsImputed".
  if (kernel::StartsWithNoCase(text, "N")) reference->flags = FMTLayoutItem::kWithoutMarked;
  if (kernel::StartsWithNoCase(text, "I")) reference->flags = FMTLayoutItem::kWhetherMarked;

  const std::vector<Level>& sets = table.objects[kAddenzaItem].levels;
  const std::string_view code = reference->set_code;
  auto set = std::ranges::find_if(sets, [&](const Level& level) {
    return !level.tags.empty() &&
           kernel::EqualFold(std::string_view(level.tags[0].fullName).substr(0, code.size()), code);
  });
  if (set == sets.end()) return Found::kNo;
  if ((set->tags[0].flags & DDFElementTable::kNotAvailable) != 0) {
    const std::string detail = set->tags[0].fullName.substr(0, 6) + " (" + set->description + ")";
    KXComponentLog(kComponentAddenza, "Configured Addenza Set not available:", detail.c_str());
  }

  auto item = std::ranges::find_if(set->tags, [&](const Tag& tag) {
    const std::string_view full_name = tag.fullName;
    return full_name.size() > code.size() &&
           kernel::EqualFold(full_name.substr(code.size() + 1), name);
  });
  if (item == set->tags.end()) return Found::kNo;
  if ((item->flags & DDFElementTable::kNotAvailable) != 0) return Found::kNotAvailable;
  reference->set = &*set;
  reference->item = &*item;
  reference->element = {kAddenzaItem, static_cast<uint16_t>(set - sets.begin()),
                        static_cast<uint16_t>(item - set->tags.begin())};
  return Found::kYes;
}

LineParser::LineParser(const FMTInstance& instance, FMTLayoutSpec& layout)
    : instance_(instance),
      layout_(layout),
      order_(DDFGetItemOrder(*layout.variation, layout.retention, layout.sub_premise_format)),
      placed_(order_.size()) {}

KXStatus LineParser::ParseLine(uint16_t line, std::string_view text) {
  line_ = line;
  elements_ = 0;
  shared_ = ends_in_flow_ = false;
  description_fixed_ = false;
  hints_.clear();
  groups_.clear();
  for (bool last = false; !last;) {
    last = text.find(',') == std::string_view::npos;
    const std::string_view token = CutNext(text, ',').substr(0, kLongestToken);
    RETURN_IF_ERROR(ParseToken(token, last));
  }
  for (FMTLayoutItem& literal : std::exchange(waiting_, {})) {
    literal.flags |= FMTLayoutItem::kClosesLine;
    RETURN_IF_ERROR(AddFrame(std::move(literal)));
  }
  Line().is_constant = elements_ == 0 && !ends_in_flow_ && HasFrame();
  if (elements_ == 0 && !Line().is_constant) flowing_ = true;
  return 0;
}

KXStatus LineParser::Finish() {
  if (!flowing_ || layout_.lines.empty()) return 0;
  const auto last = static_cast<uint16_t>(layout_.lines.size() - 1);
  return AddFlowingItems(order_.size(), std::min(flow_start_, last), last);
}

KXStatus LineParser::ParseToken(std::string_view token, bool last) {
  if (token.empty()) {
    if (!flowing_) flow_start_ = line_;
    return 0;
  }
  if (auto* definition = DDFFindElementDefinition(*instance_.format, token)) {
    return AddDefinition(*definition, last);
  }
  if (const size_t quote = token.find('"'); quote != std::string_view::npos) {
    const std::string_view literal = token.substr(quote + 1);
    return AddLiteral(literal.substr(0, literal.find('"')));
  }
  const char first = kernel::ToUpper(token[0]);
  if (first == 'W' && token.size() > 1 && kernel::IsDigit(token[1])) {
    Line().width =
        static_cast<uint16_t>(std::clamp(kernel::ToLong(token.substr(1)), 0, kWidestLine));
    return 0;
  }
  if (first == 'T') {
    // The first title stays; without one this also names a line that holds several things.
    if (!description_fixed_ || Line().description.empty()) Line().description = token.substr(1);
    description_fixed_ = true;
    return 0;
  }
  if (first == '<' || first == '>' || token.starts_with("...")) return AddFlowToken(first);
  return AddElement(token);
}

// A group without elements only says that the line is not for flowing ones.
KXStatus LineParser::AddDefinition(const settings::ElementDefinition& definition, bool last) {
  if (definition.elements.empty()) {
    if (!last) return 0;
    flow_start_ = static_cast<uint16_t>(line_ + 1);
    flowing_ = false;
    ++elements_;
    return 0;
  }
  if (kernel::StartsWithNoCase(definition.name, "GS12")) missing_only_ = true;
  for (std::string_view code : kernel::Split(definition.elements, ',')) {
    RETURN_IF_ERROR(AddElement(code));
  }
  return 0;
}

KXStatus LineParser::AddFlowToken(char kind) {
  DropDescription();
  ends_in_flow_ = true;
  if (kind == '>') {
    KXStatus status = AddFlowingItems(order_.size(), std::min(flow_start_, line_), line_);
    flow_start_ = static_cast<uint16_t>(line_ + 1);
    flowing_by_themselves_.clear();
    return status;
  }
  if (!flowing_ || kind == '<') flow_start_ = line_;
  flowing_ = true;
  if (kind == '<') {
    position_ = 0;
    standing_.clear();
    flowing_by_themselves_.clear();
  } else {
    shared_ = true;
  }
  return 0;
}

KXStatus LineParser::AddElement(std::string_view token) {
  if (token.find('.') != std::string_view::npos) return AddAddenzaItem(token);
  FMTLayoutItem item;
  DDFParseElement(token, item.element, &item.flags);
  const bool known = item.element.object == datafiles::kUnplaced ||
                     DDFLocateElement(*instance_.elements, item.element);
  if (item.element.object == kAnyElement || !known) {
    const bool behind_blank = token.starts_with(' ');
    return RefuseLayout(std::string(token) +
                        (behind_blank ? ": take out the blank before it" : ""));
  }
  MarkLine(item.element.object);
  return AddNamedItem(std::move(item));
}

KXStatus LineParser::AddAddenzaItem(std::string_view token) {
  AddenzaReference reference;
  const auto found = FindAddenzaItem(*instance_.elements, token, &reference);
  MarkLine(kAddenzaItem);
  if (found != AddenzaReference::Found::kYes) {
    const bool unknown = found == AddenzaReference::Found::kNo;
    Line().flags |= unknown ? FMTLayoutLine::kUnknownAddenza : FMTLayoutLine::kAddenzaNotAvailable;
    const KXStatus status = RefuseLayout(token);
    return unknown ? status : 0;
  }
  layout_.item_names.emplace_back(token);
  AddSet(layout_, reference.set_code);
  AddToItemList(reference);
  return AddNamedItem({.element = reference.element,
                       .flags = reference.flags,
                       .literal = reference.item->formatPicture});
}

KXStatus LineParser::AddLiteral(std::string_view text) {
  FMTLayoutItem literal{.element = {kLiteral},
                        .flags = FMTLayoutItem::kInPicklist,
                        .first_line = line_,
                        .last_line = line_,
                        .literal = std::string(text)};
  if (ends_in_flow_) {
    waiting_.push_back(std::move(literal));
    return 0;
  }
  return elements_ == 0 ? AddFrame(std::move(literal)) : AddItem(std::move(literal));
}

// An element that a line names. The flowing ones in front of it in the order end here.
KXStatus LineParser::AddNamedItem(FMTLayoutItem item) {
  std::optional<size_t> place = DDFFindItemOrderEntry(*layout_.variation, order_, item.element);
  if (place) placed_[*place] = true;
  if (flowing_) {
    const uint16_t first = std::min(flow_start_, line_);
    const auto last = static_cast<uint16_t>(shared_ || line_ == first ? line_ : line_ - 1);
    RETURN_IF_ERROR(AddFlowingItems(place.value_or(order_.size()), first, last));
  } else if (!place) {
    // The parts of a street, each with a line of its own, stand for the whole of it.
    DDFElementCode whole = item.element;
    whole.item = kAnyElement;
    place = DDFFindItemOrderEntry(*layout_.variation, order_, whole);
  }
  if (place) {
    position_ = *place + 1;
    position_line_ = line_;
  }
  for (FMTLayoutItem& literal : std::exchange(waiting_, {})) {
    RETURN_IF_ERROR(AddItem(std::move(literal)));
  }
  TakeFromFlow(item.element);
  Describe(item.element);
  item.flags |= FMTLayoutItem::kNamed | FMTLayoutItem::kInPicklist;
  item.first_line = item.last_line = line_;
  flowing_ = ends_in_flow_ = false;
  flow_start_ = static_cast<uint16_t>(line_ + 1);
  return AddItem(std::move(item));
}

// An element that a line names leaves the lines above it, where it came by itself.
void LineParser::TakeFromFlow(const DDFElementCode& element) {
  std::vector<FMTLayoutItem>& items = layout_.items;
  std::erase_if(flowing_by_themselves_, [&](const DDFElementCode& flowing) {
    if (!Covers(element, flowing)) return false;
    const auto last = std::find_if(items.rbegin(), items.rend(), [&](const FMTLayoutItem& item) {
      return item.element == flowing && (item.flags & FMTLayoutItem::kNamed) == 0;
    });
    if (last != items.rend()) items.erase(std::next(last).base());
    return true;
  });
  standing_.push_back(element);
}

// Whether the next element would stand alone on the line though one above names what it belongs to:
// the +4 code without its ZIP Code.
bool LineParser::IsRestOfPostcode(uint16_t line) const {
  if (position_ == 0 || position_ >= order_.size() || position_line_ >= line) return false;
  const settings::OrderEntry &named = order_[position_ - 1], &next = order_[position_];
  return named.element.object == datafiles::kPostcode &&
         next.element.object == datafiles::kPostcode &&
         (next.flags & settings::kJoinsPrevious) != 0;
}

KXStatus LineParser::AddFlowingItems(size_t end, uint16_t first_line, uint16_t last_line) {
  while (first_line < last_line && layout_.lines[first_line].is_constant) ++first_line;
  while (first_line < last_line && layout_.lines[last_line].is_constant) --last_line;
  if (IsRestOfPostcode(first_line)) ++position_;
  for (size_t i = missing_only_ ? 0 : position_; i < end; ++i) {
    const DDFElementCode& element = order_[i].element;
    auto covers = [&](const DDFElementCode& standing) { return Covers(standing, element); };
    if ((missing_only_ && placed_[i]) || std::ranges::any_of(standing_, covers)) continue;
    placed_[i] = true;
    standing_.push_back(element);
    flowing_by_themselves_.push_back(element);
    RETURN_IF_ERROR(AddItem({.element = element,
                             .flags = order_[i].flags | FMTLayoutItem::kInPicklist,
                             .first_line = first_line,
                             .last_line = last_line}));
  }
  position_ = end;
  return 0;
}

KXStatus LineParser::AddItem(FMTLayoutItem item) {
  if (layout_.items.size() == kMostItems) return RefuseLayout("AddressLine");
  layout_.items.push_back(std::move(item));
  return 0;
}

KXStatus LineParser::AddFrame(FMTLayoutItem literal) {
  RETURN_IF_ERROR(AddItem(std::move(literal)));
  const auto frames = layout_.items.begin() + static_cast<ptrdiff_t>(layout_.frames++);
  std::rotate(frames, layout_.items.end() - 1, layout_.items.end());
  return 0;
}

// Whether the current line has one.
bool LineParser::HasFrame() const {
  return layout_.frames > 0 && layout_.items[layout_.frames - 1].first_line == line_;
}

void LineParser::MarkLine(uint16_t object) {
  ++elements_;
  auto mark = std::ranges::find(kLineMarks, object, &LineMark::object);
  if (mark == std::end(kLineMarks)) {
    Line().flags |= FMTLayoutLine::kHasElements;
  } else {
    Line().flags |= mark->flag;
    Line().kind = mark->kind;
  }
}

// A line that holds several things has no name, unless they are items of one extra data set.
void LineParser::Describe(const DDFElementCode& element) {
  if (description_fixed_) return;
  std::string& description = Line().description;
  if (description.empty()) {
    KXErrorSuppression quiet;  // an element without a name leaves the line without a description
    (void)DDFDescribeElement(*instance_.elements, element, nullptr, &description);
    description.resize(std::min(description.size(), kLongestDescription));
    return;
  }
  const std::vector<FMTLayoutItem>& items = layout_.items;
  bool same_set = element.object == kAddenzaItem && !HasFrame(), same_item = true;
  for (auto item = items.rbegin(); item != items.rend() && item->last_line == line_; ++item) {
    same_set =
        same_set && item->element.object == kAddenzaItem && item->element.level == element.level;
    same_item = same_item && item->element == element;
  }
  if (!same_set) {
    DropDescription();
  } else if (!same_item) {
    description = SetNameOf(instance_.elements->objects[kAddenzaItem].levels[element.level]);
    description.resize(std::min(description.size(), kLongestDescription));
  }
}

void LineParser::DropDescription() {
  if (description_fixed_ || Line().description.empty()) return;
  Line().description.clear();
  description_fixed_ = true;
}

// "group=Grid,,Grid;font=Bars;": the groups by the item's place on the line, then the hints.
void LineParser::AddToItemList(const AddenzaReference& reference) {
  const std::string& set = reference.set->description;
  if (const size_t hint = set.find(kDisplayHint); hint != std::string::npos) {
    hints_.append(set, hint + 1).append(";");
  }
  std::string& list = Line().item_list;
  list.clear();
  if (const std::string& group = reference.item->groupText; !group.empty()) {
    groups_.resize(elements_);
    groups_.back() = group;
  }
  for (const std::string& group : groups_) list.append(list.empty() ? "group=" : ",").append(group);
  if (!list.empty()) list += ';';
  list += hints_;
  list.resize(std::min(list.size(), kLongestDescription));
}

}  // namespace format
