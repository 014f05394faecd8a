#include "engine/verification/matching/scoring/position/leftovers.h"

#include <algorithm>
#include <optional>

#include "engine/verification/client/protocol/match_flags.h"
#include "engine/verification/matching/core/data/element_search.h"
#include "engine/verification/matching/core/text/spans.h"
#include "engine/verification/matching/core/text/text_tools.h"
#include "engine/verification/matching/core/types/gaps.h"
#include "engine/verification/matching/core/types/instance.h"
#include "engine/verification/matching/scoring/position/element_order.h"
#include "engine/verification/matching/scoring/position/excuses.h"
#include "engine/verification/matching/scoring/units/equivalence_table.h"
#include "kernel/text/scanning.h"
#include "kernel/text/text.h"

namespace matching {
namespace {

constexpr uint16_t kSlightDeficit = 10, kUsualDeficit = 20, kGraveDeficit = 30;

bool IsSameLetterItem(const protocol::LetterItem& a, const protocol::LetterItem& b) {
  return a.number == b.number && kernel::ToUpper(a.letter) == kernel::ToUpper(b.letter) &&
         a.level == b.level && a.tag == b.tag && a.token == b.token;
}

class LeftoverJudge {
 public:
  LeftoverJudge(const SLGInstance& instance, const LL2Data& record, SLGMatch& match, MaskKind kind)
      : instance_(instance),
        options_(instance.options),
        tokens_(instance.request.tokens),
        record_(record),
        match_(match),
        map_(match.map),
        gaps_(instance.scratch.gaps),
        kind_(kind),
        number_first_(Association() == DDFVelmoraSharedSettings::kNumberBeforeStreet),
        street_first_(Association() == DDFVelmoraSharedSettings::kNumberBehindStreet) {}

  uint16_t Judge(bool every_gap) {
    if (map_.empty()) {
      Charge(MatchFlags::kPremiseOutOfOrder, kUsualDeficit);
      return deficit_;
    }
    ListGaps(tokens_, map_, gaps_);
    std::erase_if(gaps_, [&](const Gap& gap) {
      const std::string_view text = TextOf(tokens_, gap);
      return kernel::HasAlnum(text) && IsSaidAlready({instance_, record_, map_, gap, text});
    });
    ChargeUnusedText();
    FindPremisePart();
    if (!options_.Country().postcodes_share_localities) ChargeUnusedNumbers(every_gap);
    if (number_first_) ChargeBehindHouseNumbers();
    ChargeBeforeHouseNumbers();
    ChargeAdjoiningNumbers();
    return deficit_;
  }

 private:
  uint16_t Association() const { return instance_.tables.shared->numberAssociation; }
  void Charge(uint32_t flag, uint16_t deficit) {
    deficit_ += SLGAddMatchFlag(instance_, match_.match_flags, flag, deficit, kind_);
  }
  bool Holds(std::span<const Gap> gaps, SpanTest test) const {
    return std::ranges::any_of(gaps, [&](const Gap& gap) {
      const SLGToken& token = tokens_[gap.token];
      return token.objects != 0 && test(instance_, token, gap.from, gap.to);
    });
  }
  std::span<const Gap> Before(size_t entry) const { return GapsBefore(gaps_, entry); }
  std::span<const Gap> Behind(size_t entry) const { return GapsBefore(gaps_, entry + 1); }
  bool Is(size_t entry, uint16_t object) const { return map_[entry].element.object == object; }
  std::string_view TypedFor(size_t entry) const {
    const Span characters = map_[entry].characters;
    return std::string_view(tokens_[map_[entry].token].text)
        .substr(characters.first, characters.Length());
  }

  // --- Words.

