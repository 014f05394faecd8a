/*
 * Applies the values of single layout keys to the items that the lines have already made, so these
 * functions need a layout whose lines are parsed. ForEachEntry reads the "code{before^after}" form
 * for extras, separators and terminators, and hands each entry to a callback with every item it
 * covers. Codes that cover no item change nothing. An error ends the reading at once, but what
 * earlier codes or entries of the value have changed stays changed.
 */
#include "engine/format/layouts/layout_item_keys.h"

#include <algorithm>

#include "engine/format/instance.h"
#include "engine/format/layouts/layout_grammar.h"
#include "engine/format/messages.h"
#include "kernel/text/characters.h"
#include "kernel/text/text.h"

namespace format {
namespace {

constexpr size_t kLongestText = 7;
// Any one of these three characters divides the texts; the first is "¬" as a single byte.
constexpr std::string_view kBetweenTexts = "\xAC^*";

std::string_view SkipSeparators(std::string_view text) {
  return text.substr(std::min(text.find_first_not_of(" ,"), text.size()));
}

// "P11{, ^ }"
struct Entry {
  DDFElementCode element;
  // Both point into the value of the key and are good only as long as that text is.
  std::string_view before, after;

  void CopyTo(ShortText& before_item, ShortText& after_item) const {
    before_item = before;
    after_item = after;
  }
};

// Calls use(entry, item) for every item that an entry of the text means.
template <typename Use>
KXStatus ForEachEntry(const FMTInstance& instance, std::string_view text, const std::string& key,
                      FMTLayoutSpec& layout, Use use) {
  // "P11{, ^ }" gives the name P11, ", " in front and " " behind. Without a dividing character the
  // whole text goes in front and the one behind is empty.
  for (text = SkipSeparators(text); !text.empty(); text = SkipSeparators(text)) {
    const size_t open = text.find('{');
    if (open == std::string_view::npos) return RefuseLayout(key);
    // The last entry may lack its closing brace; its texts then reach to the end of the value.
    const size_t close = std::min(text.find('}', open), text.size());
    const std::string_view whole = text.substr(0, close + 1);
    const std::string_view name = kernel::Trim(text.substr(0, open));
    const std::string_view texts = text.substr(open + 1, close - open - 1);
    // Must come before the checks, since an item that is not available goes on with the next entry
    // from here. The views taken above stay valid, as only the start of `text` moves.
    text.remove_prefix(whole.size());

    Entry entry;
    if (name.find('.') == std::string_view::npos) {
      DDFParseElement(name, entry.element);
      if (entry.element.object == kAnyElement) return RefuseLayout(key + ": " + std::string(whole));
    } else {
      AddenzaReference reference;
      const auto found = FindAddenzaItem(*instance.elements, name, &reference);
      if (found == AddenzaReference::Found::kNo)
        return RefuseLayout(key + ": " + std::string(whole));
      if (found == AddenzaReference::Found::kNotAvailable) continue;
      entry.element = reference.element;
    }
    const size_t middle = std::min(texts.find_first_of(kBetweenTexts), texts.size());
    entry.before = texts.substr(0, middle);
    // The limit keeps substr in range when there is no dividing character, where middle + 1 would
    // lie past the end.
    entry.after = texts.substr(std::min(middle + 1, texts.size()));
    for (FMTLayoutItem& item : layout.items) {
      if (Covers(entry.element, item.element)) use(entry, item);
    }
  }
  return 0;
}

// The text in the first braces; what follows them stays in `text`.
std::string TakeMainText(std::string_view& text) {
  // Needs a "{" with a "}" behind it, which IsBraceForm checks. "{, }P11{, ^ }" returns ", " and
  // leaves "P11{, ^ }". A longer text is cut to seven characters, but all of it is taken from
  // `text`.
  const size_t open = text.find('{'), close = text.find('}');
  std::string main(text.substr(open + 1, std::min(close - open - 1, kLongestText)));
  text.remove_prefix(close + 1);
  return main;
}

// Whether other items may stand on the lines of this one, or it spans several.
bool HasCompany(const FMTLayoutSpec& layout, const FMTLayoutItem& item) {
  // The item must be the one in layout.items, not a copy, because its neighbours are found from
  // its address. Looking only at these two relies on the items behind the frames being in the
  // order of their lines, and the search relies on the frames being sorted by first_line.
  const std::span<const FMTLayoutItem> items = layout.items;
  const FMTLayoutItem* first = items.data() + layout.frames;
  const FMTLayoutItem* last = items.data() + items.size() - 1;
  return !item.IsFixed() ||
         std::ranges::binary_search(items.first(layout.frames), item.first_line, {},
                                    &FMTLayoutItem::first_line) ||
         (&item != first && (&item)[-1].last_line >= item.first_line) ||
         (&item != last && (&item)[1].first_line <= item.last_line);
}

std::string_view WithoutWidth(std::string_view line) {
  // "W30,S11" gives "S11". For "W30" alone no comma is found, so the limit of size - 1, plus one,
  // gives the end and an empty text.
  const bool width = line.size() > 1 && kernel::ToUpper(line[0]) == 'W' && kernel::IsDigit(line[1]);
  return width ? line.substr(std::min(line.find(','), line.size() - 1) + 1) : line;
}

}  // namespace

KXStatus ExcludeItems(const FMTInstance& instance, std::string_view text, FMTLayoutSpec& layout) {
  while (!text.empty()) {
    DDFElementCode code;
    text = DDFParseElement(text, code);
    // An element that the data does not have is refused, while one that is merely absent from this
    // layout passes.
    if (code.object != datafiles::kUnplaced && !DDFLocateElement(*instance.elements, code)) {
      return RefuseLayout("ExcludeItem");
    }
    std::erase_if(layout.items, [&](const FMTLayoutItem& item) {
      return item.element == code && (item.flags & FMTLayoutItem::kNamed) == 0;
    });
  }
  return 0;
}

KXStatus FlagItems(const FMTInstance& instance, std::string_view text, uint32_t flag,
                   const char* key, FMTLayoutSpec& layout) {
  while (!text.empty()) {
    const std::string_view word = text.substr(0, text.find_first_of(" ,"));
    // The name of a group goes before a code of the same spelling, and its whole list is then read
    // by the loop below.
    const settings::ElementDefinition* group = DDFFindElementDefinition(*instance.format, word);
    std::string_view codes = group != nullptr ? std::string_view(group->elements) : word;
    text = SkipSeparators(text.substr(word.size()));
    while (!codes.empty()) {
      DDFElementCode code;
      codes = DDFParseElement(codes, code);
      if (code.object == kAnyElement) return RefuseLayout(key);
      for (FMTLayoutItem& item : layout.items) {
        if (Covers(code, item.element)) item.flags |= flag;
      }
    }
  }
  return 0;
}

KXStatus ReadElementExtras(const FMTInstance& instance, std::string_view text,
                           FMTLayoutSpec& layout) {
  return ForEachEntry(
      instance, text, "ElementExtras", layout, [&](const Entry& entry, FMTLayoutItem& item) {
        // "@@" in front adds 2 to the item's repeat and is no part of the prefix. Entries that
        // cover the same item add up here, whereas the last one decides the prefix and suffix.
        const size_t marks = std::min(entry.before.find_first_not_of('@'), entry.before.size());
        item.repeat = static_cast<uint16_t>(item.repeat + marks);
        const std::string_view prefix = entry.before.substr(marks);
        const bool brackets = prefix.starts_with('(') || prefix.starts_with('[');
        // An item that has its line to itself gets neither bracket, so the suffix is dropped too;
        // the marks counted above still hold.
        if (brackets && !HasCompany(layout, item)) return;
        item.prefix = prefix;
        item.suffix = entry.after;
      });
}

bool IsBraceForm(std::string_view text) {
  return text.starts_with('{') && text.find('}') != std::string_view::npos;
}

KXStatus ReadElementSeparator(const FMTInstance& instance, std::string_view text,
                              FMTLayoutSpec& layout) {
  layout.element_separator = TakeMainText(text);
  return ForEachEntry(instance, text, "ElementSeparator", layout,
                      [](const Entry& entry, FMTLayoutItem& item) {
                        // The flag tells an item with two empty texts of its own, as from "P11{}",
                        // from one without an entry.
                        item.flags |= FMTLayoutItem::kOwnSeparators;
                        entry.CopyTo(item.separator_before, item.separator_after);
                      });
}

KXStatus ReadLineTerminator(const FMTInstance& instance, std::string_view text,
                            FMTLayoutSpec& layout) {
  layout.line_terminator = TakeMainText(text);
  return ForEachEntry(instance, text, "LineTerminator", layout,
                      [](const Entry& entry, FMTLayoutItem& item) {
                        item.flags |= FMTLayoutItem::kOwnTerminators;
                        entry.CopyTo(item.terminator_before, item.terminator_after);
                      });
}

void SplitRetainedItems(const std::vector<std::string>& codes, FMTLayoutSpec& layout) {
  for (const std::string& text : codes) {
    DDFElementCode code;
    DDFParseElement(text, code);
    for (FMTLayoutItem& item : layout.items) {
      const DDFElementCode& element = item.element;
      // The item part of the code is put in on both sides and so does not count. The other three
      // must be equal; unlike with Covers, open parts do not match everything.
      if (DDFElementCode{element.object, element.level, element.tag, code.item} == code) {
        item.flags |= FMTLayoutItem::kMaySplit;
      }
    }
  }
  for (size_t line = 0; line + 1 < layout.lines.size(); ++line) {
    FMTLayoutLine& above = layout.lines[line];
    // A line that has any flag, such as kHasElements, is passed over unless its kind is kUnplaced.
    if (above.kind != FMTLayoutLine::kUnplaced && above.flags != 0) continue;
    const std::string_view below = WithoutWidth(layout.lines[line + 1].text);
    // Widths do not matter here: "W30,..." above "W20,..." counts as the same text.
    if (below.empty() || below == WithoutWidth(above.text)) above.flags |= FMTLayoutLine::kMaySplit;
  }
}

}  // namespace format
