// At a house with Mr John and Mrs Jane Specimen, "J Specimen" may be either, so the name that is
// kept is what they have in common: Specimen. "Mrs J Specimen" is Jane. "Miss Emma Specimen" is
// neither of them, but one of the family, and also gives Specimen.
#include "engine/verification/matching/scoring/choice/names.h"

#include <algorithm>
#include <optional>

#include "engine/datafiles/records/merge.h"
#include "engine/datafiles/search_instance.h"
#include "engine/verification/client/protocol/detail_flags.h"
#include "engine/verification/matching/core/data/precedence.h"
#include "engine/verification/matching/core/data/record_queries.h"
#include "engine/verification/matching/core/text/text_tools.h"
#include "engine/verification/matching/scoring/choice/name_fit.h"
#include "engine/verification/matching/scoring/choice/people.h"
#include "engine/verification/matching/scoring/position/rule_evaluation.h"
#include "engine/verification/matching/scoring/position/token_mapping.h"
#include "kernel/error.h"
#include "kernel/text/text.h"

namespace matching {
namespace {
namespace person {

bool IsNameOrPlaceholder(uint16_t object) {
  return object == datafiles::kName || object == datafiles::kPlaceholder;
}

void Drop(SLGNameResult& name, const DDFElementCode& element) {
  SLGMapRemoveElement(name.map, element);
  LL2RemoveElement(name.record, element);
  ForgetElement(name.states, element);
}

// What is left of a person without the forename no longer leads to that person's extra data.
void WidenToFamily(LL2Data& record) {
  LL2Level* own = record.FindLevel(datafiles::kName, kForename.level);
  if (own == nullptr) return;
  own->wAdsFlags &= static_cast<uint16_t>(~datafiles::kLevelAdditionalEnd);
  own->dwPos = SLGGetLevelPosition(record, datafiles::kName, kSurname.level);
}

void SLGNameKeepSurnameOnly(SLGNameResult& name) {
  std::erase_if(name.map,
                [](const SLGMapEntry& entry) { return !SameElement(entry.element, kSurname); });
}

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
  for (const DDFElementCode& element : differing) Drop(best, element);
  if (LL2FindTag(best.record, kForename) == nullptr) WidenToFamily(best.record);
}

// Whoever typed only a surname is not given some member of the family, and nobody another title
// than the typed one.
void SLGNameGBRTrim(const TypedName& typed, SLGNameResult& name) {
  if (SLGMapHasElement(name.map, kForename)) {
    if (!typed.titles.empty() && !SLGMapHasElement(name.map, kTitle)) Drop(name, kTitle);
    return;
  }
  for (const DDFElementCode& element : {kForename, kMiddleName, kTitle}) Drop(name, element);
  WidenToFamily(name.record);
}

// Where the candidate is, and whether its flat has been typed.
struct TypedHome {
  Home home;
  enum class Flat { kNone, kTyped, kOpen, kAnother } flat = Flat::kNone;

  // A name leads into a flat that was not typed only where it is that of one person.
  bool NeedsPerson() const { return flat == Flat::kOpen || flat == Flat::kAnother; }
};

// "Flat 9" of "Flat 9, 25 High Street" belongs to no other flat of the house.
bool LeavesPremiseOver(const SLGInstance& instance, MapView map) {
  size_t last = 0;
  for (const SLGMapEntry& entry : map) {
    const uint16_t object = entry.element.object;
    if (object == datafiles::kPremise || object == datafiles::kStreet)
      last = std::max<size_t>(last, entry.token);
  }
  const Tokens& tokens = instance.request.tokens;
  const Gaps& gaps = ListGaps(tokens, map, instance.scratch.gaps);
  return std::ranges::any_of(gaps, [&](const Gap& gap) {
    return gap.token <= last && tokens[gap.token].MayBe(datafiles::kPremise) &&
           kernel::HasAlnum(TextOf(tokens, gap));
  });
}

TypedHome HomeOfCandidate(const SLGInstance& instance, const LL2Data& record, MapView map) {
  using enum TypedHome::Flat;
  TypedHome result = {.home = HomeOfRecord(record)};
  if (result.home.flat == 0) return result;
  // Nobody has typed an address to which people have moved.
  const bool is_typed =
      instance.search.suppression.redirecting ||
      std::ranges::any_of(map, [](const SLGMapEntry& entry) {
        return entry.element.object == datafiles::kPremise && entry.element.level > 0;
      });
  if (is_typed) {
    result.flat = kTyped;
  } else {
    result.flat = LeavesPremiseOver(instance, map) ? kAnother : kOpen;
    result.home.flat = result.home.flat_member = 0;
  }
  return result;
}

class Chooser {
 public:
  Chooser(SLGInstance& instance, const SLGSuppressionSet* set, const TypedHome& home,
          SLGElementStateTable& states, SLGNameResult& best, uint32_t address)
      : instance_(instance),
        tree_(instance.data.tree->Tree()),
        typed_(TypedNameOf(instance)),
        set_(set),
        home_(home),
        states_(states),
        best_(best),
        name_(instance.scratch.name_at_hand),
        address_(address) {}

