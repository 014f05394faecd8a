// The second stage of a typedown search: within a place or postcode that was found, the streets,
// organisations or PO boxes that begin with a text. Each list of the place is searched by halving,
// so a keystroke reads a few dozen names however long the list is.
#include <algorithm>
#include <deque>
#include <functional>

#include "engine/indexes/typedown/instance.h"
#include "kernel/error.h"
#include "kernel/text/scanning.h"

namespace typedown {
namespace {

// The pool is shared by the whole instance: with two additional sets there are 36 slots, and one
// index may fill more than 12 of them.
constexpr size_t kBitmapSlots = 12;  // for each index
constexpr KXStatus kTooManyBitmaps = -8404;
constexpr uint32_t kAnswerBits = 0xFFFF;  // of the option flags

// The combined kind 3 covers streets (0) and organisations (1) but not boxes (2); any other step
// covers its own kind alone.
bool Covers(uint32_t step_kind, uint32_t kind) {
  return step_kind == kind || (step_kind == kStreetsAndOrganisations && kind != kBoxes);
}

uint32_t CountedBoxes(const TIXStageResult& result) {
  uint32_t boxes = 0;
  for (const TIXDataObject& object : result.objects) boxes += object.boxes;
  return boxes;
}

// Looks only at list numbers and box counts and reads no list, so a probe leaves the slots and the
// active lists as they are.
bool CanStep(const TIXStageResult& result, uint32_t step_kind) {
  for (const TIXLinkInfo& link : result.links) {
    for (uint32_t kind = 0; kind < kKinds; ++kind) {
      if (Covers(step_kind, kind) && link.lists[kind] != kNoList) return true;
    }
  }
  return step_kind == kBoxes && CountedBoxes(result) != 0;
}

// Makes one list active. It is read unless an earlier step has left it in a slot.
KXStatus LoadBitmap(TIXInstance& instance, uint16_t index, uint32_t kind, uint32_t list) {
  // The active lists are kept as pointers to slots. A deque leaves its elements in place when one
  // is added at the end, whereas a vector could move them.
  std::deque<TIXBitmap>& slots = instance.bitmaps;
  auto slot = std::ranges::find_if(slots, [&](const TIXBitmap& known) {
    return known.index == index && known.kind == kind && known.list == list;
  });
  // Two links may share a list. The second finds it active in this step already, and adding it
  // again would count and list its entries twice.
  if (slot != slots.end() && slot->last_use == instance.steps) return 0;
  if (slot == slots.end()) {
    if (slots.size() < kBitmapSlots * instance.indexes.size()) slots.emplace_back();
    slot = std::ranges::min_element(slots, {}, &TIXBitmap::last_use);
    // When even the slot used longest ago belongs to this step, all slots are active, and
    // refilling one would change a list that the search is about to read.
    if (slot->last_use == instance.steps) return KXReportError(kTooManyBitmaps);
    // Should the read fail, the half-filled slot must not be taken for its former list. Callers
    // skip kNoList, so a slot so marked is not found again.
    slot->list = kNoList;
    if (!instance.indexes[index].area.ReadList(kind, list, &slot->entries)) {
      return ReportDamage("TIX : reading a bitmap");
    }
    slot->index = index;
    slot->kind = kind;
    slot->list = list;
  }
  // The number of the step both marks the list as active and keeps a later list of the same step
  // from taking its slot.
  slot->last_use = instance.steps;
  instance.active.push_back(&*slot);
  return 0;
}

KXStatus TIXLoadBitmaps(TIXInstance& instance, const TIXStageResult& result, uint32_t step_kind) {
  // A new number makes all slots older than this step, so they can be made active again or
  // replaced. Lists become active link by link and, within a link, by kind, and Run lists them in
  // that order.
  ++instance.steps;
  instance.active.clear();
  for (const TIXLinkInfo& link : result.links) {
    for (uint32_t kind = 0; kind < kKinds; ++kind) {
      if (!Covers(step_kind, kind) || link.lists[kind] == kNoList) continue;
      RETURN_IF_ERROR(LoadBitmap(instance, link.index, kind, link.lists[kind]));
    }
  }
  return 0;
}

// Climbs from a position towards the root, relying on parents having lower positions than their
// children. With 52 above, a climb 60, 57, 52 ends in true, while 60, 57, 50 has passed it and
// ends in false.
bool LiesAtOrBelow(const datafiles::JoinedTree& tree, uint32_t position, uint32_t above) {
  while (position > above && tree.Parent(position, &position) == 0) continue;
  return position == above;
}

// One search in the active lists.
class ListSearch {
 public:
  ListSearch(TIXStepRequest& request, std::string_view text)
      : request_(request),
        instance_(*request.instance),
        text_(text),
        limit_(std::min(request.limit, kHighestLimit)) {}

