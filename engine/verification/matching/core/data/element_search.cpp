/*
 * Looks up elements in a record's objects, levels and tags, and compares two records by nodes or
 * by names. Ranges need care throughout: their runs stand for objects of other types, and a search
 * sees them only on request. The comparisons start from the first record and mostly ask what the
 * second has for it, so swapping the arguments can change the result.
 */
#include "engine/verification/matching/core/data/element_search.h"

#include <algorithm>

#include "engine/datafiles/records/range.h"
#include "engine/tokeniser/token_flags.h"
#include "engine/verification/matching/core/text/text_compare.h"
#include "engine/verification/matching/core/text/text_tools.h"
#include "engine/verification/matching/core/types/objects.h"
#include "kernel/text/text.h"

namespace {

// Also true for a level without tags.
bool HasNoNames(const LL2Level& level) {
  return std::ranges::all_of(
      level.tags, [](const LL2Tag& tag) { return datafiles::FirstName(tag.sTagData).empty(); });
}

std::string_view NameOfTagAt(const LL2Level& level, size_t index) {
  return index < level.tags.size() ? datafiles::FirstName(level.tags[index].sTagData) : "";
}

// A missing level agrees with one that has no names. Tags are compared by index, and one past the
// end counts as nameless, so trailing empty tags make no difference.
bool LevelsAgree(const LL2Level* a, const LL2Level* b) {
  if (a == nullptr) return b == nullptr || HasNoNames(*b);
  if (b == nullptr) return HasNoNames(*a);
  for (size_t i = 0; i < std::max(a->tags.size(), b->tags.size()); ++i) {
    if (!kernel::EqualNoCase(NameOfTagAt(*a, i), NameOfTagAt(*b, i))) return false;
  }
  return true;
}

}  // namespace

uint32_t SLGElementObjectBits(const LL2Data& data) {
  uint32_t bits = 0;
  for (const LL2Object& object : data.objects) {
    // The range type itself gets no bit; the types of its runs do.
    if (object.type != datafiles::kRange) {
      bits |= ObjectBit(object.type);
      continue;
    }
    for (const LL2Level& level : object.levels) {
      for (const LL2RangeItem& run : level.range.items) bits |= ObjectBit(run.wObjType);
    }
  }
  return bits;
}

// The first hit in record order wins. The view points into the record and lasts no longer than the
// text there.
std::optional<std::string_view> SLGFindElement(const LL2Data& data, const DDFElementCode& element,
                                               matching::ElementSearch search) {
  const DDFElementCode wanted = matching::WholeElement(element);
  const auto fits = [&](const DDFElementCode& own, std::string_view text) {
    return kernel::ElementsAgree(own, wanted) && !(search.non_empty && text.empty());
  };

  for (const LL2Object& object : data.objects) {
    const bool look_at_runs = search.ranges && object.type == datafiles::kRange;
    // A range is passed over unless the search asks for runs or the wanted object is itself of the
    // range type.
    if (!look_at_runs && object.type != wanted.object) continue;
    for (const LL2Level& level : object.levels) {
      if (look_at_runs) {
        for (const LL2RangeItem& run : level.range.items) {
          if (fits(datafiles::ElementOf(run), run.psMatch)) return run.psMatch;
        }
        continue;
      }
      for (const LL2Tag& tag : level.tags) {
        if (fits({object.type, level.number, tag.number}, tag.sTagData)) return tag.sTagData;
      }
    }
  }
  return std::nullopt;
}

bool SLGElementPartsInOrder(const LL2Data& data, const DDFElementCode& element, uint16_t name_a,
                            uint16_t name_b) {
  const std::string_view text = SLGFindElement(data, element).value_or("");
  const auto item_of = [&](uint16_t number) -> std::optional<std::string_view> {
    const std::string_view name = SLGCopyTextPart(text, number);
    const uint16_t item = element.item == kAnyElement ? 0 : element.item;
    // A name with one kNextItem has sub-items 0 and 1; asked for 2, the count of 1 is too small
    // and there is none. An item that is present but empty still counts.
    if (name.empty() || std::ranges::count(name, datafiles::kNextItem) < item) return std::nullopt;
    return datafiles::SubItem(name, item);
  };
  const auto item_a = item_of(name_a);
  // Two absent items would compare equal, so the first must be there.
  return item_a.has_value() && item_a == item_of(name_b);
}

// Objects that only b has are not looked at. The mask is tested against the object's own type, so
// runs in a range are not looked into.
bool SLGElementsEqualForObjects(const LL2Data& a, const LL2Data& b, uint32_t objects) {
  for (const LL2Object& object : a.objects) {
    if ((objects & ObjectBit(object.type)) == 0) continue;
    const LL2Object* other = b.FindObject(object.type);
    // With equal counts, finding each level of a in b leaves no room for an extra one in b.
    if (other == nullptr || other->levels.size() != object.levels.size()) return false;
    for (const LL2Level& level : object.levels) {
      const LL2Level* twin = other->FindLevel(level.number);
      if (twin == nullptr || twin->dwPos != level.dwPos) return false;
    }
  }
  return true;
}

bool SLGCompareLevelsFor(const LL2Data& a, const LL2Data& b,
                         std::span<const DDFElementCode> levels) {
  for (const DDFElementCode& listed : levels) {
    const LL2Object* own = a.FindObject(listed.object);
    // What a lacks cannot disagree, but an object that only a has does.
    if (own == nullptr) continue;
    const LL2Object* other = b.FindObject(listed.object);
    if (other == nullptr) return false;

    if (!LevelsAgree(own->FindLevel(listed.level), other->FindLevel(listed.level))) return false;
    // A +4 code refines its ZIP code, and may stand in the record or in a run.
    if (listed.object == datafiles::kPostcode) continue;
    // Beyond the listed level, b may not be more precise than a: a named level that a lacks makes
    // them differ. Further levels that only a has are accepted.
    for (const LL2Level& level : other->levels) {
      if (own->FindLevel(level.number) == nullptr && !HasNoNames(level)) return false;
    }
  }
  return true;
}

bool SLGObjectComesBefore(std::span<const settings::OrderEntry> order, uint16_t a, uint16_t b) {
  const auto first = [&](uint16_t object) {
    return std::ranges::find_if(
        order, [&](const settings::OrderEntry& entry) { return entry.element.object == object; });
  };
  // An object that is not listed is at the end. For a that already makes the comparison false, but
  // any listed a would come before a missing b, hence the check. If an object is listed twice, its
  // first entry counts.
  return first(b) != order.end() && first(a) < first(b);
}

bool SLGScoreSameStreetOtherPremise(const LL2Data& a, const LL2Data& b) {
  constexpr uint32_t kStreetAndAbove =
      ObjectBits(datafiles::kStreet, datafiles::kPostcode, datafiles::kPlace);
  if (!SLGElementsEqualForObjects(a, b, kStreetAndAbove)) return false;

  const auto number_of = [](const LL2Data& data) {
    // House numbers often stand in a run, so ranges are searched too.
    const auto text = SLGFindElement(data, {datafiles::kPremise, 0, 0}, {.ranges = true});
    return datafiles::FirstName(text.value_or(""));
  };
  const std::string_view number_a = number_of(a), number_b = number_of(b);
  // A record without a number gives no proof of another house: 12 against 14 is true, 12 against
  // nothing is false.
  return !number_a.empty() && !number_b.empty() && !kernel::EqualNoCase(number_a, number_b);
}
