// The codes of data sets, and the kind of each.
#pragma once

#include <optional>
#include <span>
#include <string>
#include <string_view>

#include "engine/tokeniser/data_set_kind.h"

struct TOKCountryRow {
  uint16_t index = 0;  // of the row; 0 stands for every code that the table lacks
  std::string code = "^_^";
  DataSetKind kind = DataSetKind::kUnknown;
};

// Without regard to case.
TOKCountryRow TOKLookupCountry(std::string_view code);

size_t TOKCountryGroupSize(DataSetKind kind);
// The rows of a kind count from 0; behind the last comes row 0.
TOKCountryRow TOKCountryRowOfGroup(DataSetKind kind, size_t n);

// Whether `variant` is another form of the data of `country`, as LPG is of GBR.
bool TOKIsAliasOf(DataSetKind country, DataSetKind variant);
// The first row of the first variant of the country that one of the given rows belongs to.
std::optional<TOKCountryRow> TOKAliasRow(DataSetKind country, std::span<const TOKCountryRow> rows);
