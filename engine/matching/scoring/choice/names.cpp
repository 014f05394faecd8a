// At a house with Mr John and Mrs Jane Specimen, "J Specimen" fits both alike, so the name that is
// kept is what they have in common: Specimen. "Mrs J Specimen" is Jane. "Miss Emma Specimen" is
// neither of them, but one of the family, and also gives Specimen.
#include "engine/matching/scoring/choice/names.h"

#include <algorithm>

#include "engine/client/protocol/detail_flags.h"
#include "engine/datafiles/records/merge.h"
#include "engine/datafiles/search_instance.h"
#include "engine/matching/core/data/precedence.h"
#include "engine/matching/core/data/record_queries.h"
#include "engine/matching/core/text/text_tools.h"
#include "engine/matching/core/types/element_literal.h"
#include "engine/matching/scoring/choice/name_gender.h"
#include "engine/matching/scoring/position/element_order.h"
#include "engine/matching/scoring/position/rule_evaluation.h"
#include "engine/matching/scoring/position/token_mapping.h"
#include "kernel/error.h"
#include "kernel/text/text.h"

namespace matching {
namespace {
namespace person {

// The surname has a level of its own above that of the forename, which WidenToFamily relies on
// when it moves a person's entry up to the family.
constexpr DDFElementCode kSurname = "N11"_element, kForename = "N21"_element,
                         kMiddleName = "N22"_element, kTitle = "N23"_element;

bool IsNameOrPlaceholder(uint16_t object) {
  return object == datafiles::kName || object == datafiles::kPlaceholder;
}

// "Mary Jane" is matched as two sub-items, so that "Mary" finds her.
void SplitForenames(LL2Data& record) {
  // Only the first blank is replaced, so "Mary Jane Ann" becomes the sub-items "Mary" and "Jane
  // Ann". Without a forename, or without a blank in it, the record stays as it is.
  LL2Tag* forename = LL2FindTag(record, kForename);
  const size_t blank = forename != nullptr ? forename->sTagData.find(' ') : std::string::npos;
  if (blank != std::string::npos) forename->sTagData[blank] = datafiles::kNextItem;
}

// The map and the record lose the element together, so that no entry points to a text that is
// gone. The element states are left to the caller.
void Drop(SLGNameResult& name, const DDFElementCode& element) {
  SLGMapRemoveElement(name.map, element);
  LL2RemoveElement(name.record, element);
}

// What is left of a person without the forename no longer leads to that person's extra data.
void WidenToFamily(LL2Data& record) {
  // The forename's level is kept but loses its end flag and takes the surname's position. A record
  // without that level needs no change.
  LL2Object* names = record.FindObject(datafiles::kName);
  LL2Level* own = names != nullptr ? names->FindLevel(kForename.level) : nullptr;
  if (own == nullptr) return;
  own->wAdsFlags &= static_cast<uint16_t>(~datafiles::kLevelAdditionalEnd);
  own->dwPos = SLGGetLevelPosition(record, datafiles::kName, kSurname.level);
}

// False when the surname has not matched.
bool SLGNameKeepSurnameOnly(const SLGInstance& instance, SLGElementStateTable& states,
                            SLGNameResult& name) {
  // The states are set before the entries are erased, since the map is the only list of what had
  // matched. The record keeps its forename and title here.
  const auto is_other = [](const SLGMapEntry& entry) {
    return !SameElement(entry.element, kSurname);
  };
  for (const SLGMapEntry& entry : name.map) {
    if (is_other(entry)) states.SetItem(entry.element, ElementState::kNoMatch);
  }
  std::erase_if(name.map, is_other);
  // Assigning to the base part alone resets the figures while the map and the record survive. The
  // gender result is carried over, and the remaining entries are then counted afresh.
  static_cast<TokenFigures&>(name) = {.gender = name.gender};
  for (const SLGMapEntry& entry : name.map) CountEntry(instance, entry, name);
  return !name.map.empty();
}

// Reduces the best name to what the other one shares: of John and Jane Specimen the forename is
// dropped and the surname stays. The figures are not recounted, so a third name that is just as
// good ties with the best again and can reduce it further.
void SLGNamePartialiseEquivalent(SLGNameResult& best, const LL2Data& other) {
  std::vector<DDFElementCode> differing;
  SLGWalkElements(best.record, [&](const DDFElementCode& element, std::string_view text) {
    if (element.object == datafiles::kName &&
        !kernel::EqualNoCase(SLGKeepAlnum(datafiles::FirstName(text)),
                             SLGKeepAlnum(datafiles::ElementName(other, element)))) {
      differing.push_back(element);
    }
    return false;
  });
  // Dropping starts only after the walk, because it changes the very record that was walked.
  for (const DDFElementCode& element : differing) {
    Drop(best, element);
    ForgetElement(best.states, element);
  }
  if (LL2FindTag(best.record, kForename) == nullptr) WidenToFamily(best.record);
}

// Whoever typed only a surname is not given some member of the family.
void SLGNameGBRTrim(SLGNameResult& name) {
  // A matched forename or title is enough to single out a person, so such a name is kept whole.
  if (SLGMapHasElement(name.map, kForename) || SLGMapHasElement(name.map, kTitle)) return;
  // A conflict stays on record: it is the reason why nothing but the surname is left.
  if (!SLGMapHasElement(name.map, kMiddleName) && name.gender == GenderCheck::kAgrees) {
    name.gender = GenderCheck::kUnknown;
  }
  // The middle name goes too, even where it matched, since by itself it does not keep the person.
  for (const DDFElementCode& element : {kForename, kMiddleName, kTitle}) Drop(name, element);
  WidenToFamily(name.record);
}

// Walks the names below an address and keeps the best one. Each name is built in the scratch name
// and copied to the best when it wins, so the two must be different objects. The state table is
// shared by all names and holds those of the name mapped last, which is why the best carries a
// copy of its own.
class Chooser {
 public:
  Chooser(SLGInstance& instance, const SLGSuppressionSet* set, SLGElementStateTable& states,
          SLGNameResult& best, uint32_t address)
      : instance_(instance),
        tree_(instance.data.tree->Tree()),
        set_(set),
        states_(states),
        best_(best),
        name_(instance.scratch.name_at_hand),
        address_(address) {}

