/*
 * Turns the rows and queries of a real set into typed lines, each with the row that it should
 * find, or null where nothing should be found. Maker first indexes all rows by the shortest line
 * that names them, then adds one kind of query after the other to a single list. For the ways to
 * write a number, a function splits it into two parts and templates put these together again; the
 * index then tells whether the resulting line names another row. Nothing is random, so the same
 * set gives the same queries. The results point into the rows of the set, which must outlive them
 * unchanged.
 */
#include "bench/typed_lines.h"

#include <algorithm>
#include <map>
#include <set>
#include <span>

#include "kernel/text/characters.h"
#include "kernel/text/scanning.h"
#include "kernel/text/text.h"

namespace bench {
namespace {

constexpr size_t kAddressesOfKind = 100;  // drawn from all over the set

// Ways to write a number, before or behind the street ~. In units, $ is the unit's number and @ the
// house's; in the others $ and @ are the two parts of the house's: 17 and A, 5 and 7.
constexpr std::string_view kWaysOfUnits[] = {
    "unit $, @ ~", "flat $ @ ~", "apt $ @ ~", "u$/@ ~",     "$/@ ~",      "$-@ ~",     "$, @ ~",
    "@/$ ~",       "@ unit $ ~", "@ ~ $",     "@ ~ unit $", "@ ~, apt $", "@ ~ no. $", "@ ~ #$"};
constexpr std::string_view kWaysOfLetters[] = {"$@ ~",  "$ @ ~", "$-@ ~", "$/@ ~", "$, @ ~",
                                               "@/$ ~", "$ ~",   "~ $@",  "~ $ @", "~ $-@"};
// For 5-7, the ways with only one sign name just one end: "5 ~" and "7 ~".
constexpr std::string_view kWaysOfRanges[] = {"$-@ ~",  "$ - @ ~", "$/@ ~", "$ to @ ~", "$ & @ ~",
                                              "$, @ ~", "$ ~",     "@ ~",   "~ $-@",    "~ $ - @"};

// Where 12 High Street is "High Street 12", and what stands before the town.
constexpr std::string_view kNumberFollowsStreet[] = {"deu", "dnk", "nld"};
constexpr std::string_view kPostcodeLeads[] = {"deu", "dnk", "frx", "nld"};

// A column that the row lacks reads as empty, which JoinedWith then drops.
std::string Column(const Row& address, const char* name) {
  const auto found = address.find(name);
  return found != address.end() ? found->second : "";
}

// Takes the parts by value because it erases the empty ones, so that no separator stands at an end
// or twice in a row.
std::string JoinedWith(std::string_view between, std::vector<std::string> parts) {
  std::erase(parts, "");
  return kernel::Join(parts, between);
}

// The last line of an address, as its country writes it.
std::string PlacesOf(const Row& address, std::string_view set_name) {
  const std::string town = Column(address, "town"), postcode = Column(address, "postcode");
  const std::string state = Column(address, "state");
  if (std::ranges::count(kPostcodeLeads, set_name) > 0) return postcode + " " + town;
  if (set_name == "aus") return town + " " + state + " " + postcode;
  // Without a locality, Boston, MA and 02108 become "Boston, MA 02108".
  return JoinedWith(", ", {Column(address, "locality"), town, JoinedWith(" ", {state, postcode})});
}

bool NumberFollowsStreet(std::string_view set_name) {
  return std::ranges::count(kNumberFollowsStreet, set_name) > 0;
}

std::string NumberedStreet(const std::string& number, const Row& address,
                           std::string_view set_name) {
  const std::string street = Column(address, "street");
  return NumberFollowsStreet(set_name) ? JoinedWith(" ", {street, number})
                                       : JoinedWith(" ", {number, street});
}

std::string Printed(const Row& address, std::string_view set_name) {
  const std::string number = JoinedWith(" ", {Column(address, "box"), Column(address, "number")});
  return JoinedWith(", ", {Column(address, "organisation"), Column(address, "unit"),
                           Column(address, "building"), NumberedStreet(number, address, set_name),
                           Column(address, "route"), PlacesOf(address, set_name)});
}

// The two parts that the ways to write a number are about, or none. A floor is no unit.
using Parts = std::pair<std::string, std::string>;

Parts UnitAndHouse(const Row& address) {
  const std::string unit = Column(address, "unit"), number = Column(address, "number");
  // The unit's number is what follows the last space: "Unit 28" at house 26 gives 28 and 26. A
  // unit of one word, one with a comma or a row without a house number gives no parts, which
  // callers see by the empty first one.
  const size_t before = unit.rfind(' ');
  const bool is_one = before != unit.npos && unit.find(',') == unit.npos &&
                      !unit.starts_with("Level") && !number.empty();
  return is_one ? Parts{unit.substr(before + 1), number} : Parts{};
}

Parts NumberAndLetter(const Row& address) {
  const std::string number = Column(address, "number");
  const size_t end = kernel::SkipWhile(number, 0, kernel::IsDigit);
  // Allows one space before the letter: in "17A" the letter is at 2, in "17 A" at 3. It must be
  // the last character, so "17AB" has no parts; that test comes first and also keeps the index
  // below within the string.
  const size_t letter = end + (kernel::CharAt(number, end) == ' ');
  const bool has_one = end > 0 && letter + 1 == number.size() && kernel::IsLetter(number[letter]);
  return has_one ? Parts{number.substr(0, end), number.substr(letter)} : Parts{};
}

Parts EndsOfRange(const Row& address) {
  const std::string number = Column(address, "number");
  const size_t hyphen = number.find('-');
  // Splits at the first hyphen, so 5-7 gives 5 and 7.
  return hyphen != number.npos ? Parts{number.substr(0, hyphen), number.substr(hyphen + 1)}
                               : Parts{};
}

class Maker {
 public:
  Maker(const RealSet& set, std::string_view set_name) : set_(set), set_name_(set_name) {
    for (const Row& row : set.rows) {
      // Several rows may share a shortest line, since it leaves out organisations, buildings and
      // floors. The first row without an organisation takes the place and keeps it; one with an
      // organisation stays only until the next row comes.
      const Row*& there = as_typed_[Shortest(row)];
      if (there == nullptr || there->contains("organisation")) there = &row;
    }
  }

