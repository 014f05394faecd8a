// Whether the typed house number leads to one delivery point. "2/14 Queen Street" does, and so does
// "14 Queen Street" where the building gets mail itself; where only its flats do, that is a base
// address.
#include <algorithm>
#include <utility>

#include "engine/datafiles/records/merge.h"
#include "engine/datafiles/records/range.h"
#include "engine/datafiles/search_instance.h"
#include "engine/verification/client/protocol/element_flags.h"
#include "engine/verification/client/protocol/match_flags.h"
#include "engine/verification/client/protocol/result_flags.h"
#include "engine/verification/matching/core/data/record_queries.h"
#include "engine/verification/matching/core/text/text_tools.h"
#include "engine/verification/matching/core/text/word_lists.h"
#include "engine/verification/matching/rules/countries/new_zealand/grading.h"
#include "kernel/text/text.h"

namespace matching::new_zealand {
namespace {

// The levels of a premise from the outside in, as Node::Depth gives them. Flats and named
// buildings hang below the house, so a match at level 1 or 2 has a house above it.
constexpr uint16_t kHouseLevel = 0, kBuildingLevel = 1, kUnitLevel = 2;

// The 14A of "2/14A Queen Street" or "14 A Queen Street". Four digits are a postcode, unless the
// client knows better.
std::string TypedHouseNumber(const SLGInstance& instance) {
  constexpr size_t kPostcodeDigits = 4;
  constexpr std::string_view kSeparators = "-/";
  const Tokens& tokens = instance.request.tokens;
  // Takes off one leading separator and then a care-of, so a token "/14 Queen Street" is read from
  // the 14.
  const auto text_of = [&](size_t index) {
    std::string_view text = tokens[index].text;
    if (kernel::IsAmong(CharAt(text, 0), kSeparators)) text.remove_prefix(1);
    return SLGCareOfSkip(instance, text);
  };
  for (size_t i = 0; i < tokens.size(); ++i) {
    const size_t digits = SkipWhile(text_of(i), 0, kernel::IsDigit);
    const settings::ElementList& items = tokens[i].determined.items;
    const bool is_premise = !items.empty() && items.front().object == datafiles::kPremise;
    // A token "1010" is passed over as a postcode, unless the client has said that it is a
    // premise. The first token that passes these tests gives the result, and later ones are not
    // read.
    if (digits == 0 || (digits >= kPostcodeDigits && !is_premise)) continue;

    // The client has split "2/14" and said that the 2 is no house number.
    const bool has_next = digits < kPostcodeDigits && i + 1 < tokens.size();
    // The flat's token is skipped, and the next round reads the house number from the token behind
    // it.
    if (has_next && is_premise && !tokens[i].determined.Holds(kNumber)) continue;
    // Where the client has not said what the tokens are, "2" followed by "/14 Queen Street" is
    // still read as flat and house, and the number is taken from the second token.
    const bool number_follows =
        has_next && kernel::IsAmong(CharAt(tokens[i + 1].text, 0), kSeparators);
    std::string_view rest = text_of(number_follows ? i + 1 : i);
    std::string_view word = TakeWord(rest);
    // In "2/14A" the separator is at 1, so two characters go and 14A is left. Without a separator,
    // npos + 1 wraps to 0 and nothing is removed.
    word.remove_prefix(word.find_first_of(kSeparators) + 1);
    const std::string_view next = TakeWord(rest);
    // A single letter is a suffix only if more text follows: "14 A Queen Street" gives 14A, while
    // "14 A" at the end of a token gives 14.
    const bool is_suffix = next.size() == 1 && kernel::IsAnyLetter(next[0]) && !rest.empty();
    return kernel::Upper(std::string(word) + std::string(is_suffix ? next : ""));
  }
  // With an empty number SLGNzComparePremise skips every house, so none can match.
  return {};
}

// One node of the tree.
struct Node {
  // A node that could not be read keeps this object and an empty level, so its address does not
  // end there.
  uint16_t object = kAnyObject;
  LL2Level level;