  // Goes depth first and scores a node before what lies below it. A node that is not wanted, such
  // as a surname that ends no name, is still entered, because the persons hang below it. Other
  // objects are skipped with their whole subtree.
  KXStatus SLGNameScoreSubtree(uint32_t position) {
    uint32_t child = 0;
    KXStatus moved = tree_.FirstChild(position, &child);
    for (; moved == 0; moved = tree_.NextSibling(child, &child)) {
      if (!IsNameOrPlaceholder(tree_.Object(child))) continue;
      if (IsWanted(child)) RETURN_IF_ERROR(SLGNameScore(child));
      RETURN_IF_ERROR(SLGNameScoreSubtree(child));
    }
    // The loop stops at every nonzero status, also at a node without children. EndOfWalk has to
    // tell that end from a failure, or the first leaf would stop the recursion above it.
    return EndOfWalk(moved);
  }

 private:
  bool IsWanted(uint32_t position) const {
    const datafiles::NodeEntry& node = tree_.Node(*tree_.PartOf(position), position);
    const bool ends_name = node.object == datafiles::kPlaceholder ||
                           (node.flags & datafiles::kLevelAdditionalEnd) != 0;
    const LL2SetInfo* owner = AdditionalSetAt(instance_, position);
    // With a suppression set only the names of that set count, compared without regard to case.
    // Without one, the names of all suppression sets are left out.
    if (!ends_name || owner == nullptr) return false;
    return set_ != nullptr ? kernel::EqualNoCase(owner->name, set_->name) : !owner->suppression;
  }

