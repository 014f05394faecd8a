// The nodes below a node have the positions that follow it, so each occurrence of a word is an
// interval, and two of them are apart or one within the other.
//
// The terms are read from the rarest on. After each one it is known in which stretches enough terms
// can still meet, and of the next one only what touches those is kept: with a postcode and a
// street read, little is left of the million flats of a country. What was kept is then walked in
// the order of the tree, with the intervals around the current node on a stack.
#include "engine/indexes/dictionary/intersect.h"

#include <algorithm>
#include <functional>
#include <optional>
#include <tuple>

#include "engine/datafiles/records/element_data.h"
#include "kernel/error.h"

namespace dictionary {
namespace {

constexpr size_t kStepsOfHit = 12;

// An occurrence of a word that a term has found.
struct Hit {
  std::string_view non_indexed_word;
  Occurrence at;
  uint16_t term, index, differences;
  uint8_t object, level;
  bool is_additional;
  bool has_further_qualifiers = false;
  bool is_name = false;                   // the typed text is the whole name
  bool is_spent = false;                  // its number has been looked for below it
  std::optional<uint32_t> namesake = {};  // a place within it that is called the same, or 0

  // Nodes of an additional set come behind the base node below which they hang.
  auto Node() const { return std::tuple(at.base.start, is_additional ? index : 0, at.nodes.start); }
  bool Encloses(const Hit& later) const {
    if (!is_additional) return later.at.base.start <= at.nodes.end;
    return later.is_additional && later.index == index && later.at.nodes.start <= at.nodes.end;
  }
  BKSTermMatch AsTermMatch() const {
    return {.state = !non_indexed_word.empty() ? BKSTermMatch::State::kTextLeft
                                               : BKSTermMatch::State::kMatched,
            .object = object,
            .level = level,
            .differences = differences,
            .non_indexed_word = non_indexed_word,
            .index = index,
            .range_start = at.nodes.start,
            .range_end = at.nodes.end,
            .has_further_qualifiers = has_further_qualifiers};
  }
};

// Calls take(hit) for the term's occurrences that touch the stretches.
template <typename Take>
KXStatus ForEachHit(Search& search, Pace& pace, uint16_t number, bool with_reserve,
                    Stretches stretches, Take take) {
  const Term& term = search.terms[number];
  if (term.HasOwnPositions()) {
    for (const std::vector<Interval>& list : term.input->lists) {
      for (Interval place : list) {
        place.end = std::max(place.start, place.end);
        if (Stretches rest = stretches; !Touches(rest, place)) continue;
        RETURN_IF_ERROR(take({{}, {place, place}, number, 0, 0, datafiles::kPlace, 0, false}));
      }
    }
    return 0;
  }
  const BKSDictMatch* match = nullptr;
  const auto take_match = [&](const Group& group, const Occurrence& at) {
    RETURN_IF_ERROR(pace.Step());
    if (!term.MayBe(*match, group.Object())) return 0;
    const bool is_additional = (search.instance.indexes[match->index].flags & kRunningValues) != 0;
    return take({match->non_indexed_word, at, number, match->index, match->differences,
                 group.Object(), group.Level(), is_additional, match->has_further_qualifiers,
                 match->IsName()});
  };
  const RecordReader::Visit visit = std::ref(take_match);
  for (const BKSDictMatch& next : term.matches) {
    if (next.IsReserve() && !with_reserve) continue;
    match = &next;
    RETURN_IF_ERROR(pace.Step());
    RecordReader& records = search.instance.indexes[next.index].records;
    RETURN_IF_ERROR(records.Read(next.record, term.input->filter, stretches, visit));
  }
  return 0;
}

// To keep each hit of "2*" in a whole county takes long, only to see that there are too many. So
// where that is possible they are counted first.
KXStatus CountHits(Search& search, const TermSize& term, bool with_reserve, Stretches stretches,
                   size_t* count) {
  auto can_keep = [&](size_t hits) { return search.pace.CouldStep(hits * kStepsOfHit); };
  *count = 0;
  if (can_keep(term.entries)) return 0;
  Pace free_of_charge;
  return ForEachHit(search, free_of_charge, term.term, with_reserve, stretches,
                    [&](const Hit&) { return can_keep(++*count) ? 0 : kTooManyMatches; });
}

// How many of the terms read so far cover each base position.
class Coverage {
 public:
  // The hits are those of one term, in the order of the tree.
  void Add(std::span<const Hit> hits) {
    const auto known = static_cast<ptrdiff_t>(edges_.size());
    uint64_t behind = 0;
    for (const Hit& hit : hits) {
      const uint64_t end = uint64_t{hit.at.base.end} + 1;
      if (hit.at.base.start >= behind) {
        edges_.push_back({hit.at.base.start, +1});
        edges_.push_back({end, -1});
      }
      edges_.back().position = behind = std::max(behind, end);
    }
    std::ranges::inplace_merge(edges_, edges_.begin() + known, {}, &Edge::position);
  }