  std::vector<Query> Run() {
    // Comes first because the length of a half-typed line depends on how many queries the list
    // already holds. Another kind added before it would change those lines.
    for (const Query& query : set_.queries) AddUnfinished(query);
    if (!NumberFollowsStreet(set_name_)) AddWays("units", kWaysOfUnits, UnitAndHouse);
    AddWays("letters", kWaysOfLetters, NumberAndLetter);
    AddWays("ranges", kWaysOfRanges, EndsOfRange);
    AddMissingNumbers();
    AddEachStreet();
    // Empties the list, so a Maker is good for one run.
    return std::move(made_);
  }

 private:
  void AddUnfinished(const Query& query) {
    std::string text = query.text;
    std::erase(text, ',');
    if (text != query.text) made_.push_back({"without-commas", text, query.expected});
    // Between half of the line and all of it has been typed, every other time without commas.
    const size_t number = made_.size();
    const std::string& begun = number % 2 == 0 ? text : query.text;
    // The share runs from 50 to 99 percent, so a line is never whole. With 3 queries made it is 50
    // + 21 = 71, which leaves 28 of 40 characters.
    const size_t length = begun.size() * (50 + number * 7 % 50) / 100;
    made_.push_back({"half-typed", begun.substr(0, length), query.expected});
  }

  std::string Line(const Row& row, const std::string& numbers_and_street) const {
    return numbers_and_street + ", " + PlacesOf(row, set_name_);
  }