  // Exact entries are listed at once, even beyond the limit. The rest wait in selections_ until
  // the total over all lists is known, so they follow the exact ones of every list.
  KXStatus Run() {
    KXAllocating what("Couldn't allocate return match block");
    if (text_.empty()) ListTargets();
    for (const TIXBitmap* bitmap : instance_.active) {
      const Selection& selection = selections_.emplace_back(Select(*bitmap));
      request_.total += static_cast<uint32_t>(selection.exact.size() + selection.rest.size());
      List(*bitmap, selection.exact);
    }

    // All entries without a name become one line of a pick list.
    const uint32_t lines = request_.total - (nameless_ > 0 ? nameless_ - 1 : 0);
    const bool has_both_kinds = (request_.step_flags & kKindMask) == kStreetsAndOrganisations;
    // With 30 entries, 6 of them nameless and listed by now, there are 30 - 5 = 25 lines, which a
    // limit of 25 still admits. The threshold below is compared with the plain total instead.
    if (lines <= limit_) {
      for (const Selection& selection : selections_) List(*selection.bitmap, selection.rest);
    } else if (has_both_kinds && request_.total <= request_.listing_threshold) {
      ListStreetsAlone();
    }
    // Comparisons inside a halving cannot return a status, so damage is only noted on the way and
    // becomes an error here.
    return is_damaged_ ? ReportDamage("TIX : reading second stage keys") : 0;
  }

 private:
  using Entries = std::span<const uint32_t>;

  bool LiesInResult(uint32_t position) const {
    return std::ranges::any_of(request_.result->objects, [&](const TIXDataObject& object) {
      return AreOnOnePath(object.position, position);
    });
  }

  // A street may lie above the postcode that was stepped into.
  bool AreOnOnePath(uint32_t one, uint32_t other) const {
    // The lower position is taken for the upper node, since a node can only lie below one with a
    // lower position. The order of the arguments therefore does not matter.
    const auto [upper, deeper] = std::minmax(one, other);
    return LiesAtOrBelow(instance_.search->Tree(), deeper, upper);
  }

  // Drops what lies only at places that were left out of the result. The order is kept, as the
  // exact entries are still to be split off by halving. A result that is not narrowed costs no
  // climb through the tree.
  Entries WithinResult(const TIXBitmap& bitmap, Entries entries) {
    if (!request_.result->is_narrowed) return entries;
    const TIXIndex& index = instance_.indexes[bitmap.index];
    std::vector<uint32_t>& within = narrowed_.emplace_back();
    for (const uint32_t number : entries) {
      const TableEntry entry = index.area.Entry(bitmap.kind, number);
      if (LiesInResult(index.Shown(entry.position))) within.push_back(number);
    }
    // The span returned points into a vector inside narrowed_. When narrowed_ grows, its inner
    // vectors are moved but their buffers stay, so earlier spans remain valid.
    return within;
  }

  // The entries of a list that begin with the text.
  struct Selection {
    const TIXBitmap* bitmap;
    // These are views into the slot's entries or into narrowed_, so no list may be loaded while
    // selections are in use.
    Entries exact, rest;
  };

  // The result itself may be an address, with nothing left to choose. It becomes a match with
  // neither text nor flags, and counts towards the limit like the others.
  void ListTargets() {
    for (const TIXDataObject& object : request_.result->objects) {
      if (!object.is_target) continue;
      instance_.matches.push_back({.position = object.position});
      ++request_.total;
    }
  }

  // The text lasts until the next one is read.
  std::string_view TextOf(const Area& area, const TableEntry& entry) {
    std::string_view text;
    if (!area.ReadText(entry, instance_.key_node, &text)) is_damaged_ = true;
    return text;
  }

  // Positive when the text sorts behind the name, and 0 when the name begins with the text; exact
  // then tells whether it is the whole name.
  int CompareWith(const TIXBitmap& bitmap, uint32_t number, bool* exact = nullptr) {
    const Area& area = instance_.indexes[bitmap.index].area;
    return TIXCollateCompare(text_, TextOf(area, area.Entry(bitmap.kind, number)), exact);
  }