  std::vector<Interval> CoveredBy(int terms) const {
    std::vector<Interval> stretches;
    int count = 0;
    for (size_t i = 0; i + 1 < edges_.size(); ++i) {
      count += edges_[i].change;
      if (count < terms || edges_[i].position == edges_[i + 1].position) continue;
      stretches.push_back({static_cast<uint32_t>(edges_[i].position),
                           static_cast<uint32_t>(edges_[i + 1].position - 1)});
    }
    return stretches;
  }

 private:
  struct Edge {
    uint64_t position;
    int change;
  };
  std::vector<Edge> edges_;
};

// Gives the hits that touch a position where enough terms meet, in the order of the tree.
KXStatus BKSCollateGroups(Search& search, const Meeting& meeting, std::vector<Hit>& hits) {
  KXAllocating what("BKS: unable to collate data groups");
  auto keep = [&](const Hit& hit) {
    hits.push_back(hit);
    return search.pace.Step(kStepsOfHit);
  };
  Coverage coverage;
  std::vector<Interval> stretches(std::begin(kEverywhere), std::end(kEverywhere));
  auto terms_left = static_cast<int>(meeting.terms.size());
  for (const TermSize& next : meeting.terms) {
    const auto known = static_cast<ptrdiff_t>(hits.size());
    size_t count = 0;
    RETURN_IF_ERROR(CountHits(search, next, meeting.with_reserve, stretches, &count));
    hits.reserve(hits.size() + count);
    RETURN_IF_ERROR(
        ForEachHit(search, search.pace, next.term, meeting.with_reserve, stretches, keep));
    if (!std::ranges::is_sorted(hits.begin() + known, hits.end(), {}, &Hit::Node)) {
      std::ranges::stable_sort(hits.begin() + known, hits.end(), {}, &Hit::Node);
    }
    coverage.Add({hits.begin() + known, hits.end()});
    std::ranges::inplace_merge(hits, hits.begin() + known, {}, &Hit::Node);

    const int needed = meeting.required - --terms_left;
    if (needed <= 0) continue;
    stretches = coverage.CoveredBy(needed);
    Stretches rest = stretches;
    std::erase_if(hits, [&](const Hit& hit) { return !Touches(rest, hit.at.base); });
    if (hits.empty()) break;
  }
  return 0;
}

class TreeSweep {
 public:
  TreeSweep(Search& search, const Meeting& meeting)
      : search_(search),
        meeting_(meeting),
        index_flags_(search.instance.indexes.front().flags),
        chosen_(search.terms.size()),
        report_(search.terms.size()) {}

  KXStatus Run(std::span<Hit> hits) {
    for (Hit& hit : hits) {
      while (!stack_.empty() && !stack_.back()->Encloses(hit)) RETURN_IF_ERROR(LeaveNode());
      stack_.push_back(&hit);
    }
    while (!stack_.empty()) RETURN_IF_ERROR(LeaveNode());
    return 0;
  }

