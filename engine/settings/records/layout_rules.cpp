/*
 * Reads the layout variations of a data set and answers questions about the order of elements in
 * them. ReadRecord goes through the sections Variation1, Variation2 and so on; ReadVariation fills
 * one from its key table, its default address lines and its item orders. The normal order is read
 * first, because the other four start as copies of it. The functions at the end only look things
 * up in a finished Variation.
 */
#include "engine/settings/records/layout_rules.h"

#include <algorithm>

#include "engine/settings/records/record_readers.h"
#include "kernel/text/text.h"

namespace settings {
namespace {

constexpr uint16_t kMostLines = 999;
constexpr char kGroupMark = '&';

// "P12,P11&S11": codes in order, those of a group joined by "&".
template <ElementOrder Variation::Orders::*member>
void ReadOrder(const Value& value, Variation::Orders& orders) {
  ElementOrder& order = orders.*member;
  // The order may already hold the copy of the normal one that ReadVariation put there.
  order.clear();
  // Lives across lines, so a mark at the end of one line joins the first element of the next.
  bool joined = false;
  for (const std::string& line : value.TextLines()) {
    std::string_view rest = line;
    while (!rest.empty()) {
      // In "P12,P11&S11" P12 gets neither flag, P11 gets kJoinsNext and S11 kJoinsPrevious. An
      // element in the middle of a group of three has both.
      OrderEntry& entry = order.emplace_back();
      rest = DDFParseElement(rest, entry.element, &entry.flags);
      if (entry.element.object == kAnyElement) return value.Refuse();
      if (joined) entry.flags |= kJoinsPrevious;
      joined = rest.starts_with(kGroupMark);
      if (joined) {
        entry.flags |= kJoinsNext;
        rest = kernel::Trim(rest.substr(1));
      }
    }
  }
  if (joined) value.Refuse();  // nothing follows the last mark
}

using Orders = Variation::Orders;
constexpr Key<Orders> kOrderKeys[] = {
    {"RetentionItemOrder", ReadOrder<&Orders::retention>},
    {"PrependItemOrder", ReadOrder<&Orders::prepend>},
    {"SeparateItemOrder", ReadOrder<&Orders::separate>},
    {"BatchItemOrder", ReadOrder<&Orders::batch>},
};

// Every element of the data set, for settings without an order of their own.
ElementOrder UsualOrder(const Request& request) {
  DDFElementTable table;
  // The type of the table selects the ReadRecord for elements, not the one for layout rules below.
  ReadRecord(request, table);
  ElementOrder order;
  // The letters set the sequence of the objects in the order; an object whose letter is not here
  // is left out.
  for (char letter : std::string_view("NOPBSLC")) {
    const auto object = static_cast<uint16_t>(DDFObjectFromLetter(letter));
    for (uint16_t level = 0; level < DDFLevelCount(table, object); ++level) {
      for (uint16_t tag = 0; tag < DDFTagCount(table, object, level); ++tag) {
        DDFElementCode element{object, level, tag};
        if (DDFLocateElement(table, element)) order.push_back({element});
      }
    }
  }
  return order;
}

void ReadElementWord(Fields& line, ElementWord& row) {
  row.first = line.Element();
  row.second = line.Element();
  row.word = line.Text(11);
  row.flag = line.More() && line.One(kYesNo) != 0;
}

// "L41=L42&L31?|C11!": equal, not empty, empty; joined by and, or.
void ReadConditions(const Value& value, std::string_view text, ConditionalFormat& format) {
  // Each operator is stored with the condition behind it. The example gives three nodes: kReplace
  // with L41 equal to L42, kAnd with L31 not empty, kOr with C11 empty. The list is flat, without
  // brackets, and an empty text gives no nodes and no refusal.
  auto combine = ConditionalFormat::Combine::kReplace;
  while (!text.empty()) {
    ConditionalFormat::Node& node = format.conditions.emplace_back();
    node.combine = combine;
    text = DDFParseElement(text, node.first.element, &node.first.flags);
    if (node.first.element.object == kAnyElement || text.empty()) return value.Refuse();
    const char test = text[0];
    text = kernel::Trim(text.substr(1));
    if (test == '=') {
      node.test = ConditionalFormat::Test::kEqual;
      text = DDFParseElement(text, node.second.element, &node.second.flags);
      if (node.second.element.object == kAnyElement) return value.Refuse();
    } else if (test == '?' || test == '!') {
      node.test =
          test == '?' ? ConditionalFormat::Test::kNotEmpty : ConditionalFormat::Test::kEmpty;
    } else {
      return value.Refuse();
    }
    if (text.empty()) return;
    if (text[0] != '&' && text[0] != '|') return value.Refuse();
    combine = text[0] == '&' ? ConditionalFormat::Combine::kAnd : ConditionalFormat::Combine::kOr;
    text = kernel::Trim(text.substr(1));
    // An operator must have a condition behind it, so "L31?&" is refused.
    if (text.empty()) return value.Refuse();
  }
}

// Five fields between semicolons: element, word, conditions, substitute and flags. Only the
// substitute is read as optional.
void ReadConditionalFormat(Fields& line, ConditionalFormat& format) {
  format.element = line.Element(';');
  format.word = kernel::Upper(line.Next(';'));
  ReadConditions(line.Setting(), line.Next(';'), format);
  format.substitute = line.OptionalElement(';');
  format.flags = line.Number(';');
}

// The number in ReadTextAt is the place in the array: separators holds normal, retention, prepend
// and separate in this order, countryTexts the code of three letters before that of two.
constexpr Key<Variation> kVariationKeys[] = {
    {"Comment", ReadText<&Variation::comment, 255>},
    {"SeparateElements", ReadFlag<&Variation::separateElements>},
    {"TerminateLines", ReadFlag<&Variation::terminateLines>},
    {"ElementSeparator", ReadTextAt<&Variation::separators, 0, 127>},
    {"RetentionElementSeparator", ReadTextAt<&Variation::separators, 1, 127>},
    {"PrependElementSeparator", ReadTextAt<&Variation::separators, 2, 127>},
    {"SeparateElementSeparator", ReadTextAt<&Variation::separators, 3, 127>},
    {"LineTerminator", ReadText<&Variation::lineTerminator, 127>},
    {"LocalCountryName", ReadText<&Variation::countryName, 63>},
    {"CountryISO3", ReadTextAt<&Variation::countryTexts, 0, 3>},
    {"CountryISO2", ReadTextAt<&Variation::countryTexts, 1, 2>},
    {"EvenFill", ReadFlag<&Variation::evenFill>},
    {"VariationValue", ReadNumber<&Variation::value>},
    {"RetentionInPicklist", ReadFlag<&Variation::retentionInPicklist>},
    {"ElementWords", ReadRows<&Variation::elementWords, ReadElementWord>},
    {"SecondaryItems", ReadCodes<&Variation::secondary>},
    {"BreakElements", ReadRows<&Variation::breakPairs, ReadPair>},
    {"ConditionalFormats", ReadRows<&Variation::conditional, ReadConditionalFormat>},
};

void ReadDefaultLines(SectionReader& section, Variation& variation) {
  std::optional<Value> count = section.Find("AddressLineCount");
  const auto lines = static_cast<uint16_t>(count ? count->Number(0) : 0);
  // Without a count there are 0 lines, so count is not empty when this limit is passed.
  if (lines > kMostLines) return count->Refuse();
  for (int number = 1; number <= lines; ++number) {
    auto line = section.Find(kernel::Format("AddressLine%d", number).c_str());
    // A missing line is kept as an empty one, so that line n stays at place n - 1.
    variation.defaultLines.push_back(line ? line->Text(255) : "");
  }
}

void ReadVariation(const Request& request, Variation& variation) {
  SectionReader section(request, variation.name);
  // The variation then stays in the list with its name alone, and those behind it keep their
  // places.
  if (!section.Exists()) return;
  ReadKeys(section, kVariationKeys, variation);
  ReadDefaultLines(section, variation);

  Orders& orders = variation.orders;
  if (auto value = section.Find("DefaultItemOrder")) {
    ReadOrder<&Orders::normal>(*value, orders);
  } else {
    orders.normal = UsualOrder(request);
  }
  // Has to stand between the normal order and the other keys: an order with a key of its own
  // replaces its copy, one without keeps it.
  orders.retention = orders.prepend = orders.separate = orders.batch = orders.normal;
  ReadKeys(section, kOrderKeys, orders);
}

}  // namespace

void ReadRecord(const Request& request, DDFLayoutRules& record) {
  SectionReader common(request, "Common");
  std::optional<Value> value = common.Find("VariationCount");
  const auto count = static_cast<uint16_t>(value ? value->Number(1) : 1);
  // The counter is an int because a uint16_t could never exceed a count of 65535. The loop ends
  // early once loading has failed.
  for (int number = 1; number <= count && request.loading.Ok(); ++number) {
    Variation& variation = record.variations.emplace_back();
    variation.name = kernel::Format("Variation%d", number);
    ReadVariation(request, variation);
  }
}

}  // namespace settings