  KXStatus SLGNameScoreSubtree(uint32_t position) {
    return ForEachChild(tree_, position, [&](uint32_t child, uint16_t object) -> KXStatus {
      if (!IsNameOrPlaceholder(object)) return 0;
      if (IsWanted(child)) RETURN_IF_ERROR(SLGNameScore(child));
      return SLGNameScoreSubtree(child);
    });
  }

 private:
  bool IsWanted(uint32_t position) const {
    const datafiles::NodeEntry& node = tree_.Node(*tree_.PartOf(position), position);
    const bool ends_name = node.object == datafiles::kPlaceholder ||
                           (node.flags & datafiles::kLevelAdditionalEnd) != 0;
    const LL2SetInfo* owner = AdditionalSetAt(instance_, position);
    if (!ends_name || owner == nullptr) return false;
    return set_ != nullptr ? kernel::EqualNoCase(owner->name, set_->name) : !owner->suppression;
  }

  // For the reasons of a decision, which is passed through.
  bool Tell(std::string_view reason, bool decision) const {
    if (instance_.trace.Detail()) instance_.trace.Write(reason);
    return decision;
  }

  KXStatus SLGNameScore(uint32_t position) {
    const Trace& trace = instance_.trace;
    trace.Tell("\nScoring name position: %u\n\n", position);
    RETURN_IF_ERROR(instance_.data.tree->GetDataAt(position, &name_.record, address_));
    ReadKnownName(instance_, name_.record, known_);
    const NameFit fit = FitOfName(instance_, typed_, known_, &name_.map);
    if (!fit.family) return 0;

    bool is_person = fit.person && home_.flat != TypedHome::Flat::kAnother;
    if (is_person) RETURN_IF_ERROR(IsPersonMeant(instance_, home_.home, position, &is_person));
    if (!is_person) {
      // "John Specimen Jnr" is given back as one text, or not at all.
      if (home_.NeedsPerson() || (set_ == nullptr && typed_.has_generation)) return 0;
      SLGNameKeepSurnameOnly(name_);
    }
    // What agrees with one of the family says nothing of the others; what conflicts is the reason
    // why only the surname is left.
    const bool counts = is_person || fit.gender == GenderCheck::kConflict;
    SLGNameBuildMapping(counts ? fit.gender : GenderCheck::kUnknown);
    trace.Tell("Name Score= %u\n", name_.score);
    if (PassesRule()) SLGNameStoreBest();
    return 0;
  }

  // States and figures follow from the map.
  void SLGNameBuildMapping(GenderCheck gender) {
    static_cast<TokenFigures&>(name_) = {.gender = gender};
    SetStatesOfObject(states_, datafiles::kName, {});
    SLGWalkElements(name_.record, [&](const DDFElementCode& element, std::string_view) {
      if (element.object == datafiles::kName) states_.SetItem(element, ElementState::kNoMatch);
      return false;
    });
    SLGSortMap(name_.map);
    for (const SLGMapEntry& entry : name_.map) {
      constexpr uint16_t kFullScore = 100;
      states_.SetItem(entry.element,
                      entry.score == kFullScore ? ElementState::kExact : ElementState::kClose);
      CountEntry(entry, name_);
    }
  }

  bool PassesRule() const {
    const SLGRuleScript& rule = instance_.Settings().NameMatch;
    const SLGScriptContext context = {.states = states_,
                                      .record = name_.record,
                                      .map = {},
                                      .names = &name_.record,
                                      .name_map = name_.map};
    return rule.empty() || RuleHolds(instance_, "\nNameMatch", rule, context) || Tell("\n", false);
  }

  // Equals are the family, or one person at different times; the best keeps what both have.
  void SLGNameStoreBest() {
    if (name_.score < best_.score) return;
    if (name_.score == best_.score) {
      Tell("\n[Partialising equivalent best name matches for this address]\n\n", false);
      return SLGNamePartialiseEquivalent(best_, name_.record);
    }
    KXAllocating what("SLG: Name scoring map allocation");
    name_.states = StatesOfObject(states_, datafiles::kName);
    best_ = name_;
    Tell("\n[Name stored as best match for this address]\n\n", true);
  }