  bool IsRun() const { return object == datafiles::kRange && !level.range.empty(); }
  bool IsPremise() const {
    return (IsRun() ? level.range.items.front().wObjType : object) == datafiles::kPremise;
  }
  // For a run the depth comes from its first item, since the level that holds the run is not the
  // level of the houses in it.
  uint16_t Depth() const { return IsRun() ? level.range.items.front().wLevelNum : level.number; }
  bool EndsAddress() const {
    return (level.wAdsFlags & (datafiles::kLevelBaseEnd | datafiles::kLevelAdditionalEnd)) != 0;
  }
  std::string_view Text(uint16_t tag) const {
    const LL2Tag* own = level.FindTag(tag);
    return own != nullptr ? datafiles::FirstName(own->sTagData) : std::string_view();
  }
};

// Grades in two steps. First the matched node, or the houses below a matched street, are compared
// with the typed number, which fills same_digits_, premise_matched_ and premise_. If that leaves
// the grade open, the house that was found is graded by its own flags and its children. An object
// serves for one call of Grade, because the counts are not reset, and Status must be asked
// afterwards.
class PositionGrader {
 public:
  explicit PositionGrader(Grading& grading)
      : grading_(grading),
        match_(grading.match),
        tree_(*grading.instance.data.tree),
        typed_(TypedHouseNumber(grading.instance)),
        premise_(SLGGetLevelPosition(match_.data, datafiles::kPremise, kHouseLevel)) {}

  Validity Grade();
  // The first failure to read the tree. The grade is of no use then.
  KXStatus Status() const { return status_; }

 private:
  Node Read(uint32_t position);
  uint32_t ParentOf(uint32_t position);
  template <typename Visit>
  void VisitChildren(uint32_t parent, Visit visit) {
    // The mark is taken off the position before the walk. Each visit returns status_, so a failed
    // read ends the walk instead of going on with empty nodes.
    Note(ForEachChild(tree_.Tree(), parent & ~datafiles::kPositionMark,
                      [&](uint32_t child, uint16_t) {
                        visit(Read(child));
                        return status_;
                      }));
  }
  // Keeps the first failure and never overwrites it. The result speaks of this call alone, so a
  // caller can stop at once.
  bool Note(KXStatus status) {
    if (status_ == 0) status_ = EndOfWalk(status);
    return status == 0;
  }

  void SLGNzComparePremise(const Node& node);
  void CompareHousesBelow(uint32_t position);
  Validity SLGNzGradePremise(uint32_t position);
  Validity GradeUnit(const Node& node);
  Validity SLGNzExamineChildren(const Node& node);
  Validity GradeMatchedPremise(bool ends_address);
  Validity SLGNzScanChildFlags();
  void SLGNzDescendToChild(uint32_t child);