// The format goes before retention: with kPrepend or kSeparate the retention flag has no effect.
const settings::ElementOrder& DDFGetItemOrder(const settings::Variation& variation, bool retention,
                                              settings::SubPremiseFormat format) {
  if (format == settings::SubPremiseFormat::kPrepend) return variation.orders.prepend;
  if (format == settings::SubPremiseFormat::kSeparate) return variation.orders.separate;
  return retention ? variation.orders.retention : variation.orders.normal;
}

std::optional<size_t> DDFFindItemOrderEntry(const settings::Variation& variation,
                                            std::span<const settings::OrderEntry> order,
                                            const DDFElementCode& element) {
  auto find = [&](const DDFElementCode& code) -> std::optional<size_t> {
    auto place = std::ranges::find(order, code, &settings::OrderEntry::element);
    if (place == order.end()) return std::nullopt;
    return static_cast<size_t>(place - order.begin());
  };
  std::optional<size_t> place = find(element);
  // A sub-item without an entry of its own takes the place of its whole element, but only if it is
  // in the secondary list. If that is not in the order either, the result is empty.
  if (!place && element.item != kAnyElement && DDFElementInList(variation.secondary, element)) {
    place = find({element.object, element.level, element.tag});
  }
  return place;
}

// The sequence counts: a pair P11,S11 matches a = P11 and b = S11, not the reverse.
bool DDFIsBreakPair(const settings::Variation& variation, const DDFElementCode& a,
                    const DDFElementCode& b) {
  return std::ranges::any_of(variation.breakPairs, [&](const auto& pair) {
    return DDFCompareElements(pair.first, a) == 0 && DDFCompareElements(pair.second, b) == 0;
  });
}