  // For the reasons of a decision, which is passed through.
  bool Tell(std::string_view reason, bool decision) const {
    if (instance_.trace.Detail()) instance_.trace.Write(reason);
    return decision;
  }

  // A rejected name also returns 0, so that the walk goes on to the next one. Only a failure to
  // read or to map ends it.
  KXStatus SLGNameScore(uint32_t position) {
    const Trace& trace = instance_.trace;
    if (trace.Detail()) trace.Print("\nScoring name position: %u\n\n", position);
    RETURN_IF_ERROR(instance_.data.tree->GetDataAt(position, &name_.record, address_));
    // The forename has to be split before the tokens are mapped, as the mapping works on the
    // record.
    SplitForenames(name_.record);
    RETURN_IF_ERROR(MapTokens(instance_, datafiles::kName, states_, name_));
    if (trace.Detail()) trace.Print("Name Score= %u\n", name_.score);
    // The order of these tests matters: the gender check may cut the map down to the surname and
    // change the states, and the rule must judge what is left.
    if (name_.score == 0 || !IsInOrder() || !SurvivesGenderCheck() || !PassesRule()) return 0;

    uint32_t flags = 0;
    // Counted after the gender check, so that entries it has removed are not charged.
    name_.out_of_order = SLGMapCountOutOfOrder(instance_, name_.map, flags).charged;
    SLGNameStoreBest();
    return 0;
  }

  bool IsInOrder() const {
    for (size_t i = 1; i < name_.map.size(); ++i) {
      if (SLGNameOddOrder(instance_, name_.map, i)) return Tell(" (Odd name order)", false);
    }
    return true;
  }

  bool SurvivesGenderCheck() {
    name_.gender = SLGNameGenderCheck(instance_, name_);
    if (name_.gender != GenderCheck::kConflict) return true;
    // A set that suppresses single persons needs the right person, so a conflict rejects the name.
    // Elsewhere the surname alone may still stand: "Jane Specimen" gives Specimen at Mr John
    // Specimen's address.
    if (set_ != nullptr && set_->level == protocol::SuppressionLevel::kPerson) {
      return Tell("(Gender match failed - rejecting match)\n\n", false);
    }
    if (!SLGNameKeepSurnameOnly(instance_, states_, name_)) {
      return Tell("(Gender match failed - rejecting name match as surname was unmatched)\n\n",
                  false);
    }
    return Tell("(Gender match failed - removed title and forename mappings)\n\n", true);
  }

  bool PassesRule() {
    const SLGRuleScript& rule = instance_.Settings().NameMatch;
    const SLGScriptContext context = {.states = states_,
                                      .record = name_.record,
                                      .map = {},
                                      .names = &name_.record,
                                      .name_map = name_.map};
    // An empty rule lets every name pass.
    return rule.empty() || RuleHolds(instance_, "\nNameMatch", rule, context) || Tell("\n", false);
  }

  bool CoversAllInput(const TokenFigures& name) const {
    const Tokens& tokens = instance_.request.name_tokens;
    // Names spread over several tokens never count as fully covered, whatever their figures are.
    return tokens.size() == 1 && name.input_coverage == tokens.front().units.units.size();
  }

  // Of two names with the same score. Where nothing decides, the best keeps what both have.
  bool WinsTie() {
    if (name_.strong_matches != best_.strong_matches) {
      return name_.strong_matches > best_.strong_matches;
    }
    // More of the data is covered at no cost to the input. Less coverage of the data does not lose
    // at this point, but goes on to the tests below.
    if (name_.data_coverage > best_.data_coverage && name_.input_coverage >= best_.input_coverage) {
      return true;
    }
    // From here on both names cover equally much of the input. Where they differ, the earlier name
    // stays whole.
    if (name_.input_coverage != best_.input_coverage) return false;
    if (name_.out_of_order < best_.out_of_order) {
      return Tell("\n[Name preferred: fewer out-of-order mappings than best match so far]\n\n",
                  true);
    }
    if (name_.out_of_order > best_.out_of_order) {
      return Tell("\n[Name rejected: more out-of-order mappings than best match so far]\n\n",
                  false);
    }
    // All tests were even, so the best is reduced in place although the new name does not win.
    SLGNamePartialiseEquivalent(best_, name_.record);
    return Tell(
        "\n[Partialising name match]\n\n"
        "\n[Partialising equivalent best name matches for this address]\n\n",
        false);
  }

