/*
 * Decides which one person at a home the typed name means. IsPersonMeant has Residents list the
 * records there, keeps the positions of the person found in the search state and answers later
 * questions about the same home from them. Collect must run before FindMeant: it gathers the
 * records whose surname fits, which are then grouped into people and ranked. An empty result means
 * that it is open who was typed. HomeOfRecord supplies the home that such a question is asked for.
 */
#include "engine/verification/matching/scoring/choice/people.h"

#include <algorithm>

#include "engine/datafiles/records/range.h"
#include "engine/datafiles/search_instance.h"
#include "engine/verification/matching/core/data/precedence.h"
#include "engine/verification/matching/core/data/record_queries.h"
#include "engine/verification/matching/scoring/choice/name_fit.h"
#include "kernel/error.h"

namespace matching {
namespace {

// A record of somebody with the surname that was typed.
struct Resident {
  uint32_t position = 0;
  const LL2SetInfo* set = nullptr;
  Home home;
  KnownName name = {};
  NameFit fit = {};
};
using Person = std::vector<const Resident*>;

// --- Whether two records are about one person.

// John Albert may be John, but Anne-Marie is not Anne.
bool HaveLikeNames(const KnownName& a, const KnownName& b) {
  // Only as many names as both records have are compared, so a record without given names is like
  // nobody.
  const size_t shared = std::min(a.given.size(), b.given.size());
  bool has_initial = false;
  for (size_t i = 0; i < shared; ++i) {
    const std::string &x = a.given[i], &y = b.given[i];
    has_initial = x.size() == 1 || y.size() == 1;
    if (has_initial ? x[0] != y[0] : x != y) return false;
  }
  // An initial as the last name compared is enough by itself. Otherwise the whole first forename
  // must be covered: Anne against Anne-Marie shares 1 name where 2 are needed.
  return shared != 0 && (has_initial || shared >= std::max(a.first_words, b.first_words));
}

// Of periods such as "199806-201203" and "201204-".
bool FollowEachOther(std::string_view a, std::string_view b) {
  const auto ends_before = [](std::string_view x, std::string_view y) {
    const size_t end = x.find('-') + 1;  // 0: no period
    // The dates are compared as text: 201203 is not behind 201204, so the first period ends before
    // the second. "201204-" has no end and comes before nothing, while a missing period comes
    // before any.
    return end == 0 || (end < x.size() && x.substr(end) <= y.substr(0, y.find('-')));
  };
  return a != b && (ends_before(a, b) || ends_before(b, a));
}

// One set lists nobody twice, but for the times at which somebody had another title. Father and son
// of one name live there at the same time.
bool AreOnePerson(const Resident& a, const Resident& b) {
  // A record without a flat may belong to any flat of the house, so only two known flats can
  // differ.
  const bool live_apart = a.home.flat != 0 && b.home.flat != 0 &&
                          (a.home.flat != b.home.flat || a.home.flat_member != b.home.flat_member);
  const bool differ_in_gender =
      a.name.gender != kAnyGender && b.name.gender != kAnyGender && a.name.gender != b.name.gender;
  if (live_apart || differ_in_gender || !HaveLikeNames(a.name, b.name)) return false;
  // Between two sets, like names are enough. Within one set the given names must be the same and
  // the periods must differ and follow each other.
  return a.set != b.set ||
         (a.name.given == b.name.given && FollowEachOther(a.name.period, b.name.period));
}

// --- The people at one home.

class Residents {
 public:
  Residents(SLGInstance& instance, const Home& home)
      : instance_(instance), data_(*instance.data.tree), home_(home) {}

  KXStatus Collect() {
    std::vector<uint32_t> nodes = {home_.building}, members = {home_.building_member};
    RETURN_IF_ERROR(data_.ExpandResultPositions(&nodes, &members));
    for (const uint32_t node : nodes) {
      if (IsPerson(node)) {
        RETURN_IF_ERROR(Add(node));
      }
      // A node that is still a run is not searched, since its people hang below the nodes of its
      // members.
      if (data_.Tree().Object(node) != datafiles::kRange) RETURN_IF_ERROR(CollectBelow(node));
    }
    return 0;
  }