  // Takes from the front of the entries those for which holds(order, exact) is true.
  template <typename Holds>
  Entries TakeWhile(const TIXBitmap& bitmap, Entries& entries, Holds holds) {
    // Halving needs all entries for which holds is true to stand at the front. In a list of 10000
    // it reads about 14 names. The entries taken are also removed from the caller's span.
    const auto end = std::partition_point(entries.begin(), entries.end(), [&](uint32_t number) {
      bool exact = false;
      const int order = CompareWith(bitmap, number, &exact);
      return holds(order, exact);
    });
    const Entries taken(entries.begin(), end);
    entries = {end, entries.end()};
    return taken;
  }

  // Skips the names before the text, takes those that begin with it, and splits these into exact
  // ones and the rest. This needs a list in collation order, with exact names ahead of longer
  // ones.
  Selection Select(const TIXBitmap& bitmap) {
    Entries entries = bitmap.entries;
    TakeWhile(bitmap, entries, [](int order, bool) { return order > 0; });
    // Most texts begin few of the names, or none.
    size_t most = 1;
    while (most < entries.size() && CompareWith(bitmap, entries[most - 1]) == 0) most *= 4;
    // The loop looks at entries 1, 4, 16 and so on. If 5 names match, it stops at the 16th, and
    // the next halving stays within 16 entries. If none does, it stops at the first.
    entries = entries.first(std::min(most, entries.size()));
    Entries found = TakeWhile(bitmap, entries, [](int order, bool) { return order == 0; });
    // Narrowing comes before the split, so that neither part counts entries outside the result.
    found = WithinResult(bitmap, found);
    const Entries exact = TakeWhile(bitmap, found, [](int, bool is_exact) { return is_exact; });
    return {&bitmap, exact, found};
  }

  // Turns entries into matches. The flag follows from the kind: 0x1 shifted by 0, 1 or 2 gives
  // kIsStreet, kIsOrganisation or kIsBox.
  void List(const TIXBitmap& bitmap, Entries entries) {
    const TIXIndex& index = instance_.indexes[bitmap.index];
    for (const uint32_t number : entries) {
      const TableEntry entry = index.area.Entry(bitmap.kind, number);
      TIXReturnMatch match{
          .text = std::string(TextOf(index.area, entry)),
          .position = index.Shown(entry.position),
          .flags = kIsStreet << bitmap.kind | (entry.key == kNoText ? kWithoutKey : 0)};
      // A position that belongs to no part of the data can only come from damaged bytes, so it is
      // noted and not passed on.
      if (instance_.search->Tree().PartOf(match.position) == nullptr) {
        is_damaged_ = true;
      } else if ((number & kIsMarked) != 0) {
        ListWithinResult(match);
      } else {
        if (entry.key == kNoText) ++nameless_;
        instance_.matches.push_back(std::move(match));
      }
    }
  }

  // A street that lies above a postcode stands for that part of it which has the postcode.
  void ListWithinResult(const TIXReturnMatch& match) {
    // Run has counted the entry once; that count is taken back, and one is added for each object
    // on a path with the street. Two such objects raise the total by 1, and none lowers it by 1.
    --request_.total;
    for (const TIXDataObject& object : request_.result->objects) {
      if (!AreOnOnePath(object.position, match.position)) continue;
      // The deeper of the two is the part they share: a street at 50 and a postcode at 53 below it
      // give a match at 53.
      instance_.matches.emplace_back(match).position = std::max(object.position, match.position);
      ++request_.total;
    }
  }

  // Counts selected entries, exact ones included, and not the matches made from them.
  size_t CountOf(uint32_t kind) const {
    size_t count = 0;
    for (const Selection& selection : selections_) {
      if (selection.bitmap->kind == kind) count += selection.exact.size() + selection.rest.size();
    }
    return count;
  }

  void ListKind(uint32_t kind) {
    for (const Selection& selection : selections_) {
      // Run has listed the exact entries already, so only the rest are due.
      if (selection.bitmap->kind == kind) List(*selection.bitmap, selection.rest);
    }
  }

  // Streets are wanted far more often than organisations, which must not crowd them out.
  void ListStreetsAlone() {
    // If the streets alone are beyond the limit, nothing is added to the exact matches, and
    // kManyOrganisations is not set either.
    if (CountOf(kStreets) > limit_) return;
    ListKind(kStreets);
    const size_t organisations = CountOf(kOrganisations);
    // A single organisation takes no more room than a notice would, so it is listed. If it was an
    // exact one, its rest is empty and it does not appear twice.
    if (organisations == 1) ListKind(kOrganisations);
    if (organisations > 1 && (request_.option_flags & kReportManyOrganisations) != 0) {
      request_.option_flags |= kManyOrganisations;
    }
  }