  // The best starts with a score of 0, so the first name that gets here wins. A lower score wins
  // only if the new name covers the whole input and the best does not.
  bool BeatsBest() {
    if (name_.score == best_.score) return WinsTie();
    if (name_.score > best_.score) return true;
    return CoversAllInput(name_) && !CoversAllInput(best_) &&
           Tell("\n[Name with full input coverage preferred]\n\n", true);
  }

  void SLGNameStoreBest() {
    if (!BeatsBest()) return;
    KXAllocating what("SLG: Name scoring map allocation");
    // The states must be taken before the copy, because mapping the next name writes to the shared
    // table.
    name_.states = StatesOfObject(states_, datafiles::kName);
    best_ = name_;
    Tell("\n[Name stored as best match for this address]\n\n", true);
  }

  SLGInstance& instance_;
  const datafiles::JoinedTree& tree_;
  const SLGSuppressionSet* const set_;
  SLGElementStateTable& states_;
  SLGNameResult &best_, &name_;
  const uint32_t address_;
};

}  // namespace person
}  // namespace

KXStatus AddBestName(SLGInstance& instance, const SLGSuppressionSet* set, uint32_t position,
                     LL2Data& record, SLGMatch& match, SLGElementStateTable& states) {
  if (instance.request.name_tokens.empty() || instance.data.additional_sets == 0) return 0;
  SLGNameResult& name = instance.scratch.best_name;
  RETURN_IF_ERROR(SLGNameScorePosition(instance, set, states, name, position));
  // Without a matching name the candidate's record and match stay untouched.
  if (name.score == 0) return 0;

  datafiles::MergeData(record, name.record);
  match.name_map = name.map;
  match.figures.name_score = name.score;
  if (instance.options.Is(DataSetKind::kGbr) && name.gender != GenderCheck::kUnknown) {
    // Unknown was ruled out above, so what does not agree is a conflict.
    match.detail_flags |= name.gender == GenderCheck::kAgrees ? DetailFlags::Gbr::kGenderAgrees
                                                              : DetailFlags::Gbr::kGenderConflict;
  }
  return 0;
}

}  // namespace matching

KXStatus SLGNameScorePosition(SLGInstance& instance, const SLGSuppressionSet* set,
                              SLGElementStateTable& states, SLGNameResult& best,
                              uint32_t position) {
  using namespace matching;
  const datafiles::JoinedTree& tree = instance.data.tree->Tree();
  // The best may be scratch memory that still holds the name of an earlier candidate.
  best.Clear();
  if (tree.PartOf(position) == nullptr) return 0;
  // A position inside a name is moved up to its address, so that everyone who lives there is
  // compared.
  while (person::IsNameOrPlaceholder(tree.Object(position))) {
    RETURN_IF_ERROR(tree.Parent(position, &position));
  }

  // The people of a run of houses live below the nodes that stand for its members.
  if (tree.Object(position) != datafiles::kRange) {
    RETURN_IF_ERROR(
        person::Chooser(instance, set, states, best, position).SLGNameScoreSubtree(position));
  }
  // After the walk the table holds the states of the last name tried, not those of the best.
  SetStatesOfObject(states, datafiles::kName, best.states);
  // Trimming waits until all names have been compared, since ties are settled on the full record.
  if (best.score != 0 && set == nullptr && instance.options.Is(DataSetKind::kGbr)) {
    person::SLGNameGBRTrim(best);
  }
  return 0;
}