  Grading& grading_;
  SLGMatch& match_;
  LL2Search& tree_;
  const std::string typed_;
  KXStatus status_ = 0;
  uint32_t premise_;  // the position of the house
  // Each Read overwrites this record, which is why a Node holds a copy of its level and does not
  // point into it.
  LL2Data record_;
  size_t same_digits_ = 0;        // houses that have the typed number, whatever their letters
  bool premise_matched_ = false;  // one of them has its letter too
  bool base_seen_ = false;        // the match lies below its house
  // Stays false when the match was a premise or was whole. Grade then does not conclude from an
  // empty count that the house is missing.
  bool children_examined_ = false;
};

Node PositionGrader::Read(uint32_t position) {
  Node node;
  if (!Note(tree_.GetDataAt(position, &record_))) return node;
  if (const LL2Level* level = SLGFindLevelByPosition(record_, position, &node.object))
    node.level = *level;
  return node;
}

uint32_t PositionGrader::ParentOf(uint32_t position) {
  uint32_t parent = 0;
  // A failed step gives 0, and status_ then makes the grade void.
  return Note(tree_.SetPosition(position)) && Note(tree_.Parent(&parent)) ? parent : 0;
}

void PositionGrader::SLGNzComparePremise(const Node& node) {
  // Only houses are counted. Flats and named buildings among the children would otherwise pass for
  // house numbers.
  if (typed_.empty() || !node.IsPremise() || node.Depth() != kHouseLevel) return;
  const std::string digits = typed_.substr(0, SkipWhile(typed_, 0, kernel::IsDigit));
  std::string known =
      kernel::Upper(std::string(node.Text(kNumber.tag)).append(node.Text(kSuffix.tag)));
  if (node.IsRun()) {
    const LL2Range& range = node.level.range;
    // A run is asked with the digits alone, and the member's own ending is then put behind them.
    // So 14A can be found in a run that has letters, while a number outside the run is not
    // counted.
    const uint32_t member = datafiles::MemberOfText(range, range.items.front(), digits);
    if (member == datafiles::kNoMember) return;
    known = digits + kernel::Upper(datafiles::MemberEnding(range, range.items.front(), member));
  }
  // Compares the whole number: for a typed 14, a house 14A goes on, but 141 does not.
  if (known.substr(0, SkipWhile(known, 0, kernel::IsDigit)) != digits) return;

  // For a typed 14A, a house 14 is counted here but does not match below. Grade then gives a base
  // address, as only the letter differs.
  ++same_digits_;
  // The first full match fixes the house. Later ones still raise same_digits_, but leave premise_
  // as it is.
  if (known != typed_ || std::exchange(premise_matched_, true)) return;
  // A house in a run has no node of its own, so premise_ stays as it was.
  if (!node.IsRun()) premise_ = node.level.dwPos;
}

// The postcodes may stand between a street and its houses.
void PositionGrader::CompareHousesBelow(uint32_t position) {
  VisitChildren(position, [&](const Node& child) {
    child.object == datafiles::kPostcode ? CompareHousesBelow(child.level.dwPos)
                                         : SLGNzComparePremise(child);
  });
}

// A flat, a floor or a named building.
Validity PositionGrader::GradeUnit(const Node& node) {
  // Tells SLGNzScanChildFlags that the match lies below the house, where other flats no longer
  // speak against it.
  base_seen_ = true;
  const uint16_t tag = node.IsRun() ? datafiles::ElementOf(node.level.range.items.front()).tag
                       : node.level.tags.empty() ? uint16_t{0}
                                                 : node.level.tags.front().number;
  if (SLGNzCompareElementText(grading_, {datafiles::kPremise, node.Depth(), tag}))
    return Validity::kBase;
  // An end of the address is one delivery point. A run leaves the question open, and any other
  // unit is a base address.
  return node.EndsAddress() ? Validity::kUnique : node.IsRun() ? Validity::kOpen : Validity::kBase;
}

Validity PositionGrader::SLGNzGradePremise(uint32_t position) {
  Node node = Read(position);
  // A placeholder is the building or the flat itself, beside what lies in it.
  if (node.object == datafiles::kPlaceholder) {
    // The parent tells what the placeholder stands for. Below a flat it is the delivery point, and
    // below a named building the house above is examined next.
    node = Read(ParentOf(position));
    if (!node.IsPremise()) return Validity::kOpen;
    if (node.Depth() == kUnitLevel) return Validity::kUnique;
    base_seen_ = node.Depth() == kBuildingLevel;
    if (base_seen_) node = Read(premise_);
  } else if (node.Depth() != kHouseLevel) {
    return GradeUnit(node);
  }

  // The run was reached, but no number in it was chosen, so no single house is known.
  const bool lacks_member = node.IsRun() && grading_.Text(kNumber).empty();
  if (lacks_member && node.EndsAddress()) return Validity::kBase;
  // Starts from the parent, so that the neighbours are compared as well. Only so can 14 and 14A be
  // seen side by side.
  CompareHousesBelow(ParentOf(node.level.dwPos));
  return Validity::kOpen;
}

Validity PositionGrader::SLGNzExamineChildren(const Node& node) {
  children_examined_ = true;
  // Only a place was found and no street, so there are no houses to compare.
  if (node.object == datafiles::kPlace) return Validity::kInvalid;
  if (premise_ != 0 && premise_ < match_.position) return SLGNzGradePremise(premise_);
  if (node.object != datafiles::kStreet && node.object != datafiles::kPostcode)
    return Validity::kOpen;

  CompareHousesBelow(match_.position);
  const std::vector<uint32_t>& others = grading_.instance.search.equivalent_streets;
  // These streets are read from the last to the first. The order matters, because the first house
  // that matches fully is the one that premise_ keeps.
  std::for_each(others.rbegin(), others.rend(),
                [&](uint32_t street) { CompareHousesBelow(street); });
  return Validity::kOpen;
}

// The house is no delivery point itself. Its one named building is as good as typed, where the
// house has a letter too; flats leave it a base address.
Validity PositionGrader::SLGNzScanChildFlags() {
  if (premise_ == 0) return Validity::kOpen;
  size_t children = 0;
  bool has_units = false, has_building = false, has_run = false;
  uint32_t last_child = 0;
  VisitChildren(premise_, [&](const Node& child) {
    ++children;
    last_child = child.level.dwPos;
    if (!child.IsPremise()) return;
    // Flats count only while the match has not gone below the house. After that the flat is
    // already known, and its neighbours do not matter.
    has_units |= child.Depth() == kUnitLevel && !base_seen_;
    has_building |= child.Depth() == kBuildingLevel;
    has_run |= child.IsRun();
  });
  if (has_units) return Validity::kBase;
  if (!has_building) return Validity::kOpen;
  // A typed 14 equals the house's number and gives a base address. For house 14 with suffix A, the
  // typed 14A differs from the bare 14, so its one building makes the address unique.
  if (children > 1 || has_run || kernel::EqualNoCase(Read(premise_).Text(kNumber.tag), typed_))
    return Validity::kBase;

  if (grading_.instance.options.Certification) SLGNzDescendToChild(last_child);
  return Validity::kUnique;
}

void PositionGrader::SLGNzDescendToChild(uint32_t child) {
  constexpr uint32_t kLevels = MatchFlags::kPremisePartial | MatchFlags::kStreetPartial;
  // The child is read before anything is changed, so a match that is not partial, or a child that
  // cannot be read, leaves the match as it was.
  if (!match_.IsPartial() || (match_.match_flags & kLevels) == 0 ||
      !Note(tree_.GetDataAt(child, &record_))) {
    return;
  }
  match_.result_flags &= ~ResultFlags::kPartial;
  match_.match_flags &= ~kLevels;
  match_.position = child;
  datafiles::MergeData(match_.data, record_);
}

Validity PositionGrader::GradeMatchedPremise(bool ends_address) {
  // A flat was typed, but the house alone was matched, so the flat has not been confirmed.
  if (grading_.has_unit_word) return Validity::kBase;
  if (!ends_address) return SLGNzScanChildFlags();
  return (match_.element_flags & ElementFlags::Nzl::kUnit) != 0 ? Validity::kBase
                                                                : Validity::kUnique;
}

Validity PositionGrader::Grade() {
  const Node node = Read(match_.position);
  const bool is_premise = node.IsPremise() || node.object == datafiles::kPlaceholder;
  const bool is_partial = match_.IsPartial();
  Validity validity = is_premise   ? SLGNzGradePremise(match_.position)
                      : is_partial ? SLGNzExamineChildren(node)
                                   : Validity::kOpen;
  // Needs the counts from the step above. A validity that is already decided is not looked at
  // again.
  if (validity == Validity::kOpen && premise_matched_)
    validity = GradeMatchedPremise(node.EndsAddress());
  if (validity != Validity::kOpen) return validity;

  const bool has_other_letter = !premise_matched_ && same_digits_ > 0;
  // Without a full match, a typed 14A where only 14 is known still gives a base address, and so
  // does a rural address. If the houses were searched and none has the digits, an urban address is
  // invalid.
  const bool house_may_exist = has_other_letter || same_digits_ > 1 || !children_examined_ ||
                               grading_.delivery == Delivery::kRural;
  return house_may_exist ? Validity::kBase : Validity::kInvalid;
}

}  // namespace

KXStatus SLGNzClassifyPosition(Grading& grading, Validity* validity) {
  *validity = Validity::kOpen;
  // Without a position or a tree nothing can be said, and Grade makes an address that is still
  // open invalid.
  if (grading.match.position == 0 || grading.instance.data.tree == nullptr) return 0;
  PositionGrader grader(grading);
  *validity = grader.Grade();
  return grader.Status();
}

}  // namespace matching::new_zealand
