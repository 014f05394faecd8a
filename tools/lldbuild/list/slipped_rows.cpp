#include "tools/lldbuild/list/slipped_rows.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <string>
#include <unordered_set>
#include <utility>

#include "kernel/text/scanning.h"
#include "kernel/text/text.h"

namespace lldbuild {

namespace {

// What the fields of a column are like, as most rows have them in their places.
class ColumnHabits {
 public:
  explicit ColumnHabits(const CountryWords& words) : words_(words) {}

  void Learn(std::string_view field) {
    ++rows_;
    ++kinds_[KindOf(field)];
    if (!field.empty()) fields_.emplace(field);
  }

  // The logarithm of how likely the column has such a field.
  double Fit(std::string_view field) const {
    constexpr double kKnownField = 2;  // as most towns are
    const double share = (kinds_[KindOf(field)] + 0.5) / (rows_ + 1);
    return std::log(share) + (Knows(std::string(field)) ? kKnownField : 0);
  }

  bool Knows(const std::string& field) const { return fields_.contains(field); }

 private:
  enum Kind : uint8_t { kEmpty, kCode, kNumber, kHouse, kStreet, kPerson, kName, kOther, kKinds };

  Kind KindOf(std::string_view field) const {
    if (!kernel::HasAlnum(field)) return kEmpty;
    if (!words_.Country().PostcodeOf(field).empty()) return kCode;
    if (kernel::IsDigit(field[0])) return field.find(' ') == field.npos ? kNumber : kHouse;
    if (words_.Streets().HasType(field)) return kStreet;
    if (words_.BeginsLikePerson(field)) return kPerson;
    const bool is_name = kernel::ToLower(field[0]) != field[0] && !kernel::HasDigit(field);
    return is_name ? kName : kOther;
  }

  const CountryWords& words_;
  std::array<int, kKinds> kinds_ = {};
  std::unordered_set<std::string> fields_;
  int rows_ = 0;
};

double FitOf(const std::vector<std::string>& cells, const std::vector<ColumnHabits>& columns) {
  double fit = 0;
  for (size_t i = 0; i < std::min(cells.size(), columns.size()); ++i)
    fit += columns[i].Fit(cells[i]);
  return fit;
}

}  // namespace

void PutBackFields(std::span<ListRow> rows, size_t code, const CountryWords& words) {
  const ListCountry& country = words.Country();
  const auto has_code = [&](const ListRow& row, size_t column) {
    return !country.PostcodeOf(row.Cell(column)).empty();
  };
  const bool have_slipped = std::ranges::any_of(rows, [&](const ListRow& row) {
    return !has_code(row, code) && (has_code(row, code + 1) || has_code(row, code - 1));
  });
  if (!have_slipped) return;  // as in most lists
  std::vector<ColumnHabits> columns(code + 1, ColumnHabits(words));
  for (const ListRow& row : rows) {
    if (!has_code(row, code)) continue;
    for (size_t i = 0; i <= code; ++i) columns[i].Learn(row.Cell(i));
  }
  // Four digits may be an amount, unless other rows have that postcode.
  const auto has_slipped_code = [&](const ListRow& row, size_t column) {
    return has_code(row, column) &&
           (country.HasLetters() || columns[code].Knows(std::string(row.Cell(column))));
  };
  for (ListRow& row : rows) {
    if (has_code(row, code)) continue;
    const bool has_more = has_slipped_code(row, code + 1);
    if (!has_more && !has_slipped_code(row, code - 1)) continue;
    row.has_slipped = true;
    // The postcode and its neighbour may have changed places, or all fields stand beside theirs.
    std::vector<std::string> best = row.cells;
    best.resize(std::max(best.size(), code + 1));
    std::swap(best[code], best[has_more ? code + 1 : code - 1]);
    for (size_t i = 0; i <= code; ++i) {
      if (has_more && !row.cells[i].empty()) continue;
      std::vector<std::string> cells = row.cells;
      const auto at = cells.begin() + static_cast<std::ptrdiff_t>(i);
      has_more ? cells.erase(at) : cells.insert(at, "");
      if (FitOf(cells, columns) < FitOf(best, columns)) continue;
      best = std::move(cells);
      // What stands behind the postcode has not slipped, if there is room for it.
      const auto room = std::find(best.begin() + static_cast<std::ptrdiff_t>(code), best.end(), "");
      if (!has_more && room != best.end()) best.erase(room);
    }
    row.cells = std::move(best);
  }
}

}  // namespace lldbuild
