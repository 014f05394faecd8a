// Where the street of a line ends, and what stands beside it.
#include "engine/typing/sagora/classifier/line.h"

namespace classifier {
namespace {

constexpr size_t kMostCuts = 8, kLongestTown = 3, kShortestLoneWord = 3;

}  // namespace

// Where a street that begins the run may end by its type, the last place first.
std::vector<size_t> Line::EndsByType(Run run) const {
  std::vector<size_t> ends;
  for (size_t at = run.end; at-- > run.first && !Is(Country::kFrance);) {
    const bool has_next = at + 1 < run.end;
    size_t end = at + 1;
    if (has_next && IsNumberOfRoad(end) && IsUnitNumber(words_[end].key)) {
      ++end;
    } else if (at == run.first || !IsIn(tables_->street_types, at)) {
      continue;
    }
    if (end < run.end && IsDirection(end)) ends.push_back(end + 1);
    ends.push_back(end);
  }
  return ends;
}

// Or the beginning of one at the end of the input.
bool Line::IsDirection(size_t at) const {
  return IsIn(tables_->directions, at) ||
         (at + 1 == words_.size() &&
          !house_numbers::DirectionBegunBy(numbers_->ReadBy(), words_[at].key).empty());
}

bool Line::LooksLikeStreet(Run run) const {
  return Is(Country::kFrance) ? IsIn(tables_->street_types, run.first) : !EndsByType(run).empty();
}

// "Rue de la" would fit most of the streets in France, and so would the "Rue d'e" of Rue d'Essai,
// as apostrophes do not count. With a place behind it, "Rue A" is a street.
bool Line::IsMereType(Run run) const {
  if (!Is(Country::kFrance) || !IsIn(tables_->street_types, run.first)) return false;
  if (run.end < words_.size()) return false;
  return std::ranges::all_of(Words({run.first + 1, run.end}), [this](const Word& word) {
    std::string key = word.key;
    std::erase(key, '\'');
    return tables_->links.Has(key);
  });
}

// "Saint Modèle les Bains", behind a street. 0 where the run ends with no such town.
size_t Line::StartOfLongTown(Run run) const {
  for (size_t at = run.end; Is(Country::kFrance) && at-- > run.first + 1;) {
    const std::string& key = words_[at].key;
    const bool is_saint = key == "SAINT" || key == "SAINTE" || key == "ST" || key == "STE";
    if (is_saint && !IsIn(tables_->links, at - 1)) return run.end - at > kLongestTown ? at : 0;
  }
  return 0;
}

// Whether nothing else stands in the run of the street: a comma parts it from its town or, in
// France, the postcode does. But "Rue Exemple Paris 75011" has its town in front of that.
bool Line::IsStreetAlone(const std::vector<Run>& runs, size_t street) const {
  const bool is_last = street + 1 == runs.size();
  if (!Is(Country::kFrance)) return !is_last;
  const size_t end = runs[street].end;
  const bool ends_with_town = end == postcode_ && DividedTownAt(end - 1) != nullptr;
  return !ends_with_town && (!is_last || postcode_);
}

std::vector<size_t> Line::EndsOfStreet(Run run, bool is_alone) const {
  // "Rue Haute Villexemple 96100"
  const bool may_end_with_town = run.end == postcode_ && run.end + 1 == words_.size();
  if (is_alone && !may_end_with_town) return {run.end};
  std::vector<size_t> ends = EndsByType(run);
  const bool has_type = !ends.empty();
  const size_t shortest = Is(Country::kFrance) && LooksLikeStreet(run) ? 2 : 1;
  // A type may be part of the name, as in "Mill Road Hollow", or be one that we do not know.
  const size_t after = has_type ? ends.front() : run.first + shortest - 1;
  for (size_t town = 1; town <= kLongestTown && run.end > after + town; ++town) {
    const size_t end = run.end - town;
    const bool is_mere_number = town == 1 && AreDigits(words_[end].key);
    if (!is_mere_number && !IsIn(tables_->links, end - 1)) ends.push_back(end);
  }
  if (const size_t end = StartOfLongTown(run); end > after) ends.push_back(end);
  if (!has_type) ends.push_back(run.end);
  if (has_type && ends.front() == run.end && ends.size() > 1 &&
      IsIn(tables_->street_types, run.end - 1)) {
    std::rotate(ends.begin(), ends.begin() + 1, ends.end());
  }
  if (is_alone) ends.insert(ends.begin(), run.end);
  return ends;
}

void Line::TakeName(Run run) {
  if (Is(Country::kFrance)) return Take(run, kAdditionalGeographicData);
  Take(run, IsIn(tables_->leading, run.first) ? kLeadingText : kPremiseName);
}

void Line::TakePlaces(Type only_place) {
  const std::vector<Run> runs = FreeRuns();
  for (const Run& run : runs) {
    const bool is_last = &run == &runs.back();
    if (Is(Country::kNewZealand) && runs.size() > 1) {
      Take(run, is_last ? kTown : HasTaken(kPoBox) ? kLobby : kSuburb);
    } else {
      Take(run, only_place);
    }
  }
}

void Line::Offer(std::vector<Cut>& cuts) const {
  const bool has_box = HasTaken(kPoBox);
  if (Is(Country::kNewZealand)) {
    OfferWithPlace(has_box ? kLobbyOrTown : kSuburbOrTown, cuts);
    if (has_box) OfferWithPlace(kTown, cuts);
    OfferWithTwoPlaces(cuts);
  } else {
    // The client searches no name with a place that may be a mere locality.
    const bool may_be_locality = Is(Country::kFrance) && (HasTaken(kStreet) || postcode_);
    OfferWithPlace(may_be_locality ? kPostalLocalityOrTown : kTown, cuts);
  }
}

// "Beach Road Example Bay Sampleton" names a suburb and a town, though no comma says where they
// meet. Only tried where the street's end is certain, so as to leave room for its other cuts.
void Line::OfferWithTwoPlaces(std::vector<Cut>& cuts) const {
  constexpr size_t kLongestCity = 2;  // words
  const std::vector<Run> runs = FreeRuns();
  if (runs.size() != 1 || runs[0].first == 0) return;
  const Run run = runs[0];
  const bool follows_street =
      IsIn(tables_->street_types, run.first - 1) || IsIn(tables_->directions, run.first - 1);
  if (!follows_street && !words_[run.first].follows_comma && !HasTaken(kPoBox)) return;
  for (size_t town = 1; town <= kLongestCity && town < run.size(); ++town) {
    const bool is_mere_direction = town + 1 == run.size() && IsIn(tables_->directions, run.first);
    if (is_mere_direction) continue;  // "Queen Street East Sampleton" has no suburb East
    Line line = *this;
    line.words_[run.end - town].follows_comma = true;
    line.OfferWithPlace(kTown, cuts);
  }
}

// Mere numbers or a lone beginning would keep the engine from trying the cuts behind them.
void Line::OfferWithPlace(Type place, std::vector<Cut>& cuts) const {
  Line line = *this;
  line.TakePlaces(place);
  Cut& pieces = line.pieces_;
  std::ranges::stable_sort(pieces, {}, &Piece::word);
  auto says_nothing = [&](const Piece& piece) {
    return piece.type == kPremise || piece.type == kSubPremise || piece.type == kPremiseSuffix ||
           (&piece == &pieces.back() && piece.text.size() < kShortestLoneWord);
  };
  auto is_same = [&](const Cut& other) {
    return std::ranges::equal(pieces, other, [](const Piece& a, const Piece& b) {
      return a.type == b.type && a.text == b.text;
    });
  };
  if (std::ranges::all_of(pieces, says_nothing) || std::ranges::any_of(cuts, is_same)) return;
  if (cuts.size() < kMostCuts) cuts.push_back(std::move(pieces));
}

void Line::OfferStreet(Run street, std::vector<Cut>& cuts) const {
  if (IsMereType(street)) return;
  Line line = *this;
  line.Take(street, kStreet);
  line.Offer(cuts);
}

// The run that has the street: the first that looks like one, else the first behind the number.
std::optional<size_t> Line::FindStreet(const std::vector<Run>& runs) const {
  std::optional<size_t> first;
  for (size_t i = 0; i < runs.size(); ++i) {
    if (IsBehindFrenchPostcode(runs[i])) break;
    if (premise_ && runs[i].first < *premise_) continue;
    if (LooksLikeStreet(runs[i])) return i;
    if (!first) first = i;
  }
  // "High Street 12 Anytown"
  for (size_t i = 0; premise_ && i < runs.size() && runs[i].first < *premise_; ++i) {
    if (runs[i].end == *premise_ && (!first || LooksLikeStreet(runs[i]))) return i;
  }
  return HasTaken(kPoBox) || HasTaken(kBox) ? std::nullopt : first;
}

void Line::ReadRest(std::vector<Cut>& cuts) {
  TakeBoxes();
  TakeUnits();
  TakePremise();
  // The number may also end the street's name, as in "County Road 5".
  if (const std::optional<size_t> unit = FindBareUnit()) {
    Line line = *this;
    line.Take({*unit, *unit + 1}, kSubPremise);
    line.ReadStreet(cuts);
  }
  ReadStreet(cuts);
}

// "PO Box 12, Anytown"
void Line::OfferWithoutStreet(const std::vector<Run>& runs, std::vector<Cut>& cuts) const {
  const auto box = std::ranges::find(pieces_, kPoBox, &Piece::type);
  const size_t names_end = box != pieces_.end() ? box->word : 0;
  Line named = *this;
  for (const Run run : runs) {
    if (run.first < names_end) named.TakeName(run);
  }
  named.Offer(cuts);
  // "Anytown PO Box 1": where no place follows the box, the one before it may be meant.
  if (named.FreeRuns().empty()) Offer(cuts);
}

void Line::ReadStreet(std::vector<Cut>& cuts) const {
  const std::vector<Run> runs = FreeRuns();
  const std::optional<size_t> street = FindStreet(runs);
  if (!street) return OfferWithoutStreet(runs, cuts);
  const Run run = runs[*street];
  const bool is_last = *street + 1 == runs.size();

  // "Anytown, 12 High Street": what stands before the street may as well be its place, and behind a
  // postcode most likely is.
  const bool may_follow_town = *street > 0 && is_last;
  if (may_follow_town && postcode_ == 0) OfferStreet(run, cuts);
  Line named = *this;
  for (size_t i = 0; i < *street; ++i) named.TakeName(runs[i]);
  const bool is_alone = IsStreetAlone(runs, *street);
  for (const size_t end : EndsOfStreet(run, is_alone)) named.OfferStreet({run.first, end}, cuts);
  if (may_follow_town) OfferStreet(run, cuts);

  // "1 Broadway, Kelvin Heights, Anytown": the suburb looks more like a street, but has no number.
  for (size_t i = 0; premise_ && i < *street; ++i) {
    if (runs[i].first == *premise_ + 1) OfferStreet(runs[i], cuts);
  }

  const size_t longest_town = is_alone ? 0 : kLongestTown;
  if (Is(Country::kFrance)) return named.OfferFrenchNames(run, longest_town, cuts);
  // "16 High St, Sample House"
  if (!is_last && MayNameBuilding(runs[*street + 1], false)) {
    named.OfferNamed(run, runs[*street + 1], cuts);
  }
  if (LooksLikeStreet(run)) return named.OfferWithBuilding(run, longest_town, cuts);
  // "Sample Savings Bank Anytown" names no street at all.
  if (!premise_) named.OfferNamed({}, run, cuts, longest_town);
}

// Whether a building may stand behind its street: a lone word is rather a misspelt direction or a
// town. American names are mostly those of firms, often called like the town that is meant.
bool Line::MayNameBuilding(Run name, bool town_follows) const {
  const bool may_lack_town = !HasTaken(kState) && !postcode_;
  return !Is(Country::kFrance) && !Is(Country::kUsa) && name.size() > 1 &&
         (town_follows || may_lack_town);
}

// The last words of the name may be the town.
void Line::OfferNamed(Run street, Run name, std::vector<Cut>& cuts, size_t longest_town) const {
  for (size_t town = 0; town <= longest_town && town < name.size(); ++town) {
    Line line = *this;
    line.Take(street, kStreet);
    line.TakeName({name.first, name.end - town});
    line.Offer(cuts);
  }
}

// "16 High St Sample House Sampleton" and "Sample House High Street", with no comma between street
// and building.
void Line::OfferWithBuilding(Run run, size_t longest_town, std::vector<Cut>& cuts) const {
  constexpr size_t kShortestName = 1;  // words
  constexpr size_t kShortestStreet = 2, kLongestStreet = 4;
  size_t street_end = EndsByType(run).back();
  if (street_end < run.end && IsDirection(street_end)) ++street_end;
  const Run street{run.first, street_end};
  if (MayNameBuilding({street_end, run.end}, longest_town == 0)) {
    OfferNamed(street, {street_end, run.end}, cuts, longest_town);
  } else if (longest_town > 0 && street_end < run.end) {
    OfferNamed(street, {street_end, run.end - 1}, cuts, longest_town - 1);
  }
  const size_t end = EndsByType(run).front();
  if (premise_) return;
  if (IsIn(tables_->lone_streets, end - 1) && end > run.first + kShortestName) {
    OfferNamed({end - 1, end}, {run.first, end - 1}, cuts);
  }
  // "Main St North" is no North Street beside a building called Main.
  const size_t shortest = kShortestStreet + IsIn(tables_->directions, end - 1);
  for (size_t size = shortest; size <= kLongestStreet; ++size) {
    if (run.first + kShortestName + size > end) return;
    OfferNamed({end - size, end}, {run.first, end - size}, cuts);
  }
}

void Line::OfferFrenchNames(Run run, size_t longest_town, std::vector<Cut>& cuts) const {
  if (LooksLikeStreet(run)) return OfferWithQuarter(run, longest_town, cuts);
  OfferWithStreetBehind(run, longest_town, cuts);
  // A hamlet has no street.
  for (size_t town = 0; town <= longest_town && town < run.size(); ++town) {
    const Run name{run.first, run.end - town};
    if (!premise_) OfferNamed({}, name, cuts);
    Line line = *this;
    line.Take(name, kPostalLocality);
    line.Offer(cuts);
  }
}

// "12 rue Haute Quartier Exemple" and "14 rue de la Gare Boulangerie Dupont 96100 ...", but a short
// street is most likely whole.
void Line::OfferWithQuarter(Run run, size_t longest_town, std::vector<Cut>& cuts) const {
  const size_t quarter = FindQuarter(run);
  OfferNamed({run.first, quarter}, {quarter, run.end}, cuts, longest_town);
  constexpr size_t kLeastOfFirm = 2, kLeastOfStreet = 3;
  if (quarter < run.end || longest_town > 0) return;
  for (size_t size = kLeastOfFirm; size + kLeastOfStreet <= run.size(); ++size) {
    const size_t firm = run.end - size;
    if (!IsIn(tables_->links, firm - 1))
      return OfferNamed({run.first, firm}, {firm, run.end}, cuts);
  }
}

// "Boulangerie Dupont Rue Haute". The 9e of "9e rue Haute" is no ordinal, but a house.
void Line::OfferWithStreetBehind(Run run, size_t longest_town, std::vector<Cut>& cuts) const {
  size_t start = run.first + 1;
  auto begins_street = [&] {
    return IsIn(tables_->street_types, start) && !IsIn(tables_->links, start - 1);
  };
  while (start < run.end && !begins_street()) ++start;
  const bool has_house = start == run.first + 1 && NumberFrom(run.first) != nullptr &&
                         AreDigits(words_[run.first].key.substr(0, 1));
  for (size_t town = 0; town <= longest_town && start + 1 + town < run.end; ++town) {
    Line line = *this;
    line.Take({start, run.end - town}, kStreet);
    has_house ? line.TakeFrenchHouse(run.first) : line.TakeName({run.first, start});
    line.Offer(cuts);
  }
}

// Where a word such as "Quartier" stands behind the name of a street; else the end.
size_t Line::FindQuarter(Run run) const {
  for (size_t at = run.first + 2; at < run.end; ++at) {
    if (IsIn(tables_->quarters, at) && !IsIn(tables_->links, at - 1)) return at;
  }
  return run.end;
}

}  // namespace classifier