  void ChargeUnusedText() {
    // These stages match a street or a locality without its premise.
    const uint16_t stage = instance_.search.stage;
    const bool expects_leftovers = options_.Country().ranks_stages_itself &&
                                   (stage == AusStage::kGroup || stage == AusStage::kLocality);
    if (Holds(Before(0), SLGSpanHasEquivalenceWord)) {
      Charge(MatchFlags::kUnusedText, expects_leftovers ? 0 : kUsualDeficit);
    }
    for (size_t entry = 0; entry < map_.size(); ++entry) {
      const std::span<const Gap> gaps = Behind(entry);
      if (!Holds(gaps, SLGSpanHasEquivalenceWord)) continue;
      Charge(MatchFlags::kUnusedText, entry + 1 < map_.size() ? kGraveDeficit : kUsualDeficit);
    }
  }

  // --- Numbers. One that is left over near the premise may be the true house or flat.

  // The premise is typed before the street or, where numbers follow their street, before the place.
  void FindPremisePart() {
    auto first_of = [&](uint16_t object, size_t from) -> std::optional<size_t> {
      for (size_t entry = from; entry < map_.size(); ++entry) {
        if (Is(entry, object)) return entry;
      }
      return std::nullopt;
    };
    street_ = first_of(datafiles::kStreet, 0);
    std::optional<size_t> place = first_of(datafiles::kPlace, street_.value_or(0));
    if (!place) place = first_of(datafiles::kPlace, 0);
    if (!place) Charge(MatchFlags::kNoPlace, options_.Certification ? kSlightDeficit : 0);

    end_ = place.value_or(map_.size() - 1);
    if (number_first_ && street_) end_ = std::min(end_, *street_);
  }

  void ChargeUnusedNumbers(bool every_gap) {
    for (size_t entry = 0; entry < end_; ++entry) {
      const bool is_beside_street =
          number_first_ ? Is(entry, datafiles::kStreet)
                        : street_first_ && entry > 0 && Is(entry - 1, datafiles::kStreet);
      if (is_beside_street && !every_gap) continue;

      if (entry == 0 && Holds(Before(0), SLGSpanHasUnknownWord)) {
        Charge(MatchFlags::kLeadingNumber, kSlightDeficit);
      }
      const std::span<const Gap> gaps = Behind(entry);
      if (!Holds(gaps, SLGSpanHasUnknownWord) || OnlyLetterOf(gaps)) continue;

      return Charge(MatchFlags::kInnerNumber, kUsualDeficit);
    }
  }

  // --- The surroundings of house numbers.

  bool IsHouseNumber(size_t entry) const {
    return Is(entry, datafiles::kPremise) && kernel::HasDigit(TypedFor(entry));
  }
  // The data may hold a letter or a word in the place of the number.
  bool IsHouseLetter(size_t entry) const {
    const DDFElementCode& element = map_[entry].element;
    return Is(entry, datafiles::kPremise) &&
           DDFElementInList(instance_.Settings().NonNumericPremNum, element) &&
           !kernel::HasDigit(SLGFindElement(record_, element, {.ranges = true}).value_or(""));
  }

  // The letter, when there is a single one and nothing else, or one that begins a range.
  std::optional<char> OnlyLetterOf(std::span<const Gap> gaps) const {
    std::optional<char> letter;
    for (const Gap& gap : gaps) {
      const SLGToken& token = tokens_[gap.token];
      std::string_view text = TextOf(tokens_, gap);
      text.remove_prefix(kernel::SkipBlanks(text, 0));
      if (text.empty()) continue;
      if (letter || !kernel::IsAnyLetter(text[0]) || token.MayBe(datafiles::kPoBox)) return {};

      letter = text[0];
      const char next = CharAt(text, SkipBlanks(text, 1));
      if (next == '-' || instance_.tables.equivalences->IsBaseCharacter(next)) return letter;
      if (next != '\0') return {};
    }
    return letter;
  }

  // Between a house number and its street there should be nothing, or a letter of the number.
  void ChargeBesideNumber(size_t entry, std::span<const Gap> gaps) {
    if (!Holds(gaps, SLGSpanHasSignificantText)) return;
    const std::optional<char> letter = OnlyLetterOf(gaps);
    const std::string_view typed = TypedFor(entry);
    if (!letter || !kernel::IsDigit(typed.back())) {
      return Charge(MatchFlags::kPremiseSuffix, kUsualDeficit);
    }
    const uint32_t number = ValueOfDigits(typed.substr(SLGFindDigits(typed, Digits::kLastRun)));
    const SLGMapEntry& mapped = map_[entry];
    SLGAddLetterItem(match_.letters, {.number = static_cast<uint16_t>(number),
                                      .letter = *letter,
                                      .level = mapped.element.level,
                                      .tag = mapped.element.tag,
                                      .token = tokens_[mapped.token].index});
  }

