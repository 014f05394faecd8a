// Decides how many terms must meet: first all that were found, then fewer, down to the threshold.
// When that brings nothing, the terms are allowed more differences.
#include <algorithm>

#include "engine/datafiles/records/element_data.h"
#include "engine/indexes/dictionary/intersect.h"
#include "kernel/error.h"

namespace dictionary {
namespace {

class Comparison {
 public:
  explicit Comparison(Search& search)
      : search_(search), threshold_(search.is_exact ? search.expected : search.threshold) {
    for (const Term& term : search.terms) {
      found_ += term.IsFound();
      expected_found_ += term.IsFound() && term.is_expected;
    }
  }

  KXStatus Run() {
    if (expected_found_ < threshold_) return 0;
    RETURN_IF_ERROR(MeasureTerms());
    // A flat that the data do not know must not hide its house.
    threshold_ -= static_cast<int>(std::ranges::count_if(sizes_, &TermSize::is_sub_premise));
    const bool keeps_threshold = search_.is_exact && search_.request.exact_engine_intensity;
    const int fewest = std::max({threshold_, keeps_threshold ? search_.threshold : 0, 1});

    for (int required = found_; required >= fewest && search_.accepted == 0; --required) {
      RETURN_IF_ERROR(Meet(required));
      if (required == found_ && search_.accepted == 0 && HasReserveMatches()) {
        with_reserve_ = true;
        RETURN_IF_ERROR(MeasureTerms());
        RETURN_IF_ERROR(Meet(required));
      }
    }
    return 0;
  }

  bool UsedReserve() const { return with_reserve_; }

  // First come the terms that have found nothing, one difference at a time; then all.
  bool BKSRelaxTerms() {
    search_.is_exact = false;
    if (search_.IsInVain()) return false;
    return Relax([](const Term& term) { return term.is_expected && !term.IsFound(); }) ||
           (expected_found_ >= search_.threshold && Relax([](const Term&) { return true; }));
  }

  // Farndon Street has no number 180, so "180 Fardon Street" may be in Garden Street. Where terms
  // may be missing, what was found is vague enough.
  bool LookForHouse() {
    if (search_.request.max_terms_not_found > 0) return false;
    search_.needs_house = Relax([](const Term& term) { return term.is_other_street; });
    return search_.needs_house;
  }

 private:
  template <typename IsMeant>
  bool Relax(IsMeant is_meant) {
    bool any = false;
    for (Term& term : search_.terms) {
      if (!term.CanRelax() || !is_meant(term)) continue;
      ++term.differences;
      any = term.is_due = true;
    }
    return any;
  }

  bool HasReserveMatches() const {
    return std::ranges::any_of(search_.terms, [](const Term& term) {
      return std::ranges::any_of(term.matches, &BKSDictMatch::IsReserve);
    });
  }

  KXStatus Measure(Term& term, TermSize& size) {
    if (term.HasOwnPositions()) {
      for (const auto& list : term.input->lists) size.entries += list.size();
      size.is_sub_premise = false;
    }
    for (const BKSDictMatch& match : term.matches) {
      if (match.IsReserve() && !with_reserve_) continue;
      RETURN_IF_ERROR(search_.pace.Step());
      const BKSDataRecord record(*search_.instance.indexes[match.index].file, match.record);
      if (!record.Ok()) return ReportDamagedRecord();
      for (const Group& group : record.Groups()) {
        const uint8_t object = group.Object();
        if (!group.IsWanted(term.input->filter) || !term.MayBe(match, object)) continue;
        size.entries += group.count;
        const bool may_judge = !search_.request.matching_engine_search;
        if (may_judge && match.IsNameOf(object)) term.named_objects |= 1u << object;
        if (object == datafiles::kPlace) {
          term.differences_of_place =
              std::min<unsigned>(term.differences_of_place, match.differences);
        }
        if (object != datafiles::kPremise || group.Level() == 0) size.is_sub_premise = false;
      }
    }
    return 0;
  }

  KXStatus MeasureTerms() {
    KXAllocating what("BKS: unable to allocate data groups");
    sizes_.clear();
    for (uint16_t number = 0; number < search_.terms.size(); ++number) {
      TermSize size{number};
      RETURN_IF_ERROR(Measure(search_.terms[number], size));
      if (size.entries > 0) sizes_.push_back(size);
    }
    std::ranges::stable_sort(sizes_, {}, &TermSize::entries);
    return 0;
  }

  KXStatus Meet(int required) {
    // Of "12, AB1 2CD" only the postcode is meant, not whatever else is called 12.
    std::vector<TermSize> terms = sizes_;
    if (required == 1 && search_.expected == 1) {
      std::erase_if(terms,
                    [&](const TermSize& size) { return !search_.terms[size.term].is_expected; });
    }
    return BKSIntersect(search_, {terms, with_reserve_, required, threshold_});
  }

  Search& search_;
  int threshold_;
  int found_ = 0, expected_found_ = 0;
  bool with_reserve_ = false;
  std::vector<TermSize> sizes_;
};

}  // namespace

KXStatus BKSMatchCompare(Search& search, bool* relaxed) {
  search.accepted = 0;
  Comparison comparison(search);
  RETURN_IF_ERROR(comparison.Run());
  const bool wants_better =
      comparison.UsedReserve() && (search.FirstTermFlags() & kRelaxAfterReserve) != 0;
  if (search.needs_house) {
    *relaxed = false;
  } else if (search.accepted > 0 && !search.has_house) {
    *relaxed = comparison.LookForHouse();
  } else {
    *relaxed = (search.accepted == 0 || wants_better) && comparison.BKSRelaxTerms();
  }
  return 0;
}

}  // namespace dictionary