  // "28/26 George Street, Liverpool" for Unit 28 there.
  std::string Shortest(const Row& row) const {
    const std::string unit = UnitAndHouse(row).first;
    return Line(row,
                NumberedStreet(JoinedWith("/", {unit, Column(row, "number")}), row, set_name_));
  }

  void AddWays(const char* kind, std::span<const std::string_view> ways,
               Parts (*parts_of)(const Row&)) {
    std::vector<const Row*> rows;
    for (const Row& row : set_.rows) {
      // The lines made below have no room for an organisation or a building, nor for a unit unless
      // the ways are about units. Such rows are left out, as their line would not say all that
      // tells them apart.
      const bool is_said_by_parts = !row.contains("organisation") && !row.contains("building") &&
                                    (parts_of == UnitAndHouse || !row.contains("unit"));
      if (is_said_by_parts && !parts_of(row).first.empty()) rows.push_back(&row);
    }
    for (const Row* row : Drawn(rows)) {
      const auto [first, second] = parts_of(*row);
      for (const std::string_view way : ways) {
        std::string turned(way);
        // Moves the street to the front where the number follows it: "$, @ ~" becomes "~ $, @".
        // Ways that already begin with the street stay as they are.
        if (NumberFollowsStreet(set_name_) && way.ends_with(" ~")) {
          turned = "~ " + turned.substr(0, way.size() - 2);
        }
        std::string text;
        // One pass over the template, so signs within an inserted text are not replaced again. For
        // Unit 28 at 26 George Street, "u$/@ ~" gives "u28/26 George Street".
        for (const char c : turned) {
          text += c == '$'   ? first
                  : c == '@' ? second
                  : c == '~' ? Column(*row, "street")
                             : std::string(1, c);
        }
        // Beside 24A there may be a 24, which is meant by that number.
        text = Line(*row, text);
        // Finds a row only because the keys are built by the same Line, places included. A line
        // that is no key keeps the row it was made from.
        const auto other = as_typed_.find(text);
        made_.push_back({kind, text, other != as_typed_.end() ? other->second : row});
      }
    }
  }

  // A number far behind the street's last, and one with a letter that no house has.
  void AddMissingNumbers() {
    std::vector<const Row*> rows;
    for (const Row& row : set_.rows) {
      if (row.contains("street")) rows.push_back(&row);
    }
    for (const Row* row : Drawn(rows)) {
      // 17A becomes 17Ax, and a row without a number gives a bare x before or behind its street.
      for (const std::string& number : {std::string("98765"), Column(*row, "number") + "x"}) {
        made_.push_back(
            {"no-such-number", Line(*row, NumberedStreet(number, *row, set_name_)), nullptr});
      }
    }
  }

  void AddEachStreet() {
    std::set<std::pair<std::string, std::string>> streets;
    for (const Row& row : set_.rows) {
      // The town belongs to the key, so a High Street in each of two towns counts twice. Rows
      // without a street give one query for each town.
      if (streets.emplace(Column(row, "street"), Column(row, "town")).second) {
        made_.push_back({"each-street", Printed(row, set_name_), &row});
      }
    }
  }

  static std::vector<const Row*> Drawn(const std::vector<const Row*>& rows) {
    std::vector<const Row*> drawn;
    // At least 1, or the loop would never end with fewer than 100 rows. The division rounds down,
    // so 100 is no upper limit: 250 rows give a step of 2 and 125 addresses, and 199 rows are all
    // taken.
    const size_t step = std::max<size_t>(rows.size() / kAddressesOfKind, 1);
    for (size_t i = 0; i < rows.size(); i += step) drawn.push_back(rows[i]);
    return drawn;
  }

  const RealSet& set_;
  const std::string_view set_name_;
  std::map<std::string, const Row*> as_typed_;  // by the shortest way to write them
  std::vector<Query> made_;
};

}  // namespace

std::vector<Query> MadeQueries(const RealSet& set, std::string_view set_name) {
  return Maker(set, set_name).Run();
}

}  // namespace bench
