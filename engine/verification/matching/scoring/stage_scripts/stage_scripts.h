// The texts by which the settings describe a stage, and what they mean for the tokens of a search.
// Expressions are those of token_expression.h.
//
//   Engines          BKSi,min:2,sp      BKS, TD, TDS or CSM; i or a; options (SLGStageEngine)
//   Terms            CS(NOT(PREMONLY))  the tokens that take part
//   TermFilters      BF,SD:S11,S21;     BF or NF for terms that no filter fits; then
//                                       expressions, each with what its terms may match
//   EditDistance     POSTCODE:0;DEF:1   the first expression that holds gives the distance
//   NecessaryTerms   POSTCODE;SD        the dictionary is asked only if each of these holds
//   TermsNotPresent  NULL               for some token, and none of these; NULL: no condition
#pragma once

#include <string_view>

#include "engine/verification/matching/scoring/stage_scripts/token_expression.h"

// Fills the instance's tables with the stages of its search level.
[[nodiscard]] KXStatus SLGParseStages(SLGInstance& instance);

// These fill one of the instance's stages; an error is support::kInvalidScript.
[[nodiscard]] KXStatus SLGParseEngineScript(std::string_view text, SLGStageEngine* engine);
[[nodiscard]] KXStatus SLGParseTermScript(SLGInstance& instance, uint16_t stage,
                                          std::string_view text);
[[nodiscard]] KXStatus SLGParseFilterScript(SLGInstance& instance, uint16_t stage,
                                            std::string_view text);
[[nodiscard]] KXStatus SLGParseEditDistanceScript(SLGInstance& instance, uint16_t stage,
                                                  std::string_view text);
[[nodiscard]] KXStatus SLGParseMustHaveScript(SLGInstance& instance, uint16_t stage,
                                              std::string_view text);
[[nodiscard]] KXStatus SLGParseNotPresentScript(SLGInstance& instance, uint16_t stage,
                                                std::string_view text);

// Marks the address tokens that are terms of the stage, each with the change that it gets there.
void SLGTextApplyStageTokenMasks(SLGInstance& instance, uint16_t stage);
// Whether the tokens meet the stage's NecessaryTerms and TermsNotPresent.
bool SLGStageConditionsHold(SLGInstance& instance, uint16_t stage);
uint16_t SLGStageEditDistance(SLGInstance& instance, uint16_t stage, size_t token);