  // The records of the one person who is meant; none when that is open.
  void FindMeant(std::vector<uint32_t>& meant) {
    meant.clear();
    const Person* best = nullptr;
    int highest = -1;
    bool is_open = false;
    const std::vector<Person> people = People();
    for (const Person& person : people) {
      const int rank = RankOf(person);
      if (rank < 0 || rank < highest) continue;
      // Must be set before the highest rank is replaced. Ranks 1, 1, 2 end with one person, as the
      // 2 lifts the tie; 1, 2, 2 stay open.
      is_open = rank == highest;
      highest = rank;
      best = &person;
    }
    if (best == nullptr || is_open || IsVague(*best) || NamesAnother(*best)) return;
    // One person can have several records, for example in different sets, and all of their
    // positions are meant.
    for (const Resident* record : *best) meant.push_back(record->position);
  }

 private:
  static bool IsVague(const Person& person) {
    // A single record that fits without being vague is enough for the whole person.
    return std::ranges::none_of(
        person, [](const Resident* record) { return record->fit.person && !record->fit.is_vague; });
  }

  // Whether "John Peter" are two of those at home.
  bool NamesAnother(const Person& person) const {
    // The first record has the most given names, as People sorts them so. With "John Peter
    // Specimen" typed, a Peter listed at the home leaves it open, even if his surname is another.
    return std::ranges::any_of(person.front()->fit.further, [&](const NameWord& word) {
      return std::ranges::find(forenames_, word.text) != forenames_.end();
    });
  }

  bool IsPerson(uint32_t node) const { return data_.Tree().Object(node) == datafiles::kName; }

  KXStatus CollectBelow(uint32_t node) {
    // From a premise the search goes on through its flats, organisations and the like. From a node
    // of another kind, such as a street, only names directly below are taken, so the other houses
    // there stay out.
    const bool is_building = IsWithinAddress(data_.Tree().Object(node));
    return ForEachChild(data_.Tree(), node, [&](uint32_t child, uint16_t object) -> KXStatus {
      if (IsPerson(child)) {
        RETURN_IF_ERROR(Add(child));
      } else if (!is_building || !IsWithinAddress(object)) {
        return 0;
      }
      return CollectBelow(child);
    });
  }

  static bool IsWithinAddress(uint16_t object) {
    constexpr uint32_t kObjects =
        ObjectBits(datafiles::kPremise, datafiles::kRange, datafiles::kOrganisation,
                   datafiles::kPlaceholder, datafiles::kName);
    return (ObjectBit(object) & kObjects) != 0;
  }

  KXStatus Add(uint32_t position) {
    const datafiles::NodeEntry& node = data_.Tree().Node(*data_.Tree().PartOf(position), position);
    // A record listed twice would count as two people of equal rank, because equal periods do not
    // follow each other, and the name would be left open.
    const bool is_known =
        std::ranges::find(residents_, position, &Resident::position) != residents_.end();
    // Without this flag the node ends no record, as with a surname that only leads to the people
    // below it.
    if ((node.flags & datafiles::kLevelAdditionalEnd) == 0 || is_known) return 0;

    LL2Data record;
    RETURN_IF_ERROR(data_.GetDataAt(position, &record));
    Resident resident = {.position = position,
                         .set = AdditionalSetAt(instance_, position),
                         .home = HomeOfRecord(record)};
    const bool lives_elsewhere =
        home_.flat != 0 && resident.home.flat != 0 &&
        (home_.flat != resident.home.flat || home_.flat_member != resident.home.flat_member);
    if (lives_elsewhere) return 0;
    ReadKnownName(instance_, record, resident.name);
    resident.fit = FitOfName(instance_, TypedNameOf(instance_), resident.name);
    // Stored before the surname is looked at, because NamesAnother needs the forenames of
    // everybody at the home.
    if (!resident.name.given.empty()) forenames_.push_back(resident.name.given.front());
    if (resident.fit.family) residents_.push_back(std::move(resident));
    return 0;
  }

