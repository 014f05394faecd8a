// A search for a text below some positions. Where premises may be typed, what the text finds is
// followed down to the addresses that it stands for.
#include <algorithm>
#include <array>

#include "engine/datafiles/records/range.h"
#include "engine/datafiles/scans/charmap.h"
#include "engine/framework/base/address_questions.h"
#include "engine/framework/server/glue_instance.h"
#include "engine/settings/records/habits.h"
#include "kernel/text/text.h"

namespace framework {
namespace {

using namespace datafiles;

constexpr size_t kLongestScanText = 255;
constexpr size_t kMostPremiseItems = 32;

bool NamesObject(std::span<const DDFElementCode> elements, uint16_t object) {
  return std::ranges::find(elements, object, &DDFElementCode::object) != elements.end();
}

bool SeeksAddresses(std::span<const DDFElementCode> elements) {
  const bool others = NamesObject(elements, kOrganisation) || NamesObject(elements, kPoBox);
  return NamesObject(elements, kPremise) || (others && !NamesObject(elements, kStreet));
}

// Takes out of the text what fits the premise of the start position itself, where a scan below it
// would not find it.
KXStatus USGPremiseCheck(UFGlueInstance& glue, uint32_t start,
                         std::span<const DDFElementCode> elements, std::string& text,
                         bool* blanked) {
  uint16_t lowest = kAnyElement;
  for (const DDFElementCode& element : elements) {
    if (element.object == kPremise) lowest = std::min(lowest, element.level);
  }
  if (lowest == kAnyElement) return 0;
  RETURN_IF_ERROR(glue.Data().GetDataAt(start, &glue.record));
  const LL2Object* premise = glue.record.FindObject(kPremise);
  if (premise == nullptr) return 0;

  LL2Data open;
  for (const LL2Level& level : premise->levels) {
    if (level.number >= lowest) UFAppendLevelCopy(open, level, kPremise, false);
  }
  std::array<LL2MatchItem, kMostPremiseItems> items;
  size_t count = 0;
  LL2MatchData(open, text, items, &count);
  for (const LL2MatchItem& item : std::span(items).first(count)) {
    if ((item.flags & kMatchKinds) == 0 || item.start >= text.size()) continue;
    std::fill_n(text.begin() + item.start, std::min<size_t>(item.length, text.size() - item.start),
                ' ');
    *blanked = true;
  }
  text = std::string(kernel::Trim(text));
  return 0;
}

KXStatus SearchBelow(UFGlueInstance& glue, const wire::Search& request, uint32_t start) {
  std::string text = request.text.substr(0, kLongestScanText);
  bool blanked = false;
  RETURN_IF_ERROR(USGPremiseCheck(glue, start, request.elements, text, &blanked));

  glue.bStepIn = blanked || request.text.empty();
  LL2ScanRequest scan{.search = nullptr,
                      .kind = glue.bHierarchical ? ScanKind::kEntryAddresses : ScanKind::kEntries,
                      .start = start,
                      .text = text,
                      .po_box_types = request.po_box_types,
                      .abbreviations = glue.mapping->habits->short_forms,
                      .exact_members = request.matching_option != 0};
  if (!blanked) {
    scan.elements = request.elements;
    scan.secondary_elements = request.secondary_elements;
  }
  return ScanBelow(glue, std::move(scan));
}

// The deepest level of the address at a position.
KXStatus ReadOwnLevel(UFGlueInstance& glue, uint32_t position, LevelData* level) {
  RETURN_IF_ERROR(glue.Data().GetDataAt(position, &glue.record));
  *level = glue.record.objects.empty() ? LevelData() : glue.record.objects.front().levels.front();
  return 0;
}

// Adds the addresses at and below a position as matches like the given one. `has_copy` tells that
// an additional set repeats a node directly below it.
KXStatus USGConfirmMatch(UFGlueInstance& glue, const UFGlueMatch_t& match, uint32_t position,
                         bool* has_copy) {
  LL2Search& data = glue.Data();
  uint16_t own_object = 0, object = 0;
  uint32_t child = 0;
  if (!glue.work.Do(kStepsOfMatch)) return kScanFoundTooMany;
  RETURN_IF_ERROR(USGSearchProgress(glue, position, 0));
  RETURN_IF_ERROR(data.SetPosition(position, &own_object));
  KXStatus moved = data.FirstChild(&child, &object);
  if (moved == kNoSuchPosition) {
    glue.found.AddLike(match, position, wire::kLeaf);
    return 0;
  }

  constexpr uint32_t kAddress = wire::kLeaf | wire::kDeliveryPoint;
  bool has_names = false;
  LevelData level;
  for (; moved == 0; moved = data.NextSibling(&child, &object)) {
    RETURN_IF_ERROR(ReadOwnLevel(glue, child, &level));
    if ((level.wAdsFlags & kLevelMerged) != 0 && !StandsForMember(level)) *has_copy = true;
    has_names = has_names || object == kName;
    bool child_has_copy = false;
    RETURN_IF_ERROR(USGConfirmMatch(glue, match, child, &child_has_copy));
    if ((level.wAdsFlags & kLevelDeliveryPoint) != 0 && !child_has_copy) {
      glue.found.AddLike(match, child, kAddress | wire::kMoreBelow);
    }
    RETURN_IF_ERROR(data.SetPosition(child));
  }
  if (moved != kNoSuchPosition) return moved;

  // Where people live, the address can be taken without any of them.
  if (!has_names || own_object == kName) return 0;
  RETURN_IF_ERROR(ReadOwnLevel(glue, position, &level));
  if (!StandsForMember(level)) glue.found.AddLike(match, position, kAddress);
  return 0;
}

// Replaces a match that is neither a leaf nor a range by the addresses that it stands for.
KXStatus FollowToAddresses(UFGlueInstance& glue, const UFGlueMatch_t& match) {
  uint16_t object = 0;
  const bool leaf = (match.dwFlags & wire::kLeaf) != 0;
  if (!leaf) RETURN_IF_ERROR(glue.Data().SetPosition(match.dwDataPos, &object));
  if (leaf || object == kRange) {
    glue.found.AddLike(match, match.dwDataPos);
    return 0;
  }

  LevelData level;
  RETURN_IF_ERROR(ReadOwnLevel(glue, match.dwDataPos, &level));
  const bool listed_by_its_range = StandsForMember(level) && !glue.premise_under_unexpandable_range;
  if ((match.dwFlags & wire::kDeliveryPoint) != 0 && !listed_by_its_range) {
    glue.found.AddLike(match, match.dwDataPos, wire::kLeaf);
  }
  // A house stays one entry, as in the list of its street: what lies in it is a step away.
  if (object == kPremise && glue.record.objects.front().levels.front().number == 0) {
    glue.found.AddLike(match, match.dwDataPos);
    return 0;
  }
  bool has_copy = false;
  return USGConfirmMatch(glue, match, match.dwDataPos, &has_copy);
}

KXStatus FindMatches(UFGlueInstance& glue, const wire::Search& request) {
  for (uint32_t start : request.positions) RETURN_IF_ERROR(SearchBelow(glue, request, start));
  if (!SeeksAddresses(request.elements)) return 0;

  glue.found.Settle();
  const std::vector<UFGlueMatch_t> found = std::exchange(glue.found.Matches(), {});
  for (const UFGlueMatch_t& match : found) RETURN_IF_ERROR(FollowToAddresses(glue, match));
  return 0;
}

}  // namespace

KXStatus USGSearch(UFGlueInstance& glue, wire::Search& request, uint32_t version) {
  LL2NormaliseText(request.text, TextKind::kSearch);
  // A building that is an address itself is listed by its placeholder.
  if (NamesObject(request.elements, kPremise)) request.elements.push_back({kPlaceholder});
  BeginRequest(glue, request.threshold, request.text.empty());
  glue.pwSortOrder = request.sort_order;
  glue.ptItemOrder = request.item_order;
  glue.scoring_order = ScoringOrder(request.sort_order, request.item_order);

  const bool short_head = version < wire::kVersion;
  wire::ReplyHead head{.total = wire::kTooMany, .reset_mark = glue.reset_mark};
  glue.reply.Clear();
  wire::Write(head, short_head, glue.reply);

  const KXStatus status = FindMatches(glue, request);
  if (status != kScanFoundTooMany) {
    if (status != kScanCancelled) RETURN_IF_ERROR(status);
    RETURN_IF_ERROR(USGWriteMatches(glue, glue.dwThreshold == glue.show_all_threshold, head));
    if (PremisesExceedThreshold(glue) && head.total != wire::kTooMany && head.returned == 0) {
      head.total = glue.found.PrimPointCount();
    }
  }
  return SendMatches(glue, wire::kSearchReply, head);
}

}  // namespace framework