 private:
  // Judges the node on top of the stack, once for each member that a term names, and takes it off.
  KXStatus LeaveNode() {
    RETURN_IF_ERROR(search_.pace.Step());
    size_t first = stack_.size() - 1;
    while (first > 0 && stack_[first - 1]->Node() == stack_.back()->Node()) --first;
    const std::span<Hit*> own = std::span(stack_).subspan(first);
    const bool is_spent = std::ranges::any_of(own, &Hit::is_spent);
    if (!is_spent && std::ssize(stack_) >= meeting_.required) {
      // Of equal hits the last one is chosen: that which has the whole name.
      std::ranges::sort(own, {}, [](const Hit* hit) {
        return std::tuple(hit->at.member, hit->differences, !hit->has_further_qualifiers, hit);
      });
      for (size_t i = 0; i < own.size(); ++i) {
        if (i > 0 && own[i]->at.member == own[i - 1]->at.member) continue;
        RETURN_IF_ERROR(Judge(*own[i]));
      }
    }
    stack_.resize(first);
    return 0;
  }

  // For each term the hit with the fewest differences, and of those the deepest. Returns whether
  // one of them is at the node itself.
  bool ChooseHits(const Hit& taken) {
    std::ranges::fill(chosen_, nullptr);
    for (Hit* hit : stack_) {
      const bool is_other_member =
          hit->at.member >= 0 && hit->at.member != taken.at.member && hit->Node() == taken.Node();
      Hit*& best = chosen_[hit->term];
      if (!is_other_member && (best == nullptr || hit->differences <= best->differences))
        best = hit;
    }
    SpreadOverElements();
    return std::ranges::any_of(
        chosen_, [&](const Hit* hit) { return hit != nullptr && hit->Node() == taken.Node(); });
  }

  // Of "New York, New York" one is the town and the other the state.
  void SpreadOverElements() {
    auto is_in_use = [&](const Hit& hit) {
      return std::ranges::any_of(chosen_, [&](const Hit* other) {
        return other != nullptr && other->term != hit.term && other->Node() == hit.Node() &&
               other->object == hit.object && other->level == hit.level;
      });
    };
    for (Hit* hit : stack_) {
      Hit*& best = chosen_[hit->term];
      const bool is_as_good = best != nullptr && best != hit &&
                              hit->differences == best->differences && hit->at.member < 0;
      if (is_as_good && is_in_use(*best) && !is_in_use(*hit)) best = hit;
    }
  }

  KXStatus Judge(Hit& taken) {
    const bool is_best_reading = ChooseHits(taken);
    if (!is_best_reading) chosen_[taken.term] = &taken;
    int terms = 0, expected = 0;
    bool only_places = IsPlace(taken);
    for (const Hit* hit : chosen_) {
      if (hit == nullptr) continue;
      ++terms;
      if (!search_.terms[hit->term].is_expected) continue;
      ++expected;
      only_places = only_places && IsPlace(*hit);
    }
    if (terms < meeting_.required || expected < meeting_.required_expected) return 0;
    if (search_.request.max_terms_not_found == 0 && LacksMoreThanFlats()) return 0;
    if (only_places && expected < search_.expected && !PlacesSuffice()) return 0;

    for (size_t term = 0; term < chosen_.size(); ++term) {
      BKSTermMatch& match = report_[term];
      match = chosen_[term] != nullptr ? chosen_[term]->AsTermMatch() : BKSTermMatch();
      const Term& typed = search_.terms[term];
      if (match.TookPart()) RETURN_IF_ERROR(FindNamesake(*chosen_[term], &match.namesake));
      const bool is_in_it =
          match.TookPart() && match.namesake == 0 &&
          (match.object != datafiles::kPlace || match.differences <= typed.differences_of_place);
      match.names_other = !is_in_it && (match.TookPart() || typed.Names(datafiles::kPlace) ||
                                        typed.Names(datafiles::kStreet));
    }
    return Report(taken, is_best_reading);
  }