  void ChargeOrderOfNumber(size_t entry, int direction) {
    if (!DDFElementInList(instance_.tables.shared->orderExclude, map_[entry].element) &&
        SLGCheckElementOrder(instance_, record_, map_, entry, direction)) {
      Charge(MatchFlags::kPremiseOutOfOrder, kUsualDeficit);
    }
  }

  void ChargeBehindHouseNumbers() {
    for (size_t entry = 0; entry < end_; ++entry) {
      if (!IsHouseNumber(entry) && !IsHouseLetter(entry)) continue;
      ChargeBesideNumber(entry, Behind(entry));
      ChargeOrderOfNumber(entry, 1);
    }
  }

  void ChargeBeforeHouseNumbers() {
    for (size_t entry = end_; entry > 0 && street_first_; --entry) {
      if (!IsHouseNumber(entry)) continue;
      ChargeBesideNumber(entry, Before(entry));
      // A Dutch house number may have an addition, which makes another address.
      if (options_.habits->hyphen == house_numbers::Habits::Hyphen::kAddition &&
          entry + 1 < map_.size() && Holds(Behind(entry), SLGSpanHasSignificantText)) {
        Charge(MatchFlags::kUnusedText, kSlightDeficit);
      }
      ChargeOrderOfNumber(entry, -1);
    }
    if (IsHouseNumber(0) && Holds(Before(0), SLGSpanHasLetterWord)) {
      Charge(MatchFlags::kTextBeforePremise, kSlightDeficit);
    }
  }

  // "7/12 High Street" is not number 12. This has no flag, so no mask excuses it.
  void ChargeAdjoiningNumbers() {
    for (size_t entry = 0; entry < map_.size(); ++entry) {
      const SLGMapEntry& mapped = map_[entry];
      if (!Is(entry, datafiles::kPremise)) continue;
      const std::span<const Gap> gaps = Before(entry);
      const bool adjoins = !gaps.empty() && gaps.back().token == mapped.token;
      if (adjoins && SLGSpanEndsWithNumber(instance_, tokens_[mapped.token], gaps.back().from,
                                           gaps.back().to)) {
        deficit_ += kUsualDeficit;
      }
    }
  }

  const SLGInstance& instance_;
  const Options& options_;
  const TokensView tokens_;
  const LL2Data& record_;
  SLGMatch& match_;
  const MapView map_;
  Gaps& gaps_;
  const MaskKind kind_;
  const bool number_first_, street_first_;  // as the country writes them; perhaps neither

  std::optional<size_t> street_;  // the first entry of a street
  size_t end_ = 0;                // the entry before which the premise is expected
  uint16_t deficit_ = 0;
};

}  // namespace
}  // namespace matching

uint16_t SLGScoreUnmatchedInput(const SLGInstance& instance, const LL2Data& record, SLGMatch& match,
                                matching::MaskKind kind, bool every_gap) {
  return matching::LeftoverJudge(instance, record, match, kind).Judge(every_gap);
}

void SLGAddLetterItem(std::vector<protocol::LetterItem>& letters,
                      const protocol::LetterItem& item) {
  const bool is_new = std::ranges::none_of(
      letters, [&](const auto& known) { return matching::IsSameLetterItem(known, item); });
  if (is_new && letters.size() < protocol::kMostLetterItems) letters.push_back(item);
}

void SLGRemoveLetterItem(std::vector<protocol::LetterItem>& letters,
                         const protocol::LetterItem& item) {
  std::erase_if(letters,
                [&](const auto& known) { return matching::IsSameLetterItem(known, item); });
}
