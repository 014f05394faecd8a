// A typed line while the classifier takes it apart. Its words are taken one after the other, what
// is plain to see first; where a word may be several things, the line is copied and read on in each
// way.
#pragma once

#include <algorithm>
#include <optional>
#include <span>

#include "engine/indexes/house_numbers/house_numbers.h"
#include "engine/indexes/numbered_roads.h"
#include "engine/typing/sagora/classifier/classify.h"
#include "engine/typing/sagora/classifier/word_tables.h"
#include "kernel/text/scanning.h"

namespace classifier {

using house_numbers::Counts;
using house_numbers::Number;
using kernel::AreDigits;

constexpr std::string_view kDigits = "0123456789";

inline bool IsOneLetter(std::string_view key) {
  return key.size() == 1 && key[0] >= 'A' && key[0] <= 'Z';
}
// Also B and G04.
inline bool IsUnitNumber(std::string_view key) {
  return IsOneLetter(key) || (kernel::HasDigit(key) && key.size() <= 7);
}

struct Word {
  std::string_view text;
  std::string key;
  bool follows_comma = false;
  bool taken = false;

  bool HasDigit() const { return kernel::HasDigit(key); }
};

// Words that stand together, from `first` up to before `end`.
struct Run {
  size_t first = 0, end = 0;
  size_t size() const { return end - first; }
};

// The input, and the pieces that are taken out of it so far. It is copied where cuts part.
class Line {
 public:
  Line(const house_numbers::TypedNumbers& numbers, const Tables& tables);
  void Read(std::vector<Cut>& cuts);

 private:
  void DropNamesOfNumbers();
  void ReadFromState(std::vector<Cut>& cuts);
  bool Is(Country country) const { return tables_->country == country; }
  bool IsFree(size_t at) const { return at < words_.size() && !words_[at].taken; }
  bool GoesOn(size_t at) const { return IsFree(at) && !words_[at].follows_comma; }
  bool IsIn(const Table& table, size_t at) const { return table.Has(words_[at].key); }
  bool HasTaken(Type type) const { return std::ranges::count(pieces_, type, &Piece::type) > 0; }
  const Number* NumberAt(size_t at) const;
  const Number* NumberFrom(size_t at) const;
  bool IsHouse(size_t at) const;
  bool IsNumberOfRoad(size_t at) const;
  std::string Joined(Run run, bool as_key = false) const;
  void Take(Run run, Type type, std::string text = {});
  std::span<const Word> Words(Run run) const {
    return std::span(words_).subspan(run.first, run.size());
  }
  std::vector<Run> FreeRuns() const;
  std::optional<Run> PhraseAtEnd(const Table& table) const;
  bool HasNameBefore(size_t end) const;

  // --- Postcodes.
  bool HasPostcodeShape(size_t at) const;
  bool MayBeginWithPostcode() const;
  bool MayEndInUnfinishedPostcode() const;
  bool IsBehindFrenchPostcode(Run run) const;
  bool HasPostcodeBefore(size_t end) const;
  size_t EndBeforeRemark() const;
  bool IsNumberOfSomething(size_t at) const;
  struct DividedTown {
    std::string_view name;
    int postcode, parts;
  };
  const DividedTown* DividedTownAt(size_t at) const;
  void TakeArrondissement();
  void TakePostcode();
  void TakePostcodeAt(size_t at);
  bool IsStreetAhead(size_t at) const;

  // --- Boxes, units and house numbers: line_numbers.cpp.
  template <typename Test>
  void TakeNumbered(const Table& table, Type type, Test is_number);
  void TakeBoxes();
  void TakeUnit(const Number& number);
  void TakeUnits();
  void SplitAtSlash(size_t at, size_t slash);
  void TakeHouse(size_t at, const Number& number, std::string text = {});
  struct HouseAndFirst {
    std::optional<size_t> house, first;  // the first number, which may be a unit's
  };
  HouseAndFirst FindPremise() const;
  bool IsNumberBehindFrenchStreet(size_t street, size_t at) const;
  void TakePremise();
  void TakeFrenchHouse(size_t at);
  std::optional<size_t> FindBareUnit() const;

  // --- Names, streets and towns: line_streets.cpp. What is offered becomes a cut.
  std::vector<size_t> EndsByType(Run run) const;
  bool IsDirection(size_t at) const;
  bool LooksLikeStreet(Run run) const;
  bool IsMereType(Run run) const;
  size_t StartOfLongTown(Run run) const;
  bool IsStreetAlone(const std::vector<Run>& runs, size_t street) const;
  std::vector<size_t> EndsOfStreet(Run run, bool is_alone) const;
  void TakeName(Run run);
  void TakePlaces(Type only_place);
  void Offer(std::vector<Cut>& cuts) const;
  void OfferWithTwoPlaces(std::vector<Cut>& cuts) const;
  void OfferWithPlace(Type place, std::vector<Cut>& cuts) const;
  void OfferStreet(Run street, std::vector<Cut>& cuts) const;
  void OfferWithoutStreet(const std::vector<Run>& runs, std::vector<Cut>& cuts) const;
  std::optional<size_t> FindStreet(const std::vector<Run>& runs) const;
  void ReadRest(std::vector<Cut>& cuts);
  void ReadStreet(std::vector<Cut>& cuts) const;
  bool MayNameBuilding(Run name, bool town_follows) const;
  void OfferNamed(Run street, Run name, std::vector<Cut>& cuts, size_t longest_town = 0) const;
  void OfferWithBuilding(Run run, size_t longest_town, std::vector<Cut>& cuts) const;
  void OfferFrenchNames(Run run, size_t longest_town, std::vector<Cut>& cuts) const;
  void OfferWithQuarter(Run run, size_t longest_town, std::vector<Cut>& cuts) const;
  void OfferWithStreetBehind(Run run, size_t longest_town, std::vector<Cut>& cuts) const;
  size_t FindQuarter(Run run) const;

  const Tables* tables_;
  const house_numbers::TypedNumbers* numbers_;
  std::vector<Word> words_;
  Cut pieces_;
  std::optional<size_t> postcode_, premise_;  // their words
};

}  // namespace classifier