  KXStatus Report(const Hit& taken, bool is_best_reading) {
    if (!search_.instance.match) return 0;
    BKSMatchReport report{taken.at.nodes.start, taken.at.member, taken.index, report_};
    report.needs_house = search_.needs_house;
    const KXStatus status = search_.instance.match(report);
    search_.accepted += report.accepted;
    if (report.accepted > 0 && report.lacks_house) {
      NoteOtherStreet();
    } else if (report.accepted > 0) {
      search_.has_house = true;
    }
    if (!is_best_reading || report.wants_street) return status;

    // A street that has met its postcode is not reported once more as a whole.
    for (Hit* hit : chosen_) {
      if (hit != nullptr && !hit->non_indexed_word.empty()) hit->is_spent = true;
    }
    return status;
  }

  // Of "59 Main St, Franklin" the town is meant, and not another one in Franklin County. But
  // "Highgate, Franklin" says which town it is.
  KXStatus FindNamesake(Hit& place, uint32_t* namesake) {
    const bool may_be_around =
        !search_.request.matching_engine_search && place.is_name &&
        (place.object == datafiles::kPlace || place.object == datafiles::kCountry);
    const bool names_place_within = std::ranges::any_of(chosen_, [&](const Hit* other) {
      return other != nullptr && other->Node() > place.Node() &&
             (other->object == datafiles::kPlace || other->object == datafiles::kPostcode);
    });
    if (!may_be_around || names_place_within) return 0;
    if (!place.namesake) RETURN_IF_ERROR(LookForNamesake(place));
    *namesake = *place.namesake;
    return 0;
  }

  KXStatus LookForNamesake(Hit& place) {
    static constexpr FilterElement kPlaces[] = {{datafiles::kPlace}};
    place.namesake = 0;
    if (place.at.base.start == place.at.base.end) return 0;
    const Interval within[] = {{place.at.base.start + 1, place.at.base.end}};
    const RecordReader::Visit note = [&](const Group&, const Occurrence& at) -> KXStatus {
      if (at.base.start > place.at.base.start) place.namesake = at.base.start;
      return search_.pace.Step();
    };
    for (const BKSDictMatch& match : search_.terms[place.term].matches) {
      if (!match.IsName()) continue;
      RecordReader& records = search_.instance.indexes[match.index].records;
      RETURN_IF_ERROR(records.Read(match.record, kPlaces, within, note));
    }
    return 0;
  }

  // The house may be in another street that is called like the typed one.
  void NoteOtherStreet() {
    for (const Hit* hit : chosen_) {
      const bool is_like_street =
          hit != nullptr && hit->object == datafiles::kStreet && hit->differences > 0;
      if (is_like_street) search_.terms[hit->term].is_other_street = true;
    }
  }

  bool LacksMoreThanFlats() const {
    return std::ranges::any_of(meeting_.terms, [&](const TermSize& size) {
      return !size.is_sub_premise && search_.terms[size.term].is_expected &&
             chosen_[size.term] == nullptr;
    });
  }

  bool IsPlace(const Hit& hit) const {
    const bool is_country =
        hit.object == datafiles::kCountry && !search_.request.matching_engine_search;
    return hit.object == datafiles::kPlace || is_country ||
           (hit.object == datafiles::kPostcode && (index_flags_ & kPostcodeIsPlace) != 0);
  }

  // A town that fits its county says little while the street may yet be found.
  bool PlacesSuffice() const {
    if ((search_.FirstTermFlags() & kPlacesAlone) != 0 || (index_flags_ & kPlacesSuffice) != 0) {
      return true;
    }
    return (index_flags_ & kPostcodeIsPlace) != 0 &&
           std::ranges::none_of(
               search_.terms, [](const Term& term) { return term.is_expected && term.CanRelax(); });
  }

  Search& search_;
  const Meeting& meeting_;
  const BKSIndexFlags index_flags_;
  std::vector<Hit*> stack_;
  std::vector<Hit*> chosen_;  // by term
  std::vector<BKSTermMatch> report_;
};

}  // namespace

KXStatus BKSIntersect(Search& search, const Meeting& meeting) {
  if (std::ssize(meeting.terms) < meeting.required) return 0;
  std::vector<Hit> hits;
  RETURN_IF_ERROR(BKSCollateGroups(search, meeting, hits));
  return TreeSweep(search, meeting).Run(hits);
}

}  // namespace dictionary
