// Works out one cell of the match matrix: the best that any name of an entry, in any pass, scores
// against one token.
#pragma once

#include "engine/verification/matching/core/text/text_compare.h"
#include "engine/verification/matching/scoring/elements/value_rules.h"

namespace matching {

// Scores an entry against a token into their cell, or takes the cell from the score cache.
SLGWordMatch& SLGRetainedScore(const MatrixScoring& scoring, size_t entry, size_t token);

// What a hopeless cell would have scored, for the trace.
SLGWordMatch ScoreInFull(const MatrixScoring& scoring, size_t entry, size_t token);

// Sets work.value_units to those of the text.
void ReadValue(const EquivalenceTable& table, std::string_view text, ElementWork& work);

// Whether so few of a text's units are in the token that it scores less than the least useful
// score, which is then not worth working out.
bool IsHopeless(const EquivalenceTable& table, std::span<const ValueUnit> value,
                const UnitIndex& token, int least_useful);

// Whether a street with that text may be meant by its last word: where the type comes first, "rue
// Hugo" is Rue Victor Hugo. Only a word that was typed to its last letter is worth a look.
bool MayLackGivenName(const SLGInstance& instance, std::string_view text,
                      std::span<const ValueUnit> value, const UnitIndex& token);

struct NumberForm;

// Collects the best match of one entry in one token.
class ValueScorer {
 public:
  ValueScorer(const MatrixScoring& scoring, const SLGScoreEntry& entry, const SLGToken& token,
              int least_useful);

  SLGWordMatch SLGScoreEntryValue();
  bool box_tried() const { return box_tried_; }

 private:
  // --- The names of an entry and the passes over each: value_score.cpp.
  bool PassesOver(const ValuePart& name) const;
  bool EndsNames(const ValuePart& name) const;
  void ScoreName(std::string_view text);
  void SLGScoreTitleGender(std::string_view title);
  // The result is whether the text has become the cell's match.
  bool SLGScoreValuePasses(std::string_view text);
  std::string_view WithoutArticle(std::string_view text) const;
  void SpellOut(std::string_view text, std::string& spelt) const;
  std::string_view Prepare(std::string_view text);
  bool BeginWithTypedNumber(std::string_view house, std::string& begun) const;
  bool RunPass(std::string_view text, uint16_t pass);
  std::span<const ValueUnit> UnitsForPass(uint16_t pass, UnitRange window);
  bool SLGScoreValueSpan(const AlignmentTask& task);
  void NoteAlternatives(const Alignment& best);
  void ScoreAsWordSet(std::string_view text);
  void Take(const SLGWordMatch& result);

  // --- The members of a run of premises: range_score.cpp.
  void ScoreRun(std::string_view pattern);
  void SLGScoreRangeOwnText(std::string_view pattern);
  bool IsFollowedByHouse(size_t start, const NumberForm& typed) const;
  bool FollowsOwnType(std::string_view text, size_t number) const;
  bool IsTypedBehindTypeElsewhere(size_t number) const;
  void SLGScoreNumberRange(std::string_view pattern);
  void SLGScoreRangeMemberForms(std::string_view pattern, const NumberForm& typed);
  void SLGScoreLetterRange(std::string_view pattern);
  void SLGScoreRangeMemberText(std::string_view pattern, std::string_view member);
  void KeepMemberText(std::string_view member);

  const MatrixScoring& scoring_;
  SLGInstance& instance_;
  ElementWork& work_;
  const SLGScoreEntry& entry_;
  const ElementTraits& traits_;
  const SLGToken& token_;
  const int least_useful_;
  const bool whole_token_;  // a PO box must be all of its token
  // Behind and before what the entry must avoid; all of the token and nothing when it is free.
  std::array<UnitRange, 2> windows_;

  ValuePart name_;  // that is being scored
  ValueCircumstances circumstances_;
  SLGWordMatch cell_;
  Span equal_alternative_;  // its characters, when the cell has one
  bool box_tried_ = false;
};

}  // namespace matching