  TIXStepRequest& request_;
  TIXInstance& instance_;
  const std::string_view text_;
  const uint32_t limit_;
  std::vector<Selection> selections_;
  std::vector<std::vector<uint32_t>> narrowed_;
  uint32_t nameless_ = 0;
  bool is_damaged_ = false;
};

KXStatus Typedown_Step(TIXStepRequest& request, std::string_view text) {
  TIXInstance& instance = *request.instance;
  const uint32_t kind = request.step_flags & kKindMask;
  if ((request.step_flags & kProbeOnly) != 0) {
    if (CanStep(*request.result, kind)) request.step_flags |= kCanStep;
    return 0;
  }
  // Without box lists there are only the counts in the objects. The text plays no part, and no
  // match is made.
  if (kind == kBoxes && !instance.indexes.front().area.ListsBoxes()) {
    request.total = CountedBoxes(*request.result);
    return 0;
  }
  // For kAsBefore the lists of the last step are still active, and only the text is new.
  if (request.index != TIXStepRequest::kAsBefore) {
    RETURN_IF_ERROR(TIXLoadBitmaps(instance, *request.result, kind));
  }
  return ListSearch(request, text).Run();
}

// "12 high" and "flat 2, high" find High Street: the text is tried again behind each word that
// holds a digit, provided that at least two characters follow.
KXStatus RetryWithoutNumber(TIXStepRequest& request) {
  constexpr size_t kFewestCharacters = 2;
  const std::string_view text = request.text;
  for (size_t start = 0; request.total == 0;) {
    const size_t digit = kernel::SkipWhile(text, start, std::not_fn(kernel::IsDigit));
    // In "12 high" the word with a digit ends at 2 and the next begins at 3, so "high" is tried
    // and 3 characters are skipped. "flat 2, 25 high" first tries "25 high" from 8, then "high"
    // from 11.
    start = kernel::SkipWhile(text, kernel::WordEnd(text, digit), std::not_fn(kernel::IsAlnum));
    if (start + kFewestCharacters > text.size()) break;

    RETURN_IF_ERROR(Typedown_Step(request, text.substr(start)));
    if (request.total == 0) continue;
    request.step_flags |= kNumberSkipped;
    request.skipped = static_cast<uint32_t>(start);
  }
  return 0;
}

// Only listed matches are tested. When the total was beyond the limit, it still includes entries
// that were never held against the constraint.
KXStatus DropFailingMatches(TIXStepRequest& request) {
  if (request.constraint.text.empty()) return 0;
  std::vector<TIXReturnMatch> kept;
  for (TIXReturnMatch& match : request.instance->matches) {
    bool passes = false;
    // An error here leaves some matches moved from; TIXDispatch clears the list whenever a step
    // fails.
    RETURN_IF_ERROR(TestConstraint(*request.instance, request.constraint, match.position, &passes));
    if (passes) {
      kept.push_back(std::move(match));
    } else {
      --request.total;
    }
  }
  request.instance->matches = std::move(kept);
  return 0;
}

}  // namespace

KXStatus TIXStep(TIXStepRequest& request) {
  TIXInstance& instance = *request.instance;
  instance.matches.clear();
  request.total = request.skipped = 0;
  // Answers from an earlier use of the request would otherwise pass for new ones. The questions in
  // the high half stay.
  request.option_flags &= ~kAnswerBits;
  request.result = nullptr;
  const int32_t index = request.index == TIXStepRequest::kAsBefore ? 0 : request.index;
  if (index < 0 || index >= std::ssize(instance.results)) {
    KXReportError(kNoSuchResult, "Supplied offset > MatchTop in Typedown_Step");
    return 0;
  }
  request.result = &instance.results[static_cast<size_t>(index)];

  RETURN_IF_ERROR(Typedown_Step(request, request.text));
  // The retry looks at the total before the constraint is applied, so matches that are dropped
  // later do not set it off.
  if ((request.step_flags & kRetryWithoutNumber) != 0) RETURN_IF_ERROR(RetryWithoutNumber(request));
  for (uint32_t kind = 0; kind < kKinds; ++kind) {
    // Questions and answers shift alike: for boxes 0x10000 << 2 asks and 0x1 << 2 answers. The
    // kind and text of the step itself have no influence.
    if ((request.option_flags & kProbeStreets << kind) != 0 && CanStep(*request.result, kind)) {
      request.option_flags |= kHasStreets << kind;
    }
  }
  return DropFailingMatches(request);
}

}  // namespace typedown