  SLGInstance& instance_;
  const datafiles::JoinedTree& tree_;
  const TypedName& typed_;
  const SLGSuppressionSet* const set_;
  const TypedHome& home_;
  SLGElementStateTable& states_;
  SLGNameResult &best_, &name_;
  KnownName known_;
  const uint32_t address_;
};

KXStatus SLGNameScorePosition(SLGInstance& instance, const SLGSuppressionSet* set,
                              const TypedHome& home, SLGElementStateTable& states,
                              SLGNameResult& best, uint32_t position) {
  const datafiles::JoinedTree& tree = instance.data.tree->Tree();
  best.Clear();
  if (tree.PartOf(position) == nullptr) return 0;
  while (IsNameOrPlaceholder(tree.Object(position))) {
    RETURN_IF_ERROR(tree.Parent(position, &position));
  }

  // The people of a run of houses live below the nodes that stand for its members.
  if (tree.Object(position) != datafiles::kRange) {
    RETURN_IF_ERROR(
        Chooser(instance, set, home, states, best, position).SLGNameScoreSubtree(position));
  }
  if (best.score != 0 && set == nullptr) SLGNameGBRTrim(TypedNameOf(instance), best);
  SetStatesOfObject(states, datafiles::kName, best.states);
  return 0;
}

}  // namespace person
}  // namespace

KXStatus AddBestName(SLGInstance& instance, const SLGSuppressionSet* set, uint32_t position,
                     LL2Data& record, SLGMatch& match, SLGElementStateTable& states) {
  if (instance.request.name_tokens.empty() || instance.data.additional_sets == 0) return 0;
  SLGNameResult& name = instance.scratch.best_name;
  const person::TypedHome home = person::HomeOfCandidate(instance, record, match.map);
  RETURN_IF_ERROR(person::SLGNameScorePosition(instance, set, home, states, name, position));
  if (name.score == 0) {
    // That somebody in the building is listed says nothing of a household there.
    if (set != nullptr && home.NeedsPerson()) match.figures.score = 0;
    return 0;
  }

  datafiles::MergeData(record, name.record);
  match.name_map = name.map;
  match.figures.name_score = name.score;
  if (instance.options.Country().has_sets_of_people && name.gender != GenderCheck::kUnknown) {
    match.detail_flags |= name.gender == GenderCheck::kAgrees ? DetailFlags::Gbr::kGenderAgrees
                                                              : DetailFlags::Gbr::kGenderConflict;
  }
  return 0;
}

void KeepNameAsTyped(SLGInstance& instance, SLGMatch& match) {
  using namespace person;
  const SLGMapEntry* const mapped = FindEntry(match.name_map, kSurname);
  if (mapped == nullptr || !match.HasRecord()) return;
  const SLGMapEntry surname = *mapped;
  const auto is_before = [&](const NameWord& word) {
    return std::pair(word.token, word.characters.last) <
           std::pair(surname.token, surname.characters.first);
  };
  const auto is_behind = [&](const NameWord& word) {
    return std::pair(word.token, word.characters.first) >
           std::pair(surname.token, surname.characters.last);
  };
  const TypedName& typed = TypedNameOf(instance);
  const bool is_surname_first = std::ranges::any_of(typed.words, is_behind);
  // From the first of the words to the last, with what stands between them: "Mr & Mrs".
  struct Kept {
    uint8_t token = 0;
    std::optional<Span> characters;

    void Add(uint8_t in_token, Span added) {
      if (!characters) *this = {in_token, added};
      if (in_token != token) return;
      *characters = {std::min(characters->first, added.first),
                     std::max(characters->last, added.last)};
    }
    bool Overlaps(const Kept& other) const {
      return characters && other.characters && token == other.token &&
             characters->Overlaps(*other.characters);
    }
  };
  const auto all_of = [&](const std::vector<NameWord>& words) {
    Kept kept;
    for (const NameWord& word : words) {
      if (is_surname_first ? is_behind(word) : is_before(word))
        kept.Add(word.token, word.characters);
    }
    return kept;
  };
  Kept given = all_of(typed.words), title = all_of(typed.titles);
  if (given.Overlaps(title)) {  // "Mr J & Mrs M"
    given.Add(title.token, *title.characters);
    title = {};
  }
  const auto keep = [&](const DDFElementCode& element, Kept kept) {
    if (!kept.characters || LL2FindTag(match.data, element) != nullptr) return;
    const std::string_view text = instance.request.name_tokens[kept.token].text;
    if (CharAt(text, kept.characters->last + size_t{1}) == '.') ++kept.characters->last;  // "J.A."
    UFAddElement(match.data, element,
                 text.substr(kept.characters->first, kept.characters->Length()));
    match.name_map.push_back(
        {.token = kept.token, .characters = *kept.characters, .element = element});
  };
  keep(kForename, given);
  keep(kTitle, title);
}

}  // namespace matching
