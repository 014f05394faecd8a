// Expressions about one token of the input, by which the settings choose a stage's terms, filters
// and edit distances. They are written in prefix form, "CS(AND(NOT(PREMONLY),LEN>3))":
//
//   A                       always
//   U, B                    the caller's layout, or the client's rules, say what the token is
//   N, T                    it has a digit; it has two letters in a row
//   PF, SD, PREMONLY        it has a premise word; it has a street type; it has nothing but
//                           premise words and numbers
//   POSTCODE, BADPOSTCODE   it is the postcode, whole or in part
//   LEN>5, LEN<5            the length of its term
//   S11n, S11e              it may be that element; it can be nothing else. 0: any level or tag
//   PLL2n, PLL2e            the search for places found it as a place of level 2; and chose it.
//                           PLPNRLn and PLBLn ask for localities not needed and for bordering ones.
//                           With PL_DATA... the place's positions stand in for the term
//   NOT, !, AE, AND, OR     as usual
//   L(x), R(x)              the first and the last token for which x holds
//   LO(L(x)), RO(R(x))      the token stands before, or behind, that token
//   ISL(x), ISR(x)          it is that token
//   LW, LWP, FW, RN, DFW, DFTW, DLW, DLTW, PC, CS
//                           as their argument; where that holds, the term is to be changed
//   $name                   the text of a ScriptVar
//
// A word that is none of these is passed over, and a missing argument is false.
#pragma once

#include <string_view>

#include "engine/verification/client/support/messages.h"
#include "engine/verification/matching/core/types/stage.h"

struct SLGInstance;

// A place look-up in the text, even one that is never evaluated, switches the search for places on
// before the stage, unless an earlier stage has done so.
[[nodiscard]] KXStatus SLGParseScript(SLGInstance& instance, std::string_view text, uint16_t stage,
                                      SLGScriptExpr* expression);

// Adds the changes that the expression asks for to the pending ones of the tokens.
bool SLGScriptHolds(SLGInstance& instance, const SLGScriptExpr& expression, size_t token);

void SLGScriptPrintExpression(const SLGInstance& instance, const SLGScriptExpr& expression);
