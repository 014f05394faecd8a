// The names that a row holds above its town. One of them is the street, what stands before it the
// house, and what follows it a village.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "tools/lldbuild/list/country_words.h"

namespace lldbuild {

struct ListedAddress;

class RowNames {
 public:
  // What speaks for a name to be the street, the weakest first.
  enum class Sign : uint8_t {
    kGoesOn,  // behind "Mill Road" in "5 Mill Road Nether End"
    kHouse,   // in a column for houses, or in quotes
    kNone,
    kBehindNumberAndComma,  // "39, Castlegate"
    kType,                  // "Castle Street"
    kBehindNumber,          // "39 Castlegate"
    kColumn                 // in a column for streets, alone
  };

  RowNames(const ListCountry& country, const CountryWords& words)
      : country_(country), words_(words) {}

  void Add(std::string_view name, Sign sign);
  // The number belongs to the name that was added last: "Q 7", or "1 The Mews", where the number of
  // the house is another one.
  void AddToLast(std::string_view number, Sign sign);
  // Whether a name with a number may be that of a building in a street: "1 The Mews", but not "14
  // High Street".
  bool MayBeBuilding(std::string_view name) const;

  bool HasStreet() const;
  bool LastFollowsNumber() const;
  std::string_view Last() const;

  void Sort(ListedAddress& address);

 private:
  struct Name {
    std::string text;
    Sign sign;
    bool goes_on;  // behind another name
  };

  size_t FindStreet(const ListedAddress& address) const;
  bool IsNoteBefore(const std::string& name, const std::string& town) const;
  bool IsNoteBehind(const std::string& street, const std::string& name,
                    const ListedAddress& address) const;

  const ListCountry& country_;
  const CountryWords& words_;
  std::vector<Name> names_;
};

}  // namespace lldbuild