  // Each record joins those of the same person. One that may be about either of two people, such as
  // a John Frost beside John Albert and John Bertram, is about nobody.
  std::vector<Person> People() {
    // Fuller names go first, so that John Albert and John Bertram are two people by the time plain
    // John comes. He is then about both and is dropped; had he come first, one of them would have
    // joined him.
    std::ranges::stable_sort(residents_, std::greater(), [](const Resident& resident) {
      return std::pair(resident.name.given.size(), resident.home.flat != 0);
    });
    std::vector<Person> people;
    for (const Resident& resident : residents_) {
      const auto is_about = [&](const Person& person) {
        // Likeness does not carry over: John is like John Albert and like John Bertram, who are
        // unlike each other. So a record has to agree with every one in the group.
        return std::ranges::all_of(
            person, [&](const Resident* other) { return AreOnePerson(resident, *other); });
      };
      const auto known = std::ranges::find_if(people, is_about);
      if (known == people.end()) {
        people.push_back({&resident});
      } else if (std::find_if(known + 1, people.end(), is_about) == people.end()) {
        known->push_back(&resident);
      }
    }
    return people;
  }

  // -1: it is not the one who was typed. A record without a title has that of the person's others.
  static int RankOf(const Person& person) {
    int rank = -1;
    bool has_title = false, title_fits = false;
    for (const Resident* record : person) {
      if (record->fit.person) rank = std::max<int>(rank, record->fit.rank);
      has_title |= record->name.HasTitle();
      title_fits |= record->name.HasTitle() && record->fit.person;
    }
    // If "Mrs J Specimen" fits an untitled J whose other record is Mr John, the only titled record
    // does not fit, and the person is ruled out.
    return has_title && !title_fits ? -1 : rank;
  }

  SLGInstance& instance_;
  LL2Search& data_;
  const Home home_;
  // People points into this vector, so nothing may be added or sorted once the groups are made.
  std::vector<Resident> residents_;     // of that surname
  std::vector<std::string> forenames_;  // of all
};

// A premise level above 0 lies within the house. A run counts as a flat if one of its items is
// such a level.
bool IsFlat(uint16_t object, const LL2Level& level) {
  if (object == datafiles::kPremise) return level.number > 0;
  return std::ranges::any_of(level.range.items, [](const LL2RangeItem& run) {
    return run.wObjType == datafiles::kPremise && run.wLevelNum > 0;
  });
}

}  // namespace

Home HomeOfRecord(const LL2Data& record) {
  Home home;
  // These hold the plain positions for finding the deepest level. The home itself may get merged
  // positions, which are not used for that comparison.
  uint32_t building = 0, flat = 0;
  for (const LL2Object& object : record.objects) {
    if (object.type > datafiles::kCountry) continue;
    for (const LL2Level& level : object.levels) {
      const bool is_merged = (level.wAdsFlags & datafiles::kLevelMerged) != 0;
      const uint32_t position = is_merged ? level.dwMergedDplPos : level.dwPos;
      const uint32_t member =
          is_merged ? level.dwMergedRangeOffset : datafiles::ChosenMember(level.range);
      if (!IsFlat(object.type, level)) {
        if (level.dwPos < building) continue;
        building = level.dwPos;
        home.building = position;
        home.building_member = member;
      } else if (level.dwPos >= flat &&
                 (object.type != datafiles::kRange || member != datafiles::kNoMember)) {
        flat = level.dwPos;
        home.flat = position;
        home.flat_member = member;
      }
    }
  }
  return home;
}

KXStatus IsPersonMeant(SLGInstance& instance, const Home& home, uint32_t position, bool* is_meant) {
  NameState& state = instance.search.name;
  // The names at one address are asked about in turn, so their home is listed once. The typed name
  // is not compared here: an answer holds only as long as that name does.
  if (!state.is_asked || state.home != home) {
    KXAllocating what("SLG: Unable to list the people at an address");
    Residents residents(instance, home);
    RETURN_IF_ERROR(residents.Collect());
    residents.FindMeant(state.meant);
    // Reached only when Collect has succeeded, so a failed listing is not taken for an answer.
    state.home = home;
    state.is_asked = true;
    if (instance.trace.Detail() && state.meant.empty())
      instance.trace.Write("\n[Name left open: it may be several people's]\n");
  }
  *is_meant = std::ranges::find(state.meant, position) != state.meant.end();
  return 0;
}

}  // namespace matching
