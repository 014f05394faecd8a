/*
 * Turns the classified parts of a typed address into element codes, with one table per data set.
 * ITMBuildTerms gives each part a term with all the codes it may be searched under, while
 * ITMBuildElements writes it to a single element of a record. Both take the same path: RowsOf
 * picks the table, RowsFor picks the rows for the element's type and splits combined types through
 * kEither, and CodesOf parses the codes of a row.
 */
#include "engine/auxiliary/sagora/term_tables.h"

#include <algorithm>
#include <iterator>
#include <span>

#include "kernel/error.h"
#include "kernel/text/text.h"

namespace sagora {
namespace {

using namespace classifier;
using tarquesh::kCarried, tarquesh::kComplete, tarquesh::kPrefix, tarquesh::kScanned;

// Elements are written as in the settings: "P" is the premise, "P2" its second level, and "P21" the
// first tag of that.
struct TypeRow {
  Type type;
  const char* searched;
  // Must hold at least one code, as ITMBuildElements takes the front one. It need not be among
  // those searched: NZL boxes are searched in B but written to P12.
  const char* written;
  uint16_t flags = 0;
};

// clang-format off
constexpr TypeRow kUSA[] = {
    {kSubPremise, "P21", "P21"},
    {kPremise, "P11", "P11"},
    {kPremiseName, "O11 L41", "O11"},
    {kStreet, "S11", "S11"},
    {kTown, "L31 L41", "L31"},
    {kPostcode, "C11", "C11"},
    {kPoBox, "B11", "B11", kComplete},
    {kState, "L1", "L11"},
    {kRuralDelivery, "S12", "S12"},
    {kLeadingText, "U21", "U21", kScanned | kCarried},
    {kBox, "P12", "P12"},
};

constexpr TypeRow kFRX[] = {
    {kSubPremise, "P2", "P21"},
    {kPremise, "P11", "P11"},
    {kStreet, "S11", "S11", kPrefix},
    {kTown, "L21", "L21"},
    {kPostcode, "C11", "C11", kComplete},
    {kPoBox, "B11", "B11"},
    {kPremiseSuffix, "P12", "P12"},
    {kAdditionalGeographicData, "O11 L41", "L41"},
    {kPostalLocality, "L42", "L42"},
};

constexpr TypeRow kNZL[] = {
    {kSubPremise, "P2 P3", "P33"},
    {kPremise, "P11", "P11"},
    {kPremiseName, "P12", "P12"},
    {kStreet, "S2", "S21"},
    {kTown, "L2", "L21"},
    {kPostcode, "C", "C11"},
    {kPoBox, "B", "P12"},
    {kLobby, "L4", "L41"},
    {kSuburb, "L3", "L31"},
    {kRuralDelivery, "S1", "S11"},
};

// Lobby and suburb share L2 here, so both are written to L21, whereas NZL keeps them apart as L41
// and L31.
constexpr TypeRow kNZG[] = {
    {kSubPremise, "P2 P3", "P31"},
    {kPremise, "P11", "P11"},
    {kPremiseName, "P12 P13", "P12"},
    {kStreet, "S2", "S21"},
    {kTown, "L1", "L11"},
    {kPostcode, "C", "C11"},
    {kPoBox, "B", "P12"},
    {kLobby, "L2", "L21"},
    {kSuburb, "L2", "L21"},
    {kRuralDelivery, "S1", "S11"},
};

constexpr TypeRow kAUS[] = {
    {kSubPremise, "P31 P4", "P31"},
    {kPremise, "P11 P13", "P11"},
    {kPremiseName, "P12 P21", "P12"},
    {kStreet, "S11", "S11"},
    {kTown, "L2", "L21"},
    {kPostcode, "C1", "C11"},
    {kPoBox, "B", "P12"},
    {kState, "L1", "L11"},
};

constexpr TypeRow kAUG[] = {
    {kSubPremise, "P21 P3", "P31"},
    {kPremise, "P11 P13", "P11"},
    {kPremiseName, "P12", "P12"},
    {kStreet, "S1", "S11"},
    {kTown, "L2", "L21"},
    {kPostcode, "C1", "C11"},
    {kPoBox, "B", "P12"},
    {kState, "L1", "L11"},
};

constexpr TypeRow kAUE[] = {
    {kSubPremise, "P3 P4", "P41"},
    {kPremise, "P11 P13 P14 P16", "P11"},
    {kPremiseName, "P12 P15 P2", "P12"},
    {kStreet, "S1", "S11"},
    {kTown, "L2", "L21"},
    {kPostcode, "C1", "C11"},
    {kPoBox, "B", "P12"},
    {kState, "L1", "L11"},
};
// clang-format on

// A text that may be several things has the elements of them all, and is written as the first.
constexpr struct {
  Type type;
  // Unused places are zero and are looked up like the others, so zero must not be a type that a
  // table lists. Parts without a row drop out: kSuburbOrTown in USA leaves only the town, L31 L41.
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

std::span<const TypeRow> RowsOf(std::string_view data_set) {
  constexpr std::pair<std::string_view, std::span<const TypeRow>> kHandlers[] = {
      {"AUS", kAUS}, {"AUG", kAUG}, {"AUE", kAUE}, {"NZL", kNZL},
      {"NZG", kNZG}, {"FRX", kFRX}, {"USA", kUSA}};
  for (const auto& [code, rows] : kHandlers) {
    if (kernel::EqualNoCase(code, data_set)) return rows;
  }
  return {};
}

// None for a type that the data set does not have.
std::vector<TypeRow> RowsFor(std::span<const TypeRow> rows, const Element& element) {
  std::vector<TypeRow> found;
  auto add = [&](uint32_t type) {
    std::ranges::copy_if(rows, std::back_inserter(found),
                         [&](const TypeRow& row) { return row.type == type; });
  };
  // Finds the plain types; the combined ones have no rows of their own and are found below. Rows
  // come in the order of the parts, which decides where ITMBuildElements writes.
  add(element.type);
  for (const auto& [type, parts] : kEither) {
    if (type == element.type) std::ranges::for_each(parts, add);
  }
  return found;
}

std::vector<DDFElementCode> CodesOf(std::string_view list) {
  std::vector<DDFElementCode> codes;
  for (const std::string_view text : kernel::Split(list, ' ')) {
    DDFParseElement(text, codes.emplace_back());
  }
  return codes;
}

}  // namespace
}  // namespace sagora

TQETermList ITMBuildTerms(std::string_view data_set, const sagora::Classification& alternative) {
  constexpr size_t kLengthOfStateCode = 2;
  KXAllocating what("ITM: Unable to allocate classified term data structure");
  const auto rows = sagora::RowsOf(data_set);
  TQETermList terms;
  if (rows.empty()) return terms;
  for (const classifier::Element& element : alternative.elements) {
    // Added even when no row is found below, so there is one term per element, in the same order,
    // though perhaps without classifications.
    TQETerm& term = terms.emplace_back(TQETerm{.text = element.text, .group = element.group});
    for (const sagora::TypeRow& row : sagora::RowsFor(rows, element)) {
      const std::vector<DDFElementCode> codes = sagora::CodesOf(row.searched);
      term.classifications.insert(term.classifications.end(), codes.begin(), codes.end());
      // Flags hold for the whole term: in FRX, kStreetOrTown searches both S11 and L21 with the
      // kPrefix that only the street row has.
      term.flags |= row.flags;
    }
    // The table is known by its address, whatever the case of the code. A two-letter kTownOrState
    // does not count and keeps the flags of its rows.
    const bool is_us_state = rows.data() == sagora::kUSA && element.type == classifier::kState;
    if (is_us_state && term.text.size() == kLengthOfStateCode) term.flags = tarquesh::kComplete;
  }
  return terms;
}

std::optional<LL2Data> ITMBuildElements(std::string_view data_set,
                                        const sagora::Classification& alternative) {
  const auto rows = sagora::RowsOf(data_set);
  // An unknown data set gives no record, but a known one gives a record even if none of the
  // elements has a row.
  if (rows.empty()) return {};
  LL2Data data;
  for (const classifier::Element& element : alternative.elements) {
    const std::vector<sagora::TypeRow> found = sagora::RowsFor(rows, element);
    if (found.empty()) continue;
    UFAddElement(data, sagora::CodesOf(found.front().written).front(), element.text);
  }
  return data;
}
