#include "engine/typing/sagora/term_tables.h"

#include <algorithm>
#include <iterator>
#include <span>

#include "kernel/error.h"
#include "kernel/text/text.h"

namespace sagora {
namespace {

using namespace classifier;

constexpr std::string_view kDataSets[] = {"USA", "FRX", "NZL", "NZG", "AUS", "AUG", "AUE"};

// What a text of the type is in each data set, as the settings write elements: "P" is the premise,
// "P2" its second level, and "P21" the first tag of that.
struct TypeRow {
  Type type;
  std::string_view elements[std::size(kDataSets)];
};

// clang-format off
constexpr TypeRow kSearched[] = {
    {kSubPremise,    {"P21",     "P2",  "P2 P3", "P2 P3",   "P31 P4",  "P21 P3",  "P3 P4"}},
    {kPremise,       {"P11",     "P11", "P11",   "P11",     "P11 P13", "P11 P13", "P11 P13 P14 P16"}},
    {kPremiseName,   {"O11 L41", "",    "P12",   "P12 P13", "P12 P21", "P12",     "P12 P15 P2"}},
    {kStreet,        {"S11",     "S11", "S2",    "S2",      "S11",     "S1",      "S1"}},
    {kTown,          {"L31 L41", "L21", "L2",    "L1",      "L2",      "L2",      "L2"}},
    {kPostcode,      {"C11",     "C11", "C",     "C",       "C1",      "C1",      "C1"}},
    {kPoBox,         {"B11",     "B11", "B",     "B",       "B",       "B",       "B"}},
    {kState,         {"L1",      "",    "",      "",        "L1",      "L1",      "L1"}},
    {kRuralDelivery, {"S12",     "",    "S1",    "S1"}},
    {kSuburb,        {"",        "",    "L3",    "L2"}},
    {kLobby,         {"",        "",    "L4",    "L2"}},
    {kBox,           {"P12"}},
    {kLeadingText,   {"U21"}},
    {kPremiseSuffix, {"",        "P12"}},
    {kPostalLocality, {"",       "L42"}},
    {kAdditionalGeographicData, {"", "O11 L41"}},
};
// As which the text is shown, where that is not the first text of the first of them.
constexpr TypeRow kShown[] = {
    {kSubPremise,    {"",        "",    "P33",   "P31",     "",        "P31",     "P41"}},
    {kPoBox,         {"",        "",    "P12",   "P12",     "P12",     "P12",     "P12"}},
    {kAdditionalGeographicData, {"", "L41"}},
};
// clang-format on

constexpr struct {
  std::string_view data_set;
  Type type;
  uint16_t flags;
} kFlags[] = {
    {"USA", kPoBox, tarquesh::kComplete},
    {"USA", kLeadingText, tarquesh::kScanned | tarquesh::kCarried},
    {"FRX", kStreet, tarquesh::kPrefix},
    {"FRX", kPostcode, tarquesh::kComplete},
};

// A text that may be several things has the elements of them all, and is shown as the first.
constexpr struct {
  Type type;
  Type parts[4];
} kEither[] = {
    {kTownOrState, {kTown, kState}},
    {kStreetOrTown, {kStreet, kTown}},
    {kSuburbOrTown, {kTown, kSuburb}},
    {kLobbyOrTown, {kTown, kLobby}},
    {kPostalLocalityOrTown, {kTown, kPostalLocality}},
    {kStreetOrSuburbOrTown, {kStreet, kSuburb, kTown}},
    {kPremiseNameOrStreet, {kPremiseName, kStreet}},
    {kPremiseNameOrStreetOrTown, {kStreet, kPremiseName, kSuburb, kTown}},
    {kPremiseOrPostcode, {kPremise, kPostcode}},
};

// Calls visit(type) for each thing that the element may be.
template <typename Visit>
void ForEachType(const Element& element, Visit visit) {
  for (const auto& [type, parts] : kEither) {
    if (type == element.type) std::ranges::for_each(parts, visit);
  }
  visit(static_cast<Type>(element.type));
}

// None for a type that the data set does not have.
std::vector<DDFElementCode> ElementsOf(std::span<const TypeRow> rows, Type type, size_t data_set) {
  std::vector<DDFElementCode> codes;
  const auto row = std::ranges::find(rows, type, &TypeRow::type);
  std::string_view rest = row != rows.end() ? row->elements[data_set] : std::string_view();
  while (!rest.empty()) rest = DDFParseElement(rest, codes.emplace_back());
  return codes;
}

// The place of the data set in each row; none for one that Sagora does not know.
std::optional<size_t> NumberOf(std::string_view data_set) {
  const auto* found = std::ranges::find_if(
      kDataSets, [&](std::string_view known) { return kernel::EqualNoCase(known, data_set); });
  if (found == std::end(kDataSets)) return {};
  return static_cast<size_t>(found - kDataSets);
}

uint16_t FlagsOf(std::string_view data_set, Type type, std::string_view text) {
  constexpr size_t kLengthOfStateCode = 2;
  if (data_set == "USA" && type == kState && text.size() == kLengthOfStateCode)
    return tarquesh::kComplete;
  const auto* row = std::ranges::find_if(
      kFlags, [&](const auto& each) { return each.data_set == data_set && each.type == type; });
  return row != std::end(kFlags) ? row->flags : 0;
}

}  // namespace
}  // namespace sagora

TQETermList ITMBuildTerms(std::string_view data_set, const sagora::Classification& alternative) {
  KXAllocating what("ITM: Unable to allocate classified term data structure");
  TQETermList terms;
  const std::optional<size_t> number = sagora::NumberOf(data_set);
  if (!number) return terms;
  for (const classifier::Element& element : alternative.elements) {
    TQETerm& term = terms.emplace_back(TQETerm{.text = element.text, .group = element.group});
    sagora::ForEachType(element, [&](classifier::Type type) {
      const std::vector<DDFElementCode> codes =
          sagora::ElementsOf(sagora::kSearched, type, *number);
      term.classifications.insert(term.classifications.end(), codes.begin(), codes.end());
      term.flags |= sagora::FlagsOf(sagora::kDataSets[*number], type, term.text);
    });
  }
  return terms;
}

std::optional<LL2Data> ITMBuildElements(std::string_view data_set,
                                        const sagora::Classification& alternative) {
  const std::optional<size_t> number = sagora::NumberOf(data_set);
  if (!number) return {};
  LL2Data data;
  for (const classifier::Element& element : alternative.elements) {
    std::vector<DDFElementCode> shown;
    sagora::ForEachType(element, [&](classifier::Type type) {
      if (shown.empty()) shown = sagora::ElementsOf(sagora::kShown, type, *number);
      if (shown.empty()) shown = sagora::ElementsOf(sagora::kSearched, type, *number);
    });
    if (shown.empty()) continue;
    DDFElementCode& first = shown.front();
    for (uint16_t* part : {&first.level, &first.tag}) *part = *part == kAnyElement ? 0 : *part;
    UFAddElement(data, first, element.text);
  }
  return data;
}
