// An element's text may hold several names ("Anytown\Newtown"), and each is tried. A name is first
// aligned as it stands. Only when that is not exact, and only for the elements that the settings
// list, it is read in more tolerant ways:
//
//   ScorePAFAbbreviations    its single letters are initials: "J Smith" matches "John Smith"
//   ScoreInputAbbreviations  its initials were typed: "Sample Water Board" matches "SWB"
//   ScoreSkipWords           its words need not all be there: "Sample Water Board", "Sample Board"
//   ScoreOrgSpecial          its words may stand in any order
//
// The given names of a street may be short wherever it is, "V. Hugo" for Victor Hugo, and where the
// type comes first they may be missing.
#include "engine/verification/matching/scoring/elements/value_score.h"

#include <algorithm>

#include "engine/datafiles/records/range.h"
#include "engine/verification/matching/core/text/given_names.h"
#include "engine/verification/matching/core/text/text_tools.h"
#include "engine/verification/matching/core/text/word_lists.h"
#include "kernel/text/characters.h"
#include "kernel/text/text.h"

namespace matching {
namespace {

// Which of an element's names the running stage admits.
StageFilter::Names AdmittedNames(const SLGInstance& instance, uint16_t object) {
  const StageFilter& filter = instance.search.stage_filter;
  return (filter.names_objects & ObjectBit(object)) != 0 ? filter.names : StageFilter::Names::kAll;
}

SLGRetainedScoreList::Key CacheKey(const MatrixScoring& scoring, const SLGScoreEntry& entry,
                                   const SLGToken& token) {
  const auto names = static_cast<int>(AdmittedNames(scoring.instance, entry.element.object));
  const bool is_organisation = token.determined.mask == ObjectBit(datafiles::kOrganisation);
  const bool all_or_nothing = (token.flags & TokenFlags::kFlatPosition) != 0;
  return {.token_serial = token.units.serial,
          .element = entry.element,
          .avoid = entry.avoid,
          .threshold_set = scoring.instance.search.threshold_set,
          .circumstances = static_cast<uint16_t>(names << 3 | all_or_nothing << 2 |
                                                 is_organisation << 1 | scoring.input_has_care_of),
          .clearings = scoring.work.score_cache.Clearings()};
}

}  // namespace

SLGWordMatch& SLGRetainedScore(const MatrixScoring& scoring, size_t entry_number,
                               size_t token_number) {
  const SLGScoreEntry& entry = scoring.work.entries[entry_number];
  const SLGToken& token = scoring.tokens[token_number];
  SLGWordMatch& cell = scoring.matrix.At(entry_number, token_number);
  auto score = [&] {
    ValueScorer scorer(scoring, entry, token, entry.traits->least_useful);
    cell = scorer.SLGScoreEntryValue();
    return scorer.box_tried();
  };

  // A run is one record's own, and its cell refers to texts that last only for this position.
  if (entry.run != nullptr) {
    scoring.request.box_tried |= score();
  } else {
    const SLGRetainedScoreList::Key key = CacheKey(scoring, entry, token);
    SLGRetainedScoreList::Slot& slot = scoring.work.score_cache.SlotFor(key, entry.text);
    if (slot.key == key && slot.text == entry.text) {
      cell = slot.cell;
      cell.retained = true;
    } else {
      const bool box_tried = score();
      slot.text = entry.text;
      slot.key = key;
      slot.cell = cell;
      slot.box_tried = box_tried;
    }
    scoring.request.box_tried |= slot.box_tried;
  }

  cell.element = entry.element;
  cell.entry = static_cast<uint16_t>(entry_number);
  cell.token = static_cast<uint8_t>(token_number);
  cell.scored = true;
  return cell;
}

SLGWordMatch ScoreInFull(const MatrixScoring& scoring, size_t entry, size_t token) {
  SLGScoreEntry free = scoring.work.entries[entry];
  free.avoid = {};
  return ValueScorer(scoring, free, scoring.tokens[token], 0).SLGScoreEntryValue();
}

void ReadValue(const EquivalenceTable& table, std::string_view text, ElementWork& work) {
  auto read = std::ranges::find(work.read_texts, text, &ElementWork::ReadText::text);
  if (read == work.read_texts.end()) {
    read = work.read_texts.begin() + work.oldest_text;
    work.oldest_text = (work.oldest_text + 1) % work.read_texts.size();
    SLGSplitValueWords(table, text, read->units);
    read->text = text;
  }
  work.value_units = read->units;
}

// Most texts have nothing to do with most tokens, and this spares their alignment.
bool IsHopeless(const EquivalenceTable& table, std::span<const ValueUnit> value,
                const UnitIndex& token, int least_useful) {
  constexpr int kShortestJudged = 3;  // one unit of two may be worth more than half
  const auto units = static_cast<int>(value.size());
  if (least_useful == 0) return false;
  const int placeable = PlaceableUnits(table, value, token);
  return placeable == 0 ||
         (units >= kShortestJudged && kFullScore * placeable < least_useful * units);
}

bool MayLackGivenName(const SLGInstance& instance, std::string_view text,
                      std::span<const ValueUnit> value, const UnitIndex& token) {
  return instance.options.habits->type_leads && !value.empty() && text.find(' ') != text.npos &&
         std::ranges::any_of(token.Of(value.back().equivalence),
                             [](const Occurrence& last) { return last.place.ends_word; });
}

ValueScorer::ValueScorer(const MatrixScoring& scoring, const SLGScoreEntry& entry,
                         const SLGToken& token, int least_useful)
    : scoring_(scoring),
      instance_(scoring.instance),
      work_(scoring.work),
      entry_(entry),
      traits_(*entry.traits),
      token_(token),
      least_useful_(least_useful),
      whole_token_(entry.element.object == datafiles::kPoBox) {
  const auto units = static_cast<uint8_t>(token.units.units.size());
  windows_ = {UnitRange{entry.avoid.end, units}, UnitRange{0, std::min(entry.avoid.first, units)}};
}

SLGWordMatch ValueScorer::SLGScoreEntryValue() {
  const bool is_combined =
      (instance_.Settings().combinedMask & ObjectBit(entry_.element.object)) != 0;
  std::string_view rest = entry_.text;
  do {
    SLGTextNextValuePart(rest, name_, entry_.item);
    if (EndsNames(name_)) break;
    if (PassesOver(name_)) continue;
    ScoreName(is_combined ? name_.text : datafiles::SubItem(name_.text, 0));
  } while (!rest.empty());

  if ((token_.flags & TokenFlags::kFlatPosition) != 0 && cell_.score < kFullScore) cell_.score = 0;
  if (datafiles::HasOnlyAliases(entry_.text) &&
      (cell_.grade == MatchGrade::kNone || cell_.grade == MatchGrade::kPartOfValue)) {
    cell_.nothing_to_score = true;
  }
  return cell_;
}

bool ValueScorer::EndsNames(const ValuePart& name) const {
  if (!name.IsAlias()) return false;
  const uint16_t object = entry_.element.object;
  return AdmittedNames(instance_, object) == StageFilter::Names::kOfficial ||
         (object == datafiles::kName &&
          (instance_.options.NamesTolerance & NameOptions::kAliases) == 0);
}

bool ValueScorer::PassesOver(const ValuePart& name) const {
  const DDFElementCode& element = entry_.element;
  if (!name.IsAlias()) {
    return AdmittedNames(instance_, element.object) == StageFilter::Names::kAliases;
  }
  if (!name.private_alias) return false;
  // A street's key word, and a department's number such as 2A, are there only for finding.
  if (element.object == datafiles::kStreet) {
    return SLGCountTextWords(NameOfText(entry_.text, name.number).text) == 1;
  }
  return SameElement(element, {datafiles::kPlace, 0, 0}) && name.text.size() > 1 &&
         kernel::IsDigit(name.text[0]) && kernel::IsLetter(name.text[1]);
}

void ValueScorer::ScoreName(std::string_view text) {
  if (entry_.holds_member) return ScoreRun(text);

  circumstances_.alias_weight = name_.private_alias  ? traits_.private_alias_weight
                                : name_.public_alias ? traits_.public_alias_weight
                                                     : kFullScore;
  if (text.empty() && whole_token_ && token_.units.units.empty()) {
    // A box that has no number matches a token that has none.
    SLGWordMatch all = {{.coverage_class = kCoverageClean, .score = kFullScore}};
    all.grade = MatchGrade::kWholeToken;
    Take(all);
  } else if (text.empty() || circumstances_.alias_weight == ElementTraits::kNotListed) {
    cell_.nothing_to_score |= !name_.IsAlias();
  } else if (traits_.GenderMatch &&
             (instance_.options.NamesTolerance & NameOptions::kTitleGender) != 0) {
    SLGScoreTitleGender(text);
  } else {
    SLGScoreValuePasses(text);
  }
}

// "Ms" was typed and the data says "Mrs": any title of the same gender will do.
void ValueScorer::SLGScoreTitleGender(std::string_view title) {
  constexpr char kAnyGender = 'A';
  SLGScoreValuePasses(title);

  const std::vector<settings::GenderWord>& titles = instance_.Settings().titles.words;
  const auto own = std::ranges::find_if(
      titles, [&](const auto& listed) { return kernel::EqualNoCase(listed.word, title); });
  if (own == titles.end() || own->gender == kAnyGender) return;
  for (const settings::GenderWord& other : titles) {
    if (cell_.score == kFullScore) return;
    if (other.gender == own->gender && &other != &*own) SLGScoreValuePasses(other.word);
  }
}

// For "Old Forge, Ford Road" the data may have The Old Forge, and The Esplanade for "12 Esplanade".
// The name must be all that stands at the start of the token or behind its number, as Rose Cottage
// is not The Cottage.
std::string_view ValueScorer::WithoutArticle(std::string_view text) const {
  const uint16_t object = entry_.element.object;
  const bool is_street = object == datafiles::kStreet;
  const bool may_have_one =
      is_street || object == datafiles::kPremise || object == datafiles::kOrganisation;
  const settings::Vocabulary& words = instance_.options.habits->words;
  const std::string_view name = settings::WithoutArticle(words, text);
  if (!may_have_one || name.size() == text.size()) return text;
  std::string_view typed = is_street ? BehindNumbers(token_.text) : token_.text;
  if (kernel::StartsWithNoCase(typed, text)) return text;
  typed = settings::WithoutArticle(words, typed);  // "'t Nest" for Het Nest
  const bool lacks_it =
      kernel::StartsWithNoCase(typed, name) && !IsAlnum(CharAt(typed, name.size()));
  return lacks_it ? name : text;
}

// The client sends the œ of "Sacré-Cœur" as two letters. A letter that a line of Equivalences
// spells out stays: it is one unit, as typed and here.
void ValueScorer::SpellOut(std::string_view text, std::string& spelt) const {
  const EquivalenceTable& table = *instance_.tables.equivalences;
  const uint16_t language = instance_.tables.common->language;
  spelt.clear();
  for (const char letter : text) {
    char letters[4] = {letter};
    const bool is_two =
        kernel::HasAccents({&letter, 1}) &&
        KXStrFoldDiacritics(0, language, letters, sizeof letters, &letter, 1) == 3 &&
        table.OfCharacter(letter) == table.OfCharacter(letters[0]);
    is_two ? spelt.append(letters, 2) : spelt.append(1, letter);
  }
}

std::string_view ValueScorer::Prepare(std::string_view text) {
  text = WithoutArticle(text);
  if (traits_.ScoreSkipCareOf && scoring_.input_has_care_of) text = SLGCareOfSkip(instance_, text);
  const bool has_accents = kernel::HasAccents(text);
  if (!whole_token_ && !has_accents) return text;

  std::string& changed = work_.value_text;
  SpellOut(text, changed);
  if (whole_token_) SLGStripSpaces(changed);
  return changed;
}

bool ValueScorer::SLGScoreValuePasses(std::string_view text) {
  text = Prepare(text);
  cell_.comma = text.find(',') != std::string_view::npos;
  ReadValue(*instance_.tables.equivalences, text, work_);
  if (work_.value_units.size() > traits_.most_units) return false;

  auto is_exact = [&] { return cell_.score >= traits_.exact; };
  auto may_be_abbreviated = [&] {
    if (entry_.element.object != datafiles::kName) return !is_exact();
    return (instance_.options.NamesTolerance & NameOptions::kInitials) != 0;
  };
  bool taken = false;
  if (IsHopeless(*instance_.tables.equivalences, work_.value_units, token_.units, least_useful_)) {
    cell_.hopeless = cell_.score == 0;
  } else {
    taken = RunPass(text, kPlainPass);
  }
  if (traits_.ScorePAFAbbreviations && may_be_abbreviated()) {
    taken |= RunPass(text, kDataAbbreviationPass);
    std::string& house = work_.shortened;
    if (SameElement(entry_.element, kHouseNumber) && BeginWithTypedNumber(text, house)) {
      ReadValue(*instance_.tables.equivalences, house, work_);
      taken |= RunPass(house, kDataAbbreviationPass);
      ReadValue(*instance_.tables.equivalences, text, work_);  // for the passes that follow
    }
  }
  if (traits_.ScoreInputAbbreviations && may_be_abbreviated()) {
    taken |= RunPass(text, kInputAbbreviationPass);
  }
  if (traits_.ScoreSkipWords && cell_.score > 0 && !is_exact()) {
    taken |= RunPass(text, kSkipWordsPass);
  }
  if (traits_.ScoreOrgSpecial && !is_exact()) ScoreAsWordSet(text);
  const bool may_be_person = SameElement(entry_.element, {datafiles::kStreet, 0, 0});
  if (may_be_person && !is_exact()) {
    // Looked at before the units are those of another text.
    const bool may_lack_name = MayLackGivenName(instance_, text, work_.value_units, token_.units);
    std::string& name = work_.shortened;
    const auto score_name = [&] {
      ReadValue(*instance_.tables.equivalences, name, work_);
      return RunPass(name, kGivenNamesPass);
    };
    if (token_.units.has_short_word && ShortenGivenNames(text, token_.text, name))
      taken |= score_name();
    if (may_lack_name && LeaveOutGivenNames(text, !entry_.IsMultiWord(), token_.text, name))
      taken |= score_name();
  }
  return taken;
}

// "22" fits the house 20-24 as it does 22-24.
bool ValueScorer::BeginWithTypedNumber(std::string_view house, std::string& begun) const {
  const size_t mark = house.find_first_of("-/");
  if (mark == house.npos) return false;
  for (const InputUnit& unit : token_.units.units) {
    const std::string_view typed = std::string_view(token_.text).substr(unit.characters.first);
    const std::string_view number = LeadingDigits(typed);
    const char next = CharAt(typed, number.size());
    const bool is_whole =  // unlike the 5 of "5/18-19"
        !IsAlnum(next) &&
        !(kernel::IsAmong(next, "-/") && kernel::IsDigit(CharAt(typed, number.size() + 1)));
    if (!is_whole || !datafiles::LiesWithinHouse(number, house)) continue;
    begun.assign(number).append(house.substr(mark));
    return true;
  }
  return false;
}

bool ValueScorer::RunPass(std::string_view text, uint16_t pass) {
  bool taken = false;
  for (UnitRange window : windows_) {
    if (window.empty()) continue;
    const std::span<const ValueUnit> units = UnitsForPass(pass, window);
    if (units.empty()) continue;
    taken |=
        SLGScoreValueSpan({instance_, entry_, token_, text, units, window, pass, whole_token_});
  }
  return taken;
}

std::span<const ValueUnit> ValueScorer::UnitsForPass(uint16_t pass, UnitRange window) {
  if (pass != kInputAbbreviationPass && pass != kSkipWordsPass) return work_.value_units;

  auto begins_typed_word = [&](const ValueUnit& unit) {
    return std::ranges::any_of(token_.units.Of(unit.equivalence), [&](const Occurrence& typed) {
      return typed.place.starts_word && typed.unit >= window.first && typed.unit < window.end;
    });
  };
  std::vector<ValueUnit>& units = work_.pass_units;
  units.clear();
  bool word_is_typed = true;
  for (const ValueUnit& unit : work_.value_units) {
    if (pass == kSkipWordsPass && unit.place.starts_word) word_is_typed = begins_typed_word(unit);
    if (pass == kSkipWordsPass ? word_is_typed : unit.place.starts_word) units.push_back(unit);
  }

  // The initials make one word, whether it was typed as "SWB" or as "S.W.B.".
  for (size_t i = 0; pass == kInputAbbreviationPass && i < units.size(); ++i) {
    units[i].place = {.starts_word = i == 0,
                      .ends_word = i + 1 == units.size(),
                      .numeric = units[i].place.numeric};
  }
  return units;
}

bool ValueScorer::SLGScoreValueSpan(const AlignmentTask& task) {
  const Alignment alignment = SLGAlignFrom(task, work_.nodes);
  box_tried_ |= whole_token_ && !alignment.empty();
  // The 1/2 of "14 1/2" is not that of number 12 1/2.
  const bool has_other_number = alignment.data_span.first > 0 &&
                                SameElement(entry_.element, kHouseNumber) &&
                                task.text.find('/') != std::string_view::npos;
  if (has_other_number) return false;

  const SLGWordMatch result = ScoreAlignment(task, alignment, circumstances_);
  if (IsBetterValueMatch(task, result, cell_)) {
    Take(result);
    if (traits_.CheckSubItemOrder) NoteAlternatives(alignment);
    return true;
  }
  if (result.score == cell_.score && result.range_form && cell_.range_form) {
    cell_.has_equal_alternative = true;
    equal_alternative_ = result.characters;
  }
  return false;
}

void ValueScorer::NoteAlternatives(const Alignment& best) {
  for (const AlignmentNode& node : work_.nodes) {
    const Alignment& other = node.alignment;
    if (other.exact == best.exact && !other.input_span.Overlaps(best.input_span) &&
        cell_.alternative_count < cell_.alternatives.size()) {
      cell_.alternatives[cell_.alternative_count++] = other.input_span;
    }
  }
}

// Only for a token that is known to be an organisation and nothing else.
void ValueScorer::ScoreAsWordSet(std::string_view text) {
  if (!instance_.options.SpecialOrgMatching || entry_.element.object != datafiles::kOrganisation ||
      token_.determined.mask != ObjectBit(datafiles::kOrganisation)) {
    return;
  }
  const std::vector<InputUnit>& typed = token_.units.units;
  for (UnitRange window : windows_) {
    if (window.empty() ||
        !SLGScoreWordSet({instance_, entry_, token_, text, work_.value_units, window})) {
      continue;
    }
    const auto last = static_cast<uint8_t>(window.end - 1);
    SLGWordMatch all = {
        {.coverage_class = kCoverageClean,
         .score = kFullScore,
         .characters = {typed[window.first].characters.first, typed[last].characters.last},
         .input_span = {window.first, last},
         .data_span = {0, work_.value_units.back().number}}};
    all.grade = MatchGrade::kWholeToken;
    all.word_set = true;
    return Take(all);
  }
}

void ValueScorer::Take(const SLGWordMatch& result) {
  const bool nothing_to_score = cell_.nothing_to_score, comma = cell_.comma;
  cell_ = result;
  cell_.nothing_to_score = nothing_to_score;
  cell_.comma = comma;
  cell_.name_number = name_.number;
  cell_.private_alias = name_.private_alias;
}

}  // namespace matching
